#include "runtime/program/program_options.h"

namespace kavit {

namespace {
program_options_t current;
}

const program_options_t& programOptions() {
  return current;
}

void setProgramOptions(const program_options_t& options) {
  current = options;
}

}  // namespace kavit
