#include "router/pairs/offset_route.h"

#include <algorithm>
#include <cmath>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/edge.h"
#include "geometry/grid.h"
#include "geometry/intersect.h"
#include "geometry/line_equation.h"

namespace kavit {

double distanceToEdge(point_t point, const edge_t& edge) {
  if (edge.isLine()) return lineSideValue(point, segmentLineEquation(edge));
  const arc_t arc = arcFromSegment(edge);
  const double outwards = std::hypot(point.x - arc.centre.x, point.y - arc.centre.y) - arcRecordRadius(arc);
  return arc.clockwise ? -outwards : outwards;
}

namespace {

coord_t halfOf(coord_t size) {
  return (size + 1) / 2;
}

coord_t halfNewWidth(const design_t& design, const net_t& net, int layer) {
  return halfOf(netTrackWidth(design, net, layer, design.options.widthType));
}

// From centre line to centre line.
coord_t ruleDistance(const design_t& design, const net_t& net, const item_t& track) {
  const int layer = track.layers.low;
  const coord_t widths = netTrackWidth(design, net, layer, design.options.widthType) + asTrack(track).width;
  return gridAbove(halfOf(widths) + spacingBetween(design, track.kind, &net, track.kind, track.net(), layer),
                   design.rules.trackGrid);
}

bool turnsBack(const edge_t& before, const edge_t& after) {
  const real_point_t in = edgeStartTangent(reverseEdge(before)), out = edgeStartTangent(after);
  return in.x * out.x + in.y * out.y > 0;
}

class offset_way_t {
 public:
  offset_way_t(const design_t& design, const net_t& net)
      : design_(design), net_(net), area_(routingAreaBox(design)) {}

  void add(const guide_track_t& guide, coord_t distance) {
    const edge_t& edge = guide.edge;
    if (edge.isCircle() || edge.start == edge.end) return;
    const bool towardsCentre = edge.isArc() && (edge.blg < 0) == (distance > 0);
    if (towardsCentre && edgeRadius(edge) <= std::abs(distance)) return;

    widest_ = std::max(widest_, std::abs(distance));
    const layer_t layer = guide.track->layers.low;
    const step_t step{offsetEdge(edge, edge.blg < 0 ? -distance : distance), edge, distance};
    edge_t moved = step.moved;
    if (!segments_.empty()) join(step, moved, guide);
    segments_.push_back({moved, layer});
    last_ = step;
  }

  // Leads the ends to where they belong.
  route_segments_t finish(const route_ends_t& ends) {
    if (segments_.empty()) return {};
    if (ends.start) {
      route_segment_t& first = segments_.front();
      const point_t turn = turnTowards(*ends.start, first.edge, true);
      first.edge = cutWay(first.edge, true, turn);
      if (turn != *ends.start)
        segments_.insert(segments_.begin(), {lineSegment(*ends.start, turn), first.layer});
    }
    if (ends.end) {
      route_segment_t& last = segments_.back();
      const point_t turn = turnTowards(*ends.end, last.edge, false);
      last.edge = cutWay(last.edge, false, turn);
      if (turn != *ends.end) segments_.push_back({lineSegment(turn, *ends.end), last.layer});
    }
    removeRouteLoops(segments_, ends.isRing ? 4 * widest_ : MAXCOORD);
    return std::move(segments_);
  }

 private:
  // A track of the guide, and its edge at full length beside it.
  struct step_t {
    edge_t moved, guide;
    coord_t distance = 0;
  };

  static bool isAhead(point_t point, const edge_t& edge) {
    constexpr double ROUNDING = 2;
    return edge.start != edge.end && std::abs(distanceToEdge(point, edge)) <= ROUNDING;
  }

  // Where an edge is left for a point: right beside it, unless that lies beyond the edge's other end.
  static point_t turnTowards(point_t point, const edge_t& edge, bool atStart) {
    if (isAhead(point, edge)) return point;
    const point_t near = atStart ? edge.start : edge.end, far = atStart ? edge.end : edge.start;
    if (!edge.isLine() || near == far) return near;
    const point_t beside = footOnLineThrough(point, near, far);
    const bool isOnTheWay = (int64_t{beside.x} - far.x) * (int64_t{near.x} - far.x) +
                                (int64_t{beside.y} - far.y) * (int64_t{near.y} - far.y) >
                            0;
    return isOnTheWay ? beside : near;
  }

  // Where the way can turn from one track to the next.
  std::optional<point_t> cornerTo(const step_t& next) const {
    constexpr coord_t CLOSE_ENDS = 100;
    const edge_t &before = last_.moved, &after = next.moved;
    if ((before.isArc() || after.isArc()) && pointDistance(before.end, after.start) < CLOSE_ENDS)
      return after.start;
    // Tracks that hardly turn would meet far away when they run at different distances.
    const int64_t farthest = 10 * (std::abs(int64_t{last_.distance}) + std::abs(int64_t{next.distance}));
    const intersection_t meeting = intersectEdgeCarriers(before, after);
    std::optional<point_t> corner;
    for (int i = 0; i < meeting.count; ++i) {
      const point_t point = meeting.points[static_cast<size_t>(i)];
      if (!pointInBox(point, area_) || pointDistance(point, next.guide.start) > farthest) continue;
      if (!corner || pointDistance(point, before.end) < pointDistance(*corner, before.end)) corner = point;
    }
    return corner;
  }

  void join(const step_t& next, edge_t& moved, const guide_track_t& guide) {
    edge_t& before = segments_.back().edge;
    if (const std::optional<point_t> corner = cornerTo(next)) {
      before = cutWay(before, false, *corner);
      moved = cutWay(moved, true, *corner);
      if (runsBackTo(next)) goAcrossTo(moved);
      return;
    }
    if (turnsBack(last_.guide, next.guide)) {
      const coord_t beyond = clearanceAtNode(design_, net_, guide);
      // Cut at its other end, the segment before may run the other way by now.
      edge_t past = last_.moved;
      lengthenEdge(past, false, beyond);
      before = cutWay(before, false, past.end);
      lengthenEdge(moved, true, beyond);
    }
    if (before.end != moved.start)
      segments_.push_back({lineSegment(before.end, moved.start), segments_.back().layer});
  }

  // An end far from the guide, behind a slanted track: the corner lies behind the way that comes there.
  bool runsBackTo(const step_t& next) const {
    const edge_t& before = segments_.back().edge;
    if (segments_.size() < 2 || !before.isLine() || !last_.moved.isLine() || !next.moved.isLine())
      return false;
    return std::abs(next.distance) > 2 * std::abs(last_.distance) && turnsBack(last_.moved, before);
  }
  void goAcrossTo(edge_t& moved) {
    segments_.pop_back();
    const route_segment_t& before = segments_.back();
    moved.start = footOnLineThrough(before.edge.end, moved.start, moved.end);
    segments_.push_back({lineSegment(before.edge.end, moved.start), before.layer});
  }

  const design_t& design_;
  const net_t& net_;
  box_t area_;
  route_segments_t segments_;
  step_t last_;
  coord_t widest_ = 0;  // distance so far
};

}  // namespace

coord_t clearanceAtNode(const design_t& design, const net_t& net, const guide_track_t& guide) {
  const int layer = guide.track->layers.low;
  const bool isPad = guide.node && isPadKind(guide.node->kind);
  const item_kind_t kind = isPad ? guide.node->kind : guide.track->kind;
  coord_t size = asTrack(*guide.track).width;
  if (isPad) {
    const box_t& box = guide.node->box;
    size = std::max(box.ur.x - box.ll.x, box.ur.y - box.ll.y);
  }
  return gridAbove(halfOf(size) + halfNewWidth(design, net, layer) +
                       spacingBetween(design, guide.track->kind, &net, kind, guide.track->net(), layer),
                   design.rules.trackGrid);
}

namespace {

// Ends that lie far from the track: the way comes near as soon as it is past the pins, and leaves again
// before the next ones. False where nothing is far, or the track is too short for that.
bool comeNearBetween(const design_t& design, const net_t& net, offset_way_t& way, const guide_track_t& guide,
                     coord_t near, coord_t atStart, coord_t atEnd) {
  const bool startsFar = std::abs(atStart) > 2 * std::abs(near),
             endsFar = std::abs(atEnd) > 2 * std::abs(near);
  if (!guide.edge.isLine() || (!startsFar && !endsFar)) return false;
  const auto past = [&](const item_t* pin) {
    return clearanceAtNode(design, net, {guide.track, guide.edge, pin});
  };
  const coord_t before = startsFar ? past(guide.node) : 0,
                after = endsFar ? past(guide.track->end.first()) : 0;
  if (pointDistance(guide.edge.start, guide.edge.end) <= 2 * (before + after)) return false;

  edge_t between = guide.edge;
  lengthenEdge(between, true, -before);
  lengthenEdge(between, false, -after);
  if (startsFar) way.add({guide.track, {guide.edge.start, between.start}, guide.node, guide.side}, atStart);
  way.add({guide.track, between, nullptr, guide.side}, !startsFar ? atStart : endsFar ? near : atEnd);
  if (endsFar) way.add({guide.track, {between.end, guide.edge.end}, nullptr, guide.side}, atEnd);
  return true;
}

}  // namespace

route_segments_t offsetRouteAlong(const design_t& design, const net_t& net,
                                  const std::vector<guide_track_t>& guide, const route_ends_t& ends) {
  offset_way_t way(design, net);
  for (size_t i = 0; i < guide.size(); ++i) {
    const guide_track_t& track = guide[i];
    const coord_t distance = ruleDistance(design, net, *track.track);
    const coord_t near = static_cast<coord_t>(track.side) * distance;
    const auto through = [&](point_t point) {
      const coord_t own = toCoord(distanceToEdge(point, track.edge));
      return own * static_cast<coord_t>(track.side) >= distance ? own : near;
    };
    const bool isFirst = i == 0 && ends.start, isLast = i + 1 == guide.size() && ends.end;
    if (ends.joinsSoon &&
        comeNearBetween(design, net, way, track, near, isFirst ? through(*ends.start) : near,
                        isLast ? through(*ends.end) : near))
      continue;
    if (isFirst && isLast && track.edge.isLine()) {
      // One track beside which both ends lie: the way changes over in the middle.
      const point_t middle = segmentMidpoint(track.edge.start, track.edge.end);
      const coord_t first = through(*ends.start), last = through(*ends.end);
      guide_track_t half = track;
      if (first != last) {
        half.edge.end = middle;
        way.add(half, first);
        half = {track.track, {middle, track.edge.end}, nullptr, track.side};
      }
      way.add(half, last);
    } else if (isFirst || isLast) {
      way.add(track, through(isFirst ? *ends.start : *ends.end));
    } else {
      way.add(track, near);
    }
  }
  return way.finish(ends);
}

}  // namespace kavit
