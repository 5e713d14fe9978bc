/*
 * Checks how the search judges a way by the time its signal takes: a node's delay so far, plus the
 * least that the rest of the way adds, held against the pin's limits. The fixture makes the net
 * the search's current one; setWindow then gives the target its limits and derives the window from
 * them. Nodes are built by hand and the window's functions called directly, so nothing is routed
 * here.
 */
#include "router/search/delay_window.h"

#include <gtest/gtest.h>

#include "checks/delay_fixture.h"
#include "push/push_engine.h"
#include "router/router.h"
#include "router/search/entry_costs.h"

namespace kavit {
namespace {

// From the source at the origin to a pin 10000 to the right, which a straight way reaches after 1000.
class DelayWindow : public testing::Test {
 protected:
  DelayWindow() {
    board.setRules();
    board.rules.layerDelays = {{0, 0.1}, {1, 0.1}, {2, 0.2}};
    board.connect();
    makeCurrentRouteNet(router.search, board.clock);
  }
  void setWindow(double minimum, double maximum) {
    board.infoOf(target).minDelay = minimum;
    board.infoOf(target).maxDelay = maximum;
    // These two go before setUpDelayWindow. With a fresh pass state, as in
    // DoesNothingWithoutAPinOrder, the setup leaves the window off, and node delays come out as 0.
    router.pass.waysWander = true;
    router.pass.pinOrderMarker = board.clock.connections.front();
    setUpDelayWindow(router.search, *source.group);
  }
  search_node_t nodeAt(point_t at, int layer, double delay) {
    search_node_t node;
    node.entry = at;
    node.layer = static_cast<layer_t>(layer);
    node.delayKey = delay;
    return node;
  }

  delay_fixture_t board{"XY"};
  pad_item_t &source = board.pin("SRC", {0, 0}, spanOf(1, 1)),
             &target = board.pin("B", {10000, 0}, spanOf(1, 1));
  push_engine_t push{board.design};
  router_t router{board.design, push};
};

TEST_F(DelayWindow, JudgesTheWholeWayThroughANode) {
  // From (5000, 2000) 7000 remain along the axes, or 700 at 0.1: with 700 behind it the way takes
  // 1400 and fits, with 900 it takes 1600 and is too long.
  setWindow(1200, 1500);
  const struct {
    search_node_t node;
    double expected;
    bool tooShort, tooLong;
  } cases[] = {
      {nodeAt({0, 0}, 1, 0), 1000, true, false},
      {nodeAt({5000, 2000}, 1, 700), 1400, false, false},
      {nodeAt({5000, 2000}, 1, 900), 1600, false, true},
      {nodeAt({5000, 0}, 2, 600), 1107, true, false},  // and a via back to the target's layer
  };
  for (const auto& c : cases) {
    EXPECT_DOUBLE_EQ(expectedDelay(router.search, c.node), c.expected);
    EXPECT_EQ(delayTooShort(router.search, c.node), c.tooShort) << c.expected;
    EXPECT_EQ(delayTooLong(router.search, c.node), c.tooLong) << c.expected;
    EXPECT_EQ(delaySatisfied(router.search, c.node), !c.tooShort && !c.tooLong) << c.expected;
  }
  // The source lies on layer 1, so a start on layer 2 has a via behind it, the same 7 as in 600 +
  // 500 + 7 = 1107 above.
  EXPECT_DOUBLE_EQ(nodeDelay(router.search, nodeAt({0, 0}, 2, 0)), 7);

  setWindow(0, 900);
  EXPECT_FALSE(delayTooShort(router.search, cases[0].node));
  EXPECT_TRUE(delayTooLong(router.search, cases[0].node));
}

TEST_F(DelayWindow, DoesNothingWithoutAPinOrder) {
  setUpDelayWindow(router.search, *source.group);
  const search_node_t node = nodeAt({5000, 5000}, 1, 99999);
  EXPECT_TRUE(delaySatisfied(router.search, node));
  EXPECT_FALSE(delayTooShort(router.search, node) || delayTooLong(router.search, node));
  EXPECT_EQ(nodeDelay(router.search, node), 0);
  EXPECT_EQ(segmentDelay(router.search, {0, 0}, {100, 0}, 1, 1, 2, 5), 0);
  EXPECT_EQ(detourPoint(router.search, node, {0, 0}, {{0, 0}, {100, 100}}), (point_t{0, 0}));
  EXPECT_EQ(delaySearchArea(router.search, node, {}), std::nullopt);
}

TEST_F(DelayWindow, ShortWaysWander) {
  setWindow(1200, 1500);
  const search_node_t node = nodeAt({0, 0}, 1, 0);
  // 200 are missing: 2000 to the other side, or as far as the box reaches.
  EXPECT_EQ(detourPoint(router.search, node, {1000, 0}, {{1000, 0}, {1000, 9000}}), (point_t{1000, 2000}));
  EXPECT_EQ(detourPoint(router.search, node, {1000, 0}, {{1000, 0}, {1000, 500}}), (point_t{1000, 500}));
  EXPECT_EQ(detourPoint(router.search, node, {1000, 100}, {{1000, 0}, {1000, 9000}}), (point_t{1000, 100}));
  const auto entry = nodeEntryCost(router.search, {{1000, 0}, {1000, 9000}}, 1, &node);
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->point, (point_t{1000, 2000}));
  // 1000 to the right and 2000 up make 3000 at 0.1. From there 11000 remain, so the whole way
  // takes 1400, within the window.
  EXPECT_DOUBLE_EQ(entry->delay, 300);

  // Too short: around the node and the region. Long enough: as far beside the straight way as time allows.
  const box_t region{{-10, -10}, {10, 10}};
  EXPECT_EQ(delaySearchArea(router.search, node, region), (box_t{{-1300, -1300}, {1300, 1300}}));
  // 1300 are expected and 1500 allowed: the 200 left buy 2000 at 0.1 on each side of the straight
  // way. With 900 behind it the node would need 1900, so there is no area.
  EXPECT_EQ(delaySearchArea(router.search, nodeAt({0, 0}, 1, 300), region),
            (box_t{{-2000, -2000}, {12000, 2000}}));
  EXPECT_EQ(delaySearchArea(router.search, nodeAt({0, 0}, 1, 900), region), std::nullopt);
}

}  // namespace
}  // namespace kavit
