// What the stages of the pipeline have in common: how they are called and chained, what they know of the
// caller, and the three things that most of them keep.
#pragma once

#include <array>
#include <unordered_map>
#include <utility>

#include "display/diagnostics/order_dump.h"
#include "display/orders/order_batch.h"
#include "display/types.h"

namespace kavit::display {

constexpr view_id UNNAMED_VIEWPORT = -1;  // before the first one is selected
constexpr bool isRealViewport(view_id view) {
  return view != NO_VIEW && view != UNNAMED_VIEWPORT;
}

// Which stages write their input to "outasc.log".
class stage_dumps_t {
 public:
  static constexpr int LEVELS = 12;
  static constexpr bool exists(long level) { return level >= 0 && level < LEVELS; }

  bool isOn(int level) const { return exists(level) && on_[level]; }
  void set(int level, bool on) { on_.at(level) = on; }
  void write(order_bytes_t orders, int level, order_form_t form);

 private:
  std::array<bool, LEVELS> on_{};
  bool started_ = false;  // the first dump of a run empties the file
};

struct stage_settings_t {
  // The caller's state at the flush.
  bool ppLock = false;
  bool ndcOn = true;
  view_id segViewport = UNNAMED_VIEWPORT;
  bool altRender = false;  // the device has no line styles of its own

  // Switches of the whole package.
  bool onePlane = false;
  bool chunks = false;
  bool interrupted = false;
  length_t oversize = 0;
  dsp_expander_switches_t expander;
  stage_dumps_t dumps;
};

// The numbers by which the dumps of the stages are switched on.
enum dump_level_t {
  noDump = -1,
  expanderDump,
  transformDump,
  managerDump,
  stylerDump,
  normaliserDump,
  clipDump,
  compressDump,
  deviceDump = 8,
};

class stage_t {
 public:
  stage_t(stage_settings_t& settings, dump_level_t level, order_form_t form = order_form_t::wide)
      : settings_(settings), level_(level), form_(form) {}
  virtual ~stage_t() = default;
  stage_t(const stage_t&) = delete;
  stage_t& operator=(const stage_t&) = delete;

  // The orders are valid only during the call.
  void receive(order_bytes_t orders, flush_code_t code) {
    if (settings_.dumps.isOn(level_)) settings_.dumps.write(orders, level_, form_);
    process(orders, code);
  }
  void connectTo(stage_t& next) { next_ = &next; }

 protected:
  const stage_settings_t& settings() const { return settings_; }
  void pass(order_bytes_t orders, flush_code_t code = flushMore) { next_->receive(orders, code); }
  // Unless there are neither orders nor a reason to flush.
  void passAny(order_bytes_t orders, flush_code_t code = flushMore) {
    if (!orders.empty() || code != flushMore) pass(orders, code);
  }
  order_batch_t::receiver_t nextStage() {
    return [this](order_bytes_t orders, flush_code_t code) { pass(orders, code); };
  }

 private:
  virtual void process(order_bytes_t orders, flush_code_t code) = 0;

  stage_settings_t& settings_;
  dump_level_t level_;
  order_form_t form_;
  stage_t* next_ = nullptr;
};

// What a stage keeps for each viewport. What it kept before any viewport was named goes to the first new one.
template <class record_t>
class per_viewport_t {
 public:
  per_viewport_t() = default;
  per_viewport_t(const per_viewport_t&) = delete;
  per_viewport_t& operator=(const per_viewport_t&) = delete;

  view_id view() const { return view_; }
  record_t& operator*() const { return *current_; }
  record_t* operator->() const { return current_; }

  // Acts on VIEWOP and CLOSEVIEWOP.
  void follow(dsp_order_t order) {
    if (order.opcode() == VIEWOP) select(order.operand());
    if (order.opcode() == CLOSEVIEWOP) close(order.operand());
  }

 private:
  void select(view_id view) {
    if (view_ == UNNAMED_VIEWPORT && !records_.contains(view))
      records_[view] = std::exchange(*current_, record_t());
    view_ = view;
    current_ = &records_[view];
  }
  void close(view_id view) {
    records_.erase(view);
    if (view == view_) view_ = UNNAMED_VIEWPORT;
    current_ = &records_[view_];
  }

  std::unordered_map<view_id, record_t> records_;
  view_id view_ = UNNAMED_VIEWPORT;
  record_t* current_ = &records_[view_];
};

// The stretch of a stage's input that has been looked at, stays as it is, and has not been handed on yet.
class pending_run_t {
 public:
  explicit pending_run_t(order_bytes_t input) : start_(input.data()), end_(input.data() + input.size()) {}

  // Takes the run up to `order`; the next one begins with that order, or behind it.
  order_bytes_t before(dsp_order_t order) {
    const uint8_t* place = order.bytes().data();
    return {std::exchange(start_, place), place};
  }
  order_bytes_t without(dsp_order_t order) {
    const order_bytes_t run = before(order);
    start_ += order.size();
    return run;
  }
  order_bytes_t rest() { return {std::exchange(start_, end_), end_}; }

 private:
  const uint8_t* start_;
  const uint8_t* end_;
};

// Small inputs that wait for a flush, so that the later stages get few and long ones.
class held_orders_t {
 public:
  template <class work_t>
  void release(flush_code_t code, const work_t& work) {
    work(held_, code);
    held_.clear();
  }

  // Holds `orders` or gives them to `work`. What must make room for them goes with `overflowCode`; they are
  // not held when the input that they belong to is long.
  template <class work_t>
  void take(order_bytes_t orders, flush_code_t code, flush_code_t overflowCode, size_t inputSize,
            const work_t& work) {
    if (held_.size() + orders.size() > BATCH_SIZE) {
      release(overflowCode, work);
      if (code != flushMore || inputSize >= BATCH_SIZE / 2) return work(orders, code);
    }
    appendOrders(held_, orders);
    if (code != flushMore) release(code, work);
  }

 private:
  order_stream_t held_;
};

}  // namespace kavit::display
