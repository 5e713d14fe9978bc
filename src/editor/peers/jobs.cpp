/*
 * Passes on what happens to jobs: requests go through the peers' ask, replies and change notices
 * go to one peer as messages, and results reach the editor's own state machines as events. Loading
 * is the only request with steps of its own, a trial and a close that come before the actual load.
 */
#include "editor/peers/jobs.h"

#include <iterator>
#include <utility>

#include "design/design.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/peers/peers.h"
#include "editor/windows/main_window.h"
#include "runtime/files/file_names.h"
#include "uif/windows.h"
#include "workspace/workspace.h"

namespace kavit::editor {

// The code is the position in the table, so the order must not change and a new text belongs at
// the end. Code 3 gives "Design Locked", while -1 and 13 lie outside and give the same text as 2.
std::string CEDgetFileErrorStr(int code) {
  static constexpr const char* TEXTS[] = {
      "Error:index value of zero for fileAccess message",
      "No Error",
      "Unknown Error",
      "Design Locked",
      "Design Failed To Load",
      "No Such Design",
      "No PIF file - Check file Exists",
      "No RIF file - Check file Exists",
      "RIF design Locked",
      "RIF File Failed to Load",
      "PIF File Failed to Load",
      "RIF & PIF files may not match - Check consistancy",
      "Unable to save design",
  };
  return code >= 0 && code < std::ssize(TEXTS) ? TEXTS[code] : "Unknown Error";
}

// A design that cannot be opened must not cost the one that is open. A peer may have to write it first, so
// with peers there is nothing to try.
void requestLoadJob(editor_t& editor, const std::string& name, bool& done, int& status) {
  const bool replaces = editor.design.isLoaded();
  // The trial is made only where a design is open and no peers are combined. Otherwise the status
  // starts as JOB_LOADED, so that the request goes ahead.
  status = replaces && !CEDiAmCombined(editor) ? editor.workspace->job.tryJob(name) : JOB_LOADED;
  done = status == JOB_LOADED;
  // The close must follow the trial: if that fails, the open job is left alone and CEDjobLoading
  // is not run.
  if (done && replaces) requestCloseJob(editor);
  if (done) editor.peers->ask("CEDjobLoading", name, done, status);
  // This is reached by a failed trial as well as by a load that leaves done false.
  if (!done) editor.application->noteDesignFailure();
  UIFrefreshWidgets(MAIN_WINDOW);
  dspFlushAndSync();
}

void requestSaveDesign(editor_t& editor, const std::string& name, bool& done, int& status) {
  editor.peers->ask("CEDjobSaving", name, done, status);
}

void requestCloseJob(editor_t& editor) {
  editor.peers->ask("CEDjobClosing");
}

void loadJobReply(editor_t& editor, int status, const std::string& peer) {
  // Success carries no status. A failure carries its number, for which CEDgetFileErrorStr has the
  // text.
  if (status == JOB_LOADED)
    editor.peers->CEDsend(peer, message("fileAccessOK"));
  else
    editor.peers->CEDsend(peer, message("fileAccessFail"), status);
}

void createJobLoadedEvent(editor_t& editor, const std::string& name, int status) {
  // A failed load raises no event, so state machines waiting for this one hear of successes only.
  if (status == JOB_LOADED) editor.interpreter->UICsendEvent(uic::EVENT_JOB_LOADED, name);
}

void createJobSavedEvent(editor_t& editor, const std::string& name) {
  editor.interpreter->UICsendEvent(uic::EVENT_JOB_SAVED, name);
}

void createJobClosedEvent(editor_t& editor) {
  editor.interpreter->UICevent(uic::EVENT_JOB_CLOSED);
}

void sendDesChanged(editor_t& editor, const std::string& name) {
  // Only the part before the first slash is sent: "board/top" becomes "board". Without a slash,
  // find gives npos and substr keeps the whole name.
  if (editor.peers->channel.CEDhaveComms())
    editor.peers->CEDsendFormatted(GLANCER, {message("DESIGN_CHANGED"), {name.substr(0, name.find('/'))}});
}

void sendIfInitiated(editor_t& editor, const std::string& name) {
  // The flag is cleared as it is read, so one initiated change is told once, and further calls do
  // nothing until it is set again.
  if (std::exchange(editor.peers->initiated, false)) sendDesChanged(editor, name);
}

std::string designNameIn(const std::string& directory, const std::string& name) {
  return name.empty() ? directory : directory + "/" + withoutExtension(name);
}

}  // namespace kavit::editor
