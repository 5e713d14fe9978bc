/*
 * Walks a stream order by order, looks up the action for each opcode in a table and runs it on the
 * viewport's state. The path under way, the skipping of text and the options are shared by all
 * viewports and outlast a call, so a shape can go on in the next one. A replay adds a box, and
 * orders that cannot show in it only move the current point. For a partly covered viewport the
 * same bytes are replayed for each rectangle, from attributes saved beforehand.
 */
#include "device/drawing/interpreter.h"

#include <string>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/drawing/bitmaps.h"
#include "device/drawing/chunk_store.h"
#include "device/drawing/dragged_object.h"
#include "device/drawing/fonts.h"
#include "device/drawing/masks.h"
#include "device/drawing/order_extent.h"
#include "device/drawing/order_table.h"
#include "device/drawing/palette.h"
#include "device/drawing/regions.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

struct interpreter_state_t {
  device::unfinished_t unfinished;
  device::drawing_options_t options;
} interpreter;

// Leaves out an order that cannot show in the box, but for what it does to the current point.
bool passOver(draw_state_t& state, order16_t order, const box_t& box) {
  if (state.fillOpen) return false;  // a shape with an edge missing would be filled wrongly
  const std::optional<box_t> extent = device::extentOfOrder(order, state.curPoint, state.width);
  if (!extent || boxesOverlap(*extent, box)) return false;
  const point_t end = device::pointAfterOrder(order, state.curPoint, state.pattern);
  if (end != state.curPoint) vpSetCurrentPoint(state, end);
  return true;
}

void interpret(draw_state_t& state, order_bytes_t bytes, const box_t* visible, bool firstPass) {
  const device::interpreter_t run{state, interpreter.unfinished.path, interpreter.unfinished.skipText,
                                  interpreter.options};
  // The box is in stream units and knows nothing of the echo's offset, so testing against it could
  // drop orders that the offset brings into view.
  if (state.echoOffset != screen::pixel_t{}) visible = nullptr;
  bool recording = firstPass && vchunkRecording();
  for (const order16_t order : orders16_t(bytes)) {
    const dsp_opcode_t opcode = order.opcode();
    const bool marksChunk = opcode == SCHUNKOP || opcode == ECHUNKOP;
    // Stored before any test for skipping or visibility, so that a chunk does not depend on what
    // shows at the moment. Later passes do not record, or the orders would be stored once for each
    // rectangle.
    if (recording && !marksChunk) vbuild(order.bytes());
    if (opcode == ETEXTVECOP || marksChunk) run.skipText = false;

    const device::order_action_t& action = device::orderActions[opcode];
    if (!action.act || run.skipText || (!firstPass && (action.manner & device::actsOnce))) continue;
    if (visible && passOver(state, order, *visible)) continue;
    if (action.manner & device::flushesFirst) run.flush();
    action.act(run, order);
    // The box was worked out in the old units and no longer fits the orders that follow.
    if (action.manner & device::remaps) visible = nullptr;
    // Asked again only after the marker has acted, since that is what starts or ends a recording.
    if (marksChunk) recording = vchunkRecording();
  }
  if (!state.fillOpen) run.flush();
}

// With a margin, since rounding and the ends of wide lines reach a little beyond what the orders say.
box_t unitsAround(const draw_state_t& state, const screen::pixel_box_t& pixels) {
  constexpr int margin = 3;
  // Pixels count downwards and units upwards, so the lower left corner comes from the bottom of
  // the box.
  const point_t ll = vpUnmapPoint(state, {pixels.x - margin, pixels.bottom() + margin});
  const point_t ur = vpUnmapPoint(state, {pixels.right() + margin, pixels.y - margin});
  return {{ll.x - 1, ll.y - 1}, {ur.x + 1, ur.y + 1}};
}

}  // namespace

void vpinterpret(draw_state_t& state, order_bytes_t bytes) {
  interpret(state, bytes, nullptr, true);
}

void vpReplaySegment(draw_state_t& state, order_bytes_t bytes, const box_t& box, bool firstPass) {
  interpret(state, bytes, &box, firstPass);
}

void vpReplayRectangles(draw_state_t& state, order_bytes_t bytes,
                        std::span<const screen::pixel_box_t> rectangles, const box_t& bounds) {
  if (state.fillOpen) logFprintf(stderr, "DPX : MESS - Fill shape split across buffers into obscured pane\n");
  const draw_attributes_t attributes = vpSaveDrawState(state);
  const device::unfinished_t unfinished = interpreter.unfinished;
  bool firstPass = true;
  for (const screen::pixel_box_t& rectangle : rectangles) {
    const box_t box = unitsAround(state, rectangle);
    if (!boxesOverlap(box, bounds)) continue;
    // The first pass starts from the attributes as they stand, and nothing is put back after the
    // last, so the viewport ends up as the stream leaves it.
    if (!firstPass) {
      vpRestoreDrawState(state, attributes);
      interpreter.unfinished = unfinished;
    }
    vddSetClipRect(state, rectangle);
    vpReplaySegment(state, bytes, box, firstPass);
    firstPass = false;
  }
  vddSetClipRect(state, state.savedClip);
}

void vpReadDrawingOptions(bool scanCircles) {
  const std::string method = environmentVariable("dpx_newWideArcMethod").value_or("");
  // Only these two spellings turn the method off; unset, empty or "False" leaves it on.
  interpreter.options = {scanCircles, method != "FALSE" && method != "false"};
}

void vpResetDrawing() {
  interpreter = {};
  winDeleteDrawingObjects();
  device::resetMasks();
  device::vpSetFillThreshold(0);
  vchunkReset();
  vddFreeBackBuffer();
  vddFreeRegion();
  vddFreeBitmapsAndIcons();
  vddFreeFonts();
  winFreePalette();
}

}  // namespace kavit
