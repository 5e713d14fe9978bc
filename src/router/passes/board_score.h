// How far the nets of a run are from complete and clean, read off the board. What a round counts as it goes
// is out of date at its end: later nets cross earlier ones, and give way to them.
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "design/records/net.h"

namespace kavit {

struct design_t;
struct router_t;

struct board_score_t {
  int errors = 0;  // connections that would have to go for the others to be clear
  int failed = 0;  // open, and to be routed by this run

  int missing() const { return errors + failed; }
  // Of two boards that lack as much, the one that has a route for more is nearer.
  bool isBetterThan(const board_score_t& other) const {
    return std::pair(missing(), failed) < std::pair(other.missing(), other.failed);
  }
  int settledSince(const board_score_t& before) const {
    return isBetterThan(before) ? std::max(before.missing() - missing(), 1) : 0;
  }
};

// What is still open of what the run may join.
int countWantedConnections(router_t& router, net_t& net);
// Makes it the score of the pass, too.
board_score_t takeScore(router_t& router, const std::vector<net_t*>& nets);

// The same errors with those of routing that no run may touch: what is fixed, wide on purpose, or on layers
// that are not active.
int countErrors(design_t& design, const std::vector<net_t*>& nets);

}  // namespace kavit
