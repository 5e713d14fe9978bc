/*
 * Routes one connection and, in a net with a pin order, keeps a way only when that order is no
 * worse than before. The constructor counts the net's faults first. Each try marks the stubs for
 * one limit, searches, counts again, and takes the board back when the way is refused; the source
 * group is then picked anew before the next search. If no limit gives a way, the connection is led
 * to other pairs of pins, except while rerouting.
 */
#include "router/passes/route_in_order.h"

#include <algorithm>
#include <optional>

#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/reroot.h"
#include "design/editing/way_back.h"
#include "router/passes/stub_marking.h"
#include "router/path/route_connection.h"
#include "router/router.h"

namespace kavit {

namespace {

// Each pair may cost four searches, one for each limit, so that 8 pairs make at most 32.
constexpr size_t MOST_PINS_TRIED = 8;

class ordered_connection_t {
 public:
  ordered_connection_t(router_t& router, net_t& net, int effortMode, const terminal_pair_t& terminals,
                       std::vector<item_t*>& newItems)
      : router_(router),
        design_(router.design),
        net_(net),
        effortMode_(effortMode),
        terminals_(terminals),
        items_(newItems),
        before_(findFaultsWhenSettled(design_, net)),
        passed_(countPassed(before_.errors)) {}

  // A ring is better than an open connection, but another way is better than a ring.
  route_result_t route(group_t& source) {
    group_t* from = &source;
    // The first round refuses rings. A second follows only if a way was refused for its ring, and
    // there mayCloseRing_ is set, which also ends the loop.
    do {
      mayCloseRing_ = closesRing_;
      if (const std::optional<route_result_t> result = routeFrom(from)) return *result;
    } while (closesRing_ && !mayCloseRing_);
    mayCloseRing_ = true;
    return design_.options.reroute ? route_result_t::exhausted : joinPins();
  }

 private:
  // Nothing when other ways may do.
  std::optional<route_result_t> routeFrom(group_t*& from) {
    const bool mayHangBeside = !design_.options.reroute || joinsPastOpenPins(net_);
    bool findsWays = true;
    for (const stub_limit_t limit : {stub_limit_t::stretched, stub_limit_t::passable, stub_limit_t::exact,
                                     stub_limit_t::otherSides, stub_limit_t::nearest}) {
      // Once a limit finds no way, the ones after it are passed over up to nearest. If stretched
      // routes out of order and passable finds nothing, exact and otherSides are skipped, and
      // nearest is tried only where mayHangBeside allows it. A failure at exact does not rule out
      // otherSides.
      if (limit == stub_limit_t::nearest ? !mayHangBeside : !findsWays) continue;
      way_back_t wayBack(design_);
      wayBack.netChanging(net_);
      const route_result_t result = routeWithin(limit, *from);
      if (isRouted(result) && keepsOrder()) return result;
      findsWays = limit == stub_limit_t::exact || isRouted(result);
      // Comes true only while rerouting, as mayHangBeside holds otherwise. After a refused ring
      // the loop goes on, so that route() gets to its second round.
      if (!findsWays && !mayHangBeside && !closesRing_) return result;
      wayBack.take();
      from = pickSourceGroup(router_, net_, terminals_);
      if (!from) return route_result_t::retry;
    }
    return {};
  }

  route_result_t routeWithin(stub_limit_t limit, group_t& source) {
    const stub_marks_t marks(router_, limit);
    return routeConnection(router_.search, source, effortMode_, items_);
  }

  // An open pin may count as an error. Then its way must not make another in place of that. Where the net has
  // no class, being out of order is none.
  size_t countPassed(int errors) const {
    return errors > 0 || !net_.record->netClass.target ? countPassedPins(design_, net_) : 0;
  }
  bool keepsOrder() {
    const order_faults_t now = findFaultsWhenSettled(design_, net_);
    if (now.errors > before_.errors || countPassed(now.errors) > passed_) return false;
    // A new ring counts only while the errors stay equal: from 2 errors to 1 with one more ring is
    // accepted at once. closesRing_ stays set for route() to see.
    const bool closesRing = now.rings > before_.rings && now.errors == before_.errors;
    closesRing_ |= closesRing;
    return !closesRing || mayCloseRing_;
  }

  // The connection may end at older copper where nothing can join in order. The pins themselves may do.
  route_result_t joinPins() {
    const item_t& connection = *router_.pass.pinOrderMarker;
    const item_t &start = *connection.start.first(), &end = *connection.end.first();
    auto pairs = pinsToJoin(*start.group, *end.group);
    // The search has already tried this pair.
    std::erase_if(pairs, [&](const auto& pins) { return pins.first == &start && pins.second == &end; });
    pairs.resize(std::min(pairs.size(), MOST_PINS_TRIED));
    for (const auto& [from, to] : pairs)
      for (const stub_limit_t limit :
           {stub_limit_t::stretched, stub_limit_t::passable, stub_limit_t::exact, stub_limit_t::otherSides}) {
        way_back_t wayBack(design_);
        wayBack.netChanging(net_);
        // Both ends are moved before the source is picked, because the pick has to see the
        // connection as it now runs.
        leadConnectionTo(*from);
        leadConnectionTo(*to);
        group_t* source = pickSourceGroup(router_, net_, terminals_);
        const route_result_t result = source ? routeWithin(limit, *source) : route_result_t::exhausted;
        if (isRouted(result) && keepsOrder()) return result;
        wayBack.take();
      }
    // The last try was taken back, so the pick is made again for the connection as it was.
    pickSourceGroup(router_, net_, terminals_);
    return route_result_t::exhausted;
  }
  // Instead of wherever it ends in the pin's group.
  void leadConnectionTo(item_t& pin) {
    rerootAtItem(design_, pin);
    item_t& connection = *router_.pass.pinOrderMarker;
    replaceContactRedrawn(design_, connection, *connection.start.first(), pin);
  }

  router_t& router_;
  design_t& design_;
  net_t& net_;
  const int effortMode_;
  const terminal_pair_t& terminals_;
  std::vector<item_t*>& items_;
  const order_faults_t before_;
  // Computed from before_, design_ and net_, so it must stay declared after them.
  const size_t passed_;
  bool closesRing_ = false, mayCloseRing_ = false;
};

}  // namespace

route_result_t routeInOrder(router_t& router, group_t& source, int effortMode,
                            const terminal_pair_t& terminals, std::vector<item_t*>& newItems) {
  if (!source.net->ordered) return routeConnection(router.search, source, effortMode, newItems);
  // The constructor counts the faults of the settled net. The group is read from its root item
  // after that, and source is not used again.
  const item_t& root = *source.root;
  ordered_connection_t connection(router, *source.net, effortMode, terminals, newItems);
  return connection.route(*root.group);
}

}  // namespace kavit
