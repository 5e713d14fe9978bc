/*
 * Brings a net's open connections in line with what its copper leaves apart. A pass reads the net
 * into numbered nodes, chooses links between them (a cheapest span, a chain, or links at given
 * places), matches those with the connections already there, deletes the rest and makes what is
 * missing. Links are indices into one ratsnest, so junctions that must be nodes are inserted
 * before the net is read. The root is set again at the end of a pass.
 */
#include "design/ratsnest/connections.h"

#include <algorithm>
#include <numeric>
#include <tuple>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/ratsnest/dump.h"
#include "design/ratsnest/nodes.h"
#include "design/ratsnest/ordered_net.h"
#include "design/ratsnest/pin_groups.h"
#include "design/ratsnest/spanning.h"

namespace kavit {

namespace {

// A net with a pin order is chained in every mode; daisy mode chains the others too. Groups must
// exist before joinPinsGroups can join them.
std::vector<ratsnest_link_t> missingLinks(const design_t& design, ratsnest_t& ratsnest) {
  const bool isChained = ratsnest.net->ordered || ratsnest.mode == ratsnest_mode_t::daisy;
  if (isChained) groupPins(ratsnest);
  ratsnestDump().write(design, ratsnest, {}, "before tidy");
  if (ratsnest.net->ordered) joinPinsGroups(ratsnest);
  ratsnestDump().write(design, ratsnest, {}, "after tidy");
  if (isChained) return spanOrderedNet(ratsnest);

  std::vector<int> nodes(ratsnest.nodes.size());
  std::iota(nodes.begin(), nodes.end(), 0);
  joined_nodes_t joined(ratsnest);
  return spanNodes(ratsnest, nodes, joined);
}

// Deletes the connections that no link asks for. Returns the links that still need one.
std::vector<ratsnest_link_t> keepWantedConnections(design_t& design, ratsnest_t& ratsnest,
                                                   std::vector<ratsnest_link_t> links) {
  // A link has no direction here: 5-2 and 2-5 both become (2, 5). The braces make minmax return
  // values; its two-argument form would return references to the parameter, which is gone when the
  // lambda returns.
  const auto ends = [](ratsnest_link_t link) { return std::minmax({link.a, link.b}); };
  const auto byEnds = [&](ratsnest_link_t a, ratsnest_link_t b) { return ends(a) < ends(b); };
  std::vector<ratsnest_link_t> wanted = links;
  std::ranges::sort(wanted, byEnds);
  std::vector<bool> met(wanted.size());
  // One wanted link keeps one connection. A second connection between the same pair finds the same
  // place, sees it already met and is deleted.
  std::erase_if(ratsnest.connections, [&](const open_connection_t& connection) {
    const auto found = std::ranges::lower_bound(wanted, connection.link, byEnds);
    const auto place = static_cast<size_t>(found - wanted.begin());
    if (found != wanted.end() && !byEnds(connection.link, *found) && !met[place]) {
      met[place] = true;
      return false;
    }
    // The mark moves to the end nodes, from where makeConnections gives it to the new connections
    // that end there.
    if (connection.item->selected)
      for (const int end : {connection.link.a, connection.link.b})
        ratsnest[end].selected |= isPointItem(ratsnest[end].item->kind);
    removeAndDeleteItem(design, connection.item);
    return true;
  });
  // Wanted holds the same links, so the search always finds one. With links 3-1 and 0-2 and a
  // connection 1-3, only 0-2 is left to make.
  std::erase_if(links, [&](ratsnest_link_t link) {
    return met[static_cast<size_t>(std::ranges::lower_bound(wanted, link, byEnds) - wanted.begin())];
  });
  return links;
}

// The item where a connection ends; on a copper area a junction is made for it.
item_t& terminalAt(design_t& design, ratsnest_node_t& node) {
  if (!isPointItem(node.item->kind)) {
    item_t& area = *node.item;
    // The junction takes the area's place in the node, so a later link to this node ends at the
    // same junction, and connect finds it when it tidies.
    node.item = createJunction(design, area.group, node.position, area.layers.low);
    linkItems(area, *node.item);
    addItemToDesign(design, *node.item);
  }
  return *node.item;
}

void makeConnections(design_t& design, ratsnest_t& ratsnest, const std::vector<ratsnest_link_t>& links) {
  // Each link joins two trees of contacts, and the smaller one is turned round to hang from the other.
  joined_nodes_t trees(ratsnest);
  for (const open_connection_t& kept : ratsnest.connections) trees.join(kept.link.a, kept.link.b);
  for (ratsnest_link_t link : links) {
    // Sizes are compared before the join, as afterwards both ends lie in one island. With 3 nodes
    // at a and 12 at b the ends change places, and only the tree of 3 is turned round.
    if (trees.islandSize(link.a) < trees.islandSize(link.b)) std::swap(link.a, link.b);
    trees.join(link.a, link.b);
    item_t &from = terminalAt(design, ratsnest[link.a]), &to = terminalAt(design, ratsnest[link.b]);
    rerootAtItem(design, to);
    item_t& connection = *createConnectionItem(design, &from, &to);
    connection.selected = ratsnest[link.a].selected || ratsnest[link.b].selected;
    addItemToDesign(design, connection);
  }
}

void rootAtFirstGroup(design_t& design, net_t& net) {
  item_t* root = net.groups ? net.groups->root : nullptr;
  if (!root) return;
  rerootAtItem(design, *root);
  net.root = root;
}

void recompute(design_t& design, ratsnest_mode_t mode, net_t& net) {
  if (net.groups && net.groups->next)
    MINCON(design, mode, net);
  else
    rootAtFirstGroup(design, net);
}

// The unwanted connections are gone before makeConnections starts, so the trees it builds count
// only those that stay.
void connect(design_t& design, ratsnest_t& ratsnest, const std::vector<ratsnest_link_t>& links) {
  makeConnections(design, ratsnest, keepWantedConnections(design, ratsnest, links));
  rootAtFirstGroup(design, *ratsnest.net);
  // Junctions that only an old connection needed go.
  for (const ratsnest_node_t& node : ratsnest.nodes)
    if (node.item->kind == item_kind_t::junction) tidyJunction(design, *node.item, false);
  rootAtFirstGroup(design, *ratsnest.net);
}

// Several nodes may lie at one place, on different layers. None when that does not join the whole net.
std::vector<ratsnest_link_t> linksAt(const ratsnest_t& ratsnest, const std::vector<line_t>& places) {
  joined_nodes_t joined(ratsnest);
  std::vector<ratsnest_link_t> links;
  const auto nodesAt = [&](point_t place) {
    std::vector<int> nodes;
    for (int i = 0; i < ratsnest.size(); ++i)
      if (ratsnest[i].terminal && ratsnest[i].position == place) nodes.push_back(i);
    return nodes;
  };
  // A place yields one link at most: the first pair of nodes there that is not joined yet. Where
  // all pairs are joined already it yields none.
  const auto link = [&](const line_t& place) {
    for (const int a : nodesAt(place.start))
      for (const int b : nodesAt(place.end))
        if (joined.join(a, b)) return links.push_back({a, b});
  };
  std::ranges::for_each(places, link);
  return joined.islandSize(0) == ratsnest.size() ? links : std::vector<ratsnest_link_t>();
}

// Two tracks hold together without a junction, and where a connection is to end there must be one.
std::vector<item_t*> makeJunctionsAt(design_t& design, const net_t& net, const std::vector<line_t>& places) {
  // The bends are collected first because inserting junctions changes the contacts these loops
  // walk through.
  std::vector<std::pair<item_t*, item_t*>> bends;
  for (item_t* track : itemsOf(net))
    for (item_t* next : track->end)
      if (isTrack(track->kind) && isTrack(next->kind) &&
          std::ranges::any_of(places, [bend = contactPosition(*track, *next)](const line_t& place) {
            return place.start == bend || place.end == bend;
          }))
        bends.emplace_back(track, next);
  std::vector<item_t*> junctions;
  for (const auto& [track, next] : bends) junctions.push_back(insertJunctionBetween(design, *track, *next));
  return junctions;
}

}  // namespace

void MINCON(design_t& design, ratsnest_mode_t mode, net_t& net) {
  // Declared before the ratsnest, so it is destroyed after it: the nodes hold pointers to items
  // until then.
  const deferred_delete_t deferred(design);
  ratsnest_t ratsnest = readNet(design, net, mode);
  if (ratsnest.nodes.empty()) return rootAtFirstGroup(design, net);
  const std::vector<ratsnest_link_t> links = missingLinks(design, ratsnest);
  ratsnestDump().write(design, ratsnest, links, "After mincon");
  connect(design, ratsnest, links);
}

void refreshNetConnections(design_t& design, net_t& net) {
  recompute(design, ratsnest_mode_t::minimum, net);
  net.connectionsStale = false;
}

void reconnectNetConnections(design_t& design, net_t& net) {
  recompute(design, ratsnest_mode_t::reconnect, net);
}

// Each line starts at its left end, or the lower y where x is equal, and the list is sorted, so
// two lists can be compared directly. Ends (5,2) and (1,7) give the line from (1,7) to (5,2).
std::vector<line_t> connectionPlaces(const net_t& net) {
  std::vector<line_t> places;
  for (const item_t* open : net.connections) {
    const item_t *from = open->start.first(), *to = open->end.first();
    if (!from || !to) continue;
    const point_t a = referencePoint(*from), b = referencePoint(*to);
    places.push_back(std::tie(b.x, b.y) < std::tie(a.x, a.y) ? line_t{b, a} : line_t{a, b});
  }
  std::ranges::sort(places, {}, [](const line_t& place) {
    return std::tuple(place.start.x, place.start.y, place.end.x, place.end.y);
  });
  return places;
}

void connectAt(design_t& design, net_t& net, const std::vector<line_t>& places) {
  if (connectionPlaces(net) == places) return;
  const deferred_delete_t deferred(design);
  // Made before the net is read, so that linksAt finds them as nodes.
  const std::vector<item_t*> junctions = makeJunctionsAt(design, net, places);
  ratsnest_t ratsnest = readNet(design, net, ratsnest_mode_t::minimum);
  if (ratsnest.nodes.empty()) return;
  // Without links the present connections stay, and the junctions just inserted are tidied here,
  // since connect does not run.
  if (const std::vector<ratsnest_link_t> links = linksAt(ratsnest, places); !links.empty())
    connect(design, ratsnest, links);
  else
    for (item_t* junction : junctions) tidyJunction(design, *junction, false);
}

}  // namespace kavit
