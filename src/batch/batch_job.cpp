#include "batch/batch_job.h"

#include "runtime/failure.h"

namespace kavit {

std::unique_ptr<user_interface_t> batchUserInterface(const batch_files_t&) {
  return std::make_unique<user_interface_t>();
}

void rcfexec(const batch_files_t& files) {
  constexpr int NOT_BUILT = 1000;  // a code without a text of its own
  fatalError(NOT_BUILT, "This build cannot run batch jobs yet: " + files.design + " is left as it is.");
}

}  // namespace kavit
