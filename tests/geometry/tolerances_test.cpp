/*
 * Checks that a line or segment which misses by 1 counts as a hit with a tolerance of 1 and as a
 * miss with 0.
 */
#include "geometry/tolerances.h"

#include <gtest/gtest.h>

#include "geometry/intersect.h"
#include "geometry/placement_rotation.h"

namespace kavit {
namespace {

TEST(Tolerances, LetNearMissesCount) {
  for (const int tolerance : {1, 0}) {
    setEndTolerance(tolerance);
    setTangentTolerance(tolerance);
    // The tolerance is also the number of points expected. This line passes 1 above the circle,
    // and the segment below ends 1 before the other.
    EXPECT_EQ(intersectLineCircle(lineAtAngle({0, 101}, 0), {{0, 0}, 100}).count, tolerance);
    EXPECT_EQ(intersectSegments({0, 0}, {100, 0}, {101, -50}, {101, 50}).count, tolerance);
  }
}

}  // namespace
}  // namespace kavit
