// Walks over the tree of a net or over one connected group, and along chains of tracks.
#pragma once

#include <vector>

#include "design/connectivity/contacts.h"
#include "design/items/item.h"

namespace kavit {

struct design_t;

// Parents before their children. Null after the last.
item_t* nextItemOfNet(const item_t& item);
item_t* nextItemInGroup(const item_t& item);  // the same within the group of the item

// Children before their parents, so that an item may be freed as soon as the walk has moved on.
item_t* firstLeafOfNet(item_t* root);
item_t* nextItemOfNetPostorder(const item_t& item);
item_t* firstLeafInGroup(item_t* root);
item_t* nextItemPostorder(const item_t& item);

// for (item_t* item : itemsOf(net)): a list made first, so that the net may change meanwhile. Items that are
// deleted inside a deferred bracket stay readable.
std::vector<item_t*> itemsOf(const net_t& net);
std::vector<item_t*> itemsOf(const group_t& group);

// The first item that is not a track, following tracks towards the start or the end. Ends on a damaged net
// too.
item_t* followTrack(item_t& item, contact_side_t side);
// The item and the tracks on both sides of it up to the next junction, pad or branching via.
std::vector<item_t*> collectTrackRun(design_t& design, item_t& item);

}  // namespace kavit
