/*
 * Asks the push engine whether something could be given room and checks that asking moves nothing.
 * The boards hold a pad or via with tracks or pads around it, some of them fixed, and the expected
 * answer depends on how many neighbours can still give way. Copper is compared before and after in
 * the tests that use a corridor. Items are fixed after the board is connected and before the
 * question is put.
 */
#include <gtest/gtest.h>

#include "pushed_board.h"

namespace kavit {
namespace {

// Two tracks that leave a pad too little room, or a track between them.
struct corridor_t : pushed_board_t {
  track_item_t *above, *below;

  explicit corridor_t(coord_t distance) : pushed_board_t("X") {
    // The corridor runs along y = 0, so the centres of the two tracks are twice the distance
    // apart: 400 for a distance of 200.
    above = &track(net("above"), {-1000, distance}, {4000, distance});
    below = &track(net("below"), {-1000, -distance}, {4000, -distance});
  }
  void fix(std::initializer_list<item_t*> tracks) {
    for (item_t* item : tracks) setObjectFixState(*item, fix_state_t::fixed);
  }
};

TEST(PushRoom, OfPadsAndVias) {
  for (const bool isVia : {false, true})
    for (const int fixed : {0, 1, 2}) {
      SCOPED_TRACE(testing::Message() << (isVia ? "via, " : "pad, ") << fixed << " fixed");
      corridor_t board(200);
      net_t& net = board.net("own");
      pad_item_t& item = isVia ? board.via(net, {0, 0}) : board.pad(net, {0, 0});
      board.connect();
      if (fixed > 0) board.fix({board.above});
      if (fixed > 1) board.fix({board.below});
      const auto copper = board.copper();
      // Equal copper alone would not reveal a trial move that was taken back. The log would, as
      // soon as a net announces a change.
      const change_log_t log(board.design);
      // A via gives way itself to one side.
      EXPECT_EQ(pointItemHasRoom(board.push, item), fixed == 0 || (isVia && fixed == 1));
      EXPECT_EQ(board.copper(), copper);
      EXPECT_TRUE(log.nets.empty());
    }
}

exit_test_t exitTest(item_t& from, const box_t& rectangle, coord_t right) {
  exit_test_t test;
  test.item = &from;
  test.rectangle = rectangle;
  // The four boxes start out equal to the rectangle, and then the one at index 2 is stretched to
  // the right. The order matters, as the loop would overwrite the stretched box.
  for (box_t& grown : test.grown) grown = rectangle;
  test.grown[2].ur.x = right;
  test.layer = 1;
  test.net = from.net();
  test.halfWidth = board_fixture_t::WIDTH / 2;
  test.fullWidth = board_fixture_t::WIDTH;
  test.depthLimit = 10;
  return test;
}

TEST(PushRoom, OfWaysOutBetweenTracks) {
  struct case_t {
    coord_t distance;
    int fixed, depth;
    bool possible;
  };
  // At 100 one movable track is enough to open the way, and with both fixed it is closed. At 200
  // the way is open even between two fixed tracks.
  for (const case_t& c :
       {case_t{100, 0, 10, true}, {100, 1, 10, true}, {100, 2, 10, false}, {200, 2, 10, true}}) {
    SCOPED_TRACE(testing::Message() << c.distance << " " << c.fixed);
    corridor_t board(c.distance);
    pad_item_t& pad = board.pad(board.net("own"), {-3000, 0});
    board.connect();
    if (c.fixed > 0) board.fix({board.above});
    if (c.fixed > 1) board.fix({board.below});
    const auto copper = board.copper();
    const exit_test_t test = exitTest(pad, {{-2900, -50}, {-1100, 50}}, 3000);
    // Nothing can grow through the other sides.
    EXPECT_EQ(pushableExitSides(board.push, test, ALL_SIDES), c.possible ? RIGHT : 0);
    EXPECT_EQ(pushableExitSides(board.push, test, LEFT | TOP), 0);
    EXPECT_EQ(board.copper(), copper);
  }
}

// Just outside the side everything up to the next fixed item moves together, or the way is closed.
TEST(PushRoom, OfSidesBetweenFixedPads) {
  // The gap counts between the pad centres. With 600 they lie at y = 300 and -300, too close for
  // track A at 100 and a way out beside it; with 900 the upper pad lies at 600 and both fit.
  for (const coord_t gap : {600, 900}) {
    pushed_board_t board("X");
    pad_item_t& pad = board.pad(board.net("own"), {-3000, 0});
    board.track(board.net("A"), {0, 100}, {2000, 100});
    board.pad(board.net("B"), {0, gap - 300});
    board.pad(board.net("C"), {0, -300});
    board.connect();
    const exit_test_t test = exitTest(pad, {{-2900, -50}, {-50, 50}}, 2000);
    EXPECT_EQ(pushableExitSides(board.push, test, RIGHT), gap == 900 ? RIGHT : 0) << gap;
  }
}

}  // namespace
}  // namespace kavit
