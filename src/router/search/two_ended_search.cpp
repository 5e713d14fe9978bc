#include "router/search/two_ended_search.h"

#include <algorithm>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "router/search/node_store.h"
#include "router/search/search.h"
#include "router/search/targets.h"

namespace kavit {

namespace {

constexpr int HEAD_START = 200;  // steps: most searches end sooner
constexpr int STEPS_IN_TURN = 32;
constexpr int MOST_STEPS_FOR_ONE = 12;  // of one end, for each step of the other
constexpr int STEPS_OUT_OF_PIN = 64, STEPS_INTO_SHUT_PIN = 1000;
constexpr int STEPS_TO_LOOK_BACK = 4;           // for each of a search that ended in vain
constexpr size_t MOST_ITEMS_TO_LOOK_BACK = 20;  // from hundreds of pins a search takes long to start

// The only group that a way may end at; null when there are several, or when a second search is of no use:
// limits of cost end a search soon anyway.
group_t* otherEnd(const search_t& search) {
  const net_t& net = *search.current.net;
  if (search.specialTarget || search.costs.limitsWays()) return nullptr;
  group_t* found = nullptr;
  for (group_t* group = net.groups; group; group = group->next) {
    if (group->state != group_state_t::pending) continue;
    if (found) return nullptr;
    found = group;
  }
  return found;
}

// Ways can end on a power plane, but not begin there.
bool holdsPlane(group_t& group) {
  return std::ranges::any_of(itemsOf(group),
                             [](const item_t* item) { return item->kind == item_kind_t::power_plane; });
}

}  // namespace

two_ended_search_t::two_ended_search_t(search_t& search, group_t& source, int effortMode)
    : search_(search),
      effortMode_(effortMode),
      // Delays count from the source.
      isOneWay_(search.current.net->ordered),
      here_{&source},
      there_{isOneWay_ ? nullptr : otherEnd(search)} {}

two_ended_search_t::~two_ended_search_t() {
  if (isTurned_) turn();
}

route_result_t two_ended_search_t::explore() {
  if (!startSearch(search_, *here_.group, effortMode_)) return route_result_t::givenUp;
  const int64_t workBefore = search_.work;
  std::optional<route_result_t> result = advance(HEAD_START);
  const auto isUndecided = [&] { return !result && reachedTargets(search_).empty(); };
  // Limits of effort end a search soon anyway.
  const bool mayTakeLong = isUndecided() && effortMode_ == HIGHEST_EFFORT_MODE;
  if (mayTakeLong && isOneWay_ && isTargetShutIn()) {
    result = advance(STEPS_INTO_SHUT_PIN);
    if (isUndecided()) result = route_result_t::exhausted;
  } else if (mayTakeLong && startOtherEnd()) {
    for (result = advance(STEPS_IN_TURN); isUndecided(); result = advance(STEPS_IN_TURN))
      if (otherEndIsDue()) turn();
  }
  if (!result) result = finishSearch(search_);
  const bool isDone = *result != route_result_t::exhausted && effortMode_ == HIGHEST_EFFORT_MODE;
  if (!isDone && reachedTargets(search_).empty())
    lookFromOtherEnd(static_cast<int>(search_.work - workBefore));
  return *result;
}

// Whether nothing can leave the target. Now and then a way leads in all the same, but a short one.
bool two_ended_search_t::isTargetShutIn() {
  const delay_window_t delay = search_.delay;
  there_.group = otherEnd(search_);
  bool isShutIn = false;
  if (startOtherEnd()) {
    isShutIn = advance(STEPS_OUT_OF_PIN) == route_result_t::exhausted && reachedTargets(search_).empty();
    turn();
  }
  there_ = {};
  search_.delay = delay;
  return isShutIn;
}

// A pin beside the grid can be left where no way leads in. One that is closed in shows that soon, and what
// was cut short may be near from there.
void two_ended_search_t::lookFromOtherEnd(int stepsBefore) {
  if (there_.steps > 0)
    turn();
  else if (!there_.group || itemsOf(*there_.group).size() > MOST_ITEMS_TO_LOOK_BACK || !startOtherEnd())
    return;
  const int enough = std::max(STEPS_TO_LOOK_BACK * stepsBefore, HEAD_START);
  if (!advance(enough).has_value() && !reachedTargets(search_).empty()) finishSearch(search_);
}

route_result_t two_ended_search_t::exploreAgain() {
  return exploreWays(search_, *here_.group, effortMode_);
}

std::optional<route_result_t> two_ended_search_t::advance(int steps) {
  const search_progress_t progress = continueSearch(search_, steps);
  here_.steps += steps;
  here_.leastCost = progress.leastEstimate;
  return progress.result;
}

bool two_ended_search_t::startOtherEnd() {
  if (!there_.group || holdsPlane(*there_.group)) return false;
  turn();
  if (collectTargets(search_) && startSearch(search_, *here_.group, effortMode_)) return true;
  turn();
  return false;
}

// Both come to the same cost in the end: the one that has ruled out more is likely to get there first.
bool two_ended_search_t::otherEndIsDue() const {
  return here_.leastCost > there_.leastCost ? here_.steps > MOST_STEPS_FOR_ONE * there_.steps
                                            : there_.steps <= MOST_STEPS_FOR_ONE * here_.steps;
}

void two_ended_search_t::turn() {
  std::swap(here_.group->state, there_.group->state);
  std::swap(here_, there_);
  std::swap(search_.store, search_.otherStore);
  std::swap(search_.targets, search_.otherTargets);
  isTurned_ = !isTurned_;
}

}  // namespace kavit
