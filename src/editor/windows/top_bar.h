// The menus of the main window and the palette of icons. Entries are named in uif/names.h; one that does not
// exist is passed over.
#pragma once

#include <string>
#include <string_view>

#include "uif/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

constexpr int MENU_INSTANCE = 90;

// The result is the framework's.
int setMenus(editor_t& editor, const std::string& menuFile, UIFresourceId_t menu);
void setMenuItemEnabled(UIFresourceId_t item, bool on);
void setMenuItemText(UIFresourceId_t item, std::string_view text);

void addToolbar(editor_t& editor);

}  // namespace kavit::editor
