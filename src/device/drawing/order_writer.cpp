/*
 * Copies 32-bit entries into a stream with their lengths and coordinates cut to 16 bits. Operands
 * keep their width, except in the style and clip orders, whose geometry lies among the operands
 * and is rewritten field by field. Other entries are copied as they are.
 */
#include "device/drawing/order_writer.h"

namespace kavit {

namespace {

void appendWithNarrowedGeometry(order_stream_t& stream, dsp_order_t order) {
  const int lengths = order.lengthsOffset(), operands = order.operandsOffset();
  if (operands > order.size()) return;  // damaged: it promises more than it holds
  const int units = (operands - lengths) / dsp_order_t::unitSize;
  // Each unit saves 2 bytes, and the sum is rounded up to a multiple of 4. An arc with one length
  // and two points has 28 bytes and 5 units: 18 bytes, stored as 20.
  const int size = (order.size() - units * order16_t::unitSize + 3) & ~3;
  stream.resize(stream.size() + size);
  // Taken after the resize, which may move the buffer; for the same reason the order must not lie
  // in this stream.
  uint8_t* const entry = stream.data() + stream.size() - size;
  const uint8_t* const source = order.bytes().data();

  std::memcpy(entry, source, lengths);
  std::memcpy(entry + 2, &size, sizeof(int16_t));
  uint8_t* place = entry + lengths;
  // Copies the low half of each little-endian value, so values must already fit 16 bits.
  for (int offset = lengths; offset < operands; offset += dsp_order_t::unitSize, place += order16_t::unitSize)
    std::memcpy(place, source + offset, order16_t::unitSize);
  std::copy(source + operands, source + order.size(), place);
}

}  // namespace

void appendCompressed(order_stream_t& stream, dsp_order_t order) {
  if (order.isLong() && (order.hasLengths() || order.pointCount() > 0)) {
    appendWithNarrowedGeometry(stream, order);
  } else if (order.opcode() == SWSTYLEOP) {
    order16_writer_t(stream, SWSTYLEOP)
        .operand(int16_t(order.operand(0)))
        .unused(2)
        .operand(order.operand(4));
  } else if (order.opcode() == CLIPRECTOP || order.opcode() == HWCLIPOP) {
    order16_writer_t writer(stream, order.opcode());
    for (const int offset : {0, 4, 8, 12}) writer.operand(int16_t(order.operand(offset)));
  } else {
    appendOrders(stream, order.bytes());
  }
}

}  // namespace kavit
