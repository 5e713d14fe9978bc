/*
 * Runs the event loops and coordinates macros, dialogues, peers and the user in them. Work is put
 * off to a turn: UICloopNotify raises one TURN_EVENT, and takeTurn then replays events, raises
 * held messages, feeds the macro and checks whether a wait for it is over. Around an event,
 * preEvent and postEvent note the state and tidy the windows. playback_ lasts from the first
 * replayed event to endPlayback, which also turns errorInMacro and isMacroCut_ into a message.
 * Once ended_ is set, no further loop is entered.
 */
#include "editor/glue/application.h"

#include <algorithm>
#include <array>
#include <utility>

#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/job/apply_delta.h"
#include "editor/editor.h"
#include "editor/glue/hooks.h"
#include "editor/glue/user.h"
#include "editor/peers/peers.h"
#include "editor/reports/report_window.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"
#include "runtime/scoped_value.h"
#include "runtime/text/formatted.h"
#include "runtime/text/line_tokens.h"
#include "uic/interpreter.h"
#include "uif/input/event_loop.h"
#include "uif/names.h"
#include "uif/uif.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

constexpr int TURN_EVENT = 99999;
constexpr int ITEM_SELECTED_BY_PEER = eventOf(message("ITEMSELECTED"));

bool isUserInput(int code) {
  return code >= uic::EVENT_CLICK && code <= uic::EVENT_DLG_LIST_CLEAR;
}

// What is there when a button is released has come since the press.
bool leavesReportOpen(int code) {
  return code == uic::EVENT_MOVE || code == uic::EVENT_DLG_SELECT || code == uic::EVENT_DLG_LIST_SELECT ||
         code == uic::EVENT_END_DRAG || code == uic::EVENT_SHIFT_END_DRAG;
}

std::string_view withoutStop(std::string_view sentence) {
  // If there is nothing but stops, find_last_not_of returns npos, and npos + 1 wraps to 0, which
  // gives an empty text.
  return sentence.substr(0, sentence.find_last_not_of(".:") + 1);
}
std::string_view firstSentence(std::string_view text) {
  text = text.substr(0, text.find('\n'));
  // A full stop ends the sentence only before a space: "Version 2.5 is open. Save it?" gives
  // "Version 2.5 is open".
  return withoutStop(text.substr(0, text.find(". ")));
}

// As shownView writes it.
std::optional<box_t> viewIn(std::string_view words) {
  if (uifReadWord(words) != "view") return std::nullopt;
  std::array<coord_t, 4> edges{};
  for (coord_t& edge : edges) {
    const std::optional<long> read = uifReadLong(words);
    if (!read) return std::nullopt;
    // Clamped while still a long, so that a number beyond the coordinates cannot wrap in the cast.
    edge = static_cast<coord_t>(std::clamp<long>(*read, MINCOORD, MAXCOORD));
  }
  const box_t view{{edges[0], edges[1]}, {edges[2], edges[3]}};
  // Edges that enclose no area count as no view, for example 5 5 5 9, which has no width.
  return view.ll.x < view.ur.x && view.ll.y < view.ur.y ? std::optional(view) : std::nullopt;
}

}  // namespace

application_t::application_t(editor_t& editor) : editor_(editor) {
  std::string name = editor.options.combined ? "Quillan" : "Kavit";
  char* words[] = {name.data(), nullptr};
  int count = 1;
  UIFinit("", "", "", count, words);
  UIFsetErrorHandler([](int, int) {});  // who cares looks at the result
  for (const int event : {TURN_EVENT, UIF_CHOSEN})
    UIFattachEventAction(event, [this] {
      takeTurn();
      return true;
    });
}

application_t::~application_t() {
  UIFquit();
}

// --- Loops ---

void application_t::appFlushEvents() {
  // Events handled by a flush may ask for another one; the flag stops that recursion. Nothing is
  // flushed during an event macro either.
  if (flushing_ || editor_.interpreter->UICinEventMacro()) return;
  const scoped_value_t flushing(flushing_, true);
  UIFflushEvents();
}

void application_t::appFlushInput(int mask) {
  if (flushing_ || editor_.interpreter->UICinEventMacro()) return;
  const scoped_value_t flushing(flushing_, true);
  UIFflush(mask);
}

void application_t::runLoop(int id) {
  if (ended_) return;
  // Asked for before the loop is entered, so that a turn comes up inside it and a waiting macro
  // can go on.
  UICloopNotify();
  // A flush may have led here, and the user may stay for long.
  const scoped_value_t flushing(flushing_, false);
  if (id == uic::MAIN_LOOP) {
    const scoped_value_t running(inMainLoop_, true);
    UIFwaitAction();
    return;
  }
  loops_.push_back(id);
  UIFeventLoop(id);
  loops_.pop_back();
}

void application_t::exitLoop(int id) {
  if (id != uic::MAIN_LOOP) {
    UIFexitEventLoop(id);
    return;
  }
  // Set before any loop is left, so that none is entered on the way out and a second call does
  // nothing.
  if (std::exchange(ended_, true)) return;
  if (inMainLoop_) UIFexit();
  for (const int loop : loops_) UIFexitEventLoop(loop);
  editor_.hooks->closeAllDialogues();
}

void application_t::UICloopNotify() {
  // Many requests before a turn make one event. takeTurn clears the flag first, so that work done
  // during the turn can ask for the next.
  if (!std::exchange(turnAsked_, true)) UIFnotifyEvent(TURN_EVENT, 0);
}

void application_t::takeTurn() {
  turnAsked_ = false;
  if (ended_ || editor_.peers->isWaiting()) return;
  editor_.user->endIfAskedTo();
  editor_.hooks->replayPendingEvents();
  editor_.peers->raiseHeldMessages();
  editor_.peers->undo.refreshMenusIfStale();
  editor_.interpreter->macros().UICfeedEventMacroAsync();
  // This runs in each completed turn without an event macro, so endPlayback must stay silent when
  // nothing was played. watchMacro comes last because it judges what the feeding has left.
  if (!editor_.interpreter->UICinEventMacro()) endPlayback();
  watchMacro();
}

// --- Macros ---

bool application_t::CEDawaitMacroEnd() {
  uic::interpreter_t& interpreter = *editor_.interpreter;
  for (int mark = 0; mark < 2; ++mark) interpreter.macros().queueAtEnd("gl_terminateMacro");
  const int loop = interpreter.UICwaitLoopId();
  const scoped_value_t<std::optional<macro_wait_t>> waiting(macroWait_, macro_wait_t{loop});
  runLoop(loop);
  interpreter.UICreleaseWaitLoopId(loop);
  // Read before the scope ends, when macroWait_ gets its former value back. The end of the editor
  // counts as an end of the macro too.
  return macroWait_->terminated || ended_;
}

void application_t::CEDterminateMacro() {
  if (macroWait_ && !std::exchange(macroWait_->terminated, true)) exitLoop(macroWait_->loop);
}

// Drops the remaining entries at once but leaves the message to endPlayback in a later turn, so
// that an error reported in between can be given as the reason.
void application_t::cutMacro() {
  editor_.interpreter->macros().UICflushEventMacroQueue();
  errorInMacro.clear();  // only what comes now is the reason
  isMacroCut_ = true;
  UICloopNotify();
}

void application_t::tellMissing(const std::string& what) {
  hasFailed = true;
  editor_.hooks->hooksWarningShow(what);
}

// Compares a search with its record. In playback settle can replace the word: finding nothing is a
// failure if "found" was recorded, but passes if "nothing" was. Outside playback an empty search
// records "nothing" and returns true. A failure clears the selection and is shown to the user.
bool application_t::settleSearch(bool found) {
  constexpr std::string_view FOUND = "found";
  std::string recorded(found || (playback_ && playback_->lacksSelection) ? FOUND : "nothing");
  editor_.interpreter->macroLog().settle(recorded);
  const bool isMissing = !found && recorded == FOUND;
  noteSelection(!isMissing);
  if (!isMissing) return true;
  clearSelection(editor_.design);
  tellMissing("Nothing found");
  return false;
}

void application_t::noteSelection(bool any) {
  if (playback_) playback_->lacksSelection = !any;
}

void application_t::noteDesignFailure() {
  hasFailed = true;
  // hasFailedBefore must stand first: outside playback it writes the failure into the log, which
  // && would skip after a false isPlaying(). A failure that was recorded as well does not cut the
  // macro.
  if (!hasFailedBefore() && isPlaying()) cutMacro();
}

bool application_t::hasFailedBefore() {
  constexpr std::string_view FAILED = "failed";
  std::string recorded(isPlaying() ? "" : FAILED);
  editor_.interpreter->macroLog().settle(recorded);
  return isPlaying() && recorded == FAILED;
}

void application_t::endPlayback() {
  playback_.reset();
  design_t& design = editor_.design;
  const std::optional<layer_t> layer = editor_.view->endPlayback();
  if (layer && *layer != design.layers.current()) {
    setCurLayer(design, *layer);
    setLayerActive(design, *layer, true);  // the macro may have switched it off meanwhile
    setLayerDisplay(design, *layer, true);
    editor_.interpreter->UICdoModalArgs("showLayer");
  }
  // All three states are taken and reset before the first return, so that no message carries over
  // to the next playback. The refused entries are compared with the last count: 3 then and 5 now
  // gives a message, 5 and 5 gives none.
  const std::string error = std::exchange(errorInMacro, {});
  const int refused = editor_.interpreter->macros().refusedEntries();
  const bool allTaken = std::exchange(refusedBefore_, refused) == refused;
  const bool isCut = std::exchange(isMacroCut_, false);
  if (!error.empty()) {
    // The message line gets the first line only; if the macro was cut, "No room." becomes "No
    // room: macro ended".
    const std::string line = error.substr(0, error.find('\n'));
    return editor_.messageLine->note(isCut ? std::string(withoutStop(line)) + ": macro ended" : line);
  }
  if (isCut) editor_.messageLine->addNote("Macro ended");
  if (allTaken) return;
  editor_.messageLine->note(editor_.design.isLoaded() ? "Not every event was taken"
                                                      : "No design: not every event taken");
}

// A wait for a macro that cannot go on would never end, and without a user neither would any other.
void application_t::watchMacro() {
  const uic::macro_player_t& macros = editor_.interpreter->macros();
  const bool unattended = editor_.options.endAfterMacro;
  // With no user there, only a peer could still open the lock, so without peers the macro counts
  // as over.
  const bool lockedForGood = unattended && macros.UICmacroLockLevel() > 0 && !editor_.peers->talksToPeers();
  const bool isOver = !macros.hasEntries() || lockedForGood || (macroWait_ && macroWait_->terminated);
  if (ended_ || !isOver) return;
  if (macroWait_) exitLoop(macroWait_->loop);

  // The loop of the macro wait has been told to end but is still on the stack, since runLoop
  // removes it later. So one loop is allowed for; with two, another one waits for an answer that
  // nobody gives.
  const size_t ownLoops = macroWait_ ? 1 : 0;
  if (unattended && (loops_.size() > ownLoops || editor_.hooks->waitsInDialogue()))
    throw failure_t(JOB_STOPPED, "The macro has ended while the editor waits for an answer");
}

void application_t::incrementFlag() {
  // Overlapping interactions share one macro lock: the first takes it, and it is given back when
  // the count is 0 again.
  if (++interactions_ == 1) editor_.interpreter->macros().UICincMacroLock();
}

void application_t::decrementFlag() {
  if (interactions_ == 0)
    editor_.interpreter->outputs().errors.write(
        "decrementFlag:ERROR:Value already zero; can't decrement further\n");
  else
    --interactions_;
  if (interactions_ == 0) editor_.interpreter->macros().UICdecMacroLock();
}

// --- Around transitions ---

void application_t::preEvent(int code) {
  if (!isUserInput(code) && code != ITEM_SELECTED_BY_PEER) return;
  // Kept only if a tool is active, so that hasDroppedTool can see whether the tool has gone
  // without a new undo step.
  stepBeforeTool_ = editor_.design.activeTool ? std::optional(newestStep()) : std::nullopt;
  selectGraphicsView();
  editor_.view->drawnSinceEvent = false;
  if (leavesReportOpen(code)) return;
  const report_t* read = editor_.workspace->reporter.shown();
  hasClosedReport = read && !read->isPanel;
  closeReportWindow(editor_);
  editor_.messageLine->endNote();
}

void application_t::postEvent(int code) {
  if (isUserInput(code)) stepBeforeTool_.reset();
  if (isUserInput(code) && editor_.view->drawnSinceEvent) flushDisplay();
  if (code == ITEM_SELECTED_BY_PEER) closeReportWindow(editor_);
}

void application_t::afterCallback() {
  editor_.view->drawChanges();
}

// What is under the pointer depends on the view, but scroll bars and view keys raise no events.
std::string application_t::shownView() const {
  const box_t view = editor_.view->viewBox();
  return formatted("view %d %d %d %d", view.ll.x, view.ll.y, view.ur.x, view.ur.y);
}

void application_t::noteUnchanged() {
  // Marks that a played command has added no undo step. passesUndoOver uses up one mark for an
  // undo at the same step: after two marks there, two undos are passed over and the third is not.
  if (!hasFailedBefore() && playback_) playback_->unchanged.push_back(newestStep());
}

bool application_t::passesUndoOver() {
  const bool isUnchanged =
      playback_ && !playback_->unchanged.empty() && playback_->unchanged.back() == newestStep();
  if (isUnchanged) playback_->unchanged.pop_back();
  return isUnchanged;
}

std::string application_t::newestStep() const {
  const std::vector<undo_step_t>& steps = editor_.workspace->undoStore.undoSteps();
  const auto newest =
      std::ranges::find_if(steps, &undo_step_t::named);  // the one that is open has no name yet
  return newest == steps.end() ? "" : newest->deltaFile;
}

bool application_t::hasDroppedTool() const {
  // Has an answer only until postEvent clears the step after the user's input; outside that span
  // it is false.
  return stepBeforeTool_ && !editor_.design.activeTool && *stepBeforeTool_ == newestStep();
}

// The user watches the pointer where it was, but a macro that has none leaves the view alone.
void application_t::beforeReplay(int code, std::span<const uic::value_t> values, std::string_view view) {
  // Made once for each playback, so hadChanges tells how the design was before the first replayed
  // event.
  if (!playback_) playback_ = {.hadChanges = anyNetOrComponentModified(editor_.design)};
  editor_.view->playBack(viewIn(view));
  const auto* const typed =
      code == uic::EVENT_SHOW_TYPING ? std::get_if<std::string>(&values.front()) : nullptr;
  const bool routesFromPointer = typed && (*typed == "x" || *typed == "X");
  if (uic::hasPoint(values) || routesFromPointer) editor_.view->showRecordedView();
}

// --- Boxes ---

void application_t::alert(uic::alert_t kind, const std::string& text) {
  // With nobody there to close a box, the text goes to the error output.
  if (editor_.options.endAfterMacro) {
    editor_.interpreter->outputs().errors.write(text + "\n");
  } else {
    editor_.messageLine->addNote(firstSentence(text));  // it stays when the box has gone
    editor_.view->drawChanges();                        // the user looks at what it is about
    const uif::held_input_t meantForLater;
    UIFalert(static_cast<int>(kind), text);
  }
  selectGraphicsView();
}

void application_t::showInformation(const std::string& text) {
  editor_.hooks->hooksInformationShow(text);
}

// --- Names and dialogue items ---

std::optional<int> application_t::idOfName(std::string_view name) const {
  return UIFresourceIdFromName(name);
}

std::optional<std::string> application_t::nameOfId(int id) const {
  const std::optional<std::string_view> name = UIFresourceNameFromId(id);
  return name ? std::optional(std::string(*name)) : std::nullopt;
}

uic::item_class_t application_t::itemClass(int dialogue, int item) {
  UIFitemType_t type{};
  // The cast relies on both enumerations having the same numbers. An item whose type cannot be
  // read has the class none.
  return UIFgetDlgType(dialogue, item, type) == UIF_OK ? static_cast<uic::item_class_t>(type)
                                                       : uic::item_class_t::none;
}

std::optional<int> application_t::parentItem(int dialogue, int item) {
  UIFresourceId_t parent = UIF_NONE;
  UIFgetDlgParent(dialogue, item, parent);
  return parent == UIF_NONE ? std::nullopt : std::optional(parent);
}

std::vector<int> application_t::subItems(int dialogue, int item) {
  std::vector<int> items;
  // The same variable gives the former item and receives the next. UIF_NONE asks for the first
  // one, and also ends the loop when it comes back.
  for (UIFresourceId_t next = UIF_NONE;
       UIFgetNextSubItem(dialogue, item, next, next) == UIF_OK && next != UIF_NONE;)
    items.push_back(next);
  return items;
}

bool application_t::isItemSelected(int dialogue, int item) {
  bool selected = false;
  UIFgetItemSelected(dialogue, item, selected);
  return selected;
}

void application_t::setItemSelected(int dialogue, int item, bool selected) {
  // Read before the change, which overwrites the old state.
  wasSelected = isItemSelected(dialogue, item);
  UIFsetItemSelected(dialogue, item, selected);
}

void application_t::setItemText(int dialogue, int item, const std::string& text) {
  UIFsetItemValue(dialogue, item, text);
}

}  // namespace kavit::editor
