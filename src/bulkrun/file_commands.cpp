/*
 * Carries out the commands that deal with files: choosing and saving a job, discarding its
 * results, making a job from a layout or a layout from a job, and reaching the system. Each check
 * function brings names into a settled form, which the matching run function then splits or
 * extends without testing it again. Files about to be replaced go through keepOld first, and new
 * designs and layouts are entered in session.ownFiles. Steps that may throw are wrapped in
 * succeeds, which turns a failure into a message and a false result that ends the chain.
 */
#include "bulkrun/file_commands.h"

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <sys/wait.h>
#include <unistd.h>

#include "bulkrun/file_names.h"
#include "bulkrun/old_files.h"
#include "bulkrun/routing_flaws.h"
#include "design/job/left_changes.h"
#include "layout/layout.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"

namespace kavit::bulkrun {

namespace {

// A name that is only directory and extension is refused. One whose file does not exist yet is
// valid, since it may be about to be written.
bool isValidFileName(const std::string& name) {
  const file_name_kind_t kind = fileNameKind(name);
  const bool hasBaseName = directoryOf(name).size() + extensionOf(name).size() < name.size();
  return hasBaseName && (kind == file_name_kind_t::valid || kind == file_name_kind_t::missing_in_directory);
}

// Takes the extension off.
bool checkJobName(session_t& session, std::string& name) {
  if (wordsOf(name).size() > 1) return session.showError("This command takes a single parameter");
  name = backslashToSlash(name);
  if (!isValidFileName(name)) return session.showError("File name not valid");
  const std::string extension = lowerCase(extensionOf(name));
  // Compared in lower case, so `board.RIF` passes as well. Its length is the same, and cutting 4
  // of the 9 characters leaves `board`.
  if (!extension.empty() && extension != ".rif")
    return session.showError("The job specifier must have the extension '.rif'");
  name.resize(name.size() - extension.size());
  return true;
}

// Results that cannot be deleted stay when they are saved, and are not to come back over later work.
bool hasResultsToSave(const std::string& job) {
  // Newer results always count; older ones only where they could be removed.
  return resultsAreNewer(job) || (hasResults(job) && mayRemove(job + ".oif"));
}

// An empty name means the job itself, so comparing the target with the design tells a save in
// place from a copy.
std::string targetOfSave(const session_t& session, const std::string& name) {
  return (name.empty() ? session.parameters.job : name) + ".rif";
}

void saveCopy(session_t& session, const std::string& design, const std::string& name) {
  const std::string report = session.parameters.job + ".rep", copy = name + ".rep";
  // The order matters: each earlier file is kept before something takes its place, and the first
  // failure ends the whole save, with the report untouched until the design has been copied.
  if (!keepOld(session, name + ".rif") || !copyOrTell(session, design, name + ".rif") ||
      !keepOld(session, copy))
    return;
  if (fileExists(report))
    copyOrTell(session, report, copy);
  else
    portUnlink(copy);       // it belonged to what was replaced
  session.openJobReport();  // which may have been the copy
  session.hasDiskRoom(name, "copying file.");
}

// The words of `generate` and `rebuild`; a missing job is named after the layout.
bool checkLayoutAndJob(session_t& session, std::vector<std::string>& words) {
  // Needs at least one word, which the callers make sure of. `board` alone becomes `board.pcb` and
  // `board`.
  if (!session.resolveFileName(words[0], LAYOUT_FILES)) return false;
  words[0] = withDefaultExtension(words[0], ".pcb");
  if (words.size() < 2) words.push_back(withoutExtension(words[0]));
  return true;
}

// Tells what went wrong, behind the complaint.
bool succeeds(session_t& session, const std::string& complaint, const std::function<void()>& step) {
  // Catches failure_t only; other exceptions pass through.
  try {
    step();
    return true;
  } catch (const failure_t& failure) {
    return session.showError(complaint + "\r\n" + failure.text());
  }
}

// `read` is assigned only when reading has succeeded.
bool readLayoutOrTell(session_t& session, const std::string& path, layout::layout_t& read) {
  return succeeds(session, "Could not read Bramlin design\r\n" + path,
                  [&] { read = layout::readLayout(path); });
}

// On an error, last_write_time gives the earliest time there is, so a missing `file` is never the
// younger one.
bool isYounger(const std::string& file, const std::string& other) {
  std::error_code error;
  return std::filesystem::last_write_time(file, error) > std::filesystem::last_write_time(other, error);
}

// Twelve names give the first ten and `and 2 more`. No names give an empty text, which the callers
// take as nothing found.
std::string firstOf(const std::vector<std::string>& names) {
  constexpr size_t MOST = 10;
  std::string text;
  for (size_t i = 0; i < std::min(names.size(), MOST); ++i) text += (i > 0 ? ", " : "") + names[i];
  return names.size() > MOST ? text + " and " + std::to_string(names.size() - MOST) + " more" : text;
}

// The layout may have got other parts, nets or rules than the routing was made for.
void tellMisfits(session_t& session, const layout::layout_t& layout, const std::string& rebuilt,
                 const std::string& design) {
  // The result is ignored on purpose: the layout has been written by now, and a failed check only
  // deserves a message.
  succeeds(session, "Could not check " + rebuilt, [&] {
    const temporary_file_t asDesign(temporaryPlace());
    // routingFlaws takes a design file, so the layout is written out as one to be measured in the
    // same way as the job.
    layout::writeJob(layout, asDesign.name());
    const routing_flaws_t before = routingFlaws(design), now = routingFlaws(asDesign.name());
    if (now.openConnections > 0)
      session.writeReportLine("Open connections in " + rebuilt + ": " + std::to_string(now.openConnections));
    if (now.errors > 0) session.writeReportLine("Errors in " + rebuilt + ": " + std::to_string(now.errors));
    // Each difference is bounded by itself, so that an improvement cannot hide a loss. With errors
    // going from 5 to 3 and open connections from 2 to 4, the plain sum would be 0, but this gives
    // 0 and 2.
    const int errors = std::max(now.errors - before.errors, 0),
              open = std::max(now.openConnections - before.openConnections, 0);
    if (errors + open > 0)
      session.showInfo("Not all routing fits " + rebuilt + ": it has more errors (" + std::to_string(errors) +
                       ") or open connections (" + std::to_string(open) + ")\r\nthan " + design +
                       ". To mend it, make a job from it and route that.");
  });
}

}  // namespace

// --- The job ---

bool checkJob(session_t& session, std::string& name) {
  const bool isSame = name == session.parameters.job;
  if (isSame) session.openJobReport();  // it may not have been there before
  // A lone `*` is accepted only while a strategy is being checked and not run.
  if (isSame || (name == "*" && session.isChecking())) return true;
  if (!session.resolveFileName(name, JOB_FILES)) return false;
  // An empty name is accepted and stands for no job. During a check the design need not exist, as
  // an earlier line may be the one that makes it.
  const bool accepted = name.empty() || (checkJobName(session, name) &&
                                         (session.isChecking() || session.requireFile(name + ".rif")));
  if (session.isChecking()) return accepted;
  // Opened here and not in setJob, because executeCommand writes the echo between the two, and it
  // belongs in the report of the new job.
  session.openReportFile(accepted && !name.empty() ? name + ".rep" : "");
  // A refused name leaves no job chosen, so later commands do not work on the one before.
  if (!accepted) session.clearJob();
  return accepted;
}

void setJob(session_t& session, const std::string& name) {
  if (name == session.parameters.job) return;
  session.parameters.job = name;
  if (resultsAreNewer(name)) session.writeReportLine("A later modified version of this job exists.");
  if (const std::string results = name + ".oif"; isStrangers(results, name + ".rif"))
    session.writeReportLine(results + STRANGERS_FILE);
}

void discardResults(session_t& session, const std::string&) {
  const std::string results = session.parameters.job + ".oif";
  // Results without a design version are kept, whatever else holds.
  if (fileExists(results) && !designVersionOf(results))
    session.writeReportLine(results + " stays: it holds changes that an editor has rescued.");
  else if (hasResults(session.parameters.job) &&
           (!mayRemove(results) ||
            (keepOld(session, results) && fileExists(results) && portUnlink(results) != 0)))
    session.reportNoPermission(results);
}

// Another target needs a confirmation in any case. The job's own design needs one only if there
// are results that would replace it.
bool checkSave(session_t& session, std::string& name) {
  if (!session.requireJob() || !(name.empty() || checkJobName(session, name))) return false;
  const std::string design = session.parameters.job + ".rif", target = targetOfSave(session, name);
  if (target != design) return session.confirmOverwrite(target);
  return !hasResultsToSave(session.parameters.job) || session.confirmOverwrite(design, true);
}

void saveJob(session_t& session, const std::string& name) {
  const std::string job = session.parameters.job, design = job + ".rif", results = job + ".oif";
  const std::string target = targetOfSave(session, name);
  if (target != design) return saveCopy(session, hasResultsToSave(job) ? results : design, name);
  if (!hasResultsToSave(job)) {
    session.writeReportLine("There are no results to save.");
    // The editor has saved changes in their place.
    if (const std::string earlier = results + ".old"; fileExists(earlier))
      session.writeReportLine("Earlier ones are in " + earlier + ".");
    return;
  }
  if (!keepOld(session, design)) return;
  // This and the test for an own file must come before the rename, which replaces the design and
  // takes the results file away.
  const std::vector<std::string> leftChanges = findLeftChanges(design);
  const bool isOwn = isOneOf(session.ownFiles, results);
  // Moves the results over the design, so afterwards there is no separate results file.
  if (portRename(results, design) != 0) return session.reportNoPermission(design, errno);
  if (isOwn) session.ownFiles.push_back(fileState(design));  // which may be a copy
  // Uses the list made before the rename, as the design now on disk is another file.
  keepNewerThanDesign(leftChanges);
}

// --- Layouts ---

bool checkGenerate(session_t& session, std::string& names) {
  std::vector<std::string> words = wordsOf(names);
  if (words.empty() || words.size() > 2) return session.showError("This command takes one or two parameters");
  if (!checkLayoutAndJob(session, words) || !checkJobName(session, words[1])) return false;
  // Hands on both names in full, so that generateJob can split them again: `board` has become
  // `board.pcb board`.
  names = words[0] + " " + words[1];
  return true;
}

void generateJob(session_t& session, const std::string& names) {
  const std::vector<std::string> words = wordsOf(names);
  const std::string source = words[0], design = words.back() + ".rif";
  layout::layout_t read;
  // The chain stops at the first refusal. The layout is read before the earlier design is touched,
  // so an unreadable layout costs nothing.
  if (session.requireFile(source) && session.confirmOverwrite(design) &&
      readLayoutOrTell(session, source, read) && keepOld(session, design) &&
      succeeds(session, "Could not generate RIF", [&] { layout::writeJob(read, design, source); })) {
    session.ownFiles.push_back(fileState(design));
    session.openJobReport();  // the job may have been chosen before there was one here
  }
}

bool checkRebuild(session_t& session, std::string& names) {
  std::vector<std::string> words = wordsOf(names);
  if (words.empty() || words.size() > 3)
    return session.showError("This command takes one, two or three parameters");
  // Adds the job's name when it is missing, so there are at least two words from here on.
  if (!checkLayoutAndJob(session, words)) return false;
  if (!isValidFileName(words[0])) return session.showError("Invalid original layout name");
  if (!session.resolveFileName(words[1], JOB_FILES) || !checkJobName(session, words[1])) return false;
  // Without a third word the last one is the job's name, by now without its extension: `rebuild a
  // b` gives `a.pcb b b.pcb`, and `rebuild a` gives `a.pcb a a.pcb`.
  const std::string rebuilt = withDefaultExtension(backslashToSlash(words.back()), ".pcb");
  if (!isValidFileName(rebuilt) || lowerCase(extensionOf(rebuilt)) != ".pcb")
    return session.showError("Invalid new layout name");
  // While checking, the line keeps the words as they were typed.
  if (!session.isChecking()) names = words[0] + " " + words[1] + " " + rebuilt;
  return true;
}

void rebuildLayout(session_t& session, const std::string& names) {
  const std::vector<std::string> words = wordsOf(names);
  const std::string source = words[0], job = words[1], design = job + ".rif", rebuilt = words.back();
  layout::layout_t read, routed;
  if (!session.requireFile(source) || !session.requireFile(design) ||
      !readLayoutOrTell(session, source, read) ||
      !succeeds(session, "Could not add RIF to QDA", [&] { routed = layout::readRoutedJob(design); }))
    return;
  // Comes before parts are compared and merged, so that these steps work on what is left.
  if (const std::string strangers = firstOf(layout::leaveOutStrangers(read, routed)); !strangers.empty())
    session.showInfo("Left out, since " + source + " does not have it: " + strangers + ".");

  const std::string moved = firstOf(layout::partsElsewhere(read, routed));
  // Only a layout changed after the design can hold newer places, and only someone at the screen
  // can be asked. Otherwise the places of the design win.
  const bool mayHaveMoved = session.state == interaction_t::interactive && isYounger(source, design);
  const bool movesParts = moved.empty() || !mayHaveMoved ||
                          session.front.askYesNo("Parts that stand or are fixed otherwise in " + design +
                                                     ": " + moved + ".\r\nPlace them as there ?",
                                                 false);
  // The question and the old copy come before the merge, so a refusal leaves the files as they
  // are.
  if (!session.confirmOverwrite(rebuilt) || !keepOld(session, rebuilt) ||
      !succeeds(session, "Failed to convert to PCB", [&] {
        // Uses up `routed`. From here on `read` holds the merged layout, which tellMisfits
        // examines below.
        layout::mergeJob(read, std::move(routed), movesParts);
        layout::writeLayout(read, rebuilt, source);
      }))
    return;

  session.ownFiles.push_back(fileState(rebuilt));
  if (movesParts && !moved.empty()) session.writeReportLine("Placed as in " + design + ": " + moved + ".");
  if (resultsAreNewer(job))
    session.writeReportLine("Without the results in " + job + ".oif: save them first.");
  tellMisfits(session, read, rebuilt, design);
}

// --- The system ---

bool checkSystemCommand(session_t& session, std::string&) {
  // After a failed cd, only a strategy is held back, as its commands would run in a directory they
  // were not written for. A typed command still goes through.
  return !session.isInWrongDirectory || session.state != interaction_t::strategy ||
         session.showError("Not done, since the last cd has failed.");
}

void runSystemCommand(session_t& session, const std::string& command) {
  // No report is open while the command runs; openJobReport takes it up again below.
  session.openReportFile("");
  if (command.empty()) ::setenv("PROMPT", "Bramlin $p$g", 1);
  constexpr int NOT_ALLOWED = 126, NOT_FOUND = 127;  // are what the shell says
  // Without a command it starts the user's shell, or sh if SHELL is unset or empty. The exec lets
  // that shell take the place of the one that system starts.
  const int status = std::system(command.empty() ? "exec \"${SHELL:-sh}\"" : command.c_str());
  if (status != 0) session.disownFiles();  // it may have been to copy some
  // The exit status of an interactive shell is left out, since it is usually that of the last
  // command typed there.
  const int told = command.empty() ? 0 : WEXITSTATUS(status);
  // Taken before the report is opened again, which may change errno. An exit status of 126 becomes
  // EACCES and 127 ENOENT, while other statuses of the command itself count as no error.
  const int reason = status == -1 ? errno : told == NOT_ALLOWED ? EACCES : told == NOT_FOUND ? ENOENT : 0;
  session.openJobReport();
  errno = reason;
  session.reportDosError();
}

void changeDirectory(session_t& session, const std::string& directory) {
  if (directory.empty()) return session.writeReportLine(portGetcwd());
  // Set by each cd that names a directory, so the next one that succeeds lets system commands of a
  // strategy run again.
  session.isInWrongDirectory = portChdir(backslashToSlash(directory)) != 0;
  if (session.isInWrongDirectory)
    session.showError("Could not change directory to\r\n" + directory);
  else
    session.openJobReport();  // of the job that has this name here
}

}  // namespace kavit::bulkrun
