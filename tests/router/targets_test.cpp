/*
 * Checks which items a search takes as targets and how it estimates the remaining cost from a node
 * to the best of them. A board is connected, started and given a source by routeFrom; after
 * resetNodeStore, collectTargets gathers the targets and estimateToTarget writes the estimate and,
 * where there is one, the target into the node. The targets are gathered anew whenever the source,
 * the special target or a setting has changed. Results are compared with fixed numbers or with a
 * search through every target by itself.
 */
#include "router/search/targets.h"

#include <gtest/gtest.h>
#include <random>

#include "router/search/node_store.h"
#include "support/test_seed.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// Makes a node without extent that is open on all sides, so its opening adds nothing to the
// estimate. The cost given here is what has been spent so far, and the estimate includes it.
search_node_t pointNode(point_t at, int layer, int32_t cost = 0) {
  search_node_t node;
  node.box = {at, at};
  node.entry = at;
  node.layer = static_cast<layer_t>(layer);
  node.openSides = ALL_SIDES;
  node.cost = cost;
  return node;
}

TEST(Targets, OnlyPendingGroupsCountAndTheSpecialTargetAlone) {
  router_fixture_t board;
  net_t& net = board.net("A");
  pad_item_t& source = board.pad(net, {0, 0});
  pad_item_t& near = board.pad(net, {10000, 0});
  pad_item_t& far = board.pad(net, {90000, 0});
  board.connect();
  // This group has no pin, only a junction as its root. It is made after connect(), which has
  // already grouped the pads.
  group_t* end = newGroup(net);  // of a way that is routed by hand
  item_t& junction = *(end->root = &board.junction(net, {5000, 0}));
  board.start(net);
  router_t& router = board.router;
  resetNodeStore(router.search, 22);
  search_node_t node = pointNode({1000, 0}, 1, 70);

  // Before routeFrom nothing is pending. Without a target the estimate is just the cost of the
  // node, 70, and the target stays null.
  EXPECT_FALSE(collectTargets(router.search));
  estimateToTarget(router.search, node);
  EXPECT_EQ(node.estimate, 70);
  EXPECT_EQ(node.target, nullptr);

  board.routeFrom(source);
  EXPECT_TRUE(collectTargets(router.search));
  estimateToTarget(router.search, node);
  ASSERT_NE(node.target, nullptr);
  // The junction at x 5000 is closer to the node at 1000 than this pad at 10000, so choosing the
  // pad shows that the group of the junction does not count.
  EXPECT_EQ(node.target->item, &near);

  // A special target replaces all others: once a pad that is farther than its rival, once the
  // junction that was passed over before.
  for (item_t* special : {static_cast<item_t*>(&far), &junction}) {
    router.search.specialTarget = special;
    EXPECT_TRUE(collectTargets(router.search));
    estimateToTarget(router.search, node);
    ASSERT_NE(node.target, nullptr);
    EXPECT_EQ(node.target->item, special);
  }
  router.search.specialTarget = nullptr;

  // Two pads are still to be reached, which is more than the limit. The result is true all the
  // same, as false would mean that there is nothing to search for.
  router.settings.targetLimit = 1;  // too many targets: no estimate, but a search
  EXPECT_TRUE(collectTargets(router.search));
  estimateToTarget(router.search, node);
  EXPECT_EQ(node.estimate, 70);
}

// Targets that are looked at alone tell the least estimate without any short cut.
TEST(Targets, ShortCutsNeverMissTheBestTarget) {
  router_fixture_t board("XYAUPX");
  board.design.rules.blindVias = true;
  net_t& net = board.net("A");
  net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(200));
  std::mt19937 random(testSeed(3));
  // Gives 0 to limit - 1, so the limit has to be positive.
  const auto below = [&](coord_t limit) { return static_cast<coord_t>(random() % unsigned(limit)); };
  const auto somewhere = [&] { return point_t{below(4000000), below(4000000)}; };
  pad_item_t& source = board.pad(net, {-10000, -10000});
  std::vector<item_t*> items;
  for (int i = 0; i < 40; ++i) {
    const int layer = 1 + below(6);
    // The second layer is drawn independently of the first, so it may be the same, above or below.
    items.push_back(&board.pad(net, somewhere(), spanOf(layer, 1 + below(6))));
    const point_t start = somewhere();
    items.push_back(&board.track(net, start, {start.x + 1000 + below(100000), start.y}, layer));
  }
  board.connect();
  board.start(net);
  board.routeFrom(source);
  router_t& router = board.router;

  std::vector<search_node_t> nodes;
  for (int i = 0; i < 300; ++i) {
    search_node_t node = pointNode(somewhere(), 1 + below(6), below(1000000));
    node.kind = below(3) == 0 ? node_kind_t::viaArea : node_kind_t::space;
    node.box.ur = {node.box.ll.x + below(3000), node.box.ll.y + below(3000)};
    // Any mix of the four sides from 0 to 15. With 0 the node is open nowhere and reaches no
    // target.
    node.openSides = static_cast<uint8_t>(below(16));
    nodes.push_back(node);
  }
  resetNodeStore(router.search, 22);
  // Holds the smallest estimate for each node over all items, each taken alone as the special
  // target. This is the reference for the runs with all targets together.
  std::vector<int32_t> least(nodes.size(), INFINITE_COST);
  for (item_t* item : items) {
    router.search.specialTarget = item;
    collectTargets(router.search);
    for (size_t i = 0; i < nodes.size(); ++i) {
      estimateToTarget(router.search, nodes[i]);
      least[i] = std::min(least[i], nodes[i].estimate);
    }
  }
  router.search.specialTarget = nullptr;
  int reachable = 0;
  // The 80 targets are above the first threshold and below the second, so both sides of it are
  // tried.
  for (const int threshold : {1, 1000}) {
    router.settings.targetTreeThreshold = threshold;
    collectTargets(router.search);
    for (const int32_t bound : {INFINITE_COST, 1500000}) {
      router.search.store->bound = bound;
      for (size_t i = 0; i < nodes.size(); ++i) {
        estimateToTarget(router.search, nodes[i]);
        // Up to the bound the estimate has to be exact. Beyond it the search may stop early, so it
        // is enough that the result is above the bound, too.
        if (least[i] <= bound)
          EXPECT_EQ(nodes[i].estimate, least[i]) << i << " threshold " << threshold << " bound " << bound;
        else
          EXPECT_GT(nodes[i].estimate, bound);
        reachable += least[i] < bound;
      }
    }
  }
  // Guards against an empty test: if hardly any node reached a target within the bound, the
  // comparisons above would prove little.
  EXPECT_GT(reachable, 300);
}

// The box starts at the origin, so boxSize is also its upper right corner. openSides is a mask of
// sides, and 0 stands for none.
struct estimate_case_t {
  const char* what;
  int openSides;
  point_t boxSize;
  int32_t expected;
};

// A node at the origin and a pad 10000 to the right. Half a track is 50, a whole one needs 100 in between.
TEST(Targets, NodesPayForOpeningAwayFromTheTarget) {
  router_fixture_t board;
  net_t& net = board.net("A");
  pad_item_t& source = board.pad(net, {-20000, 0});
  board.pad(net, {10000, 0});
  board.connect();
  board.start(net);
  board.routeFrom(source);
  board.router.costs.estimateFloor = 7;
  board.router.costs.wrongWayPercent = 300;
  resetNodeStore(board.router.search, 22);
  collectTargets(board.router.search);
  // Opening away from the pad costs half a track, 10000 + 50. An opening of 50 is less than the
  // 100 a track needs and costs the same 50, though it faces the pad. An opening across the way
  // adds nothing, and a node without one can never arrive.
  for (const auto& [what, sides, size, expected] : {
           estimate_case_t{"towards it", RIGHT, {0, 200}, 10000},
           estimate_case_t{"away from it", LEFT, {0, 200}, 10050},
           estimate_case_t{"to both sides", LEFT_RIGHT, {0, 200}, 10000},
           estimate_case_t{"across the way", BOTTOM, {0, 200}, 10000},
           estimate_case_t{"nowhere", 0, {0, 200}, INFINITE_COST},
           estimate_case_t{"too narrow for the track", RIGHT, {0, 50}, 10050},
       }) {
    search_node_t node = pointNode({0, 0}, 1);
    node.box.ur = size;
    node.openSides = static_cast<uint8_t>(sides);
    estimateToTarget(board.router.search, node);
    EXPECT_EQ(node.estimate, expected) << what;
  }
}

}  // namespace
}  // namespace kavit
