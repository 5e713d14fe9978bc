// Finds records by box and layer span. Every record in the design is in the tree, except those of junctions,
// connections and error letters; the router keeps an index of its own in a second one. Queries are the
// hottest code of the system: they allocate nothing.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

#include "design/items/item.h"

namespace kavit {

// Up to 16 entries with their boxes: records in a leaf, nodes of the level below in all others. The boxes are
// kept side by side so that one look at a node answers for all its entries.
struct alignas(64) tree_node_t {
  static constexpr int CAPACITY = 16;

  std::array<coord_t, CAPACITY> left, bottom, right, top;
  union entry_t {
    tree_node_t* node;
    item_part_t* part;
  };
  std::array<entry_t, CAPACITY> entries;
  tree_node_t* parent = nullptr;  // in a flat tree: the next leaf
  uint8_t count = 0;
  uint8_t level = 0;  // 0: a leaf
  layer_span_t layers;

  box_t box(int i) const { return {{left[i], bottom[i]}, {right[i], top[i]}}; }

  // The entries whose boxes touch the box, as bits.
  uint32_t touching(const box_t& box) const {
    const uint32_t used = (1u << count) - 1;
#if defined(__SSE2__)
    const __m128i boxLeft = _mm_set1_epi32(box.ll.x), boxBottom = _mm_set1_epi32(box.ll.y);
    const __m128i boxRight = _mm_set1_epi32(box.ur.x), boxTop = _mm_set1_epi32(box.ur.y);
    const auto apart = [&](int i) {
      const auto four = [i](const auto& side) {
        return _mm_load_si128(reinterpret_cast<const __m128i*>(side.data() + i));
      };
      return _mm_or_si128(
          _mm_or_si128(_mm_cmpgt_epi32(four(left), boxRight), _mm_cmpgt_epi32(boxLeft, four(right))),
          _mm_or_si128(_mm_cmpgt_epi32(four(bottom), boxTop), _mm_cmpgt_epi32(boxBottom, four(top))));
    };
    const __m128i lower = _mm_packs_epi32(apart(0), apart(4)), upper = _mm_packs_epi32(apart(8), apart(12));
    return ~static_cast<uint32_t>(_mm_movemask_epi8(_mm_packs_epi16(lower, upper))) & used;
#else
    uint32_t found = 0;
    for (int i = 0; i < CAPACITY; ++i)
      found |= static_cast<uint32_t>((left[i] <= box.ur.x) & (box.ll.x <= right[i]) &
                                     (bottom[i] <= box.ur.y) & (box.ll.y <= top[i]))
               << i;
    return found & used;
#endif
  }
};

// One balanced tree of boxes for each layer span that occurs, so that a query never meets the copper of other
// layers. The order in which records are visited follows from the sequence of insertions and removals alone.
class spatial_tree_t {
 public:
  spatial_tree_t() = default;
  spatial_tree_t(const spatial_tree_t&) = delete;
  spatial_tree_t& operator=(const spatial_tree_t&) = delete;
  ~spatial_tree_t() = default;

  void insert(item_part_t* part);
  void remove(item_part_t* part);
  // After a record's box or layers changed in place.
  void update(item_part_t* part);
  // Builds the whole tree balanced.
  void rebuild();
  // From now on insert only collects, until rebuild: for loading. Queries still find everything, slowly.
  void flatten();
  // Takes all records out, which must still exist. A flat tree is ready for use again afterwards.
  void clear();
  bool isBuilt() const { return !flat_; }
  size_t count() const { return count_; }

  // Calls visit(item_part_t&) for every record whose box touches the box and whose layers meet the span,
  // until it returns true; returns whether it did. The tree must not change meanwhile.
  template <class Visitor>
  bool visit(const box_t& box, layer_span_t layers, Visitor&& visit) const {
    for (const root_t& root : roots_) {
      if (root.layers.low > layers.high) break;
      if (root.layers.high < layers.low) continue;
      for (const tree_node_t* node = root.node; node; node = node->parent)
        if (visitBelow(node, box, visit)) return true;
    }
    return false;
  }

  // The union of all boxes; sides that reach the end of the coordinate range do not count.
  box_t extents() const;

  // Fails when the tree is damaged. Takes time proportional to its size: for tests.
  void check() const;

 private:
  static constexpr int MOST_LEVELS = 16;  // nodes have 5 entries or more: enough for 5^15 records

  struct root_t {
    layer_span_t layers;
    tree_node_t* node = nullptr;
  };
  struct boxed_entry_t {
    box_t box;
    tree_node_t::entry_t entry;
  };

  template <class Visitor>
  static bool visitBelow(const tree_node_t* node, const box_t& box, Visitor& visit) {
    struct {
      const tree_node_t* node;
      uint32_t left;  // entries still to be visited
    } path[MOST_LEVELS];
    int depth = 0;
    for (;;) {
      uint32_t found = node->touching(box);
      if (node->level == 0) {
        for (; found; found &= found - 1)
          if (visit(*node->entries[static_cast<size_t>(std::countr_zero(found))].part)) return true;
      }
      while (!found) {
        if (depth == 0) return false;
        --depth;
        node = path[depth].node;
        found = path[depth].left;
      }
      path[depth++] = {node, found & (found - 1)};
      node = node->entries[static_cast<size_t>(std::countr_zero(found))].node;
    }
  }

  root_t& rootFor(layer_span_t layers);
  tree_node_t* newNode(layer_span_t layers, int level);
  void freeNode(tree_node_t* node);

  void addEntry(tree_node_t* node, const boxed_entry_t& added);
  void splitNode(tree_node_t* node, const boxed_entry_t& added);
  void repairUpwards(tree_node_t* node);
  void joinWithNeighbour(tree_node_t& parent, int i);
  static int divide(std::span<boxed_entry_t> entries);
  static void fillTwo(tree_node_t& first, tree_node_t& second, std::span<boxed_entry_t> entries);
  std::vector<item_part_t*> takeAll();
  tree_node_t* pack(std::vector<boxed_entry_t>& entries, layer_span_t layers);
  void packLevel(std::span<boxed_entry_t> entries, layer_span_t layers, int level,
                 std::vector<boxed_entry_t>& nodes);

  std::vector<root_t> roots_;  // by low layer, then by high layer
  size_t count_ = 0;
  bool flat_ = false;

  std::vector<std::unique_ptr<tree_node_t[]>> blocks_;
  size_t used_ = 0;  // nodes handed out from the blocks
  tree_node_t* free_ = nullptr;
};

}  // namespace kavit
