/*
 * Maps each opcode byte to the function that carries it out and to flags that say how the
 * interpreter must call it. The functions decode the operands of their order and then change the
 * drawing state or call the driver. Changes to the viewport or to the unit mappings mostly just
 * set remapPending; the next LIMITSOP or WINDOWOP hands that flag to vpsetwin and clears it.
 * Mappings must therefore come before the window that relies on them. The rows are turned into a
 * table indexed by opcode, where an opcode without a row has a null action.
 */
#include "device/drawing/order_table.h"

#include <chrono>
#include <thread>
#include <utility>

#include "device/drawing/attributes.h"
#include "device/drawing/bitmaps.h"
#include "device/drawing/chunk_store.h"
#include "device/drawing/masks.h"
#include "device/drawing/regions.h"
#include "device/input/echo.h"
#include "device/input/pointer.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/driver.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/viewport.h"

namespace kavit::device {

namespace {

using run_t = const interpreter_t&;

// --- Attributes ---

void setColour(run_t run, order16_t order) {
  vpSetColour(run.state, order.datum(), run.state.drawMode);
}

void setMode(run_t run, order16_t order) {
  vpSetMode(run.state, order.datum());
}

void setWidth(run_t run, order16_t order) {
  // With real widths off, the width is stored as 0 and the order's own value is lost. Turning them
  // on later changes nothing until the next WIDTHOP.
  run.state.width = run.state.realWidths ? order.length() : 0;
  vpSetWidth(run.state, run.state.width);
}

void setSpotType(run_t run, order16_t order) {
  if (order.datum() == 0 || order.datum() == 1) run.state.squareSpot = order.datum() == 1;
}

void setSoftwareStyle(run_t run, order16_t order) {
  const int length = order.operand<int16_t>();
  // The repeat length fills 2 bytes and 2 more are unused, so the pattern is at offset 4. The
  // length is converted from stream units only in the alternative render mode; otherwise it is
  // used as given.
  vpSetSoftwareStyle(run.state, order.operand(4),
                     vgetAltRenderMode() ? vpMapLength(run.state, length) : length);
}

void switchColourStyles(run_t run, order16_t order) {
  if (run.state.planes.highestPlane == 0) run.state.colourStyleMapOff = order.opcode() == COLSTYLEOFFOP;
}

void setRasterOp(run_t run, order16_t order) {
  constexpr int copy = 1, exclusiveOr = 2, badRasterOp = 78;
  const int datum = order.datum();
  if (datum != copy && datum != exclusiveOr) vddReportError(badRasterOp, "vpchgraster");
  vpchgraster(run.state, datum == copy ? rasterCopy : datum == exclusiveOr ? rasterXor : datum);
}

void setDeclutter(run_t run, order16_t order) {
  run.state.declutterHeight = order.operand();
  run.state.declutterBox = order.operand<uint8_t>(4) != 0;
}

// --- Viewport and window ---

box_t boxOperand(order16_t order, int offset = 0) {
  // These corners are 32-bit operands in the 16-bit form too, so they take 16 bytes and can hold
  // world coordinates that have not been narrowed.
  return {order.operandPoint(offset), order.operandPoint(offset + 8)};
}

void changeViewport(run_t run, order16_t) {
  vddSelectViewport(&viewportOf(run.state));
  run.state.remapPending = true;
}

template <ndc_t draw_state_t::*member>
void setNdc(run_t run, order16_t order) {
  const ndc_t ndc = ndcOf(order);
  // The new mapping is stored in any case, but only a real change asks for a remap. A repeated
  // order leaves an already pending request as it is.
  if (std::exchange(run.state.*member, ndc) != ndc) run.state.remapPending = true;
}

void setLimits(run_t run, order16_t order) {
  run.state.limits = boxOperand(order);
  // The window stays the same and is set again so that the new limits count. The exchange reads
  // the pending flag and clears it in one step, so one request is passed on once.
  vpsetwin(run.state, run.state.windowBoxA, std::exchange(run.state.remapPending, false));
}

void setWindow(run_t run, order16_t order) {
  draw_state_t& state = run.state;
  state.ndcWindow = boxOperand(order);
  // The window arrives in world coordinates and is converted with ndcMap, so WINNDCOP has to
  // precede WINDOWOP. With offset 1000 and shift 2, an x of 5000 becomes (5000 - 1000) >> 2 =
  // 1000.
  vpsetwin(state, state.ndcMap.boxInUnits(state.ndcWindow), std::exchange(state.remapPending, false));
}

void setLowLevelWindow(run_t run, order16_t order) {
  run.state.lldWindow = boxOperand(order);
  run.state.remapPending = true;
}

void setRangeCheck(run_t run, order16_t order) {
  const bool on = order.datum() != 0;
  if (std::exchange(run.state.rangeCheck, on) != on) run.state.remapPending = true;
}

void pan(run_t run, order16_t order) {
  // Set A is in use only during the pan. Set B must be selected again before the next order acts.
  vddUseSetAOf(run.state);
  vddpan(run.state, order.operand<int16_t>());
  vddUseSetBOf(run.state);
}

void setPan(run_t run, order16_t order) {
  draw_state_t& state = run.state;
  state.panZonePercent = order.operand(0);
  state.panStepPercent = order.operand(4);
  const screen::pixel_box_t& box = state.windowBox;
  // The product is formed in 64 bits so that it cannot overflow before the division. A box 800
  // pixels wide with a zone of 10 percent gives 80, which moves the left and right limits 80
  // pixels inwards.
  const int zoneX = int(int64_t(box.width) * state.panZonePercent / 100);
  const int zoneY = int(int64_t(box.height) * state.panZonePercent / 100);
  state.panZone = {box.x + zoneX, state.areaA.y + zoneY, box.right() - zoneX, box.bottom() - zoneY};
}

void moveCursor(run_t run, order16_t order) {
  const screen::pixel_box_t& box = run.state.windowBox;
  const screen::pixel_t to = vpMapPoint(run.state, order.point());
  // Keeps the cursor on a pixel of the window, whose right and bottom edges are exclusive. The
  // lower bound is applied last, so a box of no width yields box.x and not the pixel before it.
  vddCursorOrder(run.state, {std::max(box.x, std::min(to.x, box.right() - 1)),
                             std::max(box.y, std::min(to.y, box.bottom() - 1))});
}

// --- Pixels ---

void saveRegion(run_t run, order16_t order) {
  vddStorereg(order.operand<int16_t>(), run.map(order.point(0)), run.map(order.point(1)));
}

void restoreRegion(run_t run, order16_t order) {
  vddRestorereg(order.operand<int16_t>(), run.map(order.point()));
}

void moveRegion(run_t run, order16_t order) {
  vddMoveArea(run.state, run.map(order.point(0)), run.map(order.point(1)), run.map(order.point(2)));
}

void copyRegion(run_t run, order16_t order) {
  vddCopyArea(run.map(order.point(0)), run.map(order.point(1)), run.map(order.point(2)));
}

void pickColours(run_t run, order16_t order) {
  vddCollectPickColours(run.state, run.map(order.point(0)), run.map(order.point(1)));
}

void insertBitmap(run_t run, order16_t order) {
  vddInsertBitmap(run.state, order.operand(0), run.map(order.point()), order.operand(4));
}

// --- Masks, chunks and the echo ---

void saveDynamicArea(run_t run, order16_t order) {
  vdynSaveArea(vpBoxOfCorners(run.map(order.point(0)), run.map(order.point(1))));
}

void setMaskFill(run_t run, order16_t order) {
  // Ignored, not postponed, while a filled shape is open, so the way of filling cannot change
  // between the start and the end of one shape.
  if (!run.state.fillOpen) vddSetMaskFill(order.datum() == 1);
}

void clipToLine(run_t run, order16_t order) {
  if (order.operand() == 0) return vddClearClipToLine(run.state);
  vddSetClipToLine(run.state, vpMapPoint(run.state, order.point(0)), vpMapPoint(run.state, order.point(1)));
}

void startChunk(run_t run, order16_t order) {
  // The chunk number takes the first 4 operand bytes and the box the next 16. The box is converted
  // with ndcLld, so LLDNDCOP has to come before this order.
  vstart(order.operand(), run.state.ndcLld.boxInUnits(boxOperand(order, 4)));
}

void echoOrder(run_t run, order16_t order) {
  vddEchoOrder(run.state, order);
}

void delay(run_t, order16_t) {
  // Blocks the interpreting thread for at least a millisecond for each such order.
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

// The sequence of rows is free, but each opcode needs a single row, because a later one would
// replace an earlier one. Orders without flushesFirst run while the shape path is still undrawn;
// moves, lines and arcs need that to extend it. An order whose effect must not be repeated, such
// as deleting a region or starting a chunk, needs actsOnce, or it would act again for each further
// visible rectangle.
constexpr std::pair<dsp_opcode_t, order_action_t> rows[] = {
    {MOVEOP, {moveOrder}},
    {LINEOP, {lineOrder}},
    {ARCOP, {arcOrder}},
    {CIRCLEOP, {circleOrder}},
    {POINTOP, {pointOrder, flushesFirst}},
    {GRIDOP, {gridOrder, flushesFirst}},
    {SFILLOP, {startFillOrder}},
    {EFILLOP, {endFillOrder, flushesFirst}},
    {RFILLOP, {rectangleOrder, flushesFirst}},
    {FCIRCLEOP, {filledCircleOrder, flushesFirst}},
    {CFILLOP, {filledCircleOrder, flushesFirst}},
    {FINGEROP, {fingerOrBulletOrder, flushesFirst}},
    {BULLETOP, {fingerOrBulletOrder, flushesFirst}},
    {FLOODOP, {floodOrder, flushesFirst}},
    {HILITERECTOP, {highlightOrder, flushesFirst}},
    {HTEXTOP, {hardwareTextOrder, flushesFirst}},
    {STEXTVECOP, {textVectorsOrder}},

    {COLOUROP, {setColour, flushesFirst}},
    {MODEOP, {setMode, flushesFirst}},
    {RASTEROP, {setRasterOp, flushesFirst}},
    {WIDTHOP, {setWidth, flushesFirst}},
    {REALWIDTHOP,
     {[](run_t run, order16_t order) { run.state.realWidths = order.datum() != 0; }, flushesFirst}},
    {STYPEOP, {setSpotType, flushesFirst}},
    {PATTERNOP, {[](run_t run, order16_t order) { vpsetpat(run.state, order.datum()); }, flushesFirst}},
    {HWSTYLEOP,
     {[](run_t run, order16_t order) { vpSetHardwareStyle(run.state, order.operand()); }, flushesFirst}},
    {SWSTYLEOP, {setSoftwareStyle, flushesFirst}},
    {COLSTYLEOFFOP, {switchColourStyles, flushesFirst}},
    {COLSTYLEONOP, {switchColourStyles, flushesFirst}},
    {COLSTYLECAPOP, {[](run_t run, order16_t order) { run.state.colourStyleCapable = order.datum() != 0; }}},
    {DECLUTTEROP, {setDeclutter}},

    {VIEWOP, {changeViewport, flushesFirst}},
    {NDCOP, {setNdc<&draw_state_t::ndcWin>, flushesFirst}},
    {WINNDCOP, {setNdc<&draw_state_t::ndcMap>, flushesFirst}},
    {LLDNDCOP, {setNdc<&draw_state_t::ndcLld>, flushesFirst}},
    {LIMITSOP, {setLimits, flushesFirst | remaps}},
    {WINDOWOP, {setWindow, flushesFirst | remaps}},
    {LLDWINOP, {setLowLevelWindow, flushesFirst}},
    {RANGECHECKOP, {setRangeCheck}},
    {PANOP, {pan, flushesFirst | remaps}},
    {SETPANOP, {setPan}},
    {CURSOROP, {moveCursor, flushesFirst}},

    {SAVEREGOP, {saveRegion, flushesFirst | actsOnce}},
    {RESTREGOP, {restoreRegion, flushesFirst}},
    {MOVEREGOP, {moveRegion, flushesFirst}},
    {COPYREGOP, {copyRegion, flushesFirst}},
    {KILLREGOP, {[](run_t, order16_t order) { vddDeletereg(order.operand<int16_t>()); }, actsOnce}},
    {PICKCOLSOP, {pickColours, flushesFirst}},
    {BITMAPOP, {insertBitmap, flushesFirst}},
    {ICONOP,
     {[](run_t run, order16_t order) { vddDrawIcon(order.operand(), run.map(order.point())); },
      flushesFirst}},

    {SMASKOP, {[](run_t, order16_t) { vddBeginMaskDrawing(); }, flushesFirst}},
    {EMASKOP, {[](run_t run, order16_t) { vddEndMaskDrawing(run.state); }, flushesFirst}},
    {MASKFILLOP, {setMaskFill}},
    {DYNSAVEOP, {saveDynamicArea, flushesFirst}},
    {DYNRESTOREOP, {[](run_t run, order16_t) { vdynRestoreArea(run.state); }, flushesFirst}},
    {CLIPLINEOP, {clipToLine, flushesFirst | actsOnce}},
    {SCHUNKOP, {startChunk, flushesFirst | actsOnce}},
    {ECHUNKOP, {[](run_t, order16_t) { vfinish(); }, flushesFirst | actsOnce}},
    {DELAYOP, {delay, flushesFirst}},

    {DYNINITOP, {echoOrder, flushesFirst | actsOnce}},
    {DYNLINESOP, {echoOrder, actsOnce}},
    {DYNFIXOP, {echoOrder, actsOnce}},
    {DYNDEFOP, {echoOrder, actsOnce}},
    {DYNMOVOP, {echoOrder, actsOnce}},
    {DYNORTHRELOP, {echoOrder, actsOnce}},
    {DYNBEGINOP, {echoOrder, flushesFirst | remaps}},
};

}  // namespace

// Built at compile time, so the table is ready before any code runs at start-up. With 256 entries,
// every value of the opcode byte is a valid index, and those without a row keep the null action.
constinit const std::array<order_action_t, 256> orderActions = [] {
  std::array<order_action_t, 256> actions{};
  for (const auto& [opcode, action] : rows) actions[opcode] = action;
  return actions;
}();

}  // namespace kavit::device
