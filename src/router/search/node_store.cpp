/*
 * Keeps the nodes of a search: a hash table owns them, an open queue orders them, and lists record
 * seeds, markers, reached targets and bars. A candidate offered to pushSearchNode is tested
 * against the bound and the bars, estimated, and then stored, merged into a node that already
 * stands for it, or refused. Reaching a target tightens the bound and the node limit, which in
 * turn cut off later candidates and end the search. resetNodeStore has to run before each search,
 * as it empties what the last one left and sets both limits.
 */
#include "router/search/node_store.h"

#include <algorithm>
#include <bit>

#include "router/search/delay_window.h"
#include "router/search/move_costs.h"
#include "router/search/targets.h"

namespace kavit {

// --- The node table ---

namespace {

// Few searches store more than a thousand nodes, and a small table stays in the cache.
constexpr int BUCKET_BITS = 12;

// Only the rectangle and the layer enter the hash, so nodes that differ in kind or sides share a
// bucket and standsFor can compare them. Neither may change while a node is stored, or remove
// would look in the wrong bucket. The top bits are taken because multiplication mixes those best.
size_t hashOf(const search_node_t& node) {
  const auto pair = [](coord_t a, coord_t b) {
    return uint64_t{static_cast<uint32_t>(a)} << 32 | static_cast<uint32_t>(b);
  };
  uint64_t hash = pair(node.box.ll.x, node.box.ll.y) * 0x9E3779B97F4A7C15u;
  hash = (std::rotl(hash, 29) ^ pair(node.box.ur.x, node.box.ur.y)) * 0xC2B2AE3D27D4EB4Fu;
  hash = (std::rotl(hash, 31) ^ node.layer) * 0x165667B19E3779F9u;
  return hash >> (64 - BUCKET_BITS);
}

// Whether a stored node on the same rectangle does what the new one would.
bool standsFor(const search_node_t& stored, const search_node_t& node) {
  if (stored.layer != node.layer || stored.box != node.box || stored.kind != node.kind) return false;
  if (nodeHasExtent(stored) != nodeHasExtent(node)) return false;
  // A turned pad has a closed seed for its slanted exits, and an open one that may lie on the same rectangle.
  if (isSeed(node.kind) && stored.closed != node.closed) return false;
  // Seeds and targets must match in their sides exactly; for the others it is enough that the
  // stored node covers all sides of the new one.
  if (isSeed(node.kind) || node.kind == node_kind_t::target) return stored.openSides == node.openSides;
  return (node.openSides & ~stored.openSides) == 0;
}

}  // namespace

// A bucket holds base_ plus the number of its first node. Zero means empty, which requires base_
// to be at least 1.
node_table_t::node_table_t() : buckets_(size_t{1} << BUCKET_BITS, 0) {}

stored_node_t* node_table_t::find(const search_node_t& node) const {
  // Values below base_ were left by earlier searches and count as empty. With base_ at 1001, a
  // value of 1004 means node 3, and 900 means nothing.
  const uint32_t first = buckets_[hashOf(node)];
  for (uint32_t number = first < base_ ? NONE : first - base_; number != NONE; number = at(number).next)
    if (standsFor(at(number), node)) return &at(number);
  return nullptr;
}

// Numbers given back by remove are used first. New ones come from blocks of fixed size that are
// never moved, so pointers to stored nodes stay valid while the table grows.
stored_node_t& node_table_t::add(const search_node_t& node) {
  uint32_t number = used_;
  if (!free_.empty()) {
    number = free_.back();
    free_.pop_back();
  } else if (++used_ > blocks_.size() * BLOCK) {
    blocks_.push_back(std::make_unique<stored_node_t[]>(BLOCK));
  }
  stored_node_t& stored = at(number);
  // Copies only the search part. The table's own fields are set below, since a reused slot still
  // holds those of its former node.
  static_cast<search_node_t&>(stored) = node;
  stored.block = nullptr;
  stored.number = number;
  stored.next = NONE;
  ++count_;

  // Behind the others: of several nodes on one rectangle the oldest is found first.
  uint32_t& bucket = buckets_[hashOf(node)];
  if (bucket < base_) {
    bucket = base_ + number;
    return stored;
  }
  stored_node_t* last = &at(bucket - base_);
  while (last->next != NONE) last = &at(last->next);
  last->next = number;
  return stored;
}

// The node must be in the table, because the walk along the chain ends only when it finds it. Its
// number may go to the next node added, so pointers to it must be dropped.
void node_table_t::remove(stored_node_t& node) {
  uint32_t& bucket = buckets_[hashOf(node)];
  if (bucket - base_ == node.number) {
    bucket = node.next == NONE ? 0 : base_ + node.next;
  } else {
    stored_node_t* before = &at(bucket - base_);
    while (before->next != node.number) before = &at(before->next);
    before->next = node.next;
  }
  free_.push_back(node.number);
  --count_;
}

void node_table_t::clear() {
  // Raising base_ makes all buckets stale at once without touching them. With base_ 1 and 300
  // numbers used, the values ran up to 300 and the new base_ is 301.
  base_ += used_;
  // Before the sums of base_ and number could overflow, the buckets are wiped and counting starts
  // afresh.
  if (base_ > UINT32_MAX / 2) {
    std::ranges::fill(buckets_, 0);
    base_ = 1;
  }
  used_ = 0;
  count_ = 0;
  free_.clear();
}

// --- The store ---

namespace {

int nodeLimitFor(const search_t& search, int effortMode) {
  constexpr int FIRST_MODE = 13, LAST_MODE = 22;
  // One below the budget, so that searchShouldStop answers yes as soon as the table is full and
  // storeNode would refuse new nodes.
  if (effortMode == 1 || effortMode == 2) return search.nodeBudget - 1;
  // A limit of 0 ends the search once a single node is stored, unless a reached target sets a new
  // limit.
  if (effortMode < FIRST_MODE || effortMode > LAST_MODE) return 0;
  const double fraction = search.settings.nodeLimitFractions[static_cast<size_t>(effortMode - FIRST_MODE)];
  return static_cast<int>(fraction * (effortMode == LAST_MODE ? search.nodeBudget - 1 : search.nodeBudget));
}

void noteFirstNode(search_marker_t& marker) {
  // The first node alone decides this, so it has to be worked out again whenever the list changes.
  marker.isTurn = !marker.nodes.empty() && marker.nodes.front()->kind == node_kind_t::diagonalStart;
}

void leaveMarker(search_node_t& node) {
  if (isMarker(node.marker)) {
    search_marker_t& marker = asMarker(*node.marker);
    std::erase(marker.nodes, &node);
    noteFirstNode(marker);
  }
  node.marker = nullptr;
}

// Gives a stored node the content of a better one.
void replaceNode(node_store_t& store, stored_node_t& stored, const search_node_t& node) {
  // Must come before the copy, which overwrites the pointer to the old marker; that marker would
  // otherwise go on listing the node.
  if (stored.marker != node.marker) leaveMarker(stored);
  static_cast<search_node_t&>(stored) = node;
  if (stored.block && !stored.closed)
    store.open.add(stored);
  else
    store.open.update(stored);
}

// The stored node that stands for the candidate now; null when there is no room for another one.
stored_node_t* storeNode(search_t& search, search_node_t& node) {
  node_store_t& store = *search.store;
  stored_node_t* stored = store.table.find(node);
  if (!stored) {
    // A full table refuses only new rectangles; nodes already stored can still be improved.
    if (store.table.count() >= search.nodeBudget) return nullptr;
    stored = &store.table.add(node);
    store.open.add(*stored);
    if (node.kind == node_kind_t::seed) store.seeds.push_back(stored);
    return stored;
  }
  bool isBetter = false;
  if (!stored->closed) {
    // An open node gives way to a lower estimate, or at the same estimate to one that is already
    // closed.
    isBetter = node.estimate < stored->estimate || (node.estimate == stored->estimate && node.closed);
  } else if (stored->openSides & ~node.openSides) {
    // The closed node still has sides that the new one lacks, and replacing it would lose them.
    isBetter = false;
  } else if (!stored->marker) {
    isBetter = (node.closed && node.marker) || node.openSides != stored->openSides;
  } else if (node.closed && node.estimate < stored->estimate) {
    isBetter = true;
    // The marker lists the stored node by address. Handing its pointer to the candidate makes
    // replaceNode see no change of marker and leave that list alone.
    if (isMarker(stored->marker)) node.marker = stored->marker;
  }
  if (isBetter) replaceNode(store, *stored, node);
  // The older node is returned even when it was kept unchanged, so callers must go on with the
  // result and not with their candidate.
  return stored;
}

void targetReached(search_t& search, stored_node_t& node) {
  node_store_t& store = *search.store;
  const bool satisfied = delaySatisfied(search, node);
  // Such a target leaves the bound and the node limit as they are, so the search goes on. Only one
  // is kept, the one with the longest expected delay.
  if (search.run.waysWander && !satisfied) {
    // A short way ends no search for a long one. Of short ones the longest needs the fewest loops.
    const bool isLonger =
        store.reached.empty() || expectedDelay(search, node) > expectedDelay(search, *store.reached.front());
    if (!store.boundSatisfiesDelay && !node.tooLong && isLonger) store.reached = {&node};
    return;
  }
  // The first target to satisfy the delay replaces the others even if it is dearer: with a bound
  // of 900 from one that does not, a cost of 1000 is accepted and the bound rises to 1000.
  const bool firstSatisfied = satisfied && !store.boundSatisfiesDelay;
  if (!firstSatisfied && node.estimate > store.bound) return;
  if (firstSatisfied || node.estimate < store.bound) {
    store.reached.clear();
    store.bound = node.estimate;
    store.boundSatisfiesDelay = satisfied;
    // The search may continue for a while to find something cheaper: with 1200 nodes stored and a
    // margin of 500 it ends after 1700, or earlier at the budget.
    store.nodeLimit = std::min(search.settings.nodeMargin + store.table.count(), search.nodeBudget);
  }
  // Targets of equal cost are collected side by side. The test is needed because a stored node can
  // be reached more than once.
  if (std::ranges::find(store.reached, &node) == store.reached.end()) store.reached.push_back(&node);
}

bool standsForSame(const search_node_t& barred, const search_node_t& node) {
  // A push that was tried may have lost some of the sides that it is offered with.
  return barred.kind == node.kind && barred.layer == node.layer && barred.box == node.box &&
         (barred.openSides == node.openSides || node.kind == node_kind_t::push);
}

bool isBarred(const node_store_t& store, const search_node_t& node) {
  return std::ranges::any_of(store.barred,
                             [&](const barred_node_t& barred) { return standsForSame(barred.node, node); });
}

}  // namespace

void resetNodeStore(search_t& search, int effortMode) {
  node_store_t& store = *search.store;
  // The queue, the seeds and the reached targets point into the table, whose slots are about to be
  // reused, so they are emptied along with it. The bars are copies and stay, which keeps them in
  // force for the following searches.
  store.table.clear();
  store.open.clear();
  store.markers.clear();
  store.seeds.clear();
  store.reached.clear();
  store.pushRooms.clear();
  store.padKeepOuts.clear();
  store.bound = search.costs.mostForWay;
  store.boundSatisfiesDelay = false;
  store.nodeLimit = nodeLimitFor(search, effortMode);
  rankLayers(search);
}

// An unconditional push skips only the two tests against the bound. Empty rectangles, barred nodes
// and a full table still give null.
search_node_t* pushSearchNode(search_t& search, search_node_t& candidate, bool unconditional) {
  if (candidate.box.ll.x > candidate.box.ur.x || candidate.box.ll.y > candidate.box.ur.y) return nullptr;
  if (!unconditional && boundReached(search, candidate.cost, 0)) return nullptr;
  if (isBarred(*search.store, candidate)) return nullptr;
  // A candidate that names its target must bring its estimate along, as none is computed for it
  // here.
  if (!candidate.target) estimateToTarget(search, candidate);
  if (!unconditional && boundReached(search, 0, candidate.estimate)) return nullptr;
  stored_node_t* node = storeNode(search, candidate);
  if (!node) return nullptr;
  node->tooLong = delayTooLong(search, *node);
  if (const bool tooShort = delayTooShort(search, *node); tooShort != node->tooShort) {
    node->tooShort = tooShort;
    // The queue has to be told, since the flag changed after the node was put in.
    search.store->open.update(*node);
  }
  if (node->kind == node_kind_t::target) targetReached(search, *node);
  return node;
}

void barNode(search_t& search, const search_node_t& node, const search_node_t& before) {
  std::vector<barred_node_t>& barred = search.store->barred;
  const auto isOtherWayOn = [&](const barred_node_t& other) {
    return standsForSame(other.before, before) && !standsForSame(other.node, node);
  };
  // A diagonal end is barred itself once a second, different node after it fails, or at once when
  // vias fit closely. Otherwise only the node is barred, and other ways on from that end stay
  // open.
  const bool leadsNowhere = before.kind == node_kind_t::diagonalEnd &&
                            (search.viasFitClosely || std::ranges::any_of(barred, isOtherWayOn));
  barred.push_back({leadsNowhere ? before : node, before});
}

search_node_t* popBestNode(search_t& search) {
  return search.store->open.pop();
}

void discardSearchNode(search_t& search, search_node_t* node) {
  node_store_t& store = *search.store;
  // The node must have come from this store, as the cast is not checked. Removal from the table
  // comes last because it frees the slot that the other steps still read.
  auto& stored = static_cast<stored_node_t&>(*node);
  leaveMarker(stored);
  store.open.remove(stored);
  if (stored.kind == node_kind_t::seed) std::erase(store.seeds, &stored);
  store.table.remove(stored);
}

search_node_t* findCheapestSeed(search_t& search, const search_node_t& node) {
  const node_store_t& store = *search.store;
  stored_node_t* best = nullptr;
  int32_t bestCost = 0;
  for (stored_node_t* seed : store.seeds) {
    if (!seed->block || seed->origin != node.origin || seed->layer != node.layer) continue;
    const auto way = distanceCost(search, node.entry, seed->entry, node.layer);
    // A seed without a straight way counts with an infinite cost rather than being skipped, so it
    // can still be returned if there is no better one.
    const int32_t cost = addCost(way.value_or(INFINITE_COST), seed->cost);
    // Equal costs are settled by the order of the open queue.
    if (best && (cost > bestCost || (cost == bestCost && !store.open.isBefore(*seed, *best)))) continue;
    best = seed;
    bestCost = cost;
  }
  return best;
}

int compareSearchNodes(const search_t& search, const search_node_t& a, const search_node_t& b) {
  return search.store->open.order().compare(a, b);
}

bool boundReached(const search_t& search, int32_t cost, int32_t estimate) {
  const int32_t bound = search.store->bound, larger = std::max(cost, estimate);
  // With a bound of 500, a cost of 500 is cut off only when contouring. Otherwise it passes, which
  // lets targets of equal cost be collected.
  return search.design.options.contour ? larger >= bound : larger > bound;
}

bool searchShouldStop(const search_t& search, const search_node_t& node) {
  const node_store_t& store = *search.store;
  return store.nodeLimit < store.table.count() || boundReached(search, node.cost, node.estimate);
}

int storedNodes(const search_t& search) {
  return search.store->table.count();
}

int32_t searchBound(const search_t& search) {
  return search.store->bound;
}

const std::vector<search_node_t*>& reachedTargets(const search_t& search) {
  return search.store->reached;
}

search_marker_t* makeFloodMarker(search_t& search, const box_t& box, int layer) {
  // The marker is tied to the first group of the unassigned net, or to none if the design has no
  // such net. It belongs to the store and goes when the markers are cleared.
  const net_t* none = search.design.unassignedNet.get();
  search.news.regionExplored(search, box, layer);
  return &search.store->markers.add(box, layer, none ? none->groups : nullptr);
}

void attachNodeToMarker(search_t& search, search_node_t& node, search_marker_t& marker) {
  if (node.marker) return;
  const auto sharesSide = [&](const search_node_t* other) {
    return (other->openSides & node.openSides) != 0;
  };
  // When only ways along the layers are allowed, a node joins only if it shares an open side with
  // one already there. Otherwise it silently stays without a marker, so callers must look at
  // node.marker.
  if (search.costs.alongLayersOnly() && !marker.nodes.empty() &&
      std::ranges::none_of(marker.nodes, sharesSide))
    return;
  marker.nodes.push_back(&node);
  noteFirstNode(marker);
  node.marker = &marker;
}

void deleteSearchMarkers(search_t& search) {
  // Stored nodes keep their marker pointers, which must not be followed after this.
  search.store->markers.clear();
}

}  // namespace kavit
