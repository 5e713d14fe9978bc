// Changing items and list entries, with what follows from it: exclusive radio buttons, the edit focus, the
// redraw of a displayed dialogue, and the items' rules.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "uif/dialogues/lists.h"

namespace kavit::uif {

// These fire no rules.
void UIFsetItemSelectedState(UIFdlgItem_t& item, bool selected);
void UIFsetItemEnabledState(UIFdlgItem_t& item, bool enabled);
void UIFsetItemVisibleState(UIFdlgItem_t& item, bool visible);

// Of a column's entries, those that change fire their rules. Nothing is redrawn.
void setColumnSelectedWithRules(UIFdlgItem_t& list, int column, bool selected);

// The work of the entries with these names, for an item or a list entry.
int setItemSelected(dialogue_t& dialogue, UIFresourceId_t resId, bool selected);
int setItemEnabled(dialogue_t& dialogue, UIFresourceId_t resId, bool enabled);
int setItemVisible(dialogue_t& dialogue, UIFresourceId_t resId, bool visible);

// Of what is being edited, the text typed so far. None when there is no such item.
std::optional<std::string> UIFgetItemText(dialogue_t& dialogue, UIFresourceId_t resId);
int UIFsetItemText(dialogue_t& dialogue, UIFresourceId_t resId, std::string_view text, bool redraw);

void uifFireItemRules(dialogue_t& dialogue, UIFresourceId_t resId, int trigger);

// Tells the application, past the interaction states.
void deliverItemEvent(const dialogue_t& dialogue, UIFresourceId_t resId, int action);
// The user did this to the item: its rules fire, then the application is told.
void reportUserAction(dialogue_t& dialogue, UIFresourceId_t resId, int action);
// The user picked a row from the menu of an option list, which is closed by now. A disabled entry does
// nothing.
void uifChooseOption(UIFdialogueId_t dialogueId, UIFresourceId_t listId, int row);

}  // namespace kavit::uif
