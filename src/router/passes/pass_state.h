// Score and memory of one autoroute run over a set of nets.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>

#include "checks/diff_pairs.h"
#include "design/items/item.h"

namespace kavit {

// What the net at hand is too close to, so that its next way costs more where it crosses the same again. The
// items may be gone by then: they are compared, never read.
class conflict_set_t {
 public:
  void add(const item_t& item) {
    items_.insert(&item);
    nets_.insert(item.net());
  }
  void clear() {
    items_.clear();
    nets_.clear();
  }
  bool empty() const { return items_.empty(); }
  bool hasItem(const item_t& item) const { return items_.contains(&item); }
  bool hasNet(const net_t* net) const { return nets_.contains(net); }

 private:
  std::unordered_set<const item_t*> items_;
  std::unordered_set<const net_t*> nets_;
};

struct pass_state_t {
  int passNumber = 0;
  // Connections: routed and with errors in this pass, given up in the whole run, failed of both kinds.
  int routed = 0, errors = 0, failed = 0, givenUp = 0;
  int connectionsToRoute = 0, totalConnections = 0, selectedConnections = 0;
  int netsWithRouting = 0, netsWithPinOrder = 0, netsWithDelayErrors = 0;
  // Added in this pass; once it has ended, of the whole board.
  int vias = 0, segments = 0;
  double length = 0;
  int64_t passStart = 0, lastRow = 0, totalTime = 0;  // hundredths of a second of processor time
  int bestFailed = 0;                                 // at the highest effort: the least of all passes so far

  std::unordered_map<const net_t*, net_pair_t> pairs;  // the differential pairs of the design
  std::unordered_set<const net_t*> failedNets;         // to be tried again in the next pass
  std::unordered_set<const net_t*> exhaustedNets;      // whose search found nothing left to explore
  item_t* pinOrderMarker = nullptr;  // the connection being routed of a net with a pin order
  conflict_set_t conflicts;          // of the net at hand
  bool active = false;
};

}  // namespace kavit
