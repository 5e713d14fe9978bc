/*
 * Builds a path from given points, lets adjustPadEntries() change how it leaves and reaches its
 * pads, and compares the points that remain. Several tests start from the same way, `beside`,
 * which runs 100 from the middle of the source pad, and change what stands near it, which sides
 * are open or the grid.
 */
#include "router/path/pad_entry.h"

#include <gtest/gtest.h>

#include "router/path/traceback.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// Pads of radius 100, spacing 100, tracks of width 100: within 250 of a pad a track runs beside it.
struct PadEntry : testing::Test {
  router_fixture_t board{"X"};
  net_t& net = board.net("A");
  pad_item_t& source = board.pad(net, {0, 0});

  // A way through these points from the source to a pad, after its entries were straightened.
  std::vector<point_t> straightened(const std::vector<point_t>& way) {
    // Each call adds one more pad at the end of the way to the same board.
    pad_item_t& target = board.pad(net, way.back());
    source.sides = sides;
    target.sides = ALL_SIDES;
    board.start(net);
    std::vector<path_point_t> points;
    // The path runs from the target back to the source, so the points are put in backwards and
    // read out backwards again.
    for (size_t i = way.size(); i-- > 0;) appendPathPoint(points, way[i], 1);
    path_t path = pathFromPoints(points).path;
    adjustPadEntries(board.router.search, path, source, target);
    std::vector<point_t> result;
    for (size_t i = path.size(); i-- > 0;) result.push_back(path[i].edge.start);
    result.push_back(path.front().edge.end);
    return result;
  }
  int sides = ALL_SIDES;
  const std::vector<point_t> beside{{0, 0}, {0, 100}, {3000, 100}, {3000, 3000}, {5000, 3000}};
};

TEST_F(PadEntry, LeavesStraightInsteadOfAlongTheCopper) {
  EXPECT_EQ(straightened(beside), (std::vector<point_t>{{0, 0}, {3000, 0}, {3000, 3000}, {5000, 3000}}));
}

TEST_F(PadEntry, TurnsWhereAnObstacleStandsInTheWayAndKeepsToOpenSides) {
  board.copper(board.net("B"), {{1500, -250}, {1600, -90}});
  // The copper starts at x 1500; 100 of spacing and half a track of 50 put the turn at 1350 or
  // before, and 1300 is the last multiple of 100 there.
  EXPECT_EQ(straightened(beside),
            (std::vector<point_t>{{0, 0}, {1300, 0}, {1300, 100}, {3000, 100}, {3000, 3000}, {5000, 3000}}));
  sides = TOP | BOTTOM;
  // Out of the top the way must clear the 250 within which a track runs beside the pad, hence 300.
  EXPECT_EQ(straightened(beside),
            (std::vector<point_t>{{0, 0}, {0, 300}, {3000, 300}, {3000, 3000}, {5000, 3000}}));
  sides = BOTTOM;
  EXPECT_EQ(straightened(beside), beside);
}

TEST_F(PadEntry, RunsStraightToAPadThatStandsClose) {
  EXPECT_EQ(straightened({{0, 0}, {100, 0}, {100, 400}, {40, 400}}),
            (std::vector<point_t>{{0, 0}, {0, 400}, {40, 400}}));
}

TEST_F(PadEntry, LeavesGoodEntriesAndPadsOffTheGridAlone) {
  const std::vector<point_t> wide{{0, 0}, {0, 800}, {3000, 800}, {3000, 3000}, {5000, 3000}};
  EXPECT_EQ(straightened(wide), wide);
  // Neither 3000 nor 5000 is a multiple of 70, so the far pad is off the grid and the way stays.
  board.design.rules.systemGrid = 70;
  EXPECT_EQ(straightened(beside), beside);
}

}  // namespace
}  // namespace kavit
