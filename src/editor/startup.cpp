/*
 * Brings up the state machines and then drives them. appInit opens the channel to the peers and
 * reads the machines. appRun depends on both, because it passes the design name on as an event and
 * leaves the loading to them. A start-up macro follows, and then either the main loop or, when the
 * program is to end after the macro, a wait for its end whose outcome becomes the exit status.
 */
#include "editor/startup.h"

#include "device/viewports/driver.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/glue/hooks.h"
#include "editor/peers/peers.h"
#include "editor/windows/message_line.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/program/log.h"
#include "uic/interpreter.h"
#include "workspace/workspace.h"

namespace kavit {

namespace {

constexpr const char* MACHINES_FILE = "resource/kavit/kavit.atn";
constexpr int NARROWEST_SCREEN = 800;
constexpr int DESIGN_ARGUMENT = 1;

void warnOfSmallScreen(editor_t& editor) {
  int width = 0, height = 0;
  vgetScreenSize(width, height);
  if (width >= NARROWEST_SCREEN) return;
  editor.hooks->hooksWarningShow(
      "Minimum screen size for this application is 1024 x 768\n"
      "Use Right Mouse (Cancel) or Return (OK) on large dialogs");
  editor.application->appFlushEvents();
}

// False for a macro that is not there.
bool runStartupMacro(editor_t& editor) {
  // Having no macro counts as found, so only a named file that cannot be run is reported as
  // missing.
  if (editor.options.startupMacro.empty()) return true;
  uic::macro_player_t& macros = editor.interpreter->macros();
  const bool found = macros.runEventMacroFile(editor.options.startupMacro);
  // The lock goes down by one even when the file was not found.
  macros.UICdecMacroLock();
  return found;
}

int runUnattended(editor_t& editor, bool macroFound) {
  uic::macro_player_t& macros = editor.interpreter->macros();
  // A missing macro is not waited for. It leaves complete false, so the run ends with status 1, or
  // with a failure_t if the job has changed.
  const bool complete = macroFound && editor.application->CEDawaitMacroEnd();
  editor.messageLine->endNote();
  const bool allTaken = macros.refusedEntries() == 0;
  if (!allTaken) errorLine("kavit: not every event of the macro was taken");
  const bool succeeded = complete && allTaken && !editor.application->hasFailed;
  // Unsaved changes after a failure throw, which skips the flush and FORCE_EXIT below. After a
  // success they only cause a line in the log, and the status stays 0.
  if (editor.workspace->job.anythingChanged()) {
    // The clean-up keeps what it had changed until then.
    if (!succeeded) throw failure_t(JOB_STOPPED, "The macro has failed before its changes were saved");
    errorLine("kavit: what the macro changed is not saved: a macro that is to keep it ends with a save");
  }
  macros.UICflushEventMacroQueue();
  // The macro may have ended the application itself, and then no second exit is asked for.
  if (!editor.application->hasEnded()) editor.hooks->UICsendMsgEvent("FORCE_EXIT");
  return succeeded ? 0 : 1;
}

}  // namespace

void appInit(editor_t& editor, std::optional<std::string_view> machines) {
  uic::interpreter_t& interpreter = *editor.interpreter;
  interpreter.applicationEvents().setLastEvent(uic::FIRST_PEER_EVENT);
  if (editor.peers->channel.CEDopenComms() != MCS_OK)
    throw failure_t(PROGRAM_FAILURE, "Error trying to open Glancer comms..Exiting\n ");
  // Text that is passed in is used even when it is empty; the installed file is read only when
  // there is none. Held messages are raised once the machines are there to take them.
  if (machines ? interpreter.readText(*machines) : interpreter.UICread(MACHINES_FILE))
    return editor.peers->raiseHeldMessages();
  logPrintf("UICread FAILED!!!\n");
  failAt("init", 287);
}

int appRun(editor_t& editor, const std::string& designName) {
  editor::application_t& application = *editor.application;
  // Only ".rif" is cut off, so "board.rif" becomes "board" while "board.v2" stays whole.
  warnOfSmallScreen(editor);
  // The machines make the names of other files from it.
  const std::string job = designName.ends_with(".rif") ? withoutExtension(designName) : designName;
  // A name that no machine handles ends the program with status 0, before any macro or loop. An
  // empty name skips the event and carries on.
  if (!job.empty() &&
      !(editor.interpreter->UICsendEvent(uic::EVENT_ARG, DESIGN_ARGUMENT, job) & uic::HANDLED))
    return 0;
  if (application.hasEnded()) return 0;

  application.appFlushEvents();
  const bool macroFound = runStartupMacro(editor);
  // Only the unattended run cares whether the macro was found; otherwise the main loop starts
  // regardless.
  if (editor.options.endAfterMacro) return runUnattended(editor, macroFound);
  application.runLoop(uic::MAIN_LOOP);
  return 0;
}

}  // namespace kavit
