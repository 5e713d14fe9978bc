/*
 * Writes moves, rectangles and arcs that have been clipped against the output's rectangle. An arc
 * goes out as one arc order or, where needsChords says so, as a row of short lines. Neither form
 * carries the start, so the current point must already be there.
 */
#include "display/clipping/clip_output.h"

#include <vector>

#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

// In radians; a full turn takes about 126 chords.
constexpr double CHORD_ANGLE = 0.05;

}  // namespace

void clip_output_t::move(point_t p) {
  write(moveOrder(p));
}

void clip_output_t::moveIfInside(point_t p) {
  if (pointInBox(p, rectangle())) move(p);
}

void clip_output_t::clippedRectangle(dsp_opcode_t opcode, const box_t& box) {
  if (boxesOverlap(box, rectangle())) write(rectangleOrder(opcode, intersection(box, rectangle())));
}

bool clip_output_t::needsChords(const circle_arc_t& arc) const {
  return forDevice() &&
         (arc.radius > LARGEST_RADIUS || (!pointInBox(arc.centre, rectangle()) && !record_->rangeCheck));
}

void clip_output_t::wholeArc(const circle_arc_t& arc) {
  // On the chord path an arc with an end on its centre is dropped, as that end has no direction to
  // turn from.
  if (!needsChords(arc))
    write(arcOrder(arc.radius, arc.centre, arc.end, arc.clockwise));
  else if (arc.start != arc.centre && arc.end != arc.centre)
    expand_arc(arc);
}

void clip_output_t::arcPiece(const circle_arc_t& piece) {
  // Equal ends here mean a piece that shrank to a point, not a full circle, so it must not reach
  // wholeArc.
  if (piece.start == piece.end || (needsChords(piece) && adjacent(piece.start, piece.end)))
    line(piece.end);
  else
    wholeArc(piece);
}

void clip_output_t::expand_arc(const circle_arc_t& arc) {
  static const double cosine = std::cos(CHORD_ANGLE), sine = std::sin(CHORD_ANGLE);
  const circle_arc_t forward = arc.anticlockwise();
  const double first = angleOf(forward.start, arc.centre);
  double last = angleOf(forward.end, arc.centre);
  // From 350 to 10 degrees, last grows from 0.175 to 6.458 and first is 6.109, which gives six
  // points between and seven chords.
  if (last < first || arc.start == arc.end) last += FULL_TURN_RADIANS;

  std::vector<point_t> points;
  double u = double(difference(forward.start.x, arc.centre.x));
  double v = double(difference(forward.start.y, arc.centre.y));
  for (double angle = first + CHORD_ANGLE; angle < last; angle += CHORD_ANGLE) {
    // u and v keep their fractions from step to step; only the points written are cut to whole
    // units, so the error does not add up.
    const double turnedU = u * cosine - v * sine;
    v = u * sine + v * cosine;
    u = turnedU;
    points.push_back(moved(arc.centre, truncated(u), truncated(v)));
  }
  if (arc.clockwise) std::ranges::reverse(points);
  for (const point_t p : points) line(p);
  // Ends on the exact point, whatever the steps came to.
  line(arc.end);
}

}  // namespace kavit::display
