// The menu that an option list of a dialogue shows when its button is pressed. At most one is open.
#pragma once

#include <vector>

#include "uif/events.h"
#include "widgets/menus/menu_entry.h"

namespace kavit::uif {

// Opens the list's menu in the dialogue's viewport, and follows the button that is down into it.
void UIFpopUpOptionMenu(UIFdialogueId_t dialogueId, UIFresourceId_t listId, view_id viewport);
// The result is whether the dialogue had one open.
bool UIFcloseDialogueOptionMenu(UIFdialogueId_t dialogueId);
// After the entries have changed. Like the next, it does nothing unless the dialogue has one open.
void UIFrebuildOptionMenu(UIFdialogueId_t dialogueId);
// Something is about to be drawn in the dialogue. The menu would later put back the pixels from before, so it
// goes, and comes back afterwards.
void liftOptionMenu(UIFdialogueId_t dialogueId);

// What the open one shows, and which of its entries is the selected one.
std::vector<wgt_menu_entry_t> optionMenuLines();
int UIFoptionMenuInitial();

// Defines its class of viewport and its interaction states.
void startOptionMenus();

}  // namespace kavit::uif
