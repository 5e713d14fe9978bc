// The clock of the route reports: processor time used by the program, in hundredths of a second.
#pragma once

#include <cstdint>
#include <ctime>

namespace kavit {

inline int64_t cpuCentiseconds() {
  return static_cast<int64_t>(std::clock()) / (CLOCKS_PER_SEC / 100);
}

}  // namespace kavit
