// Sets of places on a grid against a map of every single place.
#include <gtest/gtest.h>
#include <map>
#include <random>

#include "geometry/coordinate.h"
#include "geometry/print.h"
#include "router/search/regions/grid_rect_set.h"
#include "support/test_seed.h"

namespace kavit {
namespace {

// Keeps a grid_rect_set_t and a plain map of places side by side. A test applies the same cut to
// both and compares them through placesOfSet. The parameter is the grid step, and the field is 30
// steps wide.
class GridRects : public testing::TestWithParam<coord_t> {
 protected:
  const coord_t grid = GetParam();
  const coord_t size = 30 * grid;
  std::mt19937 random{testSeed(3)};
  grid_rect_set_t set;
  std::map<std::pair<coord_t, coord_t>, int32_t> prices;  // of the places that are left

  coord_t upTo(coord_t limit) { return static_cast<coord_t>(random() % (unsigned(limit) + 1)); }
  // Corners may lie one step outside the field and off the grid, so cuts also hang over its edge.
  // A side may have length 0, and such a box has no place inside.
  box_t anyBox(coord_t largest) {
    const point_t corner{upTo(size) - grid, upTo(size) - grid};
    return {corner, {corner.x + upTo(largest), corner.y + upTo(largest)}};
  }
  // The box is open: a place on its border stays untouched. With a step of 7, a box from 7 to 21
  // reaches just the places at 14. The visitor may change the price, and a place goes when it
  // returns false.
  template <class Visitor>
  void forEachPlaceIn(const box_t& open, Visitor&& visit) {
    for (auto place = prices.begin(); place != prices.end();) {
      const auto [x, y] = place->first;
      const bool inside = open.ll.x < x && x < open.ur.x && open.ll.y < y && y < open.ur.y;
      if (inside && !visit(point_t{x, y}, place->second))
        place = prices.erase(place);
      else
        ++place;
    }
  }

  std::map<std::pair<coord_t, coord_t>, int32_t> placesOfSet() const {
    std::map<std::pair<coord_t, coord_t>, int32_t> places;
    for (const grid_rect_t& rect : set.rects())
      for (coord_t x = rect.box.ll.x; x <= rect.box.ur.x; x += grid)
        for (coord_t y = rect.box.ll.y; y <= rect.box.ur.y; y += grid) {
          // Rectangles of the set may overlap. A place then has the lowest price among those that
          // cover it.
          const auto [place, isNew] = places.try_emplace({x, y}, rect.price);
          if (!isNew) place->second = std::min(place->second, rect.price);
        }
    return places;
  }
};

TEST_P(GridRects, HoldWhatEveryCutLeaves) {
  for (int round = 0; round < 20; ++round) {
    set.reset(grid);
    prices.clear();
    // Unlike the cuts, the added box includes its border. With a step of 7 it spans 1 to 210 in x
    // and 1 to 209 in y, so the last places are 210 and 203. That is why the loops below use <=
    // for x and < for y.
    set.add({{1, 1}, {size, size - 1}});
    for (coord_t x = grid; x <= size; x += grid)
      for (coord_t y = grid; y < size; y += grid) prices[{x, y}] = 0;
    for (int cut = 0; cut < 40; ++cut) {
      const box_t box = anyBox(6 * grid), kept = anyBox(6 * grid);
      const int32_t price = static_cast<int32_t>(random() % 3 + 1);
      // Two of the four values lead to the plain cut, so it comes about as often as the other two
      // together.
      switch (random() % 4) {
        case 0:
          set.raise(box, 1, price);
          // A raise keeps the higher price: 2 raised to 1 stays 2. The comma makes the visitor
          // return true, so no place is lost.
          forEachPlaceIn(box, [&](point_t, int32_t& p) { return p = std::max(p, price), true; });
          break;
        case 1:
          set.subtract(box, kept);
          forEachPlaceIn(box, [&](point_t at, int32_t&) { return pointInBox(at, kept); });
          break;
        default:
          set.subtract(box);
          forEachPlaceIn(box, [](point_t, int32_t&) { return false; });
      }
      ASSERT_EQ(placesOfSet(), prices) << "round " << round << ", cut " << cut;
    }
    // A rectangle inside another one that is no worse in price and level would add nothing, so the
    // set must not hold one.
    for (const grid_rect_t& a : set.rects())
      for (const grid_rect_t& b : set.rects())
        EXPECT_FALSE(&a != &b && boxContains(a.box, b.box) && a.price <= b.price && a.level <= b.level);
  }
}

INSTANTIATE_TEST_SUITE_P(Grids, GridRects, testing::Values(1, 7, 100));

TEST(GridRects, APartTakenAwayLeavesTheRestInPiecesWithoutOverlaps) {
  const box_t all{{0, 0}, {9, 9}};
  for (const box_t& taken : {box_t{{3, 2}, {5, 7}}, box_t{{0, 0}, {9, 4}}, box_t{{4, 9}, {4, 9}}, all}) {
    int places = 0;
    // Boxes include their borders here, hence the + 1 in the counts. The first cut takes 3 * 6 =
    // 18 of the 100 places and leaves 82. An overlap would count places twice and a gap would lose
    // some. When the whole is taken, just empty pieces may remain.
    for (const box_t& piece : rectDifference(taken, all, 1)) {
      if (isEmptyBox(piece)) continue;
      EXPECT_TRUE(boxContains(all, piece));
      EXPECT_FALSE(boxesOverlap(piece, taken));
      places += (piece.ur.x - piece.ll.x + 1) * (piece.ur.y - piece.ll.y + 1);
    }
    const int takenPlaces = (taken.ur.x - taken.ll.x + 1) * (taken.ur.y - taken.ll.y + 1);
    EXPECT_EQ(places + takenPlaces, 100) << testing::PrintToString(taken);
  }
}

}  // namespace
}  // namespace kavit
