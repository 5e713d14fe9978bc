/*
 * Lets a dialogue live in a window that belongs to the application. prepareHostWindow claims the
 * window and redirects its actions, drawIntoHostWindow attaches and draws the dialogue, and
 * releaseHostWindow undoes the claim; they have to run in that order. The window's `dialogue`
 * field marks the claim, so a window has one guest at a time.
 */
#include "uif/dialogues/host_window.h"

#include "uif/dialogues/display.h"
#include "uif/dialogues/item_looks.h"
#include "uif/dialogues/viewport.h"
#include "uif/input/event_routing.h"

namespace kavit::uif {

namespace {

constexpr int FORWARDED_ACTIONS = UIF_MOUSE_DOWN | UIF_CLICK | UIF_DOUBLE_CLICK | UIF_START_DRAG |
                                  UIF_END_DRAG | UIF_MOVE | UIF_ACTIVATE | UIF_CLOSE | UIF_UPDATE |
                                  UIF_INPUT | UIF_ABORT;

// The numbers are what a window's action of this type is told behind the window's id.
int forward(UIFdialogueId_t dialogueId, int action, int first, int second, int third) {
  const dialogue_ptr_t dialogue = UIFfindDialogue(dialogueId);
  if (!dialogue || !dialogue->viewport()) return 0;
  UIFevent_t event = UIFfillEvent(UIFrecordClass::dialogue, dialogueId, dialogue->viewport());
  event.action = action;
  if (action == UIF_ACTIVATE) {
    event.value = first;
  } else if (action == UIF_INPUT) {
    event.character = first;
  } else if (!(action & (UIF_CLOSE | UIF_UPDATE | UIF_ABORT))) {
    event.x = first;
    event.y = second;
    event.modifiers = third;
  }
  return uifRouteEvent(event);
}

// Asks the window for its guest when it runs, since by then the window may have another or none.
void closeGuest(UIFwindowId_t windowId) {
  const UIFwindow_t* window = UIFfindWindow(windowId);
  if (const dialogue_ptr_t guest = window ? UIFfindDialogue(window->dialogue) : nullptr)
    UIFcloseDialogueNow(*guest);
}

}  // namespace

bool prepareHostWindow(UIFwindowId_t windowId, UIFdialogueId_t dialogueId) {
  UIFwindow_t* window = UIFfindWindow(windowId);
  if (!window || !window->viewport || window->dialogue != UIF_NONE) return false;
  window->dialogue = dialogueId;
  window->beforeClosing.emplace_back([windowId] { closeGuest(windowId); });
  // Visits one bit at a time and skips those outside the mask, so that each handler captures the
  // single action it stands for.
  for (int action = 1; action <= FORWARDED_ACTIONS; action <<= 1)
    if (action & FORWARDED_ACTIONS)
      UIFsetWindowAction(windowId, action, [dialogueId, action](int, int first, int second, int third) {
        return forward(dialogueId, action, first, second, third);
      });
  UIFsetWindowActionEnabled(windowId, UIF_MENU_SELECTION, false);
  UIFsetWindowScale(windowId, 1.0);
  UIFsetCursor(windowId, UIF_POINTER_CURSOR);
  UIFsetWorldArea(windowId, {});
  UIFupdateWindow(windowId);
  return true;
}

// A failure leaves the claim in place; when opening, forgetDisplay then releases it.
bool drawIntoHostWindow(dialogue_t& dialogue) {
  UIFdlgDisplay_t& display = *dialogue.display;
  const UIFwindow_t* window = UIFfindWindow(display.parentWindow);
  if (!window || !window->viewport) return false;
  display.viewport = window->viewport;
  dtlAddViewDialog(display.viewport);

  const auto [topL, botR] = dialogue.root.rect;
  const coord_t margin = frameMargin(dialogue);
  // The dialogue's position is dropped and just its size counts. Corners 20, 30 and 119, 79 with a
  // margin of 5 give an area from -5, 0 to 100, 55.
  display.area = {{-margin, 0}, {botR.x - topL.x + 1, botR.y - topL.y + 1 + margin}};
  // The same area given by its top left and bottom right corners, with y growing upwards.
  UIFrect_t view{{display.area.ll.x, display.area.ur.y}, {display.area.ur.x, display.area.ll.y}};
  UIFsetWindowView(display.parentWindow, view);
  uifBuildDialogue(dialogue);
  uifRedrawDialogue(dialogue);
  return true;
}

// A window that no longer exists needs nothing. Otherwise the claim is lifted first, the
// forwarding handlers go, and the drawing is cleared.
void releaseHostWindow(UIFwindowId_t windowId) {
  UIFwindow_t* window = UIFfindWindow(windowId);
  if (!window) return;
  window->dialogue = UIF_NONE;
  UIFdeleteWindowAction(windowId, FORWARDED_ACTIONS);
  UIFclearWindow(windowId);
}

// Passes a changed view on to the dialogue, turning top left and bottom right into lower left and
// upper right. A viewport without a dialogue is left alone.
void hostViewApplied(UIFwindow_t& window) {
  const auto [topL, botR] = window.view;
  if (dtlFindDialog(window.viewport))
    dtlSetDialogWindow(window.viewport, {{topL.x, botR.y}, {botR.x, topL.y}});
}

}  // namespace kavit::uif
