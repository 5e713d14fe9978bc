#include "router/passes/net_routing.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "checks/clearance_check.h"
#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/dangling_routing.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/join_copper.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/way_back.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/ratsnest/connections.h"
#include "design/records/statistics.h"
#include "push/narrow_ends.h"
#include "push/push_engine.h"
#include "router/passes/board_score.h"
#include "router/passes/delay_tuning.h"
#include "router/passes/detour_wall.h"
#include "router/passes/net_errors.h"
#include "router/passes/rip_up.h"
#include "router/passes/route_in_order.h"
#include "router/passes/trials/net_trial.h"
#include "router/passes/trials/turn_trial.h"
#include "router/passes/watching/route_progress.h"
#include "router/passes/withheld_connections.h"
#include "router/path/route_connection.h"
#include "router/router.h"
#include "router/search/closed_sides.h"
#include "router/search/group_weights.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int32_t FAILED_CONNECTION = 0x0CCCCCCC;  // raises a net's priority above all costs of routes
constexpr int FIRST_PASS_TO_GIVE_UP = 4;

}  // namespace

bool shouldRouteNet(router_t& router, net_t& net, int effortMode) {
  const tool_options_t& options = router.design.options;
  const route_pass_state_t& pass = router.pass;
  if (net.fixState == net_fix_t::fixed) return false;
  if (options.smoothing && pass.pairs.contains(&net)) return false;

  bool isOpen = false, hasRouting = false;
  for (const item_t* item : itemsOf(net)) {
    const bool counts = item->fixState == fix_state_t::unfixed ||
                        (options.smoothing && item->fixState == fix_state_t::preroute);
    if (!counts) continue;
    if (item->kind == item_kind_t::connection)
      isOpen |= effortMode == HIGHEST_EFFORT_MODE || attemptOf(*item) == attempt_t::open;
    else
      hasRouting |= isRouting(item->kind);
  }

  const bool isClear = checkNetClearance(router, net);
  const bool isFirstRound = pass.isFirstRound();
  if (isOpen) {
    if (!isFirstRound) router.costs.openListLimits = router.settings.openListExtraA;
    return true;
  }
  if (!options.reroute) return false;
  if (isClear && net.delayViolations == 0) return options.smoothing || (isFirstRound && hasRouting);
  router.costs.openListLimits = router.settings.openListExtraB;
  return true;
}

// --- Wide tracks ---

namespace {

// Boards that people have routed often miss a rule by less than a micrometre. Who takes a wide track out for
// that may find no room for another, and of two feeds nobody misses one. It gives up that hair of its width,
// as do those that it goes on in. Returns whether it is clear then.
bool trimToRoom(design_t& design, item_t& track) {
  const coord_t width = asTrack(track).width;
  const size_t layer = track.layers.low;
  coord_t missing = 0;
  for (const separation_t& gap : checkItem(design, track))
    missing = std::max(missing, gap.required[layer] - gap.actual[layer]);
  if (missing == 0 || missing > width / 100) return false;
  setTrackWidth(design, track, width - 2 * missing);
  if (!isWideOnPurpose(design, track) || !itemIsClear(design, track)) {
    setTrackWidth(design, track, width);
    return false;
  }
  setItemErrorMark(design, track, false);
  for (item_t* item : collectTrackRun(design, track))
    if (isTrack(item->kind) && item->layers.low == track.layers.low && asTrack(*item).width == width &&
        ripUpCandidate(design, *item))
      setTrackWidth(design, *item, width - 2 * missing);
  return true;
}

// Of what is in conflict, before it is ripped up. The second net of a pair is laid as wide as its rules ask,
// and the first one must not be wider.
void keepWidths(router_t& router, net_t& net) {
  design_t& design = router.design;
  const bool isOfPair = router.pass.pairs.contains(&net);
  for (item_t* item : itemsOf(net)) {
    const bool goes = isTrack(item->kind) && item->errorMark && ripUpCandidate(design, *item);
    if (goes && isWideOnPurpose(design, *item) && !trimToRoom(design, *item) && !isOfPair)
      router.pass.widthsBefore[&net].insert(asTrack(*item).width);
  }
}

// Before those that the net needs. Nearly the same width is not worth another search.
std::vector<layer_widths_t> widthsToTry(const route_pass_state_t& pass, const net_t& net) {
  if (const layer_widths_t* full = pass.fullWidthsOf(net)) return {*full};
  std::vector<layer_widths_t> widths;
  if (const auto before = pass.widthsBefore.find(&net); before != pass.widthsBefore.end())
    for (const coord_t width : before->second)
      if (widths.empty() || widths.back().front() - width >= widths.back().front() / 20)
        widths.emplace_back().fill(width);
  return widths;
}

// --- One net ---

class net_router_t {
 public:
  net_router_t(router_t& router, net_t& net, int effortMode, const terminal_pair_t& terminals)
      : router_(router),
        design_(router.design),
        pass_(router.pass),
        net_(net),
        effortMode_(effortMode),
        terminals_(terminals),
        fullWidths_(pass_.fullWidthsOf(net)),
        wideEnds_(design_),
        violationsBefore_(net.delayViolations) {
    if (fullWidths_) setUpCurrentNet(router.search, &net, *fullWidths_);
    closed_.emplace(router.search);
    if (fullWidths_) setUpCurrentNet(router.search, &net);
  }

  void run() {
    prepare();
    routeConnections();
    makeWayForRest();
    if (net_.ordered) giveSignalsTime();
    checkNetDelays(design_, net_);
    if (before_ && isWorse())
      restore();
    else
      tidy();
  }

 private:
  void prepare() {
    if (design_.options.smoothing) {
      dropLooseEnds();
      wayBack_.emplace(design_);
      wayBack_->netChanging(net_);
      before_ = qualityOf(router_, net_);
    }
    // Where conflicts are allowed, neighbours are routed anew as well.
    if (!design_.options.errors) holdNarrowEnds(design_, net_);
    if (design_.options.reroute) ripUpForReroute(design_, net_);
    watchWideEnds();
    if (net_.connectionsStale) refreshNetConnections(design_, net_);
    if (design_.options.smoothing) joinPlanesUnder(itemsOf(net_));
    if (!design_.options.smoothing && (!design_.options.reroute || pass_.isFirstRound())) joinOlderCopper();
    if (design_.options.reroute) ripUpWrongOrder();
    for (item_t* connection : net_.connections)
      if (attemptOf(*connection) == attempt_t::retry) setAttempt(*connection, attempt_t::open);
    computeGroupWeights(router_.search, net_);
  }

  void joinOlderCopper() {
    if (countWantedConnections(router_, net_) == 0) return;
    joinWhatTouches(router_.search, [this](const std::vector<item_t*>& items) {
      score(route_result_t::routed);
      reportConnection(router_, items, route_result_t::routed);
    });
  }

  // What is left of the net may join pins past those that belong between them.
  void ripUpWrongOrder() {
    if (net_.ordered && (joinsPastOpenPins(net_) || countOrderErrors(design_, net_) > 0))
      ripUp(itemsOf(net_));
  }
  // And what hangs loose.
  void ripUp(std::vector<item_t*> items) {
    ripUpItems(design_, net_, std::move(items));
    refreshNetConnections(design_, net_);
  }

  // Of a net whose pins are all joined. They would make its new ways seem shorter.
  void dropLooseEnds() {
    if (missingConnectionCount(net_) > 0) return;
    const size_t items = itemsOf(net_).size();
    stripLooseEnds(design_, net_, dangling_mode_t::openEnds);
    if (itemsOf(net_).size() != items) refreshNetConnections(design_, net_);
  }

  // A new way takes older tracks away that lead nowhere then.
  void watchWideEnds() {
    if (!design_.options.errors) wideEnds_.watchAll(net_);
  }

  void routeConnections() {
    if (pass_.withheld) pass_.withheld->apply(design_, net_);
    // It is a connection of this net, which may be gone when the next one is routed.
    const scoped_value_t<item_t*> orderMarker(pass_.pinOrderMarker, nullptr);
    // Each round joins two groups or puts one aside.
    for (size_t rounds = 2 * net_.connections.size(); rounds > 0 && !stopped_; --rounds) {
      if (checkInterrupt()) return;
      group_t* source = pickSourceGroup(router_, net_, terminals_);
      if (!source) return;
      routeFrom(*source);
    }
  }

  void routeFrom(group_t& source) {
    std::vector<item_t*> items;
    const route_result_t result = judge(makeRoute(source, items));
    score(result);
    reportConnection(router_, items, result);
    if (isRouted(result)) joinPlanesUnder(items);
  }

  // A via may go through more planes than the one that it was laid for.
  void joinPlanesUnder(const std::vector<item_t*>& items) {
    for (item_t* via : items) {
      if (via->kind != item_kind_t::via) continue;
      const point_t at = referencePoint(*via);
      while (item_t* plane = copperUnder(design_, *via)) {
        std::vector<item_t*> noPath;
        joinGroupsBy(design_, *via, *plane, at, at, noPath);
        score(route_result_t::routed);
        reportConnection(router_, noPath, route_result_t::routed);
      }
    }
  }

  route_result_t makeRoute(group_t& source, std::vector<item_t*>& items) {
    const bool othersGiveWay = pass_.deadEnds && design_.options.errors;
    const dead_ends_t::ends_t ends = othersGiveWay ? dead_ends_t::endsOf(net_) : dead_ends_t::ends_t();
    if (othersGiveWay && pass_.deadEnds->areKnown(net_, ends)) return route_result_t::exhausted;
    // What finds no way out of one end may find one out of the other. For nets without a pin order the search
    // itself looks from both.
    const bool turns = othersGiveWay && net_.ordered && pass_.deadEnds->searchesInVain(net_, ends) % 2 == 1;
    group_t* other = turns ? swapSourceAndTarget(router_, net_) : nullptr;
    const route_result_t result = findRoute(other ? *other : source, items);
    hasMoreThanAtDeadEnd_ |= hasNewDeadEnd_ && isRouted(result);
    hasNewDeadEnd_ |= !isRouted(result);
    if (othersGiveWay) pass_.deadEnds->note(net_, ends, result == route_result_t::exhausted);
    return result;
  }

  route_result_t findRoute(group_t& source, std::vector<item_t*>& items) {
    group_t* from = &source;
    for (const layer_widths_t& widths : widthsToTry(pass_, net_)) {
      // What smoothing tries may cross others, and is taken back unless these find room.
      const scoped_value_t errors(design_.options.errors, design_.options.errors && fullWidths_);
      setWidths(widths);
      const route_result_t result = routeInOrder(router_, *from, effortMode_, terminals_, items);
      setWidths({});
      if (isRouted(result)) return result;
      from = pickSourceGroup(router_, net_, terminals_);
      if (!from) return route_result_t::retry;
    }
    return routeInOrder(router_, *from, effortMode_, terminals_, items);
  }

  // Smoothing keeps pads closed for the full widths.
  void setWidths(const layer_widths_t& least) {
    setUpCurrentNet(router_.search, &net_, least);
    if (!fullWidths_) closed_.emplace(router_.search);
  }

  // Where there is room, also for round ends that reach beyond a pad.
  void widenWays() {
    const scoped_value_t errors(design_.options.errors, false), pushing(design_.options.pushing, false);
    for (item_t* item : itemsOf(net_)) {
      if (!isTrack(item->kind) || isFixedOrHeld(*item)) continue;
      const int layer = item->layers.low;
      const coord_t own = netTrackWidth(design_, net_, layer, design_.options.widthType),
                    full = (*fullWidths_)[static_cast<size_t>(layer)];
      if (own >= full) continue;
      setTrackWidth(design_, *item, full);
      widenWithPush(router_.push, *item, own);
    }
  }

  // At the highest effort a net whose search finds nothing may do so again when others have moved.
  route_result_t judge(route_result_t result) {
    const bool triesAgain = effortMode_ == HIGHEST_EFFORT_MODE;
    if (result == route_result_t::exhausted && triesAgain) {
      const bool isNew = pass_.exhaustedNets.insert(&net_).second;
      return !isNew && pass_.passNumber >= FIRST_PASS_TO_GIVE_UP ? route_result_t::givenUp
                                                                 : route_result_t::retry;
    }
    if (isRouted(result) && net_.connections.empty()) pass_.exhaustedNets.erase(&net_);
    return isRouted(result) || (result == route_result_t::retry && triesAgain) ? result
                                                                               : route_result_t::givenUp;
  }

  void score(route_result_t result) {
    counts_t counts = counts_;
    ++(!isRouted(result) ? counts.failed : result == route_result_t::routed ? counts.routed : counts.errors);
    setCounts(counts);
    if (isRouted(result)) return;
    const bool isRetry = result == route_result_t::retry;
    if (isRetry) {
      pass_.failedNets.insert(&net_);
      net_.priority =
          static_cast<int32_t>(std::min<int64_t>(int64_t{net_.priority} + FAILED_CONNECTION, INT32_MAX));
      net_.failed = true;
    }
    markConnectionAttempt(router_, net_, isRetry ? attempt_t::retry : attempt_t::givenUp);
    stopped_ = design_.options.smoothing;
  }

  // Of the net's connections in this turn.
  struct counts_t {
    int routed = 0, errors = 0, failed = 0;
  };
  // Later rounds route the same connections again: their score is taken when they end.
  void setCounts(const counts_t& counts) {
    if (pass_.round == 1) {
      pass_.routed += counts.routed - counts_.routed;
      pass_.errors += counts.errors - counts_.errors;
      pass_.failed += counts.failed - counts_.failed;
    }
    counts_ = counts;
  }

  // In a net with a pin order no way leads past its own copper: what was laid first, or came with the board,
  // may stand where the rest has to go. In others, and where older routing stays, only a loose end can be
  // where no way leads on. What was there comes back unless the new ways are better.
  bool tryAnew(const std::function<void()>& route, const std::function<bool()>& isBetter) {
    turn_trial_t trial(router_, {&net_});
    const counts_t before = counts_;
    setCounts(design_.options.reroute ? counts_t() : counts_t{before.routed, before.errors});
    reopenConnections(design_, net_);
    if (design_.options.reroute) {
      ripUp(net_.ordered ? itemsOf(net_) : std::vector<item_t*>());
    } else {
      stripLooseEnds(design_, net_, dangling_mode_t::beforeConnections);
      refreshNetConnections(design_, net_);
    }
    computeGroupWeights(router_.search, net_);
    route();
    if (isBetter()) return true;
    trial.takeBack();
    counts_ = before;
    stopped_ = false;
    return false;
  }

  // Where older routing stays, each way that is found may open another one.
  void makeWayForRest() {
    const bool mayHelp = design_.options.reroute || net_.ordered;
    if (!mayHelp || design_.options.smoothing) return;
    while (hasNewDeadEnd_ && !checkInterrupt() && joinsMoreAnew() && !design_.options.reroute) continue;
  }
  bool joinsMoreAnew() {
    // Of as many open connections, one to a pin is worse than one to a loose piece of copper.
    const auto missing = [&] { return std::pair(net_.connections.size(), missingConnectionCount(net_)); };
    const auto before = missing();
    const int ofOrder = countOrderErrors(design_, net_);
    const size_t items = itemsOf(net_).size();
    const bool knowsMore = design_.options.reroute || std::exchange(hasMoreThanAtDeadEnd_, false);
    hasNewDeadEnd_ = false;
    const auto route = [&] {
      if (knowsMore || itemsOf(net_).size() != items) routeConnections();
    };
    return tryAnew(route, [&] { return missing() < before && countOrderErrors(design_, net_) <= ofOrder; });
  }

  // Short ways are led in loops. Where there is no room for these, other ways may have it. Ways that others
  // made long, or a partner, may be shorter now.
  void giveSignalsTime() {
    const bool isLongEnough = tuneDelays(router_, net_),
               isNew = counts_.routed + counts_.errors + counts_.failed > 0;
    if (!design_.options.reroute || pass_.round > 1 || !net_.connections.empty() || checkInterrupt() ||
        (isLongEnough && (isNew || countDelayViolations(design_, net_) == 0)))
      return;
    routeForTime(!isLongEnough, net_.maxStub);
    // A signal that branches off on its way to the pin before is there too early, whatever that way is.
    if (!isLongEnough && net_.maxStub != 0 && missedTime(design_, net_) > 0) routeForTime(false, 0);
    // Other pins may make the way round a wall longer than it would be.
    for (const double share : {0.4, 0.7, 1.0})
      for (const bool isUpright : {true, false})
        if (const std::optional<early_signal_t> early = findEarlySignal(design_, net_))
          routeForTime(false, net_.maxStub, wallAcross(*early, share, isUpright));
  }
  void routeForTime(bool waysWander, coord_t longestStub, const std::optional<box_t>& wall = {}) {
    const double missed = missedTime(design_, net_);
    const int ofOrder = countOrderErrors(design_, net_);
    const int conflicts = counts_.errors;
    const auto route = [&] {
      {
        const scoped_value_t wander(pass_.waysWander, waysWander);
        const scoped_value_t stubs(net_.maxStub, longestStub);
        const detour_wall_t stands(design_, wall);
        routeConnections();
      }
      tuneDelays(router_, net_);
    };
    tryAnew(route, [&] {
      return net_.connections.empty() && missedTime(design_, net_) < missed &&
             countOrderErrors(design_, net_) <= ofOrder && counts_.errors <= conflicts;
    });
  }

  bool isWorse() {
    if (stopped_ || checkInterrupt()) return true;
    // Where nothing was laid and something is open, tracks have only gone that somebody had begun. Those in
    // conflict may.
    const bool hasLaid = counts_.routed + counts_.errors > 0;
    if (!hasLaid && !net_.connections.empty() && before_->isClear) return true;
    if (qualityOf(router_, net_).isWorseThan(*before_)) return true;
    if (!fullWidths_) return false;
    widenWays();  // which makes corners dearer: only the width is compared again
    return before_->isClear && qualityOf(router_, net_).narrow > before_->narrow;
  }

  // Others may have moved to where the net was. What its new ways cost still tells when its next turn comes.
  void restore() {
    wayBack_->take();
    setCounts({});
    net_.delayViolations = violationsBefore_;
  }

  void tidy() {
    watchWideEnds();
    for (group_t *group = net_.groups, *next; group; group = next) {
      next = group->next;
      tidyNetJunctions(design_, *group);
    }
    stripLooseEnds(design_, net_, dangling_mode_t::openEnds);
    wideEnds_.keepClear();
    pass_.netsWithDelayErrors += (net_.delayViolations > 0) - (violationsBefore_ > 0);
  }

  router_t& router_;
  design_t& design_;
  route_pass_state_t& pass_;
  net_t& net_;
  int effortMode_;
  terminal_pair_t terminals_;

  std::optional<closed_sides_t> closed_;    // where they are depends on the width
  const layer_widths_t* const fullWidths_;  // null: as wide as it needs to be
  narrow_ends_t wideEnds_;
  const int32_t violationsBefore_;
  std::optional<way_back_t> wayBack_;  // of smoothing
  std::optional<net_quality_t> before_;
  counts_t counts_;
  bool stopped_ = false;
  bool hasNewDeadEnd_ = false;         // a search found no way, and nobody knew
  bool hasMoreThanAtDeadEnd_ = false;  // another one has found a way since
};

}  // namespace

void routeNet(router_t& router, net_t& net, int effortMode, const terminal_pair_t& terminals) {
  const tool_options_t& options = router.design.options;
  if (!options.lockGraphics)
    userInterface().setOperationName(netOperationName(options.smoothing ? "Smoothing" : "Routing", &net));
  makeCurrentRouteNet(router.search, net);
  if (options.reroute && !options.smoothing) keepWidths(router, net);
  // A pair runs side by side best when it keeps to the grid.
  std::optional<scoped_value_t<bool>> onGrid;
  if (terminals.first) onGrid.emplace(router.design.options.contour, false);
  net_router_t(router, net, effortMode, terminals).run();
}

bool giveNetTurn(router_t& router, net_t& net, int effortMode, const terminal_pair_t& terminals) {
  // Conflicts found before the net is routed are compared with what is on the board meanwhile.
  const deferred_delete_t deferred(router.design);
  const open_list_limits_t limits = router.costs.openListLimits;
  const bool isDue = shouldRouteNet(router, net, effortMode);
  if (isDue) {
    tellNetChanging(router.design, net);
    router.followers.tell(&route_progress_t::netStarts, router, net);
    routeNet(router, net, effortMode, terminals);
  }
  router.costs.openListLimits = limits;
  return isDue;
}

}  // namespace kavit
