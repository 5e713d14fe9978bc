// Which connected groups of a net are joined next: the lightest one that waits is routed from, the others are
// where it may go.
#pragma once

#include "design/items/item.h"
#include "router/passes/connection_counts.h"

namespace kavit {

struct router_t;

// The two pads that one routing of a net is restricted to; none: all connections of the net.
struct terminal_pair_t {
  item_t* first = nullptr;
  item_t* second = nullptr;
};

// Null when nothing is left to be joined. Otherwise the net hangs from the group, whose state is `source`,
// and its possible targets are `pending`. For a net with a pin order one connection at a time is routed; it
// is the pass's pinOrderMarker then.
group_t* pickSourceGroup(router_t& router, net_t& net, const terminal_pair_t& terminals = {});

// Where only two groups are to be joined, the search may as well begin from the other one. Returns that, or
// null.
group_t* swapSourceAndTarget(router_t& router, net_t& net);

// Notes what became of the connection that was to be routed from the source group. Whatever else hung from
// the group goes on from the connection's other end.
void markConnectionAttempt(router_t& router, net_t& net, attempt_t attempt);

// Those that found no way have another chance.
void reopenConnections(design_t& design, const net_t& net);

}  // namespace kavit
