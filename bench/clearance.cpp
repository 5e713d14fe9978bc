// How long it takes to find out whether a track is clear: the router asks it for every track that it tries.
#include <benchmark/benchmark.h>
#include <random>

#include "../tests/design/board_fixture.h"
#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"

using namespace kavit;

namespace {

constexpr coord_t PITCH = 12700, WIDTH = 4000, SPACING = 4000;
constexpr int COLUMNS = 200, ROWS = 200;

// A bus of bent tracks between vias, on each layer as close as the rules allow.
void fill(board_fixture_t& board) {
  for (int row = 0; row < ROWS; ++row) {
    net_t& net = board.net("N" + std::to_string(row));
    // Each turn takes ten columns with vias at the first and the last of them: 0 and 9, then 10
    // and 19. That makes 20 spans of four tracks in a row, so 16,000 tracks on 200 rows.
    for (int column = 0; column < COLUMNS; column += 10) {
      const point_t from{column * PITCH, row * PITCH}, to{from.x + 9 * PITCH, from.y};
      board.via(net, from, {}, WIDTH);
      board.via(net, to, {}, WIDTH);
      board.track(net, from, {from.x + 3 * PITCH, from.y}, 1, WIDTH);
      // The bend climbs a quarter of a pitch, 3175, within one pitch, and the next track falls
      // back over five. All rows bend alike, so neighbours stay parallel.
      board.track(net, {from.x + 3 * PITCH, from.y}, {from.x + 4 * PITCH, from.y + PITCH / 4}, 1, WIDTH);
      board.track(net, {from.x + 4 * PITCH, from.y + PITCH / 4}, to, 1, WIDTH);
      board.track(net, from, to, 2, WIDTH);
    }
  }
  for (auto& row : board.design.spacing.minimum) row.fill(SPACING);
  board.connect();
}

void itemIsClear(benchmark::State& state) {
  board_fixture_t board("XY");
  fill(board);
  std::vector<item_t*> tracks;
  for (const auto& net : board.design.nets)
    for (item_t* item : itemsOf(*net))
      if (isTrack(item->kind)) tracks.push_back(item);
  // The list runs net by net; unshuffled, successive queries would walk along one row. The fixed
  // seed repeats the order in each run.
  std::shuffle(tracks.begin(), tracks.end(), std::mt19937(1));
  size_t i = 0, clear = 0;
  for (auto _ : state) {
    // The benchmark bears the same name and would hide the function without kavit:: in front.
    clear += kavit::itemIsClear(board.design, *tracks[i]);
    i = (i + 1) % tracks.size();
  }
  state.counters["clear"] = static_cast<double>(clear) / static_cast<double>(state.iterations());
}
BENCHMARK(itemIsClear);

void trialTrackIsClear(benchmark::State& state) {
  board_fixture_t board("XY");
  fill(board);
  net_t& net = board.net("TRIAL");
  std::mt19937 random(1);
  size_t clear = 0;
  for (auto _ : state) {
    const auto x = static_cast<coord_t>(random() % (COLUMNS * PITCH));
    // Half a pitch above a random row: row 3 gives 3 * 12700 + 6350 = 44450, midway to row 4.
    const coord_t y = static_cast<coord_t>(random() % ROWS) * PITCH + PITCH / 2;
    track_item_t track = trialTrack(board.design, net, lineSegment({x, y}, {x + 2 * PITCH, y}), 600, 2);
    clear += kavit::itemIsClear(board.design, track);
  }
  state.counters["clear"] = static_cast<double>(clear) / static_cast<double>(state.iterations());
}
BENCHMARK(trialTrackIsClear);

}  // namespace
