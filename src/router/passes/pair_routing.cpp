#include "router/passes/pair_routing.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/editing/way_back.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "geometry/nearest_point.h"
#include "push/narrow_ends.h"
#include "push/push_engine.h"
#include "router/pairs/route_following.h"
#include "router/pairs/via_separation.h"
#include "router/passes/autoroute.h"
#include "router/passes/net_routing.h"
#include "router/passes/watching/route_progress.h"
#include "router/router.h"
#include "router/search/closed_sides.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr double MOST_DETOUR = 1.2;  // of a partner that is pushed

bool isRouting(const item_t& item) {
  return isTrack(item.kind) || item.kind == item_kind_t::via;
}

// The way from one terminal of a net to the other, if there is one of nothing but routing.
struct terminal_route_t {
  std::vector<item_t*> items;  // tracks, vias and junctions from the first terminal on
  bool isComplete = false;

  terminal_route_t(design_t& design, item_t& first, item_t& second)
      : items(routeBetween(design, first, second)) {
    isComplete = !items.empty() && std::ranges::all_of(items, [](const item_t* item) {
      return isRouting(*item) || item->kind == item_kind_t::junction;
    });
  }
  double length() const {
    double sum = 0;
    for (const item_t* item : items)
      if (isTrack(item->kind)) sum += itemLength(*item);
    return sum;
  }
  bool isClear(design_t& design) const { return isComplete && itemsAreClear(design, items); }
  item_t* firstTrack() const {
    const auto found = std::ranges::find_if(items, [](const item_t* item) { return isTrack(item->kind); });
    return isComplete && found != items.end() ? *found : nullptr;
  }
  void fix() const {
    for (item_t* item : items)
      if (isRouting(*item) && !isFixedOrHeld(*item)) setObjectFixState(*item, fix_state_t::preroute);
  }
};

// The second net of a pair beside the first one, which is routed already. Where it cannot follow, it is left
// to be routed alone.
class partner_routing_t {
 public:
  partner_routing_t(router_t& router, const net_pair_t& pair, int effortMode)
      : router_(router),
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

  void run() {
    if (!isOpen() || !guideRoute().isComplete) return;
    const deferred_delete_t deferred(design_);
    tellNetChanging(design_, partner_);
    narrow_ends_t wideEnds(design_);
    if (!design_.options.errors) wideEnds.watchAll(partner_);
    routeBeside();
    wideEnds.keepClear();
  }

 private:
  void routeBeside() {
    const size_t open = partner_.connections.size();
    // Pins behind the guide's ends can be reached on either side of it.
    for (const std::optional<route_side_t> side :
         {std::optional<route_side_t>{}, {route_side_t::left}, {route_side_t::right}})
      for (const via_room_t viaRoom : {via_room_t::none, via_room_t::both})
        if (follow(viaRoom, side)) {
          report(static_cast<int>(open - partner_.connections.size()));
          return;
        }
    followInPieces();
  }

  terminal_route_t guideRoute() const { return {design_, guideStart_, guideEnd_}; }
  terminal_route_t partnerRoute() const { return {design_, *start_, *end_}; }

  bool isOpen() const {
    return partner_.fixState != net_fix_t::fixed && start_->group != end_->group &&
           std::ranges::all_of(partner_.connections, [](const item_t* connection) {
             return connection->fixState == fix_state_t::unfixed;
           });
  }

  // What does not work out leaves the board as it was: neighbours may have moved to where the guide stood.
  bool follow(via_room_t viaRoom, std::optional<route_side_t> side) {
    const terminal_route_t guide = guideRoute();
    item_t* track = guide.firstTrack();
    if (!track) return false;
    const bool guideWasClear = guide.isClear(design_);
    const closed_sides_t closed(design_, partner_);
    way_back_t wayBack(design_);
    for (net_t* net : {&guide_, &partner_}) wayBack.netChanging(*net);
    const followed_route_t found =
        followGuideRoute(router_.search, *track, guideStart_, *start_, make_room_t::no, viaRoom, side);
    if (found.items.empty()) return false;

    separateFollowedVias(design_, guideStart_, guideEnd_, *start_, *end_);
    const double length = partnerRoute().length();
    makeRoom();
    // What cannot move may have pushed the new route off its guide.
    if (!isRefused(guideWasClear) && partnerRoute().length() <= length * MOST_DETOUR) {
      tidyNetJunctions(design_, *start_->group);
      return true;
    }
    wayBack.take();
    return false;
  }

  // Where something stands beside the guide, the partner leaves it: what is clear stays when a search closes
  // the gaps.
  void followInPieces() {
    const terminal_route_t guide = guideRoute();
    item_t* track = guide.firstTrack();
    if (!track) return;
    const size_t open = partner_.connections.size();
    way_back_t wayBack(design_);
    wayBack.netChanging(partner_);
    const followed_route_t found =
        followGuideRoute(router_.search, *track, guideStart_, *start_, make_room_t::no, via_room_t::none);
    double kept = 0, all = 0;
    std::vector<item_t*> blocked;
    {
      const closed_sides_t closed(design_, partner_);
      for (item_t* item : found.items) {
        const double length = isTrack(item->kind) ? itemLength(*item) : 0;
        all += length;
        if (isFixedOrHeld(*item) || itemIsClear(design_, *item))  // old tracks below it stay
          kept += length;
        else
          blocked.push_back(item);
      }
    }
    unrouteItems(design_, blocked);
    if (kept < all / 2 || !joinPieces(open)) wayBack.take();
  }

  bool joinPieces(size_t open) {
    const route_pass_state_t pass = router_.pass;
    const int32_t priority = partner_.priority;
    const bool failed = partner_.failed;
    giveNetTurn(router_, partner_, effortMode_);
    if (start_->group == end_->group && partner_.connections.size() < open) return true;
    router_.pass = pass;
    partner_.priority = priority;
    partner_.failed = failed;
    return false;
  }

  void makeRoom() {
    const terminal_route_t route = partnerRoute();
    if (!design_.options.pushing || !route.isComplete || route.isClear(design_)) return;
    std::vector<item_t*> items = route.items;
    const scoped_value_t held(guide_.fixState, net_fix_t::shielded);
    pushAroundRoute(router_.push, items, start_, end_, items.front(), items.back());
  }

  // No conflict may be added, even where errors are allowed: alone the partner finds a way round what stands
  // beside the guide.
  bool isRefused(bool guideWasClear) const {
    return !partnerRoute().isClear(design_) || (guideWasClear && !guideRoute().isClear(design_));
  }

  void report(int connections) {
    const terminal_route_t route = partnerRoute(), guide = guideRoute();
    if (router_.pass.round == 1) router_.pass.routed += connections;
    reportConnection(router_, route.items, route_result_t::routed);
    if (!guide.isClear(design_)) return;
    route.fix();
    guide.fix();
  }

  router_t& router_;
  int effortMode_;
  design_t& design_;
  pad_item_t &guideStart_, &guideEnd_;
  net_t &guide_, &partner_;
  pad_item_t *start_ = nullptr, *end_ = nullptr;  // the start lies nearer to that of the guide
};

}  // namespace

void routePairs(router_t& router, const std::vector<net_t*>& nets, int effortMode) {
  if (router.pass.pairs.empty()) return;
  for (net_t* net : nets) {
    if (checkInterrupt()) return;
    const auto found = router.pass.pairs.find(net);
    if (found == router.pass.pairs.end()) continue;
    const net_pair_t& pair = found->second;
    if (!giveNetTurn(router, *net, effortMode, {pair.first, pair.second})) continue;
    const bool takesPart = std::ranges::find(nets, pair.partner) != nets.end();
    if (takesPart && !pair.partner->handled) partner_routing_t(router, pair, effortMode).run();
    net->handled = true;
  }
}

}  // namespace kavit
