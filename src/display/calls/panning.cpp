/*
 * Pans the window by a step, either by letting the device move the picture or by drawing
 * everything anew, and also passes on the orders for saved and moved regions. dspPan picks the way
 * and returns both the new window and the part to redraw. After a moved picture the clip box
 * covers only that part, until dspEPan, called once the redrawing is done, opens it to the whole
 * window again. The package's bltPanWindow links the two calls and is empty after a full redraw.
 */
#include "display/calls/panning.h"

#include "device/drawing/regions.h"
#include "device/viewports/driver.h"
#include "device/viewports/view_control.h"
#include "display/calls/control.h"
#include "display/diagnostics/call_trace.h"
#include "display/state/package.h"
#include "display/state/window.h"

namespace kavit {

using namespace display;

namespace {

box_t shifted(const box_t& box, int64_t dx, int64_t dy) {
  return {moved(box.ll, dx, dy), moved(box.ur, dx, dy)};
}

// The window after one step, where no device can say.
box_t pan_window(int direction) {
  // The division comes first and drops the remainder: a width of 1050 and a step of 10 percent
  // give 100, not 105. The comparisons yield 1, 0 or -1, so a direction moves one axis and an
  // unknown one moves nothing.
  const box_t& window = state().window;
  const int64_t dx = widthOf(window) / 100 * package().panStepPercent;
  const int64_t dy = heightOf(window) / 100 * package().panStepPercent;
  return shifted(window, dx * ((direction == DSP_PAN_RIGHT) - (direction == DSP_PAN_LEFT)),
                 dy * ((direction == DSP_PAN_UP) - (direction == DSP_PAN_DOWN)));
}

// A step ends where the window's leading edge meets the limits.
box_t stoppedAtLimits(const box_t& window, int direction) {
  // The overlap only tells how far to go back; the window keeps its size. After a step right to 90
  // to 190 with limits of 0 to 150, the overlap ends at 150, so the window moves by -40 to 50 to
  // 150.
  const box_t inside = intersection(window, state().limits);
  switch (direction) {
    case DSP_PAN_LEFT:
      return shifted(window, difference(inside.ll.x, window.ll.x), 0);
    case DSP_PAN_RIGHT:
      return shifted(window, difference(inside.ur.x, window.ur.x), 0);
    case DSP_PAN_UP:
      return shifted(window, 0, difference(inside.ur.y, window.ur.y));
    case DSP_PAN_DOWN:
      return shifted(window, 0, difference(inside.ll.y, window.ll.y));
    default:
      return window;
  }
}

// All of this must hold, or the step is drawn anew even when the device offers to move the
// picture.
bool pictureCanMove() {
  const dsp_state_t& now = state();
  return now.windowSnapped && package().bltPans && vgetVisibility(now.viewport) == 0 &&
         !(package().settings.chunks && now.lld.fits);
}

// The whole window counts as the part to redraw. Clearing bltPanWindow keeps dspEPan from setting
// a clip box left from an earlier moved step.
dsp_pan_t panByRedrawing(const box_t& window) {
  const box_t shown = dspApplyWindow(window.ll, window.ur, true);
  package().bltPanWindow.reset();
  dsp90Clear();
  if (vgetAltRenderMode()) dspFlush();
  return {shown, shown};
}

void panByMoving(int direction, const dsp_pan_t& pan, int32_t shift) {
  // The state is brought up to date first, since the orders below are filled from it.
  dsp_state_t& now = state();
  package().bltPanWindow = now.window = pan.window;
  now.ndc = {pan.window.ll, shift};
  // Clips to the uncovered part plus a margin, so that the caller's redrawing leaves the moved
  // picture alone.
  now.clipBox = grown(pan.redraw, clipMarginOf(pan.window));
  buff_nogeom(plainOrder(PANOP, int16_t(direction)));
  buff_nogeom(plainOrder(WINNDCOP, now.ndc));
  buff_nogeom(shortOrder(RANGECHECKOP, false));
  if (now.ndcOn) {
    dspFlushOrderBuffer(flushWindow);
    buff_nogeom(plainOrder(NDCOP, now.ndc));
  }
  buff_nogeom(plainOrder(WINDOWOP, now.window));
  buff_nogeom(plainOrder(CLIPRECTOP, now.clipBox));
  buff_nogeom(plainOrder(CLIPBOXOP, now.clipBox));
}

void transferRegion(dsp_opcode_t opcode, const char* name, point_t ll, point_t ur, point_t p) {
  const traced_call_t call("ll.x= %d;ll.y= %d;ur.x= %d;ur.y= %d;p.x= %d;p.y= %d;\n\r%s(ll,ur,p);\n\r", ll.x,
                           ll.y, ur.x, ur.y, p.x, p.y, name);
  buff_nogeom(longOrder(opcode, withPoints(3), ll, ur, p));
}

}  // namespace

void dspSetPan(int zonePercent, int stepPercent) {
  const traced_call_t call("dspSetPan(%d,%d);\n\r", zonePercent, stepPercent);
  package().panStepPercent = stepPercent;
  buff_nogeom(plainOrder(SETPANOP, zonePercent, stepPercent));
  dspFlushOrderBuffer(flushState);
}

dsp_pan_t dspPan(int direction) {
  const traced_call_t call("dspPan((short)%d, &clip_ll, &clip_ur, &new_ll, &new_ur);\n", direction);
  // Starts from the computed window, which stands if vpanView is not called. Otherwise the view's
  // own window, redraw part and shift come back through the arguments.
  dsp_pan_t pan{.window = pan_window(direction)};
  int shift = 0;
  const bool deviceCanMove =
      !vddNoDisplayMode() && vpanView(direction, state().viewport, pan.redraw, pan.window, shift);
  const box_t stopped = stoppedAtLimits(pan.window, direction);
  // The device's shift is for the full step, so a step cut short at the limits cannot use it and
  // is redrawn. The stopped window equals the full one when no limit is met.
  if (!deviceCanMove || stopped != pan.window || !pictureCanMove()) return panByRedrawing(stopped);
  panByMoving(direction, pan, shift);
  return pan;
}

void dspEPan() {
  const traced_call_t call("dspEPan();\n");
  // Only a moved picture leaves a window here; after a redraw there is just the flush. The clip
  // box becomes the window itself, without the margin that panByMoving added.
  if (const std::optional<box_t> window = package().bltPanWindow) {
    state().clipBox = *window;
    for (const dsp_opcode_t opcode : {CLIPRECTOP, HWCLIPOP, CLIPBOXOP})
      buff_nogeom(plainOrder(opcode, *window));
  }
  dspFlushOrderBuffer(flushState);
}

void dspSaveRegion(int id, point_t p, point_t q) {
  const traced_call_t call("p.x= %d;p.y= %d;q.x= %d;q.y= %d; dspSaveRegion(%d,p,q);\n\r", p.x, p.y, q.x, q.y,
                           id);
  buff_nogeom(longOrder(SAVEREGOP, withPoints(2), p, q, int16_t(id)));
}

void dspRestoreRegion(int id, point_t p) {
  const traced_call_t call("p.x= %d;p.y= %d; dspRestoreRegion(%d,p);\n\r", p.x, p.y, id);
  buff_nogeom(longOrder(RESTREGOP, withPoints(1), p, int16_t(id)));
}

void dspKillRegion(int id) {
  const traced_call_t call("dspKillRegion(%d);\n\r", id);
  // Flushes what is buffered, such as an earlier restore of the same region, before the kill order
  // is written.
  dspFlushOrderBuffer(flushState);
  buff_nogeom(plainOrder(KILLREGOP, int16_t(id)));
}

void dspMoveRegion(point_t ll, point_t ur, point_t p) {
  transferRegion(MOVEREGOP, "dspMoveRegion", ll, ur, p);
}

void dspCopyRegion(point_t ll, point_t ur, point_t p) {
  transferRegion(COPYREGOP, "dspCopyRegion", ll, ur, p);
}

}  // namespace kavit
