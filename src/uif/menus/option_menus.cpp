/*
 * Shows the entries of a dialogue's list as a pop-up menu, one at a time, and passes the chosen
 * row back to the dialogue. Opening fills the shared record, then creates, registers and builds a
 * pane, and the press that opened it goes on into a tracking state whose release chooses. When the
 * dialogue has to be redrawn, only the pane is closed; the record stays, and an internal event
 * opens a new pane from it.
 */
#include "uif/menus/option_menus.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "uif/core/viewport_records.h"
#include "uif/dialogues/item_states.h"
#include "uif/input/internal_events.h"
#include "uif/input/state_stack.h"
#include "uif/menus/cascade.h"
#include "uif/menus/menu_scrolling.h"
#include "widgets/widgets.h"

namespace kavit::uif {

namespace {

struct option_menu_t {
  UIFdialogueId_t dialogueId = UIF_NONE;
  UIFresourceId_t listId = UIF_NONE;
  view_id parent = 0;
  view_id pane = 0;           // 0 while the dialogue under it is redrawn
  bool openingPress = false;  // the button that is down opened it, so its click chooses nothing
};
// Empty while no option menu is open. closePane, UIFopenOptionMenu and trackOptions use it
// unchecked, so their callers must make sure that it is set.
std::optional<option_menu_t> shown;

bool isOpenIn(UIFdialogueId_t dialogueId) {
  return shown && shown->dialogueId == dialogueId;
}
bool isOfItsPane(const UIFevent_t& event) {
  return shown && shown->pane && event.stream == shown->pane;
}

// Those of the list's first column.
std::vector<const UIFlistEntry_t*> listEntries() {
  std::vector<const UIFlistEntry_t*> entries;
  const auto list = shown ? UIFfindItem(shown->dialogueId, shown->listId) : nullptr;
  // The number of entries so far serves as the next row, so rows 0, 1, 2 and on are read until
  // there is no cell. Without a list the result is empty.
  while (const UIFlistEntry_t* entry = list ? uifListCellAt(*list, {int(entries.size()), 0}) : nullptr)
    entries.push_back(entry);
  return entries;
}

void closePane() {
  // The pane is set to 0 before it is closed, so an event that arrives meanwhile no longer counts
  // as its own.
  if (const view_id pane = std::exchange(shown->pane, 0)) closeMenuPane(pane);
}

void UIFcloseOptionMenu() {
  removeState(state_t::optionMenuTracking);
  if (shown) closePane();
  shown.reset();
}

// Without room for it, there is no open menu afterwards.
void UIFopenOptionMenu() {
  // Looked up here and not passed in, because this also runs when a lifted menu is reopened, and
  // the dialogue may have changed by then.
  const auto list = UIFfindItem(shown->dialogueId, shown->listId);
  if (!list || !UIFisRegisteredVp(shown->parent)) return UIFcloseOptionMenu();
  shown->pane = wgtCreateMenuPane(shown->parent,
                                  wgtPlaceMenuAtItem(shown->parent, list->box(), UIFoptionMenuInitial()));
  if (!shown->pane) return UIFcloseOptionMenu();
  // The pane is recorded and registered before it is built, so the ordinary closing can clear up
  // after a failed build.
  UIFregisterVp(shown->pane, UIFrecordClass::optionMenu, shown->dialogueId, shown->listId);
  UIFcacheSelVp(shown->pane, true);
  if (!wgtBuildMenu(shown->pane)) UIFcloseOptionMenu();
}

void trackOptions(bool openingPress) {
  shown->openingPress = openingPress;
  if (!isStatePushed(state_t::optionMenuTracking)) UIFpushState(state_t::optionMenuTracking);
}

void clearHighlight() {
  if (!shown || !shown->pane) return;
  UIFcacheSelVp(shown->pane, true);
  wgtClearMenuHighlight(shown->pane);
}

int chooseOption(const UIFevent_t& event) {
  removeState(state_t::optionMenuTracking);
  // The click of the opening press ends the tracking but leaves the menu open; the next press in
  // the pane tracks again. A drag to an entry chooses on release.
  if (!shown || (shown->openingPress && event.action == UIF_CLICK)) {
    clearHighlight();
    return 1;
  }
  // Stays so for a release elsewhere, which closes the menu without a choice.
  int hit = wgt_menu_hit::outside;
  if (isOfItsPane(event)) {
    UIFcacheSelVp(event.stream, true);
    hit = wgtPickMenuItem(event.stream, {event.x, event.y});
  }
  if (isScrollArrow(hit)) return 1;
  // Copied because closing empties the record, and the choice still needs its ids.
  const option_menu_t closed = *shown;
  UIFcloseOptionMenu();
  if (hit >= 0) uifChooseOption(closed.dialogueId, closed.listId, hit);
  return 1;
}

// Makes a handler that claims every event of an option menu, and lets the others pass.
state_handler_t forItsPane(void (*work)(const UIFevent_t&)) {
  return [work](const UIFevent_t& event) {
    if (isOfItsPane(event)) work(event);
    // An event of this class from a pane that is no longer the open one is claimed too, but does
    // no work.
    return event.recordClass == UIFrecordClass::optionMenu;
  };
}

void defineStates() {
  state_handlers_t list;
  list.mouseDown = forItsPane([](const UIFevent_t&) { trackOptions(false); });
  list.move = forItsPane(uifMenuMotion);
  list.activate = forItsPane([](const UIFevent_t& event) {
    if (!event.value) clearHighlight();
  });
  list.update = forItsPane(redrawMenuPane);
  list.input = forItsPane(uifMenuScrollKeys);

  state_handlers_t tracked;
  tracked.click = tracked.endDrag = chooseOption;
  // Moves over other viewports are claimed as well while the button is down. The handler is copied
  // here, as the list's handlers are moved away below.
  tracked.move = [move = list.move](const UIFevent_t& event) {
    move(event);
    return 1;
  };
  tracked.activate = list.activate;
  // Keys of the pane pass on to the list state, which scrolls by them.
  tracked.input = [](const UIFevent_t& event) { return !isOfItsPane(event); };

  defineState(state_t::optionMenuList, std::move(list));
  defineState(state_t::optionMenuTracking, std::move(tracked));
}

}  // namespace

void UIFpopUpOptionMenu(UIFdialogueId_t dialogueId, UIFresourceId_t listId, view_id viewport) {
  UIFcloseOptionMenu();
  shown = {dialogueId, listId, viewport};
  UIFopenOptionMenu();
  // Opening may have failed and emptied the record.
  if (shown) trackOptions(true);
}

bool UIFcloseDialogueOptionMenu(UIFdialogueId_t dialogueId) {
  if (!isOpenIn(dialogueId)) return false;
  UIFcloseOptionMenu();
  return true;
}

void UIFrebuildOptionMenu(UIFdialogueId_t dialogueId) {
  // While the pane is lifted there is nothing to rebuild; a new one is built when it reopens.
  if (!isOpenIn(dialogueId) || !shown->pane) return;
  UIFcacheSelVp(shown->pane, true);
  wgtRebuildMenu(shown->pane);
}

void liftOptionMenu(UIFdialogueId_t dialogueId) {
  if (!isOpenIn(dialogueId) || !shown->pane) return;
  closePane();
  // The record is kept, so the handler of this event can open the menu again for the same list.
  postInternalEvent(internal_event_t::reopenOptionMenu, dialogueId);
}

std::vector<wgt_menu_entry_t> optionMenuLines() {
  std::vector<wgt_menu_entry_t> lines;
  for (const UIFlistEntry_t* entry : listEntries())
    lines.push_back({entry->text, entry->enabled, !entry->enabled});
  return lines;
}

int UIFoptionMenuInitial() {
  const std::vector<const UIFlistEntry_t*> entries = listEntries();
  // When nothing is selected the result is the number of entries, one past the last: 4 for a list
  // of rows 0 to 3.
  return static_cast<int>(std::ranges::find_if(entries, &UIFlistEntry_t::selected) - entries.begin());
}

void startOptionMenus() {
  shown.reset();
  viewport_class_t pane;
  pane.fillEvent = [](UIFevent_t& event, int) { event.resId = shown ? shown->listId : UIF_NONE; };
  defineViewportClass(UIFrecordClass::optionMenu, std::move(pane));
  defineStates();
  onInternalEvent(internal_event_t::reopenOptionMenu, [](int dialogueId) {
    // Before the event is handled the menu may have been closed, replaced by another dialogue's or
    // opened anew, and then there is nothing to reopen.
    if (isOpenIn(dialogueId) && !shown->pane) UIFopenOptionMenu();
  });
}

}  // namespace kavit::uif
