// The commands that work on the selection, moving items with the mouse, and undo. Each command shows its own
// name and the busy cursor; the state machines make a step to undo of it.
#include "checks/net_laws.h"
#include "design/records/inactive_layers.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/reports/report_window.h"
#include "editor/windows/message_line.h"
#include "router/passes/autoroute.h"
#include "router/passes/memory_routing.h"
#include "runtime/scoped_value.h"
#include "tools/edit/component_edit.h"
#include "tools/edit/mitre.h"
#include "tools/edit/optimum_spacing.h"
#include "tools/edit/selection_commands.h"
#include "tools/edit/unmitre.h"
#include "workspace/workspace.h"

namespace kavit::editor {

using uic::method;

namespace {

void startMoveSegment(drag_session_t& drag, point_t cursor, bool& picked, bool& refused) {
  const move_start_t start = drag.startMoveSegment(cursor);
  picked = start != move_start_t::nothingThere;
  refused = start == move_start_t::refused;
}

// Rip-up and retry lays tracks across others for a while. That is allowed also to a user who wants no errors
// in the end.
void autoRouteTree(editor_t& editor, router_t& router) {
  tool_options_t& options = router.design.options;
  const bool retries = options.reroute && options.passes > 1 && !options.smoothing;
  const bool mayLeaveErrors = options.errors;
  const scoped_value_t errors(options.errors, mayLeaveErrors || retries);
  autoRouteSelected(router, mayLeaveErrors);
  editor.messageLine->note(inactiveLayersText(router.design.layers));
}

void doMoveSegment(editor_t& editor, drag_session_t& drag, point_t cursor) {
  drag.doMoveSegment(cursor);
  editor.messageLine->note(drag.obstacle());
}

// A component that is routed anew where it lands leaves no report behind.
void endMoveSegment(editor_t& editor, drag_session_t& drag) {
  drag.end();
  closeReportWindow(editor);
}

}  // namespace

uic::slice_t commandCallbacks() {
  return {
      {"autoRouteTree", autoRouteTree},
      {"memoryTree", [](router_t& router) { memoryRouteSelected(router); }},
      {"unrouteTree", unrouteSelection},
      {"fixTree", fixSelectedItems},
      {"unfixTree", unfixSelectedItems},
      {"tidyTree", tidySelectedNets},
      {"minconTree", minconTree},
      {"mitreTree", mitreSelectedNets},
      {"unmitreTree", unmitreSelectedNets},
      {"changeWidthTree", [](workspace_t& workspace) { changeWidthOfSelection(workspace.push); }},
      {"optimumSpaceTree", [](workspace_t& workspace) { optimumSpaceSelection(workspace.push); }},
      {"rotateTree", rotateSelectedComponents},
      {"swapTree", swapSelectedComponents},
      {"doClearErrs", [](workspace_t& workspace) { workspace.markers.doClearErrs(); }},
      {"validateAll", validateAll},

      {"startMoveSegment", startMoveSegment},
      {"doMoveSegment", doMoveSegment},
      {"endMoveSegment", endMoveSegment},
      {"cancelMoveItem", [](drag_session_t& drag) { drag.cancel(); }},

      {"startOperation", method<&undo_brackets_t::begin>},
      {"finishOperation", method<&undo_brackets_t::end>},
      {"undoLastOperation", method<&undo_brackets_t::undo>},
      {"redoLastOperation", method<&undo_brackets_t::redo>},
      {"canUndo", [](const undo_brackets_t& undo) { return undo.store().canUndo(); }},
      {"canRedo", [](const undo_brackets_t& undo) { return undo.store().canRedo(); }},
  };
}

}  // namespace kavit::editor
