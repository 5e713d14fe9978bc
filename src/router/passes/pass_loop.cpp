#include "router/passes/pass_loop.h"

#include <algorithm>
#include <optional>
#include <random>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/join_copper.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/ratsnest/connections.h"
#include "design/records/statistics.h"
#include "design/settings/locked_redraw.h"
#include "router/passes/autoroute.h"
#include "router/passes/ball_vias.h"
#include "router/passes/board_score.h"
#include "router/passes/connection_counts.h"
#include "router/passes/delay_tuning.h"
#include "router/passes/net_order.h"
#include "router/passes/net_routing.h"
#include "router/passes/pair_routing.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/rip_up.h"
#include "router/passes/route_cleanup.h"
#include "router/passes/trials/changed_nets.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/making_way.h"
#include "router/passes/trials/run_start.h"
#include "router/passes/trials/untangling.h"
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
  if (pass.isFirst()) return 0;
  if (pass.connectionsToRoute == 0) return 100;
  const double missing = std::max(0, pass.failed - pass.bestFailed) + pass.errors;
  return static_cast<int>(100 - 100 * missing / pass.connectionsToRoute);
}

namespace {

constexpr int MOST_ROUNDS = 20, MOST_CROWDED_ROUNDS = 60;  // over the nets in one pass
constexpr int STEPS_BACK = 20;        // of the price of a crossing, when another pass starts
constexpr double CROSSING_SHARE = 1;  // of the price of a via, from the second round on
// Trials in a row that close no connection, while a board is completed without conflicts.
constexpr int PATIENCE = 24;
constexpr int MOST_TO_COMPLETE = 20;  // connections: with more of them missing such a trial never ends well
constexpr int LEAST_ROUNDS_IN_VAIN = 4, LEAST_PASSES_IN_VAIN = 3, MOST_PASSES_IN_VAIN = 6;
// Of the passes in vain the later ones route the board anew, as long as so few connections are missing.
constexpr int PASSES_BEFORE_NEW_START = 3, MOST_FOR_NEW_START = 12;
// A board is crowded when a round leaves it with so many errors, or when cheap crossings have not settled it.
constexpr int CROWD_OF_ERRORS = 40, MOST_CHEAP_ROUNDS = 10;
// A board holds more than fits when a round leaves so many of its connections with errors, and nearly as many
// as some rounds before. Where all find room, the second round leaves half of them at most.
constexpr int OVERFULL_PERCENT = 25, LEAST_SETTLED_PERCENT = 10, ROUNDS_TO_SETTLE = 5;

// Counts attempts in a row that come no closer to a complete board. Quick ones may well be followed by a
// better one; long ones have hundreds of errors and will not, even when they settle a few of these.
class patience_t {
 public:
  patience_t(const router_t& router, int leastAttempts, int mostAttempts)
      : work_(router.search.work), least_(leastAttempts), most_(mostAttempts), workBefore_(work_) {}

  void note(int settled, bool isCrowded = false) {
    attempts_ = settled > 0 ? 0 : attempts_ + 1;
    workBefore_ = std::min(work_, workBefore_ + WORK_FOR_CONNECTION * settled);
    isLost_ = attempts_ >= most_ ||
              work_ - workBefore_ >= (attempts_ >= least_ && !isCrowded ? SOME_WORK : MUCH_WORK);
  }
  bool isLost() const { return isLost_; }
  int inVain() const { return attempts_; }

 private:
  static constexpr int64_t SOME_WORK = 1000000, MUCH_WORK = 2500000, WORK_FOR_CONNECTION = 100000;

  const int64_t& work_;
  int least_, most_, attempts_ = 0;
  int64_t workBefore_;
  bool isLost_ = false;
};

class pass_loop_t {
 public:
  pass_loop_t(router_t& router, std::vector<net_t*>& nets, bool leavesErrors)
      : router_(router),
        design_(router.design),
        pass_(router.pass),
        nets_(nets),
        leavesErrors_(leavesErrors),
        effortMode_(effortModeOf(design_.options.effort)) {}

  void run() {
    const int64_t now = cpuCentiseconds();
    pass_ = {};
    pass_.passStart = pass_.lastRow = now;
    pass_.pairs = diffPairsByNet(design_);
    runPasses();
    // Errors of what was held meanwhile, and of nets that needed no routing, are marked as well.
    markErrors();
    pass_.conflicts = {};
  }

 private:
  void runPasses() {
    const prepared_nets_t prepared(router_, nets_);
    pass_.connectionsToRoute = countConnectionsToRoute(design_, nets_);
    pass_.totalConnections = countNetConnections(nets_);
    pass_.selectedConnections = countSelectedConnections(nets_);
    if (!hasWork()) return;

    pass_.passNumber = 1;
    atStart_.emplace(design_);
    if (negotiates()) {
      noteOldConflicts();
      pass_.deadEnds.emplace();
    }
    countNetsWithDelayErrors();
    router_.followers.tell(&route_progress_t::runStarts, router_);
    while (pass_.passNumber <= design_.options.passes && anotherPassHelps()) runPass();
    sinceBest_.reset();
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

  bool negotiates() const {
    return design_.options.errors && design_.options.reroute && !design_.options.smoothing;
  }

  bool mustOpenConflicts() const { return !leavesErrors_ && negotiates(); }

  bool anotherPassHelps() const {
    if (isOver_) return false;
    // One that is stopped at once still clears up.
    if (checkInterrupt()) return pass_.passNumber > 1 && mustOpenConflicts() && pass_.errors > 0;
    return pass_.passNumber == 1 || design_.options.smoothing || canImprove();
  }
  bool isLastPass() const {
    return pass_.passNumber >= design_.options.passes || checkInterrupt() || !canImprove();
  }
  bool canImprove() const {
    if (passes_.isLost() || isOverfull_) return false;
    if (pass_.errors > 0 && design_.options.reroute) return true;
    // Without conflicts nothing moves: what found no way finds none again, unless its search was cut short.
    return effortMode_ == HIGHEST_EFFORT_MODE && pass_.failed > 0 &&
           std::ranges::any_of(pass_.failedNets,
                               [&](const net_t* net) { return !pass_.exhaustedNets.contains(net); });
  }

  void runPass() {
    const locked_redraw_t locked(design_);
    startPass();
    if (design_.options.smoothing)
      smooth();
    else
      route();
    if (design_.options.pushing && !checkInterrupt()) {
      const operation_name_t name("Cleaning up");
      cleanUpRoutes(router_, nets_);
    }
    isOver_ = negotiates() && isLastPass();
    if (isOver_ && !leavesErrors_) openConflictsAtOnce(design_, nets_);
    // Any pass that may end with errors may also be the one that is kept.
    if (isOver_ || checkInterrupt() || (leavesErrors_ && negotiates())) bringBackLost();
    endPass();
  }

  // Ways are given for others as long as that helps the board, but none that a net had from the start.
  void bringBackLost() {
    const conflicts_left_t atMost = checkInterrupt() ? conflicts_left_t::old : conflicts_left_t::none;
    atStart_->restoreLostConnections(leavesErrors_ && design_.options.errors ? conflicts_left_t::any
                                                                             : atMost);
  }

  void smooth() {
    sweep();
    if (!checkInterrupt()) untangleNets(router_, nets_, pass_.passNumber);
  }

  void route() {
    const board_score_t before = bestScore_;
    if (pass_.startsAnew)
      routeAnew();
    else
      routeFurther();
    const bool isLeap = pass_.passNumber == 1 || 2 * score_.missing() <= before.missing();
    passes_.note(isLeap ? pass_.connectionsToRoute : settledSince(before),
                 score_.missing() <= MOST_FOR_NEW_START);
  }

  // Conflicts move about while prices rise. A pass ends with the best board that the run has had, also when
  // it is stopped.
  void routeFurther() {
    if (negotiates() && pass_.isFirstRound()) placeBallVias(router_, nets_);
    crossingStep_ = std::max(crossingStep_ - STEPS_BACK, 0);
    if (isCrowded_) useCrowdedCosts();
    // Where ways only give way one by one, they come back to the same conflicts.
    if (negotiates() && passes_.inVain() > 0 && !pass_.startsAnew) takeOutNetsInConflict();
    sweep();
    keepIfBest();
    if (negotiates()) {
      negotiate();
      goBackToBest();
      tryToComplete();
    }
    goBackToBest();
  }

  // Which conflicts are left in the end is luck, and another order of the nets may leave none.
  bool isTimeToStartAnew() const {
    return negotiates() && passes_.inVain() >= PASSES_BEFORE_NEW_START &&
           score_.missing() <= MOST_FOR_NEW_START;
  }
  void routeAnew() {
    changed_nets_t sinceOther(design_);
    const board_score_t other = bestScore_;
    bestScore_ = {.errors = INT32_MAX};
    isCrowded_ = false;
    crossingStep_ = 0;
    for (net_t* net : nets_)
      if (net->fixState == net_fix_t::free) takeOut(*net);
    board_score_t before;
    do {
      before = bestScore_;
      routeFurther();
    } while (score_.missing() > 0 && score_.isBetterThan(before) && !checkInterrupt());
    if (score_.isBetterThan(other)) return;
    sinceOther.takeBack();
    isOverfull_ = false;
    sinceBest_.reset();
    keepIfBest();
  }

  void takeOutNetsInConflict() {
    std::vector<net_t*> inConflict;
    std::ranges::copy_if(nets_, std::back_inserter(inConflict), [&](net_t* net) {
      return !checkNetClearance(router_, *net) && net->fixState == net_fix_t::free && !net->ordered &&
             !pass_.pairs.contains(net);
    });
    for (net_t* net : inConflict) takeOut(*net);
  }

  void takeOut(net_t& net) {
    const deferred_delete_t deferred(design_);
    tellNetChanging(design_, net);
    ripUpItems(design_, net, itemsOf(net));
    refreshNetConnections(design_, net);
  }

  // Whoever was crossed by a later net gets another turn at once, and so on.
  void negotiate() {
    const cost_settings_t& settings = router_.settings;
    const scoped_value_t passCosts(router_.costs, router_.costs);
    setNegotiationCosts(router_.costs, router_.settings, router_.design, router_.pass.passNumber,
                        std::max(settings.viaBase, settings.viaSmoothing), CROSSING_SHARE);
    patience_t rounds(router_, LEAST_ROUNDS_IN_VAIN, MOST_ROUNDS);
    std::vector<int> missing;  // after each round
    for (int round = 1; round < (isCrowded_ ? MOST_CROWDED_ROUNDS : MOST_ROUNDS) && score_.errors > 0 &&
                        !checkInterrupt() && !rounds.isLost() && !isOverfull_;
         ++round) {
      isCrowded_ |= score_.errors >= CROWD_OF_ERRORS || round > MOST_CHEAP_ROUNDS;
      if (isCrowded_) useCrowdedCosts();
      if (pass_.isFirstRound())  // what a lower effort gave up
        for (const net_t* net : nets_) reopenConnections(design_, *net);
      ++pass_.round;
      startRound();
      sweep();
      const board_score_t before = bestScore_;
      keepIfBest();
      rounds.note(settledSince(before), isCrowded_);
      missing.push_back(score_.missing());
      isOverfull_ = isOverfull(missing);
    }
    goBackToBest();
    if (score_.errors > 0) settlePairsAlone();
  }

  int settledSince(const board_score_t& before) const {
    return score_.isBetterThan(before) ? std::max(before.missing() - score_.missing(), 1) : 0;
  }
  void useCrowdedCosts() {
    setCrowdedCosts(router_.costs, router_.settings, design_, pass_.passNumber, crossingStep_++);
  }
  bool isOverfull(const std::vector<int>& missing) const {
    return missing.size() > ROUNDS_TO_SETTLE && score_.errors >= CROWD_OF_ERRORS &&
           100.0 * score_.errors > double{OVERFULL_PERCENT} * pass_.connectionsToRoute &&
           100.0 * score_.missing() > (100.0 - LEAST_SETTLED_PERCENT) * missing.end()[-1 - ROUNDS_TO_SETTLE];
  }

  // A trial: what is in conflict is opened, and the others make way for it. Unless that settles the board,
  // routes with errors stay.
  void tryToComplete() {
    if (score_.missing() == 0 || score_.missing() > MOST_TO_COMPLETE) return;
    if ((pass_.passNumber == 1 && !isLastPass()) || checkInterrupt()) return;
    const board_score_t before = score_;
    changed_nets_t trial(design_);
    openConflicts(router_, nets_);
    makeWay(router_, nets_, HIGHEST_EFFORT_MODE, PATIENCE);
    board_score_t after = takeScore(router_, nets_);
    if (after.failed > 0 && after.isBetterThan(before)) {
      sweep();  // what is left crosses others again
      after = takeScore(router_, nets_);
    }
    if (after.failed > before.failed || !after.isBetterThan(before)) trial.takeBack();
    keepIfBest();
  }

  bool keepIfBest() {
    score_ = takeScore(router_, nets_);
    isBest_ = !sinceBest_ || score_.isBetterThan(bestScore_);
    if (!isBest_) return false;
    bestScore_ = score_;
    sinceBest_.emplace(design_);
    return true;
  }
  void goBackToBest() {
    if (isBest_) return;
    sinceBest_->takeBack();
    sinceBest_.emplace(design_);
    isBest_ = true;
    score_ = takeScore(router_, nets_);
  }

  void sweep() {
    // A search that is cut short runs across everything, and makes more work for the rounds than it saves.
    const int effortMode = pass_.isFirstRound() || !negotiates() ? effortMode_ : HIGHEST_EFFORT_MODE;
    routePairs(router_, nets_, effortMode);
    for (net_t* net : nets_) {
      if (checkInterrupt()) return;
      if (!waitsForPartner(*net)) giveNetTurn(router_, *net, effortMode);
      net->handled = true;
    }
  }

  // Alone, the nets of a pair leave each other. While there are rounds, they settle their conflicts together.
  bool waitsForPartner(const net_t& net) const {
    return negotiates() && pass_.pairs.contains(&net) && net.connections.empty();
  }
  void settlePairsAlone() {
    for (net_t* net : nets_)
      if (waitsForPartner(*net) && !checkInterrupt()) giveNetTurn(router_, *net, HIGHEST_EFFORT_MODE);
    keepIfBest();
  }

  void startPass() {
    pass_.vias = pass_.segments = 0;
    pass_.length = 0;
    pass_.passStart = cpuCentiseconds();
    if (effortMode_ == HIGHEST_EFFORT_MODE && pass_.passNumber > 1)
      pass_.bestFailed = pass_.passNumber == 2 ? pass_.failed : std::min(pass_.bestFailed, pass_.failed);
    pass_.startsAnew = isTimeToStartAnew();
    if (pass_.startsAnew) shuffleNets();
    const int completion = passCompletion(pass_);
    router_.search.nodeBudget = passNodeBudget(router_, effortMode_, router_.search.nodeBudget);
    pass_.active = true;
    pass_.round = 1;
    pass_.routed = pass_.errors = pass_.failed = pass_.toLooseTracks = 0;
    setPassCosts(router_.costs, router_.settings, router_.design, completion,
                 pass_.isFirst() ? 1 : pass_.passNumber);
    startRound();
    router_.followers.tell(&route_progress_t::passStarts, router_);
  }

  // Those that weigh the same have their turns as they are listed.
  void shuffleNets() {
    std::minstd_rand random(static_cast<unsigned>(pass_.passNumber));
    for (size_t left = nets_.size(); left > 1; --left) std::swap(nets_[left - 1], nets_[random() % left]);
  }

  void startRound() {
    pass_.failedNets.clear();
    orderNetsForPass(router_, nets_);
  }

  // Pushes and new ways for parts of a net take from the length of its tracks.
  void tuneAllDelays() {
    for (net_t* net : nets_)
      if (mayTuneDelays(router_, *net) && !checkInterrupt()) tuneDelays(design_, *net);
  }

  // Routes may have been laid over pads and tracks of their own net, which then need no other way.
  void joinWhatTouches() {
    for (net_t* net : nets_)
      if (!net->connections.empty()) joinTouchingCopper(design_, *net);
  }

  void endPass() {
    tuneAllDelays();
    joinWhatTouches();
    markErrors();
    if (!design_.options.smoothing) score_ = takeScore(router_, nets_);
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
  const bool leavesErrors_;
  int effortMode_;
  board_score_t score_, bestScore_;
  std::optional<run_start_t> atStart_;
  std::optional<changed_nets_t> sinceBest_;  // the way back to the best board
  patience_t passes_{router_, LEAST_PASSES_IN_VAIN, MOST_PASSES_IN_VAIN};
  bool isBest_ = false;  // the board as it is now
  bool isCrowded_ = false, isOverfull_ = false;
  int crossingStep_ = 0;  // on a crowded board
  bool isOver_ = false;
};

}  // namespace

void runRoutePasses(router_t& router, std::vector<net_t*> nets, bool leavesErrors) {
  pass_loop_t(router, nets, leavesErrors).run();
}

void autoRouteSelected(router_t& router, bool leavesErrors) {
  const tool_options_t& options = router.design.options;
  const command_scope_t command(router.design, options.smoothing ? "Smoothing" : "Routing");
  std::vector<net_t*> nets = selectedNets(router.design);
  std::erase_if(nets, [](const net_t* net) { return net->isUnassigned(); });
  runRoutePasses(router, std::move(nets), leavesErrors);
  userInterface().setOperationName("Autoroute");
  followSettings(router);
}

}  // namespace kavit
