// The stage that cuts coordinates and lengths to 16 bits, and collects the result for the device. Keeping
// them in range is the business of the normaliser and the clip stage.
#pragma once

#include "display/pipeline/stage.h"

namespace kavit::display {

class compress_stage_t : public stage_t {
 public:
  explicit compress_stage_t(stage_settings_t& settings) : stage_t(settings, compressDump) {}

 private:
  void process(order_bytes_t orders, flush_code_t code) override;
  void passHeld(flush_code_t code);

  order_stream_t held_;
};

}  // namespace kavit::display
