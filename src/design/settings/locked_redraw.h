// For long operations that the user may watch: no redraw while the option `lock` is on, also when that is
// switched in the middle of the operation.
#pragma once

#include <optional>
#include <vector>

#include "design/design.h"
#include "runtime/program/user_interface.h"

namespace kavit {

class locked_redraw_t final : design_events_t {
 public:
  explicit locked_redraw_t(design_t& design) : design_(design) {
    design.listeners.push_back(this);
    optionsChanged();
  }
  ~locked_redraw_t() override { std::erase(design_.listeners, static_cast<design_events_t*>(this)); }

 private:
  void optionsChanged() override {
    if (!design_.options.lockGraphics)
      pause_.reset();
    else if (!pause_)
      pause_.emplace();
  }

  design_t& design_;
  std::optional<redraw_pause_t> pause_;
};

}  // namespace kavit
