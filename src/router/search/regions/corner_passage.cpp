/*
 * Finds a straight slanted track between two obstacles that meet at a region's corner and returns
 * the boxes where it starts and ends. cornerPassage turns away the pairs it does not handle and
 * makes a finder for each other call. The finder takes two round pads as discs and other pairs by
 * the edges that face each other, and turns to the narrowest gap when an area is involved and
 * nothing else was found. Tracks are worked out in a mirrored picture, so points are mirrored back
 * before the board is asked.
 */
#include "router/search/regions/corner_passage.h"

#include <cmath>
#include <cstdlib>
#include <numbers>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/measuring/outline_gap.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "router/search/crossing_prices.h"
#include "router/search/node_store.h"
#include "router/search/search.h"

namespace kavit {

namespace {

constexpr int16_t HALF_CIRCLE = 16383;
constexpr double NO_SLOPE = 0.0001;
constexpr coord_t SHORTEST_GUIDE = 10;
constexpr int MOST_STEPS_PAST = 12;  // of a track's width

// All corners are worked out as if they were the lower left one: the track then runs down to the left. What
// is mirrored once is mirrored back the same way.
struct mirror_t {
  bool x, y;

  explicit mirror_t(int corner) : x(corner & RIGHT), y(corner & TOP) {}
  point_t operator()(point_t p) const { return {x ? -p.x : p.x, y ? -p.y : p.y}; }
  box_t operator()(const box_t& box) const { return boxOfTwoPoints((*this)(box.ll), (*this)(box.ur)); }
};

struct disc_t {
  point_t centre;
  coord_t radius = 0;  // with the spacing
  coord_t spacing = 0;
};

// A straight line that is not level, and the points on it.
struct slant_t {
  double slope, intercept;
  point_t atX(coord_t x) const { return {x, toCoord(slope * x + intercept)}; }
  point_t atY(coord_t y) const { return {toCoord((y - intercept) / slope), y}; }
};

// The record whose shape an obstacle's box belongs to.
const item_part_t& shapeRecord(const item_part_t& part) {
  // A pad record without a shape of its own goes first to the record named as the owner, and only
  // then to the pad itself.
  if (!isPadKind(part.kind) || part.ownsShape) return part.ownsShape ? part : *part.item;
  return part.shapeOwner ? *part.shapeOwner : *part.item;
}

// Gives a disc only for a pad whose outline is one full circle; other shapes have to go by their
// edges. Copper of radius 40 with a spacing of 20 becomes a disc of radius 60.
std::optional<disc_t> roundCopper(const item_part_t& part, coord_t spacing) {
  const item_part_t& record = shapeRecord(part);
  if (!isPadKind(part.kind) || !record.shape || record.shape->outline.size() != 1 ||
      !record.shape->outline.front().isCircle())
    return std::nullopt;
  const circle_t circle = circleFromSegment(record.shape->outline.front());
  const point_t position = referencePoint(*part.item);
  return disc_t{
      {circle.centre.x + position.x, circle.centre.y + position.y}, circle.radius + spacing, spacing};
}

class passage_finder_t {
 public:
  passage_finder_t(search_t& search, const box_t& region, int corner, int layer)
      : search_(search),
        options_(search.design.options),
        region_(region),
        corner_(corner),
        layer_(layer),
        half_(search.current.halfWidth[layer]),
        width_(search.current.fullWidth[layer]),
        mirror_(corner) {}

  // Two discs are decided by betweenDiscs alone, with no second attempt through the edges.
  // Otherwise betweenEdges comes first, though not for two records of one item or for a boundary,
  // and throughGap follows only if one of the two is an area.
  std::optional<corner_passage_t> find(const item_part_t& before, const item_part_t& after) {
    const coord_t spacingA = spacingTo(before), spacingB = spacingTo(after);
    const auto discA = roundCopper(before, spacingA), discB = roundCopper(after, spacingB);
    if (discA && discB) {
      const bool isLoose = before.fixState == fix_state_t::unfixed || after.fixState == fix_state_t::unfixed;
      if (isLoose && options_.pushing) return std::nullopt;  // what is pushed needs more room
      return betweenDiscs(*discA, *discB);
    }
    std::optional<corner_passage_t> found;
    if (before.item != after.item && !isBoundary(before.kind) && !isBoundary(after.kind))
      found = betweenEdges(before, spacingA, after, spacingB);
    if (!found && (isArea(before.kind) || isArea(after.kind)))
      found = throughGap(before, spacingA, after, spacingB);
    return found;
  }

 private:
  struct segment_t {
    point_t start, end;
  };

  coord_t spacingTo(const item_part_t& part) const {
    return std::max(0, spacingBetween(search_.design, item_kind_t::x_track, search_.current.net, part.kind,
                                      part.item->net(), layer_));
  }
  // Takes points of the mirrored picture, unlike hasRoom and isExplored, which expect a box as it
  // lies on the board.
  bool isClear(const segment_t& s) {
    return tempTrackIsOpen(search_, mirror_(s.start), mirror_(s.end), layer_);
  }

  bool isTarget(const item_t& item) const {
    return item.net() == search_.current.net && item.group && item.group->state == group_state_t::pending;
  }

  // Whether the track has room to go on where it ends.
  bool hasRoom(const box_t& end, const item_t* guide, const item_t* other = nullptr) {
    const net_t* net = search_.current.net;
    const coord_t margin = itemLayerClearance(search_.design, item_kind_t::x_track, net, layer_);
    const layer_span_t span = spanOf(layer_, layer_);
    // The query is grown by the clearance because a part outside the end box can still reach into
    // it with its spacing. A spacing box that only touches the end leaves room.
    return !search_.design.tree.visit(grownBox(end, margin), span, [&](const item_part_t& part) {
      return part.selfContained && part.item != guide && part.item != other && !isTarget(*part.item) &&
             itemBlocksRoute(search_, part, item_kind_t::x_track) &&
             boxesOverlapStrictly(spacingBox(search_, part, item_kind_t::x_track, net, layer_), end);
    });
  }
  bool isExplored(const box_t& end) {
    return search_.store->markers.tree().visit(end, spanOf(layer_, layer_), [&](const item_part_t& marker) {
      return boxesOverlapStrictly(marker.box, end);
    });
  }

  // The boxes as they lie in the mirrored picture, not grown yet.
  std::optional<corner_passage_t> passage(const box_t& start, const box_t& end, const item_t* guide,
                                          bool check = true) {
    const corner_passage_t found{mirror_(grownBox(start, half_)), mirror_(grownBox(end, half_))};
    // Markers are looked at only when there is a guide. With a half width of 50, a point at (100,
    // 200) has become a box from (50, 150) to (150, 250).
    if (check && (!hasRoom(found.end, guide) || (guide && isExplored(found.end)))) return std::nullopt;
    return found;
  }

  // --- Between two discs ---

  std::optional<corner_passage_t> betweenDiscs(disc_t a, disc_t b) {
    a.centre = mirror_(a.centre);
    b.centre = mirror_(b.centre);
    const double dx = double{1} * b.centre.x - a.centre.x, dy = double{1} * b.centre.y - a.centre.y;
    const coord_t needed = a.radius + b.radius + width_;
    // From here on a track fits straight through, on whichever line of the grid.
    const coord_t wide = needed + search_.design.rules.trackGrid;
    if (dx == 0 || dy == 0 || std::abs(dx) >= wide || std::abs(dy) >= wide) return std::nullopt;
    // The track runs down to the left, and across the line of the centres if it may.
    const double slope = dy / dx;
    // The centres must lie from upper left to lower right, or a track across their line would not
    // run down to the left. Refusing nearly level and upright lines also keeps later divisions
    // away from zero.
    if (slope > -NO_SLOPE || -1 / slope < NO_SLOPE) return std::nullopt;
    if (toCoord(distanceAcross(a, b)) < needed) return std::nullopt;
    if (auto found = besideFirst(a, b)) return found;
    return besideFirst(b, a);
  }

  // How far the centres are apart across the track.
  double distanceAcross(const disc_t& a, const disc_t& b) const {
    // With 45 degree tracks the distance counts along the diagonal that crosses the track, not
    // along the line of the centres: 30 across and 40 down give 70 / 1.414 = 49.5 instead of 50.
    if (options_.angle != 45) return pointDistanceD(a.centre, b.centre);
    const double dx = double{1} * b.centre.x - a.centre.x, dy = double{1} * b.centre.y - a.centre.y;
    return (std::abs(dx) + std::abs(dy)) / std::numbers::sqrt2;
  }

  std::optional<corner_passage_t> besideFirst(const disc_t& a, const disc_t& b) {
    const double distance = distanceAcross(a, b);
    const double room = distance - a.radius - b.radius;
    // Hugging needs the contour option and at least a's spacing left over beside the track.
    // Otherwise the line runs midway: centres 141.4 apart with radii of 60 leave a room of 21.4
    // and put it 70.7 from a.
    const bool hugs = options_.contour && room - width_ >= a.spacing;
    const double along = hugs ? a.radius + half_ + 1 : a.radius + room / 2;
    double dx = (double{1} * b.centre.x - a.centre.x) / distance;
    double dy = (double{1} * b.centre.y - a.centre.y) / distance;
    if (options_.angle == 45) {
      dx = std::copysign(1 / std::numbers::sqrt2, dx);
      dy = std::copysign(1 / std::numbers::sqrt2, dy);
    }
    // The track runs at right angles to (dx, dy), through the point `along` away from a. For
    // centres (0, 0) and (100, -100) and 70.7 that point is (50, -50), and with slope 1 the line
    // is y = x - 100.
    const double slope = -dx / dy;
    const slant_t track{slope, a.centre.y + dy * along - slope * (a.centre.x + dx * along)};
    return hugs ? huggingFirst(a, b, track, static_cast<coord_t>(along),
                               static_cast<coord_t>(distance) - static_cast<coord_t>(along))
                : throughMiddle(a, b, track);
  }

  std::optional<corner_passage_t> throughMiddle(const disc_t& a, const disc_t& b, const slant_t& track) {
    // The left one is the upper one.
    const disc_t &left = a.centre.x < b.centre.x ? a : b, &right = &left == &a ? b : a;
    // These limits keep the track's centre half a width outside the squares around the discs. With
    // centres (0, 0) and (100, -100), radii of 60, a half width of 10 and the line y = x - 100,
    // the track goes from (70, -30) to (30, -70).
    const coord_t xLeft = left.centre.x + left.radius + half_, xRight = right.centre.x - right.radius - half_;
    const coord_t yLower = right.centre.y + right.radius + half_,
                  yUpper = left.centre.y - left.radius - half_;
    point_t start = track.atY(yLower), end = track.atY(yUpper);
    if (start.x < xLeft) start = track.atX(xLeft);
    if (end.x > xRight) end = track.atX(xRight);
    if (!isClear({start, end})) return std::nullopt;
    return passage(boxOfTwoPoints({xLeft, yLower}, start), boxOfTwoPoints(end, {xRight, yUpper}), nullptr);
  }

  // Around each disc lies a square that the track touches.
  std::optional<corner_passage_t> huggingFirst(const disc_t& a, const disc_t& b, const slant_t& track,
                                               coord_t reachA, coord_t reachB) {
    const bool firstIsUpper = a.centre.y > b.centre.y;
    const point_t upper = (firstIsUpper ? a : b).centre, lower = (firstIsUpper ? b : a).centre;
    const coord_t up = firstIsUpper ? reachA : reachB, low = firstIsUpper ? reachB : reachA;
    const point_t near1 = track.atX(upper.x + up), near2 = track.atY(lower.y + low);
    const point_t far1 = track.atY(upper.y - up), far2 = track.atX(lower.x - low);
    const box_t near = boxOfTwoPoints(near1, near2), far = boxOfTwoPoints(far1, far2);
    // The outermost pair comes first. The first clear pair decides: if passage then finds no room
    // at its end, no other pair is tried.
    for (const point_t start : {near.ur, near.ll})
      for (const point_t end : {far.ll, far.ur})
        if (isClear({start, end})) return passage({start, start}, {end, end}, nullptr);
    return std::nullopt;
  }

  // --- Through the gap between any two shapes ---

  // Where boxes show no way past areas, cut-outs and the edge of the board: straight through the narrowest
  // place.
  std::optional<corner_passage_t> throughGap(const item_part_t& a, coord_t spacingA, const item_part_t& b,
                                             coord_t spacingB) {
    const std::optional<outline_gap_t> gap = gapBetween(a, spacingA, b, spacingB);
    if (!gap) return std::nullopt;
    const point_t first = mirror_(gap->lines.first), second = mirror_(gap->lines.second);
    const point_t middle = mirror_(gap->middle());
    // The differences change places because the track runs at right angles to the shortest line
    // between the shapes. A gap from (0, 0) to (30, -40) gives dx = 40, dy = 30 and a slope of
    // 0.75.
    double dx = std::abs(double{1} * second.y - first.y), dy = std::abs(double{1} * second.x - first.x);
    const bool runsLevel = dx <= NO_SLOPE * dy || dy <= NO_SLOPE * dx;
    if (runsLevel || (first.x < second.x) == (first.y < second.y)) return std::nullopt;
    if (options_.angle == 45) dx = dy = 1;
    const double slope = dy / dx, step = width_ / std::hypot(dx, dy);
    const auto start = leaveRegion({slope, middle.y - slope * middle.x});
    if (!start) return std::nullopt;
    // The check is off because room at the end is settled before this is called, and passage would
    // refuse an end among the boxes of the areas.
    const auto endAt = [&](point_t end) { return passage({*start, *start}, {end, end}, nullptr, false); };
    // A track that begins beyond the middle goes on from its start. With dx = 40, dy = 30 and a
    // width of 10 the step is 0.2, so next lies 8 to the left and 6 down.
    const point_t from = start->x < middle.x ? *start : middle,
                  next{from.x - toCoord(step * dx), from.y - toCoord(step * dy)};
    const auto past = runOn(from, next);
    if (past && isClear({*start, *past})) return endAt(*past);
    // The boxes of a slanted edge reach into the gap: the track ends among them, as far on as it can.
    const item_t *areaA = isArea(a.kind) ? a.item : nullptr, *areaB = isArea(b.kind) ? b.item : nullptr;
    // Tries 12, 6, 3 and then 1 widths on. The areas are left out of the room test, but isClear
    // still covers the whole track.
    for (int steps = MOST_STEPS_PAST; steps > 0; steps /= 2) {
      const point_t end{from.x + steps * (next.x - from.x), from.y + steps * (next.y - from.y)};
      if (hasRoom(mirror_(boxAround(end, half_)), areaA, areaB) && isClear({*start, end})) return endAt(end);
    }
    return std::nullopt;
  }

  // Where the track can begin: it lies in the region, or a track runs straight from there to it.
  std::optional<point_t> leaveRegion(const slant_t& track) {
    const box_t region = mirror_(region_);
    // A region narrower than a track shrinks to its middle line here instead of turning inside
    // out.
    const point_t inside{std::min(half_, (region.ur.x - region.ll.x) / 2),
                         std::min(half_, (region.ur.y - region.ll.y) / 2)};
    const box_t centres{{region.ll.x + inside.x, region.ll.y + inside.y},
                        {region.ur.x - inside.x, region.ur.y - inside.y}};
    // The line meets the left and the lower limit at two points, and the one nearer to the region
    // is tried first. With centres from (10, 10) to (90, 50) and y = x - 20 these are (10, -10)
    // and (30, 10); the second lies inside and needs no test.
    segment_t toX{{}, track.atX(centres.ll.x)}, toY{{}, track.atY(centres.ll.y)};
    for (segment_t* way : {&toX, &toY}) way->start = clampedPoint(way->end, centres);
    if (pointDistance(toY.start, toY.end) < pointDistance(toX.start, toX.end)) std::swap(toX, toY);
    for (const segment_t& way : {toX, toY})
      if (way.start == way.end || isClear(way)) return way.end;
    return std::nullopt;
  }

  // The narrowest place between two obstacles with their spacings, if a track fits there.
  std::optional<outline_gap_t> gapBetween(const item_part_t& a, coord_t spacingA, const item_part_t& b,
                                          coord_t spacingB) {
    const coord_t reach = 2 * (spacingA + width_ + spacingB);
    const box_t around = boxOverlap(grownBox(a.box, reach), grownBox(b.box, reach));
    if (isEmptyBox(around)) return std::nullopt;
    const std::vector<edge_t> edgesA = edgesOf(a, around), edgesB = edgesOf(b, around);
    // Edges are measured as wide as their copper with the spacing on both sides: a track of width
    // 10 with a spacing of 20 counts as 50. What remains between them is room for the new track.
    const coord_t widthA = 2 * spacingA + (isTrack(a.kind) ? asTrack(*a.item).width : 0);
    const coord_t widthB = 2 * spacingB + (isTrack(b.kind) ? asTrack(*b.item).width : 0);
    outline_gap_t best;
    for (const edge_t& edgeA : edgesA)
      for (const edge_t& edgeB : edgesB) {
        const outline_gap_t gap = edgeEdgeSeparation(edgeA, widthA, edgeB, widthB);
        // One pair of edges that is too close rules out the whole gap, even if the other pairs
        // leave room.
        if (gap.distance < width_) return std::nullopt;
        if (gap.distance < best.distance) best = gap;
      }
    return best.distance == NO_DISTANCE ? std::nullopt : std::optional(best);
  }

  // Of areas and boundaries only those that run through the part.
  std::vector<edge_t> edgesOf(const item_part_t& part, const box_t& around) {
    if (isTrack(part.kind)) return {asTrack(*part.item).edge};
    std::vector<edge_t> edges;
    if (isBoundary(part.kind)) {
      const box_t place = boxOverlap(part.box, around);
      search_.design.tree.visit(place, part.layers, [&](const item_part_t& record) {
        if (record.item == part.item && record.ownsShape && runsThrough(record.shape->outline.front(), place))
          edges.push_back(record.shape->outline.front());
        return false;
      });
    } else if (isPadKind(part.kind)) {
      const point_t at = referencePoint(*part.item);
      if (const pad_shape_t* shape = shapeRecord(part).shape)
        for (const auto& [start, end, blg] : shape->outline)
          edges.push_back({{start.x + at.x, start.y + at.y}, {end.x + at.x, end.y + at.y}, blg});
    } else if (isArea(part.kind)) {
      const area_item_t& area = asArea(*part.item);
      const box_t place = boxOverlap(part.box, around);
      // Counts on from the outlines into the holes, since area.runs is indexed across both: after
      // 2 outlines the first hole has entry 2. Visiting the lists in another order would pair
      // shapes with the wrong runs.
      size_t shape = 0;
      for (const shape_list_t* shapes : {&area.outline, &area.holes})
        for (const outline_t& outline : *shapes)
          indexed_outline_t{outline, area.runs[shape++]}.visit(
              [&](const box_t& run) { return !boxesOverlap(run, place); },
              [&](const edge_t& edge) {
                if (runsThrough(edge, place)) edges.push_back(edge);
              });
    }
    return edges;
  }

  // Overlapping bounding boxes are not enough, as a slanted edge can pass by a corner. A straight
  // edge that crosses the box with no end inside has to meet one of its diagonals.
  static bool runsThrough(const edge_t& edge, const box_t& box) {
    const auto crosses = [&](point_t from, point_t to) {
      return centreLineDistance(edge, lineSegment(from, to)).distance == 0;
    };
    return boxesOverlap(edgeBoundingBox(edge), box) &&
           (pointInBox(edge.start, box) || pointInBox(edge.end, box) || crosses(box.ll, box.ur) ||
            crosses({box.ll.x, box.ur.y}, {box.ur.x, box.ll.y}));
  }

  // --- Along an edge ---

  std::optional<corner_passage_t> betweenEdges(const item_part_t& a, coord_t spacingA, const item_part_t& b,
                                               coord_t spacingB) {
    // Wider gaps are left alone: spacings of 20 and a width of 10 give 100 + 40 + 20 = 160. The
    // sum is made in 64 bits and capped before it is narrowed to a coord_t.
    const int64_t widest = int64_t{5} * spacingA + int64_t{4} * width_ + spacingB;
    const auto enough = static_cast<coord_t>(std::min(widest + 1, int64_t{NO_DISTANCE}));
    const item_gap_t gap = itemSeparation(shapeRecord(a), shapeRecord(b), corner_, enough);
    if (gap.distance > widest) return std::nullopt;
    if (!options_.errors && gap.distance < spacingA + spacingB + width_) return std::nullopt;

    // The edges of tracks are centre lines.
    const coord_t halfA = isTrack(a.kind) ? asTrack(*a.item).width / 2 : 0;
    const coord_t halfB = isTrack(b.kind) ? asTrack(*b.item).width / 2 : 0;
    side_of_gap_t sideA{a, gap.first, spacingA + halfA}, sideB{b, gap.second, spacingB + halfB};
    const auto isUpright = [](const edge_t& e) { return !e.isLine() || !isSlanted(e); };
    if (isUpright(sideA.edge) && isUpright(sideB.edge)) {
      const auto discA = discOf(sideA, gap.point), discB = discOf(sideB, gap.point);
      return discA && discB ? betweenDiscs(*discA, *discB) : std::nullopt;
    }
    const side_of_gap_t* guide = chooseGuide(sideA, sideB);
    if (!guide) return std::nullopt;
    return alongGuide(*guide, guide == &sideA ? sideB : sideA, double{1} * gap.distance + halfA + halfB);
  }

  struct side_of_gap_t {
    const item_part_t& part;
    edge_t edge;
    coord_t spacing;
  };

  static bool isSlanted(const edge_t& e) { return e.start.x != e.end.x && e.start.y != e.end.y; }

  // A straight edge stands for its corner at the gap.
  static std::optional<disc_t> discOf(const side_of_gap_t& side, point_t gap) {
    const edge_t& edge = side.edge;
    if (edge.isLine()) {
      const bool atStart = pointDistance(edge.start, gap) <= pointDistance(edge.end, gap);
      return disc_t{atStart ? edge.start : edge.end, side.spacing, side.spacing};
    }
    if (edge.isCircle()) {
      const circle_t circle = circleFromSegment(edge);
      return disc_t{circle.centre, circle.radius + side.spacing, side.spacing};
    }
    if (std::abs(edge.blg) != HALF_CIRCLE) return std::nullopt;
    return disc_t{toCoordPoint(edgeCentre(edge)), edgeRadius(edge) + side.spacing, side.spacing};
  }

  // An arc cannot guide, so the other side does. Of two straight edges a slanted a goes first,
  // except that a slanted b that is fixed or held goes before an a that is not.
  static const side_of_gap_t* chooseGuide(const side_of_gap_t& a, const side_of_gap_t& b) {
    if (!a.edge.isLine()) return b.edge.isLine() ? &b : nullptr;
    if (!b.edge.isLine()) return &a;
    const bool slantedA = isSlanted(a.edge), slantedB = isSlanted(b.edge);
    if (slantedB && isFixedOrHeld(b.part) && !isFixedOrHeld(a.part)) return &b;
    return slantedA ? &a : (slantedB ? &b : nullptr);
  }

  std::optional<corner_passage_t> alongGuide(const side_of_gap_t& guide, const side_of_gap_t& other,
                                             double separation) {
    const point_t from = mirror_(guide.edge.start), to = mirror_(guide.edge.end);
    const box_t g = boxOfTwoPoints(from, to);
    if (g.ur.x - g.ll.x < SHORTEST_GUIDE || g.ur.y - g.ll.y < SHORTEST_GUIDE) return std::nullopt;
    const double slope = lineSlope(from, to);
    if (slope < 0 || (options_.angle == 45 && (slope <= 0.999 || slope >= 1.001))) return std::nullopt;

    double offset = half_ + guide.spacing, otherOffset = half_ + other.spacing;
    const double spare = separation - offset - otherOffset;
    if (isFixedOrHeld(guide.part) && isFixedOrHeld(other.part) && spare < 0) return std::nullopt;
    // With a separation of 70, a half width of 5 and spacings of 20, both offsets are 25 and spare
    // is 20, below the limit of 30, so each grows to 35. A negative spare, possible only if one
    // side is not fixed or held, shrinks both.
    if (spare < offset + otherOffset - guide.spacing) {  // a narrow gap: through its middle
      offset += spare / 2;
      otherOffset += spare / 2;
    }

    const box_t o = otherBox(mirror_(edgeBoundingBox(other.edge)), g);
    const double intercept = from.y - slope * from.x;
    // Turns the distance square to the guide into one along y and rounds it outward, so that whole
    // coordinates do not bring the track too near: slope 1 and offset 25 give 37 instead of 35.36.
    const double shift = std::trunc(std::sqrt(slope * slope + 1) * (offset + 0.99999999) + 0.99999999);
    const point_t centre = boxCentre(o);
    const bool above = centre.y - slope * centre.x >= intercept;
    const slant_t track{slope, above ? intercept + shift : intercept - shift};
    const candidates_t c =
        above ? pointsAbove(track, g, o, offset, otherOffset) : pointsBelow(track, g, o, offset, otherOffset);
    for (const point_t start : {c.outer, c.inner})
      for (const point_t end : {c.farEnd, c.nearEnd})
        if (isClear({start, end})) {
          // The first clear pair settles the matter. If passage refuses it, only a neighbouring
          // pad record without a shape of its own gets another attempt, in pastTheBoxes.
          const auto found = passage({start, start}, {end, end}, guide.part.item);
          const bool isStrip = isPadKind(other.part.kind) && !other.part.ownsShape;
          return found || !isStrip ? found : pastTheBoxes({start, end});
        }

    // The guide itself may give way.
    if (!options_.errors || isFixedOrHeld(guide.part)) return std::nullopt;
    // The guide rises to the right in the mirrored picture, so these corners of its box are its
    // own two ends. The passage lies on the guide itself, and room is not asked for.
    return passage({g.ur, g.ur}, {g.ll, g.ll}, guide.part.item, false);
  }

  // The boxes of turned pads close the mouths of the gap between them: the track runs on until it is past.
  std::optional<corner_passage_t> pastTheBoxes(const segment_t& track) {
    // Both ends move outward along the same line. The longer track is tested again because only
    // the part between the old ends was known to be clear.
    const auto end = runOn(track.start, track.end);
    const auto start = end ? runOn(track.end, track.start) : std::nullopt;
    if (!start || !isClear({*start, *end})) return std::nullopt;
    return passage({*start, *start}, {*end, *end}, nullptr, false);
  }

  // The first point from `to` on, a track's width further each time, where the track has room to end.
  std::optional<point_t> runOn(point_t from, point_t to) {
    const double length = pointDistanceD(from, to);
    for (int steps = 0; length > 0 && steps <= MOST_STEPS_PAST; ++steps) {
      // Step 0 tests `to` itself. From (0, 0) to (-30, -40) with a width of 10, step 2 has a share
      // of 0.4 and ends at (-42, -56).
      const double share = steps * width_ / length;
      const point_t end{to.x + toCoord(share * (to.x - from.x)), to.y + toCoord(share * (to.y - from.y))};
      if (hasRoom(mirror_(boxAround(end, half_)), nullptr)) return end;
    }
    return std::nullopt;
  }

  // What of the other edge lies beside the guide.
  static box_t otherBox(box_t o, const box_t& g) {
    // A side is cut only where the box does not lie wholly past the guide, so it cannot turn
    // inside out: beside a guide from 0 to 100, 50 to 300 becomes 50 to 100, but 150 to 300 stays.
    if (o.ll.y < g.ur.y) o.ur.y = std::min(o.ur.y, g.ur.y);
    if (o.ur.y > g.ll.y) o.ll.y = std::max(o.ll.y, g.ll.y);
    if (o.ll.x < g.ur.x) o.ur.x = std::min(o.ur.x, g.ur.x);
    if (o.ur.x > g.ll.x) o.ll.x = std::max(o.ll.x, g.ll.x);
    return o;
  }

  // Two places where the track may start and two where it may end. The longest way is tried first.
  struct candidates_t {
    point_t outer, inner, farEnd, nearEnd;
  };
  static coord_t whole(double x) { return truncateToCoord(x); }

  static candidates_t pointsAbove(const slant_t& track, const box_t& g, const box_t& o, double f, double fo) {
    const point_t nearEnd = track.atY(whole(g.ll.y + f));
    // The inner start stays beside the guide and close to the other edge, but not left of nearEnd.
    // For a guide from (0, 0) to (100, 100), offsets of 25, the track y = x + 37 and o ending at x
    // = 20, the four points are (88, 125), (45, 82), (-25, 12) and (-12, 25).
    const coord_t x = std::max(whole(std::min(g.ur.x - f, o.ur.x + fo)), nearEnd.x);
    return {track.atY(whole(g.ur.y + f)), x == nearEnd.x ? nearEnd : track.atX(x),
            track.atX(whole(g.ll.x - f)), nearEnd};
  }
  static candidates_t pointsBelow(const slant_t& track, const box_t& g, const box_t& o, double f, double fo) {
    const point_t nearEnd = track.atX(whole(g.ll.x + f));
    // The same as in pointsAbove with x and y changed over. Where the inner start falls back to
    // nearEnd, that very point is reused, so rounding in atY cannot shift it.
    const coord_t y = std::max(whole(std::min(g.ur.y - f, o.ur.y + fo)), nearEnd.y);
    return {track.atX(whole(g.ur.x + f)), y == nearEnd.y ? nearEnd : track.atY(y),
            track.atY(whole(g.ll.y - f)), nearEnd};
  }

  search_t& search_;
  const tool_options_t& options_;
  box_t region_;
  int corner_, layer_;
  coord_t half_, width_;
  mirror_t mirror_;
};

// The track has to come first, so cornerPassage asks twice, with the two kinds swapped.
bool isPadBesideTrack(item_kind_t a, item_kind_t b) {
  return (a == item_kind_t::x_track || a == item_kind_t::y_track || a == item_kind_t::curved_track) &&
         isPadKind(b);
}

}  // namespace

std::optional<corner_passage_t> cornerPassage(search_t& search, const item_part_t& before,
                                              const item_part_t& after, const box_t& region, int corner,
                                              int layer) {
  if ((before.item == after.item && !isArea(before.kind)) || isMarker(&before) || isMarker(&after) ||
      isPadBesideTrack(before.kind, after.kind) || isPadBesideTrack(after.kind, before.kind))
    return std::nullopt;
  return passage_finder_t(search, region, corner, layer).find(before, after);
}

}  // namespace kavit
