// Why the crosstalk check passes over something, for whoever starts the program with -d.
#pragma once

#include <cstdio>
#include <string>

#include "runtime/log.h"
#include "runtime/program_options.h"

namespace kavit {

inline void xtalkTrace(const std::string& line) {
  if (programOptions().traceLetter != 'N') logFprintf(stderr, "HCT:%s\n", line.c_str());
}

}  // namespace kavit
