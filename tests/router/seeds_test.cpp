// Where a search starts.
#include <cmath>
#include <gtest/gtest.h>

#include "geometry/print.h"
#include "router/search/crossing_prices.h"
#include "router/search/expansion.h"
#include "router/search/node_store.h"
#include "router/search/pad_exits.h"

#include "router_fixture.h"

namespace kavit {
namespace {

// Tracks 100 wide; spacings and the grid are 100, too.
class Seeds : public testing::Test {
 protected:
  // connect() comes first, since routeFrom() marks the groups of the net by comparing them with
  // that of the source. After one call, seeds() can be repeated while the test changes the board.
  void start(item_t& source) {
    board.connect();
    board.design.options.vias = false;
    board.start(net);
    board.routeFrom(source);
  }
  // What the search would start with, in the order in which it was stored.
  std::vector<search_node_t> seeds(item_t& source) {
    resetNodeStore(router.search, 22);
    seedSearch(router.search, *source.group);
    std::vector<search_node_t> all;
    for (const search_node_t* seed : router.search.store->seeds) all.push_back(*seed);
    return all;
  }

  router_fixture_t board{"U"};
  router_t& router = board.router;
  net_t &net = board.net("A"), &other = board.net("B");
};

TEST_F(Seeds, ReachFromAPinToTheGridPointWithRoomForATrack) {
  pad_item_t& pin = board.pad(net, {1030, 1000}, {}, 50);
  track_item_t& neighbour = board.track(other, {0, 5000}, {0, 6000});
  start(pin);
  // The pin covers 980 to 1080 and a track at 1000 covers 950 to 1050, together 950 to 1080. A
  // neighbour at 820 ends at 870 and keeps clear up to 970, so there is no room at 1000 and the
  // track goes to 1100, covering 1050 to 1150. One at 1270 keeps clear only from 1120 on, which
  // leaves 1000 free.
  struct {
    coord_t x;  // of a long track beside the pin
    box_t box;
  } const cases[] = {
      {5000, {{950, 950}, {1080, 1050}}},  // to the nearest point
      {820, {{980, 950}, {1150, 1050}}},   // 1000 would be too near: to the next one
      {1270, {{950, 950}, {1080, 1050}}},
  };
  for (const auto& c : cases) {
    {
      // Lives only to the end of this block, so the change is over before seeds() looks at the
      // board.
      const item_change_t change(board.design, neighbour);
      shapeTrack(neighbour, lineSegment({c.x, 0}, {c.x, 2000}), 100);
    }
    const auto found = seeds(pin);
    ASSERT_EQ(found.size(), 1u) << c.x;
    EXPECT_EQ(found[0].box, c.box) << c.x;
    EXPECT_EQ(found[0].openSides, ALL_SIDES);
  }
}

TEST_F(Seeds, LeavePinsOnlyWhereTheyAreOpen) {
  pad_item_t& pin = board.pad(net, {1000, 1000});
  start(pin);
  pin.sides = LEFT | TOP;
  EXPECT_EQ(seeds(pin).at(0).openSides, LEFT | TOP);
  board.design.layers[1].direction = 'X';
  // Of the open sides LEFT and TOP, only LEFT lies along x, so a pin open at TOP alone has no
  // seed.
  router.costs.wrongWayPercent = 1000;  // tracks only run along the layer
  EXPECT_EQ(seeds(pin).at(0).openSides, LEFT);
  pin.sides = TOP;
  EXPECT_TRUE(seeds(pin).empty());
}

TEST_F(Seeds, ConflictAtAPinOnlyWhenErrorsAreAllowed) {
  pad_item_t& pin = board.pad(net, {1000, 1000});
  track_item_t& across = board.track(other, {0, 1050}, {2000, 1050});
  start(pin);
  router.costs.errorCost = 7000;
  EXPECT_TRUE(seeds(pin).empty());
  board.design.options.errors = true;
  const auto found = seeds(pin);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0].conflict, 2);
  EXPECT_GE(found[0].cost, 7000);
  across.fixState = fix_state_t::fixed;
  EXPECT_TRUE(seeds(pin).empty());
}

TEST_F(Seeds, SurroundATrackOrLieWhereItIsFree) {
  track_item_t& track = board.track(net, {1000, 1000}, {3000, 1000}, 1, 40);  // narrower than what leaves it
  start(track);
  auto found = seeds(track);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0].box, (box_t{{950, 950}, {3050, 1050}}));
  EXPECT_EQ(found[0].openSides, ALL_SIDES);

  // With its spacing this track keeps clear from y 1030 on, but a track 100 wide along y 1000
  // reaches 1050. Its ends, 50 of copper and 100 of spacing beyond 1500 and 2500, leave room only
  // up to x 1350 and from x 2650.
  board.track(other, {1500, 1180}, {2500, 1180});
  found = seeds(track);
  std::erase_if(found, [](const search_node_t& seed) { return seed.openSides != TOP; });
  ASSERT_EQ(found.size(), 2u);
  EXPECT_EQ(found[0].box, (box_t{{2650, 1000}, {3050, 1000}}));
  EXPECT_EQ(found[1].box, (box_t{{950, 1000}, {1350, 1000}}));
}

TEST_F(Seeds, LeaveJunctionsOutUnlessRoutingByHandStartsThere) {
  item_t& junction = board.junction(net, {1000, 1000});
  start(junction);
  EXPECT_TRUE(seeds(junction).empty());
  junction.group->count = 1;
  EXPECT_EQ(seeds(junction).size(), 1u);
}

// --- Pads of turned components ---

TEST(PadExits, TurnWithTheComponent) {
  // The angles stand in the order left, bottom, right, top, with 0 for a closed side. The rotation
  // is added to 180, 270, 0 and 90, and mirroring takes the sum from 180: right at 30 becomes 150.
  // Whole turns and fractions are dropped, so left at 200.5 gives 20.
  struct {
    int sides;
    double rotation;
    bool mirrored;
    std::array<int, 4> angles;
  } const cases[] = {
      {RIGHT, 45, false, {0, 0, 45, 0}},           {ALL_SIDES, 30, false, {210, 300, 30, 120}},
      {RIGHT, 45, true, {0, 0, 135, 0}},           {ALL_SIDES, 30, true, {330, 240, 150, 60}},
      {LEFT | TOP, 200.5, false, {20, 0, 0, 290}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(exitAngleList(c.sides, c.rotation, c.mirrored), c.angles) << c.rotation;
}

TEST_F(Seeds, LeaveATurnedPadStraightUntilItsCopperEnds) {
  pad_item_t& pin = board.pad(net, {2000, 2000}, {}, 300);
  start(pin);
  rif_package_alternate_t package{.pins = {{.sideCode = RIGHT}}};
  rif_component_rec_t record{.packageAlternate = &package};
  component_t component{.record = &record, .pins = {{.pad = &pin}}};
  pin.component = &component;
  pin.angle = 30;
  pin.sides = RIGHT;
  ASSERT_TRUE(padAtOddAngle(pin));
  const auto exits = [&] {
    resetNodeStore(router.search, 22);
    seedSearch(router.search, *pin.group);
    std::vector<search_node_t> all;
    while (search_node_t* node = popBestNode(router.search)) {
      all.push_back(*node);
      node->closed = true;
    }
    return all;
  };
  auto open = exits();  // the pad itself is done with
  std::ranges::sort(open, {}, &search_node_t::cost);
  // Measured from the centre of the pad: 350 is half the pad, 300, plus half a track, 50. The
  // steps from there double: 100, 200, 400.
  const coord_t lengths[] = {350, 450, 650, 1050};  // and further on, to turn behind the neighbours
  ASSERT_EQ(open.size(), std::size(lengths));
  for (size_t i = 0; i < open.size(); ++i) {
    EXPECT_EQ(open[i].kind, node_kind_t::diagonalEnd);
    EXPECT_EQ(open[i].openSides, RIGHT | TOP);
    EXPECT_NEAR(open[i].entry.x, 2000 + lengths[i] * std::cos(M_PI / 6), 1);
    EXPECT_NEAR(open[i].entry.y, 2000 + lengths[i] * std::sin(M_PI / 6), 1);
  }

  // This copper begins at x 2400 and keeps clear from 2300. Even the shortest exit ends at about x
  // 2303, with half a track still to be added, so no length is possible.
  board.track(other, {2450, 1000}, {2450, 4000});
  EXPECT_TRUE(exits().empty());
  // The component ends with this function, while the fixture keeps the pad for longer, so the pad
  // must not go on pointing to it.
  pin.component = nullptr;
}

}  // namespace
}  // namespace kavit
