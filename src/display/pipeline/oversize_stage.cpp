/*
 * Grows filled rectangles, circles, line widths, fingers and bullets by the oversize setting, and
 * leaves other orders as they are. Orders pass through held_ first, then are copied to output_ and
 * changed there in place. Sums are made in 64 bits and clamped, so that large coordinates cannot
 * wrap.
 */
#include "display/pipeline/oversize_stage.h"

#include "display/transform/coordinates.h"

namespace kavit::display {

namespace {

// Of two equal coordinates `greater` is the one that grows.
void pushApart(coord_t& greater, coord_t& lesser, int64_t amount) {
  // Works whichever corner is the larger: 10 and 4 by 3 become 13 and 1, and 4 and 10 become 1 and
  // 13.
  if (greater < lesser) amount = -amount;
  greater = clamped(greater + amount);
  lesser = clamped(lesser - amount);
}

// The points of a finger or bullet are two pairs of opposite corners: the outer two and the inner two.
void growMarker(editable_order_t order, int64_t amount) {
  corners_t corners{order.point(0), order.point(1), order.point(2), order.point(3)};
  pushApart(corners[0].x, corners[3].x, amount);
  pushApart(corners[0].y, corners[3].y, amount);
  pushApart(corners[1].x, corners[2].x, amount);
  // Point 2 comes first here, so if the inner two have equal y, it is the one that moves up.
  pushApart(corners[2].y, corners[1].y, amount);
  order.setAt(order.pointsOffset(), corners);
}

void grow(editable_order_t order, int64_t amount) {
  switch (order.opcode()) {
    case RFILLOP:
      return order.setAt(order.pointsOffset(), grown({order.point(0), order.point(1)}, amount));
    case CFILLOP:
      return order.setLength(0, clamped(order.length() + amount));
    case WIDTHOP:
      // A line grows on both sides: width 10 with oversize 3 gives 16. Widths of 0 and 1 are left
      // alone.
      if (order.length() > 1) order.setLength(0, clamped(order.length() + 2 * amount));
      return;
    case FINGEROP:
    case BULLETOP:
      return growMarker(order, amount);
    default:
      return;
  }
}

}  // namespace

void oversize_stage_t::process(order_bytes_t orders, flush_code_t code) {
  held_.take(orders, code, code, orders.size(),
             [this](order_bytes_t run, flush_code_t runCode) { redoversizer(run, runCode); });
}

void oversize_stage_t::redoversizer(order_bytes_t orders, flush_code_t code) {
  output_.assign(orders.begin(), orders.end());
  for (const editable_order_t order : editable_orders_t(output_)) grow(order, settings().oversize);
  passAny(output_, code);
}

}  // namespace kavit::display
