// Routes nets in passes: orders them, routes one connection after another, rips up and tries again, smooths.
#pragma once

#include <functional>
#include <vector>

#include "design/items/item.h"
#include "design/records/net.h"
#include "router/passes/pass_state.h"
#include "router/search/best_first_search.h"

namespace kavit {

struct router_t;

void autoRouteSelected(router_t& router);
void runRoutePasses(router_t& router, std::vector<net_t*> nets);
route_result_t routeConnection(router_t& router, group_t& source, int effortMode,
                               std::vector<item_t*>& newItems);

// News of a run, for status file, report window, log and debug stops. A run that finds nothing to do has
// none.
class route_progress_t {
 public:
  virtual ~route_progress_t() = default;
  virtual void runStarts(const router_t&) {}
  virtual void passStarts(const router_t&) {}
  virtual void netStarts(const router_t&, const net_t&) {}
  virtual void connectionDone(const router_t&, const std::vector<item_t*>& /*items*/, route_result_t) {}
  virtual void passEnds(const router_t&) {}  // its counts are those of the whole board now
  virtual void runEnds(const router_t&) {}
};

}  // namespace kavit
