#include "editor/glue/first_options.h"

#include "design/design.h"
#include "design/settings/option_setters.h"
#include "design/settings/route_dialogue.h"
#include "tools/why_open.h"

namespace kavit::editor {

first_options_t::first_options_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

first_options_t::~first_options_t() {
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

void first_options_t::designLoaded() {
  constexpr int TEN_PASSES = 6, UNDO_STEPS = 50;  // the first is a place in the menu
  tool_options_t& options = design_.options;
  const auto& [contour, errors, pushing, unnamed, reroute] = FIRST_ROUTING_OPTIONS.flags;
  options.contour = contour;
  options.pushing = pushing;
  options.reroute = reroute;
  options.effort = FIRST_ROUTING_OPTIONS.effort;
  options.onlineDrc = true;
  options.angle = hasPadsShutBy(design_, 45) ? 0 : 45;
  setAutoroutePasses(design_, TEN_PASSES);
  setUndoLimit(design_, UNDO_STEPS);
}

}  // namespace kavit::editor
