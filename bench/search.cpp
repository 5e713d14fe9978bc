// A whole search on one layer: across a board that is full of other copper, to a pad that can be reached or
// that is walled in. Failing searches are the dear ones.
#include <benchmark/benchmark.h>
#include <cmath>
#include <random>

#include "../tests/design/board_fixture.h"
#include "router/router.h"
#include "router/search/best_first_search.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"

using namespace kavit;

namespace {

void searchAcross(benchmark::State& state) {
  const auto items = static_cast<int>(state.range(0));
  const bool walled = state.range(1);
  // The side grows with the root of the number, so each item has 1000 x 1000 to itself: 10,000
  // items give a side of 100,000. Only the distance grows, not the density.
  const auto size = static_cast<coord_t>(std::sqrt(items) * 1000);

  board_fixture_t board("U");
  net_t &net = board.net("A"), &other = board.net("B");
  const point_t from{500, 500}, to{size - 500, size - 500};
  pad_item_t& source = board.pad(net, from, {}, 50);
  board.pad(net, to, {}, 50);
  std::mt19937 random(1);
  const auto upTo = [&](coord_t limit) {
    return static_cast<coord_t>(random() % static_cast<unsigned>(limit));
  };
  for (int i = 0; i < items; ++i) {
    // Copper starts at 1000 and ends at size - 552 at the furthest, so it covers the centre of
    // neither pad.
    const point_t at{1000 + upTo(size - 2000), 1000 + upTo(size - 2000)};
    board.copper(other, {at, {at.x + 50 + upTo(400), at.y + 50 + upTo(400)}});
  }
  if (walled) {
    // Two strips, 50 thick, meet below and to the left of the target, towards the source. They run
    // on to size, so a way round them would leave the square of the board.
    board.copper(other, {{to.x - 400, to.y - 400}, {to.x + 500, to.y - 350}});
    board.copper(other, {{to.x - 400, to.y - 400}, {to.x - 350, to.y + 500}});
  }
  board.design.tree.rebuild();
  board.connect();
  board.design.options.vias = false;

  push_engine_t push(board.design);
  router_t router(board.design, push);
  setUpRouterTables(router);
  setPassCosts(router.costs, router.settings, router.design, 0, 1);
  makeCurrentRouteNet(router.search, net);
  // The states are set before the targets are collected: the search starts from one group and has
  // the others to reach.
  for (group_t* group = net.groups; group; group = group->next)
    group->state = group == source.group ? group_state_t::source : group_state_t::pending;
  collectTargets(router.search);
  int64_t nodes = 0;
  for (auto _ : state) {
    exploreWays(router.search, *source.group, 22);
    nodes += storedNodes(router.search);
  }
  // Walled in, nothing may be reached; otherwise something must be. The times of a search that
  // ended the other way would mislead, so they are rejected.
  if (reachedTargets(router.search).empty() != walled)
    state.SkipWithError("the target is not what it should be");
  state.SetItemsProcessed(nodes);
  state.counters["nodes"] = storedNodes(router.search);
}
BENCHMARK(searchAcross)
    ->ArgNames({"items", "walled"})
    ->ArgsProduct({{1000, 10000, 100000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
