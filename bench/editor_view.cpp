// The editor with a board in a window of 1280 x 1024 on the screen in memory: from its start to the first
// picture, and a redraw at several magnifications. KAVIT_BOARD names the design file, else it is the example.
// Build kavit first, for its installed files.
//
// Rooms: editor
#include <benchmark/benchmark.h>
#include <filesystem>
#include <sys/resource.h>
#include <unistd.h>

#include "design/design.h"
#include "editor/editor.h"
#include "editor/peers/repair.h"
#include "editor/startup.h"
#include "editor/view/view_control.h"
#include "runtime/system/environment.h"
#include "screen/memory_screen.h"
#include "uic/interpreter.h"
#include "uif/uif.h"

namespace kavit {
namespace {

// The editor locks its job, so it gets a copy.
struct board_copy_t {
  board_copy_t() {
    namespace fs = std::filesystem;
    const fs::path example = fs::path(programsDirectory()) / "../../examples/greenhouse.rif";
    fs::copy_file(environmentVariable("KAVIT_BOARD").value_or(example), job + ".rif");
    setEnvironmentDefault("vmr_programs", programsDirectory());
  }
  ~board_copy_t() { std::filesystem::remove(job + ".rif"); }

  const std::string job =
      std::filesystem::temp_directory_path() / ("kavit-bench-" + std::to_string(::getpid()));
};

struct sitting_t {
  explicit sitting_t(const board_copy_t& board) {
    appInit(editor);
    editor.interpreter->UICsendEvent(uic::EVENT_ARG, 1, board.job);
    UIFflushEvents();
    dspFlushAndSync();
  }
  screen::memory_screen_t screen;
  editor_t editor{{.windowSize = {{1280, 1024}}}};
};

void firstPicture(benchmark::State& state) {
  const board_copy_t board;
  for (auto _ : state) {
    const sitting_t sitting(board);
    if (!sitting.editor.design.isLoaded()) return state.SkipWithError("the design did not load");
  }
  rusage usage{};
  ::getrusage(RUSAGE_SELF, &usage);
  state.counters["MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(firstPicture)->Unit(benchmark::kMillisecond);

// After zooming in so many times.
void redraw(benchmark::State& state) {
  const board_copy_t board;
  sitting_t sitting(board);
  for (int zooms = 0; zooms < state.range(0); ++zooms) editor::zoomIn(sitting.editor);
  for (auto _ : state) {
    editor::requestRepaint(sitting.editor);
    dspFlushAndSync();
  }
}
BENCHMARK(redraw)->DenseRange(0, 6, 2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kavit
