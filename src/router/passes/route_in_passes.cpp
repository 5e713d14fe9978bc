#include "router/passes/route_in_passes.h"

#include <algorithm>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/records/statistics.h"
#include "design/settings/option_setters.h"
#include "router/passes/autoroute.h"
#include "router/passes/connection_counts.h"
#include "router/passes/parted_pairs.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/trials/run_start.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int FEW_OPEN = 12;  // connections that are worth another look

class whole_job_t {
 public:
  whole_job_t(router_t& router, const pass_plan_t& plan, job_keeper_t& keeper)
      : router_(router),
        design_(router.design),
        plan_(plan),
        keeper_(keeper),
        nets_(design_.selection.nets) {}

  void run() {
    run_start_t atStart(design_);
    setRoutingOptions(plan_.passes);
    noteLastingVias(router_, selectedNets(design_));
    routeAfter(0);
    if (checkInterrupt() && router_.pass.passNumber <= 1) return;  // the design may not even be whole
    if (goesOnToSmooth() && isNearlyDone()) beginAnew();
    clearUp(atStart);
    for (int round = 0; goesOnToSmooth(); ++round) {
      smooth();
      if (round == plan_.smoothPasses || !layClearWays()) break;  // smoothing makes room
      keeper_.boardHasImproved();
    }
  }

  void smooth() {
    selectAnew();  // also what was laid for others' sake
    setSmoothingOptions();
    keeper_.follow(0, [&] { autoRouteSelected(router_); });
  }

 private:
  void setRoutingOptions(int passes) {
    tool_options_t& options = design_.options;
    options.vias = options.contour = options.errors = options.pushing = options.reroute = true;
    options.onlineDrc = options.smoothing = false;
    options.effort = plan_.effort;
    options.passes = passes;
  }
  void setSmoothingOptions() {
    applySmoothingPreset(design_.options);
    design_.options.passes = plan_.smoothPasses;
  }

  // Everything that the job's nets have now. To look for their names would find none once the job is stopped.
  void selectAnew() {
    clearSelection(design_);
    for (net_t* net : nets_) selectWholeNet(design_, *net, false);
  }

  bool routeAfter(int passesBefore) {
    const bool beginsAnew = passesBefore == 0 && plan_.smoothPasses > 0;
    return keeper_.follow(passesBefore, [&] { autoRouteSelected(router_, true, beginsAnew); });
  }

  bool goesOnToSmooth() const { return plan_.smoothPasses > 0 && !checkInterrupt(); }

  bool isNearlyDone() const {
    return router_.pass.errors > 0 || (router_.pass.failed > 0 && router_.pass.failed <= FEW_OPEN);
  }

  // What little is left is luck of the start. The passes that are left begin anew from what is there, shorter
  // and as pre-routes, as if the results were routed once more.
  void beginAnew() {
    const int done = router_.pass.passNumber - 1;
    if (done >= plan_.passes) return;
    changed_nets_t changed(design_);
    selectAnew();
    setSmoothingOptions();
    autoRouteSelected(router_);

    selectAnew();
    markRouting(fix_state_t::unfixed, fix_state_t::preroute);
    setRoutingOptions(plan_.passes - done);
    const bool isBetter = routeAfter(done);
    markRouting(fix_state_t::preroute, fix_state_t::unfixed);  // to be smoothed
    if (!isBetter) changed.takeBack();
  }

  void markRouting(fix_state_t from, fix_state_t to) {
    for (const net_t* net : selectedNets(design_))
      for (item_t* item : itemsOf(*net))
        if (isRouting(item->kind) && item->fixState == from) setObjectFixState(design_, *item, to);
  }

  // Also when the job was stopped.
  void clearUp(run_start_t& atStart) {
    selectAnew();  // the new routing too
    const bool hasSettled = atStart.settleShorts([&](const std::vector<net_t*>& open) { routeAlone(open); });
    const bool hasMore = layClearWays();
    if (goesOnToSmooth()) bringSelectedPairsTogether(router_);
    if (hasSettled || hasMore || goesOnToSmooth()) keeper_.boardHasImproved();
  }

  // Where all passes were worse than the start, what has a clear way there is still open.
  bool layClearWays() {
    const int before = countMissingConnections(nets_);
    if (before == 0 || plan_.passes < 1 || checkInterrupt()) return false;
    std::vector<net_t*> open = selectedNets(design_);
    std::erase_if(open, [](const net_t* net) { return missingConnectionCount(*net) == 0; });
    routeAlone(open);
    return countMissingConnections(nets_) < before;
  }

  void routeAlone(const std::vector<net_t*>& open) {
    const scoped_value_t silent(router_.followers.muted, true);
    setRoutingOptions(1);
    selectAnew();  // also what came back open
    routeAmongOthers(router_, open);
  }

  router_t& router_;
  design_t& design_;
  const pass_plan_t plan_;
  job_keeper_t& keeper_;
  const std::vector<net_t*> nets_;
};

}  // namespace

void routeInPasses(router_t& router, const pass_plan_t& plan, job_keeper_t& keeper) {
  whole_job_t(router, plan, keeper).run();
}

void smoothInPasses(router_t& router, int passes, job_keeper_t& keeper) {
  whole_job_t(router, {.smoothPasses = passes}, keeper).smooth();
}

}  // namespace kavit
