/*
 * Keeps a list of added viewports from the order at the head of each stream, and passes the stream
 * on once for each of them while the list is not empty.
 */
#include "display/expansion/context_expander.h"

#include <algorithm>

#include "display/orders/fixed_orders.h"

namespace kavit::display {

void context_expander_t::process(order_bytes_t orders, flush_code_t code) {
  if (wholeOrderAt(orders)) {
    const dsp_order_t first(orders.data());
    const view_id view = first.operand();
    if (first.opcode() == VIEWOP) added_.clear();
    if (first.opcode() == CLOSEVIEWOP) std::erase(added_, view);
    if (first.opcode() == ADDVIEWOP) {
      if (std::ranges::count(added_, view) == 0) added_.insert(added_.begin(), view);
      // Cut off so that the order itself is not repeated in the viewports.
      orders = orders.subspan(first.size());
    }
  }
  if (added_.empty()) return pass(orders, code);

  pass({}, flushState);
  for (const view_id view : added_) {
    pass(plainOrder(VIEWOP, view), flushState);
    pass(orders, flushState);
  }
}

}  // namespace kavit::display
