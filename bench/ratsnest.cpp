// How long it takes to find what is open in a big ground net: again and again while a board is routed.
#include <benchmark/benchmark.h>
#include <random>

#include "../tests/design/board_fixture.h"
#include "design/ratsnest/connections.h"

using namespace kavit;

namespace {

enum layout_t { SCATTERED, ROWS, OVER_PLANE, HALF_ROUTED };

void groundNet(benchmark::State& state) {
  const auto terminals = static_cast<int>(state.range(0));
  const auto layout = static_cast<layout_t>(state.range(1));
  constexpr coord_t PITCH = 127000;
  constexpr int COLUMNS = 100;

  board_fixture_t board("XPY");
  net_t& net = board.net("GND");
  std::mt19937 random(1);
  for (int i = 0; i < terminals; ++i) {
    // A hundred terminals in a row: number 250 stands in column 50 of row 2.
    point_t at{i % COLUMNS * PITCH, i / COLUMNS * PITCH};
    // The shift is less than a pitch, so each terminal stays in its own cell of the grid.
    if (layout == SCATTERED) {
      at.x += static_cast<coord_t>(random() % PITCH);
      at.y += static_cast<coord_t>(random() % PITCH);
    }
    board.pad(net, at, spanOf(1, 1), 10000);
    // Odd terminals are joined to their left neighbour, 1 to 0 and 3 to 2. Since COLUMNS is even,
    // an odd one is never the first in its row.
    if (layout == HALF_ROUTED && i % 2 == 1) board.track(net, {at.x - PITCH, at.y}, at);
  }
  if (layout == OVER_PLANE) {
    // Wide enough for the 100 columns even when there are few rows. The pads are on layer 1 alone
    // and the plane is on layer 2.
    const coord_t size = PITCH * std::max(COLUMNS, terminals / COLUMNS);
    board.area(item_kind_t::power_plane, net, {{-PITCH, -PITCH}, {size, size}}, spanOf(2, 2));
  }
  board.connect();
  for (auto _ : state) refreshNetConnections(board.design, net);
  state.counters["connections"] = static_cast<double>(net.connections.size());
}
BENCHMARK(groundNet)
    ->ArgNames({"terminals", "layout"})
    ->ArgsProduct({{100, 1000, 10000}, {SCATTERED, ROWS, OVER_PLANE, HALF_ROUTED}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
