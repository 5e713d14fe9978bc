// The viewport of a dialogue: where it lies, and opening and closing it.
#pragma once

#include "uif/core/viewport_records.h"
#include "uif/dialogues/item.h"

namespace kavit::uif {

// Between the edge of its viewport and the origin of its items.
coord_t frameMargin(const dialogue_t& dialogue);
// With frame and title bar, and moved onto the screen.
UIFrect_t outerRect(const dialogue_t& dialogue, bool docked);

// A window, or a pane of `paneWindow`; with the widgets built and drawn.
bool openDialogueViewport(dialogue_t& dialogue, UIFwindowId_t paneWindow);
// Of a window that it is drawn into, only the widgets go.
void closeDialogueViewport(dialogue_t& dialogue, bool restore);
// The dialogue's rectangle takes over where the user has moved its window.
void followOwnWindow(dialogue_t& dialogue);
// False when its window had to be given its fixed size again.
bool dialogueResized(const UIFvpRecord_t& record);
void showDialogueTitle(const dialogue_t& dialogue);

}  // namespace kavit::uif
