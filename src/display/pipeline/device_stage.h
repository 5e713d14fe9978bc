// The last stage: it splits the stream by viewport and writes each run to the device, and has the device draw
// the chunks that it keeps.
#pragma once

#include <optional>

#include "display/orders/fixed_orders.h"
#include "display/pipeline/stage.h"

namespace kavit::display {

class device_stage_t : public stage_t {
 public:
  explicit device_stage_t(stage_settings_t& settings)
      : stage_t(settings, deviceDump, order_form_t::compressed) {}

 private:
  struct record_t {
    bool realWidths = true;
    ndc_t chunkNdc;
    box_t chunkWindow{{0, 0}, {INT16_MAX, INT16_MAX}};  // the window in the coordinates of the chunks
  };

  void process(order_bytes_t orders, flush_code_t code) override;
  void carryOut(dsp_order_t order, pending_run_t& run);
  void note(dsp_order_t order);
  void displayChunks(dsp_order_t order);
  void setHardwareClip(dsp_order_t order, order_bytes_t run);
  // Writes a run in the middle of the stream, and forgets what it held.
  void writeRun(order_bytes_t run);
  void write(order_bytes_t run, flush_code_t code);

  per_viewport_t<record_t> record_;
  model_id model_ = FIRST_MODEL;
  bool fastDynamics_ = false;

  // What has come since the last write.
  bool clipPending_ = false;
  bool drawNow_ = false;  // a change that the device needs even where nothing can be seen
  bool drawn_ = false;

  // The device gets a filled shape or a chunk in one piece.
  bool inShape_ = false, inChunk_ = false;
  order_stream_t heldBack_;
  // A change of viewport with nothing behind it waits, as the next one may make it needless.
  std::optional<view_id> delayedView_;
};

}  // namespace kavit::display
