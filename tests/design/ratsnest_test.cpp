#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <set>
#include <tuple>

#include "design/items/delete_item.h"
#include "design/items/item_geometry.h"
#include "design/items/reroot.h"
#include "design/ratsnest/connections.h"
#include "design/ratsnest/cost.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

using line_set_t = std::set<std::tuple<coord_t, coord_t, coord_t, coord_t>>;

// Where the open connections run, whichever way round they are stored.
line_set_t connectionsOf(const net_t& net) {
  line_set_t lines;
  for (const item_t* connection : net.connections) {
    auto [p, q] = itemEndPoints(*connection);
    if (std::tie(q.x, q.y) < std::tie(p.x, p.y)) std::swap(p, q);
    lines.emplace(p.x, p.y, q.x, q.y);
  }
  EXPECT_EQ(lines.size(), net.connections.size());
  return lines;
}

struct ratsnest_test_t : testing::Test {
  board_fixture_t board{"XYX"};
  net_t& net = board.net("A");
};

TEST_F(ratsnest_test_t, CostsFollowTheModeAndSaturate) {
  ratsnest_node_t a{.item = &board.pad(net, {0, 0}, spanOf(1, 2))};
  ratsnest_node_t b{.item = &board.pad(net, {7, 9}, spanOf(2, 3)), .position = {7, 9}};
  EXPECT_EQ(minconCost(ratsnest_mode_t::minimum, a, b), 3);
  EXPECT_EQ(minconCost(ratsnest_mode_t::reconnect, a, b), 14);
  EXPECT_EQ(minconCost(ratsnest_mode_t::daisy, a, b), 11);

  a.position = {MINCOORD, MINCOORD};
  b.position = {MAXCOORD, MAXCOORD};
  EXPECT_EQ(minconCost(ratsnest_mode_t::reconnect, a, b), std::numeric_limits<int32_t>::max());
  EXPECT_EQ(minconCost(ratsnest_mode_t::daisy, a, b), std::numeric_limits<int32_t>::max());

  b = {.item = &board.pad(net, {0, 0}, spanOf(3, 3))};
  a.position = b.position;
  EXPECT_EQ(minconCost(ratsnest_mode_t::reconnect, a, b), NO_COMMON_LAYER);
}

TEST_F(ratsnest_test_t, EachCriterionDecidesWhenThoseBeforeItAreEqual) {
  const auto at = [](coord_t x, coord_t y) { return ratsnest_node_t{.position = {x, y}, .pin = true}; };
  ratsnest_node_t pin = at(0, 0), bonded = pin, through = pin, end = pin;
  bonded.terminal = false;
  through.through = true;
  end.pin = false;
  struct {
    const char* criterion;
    ratsnest_node_t a1, b1;
    int cost1;
    ratsnest_node_t a2, b2;
    int cost2;
  } cases[] = {
      {"terminals", pin, through, 9, pin, bonded, 1},
      {"through", pin, pin, 9, pin, through, 1},
      {"cost", pin, pin, 1, pin, end, 2},
      {"open ends", pin, end, 1, pin, pin, 1},
      {"left", at(4, 9), at(5, 9), 1, at(6, 0), at(5, 0), 1},
      {"low", at(4, 9), at(5, 2), 1, at(6, 3), at(4, 9), 1},
      {"slope", at(0, 0), at(4, 4), 1, at(0, 4), at(4, 0), 1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(minconCompare(c.a1, c.b1, c.cost1, c.a2, c.b2, c.cost2), -1) << c.criterion;
    EXPECT_EQ(minconCompare(c.b2, c.a2, c.cost2, c.b1, c.a1, c.cost1), 1) << c.criterion;
  }
}

TEST_F(ratsnest_test_t, CopperIsJoinedByTheShortestConnections) {
  //   P---P   P
  //           |
  //   P       J     the track's loose end is nearer than its pad
  board.pad(net, {0, 10000});
  board.pad(net, {10000, 10000});
  board.track(net, {0, 10000}, {10000, 10000});
  board.pad(net, {30000, 10000});
  board.track(net, {30000, 10000}, {30000, 1000}, 2);
  board.pad(net, {0, 0});
  board.connect();
  const line_set_t shortest{{0, 0, 0, 10000}, {10000, 10000, 30000, 10000}};
  EXPECT_EQ(connectionsOf(net), shortest);
  EXPECT_EQ(netFaults(net), "");
}

TEST_F(ratsnest_test_t, WhatIsStillWantedStaysAndAWorseSetIsReplaced) {
  for (const coord_t x : {0, 1000, 3000, 6000}) board.pad(net, {x, 0});
  board.connect();
  const line_set_t shortest{{0, 0, 1000, 0}, {1000, 0, 3000, 0}, {3000, 0, 6000, 0}};
  ASSERT_EQ(connectionsOf(net), shortest);
  const std::vector<item_t*> before = net.connections;
  refreshNetConnections(board.design, net);
  EXPECT_EQ(net.connections, before);

  // The middle one makes a detour.
  item_t* middle = *std::ranges::find_if(before, [](const item_t* c) { return c->box.ur.x == 3000; });
  removeAndDeleteItem(board.design, middle);
  item_t *left = before[0] == middle ? before[1] : before[0],
         *right = before[2] == middle ? before[1] : before[2];
  item_t *first = left->start.first(), *last = right->end.first();
  if (first->box.ur.x > 5000) std::swap(first, last);
  rerootAtItem(board.design, *last);
  addItemToDesign(board.design, *createConnectionItem(board.design, first, last));
  net.connectionsStale = true;
  refreshNetConnections(board.design, net);
  EXPECT_EQ(connectionsOf(net), shortest);
  EXPECT_EQ(std::ranges::count(net.connections, left) + std::ranges::count(net.connections, right), 2);
  EXPECT_FALSE(net.connectionsStale);
  EXPECT_EQ(netFaults(net), "");
}

}  // namespace
}  // namespace kavit
