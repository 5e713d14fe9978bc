#include <gtest/gtest.h>

#include "router/passes/via_separation.h"

#include "routed_board.h"

namespace kavit {
namespace {

// Two nets from the left to the right, where they end farther up. Layer 1 is free for the ways along, layer 2
// for the way up in the middle.
struct pair_board_t : routed_board_t {
  net_t &a = net("A"), &b = net("B");
  pad_item_t &a1 = pad(a, {0, 0}), &a2 = pad(a, {18000, 8000});
  pad_item_t &b1 = pad(b, {0, 600}), &b2 = pad(b, {18000, 8600});

  explicit pair_board_t(bool isPair = true) {
    for (net_t* net : {&a, &b}) net->record->via.target = design.padDefinitions.front().get();
    keepOutOn(1, {{-30000, 1500}, {40000, 6500}});
    keepOutOn(2, {{-30000, -30000}, {8000, 40000}});
    keepOutOn(2, {{10000, -30000}, {40000, 40000}});
    if (!isPair) return;
    diff_pair_t& pair = *design.diffPairs.emplace_back(std::make_unique<diff_pair_t>());
    pair.pads = {&a1, &a2, &b2, &b1};
    pair.valid = true;
  }
  void keepOutOn(int layer, const box_t& box) {
    area(item_kind_t::no_track_area, *design.unassignedNet, box, spanOf(layer, layer));
  }
  void route(const char* nets = "*") {
    finish();
    clearSelection(design);
    selectNets(design, nets);
    autoRouteSelected(router);
  }
};

std::vector<item_t*> vias(pair_board_t& board, item_t& start, item_t& end) {
  std::vector<item_t*> items = routeBetween(board.design, start, end);
  std::erase_if(items, [](const item_t* item) { return item->kind != item_kind_t::via; });
  return items;
}

TEST(Pairs, KeepTheirDistanceWithViasAndAll) {
  pair_board_t board;
  board.route();
  EXPECT_EQ(board.whatIsWrong(board.a) + board.whatIsWrong(board.b), "");
  EXPECT_EQ(board.router.pass.routed, 2);
  const std::vector<item_t*> first = vias(board, board.a1, board.a2),
                             second = vias(board, board.b1, board.b2);
  ASSERT_EQ(first.size(), 2u);
  ASSERT_EQ(second.size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_LE(itemSeparation(*first[i], *second[i]).distance, 500) << "as near as the pads, or nearly";
    EXPECT_EQ(second[i]->fixState, fix_state_t::preroute);
  }
}

TEST(Pairs, LeaveNothingBehindWhereOneCannotFollow) {
  pair_board_t pair(true), alone(false);
  for (pair_board_t* board : {&pair, &alone}) {
    board->keepOut({{8350, 4000}, {8600, 4200}});
    board->route();
    EXPECT_EQ(board->whatIsWrong(board->a) + board->whatIsWrong(board->b), "");
  }
  EXPECT_EQ(pair.tracksOf(pair.a), alone.tracksOf(alone.a));
  EXPECT_EQ(pair.tracksOf(pair.b), alone.tracksOf(alone.b));
  EXPECT_EQ(pair.router.pass.routed, 2);
}

TEST(Pairs, DoNotRouteANetThatWasNotChosen) {
  pair_board_t board;
  board.route("A");
  EXPECT_EQ(board.whatIsWrong(board.a), "");
  EXPECT_TRUE(board.tracksOf(board.b).empty());
}

}  // namespace
}  // namespace kavit
