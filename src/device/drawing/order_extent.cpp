/*
 * Bounds an order by simple arithmetic and tells where the current point stands after it. Both
 * functions need the point reached so far, because lines and circles start there without storing
 * it. So pointAfterOrder has to be applied to each order in turn, also to those that have no
 * extent.
 */
#include "device/drawing/order_extent.h"

#include <algorithm>
#include <cstdlib>

#include "device/drawing/draw_state.h"

namespace kavit::device {

namespace {

box_t grown(const box_t& box, int margin) {
  margin = std::abs(margin);
  return {{box.ll.x - margin, box.ll.y - margin}, {box.ur.x + margin, box.ur.y + margin}};
}

box_t boxOfPoints(order16_t order, point_t first) {
  box_t box{first, first};
  for (int i = order.pointCount(); i-- > 0;) {
    const point_t p = order.point(i);
    box = {{std::min(box.ll.x, p.x), std::min(box.ll.y, p.y)},
           {std::max(box.ur.x, p.x), std::max(box.ur.y, p.y)}};
  }
  return box;
}

}  // namespace

std::optional<box_t> extentOfOrder(order16_t order, point_t from, int lineWidth) {
  const auto around = [](point_t centre, int radius) { return grown({centre, centre}, radius); };
  switch (order.opcode()) {
    case LINEOP:
      return grown(boxOfPoints(order, from), lineWidth);
    case ARCOP:
      // The box of the full circle, whichever part the arc sweeps. Point 0 is the centre, not the
      // start.
      return around(order.point(0), order.length() + lineWidth);
    case CIRCLEOP:
      return around(from, order.length() + lineWidth);
    case FCIRCLEOP:
      return around(from, order.length());
    case CFILLOP:
      return around(order.point(), order.length());
    case RFILLOP:
      return boxOfPoints(order, order.point());
    case FINGEROP:
    case BULLETOP: {
      const point_t a = order.point(0), b = order.point(1);
      // Half of |dx| + |dy| is never less than half the width of the end, so a rounded end fits
      // too: corners (0,0) and (30,40) lie 50 apart, and the margin is 35 where 25 would do.
      return grown(boxOfPoints(order, a), (std::abs(a.x - b.x) + std::abs(a.y - b.y) + 1) / 2);
    }
    default:
      return std::nullopt;
  }
}

point_t pointAfterOrder(order16_t order, point_t from, int pattern) {
  switch (order.opcode()) {
    case MOVEOP:
    case LINEOP:
    case POINTOP:
    case ARCOP:
    case SFILLOP:
    case CFILLOP:
      return order.pointCount() > 0 ? order.lastPoint() : from;
    case RFILLOP:
      return pattern == patternOutline ? order.point() : from;
    default:
      return from;
  }
}

}  // namespace kavit::device
