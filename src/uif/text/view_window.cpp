/*
 * Connects a text view to its window: events arrive here and are passed on to the pointer, key,
 * scroll and painting functions. Handlers get a window id and reach the view through changeView,
 * those for input by way of withText, which leaves a view without a text alone. Scroll bar events
 * are first converted from distances along the bar to lines or columns. Closing works with
 * findView instead, as it ends by destroying the window and perhaps the text.
 */
#include "uif/text/view_window.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "uif/dialogues.h"
#include "uif/input/keys.h"
#include "uif/input/timers.h"
#include "uif/text/registry.h"
#include "uif/text/view_painting.h"
#include "uif/windows.h"
#include "uif/windows/scroll_bars.h"

namespace kavit::uif {

namespace {

// Has to name each action that setTextViewActions installs, or deleteTextViewActions would leave
// some behind.
constexpr int VIEW_ACTIONS = UIF_UPDATE | UIF_ACTIVATE | UIF_MOVE | UIF_CLICK | UIF_DOUBLE_CLICK |
                             UIF_START_DRAG | UIF_END_DRAG | UIF_INPUT | UIF_CLOSE | UIF_ABORT;

// Input needs a text. The result claims the event.
bool withText(int windowId, const std::function<void(uiftext_view_t&)>& act) {
  return changeView(windowId, [&](uiftext_view_t& view) {
           // A view without a text still claims the event, although nothing is done.
           if (view.text) act(view);
           return 0;
         }) == 0;
}

// A distance along a bar, in lines or columns of which `hidden` are out of sight.
int distanceInText(const uiftext_view_t& view, bool vertical, int distance, int hidden) {
  const UIFwindow_t* window = UIFfindWindow(view.windowId);
  if (!window) return 0;
  // The thumb's whole travel stands for all that is hidden: with a travel of 200 and 80 hidden
  // lines, a distance of 50 is 20 lines. A text that fits the view gives 0.
  return static_cast<int>(
      std::lround(static_cast<double>(distance) * std::max(hidden, 0) / thumbTravel(*window, vertical)));
}

void scroll(uiftext_view_t& view, int code, int distance) {
  const int lines = distanceInText(view, true, distance, view.text->lineCount() - view.rows);
  const int columns = distanceInText(view, false, distance, view.text->widestLine - view.columns);
  switch (code) {
    case UIF_SCROLL_DOWN_BY:
      tvScrollBy(view, lines, 0);
      break;
    case UIF_SCROLL_UP_BY:
      tvScrollBy(view, -lines, 0);
      break;
    case UIF_SCROLL_LEFT_BY:
      tvScrollBy(view, 0, -columns);
      break;
    case UIF_SCROLL_RIGHT_BY:
      tvScrollBy(view, 0, columns);
      break;
    case UIF_PAGE_UP:
      tvScrollBy(view, -view.rows / 2, 0);
      break;
    case UIF_PAGE_DOWN:
      tvScrollBy(view, view.rows / 2, 0);
      break;
    case UIF_PAGE_LEFT:
      tvScrollBy(view, 0, -view.columns / 2);
      break;
    case UIF_PAGE_RIGHT:
      tvScrollBy(view, 0, view.columns / 2);
      break;
    case UIF_STEP_UP:
      tvScrollBy(view, -1, 0);
      break;
    case UIF_STEP_DOWN:
      tvScrollBy(view, 1, 0);
      break;
    case UIF_STEP_LEFT:
      tvScrollBy(view, 0, -1);
      break;
    case UIF_STEP_RIGHT:
      tvScrollBy(view, 0, 1);
      break;
    default:
      break;
  }
  // A dragged thumb has moved even if the text has not.
  view.verticalThumb = view.horizontalThumb = {};
}

bool tvScrollBarAction(int windowId, int code, int distance) {
  // A press on the thumb starts a drag and does not scroll by itself, so the view is not needed
  // here.
  if (code == UIF_DRAG_VERTICAL_THUMB || code == UIF_DRAG_HORIZONTAL_THUMB)
    return UIFdragThumb(windowId, code == UIF_DRAG_VERTICAL_THUMB) == UIF_OK;
  return withText(windowId, [&](uiftext_view_t& view) { scroll(view, code, distance); });
}

bool repaint(int windowId) {
  return changeView(windowId, [](uiftext_view_t& view) {
           // The layout is made anew each time, and as it forgets the painted rows, the paint that
           // follows draws everything. This also runs for a view without a text.
           tvLayout(view);
           tvPaint(view);
           return 0;
         }) == 0;
}

// A key of the keypad sends its digit behind its own code.
bool isKeypadEcho(int lastCode, int code) {
  // After the keypad's code for 7, a plain '7' is taken for its echo and dropped. The same digit
  // after any other key is typed.
  return code >= '1' && code <= '9' && lastCode == keypadCode(code - '0');
}

bool onKey(int windowId, int code) {
  bool accepted = true;
  withText(windowId, [&](uiftext_view_t& view) {
    // The exchange records each key, dropped ones included, so an echo is dropped once and a '7'
    // that follows it counts as typed.
    if (!isKeypadEcho(std::exchange(view.lastKey, code), code))
      accepted = tvOnKey(view, static_cast<uint8_t>(code), clipboardText());
  });
  // Shown only after changeView has returned, not while the view is being changed.
  if (!accepted) UIFalert(UIF_WARNING_ALERT, "Text is Read Only");
  return true;
}

bool onCloseView(int windowId) {
  const uiftext_view_t* view = findView(windowId);
  // Everything needed from the view is read before its window is destroyed. The text goes with its
  // last view, except for the default text, which is kept.
  const bool lastView = view && view->text && viewsOf(view->text).size() == 1;
  const uiftext_t text = lastView ? view->handle : uiftext_t::defaultText;
  UIFdestroyWindow(windowId);
  if (text != uiftext_t::defaultText) UIFTEXTdestroyText(text);
  return true;
}

// With the middle button only a click counts.
UIFaction_t pointerAction(void (*act)(uiftext_view_t&, int x, int y)) {
  return [act](int windowId, int x, int y, int modifiers) {
    // Moves, drags and double clicks with the middle button are claimed but have no effect.
    return (modifiers & UIF_MIDDLE_BUTTON) ||
           withText(windowId, [&](uiftext_view_t& view) { act(view, x, y); });
  };
}

}  // namespace

int addTextScrollBars(int windowId, bool vertical, bool horizontal) {
  if (!vertical && !horizontal) return UIF_OK;
  const auto actionIf = [](bool wanted) { return wanted ? UIFaction_t(tvScrollBarAction) : nullptr; };
  if (const int error = UIFaddScrollBars(windowId, actionIf(horizontal), actionIf(vertical), nullptr, true))
    return error;
  // The range in which placeThumb works out sizes: a thumb of 2048000 fills a fifth of the bar.
  // The first call that fails ends the set-up and its error is returned.
  if (const int error = UIFsetScrollLimits(windowId, true, 1, TEXT_SCROLL_RANGE)) return error;
  return UIFsetScrollLimits(windowId, false, 1, TEXT_SCROLL_RANGE);
}

void setTextViewActions(int windowId) {
  UIFsetWindowAction(windowId, UIF_UPDATE | UIF_ABORT, repaint);
  UIFsetWindowAction(windowId, UIF_CLOSE, onCloseView);
  UIFsetWindowAction(windowId, UIF_INPUT, onKey);
  UIFsetWindowAction(windowId, UIF_ACTIVATE, [](int window, int entered) {
    return withText(window, [&](uiftext_view_t& view) { view.active = entered; });
  });
  UIFsetWindowAction(windowId, UIF_MOVE, pointerAction(tvOnMove));
  UIFsetWindowAction(windowId, UIF_START_DRAG, pointerAction(tvOnStartDrag));
  UIFsetWindowAction(windowId, UIF_END_DRAG, pointerAction(tvOnEndDrag));
  UIFsetWindowAction(windowId, UIF_DOUBLE_CLICK, pointerAction([](uiftext_view_t& view, int x, int y) {
                       tvOnDoubleClick(view, x, y, uifElapsed());
                     }));
  // Not made with pointerAction, because a click with the middle button does count: it extends the
  // selection.
  UIFsetWindowAction(windowId, UIF_CLICK, [](int window, int x, int y, int modifiers) {
    return withText(window, [&](uiftext_view_t& view) {
      tvOnClick(view, x, y, modifiers & UIF_MIDDLE_BUTTON, uifElapsed());
    });
  });
}

void deleteTextViewActions(int windowId) {
  UIFdeleteWindowAction(windowId, VIEW_ACTIONS);
}

}  // namespace kavit::uif
