/*
 * Registers with the design for its own lifetime and, whenever a design is loaded, reads the
 * installed settings, then sets the angle option to 0 if hasPadsShutBy holds for it.
 */
#include "editor/glue/first_options.h"

#include "design/design.h"
#include "design/job/open_design.h"
#include "tools/why_open.h"

namespace kavit::editor {

first_options_t::first_options_t(design_t& design, const settings_t& settings)
    : design_(design), settings_(settings) {
  design.listeners.push_back(this);
}

first_options_t::~first_options_t() {
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

void first_options_t::designLoaded() {
  readInstalledSettings(settings_, "editor.set");
  if (hasPadsShutBy(design_, design_.options.angle)) design_.options.angle = 0;
}

}  // namespace kavit::editor
