/*
 * Compares the pairs reported by near_boxes_t with those found by testing each box against each
 * other one, on random boxes.
 */
#include "geometry/near_boxes.h"

#include <gtest/gtest.h>
#include <random>

#include "support/test_seed.h"

namespace kavit {
namespace {

TEST(NearBoxes, AreThoseThatAComparisonOfAllWithAllFinds) {
  std::minstd_rand random{testSeed(1)};
  const auto someBoxes = [&](size_t count) {
    std::vector<box_t> boxes;
    for (size_t i = 0; i < count; ++i) {
      const auto below = [&](int limit) { return static_cast<coord_t>(random() % limit); };
      const point_t from{below(10000), below(10000)};
      // Every fiftieth box may be up to 9000 wide, so that boxes of very different extent mix.
      const bool isLong = i % 50 == 0;
      boxes.push_back({from, {from.x + below(isLong ? 9000 : 200), from.y + below(200)}});
    }
    return boxes;
  };
  const std::vector<box_t> boxes = someBoxes(700), others = someBoxes(900);
  std::vector<std::vector<size_t>> found(boxes.size()), expected(boxes.size());
  near_boxes_t(boxes, others, [&](size_t box, size_t other) { found[box].push_back(other); }).visitAll();
  for (size_t i = 0; i < boxes.size(); ++i)
    for (size_t j = 0; j < others.size(); ++j)
      if (boxesOverlap(boxes[i], others[j])) expected[i].push_back(j);
  // The lists are compared unsorted, so each box must receive its partners in ascending index
  // order, without duplicates.
  EXPECT_EQ(found, expected);
}

}  // namespace
}  // namespace kavit
