/*
 * Closes the via grid around an outline with boxes. For each row of grid lines, rows_t keeps the
 * leftmost and rightmost x that come within the distance of a line; all between them counts as
 * closed, the inside of the outline and its notches too. A line adds a disc at its start and the
 * two borders beside it, so the outline has to be closed. Boxes are made once all lines are in.
 */
#include "router/search/vias/outline_keep_outs.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "geometry/edge.h"
#include "geometry/grid.h"

namespace kavit {

namespace {

constexpr int MOST_ROWS = 32;  // on finer grids a row takes several lines
// In a full circle each of 16 chords spans 22.5 degrees, and the arc rises 1 - cos(11.25 degrees)
// = 0.0192 of the radius above it. With 8 chords it would be 0.076, so ARC_BEYOND_CHORD depends on
// this number.
constexpr int CHORDS_OF_ARC = 16;
constexpr double ARC_BEYOND_CHORD = 0.02;  // of its radius, at most

// How far what is near to some lines reaches to the left and right, in each row of a grid.
class rows_t {
 public:
  rows_t(const box_t& reach, coord_t grid) : grid_(grid), first_(gridAbove(reach.ll.y, grid)) {
    const int lines = (gridBelow(reach.ur.y, grid) - first_) / grid + 1;
    // For 100 lines a row takes 4 of them, and 25 of the 32 rows are used.
    height_ = std::max((lines + MOST_ROWS - 1) / MOST_ROWS, 1) * grid;
    left_.fill(MAXCOORD);
    right_.fill(MINCOORD);
  }

  // Without what is near to its end: that is the start of the next line.
  void addLine(point_t from, point_t to, double distance) {
    const int last = rowOf(from.y + distance);
    for (int row = rowOf(from.y - distance); row <= last; ++row) {
      // Measured at the y of the row nearest to the start, where the disc is widest: with distance
      // 50 and dy 30 it reaches 40 to each side.
      const double dy = std::clamp(from.y, bottomOf(row), topOf(row)) - from.y;
      if (std::abs(dy) >= distance) continue;
      const double dx = std::sqrt(distance * distance - dy * dy);
      add(row, from.x - dx);
      add(row, from.x + dx);
    }
    // The discs at both ends reach as far as the borders of a level line, and addBorder would
    // divide by zero.
    if (from.y == to.y) return;
    const double dx = to.x - from.x, dy = to.y - from.y, scale = distance / std::sqrt(dx * dx + dy * dy);
    for (const double side : {-scale, scale}) addBorder(from.x + side * dy, from.y - side * dx, dx, dy);
  }

  void appendTo(std::vector<box_t>& keepOuts) const {
    const size_t before = keepOuts.size();
    for (int row = 0; row < MOST_ROWS; ++row) {
      const auto at = static_cast<size_t>(row);
      // Rows that nothing touched still have MAXCOORD on the left and MINCOORD on the right.
      if (left_[at] >= right_[at]) continue;
      const box_t box{{gridBelow(static_cast<coord_t>(std::floor(left_[at])), grid_), bottomOf(row) - grid_},
                      {gridAbove(static_cast<coord_t>(std::ceil(right_[at])), grid_), topOf(row) + grid_}};
      if (keepOuts.size() > before && keepOuts.back().ll.x == box.ll.x && keepOuts.back().ur.x == box.ur.x)
        keepOuts.back().ur.y = box.ur.y;
      else
        keepOuts.push_back(box);
    }
  }

 private:
  coord_t bottomOf(int row) const { return first_ + row * height_; }
  coord_t topOf(int row) const { return bottomOf(row + 1) - grid_; }
  int rowOf(double y) const { return std::clamp(static_cast<int>((y - first_) / height_), 0, MOST_ROWS - 1); }

  void add(int row, double x) {
    const auto at = static_cast<size_t>(row);
    left_[at] = std::min(left_[at], x);
    right_[at] = std::max(right_[at], x);
  }
  void addBorder(double x, double y, double dx, double dy) {
    const double low = std::min(y, y + dy), high = std::max(y, y + dy);
    // The first and last line of a row are enough: x runs one way along a border, and its ends lie
    // on the discs.
    for (int row = rowOf(low), last = rowOf(high); row <= last; ++row)
      for (const coord_t line : {bottomOf(row), topOf(row)})
        if (low <= line && line <= high) add(row, x + (line - y) * dx / dy);
  }

  coord_t grid_, first_, height_;
  std::array<double, MOST_ROWS> left_, right_;
};

}  // namespace

void addOutlineKeepOuts(const outline_t& outline, point_t position, coord_t distance, coord_t grid,
                        std::vector<box_t>& keepOuts) {
  const auto placed = [&](point_t p) { return point_t{p.x + position.x, p.y + position.y}; };
  const box_t box = edgesBox(outline);
  // Only the y of this box matters to the rows, so x is not widened.
  rows_t rows({placed({box.ll.x, box.ll.y - distance}), placed({box.ur.x, box.ur.y + distance})},
              std::max(grid, 1));
  for (const edge_t& edge : outline) {
    if (!edge.isArc()) {
      rows.addLine(placed(edge.start), placed(edge.end), distance);
      continue;
    }
    const arc_t arc = arcFromSegment(edge);
    const auto along = [&](int chord) {
      return placed(pointAlongArc(arc, double{1} * chord / CHORDS_OF_ARC));
    };
    for (int chord = 0; chord < CHORDS_OF_ARC; ++chord)
      rows.addLine(along(chord), along(chord + 1), distance + ARC_BEYOND_CHORD * edgeRadius(edge));
  }
  rows.appendTo(keepOuts);
}

}  // namespace kavit
