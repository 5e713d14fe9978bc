/*
 * Puts stretches and rectangles of different prices together until a track fits through them. A
 * new rectangle swallows the neighbours it can be joined with and goes to the end of the caller's
 * list. Strips take two steps in a fixed order: cutStripByObstacles leaves sorted cells without
 * gaps, which normaliseStrip relies on, while what that one leaves may overlap and be out of
 * order. Level and price are joined by their maximum, so joining makes nothing cheaper.
 */
#include "router/search/regions/free_rect_set.h"

#include <algorithm>

#include "geometry/coordinate.h"
#include "router/search/regions/rectangles.h"

namespace kavit {

namespace {

// Whether a side of a cell lies on the border of the joined box, and runs along all of it.
bool isOnBorder(const free_rect_t& cell, const box_t& joined, int side) {
  return sideOf(cell.box, side) == sideOf(joined, side);
}
bool coversSide(const free_rect_t& cell, const box_t& joined, int side) {
  const int low = side % 2 == 0 ? 1 : 0;
  return sideOf(cell.box, low) == sideOf(joined, low) && sideOf(cell.box, low + 2) == sideOf(joined, low + 2);
}

bool canJoin(const free_rect_t& a, const free_rect_t& b, const box_t& joined, int corners) {
  const int sides = a.sides | b.sides;
  for (int side = 0; side < 4; ++side) {
    const int bit = sideBit(side);
    const bool ofA = a.sides & bit, ofB = b.sides & bit;
    if ((ofA && !isOnBorder(a, joined, side)) || (ofB && !isOnBorder(b, joined, side))) return false;
    if (ofA != ofB && !coversSide(ofA ? a : b, joined, side)) return false;
    // A corner has the number of the side before it: 0 lies between left and bottom, 3 between top
    // and left.
    const int corner = bit | sideBit((side + 1) & 3);
    if ((corners & bit) && (sides & corner) == corner) return false;
  }
  return true;
}

}  // namespace

void addRectMerged(free_rects_t& rects, free_rect_t rect, bool anyLevel, int corners) {
  if (rect.sides == 0) return;
  // Backwards, so that erasing only moves entries already looked at. The remaining ones are
  // compared with the grown box.
  for (size_t i = rects.size(); i-- > 0;) {
    const free_rect_t& other = rects[i];
    if (other.layer != rect.layer || (!anyLevel && other.level != rect.level) ||
        !boxesOverlap(other.box, rect.box))
      continue;
    box_t joined = rect.box;
    extendBoxByBox(other.box, joined);
    if (!canJoin(rect, other, joined, corners)) continue;
    rect.box = joined;
    rect.sides |= other.sides;
    rect.level = std::max(rect.level, other.level);
    rect.price = std::max(rect.price, other.price);
    rects.erase(rects.begin() + static_cast<std::ptrdiff_t>(i));
  }
  rects.push_back(rect);
}

void cutStripByObstacles(strip_t& strip, coord_t from, coord_t to, const strip_t& obstacles) {
  strip.assign(1, {from, to});
  for (const strip_cell_t& obstacle : obstacles) {
    const coord_t low = std::max(obstacle.from, from), high = std::min(obstacle.to, to);
    if (low >= high) continue;
    // Cells begin where the obstacle does, and where it ends.
    for (const coord_t cut : {low, high}) {
      // The first cell that ends beyond the cut. If it does not begin before the cut, the border
      // is there already. A range 0..100 with an obstacle 20..50 becomes 0..20, 20..50 and
      // 50..100.
      const auto cell = std::partition_point(strip.begin(), strip.end(),
                                             [&](const strip_cell_t& c) { return c.to <= cut; });
      if (cell == strip.end() || cell->from >= cut) continue;
      strip_cell_t first = *cell;
      first.to = cell->from = cut;
      strip.insert(cell, first);
    }
    for (strip_cell_t& cell : strip) {
      if (cell.from < low || cell.to > high) continue;
      cell.level = std::max(cell.level, obstacle.level);
      cell.price = std::max(cell.price, obstacle.price);
    }
  }
}

void normaliseStrip(strip_t& strip, coord_t grid, coord_t margin) {
  size_t kept = 0;
  for (const strip_cell_t& cell : strip) {
    strip_cell_t* before = kept > 0 ? &strip[kept - 1] : nullptr;
    if (before && before->to == cell.from && before->level == cell.level && before->price == cell.price)
      before->to = cell.to;
    else
      strip[kept++] = cell;
  }
  strip.resize(kept);

  // Every place for a track covers neighbouring cells. The cheapest way to use a narrow cell begins at one of
  // its ends; the neighbours stay as they are for others.
  const auto fits = [&](const strip_cell_t& c) { return rangeFitsGrid(c.from, c.to, grid, margin); };
  // Widened cells are appended behind this count, so they are neither widened again nor taken for
  // neighbours.
  const size_t cells = strip.size();
  for (size_t i = 0; i < cells; ++i) {
    if (strip[i].level >= BLOCKED || fits(strip[i])) continue;
    for (const int step : {1, -1}) {
      strip_cell_t wide = strip[i];
      // From the first cell, a step of -1 wraps j to a huge index, which ends the loop. With
      // margin 5 and grid 10, a cell 12..18 beside one of 18..60 is widened to 12..42.
      for (size_t j = i + static_cast<size_t>(step); j < cells && strip[j].level < BLOCKED && !fits(wide);
           j += static_cast<size_t>(step)) {
        wide.level = std::max(wide.level, strip[j].level);
        wide.price = std::max(wide.price, strip[j].price);
        // No more than it takes: a track's width on the grid.
        const int64_t enough = int64_t{2} * margin + 2 * std::max(grid, 0);
        if (step > 0)
          wide.to = static_cast<coord_t>(
              std::min<int64_t>(strip[j].to, std::max<int64_t>(wide.to, wide.from + enough)));
        else
          wide.from = static_cast<coord_t>(
              std::max<int64_t>(strip[j].from, std::min<int64_t>(wide.from, wide.to - enough)));
      }
      if (fits(wide)) strip.push_back(wide);
    }
  }
  // Dropped last, because narrow cells serve as neighbours and blocked ones as barriers in the
  // loop above.
  std::erase_if(strip, [&](const strip_cell_t& c) { return c.level >= BLOCKED || !fits(c); });
}

}  // namespace kavit
