#include <gtest/gtest.h>

#include "router/search/crossing_prices.h"
#include "router/search/node_store.h"

#include "router_fixture.h"

namespace kavit {
namespace {

class Crossing : public testing::Test {
 protected:
  Crossing() {
    board.start(own);
    pass_costs_t& costs = router.costs;
    costs.ripupSelectedCost = 1000;
    costs.errorCost = 3000;
    costs.repeatNetRipupCost = 10;
    costs.repeatItemRipupCost = 20;
    costs.viaRipupCost = 100;
    costs.prerouteRipupCost = 200;
    costs.ripupDivisor = 2;
  }
  void expectPrice(const item_t& item, int level, int32_t price, const char* what) {
    const crossing_t crossing = conflictPrice(router.search, item);
    EXPECT_EQ(crossing.level, level) << what;
    EXPECT_EQ(crossing.price, price) << what;
  }

  router_fixture_t board{"XYP"};
  router_t& router = board.router;
  net_t &own = board.net("A"), &other = board.net("B");
  track_item_t &track = board.track(other, {0, 0}, {9000, 0}),
               &second = board.track(other, {0, 5000}, {9000, 5000});
};

TEST_F(Crossing, CostsWhatRippingUpOrAnErrorCosts) {
  expectPrice(track, 2, 3000, "a net that stays");
  other.selected = true;
  expectPrice(track, 1, 1000, "a net that is routed later");
  expectPrice(board.via(other, {0, 0}), 1, 1100, "a via");
  track.fixState = fix_state_t::preroute;
  expectPrice(track, 1, 1200, "a pre-route");
  conflict_memory_t& conflicts = router.pass.conflicts;
  conflicts.startNet(own);
  conflicts.add(second);
  expectPrice(track, 1, 1210, "the net was in the way before");
  expectPrice(second, 1, 1030, "the item was in the way before");
  conflicts.startNet(own);
  conflicts.add(second);
  expectPrice(track, 1, 1220, "the net was in the way twice");
  conflicts = {};
  conflicts.startNet(own);
  conflicts.add(second);
  own.delayViolations = 1;
  expectPrice(second, 1, 515, "for a net with delay errors");
  other.handled = true;
  expectPrice(second, 2, 1515, "a net that was routed already");
  for (const fix_state_t state : {fix_state_t::fixed, fix_state_t::held}) {
    track.fixState = state;
    expectPrice(track, 3, INFINITE_COST, "fixed");
  }
  other.fixState = net_fix_t::fixed;
  expectPrice(second, 3, INFINITE_COST, "a fixed net");
}

TEST_F(Crossing, WhatBlocksDependsOnWhatIsPlaced) {
  const box_t box{{0, 0}, {9000, 9000}};
  const auto area = [&](item_kind_t kind, net_t& net) -> item_t& {
    return board.area(kind, net, box, spanOf(1, 1));
  };
  net_t& none = *board.design.unassignedNet;
  item_t& marker = *makeFloodMarker(router.search, box, 1);
  const struct {
    const char* what;
    item_t& item;
    bool blocksTrack, blocksVia;
  } cases[] = {
      {"track", track, true, true},
      {"own copper", area(item_kind_t::copper, own), false, true},
      {"copper", area(item_kind_t::copper, other), true, true},
      {"own plane", area(item_kind_t::power_plane, own), false, true},
      {"plane", area(item_kind_t::power_plane, other), false, false},
      {"no-via area", area(item_kind_t::no_via_area, none), false, true},
      {"no-track area", area(item_kind_t::no_track_area, none), true, false},
      {"outline", area(item_kind_t::board_outline, none), true, true},
      {"explored region", marker, true, false},
      {"junction", board.junction(other, {0, 0}), false, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(itemBlocksRoute(router.search, c.item, item_kind_t::x_track), c.blocksTrack) << c.what;
    EXPECT_EQ(itemBlocksRoute(router.search, c.item, item_kind_t::via), c.blocksVia) << c.what;
    EXPECT_TRUE(itemBlocksRoute(router.search, c.item, item_kind_t::pad)) << c.what;
  }

  router.search.relaxedObstacles = true;
  EXPECT_FALSE(itemBlocksRoute(router.search, track, item_kind_t::x_track));
  EXPECT_FALSE(itemBlocksRoute(router.search, track, item_kind_t::via));
  track.fixState = fix_state_t::preroute;
  EXPECT_FALSE(itemBlocksRoute(router.search, track, item_kind_t::x_track));
  EXPECT_TRUE(itemBlocksRoute(router.search, track, item_kind_t::pad));
  track.fixState = fix_state_t::held;
  EXPECT_TRUE(itemBlocksRoute(router.search, track, item_kind_t::x_track));
}

TEST_F(Crossing, TargetsBlockExceptWhereARouteMayEnd) {
  pad_item_t& pad = board.pad(own, {0, 9000});
  pad.group->state = group_state_t::pending;
  EXPECT_TRUE(itemBlocksRoute(router.search, pad, item_kind_t::x_track));
  // The strips of a pad do not, so that a route gets to its centre.
  const item_part_t& strip = *addLayerPart(board.design, pad, nullptr, pad.box, pad.layers, false);
  EXPECT_FALSE(itemBlocksRoute(router.search, strip, item_kind_t::x_track));
  EXPECT_EQ(obstacleExtent(router.search, pad, &own, item_kind_t::x_track).level, 0);
  EXPECT_EQ(obstacleExtent(router.search, track, &own, item_kind_t::x_track).level, 2);
}

TEST_F(Crossing, ObstaclesGrowByTheirSpacing) {
  EXPECT_EQ(spacingBox(router.search, track, item_kind_t::x_track, &own, 1),
            (box_t{{-150, -150}, {9150, 150}}));
  own.guard = 30;
  EXPECT_EQ(spacingBox(router.search, track, item_kind_t::x_track, &own, 1),
            (box_t{{-180, -180}, {9180, 180}}));
  const item_t& marker = *makeFloodMarker(router.search, {{0, 0}, {5, 5}}, 1);
  EXPECT_EQ(spacingBox(router.search, marker, item_kind_t::x_track, &own, 1), (box_t{{0, 0}, {5, 5}}));
}

// What else must keep farther away from tracks does not matter to it.
TEST_F(Crossing, TracksKeepTheirOwnSpacingFromClosedCopper) {
  board.design.description.spacings.push_back({.code = TRACK_VIA, .value = 600});
  buildSpacingTables(board.design);
  router.pass.pinOrderMarker = &track;
  setClosedToRoute(board.track(own, {0, 20000}, {5000, 25000}), true);
  EXPECT_FALSE(meetsClosedCopper(router.search, {2500, 20000}, {2500, 22100}, 1));
  EXPECT_TRUE(meetsClosedCopper(router.search, {2500, 20000}, {2500, 22400}, 1));
}

TEST_F(Crossing, OnlyPadsOfTurnedComponentsStandAtOddAngles) {
  pad_item_t& pad = board.pad(own, {0, 9000});
  pad.sides = RIGHT;
  for (const auto& [angle, odd] :
       {std::pair{0.0f, false}, {270, false}, {45, true}, {90.5f, true}, {-90, false}}) {
    pad.angle = angle;
    EXPECT_EQ(padAtOddAngle(pad), odd) << angle;
  }
  pad.angle = 45;
  pad.sides = ALL_SIDES;
  EXPECT_FALSE(padAtOddAngle(pad));
}

}  // namespace
}  // namespace kavit
