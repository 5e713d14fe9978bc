// Regions of free space, what lies around them, and the nodes that are made from it.
#include "router/search/expansion.h"

#include <gtest/gtest.h>
#include <sstream>

#include "geometry/coordinate.h"
#include "geometry/print.h"
#include "router/search/best_first_search.h"
#include "router/search/node_store.h"
#include "router/search/regions/region_exits.h"
#include "router/search/regions/region_perimeter.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// Tracks 100 wide; spacings and the grid are 100, too.
class Expansion : public testing::Test {
 protected:
  void start() {
    board.connect();
    board.design.options.vias = false;
    board.start(net);
    board.routeFrom(origin);
    resetNodeStore(router.search, 22);
    router.search.expansion.bounds = {{0, 0}, {4000, 4000}};
  }
  search_node_t node(const box_t& box, int sides) {
    return makeSearchNode(node_kind_t::space, sides, box, 1, &origin);
  }
  // Expands a node as the search does, and returns its region.
  search_marker_t& expand(const box_t& box, int sides) {
    search_node_t first = node(box, sides);
    first.entry = boxCentre(box);
    search_node_t* stored = pushSearchNode(router.search, first, true);
    expandSearchNode(router.search, *stored);
    return asMarker(*stored->marker);
  }
  // Everything that is still open, cheapest first.
  std::vector<search_node_t> openNodes() {
    std::vector<search_node_t> nodes;
    while (search_node_t* next = popBestNode(router.search)) {
      nodes.push_back(*next);
      next->closed = true;
    }
    return nodes;
  }

  router_fixture_t board{"U"};
  router_t& router = board.router;
  net_t &net = board.net("A"), &other = board.net("B");
  pad_item_t& origin = board.pad(net, {100000, 100000});
};

TEST_F(Expansion, RegionsGrowAlongTheirLayerFirst) {
  board.copper(other, {{3000, 2600}, {3100, 2700}});  // stops what grew to the right first when it grows up
  board.copper(other, {{2300, 3000}, {2400, 3100}});
  start();
  const box_t from{{1950, 1950}, {2050, 2050}};
  struct {
    char direction;
    int sides;
    box_t region;
  } const cases[] = {
      {'X', ALL_SIDES, {{0, 0}, {4000, 2500}}},
      {'Y', ALL_SIDES, {{0, 0}, {2200, 4000}}},
      {'Y', LEFT | RIGHT, {{0, 1950}, {4000, 2050}}},
      {'X', TOP, {{1950, 1950}, {2050, 4000}}},
  };
  for (const auto& c : cases) {
    board.design.layers[1].direction = c.direction;
    EXPECT_EQ(growSearchRegion(router.search, node(from, c.sides)), c.region) << c.direction << c.sides;
  }

  // No track fits through half a track's width; once the region is higher it does.
  board.design.layers[1].direction = 'X';
  const box_t low{{1950, 1950}, {2050, 2000}};
  EXPECT_EQ(growSearchRegion(router.search, node(low, RIGHT)), low);
  EXPECT_EQ(growSearchRegion(router.search, node(low, RIGHT | TOP)), (box_t{{1950, 1950}, {2200, 4000}}));
}

TEST_F(Expansion, ExploredRegionsStopOthersButNotTheirOwnNodes) {
  start();
  search_marker_t& explored = *makeFloodMarker(router.search, {{3000, 0}, {4000, 4000}}, 1);
  search_node_t from = node({{1950, 1950}, {2050, 2050}}, RIGHT);
  EXPECT_EQ(growSearchRegion(router.search, from), (box_t{{1950, 1950}, {3000, 2050}}));
  from.origin = &explored;
  EXPECT_EQ(growSearchRegion(router.search, from), (box_t{{1950, 1950}, {4000, 2050}}));
}

std::string text(const std::vector<side_contact_t>& ring) {
  constexpr const char* kinds[] = {"free",     "crossable", "obstacle",       "target",
                                   "entrance", "pushable",  "diagonal start", "diagonal end"};
  std::ostringstream all;
  for (const side_contact_t& contact : ring)
    all << kinds[static_cast<int>(contact.kind)] << " " << int{contact.sides} << ": " << contact.box.ll.x
        << ".." << contact.box.ur.x << " x " << contact.box.ll.y << ".." << contact.box.ur.y << '\n';
  return all.str();
}

TEST_F(Expansion, TheBorderNamesWhatItMeetsCounterClockwise) {
  board.copper(other, {{1100, 2100}, {1400, 2200}});
  board.track(other, {1200, 2250}, {1750, 2250}, 1, 300);  // hidden by the copper where both are
  pad_item_t& target = board.pad(net, {850, 1500}, {}, 50);
  start();
  perimeter_t perimeter;
  sweepRegionPerimeter(router.search, node({{3000, 3000}, {3500, 3500}}, ALL_SIDES), perimeter);
  EXPECT_EQ(text(perimeter.ring), "free 15: 3000..3500 x 3000..3500\n");

  const box_t region{{1000, 1000}, {2000, 2000}};
  sweepRegionPerimeter(router.search, node(region, ALL_SIDES & ~BOTTOM), perimeter);
  EXPECT_EQ(text(perimeter.ring),
            "free 1: 1000..1000 x 1650..2000\n"
            "target 1: 1000..1000 x 1350..1650\n"
            "free 1: 1000..1000 x 1000..1350\n"
            "entrance 2: 1000..2000 x 1000..1000\n"
            "free 4: 2000..2000 x 1000..2000\n"
            "crossable 8: 1500..2000 x 2000..2000\n"
            "obstacle 8: 1000..1500 x 2000..2000\n");

  target.sides = TOP;  // from here it is closed
  router.search.expansion.bounds.ll.y = 1000;
  sweepRegionPerimeter(router.search, node(region, ALL_SIDES), perimeter);
  ASSERT_GE(perimeter.ring.size(), 4u);
  EXPECT_EQ(text({perimeter.ring[1], perimeter.ring[3]}),
            "obstacle 1: 1000..1000 x 1350..1650\n"
            "obstacle 2: 1000..2000 x 1000..1000\n");
}

TEST_F(Expansion, OffersTheGapsThroughWhichATrackFits) {
  // A wall to the right with a gap of a track's width, and one that is narrower.
  for (const box_t& piece : {box_t{{3000, -100}, {3100, 1050}}, box_t{{3000, 1350}, {3100, 2050}},
                             box_t{{3000, 2340}, {3100, 4100}}})
    board.copper(other, piece);
  start();
  search_marker_t& region = expand({{1950, 1950}, {2050, 2050}}, ALL_SIDES);
  EXPECT_EQ(region.box, (box_t{{0, 0}, {2900, 4000}}));
  const std::vector<search_node_t> open = openNodes();
  ASSERT_EQ(open.size(), 1u);
  EXPECT_EQ(open[0].box, (box_t{{2900, 1150}, {2900, 1250}}));
  EXPECT_EQ(open[0].openSides, RIGHT);
  EXPECT_EQ(open[0].entry, (point_t{2900, 1200}));
  EXPECT_EQ(open[0].origin, &region);
}

TEST_F(Expansion, RoutesWithErrorsCrossLooseRoutingAtItsPrice) {
  board.track(other, {3000, -500}, {3000, 4500});
  start();
  router.costs.errorCost = 5000;
  for (const bool errors : {false, true}) {
    board.design.options.errors = errors;
    resetNodeStore(router.search, 22);
    expand({{1950, 1950}, {2050, 2050}}, ALL_SIDES);
    const std::vector<search_node_t> open = openNodes();
    ASSERT_EQ(open.size(), errors);
    if (!errors) continue;
    EXPECT_EQ(open[0].conflict, 2);
    EXPECT_GE(open[0].cost, 5000);
    EXPECT_EQ(growSearchRegion(router.search, open[0]), (box_t{{2850, 0}, {4000, 4000}}));
    EXPECT_TRUE(regionMeetsOtherNet(router.search, {{2850, 0}, {4000, 4000}}, open[0]));
  }
}

TEST_F(Expansion, RoutesWithErrorsTakeWhatIsFreeBesideTheRoutingThatTheyCross) {
  // Right of the region a wall, the end of a track, and a free place that is too narrow by itself. The free
  // way goes on around the corner.
  board.copper(other, {{3000, -100}, {3100, 1655}});
  board.copper(other, {{-100, 2050}, {2500, 2100}});
  board.track(other, {3050, 1710}, {4500, 1710});
  start();
  board.design.options.errors = true;
  EXPECT_EQ(expand({{1950, 1050}, {2050, 1150}}, ALL_SIDES).box, (box_t{{0, 0}, {2900, 1950}}));
  const std::vector<search_node_t> open = openNodes();
  const auto across = std::ranges::find(open, 2, &search_node_t::conflict);
  ASSERT_NE(across, open.end());
  EXPECT_EQ(across->box, (box_t{{2900, 1755}, {2900, 1950}}));
  EXPECT_EQ(across->openSides, RIGHT);
}

TEST_F(Expansion, TracksLeaveAPinStraightWhereNoGridLineLeadsOut) {
  // Between two walls that leave room for one track. The end of a track lies half in its way.
  pad_item_t& pin = board.pad(net, {2030, 500}, spanOf(1, 1), 50);
  board.copper(other, {{1800, -100}, {1880, 1400}});
  board.copper(other, {{2180, -100}, {2260, 1400}});
  board.track(other, {500, 1500}, {1890, 1500});
  start();
  board.routeFrom(pin);
  board.design.options.errors = true;
  search_node_t seed = makeSearchNode(node_kind_t::seed, BOTTOM_TOP, boxAround({2030, 500}, 50), 1, &pin);
  search_node_t* stored = pushSearchNode(router.search, seed, true);
  expandSearchNode(router.search, *stored);
  EXPECT_EQ(stored->marker->box, (box_t{{1980, 0}, {2080, 1350}}));
  const std::vector<search_node_t> open = openNodes();
  ASSERT_EQ(open.size(), 1u);
  EXPECT_EQ(open[0].box, (box_t{{1980, 1350}, {2080, 1350}}));
  EXPECT_EQ(open[0].conflict, 2);
  EXPECT_EQ(growSearchRegion(router.search, open[0]).ur.y, 4000);
}

TEST_F(Expansion, AWayThatIsHemmedInAtTheEndOfATrackDoesNotFollowItAgain) {
  board.track(other, {2330, 2570}, {2000, 2000});
  board.track(other, {1690, 2000}, {2000, 2000}, 1, 220);
  board.via(other, {1690, 2000}, {}, 200);
  start();
  board.design.options.errors = true;
  board.design.options.angle = 0;
  makeFloodMarker(router.search, {{1550, 1800}, {1980, 1950}}, 1);
  const auto place = [](contact_kind_t kind, point_t at) {
    return side_contact_t{kind, LEFT | BOTTOM, boxAround(at, 50), nullptr};
  };
  makeDiagonalCrossing(router.search, origin, place(contact_kind_t::diagonalStart, {2330, 2570}),
                       place(contact_kind_t::diagonalEnd, {2000, 2000}), 1);
  EXPECT_EQ(continueSearch(router.search, 1000).result, route_result_t::exhausted);
}

TEST_F(Expansion, RegionsThatMeetLeadIntoEachOther) {
  start();
  router.search.expansion.bounds.ur.x = 1500;
  search_marker_t& left = expand({{950, 1950}, {1050, 2050}}, ALL_SIDES);
  router.search.expansion.bounds.ur.x = 4000;
  search_marker_t& right = expand({{2950, 1950}, {3050, 2050}}, ALL_SIDES);
  ASSERT_EQ(left.box.ur.x, right.box.ll.x);
  // The way from one into the other is the second node of the region that it leads into.
  const search_marker_t& entered = left.nodes.size() > right.nodes.size() ? left : right;
  const search_marker_t& from = &entered == &left ? right : left;
  ASSERT_EQ(entered.nodes.size(), 2u);
  EXPECT_EQ(entered.nodes[1]->origin, &from);
  EXPECT_TRUE(entered.nodes[1]->closed);
  EXPECT_EQ(from.nodes.size(), 1u);
}

// --- Into targets ---

class TargetEntry : public Expansion {
 protected:
  // The target stands to the right of the region that is expanded.
  void addTarget(int sides) {
    target = &board.pad(net, {3000, 2000}, {}, 200);
    start();
    target->sides = static_cast<uint8_t>(sides);
  }
  // The ways in from the left, by the rows that a track can come in on.
  std::vector<box_t> entries() {
    expand({{1950, 1950}, {2050, 2050}}, ALL_SIDES);
    std::vector<box_t> ways;
    for (const search_node_t* reached : reachedTargets(router.search))
      if (reached->openSides == LEFT) ways.push_back(centreLineRange(router.search, reached->box, LEFT, 1));
    return ways;
  }
  pad_item_t* target = nullptr;
};

TEST_F(TargetEntry, LeadsToWhereTheTargetIsJoined) {
  addTarget(ALL_SIDES);
  const auto ways = entries();
  ASSERT_EQ(ways.size(), 1u);
  const search_node_t& reached = *reachedTargets(router.search).front();
  EXPECT_EQ(reached.marker->item, target);
  EXPECT_EQ(reached.entry, (point_t{2700, 2000}));
  EXPECT_EQ(reached.estimate, searchBound(router.search));
}

TEST_F(TargetEntry, OnlyThroughOpenSides) {
  addTarget(TOP | BOTTOM);
  EXPECT_TRUE(entries().empty());
}

TEST_F(TargetEntry, KeepsItsDistanceFromWhatStandsBeside) {
  // Closed above and below, so that the track comes in over the pad's own height.
  board.copper(other, {{2600, 2150}, {2750, 2250}});  // in front of the upper half
  addTarget(LEFT);
  const auto ways = entries();
  ASSERT_EQ(ways.size(), 1u);
  EXPECT_EQ(ways[0].ur.y, 2000);
}

TEST_F(TargetEntry, LeadsPastWhatStandsInFrontOfTheJoint) {
  board.copper(other, {{2820, 1850}, {2840, 1950}});
  addTarget(LEFT);
  const auto ways = entries();
  ASSERT_EQ(ways.size(), 1u);
  EXPECT_EQ(ways[0].ll.y, 2100);
}

TEST_F(TargetEntry, IsClosedWhereNoTrackReachesTheJoint) {
  board.copper(other, {{2720, 1850}, {2760, 2150}});
  addTarget(LEFT);
  EXPECT_TRUE(entries().empty());
}

}  // namespace
}  // namespace kavit
