/*
 * Stores segments and edits the orders within them. For each model, the chains hold the segments,
 * hidden ones included, and a second map leads from a number to its newest segment; add and remove
 * have to keep both in step. Each segment's orders come with a label index, which append and erase
 * adjust along with the bytes. Invalidating a chunk spreads from a segment to those that call it.
 */
#include "display/retained/segment_store.h"

#include <algorithm>
#include <utility>

#include "device/drawing/order_writer.h"

namespace kavit::display {

namespace {

constexpr size_t LABEL_SIZE = 8;

bool isAttribute(dsp_opcode_t opcode) {
  return opcode == WIDTHOP || opcode == STYPEOP || opcode == HWSTYLEOP || opcode == COLOUROP ||
         opcode == MODEOP || opcode == SWSTYLEOP;
}

}  // namespace

void labelled_orders_t::append(order_bytes_t orders) {
  // The new labels are sorted by themselves and merged with the old ones. Their places count from
  // the old size, so with 100 bytes present a label at 16 gets place 116; the bytes must therefore
  // be appended last.
  const auto known = std::ssize(labels_);
  for (const dsp_order_t order : orders_t(orders))
    if (order.opcode() == LABELOP)
      labels_.push_back({order.operand(), size() + size_t(order.bytes().data() - orders.data())});
  std::sort(labels_.begin() + known, labels_.end());
  std::inplace_merge(labels_.begin(), labels_.begin() + known, labels_.end());
  appendOrders(bytes_, orders);
}

void labelled_orders_t::erase(size_t start, size_t stop) {
  bytes_.erase(bytes_.begin() + ptrdiff_t(start), bytes_.begin() + ptrdiff_t(stop));
  // After erasing 40 to 60, a label at 50 is gone and one at 72 stands at 52. Shifting keeps the
  // index sorted.
  std::erase_if(labels_,
                [&](const label_place_t& label) { return label.place >= start && label.place < stop; });
  for (label_place_t& label : labels_)
    if (label.place >= stop) label.place -= stop - start;
}

void labelled_orders_t::blankAttributes() {
  // Only the opcode changes, so sizes and label places stay as they are.
  for (editable_order_t order : editable_orders_t(bytes_))
    if (isAttribute(order.opcode())) order.setOpcode(NULLOP);
}

std::optional<size_t> labelled_orders_t::findLabel(seglab_t label, size_t from) const {
  if (label == DSP_SEGMENT_START) return from;
  if (label == DSP_SEGMENT_END) return size();
  if (label == DSP_NEXT_LABEL || label == NEXT_LABEL_ONLY) {
    // The index is sorted by label and not by place, so the next label has to be sought among the
    // orders. For that, from must be the start of an order.
    for (const dsp_order_t order : orders_t(bytes().subspan(from)))
      if (order.opcode() == LABELOP) return size_t(order.bytes().data() - bytes_.data());
    return size();
  }
  // With label 3 at 10 and 50, a search from 16 gives 50. From 60 it lands on another label or the
  // end, which means none.
  const auto found = std::ranges::lower_bound(labels_, label_place_t{label, from});
  if (found == labels_.end() || found->label != label) return std::nullopt;
  return found->place;
}

// Steps over the label itself, which would otherwise be found at once as the end of its own part.
size_t labelled_orders_t::behindLabel(seglab_t label, size_t start) const {
  return label == DSP_SEGMENT_START ? start : std::min(start + LABEL_SIZE, size());
}

shared_segment_t segment_store_t::segLookup(seg_id id) const {
  const auto found = model_->newest.find(id);
  return found == model_->newest.end() ? nullptr : found->second;
}

// The result is a copy that shares the segments, so the store may change while a caller goes
// through it.
std::vector<shared_segment_t> segment_store_t::all() const {
  std::vector<shared_segment_t> segments;
  for (const auto& [number, chain] : model_->chains)
    segments.insert(segments.end(), chain.rbegin(), chain.rend());
  return segments;
}

void segment_store_t::add(seg_header_t segment) {
  const auto shared = std::make_shared<seg_header_t>(std::move(segment));
  model_->chains[chainOf(shared->id)].push_back(shared);
  model_->newest[shared->id] = shared;
}

// The argument must not refer to an element of the chain or of newest, as both are erased from
// while it is still in use.
void segment_store_t::remove(const shared_segment_t& segment) {
  std::vector<shared_segment_t>& chain = model_->chains[chainOf(segment->id)];
  std::erase(chain, segment);
  model_->newest.erase(segment->id);
  // Brings back an older segment of the same number; the newest stands last and wins. The numbers
  // must be compared, as 5 and 2053 share a chain.
  for (const shared_segment_t& other : chain)
    if (other->id == segment->id) model_->newest[other->id] = other;
}

void segment_store_t::kill(seg_id id) {
  if (const shared_segment_t segment = segLookup(id)) remove(segment);
}

// Takes hidden older segments too, since all() includes them.
void segment_store_t::killAll(bool displayableOnly) {
  for (const shared_segment_t& segment : all())
    if (segment->displayable || !displayableOnly) remove(segment);
}

std::vector<seg_id> segment_store_t::segInvalidateChunks(seg_id id) {
  std::vector<seg_id> dropped;
  invalidate(id, dropped);
  return dropped;
}

void segment_store_t::invalidate(seg_id id, std::vector<seg_id>& dropped) {
  const shared_segment_t segment = segLookup(id);
  if (!segment) return;
  // Only built chunks are listed, but the callers are visited in either case.
  if (segment->chunkBuilt) dropped.push_back(id);
  segment->forgetChunk();
  // Emptied before the recursion, so that segments which call each other come to an end: the
  // second visit finds no callers and no built chunk.
  const caller_list_t callers = std::exchange(segment->callers, {});
  for (const seg_id caller : callers.inOrder) invalidate(caller, dropped);
}

void segment_store_t::segResetChunks() {
  for (const shared_segment_t& segment : all()) {
    segment->forgetChunk();
    segment->callers = {};
  }
}

}  // namespace kavit::display
