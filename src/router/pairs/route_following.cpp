#include "router/pairs/route_following.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/area_junction.h"
#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/dangling_routing.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/edge.h"
#include "geometry/edge_distance.h"
#include "geometry/grid.h"
#include "geometry/nearest_point.h"
#include "geometry/shape.h"
#include "push/push_engine.h"
#include "router/pairs/shielded_nets.h"
#include "router/path/path_items.h"
#include "router/search/search.h"

namespace kavit {

// --- The guide ---

namespace {

item_t* onlyWayOn(const item_t& item) {
  if (isTrack(item.kind)) return item.end.first();
  if (item.kind != item_kind_t::via && item.kind != item_kind_t::junction) return nullptr;
  item_t* only = nullptr;
  for (item_t* other : item.end) {
    if (other->kind == item_kind_t::connection) continue;
    if (only) return nullptr;
    only = other;
  }
  return only && isRouting(only->kind) ? only : nullptr;
}

}  // namespace

item_t& followChainToBranch(item_t& item) {
  item_t* at = &item;
  circle_guard_t circle(item);
  while (item_t* next = onlyWayOn(*at)) {
    if (circle.closedAt(next)) break;
    at = next;
  }
  return *at;
}

namespace {

// The tracks from one on down to an item. All sides are still to be chosen.
std::vector<guide_track_t> guideBetween(const item_t& first, const item_t& end) {
  std::vector<guide_track_t> guide;
  circle_guard_t circle(end);
  for (const item_t* item = &end; item;) {
    const item_t* above = item->start.first();
    if (isTrack(item->kind))
      guide.push_back({item, itemEdge(*item), above && isPointItem(above->kind) ? above : nullptr});
    if (item == &first || circle.closedAt(above)) break;
    item = above;
  }
  std::ranges::reverse(guide);
  return guide;
}

// Tracks shorter than they are wide, which lead from grid to grid, have no direction to follow.
void dropStubs(std::vector<guide_track_t>& guide) {
  for (size_t i = 0; i < guide.size() && guide.size() > 1;) {
    if (pointDistance(guide[i].edge.start, guide[i].edge.end) >= asTrack(*guide[i].track).width) {
      ++i;
      continue;
    }
    if (i + 1 < guide.size() && !guide[i + 1].node) guide[i + 1].node = guide[i].node;
    guide.erase(guide.begin() + static_cast<ptrdiff_t>(i));
  }
}

bool startsAtVia(const guide_track_t& track) {
  return track.node && track.node->kind == item_kind_t::via;
}

route_side_t sideOf(point_t point, const edge_t& edge) {
  return distanceToEdge(point, edge) < 0 ? route_side_t::left : route_side_t::right;
}

struct nearest_track_t {
  const guide_track_t* track = nullptr;
  coord_t distance = NO_DISTANCE;
};
nearest_track_t nearestTrack(const std::vector<guide_track_t>& guide, point_t point) {
  nearest_track_t nearest;
  for (const guide_track_t& track : guide) {
    const coord_t distance = pointEdgeDistance(point, track.edge);
    if (!nearest.track || distance < nearest.distance) nearest = {&track, distance};
  }
  return nearest;
}

// The item beside the guide's end that the new route is to reach; null when there is none near enough.
item_t* findNewEnd(const item_t& guideEnd, const std::vector<guide_track_t>& guide, const item_t& newStart,
                   route_side_t side, bool anySide, coord_t distance) {
  if (!isPadKind(guideEnd.kind)) return nullptr;
  const point_t at = referencePoint(guideEnd);
  item_t* nearest = nullptr;
  coord_t least = NO_DISTANCE;
  for (item_t* item : itemsOf(*newStart.net())) {
    if (item->kind != guideEnd.kind || item == &newStart) continue;
    const point_t point = referencePoint(*item);
    if (!anySide && sideOf(point, guide.back().edge) != side) continue;
    const coord_t away = pointDistance(point, at);
    if (away < least) {
      nearest = item;
      least = away;
    }
  }
  return int64_t{10} * distance < least ? nullptr : nearest;
}

// The new route crosses the guide where that changes layers: at every via, or at all but the last one when
// it would come out on the wrong side.
void chooseSides(std::vector<guide_track_t>& guide, route_side_t side, int crossings) {
  for (size_t i = 0; i < guide.size(); ++i) {
    if (i > 0 && startsAtVia(guide[i]) && crossings-- > 0) side = otherSide(side);
    guide[i].side = side;
  }
}

int countVias(const std::vector<guide_track_t>& guide) {
  return static_cast<int>(std::count_if(guide.begin() + 1, guide.end(), startsAtVia));
}

// A way that comes over the pad where it ends goes no farther.
void endOnPad(route_segments_t& segments, item_t& end) {
  if (end.kind != item_kind_t::pad) return;
  const point_t centre = referencePoint(end);
  for (size_t i = 0; i + 1 < segments.size(); ++i) {
    const item_part_t* copper = partOnLayer(end, segments[i].layer);
    if (!copper || !copper->shape) continue;
    const point_t nearest = nearestPointOnEdge(centre, segments[i].edge);
    if (pointEdgesDistance(pointDelta(centre, nearest), copper->shape->outline) > 0) continue;
    segments.resize(i + 1);
    segments[i].edge = setSegmentEnd(segments[i].edge, false, nearest);
    if (nearest != centre) segments.push_back({lineSegment(nearest, centre), segments[i].layer});
    return;
  }
}

void turnRound(route_segments_t& segments) {
  std::ranges::reverse(segments);
  for (route_segment_t& segment : segments) segment.edge = reverseEdge(segment.edge);
}

// Straight out of one point along the longer side, and on at the chosen angle to the other.
point_t cornerBetween(point_t from, point_t to, int angle) {
  const point_t by = pointDelta(from, to);
  const coord_t across = angle == 45 ? std::min(std::abs(by.x), std::abs(by.y)) : 0;
  if (std::abs(by.x) > std::abs(by.y)) return {to.x - (by.x > 0 ? across : -across), from.y};
  return {from.x, to.y - (by.y > 0 ? across : -across)};
}

// Beside its guide a route changes over, and comes to its pins, at any slant: here in two legs instead.
void keepToAngle(route_segments_t& way, int angle) {
  if (angle == 0) return;
  route_segments_t legs;
  for (const auto& [edge, layer] : way) {
    const point_t corner = legs.empty() ? cornerBetween(edge.start, edge.end, angle)
                                        : cornerBetween(edge.end, edge.start, angle);
    if (!edge.isLine() || corner == edge.start || corner == edge.end) {
      legs.push_back({edge, layer});
      continue;
    }
    legs.push_back({lineSegment(edge.start, corner), layer});
    legs.push_back({lineSegment(corner, edge.end), layer});
  }
  way = std::move(legs);
}

// Where a segment ends or begins at a via that moves: still on its own line.
point_t besideVia(const edge_t& segment, point_t from, point_t via) {
  if (segment.start.y == segment.end.y) return {via.x, from.y};
  return segment.start.x == segment.end.x ? point_t{from.x, via.y} : from;
}

void putViasOnGrid(route_segments_t& way, coord_t grid) {
  for (size_t i = 1; i < way.size(); ++i) {
    route_segment_t &before = way[i - 1], &after = way[i];
    const point_t at = after.edge.start, via = nearGridPoint(at, grid);
    if (before.layer == after.layer || at == via) continue;
    const route_segment_t to{lineSegment(besideVia(before.edge, at, via), via), before.layer},
        on{lineSegment(via, besideVia(after.edge, at, via)), after.layer};
    before.edge = setSegmentEnd(before.edge, false, to.edge.start);
    after.edge = setSegmentEnd(after.edge, true, on.edge.end);
    way.insert(way.begin() + static_cast<ptrdiff_t>(i), {to, on});
    i += 2;
  }
}

// A pin may stand beside the way rather than at its start: then what comes before goes, unless the leg to the
// pin would come near the guide.
void beginBesidePin(route_segments_t& way, const std::vector<guide_track_t>& guide) {
  const auto distanceToGuide = [&](const edge_t& edge) {
    coord_t least = MAXCOORD;
    for (const guide_track_t& track : guide)
      if (track.track->layers.low == way.front().layer)
        least = std::min(least, centreLineDistance(edge, track.edge).distance);
    return least;
  };
  const point_t pin = way.front().edge.start;
  double skipped = 0;
  size_t best = 0;
  edge_t leg;
  for (size_t i = 0; i < way.size() && way[i].layer == way.front().layer; ++i) {
    const edge_t& edge = way[i].edge;
    const point_t beside = nearestPointOnEdge(pin, edge);
    const edge_t straight = lineSegment(pin, beside);
    if (i > 0 && edge.isLine() && beside != edge.start && beside != edge.end &&
        skipped + pointDistance(edge.start, beside) > pointDistance(pin, beside) &&
        distanceToGuide(straight) + 1 >= distanceToGuide(edge)) {
      best = i;
      leg = straight;
    }
    skipped += pointDistance(edge.start, edge.end);
  }
  if (best == 0) return;
  way[best].edge = setSegmentEnd(way[best].edge, true, leg.end);
  way[best - 1].edge = leg;
  way.erase(way.begin(), way.begin() + static_cast<ptrdiff_t>(best) - 1);
}

// Without a side to keep to, the route takes the given one, and the guide is crossed at its vias where the
// new end lies on the other one.
followed_route_t routeBeside(search_t& search, std::vector<guide_track_t>& guide, item_t& newStart,
                             item_t* newEnd, route_side_t side, bool mayCross, bool joinsSoon,
                             make_room_t makeRoom) {
  const int vias = countVias(guide);
  const bool crosses =
      mayCross && newEnd && vias > 0 && sideOf(referencePoint(*newEnd), guide.back().edge) != side;
  chooseSides(guide, side, crosses ? vias - (vias % 2 == 0) : 0);

  route_ends_t ends{referencePoint(newStart), {}, joinsSoon};
  if (newEnd) ends.end = referencePoint(*newEnd);
  net_t& net = *newStart.net();
  route_segments_t segments = offsetRouteAlong(search.design, net, guide, ends);
  if (newEnd) endOnPad(segments, *newEnd);
  turnRound(segments);
  endOnPad(segments, newStart);
  turnRound(segments);
  if (joinsSoon && !segments.empty()) {
    beginBesidePin(segments, guide);
    turnRound(segments);
    beginBesidePin(segments, guide);
    turnRound(segments);
  }
  putViasOnGrid(segments, search.design.rules.viaGrid);
  if (joinsSoon) keepToAngle(segments, search.design.options.angle);
  followed_route_t route{buildFollowedRoute(search, net, segments, &newStart, newEnd, makeRoom)};
  const auto first = std::ranges::find_if(route.items, [&](const item_t* item) {
    return isTrack(item->kind) && contactSide(*item, newStart) != NOT_ATTACHED;
  });
  if (first != route.items.end()) route.firstTrack = *first;
  return route;
}

}  // namespace

followed_route_t followGuideRoute(search_t& search, item_t& guideStart, item_t& guideRoot, item_t& newStart,
                                  make_room_t makeRoom) {
  const deferred_delete_t deferred(search.design);
  rerootAtItem(search.design, guideRoot);
  const item_t& guideEnd = followChainToBranch(guideStart);
  std::vector<guide_track_t> guide = guideBetween(guideStart, guideEnd);
  if (guide.empty()) return {};
  dropStubs(guide);
  const nearest_track_t nearest = nearestTrack(guide, referencePoint(newStart));
  const route_side_t side = sideOf(referencePoint(newStart), nearest.track->edge);
  item_t* newEnd = findNewEnd(guideEnd, guide, newStart, side, countVias(guide) > 0, nearest.distance);
  return routeBeside(search, guide, newStart, newEnd, side, true, false, makeRoom);
}

followed_route_t followGuideBetween(search_t& search, item_t& guideRoot, item_t& guideEnd, item_t& newStart,
                                    item_t& newEnd, std::optional<route_side_t> keepTo) {
  const deferred_delete_t deferred(search.design);
  rerootAtItem(search.design, guideRoot);
  std::vector<guide_track_t> guide = guideBetween(guideRoot, guideEnd);
  if (guide.empty()) return {};
  dropStubs(guide);
  const point_t from = referencePoint(newStart);
  const route_side_t side = keepTo.value_or(sideOf(from, nearestTrack(guide, from).track->edge));
  return routeBeside(search, guide, newStart, &newEnd, side, !keepTo, true, make_room_t::no);
}

// --- The new route ---

namespace {

bool canChangeLayer(const design_t& design, const net_t& net, int from, int to) {
  const layer_span_t span = singleViaSpan(design, from, to);
  return !span.empty() && viaPadstackForSpan(design, net, span);
}

// Empty when the net has no via where it needs one.
path_t segmentsToPathRecords(const design_t& design, const net_t& net, const route_segments_t& segments) {
  path_t path;
  layer_t layer = 0;
  for (const route_segment_t& segment : segments) {
    if (segment.edge.start == segment.edge.end) continue;
    if (!path.empty() && segment.layer != layer) {
      if (!canChangeLayer(design, net, layer, segment.layer)) return {};
      path.push_back(path_record_t::viaOf(segment.edge.start, spanOf(layer, segment.layer)));
    }
    path.push_back(path_record_t::trackOf(segment.edge, segment.layer));
    layer = segment.layer;
  }
  std::ranges::reverse(path);
  return path;
}

// Connections do not end on areas: a net that has nothing else gets a junction on one.
item_t* anyPointItem(design_t& design, const net_t& net, point_t near) {
  if (!net.root) return nullptr;
  for (item_t* item = net.root; item; item = nextItemOfNet(*item))
    if (isPointItem(item->kind)) return item;
  return &junctionOnArea(design, *net.root, near);
}

item_t& startOwnGroup(design_t& design, net_t& net, point_t at, int layer) {
  item_t* root = anyPointItem(design, net, at);
  group_t* group = newGroup(net);
  item_t* junction = createJunction(design, group, at, layer);
  group->root = junction;
  addItemToDesign(design, *junction);
  if (root)
    addItemToDesign(design, *createConnectionItem(design, root, junction));
  else
    net.root = junction;
  return *junction;
}

// Without an end: hangs the items from the start and ends them with a junction.
void linkOpenRoute(design_t& design, item_t& start, const std::vector<item_t*>& items, point_t end) {
  item_t* last = &start;
  for (item_t* item : items) {
    linkItems(*last, *item);
    last = item;
  }
  item_t* junction = createJunction(design, start.group, end, last->layers.low);
  addItemToDesign(design, *junction);
  const bool isRing = end == referencePoint(start) && layerSpansOverlap(start, *junction);
  if (isRing) linkItems(start, *junction);
  linkItems(*last, *junction);
}

void resolveItems(std::vector<item_t*>& items) {
  std::vector<item_t*> resolved;
  for (item_t* item : items) {
    item_t* now = resolveReplacedItem(item);
    if (now && isRouting(now->kind) && (resolved.empty() || resolved.back() != now)) resolved.push_back(now);
  }
  items = std::move(resolved);
}

}  // namespace

std::vector<item_t*> buildFollowedRoute(search_t& search, net_t& net, const route_segments_t& segments,
                                        item_t* from, item_t* to, make_room_t makeRoom) {
  design_t& design = search.design;
  const deferred_delete_t deferred(design);
  const path_t path = segmentsToPathRecords(design, net, segments);
  if (path.empty()) return {};
  const path_record_t &first = path.back(), &last = path.front();
  const point_t start = first.edge.start, end = last.edge.end;

  // Copper can only join a pad on a layer where the pad has some.
  if (from && referencePoint(*from) != start) from = nullptr;
  if ((from && !itemRoutableOnLayer(design, *from, first.layer)) ||
      (to && !itemRoutableOnLayer(design, *to, last.layer)))
    return {};
  const auto hasRoom = [&](item_t* item, int layer) {
    return !item || !layerPartNeeded(design, *item, layer) || addPadLayerChecked(search.push, *item, layer);
  };
  if (!hasRoom(from, first.layer) || !hasRoom(to, last.layer)) {
    if (from) syncItemLayerParts(design, *from);
    return {};
  }

  item_t& root = from ? *from : startOwnGroup(design, net, start, first.layer);
  std::vector<item_t*> items = pathToItems(search, path, *root.group, true);
  if (to)
    insertPathItems(design, root, *to, start, end, items);
  else
    linkOpenRoute(design, root, items, end);

  if (makeRoom == make_room_t::yes && !items.empty()) {
    const shielded_nets_t shielded(design, net);
    pushAroundRoute(search.push, items, from, to, items.front(), to ? items.back() : nullptr);
    if (!from && !items.empty()) stripDanglingInGroup(design, *items.front()->group);
    resolveItems(items);
    if (!items.empty()) tidyNetJunctions(design, *items.front()->group);
    resolveItems(items);
  }
  return items;
}

bool unrouteConflicts(design_t& design, const std::vector<item_t*>& items) {
  const deferred_delete_t deferred(design);
  bool found = false;
  for (item_t* item : items) {
    if (isDeleted(*item)) continue;
    const bool isEmpty = isTrack(item->kind) && asTrack(*item).width == 0;
    if (!isEmpty && (design.options.errors || itemIsClear(design, *item, NEW_ROUTING))) continue;
    unrouteItem(design, *item);
    found = true;
  }
  return found;
}

}  // namespace kavit
