// Why the crosstalk check passes over something, for whoever starts the program with -d.
#pragma once

#include <cstdarg>
#include <cstdio>

#include "runtime/formatted.h"
#include "runtime/log.h"
#include "runtime/program_options.h"

namespace kavit {

__attribute__((format(printf, 1, 2))) inline void xtalkTrace(const char* format, ...) {
  if (programOptions().traceLetter == 'N') return;
  va_list values;
  va_start(values, format);
  logFprintf(stderr, "HCT:%s\n", formattedList(format, values).c_str());
  va_end(values);
}

}  // namespace kavit
