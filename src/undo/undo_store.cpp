/*
 * Keeps undo and redo steps as files that hold nets and components as they were before a change. A
 * change must be announced before it is made: the first announcement opens a step and writes the
 * old state, and closing the outermost operation keeps the step, or drops it if nothing changed.
 * Undo and redo share one exchange, which swaps the state in the file with the present one and
 * moves the step to the other list. In both lists the step to be taken next is at the front.
 */
#include "undo/undo_store.h"

#include <algorithm>
#include <iterator>

#include "design/design.h"
#include "design/editing/join_copper.h"
#include "design/file/write_design.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/job/apply_delta.h"
#include "design/ratsnest/connections.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

void markAsSaved(const as_saved_t& marks) {
  for (bool* modified : marks) *modified = false;
}

}  // namespace

undo_store_t::undo_store_t(design_t& design) : design_(design) {
  design.listeners.push_back(this);
}

undo_store_t::~undo_store_t() {
  // Clearing the lists reports to this callback, so it is emptied first and hears nothing from a
  // store that is being destroyed.
  listsChanged = {};
  clearUndoList();
  clearRedoList();
  std::erase(design_.listeners, this);
}

// --- What changes is written into the open step, as it was before ---

void undo_store_t::netChanging(net_t& net) {
  // Nets recorded by way of a component do not come through here, so they are not listed for
  // joining at the end.
  if (!running_) changedNets_.insert(&net);
  recordNet(net);
}

void undo_store_t::recordNet(net_t& net) {
  bool& recorded = net.isUnassigned() ? unassignedRecorded_ : net.undoRecorded;
  // A net is written at its first announcement in an operation, since a later one could already
  // find it changed. An unassigned net uses the store's own flag in place of the net's.
  if (recorded || !isWatching()) return;
  before_.remember(net);
  connections_.emplace_back(&net, connectionPlaces(net));
  noteIfAsSaved(net.modified);
  if (isRecording()) record([&net](token_file_t& file) { writeNetDelta(net, file); });
  recorded = true;
}

void undo_store_t::componentChanging(component_t& component) {
  if (component.undoRecorded || !isWatching()) return;
  before_.remember(component);
  noteIfAsSaved(component.modified);
  if (isRecording()) record([&component](token_file_t& file) { writeComponentDelta(component, file); });
  component.undoRecorded = true;
  // Placing it again builds all its pads anew, which tidies the routing there.
  const auto recordNetOf = [this](const pad_item_t* pad) {
    if (pad && !pad->net()->isUnassigned()) recordNet(*pad->net());
  };
  for (const component_pin_t& pin : component.pins) recordNetOf(pin.pad);
  for (const pad_item_t* pad : component.bondPads) recordNetOf(pad);
}

void undo_store_t::noteIfAsSaved(bool& modified) {
  // The address of a flag that is still false is kept, so that undo or an operation without
  // changes can set it back. The flag must live as long as the step does.
  if (!modified) asSaved_.push_back(&modified);
}

// Whether an operation has changed anything is asked also when no steps are kept.
bool undo_store_t::isWatching() const {
  return !running_ && (depth_ > 0 || isRecording());
}

bool undo_store_t::isRecording() const {
  return !running_ && state_ != state_t::lost && design_.options.undoLimit >= 1;
}

// Pads also go back with their component.
void undo_store_t::noticeUntold(const item_t& item) const {
  if (!NOTICES_UNTOLD_CHANGES || depth_ == 0 || !isRecording()) return;
  const net_t* net = item.net();
  if (!net || (!isTrack(item.kind) && !isPadKind(item.kind))) return;
  const component_t* component = isPadKind(item.kind) ? asPad(item).component : nullptr;
  const bool isRecorded = net->isUnassigned() ? unassignedRecorded_ : net->undoRecorded;
  if (!isRecorded && !(component && component->undoRecorded))
    throw failure_t(PROGRAM_FAILURE, "Net " + net->name() + " changes, and nobody called tellNetChanging.");
}

void undo_store_t::record(const std::function<void(token_file_t&)>& write) {
  try {
    // The file is made at the first write, so an operation that announces nothing makes no step.
    if (state_ == state_t::idle) openStep();
    token_file_t file(undoSteps_.front().deltaFile, "u", DESIGN_FILE_ERRORS);
    tfSeek(file, 0, seek_from_t::end);
    write(file);
    file.close();
  } catch (const failure_t& failure) {
    failureMessage(failure.text());
    showMessage(9250103, "This operation and those before it cannot be undone: no step could be written.");
    clearUndoList();
    // Set after clearUndoList, which may run finishOperation and so set the state to idle.
    state_ = state_t::lost;
  }
  trimUndoList();
  // A change outside any operation drops the redo steps at once; inside one this waits until
  // closeUndoOperation has found a change.
  if (depth_ == 0) clearRedoList();
}

void undo_store_t::openStep() {
  undo_step_t step;
  step.deltaFile = createTempFile();
  undoSteps_.insert(undoSteps_.begin(), step);
  state_ = state_t::open;
  token_file_t file(undoSteps_.front().deltaFile, "w", DESIGN_FILE_ERRORS);
  tfWriteToken(file, ".rif\n");
  file.close();
  tellLists();
}

// --- Operations ---

void undo_store_t::openUndoOperation() {
  // The depth goes up for inner calls too, so each open needs its close; what follows runs for the
  // outermost one alone.
  if (running_ || depth_++ > 0) return;
  // If recording was lost outside any operation, that ends here and the new operation can record
  // again.
  if (state_ == state_t::lost) finishOperation();
  refreshSelectionStates(design_);
}

void undo_store_t::closeUndoOperation(const std::string& name, int level) {
  if (running_) return;
  // At depth 0 the call still goes on, and closes a step that changes outside any operation have
  // opened.
  if (depth_ > 0 && --depth_ > 0) return;
  // Joining alters copper, so it comes before the question whether anything has changed.
  joinChangedNets();
  if (hasChanges()) {
    // Tools announce all nets that they work on, and a delta for others holds what is modified.
    for (const net_t* net : before_.netsThatAreStill())
      if (const auto mark = std::ranges::find(asSaved_, &net->modified); mark != asSaved_.end())
        **mark = false;
    if (state_ != state_t::idle) clearRedoList();
    keepStep(name, level);
  } else {
    markAsSaved(asSaved_);
    // The step was opened by an announcement that led to no change, so it goes together with its
    // file.
    if (state_ == state_t::open) dropFirst(undoSteps_);
  }
  finishOperation();
  tellStepEnded(design_);
}

void undo_store_t::keepStep(const std::string& name, int level) {
  if (state_ != state_t::open) return;
  undo_step_t& step = undoSteps_.front();
  step.operationName = name;
  step.level = level;
  step.named = true;
  step.asSaved = std::move(asSaved_);
  // Flags still false after the step are those that redo may set back to false; the others were
  // raised during the step.
  std::ranges::copy_if(step.asSaved, std::back_inserter(step.untouched),
                       [](const bool* modified) { return !*modified; });
  step.connections = std::move(connections_);
}

// Routes may have been laid over pads and tracks of their own net. A net that is as it was stays so, even
// where its file left copper that touches unjoined. An active tool holds its net in pieces.
void undo_store_t::joinChangedNets() {
  // The nets stay listed in changedNets_, so a later close without an active tool can join them.
  if (design_.activeTool) return;
  for (const net_t* net : before_.netsThatAreStill()) changedNets_.erase(net);
  for (const auto& net : design_.nets)
    if (changedNets_.contains(net.get())) joinTouchingCopper(design_, *net);
  changedNets_.clear();
}

void undo_store_t::finishOperation() {
  state_ = state_t::idle;
  before_.forget();
  asSaved_.clear();
  connections_.clear();
  unassignedRecorded_ = false;
  for (const auto& net : design_.nets) net->undoRecorded = false;
  for (const auto& component : design_.components) component->undoRecorded = false;
  trimUndoList();
  tellLists();
}

void undo_store_t::cancelUndoOperation() {
  // Noted now, because finishOperation below sets the state to idle.
  const state_t state = state_;
  depth_ = 0;
  changedNets_.clear();
  keepStep({}, 0);
  finishOperation();
  tellStepEnded(design_);
  // keepStep has just put the open step at the front without a name, so undoing it takes the
  // changes back. It then stands first among the redo steps and is dropped there, which leaves the
  // older redo steps usable. If the step was lost or cannot be undone, those are cleared too.
  if (state == state_t::open && undoStep()) {
    dropFirst(redoSteps_);
    tellLists();
  } else if (state != state_t::idle) {
    clearRedoList();
  }
}

// --- Undo and redo ---

bool undo_store_t::undoStep(int level) {
  if (running_ || depth_ > 0) return false;
  // Such changes become a step of their own first, and that step is the one undone below.
  if (state_ != state_t::idle) closeUndoOperation({}, level);  // changes outside any operation
  const operation_scope_t operation("Undoing");
  if (!exchange(undoSteps_, redoSteps_, level)) return false;
  markAsSaved(redoSteps_.front().asSaved);
  return true;
}

bool undo_store_t::redoStep(int level) {
  if (running_ || depth_ > 0) return false;
  const operation_scope_t operation("Redoing");
  if (!exchange(redoSteps_, undoSteps_, level)) return false;
  markAsSaved(undoSteps_.front().untouched);
  return true;
}

// The file gets the state that its own replaces, and so serves the way back.
bool undo_store_t::exchange(std::vector<undo_step_t>& from, std::vector<undo_step_t>& to, int level) {
  // A step of another level than the one asked for stays where it is.
  if (from.empty() || from.front().level != level) return false;
  // While this is set, changes announced and operations opened by applying the delta are ignored,
  // so an undo records no step of its own.
  const scoped_value_t running(running_, true);
  clearSelection(design_);
  const std::string& file = from.front().deltaFile;
  const std::optional<rif_design_t> delta = readDeltaFile(design_, file, delta_source_t::undo);
  if (!delta) {
    // The older steps build on this one, so an unreadable file costs the whole list.
    dropFrom(from, 0);
    return false;
  }
  try {
    // This must come before applyDelta, while the design still holds the state to be written; what
    // the file held is already in delta.
    writeNetsDeltaFile(design_, file, *delta);
  } catch (const failure_t& failure) {
    failureMessage(failure.text());
    showMessage(9250056, "Cannot save file.");
    return false;
  }
  connections_before_t& connections = from.front().connections;
  // The step's own places are overwritten with the present ones for the way back, so the old ones
  // are copied first and set once the delta is applied.
  const connections_before_t restored = connections;
  for (auto& [net, places] : connections) places = connectionPlaces(*net);
  applyDelta(design_, *delta, delta_source_t::undo);
  for (const auto& [net, places] : restored) connectAt(design_, *net, places);
  tellStepEnded(design_);
  to.insert(to.begin(), std::move(from.front()));
  from.erase(from.begin());
  tellLists();
  return true;
}

// --- Upkeep ---

void undo_store_t::dropFirst(std::vector<undo_step_t>& steps) {
  portUnlink(steps.front().deltaFile);
  steps.erase(steps.begin());
}

void undo_store_t::dropFrom(std::vector<undo_step_t>& steps, size_t first) {
  if (first >= steps.size()) return;
  for (size_t i = first; i < steps.size(); ++i) portUnlink(steps[i].deltaFile);
  steps.erase(steps.begin() + static_cast<std::ptrdiff_t>(first), steps.end());
  tellLists();
}

void undo_store_t::deleteFiles() const {
  for (const std::vector<undo_step_t>* steps : {&undoSteps_, &redoSteps_})
    for (const undo_step_t& step : *steps) portUnlink(step.deltaFile);
}

// What came before a step that is gone cannot be undone either. Until its end an operation costs no older
// step: it may have changed nothing.
void undo_store_t::trimUndoList() {
  // A negative limit counts as 0. With a limit of 3, an open operation may bring the list to 4
  // steps, and finishOperation trims it to 3. The newest step is first, so if the third file is
  // missing, the first two steps are kept.
  size_t limit = static_cast<size_t>(std::max(design_.options.undoLimit, 0));
  if (limit > 0 && depth_ > 0 && state_ == state_t::open) ++limit;
  const auto gone = std::ranges::find_if_not(undoSteps_, fileExists,
                                             [](const undo_step_t& step) { return step.deltaFile; });
  const size_t kept = std::min(limit, static_cast<size_t>(gone - undoSteps_.begin()));
  // The open step is about to be dropped, so nothing more can be written to it and recording
  // stops.
  if (kept == 0 && state_ == state_t::open) state_ = state_t::lost;
  dropFrom(undoSteps_, kept);
}

void undo_store_t::clearUndoList() {
  dropFrom(undoSteps_, 0);
  // The open step was in the list just emptied, so what was noted for it is forgotten too.
  if (state_ == state_t::open) finishOperation();
}

void undo_store_t::clearRedoList() {
  dropFrom(redoSteps_, 0);
}

void undo_store_t::designSaved() {
  clearUndoList();
  clearRedoList();
}

void undo_store_t::designClosing() {
  clearUndoList();
  clearRedoList();
  // These hold pointers to nets, components and their flags, so they are emptied before the design
  // goes.
  changedNets_.clear();
  before_.forget();
  asSaved_.clear();
  state_ = state_t::idle;
  depth_ = 0;
}

void undo_store_t::tellLists() const {
  if (listsChanged) listsChanged();
}

// --- Levels ---

namespace {

// Only the newest step can be without a name yet.
int levelOf(const std::vector<undo_step_t>& steps) {
  // An unnamed newest step takes the level of the next one. If no step has a name, the last one's
  // own level counts, so the list must not be empty.
  const auto named = std::ranges::find(steps, true, &undo_step_t::named);
  return named != steps.end() ? named->level : steps.back().level;
}

}  // namespace

int undo_store_t::thisUndoLevel() const {
  return undoSteps_.empty() ? -1 : levelOf(undoSteps_);
}
int undo_store_t::nextUndoLevel() const {
  // With both lists empty this gives -1 + 1 = 0.
  return redoSteps_.empty() ? thisUndoLevel() + 1 : levelOf(redoSteps_);
}
int undo_store_t::oldestKeptUndoLevel() const {
  const int limit = design_.options.undoLimit;
  if (limit < 1 || undoSteps_.size() < static_cast<size_t>(limit)) return -1;
  // With a limit of 5, index 4 is the oldest step that the limit lets stay; with fewer than 5
  // steps the answer is -1.
  return undoSteps_[static_cast<size_t>(limit) - 1].level;
}

}  // namespace kavit
