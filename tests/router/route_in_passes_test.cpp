/*
 * Routes a board on which one conflict cannot be avoided through routeInPasses, and watches the
 * jobs that are handed to the keeper. The keeper runs each job itself and notes the pass count
 * given with it. Of the routing jobs, it answers true only for one with no passes before it. Two
 * routing jobs are expected, which share the ten passes.
 */
#include "router/passes/route_in_passes.h"

#include <gtest/gtest.h>

#include "routed_board.h"

namespace kavit {
namespace {

// Two nets need the one door in a wall, and all others have their ways.
TEST(RoutingInPasses, BeginsAnewFromWhatIsThereWhereFewConflictsAreLeft) {
  routed_board_t board{"X"};
  for (const coord_t x : {-1000, 1000})
    for (const coord_t y : {0, 12000}) board.pad(board.net(x < 0 ? "A" : "B"), {x, y});
  // The door is 220 wide, from -110 to 110, while two tracks of 100 with 100 between them would
  // need 300.
  board.keepOut({{-31000, 6000}, {-110, 6200}});
  board.keepOut({{110, 6000}, {41000, 6200}});
  for (int i = 0; i < 20; ++i)
    for (const coord_t x : {10000, 12000}) board.pad(board.net(std::to_string(i)), {x, -20000 + i * 1000});
  board.finish();
  board.selectAll();

  struct keeper_t : job_keeper_t {
    routed_board_t& board;
    std::vector<int> passesBefore;
    int passes = 0;
    explicit keeper_t(routed_board_t& of) : board(of) {}
    bool follow(int before, const std::function<void()>& run) override {
      if (board.options.smoothing) return run(), true;
      for (const auto& track : board.tracksOf(board.net("0")))
        EXPECT_EQ(track.fixState, fix_state_t::preroute) << "as if it were loaded again";
      passesBefore.push_back(before);
      run();
      passes += board.router.pass.passNumber - 1;
      return before == 0;
    }
    void boardHasImproved() override {}
  } keeper(board);
  routeInPasses(board.router, {.effort = 10, .passes = 10, .smoothPasses = 1}, keeper);
  ASSERT_EQ(keeper.passesBefore.size(), 2u);
  EXPECT_GT(keeper.passesBefore.back(), 1);
  EXPECT_EQ(keeper.passes, 10) << "while errors are left";
}

}  // namespace
}  // namespace kavit
