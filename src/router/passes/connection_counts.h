// How much there is to do: connections that nets need, have and still lack. For the pass loop's score.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "design/records/net.h"

namespace kavit {

struct design_t;

// Joins that are missing between the net's islands of copper. Where routing is routed again, everything that
// may be ripped up is taken for missing.
int netConnectionsToRoute(const design_t& design, const net_t& net);

int countConnectionsToRoute(const design_t& design, const std::vector<net_t*>& nets);
int countNetConnections(const std::vector<net_t*>& nets);
int countOpenConnections(const std::vector<net_t*>& nets);
int countMissingConnections(const std::vector<net_t*>& nets);  // without those to loose tracks
int countSelectedConnections(const std::vector<net_t*>& nets);
int countNetsWithRouting(const std::vector<net_t*>& nets);  // with routing that is not fixed

// What the pass loop notes on an open connection.
enum class attempt_t : uint8_t { open = 0, retry = 1, givenUp = 2 };
inline attempt_t attemptOf(const item_t& connection) {
  return static_cast<attempt_t>(entrySides(connection));
}
inline void setAttempt(item_t& connection, attempt_t attempt) {
  connection.sides = static_cast<uint8_t>(attempt);
}
// Still to be routed in this pass.
inline bool isOpenConnection(const item_t& item) {
  return item.kind == item_kind_t::connection && item.fixState == fix_state_t::unfixed &&
         attemptOf(item) == attempt_t::open;
}

}  // namespace kavit
