/*
 * Checks the nearest point on an edge or outline, the distance to it, and whether a point lies on
 * an edge. The cases cover points beyond the ends, at a circle's centre and opposite the gap of an
 * arc, where an end is the answer.
 */
#include "geometry/nearest_point.h"

#include <gtest/gtest.h>

#include "geometry/outlines.h"
#include "geometry/print.h"

namespace kavit {
namespace {

TEST(NearestPoint, OfEveryKindOfEdge) {
  const edge_t line{{0, 0}, {100, 0}}, circle = circleEdge({0, 0}, 1000);
  const edge_t quarter{{1000, 0}, {0, 1000}, QUARTER};
  const edge_t rest{{1000, 0}, {0, 1000}, QUARTER - FULL_CIRCLE};  // the other way round
  // The centre is equally far from the whole circle, and (1000, 0) is the chosen answer. For the
  // last case the nearest point of the full circle falls into the missing quarter, so the arc's
  // end takes over.
  const struct {
    point_t p;
    edge_t edge;
    point_t nearest;
    coord_t distance;
  } cases[] = {
      {{40, 30}, line, {40, 0}, 30},
      {{103, 4}, line, {100, 0}, 5},
      {{-3, -4}, line, {0, 0}, 5},
      {{5, 5}, {{2, 1}, {2, 1}}, {2, 1}, 5},
      {{3000, 4000}, circle, {600, 800}, 4000},
      {{0, 0}, circle, {1000, 0}, 1000},
      {{300, 400}, quarter, {600, 800}, 500},
      {{0, -1000}, quarter, {1000, 0}, 1414},
      {{-300, -400}, rest, {-600, -800}, 500},
      {{1100, 10}, rest, {1000, 0}, 100},
  };
  for (const auto& c : cases) {
    const point_t nearest = nearestPointOnEdge(c.p, c.edge);
    // The radius of an arc is truncated, which may take a unit off the point.
    EXPECT_LE(pointDistance(nearest, c.nearest), c.edge.isArc() ? 1 : 0) << &c - cases;
    EXPECT_EQ(pointEdgeDistance(c.p, c.edge), c.distance) << &c - cases;
  }
}

TEST(NearestPoint, OfAFlatArcWithAFarCentre) {
  const edge_t flat{{0, 0}, {3000000, 4000000}, 4};
  // The point lies 10000 to the right of the chord's middle. The arc bulges about 480 towards it,
  // which shortens the distance and moves the nearest point by (384, -288).
  EXPECT_NEAR(pointEdgeDistance({1500000 + 8000, 2000000 - 6000}, flat), 10000 - 480, 5);
  const point_t nearest = nearestPointOnEdge({1500000 + 8000, 2000000 - 6000}, flat);
  EXPECT_NEAR(nearest.x, 1500384, 5);
  EXPECT_NEAR(nearest.y, 1999712, 5);
}

TEST(NearestPoint, OnOutlinesTheFirstFoundWinsATie) {
  const shape_list_t outlines{{{{10, -5}, {10, 5}}}, {{{-10, -5}, {-10, 5}}}};
  EXPECT_EQ(nearestPointOnOutlines(outlines, {0, 0}), (point_t{10, 0}));
  EXPECT_EQ(nearestPointOnOutlines(outlines, {-1, 0}), (point_t{-10, 0}));
  // Without outlines the point itself comes back.
  EXPECT_EQ(nearestPointOnOutlines({}, {3, 4}), (point_t{3, 4}));
}

TEST(NearestPoint, PointsOnEdges) {
  EXPECT_TRUE(pointOnEdge({5, 0}, {{10, 0}, {0, 0}}));
  EXPECT_FALSE(pointOnEdge({5, 1}, {{10, 0}, {0, 0}}));
  EXPECT_FALSE(pointOnEdge({11, 0}, {{10, 0}, {0, 0}}));
  EXPECT_TRUE(pointOnEdge({2, 4}, {{0, 0}, {5, 10}}));
  EXPECT_TRUE(pointOnEdge({600, 800}, {{1000, 0}, {-1000, 0}, HALF}));
  EXPECT_FALSE(pointOnEdge({600, -800}, {{1000, 0}, {-1000, 0}, HALF}));
}

}  // namespace
}  // namespace kavit
