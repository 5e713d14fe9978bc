// Why the crosstalk check passes over something, for whoever starts the program with -d.
#pragma once

#include <cstdarg>
#include <cstdio>

#include "runtime/program/log.h"
#include "runtime/program/program_options.h"
#include "runtime/text/formatted.h"

namespace kavit {

__attribute__((format(printf, 1, 2))) inline void xtalkTrace(const char* format, ...) {
  if (programOptions().traceLetter == 'N') return;
  va_list values;
  va_start(values, format);
  logFprintf(stderr, "HCT:%s\n", formattedList(format, values).c_str());
  va_end(values);
}

}  // namespace kavit
