// The stages, and the three ways in which orders run through them.
#pragma once

#include "display/clipping/clip_stage.h"
#include "display/expansion/context_expander.h"
#include "display/expansion/expander.h"
#include "display/pipeline/compress_stage.h"
#include "display/pipeline/device_stage.h"
#include "display/pipeline/manager_stage.h"
#include "display/pipeline/normaliser_stage.h"
#include "display/pipeline/oversize_stage.h"
#include "display/pipeline/styler_stage.h"
#include "display/pipeline/transform_stage.h"

namespace kavit::display {

enum class route_t {
  full,
  withoutNdc,  // the device gets world coordinates, in 32 bits
  pick,        // what is left after clipping goes into a segment, and nothing to the device
};

class pipeline_t {
 public:
  pipeline_t(stage_settings_t& settings, segment_store_t& segments, font_store_t& fonts);

  // The route, and whether there is an oversize, may change only after a flush that left no orders in the
  // stages.
  void run(route_t route, order_bytes_t orders, flush_code_t code);
  expander_t& expander() { return expander_; }
  const std::vector<view_id>& addedViewports() const { return contextExpander_.addedViewports(); }

 private:
  class pick_sink_t : public stage_t {
   public:
    explicit pick_sink_t(stage_settings_t& settings) : stage_t(settings, deviceDump) {}

   private:
    void process(order_bytes_t, flush_code_t) override {}
  };

  // The result is the first stage.
  stage_t& connect(route_t route);

  const stage_settings_t& settings_;
  context_expander_t contextExpander_;
  expander_t expander_;
  oversize_stage_t oversize_;
  transform_stage_t transform_;
  manager_stage_t manager_;
  styler_stage_t styler_;
  normaliser_stage_t normaliser_;
  clip_stage_t clip_;
  compress_stage_t compress_;
  device_stage_t device_;
  pick_sink_t pickSink_;
};

}  // namespace kavit::display
