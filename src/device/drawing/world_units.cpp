/*
 * Answers questions about pixels in a viewport's world coordinates, and the other way round.
 * Points are mapped to their pixel, moved by whole pixels and mapped back, which also rounds them.
 * Distances are the difference of two points that were mapped back, so that the place of the
 * origin drops out. Each public function does its work through withState, which looks up the
 * viewport, selects set A and gives the answer false when there is none.
 */
#include "device/drawing/world_units.h"

#include <cstdlib>

#include "device/drawing/bitmaps.h"
#include "device/drawing/fonts.h"
#include "device/drawing/mapping.h"
#include "device/viewports/viewport.h"
#include "runtime/scoped_value.h"
#include "screen/font.h"

namespace kavit {

namespace {

using screen::pixel_t;

// Does the work with the state of the stream's viewport, in set A.
template <class work_t>
bool withState(view_id stream, work_t work) {
  // The lookup comes before the work, so a stream without a viewport leaves the caller's result as
  // it was.
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return false;
  const scoped_value_t setA(viewport->state.setBInUse, false);
  work(viewport->state);
  return true;
}

// Where an order would draw it.
pixel_t pixelOf(draw_state_t& state, point_t world) {
  // Whatever vddUseSetBOf selects lasts for this mapping only; a caller that maps back afterwards
  // does so with set A again.
  const scoped_value_t restored(state.setBInUse, false);
  vddUseSetBOf(state);
  return vpMapWorldPoint(state, world);
}

// Pixel y grows downwards, so going up is subtracted: from pixel (10, 20), 3 right and 2 up lead
// to (13, 18). Moving by 0 still rounds the point to its pixel.
point_t movedByPixels(draw_state_t& state, point_t world, int right, int up) {
  const pixel_t pixel = pixelOf(state, world);
  return vpUnmapToWorld(state, {pixel.x + right, pixel.y - up});
}

// From the pixel of the origin to that of a distance and some pixels more.
point_t roundedDistance(draw_state_t& state, point_t distance, int right, int up) {
  // The origin takes the same way through its pixel, so both ends are rounded alike before they
  // are subtracted.
  const point_t end = movedByPixels(state, distance, right, up), origin = movedByPixels(state, {}, 0, 0);
  return {end.x - origin.x, end.y - origin.y};
}

// In the world, from the window's top left pixel to another.
point_t distanceTo(const draw_state_t& state, pixel_t pixel) {
  const point_t end = vpUnmapToWorld(state, pixel), origin = vpUnmapToWorld(state, {});
  return {end.x - origin.x, end.y - origin.y};
}

// The length is taken after the conversion, as each converted code fills one cell of the same
// width.
int widthOfText(std::string_view text) {
  return screen::FONT_WIDTH * int(screen::inFontCodes(text).size());
}

}  // namespace

bool vWorldToDevice(view_id stream, point_t world, point_t& pixel) {
  return withState(stream, [&](draw_state_t& state) {
    const pixel_t mapped = pixelOf(state, world);
    pixel = {mapped.x, mapped.y};
  });
}

bool vgetDeviceWindow(view_id stream, box_t& window) {
  return withState(stream, [&](draw_state_t& state) { window = state.ndcWindow; });
}

bool vRoundToPixel(view_id stream, point_t& point) {
  return vRoundToPixelOffset(stream, point, 0);
}

bool vRoundToPixelOffset(view_id stream, point_t& point, int n) {
  return withState(stream, [&](draw_state_t& state) { point = movedByPixels(state, point, n, n); });
}

bool vOffsetPixelsX(view_id stream, point_t& point, int n) {
  return withState(stream, [&](draw_state_t& state) { point = movedByPixels(state, point, n, 0); });
}

bool vOffsetPixelsY(view_id stream, point_t& point, int n) {
  return withState(stream, [&](draw_state_t& state) { point = movedByPixels(state, point, 0, n); });
}

bool vRoundWidthToPixels(view_id stream, coord_t& width) {
  // The sign is kept here, unlike in vWorldWidthOfPixels, where it is dropped after the pixels
  // have been added.
  return withState(stream, [&](draw_state_t& state) { width = roundedDistance(state, {width, 0}, 0, 0).x; });
}

bool vRoundHeightToPixels(view_id stream, coord_t& height) {
  return withState(stream, [&](draw_state_t& state) {
    height = roundedDistance(state, {0, height}, 0, 0).y;
  });
}

bool vWorldWidthOfPixels(view_id stream, coord_t& width, int n) {
  return withState(stream, [&](draw_state_t& state) {
    width = std::abs(roundedDistance(state, {width, 0}, n, 0).x);
  });
}

bool vWorldHeightOfPixels(view_id stream, coord_t& height, int n) {
  return withState(stream, [&](draw_state_t& state) {
    height = std::abs(roundedDistance(state, {0, height}, 0, n).y);
  });
}

bool vHardwareTextMetrics(view_id stream, int font, hardware_text_metrics_t& metrics) {
  return withState(stream, [&](draw_state_t& state) {
    // The font stays set in the viewport's state after the question has been answered.
    vddSetViewportFont(state, font);
    // The height goes in as negative, up from the top left pixel, so that it comes out positive in
    // a world whose y goes up.
    const point_t cell = distanceTo(state, {screen::FONT_WIDTH, -screen::FONT_HEIGHT});
    // Clears the origin and gives the factors their defaults, whatever the caller had in them.
    metrics = {};
    metrics.width = cell.x;
    metrics.height = cell.y;
  });
}

bool vTextExtent(view_id stream, int font, std::string_view text, text_extent_t& extent) {
  return withState(stream, [&](draw_state_t& state) {
    vddSetViewportFont(state, font);
    const point_t whole = distanceTo(state, {widthOfText(text), screen::FONT_HEIGHT});
    const coord_t height = -distanceTo(state, {0, screen::FONT_ASCENT}).y;
    // The descent is what the height leaves of the whole cell, so the two add up exactly. With ten
    // units to a pixel, a cell of 16 and an ascent of 12, whole.y is -160, the height 120 and the
    // descent 40.
    extent = {whole.x, height, -whole.y - height};
  });
}

bool vTextExtentPixels(view_id stream, int font, std::string_view text, text_extent_t& extent) {
  return withState(stream, [&](draw_state_t& state) {
    vddSetViewportFont(state, font);
    extent = {widthOfText(text), screen::FONT_ASCENT, screen::FONT_DESCENT};
  });
}

bool vgetBitmapBox(view_id stream, int32_t bitmap, point_t at, box_t& box) {
  return withState(stream, [&](draw_state_t& state) {
    int width = 1, height = 1, hotX = 0, hotY = 0;
    vddBitmapSize(bitmap, width, height, hotX, hotY);
    const pixel_t hot = pixelOf(state, at), topLeft{hot.x - hotX, hot.y - hotY};
    // The lower left pixel comes first, then the upper right one. Both belong to the bitmap, hence
    // the - 1: 16 rows from row 100 end at row 115.
    box = {vpUnmapToWorld(state, {topLeft.x, topLeft.y + height - 1}),
           vpUnmapToWorld(state, {topLeft.x + width - 1, topLeft.y})};
  });
}

bool vgetIconBox(view_id stream, int32_t icon, coord_t& width, coord_t& height) {
  return withState(stream, [&](draw_state_t& state) {
    pixel_t size;
    vddIconSize(icon, size.x, size.y);
    const point_t distance = distanceTo(state, size);
    width = distance.x;
    height = -distance.y;
  });
}

}  // namespace kavit
