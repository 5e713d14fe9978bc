/*
 * Finds the places on a net's copper from which a way is shortest, and thins out the pieces that
 * need to be looked at. Distances are those of ways in eight directions. Both filters keep the
 * order of the pieces, on which nearestFoot depends when distances are equal.
 */
#include "router/shortening/shore.h"

#include <algorithm>
#include <cstdlib>

#include "geometry/coordinate.h"
#include "router/search/rectangles.h"
#include "router/shortening/octagon.h"

namespace kavit {

namespace {

// The place on a piece that is nearest to a point.
wire_foot_t footOn(const shore_piece_t& piece, point_t at) {
  wire_foot_t foot = piece.foot;
  if (foot.node >= 0) return foot;
  const point_t a = foot.at, b = piece.end;
  const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
  const int64_t length = std::max(std::abs(dx), std::abs(dy));
  const int signX = (dx > 0) - (dx < 0), signY = (dy > 0) - (dy < 0);
  // Counts the steps from the foot towards the other end. On a diagonal both axes add to it, hence
  // the half: from (0, 0) to (10, 10), the point (8, 2) gives (8 + 2) / 2 = 5 and so the place (5,
  // 5).
  int64_t along = (int64_t{at.x} - a.x) * signX + (int64_t{at.y} - a.y) * signY;
  if (dx != 0 && dy != 0) along /= 2;
  along = std::clamp<int64_t>(along, 0, length);
  foot.at = {static_cast<coord_t>(a.x + along * signX), static_cast<coord_t>(a.y + along * signY)};
  return foot;
}

double distanceTo(const shore_piece_t& piece, point_t at) {
  return wayLength(at, footOn(piece, at).at);
}

}  // namespace

near_foot_t nearestFoot(const shore_t& shore, point_t at) {
  near_foot_t nearest;
  for (const shore_piece_t& piece : shore) {
    const wire_foot_t foot = footOn(piece, at);
    const double distance = wayLength(at, foot.at);
    // Only a shorter distance replaces the last one, so a node wins over a track that ends at it.
    if (distance < nearest.distance) nearest = {distance, foot};
  }
  return nearest;
}

shore_t piecesNear(const shore_t& shore, const shore_t& other, double limit) {
  std::vector<box_t> boxes;
  boxes.reserve(other.size());
  for (const shore_piece_t& piece : other) boxes.push_back(boxOfTwoPoints(piece.foot.at, piece.end));
  shore_t near;
  for (const shore_piece_t& piece : shore) {
    // A way is at least as long as its run in x or in y, so boxes further apart than the limit
    // rule a piece out. The cap keeps a huge limit within what coord_t can hold.
    const box_t around = grownBox(boxOfTwoPoints(piece.foot.at, piece.end),
                                  static_cast<coord_t>(std::min(limit, double{MAXCOORD})));
    if (std::ranges::any_of(boxes, [&](const box_t& box) { return boxesOverlap(around, box); }))
      near.push_back(piece);
  }
  return near;
}

shore_t piecesNear(const shore_t& shore, point_t centre, double reach) {
  std::vector<double> distances;
  distances.reserve(shore.size());
  for (const shore_piece_t& piece : shore) distances.push_back(distanceTo(piece, centre));
  const double least = shore.empty() ? 0 : *std::ranges::min_element(distances);
  shore_t near;
  // With a reach of 10 and the nearest piece at 50, that one is at most 60 from the point, while a
  // piece at 71 is at least 61 from it and cannot win.
  for (size_t i = 0; i < shore.size(); ++i)
    if (distances[i] <= least + 2 * reach) near.push_back(shore[i]);
  return near;
}

}  // namespace kavit
