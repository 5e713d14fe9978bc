// An ordered index of entries that live elsewhere, for tables that are looked up and walked in order while
// entries come and go: a height-balanced tree whose entries stand in its leaves, which are also chained.
// Where no entry is walked to from another one, std::map does.
// The programs here call nothing of this.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <new>
#include <utility>

#include "runtime/failures/failure.h"
#include "runtime/memory/small_records.h"
#include "runtime/program/log.h"

namespace kavit {

enum obbt_error_t : int { OBBT_OK = 0, OBBT_NOT_FOUND = 1, OBBT_DUPLICATE = 3, OBBT_NO_LEAF = 6 };

// The text of a result on the error stream, behind the name if there is one.
void OBBTprintError(const char* name, int code);

enum class tree_duplicates_t {
  none,
  byValue,      // equal entries, but the same entry only once
  byReference,  // the same entry again, too
};
// Whether entries equal to the key or to the ends of a range count.
enum class tree_bounds_t { closed, open };

// In debug and sanitizer builds each rotation checks the tree below it, which makes insertions linear.
#if defined(KAVIT_SANITIZED) || !defined(__OPTIMIZE__)
constexpr bool VERIFY_ROTATIONS = true;
#else
constexpr bool VERIFY_ROTATIONS = false;
#endif

// Both kinds of record are shared by all trees.
constexpr size_t TREE_RECORD_SIZE = 32;
inline constinit record_pool_t treeNodes{TREE_RECORD_SIZE};
inline constinit record_pool_t treeLeaves{TREE_RECORD_SIZE};

inline long obbtNodesInUse() {
  return treeNodes.inUse();
}
inline long obbtLeavesInUse() {
  return treeLeaves.inUse();
}
// When no tree is left.
inline void obbtReleasePools() {
  treeNodes.releaseBlocks();
  treeLeaves.releaseBlocks();
}

template <record_pool_t& POOL>
struct pooled_tree_record_t {
  static void* operator new(size_t size) {
    require(size <= TREE_RECORD_SIZE);
    if (void* record = POOL.take()) return record;
    throw std::bad_alloc();
  }
  static void operator delete(void* record) { POOL.giveBack(record); }
};

// Compare is called with a key and an entry: negative when the key sorts before it, 0 when they are equal,
// positive after it. The key is an entry, or whatever else the comparator takes.
template <class T, class Compare = int (*)(const T&, const T&)>
class balanced_tree_t {
  struct node_t {
    int height = 1;  // 1 for a leaf
  };

 public:
  // Of a run of equal entries only the first leaf is in the tree; the others follow it in the chain.
  struct leaf_t : node_t, pooled_tree_record_t<treeLeaves> {
    explicit leaf_t(T* anEntry) : entry(anEntry) {}
    bool duplicate = false;  // not the first of its run
    bool repeated = false;   // an earlier leaf of the run holds the same entry
    T* entry;
    leaf_t* next = nullptr;
    leaf_t* previous = nullptr;
  };

  // `destroy`, if given, is called once for each entry that the tree lets go of.
  explicit balanced_tree_t(Compare compare, tree_duplicates_t duplicates = tree_duplicates_t::none,
                           std::function<void(T*)> destroy = {})
      : compare_(std::move(compare)), duplicates_(duplicates), destroy_(std::move(destroy)) {}
  balanced_tree_t(const balanced_tree_t&) = delete;
  balanced_tree_t& operator=(const balanced_tree_t&) = delete;
  ~balanced_tree_t() { clear(); }

  leaf_t* firstLeaf() const { return first_; }
  int64_t leafCount() const { return count_; }

  // OBBT_OK or OBBT_DUPLICATE. An equal entry goes directly behind the first of its run, the same entry
  // directly behind itself.
  obbt_error_t addEntry(T* entry) {
    obbt_error_t result = OBBT_OK;
    if (root_)
      root_ = insert(root_, entry, result);
    else
      root_ = first_ = last_ = new leaf_t(entry);
    if (result == OBBT_OK) ++count_;
    return result;
  }

  // The first leaf that is not before the key (closed) or behind it (open); null when there is none.
  template <class Key>
  leaf_t* findLeaf(const Key& key, tree_bounds_t bounds = tree_bounds_t::closed) const {
    if (!root_) return nullptr;
    const int behind = bounds == tree_bounds_t::closed ? 1 : 0;
    node_t* node = root_;
    while (!isLeaf(node)) {
      auto* inner = static_cast<inner_t*>(node);
      node = compare_(key, *keyOf(inner)) >= behind ? inner->right : inner->left;
    }
    auto* leaf = static_cast<leaf_t*>(node);
    return compare_(key, *leaf->entry) >= behind ? nullptr : leaf;
  }
  template <class Key>
  leaf_t* findLeafEqual(const Key& key) const {
    leaf_t* leaf = findLeaf(key);
    return leaf && compare_(key, *leaf->entry) == 0 ? leaf : nullptr;
  }
  template <class Key>
  T* findEntry(const Key& key) const {
    leaf_t* leaf = findLeafEqual(key);
    return leaf ? leaf->entry : nullptr;
  }
  // The leaf that holds this very entry, if it is the first of its run.
  leaf_t* findLeafExact(const T* entry) const {
    leaf_t* leaf = findLeaf(*entry);
    return leaf && leaf->entry == entry ? leaf : nullptr;
  }

  // A range is walked with these two; null ends it.
  template <class Low, class High>
  leaf_t* findRangeFirst(const Low& low, const High& high, tree_bounds_t bounds) const {
    return inRange(findLeaf(low, bounds), high, bounds);
  }
  template <class High>
  leaf_t* findRangeNext(const leaf_t* leaf, const High& high, tree_bounds_t bounds) const {
    return inRange(leaf->next, high, bounds);
  }

  // Removes every leaf that holds this very entry. Equal but different entries stay.
  obbt_error_t deleteEntry(const T* entry) {
    obbt_error_t result = OBBT_NOT_FOUND;
    leaf_t* next = nullptr;
    for (leaf_t* leaf = findLeafEqual(*entry); leaf; leaf = next) {
      next = nextOfRun(leaf);
      if (leaf->entry != entry) continue;
      removeLeaf(leaf);
      result = OBBT_OK;
    }
    return result;
  }
  // Removes all entries that equal the key.
  template <class Key>
  obbt_error_t deleteAll(const Key& key) {
    leaf_t* leaf = findLeafEqual(key);
    if (!leaf) return OBBT_NOT_FOUND;
    removeRun(leaf);
    return OBBT_OK;
  }
  template <class Low, class High>
  obbt_error_t deleteRange(const Low& low, const High& high, tree_bounds_t bounds) {
    // The ends may be entries of the tree: they are not looked at once the first entry has gone.
    leaf_t* leaf = findRangeFirst(low, high, bounds);
    if (!leaf) return OBBT_NOT_FOUND;
    leaf_t* end = leaf;
    while (end && inRange(end, high, bounds)) end = end->next;
    while (leaf != end) leaf = removeRun(leaf);
    return OBBT_OK;
  }
  obbt_error_t deleteLeaf(leaf_t* leaf) {
    if (!leaf) return OBBT_NO_LEAF;
    removeLeaf(leaf);
    return OBBT_OK;
  }
  void clear() {
    deleteNodes(root_);
    root_ = last_ = nullptr;
    count_ = 0;
    while (leaf_t* leaf = first_) {
      first_ = leaf->next;
      if (destroy_ && !leaf->repeated) destroy_(leaf->entry);
      delete leaf;
    }
  }

  // Looks for faults, prints them and returns their number.
  int check(std::FILE* stream) const {
    int faults = 0, number = 0;
    if (root_) checkNode(root_, stream, number, faults);
    int64_t counted = 0;
    for (leaf_t* leaf = first_; leaf; leaf = leaf->next) ++counted;
    if (counted != count_) {
      logFprintf(stream, "Leaf count is incorrect! Its %ld and should be %ld\n", count_, counted);
      ++faults;
    }
    int misplaced = 0;
    for (leaf_t* leaf = first_; leaf && leaf->next; leaf = leaf->next)
      if (compare_(*leaf->entry, *leaf->next->entry) > 0) ++misplaced;
    if (misplaced > 0) {
      logFprintf(stream, "Leaves are incorrectly ordered\n");
      faults += misplaced + 1;
    }
    return faults;
  }

 private:
  // Always has two sons. Its key is the last entry of the left one.
  struct inner_t : node_t, pooled_tree_record_t<treeNodes> {
    node_t* left = nullptr;
    node_t* right = nullptr;
    leaf_t* last = nullptr;  // the last tree leaf below
  };

  static bool isLeaf(const node_t* node) { return node->height == 1; }
  static leaf_t* lastOf(node_t* node) {
    return isLeaf(node) ? static_cast<leaf_t*>(node) : static_cast<inner_t*>(node)->last;
  }
  static T* keyOf(const inner_t* node) { return lastOf(node->left)->entry; }
  static leaf_t* nextOfRun(leaf_t* leaf) {
    return leaf->next && leaf->next->duplicate ? leaf->next : nullptr;
  }

  template <class High>
  leaf_t* inRange(leaf_t* leaf, const High& high, tree_bounds_t bounds) const {
    if (!leaf) return nullptr;
    return compare_(high, *leaf->entry) >= (bounds == tree_bounds_t::closed ? 0 : 1) ? leaf : nullptr;
  }

  // --- Balance ---

  static int balanceOf(const inner_t* node) { return node->right->height - node->left->height; }
  static inner_t* joined(inner_t* node, node_t* left, node_t* right) {
    node->left = left;
    node->right = right;
    node->height = 1 + std::max(left->height, right->height);
    node->last = lastOf(right);
    return node;
  }
  static inner_t* rotatedLeft(inner_t* node) {
    auto* right = static_cast<inner_t*>(node->right);
    node_t* outer = right->right;
    return joined(right, joined(node, node->left, right->left), outer);
  }
  static inner_t* rotatedRight(inner_t* node) {
    auto* left = static_cast<inner_t*>(node->left);
    node_t* outer = left->left;
    return joined(left, outer, joined(node, left->right, node->right));
  }
  static inner_t* verified(inner_t* node) {
    if constexpr (VERIFY_ROTATIONS) {
      int number = 0, faults = 0;
      checkNode(node, stderr, number, faults);
      require(faults == 0);
    }
    return node;
  }
  // The node with these sons, whose heights may differ by two.
  static inner_t* balanced(inner_t* node, node_t* left, node_t* right) {
    joined(node, left, right);
    if (balanceOf(node) > 1) {
      auto* son = static_cast<inner_t*>(right);
      if (balanceOf(son) < 0) node->right = rotatedRight(son);
      return verified(rotatedLeft(node));
    }
    if (balanceOf(node) < -1) {
      auto* son = static_cast<inner_t*>(left);
      if (balanceOf(son) > 0) node->left = rotatedLeft(son);
      return verified(rotatedRight(node));
    }
    return node;
  }

  // --- Coming and going ---

  // Puts a new leaf into the chain; a null place is the front.
  void chainAfter(leaf_t* place, leaf_t* leaf) {
    leaf->previous = place;
    leaf->next = place ? place->next : first_;
    (leaf->previous ? leaf->previous->next : first_) = leaf;
    (leaf->next ? leaf->next->previous : last_) = leaf;
  }

  // Each returns what stands in the node's place afterwards.
  node_t* insert(node_t* node, T* entry, obbt_error_t& result) {
    if (isLeaf(node)) return insertAt(static_cast<leaf_t*>(node), entry, result);
    auto* inner = static_cast<inner_t*>(node);
    if (compare_(*entry, *keyOf(inner)) > 0)
      return balanced(inner, inner->left, insert(inner->right, entry, result));
    return balanced(inner, insert(inner->left, entry, result), inner->right);
  }
  node_t* insertAt(leaf_t* leaf, T* entry, obbt_error_t& result) {
    int order = compare_(*entry, *leaf->entry);
    if (order == 0) {
      result = addDuplicate(leaf, entry);
      return leaf;
    }
    auto added = std::make_unique<leaf_t>(entry);
    auto* node = new inner_t;
    leaf_t* place = leaf->previous;
    if (order > 0)
      for (place = leaf; nextOfRun(place);) place = place->next;
    chainAfter(place, added.get());
    return order < 0 ? joined(node, added.release(), leaf) : joined(node, leaf, added.release());
  }
  obbt_error_t addDuplicate(leaf_t* first, T* entry) {
    if (duplicates_ == tree_duplicates_t::none) return OBBT_DUPLICATE;
    leaf_t* same = first;
    while (same && same->entry != entry) same = nextOfRun(same);
    if (same && duplicates_ == tree_duplicates_t::byValue) return OBBT_DUPLICATE;
    auto* added = new leaf_t(entry);
    added->duplicate = true;
    added->repeated = same != nullptr;
    chainAfter(same ? same : first, added);
    return OBBT_OK;
  }

  // Puts another leaf, or nothing, where a tree leaf stood.
  node_t* replace(node_t* node, leaf_t* old, leaf_t* heir) {
    if (isLeaf(node)) {
      require(node == old);
      return heir;
    }
    auto* inner = static_cast<inner_t*>(node);
    node_t* left = inner->left;
    node_t* right = inner->right;
    node_t*& son = compare_(*old->entry, *keyOf(inner)) > 0 ? right : left;
    son = replace(son, old, heir);
    if (left && right) return balanced(inner, left, right);
    delete inner;
    return left ? left : right;
  }

  void removeLeaf(leaf_t* leaf) {
    require((leaf->previous ? leaf->previous->next : first_) == leaf);
    leaf_t* heir = nextOfRun(leaf);
    if (!leaf->duplicate) {
      root_ = replace(root_, leaf, heir);
      if (heir) heir->duplicate = false;
    }
    // While another leaf holds the same entry, the entry lives on.
    bool letGo = !leaf->repeated;
    for (leaf_t* other = heir; letGo && other; other = nextOfRun(other)) {
      if (other->entry != leaf->entry) continue;
      other->repeated = false;
      letGo = false;
    }
    (leaf->previous ? leaf->previous->next : first_) = leaf->next;
    (leaf->next ? leaf->next->previous : last_) = leaf->previous;
    --count_;
    T* entry = leaf->entry;
    delete leaf;
    if (letGo && destroy_) destroy_(entry);
  }
  // Removes a tree leaf with its duplicates and returns the leaf behind them.
  leaf_t* removeRun(leaf_t* leaf) {
    while (leaf_t* duplicate = nextOfRun(leaf)) removeLeaf(duplicate);
    leaf_t* next = leaf->next;
    removeLeaf(leaf);
    return next;
  }
  static void deleteNodes(node_t* node) {
    if (!node || isLeaf(node)) return;
    auto* inner = static_cast<inner_t*>(node);
    deleteNodes(inner->left);
    deleteNodes(inner->right);
    delete inner;
  }

  // Returns the true height of the node.
  static int checkNode(node_t* node, std::FILE* stream, int& number, int& faults) {
    if (isLeaf(node)) return 1;
    auto* inner = static_cast<inner_t*>(node);
    ++number;
    int left = checkNode(inner->left, stream, number, faults);
    int right = checkNode(inner->right, stream, number, faults);
    if (balanceOf(inner) != right - left || std::abs(right - left) > 1) {
      logFprintf(stream, "Node %d is incorrectly balanced!\n", number);
      logFprintf(stream, "Balance is %d but should be %d\n", balanceOf(inner), right - left);
      faults += 2;
    }
    node_t* last = inner->left;
    while (!isLeaf(last)) last = static_cast<inner_t*>(last)->right;
    if (last != lastOf(inner->left)) {
      logFprintf(stream, "Node %d has the incorrect key!\n", number);
      ++faults;
    }
    return 1 + std::max(left, right);
  }

  Compare compare_;
  tree_duplicates_t duplicates_;
  std::function<void(T*)> destroy_;
  node_t* root_ = nullptr;
  leaf_t* first_ = nullptr;
  leaf_t* last_ = nullptr;
  int64_t count_ = 0;
};

}  // namespace kavit
