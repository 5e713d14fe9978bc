/*
 * Checks the bulge form of edges, in which two ends and a signed number describe a line, an arc or
 * a circle. The tests convert bulges to centres and back, then apply bounding boxes, offsets,
 * lengthening, reversal and area to such edges. A positive bulge turns counter-clockwise, and 0
 * stands for a straight line.
 */
#include "geometry/edge.h"

#include <gtest/gtest.h>
#include <numbers>

#include "geometry/outlines.h"
#include "geometry/print.h"

namespace kavit {
namespace {

TEST(Edge, BulgeTellsCentreAndSweep) {
  const real_point_t above = arcCentre({0, 0}, {100, 0}, QUARTER);
  EXPECT_DOUBLE_EQ(above.x, 50);
  // An exact right angle would put the centre at 50. QUARTER sweeps about 90.0055 degrees, which
  // pulls the centre slightly closer to the chord.
  EXPECT_NEAR(above.y, 49.9952, 0.0001);
  EXPECT_NEAR(arcCentre({0, 0}, {100, 0}, -QUARTER).y, -49.9952, 0.0001);
  EXPECT_NEAR(arcEndAngle(arcFromSegment({{0, 0}, {100, 0}, HALF})), 180, 1e-6);
}

TEST(Edge, ArcsKeepTheirBulgeOnTheWayThroughARecord) {
  for (const point_t end : {point_t{100000, 0}, {0, 100000}, {-70000, 70000}, {30000, -90000}})
    for (const int16_t blg : {100, 4000, 8192, 16383, 20000, 32000, 32700}) {
      // The bulge is recomputed from a centre and two ends, and must come back as the same
      // integer, in both directions of travel.
      const edge_t edge{{5, -7}, end, blg};
      EXPECT_EQ(edgeOfArc(arcFromSegment(edge)), edge);
      EXPECT_EQ(edgeOfArc(arcFromSegment(reverseEdge(edge))), reverseEdge(edge));
    }
}

TEST(Edge, AnArcThatAllButClosesDoesNotBecomeACircle) {
  // The gap of 20 units at radius 1000000 is about 0.0011 degrees, a tenth of one bulge step.
  // Plain rounding would reach FULL_CIRCLE, which means a circle.
  const arc_t arc{{1000000, 0}, {1000000, -20}, {0, 0}, false};
  const edge_t edge = edgeOfArc(arc);
  EXPECT_TRUE(edge.isArc());
  EXPECT_EQ(edge.blg, FULL_CIRCLE - 1);
}

TEST(Edge, BoxHoldsTheExtremesThatAnArcPasses) {
  // An arc adds to the box of its ends the topmost, bottommost, leftmost and rightmost points of
  // its circle that it passes. The one from (800, 600) to (600, 800) passes none of them, while
  // the rest of that circle passes all four.
  const struct {
    edge_t edge;
    box_t box;
  } cases[] = {
      {{{5, 9}, {2, 3}, 0}, {{2, 3}, {5, 9}}},
      {{{-10, 0}, {10, 0}, -FULL_CIRCLE}, {{-10, -10}, {10, 10}}},
      {{{1000, 0}, {0, 1000}, QUARTER}, {{0, 0}, {1000, 1000}}},
      {{{1000, 0}, {0, 1000}, QUARTER - FULL_CIRCLE}, {{-1000, -1000}, {1000, 1000}}},
      {{{-1000, 0}, {1000, 0}, HALF}, {{-1000, -1000}, {1000, 0}}},
      {{{-1000, 0}, {1000, 0}, -HALF}, {{-1000, 0}, {1000, 1000}}},
      {{{800, 600}, {600, 800}, 1480}, {{600, 600}, {800, 800}}},                // short, within one quadrant
      {{{600, 800}, {800, 600}, 32766 - 1480}, {{-1000, -1000}, {1000, 1000}}},  // the rest of that circle
      {{{7, 7}, {7, 7}, 500}, {{7, 7}, {7, 7}}},
  };
  for (const auto& c : cases) {
    const box_t box = edgeBoundingBox(c.edge);
    // A bulge names the sweep to a hundredth of a degree, which moves extremes by less than a unit here.
    EXPECT_NEAR(box.ll.x, c.box.ll.x, 1) << &c - cases;
    EXPECT_NEAR(box.ll.y, c.box.ll.y, 1) << &c - cases;
    EXPECT_NEAR(box.ur.x, c.box.ur.x, 1) << &c - cases;
    EXPECT_NEAR(box.ur.y, c.box.ur.y, 1) << &c - cases;
  }
}

TEST(Edge, OffsetsGoRightOfALineAndGrowCircles) {
  EXPECT_EQ(offsetEdge({{0, 0}, {100, 0}}, 10), (edge_t{{0, -10}, {100, -10}}));
  // The radius becomes the absolute value of 10 - 15, so shrinking past the centre still gives a
  // valid circle.
  EXPECT_EQ(offsetEdge(circleEdge({0, 0}, 10), -15), circleEdge({0, 0}, 5));
  const edge_t arc = offsetEdge({{1000, 0}, {0, 1000}, QUARTER}, 500);
  EXPECT_EQ(arc, (edge_t{{1500, 0}, {0, 1500}, QUARTER}));
  // For arcs the offset changes the radius, whichever way they run: the reversed arc goes from
  // 1500 back to 1000.
  EXPECT_EQ(offsetEdge(reverseEdge(arc), -500), (edge_t{{0, 1000}, {1000, 0}, -QUARTER}));
}

TEST(Edge, FlatArcsWithAFarCentreOffsetAndLengthen) {
  const edge_t flat{{0, 0}, {3000000, 4000000}, 4};  // radius above 6e9, centre outside the range
  const edge_t moved = offsetEdge(flat, 1000);
  EXPECT_NEAR(pointLineDistance(moved.start, flat.start, flat.end), 1000, 2);
  EXPECT_NEAR(pointLineDistance(moved.end, flat.start, flat.end), 1000, 2);
  edge_t longer = flat;
  // The flag names the end that moves: false for the end, true for the start. The chord has the
  // direction (3, 4) / 5, so 5000 more adds about 3000 in x and 4000 in y.
  lengthenEdge(longer, false, 5000);
  EXPECT_NEAR(longer.end.x, 3003000, 10);
  EXPECT_NEAR(longer.end.y, 4004000, 10);
}

TEST(Edge, EndsMoveAlongTheEdge) {
  edge_t line{{0, 0}, {100, 0}};
  lengthenEdge(line, false, -30);
  EXPECT_EQ(line, (edge_t{{0, 0}, {70, 0}}));
  lengthenEdge(line, true, 30);
  EXPECT_EQ(line, (edge_t{{-30, 0}, {70, 0}}));

  // This is the length of 45 degrees at radius 100000. Cutting it from a quarter at either end
  // leaves that end at 100000 / sqrt(2), about 70711, with half the bulge.
  const double eighth = 100000 * std::numbers::pi / 4;
  for (const bool atStart : {false, true}) {
    edge_t arc{{100000, 0}, {0, 100000}, QUARTER};
    lengthenEdge(arc, atStart, -eighth);
    const point_t moved = atStart ? arc.start : arc.end;
    EXPECT_NEAR(moved.x, 70711, 5);
    EXPECT_NEAR(moved.y, 70711, 5);
    EXPECT_NEAR(arc.blg, QUARTER / 2, 1);
  }
  // Moving an end keeps the centre and adapts the bulge: a quarter extended to the opposite point
  // becomes a half.
  const edge_t bent = setSegmentEnd({{100000, 0}, {0, 100000}, QUARTER}, false, {-100000, 0});
  EXPECT_NEAR(bent.blg, HALF, 1);
}

TEST(Edge, ReversingAnOutlineKeepsCirclesPositive) {
  edge_t edges[] = {{{0, 0}, {5, 0}, 7}, {{5, 0}, {5, 5}, 0}, circleEdge({0, 0}, 3)};
  reverseEdges(edges);
  // The list order is reversed as well as each edge. An arc negates its bulge, whereas a circle
  // swaps its ends and keeps FULL_CIRCLE, since its reversal covers the same points.
  EXPECT_EQ(edges[0], (edge_t{{3, 0}, {-3, 0}, FULL_CIRCLE}));
  EXPECT_EQ(edges[1], (edge_t{{5, 5}, {5, 0}, 0}));
  EXPECT_EQ(edges[2], (edge_t{{5, 0}, {0, 0}, -7}));
}

TEST(Edge, AreaCountsArcsAndOrientation) {
  // Growing the box of 80 by 10 on each side gives 100 by 100. Counter-clockwise outlines count as
  // positive.
  auto square = boxOutlineEdges({{0, 0}, {80, 80}}, 10);
  EXPECT_EQ(edgesArea(square), 10000);
  reverseEdges(square);
  EXPECT_EQ(edgesArea(square), -10000);
  const edge_t circle[] = {circleEdge({0, 0}, 1000)};
  const edge_t halves[] = {{{-1000, 0}, {1000, 0}, HALF}, {{1000, 0}, {-1000, 0}, HALF}};
  // The negative first bulge bends into the square of 2000 and takes half a disc of radius 1000
  // away.
  const edge_t bite[] = {
      {{0, 0}, {2000, 0}, -HALF}, {{2000, 0}, {2000, 2000}}, {{2000, 2000}, {0, 2000}}, {{0, 2000}, {0, 0}}};
  const double disc = std::numbers::pi * 1e6;
  EXPECT_NEAR(edgesArea(circle), disc, 1);
  EXPECT_NEAR(edgesArea(halves), disc, 1);
  EXPECT_NEAR(edgesArea(bite), 4e6 - disc / 2, 1);
}

TEST(Edge, CircleThroughThreePoints) {
  const auto circle = circleThroughPoints({105, 0}, {100, 5}, {95, 0});
  ASSERT_TRUE(circle);
  EXPECT_EQ(circle->centre, (point_t{100, 0}));
  EXPECT_EQ(circle->radius, 5);
  // Three points on one line have no circle, so the result is empty.
  EXPECT_FALSE(circleThroughPoints({0, 0}, {5, 5}, {9, 9}));
}

TEST(Edge, TangentsAndDirections) {
  const real_point_t up = edgeStartTangent({{1000, 0}, {0, 1000}, QUARTER});
  EXPECT_NEAR(up.x, 0, 0.1);
  EXPECT_NEAR(up.y, 1000, 0.1);
  const real_point_t right = edgeStartTangent({{0, 1000}, {1000, 0}, -QUARTER});
  EXPECT_NEAR(right.x, 1000, 0.1);
  EXPECT_NEAR(right.y, 0, 0.1);
  // Equal points have no direction; the convention here is pi and not 0.
  EXPECT_DOUBLE_EQ(segmentDirection({3, 3}, {3, 3}).angle, std::numbers::pi);
  EXPECT_DOUBLE_EQ(segmentDirection({0, 0}, {0, -5}).angle, 1.5 * std::numbers::pi);
  EXPECT_DOUBLE_EQ(segmentDirection({0, 0}, {0, -5}).length, 5);
}

}  // namespace
}  // namespace kavit
