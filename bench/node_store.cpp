// What a search pays for each node besides looking at the board: its cost, its estimate, its place in the
// store and in the order, the marker of its region. The regions are made up: boxes of a few widths.
#include "router/search/node_store.h"

#include <benchmark/benchmark.h>
#include <random>

#include "../tests/design/board_fixture.h"
#include "router/router.h"
#include "router/search/entry_costs.h"
#include "router/search/regions/rectangles.h"
#include "router/search/targets.h"

using namespace kavit;

namespace {

constexpr coord_t PITCH = 63500, SIZE = 300 * PITCH;

// The base is built first, then the members in the order of their declaration: push takes the
// design of the base, and router takes both. Moving router above push would hand it an engine that
// is not built yet.
struct board_t : board_fixture_t {
  push_engine_t push{design};
  router_t router{design, push};
  std::mt19937 random{1};

  explicit board_t(int targets) : board_fixture_t("XYXY") {
    design.totalConnections = 500;
    design.rules.trackGrid = design.rules.viaGrid = PITCH;
    net_t& own = net("A");
    const pad_item_t& source = pad(own, {SIZE / 2, SIZE / 2});
    for (int i = 0; i < targets; ++i) pad(own, somewhere());
    connect();
    setUpRouterTables(router);
    setPassCosts(router.costs, router.settings, router.design, 0, 1);
    makeCurrentRouteNet(router.search, own);
    // Pads that share the group of the source are no targets, so that group is left as it is. The
    // states are set before the targets are collected.
    for (group_t* group = own.groups; group; group = group->next)
      if (group != source.group) group->state = group_state_t::pending;
    collectTargets(router.search);
  }
  // From 0 to limit - 1; the limit must be positive, as a remainder by zero is undefined.
  coord_t below(coord_t limit) { return static_cast<coord_t>(random() % unsigned(limit)); }
  point_t somewhere() { return {below(SIZE), below(SIZE)}; }
};

// Offers stretches of the border of a region that a node has grown into.
void expand(board_t& board, search_node_t& node) {
  router_t& router = board.router;
  node.closed = true;
  // From 1 to 12 pitches on every side. The seed is a point, so a reach of 3 makes its region 6
  // pitches wide.
  const coord_t reach = PITCH * (1 + board.below(12));
  const box_t region = grownBox(node.box, reach);
  search_marker_t& marker = *makeFloodMarker(router.search, region, node.layer);
  attachNodeToMarker(router.search, node, marker);
  // Sides 0 and 2 come twice, at another random place, so a node makes up to six offers.
  for (const int side : {0, 1, 2, 3, 0, 2}) {
    search_node_t next;
    // The corner lies less than one reach from the lower left, and the region is at least two
    // wide, so a box of one reach stays inside.
    const point_t corner{region.ll.x + board.below(reach), region.ll.y + board.below(reach)};
    next.box = {corner, {corner.x + reach, corner.y + reach}};
    // Both opposite sides get the coordinate of the region's border, which flattens the box to a
    // stretch of that border.
    sideOf(next.box, side) = sideOf(next.box, oppositeSide(side)) = sideOf(region, side);
    next.openSides = static_cast<uint8_t>(sideBit(side));
    next.layer = node.layer;
    next.origin = &marker;
    const auto entry = seedReachCost(router.search, marker, next.box, node.layer);
    if (!entry) continue;
    next.entry = entry->point;
    next.cost = entry->cost;
    pushSearchNode(router.search, next);
  }
}

void storeNodes(benchmark::State& state) {
  board_t board(static_cast<int>(state.range(1)));
  router_t& router = board.router;
  int64_t nodes = 0;
  for (auto _ : state) {
    // Each iteration begins with a fresh store; nodes left from the one before would end the loop
    // below too early.
    resetNodeStore(router.search, 22);
    search_node_t seed;
    seed.box = {{SIZE / 2, SIZE / 2}, {SIZE / 2, SIZE / 2}};
    seed.entry = seed.box.ll;
    seed.layer = 1;
    seed.openSides = ALL_SIDES;
    pushSearchNode(router.search, seed, true);
    // The count is looked at only between expansions, so it can pass the goal by up to five nodes.
    // The nodes really stored are added up, not the goal.
    while (storedNodes(router.search) < state.range(0)) {
      search_node_t* node = popBestNode(router.search);
      if (!node) break;
      expand(board, *node);
    }
    nodes += storedNodes(router.search);
  }
  state.SetItemsProcessed(nodes);
  state.counters["bytes/node"] = sizeof(stored_node_t);
}
BENCHMARK(storeNodes)
    ->ArgNames({"nodes", "targets"})
    ->ArgsProduct({{1000, 4000, 15900}, {1, 40, 1000}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
