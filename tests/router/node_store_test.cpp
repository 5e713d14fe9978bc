#include "router/search/node_store.h"

#include <gtest/gtest.h>

#include "router_fixture.h"

namespace kavit {
namespace {

class NodeStore : public testing::Test {
 protected:
  NodeStore() {
    board.start(board.net("A"));
    resetNodeStore(router.search, 22);
  }

  // The estimate is given, as if the nearest target were known.
  search_node_t node(coord_t x, int32_t estimate, int32_t cost = 0, node_kind_t kind = node_kind_t::space) {
    search_node_t made;
    made.box = {{x, 0}, {x, 1000}};
    made.entry = {x, 0};
    made.layer = 1;
    made.kind = kind;
    made.openSides = RIGHT;
    made.cost = cost;
    made.estimate = estimate;
    made.target = made.origin = &pad;
    return made;
  }
  search_node_t* push(search_node_t candidate, bool unconditional = false) {
    return pushSearchNode(router.search, candidate, unconditional);
  }

  router_fixture_t board;
  router_t& router = board.router;
  pad_item_t& pad = board.pad(board.net("A"), {0, 0});
};

// push() returns the stored node whether or not the offer wins, so the values have to tell the
// outcome. In these cases an open node gives way to a cheaper offer or to an equal one that is
// closed. A closed node gives way only if it has a marker and the cheaper offer is closed too and
// opens the same sides.
TEST_F(NodeStore, KeepsTheBetterOfTwoNodesOnOneRectangle) {
  struct {
    const char* what;
    int storedSides, offeredSides;
    bool storedClosed, storedMarker, offeredClosed;
    int32_t offeredEstimate;  // against 100
    bool replaced;
  } const cases[] = {
      {"open, cheaper", TOP, TOP, false, false, false, 90, true},
      {"open, as dear", TOP, TOP, false, false, false, 100, false},
      {"open, as dear but closed", TOP, TOP, false, false, true, 100, true},
      {"closed, cheaper", TOP, TOP, true, false, false, 90, false},
      {"closed with a region, cheaper but open", TOP, TOP, true, true, false, 90, false},
      {"closed with a region, cheaper and closed", TOP, TOP, true, true, true, 90, true},
      {"closed, fewer sides", TOP | LEFT, TOP, true, true, true, 90, false},
  };
  for (const auto& c : cases) {
    resetNodeStore(router.search, 22);
    search_node_t first = node(0, 100), second = node(0, c.offeredEstimate);
    first.box.ur = second.box.ur = {500, 500};
    first.openSides = static_cast<uint8_t>(c.storedSides);
    second.openSides = static_cast<uint8_t>(c.offeredSides);
    search_node_t* stored = push(first);
    search_marker_t& marker = *makeFloodMarker(router.search, first.box, 1);
    if (c.storedMarker) attachNodeToMarker(router.search, *stored, marker);
    stored->closed = c.storedClosed;
    second.closed = c.offeredClosed;
    EXPECT_EQ(push(second), stored) << c.what;
    // An open offer of 100 equals the stored node in both values, so the left side is true though
    // nothing was replaced; the second half of the right side allows for that case.
    EXPECT_EQ(stored->estimate == c.offeredEstimate && stored->closed == c.offeredClosed,
              c.replaced || (c.offeredEstimate == 100 && !c.offeredClosed))
        << c.what;
    // Replacing a node must not take it out of its marker.
    EXPECT_EQ(stored->marker, c.storedMarker ? &marker : nullptr) << c.what;
    EXPECT_EQ(storedNodes(router.search), 1) << c.what;
  }
}

TEST_F(NodeStore, OtherNodesOnTheSameRectangleStandBesideIt) {
  search_node_t first = node(0, 100);
  first.box.ur.x = 500;
  search_node_t seed = first, wider = first, onLayer2 = first;
  seed.kind = node_kind_t::seed;
  wider.openSides = RIGHT | TOP;  // more than the stored one can do
  onLayer2.layer = 2;
  std::vector<search_node_t*> stored;
  for (const search_node_t& other : {first, seed, wider, onLayer2}) stored.push_back(push(other));
  EXPECT_EQ(storedNodes(router.search), 4);
  // Two of them do what this one would: the older one is found.
  first.estimate = 90;
  EXPECT_EQ(push(first), stored[0]);
  discardSearchNode(router.search, stored[0]);
  // The wider node opens RIGHT as well, so it serves; the seed differs in kind and the last one in
  // layer.
  EXPECT_EQ(push(first), stored[2]);
  EXPECT_EQ(storedNodes(router.search), 3);
}

TEST_F(NodeStore, TheBestTargetBoundsWhatIsStored) {
  const auto reached = [&](coord_t x, int32_t estimate) {
    return push(node(x, estimate, estimate, node_kind_t::target));
  };
  router.settings.nodeMargin = 10;
  EXPECT_EQ(searchBound(router.search), INFINITE_COST);
  // The bound falls from 500 to 400 with the next target, and the dearer one leaves the list.
  // Equals stand side by side, and pushing the same one again adds none.
  search_node_t* dear = reached(0, 500);
  EXPECT_EQ(searchBound(router.search), 500);
  search_node_t* best = reached(1, 400);
  search_node_t* equal = reached(2, 400);
  reached(2, 400);  // again
  EXPECT_EQ(reachedTargets(router.search), (std::vector{best, equal}));
  EXPECT_NE(dear, nullptr);

  EXPECT_NE(push(node(10, 400, 400)), nullptr);
  EXPECT_EQ(push(node(11, 401)), nullptr);
  // Cost alone is enough to be refused: 401 is over the bound of 400 although the estimate is 300.
  EXPECT_EQ(push(node(12, 300, 401)), nullptr);
  EXPECT_NE(push(node(13, 900, 900), true), nullptr);
  board.design.options.contour = true;  // as good is not good enough
  EXPECT_EQ(push(node(14, 400)), nullptr);
  EXPECT_NE(push(node(14, 399)), nullptr);

  EXPECT_FALSE(searchShouldStop(router.search, node(0, 399)));
  EXPECT_TRUE(searchShouldStop(router.search, node(0, 400)));
  // nodeMargin is 10, so after ten more nodes the search ends even at 300, well under the bound.
  for (int i = 0; i < 10; ++i) push(node(100 + i, 300));
  EXPECT_TRUE(searchShouldStop(router.search, node(0, 300)));  // looked long enough for a better one
}

TEST_F(NodeStore, ATargetInItsDelayWindowIsPreferredToAnEquallyGoodOne) {
  router.search.delay.active = true;
  router.search.delay.minimum = 10;
  const auto reached = [&](coord_t x, int32_t estimate, double delay) {
    search_node_t target = node(x, estimate, estimate, node_kind_t::target);
    target.delayKey = delay;
    return push(target);
  };
  reached(0, 400, 5);
  // A delay equal to the minimum of 10 counts as in time, and 5 does not. That decides between
  // equal costs; a target at 300 still wins with a delay of 5.
  search_node_t* inTime = reached(1, 400, 10);
  EXPECT_EQ(reachedTargets(router.search), std::vector{inTime});
  search_node_t* cheaper = reached(2, 300, 5);
  EXPECT_EQ(reachedTargets(router.search), std::vector{cheaper});
}

TEST_F(NodeStore, AFullStoreStillTakesBetterWays) {
  router.search.nodeBudget = 3;
  for (int i = 0; i < 3; ++i) EXPECT_NE(push(node(i, 100)), nullptr);
  EXPECT_EQ(push(node(3, 50)), nullptr);
  // The store is full with three nodes, but x 2 is a rectangle it has, so the offer improves that
  // node and needs no room.
  search_node_t* better = push(node(2, 50));
  ASSERT_NE(better, nullptr);
  EXPECT_EQ(popBestNode(router.search), better);
  search_node_t inverted = node(9, 10);
  inverted.box.ur.x = 8;
  // Frees one place, so that the next refusal is due to the box, whose right edge at 8 lies left
  // of 9, and not to the limit.
  discardSearchNode(router.search, better);
  EXPECT_EQ(push(inverted), nullptr);
  EXPECT_NE(push(node(3, 50)), nullptr);
}

TEST_F(NodeStore, TheEffortLimitsTheNodes) {
  router.search.nodeBudget = 10000;
  // Modes 1 and 22 end one below the budget, and mode 5 leaves no room at all.
  for (const auto& [mode, limit] : {std::pair{1, 9999}, {13, 500}, {17, 1400}, {22, 9999}, {5, 0}}) {
    resetNodeStore(router.search, mode);
    EXPECT_EQ(router.search.store->nodeLimit, limit) << mode;
  }
}

TEST_F(NodeStore, FindsTheCheapestSeedOfAnItem) {
  const auto seed = [&](coord_t x, int32_t cost) {
    return push(node(x, cost, cost, node_kind_t::seed), true);
  };
  search_node_t* far = seed(5000, 0);
  search_node_t* near = seed(1000, 100);
  EXPECT_EQ(findCheapestSeed(router.search, node(0, 0)), nullptr);  // not in the order yet
  popBestNode(router.search);
  // `near` costs 100 more to start but lies 4000 closer to x 0; from x 5000 the far seed has
  // neither cost nor distance.
  EXPECT_EQ(findCheapestSeed(router.search, node(0, 0)), near);
  EXPECT_EQ(findCheapestSeed(router.search, node(5000, 0)), far);
  // 4100 to both: the first one in the order.
  EXPECT_EQ(findCheapestSeed(router.search, node(900, 0)), near);
  EXPECT_EQ(findCheapestSeed(router.search, node(3050, 0)), near->estimate < far->estimate ? near : far);
  search_node_t elsewhere = node(0, 0);
  elsewhere.layer = 2;
  EXPECT_EQ(findCheapestSeed(router.search, elsewhere), nullptr);
}

TEST_F(NodeStore, RegionsAreFoundUntilTheNextSearch) {
  const auto markersAt = [&](point_t at) {
    int count = 0;
    // The layer range {1, 1} leaves out the marker on layer 2, and the point lies on the edge of
    // the box, which counts as inside. The lambda returns false each time, since the count is
    // never negative.
    router.search.store->markers.tree().visit({at, at}, {1, 1}, [&](item_part_t&) { return ++count < 0; });
    return count;
  };
  for (int search = 0; search < 2; ++search) {
    search_marker_t& marker = *makeFloodMarker(router.search, {{0, 0}, {100, 100}}, 1);
    makeFloodMarker(router.search, {{0, 0}, {100, 100}}, 2);
    EXPECT_EQ(markersAt({100, 50}), 1);
    EXPECT_TRUE(marker.nodes.empty());

    search_node_t *right = push(node(0, 100)), *top = push(node(1, 100));
    top->openSides = TOP;
    attachNodeToMarker(router.search, *right, marker);
    router.costs.wrongWayPercent = 1000;  // tracks only run along their layer
    attachNodeToMarker(router.search, *top, marker);
    EXPECT_EQ(marker.nodes, std::vector{right});
    router.costs.wrongWayPercent = 200;
    attachNodeToMarker(router.search, *top, marker);
    // A discarded node also leaves the list of its marker, which would otherwise keep a pointer to
    // it.
    discardSearchNode(router.search, right);
    EXPECT_EQ(marker.nodes, std::vector{top});

    resetNodeStore(router.search, 22);
    EXPECT_EQ(markersAt({100, 50}), 0);
  }
}

}  // namespace
}  // namespace kavit
