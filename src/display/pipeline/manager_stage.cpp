/*
 * Diverts orders into an open definition and lets them pass to the next stage otherwise. carryOut
 * looks at each order in turn: openers and closers change definition_, kills and cuts act on the
 * stores, and the rest stay in the run. Before definition_ changes, the run so far must be handed
 * over, because keepOrPass chooses its goal by definition_. The finished definition goes to the
 * segment or font store in enddef.
 */
#include "display/pipeline/manager_stage.h"

#include "display/orders/fixed_orders.h"

namespace kavit::display {

namespace {

// spare is the room left before the chunk of the segment is outgrown. With 100 spare, 40 bytes
// leave 60 and the chunk stays; with 30 spare, the chunk is forgotten.
void appendToSegment(seg_header_t& segment, order_bytes_t orders) {
  segment.orders.append(orders);
  if (orders.size() > segment.spare) segment.forgetChunk();
  segment.spare -= std::min(segment.spare, orders.size());
}

}  // namespace

void manager_stage_t::process(order_bytes_t orders, flush_code_t code) {
  held_.take(orders, code, flushMore, orders.size(),
             [this](order_bytes_t run, flush_code_t runCode) { manager(run, runCode); });
}

void manager_stage_t::manager(order_bytes_t orders, flush_code_t code) {
  pending_run_t run(orders);
  for (const dsp_order_t order : orders_t(orders)) carryOut(order, run);
  // Inside a definition the flush ends here, as its orders are kept. Otherwise flushStore, 1, goes
  // on as 0, which later stages take for flushMore.
  if (definition_)
    keepOrPass(run.rest());
  else
    pass(run.rest(), code == flushMore ? code : code - 1);
}

void manager_stage_t::keepOrPass(order_bytes_t run) {
  if (definition_)
    appendOrders(definition_->orders, run);
  else
    passAny(run);
}

// No order that kills is ever kept in a segment: it would kill again whenever the segment is drawn.
void manager_stage_t::carryOut(dsp_order_t order, pending_run_t& run) {
  // Hands over the orders before this one and leaves this one out. keepOutOfDefinition does so
  // only inside a definition; outside, the order stays in the run and passes on.
  const auto takeOut = [&] { keepOrPass(run.without(order)); };
  const auto keepOutOfDefinition = [&] {
    if (definition_) takeOut();
  };
  switch (order.opcode()) {
    case SSEGOP:
    case ASEGOP:
    case SCHAROP:
    case ACHAROP:
      if (!definition_) pass(run.before(order));
      // A definition that is still open gets its last orders here and is stored by enddef, before
      // open replaces it.
      takeOut();
      enddef();
      return open(order);
    case ESEGOP:
    case ECHAROP:
      takeOut();
      return enddef();
    case USEGOP:
    case VSEGOP:
    case SBOUNDOP:
    case ABOUNDOP:
      return describeSegment(order, run);
    case LABELOP:
      // Inside a definition a label is kept with the orders, where deleteBetweenLabels can find it
      // later.
      if (!definition_) takeOut();
      return;
    case CLIPONOP:
    case CLIPOFFOP:
      return keepOutOfDefinition();
    case KSEGOP:
      takeOut();
      return segments_.kill(order.operand());
    case DELSEGOP:
    case DELLABSOP:
      takeOut();
      return deleteBetweenLabels(order);
    case KASEGOP:
    case KADSEGOP:
      keepOutOfDefinition();
      return segments_.killAll(order.opcode() == KADSEGOP);
    case KCHUNKOP:
    case KACHUNKSOP:
      keepOutOfDefinition();
      // The kill is not kept, but the later stages still have to see it, so it goes ahead by
      // itself.
      if (definition_) pass(order.bytes());
      return;
    case SFONTOP:
      return fonts_.add(order.operand<font_id>(), order.operand(4));
    case KFONTOP:
      keepOutOfDefinition();
      return fonts_.kill(order.operand<font_id>(), "manager/manager/KFONTOP");
    case TFONTOP:
      if (dsp_font_t* font = fonts_.find(order.operand<font_id>(), "manager/manager/TFONTOP"))
        for (order_stream_t& character : font->definitions) character.shrink_to_fit();
      return;
    case SEGMODELOP:
      return segments_.selectModel(order.operand());
    case VIEWOP:
      // Remembered for storeSegment, which gives this viewport to a new segment.
      segViewport_ = settings().ppLock ? settings().segViewport : order.operand();
      return;
    default:
      return;
  }
}

void manager_stage_t::describeSegment(dsp_order_t order, pending_run_t& run) {
  const bool isBox = order.opcode() == SBOUNDOP || order.opcode() == ABOUNDOP;
  if (isBox && !definition_) return;
  keepOrPass(run.without(order));
  if (!definition_) return pass(shortOrder(NULLOP));

  if (!isBox) {
    definition_->displayable = order.opcode() == VSEGOP;
    return;
  }
  const box_t box = boxAround(cornersOf(order));
  // ABOUNDOP adds to the box gathered so far, but an empty box has no extent to add to and is
  // replaced.
  const bool replaces = order.opcode() == SBOUNDOP || isEmpty(definition_->box);
  definition_->box = replaces ? box : united(definition_->box, box);
}

void manager_stage_t::open(dsp_order_t order) {
  definition_ = definition_t{order.opcode()};
  if (order.opcode() == SCHAROP || order.opcode() == ACHAROP) {
    definition_->font = order.operand<font_id>();
    definition_->character = order.operand<uint8_t>(2);
    return;
  }
  definition_->id = order.operand();
  if (order.opcode() != ASEGOP) return;
  // Appending starts from the box and visibility that the segment has, since storeSegment writes
  // both back. If there is no such segment, the definition makes a new one.
  if (const shared_segment_t segment = segments_.segLookup(definition_->id)) {
    definition_->appendTo = segment;
    definition_->displayable = segment->displayable;
    definition_->box = segment->box;
  }
}

void manager_stage_t::enddef() {
  if (!definition_) return;
  if (definition_->opener == SSEGOP || definition_->opener == ASEGOP)
    storeSegment();
  else if (!storeCharacter())
    return;
  definition_.reset();
}

bool manager_stage_t::storeCharacter() {
  dsp_font_t* font = fonts_.find(definition_->font, "manager/enddef");
  if (font && hasSlot(definition_->character)) {
    order_stream_t& character = font->definition(definition_->character);
    // SCHAROP replaces the character, while ACHAROP adds to it.
    if (definition_->opener == SCHAROP) character.clear();
    appendOrders(character, definition_->orders);
  }
  return font != nullptr;
}

void manager_stage_t::storeSegment() {
  shared_segment_t segment = definition_->appendTo.lock();
  // Nothing to append to: the opener was SSEGOP, the id was unknown, or the segment was killed
  // during the definition.
  if (!segment) {
    segments_.add({.id = definition_->id, .viewport = segViewport_});
    segment = segments_.segLookup(definition_->id);
  }
  appendToSegment(*segment, definition_->orders);
  segment->box = definition_->box;
  segment->displayable = definition_->displayable;
}

void manager_stage_t::deleteBetweenLabels(dsp_order_t order) {
  const shared_segment_t segment = segments_.segLookup(order.operand());
  if (!segment) return;
  // The labels may be among what is being appended.
  if (definition_ && definition_->appendTo.lock() == segment)
    appendToSegment(*segment, std::exchange(definition_->orders, {}));

  labelled_orders_t& orders = segment->orders;
  const seglab_t first = order.operand(4), second = order.operand(8);
  const std::optional<size_t> start = orders.findLabel(first);
  // The second search begins behind the first label, so that equal labels, say 7 and 7, find two
  // places and not the same one twice. If either is missing, nothing is erased.
  std::optional<size_t> stop = start ? orders.findLabel(second, orders.behindLabel(first, *start)) : start;
  if (!stop) return;
  // DELLABSOP removes the second label too; DELSEGOP leaves it.
  if (order.opcode() == DELLABSOP) stop = orders.behindLabel(second, *stop);
  orders.erase(*start, *stop);
  // The erased bytes can be filled again: a cut from 40 to 100 gives back 60.
  segment->spare += *stop - *start;
}

}  // namespace kavit::display
