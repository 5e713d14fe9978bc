/*
 * Changes tracks of small boards while a checked step is open and asks the step whether that made
 * errors. A board is connected first, then the step is opened, and the net is announced with
 * tellNetChanging before its items change. The step compares with the board it was opened on, so
 * errors that were there before do not count. The last test reaches the same judgement through a
 * drag session, which refuses a move and then goes on.
 */
#include "tools/checked_step.h"

#include <gtest/gtest.h>

#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/items/board.h"
#include "tools/drag/drag_board.h"

namespace kavit {
namespace {

TEST(CheckedStep, TakesBackNewErrorsAndBearsOldOnes) {
  board_fixture_t board;
  net_t& moved = board.net("A");
  item_t& track = board.track(moved, {0, 0}, {2000, 0});
  board.track(board.net("too close before"), {0, -150}, {2000, -150});
  board.track(board.net("clear before"), {0, 400}, {2000, 400});
  board.connect();
  const std::vector<item_t*> before = itemsOf(moved);

  checked_step_t step(board.design);
  tellNetChanging(board.design, moved);
  // The neighbours lie 150 and 400 away and are 100 wide. At width 180 the track reaches 90, ten
  // short of the nearer edge at 100, which was too close already. At 220 it reaches 110 and
  // overlaps.
  setTrackWidth(board.design, track, 180);
  EXPECT_FALSE(step.madeErrors());
  setTrackWidth(board.design, track, 220);
  EXPECT_TRUE(step.madeErrors()) << "they touch now";
  setTrackWidth(board.design, track, 180);
  reshapeTrack(board.design, track, {{0, 0}, {2000, 0}, -5000}, 200);
  reshapeTrack(board.design, track, asTrack(track).edge, 700);
  EXPECT_TRUE(step.madeErrors());
  step.takeBack();
  EXPECT_EQ(routing(moved), "0,0-2000,0");
  EXPECT_EQ(itemsOf(moved), before) << "the same items";
}

TEST(CheckedStep, NetsInConflictMayChangePlacesButNotCrossOnceMore) {
  board_fixture_t board;
  net_t &moved = board.net("A"), &other = board.net("B");
  item_t& track = board.track(moved, {0, 0}, {2000, 0});
  board.track(other, {1000, -1000}, {1000, 1000});
  board.track(other, {3000, -1000}, {3000, 1000});
  board.connect();
  const deferred_delete_t deferred(board.design);
  // Both ends keep the crossing at x = 1000. Only the end at x = 4000 also passes the other net's
  // track at x = 3000, which makes a second crossing.
  for (const auto& [end, madeErrors] : {std::pair(point_t{2000, 500}, false), {{4000, 0}, true}}) {
    checked_step_t step(board.design);
    tellNetChanging(board.design, moved);
    setTrackEnds(board.design, *resolveReplacedItem(&track), {0, 0}, end);
    EXPECT_EQ(step.madeErrors(), madeErrors);
  }
}

// The via has copper there only with the track, and then hides less of its round end.
TEST(CheckedStep, FindsTracksThatAreTooCloseOnceTheirViaHasItsCopper) {
  board_fixture_t board("XYX");
  design_t& design = board.design;
  design.rules.unconnectedVias = 1;
  design.spacing.minimum[TRACK_TRACK][2] = 200;
  board.roundPad(200);
  design.description.pads.back().drill = 50;
  net_t& net = board.net("A");
  item_t& via = board.via(net, {0, 0}, {}, 200);
  board.track(board.net("B"), {-400, -2000}, {-400, 2000}, 2);
  board.connect();

  checked_step_t step(design);
  tellNetChanging(design, net);
  board.link({&via, &board.track(net, {0, 0}, {3000, 0}, 2, 400)});
  EXPECT_TRUE(step.madeErrors());
}

TEST(CheckedStep, AnArcStaysWhereItsWideLegHasNoRoomToFollow) {
  drag_board_t board;
  board.design.options.curvedRoutes = true;
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.track(net, {0, 0}, {3000, 0}, 1, 400);
  board.track(net, {3000, 0}, {3000, 3000});
  board.pad(net, {3000, 3000});
  board.connect();
  ASSERT_EQ(board.drag({{3000, 0}, {2500, 500}}), move_start_t::started);
  const std::string rounded = routing(net);

  tellNetChanging(board.design, *board.design.unassignedNet);
  // The leg is 400 wide and reaches y = -200, while this track's edge is at -250. Growing back
  // towards (3000, 0) would bring the two within 50.
  board.track(*board.design.unassignedNet, {2200, -300}, {2600, -300});
  board.session.doMoveSegment({3000, 0});
  EXPECT_EQ(routing(net), rounded);
  board.session.doMoveSegment({2300, 700});
  EXPECT_NE(routing(net), rounded) << "the drag goes on";
  EXPECT_EQ(netFaults(net), "");
}

}  // namespace
}  // namespace kavit
