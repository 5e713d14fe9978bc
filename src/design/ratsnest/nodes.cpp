/*
 * Turns the groups and connections of a net into a flat list of nodes and pairs of places in it.
 * The steps of readNet() build on each other: groups are rooted at terminals first, because routes
 * are found by climbing towards the root. Terminals then get their places, which the reading of
 * routes, connections and planes looks up. Planes come last and only append, so earlier places
 * stay valid.
 */
#include "design/ratsnest/nodes.h"

#include <algorithm>
#include <unordered_map>

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/ratsnest/plane_junctions.h"
#include "design/records/component_pads.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

// Takes the first terminal in the group's order of items. A group without one keeps its root.
void rootGroupsAtTerminals(design_t& design, const net_t& net) {
  for (const group_t* group = net.groups; group; group = group->next) {
    item_t* item = group->root;
    while (item && !isPointItem(item->kind)) item = nextItemInGroup(*item);
    if (item && item != group->root) rerootAtItem(design, *item);
  }
}

// The terminal that copper leads to from here, towards the root of the group; null where there is none.
const item_t* terminalAbove(const item_t* item) {
  if (!item) return nullptr;
  // Start contacts may lead round in a circle without meeting a terminal; the guard ends the climb
  // there with null.
  circle_guard_t circle(*item);
  while (item && !isPointItem(item->kind)) {
    item = item->start.first();
    if (circle.closedAt(item)) return nullptr;
  }
  return item;
}

bool isOpenConnection(const item_t& item) {
  return item.kind == item_kind_t::connection && item.fixState == fix_state_t::unfixed;
}

class net_reader_t {
 public:
  net_reader_t(const design_t& design, ratsnest_t& ratsnest) : design_(design), ratsnest_(ratsnest) {}

  void readTerminals() {
    for (const group_t* group = ratsnest_.net->groups; group; group = group->next) {
      if (!group->root) continue;
      for (item_t* item : itemsOf(*group))
        if (isPointItem(item->kind))
          addNode(*item);
        else if (isCopperArea(item->kind))
          areas_.push_back(item);
    }
    // Has to come before the places are noted, since these are indexes into the turned list.
    std::ranges::reverse(ratsnest_.nodes);
    places_.reserve(ratsnest_.nodes.size());
    for (int i = 0; i < ratsnest_.size(); ++i) places_.emplace(ratsnest_[i].item, i);
  }

  // Each terminal looks only towards the root, so a stretch of copper is noted from its lower end.
  void readRoutes() {
    for (int i = 0; i < ratsnest_.size(); ++i)
      for (const item_t* contact : ratsnest_[i].item->start) {
        if (isOpenConnection(*contact)) continue;
        const int above = placeOf(terminalAbove(contact));
        // Routes are used as indexes later, so a contact that leads to no known terminal must stop
        // the computation here.
        require(above >= 0);
        if (above != i)
          addRoute(i, above, isTrack(contact->kind) && design_.layers[contact->layers.low].isBond());
      }
  }

  void readConnections() {
    for (item_t* connection : ratsnest_.net->connections) {
      const item_t *from = connection->start.first(), *to = connection->end.first();
      // A connection that lacks an end is left out. An end that is not among the terminals read
      // gets the place -1.
      if (from && to && isOpenConnection(*connection))
        ratsnest_.connections.push_back({connection, {placeOf(from), placeOf(to)}});
    }
  }

  void readPlanes() {
    for (const plane_junction_t& junction : missingPlaneJunctions(areas_, ratsnest_.nodes)) {
      ratsnest_.nodes.push_back({.item = junction.area, .position = junction.position});
      const int place = ratsnest_.size() - 1;
      // The first one stands for an area without any terminal.
      int above = placeOf(terminalAbove(junction.area));
      // emplace() leaves an existing entry alone: if the junctions at places 7 and 8 belong to
      // such a group, 7 is entered under the root and gets no route, then 8 finds 7 and is routed
      // to it.
      if (above < 0) above = places_.emplace(junction.area->group->root, place).first->second;
      if (above != place) addRoute(place, above, false);
    }
  }

 private:
  void addNode(item_t& item) {
    ratsnest_.nodes.push_back({.item = &item,
                               .position = referencePoint(item),
                               .pin = item.kind == item_kind_t::pad,
                               .pinInfo = ratsnest_.net->ordered ? pinInfoOf(item) : nullptr});
  }
  int placeOf(const item_t* item) const {
    const auto found = places_.find(item);
    return found == places_.end() ? -1 : found->second;
  }
  void addRoute(int a, int b, bool bondWire) {
    ratsnest_.routes.push_back({a, b});
    for (const int place : {a, b}) {
      ratsnest_node_t& node = ratsnest_[place];
      // Counted at both ends, so one route adds one to each of its two nodes.
      ++node.links;
      if (!bondWire) continue;
      ++node.bondWires;
      // Only ever cleared: once a bond wire ends at something other than a bond pad, that node
      // takes no connections, whatever routes follow.
      node.terminal &= node.item->kind == item_kind_t::bond_pad;
    }
  }

  const design_t& design_;
  ratsnest_t& ratsnest_;
  std::unordered_map<const item_t*, int> places_;
  std::vector<item_t*> areas_;
};

}  // namespace

ratsnest_t readNet(design_t& design, net_t& net, ratsnest_mode_t mode) {
  rootGroupsAtTerminals(design, net);
  ratsnest_t ratsnest;
  ratsnest.mode = mode;
  ratsnest.net = &net;
  net_reader_t reader(design, ratsnest);
  reader.readTerminals();
  reader.readRoutes();
  reader.readConnections();
  reader.readPlanes();
  return ratsnest;
}

}  // namespace kavit
