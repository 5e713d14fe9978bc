/*
 * Writes drawing orders into byte streams, narrows them and reads them back to check that nothing
 * is lost. order_writer_t and appendShortOrder build the wide form, with coordinates of four
 * bytes; compressed() walks it with orders_t and appends each order in the form with two-byte
 * coordinates, which orders16_t then walks. Both walks step by the size stored in an order's
 * header, so a size that cannot be right has to end them.
 */
#include <gtest/gtest.h>

#include "device/drawing/order_writer.h"

using namespace kavit;

namespace {

order_stream_t compressed(const order_stream_t& stream) {
  order_stream_t result;
  for (const dsp_order_t order : orders_t(stream)) appendCompressed(result, order);
  return result;
}

TEST(Orders, HaveTheirStoredBytesInBothForms) {
  order_stream_t stream;
  order_writer_t(stream, LINEOP, orderPickable).points({{10, 20}, {30, 40}});
  appendShortOrder(stream, COLOUROP, -1);
  // The size after the two leading bytes counts the header too: 4 + 4 * 4 = 20 in the wide form
  // and 4 + 4 * 2 = 12 in the narrow one. The short colour order is the same in both.
  EXPECT_EQ(stream, (order_stream_t{0x15, 0xC2, 20, 0, 10, 0, 0, 0, 20,   0, 0,   0,
                                    30,   0,    0,  0, 40, 0, 0, 0, 0x23, 0, 255, 255}));
  EXPECT_EQ(compressed(stream),
            (order_stream_t{0x15, 0xC2, 12, 0, 10, 0, 20, 0, 30, 0, 40, 0, 0x23, 0, 255, 255}));
}

TEST(Orders, KeepTheirPartsThroughCompression) {
  order_stream_t stream;
  order_writer_t(stream, DRILLOP).lengths({7}).point({-3, 4}).operand(int16_t(1));
  order_writer_t(stream, HTEXTOP)
      .rotation(90)
      .lengths({5, 6})
      .point({1, 2})
      .operand(int16_t(0))
      .operand(int16_t(4))
      .text("abcd");
  order_writer_t(stream, SWSTYLEOP).operand(300).operand(0x12345678);
  order_writer_t(stream, HWCLIPOP).operand(box_t{{1, 2}, {3, -4}});
  // The offset of the line order is kept so that extend can add points to it and enlarge its size.
  // It stays good while the vector grows.
  const size_t line = stream.size();
  order_writer_t(stream, LINEOP).point({0, 0});
  for (int i = 1; i < 9; ++i) order_writer_t::extend(stream, line).point({i, -i});

  const order_stream_t narrow = compressed(stream);
  std::vector<order16_t> orders;
  std::vector<int> sizes;
  for (const order16_t order : orders16_t(narrow)) {
    orders.push_back(order);
    sizes.push_back(order.size());
  }
  ASSERT_EQ(sizes, (std::vector{20, 32, 12, 12, 40}));
  EXPECT_EQ(orders[0].length(), 7);
  EXPECT_EQ(orders[0].point(), (point_t{-3, 4}));
  EXPECT_EQ(orders[0].operand<int16_t>(), 1);
  EXPECT_EQ(orders[1].rotation(), 90);
  EXPECT_EQ(orders[1].text(), "abcd");
  EXPECT_EQ(orders[2].operand<int16_t>(), 300);
  // These operands keep four bytes each when narrowed, so the second is at offset 4; the clip box
  // below shrinks to two bytes a number.
  EXPECT_EQ(orders[2].operand(4), 0x12345678);
  EXPECT_EQ(orders[3].operand<int16_t>(6), -4);
  EXPECT_EQ(orders[4].lastPoint(), (point_t{8, -8}));
}

TEST(Orders, ADamagedSizeEndsTheStream) {
  // Sizes 0 and 2 are less than a header, 6 is no multiple of four, and 16 exceeds the 12 bytes
  // left. Only the colour order in front may be counted.
  for (const uint8_t size : {0, 2, 6, 16}) {
    const order_stream_t stream{COLOUROP, 0, 1, 0, NULLOP, 0x80, size, 0, 0, 0, 0, 0, COLOUROP, 0, 2, 0};
    int count = 0;
    for (const order16_t order : orders16_t(stream)) count += order.size() / orderHeaderSize;
    EXPECT_EQ(count, 1) << int(size);
  }
}

}  // namespace
