#include "workspace/workspace.h"

#include <exception>

#include "checks/net_laws.h"
#include "design/settings/settings_sections.h"
#include "router/costs/cost_section.h"
#include "runtime/program/program_options.h"

namespace kavit {

workspace_t::workspace_t() {
  design.selection.highlight = !programOptions().batch;
  addDesignSections(settings, design);
  addCostSection(settings, router.settings);
  settings.add(debugSection(debug));
  settings.add(footprints.section());
  job.isSound = [this](const net_t& net) { return netIsSound(design, net); };
}

workspace_t::~workspace_t() {
  // After a failure the board may be damaged: it is only freed.
  if (std::uncaught_exceptions() == 0) job.closeJob();
}

}  // namespace kavit
