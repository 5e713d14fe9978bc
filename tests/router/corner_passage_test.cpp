// Tracks at an angle between two obstacles, in all four corners of a region: what holds in the lower left one
// holds for its mirror images.
#include "router/search/regions/corner_passage.h"

#include <gtest/gtest.h>

#include "geometry/coordinate.h"
#include "geometry/nearest_point.h"
#include "geometry/print.h"
#include "router/search/crossing_prices.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// Tracks 100 wide with 100 to everything else.
class CornerPassage : public testing::TestWithParam<int> {
 protected:
  point_t mirrored(point_t p) const {
    return {GetParam() & RIGHT ? -p.x : p.x, GetParam() & TOP ? -p.y : p.y};
  }
  box_t mirrored(const box_t& box) const { return boxOfTwoPoints(mirrored(box.ll), mirrored(box.ur)); }

  pad_item_t& disc(point_t at, coord_t radius) { return board.pad(other, mirrored(at), {}, radius); }

  std::optional<corner_passage_t> find(item_t& first, item_t& second) {
    board.start(net);
    // The obstacles are met counter-clockwise, which a single mirroring turns round.
    const bool turned = GetParam() == (BOTTOM | RIGHT) || GetParam() == (LEFT | TOP);
    const box_t region = mirrored(box_t{{0, 0}, {1000, 1000}});
    return turned ? cornerPassage(board.router.search, second, first, region, GetParam(), 1)
                  : cornerPassage(board.router.search, first, second, region, GetParam(), 1);
  }
  // The track's ends, as if in the lower left corner.
  line_t track(const corner_passage_t& passage) const {
    return {{mirrored(passage.start).ur.x - 50, mirrored(passage.start).ur.y - 50},
            {mirrored(passage.end).ll.x + 50, mirrored(passage.end).ll.y + 50}};
  }
  void expectClear(const line_t& line) {
    EXPECT_TRUE(tempTrackIsClear(board.router.search, mirrored(line.start), mirrored(line.end), 1));
    EXPECT_GT(line.start.x, line.end.x);
    EXPECT_GT(line.start.y, line.end.y);
  }

  router_fixture_t board{"U"};
  net_t &net = board.net("A"), &other = board.net("B");
};

TEST_P(CornerPassage, RunsThroughTheMiddleOfANarrowGapBetweenDiscs) {
  const auto passage = find(disc({-250, 250}, 200), disc({250, -250}, 200));
  ASSERT_TRUE(passage);
  EXPECT_EQ(mirrored(passage->start), boxAround({100, 100}, 50));
  EXPECT_EQ(mirrored(passage->end), boxAround({-100, -100}, 50));
  expectClear(track(*passage));
}

TEST_P(CornerPassage, FollowsTheFirstDiscWhenRoutesKeepCloseToObstacles) {
  board.design.options.contour = true;
  pad_item_t &upper = disc({-300, 300}, 200), &lower = disc({300, -300}, 200);
  const auto passage = find(upper, lower);
  ASSERT_TRUE(passage);
  const line_t line = track(*passage);
  expectClear(line);
  const bool turned = GetParam() == (BOTTOM | RIGHT) || GetParam() == (LEFT | TOP);
  const point_t first = turned ? point_t{300, -300} : point_t{-300, 300};
  EXPECT_NEAR(pointSegmentDistance(first, line.start, line.end), 200 + 100 + 50 + 1, 2);
}

TEST_P(CornerPassage, FollowsATrackAtAnAngle) {
  const point_t from = mirrored(point_t{-1000, -600}), to = mirrored(point_t{0, 400});
  track_item_t& guide = board.track(other, from, to);
  area_item_t& corner = board.copper(other, mirrored(box_t{{100, -900}, {900, -100}}));
  const auto passage = find(guide, corner);
  ASSERT_TRUE(passage);
  const line_t line = track(*passage);
  expectClear(line);
  EXPECT_NEAR(double(line.start.y - line.end.y) / (line.start.x - line.end.x), 1, 0.01);
}

TEST_P(CornerPassage, RunsPastTheCornersOfStraightCopper) {
  area_item_t& lower = board.copper(other, mirrored(box_t{{100, -500}, {500, -100}}));
  const auto expectPassage = [&](item_t& upper) {
    for (const int angle : {0, 45}) {
      board.design.options.angle = angle;
      const auto passage = find(upper, lower);
      ASSERT_TRUE(passage) << angle;
      const line_t line = track(*passage);
      expectClear(line);
      if (angle == 45) {
        EXPECT_NEAR(line.start.x - line.end.x, line.start.y - line.end.y, 1);
      }
    }
    removeItemFromDesign(board.design, upper);
  };
  expectPassage(disc({-300, 280}, 200));
  expectPassage(board.copper(other, mirrored(box_t{{-500, 130}, {-120, 500}})));
}

TEST_P(CornerPassage, IsRefused) {
  struct {
    const char* name;
    point_t second;
    int angle;
    fix_state_t state;
    bool found;
  } const cases[] = {
      {"as it should be", {310, -200}, 0, fix_state_t::fixed, true},
      {"not in line with the corner", {310, -200}, 45, fix_state_t::fixed, true},
      {"no room at 45 degrees", {350, -130}, 45, fix_state_t::fixed, false},
      {"room at another angle", {350, -130}, 0, fix_state_t::fixed, true},
      {"copper that may move", {310, -200}, 0, fix_state_t::unfixed, false},
      {"too narrow", {230, -200}, 0, fix_state_t::fixed, false},
      {"side by side", {460, 250}, 0, fix_state_t::fixed, false},
  };
  pad_item_t& first = disc({-250, 250}, 200);
  board.design.options.pushing = true;
  for (const auto& c : cases) {
    pad_item_t& second = disc(c.second, 200);
    second.fixState = c.state;
    board.design.options.angle = c.angle;
    EXPECT_EQ(find(first, second).has_value(), c.found) << c.name;
    removeItemFromDesign(board.design, second);
  }
  board.design.options.pushing = false;
  EXPECT_TRUE(find(first, disc({310, -200}, 200))) << "nothing moves";
}

TEST_P(CornerPassage, NeedsRoomWhereItEnds) {
  pad_item_t &first = disc({-250, 250}, 200), &second = disc({250, -250}, 200);
  disc({-230, -230}, 20);
  EXPECT_FALSE(find(first, second));
}

TEST_P(CornerPassage, CrossesOnlyWhatMayMoveAndOnlyAsALastResort) {
  pad_item_t &first = disc({-250, 250}, 200), &second = disc({250, -250}, 200);
  first.fixState = second.fixState = fix_state_t::fixed;
  track_item_t& between = board.track(other, mirrored(point_t{-50, 50}), mirrored(point_t{50, -50}));
  EXPECT_FALSE(find(first, second));
  board.router.search.relaxedObstacles = true;
  EXPECT_TRUE(find(first, second));
  between.fixState = fix_state_t::fixed;
  EXPECT_FALSE(find(first, second));
}

INSTANTIATE_TEST_SUITE_P(AllCorners, CornerPassage,
                         testing::Values(LEFT | BOTTOM, BOTTOM | RIGHT, RIGHT | TOP, TOP | LEFT));

}  // namespace
}  // namespace kavit
