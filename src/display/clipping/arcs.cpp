/*
 * Finds the parts of circles and arcs that lie in a rectangle. The crossings of the circle with
 * the four sides are listed in the order of an anticlockwise walk, and each entry is paired with
 * the crossing after it to make a piece. An arc is then laid over these pieces and what they share
 * is kept. All of this works anticlockwise, so clockwise arcs are reversed first and their pieces
 * come back anticlockwise. Nothing is kept between calls.
 */
#include "display/clipping/arcs.h"

namespace kavit::display {

namespace {

// Multiplies as double, because the square of a large coordinate difference could overflow an
// integer.
double squared(int64_t value) {
  return double(value) * double(value);
}

// Anticlockwise, from 0 up to a full turn.
double turnBetween(point_t from, point_t to, point_t centre) {
  // From 350 to 10 degrees the difference is -340, which becomes 20.
  const double turn = angleOf(to, centre) - angleOf(from, centre);
  return turn < 0 ? turn + FULL_TURN_RADIANS : turn;
}

struct crossing_t {
  point_t place;
  side_t side;
  bool entering;
};

// Where an anticlockwise walk along the circle enters and leaves the rectangle. The walk meets two crossings
// near each corner that lies outside the circle, if the circle cuts the sides there: first it enters through
// the side before that corner, then it leaves through the side behind it.
std::vector<crossing_t> crossingsOf(point_t centre, length_t radius, const box_t& box) {
  // A point exactly on the circle counts as outside, so a side that only touches the circle gives
  // no crossing and the circle can still be whole.
  const auto outside = [&](point_t p) {
    return squared(difference(p.x, centre.x)) + squared(difference(p.y, centre.y)) >= squared(radius);
  };
  // The point of the box closest to the centre; its x serves the level sides and its y the upright
  // ones.
  const point_t nearest{std::clamp(centre.x, box.ll.x, box.ur.x), std::clamp(centre.y, box.ll.y, box.ur.y)};
  std::vector<crossing_t> crossings;
  const auto cross = [&](side_t side, point_t corner, int direction, bool entering) {
    const bool level = side == topSide || side == bottomSide;
    // A side is cut near a corner when the corner is outside the circle but the side's closest
    // point to the centre is inside.
    if (!outside(corner) || outside(level ? point_t{nearest.x, corner.y} : point_t{corner.x, nearest.y}))
      return;
    // With centre (0, 0), radius 5 and a bottom side at y = -3, the half chord is 4. The walk
    // leaves at (-4, -3) and enters again at (4, -3).
    const int64_t along = direction * halfChord(radius, level ? difference(corner.y, centre.y)
                                                              : difference(corner.x, centre.x));
    const point_t place =
        level ? point_t{clamped(centre.x + along), corner.y} : point_t{corner.x, clamped(centre.y + along)};
    crossings.push_back({place, side, entering});
  };
  const auto [lowerLeft, lowerRight, upperRight, upperLeft] = anticlockwiseCorners(box);
  // The order of these calls is the order of the walk, on which the pairing in circle_pieces
  // depends.
  cross(topSide, upperLeft, -1, true);
  cross(leftSide, upperLeft, 1, false);
  cross(leftSide, lowerLeft, -1, true);
  cross(bottomSide, lowerLeft, -1, false);
  cross(bottomSide, lowerRight, 1, true);
  cross(rightSide, lowerRight, -1, false);
  cross(rightSide, upperRight, 1, true);
  cross(topSide, upperRight, 1, false);
  return crossings;
}

// What the anticlockwise `arc` has in common with a piece of its circle: nothing, one stretch or two.
void addCommonParts(const circle_arc_t& arc, const circle_arc_t& piece, std::vector<circle_arc_t>& parts) {
  const auto along = [&](point_t p) { return turnBetween(piece.start, p, arc.centre); };
  const double length = along(piece.end), start = along(arc.start), end = along(arc.end);
  // Angles are measured from the entry of the piece, so an arc that ends at or before its own
  // start runs past that entry. With a piece from 0 to 90 degrees, an arc from 60 round to 30
  // gives 0 to 30 and 60 to 90, while an arc from 20 to 50 gives just itself.
  const bool passesEntry = end <= start;
  if (passesEntry) parts.push_back(arc.part(piece.start, end <= length ? arc.end : piece.end));
  if (start <= length)
    parts.push_back(arc.part(arc.start, !passesEntry && end <= length ? arc.end : piece.end));
}

}  // namespace

double angleOf(point_t p, point_t centre) {
  const double angle = std::atan2(double(difference(p.y, centre.y)), double(difference(p.x, centre.x)));
  return angle < 0 ? angle + FULL_TURN_RADIANS : angle;
}

double sweepOf(const circle_arc_t& arc) {
  const circle_arc_t forward = arc.anticlockwise();
  const double turn = turnBetween(forward.start, forward.end, arc.centre);
  // Equal ends mean a full circle. Different points in the same direction from the centre also
  // have turn 0, but keep it.
  return turn > 0 || arc.start != arc.end ? turn : FULL_TURN_RADIANS;
}

bool on_arc(point_t p, const circle_arc_t& arc) {
  return turnBetween(arc.anticlockwise().start, p, arc.centre) <= sweepOf(arc);
}

length_t halfChord(int64_t radius, int64_t distance) {
  // The maximum with 0 covers a line farther away than the radius, where the root would have no
  // value.
  return rounded(std::sqrt(std::max(0.0, squared(radius) - squared(distance))));
}

relation_t circle_in_box(point_t centre, length_t radius, const box_t& rectangle) {
  // The centre is passed as a box without size, and the radius is the margin round it.
  return box_relation(rectangle, {centre, centre}, radius);
}

visible_circle_t circle_pieces(point_t centre, length_t radius, const box_t& rectangle) {
  if (isEmpty(rectangle)) return {visibility_t::none};
  const std::vector<crossing_t> crossings = crossingsOf(centre, radius, rectangle);
  if (crossings.empty()) {
    // Without crossings the circle lies round the rectangle, within it or apart from it. If all
    // corners are nearer than the radius it lies round it; otherwise the place of the centre
    // decides.
    const bool surrounds = std::ranges::all_of(anticlockwiseCorners(rectangle), [&](point_t corner) {
      return distanceBetween(centre, corner) < radius;
    });
    if (surrounds) return {visibility_t::surrounding};
    return {strictlyInside(centre, rectangle) ? visibility_t::whole : visibility_t::none};
  }
  visible_circle_t visible{visibility_t::pieces};
  for (size_t i = 0; i < crossings.size(); ++i) {
    const crossing_t& entry = crossings[i];
    // The list is a ring: if the walk begins inside the rectangle, the exit of the last entry is
    // the first crossing. In the example of the bottom side, the piece from (4, -3) runs over the
    // top to (-4, -3).
    const crossing_t& exit = crossings[(i + 1) % crossings.size()];
    if (entry.entering)
      visible.pieces.push_back({{entry.place, centre, exit.place, radius}, entry.side, exit.side});
  }
  return visible;
}

visible_arc_t arc_pieces(const circle_arc_t& arc, const box_t& rectangle) {
  const visible_circle_t circle = circle_pieces(arc.centre, arc.radius, rectangle);
  if (circle.visibility == visibility_t::whole) return {visibility_t::whole};

  const circle_arc_t forward = arc.anticlockwise();
  std::vector<circle_arc_t> parts;
  for (const circle_piece_t& piece : circle.pieces) addCommonParts(forward, piece.arc, parts);
  // Also reached when the circle has no pieces, because it surrounds the rectangle or misses it.
  if (parts.empty()) return {visibility_t::none};
  // A single part with the arc's own ends means that nothing was cut off. A full circle is left
  // out, since a part with equal ends there is a mere point.
  if (parts.size() == 1 && parts[0].start == forward.start && parts[0].end == forward.end &&
      forward.start != forward.end)
    return {visibility_t::whole};
  return {visibility_t::pieces, std::move(parts)};
}

}  // namespace kavit::display
