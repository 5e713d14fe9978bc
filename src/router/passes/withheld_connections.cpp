/*
 * Remembers which groups of a net belonged together as islands, and later restores that division
 * in the net's connections. Noting files each copper item's island under its place on the board;
 * applying looks the places up again, since the items may have been replaced by then. Connections
 * inside an island are kept or added, while those between islands are held or, where they would
 * close a loop, deleted. A net that was not noted is left alone.
 */
#include "router/passes/withheld_connections.h"

#include <utility>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/items/create_item.h"

namespace kavit {

namespace {

// Sets of a net's groups, each known by a number.
class joined_groups_t {
 public:
  // Each group starts in a set of its own. Groups created later are unknown here, and setOf throws
  // for them.
  explicit joined_groups_t(const net_t& net) {
    int number = 0;
    for (const group_t* group = net.groups; group; group = group->next) sets_[group] = number++;
  }

  int setOf(const group_t* group) const { return sets_.at(group); }
  // False when the two were joined already.
  bool join(const group_t* a, const group_t* b) {
    // Relabels the whole set of b, so joins carry over: after a with b and b with c, all three
    // share one number.
    const int kept = setOf(a), gone = setOf(b);
    if (kept == gone) return false;
    for (auto& [group, set] : sets_)
      if (set == gone) set = kept;
    return true;
  }
  // Needs an item at both ends of the connection.
  bool join(const item_t& connection) {
    return join(connection.start.first()->group, connection.end.first()->group);
  }
  bool isJoined(const item_t& connection) const {
    return setOf(connection.start.first()->group) == setOf(connection.end.first()->group);
  }

 private:
  std::unordered_map<const group_t*, int> sets_;
};

bool isCopper(const item_t& item) {
  return item.kind != item_kind_t::connection && item.kind != item_kind_t::junction;
}

item_t* anyPointItem(const group_t& group) {
  for (item_t* item : itemsOf(group))
    if (isPointItem(item->kind)) return item;
  return nullptr;
}

}  // namespace

// The kind is not part of the key, so of two copper items with the same box and lowest layer, the
// one noted last counts.
withheld_connections_t::place_t withheld_connections_t::placeOf(const item_t& item) {
  return {item.box.ll.x, item.box.ll.y, item.box.ur.x, item.box.ur.y, item.layers.low};
}

void withheld_connections_t::note(const net_t& net, bool mayJoinSelected) {
  // With nothing withheld there is nothing to note, and apply then skips the net.
  if (net.connections.empty() || (mayJoinSelected && allSelected(net.connections))) return;
  joined_groups_t joined(net);
  // If A-B is selected and B-C is not, A and B form one island and C another.
  for (const item_t* connection : net.connections)
    if (mayJoinSelected && connection->selected) joined.join(*connection);
  for (const item_t* item : itemsOf(net))
    if (isCopper(*item)) islands_[&net][placeOf(*item)] = joined.setOf(item->group);
}

void withheld_connections_t::apply(design_t& design, net_t& net) const {
  const auto noted = islands_.find(&net);
  if (noted == islands_.end()) return;
  // Islands that have met since, because they touched or a way led past another one, are one now.
  joined_groups_t islands(net);
  // The first group met with an island's number stands for it, and later ones with that number are
  // joined to it. A group holding copper of two islands therefore merges them. Copper at a place
  // not noted has no say.
  std::map<int, const group_t*> groupOfIsland;
  for (const item_t* item : itemsOf(net)) {
    const auto found = isCopper(*item) ? noted->second.find(placeOf(*item)) : noted->second.end();
    if (found != noted->second.end())
      islands.join(groupOfIsland.try_emplace(found->second, item->group).first->second, item->group);
  }

  // Tracks what the connections themselves link. Those inside islands go first, so that one
  // between islands cannot take their place.
  joined_groups_t joined(net);
  std::vector<item_t*> between;  // two islands
  for (item_t* connection : net.connections) {
    if (islands.isJoined(*connection))
      joined.join(*connection);
    else
      between.push_back(connection);
  }

  // The shortest connections between two groups of an island may lead by way of another one.
  std::vector<std::pair<item_t*, item_t*>> missing;
  std::map<int, item_t*> firstOfIsland;
  for (const group_t* group = net.groups; group; group = group->next) {
    item_t* point = anyPointItem(*group);
    if (!point) continue;
    // For the first group of an island the join fails, so no point is connected to itself. Each
    // further group still apart from it gets a connection from that first point.
    item_t* first = firstOfIsland.try_emplace(islands.setOf(group), point).first->second;
    if (joined.join(first->group, group)) missing.emplace_back(first, point);
  }
  // Say A and C are one island, B another, with connections A-B and B-C. A-C is missing and
  // already counts as joined, so A-B is held and B-C, now closing a loop, is deleted.
  for (item_t* connection : between) {
    if (!joined.join(*connection))
      removeAndDeleteItem(design, connection);
    else if (connection->fixState == fix_state_t::unfixed)
      setObjectFixState(design, *connection, fix_state_t::held);
  }
  // Added only after the deletions, so that old and new connections do not form a loop.
  for (const auto& [from, to] : missing) {
    rerootAtItem(design, *to);
    addItemToDesign(design, *createConnectionItem(design, from, to));
  }
  // Without a new connection the root can stay.
  if (missing.empty()) return;
  rerootAtItem(design, *missing.front().first);
  // The old root may have stood on top of a tree that now hangs from another.
  net.root = missing.front().first;
}

}  // namespace kavit
