// Dialogue resources: read from the current dialogue resource file, and kept by their ids.
#pragma once

#include "uif/dialogues.h"

namespace kavit::uif {

// Null when it is not loaded.
UIFdlgRes_t* UIFfindDialogueRes(UIFresourceId_t resId);
// A load that fails leaves nothing behind.
int UIFloadDialogueRes(UIFresourceId_t resId);
// The loaded dialogue itself, or an item of any depth in it.
UIFdlgRes_t* UIFfindItemRes(UIFresourceId_t dlgResId, UIFresourceId_t itemResId);
// Whether all items stand in parents that can hold them.
bool hasValidItemTypes(const UIFdlgRes_t& resource);
void forgetDialogueResources();

}  // namespace kavit::uif
