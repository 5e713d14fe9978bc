// bulkrun: routes layouts in batches, by typed commands and by strategy files.
#include "bulkrun/windows/main_window.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"
#include "uif/uif.h"

int main(int argc, char** argv) {
  using namespace kavit;
  try {
    installSignalHandlers();
    handleHangUp();
    require(setEnvironmentDefault("vmr_programs", programsDirectory()));
    MIOinit("kavit");  // for what is told of a layout
    UIFinit("bulkrun", "", "", argc, argv);
    for (int i = 1; i < argc; ++i) errorLine(std::string(argv[i]) + " on the command line is passed over");
    bulkrun::main_window_t(programsDirectory()).run();
    UIFquit();
    return 0;
  } catch (...) {
    return reportFailure();
  }
}
