// Redrawing a large board from segments, as the editor does: each is inserted with its colour.
// Rooms: display
#include <benchmark/benchmark.h>
#include <random>

#include "display/display.h"
#include "support/test_driver.h"

namespace kavit {
namespace {

constexpr coord_t MM = 100000;
constexpr box_t BOARD{{10 * MM, 10 * MM}, {310 * MM, 310 * MM}};
constexpr int SEGMENTS = 25000, LINES_A_SEGMENT = 4;

void defineTracks() {
  std::mt19937 random(1);
  const auto below = [&](coord_t limit) { return coord_t(random() % unsigned(limit)); };
  for (seg_id segment = 0; segment < SEGMENTS; ++segment) {
    point_t p{20 * MM + below(280 * MM), 20 * MM + below(280 * MM)};
    dspSSeg(segment);
    // Four lines of less than 2 mm on each axis lead at most 8 mm away, and half the width adds
    // 0.5, so 9 mm hold the whole segment. With p from 20 to 300 mm, the bounds stay inside BOARD.
    dspSBound({{p.x - 9 * MM, p.y - 9 * MM}, {p.x + 9 * MM, p.y + 9 * MM}});
    dspSType(DSP_ROUND);
    dspWidth(MM);
    dspMove(p);
    for (int line = 0; line < LINES_A_SEGMENT; ++line) {
      const coord_t step = below(2 * MM);
      // Both axes share one step, so lines run level, upright or at 45 degrees. One in nine has no
      // length.
      p = {p.x + (below(3) - 1) * step, p.y + (below(3) - 1) * step};
      dspDraw(p);
    }
    dspESeg();
  }
}

// The package is started before the window is opened. It is quit in the destructor's body, while
// driver_ still exists, as members are destroyed afterwards.
class board_window_t {
 public:
  board_window_t() {
    dspInitPackage();
    dspSelVp(driver_.openWindow("board", 1000, 1000));
  }
  ~board_window_t() { dspQuitPackage(); }

 private:
  test_driver_t driver_;
};

void defineSegments(benchmark::State& state) {
  const board_window_t window;
  for (auto _ : state) {
    defineTracks();
    dspKASeg();
  }
}
BENCHMARK(defineSegments)->Unit(benchmark::kMillisecond);

void redraw(benchmark::State& state) {
  const board_window_t window;
  defineTracks();
  dspDisplayList(state.range(0) != 0);
  dspLLDWin(BOARD.ll, BOARD.ur);
  const coord_t size = coord_t(state.range(1)) * MM;
  // 300 mm show the whole board, 50 mm its lower left corner, a 36th of the area.
  dspSW(BOARD.ll, {BOARD.ll.x + size, BOARD.ll.y + size});
  const auto drawAll = [] {
    dsp90Clear();
    for (seg_id segment = 0; segment < SEGMENTS; ++segment) {
      dspColor(colidx_t(1 + segment % 6));
      dspISeg(segment);
    }
    dspFlush();
  };
  // The first picture is drawn outside the timing.
  drawAll();
  for (auto _ : state) drawAll();
}
BENCHMARK(redraw)
    ->ArgNames({"chunks", "mm"})
    ->ArgsProduct({{0, 1}, {300, 50}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kavit
