// The search on one layer against a flood of every grid point.
#include <deque>
#include <gtest/gtest.h>
#include <random>
#include <sstream>

#include "geometry/coordinate.h"
#include "router/search/best_first_search.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"
#include "support/test_seed.h"

#include "router_fixture.h"

namespace kavit {
namespace {

constexpr int SIZE = 40;  // grid lines
constexpr coord_t GRID = board_fixture_t::GRID, HALF_WIDTH = board_fixture_t::WIDTH / 2;

// Two pads to be joined among copper of another net, walled in.
struct maze_t {
  router_fixture_t board{"U"};
  net_t &net = board.net("A"), &other = board.net("B");
  pad_item_t* pads[2];
  std::vector<box_t> keepOuts;  // with their spacing

  // Equal seeds give equal boards within a run, because the numbers are drawn from one generator
  // in a fixed order. An added or moved draw changes the boards, and with them the counts expected
  // below.
  explicit maze_t(unsigned seed) {
    std::mt19937 random(testSeed(seed));
    const auto upTo = [&](int limit) {
      return static_cast<int>(random() % static_cast<unsigned>(limit + 1));
    };
    const point_t ends[] = {{(2 + upTo(15)) * GRID, (2 + upTo(SIZE - 4)) * GRID},
                            {(22 + upTo(16)) * GRID, (2 + upTo(SIZE - 4)) * GRID}};
    for (int i = 0; i < 2; ++i) pads[i] = &board.pad(net, ends[i], {}, HALF_WIDTH);
    constexpr coord_t edge = SIZE * GRID;
    for (const box_t& wall : {box_t{{-100, -100}, {0, edge}}, box_t{{0, -100}, {edge, 0}},
                              box_t{{edge, 0}, {edge + 100, edge}}, box_t{{0, edge}, {edge, edge + 100}}})
      add(wall);
    for (int i = 0; i < 70; ++i) {
      // Corners and sizes are multiples of 50, half a grid step, so a gap can be just as wide as a
      // track needs.
      const point_t corner{upTo(2 * SIZE) * 50, upTo(2 * SIZE) * 50};
      const coord_t length = (1 + upTo(upTo(1) ? 2 : 25)) * 50, width = (1 + upTo(2)) * 50;
      const bool lies = upTo(1);
      const box_t box{corner, {corner.x + (lies ? length : width), corner.y + (lies ? width : length)}};
      const box_t keepOut = grownBox(box, board_fixture_t::SPACING);
      // Copper that would come nearer to a pad than the spacing is left out; exactly at the
      // spacing it stays.
      if (boxesOverlapStrictly(keepOut, boxAround(ends[0], HALF_WIDTH)) ||
          boxesOverlapStrictly(keepOut, boxAround(ends[1], HALF_WIDTH)))
        continue;
      add(box);
    }
    board.connect();
    board.design.options.vias = false;
    board.design.options.angle = 90;
    board.start(net);
    board.routeFrom(*pads[0]);
    collectTargets(board.router.search);
  }
  void add(const box_t& box) {
    board.copper(other, box);
    keepOuts.push_back(grownBox(box, board_fixture_t::SPACING));
  }

  bool isFree(point_t from, point_t to) const {
    // The boxes in keepOuts already include the spacing, so only half the track width is added
    // here. The overlap is strict: with copper ending at 0, the kept-out box ends at 100, and a
    // track centred at 150 just fits.
    const box_t track = grownBox(boxOfTwoPoints(from, to), HALF_WIDTH);
    return std::ranges::none_of(keepOuts, [&](const box_t& box) { return boxesOverlapStrictly(box, track); });
  }
  // Floods from the first pad, breadth first, and tests the whole of each grid step, not just its
  // end.
  bool hasWay() const {
    std::vector<bool> seen(SIZE * SIZE);
    std::deque<point_t> open{pads[0]->position};
    while (!open.empty()) {
      const point_t at = open.front();
      open.pop_front();
      if (at == pads[1]->position) return true;
      for (const point_t step : {point_t{GRID, 0}, {-GRID, 0}, {0, GRID}, {0, -GRID}}) {
        const point_t next{at.x + step.x, at.y + step.y};
        if (!isFree(at, next)) continue;
        const auto place = static_cast<size_t>(next.y / GRID * SIZE + next.x / GRID);
        if (!seen[place]) open.push_back(next);
        seen[place] = true;
      }
    }
    return false;
  }
  std::string regions() const {
    std::ostringstream text;
    // The order of the visit goes into the text, so equal texts mean the same regions in the same
    // order.
    board.router.search.store->markers.tree().visit(WHOLE_RANGE, {0, 255}, [&](const item_part_t& region) {
      text << region.box.ll.x << ' ' << region.box.ll.y << ' ' << region.box.ur.x << ' ' << region.box.ur.y
           << '\n';
      return false;
    });
    return text.str();
  }
};

TEST(Search, FindsAWayExactlyWhereThereIsOne) {
  int ways = 0, missed = 0;
  for (unsigned seed = 1; seed <= 400; ++seed) {
    maze_t maze(seed);
    const route_result_t result = exploreWays(maze.board.router.search, *maze.pads[0]->group, 22);
    const bool found = !reachedTargets(maze.board.router.search).empty();
    const bool hasWay = maze.hasWay();
    ASSERT_LE(found, hasWay) << "board " << seed;
    missed += hasWay && !found;
    EXPECT_TRUE(found || result == route_result_t::exhausted) << "board " << seed;
    ways += found;
    // Nothing that was explored lies on copper.
    maze.board.router.search.store->markers.tree().visit(
        WHOLE_RANGE, {0, 255}, [&](const item_part_t& region) {
          for (const box_t& keepOut : maze.keepOuts)
            EXPECT_FALSE(boxesOverlapStrictly(keepOut, region.box)) << "board " << seed;
          return false;
        });
  }
  // One of thousands of ways, just as wide as the track, is missed from one end.
  EXPECT_LE(missed, beginsAsAlways() ? 0 : 4);
  if (!beginsAsAlways()) return;
  // Both outcomes must be frequent among the 400 boards, or the comparison with the flood would
  // prove little.
  EXPECT_GT(ways, 100);
  EXPECT_LT(ways, 300);
}

TEST(Search, ExploresTheSameRegionsEveryTime) {
  maze_t first(7), second(7);
  for (maze_t* maze : {&first, &second}) exploreWays(maze->board.router.search, *maze->pads[0]->group, 22);
  EXPECT_FALSE(first.regions().empty());
  EXPECT_EQ(first.regions(), second.regions());
  exploreWays(second.board.router.search, *second.pads[0]->group,
              22);  // nothing is left of the search before
  EXPECT_EQ(first.regions(), second.regions());
}

TEST(Search, TellsWhyItEnded) {
  router_fixture_t board{"U"};
  net_t& net = board.net("A");
  pad_item_t &source = board.pad(net, {0, 0}), &target = board.pad(net, {9000, 0});
  board.pad(board.net("B"), {5000, 3000});
  board.connect();
  board.start(net);
  board.routeFrom(source);
  collectTargets(board.router.search);

  // The search ends as exhausted even though it reached the target, so success is read from
  // reachedTargets and not from the result.
  EXPECT_EQ(exploreWays(board.router.search, *source.group, 13), route_result_t::exhausted);
  ASSERT_EQ(reachedTargets(board.router.search).size(), 1u);
  EXPECT_EQ(reachedTargets(board.router.search).front()->marker->item, &target);

  // A way that turned out to be none is not found again, but others are.
  const search_node_t deadEnd = *reachedTargets(board.router.search).front();
  barNode(board.router.search, deadEnd, {});
  exploreWays(board.router.search, *source.group, 13);
  ASSERT_FALSE(reachedTargets(board.router.search).empty());
  EXPECT_NE(reachedTargets(board.router.search).front()->box, deadEnd.box);
  // The end of a track at an angle is barred itself when it leads nowhere else either.
  search_node_t before = deadEnd, other = deadEnd;
  // Both bars below name this same node as the one before. After the first it can still be pushed;
  // the second comes from a node with a different box, and from then on pushing it fails.
  before.kind = node_kind_t::diagonalEnd;
  other.box = {};
  barNode(board.router.search, deadEnd, before);
  EXPECT_TRUE(pushSearchNode(board.router.search, before, true));
  barNode(board.router.search, other, before);
  EXPECT_FALSE(pushSearchNode(board.router.search, before, true));
  board.router.search.store->barred.clear();

  board.router.search.nodeBudget = 20;  // a limit of one node
  board.pad(board.net("B"), {4000, 0});
  EXPECT_EQ(exploreWays(board.router.search, *source.group, 13), route_result_t::retry);

  board.router.search.nodeBudget = 16000;
  // Copper of another net over the source pad gives givenUp, unlike a spent budget (retry) or a
  // search with nowhere left to look (exhausted).
  board.track(board.net("B"), {0, 0}, {0, 500});  // on the pad itself
  EXPECT_EQ(exploreWays(board.router.search, *source.group, 22), route_result_t::givenUp);
}

TEST(Search, LooksForNoWayDearerThanAllowed) {
  router_fixture_t board{"U"};
  net_t& net = board.net("A");
  pad_item_t& source = board.pad(net, {0, 0});
  board.pad(net, {9000, 0});
  board.connect();
  board.start(net);
  board.routeFrom(source);
  collectTargets(board.router.search);
  exploreWays(board.router.search, *source.group, 22);
  const int32_t cost = searchBound(board.router.search);
  ASSERT_GT(cost, 1);
  ASSERT_LT(cost, INFINITE_COST);

  // With the limit one above the cost just found, the target is reached again; with one below,
  // none is. The cost must be above 1, or the lower limit would fall to zero.
  for (const int spare : {1, -1}) {
    board.router.costs.mostForWay = cost + spare;
    exploreWays(board.router.search, *source.group, 22);
    EXPECT_EQ(reachedTargets(board.router.search).empty(), spare < 0);
  }
}

}  // namespace
}  // namespace kavit
