#include "tools/river/river_outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "geometry/intersect.h"
#include "geometry/placement_rotation.h"
#include "router/search/pad_exits.h"

namespace kavit {

// --- Around one obstacle ---

namespace {

// Its straight sides lie `reach` beyond the core, and the cut corners just as far from it.
ring_t octagonAround(const box_t& core, coord_t reach, coord_t grid) {
  const box_t outer = snapRectOutward(grownBox(core, reach), grid);
  const box_t cuts =
      snapRectOutward(grownBox(core, toCoord(std::ceil(reach * (std::numbers::sqrt2 - 1)))), grid);
  return {{outer.ll.x, cuts.ll.y}, {cuts.ll.x, outer.ll.y}, {cuts.ur.x, outer.ll.y}, {outer.ur.x, cuts.ll.y},
          {outer.ur.x, cuts.ur.y}, {cuts.ur.x, outer.ur.y}, {cuts.ll.x, outer.ur.y}, {outer.ll.x, cuts.ur.y}};
}

// The line's box with the two corners cut off that the line does not lead to.
ring_t hexagonAround(line_t line, coord_t reach) {
  const bool falls = line.end.y < line.start.y;
  if (falls) line = {{line.start.x, -line.start.y}, {line.end.x, -line.end.y}};
  const point_t a = line.start, b = line.end;
  const double angle = std::atan2(b.y - a.y, b.x - a.x);
  // Where a parallel at that distance meets a side of the box, measured from the line's end.
  const auto along = [reach](double turn) { return toCoord(std::ceil(reach * std::tan(turn / 2))); };
  const coord_t dx = along(angle), dy = along(std::numbers::pi / 2 - angle);
  ring_t ring{{a.x - reach, a.y - reach}, {a.x + dx, a.y - reach}, {b.x + reach, b.y - dy},
              {b.x + reach, b.y + reach}, {b.x - dx, b.y + reach}, {a.x - reach, a.y + dy}};
  if (!falls) return ring;
  for (point_t& corner : ring) corner.y = -corner.y;
  std::ranges::reverse(ring);
  return ring;
}

ring_t padOutline(item_t& pad, const leg_track_t& track, coord_t clearance, coord_t grid) {
  const item_part_t* part = partOnLayer(pad, track.layer);
  if (!part || !part->shape) return octagonAround(pad.box, clearance, grid);
  const point_t at = referencePoint(pad);
  const auto placed = [at](const box_t& box) {
    return box_t{{at.x + box.ll.x, at.y + box.ll.y}, {at.x + box.ur.x, at.y + box.ur.y}};
  };
  const outline_t& outline = part->shape->outline;
  // The closed sides of a pad of the track's net are as long as those of the box.
  if (pad.net() != &track.net && outline.size() == 1 && outline.front().isCircle()) {
    const circle_t circle = circleFromSegment(outline.front());
    return octagonAround(placed({circle.centre, circle.centre}), circle.radius + clearance, grid);
  }
  const double rotation = padExitAngles(pad).rotation;
  if (std::fmod(rotation, 90) == 0) return octagonAround(placed(part->shape->box), clearance, grid);
  constexpr coord_t ROUNDING = 2;
  ring_t ring = octagonAround(placed(unturnedPadExtent(pad, *part)), clearance + ROUNDING, grid);
  for (point_t& corner : ring) corner = rotatePoint(corner, at, rotation);
  return ring;
}

}  // namespace

ring_t obstacleOutline(const design_t& design, item_t& obstacle, const leg_track_t& track) {
  const coord_t grid = design.rules.trackGrid;
  const coord_t clearance =
      spacingBetween(design, item_kind_t::x_track, &track.net, obstacle.kind, obstacle.net(), track.layer) +
      (track.width + 1) / 2;
  if (isPadKind(obstacle.kind)) return padOutline(obstacle, track, clearance, grid);
  if (!isStraightTrack(obstacle.kind)) return octagonAround(obstacle.box, clearance, grid);
  const line_t line = orderedTrackLine(obstacle);
  const coord_t reach = clearance + (asTrack(obstacle).width + 1) / 2;
  if (obstacle.kind == item_kind_t::angled_track) return hexagonAround(line, reach + 1);
  return octagonAround(boxOfTwoPoints(line.start, line.end), reach, grid);
}

// --- Around several ---

namespace {

std::vector<line_t> sidesOf(const ring_t& ring) {
  std::vector<line_t> sides;
  for (size_t i = 0; i < ring.size(); ++i) sides.push_back({ring[i], ring[(i + 1) % ring.size()]});
  return sides;
}

// The sides of both rings, cut wherever they meet. Empty when they never do.
std::vector<line_t> piecesBetweenCrossings(const ring_t& first, const ring_t& second) {
  std::vector<line_t> sides = sidesOf(first);
  std::ranges::copy(sidesOf(second), std::back_inserter(sides));
  std::vector<std::vector<point_t>> cuts(sides.size());
  bool meet = false;
  for (size_t i = 0; i < first.size(); ++i)
    for (size_t j = first.size(); j < sides.size(); ++j) {
      if (!boxesOverlap(boxOfTwoPoints(sides[i].start, sides[i].end),
                        boxOfTwoPoints(sides[j].start, sides[j].end)))
        continue;
      const intersection_t meeting =
          intersectSegments(sides[i].start, sides[i].end, sides[j].start, sides[j].end);
      for (const point_t point : std::span(meeting.points).first(meeting.count < 0 ? 2 : meeting.count)) {
        cuts[i].push_back(point);
        cuts[j].push_back(point);
        meet = true;
      }
    }

  std::vector<line_t> pieces;
  for (size_t i = 0; meet && i < sides.size(); ++i) {
    point_t at = sides[i].start;
    std::ranges::sort(cuts[i], {}, [at](point_t cut) { return squaredDistance(at, cut); });
    cuts[i].push_back(sides[i].end);
    for (const point_t cut : cuts[i])
      if (cut != at) pieces.push_back({std::exchange(at, cut), cut});
  }
  return pieces;
}

// Positive to the left; turning right back counts as the sharpest turn to the left.
double turnBetween(const line_t& before, const line_t& after) {
  const point_t in = pointDelta(before.start, before.end), out = pointDelta(after.start, after.end);
  return std::atan2(static_cast<double>(crossProduct({}, in, out)), 1.0 * in.x * out.x + 1.0 * in.y * out.y);
}

}  // namespace

// From the leftmost corner, always along the piece that turns farthest to the right.
ring_t mergeOutlines(const ring_t& first, const ring_t& second) {
  if (first.empty()) return second;
  std::vector<line_t> pieces = piecesBetweenCrossings(first, second);
  if (pieces.empty()) return first;
  const auto startOf = [](const line_t& piece) { return std::pair(piece.start.x, piece.start.y); };
  std::ranges::stable_sort(pieces, {}, startOf);
  const point_t start = pieces.front().start;
  ring_t ring;
  for (line_t last{{start.x, start.y + 1}, start}; ring.size() <= pieces.size();) {
    ring.push_back(last.end);
    const auto onward = std::ranges::equal_range(pieces, std::pair(last.end.x, last.end.y), {}, startOf);
    last = std::ranges::min(onward, {}, [&last](const line_t& piece) { return turnBetween(last, piece); });
    if (last.end == start) return ring;
  }
  return first;
}

}  // namespace kavit
