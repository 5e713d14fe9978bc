// A file of the display package (a trace, a dump, a report, saved segments) that closes itself.
#pragma once

#include <cstdio>
#include <memory>
#include <string>

#include "runtime/files/files.h"

namespace kavit::display {

struct file_closer_t {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using open_file_t = std::unique_ptr<std::FILE, file_closer_t>;

// Null when it cannot be opened.
inline open_file_t openFile(const std::string& name, const char* mode) {
  return open_file_t(portFopen(name, mode));
}

}  // namespace kavit::display
