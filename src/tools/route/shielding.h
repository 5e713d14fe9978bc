// Lays tracks of another net round the selected routing of signals: of the net that the user has named, or
// else of the one in each signal's attribute `net_shield`.
#pragma once

#include <vector>

namespace kavit {

struct net_t;
struct router_t;

struct shields_left_t {
  // Selected nets that have got no new shield.
  int unnamed = 0;    // nobody says which net is to shield them
  int unchanged = 0;  // for want of room or tracks, or they were shielded before
  // Selected tracks of the others that have none at all beside them.
  int bareTracks = 0;
};
shields_left_t shieldNets(router_t& router, const std::vector<net_t*>& nets);

}  // namespace kavit
