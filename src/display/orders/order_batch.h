// Collects orders and hands them on, 1536 bytes at most at a time. The order buffer is such a batch, and so
// is the output of every stage that writes new orders.
#pragma once

#include <functional>
#include <optional>

#include "device/drawing/order_writer.h"

namespace kavit::display {

// Why orders are handed on. Stages may hold back what comes with flushMore, and never anything else. The
// segment manager lowers every other code by one.
using flush_code_t = int;
constexpr flush_code_t flushMore = 0;    // the batch is full; more of the same request follows
constexpr flush_code_t flushStore = 1;   // a segment, font or model has changed: as far as the manager
constexpr flush_code_t flushState = 2;   // as far as the device
constexpr flush_code_t flushWindow = 4;  // as far as the normaliser
constexpr flush_code_t flushShow = 100;  // and the device puts its cursor back
constexpr flush_code_t flushSync = 101;  // and the device is called even with nothing to draw

constexpr size_t BATCH_SIZE = maxOrderSize;

class order_batch_t {
 public:
  using receiver_t = std::function<void(order_bytes_t, flush_code_t)>;
  explicit order_batch_t(receiver_t receiver) : receiver_(std::move(receiver)) {}

  bool empty() const { return orders_.empty(); }
  // Hands on what is there, even if that is nothing. Called from within the receiver, it leaves the new
  // orders for the next time.
  void send(flush_code_t code);
  void makeRoom(size_t size) {
    if (orders_.size() + size > BATCH_SIZE) send(flushMore);
  }

  // The result is the place of the order in the batch.
  size_t append(order_bytes_t order);
  void overwrite(size_t place, order_bytes_t order);

  // These extend the last order if it is of the same kind, and else begin a new one.
  void appendPoint(dsp_opcode_t opcode, point_t p);
  void appendWord(dsp_opcode_t opcode, int32_t word);
  // The same kind is here a part of the same segment.
  void appendSegmentPart(int32_t segment, int32_t from, int32_t to);

 private:
  bool lastIs(dsp_opcode_t opcode) const { return last_ && orders_[*last_] == opcode; }
  order_writer_t lastOrder() { return order_writer_t::extend(orders_, *last_); }

  receiver_t receiver_;
  order_stream_t orders_, sent_;
  std::optional<size_t> last_;
  bool sending_ = false;
};

}  // namespace kavit::display
