#include "geometry/point_in_outline.h"

#include "geometry/edge.h"

namespace kavit {

// An edge crosses the scan line when one end lies above it and the other does not. Each end of a closed
// outline counts the same way for both edges that share it, so corners on the scan line need no care.

void outline_crossings_t::add(const edge_t& edge) {
  if (edge.start == p_ && !edge.isCircle()) onOutline_ = true;
  if (!edge.isLine()) {
    addCurve(edge);
    return;
  }
  const auto [start, end] = lineFromSegment(edge);
  if ((start.y > p_.y) == (end.y > p_.y)) {
    if (start.y == p_.y && end.y == p_.y && pointInBox(p_, boxOfTwoPoints(start, end))) onOutline_ = true;
    return;
  }
  if (p_.x < std::min(start.x, end.x)) {
    ++right_;
  } else if (p_.x > std::max(start.x, end.x)) {
    ++left_;
  } else {
    const double slope = (static_cast<double>(end.x) - start.x) / (static_cast<double>(end.y) - start.y);
    addCrossing(start.x + (static_cast<double>(p_.y) - start.y) * slope);
  }
}

void outline_crossings_t::addCrossing(double x) {
  const coord_t crossing = toCoord(x);
  if (crossing == p_.x)
    onOutline_ = true;
  else
    ++(crossing < p_.x ? left_ : right_);
}

// Cuts the curve at the top and the bottom of its circle. Going counter-clockwise, the pieces on the right
// rise and those on the left fall.
void outline_crossings_t::addCurve(const edge_t& edge) {
  real_circle_t circle;
  point_t from, to;
  int turns = 2;  // tops and bottoms passed
  bool right = true;
  if (edge.isCircle()) {
    circle = realCircle(circleFromSegment(edge));
    from = to = toCoordPoint({circle.centre.x + circle.radius, circle.centre.y});
  } else {
    const arc_t arc = arcFromSegment(edge);
    circle = arcCircle(arc);
    from = arc.clockwise ? arc.end : arc.start;
    to = arc.clockwise ? arc.start : arc.end;
    right = from.x >= circle.centre.x;
    if (right != (to.x >= circle.centre.x))
      turns = 1;
    else if (right ? from.y <= to.y : to.y <= from.y)
      turns = 0;
  }

  const auto [centre, radius] = circle;
  const double dy = p_.y - centre.y;
  double y = from.y;
  for (; turns >= 0; --turns, right = !right) {
    const double next = turns == 0 ? to.y : (right ? centre.y + radius : centre.y - radius);
    if ((y > p_.y) != (next > p_.y)) {
      const double half = std::sqrt(std::max(0.0, (radius - dy) * (radius + dy)));
      addCrossing(right ? centre.x + half : centre.x - half);
    }
    if (turns > 0 && toCoordPoint({centre.x, next}) == p_) onOutline_ = true;
    y = next;
  }
}

bool pointInsideEdges(point_t p, std::span<const edge_t> edges) {
  outline_crossings_t crossings(p);
  for (const edge_t& edge : edges) crossings.add(edge);
  return crossings.inside();
}

}  // namespace kavit
