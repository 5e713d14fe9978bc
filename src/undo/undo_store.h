// Steps that the user can take back and do again. Commands put their changes between the start and the end of
// an operation; the store learns from the design's events what changes and keeps the state before in a file.
#pragma once

#include <functional>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "design/items/design_events.h"
#include "geometry/types.h"
#include "runtime/failures/exit_cleanup.h"
#include "undo/state_before.h"

namespace kavit {

struct design_t;
class token_file_t;

// Copper that changes in an operation before tellNetChanging would stay as it is in an undo. Debug and
// sanitizer builds fail there.
#if defined(KAVIT_SANITIZED) || !defined(__OPTIMIZE__)
constexpr bool NOTICES_UNTOLD_CHANGES = true;
#else
constexpr bool NOTICES_UNTOLD_CHANGES = false;
#endif

// The marks of nets and components that were not modified since the last save.
using as_saved_t = std::vector<bool*>;

// Where each net had its open connections. A file does not hold them, and the shortest ones may begin
// elsewhere than at the end of a route.
using connections_before_t = std::vector<std::pair<net_t*, std::vector<line_t>>>;

struct undo_step_t {
  std::string deltaFile;      // what undoing, or redoing, puts back; it is the other one's afterwards
  std::string operationName;  // once the operation has ended
  int level = 0;              // shared with other tools that work on the job; 0 when there are none
  bool named = false;         // its operation has ended
  as_saved_t asSaved = {};    // and are again when it is undone
  as_saved_t untouched = {};  // those that still were at its end, and are again when it is redone
  connections_before_t connections = {};  // with what the file holds
};

class undo_store_t : public design_events_t {
 public:
  explicit undo_store_t(design_t& design);
  undo_store_t(const undo_store_t&) = delete;
  undo_store_t& operator=(const undo_store_t&) = delete;
  ~undo_store_t() override;  // removes the files

  // --- Operations. They nest: the outermost one is the step, and its end gives the name. ---
  void openUndoOperation();
  void closeUndoOperation(const std::string& name, int level = 0);
  // Ends the outermost operation and takes back what it changed. That cannot be done again, but what could
  // before still can.
  void cancelUndoOperation();
  int depth() const { return depth_; }  // of open operations
  // Whether the open operation has changed anything so far. One that has not leaves no step in the end, and
  // what could be done again still can.
  bool hasChanges() const { return !before_.isStill(); }
  design_t& design() const { return design_; }

  // --- Undo and redo ---
  // False when there is no step to take, it has another level, or an operation is open.
  bool undoStep(int level = 0);
  bool redoStep(int level = 0);
  bool canUndo() const { return !undoSteps_.empty(); }
  bool canRedo() const { return !redoSteps_.empty(); }
  // Component moves ask: while it is true the design is being replaced, and nothing is to follow from it.
  bool isUndoRedoRunning() const { return running_; }

  // The newest step first.
  const std::vector<undo_step_t>& undoSteps() const { return undoSteps_; }
  const std::vector<undo_step_t>& redoSteps() const { return redoSteps_; }
  int thisUndoLevel() const;  // of the newest finished step; -1 without steps
  int nextUndoLevel() const;
  int oldestKeptUndoLevel() const;  // of the last step within the limit; -1 when there are fewer

  void clearUndoList();
  void clearRedoList();
  // After the lists changed: menus show the next steps.
  std::function<void()> listsChanged;

  void netChanging(net_t& net) override;
  void componentChanging(component_t& component) override;
  void netLoaded(net_t& net) override { changedNets_.erase(&net); }  // joined as the file has it
  void itemAdded(item_t& item) override { noticeUntold(item); }
  void itemLeaving(item_t& item) override { noticeUntold(item); }
  void optionsChanged() override { trimUndoList(); }
  void designSaved() override;
  void designClosing() override;

 private:
  enum class state_t {
    idle,  // the next change opens a step
    open,  // changes are added to the newest step
    lost,  // the step could not be kept; what follows is not undone either
  };
  bool isWatching() const;
  bool isRecording() const;
  void noticeUntold(const item_t& item) const;
  void record(const std::function<void(token_file_t&)>& write);
  void recordNet(net_t& net);
  void openStep();
  void keepStep(const std::string& name, int level);
  void noteIfAsSaved(bool& modified);
  void finishOperation();
  void joinChangedNets();
  void trimUndoList();
  static void dropFirst(std::vector<undo_step_t>& steps);
  void dropFrom(std::vector<undo_step_t>& steps, size_t first);
  void deleteFiles() const;
  bool exchange(std::vector<undo_step_t>& from, std::vector<undo_step_t>& to, int level);
  void tellLists() const;

  design_t& design_;
  std::vector<undo_step_t> undoSteps_, redoSteps_;
  state_t state_ = state_t::idle;
  state_before_t before_;  // of what the open step has recorded
  as_saved_t asSaved_;     // the same
  connections_before_t connections_;
  int depth_ = 0;  // of operations
  bool running_ = false;
  bool unassignedRecorded_ = false;
  std::unordered_set<const net_t*> changedNets_;  // whose copper was not looked at since
  const clean_up_step_t deleteFilesOnExit_{clean_up_t::close_job, [this] { deleteFiles(); }};
};

}  // namespace kavit
