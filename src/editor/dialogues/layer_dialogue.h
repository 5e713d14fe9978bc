// The layers as the user sees them: the dialogue with a row for each, and the current one in the top bar.
#pragma once

#include "design/items/design_events.h"
#include "uif/types.h"

namespace kavit {
struct design_t;
}
namespace kavit::uic {
class macro_log_t;
}

namespace kavit::editor {

// After a click on that item: a bias gives way to the next, the current layer is active, and an active layer
// is displayed.
void updateLayerDialog(uic::macro_log_t& log, const design_t& design, UIFresourceId_t item);

// Names the current layer in the top bar, whoever changes it.
class layer_sign_t final : design_events_t {
 public:
  explicit layer_sign_t(design_t& design);
  layer_sign_t(const layer_sign_t&) = delete;
  layer_sign_t& operator=(const layer_sign_t&) = delete;
  ~layer_sign_t() override;

 private:
  void showCurrentLayer() const;
  void currentLayerChanged() override { showCurrentLayer(); }
  void designReady() override { showCurrentLayer(); }

  design_t& design_;
};

}  // namespace kavit::editor
