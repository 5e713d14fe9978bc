// The one buffer into which the calls of the package write their orders. It knows whether anything was drawn
// since the last transformation, so that a row of transformation calls costs one order.
#pragma once

#include <optional>

#include "display/orders/order_batch.h"
#include "display/transform/transformation.h"
#include "display/types.h"

namespace kavit::display {

class order_buffer_t {
 public:
  explicit order_buffer_t(order_batch_t::receiver_t pipeline);
  order_buffer_t(const order_buffer_t&) = delete;
  order_buffer_t& operator=(const order_buffer_t&) = delete;

  // An order that the transformation does not, or does, act on. One that is too large is reported and left
  // out.
  void buff_nogeom(order_bytes_t order);
  void buff_geom(order_bytes_t order);
  void dspPushTransform(const dsp_xform_t& block);

  // Each of these shares one order with those of its kind that come directly before it.
  void addPoint(dsp_opcode_t opcode, point_t p);
  void addRelations(int16_t first, int16_t second);
  void addSegment(seg_id segment);
  void addSegmentPart(seg_id segment, seglab_t from, seglab_t to);

  bool holdsGeometry() const { return geometry_; }
  // An empty buffer runs through the stages too.
  void flush(flush_code_t code) { batch_.send(code); }

 private:
  bool append(order_bytes_t order, const char* tag);

  order_batch_t batch_;
  bool geometry_ = false;  // since the last transformation
  std::optional<size_t> lastTransform_;
};

}  // namespace kavit::display
