/*
 * Checks how points and side codes turn and mirror with a placed part, and how coordinates snap to
 * a grid. Tables of literal results pin down the rounding, while a round trip through placeOffset
 * and unplaceOffset shows that the second undoes the first within a few units.
 */
#include "geometry/placement_rotation.h"

#include <gtest/gtest.h>

#include "geometry/grid.h"

namespace kavit {
namespace {

TEST(PlacementRotation, TurnsThenMirrors) {
  // Mirroring comes last: (0, 100) turned by 90 is (-100, 0), and the mirror makes that (100, 0),
  // where the other order would end at (-100, 0). The angle counts in whole degrees, so 44.5 gives
  // the point of 45 and -0.4 that of 0.
  const struct {
    point_t offset;
    double angle;
    bool mirror;
    point_t placed;
  } cases[] = {
      {{1000, 0}, 45, false, {707, 707}},    {{1000, 0}, 135, false, {-708, 707}},
      {{1000, 0}, 225, false, {-708, -708}}, {{1000, 0}, 30, false, {865, 499}},
      {{1000, 0}, 44.5, false, {707, 707}},  {{1000, 0}, -0.4, false, {1000, 0}},
      {{100, 0}, 90, false, {0, 100}},       {{100, 0}, -90, false, {0, -100}},
      {{100, 0}, 180, false, {-100, 0}},     {{100, 0}, 0, true, {-100, 0}},
      {{0, 100}, 90, true, {100, 0}},
  };
  for (const auto& [offset, angle, mirror, placed] : cases) {
    SCOPED_TRACE(testing::Message() << offset.x << "," << offset.y << " by " << angle << " mirrored "
                                    << mirror);
    EXPECT_EQ(rotatePlacementPoint(offset, {0, 0}, angle, mirror), placed);
  }
}

TEST(PlacementRotation, FindsTheOffsetOfAPlacedPoint) {
  const point_t origin{5000, -700};
  for (const int angle : {0, 30, 90, 200, 270})
    for (const bool mirror : {false, true}) {
      const point_t placed = placeOffset(origin, angle, 1, 2, mirror, 3000, 1000);
      const point_t offset = unplaceOffset(origin, angle, 1, 2, mirror, placed);
      // Both ways work in whole units, so the offset comes back only nearly.
      EXPECT_NEAR(offset.x, 3000, 6) << angle;
      EXPECT_NEAR(offset.y, 1000, 6) << angle;
    }
}

TEST(PlacementRotation, TurnsPointsByRealAngles) {
  EXPECT_EQ(rotatePoint({110, 10}, {10, 10}, 270), (point_t{10, -90}));
  // 86.6 + 10 goes to the nearest unit, 97.
  EXPECT_EQ(rotatePoint({110, 10}, {10, 10}, 30), (point_t{97, 60}));
  EXPECT_EQ(rotatePoint({110, 10}, {10, 10}, -540), (point_t{-90, 10}));
}

TEST(PlacementRotation, TurnsSideCodes) {
  EXPECT_EQ(rotateSideCode(0b0001, 90, false), 0b0010u);
  // The highest bit wraps round to the lowest.
  EXPECT_EQ(rotateSideCode(0b1000, 90, false), 0b0001u);
  // 100 degrees count as 90.
  EXPECT_EQ(rotateSideCode(0b0001, 100, false), 0b0010u);
  EXPECT_EQ(rotateSideCode(0b0011, -90, false), 0b1001u);
  EXPECT_EQ(rotateSideCode(0b0011, 0, true), 0b0110u);
}

TEST(Grid, SnapsToMultiples) {
  const struct {
    coord_t x, step, down, up, nearest;
  } cases[] = {{15, 10, 10, 20, 10},     {16, 10, 10, 20, 20},     {-15, 10, -20, -10, -20},
               {-14, 10, -20, -10, -10}, {-10, 10, -10, -10, -10}, {17, 0, 17, 17, 17},
               {17, -5, 17, 17, 17}};
  // A tie goes down, also below zero: 15 gives 10 and -15 gives -20. A step of zero or less leaves
  // x as it is.
  for (const auto& [x, step, down, up, nearest] : cases) {
    SCOPED_TRACE(x);
    EXPECT_EQ(gridBelow(x, step), down);
    EXPECT_EQ(gridAbove(x, step), up);
    EXPECT_EQ(nearGridCoord(x, step), nearest);
  }
  EXPECT_THROW(gridAbove(2 * MAXCOORD + 1, 10), failure_t);
}

}  // namespace
}  // namespace kavit
