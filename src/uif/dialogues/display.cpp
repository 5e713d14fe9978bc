/*
 * Opens, closes, moves and resizes dialogues, whose `display` exists from opening to closing. The
 * application's requests go out as events; UIFopenDialogue and UIFcloseDialogueNow do the actual
 * work. Beneath them makeDisplay and takeDisplayDown form a pair that gives and removes the
 * viewport while `display` stays, so a dialogue can change its window or size without being
 * closed. The frame style and the default close function are shared settings that last until they
 * are set again or reset.
 */
#include "uif/dialogues/display.h"

#include "uif/core/call_frame.h"
#include "uif/dialogues/docking.h"
#include "uif/dialogues/host_window.h"
#include "uif/dialogues/modal.h"
#include "uif/dialogues/text_editing.h"
#include "uif/dialogues/viewport.h"
#include "uif/input/event_routing.h"
#include "uif/input/focus.h"
#include "uif/windows/geometry.h"

namespace kavit::uif {

namespace {

constexpr UIFdialogueId_t LAST_BUILT_IN_ID = -32000;

struct settings_t {
  int style = UIF_DLG_STYLE_TITLED;
  UIFaction_t defaultClose;
} settings;

// The frame of a dialogue that is not drawn into a window of the application.
void chooseFrame(dialogue_t& dialogue, bool modal) {
  // Under UIF_DLG_STYLE_WIDE_IF_MODAL a modeless dialogue also gets the wide frame if a modal one
  // is active when it opens; otherwise it is titled.
  const bool wide = settings.style == UIF_DLG_STYLE_WIDE ||
                    (settings.style == UIF_DLG_STYLE_WIDE_IF_MODAL && (modal || UIFmodalActive()));
  dialogue.root.set(UIF_FLAG_WIDE_FRAME, wide);
  dialogue.root.set(UIF_FLAG_NARROW_FRAME, true);
  dialogue.display->titled = !wide;
}

// A docked one moves to the window that the user is working in.
void bringForward(dialogue_t& dialogue) {
  const UIFwindowId_t window = dialogue.display->paneWindow;
  if (window != UIF_NONE && window != currentFocus().topWindow) {
    // This clears the pane window, and makeDisplay then chooses a place afresh: a dialogue that
    // does not fit into the new window gets one of its own.
    takeDisplayDown(dialogue, true);
    makeDisplay(dialogue, outermostEntered());
  }
  // The viewport is asked for only now, because a move has replaced it.
  UIFraiseViewport(dialogue.viewport());
}

void forgetDisplay(dialogue_t& dialogue) {
  // Read before the reset destroys the display that holds it.
  const UIFwindowId_t host = dialogue.display->parentWindow;
  dialogue.display.reset();
  dialogue.root.set(UIF_FLAG_VISIBLE, false);
  if (host != UIF_NONE) releaseHostWindow(host);
}

// The interaction states may refuse it.
int requestOpening(UIFdialogueId_t dialogueId, UIFwindowId_t windowId, bool modal, UIFaction_t completion) {
  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
  if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
  // Nothing is opened here: the window travels in menuId and the modal flag in value.
  return uifRouteEvent({.action = UIF_CHOSEN,
                        .recordClass = UIFrecordClass::dialogue,
                        .id = dialogueId,
                        .value = modal,
                        .menuId = windowId,
                        .resId = dialogue->root.resId,
                        .completion = std::move(completion)});
}

unsigned addressOfAction(const UIFaction_t& action) {
  return tracedAddress(action ? &action : nullptr);
}

}  // namespace

// If the dialogue is already displayed it just comes forward, and windowId, modal and completion
// go unused. A host window is claimed before the display exists; should makeDisplay then fail,
// forgetDisplay gives it back.
int UIFopenDialogue(dialogue_t& dialogue, UIFwindowId_t windowId, bool modal, UIFaction_t completion) {
  if (dialogue.display) {
    bringForward(dialogue);
    return UIF_OK;
  }
  if (windowId != UIF_NONE && !prepareHostWindow(windowId, dialogue.id)) return UIF_FAILED_TO_OPEN;
  dialogue.display = UIFdlgDisplay_t{.completion = std::move(completion), .parentWindow = windowId};
  dialogue.root.set(UIF_FLAG_MODAL, modal);
  if (windowId == UIF_NONE) chooseFrame(dialogue, modal);
  if (!makeDisplay(dialogue, outermostEntered())) {
    forgetDisplay(dialogue);
    return UIF_FAILED_TO_OPEN;
  }
  dialogue.root.set(UIF_FLAG_VISIBLE, true);
  // The focus must be set before the modal branch, since UIFrunModal does not return until the
  // dialogue has been closed.
  uifFocusField(dialogue, UIFnextEditItem(dialogue, UIF_NONE), true);
  if (modal)
    UIFrunModal(dialogue);
  else
    UIFaddModalEntry(dialogue);
  return UIF_OK;
}

int UIFcloseDialogueNow(dialogue_t& dialogue) {
  if (!dialogue.display) return UIF_DIALOGUE_NOT_FOUND;
  UIFstopEditText(dialogue, false);
  // Ending the edit may itself have led to the dialogue being closed, and then nothing is left to
  // do.
  if (!dialogue.display) return UIF_OK;
  // This needs the pane window, so it has to come before forgetDisplay drops the display.
  takeDisplayDown(dialogue, true);
  forgetDisplay(dialogue);
  UIFendModalEntry(dialogue.id);
  return UIF_OK;
}

// Ids from UIF_NONE up to and including LAST_BUILT_IN_ID are left alone: -32000 returns at once,
// -31999 goes on. A function set by the application replaces the built-in behaviour, and its
// result is passed back.
int UIFdefaultDlgClose(UIFdialogueId_t dialogueId) {
  if (dialogueId >= UIF_NONE && dialogueId <= LAST_BUILT_IN_ID) return 0;
  if (settings.defaultClose) return settings.defaultClose(dialogueId);
  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
  // Without such a function just this style closes anything, and then only modeless dialogues.
  if (settings.style == UIF_DLG_STYLE_WIDE_IF_MODAL && dialogue && !dialogue->root.has(UIF_FLAG_MODAL))
    UIFcloseDialogue(dialogueId);
  return 0;
}

// A named host window rules out docking, and so does a candidate of 0, which leads to a window of
// its own. On false the display is still there, and the caller has to forget or close it.
bool makeDisplay(dialogue_t& dialogue, view_id candidate) {
  if (dialogue.display->parentWindow != UIF_NONE) return drawIntoHostWindow(dialogue);
  const UIFwindowId_t window = dockingTarget(dialogue, candidate);
  if (!openDialogueViewport(dialogue, window)) return false;
  if (window != UIF_NONE) registerDocked(dialogue);
  return true;
}

void takeDisplayDown(dialogue_t& dialogue, bool restore) {
  // Brings root.rect up to date while the window still exists, so that a later makeDisplay starts
  // from the current rectangle.
  followOwnWindow(dialogue);
  closeDialogueViewport(dialogue, restore);
  if (dialogue.display && dialogue.display->paneWindow != UIF_NONE) unregisterDocked(dialogue);
}

void resetDialogueSettings() {
  settings = {};
}

}  // namespace kavit::uif

namespace kavit {

using namespace uif;

int UIFdisplayDialogue(UIFdialogueId_t dialogueId, bool modal, UIFaction_t actionFtn) {
  const auto print = [&] {
    trace(
        "\ndialogueId = %d;\nmodal = %d;\nactionFtn = %u;\nUIFdisplayDialogue(dialogueId, modal, "
        "actionFtn);\n",
        dialogueId, modal, addressOfAction(actionFtn));
  };
  return tracedAs("UIFdisplayDialogue", print,
                  [&] { return requestOpening(dialogueId, UIF_NONE, modal, std::move(actionFtn)); });
}

int UIFshowDialogue(UIFdialogueId_t dialogueId, UIFwindowId_t windowId, bool modal, UIFaction_t actionFtn) {
  const auto print = [&] {
    trace("\ndialogueId = %d;\nwindowId = %d;\nmodal = %d;\nactionFtn = %u;\n", dialogueId, windowId, modal,
          addressOfAction(actionFtn));
    trace("UIFshowDialogue(dialogueId, windowId, modal, actionFtn);\n");
  };
  return tracedAs("UIFshowDialogue", print,
                  [&] { return requestOpening(dialogueId, windowId, modal, std::move(actionFtn)); });
}

// Asks rather than closes: the dialogue is told with UIF_NOTIFIED and stays displayed unless the
// handling of that event closes it.
int UIFcloseDialogue(UIFdialogueId_t dialogueId) {
  return traced("UIFcloseDialogue", {{"dialogueId", dialogueId}}, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
    if (!dialogue->display) return UIF_NOT_OPENED;
    UIFevent_t event = UIFfillEvent(UIFrecordClass::dialogue, dialogueId, dialogue->viewport());
    event.action = UIF_NOTIFIED;
    event.resId = dialogue->root.resId;
    return UIFdeliverEvent(event);
  });
}

int UIFgetDialogueDimensions(UIFdialogueId_t dialogueId, UIFrect_t& dimensions) {
  const auto print = [&] {
    trace("\ndialogueId = %d;\n/* dimensions = %u */\nUIFgetDialogueDimensions(dialogueId, &dimensions);\n",
          dialogueId, tracedAddress(&dimensions));
  };
  return tracedAs("UIFgetDialogueDimensions", print, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
    followOwnWindow(*dialogue);
    dimensions = dialogue->root.rect;
    return UIF_OK;
  });
}

int UIFsetDialogueDimensions(UIFdialogueId_t dialogueId, UIFrect_t dimensions) {
  return traced("UIFsetDialogueDimensions", {{"dialogueId", dialogueId}, {"dimensions", dimensions}}, [&] {
    const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
    if (!dialogue) return UIF_DIALOGUE_NOT_FOUND;
    const UIFwindow_t* dock = dialogue->display ? UIFfindWindow(dialogue->display->paneWindow) : nullptr;
    // Taken before takeDisplayDown clears the pane window. With its old window as candidate a
    // docked dialogue docks there again if the new size fits; 0 keeps an undocked one undocked.
    const view_id candidate = dock ? dock->viewport : 0;
    if (dialogue->display) takeDisplayDown(*dialogue, true);
    // Set after the display is down, because followOwnWindow in takeDisplayDown may write to the
    // same rectangle.
    dialogue->root.rect = dimensions;
    if (dialogue->display && !makeDisplay(*dialogue, candidate)) {
      UIFcloseDialogueNow(*dialogue);
      return UIF_FAILED_TO_OPEN;
    }
    return UIF_OK;
  });
}

// Centred across, but with two fifths of the spare height above it. On a screen of 1280 by 1024 a
// size of 400 by 224 gives the top left corner 440, 320 and the bottom right 839, 543; both
// corners belong to the dialogue, hence the -1.
UIFrect_t UIFcentredDialogueRect(int width, int height) {
  const pixel_size_t screen = screenSize();
  const point_t topLeft{(screen.width - width) / 2, (screen.height - height) * 2 / 5};
  return {topLeft, {topLeft.x + width - 1, topLeft.y + height - 1}};
}

int UIFsetDlgStyle(int style) {
  return traced("UIFsetDlgStyle", {{"style", style}}, [&] {
    // Dialogues on screen keep their frame until they are opened anew, whereas UIFdefaultDlgClose
    // follows the new style at once.
    settings.style = style;
    return UIF_OK;
  });
}

int UIFsetDefaultDlgCloseFtn(UIFaction_t ftn) {
  const auto print = [&] {
    trace("\n/* ftn = 0x%x;\nUIFsetDefaultDlgCloseFtn(ftn); */\n", addressOfAction(ftn));
  };
  return tracedAs("UIFsetDefaultDlgCloseFtn", print, [&] {
    settings.defaultClose = std::move(ftn);
    return UIF_OK;
  });
}

}  // namespace kavit
