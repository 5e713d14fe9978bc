#include "router/passes/pair_routing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <set>
#include <utility>

#include "checks/clearance_check.h"
#include "checks/order_guard.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/editing/way_back.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/ratsnest/connections.h"
#include "geometry/grid.h"
#include "geometry/nearest_point.h"
#include "push/narrow_ends.h"
#include "push/push_engine.h"
#include "router/pairs/route_following.h"
#include "router/pairs/shielded_nets.h"
#include "router/pairs/terminal_route.h"
#include "router/pairs/track_pieces.h"
#include "router/pairs/via_separation.h"
#include "router/pairs/way_beside.h"
#include "router/passes/autoroute.h"
#include "router/passes/net_routing.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/net_checkpoint.h"
#include "router/passes/trials/turn_trial.h"
#include "router/passes/watching/route_progress.h"
#include "router/path/via_placement.h"
#include "router/router.h"
#include "router/search/closed_sides.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr double MOST_DETOUR = 1.2;  // of a partner that is pushed, or has to go round the first net
// Shares of the way beside the guide.
constexpr double LEAST_CLEAR = 0.5, ALMOST_CLEAR = 0.999, ALL_CLEAR = 1, LEAST_BESIDE = 0.3;

// The second net of a pair beside the first one, which is routed already. Where it cannot follow, it is left
// to be routed alone.
class partner_routing_t {
 public:
  partner_routing_t(router_t& router, const net_pair_t& pair, int effortMode, beside_t how)
      : router_(router),
        how_(how),
        effortMode_(effortMode),
        design_(router.design),
        guideStart_(*pair.first),
        guideEnd_(*pair.second),
        guide_(*pair.first->net()),
        partner_(*pair.partner) {
    const point_t from = guideStart_.position;
    const bool isSwapped =
        pointDistance(pair.partnerSecond->position, from) < pointDistance(pair.partnerFirst->position, from);
    start_ = isSwapped ? pair.partnerSecond : pair.partnerFirst;
    end_ = isSwapped ? pair.partnerFirst : pair.partnerSecond;
  }

  // Returns whether the partner is joined along its guide.
  bool run() {
    if (partner_.fixState == net_fix_t::fixed || !guideRoute().isComplete || isParked() || isFarAway())
      return false;
    const deferred_delete_t deferred(design_);
    tellNetChanging(design_, partner_);
    if (start_->group != end_->group) return routeBeside();
    return design_.options.reroute && routeAgain();
  }

 private:
  terminal_route_t guideRoute() const { return {design_, guideStart_, guideEnd_}; }
  terminal_route_t partnerRoute() const { return {design_, *start_, *end_}; }

  // No tool joins pins beside the board.
  bool isParked() const {
    return std::ranges::any_of(std::array{start_, end_}, [&](const pad_item_t* pin) {
      return liesOutside(design_, pin->position, pin->layers);
    });
  }

  // The way would lead to the guide and back rather than beside it.
  bool isFarAway() const {
    const double beside = guideRoute().length();
    const double away = pointDistanceD(start_->position, guideStart_.position) +
                        pointDistanceD(end_->position, guideEnd_.position);
    return beside < LEAST_BESIDE * (beside + away);
  }

  // The guide has a new way, and the partner goes with it. Where it cannot, both stay as they are.
  bool routeAgain() {
    const terminal_route_t route = partnerRoute();
    if (!route.isComplete || !route.mayChange()) return false;
    way_back_t before(design_);
    for (net_t* net : {&guide_, &partner_}) before.netChanging(*net);
    ripUpItems(design_, partner_, route.items);
    refreshNetConnections(design_, partner_);
    if (routeBeside()) return true;
    before.take();
    return false;
  }

  bool routeBeside() {
    if (!isOpen()) return false;
    narrow_ends_t wideEnds(design_);
    if (!design_.options.errors) wideEnds.watchAll(partner_);
    const bool isJoined = how_ == beside_t::followed ? followOnBestSide() : searchBeside();
    wideEnds.keepClear();
    return isJoined;
  }

  bool isOpen() const {
    return start_->group != end_->group &&
           std::ranges::all_of(partner_.connections, [](const item_t* connection) {
             return connection->fixState == fix_state_t::unfixed;
           });
  }

  bool searchBeside() {
    way_back_t wayBack(design_);
    wayBack.netChanging(partner_);
    makeCurrentRouteNet(router_.search, partner_);
    const closed_sides_t closed(design_, partner_);
    const route_segments_t way = findWayBeside(router_.search, guideRoute(), *start_, *end_);
    buildFollowedRoute(router_.search, partner_, way, start_, end_, make_room_t::no);
    if (partnerRoute().isClear(design_)) {
      tidyNetJunctions(design_, *start_->group);
      fixClearPair();
      return true;
    }
    wayBack.take();
    return false;
  }

  // Without a side the route keeps to that of the partner's pin, and may change it at vias. Pins behind the
  // guide's ends can be reached on either side.
  using sides_t = std::optional<route_side_t>;
  enum class guide_t { makesRoom, stays };

  bool followOnBestSide() {
    const size_t open = partner_.connections.size();
    sides_t best;
    double mostClear = 0;
    for (const sides_t side : {sides_t{}, sides_t{route_side_t::left}, sides_t{route_side_t::right}}) {
      const double clear = follow(side);
      if (clear == ALL_CLEAR) {
        report(static_cast<int>(open - partner_.connections.size()));
        return true;
      }
      if (clear > mostClear) best = side;
      mostClear = std::max(mostClear, clear);
    }
    return mostClear >= LEAST_CLEAR &&
           (followInPieces(best, guide_t::makesRoom) || followInPieces(best, guide_t::stays));
  }

  // Which share of the way beside the guide is clear. Unless all is, the board stays as it was: neighbours
  // may have moved to where the guide stood.
  double follow(sides_t side) {
    const bool guideWasClear = guideRoute().isClear(design_);
    way_back_t wayBack(design_);
    for (net_t* net : {&guide_, &partner_}) wayBack.netChanging(*net);
    const laid_route_t laid = layBeside(side);
    if (laid.clearShare == ALL_CLEAR && (!guideWasClear || guideRoute().isClear(design_))) {
      tidyNetJunctions(design_, *start_->group);
      return ALL_CLEAR;
    }
    wayBack.take();
    return std::min(laid.clearShare, ALMOST_CLEAR);
  }

  // Where something stands beside the guide, the partner leaves it: what is clear stays when a search closes
  // the gaps.
  bool followInPieces(sides_t side, guide_t guide) {
    const size_t open = partner_.connections.size();
    turn_trial_t trial(router_, {&guide_, &partner_});
    const laid_route_t laid = layBeside(side, guide);
    unrouteItems(design_, laid.blocked);
    if (laid.clearShare > 0 && guideIsFine() && joinPieces(open) &&
        (guide == guide_t::stays || runsBeside())) {
      std::vector<item_t*> pieces = partnerRoute().items;
      tidyItems(design_, pieces);
      fixClearPair();
      return true;
    }
    trial.takeBack();
    return false;
  }

  struct laid_route_t {
    std::vector<item_t*> blocked;  // what something else is too close to
    double clearShare = 0;         // of its length; none when it does not get there
  };

  laid_route_t layBeside(sides_t side, guide_t guide = guide_t::makesRoom) {
    if (!guideRoute().isComplete) return {};
    const closed_sides_t closed(design_, partner_);
    followGuideBetween(router_.search, guideStart_, guideEnd_, *start_, *end_, side);
    if (guide == guide_t::makesRoom) separateFollowedVias(design_, guideStart_, guideEnd_, *start_, *end_);
    const double length = partnerRoute().length();
    makeRoom(guide);
    cutTracksBesideConflicts(design_, partnerRoute().items);
    const terminal_route_t route = partnerRoute();
    // What cannot move may have pushed the new route off its guide.
    const double pushedLength = route.length();
    if (!route.isComplete || pushedLength == 0 || pushedLength > length * MOST_DETOUR) return {};
    laid_route_t laid;
    double blocked = 0;
    for (item_t* item : route.items) {
      if (itemIsClear(design_, *item, NEW_ROUTING) && !crowdsSurfacePad(design_, *item) && isOnGrid(*item))
        continue;
      if (isTrack(item->kind)) blocked += itemLength(*item);
      if (isRouting(item->kind) && !isFixedOrHeld(*item)) laid.blocked.push_back(item);  // old tracks stay
    }
    const bool isClear =
        route.isClear(design_) &&
        std::ranges::all_of(route.items, [this](const item_t* item) { return isOnGrid(*item); });
    laid.clearShare = isClear ? ALL_CLEAR : std::min(1 - blocked / pushedLength, ALMOST_CLEAR);
    return laid;
  }

  // Tracks may run beside the grid, but vias have one of their own.
  bool isOnGrid(const item_t& item) const {
    if (item.kind != item_kind_t::via) return true;
    const point_t at = referencePoint(item);
    return nearGridPoint(at, design_.rules.viaGrid) == at;
  }

  void makeRoom(guide_t way) {
    const terminal_route_t route = partnerRoute();
    if (!route.isComplete || route.isClear(design_)) return;
    const scoped_value_t held(guide_.fixState, way == guide_t::stays ? net_fix_t::shielded : guide_.fixState);
    const shielded_nets_t shielded(design_, partner_);
    const std::vector<item_t*> guide = guideRoute().items;
    cutTracksBesideVias(design_, guide, route.items);
    cutTracksBesideVias(design_, route.items, guide);
    std::vector<item_t*> items = partnerRoute().items;
    changeWithoutShortCuts(design_, {&guide_, &partner_}, [&] {
      pushAroundRoute(router_.push, items, start_, end_, items.front(), items.back());
    });
    for (std::vector<item_t*> pieces : {guideRoute().items, partnerRoute().items}) tidyItems(design_, pieces);
  }

  // Its vias may have moved onto something else. That can be settled later, but nothing brings them back over
  // the edge of the routing area or off a pad of their net.
  bool guideIsFine() const {
    const terminal_route_t route = guideRoute();
    return route.isClear(design_) ||
           (design_.options.errors && std::ranges::all_of(route.items, [&](item_t* item) {
              return item->kind != item_kind_t::via ||
                     (itemWithinArea(design_, *item) && !crowdsSurfacePad(design_, *item));
            }));
  }

  // The search may have gone another way, past the pieces. The guide need not have moved for that.
  bool runsBeside() const {
    const terminal_route_t route = partnerRoute();
    return route.lengthBeside(design_, guideRoute()) >= LEAST_BESIDE * route.length();
  }

  bool joinPieces(size_t open) {
    giveNetTurn(router_, partner_, effortMode_);
    return start_->group == end_->group && partner_.connections.size() < open;
  }

  void report(int connections) {
    if (router_.pass.round == 1) router_.pass.routed += connections;
    reportConnection(router_, partnerRoute().items, route_result_t::routed);
    fixClearPair();
  }

  // The clean-up leaves it alone then, and others pay more for crossing it.
  void fixClearPair() {
    const terminal_route_t route = partnerRoute(), guide = guideRoute();
    if (!route.isClear(design_) || !guide.isClear(design_)) return;
    route.fix();
    guide.fix();
  }

  router_t& router_;
  const beside_t how_;
  int effortMode_;
  design_t& design_;
  pad_item_t &guideStart_, &guideEnd_;
  net_t &guide_, &partner_;
  pad_item_t *start_ = nullptr, *end_ = nullptr;  // the start lies nearer to that of the guide
};

}  // namespace

bool routePartnerBeside(router_t& router, const net_pair_t& pair, int effortMode, beside_t how) {
  return partner_routing_t(router, pair, effortMode, how).run();
}

namespace {

// A pair whose nets are routed one after the other.
class new_pair_t {
 public:
  new_pair_t(router_t& router, const net_pair_t& pair, int effortMode)
      : router_(router),
        design_(router.design),
        pair_(pair),
        effortMode_(effortMode),
        scoreBefore_(router.pass) {}

  bool isNew() const {
    const auto isLaid = [](const item_t* item) { return isRouting(item->kind); };
    return std::ranges::none_of(itemsOf(*pair_.first->net()), isLaid) &&
           std::ranges::none_of(itemsOf(*pair_.partner), isLaid);
  }

  // The partner's pin may stand between the first net and what was there before: then the first one can
  // follow the partner.
  void turnRoundIfBetter() {
    const double first = firstWay().length(), both = length();
    if (!firstWay().isComplete || both <= (1 + MOST_DETOUR) * first) return;
    turn_trial_t trial(router_, {pair_.first->net(), pair_.partner});
    takeOut();
    giveNetTurn(router_, *pair_.partner, effortMode_, {pair_.partnerFirst, pair_.partnerSecond});
    routePartnerBeside(router_, pair_.swapped(), effortMode_, beside_t::followed);
    if (length() >= both) trial.takeBack();
  }

  // Nets that lead to different parts go their own ways where one gets a long way round beside the other.
  void partIfMuchShorter() {
    const double first = firstWay().length(), partners = partnersWay().length(), both = length();
    const bool mayBeLong =
        first > MOST_FOR_BESIDE * pinDistance(*pair_.first, *pair_.second) ||
        partners > MOST_FOR_BESIDE * pinDistance(*pair_.partnerFirst, *pair_.partnerSecond);
    if (both == INFINITY || !mayBeLong || joinsSameParts()) return;
    turn_trial_t trial(router_, {pair_.first->net(), pair_.partner});
    takeOut();
    giveNetTurn(router_, *pair_.first->net(), effortMode_, {pair_.first, pair_.second});
    giveNetTurn(router_, *pair_.partner, effortMode_, {pair_.partnerFirst, pair_.partnerSecond});
    const bool isMuchShorter =
        first > MOST_FOR_BESIDE * firstWay().length() || partners > MOST_FOR_BESIDE * partnersWay().length();
    const bool isClear = firstWay().isClear(design_) && partnersWay().isClear(design_);
    if (!isClear || !isMuchShorter || length() >= both) trial.takeBack();
  }

 private:
  void takeOut() {
    for (const terminal_route_t& way : {firstWay(), partnersWay()}) {
      if (way.items.empty()) continue;
      net_t& net = *way.items.front()->net();
      ripUpItems(design_, net, way.items);
      refreshNetConnections(design_, net);
    }
    static_cast<route_pass_score_t&>(router_.pass) = scoreBefore_;
  }

  bool joinsSameParts() const {
    const auto parts = [](const pad_item_t& a, const pad_item_t& b) {
      return std::set{a.component, b.component};
    };
    return parts(*pair_.first, *pair_.second) == parts(*pair_.partnerFirst, *pair_.partnerSecond);
  }
  static double pinDistance(const pad_item_t& a, const pad_item_t& b) {
    return pointDistanceD(a.position, b.position);
  }

  terminal_route_t firstWay() const { return {design_, *pair_.first, *pair_.second}; }
  terminal_route_t partnersWay() const { return {design_, *pair_.partnerFirst, *pair_.partnerSecond}; }
  // Of both ways; infinite while one is open.
  double length() const {
    const terminal_route_t first = firstWay(), partners = partnersWay();
    return first.isComplete && partners.isComplete ? first.length() + partners.length() : INFINITY;
  }

  router_t& router_;
  design_t& design_;
  const net_pair_t pair_;
  const int effortMode_;
  const route_pass_score_t scoreBefore_;
};

}  // namespace

std::unordered_map<const net_t*, net_pair_t> pairsToRoute(const design_t& design) {
  const auto isMostlyFixed = [](const pad_item_t& from, const pad_item_t& to) {
    double length = 0;
    for (const item_t* item : itemsOf(*from.net()))
      if (isTrack(item->kind) && item->fixState == fix_state_t::fixed) length += itemLength(*item);
    return 2 * length > pointDistance(from.position, to.position);
  };
  std::unordered_map<const net_t*, net_pair_t> pairs = diffPairsByNet(design);
  std::erase_if(pairs, [&](const auto& each) {
    const net_pair_t& pair = each.second;
    return isMostlyFixed(*pair.first, *pair.second) && isMostlyFixed(*pair.partnerFirst, *pair.partnerSecond);
  });
  return pairs;
}

namespace {

bool isFixedWay(design_t& design, const net_pair_t& pair) {
  const terminal_route_t way(design, *pair.partnerFirst, *pair.partnerSecond);
  return way.isComplete && std::ranges::none_of(way.items, [](const item_t* item) {
           return isTrack(item->kind) && item->fixState != fix_state_t::fixed;
         });
}

}  // namespace

void routePairs(router_t& router, const std::vector<net_t*>& nets, int effortMode) {
  if (router.pass.pairs.empty()) return;
  for (net_t* net : nets) {
    if (checkInterrupt()) return;
    const auto found = router.pass.pairs.find(net);
    if (found == router.pass.pairs.end()) continue;
    const net_pair_t pair = found->second;
    // What hands have fixed is followed, too.
    if (pair.first->group != pair.second->group && !net->handled && isFixedWay(router.design, pair) &&
        routePartnerBeside(router, pair.swapped(), effortMode, beside_t::followed)) {
      net->handled = true;
      continue;
    }
    new_pair_t both(router, pair, effortMode);
    const bool isNew = both.isNew();
    const net_checkpoint_t before = makeCheckpoint(*net);
    if (!giveNetTurn(router, *net, effortMode, {pair.first, pair.second})) continue;
    const bool takesPart = std::ranges::find(nets, pair.partner) != nets.end();
    const bool isSettled =
        pair.partnerFirst->group == pair.partnerSecond->group && haveSameTracks(before, makeCheckpoint(*net));
    if (takesPart && !pair.partner->handled && !isSettled) {
      routePartnerBeside(router, pair, effortMode, beside_t::followed);
      if (isNew) both.turnRoundIfBetter();
      if (isNew) both.partIfMuchShorter();
    }
    net->handled = true;
  }
}

void cutPairRings(router_t& router, const std::vector<net_t*>& nets) {
  design_t& design = router.design;
  const deferred_delete_t deferred(design);
  for (net_t* net : nets) {
    const auto pair = router.pass.pairs.find(net);
    if (pair == router.pass.pairs.end()) continue;
    const terminal_route_t way(design, *pair->second.first, *pair->second.second);
    if (!way.isComplete) continue;
    for (item_t* end : itemsOf(*net)) {
      if (isDeleted(*end) || end->kind != item_kind_t::junction || !singleTrackEnd(*end)) continue;
      const auto met = std::ranges::find_if(
          way.items, [&](item_t* item) { return !isDeleted(*item) && itemsConnected(design, *end, *item); });
      if (met == way.items.end()) continue;
      tellNetChanging(design, *net);
      const point_t at = referencePoint(*end);
      std::vector<item_t*> noPath;
      insertPathItems(design, *end, **met, at, at, noPath);
    }
  }
}

}  // namespace kavit
