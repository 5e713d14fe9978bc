#include "router/passes/trials/run_start.h"

#include <deque>

#include "design/design.h"
#include "router/passes/trials/conflict_opening.h"
#include "runtime/scoped_value.h"

namespace kavit {

void run_start_t::restoreLostConnections(bool leavesErrors) {
  std::vector<net_t*> nets;
  for (const changed_t& before : changed())
    if (!before.net->isUnassigned()) nets.push_back(before.net);
  std::unordered_set<const net_t*> restored;
  std::deque<scoped_value_t<net_fix_t>> fixed;  // nothing of these is opened
  for (size_t known = 0;; known = restored.size()) {
    for (const changed_t& before : changed()) {
      net_t& net = *before.net;
      if (net.connections.size() <= before.open || !restored.insert(&net).second) continue;
      takeBack(before);
      fixed.emplace_back(net.fixState, net_fix_t::fixed);
    }
    if (restored.size() == known) return;
    if (!leavesErrors) openConflictsAtOnce(design(), nets);
  }
}

}  // namespace kavit
