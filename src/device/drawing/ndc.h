// How world coordinates become the 16-bit units of an order stream. The display package chooses and applies
// it, and the interpreter undoes it.
#pragma once

#include "device/drawing/orders.h"

namespace kavit {

// Stream units are window coordinates less the offset, shifted right. As it lies in memory, it is the
// operands of NDCOP, WINNDCOP and LLDNDCOP.
struct ndc_t {
  point_t offset;
  int32_t shift = 0;
  friend bool operator==(const ndc_t&, const ndc_t&) = default;

  point_t toUnits(point_t p) const {
    return {coord_t((int64_t(p.x) - offset.x) >> shift), coord_t((int64_t(p.y) - offset.y) >> shift)};
  }
  box_t boxInUnits(const box_t& box) const { return {toUnits(box.ll), toUnits(box.ur)}; }
  point_t toWorld(point_t p) const {
    return {coord_t((int64_t(p.x) << shift) + offset.x), coord_t((int64_t(p.y) << shift) + offset.y)};
  }
};

template <class unit_t>
ndc_t ndcOf(order_view_t<unit_t> order) {
  return {order.operandPoint(), order.template operand<int16_t>(8) & 31};
}

}  // namespace kavit
