#include "router/search/node_store.h"

#include <algorithm>
#include <bit>

#include "router/costs/move_costs.h"
#include "router/search/delay_window.h"
#include "router/search/targets.h"

namespace kavit {

// --- The node table ---

namespace {

// Few searches store more than a thousand nodes, and a small table stays in the cache.
constexpr int BUCKET_BITS = 12;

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
  if (isSeed(node.kind) || node.kind == node_kind_t::target) return stored.openSides == node.openSides;
  return (node.openSides & ~stored.openSides) == 0;
}

}  // namespace

node_table_t::node_table_t() : buckets_(size_t{1} << BUCKET_BITS, 0) {}

stored_node_t* node_table_t::find(const search_node_t& node) const {
  const uint32_t first = buckets_[hashOf(node)];
  for (uint32_t number = first < base_ ? NONE : first - base_; number != NONE; number = at(number).next)
    if (standsFor(at(number), node)) return &at(number);
  return nullptr;
}

stored_node_t& node_table_t::add(const search_node_t& node) {
  uint32_t number = used_;
  if (!free_.empty()) {
    number = free_.back();
    free_.pop_back();
  } else if (++used_ > blocks_.size() * BLOCK) {
    blocks_.push_back(std::make_unique<stored_node_t[]>(BLOCK));
  }
  stored_node_t& stored = at(number);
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
  base_ += used_;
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

int nodeLimitFor(const router_t& router, int effortMode) {
  constexpr int FIRST_MODE = 13, LAST_MODE = 22;
  if (effortMode == 1 || effortMode == 2) return router.nodeBudget - 1;
  if (effortMode < FIRST_MODE || effortMode > LAST_MODE) return 0;
  const double fraction = router.settings.nodeLimitFractions[static_cast<size_t>(effortMode - FIRST_MODE)];
  return static_cast<int>(fraction * (effortMode == LAST_MODE ? router.nodeBudget - 1 : router.nodeBudget));
}

void noteFirstNode(search_marker_t& marker) {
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
  if (stored.marker != node.marker) leaveMarker(stored);
  static_cast<search_node_t&>(stored) = node;
  if (stored.block && !stored.closed)
    store.open.add(stored);
  else
    store.open.update(stored);
}

// The stored node that stands for the candidate now; null when there is no room for another one.
stored_node_t* storeNode(router_t& router, search_node_t& node) {
  node_store_t& store = *router.store;
  stored_node_t* stored = store.table.find(node);
  if (!stored) {
    if (store.table.count() >= router.nodeBudget) return nullptr;
    stored = &store.table.add(node);
    store.open.add(*stored);
    if (node.kind == node_kind_t::seed) store.seeds.push_back(stored);
    return stored;
  }
  bool isBetter = false;
  if (!stored->closed) {
    isBetter = node.estimate < stored->estimate || (node.estimate == stored->estimate && node.closed);
  } else if (stored->openSides & ~node.openSides) {
    isBetter = false;
  } else if (!stored->marker) {
    isBetter = (node.closed && node.marker) || node.openSides != stored->openSides;
  } else if (node.closed && node.estimate < stored->estimate) {
    isBetter = true;
    if (isMarker(stored->marker)) node.marker = stored->marker;
  }
  if (isBetter) replaceNode(store, *stored, node);
  return stored;
}

void targetReached(router_t& router, stored_node_t& node) {
  node_store_t& store = *router.store;
  const bool satisfied = delaySatisfied(router, node);
  if (router.pass.waysWander && !satisfied) {
    // A short way ends no search for a long one. Of short ones the longest needs the fewest loops.
    const bool isLonger =
        store.reached.empty() || expectedDelay(router, node) > expectedDelay(router, *store.reached.front());
    if (!store.boundSatisfiesDelay && !node.tooLong && isLonger) store.reached = {&node};
    return;
  }
  const bool firstSatisfied = satisfied && !store.boundSatisfiesDelay;
  if (!firstSatisfied && node.estimate > store.bound) return;
  if (firstSatisfied || node.estimate < store.bound) {
    store.reached.clear();
    store.bound = node.estimate;
    store.boundSatisfiesDelay = satisfied;
    store.nodeLimit = std::min(router.settings.nodeMargin + store.table.count(), router.nodeBudget);
  }
  if (std::ranges::find(store.reached, &node) == store.reached.end()) store.reached.push_back(&node);
}

bool isBarred(const node_store_t& store, const search_node_t& node) {
  return std::ranges::any_of(store.barred, [&](const search_node_t& barred) {
    // A push that was tried may have lost some of the sides that it is offered with.
    return barred.kind == node.kind && barred.layer == node.layer && barred.box == node.box &&
           (barred.openSides == node.openSides || node.kind == node_kind_t::push);
  });
}

}  // namespace

void resetNodeStore(router_t& router, int effortMode) {
  node_store_t& store = *router.store;
  store.table.clear();
  store.open.clear();
  store.markers.clear();
  store.seeds.clear();
  store.reached.clear();
  store.pushRooms.clear();
  store.bound = router.costs.mostForWay;
  store.boundSatisfiesDelay = false;
  store.nodeLimit = nodeLimitFor(router, effortMode);
  rankLayers(router);
}

search_node_t* pushSearchNode(router_t& router, search_node_t& candidate, bool unconditional) {
  if (candidate.box.ll.x > candidate.box.ur.x || candidate.box.ll.y > candidate.box.ur.y) return nullptr;
  if (!unconditional && boundReached(router, candidate.cost, 0)) return nullptr;
  if (isBarred(*router.store, candidate)) return nullptr;
  if (!candidate.target) estimateToTarget(router, candidate);
  if (!unconditional && boundReached(router, 0, candidate.estimate)) return nullptr;
  stored_node_t* node = storeNode(router, candidate);
  if (!node) return nullptr;
  node->tooLong = delayTooLong(router, *node);
  if (const bool tooShort = delayTooShort(router, *node); tooShort != node->tooShort) {
    node->tooShort = tooShort;
    router.store->open.update(*node);
  }
  if (node->kind == node_kind_t::target) targetReached(router, *node);
  return node;
}

void barNode(router_t& router, const search_node_t& node) {
  router.store->barred.push_back(node);
}

search_node_t* popBestNode(router_t& router) {
  return router.store->open.pop();
}

void discardSearchNode(router_t& router, search_node_t* node) {
  node_store_t& store = *router.store;
  auto& stored = static_cast<stored_node_t&>(*node);
  leaveMarker(stored);
  store.open.remove(stored);
  if (stored.kind == node_kind_t::seed) std::erase(store.seeds, &stored);
  store.table.remove(stored);
}

search_node_t* findCheapestSeed(router_t& router, const search_node_t& node) {
  const node_store_t& store = *router.store;
  stored_node_t* best = nullptr;
  int32_t bestCost = 0;
  for (stored_node_t* seed : store.seeds) {
    if (!seed->block || seed->origin != node.origin || seed->layer != node.layer) continue;
    const auto way = distanceCost(router, node.entry, seed->entry, node.layer);
    const int32_t cost = addCost(way.value_or(INFINITE_COST), seed->cost);
    if (best && (cost > bestCost || (cost == bestCost && !store.open.isBefore(*seed, *best)))) continue;
    best = seed;
    bestCost = cost;
  }
  return best;
}

int compareSearchNodes(const router_t& router, const search_node_t& a, const search_node_t& b) {
  return router.store->open.order().compare(a, b);
}

bool boundReached(const router_t& router, int32_t cost, int32_t estimate) {
  const int32_t bound = router.store->bound, larger = std::max(cost, estimate);
  return router.design.options.contour ? larger >= bound : larger > bound;
}

bool searchShouldStop(const router_t& router, const search_node_t& node) {
  const node_store_t& store = *router.store;
  return store.nodeLimit < store.table.count() || boundReached(router, node.cost, node.estimate);
}

int storedNodes(const router_t& router) {
  return router.store->table.count();
}

int32_t searchBound(const router_t& router) {
  return router.store->bound;
}

const std::vector<search_node_t*>& reachedTargets(const router_t& router) {
  return router.store->reached;
}

search_marker_t* makeFloodMarker(router_t& router, const box_t& box, int layer) {
  const net_t* none = router.design.unassignedNet.get();
  router.followers.tell(&route_progress_t::regionExplored, router, box, layer);
  return &router.store->markers.add(box, layer, none ? none->groups : nullptr);
}

void attachNodeToMarker(router_t& router, search_node_t& node, search_marker_t& marker) {
  if (node.marker) return;
  const auto sharesSide = [&](const search_node_t* other) {
    return (other->openSides & node.openSides) != 0;
  };
  if (router.costs.alongLayersOnly() && !marker.nodes.empty() &&
      std::ranges::none_of(marker.nodes, sharesSide))
    return;
  marker.nodes.push_back(&node);
  noteFirstNode(marker);
  node.marker = &marker;
}

void deleteSearchMarkers(router_t& router) {
  router.store->markers.clear();
}

}  // namespace kavit
