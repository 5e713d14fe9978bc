/*
 * Holds a net as a graph that can be changed freely and turned back into a checkpoint. The
 * constructor makes nodes of pads, vias, track ends and copper areas, and wires of tracks and mere
 * contacts. Nodes and wires are only ever appended, and a wire taken out is marked as gone, so
 * their numbers stay good throughout. A wire's track number leads to its original in before_; new
 * wires have -1, which is how checkpoint() and freed() tell what changed.
 */
#include "router/shortening/wiring.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <tuple>
#include <utility>

#include "design/design.h"
#include "design/items/contacts.h"
#include "design/items/item_geometry.h"
#include "design/items/net_walk.h"
#include "design/items/wire_bonds.h"
#include "geometry/coordinate.h"
#include "router/passes/rip_up.h"
#include "router/search/crossing_prices.h"

namespace kavit {

wiring_t::wiring_t(design_t& design, const net_t& net) : net_(net), before_(makeCheckpoint(net)) {
  const std::vector<item_t*> items = itemsOf(net);
  // Pads and vias stand on all layers where they have copper.
  std::map<std::tuple<coord_t, coord_t, int>, int> places;
  const auto nodeOn = [&](point_t at, int layer) {
    const auto [place, isNew] = places.try_emplace({at.x, at.y, layer}, nodeCount());
    return isNew ? addNode(at) : place->second;
  };

  int via = 0;
  for (item_t* item : items) {
    if (!isPadKind(item->kind)) continue;
    const int added = addNode(referencePoint(*item));
    // The reference stays good through the loop body, as addJoint() grows wires_ but not nodes_.
    wire_node_t& here = changedNode(added);
    here.stack = item;
    if (padAtOddAngle(*item)) turnedPads_.push_back(item);
    if (item->kind == item_kind_t::pad) here.sides = entrySides(*item) & ALL_SIDES;
    if (!asPad(*item).component) {
      if (ripUpCandidate(design, *item)) here.via = via;
      // Counted even when the via has to stay, as the number must keep step with before_.vias.
      ++via;
    }
    for (int layer = item->layers.low; layer <= item->layers.high; ++layer) {
      if (itemPresentOnLayer(design, *item, layer)) {
        // The first pad or via at a place holds it on that layer. Another one there keeps a node
        // of its own and is tied to the first by a joint.
        const int first = places.try_emplace({here.at.x, here.at.y, layer}, added).first->second;
        if (first != added) addJoint(first, added);
      }
      // A turned pad gets no layers, so isOnLayer() keeps it out of every shore.
      if (itemRoutableOnLayer(design, *item, layer) && !padAtOddAngle(*item))
        here.layers.push_back(static_cast<layer_t>(layer));
    }
  }

  int track = 0;
  for (item_t* item : items) {
    if (!isTrack(item->kind)) continue;
    const edge_t& edge = asTrack(*item).edge;
    wire_t added{.from = nodeOn(edge.start, item->layers.low),
                 .to = nodeOn(edge.end, item->layers.low),
                 .width = asTrack(*item).width,
                 .layer = item->layers.low,
                 .selected = item->selected,
                 .track = track++};
    const auto isTurned = [&](int end) { return node(end).stack && padAtOddAngle(*node(end).stack); };
    added.movable = edge.isLine() && ripUpCandidate(design, *item) && !isWireBond(design, *item) &&
                    !isTurned(added.from) && !isTurned(added.to);
    addWire(added);
  }

  // Areas all get their nodes first, since a contact may lead to one that comes later. Such a node
  // has only joints, so isOnLayer() turns it down as an end for tracks.
  std::map<const item_t*, int> areas;
  for (const item_t* item : items)
    if (isCopperArea(item->kind)) areas[item] = addNode(item->box.ll);
  for (const auto& item : items) {
    if (!isCopperArea(item->kind)) continue;
    // The larger of the two low layers is the lowest that both can share. For a via on layers 0 to
    // 3 and an area on 2 it is 2, where the via's node is found.
    forEachContact(*item, [&](const item_t& other, contact_side_t) {
      if (isCopperArea(other.kind))
        addJoint(areas[item], areas[&other]);
      else if (isPointItem(other.kind))
        addJoint(areas[item], nodeOn(referencePoint(other), std::max(other.layers.low, item->layers.low)));
      return false;
    });
  }
}

// --- Nodes and what is attached to them ---

int wiring_t::addNode(point_t at) {
  nodes_.push_back({.at = at, .layers = {}, .wires = {}});
  return nodeCount() - 1;
}

void wiring_t::addWire(const wire_t& added) {
  wires_.push_back(added);
  attach(wireCount() - 1);
}

void wiring_t::addJoint(int a, int b) {
  addWire({.from = a, .to = b, .isTrack = false});
}

// Only for a wire that is not attached: a second call would list it twice at its ends.
void wiring_t::attach(int i) {
  changedWire(i).gone = false;
  for (const int end : {wire(i).from, wire(i).to}) changedNode(end).wires.push_back(i);
}

// The wire keeps its ends and its number, so attach() can bring it back.
void wiring_t::detach(int i) {
  changedWire(i).gone = true;
  for (const int end : {wire(i).from, wire(i).to}) std::erase(changedNode(end).wires, i);
}

int wiring_t::otherEnd(int i, int end) const {
  return wire(i).from == end ? wire(i).to : wire(i).from;
}

// The node of a foot; a track that it lies on is cut there.
int wiring_t::nodeAt(const wire_foot_t& foot) {
  if (foot.node >= 0) return foot.node;
  const int middle = addNode(foot.at);
  wire_t half = wire(foot.wire);
  detach(foot.wire);
  // The halves count as new, so checkpoint() writes them out and freed() reports the track that
  // was cut, if the board has it. A track from node 3 to 7 cut at node 12 becomes 3 to 12 and 12
  // to 7.
  half.track = -1;
  const int to = std::exchange(half.to, middle);
  addWire(half);
  half.from = middle;
  half.to = to;
  addWire(half);
  return middle;
}

// Floods outwards from the node. The marks cover the nodes there are now, so a part must not be
// given to shoreOf() once a node has been added.
wire_part_t wiring_t::partOf(int start) const {
  wire_part_t part{std::vector<char>(nodes_.size()), {}};
  part.holds[static_cast<size_t>(start)] = true;
  std::vector<int> open{start};
  while (!open.empty()) {
    const int at = open.back();
    open.pop_back();
    extendBoxByPoint(node(at).at, part.box);
    for (const int i : node(at).wires) {
      const int beyond = otherEnd(i, at);
      if (!std::exchange(part.holds[static_cast<size_t>(beyond)], true)) open.push_back(beyond);
    }
  }
  return part;
}

bool wiring_t::isOnLayer(const wire_node_t& here, layer_t layer) const {
  if (here.stack) return std::ranges::find(here.layers, layer) != here.layers.end();
  return std::ranges::any_of(here.wires, [&](int i) { return wire(i).isTrack && wire(i).layer == layer; });
}

// Tracks that do not run in one of the eight directions are not cut.
shore_t wiring_t::shoreOf(const wire_part_t& part, layer_t layer, const box_t& region) const {
  shore_t shore;
  for (int i = 0; i < nodeCount(); ++i)
    if (part.holds[static_cast<size_t>(i)] && pointInBox(node(i).at, region) && isOnLayer(node(i), layer))
      shore.push_back({{node(i).at, i, -1, node(i).sides}, node(i).at});
  for (int i = 0; i < wireCount(); ++i) {
    const wire_t& track = wire(i);
    // One end is enough to test, as a track joins both of its ends into one part.
    if (track.gone || !track.movable || track.layer != layer || !part.holds[static_cast<size_t>(track.from)])
      continue;
    const point_t a = node(track.from).at, b = node(track.to).at;
    if ((a.x == b.x || a.y == b.y || std::abs(b.x - a.x) == std::abs(b.y - a.y)) &&
        boxesOverlap(boxOfTwoPoints(a, b), region))
      shore.push_back({{a, -1, i}, b});
  }
  return shore;
}

// --- Runs ---

// Whether a node does nothing but let one movable track follow another.
bool wiring_t::leadsOn(int i) const {
  const wire_node_t& here = node(i);
  // A wire with both ends here is listed twice, which the last test turns away.
  if (here.stack || here.wires.size() != 2 || here.wires[0] == here.wires[1]) return false;
  const wire_t &a = wire(here.wires[0]), &b = wire(here.wires[1]);
  return a.movable && b.movable && a.width == b.width && a.layer == b.layer;
}

int wiring_t::wireAt(const edge_t& edge) const {
  const auto isOn = [&](const wire_t& track) {
    return !track.gone && track.track >= 0 && before_.tracks[static_cast<size_t>(track.track)].edge == edge;
  };
  const auto found = std::ranges::find_if(wires_, isOn);
  return found == wires_.end() ? -1 : static_cast<int>(found - wires_.begin());
}

wire_run_t wiring_t::runOf(int first) const {
  wire_run_t run;
  const auto follow = [&](int end) {
    for (int last = first; leadsOn(end); end = otherEnd(last, end)) {
      const std::vector<int>& here = node(end).wires;
      // Picks the other of the two wires: index 1 when the first is the one just followed, else
      // index 0.
      last = here[here[0] == last];
      if (last == first) break;  // a ring
      run.wires.push_back(last);
    }
    return end;
  };
  run.from = follow(wire(first).from);
  // Wires are collected outwards from the first. In a run 4, 5, 6, 7 asked for at 6, this side
  // gives 5, 4 and is turned to 4, 5 before 6 and 7 follow.
  std::ranges::reverse(run.wires);
  run.wires.push_back(first);
  run.to = follow(wire(first).to);

  int at = run.from;
  run.points.push_back(node(at).at);
  for (const int i : run.wires) {
    at = otherEnd(i, at);
    run.length += pointDistanceD(run.points.back(), node(at).at);
    run.points.push_back(node(at).at);
  }
  return run;
}

void wiring_t::takeOut(const wire_run_t& run) {
  for (const int i : run.wires) detach(i);
}
void wiring_t::putBack(const wire_run_t& run) {
  for (const int i : run.wires) attach(i);
}

void wiring_t::replace(const wire_run_t& old, const short_way_t& way) {
  wire_t added = wire(old.wires.front());
  added.layer = way.layer;
  added.track = -1;
  const int first = added.from = nodeAt(way.from), last = nodeAt(way.to);
  for (size_t i = 1; i < way.points.size(); ++i) {
    added.to = i + 1 < way.points.size() ? addNode(way.points[i]) : last;
    addWire(added);
    added.from = added.to;
  }
  if (way.points.size() == 1) addJoint(first, last);  // tracks that crossed already
  // This comes last, as the ends of the old run could look loose until the new way is attached to
  // them.
  drop(old);
}

void wiring_t::drop(const wire_run_t& old) {
  for (const int end : {old.from, old.to}) dropLooseEnd(end);
}

// Peels tracks off until the end is a pad or via, a node where other wires still meet, or a wire
// that is not movable. Joints are not movable, so they stop it too.
void wiring_t::dropLooseEnd(int end) {
  while (!node(end).stack && node(end).wires.size() == 1) {
    const int last = node(end).wires.front();
    if (!wire(last).movable) return;
    end = otherEnd(last, end);
    detach(last);
  }
}

void wiring_t::moveNode(int moved, point_t to, const std::vector<wire_arm_t>& arms) {
  if (node(moved).via >= 0) {
    // Noted before the node gets its new place below, so that freed() reports the old centre.
    movedVias_.push_back({&net_, {node(moved).at, node(moved).at}});
    before_.vias[static_cast<size_t>(node(moved).via)].position = to;
  }
  changedNode(moved).at = to;
  for (const wire_arm_t& arm : arms) {
    for (const int i : arm.wires) detach(i);
    wire_t added = wire(arm.wires.front());
    added.track = -1;
    added.from = moved;
    // A turn at either end would leave a piece without length, so the arm is then one straight
    // track.
    if (arm.turn != to && arm.turn != node(arm.end).at) {
      added.to = addNode(arm.turn);
      addWire(added);
      added.from = added.to;
    }
    added.to = arm.end;
    addWire(added);
  }
}

// --- Back to the board ---

void wiring_t::joinStraight() {
  for (int i = 0; i < nodeCount(); ++i) {
    if (!leadsOn(i)) continue;
    const int a = node(i).wires[0], b = node(i).wires[1];
    wire_t joined = wire(a);
    joined.from = otherEnd(a, i);
    joined.to = otherEnd(b, i);
    joined.track = -1;
    const point_t from = node(joined.from).at, to = node(joined.to).at;
    // The second test refuses a track that doubles back: with points at 0, 200 and 100 on one line
    // the cross product is 0, but 200 does not lie between 0 and 100.
    if (crossProduct(from, node(i).at, to) != 0 || !pointWithinSegment(node(i).at, from, to)) continue;
    detach(a);
    detach(b);
    addWire(joined);
  }
}

net_checkpoint_t wiring_t::checkpoint() {
  // This retires board tracks too, so freed() is complete only when it is called after
  // checkpoint().
  joinStraight();
  net_checkpoint_t after;
  after.vias = before_.vias;
  for (const wire_t& track : wires_) {
    if (track.gone || !track.isTrack) continue;
    if (track.track >= 0)
      after.tracks.push_back(before_.tracks[static_cast<size_t>(track.track)]);
    else
      after.tracks.push_back({{node(track.from).at, node(track.to).at},
                              track.width,
                              track.layer,
                              fix_state_t::unfixed,
                              false,
                              track.selected});
  }
  return after;
}

std::vector<copper_place_t> wiring_t::freed() const {
  std::vector<copper_place_t> places = movedVias_;
  for (const wire_t& track : wires_)
    if (track.gone && track.track >= 0)
      places.push_back({&net_, before_.tracks[static_cast<size_t>(track.track)].edge});
  return places;
}

}  // namespace kavit
