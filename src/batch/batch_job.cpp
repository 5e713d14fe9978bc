#include "batch/batch_job.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "batch/apply_control.h"
#include "batch/batch_user_interface.h"
#include "batch/jobs.h"
#include "batch/route_control_file.h"
#include "batch/status_record.h"
#include "design/interaction/selection.h"
#include "design/job/job_files.h"
#include "design/job/open_design.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/replaced_file.h"
#include "runtime/files/token_file.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"
#include "workspace/workspace.h"

namespace kavit {

namespace {

namespace fs = std::filesystem;

bool isSameFile(const std::string& a, const std::string& b) {
  std::error_code error;
  if (fs::exists(a, error) && !fs::is_regular_file(a, error)) return false;  // devices lose nothing
  if (fs::equivalent(a, b, error)) return true;
  return fs::weakly_canonical(fs::absolute(a, error), error) ==
         fs::weakly_canonical(fs::absolute(b, error), error);
}

// The status file is written from the first moment on, so it would destroy whatever else its name stands for.
bool hasOwnStatusFile(const batch_files_t& files) {
  return !isSameFile(files.status, files.control) && !isSameFile(files.status, files.design) &&
         !isSameFile(files.status, files.results) && isFreeForStatus(files.status);
}

// A job can take hours: that its results have no place is told before it begins.
void requirePlaceForResults(const batch_files_t& files) {
  const std::string& results = files.results;
  const auto refuse = [&](const std::string& reason) {
    fatalError(DESIGN_FILE_ERRORS + ERROR_CREATING_FILE, results + reason);
  };
  std::error_code error;
  if (fs::path(results).filename().empty() || fs::is_directory(results, error))
    refuse(": the results need the name of a file");
  if (isSameFile(results, files.control) || isSameFile(results, programOptions().costFileName) ||
      isSameFile(results, settingsFileOf(files.design)))
    refuse(": the results would replace a file that the job is read from");
  const bool goBeside = !mayReplace(results, files.design);
  const replaced_file_t trial(goBeside ? freeNameBeside(results, "results") : results, DESIGN_FILE_ERRORS,
                              files.design);
}

// Names may have a width and a "$" in front. Who does not know that asks for "*$NAME" and for "NAME".
std::string withoutWidth(const std::string& pattern) {
  return pattern.starts_with("*$") ? pattern.substr(2) : pattern;
}

void tellMissingNets(const design_t& design, const route_control_t& control) {
  if (selectedNets(design).empty()) return failureMessage("No_such_nets");
  std::set<std::string> known;
  for (const std::string& pattern : control.nets)
    if (!netsMatching(design, pattern).empty()) known.insert(withoutWidth(pattern));
  for (const std::string& pattern : control.nets)
    if (std::string name = withoutWidth(pattern); known.insert(name).second) {
      std::erase(name, '\\');  // in front of what would mean something else in a pattern
      failureMessage("No_such_net_" + name);
    }
}

// Such a job ends as if all were well, and leaves the board as it was.
bool hasNoPasses(const rcf_job_t& job) {
  const bool isSpacing = job.letter == 'S' || job.letter == 'O';
  return job.letter == 'M' ? job.passes < 1 : isSpacing && std::max(job.smoothPasses, job.ospPasses) < 1;
}

}  // namespace

std::unique_ptr<user_interface_t> batchUserInterface(const batch_files_t& files) {
  if (!hasOwnStatusFile(files)) return std::make_unique<user_interface_t>();
  return std::make_unique<batch_user_interface_t>(files.status);
}

bool runBatchJob(const batch_files_t& files) {
  if (!hasOwnStatusFile(files))
    fatalError(STATUS_FILE_ERRORS + ERROR_CREATING_FILE,
               files.status + ": the status file needs a name of its own");
  const route_control_t control = readRouteControlFile(files.control, DESIGN_FILE_ERRORS);
  requirePlaceForResults(files);
  const file_state_t before = fileState(files.results);

  workspace_t workspace;
  design_t& design = workspace.design;
  // Smoothing may change the routing that it finds; the other jobs take it as given.
  if (control.job.letter == 'S') design.looseLetter = loose_letter_t::unfixed;
  loadDesignAndSettings(design, workspace.settings, files.design);

  const bool hasArea = applyControlArea(design, control);
  applyControlLayers(design, control);
  applyControlNets(design, control);
  // Loading that is stopped leaves the rest of the design out.
  if (!checkInterrupt()) tellMissingNets(design, control);
  if (hasNoPasses(control.job)) failureMessage("No_passes");
  if (!hasArea && control.job.letter == 'N') clearSelection(design);  // nothing lies in an unknown area
  return runRcfJob(workspace.router, control, files, before);
}

}  // namespace kavit
