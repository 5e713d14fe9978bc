/*
 * Checks the shortest distance between the centre lines of two edges, along with the points where
 * it is reached. Known pairs cover lines, arcs and circles in both argument orders. Random pairs
 * are then held between two limits: the distance may not exceed what sampling finds, and the
 * returned points must lie on their edges that far apart.
 */
#include "geometry/edge_distance.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <vector>

#include "geometry/nearest_point.h"
#include "geometry/outlines.h"
#include "geometry/print.h"
#include "support/test_seed.h"

namespace kavit {
namespace {

TEST(EdgeDistance, NearestPointsOfEveryPair) {
  // The half circle runs counter-clockwise from bottom to top, so it bulges towards positive x and
  // has its left side open.
  const edge_t circle = circleEdge({0, 0}, 1000), right{{0, -1000}, {0, 1000}, HALF};
  // Where a stretch is shared, the middle of it is expected: 40 to 80 gives 60. For the circle of
  // radius 0, the centres are 5000 apart, so 4000 remain after the radius of 1000, and the point
  // is (3031 - 600, 4017 - 800).
  const struct {
    edge_t e1, e2;
    edge_distance_t expected;
  } cases[] = {
      {{{0, 0}, {100, 0}}, {{0, 30}, {100, 30}}, {30, {0, 0}, {0, 30}}},
      {{{0, 0}, {100, 0}}, {{50, -50}, {50, 50}}, {0, {50, 0}, {50, 0}}},
      {{{0, 0}, {100, 0}}, {{40, 0}, {80, 0}}, {0, {60, 0}, {60, 0}}},
      {{{0, 0}, {100, 0}}, {{103, 4}, {200, 90}}, {5, {100, 0}, {103, 4}}},
      {{{0, 0}, {0, 0}}, {{-50, 7}, {50, 7}}, {7, {0, 0}, {0, 7}}},
      {{{-5000, 1500}, {5000, 1500}}, circle, {500, {0, 1500}, {0, 1000}}},
      {circle, {{0, 0}, {700, 0}}, {300, {1000, 0}, {700, 0}}},
      // Starts within, as near as can be rounded.
      {{{-1974, 7620}, {-1373, 7620}}, circleEdge({0, 0}, 7872), {0, {-1974, 7620}, {-1974, 7620}}},
      {circle, circleEdge({3000, 0}, 500), {1500, {1000, 0}, {2500, 0}}},
      {circleEdge({0, 0}, 10), circleEdge({0, 0}, 30), {20, {10, 0}, {30, 0}}},
      {circleEdge({31, 17}, 0), circleEdge({3031, 4017}, 1000), {4000, {31, 17}, {2431, 3217}}},
      {{{1500, -50}, {1500, 700}}, right, {500, {1500, 0}, {1000, 0}}},
      {right, circleEdge({-3000, -1000}, 1000), {2000, {0, -1000}, {-2000, -1000}}},
      {right, circleEdge({0, 0}, 1000), {0, {1000, 0}, {1000, 0}}},
      {right, {{3000, 1000}, {3000, -1000}, HALF}, {1000, {1000, 0}, {2000, 0}}},
  };
  for (const auto& c : cases) {
    // Swapping the edges must not change the distance. The points are checked in one order, since
    // parallel or concentric edges have many equally near pairs.
    const edge_distance_t found = centreLineDistance(c.e1, c.e2), back = centreLineDistance(c.e2, c.e1);
    EXPECT_EQ(found.distance, c.expected.distance) << &c - cases;
    // Points on arcs are truncated, which may take a unit off them.
    EXPECT_LE(pointDistance(found.first, c.expected.first), 1) << &c - cases;
    EXPECT_LE(pointDistance(found.second, c.expected.second), 1) << &c - cases;
    EXPECT_EQ(back.distance, found.distance) << &c - cases;
  }
}

std::vector<point_t> pointsAlong(const edge_t& edge) {
  constexpr int STEPS = 256;
  std::vector<point_t> points;
  for (int i = 0; i <= STEPS; ++i) {
    if (edge.isLine())
      points.push_back(pointTowards(edge.start, edge.end, pointDistanceD(edge.start, edge.end) * i / STEPS));
    else {
      // The arc is built anew for each step, so that rounded ends do not add up along the edge.
      arc_t arc{edge.start, edge.end, edgeCentre(edge)};
      rotateArcEnd(arc, (edge.isCircle() ? 360 : arcEndAngle(arcFromSegment(edge))) * i / STEPS);
      points.push_back(arc.end);
    }
  }
  return points;
}

// Its start is rounded onto the circle, and the rest of it lies inside.
TEST(EdgeDistance, AnArcThatStartsOnACircleIsNotClearOfIt) {
  const edge_t circle = circleEdge({0, 0}, 100000);
  for (coord_t y = 0; y < 100000; y += 1237) {
    // The start solves x * x + y * y = 1e10. Multiplying by double{1} first makes the product a
    // floating-point one, as squares near 1e10 do not fit 32 bits.
    const point_t start{toCoord(std::sqrt(1e10 - double{1} * y * y)), y};
    EXPECT_LE(centreLineDistance({start, {-20000, 10000}, 4000}, circle).distance, 1) << y;
  }
}

TEST(EdgeDistance, AgreesWithPointsAlongRandomEdges) {
  std::mt19937 random(testSeed(7));
  const auto below = [&random](int limit) { return static_cast<coord_t>(random() % limit); };
  const auto randomEdge = [&]() -> edge_t {
    const point_t start{below(20000), below(20000)}, end{below(20000), below(20000)};
    // The four kinds are slanted lines, horizontal lines, circles with radii of 500 to 8499, and
    // arcs turning either way with bulges of 1000 to 27999.
    switch (below(4)) {
      case 0:
        return {start, end};
      case 1:
        return {start, {end.x, start.y}};
      case 2:
        return circleEdge(start, 500 + below(8000));
      default:
        return {start, end, static_cast<int16_t>((below(2) ? 1 : -1) * (1000 + below(27000)))};
    }
  };
  for (int round = 0; round < 2000; ++round) {
    const edge_t e1 = randomEdge(), e2 = randomEdge();
    const edge_distance_t found = centreLineDistance(e1, e2);
    coord_t least = NO_DISTANCE;
    // Samples can miss the nearest point by a wide margin: on a circle of radius 8000 they are
    // nearly 200 units apart. Their least distance is therefore an upper limit and not an
    // estimate.
    for (const point_t p : pointsAlong(e1)) least = std::min(least, pointEdgeDistance(p, e2));
    SCOPED_TRACE(testing::PrintToString(e1) + " and " + testing::PrintToString(e2));
    EXPECT_LE(found.distance, least + 3);
    EXPECT_EQ(found.distance, centreLineDistance(e2, e1).distance);
    // This guards the other direction. Points that lie on both edges and are as far apart as
    // reported show that the distance is not too small.
    EXPECT_NEAR(pointDistance(found.first, found.second), found.distance, 3);
    EXPECT_LE(pointEdgeDistance(found.first, e1), 2);
    EXPECT_LE(pointEdgeDistance(found.second, e2), 2);
  }
}

}  // namespace
}  // namespace kavit
