/*
 * Dialogues are connected here to viewports, keys, internal events and the steps of quitting, and
 * the built-in ones are then made from their resource file. Events for a dialogue arrive through
 * the delivery callback of its viewport class: they open it, close it, or run the action of an
 * item. An item without an action of its own uses that of its nearest ancestor. Letters the
 * keyboard refuses take a detour through an internal event before the user is told.
 */
#include "uif/dialogues/start_up.h"

#include <utility>

#include "device/input/key_table.h"
#include "runtime/program/log.h"
#include "uif/core/layers.h"
#include "uif/dialogues/display.h"
#include "uif/dialogues/docking.h"
#include "uif/dialogues/host_window.h"
#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/lists.h"
#include "uif/dialogues/modal.h"
#include "uif/dialogues/presses.h"
#include "uif/dialogues/resources.h"
#include "uif/dialogues/viewport.h"
#include "uif/input/focus.h"
#include "uif/input/internal_events.h"
#include "uif/windows/cursor.h"

namespace kavit::uif {

namespace {

constexpr const char* BUILT_IN_FILE = "uif/uifdlg2.rsc";

struct built_in_t {
  UIFresourceId_t resource;
  UIFdialogueId_t instance;
};
// The order counts: the outcome for the last entry is what the start reports.
constexpr built_in_t BUILT_IN[] = {
    {-32750, UIF_ALERT_DIALOGUE}, {-32766, UIF_PROMPT_DIALOGUE}, {-32700, UIF_ABOUT_DIALOGUE}};

// A copy, since the action may replace itself.
UIFaction_t nearestAction(const UIFdlgItem_t* item) {
  while (item && !item->action) item = item->parent;
  return item ? item->action : nullptr;
}

// The id is looked up among the items first and then among the list entries. The action found is
// called without a test, so an item or one of its ancestors must have one.
int callItemActions(const dialogue_t& dialogue, UIFresourceId_t resId, int action) {
  const UIFdlgItem_t* item = dialogue.item(resId);
  if (!item) {
    const auto place = uifFindListEntry(dialogue, resId);
    if (!place) return UIF_NOT_FOUND;
    // An entry's own action comes first; otherwise the search starts at its column and goes up
    // through the list. Entries do not complete a dialogue.
    const auto& own = place->list->list->entryActions;
    (own.contains(resId) ? UIFaction_t(own.at(resId)) : nearestAction(&place->column()))(dialogue.id, resId,
                                                                                         action);
    return UIF_OK;
  }
  nearestAction(item)(dialogue.id, resId, action);
  // Push buttons and icons complete the dialogue with any action, other items only with an abort.
  const bool completes =
      item->type == UIF_ITEM_PUSH_BUTTON || item->type == UIF_ITEM_ICON || action == UIF_ABORT;
  // The display is tested after the item's action, which may have closed the dialogue. The
  // completion is copied, since it may close it too.
  if (completes && dialogue.display) UIFaction_t(dialogue.display->completion)(dialogue.id, resId, action);
  return UIF_OK;
}

int deliverToDialogue(const UIFevent_t& event) {
  const dialogue_ptr_t dialogue = UIFfindDialogue(event.id);
  if (!dialogue)
    return event.action == UIF_CHOSEN || event.action == UIF_NOTIFIED ? UIF_DIALOGUE_NOT_FOUND
                                                                      : UIF_NOT_FOUND;
  if (event.action == UIF_CHOSEN)
    return UIFopenDialogue(*dialogue, event.menuId, event.value, event.completion);
  if (event.action == UIF_NOTIFIED) return UIFcloseDialogueNow(*dialogue);
  return callItemActions(*dialogue, event.resId, event.action);
}

// There Tab goes from field to field, and must not stop an operation that has not even begun; and a number
// typed on the keypad must not move the cursor between its digits.
bool keysGoToDialogue() {
  // A modal dialogue gets the keys wherever the focus is; without one, the focus must be in a
  // dialogue and the program idle.
  return UIFmodalActive() || (dialogueOfViewport(currentFocus().stream) && !isBusy());
}

// Once for a dialogue: whoever types a name finds it without some letters.
void tellOfRefusedLetter() {
  // The focus may lie outside all dialogues while a modal one takes the keys. Then the first
  // dialogue with an edit is meant.
  dialogue_ptr_t typedInto = dialogueOfViewport(currentFocus().stream);
  for (const dialogue_ptr_t& dialogue : allDialogues())
    if (!typedInto && dialogue->edit()) typedInto = dialogue;
  if (!typedInto || !typedInto->edit() || std::exchange(typedInto->display->toldOfLetters, true)) return;
  UIFalert(UIF_WARNING_ALERT,
           "Here only the letters A to Z, digits and\nthe signs of plain ASCII can be typed.");
}

std::string titleOf(const UIFvpRecord_t& record) {
  const dialogue_ptr_t dialogue = UIFfindDialogue(record.value);
  return dialogue ? dialogue->root.label : "";
}

int makeBuiltInDialogues() {
  int result = UIFsetDialogueResourceFile(BUILT_IN_FILE);
  // Without the file none of the dialogues can be made, so its error is returned at once.
  if (result != UIF_OK) {
    logPrintf("WARNING : Could not open resource file \"$vmr_programs/resources/%s\"\n", BUILT_IN_FILE);
    return result;
  }
  // One failure does not stop the others: if the first fails and the last succeeds, a warning is
  // logged and the result is UIF_OK.
  for (const auto [resource, instance] : BUILT_IN) {
    result = UIFcreateDialogueInst(instance, resource);
    if (result != UIF_OK)
      logPrintf("WARNING : Could not load resource %d from file \"%s\"\n", resource, BUILT_IN_FILE);
  }
  // The prompt is not among these, so it gets no closing action here.
  for (const UIFdialogueId_t closable : {UIF_ABOUT_DIALOGUE, UIF_ALERT_DIALOGUE})
    UIFsetDialogueAction(closable, UIF_CLOSE, [](int dialogueId) {
      UIFcloseDialogue(dialogueId);
      return true;
    });
  return result;
}

}  // namespace

int startDialogues() {
  defineViewportClass(
      UIFrecordClass::dialogue,
      {.entered = [](const UIFvpRecord_t& record) { return UIFfindDialogue(record.value) != nullptr; },
       .resized = dialogueResized,
       .deliver = deliverToDialogue,
       .title = titleOf});
  dialogueHooks().viewApplied = hostViewApplied;
  wgtSetLabelCallback(uifTextFieldQuery);
  // The letter is only posted here, so the alert opens when the event is handled and not in the
  // middle of reading a key.
  vddSetFormTest(keysGoToDialogue, [] { postInternalEvent(internal_event_t::letterRefused, 0); });
  onInternalEvent(internal_event_t::letterRefused, [](int) { tellOfRefusedLetter(); });
  startPresses();
  startModalDialogues();
  startDocking();
  // Open dialogues are closed while their windows still exist. The records and resources that
  // closing may need go only after the windows.
  atQuit(quit_step_t::beforeWindows, [] {
    for (const dialogue_ptr_t& dialogue : allDialogues()) UIFcloseDialogueNow(*dialogue);
  });
  atQuit(quit_step_t::afterWindows, [] {
    forgetDialogues();
    forgetDialogueResources();
    resetDialogueSettings();
  });
  return makeBuiltInDialogues();
}

}  // namespace kavit::uif
