#include "display/clipping/shape_clipper.h"

#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

// The side of one of the rectangle's four border lines on which the rectangle lies.
class half_plane_t {
 public:
  // In the order left, right, bottom, top.
  half_plane_t(const box_t& rectangle, int number)
      : upright_(number < 2),
        inward_(number % 2 == 0 ? 1 : -1),
        border_(across(inward_ > 0 ? rectangle.ll : rectangle.ur)) {}

  bool holds(point_t p) const { return depthOf(p) >= 0; }
  int64_t depthOf(point_t p) const { return inward_ * difference(across(p), border_); }
  // The point of a circle that lies deepest inside, or with a negative radius farthest outside.
  point_t pole(point_t centre, int64_t radius) const {
    return upright_ ? moved(centre, inward_ * radius, 0) : moved(centre, 0, inward_ * radius);
  }

  point_t crossing(point_t from, point_t to) const {
    const double rise = double(difference(along(from), along(to))) * double(difference(border_, across(to)));
    return onBorder(truncated(along(to) + rise / double(difference(across(from), across(to)))));
  }

  // One that rounding puts next to an end of the arc, or beyond the end that is kept, is that end, or a short
  // piece could turn into a full circle.
  point_t crossing(const circle_arc_t& arc, bool entering) const {
    const int64_t distance = std::abs(depthOf(arc.centre));
    const int64_t half = halfChord(int64_t(arc.radius) + (distance > arc.radius), distance);
    // An anticlockwise circle enters the left plane below its centre, and the bottom plane right of it.
    const int sign = (upright_ ? -inward_ : inward_) * (entering != arc.clockwise ? 1 : -1);
    const point_t place = onBorder(clamped(along(arc.centre) + sign * half));
    if (adjacent(place, arc.start)) return arc.start;
    if (adjacent(place, arc.end)) return arc.end;
    const point_t kept = entering ? arc.end : arc.start, lost = entering ? arc.start : arc.end;
    const bool nearKept = distanceBetween(place, kept) < distanceBetween(place, lost);
    return nearKept && !on_arc(place, arc) ? kept : place;
  }

 private:
  coord_t across(point_t p) const { return upright_ ? p.x : p.y; }
  coord_t along(point_t p) const { return upright_ ? p.y : p.x; }
  point_t onBorder(coord_t place) const {
    return upright_ ? point_t{border_, place} : point_t{place, border_};
  }

  bool upright_;
  int inward_;
  coord_t border_;
};

// The corner that an anticlockwise walk round the rectangle reaches at the end of a side.
point_t cornerBehind(side_t side, const box_t& rectangle) {
  return anticlockwiseCorners(rectangle)[(side + SIDES - 1) % SIDES];
}

}  // namespace

void shape_clipper_t::startAt(point_t start) {
  closeContour();
  start_ = start;
}

void shape_clipper_t::open() {
  if (!std::exchange(opened_, true)) begin(0, start_);
}

void shape_clipper_t::lineTo(point_t end) {
  open();
  line(0, end);
}

void shape_clipper_t::arcTo(point_t end, point_t centre, length_t radius, bool clockwise) {
  open();
  arc(0, {planes_[0].last, centre, end, radius, clockwise});
}

void shape_clipper_t::closeContour() {
  if (!std::exchange(opened_, false)) return;
  if (planes_[0].last != start_) line(0, start_);
  for (int plane = 0; plane < PLANES; ++plane) {
    const std::optional<point_t> first = std::exchange(planes_[plane].first, {});
    // An arc that begins right outside comes in at its start, which may be the last point, too.
    const point_t last = planes_[plane].last;
    if (first && (*first != last || !half_plane_t(output_.rectangle(), plane).holds(last)))
      line(plane + 1, *first);
  }
}

void shape_clipper_t::finish() {
  closeContour();
  if (std::exchange(written_, false)) output_.write(shortOrder(EFILLOP));
}

void shape_clipper_t::begin(int plane, point_t start) {
  if (plane == PLANES) {
    output_.write(startFillOrder(start));
    written_ = true;
    return;
  }
  planes_[plane].last = start;
  if (half_plane_t(output_.rectangle(), plane).holds(start)) enter(plane, start);
}

void shape_clipper_t::enter(int plane, point_t entry) {
  if (planes_[plane].first) return line(plane + 1, entry);
  planes_[plane].first = entry;
  begin(plane + 1, entry);
}

void shape_clipper_t::line(int plane, point_t end) {
  if (plane == PLANES) return output_.line(end);
  const half_plane_t half(output_.rectangle(), plane);
  const point_t start = std::exchange(planes_[plane].last, end);
  if (half.holds(start)) {
    line(plane + 1, half.holds(end) ? end : half.crossing(start, end));
  } else if (half.holds(end)) {
    enter(plane, half.crossing(start, end));
    line(plane + 1, end);
  }
}

void shape_clipper_t::arc(int plane, const circle_arc_t& edge) {
  if (edge.start == edge.end) return;
  if (plane == PLANES) return output_.wholeArc(edge);
  const half_plane_t half(output_.rectangle(), plane);
  planes_[plane].last = edge.end;
  const bool startsInside = half.holds(edge.start), endsInside = half.holds(edge.end);

  // With both ends on one side, the arc visits the other if it passes the circle's farthest point there.
  if (startsInside == endsInside) {
    const point_t pole = half.pole(edge.centre, startsInside ? -int64_t(edge.radius) : edge.radius);
    if (half.holds(pole) == startsInside || !on_arc(pole, edge)) {
      if (startsInside) arc(plane + 1, edge);
      return;
    }
  }
  const point_t entry = half.crossing(edge, true), exit = half.crossing(edge, false);
  if (startsInside) arc(plane + 1, edge.part(edge.start, exit));
  if (startsInside && !endsInside) return;
  enter(plane, entry);
  arc(plane + 1, edge.part(entry, endsInside ? edge.end : exit));
}

void shape_clipper_t::addDisc(point_t centre, length_t radius) {
  startAt(centre);
  const visible_circle_t circle = circle_pieces(centre, radius, output_.rectangle());
  switch (circle.visibility) {
    case visibility_t::none:
      return;
    case visibility_t::whole:
      begin(PLANES, centre);
      return output_.write(circleOrder(radius));
    case visibility_t::surrounding:
      begin(PLANES, output_.rectangle().ll);
      return output_.write(sidesOrder(anticlockwiseCorners(output_.rectangle())));
    case visibility_t::pieces:
      return addDiscPieces(circle.pieces);
  }
}

// From the end of each piece the outline follows the rectangle to the start of the next.
void shape_clipper_t::addDiscPieces(const std::vector<circle_piece_t>& pieces) {
  if (pieces.empty()) return;
  begin(PLANES, pieces.front().arc.start);
  for (size_t i = 0; i < pieces.size(); ++i) {
    const circle_piece_t& next = pieces[(i + 1) % pieces.size()];
    output_.arcPiece(pieces[i].arc);
    for (side_t side = pieces[i].exit; side != next.entry; side = side_t((side + 1) % SIDES))
      output_.line(cornerBehind(side, output_.rectangle()));
    output_.line(next.arc.start);
  }
}

}  // namespace kavit::display
