/*
 * Applies the transformation of the current viewport to the orders on their way. The input is cut
 * into runs at the orders that change the transformation or viewport; dotrans takes up such an
 * order first, then copies the others to output_ and edits the copies. A short last run may wait
 * in held_ for later input, and must leave before the next change takes effect.
 */
#include "display/pipeline/transform_stage.h"

#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

bool beginsRun(dsp_opcode_t opcode) {
  return opcode == TRANSOP || opcode == VIEWOP || opcode == CLOSEVIEWOP;
}

// Edits the order in place. A shift touches only the points, other types also the rotation and
// mirroring, and only the general one scales lengths.
void gentrans(editable_order_t order, const dsp_xform_t& block) {
  if (block.trans_type != trans_type_t::shifted) {
    if (order.hasRotation()) order.setRotation(int32_t(int64_t(order.rotation()) + block.rotation));
    if (block.mirroring) order.setFlag(orderMirrored, !order.mirrored());
  }
  if (block.trans_type == trans_type_t::general)
    for (int i = 0; i < order.lengthCount(); ++i)
      order.setLength(i, fix_mul_int(order.length(i), block.scale));
  mapPoints(order, [&](point_t p) { return trans_p(block, p, "transform/gentrans"); });
}

// The two corners that a turn by right angles makes the lower left and the upper right one.
box_t cornersBeforeTurning(box_t box, const dsp_xform_t& block) {
  if (block.rotation < 0 || block.rotation > 360) return box;
  const int angle = block.rotation % 360;
  // A turn by 90 degrees takes (0,0) and (4,2) to (0,0) and (-2,4), which are no longer lower left
  // and upper right. With y exchanged first, (0,2) and (4,0) become (-2,0) and (0,4).
  const bool exchangeX = block.mirroring ? angle == 0 || angle == 270 : angle == 180 || angle == 270;
  const bool exchangeY = block.mirroring ? angle == 180 || angle == 270 : angle == 90 || angle == 180;
  if (exchangeX) std::swap(box.ll.x, box.ur.x);
  if (exchangeY) std::swap(box.ll.y, box.ur.y);
  return box;
}

}  // namespace

void transform_stage_t::process(order_bytes_t orders, flush_code_t code) {
  const auto work = [this](order_bytes_t run, flush_code_t runCode) { dotrans(run, runCode); };
  pending_run_t run(orders);
  for (const dsp_order_t order : orders_t(orders)) {
    if (!beginsRun(order.opcode())) continue;
    // The held orders belong to the transformation still in force, and came before this input.
    held_.release(flushMore, work);
    dotrans(run.before(order), flushMore);
  }
  // If the rest opens with a change, held_ has just been emptied, so that order stays first among
  // the held ones.
  held_.take(run.rest(), code, code, orders.size(), work);
}

void transform_stage_t::dotrans(order_bytes_t run, flush_code_t code) {
  if (wholeOrderAt(run)) {
    const dsp_order_t first(run.data());
    block_.follow(first);
    if (first.opcode() == TRANSOP) {
      *block_ = unpacked(first.operand<packed_xform_t>());
      // The transformation is used up here; a viewport order is passed on.
      run = run.subspan(first.size());
    }
  }
  if (block_->isIdentity()) return passAny(run, code);

  output_.clear();
  for (const dsp_order_t order : orders_t(run)) {
    // Two corners describe only an upright rectangle, so after an oblique turn it has to become a
    // polygon.
    if (order.opcode() != RFILLOP || block_->trans_type == trans_type_t::shifted)
      appendTransformed(order.bytes());
    else if (const box_t corners{order.point(0), order.point(1)}; block_->rotation % 90 == 0)
      appendTransformed(rectangleOrder(RFILLOP, cornersBeforeTurning(corners, *block_)));
    else
      passTurnedRectangle(corners);
  }
  passAny(output_, code);
}

void transform_stage_t::appendTransformed(order_bytes_t bytes) {
  // Kept as an index, since appending may move the buffer.
  const size_t place = output_.size();
  appendOrders(output_, bytes);
  gentrans(editable_order_t(&output_[place]), *block_);
}

void transform_stage_t::passTurnedRectangle(const box_t& corners) {
  // What was collected before goes first, to keep the drawing order.
  pass(output_);
  output_.clear();
  appendTransformed(startFillOrder(corners.ll));
  appendTransformed(sidesOrder(clockwiseCorners(corners)));
  appendTransformed(shortOrder(EFILLOP));
  pass(output_);
  output_.clear();
}

}  // namespace kavit::display
