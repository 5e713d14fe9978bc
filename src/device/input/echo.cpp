/*
 * Shows a figure that follows the pointer: an object drawn from its own orders, and rubber lines.
 * The orders for the object and the points of the lines are gathered in one shared figure until
 * DYNBEGINOP draws it for the first time. Each move then erases it, places it anew and draws it
 * again, in that order, because erasing needs the old place. Ending it erases it, writes the
 * lines' last points to the caller's array if that was asked for, and empties the figure.
 */
#include "device/input/echo.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/dragged_object.h"
#include "device/drawing/interpreter.h"
#include "device/drawing/mapping.h"
#include "device/input/cross_hair.h"
#include "device/input/graphics_input.h"
#include "device/input/pointer.h"
#include "device/input/typeahead.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

using screen::pixel_t;

pixel_t operator+(pixel_t a, pixel_t b) {
  return {a.x + b.x, a.y + b.y};
}

pixel_t operator-(pixel_t a, pixel_t b) {
  return {a.x - b.x, a.y - b.y};
}

// How a rubber line's corner follows the pointer; with any other number the line has no corner.
enum corner_rule_t : int16_t { CORNER_BY_AXIS = 0, CORNER_IN_X = 1, CORNER_IN_Y = 2, CORNER_STAYS = 4 };
struct echo_corner_t {
  int16_t rule = CORNER_BY_AXIS;
  int16_t axis = 0;  // 1 is y
};

// All in pixels of the window, y downwards.
struct figure_t {
  // Set as soon as orders are deferred, so it can be there before the echo is active.
  viewport_t* viewport = nullptr;
  bool active = false, snaps = false, follows = false, wantsResult = false;
  pixel_t start, at;  // the pointer at the beginning, and where the figure is drawn for now

  order_stream_t objectOrders;
  // Decides how a move draws the object: orders that need clipping are interpreted again, one that
  // lies inside is copied from the saved region.
  chunk_extent_t objectKind = chunkEmpty;
  pixel_t objectBias;    // it is drawn this far from where its orders put it, plus the pointer's way
  pixel_t objectCorner;  // of its box, from `at`

  size_t lineCount = 0;
  std::vector<pixel_t> fixed, deforming, moving;
  std::vector<echo_corner_t> corners;
  pixel_t lineBias;
};

struct echo_t {
  figure_t figure;
  // Belongs to the caller and is written when the echo ends, so it must live until then.
  std::span<dyn_line_t> result;
  std::function<bool()> inputPending;
  bool motionBlock = false;
  bool painting = false;  // the object's own orders must not touch the figure
} echo;

// Another name for the member, so emptying either the figure or the whole echo shows through both.
figure_t& figure = echo.figure;

struct rubber_line_t {
  pixel_t fixed;
  std::optional<pixel_t> corner;
  pixel_t moving;
};

std::optional<pixel_t> cornerAt(pixel_t source, echo_corner_t corner, pixel_t shift) {
  // The corner is a copy, so the stored rule stays. With a source at (100, 50) and a shift of (30,
  // 20), axis 1 gives (100, 70) and any other axis (130, 50).
  if (corner.rule == CORNER_BY_AXIS) corner.rule = corner.axis == 1 ? CORNER_IN_Y : CORNER_IN_X;
  if (corner.rule == CORNER_IN_X) return pixel_t{source.x + shift.x, source.y};
  if (corner.rule == CORNER_IN_Y) return pixel_t{source.x, source.y + shift.y};
  return corner.rule == CORNER_STAYS ? std::optional(source) : std::nullopt;
}

std::vector<rubber_line_t> rubberLines() {
  const pixel_t shift = figure.at - figure.start + figure.lineBias;
  // A line needs both its ends: three announced lines with three fixed and two moving points make
  // two. One that lacks only its corner is drawn straight.
  const size_t count = std::min({figure.lineCount, figure.fixed.size(), figure.moving.size()});
  std::vector<rubber_line_t> lines;
  for (size_t index = 0; index < count; ++index) {
    const bool bends = index < figure.deforming.size() && index < figure.corners.size();
    lines.push_back({figure.fixed[index],
                     bends ? cornerAt(figure.deforming[index], figure.corners[index], shift) : std::nullopt,
                     figure.moving[index] + shift});
  }
  return lines;
}

void drawRubberLines() {
  for (const rubber_line_t& line : rubberLines()) {
    // Without a corner the fixed point stands twice, which leaves a straight line.
    const pixel_t points[] = {line.fixed, line.corner.value_or(line.fixed), line.moving};
    winDrawLines(points);
  }
}

// Runs `paint` in the overlay plane, once for each visible part of the figure's viewport.
void paintOverlay(dsp_mode_t mode, const std::function<void(draw_state_t&)>& paint) {
  draw_state_t& state = figure.viewport->state;
  const drawing_scope_t scope(*figure.viewport);
  const cross_hair_hidden_t hidden;
  // While this is set, echo orders, moves and the end of the echo are ignored, so the object's
  // orders cannot change the figure under the loop.
  const scoped_value_t painting(echo.painting, true);
  const scoped_value_t mappingSet(state.setBInUse, false);
  const screen::pixel_box_t clip = state.clipRect;
  const int rasterOp = state.rasterOp;

  vddUseSetBOf(state);
  vpchgraster(state, rasterCopy);
  for (const screen::pixel_box_t& part : vddVisiblePartsOf(*figure.viewport, state.areaA)) {
    vddSetClipRect(state, part);
    // Set anew for each part, since the object's own orders may have been interpreted in between.
    vpSetMode(state, modeFG);
    vpSetMode(state, mode);
    paint(state);
  }
  vpchgraster(state, rasterOp);
  vddSetClipRect(state, clip);
}

void placeFigure(pixel_t at) {
  figure.at = at;
  const pixel_t shift = at - figure.start + figure.objectBias;
  // The offset counts y upwards, the window downwards: a shift of (30, 20) is stored as (30, -20).
  figure.viewport->state.echoOffset = {shift.x, -shift.y};
}

void drawFigure() {
  paintOverlay(modeDraw, [](draw_state_t& state) {
    if (figure.objectKind == chunkNeedsClipping) vpinterpret(state, figure.objectOrders);
    if (figure.objectKind == chunkInside) vddRestoreRegion(figure.at + figure.objectCorner);
    drawRubberLines();
  });
}

void eraseFigure() {
  paintOverlay(modeUndraw, [](draw_state_t& state) {
    // The lines are undrawn one by one, while the object goes by clearing its box. Both are found
    // from figure.at, which must still be the place where they were drawn.
    drawRubberLines();
    if (figure.objectKind != chunkEmpty) vddClearRegion(state, figure.at + figure.objectCorner);
  });
}

void dropFigure() {
  // Has to come first, as the viewport is forgotten with the rest of the figure.
  if (figure.viewport) figure.viewport->state.echoOffset = {};
  vddFreeRegion();
  figure = {};
}

point_t toWindowCoordinates(pixel_t pixel) {
  draw_state_t& state = figure.viewport->state;
  const scoped_value_t mappingSet(state.setBInUse, false);
  return winPointerToViewportOf(state, pixel);
}

pixel_t toPixel(point_t point) {
  draw_state_t& state = figure.viewport->state;
  const scoped_value_t mappingSet(state.setBInUse, false);
  vddUseSetBOf(state);
  return vpMapWorldPoint(state, point);
}

void storeResult() {
  const std::vector<rubber_line_t> lines = rubberLines();
  for (size_t index = 0; index < std::min(lines.size(), echo.result.size()); ++index) {
    echo.result[index].fixpnt = toWindowCoordinates(lines[index].fixed);
    // A line without a corner leaves the caller's defpnt as it was.
    if (lines[index].corner) echo.result[index].defpnt = toWindowCoordinates(*lines[index].corner);
    echo.result[index].movpnt = toWindowCoordinates(lines[index].moving);
  }
}

// An echo that the next input would end is not begun.
bool userIsAhead() {
  // Without a callback nobody counts as ahead. Otherwise pending input does, and so does a false
  // from forgetMotions.
  if (!echo.inputPending) return false;
  if (echo.inputPending()) return true;
  return !device::forgetMotions();
}

void beginEcho(draw_state_t& state, order16_t order) {
  if (figure.active) eraseFigure();
  // This throws away all that was gathered, so later moves and the end find no active echo.
  if (userIsAhead()) return dropFigure();
  if (!figure.viewport) figure.viewport = &viewportOf(state);
  figure.active = true;
  figure.snaps = order.operand(0) != 0;
  figure.follows = order.operand(4) != 0;

  // A defining point of the figure goes to the pointer, or to its drawing point.
  const auto bias = [&](int defining) {
    // Points 0 and 1 serve the lines, 2 and 3 the object. With the pointer starting at (100, 50)
    // and a defining point at (80, 40) the bias is (20, 10); once the figure is at (130, 70), the
    // shift of (50, 30) takes that point exactly there.
    const pixel_t to = figure.follows ? figure.start : vpMapPoint(state, order.point(defining + 1));
    return to - vpMapPoint(state, order.point(defining));
  };
  figure.lineBias = bias(0);
  figure.objectBias = bias(2);
  point_t onGrid = toWindowCoordinates(figure.start);
  ginSnapPoint(onGrid);
  // Must come before the painting, which takes the object's offset from the viewport's state.
  placeFigure(figure.snaps ? toPixel(onGrid) : figure.start);

  screen::pixel_box_t box;
  paintOverlay(modeDraw, [&](draw_state_t& own) {
    // The first time the orders are always interpreted, as there is no saved region yet. The
    // region is saved before the rubber lines are drawn, or they would be copied along with the
    // object.
    vpinterpret(own, figure.objectOrders);
    figure.objectKind = vddChunkBounds(own, figure.objectOrders, box);
    vddSaveRegion(box);
    drawRubberLines();
  });
  // Kept relative to the figure's place, so that the box moves along with it.
  figure.objectCorner = pixel_t{box.x, box.y} - figure.at;
}

void defineLines(order16_t order) {
  // Clears the points of earlier lines, so this order has to come before those that add points. A
  // negative count becomes 0.
  figure.lineCount = std::max(order.operand(0), 0);
  figure.wantsResult = order.operand(4) != 0;
  figure.fixed = figure.deforming = figure.moving = {};
  figure.corners.clear();
}

void addPoints(std::vector<pixel_t>& points, const draw_state_t& state, order16_t order) {
  // Mapped as the order arrives, so a later change of the mapping does not move points already
  // gathered.
  for (int index = 0; index < order.pointCount(); ++index)
    points.push_back(vpMapPoint(state, order.point(index)));
}

}  // namespace

void vddSetEchoResult(std::span<dyn_line_t> lines) {
  echo.result = lines;
}

void vpSetPollCallback(std::function<bool()> inputPending) {
  echo.inputPending = std::move(inputPending);
}

bool vechoActive() {
  return figure.active;
}

void vddEndEcho() {
  // With the motion block on, the figure stays on the screen and remains active.
  if (!figure.active || echo.motionBlock || echo.painting) return;
  eraseFigure();
  {
    const drawing_scope_t scope(*figure.viewport);
    // paintOverlay puts back the clip and the raster operation but not the mode, so it is set
    // here.
    vpSetMode(figure.viewport->state, modeBG);
    vpSetMode(figure.viewport->state, modeDraw);
  }
  if (figure.wantsResult) storeResult();
  dropFigure();
}

void vddSetMotionBlock(bool on) {
  echo.motionBlock = on;
}

bool vddMotionBlock() {
  return echo.motionBlock;
}

void vddEchoOrder(draw_state_t& state, order16_t order) {
  if (echo.painting) return;
  switch (order.opcode()) {
    case DYNINITOP:
      vddEndEcho();
      // Read now and not at DYNBEGINOP, so pointer movement between the two does not shift the
      // start.
      figure.start = winPointerPosition();
      return;
    case DYNLINESOP:
      return defineLines(order);
    case DYNFIXOP:
      return addPoints(figure.fixed, state, order);
    case DYNDEFOP:
      return addPoints(figure.deforming, state, order);
    case DYNMOVOP:
      return addPoints(figure.moving, state, order);
    case DYNORTHRELOP:
      // Each entry is a rule and an axis of two bytes each; 12 bytes after the header make three
      // corners.
      for (int offset = orderHeaderSize; offset < order.size(); offset += sizeof(echo_corner_t))
        figure.corners.push_back({order.at<int16_t>(offset), order.at<int16_t>(offset + 2)});
      return;
    case DYNBEGINOP:
      return beginEcho(state, order);
    default:
      return;
  }
}

void vddEchoMove(point_t position) {
  if (!figure.active || !figure.follows || echo.motionBlock || echo.painting) return;
  // The given position counts only when snapping; otherwise the pointer is asked. Moves that end
  // on the same pixel are dropped below, without repainting.
  const pixel_t to = figure.snaps ? toPixel(position) : winPointerPosition();
  if (to == figure.at) return;
  const drawing_scope_t scope(*figure.viewport);  // so that nobody sees it erased
  eraseFigure();
  placeFigure(to);
  drawFigure();
}

void device::deferOrders(viewport_t& viewport, order_bytes_t orders) {
  // An active echo keeps its viewport, even when orders for another one are added.
  if (!figure.active) figure.viewport = &viewport;
  figure.objectOrders.insert(figure.objectOrders.end(), orders.begin(), orders.end());
}

viewport_t* device::echoViewport() {
  return figure.active ? figure.viewport : nullptr;
}

void device::forgetEcho(const viewport_t& viewport) {
  // Also drops a figure that is still being gathered. The viewport must still exist, as its offset
  // is cleared.
  if (figure.viewport == &viewport) dropFigure();
}

void device::resetEcho() {
  // The callback, the result and the motion block go too, but no viewport is touched and nothing
  // is erased.
  echo = {};
}

}  // namespace kavit
