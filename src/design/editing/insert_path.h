// Puts a routed path into the net: joins groups, takes the connection away that stood for it, removes loops.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// `path` runs from a to b; its items are on the board already. Afterwards it holds those that survived
// tidying. An empty path joins a and b directly.
void insertPathItems(design_t& design, item_t& a, item_t& b, point_t atA, point_t atB,
                     std::vector<item_t*>& path);

// Joins two groups of a net in the same way, but nothing of either goes. Areas that meet need no points.
void joinGroupsBy(design_t& design, item_t& a, item_t& b, point_t atA, point_t atB,
                  std::vector<item_t*>& path);

}  // namespace kavit
