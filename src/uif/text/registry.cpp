/*
 * Holds the text objects and views and joins changes to them with the event loop. A change asks
 * for a refresh, many requests become one event, and its handler paints the views, keeps the
 * cursor blinking and then sends the waiting notices. Notices are calls to the application and may
 * remove any view or text, so they come last and no pointer is used after them. startTextWindows
 * must have attached the handler before a refresh can paint.
 */
#include "uif/text/registry.h"

#include <algorithm>
#include <list>
#include <map>
#include <utility>

#include "runtime/program/log.h"
#include "uif/core/call_frame.h"
#include "uif/core/layers.h"
#include "uif/events.h"
#include "uif/input/timers.h"
#include "uif/text/view_painting.h"

namespace kavit::uif {

namespace {

constexpr int TEXT_EVENT = -32005;
constexpr int REFRESH_CODE = 1;
constexpr int BLINK_MILLISECONDS = 500;

// Map and list keep the addresses of their elements when others come or go, so pointers from
// findText and findView last until that element is removed.
struct registry_t {
  std::map<uiftext_t, text_store_t> texts;
  std::list<uiftext_view_t> views;  // newest first
  bool refreshPending = false;
} registry;

int lastHandle = 0;  // never used again, not even after a new start

// Whatever was done shows the cursor anew.
void paintViews(bool cursorDark = false) {
  stopTimer(timer_kind_t::cursorBlink);
  for (uiftext_view_t& view : registry.views) {
    view.cursorDark = cursorDark;
    tvPaint(view);
    // Each painting sets the timer up again with the opposite state for the next turn. When no
    // view shows a cursor it is not started, which ends the blinking.
    if (view.text && tvCursorShown(view))
      startTimer(timer_kind_t::cursorBlink, BLINK_MILLISECONDS, [cursorDark] {
        paintViews(!cursorDark);
        tvSendNotices();
      });
  }
}

bool tvTextEvent(int, int code) {
  if (code != REFRESH_CODE) {
    logFprintf(stderr, "UKNOWN textObject event %d\n", code);
    return true;
  }
  // Cleared before painting, so that a request made meanwhile sends a new event.
  registry.refreshPending = false;
  for (uiftext_view_t& view : registry.views) {
    view.keysPaused = false;
    if (view.text) tvReportCursor(view);
  }
  paintViews();
  tvSendNotices();
  return true;
}

}  // namespace

void startTextWindows() {
  UIFattachEventAction(TEXT_EVENT, tvTextEvent);
  atQuit(quit_step_t::afterWindows, [] { registry = {}; });
}

text_store_t* findText(uiftext_t handle) {
  if (handle == uiftext_t::defaultText) return &registry.texts[handle];
  const auto found = registry.texts.find(handle);
  return found == registry.texts.end() ? nullptr : &found->second;
}

text_store_t& clipboardText() {
  return *findText(uiftext_t::defaultText);
}

uiftext_t addText(int tabWidth) {
  // Counting starts at 1, which leaves 0 to the default text.
  const uiftext_t handle{++lastHandle};
  registry.texts[handle].tabWidth = tabWidth;
  return handle;
}

void removeText(uiftext_t handle) {
  registry.texts.erase(handle);
}

uiftext_view_t* findView(int windowId) {
  const auto found = std::ranges::find(registry.views, windowId, &uiftext_view_t::windowId);
  return found == registry.views.end() ? nullptr : &*found;
}

std::vector<uiftext_view_t*> viewsOf(const text_store_t* text) {
  std::vector<uiftext_view_t*> views;
  for (uiftext_view_t& view : registry.views)
    if (view.text == text) views.push_back(&view);
  return views;
}

uiftext_view_t& addView(int windowId) {
  return registry.views.emplace_front(uiftext_view_t{.windowId = windowId});
}

void removeView(int windowId) {
  registry.views.remove_if([windowId](const uiftext_view_t& view) { return view.windowId == windowId; });
}

void tvRequestRefresh() {
  if (registry.views.empty() || std::exchange(registry.refreshPending, true)) return;
  const call_frame_t untraced;
  UIFnotifyEvent(TEXT_EVENT, REFRESH_CODE);
}

void tvSendNotices() {
  // Collected first, since a notice may remove the view it came from. Notices added meanwhile wait
  // for the next call.
  std::vector<std::function<void()>> notices;
  for (uiftext_view_t& view : registry.views)
    for (auto& notice : std::exchange(view.notices, {})) notices.push_back(std::move(notice));
  for (const auto& notice : notices) notice();
}

int changeView(int windowId, const std::function<int(uiftext_view_t&)>& change) {
  uiftext_view_t* view = findView(windowId);
  if (!view) return UIFTEXT_NO_VIEW;
  const int result = change(*view);
  tvRequestRefresh();
  tvSendNotices();
  return result;
}

}  // namespace kavit::uif
