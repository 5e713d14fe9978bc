#include "router/passes/trials/run_start.h"

#include <deque>

#include "design/design.h"
#include "design/editing/delete_item.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/conflict_opening.h"
#include "runtime/scoped_value.h"

namespace kavit {

void run_start_t::noteConflicts(net_t& net) {
  netChanging(net);
  inConflict_.insert(&net);
}

// False when the net joins no more with its old routing.
bool run_start_t::restore(const changed_t& before, conflicts_left_t left) {
  net_t& net = *before.net;
  const auto open = openIn(net);
  if (open <= before.open) return false;
  const net_checkpoint_t found = makeCheckpoint(net);
  takeBack(before);
  if (left != conflicts_left_t::none || !inConflict_.contains(&net)) return true;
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
  std::deque<scoped_value_t<net_fix_t>> fixed;  // nothing of these is opened
  for (size_t known = 0;; known = restored.size()) {
    for (const changed_t& before : changed()) {
      if (restored.contains(before.net) || !restore(before, left)) continue;
      restored.insert(before.net);
      fixed.emplace_back(before.net->fixState, net_fix_t::fixed);
    }
    if (restored.size() == known) return;
    if (left != conflicts_left_t::any) openConflicts(design(), nets);
  }
}

}  // namespace kavit
