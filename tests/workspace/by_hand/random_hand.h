// Somebody who works by hand at random, for tests that look at what is left behind. KAVIT_TEST_BOARD names a
// design to work on instead of the test's own.
#pragma once

#include <cstdlib>
#include <fstream>
#include <random>

#include "workspace/by_hand/hand_job.h"

namespace kavit {

struct random_hand_t : hand_job_t {
  std::mt19937 random{static_cast<unsigned>(GTEST_FLAG_GET(random_seed))};
  coord_t pitch = 0;

  int below(size_t count) { return static_cast<int>(random() % count); }
  template <class T>
  const T& oneOf(const std::vector<T>& things) {
    return things[random() % things.size()];
  }
  point_t near(point_t point) {
    return {point.x + (below(41) - 20) * pitch / 3, point.y + (below(41) - 20) * pitch / 3};
  }

  static std::string boardOr(const std::string& own) {
    const char* other = std::getenv("KAVIT_TEST_BOARD");
    if (!other) return own;
    std::ostringstream text;
    text << std::ifstream(other).rdbuf();
    return text.str();
  }

  // Pairs of nets that are too close somewhere.
  std::set<std::string> conflicts() {
    std::set<std::string> pairs;
    for (const auto& net : design.nets)
      for (item_t* item : itemsOf(*net))
        forEachConflict(design, *item, [&](const item_t& other) {
          pairs.insert(net->name() + " with " + other.net()->name());
          return false;
        });
    return pairs;
  }
};

}  // namespace kavit
