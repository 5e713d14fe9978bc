/*
 * Turns circles into pixels in two ways. Disks and rings are painted in rows from tables of half
 * widths, which are computed once for each radius and kept. Outlines and arcs become points of a
 * shape path: a whole circle by turning one quarter four times, an arc by a walker that steps from
 * pixel to pixel. Disks without a palette, and disks and rings beyond their radius limits, go to
 * the painter's own ellipse.
 */
#include "device/drawing/circles.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "device/drawing/back_end.h"
#include "device/drawing/palette.h"
#include "device/viewports/driver_errors.h"

namespace kavit::device {

namespace {

using screen::pixel_t;

constexpr int diskRadiusLimit = 1280;  // from here on the painter's ellipse takes over
constexpr int ringRadiusLimit = 512;
constexpr int tracedRadiusLimit = 1 << 16;
constexpr int arcTolerance = 3;

// The midpoint circle from (0, radius) to (radius, 0).
std::vector<pixel_t> quarterCircle(int radius) {
  std::vector<pixel_t> points;
  int x = 0, y = radius;
  for (int error = 3 - 2 * radius; x < y; ++x) {
    points.push_back({x, y});
    error += error < 0 ? 4 * x + 6 : 4 * x + 10 - 4 * y--;
  }
  // The first octant is mirrored back across the diagonal, and a pixel on the diagonal is added
  // once. Radius 3 gives (0,3), (1,3), then (2,2), then (3,1), (3,0).
  size_t octant = points.size();
  if (x == y) points.push_back({x, y});
  while (octant-- > 0) points.push_back({points[octant].y, points[octant].x});
  return points;
}

// How far a disk reaches sideways in each row, from the centre's on. A board has few sizes, and many of each.
const std::vector<int16_t>& halfWidthsOf(int radius) {
  static std::array<std::vector<int16_t>, diskRadiusLimit> tables;
  std::vector<int16_t>& table = tables[radius];
  if (table.empty()) {
    table.resize(radius + 1);
    // Several points can share a row, and x grows along the quarter, so the last and widest one
    // stays: for radius 3, row 3 ends with 1 and row 0 with 3.
    for (const pixel_t point : quarterCircle(radius)) table[point.y] = int16_t(point.x);
  }
  return table;
}

bool isTooLargeToTrace(double radius) {
  if (radius < tracedRadiusLimit) return false;
  static bool reported = false;
  if (!std::exchange(reported, true)) vddReportError(VDD_ARC_OVERRUN, "vpgenarc");
  return true;
}

bool isNear(pixel_t a, pixel_t b, int tolerance) {
  return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance;
}

// Walks around a centre at the origin, always to the neighbour that is nearest to the circle through its
// first pixel.
class arc_walker_t {
 public:
  arc_walker_t(pixel_t start, bool clockwise) : at_(start), sense_(clockwise ? 1 : -1) {}

  pixel_t at() const { return at_; }
  // Positive while the pixel lies less than half a turn ahead.
  int64_t lead(pixel_t to) const { return sense_ * (int64_t(at_.x) * to.y - int64_t(at_.y) * to.x); }
  bool facesAs(pixel_t other) const { return int64_t(at_.x) * other.x + int64_t(at_.y) * other.y > 0; }

  void step() {
    // On an axis, the way that does not follow the tangent leads inwards.
    const int dx = at_.y != 0 ? -sense_ * signOf(at_.y) : -signOf(at_.x);
    const int dy = at_.x != 0 ? sense_ * signOf(at_.x) : -signOf(at_.y);
    // How much the squared distance from the centre changes. From (5,2) clockwise, with error 4, a
    // step in x alone gives 5, in y alone 9 and in both 0, so the walker goes to (4,3).
    const int changeX = 2 * at_.x * dx + 1, changeY = 2 * at_.y * dy + 1;
    const int errorX = std::abs(error_ + changeX), errorY = std::abs(error_ + changeY);
    const int errorBoth = std::abs(error_ + changeX + changeY);
    // On an axis a move straight inwards is ruled out, since it would make no progress around the
    // circle.
    const bool onlyX = at_.y != 0 && errorX <= errorY && errorX <= errorBoth;
    const bool onlyY = at_.x != 0 && !onlyX && errorY < errorX && errorY <= errorBoth;
    if (!onlyY) {
      at_.x += dx;
      error_ += changeX;
    }
    if (!onlyX) {
      at_.y += dy;
      error_ += changeY;
    }
  }

 private:
  static int signOf(int value) { return value < 0 ? -1 : 1; }

  pixel_t at_;
  int sense_;
  // Squared distance of the pixel from the centre, minus that of the first pixel.
  int error_ = 0;
};

// The pixels between the two ends.
void traceArc(shape_path_t& path, const pixel_arc_t& arc) {
  const pixel_t start{arc.start.x - arc.centre.x, arc.start.y - arc.centre.y};
  const pixel_t end{arc.end.x - arc.centre.x, arc.end.y - arc.centre.y};
  const double radius = std::hypot(start.x, start.y);
  // With an end on the centre there is no direction to follow. vpgenarc then still joins the ends
  // with a straight edge.
  if (radius == 0 || end == pixel_t{} || isTooLargeToTrace(std::max(radius, std::hypot(end.x, end.y))))
    return;
  arc_walker_t walker(start, arc.clockwise);
  // Rounding can put the end of a short arc a little behind its start.
  if (!arc.longWay && walker.facesAs(end) && std::abs(walker.lead(end)) <= arcTolerance * radius) return;

  const int tolerance = arc.radius <= 2 ? 2 : arcTolerance;
  // Ends this close would stop a full turn at once, so nearness counts only after the walker has
  // left the end's surroundings.
  bool leaving = arc.longWay && arc.radius > 2 && isNear(start, end, arcTolerance);
  // A circle traced with diagonal steps takes about 5.7 steps per unit of radius, so this bound
  // leaves room for a full turn and still ends the loop.
  for (int stepsLeft = int(8 * radius) + 8; stepsLeft > 0; --stepsLeft) {
    const bool near = isNear(walker.at(), end, tolerance);
    if (near && !leaving) return;
    leaving = leaving && near;
    const bool endWasAhead = walker.lead(end) > 0;
    walker.step();
    if (!leaving && endWasAhead && walker.lead(end) <= 0) return;  // the end lies off the circle
    path.lineTo({arc.centre.x + walker.at().x, arc.centre.y + walker.at().y});
  }
}

}  // namespace

void vpgenarc(shape_path_t& path, const pixel_arc_t& arc) {
  if (path.points.empty() || path.points.back() != arc.start) path.lineTo(arc.start);
  traceArc(path, arc);
  path.lineTo(arc.end);
}

void vddGenCircle(shape_path_t& path, pixel_t centre, int radius) {
  if (isTooLargeToTrace(radius)) return;
  std::vector<pixel_t> quarter = quarterCircle(radius);
  path.moveTo({centre.x + radius, centre.y});
  for (int turn = 0; turn < 4; ++turn)
    for (size_t i = 1; i < quarter.size(); ++i) {
      // Each turn starts at index 1, since its first point is the last of the turn before. The
      // fourth ends at the starting point and closes the contour.
      path.lineTo({centre.x + quarter[i].y, centre.y - quarter[i].x});
      quarter[i] = {quarter[i].y, -quarter[i].x};
    }
}

void vpDisk(pixel_t centre, int radius, bool fill) {
  const screen::painter_t& painter = winPainter();
  if (radius < 0) return;
  if (radius >= diskRadiusLimit || !winUsesPalette()) {
    fill ? painter.fillEllipse(boxOfCircle(centre, radius))
         : painter.drawEllipse(boxOfCircle(centre, radius));
  } else if (fill) {
    painter.fillAround({centre.x, centre.y, 1, 1}, halfWidthsOf(radius));
  } else {
    shape_path_t outline;
    vddGenCircle(outline, centre, radius);
    painter.drawPolyline(outline.points);
  }
}

void vpEndDisk(pixel_t centre, int radius) {
  if (radius >= diskRadiusLimit || !winUsesPalette()) return vpDisk(centre, radius, true);
  winPainter().fillAround({centre.x, centre.y, 0, 0}, halfWidthsOf(radius));
}

void vpWideCircle(pixel_t centre, int radius, int width) {
  const screen::painter_t& painter = winPainter();
  // Radius 10 and width 5 give 12 and 8, so each side is five pixels thick.
  const int outer = radius + width / 2, inner = radius - width / 2;
  if (outer >= ringRadiusLimit) return painter.drawEllipse(boxOfCircle(centre, radius));
  if (inner < 0) return vpDisk(centre, outer, true);

  const std::vector<int16_t>&outside = halfWidthsOf(outer), &inside = halfWidthsOf(inner);
  for (int y = -outer; y <= outer; ++y) {
    const int half = outside[std::abs(y)], hole = std::abs(y) <= inner ? inside[std::abs(y)] : 0;
    // One run where there is no hole: two would both cover the centre column, and exclusive or
    // would undo it.
    if (hole == 0) {
      painter.fillRow(centre.y + y, centre.x - half, centre.x + half + 1);
    } else {
      painter.fillRow(centre.y + y, centre.x - half, centre.x - hole + 1);
      painter.fillRow(centre.y + y, centre.x + hole, centre.x + half + 1);
    }
  }
}

}  // namespace kavit::device
