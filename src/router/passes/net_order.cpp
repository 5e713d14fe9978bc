#include "router/passes/net_order.h"

#include <algorithm>
#include <tuple>

#include "design/records/statistics.h"
#include "router/router.h"
#include "runtime/memory/list.h"

namespace kavit {

// A net that others crossed comes before them: else they find each other new ways again and again, and what
// they cross never moves.
void orderNetsForPass(router_t& router, std::vector<net_t*>& nets) {
  const route_pass_state_t& pass = router.pass;
  const bool isFirst = pass.isFirstRound();
  for (net_t* net : nets) {
    if (isFirst) net->priority = netConnectionCount(*net);
    const int64_t weight = int64_t{net->delayViolations} * router.costs.pinOrderWeight;
    net->priority = static_cast<int32_t>(std::min<int64_t>(net->priority + weight, INT32_MAX));
  }
  const auto key = [&](const net_t* net) {
    return std::tuple(!pass.pairs.contains(net), !net->failed, !pass.crossed.contains(net),
                      isFirst && !net->ordered, -int64_t{net->priority});
  };
  listSort(nets, [&](const net_t* a, const net_t* b) {
    return key(a) > key(b) ? 1 : key(a) < key(b) ? -1 : 0;
  });
  router.pass.crossed.clear();
  for (net_t* net : nets) {
    net->priority = 0;
    net->failed = net->handled = false;
    if (const auto pair = pass.pairs.find(net); pair != pass.pairs.end())
      pair->second.partner->handled = false;
  }
}

}  // namespace kavit
