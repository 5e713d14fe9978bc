#include "router/passes/trials/run_start.h"

#include <algorithm>
#include <deque>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/old_ways.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

bool hasTouched(const item_t& item, const separation_t& conflict) {
  const item_t& other = *conflict.other;
  const bool isCopper = isTrack(other.kind) || isPadKind(other.kind) || other.kind == item_kind_t::copper;
  if (!isCopper || conflict.bondLength) return false;
  const layer_span_t common = item.layers.clippedTo(other.layers);
  for (size_t layer = common.low; layer <= common.high; ++layer)
    if (conflict.required[layer] >= 0 && conflict.actual[layer] <= 0) return true;
  return false;
}

// Places where the routing of a net touches copper of others.
int64_t countShorts(design_t& design, const net_t& net) {
  int64_t shorts = 0;
  for (item_t* item : itemsOf(net))
    if (isTrack(item->kind) || item->kind == item_kind_t::via)
      shorts += std::ranges::count_if(checkItem(design, *item), [&](const separation_t& conflict) {
        return hasTouched(*item, conflict);
      });
  return shorts;
}

bool isInConflict(design_t& design, const net_t& net) {
  return std::ranges::any_of(itemsOf(net), [&](item_t* item) {
    return ripUpCandidate(design, *item) &&
           forEachRouteConflict(design, *item, [](const item_t&) { return true; });
  });
}

}  // namespace

void run_start_t::netChanging(net_t& net) {
  if (!joined_.contains(&net)) joined_.emplace(&net, findPinPieces(design(), net));
  changed_nets_t::netChanging(net);
}

void run_start_t::noteConflicts(net_t& net) {
  netChanging(net);
  inConflict_.insert(&net);
}

bool run_start_t::mayConflict(const net_t& net, conflicts_left_t left) const {
  return left != conflicts_left_t::none || !inConflict_.contains(&net);
}

// False when the net joins no more with its old routing.
bool run_start_t::restore(const changed_t& before, conflicts_left_t left) {
  net_t& net = *before.net;
  const auto partedPins = [&] { return countParted(joined_.at(&net), findPinPieces(design(), net)); };
  if (mayConflict(net, left) && !net.ordered && !net.connections.empty() && partedPins() > 0) {
    bringBackOldWays(design(), net, before.checkpoint, [&] {
      return lacks_t{partedPins(), std::max(net.connections.size(), before.open.second)};
    });
    return true;
  }
  const auto open = openIn(net);
  if (open <= before.open) return false;
  const net_checkpoint_t found = makeCheckpoint(net);
  takeBack(before);
  if (mayConflict(net, left)) return true;
  {
    const deferred_delete_t deferred(design());
    const scoped_value_t errors(design().options.errors, false);
    ripUpForReroute(design(), net);
  }
  if (openIn(net) < open) return true;
  restoreCheckpoint(design(), net, found);
  return false;
}

void run_start_t::restoreLostConnections(conflicts_left_t left) {
  std::vector<net_t*> nets;
  for (const changed_t& before : changed())
    if (!before.net->isUnassigned()) nets.push_back(before.net);
  std::unordered_set<const net_t*> restored;
  std::vector<const changed_t*> mixed;          // may have new ways beside their old ones
  std::deque<scoped_value_t<net_fix_t>> fixed;  // nothing of these is opened
  const auto goesBack = [&](const changed_t* before) {
    const bool conflicts = isInConflict(design(), *before->net);
    if (conflicts) takeBack(*before);
    return conflicts;
  };
  for (size_t known = 0;; known = restored.size()) {
    for (const changed_t& before : changed()) {
      if (restored.contains(before.net) || !restore(before, left)) continue;
      restored.insert(before.net);
      fixed.emplace_back(before.net->fixState, net_fix_t::fixed);
      if (mayConflict(*before.net, left)) mixed.push_back(&before);
    }
    if (restored.size() == known) return;
    if (left == conflicts_left_t::any) continue;
    openConflicts(design(), nets);
    while (std::erase_if(mixed, goesBack) > 0) openConflicts(design(), nets);
  }
}

bool run_start_t::settleShorts() {
  std::vector<const changed_t*> joined;  // at the start as well as now
  for (const changed_t& before : changed())
    if (before.open <= openIn(*before.net)) joined.push_back(&before);
  const auto countAll = [&] {
    int64_t shorts = 0;
    for (const changed_t* before : joined) shorts += countShorts(design(), *before->net);
    return shorts;
  };
  const int64_t found = countAll();
  if (found == 0) return false;
  changed_nets_t trial(design());
  std::vector<const changed_t*> waiting = joined;
  const auto goesBack = [&](const changed_t* before) {
    if (countShorts(design(), *before->net) == 0) return false;
    takeBack(*before);
    return true;
  };
  while (std::erase_if(waiting, goesBack) > 0) continue;  // what came back may touch others
  if (countAll() < found) return true;
  trial.takeBack();
  return false;
}

}  // namespace kavit
