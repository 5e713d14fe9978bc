/*
 * Copies the orders and rewrites points and lengths in the copy, using the ndc of the current
 * viewport. For each order follow updates that state first, and normalise then converts the long
 * ones in place. Because follow reads a point before it is converted, figureOrigin is in world
 * coordinates.
 */
#include "display/pipeline/normaliser_stage.h"

namespace kavit::display {

namespace {

constexpr int FIGURE_POINT = 2;  // of DYNBEGINOP: the defining point in the moving figure's coordinates

}  // namespace

void normaliser_stage_t::process(order_bytes_t orders, flush_code_t code) {
  if (orders.empty() && code == flushMore) return;
  output_.assign(orders.begin(), orders.end());
  for (const editable_order_t order : editable_orders_t(output_)) {
    follow(order);
    if (order.isLong()) normalise(order);
  }
  // flushWindow, 4, arrives here as 3 after the manager has lowered it, and goes on as flushMore.
  pass(output_, code == flushWindow - 1 ? flushMore : code);
}

void normaliser_stage_t::follow(dsp_order_t order) {
  switch (order.opcode()) {
    case NDCOP:
      record_->ndc = ndcOf(order);
      break;
    case DYNINITOP:
      record_->figureOrigin.reset();
      break;
    case DYNDEFPOSOP:
      record_->figureOrigin = order.point();
      break;
    case SDYNSEGOP:
      // figureNdc is worked out from the old ndc before the exchange puts that aside for
      // EDYNSEGOP.
      record_->outsideFigure = std::exchange(record_->ndc, record_->figureNdc());
      break;
    case EDYNSEGOP:
      record_->ndc = record_->outsideFigure;
      break;
    default:
      record_.follow(order);
  }
}

void normaliser_stage_t::normalise(editable_order_t order) const {
  const ndc_t ndc = record_->ndc;
  const dsp_opcode_t opcode = order.opcode();
  if (opcode == DYNBEGINOP) {
    // Stands before the test for a plain ndc, as the figure's own offset may differ even then.
    for (int i = 0; i < order.pointCount(); ++i)
      order.setPoint(i, (i == FIGURE_POINT ? record_->figureNdc() : ndc).toUnits(order.point(i)));
    return;
  }
  if (ndc == ndc_t{}) return;
  if (opcode == CLIPRECTOP || opcode == HWCLIPOP)
    return order.setOperand(0, ndc.boxInUnits(order.operand<box_t>()));

  // A length has no position, so it is only scaled: with shift 3, 80 becomes 8 times smaller, 10.
  for (int i = 0, count = order.lengthCount(); i < count; ++i)
    order.setLength(i, order.length(i) >> ndc.shift);
  mapPoints(order, [&](point_t p) { return ndc.toUnits(p); });
}

}  // namespace kavit::display
