// Components that stand at an angle between those of the grid.
#include <algorithm>
#include <gtest/gtest.h>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "design/records/load_design.h"
#include "push/push_engine.h"
#include "router/passes/autoroute.h"
#include "router/path/search_route.h"
#include "router/path/via_placement.h"
#include "router/search/targets.h"
#include "support/scratch_directory.h"

#include "router_fixture.h"

namespace kavit {
namespace {

constexpr int BONDED = -1;  // a die whose bond pads are turned by 30 degrees

// Two rows of three narrow pads on one layer, each pad joined with the one that has its number. The board
// begins at `edge`.
std::string twoRows(int left, int right, point_t second = {11000, 5000}, int edge = 0) {
  // The outline is 1200 long and 300 wide. The symbol below sets the pins 500 apart, which leaves
  // 200 between neighbours. That is less than the 150 of spacing needed on both sides of a track,
  // so none fits between them.
  const std::string pad =
      " 4 -600 -150 600 -150 0 600 -150 600 150 0 600 150 -600 150 0 -600 150 -600 -150 0\n";
  std::string text = ".rif 6 .btp 0 0 0 0 P 50 50 .rol 1 B 2 X .spc";
  for (const char* rule :
       {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
    text += std::string(" ") + rule + " 150";
  // `edge` replaces the left x of the outline in the first, the last and the closing corner. The
  // right side stays at 15000, so 12000 leaves a strip 3000 wide.
  const std::string x = std::to_string(edge);
  text += "\n.boa 4 " + x + " 0 15000 0 0 15000 0 15000 10000 0 15000 10000 " + x + " 10000 0 " + x +
          " 10000 " + x + " 0 0\n";
  for (const char* net : {"A", "B", "C"}) text += std::string(".net \"") + net + "\" U S 200 V \"PIN\"\n";
  text += ".pad \"PIN\" 0 2 2" + pad + "S 2 2" + pad;
  text += ".pad \"BOND\" 0 1 2" + pad + "S 1 2" + pad;
  text += ".sym \"ROW\" 3 \"STD\" 0 -500 0 0 0 500\n";
  text += ".pak \"ROW\" \"ROW\" 3 \"STD\" \"PIN\" 15 \"PIN\" 15 \"PIN\" 15\n";
  text += ".pak \"DIE\" \"ROW\" 3 \"STD\" \"BOND\" 4 B \"BOND\" 4 B \"BOND\" 4 B\n";
  text += ".par \"ROW\" \"ROW\" 0 .par \"DIE\" \"DIE\" 0\n";
  text += left == BONDED
              ? ".com \"L\" \"DIE\" \"STD\" 3000 5000 0 0 bpd 1 1250 67 30 2 1000 0 30 3 750 -67 30\n"
              : ".com \"L\" \"ROW\" \"STD\" 4000 5000 " + std::to_string(left) + " 0\n";
  text += ".com \"R\" \"ROW\" \"STD\" " + std::to_string(second.x) + " " + std::to_string(second.y) + " " +
          std::to_string(right) + " 0\n";
  text += ".con \"A\" \"L\" 1 \"R\" 1 .con \"B\" \"L\" 2 \"R\" 2 .con \"C\" \"L\" 3 \"R\" 3\n";
  // The wires end exactly on the bond pads. Pin 1 is at 3000, 5000 - 500 and its bond pad is
  // offset by 1250, 67, which gives 4250, 4567. Pin 3 gives 3750, 5433 in the same way. Whoever
  // moves the die or its pads has to change these ends too.
  if (left == BONDED)
    text +=
        ".rou \"A\" 1 50 U 3000 4500 4250 4567 .rou \"B\" 1 50 U 3000 5000 4000 5000 "
        ".rou \"C\" 1 50 U 3000 5500 3750 5433\n";
  return text + ".eof\n";
}

// Two parts on the grid with a net between them, and one at an angle that has no part in it.
std::string turnedPartAside() {
  // Pads are 30000 wide and 45000 high here, in a row with 80000 from pin to pin. The net joins
  // pin 2 of A with pin 6 of B, while C, turned by 45 degrees, appears in no connection and is
  // just an obstacle.
  const std::string pad =
      " 4 -15000 -22500 15000 -22500 0 15000 -22500 15000 22500 0 15000 22500 -15000 22500 0"
      " -15000 22500 -15000 -22500 0 ";
  std::string text = ".rif 6 .btp 0 0 0 0 P 5000 5000 .rol 1 X 2 Y .spc";
  for (const char* rule :
       {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
    text += std::string(" ") + rule + " 12700";
  return text + R"(
    .boa 4 0 0 2000000 0 0 2000000 0 2000000 1500000 0 2000000 1500000 0 1500000 0 0 1500000 0 0 0
    .net "N" U S 15000 V "V"
    .pad "V" 20000 1 2 1 -20000 0 20000 0 32766 S 1 2 1 -20000 0 20000 0 32766
    .pad "P" 0 1 1)" +
         pad + "S 2 2" + pad + R"(
    .sym "D" 8 "a" -120000 -100000 -40000 -100000 40000 -100000 120000 -100000
      -120000 100000 -40000 100000 40000 100000 120000 100000
    .pak "D" "D" 8 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "D" "D" 0
    .com "A" "D" "a" 570494 996013 180 0
    .com "B" "D" "a" 444633 218466 270 0
    .com "C" "D" "a" 1056761 1290562 45 0
    .con "N" "A" 2 "B" 6
    .eof)";
}

// Two turned pins that reach over a round edge of the board. On the middle layer, which leads from one to the
// other, they get copper only for a track.
std::string pinsOverTheEdge() {
  // In the outline the side from 0,10000 back to 0,0 is the one with a last value other than 0,
  // which makes it the round edge. Both pins stand beside it at x = 900 with a radius of 500. They
  // differ in y alone, 2000 and 8000, so the way between them runs along the Y layer in the
  // middle.
  std::string text = ".rif 6 .btp 0 0 1 1 P 50 50 .rol 1 X 2 Y 3 X .spc";
  for (const char* rule :
       {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
    text += std::string(" ") + rule + " 150";
  return text + R"(
    .boa 4 0 0 10000 0 0 10000 0 10000 10000 0 10000 10000 0 10000 0 0 10000 0 0 -3000
    .net "N" U S 200 V "P"
    .pad "P" 200 1 3 1 -500 0 500 0 32766 S 1 3 1 -500 0 500 0 32766
    .sym "S" 1 "a" 0 0 .pak "S" "S" 1 "a" "P" 15 .par "S" "S" 0
    .com "A" "S" "a" 900 2000 45 0
    .com "B" "S" "a" 900 8000 45 0
    .con "N" "A" 1 "B" 1
    .eof)";
}

constexpr int HIGHEST_EFFORT = 10;

// Routes the board and returns how many connections are left. At the highest effort other routing gives way.
size_t openAfterRouting(const std::string& board, int effort = HIGHEST_EFFORT) {
  // The board goes through a file because the loader reads one. The directory is declared before
  // the design and therefore outlives it.
  const scratch_directory_t scratch;
  scratch.write("board.rif", board);
  design_t design;
  setUpRouter(design, scratch.file("board.rif"));
  push_engine_t push(design);
  router_t router(design, push);
  setUpRouterTables(router);
  // The comparison gives one bool for the three options: at effort 10 they are on, at any other
  // effort off. The effort is also the number of passes, so effort 2 means two passes without
  // pushing or rerouting.
  design.options.errors = design.options.pushing = design.options.reroute = effort == HIGHEST_EFFORT;
  design.options.effort = design.options.passes = effort;
  selectNets(design, "*");
  autoRouteSelected(router);
  // Open connections are counted for the caller to judge. The checks inside the loop hold for
  // whatever was routed, even on a board that is expected to stay open.
  size_t open = 0;
  for (const auto& net : design.nets) {
    open += net->connections.size();
    EXPECT_EQ(netFaults(*net), "");
    for (const item_t* item : itemsOf(*net)) {
      // Tracks on a bond layer, such as the wires of the die, may carry an error mark. Tracks on
      // other layers may not.
      const bool isWire = design.layers[item->layers.low].isBond();
      EXPECT_FALSE(isTrack(item->kind) && !isWire && item->errorMark);
    }
  }
  // Counting has to come before this, as it reads the nets and items of the design that is torn
  // down here.
  routerTearDown(design);
  return open;
}

// Between its neighbours a pad can only be left the way it points.
TEST(TurnedParts, AreRoutedLikeThoseOnTheGrid) {
  // The pairs are the angles of the left and the right part. They cover both parts straight, both
  // turned, one of them turned, two different turns, and the die with its bond pads. A failure
  // with the die is reported as -1 degrees.
  for (const auto& [left, right] :
       {std::pair{0, 0}, {45, 45}, {45, 0}, {0, 45}, {30, 135}, {BONDED, 0}, {BONDED, 135}})
    EXPECT_EQ(openAfterRouting(twoRows(left, right)), 0) << left << " and " << right << " degrees";
}

TEST(TurnedParts, AreNotRoutedBesideTheBoard) {
  // The right part is moved from 11000, 5000 to 6000, 7000, which puts it ahead of the left part
  // when both are turned by 45 degrees.
  const point_t ahead{6000, 7000};
  EXPECT_EQ(openAfterRouting(twoRows(45, 45, ahead)), 0);
  // The board now begins at x = 12000, while the parts stand at 4000 and 6000. None of the three
  // connections may be routed out there. The line above shows that the same placement routes
  // completely on the full board, so it is the outline that stops it.
  EXPECT_EQ(openAfterRouting(twoRows(45, 45, ahead, 12000)), 3);
}

TEST(TurnedParts, GetNoCopperOverTheEdgeOfTheBoardForATrack) {
  EXPECT_EQ(openAfterRouting(pinsOverTheEdge()), 0);
}

// Its slanted pads end the free space around them in hundreds of steps.
TEST(TurnedParts, FarAwayLeaveLowEffortsTheirWays) {
  EXPECT_EQ(openAfterRouting(turnedPartAside(), 2), 0);
}

// Tracks run along both sides of the pin's way out, with no room for it to turn, or across it.
TEST(TurnedParts, AreLeftWhereLooseRoutingHemsThemIn) {
  struct case_t {
    std::vector<line_t> tracks;
    route_result_t result;
  };
  // The pin at 2000, 2000 leads out along the diagonal. The first two cases have tracks parallel
  // to it, moved by 150 in x and y to either side. They run on for 380 in the first case, after
  // which the way is open, and for 1500 in the second. The track of the third case crosses the
  // diagonal at 2300, 2300.
  for (const auto& [tracks, result] :
       {case_t{{{{1850, 2150}, {2230, 2530}}, {{2150, 1850}, {2530, 2230}}}, route_result_t::routed},
        {{{{1850, 2150}, {3350, 3650}}, {{2150, 1850}, {3650, 3350}}}, route_result_t::withConflicts},
        {{{{2150, 2450}, {2450, 2150}}}, route_result_t::withConflicts}}) {
    // The end of the first track tells the cases apart in a failure message: 2230, 3350 and 2450.
    SCOPED_TRACE(tracks.front().end.x);
    router_fixture_t board{"U"};
    net_t &net = board.net("A"), &other = board.net("B");
    pad_item_t& pin = board.pad(net, {2000, 2000}, {}, 300);
    board.pad(net, {6000, 2000});
    for (const line_t& track : tracks)  // as a loaded design has them
      setObjectFixState(board.track(other, track.start, track.end), fix_state_t::preroute);
    // These three records are the least that gives the pin a component with a side to leave by.
    // The package names RIGHT, and the angle of 45 degrees turns that side to the diagonal between
    // the tracks.
    rif_package_alternate_t package{.pins = {{.sideCode = RIGHT}}};
    rif_component_rec_t record{.packageAlternate = &package};
    component_t component{.record = &record, .pins = {{.pad = &pin}}};
    pin.component = &component;
    pin.angle = 45;
    pin.sides = RIGHT;
    board.connect();
    // With a single layer and no vias, the way out has to be found among the tracks themselves.
    board.design.options.vias = false;
    board.design.options.errors = true;
    board.start(net);
    board.routeFrom(pin);
    collectTargets(board.router.search);
    EXPECT_EQ(searchRoute(board.router.search, *pin.group, 22).result, result);
    // The component lives in this round of the loop and is destroyed before the board, which was
    // declared earlier. Without this line the pin would point to a dead component while the board
    // is taken down.
    pin.component = nullptr;
  }
}

// The shortest way out runs between two pads, from where no track gets round them.
TEST(TurnedParts, AreLeftOnTheirOpenSide) {
  // Pads are 218680 across and 254000 from centre to centre, so 35320 lie between two neighbours
  // in a row. With a spacing of 10000 on both sides 15320 are left, less than the 20000 given for
  // the net.
  std::string text = ".rif 6 .btp 0 0 0 0 P 1 5000 .rol 1 U .spc";
  for (const char* rule :
       {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
    text += std::string(" ") + rule + " 10000";
  text += R"(
    .boa 4 0 0 3000000 0 0 3000000 0 3000000 3000000 0 3000000 3000000 0 3000000 0 0 3000000 0 0 0
    .net "N" U S 20000 V "" .pad "P" 0 1 1 1 -109340 0 109340 0 32766 S .sym "S" 16 "a")";
  std::string pads;
  // Pins fill four rows of four, from left to right. Connections count them from 1, so pins 14 and
  // 15 are neighbours in the middle of the last row, and pin 4 is the end of the first row. The
  // part is then turned by 315 degrees.
  for (int pin = 0; pin < 16; ++pin) {
    text += " " + std::to_string(pin % 4 * 254000) + " " + std::to_string(pin / 4 * 254000);
    pads += " \"P\" 15";
  }
  text += " .pak \"K\" \"S\" 16 \"a\"" + pads + R"( .par "T" "K" 0 .com "U" "T" "a" 1446905 1398918 315 0
    .con "N" "U" 14 "U" 15 "U" 4 .eof)";
  // Effort 1 allows one pass without pushing or rerouting, so a poor choice of side is not mended
  // later.
  EXPECT_EQ(openAfterRouting(text, 1), 0);
}

// Both pads lie at y = 3000, 6000 apart with nothing between them. A path of one record means a
// single straight track, without a jog where it leaves one turned square or enters the other.
TEST(TurnedParts, AreJoinedStraightWhereTheyFaceEachOtherOnTheGrid) {
  for (const float angle : {30.0f, 45.0f}) {
    router_fixture_t board{"X"};
    net_t& net = board.net("A");
    const pad_definition_t& square =
        board.padDefinition("SQUARE", board_fixture_t::rectangle({{-300, -300}, {300, 300}}));
    const auto addPad = [&](point_t at) {
      item_t* pad = createPadItem(board.design, net.groups, &square, at, nullptr, 0, angle, spanOf(1, 1),
                                  fix_state_t::fixed);
      addItemToDesign(board.design, *pad);
      return pad;
    };
    item_t* source = addPad({2000, 3000});
    addPad({8000, 3000});
    board.connect();
    board.design.options.vias = false;
    board.start(net);
    board.routeFrom(*source);
    collectTargets(board.router.search);
    EXPECT_EQ(searchRoute(board.router.search, *source->group, 22).path.size(), 1) << angle;
  }
}

// Also where loose routing is out of sight.
TEST(TurnedParts, KeepTheViasOfTheirNetAway) {
  router_fixture_t board{"XX"};
  net_t& net = board.net("A");
  const pad_definition_t& square =
      board.padDefinition("SQUARE", board_fixture_t::rectangle({{-300, -300}, {300, 300}}));
  addItemToDesign(board.design, *createPadItem(board.design, net.groups, &square, {500, 300}, nullptr, 0, 30,
                                               spanOf(1, 1), fix_state_t::fixed));
  // The source is on layer 2 alone and the square on layer 1 alone, so a way between them needs a
  // via. The square is close by, at 500, 300, which tempts the search to put the via next to it.
  item_t& source = board.pad(net, {0, 0}, spanOf(2, 2));
  net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100));
  board.connect();
  board.start(net);
  board.routeFrom(source);
  collectTargets(board.router.search);
  // Set after the targets are collected and right before the search, which is the step that is
  // tested in this mode.
  board.router.search.relaxedObstacles = true;
  const path_t path = searchRoute(board.router.search, *source.group, 22).path;
  const auto via = std::ranges::find(path, path_record_t::via, &path_record_t::kind);
  // The via is dereferenced below, so a path without one has to end the test here.
  ASSERT_NE(via, path.end());
  EXPECT_FALSE(crowdsSurfacePad(board.design, board.via(net, via->position)));
}

// Bond pads fan out around a die: on both sides the one above reaches farther than the one that is wanted.
TEST(TurnedParts, AreFoundBehindNeighboursThatReachFarther) {
  router_fixture_t board{"U"};
  net_t &net = board.net("A"), &other = board.net("B");
  const pad_definition_t& narrow =
      board.padDefinition("NARROW", board_fixture_t::rectangle({{-150, -75}, {150, 75}}));
  // The pads are 300 long and 150 wide, stand 260 apart in y and turn by 4 degrees more from one
  // to the next: 14, 18 and 22. The wanted one is in the middle.
  addItemToDesign(board.design, *createPadItem(board.design, net.groups, &narrow, {4000, 4000}, nullptr, 0,
                                               18, spanOf(1, 1), fix_state_t::fixed));
  board.pad(other, {4000, 3740}, {}, narrow, 14);
  board.pad(other, {4000, 4260}, {}, narrow, 22);
  // The source lies to the right at the same height as the wanted pad. With one layer and no vias,
  // the way has to come in between the two neighbours.
  item_t& source = board.pad(net, {6000, 4000});
  board.connect();
  board.design.options.vias = false;
  board.start(net);
  board.routeFrom(source);
  collectTargets(board.router.search);
  EXPECT_EQ(searchRoute(board.router.search, *source.group, 22).result, route_result_t::routed);
}

// Set back between others, midway between two grid lines.
TEST(SlantedPads, LeaveAWayOutWhereNoGridLineLeadsIn) {
  router_fixture_t board{"U"};
  net_t &net = board.net("A"), &other = board.net("B");
  board.pad(net, {5000, 2050}, {}, 50);
  pad_item_t& source = board.pad(net, {0, 0});
  // The outline widens from 100 at x = -1200 to 200 at x = 600. With the pads at y = 1770 and
  // 2330, the gap between them is 460 at its left mouth and 360 at its right end. The target sits
  // inside at x = 5000, halfway between the two pads.
  const pad_definition_t& slanted = board.padDefinition("SLANTED", {{{-1200, -50}, {600, -100}},
                                                                    {{600, -100}, {600, 100}},
                                                                    {{600, 100}, {-1200, 50}},
                                                                    {{-1200, 50}, {-1200, -50}}});
  for (const coord_t y : {1770, 2330}) board.pad(other, {5000, y}, {}, slanted);
  board.connect();
  board.design.options.vias = false;
  board.start(net);
  // Both modes have to find the way on the same board. The source and the targets are set up again
  // before each search, whereas start(net) is needed once.
  for (const int effortMode : {15, 22}) {
    board.routeFrom(source);
    collectTargets(board.router.search);
    EXPECT_EQ(searchRoute(board.router.search, *source.group, effortMode).result, route_result_t::routed);
  }
}

}  // namespace
}  // namespace kavit
