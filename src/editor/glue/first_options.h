// The program's defaults suit batch jobs. Work by hand starts better with others, wherever no settings file
// names an option.
#pragma once

#include "design/items/design_events.h"

namespace kavit {
struct design_t;
}

namespace kavit::editor {

class first_options_t final : design_events_t {
 public:
  explicit first_options_t(design_t& design);
  first_options_t(const first_options_t&) = delete;
  first_options_t& operator=(const first_options_t&) = delete;
  ~first_options_t() override;

 private:
  void designLoaded() override;

  design_t& design_;
};

}  // namespace kavit::editor
