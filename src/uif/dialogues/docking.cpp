/*
 * Decides whether a dialogue becomes a pane of a top-level window, and keeps each window's list of
 * docked dialogues and its minimum size in step. display.cpp asks dockingTarget for a window,
 * registers the dialogue once its viewport is open and unregisters it when it is taken down. When
 * a window is about to be redrawn or its pane destroyed, the core's hooks lift dialogues with
 * saved backgrounds off the screen, and an internal event puts them back. Lifted dialogues stay
 * registered, which is how the restoration finds them.
 */
#include "uif/dialogues/docking.h"

#include <algorithm>
#include <set>
#include <utility>

#include "runtime/system/environment.h"
#include "uif/core/call_frame.h"
#include "uif/core/layers.h"
#include "uif/dialogues/display.h"
#include "uif/dialogues/viewport.h"
#include "uif/input/focus.h"
#include "uif/input/internal_events.h"
#include "uif/windows/geometry.h"

namespace kavit::uif {

namespace {

struct docking_t {
  bool modal = false, modeless = false;  // which dialogues dock
  // Windows whose restore event is under way, so that lifting twice posts it once.
  std::set<UIFwindowId_t> restorationPending;
} docking;

// Both corners belong to the rectangle: x from 10 to 109 is a width of 100.
pixel_size_t sizeOf(const UIFrect_t& rect) {
  return {rect.botR.x - rect.topL.x + 1, rect.botR.y - rect.topL.y + 1};
}

// Oldest first.
std::vector<dialogue_ptr_t> dockedIn(UIFwindowId_t windowId) {
  // The pointers are copied out because callers change the window's own list while they loop.
  std::vector<dialogue_ptr_t> dialogues;
  if (const UIFwindow_t* window = UIFfindWindow(windowId); window && window->extension)
    for (const UIFdialogueId_t id : window->extension->dockedDialogues)
      dialogues.push_back(UIFfindDialogue(id));
  return dialogues;
}

// Only ever raises the minimum; lowering it means starting again from baseMinimum, as
// unregisterDocked does.
void makeRoom(UIFwindow_t& window, const dialogue_t& dialogue, bool withFrame) {
  const UIFframeSizes_t& frame = uifFrameWidths();
  pixel_size_t needed = sizeOf(dialogue.display->outer);
  needed.height += (window.titleBar.viewport ? frame.titleBar : 0) + (window.hasTopBar ? frame.topBar : 0);
  if (withFrame) needed = {needed.width + frame.left + frame.right, needed.height + frame.top + frame.bottom};
  pixel_size_t& minimum = window.extension->currentMinimum;
  minimum = {std::max(minimum.width, needed.width), std::max(minimum.height, needed.height)};
}

void UIFundockDialogues(UIFwindowId_t windowId) {
  for (const dialogue_ptr_t& dialogue : dockedIn(windowId)) {
    if (dialogue->display) takeDisplayDown(*dialogue, false);
    // Candidate 0 rules out docking, so the dialogue gets a window of its own, or is closed if
    // that cannot be opened.
    if (dialogue->display && !makeDisplay(*dialogue, 0)) UIFcloseDialogueNow(*dialogue);
  }
}

// A saved background goes stale when the window is redrawn: the first dialogue that has one, and all above
// it, leave the screen until that is done.
void UIFliftSavedDialogues(UIFwindowId_t windowId, bool restore) {
  const std::vector<dialogue_ptr_t> docked = dockedIn(windowId);
  const auto first = std::ranges::find_if(docked, [](const dialogue_ptr_t& dialogue) {
    return dialogue->viewport() && dialogue->root.has(UIF_FLAG_SAVE_BACKGROUND);
  });
  if (first == docked.end()) return;
  if (docking.restorationPending.insert(windowId).second)
    postInternalEvent(internal_event_t::restoreDockedDialogues, windowId);
  // Goes from the newest down to the first with a saved background. With A, B, C and D docked in
  // that order and B saving, D, C and B leave and A stays. The viewports are closed directly,
  // since takeDisplayDown would unregister the dialogues.
  for (auto dialogue = docked.end(); dialogue != first;) closeDialogueViewport(**--dialogue, restore);
}

void UIFrestoreSavedDialogues(UIFwindowId_t windowId) {
  // Erased before anything is opened: if opening one dialogue lifts them again, a new event is
  // posted, the loop opens no more, and that event does the rest.
  docking.restorationPending.erase(windowId);
  for (const dialogue_ptr_t& dialogue : dockedIn(windowId))
    if (dialogue->display && !dialogue->viewport() && !docking.restorationPending.contains(windowId))
      openDialogueViewport(*dialogue, windowId);
}

}  // namespace

void startDocking() {
  // An unset variable or any other value leaves both kinds undocked.
  const std::string mode = environmentVariable("vmr_uifdlgpanes").value_or("");
  const bool all = mode == "UIF_DLGPANES_ON";
  docking = {.modal = all || mode == "UIF_DLGPANES_MODAL",
             .modeless = all || mode == "UIF_DLGPANES_MODELESS"};
  dialogueHooks().liftDocked = [](UIFwindowId_t window) { UIFliftSavedDialogues(window, true); };
  dialogueHooks().paneDestroyed = [](UIFwindowId_t window) { UIFliftSavedDialogues(window, false); };
  dialogueHooks().undock = UIFundockDialogues;
  onInternalEvent(internal_event_t::restoreDockedDialogues, UIFrestoreSavedDialogues);
}

// The modal flag selects which setting applies. The outer rectangle, not just the contents, must
// fit, and an exact fit is enough.
UIFwindowId_t dockingTarget(const dialogue_t& dialogue, view_id candidate) {
  if (!candidate || !(dialogue.root.has(UIF_FLAG_MODAL) ? docking.modal : docking.modeless)) return UIF_NONE;
  const UIFwindow_t* window = UIFfindWindow(windowAround(candidate));
  if (!window) return UIF_NONE;
  const pixel_size_t needed = sizeOf(outerRect(dialogue, true));
  const pixel_size_t room = viewportExtent(window->outerViewport(), extent_t::outer).size();
  return needed.width <= room.width && needed.height <= room.height ? window->id : UIF_NONE;
}

// The pane window must exist and have an extension. Appending keeps the list in the order of
// docking, which lifting and restoring rely on.
void registerDocked(const dialogue_t& dialogue) {
  UIFwindow_t& window = *UIFfindWindow(dialogue.display->paneWindow);
  window.extension->dockedDialogues.push_back(dialogue.id);
  makeRoom(window, dialogue, true);
}

// The pane window is cleared even if the window itself has gone.
void unregisterDocked(dialogue_t& dialogue) {
  UIFwindow_t* window = UIFfindWindow(std::exchange(dialogue.display->paneWindow, UIF_NONE));
  if (!window) return;
  std::erase(window->extension->dockedDialogues, dialogue.id);
  // Rebuilt from the base after the erasure, so that this dialogue no longer counts. From a base
  // of 200 by 100, a remaining need of 300 by 80 gives 300 by 100.
  window->extension->currentMinimum = window->extension->baseMinimum;
  for (const dialogue_ptr_t& other : dockedIn(window->id)) makeRoom(*window, *other, false);
}

}  // namespace kavit::uif

namespace kavit {

using namespace uif;

int UIFsetDlgPanes(int state) {
  return traced("UIFsetDlgPanes", {{"state", state}}, [] { return UIF_OK; });
}

int UIFisDlgInPane(UIFdialogueId_t dialogueId, UIFwindowId_t& windowId) {
  return traced("UIFisDlgInPane", {{"dialogueId", dialogueId}, out("&windowId", windowId)}, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_NOT_FOUND;
    // For a dialogue that is not displayed this is where it would dock if opened now.
    windowId =
        dialogue->display ? dialogue->display->paneWindow : dockingTarget(*dialogue, outermostEntered());
    return UIF_OK;
  });
}

}  // namespace kavit
