#include <gtest/gtest.h>

#include "router/costs/pass_costs.h"
#include "router/path/traceback.h"
#include "router/search/entry_costs.h"
#include "router/search/move_costs.h"
#include "support/scratch_directory.h"

#include "router_fixture.h"

namespace kavit {
namespace {

TEST(CostCurve, IsAStraightLineBetweenItsPoints) {
  const cost_curve_t curve{{10, 1}, {20, 3}, {40, 2}};
  for (const auto& [x, y] : {std::pair{-5.0, 1.0}, {10, 1}, {15, 2}, {20, 3}, {30, 2.5}, {40, 2}, {99, 2}})
    EXPECT_DOUBLE_EQ(evalCostCurve(x, curve), y) << x;
}

TEST(CostFile, SetsTheCostsThatItNames) {
  const scratch_directory_t directory;
  directory.write("costs",
                  "# via.base 9\nvia.smoothing 0.5 atblay\n20#more\nvia.cost 7 nvpgridf 1\nunblay +1e1");
  cost_settings_t settings;
  readCostFile(settings, directory.file("costs"));
  readCostFile(settings, directory.file("no such file"));
  EXPECT_EQ(settings.viaSmoothing, 0.5);
  EXPECT_EQ(settings.antiTrack, 20);
  EXPECT_EQ(settings.unbiased, 10);
  EXPECT_EQ(settings.viaBase, 1.0);

  for (const std::string text : {"viacost 1", "via.base", "via.base x", "via.base 1x", "via.base nan",
                                 "via.base inf", "via.cost", "unblay 1e999"}) {
    directory.write("costs", text);
    try {
      readCostFile(settings, directory.file("costs"));
      ADD_FAILURE() << text;
    } catch (const failure_t& failure) {
      EXPECT_TRUE(failure.text().find("Invalid cost file") != std::string::npos) << failure.text();
    }
  }
}

class PassCosts : public testing::Test {
 protected:
  router_fixture_t board{"XYXYNPA"};  // four layers that count for the via cost
  router_t& router = board.router;
  pass_costs_t& costs = router.costs;
};

TEST_F(PassCosts, RiseWithPassAndCompletion) {
  setRouterCostParameters(router.costs, router.settings, router.design);
  EXPECT_EQ(costs.wrongWayPercent, 200);
  EXPECT_EQ(costs.errorCost, pass_costs_t::NEVER);
  EXPECT_EQ(costs.estimateFloor, 254000);
  EXPECT_EQ(costs.openListLimits.cap, 2000);

  setPassCosts(router.costs, router.settings, router.design, 0, 1);
  EXPECT_EQ(costs.wrongWayPercent, 280);
  EXPECT_EQ(costs.viaCost, 1143000);
  EXPECT_EQ(costs.errorCost, 1525245);         // 0.583 x 1.03 inches
  EXPECT_EQ(costs.ripupSelectedCost, 765581);  // 0.2955 x 1.02 inches
  EXPECT_EQ(costs.pushCost, pass_costs_t::NEVER);
  EXPECT_EQ(costs.openListLimits.cap, 2500);

  board.design.options.pushing = true;
  setPassCosts(router.costs, router.settings, router.design, 100, 40);
  EXPECT_EQ(costs.wrongWayPercent, 200);
  EXPECT_EQ(costs.ripupSelectedCost, 4667098);  // 1.584 x 1.16 inches
  EXPECT_EQ(costs.viaCost, 1555683);            // what ripping up costs, and a ninth
  EXPECT_EQ(costs.pushCost, 25400);
  EXPECT_EQ(costs.pushLimit, 10000);
  EXPECT_EQ(costs.openListLimits.cap, 3000);
}

TEST_F(PassCosts, AreLowWhileNetsNegotiateButNeverNothing) {
  router.pass.passNumber = 7;
  setNegotiationCosts(router.costs, router.settings, router.design, router.pass.passNumber, 5, 0.5);
  EXPECT_EQ(costs.wrongWayPercent, 100);
  EXPECT_EQ(costs.unbiasedFactor, 100);
  EXPECT_EQ(costs.viaCost, 3810000);
  EXPECT_EQ(costs.errorCost, 1905000);
  EXPECT_EQ(costs.repeatNetRipupCost, 1905000);

  router.settings.wrongWay = 10;
  router.settings.errBase = 3;
  setNegotiationCosts(router.costs, router.settings, router.design, router.pass.passNumber, 0, 0.5);
  EXPECT_TRUE(costs.alongLayersOnly());
  EXPECT_EQ(costs.errorCost, 3 * 635000);

  ASSERT_TRUE(costs.byEstimateAlone);
  setPassCosts(router.costs, router.settings, router.design, 0, 1);
  EXPECT_FALSE(costs.byEstimateAlone);
}

TEST_F(PassCosts, TakeAnyNumberThatSettingsHold) {
  router.settings.wrongWay = 10;
  setPassCosts(router.costs, router.settings, router.design, 0, 1);
  EXPECT_TRUE(costs.alongLayersOnly());
  EXPECT_EQ(costs.viaCost, 114300);

  for (const double value : {-5.0, 0.0, 1e300}) {
    for (const cost_key_t& cost : COST_KEYS) router.settings.*cost.cost = value;
    board.design.options.smoothing = value == 0;
    setPassCosts(router.costs, router.settings, router.design, 50, 3);
    for (const int32_t cost :
         {costs.wrongWayPercent, costs.unbiasedFactor, costs.anyAngleFactor, costs.viaCost,
          costs.planeViaCost, costs.errorCost, costs.prerouteRipupCost, costs.viaErrorPercent})
      EXPECT_GE(cost, 0) << value;
  }
  EXPECT_EQ(costs.errorCost, pass_costs_t::NEVER);
}

class MoveCosts : public testing::Test {
 protected:
  MoveCosts() {
    board.start(board.net("A"));
    router.costs.wrongWayPercent = 280;
    router.costs.unbiasedFactor = 150;
    router.costs.anyAngleFactor = 5;
    router.costs.viaCost = 10000;
  }
  router_fixture_t board{"XYUAPN"};
  router_t& router = board.router;
};

constexpr int32_t IMPOSSIBLE = -1;

TEST_F(MoveCosts, FollowTheDirectionOfTheLayer) {
  const struct {
    int from, to;
    point_t move;
    int32_t cost;
  } cases[] = {
      {1, 1, {1000, 250}, 1560},
      {2, 2, {1000, 250}, 3050},
      {3, 3, {1000, 250}, 1800},
      {4, 4, {1000, 250}, 6250},
      {5, 5, {0, 0}, 0},
      {5, 5, {1, 0}, IMPOSSIBLE},
      {6, 6, {0, 0}, IMPOSSIBLE},
      {1, 1, {0, 1000000000}, INFINITE_COST},
      {4, 4, {0, 1000000000}, INFINITE_COST},
  };
  for (const auto& c : cases)
    EXPECT_EQ(distanceCost(router.search, {0, 0}, c.move, c.from).value_or(IMPOSSIBLE), c.cost)
        << c.from << " " << c.move.x << " " << c.move.y;
}

TEST_F(MoveCosts, ToAnotherLayerCostAViaAndRunOnBoth) {
  const struct {
    int from, to;
    int32_t cost;  // over 1000 by 250
  } cases[] = {{1, 2, 11250}, {1, 3, 11300}, {1, 4, 11560}, {2, 1, 11250}, {2, 4, 13050}, {3, 1, 11300},
               {3, 4, 11800}, {4, 1, 11560}, {4, 3, 11800}, {4, 5, 16250}, {5, 2, 13050}, {6, 1, IMPOSSIBLE}};
  for (const auto& c : cases)
    EXPECT_EQ(pathCost(router.search, {0, 0}, c.from, {1000, 250}, c.to).value_or(IMPOSSIBLE), c.cost)
        << c.from << " to " << c.to;
  board.design.options.vias = false;
  EXPECT_EQ(pathCost(router.search, {0, 0}, 1, {1000, 250}, 2), std::nullopt);
  EXPECT_EQ(pathCost(router.search, {0, 0}, 1, {1000, 250}, 1), 1560);
}

TEST_F(MoveCosts, ReachingAnItemMayTakeVias) {
  board.net("A").record->via.target = &const_cast<pad_definition_t&>(board.roundPad(100));
  setUpCurrentNet(router.search, &board.net("A"));
  const track_item_t& track = board.track(board.net("A"), {10000, 0}, {20000, 0}, 1);
  const pad_item_t& pad = board.pad(board.net("A"), {10000, 20000}, spanOf(1, 2));
  const auto reach = [&](const item_t& item, int layer, bool via) {
    return itemReachCost(router.search, {{0, -100}, {0, -100}}, layer, item, via).value_or(IMPOSSIBLE);
  };
  EXPECT_EQ(reach(track, 1, false), 10280);
  EXPECT_EQ(reach(track, 2, false), IMPOSSIBLE);
  EXPECT_EQ(reach(track, 1, true), 10280);  // 100 the wrong way are cheaper than a via
  EXPECT_EQ(reach(track, 2, true), 20100);  // a via, and 10000 along layer 1
  EXPECT_EQ(reach(track, 3, true), 30100);
  router.costs.byEstimateAlone = true;
  EXPECT_EQ(reach(track, 3, true), 20100);  // no more than it can cost
  router.costs.byEstimateAlone = false;
  EXPECT_EQ(reach(pad, 1, false), 66280);
  EXPECT_EQ(reach(pad, 1, true), 40100);       // upwards on layer 2
  EXPECT_EQ(reach(pad, 5, true), IMPOSSIBLE);  // the net has no plane there to take a via from
  EXPECT_EQ(reach(pad, 6, true), IMPOSSIBLE);
}

TEST_F(MoveCosts, EnteringARectangleFromANode) {
  pad_item_t& pad = board.pad(board.net("A"), {0, 0});
  search_node_t node;
  node.box = {{0, 0}, {1000, 1000}};
  node.entry = {500, 0};
  node.layer = 1;
  node.cost = 70;
  node.openSides = ALL_SIDES;
  const box_t above{{800, 1000}, {2000, 1000}};

  auto entry = nodeEntryCost(router.search, above, 1, &node);
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->point, (point_t{800, 1000}));
  EXPECT_EQ(entry->cost, 70 + 300 + 2800);
  EXPECT_FALSE(nodeEntryCost(router.search, above, 2, &node));

  node.tooLong = true;
  router.costs.errorCost = 5000;
  EXPECT_EQ(nodeEntryCost(router.search, above, 1, &node)->cost, 70 + 300 + 2800 + 5000);

  // From a seed the way is measured from its item, whatever way led into the seed.
  node.kind = node_kind_t::seed;
  node.origin = &pad;
  node.tooLong = false;
  node.box = {{-50, -50}, {50, 50}};
  node.conflict = 2;
  entry = nodeEntryCost(router.search, above, 1, &node);
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->point, (point_t{800, 1000}));
  EXPECT_EQ(entry->cost, 800 + 2800 + 5000);
}

TEST_F(MoveCosts, AViaStandsWhereTheWayOnIsShort) {
  search_marker_t region;
  region.layers = spanOf(1, 1);
  via_type_t via;
  via.keepAwayBox.fill({{-100, -100}, {100, 100}});
  search_node_t node;
  node.kind = node_kind_t::via;
  node.layer = 2;
  node.box = {{-100, -100}, {1100, 600}};  // the centre may be within 1000 by 500
  node.entry = {0, 0};
  node.origin = &region;
  node.via = &via;
  const box_t right{{2000, 300}, {2000, 900}};
  // Layer 1 runs along x: the via moves that way only.
  EXPECT_EQ(lineNodeApproach(router.search, node, right).point, (point_t{1000, 0}));
  EXPECT_EQ(lineNodeApproach(router.search, node, right).cost, 1000);
  region.layers = spanOf(4, 4);
  EXPECT_EQ(lineNodeApproach(router.search, node, right).point, (point_t{1000, 300}));
  EXPECT_EQ(lineNodeApproach(router.search, node, right).cost, 1300 * router.costs.anyAngleFactor);
}

TEST_F(MoveCosts, AWayOutOfATrackStartsAtItsEndWhenThatIsNear) {
  router.search.jogAllowance.fill(150);
  const track_item_t& track = board.track(board.net("A"), {0, 0}, {10000, 0}, 1);
  const box_t window{{-1000, 0}, {20000, 5000}};
  EXPECT_EQ(trackSnapPoint(router.search, window, track, {9900, 3000}), (point_t{10000, 3000}));
  EXPECT_EQ(trackSnapPoint(router.search, window, track, {9800, 3000}), (point_t{9800, 3000}));
  EXPECT_EQ(trackSnapPoint(router.search, {{0, 0}, {9950, 5000}}, track, {9900, 3000}),
            (point_t{9900, 3000}));
  EXPECT_EQ(trackSnapPoint(router.search, window, track, {100, 100}),
            (point_t{100, 0}));  // onto the line is nearer
}

TEST_F(MoveCosts, ChoosesBetweenWays) {
  EXPECT_TRUE(isBetterPath(router.search, 900, 2, 500, 3));
  EXPECT_FALSE(isBetterPath(router.search, 500, 2, 500, 2));
  board.design.options.contour = true;
  EXPECT_FALSE(isBetterPath(router.search, 900, 2, 500, 3));
  EXPECT_EQ(snapIntoRange(149, 0, 1000, 100), 100);
  EXPECT_EQ(snapIntoRange(0, 150, 1000, 100), 200);
  EXPECT_EQ(snapIntoRange(90, 110, 190, 100), 100);
}

}  // namespace
}  // namespace kavit
