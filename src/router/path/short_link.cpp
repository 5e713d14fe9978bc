/*
 * Finds links of one or two straight tracks between a source group and pending groups of its net
 * without searching the grid. short_link_t looks around each item of the source and keeps the pair
 * whose joints are closest together. straightLink walks the net's connections instead and takes
 * the first pair of pads that suits its caller, so the functions built on it differ in their
 * condition and in whether length is limited. Group states must be set beforehand, and the paths
 * run from target to source like traced ones.
 */
#include "router/path/short_link.h"

#include <algorithm>
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/edge_distance.h"
#include "router/search/crossing_prices.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"

namespace kavit {

namespace {

bool takesRoutes(const item_t& item) {
  return entrySides(item) != 0 && (isTrack(item.kind) || isPadKind(item.kind));
}

// Of a track with its spacing: how wide a gap may be that no search gets into.
constexpr int WIDEST_GAP = 2;
constexpr int MOST_STEPS_PAST = 4;  // of half a track's width
constexpr int MOST_WIDTHS = 10;     // of a straight track, where a search may find a way
constexpr double MOST_DETOUR = 2;   // on the grid, where a straight track fits between two pads

bool mayRunAtAnyAngle(const design_t& design) {
  return design.options.angle != 45 && design.options.angle != 90;
}

// A track can be joined anywhere along its centre line, other items at their reference point. That
// point becomes a segment without length, so that centreLineDistance can treat both alike.
edge_t jointsOf(const item_t& item) {
  const point_t at = referencePoint(item);
  return isTrack(item.kind) ? asTrack(item).edge : lineSegment(at, at);
}

// Made for one call of find, which moves the result out. What was learned about corners is shared
// by all pairs of that call.
class short_link_t {
 public:
  short_link_t(search_t& search, group_t& source, link_gap_t gap)
      : search_(search), source_(source), gap_(gap) {}

  std::optional<found_route_t> find() {
    design_t& design = search_.design;
    for (item_t* item : itemsOf(source_)) {
      if (!takesRoutes(*item)) continue;
      // The box has to cover the most generous of the item's layers; areNear then judges each
      // layer by its own reach.
      coord_t reach = 0;
      for (int layer = item->layers.low; layer <= item->layers.high; ++layer)
        reach = std::max(reach, reachAt(layer));
      // Returning false keeps the visit going, since a closer pair may still follow.
      design.tree.visit(grownBox(item->box, reach), item->layers, [&](item_part_t& part) {
        if (isTarget(*part.item)) tryPair(*item, *part.item);
        return false;
      });
    }
    return std::move(found_);
  }

 private:
  bool isTarget(const item_t& item) const {
    return item.net() == source_.net && item.group->state == group_state_t::pending && takesRoutes(item) &&
           (!search_.specialTarget || search_.specialTarget->item == &item);
  }

  // What a search leaves between a track and its target, and how far the first grid point may be.
  coord_t roomAt(int layer) const {
    const net_t* net = source_.net;
    const coord_t spacing =
        spacingBetween(search_.design, item_kind_t::x_track, net, item_kind_t::x_track, net, layer);
    // A negative spacing counts as none. A spacing of 8 and a grid of 5 make a room of 13.
    return std::max(spacing, 0) + search_.design.rules.trackGrid;
  }

  // How far copper may be apart.
  coord_t reachAt(int layer) const {
    // With a width of 10 and a room of 13 this is 2 * (10 + 13) = 46 for slanted links and 5 + 13
    // = 18 for the others. Where copper must touch, that is more than needed, and areNear narrows
    // it down.
    const coord_t width = search_.current.fullWidth[static_cast<size_t>(layer)];
    return gap_ == link_gap_t::slanted ? WIDEST_GAP * (width + roomAt(layer)) : width / 2 + roomAt(layer);
  }

  void tryPair(item_t& from, item_t& to) {
    const edge_distance_t joints = centreLineDistance(jointsOf(from), jointsOf(to));
    // Of equally close pairs the first stays. This comes before the costlier tests on each layer.
    if (found_ && joints.distance >= length_) return;
    const layer_span_t common = from.layers.clippedTo(to.layers);
    for (int layer = common.low; layer <= common.high; ++layer) {
      if (!search_.design.layers[layer].isRouted() || !itemRoutableOnLayer(search_.design, from, layer) ||
          !itemRoutableOnLayer(search_.design, to, layer))
        continue;
      if (!areNear(from, to, joints, layer) || leadsBesideBoard(joints.first, layer) ||
          leadsBesideBoard(joints.second, layer))
        continue;
      // The way past neighbours is tried where the simple ones are blocked, and for slanted links
      // alone.
      path_t path = pathBetween(joints.first, joints.second, layer);
      if (path.empty() && gap_ == link_gap_t::slanted)
        path = pathPastNeighbours(from, joints.first, to, joints.second, layer);
      if (path.empty()) continue;
      found_ = {route_result_t::routed, std::move(path), &from, &to};
      length_ = joints.distance;
      // The lowest common layer that works is taken: the joints, and so the distance, are the same
      // on the others.
      return;
    }
  }

  // Whether one joint lies in the other's copper, or a track that begins there has no room before it.
  bool areNear(item_t& from, item_t& to, const edge_distance_t& joints, int layer) const {
    // An item without a part on this layer, or a layer where the net has no track width, gives no
    // link.
    const item_part_t *a = partOnLayer(from, layer), *b = partOnLayer(to, layer);
    const coord_t width = search_.current.fullWidth[static_cast<size_t>(layer)];
    if (!a || !b || width == 0) return false;
    if (gap_ == link_gap_t::slanted) return itemSeparation(*a, *b).distance < reachAt(layer);
    const bool mustTouch = gap_ == link_gap_t::none;
    const auto isBefore = [&](point_t at, const item_part_t& part) {
      // A track without length stands for the joint. Where copper must touch it has no width
      // either, so a separation below 1 means that the point itself meets the copper. Otherwise it
      // has full width: with a room of 13 a separation of 12 is near and 13 is not.
      const track_item_t start =
          trialTrack(search_.design, *source_.net, {at, at}, mustTouch ? 0 : width, layer);
      return itemSeparation(start, part).distance < (mustTouch ? 1 : roomAt(layer));
    };
    return isBefore(joints.first, *b) || isBefore(joints.second, *a);
  }

  // Only pads that touch may be joined there.
  bool leadsBesideBoard(point_t at, int layer) const {
    return gap_ != link_gap_t::none && liesOutside(search_.design, at, spanOf(layer, layer));
  }

  path_t pathBetween(point_t from, point_t to, int layer) const {
    // At any angle the first corner is the start itself, which leaves one straight track.
    // Otherwise a way from (0, 0) to (30, 10) is tried by (0, 10) and then by (30, 0).
    for (const point_t corner :
         {mayRunAtAnyAngle(search_.design) ? from : point_t{from.x, to.y}, point_t{to.x, from.y}})
      if (path_t path = pathThrough(from, corner, to, layer); !path.empty()) return path;
    return {};
  }

  // Straight out of one of two pads until it is past those beside it, and from there straight to the other.
  path_t pathPastNeighbours(item_t& from, point_t start, item_t& to, point_t end, int layer) {
    if (!mayRunAtAnyAngle(search_.design)) return {};
    // The corner may lie beside either pad, so the route is straight out of the first or straight
    // into the second. The first open way is taken, not the shortest.
    for (item_t* pad : {&from, &to}) {
      if (!isPadKind(pad->kind)) continue;
      for (const point_t corner : cornersBeside(*pad, layer))
        if (path_t path = pathThrough(start, corner, end, layer); !path.empty()) return path;
    }
    return {};
  }

  // As far out on each side as there is room. Among thousands of pads most have none.
  const std::vector<point_t>& cornersBeside(item_t& pad, int layer) {
    // An entry that exists is returned even if it is empty, so a pad without room is not examined
    // twice. References into a map stay valid while others are added.
    const auto [known, isNew] = corners_.try_emplace({&pad, layer});
    if (!isNew) return known->second;
    const point_t at = referencePoint(pad);
    const coord_t half = search_.current.halfWidth[static_cast<size_t>(layer)];
    // Even sides move x, odd ones y. With half a width of 5 the corners lie 0, 5, 10, 15 and 20
    // beyond the pad's edge. Each trial starts at the pad's reference point, so once one is
    // blocked a longer one would meet the same obstacle.
    for (int side = 0; side < 4; ++side)
      for (int steps = 0; steps <= MOST_STEPS_PAST; ++steps) {
        point_t corner = at;
        (side % 2 == 0 ? corner.x : corner.y) =
            sideOf(grownBox(partOnLayer(pad, layer)->box, steps * half), side);
        if (!tempTrackIsOpen(search_, at, corner, layer)) break;
        known->second.push_back(corner);
      }
    return known->second;
  }

  path_t pathThrough(point_t from, point_t corner, point_t to, int layer) const {
    if (leadsBesideBoard(corner, layer) || !tempTrackIsOpen(search_, from, corner, layer) ||
        !tempTrackIsOpen(search_, corner, to, layer))
      return {};
    std::vector<path_point_t> points;
    // The target goes first, as pathFromPoints expects. A corner that equals an end or lies in
    // line drops out. Where all three points coincide one track without length remains, so an
    // empty path means blocked and nothing else.
    for (const point_t at : {to, corner, from}) appendPathPoint(points, at, layer);
    return pathFromPoints(points).path;
  }

  search_t& search_;
  group_t& source_;
  link_gap_t gap_;
  std::optional<found_route_t> found_;
  // Means something only once found_ holds a link.
  coord_t length_ = 0;
  std::map<std::pair<const item_t*, int>, std::vector<point_t>> corners_;  // by pad and layer
};

// Longer tracks at an angle, or across their layer's direction, are only for what would stay open: the search
// knows what they cost.
bool isShortOrRunsAlong(const search_t& search, point_t a, point_t b, int layer) {
  const layer_info_t& info = search.design.layers[layer];
  // An upright track passes unless the layer runs along x, a level one unless it runs along y; a
  // layer with neither direction lets both pass. Any other track may be ten widths long, so 80 at
  // a width of 8.
  const bool runsAlong = (a.x == b.x && !info.runsAlongX()) || (a.y == b.y && !info.runsAlongY());
  return runsAlong ||
         pointDistance(a, b) <= MOST_WIDTHS * search.current.fullWidth[static_cast<size_t>(layer)];
}

// Between the first two pads of an open connection that this suits, and that a straight track joins.
std::optional<found_route_t> straightLink(
    search_t& search, const group_t& source, bool ofAnyLength,
    const std::function<bool(const pad_item_t& from, const pad_item_t& to)>& suits) {
  design_t& design = search.design;
  for (const item_t* connection : source.net->connections) {
    item_t *from = connection->start.first(), *to = connection->end.first();
    if (!from || !to || !isPadKind(from->kind) || !isPadKind(to->kind)) continue;
    // A connection has no fixed direction. After the swap from is the source's pad, or the
    // connection does not touch the source and is skipped.
    if (from->group != &source) std::swap(from, to);
    if (from->group != &source || to->group == &source || to->group->state != group_state_t::pending ||
        !takesRoutes(*from) || !takesRoutes(*to) ||
        (search.specialTarget && search.specialTarget->item != to) || !suits(asPad(*from), asPad(*to)))
      continue;
    const point_t a = referencePoint(*from), b = referencePoint(*to);
    const layer_span_t common = from->layers.clippedTo(to->layers);
    for (int layer = common.low; layer <= common.high; ++layer) {
      if (!design.layers[layer].isRouted() || !itemRoutableOnLayer(design, *from, layer) ||
          !itemRoutableOnLayer(design, *to, layer) ||
          !(ofAnyLength || isShortOrRunsAlong(search, a, b, layer)) || !tempTrackIsClear(search, a, b, layer))
        continue;
      std::vector<path_point_t> points;
      for (const point_t at : {b, a}) appendPathPoint(points, at, layer);
      return found_route_t{route_result_t::routed, pathFromPoints(points).path, from, to};
    }
  }
  return {};
}

}  // namespace

std::optional<found_route_t> findLinkBesideGrid(search_t& search, const group_t& source) {
  // At least 1, because the remainder by zero is undefined.
  const coord_t grid = std::max(search.design.rules.trackGrid, 1);
  return straightLink(search, source, false, [grid](const pad_item_t& from, const pad_item_t& to) {
    const point_t a = from.position, b = to.position;
    // Both pads lie on the same single layer and share a coordinate that is off the grid. With a
    // grid of 10, two pads at x = 23 suit, and two at x = 20 are left to the search.
    return from.layers == to.layers && from.layers.low == from.layers.high &&
           ((a.x == b.x && a.x % grid != 0) || (a.y == b.y && a.y % grid != 0));
  });
}

std::optional<found_route_t> findLinkInsteadOf(search_t& search, const group_t& source, const path_t& way) {
  if (!mayRunAtAnyAngle(search.design) || search.delay.hasMinimum()) return {};
  // Vias add nothing to the length. For pads 100 apart a way of 201 may be replaced, while one of
  // 200 stays. Where a delay has a minimum the long way may be meant, hence the early return.
  double length = 0;
  for (const path_record_t& record : way)
    if (record.kind == path_record_t::track) length += pointDistanceD(record.edge.start, record.edge.end);
  return straightLink(search, source, false, [length](const pad_item_t& from, const pad_item_t& to) {
    return length > MOST_DETOUR * pointDistanceD(from.position, to.position);
  });
}

std::optional<found_route_t> findLongLink(search_t& search, const group_t& source) {
  if (search.costs.alongLayersOnly()) return {};
  const bool anyAngle = mayRunAtAnyAngle(search.design);
  // Without free angles a single straight track can join only pads that share x or y.
  return straightLink(search, source, true, [anyAngle](const pad_item_t& from, const pad_item_t& to) {
    return anyAngle || from.position.x == to.position.x || from.position.y == to.position.y;
  });
}

std::optional<found_route_t> findShortLink(search_t& search, group_t& source, link_gap_t gap) {
  return short_link_t(search, source, gap).find();
}

}  // namespace kavit
