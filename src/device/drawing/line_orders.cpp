// The orders that draw with the pen: moves, lines, dots, arcs, circles and the grid.
#include <cmath>
#include <cstdlib>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/masks.h"
#include "device/drawing/order_actions.h"
#include "device/drawing/wide_lines.h"

namespace kavit::device {

namespace {

using screen::pixel_t;

// More than half a turn. Asked in stream units, where ends that fall on one pixel can still be told apart.
bool goesTheLongWay(point_t start, point_t end, point_t centre, bool clockwise) {
  const int64_t turn =
      int64_t(start.x - centre.x) * (end.y - centre.y) - int64_t(start.y - centre.y) * (end.x - centre.x);
  return clockwise ? turn > 0 : turn < 0;
}

int64_t squaredDistance(pixel_t a, pixel_t b) {
  const int64_t dx = a.x - b.x, dy = a.y - b.y;
  return dx * dx + dy * dy;
}

// Mapping leaves the two ends at different distances; up to two steps of the centre even that out.
pixel_t balancedCentre(pixel_t start, pixel_t end, const pixel_t mapped) {
  const auto imbalance = [&](pixel_t at) { return squaredDistance(start, at) - squaredDistance(end, at); };
  const auto step = [](int along, int across) {
    return (along > std::abs(across) / 2) - (along < -(std::abs(across) / 2));
  };
  // Between ends that lie close together a step evens out next to nothing, and shrinks the whole circle:
  // up to a third of a turn, and a little more for rounding.
  if (squaredDistance(start, end) < 3.2 * squaredDistance(start, mapped)) return mapped;
  pixel_t centre = mapped;
  for (int round = 0; round < 2; ++round) {
    const pixel_t farther = imbalance(centre) > 0 ? start : end;
    const int dx = farther.x - mapped.x, dy = farther.y - mapped.y;
    const pixel_t moved{centre.x + step(dx, dy), centre.y + step(dy, dx)};
    if (std::abs(imbalance(moved)) >= std::abs(imbalance(centre))) break;
    centre = moved;
  }
  return centre;
}

void addCircleToShape(const interpreter_t& run, pixel_t centre, int radius) {
  if (vddMaskOpen()) return vpDisk(centre, radius, true);
  // The contour that was under way goes on where it stood.
  const pixel_t stood = run.path.points.empty() ? run.state.devPoint : run.path.points.back();
  vddGenCircle(run.path, centre, radius);
  run.path.moveTo(stood);
}

// Start and end are the same pixel: all of the circle, or next to nothing.
void drawClosedArc(const interpreter_t& run, const pixel_arc_t& arc) {
  const int width = run.state.pixelWidth;
  if (!arc.longWay) {
    width ? vpDisk(arc.start, width / 2, true) : winPainter().drawPoint(arc.start);
  } else if (width) {
    vpWideCircle(arc.centre, arc.radius, width);
  } else if (run.state.fillOpen) {
    addCircleToShape(run, arc.centre, arc.radius);
  } else {
    vpDisk(arc.centre, arc.radius, false);
  }
}

// Where the dots of a grid lie along one axis, in stream units. The step's fraction is counted in
// ten-thousandths.
std::vector<coord_t> gridPlaces(coord_t first, coord_t last, double step) {
  constexpr int64_t whole = 10000;
  const int64_t units = int64_t(step), fraction = int64_t((step - double(units)) * whole);
  std::vector<coord_t> places;
  if (units == 0 && fraction == 0) return places;
  const int64_t outOfSight = std::max<int64_t>(int64_t(INT16_MIN) - first, 0);
  for (int64_t i = outOfSight * whole / (units * whole + fraction);; ++i) {
    const int64_t place = first + i * units + (whole / 2 + i * fraction - 1) / whole;
    if (place > std::min<coord_t>(last, INT16_MAX)) return places;
    places.push_back(coord_t(place));
  }
}

}  // namespace

void moveOrder(const interpreter_t& run, order16_t order) {
  vpSetCurrentPoint(run.state, order.point());
  if (run.state.fillOpen) return run.path.moveTo(run.state.devPoint);
  run.flush();
  run.path.start(run.state.devPoint);
}

void lineOrder(const interpreter_t& run, order16_t order) {
  draw_state_t& state = run.state;
  const int count = order.pointCount();
  if (state.pixelWidth == 0) {
    run.resumePath();
    for (int i = 0; i < count; ++i) {
      vpSetCurrentPoint(state, order.point(i));
      run.path.lineTo(state.devPoint);
    }
    return;
  }
  wide_line_t line(state);
  for (int i = 0; i < count; ++i) {
    const pixel_t from = state.devPoint;
    vpSetCurrentPoint(state, order.point(i));
    line.vpWideSegment(from, state.devPoint);
  }
}

void pointOrder(const interpreter_t& run, order16_t order) {
  for (int i = 0; i < order.pointCount(); ++i) {
    vpSetCurrentPoint(run.state, order.point(i));
    winPainter().drawPoint(run.state.devPoint);
    ++run.state.devPoint.x;
    winPainter().drawPoint(run.state.devPoint);
  }
}

void arcOrder(const interpreter_t& run, order16_t order) {
  draw_state_t& state = run.state;
  const point_t centre = order.point(0), end = order.point(1);
  pixel_arc_t arc{state.devPoint,   run.map(end),
                  run.map(centre),  vpMapLength(state, order.length()),
                  order.mirrored(), goesTheLongWay(state.curPoint, end, centre, order.mirrored())};
  run.resumePath();
  if (arc.radius <= 0) {
    if (arc.start != arc.end) run.path.lineTo(arc.end);
  } else if (arc.start == arc.end) {
    drawClosedArc(run, arc);
  } else {
    arc.centre = balancedCentre(arc.start, arc.end, arc.centre);
    if (state.pixelWidth || !state.fillOpen) run.flush();
    state.pixelWidth ? vpWideArc(state, arc, run.options.newWideArcMethod) : vpgenarc(run.path, arc);
  }
  state.devPoint = arc.end;
  state.curPoint = end;
}

void circleOrder(const interpreter_t& run, order16_t order) {
  const draw_state_t& state = run.state;
  const int radius = vpMapLength(state, order.length());
  if (radius <= 0) return;
  if (state.pixelWidth)
    vpWideCircle(state.devPoint, radius, state.pixelWidth);
  else if (state.fillOpen)
    addCircleToShape(run, state.devPoint, radius);
  else if (run.options.scanCircles)
    vpDisk(state.devPoint, radius, false);
  else
    winPainter().drawEllipse(boxOfCircle(state.devPoint, radius));
}

void gridOrder(const interpreter_t& run, order16_t order) {
  const draw_state_t& state = run.state;
  const point_t from = state.ndcWin.toUnits(order.operandPoint(0)),
                to = state.ndcWin.toUnits(order.operandPoint(8));
  const point_t step = order.operandPoint(24), corner = state.windowBoxCurrent().ur;
  const double stepX = std::ldexp(step.x, -state.ndcWin.shift),
               stepY = std::ldexp(step.y, -state.ndcWin.shift);
  if (std::min(stepX, stepY) * state.map().num / state.map().den < 2) return;  // too dense to be seen as dots

  const screen::painter_t& painter = winPainter();
  std::vector<int> columns;
  for (const coord_t x : gridPlaces(from.x, std::min(to.x, corner.x), stepX))
    if (const int column = run.map({x, 0}).x; column >= painter.clip.x && column < painter.clip.right())
      columns.push_back(column);
  for (const coord_t y : gridPlaces(from.y, std::min(to.y, corner.y), stepY))
    if (const int row = run.map({0, y}).y; row >= painter.clip.y && row < painter.clip.bottom())
      for (const int column : columns) painter.drawPoint({column, row});
}

}  // namespace kavit::device
