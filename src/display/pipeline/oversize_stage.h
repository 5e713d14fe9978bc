// The stage that grows copper by the oversize, so that a picture shows each item with its spacing. It stands
// before the transformation while an oversize is set.
#pragma once

#include "display/pipeline/stage.h"

namespace kavit::display {

class oversize_stage_t : public stage_t {
 public:
  explicit oversize_stage_t(stage_settings_t& settings) : stage_t(settings, transformDump) {}

 private:
  void process(order_bytes_t orders, flush_code_t code) override;
  void redoversizer(order_bytes_t orders, flush_code_t code);

  held_orders_t held_;
  order_stream_t output_;
};

}  // namespace kavit::display
