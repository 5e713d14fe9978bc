// Ways that need a via, from a pad on the first layer: what can be reached on the others, and at what cost.
#include <functional>
#include <gtest/gtest.h>
#include <ostream>

#include "router/search/best_first_search.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/regions/region_exits.h"
#include "router/search/targets.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// A walled field for the router: WALL copper on every layer leaves only x -900 to 3900 and y -1400
// to 1400 open, so that no way can leave it. The tests add a target and obstacles, then connect
// and start the board, and call search() last.
struct via_board_t : router_fixture_t {
  net_t& a = net("A");
  pad_item_t& source = pad(a, {0, 0}, spanOf(1, 1), 50);

  explicit via_board_t(const char* layers) : router_fixture_t(layers) {
    a.record->via.target = &via(100);
    for (const box_t& wall : {box_t{{-1000, -1500}, {4000, -1400}}, box_t{{-1000, 1400}, {4000, 1500}},
                              box_t{{-1000, -1500}, {-900, 1500}}, box_t{{3900, -1500}, {4000, 1500}}})
      for (int layer = 1; layer <= design.layers.last; ++layer) copper(net("WALL"), wall, layer);
  }
  pad_definition_t& via(coord_t radius) {
    auto& definition = const_cast<pad_definition_t&>(roundPad(radius));
    // Holds last + 1 equal sizes, so that a layer number from 0 to last is a valid index: three of
    // them for two layers.
    definition.circleSizeA.assign(design.layers.last + size_t{1}, radius);
    return definition;
  }
  // Closes a place on one layer.
  void surround(const box_t& box, int layer, net_t& with) {
    // Four strips, each 50 wide, lie inside the box and overlap at its corners, so no gap is left.
    // A box from -300 to 300 keeps -250 to 250 open.
    const auto& [ll, ur] = box;
    for (const box_t& wall : {box_t{ll, {ur.x, ll.y + 50}}, box_t{{ll.x, ur.y - 50}, ur},
                              box_t{ll, {ll.x + 50, ur.y}}, box_t{{ur.x - 50, ll.y}, ur}})
      copper(with, wall, layer);
  }
  // The cheapest way that the search finds.
  const search_node_t* search(item_t& from) {
    // Targets are collected before exploring, since without one there is nothing to look for. Null
    // stands for both ends without a way: no target at all, or none reached.
    routeFrom(from);
    if (!collectTargets(router.search)) return nullptr;
    exploreWays(router.search, *from.group, 22);
    return reachedTargets(router.search).empty() ? nullptr : reachedTargets(router.search).front();
  }
};

// One board with the way expected on it. The cost has three parts that are added up: length,
// surcharge, and a share of the via cost for each via. With no vias listed, length and surcharge
// go unused.
struct way_t {
  const char* name;
  const char* layers;
  std::function<void(via_board_t&)> build;  // the target, and what is in the way
  std::vector<double> vias;                 // the shares of the via cost; none: there is no way
  coord_t length = 0;
  int32_t surcharge = 0;
};
// GoogleTest finds this by argument-dependent lookup and prints the name instead of the bytes of
// the struct.
void PrintTo(const way_t& way, std::ostream* out) {
  *out << way.name;
}

class ViaWays : public testing::TestWithParam<std::tuple<way_t, bool>> {};

// Each way is searched with lazyVias on and off, and has to cost the same in both.
TEST_P(ViaWays, AreFoundAtTheirCost) {
  const auto& [way, lazy] = GetParam();
  via_board_t board(way.layers);
  board.router.search.lazyVias = lazy;
  // Runs before connect() and start(), so that the options, rules and copper that it sets are
  // there when routing begins.
  way.build(board);
  board.connect();
  board.start(board.a);
  const search_node_t* reached = board.search(board.source);
  ASSERT_EQ(reached != nullptr, !way.vias.empty());
  int32_t cost = way.length + way.surcharge;
  // Each share is cut to a whole number by itself, so two vias are not the same as one with the
  // sum of their shares.
  for (const double share : way.vias) cost += static_cast<int32_t>(share * board.router.costs.viaCost);
  if (reached) {
    EXPECT_EQ(reached->estimate, cost);
  }
}

void addTrackBelow(via_board_t& board) {
  board.track(board.a, {2000, 0}, {3000, 0}, 2);
}
// In a place that is too small for a via beside it.
void addSurfacePadBelow(via_board_t& board) {
  // The ring is on the second layer only and leaves 1750 to 2250 open in x. The first layer stays
  // free above it, so the pad can be met only by a via that stands on it.
  board.pad(board.a, {2000, 0}, spanOf(2, 2), 50);
  board.surround({{1700, -300}, {2300, 300}}, 2, board.net("B"));
}
void addPlane(via_board_t& board) {
  board.area(item_kind_t::power_plane, board.a, {{2000, -500}, {3000, 500}}, spanOf(2, 2));
}
// Enters each span under every layer that it covers: one from 2 to 4 goes into the lists of 2, 3
// and 4. Layer 2 then holds both 1 to 2 and 2 to 4, which is where a way can change from one to
// the other.
void allowSpans(via_board_t& board, std::initializer_list<layer_span_t> spans) {
  board_rules_t& rules = board.design.rules;
  rules.throughVias = false;
  rules.blindVias = true;
  rules.viaSpanMode = 'A';
  for (const layer_span_t span : spans)
    for (size_t layer = span.low; layer <= span.high; ++layer) rules.viaSpans[layer].push_back(span);
}

// The source is at x 0 and most targets begin at x 2000, hence the length of 2000 in these rows.
const way_t WAYS[] = {
    {"Track", "XX", addTrackBelow, {1}, 2000, 10},
    {"TrackAcross",
     "XX",
     [](auto& b) {
       b.track(b.a, {2000, -500}, {2000, 500}, 2);
     },
     {1},
     2000,
     10},
    {"Copper",
     "XX",
     [](auto& b) {
       b.copper(b.a, {{2000, -500}, {3000, 500}}, 2);
     },
     {1},
     2000,
     10},
    {"CopperBeside",
     "XX",
     [](auto& b) {
       // Needs no via. The share of 0 still says that there is a way, while an empty list would
       // say that there is none.
       b.copper(b.a, {{2000, -500}, {3000, 500}});
     },
     {0},
     2000,
     0},
    {"Plane", "XPX", addPlane, {0}, 2000, 0},  // has a price of its own
    // Twice 150 across the second layer, at 280 a full hundred. A way around the pad is met first.
    {"BesideSurfacePad",
     "XY",
     [](auto& b) {
       // Each 150 holds one full hundred, so the two add 2 * 280 = 560. With the surcharge that
       // makes 2700 + 560 + 20 = 3280, and one via on top.
       b.pad(b.a, {3000, 0}, spanOf(2, 2), 50);
     },
     {1},
     2700 + 560,
     20},
    {"SurfacePad", "XX", addSurfacePadBelow, {}},
    {"SurfacePadAbove",
     "XX",
     [](auto& b) {
       // The same board as in the row before; this option alone turns no way into one of 2000.
       b.design.options.viasUnderSmd = true;
       addSurfacePadBelow(b);
     },
     {1},
     2000,
     10},
    {"NoVias",
     "XX",
     [](auto& b) {
       b.design.options.vias = false;
       addTrackBelow(b);
     },
     {}},
    {"NoRoomBesideTheSource",
     "XX",
     [](auto& b) {
       addTrackBelow(b);
       // Leaves 250 on each side of the pad's centre, too little for a via beside the pad. The
       // next row has the same ring and finds its way through the pad itself.
       b.surround({{-300, -300}, {300, 300}}, 1, b.net("B"));
     },
     {}},
    {"UnderTheSource",
     "XX",
     [](auto& b) {
       b.design.options.viasUnderSmd = true;
       addTrackBelow(b);
       b.surround({{-300, -300}, {300, 300}}, 1, b.net("B"));
     },
     {1},
     2000,
     20},
    {"BlindVia",
     "XXXX",
     [](auto& b) {
       // The share is the part of the layers that a via spans: 1 to 2 is two of four, hence 0.5.
       // The copper on layer 4 would stop a via through the whole board.
       allowSpans(b, {spanOf(1, 2), spanOf(3, 4)});
       addTrackBelow(b);
       b.copper(b.net("B"), {{-900, -1400}, {3900, 1400}}, 4);  // not in the way
     },
     {0.5},
     2000,
     10},
    {"NoSpanToTheLayer",
     "XXX",
     [](auto& b) {
       // The only span ends at layer 2 and the track is on 3, so no chain of vias gets there.
       allowSpans(b, {spanOf(1, 2)});
       b.track(b.a, {2000, 0}, {3000, 0}, 3);
     },
     {}},
    {"TwoBlindVias",
     "XXXX",
     [](auto& b) {
       // The way changes vias on layer 2, which both spans contain. They cover two and three of
       // the four layers, hence 0.5 and 0.75.
       allowSpans(b, {spanOf(1, 2), spanOf(2, 4)});
       b.track(b.a, {2000, 0}, {3000, 0}, 4);
     },
     {0.5, 0.75},
     2000,
     30},
    {"AnySpan",
     "XXXX",
     [](auto& b) {
       // No span is listed here, and still a via from 1 to 2 is expected at half the price. The
       // copper on layer 3 keeps longer ones out.
       b.design.rules.blindVias = true;
       addTrackBelow(b);
       b.copper(b.net("B"), {{-900, -1400}, {3900, 1400}}, 3);
     },
     {0.5},
     2000,
     10},
};

INSTANTIATE_TEST_SUITE_P(To, ViaWays, testing::Combine(testing::ValuesIn(WAYS), testing::Bool()),
                         [](const auto& test) {
                           // Both runs of a row need names that differ, so the one without
                           // lazyVias gets a suffix: Track and TrackInBlocks.
                           return std::string(std::get<0>(test.param).name) +
                                  (std::get<1>(test.param) ? "" : "InBlocks");
                         });

struct crossing_case_t {
  bool errors;
  double factor;  // of the price of crossing
  fix_state_t routing;
  bool isFound;
};

// Below the pad's surroundings there is routing everywhere.
TEST(CrossingVias, StandOnLooseRoutingAtItsPrice) {
  // Only the first case has a way. Each of the others changes one field of it, so each condition
  // is shown to be needed by itself.
  for (const auto& [errors, factor, fixState, isFound] :
       {crossing_case_t{true, 0.5, fix_state_t::unfixed, true},
        {true, 0.5, fix_state_t::fixed, false},
        {true, 0, fix_state_t::unfixed, false},
        {false, 0.5, fix_state_t::unfixed, false}}) {
    via_board_t board("XX");
    board.design.options.errors = errors;
    board.router.settings.viaErrorFactor = factor;
    // Closes the first layer around the source, so the way has to go down inside the ring.
    board.surround({{-700, -700}, {700, 700}}, 1, board.net("WALL"));
    // Seven tracks of another net, 200 apart, run below the whole inside of the ring, where a via
    // has to stand.
    for (coord_t y = -600; y <= 600; y += 200)
      board.track(board.net("B"), {-600, y}, {600, y}, 2).fixState = fixState;
    addTrackBelow(board);
    board.connect();
    board.start(board.a);
    const search_node_t* reached = board.search(board.source);
    ASSERT_EQ(reached != nullptr, isFound) << errors << factor << int(fixState);
    const pass_costs_t& costs = board.router.costs;
    if (reached) {
      // A lower bound only, since the length of the way adds to it. Half of errorCost answers to
      // the factor of 0.5.
      EXPECT_GE(reached->cost, costs.viaCost + costs.errorCost / 2);
    }
  }
}

// A via to where the search has been already: at less cost, at more, or in a region around all of it.
TEST(ViaNodes, AddNothingToWhatIsExploredAlready) {
  via_board_t board("XX");
  board.connect();
  board.start(board.a);
  router_t& router = board.router;
  // Puts a closed node of the given cost on the second layer, expands a via of cost 1000 into the
  // same place, and returns the number of markers and of nodes at the explored marker. Two markers
  // and one node mean that the via added nothing.
  const auto nodesOf = [&](int32_t costBefore, const box_t& exploredBox) {
    // Empties the store, so that the counts of one call do not include those of the call before.
    resetNodeStore(router.search, 22);
    router.search.expansion.bounds = {{-800, -1300}, {3800, 1300}};
    search_marker_t& start = *makeFloodMarker(router.search, {{0, 0}, {1000, 1000}}, 1);
    search_node_t before = makeSearchNode(node_kind_t::space, ALL_SIDES, exploredBox, 2, &start);
    before.entry = {500, 500};
    before.cost = costBefore;
    before.closed = true;
    search_marker_t& explored = *makeFloodMarker(router.search, exploredBox, 2);
    attachNodeToMarker(router.search, *pushSearchNode(router.search, before, true), explored);
    search_node_t via = makeSearchNode(node_kind_t::via, ALL_SIDES, {{400, 400}, {600, 600}}, 2, &start);
    via.via = &router.search.current.vias[1]->types.front();
    via.entry = {500, 500};
    via.cost = 1000;
    search_node_t& node = *pushSearchNode(router.search, via, true);
    expandSpecialNode(router.search, node);
    EXPECT_TRUE(node.closed);
    return std::pair(router.search.store->markers.tree().count(), explored.nodes.size());
  };
  // The via takes up 400 to 600. The first box holds all of that, the second only the part from x
  // 500 on.
  const box_t around{{300, 300}, {700, 700}}, beside{{500, 300}, {700, 700}};
  // Equal cost is no gain: 1000 against 1000 adds no node, while 1000 against 1001 does.
  EXPECT_EQ(nodesOf(1000, around), std::pair(size_t{2}, size_t{1}));
  EXPECT_EQ(nodesOf(1001, around), std::pair(size_t{2}, size_t{2}));  // a cheaper way into the region
  EXPECT_EQ(nodesOf(1000, beside), std::pair(size_t{2}, size_t{1}));
  EXPECT_EQ(nodesOf(1001, beside),
            std::pair(size_t{3}, size_t{2}));  // a region of its own, which meets the other
}

}  // namespace
}  // namespace kavit
