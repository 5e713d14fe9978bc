/*
 * Ends every request for mitring with a fatal error.
 */
#include "tools/mitre.h"

#include "runtime/failure.h"

namespace kavit {

void mitreSelectedNets(push_engine_t&) {
  fatalError(PROGRAM_FAILURE, "This build cannot mitre tracks yet.");
}

}  // namespace kavit
