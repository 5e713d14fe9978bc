/*
 * Finds, shows and runs files of commands. The check functions come first and may rewrite the
 * name, which the view and run functions then use. The lines, the position in them and the state
 * live in the session, so a paused strategy can go on later from session.nextLine. A run hands
 * line after line to executeCommand until the lines are used up, the session quits, or a command
 * changes the state.
 */
#include "bulkrun/strategy.h"

#include "bulkrun/commands.h"
#include "bulkrun/file_names.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"

namespace kavit::bulkrun {

namespace {

bool openBatchFile(session_t& session, const std::string& name) {
  return !findStrategyFile(session, name).empty() ||
         session.showError("Cannot open batch file '" + name + "'");
}

const std::string& nameOrJob(const session_t& session, const std::string& name) {
  return name.empty() ? session.parameters.job : name;
}

void closeView(session_t& session) {
  if (session.strategy) session.front.closeView();
  session.strategy.reset();
}

}  // namespace

// The current directory wins over USER. A name with a directory of its own, such as "sub/a", is
// not looked for in USER.
std::string findStrategyFile(const session_t& session, const std::string& name) {
  if (name.empty()) return {};
  const std::string file = withDefaultExtension(name, ".rtr"), shared = session.programs + "/USER/" + file;
  if (readLines(file)) return file;
  return directoryOf(file).empty() && readLines(shared) ? shared : std::string();
}

bool requireInteractive(session_t& session) {
  return session.state == interaction_t::interactive || session.showError("Cannot use this command here.");
}

bool checkView(session_t& session, std::string& name) {
  if (!requireInteractive(session) || !session.resolveFileName(name, STRATEGY_FILES, true)) return false;
  const std::string& job = session.parameters.job;
  if (name.empty() && isStrangers(job + ".rtr", job + ".rif"))
    return session.showError(job + ".rtr" + STRANGERS_FILE);
  return openBatchFile(session, nameOrJob(session, name));
}

void viewStrategy(session_t& session, const std::string& name) {
  const std::string file = findStrategyFile(session, nameOrJob(session, name));
  std::optional<lines_t> lines = readLines(file);
  // A look at the paused one leaves it paused.
  if (lines != session.strategy) {
    endStrategy(session);
    session.setStrategyReport(portGetcwd() + "/" + baseName(withoutExtension(file)) + ".rep");
  }
  closeView(session);
  session.strategy = std::move(lines);
  if (!session.strategy) return;
  session.front.openView(file, *session.strategy);
  // nextLine is already past the line that ran last, so with nextLine 3 the mark goes to index 2.
  if (session.nextLine > 0) session.front.selectViewLine(session.nextLine - 1);
}

bool checkRun(session_t& session, std::string& name) {
  if (name.empty() && (session.strategy || session.parameters.job.empty()))
    return requireInteractive(session);
  return checkView(session, name);
}

void runStrategy(session_t& session, const std::string& name) {
  if (!name.empty() || !session.strategy) {
    // Once the shown lines are forgotten, viewStrategy sees a difference even if the same file is
    // run again, and so sets its report anew.
    closeView(session);
    session.nextLine = 0;
    viewStrategy(session, name);
  }
  if (!session.strategy) return;
  // Zero means a start; a resumed strategy keeps what the session noted when it began.
  if (session.nextLine == 0) {
    session.isInWrongDirectory = false;
    session.keepOwnFiles();
    session.keepCopies();  // which are left from one that was stopped
  }
  session.state = interaction_t::strategy;
  while (session.state == interaction_t::strategy) {
    if (session.quit || session.nextLine >= session.strategy->size()) {
      session.earlierOldFiles.clear();
      return endStrategy(session);
    }
    session.front.selectViewLine(session.nextLine);
    session.routingCancelled = false;
    // The command gets a copy, because it may end the strategy and so destroy the lines. The index
    // moves first, so that a pause during this line resumes at the next one.
    executeCommand(session, std::string((*session.strategy)[session.nextLine++]));
    if (!session.routingCancelled) continue;
    session.front.selectViewLine(session.nextLine);
    pauseStrategy(session);
  }
}

// The lines and nextLine stay, which is what lets a run without a name go on.
void pauseStrategy(session_t& session) {
  if (session.state == interaction_t::interactive) return;
  session.state = interaction_t::interactive;
  session.front.focusCommandLine();
}

// The errors must be asked for before the pause, since strategyHasErrors holds only in the state
// strategy.
void endStrategy(session_t& session) {
  // They may have gone out of sight long ago.
  if (session.strategyHasErrors())
    session.writeReportLine("The strategy is over, with errors: look for **** ERROR.");
  session.nextLine = 0;
  closeView(session);
  pauseStrategy(session);
}

void runDefaultStrategy(session_t& session) {
  std::string name = "defaults.rtr";
  // Nobody has asked for it, so one that others have put here is not run.
  if (fileExists(name) && !isTrusted(name)) {
    session.writeReportLine(name + PASSED_OVER);
    // With a directory in the name, findStrategyFile tries no other place.
    name = session.programs + "/USER/" + name;
  }
  if (checkRun(session, name)) runStrategy(session, name);
}

}  // namespace kavit::bulkrun
