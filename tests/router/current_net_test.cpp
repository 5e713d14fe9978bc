#include "router/search/current_net.h"

#include <gtest/gtest.h>
#include <ostream>

#include "design/editing/tidy_junctions.h"
#include "router/search/group_weights.h"
#include "router/search/move_costs.h"
#include "router/search/vias/via_types.h"

#include "router_fixture.h"

namespace kavit {

void PrintTo(layer_span_t span, std::ostream* out) {
  *out << int{span.low} << "-" << int{span.high};
}

namespace {

void giveVia(router_fixture_t& board, net_t& net, coord_t radius, layer_span_t span = {}) {
  auto* via = const_cast<pad_definition_t*>(&board.roundPad(radius));
  if (span.empty())
    net.record->via.target = via;
  else
    net.record->viaExceptions.push_back({span, {via->record->name, via}});
}

TEST(CurrentNet, HasTheWidthsAndTracksOfTheNet) {
  router_fixture_t board("XYN");
  net_t &a = board.net("A"), &b = board.net("B");
  a.record->width = 5;
  a.record->layerWidths = {{2, 8}, {3, 100}};
  board.track(a, {0, 0}, {254000, 0}, 2, 5080);
  makeCurrentRouteNet(board.router.search, b);
  b.groups->state = group_state_t::pending;
  makeCurrentRouteNet(board.router.search, a);
  const current_net_t& current = board.router.search.current;
  EXPECT_EQ(b.groups->state, group_state_t::idle);
  EXPECT_EQ(current.halfWidth[1], 3);
  EXPECT_EQ(current.fullWidth[1], 6);
  EXPECT_EQ(current.fullWidth[2], 8);
  EXPECT_EQ(current.maxWidth, 8);  // nothing is routed on layer 3
  EXPECT_EQ(current.trackArea[2], 2 * 102);

  // The layers that the net uses are preferred, then the emptier ones.
  setUpRouterTables(board.router);
  rankLayers(board.router.search);
  EXPECT_EQ(board.router.search.layerRank[2], 1);
  board.track(b, {0, 9000}, {254000, 9000}, 1, 9000);
  leaveCurrentNet(board.router.search);
  rankLayers(board.router.search);
  EXPECT_EQ(board.router.search.layerRank[2], 1);
  board.track(b, {0, 30000}, {254000, 30000}, 2, 9000);
  rankLayers(board.router.search);
  EXPECT_EQ(board.router.search.layerRank[1], 1);
  EXPECT_EQ(board.router.search.layerRank[3], 3);
}

TEST(CurrentNet, ChangesLayersOnlyWithAViaAndWherePossible) {
  router_fixture_t board("XY");
  net_t& net = board.net("A");
  EXPECT_FALSE(netHasOwnViaSet(board.router.search, net));
  giveVia(board, net, 200, spanOf(1, 2));
  EXPECT_TRUE(netHasOwnViaSet(board.router.search, net));
  board.design.rules.throughVias = false;
  EXPECT_FALSE(netHasOwnViaSet(board.router.search, net));
  board.design.rules.blindVias = true;
  EXPECT_TRUE(netHasOwnViaSet(board.router.search, net));
  board.design.options.vias = false;
  EXPECT_FALSE(netHasOwnViaSet(board.router.search, net));
  board.design.options.vias = true;
  EXPECT_FALSE(netHasOwnViaSet(board.router.search, *board.design.unassignedNet));
}

struct expected_via_t {
  layer_span_t layers, excluded;
  bool layerByLayer;
  friend bool operator==(const expected_via_t&, const expected_via_t&) = default;
};

void PrintTo(const expected_via_t& via, std::ostream* out) {
  *out << testing::PrintToString(via.layers) << " without " << testing::PrintToString(via.excluded);
}

class ViaTypes : public testing::Test {
 protected:
  std::vector<expected_via_t> from(int layer) {
    makeCurrentRouteNet(router.search, net);
    std::vector<expected_via_t> found;
    if (const auto& extents = router.search.current.vias[static_cast<size_t>(layer)])
      for (const via_type_t& type : extents->types)
        found.push_back({type.layers, type.excluded, type.layerByLayer});
    leaveCurrentNet(router.search);
    return found;
  }
  using vias_t = std::vector<expected_via_t>;

  router_fixture_t board{"XYXY"};
  router_t& router = board.router;
  board_rules_t& rules = board.design.rules;
  net_t& net = board.net("A");
  const layer_span_t none;
};

TEST_F(ViaTypes, ThroughViasReachAllLayers) {
  EXPECT_EQ(from(1), vias_t());
  giveVia(board, net, 200);
  for (const int layer : {1, 2, 4}) EXPECT_EQ(from(layer), (vias_t{{{1, 4}, none, false}}));
  board.design.layers[2].direction = 'P';  // a plane of another net
  EXPECT_EQ(from(2), vias_t());
}

TEST_F(ViaTypes, BlindViasGrowLayerByLayer) {
  rules.blindVias = true;
  giveVia(board, net, 200);
  EXPECT_EQ(from(1), (vias_t{{{1, 4}, {1, 3}, false}, {{1, 3}, none, true}}));
  EXPECT_EQ(from(2), (vias_t{{{1, 4}, none, true}}));
  // The small one joins layers 1 and 2 only.
  giveVia(board, net, 150, spanOf(1, 2));
  EXPECT_EQ(from(1), (vias_t{{{1, 4}, {1, 3}, false}, {{1, 3}, {1, 2}, true}, {{1, 2}, none, true}}));
  rules.throughVias = false;
  EXPECT_EQ(from(1), (vias_t{{{1, 3}, {1, 2}, true}, {{1, 2}, none, true}}));
}

TEST_F(ViaTypes, ListedSpansAreTriedShortestFirst) {
  rules.blindVias = true;
  rules.viaSpanMode = 'A';
  rules.throughVias = false;
  for (int layer = 1; layer <= 2; ++layer)
    rules.viaSpans[static_cast<size_t>(layer)] = {{1, 2}, {1, 3}, {1, 4}};
  giveVia(board, net, 200);
  EXPECT_EQ(from(1), (vias_t{{{1, 3}, {1, 2}, false}, {{1, 2}, none, false}}));
  EXPECT_EQ(from(4), vias_t());
}

TEST_F(ViaTypes, KnowHowMuchRoomTheyTake) {
  rules.blindVias = true;
  net.record->layerWidths = {{2, 700}};
  giveVia(board, net, 200);
  giveVia(board, net, 150, spanOf(1, 2));
  setPassCosts(router.costs, router.settings, router.design, 0, 1);
  makeCurrentRouteNet(router.search, net);
  const via_extents_t& extents = *router.search.current.vias[1];
  EXPECT_EQ(extents.largest, (box_t{{-200, -200}, {200, 200}}));
  EXPECT_EQ(extents.smallest, (box_t{{-150, -150}, {150, 150}}));
  EXPECT_EQ(extents.layers, (layer_span_t{1, 4}));
  EXPECT_EQ(extents.lowestRatio, 0.5);
  EXPECT_EQ(extents.highestRatio, 1);
  const via_type_t& small = extents.types.back();
  EXPECT_EQ(small.padBox[2], (box_t{{-150, -150}, {150, 150}}));
  EXPECT_EQ(small.keepAwayBox[2], (box_t{{-350, -350}, {350, 350}}));  // a track of that width ends there
  EXPECT_EQ(viaCostFromLayer(router.search, 1), router.costs.viaCost / 2);
  EXPECT_EQ(viaCostFromLayer(router.search, 9), INFINITE_COST);

  router.search.lazyVias = false;
  setUpCurrentNet(router.search, &net);
  EXPECT_EQ(router.search.current.viaBlockSize, (point_t{20 * (700 + 2 * 100), 20 * (700 + 2 * 100)}));
}

TEST(GroupWeights, GrowWithLayersAndExits) {
  router_fixture_t board("XYN");
  net_t& net = board.net("A");
  pad_item_t &near = board.pad(net, {1000, 1000}), &far = board.pad(net, {9000, 9000}, spanOf(1, 1));
  const track_item_t& track = board.track(net, {1000, 1000}, {5000, 1000});
  const item_t& plane =
      board.area(item_kind_t::power_plane, board.net("B"), {{0, 0}, {10000, 10000}}, spanOf(2, 2));
  board.copper(board.net("B"), {{0, 0}, {20000, 20000}}, 3);
  far.sides = LEFT | TOP;
  EXPECT_EQ(itemRouteWeight(board.router.search, near), 100 + 2 * 10 + 4);
  EXPECT_EQ(itemRouteWeight(board.router.search, far), 100 + 10 + 2);
  EXPECT_EQ(itemRouteWeight(board.router.search, track), 100 + 10 + 4);
  EXPECT_EQ(itemRouteWeight(board.router.search, plane), INT32_MAX / 4);  // of the board

  board.connect();
  computeGroupWeights(board.router.search, net);
  EXPECT_EQ(near.group->weight, 124 + 114);
  EXPECT_EQ(far.group->weight, 112);
}

TEST(NetStart, MovesToAPad) {
  router_fixture_t board;
  net_t &net = board.net("A"), &loose = board.net("B");
  item_t& junction = board.junction(net, {0, 0});
  track_item_t& track = board.track(net, {0, 0}, {5000, 0});
  pad_item_t& pad = board.pad(net, {5000, 0});
  board.link({&junction, &track, &pad});
  tidyNetStart(board.design, net);
  EXPECT_EQ(net.root, &pad);

  track_item_t& alone = board.track(loose, {0, 9000}, {5000, 9000});
  board.link({&alone});
  tidyNetStart(board.design, loose);
  EXPECT_EQ(loose.root, &alone);
}

}  // namespace
}  // namespace kavit
