// Writing display orders (see orders.h) to the end of a stream, in either form:
//
//   appendShortOrder(stream, COLOUROP, 5);
//   order_writer_t(stream, ARCOP, orderPickable).lengths({radius}).points({centre, end});
//   order_writer_t(stream, SAVEREGOP).points({low, high}).operand(int16_t(region));
#pragma once

#include <algorithm>
#include <initializer_list>

#include "device/drawing/orders.h"

namespace kavit {

inline void appendOrders(order_stream_t& stream, order_bytes_t bytes) {
  stream.insert(stream.end(), bytes.begin(), bytes.end());
}

inline void appendShortOrder(order_stream_t& stream, dsp_opcode_t opcode, int datum = 0) {
  const uint8_t entry[] = {opcode, 0, uint8_t(datum), uint8_t(datum >> 8)};
  appendOrders(stream, entry);
}

// Builds one long entry. The parts are given in the order in which they are stored: rotation, lengths,
// points, operands. After every step the stream ends in a whole entry, with its flags, size and zero padding.
template <class unit_t>
class basic_order_writer_t {
 public:
  // `flags` may hold orderPickable and orderMirrored.
  basic_order_writer_t(order_stream_t& stream, dsp_opcode_t opcode, unsigned flags = 0)
      : stream_(stream),
        start_(stream.size()),
        end_(start_),
        word_(uint16_t(unsigned(opcode) | orderLong | (flags & (orderPickable | orderMirrored)))) {
    grow(orderHeaderSize);
  }

  // Goes on with the stream's last entry, which begins at `start` and has no padding: for more points or
  // operands.
  static basic_order_writer_t extend(order_stream_t& stream, size_t start) {
    return basic_order_writer_t(stream, start);
  }

  basic_order_writer_t& rotation(int32_t rotation) {
    word_ |= orderHasRotation;
    return operand(rotation);
  }
  basic_order_writer_t& lengths(std::span<const coord_t> lengths) {
    word_ |= orderHasLengths;
    operand(int32_t(lengths.size()));
    for (const coord_t length : lengths) operand(unit_t(length));
    return *this;
  }
  basic_order_writer_t& lengths(std::initializer_list<coord_t> list) {
    return lengths(std::span(list.begin(), list.size()));
  }

  // More than six points are for entries that hold nothing else.
  basic_order_writer_t& points(std::span<const point_t> points) {
    const size_t count = ((word_ & orderPointBits) >> orderPointShift) + points.size();
    word_ = uint16_t((word_ & ~orderPointBits) | std::min<size_t>(count, orderManyPoints) << orderPointShift);
    uint8_t* place = grow(points.size() * 2 * sizeof(unit_t));
    for (const point_t point : points) {
      const unit_t pair[] = {unit_t(point.x), unit_t(point.y)};
      std::memcpy(place, pair, sizeof pair);
      place += sizeof pair;
    }
    return *this;
  }
  basic_order_writer_t& points(std::initializer_list<point_t> list) {
    return points(std::span(list.begin(), list.size()));
  }
  basic_order_writer_t& point(point_t point) { return points(std::span(&point, 1)); }

  // The value as it lies in memory: its type gives the width. A point_t is two 32-bit operands in both forms.
  template <class value_t>
  requires std::is_trivially_copyable_v<value_t> basic_order_writer_t& operand(const value_t& value) {
    std::memcpy(grow(sizeof value), &value, sizeof value);
    return *this;
  }
  basic_order_writer_t& operands(order_bytes_t bytes) {
    std::ranges::copy(bytes, grow(bytes.size()));
    return *this;
  }
  basic_order_writer_t& unused(size_t count) {
    grow(count);
    return *this;
  }
  // The characters that end a text entry, with at least one byte of padding.
  basic_order_writer_t& text(std::string_view characters) {
    std::ranges::copy(characters, grow(characters.size() + 1));
    return *this;
  }

 private:
  basic_order_writer_t(order_stream_t& stream, size_t start)
      : stream_(stream), start_(start), end_(stream.size()) {
    std::memcpy(&word_, &stream[start], sizeof word_);
  }

  uint8_t* grow(size_t count) {
    end_ += count;
    const size_t size = (end_ - start_ + 3) & ~size_t(3);
    stream_.resize(start_ + size);
    const uint16_t header[] = {word_, uint16_t(size)};
    std::memcpy(&stream_[start_], header, sizeof header);
    return stream_.data() + end_ - count;
  }

  order_stream_t& stream_;
  size_t start_, end_;
  uint16_t word_ = 0;
};

using order_writer_t = basic_order_writer_t<int32_t>;
using order16_writer_t = basic_order_writer_t<int16_t>;

// Appends the 16-bit form of an entry.
void appendCompressed(order_stream_t& stream, dsp_order_t order);

}  // namespace kavit
