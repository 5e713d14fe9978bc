/*
 * Turns the events of dialogues into actions on their items and reports to the application.
 * Pressing the mouse button starts a new record in `press`, finds the item under the pointer and
 * lets pressItem() act by its type. Double clicks and drags carry no item of their own: they go on
 * from that record, and only in the same dialogue. A held button adds a state on top, which
 * follows the pointer until the release. When a dialogue goes away, endPressesOn() must drop what
 * still refers to it.
 */
#include "uif/dialogues/presses.h"

#include <algorithm>
#include <utility>

#include "uif/dialogues/entry_dragging.h"
#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/item_states.h"
#include "uif/dialogues/list_scrolling.h"
#include "uif/dialogues/list_table.h"
#include "uif/dialogues/text_editing.h"
#include "uif/input/editing_keys.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/internal_events.h"
#include "uif/input/state_stack.h"
#include "uif/menus/option_menus.h"
#include "uif/windows/title_bars.h"

namespace kavit::uif {

namespace {

// The last press; a double click and a drag go on from it.
struct dialogue_press_t {
  UIFdialogueId_t dialogueId = UIF_NONE;
  UIFresourceId_t resId = UIF_NONE;  // an item or a list entry
  bool scrolled = false;             // it was on a scroll bar, and the list moved
  bool shownPressed = false;         // it holds a button, and the pointer is on that
} press;

// ---- A push button or an icon is held down: it fires when it is released under the pointer.

void showHeld(bool pressed) {
  const auto button = UIFfindItem(press.dialogueId, press.resId);
  // Draws only when the look changes, since this is called for each move of the pointer.
  if (button && std::exchange(press.shownPressed, pressed) != pressed) uifShowItemState(*button, pressed);
}

bool isOnPressedDialogue(const UIFevent_t& event) {
  const dialogue_ptr_t dialogue = dialogueOfViewport(event.stream);
  return dialogue && dialogue->id == press.dialogueId;
}

bool followHeldButton(const UIFevent_t& event) {
  const auto pick =
      isOnPressedDialogue(event) ? pickInDialogue(*UIFfindDialogue(press.dialogueId), event) : std::nullopt;
  showHeld(pick && pick->item == press.resId);
  return true;
}

bool cancelHeldButton(const UIFevent_t&) {
  removeState(state_t::buttonPress);
  showHeld(false);
  // Not claimed, so that the activation event also reaches the dialogue's own handler.
  return false;
}

bool releaseHeldButton(const UIFevent_t& event) {
  // Read before cancelHeldButton(), which clears `shownPressed`. The state is also gone before the
  // application is told, so whatever it does in response no longer meets a held button.
  const bool here = isOnPressedDialogue(event), fires = here && press.shownPressed;
  cancelHeldButton(event);
  if (fires) {
    const auto button = UIFfindItem(press.dialogueId, press.resId);
    button->set(UIF_FLAG_SELECTED, false);
    reportUserAction(*button->dialogue, button->resId, UIF_ITEM_SELECTED);
  }
  // A release outside the dialogue is left to other handlers.
  return here;
}

// ---- Presses, by what is under them.

// A press in the text that has the focus only moves the cursor.
void pressText(dialogue_t& dialogue, UIFresourceId_t resId, const UIFevent_t& event) {
  // Must be asked before the focus moves, after which it would be false in any case. Only a press
  // that enters the field is reported.
  const bool entered = !dialogue.isEditing(resId);
  if (entered) uifFocusField(dialogue, resId, false);
  UIFeditAtPoint(dialogue, {event.x, event.y});
  if (entered) reportUserAction(dialogue, resId, UIF_ITEM_SELECTED);
}

void pressCell(UIFdlgItem_t& list, UIFlistCell_t cell, const UIFevent_t& event) {
  const UIFlistEntry_t* entry = uifListCellAt(list, cell);
  const list_place_t place{&list, cell};
  if (!entry || !list.has(UIF_FLAG_ENABLED)) return;
  // In such a list a press selects nothing. In a column that is not editable it is merely
  // remembered, so that a double click can still open the entry.
  if (hasEditableCells(list)) {
    press.resId = entry->resId;
    if (isEditableColumn(list, cell.column)) pressText(*list.dialogue, entry->resId, event);
    return;
  }
  // A disabled entry is not remembered either, so a double click or a drag that follows finds
  // nothing.
  if (!entry->enabled || !place.column().has(UIF_FLAG_ENABLED)) return;
  press.resId = entry->resId;
  const bool extend =
      (event.modifiers & UIF_MIDDLE_BUTTON) && allowsSeveral(UIFlistSelectMode(list, &place.column()));
  // The middle button toggles an entry where several may be selected: on a selected one, `extend`
  // is true and it is deselected while the others stay. Without it, the entry ends up selected
  // even if it already was, and the others are cleared as the mode says.
  const bool on = !(extend && entry->selected);
  uifSetCellSelected(place, on, extend);
  uifRedrawList(list);
  reportUserAction(*list.dialogue, press.resId, on ? UIF_ITEM_SELECTED : UIF_ITEM_DESELECTED);
}

void pressMark(UIFdlgItem_t& item) {
  const bool on = !item.has(UIF_FLAG_SELECTED);
  // A radio button cannot be switched off by pressing it again, whereas a check box toggles.
  if (!on && item.type == UIF_ITEM_RADIO_BUTTON) return;
  UIFsetItemSelectedState(item, on);
  reportUserAction(*item.dialogue, item.resId, on ? UIF_ITEM_SELECTED : UIF_ITEM_DESELECTED);
}

void pressItem(UIFdlgItem_t& item, wgt_part_kind_t part, const UIFevent_t& event) {
  if (item.isTable()) return pressCell(item, cellOfPart(item, part), event);
  if (item.isOptionList()) {
    // An option list without entries has no menu to open.
    if (uifListCellAt(item, {})) UIFpopUpOptionMenu(item.dialogue->id, item.resId, event.stream);
  } else if (item.type == UIF_ITEM_SCROLL_BAR) {
    press.scrolled = pressScrollBar(item, part, event);
  } else if (item.type == UIF_ITEM_CHECK_BOX || item.type == UIF_ITEM_RADIO_BUTTON) {
    press.resId = item.resId;
    pressMark(item);
  } else if (item.isField()) {
    press.resId = item.resId;
    pressText(*item.dialogue, item.resId, event);
  } else if (item.type == UIF_ITEM_PUSH_BUTTON ||
             (item.type == UIF_ITEM_ICON && item.has(UIF_FLAG_TOGGLE_ICON))) {
    // The id has to be there before showHeld(), which looks the button up by it. Nothing is
    // reported yet; that is up to the release.
    press.resId = item.resId;
    showHeld(true);
    UIFpushState(state_t::buttonPress);
  }
}

// ---- The state that always stands.

void onMouseDown(dialogue_t& dialogue, const UIFevent_t& event) {
  UIFcloseDialogueOptionMenu(dialogue.id);
  // The application hears of edited text before the new press has any effect.
  uifReportTextChange(dialogue);
  // Clears the item and both flags too, so a press on empty ground leaves nothing for a double
  // click or a drag to go on from.
  press = {.dialogueId = dialogue.id};
  const std::optional<dtl_pick_t> pick = pickInDialogue(dialogue, event);
  if (UIFdlgItem_t* item = pick ? dialogue.item(pick->item) : nullptr) pressItem(*item, pick->kind, event);
}

void onRelease(dialogue_t&, const UIFevent_t&) {
  releaseScrollBar();
}

// On a scroll bar it is one more step.
void onDoubleClick(dialogue_t& dialogue, const UIFevent_t& event) {
  if (press.dialogueId != dialogue.id) return;
  if (press.scrolled) {
    UIFevent_t again = event;
    // Both halves are sent, so the extra step is pressed and released like the first. The press is
    // recorded anew on the way.
    for (const int action : {UIF_MOUSE_DOWN, UIF_CLICK}) {
      again.action = action;
      uifRouteEvent(again);
    }
  } else if (press.resId != UIF_NONE) {
    deliverItemEvent(dialogue, press.resId, UIF_ITEM_OPENED);
  }
}

void onStartDrag(dialogue_t& dialogue, const UIFevent_t& event) {
  if (press.dialogueId != dialogue.id) return;
  if (press.scrolled) return startScrollRepeat(event);
  // An item outranks a list entry with the same id, and a drag that began on an item moves
  // nothing.
  if (const auto place = dialogue.item(press.resId) ? std::nullopt : uifFindListEntry(dialogue, press.resId))
    uifStartEntryDrag(*place);
}

void onActivate(dialogue_t& dialogue, const UIFevent_t& event) {
  if (uifCurrentWindowMode() == UIF_CURRENT_UNDER_POINTER && dialogue.display->titleBar.viewport)
    highlightTitleBar(dialogue.display->titleBar, event.value);
  // The rest is for leaving the dialogue: a scroll bar must not stay pressed when the button may
  // come up elsewhere, and edited text counts as finished.
  if (event.value) return;
  releaseScrollBar();
  uifReportTextChange(dialogue);
}

// Several updates in a row make one redraw.
void onUpdate(dialogue_t& dialogue, const UIFevent_t&) {
  liftOptionMenu(dialogue.id);
  // Only the first update posts the redraw; later ones find the flag set until redrawNow() clears
  // it.
  if (!std::exchange(dialogue.display->redrawPending, true))
    postInternalEvent(internal_event_t::dialogueRedraw, dialogue.id);
}

void redrawNow(UIFdialogueId_t dialogueId) {
  // Looked up again by id, since the dialogue may have been closed after the redraw was posted.
  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
  if (!dialogue || !dialogue->display) return;
  // Cleared before the drawing, so that an update which arrives meanwhile posts another redraw.
  dialogue->display->redrawPending = false;
  uifRedrawDialogue(*dialogue);
}

void onClose(dialogue_t& dialogue, const UIFevent_t&) {
  dialogue.closeActions.call(dialogue.id);
}

void pressDefaultButton(dialogue_t& dialogue) {
  for (const auto& item : dialogue.root.children) {
    if (item->type != UIF_ITEM_PUSH_BUTTON || !item->has(UIF_FLAG_DEFAULT)) continue;
    // A disabled default button ends the search; no other button takes its place.
    if (!item->has(UIF_FLAG_ENABLED)) return;
    uifReportTextChange(dialogue);
    // The application may have taken the dialogue off the screen when it heard of the text change.
    if (dialogue.display) deliverItemEvent(dialogue, item->resId, UIF_ITEM_SELECTED);
    return;
  }
}

// By how many characters a key moves the texts of a column of this width; 0 for other keys.
int columnPanOf(int code, int width) {
  // Further than needed is harmless, because uifScrollColumnText() stops at the limits.
  constexpr int ALL_THE_WAY = 1024;
  switch (code) {
    case key::left:
      return -1;
    case key::right:
      return 1;
    case UIF_KEY_PAN_LEFT:
      // One character less than the width, so that one stays in sight: a column of 20 moves by 19.
      // A column of width 1 still moves by 1.
      return -std::max(width - 1, 1);
    case UIF_KEY_PAN_RIGHT:
      return std::max(width - 1, 1);
    case key::home:
      return -ALL_THE_WAY;
    case key::end:
      return ALL_THE_WAY;
    default:
      return 0;
  }
}

bool panColumnUnderPointer(dialogue_t& dialogue, const UIFevent_t& event) {
  // Keys can arrive while the pointer is elsewhere, for instance when a modal dialogue gets them
  // from outside. The event's position then means nothing here.
  const auto pick = isEntered(dialogue.viewport()) ? pickInDialogue(dialogue, event) : std::nullopt;
  UIFdlgItem_t* list = pick ? dialogue.item(pick->item) : nullptr;
  // With editable cells these keys belong to the cursor in the text.
  if (!list || !list->isTable() || hasEditableCells(*list)) return false;
  const int column = cellOfPart(*list, pick->kind).column;
  const int characters = columnPanOf(event.character, list->list->columns[column].width);
  if (characters != 0 && uifScrollColumnText(*list, column, characters)) uifRedrawColumn(*list, column);
  // A panning key counts as used even if the texts were at their limit, or it would go on to the
  // field that has the focus.
  return characters != 0;
}

// Letters come as such. Four of them stand for the cursor keys; the others would only be typed by mistake.
void onControlKey(dialogue_t& dialogue, int character) {
  constexpr int CONTROL_BITS = 0x1f;
  // Keeps the low five bits, which turns a letter of either case into its control code: both B
  // (0x42) and b (0x62) give 2.
  const int code = character & CONTROL_BITS;
  if (code == key::left || code == key::right || code == key::up || code == key::down)
    UIFeditKey(dialogue, static_cast<uint8_t>(code));
}

void onInput(dialogue_t& dialogue, const UIFevent_t& event) {
  UIFcloseDialogueOptionMenu(dialogue.id);
  // Comes first, so that a letter typed with Control is never inserted as text.
  if (event.modifiers & UIF_CONTROL_KEY) return onControlKey(dialogue, event.character);
  if (event.character == key::enter)
    pressDefaultButton(dialogue);
  else if (!panColumnUnderPointer(dialogue, event))
    UIFeditKey(dialogue, static_cast<uint8_t>(event.character));
}

void onAbort(dialogue_t& dialogue, const UIFevent_t&) {
  // An open option menu takes the key for itself. It needs another press to reach the dialogue.
  if (!UIFcloseDialogueOptionMenu(dialogue.id)) deliverItemEvent(dialogue, dialogue.root.resId, UIF_ABORT);
}

// Claims the events of dialogues, and hands on those of one that is on the screen.
state_handler_t handler(void (*handle)(dialogue_t&, const UIFevent_t&), bool evenIfDisabled = false) {
  return [handle, evenIfDisabled](const UIFevent_t& event) {
    if (event.recordClass != UIFrecordClass::dialogue) return false;
    const dialogue_ptr_t dialogue = UIFfindDialogue(event.id);
    // Events that are not handed on, because the dialogue is not displayed or its events are
    // disabled, are still claimed below and go no further.
    if (dialogue && dialogue->viewport() && (evenIfDisabled || eventsEnabled(UIF_DIALOGUE_EVENTS)))
      handle(*dialogue, event);
    return true;
  };
}

}  // namespace

void startPresses() {
  // Updates and closing get through even while dialogue events are disabled. A release comes as a
  // click or as the end of a drag, so both lead to onRelease().
  defineState(state_t::dialogue, {.click = handler(onRelease),
                                  .doubleClick = handler(onDoubleClick),
                                  .mouseDown = handler(onMouseDown),
                                  .startDrag = handler(onStartDrag),
                                  .endDrag = handler(onRelease),
                                  .activate = handler(onActivate),
                                  .update = handler(onUpdate, true),
                                  .close = handler(onClose, true),
                                  .input = handler(onInput),
                                  .abort = handler(onAbort)});
  defineState(state_t::buttonPress, {.click = releaseHeldButton,
                                     .move = followHeldButton,
                                     .endDrag = releaseHeldButton,
                                     .activate = cancelHeldButton});
  onInternalEvent(internal_event_t::dialogueRedraw, redrawNow);
  startListScrolling();
  startEntryDragging();
}

void endPressesOn(UIFdialogueId_t dialogueId) {
  // A press in another dialogue stays as it is.
  if (press.dialogueId != dialogueId) return;
  press = {};
  // Done without showHeld(), so nothing is drawn in a dialogue that is going away.
  removeState(state_t::buttonPress);
  abandonScrolling();
  abandonEntryDrag();
}

}  // namespace kavit::uif
