/*
 * Builds small boards by hand, takes routing off them and checks what is left of the net. Pads,
 * tracks, vias and junctions go onto net "A", are grouped by `connect`, `link` or by hand, and
 * then an unroute, strip or delete call changes the net. The unroute and strip tests mostly ask
 * `netFaults` for an empty string and then compare the remaining connections and items. The last
 * test follows deleted items through nested `deferred_delete_t` brackets.
 */
#include "design/editing/unroute.h"

#include <gtest/gtest.h>

#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/dangling_routing.h"
#include "design/editing/delete_item.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

struct unroute_t : testing::Test {
  board_fixture_t board;
  design_t& design = board.design;
  net_t& net = board.net("A");

  // Keeps the order of `net.connections`, so a comparison with a literal list also fixes the order
  // in which connections were added to the net.
  std::vector<line_t> connections() const {
    std::vector<line_t> lines;
    for (const item_t* connection : net.connections) lines.push_back(itemEndPoints(*connection));
    return lines;
  }
  int count(item_kind_t kind) const {
    int found = 0;
    for (const item_t* item : itemsOf(net)) found += item->kind == kind;
    return found;
  }
};

TEST_F(unroute_t, AConnectionTakesThePlaceOfTheLastTrackBetweenTwoPads) {
  board.pad(net, {0, 0});
  board.pad(net, {2000, 0});
  item_t& straight = board.track(net, {0, 0}, {2000, 0});
  item_t& detour = board.track(net, {0, 0}, {2000, 0}, 2);
  board.connect();
  // The straight track still joins the two pads, so no connection is needed yet.
  unrouteItem(design, detour);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_TRUE(net.connections.empty());

  // `straight` is passed to `resolveReplacedItem` after its removal, so the bracket has to be open
  // before the unroute and last to the end of the test.
  const deferred_delete_t readable(design);
  unrouteItem(design, straight);
  EXPECT_EQ(netFaults(net), "");
  ASSERT_EQ(net.connections.size(), 1u);
  EXPECT_EQ(net.connections[0]->box, (box_t{{0, 0}, {2000, 0}}));
  EXPECT_EQ(resolveReplacedItem(&straight), net.connections[0]);
}

TEST_F(unroute_t, WhatLeadsOnFromEitherEndStaysWhenATrackWasTheRootOfTheNet) {
  board.track(net, {0, 0}, {1000, 0});
  item_t& middle = board.track(net, {1000, 0}, {1000, 1000});
  board.track(net, {1000, 1000}, {2000, 1000});
  board.connect();
  // Makes the track that is about to go the root, so the net has to find another one while its two
  // neighbours stay.
  rerootAtItem(design, middle);
  unrouteItem(design, middle);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(count(item_kind_t::x_track), 2);
}

TEST_F(unroute_t, AViaFallsApartIntoAJunctionOnEachLayer) {
  item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {2000, 0});
  item_t &over = board.track(net, {0, 0}, {1000, 0}), &under = board.track(net, {1000, 0}, {2000, 0}, 2);
  item_t& side = board.track(net, {1000, 0}, {1000, 500});
  item_t &via = board.via(net, {1000, 0}), &end = board.junction(net, {1000, 500});
  board.link({&left, &over, &via, &under, &right});
  board.link({&via, &side, &end});
  unrouteItem(design, via);
  EXPECT_EQ(netFaults(net), "");
  // The gap left by the via has no length: over and side still meet at (1000, 0) in one group,
  // under is alone with the right pad, and a connection from that point to itself ties the two.
  EXPECT_EQ(connections(), (std::vector<line_t>{{{1000, 0}, {1000, 0}}}));
  EXPECT_EQ(over.group, side.group);
  EXPECT_NE(over.group, under.group);
  EXPECT_EQ(count(item_kind_t::via), 0);
}

TEST_F(unroute_t, ConnectionsOfAViaGoOnFromWhatItWasConnectedTo) {
  item_t &pad = board.pad(net, {0, 0}), &via = board.via(net, {1000, 0});
  item_t &far = board.pad(net, {5000, 0}), &near = board.pad(net, {2000, 0});
  board.link({&pad});
  // The via and the two pads have no routing between them, so each needs a group of its own with
  // itself as root before connections can run between them.
  for (item_t* item : {&via, &far, &near}) {
    item->group = newGroup(net);
    item->group->root = item;
  }
  addItemToDesign(design, *createConnectionItem(design, &pad, &via));
  addItemToDesign(design, *createConnectionItem(design, &via, &far));
  addItemToDesign(design, *createConnectionItem(design, &via, &near));
  unrouteItem(design, via);
  EXPECT_EQ(netFaults(net), "");
  // The pad takes the via's place in both remaining connections. Near comes before far although it
  // was added after it.
  EXPECT_EQ(connections(), (std::vector<line_t>{{{0, 0}, {2000, 0}}, {{0, 0}, {5000, 0}}}));
}

TEST_F(unroute_t, ANetWithoutPadsEndsWithoutARoot) {
  std::vector<item_t*> routing{&board.track(net, {0, 0}, {1000, 0}),
                               &board.track(net, {1000, 0}, {1000, 500}), &board.via(net, {1000, 500})};
  board.connect();
  unrouteItems(design, routing);
  EXPECT_EQ(net.root, nullptr);
  EXPECT_EQ(net.groups, nullptr);
  EXPECT_TRUE(net.connections.empty());
  // The list held the whole net, so neither the store nor the tree may keep an item.
  EXPECT_EQ(design.store.count(), 0u);
  EXPECT_EQ(design.tree.count(), 0u);
}

TEST_F(unroute_t, StripsRoutingThatLeadsNowhere) {
  for (const bool withConnection : {false, true}) {
    for (const dangling_mode_t mode : {dangling_mode_t::openEnds, dangling_mode_t::beforeConnections}) {
      board_fixture_t other;
      net_t& wires = other.net("A");
      item_t &left = other.pad(wires, {0, 0}), &right = other.pad(wires, {1000, 0});
      item_t& useful = other.track(wires, {0, 0}, {1000, 0});
      item_t &up = other.track(wires, {0, 0}, {0, 2000}), &via = other.via(wires, {0, 2000});
      item_t &on = other.track(wires, {0, 2000}, {900, 2000}, 2),
             &end = other.junction(wires, {900, 2000}, 2);
      other.link({&left, &useful, &right});
      other.link({&left, &up, &via, &on, &end});
      item_t& far = other.pad(wires, {5000, 5000});
      far.group = newGroup(wires);
      far.group->root = &far;
      addItemToDesign(other.design,
                      *createConnectionItem(other.design, withConnection ? &end : &right, &far));

      stripDanglingRouting(other.design, wires, mode);
      EXPECT_EQ(netFaults(wires), "");
      const bool stays = withConnection && mode == dangling_mode_t::openEnds;
      // Nine are the four pads and tracks left, right, useful and far, the branch of up, via, on
      // and end, and the connection. Stripping the branch leaves five. It stays only if the
      // connection hangs on its end and the mode is `openEnds`.
      EXPECT_EQ(itemsOf(wires).size(), stays ? 9u : 5u) << withConnection << static_cast<int>(mode);
      EXPECT_EQ(wires.connections.size(), 1u);
    }
  }
}

TEST_F(unroute_t, DeletedItemsStayReadableUntilTheOutermostBracketEnds) {
  item_t &first = board.track(net, {0, 0}, {500, 0}), &second = board.track(net, {0, 0}, {700, 0});
  item_t& third = board.track(net, {0, 0}, {900, 0});
  // Taken while the item is alive: looking it up later tells whether the item still exists without
  // touching the pointer.
  const item_handle_t handle = design.store.handle(&first);
  first.selected = true;
  {
    const deferred_delete_t outer(design);
    {
      const deferred_delete_t inner(design);
      deleteItem(design, &first);
      forwardDeletedItems(design, first, second);
      deleteItem(design, &second);
      // Deleting an item twice inside a bracket has to be harmless.
      deleteItem(design, &second);
      // First leads to second, which is deleted and has no successor yet, so the chain ends in
      // null. Once second is forwarded to third, the same question gives third.
      EXPECT_EQ(resolveReplacedItem(&first), nullptr);
      forwardDeletedItems(design, second, third);
    }
    // The inner bracket has closed, but the outer one still keeps the item readable.
    EXPECT_EQ(itemEndPoints(first), (line_t{{0, 0}, {500, 0}}));
    EXPECT_EQ(resolveReplacedItem(&first), &third);
    EXPECT_TRUE(third.selected);
    EXPECT_NE(design.store.find(handle), nullptr);
  }
  EXPECT_EQ(design.store.find(handle), nullptr);
  EXPECT_EQ(net.flatItems, (std::vector<item_t*>{&third}));
  EXPECT_EQ(design.tree.count(), 1u);

  deleteNetItems(design, net);
  EXPECT_EQ(design.store.count(), 0u);
}

}  // namespace
}  // namespace kavit
