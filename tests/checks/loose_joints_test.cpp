/*
 * Checks that joints are reported where copper overlaps without a proper meeting of centres, on
 * small nets joined by connect().
 */
#include <gtest/gtest.h>

#include "checks/short_cuts.h"
#include "design/board_fixture.h"

namespace kavit {
namespace {

// With its copper in one piece or in parts.
TEST(LooseJoints, AreWhereAViaOnlyTouchesItsPad) {
  for (const bool isInParts : {false, true})
    for (const auto& [layers, joints] : {std::pair(spanOf(1, 3), 1u), {spanOf(2, 3), 0u}}) {
      // The via is 60 off the centre of the pad. From layer 1 on it touches the pad, but from
      // layer 2 on the two share no layer and there is nothing to report.
      board_fixture_t board("XYX");
      board.design.rules.unconnectedVias = isInParts;
      net_t& net = board.net("A");
      board.pad(net, {0, 0}, spanOf(1, 1));
      board.via(net, {60, 0}, layers);
      board.connect();
      EXPECT_EQ(findLooseJoints(board.design, net).size(), joints) << isInParts;
    }
}

TEST(LooseJoints, OutlastANarrowTrackThatJoinsNearby) {
  board_fixture_t board;
  net_t& net = board.net("A");
  constexpr coord_t WIDE = 400;
  board.pad(net, {0, 0});
  // The wide end reaches back from 280 to 80 and so overlaps the pad, whose edge is at 100. The
  // narrow track at 330 reaches back only to 280.
  board.track(net, {280, 0}, {330, 0}, 1, WIDE);
  board.track(net, {330, 0}, {5000, 0}, 1, WIDE);
  board.track(net, {330, 0}, {330, 2000});
  board.connect();
  EXPECT_EQ(findLooseJoints(board.design, net).size(), 1u);
}

}  // namespace
}  // namespace kavit
