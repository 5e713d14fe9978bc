/*
 * Checks that taking back a pushed net leaves no track that doubles back on itself. The push is
 * imitated by restoring an edited checkpoint, and a foreign track then closes the old way before
 * the nets are taken back.
 */
#include "tools/pushed_nets.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"
#include "design/items/board.h"
#include "design/net_faults.h"
#include "tools/routing_text.h"

namespace kavit {
namespace {

// The via had a step beside its track. What it went on with has no room any more where it was.
TEST(PushedNets, LeaveNoTrackThatRunsThereAndBack) {
  board_fixture_t board("XY");
  net_t &own = board.net("OWN"), &pushed = board.net("PUSHED");
  board.pad(pushed, {0, 0});
  board.pad(pushed, {5000, 4000});
  board.track(pushed, {0, 0}, {0, 4000});
  board.track(pushed, {0, 4000}, {50, 4000});
  board.via(pushed, {50, 4000});
  board.track(pushed, {50, 4000}, {5000, 4000}, 2);
  board.connect();
  pushed_nets_t nets(board.design, own);
  tellNetChanging(board.design, pushed);
  net_checkpoint_t later = makeCheckpoint(pushed);
  later.vias.front().position = {50, 1000};
  net_checkpoint_t::track_t back = later.tracks.front();
  for (net_checkpoint_t::track_t& track : later.tracks)
    if (track.layer == 2) track.edge = lineSegment({50, 1000}, {5000, 4000});
  back.layer = 1;
  // Runs down again beside the first track, 50 away from it. Taken back, the first track ends at y
  // = 1000 and steps over there.
  back.edge = lineSegment({50, 4000}, {50, 1000});
  later.tracks.push_back(back);
  restoreCheckpoint(board.design, pushed, later);
  // Crosses y = 4000 on layer 2, so the old track cannot return, while the moved one passes x =
  // 2000 near y = 2180.
  board.track(own, {2000, 3800}, {2000, 4400}, 2);
  EXPECT_EQ(netFaults(pushed), "");
  nets.takeBackWhereClear();
  EXPECT_EQ(routing(pushed), "0,0-0,1000 0,1000-50,1000 50,1000-5000,4000");
}

}  // namespace
}  // namespace kavit
