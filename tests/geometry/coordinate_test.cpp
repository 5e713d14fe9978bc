/*
 * Pins down the numeric conventions that other geometry builds on: rounding and clamping of
 * coordinates, corners between points, and the sign, direction and degenerate cases of lines and
 * angles. The expected values favour ties, equal points and the ends of the range, where two
 * plausible formulas would give different answers.
 */
#include "geometry/coordinate.h"

#include <gtest/gtest.h>
#include <limits>
#include <numbers>

#include "geometry/line_equation.h"
#include "geometry/print.h"

namespace kavit {
namespace {

TEST(Coordinate, RoundsHalvesAwayFromZeroWithinTheRange) {
  // Halves move away from zero, so -0.5 becomes -1. Values beyond the range stop at its ends, and
  // NaN, which has no defined integer conversion in C++, must come out as MINCOORD.
  const struct {
    double x;
    coord_t expected;
  } cases[] = {{2.5, 3},
               {-2.5, -3},
               {0.49, 0},
               {-0.5, -1},
               {0, 0},
               {999999999.4, 999999999},
               {999999999.5, MAXCOORD},
               {1e12, MAXCOORD},
               {-1e12, MINCOORD},
               {std::numeric_limits<double>::quiet_NaN(), MINCOORD}};
  for (const auto& c : cases) EXPECT_EQ(toCoord(c.x), c.expected) << c.x;
}

TEST(Coordinate, MidpointRulesDifferForOddNegativeSums) {
  // The exact middle is -1.5. One function yields -1 and the other -2, so exchanging them shifts
  // results by a unit.
  EXPECT_EQ(midPoint({-3, 0}, {0, 0}), (point_t{-1, 0}));
  EXPECT_EQ(segmentMidpoint({-3, 0}, {0, 0}), (point_t{-2, 0}));
}

TEST(Coordinate, ClampingTakesTheSharedRangeOrTheNearestEnd) {
  const box_t box{{0, 0}, {100, 100}};
  // Each axis is clamped by itself. Here x shares 50 to 100 with the box, while y, from -30 to
  // -10, shares nothing and collapses onto the nearest end, 0.
  EXPECT_EQ(clampBoxInto(box, {{50, -30}, {200, -10}}), (box_t{{50, 0}, {100, 0}}));
  EXPECT_EQ(clampBoxInto(box, {{300, 20}, {400, 40}}), (box_t{{100, 20}, {100, 40}}));
}

TEST(Coordinate, CornersBetweenTwoPoints) {
  // The path leaves at 45 degrees and turns by a right angle: (0, 0) to (7, 7), then 3 right and 3
  // down to (10, 4). The 7 is the mean of 10 and 4.
  EXPECT_EQ(diagonalCorner({0, 0}, {10, 4}), (point_t{7, 7}));
  EXPECT_EQ(diagonalCorner({0, 0}, {10, -4}), (point_t{7, -7}));
  EXPECT_EQ(diagonalCorner({MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}), (point_t{MAXCOORD, MAXCOORD}));
  // The longer axis comes first, and a tie goes to the vertical one.
  EXPECT_EQ(orthogonalCorner({0, 0}, {5, 5}), (point_t{0, 5}));
  EXPECT_EQ(orthogonalCorner({0, 0}, {6, 5}), (point_t{6, 0}));
}

TEST(Coordinate, DistanceAcrossTheWholeRangeIsHeldWithinIt) {
  EXPECT_EQ(pointDistance({0, 0}, {-3, 4}), 5);
  EXPECT_DOUBLE_EQ(pointDistanceD({MINCOORD, 0}, {MAXCOORD, 0}), 2e9);
  // The true diagonal is about 2.83e9, more than a coordinate may hold, so it is cut to MAXCOORD;
  // pointDistanceD above returns its 2e9 uncut.
  EXPECT_EQ(pointDistance({MINCOORD, MINCOORD}, {MAXCOORD, MAXCOORD}), MAXCOORD);
}

TEST(LineEquation, EqualPointsGiveAHorizontalLine) {
  const line_eqn_t same = lineEquation({3, 7}, {3, 7}), close = lineEquationD({3, 7}, {3.4, 7});
  for (const line_eqn_t& eqn : {same, close}) {
    EXPECT_EQ(eqn.a, 0);
    EXPECT_EQ(eqn.b, 1);
    EXPECT_EQ(eqn.c, -7);
  }
  // This variant takes a gap of 0.4 as a real direction, giving a vertical line with b = 0.
  EXPECT_EQ(lineEquationDD({3, 7}, {3, 7.4}).b, 0);
  EXPECT_EQ(pointTowards({3, 7}, {3, 7}, 100), (point_t{103, 7}));
}

TEST(LineEquation, DistancesArePositiveOnTheRight) {
  EXPECT_EQ(pointLineDistance({5, -4}, {0, 0}, {10, 0}), 4);
  EXPECT_EQ(pointLineDistance({5, 4}, {0, 0}, {10, 0}), -4);
  EXPECT_EQ(sideOfLine({5, -1}, {0, 0}, {10, 0}), 1);
  EXPECT_EQ(sideOfLine({5, 1}, {0, 0}, {10, 0}), -1);
  // The point lies on the line's extension, far beyond the second point, and still counts as on
  // it.
  EXPECT_EQ(sideOfLine({MAXCOORD, MAXCOORD}, {MINCOORD, MINCOORD}, {0, 0}), 0);
  EXPECT_EQ(lineValue({0, 0}, parallelLine(lineEquation({0, 0}, {10, 0}), 3)), -3);
}

TEST(LineEquation, ProjectsOntoALineOfTwoPoints) {
  const line_t line{{0, 0}, {4, 4}};
  const real_point_t foot = projectPoint({0, 3}, line, lineEquation(line.start, line.end));
  EXPECT_NEAR(foot.x, 1.5, 1e-9);
  EXPECT_NEAR(foot.y, 1.5, 1e-9);
  // Two equal points leave no direction to project along, which is reported by throwing.
  EXPECT_ANY_THROW(projectPoint({0, 3}, {{1, 1}, {1, 1}}, {}));
}

TEST(LineEquation, CollinearSegments) {
  // A segment without length counts as a point: two points are always collinear, while a point and
  // a segment are so when the point lies on the segment's line.
  const struct {
    point_t a1, a2, b1, b2;
    bool expected;
  } cases[] = {
      {{0, 0}, {0, 5}, {0, 9}, {0, 7}, true},   // both vertical
      {{0, 0}, {0, 5}, {1, 9}, {1, 7}, false},  // side by side
      {{2, 0}, {2, 0}, {3, 0}, {3, 5}, false},  // a point beside a vertical segment
      {{2, 0}, {2, 0}, {9, 9}, {9, 9}, true},   // two points
      {{0, 0}, {5, 0}, {7, 0}, {9, 0}, true},   // both horizontal
      {{0, 0}, {2, 1}, {4, 2}, {8, 4}, true},   // both oblique
      {{0, 0}, {2, 1}, {4, 3}, {8, 5}, false},  // parallel
      {{0, 0}, {2, 1}, {4, 2}, {4, 2}, true},   // a point on an oblique line
      {{0, 0}, {2, 1}, {4, 2}, {4, 3}, false},
  };
  for (const auto& c : cases) EXPECT_EQ(segmentsCollinear(c.a1, c.a2, c.b1, c.b2), c.expected) << &c - cases;
}

TEST(LineEquation, Directions) {
  EXPECT_EQ(vectorAngleDegrees({0, 0}, {-5, 0}), 180);
  EXPECT_EQ(vectorAngleDegrees({0, 0}, {0, -5}), -90);
  EXPECT_EQ(vectorAngleDegrees({1, 1}, {1, 1}), 0);
  // The two functions differ in more than the unit. vectorAngleDegrees looks from its first point
  // to its second and gives -90 for downwards; vectorAngleRad looks from its second point to its
  // first and gives 1.5 pi.
  EXPECT_DOUBLE_EQ(vectorAngleRad({0, -5}, point_t{0, 0}), 1.5 * std::numbers::pi);
  EXPECT_NEAR(vectorAngleRad({5, -5}, point_t{0, 0}), 1.75 * std::numbers::pi, 1e-12);
}

}  // namespace
}  // namespace kavit
