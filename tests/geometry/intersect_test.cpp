/*
 * Checks where edges, arcs, line equations and whole carriers meet. The result holds a count and
 * up to two points; negative counts mark edges that coincide or share a stretch, so callers must
 * tell these apart before using the count as a number of points. Expected points are compared in
 * order, which makes the order part of the contract.
 */
#include "geometry/intersect.h"

#include <gtest/gtest.h>

#include "geometry/outlines.h"
#include "geometry/print.h"

namespace kavit {
namespace {

constexpr int SAME = intersection_t::SAME, OVERLAP = intersection_t::OVERLAP;

TEST(Intersect, CountsAndPointsOfEdgePairs) {
  const edge_t circle = circleEdge({0, 0}, 1000);
  // The two halves make up the circle and touch at both ends, so together they give two points and
  // not an overlap.
  const edge_t right{{0, -1000}, {0, 1000}, HALF}, left{{0, 1000}, {0, -1000}, HALF};
  const struct {
    edge_t e1, e2;
    int count;
    std::array<point_t, 2> points;
  } cases[] = {
      // segments
      {{{0, 0}, {10, 10}}, {{0, 10}, {10, 0}}, 1, {{{5, 5}}}},
      {{{0, 0}, {10, 10}}, {{6, 5}, {10, 0}}, 0, {}},
      {{{0, 0}, {10, 0}}, {{5, 0}, {20, 0}}, OVERLAP, {{{10, 0}, {5, 0}}}},
      {{{0, 0}, {10, 0}}, {{10, 0}, {20, 0}}, 1, {{{10, 0}}}},
      {{{0, 0}, {10, 0}}, {{10, 0}, {0, 0}}, SAME, {{{0, 0}, {10, 0}}}},
      {{{0, 0}, {10, 0}}, {{11, 0}, {20, 0}}, 0, {}},
      {{{0, 0}, {10, 0}}, {{5, 1}, {20, 1}}, 0, {}},
      // circles
      {circle, circle, SAME, {}},
      {circle, circleEdge({2000, 0}, 1000), 1, {{{1000, 0}}}},
      {circle, circleEdge({1200, 0}, 1000), 2, {{{600, -800}, {600, 800}}}},
      {circle, circleEdge({0, 0}, 900), 0, {}},
      {circle, circleEdge({2001, 0}, 1000), 0, {}},
      {{{-2000, 600}, {0, 600}}, circle, 1, {{{-800, 600}}}},
      {circle, {{-2000, 600}, {2000, 600}}, 2, {{{800, 600}, {-800, 600}}}},
      {circle, {{-2000, 1001}, {2000, 1001}}, 0, {}},
      // arcs
      {right, {{-2000, 600}, {2000, 600}}, 1, {{{800, 600}}}},
      {circle, right, OVERLAP, {{{0, -1000}, {0, 1000}}}},
      {right, circleEdge({1200, 0}, 1000), 2, {{{600, -800}, {600, 800}}}},
      {left, circleEdge({1200, 0}, 1000), 0, {}},
      {right, right, SAME, {{{0, -1000}, {0, 1000}}}},
      {right, reverseEdge(right), SAME, {{{0, -1000}, {0, 1000}}}},
      {right, left, 2, {{{0, -1000}, {0, 1000}}}},
      {right, reverseEdge(left), 2, {{{0, -1000}, {0, 1000}}}},
  };
  for (const auto& c : cases) {
    const intersection_t found = intersectEdges(c.e1, c.e2);
    EXPECT_EQ(found.count, c.count) << &c - cases;
    // For SAME and OVERLAP both points are compared, including the zero points expected of two
    // identical circles.
    for (int i = 0; i < (c.count < 0 ? 2 : c.count); ++i)
      EXPECT_EQ(found.points[i], c.points[i]) << &c - cases;
  }
}

TEST(Intersect, ArcsOfOneCircleShareTheirOverlap) {
  const real_point_t centre{0, 0};
  // The arcs cover 0 to 180 and 90 to 270 degrees. They share 90 to 180, whose ends are the
  // expected points; the arc from 180 to 270 below merely touches the first one.
  const arc_t upper{{1000, 0}, {-1000, 0}, centre, false}, leftward{{0, 1000}, {0, -1000}, centre, false};
  const intersection_t overlap = intersectArcs(upper, leftward);
  EXPECT_EQ(overlap.count, OVERLAP);
  EXPECT_EQ(overlap.points, (std::array<point_t, 2>{{{-1000, 0}, {0, 1000}}}));
  const arc_t next{{-1000, 0}, {0, -1000}, centre, false};
  EXPECT_EQ(intersectArcs(upper, next).count, 1);
}

TEST(Intersect, LinesMirroredInTheAxisAreNotTheSame) {
  // Reversing a line negates its whole equation, and it must still count as the same. Lines at y =
  // 5 and y = -5 differ in the sign of one term, so comparing magnitudes would wrongly unite them.
  const line_eqn_t above = lineEquation({0, 5}, {9, 5}), below = lineEquation({0, -5}, {9, -5});
  EXPECT_EQ(intersectLineEquations(above, below).count, 0);
  EXPECT_EQ(intersectLineEquations(above, lineEquation({9, -5}, {0, -5})).count, 0);
  EXPECT_EQ(intersectLineEquations(above, lineEquation({9, 5}, {0, 5})).count, SAME);
}

TEST(Intersect, AFlatArcIsNotCrossedAtTheBorderOfTheRange) {
  // The line meets the whole circle a second time 13 billion units away.
  const edge_t flat{{0, 0}, {0, 5000000}, 4};
  const intersection_t found = intersectEdgeLine(flat, lineEquation({0, 2500000}, {100, 2500000}));
  ASSERT_EQ(found.count, 1);
  // The arc rises about 480 units above the middle of its chord, so the crossing lies within 500
  // of that middle.
  EXPECT_LE(pointDistance(found.points[0], {0, 2500000}), 500);
}

TEST(Intersect, CarriersReachBeyondTheEdges) {
  const intersection_t lines = intersectEdgeCarriers({{0, 0}, {1, 1}}, {{10, 0}, {9, 1}});
  EXPECT_EQ(lines.count, 1);
  EXPECT_EQ(lines.points[0], (point_t{5, 5}));
  const edge_t quarter{{1000, 0}, {0, 1000}, QUARTER};
  // The quarter stays above y = 0 and the segment ends far to the left, but the full circle and
  // the endless line meet twice at y = -600.
  EXPECT_EQ(intersectEdgeCarriers(quarter, {{-5000, -600}, {-4000, -600}}).count, 2);
}

TEST(Intersect, LinesThatMeetARectangle) {
  const box_t box{{0, 0}, {100, 100}};
  EXPECT_TRUE(lineMeetsRect({50, 50}, {500, 500}, box));
  // At x = 0 this line is at y = 95 and cuts the corner. The one from (-50, 70) below is already
  // at 135 there and misses.
  EXPECT_TRUE(lineMeetsRect({-50, 50}, {50, 140}, box));
  EXPECT_TRUE(lineMeetsRect({50, -10}, {50, 110}, box));
  EXPECT_FALSE(lineMeetsRect({-50, 70}, {50, 200}, box));
  EXPECT_FALSE(lineMeetsRect({-50, 101}, {150, 101}, box));
}

}  // namespace
}  // namespace kavit
