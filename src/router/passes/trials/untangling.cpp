#include "router/passes/trials/untangling.h"

#include <algorithm>
#include <deque>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/design_events.h"
#include "design/items/item_geometry.h"
#include "design/records/statistics.h"
#include "router/passes/net_errors.h"
#include "router/passes/net_routing.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/net_trial.h"
#include "router/router.h"
#include "router/search/move_costs.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

constexpr int MOST_UNTANGLING_TURNS = 80;  // of all nets in one trial
constexpr size_t MOST_NETS = 48;           // that one trial may change
constexpr int MOST_AT_ONCE = 500;  // connections: a net of thousands of pins takes minutes to lay anew
// Of a via's price: what a trial must promise to save, and what a way may cost beyond what was saved so far.
constexpr double LEAST_SAVED = 0.15, CREDIT = 0.3;

// Nodes that trials may expand: to begin with, for each connection whose net has its turn, and for each via's
// price that they save. On a crowded board most trials are long and come to nothing.
constexpr int64_t FIRST_WORK = 300000, WORK_FOR_CONNECTION = 300, WORK_FOR_VIA = 20000;
// That taking a net apart and putting it together again is worth, for each of its items.
constexpr int64_t WORK_OF_ITEM = 4;

// Of a via's price. The lower it is the more nets move, and the longer it takes.
double crossingShare(int time) {
  return time % 3 == 0 ? 0.3 : 0.5;
}

// While it lasts a way across other nets costs less than a via, and trials leave no trace in the
// score of the pass.
class open_ways_t {
 public:
  open_ways_t(router_t& router, int time)
      : router_(router),
        errors_(router.design.options.errors, true),
        pushing_(router.design.options.pushing, true),
        contour_(router.design.options.contour, true),
        smoothing_(router.design.options.smoothing, false),  // only what is in conflict is ripped up
        silent_(router.followers.muted, true),
        costs_(router.costs),
        pass_(router.pass) {
    setNegotiationCosts(router.costs, router.settings, router.design, router.pass.passNumber,
                        router.settings.viaSmoothing, crossingShare(time));
    router.pass.round = 2;
  }
  open_ways_t(const open_ways_t&) = delete;
  open_ways_t& operator=(const open_ways_t&) = delete;
  ~open_ways_t() {
    router_.costs = costs_;
    router_.pass = std::move(pass_);
  }

 private:
  router_t& router_;
  scoped_value_t<bool> errors_, pushing_, contour_, smoothing_, silent_;
  pass_costs_t costs_;
  route_pass_state_t pass_;
};

class untangling_t {
 public:
  untangling_t(router_t& router, const std::vector<net_t*>& nets, int time)
      : router_(router),
        design_(router.design),
        openWays_(router, time),
        wholeNets_(time % 2 == 0),
        workLimit_(router.search.work + FIRST_WORK) {
    for (const net_t* net : nets)
      if (net->fixState == net_fix_t::free && !net->ordered && !router.pass.pairs.contains(net))
        movable_.insert(net);
  }

  void run(net_t& net) {
    workLimit_ += WORK_FOR_CONNECTION * netConnectionCount(net);
    if (!movable_.contains(&net) || !net.connections.empty() || !mayGoOn()) return;
    const std::vector<place_t> places = placesToTry(net);
    if (places.empty()) return;
    if (wholeNets_ && netConnectionCount(net) <= MOST_AT_ONCE) return tryWithout(net, itemsOf(net));
    for (const place_t& place : places) {
      if (!mayGoOn()) return;
      item_t* item = itemAt(net, place);
      if (item && ripUpCandidate(design_, *item)) tryWithout(net, collectTrackRun(design_, *item));
    }
  }

 private:
  // The items themselves change with every trial.
  struct place_t {
    item_kind_t kind;
    layer_span_t layers;
    box_t box;
  };
  item_t* itemAt(const net_t& net, const place_t& place) const {
    item_t* item = nullptr;
    design_.tree.visit(place.box, place.layers, [&](item_part_t& part) {
      if (part.master && part.item->net() == &net && part.kind == place.kind && part.layers == place.layers &&
          part.box == place.box)
        item = part.item;
      return item != nullptr;
    });
    return item;
  }

  bool mayGoOn() const { return router_.search.work < workLimit_ && !checkInterrupt(); }
  bool isWorthATrial(double saved) const { return saved > LEAST_SAVED * router_.costs.viaCost; }

  // One for each way that another one could save something worth a trial.
  std::vector<place_t> placesToTry(const net_t& net) {
    std::vector<place_t> places;
    std::unordered_set<const item_t*> seen;
    const auto addWays = [&](bool fromVias) {
      for (item_t* item : itemsOf(net)) {
        if ((fromVias ? item->kind != item_kind_t::via : !isTrack(item->kind)) || seen.contains(item))
          continue;
        const std::vector<item_t*> way = wayThrough(*item);
        seen.insert(way.begin(), way.end());
        if (isWorthATrial(mostSaved(net, way))) places.push_back({item->kind, item->layers, item->box});
      }
    };
    addWays(true);
    addWays(false);
    return places;
  }
  // A run of tracks with the vias on it.
  std::vector<item_t*> wayThrough(item_t& item) {
    std::vector<item_t*> way = collectTrackRun(design_, item);
    for (size_t i = 0, tracks = way.size(); i < tracks; ++i) {
      for (item_t* end : {way[i]->start.first(), way[i]->end.first()})
        if (end && end->kind == item_kind_t::via && end->start.size() == 1 && end->end.size() == 1 &&
            std::ranges::find(way, end) == way.end())
          way.push_back(end);
    }
    return way;
  }
  // Other copper of the net may be as near as can be.
  double mostSaved(const net_t& net, const std::vector<item_t*>& way) const {
    double cost = 0;
    for (const item_t* item : way)
      if (item->kind == item_kind_t::via)
        cost += scaledViaCost(router_.search, net, spanFraction(router_.search, item->layers));
      else if (isTrack(item->kind))
        cost += itemLength(*item);
    return cost;
  }

  void tryWithout(net_t& net, const std::vector<item_t*>& routing) {
    workLimit_ -= WORK_OF_ITEM * static_cast<int64_t>(itemsOf(net).size());
    net_trial_t trial(router_);
    router_.pass.conflicts = {};
    takeOut(net, routing);
    if (settle(trial, net) && trial.saved() > 0 && trial.isSound()) {
      workLimit_ += WORK_FOR_VIA * trial.saved() / std::max(router_.costs.viaCost, 1);
      return;
    }
    trial.takeBack();
    trial.holdOpenConnections();
  }

  void takeOut(net_t& net, const std::vector<item_t*>& routing) {
    const deferred_delete_t deferred(design_);
    tellNetChanging(design_, net);
    ripUpItems(design_, net, routing);
  }

  // Gives a turn to the net, to those that it crosses, and so on. Returns whether all found a way.
  bool settle(const net_trial_t& trial, net_t& first) {
    std::deque<net_t*> waiting{&first};
    for (int turns = 0; !waiting.empty(); ++turns) {
      if (turns >= MOST_UNTANGLING_TURNS || trial.count() > MOST_NETS) return false;
      net_t& net = *waiting.front();
      waiting.pop_front();
      takeOutConflicts(trial, net);
      if (!routeWithin(trial.saved(), net) || !trial.changedOnly(movable_)) return false;
      if (!addCrossedNets(trial, net, waiting)) return false;
      if (!waiting.empty() && !isWorthATrial(static_cast<double>(trial.saved()))) return false;
    }
    return true;
  }

  // Looks only at what the trial has changed: nets may join the whole board.
  void takeOutConflicts(const net_trial_t& trial, net_t& net) {
    const deferred_delete_t deferred(design_);
    router_.pass.conflicts.startNet(net);
    for (item_t* item : itemsInQuestion(trial, net)) checkItemClearance(router_, *item);
    tellNetChanging(design_, net);
    ripUpForReroute(design_, net);
  }

  // Those of a net that may have come into conflict: what is new itself or lies beside something new, and
  // pads with copper on the inner layers where a new track ends.
  std::vector<item_t*> itemsInQuestion(const net_trial_t& trial, const net_t& net) {
    std::vector<item_t*> items;
    std::unordered_set<const item_t*> known;
    const auto add = [&](item_t& item) {
      if (item.net() == &net && known.insert(&item).second) items.push_back(&item);
      return false;
    };
    for (item_t* item : trial.added()) {
      if (item->net() != &net) {
        forEachConflict(design_, *item, add);
        continue;
      }
      add(*item);
      forEachContact(*item, [&](item_t& end, contact_side_t) { return end.perLayerParts && add(end); });
    }
    return items;
  }

  // What was saved so far limits what each new way may cost.
  bool routeWithin(int64_t saved, net_t& net) {
    const int64_t most = saved + static_cast<int64_t>(CREDIT * router_.costs.viaCost);
    if (most <= 0) return false;
    const scoped_value_t limit(router_.costs.mostForWay,
                               static_cast<int32_t>(std::min<int64_t>(most, pass_costs_t::NEVER - 1)));
    const scoped_value_t openList(router_.costs.openListLimits, router_.settings.openListExtraA);
    const bool isOpen = net.connectionsStale || std::ranges::any_of(net.connections, [](const item_t* open) {
                          return !isFixedOrHeld(*open);
                        });
    router_.pass.conflicts.startNet(net);
    if (isOpen) {
      const deferred_delete_t deferred(design_);
      routeNet(router_, net, HIGHEST_EFFORT_MODE);
    }
    return net.connections.empty();
  }

  // False when something is in the way that has to stay.
  bool addCrossedNets(const net_trial_t& trial, const net_t& net, std::deque<net_t*>& crossed) {
    const auto hasToStay = [&](const item_t& other) {
      if (!movable_.contains(other.net())) return true;
      if (std::ranges::find(crossed, other.net()) == crossed.end()) crossed.push_back(other.net());
      return false;
    };
    return std::ranges::none_of(trial.added(), [&](item_t* item) {
      return item->net() == &net && forEachConflict(design_, *item, hasToStay);
    });
  }

  router_t& router_;
  design_t& design_;
  open_ways_t openWays_;
  const bool wholeNets_;  // are taken out at once, every other time: their branches may then join elsewhere
  int64_t workLimit_;
  std::unordered_set<const net_t*> movable_;
};

}  // namespace

void untangleNets(router_t& router, const std::vector<net_t*>& nets, int time) {
  untangling_t untangling(router, nets, time);
  // Trials keep to these marks.
  for (net_t* net : nets) checkNetClearance(router, *net);
  for (net_t* net : nets) {
    untangling.run(*net);
    router.followers.tellAlways(&route_progress_t::workGoesOn, router);
  }
}

}  // namespace kavit
