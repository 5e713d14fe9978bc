// A dialogue that is drawn into a window of the application. The window's actions pass its events on to the
// dialogue.
#pragma once

#include "uif/dialogues/item.h"

namespace kavit::uif {

// False when the window is not on the screen, or shows another dialogue.
bool prepareHostWindow(UIFwindowId_t windowId, UIFdialogueId_t dialogueId);
bool drawIntoHostWindow(dialogue_t& dialogue);
void releaseHostWindow(UIFwindowId_t windowId);
// The widgets are clipped to the window's view.
void hostViewApplied(UIFwindow_t& window);

}  // namespace kavit::uif
