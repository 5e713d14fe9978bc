/*
 * Finds the scale and margins that fit a window onto an area of pixels, and turns pixels back into
 * stream units. A window order always maps set A first, and set B is derived from that result.
 * Current point and line width are then set again, because their pixel values depend on the map.
 * Outside these steps set B is in use only while the orders are measured in its units.
 */
#include "device/drawing/mapping.h"

#include <cmath>

#include "device/drawing/attributes.h"
#include "device/input/pointer.h"
#include "device/input/readout.h"
#include "device/viewports/driver_errors.h"

namespace kavit {

namespace {

// Far beyond any screen, and small enough to add and subtract.
int limited(double value) {
  // Limited before the conversion, because a double beyond the range of int has no defined result.
  constexpr double farthest = 1 << 26;
  return int(std::clamp(value, -farthest, farthest));
}

// From one coordinate to another, both included.
int64_t extent(coord_t low, coord_t high) {
  return int64_t(high) - low + 1;
}

vpmap_t mapOnto(const box_t& window, const screen::pixel_box_t& area) {
  const int64_t unitsX = std::max(limited(extent(window.ll.x, window.ur.x)), 1);
  const int64_t unitsY = std::max(limited(extent(window.ll.y, window.ur.y)), 1);
  const int width = std::max(area.width, 1), height = std::max(area.height, 1);
  const int64_t unitsPerPixel = unitsX / width;
  // 16384 units on 1024 pixels both ways give 16 units a pixel. A window with fewer units than
  // pixels gives 0 here and fails the test.
  if (width * unitsPerPixel == unitsX && height * unitsPerPixel == unitsY)
    return {.den = int(unitsPerPixel), .num = 1, .exact = true};
  // The height decides the scale and the sides get the margins. 1000 by 1000 units on 300 by 200
  // pixels make 1000 units 200 pixels, with 50 pixels over on either side. An odd pixel goes to
  // the right.
  if (unitsY * width >= unitsX * height) {
    const int slack = int(width - height * unitsX / unitsY);
    return {.offLeft = slack / 2, .offRight = (slack + 1) / 2, .den = int(unitsY), .num = height};
  }
  const int slack = int(height - width * unitsY / unitsX);
  return {.offTop = slack / 2, .offBottom = (slack + 1) / 2, .den = int(unitsX), .num = width};
}

// Halves go away from zero.
coord_t unmapLength(const vpmap_t& map, int pixels) {
  // With 5 units to 2 pixels, one pixel is 2.5 units and gives 3, and -1 gives -3.
  return coord_t((int64_t(map.den) * pixels + (pixels > 0 ? map.num / 2 : -(map.num / 2))) / map.num);
}

// Places the low-level dynamics window around the drawing area, at the scale and with the margins of set A:
// the pointer is read through that set, and must find the picture where it is drawn.
void buildSetB(draw_state_t& state) {
  const ndc_t &chunks = state.ndcLld, &shown = state.ndcMap;
  const vpmap_t& mapA = state.mapA;
  // Turns a world distance into pixels of set A: 4096 at a shift of 2 is 1024 units, which at 16
  // units a pixel make 64.
  const auto pixels = [&](int64_t distance) {
    return limited(std::round(std::ldexp(double(distance) * mapA.num / mapA.den, -shown.shift)));
  };
  const int64_t wholeX = extent(chunks.offset.x, state.lldWindow.ur.x);
  const int64_t wholeY = extent(chunks.offset.y, state.lldWindow.ur.y);
  const int left = state.areaA.x + mapA.offLeft - pixels(int64_t(shown.offset.x) - chunks.offset.x);
  const int bottom =
      state.areaA.bottom() - mapA.offBottom + pixels(int64_t(shown.offset.y) - chunks.offset.y);
  state.areaB = {left, bottom - pixels(wholeY), pixels(wholeX), pixels(wholeY)};
  state.windowBoxB = {{0, 0}, {limited(wholeX >> chunks.shift) - 1, limited(wholeY >> chunks.shift) - 1}};

  // With shifts of 5 and 3 a chunk unit is four shown units, so `num` is multiplied by 4. A
  // negative difference goes into `den` instead, which keeps both whole.
  const int coarser = chunks.shift - shown.shift;
  state.mapB = {.den = limited(std::ldexp(mapA.den, std::max(-coarser, 0))),
                .num = limited(std::ldexp(mapA.num, std::max(coarser, 0)))};
  state.lldActive = true;
}

void mapWindow(draw_state_t& state, const box_t& window) {
  state.windowBoxA = window;
  state.mapA = mapOnto(window, state.areaA);
  vddWindowChanged(state);
  const box_t& whole = state.lldWindow;
  if (state.rangeCheck && whole.ll.x < whole.ur.x && whole.ll.y < whole.ur.y) buildSetB(state);

  vddUseSetBOf(state);
  vpSetCurrentPoint(state, state.curPoint);
  vpSetWidth(state, state.width);
  vddUseSetAOf(state);
}

}  // namespace

void vpremap(draw_state_t& state) {
  (state.setBInUse ? state.mapB : state.mapA) = mapOnto(state.windowBoxCurrent(), state.area());
  state.remapPending = true;  // set B hangs on the area, and only a window order builds it
}

void vpsetwin(draw_state_t& state, const box_t& window, bool force) {
  vddUseSetAOf(state);
  // An unchanged window is not mapped again unless forced. One without width or height is
  // reported, and the old map stays.
  if (!force && window == state.windowBoxA)
    vddWindowChanged(state);
  else if (window.ll.x == window.ur.x || window.ll.y == window.ur.y)
    vddReportError(VDD_ZERO_WINDOW, "vpinterpret/vpsetwin");
  else
    mapWindow(state, window);
  winRestoreReadoutArea();
  winFreeReadoutArea();
  vddUseSetBOf(state);
}

point_t vpUnmapPoint(const draw_state_t& state, screen::pixel_t pixel) {
  const vpmap_t& map = state.map();
  return {unmapLength(map, pixel.x - state.area().x - map.offLeft),
          unmapLength(map, state.area().bottom() - 1 - pixel.y - map.offBottom)};
}

}  // namespace kavit
