// The calls on the window of the selected viewport: its place in the world, its limits and its clipping.
#include "display/calls/viewports.h"
#include "display/diagnostics/call_trace.h"
#include "display/state/package.h"
#include "display/state/window.h"

namespace kavit {

using namespace display;

namespace {

// Both orders take the same box, which the callers have already cut to the window.
void clipInDevice(const box_t& box) {
  buff_geom(plainOrder(HWCLIPOP, box));
  buff_nogeom(plainOrder(FASTWINDOWOP, box));
}

}  // namespace

// p and q are read as the wanted window and then overwritten with the box that dspApplyWindow
// returns, so callers must pass variables that may change.
void dspSetWin(point_t& p, point_t& q) {
  const traced_call_t call(p, q, "dspSetWin(&p,&q);\n\r");
  const box_t shown = dspApplyWindow(p, q, true);
  p = shown.ll;
  q = shown.ur;
}

void dspSW(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspSW(p,q);\n\r");
  dspApplyWindow(p, q, false);
}

box_t dspInqWin() {
  return state().window;
}

void dspLimits(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspLimits(p,q);\n\r");
  dsp_state_t& now = state();
  now.limits = {p, q};
  buff_nogeom(plainOrder(LIMITSOP, now.limits));
  const box_t limited = intersection(now.window, now.limits);
  // Only a window that sticks out is set again. Wider limits later do not bring back the part that
  // was cut off.
  if (limited != now.window) dspSW(limited.ll, limited.ur);
}

void dspSetClip(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspSetClip(p,q);\n\r");
  const box_t box = intersection(worldBox(p, q), state().window);
  // The state keeps the corners as given, not the cut box, and restoreAfter compares and resends
  // these. CLIPRECTOP gets the box with a margin round it, the device the box without one.
  state().clipBox = {p, q};
  buff_geom(plainOrder(CLIPRECTOP, grown(box, clipMarginOf(box))));
  buff_geom(plainOrder(CLIPBOXOP, state().clipBox));
  clipInDevice(box);
}

void dspLimClip(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspLimClip(p,q);\n\r");
  clipInDevice(intersection(worldBox(p, q), state().window));
}

void dspLLDWin(point_t p, point_t q) {
  const traced_call_t call(p, q, "dspLLDWin(p,q);\n\r");
  // The sum of two coordinates may not fit in 32 bits, hence the wider type. Each corner moves
  // away from the middle by its own distance from it: (0, 0) and (100, 60) have their middle at
  // (50, 30) and become (-50, -30) and (150, 90).
  const int64_t middleX = (int64_t(p.x) + q.x) / 2, middleY = (int64_t(p.y) + q.y) / 2;
  const box_t doubled{moved(p, p.x - middleX, p.y - middleY), moved(q, q.x - middleX, q.y - middleY)};
  dspFlushOrderBuffer(flushState);

  dynamics_window_t& lld = state().lld;
  // The limits can make the area smaller than twice the box. The shift is worked out from this
  // final box, so the cut has to come first.
  lld.box = intersection(doubled, state().limits);
  lld.ndc = {lld.box.ll, ndcShiftFor(lld.box)};
  buff_nogeom(plainOrder(LLDNDCOP, *lld.ndc));
  buff_nogeom(plainOrder(LLDWINOP, lld.box));
  dropAllChunks();
}

void dspSTH(int minh, bool showBox) {
  const traced_call_t call("dspSTH((int)%d,(rboolean_t)%d);\n\r", minh, showBox);
  package().declutterPerMille = minh;
  // The height and the box flag belong to the state and follow dspBegin and dspEnd; the per mille
  // value is kept once for the whole package.
  state().declutterHeight = state().perMilleOfHeight(minh);
  state().declutterBox = showBox;
  sendDeclutter();
}

void dspRTH(int& minh, bool& showBox) {
  const traced_call_t call("dspRTH(&minh,&show_box);\n\r");
  minh = package().declutterPerMille;
  showBox = state().declutterBox;
}

box_t dspBoxXfm(const box_t& box) {
  const traced_call_t call(box, "dspBoxXfm(&outbox,&box);\n\r");
  return trans_box(state().xform, box);
}

int dspVisp(const box_t& box) {
  const traced_call_t call(box, "dspVisp(&box);\n\r");
  // The box is transformed first, since the window is compared with transformed coordinates. The
  // cast relies on the values of relation_t being the 1, -1 and 0 that callers expect.
  return int(box_relation(state().window, trans_box(state().xform, box), package().settings.oversize));
}

}  // namespace kavit
