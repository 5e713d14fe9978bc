/*
 * Builds chains of vias that step from layer to layer along a spiral, joined by tracks, and checks
 * where they end, what stops them and what they leave in the store. Each via spans two
 * neighbouring layers, so going from layer 1 to 4 takes three vias and two tracks.
 */
#include "design/items/spiral_vias.h"

#include <algorithm>
#include <gtest/gtest.h>

#include "design/measuring/touching_items.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

// Four layers, and vias that join only neighbours.
struct spiral_vias_test_t : testing::Test {
  board_fixture_t board{"XYXY"};
  design_t& design = board.design;
  net_t& net = board.net("A");
  pad_item_t &pad = board.pad(net, {0, 0}, spanOf(1, 1)), &far = board.pad(net, {5000, 0}, spanOf(4, 4));
  const clear_test_t isClear = [this](item_t& item) {
    return std::ranges::all_of(findTouchingItems(design, item),
                               [&](const item_t* other) { return other->net() == item.net(); });
  };

  spiral_vias_test_t() {
    net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100));
    // A span is entered under both of its layers, so that chains can be built upwards and
    // downwards. Layer 2, for example, gets 1 to 2 and 2 to 3.
    for (layer_t low = 1; low < 4; ++low)
      for (const size_t layer : {size_t{low}, size_t{low} + 1})
        design.rules.viaSpans[layer].push_back(spanOf(low, low + 1));
    design.options.spiralSeparation = 400;
    design.options.spiralAngleStep = 90;
    design.options.spiralRadialStep = 100;
  }
  spiral_start_t from(layer_t first, layer_t last) const { return {net.groups, {0, 0}, first, last}; }
};

TEST_F(spiral_vias_test_t, AChainLeadsTheConnectionToTheOtherLayer) {
  board.connect();
  item_t* connection = net.connections.at(0);
  spiral_start_t start = from(1, 4);
  start.group = pad.group;
  item_t* last = insertSpiralViaChain(design, pad, start, connection, isClear);
  ASSERT_TRUE(last);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(last->layers, spanOf(3, 4));
  // The separation of 400 along x, then a quarter turn and one radial step more, 500 along y.
  EXPECT_EQ(asPad(*last).position, (point_t{400, 500}));
  EXPECT_EQ(contactSide(*connection, *last) == NOT_ATTACHED, false);
}

TEST_F(spiral_vias_test_t, WhatIsInTheWayOrNotJoinedEndsIt) {
  EXPECT_EQ(buildSpiralVias(design, from(1, 2), isClear).size(), 1u) << "one via is enough";
  EXPECT_EQ(buildSpiralVias(design, from(4, 2), isClear).size(), 3u);
  EXPECT_EQ(stepSpiralVias(design, from(1, 4), isClear), 4);
  const size_t items = design.store.count();
  board.pad(board.net("B"), {400, 500});
  EXPECT_TRUE(buildSpiralVias(design, from(1, 4), isClear).empty());
  // The pad blocks only the last via, so the chain gets as far as layer 3. Building it is all or
  // nothing, while stepping tells the layer that was reached.
  EXPECT_EQ(stepSpiralVias(design, from(1, 4), isClear), 3);
  EXPECT_EQ(buildSpiralVias(design, from(1, 4), {}).size(), 5u) << "errors are allowed";
  design.rules.viaSpans[3].clear();
  EXPECT_TRUE(buildSpiralVias(design, from(1, 4), {}).empty());
  // Six are the pad of B and the five items of the chain built without a clear test.
  EXPECT_EQ(design.store.count(), items + 6) << "nothing is left of chains that failed";
}

}  // namespace
}  // namespace kavit
