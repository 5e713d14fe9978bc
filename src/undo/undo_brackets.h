// How tools and commands make their changes one step, and how the user takes steps back. Operations nest: the
// outermost one is the step, and its end gives the name.
#pragma once

#include <string>
#include <utility>

#include "undo/undo_store.h"

namespace kavit {

// Carries out what the outermost operation asks for. This one goes straight to the store, at level 0. An
// editor that shares its job with other tools puts one in that agrees on levels with them first.
class undo_coordinator_t {
 public:
  explicit undo_coordinator_t(undo_store_t& store) : store_(store) {}
  virtual ~undo_coordinator_t() = default;

  virtual void begin(const std::string& /*name*/) { store_.openUndoOperation(); }
  virtual void end(const std::string& name) { store_.closeUndoOperation(name); }
  virtual void cancel(const std::string& /*name*/) { store_.cancelUndoOperation(); }
  virtual void undo() { store_.undoStep(); }
  virtual void redo() { store_.redoStep(); }
  virtual int level() { return 0; }
  virtual void noteUnchanged() {}

 protected:
  undo_store_t& store_;
};

class undo_brackets_t {
 public:
  explicit undo_brackets_t(undo_store_t& store) : store_(store), local_(store) {}
  undo_brackets_t(const undo_brackets_t&) = delete;
  undo_brackets_t& operator=(const undo_brackets_t&) = delete;

  // While a step is undone or redone, none of these five does anything.
  void begin(const std::string& name);
  void end(const std::string& name);     // without a begin it closes the step, if one is open
  void cancel(const std::string& name);  // ends all levels and takes their changes back for good
  // The active tool ends first.
  void undo();
  void redo();

  int level() { return coordinator_->level(); }
  // For a command on the board that has left no step.
  void noteUnchanged() { coordinator_->noteUnchanged(); }
  undo_store_t& store() const { return store_; }
  // Null: the store alone again.
  void setCoordinator(undo_coordinator_t* coordinator) { coordinator_ = coordinator ? coordinator : &local_; }

 private:
  undo_store_t& store_;
  undo_coordinator_t local_;
  undo_coordinator_t* coordinator_ = &local_;
};

// A command that is one step, or a part of the step that is open.
class undo_operation_t {
 public:
  undo_operation_t(undo_brackets_t& undo, std::string name) : undo_(undo), name_(std::move(name)) {
    undo_.begin(name_);
  }
  undo_operation_t(const undo_operation_t&) = delete;
  undo_operation_t& operator=(const undo_operation_t&) = delete;
  ~undo_operation_t() { undo_.end(name_); }

 private:
  undo_brackets_t& undo_;
  std::string name_;
};

}  // namespace kavit
