// Reading display orders, the one byte format that the display package, its segments and the interpreter
// share.
//
// A stream is entries laid end to end, each a multiple of 4 bytes. An entry begins with its opcode, a byte of
// flags and a 16-bit word: the size of a long entry, or the datum of a short one. A long entry goes on with a
// rotation, a count and that many lengths, and points, each only where the flags say so, and then the
// operands of its opcode. Lengths and coordinates have 32 bits up to the compress stage and 16 after it;
// nothing in a stream tells which.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

#include "device/drawing/opcodes.h"
#include "runtime/point.h"

namespace kavit {

static_assert(std::endian::native == std::endian::little, "orders are little-endian, also in segment files");

using order_bytes_t = std::span<const uint8_t>;
using order_stream_t = std::vector<uint8_t>;

// Bits of an entry's first 16-bit word, above the opcode.
enum order_flag_t : uint16_t {
  orderPointBits = 0x0700,  // 0 to 6 points; 7: as many as the size has room for
  orderHasLengths = 0x0800,
  orderHasRotation = 0x1000,
  orderMirrored = 0x2000,  // of an arc: clockwise
  orderPickable = 0x4000,
  orderLong = 0x8000,
};

constexpr int orderHeaderSize = 4;
constexpr int orderPointShift = 8;
constexpr int orderManyPoints = 7;
constexpr int maxOrderSize = 1536;

// A view of one entry. `unit_t` is the type of its lengths and coordinates; with a `byte_t` that is not const
// the entry can be changed in place. Nothing beyond the entry's size is ever touched: what would lie there
// reads as 0.
template <class unit_t, class byte_t = const uint8_t>
class order_view_t {
 public:
  static constexpr int unitSize = sizeof(unit_t);
  static constexpr int pointSize = 2 * unitSize;

  // `entry` must have passed `wholeOrderAt`, or come from the order writer.
  explicit order_view_t(byte_t* entry) : entry_(entry) {
    std::memcpy(&word_, entry, sizeof word_);
    std::memcpy(&second_, entry + sizeof word_, sizeof second_);
  }
  operator order_view_t<unit_t>() const requires(!std::is_const_v<byte_t>) {
    return order_view_t<unit_t>(entry_);
  }

  dsp_opcode_t opcode() const { return dsp_opcode_t(word_ & 0xFF); }
  uint16_t flags() const { return word_ & 0xFF00; }
  bool isLong() const { return word_ & orderLong; }
  bool pickable() const { return word_ & orderPickable; }
  bool mirrored() const { return word_ & orderMirrored; }
  bool hasRotation() const { return word_ & orderHasRotation; }
  bool hasLengths() const { return word_ & orderHasLengths; }
  int size() const { return isLong() ? second_ : orderHeaderSize; }
  int16_t datum() const { return second_; }
  std::span<byte_t> bytes() const { return {entry_, size_t(size())}; }

  int32_t rotation() const { return hasRotation() ? at<int32_t>(orderHeaderSize) : 0; }
  int lengthCount() const {
    const int count = hasLengths() ? at<int32_t>(countOffset()) : 0;
    return count >= 0 && count <= size() / unitSize ? count : 0;
  }
  coord_t length(int index = 0) const { return at<unit_t>(lengthsOffset() + index * unitSize); }
  int pointCount() const {
    const int count = (word_ & orderPointBits) >> orderPointShift;
    return count == orderManyPoints ? (size() - orderHeaderSize) / pointSize : count;
  }
  point_t point(int index = 0) const {
    const int offset = pointsOffset() + index * pointSize;
    return {at<unit_t>(offset), at<unit_t>(offset + unitSize)};
  }
  point_t lastPoint() const { return point(pointCount() - 1); }

  // What follows the points, padding included; `offset` counts bytes from there, and so is the same in both
  // forms.
  std::span<byte_t> operands() const {
    return operandsOffset() < size() ? bytes().subspan(operandsOffset()) : std::span<byte_t>();
  }
  template <class value_t = int32_t>
  value_t operand(int offset = 0) const {
    return at<value_t>(operandsOffset() + offset);
  }
  // Two 32-bit operands, as in windows, boxes and grids.
  point_t operandPoint(int offset = 0) const { return {operand(offset), operand(offset + 4)}; }
  // The characters of STEXTOP and HTEXTOP; empty if the entry is too small for their count.
  std::string_view text() const {
    const bool hardware = opcode() == HTEXTOP;
    const int count = operand<int16_t>(hardware ? 2 : 20);
    const int start = operandsOffset() + (hardware ? 4 : 24);
    if (count <= 0 || start + count > size()) return {};
    return {reinterpret_cast<const char*>(entry_ + start), size_t(count)};
  }

  // Any field, by its offset from the start of the entry.
  template <class value_t>
  value_t at(int offset) const {
    value_t value{};
    if (holds(offset, sizeof value)) std::memcpy(&value, entry_ + offset, sizeof value);
    return value;
  }
  int lengthsOffset() const { return countOffset() + (hasLengths() ? 4 : 0); }
  int pointsOffset() const { return lengthsOffset() + lengthCount() * unitSize; }
  int operandsOffset() const { return pointsOffset() + pointCount() * pointSize; }

  template <class value_t>
  void setAt(int offset, const value_t& value) {
    if (holds(offset, sizeof value)) std::memcpy(entry_ + offset, &value, sizeof value);
  }
  void setOpcode(dsp_opcode_t opcode) { setAt(0, word_ = uint16_t(flags() | opcode)); }
  void setFlag(order_flag_t flag, bool on) { setAt(0, word_ = uint16_t(on ? word_ | flag : word_ & ~flag)); }
  void setDatum(int16_t datum) { setAt(sizeof word_, second_ = datum); }
  void setRotation(int32_t rotation) { setAt(orderHeaderSize, rotation); }
  void setLength(int index, coord_t length) { setAt(lengthsOffset() + index * unitSize, unit_t(length)); }
  void setPoint(int index, point_t point) {
    const int offset = pointsOffset() + index * pointSize;
    setAt(offset, unit_t(point.x));
    setAt(offset + unitSize, unit_t(point.y));
  }
  template <class value_t>
  void setOperand(int offset, const value_t& value) {
    setAt(operandsOffset() + offset, value);
  }

 private:
  int countOffset() const { return orderHeaderSize + (hasRotation() ? 4 : 0); }
  bool holds(int offset, int count) const { return offset >= 0 && offset + count <= size(); }

  byte_t* entry_;
  uint16_t word_;
  int16_t second_;
};

using dsp_order_t = order_view_t<int32_t>;
using editable_order_t = order_view_t<int32_t, uint8_t>;
using order16_t = order_view_t<int16_t>;

// Whether `bytes` begin with an entry of a possible size that lies wholly inside them.
inline bool wholeOrderAt(order_bytes_t bytes) {
  if (bytes.size() < orderHeaderSize) return false;
  const int size = order16_t(bytes.data()).size();
  return size >= orderHeaderSize && size % 4 == 0 && size_t(size) <= bytes.size();
}

// The entries of a stream, for a range-for. A damaged entry ends the stream.
template <class unit_t, class byte_t = const uint8_t>
class order_range_t {
 public:
  explicit order_range_t(std::span<byte_t> bytes) : rest_(bytes) {}
  order_range_t begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return !wholeOrderAt(rest_); }
  order_view_t<unit_t, byte_t> operator*() const { return order_view_t<unit_t, byte_t>(rest_.data()); }
  order_range_t& operator++() {
    rest_ = rest_.subspan((**this).size());
    return *this;
  }

 private:
  std::span<byte_t> rest_;
};

using orders_t = order_range_t<int32_t>;  // for (dsp_order_t order : orders_t(bytes))
using editable_orders_t = order_range_t<int32_t, uint8_t>;
using orders16_t = order_range_t<int16_t>;

}  // namespace kavit
