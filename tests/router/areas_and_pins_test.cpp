// Whole designs on which a route could end where it joins nothing, or take away what a person has placed.
#include <gtest/gtest.h>

#include "checks/pin_order.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/insert_path.h"
#include "design/interaction/selection.h"
#include "design/loaded_design.h"
#include "design/records/name_tables.h"
#include "design/records/pad_shapes.h"
#include "design/settings/option_setters.h"
#include "router/passes/autoroute.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/net_checkpoint.h"
#include "router/router.h"

#include "routed_board.h"

namespace kavit {
namespace {

// Net A joins U0 and U1. Parts: TH goes through, SM lies on layer 1, and so does WB, a pin for wire bonds.
struct two_pins_t {
  // first and second hold what follows the names U0 and U1: part, alternate, position and the
  // rest. Tests that name only these two keep the two layers and have no areas.
  std::string layers = "1 X 2 Y", areas = "", first, second, rest = "";

  std::string text() const {
    return boardText(layers, "0 0 0 0 P 2540 63500") + ".net \"A\" U S 20000 V \"V\" " + areas + R"(
      .pad "V" 30000 1 4 1 -30000 0 30000 0 32766 S 1 4 1 -30000 0 30000 0 32766
      .pad "TH" 50000 1 4 1 -55000 0 55000 0 32766 S 1 4 1 -55000 0 55000 0 32766
      .pad "SM" 0 1 1 1 -40000 0 40000 0 32766 S 1 1 1 -40000 0 40000 0 32766
      .sym "S" 1 "a" 0 0
      .pak "TH" "S" 1 "a" "TH" 15 .pak "SM" "S" 1 "a" "SM" 15 .pak "WB" "S" 1 "a" "SM" 15 B
      .par "TH" "TH" 0 .par "SM" "SM" 0 .par "WB" "WB" 0 .com "U0" )" +
           first + " .com \"U1\" " + second + " .con \"A\" \"U0\" 1 \"U1\" 1 " + rest;
  }
};

// Loads a board and routes it at once. push, router and net are built from *design, so the design
// has to stay declared before them: members are set up in the order of their declaration.
struct routed_t {
  std::unique_ptr<design_t> design;
  push_engine_t push{*design};
  router_t router{*design, push};
  net_t& net = *findNet(*design, "A");

  explicit routed_t(const two_pins_t& board) : design(loadText(board.text())) {
    design->options.effort = 10;
    setUpRouterTables(router);
    route();
  }
  // Routing works on the selection, so all nets are selected anew each time. The constructor calls
  // this, and a test may call it again after changing options.
  void route() {
    selectNets(*design, "*");
    autoRouteSelected(router);
  }
  std::vector<item_t*> items(bool (*isWanted)(item_kind_t)) const {
    std::vector<item_t*> found = itemsOf(net);
    std::erase_if(found, [&](const item_t* item) { return !isWanted(item->kind); });
    return found;
  }
};

// On the only layer that is free the pads of A get copper, and what is there may not move.
std::string crowdedInnerPads() {
  // The walls close layers 1 and 3 between the pins, which leaves layer 2. There B's fixed track
  // passes 50000 from the pin centres: the pad's 40000 and half the track's width of 20000 use
  // that up, while a track of A along the pins would still have 30000 to spare.
  const std::string pad = " 1 -40000 0 40000 0 32766 ",
                    wall =
                        " 4 700000 0 800000 0 0 800000 0 800000 5000000 0 "
                        "800000 5000000 700000 5000000 0 700000 5000000 700000 0 0 ";
  const std::string library = R"(.pad "P" 20000 1 3)" + pad + "S 1 3" + pad + R"(
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "K" "K" 0
      .com "A1" "K" "a" 500000 1000000 0 0 .com "A2" "K" "a" 1000000 1000000 0 0 )";
  return boardText("1 U 2 U 3 U", "0 0 1 1 P 10000 10000") +
         R"(.net "A" U S 20000 V "" .net "B" U S 20000 V "" .trn 1 1)" + wall + ".trn 3 3" + wall + library +
         R"(.con "A" "A1" 1 "A2" 1 .rou "B" 2 20000 F 300000 1050000 1200000 1050000)";
}

TEST(Pins, ARouteThatGivesThemCopperWithoutRoomIsOpened) {
  // The track itself keeps clear of B; it is the pad copper that it calls for on layer 2 that does
  // not.
  const auto design = loadText(crowdedInnerPads() + R"( .rou "A" 2 20000 U 500000 1000000 1000000 1000000)");
  net_t& net = *findNet(*design, "A");
  // Loading takes the pins as joined; only the search for conflicts opens the route and puts the
  // connection back.
  EXPECT_TRUE(net.connections.empty());
  openConflicts(*design, {&net});
  EXPECT_EQ(net.connections.size(), 1u);
}

// The via stays, and has copper on the inner layer only for this track.
TEST(Pins, ARouteThatGivesAFixedViaCopperWithoutRoomIsOpened) {
  // At 320 from the via, B's track is too near for the inner copper and A's track goes; at 360
  // there is room and it stays. The limit lies between the two.
  for (const auto& [x, remain] : {std::pair{-320, 0u}, {-360, 1u}}) {
    routed_board_t board("XYX");
    board.design.rules.unconnectedVias = 1;
    board.roundPad(200);
    board.design.description.pads.back().drill = 50;
    net_t& net = board.net("A");
    board.via(net, {0, 0}, {}, 200).fixState = fix_state_t::fixed;
    board.pad(net, {4000, 0});
    board.track(net, {0, 0}, {4000, 0}, 2);
    board.track(board.net("B"), {x, -1000}, {x, 1000}, 2);
    board.finish();
    syncNetLayerParts(board.design, net);
    openConflicts(board.design, {&net});
    EXPECT_EQ(board.tracksOf(net).size(), remain) << x;
  }
}

// No way may leave it, but a track of its net runs over it already.
TEST(Pins, UnderATrackOfTheirNetAreRouted) {
  routed_board_t board;
  net_t& net = board.net("A");
  pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {4000, 0});
  board.pad(net, {2000, 0}).sides = 0;
  board.finish();
  std::vector<item_t*> path{&board.track(net, {0, 0}, {4000, 0})};
  insertPathItems(board.design, left, right, {0, 0}, {4000, 0}, path);
  // The path was put in between the outer pads, so the middle one still counts as not joined. The
  // router must close this connection, with the track already lying over the pad, and report no
  // failure.
  ASSERT_EQ(net.connections.size(), 1u);
  board.selectAll();
  autoRouteSelected(board.router);
  EXPECT_EQ(net.connections.size(), 0u);
  EXPECT_EQ(board.router.pass.failed, 0);
}

TEST(Pins, CopperThatATrackGivesAPadCountsAsAnError) {
  const auto design = loadText(crowdedInnerPads());
  push_engine_t push(*design);
  router_t router(*design, push);
  setUpRouterTables(router);
  tool_options_t& options = design->options;
  options.errors = options.pushing = options.reroute = true;
  selectNets(*design, "A");
  autoRouteSelected(router);
  const net_t& net = *findNet(*design, "A");
  const bool isMarked = std::ranges::any_of(itemsOf(net), [](const item_t* item) { return item->errorMark; });
  // Either result is accepted if it is consistent: a route that is made counts exactly one error
  // and bears a mark, and a connection that stays open has neither. Here true compares as 1.
  EXPECT_EQ(router.pass.errors, net.connections.empty());
  EXPECT_EQ(isMarked, net.connections.empty());
  routerTearDown(*design);
}

TEST(Pins, BeyondTheRoutingAreaAreNotRoutedAcrossOthersEither) {
  // The area ends at x 1000000, and A1 and A2 lie at 1450000 and 1850000. C's track passes over
  // A1: level with its centre it is at x of about 1471000, and the pad reaches to 1480000.
  const auto design = loadText(R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 4 Y 3 U 2 X 1 U
      .spc T-P 20000 T-V 20000 T-T 20000 T-C 20000 T-R 20000 V-P 20000 V-V 20000 V-C 20000 V-R 20000 P-P 20000
      P-C 20000 P-R 20000
      .boa 4 0 0 5000000 0 0 5000000 0 5000000 5000000 0 5000000 5000000 0 5000000 0 0 5000000 0 0 0
      .rar "LEFT" D 4 0 0 1000000 0 0 1000000 0 1000000 5000000 0 1000000 5000000 0 5000000 0 0 5000000 0 0 0
      .net "C" U S 20000 V "V" .net "B" U S 20000 V "V" D .net "A" U S 20000 V "V"
      .pad "V" 20000 1 4 1 -30000 0 30000 0 32766 S 1 4 1 -30000 0 30000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "V" 15 .pak "L" "S" 1 "a" "V" 9 .par "K" "K" 0 .par "L" "L" 0
      .com "B1" "L" "a" 1250000 1610000 45 1 .com "B2" "K" "a" 410000 830000 0 0
      .com "A1" "K" "a" 1450000 1090000 0 0 .com "A2" "K" "a" 1850000 1500000 0 0
      .con "B" "B2" 1 "B1" 1 .con "A" "A2" 1 "A1" 1 .rou "C" 1 20000 U 1500000 540000 1450000 1500000)");
  push_engine_t push(*design);
  router_t router(*design, push);
  setUpRouterTables(router);
  tool_options_t& options = design->options;
  // Routes with conflicts are allowed, and even so A has to stay open.
  options.errors = options.reroute = true;
  options.effort = options.passes = 2;
  selectNets(*design, "*");
  autoRouteSelected(router);
  EXPECT_EQ(findNet(*design, "A")->connections.size(), 1u);
  routerTearDown(*design);
}

TEST(Pins, WithTheirCentreBeyondTheRoutingAreaAreNoTargets) {
  // A2 and B1 are centred at x 1020000, 20000 beyond the edge at 1000000, while their pads of
  // radius 30000 reach back to 990000. Copper within the area is not enough: both connections stay
  // open.
  const auto design = loadText(R"(.rif 5 .btp 0 0 0 0 P 10000 10000 .rol 1 X 2 Y
      .spc T-P 10000 T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000
      P-C 10000 P-R 10000
      .boa 4 0 0 5000000 0 0 5000000 0 5000000 5000000 0 5000000 5000000 0 5000000 0 0 5000000 0 0 0
      .rar "LEFT" D 4 0 0 1000000 0 0 1000000 0 1000000 5000000 0 1000000 5000000 0 5000000 0 0 5000000 0 0 0
      .net "A" U S 10000 V "V" .net "B" U S 10000 V "V"
      .pad "V" 20000 1 2 1 -30000 0 30000 0 32766 S 1 2 1 -30000 0 30000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "V" 15 .par "K" "K" 0
      .com "A1" "K" "a" 400000 400000 0 0 .com "A2" "K" "a" 1020000 400000 0 0
      .com "B1" "K" "a" 1020000 900000 0 0 .com "B2" "K" "a" 400000 900000 0 0
      .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1)");
  push_engine_t push(*design);
  router_t router(*design, push);
  setUpRouterTables(router);
  selectNets(*design, "*");
  autoRouteSelected(router);
  for (const char* name : {"A", "B"}) EXPECT_EQ(findNet(*design, name)->connections.size(), 1u) << name;
  routerTearDown(*design);
}

// No way leads over other pins of the net or over what is routed of it. In each the short way would.
TEST(Pins, OfANetKeepTheirOrderAndStubs) {
  const std::string library = R"(.pad "V" 9000 1 2 1 -25000 0 25000 0 32766 S 1 2 1 -25000 0 25000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "V" 15 .par "K" "K" 0 )";
  // The pins are wanted in the order in which they stand. In the first chain P1 is 120000 from P3
  // along x and y but 310000 from P2, so the shortest tree would break the order.
  struct chain_t {
    std::vector<point_t> pins;
    std::string longestStub = "0", toVias = "100";
  };
  const chain_t chains[] = {
      {{{90000, 140000}, {320000, 60000}, {130000, 60000}, {200000, 120000}}},
      {{{220000, 130000}, {180000, 370000}, {240000, 320000}, {110000, 100000}}},
      {{{370000, 380000}, {110000, 400000}, {400000, 80000}, {160000, 90000}}},
      {{{60000, 190000}, {320000, 230000}, {170000, 300000}}, "100000", "60000"},
  };
  for (const auto& [chain, longestStub, toVias] : chains) {
    for (const bool mayConflict : {false, true}) {
      std::string pins, nodes = R"( .con "A")";
      for (size_t i = 0; i < chain.size(); ++i) {
        const std::string name = " \"P" + std::to_string(i + 1) + '"';
        pins += " .com" + name + R"( "K" "a" )" + std::to_string(chain[i].x) + ' ' +
                std::to_string(chain[i].y) + R"( 0 0 PIN 1 attr "pin_order" ")" + std::to_string(i + 1) + '"';
        nodes += name + " 1";
      }
      std::string board = boardText("1 U 2 U", "0 0 0 0 P 10000 10000");
      // The seven characters of "T-V 100" are replaced in the board text. If that text no longer
      // holds them, find gives npos and replace throws.
      board.replace(board.find("T-V 100"), 7, "T-V " + toVias);
      const auto design = loadText(board + R"(.net "A" U S 5000 V "V" D MAXSTUB )" + longestStub + ' ' +
                                   library + pins + nodes);
      push_engine_t push(*design);
      router_t router(*design, push);
      setUpRouterTables(router);
      tool_options_t& options = design->options;
      options.errors = options.pushing = options.reroute = mayConflict;
      options.contour = true;
      options.effort = 10;
      selectNets(*design, "A");
      autoRouteSelected(router);
      net_t& net = *findNet(*design, "A");
      EXPECT_TRUE(net.connections.empty());
      EXPECT_EQ(countOrderErrors(*design, net), 0);
      routerTearDown(*design);
    }
  }
}

TEST(Areas, AreJoinedInTheirCopperWhateverTheirShape) {
  // The pin apart lies in the box around the triangle but outside its copper: at x 2857500 the
  // slope has come down to y of about 1512000, and the pin is at 2540000. It needs a track into
  // the copper, while the other pin lies within.
  const std::string apart = R"("SM" "a" 2857500 2540000 0 0)", inside = R"("TH" "a" 635000 635000 0 0)";
  const std::string triangle =
      " 3 63500 63500 4900000 63500 0 4900000 63500 63500 3492500 0 63500 3492500 63500 63500 0";
  // A square from 300000 to 1500000 with a round hole of radius 100000 about (1200000, 1200000);
  // the pin at 635000 is in the copper and clear of the hole.
  const std::string holed =
      " 4 300000 300000 1500000 300000 0 1500000 300000 1500000 1500000 0 1500000 1500000 300000 1500000 0"
      " 300000 1500000 300000 300000 0 C 1 1100000 1200000 1300000 1200000 32766";
  const two_pins_t boards[] = {
      {"1 X 2 P 3 Y", ".pop \"A\" 2" + triangle, apart, inside},
      {"1 X 2 P 3 Y", ".pop \"A\" 2 1 100000 1200000 2300000 1200000 32766", apart, inside},
      {"1 X 2 Y", ".cop \"A\" 1" + triangle, apart, R"("SM" "a" 635000 635000 0 0)"},
      {"1 X 2 Y", ".cop \"A\" 1" + holed, apart, R"("SM" "a" 635000 635000 0 0)"},
  };
  for (const two_pins_t& board : boards) {
    routed_t routed(board);
    EXPECT_TRUE(routed.net.connections.empty()) << board.areas;
    applySmoothingPreset(routed.design->options);
    // Routing a second time with other options must not open what is joined.
    routed.route();
    // Going back to a checkpoint finds out anew what touches.
    restoreCheckpoint(*routed.design, routed.net, makeCheckpoint(routed.net));
    EXPECT_TRUE(routed.net.connections.empty()) << board.areas;
  }
}

TEST(Pins, ForOuterLayersAreLeftAndEnteredThere) {
  const std::string outer = R"("TH" "a" 635000 635000 0 0 PIN 1 attr "pin_routing" "x")",
                    plain = R"("TH" "a" 635000 1905000 0 0)";
  // The marked pin is once the first and once the second, as a route may leave it or enter it.
  for (const auto& [first, second] : {std::pair(outer, plain), {plain, outer}}) {
    const routed_t routed({"1 X 2 Y 3 Y 4 X", "", first, second});
    EXPECT_TRUE(routed.net.connections.empty());
    for (const item_t* track : routed.items(isTrack)) {
      // Only tracks that reach the marked pin count; the others may use the inner layers.
      if (!pointInBox({635000, 635000}, track->box)) continue;
      EXPECT_TRUE(track->layers.low == 1 || track->layers.low == 4);
    }
  }
}

TEST(Pins, ForWireBondsFailWithoutABondLayer) {
  const routed_t routed(
      {.first = R"("WB" "a" 635000 635000 0 0)", .second = R"("TH" "a" 1905000 635000 0 0)"});
  // The connection fails instead of getting an ordinary track, and nothing half made is left
  // behind.
  EXPECT_EQ(routed.router.pass.failed, 1);
  EXPECT_TRUE(routed.items(isTrack).empty());
}

TEST(BondPads, StayWithoutAWire) {
  const routed_t routed({.first = R"("TH" "a" 635000 635000 0 0)",
                         .second = R"("TH" "a" 1905000 635000 0 0)",
                         .rest = R"(.bpd "A" "SM" 1270000 1905000 1 1 30 U)"});
  // No connection names the bond pad, and routing the two pins must not take it away.
  EXPECT_EQ(routed.items([](item_kind_t kind) { return kind == item_kind_t::bond_pad; }).size(), 1u);
  EXPECT_TRUE(routed.net.connections.empty());
}

}  // namespace
}  // namespace kavit
