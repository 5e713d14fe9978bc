// What becomes of connections that others stand in the way of.
#include <gtest/gtest.h>

#include "router/passes/conflict_opening.h"
#include "router/passes/connection_counts.h"
#include "router/passes/making_way.h"
#include "router/passes/net_routing.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"

#include "routed_board.h"

namespace kavit {
namespace {

struct Completion : testing::Test {
  routed_board_t board{"X"};
  design_t& design = board.design;
  router_t& router = board.router;
  std::vector<net_t*> nets;

  void finish() {
    board.finish();
    board.selectAll();
    board.allowConflicts(10);
    setPassCosts(router, 100, 2);
    router.nodeBudget = 5000;
    router.pass.passNumber = 2;
    for (const auto& net : design.nets)
      if (!net->isUnassigned()) nets.push_back(net.get());
  }
};

// B's short way closes the only door between A's pads. B has another one, round the outside.
TEST_F(Completion, OpenConnectionTakesItsWayAndOthersFindNewOnes) {
  net_t &a = board.net("A"), &b = board.net("B");
  board.pad(a, {0, 0});
  board.pad(a, {0, 12000});
  board.pad(b, {-6000, 4000});
  board.pad(b, {6000, 4000});
  board.track(b, {-6000, 4000}, {6000, 4000}, 1);
  board.keepOut({{-3000, 8000}, {-1000, 8200}});
  board.keepOut({{1000, 8000}, {3000, 8200}});
  finish();
  ASSERT_EQ(a.connections.size(), 1u);

  EXPECT_EQ(makeWay(router, nets, HIGHEST_EFFORT_MODE, 20).connections, 0);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
  for (const net_t* net : nets)
    for (const item_t* item : itemsOf(*net)) EXPECT_NE(item->fixState, fix_state_t::held);
}

// Both need the one door in a wall across the board.
TEST_F(Completion, NoConflictIsLeftWhereOneOfTwoHasToStayOpen) {
  net_t &a = board.net("A"), &b = board.net("B");
  board.pad(a, {-1000, 0});
  board.pad(a, {-1000, 12000});
  board.pad(b, {1000, 0});
  board.pad(b, {1000, 12000});
  board.keepOut({{-31000, 6000}, {-110, 6200}});
  board.keepOut({{110, 6000}, {41000, 6200}});
  finish();
  autoRouteSelected(router);
  EXPECT_EQ(a.connections.size() + b.connections.size(), 1u);
  for (net_t* net : {&a, &b}) {
    EXPECT_EQ(netFaults(*net), "");
    EXPECT_TRUE(checkNetClearance(router, *net));
  }
}

// The same door for five: that four stay open needs no ten passes to find out.
TEST_F(Completion, PassesEndWhereTheyComeNoCloserToACompleteBoard) {
  for (const coord_t x : {-2000, -1000, 0, 1000, 2000}) {
    net_t& net = board.net(std::string(1, static_cast<char>('C' + x / 1000)));
    board.pad(net, {x, 0});
    board.pad(net, {x, 12000});
  }
  board.keepOut({{-31000, 6000}, {-110, 6200}});
  board.keepOut({{110, 6000}, {41000, 6200}});
  finish();
  autoRouteSelected(router);
  EXPECT_EQ(countOpenConnections(nets), 4);
  EXPECT_LE(router.pass.passNumber, 6);
}

TEST_F(Completion, OpensTheWayThatIsInTheWayOfMostOthers) {
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C");
  const auto way = [&](net_t& net, point_t from, point_t to) {
    board.pad(net, from);
    board.pad(net, to);
    board.track(net, from, to, 1);
  };
  way(a, {0, 0}, {0, 12000});
  way(b, {-6000, 9000}, {6000, 9000});
  way(c, {-6000, 3000}, {6000, 3000});
  finish();
  openConflicts(router, nets);
  EXPECT_EQ(a.connections.size(), 1u);
  EXPECT_EQ(b.connections.size() + c.connections.size(), 0u);
}

// Half of the way out of the yard leads over B alone. C begins within the clearance that B's track keeps.
TEST_F(Completion, WaysGoOnFromTheClearanceOfWhatTheyCross) {
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C");
  pad_item_t& inside = board.pad(a, {0, 0});
  board.pad(a, {0, 9000});
  board.keepOut({{-300, -400}, {-200, 1500}});
  board.keepOut({{200, -400}, {300, 1500}});
  board.keepOut({{-300, -400}, {300, -300}});
  board.track(b, {-3000, 1000}, {3000, 1000}, 1);
  board.track(c, {150, 1080}, {3000, 1080}, 1).fixState = fix_state_t::preroute;
  finish();
  board.start(a);
  router.costs.ripupSelectedCost = router.costs.errorCost = 1000000;
  router.costs.prerouteRipupCost = 50000000;
  board.routeFrom(inside);
  ASSERT_TRUE(collectTargets(router));
  router.expansion.crossesFromClearance = true;
  exploreWays(router, *inside.group, HIGHEST_EFFORT_MODE);
  EXPECT_LT(searchBound(router), 2000000);
}

}  // namespace
}  // namespace kavit
