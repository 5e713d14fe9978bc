// The expander's work on segments: inserts, calls, chunks and highlighting.
#include "display/diagnostics/errors.h"
#include "display/expansion/expander.h"
#include "runtime/scoped_value.h"

namespace kavit::display {

namespace {

constexpr style_t HIGHLIGHT_STYLE = style_t(0xAAAAAAAA);

// Gives the transformation for a called segment, so that it moves with its caller. Without a
// current transformation the call's own one is returned untouched. Otherwise trans_classify() has
// to run before trans_type is read. A pure shift gets scale 1, rotation 0 and no mirroring; else
// scales multiply, rotations add within 360 (270 + 180 gives 90), and two mirrorings cancel each
// other.
dsp_xform_t transformationOfCall(const dsp_xform_t& call, const dsp_xform_t& current) {
  if (current.isIdentity()) return call;
  dsp_xform_t both = trans_concat(call, current);
  trans_classify(both);
  const bool onlyShifts = both.trans_type == trans_type_t::shifted;
  both.scale = onlyShifts ? 1 : fix_mul(call.scale, current.scale);
  both.rotation = int16_t(onlyShifts ? 0 : (call.rotation + current.rotation) % 360);
  both.mirroring = !onlyShifts && call.mirroring != current.mirroring;
  return both;
}

}  // namespace

// The raised depth_ is what lets callSegment() accept calls; it falls back on return. A segment
// that is not found is reported and the rest of the list still goes on.
void expander_t::insertSegments(dsp_order_t order) {
  const scoped_value_t deeper(depth_, depth_ + 1);
  if (order.opcode() == IASEGOP) {
    for (const shared_segment_t& segment : segments_.all())
      if (segment->displayable) insert(segment, true);
  }
  const bool mayUseChunks =
      settings().oversize == 0 && !settings().expander.suppressChunks && !settings().expander.trackLines;
  for (int at = 0; at < std::ssize(order.operands()); at += sizeof(seg_id)) {
    if (const shared_segment_t segment = segments_.segLookup(order.operand(at)))
      insert(segment, mayUseChunks);
    else
      dspReportError(dsp_error_t::segmentNotFound, order.operand(at), "expander/expander/ISEGOP");
  }
  // Chunks may still be waiting in the list and must go out before whatever follows the insert.
  // The cache is emptied even if the list was, because the inserted orders may have left other
  // attributes behind.
  sendChunkList();
  cache_ = {};
}

// Waiting chunks are sent before a segment that is drawn from its orders; otherwise it would
// overtake segments inserted earlier and end up beneath them.
void expander_t::insert(const shared_segment_t& segment, bool mayUseChunk) {
  if (segment->orders.size() == 0) return;
  if (mayUseChunk && chunksApply(*segment)) return insertAsChunk(*segment);
  sendChunkList();
  insertClipped(*segment, segment->orders.bytes());
}

// A segment with an empty box counts as partly inside, so it is neither skipped nor drawn with
// clipping off.
relation_t expander_t::relationOf(const seg_header_t& segment, const box_t& area) const {
  return isEmpty(segment.box) ? relation_t::partly : box_relation(area, segment.box, settings().oversize);
}

// A chunk holds what the device was given, so it is made and used only when a segment is drawn plainly: not
// transformed, undrawn, invisible, or into a viewport that does not show.
bool expander_t::chunksApply(const seg_header_t& segment) const {
  const expander_context_t& context = *context_;
  // HIGHLIGHT_SEGMENT needs its own test: endHighlighting() inserts it twice with changed orders
  // in between, and sets modeFG with pass(), which context_->mode does not show. A chunk from the
  // first insert would be repeated for the second.
  return settings().chunks && context.rangeCheck && !settings().ppLock && !context.defining &&
         !context.fastDynamics && context.drawMode == modeDraw && context.mode == modeBG &&
         context.transformation.isIdentity() && !context.invisible && segment.id != HIGHLIGHT_SEGMENT &&
         isRealViewport(context_.view());
}

// A finished chunk is only listed, and only if it is visible. Without one, a segment wholly inside
// the dynamics window is built now, visible or not; another is drawn from its orders, and
// chunkBuilt stays false.
void expander_t::insertAsChunk(seg_header_t& segment) {
  const bool visible = relationOf(segment, context_->clipBox) != relation_t::outside;
  if (segment.chunkBuilt) {
    if (visible) chunkList_.appendWord(CHUNKSOP, segment.id);
    return;
  }
  sendChunkList();
  if (relationOf(segment, context_->dynamicsWindow) == relation_t::inside) return buildChunk(segment);

  // For this one segment the device clips to the window instead of the clip rectangle. Both orders
  // go by pass(), so context_ keeps the rectangle that the second one restores.
  pass(plainOrder(CLIPRECTOP, context_->window), flushState);
  if (visible) sendSegment(segment, segment.orders.bytes(), false);
  pass(plainOrder(CLIPRECTOP, context_->clipRectangle), flushState);
}

// Not through receive(): an interrupt in the middle of a segment would leave clipping off for good.
void expander_t::switchClipping(bool on) {
  // pass() goes around process(), so the context is set by hand to stay in step with the device.
  context_->clipping = on;
  pass(shortOrder(on ? CLIPONOP : CLIPOFFOP));
}

// The whole segment goes to the device, which draws it and keeps it.
void expander_t::buildChunk(seg_header_t& segment) {
  // Read before switchClipping() overwrites it, so that clipping which was off stays off at the
  // end. The cache is emptied so that the segment's attribute orders are not dropped as already
  // known: the chunk must carry them itself when it is shown later.
  const bool wasClipping = context_->clipping;
  cache_ = {};
  switchClipping(false);
  pass(plainOrder(KCHUNKOP, segment.id));
  pass(plainOrder(SCHUNKOP, segment.id, segment.box));
  {
    // While chunkInWork_ is set, callSegment() notes this segment as a caller and text is neither
    // decluttered nor left without its brackets. The gap flag is cleared first because
    // callSegment() only ever sets it.
    const scoped_value_t building(chunkInWork_, segment.id);
    chunkHasGap_ = false;
    sendSegment(segment, segment.orders.bytes(), false);
  }
  pass(shortOrder(ECHUNKOP));
  // After an interrupt or a call to a segment that was not found, the chunk counts as not built,
  // and the next insert that may use chunks tries again.
  segment.chunkBuilt = !settings().interrupted && !chunkHasGap_;
  // Records the settings the chunk was drawn with: real widths, round spots and a solid pattern
  // give 1 + 2 + 4 = 7, the same with another pattern 3.
  segment.chunkAttribute = context_->ctxRenderFlags();
  if (wasClipping) switchClipping(true);
}

void expander_t::sendChunkList() {
  if (chunkList_.empty()) return;
  chunkList_.send(flushState);
  cache_ = {};
}

// Behind the segment's id lie pairs of labels, at 4, 12, 20 and so on. Each pair is looked up as a
// range of bytes and inserted by itself; a pair that fails is reported and the next one is tried.
void expander_t::insertParts(dsp_order_t order) {
  const scoped_value_t deeper(depth_, depth_ + 1);
  const shared_segment_t segment = segments_.segLookup(order.operand());
  size_t searchFrom = 0;  // parts mostly come in their order, and a label may occur twice
  for (int at = sizeof(seg_id); at < std::ssize(order.operands()); at += 2 * sizeof(seglab_t)) {
    const seglab_t first = order.operand(at), second = order.operand(at + 4);
    std::optional<size_t> start, stop;
    if (segment) {
      const labelled_orders_t& orders = segment->orders;
      // The search goes on from where the last part ended, then once more from the beginning for
      // parts out of order. The second label is sought behind the first, so a pair of equal labels
      // spans two occurrences.
      start = orders.findLabel(first, first == DSP_SEGMENT_START ? 0 : searchFrom);
      if (!start) start = orders.findLabel(first);
      if (start) stop = orders.findLabel(second, orders.behindLabel(first, *start));
      if (stop && second == NEXT_LABEL_ONLY) start = orders.behindLabel(first, *start);
    }
    // This one test covers a missing segment and either missing label, since stop is set only
    // after the other two were found.
    if (!stop) {
      dspReportError(dsp_error_t::segmentNotFound, order.operand(), "expander/expander/IPSEGOP");
      continue;
    }
    searchFrom = *stop;
    insertClipped(*segment, segment->orders.bytes().subspan(*start, *stop - *start));
  }
  cache_ = {};
}

// A segment whose box lies wholly inside needs no clipping, and one outside no drawing.
void expander_t::insertClipped(seg_header_t& segment, order_bytes_t orders) {
  // With clipping already off the relation is partly, so neither switch below is sent and clipping
  // is not turned on by mistake.
  const relation_t relation =
      context_->clipping ? relationOf(segment, context_->clipBox) : relation_t::partly;
  if (relation == relation_t::outside) return;
  if (relation == relation_t::inside) switchClipping(false);
  sendSegment(segment, orders, false);
  if (relation == relation_t::inside) switchClipping(true);
}

void expander_t::callSegment(dsp_order_t order) {
  const bool transforms = order.opcode() == CSEGOP;
  const char* tag = transforms ? "expander/expander/CSEGOP" : "expander/expander/CAUXSEGOP";
  if (depth_ == 0) return dspReportError(dsp_error_t::callOutsideSegment, tag);
  const shared_segment_t segment = segments_.segLookup(order.operand());
  if (!segment) {
    chunkHasGap_ = true;
    return dspReportError(dsp_error_t::segmentNotFound, order.operand(), tag);
  }
  // Noted before the test for an empty segment, so that a caller's chunk is known even to a
  // segment that has no orders yet.
  if (chunkInWork_) segment->callers.add(*chunkInWork_);
  if (segment->orders.size() == 0) return;

  const dsp_xform_t call = transforms ? unpacked(order.operand<packed_xform_t>(4)) : dsp_xform_t{};
  // A copy, because the order received next changes context_->transformation. That order goes
  // through receive() so that nested calls and text build on the combined transformation.
  const dsp_xform_t outer = context_->transformation;
  if (!call.isIdentity()) receive(transformOrder(transformationOfCall(call, outer)), flushMore);
  sendSegment(*segment, segment->orders.bytes(), true);
  if (!call.isIdentity()) receive(transformOrder(outer), flushMore);
}

// A hit in a called segment counts for the inserted one.
void expander_t::sendSegment(seg_header_t& segment, order_bytes_t orders, bool isCall) {
  // A segment that calls itself, directly or through others, is left out at the inner call; this
  // ends the recursion.
  if (segment.expanding) return;
  const scoped_value_t expanding(segment.expanding, true);
  if (context_->picking && !isCall) sendStored(plainOrder(SEGHEREOP, segment.id));
  if (context_->picking && settings().expander.filterPicks)
    sendUnmasked(orders);
  else
    sendStored(orders);
}

// Received orders run through this stage again, which is how calls and text inside a segment get
// expanded in turn.
void expander_t::sendStored(order_bytes_t orders) {
  if (context_->expand)
    receive(orders, flushMore);
  else
    pass(orders);
}

// Cuts the orders at each pick mask that changes whether they can be hit. With pickMask 2, a mask
// of 1 sends what came before and stops; a mask of 4 changes nothing; a mask of 3 starts again.
// The last label is then repeated, since it may have stood in the part left out.
void expander_t::sendUnmasked(order_bytes_t orders) {
  pending_run_t run(orders);
  std::optional<seglab_t> label;
  bool sending = true;
  for (const dsp_order_t order : orders_t(orders)) {
    if (order.opcode() == LABELOP) label = order.operand();
    if (order.opcode() != PMASKOP || sending == ((order.operand() & context_->pickMask) != 0)) continue;
    const order_bytes_t before = run.without(order);
    if (sending)
      sendStored(before);
    else if (label)
      sendStored(plainOrder(LABELOP, *std::exchange(label, {})));
    sending = !sending;
  }
  if (sending) sendStored(run.rest());
}

// From here live() is false unless picking, until endHighlighting() closes the segment.
void expander_t::startHighlighting() {
  pass(plainOrder(SSEGOP, HIGHLIGHT_SEGMENT));
  context_->defining = true;
}

// What was recorded is drawn as it is, and once more as a dotted outline in the overlay.
void expander_t::endHighlighting() {
  const auto insertRecorded = plainOrder(ISEGOP, HIGHLIGHT_SEGMENT);
  pass(shortOrder(ESEGOP), flushStore);
  context_->defining = false;
  pass(transformOrder({}));
  if (!settings().onePlane) receive(insertRecorded, flushStore);

  // Only after the first insert, which needs the recorded attributes; the second must keep those
  // set below.
  if (const shared_segment_t recorded = segments_.segLookup(HIGHLIGHT_SEGMENT))
    recorded->orders.blankAttributes();
  pass(shortOrder(MODEOP, modeFG));
  pass(plainOrder(SWSTYLEOP, software_style_t{}));
  pass(plainOrder(HWSTYLEOP, HIGHLIGHT_STYLE));
  pass(widthOrder(0));
  pass(shortOrder(PATTERNOP, DSP_TRANSPARENT));
  receive(insertRecorded, flushMore);
  pass(plainOrder(KSEGOP, HIGHLIGHT_SEGMENT));

  // The attributes above went by pass(), so context_ still holds the values from before and they
  // can be restored from it. MODEOP is sent twice because mode and drawMode are kept apart.
  // Without real widths the width stays 0.
  const expander_context_t& context = *context_;
  pass(transformOrder(context.transformation));
  pass(shortOrder(MODEOP, context.mode));
  pass(shortOrder(MODEOP, context.drawMode));
  pass(plainOrder(SWSTYLEOP, context.softwareStyle));
  pass(plainOrder(HWSTYLEOP, context.hardwareStyle));
  if (context.realWidths) pass(widthOrder(context.width));
  pass(shortOrder(PATTERNOP, context.pattern));
}

}  // namespace kavit::display
