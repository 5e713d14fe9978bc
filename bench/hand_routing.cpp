// The processor time that one step of the mouse takes while routing by hand, on average and at worst.
// KAVIT_BENCH_JOB names a routed job: its design file without the extension.
//
// Rooms: workspace
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <ctime>
#include <random>

#include "design/connectivity/net_walk.h"
#include "design/editing/unroute.h"
#include "design/items/item_geometry.h"
#include "workspace/workspace.h"

using namespace kavit;

namespace {

// Opens a track of a random net, and leads the cursor from one of its ends through the neighbourhood.
template <class Start, class Step>
void measureSteps(benchmark::State& state, Start start, Step step) {
  const char* job = std::getenv("KAVIT_BENCH_JOB");
  workspace_t workspace;
  if (!job || workspace.job.loadJob(job) != JOB_LOADED)
    return state.SkipWithError("no job in KAVIT_BENCH_JOB");
  design_t& design = workspace.design;
  design.options.pushing = true;
  design.options.angle = 45;
  std::mt19937 random(1);
  point_t cursor;
  const auto startSomewhere = [&] {
    net_t& net = *design.nets[random() % design.nets.size()];
    const std::vector<item_t*> items = itemsOf(net);
    item_t* track = items.empty() ? nullptr : items[random() % items.size()];
    if (!track || !isTrack(track->kind)) return false;
    cursor = itemEndPoints(*track).start;
    setCurLayer(design, track->layers.low);
    unrouteItem(design, *track);
    return start(workspace, cursor);
  };

  constexpr int STEPS_A_ROUTE = 20;
  const auto stride = [&] { return (static_cast<int>(random() % 9) - 4) * design.rules.minimumTrackPitch; };
  double worst = 0;
  int steps = 0;
  for (auto _ : state) {
    if (steps++ % STEPS_A_ROUTE == 0) {
      endActiveTool(design);
      while (!startSomewhere()) {
      }
    }
    cursor = {cursor.x + stride(), cursor.y + stride()};
    const std::clock_t before = std::clock();
    step(workspace, cursor);
    const double time = static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC;
    state.SetIterationTime(time);
    worst = std::max(worst, time);
  }
  state.counters["worst_ms"] = worst * 1000;
}

void manualStep(benchmark::State& state) {
  measureSteps(
      state, [](workspace_t& workspace, point_t at) { return workspace.manualRoute.startManRtp(at, false); },
      [](workspace_t& workspace, point_t at) { workspace.manualRoute.doManRtp(at); });
}
BENCHMARK(manualStep)->UseManualTime()->Iterations(1000)->Unit(benchmark::kMillisecond);

void semiAutoStep(benchmark::State& state) {
  measureSteps(
      state, [](workspace_t& workspace, point_t at) { return workspace.semiAutoRoute.startRtp(at, false); },
      [](workspace_t& workspace, point_t at) { workspace.semiAutoRoute.doRtp(at); });
}
BENCHMARK(semiAutoStep)->UseManualTime()->Iterations(1000)->Unit(benchmark::kMillisecond);

}  // namespace
