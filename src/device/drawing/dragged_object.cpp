/*
 * Measures, captures, moves and clears the picture that follows the pointer. vddChunkBounds must
 * come first: it stores how the orders lie in the viewport, and vddSaveRegion and vddClearRegion
 * act on that answer. A picture is captured only for orders that lie wholly inside; otherwise just
 * the size of the box is kept.
 */
#include "device/drawing/dragged_object.h"

#include "device/drawing/back_end.h"
#include "device/drawing/mapping.h"
#include "device/drawing/order_extent.h"
#include "device/input/cross_hair.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "screen/font.h"

namespace kavit {

namespace {

constexpr int boxMargin = 5;
constexpr screen::pixel_box_t largestBox{-16383, -16383, 32768, 32768};

struct dragged_object_t {
  chunk_extent_t extent = chunkEmpty;
  int width = 0, height = 0;
  screen::surface_t picture;
} dragged;

screen::pixel_box_t grown(const screen::pixel_box_t& box, int margin) {
  return {box.x - margin, box.y - margin, box.width + 2 * margin, box.height + 2 * margin};
}

// Of dots and hardware text. Turned text may run any way.
screen::pixel_box_t boxOfMarks(const draw_state_t& state, order16_t order) {
  screen::pixel_box_t box;
  for (int i = 0; i < order.pointCount(); ++i) {
    const screen::pixel_t at = vpMapPoint(state, order.point(i), true);
    box = enclosing(box, {at.x, at.y, 1, 1});
  }
  if (order.opcode() == POINTOP) return box;
  const int length = int(order.text().size());
  // The box grows on every side by the length times the font height, so three characters add three
  // heights in each direction.
  if (order.rotation() != 0 || order.mirrored()) return grown(box, length * screen::FONT_HEIGHT);
  return {box.x, box.y - screen::FONT_ASCENT, length * screen::FONT_WIDTH, screen::FONT_HEIGHT};
}

// The plane mask, but not the raster operation.
screen::painter_t maskedPainter() {
  screen::painter_t painter = winPlainPainter();
  painter.planeMask = winPainter().planeMask;
  return painter;
}

}  // namespace

chunk_extent_t vddChunkBounds(const draw_state_t& state, order_bytes_t bytes, screen::pixel_box_t& box) {
  box = {};
  bool hasMarks = false;
  // Working copies, since measuring must not change the viewport's own current point or width.
  point_t current = state.curPoint;
  int width = state.width;
  for (const order16_t order : orders16_t(bytes)) {
    if (order.opcode() == WIDTHOP) {
      width = order.length();
    } else if (order.opcode() == POINTOP || order.opcode() == HTEXTOP) {
      hasMarks = true;
      box = enclosing(box, boxOfMarks(state, order));
    } else if (const std::optional<box_t> extent = device::extentOfOrder(order, current, width)) {
      box = enclosing(
          box, vpBoxOfCorners(vpMapPoint(state, extent->ll, true), vpMapPoint(state, extent->ur, true)));
    }
    // Comes after the extent, which is measured from the point where the order starts.
    current = device::pointAfterOrder(order, current, state.pattern);
  }
  // Checked before the margin is added, which would make an empty box look filled.
  if (box.empty()) return dragged.extent = chunkEmpty;
  box = intersection(grown(box, boxMargin), largestBox);
  // The margin counts too: orders that begin 3 pixels from the window's left edge give a box that
  // starts 2 pixels outside it, and need clipping.
  const bool inside =
      !hasMarks && intersection(box, state.windowBox) == box && !vddIsOverlapped(viewportOf(state));
  return dragged.extent = inside ? chunkInside : chunkNeedsClipping;
}

void vddSaveRegion(const screen::pixel_box_t& box) {
  dragged.width = box.width;
  dragged.height = box.height;
  dragged.picture = {};
  if (dragged.extent != chunkInside) return;
  // Lives until the function returns, so that the cross hair is not captured with the picture.
  const cross_hair_hidden_t hidden;
  dragged.picture = winReadArea(box);
}

void vddRestoreRegion(screen::pixel_t topLeft) {
  maskedPainter().copy(dragged.picture, dragged.picture.box(), topLeft);
}

void vddClearRegion(const draw_state_t& state, screen::pixel_t topLeft) {
  if (dragged.extent == chunkEmpty) return;
  const screen::pixel_box_t box{topLeft.x, topLeft.y, dragged.width, dragged.height};
  maskedPainter().fillBox(dragged.extent == chunkInside ? box : intersection(box, state.windowBox));
}

void vddFreeRegion() {
  dragged = {};
}

}  // namespace kavit
