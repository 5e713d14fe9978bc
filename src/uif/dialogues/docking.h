// Dialogues that are shown as panes of a top-level window, as the variable vmr_uifdlgpanes may ask.
#pragma once

#include "uif/dialogues/item.h"

namespace kavit::uif {

// Reads the variable, and has the core tell of what happens to windows with docked dialogues.
void startDocking();

// The top-level window around the viewport if the dialogue may dock there and fits; else UIF_NONE.
UIFwindowId_t dockingTarget(const dialogue_t& dialogue, view_id candidate);
// A window cannot be made smaller than the dialogues that are docked in it.
void registerDocked(const dialogue_t& dialogue);
void unregisterDocked(dialogue_t& dialogue);

}  // namespace kavit::uif
