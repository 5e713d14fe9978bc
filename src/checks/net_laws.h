// The laws that the structure of every net obeys, whatever happens to it. In normal operation none is ever
// broken; a failing program saves only nets for which all of them hold.
#pragma once

#include <functional>

#include "design/items/item.h"

namespace kavit {

struct design_t;

// By the numbers under which users report them.
enum net_law_t : int {
  CONTACTS_TOUCH = 0,          // what is attached touches
  NET_ROOT_ON_TOP = 2,         // the net's root hangs from nothing
  LEADS_TO_NET_ROOT = 3,       // from parent to parent every item leads to the net's root
  LEADS_TO_GROUP_ROOT = 5,     // and within its group to the group's root
  CONTACTS_MUTUAL = 6,         // contacts are recorded once on both sides
  JUNCTION_NEIGHBOURS = 11,    // junctions attach to tracks, areas and connections
  ROOT_KINDS = 12,             // tracks and connections are no roots
  ONE_CONTACT_A_SIDE = 15,     // tracks and connections have one contact at each end
  CONNECTION_ENDS = 16,        // connections lead from a pad, via or junction to the root of another group
  TRACK_ENDS = 17,             // tracks attach to pads, vias, junctions and tracks
  GROUPS_JOINED = 19,          // there is one connection less than there are groups
  GROUP_ROOT_PARENT = 20,      // a group's root hangs from a connection or from nothing
  CONNECTION_BELOW_ROOT = 21,  // nothing but a group's root hangs from a connection
  GROUP_BORDERS = 22,          // only connections lead from group to group
  ONLY_ROOT_ON_TOP = 26,       // everything else hangs from something
};

// Calls report(law) for every law that is broken, as often as it is; the check goes on unless it throws. The
// net stays as it is. One without items, or one that is still being loaded, breaks none.
void checkNetLaws(design_t& design, const net_t& net, const std::function<void(net_law_t)>& report);
// Stops at the first one: what a damaged net leads to may not be there any more.
bool netIsSound(design_t& design, const net_t& net);
// Tells the user of every broken law.
void validateAll(design_t& design);

}  // namespace kavit
