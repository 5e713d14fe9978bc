/*
 * Turns a wide line, circle or arc into filled shapes, so that its visible part can be cut exactly
 * at the rectangle. Each entry point sets thin and solid attributes, fills the outline through a
 * shape clipper or as a rectangle, and then restores the attributes and puts the device's pen back
 * if its place is inside. The outlines already contain the width and the shape of the ends, so
 * callers come here only for strokes that are wide.
 */
#include "display/clipping/wide_outlines.h"

#include "display/clipping/shape_clipper.h"
#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

// These orders go straight to the output and not through the stage's remember(), so the record
// keeps the real width and pattern for restoreAttributes() to read.
void useThinAndSolid(clip_output_t& output) {
  output.write(widthOrder(0));
  output.write(shortOrder(PATTERNOP, DSP_SOLID));
}

void restoreAttributes(clip_output_t& output) {
  output.write(widthOrder(output.record().width));
  output.write(shortOrder(PATTERNOP, output.record().pattern));
}

// The edge across the end of a line or an arc.
void addCap(shape_clipper_t& shape, bool round, point_t to, point_t centre, length_t radius, bool clockwise) {
  // The half circle joins the two corners about the end point. A square end is a plain edge here
  // as well, since its end point was pushed outwards beforehand.
  if (round)
    shape.arcTo(to, centre, radius, clockwise);
  else
    shape.lineTo(to);
}

void outlineSlantedLine(clip_output_t& output, point_t start, point_t end) {
  const clip_record_t& record = output.record();
  // The lower limit of 1 keeps the divisor from being zero.
  const int64_t twiceTheLength = 2 * std::max<int64_t>(1, int64_t(distanceBetween(start, end)));
  // A vector of half the width along the line. From (0, 0) to (30, 40) with width 10 it is 10 * 30
  // / 100 = 3 and 10 * 40 / 100 = 4. Turned by a quarter it gives the corners (-4, 3), (4, -3),
  // (34, 37) and (26, 43), an anticlockwise walk, so round caps must turn anticlockwise too in
  // order to bulge outwards.
  const int64_t alongX = record.width * difference(end.x, start.x) / twiceTheLength;
  const int64_t alongY = record.width * difference(end.y, start.y) / twiceTheLength;
  if (record.spotType == DSP_SQUARE) {
    start = moved(start, -alongX, -alongY);
    end = moved(end, alongX, alongY);
  }
  const bool round = record.spotType == DSP_ROUND;
  shape_clipper_t shape(output);
  shape.startAt(moved(start, -alongY, alongX));
  addCap(shape, round, moved(start, alongY, -alongX), start, record.halfWidth(), false);
  shape.lineTo(moved(end, alongY, -alongX));
  addCap(shape, round, moved(end, -alongY, alongX), end, record.halfWidth(), false);
  shape.finish();
}

// A rectangle and two half discs, which the device fills faster than one shape.
void outlineStraightRoundLine(clip_output_t& output, const box_t& line) {
  const length_t half = output.record().halfWidth();
  const bool level = line.ll.y == line.ur.y;
  const int64_t dx = level ? 0 : half, dy = level ? half : 0;
  output.clippedRectangle(RFILLOP, {moved(line.ll, -dx, -dy), moved(line.ur, dx, dy)});
  for (const auto& [centre, sign] : {std::pair(line.ll, 1), std::pair(line.ur, -1)}) {
    shape_clipper_t cap(output);
    // For a level line from (0, 0) to (100, 0) with width 10, the left cap runs clockwise from (0,
    // -5) to (0, 5) and the right one clockwise from (100, 5) to (100, -5). On an upright line the
    // same signs need the anticlockwise turn. The straight edge of each half disc comes from
    // finish(), which closes the contour.
    cap.startAt(moved(centre, -sign * dx, -sign * dy));
    cap.arcTo(moved(centre, sign * dx, sign * dy), centre, half, level);
    cap.finish();
  }
}

// More than half a turn, with ends so close that their caps meet.
bool closesToRing(const circle_arc_t& arc, length_t width) {
  const point_t middle{coord_t((int64_t(arc.start.x) + arc.end.x) / 2),
                       coord_t((int64_t(arc.start.y) + arc.end.y) / 2)};
  // Where the middle of the ends falls on the centre, the ends lie opposite each other, and being
  // close says nothing about a ring.
  return distanceBetween(arc.start, arc.end) <= width && !adjacent(middle, arc.centre) &&
         !adjacent(arc.start, arc.end) && sweepOf(arc) > FULL_TURN_RADIANS / 2;
}

void fillRing(clip_output_t& output, point_t centre, int64_t outerRadius, int64_t innerRadius) {
  shape_clipper_t shape(output);
  shape.addDisc(centre, clamped(outerRadius));
  // The second disc is a further contour of the same shape and makes the hole. Radius 50 and half
  // width 5 give 55 and 45; with radius 4 the inner one would be -1, and a full disc is left.
  if (innerRadius > 0) shape.addDisc(centre, clamped(innerRadius));
  shape.finish();
}

// The band on both sides of the arc. One that is wider than its radius is a sector from the centre.
void fillBand(clip_output_t& output, circle_arc_t arc) {
  const clip_record_t& record = output.record();
  // Limited to the radius, so that the inner radius below cannot become negative. At 0 the inner
  // corners fall on the centre, and the shape clipper skips the inner arc because it starts where
  // it ends.
  const length_t half = std::min(record.halfWidth(), arc.radius);
  const auto scaled = [&](int64_t length, int64_t radius) {
    return rounded(double(length) * double(radius) / std::max(arc.radius, 1));
  };
  const auto pushed = [&](point_t p, int64_t anticlockwiseBy) {
    return moved(p, scaled(difference(arc.centre.y, p.y), anticlockwiseBy),
                 scaled(difference(p.x, arc.centre.x), anticlockwiseBy));
  };
  const auto corner = [&](point_t p, length_t radius) {
    return moved(arc.centre, scaled(difference(p.x, arc.centre.x), radius),
                 scaled(difference(p.y, arc.centre.y), radius));
  };
  if (record.spotType == DSP_SQUARE) {
    // Moves the start back and the end forward along the tangent, whichever way the arc turns.
    arc.start = pushed(arc.start, arc.clockwise ? half : -half);
    arc.end = pushed(arc.end, arc.clockwise ? -half : half);
  }
  const bool round = record.spotType == DSP_ROUND;
  const length_t inner = arc.radius - half, outer = clamped(int64_t(arc.radius) + half);
  shape_clipper_t shape(output);
  // Out at the start, along the outer arc, in at the end, and back along the inner arc in the
  // opposite direction. For an anticlockwise arc about (0, 0) from (50, 0) to (0, 50) with width
  // 10, the corners are (45, 0), (55, 0), (0, 55) and (0, 45).
  shape.startAt(corner(arc.start, inner));
  addCap(shape, round, corner(arc.start, outer), arc.start, half, arc.clockwise);
  shape.arcTo(corner(arc.end, outer), arc.centre, outer, arc.clockwise);
  addCap(shape, round, corner(arc.end, inner), arc.end, half, arc.clockwise);
  shape.arcTo(corner(arc.start, inner), arc.centre, inner, !arc.clockwise);
  shape.finish();
}

}  // namespace

void outlineWideLine(clip_output_t& output, point_t start, point_t end) {
  const clip_record_t& record = output.record();
  const bool straight = start.x == end.x || start.y == end.y;
  useThinAndSolid(output);
  if (straight && record.spotType == DSP_SQUARE)
    output.clippedRectangle(RFILLOP, grown(boxBetween(start, end), record.halfWidth()));
  else if (straight && record.spotType == DSP_ROUND)
    outlineStraightRoundLine(output, boxBetween(start, end));
  else
    outlineSlantedLine(output, start, end);
  // Filling has left the device's pen on some outline, but the next line expects it at this end if
  // that is inside.
  output.moveIfInside(end);
  restoreAttributes(output);
}

void outlineWideCircle(clip_output_t& output, point_t centre, length_t radius) {
  const int64_t half = output.record().halfWidth();
  useThinAndSolid(output);
  fillRing(output, centre, radius + half, radius - half);
  restoreAttributes(output);
  output.moveIfInside(centre);
}

void outlineWideArc(clip_output_t& output, const circle_arc_t& arc) {
  const int64_t width = output.record().width, half = output.record().halfWidth();
  useThinAndSolid(output);
  if (arc.start == arc.end)
    fillRing(output, arc.centre, arc.radius + half, arc.radius - half);
  else if (closesToRing(arc, output.record().width))
    fillRing(output, arc.centre, arc.radius + half, arc.radius - width);
  else
    fillBand(output, arc);
  output.moveIfInside(arc.end);
  restoreAttributes(output);
}

}  // namespace kavit::display
