#include "display/pipeline/compress_stage.h"

namespace kavit::display {

namespace {

constexpr size_t MOST_HELD = 2560;

}  // namespace

void compress_stage_t::process(order_bytes_t orders, flush_code_t code) {
  if (held_.size() + orders.size() >= MOST_HELD) passHeld(code);
  for (const dsp_order_t order : orders_t(orders)) appendCompressed(held_, order);
  if (code != flushMore || orders.size() > MOST_HELD) passHeld(code);
}

void compress_stage_t::passHeld(flush_code_t code) {
  pass(held_, code);
  held_.clear();
}

}  // namespace kavit::display
