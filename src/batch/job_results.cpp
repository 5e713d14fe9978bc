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
  lock_file_t lock;  // from the last look at the file until it is ours: another run may end just then
  std::string hindrance;
  const auto mayReplace = [&] {
    hindrance = whatHinders(lock);
    return hindrance.empty();
  };
  while (!writeRifFile(design_, path_, savedAsFixed, mayReplace)) goBeside(hindrance);
  before_ = fileState(path_);
  isSaved_ = true;
}

std::string job_results_t::whatHinders(lock_file_t& lock) const {
  if (lock.take(path_) == lock_result_t::foreign) return "somebody else has it open or is saving it";
  if (!isForSamePeople(path_, design_.path)) return "it belongs to somebody who cannot change the design";
  if (fileExists(path_) && fileState(path_) != before_) return "somebody has saved it meanwhile";
  return {};
}

void job_results_t::goBeside(const std::string& hindrance) {
  const std::string beside = freeNameBeside(named_, "results");
  failureMessage(path_ + ": " + hindrance + ", so the results go into " + beside);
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
