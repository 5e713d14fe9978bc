// The clock of status files: time that has gone by, whatever the processor did meanwhile.
#pragma once

#include <chrono>
#include <cstdint>

namespace kavit {

inline int64_t elapsedCentiseconds() {
  using centiseconds_t = std::chrono::duration<int64_t, std::centi>;
  return std::chrono::duration_cast<centiseconds_t>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}
inline int64_t tenthsSince(int64_t start, int64_t now = elapsedCentiseconds()) {
  return (now - start) / 10;
}

}  // namespace kavit
