// Components that stand at an angle between those of the grid.
#include <gtest/gtest.h>
#include <utility>

#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "design/records/load_design.h"
#include "push/push_engine.h"
#include "router/passes/autoroute.h"
#include "router/path/search_route.h"
#include "router/search/targets.h"
#include "support/scratch_directory.h"

#include "router_fixture.h"

namespace kavit {
namespace {

constexpr int BONDED = -1;  // a die whose bond pads are turned by 30 degrees

// Two rows of three narrow pads on one layer, each pad joined with the one that has its number.
std::string twoRows(int left, int right) {
  const std::string pad =
      " 4 -600 -150 600 -150 0 600 -150 600 150 0 600 150 -600 150 0 -600 150 -600 -150 0\n";
  std::string text = ".rif 6 .btp 0 0 0 0 P 50 50 .rol 1 B 2 X .spc";
  for (const char* rule :
       {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
    text += std::string(" ") + rule + " 150";
  text += "\n.boa 4 0 0 15000 0 0 15000 0 15000 10000 0 15000 10000 0 10000 0 0 10000 0 0 0\n";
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
  text += ".com \"R\" \"ROW\" \"STD\" 11000 5000 " + std::to_string(right) + " 0\n";
  text += ".con \"A\" \"L\" 1 \"R\" 1 .con \"B\" \"L\" 2 \"R\" 2 .con \"C\" \"L\" 3 \"R\" 3\n";
  if (left == BONDED)
    text +=
        ".rou \"A\" 1 50 U 3000 4500 4250 4567 .rou \"B\" 1 50 U 3000 5000 4000 5000 "
        ".rou \"C\" 1 50 U 3000 5500 3750 5433\n";
  return text + ".eof\n";
}

// Between its neighbours a pad can only be left the way it points.
TEST(TurnedParts, AreRoutedLikeThoseOnTheGrid) {
  for (const auto& [left, right] :
       {std::pair{0, 0}, {45, 45}, {45, 0}, {0, 45}, {30, 135}, {BONDED, 0}, {BONDED, 135}}) {
    SCOPED_TRACE(std::to_string(left) + " and " + std::to_string(right) + " degrees");
    const scratch_directory_t scratch;
    scratch.write("board.rif", twoRows(left, right));
    design_t design;
    setUpRouter(design, scratch.file("board.rif"));
    push_engine_t push(design);
    router_t router(design, push);
    setUpRouterTables(router);
    design.options.errors = design.options.pushing = design.options.reroute = true;
    design.options.effort = design.options.passes = 10;
    selectNets(design, "*");
    autoRouteSelected(router);
    for (const auto& net : design.nets) {
      EXPECT_TRUE(net->connections.empty()) << net->name();
      EXPECT_EQ(netFaults(*net), "");
    }
    routerTearDown(design);
  }
}

// Tracks run along both sides of the pin's way out, with no room for it to turn.
TEST(TurnedParts, AreLeftWhereLooseRoutingHemsThemIn) {
  for (const auto& [hemmedFor, result] :
       {std::pair{380, route_result_t::routed}, {1500, route_result_t::withConflicts}}) {
    router_fixture_t board{"U"};
    net_t &net = board.net("A"), &other = board.net("B");
    pad_item_t& pin = board.pad(net, {2000, 2000}, {}, 300);
    board.pad(net, {6000, 2000});
    for (const point_t from : {point_t{1850, 2150}, {2150, 1850}})
      board.track(other, from, {from.x + hemmedFor, from.y + hemmedFor});
    rif_package_alternate_t package{.pins = {{.sideCode = RIGHT}}};
    rif_component_rec_t record{.packageAlternate = &package};
    component_t component{.record = &record, .pins = {{.pad = &pin}}};
    pin.component = &component;
    pin.angle = 45;
    pin.sides = RIGHT;
    board.connect();
    board.design.options.vias = false;
    board.design.options.errors = true;
    board.start(net);
    board.routeFrom(pin);
    collectTargets(board.router.search);
    EXPECT_EQ(searchRoute(board.router.search, *pin.group, 22).result, result) << hemmedFor;
    pin.component = nullptr;
  }
}

}  // namespace
}  // namespace kavit
