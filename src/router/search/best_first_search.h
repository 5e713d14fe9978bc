// Explores the board for one connection of the current net: from the source group to the nearest of the
// pending ones.
#pragma once

#include <optional>

#include "design/items/item.h"
#include "design/records/group.h"

namespace kavit {

struct search_t;

constexpr int HIGHEST_EFFORT_MODE = 22;  // nets are ripped up and tried again until the passes end
int effortModeOf(int effort);            // of what a user asks for: 0 to 10, and the nearest of these beyond

enum class route_result_t { routed = 0, withConflicts = 1, retry = 2, givenUp = 3, exhausted = 4 };

// Until nothing open can beat the best target. The targets must be collected already; those reached are in
// reachedTargets. The result tells how a search ended without any: givenUp when there was nothing to start
// from, exhausted when nothing was left to explore.
route_result_t exploreWays(search_t& search, group_t& source, int effortMode);

// The same in pieces, for two searches that take turns.
struct search_progress_t {
  std::optional<route_result_t> result;  // once the search has ended
  int32_t leastEstimate = 0;             // of the nodes that these steps took
};
bool startSearch(search_t& search, group_t& source, int effortMode);  // false without anything to start from
search_progress_t continueSearch(search_t& search, int steps);
route_result_t finishSearch(search_t& search);

}  // namespace kavit
