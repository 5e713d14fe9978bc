/*
 * Sees to it that a design has one active session at most, and ends it by keeping or taking back
 * its work. Both ways clear the active tool before keep() or takeBack() runs, so that a command
 * used there does not end the session a second time.
 */
#include "design/interaction/tool_session.h"

#include "design/design.h"
#include "design/items/board.h"

namespace kavit {

bool tool_session_t::isActive() const {
  return design_.activeTool == this;
}

void tool_session_t::activate() {
  // Another session finishes completely before this one takes its place.
  if (!isActive()) endActiveTool(design_);
  design_.activeTool = this;
}

void tool_session_t::end() {
  if (!isActive()) return;
  design_.activeTool = nullptr;
  keep();
  finishStep();
}

void tool_session_t::cancel() {
  if (!isActive()) return;
  design_.activeTool = nullptr;
  takeBack();
  finishStep();
}

void tool_session_t::finishStep() {
  tellStepEnded(design_);
  for (design_events_t* listener : design_.listeners) listener->overlayChanged();
}

void endActiveTool(design_t& design) {
  if (design.activeTool) design.activeTool->end();
}

overlay_t activeOverlay(const design_t& design) {
  return design.activeTool ? design.activeTool->overlay() : overlay_t{};
}

std::string netOperationName(std::string_view name, const net_t* net) {
  return std::string(name) + (net && !net->isUnassigned() ? "(" + net->name() + ")" : "");
}

}  // namespace kavit
