/*
 * Opens, saves and closes the one design of the program, together with its lock file, its settings
 * and its delta files. Loading takes the new lock first, closes the old design and then reads;
 * saving writes the file first and only then updates the lock, the name and the modified flags.
 * Most failures end as a status, with the text in reason_ until takeReason fetches it. If the
 * program fails, a last step writes the modified nets and components to a delta file.
 */
#include "design/job/job.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "design/design.h"
#include "design/file/write_design.h"
#include "design/interaction/tool_session.h"
#include "design/job/apply_delta.h"
#include "design/job/job_files.h"
#include "design/job/left_changes.h"
#include "design/job/open_design.h"
#include "design/records/load_design.h"
#include "design/settings/option_setters.h"
#include "design/settings/settings_file.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_names.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

// Shorter paths are an extension and nothing else.
constexpr size_t SHORTEST_PATH = 5;

// saveJob catches this and returns JOB_NOT_SAVED; only the text reaches the user as the reason.
[[noreturn]] void failLocked(const std::string& path) {
  throw failure_t(JOB_LOCKED, path + ": " + MIOgetMessage(9250100, "Somebody else has this design open."));
}

// With the reason as a second line.
void tellFailure(int number, std::string_view text, const failure_t& failure) {
  failureMessage(failure.text());
  userInterface().showMessage(message_kind_t::warning, number,
                              MIOgetMessage(number, text) + "\n" + failure.text());
}

// Its name may not end as the one that was given.
void tellMissing(const std::string& path) {
  userInterface().showMessage(message_kind_t::warning, 9250002,
                              MIOgetMessage(9250002, "No such file.") + "\n" + path);
}

}  // namespace

// Both clean-up steps hold this pointer, so the job has to stay at its address while they are
// registered.
job_t::job_t(design_t& design, settings_t& settings)
    : design_(design),
      settings_(settings),
      saveOnExit_(clean_up_t::save_changes, [this] { saveDeltaOnExit(); }),
      unlockOnExit_(clean_up_t::close_job, [this] { lock_.release(); }) {}

std::string job_t::designFileName(const std::string& job, bool full) const {
  if (job.empty()) return {};
  const design_name_t name = directory_.splitDesignName(job);
  // A design name with a slash is a path already: "boards/amp" becomes "boards/amp.rif", or
  // "boards/amp.oif" for a delta. Other names go through the directory with a kind, such as
  // "@PCBROURIF" for a full board design.
  if (name.design.find('/') != std::string::npos) return name.design + (full ? ".rif" : ".oif");
  const job_type_t type = jobType(design_);
  const std::string kind = type == job_type_t::hybrid ? "@HYB" : type == job_type_t::mcm ? "@MCM" : "@PCB";
  return directory_.routerDesignPath(name, kind + (full ? "ROURIF" : "ROUOIF"));
}

bool job_t::anythingChanged() const {
  return settings_.changed || anyNetOrComponentModified(design_);
}

// --- Open and close ---

job_status_t job_t::lockFor(const std::string& path, lock_file_t& lock) {
  reason_ = path;
  if (!fileExists(path)) return JOB_MISSING;
  reason_.clear();
  switch (lock.take(path)) {
    case lock_result_t::foreign:
      reason_ = "Another editor has it open. If nobody is working on it, delete " + lockPathOf(path) +
                " and open it again.";
      return JOB_LOCKED;
    case lock_result_t::failed:
      // The error text is fetched before the other calls, since those could change errno.
      reason_ = std::strerror(errno);
      reason_ = MIOgetMessage(9250101, "The design cannot be locked in its folder:") + "\n" +
                lockPathOf(path) + ": " + reason_;
      return JOB_NOT_LOADED;
    case lock_result_t::taken:
      break;
  }
  return JOB_LOADED;
}

job_status_t job_t::tryJob(const std::string& job) {
  const std::string path = designFileName(job, true);
  lock_file_t lock;
  // The open design is locked by this job already, and taking that lock again is left out.
  if (!lock_.isFor(path))
    if (const job_status_t status = lockFor(path, lock); status != JOB_LOADED) return status;
  user_interface_t silence;  // what there is to say is said when it is loaded
  const user_interface_scope_t scope(silence);
  try {
    // Loaded into a design of its own, so the open one and its settings stay as they are.
    design_t trial;
    setUpRouter(trial, path);
    return JOB_LOADED;
  } catch (const failure_t& failure) {
    reason_ = failure.text();
    return JOB_NOT_LOADED;
  }
}

job_status_t job_t::loadJob(const std::string& job) {
  const std::string path = designFileName(job, true);
  lock_file_t lock;
  if (const job_status_t status = lockFor(path, lock); status != JOB_LOADED) return status;
  // Only now, with the new lock in hand: a design that is missing or locked leaves the open one
  // untouched. closeJob also releases lock_, so the new lock moves in after it.
  closeJob();
  lock_ = std::move(lock);
  // Noted before reading. If somebody replaces the file during the load, its state differs from
  // this one at the next save.
  saved_ = fileState(path);
  try {
    loadDesignAndSettings(design_, settings_, path);
  } catch (const failure_t& failure) {
    failureMessage(failure.text());
    reason_ = failure.text();
    // Clears away what was loaded halfway and gives up the lock; reason_ survives this.
    closeJob();
    return JOB_NOT_LOADED;
  }
  name_ = directory_.splitDesignName(job);
  leftChanges_ = findLeftChanges(path);
  // Set after the load, so that reading the settings does not itself count as a change.
  settings_.changed = false;
  enableDeltaSave();
  return JOB_LOADED;
}

std::string job_t::takeReason() {
  // Empties the reason, so that each one is handed out once.
  return std::exchange(reason_, {});
}

void job_t::closeJob() {
  // Comes first, so that no delta save is active while the design is taken apart.
  disableDeltaSave();
  if (design_.isLoaded()) {
    const command_scope_t command(design_, "Closing design");
    runCleanUpSteps(clean_up_t::design_closes);
    routerTearDown(design_);
  }
  // The lock outlasts the design, so nobody else gets the file while it is still open here.
  lock_.release();
  name_ = {};
  leftChanges_.clear();
}

bool job_t::loadDeltaJob(const std::string& job) {
  const std::string path = designFileName(job, false);
  if (!fileExists(path)) {
    tellMissing(path);
    return false;
  }
  const command_scope_t command(design_, "Loading Delta");
  if (!loadDeltaFile(design_, path)) return false;
  // Reached only when the delta is in the design; after a failure the file stays among the changes
  // left to offer.
  forgetLeftChanges(path);
  return true;
}

// They are in the design by now, or the file holds others.
void job_t::forgetLeftChanges(const std::string& path) {
  // Files are matched by their state and not by name.
  std::erase_if(leftChanges_,
                [state = fileState(path)](const auto& left) { return fileState(left) == state; });
}

// --- Save ---

save_result_t job_t::saveJob(const std::string& job, bool full) {
  const command_scope_t command(design_, full ? "Saving design" : "Saving delta");
  const std::string path = designFileName(job, full);
  reason_.clear();
  // An extension has 4 characters, so "a.rif" with 5 is the shortest path that names a file. An
  // empty job gives an empty path and ends here, too.
  if (!design_.isLoaded() || path.size() < SHORTEST_PATH) return JOB_NOT_SAVED;
  try {
    if (full)
      saveDesign(path, directory_.splitDesignName(job));
    else
      saveDelta(path);
    return JOB_SAVED;
  } catch (const failure_t& failure) {
    failureMessage(failure.text());
    reason_ = failure.text();
    return JOB_NOT_SAVED;
  }
}

void job_t::saveDelta(const std::string& path) {
  // A lock on the file stops the save unless it is this job's own.
  if (isLocked(path) && !lock_.isFor(path)) failLocked(path);
  // The modified flags stay set, because the design file itself does not have these changes yet.
  writeDeltaFile(design_, path);
  forgetLeftChanges(path);
}

// Without our lock somebody else may have saved the design meanwhile.
bool job_t::mayReplace(const std::string& path) const {
  // The tests go from left to right, and the question comes up only for the open design's own
  // file, if it exists and is no longer as this job last read or wrote it.
  return path != design_.path || !fileExists(path) || fileState(path) == saved_ ||
         userInterface().ask(9250106,
                             MIOgetMessage(9250106, "Somebody else has saved this design meanwhile.") +
                                 "\nReplace their work?");
}

void job_t::saveDesign(const std::string& path, const design_name_t& name) {
  // A lock that somebody has removed is made again, unless it is another's by now.
  lock_file_t newLock;
  const bool isLockedByUs = lock_.isFor(path);
  // Only a lock of somebody else stops the save. One that cannot be made, as in a protected
  // folder, does not.
  if (!isLockedByUs && newLock.take(path) == lock_result_t::foreign) failLocked(path);
  // The check is handed over as a function, so the writer asks it in the course of its work; a
  // refusal comes back as false.
  if (!writeRifFile(design_, path, {}, [&] { return mayReplace(path); }))
    throw failure_t(JOB_NOT_SAVED, path +
                                       ": Somebody else has saved this design meanwhile.\n"
                                       "File > Save As keeps your work under another name.");
  // Without this, the next save would take the job's own file for somebody else's.
  saved_ = fileState(path);
  // Moved only after the file is written, so that a failed save under another name keeps the lock
  // on the old one.
  if (!isLockedByUs) lock_ = std::move(newLock);
  // This has to compare with the old path, which setPath replaces below.
  if (path == design_.path)
    keepNewerThanDesign(leftChanges_);
  else
    leftChanges_.clear();  // they stay with the design that was opened
  // Asked before the path changes, while the answer still concerns the old one; the report name
  // then follows the new path.
  const bool ownReports = hasOwnReportFile(design_);
  design_.setPath(path);
  if (ownReports) design_.options.report.fileName = ownReportFile(design_);
  name_ = name;

  const auto isModified = [](const auto& component) { return component->modified; };
  // Has to look at the flags before clearModified resets them.
  if (!design_.options.combined && std::ranges::any_of(design_.components, isModified))
    removeComponentLock(directory_, name_);
  clearModified(design_);
  for (design_events_t* listener : design_.listeners) listener->designSaved();

  const operation_scope_t operation("Saving settings");
  // The design is already saved here. If the settings fail, they stay marked as changed and the
  // save still succeeds.
  if (writeSettings(settingsFileOf(path))) settings_.changed = false;
}

// --- Settings ---

// Losing a choice of the user must not lose the design.
bool job_t::writeSettings(const std::string& path) const {
  try {
    settings_.writeSettingsFile(path, design_.rightsModel());
    return true;
  } catch (const failure_t& failure) {
    tellFailure(9250102, "The settings could not be saved.", failure);
    return false;
  }
}

bool job_t::saveSettings(const std::string& name) const {
  return writeSettings(settingsPath(name));
}

bool job_t::loadSettings(const std::string& name) {
  const std::string path = settingsPath(name);
  if (!fileExists(path)) {
    tellMissing(path);
    return false;
  }
  // The active tool ends before the settings change under it.
  endActiveTool(design_);
  try {
    settings_.readWholeSettingsFile(path);
    return true;
  } catch (const failure_t& failure) {
    tellFailure(9250036, "Failed to load file.", failure);
    return false;
  }
}

std::string job_t::settingsPath(const std::string& name) const {
  // A leading slash or a colon in second place, as in "C:", makes a path absolute.
  const bool isAbsolute = name.starts_with('/') || (name.size() > 1 && name[1] == ':');
  // A relative name goes beside the design: with "/work/amp.rif", "fast" becomes "/work/fast.set".
  // Without a slash in the path, rfind gives npos, and adding 1 wraps it to 0, so the name stands
  // alone.
  const std::string path = isAbsolute ? name : design_.path.substr(0, design_.path.rfind('/') + 1) + name;
  return path.ends_with(".set") ? path : path + ".set";
}

// --- When the program fails ---

void job_t::saveDeltaOnExit() const {
  if (!design_.isLoaded() || !anyNetOrComponentModified(design_)) return;
  // Each net is judged by itself, so one that is damaged costs only its own changes. Without a
  // check set, every modified net counts as sound.
  const auto isSaved = [this](const net_t& net) {
    if (!net.modified) return false;
    try {
      if (!isSound || isSound(net)) return true;
    } catch (...) {
      // What cannot even be looked at is not sound.
    }
    failureMessage("    Warning: Changes to net \"" + net.name() + "\" could not be saved");
    return false;
  };
  // Returns false instead of throwing, so that the second place can still be tried.
  const auto saveTo = [this](const std::string& path, const rif_design_t& changes, bool keepOld) {
    failureMessage("*** Saving delta file " + path + " ***");
    try {
      writeNetsDeltaFile(design_, path, changes, keepOld);
      failureMessage("*** Delta file saved ***");
      return true;
    } catch (const failure_t& failure) {
      failureMessage(failure.text());
      return false;
    }
  };
  try {
    rif_design_t changes;  // only names matter
    for (const auto& component : design_.components)
      if (component->modified) changes.components.emplace_back().name = component->name();
    for (const auto& net : design_.nets)
      if (isSaved(*net)) changes.nets.emplace_back().name = net->name();
    // The unassigned net is stood for by a record without a name.
    if (isSaved(*design_.unassignedNet)) changes.nets.emplace_back();
    // For "/work/amp.rif" this is "/work/amp.oif". The name gives way to a free one beside it if
    // changes were left earlier, if the file is a design, or if it may not be replaced. The
    // namespace is spelled out because the member mayReplace would hide the free function.
    std::string delta = withoutExtension(design_.path) + ".oif";
    // What an editor before this one has left may still be wanted, and a batch job goes on from its results.
    if (!leftChanges_.empty() || isDesignFile(delta) || !kavit::mayReplace(delta, design_.rightsModel()))
      delta = freeNameBeside(delta, "changes");
    // A delta that the user saved must survive.
    if (saveTo(delta, changes, true)) return;
    // A folder that is full or protected must not cost the user's work, nor lay it open.
    const std::string refuge = createTempFile(refugeEnding(design_.path));
    // The temporary file exists already and holds nothing to keep, hence false here.
    if (saveTo(refuge, changes, false)) return;
    // Nothing useful was written to it, so it does not stay behind.
    portUnlink(refuge);
  } catch (...) {
    // Only the next line is left to say.
  }
  failureMessage("*** Failed to save delta file ***");
}

}  // namespace kavit
