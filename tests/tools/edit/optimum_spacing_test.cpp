/*
 * Checks that tracks move away from their neighbours towards an optimum distance, and what holds
 * them back: pads, delays, partners, the net's own way and the minimum distances. Most tests put
 * level tracks on a board, run optimumSpacePass on chosen nets or optimumSpaceSelection on the
 * selection, and compare where the longest tracks ended up. Optimum values reach the pass through
 * tables, so buildSpacingTables has to follow each change of optimumSpacings.
 */
#include "tools/edit/optimum_spacing.h"

#include <algorithm>
#include <gtest/gtest.h>

#include "checks/delay_fixture.h"
#include "design/board_fixture.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "push/pushed_board.h"
#include "tools/routing_text.h"

namespace kavit {
namespace {

// Straight nets between pads, one above the other. Tracks want 400 between them.
struct optimum_spacing_test_t : testing::Test {
  // The push engine works on the design inside board, so board has to be declared, and thus built,
  // first.
  board_fixture_t board{"U"};
  design_t& design = board.design;
  push_engine_t push{design};
  std::vector<net_t*> nets;

  optimum_spacing_test_t() {
    design.description.optimumSpacings.push_back({.code = TRACK_TRACK, .value = 400});
    buildSpacingTables(design);
  }
  // The second one is shorter than those beside it.
  void addTracks(std::initializer_list<coord_t> levels) {
    for (const coord_t y : levels) {
      // Counted before the net is added, so this picks the second net of the test, which runs from
      // 2000 to 7000. When a test has already put two nets in the list, none of the added ones is
      // shortened.
      const coord_t inset = nets.size() == 1 ? 2000 : 0;
      net_t& net = *nets.emplace_back(&board.net("N" + std::to_string(y)));
      board.pad(net, {inset, y});
      board.pad(net, {9000 - inset, y});
      board.track(net, {inset, y}, {9000 - inset, y});
    }
    board.connect();
  }
  // Where each net has its longest track.
  std::vector<coord_t> levels() {
    std::vector<coord_t> levels;
    for (const net_t* net : nets) {
      const std::vector<item_t*> items = itemsOf(*net);
      // A track that moved is tied to its pads by short upright legs, so the longest one still
      // tells the level. The net must not be empty, as the result of the search is dereferenced
      // unchecked.
      const item_t* longest =
          *std::ranges::max_element(items, {}, [](const item_t* i) { return itemLength(*i); });
      levels.push_back(itemEndPoints(*longest).start.y);
    }
    return levels;
  }
};

TEST_F(optimum_spacing_test_t, ATrackMovesToWhereItHasRoom) {
  addTracks({0, 300, 2000});
  EXPECT_TRUE(designHasOptimumSpacings(design));
  // From 300 the track goes to 500, which fits 400 of clearance plus half the width of both
  // tracks. It keeps two legs of 200 beside 5000 of level track; by length they are about 7 in
  // 100, in line with a result between 90 and 100.
  const double clear = optimumSpacePass(push, {nets[1]});
  EXPECT_EQ(levels(), (std::vector{0, 500, 2000}));
  // The short ways down to its pads are still too near.
  EXPECT_GT(clear, 90);
  EXPECT_LT(clear, 100);
}

// Not even on the grid.
TEST_F(optimum_spacing_test_t, ATrackThatHasItsSpacingStays) {
  addTracks({7, 1013, 2021});
  EXPECT_EQ(optimumSpacePass(push, nets), 100);
  EXPECT_EQ(levels(), (std::vector{7, 1013, 2021}));
}

// It lies in the round ends of its neighbours.
TEST_F(optimum_spacing_test_t, AShortJogStays) {
  net_t& net = *nets.emplace_back(&board.net("A"));
  const point_t way[] = {{0, 0}, {3000, 0}, {3000, 100}, {9000, 100}};
  for (const point_t end : {way[0], way[3]}) board.pad(net, end);
  // The jog is 100 long in a track 400 wide, so the half circles of 200 at the ends beside it
  // cover it.
  for (size_t i = 1; i < std::size(way); ++i) board.track(net, way[i - 1], way[i], 1, 400);
  // Ends about 430 from the foot of the jog, centre to centre. Half the wide track takes 200 of
  // that, so the jog lacks its 400 and would have a reason to move.
  board.track(board.net("B"), {3350, -3000}, {3350, -250});
  board.connect();
  optimumSpacePass(push, nets);
  EXPECT_TRUE(std::ranges::any_of(itemsOf(net), [](const item_t* item) {
    return item->kind == item_kind_t::y_track && itemEndPoints(*item).start.x == 3000;
  }));
}

TEST_F(optimum_spacing_test_t, ATrackStaysWhereItsNetHoldsTogetherByTouchAlone) {
  for (const coord_t level : {300, 3300}) {
    net_t& net = *nets.emplace_back(&board.net("A" + std::to_string(level)));
    board.track(net, {0, level}, {9000, level});
  }
  // Has to be added before addTracks, which connects the board. Its end misses the centre line at
  // 300 by 1, so only overlapping copper joins the two. The net at 3300 has no such piece and
  // shows that a neighbour 300 away does make a track move, to 3100.
  board.track(*nets[0], {4500, 301}, {4500, 340});  // ends a hair beside it
  addTracks({600, 3600});
  optimumSpacePass(push, {nets[0], nets[1]});
  EXPECT_EQ(levels(), (std::vector{300, 3100, 600, 3600}));
}

TEST_F(optimum_spacing_test_t, DifferentialPairsMoveButStayTogether) {
  addTracks({0, 400, 800});
  nets[0]->partner = nets[1];
  nets[1]->partner = nets[0];
  // The second net goes to 300 to be 500 from the one at 800, although that brings it nearer to
  // its partner at 0. The optimum does not keep partners apart.
  optimumSpacePass(push, {nets[0], nets[1]});
  EXPECT_EQ(levels(), (std::vector{0, 300, 800}));
}

TEST_F(optimum_spacing_test_t, NeighboursMakeRoomOnlyWhenPushingIsOn) {
  addTracks({0, 300, 700});
  // The outer tracks are 700 apart, but 500 on either side of the middle one would take 1000. With
  // pushing on, the neighbours give way by 200 and 100 and the middle track stays.
  EXPECT_EQ(optimumSpacePass(push, {nets[1]}), 0);
  EXPECT_EQ(levels(), (std::vector{0, 300, 700}));
  design.options.pushing = true;
  selectItem(design, *nets[1]->root, true);
  optimumSpaceSelection(push);
  EXPECT_EQ(levels(), (std::vector{0, 300, 700})) << "only a pad is selected";
  selectNets(design, "N300");
  optimumSpaceSelection(push);
  EXPECT_EQ(levels(), (std::vector{-200, 300, 800}));
  for (const net_t* net : nets) EXPECT_EQ(netFaults(*net), "");
}

TEST_F(optimum_spacing_test_t, NothingMovesWhereNoMoreThanTheMinimumIsAskedFor) {
  design.description.optimumSpacings.clear();
  // The constructor has already built tables with the optimum of 400, so clearing the list alone
  // would not be enough.
  buildSpacingTables(design);
  addTracks({0, 250, 2000});
  selectNets(design, "*");
  optimumSpaceSelection(push);
  EXPECT_EQ(levels(), (std::vector{0, 250, 2000}));
}

// Away from its neighbour the signal takes 540.
TEST(OptimumSpacing, KeepsDelays) {
  // The detour adds two legs of 200 to the 5000 between the pins. If 5400 takes 540, the straight
  // way takes 500, which both limits allow; only 550 leaves time for the detour.
  for (const double longest : {530, 550}) {
    delay_board_t<pushed_board_t> board("X");
    board.setRules();
    board.pin("SRC", {2000, 300});
    board.infoOf(board.pin("B", {7000, 300})).maxDelay = longest;
    board.track(board.clock, {2000, 300}, {7000, 300});
    board.track(board.net("other"), {0, 0}, {9000, 0});
    board.design.description.optimumSpacings = {{.code = TRACK_TRACK, .value = 400}};
    buildSpacingTables(board.design);
    board.connect();
    optimumSpacePass(board.push, {&board.clock});
    EXPECT_EQ(routing(board.clock),
              longest < 540 ? "2000,300-7000,300" : "2000,300-2000,500 2000,500-7000,500 7000,300-7000,500");
  }
}

// Beside its neighbour it would run across the leg that leads back up.
TEST(OptimumSpacing, ATrackDoesNotCrossItsOwnWay) {
  // To be 500 from its neighbour the upright track would go to x = 200. With the pad at (1500,
  // 1500) the slanting leg passes through (200, 200) and would be crossed there; with the pad at
  // (1500, -1500) it leads down, out of the way.
  for (const coord_t end : {1500, -1500}) {
    pushed_board_t board("U");
    net_t& own = board.net("own");
    board.pad(own, {0, 3000});
    board.pad(own, {1500, end});
    board.track(own, {0, 0}, {0, 3000});
    board.track(own, {0, 0}, {1500, end});
    board.track(board.net("other"), {-300, -1000}, {-300, 4000});
    board.design.description.optimumSpacings = {{.code = TRACK_TRACK, .value = 400}};
    buildSpacingTables(board.design);
    board.connect();
    const std::string before = routing(own);
    optimumSpacePass(board.push, {&own});
    EXPECT_EQ(routing(own) == before, end > 0) << routing(own);
  }
}

void addFlatPad(board_fixture_t& board, net_t& net, point_t at) {
  design_t& design = board.design;
  const layer_span_t layers = design.layers.range();
  const outline_t shape = board_fixture_t::rectangle({{-300, -100}, {300, 100}});
  design.description.pads.push_back(
      {.name = "FLAT", .uShapes = {{layers, shape}}, .sShapes = {{layers, shape}}});
  pad_definition_t& definition = *design.padDefinitions.emplace_back(std::make_unique<pad_definition_t>());
  // Points at the entry just added, so the description has to be filled in first.
  definition.record = &design.description.pads.back();
  pad_item_t& pad =
      *newPadItem(design, item_kind_t::pad, net.groups, &definition, at, layers, fix_state_t::fixed);
  addPadStackShapes(design, pad, padstackShapesAt(design, definition, 0, 0, false, false));
  addItemToDesign(design, pad);
}

// Where there is no room for the optimum nothing comes closer than the minimum.
TEST(OptimumSpacing, KeepsMinimumDistances) {
  const struct {
    const char* what;
    // A plain function pointer, so the builders cannot capture anything and get the board and both
    // nets passed in.
    void (*build)(board_fixture_t& board, net_t& spaced, net_t& other);
  } cases[] = {
      {"a pad beside the end of a track",
       [](board_fixture_t& board, net_t& spaced, net_t& other) {
         board.track(spaced, {0, 0}, {0, 1000});
         board.pad(other, {-500, 0});
         // The first pad urges the track to the right, but this one is 255 from its end, centre to
         // centre, and would be only 235 away after a move of 100.
         board.pad(other, {100, -235});
       }},
      {"a track that is wider than the pad it leaves",
       [](board_fixture_t& board, net_t& spaced, net_t& other) {
         board.track(spaced, {-200, 0}, {0, 0}, 1, 400);
         board.pad(spaced, {0, 0});
         board.pad(other, {300, 600});
         board.track(other, {300, -2000}, {300, 600});
       }},
      {"a track that leaves the narrow side of its pad for the grid",
       [](board_fixture_t& board, net_t& spaced, net_t& other) {
         // The pad is 600 wide and 200 high, so its upper edge lies 165 below the centre line of
         // the other track.
         addFlatPad(board, spaced, {40, 0});
         board.track(spaced, {40, -1000}, {40, 0}, 1, 400);
         board.track(other, {-1000, 265}, {1000, 265});
       }},
  };
  for (const auto& c : cases) {
    pushed_board_t board("X");
    board.design.description.optimumSpacings = {{.code = TRACK_TRACK, .value = 210},
                                                {.code = TRACK_PAD, .value = 360}};
    buildSpacingTables(board.design);
    net_t& spaced = board.net("spaced");
    c.build(board, spaced, board.net("other"));
    board.connect();
    // Without conflicts beforehand, those found after the pass must come from it. A failure here
    // ends the whole test, so later cases do not run.
    ASSERT_TRUE(board.conflicts().empty()) << c.what;
    optimumSpacePass(board.push, {&spaced});
    for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << c.what << ": " << example;
  }
}

}  // namespace
}  // namespace kavit
