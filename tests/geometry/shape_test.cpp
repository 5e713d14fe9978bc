/*
 * Checks the signed distance of a point to copper with holes, and the kinds into which outlines of
 * pads are sorted. The distance is negative in copper and positive beside it, holes included.
 */
#include "geometry/shape.h"

#include <gtest/gtest.h>

#include "geometry/edge.h"
#include "geometry/outlines.h"

namespace kavit {
namespace {

TEST(Shape, DistanceIsNegativeInItsCopper) {
  const shape_list_t outlines{square(0, 100)}, holes{square(40, 60)};
  // The point lies in the hole, 5 below its upper side at y = 60.
  EXPECT_EQ(pointOutlinesDistance({50, 55}, outlines, holes), 5);
  EXPECT_EQ(pointOutlinesDistance({50, 60}, outlines, holes), 0);
  EXPECT_EQ(pointOutlinesDistance({10, 50}, outlines, holes), -10);
  EXPECT_EQ(pointOutlinesDistance({130, 50}, outlines, holes), 30);
  EXPECT_EQ(pointOutlinesDistance({0, 0}, {}, {}), NO_DISTANCE);
}

TEST(Shape, KnowsTheKindsOfPads) {
  using enum outline_class_t;
  // blg[0] belongs to the edge from a to b, blg[1] to that from b to c, and so on; missing ones
  // are 0. With the corners below, blg[1] and blg[3] are the short sides.
  const auto pad = [](point_t a, point_t b, point_t c, point_t d, std::array<int16_t, 4> blg = {}) {
    return outline_t{{a, b, blg[0]}, {b, c, blg[1]}, {c, d, blg[2]}, {d, a, blg[3]}};
  };
  const point_t a{0, 0}, b{200, 0}, c{200, 100}, d{0, 100};
  const struct {
    outline_t edges;
    outline_class_t kind;
  } cases[] = {
      {{circleEdge({0, 0}, 5)}, CIRCLE},
      {square(0, 10), SQUARE},
      {pad(a, b, c, d), RECTANGLE},
      {pad({0, 0}, {50, 20}, {100, 0}, {50, -20}), RHOMBUS},
      {pad(a, b, c, d, {0, HALF}), ONE_ROUND_END},
      {pad(a, b, c, d, {0, HALF, 0, HALF}), TWO_ROUND_ENDS},
      {pad(a, b, c, d, {HALF}), OTHER},      // round on a long side
      {pad(a, b, c, d, {0, -HALF}), OTHER},  // hollow end
      {pad(a, b, {250, 100}, {50, 100}), OTHER},
  };
  for (size_t i = 0; i < std::size(cases); ++i)
    EXPECT_EQ(classifyPadOutline(cases[i].edges), cases[i].kind) << i;
}

}  // namespace
}  // namespace kavit
