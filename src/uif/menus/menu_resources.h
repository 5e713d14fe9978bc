// The menus that have been read from the menu resource file.
#pragma once

#include <vector>

#include "uif/menus/menu_tree.h"

namespace kavit::uif {

struct UIFmenuRes_t : menu_attributes_t {
  std::vector<UIFmenuRes_t> items;
};

// At any depth; null when none of those that have been read has the id.
const UIFmenuRes_t* findMenuResource(UIFresourceId_t resId);
// Reads it from the file, where it may be an item of another menu. The result is UIF_OK or an error code.
int UIFloadMenuRes(UIFresourceId_t resId);
// A whole tree, or with UIF_NONE all. False when there was none.
bool freeMenuResource(UIFresourceId_t resId);

}  // namespace kavit::uif
