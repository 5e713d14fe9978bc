/*
 * Exercises routes that run beside an existing guide. Some tests offset guide tracks that are not
 * placed on the board and compare the computed segments point by point, and the loop tests cut
 * segments given by hand. The others place a guide and pads, call finish() and let the router
 * follow or shield real items, then look at groups, faults and lengths. Many expected numbers come
 * from one distance: the new track's centre keeps 200 from that of the guide.
 */
#include "router/pairs/route_following.h"

#include <gtest/gtest.h>

#include "router/pairs/offset_route.h"
#include "router/pairs/shield_route.h"

#include "routed_board.h"

namespace kavit {

// The test library finds this through the namespace of route_segment_t, so it has to stand in
// kavit itself and not in the unnamed namespace below.
void PrintTo(const route_segment_t& segment, std::ostream* out) {
  const edge_t& edge = segment.edge;
  *out << "(" << edge.start.x << "," << edge.start.y << ")-(" << edge.end.x << "," << edge.end.y << ") on "
       << int{segment.layer};
}

namespace {

constexpr int16_t QUARTER = FULL_CIRCLE / 4;

struct RouteFollowing : testing::Test {
  routed_board_t board;
  design_t& design = board.design;
  net_t &guide = board.net("A"), &net = board.net("B");

  // Routes may turn within the extent of the board.
  void SetUp() override {
    // Two small boxes at opposite corners are enough to stretch the extent, and they leave the
    // middle free.
    for (const coord_t corner : {-20000, 20000})
      board.keepOut({{corner, corner}, {corner + 100, corner + 100}});
  }

  // Beside tracks that are not on the board, with what stands between them.
  struct step_t {
    edge_t edge;
    int layer = 1;
    // Stands where this step begins, between it and the step before.
    const item_t* node = nullptr;
  };
  route_segments_t offset(const std::vector<step_t>& steps, route_side_t side,
                          const route_ends_t& ends = {}) {
    std::vector<guide_track_t> tracks;
    for (const step_t& step : steps)
      tracks.push_back(
          {createTrack(design, guide.groups, step.edge, board.WIDTH, step.layer, fix_state_t::unfixed),
           step.edge, step.node, side});
    return offsetRouteAlong(design, net, tracks, ends);
  }
  followed_route_t follow(item_t& first, item_t& root, item_t& start,
                          make_room_t makeRoom = make_room_t::no) {
    return followGuideRoute(board.router.search, first, root, start, makeRoom);
  }
};

TEST_F(RouteFollowing, KeepsTheDistanceOfTheRulesOnTheGrid) {
  const auto straight = [&] {
    return offset({{{{0, 0}, {5000, 0}}}}, route_side_t::left).at(0).edge.start.y;
  };
  EXPECT_EQ(straight(), 200) << "half of both widths and the spacing";
  design.rules.trackGrid = 150;
  // The distance of 200 is no multiple of 150, and 150 would be too near, so the track moves out
  // to the next grid line at 300.
  EXPECT_EQ(straight(), 300);
}

TEST_F(RouteFollowing, TurnsWithTheGuide) {
  const step_t along{{{0, 0}, {5000, 0}}}, up{{{5000, 0}, {5000, 4000}}, 2};
  EXPECT_EQ(offset({along, up}, route_side_t::right),
            (route_segments_t{{{{0, -200}, {5200, -200}}, 1}, {{{5200, -200}, {5200, 4000}}, 2}}));
  EXPECT_EQ(offset({along, up}, route_side_t::left, {point_t{500, 700}, point_t{4000, 3000}}),
            (route_segments_t{{{{500, 700}, {4000, 700}}, 1}, {{{4000, 700}, {4000, 3000}}, 2}}))
      << "the ends are reached whatever their distance";

  // The via needs 300 where the track needs 200, so the route passes it at x = 5300. It stays on
  // layer 1 until it is round, then runs back on layer 2.
  const step_t back{{{5000, 0}, {0, 0}}, 2, &board.via(guide, {5000, 0})};
  EXPECT_EQ(offset({along, back}, route_side_t::right), (route_segments_t{{{{0, -200}, {5300, -200}}, 1},
                                                                          {{{5300, -200}, {5300, 200}}, 1},
                                                                          {{{5300, 200}, {0, 200}}, 2}}))
      << "round the via where the guide turns back";
}

TEST_F(RouteFollowing, DoesNotRunBackToAnEndFarFromTheGuide) {
  const std::vector<step_t> jog{
      {{{0, 0}, {5000, 0}}}, {{{5000, 0}, {5300, -300}}}, {{{5300, -300}, {9000, -300}}}};
  const route_ends_t ends{point_t{0, 200}, point_t{9000, 2000}};
  // The first leg ends where the line at y = 200 meets the one 200 beside the slanted piece, at x
  // = 5082. From there the route goes up to the height of its end instead of following the guide
  // down first.
  EXPECT_EQ(offset(jog, route_side_t::left, ends), (route_segments_t{{{{0, 200}, {5082, 200}}, 1},
                                                                     {{{5082, 200}, {5082, 2000}}, 1},
                                                                     {{{5082, 2000}, {9000, 2000}}, 1}}));
}

TEST_F(RouteFollowing, LeavesOutArcsWithoutRoomInside) {
  // Round (5000, 150) into the upward direction.
  const std::vector<step_t> bend{
      {{{0, 0}, {5000, 0}}}, {{{5000, 0}, {5150, 150}, QUARTER}}, {{{5150, 150}, {5150, 4000}}}};
  // The bend has a radius of 150, less than the 200 to keep, so no inner arc remains and the
  // straight lines meet at (4950, 200). On the outer side the radius grows to 350.
  EXPECT_EQ(offset(bend, route_side_t::left),
            (route_segments_t{{{{0, 200}, {4950, 200}}, 1}, {{{4950, 200}, {4950, 4000}}, 1}}));
  EXPECT_EQ(offset(bend, route_side_t::right).at(1).edge, (edge_t{{5000, -200}, {5350, 150}, QUARTER}));
}

TEST(RouteLoops, GoAtTheFirstCrossing) {
  const route_segment_t in{{{0, 0}, {1000, 0}}, 1}, up{{{1000, 0}, {1000, 500}}, 1},
      back{{{1000, 500}, {400, 500}}, 1}, down{{{400, 500}, {400, -900}}, 1};
  route_segments_t loop{in, up, back, down};
  // The last segment crosses the first at (400, 0). Both are cut there, and the two between them
  // disappear.
  removeRouteLoops(loop);
  EXPECT_EQ(loop, (route_segments_t{{{{0, 0}, {400, 0}}, 1}, {{{400, 0}, {400, -900}}, 1}}));

  route_segment_t below = down;
  below.layer = 2;
  const route_segments_t overEachOther{in, up, back, below};
  loop = overEachOther;
  removeRouteLoops(loop);
  EXPECT_EQ(loop, overEachOther) << "on different layers nothing crosses";
}

TEST(RouteLoops, AnArcCutBeyondItsOtherEndDoesNotGoRoundItsCircle) {
  // The cut keeps the start at (0, 0). A point below the chord leaves an arc, but (-100, 24) lies
  // behind the start, where the arc would have to run almost all the way round; a straight line
  // takes its place.
  const edge_t arc{{0, 0}, {10000, 0}, 2500};
  EXPECT_TRUE(cutWay(arc, false, {5000, -600}).isArc());
  EXPECT_EQ(cutWay(arc, false, {-100, 24}), (edge_t{{0, 0}, {-100, 24}}));
}

// A guide with a via where it turns, and pads of the other net beside both its ends.
struct FollowedGuide : RouteFollowing {
  // These items are placed while the fixture is built, before SetUp() adds the via and the second
  // track. Nothing calls finish() yet, so each test can still add pads.
  pad_item_t &root = board.pad(guide, {0, 0}), &end = board.pad(guide, {8000, 6000});
  track_item_t& first = board.track(guide, {0, 0}, {8000, 0});
  void SetUp() override {
    RouteFollowing::SetUp();
    board.via(guide, {8000, 0});
    board.track(guide, {8000, 0}, {8000, 6000}, 2);
  }
  // Until this is called the net has no via pad, and MakesNothingWithoutAViaOrCopperToJoin depends
  // on that for its first attempt.
  void giveVia() {
    board.roundPad(board.RADIUS);
    net.record->via.target = design.padDefinitions.front().get();
  }
};

TEST_F(FollowedGuide, JoinsThePadsBesideItsEnds) {
  giveVia();
  pad_item_t &start = board.pad(net, {0, -600}), &far = board.pad(net, {8600, 6000});
  board.pad(net, {7000, 6000});
  board.finish();
  const followed_route_t route = follow(first, root, start);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(start.group, far.group);
  EXPECT_EQ(net.connections.size(), 1u) << "the pad on the guide's other side stays open";
  ASSERT_EQ(route.items.size(), 3u);
  EXPECT_EQ(route.firstTrack, route.items[0]);
  // The via takes x from the far pad and y from the start, so both tracks run straight into their
  // pads.
  EXPECT_EQ(referencePoint(*route.items[1]), (point_t{8600, -600}));
  EXPECT_TRUE(itemsAreClear(design, route.items));
}

TEST_F(FollowedGuide, PutsViasOnTheirGrid) {
  giveVia();
  design.rules.viaGrid = 500;
  pad_item_t &start = board.pad(net, {0, -600}), &far = board.pad(net, {8600, 6000});
  board.finish();
  const followed_route_t route = follow(first, root, start);
  EXPECT_EQ(start.group, far.group);
  const auto via =
      std::ranges::find_if(route.items, [](const item_t* item) { return item->kind == item_kind_t::via; });
  ASSERT_NE(via, route.items.end());
  // Without the grid the via would be at (8600, -600); the nearest multiples of 500 are 8500 and
  // -500. The pads must be joined all the same.
  EXPECT_EQ(referencePoint(**via), (point_t{8500, -500}));
}

TEST_F(FollowedGuide, MakesNothingWithoutAViaOrCopperToJoin) {
  pad_item_t &start = board.pad(net, {0, -600}),
             &below = board.router_fixture_t::pad(net, {0, -1200}, spanOf(2, 2));
  board.pad(net, {8600, 6000});
  board.finish();
  const size_t items = itemsOf(net).size();
  EXPECT_TRUE(follow(first, root, start).items.empty()) << "the net has no via";
  giveVia();
  // The pad is on layer 2 and the guide's first track is on layer 1. The net has its via pad by
  // now, so that is no longer what stops the route.
  EXPECT_TRUE(follow(first, root, below).items.empty()) << "the pad is on the other layer";
  EXPECT_EQ(itemsOf(net).size(), items);
  EXPECT_EQ(netFaults(net), "");
}

// The guide leads on past the pin, and would bring the way back to it from the other side.
TEST_F(RouteFollowing, EndsWhereItComesOverItsPin) {
  const std::vector<point_t> way{{0, 0}, {8000, 0}, {8000, -3000}, {3000, -3000}};
  pad_item_t &root = board.pad(guide, way.front()), &last = board.pad(guide, way.back());
  for (size_t i = 1; i < way.size(); ++i) board.track(guide, way[i - 1], way[i]);
  pad_item_t &start = board.pad(net, {0, -200}), &end = board.pad(net, {7000, -280});
  board.finish();
  const followed_route_t route =
      followGuideBetween(board.router.search, root, last, start, end, route_side_t::right);
  EXPECT_EQ(start.group, end.group);
  double length = 0;
  for (const item_t* item : route.items) length += itemLength(*item);
  // The end pin is 7000 along and 80 across from the start, about 7080 in all. Following the guide
  // to its own end would take far more than 8000.
  EXPECT_LT(length, 8000);
}

TEST(FollowedRoutes, ComeToTheirPinsAtTheChosenAngles) {
  for (const int angle : {45, 90}) {
    routed_board_t board;
    board.design.options.angle = angle;
    for (const coord_t corner : {-20000, 20000})
      board.keepOut({{corner, corner}, {corner + 100, corner + 100}});
    net_t &guide = board.net("A"), &net = board.net("B");
    pad_item_t &root = board.pad(guide, {0, 0}), &last = board.pad(guide, {8000, -3000});
    board.track(guide, {0, 0}, {8000, 0});
    board.track(guide, {8000, 0}, {8000, -3000});
    pad_item_t &start = board.pad(net, {-300, -400}), &end = board.pad(net, {8000, -300});
    board.finish();
    // No side is given here, unlike in the test above, so the router has to choose one.
    followGuideBetween(board.router.search, root, last, start, end, std::nullopt);
    EXPECT_EQ(start.group, end.group);
    for (const auto& track : board.tracksOf(net)) {
      const point_t by = pointDelta(track.line.start, track.line.end);
      // A diagonal moves equally far in x and y, and it counts only at 45. At 90 each track has to
      // be parallel to an axis.
      const bool isDiagonal = angle == 45 && std::abs(by.x) == std::abs(by.y);
      EXPECT_TRUE(by.x == 0 || by.y == 0 || isDiagonal) << by.x << " " << by.y << " at " << angle;
    }
  }
}

TEST_F(RouteFollowing, MovesOthersOnlyWherePushingIsAllowed) {
  pad_item_t& root = board.pad(guide, {0, 0});
  board.pad(guide, {9000, 0});
  track_item_t& first = board.track(guide, {0, 0}, {9000, 0});
  pad_item_t& start = board.pad(net, {0, 500});
  board.pad(net, {9000, 500});
  net_t& other = board.net("C");
  // This track is 100 from the straight line between the pads at y = 500, closer than the 200 that
  // two tracks need.
  board.track(other, {3000, 600}, {6000, 600});
  board.finish();
  const auto before = board.tracksOf(other);
  const auto guideBefore = board.tracksOf(guide);
  const auto routed = follow(first, root, start, make_room_t::yes);
  EXPECT_FALSE(routed.items.empty());
  EXPECT_EQ(board.tracksOf(other), before);
  EXPECT_EQ(board.tracksOf(guide), guideBefore);
  // The route has to be made without touching its neighbours, and the other net must not be left
  // fixed afterwards.
  EXPECT_EQ(other.fixState, net_fix_t::free);
}

TEST_F(RouteFollowing, ShieldsRunRoundTheSignal) {
  for (const point_t end : {point_t{0, 0}, {6000, 0}, {3000, 4000}}) board.track(guide, {3000, 0}, end);
  board.pad(net, {0, 9000});
  board.finish();
  routeShield(board.router.search, *guide.groups, net);
  EXPECT_EQ(netFaults(net), "");
  std::vector<line_t> ring;
  for (const auto& track : board.tracksOf(net)) ring.push_back(track.line);
  const auto line = [](point_t from, point_t to) { return line_t{from, to}; };
  // The comparison is exact, so the list keeps the order of tracksOf(): by the x of the start,
  // then by its y. The lower side is made of two tracks that meet at x = 3000, where the signal
  // branches.
  EXPECT_EQ(ring, (std::vector{line({-200, -200}, {-200, 200}), line({-200, -200}, {3000, -200}),
                               line({-200, 200}, {2800, 200}), line({2800, 200}, {2800, 4200}),
                               line({2800, 4200}, {3200, 4200}), line({3000, -200}, {6200, -200}),
                               line({3200, 200}, {3200, 4200}), line({3200, 200}, {6200, 200}),
                               line({6200, -200}, {6200, 200})}));
}

}  // namespace
}  // namespace kavit
