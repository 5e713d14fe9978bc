/*
 * Starts, runs and finishes macros, alone or together with the peers. A wish goes to the peers
 * when there are any; alone, the CEDhit methods do this program's share directly. Two counters
 * steer the menus: defining_ for recordings open here, started_ for those this program began. A
 * recording opens with an event that names its mode, and the last three methods take that event
 * when the macro is played.
 */
#include "editor/peers/shared_macros.h"

#include <algorithm>
#include <iterator>

#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/peers/peers.h"
#include "editor/windows/top_bar.h"
#include "runtime/files/file_names.h"
#include "uic/macros/macro_files.h"
#include "uif/names.h"

namespace kavit::editor {

constexpr int MACRO_CANNOT_FINISH = 6;

// The code is the index into the table, so the order of the texts must match the MACRO_ constants:
// 3 gives "Failed to open macro file", 8 "Macro file already exists". Codes below 0 or above 10
// give "Unknown Error".
std::string CEDgetMacroErrorStr(int code) {
  static constexpr const char* TEXTS[] = {
      "Error:index value of zero for macroAccess message",
      "No Error",
      "Unknown Error",
      "Failed to open macro file",
      "Failed to define macro file",
      "Failed to execute macro file",
      "Failed to finish macro file",
      "Failed to give control",
      "Macro file already exists",
      "Macro file doesn't exist",
      "Cannot close other macro file on error",
  };
  return code >= 0 && code < std::ssize(TEXTS) ? TEXTS[code] : "Unknown Error";
}

namespace {

// What follows the last dot of a name gives way to the extension.
std::string macroFileName(std::string_view name) {
  return baseName(uic::UIXmacroFilename(name, uic::MACRO_EXTENSION));
}

}  // namespace

// --- The editor's wishes ---

bool shared_macros_t::CEDdefineMacro(const std::string& name) {
  // Counted before the outcome is known, because CEDhitDefineMacro calls showState, which in a
  // combined editor offers the finish entry only while started_ is above 0.
  ++started_;
  bool defined = false;
  if (editor_.peers->talksToPeers()) {
    editor_.peers->ask("CEDdefineMacro", name, defined);
  } else if (!CEDhitCouldOpenMacro(name) || mayReplace(macroFileName(name))) {
    defined = CEDhitDefineMacro(name);
    if (!defined) CEDhitDefineMacroError(name, MACRO_CANNOT_OPEN);
  }
  // The floor is needed because CEDhitDefineMacroError may already have set started_ to 0. A user
  // who declines to replace the file also ends here, without a warning.
  if (!defined) started_ = std::max(started_ - 1, 0);
  return defined;
}

bool shared_macros_t::CEDcouldOpenMacro(const std::string& name) {
  bool found = CEDhitCouldOpenMacro(name);
  if (editor_.peers->talksToPeers()) editor_.peers->ask("CEDcouldOpenMacro", name, found);
  return found;
}

bool shared_macros_t::CEDexecuteMacro(const std::string& name) {
  bool running = false;
  if (editor_.peers->talksToPeers())
    editor_.peers->ask("CEDexecuteMacro", name, running);
  else if (CEDhitCouldOpenMacro(name))
    running = CEDhitExecuteMacro(name);
  else
    CEDhitExecuteMacroError(name, MACRO_CANNOT_OPEN);
  if (!running) editor_.application->hasFailed = true;
  return running;
}

bool shared_macros_t::CEDcloseMacro() {
  countDown();
  if (!editor_.peers->talksToPeers()) return CEDhitCloseMacro();
  bool closed = false;
  editor_.peers->ask("CEDcloseMacro", closed);
  return closed;
}

// --- The editor's share ---

bool shared_macros_t::CEDhitDefineMacro(const std::string& name) {
  // The log has to be open before the mode event is raised below, or that event could not become
  // the first line. If it does not open, defining_ and the menus stay as they were.
  if (!editor_.interpreter->macroLog().openEventMacroLog(name)) return false;
  ++defining_;
  showState();
  // Whoever takes this event makes it the macro's first line.
  const message_t mode = !CEDiAmCombined(editor_)  ? message("standaloneMacro")
                         : CEDisInControl(editor_) ? message("gainEventMacroControl")
                                                   : message("lockCombinedMacro");
  editor_.interpreter->UICevent(eventOf(mode));
  return true;
}

bool shared_macros_t::CEDhitCouldOpenMacro(const std::string& name) const {
  return uic::UIXcouldOpenMacro(name, uic::MACRO_EXTENSION);
}

bool shared_macros_t::CEDhitExecuteMacro(const std::string& name) {
  return editor_.interpreter->macros().runEventMacroFile(name);
}

// The log is stopped before showState, which reads inMacroLog for the indicator.
bool shared_macros_t::CEDhitCloseMacro() {
  countDown();
  const bool isWhole = editor_.interpreter->macroLog().stopEventMacroLog();
  showState();
  if (!isWhole) CEDwarnMacroError(MACRO_CANNOT_FINISH);
  return isWhole;
}

bool shared_macros_t::CEDhitAskOvw() {
  return mayReplace("A macro of this name");
}

// The answer starts as false, so the file is kept unless the dialogue sets it.
bool shared_macros_t::mayReplace(const std::string& macro) {
  bool answer = false;
  editor_.hooks->askNext(macro + " exists. Replace it?");
  editor_.interpreter->UICrunEtnTyped("unique", "overDlg", answer);
  return answer;
}

void shared_macros_t::CEDhitExecuteMacroError(const std::string& name, int code) {
  warnOfFile(name, code);
}

// Abandons the recording before it warns: with both counters at 0, CEDhitCloseMacro stops the log
// and showState offers define and execute again.
void shared_macros_t::CEDhitDefineMacroError(const std::string& name, int code) {
  defining_ = started_ = 0;
  CEDhitCloseMacro();
  warnOfFile(name, code);
}

void shared_macros_t::warnOfFile(const std::string& name, int code) {
  editor_.application->alert(uic::alert_t::warning, CEDgetMacroErrorStr(code) + "\n" +
                                                        uic::UIXmacroFilename(name, uic::MACRO_EXTENSION));
}

void shared_macros_t::CEDwarnMacroError(int code) {
  editor_.application->alert(uic::alert_t::warning, CEDgetMacroErrorStr(code));
}

// Closing alone passes here twice, from CEDcloseMacro and from CEDhitCloseMacro. With one
// recording a count goes from 1 to 0, and the floor holds it there.
void shared_macros_t::countDown() {
  started_ = std::max(started_ - 1, 0);
  defining_ = std::max(defining_ - 1, 0);
}

// Only the program that has started a recording can finish it.
void shared_macros_t::showState() {
  const bool defining = CEDisDefiningMacro();
  setMenuItemEnabled(TOPBAR_MACROS_DEFMACRO, !defining);
  // A program that records at a peer's wish has defining_ at 1 but started_ at 0, so it cannot
  // finish the macro. Alone, an open recording is enough.
  setMenuItemEnabled(TOPBAR_MACROS_FINMACRO, defining && (CEDiStartedMacro() || !CEDiAmCombined(editor_)));
  setMenuItemEnabled(TOPBAR_MACROS_EXECMACRO, !defining);
  setMenuItemText(TOPBAR_MACRO_INDICATOR, editor_.interpreter->macroLog().inMacroLog() ? "O_O" : "   ");
}

// --- The first line of a macro ---

bool shared_macros_t::isPlayedAsRecorded(bool combined) {
  // A mode event raised outside playback, as CEDhitDefineMacro does, stops here and leaves the
  // player's lock alone.
  if (!editor_.interpreter->UICinEventMacro()) return false;
  if (combined == CEDiAmCombined(editor_)) return true;
  editor_.interpreter->macros().UICflushEventMacroQueue();
  editor_.application->alert(uic::alert_t::warning,
                             combined ? "Cannot load combined macro into standalone application"
                                      : "Cannot load standalone macro into combined application");
  return false;
}

void shared_macros_t::CEDstandaloneMacro() {
  if (isPlayedAsRecorded(false)) editor_.interpreter->macros().UICdecMacroLock();
}

void shared_macros_t::CEDgainEventMacroControl() {
  if (!isPlayedAsRecorded(true)) return;
  uic::macro_player_t& player = editor_.interpreter->macros();
  CEDisInControl(editor_) ? player.UICclearMacroLock() : player.UICincMacroLock();
}

// This line comes from a program that lacked control while recording. If the one playing it has
// control, it raises "switch"; otherwise it adds to its macro lock.
void shared_macros_t::CEDlockCombinedMacro() {
  if (!isPlayedAsRecorded(true)) return;
  if (CEDisInControl(editor_))
    editor_.interpreter->UICevent(eventOf(message("switch")));
  else
    editor_.interpreter->macros().UICincMacroLock();
}

}  // namespace kavit::editor
