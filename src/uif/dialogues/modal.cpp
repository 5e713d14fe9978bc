/*
 * Keeps a stack of modal sets and holds back input that is meant for anything outside the topmost
 * one. UIFrunModal() pushes a set and stays in its loop until UIFendModalEntry() has emptied that
 * set and ended the loop. Each set goes with one pushed state and one suppressed activation, and
 * both are undone when it is popped. Pointer events outside the set are swallowed, while keys are
 * passed on to its dialogue if it has just one.
 */
#include "uif/dialogues/modal.h"

#include <algorithm>

#include "device/viewports/view_control.h"
#include "runtime/program/log.h"
#include "uif/core/id_pools.h"
#include "uif/core/layers.h"
#include "uif/input/event_loop.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/input/state_stack.h"

namespace kavit::uif {

namespace {

constexpr size_t MAX_MODAL_ENTRIES = 64;

struct modal_set_t {
  int loopId;
  std::vector<UIFdialogueId_t> members;
};
std::vector<modal_set_t> modalSets;  // the current one last

bool hasRoom() {
  size_t entries = 0;
  // The limit is on the members of all sets together, not on those of one.
  for (const modal_set_t& set : modalSets) entries += set.members.size();
  if (entries >= MAX_MODAL_ENTRIES) logFprintf(stderr, "ERROR : Modal dlg array overflow\n");
  return entries < MAX_MODAL_ENTRIES;
}

std::vector<dialogue_ptr_t> currentMembers() {
  std::vector<dialogue_ptr_t> members;
  if (!modalSets.empty())
    for (const UIFdialogueId_t id : modalSets.back().members) members.push_back(UIFfindDialogue(id));
  return members;
}

bool isScreened(const UIFevent_t& event) {
  // An event gets through if it is addressed to a member or to the window around one, or if the
  // pointer is inside a member's viewport.
  return UIFmodalActive() && std::ranges::none_of(currentMembers(), [&](const dialogue_ptr_t& member) {
           return (event.recordClass == UIFrecordClass::dialogue && event.id == member->id) ||
                  (event.recordClass == UIFrecordClass::window &&
                   event.id == member->display->parentWindow) ||
                  (member->viewport() && isEntered(member->viewport()));
         });
}

void raiseSet() {
  const std::vector<dialogue_ptr_t> members = currentMembers();
  // Only of a pane: the device cannot tell whether a window is covered by others.
  const auto inFullView = [](const dialogue_ptr_t& member) {
    view_id parent = 0;
    const view_id view = member->viewport();
    return view && vgetPaneParent(view, parent) == VIEW_OK && vgetVisibility(view) == 0;
  };
  // One member in full view is enough to leave the order of the viewports alone.
  if (std::ranges::any_of(members, inFullView)) return;
  for (const dialogue_ptr_t& member : members) UIFraiseViewport(member->viewport());
}

bool screenPointer(const UIFevent_t& event) {
  if (!isScreened(event)) return false;
  // A mere move is swallowed as well, but must not bring viewports to the front.
  if (event.action != UIF_MOVE) raiseSet();
  return true;
}

// To the dialogue that is alone in its set.
void passOn(const UIFevent_t& event) {
  raiseSet();
  const std::vector<dialogue_ptr_t> members = currentMembers();
  if (members.size() != 1 || !members.front()->viewport()) return;
  // Addressed to the member itself, so that isScreened() lets it through when it is routed again.
  // Otherwise it would come back here without end.
  UIFevent_t redirected =
      UIFfillEvent(UIFrecordClass::dialogue, members.front()->id, members.front()->viewport());
  redirected.action = event.action;
  redirected.character = event.character;
  redirected.modifiers = event.modifiers;
  UIFrouteEvent(redirected);
}

// A key that is typed anywhere reaches it.
bool screenKey(const UIFevent_t& event) {
  if (!isScreened(event)) return false;
  passOn(event);
  return true;
}

}  // namespace

void startModalDialogues() {
  dialogueHooks().modalActive = UIFmodalActive;
  defineState(state_t::modalDialogue, {.click = screenPointer,
                                       .doubleClick = screenPointer,
                                       .mouseDown = screenPointer,
                                       .move = screenPointer,
                                       .startDrag = screenPointer,
                                       .endDrag = screenPointer,
                                       .activate = isScreened,
                                       .input = screenKey,
                                       .abort = screenKey});
}

bool UIFmodalActive() {
  return !modalSets.empty();
}

void UIFcancelModal() {
  // With no modal dialogue, or several in the set, this reaches none.
  passOn({.action = UIF_ABORT});
}

void UIFrunModal(const dialogue_t& dialogue) {
  // Checked before the set is pushed: if its first member were then refused, the set would stay
  // empty and the loop would start with no dialogue whose closing could end it.
  if (!hasRoom()) return;
  const int loopId = uifTakeId(id_pool_t::loops);
  modalSets.push_back({loopId, {}});
  UIFaddModalEntry(dialogue);
  UIFpushState(state_t::modalDialogue);
  suppressActivation();
  UIFrunLoop(loopId);
  // Not before the loop has returned, or a new loop could be given the id while this one still
  // runs.
  uifReleaseId(id_pool_t::loops, loopId);
}

void UIFaddModalEntry(const dialogue_t& dialogue) {
  if (!UIFmodalActive() || !hasRoom()) return;
  modalSets.back().members.push_back(dialogue.id);
  vsetIconisable(dialogue.viewport(), false);
}

void UIFendModalEntry(UIFdialogueId_t dialogueId) {
  // The dialogue may belong to an outer set, whose loop cannot return before the inner ones. An
  // outer set that is emptied early stays on the stack until those above it are gone; then this
  // loop pops them one after another.
  for (modal_set_t& set : modalSets) std::erase(set.members, dialogueId);
  while (!modalSets.empty() && modalSets.back().members.empty()) {
    UIFendLoop(modalSets.back().loopId);
    modalSets.pop_back();
    removeState(state_t::modalDialogue);
    allowActivation();
  }
}

}  // namespace kavit::uif
