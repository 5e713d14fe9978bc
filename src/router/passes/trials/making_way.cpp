#include "router/passes/trials/making_way.h"

#include <algorithm>
#include <deque>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/items/board.h"
#include "geometry/nearest_point.h"
#include "router/passes/connection_counts.h"
#include "router/passes/net_routing.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/changed_nets.h"
#include "router/passes/trials/closed_places.h"
#include "router/passes/trials/net_checkpoint.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int MOST_TURNS = 30;      // of all nets in one trial
constexpr size_t MOST_PLACES = 12;  // that are remembered as bad ones
constexpr int CROSSING_VIAS = 100;  // percent of the price of crossing, for what a via takes away

bool isPartOf(const net_checkpoint_t& routing, const item_t& item) {
  if (item.kind == item_kind_t::via)
    return std::ranges::any_of(routing.vias, [&](const net_checkpoint_t::via_t& via) {
      return via.position == asPad(item).position && via.layers == item.layers;
    });
  const edge_t& edge = asTrack(item).edge;
  return std::ranges::any_of(routing.tracks, [&](const net_checkpoint_t::track_t& track) {
    return track.layer == item.layers.low && track.edge.start == edge.start && track.edge.end == edge.end;
  });
}

// Whether the item lies on the routing, or some of that on the item: tracks are cut and joined.
bool liesOn(const net_checkpoint_t& routing, const item_t& item) {
  if (!isTrack(item.kind)) return isPartOf(routing, item);
  const auto covers = [](const edge_t& edge, const edge_t& piece) {
    return pointOnEdge(piece.start, edge) && pointOnEdge(piece.end, edge);
  };
  return std::ranges::any_of(routing.tracks, [&](const net_checkpoint_t::track_t& track) {
    return track.layer == item.layers.low &&
           (covers(track.edge, asTrack(item).edge) || covers(asTrack(item).edge, track.edge));
  });
}

// What the run keeps in place, such as wire bonds and what is not selected.
net_checkpoint_t heldPartOf(net_checkpoint_t routing) {
  const auto isLoose = [](const auto& item) { return item.fixState != fix_state_t::held; };
  std::erase_if(routing.tracks, isLoose);
  std::erase_if(routing.vias, isLoose);
  return routing;
}

class way_maker_t {
 public:
  way_maker_t(router_t& router, const std::vector<net_t*>& nets, int effortMode)
      : router_(router),
        design_(router.design),
        nets_(nets),
        effortMode_(effortMode),
        passCosts_(router.costs) {
    for (const net_t* net : nets)
      if (net->fixState == net_fix_t::free && !net->ordered && !router.pass.pairs.contains(net))
        movable_.insert(net);
  }

  void run(int patience) {
    for (const net_t* net : nets_)
      if (movable_.contains(net)) reopenConnections(design_, *net);
    int fewest = countOpenConnections(nets_);
    for (int trial = 0, inVain = 0; inVain < patience && !checkInterrupt(); ++trial) {
      const std::vector<net_t*> open = openNets();
      if (open.empty()) return;
      net_t& first = *open[static_cast<size_t>(trial) % open.size()];
      router_.costs = passCosts_;
      if (cutShort_.contains(&first)) setPassCosts(router_.costs, router_.settings, router_.design, 0, 1);
      // Vias may take the place of other routing, too, but such places take long to find.
      router_.costs.viaErrorPercent = trial % 2 == 0 ? CROSSING_VIAS : 0;
      tryFor(first);
      router_.followers.tellAlways(&route_progress_t::workGoesOn, router_);
      const int left = countOpenConnections(nets_);
      inVain = left < fewest ? 0 : inVain + 1;
      fewest = std::min(fewest, left);
    }
  }

  left_open_t leftOpen() const { return {countOpenConnections(nets_), countOpenConnections(openNets())}; }

 private:
  std::vector<net_t*> openNets() const {
    std::vector<net_t*> open;
    std::ranges::copy_if(nets_, std::back_inserter(open), [&](const net_t* net) {
      return !net->connections.empty() && movable_.contains(net) && !hopeless_.contains(net);
    });
    return open;
  }

  // Where another net stays open in the end, the board is none the worse for it, and the next trial starts
  // from somewhere else.
  void tryFor(net_t& first) {
    changed_nets_t changed(design_);
    crossedBy_.clear();
    std::deque<net_t*> waiting{&first};
    bool works = giveTurn(first, changed);
    if (!works) {
      if (!router_.pass.exhaustedNets.contains(&first))
        cutShort_.insert(&first);
      else if (badPlaces_.empty() && router_.costs.viaErrorPercent > 0)
        hopeless_.insert(&first);
      badPlaces_.clear();
    }
    for (int turns = 1; works; ++turns) {
      net_t& net = *waiting.front();
      waiting.pop_front();
      works = changed.changedOnly(movable_) && addCrossed(net, waiting) && changed.opensNoMore();
      if (waiting.empty() || !works) break;
      works = turns < MOST_TURNS;
      if (works && !giveTurn(*waiting.front(), changed)) remember();
    }
    release();
    if (!works) changed.takeBack();
  }

  // What the net takes now it keeps. Returns whether it has as few open connections as before; the first net
  // must have fewer.
  bool giveTurn(net_t& net, const changed_nets_t& changed) {
    const bool isFirst = crossedBy_.empty();
    const net_checkpoint_t before = makeCheckpoint(net);
    router_.pass.exhaustedNets.clear();
    findBlame(net);
    {
      const closed_places_t closed(design_, net, badPlaces_);
      giveNetTurn(router_, net, effortMode_);
    }
    for (item_t* item : itemsOf(net)) {
      if (!ripUpCandidate(design_, *item) || isPartOf(before, *item)) continue;
      held_.try_emplace(&net, heldPartOf(before));
      setObjectFixState(design_, *item, fix_state_t::held);
    }
    return net.connections.size() + isFirst <= changed.openBefore(net);
  }

  void release() {
    for (const net_t* net : nets_) {
      const auto heldBefore = held_.find(net);
      if (heldBefore == held_.end()) continue;
      for (item_t* item : itemsOf(*net))
        if (item->fixState == fix_state_t::held && (isTrack(item->kind) || item->kind == item_kind_t::via) &&
            !liesOn(heldBefore->second, *item))
          setObjectFixState(design_, *item, fix_state_t::unfixed);
    }
    held_.clear();
  }

  // False when something is in the way that has to stay.
  bool addCrossed(const net_t& net, std::deque<net_t*>& waiting) {
    const auto hasToStay = [&](const item_t& other) {
      net_t* crossed = other.net();
      if (!movable_.contains(crossed) || isFixedOrHeld(other)) return true;
      if (std::ranges::find(waiting, crossed) == waiting.end()) waiting.push_back(crossed);
      crossedBy_[crossed].insert(&net);
      return false;
    };
    return std::ranges::none_of(itemsOf(net), [&](item_t* item) {
      return (isTrack(item->kind) || item->kind == item_kind_t::via) &&
             forEachConflict(design_, *item, hasToStay);
    });
  }

  // --- What did not work before ---

  // Where others took the way of the net.
  void findBlame(const net_t& net) {
    blamed_.clear();
    for (item_t* item : itemsOf(net)) {
      if (!isTrack(item->kind) && item->kind != item_kind_t::via) continue;
      forEachConflict(design_, *item, [&](const item_t& other) {
        if (const auto place = placeTaken(other, *item)) blamed_.push_back(*place);
        return false;
      });
    }
  }

  // Whoever crossed others thinks twice next time, and goes elsewhere where one of them found no way.
  void remember() {
    for (const auto& [crossed, crossers] : crossedBy_)
      for (const net_t* crosser : crossers) router_.pass.conflicts.addTimes(*crosser, *crossed);
    badPlaces_.insert(badPlaces_.end(), blamed_.begin(), blamed_.end());
    if (badPlaces_.size() > MOST_PLACES)
      badPlaces_.erase(badPlaces_.begin(), badPlaces_.end() - static_cast<std::ptrdiff_t>(MOST_PLACES));
  }

  using net_set_t = std::unordered_set<const net_t*>;

  router_t& router_;
  design_t& design_;
  const std::vector<net_t*>& nets_;
  int effortMode_;
  pass_costs_t passCosts_;
  net_set_t movable_;
  // Whose search looked everywhere else, until it had to end, before it crossed anything: crossing has to be
  // as cheap as in the first pass for them.
  net_set_t cutShort_;
  net_set_t hopeless_;  // no way although all others would give way
  // Nets with copper that stays for the time of a trial, and what of them was held before.
  std::unordered_map<const net_t*, net_checkpoint_t> held_;
  std::unordered_map<const net_t*, net_set_t> crossedBy_;  // in this trial
  std::vector<taken_place_t> badPlaces_, blamed_;
};

}  // namespace

left_open_t makeWay(router_t& router, const std::vector<net_t*>& nets, int effortMode, int patience) {
  const route_pass_state_t pass = router.pass;
  const pass_costs_t costs = router.costs;
  const scoped_value_t silent(router.followers.muted, true);
  router.pass.conflicts = {};
  router.pass.deadEnds.reset();
  ++router.pass.round;
  way_maker_t maker(router, nets, effortMode);
  maker.run(patience);
  router.costs = costs;
  router.pass = pass;
  return maker.leftOpen();
}

}  // namespace kavit
