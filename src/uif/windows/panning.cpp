// The framework's own way to move and zoom a view. A pan moves the picture on the screen and has only the
// uncovered strip drawn.
#include <cmath>
#include <cstdlib>
#include <utility>

#include "device/device.h"
#include "uif/core/selection.h"
#include "uif/input/focus.h"
#include "uif/windows/cursor.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/scroll_interaction.h"
#include "uif/windows/updates.h"
#include "uif/windows/views.h"
#include "uif/windows/window_events.h"

namespace kavit {
namespace uif {
namespace {

// Both are below 100, so a page or a step leaves part of the old picture in sight and is done by
// moving it, not by a leap.
constexpr int PAGE_PERCENT = 50;
constexpr int STEP_PERCENT = 10;

// A pan along one axis, in per cent of the view; negative is left or down.
struct pan_t {
  bool vertical;
  int64_t percent;
};

// Keeps the sign of the distance: 250 in an extent of 1000 is 25, and -250 is -25. An empty view
// gives 0 instead of a division by 0.
double percentOfView(const UIFwindow_t& window, bool vertical, int64_t distance) {
  const int64_t extent = spanOf(window.view, vertical).extent();
  return extent > 0 ? 100.0 * distance / extent : 0;
}

// So that the pointer stays over the same point of the world, as long as that is in sight.
void jumpCursor(const UIFwindow_t& window, pan_t pan) {
  if (!window.jumpCursor || currentFocus().stream != window.viewport) return;
  const span_t view = spanOf(window.view, pan.vertical);
  point_t pointer = window.rawPointer;
  coord_t& along = pan.vertical ? pointer.y : pointer.x;
  // The target is in coordinates from before the pan, so this has to run before the device moves
  // the picture. In a view from 0 to 999 with the pointer at 600, a pan of 25 puts it at 350, the
  // place where 600 appears afterwards.
  const int64_t target = along - pan.percent * (view.extent() + 1) / 100;
  if (target < view.low || target > view.high) return;
  along = static_cast<coord_t>(target);
  dspMoveCursor(pointer);
}

// The late update is masked just while the strip is drawn. Drawing may close the window, so it is
// looked up again by id, and just the bit that was set before is put back.
void redrawWithoutLateUpdate(UIFwindow_t& window, const UIFrect_t& area) {
  const UIFwindowId_t id = window.id;
  const int late = window.enabledActions & UIF_LATE_UPDATE;
  window.enabledActions &= ~late;
  uifPanExposed(id, area);
  if (UIFwindow_t* still = UIFfindWindow(id)) still->enabledActions |= late;
}

// More than a view's extent leaves nothing of the picture to move.
void leapView(UIFwindow_t& window, pan_t pan) {
  const span_t view = spanOf(window.view, pan.vertical);
  const auto wanted = static_cast<int64_t>(pan.percent / 100.0 * (view.extent() + 1));
  // The limits cut the distance and not the edges, so the view keeps its extent at the end of the
  // coordinate range. Without a cut, 0 to 999 panned by 200 becomes 2000 to 2999.
  const int64_t distance = std::clamp(wanted, MINCOORD - view.low, MAXCOORD - view.high);
  setSpan(window.view, pan.vertical, {view.low + distance, view.high + distance});
  showNewView(window);
}

void uifPanBlit(UIFwindow_t& window, pan_t pan) {
  if (std::abs(pan.percent) >= 100) return leapView(window, pan);
  // Id and viewport are copied because the redraw below may close the window; after it the
  // reference is not used again.
  const UIFwindowId_t id = window.id;
  const view_id viewport = window.viewport;
  const single_viewport_t alone(viewport);
  jumpCursor(window, pan);
  const auto percent = static_cast<int>(std::abs(pan.percent));
  // The record remembers the last percentage given to the device, which is told again when it
  // differs.
  if (std::exchange(window.panPercent, percent) != percent) dspSetPan(0, percent);
  const int forwards = pan.vertical ? DSP_PAN_UP : DSP_PAN_RIGHT,
            backwards = pan.vertical ? DSP_PAN_DOWN : DSP_PAN_LEFT;
  const dsp_pan_t moved = dspPan(pan.percent > 0 ? forwards : backwards);
  // Taken from what the device reports and not from the percentage, so that record and screen
  // agree. The redraw needs this new view, so it follows.
  window.view = rectOf(moved.window);
  window.drawing.penLost = true;
  redrawWithoutLateUpdate(window, rectOf(moved.redraw));
  // The redraw may have selected another viewport or closed this one, so it is selected again if
  // it is still registered, before the pan is ended.
  if (UIFisRegisteredVp(viewport)) UIFcacheSelVp(viewport);
  dspEPan();
  withWindow(id, UIFupdateThumbs);
}

// Cut short at the world's edge, when the bar has a range; 0 per cent where there is no room.
pan_t limitedPan(const UIFwindow_t& window, pan_t pan) {
  if (!window.bar(pan.vertical).rangeSet) return pan;
  const span_t view = spanOf(window.view, pan.vertical), world = spanOf(window.worldArea, pan.vertical);
  const int64_t gap = pan.percent < 0 ? view.low - world.low : world.high - view.high;
  // Forwards, a gap of a single unit already counts as no room; backwards, just a gap of 0 or less
  // does.
  if (gap <= (pan.percent < 0 ? 0 : 1)) return {pan.vertical, 0};
  // For a view from 0 to 999 in a world that ends at 1099 the gap is 100, which gives 10 + 1 = 11
  // per cent. The added 1 makes up for the division rounding down, so the edge is reached, if need
  // be with a slight overshoot.
  const int64_t percent =
      std::min(std::abs(pan.percent), gap * 100 / std::max<int64_t>(view.extent() + 1, 1) + 1);
  return {pan.vertical, pan.percent < 0 ? -percent : percent};
}

// The other panes of its parent that are shown and use its bar.
std::vector<UIFwindowId_t> panesSharingBar(const UIFwindow_t& window, bool vertical) {
  // Ids and not pointers, since callers draw between one pane and the next and a pane may be gone
  // by then. Without a bar the list is empty.
  std::vector<UIFwindowId_t> ids;
  const view_id bar = window.bar(vertical).viewport;
  if (bar && window.parent)
    for (const UIFwindow_t* pane : panesOf(*window.parent))
      if (pane != &window && pane->isShown() && pane->bar(vertical).viewport == bar) ids.push_back(pane->id);
  return ids;
}

// Their left or top edges follow its own.
void panAttachedPanes(UIFwindow_t& window, pan_t pan) {
  // Copied before the first pane is drawn, so the loop no longer needs the window.
  const UIFpoint_t corner = window.view.topL;
  for (const UIFwindowId_t id : panesSharingBar(window, pan.vertical))
    withWindow(id, [&](UIFwindow_t& pane) {
      // Measured from the edges as they are now, so earlier rounding is made good. With the corner
      // at 300, a pane at 100 and an extent of 1000, the pane pans by 20 per cent. A pane that
      // would have to go against the pan stays where it is.
      const int64_t behind =
          pan.vertical ? int64_t{corner.y} - pane.view.topL.y : int64_t{corner.x} - pane.view.topL.x;
      const int64_t percent = std::llround(percentOfView(pane, pan.vertical, behind));
      if (!pane.fitsByShrinking() && percent != 0 && (percent < 0) == (pan.percent < 0))
        uifPanBlit(pane, {pan.vertical, percent});
    });
}

// Null when it is not shown.
UIFwindow_t* shownWithNothingOver(UIFwindowId_t id) {
  if (const UIFwindow_t* window = UIFfindWindow(id); window && window->isShown())
    liftWhatLiesOver(window->viewport);
  // Looked up again, because lifting what lies over it may have changed or closed it.
  UIFwindow_t* window = UIFfindWindow(id);
  return window && window->isShown() ? window : nullptr;
}

void uifPanPercent(UIFwindowId_t id, pan_t wanted) {
  if (wanted.percent == 0) return;
  uifFlushPendingUpdates(id);  // or the picture that is moved would be an old one
  UIFwindow_t* window = shownWithNothingOver(id);
  if (!window) return;
  const pan_t pan = limitedPan(*window, wanted);
  if (pan.percent == 0) return;
  // Taken away before the picture moves, or its image would be carried along. The cursor is shown
  // again last, after the attached panes have moved and this window has been selected again.
  takeCrossHairAway(false);
  uifPanBlit(*window, pan);
  withWindow(id, [&](UIFwindow_t& still) { panAttachedPanes(still, pan); });
  UIFselWindowVp(id);
  showCursorForFocus();
}

void uifScrollStep(const UIFwindow_t& window, int code) {
  const bool vertical =
      code == UIF_PAGE_UP || code == UIF_PAGE_DOWN || code == UIF_STEP_UP || code == UIF_STEP_DOWN;
  const bool forwards =
      code == UIF_PAGE_UP || code == UIF_PAGE_RIGHT || code == UIF_STEP_UP || code == UIF_STEP_RIGHT;
  // Relies on the page codes being numbered before the step codes.
  const int percent = code <= UIF_PAGE_RIGHT ? PAGE_PERCENT : STEP_PERCENT;
  if (window.bar(vertical).viewport) uifPanPercent(window.id, {vertical, forwards ? percent : -percent});
}

// Rounded away from 0, so that the smallest drag moves something.
void scrollByDistance(UIFwindow_t& window, bool vertical, int sign, coord_t distance) {
  scroll_bar_t& bar = window.bar(vertical);
  // Set before the pan, since a pan updates the thumbs at its end.
  if (!bar.followsWorld)  // else the view decides where its thumb is
    bar.thumbPosition = toCoordinate(bar.thumbPosition + int64_t{sign} * distance);
  // A distance of 4 in an extent of 1000 is 0.4, cut to 0 and raised to 1 per cent; 250 gives 26.
  uifPanPercent(window.id,
                {vertical, sign * (static_cast<int64_t>(percentOfView(window, vertical, distance)) + 1)});
}

// The thumb's stretch of the world becomes the view; the other axis follows about its centre.
void viewFromThumb(UIFwindow_t& window, bool vertical, int64_t centre, int64_t size) {
  const span_t other = spanOf(window.view, !vertical);
  const int64_t middle = (other.low + other.high) / 2;
  setSpan(window.view, vertical, {centre - size / 2, centre + size / 2});
  // One unit is the least extent, so that fitting to the viewport's shape is governed by the
  // thumb's axis. Shrinking to fit is switched on for this one call and then put back.
  setSpan(window.view, !vertical, {middle, middle + 1});
  const bool shrinkToFit = std::exchange(window.shrinkToFit, true);
  showNewView(window);
  window.shrinkToFit = shrinkToFit;
}

// The meaning of offset depends on the code: a distance for the scrolls by an amount, the centre
// of the thumb once it has been sized. Size is used in the latter case alone, and an unknown code
// does nothing.
void scroll(UIFwindow_t& window, int code, coord_t offset, coord_t size) {
  if (code == UIF_DRAG_VERTICAL_THUMB || code == UIF_DRAG_HORIZONTAL_THUMB)
    startThumbDrag(window, code == UIF_DRAG_VERTICAL_THUMB, false);
  else if (code == UIF_SIZE_VERTICAL_THUMB || code == UIF_SIZE_HORIZONTAL_THUMB)
    startThumbDrag(window, code == UIF_SIZE_VERTICAL_THUMB, true);
  else if (code == UIF_SCROLL_DOWN_BY || code == UIF_SCROLL_UP_BY)
    scrollByDistance(window, true, code == UIF_SCROLL_UP_BY ? 1 : -1, offset);
  else if (code == UIF_SCROLL_LEFT_BY || code == UIF_SCROLL_RIGHT_BY)
    scrollByDistance(window, false, code == UIF_SCROLL_RIGHT_BY ? 1 : -1, offset);
  else if (code >= UIF_PAGE_UP && code <= UIF_STEP_RIGHT)
    uifScrollStep(window, code);
  else if (code == UIF_VERTICAL_THUMB_SIZED || code == UIF_HORIZONTAL_THUMB_SIZED)
    viewFromThumb(window, code == UIF_VERTICAL_THUMB_SIZED, offset, size);
}

// ---- Zooming

// Out: each side goes half as far again from the centre. In: it comes a quarter nearer.
UIFrect_t zoomed(const UIFrect_t& view, point_t centre, bool out) {
  // With the middle at 500, an edge at 1000 goes out to 1250 or in to 875.
  const auto side = [&](int64_t edge, int64_t middle) { return edge + (edge - middle) / (out ? 2 : -4); };
  const UIFrect_t rect = rectOf(side(view.topL.x, centre.x), side(view.topL.y, centre.y),
                                side(view.botR.x, centre.x), side(view.botR.y, centre.y));
  // In a tiny view the division gives 0 and zooming out would be stuck, so the view then grows by
  // one unit to the right and downwards.
  if (!out || rect != view) return rect;
  return rectOf(view.topL.x, view.topL.y, int64_t{view.botR.x} + 1, int64_t{view.botR.y} - 1);
}

void redrawAtOnce(UIFwindow_t& window) {
  const single_viewport_t alone(window.viewport);
  dsp90Clear();
  uifPanExposed(window.id, window.view);
  dspFlush();
}

// All views are applied before anything is drawn, so no pane is drawn while another still has its
// old view. A pane that shares both bars is met twice but drawn once.
void uifZoomSync(UIFwindow_t& window) {
  UIFapplyView(window);
  std::vector<UIFwindowId_t> ids;
  for (const bool vertical : {false, true})
    for (const UIFwindowId_t id : panesSharingBar(window, vertical)) {
      UIFwindow_t& pane = *UIFfindWindow(id);
      if (pane.fitsByShrinking())
        setSpan(pane.view, vertical, spanOf(window.view, vertical));
      else
        pane.scale = window.scale;
      UIFapplyView(pane);
      if (!std::ranges::count(ids, id)) ids.push_back(id);
    }
  ids.push_back(window.id);
  // Each is looked up again, since drawing one may close the next.
  for (const UIFwindowId_t id : ids)
    if (UIFwindow_t* pane = UIFfindWindow(id); pane && pane->viewport) redrawAtOnce(*pane);
}

void zoom(UIFwindowId_t id, bool out) {
  UIFwindow_t* const shown = shownWithNothingOver(id);
  if (!shown) return;
  UIFwindow_t& window = *shown;
  takeCrossHairAway(false);
  // About its own top left corner that corner stays put and the other one moves: (0,1000) to
  // (1000,0) zoomed out ends at (1500,-500). The scale is then derived from the new view.
  window.view = zoomed(window.view, window.fitsByShrinking() ? window.rawPointer : window.view.topL, out);
  if (!window.fitsByShrinking()) fitScaleToView(window);
  uifZoomSync(window);
  showCursorForFocus();
}

// ---- Moving a part of the picture

void movePicture(UIFwindow_t& window, const UIFrect_t& rect, point_t offset) {
  UIFselRecordVp(window);
  dspMoveRegion(
      lowerLeft(rect), upperRight(rect),
      {toCoordinate(int64_t{rect.topL.x} + offset.x), toCoordinate(int64_t{rect.botR.y} + offset.y)});
  window.drawing.penLost = true;
  for (const bool vertical : {true, false}) {
    const coord_t by = vertical ? offset.y : offset.x;
    const span_t span = spanOf(rect, vertical);
    UIFrect_t strip = rect;
    // The strip lies on the side that the picture left: 0 to 100 moved by 30 uncovers 0 to 30,
    // moved by -30 it uncovers 70 to 100.
    setSpan(strip, vertical, by < 0 ? span_t{span.high + by, span.high} : span_t{span.low, span.low + by});
    if (by != 0) uifAddDamage(window, strip);
  }
}

// What lies under another pane cannot be copied, so all that the move touches is drawn anew.
void redrawMovedPicture(UIFwindow_t& window, const UIFrect_t& rect, point_t offset) {
  // Covers the old and the new place together: 0 to 100 moved by 30 gives 0 to 130.
  uifAddDamage(
      window,
      rectOf(int64_t{rect.topL.x} + std::min(offset.x, 0), int64_t{rect.topL.y} + std::max(offset.y, 0),
             int64_t{rect.botR.x} + std::max(offset.x, 0), int64_t{rect.botR.y} + std::min(offset.y, 0)));
  window.update.clearFirst = true;
}

}  // namespace
}  // namespace uif

using namespace uif;

int UIFscroll(UIFwindowId_t windowId, int direction, coord_t offset, coord_t size) {
  traceCall("UIFscroll",
            {{"windowId", windowId}, {"direction", direction}, {"offset", offset}, {"size", size}});
  withWindow(windowId, [&](UIFwindow_t& window) { scroll(window, direction, offset, size); });
  return 0;
}

int UIFzoom(UIFwindowId_t windowId, int direction) {
  traceCall("UIFzoom", {{"windowId", windowId}, {"direction", direction}});
  // Each direction other than out zooms in.
  zoom(windowId, direction == UIF_ZOOM_OUT);
  return 0;
}

int UIFpanWindow(UIFwindowId_t windowId, coord_t xOffset, coord_t yOffset) {
  const arguments_t arguments = {{"windowId", windowId}, {"xOffset", xOffset}, {"yOffset", yOffset}};
  return onWindow("UIFpanWindow", arguments, windowId, [&](UIFwindow_t& window) {
    // Both percentages are worked out before the first pan, which may change or close the window.
    // They are rounded to the nearest, so 4 in an extent of 1000 moves nothing.
    const pan_t across = {false, std::llround(percentOfView(window, false, xOffset))};
    const pan_t up = {true, std::llround(percentOfView(window, true, yOffset))};
    uifPanPercent(windowId, across);
    uifPanPercent(windowId, up);
  });
}

int UIFpanRect(UIFwindowId_t windowId, UIFrect_t rect, coord_t xOffset, coord_t yOffset) {
  const arguments_t arguments = {
      {"windowId", windowId}, {"rect", rect}, {"xOffset", xOffset}, {"yOffset", yOffset}};
  return onWindow("UIFpanRect", arguments, windowId, [&](UIFwindow_t& window) {
    if (xOffset == 0 && yOffset == 0) return;
    if (!window.isShown() || vgetVisibility(window.viewport) != 0)
      return redrawMovedPicture(window, rect, {xOffset, yOffset});
    // Pending updates are drawn first, or the move would copy an outdated picture. They may close
    // the window, hence the second lookup.
    uifFlushPendingUpdates(windowId);
    if (UIFwindow_t* still = UIFfindWindow(windowId); still && still->viewport)
      movePicture(*still, rect, {xOffset, yOffset});
  });
}

}  // namespace kavit
