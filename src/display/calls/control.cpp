/*
 * Starts and ends the display package, clears viewports, and changes switches that affect how
 * orders are carried out. Orders wait in a buffer, so dspNDC, dspPP, dspSetOversize and
 * dspSetExpanderSwitches flush before they store a new value, and what was drawn earlier is still
 * handled under the old one. dspInitPackage has to come before the other calls, and dspQuitPackage
 * takes down what it set up.
 */
#include "display/calls/control.h"

#include <cstdlib>

#include "device/drawing/chunk_store.h"
#include "device/viewports/driver.h"
#include "device/viewports/streams.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/display.h"
#include "display/pipeline/pipeline.h"
#include "display/state/package.h"
#include "display/state/pool.h"
#include "display/text/stroke_font.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"

namespace kavit {

using namespace display;

namespace {

constexpr colidx_t BACKGROUND_COLOUR = 0;

void switchDumpOn(const std::string& definition) {
  char* end = nullptr;
  const long level = std::strtol(definition.c_str(), &end, 10);
  // Without any leading digits strtol leaves end at the start. Text after the number is ignored,
  // so "3x" means level 3.
  if (end == definition.c_str() || !stage_dumps_t::exists(level)) {
    logPrintf("vmr_outasc : Incorrect definition\n");
    return;
  }
  package().settings.dumps.set(int(level), true);
  logPrintf("vmr_outasc : Outasc level %ld switched on\n", level);
}

void drawBorder(colidx_t colour) {
  const dsp_state_t& now = state();
  buff_nogeom(shortOrder(COLOUROP, colour));
  // The outline is drawn with width 0; the caller's width is sent again at the end, and neither
  // order is needed if it is 0 already.
  if (now.width != 0) buff_geom(widthOrder(0));
  buff_geom(moveOrder(now.clipBox.ll));
  buff_geom(sidesOrder(anticlockwiseCorners(now.clipBox)));
  if (now.width != 0) buff_geom(widthOrder(now.width));
}

void clear(std::optional<colidx_t> borderColour) {
  const dsp_state_t& now = state();
  // The orders are sent directly and not through dspMode and dspColor, so state() still holds the
  // caller's mode and colour, from which both are put back below.
  if (now.mode != DSP_BOTH) buff_nogeom(shortOrder(MODEOP, DSP_BOTH));
  buff_nogeom(shortOrder(COLOUROP, BACKGROUND_COLOUR));
  buff_geom(shortOrder(FLOODOP));
  if (borderColour) drawBorder(*borderColour);
  buff_nogeom(shortOrder(COLOUROP, now.colour));
  if (now.mode != DSP_BOTH) buff_nogeom(shortOrder(MODEOP, now.mode));
}

}  // namespace

void dspInitPackage() {
  dspPool().reset();
  package().colourDisplay = visColourDisplay();
  package().settings.onePlane = vgetNumPlanes() == 1;
  vsetCloseHook(dspCloseVp);
  vchunkSelectModel(FIRST_MODEL);
  dspSFont(HARDFONT, {}, 0, 0, 0, 0, 0);
  loadStrokeFont(STANDARD_FONT_HEIGHT);
  dspFlushOrderBuffer(flushState);

  // Tracing begins only here, so the calls made above while starting do not appear in it.
  if (environmentSaysTrue("vmr_wcalls")) {
    dspSetCallTrace(1, nullptr);
    logPrintf("Wcalls switched on\n");
  }
  if (const std::optional<std::string> level = environmentVariable("vmr_outasc")) switchDumpOn(*level);
}

void dspQuitPackage() {
  // The hook goes first, so that a viewport closed from here on no longer leads into dspCloseVp.
  vsetCloseHook({});
  vddSetEchoResult({});
  vchunkReset();
  dspSetCallTrace(0, nullptr);
  setErrorLogging(true);
  resetPackage();
}

void dspFlush() {
  const traced_call_t call("dspFlush();\n\r");
  dspFlushOrderBuffer(flushShow);
}

void dspFlushAndSync() {
  const traced_call_t call("dspFlushAndSync();\n\r");
  dspFlushOrderBuffer(flushSync);
}

void dspFlushAndLeaveCursorOff() {
  const traced_call_t call("dspFlushAndLeaveCursorOff();\n\r");
  dspFlushOrderBuffer(flushState);
}

void dsp90Clear() {
  const traced_call_t call("dsp90Clear();\n\r");
  clear(std::nullopt);
}

void dspClearViewport() {
  dsp90Clear();
}

void dsp90CSB(bool border, colidx_t colour) {
  const traced_call_t call("dsp90CSB((int)%d,(colidx_t)%d);\n\r", border, colour);
  clear(border ? std::optional(colour) : std::nullopt);
}

void dspDelay() {
  const traced_call_t call("dspDelay();\n\r");
  buff_nogeom(shortOrder(DELAYOP));
}

void dspNDC(bool on) {
  const traced_call_t call("dspNDC((rboolean_t)%d);\n\r", on);
  if (on == state().ndcOn) return;
  dspFlushOrderBuffer(flushState);
  state().ndcOn = on;
  // The same window is set once more, so that what depends on it is worked out under the new
  // setting.
  dspSW(state().window.ll, state().window.ur);
}

void dspPP(bool on) {
  const traced_call_t call("dspPP((rboolean_t)%d);\n\r", on);
  dspFlushOrderBuffer(flushState);
  package().pipeline->expander().forgetSentAttributes();
  // dspRealWidth and dspSType do nothing while the lock is set, so it is lifted for the calls
  // below and takes its new value last. Switching off without a saved pair restores nothing,
  // because the exchange empties beforeLock each time.
  state().ppLock = false;
  if (on) {
    package().beforeLock = {state().realWidths, state().spotType};
    dspRealWidth(true);
    dspSType(DSP_ROUND);
  } else if (const auto before = std::exchange(package().beforeLock, {})) {
    dspRealWidth(before->realWidths);
    dspSType(before->spotType);
  }
  state().ppLock = on;
}

bool dspRPP() {
  const traced_call_t call("dspRPP(&ppflag);\n\r");
  return state().ppLock;
}

void dspErrLog(bool on) {
  const traced_call_t call("dspErrLog(%d);\n", on);
  setErrorLogging(on);
  vsetErrorLog(on);
}

void dsp90Perform(bool on) {
  const traced_call_t call("dsp90Perform(%d);\n", on);
  package().performMode = on;
}

void dspInterrupt() {
  const traced_call_t call("dspInterrupt();\n");
  package().settings.interrupted = true;
}

void dspRestart() {
  const traced_call_t call("dspRestart();\n");
  // The flush comes while the interruption still holds, so that orders given since dspInterrupt
  // are dropped with the rest. Clearing the flag first would let them be drawn.
  dspFlushOrderBuffer(flushState);
  package().settings.interrupted = false;
  // Empty when no segment was under construction; then only the states are unwound.
  if (const std::optional<seg_id> segment = package().pipeline->expander().takeInterruptedSegment()) {
    dspASeg(*segment);
    dspESeg();
    dspKSeg(*segment);
  }
  dspUnStack();
  dspFlushOrderBuffer(flushState);
}

void dspDisplayList(bool on) {
  const traced_call_t call("dspDisplayList(%d);\n", on);
  // With this variable set, the call changes nothing, whichever way it was meant to switch.
  if (environmentSaysTrue("vmr_dpxnochunks")) return;
  package().settings.chunks = on;
  // Chunks made earlier are dropped under either setting, even if the switch already had this
  // value.
  dropAllChunks();
}

void dspBltPans(bool on) {
  const traced_call_t call("dspBltPans(%d);\n", on);
  if (!environmentSaysTrue("vmr_dpxnobltpans")) package().bltPans = on;
}

void dspSetOversize(length_t amount) {
  if (amount == package().settings.oversize) return;
  // This also sets the width in state() to 0, so a caller who wants wide lines afterwards has to
  // ask for them again. The early return above, for an unchanged amount, leaves the width alone.
  dspWidth(0);
  dspFlush();
  package().settings.oversize = amount;
}

void dspSetExpanderSwitches(const dsp_expander_switches_t& switches) {
  dspFlushOrderBuffer(flushState);
  package().settings.expander = switches;
}

void setSoftClipping(bool on) {
  buff_nogeom(shortOrder(on ? CLIPONOP : CLIPOFFOP));
}

void dspMoveCursor(point_t p) {
  const traced_call_t call(p, "dspMoveCursor(p);\n\r");
  package().movedCursor = p;
  buff_geom(longOrder(CURSOROP, withPoints(1), p));
  dspFlushOrderBuffer(flushState);
}

point_t dspInqMovedCursor() {
  const traced_call_t call("dspInqMovedCursor(pt);\n\r");
  // This is the point last given to dspMoveCursor, not where the user has moved the pointer since.
  return package().movedCursor;
}

int dspReadChar(view_id stream) {
  return vgetc(stream);
}

int dspPeekChar(view_id stream) {
  return vpeekc(stream);
}

void dspUngetChar(int character, view_id stream) {
  vungetc(character, stream);
}

}  // namespace kavit
