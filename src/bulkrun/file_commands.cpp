#include "bulkrun/file_commands.h"

#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <optional>
#include <sys/wait.h>
#include <unistd.h>

#include "bulkrun/file_names.h"
#include "bulkrun/routing_flaws.h"
#include "design/job/left_changes.h"
#include "design/job/lock_file.h"
#include "layout/layout.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"

namespace kavit::bulkrun {

namespace {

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
  if (!extension.empty() && extension != ".rif")
    return session.showError("The job specifier must have the extension '.rif'");
  name.resize(name.size() - extension.size());
  return true;
}

bool copyOrTell(session_t& session, const std::string& from, const std::string& to) {
  if (copyFile(from, to)) return true;
  if (isWriteProtected(to))
    session.reportNoPermission(to);
  else
    session.reportDosError();
  return false;
}

// What was kept before may be somebody's work, and what is to be kept now only what a strategy made of it.
std::string freeNameForOld(const std::string& file) {
  std::string old = file + ".old";
  for (int number = 2; fileExists(old) && wholeFile(old) != wholeFile(file); ++number)
    old = file + ".old" + std::to_string(number);
  return old;
}

// A strategy asks nobody, so it keeps what it replaces, unless that is as it knows it.
std::string nameForOld(const session_t& session, const std::string& file, const file_state_t& known) {
  const bool isKept =
      session.state == interaction_t::strategy && fileExists(file) && fileState(file) != known;
  return isKept ? freeNameForOld(file) : "";
}

void tellOfOld(session_t& session, const std::string& file, const std::string& old) {
  if (!old.empty()) session.writeReportLine("The earlier " + file + " is in " + old + ".");
}

bool replaceByCopy(session_t& session, const std::string& from, const std::string& to) {
  // A report only grows.
  const std::optional<std::string> earlier = wholeFile(to);
  const bool losesNothing = earlier && wholeFile(from).value_or("").starts_with(*earlier);
  const std::string old = losesNothing ? "" : nameForOld(session, to, {});
  if (!old.empty() && !copyOrTell(session, to, old)) return false;
  tellOfOld(session, to, old);
  return copyOrTell(session, from, to);
}

// An editor that has it open would save its own state over what is written now.
bool isFree(session_t& session, const std::string& design) {
  return !isLocked(design) || session.showError("Somebody has this design open in an editor\r\n'" + design +
                                                "'.\r\n" + adviceOnLock(design) + ".");
}

std::string targetOfSave(const session_t& session, const std::string& name) {
  return (name.empty() ? session.parameters.job : name) + ".rif";
}

// Whether saving the results would replace another design than the one that they came from. What an earlier
// session has routed is judged by its time.
bool replacesOtherDesign(const session_t& session, const std::string& target) {
  const std::string& job = session.parameters.job;
  const auto source = session.designsOfResults.find(job);
  const bool isChanged = source != session.designsOfResults.end() && fileState(target) != source->second;
  return target == job + ".rif" && fileExists(target) && hasResults(job) &&
         (isChanged || !resultsAreNewer(job));
}

std::string tellingOfOtherDesign(const std::string& target) {
  return target + " has been saved since the results were routed from it.\r\n";
}

void letDesignCountAsNewer(const std::string& job) {
  namespace fs = std::filesystem;
  std::error_code error;
  if (resultsAreNewer(job))
    fs::last_write_time(job + ".oif", fs::last_write_time(job + ".rif", error) - std::chrono::seconds(1),
                        error);
}

// The words of `generate` and `rebuild`; a missing job is named after the layout.
bool checkLayoutAndJob(session_t& session, std::vector<std::string>& words) {
  if (!session.resolveFileName(words[0], LAYOUT_FILES)) return false;
  words[0] = withDefaultExtension(words[0], ".pcb");
  if (words.size() < 2) words.push_back(withoutExtension(words[0]));
  return true;
}

// Tells what went wrong, behind the complaint.
bool succeeds(session_t& session, const std::string& complaint, const std::function<void()>& step) {
  try {
    step();
    return true;
  } catch (const failure_t& failure) {
    return session.showError(complaint + "\r\n" + failure.text());
  }
}

bool readLayoutOrTell(session_t& session, const std::string& path, layout::layout_t& read) {
  return succeeds(session, "Could not read Bramlin design\r\n" + path,
                  [&] { read = layout::readLayout(path); });
}

file_state_t& layoutOfJob(session_t& session, const std::string& layout, const std::string& job) {
  namespace fs = std::filesystem;
  return session
      .layoutsOfJobs[{fs::absolute(layout).lexically_normal(), fs::absolute(job).lexically_normal()}];
}

// Whether the layout holds nothing that is younger than the job. After another session times must tell, and a
// job that was saved last may still have missed a change: where the two differ, one may be.
bool isAsJobKnowsIt(session_t& session, const std::string& layout, const std::string& job, bool differs) {
  const file_state_t known = layoutOfJob(session, layout, job);
  if (known != file_state_t()) return fileState(layout) == known;
  std::error_code error;
  return !differs && std::filesystem::last_write_time(layout, error) <=
                         std::filesystem::last_write_time(job + ".rif", error);
}

std::string firstOf(const std::vector<std::string>& names) {
  constexpr size_t MOST = 10;
  std::string text;
  for (size_t i = 0; i < std::min(names.size(), MOST); ++i) text += (i > 0 ? ", " : "") + names[i];
  return names.size() > MOST ? text + " and " + std::to_string(names.size() - MOST) + " more" : text;
}

// What the layout lacks may be left out by hand. In a strategy it may as well be the wrong job.
bool readJobFor(session_t& session, const std::string& source, layout::layout_t& layout,
                const std::string& design, layout::layout_t& job) {
  const std::string complaint = "Could not add RIF to QDA";
  if (!succeeds(session, complaint, [&] { job = layout::readRoutedJob(design); })) return false;
  const std::string strangers = firstOf(layout::leaveOutStrangers(layout, job));
  if (strangers.empty()) return true;
  const std::string lack = source + " does not have what " + design + " has: " + strangers + ".";
  if (session.state == interaction_t::strategy) return session.showError(complaint + "\r\n" + lack);
  return session.front.askYesNo(lack + "\r\nRebuild without it ?", false);
}

// For a layout that may have changed since the job was made from it: whether its parts take the places that
// they have in the job. Nothing when it is not to be rebuilt, as in a strategy that would spoil changes.
std::optional<bool> askAboutChanges(session_t& session, const std::string& source, const std::string& design,
                                    const std::string& rebuilt, const std::string& moved) {
  const bool replacesSource = fileState(rebuilt) == fileState(source);
  const std::string doubt = source + " may have changed since " + design + " was made from it.\r\n",
                    places = moved.empty() ? ""
                                           : "Parts that stand or are fixed otherwise in " + design + ": " +
                                                 moved + ".\r\n";
  if (session.state == interaction_t::strategy) {
    if (!replacesSource && moved.empty()) return true;
    session.showError(doubt + places + "Nothing is rebuilt: do it by hand.");
    return std::nullopt;
  }
  const bool movesParts = moved.empty() || session.front.askYesNo(places + "Place them as there ?", false);
  if (!session.confirmOverwrite(rebuilt, false, replacesSource ? doubt : "")) return std::nullopt;
  return movesParts;
}

// The layout may have got other parts, nets or rules than the routing was made for.
void tellMisfits(session_t& session, const layout::layout_t& layout, const std::string& rebuilt,
                 const std::string& design) {
  succeeds(session, "Could not check " + rebuilt, [&] {
    const temporary_file_t asDesign(temporaryPlace());
    layout::writeJob(layout, asDesign.name());
    const routing_flaws_t before = routingFlaws(design), now = routingFlaws(asDesign.name());
    if (now.openConnections > 0)
      session.writeReportLine("Open connections in " + rebuilt + ": " + std::to_string(now.openConnections));
    const int errors = std::max(now.errors - before.errors, 0),
              open = std::max(now.openConnections - before.openConnections, 0);
    if (errors + open > 0)
      session.showInfo("Not all routing fits " + rebuilt + ": it has more errors (" + std::to_string(errors) +
                       ") or open connections (" + std::to_string(open) + ")\r\nthan " + design +
                       ". To mend it, make a job from it and route that.");
  });
}

// The new directory may hold another job of that name.
void nameJobFrom(session_t& session, const std::string& directory) {
  std::string& job = session.parameters.job;
  if (job.empty() || job.starts_with('/')) return;
  auto source = session.designsOfResults.extract(job);
  job.insert(0, directory + "/");
  if (!source) return;
  source.key() = job;
  session.designsOfResults.insert(std::move(source));
}

}  // namespace

// --- The job ---

bool checkJob(session_t& session, std::string& name) {
  if (name == session.parameters.job || (name == "*" && session.isChecking())) return true;
  if (!session.resolveFileName(name, JOB_FILES)) return false;
  const bool accepted = name.empty() || (checkJobName(session, name) &&
                                         (session.isChecking() || session.requireFile(name + ".rif")));
  if (session.isChecking()) return accepted;
  session.openReportFile(accepted && !name.empty() ? name + ".rep" : "");
  if (!accepted) session.clearJob();
  return accepted;
}

void setJob(session_t& session, const std::string& name) {
  const std::string kept = choicesUnlike({}, session.parameters);
  if (!name.empty() && !kept.empty()) session.writeReportLines("As chosen before:\n" + kept);
  if (name == session.parameters.job) return;
  session.parameters.job = name;
  if (resultsAreNewer(name)) session.writeReportLine("A later modified version of this job exists.");
  if (const std::string results = name + ".oif"; !isForSamePeople(results, name + ".rif"))
    session.writeReportLine(results + STRANGERS_FILE);
}

void discardResults(session_t& session, const std::string&) {
  const std::string job = session.parameters.job;
  if (hasResults(job) && portUnlink(job + ".oif") != 0) session.reportNoPermission(job + ".oif");
}

bool checkSave(session_t& session, std::string& name) {
  if (!session.requireJob() || !(name.empty() || checkJobName(session, name))) return false;
  if (name.empty() && !hasResults(session.parameters.job)) return true;  // nothing will be replaced
  const std::string target = targetOfSave(session, name);
  const bool replacesOther = replacesOtherDesign(session, target);
  return session.confirmOverwrite(target, name.empty() && !replacesOther,
                                  replacesOther ? tellingOfOtherDesign(target) : "");
}

void saveJob(session_t& session, const std::string& name) {
  const std::string job = session.parameters.job, design = job + ".rif", results = job + ".oif";
  const std::string target = targetOfSave(session, name);
  if (!isFree(session, target)) return;
  const bool replacesOther = replacesOtherDesign(session, target);
  if (replacesOther && session.state == interaction_t::strategy) {  // nobody has been asked
    letDesignCountAsNewer(job);
    session.showError(tellingOfOtherDesign(target) + "Both stay as they are, and the results are in " +
                      results + ".");
    return;
  }
  if (name.empty()) {
    const std::vector<std::string> leftChanges = findLeftChanges(design);
    if (!hasResults(job)) {
      session.writeReportLine("There are no results to save.");
      // The editor has saved changes in their place.
      if (const std::string earlier = results + ".old"; fileExists(earlier))
        session.writeReportLine("Earlier ones are in " + earlier + ".");
    } else if (portRename(results, design) != 0) {
      session.reportNoPermission(design, errno);
    } else {
      keepNewerThanDesign(leftChanges);
    }
    return;
  }
  const std::string& source = resultsAreNewer(job) || replacesOther ? results : design;
  if (target == design) return void(copyOrTell(session, source, target));
  if (!replaceByCopy(session, source, target)) return;
  for (const char* companion : {".rep", ".set"}) {
    const std::string from = job + companion, to = name + companion;
    if (fileExists(from))
      replaceByCopy(session, from, to);
    else
      portRename(to, freeNameForOld(to));  // it belonged to what was replaced
  }
  session.hasDiskRoom(name, "copying file.");
}

// --- Layouts ---

bool checkGenerate(session_t& session, std::string& names) {
  std::vector<std::string> words = wordsOf(names);
  if (words.empty() || words.size() > 2) return session.showError("This command takes one or two parameters");
  if (!checkLayoutAndJob(session, words) || !checkJobName(session, words[1])) return false;
  names = words[0] + " " + words[1];
  return true;
}

void generateJob(session_t& session, const std::string& names) {
  const std::vector<std::string> words = wordsOf(names);
  const std::string source = words[0], design = words.back() + ".rif";
  const file_state_t state = fileState(source);
  layout::layout_t read;
  const std::string unsaved = words.back() + ".oif holds results that were not saved.\r\n";
  if (session.requireFile(source) && isFree(session, design) &&
      session.confirmOverwrite(design, false, resultsAreNewer(words.back()) ? unsaved : "") &&
      readLayoutOrTell(session, source, read))
    succeeds(session, "Could not generate RIF", [&] {
      const std::string old = nameForOld(session, design, {});
      layout::writeJob(read, design, source, old);
      layoutOfJob(session, source, words.back()) = state;
      tellOfOld(session, design, old);
    });
}

bool checkRebuild(session_t& session, std::string& names) {
  std::vector<std::string> words = wordsOf(names);
  if (!session.requireChoices()) return false;
  if (words.empty() || words.size() > 3)
    return session.showError("This command takes one, two or three parameters");
  if (!checkLayoutAndJob(session, words)) return false;
  if (!isValidFileName(words[0])) return session.showError("Invalid original layout name");
  if (!session.resolveFileName(words[1], JOB_FILES) || !checkJobName(session, words[1])) return false;
  const std::string rebuilt = withDefaultExtension(backslashToSlash(words.back()), ".pcb");
  if (!isValidFileName(rebuilt) || lowerCase(extensionOf(rebuilt)) != ".pcb")
    return session.showError("Invalid new layout name");
  if (!session.isChecking()) names = words[0] + " " + words[1] + " " + rebuilt;
  return true;
}

void rebuildLayout(session_t& session, const std::string& names) {
  const std::vector<std::string> words = wordsOf(names);
  const std::string source = words[0], job = words[1], design = job + ".rif", rebuilt = words.back();
  layout::layout_t read, routed;
  if (!session.requireFile(source) || !session.requireFile(design) ||
      !readLayoutOrTell(session, source, read) || !readJobFor(session, source, read, design, routed))
    return;

  const std::string moved = firstOf(layout::partsElsewhere(read, routed));
  const bool isKnown = isAsJobKnowsIt(session, source, job, !moved.empty());
  const std::optional<bool> movesParts =
      isKnown ? true : askAboutChanges(session, source, design, rebuilt, moved);
  if (!movesParts || (isKnown && !session.confirmOverwrite(rebuilt))) return;

  // After an error the job may lack the routing that it has put there.
  const std::string old = nameForOld(
      session, rebuilt, session.strategyHasErrors() ? file_state_t() : layoutOfJob(session, rebuilt, job));
  if (!succeeds(session, "Failed to convert to PCB", [&] {
        layout::mergeJob(read, std::move(routed), *movesParts);
        layout::writeLayout(read, rebuilt, source, old);
      }))
    return;

  if (*movesParts) layoutOfJob(session, rebuilt, job) = fileState(rebuilt);
  if (*movesParts && !moved.empty()) session.writeReportLine("Placed as in " + design + ": " + moved + ".");
  tellOfOld(session, rebuilt, old);
  if (resultsAreNewer(job))
    session.writeReportLine("Without the results in " + job + ".oif: save them first.");
  tellMisfits(session, read, rebuilt, design);
}

// --- The system ---

void runSystemCommand(session_t& session, const std::string& command) {
  session.openReportFile("");
  if (command.empty()) ::setenv("PROMPT", "Bramlin $p$g", 1);
  const int status = std::system(command.empty() ? "exec \"${SHELL:-sh}\"" : command.c_str());
  const int reason = errno;
  session.openJobReport();
  errno = reason;
  if (status == -1)
    session.reportDosError();
  else if (status != 0 && !command.empty())
    session.showError("The command ended with status " +
                      std::to_string(WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status)) + ".");
}

void changeDirectory(session_t& session, const std::string& directory) {
  const std::string before = portGetcwd();
  if (directory.empty()) return session.writeReportLine(before);
  const bool inStrategy = session.state == interaction_t::strategy;
  std::string target = backslashToSlash(directory);
  if (inStrategy && !session.missingDirectory.empty())
    target = (std::filesystem::path(session.missingDirectory) / target).lexically_normal();
  if (portChdir(target) == 0) {
    session.missingDirectory.clear();
    nameJobFrom(session, before);
  } else {
    if (inStrategy) {
      session.missingDirectory = std::filesystem::absolute(target);
      session.missingChoices.insert("job");
    }
    session.showError("Could not change directory to\r\n" + target);
  }
}

}  // namespace kavit::bulkrun
