#include "batch/job_results.h"

#include <utility>

#include "design/design.h"
#include "design/file/write_design.h"
#include "design/job/job_files.h"
#include "design/job/lock_file.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_rights.h"

namespace kavit {

void job_results_t::save() {
  saved_as_fixed_t savedAsFixed;
  if (fixLetter_ == 'F') savedAsFixed = [](const net_t& net) { return net.selected; };
  const auto mayReplace = [this] {
    return !isLocked(path_) && isForSamePeople(path_, design_.path) &&
           (!fileExists(path_) || fileState(path_) == before_);
  };
  while (!writeRifFile(design_, path_, savedAsFixed, mayReplace)) goBeside();
  before_ = fileState(path_);
  isSaved_ = true;
}

void job_results_t::goBeside() {
  const std::string reason = isLocked(path_) ? ": somebody has opened it in an editor meanwhile"
                             : isForSamePeople(path_, design_.path)
                                 ? ": somebody has saved it meanwhile"
                                 : ": it belongs to somebody who cannot change the design";
  const std::string beside = freeNameBeside(named_, "results");
  failureMessage(path_ + reason + ", so the results go into " + beside);
  path_ = beside;
  before_ = {};
}

bool job_results_t::saveIfBest(int errors, int failed) {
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
