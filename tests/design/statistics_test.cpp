/*
 * Measures small routed nets whose lengths are easy to add up, and checks the figures per net, per
 * board, for selected nets and per layer. Lengths follow from tracks, kinds of vias from the
 * layers they span, and the number of connections from the terminals that are left once copper
 * around a pad is counted with it.
 */
#include "design/records/statistics.h"

#include <gtest/gtest.h>

#include "board_fixture.h"

namespace kavit {
namespace {

struct statistics_test_t : testing::Test {
  board_fixture_t board{"XYXY"};
  net_t &net = board.net("A"), &other = board.net("B");
};

TEST_F(statistics_test_t, CountsAndMeasuresRouting) {
  board.link({&board.via(net, {0, 0}), &board.track(net, {0, 0}, {4000, 0}, 1),
              &board.via(net, {4000, 0}, {1, 2}), &board.track(net, {4000, 0}, {4000, 3000}, 1),
              &board.via(net, {4000, 3000}, {2, 3}), &board.track(net, {4000, 3000}, {0, 0}, 3)});
  board.link({&board.track(other, {0, 9000}, {100, 9000}, 2)});
  other.selected = true;

  const route_stats_t stats = netRouteStats(board.design, net);
  EXPECT_EQ(stats.vias, 3);
  EXPECT_EQ(stats.blind, 1);
  EXPECT_EQ(stats.buried, 1);
  EXPECT_EQ(stats.segments, 3);
  EXPECT_EQ(stats.total, 12000);
  EXPECT_EQ(stats.angled, 5000);
  // 3000 on layer 1 and the slanted 5000 on layer 3.
  EXPECT_EQ(stats.wrongWay, 8000);  // upright on an X layer, and at an angle
  EXPECT_EQ(boardRouteStats(board.design).total, 12100);
  // The batch covers selected nets, here only the other one, whose 100 run along x on a Y layer.
  EXPECT_EQ(batchRouteStats(board.design).wrongWay, 100);

  const std::vector<layer_length_t> table = layerLengthTable(board.design);
  ASSERT_EQ(table.size(), 4u);
  const auto isRow = [&](size_t row, double total, char direction) {
    return table[row].layer == row + 1 && table[row].total == total && table[row].direction == direction;
  };
  EXPECT_TRUE(isRow(0, 7000, 'X'));
  // The letter follows from the tracks, not from the setting of the layer: layer 2 is a Y layer
  // but carries only a track along x. Slanted tracks and an empty layer both give U.
  EXPECT_TRUE(isRow(1, 100, 'X'));
  EXPECT_TRUE(isRow(2, 5000, 'U'));
  EXPECT_TRUE(isRow(3, 0, 'U'));
}

TEST(Statistics, WiresRunNoWrongWayAndViasReachTheLayersBelowThem) {
  board_fixture_t module{"BXYX"};
  net_t& net = module.net("A");
  module.link({&module.track(net, {0, 0}, {300, 400}, 1), &module.via(net, {300, 400}, {2, 4}),
               &module.track(net, {300, 400}, {900, 400}, 2), &module.via(net, {900, 400}, {2, 3})});
  const route_stats_t stats = netRouteStats(module.design, net);
  EXPECT_EQ(stats.wrongWay, 0);
  // Layer 1 carries wires, so vias are judged by layers 2 to 4. The via from 2 to 4 goes all the
  // way through, and the one from 2 to 3 is blind rather than buried.
  EXPECT_EQ(stats.blind, 1);
  EXPECT_EQ(stats.buried, 0);
}

TEST_F(statistics_test_t, NetsNeedAConnectionBetweenEachTwoTerminals) {
  EXPECT_EQ(netConnectionCount(other), 0);
  const box_t aroundPad{{4000, -500}, {5000, 500}}, apart{{8000, 0}, {9000, 900}};
  board.link({&board.pad(net, {0, 0}), &board.track(net, {0, 0}, {4500, 0}), &board.pad(net, {4500, 0}),
              &board.copper(net, aroundPad)});
  // The copper encloses the second pad and is no terminal of its own, which leaves two terminals
  // and one connection.
  EXPECT_EQ(netConnectionCount(net), 1);
  board.link({&board.pad(other, {0, 9000}), &board.track(other, {0, 9000}, {8500, 500}),
              &board.copper(other, apart)});
  // This copper holds no pad, so it is a terminal itself.
  EXPECT_EQ(netConnectionCount(other), 1);
}

}  // namespace
}  // namespace kavit
