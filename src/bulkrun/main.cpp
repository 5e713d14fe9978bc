// bulkrun: routes layouts in batches, by typed commands and by strategy files.
#include "bulkrun/windows/main_window.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/system/environment.h"
#include "uif/uif.h"

int main(int argc, char** argv) {
  using namespace kavit;
  try {
    installSignalHandlers();
    handleHangUp();
    require(setEnvironmentDefault("vmr_programs", programsDirectory()));
    UIFinit("bulkrun", "", "", argc, argv);
    bulkrun::main_window_t(programsDirectory()).run();
    UIFquit();
    return 0;
  } catch (...) {
    return reportFailure();
  }
}
