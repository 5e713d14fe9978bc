/*
 * Draws a collected path as lines or as a filled shape, and has its own row by row fill for long
 * or broken paths. vpFlushShape picks the way. vddFillTrapezoids cuts the path into contours,
 * turns these into edges sorted by their top, and moves down the visible rows with a list of the
 * edges that cross the current one. Between sorted crossings it fills every second interval, so
 * each row needs an even number of them; edgesOf sees to that.
 */
#include "device/drawing/shape_path.h"

#include <algorithm>
#include <span>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"

namespace kavit::device {

namespace {

using contour_t = std::span<const screen::pixel_t>;

// Negative sends every fill to fillPolygon, and 0 sends every one to vddFillTrapezoids. With 100,
// a path of 99 points still goes to fillPolygon.
int fillThreshold = 0;

struct edge_t {
  screen::pixel_t top, bottom;

  // The first column that is not left of the edge.
  int columnAt(int y) const {
    if (top.x == bottom.x) return top.x;
    const int64_t run = int64_t(bottom.x - top.x) * (y - top.y), rise = bottom.y - top.y;
    // Rounds up for both slopes, as integer division cuts towards zero. From (0, 0) to (10, 4),
    // row 1 lies at 2.5 and gives 3; towards (-10, 4) it lies at -2.5 and gives -2. Level edges
    // would divide by zero, so edgesOf leaves them out.
    return top.x + int(run > 0 ? (run + rise - 1) / rise : run / rise);
  }
};

// Each break is the index where the next contour starts: 10 points with breaks 4 and 7 give 0 to
// 3, 4 to 6 and 7 to 9. The contours only refer to path.points, which must not change while they
// are in use.
std::vector<contour_t> contoursOf(const shape_path_t& path) {
  std::vector<contour_t> contours;
  size_t first = 0;
  for (const size_t next : path.breaks) {
    contours.push_back(contour_t(path.points).subspan(first, next - first));
    first = next;
  }
  contours.push_back(contour_t(path.points).subspan(first));
  return contours;
}

// Gaps along a row do no harm: a clipped shape may be pieces that meet the border in the same row.
bool everyRowIsCrossedEvenly(const std::vector<contour_t>& contours) {
  std::vector<int> ends;
  for (const contour_t contour : contours)
    if (contour.front().y != contour.back().y) ends.insert(ends.end(), {contour.front().y, contour.back().y});
  std::ranges::sort(ends);
  // An open contour crosses the rows between its ends an odd number of times. Ends at 10, 50 and
  // 50, 10 sort into equal pairs, so the two contours make up for each other; a single one from 10
  // to 50 does not.
  for (size_t i = 0; i < ends.size(); i += 2)
    if (ends[i] != ends[i + 1]) return false;
  return true;
}

// Those that cross a visible row, topmost first.
std::vector<edge_t> edgesOf(const shape_path_t& path, const screen::pixel_box_t& visible) {
  std::vector<edge_t> edges;
  edges.reserve(path.points.size());
  const auto add = [&](screen::pixel_t a, screen::pixel_t b) {
    if (a.y > b.y) std::swap(a, b);
    if (a.y != b.y && b.y > visible.y && a.y < visible.bottom()) edges.push_back({a, b});
  };
  const std::vector<contour_t> contours = contoursOf(path);
  const bool needsClosing = !everyRowIsCrossedEvenly(contours);
  for (const contour_t contour : contours) {
    for (size_t i = 1; i < contour.size(); ++i) add(contour[i - 1], contour[i]);
    // Once one contour needs closing, all are closed, and each then crosses every row evenly by
    // itself.
    if (needsClosing) add(contour.back(), contour.front());
  }
  std::ranges::sort(edges, {}, [](const edge_t& edge) { return edge.top.y; });
  return edges;
}

}  // namespace

void vddFillTrapezoids(const screen::painter_t& painter, const shape_path_t& path) {
  if (path.points.size() < 3 || !painter.target) return;
  if (path.breaks.empty() && path.points.size() <= 8) return painter.fillPolygon(path.points);
  const screen::pixel_box_t visible = intersection(painter.clip, painter.target->box());
  const std::vector<edge_t> edges = edgesOf(path, visible);
  if (edges.empty()) return;

  std::vector<edge_t> active;
  std::vector<int> columns;
  auto waiting = edges.begin();
  // Edges that began above the visible part are all taken in at the first row.
  for (int y = std::max(waiting->top.y, visible.y); y < visible.bottom(); ++y) {
    for (; waiting != edges.end() && waiting->top.y <= y; ++waiting) active.push_back(*waiting);
    // An edge counts from its top row up to but not including its bottom row. Where one ends at
    // row 5 and the next begins there, row 5 is crossed once and the pairs stay in step.
    std::erase_if(active, [y](const edge_t& edge) { return edge.bottom.y <= y; });
    // An empty list alone is no reason to stop: a lower contour may still be waiting.
    if (active.empty() && waiting == edges.end()) break;
    columns.clear();
    for (const edge_t& edge : active) columns.push_back(edge.columnAt(y));
    std::ranges::sort(columns);
    for (size_t i = 1; i < columns.size(); i += 2) painter.fillRow(y, columns[i - 1], columns[i]);
  }
}

void vpSetFillThreshold(int points) {
  fillThreshold = points;
}

void vpFlushShape(const draw_state_t& state, shape_path_t& path) {
  if (path.points.size() < 2) return;
  if (!state.fillOpen)
    winDrawLines(path.points);
  else if (fillThreshold < 0 || std::ssize(path.points) < fillThreshold)
    vpPatternPainter(state).fillPolygon(path.points);
  else
    vddFillTrapezoids(vpPatternPainter(state), path);
  // The next piece goes on from the last point, so a line drawn in several flushes has no break.
  path.start(path.points.back());
}

}  // namespace kavit::device
