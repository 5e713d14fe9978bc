/*
 * Each test builds a small board with routing laid by hand, marks nets to be smoothed, lets the
 * router work on them and checks the length, the vias and the exact tracks that come out. Pads,
 * tracks, vias and areas come first, finish() closes the set-up, and only then are nets selected
 * and routed, so snapshots for comparison are taken after finish(). Some tests expect a shorter
 * way, others that the old routing stays exactly as it was because the new one would be no gain or
 * cannot be completed. Two call untangleNets directly and one restores a checkpoint without
 * routing.
 */
#include <gtest/gtest.h>
#include <tuple>

#include "router/passes/rip_up.h"
#include "router/passes/trials/net_checkpoint.h"
#include "router/passes/trials/untangling.h"

#include "routed_board.h"

namespace kavit {
namespace {

// net refers into board, so board has to be declared first. The fixture lays nothing itself; each
// test draws what it needs and calls finish() before run().
struct Smoothing : testing::Test {
  routed_board_t board;
  net_t& net = board.net("A");

  // Lays 5000 up and 15000 across on layer 2, then 5000 down and 5000 across on layer 1, which
  // makes 30000 and one via where a straight track needs 20000. It leaves finish() to the caller,
  // so that a test can still add walls or fix tracks.
  void detour() {
    board.pad(net, {0, 0});
    board.pad(net, {20000, 0});
    board.track(net, {0, 0}, {0, 5000}, 2);
    board.track(net, {0, 5000}, {15000, 5000}, 2);
    board.via(net, {15000, 5000});
    board.track(net, {15000, 5000}, {15000, 0}, 1);
    board.track(net, {15000, 0}, {20000, 0}, 1);
  }
  // Needs a finished board. The selection and the smoothing mode have to be set before the router
  // starts, as it works on the selected nets.
  void run() {
    board.selectAll();
    board.smooth();
    autoRouteSelected(board.router);
  }
};

TEST_F(Smoothing, ReplacesADetour) {
  detour();
  board.finish();
  run();
  EXPECT_EQ(board.whatIsWrong(net), "");
  const route_stats_t stats = netRouteStats(board.design, net);
  // One segment of 20000 is the straight line between the pads, so all four old tracks and the via
  // must be gone, not merely shortened.
  EXPECT_EQ(std::tuple(stats.vias, stats.segments, stats.total), std::tuple(0, 1, 20000.0));
}

// The pin of B stands in the middle of the straight line. The old way is 14000 long; the new one
// may be only 600 longer than the direct 4000, which is 300 out and 300 back.
TEST(SmoothingRoundAPin, GoesNoFartherThanItMust) {
  routed_board_t board("Y");
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {4000, 0});
  board.pad(board.net("B"), {2000, 0});
  board.track(net, {0, 0}, {0, 5000});
  board.track(net, {0, 5000}, {4000, 5000});
  board.track(net, {4000, 5000}, {4000, 0});
  board.finish();
  board.selectAll();
  board.smooth();
  autoRouteSelected(board.router);
  EXPECT_EQ(netRouteStats(board.design, net).total, 4600.0);
}

// The wall is higher on the layer with a direction.
TEST(SmoothingWithoutDirection, TakesLongerWaysOnlyWhereTheUserAvoidsTheLayer) {
  // With the higher factor the result may even be longer than the way it replaces, so smoothing
  // does not go by length alone.
  for (const auto& [unbiased, isLonger] : {std::pair{1.5, false}, {3.0, true}}) {
    routed_board_t board("XU");
    board.router.settings.unbiased = unbiased;
    net_t& net = board.net("A");
    board.pad(net, {0, 0});
    board.pad(net, {20000, 0});
    // Both walls reach down to -9000, so the short way round is over the top: at 1000 on layer 2,
    // but only at 4000 on layer 1.
    for (const int layer : {1, 2})
      board.area(item_kind_t::no_track_area, *board.design.unassignedNet,
                 {{9000, -9000}, {11000, layer == 1 ? 4000 : 1000}}, spanOf(layer, layer));
    board.track(net, {0, 0}, {0, 2000}, 2);
    board.track(net, {0, 2000}, {20000, 2000}, 2);
    board.track(net, {20000, 2000}, {20000, 0}, 2);
    board.finish();
    board.selectAll();
    board.smooth();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(net), "");
    // 24000 is the length of the old way: 2000 up, 20000 across and 2000 down. Passing the wall on
    // layer 2 stays below that, while climbing over 4000 on layer 1 takes about 28000.
    EXPECT_EQ(netRouteStats(board.design, net).total > 24000, isLonger) << unbiased;
  }
}

// Such a net counts as open, but its copper holds together: by a hair, beside the centre of a pad, and on the
// middle of a track.
TEST_F(Smoothing, JoinsWhatOnlyTouches) {
  // Sets one pin at the first corner and the other at x 20000 on the same height, then joins the
  // corners by tracks on layer 1. The corners need not end at the second pin, which is how the
  // loose ends below come about.
  const auto route = [&](net_t& routed, std::vector<point_t> corners) {
    for (const point_t pin : {corners.front(), point_t{20000, corners.front().y}}) board.pad(routed, pin);
    for (size_t i = 1; i < corners.size(); ++i) board.track(routed, corners[i - 1], corners[i], 1);
  };
  net_t &beside = board.net("B"), &branch = board.net("C");
  route(net, {{0, 0}, {0, 3000}, {10000, 3000}});
  // The second half starts at y 3001 while the first ends at 3000. The tracks overlap, but their
  // end points differ by one unit.
  for (const auto& [from, to] :
       {std::pair{point_t{10000, 3001}, point_t{20000, 3001}}, {{20000, 3001}, {20000, 0}}})
    board.track(net, from, to, 1);
  // The last corner is 30 above the centre of the pin at (20000, 6000), so the track ends on the
  // pad without meeting its centre.
  route(beside, {{0, 6000}, {0, 9000}, {20000, 9000}, {20000, 6030}});
  // The third pin joins at (15000, 12000), which is inside the long track and not at an end of it.
  route(branch, {{0, 12000}, {20000, 12000}});
  board.pad(branch, {10000, 20000});
  board.track(branch, {10000, 20000}, {15000, 20000}, 1);
  board.track(branch, {15000, 20000}, {15000, 12000}, 1);
  board.finish();
  // Makes sure that the cases are what they claim to be: each net has to be counted as open before
  // the run, or the test would only repeat the plain detour.
  for (const net_t* open : {&net, &beside, &branch}) ASSERT_EQ(open->connections.size(), 1u);
  run();
  // For the branch the old length is 20000 + 5000 + 8000 = 33000. Going straight down from the
  // third pin at x 10000 saves the 5000 and leaves 28000.
  for (const auto& [routed, length] : {std::pair{&net, 20000}, {&beside, 20000}, {&branch, 28000}}) {
    EXPECT_EQ(board.whatIsWrong(*routed), "");
    EXPECT_EQ(netRouteStats(board.design, *routed).total, length);
  }
}

// Nothing is completed here, so what somebody has begun is not to be laid anew.
TEST_F(Smoothing, KeepsRoutesThatDoNotArrive) {
  board.pad(net, {0, 0});
  board.pad(net, {20000, 0});
  // This way changes layers, steps aside by 60 and stops at x 15000, still 5000 short of its
  // second pin.
  board.track(net, {0, 0}, {9000, 0}, 1);
  board.via(net, {9000, 0});
  board.track(net, {9000, 0}, {9000, 60}, 2);
  board.track(net, {9000, 60}, {15000, 60}, 2);
  net_t& inPieces = board.net("C");
  board.pad(inPieces, {0, 9000});
  board.pad(inPieces, {20000, 9000});
  // Three pieces with gaps of 1000 between them, at 8000 to 9000 and at 12000 to 13000. Both pins
  // have copper, but nothing leads from one to the other.
  for (const auto& [from, to] : {std::pair{0, 8000}, {9000, 12000}, {13000, 20000}})
    board.track(inPieces, {from, 9000}, {to, 9000}, 1);
  // The only track of this net leaves its pin at a right angle to the other pin and ends in the
  // open.
  net_t& rail = board.net("D");
  board.pad(rail, {0, 12000});
  board.pad(rail, {20000, 12000});
  board.track(rail, {0, 12000}, {0, 18000}, 1);
  board.finish();
  // Compares the tracks themselves and not just their length, so a way laid anew with the same
  // total would be noticed too.
  const auto tracks = [&] {
    return std::tuple(board.tracksOf(net), board.tracksOf(inPieces), board.tracksOf(rail));
  };
  const auto before = tracks();
  run();
  EXPECT_EQ(tracks(), before);
}

// The dead end beside the area comes nearer to the lower pin than its neighbour does.
TEST_F(Smoothing, TakesNothingAwayBesideTheRoutingArea) {
  // The area covers x from -5000 to 5000. The two left pins are inside, while the right pin and
  // the dead end at x 13000 are outside.
  board.design.description.routingAreas = {
      {"left", false, {board_fixture_t::rectangle({{-5000, -5000}, {5000, 25000}})}, {}}};
  // The order matters: the description has to be filled before the area items are made from it,
  // and the area is chosen only after that.
  createAreaItems(board.design);
  setRoutingArea(board.design, board.design.routingAreas.front());
  for (const point_t pin : {point_t{0, 0}, {0, 20000}, {20000, 20000}}) board.pad(net, pin);
  board.track(net, {0, 0}, {0, 20000}, 1);
  board.track(net, {0, 20000}, {13000, 20000}, 1);
  board.track(net, {13000, 20000}, {20000, 20000}, 1);
  board.track(net, {13000, 0}, {13000, 20000}, 1);
  board.finish();
  ASSERT_TRUE(net.connections.empty());
  run();
  EXPECT_TRUE(net.connections.empty());
  // 20000 on the left, 13000 + 7000 along the top and 20000 for the dead end make 60000. Any
  // smaller total would mean that copper outside the area had been taken away.
  EXPECT_EQ(netRouteStats(board.design, net).total, 60000.0);
}

// Routed anew, one of the lower pins no longer joins the way of the other.
TEST_F(Smoothing, KeepsATrunkThatIsShorter) {
  // The tree measures 1100 + 2500 + 300 + 6300 = 10200. The box round the three pins is 8800 by
  // 1400, and half its perimeter is also 10200, so horizontal and vertical tracks cannot do
  // better.
  const point_t top{7400, 7100}, left{1100, 5700}, right{9900, 6000}, fork{7400, 6000}, corner{7400, 5700};
  for (const point_t pin : {top, left, right}) board.pad(net, pin);
  for (const auto& [from, to] : {std::pair{top, fork}, {fork, right}, {fork, corner}, {corner, left}})
    board.track(net, from, to, 1);
  board.finish();
  const double before = netRouteStats(board.design, net).total;
  run();
  EXPECT_EQ(netRouteStats(board.design, net).total, before);
}

// Vias to a plane may cost nothing. One of its own for each pin is no gain all the same.
TEST(SmoothingOnPlanes, KeepsAViaThatPinsShare) {
  routed_board_t board("XPY");
  net_t& net = board.net("A");
  net.hasPlane = true;
  board.area(item_kind_t::power_plane, net, {{-20000, -20000}, {20000, 20000}}, spanOf(2, 2));
  // One pad lies on layer 3 alone and the other on layer 1 alone, with the plane on layer 2
  // between them. Both therefore need a via, and the one at x 300 serves them both.
  board.router_fixture_t::pad(net, {0, 0}, spanOf(3, 3)).sides = ALL_SIDES;
  board.router_fixture_t::pad(net, {600, 0}, spanOf(1, 1)).sides = ALL_SIDES;
  board.via(net, {300, 0});
  board.track(net, {0, 0}, {300, 0}, 3);
  board.track(net, {300, 0}, {600, 0}, 1);
  // This is a plain pointer to a definition that the design goes on owning, so it is valid only as
  // long as the design keeps that definition.
  net.record->via.target = board.design.padDefinitions.front().get();
  board.finish();
  // The net is complete before the run. The single via at the end is thus one that was kept in
  // preference to two, and not the result of finishing an open net.
  ASSERT_TRUE(net.connections.empty());
  board.selectAll();
  board.smooth();
  autoRouteSelected(board.router);
  EXPECT_EQ(netRouteStats(board.design, net).vias, 1);
}

// Two carry heat from a pad into the plane, one carries current from one area to the next, and one from a pad
// into a track that goes on from another via. No way needs them, and the net is completed and then laid anew
// all around.
TEST(ViasThatTieLayersTogether, StayWhenTheirNetIsRouted) {
  routed_board_t board("XPY");
  net_t& net = board.net("A");
  // The plane ends at x 30000, so the third pad at 40000 is beyond it and cannot be reached by a
  // via into the plane there.
  board.area(item_kind_t::power_plane, net, {{-20000, -20000}, {30000, 20000}}, spanOf(2, 2));
  for (const int layer : {1, 3}) board.copper(net, {{0, 9000}, {9000, 11000}}, layer);
  board.router_fixture_t::pad(net, {0, 0}, spanOf(1, 1), 500);
  board.router_fixture_t::pad(net, {20000, 0}, spanOf(1, 1));
  board.router_fixture_t::pad(net, {40000, 0}, spanOf(1, 1), 500);
  // Routing may remove items, so the vias are remembered by handle. A pointer to a removed via
  // would dangle, whereas looking up its handle gives null.
  std::vector<item_handle_t> vias;
  // In the order of the comment above: two within the first pad, one where the copper on layers 1
  // and 3 overlaps, and two at the third pad that a track on layer 3 joins.
  for (const point_t at : {point_t{-300, 0}, {300, 0}, {5000, 10000}, {40000, 300}, {40000, 0}})
    vias.push_back(board.design.store.handle(&board.via(net, at)));
  board.track(net, {40000, 300}, {40000, 0}, 3);
  board.finish();
  board.selectAll();
  // The rounds build on each other: the first completes the net without smoothing, and the second
  // lays anew what the first has left.
  for (const bool smooths : {false, true}) {
    if (smooths) board.smooth();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(net), "") << smooths;
    const auto isThere = [&](item_handle_t via) { return board.design.store.find(via) != nullptr; };
    EXPECT_TRUE(std::ranges::all_of(vias, isThere)) << smooths;
  }
}

// One via joins both planes, that of a pin where it stands on both.
TEST(PlanesOnTwoLayers, TakeNoViaMoreThanTheyNeed) {
  // The plane on layer 2 starts at x 10000, the one on layer 3 at -5000. A pin at 15000 is over
  // both, so its via joins them and two are enough. With both pins near x 0 each via reaches layer
  // 3 only, and a third has to join the planes.
  for (const auto& [second, vias] : {std::pair{point_t{15000, 0}, 2}, {{0, 3000}, 3}}) {
    routed_board_t board("XPPY");
    net_t& net = board.net("A");
    net.hasPlane = true;
    for (const auto& [layer, left] : {std::pair{2, 10000}, {3, -5000}})
      board.area(item_kind_t::power_plane, net, {{left, -5000}, {20000, 5000}}, spanOf(layer, layer));
    for (const point_t at : {point_t{0, 0}, second})
      board.router_fixture_t::pad(net, at, spanOf(1, 1)).sides = ALL_SIDES;
    net.record->via.target = board.design.padDefinitions.front().get();
    board.finish();
    board.selectAll();
    for (const bool smooths : {false, true}) {
      if (smooths) board.smooth();
      autoRouteSelected(board.router);
      EXPECT_EQ(board.whatIsWrong(net), "");
      EXPECT_EQ(netRouteStats(board.design, net).vias, vias) << smooths;
      // One track for each pin. The third via of the second case joins plane to plane and must not
      // bring a track with it.
      EXPECT_EQ(board.tracksOf(net).size(), 2u) << smooths;
    }
  }
}

// The via of a pin or an area joins both planes, too. The one beside it belongs to no way.
TEST(PlanesOnTwoLayers, KeepNoViaWhoseWayGoes) {
  // The same net is tried once from a pad on layer 1 and once from a small copper area, since a
  // via can stand inside the area and then needs no track.
  for (const bool isArea : {false, true}) {
    routed_board_t board("XPPY");
    net_t& net = board.net("A");
    net.hasPlane = true;
    for (const int layer : {2, 3})
      board.area(item_kind_t::power_plane, net, {{-20000, -20000}, {20000, 20000}}, spanOf(layer, layer));
    if (isArea)
      board.copper(net, {{-500, -500}, {500, 500}});
    else
      board.router_fixture_t::pad(net, {0, 0}, spanOf(1, 1)).sides = ALL_SIDES;
    // This via has no track at all. Its handle tells at the end whether it is still the same one,
    // which a count could not show.
    const item_handle_t alone = board.design.store.handle(&board.via(net, {9000, 9000}));
    board.via(net, {0, 9000});
    board.track(net, {0, 0}, {0, 9000}, 1);
    net.record->via.target = board.design.padDefinitions.front().get();
    board.finish();
    board.selectAll();
    board.smooth();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(net), "");
    const route_stats_t stats = netRouteStats(board.design, net);
    // The old track alone was 9000 long, so anything shorter proves that its way was replaced.
    EXPECT_LT(stats.total, 9000);
    // One via is the new one near the origin and the other is the lone one. A count of three would
    // mean that the via at (0, 9000) had outlived its track.
    EXPECT_EQ(stats.vias, 2) << isArea;

    // Filters a separate list down to the tracks, so the vias are not named for removal. The via
    // at the end of the pin's track has to go with it all the same, which leaves only the lone
    // one.
    std::vector<item_t*> tracks = itemsOf(net);
    std::erase_if(tracks, [](const item_t* item) { return !isTrack(item->kind); });
    ripUpItems(board.design, net, tracks);
    EXPECT_EQ(netRouteStats(board.design, net).vias, isArea ? 2 : 1);  // in the area itself, without a track
    EXPECT_TRUE(board.design.store.find(alone));
  }
}

// The first half of A gets room where B ends, and then the second half finds no way any more.
TEST(SmoothingWithPushing, TakesBackWhatMadeRoomForNothing) {
  routed_board_t board("U");
  net_t &net = board.net("A"), &other = board.net("B");
  for (const coord_t x : {0, 10000, 20000}) board.pad(net, {x, 0});
  board.track(net, {0, 0}, {0, 200}, 1);
  board.track(net, {0, 200}, {10000, 200}, 1);
  board.track(net, {10000, 200}, {10000, 0}, 1);
  board.track(net, {10000, 0}, {20000, 0}, 1);
  board.track(other, {3000, 0}, {7000, 0}, 1);
  // The first wall narrows the channel to y from -100 to 100 for x from 1000 to 2800, and the old
  // way at y 200 runs through it. Past it the channel is open up to 400, but B starts at x 3000 in
  // the middle. The last wall cuts the second half at x 15000.
  for (const box_t& wall : {box_t{{1000, 100}, {2800, 400}},
                            {{1000, 400}, {9000, 40000}},
                            {{1000, -30000}, {9000, -100}},
                            {{15000, -30000}, {15100, 40000}}})
    board.keepOut(wall);
  board.finish();
  // Both nets are recorded, because pushing may move tracks of B although only A is selected.
  const auto before = board.tracksOf(net), beside = board.tracksOf(other);
  board.smooth();
  board.options.pushing = true;
  selectNets(board.design, "A");
  autoRouteSelected(board.router);
  // The old way of A runs through two walls, yet it has to come back unchanged, since the net as a
  // whole could not be laid anew.
  EXPECT_EQ(board.tracksOf(net), before);
  EXPECT_EQ(board.tracksOf(other), beside);
}

// Alone neither net can do better: the other one has to change layers.
TEST_F(Smoothing, MovesAnotherNetThatForcesVias) {
  net_t& other = board.net("B");
  board.pad(net, {0, 0});
  board.pad(net, {20000, 0});
  board.track(net, {0, 0}, {8000, 0}, 2);
  board.via(net, {8000, 0});
  board.track(net, {8000, 0}, {12000, 0}, 1);
  board.via(net, {12000, 0});
  board.track(net, {12000, 0}, {20000, 0}, 2);
  board.pad(other, {10000, -5000});
  board.pad(other, {10000, 5000});
  // B crosses the straight line of A on layer 2, which is why A dives to layer 1 between x 8000
  // and 12000.
  board.track(other, {10000, -5000}, {10000, 5000}, 2);
  // Layer 1 is open to tracks only between x 6000 and 14000. A therefore cannot run there from end
  // to end, while B at x 10000 can.
  for (const box_t& side : {box_t{{-30000, -30000}, {6000, 40000}}, {{14000, -30000}, {40000, 40000}}})
    board.area(item_kind_t::no_track_area, *board.design.unassignedNet, side, {1, 1});
  // These close the ways round the two ends of B. What remains is B on layer 1 and A straight
  // through on layer 2, without a via in either net.
  board.keepOut({{9900, -30000}, {10100, -5300}});
  board.keepOut({{9900, 5300}, {10100, 40000}});
  board.finish();
  run();
  for (net_t* smoothed : {&net, &other}) {
    EXPECT_EQ(board.whatIsWrong(*smoothed), "");
    EXPECT_EQ(netRouteStats(board.design, *smoothed).vias, 0);
  }
}

// Its way to the farther end never turns back, but runs past the track between the other two.
TEST_F(Smoothing, JoinsTheNearestCopperOfTheNet) {
  // The pins are up to 2000000 apart, so the board has to be enlarged before finish().
  board.corners = {{-100000, -100000}, {2100000, 1000000}};
  for (const point_t at : {point_t{0, 0}, {2000000, 0}, {500000, 500000}}) board.pad(net, at);
  board.track(net, {0, 0}, {2000000, 0}, 1);
  board.track(net, {500000, 500000}, {2000000, 500000}, 1);
  board.track(net, {2000000, 500000}, {2000000, 0}, 1);
  board.finish();
  board.smooth();
  untangleNets(board.router, {&net}, 1);
  EXPECT_EQ(board.whatIsWrong(net), "");
  // The old tracks add up to 2000000 + 1500000 + 500000 = 4000000. Dropping straight from the
  // third pin onto the long track needs 500000 instead of the last two.
  EXPECT_EQ(netRouteStats(board.design, net).total, 2500000);
}

// A's trial crosses B, which cannot give way: it has a pin that nothing reaches.
TEST_F(Smoothing, FailedTrialsHoldOpenConnections) {
  net_t& other = board.net("B");
  board.router_fixture_t::pad(net, {0, 0}, spanOf(1, 1));
  board.router_fixture_t::pad(net, {20000, 0}, spanOf(1, 1));
  board.track(net, {0, 0}, {8000, 0}, 1);
  board.via(net, {8000, 0});
  board.track(net, {8000, 0}, {12000, 0}, 2);
  board.via(net, {12000, 0});
  board.track(net, {12000, 0}, {20000, 0}, 1);
  // The first two pins are joined by the track that A has to pass. The third is shut in by the
  // last wall below, so B keeps one open connection whatever is tried.
  for (const point_t at : {point_t{10000, -5000}, {10000, 5000}, {30000, 30000}}) board.pad(other, at);
  board.track(other, {10000, -5000}, {10000, 5000}, 1);
  for (const box_t& wall : {box_t{{9900, -30000}, {10100, -5200}},
                            {{9900, 5200}, {10100, 40100}},
                            {{29000, 29000}, {31000, 31000}}})
    board.keepOut(wall);
  board.finish();
  board.smooth();
  untangleNets(board.router, {&net, &other}, 1);
  // A stays with its hop to layer 2 under B: the straight way on layer 1 would cost B its track,
  // which cannot be replaced.
  EXPECT_EQ(netRouteStats(board.design, net).vias, 2);
  ASSERT_EQ(other.connections.size(), 1u);
  EXPECT_EQ(other.connections.front()->fixState, fix_state_t::held);
}

// The pin in the middle is left open, although it would be nearer to both others.
TEST_F(Smoothing, JoinsThePinsThatWereJoined) {
  // The references are kept so that the groups of these very pads can be compared after the run;
  // the same group means that copper joins them.
  const pad_item_t &first = board.pad(net, {0, 0}), &last = board.pad(net, {20000, 0});
  board.pad(net, {10000, 3000});
  board.track(net, {0, 0}, {0, -5000}, 1);
  board.track(net, {0, -5000}, {20000, -5000}, 1);
  board.track(net, {20000, -5000}, {20000, 0}, 1);
  board.finish();
  run();
  EXPECT_EQ(first.group, last.group);
  EXPECT_EQ(net.connections.size(), 1u);
  // The old way was 30000. The straight 20000 leaves out the pin at y 3000, which was open before
  // and remains so.
  EXPECT_EQ(netRouteStats(board.design, net).total, 20000);
}

// Hundreds of pins with a via each into a plane would otherwise cost a trial of the whole net each.
TEST_F(Smoothing, TriesNothingForShortWaysIntoAPlane) {
  // Counts every announced change of a net, so a trial shows up even if it is undone afterwards
  // and leaves the tracks as they were.
  struct changes_t : design_events_t {
    int count = 0;
    void netChanging(net_t&) override { ++count; }
  } changes;
  board.design.layers[2].direction = 'P';
  board.area(item_kind_t::power_plane, net, {{-5000, -5000}, {25000, 5000}}, spanOf(2, 2));
  for (const coord_t x : {0, 20000}) {
    board.router_fixture_t::pad(net, {x, 0}, spanOf(1, 1));
    board.track(net, {x, 0}, {x, 2000}, 1);
    board.via(net, {x, 2000});
  }
  board.finish();
  board.smooth();
  // Added after the set-up so that only the untangling is counted. The listener is local to this
  // test while the board belongs to the fixture, so it has to be taken off the list before the
  // test ends.
  board.design.listeners.push_back(&changes);
  // The count is not reset between the rounds, so the round that expects no change has to come
  // first.
  for (const bool hasPlane : {true, false}) {
    net.hasPlane = hasPlane;
    untangleNets(board.router, {&net}, 1);
    EXPECT_EQ(changes.count == 0, hasPlane);
  }
  std::erase(board.design.listeners, &changes);
}

// The second pad can no longer be reached without an error.
TEST_F(Smoothing, KeepsTheOldRoutingWhenThereIsNoNewOne) {
  detour();
  // Four walls form a closed ring round the second pad. The old track already runs through its
  // left side between x 19000 and 19200, and any other way would have to cross the ring as well.
  for (const box_t& wall : {box_t{{19000, 500}, {21000, 700}},
                            {{19000, -700}, {21000, -500}},
                            {{19000, -700}, {19200, 700}},
                            {{20800, -700}, {21000, 700}}})
    board.keepOut(wall);
  board.finish();
  board.options.angle = 90;  // else it is pulled tight afterwards
  const auto before = board.tracksOf(net);
  run();
  EXPECT_EQ(board.tracksOf(net), before);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_TRUE(net.connections.empty());
  // Falling back on the old routing counts neither as a connection routed nor as one that failed.
  EXPECT_EQ(board.router.pass.routed + board.router.pass.failed, 0);
}

// A wall between the pins has a gap for the old way and one for a shorter way.
TEST(SmoothingWideTracks, KeepsTheirWidthWhereThereIsRoom) {
  constexpr coord_t WIDE = 400, FOR_WIDE = 400, FOR_NARROW = 300;
  // If both gaps take the wide track, the short way is used at full width. If only the old gap
  // does, the longer way stays rather than being narrowed. If neither does, there is no width left
  // to keep and the short way is taken with a narrow track.
  struct {
    coord_t oldGap, newGap;
    double length;
    coord_t width;
  } const cases[] = {{FOR_WIDE, FOR_WIDE, 20000, WIDE},
                     {FOR_WIDE, FOR_NARROW, 30000, WIDE},
                     {FOR_NARROW, FOR_NARROW, 20000, board_fixture_t::WIDTH}};  // the old way was in error
  for (const auto& [oldGap, newGap, length, width] : cases) {
    routed_board_t board;
    net_t& net = board.net("A");
    for (const point_t pin : {point_t{0, 0}, {20000, 0}}) board.pad(net, pin);
    board.track(net, {0, 0}, {0, 5000}, 1, WIDE);
    board.track(net, {0, 5000}, {20000, 5000}, 1, WIDE);
    board.track(net, {20000, 5000}, {20000, 0}, 1, WIDE);
    // The three walls span x from 1000 to 19000 and leave one gap round y 0 and one round y 5000.
    // A gap of 300 is open from 150 below to 150 above its middle, too little for a track of 400.
    board.keepOut({{1000, -30000}, {19000, -newGap / 2}});
    board.keepOut({{1000, newGap / 2}, {19000, 5000 - oldGap / 2}});
    board.keepOut({{1000, 5000 + oldGap / 2}, {19000, 40000}});
    board.finish();
    board.selectAll();
    board.smooth();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(net), "");
    EXPECT_EQ(netRouteStats(board.design, net).total, length);
    // Only the track through the middle of the wall counts; short pieces near the pins may have
    // another width.
    for (const auto& track : board.tracksOf(net))
      if (track.line.start.x < 10000 && track.line.end.x > 10000) {
        EXPECT_EQ(track.width, width);
      }
  }
}

// One track is wider than the others: as wide as the rules allow for this net, or made so by somebody.
TEST(SmoothingWideTracks, LeavesANetWhereSomebodyHasChosenWidths) {
  // The middle track is 400 wide. With a full width of 400 it is only what the rules give, and the
  // net is laid anew. With 300 it exceeds them, so it counts as chosen by somebody and every track
  // stays.
  for (const coord_t fullWidth : {400, 300}) {
    routed_board_t board;
    net_t& net = board.net("A");
    net.record->unneckedWidth = fullWidth;
    for (const point_t pin : {point_t{0, 0}, {20000, 0}}) board.pad(net, pin);
    board.track(net, {0, 0}, {0, 5000});
    board.track(net, {0, 5000}, {20000, 5000}, 1, 400);
    board.track(net, {20000, 5000}, {20000, 0});
    board.finish();
    const auto before = board.tracksOf(net);
    board.selectAll();
    board.smooth();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.tracksOf(net) == before, fullWidth < 400);
    EXPECT_EQ(board.whatIsWrong(net), "");
  }
}

TEST(SmoothingWideTracks, AreNoWireBonds) {
  routed_board_t board("BX");
  net_t& net = board.net("A");
  for (const point_t pin : {point_t{0, 0}, {20000, 0}, {-3000, 0}}) board.pad(net, pin);
  // The wide track on layer 1 must not count as a chosen width that would protect the net. The
  // detour on layer 2 shrinks from 30000 to 20000, and with these 3000 the total is 23000.
  board.track(net, {0, 0}, {-3000, 0}, 1, 400);
  board.track(net, {0, 0}, {0, 5000}, 2);
  board.track(net, {0, 5000}, {20000, 5000}, 2);
  board.track(net, {20000, 5000}, {20000, 0}, 2);
  board.finish();
  board.selectAll();
  board.smooth();
  autoRouteSelected(board.router);
  EXPECT_EQ(netRouteStats(board.design, net).total, 23000);
}

TEST(SmoothingWideTracks, HaveTheFullWidthOfTheirLayer) {
  routed_board_t board("XY");
  net_t& net = board.net("A");
  // The full width differs by layer, so the track of 400 on layer 2 is not a choice of its own,
  // although it is twice as wide as the one on layer 1.
  net.record->unneckedLayerWidths = {{1, 200}, {2, 400}};
  for (const point_t pin : {point_t{0, 0}, {20000, 20000}}) board.pad(net, pin);
  board.track(net, {0, 0}, {20000, 0}, 1, 200);
  board.via(net, {20000, 0});
  board.track(net, {20000, 0}, {20000, 20000}, 2, 400);
  board.finish();
  board.selectAll();
  board.smooth();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(net), "");
  // Works because the widths are 200 times the layer number: 200 on layer 1 and 400 on layer 2.
  for (const auto& track : board.tracksOf(net)) EXPECT_EQ(track.width, 200 * track.layer);
}

// The hole was cut later: through the wide track, into it, a little too close to it or right behind its end.
TEST(WideTracks, OnlyLeaveTheEdgeOfTheBoardWhereItCutsThem) {
  // The track is 400 wide round y 0, so its edge is at 200 and a quarter of its width is 100. A
  // hole from y 90 cuts 110 deep and counts as a cut; one from 110 cuts only 90 and does not. The
  // one at 250 misses the track by 50, and the last starts 90 behind its end point.
  const struct {
    box_t hole;
    bool isCut;  // by more than a quarter of its width
  } cases[] = {{{{9000, -1000}, {11000, 1000}}, true},
               {{{9000, 90}, {11000, 1000}}, true},
               {{{9000, 110}, {11000, 1000}}, false},
               {{{9000, 250}, {11000, 1000}}, false},
               {{{20090, -1000}, {22000, 1000}}, false}};
  for (const auto& [hole, isCut] : cases) {
    routed_board_t board;
    net_t& net = board.net("A");
    board.design.description.boardOutline =
        rif_outline_rec_t{{board.rectangle({{-25000, -25000}, {35000, 35000}})}, {board.rectangle(hole)}};
    createAreaItems(board.design);
    for (const point_t pin : {point_t{0, 0}, {20000, 0}}) board.pad(net, pin);
    for (const point_t pin : {point_t{0, -9000}, {20000, -9000}}) board.pad(board.net("B"), pin);
    board.track(net, {0, 0}, {20000, 0}, 1, 400);
    board.finish();
    const auto before = board.tracksOf(net);
    board.selectAll();
    // Nothing is smoothed here: the tracks are judged in an ordinary run that allows conflicts,
    // with A already joined and only B open.
    board.allowConflicts(1);
    autoRouteSelected(board.router);
    EXPECT_EQ(board.tracksOf(net) == before, !isCut);
    // The flag is compared with a count: one lasting error where the track stays, none where it
    // was laid anew.
    EXPECT_EQ(board.router.pass.lastingErrors, !isCut);
    EXPECT_EQ(board.whatIsWrong(net) == "", isCut);
  }
}

TEST_F(Smoothing, KeepsTheViaAtTheEndOfAFixedTrack) {
  detour();
  // Only the track across on layer 2 is 15000 long; the others of the detour have 5000 each.
  // Fixing it keeps its end at (15000, 5000) in place, where the via leads on to layer 1.
  for (item_t* item : itemsOf(net))
    if (isTrack(item->kind) && itemLength(*item) == 15000) item->fixState = fix_state_t::fixed;
  board.finish();
  run();
  EXPECT_EQ(netRouteStats(board.design, net).vias, 1);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

TEST_F(Smoothing, LeavesNoViaWhereItsWayStaysOnTheLayerOfAFixedTrack) {
  board.pad(net, {0, 0});
  board.pad(net, {20000, 0});
  board.track(net, {0, 0}, {0, 5000}, 2);
  board.track(net, {0, 5000}, {10000, 5000}, 2);
  board.track(net, {10000, 5000}, {10000, 0}, 2);
  board.via(net, {10000, 0});
  board.track(net, {10000, 0}, {20000, 0}, 1).fixState = fix_state_t::fixed;
  // Blocks the straight way on layer 2 but not on layer 1. There the new way meets the fixed track
  // on its own layer, and the via at x 10000 has nothing left to join.
  board.area(item_kind_t::no_track_area, *board.design.unassignedNet, {{4000, -9000}, {6000, 4000}},
             spanOf(2, 2));
  board.finish();
  run();
  EXPECT_EQ(netRouteStats(board.design, net).vias, 0);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

TEST_F(Smoothing, RestoresACheckpointAsItWas) {
  detour();
  // Adds what a plain detour lacks: a slanting, fixed track of another width that ends in a copper
  // area.
  board.track(net, {15000, 5000}, {18000, 9000}, 1, 300).fixState = fix_state_t::fixed;
  board.copper(net, {{17000, 8000}, {19000, 10000}});
  board.finish();
  const auto tracks = board.tracksOf(net);
  const route_stats_t before = netRouteStats(board.design, net);
  const net_checkpoint_t checkpoint = makeCheckpoint(net);
  // The same checkpoint is restored twice, so restoring must neither use it up nor leave a second
  // set of items behind.
  for (int round = 0; round < 2; ++round) {
    restoreCheckpoint(board.design, net, checkpoint);
    EXPECT_EQ(board.tracksOf(net), tracks);
    EXPECT_EQ(netRouteStats(board.design, net).vias, before.vias);
    EXPECT_EQ(netFaults(net), "");
    EXPECT_TRUE(net.connections.empty());
    board.design.tree.check();
  }
}

}  // namespace
}  // namespace kavit
