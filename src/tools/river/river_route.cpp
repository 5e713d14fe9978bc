/*
 * Routes open connections one at a time, each on a single layer, as a straight way bent around its
 * obstacles. A run collects the connections, routes them in a fixed order and, depending on the
 * options, takes up routes that are too close, tries once more what this opened, and smooths the
 * tracks. Finished routes wait in a list until they are checked, and the widths of the old tracks
 * are kept to tell which of them a route has changed. At the end, what is still open is counted by
 * its reason.
 */
#include "tools/river/river_route.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/held_tracks.h"
#include "design/editing/insert_path.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/records/pad_shapes.h"
#include "design/settings/locked_redraw.h"
#include "push/narrow_ends.h"
#include "router/path/path_items.h"
#include "router/path/traceback.h"
#include "router/router.h"
#include "router/search/closed_sides.h"
#include "tools/river/river_detour.h"
#include "tools/river/river_smoothing.h"
#include "tools/route/connection_layer.h"
#include "tools/route/route_push.h"

namespace kavit {

namespace {

// Vertical ones, horizontal ones, the others; the shorter first.
auto riverConnectionOrder(const item_t* connection) {
  // The direction outweighs the length: a vertical connection of length 50 gives (0, 2500) and
  // goes before a horizontal one of length 10 with (1, 100).
  const line_t line = itemEndPoints(*connection);
  const int direction = line.start.x == line.end.x ? 0 : line.start.y == line.end.y ? 1 : 2;
  return std::pair(direction, squaredDistance(line.start, line.end));
}

// A surface pad right above its plane is led to the nearest pad that goes through the board instead.
void leadToThroughPad(design_t& design, item_t& connection) {
  // Either end may be the junction; when neither is, the connection stays as it is.
  item_t *junction = connection.start.first(), *from = connection.end.first();
  if (junction->kind != item_kind_t::junction) std::swap(junction, from);
  if (junction->kind != item_kind_t::junction) return;
  item_t* nearest = nullptr;
  const auto distance = [from](const item_t* pad) {
    return squaredDistance(referencePoint(*from), referencePoint(*pad));
  };
  // Only pads on the junction's side of the connection keep the net in one piece.
  rerootAtItem(design, *from);
  // With the net rooted at the surface pad, the start contacts of an item on the far side lead
  // through the connection. Those of an item on the near side reach the root without meeting it.
  const auto liesBeyond = [&](const item_t* item) {
    while (item && item != &connection) item = item->start.first();
    return item != nullptr;
  };
  // The walk back to the root comes last in the test, so it is made only for a pad that would be
  // the nearest so far.
  for (item_t* item : itemsOf(*connection.net()))
    if (item->kind == item_kind_t::pad && item->layers.low != item->layers.high &&
        (!nearest || distance(item) < distance(nearest)) && liesBeyond(item))
      nearest = item;
  if (!nearest) return;
  rerootAtItem(design, *nearest);
  replaceContactRedrawn(design, connection, *junction, *nearest);
  tidyJunction(design, *junction, false);
}

// Keeps plain pointers to items between its steps, in `done_` and `oldWidths_`. They remain usable
// after a deletion because `deferred_` lasts as long as the object.
class river_t {
 public:
  river_t(router_t& router, const std::vector<net_t*>& nets)
      : router_(router), design_(router.design), nets_(nets), deferred_(design_) {
    std::erase_if(nets_, [](const net_t* net) { return net->isUnassigned(); });
  }

  void run() {
    // A route that fails goes with all that it was merged with.
    std::optional<held_tracks_t> held;
    if (!design_.options.smoothing)
      held.emplace(design_, nets_, [](const item_t& track) { return !track.selected; });
    std::vector<item_t*> connections;
    for (net_t* net : nets_)
      if (!checkInterrupt()) collectConnections(*net, connections);
    // Taken after collectConnections(), which may have unrouted selected tracks, so the map has
    // just the old tracks that remain. A track that is missing from it later counts as new.
    for (const net_t* net : nets_)
      for (const item_t* item : itemsOf(*net))
        if (isTrack(item->kind)) oldWidths_[item] = asTrack(*item).width;
    // This has to be asked before routing, which may delete the connections.
    const bool someNeedVias = std::ranges::any_of(
        connections, [this](const item_t* open) { return commonRoutingLayer(design_, *open) == 0; });
    routeConnections(connections);
    if (design_.options.passes > 1) {
      const std::vector<item_t*> opened = unrouteFailedRoutes();
      // The second round gets the connections that failed before as well as those opened now,
      // since routes taken up may have made room. Those that were routed and stayed are skipped as
      // deleted.
      connections.insert(connections.end(), opened.begin(), opened.end());
      routeConnections(connections);
    }
    if (!design_.options.errors) {
      // Routes of the last round are still unchecked in `done_`; with a single pass, that is all
      // of them.
      unrouteFailedRoutes();
      while (unrouteFailedLeftovers()) {
      }
    }
    for (net_t* net : nets_) syncNetLayerParts(design_, *net);
    if (design_.options.smoothing) smooth();
    // Before the run it would look as if nothing was to be done.
    if (someNeedVias) showMessage(9250054, "No single valid routing layer.");
  }

 private:
  bool isLooseSelectedTrack(item_t& item) const {
    return isTrack(item.kind) && item.selected && !isDeleted(item) && !isFixedOrHeld(item) &&
           !isWireBond(design_, item) && itemInRoutingArea(design_, item);
  }

  void collectConnections(net_t& net, std::vector<item_t*>& connections) {
    tellNetChanging(design_, net);
    // Unrouting opens new connections, which are routed whether selected or not; of those that
    // were there before, only the selected ones are.
    const std::unordered_set<item_t*> before(net.connections.begin(), net.connections.end());
    if (!design_.options.smoothing) {
      std::vector<item_t*> tracks = itemsOf(net);
      std::erase_if(tracks, [this](item_t* item) {
        return !isLooseSelectedTrack(*item) || coversFixedEnd(design_, *item);
      });
      unrouteItems(design_, {tracks.rbegin(), tracks.rend()});
    }
    // A copy is needed because leadToThroughPad() may change the net's connections during the
    // loop.
    for (item_t* connection : std::vector(net.connections)) {
      if ((!connection->selected && before.contains(connection)) || leadsOutside(design_, *connection))
        continue;
      if (itemLength(*connection) < 1 && net.hasPlane) leadToThroughPad(design_, *connection);
      // The length is measured again, as a connection just led to another pad may have gained
      // some. One that is still shorter than 1 has nothing to route.
      if (itemLength(*connection) >= 1) connections.push_back(connection);
    }
  }

  void routeConnections(std::vector<item_t*> connections) {
    std::ranges::stable_sort(connections, {}, riverConnectionOrder);
    for (const item_t* connection : connections)
      if (!isDeleted(*connection) && !checkInterrupt()) riverRouteConnection(*connection);
  }

  void riverRouteConnection(const item_t& connection) {
    const int layer = commonRoutingLayer(design_, connection);
    item_t *a = connection.start.first(), *b = connection.end.first();
    if (layer == 0 || !makeRoomOnLayer(router_.push, *a, layer) || !makeRoomOnLayer(router_.push, *b, layer))
      return;
    // detour_t keeps detours clear of the pad at the far end, so if just one end has restricted
    // exits, it becomes that end.
    if (hasRestrictedExits(*a) && !hasRestrictedExits(*b)) std::swap(a, b);
    net_t& net = *connection.net();
    const leg_track_t track{net, layer, netTrackWidth(design_, net, layer, design_.options.widthType)};
    const point_t from = referencePoint(*a), to = referencePoint(*b);
    std::vector<point_t> way{from, padExitPoint(*a, to, layer, track.width),
                             padExitPoint(*b, from, layer, track.width), to};
    // Exit points that coincide with their neighbours would give pieces without length.
    way.erase(std::unique(way.begin(), way.end()), way.end());
    const closed_sides_t closed(design_, net);
    // Copper at the corners is asked for only once the way is clear, so a way that fails does not
    // change any pads there.
    const bool isClear =
        detourObstacles(design_, track, closed, way, *a, *b) && makeRoomAtCorners(track, way);
    if (!isClear && !design_.options.errors) return;

    std::vector<path_point_t> points;
    for (auto point = way.rbegin(); point != way.rend(); ++point) appendPathPoint(points, *point, layer);
    makeCurrentRouteNet(router_.search, net);
    std::vector<item_t*> items;
    // The change may be taken back as a whole; then the items are neither highlighted nor noted
    // for the later check.
    const bool stays = changeInOrder(design_, net, [&] {
      items = pathToItems(router_.search, pathFromPoints(points).path, *a->group, true);
      insertPathItems(design_, *a, *b, from, to, items);
      tidyRouteCorners(router_.search, items);
    });
    if (!stays) return;
    for (item_t* item : items)
      if (!isDeleted(*item)) setObjectHighlight(design_, *item, true);
    done_.push_back(items);
  }

  // Pads and vias of the net on which the way turns need copper there.
  bool makeRoomAtCorners(const leg_track_t& track, const std::vector<point_t>& way) {
    for (size_t i = 0; i + 1 < way.size(); ++i) {
      track_item_t leg = trialTrack(design_, track.net, {way[i], way[i + 1]}, track.width, track.layer);
      for (const bare_pad_t& bare : padsToGetCopper(design_, leg))
        if (bare.atEnd && !makeRoomOnLayer(router_.push, *bare.pad, track.layer)) return false;
    }
    return true;
  }

  // A route with a part that is too close goes as a whole. Returns the connections that take their place.
  std::vector<item_t*> unrouteFailedRoutes() {
    std::unordered_set<const item_t*> before;
    for (const net_t* net : nets_) before.insert(net->connections.begin(), net->connections.end());
    // Emptying the list means that each route is checked once: a second call sees only routes made
    // since the first.
    for (std::vector<item_t*>& route : std::exchange(done_, {})) {
      // Later routes may have merged or replaced these items, so each one is first followed to
      // what took its place.
      for (item_t*& item : route) item = resolveReplacedItem(item);
      // What has been merged with a fixed track stays with it.
      std::erase_if(route,
                    [](const item_t* item) { return !item || !isTrack(item->kind) || isFixedOrHeld(*item); });
      if (!itemsAreClear(design_, route, NEW_ROUTING)) unrouteItems(design_, route);
    }
    std::vector<item_t*> opened;
    // Unrouting puts connections into the nets, and comparing with the set from before finds them.
    for (const net_t* net : nets_)
      for (item_t* connection : net->connections)
        if (!before.contains(connection)) opened.push_back(connection);
    return opened;
  }

  // A route that runs back over an old track is merged with it, and makes it as wide as itself. Returns
  // whether any such piece was too close.
  bool unrouteFailedLeftovers() {
    bool found = false;
    for (const net_t* net : nets_)
      for (item_t* item : itemsOf(*net)) {
        if (!isTrack(item->kind) || isDeleted(*item) || isFixedOrHeld(*item)) continue;
        // An old track that still has its width is left alone, even if it is too close. One that
        // went from 100 to 150, or that is not in the map, has to pass the check.
        const auto old = oldWidths_.find(item);
        if ((old != oldWidths_.end() && old->second == asTrack(*item).width) || itemIsClear(design_, *item))
          continue;
        unrouteItem(design_, *item);
        found = true;
      }
    return found;
  }

  // What one net gives up makes room for the next.
  void smooth() {
    // Rounds over all nets are repeated until one changes nothing, since a net that could not move
    // before may have got room from a later one.
    for (bool changed = true; changed && !checkInterrupt();) {
      changed = false;
      for (net_t* net : nets_) {
        const closed_sides_t closed(design_, *net);
        // Smoothing may delete the track itself, so its state is tested again before each further
        // step.
        for (item_t* item : itemsOf(*net))
          while (isLooseSelectedTrack(*item) && smoothInOrder(*net, *item)) changed = true;
      }
    }
  }

  bool smoothInOrder(net_t& net, item_t& track) {
    bool changes = false;
    // Both answers are needed: that the change stays, and that there was one. Without the second,
    // the loop in smooth() would not end on a track that has nothing left to smooth.
    return changeInOrder(design_, net, [&] { changes = smoothRiverTrack(design_, track); }) && changes;
  }

  router_t& router_;
  design_t& design_;
  std::vector<net_t*> nets_;
  deferred_delete_t deferred_;
  std::unordered_map<const item_t*, coord_t> oldWidths_;  // of the tracks that were there before
  std::vector<std::vector<item_t*>> done_;                // routes that were not checked yet
};

}  // namespace

left_over_t riverRouteNets(router_t& router, const std::vector<net_t*>& nets) {
  const command_scope_t command(router.design, "River Routing");
  const locked_redraw_t redraw(router.design);
  // The temporary object ends with this statement, and its deferred deletions with it, before the
  // connections are counted.
  river_t(router, nets).run();
  left_over_t left;
  // All open connections of the given nets count here, including those that were not selected for
  // routing.
  for (const net_t* net : nets)
    for (const item_t* connection : net->connections)
      left.add(leadsOutside(router.design, *connection) ? why_left_t::leadsOutside : why_left_t::staysOpen);
  return left;
}

}  // namespace kavit
