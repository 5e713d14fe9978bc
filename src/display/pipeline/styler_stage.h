// The stage that cuts lines, arcs and circles into dashes for a device without line styles. For the screen it
// passes everything on as it is.
#pragma once

#include "display/clipping/arcs.h"
#include "display/orders/fixed_orders.h"
#include "display/pipeline/stage.h"

namespace kavit::display {

// A line style and the place in it that the next step has.
class dash_pattern_t {
 public:
  explicit dash_pattern_t(software_style_t style = {}) : style_(style) {}

  bool solid() const { return style_.pattern == DSP_SOLID_LINE || style_.length <= 0; }
  length_t stepLength() const { return style_.length; }
  bool drawing() const { return (uint32_t(style_.pattern) & position_) != 0; }
  void advance() { position_ = std::rotr(position_, 1); }
  void restart() { position_ = FIRST_BIT; }

 private:
  static constexpr uint32_t FIRST_BIT = 0x80000000;

  software_style_t style_;
  uint32_t position_ = FIRST_BIT;
};

class styler_stage_t : public stage_t {
 public:
  explicit styler_stage_t(stage_settings_t& settings) : stage_t(settings, stylerDump) {}

 private:
  void process(order_bytes_t orders, flush_code_t code) override;
  // Only the first order of a piece may change the style or the viewport.
  void styler(order_bytes_t piece, flush_code_t code);
  void style(dsp_order_t order);
  void dashLine(point_t end);
  void dashArc(const circle_arc_t& arc);
  void dashCircle(length_t radius);

  per_viewport_t<dash_pattern_t> pattern_;
  point_t pen_;
  order_batch_t output_{nextStage()};
};

}  // namespace kavit::display
