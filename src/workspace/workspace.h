// The open job with everything that works on it. A program makes one and hands it on; it lives on from job to
// job, and knows nothing of windows: whoever shows it listens to the design, gives it a view, follows the
// router and is the user interface.
#pragma once

#include <string>
#include <utility>

#include "checks/violation_markers.h"
#include "design/design.h"
#include "design/job/job.h"
#include "design/settings/route_dialogue.h"
#include "design/settings/settings_file.h"
#include "push/push_engine.h"
#include "reports/delay_panel.h"
#include "reports/reporter.h"
#include "router/passes/watching/debug_settings.h"
#include "router/router.h"
#include "tools/drag/drag_session.h"
#include "tools/fanout/footprint_options.h"
#include "tools/locate/locator.h"
#include "tools/route/manual_route.h"
#include "tools/route/semi_auto_route.h"
#include "undo/undo_brackets.h"
#include "undo/undo_store.h"

namespace kavit {

// Each member may use those above it.
struct workspace_t {
  design_t design;
  debug_settings_t debug;
  route_dialogue_t routeDialogue;
  push_engine_t push{design};
  router_t router{design, push};
  undo_store_t undoStore{design};
  undo_brackets_t undo{undoStore};
  violation_markers_t markers{design};

  drag_session_t drag{router, undo};
  manual_route_t manualRoute{router, undo};
  semi_auto_route_t semiAutoRoute{router, undo};
  footprint_options_t footprints{design};
  locator_t locator{design};

  settings_t settings;  // has the sections of all the above; the editor adds its own before a job is opened
  job_t job{design, settings};

  reporter_t reporter{design, job};
  delay_panel_t delayPanel{design, reporter};

  // It must outlive the clean-up after a failure, which saves its changes: make it outside the `try`.
  workspace_t();
  ~workspace_t();  // closes the job

  // Runs a command as one step to undo, after the active tool has ended as a step of its own.
  template <class Command>
  decltype(auto) run(std::string stepName, Command&& command) {
    endActiveTool(design);
    const undo_operation_t step(undo, std::move(stepName));
    return std::forward<Command>(command)();
  }
};

}  // namespace kavit
