/*
 * Measures the clearance between two items by pairing the records that carry their shapes and
 * looking for the narrowest gap. A pair object holds both items during one query, so shortened
 * centre lines and the test for lying outside a boundary are worked out at most once in it. One
 * entry point collects figures layer by layer; another stops at the first pair that falls short
 * and tries boxes before exact shapes. Both judge a shortage by the same tolerance.
 */
#include "design/measuring/separation.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "design/design.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/outline_gap.h"
#include "design/measuring/pad_cover.h"
#include "geometry/edge.h"
#include "geometry/nearest_point.h"
#include "geometry/shape.h"

namespace kavit {

namespace {

// Shorter by this much is still accepted where there is a gap at all: figures are rounded.
constexpr coord_t FORGIVEN = 9;

// With a rule of 100 a gap of 91 passes, because 9 is missing, and 90 is short. Touching copper
// gets no such allowance: 0 against a rule of 5 is short. A rule of 0 accepts 0 but not -1.
bool isShort(coord_t actual, int64_t required) {
  const int64_t missing = required - actual;
  return missing > 0 && (actual <= 0 || missing > FORGIVEN);
}

// Whether the boxes alone show that the copper in them keeps the distance.
bool boxesKeepDistance(const box_t& a, const box_t& b, int64_t distance) {
  // The floor sends boxes that overlap or nearly touch to the exact measurement even when the rule
  // is 0.
  const int64_t least = std::max<int64_t>(distance, FORGIVEN);
  const int64_t dx = std::max(int64_t{a.ll.x} - b.ur.x, int64_t{b.ll.x} - a.ur.x);
  const int64_t dy = std::max(int64_t{a.ll.y} - b.ur.y, int64_t{b.ll.y} - a.ur.y);
  if (dx >= least || dy >= least) return true;
  // Boxes that lie diagonally are judged by their corners: dx 30 and dy 40 give 2500, enough for a
  // distance of 50 though neither figure is alone.
  return dx > 0 && dy > 0 && dx * dx + dy * dy >= least * least;
}

placed_outlines_t outlinesOf(const item_part_t& part, const item_part_t& other) {
  if (isPadKind(part.kind) || isBoundary(part.kind)) {
    if (!part.ownsShape || !part.shape) return {};
    const point_t position = isPadKind(part.kind) ? asPad(*part.item).position : point_t{};
    return {{&part.shape->outline, 1}, {}, position};
  }
  if (!isArea(part.kind)) return {};
  const area_item_t& area = asArea(*part.item);
  const net_t* net = area.net();
  const bool isOfOneNet = net && !net->isUnassigned() && net == other.item->net();
  // Towards its own net an area leaves out its leading outlines. The runs list outlines first and
  // holes after, so dropping as many from their front keeps them matched: with 5 outlines and 2
  // islands, the runs of the first hole move from index 5 to 3, where hole(0) looks.
  const size_t unseen = isOfOneNet ? area.islands : 0;
  return {std::span(area.outline).subspan(unseen),
          area.holes,
          {},
          std::span(area.runs).subspan(unseen),
          area.islands - unseen};
}

bool runsAlongAxis(const edge_t& edge) {
  return edge.isLine() && (edge.start.x == edge.end.x || edge.start.y == edge.end.y);
}

// Two items whose records are measured against each other. Tracks are taken without what lies behind the
// pads, vias and narrower tracks at their ends, found once and only when a record comes into question. Where
// that touches anything but their own net it counts all the same.
class measured_pair_t {
 public:
  // Records passed later as `a` must belong to the first item, since centre line and width are
  // picked by position. Presetting outside_ makes startsOutside answer false without looking.
  measured_pair_t(const item_t& a, const item_t& b, bool mayLieBeside = false) : first_{a}, second_{b} {
    if (mayLieBeside) outside_ = false;
  }

  // Counts all copper, also what sticks out behind an end on the own net.
  bool touches(const item_part_t& a, const item_part_t& b) {
    return measureWith(&side_t::wholeLine, a, b, 0, NO_DISTANCE).distance <= 0;
  }

  // Distances from `enough` on need not be exact.
  outline_gap_t measure(const item_part_t& a, const item_part_t& b, int corner,
                        coord_t enough = NO_DISTANCE) {
    // A gap of 50 between shortened lines stands when the whole tracks are 20 apart, but when they
    // are 5 apart the 5 is returned, so that contact behind an end still counts. The second
    // measurement is exact because it is compared with the first.
    const outline_gap_t gap = measureWith(&side_t::line, a, b, corner, enough);
    if (!mayTouchBehindEnds()) return gap;
    const outline_gap_t whole = measureWith(&side_t::wholeLine, a, b, corner, NO_DISTANCE);
    // What is shortened is never closer than the whole, though a rounded arc may seem so.
    return whole.distance <= FORGIVEN || whole.distance > gap.distance ? whole : gap;
  }

  coord_t distance(const item_part_t& a, const item_part_t& b, coord_t enough) {
    if (isTrack(a.kind) && isTrack(b.kind) && !mayTouchBehindEnds()) {
      if (!first_.line() || !second_.line()) return NO_DISTANCE;
      if (runsAlongAxis(*first_.line()) && runsAlongAxis(*second_.line()))
        return levelDistance(*first_.line(), *second_.line()) - (first_.width() + second_.width()) / 2;
    }
    return measure(a, b, 0, enough).distance;
  }

  // A track that begins outside the boundary it is measured against, or a via that stands there.
  bool startsOutside() {
    if (!outside_) outside_ = startsOutside(first_, second_) || startsOutside(second_, first_);
    return *outside_;
  }

 private:
  struct side_t {
    const item_t& item;
    std::optional<edge_t> shortened = std::nullopt;
    bool known = false;

    // Having no line left is a valid answer, hence the separate flag: without it such a track
    // would be shortened anew at each call.
    const edge_t* line() {
      if (!known) shortened = trackBackoff(item);
      known = true;
      return shortened ? &*shortened : nullptr;
    }
    const edge_t* wholeLine() { return &asTrack(item).edge; }
    coord_t width() const { return asTrack(item).width; }
    // The reversed edge is compared as well, so a line that comes back with its ends exchanged
    // does not count as shortened.
    bool isBackedOff() {
      return isTrack(item.kind) &&
             (!line() || (*line() != *wholeLine() && *line() != reverseEdge(*wholeLine())));
    }
  };

  bool mayTouchBehindEnds() {
    return first_.item.net() != second_.item.net() && (first_.isBackedOff() || second_.isBackedOff());
  }

  outline_gap_t measureWith(const edge_t* (side_t::*lineOf)(), const item_part_t& a, const item_part_t& b,
                            int corner, coord_t enough) {
    const bool trackA = isTrack(a.kind), trackB = isTrack(b.kind);
    if (!trackA && !trackB)
      return noneOutside(outlinesGap(outlinesOf(a, b), outlinesOf(b, a), corner, enough));
    const edge_t *lineA = trackA ? (first_.*lineOf)() : nullptr,
                 *lineB = trackB ? (second_.*lineOf)() : nullptr;
    // A track with no line left yields the default gap, whose NO_DISTANCE lets it pass as apart.
    if ((trackA && !lineA) || (trackB && !lineB)) return {};
    if (trackA && trackB) return edgeEdgeSeparation(*lineA, first_.width(), *lineB, second_.width());
    outline_gap_t gap = trackA ? trackOutlinesGap(*lineA, first_.width(), outlinesOf(b, a), corner, enough)
                               : trackOutlinesGap(*lineB, second_.width(), outlinesOf(a, b), corner, enough);
    // The track's edge is named first in the gap, so the edges are exchanged when the track is
    // `b`.
    if (trackB) std::swap(gap.first, gap.second);
    return noneOutside(gap);
  }

  outline_gap_t noneOutside(outline_gap_t gap) {
    // A track wholly outside a boundary has a positive distance to it and would seem to keep the
    // rule. The -1 makes isShort true even for a rule of 0, and start_ becomes the place reported.
    if (gap.distance < 0 || !startsOutside()) return gap;
    gap.distance = -1;
    gap.lines = {0, start_, start_};
    return gap;
  }

  bool startsOutside(side_t& side, const side_t& boundary) {
    if (!isBoundary(boundary.item.kind)) return false;
    const bool isVia = side.item.kind == item_kind_t::via;
    if (!isVia && (!isTrack(side.item.kind) || !side.line())) return false;
    const area_item_t& area = asArea(boundary.item);
    // start_ is written before the answer is known and has a meaning only after a true result. A
    // point exactly on the outline is not outside.
    start_ = isVia ? asPad(side.item).position : side.line()->start;
    return pointOutlinesDistance(start_, area.outline, area.holes) > 0;
  }

  // Between lines along the axes, which are boxes without width.
  static coord_t levelDistance(const edge_t& a, const edge_t& b) {
    // A line along an axis fills its box exactly, so the distance between the boxes is that
    // between the lines: offsets of 30 and 40 give 50.
    const box_t p = boxOfTwoPoints(a.start, a.end), q = boxOfTwoPoints(b.start, b.end);
    const coord_t dx = std::max({0, p.ll.x - q.ur.x, q.ll.x - p.ur.x});
    const coord_t dy = std::max({0, p.ll.y - q.ur.y, q.ll.y - p.ur.y});
    return dx == 0 || dy == 0 ? std::max(dx, dy) : pointDistance({0, 0}, {dx, dy});
  }

  side_t first_, second_;
  std::optional<bool> outside_;
  point_t start_;  // of what is outside
};

// The records that carry the shape of which this one is a part.
template <class Visitor>
bool forEachShapeOf(item_part_t& part, Visitor&& visit) {
  if (part.ownsShape) return visit(part);
  if (part.shapeOwner) return visit(*part.shapeOwner);
  return forEachShapePart(*part.item, visit);
}

// Pairs of records that share a layer, until visit returns true.
template <class Visitor>
bool forEachPair(item_part_t& a, item_t& b, Visitor&& visit) {
  return forEachShapeOf(a, [&](item_part_t& first) {
    return first.layers.meets(b.layers) && forEachShapePart(b, [&](item_part_t& second) {
             return first.layers.meets(second.layers) && visit(first, second);
           });
  });
}

template <class Visitor>
void forEachLayer(const layer_table_t& layers, layer_span_t span, Visitor&& visit) {
  for (int layer = span.low; layer <= span.high; ++layer)
    if (layers[layer].present) visit(static_cast<size_t>(layer));
}

}  // namespace

item_gap_t itemSeparation(const item_part_t& a, const item_part_t& b, int corner, coord_t enough) {
  const outline_gap_t gap = measured_pair_t(*a.item, *b.item).measure(a, b, corner, enough);
  return {gap.distance, gap.middle(), gap.first, gap.second};
}

bool copperTouches(const item_t& item, const item_part_t& shape) {
  return forEachShapePart(item, [&](const item_part_t& part) {
    return (!isPadKind(part.kind) || holdsCopper(part)) && part.layers.meets(shape.layers) &&
           measured_pair_t(item, *shape.item).touches(part, shape);
  });
}

coord_t pointItemDistance(point_t point, const item_t& item) {
  switch (item.kind) {
    case item_kind_t::junction:
    case item_kind_t::error_letter:
      return pointDistance(point, item.box.ll);
    case item_kind_t::connection: {
      const line_t line = itemCentreLine(item);
      return pointSegmentDistance(point, line.start, line.end);
    }
    case item_kind_t::pad:
    case item_kind_t::bond_pad:
    case item_kind_t::via: {
      const point_t relative = pointDelta(asPad(item).position, point);
      coord_t least = NO_DISTANCE;
      const auto measure = [&](const item_part_t& part) {
        if (part.ownsShape && part.shape)
          least = std::min(least, pointEdgesDistance(relative, part.shape->outline));
      };
      measure(item);
      for (const item_part_t* part : item.parts) measure(*part);
      return least;
    }
    default:
      break;
  }
  if (isTrack(item.kind)) return pointEdgeDistance(point, asTrack(item).edge) - asTrack(item).width / 2;
  if (!isArea(item.kind)) return NO_DISTANCE;
  const coord_t distance = pointOutlinesDistance(point, asArea(item).outline, asArea(item).holes);
  // For a boundary a point 30 inside and one 30 outside both give 30; for other areas the inside
  // point gives 0.
  return isBoundary(item.kind) ? std::abs(distance) : std::max(distance, 0);
}

point_t nearestOutlinePoint(point_t point, const item_t& area) {
  const area_item_t& shape = asArea(area);
  if (pointOutlinesDistance(point, shape.outline, shape.holes) <= 0) return point;
  // The point is known not to lie on the area, so if the outline without its holes encloses it, it
  // is in a hole and the nearest edge is sought among the holes.
  const bool inHole = pointOutlinesDistance(point, shape.outline, {}) < 0;
  return nearestPointOnOutlines(inHole ? shape.holes : shape.outline, point);
}

bool measureSeparation(const design_t& design, item_part_t& a, item_t& b, separation_t& result, int factor) {
  const layer_table_t& layers = design.layers;
  // Entries beyond the last layer of the table keep what they held before, so readers must stop
  // there.
  const size_t count = size_t{layers.last} + 1;
  result.other = &b;
  result.bondLength = false;
  std::fill_n(result.required.begin(), count, NEVER_INTERACT);
  std::fill_n(result.actual.begin(), count, NO_DISTANCE);
  std::fill_n(result.point.begin(), count, point_t{});

  const layer_span_t common = a.layers.clippedTo(b.layers).clippedTo(layers.range());
  // Items that do not interact keep NEVER_INTERACT as their rule but are still measured below.
  if (itemsInteract(a, b)) {
    forEachLayer(layers, common, [&](size_t layer) {
      result.required[layer] = spacingBetween(design, a, b, static_cast<int>(layer));
    });
  }

  measured_pair_t pair(*a.item, b);
  forEachPair(a, b, [&](item_part_t& first, item_part_t& second) {
    const outline_gap_t gap = pair.measure(first, second, 0);
    const point_t middle = gap.middle();
    forEachLayer(layers, first.layers.clippedTo(second.layers).clippedTo(common), [&](size_t layer) {
      if (gap.distance >= result.actual[layer]) return;
      result.actual[layer] = gap.distance;
      result.point[layer] = middle;
    });
    return false;
  });

  bool separated = true;
  forEachLayer(layers, common, [&](size_t layer) {
    const int64_t required = int64_t{result.required[layer]} * factor;
    if (required < 0 || result.actual[layer] >= required) return;
    // A forgiven shortage is lifted to the rule so that figures and verdict agree: against 100, an
    // actual 93 is recorded as 100, while 90 stays and makes the result false.
    if (isShort(result.actual[layer], required))
      separated = false;
    else
      result.actual[layer] = static_cast<coord_t>(required);
  });
  return separated;
}

namespace {

bool keepDistance(const design_t& design, item_part_t& a, item_t& b, int factor, bool mayLieBeside) {
  measured_pair_t pair(*a.item, b, mayLieBeside);
  layer_span_t span;  // the same for all edges of an outline, of which there may be thousands
  coord_t spacing = 0;
  return !forEachPair(a, b, [&](item_part_t& first, item_part_t& second) {
    if (const layer_span_t common = first.layers.clippedTo(second.layers); common != span) {
      span = common;
      spacing = spacingInSpan(design, a, b, span);
    }
    if (spacing < 0) return false;
    const coord_t required = static_cast<coord_t>(std::min(int64_t{spacing} * factor, int64_t{NO_DISTANCE}));
    // Boxes alone cannot settle a track that starts outside a boundary, since far from the outline
    // it would pass. Such a pair goes on to the measurement and comes back as -1.
    if (boxesKeepDistance(first.box, second.box, required) && !pair.startsOutside()) return false;
    return isShort(pair.distance(first, second, required), required);
  });
}

// A track that is too close to a boundary only where it lies on its own pads.
bool padsReachToBoundary(const design_t& design, const item_t& item, item_t& boundary, int factor,
                         bool mayLieBeside) {
  if (!isTrack(item.kind) || !isBoundary(boundary.kind)) return false;
  const track_item_t& track = asTrack(item);
  const std::optional<edge_t> beyond = trackBeyondPads(design, track);
  if (!beyond) return true;
  // Nothing was cut off, as with an arc, so the failed test of the whole track stands. Otherwise
  // the rest is measured as a temporary track.
  if (*beyond == track.edge) return false;
  track_item_t rest = looseTrack(*beyond, track.width, track.layers, track.group);
  return keepDistance(design, rest, boundary, factor, mayLieBeside);
}

}  // namespace

bool itemsSeparated(const design_t& design, item_part_t& a, item_t& b, int factor, bool mayLieBeside) {
  // The pad tests run only after the plain test has failed, so they can turn a shortage into a
  // pass but not the reverse. Both orders are tried because either item may be the track.
  return !itemsInteract(a, b) || keepDistance(design, a, b, factor, mayLieBeside) ||
         padsReachToBoundary(design, *a.item, b, factor, mayLieBeside) ||
         padsReachToBoundary(design, b, *a.item, factor, mayLieBeside);
}

}  // namespace kavit
