/*
 * Joins pads layer by layer with ways built from a few fixed shapes. memoryRouteSelected renews
 * and selects the connections, then runs a fresh layer_router_t on each layer that has a
 * direction. Its run collects candidates, gives each a shape by the offset of its rows and by what
 * stands between, and lays them shape by shape. Ways are planned in lane coordinates and turned
 * back where they meet the board's items. They all end in insert, which refuses what is not clear,
 * so the shapes may propose places that they have not fully tested.
 */
#include "router/passes/memory_routing.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "checks/clearance_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/editing/held_tracks.h"
#include "design/editing/insert_path.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "design/measuring/touching_items.h"
#include "design/ratsnest/connections.h"
#include "design/records/pad_shapes.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/path/path_items.h"
#include "router/path/traceback.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

constexpr coord_t MOST_OFFSET = 508000;  // between the rows of two pads that are joined

// A layer seen along its direction: x is along and y across, whichever way its tracks run.
struct lane_t {
  bool swapped = false;

  point_t turned(point_t p) const { return swapped ? point_t{p.y, p.x} : p; }  // both ways
  // Swapping both corners keeps the box in order, as each stays the lower or upper one in both
  // directions.
  box_t turned(const box_t& box) const { return {turned(box.ll), turned(box.ur)}; }
};

// In lane coordinates, like everything below.
struct memory_pad_end_t {
  item_t* item = nullptr;
  point_t at;
  box_t box;
};

// Chosen in addCandidate by offset and obstacles, except for twoJogs, which a route becomes when
// one jog has failed.
enum class shape_t { straight, detour, oneJog, twoJogs };

struct memory_route_t {
  shape_t shape = shape_t::straight;
  bool done = false;
  item_t* connection = nullptr;
  coord_t width = 0;
  memory_pad_end_t from, to;  // `to` lies farther along
};

// The pads and vias that a track would come too close to.
struct touched_t {
  bool any = false;  // tracks count here, too
  int pads = 0;
  box_t box, kept;  // of the pads, and grown by their spacing
};

class layer_router_t {
 public:
  layer_router_t(router_t& router, int layer)
      : router_(router),
        design_(router.design),
        layer_(layer),
        lane_{design_.layers[layer].runsAlongY()},
        grid_(std::max(design_.rules.trackGrid, 1)) {}

  int run(const std::vector<net_t*>& nets) {
    // The routes keep plain pointers to connections, and isDeleted has to be able to read them
    // after other routes were laid.
    const deferred_delete_t deferred(design_);
    collect(nets);
    int routed = 0;
    // oneJog has to come before twoJogs: a route that fails there changes its shape, and so gets
    // its second try later in this same loop.
    for (const shape_t shape : {shape_t::detour, shape_t::oneJog, shape_t::twoJogs, shape_t::straight})
      for (memory_route_t& route : routes_) {
        if (checkInterrupt()) return routed;
        if (route.done || route.shape != shape || isDeleted(*route.connection)) continue;
        // Evaluated from the right: the result of lay goes into `done`, and then counts as 1 or 0.
        routed += route.done = lay(route);
      }
    return routed;
  }

 private:
  coord_t floorGrid(int64_t at) const { return gridBelow(static_cast<coord_t>(at), grid_); }
  coord_t ceilGrid(int64_t at) const { return gridAbove(static_cast<coord_t>(at), grid_); }

  // --- Candidates ---

  void collect(const std::vector<net_t*>& nets) {
    for (net_t* net : nets) {
      if (checkInterrupt()) return;
      if (!net->record || net->record->fixed != 'U' || net->record->kind != 'S') continue;
      // Only a net that has added a candidate is announced as changing.
      const size_t before = routes_.size();
      for (item_t* connection : net->connections) addCandidate(*connection);
      if (routes_.size() == before) continue;
      tellNetChanging(design_, *net);
    }
    // Row by row, and along each row: starts at (300, 0), (100, 50) and (100, 0) are laid in the
    // order (100, 0), (300, 0), (100, 50). Routes with equal starts keep the order in which they
    // were collected.
    std::ranges::stable_sort(
        routes_, {}, [](const memory_route_t& route) { return std::pair(route.from.at.y, route.from.at.x); });
  }

  std::optional<memory_pad_end_t> endAt(item_t* item) const {
    if (!item || !isPadKind(item->kind) || !itemInRoutingArea(design_, *item) ||
        !itemRoutableOnLayer(design_, *item, layer_))
      return std::nullopt;
    const point_t at = asPad(*item).position;
    const item_part_t* part = partOnLayer(*item, layer_);
    // Ends must lie on the grid. Offsets between rows are then multiples of it, and a corner on
    // the grid plus such an offset is on the grid again.
    if (!part || at != nearGridPoint(at, grid_) || liesOutside(design_, at, spanOf(layer_, layer_)))
      return std::nullopt;
    return memory_pad_end_t{item, lane_.turned(at), lane_.turned(part->box)};
  }
  bool hasExit(const item_t& item, bool ahead) const {
    // entrySides speaks of the board, not of the lane: ahead is TOP where the lane is swapped, and
    // RIGHT elsewhere.
    const int side = lane_.swapped ? (ahead ? TOP : BOTTOM) : (ahead ? RIGHT : LEFT);
    return entrySides(item) & side;
  }

  void addCandidate(item_t& connection) {
    // markConnections has selected those that count; without that step before, nothing would be
    // collected.
    if (!connection.selected) return;
    std::optional<memory_pad_end_t> from = endAt(connection.start.first()),
                                    to = endAt(connection.end.first());
    if (!from || !to) return;
    if (to->at.x < from->at.x) std::swap(from, to);
    const int64_t offset = std::abs(int64_t{to->at.y} - from->at.y);
    // A jog runs as far along as across, so the ends must be farther apart along the lane than
    // their rows are: 300 along with 200 across passes, 200 with 200 does not. This also drops
    // ends that stand right above each other.
    if (int64_t{to->at.x} - from->at.x <= offset || offset > MOST_OFFSET) return;
    if (!hasExit(*from->item, true) || !hasExit(*to->item, false)) return;
    memory_route_t route{.connection = &connection, .from = *from, .to = *to};
    net_t& net = *connection.net();
    route.width = netTrackWidth(design_, net, layer_, design_.options.widthType);
    if (offset != 0)
      route.shape = shape_t::oneJog;
    else if (touches(route, from->at, to->at).any)
      route.shape = shape_t::detour;
    routes_.push_back(route);
  }

  // Tries a track without adding it to the routes. The points come in lane coordinates, are turned
  // for the trial, and the boxes found are turned back. A stretch of no length touches nothing.
  touched_t touches(const memory_route_t& route, point_t from, point_t to) const {
    touched_t touched;
    if (from == to) return touched;
    net_t& net = *route.connection->net();
    track_item_t trial =
        trialTrack(design_, net, {lane_.turned(from), lane_.turned(to)}, route.width, layer_);
    for (const item_t* item : findTouchingItems(design_, trial)) {
      touched.any = true;
      if (!isPadKind(item->kind)) continue;
      ++touched.pads;
      const coord_t spacing =
          spacingBetween(design_, item_kind_t::x_track, &net, item->kind, item->net(), layer_);
      extendBoxByBox(lane_.turned(item->box), touched.box);
      // A negative spacing counts as 0, so that `kept` is never smaller than the pad itself.
      extendBoxByBox(lane_.turned(grownBox(item->box, std::max(spacing, 0))), touched.kept);
    }
    return touched;
  }

  // --- Ways ---

  bool lay(memory_route_t& route) {
    switch (route.shape) {
      case shape_t::straight:
        return insert(route, {route.from.at, route.to.at});
      case shape_t::detour: {
        // Measured again, because ways laid since the candidates were collected may have changed
        // what stands there. Where only tracks are in the way there is no pad to go round, and the
        // route is given up.
        const touched_t inTheWay = touches(route, route.from.at, route.to.at);
        return inTheWay.pads > 0 && (layDetour(route, inTheWay, true) || layDetour(route, inTheWay, false));
      }
      case shape_t::oneJog:
        if (layOneJog(route)) return true;
        route.shape = shape_t::twoJogs;
        return false;
      case shape_t::twoJogs:
        return layTwoJogs(route);
    }
    return false;
  }

  // Around the pads between two ends of one row.
  bool layDetour(const memory_route_t& route, const touched_t& inTheWay, bool below) {
    const memory_pad_end_t &from = route.from, &to = route.to;
    const coord_t half = (route.width + 1) / 2, row = from.at.y;
    // The centre of the track keeps half its width from the grown box, and is rounded away from
    // the pads so that no spacing is lost: with an upper edge at 330, a width of 100 and a grid of
    // 100, 380 becomes 400.
    const coord_t beside =
        below ? floorGrid(int64_t{inTheWay.kept.ll.y} - half) : ceilGrid(int64_t{inTheWay.kept.ur.y} + half);
    const coord_t offset = std::abs(beside - row);
    const auto out = [&](coord_t x) { return std::pair(point_t{x, row}, point_t{x + offset, beside}); };
    const auto back = [&](coord_t x) { return std::pair(point_t{x, beside}, point_t{x + offset, row}); };
    const auto isTouching = [&](const auto& jog) { return touches(route, jog.first, jog.second).any; };

    // Half the offset is taken off so that the middle of the jog, not its start, lies midway in
    // the gap: from a pad that ends at 300 to pads that begin at 1300, with an offset of 400, the
    // jog runs from 600 to 1000, around 800.
    auto first = out(floorGrid((int64_t{from.box.ur.x} + inTheWay.box.ll.x) / 2 - offset / 2));
    // One grid step back towards the first pad, if there is a stretch before the jog at all. The
    // new place is not tested here; insert decides.
    if (from.at.x < first.first.x && isTouching(first)) first = out(first.first.x - grid_);
    auto second = back(ceilGrid((int64_t{to.box.ll.x} + inTheWay.box.ur.x) / 2 - offset / 2));
    // Tries one step onward to the far pad, and if that touches something too, one step to the
    // other side of the first place.
    if (second.second.x < to.at.x && isTouching(second)) {
      const coord_t middle = second.first.x;
      second = back(middle + grid_);
      if (isTouching(second)) second = back(middle - grid_);
    }
    return insert(route, {from.at, first.first, first.second, second.first, second.second, to.at});
  }

  // Where a jog ends behind pads that stand before an end, and where it begins before pads that stand behind
  // one.
  static int64_t farthestAcross(const touched_t& pads, point_t at) {
    return std::max(std::abs(int64_t{pads.box.ll.y} - at.y), std::abs(int64_t{pads.box.ur.y} - at.y));
  }
  coord_t endBehind(const touched_t& pads, const memory_pad_end_t& to) const {
    // Along the jog, distance to its end equals distance to the row, so adding the farthest edge
    // makes the jog pass that edge midway in the gap. With pads up to 1600 across 150 on both
    // sides of the row, and the end pad from 2000, the jog ends at 1800 + 150 = 1950 and is at
    // 1800 when it is 150 from the row.
    return ceilGrid((int64_t{to.box.ll.x} + pads.box.ur.x) / 2 + farthestAcross(pads, to.at));
  }
  coord_t beginBefore(const touched_t& pads, const memory_pad_end_t& from) const {
    // The mirror image of endBehind, rounded down so that the jog moves away from the pads and not
    // into them.
    return floorGrid((int64_t{from.box.ur.x} + pads.box.ll.x) / 2 - farthestAcross(pads, from.at));
  }

  bool layOneJog(const memory_route_t& route) {
    const memory_pad_end_t &from = route.from, &to = route.to;
    const coord_t offset = std::abs(to.at.y - from.at.y);
    coord_t begin = floorGrid((int64_t{from.box.ur.x} + to.box.ll.x) / 2 - offset / 2);
    const touched_t before = touches(route, from.at, {begin, from.at.y});
    const touched_t behind = touches(route, {begin + offset, to.at.y}, to.at);
    // Pads on one of the two stretches only: the jog moves so that its own slope leads past them.
    // With pads on both, moving it off one stretch would lengthen the other, so it stays where it
    // is.
    if (before.pads == 0 && behind.pads > 0) begin = endBehind(behind, to) - offset;
    if (before.pads > 0 && behind.pads == 0) begin = beginBefore(before, from);
    return insert(route, {from.at, {begin, from.at.y}, {begin + offset, to.at.y}, to.at});
  }

  // Half of the offset at a time, with a stretch between the rows.
  bool layTwoJogs(const memory_route_t& route) {
    const memory_pad_end_t &from = route.from, &to = route.to;
    // Rounding may make the jogs unequal: for rows 0 and 300 on a grid of 100, the middle is 100,
    // the first jog takes 100 and the second 200.
    const coord_t middle = floorGrid((int64_t{from.at.y} + to.at.y) / 2);
    const coord_t first = std::abs(middle - from.at.y), second = std::abs(to.at.y - middle);
    const int64_t gap = int64_t{to.box.ll.x} - from.box.ur.x;
    // The jogs are centred at one and two thirds of the gap. With those rows, a pad that ends at
    // 100 and a gap of 900, 350 is rounded down to a begin of 300, and the second jog runs from
    // 600 to 800.
    coord_t begin = floorGrid(from.box.ur.x + gap / 3 - first / 2);
    coord_t end = ceilGrid(from.box.ur.x + 2 * gap / 3 - second / 2) + second;
    const touched_t before = touches(route, from.at, {begin, from.at.y});
    const touched_t behind = touches(route, {end, to.at.y}, to.at);
    // Unlike with a single jog, both can move on their own, since the stretch between them takes
    // up the difference.
    if (before.pads > 0) begin = beginBefore(before, from);
    if (behind.pads > 0) end = endBehind(behind, to);
    return insert(route, {from.at,
                          {begin, from.at.y},
                          {begin + first, middle},
                          {end - second, middle},
                          {end, to.at.y},
                          to.at});
  }

  // The copper that a pad gets for a track on an inner layer needs room as well.
  bool getsCopper(item_t& end) const {
    if (!layerPartNeeded(design_, end, layer_)) return true;
    // The part is really added in order to be tested; if no track follows, insert has to put the
    // pad in order again.
    item_part_t* part = addPadLayerPart(design_, end, layer_);
    return part && itemIsClear(design_, *part);
  }

  // A way that doubles back or is not clear is left out.
  bool insert(const memory_route_t& route, const std::vector<point_t>& way) {
    // Points at the same place along the lane are allowed. Jogs that were moved, or a gap too
    // short for them, can put a corner before the one that precedes it, as with 600 followed by
    // 500.
    const auto isBehind = [](point_t a, point_t b) { return b.x < a.x; };
    if (std::ranges::adjacent_find(way, isBehind) != way.end()) return false;
    std::vector<path_point_t> points;
    for (auto at = way.rbegin(); at != way.rend(); ++at) appendPathPoint(points, lane_.turned(*at), layer_);
    item_t &from = *route.from.item, &to = *route.to.item;
    bool isClear = getsCopper(from) && getsCopper(to);
    const auto join = [&] {
      std::vector<item_t*> items;
      isClear = applyStoredPath(router_.search, points, *from.group, route.width, true, items);
      if (isClear) insertPathItems(design_, from, to, asPad(from).position, asPad(to).position, items);
    };
    // isClear is read twice on purpose: before the call it tells about the copper of the pads,
    // afterwards about the path, as join has set it anew.
    if (isClear && changeInOrder(design_, *from.net(), join) && isClear) return true;
    // Reached after any failure past the order test, also when just the first pad had got its
    // copper, so both ends are brought in line.
    for (item_t* end : {&from, &to}) syncItemLayerParts(design_, *end);
    return false;
  }

  router_t& router_;
  design_t& design_;
  int layer_;
  lane_t lane_;
  coord_t grid_;
  std::vector<memory_route_t> routes_;
};

// Selects every connection with a selected end, and counts them.
int markConnections(design_t& design, const std::vector<net_t*>& nets, void (*connect)(design_t&, net_t&)) {
  const operation_name_t name("Reconnecting");
  int marked = 0;
  for (net_t* net : nets) {
    // Has to come first, as the loop below selects among the connections that it leaves.
    connect(design, *net);
    for (item_t* connection : net->connections) {
      const auto isSelected = [](const item_t* end) { return end && end->selected; };
      if (!isSelected(connection->start.first()) && !isSelected(connection->end.first())) continue;
      selectItem(design, *connection, true);
      ++marked;
    }
  }
  return marked;
}

}  // namespace

memory_result_t memoryRouteSelected(router_t& router) {
  const command_scope_t command(router.design, "Memory Routing");
  design_t& design = router.design;
  std::vector<net_t*> nets = selectedNets(design);
  std::erase_if(nets, [](const net_t* net) { return net->isUnassigned(); });

  memory_result_t result;
  result.marked = markConnections(design, nets, reconnectNetConnections);
  redraw_pause_t pause(static_cast<size_t>(result.marked) >= MANY_CHANGES);
  const deferred_delete_t deferred(design);
  const held_tracks_t held(design, nets, [](const item_t&) { return true; });
  // Candidates are collected anew for each layer, so a pair that finds no way on one can still be
  // joined on a later one.
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    if (checkInterrupt()) break;
    const layer_info_t& info = design.layers[layer];
    if (info.runsAlongX() || info.runsAlongY()) result.routed += layer_router_t(router, layer).run(nets);
  }
  markConnections(design, nets, refreshNetConnections);  // other tools take the shortest ones
  pause.setRepaint(result.routed > 0);
  return result;
}

}  // namespace kavit
