/*
 * Turns the caller's drawing attributes into orders for the buffer, and records in state() those
 * values that later code reads or sends again. Each call is traced first, so one that is then
 * refused still shows in the trace. While ppLock is set, spot type and real widths cannot be
 * changed, and while dynamicSuppression is set, pattern and width cannot; such a call is neither
 * stored nor sent.
 */
#include "display/calls/attributes.h"

#include "device/viewports/driver.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

void sendRealWidths(bool on) {
  dspFlushOrderBuffer(flushState);
  buff_nogeom(shortOrder(REALWIDTHOP, on));
}

// A display of one plane has no overlay; there the foreground is drawn thin and hollow.
void imitateOverlay(dmode_t mode) {
  bool& forced = package().forcedForeground;
  // Only a change of side counts: the first DSP_FG forces the thin, hollow look, a second one does
  // nothing, and DSP_BG ends it. The caller's pattern and widths stay in state() meanwhile, which
  // is where they are fetched from afterwards.
  if (mode != (forced ? DSP_BG : DSP_FG)) return;
  forced = !forced;
  buff_nogeom(shortOrder(PATTERNOP, forced ? DSP_TRANSPARENT : state().pattern));
  sendRealWidths(!forced && state().realWidths);
}

}  // namespace

void dspColor(colidx_t colour) {
  const traced_call_t call("dspColor((colidx_t)%d);\n\r", colour);
  // A negative colour leaves the former one in force, both in state() and in the orders.
  if (colour < 0) return dspReportError(dsp_error_t::badColour, int(colour), "setatts/dspColor");
  state().colour = colour;
  buff_nogeom(shortOrder(COLOUROP, colour));
}

void dspErase(bool on) {
  const traced_call_t call("dspErase((rboolean_t)%d);\n\r", on);
  // This sends the same kind of order as dspMode, so the later of the two calls decides;
  // state().mode keeps its own value.
  state().erase = on ? modeUndraw : modeDraw;
  buff_nogeom(shortOrder(MODEOP, state().erase));
}

void dspMode(dmode_t mode) {
  const traced_call_t call("dspMode((dmode_t) %d);\n\r", mode);
  state().mode = mode;
  buff_nogeom(shortOrder(MODEOP, mode));
  if (package().settings.onePlane) imitateOverlay(mode);
}

void dspSetRasterOp(dpxraster_t operation) {
  const traced_call_t call("dspSetRasterOp((dpxraster_t)%d);\n\r", operation);
  // The operation is sent but not kept in state(), so it cannot be looked up there to restore it.
  buff_nogeom(shortOrder(RASTEROP, operation));
}

void dspPattern(fpat_id pattern) {
  const traced_call_t call("dspPattern((fpat_id)%d);\n\r", pattern);
  if (package().dynamicSuppression) return;
  state().pattern = pattern;
  buff_nogeom(shortOrder(PATTERNOP, pattern));
}

void dspPatternBGCol(colidx_t colour) {
  const traced_call_t call("dspPatternBGCol((colidx_t)%d);\n\r", colour);
  buff_nogeom(shortOrder(PATBGCOLOP, colour));
}

void dspStyle(style_t style, length_t length) {
  const traced_call_t call("dspStyle((style_t)%d,(length_t)%d);\n\r", style, length);
  dsp_state_t& now = state();
  // With alternative rendering on, length 0 gives the style to the hardware and clears the
  // software one; length 50 gives {50, style} to the software and makes the hardware draw solid.
  // With it off, the software gets the style at any length and no hardware order is sent.
  const bool inHardware = vgetAltRenderMode() && length == 0;
  now.swStyle = inHardware ? software_style_t{} : software_style_t{length, style};
  buff_geom(plainOrder(SWSTYLEOP, now.swStyle));
  if (!vgetAltRenderMode()) return;
  now.hwStyle = inHardware ? style : DSP_SOLID_LINE;
  buff_nogeom(plainOrder(HWSTYLEOP, now.hwStyle));
  // The styler does not follow the pen while lines are solid.
  if (!inHardware) buff_geom(moveOrder(now.currentPoint));
}

void dspSType(spot_t spot) {
  const traced_call_t call("dspSType((spot_t)%d);\n\r", spot);
  if (state().ppLock) return;
  state().spotType = spot;
  buff_nogeom(shortOrder(STYPEOP, spot));
}

void dspWidth(length_t width) {
  const traced_call_t call("dspWidth((length_t)%d);\n\r", width);
  if (package().dynamicSuppression) return;
  state().width = width;
  buff_geom(widthOrder(width));
}

void dspRealWidth(bool on) {
  const traced_call_t call("dspRealWidth((rboolean_t)%d);\n\r", on);
  if (state().ppLock) return;
  state().realWidths = on;
  sendRealWidths(on);
}

void dspColStyleMap(bool on) {
  const traced_call_t call("dspColStyleMap((rboolean_t)%d); /* set old colour->linestyle mode! */\n\r", on);
  buff_nogeom(shortOrder(COLSTYLECAPOP, on));
}

void dspPickThrough(int on) {
  const traced_call_t call("dspPickThrough(%d);\n\r", on);
  buff_nogeom(shortOrder(PICKTHROUGHOP, on));
}

}  // namespace kavit
