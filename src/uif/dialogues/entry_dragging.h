// Reordering a list by dragging an entry, or a whole row, to another place.
#pragma once

#include "uif/dialogues/lists.h"

namespace kavit::uif {

void startEntryDragging();

// Does nothing unless the list or the entry's column is sortable.
void uifStartEntryDrag(const list_place_t& place);
// Neither draws nor tells.
void abandonEntryDrag();

}  // namespace kavit::uif
