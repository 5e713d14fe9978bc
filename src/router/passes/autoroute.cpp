#include "router/passes/autoroute.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "checks/joined_by_touch.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/join_copper.h"
#include "design/editing/settle_net.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "design/records/statistics.h"
#include "design/settings/locked_redraw.h"
#include "router/passes/ball_vias.h"
#include "router/passes/best_board.h"
#include "router/passes/connection_counts.h"
#include "router/passes/delay_tuning.h"
#include "router/passes/late_signals.h"
#include "router/passes/needless_rings.h"
#include "router/passes/negotiation.h"
#include "router/passes/net_errors.h"
#include "router/passes/net_order.h"
#include "router/passes/pair_routing.h"
#include "router/passes/parted_pairs.h"
#include "router/passes/patience.h"
#include "router/passes/pending_groups.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/route_cleanup.h"
#include "router/passes/sweep.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/run_start.h"
#include "router/passes/trials/untangling.h"
#include "router/path/route_connection.h"
#include "router/search/current_net.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "runtime/system/processor_time.h"

namespace kavit {

int passNodeBudget(const router_t& router, int effortMode, int previous) {
  constexpr int MOST_NODES = 16000;
  const design_t& design = router.design;
  const route_pass_state_t& pass = router.pass;
  const bool isSingle = pass.selectedConnections < 2 && effortMode == HIGHEST_EFFORT_MODE;
  if (design.options.smoothing || isSingle) return MOST_NODES;
  int64_t budget = int64_t{design.totalConnections} * 16000 / 10000;
  budget += design.options.angle == 90 ? 3000 : 6000;
  budget += 1000 * std::max(countRoutingLayers(design.layers) - 2, 0);
  if (pass.passNumber > 1) budget = std::max<int64_t>(previous, budget + 500 * (pass.passNumber - 1));
  return static_cast<int>(std::min<int64_t>(budget, MOST_NODES));
}

int passCompletion(const route_pass_state_t& pass) {
  if (pass.passNumber == 1) return 0;
  if (pass.connectionsToRoute == 0) return 100;
  const double missing = std::max(0, pass.failed - pass.bestFailed) + pass.errors;
  return static_cast<int>(100 - 100 * missing / pass.connectionsToRoute);
}

namespace {

constexpr int LEAST_PASSES_IN_VAIN = 3, MOST_PASSES_IN_VAIN = 6;
constexpr int MOST_LOOKS = 2;    // in vain, for a few openings
constexpr int FEW_MISSING = 12;  // connections: any that is settled is worth another pass
constexpr int NEARLY_CLEAN = 5;  // percent of the connections

class pass_loop_t {
 public:
  pass_loop_t(router_t& router, std::vector<net_t*>& nets, bool leavesErrors, bool beginsAnew)
      : router_(router),
        design_(router.design),
        pass_(router.pass),
        nets_(nets),
        leavesErrors_(leavesErrors),
        beginsAnew_(beginsAnew),
        effortMode_(effortModeOf(design_.options.effort)) {}

  void run() {
    const int64_t now = cpuCentiseconds();
    pass_ = {};
    pass_.passStart = pass_.lastRow = now;
    pass_.pairs = pairsToRoute(design_);
    pass_.board = boxForWays(design_);
    runPasses();
    // Errors of what was held meanwhile, and of nets that needed no routing, are marked as well.
    markErrors();
    pass_.conflicts = {};
    pass_.board.reset();
  }

 private:
  void runPasses() {
    if (design_.options.smoothing) joinOpenNets();
    prepared_nets_t prepared(router_, nets_);
    pass_.connectionsToRoute = countConnectionsToRoute(design_, nets_);
    pass_.totalConnections = countNetConnections(nets_);
    pass_.selectedConnections = countSelectedConnections(nets_);
    if (!hasWork()) return;

    prepared.holdOutOfReach();
    pass_.passNumber = 1;
    atStart_.emplace(design_);
    for (const net_t* net : nets_)
      if (std::ranges::none_of(itemsOf(*net), [](const item_t* item) { return isTrack(item->kind); }))
        bareNets_.insert(net);
    if (negotiates()) {
      noteOldConflicts();
      pass_.deadEnds.emplace();
    }
    countNetsWithDelayErrors();
    router_.followers.tell(&route_progress_t::runStarts, router_);
    while (pass_.passNumber <= design_.options.passes && anotherPassHelps()) runPass();
    atStart_.reset();
    router_.followers.tell(&route_progress_t::runEnds, router_);
  }

  bool hasWork() {
    if (design_.options.smoothing) {
      pass_.netsWithRouting = countNetsWithRouting(nets_);
      if (pass_.netsWithRouting == 0) {
        if (!programOptions().batch)  // where smoothing may follow a run that routed nothing
          showMessage(9250001, "No routing to smooth ( all fixed or pre-routed ? ).");
        return false;
      }
    }
    return pass_.connectionsToRoute > 0;
  }

  bool negotiates() const { return settlesConflicts(design_.options); }

  // When it ends. A job does so when all its runs are over.
  bool clearsUp() const { return negotiates() && !(leavesErrors_ && programOptions().batch); }

  bool anotherPassHelps() const {
    if (isOver_) return false;
    // One that is stopped at once still clears up.
    if (checkInterrupt()) return pass_.passNumber > 1 && clearsUp() && pass_.errors > 0;
    return pass_.passNumber == 1 || design_.options.smoothing || canImprove();
  }
  bool isLastPass() const {
    return pass_.passNumber >= design_.options.passes || checkInterrupt() || !canImprove();
  }
  bool canImprove() const {
    if (pass_.errors > 0 && design_.options.reroute)
      return !(beginsAnew_ && passes_.isLost() && 100 * pass_.errors < NEARLY_CLEAN * pass_.totalConnections);
    // Without conflicts nothing moves, and what found no way finds none soon, unless its search was cut
    // short. But it may begin at its other end, or with the vias that its balls have lost.
    return !passes_.isLost() && effortMode_ == HIGHEST_EFFORT_MODE && pass_.failed > 0 &&
           std::ranges::any_of(pass_.failedNets, [&](const net_t* net) {
             return looksInVain_ < (pass_.failed <= FEW_MISSING ? MOST_LOOKS : 1) ||
                    !pass_.exhaustedNets.contains(net);
           });
  }

  void runPass() {
    const locked_redraw_t locked(design_);
    if (idleVias_) idleVias_->takeBack();
    idleVias_.reset();
    startPass();
    if (design_.options.smoothing)
      smooth();
    else
      route();
    mendBoard();
    endPass();
  }

  // What the ways of a pass leave to be done. Each step finds what those before it have changed.
  void mendBoard() {
    const bool isSmoothing = design_.options.smoothing, takesAll = design_.options.reroute || isSmoothing;
    const auto rerouted = [this] { return atStart_->reroutedOf(nets_); };  // what hands have shaped stays

    // Conflicts have led them round, or apart, and are settled now.
    if (negotiates() && isLastPass()) {
      bringSignalsInTime(router_, nets_, HIGHEST_EFFORT_MODE);
      bringPairsTogether(router_, withoutOldPairs(), HIGHEST_EFFORT_MODE);
    }
    // Only now: pairs whose ways lead over fixed copper are not brought together.
    if (!isSmoothing && (!negotiates() || isLastPass())) cutPairRings(router_, rerouted());
    if (design_.options.pushing && !checkInterrupt()) {
      const operation_name_t name("Cleaning up");
      cleanUpRoutes(router_, rerouted());
    }

    isOver_ = negotiates() && isLastPass();
    if (isOver_ && !leavesErrors_) openConflicts(design_, nets_);
    // Any pass that may end with errors may also be the one that is kept.
    if (isOver_ || !negotiates() || leavesErrors_ || checkInterrupt()) {
      bringBackLost();
      if (!isSmoothing) atStart_->dropWaysInVain();
    }

    // Pushes and new ways for parts of a net take from the length of its tracks, also where it is not to be
    // routed.
    for (net_t* net : netsToTune(takesAll))
      if (!checkInterrupt()) tuneDelays(router_, *net);
    // New ways may have been laid over pads and tracks of their own net, which then need no other way.
    joinOpenNets();
    // Loops of nets with a pin order may give their signals time. Only smoothing cuts others that were there.
    if (isOver_ || !negotiates())
      for (net_t* net : rerouted())
        if (!net->ordered && (takesAll || bareNets_.contains(net)))
          cutRings(design_, *net, isSmoothing ? nullptr : atStart_->checkpointOf(*net));
    for (net_t* net : rerouted()) dropIdleVias(design_, *net);
    // Their order counts as whoever loads the board will find it.
    for (net_t* net : rerouted())
      if (net->ordered) settleNet(design_, *net);
    // Any pass may be the one that is kept, and the next one goes on with these vias.
    idleVias_.emplace(design_);
    removeIdleBallVias(router_, nets_);
    // What was pushed may have been clear for a while, and have lost its mark.
    for (net_t* net : atStart_->nets())
      if (std::ranges::find(nets_, net) == nets_.end()) markNetErrors(router_, *net);
    markErrors();
  }

  // What hands have shaped stays, unless everything may be laid anew.
  std::vector<net_t*> netsToTune(bool takesAll) const {
    std::vector<net_t*> nets = takesAll ? nets_ : std::vector<net_t*>();
    for (net_t* net : atStart_->reroutedOf(atStart_->nets()))
      if (!takesAll || std::ranges::find(nets_, net) == nets_.end()) nets.push_back(net);
    return nets;
  }

  // Pairs that nothing has changed stay as hands have shaped them.
  std::vector<net_t*> withoutOldPairs() const {
    const std::vector<net_t*> rerouted = atStart_->reroutedOf(nets_);
    const auto isNew = [&](const net_t* net) { return std::ranges::find(rerouted, net) != rerouted.end(); };
    std::vector<net_t*> nets = nets_;
    std::erase_if(nets, [&](const net_t* net) {
      const auto pair = pass_.pairs.find(net);
      return pair != pass_.pairs.end() && !isNew(net) && !isNew(pair->second.partner);
    });
    return nets;
  }

  // Ways are given for others as long as that helps the board, but none that a net had from the start.
  void bringBackLost() {
    const bool mayConflict = leavesErrors_ && design_.options.errors;
    const conflicts_left_t atMost = checkInterrupt() ? conflicts_left_t::old : conflicts_left_t::none;
    const bool cameBack = atStart_->restoreLostConnections(mayConflict ? conflicts_left_t::any : atMost);
    if (isOver_ && clearsUp() && mayConflict)
      atStart_->settleShorts([&](const std::vector<net_t*>& open) { routeAmongOthers(router_, open); });
    else if (isOver_ && cameBack && !checkInterrupt())
      leadOthersRound();
  }

  // Who had to make way may find another one, but no net at the price of a pin.
  void leadOthersRound() {
    const auto missing = [this] {
      std::vector<int> byNet;
      for (const net_t* net : nets_) {
        byNet.push_back(missingWithoutTouch(design_, *net));
        byNet.push_back(atStart_->partedPins(*net));
      }
      return byNet;
    };
    const std::vector<int> before = missing();
    changed_nets_t trial(design_);
    routeAmongOthers(router_, openNets());
    if (!std::ranges::equal(missing(), before, std::less_equal())) trial.takeBack();
  }

  std::vector<net_t*> openNets() const {
    std::vector<net_t*> open = nets_;
    std::erase_if(open, [](const net_t* net) { return net->connections.empty(); });
    return open;
  }

  void smooth() {
    sweepNets(router_, nets_, effortMode_);
    if (!checkInterrupt()) untangleNets(router_, nets_, pass_.passNumber);
  }

  void route() {
    const board_score_t before = board_.best();
    if (negotiates()) {
      if (pass_.passNumber == 1) lookAtStart();
      placeBallVias(router_, nets_);  // whoever was ripped up has lost them
      negotiation_.runPass(effortMode_);
      if (scoreAtStart_.missing() == 0) goBackToStartIfBetter();
    } else {
      sweepNets(router_, nets_, effortMode_);
      board_.keepIfBest();
      while (settlesMore()) continue;
    }
    board_.goBack();
    const int settled = board_.score().settledSince(before), missing = board_.score().missing();
    const bool isLeap =
        pass_.passNumber == 1 || 2 * missing <= before.missing() || (settled > 0 && missing <= FEW_MISSING);
    passes_.note(isLeap ? pass_.connectionsToRoute : settled);
    looksInVain_ = pass_.passNumber == 1 || settled > 0 ? 0 : looksInVain_ + 1;
    if (negotiates() && isLastPass()) goBackToStartIfBetter();
  }

  // What was in the way of an open net may have gone since it had its turn: loose tracks of another one, say.
  bool settlesMore() {
    const std::vector<net_t*> open = openNets();
    if (open.empty() || atStart_->nets().size() < 2 || checkInterrupt()) return false;
    for (const net_t* net : open) reopenConnections(design_, *net);
    ++pass_.round;
    sweepNets(router_, open, effortMode_);
    return board_.keepIfBest();
  }

  void lookAtStart() {
    scoreAtStart_ = takeScore(router_, nets_);
    pass_.routed = pass_.errors = pass_.failed = pass_.toLooseTracks = 0;
  }

  // All nets are laid anew, for the last conflicts as well as for pin orders and delays, but not at the price
  // of more conflicts.
  void goBackToStartIfBetter() {
    if (board_.best().missing() <= scoreAtStart_.missing()) return;
    atStart_->takeBack();
    board_.keepIfBest();
  }

  void startPass() {
    pass_.vias = pass_.segments = 0;
    pass_.length = 0;
    pass_.passStart = cpuCentiseconds();
    if (effortMode_ == HIGHEST_EFFORT_MODE && pass_.passNumber > 1)
      pass_.bestFailed = pass_.passNumber == 2 ? pass_.failed : std::min(pass_.bestFailed, pass_.failed);
    // Where only openings are left, they are looked for at the prices of a board that has room to move.
    const bool looksAgain = pass_.passNumber % 2 == 0 && pass_.errors == 0 && !design_.options.smoothing;
    const int completion = looksAgain ? 0 : passCompletion(pass_);
    router_.search.nodeBudget = passNodeBudget(router_, effortMode_, router_.search.nodeBudget);
    if (pass_.deadEnds) pass_.deadEnds->startPass(pass_.failed <= FEW_MISSING);
    pass_.active = true;
    pass_.round = 1;
    pass_.lastingErrors = 0;
    pass_.routed = pass_.errors = pass_.failed = pass_.toLooseTracks = 0;
    setPassCosts(router_.costs, router_.settings, router_.design, completion,
                 looksAgain ? 1 : pass_.passNumber);
    pass_.failedNets.clear();
    orderNetsForPass(router_, nets_);
    router_.followers.tell(&route_progress_t::passStarts, router_);
  }

  // Old routes may hold together by touch alone: smoothing would take their ends for loose ones.
  void joinOpenNets() {
    for (net_t* net : nets_) {
      if (countWantedConnections(router_, *net) == 0) continue;
      joinTouchingCopper(design_, *net);
      if (net->fixState == net_fix_t::fixed || net->connections.empty()) continue;
      const deferred_delete_t deferred(design_);
      tellNetChanging(design_, *net);
      makeCurrentRouteNet(router_.search, *net);
      joinWhatTouches(router_.search, [this](const std::vector<item_t*>& items) {
        for (item_t* item : items) setObjectHighlight(design_, *item, true);  // like what it joins
      });
    }
  }

  void endPass() {
    if (!design_.options.smoothing) {
      takeScore(router_, nets_);
      pass_.lastingErrors = std::max(countErrors(design_, nets_) - pass_.errors, 0);
    }
    countNetsWithDelayErrors();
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

  // They were marked when each net was routed, but what it met may have moved since.
  void markErrors() {
    for (net_t* net : nets_) markNetErrors(router_, *net);
  }

  void noteOldConflicts() {
    for (net_t* net : nets_)
      if (!checkNetClearance(router_, *net)) atStart_->noteConflicts(*net);
    pass_.conflicts = {};
  }

  void countNetsWithDelayErrors() {
    pass_.netsWithDelayErrors = 0;
    for (net_t* net : nets_) {
      checkNetDelays(design_, *net);
      pass_.netsWithDelayErrors += net->delayViolations > 0;
    }
  }

  router_t& router_;
  design_t& design_;
  route_pass_state_t& pass_;
  std::vector<net_t*>& nets_;
  const bool leavesErrors_, beginsAnew_;
  int effortMode_;
  std::optional<run_start_t> atStart_;
  std::unordered_set<const net_t*> bareNets_;  // without tracks at the start
  std::optional<changed_nets_t> idleVias_;     // that the last pass has taken out
  board_score_t scoreAtStart_;
  best_board_t board_{router_, nets_};
  negotiation_t negotiation_{router_, nets_, board_};
  patience_t passes_{router_, LEAST_PASSES_IN_VAIN, MOST_PASSES_IN_VAIN};
  bool isOver_ = false;
  int looksInVain_ = 0;  // passes in a row that have settled nothing
};

}  // namespace

void runRoutePasses(router_t& router, std::vector<net_t*> nets, bool leavesErrors, bool beginsAnew) {
  pass_loop_t(router, nets, leavesErrors, beginsAnew).run();
}

void routeAmongOthers(router_t& router, const std::vector<net_t*>& open) {
  tool_options_t& options = router.design.options;
  const scoped_value_t errors(options.errors, false), pushing(options.pushing, false),
      reroute(options.reroute, false);
  if (!router.pass.active) return runRoutePasses(router, open);
  for (const net_t* net : open) reopenConnections(router.design, *net);
  sweepNets(router, open, effortModeOf(options.effort));
}

void autoRouteSelected(router_t& router, bool leavesErrors, bool beginsAnew) {
  const tool_options_t& options = router.design.options;
  const command_scope_t command(router.design, options.smoothing ? "Smoothing" : "Routing");
  std::vector<net_t*> nets = selectedNets(router.design);
  std::erase_if(nets, [](const net_t* net) { return net->isUnassigned(); });
  runRoutePasses(router, std::move(nets), leavesErrors, beginsAnew);
  userInterface().setOperationName("Autoroute");
  followSettings(router);
}

}  // namespace kavit
