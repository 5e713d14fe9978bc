/*
 * Checks push_profile_t and smoothestBetween against simple models that keep one level for each
 * unit of length. Random steps are applied to the profile and, where the result can be worked out
 * directly, to the model as well. levelsOf turns the cells of a profile into the same form, so
 * that the two can be compared. Fixed cases cover a profile of a single point and the choice of a
 * level on the grid.
 */
#include "push/push_profile.h"

#include <gtest/gtest.h>
#include <random>

#include "support/test_seed.h"

namespace kavit {
namespace {

constexpr int LENGTH = 12;

// A cell holds from its coordinate to that of the next one, and the last cell to LENGTH. Each
// resize fills only the new places, so cells at 0 with level 5 and at 4 with level 2 give four
// fives and eight twos. The coordinates have to ascend, or resize would cut off what is there.
std::vector<coord_t> levelsOf(const std::vector<profile_cell_t>& cells) {
  std::vector<coord_t> levels;
  for (size_t i = 0; i < cells.size(); ++i)
    levels.resize(static_cast<size_t>(i + 1 < cells.size() ? cells[i + 1].coordinate : LENGTH),
                  cells[i].level);
  return levels;
}

TEST(PushProfile, LowersAndRaisesWhereRangesOverlap) {
  std::mt19937 random(testSeed(1));
  const auto number = [&](int from, int to) {
    return from + static_cast<int>(random() % static_cast<unsigned>(to - from + 1));
  };
  for (int round = 0; round < 300; ++round) {
    push_profile_t profile;
    profile.reset(0, LENGTH, 5);
    std::vector<coord_t> expected(LENGTH, 5);
    for (int step = 0; step < 12; ++step) {
      // Ranges may begin before the profile and end after it, and lo may equal hi, which is an
      // empty range that changes nothing.
      const coord_t lo = number(-3, LENGTH), hi = number(lo, LENGTH + 3), level = number(0, 10),
                    limit = number(0, 10);
      const bool lower = number(0, 1);
      lower ? profile.lower(lo, hi, level, limit) : profile.raise(lo, hi, level, limit);
      for (int i = std::max(lo, 0); i < std::min(hi, LENGTH); ++i) {
        coord_t& at = expected[static_cast<size_t>(i)];
        // The limit stops a change but never turns it round. Lowering 5 to level 1 with limit 3
        // gives 3, and with limit 8 it stays 5.
        at = lower ? std::min(at, std::max(level, limit)) : std::max(at, std::min(level, limit));
      }
      ASSERT_EQ(levelsOf(profile.cells), expected);
    }
  }
}

// What stands at one point is reached on the border of a range, too.
TEST(PushProfile, OfAPointHasOneLevel) {
  push_profile_t profile;
  profile.reset(7, 7, 5);
  // The range starts beyond 7 and misses the point. The next two have 7 as their first and last
  // border and both count, with the limit deciding: 2 instead of 1, then 8 instead of 9.
  profile.lower(8, 20, 1, 0);
  EXPECT_EQ(profile.headLevel(), 5);
  profile.lower(7, 20, 1, 2);
  EXPECT_EQ(profile.headLevel(), 2);
  profile.raise(0, 7, 9, 8);
  EXPECT_EQ(profile.headLevel(), 8);
}

// The fewest pieces that lie between two skylines, counted piece by piece.
size_t fewestPieces(const std::vector<coord_t>& least, const std::vector<coord_t>& most) {
  // pieces[end] is the fewest for the first end units. One level can serve from begin to end if
  // the highest of the lower limits there is no higher than the lowest of the upper ones. LENGTH
  // is a safe start, as one piece for each unit is the most that is needed.
  std::vector<size_t> pieces(LENGTH + 1, 0);
  for (size_t end = 1; end <= LENGTH; ++end) {
    pieces[end] = LENGTH;
    coord_t low = MINCOORD, high = MAXCOORD;
    for (size_t begin = end; begin-- > 0;) {
      low = std::max(low, least[begin]);
      high = std::min(high, most[begin]);
      if (low <= high) pieces[end] = std::min(pieces[end], pieces[begin] + 1);
    }
  }
  return pieces[LENGTH];
}

TEST(PushProfile, RunsBetweenTwoLimitsWithTheFewestSteps) {
  std::mt19937 random(testSeed(2));
  for (int round = 0; round < 500; ++round) {
    push_profile_t least, most;
    least.reset(0, LENGTH, 0);
    most.reset(0, LENGTH, 20);
    for (int step = 0; step < 5; ++step) {
      const coord_t lo = static_cast<coord_t>(random() % LENGTH),
                    hi = lo + 1 + static_cast<coord_t>(random() % 5);
      const coord_t level = static_cast<coord_t>(random() % 20);
      if (random() % 2)
        most.lower(lo, hi, level, least.highest());
      else
        least.raise(lo, hi, level, most.lowest());
    }
    const std::vector<coord_t> low = levelsOf(least.cells), high = levelsOf(most.cells);
    const std::vector<profile_cell_t> way = smoothestBetween(least, most, 10, 1);
    const std::vector<coord_t> levels = levelsOf(way);
    for (size_t i = 0; i < LENGTH; ++i) {
      ASSERT_LE(low[i], levels[i]);
      ASSERT_LE(levels[i], high[i]);
    }
    ASSERT_EQ(way.size(), fewestPieces(low, high));
  }
}

TEST(PushProfile, StaysNearItsPlaceOnTheGrid) {
  struct case_t {
    coord_t least, most, position, expected;
  };
  // The nearest multiple of ten is taken, with 35 going up to 40, if it lies between the limits.
  // Between 32 and 38 there is none, so 35 stays, and 37 stays under a limit of 38 because 40 is
  // out of reach. A position outside the limits goes to the nearer one.
  for (const case_t& c : {case_t{0, 100, 33, 30},
                          {0, 100, 37, 40},
                          {0, 100, 35, 40},
                          {32, 38, 35, 35},
                          {0, 38, 37, 37},
                          {0, 38, 33, 30},
                          {50, 100, 33, 50},
                          {0, 30, 33, 30}}) {
    push_profile_t least, most;
    least.reset(0, LENGTH, c.least);
    most.reset(0, LENGTH, c.most);
    EXPECT_EQ(smoothestBetween(least, most, c.position, 10).front().level, c.expected)
        << c.least << " " << c.most << " " << c.position;
  }
}

}  // namespace
}  // namespace kavit
