// Every net is a tree of contacts; these make another item its root.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

void rerootAtItem(design_t& design, item_t& item);
void reverseContact(design_t& design, item_t& item, item_t& parent);
// At the first pad, copper area or power plane; nothing when the root is one or there is none.
void rerootNetAtTerminal(design_t& design, net_t& net);

}  // namespace kavit
