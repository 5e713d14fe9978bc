/*
 * Decides for each stroke, disc or marker whether it is dropped, passed to the device as it is, or
 * cut. Cheap tests of the whole figure come first, and only what crosses the rectangle is split
 * into pieces or, if it is wide, turned into a filled outline. The functions share the pen in the
 * record, which is where the drawing logically stands, while the device's pen may lag behind
 * because moves to outside points are left out. Whoever draws pieces therefore moves to their
 * start first.
 */
#include "display/clipping/stroke_clipping.h"

#include "display/clipping/shape_clipper.h"
#include "display/clipping/wide_outlines.h"
#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

// Far enough outside, and with room left in 16 bits for the round ends.
constexpr box_t MARKER_RANGE{{-27768, -27768}, {27767, 27767}};

// One bit for each side of the box that the point lies beyond.
unsigned box_code(point_t p, const box_t& box) {
  // For the box (0, 0) to (100, 100), the point (120, -5) gives 2 | 8 = 10, and a point on the
  // border gives 0. Two points that share a bit lie beyond the same side, so the line between them
  // cannot touch the box.
  return (p.x < box.ll.x ? 1 : 0) | (p.x > box.ur.x ? 2 : 0) | (p.y > box.ur.y ? 4 : 0) |
         (p.y < box.ll.y ? 8 : 0);
}

point_t limitedTo(const box_t& box, point_t p) {
  return {std::max(box.ll.x, std::min(p.x, box.ur.x)), std::max(box.ll.y, std::min(p.y, box.ur.y))};
}

enum class line_end_t { first, last };

// Where the line from `outer` to `inner` comes into the box, by repeated halving; nothing if it never does.
std::optional<point_t> entryOf(point_t outer, point_t inner, const box_t& box, line_end_t end) {
  // With the box (0, 0) to (100, 100), outer (-10, 50) and inner (30, 50), the middles have x =
  // 10, 0, -5, -3, -2, -1 and -1 again, where the halving stops. That last point is one unit
  // outside, which is why the result is limited to the box.
  const unsigned givenCode = box_code(outer, box);
  if (givenCode == 0) return outer;
  unsigned outerCode = givenCode, innerCode = box_code(inner, box);
  point_t middle = outer;
  for (bool converged = false; !converged && (outerCode & innerCode) == 0;) {
    middle = {coord_t((int64_t(outer.x) + inner.x) >> 1), coord_t((int64_t(outer.y) + inner.y) >> 1)};
    converged = middle == outer || middle == inner;
    const unsigned code = box_code(middle, box);
    // A middle that is outside, but shares no bit with the code it is tested against, becomes the
    // inner point. For a line from (-40, 50) to (40, 210) past that box, the middles (0, 130),
    // (-20, 90) and (-10, 110) have the codes 4, 1 and 5; then both ends share bit 4, and nothing
    // is visible.
    const bool beyond = (code & (end == line_end_t::first ? outerCode : givenCode)) != 0;
    (beyond ? outer : inner) = middle;
    (beyond ? outerCode : innerCode) = code;
  }
  if ((outerCode & innerCode) != 0) return std::nullopt;
  return limitedTo(box, middle);
}

struct visible_line_t {
  point_t start, end;
};

std::optional<visible_line_t> clip_line(point_t start, point_t end, const box_t& box) {
  if ((box_code(start, box) & box_code(end, box)) != 0) return std::nullopt;
  // Both searches start from the given ends and not from each other's result, so the rounding of
  // one does not shift the other. An end inside the box comes back unchanged.
  const std::optional<point_t> first = entryOf(start, end, box, line_end_t::first);
  const std::optional<point_t> last = first ? entryOf(end, start, box, line_end_t::last) : std::nullopt;
  if (!last) return std::nullopt;
  return visible_line_t{*first, *last};
}

bool bothInside(point_t p, point_t q, const box_t& box) {
  return pointInBox(p, box) && pointInBox(q, box);
}

void clipWideLine(clip_output_t& output, point_t start, point_t end) {
  if (start == end) return;
  const clip_record_t& record = output.record();
  // A slanted line can reach farther along an axis than half its width, by the corner of a square
  // end. For a width of 10 the margin is 5 if the line is level or upright, and otherwise 7.
  // Shrunk by it, the rectangle tells which lines need no cut; grown by it, which ones cannot be
  // seen.
  const int64_t margin = start.x == end.x || start.y == end.y ? record.halfWidth() : record.halfDiagonal();
  if (bothInside(start, end, grown(record.rectangle, -margin)))
    output.line(end);
  else if (clip_line(start, end, grown(record.rectangle, margin)))
    outlineWideLine(output, start, end);
}

void writeUncutArc(clip_output_t& output, const circle_arc_t& arc) {
  // If the start is inside, the device's pen already stands there.
  if (!pointInBox(arc.start, output.rectangle())) output.move(arc.start);
  output.wholeArc(arc);
}

void clipWideArc(clip_output_t& output, const circle_arc_t& arc) {
  const clip_record_t& record = output.record();
  const int64_t margin = record.spotType == DSP_ROUND ? record.halfWidth() : record.halfDiagonal();
  if (arc_pieces(arc, grown(record.rectangle, margin)).visibility == visibility_t::none) return;
  if (arc_pieces(arc, grown(record.rectangle, -margin)).visibility == visibility_t::whole)
    writeUncutArc(output, arc);
  else
    outlineWideArc(output, arc);
}

// The device's pen may not stand at the centre: a move to a point outside the rectangle was left out.
void leaveCircleToDevice(clip_output_t& output, length_t radius) {
  output.move(output.record().pen);
  output.write(circleOrder(radius));
}

void clipWideCircle(clip_output_t& output, point_t centre, length_t radius) {
  const int64_t half = output.record().halfWidth();
  const visibility_t nearby = circle_pieces(centre, radius, grown(output.rectangle(), half)).visibility;
  // A circle that surrounds even the grown rectangle passes it at a distance of at least half the
  // width, so none of its line shows.
  if (nearby == visibility_t::none || nearby == visibility_t::surrounding) return;
  if (circle_in_box(centre, radius, grown(output.rectangle(), -half)) == relation_t::inside)
    output.write(circleOrder(radius));
  else if (output.mustCut(radius))
    outlineWideCircle(output, centre, radius);
  else
    leaveCircleToDevice(output, radius);
}

}  // namespace

void clipLine(clip_output_t& output, point_t end) {
  const point_t start = output.record().pen;
  if (output.record().wide()) return clipWideLine(output, start, end);
  // No move is needed: a start inside the rectangle is where the device's pen stands. The other
  // functions must keep it so, by ending at the new pen whenever that is inside.
  if (bothInside(start, end, output.rectangle())) return output.line(end);
  if (const std::optional<visible_line_t> visible = clip_line(start, end, output.rectangle())) {
    output.move(visible->start);
    output.line(visible->end);
  }
}

void clipArc(clip_output_t& output, const circle_arc_t& arc) {
  // It is shorter than a unit of the device. A full turn is drawn as a circle.
  if (arc.start == arc.end) return clipLine(output, arc.end);
  if (output.record().wide()) return clipWideArc(output, arc.measured());
  const relation_t relation = circle_in_box(arc.centre, arc.radius, output.rectangle());
  // The end of the arc is then outside too, and the device's pen may stay where it is.
  if (relation == relation_t::outside) return;
  if (relation == relation_t::inside) return output.wholeArc(arc);

  const visible_arc_t visible = arc_pieces(arc.measured(), output.rectangle());
  if (visible.visibility == visibility_t::whole) return writeUncutArc(output, arc.measured());
  for (const circle_arc_t& piece : visible.pieces) {
    output.move(piece.start);
    output.arcPiece(piece);
  }
  // The last piece may stop at the border or, by rounding, beside the end, and the next order
  // starts from the end.
  if (!visible.pieces.empty()) output.move(arc.end);
}

void clipCircle(clip_output_t& output, length_t radius) {
  const point_t centre = output.record().pen;
  if (output.record().wide()) return clipWideCircle(output, centre, radius);
  const relation_t relation = circle_in_box(centre, radius, output.rectangle());
  if (relation == relation_t::outside) return;
  if (relation == relation_t::inside) return output.write(circleOrder(radius));

  const visible_circle_t visible = circle_pieces(centre, radius, output.rectangle());
  // A circle that surrounds the rectangle shows nothing of its line, unlike a disc, which then
  // fills it.
  if (visible.visibility != visibility_t::pieces) return;
  if (!output.mustCut(radius)) return leaveCircleToDevice(output, radius);
  for (const circle_piece_t& piece : visible.pieces) {
    output.move(piece.arc.start);
    output.arcPiece(piece.arc);
  }
  // Drawing a circle leaves the pen at its centre, but the pieces have taken the device's pen
  // along the outline.
  output.move(centre);
}

void clipDisc(clip_output_t& output, dsp_order_t order, point_t centre) {
  const length_t radius = order.length();
  const relation_t relation = circle_in_box(centre, radius, output.rectangle());
  if (relation == relation_t::outside) return;
  if (relation == relation_t::inside) return output.write(order.bytes());

  const visibility_t visibility = circle_pieces(centre, radius, output.rectangle()).visibility;
  if (visibility == visibility_t::pieces && !output.mustCut(radius)) {
    // FCIRCLEOP is drawn about the pen, which may have been left behind; CFILLOP brings its own
    // centre.
    if (order.opcode() == FCIRCLEOP) output.move(centre);
    return output.write(order.bytes());
  }
  // Left are discs too large for the device or under ppLock, and those that surround the
  // rectangle, which become its four sides.
  shape_clipper_t shape(output);
  shape.addDisc(centre, radius);
  shape.finish();
  if (visibility != visibility_t::none) output.moveIfInside(centre);
}

void clipMarker(clip_output_t& output, dsp_order_t order, bool limitCoordinates) {
  corners_t corners = cornersOf(order);
  const int64_t radius = truncated(distanceBetween(corners[0], corners[1]) / 2);
  // The round ends stick out only along the marker. With corners 0, 1 and 2 at (0, 0), (0, 20) and
  // (100, 0), the radius is 10 and the marker is level, so its box grows by 10 to the left and
  // right and not at all in height.
  const bool level = corners[0].y == corners[2].y, upright = !level && corners[0].x == corners[2].x;
  const int64_t dx = upright ? 0 : radius, dy = level ? 0 : radius;
  const box_t body = boxAround(corners);
  if (!boxesOverlap({moved(body.ll, -dx, -dy), moved(body.ur, dx, dy)}, output.rectangle())) return;
  if (!limitCoordinates || bothInside(body.ll, body.ur, MARKER_RANGE)) return output.write(order.bytes());

  for (point_t& corner : corners) corner = limitedTo(MARKER_RANGE, corner);
  // The order is only a view of the incoming bytes, so the corners are changed in a copy.
  order_stream_t copy(order.bytes().begin(), order.bytes().end());
  editable_order_t(copy.data()).setAt(order.pointsOffset(), corners);
  output.write(copy);
}

}  // namespace kavit::display
