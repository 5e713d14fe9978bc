// All nodes of one search: finds a rectangle that is stored already, keeps the open ones in order, remembers
// the best target reached. The order is part of the router's behaviour; see compareSearchNodes.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "router/search/open_list.h"
#include "router/search/search.h"
#include "router/search/search_markers.h"
#include "router/search/search_node.h"

namespace kavit {

// Emptied and set up for a new search: no nodes, no markers, no bound, the node limit of the effort mode, the
// layers ranked for the current net.
void resetNodeStore(search_t& search, int effortMode);

// Offers a node. The stored one (new, replaced or kept), or null when it was refused. `unconditional` skips
// the tests against the best target.
search_node_t* pushSearchNode(search_t& search, search_node_t& candidate, bool unconditional = false);
search_node_t* popBestNode(search_t& search);  // null when none is open
void discardSearchNode(search_t& search, search_node_t* node);
// The seed of the same item and layer from which the node is cheapest to reach; null when there is none.
search_node_t* findCheapestSeed(search_t& search, const search_node_t& node);
int compareSearchNodes(const search_t& search, const search_node_t& a, const search_node_t& b);

// Whether a cost or an estimate is beyond the best target reached.
bool boundReached(const search_t& search, int32_t cost, int32_t estimate);
bool searchShouldStop(const search_t& search, const search_node_t& node);
int storedNodes(const search_t& search);
int32_t searchBound(const search_t& search);  // INFINITE_COST until a target is reached
const std::vector<search_node_t*>& reachedTargets(const search_t& search);

// Keeps the next searches for the same connection from going through a node like this one, which no way leads
// into from the one before it. When that is the end of a track at an angle and leads nowhere else either, it
// is barred itself: from there every way into the free space around looks open. The closer search for a
// connection bars it at once, as others may lead to that node.
void barNode(search_t& search, const search_node_t& node, const search_node_t& before);

// Markers of explored regions. Queries find them in search.store->markers.tree().
search_marker_t* makeFloodMarker(search_t& search, const box_t& box, int layer);
// Nothing when the node has a marker already. Where tracks only run along their layer, the nodes of a marker
// share an open side.
void attachNodeToMarker(search_t& search, search_node_t& node, search_marker_t& marker);
void deleteSearchMarkers(search_t& search);

// Finds the node that stands for the same rectangle. Nodes live in blocks that are used again by the next
// search.
class node_table_t {
 public:
  node_table_t();

  stored_node_t* find(const search_node_t& node) const;
  stored_node_t& add(const search_node_t& node);
  void remove(stored_node_t& node);
  void clear();
  int count() const { return count_; }

 private:
  static constexpr uint32_t BLOCK = 1024, NONE = UINT32_MAX;
  stored_node_t& at(uint32_t number) const { return blocks_[number / BLOCK][number % BLOCK]; }

  std::vector<std::unique_ptr<stored_node_t[]>> blocks_;
  uint32_t used_ = 0;
  std::vector<uint32_t> free_;
  // The first node of each chain, numbered from base_ on: what an earlier search left is smaller, and empty.
  std::vector<uint32_t> buckets_;
  uint32_t base_ = 1;
  int count_ = 0;
};

struct barred_node_t {
  search_node_t node, before;
};

class node_store_t {
 public:
  explicit node_store_t(const search_t& search) : open(search) {}

  node_table_t table;
  open_list_t open;
  search_markers_t markers;
  std::vector<stored_node_t*> seeds;    // in the order in which they were stored
  std::vector<search_node_t*> reached;  // targets whose estimate is the bound
  std::vector<barred_node_t> barred;    // looked open to the search, and were not
  std::vector<box_t> pushRooms;         // that pushes would make; see search_node_t::pushRoom
  // Around pads that are not plain boxes, by the distance that the centre of a via keeps from them.
  std::map<std::pair<const item_part_t*, coord_t>, std::vector<box_t>> padKeepOuts;
  int32_t bound = INFINITE_COST;
  bool boundSatisfiesDelay = false;
  int nodeLimit = 0;
};

}  // namespace kavit
