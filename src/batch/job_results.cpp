#include "batch/job_results.h"

#include <utility>

#include "design/design.h"
#include "design/file/write_design.h"

namespace kavit {

void job_results_t::save() {
  saved_as_fixed_t savedAsFixed;
  if (fixLetter_ == 'F') savedAsFixed = [](const net_t& net) { return net.selected; };
  writeRifFile(design_, path_, savedAsFixed);
  isSaved_ = true;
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
