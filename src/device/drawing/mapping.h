// From stream units (y upwards) to the pixels of a window (y downwards) and back, by the mapping set in use.
#pragma once

#include "device/drawing/draw_state.h"

namespace kavit {

// Computes the map of the set in use from its window and its area. For whoever has changed the area.
void vpremap(draw_state_t& state);
// Gives the viewport a new window, and builds set B for it if there is a low-level dynamics window.
void vpsetwin(draw_state_t& state, const box_t& window, bool force);

// Set B is taken only while it is what the orders are measured in.
inline void vddUseSetBOf(draw_state_t& state) {
  if (state.lldActive && state.ndcWin == state.ndcLld) state.setBInUse = true;
}
inline void vddUseSetAOf(draw_state_t& state) {
  state.setBInUse = false;
}

inline int vpMapLength(const draw_state_t& state, coord_t length) {
  constexpr int64_t farthest = 1 << 27;  // sums of these stay within what a painter takes
  return int(std::clamp(int64_t(state.map().num) * length / state.map().den, -farthest, farthest));
}

// Units count from the window's corner, which is therefore not subtracted. `dynamic` adds the echo's offset.
inline screen::pixel_t vpMapPoint(const draw_state_t& state, point_t unit, bool dynamic = false) {
  const screen::pixel_t offset = dynamic ? state.echoOffset : screen::pixel_t{};
  return {state.area().x + state.map().offLeft + vpMapLength(state, unit.x) + offset.x,
          state.area().bottom() - 1 - state.map().offBottom - vpMapLength(state, unit.y) - offset.y};
}
point_t vpUnmapPoint(const draw_state_t& state, screen::pixel_t pixel);

inline point_t vpNdcToUnits(const draw_state_t& state, point_t world) {
  return state.ndcWin.toUnits(world);
}
inline screen::pixel_t vpMapWorldPoint(const draw_state_t& state, point_t world) {
  return vpMapPoint(state, vpNdcToUnits(state, world));
}
// With set A in use.
inline point_t vpUnmapToWorld(const draw_state_t& state, screen::pixel_t pixel) {
  return state.ndcMap.toWorld(vpUnmapPoint(state, pixel));
}

// The pixels from one corner to the opposite one, both included.
inline screen::pixel_box_t vpBoxOfCorners(screen::pixel_t a, screen::pixel_t b) {
  return screen::enclosing({a.x, a.y, 1, 1}, {b.x, b.y, 1, 1});
}

}  // namespace kavit
