// 100,000 tracks and pads on four layers: how long it takes to insert, find and remove them.
#include "design/items/spatial_tree.h"

#include <benchmark/benchmark.h>
#include <deque>
#include <random>

namespace kavit {
namespace {

constexpr int RECORDS = 100000, LAYERS = 4;
constexpr coord_t BOARD = 30000000;  // 300 mm

// The tree is given pointers to the records, so these must stay where they are: a deque does not
// move its elements when it grows at the end. The tree is declared after the records and so is
// destroyed before them.
class board_t {
 public:
  board_t() {
    for (int i = 0; i < RECORDS; ++i) shape(records.emplace_back(item_kind_t::x_track, true));
  }
  // Both ends are included, so number(0, 9) has ten outcomes; from must not exceed to.
  int number(int from, int to) {
    return from + static_cast<int>(random_() % static_cast<unsigned>(to - from + 1));
  }
  void shape(item_part_t& record) {
    const point_t at{number(0, BOARD), number(0, BOARD)};
    // Three in ten are pads, 0.6 mm square.
    if (number(0, 9) < 3) {  // a pad or via through all layers
      record.box = {{at.x - 30000, at.y - 30000}, {at.x + 30000, at.y + 30000}};
      record.layers = {1, LAYERS};
      return;
    }
    // The inner number is 0 once in five times. Then the track may be up to 60 mm long, else up to
    // 8 mm, so a few long boxes lie among many short ones.
    const int layer = number(1, LAYERS), length = number(50000, number(0, 4) ? 800000 : 6000000);
    // Odd layers run level and even ones upright.
    record.box = layer % 2 ? box_t{{at.x, at.y}, {at.x + length, at.y + 15000}}
                           : box_t{{at.x, at.y}, {at.x + 15000, at.y + length}};
    record.layers = spanOf(layer, layer);
  }
  void fill() {
    for (item_part_t& record : records) tree.insert(&record);
  }

  std::deque<item_part_t> records;
  spatial_tree_t tree;

 private:
  std::mt19937 random_{1};
};

void insertAndRemove(benchmark::State& state) {
  board_t board;
  for (auto _ : state) {
    board.fill();
    for (item_part_t& record : board.records) board.tree.remove(&record);
  }
  state.SetItemsProcessed(state.iterations() * RECORDS);
}
BENCHMARK(insertAndRemove)->Unit(benchmark::kMillisecond);

void rebuild(benchmark::State& state) {
  board_t board;
  board.fill();
  // From the second iteration on, it starts from the tree that the last rebuild left.
  for (auto _ : state) board.tree.rebuild();
  state.SetItemsProcessed(state.iterations() * RECORDS);
}
BENCHMARK(rebuild)->Unit(benchmark::kMillisecond);

// Like a router that looks around itself on one layer: 0 in a tree filled record by record, 1 after a
// rebuild, 2 after every record was moved three times.
void query(benchmark::State& state) {
  board_t board;
  board.fill();
  if (state.range(0) == 1) board.tree.rebuild();
  if (state.range(0) == 2)
    for (int i = 0; i < 3 * RECORDS; ++i) {
      item_part_t& record = board.records[static_cast<size_t>(board.number(0, RECORDS - 1))];
      // The record already has its new box when update is called, so its old place can no longer
      // be read from it.
      board.shape(record);
      board.tree.update(&record);
    }
  point_t at;
  int64_t found = 0, queries = 0;
  for (auto _ : state) {
    // A new place after each 1000 queries; in between, steps of at most 0.6 mm on each axis, so
    // successive windows of 3 mm overlap.
    if (queries++ % 1000 == 0) at = {board.number(0, BOARD), board.number(0, BOARD)};
    at = {at.x + board.number(-60000, 60000), at.y + board.number(-60000, 60000)};
    const int layer = 1 + static_cast<int>(queries % LAYERS);
    board.tree.visit({{at.x - 150000, at.y - 150000}, {at.x + 150000, at.y + 150000}}, spanOf(layer, layer),
                     [&](item_part_t&) {
                       ++found;
                       return false;
                     });
  }
  state.counters["found"] = static_cast<double>(found) / static_cast<double>(queries);
}
BENCHMARK(query)->Arg(0)->Arg(1)->Arg(2);

}  // namespace
}  // namespace kavit
