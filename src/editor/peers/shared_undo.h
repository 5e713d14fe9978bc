// Undo across the programs of a combined editor. Every step has a level that all have agreed on, and each
// program takes back what it has of that level. This also keeps the menu entries Undo and Redo up to date.
#pragma once

#include <string>

#include "undo/undo_brackets.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

// A step that could be undone or redone; there is none while the level is negative.
struct step_name_t {
  std::string name;
  int level = -1;
};

class shared_undo_t : public undo_coordinator_t {
 public:
  explicit shared_undo_t(editor_t& editor);
  ~shared_undo_t() override;

  // From now on the workspace's operations go through here.
  void registerUndoWithCED();
  // While this is on, the peers are left out.
  void CEDsetCommsDisabled(bool disabled) { commsDisabled_ = disabled; }
  // What they have begun ends here.
  void forgetPeers();

  // The editor's own wishes.
  void begin(const std::string& name) override;
  void end(const std::string& name) override;
  void cancel(const std::string& name) override;
  void undo() override;
  void redo() override;
  int level() override;
  void noteUnchanged() override;
  int CEDgetNextUndoLevel();
  // The oldest level that all programs still keep.
  int CEDgetUndoLevel();
  void CEDgetUndoNames(step_name_t& undoStep, step_name_t& redoStep);

  // The editor's share of a wish, its own or a peer's.
  void CEDhitUndoOpStart(const std::string& name, int level);
  void CEDhitUndoOpEnd(const std::string& name, int level);
  void CEDhitUndo(int level);
  void CEDhitRedo(int level);
  int CEDhitUndoGetThisLevel() const;
  int CEDhitUndoGetNextLevel() const;
  int CEDhitUndoLevel() const { return store_.oldestKeptUndoLevel(); }
  void CEDhitUndoSetNames(std::string& undoName, int& undoLevel, std::string& redoName, int& redoLevel) const;

  // While either is above 0, no operation begins or ends.
  int undoing = 0, redoing = 0;

  // Peers are asked for their steps on a later turn of the event loop, never from inside a change.
  void menusAreStale();
  void refreshMenusIfStale();

 private:
  bool isLocal() const;
  bool isReplaying() const { return undoing > 0 || redoing > 0; }

  editor_t& editor_;
  int operationLevel_ = 0;  // of the editor's own outermost operation
  int peerDepth_ = 0;       // operations that peers have open here
  bool isOwnWish_ = false;
  bool commsDisabled_ = false;
  bool menusStale_ = false;
};

// Of two steps the one with the higher level, the first of equals.
void resolveUndoNames(const std::string& name1, int level1, const std::string& name2, int level2,
                      std::string& name, int& level);

}  // namespace kavit::editor
