#include "router/passes/parted_pairs.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/ratsnest/connections.h"
#include "router/pairs/terminal_route.h"
#include "router/passes/autoroute.h"
#include "router/passes/delay_tuning.h"
#include "router/passes/net_routing.h"
#include "router/passes/pair_routing.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/turn_trial.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

// Shares of both ways: what a new via has to gain, too, and ways of twice the length.
constexpr double ENOUGH_BESIDE = 0.8, LEAST_GAIN = 0.01, GAIN_FOR_VIA = 0.12, GAIN_FOR_LENGTH = 2;
constexpr double WORTH_A_SEARCH = 0.72;  // what is less: a search takes ten times as long
constexpr double MOST_LENGTH = 1.3;      // of what it was
constexpr double WORTH_SHORTENING = 1.1, LEAST_SHORTENING = 0.03;
constexpr double MOST_APART = 0.2;  // of what they lose: how much less of them may run beside each other

class parted_pair_t {
 public:
  parted_pair_t(router_t& router, const net_pair_t& pair, int effortMode)
      : router_(router), design_(router.design), pair_(pair), effortMode_(effortMode) {}

  // Either net may be the one that the other keeps to.
  void bringTogether(beside_t how) {
    look_ = look();
    if (!look_.mayChange) return;
    atStart_ = look_;
    const net_pair_t swapped = pair_.swapped();
    const double enough = how == beside_t::followed ? ENOUGH_BESIDE : WORTH_A_SEARCH;
    const auto tryBoth = [&](guide_t guide) {
      for (const net_pair_t* pair : {&std::as_const(pair_), &swapped})
        if (look_.beside < enough && !checkInterrupt()) tryBeside(*pair, how, guide);
    };
    tryBoth(guide_t::stays);
    if (how == beside_t::searched) return;
    tryBoth(guide_t::getsNewWay);
    for (const net_pair_t* pair : {&std::as_const(pair_), &swapped})
      if (isLong() && !checkInterrupt()) tryBeside(*pair, how, guide_t::getsNewWay);
  }

 private:
  struct look_t {
    bool mayChange = false;  // complete, and without conflict
    double beside = 0;       // which share of the ways
    double length = 0;
    double firstLength = 0, secondLength = 0;
    int vias = 0;
    size_t open = 0;  // connections of both nets
    double missedTime = 0;
  };

  look_t look() const {
    const terminal_route_t first(design_, *pair_.first, *pair_.second);
    const terminal_route_t second(design_, *pair_.partnerFirst, *pair_.partnerSecond);
    look_t seen;
    seen.mayChange =
        first.isClear(design_) && second.isClear(design_) && first.mayChange() && second.mayChange();
    seen.firstLength = first.length();
    seen.secondLength = second.length();
    seen.length = seen.firstLength + seen.secondLength;
    seen.beside = (first.lengthBeside(design_, second) + second.lengthBeside(design_, first)) /
                  std::max(seen.length, 1.0);
    seen.vias = first.vias() + second.vias();
    for (net_t* net : {pair_.first->net(), pair_.partner}) {
      seen.open += net->connections.size();
      if (net->ordered) seen.missedTime += missedTime(design_, *net);
    }
    return seen;
  }

  // What stood in the way of both may be gone.
  bool isLong() const {
    const auto between = [](const pad_item_t& a, const pad_item_t& b) {
      return std::abs(double{1} * a.position.x - b.position.x) +
             std::abs(double{1} * a.position.y - b.position.y);
    };
    return look_.length > WORTH_SHORTENING * (between(*pair_.first, *pair_.second) +
                                              between(*pair_.partnerFirst, *pair_.partnerSecond));
  }
  bool isShorter(const look_t& now) const {
    const auto apart = [](const look_t& look) { return (1 - look.beside) * look.length; };
    return now.length < (1 - LEAST_SHORTENING) * look_.length && now.vias <= look_.vias &&
           apart(now) - apart(look_) <= MOST_APART * (look_.length - now.length);
  }

  bool isBetter(const look_t& now) const {
    if (!now.mayChange || now.open > atStart_.open || now.missedTime > atStart_.missedTime) return false;
    if (now.firstLength > MOST_FOR_BESIDE * atStart_.firstLength ||
        now.secondLength > MOST_FOR_BESIDE * atStart_.secondLength)
      return false;
    if (isShorter(now)) return true;
    const double leastGain = LEAST_GAIN + GAIN_FOR_VIA * std::max(now.vias - look_.vias, 0) +
                             GAIN_FOR_LENGTH * std::max(now.length / look_.length - 1, 0.0);
    return now.beside > look_.beside + leastGain && now.length <= MOST_LENGTH * atStart_.length;
  }

  enum class guide_t { stays, getsNewWay };

  void tryBeside(const net_pair_t& pair, beside_t how, guide_t way) {
    net_t &guide = *pair.first->net(), &partner = *pair.partner;
    turn_trial_t trial(router_, {&guide, &partner});
    open(partner, *pair.partnerFirst, *pair.partnerSecond);
    if (way == guide_t::getsNewWay) {
      open(guide, *pair.first, *pair.second);
      giveNetTurn(router_, guide, effortMode_, {pair.first, pair.second});
    }
    if (routePartnerBeside(router_, pair, effortMode_, how)) {
      for (net_t* net : {&guide, &partner})  // other pins hung from the old ways
        if (!net->connections.empty()) giveNetTurn(router_, *net, effortMode_);
      for (net_t* net : {&guide, &partner}) tuneDelays(router_, *net);
      if (const look_t now = look(); isBetter(now)) {
        look_ = now;
        return;
      }
    }
    trial.takeBack();
  }

  void open(net_t& net, pad_item_t& from, pad_item_t& to) {
    ripUpItems(design_, net, terminal_route_t(design_, from, to).items);
    refreshNetConnections(design_, net);
  }

  router_t& router_;
  design_t& design_;
  const net_pair_t& pair_;
  int effortMode_;
  look_t atStart_, look_;
};

}  // namespace

void bringPairsTogether(router_t& router, const std::vector<net_t*>& nets, int effortMode) {
  const auto mayChange = [&](const net_t* net) {
    return net->fixState == net_fix_t::free && std::ranges::find(nets, net) != nets.end();
  };
  const scoped_value_t noConflicts(router.design.options.errors, false);
  const scoped_value_t silent(router.followers.muted, true);
  const route_pass_state_t pass = router.pass;
  for (const beside_t how : {beside_t::followed, beside_t::searched}) {
    for (const net_t* net : nets) {
      const auto found = pass.pairs.find(net);
      if (found == pass.pairs.end() || found->second.first != found->second.pair->pads.front()) continue;
      if (!mayChange(net) || !mayChange(found->second.partner)) continue;
      parted_pair_t(router, found->second, effortMode).bringTogether(how);
      router.followers.tellAlways(&route_progress_t::workGoesOn, router);
    }
  }
  router.pass = pass;
}

void bringSelectedPairsTogether(router_t& router) {
  router.pass.pairs = pairsToRoute(router.design);
  if (router.pass.pairs.empty()) return;
  std::vector<net_t*> nets = selectedNets(router.design);
  std::erase_if(nets, [](const net_t* net) { return net->isUnassigned(); });
  const prepared_nets_t prepared(router, nets);
  // What one pair needs may part another.
  for (int turn = 0; turn < 2; ++turn) bringPairsTogether(router, nets, HIGHEST_EFFORT_MODE);
}

}  // namespace kavit
