// Icon instances, and the rules by which a palette's icons are selected. Nothing here draws.
#pragma once

#include <map>
#include <variant>
#include <vector>

#include "display/types.h"
#include "uif/core/action_stack.h"
#include "uif/icons.h"

namespace kavit::uif {

struct palette_icon_t {
  UIFresourceId_t resId = UIF_NONE;
  int bitmap = 0, width = 0, height = 0;
  bool selected = false, enabled = true;
  action_stack_t actions{};
};

struct palette_group_t {
  UIFresourceId_t groupId = UIF_NONE;
  bool multiSelect = false, momentary = false;
  std::vector<palette_icon_t> icons{};
  action_stack_t actions{};
};

// Hold it by its id across anything that may call the application.
struct palette_t {
  UIFresourceId_t resId = UIF_NONE;
  std::vector<palette_group_t> groups{};
  action_stack_t actions{};
  view_id pane = 0;  // while it is shown
};

using icon_inst_t = std::variant<palette_icon_t, palette_t>;

std::map<UIFiconId_t, icon_inst_t>& iconInstances();
// The result is UIF_OK or an error code.
int createIconInstance(UIFiconId_t iconId, UIFresourceId_t resId);
icon_inst_t* uifFindIconInst(UIFiconId_t iconId);
// Null too for a plain icon.
palette_t* findPalette(UIFpaletteId_t paletteId);

// For a group's id there is a group and no icon.
struct palette_place_t {
  palette_group_t* group = nullptr;
  palette_icon_t* icon = nullptr;
};
palette_place_t uifFindPaletteIcon(palette_t& palette, UIFresourceId_t resId);

// The result is the icons whose look must follow.
std::vector<const palette_icon_t*> selectIcon(palette_place_t place, bool selected, bool keepOthers);

}  // namespace kavit::uif
