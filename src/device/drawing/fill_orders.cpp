// The orders that fill: shapes, rectangles, circles, the two kinds of long pads, and the whole viewport.
#include <cmath>
#include <cstdlib>
#include <utility>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/circles.h"
#include "device/drawing/masks.h"
#include "device/drawing/order_actions.h"
#include "device/input/cross_hair.h"

namespace kavit::device {

namespace {

using screen::pixel_t;

pixel_t middleOf(pixel_t a, pixel_t b) {
  return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

int distanceOf(pixel_t a, pixel_t b) {
  return int(std::hypot(a.x - b.x, a.y - b.y));
}

// A finger or a bullet: a-b is one end, g-h the other, a-g and b-h are the sides.
struct long_pad_t {
  pixel_t a, b, g, h;
  bool roundFirstEnd, roundSecondEnd, clockwise;

  int endRadius() const { return (a.x == b.x || a.y == b.y ? distanceOf(a, b) : distanceOf(g, h)) / 2; }
};

// The path runs a, g, h, b and back to a. The second end is therefore passed from g to h and the
// first from b to a, so both arcs turn the same way round and one `clockwise` serves for both.
void outlinePad(const long_pad_t& pad) {
  shape_path_t path;
  const auto addEnd = [&](pixel_t from, pixel_t to, bool round) {
    path.lineTo(from);
    round ? vpgenarc(path, {from, to, middleOf(from, to), pad.endRadius(), pad.clockwise, false})
          : path.lineTo(to);
  };
  path.start(pad.a);
  addEnd(pad.g, pad.h, pad.roundSecondEnd);
  addEnd(pad.b, pad.a, pad.roundFirstEnd);
  winDrawLines(path.points);
}

void fillPad(draw_state_t& state, const long_pad_t& pad) {
  // With g on a the sides have no length, so a single disk across g-h is the whole shape.
  if (pad.roundFirstEnd && pad.roundSecondEnd && pad.g == pad.a)
    return vpDisk(middleOf(pad.g, pad.h), distanceOf(pad.g, pad.h) / 2, true);
  // A side along an axis means an upright pad, and the box around its two ends is its body.
  if (pad.g.x == pad.a.x || pad.g.y == pad.a.y) {
    winFillRectangle(enclosing(vpBoxOfCorners(pad.a, pad.b), vpBoxOfCorners(pad.g, pad.h)));
  } else {
    // The corners go round the edge. In the order a, b, g, h the polygon would cross itself.
    const pixel_t corners[] = {pad.a, pad.b, pad.h, pad.g};
    winFillPolygon(corners);
    state.fillOpen = false;  // shapes do not nest: filling this one ends any other
  }
  const int radius = pad.endRadius();
  if (radius == 0) return;
  // Each disk sits on the middle of its end: the inner half falls on the body, the outer half
  // rounds it off.
  if (pad.roundFirstEnd) vpDisk(middleOf(pad.a, pad.b), radius, true);
  if (pad.roundSecondEnd) vpDisk(middleOf(pad.g, pad.h), radius, true);
}

screen::pixel_box_t boxOf(const interpreter_t& run, order16_t order) {
  return vpBoxOfCorners(run.map(order.point(0)), run.map(order.point(1)));
}

}  // namespace

void startFillOrder(const interpreter_t& run, order16_t order) {
  draw_state_t& state = run.state;
  // Contours are thin, so the width is parked until the end order. While it is 0, as for a second
  // contour, the parked value is left alone.
  if (state.width != 0) {
    state.savedWidth = std::exchange(state.width, 0);
    vpSetWidth(state, 0);
  }
  vpSetCurrentPoint(state, order.point());
  if (state.pattern == patternOutline || !state.fillOpen) {
    run.flush();
    run.path.start(state.devPoint);
    // `fillOpen` stays false here, so the contour remains an ordinary path and the next start
    // order begins a new one.
    if (state.pattern == patternOutline) return;
    if (vddGetMaskFill()) vddBeginMaskDrawing();
    state.fillOpen = true;
    return;
  }
  if (vddGetMaskFill()) {
    // The contour before must be drawn with its own ink before the ink changes: the first one with
    // the 1 that was set when the mask was begun.
    run.flush();
    winSetForeground(0);  // further contours cut holes into the mask
  }
  // Without a mask the contours gather in one path, to be filled together.
  run.path.moveTo(state.devPoint);
}

void endFillOrder(const interpreter_t& run, order16_t) {
  draw_state_t& state = run.state;
  if (state.pattern != patternOutline) {
    if (vddGetMaskFill()) vddEndMaskDrawing(state);
    state.fillOpen = false;
  }
  // 0 means that nothing was parked. Taking the value out also clears it, so a further end order
  // does not set the width again.
  if (state.savedWidth != 0) {
    state.width = std::exchange(state.savedWidth, 0);
    vpSetWidth(state, state.width);
  }
}

void rectangleOrder(const interpreter_t& run, order16_t order) {
  if (run.state.pattern != patternOutline) return vpPatternPainter(run.state).fillBox(boxOf(run, order));
  winDrawRectangle(boxOf(run, order));
  vpSetCurrentPoint(run.state, order.point());
}

void filledCircleOrder(const interpreter_t& run, order16_t order) {
  draw_state_t& state = run.state;
  // Only this opcode brings its own centre; otherwise the circle lies around the current point.
  if (order.opcode() == CFILLOP) vpSetCurrentPoint(state, order.point());
  const int radius = vpMapLength(state, order.length());
  // A small circle can vanish in the mapping: a length of 3 at 4 units a pixel gives 0. The
  // current point has moved by then all the same.
  if (radius < 1) return;
  if (run.options.scanCircles && (state.pattern == patternSolid || state.pattern == patternOutline))
    vpDisk(state.devPoint, radius, state.pattern == patternSolid);
  else if (state.pattern == patternOutline)
    winPainter().drawEllipse(boxOfCircle(state.devPoint, radius));
  else
    vpPatternPainter(state).fillEllipse(boxOfCircle(state.devPoint, radius));
}

void fingerOrBulletOrder(const interpreter_t& run, order16_t order) {
  // A finger is round at both ends. A bullet is round at one: the first if the operand is not 0,
  // else the second.
  const bool finger = order.opcode() == FINGEROP, firstEnd = order.operand<int16_t>() != 0;
  const long_pad_t pad{run.map(order.point(0)), run.map(order.point(1)), run.map(order.point(2)),
                       run.map(order.point(3)), finger || firstEnd,      finger || !firstEnd,
                       order.mirrored()};
  run.state.pattern == patternOutline ? outlinePad(pad) : fillPad(run.state, pad);
}

void floodOrder(const interpreter_t& run, order16_t) {
  // Declared before the painting and alive until the return, so it spans the whole fill.
  const cross_hair_hidden_t hidden;
  if (winTarget()) winPlainPainter(run.state.backgroundColour()).fillBox(winTarget()->box());
}

void highlightOrder(const interpreter_t& run, order16_t order) {
  screen::painter_t painter = winPlainPainter();
  // Set on a local copy of the painter. Inverting the same box again brings the picture back.
  painter.mix = screen::mix_t::invert;
  painter.fillBox(boxOf(run, order));
}

}  // namespace kavit::device
