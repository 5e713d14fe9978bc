#include "router/passes/pass_loop.h"

#include <algorithm>
#include <limits>
#include <tuple>
#include <utility>

#include "design/items/selection.h"
#include "design/items/tool_session.h"
#include "design/records/statistics.h"
#include "design/settings/locked_redraw.h"
#include "router/pairs/pair_routing.h"
#include "router/passes/autoroute.h"
#include "router/passes/conflict_opening.h"
#include "router/passes/connection_counts.h"
#include "router/passes/delay_tuning.h"
#include "router/passes/making_way.h"
#include "router/passes/net_checkpoint.h"
#include "router/passes/net_order.h"
#include "router/passes/net_routing.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/route_cleanup.h"
#include "router/passes/untangling.h"
#include "router/shortening/shortening.h"
#include "runtime/processor_time.h"
#include "runtime/program_options.h"
#include "runtime/scoped_value.h"
#include "runtime/user_interface.h"

namespace kavit {

int passNodeBudget(const router_t& router, int effortMode, int previous) {
  constexpr int MOST_NODES = 16000;
  const design_t& design = router.design;
  const pass_state_t& pass = router.pass;
  const bool isSingle = pass.selectedConnections < 2 && effortMode == HIGHEST_EFFORT_MODE;
  if (design.options.smoothing || isSingle) return MOST_NODES;
  int64_t budget = int64_t{design.totalConnections} * 16000 / 10000;
  budget += design.options.angle == 90 ? 3000 : 6000;
  budget += 1000 * std::max(countRoutingLayers(design.layers) - 2, 0);
  if (pass.passNumber > 1) budget = std::max<int64_t>(previous, budget + 500 * (pass.passNumber - 1));
  return static_cast<int>(std::min<int64_t>(budget, MOST_NODES));
}

int passCompletion(const pass_state_t& pass) {
  if (pass.passNumber == 1) return 0;
  if (pass.connectionsToRoute == 0) return 100;
  const double missing = std::max(0, pass.failed - pass.bestFailed) + pass.errors;
  return static_cast<int>(100 - 100 * missing / pass.connectionsToRoute);
}

namespace {

constexpr int MOST_ROUNDS = 20;       // over the nets in one pass
constexpr double CROSSING_SHARE = 1;  // of the price of a via, from the second round on
// Trials in a row that close no connection, while a board is completed without conflicts.
constexpr int PATIENCE = 24, LAST_PATIENCE = 40;
constexpr int MOST_UNTANGLINGS = 2;  // of a board that stays incomplete
// Passes that may come no closer to a complete board, times the connections that are open: another pass may
// well close one, but hardly many.
constexpr int MOST_PASSES_IN_VAIN = 10;

class pass_loop_t {
 public:
  pass_loop_t(router_t& router, std::vector<net_t*>& nets)
      : router_(router),
        design_(router.design),
        pass_(router.pass),
        nets_(nets),
        effortMode_(std::clamp(design_.options.effort + 12, 13, HIGHEST_EFFORT_MODE)) {}

  void run() {
    const int64_t now = cpuCentiseconds();
    pass_ = {};
    pass_.passStart = pass_.lastRow = now;
    pass_.pairs = diffPairsByNet(design_);
    const prepared_nets_t prepared(router_, nets_);
    pass_.connectionsToRoute = countConnectionsToRoute(design_, nets_);
    pass_.totalConnections = countNetConnections(nets_);
    pass_.selectedConnections = countSelectedConnections(nets_);
    if (!hasWork()) return;

    pass_.passNumber = 1;
    countDelayErrors();
    router_.followers.tell(&route_progress_t::runStarts, router_);
    while (pass_.passNumber <= design_.options.passes && anotherPassHelps()) runPass();
    pass_.conflicts = {};
    router_.followers.tell(&route_progress_t::runEnds, router_);
  }

 private:
  bool hasWork() {
    if (design_.options.smoothing) {
      pass_.netsWithRouting = countNetsWithRouting(nets_);
      if (pass_.netsWithRouting == 0) {
        showMessage(9250001, "No routing to smooth ( all fixed or pre-routed ? ).");
        return false;
      }
    }
    return pass_.connectionsToRoute > 0;
  }

  bool anotherPassHelps() const {
    if (checkInterrupt()) return false;
    return pass_.passNumber == 1 || design_.options.smoothing || canImprove();
  }
  bool canImprove() const {
    if (pass_.errors > 0) return true;
    // Without conflicts nothing moves: what found no way finds none again, unless its search was cut short.
    return effortMode_ == HIGHEST_EFFORT_MODE && std::ranges::any_of(pass_.failedNets, [&](const net_t* net) {
             return !pass_.exhaustedNets.contains(net);
           });
  }

  void runPass() {
    const locked_redraw_t locked(design_);
    startPass();
    sweep();
    keepIfBest();
    negotiate();
    if (design_.options.smoothing && !checkInterrupt()) untangleNets(router_, nets_, pass_.passNumber);
    if (pass_.passNumber >= design_.options.passes || !canImprove()) goBackToBest();
    settleConflicts();
    if (design_.options.pushing && !checkInterrupt()) {
      const operation_name_t name("Cleaning up");
      cleanUpRoutes(router_, nets_);
    }
    if (design_.options.smoothing && pass_.passNumber == design_.options.passes)
      shortenRoutes(router_, nets_);
    endPass();
  }

  // Whoever was crossed by a later net gets another turn at once, and so on.
  void negotiate() {
    if (pass_.errors == 0) return;
    const cost_settings_t& settings = router_.settings;
    const scoped_value_t passCosts(router_.costs, router_.costs);
    setNegotiationCosts(router_, std::max(settings.viaBase, settings.viaSmoothing), CROSSING_SHARE);
    while (pass_.round < MOST_ROUNDS && pass_.errors > 0 && !checkInterrupt()) {
      ++pass_.round;
      startRound();
      sweep();
      keepIfBest();
    }
  }

  // Where routing may be ripped up, nothing needs to stay in conflict. Before the last pass it does until
  // that costs no connection which could be made: otherwise prices go on rising from where they were.
  void settleConflicts() {
    const tool_options_t& options = design_.options;
    const bool isLast = pass_.passNumber >= options.passes || !canImprove();
    if (!options.errors || !options.reroute || options.smoothing || checkInterrupt()) return;
    if (pass_.errors + pass_.failed == 0 || (!isLast && (pass_.passNumber == 1 || !mayGoBack()))) return;

    const state_t before = isLast ? state_t() : currentState();
    const int openBefore = countOpenConnections(nets_);
    openConflicts(router_, nets_);
    const left_open_t left = makeWay(router_, nets_, effortMode_, PATIENCE);
    pass_.givenUp = 0;  // those had another chance
    ++passesInVain_;
    if (left.connections < fewestOpen_) {
      passesInVain_ = 0;
      fewestOpen_ = left.connections;
      if (mayGoBack()) settled_ = currentState();
    }
    const bool mayGetBetter = left.reachable > 0 || left.connections > openBefore;
    if (!isLast && mayGetBetter && passesInVain_ * fewestOpen_ < MOST_PASSES_IN_VAIN) return restore(before);
    if (left.connections > fewestOpen_) restore(settled_);
    endWithoutConflicts();
  }
  // No pass follows: nothing is left that another one would try again.
  void endWithoutConflicts() {
    pass_.errors = 0;
    left_open_t left = fewestOpen_ > 0 ? makeWay(router_, nets_, effortMode_, LAST_PATIENCE) : left_open_t{};
    // Detours and vias that nobody needs any more take the room that is missing.
    for (int i = 0; i < MOST_UNTANGLINGS && left.reachable > 0 && !checkInterrupt(); ++i) {
      untangleNets(router_, nets_, i + 1);
      left = makeWay(router_, nets_, effortMode_, PATIENCE);
    }
    pass_.failed = left.connections;
    pass_.failedNets.clear();
  }

  void sweep() {
    routePairs(router_, nets_, effortMode_);
    for (net_t* net : nets_) {
      if (checkInterrupt()) return;
      giveNetTurn(router_, *net, effortMode_);
      net->handled = true;
    }
  }

  // All routing of the run's nets.
  using state_t = std::vector<std::pair<net_t*, net_checkpoint_t>>;
  state_t currentState() const {
    state_t state;
    for (net_t* net : nets_) state.emplace_back(net, makeCheckpoint(*net));
    return state;
  }
  void restore(const state_t& state) {
    for (const auto& [net, checkpoint] : state) restoreCheckpoint(design_, *net, checkpoint);
  }

  // Conflicts move about while prices rise: the last state of a board that is never clean may be worse than
  // one before.
  std::pair<int, int> score() const { return {pass_.errors, pass_.failed}; }
  // Nets outside the run may have been pushed aside meanwhile, and would meet what comes back.
  bool mayGoBack() const {
    return !design_.options.smoothing && std::ranges::all_of(design_.nets, [](const auto& net) {
      return net->selection != 0 || net->fixState != net_fix_t::free;
    });
  }
  void keepIfBest() {
    if (!mayGoBack() || checkInterrupt() || (!best_.empty() && score() >= bestScore_)) return;
    bestScore_ = score();
    best_ = currentState();
  }
  void goBackToBest() {
    if (best_.empty() || checkInterrupt() || score() <= bestScore_) return;
    restore(best_);
    std::tie(pass_.errors, pass_.failed) = bestScore_;
  }

  void startPass() {
    pass_.vias = pass_.segments = 0;
    pass_.length = 0;
    pass_.passStart = cpuCentiseconds();
    if (effortMode_ == HIGHEST_EFFORT_MODE && pass_.passNumber > 1)
      pass_.bestFailed = pass_.passNumber == 2 ? pass_.failed : std::min(pass_.bestFailed, pass_.failed);
    const int completion = passCompletion(pass_);
    router_.nodeBudget = passNodeBudget(router_, effortMode_, router_.nodeBudget);
    pass_.active = true;
    pass_.round = 1;
    pass_.routed = 0;
    setPassCosts(router_, completion, pass_.passNumber);
    startRound();
    router_.followers.tell(&route_progress_t::passStarts, router_);
  }

  // Errors and failures count as the last round leaves them.
  void startRound() {
    pass_.failedNets.clear();
    pass_.errors = 0;
    pass_.failed = pass_.givenUp;
    orderNetsForPass(router_, nets_);
  }

  // Pushes and new ways for parts of a net take from the length of its tracks.
  void tuneAllDelays() {
    for (net_t* net : nets_)
      if (mayTuneDelays(router_, *net) && !checkInterrupt()) tuneDelays(design_, *net);
  }

  void endPass() {
    tuneAllDelays();
    // Errors were marked when each net was routed. What it met may have moved since.
    for (net_t* net : nets_) checkNetClearance(router_, *net);
    countDelayErrors();
    const route_stats_t stats = programOptions().batch ? batchRouteStats(design_) : boardRouteStats(design_);
    pass_.vias = stats.vias;
    pass_.segments = stats.segments;
    pass_.length = stats.total;
    router_.followers.tell(&route_progress_t::passEnds, router_);
    pass_.totalTime += cpuCentiseconds() - pass_.passStart;
    pass_.connectionsToRoute = countConnectionsToRoute(design_, nets_);
    pass_.active = false;
    ++pass_.passNumber;
  }

  void countDelayErrors() {
    pass_.netsWithDelayErrors = 0;
    for (net_t* net : nets_) {
      checkNetDelays(design_, *net);
      pass_.netsWithDelayErrors += net->delayViolations > 0;
    }
  }

  router_t& router_;
  design_t& design_;
  pass_state_t& pass_;
  std::vector<net_t*>& nets_;
  int effortMode_;
  state_t best_;  // after the best round so far
  std::pair<int, int> bestScore_;
  state_t settled_;  // without conflicts, with the fewest open connections so far
  int fewestOpen_ = std::numeric_limits<int>::max();
  int passesInVain_ = 0;
};

}  // namespace

void runRoutePasses(router_t& router, std::vector<net_t*> nets) {
  pass_loop_t(router, nets).run();
}

void autoRouteSelected(router_t& router) {
  const tool_options_t& options = router.design.options;
  const command_scope_t command(router.design, options.smoothing ? "Smoothing" : "Routing");
  std::vector<net_t*> nets = selectedNets(router.design);
  std::erase_if(nets, [](const net_t* net) { return net->isUnassigned(); });
  runRoutePasses(router, std::move(nets));
  userInterface().setOperationName("Autoroute");
  followSettings(router);
}

}  // namespace kavit
