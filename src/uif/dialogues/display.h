// Opening and closing dialogues. A displayed dialogue has a window of its own, is docked as a pane in the
// window under the pointer, or is drawn into a window that the application names.
#pragma once

#include "uif/dialogues/item.h"

namespace kavit::uif {

// With `modal` it returns when the dialogue has been closed.
int UIFopenDialogue(dialogue_t& dialogue, UIFwindowId_t windowId, bool modal, UIFaction_t completion);
int UIFcloseDialogueNow(dialogue_t& dialogue);
int UIFdefaultDlgClose(UIFdialogueId_t dialogueId);

// Gives a dialogue that is being opened, or has been taken down, its viewport and draws it. It docks if it
// may in the top-level window around `candidate`.
bool makeDisplay(dialogue_t& dialogue, view_id candidate);
// `restore`: what it covered comes back.
void takeDisplayDown(dialogue_t& dialogue, bool restore);

void resetDialogueSettings();

}  // namespace kavit::uif
