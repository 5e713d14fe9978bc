/*
 * Runs the memory routing pass on small boards and checks which connections it closes. A table
 * describes two pads of net A, pads of net B between them and a hook that alters the finished
 * board; each case gets a board of its own, is routed once and is judged by the counts returned
 * and by what the board still reports as wrong. A second test starts from overlapping tracks and
 * compares the copper that is left, track by track.
 */
#include "router/passes/memory_routing.h"

#include <gtest/gtest.h>

#include "routed_board.h"

namespace kavit {
namespace {

struct memory_case_t {
  const char* what;
  point_t from, to;
  int routed;
  std::vector<point_t> inTheWay = {};  // pads of another net
  // Called without a test for null, after finish() and before the nets are selected; the default
  // does nothing.
  void (*change)(routed_board_t&, net_t&) = [](routed_board_t&, net_t&) {};
};

TEST(MemoryRouting, JoinsPadsThatFaceEachOther) {
  const memory_case_t cases[] = {
      {"straight", {0, 0}, {20000, 0}, 1},
      {"around a pad in the row", {0, 0}, {20000, 0}, 1, {{10000, 0}}},
      {"above it, where there is no room below",
       {0, 0},
       {20000, 0},
       1,
       {{10000, 0}, {10000, -500}, {10000, -1000}, {10000, -1500}}},
      {"one jog", {0, 0}, {20000, 2000}, 1},
      {"a jog behind a pad", {0, 0}, {20000, 2000}, 1, {{15000, 2000}}},
      {"two jogs", {0, 0}, {20000, 4000}, 1, {{11000, 3000}}},
      {"up, on the other layer", {0, 0}, {0, 20000}, 1},
      {"just near enough", {0, 0}, {900000, 508000}, 1},
      {"too far apart", {0, 0}, {900000, 508100}, 0},
      {"steeper than 45 degrees", {0, 0}, {9000, 9000}, 0},
      {"beside the grid", {0, 50}, {20000, 50}, 0},
      {"a fixed net",
       {0, 0},
       {20000, 0},
       0,
       {},
       [](routed_board_t&, net_t& net) { net.record->fixed = 'F'; }},
      {"a power net", {0, 0}, {20000, 0}, 0, {}, [](routed_board_t&, net_t& net) { net.record->kind = 'P'; }},
      {"closed sides",
       {0, 0},
       {20000, 0},
       0,
       {},
       [](routed_board_t&, net_t& net) {
         // The pads face each other along x, so with just bottom and top open the straight way has
         // no side to leave by.
         for (item_t* item : itemsOf(net)) item->sides = BOTTOM_TOP;
       }},
      {"beside the board",
       {0, 0},
       {20000, 0},
       0,
       {},
       [](routed_board_t& board, net_t&) {
         // The outline begins at y 5000 and both pads lie at y 0, so they are outside it.
         board.area(item_kind_t::board_outline, *board.design.unassignedNet, {{0, 5000}, {20000, 20000}},
                    board.design.layers.range());
       }},
  };
  for (const memory_case_t& test : cases) {
    SCOPED_TRACE(test.what);
    routed_board_t board;
    net_t& net = board.net("A");
    board.pad(net, test.to);
    board.pad(net, test.from);
    for (const point_t at : test.inTheWay) board.pad(board.net("B"), at);
    board.finish();
    test.change(board, net);
    selectNets(board.design, "A");
    const memory_result_t result = memoryRouteSelected(board.router);
    // A net counts as marked even where nothing is routed, as with the fixed and the power net.
    EXPECT_EQ(result.marked, 1);
    EXPECT_EQ(result.routed, test.routed);
    EXPECT_EQ(board.whatIsWrong(net), test.routed ? "" : "1 open connections\n");
  }
}

// The second one leads back over the first.
TEST(MemoryRouting, KeepsTheCopperOfOlderTracks) {
  routed_board_t board;
  net_t& net = board.net("A");
  for (const coord_t x : {0, 20000}) board.pad(net, {x, 0});
  board.track(net, {0, 0}, {0, 9000}, 2).fixState = fix_state_t::preroute;
  // It covers y 4000 to 9000, which the first track has already; one track from 0 to 9000 is
  // expected to remain, still as a preroute.
  board.track(net, {0, 4000}, {0, 9000}, 2).fixState = fix_state_t::preroute;
  board.finish();
  board.selectAll();
  EXPECT_EQ(memoryRouteSelected(board.router).routed, 1);
  const std::vector<routed_board_t::seen_track_t> expected = {
      {{{0, 0}, {0, 9000}}, 2, board.WIDTH, fix_state_t::preroute},
      {{{0, 0}, {20000, 0}}, 1, board.WIDTH, fix_state_t::unfixed}};
  EXPECT_EQ(board.tracksOf(net), expected);
}

}  // namespace
}  // namespace kavit
