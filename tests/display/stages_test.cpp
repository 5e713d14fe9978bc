/*
 * Feeds hand-made order streams to single pipeline stages and compares what comes out, written as
 * words. A stream is built from separate orders, pushed through the stage under test and collected
 * by a recording stage connected behind it. No device takes part, so settings that describe one
 * are passed in directly. The order buffer is tested through its flush callback instead, by the
 * sizes of the orders it hands over.
 */
#include "display/clipping/clip_stage.h"
#include "display/orders/order_buffer.h"
#include "display/pipeline/normaliser_stage.h"
#include "display/pipeline/oversize_stage.h"
#include "display/pipeline/styler_stage.h"

#include "display_fixture.h"

namespace kavit::display {
namespace {

template <class... order_t>
order_stream_t streamOf(const order_t&... orders) {
  // The fold over the comma appends from left to right, so the stream keeps the order of the
  // arguments. A finished stream may be an argument too, as the clipping tests do.
  order_stream_t stream;
  (appendOrders(stream, orders), ...);
  return stream;
}

class recorder_t : public stage_t {
 public:
  explicit recorder_t(stage_settings_t& settings) : stage_t(settings, noDump) {}
  order_stream_t received;

 private:
  // Appends rather than replaces, so output that arrives in several portions is still compared as
  // a whole.
  void process(order_bytes_t orders, flush_code_t) override { appendOrders(received, orders); }
};

template <class tested_t>
std::string outputOf(const order_stream_t& input, stage_settings_t settings = {}) {
  // Stage and recorder refer to the same local settings, which therefore have to outlive both. The
  // recorder must be connected before the input is sent.
  tested_t stage(settings);
  recorder_t recorder(settings);
  stage.connectTo(recorder);
  stage.receive(input, flushState);
  return inWords(recorder.received);
}

TEST(OrderBuffer, MergesWhatBelongsTogetherAndFlushesWhenFull) {
  std::vector<int> sizes;
  order_buffer_t buffer([&](order_bytes_t orders, flush_code_t code) {
    for (const dsp_order_t order : orders_t(orders)) sizes.push_back(order.size());
    // The negated code closes each flush in the list and cannot be mistaken for an order's size,
    // which is positive.
    sizes.push_back(-code);
  });
  for (int i = 0; i < 200; ++i) buffer.addPoint(LINEOP, {i, i});
  buffer.dspPushTransform({});
  buffer.dspPushTransform({});
  for (const seg_id segment : {1, 2, 3}) buffer.addSegment(segment);
  buffer.dspPushTransform({});
  for (const seg_id segment : {5, 5, 6}) buffer.addSegmentPart(segment, 1, 2);
  // This entry is refused without causing a flush: the expected list has no trace of it.
  EXPECT_EQ(logOf([&] { buffer.buff_geom(order_stream_t(1540)); }),
            "DPX: Entry too large for pipeline buffer (buffer/buff_geom)\n");
  buffer.flush(flushShow);
  buffer.flush(flushState);
  // 191 points of 8 bytes and a 4 byte head make 1532; the next would not fit, so the buffer
  // empties itself with code 0 and 9 points remain. Two transforms in a row leave one of 40 bytes.
  // Three segments share 4 + 3 * 4 = 16 bytes, and the two parts of segment 5 share 24, while 6
  // starts a new order. The last flush is reported though nothing is waiting.
  EXPECT_EQ(sizes, (std::vector{4 + 191 * 8, 0, 4 + 9 * 8, 40, 16, 40, 24, 16, -100, -2}));
}

TEST(Normaliser, RoundsDown) {
  const box_t box{{1000, 2000}, {1400, 2400}};
  // 999 - 1000 = -1, and divided by 4 this stays -1 instead of becoming 0; 2009 gives 9 / 4 = 2.
  // Widths and radii are only scaled, 70000 / 4 = 17500. The window order passes unchanged, unlike
  // the clipping rectangle.
  EXPECT_EQ(outputOf<normaliser_stage_t>(
                streamOf(plainOrder(NDCOP, ndc_t{{1000, 2000}, 2}), moveOrder({999, 2009}), widthOrder(70000),
                         circleOrder(70000), plainOrder(CLIPRECTOP, box), plainOrder(WINDOWOP, box))),
            "normalise device coordinates with offset = 1000,2000 and shift = 2\nmove to -1,2\n"
            "set line width to 17500\ncircle drawn with radius 17500\n"
            "set clipping rectangle to ll = 0,0 ur = 100,100\nset window to ll = 1000,2000 ur = 1400,2400\n");
}

TEST(Normaliser, MeasuresAMovingFigureFromItsOwnOrigin) {
  // Between start and end of the dynamic segment, positions are relative to the 500,500 given
  // beforehand. The same move is absolute again after the end.
  EXPECT_EQ(outputOf<normaliser_stage_t>(streamOf(longOrder(DYNDEFPOSOP, withPoints(1), point_t{500, 500}),
                                                  shortOrder(SDYNSEGOP), moveOrder({510, 520}),
                                                  shortOrder(EDYNSEGOP), moveOrder({510, 520}))),
            "Unknown opcode 7a\nStart fast dynamic segment\nmove to 10,20\nEnd fast dynamic segment\n"
            "move to 510,520\n");
}

TEST(Oversize, GrowsCopperButNotThinLines) {
  // A rectangle gains 5 on each side and a width gains it twice, 4 + 2 * 5 = 14. Width 1 is
  // exempt, and a circle keeps its radius.
  EXPECT_EQ(
      outputOf<oversize_stage_t>(
          streamOf(rectangleOrder(RFILLOP, {{0, 0}, {10, 10}}), widthOrder(1), widthOrder(4), circleOrder(7)),
          {.oversize = 5}),
      "filled rectangle drawn with corners ll = -5,-5 ur = 15,15\nset line width to 1\nset line width to 14\n"
      "circle drawn with radius 7\n");
}

TEST(Styler, CutsDashesOnlyForADeviceWithoutStyles) {
  const auto styled = [](software_style_t style, const auto& order) {
    return outputOf<styler_stage_t>(streamOf(plainOrder(SWSTYLEOP, style), moveOrder({0, 0}), order),
                                    {.altRender = true});
  };
  const style_t half = style_t(0xFFFF0000);
  // Sixteen bits on and sixteen off, at 10 units a bit, give dashes and gaps of 160. The line ends
  // in a gap, yet its last 10 units are drawn so that the end can be seen.
  EXPECT_EQ(styled({10, half}, lineOrder({640, 0})),
            "move to 0,0\nline drawn to 160,0\nmove to 320,0\nline drawn to 480,0\nmove to 630,0\n"
            "line drawn to 640,0\n");
  // Dashes are counted along the longer axis, not along the slope: 16 units of x on a diagonal.
  EXPECT_EQ(styled({1, half}, lineOrder({-40, 40})),
            "move to 0,0\nline drawn to -16,16\nmove to -32,32\nline drawn to -40,40\n");
  // A length of 0 leaves the line solid, and the next check leaves a circle whole that is small
  // against the dash length.
  EXPECT_EQ(styled({0, half}, lineOrder({640, 0})), "move to 0,0\nline drawn to 640,0\n");
  EXPECT_EQ(styled({100, half}, circleOrder(15)), "move to 0,0\ncircle drawn with radius 15\n");
  // Two bits on and six off make a dash of 200 and a gap of 600 along the circumference of about
  // 942. The second dash starts at 800 and is cut short by the end of the circle. The closing move
  // returns to the centre, where the position was before.
  EXPECT_EQ(
      styled({100, style_t(0xC0C0C0C0)}, circleOrder(150)),
      "move to 0,0\nmove to 150,0\ndraw anticlockwise arc to 35,145 with centre 0,0 and radius = 150\n"
      "move to 87,-121\ndraw anticlockwise arc to 150,0 with centre 0,0 and radius = 150\nmove to 0,0\n");
  EXPECT_EQ(outputOf<styler_stage_t>(
                streamOf(plainOrder(SWSTYLEOP, software_style_t{10, half}), lineOrder({640, 0}))),
            "set software line style to ffff0000 with length 10\nline drawn to 640,0\n");
}

std::string clipped(const order_stream_t& orders, bool locked = false) {
  // The rectangle goes first, as later orders are cut against it. The stage keeps it to itself, so
  // it is missing from the expected texts.
  return outputOf<clip_stage_t>(streamOf(plainOrder(CLIPRECTOP, box_t{{0, 0}, {100, 100}}), orders),
                                {.ppLock = locked});
}

TEST(ClipStage, CutsKeepsOrDropsEachKindOfOrder) {
  // Each row starts with a new stage, so no position or clipping state carries over. A point on
  // the edge at x = 0 is dropped, while a move there is kept. A filled circle that covers the
  // window becomes the window's outline. A label inside a shape that vanishes still gets through.
  const std::pair<order_stream_t, std::string> cases[] = {
      {streamOf(moveOrder({150, 50}), lineOrder({50, 50}), lineOrder({50, 60}), lineOrder({50, 2000000000})),
       "move to 100,50\nline drawn to 50,50\nline drawn to 50,60\nmove to 50,60\nline drawn to 50,100\n"},
      {streamOf(moveOrder({-30, 80}), lineOrder({10, 140})), ""},
      {streamOf(longOrder(POINTOP, withPoints(2), point_t{0, 5}, point_t{1, 5}), moveOrder({0, 5})),
       "point drawn at 1,5\nmove to 0,5\n"},
      {streamOf(rectangleOrder(RFILLOP, {{50, 50}, {-50, -50}})),
       "filled rectangle drawn with corners ll = 0,0 ur = 50,50\n"},
      {streamOf(moveOrder({100, 50}), circleOrder(10), moveOrder({50, 50}), circleOrder(500)),
       "move to 100,50\nmove to 100,50\ncircle drawn with radius 10\nmove to 50,50\n"},
      {streamOf(moveOrder({50, 500}), lengthOrder(FCIRCLEOP, 0, 900)),
       "start filled shape at 0,0\nline drawn to 100,0\nline drawn to 100,100\nline drawn to 0,100\n"
       "line drawn to 0,0\nend filled shape\n"},
      {streamOf(startFillOrder({150, 50}), lineOrder({50, 0}), lineOrder({50, 100}), shortOrder(EFILLOP)),
       "start filled shape at 100,25\nline drawn to 50,0\nline drawn to 50,100\nline drawn to 100,75\n"
       "line drawn to 100,25\nend filled shape\n"},
      // Arcs that are next to nothing: beginning on the edge, and along a ray from the centre.
      {streamOf(startFillOrder({0, 53}), arcOrder(30, {30, 50}, {-1, 50}, false), lineOrder({50, 0}),
                shortOrder(EFILLOP)),
       "start filled shape at 0,53\nline drawn to 0,49\nline drawn to 50,0\n"
       "line drawn to 0,53\nend filled shape\n"},
      {streamOf(startFillOrder({101, 50}), arcOrder(32, {70, 50}, {102, 50}, false), lineOrder({50, 0}),
                shortOrder(EFILLOP)),
       "start filled shape at 100,48\nline drawn to 50,0\nline drawn to 100,49\n"
       "line drawn to 100,48\nend filled shape\n"},
      {streamOf(startFillOrder({50, 10}), arcOrder(60, {50, -50}, {50, 11}, false), lineOrder({0, 0}),
                shortOrder(EFILLOP)),
       "start filled shape at 50,10\nline drawn to 50,11\nline drawn to 0,0\n"
       "line drawn to 50,10\nend filled shape\n"},
      {streamOf(startFillOrder({101, -5}), arcOrder(25, {100, 20}, {125, 20}, true), lineOrder({101, -5}),
                shortOrder(EFILLOP)),
       "start filled shape at 85,0\ndraw     clockwise arc to 100,45 with centre 100,20 and radius = 25\n"
       "line drawn to 100,0\nline drawn to 85,0\nend filled shape\n"},
      {streamOf(startFillOrder({150, 50}), plainOrder(LABELOP, 7), lineOrder({200, 0}), shortOrder(EFILLOP),
                startFillOrder({150, 50}), shortOrder(EFILLOP)),
       "add label 7\n"},
      {streamOf(shortOrder(CLIPOFFOP), moveOrder({-5, -5}), shortOrder(CLIPOFFOP), shortOrder(CLIPONOP),
                moveOrder({-6, -6})),
       "move to -5,-5\nswitch clipping off\n"},
  };
  for (const auto& [orders, expected] : cases) EXPECT_EQ(clipped(orders), expected) << inWords(orders);

  // Without the lock the same circle is passed on whole. With it, the stage cuts the circle itself
  // and keeps the half inside, from 100,60 round to 100,40, then returns to the centre.
  EXPECT_EQ(
      clipped(streamOf(moveOrder({100, 50}), circleOrder(10)), true),
      "move to 100,50\nmove to 100,60\ndraw anticlockwise arc to 100,40 with centre 100,50 and radius = 10\n"
      "move to 100,50\n");
}

TEST(ClipStage, TurnsAnArcThatTheDeviceCannotDrawIntoChords) {
  // Clipping is switched off first, or the rectangle of 100 by 100 would remove the arc. Its end
  // equals its start, which stands for a full circle.
  const std::string chords = clipped(
      streamOf(shortOrder(CLIPOFFOP), moveOrder({20000, 0}), arcOrder(20000, {0, 0}, {20000, 0}, false)));
  EXPECT_TRUE(chords.starts_with("move to 20000,0\nline drawn to 19975,999\n")) << chords;
  // One move and 126 chords: the first chord spans about 0.05 radians (999 / 20000), and a full
  // turn of 6.283 needs 125.7 of these, rounded up.
  EXPECT_EQ(std::ranges::count(chords, '\n'), 1 + 126);
}

}  // namespace
}  // namespace kavit::display
