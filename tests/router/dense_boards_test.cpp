// What it takes to settle boards without room to spare.
#include <gtest/gtest.h>
#include <numbers>

#include "checks/copper_ways.h"
#include "checks/delay_check.h"
#include "checks/pin_order.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "design/loaded_design.h"
#include "design/measuring/separation.h"
#include "design/records/statistics.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/placement_rotation.h"
#include "geometry/point_in_outline.h"
#include "geometry/shape.h"
#include "router/passes/autoroute.h"
#include "router/router.h"
#include "router/search/vias/outline_keep_outs.h"
#include "runtime/text/formatted.h"

namespace kavit {
namespace {

// Half the board's width: a millimetre has 100000 units, and the board runs from 0 to 5000000 both
// ways, which the places near its edges below rely on.
constexpr coord_t MIDDLE = 2500000;

// With spacings of 0.08 mm and a grid of 0.05 mm.
std::string spacedBoard(const std::string& layers) {
  std::string board = boardText(layers, "0 0 0 0 P 1 5000");
  // Finds any number that begins with 100, not just 100 itself: 1000000 would turn into 80000000.
  // So this has to run on the bare board, before nets and parts are added. The loop ends because
  // the new text holds no match.
  for (size_t at; (at = board.find(" 100")) != std::string::npos;) board.replace(at, 4, " 8000");
  return board;
}

// Job M, or job F.
route_pass_state_t routeAll(design_t& design, bool negotiates) {
  // The router works with the push engine, so the engine is declared first and destroyed last.
  // Both live in this function alone: callers get a copy of the pass state with its counts, and
  // find the tracks and vias in the design.
  push_engine_t push(design);
  router_t router(design, push);
  // One flag sets all three, so a test can cover both ways of working: with conflicts, pushing and
  // rerouting allowed, or with none of them. The number of passes is left as the caller set it.
  design.options.errors = design.options.pushing = design.options.reroute = negotiates;
  design.options.contour = true;
  design.options.effort = 10;
  setUpRouterTables(router);
  selectNets(design, "*");
  autoRouteSelected(router);
  return router.pass;
}

// A grid of balls at a pitch of 0.8 mm, each with a net to a pin in one of two rows at the board's edges.
std::string ballGrid(int side, const std::string& layers = "1 X 2 Y 3 X 4 Y 5 X 6 Y") {
  // Ball i stands in column i % side and row i / side. Its net and pin carry the same number, but
  // balls count from 1. With side 3, ball 7 lies at (80000, 160000), is number 8 of its part, and
  // being odd goes to the lower row, to P7 at (470000, 500000).
  std::string nets, balls, pads, pins, connections;
  for (int i = 0; i < side * side; ++i) {
    const std::string number = std::to_string(i), net = "\"N" + number + "\"", pin = "\"P" + number + "\"";
    nets += " .net " + net + " U S 13500 V \"V\"";
    balls += " " + std::to_string(i % side * 80000) + " " + std::to_string(i / side * 80000);
    pads += " \"BALL\" 15";
    // Two pins share an x, so side 10 ends at 200000 + 49 * 90000 = 4610000, still on the board.
    // Side 11 would reach 5600000, past its edge.
    pins += " " + pin + " \"PIN\" \"a\" " + std::to_string(200000 + i / 2 * 90000) +
            (i % 2 ? " 500000" : " 4500000") + " 0 0 .com";
    connections += " .con " + net + " \"U\" " + std::to_string(i + 1) + " " + pin + " 1";
  }
  // The grid's place is that of its first ball, so it grows from the board's middle to the right
  // and up: side 5 covers 2500000 to 2820000, which the test with the cut-out relies on.
  const std::string count = std::to_string(side * side), at = " " + std::to_string(MIDDLE);
  return spacedBoard(layers) + nets +
         R"( .pad "V" 20000 1 6 1 -25000 0 25000 0 32766 S 1 6 1 -25000 0 25000 0 32766
      .pad "BALL" 0 1 1 1 -20000 0 20000 0 32766 S 6 6 1 -20000 0 20000 0 32766 .sym "ONE" 1 "a" 0 0
      .sym "GRID" )" +
         count + " \"a\"" + balls + R"( .pak "PIN" "ONE" 1 "a" "V" 15 .pak "GRID" "GRID" )" + count +
         " \"a\"" + pads + R"( .par "PIN" "PIN" 0 .par "GRID" "GRID" 0 .com)" + pins + R"( "U" "GRID" "a")" +
         at + at + " 0 0" + connections;
}

TEST(BallGrids, SettleInTheFirstPassAndKeepNoViaThatLeadsNowhere) {
  const std::unique_ptr<design_t> design = loadText(ballGrid(10));
  const route_pass_state_t pass = routeAll(*design, true);
  EXPECT_EQ(std::tuple(pass.routed, pass.errors, pass.failed), std::tuple(100, 0, 0));
  for (const auto& net : design->nets)
    for (const item_t* item : itemsOf(*net))
      EXPECT_TRUE(item->kind != item_kind_t::via || item->start.size() + item->end.size() >= 2)
          << net->name();
}

// No way leads to half of the pins.
TEST(BallGrids, KeepNoViasForConnectionsThatStayOpen) {
  std::string text = ballGrid(3);
  // The keep-out covers layers 1 to 6 across the whole board, between y 1000000 and 1100000. Of
  // the nine pins the odd ones, P1, P3, P5 and P7, lie below it at 500000, so just four
  // connections fail.
  text.insert(text.find(".pad"),
              ".trn 1 6 4 0 1000000 5000000 1000000 0 5000000 1000000 5000000 1100000 0 "
              "5000000 1100000 0 1100000 0 0 1100000 0 1000000 0 ");
  const std::unique_ptr<design_t> design = loadText(text);
  EXPECT_EQ(routeAll(*design, true).failed, 4);
  // A net that stays open holds three items when it has no routing; one more would be a track or
  // via left from a failed try.
  for (const auto& net : design->nets)
    EXPECT_TRUE(net->connections.empty() || itemsOf(*net).size() == 3) << net->name() << " has routing";
}

TEST(BallGrids, JoinNeighboursByAStraightTrack) {
  std::string text = ballGrid(4);
  const std::string below = R"(.con "N9" "U" 10 "P9" 1)", end = R"("U" 6 "P5" 1)";
  // Balls 6 and 10 are i = 5 and i = 9, both in column 1 and in rows 1 and 2, thus 80000 apart. N9
  // gives up ball 10 so that the ball is not in two nets. Both texts have to match what ballGrid
  // writes: erase and replace throw when find returns npos.
  text.erase(text.find(below), below.size());
  text.replace(text.find(end), end.size(), R"("U" 6 "U" 10)");
  const std::unique_ptr<design_t> design = loadText(text);
  EXPECT_EQ(routeAll(*design, true).failed, 0);
  const route_stats_t stats = netRouteStats(*design, *findNet(*design, "N5"));
  EXPECT_EQ(std::pair(stats.vias, stats.total), std::pair(0, 80000.0));
}

TEST(BallGrids, HaveNoViasWhereTheBoardIsCutOut) {
  std::string text = ballGrid(5);
  text.insert(text.find(".net"),
              "C 4 2400000 2400000 3000000 2400000 0 3000000 2400000 3000000 3000000 0 "
              "3000000 3000000 2400000 3000000 0 2400000 3000000 2400000 2400000 0 ");
  const std::unique_ptr<design_t> design = loadText(text);
  routeAll(*design, true);
  // The hole runs from 2400000 to 3000000 and encloses all 25 balls. The pins outside use the pad
  // V as vias do, but count as pads, so they do not disturb the 0. How many connections fail is
  // left open.
  EXPECT_EQ(boardRouteStats(*design).vias, 0);
}

// B runs over all four via sites of the ball in the middle, and no track leads out between the others.
TEST(BallGrids, GetTheirViasWhereOthersCanGoElsewhere) {
  // Balls of radius 33000 leave 14000 between neighbours, while a track needs 10000 + 2 * 8000 =
  // 26000. A via of radius 15000 does fit amid four: its centre is 56569 from theirs, which leaves
  // 8569 for a spacing of 8000. Ball 5, at (2500000, 2500000), depends on such a via, and B's
  // tracks at y 2540000 and 2460000 run through the centres of all four places.
  const std::unique_ptr<design_t> design = loadText(spacedBoard("1 X 2 Y") + R"(
      .net "A" U S 10000 V "V" .net "B" U S 10000 V "V"
      .pad "V" 10000 1 2 1 -15000 0 15000 0 32766 S 1 2 1 -15000 0 15000 0 32766
      .pad "PIN" 50000 1 2 1 -50000 0 50000 0 32766 S 1 2 1 -50000 0 50000 0 32766
      .pad "BALL" 0 1 1 1 -33000 0 33000 0 32766 S 2 2 1 -33000 0 33000 0 32766
      .sym "ONE" 1 "a" 0 0
      .sym "GRID" 9 "a" 0 0 80000 0 160000 0 0 80000 80000 80000 160000 80000 0 160000 80000 160000 160000 160000
      .pak "PIN" "ONE" 1 "a" "PIN" 15
      .pak "GRID" "GRID" 9 "a" "BALL" 15 "BALL" 15 "BALL" 15 "BALL" 15 "BALL" 15 "BALL" 15 "BALL" 15 "BALL" 15
      "BALL" 15 .par "PIN" "PIN" 0 .par "GRID" "GRID" 0
      .com "U" "GRID" "a" 2420000 2420000 0 0 .com "P" "PIN" "a" 3100000 2500000 0 0
      .com "Q" "PIN" "a" 2200000 2700000 0 0 .com "R" "PIN" "a" 2200000 2300000 0 0
      .con "A" "U" 5 "P" 1 .con "B" "Q" 1 "R" 1
      .rou "B" 2 10000 U 2200000 2700000 2200000 2540000 2 10000 U 2200000 2540000 2800000 2540000
      2 10000 U 2800000 2540000 2800000 2460000 2 10000 U 2800000 2460000 2200000 2460000
      2 10000 U 2200000 2460000 2200000 2300000)");
  const route_pass_state_t pass = routeAll(*design, true);
  EXPECT_EQ(std::tuple(pass.errors, pass.failed), std::tuple(0, 0));
}

// Between four balls of its own net a via of 0.5 mm is a hair too large, also where its copper lies in parts.
TEST(BallGrids, GetNoViasThatTouchTheirPads) {
  std::string balls, pads, pins;
  for (int i = 0; i < 25; ++i) {
    balls += " " + std::to_string(i % 5 * 80000) + " " + std::to_string(i / 5 * 80000);
    pads += " \"BALL\" 15";
    pins += " \"U\" " + std::to_string(i + 1);
  }
  // The middle between four balls is 56569 from their centres, but pad and via need 33000 + 25000
  // = 58000 to stay apart. Each place inside the grid is thus at least 1431 short, and the vias
  // have to stand outside it.
  const std::unique_ptr<design_t> design =
      loadText(boardText("1 X 2 P 3 X 4 Y", "0 0 0 1 P 1 5000") + R"( .net "A" U S 10000 V "V"
      .pop "A" 2 4 100000 100000 4900000 100000 0 4900000 100000 4900000 4900000 0
      4900000 4900000 100000 4900000 0 100000 4900000 100000 100000 0
      .pad "V" 10000 1 4 1 -25000 0 25000 0 32766 S 1 4 1 -25000 0 25000 0 32766
      .pad "BALL" 0 1 1 1 -33000 0 33000 0 32766 S 4 4 1 -33000 0 33000 0 32766
      .sym "GRID" 25 "a")" +
               balls + R"( .pak "GRID" "GRID" 25 "a")" + pads + R"( .par "GRID" "GRID" 0
      .com "U" "GRID" "a" 2420000 2420000 0 0 .con "A")" +
               pins);
  EXPECT_EQ(routeAll(*design, true).failed, 0);
  // Without a via the loop below would compare nothing and pass.
  EXPECT_GT(boardRouteStats(*design).vias, 0);
  const std::vector<item_t*> items = itemsOf(*design->nets.front());
  for (const item_t* via : items)
    for (const item_t* pad : items)
      if (via->kind == item_kind_t::via && pad->kind == item_kind_t::pad) {
        EXPECT_GT(pointDistance(referencePoint(*via), referencePoint(*pad)), 25000 + 33000);
      }
}

// Checks let that pass within a net, but the solder would run into their holes. The second net of a pair
// follows the first to its pins; a pad at 45 degrees stands in a ring that hardly leaves room for a via
// beside it.
TEST(Vias, StayOffTheSurfacePadsOfTheirNet) {
  // Writes a rectangle around the pin from half its width and half its height. An outline names
  // both ends of each edge, with a 0 behind them for a straight one, so each corner comes twice
  // and the last edge has to end where the first began.
  const auto box = [](const std::string& x, const std::string& y) {
    return " 4 -" + x + " -" + y + " " + x + " -" + y + " 0 " + x + " -" + y + " " + x + " " + y + " 0 " + x +
           " " + y + " -" + x + " " + y + " 0 -" + x + " " + y + " -" + x + " -" + y + " 0";
  };
  const std::string nets = R"(.net "A" U S 15000 V "V" .net "B" U S 15000 V "V")";
  const std::string vias = R"( .pad "V" 25000 1 2 1 -25000 0 25000 0 32766 S 1 2 1 -25000 0 25000 0 32766)";
  const auto pads = [](const std::string& shape) { return R"( .pad "P" 0 1 1)" + shape + " S 2 2" + shape; };
  // In the second board the ring's inner edge is 75000 from the pad's centre. A via of radius
  // 25000 with 8000 of spacing can have its centre at 42000 both ways, 59397 out along the
  // diagonal, and the turned pad's flat side lies at 30000. That leaves 4397 between via and pad:
  // a place exists, but with little play.
  const std::string boards[] = {nets + vias + pads(box("25000", "70000")) + R"(
      .sym "S" 2 "a" 0 0 100000 0 .pak "S" "S" 2 "a" "P" 15 "P" 15 .par "S" "S" 0
      .com "U" "S" "a" 1500000 2500000 270 0 .com "V" "S" "a" 2500000 4000000 270 0
      .con "A" "U" 1 PAIR "D" "V" 1 PAIR "D" .con "B" "U" 2 PAIR "D" "V" 2 PAIR "D")",
                                nets + R"(
      .cop "B" 1 4 900000 900000 1100000 900000 0 1100000 900000 1100000 1100000 0
      1100000 1100000 900000 1100000 0 900000 1100000 900000 900000 0
      C 4 925000 925000 1075000 925000 0 1075000 925000 1075000 1075000 0
      1075000 1075000 925000 1075000 0 925000 1075000 925000 925000 0)" +
                                    vias + pads(box("30000", "30000")) +
                                    R"( .sym "S" 1 "a" 0 0 .pak "S" "S" 1 "a" "P" 15 .par "S" "S" 0
      .com "U" "S" "a" 1000000 1000000 45 0 .com "V" "S" "a" 2500000 1000000 0 0 .con "A" "U" 1 "V" 1)"};
  for (const std::string& board : boards)
    for (const bool negotiates : {false, true}) {
      const auto design = loadText(".rif 5" + spacedBoard("1 X 2 Y").substr(6) + board);
      routeAll(*design, negotiates);
      const std::vector<item_t*> items = itemsOf(*findNet(*design, "A"));
      for (const item_t* via : items)
        for (const item_t* pad : items)
          EXPECT_FALSE(via->kind == item_kind_t::via && pad->kind == item_kind_t::pad &&
                       copperTouches(*via, *pad))
              << negotiates << board;
    }
}

// A round pad of 2 mm, and one in the middle of the board.
TEST(PadsAtTheEdgeOfTheBoard, AreRouted) {
  // The pad's radius is 100000, so the first four hang over the edge: at x 15000 the pad reaches
  // 85000 past it. Even the last one, centred 20000 outside, has 80000 of its copper on the board,
  // where a track can end.
  const struct {
    const char* what;
    point_t at;
  } cases[] = {
      {"on the left", {15000, 2500000}},    {"at the bottom", {2500000, 15000}},
      {"on the right", {4990000, 2500000}}, {"at the top", {2500000, 4990000}},
      {"centre on the edge", {0, 2500000}}, {"centre beyond", {2500000, 5020000}},
  };
  for (const bool negotiates : {false, true})
    for (const auto& [what, at] : cases) {
      SCOPED_TRACE(what);
      const std::unique_ptr<design_t> design = loadText(spacedBoard("1 X 2 Y") + R"(.net "N" U S 10000 V "PAD"
      .pad "PAD" 0 1 2 1 -100000 0 100000 0 32766 S 1 2 1 -100000 0 100000 0 32766
      .sym "ONE" 1 "a" 0 0 .pak "PIN" "ONE" 1 "a" "PAD" 15 .par "PIN" "PIN" 0
      .com "A" "PIN" "a" )" + std::to_string(at.x) + " " +
                                                        std::to_string(at.y) +
                                                        R"( 0 0 .com "B" "PIN" "a" 2500000 2600000 0 0
      .con "N" "A" 1 "B" 1)");
      EXPECT_EQ(routeAll(*design, negotiates).routed, 1);
    }
}

// They cover the edge between them, and only beyond it is there room.
TEST(PadsAtTheEdgeOfTheBoard, AreNotJoinedOutsideIt) {
  // The outline is not centred on the pin. With the pins at y 600000, the board's upper edge, both
  // pads run from 580000 to 630000, and the gap between them from x 365000 to 415000.
  const std::string pad =
      " 4 -15000 -20000 65000 -20000 0 65000 -20000 65000 30000 0 65000 30000 -15000 30000 0 -15000 30000 "
      "-15000 -20000 0";
  const std::unique_ptr<design_t> design = loadText(R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 X
      .spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000
      P-C 10000 P-R 5000 .boa 4 0 0 1000000 0 0 1000000 0 1000000 600000 0 1000000 600000 0 600000 0
      0 600000 0 0 0 .net "A" U S 20000 V "" .pad "P" 0 1 1)" +
                                                    pad + " S 1 1" + pad + R"( .sym "S" 2 "a" 0 0 130000 0
      .pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 300000 600000 0 0
      .con "A" "U" 1 "U" 2)");
  EXPECT_EQ(routeAll(*design, true).failed, 1);
}

// Both ways out of the grid pass the pin of another net that is still to be routed.
TEST(WaitingPins, SendNoWayRoundTheBoard) {
  const std::unique_ptr<design_t> design = loadText(R"(.rif 5 .btp 0 0 0 0 P 12700 12700 .rol 1 X 2 Y
      .spc T-P 22500 T-V 22500 T-T 15000 T-C 10500 T-R 22500 V-P 22500 V-V 15000 V-C 22500 V-R 22500 P-P 22500 P-C 22500 P-R 22500
      .boa 4 -3000000 -2000000 -1000000 -2000000 0 -1000000 -2000000 -1000000 0 0 -1000000 0 -3000000 0 0 -3000000 0 -3000000 -2000000 0
      .net "A" U S 15000 1 30000 V "" .net "B" U S 20000 V ""
      .pad "PIN" 0 1 1 4 -38100 -38100 38100 -38100 0 38100 -38100 38100 38100 0 38100 38100 -38100 38100 0
      -38100 38100 -38100 -38100 0 S 2 2 4 -38100 -38100 38100 -38100 0 38100 -38100 38100 38100 0 38100 38100 -38100 38100 0 -38100 38100 -38100 -38100 0
      .sym "GRID" 9 "a" 0 0 0 127000 0 254000 127000 0 127000 127000 127000 254000 254000 0 254000 127000 254000 254000
      .sym "ONE" 1 "a" 0 0 .pak "ONE" "ONE" 1 "a" "PIN" 15
      .pak "GRID" "GRID" 9 "a" "PIN" 3 "PIN" 10 "PIN" 14 "PIN" 1 "PIN" 4 "PIN" 10 "PIN" 8 "PIN" 10 "PIN" 4
      .par "GRID" "GRID" 1 .par "ONE" "ONE" 0
      .com "U" "GRID" "a" -2250700 -1022100 17 1 .com "P" "ONE" "a" -3106200 -1898400 45 1
      .con "A" "U" 4 "U" 8 .con "B" "U" 1 "P" 1)");
  routeAll(*design, true);
  // Balls 4 and 8 are diagonal neighbours at a pitch of 127000: 179605 apart, or 254000 along the
  // axes. The limit allows a detour past B's ball, but not a way round the board. B itself is not
  // checked; its pin P lies at x -3106200, left of the board's edge at -3000000.
  EXPECT_LT(netRouteStats(*design, *findNet(*design, "A")).total, 1000000);
}

// The first way leaves the second pin where the next one has to.
TEST(OrderedNets, AreCompletedThoughTheFirstWayIsInTheWay) {
  // The order takes pins 3, 1 and 4 of the chip, then P. Pins 3 and 4 are on its right side and
  // pin 1 is on the left, 400000 away, so the chain has to cross the chip twice.
  std::string text = boardText("1 X 2 Y", "0 0 0 0 P 5000 5000") + R"(
      .net "A" U S 15000 V "V" D MAXSTUB 0 .pad "V" 25000 1 2 1 -25000 0 25000 0 32766 S 1 2 1 -25000 0 25000 0 32766
      .pad "PIN" 0 1 1 4 -20000 -10000 20000 -10000 0 20000 -10000 20000 10000 0 20000 10000 -20000 10000 0
      -20000 10000 -20000 -10000 0 S 2 2 1 -25000 0 25000 0 32766
      .sym "CHIP" 4 "a" -200000 -75000 -200000 -25000 200000 -25000 200000 -75000 .sym "ONE" 1 "a" 0 0
      .pak "CHIP" "CHIP" 4 "a" "PIN" 15 "PIN" 15 "PIN" 15 "PIN" 15 .pak "ONE" "ONE" 1 "a" "PIN" 15
      .par "CHIP" "CHIP" 0 .par "ONE" "ONE" 0
      .com "U" "CHIP" "a" 1370042 936994 0 0 .com "P" "ONE" "a" 1352936 570939 0 1
      .con "A" "U" 3 O "1" "U" 1 O "2" "U" 4 O "3" "P" 1 O "4")";
  // Pads and parts are in the text already, so the blank behind 100 matters: without it the pad's
  // 10000 would match, too, and become 1500000.
  for (size_t at; (at = text.find(" 100 ")) != std::string::npos;) text.replace(at, 5, " 15000 ");
  text.replace(text.find('6'), 1, "5");  // pins have their order in the net there
  const std::unique_ptr<design_t> design = loadText(text);
  design->options.passes = 10;
  EXPECT_EQ(routeAll(*design, true).failed, 0);
}

// Neither where two branches would cross, nor through a copper area that the first way leads over.
TEST(OrderedNets, TakeNoShortCutsThroughThemselves) {
  // Both strings end in the middle of a record. The first waits for the number behind MAXSTUB, the
  // second for the name and place of a component, so each board's own text has to go on with P1
  // and write .com for the later ones alone.
  const std::string rules = " .cla \"C\" -1 SPO \"1\" .net \"A\" U S 15000 V \"\" C \"C\" D MAXSTUB ";
  const std::string parts = R"( .pad "P" 0 1 1 1 -40000 0 40000 0 32766 S .sym "S" 1 "a" 0 0
      .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0 .com )";
  const std::string boards[] = {
      rules + "0" + parts + R"("P1" "T" "a" 2900000 900000 0 0 .com "P2" "T" "a" 1400000 600000 0 0
      .com "P3" "T" "a" 800000 500000 0 0 .com "P4" "T" "a" 700000 1300000 0 0 .com "P5" "T" "a" 2000000 500000 0 0
      .con "A" "P1" 1 O "1" "P2" 1 O "2" B "1" "P3" 1 O "2" B "2" "P4" 1 O "3" B "1" "P5" 1 O "3" B "2")",
      rules + "50000" + R"( .cop "A" 1 4 2720000 520000 2880000 520000 0 2880000 520000 2880000 680000 0
      2880000 680000 2720000 680000 0 2720000 680000 2720000 520000 0)" +
          parts + R"(
      "P1" "T" "a" 500000 1400000 0 0 .com "P2" "T" "a" 3000000 300000 0 0 .com "P3" "T" "a" 1400000 700000 0 0
      .con "A" "P1" 1 O "1" "P2" 1 O "2" "P3" 1 O "3")"};
  std::string start = spacedBoard("1 U");
  start.replace(start.find('6'), 1, "5");  // pins have their order in the net there
  for (const std::string& board : boards) {
    for (const bool negotiates : {true, false}) {
      const std::unique_ptr<design_t> design = loadText(start + board);
      EXPECT_EQ(routeAll(*design, negotiates).failed, 0);
      net_t& net = *findNet(*design, "A");
      EXPECT_EQ(countOrderErrors(*design, net), 0);
      // The two counts look at different things: one at the order of the pins, the other at copper
      // that closes a loop, as it does where branches cross or a track meets its copper area
      // twice.
      EXPECT_EQ(copper_ways_t(*design, net).countRings(), 0u);
    }
  }
}

TEST(OrderedNets, AreCompletedWhateverRoutingCameWithTheBoard) {
  // Each text goes on from .btp 0 0 0 0 P 1, so it begins with the number that ends that record.
  // The spacings have to end with T-P and five digits, because the outline is inserted right
  // behind them.
  const std::string boards[] = {
      // A way leaves the second pin beside the track that is there.
      R"(5000 .rol 1 X .spc P-R 15000 P-C 15000 P-P 7500 V-R 15000 V-C 15000 V-V 15000 V-P 15000 T-R 15000 T-C 15000
      T-T 15000 T-V 15000 T-P 30000 .net "A" U S 40000 V "" D MAXSTUB 50000
      .pad "PIN" 0 1 1 1 -38100 0 38100 0 32766 S 1 1 1 -38100 0 38100 0 32766
      .sym "ROW" 3 "a" 0 0 129301 0 258601 0 .sym "ONE" 1 "a" 0 0
      .pak "ROW" "ROW" 3 "a" "PIN" 15 "PIN" 15 "PIN" 15 .pak "ONE" "ONE" 1 "a" "PIN" 15
      .par "ROW" "ROW" 0 .par "ONE" "ONE" 0
      .com "P" "ONE" "a" 370000 380000 45 0 .com "U" "ROW" "a" 554505 1101098 17 0
      .con "A" "U" 3 O "1" "U" 1 O "2" "P" 1 O "3" .rou "A" 1 40000 U 571492 581492 571492 1101098)",
      // The track that is there shuts a pin in.
      R"(2500 .rol 4 Y 3 U 2 N 1 X .spc P-R 15000 P-C 15000 P-P 15000 V-R 15000 V-C 15000 V-V 15000 V-P 15000
      T-R 15000 T-C 15000 T-T 15000 T-V 15000 T-P 15000 .cla "C" 0 SPO "1" .net "A" U S 15000 V "V" C "C" D
      .pad "V" 25000 1 4 1 -25000 0 25000 0 32766 S 1 4 1 -25000 0 25000 0 32766
      .pad "PIN" 0 1 1 1 -35000 0 35000 0 32766 S 4 4 1 -35000 0 35000 0 32766
      .sym "ROW" 3 "a" 777 0 225777 0 450777 0 .pak "ROW" "ROW" 3 "a" "PIN" 15 "PIN" 15 "PIN" 15 .par "ROW" "ROW" 0
      .com "P" "ROW" "a" 2945000 1097500 180 0 .com "U" "ROW" "a" 1340000 715000 30 0
      .con "A" "P" 3 O "5" "U" 1 O "4" "P" 1 O "3" "P" 2 O "2" "U" 3 O "1"
      .rou "A" 1 15000 U 1468411 1097500 2494223 1097500 1 15000 U 1392634 745388 1468411 789138
      1 15000 U 1340672 715388 1392634 745388 1 15000 U 1340672 715000 1622500 715000)",
      // A component has moved away from its track.
      R"(5000 .rol 1 X 2 Y .spc P-R 15000 P-C 15000 P-P 15000 V-R 15000 V-C 15000 V-V 15000 V-P 15000 T-R 15000
      T-C 15000 T-T 15000 T-V 15000 T-P 15000 .net "A" U S 20000 V "V" D MAXSTUB 300000
      .pad "V" 20000 1 2 1 -25000 0 25000 0 32766 S 1 2 1 -25000 0 25000 0 32766
      .pad "P" 0 1 1 1 -50000 0 50000 0 32766 S 2 2 1 -50000 0 50000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "K" "K" 0
      .com "U1" "K" "a" 1400000 465000 0 0 .com "U2" "K" "a" 1500000 1400000 0 0 .com "U3" "K" "a" 500000 700000 0 0
      .con "A" "U1" 1 "U2" 1 "U3" 1 .rou "A" 1 20000 U 1500000 1400000 1500000 700000
      1 20000 U 1500000 700000 1500000 500000 1 20000 U 500000 700000 1500000 700000)"};
  for (const std::string& board : boards) {
    std::string text = ".rif 5 .btp 0 0 0 0 P 1 " + board + " .eof";
    // T-P, its blank, five digits and one more character make ten, so the outline lands between
    // the spacings and the next record. With a spacing of 5000 it would land one character inside
    // the next keyword.
    text.insert(text.find("T-P ") + 10,
                ".boa 4 0 0 4000000 0 0 4000000 0 4000000 2000000 0 4000000 2000000 0 2000000 0"
                " 0 2000000 0 0 0 ");
    const std::unique_ptr<design_t> design = loadText(text);
    EXPECT_EQ(routeAll(*design, true).failed, 0);
    EXPECT_EQ(countOrderErrors(*design, *findNet(*design, "A")), 0);
  }
}

// What joins pins stays where nothing may be routed again, and what hangs loose goes.
TEST(OrderedNets, AreCompletedBesideRoutingThatStays) {
  // Here pins lists x and y of the pins in their order in the net, and tracks is what follows the
  // net's name in a .rou record. The given tracks stay, so the count of errors after routing has
  // to be the one given here.
  struct case_t {
    const char *rules, *pins, *tracks;
    int errors = 0;  // that the routing has already
  };
  const case_t cases[] = {
      // A track ends beside the centre of the first pin.
      {"", "750350 400000 735000 1290000",
       "1 15000 U 723900 400000 723900 660400 1 15000 U 723900 400000 749300 400000"},
      // The way to the third pin goes on from the loose end of a track that is not quite upright.
      {"", "1431050 1530000 1121050 1360000 270000 630000",
       "1 15000 U 1120000 1530000 1431050 1530000 1 15000 U 1120000 1360000 1120000 1530000 "
       "1 15000 U 1120000 1360000 1121050 1360000 1 15000 U 1071050 1360000 1120000 1360000 "
       "1 15000 F 1070000 630000 1071050 1360000"},
      // The first and the third pin are joined: the second one can only hang beside their track.
      {"MAXSTUB 100000", "300000 710000 720000 710000 300000 850000",
       "1 15000 U 300000 710000 630000 710000 1 15000 U 630000 710000 630000 850000 "
       "1 15000 U 300000 850000 630000 850000"},
      // Tracks that stay meet without a joint.
      {"", "1461050 1370000 801050 1790000 850000 820000",
       "1 15000 U 850000 820000 850000 1430000 1 15000 U 801050 1790000 1410000 1790000 "
       "1 15000 F 1410000 1425000 1410000 1790000 1 15000 U 1410000 1370000 1461050 1370000"},
      {"MAXSTUB 100000", "1460000 1760000 1271050 1040000 450000 1720000 1703333 490000 781050 1640000",
       "1 15000 U 781050 1640000 1190000 1640000 1 15000 U 1190000 520000 1190000 1640000 "
       "1 15000 U 1190000 520000 1645000 520000 1 15000 U 1645000 490000 1645000 520000 "
       "1 15000 U 1650000 490000 1703333 490000 1 15000 F 540000 490000 1645000 490000 "
       "1 15000 U 450000 1725000 540000 1720000 1 15000 F 1220000 1040000 1271050 1040000 "
       "1 15000 U 1271050 1040000 1461050 1040000 1 15000 U 1460000 1040000 1460000 1760000"},
      // They offer a nearer place to join than the next pin, but a wrong one.
      {"MAXSTUB 50000", "210021 210021 735056 420035 315028 525042 525042 420035 840063 105014",
       "1 15000 U 210021 210000 510000 210000 1 15000 U 315028 525000 315028 525042"},
      {"MAXSTUB 150000",
       "360007 240007 480007 480007 600007 360007 600007 240007 600007 480007 480007 360007",
       "1 15000 U 360007 240000 360007 240007 1 15000 U 360007 240000 600007 240000 1 15000 U 600007 240000 "
       "600007 240007 1 15000 U 480007 480000 480007 480007 1 15000 U 480007 480000 495000 480000 1 15000 U "
       "495000 480000 600007 480000 1 15000 U 495000 360007 495000 480000 1 15000 U 480007 360007 495000 "
       "360007 1 15000 U 600007 360000 600007 360007 1 15000 U 600000 360007 600007 360007 1 15000 U 600000 "
       "240007 600007 240007",
       2},
  };
  for (const case_t& each : cases) {
    std::string text = spacedBoard("1 X");
    text.replace(text.find('6'), 1, "5");  // pins have their order in the net there
    text += " .cla \"C\" 0 SPO \"1\" .net \"A\" U S 15000 V \"\" C \"C\" D " + std::string(each.rules) +
            " .pad \"P\" 0 1 1 1 -30000 0 30000 0 32766 S 1 1 1 -30000 0 30000 0 32766"
            " .sym \"S\" 1 \"a\" 0 0 .pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0";
    std::istringstream pins(each.pins);
    std::string x, y, order;
    // Turns the numbers into parts and an order. The first case gives part "1" at 750350 400000
    // and "2" at 735000 1290000, then the order "1" 1 O "1" "2" 1 O "2". The loop stops when no
    // full pair is left, so an odd number at the end would be dropped.
    for (int pin = 1; pins >> x >> y; ++pin) {
      const std::string number = "\"" + std::to_string(pin) + "\"";
      text += " .com " + number + " \"T\" \"a\" " + x + " " + y + " 0 0";
      order += " " + number + " 1 O " + number;
    }
    const std::unique_ptr<design_t> design =
        loadText(text + " .con \"A\"" + order + " .rou \"A\" " + each.tracks);
    EXPECT_EQ(routeAll(*design, false).failed, 0) << each.pins;
    // A count of no failures would also fit a net that was not tried; the empty list says that no
    // connection is open.
    EXPECT_TRUE(findNet(*design, "A")->connections.empty()) << each.pins;
    EXPECT_EQ(countOrderErrors(*design, *findNet(*design, "A")), each.errors) << each.pins;
  }
}

// The shortest way to the third pin branches off on the way to the second one, far too early for its signal.
TEST(OrderedNets, RunFromPinToPinWhereSignalsNeedTheTime) {
  // The delay is 0.000067 a unit. Pins 1 and 2 are 650000 apart along the axes, which takes 43.6,
  // while pin 2 wants 57 to 72, or 850746 to 1074627 of track. Pin 3 is 22.8 from the first one,
  // far less than its 96, and even by way of pin 2 it is just 73.7, so the chain has to be made
  // longer.
  std::string text = spacedBoard("1 X");
  text.replace(text.find('6'), 1, "5");  // pins have their order in the net there
  const std::unique_ptr<design_t> design = loadText(text + R"(
      .cla "C" -1 SPO "1" DL 1 0.000067 .net "A" U S 15000 V "" C "C" D
      .pad "P" 0 1 1 1 -30000 0 30000 0 32766 S 1 1 1 -30000 0 30000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
      .com "1" "T" "a" 680000 1150000 0 0 .com "2" "T" "a" 1300000 1180000 0 0 .com "3" "T" "a" 920000 1250000 0 0
      .con "A" "1" 1 O "1" "2" 1 O "2" MIN 57 MAX 72 "3" 1 O "3" MIN 96 MAX 121)");
  EXPECT_EQ(routeAll(*design, true).failed, 0);
  EXPECT_EQ(countDelayViolations(*design, *findNet(*design, "A")), 0);
}

// The track that comes into the second pin runs through the middle of its flat pad.
TEST(OrderedNets, LeaveAPinBesideTheTrackThatComesIn) {
  const std::string flat =
      " 4 -60000 -15000 60000 -15000 0 60000 -15000 60000 15000 0"
      " 60000 15000 -60000 15000 0 -60000 15000 -60000 -15000 0";
  const std::string small =
      " 4 -20000 -10000 20000 -10000 0 20000 -10000 20000 10000 0"
      " 20000 10000 -20000 10000 0 -20000 10000 -20000 -10000 0";
  // Its slanted sides pass the pin at 30000 / sqrt(5) = 13416, while a track keeps others 7500 +
  // 15000 = 22500 from its centre line. A track through the pin thus covers these sides with its
  // own zone.
  const std::string triangle =
      " 3 -30000 -30000 30000 -30000 0 30000 -30000 0 30000 0 0 30000 -30000 -30000 0";
  // The stub is text because it goes straight into the net's MAXSTUB. The last member places A and
  // C, the first and third pin. B, the second, has one place for all cases, so each case sets from
  // where the track comes in and to where it leaves.
  struct pins_t {
    std::string pad, longestStub, others;
  };
  const pins_t boards[] = {
      {flat, "0", R"( .com "A" "T" "a" 1548400 1095000 0 0 .com "C" "T" "a" 975000 934000 0 0)"},
      // Along the track at first.
      {flat, "0", R"( .com "A" "T" "a" 1594400 1090000 0 0 .com "C" "T" "a" 1757000 1192000 0 0)"},
      {flat, "30000", R"( .com "A" "T" "a" 1562400 1135900 0 0 .com "C" "T" "a" 2032400 955900 0 0)"},
      // Round the pad, which clean-up would cut short through its side.
      {small, "0", R"( .com "A" "T" "a" 1644489 643916 0 0 .com "C" "T" "a" 1817327 795558 0 0)"},
      // Its copper around the pin reaches no farther than the track keeps others away.
      {triangle, "0", R"( .com "A" "T" "a" 1232000 897300 0 0 .com "C" "T" "a" 1528600 530100 0 0)"},
  };
  for (const auto& [pad, longestStub, others] : boards) {
    std::string board = boardText("1 X 2 Y", "0 0 0 0 P 1 2500").replace(5, 1, "5");
    for (size_t at; (at = board.find(" 100")) != std::string::npos;) board.replace(at, 4, " 15000");
    const std::unique_ptr<design_t> design =
        loadText(board + R"(.net "N" U S 15000 V "P" D MAXSTUB )" + longestStub + R"( .pad "P" 0 1 1)" + pad +
                 " S 2 2" + pad +
                 R"( .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
                 .com "B" "T" "a" 1572400 895900 0 0)" +
                 others + R"( .con "N" "A" 1 O "1" "B" 1 O "2" "C" 1 O "3")");
    EXPECT_EQ(routeAll(*design, true).failed, 0) << others;
  }
}

// No way leads from its end into the turned pins, which are closed on most sides.
TEST(OlderRouting, ALooseEndGivesWayToTheRest) {
  const std::unique_ptr<design_t> design = loadText(R"(.rif 5 .btp 0 0 0 0 P 50 50 .rol 2 Y 1 X
      .spc P-R 400 P-C 400 P-P 400 V-R 400 V-C 400 V-V 400 V-P 400 T-R 400 T-C 400 T-T 400 T-V 400 T-P 400
      .boa 4 0 0 60000 0 0 60000 0 60000 30000 0 60000 30000 0 30000 0 0 30000 0 0 0 .net "A" U S 400 V "V"
      .pad "V" 500 1 2 1 -500 0 500 0 32766 S 1 2 1 -500 0 500 0 32766
      .pad "PIN" 0 1 1 1 -1524 0 1524 0 32766 S 2 2 1 -1524 0 1524 0 32766
      .sym "CHIP" 4 "a" 0 0 0 5080 5080 0 5080 5080
      .pak "CHIP" "CHIP" 4 "a" "PIN" 14 "PIN" 4 "PIN" 5 "PIN" 3 .par "CHIP" "CHIP" 0
      .com "U" "CHIP" "a" 23999 16764 17 1 .con "A" "U" 2 "U" 3 .rou "A" 2 400 U 23150 19900 23150 22334 .eof)");
  // This holds because routeAll sets effort and flags, but not the passes. It is called with
  // negotiates on, so that the track that came with the board may be taken up again.
  design->options.passes = 10;
  EXPECT_EQ(routeAll(*design, true).failed, 0);
}

TEST(OverfullBoards, GetFewRounds) {
  const std::unique_ptr<design_t> design = loadText(ballGrid(7, "1 X 2 N"));
  const route_pass_state_t pass = routeAll(*design, true);
  // 49 nets share two layers. The limit on rounds says that the router gives up early, and the
  // bound on errors that it stopped with conflicts in place, so that the board is in fact
  // overfull.
  EXPECT_LT(pass.round, 20);
  EXPECT_GT(pass.errors, 25);
}

// On one layer most ways have to cross others, whatever the order.
TEST(OverfullBoards, AreGivenUpWhereMostWaysStayInConflict) {
  // STEP is odd and SIDE * SIDE a power of two, so i * 27 % 64 gives each of the 60 pins a place
  // of its own. The two pins of a net lie apart: net 0 has places 0 and 27, at (0, 0) and (600000,
  // 600000). An even STEP would put pins on top of each other.
  constexpr int NETS = 30, SIDE = 8, STEP = 27;
  std::string nets, pins, connections;
  for (int i = 0; i < 2 * NETS; ++i) {
    const std::string pin = " \"P" + std::to_string(i) + "\"", net = " \"N" + std::to_string(i / 2) + "\"";
    const int place = i * STEP % (SIDE * SIDE);
    pins += " .com" + pin + " \"PIN\" \"a\" " + std::to_string(place % SIDE * 200000) + " " +
            std::to_string(place / SIDE * 200000) + " 0 0";
    if (i % 2 == 0) nets += " .net" + net + " U S 12500 V \"V\"";
    connections += i % 2 ? pin + " 1" : " .con" + net + pin + " 1";
  }
  const std::unique_ptr<design_t> design =
      loadText(spacedBoard("1 X") + nets + R"( .pad "V" 20000 1 1 1 -25000 0 25000 0 32766 S
      1 1 1 -25000 0 25000 0 32766 .sym "ONE" 1 "a" 0 0 .pak "PIN" "ONE" 1 "a" "V" 15 .par "PIN" "PIN" 0)" +
               pins + connections + " .eof");
  design->options.passes = 1;
  const route_pass_state_t pass = routeAll(*design, true);
  EXPECT_LT(pass.round, 20);
  EXPECT_GT(pass.errors + pass.failed, 5);
}

// No grid line leads between its neighbours, and the ends of a net with three pins are not looked at in turn.
TEST(PinsInARow, AreJoinedMidwayBetweenTwoGridLines) {
  const auto pad = [](const std::string& name, const std::string& outline) {
    return " .pad \"" + name + "\" 0 1 1 4 " + outline + " S 1 1 4 " + outline;
  };
  // The middle pin of the first part is at x 1002500. Its WIDE neighbours leave 30000 around it,
  // and a track with its spacings takes 26000, so the track's centre may be 2000 off the middle at
  // most. The grid lines at 1000000 and 1005000 are 2500 off.
  const std::unique_ptr<design_t> design = loadText(
      spacedBoard("1 X 2 Y") + ".net \"N\" U S 10000 V \"\"" +
      pad("WIDE",
          "15000 127500 -15000 127500 0 -15000 127500 -15000 -12500 0 -15000 -12500 15000 -12500 0 "
          "15000 -12500 15000 127500 0") +
      pad("SLANTED",
          "-5000 30000 -10000 10000 0 -10000 10000 -10000 -10000 0 -10000 -10000 10000 -10000 0 "
          "10000 -10000 -5000 30000 0") +
      R"( .sym "ROW" 3 "a" -30000 2500 0 0 30000 2500 .pak "ROW" "ROW" 3 "a" "WIDE" 15 "SLANTED" 15 "WIDE" 15
      .par "ROW" "ROW" 0 .com "A" "ROW" "a" 1002500 1000000 0 0 .com "B" "ROW" "a" 2002500 1000000 0 0
      .com "C" "ROW" "a" 3002500 1000000 0 0 .con "N" "A" 2 "B" 2 .con "N" "B" 2 "C" 2)");
  EXPECT_EQ(routeAll(*design, true).routed, 2);
}

// None of them may take another's room by running on a line of the track grid.
TEST(PinsInARow, AreJoinedToThoseThatFaceThemWhereTracksJustFit) {
  const std::string pad =
      " 4 -25000 -5000 25000 -5000 0 25000 -5000 25000 5000 0 25000 5000 -25000 5000 0 -25000 5000 -25000 "
      "-5000 0";
  std::string nets, components, connections;
  for (int row = 0; row < 8; ++row) {
    // Rows are 18000 apart, just a track of 10000 and a spacing of 8000, so tracks side by side
    // have no play. The first row is 2061 off the nearest grid line; if its track moved while the
    // next one stayed on its pins, one side would lack room.
    const std::string name = '"' + std::to_string(row) + '"', y = std::to_string(1002061 + 18000 * row);
    nets += " .net " + name + " U S 10000 V \"\"";
    for (const std::string side : {"1000000", "1350000"}) {
      const std::string part = '"' + side + std::to_string(row) + '"';
      components += " .com " + part + " \"T\" \"a\" " + side + ' ' + y + " 0 0";
      connections += (side == "1000000" ? " .con " + name : "") + ' ' + part + " 1";
    }
  }
  const std::unique_ptr<design_t> design =
      loadText(spacedBoard("1 X 2 N") + nets + " .pad \"P\" 0 1 1" + pad + " S 1 1" + pad +
               R"( .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0)" + components + connections);
  EXPECT_EQ(routeAll(*design, false).routed, 8);
}

// Their long sides face each other, with no more than a track's room between them.
TEST(PinsInARow, AreChainedInTheirOrder) {
  const std::string pad =
      " 4 -15000 -45000 15000 -45000 0 15000 -45000 15000 45000 0"
      " 15000 45000 -15000 45000 0 -15000 45000 -15000 -45000 0";
  const std::unique_ptr<design_t> design = loadText(".rif 5" + spacedBoard("1 X 2 Y").substr(6) +
                                                    R"(.cla "C" -1 SPO "1" .net "N" U S 15000 V "P" C "C" D
      .pad "P" 0 1 1)" + pad + " S 2 2" + pad + R"(
      .sym "S" 3 "a" 0 0 50000 0 100000 0 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15 .par "T" "K" 0
      .com "U" "T" "a" 1000000 1000000 0 0 .con "N" "U" 1 O "1" "U" 2 O "2" "U" 3 O "3")");
  EXPECT_EQ(routeAll(*design, false).routed, 2);
}

// Two long bars at 30 degrees cut the board in two, but for a gap of 0.34 mm between their ends.
TEST(TurnedPads, LetATrackThroughTheGapBetweenThem) {
  const std::string bar =
      " 4 -30000 -3000000 30000 -3000000 0 30000 -3000000 30000 3000000 0"
      " 30000 3000000 -30000 3000000 0 -30000 3000000 -30000 -3000000 0";
  // Each bar is 6000000 long and centred 3017000 from the middle, so it spans 17000 to 6017000. At
  // 30 degrees the board's edge is 2886751 away, and no way leads round the far ends. A track with
  // its spacings takes 26000 of the 34000 between the near ends.
  const std::unique_ptr<design_t> design = loadText(
      spacedBoard("1 X") + R"(.net "N" U S 10000 V "PIN" .pad "BAR" 0 1 1)" + bar + " S 1 1" + bar + R"(
      .pad "PIN" 0 1 1 1 -20000 0 20000 0 32766 S 1 1 1 -20000 0 20000 0 32766
      .sym "GATE" 2 "a" 0 3017000 0 -3017000 .sym "ONE" 1 "a" 0 0
      .pak "GATE" "GATE" 2 "a" "BAR" 15 "BAR" 15 .pak "PIN" "ONE" 1 "a" "PIN" 15
      .par "GATE" "GATE" 0 .par "PIN" "PIN" 0 .com "G" "GATE" "a" 2500000 2500000 30 0
      .com "A" "PIN" "a" 2670000 2600000 0 0 .com "B" "PIN" "a" 2330000 2400000 0 0 .con "N" "A" 1 "B" 1)");
  EXPECT_EQ(routeAll(*design, false).routed, 1);
}

// What lies in the lower left corner of the board, and a disc on its diagonal with a wall behind it. Between
// them a track needs 0.26 mm, past a keep-out 0.18, and only one at an angle has that.
TEST(SlantedGaps, LetATrackThroughWhereverItFits) {
  constexpr coord_t RADIUS = 100000;
  // The reach is measured from the origin to where the diagonal leaves the shape: the arc's centre
  // plus its radius of 490000, the slanted edge at x + y = 1000000, or the square's corner. A
  // shape and its reach have to change together.
  const struct {
    const char* name;
    std::string corner;
    double reach;  // along the diagonal
  } corners[] = {
      {"round", "3 10000 10000 500000 10000 0 500000 10000 10000 500000 8191 10000 500000 10000 10000 0",
       10000 * std::numbers::sqrt2 + 490000},
      {"slanted", "3 10000 10000 990000 10000 0 990000 10000 10000 990000 0 10000 990000 10000 10000 0",
       500000 * std::numbers::sqrt2},
      {"square",
       "4 10000 10000 500000 10000 0 500000 10000 500000 500000 0 500000 500000 10000 500000 0 "
       "10000 500000 10000 10000 0",
       500000 * std::numbers::sqrt2},
  };
  const auto route = [](const std::string& corner, bool isCutOut, int centre, bool isPad) {
    const auto at = [centre](int x, int y) {
      return std::to_string(centre + x) + " " + std::to_string(centre + y) + " ";
    };
    // These two points lie 10000 off the disc's centre both ways, on either side of the diagonal.
    // The wall starts from them, inside the disc, and runs to the upper right corner, so nothing
    // passes behind the disc. Pins A and B are on different sides of the diagonal, which leaves
    // the way between corner and disc.
    const std::string disc = "1 " + at(-RADIUS, 0) + at(RADIUS, 0) + "32766 ", a = at(10000, -10000),
                      b = at(-10000, 10000);
    std::string board = spacedBoard("1 X");
    board.pop_back();
    if (isCutOut || !isPad) board += " C " + (isCutOut ? corner + " " : "") + (isPad ? "" : disc);
    board += R"( .net "N" U S 10000 V "PIN" )" + (isCutOut ? "" : ".trn 1 1 " + corner) + " .trn 1 1 4 " + a +
             "4990000 4970000 0 4990000 4970000 4970000 4990000 0 4970000 4990000 " + b + "0 " + b + a + R"(0
      .pad "PIN" 0 1 1 1 -20000 0 20000 0 32766 S 1 1 1 -20000 0 20000 0 32766
      .pad "DISC" 0 1 1 1 -100000 0 100000 0 32766 S 1 1 1 -100000 0 100000 0 32766 .sym "ONE" 1 "a" 0 0
      .pak "PIN" "ONE" 1 "a" "PIN" 15 .pak "DISC" "ONE" 1 "a" "DISC" 15 .par "PIN" "PIN" 0 .par "DISC" "DISC" 0
      .com "A" "PIN" "a" 4000000 400000 0 0 .com "B" "PIN" "a" 400000 4000000 0 0 )" +
             (isPad ? ".com \"D\" \"DISC\" \"a\" " + at(0, 0) + "0 0 " : "") + R"(.con "N" "A" 1 "B" 1)";
    // The design that loadText returns lives until the end of this statement, long enough to route
    // it and read the count of its one connection, 0 or 1.
    return routeAll(*loadText(board), false).routed;
  };
  for (const auto& [name, corner, reach] : corners)
    for (const bool isCutOut : {false, true})
      for (const bool isPad : {false, true})
        for (const int spare : {-1000, 4000, 14000}) {
          // A cut-out needs 10000 of track and 8000 on both sides; a track may run right up to a
          // keep-out, hence 18000. The negative spare has to fail, so a router that takes no
          // notice of the gap does not pass.
          const int gap = (isCutOut ? 26000 : 18000) + spare;
          SCOPED_TRACE(std::string(name) + (isCutOut ? " cut-out, " : " keep-out, ") +
                       (isPad ? "pad " : "hole ") + std::to_string(spare));
          // Puts the disc's near edge the gap's width beyond the reach on the diagonal. A square
          // keep-out with 4000 to spare gives (707107 + 22000 + 100000) / sqrt(2) = 586267 for
          // both coordinates; the cast drops less than one unit.
          const int centre = static_cast<int>((reach + gap + RADIUS) / std::numbers::sqrt2);
          EXPECT_EQ(route(corner, isCutOut, centre, isPad), spare > 0);
        }
}

// With round sizes the spacings of the other two end exactly where the way between them turns. A guard counts
// towards them alone: the way then enters the pin from that place, which lies on the grid.
TEST(BallGrids, JoinDiagonalNeighboursStraight) {
  std::string board = boardText("1 Y", "0 0 0 0 P 1 5000");
  for (size_t at; (at = board.find(" 100")) != std::string::npos;) board.replace(at, 4, " 20000");
  // The diagonal passes the other two balls at 56569 from their centres. At radius 20000 a track
  // needs 10000 + 20000 + 20000 = 50000, and with the guard 55000, so the straight way is open in
  // each case.
  for (const auto& [radius, guard] : {std::pair(19990, 0), {20000, 0}, {20000, 5000}}) {
    const std::string guarded = formatted(R"( .net "A" U S 20000 V "P" G %d)", guard);
    const std::string ball = formatted(" 1 1 1 %d 0 %d 0 32766", -radius, radius);
    const std::unique_ptr<design_t> design =
        loadText(board + guarded + R"( .net "B" U S 20000 V "P" .net "C" U S 20000 V "P" .pad "P" 0)" + ball +
                 " S" + ball + R"( .sym "S" 4 "a" 0 0 80000 0 0 80000 80000 80000
                 .pak "K" "S" 4 "a" "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0 .com "U" "T" "a" 500000 500000 0 0
                 .con "A" "U" 2 "U" 3 .con "B" "U" 1 .con "C" "U" 4
                 .rou "B" 1 20000 F 500000 500000 150000 500000 .rou "C" 1 20000 F 580000 580000 850000 580000)");
    EXPECT_EQ(routeAll(*design, false).routed, 1);
    // The pins are 113137 apart straight and 160000 along the axes, so the limit leaves room for a
    // small bend, but not for a right-angled corner.
    EXPECT_LT(netRouteStats(*design, *findNet(*design, "A")).total, 120000) << radius << ' ' << guard;
  }
}

// No track fits between two balls, but a via between four of them, with 0.03 mm to spare.
TEST(BallGrids, GetTheirViasAtAnyAngle) {
  // Neighbouring balls leave 40000, and a track of 25000 with its spacings needs 41000. Amid four
  // balls a via's centre is 56569 from theirs; less the radii of 20000 and 25500 that is 11069, of
  // which the spacing takes 8000.
  const std::string ball = " 1 -20000 0 20000 0 32766", via = " 1 -25500 0 25500 0 32766";
  std::string balls, pads;
  for (int i = 0; i < 9; ++i) {
    // The offsets run from -80000 to 80000, so the fifth ball is the part's origin and stays at
    // (2500000, 2500000) whatever the angle, while the places for vias turn around it.
    balls += formatted(" %d %d", (i % 3 - 1) * 80000, (i / 3 - 1) * 80000);
    pads += " \"BALL\" 15";
  }
  for (const int angle : {0, 15, 231}) {
    const std::unique_ptr<design_t> design = loadText(
        spacedBoard("1 Y 2 X") + R"( .net "A" U S 25000 V "V" .pad "V" 100 1 2)" + via + " S 1 2" + via +
        R"( .pad "BALL" 0 1 1)" + ball + " S 2 2" + ball + R"( .sym "ONE" 1 "a" 0 0 .sym "GRID" 9 "a")" +
        balls + R"( .pak "PIN" "ONE" 1 "a" "V" 15 .pak "GRID" "GRID" 9 "a")" + pads +
        R"( .par "PIN" "PIN" 0 .par "GRID" "GRID" 0 .com "P" "PIN" "a" 4000000 2500000 0 0
                 .com "U" "GRID" "a" 2500000 2500000 )" +
        std::to_string(angle) + R"( 0 .con "A" "U" 5 "P" 1)");
    EXPECT_EQ(routeAll(*design, false).routed, 1) << angle;
  }
}

TEST(TurnedPads, KeepViasAwayAsFarAsTheyMustAndNoFarther) {
  constexpr coord_t DISTANCE = 33000, GRID = 5000, ARC_ALLOWANCE = 500;
  constexpr point_t AT{-123456, 7890};
  const outline_t square{{{-20000, -20000}, {20000, -20000}},
                         {{20000, -20000}, {20000, 20000}},
                         {{20000, 20000}, {-20000, 20000}},
                         {{-20000, 20000}, {-20000, -20000}}};
  outline_t oval = square;
  // Makes half circles of radius 20000 of the right and left side, so the outline reaches 40000
  // from its centre. With DISTANCE and the allowance that is 73500 around AT, which the points
  // tested below enclose on all sides.
  oval[1].blg = oval[3].blg = FULL_CIRCLE / 2;
  for (outline_t outline : {square, oval}) {
    rotateSegments(outline, {0, 0}, 30);
    std::vector<box_t> keepOuts;
    addOutlineKeepOuts(outline, AT, DISTANCE, GRID, keepOuts);
    for (coord_t x = -250000; x <= 0; x += GRID)
      for (coord_t y = -120000; y <= 120000; y += GRID) {
        // The outline stays around the origin, while the keep-outs lie around AT, so the point is
        // moved by AT before its distance is taken.
        const point_t centre{x - AT.x, y - AT.y};
        const coord_t distance =
            pointInsideEdges(centre, outline) ? 0 : pointOutlinesDistance(centre, {outline}, {});
        const bool isKeptOut = std::ranges::any_of(keepOuts, [&](const box_t& box) {
          return boxesOverlapStrictly(box, {{x, y}, {x, y}});
        });
        // The boxes run along the axes and can but approximate a turned or round outline, so both
        // sides have a tolerance: a point kept out may be 500 farther away than DISTANCE, and a
        // free one 1 nearer.
        EXPECT_TRUE(isKeptOut ? distance <= DISTANCE + ARC_ALLOWANCE : distance >= DISTANCE - 1)
            << x << " " << y;
      }
  }
}

}  // namespace
}  // namespace kavit
