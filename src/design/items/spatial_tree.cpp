/*
 * Keeps records in balanced trees of boxes, one for each layer span, in the manner of an R-tree.
 * An insertion goes down from the root, widening boxes on its way, and a full node splits, which
 * may go on up to a new root. A removal starts at the leaf that the record points to and mends the
 * boxes upwards. Links therefore run both ways, and whatever moves an entry to another node must
 * go through place. While flat, a tree is a mere chain of leaves, linked by the parent field,
 * until rebuild packs it.
 */
#include "design/items/spatial_tree.h"

#include <algorithm>
#include <cmath>

#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

constexpr int CAPACITY = tree_node_t::CAPACITY;
constexpr int LEAST_FILL = 5;    // entries of every node but a root
constexpr int PACKED_FILL = 12;  // of a node in a tree that was just built: the next insertions need no split
constexpr size_t NODES_IN_BLOCK = 64;

// Half the length of the box's border. Unlike the area it tells thin tracks apart.
int64_t halfBorder(const box_t& box) {
  // Starting with a 64-bit value keeps the sum from overflowing when sides span the whole
  // coordinate range.
  return int64_t{box.ur.x} - box.ll.x + box.ur.y - box.ll.y;
}

box_t unionOf(box_t a, const box_t& b) {
  extendBoxByBox(b, a);
  return a;
}

void setBox(tree_node_t& node, int i, const box_t& box) {
  node.left[i] = box.ll.x;
  node.bottom[i] = box.ll.y;
  node.right[i] = box.ur.x;
  node.top[i] = box.ur.y;
}

box_t nodeBox(const tree_node_t& node) {
  box_t all;
  for (int i = 0; i < node.count; ++i) extendBoxByBox(node.box(i), all);
  return all;
}

void place(tree_node_t& node, int i, const box_t& box, tree_node_t::entry_t entry) {
  setBox(node, i, box);
  node.entries[i] = entry;
  // The level decides which member of the union is valid. The link back is set here, so records
  // and nodes know their new place as soon as they move.
  if (node.level == 0)
    entry.part->node = &node;
  else
    entry.node->parent = &node;
}

int indexInParent(const tree_node_t& node) {
  const tree_node_t& parent = *node.parent;
  int i = 0;
  while (parent.entries[i].node != &node) ++i;
  return i;
}

// The last entry takes the free place.
void dropEntry(tree_node_t& node, int i) {
  // The moved entry stays in the same node, so its link back still holds. If i is the last entry,
  // it is copied onto itself.
  --node.count;
  setBox(node, i, node.box(node.count));
  node.entries[i] = node.entries[node.count];
}

// The entry whose box grows least when it has to hold one more.
int bestEntryFor(const tree_node_t& node, const box_t& box) {
  int best = 0;
  int64_t bestGrowth = INT64_MAX, bestSize = 0;
  for (int i = 0; i < node.count; ++i) {
    const box_t old = node.box(i);
    const int64_t size = halfBorder(old), growth = halfBorder(unionOf(old, box)) - size;
    // Among equal growths the smaller entry wins, then the earlier one, so the choice depends on
    // nothing but the tree's content.
    if (growth < bestGrowth || (growth == bestGrowth && size < bestSize)) {
      best = i;
      bestGrowth = growth;
      bestSize = size;
    }
  }
  return best;
}

coord_t sideOf(const box_t& box, int side) {
  return side == 0 ? box.ll.x : side == 1 ? box.ll.y : side == 2 ? box.ur.x : box.ur.y;
}

double overlapArea(const box_t& a, const box_t& b) {
  // The added 1 makes boxes that merely touch count as overlapping, as they do in queries: a
  // shared edge from y 0 to 5 gives 1 * 6. Computing in double avoids overflow.
  const double width = double{1} + std::min(a.ur.x, b.ur.x) - std::max(a.ll.x, b.ll.x);
  const double height = double{1} + std::min(a.ur.y, b.ur.y) - std::max(a.ll.y, b.ll.y);
  return width > 0 && height > 0 ? width * height : 0;
}

// How good it is to part entries into two groups with these boxes: they should overlap little and be small.
struct cut_t {
  // Compared in this order: the border decides only between equal overlaps. The initial values are
  // worse than any real cut.
  double overlap = INFINITY;
  int64_t border = INT64_MAX;
  auto operator<=>(const cut_t&) const = default;
};

cut_t cutBetween(const box_t& a, const box_t& b) {
  return {overlapArea(a, b), halfBorder(a) + halfBorder(b)};
}

constexpr box_t WHOLE_SPACE{{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}};

}  // namespace

// Sorts the entries into two groups for two nodes; the size of the first one.
int spatial_tree_t::divide(std::span<boxed_entry_t> entries) {
  // A split brings 17 entries, sharing between neighbours at most 16 + 4. Both fit, and indices
  // stay below 32 as the sort keys need.
  constexpr int MOST = CAPACITY + LEAST_FILL;
  const int n = static_cast<int>(entries.size());
  std::array<std::array<int64_t, MOST>, 4> orders;
  int bestSide = 0, bestCount = n / 2;
  cut_t best;
  for (int side = 0; side < 4; ++side) {
    auto& order = orders[side];
    // Coordinate and index share one number, so equal coordinates are ordered by index. The low
    // five bits give the index back, also for negative values: -3 * 32 + 7 is -89, and -89 & 31 is
    // 7.
    for (int i = 0; i < n; ++i) order[i] = int64_t{sideOf(entries[i].box, side)} * 32 + i;
    std::sort(order.begin(), order.begin() + n);
    std::array<box_t, MOST + 1> upper;  // of the entries from i on
    for (int i = n; i-- > 0;) upper[i] = unionOf(upper[i + 1], entries[order[i] & 31].box);
    box_t lower;
    // Both groups must get at least LEAST_FILL entries: 17 can be cut after 5 to 12 of them.
    // Smaller i just gather the lower box.
    for (int i = 1; i <= n - LEAST_FILL; ++i) {
      extendBoxByBox(entries[order[i - 1] & 31].box, lower);
      if (i < LEAST_FILL) continue;
      const cut_t cut = cutBetween(lower, upper[i]);
      if (cut < best) {
        best = cut;
        bestSide = side;
        bestCount = i;
      }
    }
  }
  std::array<boxed_entry_t, MOST> sorted;
  for (int i = 0; i < n; ++i) sorted[i] = entries[orders[bestSide][i] & 31];
  std::copy_n(sorted.begin(), n, entries.begin());
  return bestCount;
}

spatial_tree_t::root_t& spatial_tree_t::rootFor(layer_span_t layers) {
  const auto before = [](const root_t& root, layer_span_t span) {
    return root.layers.low != span.low ? root.layers.low < span.low : root.layers.high < span.high;
  };
  // The order of the roots matters: visit stops at the first one whose low layer is above the
  // span. A new root may move the others, so references to them must not be kept across this call.
  auto at = std::lower_bound(roots_.begin(), roots_.end(), layers, before);
  if (at == roots_.end() || at->layers != layers) at = roots_.insert(at, root_t{layers, nullptr});
  return *at;
}

tree_node_t* spatial_tree_t::newNode(layer_span_t layers, int level) {
  // visitBelow keeps its path in an array of this many levels, so a higher tree would overrun it.
  require(level < MOST_LEVELS);
  tree_node_t* node = free_;
  if (node) {
    free_ = node->parent;
  } else {
    // Blocks are used up in turn: node 130 is number 2 of block 2. Blocks left from before takeAll
    // are filled again before a new one is made.
    if (used_ == blocks_.size() * NODES_IN_BLOCK)
      blocks_.push_back(std::make_unique<tree_node_t[]>(NODES_IN_BLOCK));
    node = &blocks_[used_ / NODES_IN_BLOCK][used_ % NODES_IN_BLOCK];
    ++used_;
  }
  node->parent = nullptr;
  node->count = 0;
  node->level = static_cast<uint8_t>(level);
  node->layers = layers;
  return node;
}

void spatial_tree_t::freeNode(tree_node_t* node) {
  // The parent field links the free nodes, so a node's real parent must be read before it is
  // freed. The memory stays with its block.
  node->parent = free_;
  free_ = node;
}

void spatial_tree_t::insert(item_part_t* part) {
  require(!part->node);
  root_t& root = rootFor(part->layers);
  // In a flat tree a full leaf gets a new one in front of it, so the first leaf has room and no
  // split occurs. Otherwise this makes the first leaf of an empty tree, whose parent is null.
  if (!root.node || (flat_ && root.node->count == CAPACITY)) {
    tree_node_t* leaf = newNode(part->layers, 0);
    leaf->parent = root.node;
    root.node = leaf;
  }
  tree_node_t* node = root.node;
  while (node->level > 0) {
    const int i = bestEntryFor(*node, part->box);
    // Widening on the way down leaves the boxes above right, whether or not the leaf then splits.
    setBox(*node, i, unionOf(node->box(i), part->box));
    node = node->entries[i].node;
  }
  tree_node_t::entry_t entry;
  entry.part = part;
  addEntry(node, {part->box, entry});
  ++count_;
}

void spatial_tree_t::addEntry(tree_node_t* node, const boxed_entry_t& added) {
  if (node->count == CAPACITY)
    splitNode(node, added);
  else
    place(*node, node->count++, added.box, added.entry);
}

void spatial_tree_t::splitNode(tree_node_t* node, const boxed_entry_t& added) {
  std::array<boxed_entry_t, CAPACITY + 1> all;
  for (int i = 0; i < CAPACITY; ++i) all[i] = {node->box(i), node->entries[i]};
  all[CAPACITY] = added;
  tree_node_t* second = newNode(node->layers, node->level);
  // The entries were copied first because this refills the node itself. It keeps its place in its
  // parent; the second node is added afterwards.
  fillTwo(*node, *second, all);

  tree_node_t::entry_t entry;
  if (!node->parent) {
    tree_node_t* above = newNode(node->layers, node->level + 1);
    rootFor(node->layers).node = above;
    entry.node = node;
    // This sets node->parent to the new root, which the last line of the function relies on in
    // both cases.
    place(*above, above->count++, nodeBox(*node), entry);
  } else {
    setBox(*node->parent, indexInParent(*node), nodeBox(*node));
  }
  entry.node = second;
  addEntry(node->parent, {nodeBox(*second), entry});
}

void spatial_tree_t::fillTwo(tree_node_t& first, tree_node_t& second, std::span<boxed_entry_t> entries) {
  const int inFirst = divide(entries);
  first.count = second.count = 0;
  for (int i = 0; i < static_cast<int>(entries.size()); ++i) {
    tree_node_t& node = i < inFirst ? first : second;
    place(node, node.count++, entries[i].box, entries[i].entry);
  }
}

void spatial_tree_t::remove(item_part_t* part) {
  tree_node_t* leaf = part->node;
  require(leaf != nullptr);
  // The leaf is found by the record's own pointer, not by its box, and the search has no bound:
  // the pointer must be right.
  int i = 0;
  while (leaf->entries[i].part != part) ++i;
  dropEntry(*leaf, i);
  part->node = nullptr;
  --count_;
  // The parent of a flat leaf is the next leaf, so there is nothing above to mend. Emptied leaves
  // stay in the chain and match no query.
  if (!flat_) repairUpwards(leaf);
}

// After an entry left the node: the boxes above follow, and nodes that hold too little are joined.
void spatial_tree_t::repairUpwards(tree_node_t* node) {
  while (tree_node_t* parent = node->parent) {
    const int i = indexInParent(*node);
    const box_t box = nodeBox(*node);
    if (node->count < LEAST_FILL) {
      // joinWithNeighbour reads this box from the parent, so it must be up to date first.
      setBox(*parent, i, box);
      joinWithNeighbour(*parent, i);
    } else if (box == parent->box(i)) {
      // With an unchanged box and enough entries here, nothing above can change either.
      return;
    } else {
      setBox(*parent, i, box);
    }
    node = parent;
  }
  // The node is the root now. One with a single child hands over to it, and an empty one goes,
  // while its layer span keeps its place in roots_.
  root_t& root = rootFor(node->layers);
  if (node->level > 0 && node->count == 1) {
    root.node = node->entries[0].node;
    root.node->parent = nullptr;
    freeNode(node);
  } else if (node->count == 0) {
    root.node = nullptr;
    freeNode(node);
  }
}

// The entry that a small node fits to best takes it in, or the two share what they have.
void spatial_tree_t::joinWithNeighbour(tree_node_t& parent, int i) {
  int other = -1;
  int64_t leastGrowth = INT64_MAX;
  for (int j = 0; j < parent.count; ++j) {
    if (j == i) continue;
    const int64_t growth = halfBorder(unionOf(parent.box(i), parent.box(j))) - halfBorder(parent.box(j));
    if (growth < leastGrowth) {
      leastGrowth = growth;
      other = j;
    }
  }
  tree_node_t &small = *parent.entries[i].node, &neighbour = *parent.entries[other].node;
  // A node comes here with 4 entries: a neighbour of 12 takes them in, while one of 13 must share,
  // as 17 do not fit.
  if (small.count + neighbour.count <= CAPACITY) {
    for (int k = 0; k < small.count; ++k) place(neighbour, neighbour.count++, small.box(k), small.entries[k]);
    // This must come before dropEntry, which may move the neighbour's entry to index i.
    setBox(parent, other, unionOf(parent.box(i), parent.box(other)));
    dropEntry(parent, i);
    freeNode(&small);
    return;
  }
  std::array<boxed_entry_t, CAPACITY + LEAST_FILL> all;
  size_t n = 0;
  for (const tree_node_t* node : {&neighbour, &small})
    for (int k = 0; k < node->count; ++k) all[n++] = {node->box(k), node->entries[k]};
  fillTwo(neighbour, small, {all.data(), n});
  setBox(parent, i, nodeBox(small));
  setBox(parent, other, nodeBox(neighbour));
}

// A removal does not look at the record's box or layers, so both may have changed already. The
// insertion then picks the tree for the new layers.
void spatial_tree_t::update(item_part_t* part) {
  remove(part);
  insert(part);
}

// All records, in the order in which a query would visit them.
std::vector<item_part_t*> spatial_tree_t::takeAll() {
  std::vector<item_part_t*> all;
  all.reserve(count_);
  visit(WHOLE_SPACE, {0, 255}, [&](item_part_t& part) {
    all.push_back(&part);
    return false;
  });
  // insert requires records without a node.
  for (item_part_t* part : all) part->node = nullptr;
  roots_.clear();
  // Nodes are handed out from the first block again, so the free list must go too, or a node could
  // be given out twice.
  count_ = used_ = 0;
  free_ = nullptr;
  return all;
}

void spatial_tree_t::clear() {
  takeAll();
  flat_ = false;
}

void spatial_tree_t::flatten() {
  const std::vector<item_part_t*> all = takeAll();
  flat_ = true;
  for (item_part_t* part : all) insert(part);
}

void spatial_tree_t::rebuild() {
  std::vector<item_part_t*> all = takeAll();
  flat_ = false;
  // Packing does not go through insert, so the count that takeAll reset is restored here.
  count_ = all.size();
  // Brings records of one layer span together for a tree of their own. Being stable, it keeps
  // their former order within the span.
  std::stable_sort(all.begin(), all.end(), [](const item_part_t* a, const item_part_t* b) {
    return a->layers.low != b->layers.low ? a->layers.low < b->layers.low : a->layers.high < b->layers.high;
  });
  std::vector<boxed_entry_t> entries;
  for (size_t i = 0; i < all.size();) {
    const layer_span_t layers = all[i]->layers;
    entries.clear();
    for (; i < all.size() && all[i]->layers == layers; ++i) {
      tree_node_t::entry_t entry;
      entry.part = all[i];
      entries.push_back({all[i]->box, entry});
    }
    rootFor(layers).node = pack(entries, layers);
  }
}

tree_node_t* spatial_tree_t::pack(std::vector<boxed_entry_t>& entries, layer_span_t layers) {
  // The nodes of one level become the entries of the next, until a single node is left as root.
  for (int level = 0;; ++level) {
    std::vector<boxed_entry_t> nodes;
    packLevel(entries, layers, level, nodes);
    if (nodes.size() == 1) return nodes.front().entry.node;
    entries = std::move(nodes);
  }
}

// Halves the entries where that parts them best, until each piece fills a node.
void spatial_tree_t::packLevel(std::span<boxed_entry_t> entries, layer_span_t layers, int level,
                               std::vector<boxed_entry_t>& nodes) {
  // Rounded up: 100 entries make 9 pieces. Halving goes by pieces, here 100 * 4 / 9 = 44 and 56
  // entries, which ends in nodes of 11 or 12. Even 13 entries part into 6 and 7, above LEAST_FILL.
  const size_t pieces = (entries.size() + PACKED_FILL - 1) / PACKED_FILL;
  if (pieces <= 1) {
    tree_node_t* node = newNode(layers, level);
    for (const boxed_entry_t& entry : entries) place(*node, node->count++, entry.box, entry.entry);
    tree_node_t::entry_t entry;
    entry.node = node;
    nodes.push_back({nodeBox(*node), entry});
    return;
  }
  const size_t half = entries.size() * (pieces / 2) / pieces;
  const auto partAlong = [&](int side) {
    std::nth_element(entries.begin(), entries.begin() + static_cast<ptrdiff_t>(half), entries.end(),
                     [side](const boxed_entry_t& a, const boxed_entry_t& b) {
                       return sideOf(a.box, side) < sideOf(b.box, side);
                     });
  };
  int bestSide = 0;
  cut_t best;
  for (int side = 0; side < 4; ++side) {
    partAlong(side);
    box_t lower, upper;
    for (const boxed_entry_t& entry : entries.first(half)) extendBoxByBox(entry.box, lower);
    for (const boxed_entry_t& entry : entries.subspan(half)) extendBoxByBox(entry.box, upper);
    if (const cut_t cut = cutBetween(lower, upper); cut < best) {
      best = cut;
      bestSide = side;
    }
  }
  // The trials reorder the entries in place and leave them parted along the last side, so the best
  // one is done again.
  partAlong(bestSide);
  packLevel(entries.first(half), layers, level, nodes);
  packLevel(entries.subspan(half), layers, level, nodes);
}

box_t spatial_tree_t::extents() const {
  box_t all;
  std::vector<const tree_node_t*> open;
  for (const root_t& root : roots_)
    for (const tree_node_t* node = root.node; node; node = node->parent) open.push_back(node);
  while (!open.empty()) {
    const tree_node_t& node = *open.back();
    open.pop_back();
    for (int i = 0; i < node.count; ++i) {
      const box_t box = node.box(i);
      // One endless record hides the other sides within its node's box, so the search goes down
      // there. Other nodes are answered by their box alone.
      const bool endless =
          box.ll.x <= MINCOORD || box.ll.y <= MINCOORD || box.ur.x >= MAXCOORD || box.ur.y >= MAXCOORD;
      if (endless && node.level > 0) {
        open.push_back(node.entries[i].node);
        continue;
      }
      // Sides are judged one by one: a record that is endless to the left still counts with its
      // other three.
      if (box.ll.x > MINCOORD) all.ll.x = std::min(all.ll.x, box.ll.x);
      if (box.ll.y > MINCOORD) all.ll.y = std::min(all.ll.y, box.ll.y);
      if (box.ur.x < MAXCOORD) all.ur.x = std::max(all.ur.x, box.ur.x);
      if (box.ur.y < MAXCOORD) all.ur.y = std::max(all.ur.y, box.ur.y);
    }
  }
  return all;
}

void spatial_tree_t::check() const {
  size_t records = 0;
  std::vector<const tree_node_t*> open;
  for (const root_t& root : roots_)
    for (const tree_node_t* node = root.node; node; node = flat_ ? node->parent : nullptr) {
      require(node->layers == root.layers);
      require(flat_ ? node->level == 0 : !node->parent && node->count >= (node->level ? 2 : 1));
      open.push_back(node);
    }
  while (!open.empty()) {
    const tree_node_t& node = *open.back();
    open.pop_back();
    for (int i = 0; i < node.count; ++i) {
      if (node.level == 0) {
        const item_part_t& part = *node.entries[i].part;
        // Also catches a record whose box or layers were changed without update.
        require(part.node == &node && part.box == node.box(i) && part.layers == node.layers);
        ++records;
        continue;
      }
      const tree_node_t& below = *node.entries[i].node;
      require(below.parent == &node && below.level + 1 == node.level && below.layers == node.layers);
      require(below.count >= LEAST_FILL && nodeBox(below) == node.box(i));
      open.push_back(&below);
    }
  }
  require(records == count_);
}

}  // namespace kavit
