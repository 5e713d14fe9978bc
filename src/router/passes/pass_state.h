// Score and memory of one autoroute run over a set of nets.
#pragma once

#include <cstdint>
#include <unordered_set>
#include <vector>

#include "design/items/item.h"

namespace kavit {

struct pass_state_t {
  int passNumber = 0;
  int routed = 0, errors = 0, failed = 0, givenUp = 0;  // connections of this pass; givenUp: of the whole run
  int connectionsToRoute = 0, totalConnections = 0, selectedConnections = 0;
  int netsWithRouting = 0, netsWithPinOrder = 0, netsWithDelayErrors = 0;
  int vias = 0, segments = 0;
  double length = 0;
  int64_t passStart = 0, lastRow = 0, totalTime = 0;  // hundredths of a second of processor time
  double bestFailed = 0;
  std::vector<net_t*> failedNets, exhaustedNets;
  item_t* pinOrderMarker = nullptr;       // the connection being routed of a net with a pin order
  std::vector<item_t*> conflictingItems;  // of the net at hand, for the prices of crossing them again
  bool active = false;
};

}  // namespace kavit
