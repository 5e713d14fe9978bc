// The stage that turns world coordinates into device coordinates, which fit 16 bits wherever they can be
// seen.
#pragma once

#include <optional>

#include "display/orders/fixed_orders.h"
#include "display/pipeline/stage.h"

namespace kavit::display {

class normaliser_stage_t : public stage_t {
 public:
  explicit normaliser_stage_t(stage_settings_t& settings) : stage_t(settings, normaliserDump) {}

 private:
  struct record_t {
    ndc_t ndc;
    ndc_t outsideFigure;                  // put aside while the moving figure of a rubber band is drawn
    std::optional<point_t> figureOrigin;  // the offset for that figure

    ndc_t figureNdc() const { return {figureOrigin.value_or(ndc.offset), ndc.shift}; }
  };

  void process(order_bytes_t orders, flush_code_t code) override;
  void follow(dsp_order_t order);
  void normalise(editable_order_t order) const;

  per_viewport_t<record_t> record_;
  order_stream_t output_;
};

}  // namespace kavit::display
