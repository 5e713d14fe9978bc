// Routes a net beside another one that is routed already, instead of searching a way for it: the second net
// of a differential pair, the nets of a bus.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "router/pairs/offset_route.h"

namespace kavit {

struct search_t;

struct followed_route_t {
  std::vector<item_t*> items;    // from the new start on; empty when there is no way beside the guide
  item_t* firstTrack = nullptr;  // the one attached to the new start
};

enum class make_room_t { no, yes };

// The guide begins with the track `guideStart` at the item `guideRoot` and is followed as far as it does not
// branch. The new route begins at `newStart` and ends at the item of its net that lies beside the guide's
// end. It takes the side on which it starts, and crosses the guide at its vias where it ends on the other
// one. Conflicts are left to the caller.
followed_route_t followGuideRoute(search_t& search, item_t& guideStart, item_t& guideRoot, item_t& newStart,
                                  make_room_t makeRoom);
// The same between known ends, past whatever else the guide joins on its way. The new route can be told to
// keep to one side.
followed_route_t followGuideBetween(search_t& search, item_t& guideRoot, item_t& guideEnd, item_t& newStart,
                                    item_t& newEnd, std::optional<route_side_t> keepTo);

// Puts a way into a net as tracks and vias. Where it does not begin at an item it gets a group of its own;
// without an end it stops at a junction. Nothing is made when a via is missing that it needs.
std::vector<item_t*> buildFollowedRoute(search_t& search, net_t& net, const route_segments_t& segments,
                                        item_t* from, item_t* to, make_room_t makeRoom);

// The last item that is reached from the end of this one while there is one way on.
item_t& followChainToBranch(item_t& item);

// Unroutes tracks without width and, unless errors are allowed, what is not clear. Returns whether there was
// any.
bool unrouteConflicts(design_t& design, const std::vector<item_t*>& items);

}  // namespace kavit
