// The stage that maps every order through the transformation of its viewport.
#pragma once

#include "display/pipeline/stage.h"
#include "display/transform/transformation.h"

namespace kavit::display {

class transform_stage_t : public stage_t {
 public:
  explicit transform_stage_t(stage_settings_t& settings) : stage_t(settings, transformDump) {}

 private:
  void process(order_bytes_t orders, flush_code_t code) override;
  // Only the first order of a run may change the transformation or the viewport.
  void dotrans(order_bytes_t run, flush_code_t code);
  void appendTransformed(order_bytes_t bytes);
  void passTurnedRectangle(const box_t& corners);

  per_viewport_t<dsp_xform_t> block_;
  held_orders_t held_;
  order_stream_t output_;
};

}  // namespace kavit::display
