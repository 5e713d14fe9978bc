/*
 * Checks the open connections that join the separate pieces of a net. Most tests place copper, let
 * the board connect it and compare where the connections run, while netFaults looks for damage to
 * contacts and groups. Fixed layouts cover areas, bond wires, ordered pins and changes to an
 * existing set. Random boards are compared with a plain search over all pairs of nodes, or checked
 * for the number of connections. Costs, their comparison and the text dump are tested directly on
 * nodes read from a net or made by hand.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <set>
#include <tuple>

#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/items/item_geometry.h"
#include "design/ratsnest/connections.h"
#include "design/ratsnest/cost.h"
#include "design/ratsnest/dump.h"
#include "design/ratsnest/spanning.h"
#include "support/scratch_directory.h"
#include "support/test_seed.h"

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
    // The smaller end by x, then y, goes first: a connection stored from (3000, 0) to (1000, 0) is
    // listed as 1000, 0, 3000, 0. Expected sets have to be written the same way round.
    if (std::tie(q.x, q.y) < std::tie(p.x, p.y)) std::swap(p, q);
    lines.emplace(p.x, p.y, q.x, q.y);
  }
  // A set would silently swallow a second connection between the same two points.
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
  // The straight distance is the root of 49 + 81, about 11.4, and of the three modes only daisy
  // gives it, without the fraction.
  EXPECT_EQ(minconCost(ratsnest_mode_t::daisy, a, b), 11);

  a.position = {MINCOORD, MINCOORD};
  b.position = {MAXCOORD, MAXCOORD};
  // The distance does not fit the cost type. If it wrapped round to a negative number, the
  // farthest pair would look like the cheapest.
  EXPECT_EQ(minconCost(ratsnest_mode_t::reconnect, a, b), std::numeric_limits<int32_t>::max());
  EXPECT_EQ(minconCost(ratsnest_mode_t::daisy, a, b), std::numeric_limits<int32_t>::max());

  b = {.item = &board.pad(net, {0, 0}, spanOf(3, 3))};
  // With both nodes in one place, distance has no say and only the missing common layer can decide
  // the cost.
  a.position = b.position;
  EXPECT_EQ(minconCost(ratsnest_mode_t::reconnect, a, b), NO_COMMON_LAYER);
}

TEST_F(ratsnest_test_t, EachCriterionDecidesWhenThoseBeforeItAreEqual) {
  const auto at = [](coord_t x, coord_t y) { return ratsnest_node_t{.position = {x, y}, .pin = true}; };
  ratsnest_node_t pin = at(0, 0), bonded = pin, through = pin, end = pin;
  bonded.terminal = false;
  through.through = true;
  end.pin = false;
  // The first pair of each row has to win. In the upper rows it would lose by a later criterion:
  // "terminals" wins at cost 9 against 1, and with a through node that counts against it in the
  // next row. In "low" both pairs begin at x = 4, so their lowest points, 2 and 3, decide.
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
    // Swapping the pairs must turn the result round, and swapping the ends within a pair must not
    // matter. Sorting links relies on both.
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
  // Three pieces need two connections, here 10000 and 20000 long. From the loose end at (30000,
  // 1000) it would be about 21932 to the pad at (10000, 10000) and 30017 to the one at (0, 0).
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
  // Compares pointers and their order, so a refresh without need must leave the very same items in
  // place.
  EXPECT_EQ(net.connections, before);

  // The middle one makes a detour.
  item_t* middle = *std::ranges::find_if(before, [](const item_t* c) { return c->box.ur.x == 3000; });
  removeAndDeleteItem(board.design, middle);
  // The order of the list is not fixed, so the remaining two are found by leaving out the middle
  // one. Left and right mean their places in the list, not on the board.
  item_t *left = before[0] == middle ? before[1] : before[0],
         *right = before[2] == middle ? before[1] : before[2];
  item_t *first = left->start.first(), *last = right->end.first();
  if (first->box.ur.x > 5000) std::swap(first, last);
  // An item's start contacts lead to its parent. The piece that holds this pad is turned round
  // first, so that the pad is on top and can hang from the new connection.
  rerootAtItem(board.design, *last);
  addItemToDesign(board.design, *createConnectionItem(board.design, first, last));
  net.connectionsStale = true;
  refreshNetConnections(board.design, net);
  EXPECT_EQ(connectionsOf(net), shortest);
  // Both must still be the same items: only the detour is replaced, not the whole set.
  EXPECT_EQ(std::ranges::count(net.connections, left) + std::ranges::count(net.connections, right), 2);
  EXPECT_FALSE(net.connectionsStale);
  EXPECT_EQ(netFaults(net), "");
}

// Connections and copper together join everything, and no better set does.
TEST_F(ratsnest_test_t, NoSetIsShorter) {
  std::mt19937 random(testSeed(5));
  for (int round = 0; round < 40; ++round) {
    board_fixture_t strewn("XYX");
    net_t& mixed = strewn.net("A");
    // A set, because random places repeat and two pads in one spot would make the comparison
    // ambiguous.
    std::set<std::pair<coord_t, coord_t>> places;
    const int pads = 2 + static_cast<int>(random() % 60);
    for (int i = 0; i < pads; ++i)
      places.emplace(static_cast<coord_t>(random() % 20) * 1000, static_cast<coord_t>(random() % 20) * 1000);
    for (const auto& [x, y] : places) {
      strewn.pad(mixed, {x, y});
      if (random() % 4 == 0 && places.count({x + 2000, y})) strewn.track(mixed, {x, y}, {x + 2000, y});
    }
    strewn.connect();
    ASSERT_EQ(netFaults(mixed), "");

    const ratsnest_t ratsnest = readNet(strewn.design, mixed, ratsnest_mode_t::minimum);
    std::vector<ratsnest_link_t> links;
    // Takes each pair of nodes once, without pairing a node with itself.
    for (int a = 0; a < ratsnest.size(); ++a)
      for (int b = 0; b < a; ++b) links.push_back({a, b});
    // The same comparison as in the code under test, with its rules for equal costs. On a grid
    // many distances are equal, and without those rules two sets of the same length could differ.
    std::ranges::sort(links, [&](ratsnest_link_t p, ratsnest_link_t q) {
      const auto cost = [&](ratsnest_link_t link) {
        return minconCost(ratsnest.mode, ratsnest[link.a], ratsnest[link.b]);
      };
      return minconCompare(ratsnest[p.a], ratsnest[p.b], cost(p), ratsnest[q.a], ratsnest[q.b], cost(q)) < 0;
    });
    joined_nodes_t joined(ratsnest);
    // Goes through the links from best to worst and keeps one only if it joins two pieces that
    // were still apart. The nodes start out joined where copper already joins them, so only the
    // missing links remain.
    std::erase_if(links, [&](ratsnest_link_t link) { return !joined.join(link.a, link.b); });
    line_set_t shortest;
    for (const ratsnest_link_t link : links) {
      const auto [p, q] = std::minmax({link.a, link.b}, [&](int a, int b) {
        const point_t at = ratsnest[a].position, to = ratsnest[b].position;
        return std::tie(at.x, at.y) < std::tie(to.x, to.y);
      });
      shortest.emplace(ratsnest[p].position.x, ratsnest[p].position.y, ratsnest[q].position.x,
                       ratsnest[q].position.y);
    }
    ASSERT_EQ(connectionsOf(mixed), shortest) << "round " << round;
  }
}

// --- Copper areas and bond wires ---

TEST_F(ratsnest_test_t, PlanesAreReachedWhereTheyAreNearest) {
  board.area(item_kind_t::power_plane, net, {{0, 0}, {1000000, 1000000}}, spanOf(2, 2),
             {{{400000, 400000}, {800000, 800000}}});
  const layer_span_t top = spanOf(1, 1);
  board.pad(net, {100000, 200000}, top);   // over the plane
  board.pad(net, {450000, 600000}, top);   // over its cut-out
  board.pad(net, {2000000, 500000}, top);  // beside it: these two share a junction
  board.pad(net, {2000000, 700000}, top);
  board.connect();
  // The pad over the plane gets a connection of no length. The one in the cut-out goes 50000 to
  // the edge at x = 400000. The two outside are 200000 apart but 1000000 from the plane, so only
  // one of them leads there.
  const line_set_t expected{{100000, 200000, 100000, 200000},
                            {400000, 600000, 450000, 600000},
                            {1000000, 700000, 2000000, 700000},
                            {2000000, 500000, 2000000, 700000}};
  EXPECT_EQ(connectionsOf(net), expected);
  EXPECT_EQ(netFaults(net), "");
  const auto count = [&] { return itemsOf(net).size(); };
  const size_t before = count();
  // The plane and four pads, three junctions on the plane, and four connections.
  EXPECT_EQ(before, 5u + 3u + 4u);  // only the junctions that are needed
  refreshNetConnections(board.design, net);
  EXPECT_EQ(connectionsOf(net), expected);
  EXPECT_EQ(count(), before);
}

TEST_F(ratsnest_test_t, AConnectionThatTakesOverFromASelectedOneIsSelected) {
  pad_item_t& pad = board.pad(net, {0, 0});
  board.pad(net, {9000, 0});
  board.pad(net, {9000, 9000});
  board.connect();
  // Only what hangs on the pad is selected. After the move its nearest neighbour is the pad at
  // (9000, 9000), so a different connection has to take over the selection.
  for (item_t* connection : listContacts(pad)) connection->selected = true;
  moveItemToPoint(board.design, pad, {9000, 12000});
  refreshNetConnections(board.design, net);
  for (const item_t* connection : net.connections)
    EXPECT_EQ(connection->selected, contactSide(*connection, pad) != NOT_ATTACHED);
}

TEST_F(ratsnest_test_t, CopperWithoutTerminalsGetsOne) {
  board.copper(net, {{5000, 5000}, {9000, 9000}});
  board.copper(net, {{20000, 5000}, {29000, 9000}});
  board.connect();
  // Each area is represented by its lower left corner, so the connection is 15000 long although
  // the gap between the areas is 11000.
  EXPECT_EQ(connectionsOf(net), (line_set_t{{5000, 5000, 20000, 5000}}));
  EXPECT_EQ(netFaults(net), "");
}

TEST(Ratsnest, BondedPinsLeaveConnectionsToTheirBondPads) {
  board_fixture_t board("XYB");
  net_t& net = board.net("A");
  pad_item_t& die = board.pad(net, {10000, 0}, spanOf(3, 3));
  const pad_definition_t& definition = board.roundPad(100);
  pad_item_t& bondPad = *newPadItem(board.design, item_kind_t::bond_pad, net.groups, &definition, {0, 0},
                                    spanOf(1, 3), fix_state_t::unfixed);
  addPadStackShapes(board.design, bondPad, *definition.cache.front());
  addItemToDesign(board.design, bondPad);
  board.track(net, {0, 0}, {10000, 0}, 3);
  board.pad(net, {11000, 0}, spanOf(1, 1));
  board.connect();
  EXPECT_EQ(die.group, bondPad.group);
  // The die pad is only 1000 from the other pad, yet the connection starts at the bond pad, 11000
  // away, to which the wire on layer 3 leads.
  EXPECT_EQ(connectionsOf(net), (line_set_t{{0, 0, 11000, 0}}));
}

// --- Ordered nets ---

struct ordered_pin_t {
  coord_t x;
  const char *order = "", *branch = "";
  coord_t y = 0;
};

// Tracks are given in board units and run along y = 0, whereas connections are pairs of x in
// thousands, smaller x first.
struct ordered_case_t {
  const char* name;
  std::vector<ordered_pin_t> pins;
  std::vector<std::pair<coord_t, coord_t>> tracks;
  std::set<std::pair<coord_t, coord_t>> connections;
};

std::set<std::pair<coord_t, coord_t>> chainOf(const ordered_case_t& c) {
  board_fixture_t board("XYX");
  net_t& net = board.net("A");
  net.ordered = true;
  component_t& component = *board.design.components.emplace_back(std::make_unique<component_t>());
  for (const ordered_pin_t& pin : c.pins) {
    pad_item_t& pad = board.pad(net, {pin.x, pin.y});
    pin_info_t& info = *board.design.pinInfos.emplace_back(std::make_unique<pin_info_t>());
    info.order = pin.order;
    info.branch = pin.branch;
    pad.component = &component;
    // The index is taken before the pin is appended, so it is the place the pin is about to get.
    pad.pin = static_cast<int>(component.pins.size());
    component.pins.push_back({.pad = &pad, .net = &net, .info = &info});
  }
  for (const auto& [from, to] : c.tracks) board.track(net, {from, 0}, {to, 0});
  board.connect();
  EXPECT_EQ(netFaults(net), "") << c.name;
  std::set<std::pair<coord_t, coord_t>> chain;
  // Drops y, so a pair such as 0 and 0 stands for two pins above each other.
  for (const auto& [x1, y1, x2, y2] : connectionsOf(net)) chain.emplace(x1 / 1000, x2 / 1000);
  return chain;
}

TEST(Ratsnest, OrderedNetsAreJoinedInTheOrderOfTheirPins) {
  // As text, "10" would come before "2"; as numbers the pins run 3, 2, 1. Pins without an order
  // follow the numbered ones: 1, 9, then 4 and 2. With a track from 1 to 4, the group of 4 and 2
  // is entered at 4 and left at 2 for 9. In the opposite case, 9 leads to 2 first, because the
  // track leaves from 4.
  const ordered_case_t cases[] = {
      {"numbers count", {{1000, "10"}, {2000, "2"}, {3000, "1"}}, {}, {{2, 3}, {1, 2}}},
      {"the rest comes last", {{1000, "1"}, {2000}, {4000}, {9000, "2"}}, {}, {{1, 9}, {4, 9}, {2, 4}}},
      // From one pin to the nearest would lead to 2, 1, 0 and back to 6.
      {"the chain of a group is short",
       {{0, "1"}, {2000, "", "", 1000}, {1000, "", "", 3000}, {0, "", "", 4000}, {6000}},
       {},
       {{0, 0}, {0, 1}, {1, 2}, {2, 6}}},
      {"branches hang from the trunk's end",
       {{1000, "1"}, {5000, "2"}, {4000, "1", "a"}, {3000, "2", "a"}, {8000, "1", "b"}},
       {},
       {{1, 5}, {4, 5}, {3, 4}, {5, 8}}},
      {"branches without a trunk", {{1000, "", "a"}, {3000, "", "b"}, {6000, "", "c"}}, {}, {{1, 3}, {3, 6}}},
      {"copper into a group is its entry",
       {{1000, "1"}, {4000, "2"}, {2000, "2"}, {9000, "3"}},
       {{1000, 4000}},
       {{2, 4}, {2, 9}}},
      {"copper out of a group is its exit",
       {{9000, "1"}, {4000, "2"}, {2000, "2"}, {1000, "3"}},
       {{4000, 1000}},
       {{2, 9}, {2, 4}}},
      {"copper goes on from its nearer end", {{1000}, {5000}, {6000}}, {{5000, 1000}}, {{5, 6}}},
  };
  for (const ordered_case_t& c : cases) EXPECT_EQ(chainOf(c), c.connections) << c.name;
}

// Whatever lies on the board: one connection less than there are groups, whichever way they are found.
TEST(Ratsnest, EverySetJoinsTheWholeNet) {
  std::mt19937 random(testSeed(3));
  const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
  // Only 81 places, so items often touch, cross or coincide.
  const auto place = [&] { return point_t{below(9) * 1000, below(9) * 1000}; };
  for (int round = 0; round < 150; ++round) {
    board_fixture_t board("XYPB");
    net_t& net = board.net("A");
    net.ordered = round % 2 == 0;
    component_t& component = *board.design.components.emplace_back(std::make_unique<component_t>());
    component.pins.reserve(100);
    // The limit is drawn anew before each pass, so a board gets at least 8 and at most 47 items.
    for (int i = 0; i < 8 + below(40); ++i) {
      const point_t from = place(), to = place();
      const int layer = 1 + below(4);
      if (i % 3 == 0) {
        pad_item_t& pad = board.pad(net, from, spanOf(layer, layer));
        pin_info_t& info = *board.design.pinInfos.emplace_back(std::make_unique<pin_info_t>());
        if (below(3) > 0) info.order = std::to_string(below(4));
        if (below(4) == 0) info.branch = std::to_string(below(3));
        pad.component = &component;
        pad.pin = static_cast<int>(component.pins.size());
        component.pins.push_back({.pad = &pad, .net = &net, .info = &info});
      } else if (i % 3 == 1) {
        board.track(net, from, to, layer);
      } else if (below(2) == 0) {
        board.via(net, from);
      } else if (below(3) == 0) {
        const bool isPlane = below(2) == 0;
        // Planes go onto layer 3, the one marked P in the board's layers, and copper onto the
        // layer drawn.
        board.area(isPlane ? item_kind_t::power_plane : item_kind_t::copper, net,
                   {from, {from.x + 1500, from.y + 2500}}, spanOf(isPlane ? 3 : layer, isPlane ? 3 : layer));
      }
    }
    board.connect();
    // The modes run one after the other on the same net, so the later ones start from connections
    // that another mode has left.
    for (const ratsnest_mode_t mode :
         {ratsnest_mode_t::minimum, ratsnest_mode_t::daisy, ratsnest_mode_t::reconnect}) {
      if (net.groups->next) MINCON(board.design, mode, net);
      ASSERT_EQ(netFaults(net), "") << "round " << round;
      size_t groups = 0;
      for (const group_t* group = net.groups; group; group = group->next) ++groups;
      // Fewer would leave a group apart and more would close a loop.
      ASSERT_EQ(net.connections.size(), groups - 1) << "round " << round;
    }
  }
}

TEST_F(ratsnest_test_t, TheDumpIsBegunOnceAndThenGrows) {
  board.pad(net, {0, 0});
  board.pad(net, {1000, 0});
  board.connect();
  const scratch_directory_t scratch;
  scratch.write("dump.txt", "of another run");
  const ratsnest_t ratsnest = readNet(board.design, net, ratsnest_mode_t::minimum);
  ratsnest_dump_t dump(scratch.file("dump.txt"));
  dump.write(board.design, ratsnest, {}, "before tidy");
  dump.write(board.design, ratsnest, {{0, 1}}, "After mincon");
  const std::string text = scratch.read("dump.txt");
  // The header at position 0 shows that the text of the other run is gone. The second write must
  // then add to the file, or the first title would be missing.
  EXPECT_EQ(text.find("QZE MINCON DATA STRUCTURE DUMP\n\n-----"), 0u);
  const size_t first = text.find("`before tidy'"), second = text.find("`After mincon'");
  EXPECT_LT(first, second);
  EXPECT_NE(text.find("length          1000.0", first), text.npos);
  // The net's own connection is 1000 long, and the link passed to this write adds another 1000.
  EXPECT_NE(text.find("length          2000.0", second), text.npos);
  EXPECT_NE(text.find("\n00000001  NONE  ", second), text.npos) << "the group of all pins";
}

}  // namespace
}  // namespace kavit
