// Menus. An instance is a copy of a tree from the menu resource file, under a menu id of the application's
// choice; its items are named by their resource ids. Where an item is changed, the menu id UIF_NONE means
// every instance, and what is on the screen follows at once. Every entry answers UIF_OK or an error code.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "uif/errors.h"
#include "uif/types.h"

namespace kavit {

using UIFmenuId_t = int32_t;

// ---- Resources. Each is read when it is first used, and kept.

int UIFsetMenuResourceFile(std::string_view filename);
int UIFfreeMenuResource(UIFresourceId_t resId);  // UIF_NONE: all
// The text of a menu or an item among those that have been read.
int UIFgetMenuItemValue(UIFresourceId_t resId, std::string& value);

// ---- Instances

// An empty one, without a resource.
int UIFcreateMenu(UIFmenuId_t menuId, UIFresourceId_t resId);
int UIFcreateMenuInst(UIFmenuId_t menuId, UIFresourceId_t resId);
int UIFfreeMenu(UIFmenuId_t menuId);  // UIF_NONE: all

// The items below this one become the window's top bar; UIF_NONE twice empties it.
int UIFsetTopBar(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId);
// Opens the items below `resId` at a world point, with `itemResId` (or UIF_NONE) highlighted there.
int UIFpopUpMenu(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId, UIFpoint_t pos,
                 UIFresourceId_t itemResId);
// A modal call returns when the menu has closed. `cancelFtn` is told (window, menu, resource) before the menu
// closes without a choice, and may refuse by answering 0.
int UIFpopUpModalMenu(UIFmenuId_t menuId, UIFresourceId_t resId, UIFwindowId_t windowId, UIFpoint_t pos,
                      UIFresourceId_t itemResId, bool modal, UIFaction_t cancelFtn);

// ---- Items. One with the text "---" is a separator.

inline constexpr UIFresourceId_t UIF_ADD_FIRST = 0;
inline constexpr UIFresourceId_t UIF_ADD_LAST = -1;
// `accelCh` chooses the item when it is typed with Control; 0 is none.
int UIFaddMenuItem(UIFmenuId_t menuId, UIFresourceId_t resId, UIFresourceId_t newItemResId,
                   std::string_view itemText, char accelCh, UIFresourceId_t addAfterResId);
int UIFdeleteMenuItem(UIFmenuId_t menuId, UIFresourceId_t resId);
int UIFsetMenuItem(UIFmenuId_t menuId, UIFresourceId_t resId, std::string_view text);
int UIFsetMenuKey(UIFmenuId_t menuId, UIFresourceId_t resId, char key);
int UIFsetMenuItemChecked(UIFmenuId_t menuId, UIFresourceId_t resId, bool checked);
int UIFgetMenuItemChecked(UIFmenuId_t menuId, UIFresourceId_t resId, bool& checked);
int UIFsetMenuItemEnabled(UIFmenuId_t menuId, UIFresourceId_t resId, bool enabled);
int UIFgetMenuItemEnabled(UIFmenuId_t menuId, UIFresourceId_t resId, bool& enabled);
// Chosen with the middle button, a deferable item leaves its menu open.
int UIFsetMenuItemDeferable(UIFmenuId_t menuId, UIFresourceId_t resId, bool deferable);

// Actions are told (window, menu, item). An item without any has those of its menu, else of the instance.
int UIFsetMenuAction(UIFmenuId_t menuId, UIFresourceId_t resId, UIFaction_t actionFtn);
int UIFdeleteMenuAction(UIFmenuId_t menuId, UIFresourceId_t resId);  // the newest
// Told the item whose key was typed while it could not be chosen. Holds until UIFquit.
void UIFsetDisabledKeyAction(std::function<void(UIFresourceId_t)> action);
// On: an item that opens a menu counts as chosen, just before that opens.
int UIFmenuHierarchyEvents(bool on);

}  // namespace kavit
