// While a tool routes or moves a net by hand, a panel shows its length and its delays: the rule, the value at
// the start, the value now. Frames around the open connection tell how far a detour may go. It follows the
// overlay of the active tool by itself, and stays on the screen after the tool until it is closed.
#pragma once

#include <optional>

#include "checks/delay_check.h"
#include "design/interaction/overlay.h"
#include "design/items/design_events.h"
#include "reports/reporter.h"

namespace kavit {

class delay_panel_t : design_events_t {
 public:
  // Both must outlive the panel.
  delay_panel_t(design_t& design, reporter_t& reporter);
  delay_panel_t(const delay_panel_t&) = delete;
  delay_panel_t& operator=(const delay_panel_t&) = delete;
  ~delay_panel_t() override;

  bool followsTool() const { return net_ != nullptr; }
  // To be drawn with the overlay: the inner frame dashed, the outer one solid; a distance below 1 is no
  // frame.
  const std::optional<delay_frame_t>& frame() const { return frame_; }

 private:
  struct figures_t {
    double length = 0;
    delay_range_t delays;
  };

  void overlayChanged() override;
  void designClosing() override;

  void showDelayPanel(item_t& item);
  void updateDelayPanel();
  void closeDelayPanel();
  void setDelayPanelItem(item_t* item);

  pad_item_t* pad() const;
  double layerChangeDelay(const pad_item_t& to) const;
  figures_t currentFigures() const;
  report_t panelOf(const figures_t& current) const;
  std::optional<delay_frame_t> frameOf(const delay_range_t& delays) const;

  design_t& design_;
  reporter_t& reporter_;
  net_t* net_ = nullptr;
  item_handle_t item_;  // what the tool works on
  item_handle_t pad_;   // whose delays are shown
  figures_t initial_;
  std::optional<delay_frame_t> frame_;
};

}  // namespace kavit
