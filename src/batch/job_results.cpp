/*
 * Writes the design to its results file and moves to a free name beside it when the file may not
 * be replaced or differs from before_. Each write renews before_, so that the next one notices a
 * save by somebody else. Between passes, sinceBest_ collects the changes since the best one for
 * goBackToBest() to undo.
 */
#include "batch/job_results.h"

#include <utility>

#include "design/design.h"
#include "design/file/write_design.h"
#include "design/job/job_files.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_rights.h"

namespace kavit {

void job_results_t::save() {
  saved_as_fixed_t savedAsFixed;
  if (fixLetter_ == 'F') savedAsFixed = [](const net_t& net) { return net.selected; };
  if (!mayReplace(path_, design_.path)) goBeside("it is not yours to replace");
  const auto isAsBefore = [&] { return !fileExists(path_) || fileState(path_) == before_; };
  while (!writeRifFile(design_, path_, savedAsFixed, isAsBefore)) goBeside("somebody has saved it meanwhile");
  before_ = fileState(path_);
  isSaved_ = true;
}

void job_results_t::goBeside(const std::string& hindrance) {
  const std::string beside = freeNameBeside(named_, "results");
  failureMessage(path_ + ": " + hindrance + ", so the results go into " + beside);
  path_ = beside;
  before_ = {};
}

bool job_results_t::saveIfBest(int errors, int failed) {
  // Errors weigh first: 2 errors with 9 failed beat 3 with 0. A pass that only equals the best is
  // not saved.
  if (isSaved_ && std::pair(errors, failed) >= std::pair(leastErrors_, leastFailed_)) return false;
  save();
  leastErrors_ = errors;
  leastFailed_ = failed;
  sinceBest_.emplace(design_);
  return true;
}

void job_results_t::goBackToBest() {
  if (sinceBest_) sinceBest_->takeBack();
  sinceBest_.reset();
}

}  // namespace kavit
