// The stage that keeps orders: while a segment or a character is being defined they end here. It also carries
// out the orders that kill and cut segments and fonts.
#pragma once

#include <memory>
#include <optional>

#include "display/pipeline/stage.h"
#include "display/retained/font_store.h"
#include "display/retained/segment_store.h"

namespace kavit::display {

class manager_stage_t : public stage_t {
 public:
  manager_stage_t(stage_settings_t& settings, segment_store_t& segments, font_store_t& fonts)
      : stage_t(settings, managerDump), segments_(segments), fonts_(fonts) {}

 private:
  struct definition_t {
    dsp_opcode_t opener;
    order_stream_t orders;
    // Of a segment.
    seg_id id = 0;
    std::weak_ptr<seg_header_t> appendTo;  // if that is killed meanwhile, the definition is a new one
    bool displayable = true;
    box_t box;
    // Of a character.
    font_id font = 0;
    int character = 0;
  };

  void process(order_bytes_t orders, flush_code_t code) override;
  void manager(order_bytes_t orders, flush_code_t code);
  void carryOut(dsp_order_t order, pending_run_t& run);
  void describeSegment(dsp_order_t order, pending_run_t& run);
  void keepOrPass(order_bytes_t run);

  void open(dsp_order_t order);
  void enddef();
  bool storeCharacter();
  void storeSegment();
  void deleteBetweenLabels(dsp_order_t order);

  segment_store_t& segments_;
  font_store_t& fonts_;
  held_orders_t held_;
  std::optional<definition_t> definition_;
  view_id segViewport_ = NO_VIEW;
};

}  // namespace kavit::display
