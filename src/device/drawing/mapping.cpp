#include "device/drawing/mapping.h"

#include "device/drawing/attributes.h"
#include "device/input/pointer.h"
#include "device/input/readout.h"
#include "device/viewports/driver_errors.h"

namespace kavit {

namespace {

// Far beyond any screen, and small enough to add and subtract.
int limited(double value) {
  constexpr double farthest = 1 << 26;
  return int(std::clamp(value, -farthest, farthest));
}

// From one coordinate to another, both included.
int64_t extent(coord_t low, coord_t high) {
  return int64_t(high) - low + 1;
}

vpmap_t mapOnto(const box_t& window, const screen::pixel_box_t& area) {
  const int64_t unitsX = std::max(limited(extent(window.ll.x, window.ur.x)), 1);
  const int64_t unitsY = std::max(limited(extent(window.ll.y, window.ur.y)), 1);
  const int width = std::max(area.width, 1), height = std::max(area.height, 1);
  const int64_t unitsPerPixel = unitsX / width;
  if (width * unitsPerPixel == unitsX && height * unitsPerPixel == unitsY)
    return {.den = int(unitsPerPixel), .num = 1, .exact = true};
  if (unitsY * width >= unitsX * height) {
    const int slack = int(width - height * unitsX / unitsY);
    return {.offLeft = slack / 2, .offRight = (slack + 1) / 2, .den = int(unitsY), .num = height};
  }
  const int slack = int(height - width * unitsY / unitsX);
  return {.offTop = slack / 2, .offBottom = (slack + 1) / 2, .den = int(unitsX), .num = width};
}

// Halves go away from zero.
coord_t unmapLength(const vpmap_t& map, int pixels) {
  return coord_t((int64_t(map.den) * pixels + (pixels > 0 ? map.num / 2 : -(map.num / 2))) / map.num);
}

// Places the low-level dynamics window around the drawing area so that the window's part of it fills that area.
void buildSetB(draw_state_t& state) {
  const box_t &whole = state.lldWindow, &shown = state.ndcWindow;
  const int shift = state.ndcLld.shift;
  const int wholeX = limited(extent(state.ndcLld.offset.x, whole.ur.x) >> shift);
  const int wholeY = limited(extent(state.ndcLld.offset.y, whole.ur.y) >> shift);
  const double partX = double(extent(shown.ll.x, shown.ur.x)) / extent(whole.ll.x, whole.ur.x);
  const double partY = double(extent(shown.ll.y, shown.ur.y)) / extent(whole.ll.y, whole.ur.y);
  const point_t corner{limited((int64_t(shown.ll.x) - whole.ll.x) >> shift), limited((int64_t(shown.ll.y) - whole.ll.y) >> shift)};
  const box_t shownUnits{corner, {limited(wholeX * partX + corner.x - 1), limited(wholeY * partY + corner.y - 1)}};

  const vpmap_t scale = mapOnto(shownUnits, state.areaA);
  const auto pixels = [&](int64_t distance) { return limited((distance >> shift) * scale.num / scale.den); };
  state.areaB = {state.areaA.x - pixels(int64_t(shown.ll.x) - whole.ll.x),
                 state.areaA.y - pixels(int64_t(whole.ur.y) - shown.ur.y), pixels(extent(whole.ll.x, whole.ur.x)),
                 pixels(extent(whole.ll.y, whole.ur.y))};
  state.windowBoxB = {{0, 0}, {wholeX - 1, wholeY - 1}};
  state.mapB = mapOnto(state.windowBoxB, state.areaB);
  state.lldActive = true;
}

void mapWindow(draw_state_t& state, const box_t& window) {
  state.windowBoxA = window;
  state.mapA = mapOnto(window, state.areaA);
  vddWindowChanged(state);
  const box_t& whole = state.lldWindow;
  if (state.rangeCheck && whole.ll.x < whole.ur.x && whole.ll.y < whole.ur.y) buildSetB(state);

  vddUseSetBOf(state);
  vpSetCurrentPoint(state, state.curPoint);
  vpSetWidth(state, state.width);
  vddUseSetAOf(state);
}

}  // namespace

void vpremap(draw_state_t& state) {
  (state.setBInUse ? state.mapB : state.mapA) = mapOnto(state.windowBoxCurrent(), state.area());
  state.remapPending = true;  // set B hangs on the area, and only a window order builds it
}

void vpsetwin(draw_state_t& state, const box_t& window, bool force) {
  vddUseSetAOf(state);
  if (!force && window == state.windowBoxA)
    vddWindowChanged(state);
  else if (window.ll.x == window.ur.x || window.ll.y == window.ur.y)
    vddReportError(VDD_ZERO_WINDOW, "vpinterpret/vpsetwin");
  else
    mapWindow(state, window);
  winRestoreReadoutArea();
  winFreeReadoutArea();
  vddUseSetBOf(state);
}

point_t vpUnmapPoint(const draw_state_t& state, screen::pixel_t pixel) {
  const vpmap_t& map = state.map();
  return {unmapLength(map, pixel.x - state.area().x - map.offLeft),
          unmapLength(map, state.area().bottom() - 1 - pixel.y - map.offBottom)};
}

}  // namespace kavit
