#include "device/drawing/wide_lines.h"

#include <cmath>
#include <cstdlib>
#include <ranges>

#include "device/drawing/back_end.h"

namespace kavit::device {

namespace {

using screen::pixel_t;

constexpr int narrowestRoundLine = 4;
constexpr int smallestEndDisk = 3;

// Narrow lines of an odd width are a pixel wider, so that they lie evenly around their middle.
int halfOf(int width) {
  return width < narrowestRoundLine ? (width + 1) / 2 : width / 2;
}

pixel_t operator+(pixel_t a, pixel_t b) {
  return {a.x + b.x, a.y + b.y};
}
pixel_t operator-(pixel_t a, pixel_t b) {
  return {a.x - b.x, a.y - b.y};
}

// A quarter turn, as seen on the screen.
pixel_t turned(pixel_t offset, bool clockwise) {
  return clockwise ? pixel_t{-offset.y, offset.x} : pixel_t{offset.y, -offset.x};
}

// Half of `width` pixels in a direction, along the line that a pen would draw.
pixel_t vpWideOffset(pixel_t direction, int width) {
  const bool steep = std::abs(direction.x) < std::abs(direction.y);
  const int64_t major = std::abs(steep ? direction.y : direction.x),
                minor = std::abs(steep ? direction.x : direction.y);
  int along = width / 2, across = 0;
  if (minor != 0) {
    int64_t error = 2 * minor - major;
    for (along = 0; along * along + across * across < width * width / 4; ++along, error += 2 * minor) {
      if (error < 0) continue;
      ++across;
      error -= 2 * major;
    }
  }
  if (steep) std::swap(along, across);
  return {direction.x < 0 ? -along : along, direction.y < 0 ? -across : across};
}

// Where the innermost of the thin arcs meets an end, and the step to the next one.
struct thin_arc_end_t {
  pixel_t at, outwards;

  thin_arc_end_t(pixel_t end, pixel_t centre, bool clockwise) {
    const pixel_t radial = end - centre;
    const auto sideways = [clockwise](int offset) { return (clockwise ? offset > 0 : offset < 0) ? 1 : -1; };
    if (std::abs(radial.y) < std::abs(radial.x)) {
      outwards = {radial.x < 0 ? -1 : 1, 0};
      at = end - outwards + pixel_t{0, sideways(radial.y)};
    } else {
      outwards = {0, radial.y < 0 ? -1 : 1};
      at = end - outwards + pixel_t{sideways(radial.x), 0};
    }
  }
};

void drawThinArcs(const pixel_arc_t& arc, int count) {
  thin_arc_end_t start(arc.start, arc.centre, arc.clockwise), end(arc.end, arc.centre, !arc.clockwise);
  for (int i = 0; i < count; ++i) {
    shape_path_t path;
    vpgenarc(path, {start.at, end.at, arc.centre, arc.radius - 1 + i, arc.clockwise, arc.longWay});
    winDrawLines(path.points);
    start.at = start.at + start.outwards;
    end.at = end.at + end.outwards;
  }
}

// Along the inner side, across the end, and back along the outer side. Both sides are traced from the start:
// rounding may put the end nearer to the centre, and the two would meet.
shape_path_t outlineOfArc(const pixel_arc_t& arc, int half, bool squareEnds) {
  const pixel_t atStart = vpWideOffset(arc.start - arc.centre, 2 * half),
                atEnd = vpWideOffset(arc.end - arc.centre, 2 * half);
  const bool hasInnerSide = arc.radius > half;
  const pixel_t innerStart = hasInnerSide ? arc.start - atStart : arc.centre;
  const pixel_t innerEnd = hasInnerSide ? arc.end - atEnd : arc.centre;
  const pixel_t outerStart = arc.start + atStart, outerEnd = arc.end + atEnd;

  shape_path_t path;
  const auto addCap = [&](pixel_t from, pixel_t to, pixel_t beyond) {
    if (!squareEnds) return;
    path.lineTo(from + beyond);
    path.lineTo(to + beyond);
  };
  vpgenarc(path, {innerStart, innerEnd, arc.centre, arc.radius - half, arc.clockwise, arc.longWay});
  addCap(innerEnd, outerEnd, turned(atEnd, arc.clockwise));
  shape_path_t outside;
  vpgenarc(outside, {outerStart, outerEnd, arc.centre, arc.radius + half, arc.clockwise, arc.longWay});
  for (const pixel_t point : outside.points | std::views::reverse) path.lineTo(point);
  addCap(outerStart, innerStart, turned(atStart, !arc.clockwise));
  path.lineTo(innerStart);
  return path;
}

}  // namespace

wide_line_t::~wide_line_t() {
  if (deferredDisk_) deferredDisk_->draw();
}

void wide_line_t::vpWideSegment(pixel_t from, pixel_t to) {
  if (from.x == to.x || from.y == to.y)
    drawAlongAxis(from, to);
  else
    drawSlanted(from, to);
}

bool wide_line_t::hasRoundEnds() const {
  return !state_.squareSpot && state_.pixelWidth >= narrowestRoundLine;
}

void wide_line_t::roundOff(pixel_t from, pixel_t to, int radius) {
  const bool slanted = from.x != to.x && from.y != to.y;
  disk_t{from, radius, slanted}.draw();
  deferredDisk_ = {to, radius, slanted};
}

void wide_line_t::drawAlongAxis(pixel_t from, pixel_t to) {
  const bool vertical = from.x == to.x;
  const int first = vertical ? std::min(from.y, to.y) : std::min(from.x, to.x);
  const int length = std::abs(vertical ? to.y - from.y : to.x - from.x);
  const auto fill = [&](int before, int after, int breadth) {
    const int extent = before + length + after;
    winFillRectangle(vertical ? screen::pixel_box_t{from.x - breadth / 2, first - before, breadth, extent}
                              : screen::pixel_box_t{first - before, from.y - breadth / 2, extent, breadth});
  };
  const int width = state_.pixelWidth, radius = width / 2 - 1;
  if (!hasRoundEnds()) {
    fill(halfOf(width), halfOf(width), 2 * halfOf(width));
  } else if (radius < smallestEndDisk) {
    fill(radius, radius, width);
  } else {
    roundOff(from, to, radius);
    fill(0, 1, width);
  }
}

// As wide as one along an axis. Without the extra the narrowest diagonal would look like a thin line.
void wide_line_t::drawSlanted(pixel_t from, pixel_t to) {
  const double dx = to.x - from.x, dy = to.y - from.y, length = std::sqrt(dx * dx + dy * dy);
  const auto inDirection = [&](int pixels) {
    constexpr double extra = 0.2;
    const double scale = (pixels + extra) / length;
    return pixel_t{int(std::lround(dx * scale)), int(std::lround(dy * scale))};
  };
  const int width = hasRoundEnds() ? state_.pixelWidth : 2 * halfOf(state_.pixelWidth);
  const pixel_t across = turned(inDirection(width), true), side{across.x / 2, across.y / 2};
  if (hasRoundEnds()) {
    roundOff(from, to, width / 2);
  } else {
    const pixel_t along = inDirection(width / 2);
    from = from - along;
    to = to + along;
  }
  const pixel_t corners[] = {from + side, to + side, to + side - across, from + side - across};
  winFillPolygon(corners);
  state_.fillOpen = false;  // shapes do not nest: filling this one ends any other
}

void vpWideArc(draw_state_t& state, const pixel_arc_t& arc, bool alwaysFilled) {
  const int width = state.pixelWidth, half = halfOf(width);
  if (!alwaysFilled && arc.radius >= half && width < narrowestRoundLine) return drawThinArcs(arc, width);
  state.fillOpen = false;
  if (!alwaysFilled && arc.radius < half) return vpDisk(arc.centre, arc.radius + half, true);

  vddFillTrapezoids(winPainter(), outlineOfArc(arc, half, state.squareSpot));
  if (state.squareSpot) return;
  vpEndDisk(arc.start, half);
  vpEndDisk(arc.end, half);
}

}  // namespace kavit::device
