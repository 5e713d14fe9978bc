/*
 * Makes the display package's heap on first use, and turns damage found in it into a reported
 * error that ends the program.
 */
#include "display/state/pool.h"

#include "display/calls/control.h"
#include "display/diagnostics/errors.h"
#include "runtime/failures/failure.h"

namespace kavit::display {

private_pool_t& dspPool() {
  static private_pool_t pool("dsp", dspbotch);
  return pool;
}

void dspbotch(const char* text) {
  dspReportError(dsp_error_t::poolDamaged, text, "dspmalloc/dspbotch");
  dspSetCallTrace(0, nullptr);
  programFailure();
}

}  // namespace kavit::display
