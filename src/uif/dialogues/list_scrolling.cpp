/*
 * Turns presses on a table's scroll bar into scrolling. pressScrollBar records the press in held,
 * which the handlers here share. A press on the slider enters a drag state that moves the slider
 * and scrolls the rows on release; for other parts startScrollRepeat enters a state that repeats
 * the step. releaseScrollBar ends either and reports at most one UIF_LIST_SCROLLED per press.
 * startListScrolling has to run beforehand, as it ties the handlers to the two states.
 */
#include "uif/dialogues/list_scrolling.h"

#include <algorithm>
#include <utility>

#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/item_states.h"
#include "uif/dialogues/list_table.h"
#include "uif/input/focus.h"
#include "uif/input/pointer.h"
#include "uif/input/state_stack.h"
#include "uif/input/timers.h"

namespace kavit::uif {

namespace {

struct bar_press_t {
  std::shared_ptr<UIFdlgItem_t> bar;  // null without a press
  wgt_part_kind_t part = 0;
  bool shownPressed = false, scrolled = false;
  coord_t startY = 0, lastY = 0;  // of the pointer, while it drags the slider
} held;

// Valid only during a press, as held.bar is not checked. pressScrollBar has made sure that the bar
// belongs to a list.
UIFdlgItem_t& heldList() {
  return *listOfScrollBar(*held.bar);
}

bool isOnHeldDialogue(const UIFevent_t& event) {
  return event.stream == held.bar->dialogue->viewport();
}

void showPressed(bool pressed) {
  if (std::exchange(held.shownPressed, pressed) == pressed) return;
  if (const canvas_t canvas{*held.bar->dialogue})
    wgtSetScrollPartPressed(canvas.view, held.bar->resId, held.part, pressed);
}

// Negative steps go towards row 0. The two ends ask for the full row count, enough from any
// position: with 50 rows and row 20 on top, the top end asks for -50, and limiting that is left to
// uifScrollTable.
int rowsOfStep(const list_record_t& list, wgt_part_kind_t part) {
  switch (part) {
    case wgt_part::upArrow:
      return -1;
    case wgt_part::downArrow:
      return 1;
    case wgt_part::troughAbove:
      return -list.visibleRows;
    case wgt_part::troughBelow:
      return list.visibleRows;
    case wgt_part::topEnd:
      return -list.rows;
    case wgt_part::bottomEnd:
      return list.rows;
    default:
      return 0;
  }
}

void uifScrollStep() {
  showPressed(true);
  // Steps are accumulated, so a press that moved the list once still counts as scrolled when later
  // steps find it at its end.
  held.scrolled |= uifScrollTable(heldList(), rowsOfStep(*heldList().list, held.part), held.part);
}

// ---- A held arrow or trough.

bool repeatStep(const UIFevent_t& event) {
  const auto pick = isOnHeldDialogue(event) ? pickInDialogue(*held.bar->dialogue, event) : std::nullopt;
  // The pointer must still be on the part that was pressed. Leaving it stops the timer and shows
  // the part released, but the state stays, so moving back resumes the steps.
  if (pick == dtl_pick_t{held.bar->resId, held.part}) {
    uifScrollStep();
    UIFrepeatEvent(event, [view = event.stream] { return currentFocus().stream == view; });
  } else {
    UIFstopRepeat();
    showPressed(false);
  }
  return true;
}

bool endRepeat(const UIFevent_t& event) {
  releaseScrollBar();
  return event.action != UIF_ACTIVATE;
}

// ---- The slider.

// Where the slider's centre is being held.
coord_t draggedPosition(const slider_track_t& track) {
  // Positions grow upwards, from top - travel to top. With the slider at 60, top 100 and travel
  // 80, a pointer moved from 200 to 230 gives 90; moved to 250 it gives 110, held at 100.
  return std::clamp(static_cast<coord_t>(track.slider.position) + held.lastY - held.startY,
                    track.top - track.travel, track.top);
}

bool followSlider(const UIFevent_t& event) {
  if (!isOnHeldDialogue(event)) return true;
  held.lastY = event.y;
  const canvas_t canvas(*held.bar->dialogue);
  const slider_track_t track = sliderTrackOf(*held.bar);
  wgtMoveScrollBarSlider(canvas.view, held.bar->resId, {track.slider.length, draggedPosition(track)},
                         wgt_part::slider, wgt_placement_t::elevator);
  return true;
}

bool dropSlider(const UIFevent_t& event) {
  // A click reports where it began, however far the slider was nudged since.
  if (isOnHeldDialogue(event) && event.action != UIF_CLICK) held.lastY = event.y;
  UIFdlgItem_t& list = heldList();
  if (const canvas_t canvas{*list.dialogue}) {
    const slider_track_t track = sliderTrackOf(*held.bar);
    // The number of possible top rows: 20 rows with 5 visible give 16, rows 0 to 15. With a travel
    // of 80, a slider dragged 40 below the top gives 40 * 16 / 80, row 8. The test for travel
    // keeps the division from a zero divisor.
    const int64_t steps = list.list->rows + 1 - list.list->visibleRows;
    if (track.travel > 0 && held.lastY != held.startY) {
      const auto row = static_cast<int>((track.top - draggedPosition(track)) * steps / track.travel);
      held.scrolled = uifScrollTable(list, row - list.list->topRow);
    }
  }
  // Puts the slider where the top row belongs, even if nothing scrolled, since the drag left it at
  // the pointer.
  uifDrawSliders(list);
  releaseScrollBar();
  return true;
}

// A press on the same bar still counts as its release.
bool interruptSlider(const UIFevent_t& event) {
  if (event.action == UIF_MOUSE_DOWN && isOnHeldDialogue(event) &&
      pointInBox({event.x, event.y}, held.bar->box()))
    return dropSlider(event);
  // Any other interruption gives up the drag: the rows stay and the slider returns to their
  // position.
  uifDrawSliders(heldList());
  releaseScrollBar();
  return false;
}

}  // namespace

void startListScrolling() {
  defineState(state_t::listArrowRepeat, {.move = repeatStep, .endDrag = endRepeat, .activate = endRepeat});
  defineState(state_t::listSliderDrag, {.click = dropSlider,
                                        .mouseDown = interruptSlider,
                                        .move = followSlider,
                                        .endDrag = dropSlider,
                                        .abort = interruptSlider});
}

bool pressScrollBar(UIFdlgItem_t& bar, wgt_part_kind_t part, const UIFevent_t& event) {
  const UIFdlgItem_t* list = listOfScrollBar(bar);
  if (!list || !bar.has(UIF_FLAG_ENABLED)) return false;
  // A fresh record also resets shownPressed and scrolled, so nothing carries over from an earlier
  // press.
  held = {.bar = UIFfindItem(bar.dialogue->id, bar.resId), .part = part, .startY = event.y, .lastY = event.y};
  if (part == wgt_part::slider) {
    // When all rows fit there is nothing to drag, so no state is entered.
    if (list->list->rows > list->list->visibleRows) UIFpushState(state_t::listSliderDrag);
    return false;
  }
  uifScrollStep();
  const wgt_gui_style_t style = wgtGetGuiStyle();
  if (style == wgt_gui_style_t::openlook || style == wgt_gui_style_t::windows) uifNoteScrollDuringPress();
  return held.scrolled;
}

void startScrollRepeat(const UIFevent_t& event) {
  if (!held.bar) return;
  UIFpushState(state_t::listArrowRepeat);
  UIFevent_t move = event;
  // The repeated event must be a move, because that is the action for which the state calls
  // repeatStep. The call below makes a step at once and starts the timer.
  move.action = UIF_MOVE;
  repeatStep(move);
}

void releaseScrollBar() {
  if (!held.bar) return;
  showPressed(false);
  // A copy is needed because abandonScrolling clears held. The event goes out last, so its
  // receiver finds the press already over.
  const bar_press_t released = held;
  abandonScrolling();
  if (released.scrolled) deliverItemEvent(*released.bar->dialogue, released.bar->targetId, UIF_LIST_SCROLLED);
}

void abandonScrolling() {
  // The timer is stopped only if the repeat state is in use, which has to be tested before the
  // state is removed. No event is sent and nothing is redrawn here.
  if (isStatePushed(state_t::listArrowRepeat)) UIFstopRepeat();
  removeState(state_t::listArrowRepeat);
  removeState(state_t::listSliderDrag);
  held = {};
}

}  // namespace kavit::uif
