/*
 * Keeps the one package object, made when first asked for and destroyed by a reset, and links its
 * order buffer to the pipeline. When the buffer hands on its orders, the switches of the state in
 * force are first copied into the settings, so the stages never work with those of an earlier
 * state.
 */
#include "display/state/package.h"

#include "device/viewports/driver.h"
#include "display/pipeline/pipeline.h"
#include "runtime/system/environment.h"

namespace kavit::display {

namespace {

std::optional<package_t> instance;

void runPipeline(order_bytes_t orders, flush_code_t code) {
  const dsp_state_t& now = state();
  stage_settings_t& settings = package().settings;
  settings.ppLock = now.ppLock;
  settings.ndcOn = now.ndcOn;
  settings.segViewport = now.segViewport;
  settings.altRender = vgetAltRenderMode();
  const route_t drawing = now.ndcOn ? route_t::full : route_t::withoutNdc;
  package().pipeline->run(package().pick ? route_t::pick : drawing, orders, code);
}

}  // namespace

package_t::package_t()
    : pipeline(std::make_unique<pipeline_t>(settings, segments, fonts)), buffer(runPipeline) {}

// Defined here because the header only declares pipeline_t, and a unique_ptr needs the whole type
// to delete it.
package_t::~package_t() = default;

package_t& package() {
  return instance ? *instance : instance.emplace();
}

void resetPackage() {
  instance.reset();
}

bool environmentSaysTrue(std::string_view name) {
  const std::optional<std::string> value = environmentVariable(name);
  return value == "TRUE" || value == "true";
}

void dropChunksOf(seg_id segment) {
  if (!package().settings.chunks) return;
  for (const seg_id dropped : package().segments.segInvalidateChunks(segment))
    buff_nogeom(plainOrder(KCHUNKOP, dropped));
}

void dropAllChunks() {
  buff_nogeom(shortOrder(KACHUNKSOP));
  package().segments.segResetChunks();
}

}  // namespace kavit::display
