/*
 * Checks the steps between a found path and finished tracks on the board: making items from
 * records or stored points, charging cost and conflicts to nets, and tidying corners. The tests
 * share a fixture with nets A and B, where A is routed and B gets in the way. The search is
 * started on A before any items are made, charged or tidied through it.
 */
#include "router/path/path_items.h"

#include <gtest/gtest.h>

#include "checks/clearance_check.h"
#include "design/net_faults.h"

#include "router_fixture.h"

namespace kavit {
namespace {

struct PathItems : testing::Test {
  router_fixture_t board{"XYX"};
  design_t& design = board.design;
  net_t &net = board.net("A"), &other = board.net("B");

  // Vias made for net A take this pad as their definition, which the first test compares by
  // address.
  PathItems() { net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100)); }
};

TEST_F(PathItems, RunFromTheSourceAndTakeWidthsAndViasOfTheNet) {
  // Only layer 3 gets a width of its own, so the track on layer 1 must fall back to the default
  // WIDTH.
  net.record->layerWidths = {{.layer = 3, .value = 60}};
  board.start(net);
  const path_t path{path_record_t::trackOf({{500, 0}, {0, 0}}, 1), path_record_t::viaOf({500, 0}, {1, 3}),
                    path_record_t::trackOf({{500, 900}, {500, 0}}, 3)};
  // The records run from the target, the items from the source. The last record, on layer 3,
  // therefore becomes items[0] with width 60, and the layer 1 track comes out as items[2].
  const std::vector<item_t*> items = pathToItems(board.router.search, path, *net.groups, true);
  ASSERT_EQ(items.size(), 3u);
  EXPECT_EQ(asTrack(*items[0]).width, 60);
  EXPECT_EQ(items[1]->kind, item_kind_t::via);
  EXPECT_EQ(items[1]->layers, (layer_span_t{1, 3}));
  EXPECT_EQ(asPad(*items[1]).definition, net.record->via.target);
  EXPECT_EQ(asTrack(*items[2]).width, board_fixture_t::WIDTH);
  for (const item_t* item : items) {
    EXPECT_TRUE(item->indexed);
    EXPECT_EQ(item->fixState, fix_state_t::unfixed);
  }
  EXPECT_TRUE(pathToItems(board.router.search, {}, *net.groups, true).empty());
}

TEST_F(PathItems, StoredPathsAreMadeOnlyWhenAllOfThemIsClear) {
  board.start(net);
  // Three points on one layer give two tracks, one for each pair of neighbouring points.
  const std::vector<path_point_t> points{{{0, 0}, 1}, {{900, 0}, 1}, {{900, 900}, 1}};
  std::vector<item_t*> items;
  EXPECT_TRUE(applyStoredPath(board.router.search, points, *net.groups, 40, true, items));
  ASSERT_EQ(items.size(), 2u);
  EXPECT_EQ(asTrack(*items[1]).width, 40);

  // This crosses the second leg at 900,500 and leaves the first leg clear, so a path made piece by
  // piece would leave one track behind.
  board.track(other, {700, 500}, {2000, 500});
  // Counted after the blocking track is added, so that only leftovers of the failed call could
  // alter it. That call must also empty the list still holding the two earlier tracks.
  const size_t onBoard = design.store.count();
  EXPECT_FALSE(applyStoredPath(board.router.search, points, *net.groups, -1, true, items));
  EXPECT_TRUE(items.empty());
  EXPECT_EQ(design.store.count(), onBoard);
}

TEST_F(PathItems, CostsAndConflictsRaiseThePriorityOfTheirNets) {
  // The length of 20000 divided by 100 gives the 200 expected below.
  item_t& route = board.track(net, {0, 0}, {20000, 0});
  item_t& crossed = board.track(other, {5000, -900}, {5000, 900});
  board.start(net);
  addRouteCostToNet(board.router.search, {&route});
  EXPECT_EQ(net.priority, 200) << "a hundredth of the length";

  crossed.fixState = fix_state_t::unfixed;
  // The tracks cross at 5000,0. Both nets are marked failed and raised in priority, but the error
  // mark is checked on the route's own item.
  EXPECT_TRUE(markRouteConflicts(board.router.search, {&route}, nullptr, nullptr));
  EXPECT_GT(net.priority, 200);
  EXPECT_GT(other.priority, 0);
  EXPECT_TRUE(net.failed && other.failed && route.errorMark);

  // A net that is routed later in the pass moves away by itself.
  const int32_t priority = other.priority;
  other.selected = true;
  // With other selected, this option decides whether the crossing is reported at all. In both
  // settings the priority of other must stay as it was, which the last check covers for the two
  // calls together.
  design.options.errors = true;
  EXPECT_FALSE(markRouteConflicts(board.router.search, {&route}, nullptr, nullptr));
  design.options.errors = false;
  EXPECT_TRUE(markRouteConflicts(board.router.search, {&route}, nullptr, nullptr));
  EXPECT_EQ(other.priority, priority);
}

// A route of three tracks between two pads.
struct CornerTidy : PathItems {
  std::vector<item_t*> route;

  // Links the chain from pad to pad and then starts the search on the net, so a test can tidy at
  // once. A further call replaces route, but nothing here takes away the tracks made before.
  void makeRoute(point_t a, point_t b, point_t end) {
    pad_item_t &from = board.pad(net, {0, 0}), &to = board.pad(net, end);
    from.sides = to.sides = ALL_SIDES;
    route = {&board.track(net, {0, 0}, a), &board.track(net, a, b), &board.track(net, b, end)};
    board.link({&from, route[0], route[1], route[2], &to});
    board.start(net);
  }
};

TEST_F(CornerTidy, LetsNeighboursMeetInPlaceOfAShortTrack) {
  // The last track lies on y = x - 980, which meets the level track's line at 980,0. The first
  // track is shortened from 1000 to 980, the last is drawn back to the same point, and the short
  // one drops out of route.
  makeRoute({1000, 0}, {1040, 60}, {2040, 1060});
  tidyRouteCorners(board.router.search, route);
  ASSERT_EQ(route.size(), 2u);
  EXPECT_EQ(itemCentreLine(*route[0]), (line_t{{0, 0}, {980, 0}}));
  EXPECT_EQ(itemCentreLine(*route[1]), (line_t{{980, 0}, {2040, 1060}}));
  EXPECT_EQ(netFaults(net), "");
}

TEST_F(CornerTidy, LeavesTheRestAlone) {
  // Compares item pointers, so true means the same items in the same order.
  const auto staysAsItIs = [&] {
    const std::vector<item_t*> before = route;
    tidyRouteCorners(board.router.search, route);
    return route == before;
  };
  EXPECT_TRUE(staysAsItIs()) << "an empty route";
  // The level and upright lines would meet at 1040,0, yet here the short track is kept.
  makeRoute({1000, 0}, {1040, 60}, {1040, 2000});
  EXPECT_TRUE(staysAsItIs()) << "both neighbours are straight";
  // These points are tidied in the test above, so the fix state is what has to hold the route
  // back.
  makeRoute({1000, 0}, {1040, 60}, {2040, 1060});
  route[2]->fixState = fix_state_t::preroute;
  EXPECT_TRUE(staysAsItIs()) << "a neighbour is not loose";
  // The neighbour is made loose again so that only the short track's own state counts in the last
  // check.
  route[2]->fixState = fix_state_t::unfixed;
  route[1]->fixState = fix_state_t::preroute;
  EXPECT_TRUE(staysAsItIs()) << "the short track itself was merged with one that stays";
}

}  // namespace
}  // namespace kavit
