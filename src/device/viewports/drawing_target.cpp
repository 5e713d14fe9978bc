#include "device/viewports/drawing_target.h"

#include <exception>
#include <optional>
#include <utility>
#include <vector>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/interpreter.h"
#include "device/drawing/mapping.h"
#include "device/input/cross_hair.h"
#include "device/input/pointer.h"
#include "device/viewports/streams.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "runtime/program/log.h"
#include "screen/windows.h"

namespace kavit {

namespace {

struct drawing_target_t {
  viewport_t* current = nullptr;
  unsigned selectedInLayout = 0;
  std::vector<view_id> brackets;  // the outermost first
  bool cursorHidden = false;
  bool crossHairSuspended = false;  // as cursorHidden, unless it was forced back
  std::optional<box_t> pendingClip;
} target;

void drawOrders(viewport_t& viewport, order_bytes_t orders, bool keepState, bool spareOtherPanes) {
  draw_state_t& state = viewport.state;
  vddSelectViewport(&viewport);
  vddUseSetBOf(state);
  if (!viewport.isIcon()) vddApplyPendingClip(viewport);

  const std::optional<visible_parts_t> parts = spareOtherPanes ? vddVisibleParts(viewport) : std::nullopt;
  if (!parts) {
    vpinterpret(state, orders);
  } else if (!parts->empty()) {
    vpReplayRectangles(state, orders, *parts);
  } else {
    vddSetClipRect(state, {});
    if (keepState) vpinterpret(state, orders);
    vddSetClipRect(state, state.savedClip);
  }
  vddUseSetAOf(state);
}

// Where the window is shown, with the strips that the rounding of its sides leaves beside it: nobody else
// would ever clear them.
screen::pixel_box_t pixelsOfWindow(const draw_state_t& state) {
  const screen::pixel_box_t& area = state.areaA;
  const vpmap_t& map = state.mapA;
  // Nothing is left of a window that lies beyond the limits.
  const int64_t width = std::max(state.windowBoxA.ur.x - state.windowBoxA.ll.x + 1, 1),
                height = std::max(state.windowBoxA.ur.y - state.windowBoxA.ll.y + 1, 1);
  const int64_t unitMore = 1 + map.num * (width + height) / (map.den * std::min(width, height));
  const auto margin = [&](int pixels) { return pixels > unitMore ? pixels : 0; };
  const int left = margin(map.offLeft), top = margin(map.offTop);
  return {area.x + left, area.y + top, area.width - left - margin(map.offRight),
          area.height - top - margin(map.offBottom)};
}

}  // namespace

viewport_t* vddCurrentViewport() {
  return target.current;
}

viewport_t* vddSelectViewport(viewport_t* viewport) {
  if (!viewport || !viewport->isOpen() || !viewport->takesOrders()) return viewport;
  if (viewport == target.current && target.selectedInLayout == device::layoutGeneration()) return viewport;

  if (viewport != target.current) {
    winSetTarget(viewport->isIcon() ? viewport->iconImage.get() : screen::surfaceOf(viewport->windowId));
    vpSwitchDrawState(viewport->state);
  }
  vddSetClipRect(viewport->state, viewport->state.savedClip);
  target.selectedInLayout = device::layoutGeneration();
  return std::exchange(target.current, viewport);
}

void vddForceSelect(viewport_t& viewport) {
  if (!viewport.isOpen()) return;
  device::forgetDrawingTarget(viewport);
  vddSelectViewport(&viewport);
}

void vddBeginDraw(viewport_t& viewport) {
  if (!target.brackets.empty() && target.brackets.front() != viewport.stream) logPrintf("BIG PROB !");
  target.brackets.push_back(viewport.stream);
  vddSelectViewport(&viewport);
}

void vddEndDraw() {
  if (target.brackets.empty()) return;
  target.brackets.pop_back();
  if (!target.brackets.empty())
    vddSelectViewport(vfindViewport(target.brackets.back()));
  else if (screen::isScreenOpen())
    screen::showChangesIfDue();
}

drawing_scope_t::drawing_scope_t(viewport_t& viewport) {
  vddBeginDraw(viewport);
}

drawing_scope_t::~drawing_scope_t() noexcept(false) {
  // Showing the changes fails when the display has gone, and one failure is enough.
  if (std::uncaught_exceptions() == 0)
    vddEndDraw();
  else if (!target.brackets.empty())
    target.brackets.pop_back();
}

void vddHideCursor() {
  if (std::exchange(target.cursorHidden, true)) return;
  target.crossHairSuspended = true;
  device::suspendCrossHair();
}

void vddRestoreCursor() {
  target.cursorHidden = false;
  vddForceRestoreCursor();
}

void vddForceRestoreCursor() {
  if (std::exchange(target.crossHairSuspended, false)) device::resumeCrossHair();
}

void vddwrite(viewport_t& viewport, order_bytes_t orders, bool keepState, bool bracket, int level) {
  if (bracket) {
    const drawing_scope_t scope(viewport);
    vddHideCursor();
    drawOrders(viewport, orders, keepState, true);
  } else {
    drawOrders(viewport, orders, keepState, false);
  }
  if (level < WRITE_LEVEL_FLUSH) return;
  vddSelectViewport(vddInputViewport());
  vddRestoreCursor();
  if (level == WRITE_LEVEL_SYNC && screen::isScreenOpen()) screen::syncScreen();
}

void vddSetPendingPosition(view_id stream, point_t lowerLeft, point_t upperRight) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (viewport && !viewport->isIcon()) target.pendingClip = {lowerLeft, upperRight};
}

void vddApplyPendingClip(viewport_t& viewport) {
  const std::optional<box_t> clip = std::exchange(target.pendingClip, std::nullopt);
  if (!clip) return;
  draw_state_t& state = viewport.state;
  const screen::pixel_t ll = vpMapPoint(state, clip->ll), ur = vpMapPoint(state, clip->ur);
  const screen::pixel_box_t shown = pixelsOfWindow(state);
  const box_t window = state.ndcWin.boxInUnits(state.ndcWindow);
  const int left = clip->ll.x <= window.ll.x ? shown.x : ll.x,
            right = clip->ur.x >= window.ur.x ? shown.right() : ur.x + 1,
            top = clip->ur.y >= window.ur.y ? shown.y : ur.y,
            bottom = clip->ll.y <= window.ll.y ? shown.bottom() : ll.y + 1;
  // Panes share a window, so a clip that reached beyond the area would paint into the neighbours.
  state.savedClip = intersection({left, top, right - left, bottom - top}, state.areaA);
  vddSetClipRect(state, state.savedClip);
}

void vddDrawBorder(viewport_t& pane) {
  if (!pane.isPane() || !pane.hasBorder()) return;
  const drawing_scope_t scope(pane);
  const cross_hair_hidden_t hidden;
  for (const screen::pixel_box_t& part : vddVisiblePartsOf(pane, pane.state.windowBox)) {
    vddSetClipRect(pane.state, part);
    vpDrawViewportBorder(pane.state, pane.border);
  }
  vddSetClipRect(pane.state, pane.state.savedClip);
}

void device::forgetDrawingTarget(const viewport_t& viewport) {
  if (target.current != &viewport) return;
  target.current = nullptr;
  winSetTarget(nullptr);
}

void device::resetDrawingTarget() {
  target = {};
}

}  // namespace kavit
