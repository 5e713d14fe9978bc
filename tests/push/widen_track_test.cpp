/*
 * Widens a track that has just been given its new width and checks what becomes of it and its
 * neighbours. Depending on options and rules, neighbours move, the whole track goes back to its
 * old width, or it is split into wide and narrow stretches. The tests lay the board, connect it,
 * set the width and then call widenWithPush with the former width, in that order.
 */
#include <gtest/gtest.h>

#include "design/editing/edit_item.h"

#include "pushed_board.h"

namespace kavit {
namespace {

constexpr coord_t OLD = board_fixture_t::WIDTH, WIDE = 2 * OLD;

struct widened_board_t : pushed_board_t {
  net_t& own = net("own");
  // This member hides the function of the same name in the base class, so the call has to be
  // qualified. It uses own, which must therefore be declared first.
  track_item_t& track = pushed_board_t::track(own, {0, 0}, {4000, 0});

  explicit widened_board_t(bool endsOnPad = true) : pushed_board_t("X") {
    pad(own, {0, 0});
    if (endsOnPad) pad(own, {4000, 0});
  }
  // Obstacles must be on the board before this call, as the items are connected here and not again
  // afterwards.
  void widen() {
    connect();
    setTrackWidth(design, track, WIDE);
    widenWithPush(push, track, OLD);
    EXPECT_EQ(faults(), "");
  }
  // Widths from left to right.
  std::vector<coord_t> widths() const {
    // The map sorts the stretches by the x of their start. Two tracks starting at the same x would
    // count as one, which cannot happen while the stretches follow one another along y = 0.
    std::map<coord_t, coord_t> byPlace;
    for (const item_t* item : itemsOf(own))
      if (isTrack(item->kind)) byPlace[asTrack(*item).edge.start.x] = asTrack(*item).width;
    std::vector<coord_t> widths;
    for (const auto& [place, width] : byPlace) widths.push_back(width);
    return widths;
  }
};

TEST(Widening, MovesNeighboursOnlyWhenPushingIsOn) {
  struct case_t {
    bool pushing, errors;
    int effort;
    coord_t width, neighbour;
  };
  // The neighbour moves from 200 to 300 where pushing is on and the effort is above 0. Where it
  // stays, the track falls back to OLD, unless errors are allowed with pushing off: then it stays
  // wide beside a neighbour at 200.
  for (const case_t& c : {case_t{true, false, 5, WIDE, 300},
                          {true, true, 5, WIDE, 300},
                          {true, false, 0, OLD, 200},
                          {false, false, 5, OLD, 200},
                          {false, true, 5, WIDE, 200}}) {
    SCOPED_TRACE(testing::Message() << c.pushing << c.errors << c.effort);
    widened_board_t board;
    tool_options_t& options = board.design.options;
    options.pushing = c.pushing;
    options.errors = c.errors;
    options.effort = c.effort;
    // The cast reaches the function track of the base class, which the member track hides here.
    track_item_t& neighbour =
        static_cast<pushed_board_t&>(board).track(board.net("A"), {1000, 200}, {3000, 200});
    board.widen();
    EXPECT_EQ(board.widths(), std::vector<coord_t>{c.width});
    EXPECT_EQ(neighbour.edge.start.y, c.neighbour);
  }
}

// Where tracks follow contours only the stretch beside a pad goes back, with what is too short on its own.
TEST(Widening, StaysNarrowBesidePads) {
  struct case_t {
    bool contour;
    coord_t shortest;
    std::vector<coord_t> widths;
  };
  // The pad at x = 1200 splits the track of 4000 into wide, narrow and wide. With a shortest
  // length of 1000 the left piece is too short and joins the narrow stretch. With 3000 the right
  // one goes as well, since at most 2800 remain beyond the pad.
  for (const case_t& c : {case_t{false, 0, {OLD}},
                          {true, 0, {WIDE, OLD, WIDE}},
                          {true, 1000, {OLD, WIDE}},
                          {true, 3000, {OLD}}}) {
    SCOPED_TRACE(testing::Message() << c.contour << " " << c.shortest);
    widened_board_t board;
    board.design.options.contour = c.contour;
    board.design.rules.fattenUnnecked = c.shortest;
    board.pad(board.net("A"), {1200, 250});
    board.widen();
    EXPECT_EQ(board.widths(), c.widths);
    EXPECT_TRUE(board.conflicts().empty());
  }
}

// The round end of the wide track would reach far behind its pad, as it does where it begins farther along.
TEST(Widening, KeepsItsEndAwayFromWhatLiesAroundItsPad) {
  for (const bool hasPadBeside : {false, true}) {
    SCOPED_TRACE(hasPadBeside);
    pushed_board_t board("X");
    net_t &own = board.net("own"), &other = board.net("other");
    track_item_t& track = board.track(own, {0, 0}, {8000, 0});
    board.pad(own, {0, 0});
    board.pad(own, {8000, 0});
    board.track(other, {-700, -2000}, {-700, 2000});
    if (hasPadBeside) board.pad(other, {-200, -700});
    board.connect();
    setTrackWidth(board.design, track, 1200);
    widenWithPush(board.push, track, OLD);
    // If no wide stretch is left this stays 8000, and the comparison below fails.
    coord_t begin = 8000;
    for (const item_t* item : itemsOf(own))
      if (isTrack(item->kind) && asTrack(*item).width == 1200)
        begin = std::min({begin, asTrack(*item).edge.start.x, asTrack(*item).edge.end.x});
    // The round end reaches 600, half the width, beyond where the wide stretch begins. Beginning
    // at 100 it ends at x = -500, still clear of the track at -700. The pad at (-200, -700) pushes
    // the beginning on to 300.
    EXPECT_EQ(begin, hasPadBeside ? 300 : 100);
    EXPECT_EQ(board.faults(), "");
  }
}

// It covers that end, which would be too close to the stretch that stays narrow.
TEST(Widening, LeavesTheViaOnWhichAWideTrackEnds) {
  pushed_board_t board("XY");
  board.design.options.contour = board.design.options.pushing = true;
  // One rule asks for 130 and the others for 70, so it matters which kind of item lies nearest.
  // The tables are built anew because the values they come from have changed.
  for (auto& rule : board.design.description.spacings) rule.value = rule.code == TRACK_PROFILE ? 130 : 70;
  buildSpacingTables(board.design);
  net_t &own = board.net("own"), &other = board.net("other");
  board.pad(own, {100, 1200});
  board.pad(own, {1300, 1200});
  track_item_t& track = board.track(own, {100, 1200}, {1300, 1200});
  board.pad(other, {700, 1500});
  board.track(other, {700, 1500}, {800, 1500}, 1, 400);
  board.via(other, {800, 1500});
  board.track(other, {800, 1500}, {800, 3000}, 2, 400);
  board.pad(other, {800, 3000});
  board.connect();
  // The layout must be free of conflicts to begin with, or the failures reported at the end would
  // say nothing about the widening.
  EXPECT_TRUE(board.conflicts().empty());
  setTrackWidth(board.design, track, WIDE);
  widenWithPush(board.push, track, OLD);
  for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
}

TEST(Widening, ShortensTheWidePartBeforeAnObstacle) {
  // The wide part ends short of the foreign pad at 4250 but is at least 3900 long, so a limit of
  // 3900 keeps it. No part of a track of 4000 that leaves a narrow rest can reach 4000, so that
  // limit makes it all narrow.
  for (const coord_t shortest : {0, 3900, 4000}) {
    SCOPED_TRACE(shortest);
    widened_board_t board(false);
    board.design.rules.fattenUnnecked = shortest;
    board.pad(board.net("A"), {4250, 0});
    board.widen();
    EXPECT_EQ(board.widths(),
              shortest < 4000 ? (std::vector<coord_t>{WIDE, OLD}) : std::vector<coord_t>{OLD});
    EXPECT_TRUE(board.conflicts().empty());
  }
}

}  // namespace
}  // namespace kavit
