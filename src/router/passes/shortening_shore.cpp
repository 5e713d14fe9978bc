/*
 * Finds where a way can start or end on a shore, which is a list of pieces, and narrows shores
 * down to the pieces that matter. Distances are those of ways in eight directions, from a point to
 * its foot on a piece. A foot that belongs to a node stays where it is; others slide along their
 * piece.
 */
#include "router/passes/shortening_shore.h"

#include <algorithm>
#include <cstdlib>

#include "geometry/coordinate.h"
#include "router/passes/shortening_octagon.h"

namespace kavit {

namespace {

constexpr size_t MOST_FEET = 3;

// The place on a piece that is nearest to a point.
wire_foot_t footOn(const shore_piece_t& piece, point_t at) {
  wire_foot_t foot = piece.foot;
  if (foot.node >= 0) return foot;
  const point_t a = foot.at, b = piece.end;
  const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
  const int64_t length = std::max(std::abs(dx), std::abs(dy));
  const int signX = (dx > 0) - (dx < 0), signY = (dy > 0) - (dy < 0);
  int64_t along = (int64_t{at.x} - a.x) * signX + (int64_t{at.y} - a.y) * signY;
  // On a diagonal piece, run and rise both add to the sum. From (0, 0) to (10, 10), the point (8,
  // 2) gives 10, halved to 5, and so the foot (5, 5).
  if (dx != 0 && dy != 0) along /= 2;
  along = std::clamp<int64_t>(along, 0, length);
  foot.at = {static_cast<coord_t>(a.x + along * signX), static_cast<coord_t>(a.y + along * signY)};
  return foot;
}

double distanceTo(const shore_piece_t& piece, point_t at) {
  return wayLength(at, footOn(piece, at).at);
}

}  // namespace

void findFeet(const shore_t& shore, point_t at, double limit, std::vector<near_foot_t>& feet) {
  feet.clear();
  for (const shore_piece_t& piece : shore) {
    const wire_foot_t foot = footOn(piece, at);
    const double distance = wayLength(at, foot.at);
    if (distance >= limit) continue;
    const auto place = std::ranges::upper_bound(feet, distance, {}, &near_foot_t::distance);
    if (feet.size() == MOST_FEET && place == feet.end()) continue;
    // Pieces that meet share an end, which would otherwise take up several of the few places. The
    // list stays sorted, so the last one is the farthest and drops out.
    if (std::ranges::any_of(feet, [&](const near_foot_t& known) { return known.foot.at == foot.at; }))
      continue;
    feet.insert(place, {distance, foot});
    if (feet.size() > MOST_FEET) feet.pop_back();
  }
}

double distanceTo(const shore_t& shore, point_t at) {
  double least = NO_DISTANCE;
  for (const shore_piece_t& piece : shore) least = std::min(least, distanceTo(piece, at));
  return least;
}

shore_t piecesNear(const shore_t& shore, const shore_t& other, double limit) {
  box_t around;
  for (const shore_piece_t& piece : other)
    for (const point_t end : {piece.foot.at, piece.end}) extendBoxByPoint(end, around);
  shore_t near;
  for (const shore_piece_t& piece : shore) {
    const point_t middle = segmentMidpoint(piece.foot.at, piece.end);
    // No point of the piece is farther from its middle than half its length, and 1 more covers
    // rounding. With a limit of 100 and a straight piece of 40, the reach is 121. The box is only
    // a cheap first test.
    const double reach = limit + wayLength(piece.foot.at, middle) + 1;
    const point_t inBox{std::clamp(middle.x, around.ll.x, around.ur.x),
                        std::clamp(middle.y, around.ll.y, around.ur.y)};
    if (wayLength(middle, inBox) < reach && distanceTo(other, middle) < reach) near.push_back(piece);
  }
  return near;
}

shore_t piecesNear(const shore_t& shore, point_t centre, double reach) {
  std::vector<double> distances;
  distances.reserve(shore.size());
  for (const shore_piece_t& piece : shore) distances.push_back(distanceTo(piece, centre));
  const double least = shore.empty() ? 0 : *std::ranges::min_element(distances);
  shore_t near;
  // Keeps each piece that can be nearest to some point within reach of the centre. With a least
  // distance of 50 and a reach of 10, such a point has a piece within 60, while one more than 70
  // from the centre stays more than 60 away.
  for (size_t i = 0; i < shore.size(); ++i)
    if (distances[i] <= least + 2 * reach) near.push_back(shore[i]);
  return near;
}

}  // namespace kavit
