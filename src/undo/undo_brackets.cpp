/*
 * Passes the outermost begin and end to the coordinator and inner ones straight to the store, and
 * ignores calls that arrive while a step is being undone or redone.
 */
#include "undo/undo_brackets.h"

#include "design/interaction/tool_session.h"

namespace kavit {

void undo_brackets_t::begin(const std::string& name) {
  if (store_.isUndoRedoRunning()) return;
  if (store_.depth() > 0)
    store_.openUndoOperation();
  else
    coordinator_->begin(name);
}

void undo_brackets_t::end(const std::string& name) {
  if (store_.isUndoRedoRunning()) return;
  if (store_.depth() > 1) return store_.closeUndoOperation(name);
  // With no operation open one is begun here, so that the coordinator gets a begin before this
  // end.
  if (store_.depth() == 0) coordinator_->begin(name);
  coordinator_->end(name);
}

void undo_brackets_t::cancel(const std::string& name) {
  if (!store_.isUndoRedoRunning()) coordinator_->cancel(name);
}

void undo_brackets_t::undo() {
  if (store_.isUndoRedoRunning()) return;
  endActiveTool(store_.design());
  coordinator_->undo();
}

void undo_brackets_t::redo() {
  if (store_.isUndoRedoRunning()) return;
  endActiveTool(store_.design());
  coordinator_->redo();
}

}  // namespace kavit
