/*
 * Checks how long a signal takes from the source pin of a net to its other pins, and what counts
 * as a violation when that time breaks a rule. The first test reads the delay tables directly; the
 * others lay pins and tracks on a board, join them with connect() and then ask for delays,
 * violations or the pad behind an item. Rates and limits are read when a question is asked, so a
 * test can change them between two questions about the same copper.
 */
#include "checks/delay_check.h"

#include <gtest/gtest.h>

#include "checks/delay_rules.h"

#include "delay_fixture.h"

namespace kavit {
namespace {

// An entry may name its layers in either order: {3, 1, 2} covers the change from 1 to 2 with a
// span of two and beats {1, 4, 9} with a span of three, which gives 2.
TEST(DelayRules, TakeTheSmallestSpanThatCoversAChange) {
  delay_fixture_t board("XYXY");
  board.setRules();
  board.rules.layerChangeDelays = {{1, 4, 9}, {2, 4, 3}, {3, 1, 2}, {2, 3, 1}};
  for (const auto& [from, to, delay] :
       {std::tuple{2, 3, 1.0}, {3, 2, 1.0}, {1, 2, 2.0}, {3, 4, 3.0}, {1, 4, 9.0}, {2, 2, 0.0}})
    EXPECT_EQ(viaDelay(board.clock, from, to), delay) << from << " to " << to;
  board.rules.layerChangeDelays = {{2, 4, 3}, {1, 3, 2}};
  EXPECT_EQ(viaDelay(board.clock, 2, 3), 2);  // of equal spans the lower one
  EXPECT_EQ(layerDelay(board.clock, 2), 0.2);
  // A layer without an entry in layerDelays costs nothing.
  EXPECT_EQ(layerDelay(board.clock, 4), 0);
}

class DelayTree : public testing::Test {
 protected:
  DelayTree() { board.setRules(); }
  // Joins the net again at each call, so that tracks added since the last one count.
  double delayOf(const item_t& pad) {
    board.connect();
    return netDelayRange(board.design, board.clock, &pad).maximum;
  }
  delay_fixture_t board{"XYX"};
};

TEST_F(DelayTree, FollowsRoutingAndStraightConnections) {
  board.rules.sourceDelay = 5;
  board.rules.pinDelay = 3;
  board.pin("SRC", {0, 0});
  const pad_item_t &near = board.pin("B", {10000, 0}), &open = board.pin("C", {10000, 9000});
  // 10000 units at 0.1 take 1000. The source adds 5 once, and each pin that loads the way adds 3.
  board.track(board.clock, {0, 0}, {10000, 0}, 1);
  // The open connection has no delay, but its pin loads the way unless it is farther off than a stub may be.
  board.clock.maxStub = 8000;
  EXPECT_DOUBLE_EQ(delayOf(near), 1000 + 5 + 3);
  EXPECT_DOUBLE_EQ(delayOf(open), 1000 + 5 + 2 * 3);
  // A negative limit means no limit, so the open pin 9000 away now loads the way to the near one.
  board.clock.maxStub = -1;
  EXPECT_DOUBLE_EQ(delayOf(near), 1000 + 5 + 2 * 3);
  // The entry for layer 0 sets the rate of open connections: 9000 units at 1.
  board.rules.layerDelays.push_back({0, 1});
  EXPECT_DOUBLE_EQ(delayOf(open), 1000 + 9000 + 5 + 2 * 3);
}

TEST_F(DelayTree, ChangingLayersTakesTime) {
  // Both pins are on layer 1 only, so the way needs a second via to come back up. Each via costs
  // 7, as {1, 2, 7} is the narrower of the two spans that cover the change.
  board.pin("SRC", {0, 0}, spanOf(1, 1));
  const pad_item_t& far = board.pin("B", {5000, 2000}, spanOf(1, 1));
  board.track(board.clock, {0, 0}, {5000, 0}, 1);
  board.via(board.clock, {5000, 0});
  board.track(board.clock, {5000, 0}, {5000, 2000}, 2);
  board.via(board.clock, {5000, 2000});
  EXPECT_DOUBLE_EQ(delayOf(far), 500 + 7 + 400 + 7);
}

TEST_F(DelayTree, CountsWhatBreaksItsRules) {
  board.pin("SRC", {0, 0});
  pad_item_t &early = board.pin("B", {1000, 0}), &late = board.pin("A", {-3000, 0});
  board.track(board.clock, {0, 0}, {1000, 0}, 1);
  board.track(board.clock, {0, 0}, {-3000, 0}, 1);
  board.connect();
  const auto violations = [&] { return countDelayViolations(board.design, board.clock); };
  EXPECT_EQ(violations(), 0);
  // The signal arrives after 100 and 300, so each pin just misses its limit.
  board.infoOf(early).minDelay = 100.5;
  board.infoOf(late).maxDelay = 299;
  EXPECT_EQ(violations(), 2);
  board.rules.delayWindows = {{"B", "A", -250, 0}};  // B is 200 earlier
  EXPECT_EQ(violations(), 2);
  // A window bounds the delay of its first pin less that of its second: 100 - 300 = -200 is below
  // -150. The window with an unknown pin adds no violation.
  board.rules.delayWindows = {{"B", "A", -150, 0}, {"A", "nobody", 500, 600}};
  EXPECT_EQ(violations(), 3);
  // The limit of the whole net counts in addition to that of the pin: 300 exceeds both 250 and
  // 299.
  board.clock.record->maxDelay = 250;
  EXPECT_EQ(violations(), 4);

  // The two pins are 200 apart in time, and a spread equal to the number is still allowed. The
  // number may stand without a group name; a name without a number, INF included, does not allow
  // 200.
  for (const auto& [group, isBroken] :
       {std::pair{"G:199", true}, {"G:200", false}, {"G", true}, {"200", false}, {"INF", true}}) {
    board.infoOf(early).delayGroup = board.infoOf(late).delayGroup = group;
    const delay_check_state_t tree = buildDelayCheck(board.design, board.clock);
    EXPECT_EQ(std::ranges::any_of(tree.nodes, &delay_node_t::groupViolation), isBroken) << group;
  }

  // The limits stay set, but a net that is not ordered is not judged by them.
  board.clock.record->ordered = false;
  EXPECT_EQ(violations(), 0);
}

TEST_F(DelayTree, JudgesEachBranchByItself) {
  board.pin("SRC", {0, 0});
  pad_item_t &first = board.pin("B", {1000, 0}), &second = board.pin("A", {-3000, 0});
  board.infoOf(first).branch = "one";
  board.infoOf(second).branch = "two";
  board.track(board.clock, {0, 0}, {1000, 0}, 1);
  board.track(board.clock, {0, 0}, {-3000, 0}, 1);
  board.connect();
  delay_check_state_t tree = buildDelayCheck(board.design, board.clock);
  std::vector<double> longest;
  forEachDelayBranch(tree, [&](const delay_check_state_t& branch) { longest.push_back(branch.longest); });
  // The order in which the branches are visited is left open.
  std::ranges::sort(longest);
  EXPECT_EQ(longest, (std::vector{100.0, 300.0}));
}

// Each way begins at the source in (0, 0) and ends at the other pin. Tracks are 100 wide, pads have a radius
// of 100.
TEST_F(DelayTree, TakesTheShortCutWhereAWayComesBack) {
  struct way_t {
    const char* what;
    std::vector<point_t> way;
    double length;
  };
  // Legs 200 apart leave a gap of 100 and the whole loop counts; legs 80 apart overlap and the
  // loop drops out. The crossing is met at (2000, 0), so 2000 + 1000 + 3000 = 6000 remain.
  const way_t ways[] = {
      {"loop with legs apart", {{0, 0}, {2000, 0}, {2000, 3000}, {2200, 3000}, {2200, 0}, {5000, 0}}, 11000},
      {"loop pushed together", {{0, 0}, {2000, 0}, {2000, 3000}, {2080, 3000}, {2080, 0}, {5000, 0}}, 5000},
      {"crossing", {{0, 0}, {4000, 0}, {4000, 3000}, {2000, 3000}, {2000, -1000}, {5000, -1000}}, 6000},
      {"over the last pin",
       {{0, 0}, {3000, 0}, {3000, 3000}, {0, 3000}, {0, 4000}, {3000, 4000}, {3000, 1000}},
       4000},
      {"over the source", {{0, 0}, {0, 3000}, {3000, 3000}, {3000, 50}, {-5000, 50}}, 5050},
      {"out of a pad and along it", {{0, 0}, {120, 0}, {120, 150}, {-3000, 150}}, 3390},
      {"short jog", {{0, 0}, {2000, 0}, {2000, 60}, {5000, 60}}, 5060},
  };
  for (const way_t& way : ways) {
    delay_fixture_t other("XYX");
    other.setRules();
    other.pin("SRC", way.way.front());
    const pad_item_t& end = other.pin("B", way.way.back());
    for (size_t i = 1; i < way.way.size(); ++i) other.track(other.clock, way.way[i - 1], way.way[i]);
    other.connect();
    // The tolerance of 10 equals 100 units of length at a rate of 0.1.
    EXPECT_NEAR(netDelayRange(other.design, other.clock, &end).maximum, way.length / 10, 10) << way.what;
  }
}

TEST_F(DelayTree, FindsThePadBehindAnItem) {
  const pad_item_t &source = board.pin("SRC", {0, 0}), &end = board.pin("B", {5000, 0});
  track_item_t& track = board.track(board.clock, {0, 0}, {5000, 0}, 1);
  board.connect();
  // The result is the pad that the track leads to, seen from the source, and not the source
  // itself.
  EXPECT_EQ(delaySourcePad(board.design, track), &end);
  EXPECT_EQ(board.clock.root, &source);
  board.clock.record->ordered = false;
  EXPECT_EQ(delaySourcePad(board.design, track), nullptr);
}

}  // namespace
}  // namespace kavit
