/*
 * Gathers orders in one buffer and sends them by swapping it with a second, so that the receiver
 * can append new orders while it still reads the old. The extending calls make room for a whole
 * fresh order before they look at last_. If that sent the batch, last_ is empty and the fresh
 * order is appended.
 */
#include "display/orders/order_batch.h"

#include <algorithm>

#include "display/orders/fixed_orders.h"
#include "runtime/scoped_value.h"

namespace kavit::display {

void order_batch_t::send(flush_code_t code) {
  // The place belongs to the batch that is about to go, and would point at other bytes after the
  // swap.
  last_.reset();
  if (sending_) return;
  const scoped_value_t sending(sending_, true);
  sent_.swap(orders_);
  // The swap brought back the orders of the previous send, which must not go out twice.
  orders_.clear();
  receiver_(sent_, code);
}

size_t order_batch_t::append(order_bytes_t order) {
  makeRoom(order.size());
  last_ = orders_.size();
  appendOrders(orders_, order);
  return *last_;
}

void order_batch_t::overwrite(size_t place, order_bytes_t order) {
  std::ranges::copy(order, &orders_[place]);
}

void order_batch_t::appendPoint(dsp_opcode_t opcode, point_t p) {
  const auto fresh = longOrder(opcode, orderPickable | withPoints(1), p);
  makeRoom(fresh.size());
  if (lastIs(opcode))
    lastOrder().point(p);
  else
    append(fresh);
}

void order_batch_t::appendWord(dsp_opcode_t opcode, int32_t word) {
  const auto fresh = plainOrder(opcode, word);
  makeRoom(fresh.size());
  if (lastIs(opcode))
    lastOrder().operand(word);
  else
    append(fresh);
}

void order_batch_t::appendSegmentPart(int32_t segment, int32_t from, int32_t to) {
  const auto fresh = plainOrder(IPSEGOP, segment, from, to);
  makeRoom(fresh.size());
  if (lastIs(IPSEGOP) && dsp_order_t(&orders_[*last_]).operand() == segment)
    lastOrder().operand(from).operand(to);
  else
    append(fresh);
}

}  // namespace kavit::display
