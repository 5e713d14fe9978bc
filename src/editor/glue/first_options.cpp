#include "editor/glue/first_options.h"

#include "design/design.h"
#include "design/settings/option_setters.h"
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
  options.pushing = options.reroute = options.contour = options.onlineDrc = true;
  options.effort = 10;
  options.angle = hasPadsShutBy(design_, 45) ? 0 : 45;
  setAutoroutePasses(design_, TEN_PASSES);
  setUndoLimit(design_, UNDO_STEPS);
}

}  // namespace kavit::editor
