// The nodes of a search in the order in which they are expanded. New ones wait in a buffer and are merged
// into the list in bulk; they never move ahead of what was expanded already.
//
// The order depends on weights that change from merge to merge, so that the list as a whole is not sorted: a
// node's place is in front of the first node that comes after it, looking from the current node on. Blocks
// of nodes that know their last one in the order make that look short.
#pragma once

#include <cstdint>
#include <vector>

#include "router/search/search_node.h"

namespace kavit {

struct open_block_t;
struct search_t;

// A node as the store keeps it.
struct stored_node_t : search_node_t {
  open_block_t* block = nullptr;  // where the open list holds it; null while it waits in the buffer
  uint32_t number = 0, next = 0;  // in the store's node table
};

// Which of two nodes comes first.
class node_order_t {
 public:
  explicit node_order_t(const search_t& search) : search_(search) {}

  // Between 1 and the largest integer. Returns whether they changed.
  bool setWeights(int64_t estimateWeight, int64_t costWeight) {
    const bool changed = estimateWeight != estimateWeight_ || costWeight != costWeight_;
    estimateWeight_ = estimateWeight;
    costWeight_ = costWeight;
    return changed;
  }
  // estimate / estimateWeight - cost / costWeight without rounding: smaller comes first.
  int64_t key(int32_t estimate, int32_t cost) const {
    return estimate * costWeight_ - cost * estimateWeight_;
  }
  // -1: a comes first, 1: b does, 0: the order cannot tell them apart.
  int compare(const search_node_t& a, const search_node_t& b) const;
  int rank(int layer) const;

 private:
  const search_t& search_;
  int64_t estimateWeight_ = 1, costWeight_ = 1;
};

class open_list_t {
 public:
  explicit open_list_t(const search_t& search) : search_(search), order_(search) {}
  open_list_t(const open_list_t&) = delete;
  open_list_t& operator=(const open_list_t&) = delete;
  ~open_list_t();

  const node_order_t& order() const { return order_; }
  void clear();

  // Puts a node into the buffer; one that is in the list leaves it.
  void add(stored_node_t& node);
  void remove(stored_node_t& node);
  // The content of a node changed, and it keeps its place.
  void update(stored_node_t& node);
  // The next node that is not closed. It becomes the current one, and stays in the list. Null: none is left.
  stored_node_t* pop();
  // Whether a stands in front of b. Nodes in the buffer stand nowhere.
  bool isBefore(const stored_node_t& a, const stored_node_t& b) const;

 private:
  struct place_t {
    open_block_t* block = nullptr;  // null: behind the last node
    int index = 0;
  };
  struct waiting_t {
    int64_t key;
    stored_node_t* node;
  };

  void setWeights();
  void merge();
  bool waitingComesFirst(const search_node_t& node) const;
  bool precedes(const waiting_t& waiting, const open_block_t& block, int index) const;
  int lastOf(open_block_t& block) const;
  place_t firstBehind(const waiting_t& waiting, place_t from) const;
  place_t insert(const waiting_t& waiting, place_t before);
  void unlink(stored_node_t& node);
  void step();
  open_block_t* addBlockBehind(open_block_t* block);
  void dropBlock(open_block_t* block);

  const search_t& search_;
  node_order_t order_;
  open_block_t *first_ = nullptr, *last_ = nullptr, *spare_ = nullptr;
  place_t current_;
  uint32_t weightsNumber_ = 0;  // changes with the weights
  bool anyTooShort_ = false;    // then keys alone do not tell the order
  std::vector<waiting_t> waiting_;
  int32_t bestEstimate_ = 0, bestCost_ = 0;  // of the nodes in the buffer
  layer_t bestLayer_ = 0;
};

}  // namespace kavit
