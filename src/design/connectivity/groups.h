// Connected groups of a net: making, merging, splitting.
#pragma once

#include "design/items/item.h"
#include "design/records/net.h"

namespace kavit {

struct design_t;

group_t* newGroup(net_t& net);  // becomes the net's first group
void freeGroup(group_t* group);
void mergeGroups(group_t& into, group_t* from);
// After a contact was cut: the new group of the piece that no longer reaches its group's root, or null.
group_t* splitGroupAt(item_t& item);
// Where the item is the root of its group or net, the other one is from now on.
void handOverRoots(const item_t& item, item_t* to);

}  // namespace kavit
