#include "display/pipeline/compress_stage.h"

#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

constexpr size_t MOST_HELD = 2560;
constexpr length_t WIDEST_LINE = 16383;

// Only here: the clip stage must know how wide a line is to outline it, and none that is wider than this
// reaches the device as a line.
void appendForDevice(order_stream_t& held, dsp_order_t order) {
  if (order.opcode() == WIDTHOP && order.isLong() && order.length() > WIDEST_LINE)
    appendCompressed(held, dsp_order_t(widthOrder(WIDEST_LINE).data()));
  else
    appendCompressed(held, order);
}

}  // namespace

void compress_stage_t::process(order_bytes_t orders, flush_code_t code) {
  if (held_.size() + orders.size() >= MOST_HELD) passHeld(code);
  for (const dsp_order_t order : orders_t(orders)) appendForDevice(held_, order);
  if (code != flushMore || orders.size() > MOST_HELD) passHeld(code);
}

void compress_stage_t::passHeld(flush_code_t code) {
  pass(held_, code);
  held_.clear();
}

}  // namespace kavit::display
