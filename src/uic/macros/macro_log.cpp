/*
 * Records events in a macro file and, during a replay, hands back the outcomes that were recorded
 * with them. A recording runs from openEventMacroLog to stopEventMacroLog, and while the player
 * runs nothing is added. The functions share the position in file_, so settle must come right
 * after the record that its outcome belongs to.
 */
#include "uic/macros/macro_log.h"

#include <unistd.h>
#include <utility>

#include "runtime/files/file_names.h"
#include "runtime/files/files.h"
#include "runtime/text/line_tokens.h"
#include "uic/events/event_text.h"
#include "uic/macros/macro_files.h"

namespace kavit::uic {

namespace {

constexpr const char* OUTCOME = "gives";
constexpr int RECORD_END = 2;  // the length of ")\n"

}  // namespace

// The word after "gives" is used up with it, so "gives gives" is one outcome, "gives".
std::deque<std::string> outcomesIn(std::string_view words) {
  std::deque<std::string> outcomes;
  while (const std::optional<std::string> word = UIFreadToken(words))
    if (*word == OUTCOME) outcomes.push_back(uifReadTokenOrEmpty(words).value_or(""));
  return outcomes;
}

bool macro_log_t::openEventMacroLog(std::string_view name) {
  // Must come first: it finishes the old recording by macro_ and recording_, which are replaced
  // below.
  stopEventMacroLog();
  view_.clear();
  isPaused_ = false;
  if (name.empty()) return false;
  macro_ = recording_ = UIXmacroFilename(name, MACRO_EXTENSION);
  prepareMacroDirectory(macro_);
  if (fileExists(macro_)) {
    if (portAccess(macro_, W_OK) != 0) return false;
    // An existing macro stays as it is until the new recording is finished: demo.rmc is recorded
    // as demo-unfinished.rmc.
    recording_ = UIXmacroFilename(withoutExtension(macro_) + "-unfinished", MACRO_EXTENSION);
  }
  if (std::FILE* opened = portFopen(recording_, "we")) {
    std::setvbuf(opened, nullptr, _IONBF, 0);  // what led to a crash is in the file
    file_.reset(opened, std::fclose);
  }
  return inMacroLog();
}

bool macro_log_t::stopEventMacroLog() {
  if (!file_) return true;
  // Asked before the file is let go. After a write error there is no rename, so an older macro
  // survives.
  const bool isWhole = !std::ferror(file_.get());
  file_ = {};
  return isWhole && (recording_ == macro_ || portRename(recording_, macro_) == 0);
}

void macro_log_t::UIClogEvent(int code, event_values_t values) {
  const output_t& log = outputs_.stateLog;
  if (!file_) log.write("WARNING : No event macro log fptr defined\n");
  if (player_.UICinEventMacro()) log.write("WARNING : Still executing event macro\n");
  if (!file_ || isPaused_) return;
  if (code == EVENT_MENU) lastCommand_ = std::ftell(file_.get());
  if (player_.UICinEventMacro()) return;
  const UICeventDef* event = UICeventByCode(code);
  if (!event) return log.write("Is not a normal event\n");
  if (event->external) return log.print("%s : Is not a loggable event\n", event->name);
  const std::string view = application_.shownView();
  const bool hasMoved = std::exchange(view_, view) != view;
  // In a window of another shape a command may move the view although it did not here.
  const bool isInDialogue =
      !event->parameters.empty() && event->parameters.front().type == type_t::dialogueId;
  const bool tellsView = hasMoved || (afterCommand_ && !isInDialogue);
  // Stays set until a view is told: after a command, a click in a dialogue leaves it set, and the
  // next click outside tells the view and clears it.
  afterCommand_ = !hasPoint(values) || (afterCommand_ && !tellsView);
  std::fputs(macroRecord(*event, values, forms_, tellsView ? view : "").c_str(), file_.get());
}

void macro_log_t::dropRecord() {
  if (!file_ || isPaused_ || player_.UICinEventMacro()) return;
  // Cuts back to where the last EVENT_MENU began. ftruncate does not move the position; without
  // fseek the next record would leave a gap of null bytes.
  if (::ftruncate(fileno(file_.get()), lastCommand_) == 0) std::fseek(file_.get(), lastCommand_, SEEK_SET);
  view_.clear();
}

void macro_log_t::settle(std::string& outcome) {
  if (player_.UICinEventMacro() && !player_.outcomes.empty()) {
    outcome = std::move(player_.outcomes.front());
    player_.outcomes.pop_front();
  } else if (file_ && !isPaused_ && !player_.UICinEventMacro() &&
             std::fseek(file_.get(), -RECORD_END, SEEK_CUR) == 0) {
    // Overwrites the closing ")\n" with, for example, "gives yes )\n", so the record is closed
    // again.
    std::fprintf(file_.get(), "%s %s )\n", OUTCOME, asLineToken(outcome).c_str());
  }
}

}  // namespace kavit::uic
