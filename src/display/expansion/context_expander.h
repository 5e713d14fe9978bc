// The stage before the expander: once viewports have been added with dspAddVp, it repeats every stream in
// each of them, until another viewport is selected.
#pragma once

#include <vector>

#include "display/pipeline/stage.h"

namespace kavit::display {

class context_expander_t : public stage_t {
 public:
  explicit context_expander_t(stage_settings_t& settings) : stage_t(settings, noDump) {}

  // The newest first.
  const std::vector<view_id>& addedViewports() const { return added_; }

 private:
  void process(order_bytes_t orders, flush_code_t code) override;

  std::vector<view_id> added_;
};

}  // namespace kavit::display
