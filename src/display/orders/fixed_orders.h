// The orders of a fixed size, as values. The calls and the stages make millions of them for one picture, so
// these need no memory but the stack; orders that grow are written with the order writer.
#pragma once

#include <array>
#include <cstring>

#include "device/drawing/ndc.h"
#include "device/drawing/orders.h"
#include "display/transform/transformation.h"
#include "display/types.h"

namespace kavit::display {

constexpr unsigned withPoints(unsigned count) {
  return count << orderPointShift;
}

inline std::array<uint8_t, orderHeaderSize> shortOrder(dsp_opcode_t opcode, int datum = 0) {
  return {opcode, 0, uint8_t(datum), uint8_t(datum >> 8)};
}

// A long order of these parts as they lie in memory, padded with zeros.
template <class... part_t>
auto longOrder(dsp_opcode_t opcode, unsigned flags, const part_t&... parts) {
  std::array<uint8_t, (orderHeaderSize + (sizeof(part_t) + ...) + 3) / 4 * 4> entry{};
  const uint16_t header[] = {uint16_t(flags | unsigned(opcode) | orderLong), uint16_t(entry.size())};
  std::memcpy(entry.data(), header, sizeof header);
  uint8_t* place = entry.data() + sizeof header;
  ((std::memcpy(place, &parts, sizeof parts), place += sizeof parts), ...);
  return entry;
}

// Operands only: nothing of it is transformed.
template <class... operand_t>
auto plainOrder(dsp_opcode_t opcode, const operand_t&... operands) {
  return longOrder(opcode, 0, operands...);
}
// One length, and then whatever `flags` announce.
template <class... part_t>
auto lengthOrder(dsp_opcode_t opcode, unsigned flags, length_t length, const part_t&... rest) {
  return longOrder(opcode, flags | orderHasLengths, int32_t(1), length, rest...);
}

inline auto moveOrder(point_t p) {
  return longOrder(MOVEOP, withPoints(1), p);
}
inline auto lineOrder(point_t p) {
  return longOrder(LINEOP, orderPickable | withPoints(1), p);
}
// The four sides of a box, for a pen that stands at the first corner.
inline auto sidesOrder(const corners_t& corners) {
  return longOrder(LINEOP, orderPickable | withPoints(4), corners[1], corners[2], corners[3], corners[0]);
}
inline auto startFillOrder(point_t p) {
  return longOrder(SFILLOP, orderPickable | withPoints(1), p);
}
inline auto rectangleOrder(dsp_opcode_t opcode, const box_t& box) {
  return longOrder(opcode, orderPickable | withPoints(2), box);
}
inline auto circleOrder(length_t radius) {
  return lengthOrder(CIRCLEOP, orderPickable, radius);
}
inline auto arcOrder(length_t radius, point_t centre, point_t end, bool clockwise) {
  return lengthOrder(ARCOP, orderPickable | withPoints(2) | (clockwise ? orderMirrored : 0), radius, centre,
                     end);
}
inline auto widthOrder(length_t width) {
  return lengthOrder(WIDTHOP, 0, width);
}
inline auto transformOrder(const dsp_xform_t& block) {
  return plainOrder(TRANSOP, packed(block));
}

// The operands of SWSTYLEOP.
struct software_style_t {
  length_t length = 0;
  style_t pattern = DSP_SOLID_LINE;
  friend bool operator==(const software_style_t&, const software_style_t&) = default;
};

// The operands of GRIDOP.
struct grid_t {
  box_t area;  // from the first grid point
  point_t origin, step;
};

// The operands of STEXTOP, before its count and its characters.
struct stroke_text_t {
  int32_t font = 0;  // 8 bits in the order, and three bytes of zeros
  length_t fontHeight = 0, pitch = 0;
  point_t offset;  // of the line, in the font's units
};

inline corners_t cornersOf(dsp_order_t order) {
  return {order.point(0), order.point(1), order.point(2), order.point(3)};
}

// Replaces each point of an order by what `map` makes of it.
template <class map_t>
void mapPoints(editable_order_t order, const map_t& map) {
  const int count = order.pointCount();
  if (count == 0) return;
  for (int i = 0, at = order.pointsOffset(); i < count; ++i, at += editable_order_t::pointSize)
    order.setAt(at, map(order.at<point_t>(at)));
}

}  // namespace kavit::display
