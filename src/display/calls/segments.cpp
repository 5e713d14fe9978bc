// Defining, drawing, cutting and killing segments.
#include "display/calls/segments.h"

#include "display/calls/fonts.h"
#include "display/diagnostics/call_trace.h"
#include "display/diagnostics/errors.h"
#include "display/state/package.h"

namespace kavit {

using namespace display;

namespace {

bool exists(seg_id seg) {
  return package().segments.segLookup(seg) != nullptr;
}

// A segment holds its orders whole and its text as text, for whatever window it is drawn in later.
void openDefinition(dsp_opcode_t opcode, seg_id seg) {
  // These go out before the opcode that opens the segment, so they take effect without becoming
  // part of it. dspESeg sends the opposite of each; an order added here needs its counterpart
  // there.
  buff_nogeom(shortOrder(CLIPOFFOP));
  buff_nogeom(shortOrder(NOEXPTEXTOP));
  if (package().colourDisplay) buff_nogeom(shortOrder(DISHILITEOP));
  buff_nogeom(plainOrder(opcode, seg));
  package().openSegment = seg;
}

void sendBounds(dsp_opcode_t opcode, const box_t& box) {
  buff_geom(longOrder(opcode, withPoints(4), anticlockwiseCorners(box)));
}

// For changes to a stored segment: its chunks are dropped because they were made from the old
// contents, and the flush puts the change into effect before the caller goes on.
void changeSegment(seg_id seg, order_bytes_t order) {
  dropChunksOf(seg);
  buff_nogeom(order);
  dspFlushOrderBuffer(flushStore);
}

void killSegments(dsp_opcode_t opcode) {
  // Without the chunks setting there is nothing to drop.
  if (package().settings.chunks) dropAllChunks();
  buff_nogeom(shortOrder(opcode));
  dspFlushOrderBuffer(flushStore);
}

}  // namespace

void dspSSeg(seg_id seg) {
  const traced_call_t call("dspSSeg((seg_id)%d);\n\r", seg);
  // The open segment is ended even if the start is then refused. After a refusal no segment is
  // open, and further drawing does not go into one.
  if (package().openSegment) dspESeg();
  if (exists(seg)) return dspReportError(dsp_error_t::segmentExists, seg, "segment/dspSSeg");
  openDefinition(SSEGOP, seg);
}

void dspASeg(seg_id seg) {
  const traced_call_t call("dspASeg((seg_id)%d);\n\r", seg);
  // Ending a segment flushes the buffer by itself. Otherwise geometry that waits there was drawn
  // before the append, and is sent off first so that it stays out of the segment.
  if (package().openSegment)
    dspESeg();
  else if (package().buffer.holdsGeometry())
    dspFlushOrderBuffer(flushStore);
  openDefinition(ASEGOP, seg);
}

void dspESeg() {
  // The test stands before the trace, so a call without an open segment is reported but not
  // traced.
  if (!package().openSegment) return dspReportError(dsp_error_t::noSegmentOpen, "segment/dspESeg");
  const traced_call_t call("dspESeg();\n\r");
  // ESEGOP must come first: the orders after it undo those of openDefinition and would otherwise
  // end up in the segment.
  for (const dsp_opcode_t opcode : {ESEGOP, CLIPONOP, EXPTEXTOP}) buff_nogeom(shortOrder(opcode));
  if (package().colourDisplay) buff_nogeom(shortOrder(ENHILITEOP));
  dspFlushOrderBuffer(flushStore);
  // The exchange takes the id and marks the segment as closed in one step. Its chunks go because
  // its contents have changed.
  dropChunksOf(*std::exchange(package().openSegment, {}));
}

bool dspDefining() {
  const traced_call_t call("dspDefining();\n\r");
  return package().openSegment.has_value();
}

void dspUSeg() {
  const traced_call_t call("dspUSeg();\n\r");
  buff_nogeom(shortOrder(USEGOP));
}

void dspVSeg() {
  const traced_call_t call("dspVSeg();\n\r");
  buff_nogeom(shortOrder(VSEGOP));
}

void dspLab(seglab_t label) {
  const traced_call_t call("dspLab((seglab_t)%d);\n\r", label);
  buff_nogeom(plainOrder(LABELOP, label));
}

void dspLabel(seglab_t label, pick_mask mask) {
  const traced_call_t call("dspLabel((seglab_t)%d,(pick_mask)0x%x);\n\r", label, mask);
  buff_nogeom(plainOrder(LABELOP, label));
  // Sent after the label, so the mask stands among the orders that the label names.
  buff_nogeom(plainOrder(PMASKOP, mask));
}

void dspLevel(int level) {
  const traced_call_t call("dspLevel((int)%d);\n\r", level);
  buff_nogeom(plainOrder(LEVELOP, level));
}

void dspSBound(const box_t& box) {
  const traced_call_t call(box, "dspSBound(box);\n\r");
  sendBounds(SBOUNDOP, box);
}

void dspABound(const box_t& box) {
  const traced_call_t call(box, "dspABound(box);\n\r");
  sendBounds(ABOUNDOP, box);
}

void dspUBound() {
  const traced_call_t call(
      "box.ll.x= MINCOORD;box.ll.y= MINCOORD;box.ur.x= MAXCOORD;box.ur.y= MAXCOORD;dspUBound();\n\r");
  // A box over the whole coordinate range takes the place of the bound, so there is no separate
  // order for removing it.
  sendBounds(SBOUNDOP, WHOLE_RANGE);
}

bool dspISeg(seg_id seg) {
  const traced_call_t call("dspISeg((seg_id)%d);\n\r", seg);
  // False can also mean that dynamic drawing is suppressed, even though the segment exists.
  if (package().dynamicSuppression || !exists(seg)) return false;
  package().buffer.addSegment(seg);
  return true;
}

void dspIASeg() {
  const traced_call_t call("dspIASeg();\n\r");
  buff_geom(shortOrder(IASEGOP));
}

bool dspIPSeg(seg_id seg, seglab_t from, seglab_t to) {
  const traced_call_t call("dspIPSeg((seg_id)%d,(seglab_t)%d,(seglab_t)%d);\n\r", seg, from, to);
  const shared_segment_t segment = package().segments.segLookup(seg);
  const std::optional<size_t> start = segment ? segment->orders.findLabel(from) : std::nullopt;
  // The second label is looked for from the place of the first. In a segment with labels 1, 2, 3
  // in that order, the part from 1 to 3 is found, but from 3 to 1 is not.
  if (!start || !segment->orders.findLabel(to, *start)) return false;
  package().buffer.addSegmentPart(seg, from, to);
  return true;
}

bool dspFastIPSeg(seg_id seg, seglab_t from, seglab_t to) {
  const traced_call_t call("dspFastIPSeg((seg_id)%d,(seglab_t)%d,(seglab_t)%d);\n\r", seg, from, to);
  package().buffer.addSegmentPart(seg, from, to);
  // True says nothing about whether the segment or its labels exist.
  return true;
}

bool dspCSeg(seg_id seg) {
  const traced_call_t call("dspCSeg((seg_id)%d);\n\r", seg);
  if (!exists(seg)) return false;
  // The transformation is packed into the order now, so a later change to the state does not move
  // this call. dspCAuxSeg sends the id without one.
  buff_geom(plainOrder(CSEGOP, seg, packed(state().xform)));
  return true;
}

bool dspCAuxSeg(seg_id seg) {
  const traced_call_t call("dspCAuxSeg((seg_id)%d);\n\r", seg);
  if (!exists(seg)) return false;
  buff_geom(plainOrder(CAUXSEGOP, seg));
  return true;
}

void dspSHilite() {
  const traced_call_t call("dspSHilite();\n\r");
  buff_nogeom(shortOrder(SHILITEOP));
}

void dspEHilite() {
  const traced_call_t call("dspEHilite();\n\r");
  buff_nogeom(shortOrder(EHILITEOP));
}

bool dspKSeg(seg_id seg) {
  const traced_call_t call("dspKSeg((seg_id)%d);\n\r", seg);
  // Without a segment of this number, neither an order nor a flush is sent.
  if (!exists(seg)) return false;
  changeSegment(seg, plainOrder(KSEGOP, seg));
  return true;
}

void dspKASeg() {
  const traced_call_t call("dspKASeg();\n\r");
  // The fonts go along with the segments here; dspKADSeg leaves them in place.
  dspKAFonts();
  killSegments(KASEGOP);
}

void dspKADSeg() {
  const traced_call_t call("dspKADSeg();\n\r");
  killSegments(KADSEGOP);
}

void dspDelete(seg_id seg, seglab_t from, seglab_t to) {
  const traced_call_t call("dspDelete((seg_id)%d,(seglab_t)%d,(seglab_t)%d);\n\r", seg, from, to);
  // Sent without looking whether the segment or the labels exist, and the caller gets no answer.
  changeSegment(seg, plainOrder(DELSEGOP, seg, from, to));
}

void dspDelLabs(seg_id seg, seglab_t from, seglab_t to) {
  const traced_call_t call("dspDelLabs((seg_id)%d,(seglab_t)%d,(seglab_t)%d);\n\r", seg, from, to);
  changeSegment(seg, plainOrder(DELLABSOP, seg, from, to));
}

bool dspExists(seg_id seg, seglab_t label) {
  const traced_call_t call("dspExists((seg_id)%d,(seglab_t)%d);\n\r", seg, label);
  const shared_segment_t segment = package().segments.segLookup(seg);
  // A missing segment and a missing label both give false.
  return segment && segment->orders.findLabel(label);
}

void dspSelModel(model_id model) {
  const traced_call_t call("dspSelModel((model_id)%d);\n\r", model);
  // The state keeps the model for dspInqModel to give back; the order passes it on to the
  // segments.
  state().model = model;
  buff_nogeom(plainOrder(SEGMODELOP, model));
  dspFlushOrderBuffer(flushStore);
}

model_id dspInqModel() {
  const traced_call_t call("dspInqModel(&model_id);\n\r");
  return state().model;
}

void dspSwitchSegs(view_id from, view_id to) {
  const traced_call_t call("dspSwitchSegs((view_id)%d,(view_id)%d);\n\r", from, to);
  // Changes the stored segments in place, and sends no order for it.
  for (const shared_segment_t& segment : package().segments.all())
    if (segment->viewport == from) segment->viewport = to;
}

}  // namespace kavit
