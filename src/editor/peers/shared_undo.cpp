/*
 * Brackets operations and replays steps so that programs joined as peers undo together. Once
 * registerUndoWithCED has connected it, workspace operations arrive in begin, end and cancel,
 * which go to the peers or, when isLocal holds, straight to the CEDhit methods on the store.
 * isOwnWish_ marks operations begun here, peerDepth_ counts those of others, and undoing or
 * redoing makes begin and end do nothing during a replay. Changed lists mark the menus stale until
 * refreshMenusIfStale renews them.
 */
#include "editor/peers/shared_undo.h"

#include <algorithm>
#include <utility>

#include "design/interaction/tool_session.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/peers/peers.h"
#include "editor/windows/top_bar.h"
#include "runtime/scoped_value.h"
#include "uic/interpreter.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

void nameNewest(const std::vector<undo_step_t>& steps, std::string& name, int& level) {
  name = steps.empty() ? "" : steps.front().operationName;
  level = steps.empty() ? -1 : steps.front().level;
}

// The level decides whether the entry is enabled, the name only how it reads. Level 3 with "Move"
// gives "Undo (Move)", level 3 without a name an enabled "Undo ", and level -1 a disabled one.
void showStep(UIFresourceId_t entry, const std::string& verb, const step_name_t& step) {
  const bool isNamed = step.level >= 0 && !step.name.empty();
  setMenuItemText(entry, isNamed ? verb + " (" + step.name + ")" : verb + " ");
  setMenuItemEnabled(entry, step.level >= 0);
}

}  // namespace

shared_undo_t::shared_undo_t(editor_t& editor)
    : undo_coordinator_t(editor.workspace->undoStore), editor_(editor) {}

// The coordinator and the listsChanged callback both point to this object, so they are cleared
// before it goes.
shared_undo_t::~shared_undo_t() {
  editor_.workspace->undo.setCoordinator(nullptr);
  store_.listsChanged = nullptr;
}

void shared_undo_t::registerUndoWithCED() {
  editor_.workspace->undo.setCoordinator(this);
  store_.listsChanged = [this] { menusAreStale(); };
}

bool shared_undo_t::isLocal() const {
  return commsDisabled_ || !editor_.peers->talksToPeers();
}

void shared_undo_t::forgetPeers() {
  // Closes one operation on the store for each that peers left open, with a negative level raised
  // to 0. If the store has none open, only the count goes down.
  for (; peerDepth_ > 0; --peerDepth_)
    if (store_.depth() > 0) store_.closeUndoOperation("Remote change", std::max(store_.thisUndoLevel(), 0));
  menusStale_ = true;
}

// --- The editor's wishes. Its atns do the editor's share first, so nothing is left to do when no answer
// comes.

void shared_undo_t::begin(const std::string& name) {
  if (isReplaying()) return;
  // With peers the step takes the level after the agreed one, 5 if they answer 4; alone it is 0.
  // end passes the stored value on.
  operationLevel_ = isLocal() ? 0 : level() + 1;
  // Lets CEDhitUndoOpStart, when it runs within this call, tell the editor's own operation from a
  // peer's, which would raise peerDepth_.
  const scoped_value_t own(isOwnWish_, true);
  if (isLocal())
    CEDhitUndoOpStart(name, operationLevel_);
  else
    editor_.peers->ask("CEDundoOpStart", name, std::as_const(operationLevel_));
}

void shared_undo_t::end(const std::string& name) {
  if (isReplaying()) return;
  const scoped_value_t own(isOwnWish_, true);
  if (isLocal())
    CEDhitUndoOpEnd(name, operationLevel_);
  else
    editor_.peers->ask("CEDundoOpEnd", name, std::as_const(operationLevel_));
}

void shared_undo_t::cancel(const std::string& name) {
  const bool wasOpen = store_.depth() > 0;
  store_.cancelUndoOperation();
  if (wasOpen) end(name);  // the peers' operations are still open
}

void shared_undo_t::noteUnchanged() {
  editor_.application->noteUnchanged();
}

// Alone, the newest step is meant, whatever level it was given while there were peers.
void shared_undo_t::undo() {
  if (undoing > 0 || editor_.application->hasDroppedTool() || editor_.application->passesUndoOver()) return;
  // Set before the peers are asked, so that a second undo arriving meanwhile returns at once.
  const scoped_value_t running(undoing, 1);
  const int wanted = level();
  if (!isLocal())
    editor_.peers->ask("CEDundo", wanted);
  else if (store_.canUndo())
    CEDhitUndo(store_.undoSteps().front().level);
}

void shared_undo_t::redo() {
  if (redoing > 0) return;
  const scoped_value_t running(redoing, 1);
  const int wanted = CEDgetNextUndoLevel();
  if (!isLocal())
    editor_.peers->ask("CEDredo", wanted);
  else if (store_.canRedo())
    CEDhitRedo(store_.redoSteps().front().level);
}

int shared_undo_t::level() {
  int agreed = 0;
  if (!isLocal()) editor_.peers->ask("CEDundoGetThisLevel", agreed);
  return agreed;
}

int shared_undo_t::CEDgetNextUndoLevel() {
  int agreed = 0;
  if (!isLocal()) editor_.peers->ask("CEDundoGetNextLevel", agreed);
  return agreed;
}

int shared_undo_t::CEDgetUndoLevel() {
  int agreed = CEDhitUndoLevel();
  if (!isLocal()) editor_.peers->ask("CEDundoLevel", agreed);
  return agreed;
}

void shared_undo_t::CEDgetUndoNames(step_name_t& undoStep, step_name_t& redoStep) {
  CEDhitUndoSetNames(undoStep.name, undoStep.level, redoStep.name, redoStep.level);
  if (!isLocal())
    editor_.peers->ask("CEDundoNames", undoStep.name, undoStep.level, redoStep.name, redoStep.level);
}

// --- The editor's share ---

void shared_undo_t::CEDhitUndoOpStart(const std::string&, int) {
  if (isReplaying()) return;
  if (!isOwnWish_) ++peerDepth_;
  store_.openUndoOperation();
}

void shared_undo_t::CEDhitUndoOpEnd(const std::string& name, int level) {
  // A peer's end without a counted start is ignored. After forgetPeers has brought peerDepth_ to
  // 0, a late end could otherwise close an operation of this program.
  if (isReplaying() || (!isOwnWish_ && peerDepth_ == 0)) return;
  if (!isOwnWish_) --peerDepth_;
  if (store_.depth() > 0) store_.closeUndoOperation(name, level);
  if (!isLocal()) menusAreStale();  // the step may be the peers' alone
}

void shared_undo_t::CEDhitUndo(int level) {
  endActiveTool(store_.design());
  // Raised rather than set, because an undo wished here already holds undoing at 1: it goes to 2
  // and back to 1. For a peer's undo it goes from 0 to 1 and back.
  const scoped_value_t running(undoing, undoing + 1);
  store_.undoStep(level);
  menusAreStale();
}

void shared_undo_t::CEDhitRedo(int level) {
  endActiveTool(store_.design());
  const scoped_value_t running(redoing, redoing + 1);
  store_.redoStep(level);
  menusAreStale();
}

int shared_undo_t::CEDhitUndoGetThisLevel() const {
  return isLocal() ? 0 : store_.thisUndoLevel();
}

int shared_undo_t::CEDhitUndoGetNextLevel() const {
  return isLocal() ? 0 : store_.nextUndoLevel();
}

void shared_undo_t::CEDhitUndoSetNames(std::string& undoName, int& undoLevel, std::string& redoName,
                                       int& redoLevel) const {
  nameNewest(store_.undoSteps(), undoName, undoLevel);
  nameNewest(store_.redoSteps(), redoName, redoLevel);
}

// --- Menus ---

void shared_undo_t::menusAreStale() {
  menusStale_ = true;
  isLocal() ? refreshMenusIfStale() : editor_.application->UICloopNotify();
}

void shared_undo_t::refreshMenusIfStale() {
  // The exchange must stay last, since it clears the flag. A program without control, or with an
  // operation open among peers, has to leave it set for a later call.
  if (!editor_.peers->isInControl() || (!isLocal() && store_.depth() > 0) ||
      !std::exchange(menusStale_, false))
    return;
  step_name_t undoStep, redoStep;
  CEDgetUndoNames(undoStep, redoStep);
  showStep(TOPBAR_EDIT_UNDO, "Undo", undoStep);
  showStep(TOPBAR_EDIT_REDO, "Redo", redoStep);
}

// Levels 2 and 5 give the second name and 5; equal levels keep the first name. With both at -1 the
// result is an empty name and -1.
void resolveUndoNames(const std::string& name1, int level1, const std::string& name2, int level2,
                      std::string& name, int& level) {
  level = std::max({level1, level2, -1});
  name = level < 0 ? "" : level == level1 ? name1 : name2;
}

}  // namespace kavit::editor
