// What the router and the spacing checks pay for each obstacle: distances between centre lines and the
// rounding of results.
#include <benchmark/benchmark.h>
#include <random>
#include <vector>

#include "geometry/edge_distance.h"

using namespace kavit;

namespace {

enum kind_t { LEVEL, DIAGONAL, ARC, CIRCLE };

// Edges of about 2 mm that lie scattered over 10 mm, as around a busy connector.
std::vector<edge_t> edgesOfKind(int kind, unsigned seed) {
  std::mt19937 random(seed);
  const auto within = [&random](coord_t size) { return static_cast<coord_t>(random() % size); };
  std::vector<edge_t> edges;
  for (int i = 0; i < 1024; ++i) {
    const point_t start{within(1000000), within(1000000)};
    // At least 1, so that no edge shrinks to a point.
    const coord_t length = 1 + within(200000);
    switch (kind) {
      case LEVEL:
        edges.push_back({start, {start.x + length, start.y}});
        break;
      case DIAGONAL:
        // The length counts on each axis, so these edges are longer than level ones by the root of
        // two.
        edges.push_back({start, {start.x + length, start.y + length}});
        break;
      case ARC:
        edges.push_back({start, {start.x + length, start.y + length}, 8192});
        break;
      default:
        // Halving a length of 1 gives 0; the 1 added keeps the radius positive.
        edges.push_back(circleEdge(start, length / 2 + 1));
    }
  }
  return edges;
}

void centreLines(benchmark::State& state) {
  const auto first = edgesOfKind(static_cast<int>(state.range(0)), 1);
  const auto second = edgesOfKind(static_cast<int>(state.range(1)), 2);
  size_t i = 0;
  for (auto _ : state) {
    // 7 and 1024 have no common factor, so 1024 steps meet each second edge once. i / 1024 then
    // shifts the pairing by one, and all 1,048,576 pairs come up before one repeats.
    benchmark::DoNotOptimize(centreLineDistance(first[i % 1024], second[(i * 7 + i / 1024) % 1024]));
    ++i;
  }
}
BENCHMARK(centreLines)
    ->ArgNames({"kind", "kind"})
    ->Args({LEVEL, LEVEL})
    ->Args({LEVEL, DIAGONAL})
    ->Args({DIAGONAL, DIAGONAL})
    ->Args({DIAGONAL, ARC})
    ->Args({DIAGONAL, CIRCLE})
    ->Args({ARC, ARC})
    ->Args({ARC, CIRCLE})
    ->Args({CIRCLE, CIRCLE});

void rounding(benchmark::State& state) {
  std::mt19937 random(3);
  std::vector<double> values(1024);
  // Centred on zero, so both signs occur, up to about 306.8 million either way. Dividing by 7
  // leaves fractions to round.
  for (double& value : values) value = (random() - 2147483648.0) / 7;
  size_t i = 0;
  for (auto _ : state) benchmark::DoNotOptimize(toCoord(values[i++ % 1024]));
}
BENCHMARK(rounding);

}  // namespace
