// Score and memory of one autoroute run over a set of nets.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "checks/diff_pairs.h"
#include "geometry/types.h"
#include "router/passes/dead_ends.h"
#include "router/search/current_net.h"
#include "router/search/run_state.h"

namespace kavit {

class withheld_connections_t;

// What the turns of nets add to, and take back when they were only a try.
struct route_pass_score_t {
  // Connections: counted as the first round goes, and read off the board whenever a round has ended.
  int routed = 0, errors = 0, failed = 0;
  int netsWithDelayErrors = 0;
  // Added in this pass; once it has ended, of the whole board.
  int vias = 0, segments = 0;
  double length = 0;
  std::unordered_set<const net_t*> failedNets;     // to be tried again in the next pass
  std::unordered_set<const net_t*> exhaustedNets;  // whose search found nothing left to explore
};

struct route_pass_state_t : run_state_t, route_pass_score_t {
  int passNumber = 0, round = 1;  // a pass may go round the nets several times
  bool isFirstRound() const { return passNumber == 1 && round == 1; }
  int toLooseTracks = 0;  // of those that are missing, needed by no pin
  int lastingErrors = 0;  // of routing that the run leaves as it is; known when a pass ends
  int connectionsToRoute = 0, totalConnections = 0, selectedConnections = 0;
  int netsWithRouting = 0, netsWithPinOrder = 0;
  int64_t passStart = 0, lastRow = 0, totalTime = 0;  // hundredths of a second of processor time
  int bestFailed = 0;                                 // at the highest effort: the least of all passes so far

  std::unordered_map<const net_t*, net_pair_t> pairs;  // the differential pairs of the design
  // While smoothing, of nets with tracks that are wider than they need to be.
  std::unordered_map<const net_t*, layer_widths_t> fullWidths;
  const layer_widths_t* fullWidthsOf(const net_t& net) const {
    const auto found = fullWidths.find(&net);
    return found == fullWidths.end() ? nullptr : &found->second;
  }
  // Of the wide tracks that were ripped up, widest first.
  std::unordered_map<const net_t*, std::set<coord_t, std::greater<>>> widthsBefore;
  std::unordered_map<const net_t*, std::vector<point_t>> ballVias;  // placed before anything is routed
  std::optional<dead_ends_t> deadEnds;                              // while all other routing may be crossed
  const withheld_connections_t* withheld = nullptr;                 // while the nets are prepared
  bool active = false;
};

}  // namespace kavit
