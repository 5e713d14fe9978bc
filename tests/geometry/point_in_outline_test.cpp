/*
 * Checks which points pointInsideEdges finds inside an outline. Many points are chosen so that a
 * level line through them meets corners, level edges or the tops of arcs, where a crossing is
 * easily counted twice or not at all. Points on a border count as outside. Straight outlines come
 * from polygon, round ones from arcs whose bulge gives their side.
 */
#include "geometry/point_in_outline.h"

#include <gtest/gtest.h>

#include "geometry/edge.h"
#include "geometry/outlines.h"

namespace kavit {
namespace {

outline_t polygon(std::initializer_list<point_t> corners) {
  outline_t edges;
  // The last corner is joined to the first, which closes the outline. The test for the end stands
  // before p[1], which may not be read there.
  for (const point_t* p = corners.begin(); p != corners.end(); ++p)
    edges.push_back({*p, p + 1 == corners.end() ? *corners.begin() : p[1]});
  return edges;
}

TEST(PointInOutline, CornersOnTheScanLineAndBorders) {
  // The level line through (0, 0) meets the corners at x = -10 and 10. Each is shared by two
  // edges, which must count as one crossing.
  const outline_t diamond = polygon({{0, -10}, {10, 0}, {0, 10}, {-10, 0}});
  const outline_t notched = polygon({{0, 0}, {10, 10}, {20, 0}, {20, 20}, {0, 20}});
  // A step whose level edge continues the scan line.
  const outline_t stairs = polygon({{0, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 20}, {0, 20}});
  const struct {
    const outline_t& outline;
    point_t p;
    bool inside;
  } cases[] = {
      {diamond, {0, 0}, true},    {diamond, {11, 0}, false},   {diamond, {0, 10}, false},
      {diamond, {5, -5}, false},  {diamond, {-12, 10}, false}, {notched, {3, 10}, true},
      {notched, {10, 10}, false}, {notched, {10, 5}, false},   {notched, {10, 11}, true},
      {notched, {25, 10}, false}, {notched, {2, 1}, false},    {stairs, {5, 10}, true},
      {stairs, {15, 10}, false},  {stairs, {5, 0}, false},     {stairs, {0, 5}, false},
      {stairs, {15, 11}, false},
  };
  // The loop needs a reference, as the address of a copy would give no index into cases.
  for (const auto& c : cases) EXPECT_EQ(pointInsideEdges(c.p, c.outline), c.inside) << &c - cases;
}

TEST(PointInOutline, HolesAndCircles) {
  outline_t ring{circleEdge({0, 0}, 100), circleEdge({0, 0}, 50)};
  // Between the radii 50 and 100 a point is inside one circle. Within 50 it is inside both, which
  // makes it outside.
  EXPECT_TRUE(pointInsideEdges({0, 70}, ring));
  EXPECT_TRUE(pointInsideEdges({-70, 0}, ring));
  for (const point_t p :
       {point_t{0, 0}, {0, 50}, {0, -50}, {50, 0}, {0, 100}, {0, -100}, {120, 0}, {-120, 100}})
    EXPECT_FALSE(pointInsideEdges(p, ring)) << p.x << ", " << p.y;
}

// Arcs that only touch the scan line must not disturb the count, wherever their circle is cut.
TEST(PointInOutline, CirclesOfTwoArcsWhereverTheyAreCut) {
  constexpr point_t CUTS[] = {{1000, 0}, {800, 600}, {0, 1000}, {-600, 800}};
  for (const point_t cut : CUTS)
    for (const int16_t blg : {HALF, static_cast<int16_t>(-HALF)}) {
      // Two arcs of the same bulge, there and back, close the circle. The negative bulge goes
      // round it the other way.
      const point_t opposite{-cut.x, -cut.y};
      const edge_t disc[] = {{cut, opposite, blg}, {opposite, cut, blg}};
      for (coord_t x = -1200; x <= 1200; x += 100)
        for (coord_t y = -1200; y <= 1200; y += 100) {
          const int64_t square = int64_t{x} * x + int64_t{y} * y;
          if (square == 1000000) continue;  // rounding decides on the border itself
          EXPECT_EQ(pointInsideEdges({x, y}, disc), square < 1000000)
              << x << ", " << y << " cut at " << cut.x << ", " << cut.y << " bulge " << blg;
        }
    }
}

TEST(PointInOutline, AnArcThatTouchesTheScanLineFromBelowOrAbove) {
  // A stadium lying on its side with its round end up, and a box with a round bite in its upper side.
  const edge_t tower[] = {
      {{-10, 0}, {10, 0}}, {{10, 0}, {10, 50}}, {{10, 50}, {-10, 50}, HALF}, {{-10, 50}, {-10, 0}}};
  // The line at y = 60 touches the round end in (0, 60), 10 above its chord, and that must not
  // count as a single crossing.
  EXPECT_FALSE(pointInsideEdges({-20, 60}, tower));
  EXPECT_TRUE(pointInsideEdges({0, 59}, tower));
  const edge_t bitten[] = {{{-50, 0}, {50, 0}},          {{50, 0}, {50, 50}},    {{50, 50}, {10, 50}},
                           {{10, 50}, {-10, 50}, -HALF}, {{-10, 50}, {-50, 50}}, {{-50, 50}, {-50, 0}}};
  // The bite reaches down to y = 40 at x = 0, so the line through this point and the next touches
  // its lowest point.
  EXPECT_TRUE(pointInsideEdges({-20, 40}, bitten));
  EXPECT_TRUE(pointInsideEdges({20, 40}, bitten));
  EXPECT_FALSE(pointInsideEdges({0, 45}, bitten));
}

}  // namespace
}  // namespace kavit
