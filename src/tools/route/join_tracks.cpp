/*
 * Closes connections by working out at most one corner and laying the result directly. For each
 * selected connection joiningPath makes the points, from the connection's end back to its start,
 * and joinConnection makes room at both ends and inserts the items. A connection that has not been
 * deleted after that counts as still open, so failures inside need no report of their own.
 */
#include "tools/route/join_tracks.h"

#include "checks/pin_order.h"
#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "design/settings/locked_redraw.h"
#include "geometry/intersect.h"
#include "router/path/path_items.h"
#include "router/path/traceback.h"
#include "router/router.h"
#include "tools/route/connection_layer.h"
#include "tools/route/route_push.h"

namespace kavit {

namespace {

// Pads, vias and junctions with several tracks give null: only a loose track end can be drawn out.
const item_t* trackEndingAt(const item_t& item) {
  return item.kind == item_kind_t::junction ? soleAttachedTrack(item) : nullptr;
}

std::optional<point_t> crossingOf(const design_t& design, const item_t* a, const item_t* b) {
  if (!a || !b) return std::nullopt;
  const line_t p = itemEndPoints(*a), q = itemEndPoints(*b);
  const intersection_t meeting = intersectLines(p.start, p.end, q.start, q.end);
  // Parallel tracks have no single crossing, and one outside the routing area is of no use; both
  // cases leave the straight way on a common layer.
  if (meeting.count != 1 || !pointInBox(meeting.points[0], routingAreaBox(design))) return std::nullopt;
  return meeting.points[0];
}

// The net needs its own via set, one via must span both layers, and a padstack must exist for that
// span.
bool oneViaJoins(const router_t& router, const net_t& net, int layerA, int layerB) {
  const layer_span_t span = singleViaSpan(router.design, layerA, layerB);
  return netHasOwnViaSet(router.search, net) && !span.empty() && viaPadstackForSpan(router.design, net, span);
}

// Between two layers, where a via was taken away.
bool isUpright(const item_t& start, const item_t& end) {
  return start.kind == item_kind_t::junction && end.kind == item_kind_t::junction &&
         referencePoint(start) == referencePoint(end);
}

// From the end of the connection to its start; empty when it cannot be joined.
std::vector<path_point_t> joiningPath(const router_t& router, const item_t& connection) {
  const item_t &start = *connection.start.first(), &end = *connection.end.first();
  std::optional<point_t> corner = crossingOf(router.design, trackEndingAt(start), trackEndingAt(end));
  // Two collinear tracks on different layers have no single crossing, although a via at their
  // shared point would join them; that point is therefore set directly.
  if (isUpright(start, end)) corner = referencePoint(start);
  std::vector<path_point_t> points;
  if (corner) {
    // A corner exists only when both ends are junctions, so their lowest layer is taken as the
    // layer of the track. Failing here does not fall back to the straight way.
    const int startLayer = start.layers.low, endLayer = end.layers.low;
    if (!itemRoutableOnLayer(router.design, start, startLayer) ||
        !itemRoutableOnLayer(router.design, end, endLayer))
      return {};
    if (startLayer != endLayer && !oneViaJoins(router, *connection.net(), startLayer, endLayer)) return {};
    // With the end at (0,0) on layer 2, the start at (50,30) on layer 1 and the corner at (50,0),
    // the path runs along layer 2 to the corner, changes to layer 1 there and goes on to the
    // start.
    appendPathPoint(points, referencePoint(end), endLayer);
    appendPathPoint(points, *corner, endLayer);
    appendPathPoint(points, *corner, startLayer);
    appendPathPoint(points, referencePoint(start), startLayer);
  } else if (const int layer = commonRoutingLayer(router.design, connection)) {
    appendPathPoint(points, referencePoint(end), layer);
    appendPathPoint(points, referencePoint(start), layer);
  }
  return points;
}

void joinConnection(router_t& router, const item_t& connection) {
  design_t& design = router.design;
  const std::vector<path_point_t> points = joiningPath(router, connection);
  if (points.empty()) return;
  item_t &start = *connection.start.first(), &end = *connection.end.first();
  net_t& net = *connection.net();
  tellNetChanging(design, net);
  makeCurrentRouteNet(router.search, net);

  const auto join = [&] {
    std::vector<item_t*> items;
    if (design.options.errors)
      items = pathToItems(router.search, pathFromPoints(points).path, *start.group, true);
    else
      applyStoredPath(router.search, points, *start.group, -1, true, items);
    if (!items.empty())
      insertPathItems(design, start, end, referencePoint(start), referencePoint(end), items);
  };
  // The path runs backwards, so its last point has the layer of the start and its first that of
  // the end.
  if (makeRoomOnLayer(router.push, start, points.back().layer) &&
      makeRoomOnLayer(router.push, end, points.front().layer))
    changeInOrder(design, net, join);
  // Also done when nothing was joined, since making room comes first and may have succeeded at one
  // end only.
  syncNetLayerParts(design, net);
}

}  // namespace

left_over_t joinTracksOfNets(router_t& router, const std::vector<net_t*>& nets) {
  design_t& design = router.design;
  const command_scope_t command(design, "Joining Tracks");
  const locked_redraw_t redraw(design);
  const deferred_delete_t deferred(design);
  left_over_t left;
  // The connections are copied, last first, because joining changes the net's own list. One that
  // went with an earlier join is recognised by isDeleted and skipped.
  for (const net_t* net : nets)
    for (const item_t* connection : std::vector(net->connections.rbegin(), net->connections.rend())) {
      if (checkInterrupt()) return left;
      if (isDeleted(*connection) || !connection->selected) continue;
      const bool isOutside = leadsOutside(design, *connection);
      if (!isOutside) joinConnection(router, *connection);
      // Asked after the attempt: whatever still exists was not closed.
      if (!isDeleted(*connection)) left.add(isOutside ? why_left_t::leadsOutside : why_left_t::staysOpen);
    }
  return left;
}

}  // namespace kavit
