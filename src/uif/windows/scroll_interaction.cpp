/*
 * Turns mouse events on scroll bars into calls of the window's scroll actions. A press is recorded
 * when the button goes down, and the handlers for clicks, repeats and drags work from that record.
 * A held arrow or trough pushes a state that repeats its step; a slider drag pushes one that just
 * draws the slider until the release, when the action is called. Press and drag live in one shared
 * variable, so there is at most one of each. Actions may close the bar or its window, so handlers
 * look the owner up again before they use it after a call. The states must be defined by
 * startScrollInteraction before events arrive.
 */
#include "uif/windows/scroll_interaction.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "device/drawing/world_units.h"
#include "uif/core/selection.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/pointer.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"
#include "uif/windows/entry.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/window_events.h"
#include "widgets/widgets.h"

namespace kavit {
namespace uif {
namespace {

// The part the button went down on; `bar` is 0 when there is none. `shownPressed` tells how the
// part is drawn now, and `repeats` that the arrowRepeat state was pushed and has to be removed.
struct scroll_press_t {
  view_id bar = 0;
  wgt_part_kind_t part = 0;
  point_t position;
  bool shownPressed = false;
  bool repeats = false;
};

// `slider` is what the drag has reached so far. The window's own thumb stays unchanged meanwhile,
// and the movement is measured from it.
struct drag_t {
  view_id bar;
  bool resizes;
  int64_t grabbedAt;  // a scroll value
  wgt_slider_t slider;
};

struct scrolling_t {
  scroll_press_t press;
  std::optional<drag_t> drag;
} scrolling;

// A bar with its window. It holds only until the application is called.
struct owned_bar_t {
  UIFwindow_t& window;
  bool vertical;
  scroll_bar_t& bar;
};

std::optional<owned_bar_t> UIFfindWindowOfVp(view_id viewport) {
  const UIFvpRecord_t* record = UIFfindVpRecord(viewport);
  UIFwindow_t* window = record ? UIFfindWindow(ownerId(*record)) : nullptr;
  if (!window) return std::nullopt;
  // Whatever is not the vertical bar counts as the horizontal one, so the viewport has to be that
  // of a scroll bar.
  const bool vertical = window->verticalBar.viewport == viewport;
  return owned_bar_t{*window, vertical, window->bar(vertical)};
}

bool isBarEvent(const UIFevent_t& event) {
  return event.recordClass == UIFrecordClass::scrollBar;
}

bool isTrough(wgt_part_kind_t part) {
  // Relies on the four trough kinds being numbered in one run, from troughAbove to troughRight.
  return part >= wgt_part::troughAbove && part <= wgt_part::troughRight;
}

// The code of a part that scrolls by a step or a page; 0 for the others.
int stepCodeOf(wgt_part_kind_t part) {
  constexpr std::pair<wgt_part_kind_t, int> STEPS[] = {
      {wgt_part::upArrow, UIF_STEP_UP},      {wgt_part::downArrow, UIF_STEP_DOWN},
      {wgt_part::leftArrow, UIF_STEP_LEFT},  {wgt_part::rightArrow, UIF_STEP_RIGHT},
      {wgt_part::troughAbove, UIF_PAGE_UP},  {wgt_part::troughBelow, UIF_PAGE_DOWN},
      {wgt_part::troughLeft, UIF_PAGE_LEFT}, {wgt_part::troughRight, UIF_PAGE_RIGHT}};
  for (const auto& [kind, code] : STEPS)
    if (kind == part) return code;
  return 0;
}

wgt_part_kind_t partAt(view_id bar, point_t position) {
  // The bar is selected before the pick. A position that hits no part gives 0.
  UIFcacheSelVp(bar);
  const std::optional<dtl_pick_t> pick = dtlPickResource(bar, position);
  return pick ? pick->kind : 0;
}

int64_t valueAt(const owned_bar_t& owner, point_t position) {
  return wgtScrollValueAt(owner.bar.viewport, owner.vertical ? position.y : position.x);
}

void scrollBy(const owned_bar_t& owner, int64_t distance) {
  // The sign picks the code and the amount is passed without it: -30 on a vertical bar becomes
  // UIF_SCROLL_DOWN_BY with 30.
  const int towardsLow = owner.vertical ? UIF_SCROLL_DOWN_BY : UIF_SCROLL_LEFT_BY;
  const int towardsHigh = owner.vertical ? UIF_SCROLL_UP_BY : UIF_SCROLL_RIGHT_BY;
  callScrollActions(owner.window, owner.vertical, distance < 0 ? towardsLow : towardsHigh,
                    std::abs(distance));
}

void showScrollPress(bool pressed) {
  scroll_press_t& press = scrolling.press;
  const UIFvpRecord_t* record = UIFfindVpRecord(press.bar);
  // The flag is updated even when the bar has no record any more, and drawing is skipped if
  // nothing changed.
  if (std::exchange(press.shownPressed, pressed) == pressed || !record) return;
  UIFcacheSelVp(press.bar);
  wgtSetScrollPartPressed(press.bar, record->argument, press.part, pressed);
}

void endPress() {
  // The release is drawn before the press is cleared, since that needs the bar and the part.
  showScrollPress(false);
  if (scrolling.press.repeats) {
    UIFstopRepeat();
    removeState(state_t::arrowRepeat);
  }
  scrolling.press = {};
}

// ---- Arrows, troughs and end marks

void scrollArrowStep(const owned_bar_t& owner, bool towardsHigh) {
  // The way from the thumb to that end of the range. With a range of 0 to 100 and the thumb at 40
  // it is 60 towards the high end and -40 towards the low one. A thumb already there calls
  // nothing.
  const int64_t distance = int64_t{towardsHigh ? owner.bar.high : owner.bar.low} - owner.bar.thumbPosition;
  if ((towardsHigh ? distance : -distance) < 1) return;
  showScrollPress(true);
  scrollBy(owner, distance);
  // If the action closed the bar, the press was cleared with it and this does nothing.
  showScrollPress(false);
}

// With the middle button a trough does not page: a click jumps there, and a drag sizes the thumb.
bool steps(const UIFevent_t& event) {
  const wgt_part_kind_t part = scrolling.press.part;
  return stepCodeOf(part) && !(isTrough(part) && (event.modifiers & UIF_MIDDLE_BUTTON));
}

bool scrollBarPressed(const UIFevent_t& event) {
  if (!isBarEvent(event)) return false;
  // Clears a press whose release never came.
  endPress();
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(event.stream);
  // With window events switched off the press is still taken, but not recorded.
  if (!owner || !eventsEnabled(UIF_WINDOW_EVENTS)) return true;
  const wgt_part_kind_t part = partAt(event.stream, {event.x, event.y});
  scrolling.press = {event.stream, part, {event.x, event.y}};
  if (steps(event)) {
    if (wgtGetGuiStyle() == wgt_gui_style_t::openlook || wgtGetGuiStyle() == wgt_gui_style_t::windows)
      uifNoteScrollDuringPress();
    showScrollPress(true);
    // The action comes last, since `owner` may not hold after it.
    callScrollActions(owner->window, owner->vertical, stepCodeOf(part));
  } else if (part >= wgt_part::topEnd && part <= wgt_part::rightEnd) {
    // The top and right end marks stand for the high end of the range.
    scrollArrowStep(*owner, part == wgt_part::topEnd || part == wgt_part::rightEnd);
  }
  return true;
}

bool barClicked(const UIFevent_t& event) {
  if (!isBarEvent(event)) return false;
  // Copied, because endPress clears it.
  const wgt_part_kind_t part = scrolling.press.part;
  endPress();
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(event.stream);
  const bool jumps = (event.modifiers & UIF_MIDDLE_BUTTON) && (isTrough(part) || part == wgt_part::slider);
  // The jump is asked for as a distance from the thumb: a click at 70 with the thumb at 40 scrolls
  // by 30 towards the high end. Without a range the values mean nothing.
  if (jumps && owner && owner->bar.rangeSet)
    scrollBy(*owner, valueAt(*owner, {event.x, event.y}) - owner->bar.thumbPosition);
  return true;
}

bool barReleased(const UIFevent_t& event) {
  // During a slider drag the press is kept; sliderReleased clears both through
  // endScrollInteraction.
  if (isBarEvent(event) && !scrolling.drag) endPress();
  return isBarEvent(event);
}

bool redrawScrollBar(const UIFevent_t& event) {
  if (!isBarEvent(event)) return false;
  UIFcacheSelVp(event.stream);
  dtlRedrawDialog(event.stream);
  return true;
}

// Off the part the repeat stops for good, so that a held trough does not page past the pointer.
bool repeatScrollStep(const UIFevent_t& event) {
  // A copy, as the action called below may end the press.
  const scroll_press_t press = scrolling.press;
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(press.bar);
  if (press.shownPressed && owner && event.stream == press.bar &&
      partAt(press.bar, {event.x, event.y}) == press.part) {
    // The next repeat is requested before the action runs. If the action closes the bar, endPress
    // can then still stop it.
    UIFrepeatEvent(event, {});
    callScrollActions(owner->window, owner->vertical, stepCodeOf(press.part));
  } else {
    UIFstopRepeat();
    // This also clears `shownPressed`, so moving back onto the part does not resume the steps.
    showScrollPress(false);
  }
  return true;
}

bool dragStarted(const UIFevent_t& event) {
  if (!isBarEvent(event)) return false;
  scroll_press_t& press = scrolling.press;
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(press.bar);
  if (!owner) return true;
  if (steps(event)) {
    // Noted so that endPress knows to remove the state again.
    press.repeats = true;
    UIFpushState(state_t::arrowRepeat);
    UIFevent_t move = event;
    // The repeated event must be a move, because arrowRepeat does its stepping in its move
    // handler.
    move.action = UIF_MOVE;
    UIFrepeatEvent(move, {});
  } else if (press.part == wgt_part::slider || isTrough(press.part)) {
    // Nothing is dragged yet. The action is told what the user wants, and the slider starts to
    // follow when startThumbDrag is called. The middle button asks for a new size, the others for
    // a move.
    const int drag = owner->vertical ? UIF_DRAG_VERTICAL_THUMB : UIF_DRAG_HORIZONTAL_THUMB;
    const int size = owner->vertical ? UIF_SIZE_VERTICAL_THUMB : UIF_SIZE_HORIZONTAL_THUMB;
    callScrollActions(owner->window, owner->vertical, event.modifiers & UIF_MIDDLE_BUTTON ? size : drag);
  }
  return true;
}

// ---- The slider

state_t stateOf(const drag_t& drag) {
  return drag.resizes ? state_t::sliderResize : state_t::sliderDrag;
}

// A bar is narrow and a hand unsteady, so the pointer counts anywhere in the same window.
std::optional<point_t> pointerInBar(view_id bar, const UIFevent_t& event) {
  if (event.stream == bar) return point_t{event.x, event.y};
  // A pointer in another top-level window has no position on this bar.
  if (!event.stream || topLevelRecord(event.stream) != topLevelRecord(bar)) return std::nullopt;
  const box_t world = dtlGetDialogWindow(bar);
  point_t pixel, first, last;
  // Pointer and bar have different world coordinates, so they are compared in pixels. A bar
  // without width or height in pixels is refused, as the division below would be by 0.
  if (!vWorldToDevice(event.stream, rawPointer(), pixel) || !vWorldToDevice(bar, world.ll, first) ||
      !vWorldToDevice(bar, world.ur, last) || first.x == last.x || first.y == last.y)
    return std::nullopt;
  // Gives the same share of the world range as of the pixels, held between the ends. It also works
  // where pixels run the other way: from 300 down to 100, pixel 250 is -50 / -200 = 0.25 of the
  // way.
  const auto between = [](coord_t low, coord_t high, int done, int whole) {
    return static_cast<coord_t>(low + std::clamp(static_cast<double>(done) / whole, 0.0, 1.0) *
                                          (int64_t{high} - low));
  };
  return point_t{between(world.ll.x, world.ur.x, pixel.x - first.x, last.x - first.x),
                 between(world.ll.y, world.ur.y, pixel.y - first.y, last.y - first.y)};
}

bool followPointer(const UIFevent_t& event) {
  // Runs just while a drag is set.
  drag_t& drag = *scrolling.drag;
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(drag.bar);
  const std::optional<point_t> position = pointerInBar(drag.bar, event);
  // Without a position the slider stays where it was last drawn.
  if (!owner || !position) return true;
  const scroll_bar_t& bar = owner->bar;
  const auto inRange = [&](int64_t value) {
    return std::max<int64_t>(std::min<int64_t>(value, bar.high), bar.low);
  };
  const int64_t value = valueAt(*owner, *position);
  // A resize spans from the press to the pointer: pressed at 20 and now at 60, the length is 40
  // and the middle 40. A move shifts the thumb by as much as the pointer went: thumb at 50,
  // grabbed at 55, pointer at 75 gives 70.
  if (drag.resizes)
    drag.slider = {std::abs(inRange(value) - drag.grabbedAt), (inRange(value) + drag.grabbedAt) / 2};
  else
    drag.slider.position = bar.thumbPosition + value - drag.grabbedAt;
  // On a move the stored position may lie beyond the range; what is drawn is kept inside it.
  showSlider(bar, {drag.slider.length, inRange(drag.slider.position)});
  return true;
}

// Any release ends it, wherever it happens.
bool sliderReleased(const UIFevent_t& event) {
  // The end of a drag brings a last pointer position, which still counts.
  if (event.action == UIF_END_DRAG) followPointer(event);
  // Copied, because endScrollInteraction empties the shared drag. It is ended before the action is
  // called, so the action finds no drag under way and may start another.
  const drag_t drag = *scrolling.drag;
  endScrollInteraction(drag.bar);
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(drag.bar);
  if (!owner) return true;
  const int sized = owner->vertical ? UIF_VERTICAL_THUMB_SIZED : UIF_HORIZONTAL_THUMB_SIZED;
  // A button that was only held has not asked for a size.
  const bool hasSize = drag.slider.length >= wgtScrollLengthOf(drag.bar, owner->vertical, DRAG_PIXELS);
  // A resize reports middle and length, a move the distance from the thumb the window still has.
  if (drag.resizes && hasSize)
    callScrollActions(owner->window, owner->vertical, sized, drag.slider.position, drag.slider.length);
  else if (!drag.resizes)
    scrollBy(*owner, drag.slider.position - owner->bar.thumbPosition);
  // The action may have scrolled less than asked, or not at all.
  if (const auto after = UIFfindWindowOfVp(drag.bar))
    showSlider(after->bar, {after->bar.thumbSize, after->bar.thumbPosition});
  return true;
}

bool isOfDraggedBar(const UIFevent_t& event) {
  // Takes the event without doing anything, so that a further press on the bar leaves the drag
  // alone.
  return event.stream == scrolling.drag->bar;
}

int dragEntry(call_name_t call, UIFwindowId_t windowId, bool vertical, bool resize) {
  return onWindow(call, {{"windowId", windowId}, {"vertical", vertical}}, windowId,
                  [&](UIFwindow_t& window) { return startThumbDrag(window, vertical, resize); });
}

}  // namespace

int startThumbDrag(const UIFwindow_t& window, bool vertical, bool resize) {
  // Looked up by viewport, so that a pane sharing a bar gets the window the bar is registered for.
  const std::optional<owned_bar_t> owner = UIFfindWindowOfVp(window.bar(vertical).viewport);
  if (!owner) return UIF_NO_SCROLL_BAR;
  const scroll_bar_t& bar = owner->bar;
  if (!bar.rangeSet) return UIF_NO_LIMITS;
  // The state of an earlier drag has to go before its record is overwritten, since stateOf reads
  // the state from it.
  if (scrolling.drag) removeState(stateOf(*scrolling.drag));
  const bool isGrabbed = scrolling.press.bar == bar.viewport;
  // Without a press on this bar the thumb's own position counts as grabbed. The middle of the
  // slider then goes straight to the pointer.
  const int64_t grabbedAt = isGrabbed ? valueAt(*owner, scrolling.press.position) : bar.thumbPosition;
  scrolling.drag = {bar.viewport, resize, grabbedAt, {bar.thumbSize, bar.thumbPosition}};
  UIFpushState(stateOf(*scrolling.drag));
  return UIF_OK;
}

wgt_part_kind_t heldScrollPart(view_id bar) {
  return scrolling.press.bar == bar && scrolling.press.shownPressed ? scrolling.press.part : 0;
}

void endScrollInteraction(view_id bar) {
  // For a bar that is neither pressed nor dragged nothing happens. Otherwise the bar must still be
  // registered, or its part is not drawn as released.
  if (scrolling.press.bar == bar) endPress();
  if (scrolling.drag && scrolling.drag->bar == bar)
    removeState(stateOf(*std::exchange(scrolling.drag, std::nullopt)));
}

void startScrollInteraction() {
  scrolling = {};
  // The second of two quick clicks is handled as a full press and click, so that an arrow steps
  // for it too.
  const auto doubleClicked = [](const UIFevent_t& event) {
    return scrollBarPressed(event) && barClicked(event);
  };
  defineState(state_t::scrollBars, {.click = barClicked,
                                    .doubleClick = doubleClicked,
                                    .mouseDown = scrollBarPressed,
                                    .startDrag = dragStarted,
                                    .endDrag = barReleased,
                                    .activate = barReleased,
                                    .update = redrawScrollBar});
  // Any end of the hold stops the repeat, but just the end of a drag is reported as handled.
  const auto endRepeat = [](const UIFevent_t& event) {
    endPress();
    return event.action == UIF_END_DRAG;
  };
  defineState(state_t::arrowRepeat, {.move = repeatScrollStep, .endDrag = endRepeat, .activate = endRepeat});
  for (const state_t state : {state_t::sliderDrag, state_t::sliderResize})
    defineState(state, {.click = sliderReleased,
                        .mouseDown = isOfDraggedBar,
                        .move = followPointer,
                        .endDrag = sliderReleased,
                        .abort = isOfDraggedBar});
}

}  // namespace uif

int UIFdragThumb(UIFwindowId_t windowId, bool vertical) {
  return uif::dragEntry("UIFdragThumb", windowId, vertical, false);
}

int UIFsizeThumb(UIFwindowId_t windowId, bool vertical) {
  return uif::dragEntry("UIFsizeThumb", windowId, vertical, true);
}

}  // namespace kavit
