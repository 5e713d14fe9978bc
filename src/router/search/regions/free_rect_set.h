// Stretches and rectangles of free space that carry a price: through some of them a route only gets by
// crossing other routing. Seeds, entries to targets and routes with errors are put together from them.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "geometry/types.h"

namespace kavit {

// 0 free, 1 and 2 taken by routing that can be crossed at a price, 3 blocked.
constexpr int BLOCKED = 3;

struct free_rect_t {
  int level = 0;
  int32_t price = 0;
  box_t box;
  layer_t layer = 0;
  uint8_t sides = 0;  // the open ones
  friend bool operator==(const free_rect_t&, const free_rect_t&) = default;
};
using free_rects_t = std::vector<free_rect_t>;  // newest last

// Adds a rectangle and joins it with those that touch it wherever the open sides stay what they are. What is
// joined takes the higher level and price. `corners`: bits 0 to 3 forbid to join around the lower left, lower
// right, upper right and upper left corner. Nothing happens without an open side.
void addRectMerged(free_rects_t& rects, free_rect_t rect, bool anyLevel, int corners = 0);

// --- Strips: stretches one after the other along a line ---

struct strip_cell_t {
  coord_t from, to;
  int level = 0;
  int32_t price = 0;
};
using strip_t = std::vector<strip_cell_t>;

// Cuts a range at its obstacles. The cells cover it from end to end; where obstacles overlap, the highest
// level and price count.
void cutStripByObstacles(strip_t& strip, coord_t from, coord_t to, const strip_t& obstacles);
// Joins neighbours of one level and price, and gives cells through which no grid line runs with the margin as
// much of their neighbours, at the higher level and price, as that takes. Blocked cells are dropped.
void normaliseStrip(strip_t& strip, coord_t grid, coord_t margin);

}  // namespace kavit
