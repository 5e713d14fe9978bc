#include "tools/checked_step.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"
#include "design/items/edit_item.h"

#include "routing_text.h"

namespace kavit {
namespace {

TEST(CheckedStep, TakesBackNewErrorsAndBearsOldOnes) {
  board_fixture_t board;
  net_t& moved = board.net("A");
  item_t& track = board.track(moved, {0, 0}, {2000, 0});
  board.track(board.net("too close before"), {0, -150}, {2000, -150});
  board.track(board.net("clear before"), {0, 400}, {2000, 400});
  board.connect();

  checked_step_t step(board.design);
  tellNetChanging(board.design, moved);
  setTrackWidth(board.design, track, 200);
  EXPECT_FALSE(step.madeErrors());
  reshapeTrack(board.design, track, {{0, 0}, {2000, 0}, -5000}, 200);
  reshapeTrack(board.design, track, asTrack(track).edge, 700);
  EXPECT_TRUE(step.madeErrors());
  step.takeBack();
  EXPECT_EQ(routing(moved), "0,0-2000,0");
}

}  // namespace
}  // namespace kavit
