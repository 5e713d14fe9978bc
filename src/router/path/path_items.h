// Turns path records into tracks and vias of a net, and tidies what a new route leaves.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "router/path/path_record.h"

namespace kavit {

struct search_t;

// In the order of the path's other end: the last record's item comes first.
std::vector<item_t*> pathToItems(search_t& search, const path_t& path, group_t& group, bool addToDesign);
// Makes items from points; keeps and adds them only when all are clear. width -1: the net's own.
bool applyStoredPath(search_t& search, const std::vector<path_point_t>& points, group_t& group, coord_t width,
                     bool add, std::vector<item_t*>& items);
void tidyRouteCorners(search_t& search, std::vector<item_t*>& items);

// Costs and conflicts of a new route, kept with the nets until the next pass orders them.
void addRouteCostToNet(search_t& search, const std::vector<item_t*>& items);
bool markRouteConflicts(search_t& search, const std::vector<item_t*>& items, item_part_t* endA,
                        item_part_t* endB);

}  // namespace kavit
