/*
 * Lays tracks on small boards, runs one clean-up step on them and measures what is left. Most
 * tests add pads and tracks, call finish() and then cleanUpRoutes or cutRings; one sends the board
 * through the whole autorouter, and one only asks for conflicts. Track counts and lengths from
 * netRouteStats show whether copper went or stayed, while whatIsWrong, netIsSound or itemsAreClear
 * check that the net still holds together or keeps its distance.
 */
#include <gtest/gtest.h>

#include "checks/net_laws.h"
#include "router/passes/needless_rings.h"
#include "router/passes/rip_up.h"
#include "router/passes/route_cleanup.h"

#include "routed_board.h"

namespace kavit {
namespace {

// One track is laid between each two neighbouring points, so a route of n points starts with n - 1
// tracks. The last two numbers of a case tell what must be left of them.
struct cleanup_case_t {
  const char* what;
  std::vector<point_t> route;  // from a pad on
  size_t tracks;               // that remain
  double length;
  std::vector<coord_t> widths;  // by track; empty: the usual one
  fix_state_t fixState = fix_state_t::unfixed;
  // By default far outside the routes, whose coordinates end at 9000, so that it hinders nothing.
  box_t obstacle{{90000, 90000}, {90100, 90100}};  // copper of another net
  int sides = ALL_SIDES;                           // of the pads that are open
};

TEST(Cleanup, StraightensRoutes) {
  // The jog near the pad moves onto it: 1000 + 2000 + 8000 in three tracks becomes 2000 + 9000 in
  // two. The obstacle at x -300 to 100 closes just that line. The steps become two tracks of 8000
  // with their corner at (8000, 0), and copper there keeps all four. With the left side closed, a
  // corner at (-4000, 0) would save 4000 but leave the pad the wrong way.
  const cleanup_case_t cases[] = {
      {"runs on in one line", {{0, 0}, {3000, 0}, {9000, 0}}, 1, 9000, {}},
      {"two widths", {{0, 0}, {3000, 0}, {9000, 0}}, 2, 9000, {100, 200}},
      {"fixed", {{0, 0}, {3000, 0}, {9000, 0}}, 2, 9000, {}, fix_state_t::fixed},
      {"pre-routed", {{0, 0}, {3000, 0}, {9000, 0}}, 2, 9000, {}, fix_state_t::preroute},
      {"a jog near the pad", {{0, 0}, {1000, 0}, {1000, 2000}, {9000, 2000}}, 2, 11000, {}},
      {"a jog in the middle", {{0, 0}, {4500, 0}, {4500, 2000}, {9000, 2000}}, 3, 11000, {}},
      {"no room for the jog",
       {{0, 0}, {1000, 0}, {1000, 2000}, {9000, 2000}},
       3,
       11000,
       {},
       {},
       {{-300, 900}, {100, 1100}}},
      {"a U", {{0, 0}, {2000, 0}, {2000, 2000}, {-9000, 2000}}, 3, 15000, {}},
      {"steps", {{0, 0}, {4000, 0}, {4000, 4000}, {8000, 4000}, {8000, 8000}}, 2, 16000, {}},
      {"no room for the corner",
       {{0, 0}, {4000, 0}, {4000, 4000}, {8000, 4000}, {8000, 8000}},
       4,
       16000,
       {},
       {},
       {{7900, -100}, {8100, 100}}},
      {"a corner behind a closed side",
       {{0, 0}, {2000, 0}, {2000, 2000}, {-4000, 2000}, {-4000, 9000}},
       4,
       17000,
       {},
       {},
       {{90000, 90000}, {90100, 90100}},
       ALL_SIDES & ~LEFT},
      {"a closed side behind a short track",
       {{0, 0}, {-20, 0}, {-20, -2000}, {4000, -2000}, {4000, 6000}, {9000, 6000}},
       5,
       19040,
       {},
       {},
       {{90000, 90000}, {90100, 90100}},
       LEFT | BOTTOM},
  };
  for (const cleanup_case_t& test : cases) {
    SCOPED_TRACE(test.what);
    routed_board_t board;
    net_t& net = board.net("A");
    for (const point_t end : {test.route.front(), test.route.back()})
      board.pad(net, end).sides = static_cast<uint8_t>(test.sides);
    for (size_t i = 1; i < test.route.size(); ++i)
      board
          .track(net, test.route[i - 1], test.route[i], 1,
                 test.widths.empty() ? board.WIDTH : test.widths[i - 1])
          .fixState = test.fixState;
    board.copper(board.net("B"), test.obstacle);
    board.finish();
    cleanUpRoutes(board.router, {&net});
    const route_stats_t stats = netRouteStats(board.design, net);
    EXPECT_EQ(static_cast<size_t>(stats.segments), test.tracks);
    // Exact comparison works because the tracks of these cases are horizontal or vertical, so
    // their lengths are whole numbers.
    EXPECT_EQ(stats.total, test.length);
    EXPECT_EQ(board.whatIsWrong(net), "");
  }
}

TEST(Cleanup, LeavesFixedNetsAlone) {
  routed_board_t board;
  net_t& net = board.net("A");
  board.track(net, {0, 0}, {3000, 0});
  board.track(net, {3000, 0}, {9000, 0});
  board.finish();
  // The tracks themselves stay unfixed. They would become one, as in the first case above, if the
  // net's own state were not heeded.
  net.fixState = net_fix_t::fixed;
  cleanUpRoutes(board.router, {&net});
  EXPECT_EQ(netRouteStats(board.design, net).segments, 2);
}

TEST(Cleanup, LeavesOnePointWhereTracksLedBackToIt) {
  routed_board_t board;
  net_t& net = board.net("A");
  const point_t at{4000, 0};
  // The list runs along the net from pad to pad, out to (4000, 3000) and back. Once that detour is
  // gone, the different widths keep the tracks on both sides of the point from becoming one.
  board.link({&board.pad(net, {0, 0}), &board.track(net, {0, 0}, at, 1, 2 * board.WIDTH),
              &board.junction(net, at), &board.track(net, at, {4000, 3000}),
              &board.track(net, {4000, 3000}, at), &board.junction(net, at),
              &board.track(net, at, {9000, 0}, 1, 3 * board.WIDTH), &board.pad(net, {9000, 0})});
  cleanUpRoutes(board.router, {&net});
  EXPECT_EQ(netRouteStats(board.design, net).segments, 2);
  EXPECT_TRUE(netIsSound(board.design, net));
}

TEST(Cleanup, LeavesNoCopperTwiceWhereTwoRoutesLeaveAPadAnew) {
  routed_board_t board;
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  for (const coord_t side : {-1, 1}) {
    // Both routes have a jog near the middle pad that can move onto it, to the same line from (0,
    // 0) to (0, 2000). It counts once: 2000, then 9000 to each side and 3000 for each fixed end.
    // Laid twice, it would make 28000.
    const point_t route[] = {
        {0, 0}, {1000 * side, 0}, {1000 * side, 2000}, {9000 * side, 2000}, {9000 * side, 5000}};
    for (int i = 0; i < 4; ++i)
      board.track(net, route[i], route[i + 1]).fixState = i == 3 ? fix_state_t::fixed : fix_state_t::unfixed;
    board.pad(net, route[4]);
  }
  board.finish();
  cleanUpRoutes(board.router, {&net});
  EXPECT_EQ(netRouteStats(board.design, net).total, 2000 + 18000 + 6000);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// The track ends on a pad that has no copper on its layer yet, as where a via stands there.
TEST(RipUp, CountsCopperThatAPadGetsAtTheEndOfATrack) {
  for (const auto& [y, isInConflict] : {std::pair{250, true}, {350, false}}) {
    board_fixture_t board("XYX");
    board.design.rules.unconnectedVias = 1;
    board.roundPad(200);
    board.design.description.pads.back().drill = 50;
    net_t& net = board.net("A");
    board.via(net, {0, 0}, {}, 200);
    board.track(board.net("B"), {-2000, y}, {2000, y}, 2);
    item_t& track = board.track(net, {0, 0}, {2000, 0}, 2);
    // The callback accepts whatever it is given, so the result tells whether there was a conflict
    // at all.
    EXPECT_EQ(forEachRouteConflict(board.design, track, [](item_t&) { return true; }), isInConflict) << y;
  }
}

// The way from above crosses the one between the pads and comes back to its end. Another pin may hang on
// that.
TEST(Cleanup, EndsWaysWhereTheyMeetTheirNet) {
  // The ways cross at (5000, 0). The 10000 between the pads and the 3000 from above remain, and
  // the loop below goes. A pin at (10000, -2000) still needs the last 2000 of that loop.
  for (const auto& [hasPinBehind, length] : {std::pair(false, 13000.0), {true, 15000.0}}) {
    routed_board_t board;
    net_t& net = board.net("A");
    for (const point_t at : {point_t{0, 0}, {10000, 0}, {5000, 3000}}) board.pad(net, at);
    if (hasPinBehind) board.pad(net, {10000, -2000});
    const point_t way[] = {{5000, 3000}, {5000, -2000}, {10000, -2000}, {10000, 0}, {0, 0}};
    for (size_t i = 1; i < std::size(way); ++i) board.track(net, way[i - 1], way[i]);
    board.finish();
    cutRings(board.design, net);
    EXPECT_EQ(board.whatIsWrong(net), "");
    EXPECT_EQ(netRouteStats(board.design, net).total, length);
  }
}

TEST(Cleanup, LeavesTheRingOfANetWithoutPinsInOrder) {
  routed_board_t board;
  net_t& net = board.net("A");
  const point_t way[] = {{5000, 3000}, {5000, -2000}, {10000, -2000}, {10000, 0}, {0, 0}};
  for (size_t i = 1; i < std::size(way); ++i)
    board.track(net, way[i - 1], way[i]).fixState = fix_state_t::fixed;
  // No pads were added, so there is no pin from which the ring could be followed; the net must
  // merely stay sound.
  board.finish();
  cutRings(board.design, net);
  EXPECT_TRUE(netIsSound(board.design, net));
}

// Somebody has laid the same ring. The way to another pin has to go round B.
TEST(Cleanup, KeepsRingsThatWereThere) {
  routed_board_t board;
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {10000, 0}, {5000, 3000}, {-5000, 0}}) board.pad(net, at);
  const point_t way[] = {{5000, 3000}, {5000, -2000}, {7000, -2000}, {10000, -2000},
                         {10000, 0},   {0, 0},        {-5000, 0}};
  for (size_t i = 1; i < std::size(way); ++i) board.track(net, way[i - 1], way[i]);
  // This crosses A's way to (-5000, 0), which has to be routed anew. The ring keeps its 22000, and
  // the new way takes 5000 + 2 * 1200 = 7400. With the ring cut, the total would be 9000 less.
  board.track(board.net("B"), {-3000, -1000}, {-3000, 1000}).fixState = fix_state_t::fixed;
  board.finish();
  board.selectAll();
  board.allowConflicts(1);
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(net), "");
  EXPECT_EQ(netRouteStats(board.design, net).total, 29400);
}

TEST(Cleanup, FixesNothingWhereWaysEndAtAFixedTrack) {
  routed_board_t board;
  net_t& net = board.net("A");
  // Half a width beside the fixed track, the way back to x 2000 overlaps it. The piece from above
  // can end on the centre line at (5000, 0) instead, which makes it 3000 long. That extension must
  // count as unfixed, and the fixed 6000 must not grow.
  const coord_t beside = board.WIDTH / 2;
  const point_t way[] = {{5000, 3000}, {5000, beside}, {2000, beside}, {2000, 0}, {8000, 0}};
  for (const point_t at : {way[0], way[4]}) board.pad(net, at);
  for (size_t i = 1; i < std::size(way); ++i)
    board.track(net, way[i - 1], way[i]).fixState = i == 4 ? fix_state_t::fixed : fix_state_t::unfixed;
  board.finish();
  cutRings(board.design, net);
  double fixed = 0, unfixed = 0;
  for (const item_t* item : itemsOf(net))
    if (isTrack(item->kind)) (isFixedOrHeld(*item) ? fixed : unfixed) += itemLength(*item);
  EXPECT_EQ(std::pair(fixed, unfixed), std::pair(6000.0, 3000.0));
}

// The narrow way from the end of the wide track still touches that where it turns off. Without its first
// piece the round end is too close to B if that is near.
TEST(Cleanup, CutsNoRingThatCoversTheEndOfAWideTrack) {
  // With B near, everything stays: 5000 + 1019.8 + 2800, about 8820. With B far away, the narrow
  // way runs straight down to (1000, 0), which gives 5000 + 3000.
  for (const auto& [x, length] : {std::pair(-300, 8820.0), {-2000, 8000.0}}) {
    routed_board_t board;
    net_t& net = board.net("A");
    for (const point_t at : {point_t{5000, 0}, {1000, 3000}}) board.pad(net, at);
    board.track(net, {0, 0}, {5000, 0}, 1, 400).fixState = fix_state_t::fixed;
    board.track(net, {0, 0}, {1000, 200});
    board.track(net, {1000, 200}, {1000, 3000});
    board.track(board.net("B"), {x, -1000}, {x, 1000});
    board.finish();
    cutRings(board.design, net);
    EXPECT_EQ(board.whatIsWrong(net), "") << x;
    EXPECT_NEAR(netRouteStats(board.design, net).total, length, 1);
  }
}

// The way on the inner layer passes the barrel of a via that has no copper there, and would get it if the way
// ended on it.
TEST(Cleanup, EndsNoWayOnAViaWithoutRoomForItsCopper) {
  // B at 2700 is 300 from the via's centre, and the ring stays: 10080 on the inner layer and 3000
  // on the first. At 2500 there is room, so the way comes down 3000 and goes 80 sideways to the
  // via: 3000 + 80 + 3000.
  for (const auto& [x, length] : {std::pair(2700, 13080.0), {2500, 6080.0}}) {
    routed_board_t board("XYX");
    board.design.rules.unconnectedVias = 1;
    board.roundPad(200);
    board.design.description.pads.back().drill = 100;
    net_t& net = board.net("A");
    const point_t way[] = {{0, 0}, {0, -2000}, {3080, -2000}, {3080, 3000}};
    for (const point_t at : {way[0], way[3]}) board.pad(net, at);
    for (size_t i = 1; i < std::size(way); ++i) board.track(net, way[i - 1], way[i], 2);
    board.track(net, {0, 0}, {3000, 0});
    board.via(net, {3000, 0}, {}, 200);
    board.track(board.net("B"), {x, -1000}, {x, 1000}, 2);
    board.finish();
    cutRings(board.design, net);
    EXPECT_TRUE(itemsAreClear(board.design, itemsOf(net))) << x;
    EXPECT_EQ(netRouteStats(board.design, net).total, length);
  }
}

}  // namespace
}  // namespace kavit
