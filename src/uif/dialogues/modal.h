// Modal dialogues. Each runs a loop of its own, during which input reaches only its set: the dialogue itself
// and those that are displayed meanwhile. The loop ends when all of them have been closed.
#pragma once

#include "uif/dialogues/item.h"

namespace kavit::uif {

void startModalDialogues();
bool UIFmodalActive();

// Presses Escape in the dialogue that is alone in the current set.
void UIFcancelModal();

void UIFrunModal(const dialogue_t& dialogue);
// It joins the current set, if there is one.
void UIFaddModalEntry(const dialogue_t& dialogue);
// It leaves whichever set it is in. The loop of an outer set ends when those inside it have.
void UIFendModalEntry(UIFdialogueId_t dialogueId);

}  // namespace kavit::uif
