// Every net is a tree of contacts; these make another item its root.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;

void rerootAtItem(design_t& design, item_t& item);
void reverseContact(design_t& design, item_t& item, item_t& parent);
// Hangs a track from what was below it: on the track's own side of its contacts only.
void turnTrack(item_t& track, item_t& below);
// At the first pad, copper area or power plane; nothing when the root is one or there is none.
void rerootNetAtTerminal(design_t& design, net_t& net);

// What came to stand above an item by a change of contacts hangs from it afterwards. An item that is not the
// root keeps one parent.
void hangFromRoot(design_t& design, item_t& root, const item_t* keptParent = nullptr);

}  // namespace kavit
