/*
 * Checks the geometry that the region search rests on, with small cases that can be worked out by
 * hand. First comes whether a track on a grid fits into a box and how far a box may grow, then the
 * joining of free rectangles, then the cutting and widening of strips. The tests call plain
 * functions on local values and share no board, so their order does not matter.
 */
#include "router/search/regions/rectangles.h"

#include <gtest/gtest.h>

#include "router/search/regions/free_extent.h"
#include "router/search/regions/free_rect_set.h"

namespace kavit {
namespace {

TEST(Rectangles, ATrackFitsWhereAGridLineKeepsTheMarginOnBothSides) {
  const box_t box{{5, 0}, {35, 1000}};
  // With margin 15 the line x = 20 is the one multiple of 10 that keeps 15 from both 5 and 35.
  // Margin 16 leaves none, so top and bottom drop out.
  for (const auto& [margin, fitting] : {std::pair{15, LEFT_RIGHT | BOTTOM_TOP}, {16, int{LEFT_RIGHT}}})
    EXPECT_EQ(fittingSides(box, ALL_SIDES, 10, margin), fitting) << margin;
  EXPECT_EQ(fittingSides(box, TOP | LEFT, 10, 15), TOP | LEFT);
  EXPECT_FALSE(rectFitsGrid({{1, 0}, {9, 1000}}, TOP, 10, 0));  // between two grid lines
}

TEST(FreeExtent, ReachesAcrossTheWholeRange) {
  const box_t start{{MINCOORD, 0}, {MINCOORD + 10, 10}}, limit{{MINCOORD, 0}, {MAXCOORD, 10}};
  EXPECT_EQ(growUntilObstacles(start, limit, RIGHT, 0, 10, [](const box_t&, auto&&) {}), limit);
}

free_rect_t rect(const box_t& box, int sides, int level = 0, int32_t price = 0) {
  return {level, price, box, 1, static_cast<uint8_t>(sides)};
}

TEST(FreeRects, JoinOnlyWhereTheOpenSidesStayWhatTheyAre) {
  const free_rect_t top = rect({{0, 100}, {50, 100}}, TOP), right = rect({{50, 0}, {50, 100}}, RIGHT);
  struct {
    const char* name;
    free_rect_t first, second;
    // When set, rectangles of different levels join too, and the result takes the higher level and
    // the higher price separately: 2/5 and 1/7 give 2/7.
    bool anyLevel;
    // Bit mask of corners that may not be joined around; bit 2 is the one at (50, 100) here.
    int corners;
    std::vector<free_rect_t> result;
  } const cases[] = {
      {"side by side", top, rect({{50, 100}, {90, 100}}, TOP), false, 0, {rect({{0, 100}, {90, 100}}, TOP)}},
      {"apart", top, rect({{51, 100}, {90, 100}}, TOP), false, 0, {top, rect({{51, 100}, {90, 100}}, TOP)}},
      {"around a corner", top, right, false, 0, {rect({{0, 0}, {50, 100}}, TOP | RIGHT)}},
      {"around a forbidden corner", top, right, false, 1 << 2, {top, right}},
      {"not as wide as the other side needs",
       top,
       rect({{70, 0}, {70, 100}}, RIGHT),
       false,
       0,
       {top, rect({{70, 0}, {70, 100}}, RIGHT)}},
      {"levels apart",
       top,
       rect({{50, 100}, {90, 100}}, TOP, 1, 7),
       false,
       0,
       {top, rect({{50, 100}, {90, 100}}, TOP, 1, 7)}},
      {"the dearer level counts",
       rect({{0, 100}, {50, 100}}, TOP, 2, 5),
       rect({{50, 100}, {90, 100}}, TOP, 1, 7),
       true,
       0,
       {rect({{0, 100}, {90, 100}}, TOP, 2, 7)}},
      {"without an open side", top, rect({{0, 0}, {50, 100}}, 0), true, 0, {top}},
  };
  for (const auto& c : cases) {
    free_rects_t rects;
    addRectMerged(rects, c.first, c.anyLevel, c.corners);
    addRectMerged(rects, c.second, c.anyLevel, c.corners);
    EXPECT_TRUE(rects == c.result) << c.name;
  }
}

std::string text(const strip_t& strip) {
  std::string all;
  for (const strip_cell_t& cell : strip)
    all += std::to_string(cell.from) + "-" + std::to_string(cell.to) + ":" + std::to_string(cell.level) +
           "/" + std::to_string(cell.price) + " ";
  return all;
}

TEST(Strip, IsCutAtItsObstaclesAndCoveredFromEndToEnd) {
  strip_t strip;
  cutStripByObstacles(strip, 0, 100, {});
  EXPECT_EQ(text(strip), "0-100:0/0 ");
  // From 70 to 80 two obstacles of level 1 overlap, and price 7 beats 5. The last one starts at
  // the strip's end and adds nothing.
  cutStripByObstacles(strip, 0, 100, {{20, 80, 1, 5}, {40, 60, 3, 9}, {70, 120, 1, 7}, {100, 130, 3, 9}});
  EXPECT_EQ(text(strip), "0-20:0/0 20-40:1/5 40-60:3/9 60-70:1/5 70-80:1/7 80-100:1/7 ");
}

TEST(Strip, NarrowCellsBorrowFromTheirNeighboursAtTheHigherPrice) {
  strip_t strip{{0, 100, 0, 0}, {100, 110, 1, 5}, {110, 115, 0, 0}, {115, 200, 3, 9}, {200, 219, 0, 0}};
  // Both cells at 1/5 come out 22 wide. The one from 200 to 219 is narrower and has only a blocked
  // neighbour to borrow from, so it goes.
  normaliseStrip(strip, 1, 10);
  // The free cell stays free for others, and nothing reaches over the blocked one.
  EXPECT_EQ(text(strip), "0-100:0/0 88-110:1/5 93-115:1/5 ");
}

}  // namespace
}  // namespace kavit
