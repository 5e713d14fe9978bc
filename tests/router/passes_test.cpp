/*
 * Runs the autorouter on small hand-built boards and checks what is left afterwards: faults,
 * tracks, error marks, fix states and pass statistics. Most tests place pads, tracks and keepouts,
 * call finish() once the board is complete, select nets and only then route, since the selection
 * decides what a run may touch. Others drive one step by hand, such as a clearance check, a search
 * or the return of old routing, and play the part of the run around it. The fixture shares one
 * board and one listener, which writes down the progress of each run.
 */
#include <gtest/gtest.h>

#include "checks/delay_fixture.h"
#include "checks/net_laws.h"
#include "checks/pin_order.h"
#include "design/editing/strip_routing.h"
#include "design/editing/unroute.h"
#include "design/records/pad_shapes.h"
#include "design/records/statistics.h"
#include "router/passes/autoroute.h"
#include "router/passes/net_errors.h"
#include "router/passes/prepared_nets.h"
#include "router/passes/rip_up.h"
#include "router/passes/stub_marking.h"
#include "router/passes/trials/run_start.h"
#include "router/passes/watching/route_progress.h"
#include "router/search/closed_sides.h"
#include "router/search/crossing_prices.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"

#include "routed_board.h"

namespace kavit {
namespace {

// Turns a run into a short string that a test can compare whole. "([A00B0])" reads as one run with
// one pass, in which two connections of A and one of B ended with result 0.
struct news_t : route_progress_t {
  std::string heard;
  std::vector<pass_statistics_t> passes;

  void runStarts(const router_t&) override { heard += "("; }
  void passStarts(const router_t&) override { heard += "["; }
  void netStarts(const router_t&, const net_t& net) override { heard += net.name(); }
  void connectionDone(const router_t&, const std::vector<item_t*>&, route_result_t result) override {
    // The result is written as its number. In the tests below 0 goes with a completed connection
    // and 3 with one that failed.
    heard += std::to_string(static_cast<int>(result));
  }
  void passEnds(const router_t& router) override {
    heard += "]";
    // The figures are taken while the pass is ending, so that each pass keeps its own and a later
    // one cannot overwrite them.
    passes.push_back(passStatistics(router));
  }
  void runEnds(const router_t&) override { heard += ")"; }
};

// The order of the members matters: design and router are references into board, which therefore
// has to be built first and destroyed last.
struct Passes : testing::Test {
  routed_board_t board;
  design_t& design = board.design;
  router_t& router = board.router;
  news_t news;

  // Declared after router and news because it is built from both, and so it is also destroyed
  // before them.
  const following_t following{router.followers, news};

  // Clears what was heard before, so that the string and the statistics belong to this run alone.
  // The listener is assigned in place, which keeps the reference given to following valid. An
  // empty result means that no run was even announced.
  std::string route() {
    news = {};
    autoRouteSelected(router);
    return news.heard;
  }
  // Walls around a lane from x 0 to 20000 and y 0 to 4000.
  void makeLane() {
    // The four boxes meet at the corners and leave free only x -3000 to 23000 and y -200 to 4250,
    // so that no way leads round the outside.
    board.keepOut({{-3000, 4250}, {23000, 6000}});
    board.keepOut({{-3000, -2000}, {23000, -200}});
    board.keepOut({{-4500, -2000}, {-3000, 6000}});
    board.keepOut({{23000, -2000}, {24500, 6000}});
  }
};

TEST_F(Passes, RoutesWhatIsSelectedAndTellsAboutIt) {
  net_t &a = board.net("A"), &b = board.net("B"), &other = board.net("C");
  for (const point_t at : {point_t{0, 0}, {9000, 0}, {18000, 0}}) board.pad(a, at);
  for (const point_t at : {point_t{0, 5000}, {9000, 5000}}) board.pad(b, at);
  for (const point_t at : {point_t{0, 9000}, {9000, 9000}}) board.pad(other, at);
  board.finish();
  selectNets(design, "A");
  selectNets(design, "B");

  EXPECT_EQ(route(), "([A00B0])") << "the net with more connections first";
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_EQ(other.connections.size(), 1u);
  const pass_statistics_t& score = news.passes.front();
  // Two connections of A and one of B make three, each laid as a single straight track without a
  // via.
  EXPECT_EQ(std::tuple(score.total, score.completed, score.errors, score.failed, score.tracks, score.vias),
            std::tuple(3, 3, 0, 0, 3, 0));
  // Three tracks of 9000 make 27000. The statistics give that divided by 254, which is 106.3 and
  // is compared as 106.
  EXPECT_EQ(static_cast<int>(score.length), 27000 / 254);
  EXPECT_EQ(route(), "") << "nothing is left to do";
}

// A's only way leads through B's routing, which could run elsewhere.
TEST_F(Passes, RipsUpWhatIsInTheWayUntilNoConflictIsLeft) {
  net_t &a = board.net("A"), &b = board.net("B");
  makeLane();
  board.pad(a, {0, 1000});
  board.pad(a, {20000, 1000});
  board.pad(b, {8000, 4000});
  board.pad(b, {12000, 4000});
  // B goes down to y 0 and up again on both layers, so its legs at x 8000 and 12000 stand across
  // A's line at y 1000 and a change of layer does not help. Straight along y 4000 B would leave A
  // its room.
  for (const int layer : {1, 2}) {
    board.track(b, {8000, 4000}, {8000, 0}, layer);
    board.track(b, {8000, 0}, {12000, 0}, layer);
    board.track(b, {12000, 0}, {12000, 4000}, layer);
  }
  board.finish();
  board.selectAll();
  EXPECT_EQ(route(), "([A3])");
  EXPECT_EQ(news.passes.back().failed, 1);

  // The same board is routed again, now with conflicts allowed, so the difference in the result
  // comes from that alone.
  board.allowConflicts(10);
  board.selectAll();
  const std::string heard = route();
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  EXPECT_EQ(news.passes.back().errors + news.passes.back().failed, 0);
  // A limit on the passes shows that the run ends once the conflicts are gone. On failure the
  // string tells what each pass did.
  EXPECT_LT(news.passes.size(), 5u) << heard;
}

// The pad in the middle cannot be reached; the other two are joined all the same.
TEST_F(Passes, CountsWhatWasGivenUpAndStopsWhenNothingHelps) {
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {9000, 0}, {18000, 0}}) board.pad(net, at);
  // Four strips form a closed ring around the pad at x 9000, from 8000 to 10000 and from -700 to
  // 700.
  board.keepOut({{8000, 500}, {10000, 700}});
  board.keepOut({{8000, -700}, {10000, -500}});
  board.keepOut({{8000, -700}, {8200, 700}});
  board.keepOut({{9800, -700}, {10000, 700}});
  board.finish();
  // The outcome has to be the same without and with conflicts allowed: one connection stays open,
  // and the run soon stops trying.
  for (const int effort : {5, 10}) {
    if (effort == 10) board.allowConflicts(10);
    board.selectAll();
    route();
    EXPECT_EQ(net.connections.size(), 1u);
    EXPECT_EQ(netFaults(net), "");
    EXPECT_EQ(news.passes.back().failed, 1);
    EXPECT_LT(news.passes.size(), 5u);
    EXPECT_EQ(net.connections.front()->fixState, fix_state_t::unfixed) << "free for the next run";
  }
}

// A door that takes two ways is needed for three, pass after pass. All but one of the pins of A are closed
// in.
TEST_F(Passes, WhatHasNoWayIsCountedInEveryPassAndNotLookedForAgainAndAgain) {
  constexpr int CLOSED_IN = 6;
  net_t& a = board.net("A");
  board.pad(a, {-9000, 3000});
  // The closed pins stand at x -9000, -12000 and so on down to -24000. Each sits in a ring of four
  // walls whose inside is 1600 wide. With the free pin above the first one, A has seven pins and
  // so six connections.
  for (coord_t x = -9000, pins = 0; pins < CLOSED_IN; ++pins, x -= 3000) {
    board.pad(a, {x, 0});
    for (const box_t& wall : {box_t{{x - 1000, -1000}, {x + 1000, -800}},
                              {{x - 1000, 800}, {x + 1000, 1000}},
                              {{x - 1000, -1000}, {x - 800, 1000}},
                              {{x + 800, -1000}, {x + 1000, 1000}}})
      board.keepOut(wall);
  }
  for (const char* name : {"B", "C", "D"}) {
    net_t& net = board.net(name);
    // The letters B, C and D give x -1000, 0 and 1000.
    const coord_t x = 1000 * (*name - 'C');
    board.pad(net, {x, 0});
    board.pad(net, {x, 12000});
  }
  // The two walls leave a gap from x -110 to 110, which is the door between the lower pins at y 0
  // and the upper ones at y 12000.
  board.keepOut({{-31000, 6000}, {-110, 6200}});
  board.keepOut({{110, 6000}, {41000, 6200}});
  board.finish();

  struct searches_t : route_progress_t {
    const net_t* net = nullptr;
    int count = 0;
    // Adds one for each search that belongs to the watched net. The comparison is a bool, which
    // counts as 0 or 1.
    void searchStarts(const search_t& search) override { count += search.current.net == net; }
  } searches;
  searches.net = &a;
  // A second follower beside the news of the fixture. It is declared after searches, so that it is
  // gone before the object it refers to.
  const following_t alsoFollowing(router.followers, searches);
  for (const int effort : {5, 10}) {
    board.allowConflicts(6);
    design.options.effort = effort;
    board.selectAll();
    route();
    EXPECT_GT(news.passes.size(), 3u);
    // In each pass two nets get through the door, the third gets there only with an error, and the
    // six closed pins of A fail. Together these are all nine connections.
    for (const pass_statistics_t& pass : news.passes)
      EXPECT_EQ(std::tuple(pass.completed, pass.errors, pass.failed), std::tuple(2, 1, CLOSED_IN)) << effort;
  }
  // The count runs on over both efforts. With at least four passes in each run and six hopeless
  // connections in each pass, it stays low only if a hopeless search is not repeated many times
  // within a pass.
  EXPECT_LT(searches.count, 150);
}

// Out of a yard the way leads over B at the bottom, or over C, which costs more, on the right.
TEST_F(Passes, CrossesTheCheaperOfTwoNeighbours) {
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C");
  pad_item_t& inside = board.pad(a, {0, 0});
  board.pad(a, {0, -9000});
  board.keepOut({{-3000, -2000}, {-2800, 2000}});
  board.keepOut({{-3000, 1800}, {3000, 2000}});
  // B closes the bottom and C the right side on both layers, so leaving the yard means crossing
  // one of them. The target lies below, at y -9000.
  for (const int layer : {1, 2}) {
    board.track(b, {-3000, -2000}, {2700, -2000}, layer);
    board.track(c, {3000, -2000}, {3000, 2000}, layer).fixState = fix_state_t::preroute;
  }
  board.finish();
  board.selectAll();
  // From here the steps of a single search are made by hand: the net is set up, the start is
  // given, the targets are collected, and only then are the ways explored.
  board.start(a);
  design.options.errors = true;
  // Crossing B costs 1000000, and crossing C, which is a preroute, costs 50000000. The gap is wide
  // enough for the bound to tell which of them was crossed.
  router.costs.ripupSelectedCost = 1000000;
  router.costs.prerouteRipupCost = 50000000;
  board.routeFrom(inside);
  ASSERT_TRUE(collectTargets(router.search));
  exploreWays(router.search, *inside.group, HIGHEST_EFFORT_MODE);
  // More than one crossing of B but less than two. A way over C would put the bound beyond
  // 50000000.
  EXPECT_GT(searchBound(router.search), 1000000);
  EXPECT_LT(searchBound(router.search), 2000000);
}

TEST_F(Passes, EffortBeyondItsRangeIsTheNearestOne) {
  // Effort is held to the range 1 to 10, and the mode is 12 more: 0 counts as 1 and gives 13, 10
  // gives 22. The two extremes also show that the limit is applied before anything is added, as
  // INT32_MAX + 12 would overflow.
  const std::pair<int, int> cases[] = {{INT32_MIN, 13}, {0, 13}, {1, 13}, {2, 14}, {10, 22}, {INT32_MAX, 22}};
  for (const auto& [effort, mode] : cases) EXPECT_EQ(effortModeOf(effort), mode) << effort;
}

TEST_F(Passes, NodeBudgetAndCompletion) {
  // At 45 and 90 degrees the second pass gets 500 more than the one before, 7600 to 8100 and 4600
  // to 5100, while at angle 0 the 9999 stays as it is. Large boards end at 16000. The 2000000000
  // is close to the top of an int, where a product would overflow.
  const struct {
    int connections, angle, pass, previous, budget;
  } budgets[] = {
      {1000, 45, 1, 0, 7600},        {1000, 45, 2, 7600, 8100}, {1000, 90, 1, 0, 4600},
      {1000, 90, 2, 4600, 5100},     {1000, 0, 2, 9999, 9999},  {100000, 45, 1, 0, 16000},
      {2000000000, 45, 1, 0, 16000},
  };
  // Two connections, because a single one gets the full budget whatever the size of the board, as
  // checked after the loop.
  router.pass.selectedConnections = 2;
  for (const auto& [connections, angle, pass, previous, budget] : budgets) {
    design.totalConnections = connections;
    design.options.angle = angle;
    router.pass.passNumber = pass;
    EXPECT_EQ(passNodeBudget(router, 17, previous), budget) << connections << " at " << angle;
  }
  design.totalConnections = 0;
  router.pass.selectedConnections = 1;
  EXPECT_EQ(passNodeBudget(router, HIGHEST_EFFORT_MODE, 0), 16000) << "a single connection";

  route_pass_state_t pass;
  pass.passNumber = 2;
  // With no connections to route there is nothing to divide by, and the pass counts as complete.
  EXPECT_EQ(passCompletion(pass), 100) << "nothing to route";
  pass.connectionsToRoute = 30;
  pass.errors = 5;
  pass.failed = 9;
  pass.bestFailed = 4;
  // The 66 agrees with 5 + 9 - 4 = 10 of the 30 connections being left over: 20 of 30 is 66.7, cut
  // to a whole number.
  EXPECT_EQ(passCompletion(pass), 66);
  pass.passNumber = 1;
  // The same counts give 0 in the first pass.
  EXPECT_EQ(passCompletion(pass), 0);
}

TEST_F(Passes, HoldsWhatIsNotSelectedForAsLongAsTheRunLasts) {
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  item_t &held = board.track(net, {0, 0}, {3000, 0}), &free = board.track(net, {3000, 0}, {6000, 0}),
         &fixed = board.track(net, {6000, 0}, {9000, 0});
  fixed.fixState = fix_state_t::fixed;
  board.finish();
  // Only the middle track is selected. The first is neither selected nor fixed, which makes it the
  // one to be held.
  selectItem(design, free, true);
  const std::vector<net_t*> nets{&net};
  {
    // Holds the tracks for as long as this object lives. The end of the block stands for the end
    // of the run.
    const prepared_nets_t prepared(router, nets);
    EXPECT_EQ(held.fixState, fix_state_t::held);
    EXPECT_EQ(free.fixState, fix_state_t::unfixed);
  }
  EXPECT_EQ(held.fixState, fix_state_t::unfixed);
  // Giving back the held state must not loosen what was fixed before the run.
  EXPECT_EQ(fixed.fixState, fix_state_t::fixed);
}

// The edge of the area would push the via out, onto what the run leaves alone.
TEST_F(Passes, HoldsViasAtTheBorderOfTheRoutingArea) {
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  // The second via is 50 away from the upper edge of the area at y 3000, the first one 3000 away.
  item_t &inside = board.via(net, {3000, 0}), &atBorder = board.via(net, {3000, 2950});
  board.confineTo({{-1000, -3000}, {9000, 3000}});
  board.finish();
  board.selectAll();
  const std::vector<net_t*> nets{&net};
  const prepared_nets_t prepared(router, nets);
  EXPECT_EQ(inside.fixState, fix_state_t::unfixed);
  EXPECT_EQ(atBorder.fixState, fix_state_t::held);
}

TEST_F(Passes, MarksErrorsAlsoOfTracksThatItNeedNotOrMayNotRoute) {
  for (const bool isSelected : {true, false}) {
    routed_board_t crossed;
    net_t &net = crossed.net("A"), &other = crossed.net("B");
    for (const coord_t x : {0, 6000}) crossed.pad(net, {x, 0});
    const item_t& track = crossed.track(net, {0, 0}, {6000, 0});
    crossed.pad(other, {3000, 0});
    crossed.finish();
    // One item of the net is selected in both rounds, so the net takes part in the run even when
    // its track may not be routed. The pins are already joined, so there is no connection to route
    // either.
    selectItem(crossed.design, *net.root, true);
    if (isSelected) crossed.selectAll();
    autoRouteSelected(crossed.router);
    EXPECT_TRUE(track.errorMark) << isSelected;
  }
}

// A and B cross. So do C and D, where D may move and its own mark tells of it. Pads are no routing.
TEST_F(Passes, FixedTracksInConflictKeepTheirMarks) {
  item_t &a = board.track(board.net("A"), {-3000, 0}, {3000, 0}),
         &b = board.track(board.net("B"), {0, -3000}, {0, 3000}),
         &c = board.track(board.net("C"), {9000, -3000}, {9000, 3000}),
         &d = board.track(board.net("D"), {8000, 0}, {10000, 0});
  item_t &pad = board.pad(board.net("E"), {-9000, 0}), &near = board.pad(board.net("F"), {-9150, 0});
  a.fixState = b.fixState = c.fixState = pad.fixState = near.fixState = fix_state_t::fixed;
  // A starts with its mark and B without one. The run has to keep the first and find the second by
  // itself.
  a.errorMark = true;
  board.finish();
  board.selectAll();
  autoRouteSelected(router);
  std::string marked;
  for (const item_t* item : {&a, &b, &c, &d, &pad, &near}) marked += item->errorMark ? 'E' : '-';
  // One letter for each item in the order a, b, c, d, pad, near. Only d is marked in the second
  // pair, and the two pads, 150 apart, are not marked at all.
  EXPECT_EQ(marked, "EE-E--");
}

TEST_F(Passes, LayNoTrackOnAPlane) {
  // Both layers are planes. The pads are only 400 apart, so a track would be easy to lay if it
  // were allowed.
  routed_board_t planes("PP");
  net_t& net = planes.net("A");
  for (const coord_t x : {0, 400}) planes.pad(net, {x, 0});
  planes.finish();
  planes.selectAll();
  autoRouteSelected(planes.router);
  EXPECT_EQ(planes.tracksOf(net), std::vector<routed_board_t::seen_track_t>());
}

// Pushes change nets that are not routed, and what is clear for a while loses its mark.
TEST_F(Passes, RenewsTheMarksOfWhatChangesBesides) {
  // Stands in for a push: at the start of each pass it reports that B is changing, without
  // altering anything. B is not selected, so nothing but this report draws the router's attention
  // to it.
  struct pusher_t : route_progress_t {
    net_t& pushed;
    explicit pusher_t(net_t& net) : pushed(net) {}
    void passStarts(const router_t& of) override { tellNetChanging(of.design, pushed); }
  } pusher(board.net("B"));
  const item_t& track = board.track(pusher.pushed, {9000, 0}, {12000, 0});
  // Crosses the track of B at (10000, 0), so the mark must be there when the run is over.
  board.track(board.net("C"), {10000, -3000}, {10000, 3000});
  for (const coord_t x : {0, 6000}) board.pad(board.net("A"), {x, 0});
  board.finish();
  selectNets(design, "A");
  const following_t watching(router.followers, pusher);
  autoRouteSelected(router);
  EXPECT_TRUE(track.errorMark);
}

// T1 hangs 5000 beside the way to T2. The open connection leads to T3 from a via before there, as if the way
// ended at that.
TEST_F(Passes, MarkNoRoutingInOrderForWhatIsStillOpen) {
  // The branch to T1 is exactly 5000 long. It is just allowed in the first round and too long in
  // the second.
  for (const coord_t limit : {5000, 4000}) {
    delay_board_t<routed_board_t> ordered{"XYX"};
    net_t& net = ordered.clock;
    ordered.setRules();
    net.maxStub = limit;
    ordered.pin("SRC", {0, 0});
    ordered.pin("T1", {-4000, 4000}, spanOf(1, 1));
    ordered.pin("T2", {0, 2000}, spanOf(3, 3));
    ordered.pin("T3", {-1000, 2000});
    for (const point_t at : {point_t{3000, 4000}, {1000, 5000}}) ordered.via(net, at);
    ordered.track(net, {0, 0}, {3000, 4000}, 2);
    ordered.track(net, {3000, 4000}, {1000, 4000});
    // The branch to T1 leaves at (1000, 4000), where the way to T2 turns off to the via at (1000,
    // 5000).
    ordered.track(net, {1000, 4000}, {-4000, 4000});
    ordered.track(net, {1000, 4000}, {1000, 5000});
    ordered.track(net, {1000, 5000}, {0, 2000}, 3);
    ordered.finish();
    ASSERT_EQ(net.connections.size(), 1u);
    // Errors are counted in both rounds, because T3 is still open. The absence of marks in the
    // first round is therefore a decision and not a lack of errors.
    ASSERT_GT(countOrderErrors(ordered.design, net), 0);
    markNetErrors(ordered.router, net);
    const auto isMarked = [](const item_t* item) { return isTrack(item->kind) && item->errorMark; };
    EXPECT_EQ(std::ranges::any_of(itemsOf(net), isMarked), limit < 5000);
  }
}

TEST_F(Passes, RipsUpOnlyWhatIsInConflictUnlessItSmooths) {
  net_t &net = board.net("A"), &other = board.net("B");
  for (const point_t at : {point_t{0, 0}, {6000, 0}, {12000, 0}, {18000, 0}}) board.pad(net, at);
  const auto trackAt = [&](coord_t x, fix_state_t state) {
    board.track(net, {x, 0}, {x + 6000, 0}).fixState = state;
  };
  // Three tracks in a row, each with another fix state. B crosses the first and the last, and the
  // one in the middle is clear.
  trackAt(0, fix_state_t::preroute);
  trackAt(6000, fix_state_t::unfixed);
  trackAt(12000, fix_state_t::fixed);
  item_t& crossing = board.track(other, {3000, -1000}, {3000, 1000});
  board.track(other, {15000, -1000}, {15000, 1000});
  board.finish();

  EXPECT_FALSE(checkNetClearance(router, net));
  // The check does more than answer: it also leaves the items in the way in the pass state.
  EXPECT_TRUE(router.pass.conflicts.hasItem(crossing));
  ripUpForReroute(design, net);
  // The preroute in conflict is gone. The clear track stays, and so does the fixed one although it
  // is crossed.
  EXPECT_EQ(board.tracksOf(net).size(), 2u);
  EXPECT_EQ(board.tracksOf(net).front().line.start, (point_t{6000, 0}));
  // Ripping up only notes that the connections are out of date. They are not computed again at
  // once.
  EXPECT_TRUE(net.connectionsStale);
  // When smoothing, the clear track goes as well, and only what is fixed is left.
  design.options.smoothing = true;
  ripUpForReroute(design, net);
  ASSERT_EQ(board.tracksOf(net).size(), 1u);
  EXPECT_EQ(board.tracksOf(net).front().fixState, fix_state_t::fixed);
}

// It belongs to no net, and lies on the wide track or a hair too close to it.
TEST(WideTracks, GiveWayToAPinWithTheirWidthWhereThereIsRoom) {
  // BESIDE is the distance between the middles at which the pin keeps exactly the spacing: half
  // the wide track, the radius of the pin and the spacing itself.
  constexpr coord_t WIDE = 2000, BESIDE = WIDE / 2 + board_fixture_t::RADIUS + board_fixture_t::SPACING;
  struct {
    coord_t pin, room;
    // The width expected afterwards. With a pin on the track and much room the way goes round at
    // full width, and with 600 on each side only the normal width fits. A pin 15 too close costs
    // 15 on both edges, hence 30.
    coord_t width;
  } const cases[] = {{0, 20000, WIDE}, {0, 600, board_fixture_t::WIDTH}, {BESIDE - 15, 20000, WIDE - 30}};
  for (const auto& [pin, room, width] : cases) {
    routed_board_t board;
    net_t& net = board.net("A");
    board.pad(net, {0, 0});
    board.pad(net, {12000, 0});
    board.pad(*board.design.unassignedNet, {6000, pin});
    board.track(net, {0, 0}, {12000, 0}, 1, WIDE);
    // Mirrored walls above and below the pin leave a gap of twice the room. With side -1 the
    // corners come in reverse order, so the box is made from any two points.
    for (const coord_t side : {-1, 1})
      board.keepOut(boxOfTwoPoints({5000, side * room}, {7000, side * 45000}));
    board.finish();
    board.selectAll();
    board.allowConflicts(2);
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(net), "");
    for (const auto& track : board.tracksOf(net)) EXPECT_EQ(track.width, width);
    // A pin on the track forces a detour of several tracks. One beside it only narrows the track,
    // which remains a single piece.
    EXPECT_EQ(board.tracksOf(net).size() == 1, pin != 0);
  }
}

// The rules of the other layer ask for all of it.
TEST(WideTracks, GiveUpAHairOfTheirWidthOnTheirOwnLayer) {
  routed_board_t board;
  net_t& net = board.net("A");
  net.record->layerWidths = {{2, 2000}};
  board.pad(net, {0, 0});
  board.pad(net, {12000, 0});
  // A track 1970 wide reaches 985 from its middle and leaves 200 to the middle of this pin. At the
  // full 2000 it would be 15 less.
  board.pad(*board.design.unassignedNet, {3000, 1185});
  board.via(net, {6000, 0});
  board.track(net, {0, 0}, {6000, 0}, 1, 2000);
  board.track(net, {6000, 0}, {12000, 0}, 2, 2000);
  board.finish();
  board.selectAll();
  board.allowConflicts(2);
  autoRouteSelected(board.router);
  // Only the track on layer 1 gives up the 30. The one on layer 2 is required to be 2000 wide.
  for (const auto& track : board.tracksOf(net)) EXPECT_EQ(track.width, track.layer == 1 ? 1970 : 2000);
}

// B is clear of the track itself, but too close to the copper that the via has for it.
TEST(WideTracks, ComeBackAsWideWhereAViaLosesItsCopper) {
  routed_board_t board("XYX");
  board.design.rules.unconnectedVias = 1;
  board.roundPad(200);
  board.design.description.pads.back().drill = 50;
  net_t& net = board.net("A");
  // The via and the track of B are both fixed, so the conflict can be settled only through the
  // track of A or the copper of the via.
  board.via(net, {0, 0}, {}, 200).fixState = fix_state_t::fixed;
  board.pad(net, {4000, 0});
  board.track(net, {0, 0}, {4000, 0}, 2, 300);
  board.track(board.net("B"), {-320, -1000}, {-320, 1000}, 2).fixState = fix_state_t::fixed;
  board.finish();
  syncNetLayerParts(board.design, net);
  board.selectAll();
  board.allowConflicts(2);
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(net), "");
  // The track may be taken away and laid again during the run, but it must not come back narrower.
  for (const auto& track : board.tracksOf(net)) EXPECT_EQ(track.width, 300);
}

// A narrow one would have room to leave the pin at the top, where a wide one is kept out further away. At its
// open sides there is none, so that what was there stays.
TEST(WideTracks, AreFollowedByNoneThroughTheClosedSidesOfAPin) {
  routed_board_t board;
  net_t& net = board.net("A");
  // Only the left and right sides are open, while the old track leaves upwards and so runs through
  // a closed side.
  board.pad(net, {0, 0}).sides = LEFT | RIGHT;
  board.pad(net, {0, 12000});
  board.pad(*board.design.unassignedNet, {0, 6000});
  board.track(net, {0, 0}, {0, 12000}, 1, 2000);
  // For each side there is one wall beside the pin in the middle, leaving a gap of 1200, and one
  // small block that shuts the open side of the first pin.
  for (const coord_t side : {-1, 1}) {
    board.keepOut(boxOfTwoPoints({side * 600, 5000}, {side * 45000, 7000}));
    board.keepOut(boxOfTwoPoints({side * 150, -150}, {side * 400, 150}));
  }
  board.finish();
  board.selectAll();
  board.allowConflicts(2);
  autoRouteSelected(board.router);
  EXPECT_EQ(board.tracksOf(net).size(), 1u);
}

// The round end of the wide track would be too close to B without the narrow one, which is too close to C.
TEST_F(Passes, LeavesANarrowTrackThatAFixedWideOneNeeds) {
  net_t &net = board.net("A"), &other = board.net("B");
  board.pad(net, {0, 0});
  board.pad(net, {0, -3000});
  item_t& wide = board.track(net, {0, 0}, {5000, 0}, 1, 400);
  board.track(net, {5000, 0}, {10000, 0});
  board.track(net, {10000, 0}, {10000, -3000});
  board.track(net, {10000, -3000}, {0, -3000});
  // The chain of assignments fixes three tracks at once: the wide one, that of B and that of C.
  // Only the narrow ones of A can be changed by the run.
  wide.fixState = board.track(other, {5100, 300}, {6000, 300}).fixState =
      board.track(board.net("C"), {7000, 100}, {8000, 100}).fixState = fix_state_t::fixed;
  board.finish();
  board.selectAll();
  design.options.errors = false;
  design.options.reroute = true;
  // Checked before the run too. Otherwise the last check would not show that the run has kept the
  // track clear.
  ASSERT_TRUE(itemIsClear(design, wide));
  autoRouteSelected(router);
  EXPECT_TRUE(itemIsClear(design, wide));
}

// The outer corner of the wide tracks would be too close to B without the narrow one, which leads nowhere
// when the third pin is reached another way.
TEST_F(Passes, WideTracksStayClearWhenANewWayTakesTheirNarrowOneAway) {
  net_t &net = board.net("A"), &other = board.net("B");
  for (const point_t at : {point_t{0, 0}, {2000, -3200}, {5000, 4000}}) board.pad(net, at);
  board.track(net, {0, 0}, {5000, 0}, 1, 400);
  board.track(net, {5000, 0}, {5000, 4000}, 1, 400);
  // Ends at (5000, -3000), still 3000 to the right of the pin at (2000, -3200). The upright track
  // of B at x 4000 stands between them and makes another way the better one.
  board.track(net, {5000, 0}, {5000, -3000});
  for (const line_t line : {line_t{{5200, -200}, {6000, -200}}, {{4000, -5000}, {4000, -400}}})
    board.track(other, line.start, line.end).fixState = fix_state_t::fixed;
  board.finish();
  board.selectAll();
  design.options.errors = false;
  // The net has to be clear at first, so that an error at the end can only come from the run.
  ASSERT_TRUE(checkNetClearance(router, net));
  route();
  EXPECT_TRUE(net.connections.empty());
  EXPECT_TRUE(checkNetClearance(router, net));
}

// A run has lost both connections of A. The narrow way to the second pin was in conflict with C and stays
// open; without it the outer corner of the wide tracks is too close to B.
TEST_F(Passes, OldRoutingComesBackWithoutConflicts) {
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {10000, 0}, {5000, 5000}}) board.pad(net, at);
  board.track(net, {0, 0}, {5000, 0}, 1, 400);
  board.track(net, {5000, 0}, {5000, 5000}, 1, 400);
  board.track(net, {5000, 0}, {10000, 0});
  board.track(board.net("B"), {5200, -200}, {5200, -1000});
  board.track(board.net("C"), {8000, -1000}, {8000, 1000});
  board.finish();
  design.options.errors = true;
  EXPECT_FALSE(checkNetClearance(router, net));
  run_start_t start(design);
  // Noted while the tracks are still there. Once they are unrouted no conflict could be found any
  // more.
  start.noteConflicts(net);
  unrouteItems(design, itemsOf(net));
  ASSERT_EQ(net.connections.size(), 2u);
  // Of the two lost connections the wide one comes back. The narrow one crosses C at x 8000 and is
  // left open, which explains the one connection below.
  start.restoreLostConnections(conflicts_left_t::none);
  EXPECT_EQ(net.connections.size(), 1u);
  EXPECT_TRUE(checkNetClearance(router, net));
}

// The connection to the loose track does not stand for the one between the pins.
TEST_F(Passes, OldRoutingComesBackAlsoWhereALooseTrackHasGone) {
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {10000, 0}}) board.pad(net, at);
  board.track(net, {0, 0}, {10000, 0});
  board.track(net, {0, 5000}, {2000, 5000});
  board.finish();
  // This connection leads to the loose track, as the pins are joined.
  ASSERT_EQ(net.connections.size(), 1u);
  run_start_t start(design);
  start.netChanging(net);
  unrouteItems(design, itemsOf(net));
  // The number is the same as before, but now the connection is the one between the pins. A mere
  // comparison of counts would not notice the loss.
  ASSERT_EQ(net.connections.size(), 1u);
  start.restoreLostConnections(conflicts_left_t::any);
  EXPECT_EQ(missingConnectionCount(net), 0);
}

TEST_F(Passes, OldRoutingComesBackWhereALooseTrackHasFallenApart) {
  net_t& net = board.net("A");
  for (const coord_t x : {0, 10000}) board.pad(net, {x, 0});
  item_t& middle = board.track(net, {4000, 0}, {6000, 0});
  for (const coord_t x : {2000, 6000}) board.track(net, {x, 0}, {x + 2000, 0});
  board.finish();
  const auto before = board.tracksOf(net);
  run_start_t start(design);
  // Told before the change, so that the routing can still be remembered as it was.
  start.netChanging(net);
  unrouteItems(design, {&middle});
  // Without its middle the loose track is two pieces. With the two pads that makes four parts and
  // three connections, where there were two before.
  ASSERT_EQ(net.connections.size(), 3u);
  start.restoreLostConnections(conflicts_left_t::any);
  EXPECT_EQ(board.tracksOf(net), before);
}

// Its pads were moved by a hair.
TEST_F(Passes, OldRoutingComesBackWhereItJoinedPinsByTouch) {
  net_t& net = board.net("A");
  for (const coord_t x : {0, 10000}) board.pad(net, {x, 60});
  board.track(net, {0, 0}, {10000, 0});
  board.finish();
  // The pads lie 60 beside the ends of the track, and a joint by touch counts as missing. The loss
  // therefore cannot be seen from this number, which is the same before and after.
  ASSERT_EQ(missingConnectionCount(net), 1);
  const auto before = board.tracksOf(net);
  run_start_t start(design);
  start.netChanging(net);
  unrouteItems(design, itemsOf(net));
  start.restoreLostConnections(conflicts_left_t::any);
  EXPECT_EQ(board.tracksOf(net), before);
}

// A run has led A across B. A's third pin is open, and looking for its way costs the old one. C is a little
// too close to B.
TEST_F(Passes, OldRoutingThatCameBackForAShortStays) {
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C");
  for (const point_t at : {point_t{0, 0}, {10000, 0}, {5000, 9000}}) board.pad(a, at);
  board.track(a, {0, 0}, {10000, 0});
  for (const coord_t y : {-3000, -1000}) board.pad(b, {5000, y});
  board.track(b, {5000, -3000}, {5000, -1000});
  board.track(c, {5150, -2700}, {5150, -2300});
  board.finish();
  const auto before = board.tracksOf(a);
  run_start_t start(design);
  for (net_t* net : {&a, &b, &c}) start.netChanging(*net);
  // The new way of A runs along y -2000 and crosses B at (5000, -2000), whereas the old one along
  // y 0 passes above B.
  stripNetRouting(design, a);
  board.track(a, {0, 0}, {0, -2000});
  board.track(a, {0, -2000}, {10000, -2000});
  board.track(a, {10000, -2000}, {10000, 0});
  // Tracks added by hand after finish() need their connections computed again.
  board.connect();
  ASSERT_EQ(a.connections.size(), 1u);
  // The callback stands for the routing of the open nets and does the worst it can: it takes their
  // whole routing away. The old way of A must still be there at the end.
  EXPECT_TRUE(start.settleShorts([&](const std::vector<net_t*>& open) {
    for (net_t* net : open) unrouteItems(design, itemsOf(*net));
  }));
  EXPECT_EQ(board.tracksOf(a), before);
}

TEST_F(Passes, WhatHandsHaveShapedStays) {
  net_t &shaped = board.net("A"), &open = board.net("B");
  for (net_t* net : {&shaped, &open})
    for (const coord_t x : {0, 9000}) board.pad(*net, {x, net == &open ? 8000 : 0});
  // A detour of 13000 between pads 9000 apart. Rerouting and pushing are both on, so the router
  // would have reason to shorten it.
  board.track(shaped, {0, 0}, {3000, 0});
  board.track(shaped, {3000, 0}, {3000, 2000});
  board.track(shaped, {3000, 2000}, {9000, 2000});
  board.track(shaped, {9000, 2000}, {9000, 0});
  board.finish();
  const auto before = board.tracksOf(shaped);
  design.options.reroute = design.options.pushing = true;
  selectNets(design, "*");
  route();
  EXPECT_TRUE(open.connections.empty());
  EXPECT_EQ(board.tracksOf(shaped), before);
}

// As many pins are joined as before, but not the same.
TEST_F(Passes, OldWaysComeBackBesideNewOnes) {
  net_t& net = board.net("A");
  for (const coord_t x : {0, 5000, 10000}) board.pad(net, {x, 0});
  board.track(net, {0, 0}, {5000, 0});
  board.finish();
  run_start_t start(design);
  start.netChanging(net);
  net_checkpoint_t now = makeCheckpoint(net);
  // The copy of the routing is edited so that its one track joins the second and third pins
  // instead of the first two. Restoring it has the effect of a pass that found another way.
  now.tracks.front().edge = {{5000, 0}, {10000, 0}};
  restoreCheckpoint(design, net, now);
  ASSERT_EQ(missingConnectionCount(net), 1);
  // Starts to record before the old way returns, so that its return can be taken back as well.
  changed_nets_t since(design);
  start.restoreLostConnections(conflicts_left_t::any);
  EXPECT_EQ(missingConnectionCount(net), 0);
  since.takeBack();  // a later pass may go back to the board before
  EXPECT_EQ(missingConnectionCount(net), 1);
}

// The old way also touches the pin in the middle. Beside it the new one would only close a ring.
TEST_F(Passes, OldWaysComeBackInPlaceOfNewOnesThatJoinNoMore) {
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {5000, 60}, {10000, 0}}) board.pad(net, at);
  board.track(net, {0, 0}, {10000, 0});
  board.finish();
  const auto before = board.tracksOf(net);
  run_start_t start(design);
  start.netChanging(net);
  stripNetRouting(design, net);
  board.track(net, {0, 0}, {0, 3000});
  board.track(net, {0, 3000}, {10000, 3000});
  board.track(net, {10000, 3000}, {10000, 0});
  board.connect();
  // The new way goes round the middle pin, which is left open.
  ASSERT_EQ(net.connections.size(), 1u);
  start.restoreLostConnections(conflicts_left_t::any);
  EXPECT_EQ(board.tracksOf(net), before);
}

TEST_F(Passes, JunctionsThatLieOnEachOtherComeBackAsOne) {
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.track(net, {0, 0}, {5000, 0});
  board.track(net, {5000, 0}, {6000, 0}, 1, 50);
  board.finish();
  net_checkpoint_t twice = makeCheckpoint(net);
  // The same junction is listed twice, at the point where the two tracks of different width meet.
  twice.junctions = {{{5000, 0}, 1}, {{5000, 0}, 1}};
  restoreCheckpoint(design, net, twice);
  EXPECT_TRUE(netIsSound(design, net));
}

// A's new way leads across the old one of B.
TEST_F(Passes, OldWaysComeBackWithoutNewConflicts) {
  net_t &a = board.net("A"), &b = board.net("B");
  for (const coord_t x : {0, 5000, 10000}) board.pad(a, {x, 0});
  for (const coord_t y : {-3000, 3000}) board.pad(b, {7500, y});
  board.track(a, {0, 0}, {5000, 0});
  board.track(b, {7500, -3000}, {7500, 3000});
  // An older conflict, which has nothing to do with it.
  net_t &across = board.net("C"), &along = board.net("D");
  board.track(across, {20000, -3000}, {20000, 3000});
  board.track(along, {18000, 0}, {22000, 0});
  board.finish();
  const auto before = board.tracksOf(a);
  run_start_t start(design);
  // All four nets are noted, including the pair with the older conflict, so that this conflict is
  // known to have been there at the start.
  for (net_t* net : {&a, &b, &across, &along}) start.netChanging(*net);
  unrouteItems(design, itemsOf(b));
  net_checkpoint_t now = makeCheckpoint(a);
  // Moves the track of A to x 5000 to 10000, where it would cross the old one of B at x 7500.
  now.tracks.front().edge = {{5000, 0}, {10000, 0}};
  restoreCheckpoint(design, a, now);
  start.restoreLostConnections(conflicts_left_t::none);
  EXPECT_EQ(board.whatIsWrong(b), "");
  EXPECT_EQ(board.tracksOf(a), before);
  // Leaving no conflicts refers to new ones. The crossing of C and D was there before and costs
  // neither of them its track.
  EXPECT_EQ(board.tracksOf(across).size() + board.tracksOf(along).size(), 2u);
}

// The old way out of the first pad, which is in conflict, ends beside the middle of its via. Without that
// piece it would join the pins as well, but by touch alone.
TEST_F(Passes, OldWaysThatComeBackAreJoinedForGood) {
  net_t& net = board.net("A");
  // With no side open, no new way can leave this pad, and the old track is its only way out.
  board.pad(net, {0, 0}).sides = 0;
  for (const point_t at : {point_t{20000, 0}, {20000, 9000}}) board.pad(net, at);
  board.track(net, {0, 0}, {5000, 0});
  // The short piece bridges the 50 between the end of the old track and the middle of the via.
  board.track(net, {5000, 0}, {5050, 0});
  board.via(net, {5050, 0});
  board.track(net, {5050, 0}, {20000, 0}, 2);
  setObjectFixState(design, board.track(board.net("B"), {3000, -1000}, {3000, 1000}), fix_state_t::fixed);
  board.finish();
  board.selectAll();
  board.allowConflicts(1);
  autoRouteSelected(router, true);
  EXPECT_TRUE(net.connections.empty());
}

// The other pin is out of reach.
TEST_F(Passes, LayNoWayThatJoinsOnlyALooseTrack) {
  net_t& net = board.net("A");
  for (const coord_t x : {0, 20000}) board.pad(net, {x, 0});
  // The first pad could easily reach this track, but that would bring the two pins no closer to
  // being joined.
  board.track(net, {4000, 1000}, {4000, 3000});
  board.keepOut({{9000, -90000}, {10000, 90000}});
  board.finish();
  const auto before = board.tracksOf(net);
  board.selectAll();
  autoRouteSelected(router, true);
  EXPECT_EQ(board.tracksOf(net), before);
}

TEST_F(Passes, KeepsTracksOutOfClosedSidesOfPads) {
  net_t& net = board.net("A");
  board.pad(net, {5000, 5000}).sides = LEFT_RIGHT;
  board.finish();
  board.start(net);
  const auto clearSides = [&] {
    int sides = 0;
    // The ends go left, down, right and up, and the index becomes the bit. This order has to match
    // the bits of the side constants, where left and right are therefore bits 0 and 2.
    const point_t ends[] = {{3000, 5000}, {5000, 3000}, {7000, 5000}, {5000, 7000}};
    for (int side = 0; side < 4; ++side)
      sides |= tempTrackIsClear(router.search, {5000, 5000}, ends[side], 1) << side;
    return sides;
  };
  {
    // The sides are closed only while this object lives. After the block the same four tracks are
    // clear on all sides.
    const closed_sides_t closed(router.search);
    EXPECT_EQ(clearSides(), LEFT_RIGHT);
  }
  EXPECT_EQ(clearSides(), ALL_SIDES);
}

// An older track leads through the closed side of a pin. The new way is clear, and becomes one with it.
TEST_F(Passes, WaysStayThatGoOnInOlderOnesWithErrors) {
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {20000, 0}).sides = ALL_SIDES & ~LEFT;
  // Comes into the pin from the left, the one side that is closed. A new way only has to reach its
  // other end at x 15000.
  board.track(net, {20000, 0}, {15000, 0});
  board.finish();
  board.selectAll();
  route();
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// A loose track of B covers both pads of A, and goes only when B has its turn.
TEST_F(Passes, LookAgainForWaysThatWereBlocked) {
  net_t &a = board.net("A"), &b = board.net("B");
  for (const coord_t x : {0, 3000}) board.pad(a, {x, 0});
  board.pad(b, {0, 5000});
  // Reaches 500 beyond both pads on both layers, so A has no free place to start from.
  for (const int layer : {1, 2}) board.track(b, {-500, 0}, {3500, 0}, layer);
  board.finish();
  board.selectAll();
  route();
  EXPECT_EQ(board.whatIsWrong(a), "");
  // Holds the figures of the last pass, in which A must have been tried again and joined.
  EXPECT_EQ(router.pass.failed, 0);
}

TEST_F(Passes, OrderedNetsReachTheirCopperAreas) {
  net_t& net = board.net("A");
  net.ordered = true;
  board.pad(net, {0, 0});
  board.pad(net, {20000, 0});
  // The area begins 6000 above the straight line between the pads, so that joining the pads alone
  // does not reach it.
  board.copper(net, {{8000, 6000}, {12000, 9000}});
  board.finish();
  board.selectAll();
  route();
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// The older track only touches the edge of the left pad, and no new way leads out of that.
TEST_F(Passes, KeepsTracksThatJoinPinsByTouchAlone) {
  net_t& net = board.net("A");
  net.ordered = true;
  // Calls the pad function of the base class by name, because it takes a layer span and a size.
  board.router_fixture_t::pad(net, {0, 0}, {}, 650).sides = 0;
  board.router_fixture_t::pad(net, {5500, 1000}, {}, 400).sides = ALL_SIDES;
  board.track(net, {0, 700}, {5500, 700});
  board.track(net, {5500, 700}, {5500, 100});
  board.finish();
  board.selectAll();
  board.options.reroute = false;
  const auto older = board.tracksOf(net).front();
  route();
  // Exactly once: the track must be neither lost nor laid a second time.
  EXPECT_EQ(std::ranges::count(board.tracksOf(net), older), 1);
}

// The upper way between the pads is in two halves, whose ends lie on each other.
TEST_F(Passes, KeepsASecondWayThatHoldsByTouchAlone) {
  net_t& net = board.net("A");
  // The third pad is open, which gives the run something to do. The first two are already joined
  // by the straight track.
  for (const coord_t x : {0, 10000, 14000}) board.pad(net, {x, 0});
  board.track(net, {0, 0}, {10000, 0});
  board.track(net, {0, 0}, {0, 3000});
  board.track(net, {0, 3000}, {5000, 3000});
  // Starts 20 above the end of the other half. The copper overlaps, but the ends do not meet in
  // one point.
  board.track(net, {5000, 3020}, {10000, 3020});
  board.track(net, {10000, 3020}, {10000, 0});
  board.finish();
  board.selectAll();
  board.options.reroute = false;
  const auto older = board.tracksOf(net);
  route();
  EXPECT_EQ(board.whatIsWrong(net), "");
  for (const auto& track : older) EXPECT_EQ(std::ranges::count(board.tracksOf(net), track), 1);
}

// Ways between the first pins of a row must not shut in those that come later.
TEST(PassesInOrder, LeaveRoomForTheNextPins) {
  const std::pair<coord_t, std::vector<coord_t>> cases[] = {{-1, {2, 1, 4, 0, 3}}, {0, {0, 4, 1, 3, 2}}};
  // Each list gives the places of the pins in the order they are to be joined. In the first case
  // the pins go to x 600, 300, 1200, 0 and 900, so ways have to pass pins that come later.
  for (const auto& [longestStub, places] : cases) {
    // With a single layer no way can escape through a via, and each one laid too close shuts in
    // its neighbours.
    delay_board_t<routed_board_t> board{"X"};
    board.setRules();
    board.clock.maxStub = longestStub;
    // The names count up from 0 as pins are added, so a pin is named after its turn and not after
    // its place.
    for (const coord_t place : places)
      board.pin(std::to_string(board.component.pins.size()), {place * 300, 0}).sides = ALL_SIDES;
    board.finish();
    board.selectAll();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(board.clock), "") << longestStub;
    EXPECT_EQ(countOrderErrors(board.design, board.clock), 0) << longestStub;
  }
}

// A part was moved: the track from the first pin to the last one touches the edge of its pad.
TEST_F(Passes, JoinsAMovedPinToTheTrackThatPassesIt) {
  net_t& net = board.net("A");
  rif_class_rec_t rules;
  net.record->netClass.target = &rules;
  net.ordered = net.record->ordered = true;
  // No stub is allowed at all, so the middle pin has to lie on the line itself and not at the end
  // of a branch.
  net.maxStub = 0;
  for (const point_t at : {point_t{0, 0}, {5000, 340}, {10000, 0}})
    board.router_fixture_t::pad(net, at, {}, 300).sides = ALL_SIDES;
  board.track(net, {0, 0}, {5000, 0});
  board.track(net, {5000, 0}, {10000, 0});
  board.finish();
  board.selectAll();
  board.options.reroute = false;
  route();
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// The connection starts at the open end of a track of 20000. Another end that leads to no pin is no branch.
TEST_F(Passes, OpensRoutingOnlyWithinTheLongestStub) {
  net_t& net = board.net("A");
  net.ordered = true;
  // The three tracks of 4000, 16000 and 2000 add up to the 22000 that are expected when nothing is
  // closed.
  board.pad(net, {0, 0});
  board.track(net, {0, 0}, {4000, 0});
  board.track(net, {4000, 0}, {20000, 0});
  board.track(net, {4000, 0}, {4000, -2000});
  board.pad(net, {0, 9000});
  board.finish();
  board.start(net);
  ASSERT_EQ(net.connections.size(), 1u);
  router.pass.pinOrderMarker = net.connections.front();
  const auto lengths = [&] {  // of what may be joined, and of what is not in the way
    std::pair<double, double> open;
    for (const item_t* item : itemsOf(net)) {
      if (!isTrack(item->kind)) continue;
      if (entrySides(*item) != 0) open.first += itemLength(*item);
      if (!isClosedToRoute(*item)) open.second += itemLength(*item);
    }
    return open;
  };
  const std::pair<double, double> whole(22000, 22000);
  // Two borders around the limit of 6000: one is half a track width short of it, the other goes
  // beyond it by two tracks with their spacing.
  const coord_t near = 6000 - board_fixture_t::WIDTH / 2,
                stretched = 6000 + 2 * (spacingBetween(design, item_kind_t::x_track, &net,
                                                       item_kind_t::x_track, &net, 1) +
                                        board_fixture_t::WIDTH);
  using limit_t = stub_limit_t;
  // With the exact limit both lengths end at the near border, and with the stretched one both at
  // the far border. The passable limit separates them: tracks may be joined up to the near border
  // but do not block a way up to the far one. Without a limit in the net, exact opens nothing and
  // stretched opens everything.
  for (const auto& [longest, limit, open] : {std::tuple(-1, limit_t::stretched, whole),
                                             {-1, limit_t::exact, {0, 0}},
                                             {6000, limit_t::exact, {near, near}},
                                             {6000, limit_t::passable, {near, stretched}},
                                             {6000, limit_t::stretched, {stretched, stretched}}}) {
    net.maxStub = longest;
    // Lives for one round, so each case starts from unmarked tracks. As near is no sum of 4000,
    // 16000 and 2000, a track must be divided at the limit in the meantime.
    const stub_marks_t marks(router, limit);
    EXPECT_EQ(lengths(), open);
  }
  // Once the marks are gone the whole length is open again, and the net has to be free of faults.
  EXPECT_EQ(lengths(), whole);
  EXPECT_EQ(netFaults(net), "");
}

TEST(LayersWithoutABias, CostNoViaOnALongStraightWay) {
  routed_board_t board("UU");
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {3000000, 0});
  // Gives the net a via to use, so that none in the result is a choice and not the lack of one.
  net.record->via.target = board.design.padDefinitions.front().get();
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(net), "");
  EXPECT_EQ(netRouteStats(board.design, net).vias, 0);
}

TEST(PadsThatFaceEachOtherOnTwoLayers, AreJoinedByAStraightWayThroughAVia) {
  routed_board_t board("XY");
  net_t& net = board.net("A");
  // The first pad is at x 10000 on layer 1 only, the second at x 20000 on layer 2 only, so a via
  // between them is needed.
  for (const int layer : {1, 2})
    board.router_fixture_t::pad(net, {layer * 10000, 0}, spanOf(layer, layer), 300).sides = ALL_SIDES;
  net.record->via.target = board.design.padDefinitions.front().get();
  board.allowConflicts(1);
  board.finish();
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(net), "");
  // Both ends of each track stay at y 0, which means that the via lies on the line between the
  // pads and no track makes a detour.
  for (const auto& track : board.tracksOf(net))
    EXPECT_EQ(std::pair(track.line.start.y, track.line.end.y), std::pair(0, 0));
}

}  // namespace
}  // namespace kavit
