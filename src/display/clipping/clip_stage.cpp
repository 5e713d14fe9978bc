/*
 * Cuts a stream of display orders to the clipping rectangle of the current viewport. Each order is
 * first checked for a change of mode or viewport; the others are then clipped into the batch or
 * left in the run of unclipped orders, and remembered last. That sequence matters, because a line
 * or an arc starts at the pen that earlier orders left in the record. The edges of filled shapes
 * go to a shape clipper that keeps its state between calls, while strokes, discs and markers go to
 * free functions that write through the same output.
 */
#include "display/clipping/clip_stage.h"

#include "display/clipping/stroke_clipping.h"
#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

constexpr box_t DRAWABLE_CENTRES{{0, 0}, {LARGEST_RADIUS, LARGEST_RADIUS}};

// The box runs from the text's point by length(1) for each character across and by length(0) up: 5
// characters of 8 by 12 at (100, 50) reach to (140, 62). The product is formed in 64 bits, so a
// long text does not overflow it.
box_t boxOfHardwareText(dsp_order_t order) {
  return {order.point(),
          moved(order.point(), int64_t(order.text().size()) * order.length(1), order.length(0))};
}

// Asked only while a shape is open. Outside of one, arcs and circles are strokes, and labels and
// masks are written at once by the default case of clip().
bool belongsToShape(dsp_opcode_t opcode) {
  return opcode == ARCOP || opcode == CIRCLEOP || opcode == LABELOP || opcode == PMASKOP;
}

}  // namespace

void clip_stage_t::process(order_bytes_t orders, flush_code_t code) {
  pending_run_t run(orders);
  for (const dsp_order_t order : orders_t(orders)) {
    if (changeMode(order, run)) continue;
    if (record_->clipping)
      clip(order);
    else if (order.opcode() == ARCOP)
      passUnclippedArc(order, run);
    remember(order);
  }
  // An empty batch is still sent when the code is not flushMore, so that the code reaches the next
  // stage.
  if (!record_->clipping)
    passAny(run.rest(), code);
  else if (!batch_.empty() || code != flushMore)
    batch_.send(code);
}

bool clip_stage_t::changeMode(dsp_order_t order, pending_run_t& run) {
  const dsp_opcode_t opcode = order.opcode();
  const bool wasOn = record_->clipping;
  if (opcode == CLIPONOP || opcode == CLIPOFFOP)
    record_->clipping = opcode == CLIPONOP;
  else if (opcode == VIEWOP || opcode == CLOSEVIEWOP)
    record_.follow(order);
  else
    return false;

  if (record_->clipping != wasOn) {
    // A VIEWOP must survive the switch: on the way to unclipped it stays in the run, and on the
    // way to clipped it is appended to the batch below. The other orders that switch are left out.
    const order_bytes_t unclipped = opcode == VIEWOP ? run.before(order) : run.without(order);
    if (wasOn)
      batch_.send(flushMore);
    else
      pass(unclipped);
  }
  if (record_->clipping && opcode == VIEWOP) batch_.append(order.bytes());
  return true;
}

void clip_stage_t::passUnclippedArc(dsp_order_t order, pending_run_t& run) {
  const circle_arc_t arc = arcOf(order, record_->pen);
  if (arc.radius <= LARGEST_RADIUS && pointInBox(arc.centre, DRAWABLE_CENTRES)) return;
  if (!output_.forDevice() || arc.centre == arc.start || arc.centre == arc.end) return;
  // What came before the arc goes out first, and the chords are sent at once, so the drawing order
  // holds.
  pass(run.without(order));
  output_.expand_arc(arc);
  batch_.send(flushMore);
}

void clip_stage_t::clip(dsp_order_t order) {
  if (inShape_ && belongsToShape(order.opcode())) return clipShapeOrder(order);
  const auto keepIf = [&](bool visible) {
    if (visible) output_.write(order.bytes());
  };
  switch (order.opcode()) {
    case CLIPRECTOP:
      return;
    case SPICKOP:
    case EPICKOP:
      // Sent before remember() sets or clears the picking flag, so no batch mixes orders from
      // inside and outside a pick.
      return batch_.send(flushMore);
    case MOVEOP:
      return keepIf(pointInBox(order.point(), record_->rectangle));
    case PADOP:
    case DRILLOP:
      return keepIf(strictlyInside(order.point(), record_->rectangle));
    case HTEXTOP:
      return keepIf(boxesOverlap(boxOfHardwareText(order), record_->rectangle));
    case LINEOP:
      return clipLines(order);
    case POINTOP:
      return clipPoints(order);
    case ARCOP:
      return clipArc(output_, arcOf(order, record_->pen));
    case CIRCLEOP:
      return clipCircle(output_, order.length());
    case FCIRCLEOP:
      return clipDisc(output_, order, record_->pen);
    case CFILLOP:
      return clipDisc(output_, order, order.point());
    case RFILLOP:
    case CLIPPEDRECTOP:
      return output_.clippedRectangle(order.opcode(), boxBetween(order.point(0), order.point(1)));
    case FINGEROP:
    case BULLETOP:
      return clipMarker(output_, order, !settings().ppLock);
    case SFILLOP:
    case EFILLOP:
      return clipShapeOrder(order);
    default:
      return output_.write(order.bytes());
  }
}

void clip_stage_t::clipLines(dsp_order_t order) {
  for (int i = 0, count = order.pointCount(); i < count; ++i) {
    const point_t end = order.point(i);
    if (inShape_)
      shape_.lineTo(end);
    else
      clipLine(output_, end);
    // clipLine() takes its start from this pen, so it must advance at each point and not just at
    // the end of the order. In a shape it still matters, as a following arc or circle is built
    // from it.
    record_->pen = end;
  }
}

void clip_stage_t::clipPoints(dsp_order_t order) {
  std::vector<point_t> inside;
  for (int i = 0; i < order.pointCount(); ++i)
    if (strictlyInside(order.point(i), record_->rectangle)) inside.push_back(order.point(i));
  if (inside.empty()) return;
  order_stream_t kept;
  order_writer_t(kept, POINTOP, orderPickable).points(inside);
  output_.write(kept);
}

void clip_stage_t::clipShapeOrder(dsp_order_t order) {
  switch (order.opcode()) {
    case SFILLOP:
      // This closes the contour before, so the last edges of that one are written ahead of its
      // labels.
      shape_.startAt(order.point());
      writePendingLabels();
      inShape_ = true;
      return;
    case EFILLOP:
      writePendingLabels();
      return shape_.finish();
    case ARCOP: {
      const circle_arc_t arc = arcOf(order, record_->pen).measured();
      return shape_.arcTo(arc.end, arc.centre, arc.radius, arc.clockwise);
    }
    case CIRCLEOP:
      return shape_.addDisc(record_->pen, order.length());
    case LABELOP:
      record_->pendingLabel = order.operand();
      return;
    case PMASKOP:
      record_->pendingMask = order.operand();
      return;
    default:
      return;
  }
}

void clip_stage_t::writePendingLabels() {
  // The exchange empties the record, so a label is written once. Of several that came in one
  // contour, only the last is left.
  if (const auto label = std::exchange(record_->pendingLabel, {})) output_.write(plainOrder(LABELOP, *label));
  if (const auto mask = std::exchange(record_->pendingMask, {})) output_.write(plainOrder(PMASKOP, *mask));
}

// Runs in both modes, so the record is right when clipping is turned on. The pen moves even if the
// order was clipped away, and may therefore differ from the device's pen.
void clip_stage_t::remember(dsp_order_t order) {
  clip_record_t& record = *record_;
  switch (order.opcode()) {
    case PADOP:
    case DRILLOP:
    case ARCOP:
    case LINEOP:
    case MOVEOP:
    case POINTOP:
    case SFILLOP:
    case CFILLOP:
      record.pen = order.lastPoint();
      break;
    case EFILLOP:
      inShape_ = false;
      break;
    case CLIPRECTOP:
      record.rectangle = order.operand<box_t>();
      break;
    case WIDTHOP:
      record.width = order.length() == 1 ? 0 : order.length();
      break;
    case STYPEOP:
      record.spotType = order.datum();
      break;
    case PATTERNOP:
      record.pattern = order.datum();
      break;
    case REALWIDTHOP:
      record.realWidths = order.datum() != 0;
      break;
    case RANGECHECKOP:
      record.rangeCheck = order.datum() != 0;
      break;
    case SPICKOP:
      record.picking = true;
      // Changes of width within a pick end with it: EPICKOP puts this one back.
      widthBeforePick_ = record.width;
      break;
    case EPICKOP:
      record.picking = false;
      record.width = widthBeforePick_;
      break;
    default:
      break;
  }
}

}  // namespace kavit::display
