/*
 * Gives balls that still wait for their net a via in a gap between them and their neighbours,
 * before the net is routed, and later takes out those that serve nothing. Placing gathers balls
 * that are joined to their neighbours into rows and tries the gaps around one ball after another
 * until one via fits. New tracks and vias are collected first and laid on the board together
 * through a checkpoint; after that, movable copper of other nets that conflicts is ripped up. The
 * positions are kept in the pass state, which is how the removal recognises these vias.
 */
#include "router/passes/ball_vias.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/dangling_routing.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/measuring/separation.h"
#include "geometry/grid.h"
#include "router/passes/connection_counts.h"
#include "router/passes/rip_up.h"
#include "router/passes/trials/net_checkpoint.h"
#include "router/path/via_placement.h"
#include "router/router.h"
#include "router/search/crossing_prices.h"

namespace kavit {

namespace {

// A quarter turn: (800, 0) becomes (0, 800), then (-800, 0), and four of them lead back to the
// first step.
point_t turned(point_t step) {
  return {-step.y, step.x};
}

// From a pad to the nearest other one of its component.
point_t stepToNeighbour(const pad_item_t& pad) {
  point_t step;
  coord_t least = NO_DISTANCE;
  for (const component_pin_t& pin : pad.component->pins) {
    // Pads at the same position are skipped, since they would give a step without direction.
    if (!pin.pad || pin.pad->position == pad.position) continue;
    if (const coord_t distance = pointDistance(pin.pad->position, pad.position); distance < least) {
      least = distance;
      step = {pin.pad->position.x - pad.position.x, pin.pad->position.y - pad.position.y};
    }
  }
  return step;
}

// Compares projections on the step, scaled by its length: a ball counts if it lies more than half
// a pitch ahead and less than a quarter pitch aside. With step (800, 0), one at (1600, 100) gives
// ahead 1280000 and aside 80000 against 640000, so it counts although it is two pitches away; 200
// aside would not. The pad itself has 0 ahead and drops out.
bool hasBallTowards(const pad_item_t& pad, point_t step) {
  const int64_t pitchSquared = int64_t{step.x} * step.x + int64_t{step.y} * step.y;
  return std::ranges::any_of(pad.component->pins, [&](const component_pin_t& pin) {
    if (!pin.pad || pin.pad->definition != pad.definition) return false;
    const int64_t dx = pin.pad->position.x - pad.position.x, dy = pin.pad->position.y - pad.position.y;
    const int64_t ahead = dx * step.x + dy * step.y, aside = std::abs(dx * step.y - dy * step.x);
    return 2 * ahead > pitchSquared && 4 * aside < pitchSquared;
  });
}

// The middles of the four gaps around a ball that has others on all sides, first the one towards the outside
// of the grid. None for other pads.
std::vector<point_t> sitesAround(const pad_item_t& pad) {
  std::vector<point_t> sites;
  point_t step = stepToNeighbour(pad);
  for (int side = 0; side < 4; ++side, step = turned(step)) {
    if (!hasBallTowards(pad, step)) return {};
    const point_t across = turned(step);
    // Half of the step plus half of its quarter turn is the middle of the square between four
    // balls: (800, 0) and (0, 800) give (400, 400).
    sites.push_back({pad.position.x + (step.x + across.x) / 2, pad.position.y + (step.y + across.y) / 2});
  }
  box_t grid;
  for (const component_pin_t& pin : pad.component->pins)
    if (pin.pad) extendBoxByPoint(pin.pad->position, grid);
  // Greatest distance from the middle of the component's pads comes first; sites equally far keep
  // their order of turning.
  std::ranges::stable_sort(sites, std::greater(),
                           [&](point_t site) { return pointDistance(site, boxCentre(grid)); });
  return sites;
}

// Works for one net and one call of place(). What it adds waits in added_ and is unknown to the
// board until then, so new vias have to be compared with each other separately.
class ball_vias_t {
 public:
  ball_vias_t(router_t& router, net_t& net) : router_(router), design_(router.design), net_(net) {}

  void place() {
    for (item_t* item : itemsOf(net_)) {
      if (!isWaitingBall(*item) || seen_.contains(item)) continue;
      const std::vector<item_t*> row = neighboursOf(*item);
      // Stops at the first ball that gets a via, so a row has one at most.
      if (leadsElsewhere(row)) std::ranges::any_of(row, [&](item_t* ball) { return addVia(asPad(*ball)); });
    }
    if (added_.vias.empty()) return;
    // By way of a checkpoint, which finds out what the vias touch: some end in a plane.
    net_checkpoint_t routing = makeCheckpoint(net_);
    routing.tracks.insert(routing.tracks.end(), added_.tracks.begin(), added_.tracks.end());
    routing.vias.insert(routing.vias.end(), added_.vias.begin(), added_.vias.end());
    tellNetChanging(design_, net_);
    restoreCheckpoint(design_, net_, routing);
    for (const net_checkpoint_t::via_t& via : added_.vias)
      router_.pass.ballVias[&net_].push_back(via.position);
    // Has to follow the restoring, because it looks for conflicts of items that are on the board.
    clearTheWay();
  }

 private:
  bool isWaitingBall(item_t& item) const {
    return item.kind == item_kind_t::pad && asPad(item).component && item.layers.low == item.layers.high &&
           entrySides(item) == ALL_SIDES && onlyConnectionsAttached(item) &&
           itemRoutableOnLayer(design_, item, item.layers.low) && itemInRoutingArea(design_, item);
  }

  // Balls next to each other are joined by straight tracks, so one via is enough for them.
  std::vector<item_t*> neighboursOf(item_t& ball) {
    const point_t step = stepToNeighbour(asPad(ball));
    const double nextTo = 1.1 * std::hypot(step.x, step.y);
    std::vector<item_t*> row{&ball};
    seen_.insert(&ball);
    // The row grows while it is walked, hence the index: balls reached through a neighbour are
    // followed in turn. A ball enters seen_ only after passing the other tests, and then starts no
    // row of its own. At 1.1 pitches, diagonal neighbours of a square grid, 1.41 apart, are left
    // out.
    for (size_t i = 0; i < row.size(); ++i)
      forEachContact(*row[i], [&](item_t& connection, contact_side_t) {
        for (item_t* end : {connection.start.first(), connection.end.first()})
          if (itemLength(connection) < nextTo && isWaitingBall(*end) && seen_.insert(end).second)
            row.push_back(end);
        return false;
      });
    return row;
  }
  // A row of n balls held together by n - 1 connections meets each of them from both ends. Three
  // balls thus count 4 contacts among themselves, and a fifth shows that something leads out of
  // the row.
  static bool leadsElsewhere(const std::vector<item_t*>& row) {
    size_t connections = 0;
    for (const item_t* ball : row) connections += listContacts(*ball).size();
    return connections > 2 * (row.size() - 1);
  }

  // Of those on which the net can go on.
  int farthestLayer(int from) const {
    // Stays at the ball's own layer if no other qualifies, which addVia() takes as a refusal. Of
    // two equally far, the lower number wins.
    int farthest = from;
    for (int layer = design_.layers.first; layer <= design_.layers.last; ++layer)
      if ((design_.layers[layer].isRouted() || hasPlaneOn(layer)) &&
          std::abs(layer - from) > std::abs(farthest - from))
        farthest = layer;
    return farthest;
  }
  bool hasPlaneOn(int layer) const {
    return net_.hasPlane && std::ranges::any_of(itemsOf(net_), [&](const item_t* item) {
             return item->kind == item_kind_t::power_plane && item->layers.contains(layer);
           });
  }

  // Where the track from a ball to its via turns, at the angles that are allowed.
  point_t turnBetween(point_t ball, point_t site) const {
    if (design_.options.angle == 0) return ball;
    if (design_.options.angle != 45) return {site.x, ball.y};
    // The straight part comes first and the diagonal ends at the site: from (0, 0) to (500, 300)
    // both is 300 and the turn is (200, 0).
    const coord_t dx = site.x - ball.x, dy = site.y - ball.y, both = std::min(std::abs(dx), std::abs(dy));
    return {site.x - (dx > 0 ? both : -both), site.y - (dy > 0 ? both : -both)};
  }

  // Of nets that take no part in the run nothing is held: all of it stays.
  bool mayGo(item_t& item) const {
    return ripUpCandidate(design_, item) && item.net()->selected && item.net()->fixState == net_fix_t::free;
  }

  // Others find a new way more easily than a ball finds another site.
  void clearTheWay() {
    const deferred_delete_t deferred(design_);
    // Conflicts are collected before anything is ripped up. One rip-up takes a whole run of
    // tracks, so later entries may be gone already; deletion is deferred so that they can still be
    // asked.
    std::vector<item_t*> others;
    for (item_t* item : itemsOf(net_))
      if (ripUpCandidate(design_, *item))
        forEachConflict(design_, *item, [&](item_t& other) {
          others.push_back(&other);
          return false;
        });
    for (item_t* other : others) {
      if (isDeleted(*other) || !mayGo(*other)) continue;
      tellNetChanging(design_, *other->net());
      ripUpItems(design_, *other->net(), collectTrackRun(design_, *other));
    }
  }

  // Without takesRoom any conflict refuses the item; with it, just those that may not be ripped
  // up.
  bool isClear(item_t& item, bool takesRoom) const {
    return !forEachConflict(design_, item, [&](item_t& other) { return !takesRoom || !mayGo(other); });
  }
  bool trackIsClear(const edge_t& edge, int layer, bool takesRoom) const {
    const coord_t width = netTrackWidth(design_, net_, layer, design_.options.widthType);
    track_item_t track = trialTrack(design_, net_, edge, width, layer);
    return itemWithinArea(design_, track) && isClear(track, takesRoom);
  }

  bool addVia(const pad_item_t& ball) {
    const std::vector<point_t> sites = sitesAround(ball);
    // All sites are tried without disturbing anyone before the first is tried at the cost of
    // others, so a free inner gap beats an occupied outer one.
    return std::ranges::any_of(std::array{false, true}, [&](bool takesRoom) {
      return std::ranges::any_of(sites, [&](point_t site) {
        return addVia(ball, nearGridPoint(site, design_.rules.viaGrid), takesRoom);
      });
    });
  }
  bool addVia(const pad_item_t& ball, point_t site, bool takesRoom) {
    // Comes first because the via set and the via itself are taken from the search's current net.
    makeCurrentRouteNet(router_.search, net_);
    const layer_t layer = ball.layers.low;
    const int farthest = farthestLayer(layer);
    if (!router_.search.current.ownViaSet || farthest == layer) return false;
    const placed_via_t via = viaBetween(router_.search, site, layer, farthest);
    const auto isTooClose = [&](const net_checkpoint_t::via_t& other) {
      return viasTooClose(router_.search, via, {other.position, other.layers, other.definition});
    };
    const point_t turn = turnBetween(ball.position, site);
    if (!viaIsClear(via, takesRoom) || std::ranges::any_of(added_.vias, isTooClose) ||
        !trackIsClear({ball.position, turn}, layer, takesRoom) ||
        !trackIsClear({turn, site}, layer, takesRoom))
      return false;
    const coord_t width = netTrackWidth(design_, net_, layer, design_.options.widthType);
    // A turn that falls on the ball or on the site leaves one part without length, which is not
    // laid.
    for (const edge_t& edge : {edge_t{ball.position, turn}, edge_t{turn, site}})
      if (edge.start != edge.end)
        added_.tracks.push_back({edge, width, layer, fix_state_t::unfixed, false, false});
    added_.vias.push_back(
        {via.definition, site, via.span, item_kind_t::via, 0, fix_state_t::unfixed, false, false});
    return true;
  }

  // Checks a real via item, put on the board for the moment and deleted again whatever the
  // outcome.
  bool viaIsClear(const placed_via_t& via, bool takesRoom) const {
    if (!via.definition) return false;
    item_t* item =
        createViaItem(design_, net_.groups, via.definition, via.at, via.span, fix_state_t::unfixed);
    const bool isGood = isClear(*item, takesRoom) && !touchesAPad(*item) &&
                        !liesOutside(design_, asPad(*item).position, item->layers);
    deleteItem(design_, item);
    return isGood;
  }

  // Checks let that pass within a net, but the pad's solder would run into the hole.
  bool touchesAPad(const item_t& via) const {
    return design_.tree.visit(via.box, via.layers, [&](const item_part_t& part) {
      return isPadKind(part.kind) && copperTouches(via, part);
    });
  }

  router_t& router_;
  design_t& design_;
  net_t& net_;
  net_checkpoint_t added_;
  std::unordered_set<const item_t*> seen_;  // balls
};

}  // namespace

void placeBallVias(router_t& router, const std::vector<net_t*>& nets) {
  for (net_t* net : nets) {
    // A net with any connection that is no longer open is passed over, and so is one without
    // connections.
    const bool isAllOpen =
        !net->connections.empty() && std::ranges::all_of(net->connections, [](const item_t* connection) {
          return isOpenConnection(*connection);
        });
    if (net->fixState != net_fix_t::free || net->ordered || router.pass.pairs.contains(net) || !isAllOpen)
      continue;
    ball_vias_t(router, *net).place();
  }
}

void removeIdleBallVias(router_t& router, const std::vector<net_t*>& nets) {
  for (net_t* net : nets) {
    const auto placed = router.pass.ballVias.find(net);
    if (placed == router.pass.ballVias.end() || net->connections.empty()) continue;
    std::vector<item_t*> vias = itemsOf(*net);
    // Vias are matched by position alone, so others of the net stay out of the list. The positions
    // remain noted afterwards, as the pass loop puts the removed vias back before its next pass.
    std::erase_if(vias, [&](const item_t* item) {
      return item->kind != item_kind_t::via || std::ranges::count(placed->second, asPad(*item).position) == 0;
    });
    stripDanglingAmong(router.design, vias, dangling_mode_t::beforeConnections);
  }
}

}  // namespace kavit
