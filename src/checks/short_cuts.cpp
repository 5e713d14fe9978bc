/*
 * Looks for copper of one net that touches, or track ends that stop on it, where the contacts
 * record no joint. Each search walks the routing of a net, passes over bond layers and asks the
 * design's tree for what shares an item's box and layers. The short cut search yields pairs of
 * places with lengths; the other two yield pairs of items, split by whether both are in the same
 * group. Joints between groups can then be put on hold, for one net or for the whole design.
 */
#include "checks/short_cuts.h"

#include <algorithm>
#include <array>
#include <unordered_set>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/edge_distance.h"
#include "geometry/nearest_point.h"

namespace kavit {

namespace {

// What a way adds at most that turns on copper without coming back to it.
double roomOn(const item_t& copper) {
  // Half the outline of the box for anything but a track: a box of 40 by 20 gives 30. The first
  // operand is a double, so the whole sum is computed in double and large coordinates cannot
  // overflow.
  if (isTrack(copper.kind)) return asTrack(copper).width;
  return (double(copper.box.ur.x) - copper.box.ll.x + copper.box.ur.y - copper.box.ll.y) / 2;
}

// Serves a single search: find() moves the results out and leaves compared_ filled, so a second
// call would skip pairs of tracks.
class short_cut_finder_t {
 public:
  explicit short_cut_finder_t(const design_t& design) : design_(design) {}

  std::vector<short_cut_t> find(const net_t& net) {
    for (item_t* item : itemsOf(net)) {
      // Wires run in the air.
      if (!isTrack(item->kind) || design_.layers[item->layers.low].isBond()) continue;
      std::vector<const item_t*> seen;  // a pad consists of several records
      design_.tree.visit(item->box, item->layers, [&](const item_part_t& part) {
        item_t& other = *part.item;
        if (other.net() == &net && std::ranges::find(seen, &other) == seen.end()) {
          seen.push_back(&other);
          compare(asTrack(*item), other);
        }
        return false;
      });
      // Entered only after the visit, so that of two tracks the later one skips the earlier and
      // the pair is compared once.
      compared_.insert(item);
    }
    return std::move(found_);
  }

 private:
  void compare(track_item_t& track, item_t& other) {
    if (isCopperArea(other.kind)) return compareWithArea(track, other);
    const bool isOtherTrack = isTrack(other.kind) && &other != &track && !compared_.contains(&other);
    // The tree also returns the track itself, which isOtherTrack rules out. Attached items are
    // joined already and offer no short cut.
    if ((!isOtherTrack && !isPadKind(other.kind)) || contactSide(track, other) != NOT_ATTACHED) return;
    if (isOtherTrack)
      compareTracks(track, asTrack(other));
    else if (copperTouches(other, track))
      add(track, nearestPointOnEdge(asPad(other).position, track.edge), other, asPad(other).position);
  }

  // Who ends in an area is joined to it. Others only run through.
  void compareWithArea(track_item_t& track, item_t& area) {
    const auto isOnArea = [&](const item_t& end, contact_side_t) {
      return contactSide(end, area) != NOT_ATTACHED;
    };
    if (forEachContact(track, isOnArea) || !copperTouches(area, track)) return;
    // One point serves both sides, so the length is 0. The last value counts the track's width
    // twice, 20 for a width of 10, because the size of the area would swamp it.
    const point_t at = nearestPointOnEdge(itemSeparation(track, area).point, track.edge);
    found_.push_back({{&track, at}, {&area, at}, track.layers.low, 0, 2 * roomOn(track)});
  }

  // Tracks beside each other touch from one end to the other of what they have in common.
  void compareTracks(track_item_t& a, track_item_t& b) {
    // Widths of 10 and 6 give 8: with centre lines further apart than that, the copper does not
    // meet.
    const coord_t reach = (a.width + b.width) / 2;
    const edge_distance_t nearest = centreLineDistance(a.edge, b.edge);
    if (nearest.distance > reach) return;
    add(a, nearest.first, b, nearest.second);
    // The ends within reach mark where the common stretch begins and stops. With a from 0 to 100
    // and b from 60 to 200 beside it, the pairs lie at 100 and at 60. One of them may repeat the
    // nearest pair.
    for (const point_t end : {a.edge.start, a.edge.end})
      if (pointEdgeDistance(end, b.edge) <= reach) add(a, end, b, nearestPointOnEdge(end, b.edge));
    for (const point_t end : {b.edge.start, b.edge.end})
      if (pointEdgeDistance(end, a.edge) <= reach) add(a, nearestPointOnEdge(end, a.edge), b, end);
  }

  void add(item_t& a, point_t onA, item_t& b, point_t onB) {
    // Measured between centre lines or pad positions, so it can exceed 0 though the copper
    // overlaps. Places 5 apart on tracks 10 and 6 wide give 5 and 21.
    const double length = pointDistance(onA, onB);
    found_.push_back({{&a, onA}, {&b, onB}, a.layers.low, length, length + roomOn(a) + roomOn(b)});
  }

  const design_t& design_;
  std::unordered_set<const item_t*> compared_;  // with all others
  std::vector<short_cut_t> found_;
};

}  // namespace

// Distance from the start of a track to the place, along its centre line; 0 on other items. An arc
// is cut off at the place and measured. The start is answered beforehand, since cutting there
// would leave an arc whose ends coincide.
double alongItem(const copper_place_t& place) {
  if (!isTrack(place.item->kind)) return 0;
  const edge_t edge = itemEdge(*place.item);
  if (edge.isLine()) return pointDistance(edge.start, place.at);
  return place.at == edge.start ? 0
                                : std::abs(arcLength(arcFromSegment(setSegmentEnd(edge, false, place.at))));
}

std::vector<short_cut_t> findShortCuts(const design_t& design, const net_t& net) {
  return short_cut_finder_t(design).find(net);
}

namespace {

// Whether one end of a track, at which nothing goes on, lies on the other item. A stub within the track that
// it leaves leads nowhere.
bool endsOpenOn(const item_t& track, const item_t& other) {
  if (!isTrack(track.kind) || contactSide(track, other) != NOT_ATTACHED) return false;
  const line_t ends = itemEndPoints(track);
  // A neighbour attached to the other item already makes the joint, one step further on.
  for (const item_t* neighbour : listContacts(track))
    if (contactSide(*neighbour, other) != NOT_ATTACHED) return false;
  return std::ranges::any_of(std::array{ends.start, ends.end}, [&](point_t end) {
    const bool goesOn = forEachContact(track, [&](const item_t& neighbour, contact_side_t) {
      return contactPosition(track, neighbour) == end && !singleTrackEnd(neighbour);
    });
    // Measured from the end point itself, without the track's width: copper that overlaps only
    // with its rim does not count.
    return !goesOn && pointItemDistance(end, other) <= 0;
  });
}

// Calls visit(item, part) for tracks and vias and the copper of their net near them.
template <class Visitor>
void forNeighboursInNet(const design_t& design, const net_t& net, Visitor&& visit) {
  // An item with several parts may be passed more than once, and two touching tracks meet from
  // both sides, so the lists built from this can repeat a pair.
  for (item_t* item : itemsOf(net)) {
    if (!isRouting(item->kind) || design.layers[item->layers.low].isBond()) continue;
    design.tree.visit(item->box, item->layers, [&](const item_part_t& part) {
      const item_t& other = *part.item;
      const bool isCopper = isTrack(other.kind) || isPadKind(other.kind) || isCopperArea(other.kind);
      if (isCopper && other.net() == &net && holdsCopper(part)) visit(*item, part);
      return false;
    });
  }
}

}  // namespace

std::vector<loose_joint_t> findLooseJoints(const design_t& design, const net_t& net) {
  std::vector<loose_joint_t> joints;
  if (net.connections.empty()) return joints;
  forNeighboursInNet(design, net, [&](item_t& item, const item_part_t& part) {
    // Differing groups mean that the net counts the two as unconnected although their copper
    // meets.
    if (part.item->group != item.group && copperTouches(item, part)) joints.push_back({&item, part.item});
  });
  return joints;
}

std::vector<loose_joint_t> findLooseEnds(const design_t& design, const net_t& net) {
  std::vector<loose_joint_t> joints;
  forNeighboursInNet(design, net, [&](item_t& item, const item_part_t& part) {
    // The order matters here: routing is the track whose end is open, other is what it lies on.
    if (part.item->group == item.group && endsOpenOn(item, *part.item)) joints.push_back({&item, part.item});
  });
  return joints;
}

void holdJoints(design_t& design, const std::vector<loose_joint_t>& joints, held_items_t& held) {
  for (const loose_joint_t& joint : joints)
    for (item_t* item : {joint.routing, joint.other})
      if (isRouting(item->kind) && !isFixedOrHeld(*item)) held.hold(design, *item);
}

void holdLooseJoints(design_t& design, const net_t& net, held_items_t& held) {
  // The list is complete before the first item is held, so nothing is held while the tree is being
  // visited.
  holdJoints(design, findLooseJoints(design, net), held);
}

void holdAllLooseJoints(design_t& design, held_items_t& held) {
  for (const auto& net : design.nets) holdLooseJoints(design, *net, held);
}

}  // namespace kavit
