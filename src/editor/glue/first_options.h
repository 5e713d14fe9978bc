// The program's defaults suit batch jobs. Work by hand starts with those of the installed file `editor.set`,
// wherever no other settings file names an option.
#pragma once

#include "design/items/design_events.h"

namespace kavit {
struct design_t;
class settings_t;
}  // namespace kavit

namespace kavit::editor {

class first_options_t final : design_events_t {
 public:
  first_options_t(design_t& design, const settings_t& settings);
  first_options_t(const first_options_t&) = delete;
  first_options_t& operator=(const first_options_t&) = delete;
  ~first_options_t() override;

 private:
  void designLoaded() override;

  design_t& design_;
  const settings_t& settings_;
};

}  // namespace kavit::editor
