/*
 * Checks that square corners become diagonals only as far as lengths, clearances, options and
 * selection allow. The tests draw pads and tracks on a board fixture, connect them, select the
 * nets, run mitreSelectedNets and compare the routing as text. That text does not keep the
 * direction of drawing: a track laid from (1100, 0) to (0, 0) reads 0,0-1100,0.
 */
#include "tools/edit/mitre.h"

#include <functional>
#include <gtest/gtest.h>

#include "checks/clearance_check.h"
#include "design/board_fixture.h"
#include "design/editing/edit_item.h"
#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "tools/routing_text.h"

namespace kavit {
namespace {

// A corner at (2000, 0) between pads at (0, 0) and (2000, 2000).
struct corner_board_t {
  // Members are initialised in the order they are declared, so board has to stay ahead of the
  // references taken from it.
  board_fixture_t board{"U"};
  design_t& design = board.design;
  net_t& net = board.net("A");
  pad_item_t &left = board.pad(net, {0, 0}), &top = board.pad(net, {2000, 2000});
  track_item_t& across = board.track(net, {0, 0}, {2000, 0});
  track_item_t& up = board.track(net, {2000, 0}, {2000, 2000});

  corner_board_t() {
    board.connect();
    selectNets(design, "*");
  }
};

TEST(Mitring, CutsACornerAsFarAsThereIsRoom) {
  const std::string square = "0,0-2000,0 2000,0-2000,2000";
  // A cut takes the same length off both legs, so 300 kept straight at the left pad also leaves
  // 300 at the top one. The limit of 550 applies to the legs: they lose 500 each, while the
  // diagonal is about 707 long. A minimum of 2001 rules out any cut, as the legs are 2000 long.
  const struct {
    const char* what;
    std::function<void(corner_board_t&)> prepare;
    std::string routing;
  } cases[] = {
      {"no limit", [](auto&) {}, "0,0-2000,2000"},
      {"the longest allowed", [](auto& b) { b.design.options.mitreMax = 550; },
       "0,0-1500,0 1500,0-2000,500 2000,500-2000,2000"},
      {"the shortest allowed is longer", [](auto& b) { b.design.options.mitreMin = 2001; }, square},
      {"pads that want a distance", [](auto& b) { b.net.record->mValue = 500; },
       "0,0-500,0 500,0-2000,1500 2000,1500-2000,2000"},
      {"a pad that is left to the side", [](auto& b) { b.left.sides = LEFT_RIGHT; },
       "0,0-300,0 300,0-2000,1700 2000,1700-2000,2000"},
      {"copper within the corner",
       [](auto& b) {
         // The full diagonal would pass 212 from the centre of this pad. Cut by 1300, the track
         // runs between pad and corner instead, 283 from the centre.
         b.board.pad(b.board.net("B"), {1200, 900});
       },
       "0,0-700,0 700,0-2000,1300 2000,1300-2000,2000"},
      {"curved", [](auto& b) { b.design.options.curvedRoutes = true; },
       "0,0-300,0 300,0-2000,1700~8191 2000,1700-2000,2000"},
      {"other widths", [](auto& b) { setTrackWidth(b.design, b.up, 200); }, square},
      {"off the grid", [](auto& b) { b.design.rules.trackGrid = 300; }, square},
      {"fixed", [](auto& b) { b.up.fixState = fix_state_t::fixed; }, square},
      {"not selected", [](auto& b) { clearSelection(b.design); }, square},
  };
  for (const auto& c : cases) {
    corner_board_t board;
    c.prepare(board);
    // Read before the run, which may replace the track. The new diagonal has to take over this
    // state too.
    const bool wasSelected = board.across.selected;
    mitreSelectedNets(board.design);
    for (const item_t* item : itemsOf(board.net)) {
      EXPECT_TRUE(!isTrack(item->kind) || item->selected == wasSelected) << c.what;
    }
    EXPECT_EQ(routing(board.net), c.routing) << c.what;
    EXPECT_EQ(netFaults(board.net), "") << c.what;
  }
}

// A track that is wider than its pad reaches out of it to where it comes from.
TEST(Mitring, LeavesAWideTrackStraightAtItsPadWhereSomethingIsBesideThat) {
  // With room the cut uses up the whole upright track of 400 and the diagonal ends in the pad. The
  // other pad lies up and to the left, roughly where that diagonal heads.
  for (const bool crowded : {false, true}) {
    board_fixture_t board("U");
    net_t& net = board.net("A");
    board.track(net, {1100, 0}, {0, 0}, 1, 400);
    board.track(net, {0, 0}, {0, 400}, 1, 400);
    board.pad(net, {0, 400});
    if (crowded) board.pad(board.net("B"), {-200, 650});
    board.connect();
    selectNets(board.design, "*");
    mitreSelectedNets(board.design);
    EXPECT_EQ(routing(net), crowded ? "0,0-0,400 0,0-1100,0" : "0,400-400,0 400,0-1100,0");
    for (item_t* item : itemsOf(net)) EXPECT_TRUE(itemIsClear(board.design, *item));
  }
}

TEST(Mitring, CornersShareTheTrackBetweenThem) {
  board_fixture_t board("U");
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {3000, 600});
  board.track(net, {0, 0}, {1500, 0});
  // This track is 600 long, so each corner gets 300 of it. The diagonals meet in line at (1500,
  // 300) and become one track.
  board.track(net, {1500, 0}, {1500, 600});
  board.track(net, {1500, 600}, {3000, 600});
  board.connect();
  selectNets(board.design, "*");
  mitreSelectedNets(board.design);
  EXPECT_EQ(routing(net), "0,0-1200,0 1200,0-1800,600 1800,600-3000,600");
}

TEST(Mitring, ABranchIsCutOnBothSides) {
  board_fixture_t board("U");
  net_t& net = board.net("A");
  for (const point_t end : {point_t{0, 0}, point_t{2000, 0}, point_t{1000, 1000}}) {
    board.pad(net, end);
    board.track(net, {1000, 0}, end);
  }
  board.connect();
  selectNets(board.design, "*");
  board.design.options.mitreMax = 300;
  mitreSelectedNets(board.design);
  EXPECT_EQ(routing(net), "0,0-700,0 700,0-1000,300 1000,300-1000,1000 1000,300-1300,0 1300,0-2000,0");
}

// The branch would move away from the pin on the right.
TEST(Mitring, MakesNoStubLongerThanItMayBe) {
  board_fixture_t board("U");
  net_t& net = board.net("A");
  net.ordered = net.record->ordered = true;
  // The stub to the right pin is exactly 1000 long. Were the branch point moved 300 down, 424 of
  // diagonal and 700 of straight track would make 1124, which only the later limit of 2000 admits.
  net.maxStub = 1000;
  for (const point_t end : {point_t{-5000, 0}, point_t{1000, 0}, point_t{0, -5000}}) {
    board.pad(net, end);
    board.track(net, {0, 0}, end);
  }
  board.connect();
  selectNets(board.design, "*");
  board.design.options.mitreMax = 300;
  const std::string before = routing(net);
  mitreSelectedNets(board.design);
  EXPECT_EQ(routing(net), before);
  net.maxStub = 2000;
  mitreSelectedNets(board.design);
  EXPECT_NE(routing(net), before);
}

// It would leave no step to undo, and an older one would not give back the same tracks.
TEST(Mitring, JoinsNoTracksWhereThereIsNothingToCut) {
  board_fixture_t board("U");
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {2000, 0});
  board.track(net, {0, 0}, {1000, 0});
  board.track(net, {1000, 0}, {2000, 0});
  board.connect();
  selectNets(board.design, "*");
  mitreSelectedNets(board.design);
  EXPECT_EQ(routing(net), "0,0-1000,0 1000,0-2000,0");
  EXPECT_EQ(netFaults(net), "");
}

}  // namespace
}  // namespace kavit
