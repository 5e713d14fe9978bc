// The slices of the callback table, one for each subject.
#pragma once

#include "uic/callbacks/callback.h"

namespace kavit::editor {

// Windows, events and jobs.
uic::slice_t windowCallbacks();
uic::slice_t dialogueItemCallbacks();
uic::slice_t jobCallbacks();

// The view.
uic::slice_t viewCallbacks();
uic::slice_t colourCallbacks();

// Options, selection and commands.
uic::slice_t toolOptionCallbacks();
uic::slice_t routerOptionCallbacks();
uic::slice_t displayOptionCallbacks();
uic::slice_t optionDialogueCallbacks();
uic::slice_t validatorCallbacks();
uic::slice_t layerCallbacks();
uic::slice_t selectionCallbacks();
uic::slice_t commandCallbacks();
uic::slice_t toolCallbacks();

// Reports.
uic::slice_t reportCallbacks();

// Routing by hand.
uic::slice_t handRouteCallbacks();
uic::slice_t footprintCallbacks();
uic::slice_t locateCallbacks();

// Peers.
uic::slice_t peerMessageCallbacks();
uic::slice_t peerControlCallbacks();
uic::slice_t sharedUndoAndMacroCallbacks();
uic::slice_t sharedWindowCallbacks();

}  // namespace kavit::editor
