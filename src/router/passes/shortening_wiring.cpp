/*
 * Turns the routing of a net into a graph of nodes and wires, lets runs of tracks be exchanged
 * there, and turns the result back into a checkpoint. The constructor reads the board; after that
 * the work is done on nodes_ and wires_, which refer to each other by index. Wires that are taken
 * away are marked gone but stay in the list, so indices held in a run remain valid. An exchange
 * goes runOf(), takeOut(), then putIn() or putBack(), and checkpoint() comes last because it
 * merges wires.
 */
#include "router/passes/shortening_wiring.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "design/design.h"
#include "design/items/contacts.h"
#include "design/items/item_geometry.h"
#include "design/items/net_walk.h"
#include "design/items/wire_bonds.h"
#include "geometry/coordinate.h"
#include "router/passes/rip_up.h"
#include "router/search/crossing_prices.h"

namespace kavit {

namespace {

// Nodes by place and layer, while a wiring is made. Pads and vias stand on all layers where they have copper.
class node_finder_t {
 public:
  int find(point_t at, int layer) const {
    const auto found = nodes_.find({at.x, at.y, layer});
    return found == nodes_.end() ? -1 : found->second;
  }
  // The first node at a place and layer stays; a later one there does not replace it.
  void add(point_t at, int layer, int node) { nodes_.try_emplace({at.x, at.y, layer}, node); }

 private:
  std::map<std::tuple<coord_t, coord_t, int>, int> nodes_;
};

}  // namespace

wiring_t::wiring_t(design_t& design, const net_t& net) : before_(makeCheckpoint(net)) {
  const std::vector<item_t*> items = itemsOf(net);
  node_finder_t finder;
  // Both count in the order of itemsOf(). checkpoint() uses the track number as an index into
  // before_.tracks, so makeCheckpoint() has to list the tracks in that same order.
  int via = 0, track = 0;
  // Pads and vias come before the tracks, so that track ends find their nodes on every layer with
  // copper instead of making nodes of their own.
  for (const item_t* item : items) {
    if (!isPadKind(item->kind)) continue;
    const int node = addNode(referencePoint(*item));
    nodes_.back().stack = item;
    if (item->kind == item_kind_t::pad)
      nodes_.back().sides = entrySides(*item) & ALL_SIDES;
    else if (!asPad(*item).component)
      nodes_.back().via = via++;
    for (int layer = item->layers.low; layer <= item->layers.high; ++layer)
      if (itemPresentOnLayer(design, *item, layer)) finder.add(referencePoint(*item), layer, node);
  }
  const auto nodeFor = [&](point_t at, int layer) {
    int node = finder.find(at, layer);
    // Track ends at one point share a node if they are on the same layer. On different layers they
    // get separate nodes, unless a pad or via there joins them.
    if (node < 0) finder.add(at, layer, node = addNode(at));
    return node;
  };
  for (item_t* item : items) {
    if (!isTrack(item->kind)) continue;
    const track_item_t& copper = asTrack(*item);
    const int layer = item->layers.low;
    wire_t wire{.from = nodeFor(copper.edge.start, layer),
                .to = nodeFor(copper.edge.end, layer),
                .width = copper.width,
                .layer = item->layers.low,
                .selected = item->selected,
                .track = track++};
    const auto isTurned = [&](int node) {
      const item_t* stack = nodes_[static_cast<size_t>(node)].stack;
      return stack && padAtOddAngle(*stack);
    };
    // Arcs, wire bonds, tracks that may not be ripped up and tracks at pads of odd angle stay as
    // they are: runs end at them, and loose ends are not trimmed past them.
    wire.movable = copper.edge.isLine() && ripUpCandidate(design, *item) && !isWireBond(design, *item) &&
                   !isTurned(wire.from) && !isTurned(wire.to);
    addWire(wire);
  }
  // Areas all get their nodes before contacts are read, since two areas may touch. The corner of
  // the box only fills the field; it need not lie on copper.
  std::map<const item_t*, int> areas;
  for (const item_t* item : items)
    if (isCopperArea(item->kind)) areas[item] = addNode(item->box.ll);
  for (const item_t* item : items) {
    if (!isCopperArea(item->kind)) continue;
    forEachContact(*item, [&](const item_t& other, contact_side_t) {
      int node = -1;
      // The higher of the two lowest layers is the first that both can share: for a via on layers
      // 0 to 3 and an area on layer 2 it is 2.
      if (isCopperArea(other.kind))
        node = areas[&other];
      else if (isPointItem(other.kind))
        node = nodeFor(referencePoint(other), std::max(other.layers.low, item->layers.low));
      if (node >= 0) addWire({.from = areas[item], .to = node, .isTrack = false});
      return false;
    });
  }
}

int wiring_t::addNode(point_t at) {
  nodes_.push_back({.at = at, .wires = {}});
  return static_cast<int>(nodes_.size()) - 1;
}

int wiring_t::addWire(const wire_t& wire) {
  wires_.push_back(wire);
  const int added = static_cast<int>(wires_.size()) - 1;
  attach(added);
  return added;
}

void wiring_t::attach(int wire) {
  wire_t& added = wires_[static_cast<size_t>(wire)];
  added.gone = false;
  // A wire is entered at both ends, at the back of the lists, so the order of wires at a node may
  // change when a run is taken out and put back.
  for (const int node : {added.from, added.to}) nodes_[static_cast<size_t>(node)].wires.push_back(wire);
}

void wiring_t::detach(int wire) {
  wire_t& removed = wires_[static_cast<size_t>(wire)];
  removed.gone = true;
  for (const int node : {removed.from, removed.to}) std::erase(nodes_[static_cast<size_t>(node)].wires, wire);
}

double wiring_t::length() const {
  double length = 0;
  // Links to areas have no length of their own. Arcs count by their chord.
  for (const wire_t& wire : wires_)
    if (!wire.gone && wire.isTrack)
      length +=
          pointDistanceD(nodes_[static_cast<size_t>(wire.from)].at, nodes_[static_cast<size_t>(wire.to)].at);
  return length;
}

// Whether a node does nothing but let one movable track follow another.
bool wiring_t::leadsOn(int node) const {
  const wire_node_t& here = nodes_[static_cast<size_t>(node)];
  // Two equal entries are one wire that begins and ends here.
  if (here.stack || here.wires.size() != 2 || here.wires[0] == here.wires[1]) return false;
  const wire_t &a = wires_[static_cast<size_t>(here.wires[0])],
               &b = wires_[static_cast<size_t>(here.wires[1])];
  return a.movable && b.movable && a.width == b.width && a.layer == b.layer;
}

wire_run_t wiring_t::runOf(int first) const {
  wire_run_t run;
  const auto follow = [&](int wire, int node) {
    while (leadsOn(node)) {
      const std::vector<int>& here = nodes_[static_cast<size_t>(node)].wires;
      // The comparison gives 1 if the current wire stands first and 0 otherwise, which picks the
      // other wire of the two.
      wire = here[here[0] == wire];
      if (wire == first) break;  // a ring
      run.wires.push_back(wire);
      const wire_t& next = wires_[static_cast<size_t>(wire)];
      node = next.from == node ? next.to : next.from;
    }
    return node;
  };
  // The walk from the first end collects wires outwards and so has to be reversed. For a, b, c, d
  // in line, started at c, it finds b, a; turned round and followed by c and then d, the run is in
  // order.
  run.from = follow(first, wires_[static_cast<size_t>(first)].from);
  std::ranges::reverse(run.wires);
  run.wires.push_back(first);
  run.to = follow(first, wires_[static_cast<size_t>(first)].to);

  int node = run.from;
  run.points.push_back(nodes_[static_cast<size_t>(node)].at);
  for (const int wire : run.wires) {
    const wire_t& next = wires_[static_cast<size_t>(wire)];
    // Wires of a run may point either way, so the next node is the end that is not the current
    // one. There is one point more than there are wires.
    node = next.from == node ? next.to : next.from;
    const point_t at = nodes_[static_cast<size_t>(node)].at;
    run.length += pointDistanceD(run.points.back(), at);
    run.points.push_back(at);
  }
  return run;
}

std::vector<char> wiring_t::joinedTo(int node) const {
  std::vector<char> joined(nodes_.size());
  std::vector<int> open{node};
  joined[static_cast<size_t>(node)] = true;
  while (!open.empty()) {
    const int at = open.back();
    open.pop_back();
    for (const int wire : nodes_[static_cast<size_t>(at)].wires) {
      const wire_t& next = wires_[static_cast<size_t>(wire)];
      const int beyond = next.from == at ? next.to : next.from;
      // Nodes are marked when they are put on the list, so none is opened twice even where the
      // copper forms loops. Wires that were taken out are in no node's list and do not join
      // anything.
      if (std::exchange(joined[static_cast<size_t>(beyond)], true)) continue;
      open.push_back(beyond);
    }
  }
  return joined;
}

void wiring_t::takeOut(const wire_run_t& run) {
  for (const int wire : run.wires) detach(wire);
}
void wiring_t::putBack(const wire_run_t& run) {
  for (const int wire : run.wires) attach(wire);
}

// The node of a foot; a track that it lies on is cut there.
int wiring_t::nodeAt(const wire_foot_t& foot) {
  if (foot.node >= 0) return foot.node;
  const int node = addNode(foot.at);
  // A copy, because addWire() may move the contents of wires_. Cutting a wire from node 3 to 7 at
  // new node 12 leaves 3 to 12 and 12 to 7, with width, layer and flags kept.
  wire_t half = wires_[static_cast<size_t>(foot.wire)];
  detach(foot.wire);
  half.track = -1;
  const int to = std::exchange(half.to, node);
  addWire(half);
  half.from = node;
  half.to = to;
  addWire(half);
  return node;
}

void wiring_t::putIn(const wire_run_t& old, wire_foot_t from, wire_foot_t to,
                     const std::vector<point_t>& points) {
  // Width, layer and flags come from the old run. The two feet must not lie within the same track:
  // cutting it for the first retires the wire that the second refers to.
  wire_t wire = wires_[static_cast<size_t>(old.wires.front())];
  wire.track = -1;
  const int first = wire.from = nodeAt(from);
  const int last = nodeAt(to);
  // The points include both ends, which already have nodes. Four points thus add two nodes and
  // three wires.
  for (size_t i = 1; i < points.size(); ++i) {
    wire.to = i + 1 < points.size() ? addNode(points[i]) : last;
    addWire(wire);
    wire.from = wire.to;
  }
  // Only now, with the new wires attached: before that, a node where they join could look like a
  // loose end and be trimmed away.
  dropLooseEnds(old);
  for (const int node : {old.from, old.to, first, last})
    for (const int other : nodes_[static_cast<size_t>(node)].wires)
      wires_[static_cast<size_t>(other)].settled = false;
}

void wiring_t::settle(const wire_run_t& run) {
  for (const int wire : run.wires) wires_[static_cast<size_t>(wire)].settled = true;
}

void wiring_t::dropLooseEnds(const wire_run_t& run) {
  dropLooseEnd(run.from);
  dropLooseEnd(run.to);
}

void wiring_t::dropLooseEnd(int node) {
  for (;;) {
    const wire_node_t& here = nodes_[static_cast<size_t>(node)];
    // Trimming goes on from node to node until it meets a pad or via, a branch, a track that is
    // not movable, or a node with nothing left. Each round removes one wire, so it ends.
    if (here.stack || here.wires.size() != 1) return;
    const int wire = here.wires.front();
    const wire_t& last = wires_[static_cast<size_t>(wire)];
    if (!last.movable) return;
    node = last.from == node ? last.to : last.from;
    detach(wire);
  }
}

void wiring_t::joinStraight() {
  for (size_t node = 0; node < nodes_.size(); ++node) {
    if (!leadsOn(static_cast<int>(node))) continue;
    const int a = nodes_[node].wires[0], b = nodes_[node].wires[1];
    wire_t joined = wires_[static_cast<size_t>(a)];
    const wire_t& other = wires_[static_cast<size_t>(b)];
    const auto beyond = [&](const wire_t& wire) {
      return wire.from == static_cast<int>(node) ? wire.to : wire.from;
    };
    joined.from = beyond(joined);
    joined.to = beyond(other);
    const point_t from = nodes_[static_cast<size_t>(joined.from)].at, at = nodes_[node].at,
                  to = nodes_[static_cast<size_t>(joined.to)].at;
    // Being in line is not enough, as a track may turn back on itself. (0,0), (5,0), (9,0) becomes
    // one track, but with (9,0) in the middle and (5,0) last both stay, since (9,0) lies outside
    // the segment between the others.
    if (crossProduct(from, at, to) != 0 || !pointWithinSegment(at, from, to)) continue;
    joined.track = -1;
    detach(a);
    detach(b);
    // The joined wire is attached to the neighbouring nodes, so a later node on the same line can
    // merge it again.
    addWire(joined);
  }
}

net_checkpoint_t wiring_t::checkpoint() {
  joinStraight();
  net_checkpoint_t after;
  after.vias = before_.vias;
  for (const wire_t& wire : wires_) {
    if (wire.gone || !wire.isTrack) continue;
    // Untouched tracks are copied from the old checkpoint with all their properties. The others
    // are built anew as straight edges between their nodes.
    if (wire.track >= 0) {
      after.tracks.push_back(before_.tracks[static_cast<size_t>(wire.track)]);
      continue;
    }
    const edge_t edge{nodes_[static_cast<size_t>(wire.from)].at, nodes_[static_cast<size_t>(wire.to)].at};
    after.tracks.push_back({edge, wire.width, wire.layer, fix_state_t::unfixed, false, wire.selected});
  }
  return after;
}

}  // namespace kavit
