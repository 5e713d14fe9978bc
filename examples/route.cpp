// What `make route` runs: `kavit -rcf` without the editor, which builds in half the time.
#include <cstdio>
#include <memory>

#include "batch/batch_job.h"
#include "runtime/failures/exit_cleanup.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"

int main(int argc, char** argv) {
  using namespace kavit;
  if (argc != 5) {
    std::fputs("usage: route <control> <design> <results> <status>\n", stderr);
    return 1;
  }
  installSignalHandlers();
  const batch_files_t files = {argv[1], argv[2], argv[3], argv[4]};
  const std::unique_ptr<user_interface_t> statusRecords = batchUserInterface(files);
  const user_interface_scope_t scope(*statusRecords);
  try {
    runBatchJob(files);
    return 0;
  } catch (...) {
    const int status = reportFailure();
    exitCleanup();
    return status;
  }
}
