/*
 * Drags one segment of a two-track net on a small board and compares the net's routing text at
 * each stage: during the drag, after it ends, after undo and after a cancelled drag.
 */
#include "tools/drag_session.h"

#include <gtest/gtest.h>

#include "tools/drag_board.h"

namespace kavit {
namespace {

// A corner at (2000, 0) between pads at (0, 0) and (2000, 2000).
struct drag_test_t : testing::Test {
  drag_board_t board{"U"};
  design_t& design = board.design;
  net_t& net = board.net("A");
  pad_item_t &left = board.pad(net, {0, 0}), &top = board.pad(net, {2000, 2000});
  track_item_t& across = board.track(net, {0, 0}, {2000, 0});
  track_item_t& up = board.track(net, {2000, 0}, {2000, 2000});

  drag_test_t() { board.connect(); }
};

TEST_F(drag_test_t, ASegmentMovesSidewaysAndBack) {
  const std::string before = routing(net);
  design.options.angle = 90;
  EXPECT_EQ(board.drag({{1000, 0}, {1000, 310}}), move_start_t::started);
  EXPECT_EQ(routing(net), "0,0-0,300 0,300-2000,300 2000,300-2000,2000");
  board.session.endMove();
  EXPECT_EQ(routing(net), "0,0-0,300 0,300-2000,300 2000,300-2000,2000");
  EXPECT_EQ(netFaults(net), "");
  EXPECT_TRUE(board.undo.undoStep());
  EXPECT_EQ(routing(net), before);
  board.drag({{1000, 0}, {1000, 310}, {1000, 700}});
  board.session.cancelMove();
  EXPECT_EQ(routing(net), before);
  // The first drag was undone and so could have been redone; neither it nor the cancelled drag may
  // be left to redo.
  EXPECT_FALSE(board.undo.canRedo());
}

}  // namespace
}  // namespace kavit
