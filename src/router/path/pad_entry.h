// Lets routes leave pads and vias straight, where they would turn right beside the copper.
#pragma once

#include "design/items/item.h"
#include "router/path/path_record.h"

namespace kavit {

struct search_t;

// The path runs from the target item to the source item. What finds no clear place stays as it is.
void adjustPadEntries(search_t& search, path_t& path, item_t& source, item_t& target);
// Pads that face each other in part are joined straight: the only corner of a way belongs into one of them.
void turnWithinPads(search_t& search, path_t& path, item_t& source, item_t& target);

}  // namespace kavit
