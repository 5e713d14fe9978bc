// What the user does to select: a click, a box, a pattern, a list of nets. The mode of the design's selection
// says what comes along with an item. What is not shown is not selected.
#pragma once

#include <string_view>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// These two replace the selection. With `toggle` they keep it, and drop what was selected of what they find.
void addPickSelection(design_t& design, point_t point, bool toggle);
void addAreaSelection(design_t& design, point_t corner, point_t opposite, bool toggle);  // what lies inside

void selectPickedItem(design_t& design, item_t& item, bool toggle);

// Adds the nets that the pattern finds; "*" is all.
void selectTyped(design_t& design, std::string_view pattern);
// Exactly these nets are selected afterwards.
void selectList(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
