/*
 * Gathers requests to draw windows again and turns them into calls of their update actions. A
 * request changes the flags and the damage region of a window and posts an internal event;
 * handleUpdate checks the flag when the event arrives, and uifRunUpdate takes the damage, clips,
 * draws the background and calls the actions. Flags, not events, hold the state, so an event whose
 * flag was cleared meanwhile has no effect. Application code may close the window, which is why it
 * is looked up again by its id after calls that can lead there.
 */
#include "uif/windows/updates.h"

#include <utility>

#include "uif/core/selection.h"
#include "uif/drawing/attributes.h"
#include "uif/drawing/grids.h"
#include "uif/input/event_routing.h"
#include "uif/input/internal_events.h"
#include "uif/windows/cursor.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/regions.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/window_events.h"

namespace kavit {
namespace uif {
namespace {

using queued_flag_t = bool update_state_t::*;

// The region is made with the window's record and freed with it, so it is found as long as the
// window exists.
region_t& damageOf(const UIFwindow_t& window) {
  return *findRegion(window.update.damage);
}

// Without a rectangle, each to its own view.
void uifClipWindowRect(UIFwindow_t& window, std::optional<UIFrect_t> rect) {
  std::vector<UIFwindow_t*> panes = duplicatesOf(window);
  panes.push_back(&window);
  for (const UIFwindow_t* pane : panes) {
    if (!pane->viewport) continue;
    const single_viewport_t alone(pane->viewport);
    // All panes get the same rectangle, but turned to run the way of each pane's own view.
    const UIFrect_t clip = oriented(rect.value_or(pane->view), pane->view);
    dspLimClip(lowerLeft(clip), upperRight(clip));
  }
}

// A duplicate has a view of its own, and is drawn by the same update.
region_t everythingShownOf(const UIFwindow_t& window) {
  region_t area = region_t::of(window.view);
  for (const UIFwindow_t* duplicate : duplicatesOf(window))
    if (duplicate->viewport) area.add(duplicate->view);
  return area;
}

// The grid is left to the clip: a column or row of its points may be rounded into an area that it lies just
// outside of.
void drawBackground(UIFwindow_t& window, bool clear) {
  if (!clear && window.shownGrid == UIF_NONE) return;
  // The grid is drawn in UIF_DRAW whatever mode the application has set, and that mode is put back
  // afterwards. Clearing has to come before the grid, or it would wipe it out.
  const int drawMode = window.drawing.drawMode;
  setDrawMode(window, UIF_DRAW);
  UIFselRecordVp(window);
  if (clear) dsp90Clear();
  uifDrawWindowGrid(window, everythingShownOf(window).box);
  setDrawMode(window, drawMode);
}

// The actions get a region of their own, so that damage which comes meanwhile is kept for the next update.
void callUpdateActions(UIFwindow_t& window, region_t area) {
  const UIFwindowId_t id = window.id;
  const UIFregion_t delivered = window.update.delivered;
  // After the swap `area` holds what the delivered region held before, and the last line puts that
  // back. An update run from within an update action thus leaves the outer one its own region.
  std::swap(*findRegion(delivered), area);
  UIFevent_t event = UIFfillEvent(UIFrecordClass::window, id, window.viewport);
  event.action = UIF_UPDATE;
  UIFselRecordVp(window);
  UIFrouteEvent(event);
  if (const UIFwindow_t* still = UIFfindWindow(id)) *findRegion(still->update.delivered) = std::move(area);
}

void uifRunUpdate(UIFwindow_t& window) {
  const UIFwindowId_t id = window.id;
  // Flags and damage are taken before anything is drawn or called, so that requests made by the
  // update actions count for the next update and are not lost in this one.
  const bool clipped = std::exchange(window.update.clipToDamage, false);
  // The exchange stands first so that the request to clear is used up even if the window does not
  // want clearing.
  const bool clear = std::exchange(window.update.clearFirst, false) && window.clearOnUpdate;
  region_t area = std::exchange(damageOf(window), {});
  if (!window.viewport) return;
  // An update that is not clipped covers the whole view and those of the duplicates, whatever
  // damage was gathered.
  if (!clipped) area = everythingShownOf(window);

  takeCrossHairAway(false);
  // The clip is the box of the damage, while the actions are given the region itself.
  if (clipped) uifClipWindowRect(window, area.box);
  drawBackground(window, clear);
  callUpdateActions(window, std::move(area));
  // Puts the clip back to the view of each pane, unless the actions have closed the window.
  if (UIFwindow_t* still = UIFfindWindow(id); still && clipped) uifClipWindowRect(*still, std::nullopt);
  dspFlush();
  showCursorForFocus();
}

// The flags decide whether there is work, not the events.
void handleUpdate(UIFwindowId_t id, queued_flag_t queued, bool force) {
  UIFwindow_t* window = UIFfindWindow(id);
  // The flag is down when a wider request has taken this one over or a flush has already served
  // it.
  if (!window || !(window->update.*queued)) return;
  const bool isExpose = queued == &update_state_t::exposeQueued;
  // With both kinds of update action disabled the flag stays up, so that postWaitingUpdate can
  // post the event again. Exposures and forced updates go ahead regardless.
  if (!force && !isExpose && !(window->enabledActions & (UIF_UPDATE | UIF_LATE_UPDATE))) return;
  if (window->update.resized) UIFrebuildScrollBars(*window);
  window->update.*queued = false;
  // An update of the whole view draws the duplicates too, so their requests of the same kind are
  // dropped. A clipped one leaves them standing.
  if (!window->update.clipToDamage)
    for (UIFwindow_t* duplicate : duplicatesOf(*window)) {
      if (duplicate->update.resized) UIFrebuildScrollBars(*duplicate);
      duplicate->update.*queued = false;
    }
  if (window->viewport) liftWhatLiesOver(window->viewport);
  if (UIFwindow_t* still = UIFfindWindow(id)) uifRunUpdate(*still);
}

void clearViewport(const UIFwindow_t& window) {
  if (!window.isShown()) return;
  const single_viewport_t alone(window.viewport);
  dsp90Clear();
}

}  // namespace

void uifAddDamage(UIFwindow_t& window, UIFrect_t rect) {
  // While a filled shape is being gathered only its box grows; nothing is queued.
  if (window.drawing.inFilledShape) {
    window.drawing.filledShapeBox = united(window.drawing.filledShapeBox, rect);
    return;
  }
  update_state_t& update = window.update;
  // The whole view is due already, so a part of it adds nothing.
  if ((update.windowQueued || update.exposeQueued) && !update.clipToDamage) return;
  const UIFrect_t& view = window.view;
  // Cuts the rectangle to the view, with y growing upwards. In a view from (0, 100) to (100, 0), a
  // rectangle from (-20, 50) to (30, -10) becomes (0, 50) to (30, 0). What has no width or height
  // left is dropped.
  rect = {{std::max(rect.topL.x, view.topL.x), std::min(rect.topL.y, view.topL.y)},
          {std::min(rect.botR.x, view.botR.x), std::max(rect.botR.y, view.botR.y)}};
  if (widthOf(rect) <= 0 || heightOf(rect) <= 0) return;
  damageOf(window).add(rect);
  // A clipped exposure that is waiting will draw this damage too, and a region update already
  // queued needs no second event.
  if (update.exposeQueued || std::exchange(update.regionQueued, true)) return;
  update.clipToDamage = true;
  postInternalEvent(internal_event_t::regionUpdate, window.id);
}

void uifRequestWindowUpdate(UIFwindow_t& window, bool clear) {
  update_state_t& update = window.update;
  // Once asked for, clearing stays due until an update runs, even if later requests do without it.
  update.clearFirst |= clear;
  // The request for the whole window takes over a region update, whose event will find its flag
  // down. A waiting exposure serves this request as well, now without a clip.
  update.clipToDamage = update.regionQueued = false;
  if (!update.exposeQueued && !std::exchange(update.windowQueued, true))
    postInternalEvent(internal_event_t::windowUpdate, window.id);
}

void uifRequestExposeUpdate(UIFwindow_t& window, std::optional<UIFrect_t> rect) {
  update_state_t& update = window.update;
  // Must be read before the flags change: a single exposed rectangle may not narrow an update that
  // already covers the whole view.
  const bool allIsDamaged = (update.windowQueued || update.exposeQueued) && !update.clipToDamage;
  update.clipToDamage = rect && !allIsDamaged;
  if (update.clipToDamage) damageOf(window).add(*rect);
  update.clearFirst = true;
  // The exposure takes over the other two kinds. Damage they had gathered stays in the region and
  // is drawn with it.
  update.windowQueued = update.regionQueued = false;
  if (!std::exchange(update.exposeQueued, true)) postInternalEvent(internal_event_t::exposeUpdate, window.id);
}

void postWaitingUpdate(const UIFwindow_t& window) {
  // Exposures need no second event, because handleUpdate never holds them back.
  if (window.update.windowQueued) postInternalEvent(internal_event_t::windowUpdate, window.id);
  if (window.update.regionQueued) postInternalEvent(internal_event_t::regionUpdate, window.id);
}

void uifFlushPendingUpdates(UIFwindowId_t id) {
  // Runs even if the update actions are disabled. Once one pass has closed the window, the others
  // find no record and do nothing.
  for (const queued_flag_t queued :
       {&update_state_t::exposeQueued, &update_state_t::windowQueued, &update_state_t::regionQueued})
    handleUpdate(id, queued, true);
}

void uifPanExposed(UIFwindowId_t id, const UIFrect_t& area) {
  UIFwindow_t* window = UIFfindWindow(id);
  if (!window || !window->viewport) return;
  // Draws the grid only, without clearing. Requests that are waiting keep their flags and damage.
  drawBackground(*window, false);
  callUpdateActions(*window, region_t::of(area));
}

void startUpdates() {
  const auto handler = [](queued_flag_t queued) {
    return [queued](int id) { handleUpdate(id, queued, false); };
  };
  onInternalEvent(internal_event_t::windowUpdate, handler(&update_state_t::windowQueued));
  onInternalEvent(internal_event_t::regionUpdate, handler(&update_state_t::regionQueued));
  onInternalEvent(internal_event_t::exposeUpdate, handler(&update_state_t::exposeQueued));
}

}  // namespace uif

using namespace uif;

int UIFupdateWindow(UIFwindowId_t windowId) {
  return onWindow("UIFupdateWindow", {{"windowId", windowId}}, windowId, [](UIFwindow_t& window) {
    // A top-level window that is not shown is passed over; a pane gets its request in either case.
    if (!window.isPane() && !window.isShown()) return;
    if (window.isPane() || window.groups.empty()) return uifRequestWindowUpdate(window, false);
    // Duplicates behind the first pane of a ring are skipped, since a full update of a pane draws
    // its duplicates along with it.
    for (const UIFwindow_t::ring_t& ring : window.groups)
      for (const auto& pane : ring)
        if (pane == ring.front() || !pane->duplication) uifRequestWindowUpdate(*pane, false);
  });
}

int UIFupdateRect(UIFwindowId_t windowId, UIFrect_t rectangle) {
  const auto print = [&] {
    trace("%sUIFupdateRect(windowId, rectangle);\n",
          argumentLines({{"windowId", windowId}, {"rect", rectangle}}).c_str());
  };
  const auto damage = [&](UIFwindow_t& window) {
    uifAddDamage(window, window.checkRects ? oriented(rectangle, window.view) : rectangle);
  };
  return tracedAs("UIFupdateRect", print, [&] { return withWindow(windowId, damage); });
}

int UIFupdateRegion(UIFwindowId_t windowId, UIFregion_t region) {
  return traced("UIFupdateRegion", {{"windowId", windowId}, {"region", region}}, [&] {
    const region_t* found = findRegion(region);
    // Only the box of the region becomes damage, so parts between its rectangles are drawn again
    // too.
    return found ? UIFupdateRect(windowId, found->box) : UIF_INVALID_REGION;
  });
}

int UIFclearWindow(UIFwindowId_t windowId) {
  return onWindow("UIFclearWindow", {{"windowId", windowId}}, windowId, [](UIFwindow_t& window) {
    // Clears at once and requests no update, so the windows stay empty until something else draws
    // in them.
    for (const UIFwindow_t* duplicate : duplicatesOf(window)) clearViewport(*duplicate);
    clearViewport(window);
    dspFlush();
  });
}

}  // namespace kavit
