#include "router/pairs/shield_route.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "geometry/corner_angle.h"
#include "geometry/farthest_point.h"
#include "geometry/nearest_point.h"
#include "router/pairs/offset_route.h"
#include "router/pairs/route_following.h"
#include "router/search/search.h"

namespace kavit {

namespace {

constexpr route_side_t SIDE = route_side_t::right;

using item_set_t = std::unordered_set<const item_t*>;

// How far the way turns away from the side that the shield keeps to: the next track on that side comes first.
double turnFromSide(const edge_t& before, const edge_t& after) {
  const double angle = cornerAngle(before, after, corner_side_t::LEFT_TURN_WIDE);
  return angle > 0 ? angle : 180;  // straight on
}

// Goes round the tree of tracks below an item, once along each side of every track.
class shield_tour_t {
 public:
  shield_tour_t(item_set_t& seen, bool mayHaveVias) : seen_(seen), mayHaveVias_(mayHaveVias) {}

  std::vector<guide_track_t> run(const item_t& start, layer_t layer) {
    layer_ = layer;
    for (const item_t* at = &start; at;) {
      const item_t* track = nextTrack(*at);
      if (track) {
        seen_.insert(track);
        way_.push_back(track);
        pass(*track, itemEdge(*track), at);
        at = track->end.first() ? track->end.first() : track;
      } else if (!way_.empty()) {
        track = way_.back();
        way_.pop_back();
        pass(*track, reverseEdge(itemEdge(*track)), at);
        at = track->start.first();
      } else {
        break;
      }
    }
    return std::move(tour_);
  }

 private:
  void pass(const item_t& track, const edge_t& edge, const item_t* from) {
    tour_.push_back({&track, edge, isPointItem(from->kind) ? from : nullptr, SIDE});
    layer_ = track.layers.low;
  }

  // A way on that was not taken yet, rather on the same layer; the first one always.
  const item_t* nextTrack(const item_t& at) const {
    if (isTrack(at.kind)) return seen_.contains(&at) ? nullptr : &at;
    const item_t* best = nullptr;
    double least = 0;
    for (const item_t* track : at.end) {
      if (!isTrack(track->kind) || seen_.contains(track)) continue;
      if ((tour_.empty() || !mayHaveVias_) && track->layers.low != layer_) continue;
      const double turn = tour_.empty() ? 0 : turnFromSide(tour_.back().edge, itemEdge(*track));
      const bool stays = track->layers.low == layer_, bestStays = best && best->layers.low == layer_;
      if (best && (stays == bestStays ? turn >= least : bestStays)) continue;
      best = track;
      least = turn;
    }
    return best;
  }

  item_set_t& seen_;
  bool mayHaveVias_;
  layer_t layer_ = 0;
  std::vector<const item_t*> way_;
  std::vector<guide_track_t> tour_;
};

bool isTrackEnd(const design_t& design, const item_t& item, int layer) {
  int tracks = 0;
  forEachContact(item, [&](item_t& other, contact_side_t) {
    tracks += other.layers.low == layer && takesShield(design, other);
    return false;
  });
  return tracks == 1;
}

// The ring round everything that hangs from the item.
route_segments_t shieldRing(design_t& design, const net_t& net, item_t& start, int layer, item_set_t& seen) {
  rerootAtItem(design, start);
  const std::vector<guide_track_t> tour =
      shield_tour_t(seen, design.options.vias).run(start, static_cast<layer_t>(layer));
  if (tour.empty()) return {};
  route_segments_t ring = offsetRouteAlong(design, net, tour, {.isRing = true});
  if (ring.empty()) return {};
  const coord_t beyond = clearanceAtNode(design, net, tour.front());
  lengthenEdge(ring.front().edge, true, beyond);
  lengthenEdge(ring.back().edge, false, beyond);
  // Cutting rounds the bulge of an arc. One step farther from the signal it is nowhere too near.
  for (route_segment_t& segment : ring)
    if (segment.edge.isArc()) segment.edge.blg += static_cast<int>(SIDE);
  ring.push_back({lineSegment(ring.back().edge.end, ring.front().edge.start), static_cast<layer_t>(layer)});
  return ring;
}

// --- Pads in the way ---

item_t* padInTheWay(design_t& design, item_t& item) {
  item_t* pad = nullptr;
  forEachConflict(design, item, [&](item_t& other) {
    const bool givesWay =
        other.kind == item_kind_t::via && design.options.pushing && itemPushable(design, other);
    if (isPadKind(other.kind) && !givesWay) pad = &other;
    return pad != nullptr;
  });
  return pad;
}

// The stretch that is too close to the other item.
line_t stretchBeside(design_t& design, net_t& net, const route_segment_t& segment, coord_t width,
                     item_t& other) {
  const auto stop = [&](point_t from, point_t to) {
    return farthestPoint(from, to, design.rules.trackGrid, [&](point_t point) {
      track_item_t part = trialTrack(design, net, {from, point}, width, segment.layer);
      return itemsSeparated(design, part, other);
    });
  };
  return {stop(segment.edge.start, segment.edge.end), stop(segment.edge.end, segment.edge.start)};
}

// Adds the segment in pieces, so that each stretch that is too close to a pad is one of its own.
void addCutAtPads(design_t& design, net_t& net, const route_segment_t& segment, route_segments_t& pieces) {
  const coord_t width = netTrackWidth(design, net, segment.layer, design.options.widthType);
  const point_t start = segment.edge.start, end = segment.edge.end;
  if (start == end) return;
  track_item_t whole = trialTrack(design, net, segment.edge, width, segment.layer);
  item_t* pad = segment.edge.isLine() ? padInTheWay(design, whole) : nullptr;
  if (!pad) return pieces.push_back(segment);
  const line_t beside = stretchBeside(design, net, segment, width, *pad);
  if (beside.start == end || beside.end == start) return pieces.push_back(segment);
  addCutAtPads(design, net, {lineSegment(start, beside.start), segment.layer}, pieces);
  pieces.push_back({lineSegment(beside.start, beside.end), segment.layer});
  addCutAtPads(design, net, {lineSegment(beside.end, end), segment.layer}, pieces);
}

// The same for a track that lies there, and all that has not given way to it; where errors are allowed, only
// at the border of the routing area. The new pieces are looked at, too, but not those that are too close: on
// a slant each cut turns them a little, and there would always be more to cut off.
void cutAtConflicts(design_t& design, std::vector<item_t*>& items) {
  std::vector<item_t*> tooClose;
  for (size_t i = 0; i < items.size(); ++i) {
    item_t& item = *items[i];
    if (isDeleted(item) || !isStraightTrack(item.kind)) continue;
    item_t* inTheWay = nullptr;
    const auto find = [&](item_t& other) {
      inTheWay = !design.options.errors || &other == design.routingArea ? &other : nullptr;
      return inTheWay != nullptr;
    };
    while (forEachConflict(design, item, find, NEW_ROUTING)) {
      const auto [edge, width] = std::pair(asTrack(item).edge, asTrack(item).width);
      const line_t beside = stretchBeside(design, *item.net(), {edge, item.layers.low}, width, *inTheWay);
      if (beside.end != edge.start && beside.end != edge.end)
        items.push_back(splitTrackInTwo(design, item, beside.end));
      if (beside.start == edge.start || beside.start == edge.end) break;
      tooClose.push_back(splitTrackInTwo(design, item, beside.start));
    }
  }
  items.insert(items.end(), tooClose.begin(), tooClose.end());
}

// Whoever shields a signal again finds its shield there.
bool liesOnOldShield(design_t& design, const item_t& item, const std::vector<item_t*>& isNew) {
  if (!isTrack(item.kind)) return false;
  const edge_t& edge = asTrack(item).edge;
  return design.tree.visit(item.box, item.layers, [&](const item_part_t& part) {
    const item_t& other = *part.item;
    return isTrack(other.kind) && other.net() == item.net() && std::ranges::count(isNew, &other) == 0 &&
           pointOnEdge(edge.start, asTrack(other).edge) && pointOnEdge(edge.end, asTrack(other).edge);
  });
}

// The shield keeps its distance from the signal: it has gaps at pads, and only others are pushed. It is
// fixed, or whoever routes or tidies its net would take these pieces for ends that lead nowhere.
void layShield(search_t& search, net_t& net, const route_segments_t& ring) {
  design_t& design = search.design;
  route_segments_t pieces;
  for (const route_segment_t& segment : ring) addCutAtPads(design, net, segment, pieces);
  std::vector<item_t*> items = buildFollowedRoute(search, net, pieces, nullptr, nullptr, make_room_t::no);
  if (items.empty()) return;
  group_t& group = *items.front()->group;
  tidyNetJunctions(design, group);
  items = itemsOf(group);  // some have become one
  std::erase_if(items, [](const item_t* item) { return !isRouting(item->kind); });
  for (item_t* item : items)
    if (padInTheWay(design, *item) || liesOnOldShield(design, *item, items)) unrouteItem(design, *item);
  if (design.options.pushing) {
    std::erase_if(items, [](const item_t* item) { return isDeleted(*item); });
    held_items_t held;  // or one piece pushes another
    for (item_t* item : items) held.hold(design, *item);
    for (item_t* item : items) pushItemAside(search.push, *item);
  }
  cutAtConflicts(design, items);
  for (item_t* item : items) {
    if (isDeleted(*item)) continue;
    const bool leavesArea = design.routingArea && !itemsSeparated(design, *item, *design.routingArea);
    // The old shield was cut there, too.
    if (leavesArea || liesOnOldShield(design, *item, items)) unrouteItem(design, *item);
  }
  unrouteConflicts(design, items);
  for (item_t* item : items)
    if (!isDeleted(*item)) setObjectFixState(design, *item, fix_state_t::fixed);
}

}  // namespace

bool takesShield(const design_t& design, item_t& item) {
  return isTrack(item.kind) && design.layers[item.layers.low].isRouted() && itemWithinArea(design, item);
}

void routeShield(search_t& search, const group_t& signal, net_t& shieldNet) {
  design_t& design = search.design;
  const deferred_delete_t deferred(design);
  std::vector<item_t*> ends;
  item_set_t seen;
  for (item_t* item : itemsOf(signal)) {
    if (isPointItem(item->kind)) ends.push_back(item);
    if (isTrack(item->kind) && !takesShield(design, *item)) seen.insert(item);  // the ring leaves it out
  }
  for (item_t* end : ends) {
    for (int layer = end->layers.low; layer <= end->layers.high && !isDeleted(*end); ++layer) {
      if (!isTrackEnd(design, *end, layer)) continue;
      layShield(search, shieldNet, shieldRing(design, shieldNet, *end, layer, seen));
    }
  }
}

}  // namespace kavit
