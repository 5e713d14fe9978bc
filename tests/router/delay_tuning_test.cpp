#include "router/passes/delay_tuning.h"

#include <gtest/gtest.h>

#include "checks/delay_fixture.h"
#include "checks/pin_order.h"

#include "routed_board.h"

namespace kavit {
namespace {

// The signal takes 0.1 for a unit of length, on layer 2 a little longer.
class DelayTuning : public testing::Test {
 protected:
  DelayTuning() {
    board.setRules();
    board.rules.layerDelays = {{1, 0.1}, {2, 0.12}};
  }
  pad_item_t& addPin(const char* order, point_t at, double minimum, double maximum,
                     layer_span_t layers = {}) {
    pad_item_t& pad = board.pin(order, at, layers);
    pad.sides = ALL_SIDES;
    board.infoOf(pad).minDelay = minimum;
    board.infoOf(pad).maxDelay = maximum;
    return pad;
  }
  // Rows of other pins on both sides of the straight way to the right.
  void addRows(coord_t away) {
    for (coord_t x = -400; x <= 10400; x += 400)
      for (const coord_t y : {-away, away}) board.pad(board.net("ROWS"), {x, y});
    board.net("ROWS").fixState = net_fix_t::fixed;
  }
  void route() {
    board.finish();
    board.selectAll();
    board.allowConflicts(2);
    autoRouteSelected(board.router);
    expectInTime("routed");
    board.selectAll();
    board.smooth();
    board.options.passes = 2;
    autoRouteSelected(board.router);
    expectInTime("smoothed");
  }
  void routeOnSmallBoard() {
    board.corners = {{-1500, -2000}, {11500, 2000}};
    board.finish();
    const box_t extents = boxForWays(board.design);
    board.selectAll();
    board.allowConflicts(2);
    autoRouteSelected(board.router);
    board.selectAll();
    board.smooth();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(board.clock), "");
    EXPECT_EQ(boxForWays(board.design), extents);
  }
  void expectInTime(const char* what) {
    EXPECT_EQ(board.whatIsWrong(board.clock), "") << what;
    EXPECT_EQ(countDelayViolations(board.design, board.clock), 0) << what;
    EXPECT_EQ(countOrderErrors(board.design, board.clock), 0) << what;
  }

  delay_board_t<routed_board_t> board{"XY"};
  pad_item_t& source = addPin("SRC", {0, 0}, 0, NO_LIMIT, spanOf(1, 1));
};

TEST_F(DelayTuning, OnAnEmptyBoard) {
  addPin("B", {10000, 0}, 1500, 1530);
  route();
}

TEST_F(DelayTuning, WithoutAGrid) {
  board.design.rules.trackGrid = 0;
  addPin("B", {10000, 0}, 1500, 1530, spanOf(1, 1));
  route();
}

TEST_F(DelayTuning, OfOneNetOfAPair) {
  net_t& other = board.net("OTHER");
  diff_pair_t& pair = *board.design.diffPairs.emplace_back(std::make_unique<diff_pair_t>());
  pair.pads = {&source, &addPin("B", {10000, 0}, 1500, 1530), &board.pad(other, {10000, 400}),
               &board.pad(other, {0, 400})};
  pair.valid = true;
  route();
  EXPECT_EQ(board.whatIsWrong(other), "");
}

TEST_F(DelayTuning, BetweenRowsOfPins) {
  addRows(1000);
  addPin("B", {10000, 0}, 1500, 1530);
  route();
}

TEST_F(DelayTuning, AroundRowsThatLeaveNoRoom) {
  addRows(300);
  addPin("B", {10000, 0}, 1500, 2500);
  route();
}

// It has no outline, and no room for a way that takes long enough.
TEST_F(DelayTuning, OfLoopsStaysOnTheBoard) {
  addPin("B", {10000, 0}, 50000, 90000);
  routeOnSmallBoard();
}
TEST_F(DelayTuning, OfOtherWaysStaysOnTheBoard) {
  addRows(300);
  addPin("B", {10000, 0}, 5000, 9000);
  routeOnSmallBoard();
}

// No loop fits between them.
TEST_F(DelayTuning, OfPinsNextToEachOther) {
  addPin("B", {600, 0}, 250, 280);
  route();
}
TEST_F(DelayTuning, OfPinsInARowOfFinePitch) {
  addPin("B", {280, 0}, 80, 110);
  route();
}

// Near the source nothing stands where a longer way could turn.
TEST_F(DelayTuning, ThroughAColumnOfPins) {
  for (coord_t y = -750; y <= 1250; y += 500) board.pad(board.net("COLUMN"), {600, y});
  board.net("COLUMN").fixState = net_fix_t::fixed;
  addPin("B", {1200, 300}, 170, 260, spanOf(1, 1));
  route();
}

// Between them there is room for a way, but not for the loops that it needs.
TEST_F(DelayTuning, OutOfAGridOfPins) {
  const point_t end{0, 1000};
  for (coord_t x = -4000; x <= 1000; x += 1000)
    for (coord_t y = -3000; y <= 2000; y += 1000)
      if (const point_t at{x, y}; at != point_t{} && at != end)
        board.router_fixture_t::pad(board.net("GRID"), at, {}, 220);
  board.net("GRID").fixState = net_fix_t::fixed;
  addPin("B", end, 800, 890, spanOf(1, 1));
  route();
}

TEST_F(DelayTuning, OverAVia) {
  board.clock.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(150));
  addPin("B", {8000, 6000}, 2500, 2550, spanOf(2, 2));
  route();
}

TEST_F(DelayTuning, ForSeveralPinsInOrder) {
  board.clock.maxStub = 0;
  addPin("T1", {5000, 0}, 700, 720);
  addPin("T2", {10000, 3000}, 1800, 1850);
  addPin("T3", {10000, 9000}, 2600, 2650);
  route();
}

// The shortest way to the last pin starts at the first one.
TEST_F(DelayTuning, ChainsPinsInOrderWhateverTheirStubs) {
  board.clock.maxStub = -1;
  addPin("T1", {10000, 0}, 0, NO_LIMIT);
  addPin("T2", {-3000, 500}, 0, NO_LIMIT);
  route();
}

// A loop in the stub of the first pin would delay it, too.
TEST_F(DelayTuning, LeavesStubsShort) {
  board.clock.maxStub = 1500;
  addPin("T1", {5000, 0}, 700, 720, spanOf(1, 1));
  addPin("T2", {3800, 9000}, 0, NO_LIMIT, spanOf(1, 1));
  route();
}

// Its legs touch, so that it delays nothing.
TEST_F(DelayTuning, ReplacesALoopThatWasPushedTogether) {
  addPin("B", {10000, 0}, 1500, 1530);
  const point_t way[] = {{0, 0}, {4000, 0}, {4000, 2500}, {4100, 2500}, {4100, 0}, {10000, 0}};
  for (size_t i = 1; i < std::size(way); ++i) board.track(board.clock, way[i - 1], way[i]);
  board.finish();
  ASSERT_GT(countDelayViolations(board.design, board.clock), 0);
  EXPECT_TRUE(tuneDelays(board.router, board.clock));
  expectInTime("tuned");
  EXPECT_TRUE(buildDelayCheck(board.design, board.clock).shortCuts.empty());
}

// Nothing but the time that it takes is wrong with the old way.
TEST_F(DelayTuning, GivesALateSignalAShorterWay) {
  addPin("B", {10000, 0}, 0, 1100);
  const point_t way[] = {{0, 0}, {0, 5000}, {10000, 5000}, {10000, 0}};
  for (size_t i = 1; i < std::size(way); ++i)
    board.track(board.clock, way[i - 1], way[i]).fixState = fix_state_t::preroute;
  route();
}

// The straight way would be quick enough, but other pins stand across it.
TEST_F(DelayTuning, LetsASignalComeTooLateWhereNoWayIsQuickEnough) {
  for (const coord_t y : {-400, 0, 400}) board.pad(board.net("COLUMN"), {1000, y});
  board.net("COLUMN").fixState = net_fix_t::fixed;
  addPin("B", {2000, 0}, 0, 220, spanOf(1, 1));
  board.finish();
  board.selectAll();
  board.allowConflicts(2);
  autoRouteSelected(board.router);
  EXPECT_EQ(board.whatIsWrong(board.clock), "");
  EXPECT_EQ(countDelayViolations(board.design, board.clock), 1);
}

TEST_F(DelayTuning, LeavesFinishedNetsAloneWhereOnlyOpenOnesAreRouted) {
  addPin("B", {10000, 0}, 1500, 1530);
  board.track(board.clock, {0, 0}, {10000, 0});
  for (const point_t at : {point_t{0, 3000}, {10000, 3000}}) board.pad(board.net("OPEN"), at);
  board.finish();
  board.selectAll();
  board.options.reroute = false;
  autoRouteSelected(board.router);
  EXPECT_TRUE(board.net("OPEN").connections.empty());
  EXPECT_EQ(board.tracksOf(board.clock).size(), 1u);
}

TEST_F(DelayTuning, KeepsTheDistanceBetweenPinOrders) {
  board.rules.delayWindows = {{"T1", "T2", 400, 450}};
  addPin("T1", {5000, 0}, 0, NO_LIMIT);
  addPin("T2", {5000, 2000}, 0, NO_LIMIT);
  route();
}

}  // namespace
}  // namespace kavit
