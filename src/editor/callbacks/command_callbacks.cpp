// Moving items with the mouse, undo, and what looks after the whole board.
#include "checks/net_laws.h"
#include "editor/callbacks/opened_connections.h"
#include "editor/callbacks/slices.h"
#include "editor/editor.h"
#include "editor/reports/report_window.h"
#include "editor/windows/message_line.h"
#include "workspace/workspace.h"

namespace kavit::editor {

using uic::method;

namespace {

void startMoveSegment(workspace_t& workspace, drag_session_t& drag, point_t cursor, bool& picked,
                      bool& refused) {
  workspace.markers.remember();
  const move_start_t start = drag.startMoveSegment(cursor);
  picked = start != move_start_t::nothingThere;
  refused = start == move_start_t::refused;
}

void doMoveSegment(editor_t& editor, drag_session_t& drag, point_t cursor) {
  drag.doMoveSegment(cursor);
  const std::string obstacle = drag.obstacle();
  editor.messageLine->note(obstacle.empty() ? drag.remark() : obstacle);
}

void endMoveSegment(editor_t& editor, drag_session_t& drag) {
  const std::string remark = drag.remark(), moved = drag.movedComponent();
  if (!moved.empty()) {
    editor.messageLine->note(moved + " moved");  // a box may have been meant
    editor.messageLine->addNote(remark.empty() ? drag.obstacle() : remark);
  } else if (!remark.empty()) {
    editor.messageLine->note(remark);
  }
  drag.end();
  editor.workspace->markers.bringBack(false);
  if (!drag.whyUnmoved().empty()) editor.messageLine->note(drag.whyUnmoved());
  opened_connections_t(editor.design, drag.openAtStart()).tell(*editor.messageLine);
}

template <auto Step>
void leavesErrors(workspace_t& workspace) {
  workspace.markers.remember();
  (workspace.undo.*Step)();
  workspace.markers.bringBack(false);
}

}  // namespace

uic::slice_t commandCallbacks() {
  return {
      {"doClearErrs",
       [](workspace_t& workspace, message_line_t& line) {
         if (markedErrors(workspace.design).empty()) line.note("No error is marked");
         workspace.markers.doClearErrs();
       }},
      {"validateAll",
       [](design_t& design, message_line_t& line) {
         validateAll(design);
         line.note("Nets validated");
       }},

      {"startMoveSegment", startMoveSegment},
      {"doMoveSegment", doMoveSegment},
      {"endMoveSegment", endMoveSegment},
      {"cancelMoveItem",
       [](editor_t& editor, drag_session_t& drag) {
         drag.cancel();
         editor.workspace->markers.bringBack(true);
         closeReportWindow(editor);
       }},

      {"startOperation", method<&undo_brackets_t::begin>},
      {"finishOperation", method<&undo_brackets_t::end>},
      {"undoLastOperation", leavesErrors<&undo_brackets_t::undo>},
      {"redoLastOperation",
       [](workspace_t& workspace, message_line_t& line) {
         // The step that it would leave first is the end of what can be redone.
         if (workspace.design.activeTool) return line.note("No Redo during a route or move");
         leavesErrors<&undo_brackets_t::redo>(workspace);
       }},
      {"canUndo", [](const undo_brackets_t& undo) { return undo.store().canUndo(); }},
      {"canRedo", [](const undo_brackets_t& undo) { return undo.store().canRedo(); }},
  };
}

}  // namespace kavit::editor
