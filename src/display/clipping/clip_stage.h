// The stage that cuts every order to the clipping rectangle of its viewport. For the device that keeps
// coordinates within 16 bits; in a pick, whatever is left of an order is a hit.
#pragma once

#include "display/clipping/clip_output.h"
#include "display/clipping/shape_clipper.h"

namespace kavit::display {

class clip_stage_t : public stage_t {
 public:
  explicit clip_stage_t(stage_settings_t& settings) : stage_t(settings, clipDump) {}

 private:
  void process(order_bytes_t orders, flush_code_t code) override;
  // While clipping is on, what is left of each order goes into the batch; while it is off, orders stay in the
  // run. This acts on the orders that change between the two, and is false for all others.
  bool changeMode(dsp_order_t order, pending_run_t& run);
  void passUnclippedArc(dsp_order_t order, pending_run_t& run);
  void clip(dsp_order_t order);
  void clipLines(dsp_order_t order);
  void clipPoints(dsp_order_t order);
  void clipShapeOrder(dsp_order_t order);
  void writePendingLabels();
  void remember(dsp_order_t order);

  per_viewport_t<clip_record_t> record_;
  order_batch_t batch_{nextStage()};
  clip_output_t output_{batch_, record_, settings()};
  shape_clipper_t shape_{output_};
  bool inShape_ = false;
  length_t widthBeforePick_ = 0;
};

}  // namespace kavit::display
