/*
 * Writes orders into one batch and remembers where the last transformation lies and whether
 * geometry followed it. While none has, a new transformation is written over the old one. Both
 * facts describe the present batch, so they are dropped whenever it is sent.
 */
#include "display/orders/order_buffer.h"

#include <utility>

#include "display/diagnostics/errors.h"
#include "display/orders/fixed_orders.h"

namespace kavit::display {

order_buffer_t::order_buffer_t(order_batch_t::receiver_t pipeline)
    : batch_([this, pipeline = std::move(pipeline)](order_bytes_t orders, flush_code_t code) {
        geometry_ = false;
        lastTransform_.reset();
        pipeline(orders, code);
      }) {}

bool order_buffer_t::append(order_bytes_t order, const char* tag) {
  if (order.size() > BATCH_SIZE) {
    dspReportError(dsp_error_t::entryTooLarge, tag);
    return false;
  }
  batch_.append(order);
  return true;
}

void order_buffer_t::buff_nogeom(order_bytes_t order) {
  append(order, "buffer/buff_nogeom");
}

void order_buffer_t::buff_geom(order_bytes_t order) {
  // Set after the append, which may itself send the batch and clear the flag.
  if (append(order, "buffer/buff_geom")) geometry_ = true;
}

void order_buffer_t::dspPushTransform(const dsp_xform_t& block) {
  if (lastTransform_ && !geometry_) return batch_.overwrite(*lastTransform_, transformOrder(block));
  // The append may send the batch and reset lastTransform_, so the place is stored afterwards.
  lastTransform_ = batch_.append(transformOrder(block));
  geometry_ = false;
}

void order_buffer_t::addPoint(dsp_opcode_t opcode, point_t p) {
  batch_.appendPoint(opcode, p);
  geometry_ = true;
}

void order_buffer_t::addRelations(int16_t first, int16_t second) {
  // The cast keeps the sign bits of first out of the upper half: first -1 and second 2 give
  // 0x0002FFFF, where plain -1 would wipe out the 2.
  batch_.appendWord(DYNORTHRELOP, second << 16 | uint16_t(first));
}

void order_buffer_t::addSegment(seg_id segment) {
  batch_.appendWord(ISEGOP, segment);
  geometry_ = true;
}

void order_buffer_t::addSegmentPart(seg_id segment, seglab_t from, seglab_t to) {
  batch_.appendSegmentPart(segment, from, to);
  geometry_ = true;
}

}  // namespace kavit::display
