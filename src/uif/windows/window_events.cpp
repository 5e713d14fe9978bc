#include "uif/windows/window_events.h"

#include <algorithm>
#include <utility>

#include "uif/core/layers.h"
#include "uif/core/selection.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/internal_events.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"
#include "uif/windows/geometry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/title_bars.h"
#include "uif/windows/updates.h"
#include "uif/windows/views.h"

namespace kavit::uif {
namespace {

constexpr int EDGE_ZONE_PARTS = 20;  // auto-scroll starts within this part of the view from an edge

UIFwindow_t* windowOf(const UIFevent_t& event) {
  return event.recordClass == UIFrecordClass::window ? UIFfindWindow(event.id) : nullptr;
}

// ---- Notices

void aboutToChange(const UIFvpRecord_t& record) {
  liftWhatLiesOver(record.stream);
  UIFselWindowVp(record.value);
}

void reopenMenus(view_id topLevel) {
  UIFvpRecord_t* record = UIFfindVpRecord(topLevel);
  if (record && std::exchange(record->reopenQueued, false)) menuHooks().reopenMenus(topLevel);
}

bool resized(const UIFvpRecord_t& record) {
  UIFwindow_t* window = UIFfindWindow(record.value);
  if (!window || (!window->isPane() && enforceSizeLimits(*window))) return false;
  window->update.resized = true;
  UIFapplyView(*window);
  return true;
}

// Pixels are rounded on their way into the world and back, so a row or a column more is drawn at each edge.
UIFrect_t withEdges(const UIFrect_t& rect, coord_t pixel) {
  return rectOf(int64_t{rect.topL.x} - pixel, int64_t{rect.topL.y} + pixel, int64_t{rect.botR.x} + pixel,
                int64_t{rect.botR.y} - pixel);
}

void exposed(const UIFvpRecord_t& record, std::optional<UIFrect_t> rect) {
  UIFwindow_t* window = UIFfindWindow(record.value);
  if (!window) return;
  // A frame has a world of its own.
  const bool isPart = rect && record.stream == window->viewport;
  uifRequestExposeUpdate(*window,
                         isPart ? std::optional(withEdges(*rect, uifWorldPerPixel(record))) : std::nullopt);
}

int deliverToWindow(const UIFevent_t& event) {
  if (event.action == UIF_CHOSEN) return menuHooks().menuEvent(event);
  if (event.action == UIF_NOTIFIED) return callEventActions(event.id, event.argument);
  return UIFdispatchWindowEvent(event);
}

// Answers for a record with something of its window, or with the fallback when that is gone.
template <class Result>
auto askWindow(Result (*ask)(const UIFwindow_t&)) {
  return [ask](const UIFvpRecord_t& record) {
    const UIFwindow_t* window = UIFfindWindow(record.value);
    return window ? ask(*window) : Result{};
  };
}

// ---- Scrolling at the edges

// The scroll code for the edge that the pointer is near; 0 for none.
int edgeNear(const UIFwindow_t& window, point_t pointer) {
  const int64_t across = widthOf(window.view) / EDGE_ZONE_PARTS, up = heightOf(window.view) / EDGE_ZONE_PARTS;
  if (pointer.x >= window.view.botR.x - across) return UIF_SCROLL_RIGHT_BY;
  if (pointer.x <= window.view.topL.x + across) return UIF_SCROLL_LEFT_BY;
  if (pointer.y >= window.view.topL.y - up) return UIF_SCROLL_UP_BY;
  return pointer.y <= window.view.botR.y + up ? UIF_SCROLL_DOWN_BY : 0;
}

bool armAutoScroll(const UIFevent_t& event) {
  UIFwindow_t* window = windowOf(event);
  if (window && window->autoScroll && edgeNear(*window, {event.x, event.y}) &&
      !std::exchange(window->autoScrollQueued, true))
    postInternalEvent(internal_event_t::autoScroll, window->id);
  return false;
}

// The slower a window is drawn, the further each step goes: from a twentieth of the view to a half.
int autoScrollDivisor(int redrawHundredths) {
  constexpr int SLOW_REDRAW = 200;
  return redrawHundredths >= SLOW_REDRAW ? 2 : std::min(SLOW_REDRAW / std::max(redrawHundredths, 1) + 2, 20);
}

// Each step moves the world under the pointer, which asks for the next one. Without a pause between them the
// view would fly to the end.
void autoScrollStep(UIFwindowId_t id) {
  UIFwindow_t* window = UIFfindWindow(id);
  if (!window) return;
  window->autoScrollQueued = false;
  const int code = edgeNear(*window, window->rawPointer);
  if (!code || window->viewport != currentFocus().stream) return;
  if (runWhenOver(timer_kind_t::autoScrollPause, [id] { autoScrollStep(id); })) return;
  startTimer(timer_kind_t::autoScrollPause, REPEAT_MILLISECONDS, [] {});
  const bool vertical = code == UIF_SCROLL_UP_BY || code == UIF_SCROLL_DOWN_BY;
  callScrollActions(*window, vertical, code,
                    spanOf(window->view, vertical).extent() / autoScrollDivisor(window->update.lastDuration));
}

// ---- Keys and the pointer's coming and going

bool panOrZoomKey(const UIFevent_t& event) {
  const UIFwindow_t* window = windowOf(event);
  const int key = event.character;
  if (!window || key < UIF_KEY_ZOOM_OUT || key > UIF_KEY_PAN_LEFT) return false;
  if (!eventsEnabled(UIF_WINDOW_EVENTS)) return true;
  if (key == UIF_KEY_ZOOM_IN || key == UIF_KEY_ZOOM_OUT)
    actionsOf(*window, UIF_ZOOM)->call(window->id, key == UIF_KEY_ZOOM_IN ? UIF_ZOOM_IN : UIF_ZOOM_OUT);
  else if (key == UIF_KEY_PAN_UP || key == UIF_KEY_PAN_DOWN)
    callScrollActions(*window, true, key == UIF_KEY_PAN_UP ? UIF_PAGE_UP : UIF_PAGE_DOWN);
  else
    callScrollActions(*window, false, key == UIF_KEY_PAN_LEFT ? UIF_PAGE_LEFT : UIF_PAGE_RIGHT);
  return true;
}

bool activateWindow(const UIFevent_t& event) {
  UIFwindow_t* window = windowOf(event);
  if (!window) return false;
  // A window with a frame is entered twice; the application hears of the frame only.
  if (event.stream == window->viewport && window->outerViewport() != window->viewport) return true;
  if (uifCurrentWindowMode() == UIF_CURRENT_UNDER_POINTER) uifSetCurrentFlag(*window, event.value != 0);
  return false;
}

}  // namespace

void startWindowEvents() {
  defineViewportClass(
      UIFrecordClass::window,
      {.entered = askWindow(+[](const UIFwindow_t& window) { return window.opened; }),
       .aboutToChange = aboutToChange,
       .resized = resized,
       .exposed = exposed,
       .deliver = deliverToWindow,
       .worldPerPixel = askWindow(+[](const UIFwindow_t& window) { return window.unitsPerPixel; }),
       .title = askWindow(+[](const UIFwindow_t& window) { return window.title.value_or(""); }),
       .titleHighlighted = askWindow(+[](const UIFwindow_t& window) { return window.current; })});
  defineState(state_t::windowBase,
              {.move = armAutoScroll, .activate = activateWindow, .input = panOrZoomKey});
  onInternalEvent(internal_event_t::autoScroll, autoScrollStep);
  onInternalEvent(internal_event_t::reopenMenus, reopenMenus);
}

void liftWhatLiesOver(view_id viewport) {
  liftMenus(viewport);
  if (const UIFwindow_t* top = findTopWindow(windowAround(viewport));
      top && !top->extension->dockedDialogues.empty())
    dialogueHooks().liftDocked(top->id);
}

void liftMenusAround(UIFwindowId_t pane) {
  const UIFwindow_t* window = UIFfindWindow(pane);
  if (window && window->isPane() && window->parent->viewport) liftMenus(window->parent->viewport);
}

void liftMenus(view_id viewport) {
  if (!menuHooks().hasOpenMenus(viewport)) return;
  UIFvpRecord_t& top = *topLevelRecord(viewport);
  if (!std::exchange(top.reopenQueued, true)) postInternalEvent(internal_event_t::reopenMenus, top.stream);
  menuHooks().closeMenuPanes(viewport, viewport != top.stream);
}

}  // namespace kavit::uif
