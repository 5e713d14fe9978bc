#include "editor/glue/user.h"

#include <algorithm>
#include <csignal>

#include "device/input/key_table.h"
#include "device/input/typeahead.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/peers/peers.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/program/log.h"
#include "runtime/system/child_process.h"
#include "runtime/system/system_services.h"
#include "uic/interpreter.h"
#include "uif/input/event_loop.h"
#include "uif/uif.h"

namespace kavit::editor {

namespace {

// Something could not be read that the board was to get, or not be written that the user asked for. A
// footprint file that is not there counts only where it is chosen: settings may name one that nobody needs.
bool tellsOfFailure(int number) {
  constexpr int NUMBERS[] = {9250002, 9250036, 9250037, 9250069, 9250070, 9250071, 9250072,
                             9250073, 9250055, 9250056, 9250062, 9250065, 9250066, 9250102};
  return std::ranges::find(NUMBERS, number) != std::end(NUMBERS);
}

[[noreturn]] void endBySignal() {
  throw failure_t(JOB_STOPPED, "*** kavit:Ended by a signal ***");
}

}  // namespace

user_t::user_t(editor_t& editor)
    : editor_(editor), quitPeers_(clean_up_t::tell_others, [this] {
        if (!endingByQuit() || !editor_.peers->holdsControl()) return;
        logFprintf(stderr, "Sending quit signal\n");
        sleepSeconds(1);
        passSignalOn(SIGQUIT);
      }) {
  UIFsetIdleAction([this] {
    tellReadyForInput();
    takeSignalWhileIdle();
  });
  // These keys are for a program that no longer listens. Others copy, stop and leave with them.
  vddSetStopKeyHandlers({}, [this] {
    if (CEDiAmCombined(editor_) || asksToStop_) return askToQuit();
    asksToStop_ = busyDepth_ > 0 && !editor_.hooks->waitsInDialogue();
    if (asksToStop_) return askToStop();
    editor_.messageLine->note("File > Exit leaves the editor");
  });
}

user_t::~user_t() {
  vddSetStopKeyHandlers({}, {});
  UIFsetIdleAction({});
}

void user_t::pushOperationName(std::string_view name) {
  editor_.messageLine->pushOperationName(name);
}

void user_t::setOperationName(std::string_view name) {
  editor_.messageLine->operationNameSetTop(name);
}

void user_t::popOperationName() {
  editor_.messageLine->popOperationName();
}

void user_t::setBusy(bool busy) {
  busyDepth_ += busy ? 1 : -1;
  if (busyDepth_ == 0) {
    asksToStop_ = false;
    saidInOperation_.clear();
  }
  UIFbusy(busy);
  if (busyDepth_ == 0 && editor_.peers->holdsMessages()) editor_.application->UICloopNotify();
}

void user_t::suspendRedraw() {
  editor_.view->suspendRedraw();
}

void user_t::resumeRedraw(bool repaint) {
  editor_.view->resumeRedraw(repaint);
}

void user_t::showMessage(message_kind_t kind, int number, std::string_view text) {
  if (kind == message_kind_t::note) {
    std::string line(text);
    logPrintf("%s\n", line.c_str());
    std::ranges::replace(line, '\n', ' ');
    return editor_.messageLine->addNote(line);
  }
  if (tellsOfFailure(number)) editor_.application->hasFailed = true;
  ++boxesShown_;
  // What holds for one item may hold for hundreds.
  if (std::ranges::count(saidInOperation_, text) > 0) return;
  if (busyDepth_ > 0) saidInOperation_.emplace_back(text);
  editor_.hooks->hooksAlert(text, kind == message_kind_t::error     ? uic::alert_t::error
                                  : kind == message_kind_t::warning ? uic::alert_t::warning
                                                                    : uic::alert_t::information);
}

bool user_t::isAway() const {
  return editor_.options.endAfterMacro || editor_.interpreter->UICinEventMacro();
}

bool user_t::ask(int, std::string_view text) {
  if (isAway()) {
    editor_.hooks->hooksInformationShow(text);
    return false;
  }
  const uif::held_input_t meantForLater;
  UIFresourceId_t picked = UIF_NONE;
  UIFprompt(UIF_WARNING_ICON, text, "Yes", "No", std::nullopt, UIF_PROMPT_BUTTON_2, picked);
  selectGraphicsView();
  return picked == UIF_PROMPT_BUTTON_1;
}

void user_t::refresh() {
  winPumpMessages(false);  // the stop key is heard during a macro too
  view_id board = 0;
  if (UIFgetVp(GRAPHICS_WINDOW, board) == UIF_OK && uif::takeCloseRequest(board)) askToStop();
  editor_.view->drawChanges();
  editor_.application->appFlushInput(UIF_FLUSH_UPDATES | UIF_FLUSH_VIEW_KEYS);
  UIFflush(UIF_FLUSH_UPDATES);  // a macro is watched, too
  selectGraphicsView();
  flushDisplay();
}

// --- Stopping ---

// The request that was taken last may be more than one to stop. A system that shuts down has no time for
// questions.
bool user_t::isToEnd() {
  if (lastStopSignal() == SIGTERM && !CEDiAmCombined(editor_)) isTerminated_ = true;
  return endRequested() || isTerminated_;
}

bool user_t::confirmStop() {
  asksToStop_ = false;
  if (isToEnd()) return true;
  passSignalOn(SIGTERM);
  if (!isAway()) return askWhetherToStop();
  // The macro would answer the question with events that are meant for something else.
  editor_.application->cutMacro();
  uif::held_input_t().forget();
  return true;
}

bool user_t::askWhetherToStop() {
  editor_.messageLine->operationNameFlash("Interrupt received", 1);
  design_view_t& view = *editor_.view;
  int pauses = 0;
  for (; view.redrawPending(); ++pauses) view.resumeRedraw(false);
  uif::held_input_t typedAhead;
  const bool asked = editor_.hooks->UICsendInterruptEvent();
  for (; pauses > 0; --pauses) view.suspendRedraw();
  const bool stops = !asked || stopToolAnswer_;
  if (stops) typedAhead.forget();  // it would save half a run
  return stops;
}

void user_t::endIfAskedTo() const {
  if (endRequested() || isTerminated_) endBySignal();
}

// There is nothing to stop, so the request is used up. The stop key never ends the editor.
void user_t::takeSignalWhileIdle() {
  if (endRequested() && editor_.peers->isWaiting()) {
    editor_.peers->channel.stopListening();  // the operation is finished first
    return;
  }
  endIfAskedTo();
  if (!takeStopRequest()) return;
  if (isToEnd()) endBySignal();
  passSignalOn(SIGTERM);
}

// Whoever holds control speaks for the user.
void user_t::passSignalOn(int signal) const {
  if (editor_.peers->holdsControl()) editor_.peers->processes.CEDsignalPeer(QUILLAN, signal);
}

}  // namespace kavit::editor
