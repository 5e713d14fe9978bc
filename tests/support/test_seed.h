// With what random tests begin: their own seed, always the same, plus another start for each
// --gtest_random_seed.
#pragma once

#include <gtest/gtest.h>

namespace kavit {

inline unsigned testSeed(unsigned own) {
  return own + 7919 * static_cast<unsigned>(GTEST_FLAG_GET(random_seed));
}

// Only then are enough cases of each kind certain.
inline bool beginsAsAlways() {
  return GTEST_FLAG_GET(random_seed) == 0;
}

}  // namespace kavit
