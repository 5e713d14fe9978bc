/*
 * Runs a pick as a recording. A start call flushes what is pending, sends the pick mask and clip
 * rectangle and opens the segment PICK_SEGMENT, so that what is drawn next is stored there. The
 * end call closes that segment, reads its orders to see which labelled parts left something
 * pickable, kills it and sets the clipping back to the window. Between the two, package().pick
 * holds the capacity and whether the drawing was turned. The query for colours stands apart and
 * needs no pick.
 */
#include "display/calls/picking.h"

#include "device/drawing/regions.h"
#include "display/diagnostics/call_trace.h"
#include "display/display.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

// Each labelled part is hit once at most. When the buffer is full, later hits go round it.
int collectHits(order_bytes_t orders, std::span<dsp_pick_hit_t> buffer) {
  // Without this the modulo below would divide by zero.
  if (buffer.empty()) return 0;
  dsp_pick_hit_t part;
  bool partIsHit = false;
  size_t hits = 0;
  for (const dsp_order_t order : orders_t(orders)) {
    // Building a fresh part sets the label back to -1, so a hit before the segment's first label
    // does not carry a label of the previous segment.
    if (order.opcode() == SEGHEREOP) part = {.segment = order.operand()};
    if (order.opcode() == LABELOP) part.label = order.operand();
    if (order.opcode() == SEGHEREOP || order.opcode() == LABELOP) partIsHit = false;
    // The exchange is reached for pickable orders alone, so the first of them marks the part and
    // the rest are skipped. With room for 3, the fifth hit has index 4 and lands in slot 1, over
    // the second hit.
    if (order.pickable() && !std::exchange(partIsHit, true)) buffer[hits++ % buffer.size()] = part;
  }
  return int(std::min(hits, buffer.size()));
}

int endPick(std::span<dsp_pick_hit_t> buffer) {
  if (!package().pick) return 0;
  const pick_t pick = *package().pick;
  // Closes the dspBegin that dspDRC left open for a turned box.
  if (pick.turned) dspEnd();
  buff_nogeom(shortOrder(ESEGOP));
  dspFlushOrderBuffer(flushStore);

  const shared_segment_t left = package().segments.segLookup(PICK_SEGMENT);
  // A negative capacity counts as 0; a capacity of 10 with a buffer of 4 gives 4.
  const size_t capacity = std::min(buffer.size(), size_t(std::max(pick.capacity, 0)));
  const int hits = left ? collectHits(left->orders.bytes(), buffer.first(capacity)) : 0;
  buff_nogeom(plainOrder(KSEGOP, PICK_SEGMENT));
  dspFlushOrderBuffer(flushStore);

  package().pick.reset();
  buff_nogeom(shortOrder(EPICKOP));
  buff_nogeom(plainOrder(CLIPRECTOP, state().window));
  buff_nogeom(plainOrder(CLIPBOXOP, state().window));
  dspFlushOrderBuffer(flushStore);
  return hits;
}

void startPick(int capacity, pick_mask mask, const box_t& rectangle) {
  // Ends a pick that was left open; with an empty buffer its hits are dropped.
  endPick({});
  dspFlushOrderBuffer(flushState);
  package().pick = {capacity};
  buff_nogeom(plainOrder(SPICKOP, mask));
  buff_nogeom(plainOrder(CLIPRECTOP, rectangle));
}

// Segments whose box lies outside `reach` are not even looked at.
void startRecording(const box_t& reach) {
  buff_nogeom(plainOrder(CLIPBOXOP, reach));
  buff_nogeom(plainOrder(SSEGOP, PICK_SEGMENT));
}

box_t boxRoundTurned(const box_t& box, point_t centre, rot_t angle) {
  const dsp_state_scope_t scope;
  dspUnity();
  dspCentre(centre);
  dspTurn(angle);
  return trans_box(state().xform, box);
}

}  // namespace

void dspSPick(int aperture) {
  const traced_call_t call("dspSPick((short) %d);\n\r", aperture);
  state().aperture = int16_t(aperture);
}

void dspPMask(pick_mask mask) {
  const traced_call_t call("dspPMask((pick_mask) 0x%x);\n\r", mask);
  buff_nogeom(plainOrder(PMASKOP, mask));
}

void dspPick(int capacity, point_t p, pick_mask mask) {
  const traced_call_t call("p.x= %d;p.y= %d;dspPick((int) %d,p,(pick_mask)0x%x);\n\r", p.x, p.y, capacity,
                           mask);
  // At least 1, so that a tiny aperture still leaves some room round the point.
  const box_t square = grown({p, p}, std::max(1, state().perMilleOfHeight(state().aperture)));
  startPick(capacity, mask, square);
  startRecording(square);
}

// The clip stage knows only upright rectangles, so what is picked is turned back instead.
void dspDRC(int capacity, point_t p, point_t q, point_t r, rot_t angle, pick_mask mask) {
  const traced_call_t call(
      "p.x= %d;p.y= %d;q.x= %d;q.y= %d;r.x= %d;r.y= %d;dspDRC((int) %d,p,q,r,(rot_t) "
      "%f,(pick_mask)0x%x);\n\r",
      p.x, p.y, q.x, q.y, r.x, r.y, capacity, angle, mask);
  const box_t box{p, q};
  startPick(capacity, mask, box);
  // An angle that truncates to zero needs no transformation, so `turned` stays false and endPick
  // has nothing to close.
  if (truncated(angle) == 0) return startRecording(box);
  startRecording(boxRoundTurned(box, r, angle));
  package().pick->turned = true;
  dspBegin();
  dspCentre(r);
  // For an angle of 30 the drawing is turned by 330, which is 30 the other way.
  dspTurn(360.0 - angle);
}

int dspEPick(std::span<dsp_pick_hit_t> buffer) {
  const traced_call_t call("numpicks = dspEPick(buffer);\n\r");
  return endPick(buffer);
}

int dspEDRC(std::span<dsp_pick_hit_t> buffer) {
  const traced_call_t call("numpicks = dspEDRC(buffer);\n\r");
  return endPick(buffer);
}

int dspInqPickableCols(point_t p, std::span<colidx_t> colours) {
  const traced_call_t call(p, "dspInqPickableCols(p,cols,ncols);\n\r");
  buff_geom(longOrder(PICKCOLSOP, withPoints(2), grown({p, p}, state().perMilleOfHeight(state().aperture))));
  // The order must be carried out before the colours it finds can be read.
  dspFlushOrderBuffer(flushState);
  const std::span<const int> found = vddGetPickableColours();
  const size_t count = std::min(found.size(), colours.size());
  std::ranges::copy(found.first(count), colours.begin());
  return int(count);
}

}  // namespace kavit
