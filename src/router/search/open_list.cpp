/*
 * Holds the open nodes of a search in linked blocks of up to 64 entries and hands out the next one
 * to expand. A node enters through the buffer; merge sets the weights, sorts the buffer and places
 * its nodes from the current entry on, and pop walks on from there over closed nodes. Entries copy
 * estimate and cost, so a listed node whose content changes has to go through update. The node's
 * block pointer, the block's count and last, and the current place must stay in step through
 * insert and unlink.
 */
#include "router/search/open_list.h"

#include <algorithm>
#include <array>
#include <utility>

#include "router/search/node_store.h"
#include "router/search/search.h"
#include "router/search/short_sort.h"

namespace kavit {

namespace {

constexpr size_t MOST_WAITING = 1000;

template <class T>
int sign(T a, T b) {
  return (a > b) - (a < b);
}

}  // namespace

// Each criterion counts only when those before it tie. A node that is too short comes behind the
// others whatever its key, so keys alone cannot order a list that holds one.
int node_order_t::compare(const search_node_t& a, const search_node_t& b) const {
  if (a.tooShort != b.tooShort) return a.tooShort ? 1 : -1;
  if (a.tooShort && a.delayKey != b.delayKey) return a.delayKey > b.delayKey ? -1 : 1;
  if (const int byKey = sign(key(a.estimate, a.cost), key(b.estimate, b.cost))) return byKey;
  if (a.cost != b.cost) return a.cost > b.cost ? -1 : 1;
  if (a.layer != b.layer) {
    const layer_table_t& layers = search_.design.layers;
    if (const int byLetter = sign(layers[a.layer].isAntiTrack(), layers[b.layer].isAntiTrack()))
      return byLetter;
    if (const int byRank = sign(rank(a.layer), rank(b.layer))) return byRank;
  }
  // Taken in 64 bits, since the area of a large rectangle does not fit into 32.
  const auto size = [](const search_node_t& node) {
    return std::pair(int64_t{node.box.ur.x} - node.box.ll.x, int64_t{node.box.ur.y} - node.box.ll.y);
  };
  const auto [widthA, heightA] = size(a);
  const auto [widthB, heightB] = size(b);
  if (const int byArea = sign(widthB * heightB, widthA * heightA)) return byArea;
  if (const int byBorder = sign(widthB + heightB, widthA + heightA)) return byBorder;
  const auto rest = [](const search_node_t& node) {
    const box_t& box = node.box;
    return std::array<int32_t, 6>{box.ll.x, box.ll.y, box.ur.x, box.ur.y, node.layer, node.openSides};
  };
  return sign(rest(a), rest(b));
}

int node_order_t::rank(int layer) const {
  return search_.layerRank[static_cast<size_t>(layer)];
}

// A run of the list. Estimates and costs stand beside each other, so that a look through the run does not
// touch the nodes.
struct open_block_t {
  static constexpr int CAPACITY = 64;

  open_block_t *next = nullptr, *previous = nullptr;
  int count = 0;
  int last = -1;  // the node that comes last in the order, under the weights of that number
  uint32_t weightsNumber = 0;
  std::array<int32_t, CAPACITY> estimates, costs;
  std::array<stored_node_t*, CAPACITY> nodes;

  // The node must be in this block: nothing else ends the loop.
  int indexOf(const stored_node_t& node) const {
    int i = 0;
    while (nodes[i] != &node) ++i;
    return i;
  }
  void set(int i, stored_node_t& node) {
    nodes[i] = &node;
    estimates[i] = node.estimate;
    costs[i] = node.cost;
    node.block = this;
  }
  // Moves the entries from `from` on by one, and takes the last one along.
  void shift(int from, int by) {
    // `by` is 1 or -1. With 1 the block must have room, and the entry at `from` is free to be set
    // afterwards; with -1 the entry before `from` is overwritten, which is how unlink removes one.
    const auto move = [&](auto& values) {
      if (by > 0)
        std::copy_backward(values.begin() + from, values.begin() + count, values.begin() + count + 1);
      else
        std::copy(values.begin() + from, values.begin() + count, values.begin() + from - 1);
    };
    move(estimates);
    move(costs);
    move(nodes);
    count += by;
  }
};

// clear only moves the blocks to the spare ones, so it has to run before these are deleted.
open_list_t::~open_list_t() {
  clear();
  while (spare_) delete std::exchange(spare_, spare_->next);
}

void open_list_t::clear() {
  while (first_) dropBlock(first_);
  current_ = {};
  waiting_.clear();
  anyTooShort_ = false;
}

// The 1001st waiting node forces a merge of the 1000 before it. Of the buffer only the lowest
// estimate is remembered, with the larger cost on a tie.
void open_list_t::add(stored_node_t& node) {
  if (node.block) unlink(node);
  if (waiting_.size() == MOST_WAITING) merge();
  if (waiting_.empty() || node.estimate < bestEstimate_ ||
      (node.estimate == bestEstimate_ && node.cost > bestCost_)) {
    bestEstimate_ = node.estimate;
    bestCost_ = node.cost;
    bestLayer_ = node.layer;
  }
  waiting_.push_back({0, &node});
}

// A waiting node has no block yet; the merge gives it one, so that unlink can find it.
void open_list_t::remove(stored_node_t& node) {
  if (!node.block) merge();
  unlink(node);
}

// A waiting node needs nothing here, as merge reads its values from the node itself.
void open_list_t::update(stored_node_t& node) {
  if (!node.block) return;
  node.block->set(node.block->indexOf(node), node);
  node.block->last = -1;
  anyTooShort_ |= node.tooShort;
}

// The node returned must be closed by the caller before the next one can follow; until then it is
// returned again unless a waiting node goes ahead of it. At the end of the list the buffer is
// merged even if nothing in it would come first.
stored_node_t* open_list_t::pop() {
  if (!first_) merge();
  while (first_) {
    stored_node_t* node = current_.block->nodes[current_.index];
    if (!node->closed) {
      if (waiting_.empty() || !waitingComesFirst(*node)) return node;
      merge();
      node = current_.block->nodes[current_.index];
      if (!node->closed) return node;
    } else if (current_.block != last_ || current_.index + 1 < last_->count) {
      step();
    } else if (!waiting_.empty()) {
      merge();
    } else {
      return nullptr;
    }
  }
  return nullptr;
}

// A cheap test whether a merge is due, under the weights of the last merge. It looks only at the
// remembered waiting node: with both weights 1, (estimate 100, cost 10) has key 90 and hides a
// waiting (105, 50) with key 55.
bool open_list_t::waitingComesFirst(const search_node_t& node) const {
  const int64_t waiting = order_.key(bestEstimate_, bestCost_), other = order_.key(node.estimate, node.cost);
  if (waiting != other) return waiting < other;
  if (bestCost_ != node.cost) return bestCost_ > node.cost;
  return order_.rank(bestLayer_) < order_.rank(node.layer);
}

// The level grows with the number of nodes up to the cap. With factor 2 and margin 10, level 10
// gives the weights 20 and 20, level 90 gives 180 and 100: cost then counts 1.8 times as much as
// estimate. A new weightsNumber_ makes what the blocks remember as their last node void.
void open_list_t::setWeights() {
  const cost_settings_t& settings = search_.settings;
  const open_list_limits_t& limits = search_.costs.openListLimits;
  const int64_t connections = int64_t{search_.design.totalConnections} * settings.mergeBatch;
  const int64_t expected = std::clamp<int64_t>(connections, 1, std::max(search_.nodeBudget, 1));
  const int64_t nodes = storedNodes(search_) + static_cast<int64_t>(waiting_.size());
  const int64_t level = search_.costs.byEstimateAlone
                            ? 0
                            : std::min<int64_t>(limits.offset + nodes * limits.scale / expected, limits.cap);
  const auto weight = [](int64_t value) { return std::clamp<int64_t>(value, 1, INFINITE_COST); };
  if (order_.setWeights(weight(level * settings.mergeFactor), weight(level + settings.mergeMargin)))
    ++weightsNumber_;
}

void open_list_t::merge() {
  setWeights();
  if (waiting_.empty()) return;
  for (waiting_t& waiting : waiting_) {
    waiting.key = order_.key(waiting.node->estimate, waiting.node->cost);
    anyTooShort_ |= waiting.node->tooShort;
  }
  sortShortList(waiting_, [&](const waiting_t& a, const waiting_t& b) {
    // Different keys decide as compare would, as long as no node is too short.
    return a.key != b.key && !anyTooShort_ ? a.key < b.key : order_.compare(*a.node, *b.node) < 0;
  });
  // Starting at the current entry keeps new nodes from landing among expanded ones. As the buffer
  // is sorted, whatever did not come after one waiting node does not come after the next either,
  // so each look goes on where the last one ended.
  place_t at = current_;
  for (const waiting_t& waiting : waiting_) {
    at = firstBehind(waiting, at);
    at = insert(waiting, at);
  }
  waiting_.clear();
}

// False on a tie, so that a new node goes behind an equal one.
bool open_list_t::precedes(const waiting_t& waiting, const open_block_t& block, int index) const {
  const int64_t key = order_.key(block.estimates[index], block.costs[index]);
  if (key != waiting.key && !anyTooShort_) return waiting.key < key;
  return order_.compare(*waiting.node, *block.nodes[index]) < 0;
}

int open_list_t::lastOf(open_block_t& block) const {
  if (block.last >= 0 && block.weightsNumber == weightsNumber_) return block.last;
  int last = 0;
  int64_t lastKey = order_.key(block.estimates[0], block.costs[0]);
  for (int i = 1; i < block.count; ++i) {
    const int64_t key = order_.key(block.estimates[i], block.costs[i]);
    if (key != lastKey && !anyTooShort_ ? key < lastKey
                                        : order_.compare(*block.nodes[i], *block.nodes[last]) <= 0)
      continue;
    last = i;
    lastKey = key;
  }
  block.last = last;
  block.weightsNumber = weightsNumber_;
  return last;
}

// The first node from there on that the waiting one comes before.
open_list_t::place_t open_list_t::firstBehind(const waiting_t& waiting, place_t from) const {
  // If not even the last node of a block in the order comes after the waiting one, none does, and
  // the block is skipped. In the first block that last node may stand before from.index; the scan
  // then finds nothing and goes on.
  for (; from.block; from = {from.block->next, 0}) {
    if (!precedes(waiting, *from.block, lastOf(*from.block))) continue;
    for (; from.index < from.block->count; ++from.index)
      if (precedes(waiting, *from.block, from.index)) return from;
  }
  return {};
}

// The place of the node that `before` named, or behind the last one again. A node that enters in front of the
// current one becomes the current one.
open_list_t::place_t open_list_t::insert(const waiting_t& waiting, place_t before) {
  const bool atEnd = !before.block;
  if (atEnd) {
    if (!last_ || last_->count == open_block_t::CAPACITY) addBlockBehind(last_);
    before = {last_, last_->count};
    if (!current_.block) current_ = before;
  } else if (before.block->count == open_block_t::CAPACITY) {
    // A full block of 64 becomes two of 32, and places that pointed into its second half move
    // along: index 40 becomes index 8 of the new block.
    constexpr int HALF = open_block_t::CAPACITY / 2;
    open_block_t *first = before.block, *second = addBlockBehind(first);
    for (int i = HALF; i < first->count; ++i) second->set(i - HALF, *first->nodes[i]);
    second->count = first->count - HALF;
    first->count = HALF;
    first->last = second->last = -1;
    for (place_t* place : {&before, &current_})
      if (place->block == first && place->index >= HALF) *place = {second, place->index - HALF};
  }
  open_block_t& block = *before.block;
  // Inside a block something behind the new node comes after it; at the end it may be the last one itself.
  if (atEnd && (block.count == 0 || !precedes(waiting, block, lastOf(block))))
    block.last = before.index;
  else if (block.last >= before.index)
    ++block.last;
  // The gap has to be made before the entry is set, or the one standing there would be lost.
  block.shift(before.index, 1);
  block.set(before.index, *waiting.node);
  return atEnd ? place_t{} : place_t{&block, before.index + 1};
}

void open_list_t::unlink(stored_node_t& node) {
  open_block_t& block = *node.block;
  const int index = block.indexOf(node);
  node.block = nullptr;
  block.shift(index + 1, -1);
  if (block.last == index)
    block.last = -1;
  else if (block.last > index)
    --block.last;
  // When the current entry itself goes, its index already names the one behind it. Past the end of
  // the block the next block follows, and past the last block the list starts again at the front,
  // where pop steps over the closed nodes.
  if (current_.block == &block) {
    if (index < current_.index) --current_.index;
    if (current_.index == block.count) current_ = {block.next ? block.next : first_, 0};
  }
  if (block.count > 0) return;
  dropBlock(&block);
  // Only reached when this was the sole block; first_ is null now, and the current place becomes
  // empty with it.
  if (current_.block == &block) current_ = {first_, 0};
}

void open_list_t::step() {
  if (++current_.index == current_.block->count) current_ = {current_.block->next, 0};
}

// Different blocks are told apart by walking from a's block to the end. If just one of the two
// nodes waits in the buffer, the answer is false.
bool open_list_t::isBefore(const stored_node_t& a, const stored_node_t& b) const {
  if (a.block == b.block) return a.block->indexOf(a) < b.block->indexOf(b);
  const open_block_t* block = a.block;
  while (block && block != b.block) block = block->next;
  return block != nullptr;
}

open_block_t* open_list_t::addBlockBehind(open_block_t* before) {
  open_block_t* block = spare_ ? std::exchange(spare_, spare_->next) : new open_block_t;
  block->count = 0;
  block->last = -1;
  block->weightsNumber = weightsNumber_;
  block->previous = before;
  block->next = before ? before->next : first_;
  (block->next ? block->next->previous : last_) = block;
  (before ? before->next : first_) = block;
  return block;
}

// The nodes that the block held keep their pointers to it; unlink clears that of its node
// beforehand.
void open_list_t::dropBlock(open_block_t* block) {
  (block->next ? block->next->previous : last_) = block->previous;
  (block->previous ? block->previous->next : first_) = block->next;
  block->next = spare_;
  spare_ = block;
}

}  // namespace kavit
