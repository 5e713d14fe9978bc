/*
 * Gives the nets that are free to move turns at being pulled tight, lets them exchange ways, then
 * pulls them tight again. A net whose turn has passed waits until tellFreed() finds that copper of
 * its own, or copper that stood in its way, has gone. So later rounds only touch nets that may
 * still gain. An interrupt ends the work between two nets.
 */
#include "router/shortening/shortening.h"

#include <algorithm>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "design/items/delete_item.h"
#include "geometry/coordinate.h"
#include "router/router.h"
#include "router/shortening/exchanged_ways.h"
#include "router/shortening/net_shortening.h"
#include "runtime/user_interface.h"

namespace kavit {

namespace {

constexpr int MOST_ROUNDS = 10;  // over all nets: each one that is tight leaves room for its neighbours

class shortening_t {
 public:
  shortening_t(router_t& router, const std::vector<net_t*>& nets) : router_(router) {
    for (net_t* net : nets) {
      // A net passed over here gets no turn and is not in movable_ either, so it is not among
      // those handed to exchangeWays().
      if (net->fixState != net_fix_t::free || net->ordered || router.pass.pairs.contains(net)) continue;
      turns_.push_back({net, {}});
      movable_.insert(net);
    }
  }

  void run() {
    tighten();
    for (const turn_t& turn : turns_) {
      if (checkInterrupt()) return;
      tellFreed(exchangeWays(router_, *turn.net, movable_));
    }
    tighten();
  }

 private:
  struct turn_t {
    net_t* net;
    std::vector<stuck_place_t> stuck;
    bool isDue = true;
  };

  void tighten() {
    for (int round = 0; round < MOST_ROUNDS; ++round) {
      for (turn_t& turn : turns_) {
        if (checkInterrupt()) return;
        if (!std::exchange(turn.isDue, false)) continue;
        const deferred_delete_t deferred(router_.design);
        tellFreed(net_shortening_t(router_, *turn.net).tighten(turn.stuck));
        // tellFreed() marks this net as well when its own copper was freed. Without this line it
        // would come up again in the next round for its own change alone.
        turn.isDue = false;
      }
    }
  }

  // Those whose copper it was may go on from there, and those that it stood in the way of.
  void tellFreed(std::vector<copper_place_t> freed) {
    if (freed.empty()) return;
    const auto order = [](const copper_place_t& place) {
      const auto& [start, end, bulge] = place.edge;
      return std::tuple(start.x, start.y, end.x, end.y);
    };
    std::ranges::sort(freed, {}, order);
    box_t around;
    for (const copper_place_t& place : freed) extendBoxByPoint(place.edge.start, around);
    const auto isFreed = [&](const copper_place_t& place) {
      // Equal places have equal starts, so the box rules out what lies elsewhere before the
      // search.
      return pointInBox(place.edge.start, around) &&
             std::ranges::binary_search(freed, order(place), {}, order);
    };
    for (turn_t& turn : turns_) {
      const auto isLoose = [&](const stuck_place_t& place) {
        return std::ranges::any_of(place.inTheWay, isFreed);
      };
      // The erasing stands first so that it is done for every turn, even one that is due for its
      // own copper.
      if (std::erase_if(turn.stuck, isLoose) > 0 ||
          std::ranges::find(freed, turn.net, &copper_place_t::net) != freed.end())
        turn.isDue = true;
    }
  }

  router_t& router_;
  std::vector<turn_t> turns_;
  std::unordered_set<const net_t*> movable_;
};

}  // namespace

void shortenRoutes(router_t& router, const std::vector<net_t*>& nets) {
  if (router.design.options.angle == 90 || router.costs.alongLayersOnly()) return;
  shortening_t(router, nets).run();
}

}  // namespace kavit
