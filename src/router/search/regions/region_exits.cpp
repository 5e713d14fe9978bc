/*
 * Expands a node of the search: the node grows to a region of free space, the region is recorded
 * as a marker, and what lies around it is turned into further nodes. expandSearchNode drives this,
 * and region_exits_t goes through the contacts on the perimeter to offer targets, gaps, explored
 * regions, diagonal passages and, if the options ask for them, pushes and crossings. A new node
 * gets sides and box from makeSearchNode and its cost from enterFrom before pushSearchNode takes
 * it or turns it down. The perimeter and the rectangle lists in search.expansion are reused from
 * sweep to sweep, so sweeps must not be nested.
 */
#include "router/search/regions/region_exits.h"

#include <algorithm>
#include <bit>

#include "checks/clearance_check.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/crossing_prices.h"
#include "router/search/entry_costs.h"
#include "router/search/expansion.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/pad_exits.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_growth.h"
#include "router/search/search.h"
#include "router/search/target_entry.h"
#include "router/search/targets.h"

namespace kavit {

// Cost and entry point keep their defaults. enterFrom has to set them before the node is pushed; a
// node that is merely grown from, as in tryPush, does without.
search_node_t makeSearchNode(node_kind_t kind, int openSides, const box_t& box, int layer,
                             item_part_t* origin) {
  search_node_t node;
  node.kind = kind;
  node.openSides = static_cast<uint8_t>(openSides);
  node.box = box;
  node.layer = static_cast<layer_t>(layer);
  node.origin = origin;
  return node;
}

// Needs the node's layer to be set. When the box cannot be reached, the cost becomes INFINITE_COST
// and the entry stays untouched; meetRegion ignores the result and goes by that cost.
bool enterFrom(const search_t& search, item_part_t& from, const box_t& box, search_node_t& node) {
  const auto entry = seedReachCost(search, from, box, node.layer);
  node.cost = entry ? entry->cost : INFINITE_COST;
  if (!entry) return false;
  node.entry = entry->point;
  node.delayKey = entry->delay;
  return true;
}

// Where the centre line of a track may cross a stretch. With half width 5 and grid 10, a stretch
// of x 12..48 crossed upwards gives 20..40. A direction in which no grid line fits keeps its full
// range, as contacts can also be admitted by leadsStraightOut.
box_t centreLineRange(const search_t& search, const box_t& stretch, int sides, int layer) {
  const coord_t half = search.current.halfWidth[layer], grid = search.design.rules.trackGrid;
  box_t range = stretch;
  if ((sides & BOTTOM_TOP) && rangeFitsGrid(stretch.ll.x, stretch.ur.x, grid, half)) {
    range.ll.x = gridAbove(stretch.ll.x + half, grid);
    range.ur.x = gridBelow(stretch.ur.x - half, grid);
  }
  if ((sides & LEFT_RIGHT) && rangeFitsGrid(stretch.ll.y, stretch.ur.y, grid, half)) {
    range.ll.y = gridAbove(stretch.ll.y + half, grid);
    range.ur.y = gridBelow(stretch.ur.y - half, grid);
  }
  return range;
}

namespace {

// --- Where two explored regions meet ---

bool rangesOverlapStrictly(const box_t& a, const box_t& b, int side) {
  // Compares along the side: y for left and right, x for bottom and top. Ranges that merely touch,
  // such as 10..20 and 20..30, do not count.
  return side % 2 == 0 ? a.ll.y < b.ur.y && b.ll.y < a.ur.y : a.ll.x < b.ur.x && b.ll.x < a.ur.x;
}

// Whether a way that moves through one of the sides may come into the region at the box.
bool regionBoundaryOpen(const search_t& search, const search_marker_t& region, const box_t& box, int sides,
                        int layer) {
  if (region.touchesOtherNets) return false;
  // Where tracks keep to the direction of their layer, the sides across it drop out, and with none
  // left there is no way in.
  if (search.costs.alongLayersOnly()) {
    const layer_info_t& info = search.design.layers[layer];
    if (info.runsAlongY()) sides &= BOTTOM_TOP;
    if (info.runsAlongX()) sides &= LEFT_RIGHT;
    if (sides == 0) return false;
  }
  // A way to the right enters through left sides. If a node of the region has its closed left side
  // on the same line and beside the box, the way would run into that closed side.
  for (const search_node_t* node : region.nodes) {
    if (!nodeHasExtent(*node)) continue;
    for (int side = 0; side < 4; ++side) {
      const int entered = oppositeSide(side);
      if ((sides & sideBit(side)) && !(node->openSides & sideBit(entered)) &&
          sideOf(box, side) == sideOf(node->box, entered) && rangesOverlapStrictly(box, node->box, side))
        return false;
    }
  }
  return true;
}

// Whether a way may leave the region there: not where the search came in.
bool regionBoundaryFree(const search_marker_t& region, const box_t& box, int sides) {
  for (const search_node_t* node : region.nodes) {
    // A node without extent has no sides that stayed closed, so the side it came through is taken
    // from its direction: open to the right, it came in from the left, and the left is closed to
    // ways out.
    const int closed = nodeHasExtent(*node) ? ALL_SIDES & ~node->openSides : oppositeSides(node->openSides);
    for (int side = 0; side < 4; ++side)
      if ((sides & closed & sideBit(side)) && sideOf(box, side) == sideOf(node->box, side) &&
          rangesOverlapStrictly(box, node->box, side))
        return false;
  }
  return true;
}

// Once a target was reached, ways on that cost more are refused. From where the region is cheaper to reach
// they may be worth their price. Where tracks only run along their layer, not every node joins the region,
// and the same look could come again and again.
bool deservesAnotherLook(const search_t& search, const search_marker_t& region, int32_t cost) {
  return searchBound(search) < INFINITE_COST && !search.costs.alongLayersOnly() &&
         std::ranges::all_of(region.nodes, [cost](const search_node_t* node) { return cost < node->cost; });
}

// --- Crossing other routing on the way out ---

// The corners of the region that obstacles on a single side reach: no stretch turns around them.
int blockedCorners(const perimeter_t& perimeter) {
  // Bit n stands for the corner between side n and the next one. An obstacle on the bottom, side
  // 1, blocks corner 0 if it reaches the start of the side and corner 1 if it reaches the end.
  int corners = 0;
  for (const side_contact_t& contact : perimeter.ring) {
    if (contact.kind != contact_kind_t::obstacle) continue;
    const int side = std::countr_zero(contact.sides);
    const travel_range_t range = travelRange(contact.box, side), whole = travelRange(perimeter.region, side);
    if (range.from <= whole.from) corners |= sideBit((side + 3) & 3);
    if (range.to >= whole.to) corners |= sideBit(side);
  }
  return corners;
}

class region_exits_t {
 public:
  // What is offered comes from the region if the node has one, otherwise from the node's origin;
  // one of the two must be set. The node and the perimeter are held by reference and have to
  // outlive this object.
  region_exits_t(search_t& search, const search_node_t& node, perimeter_t& perimeter)
      : search_(search),
        node_(node),
        perimeter_(perimeter),
        from_(*(node.marker ? node.marker : node.origin)),
        layer_(node.layer) {}

  // Each target contact is passed on with the nearest contacts of some length before and after it,
  // either of which may be null. A free contact too narrow for a track is still tried, as a pin
  // may lie behind it.
  void offerTargets() {
    const auto& ring = perimeter_.ring;
    for (size_t i = 0; i < ring.size(); ++i)
      if (ring[i].kind == contact_kind_t::target)
        enterTarget(search_, from_, perimeter_.region, ring[i], neighbour(i, ring.size() - 1),
                    neighbour(i, 1), layer_);
    for (const side_contact_t& contact : ring)
      if (contact.kind == contact_kind_t::free && !contactAdmitsTrack(search_, contact, layer_))
        enterPinBehindGap(search_, from_, contact, layer_);
    enterTurnedPadsNear(search_, from_, perimeter_.region, layer_);
  }

  // An obstacle leads on just where it is the marker of an explored region. A diagonal start needs
  // its end as the very next contact of the ring, which is why the index is not wrapped.
  void offerWaysOn() {
    const auto& ring = perimeter_.ring;
    for (size_t i = 0; i < ring.size(); ++i) {
      const side_contact_t& contact = ring[i];
      if (contact.kind == contact_kind_t::free) {
        if (admitsTrack(contact)) offerGap(contact, 0, 0);
      } else if (contact.kind == contact_kind_t::obstacle) {
        if (isMarker(contact.item) && admitsTrack(contact)) meetRegion(contact);
      } else if (contact.kind == contact_kind_t::diagonalStart) {
        offerPassage(contact, ring[i + 1]);
      }
    }
  }

  // Uses a ring of its own, pushRing. The contact is copied because roomByPushing narrows its
  // sides and box, while the ring entries still serve as neighbours for the next round.
  void offerPushes() {
    auto& ring = perimeter_.pushRing;
    for (size_t i = 0; i < ring.size(); ++i) {
      if (ring[i].kind == contact_kind_t::diagonalStart) offerPassage(ring[i], ring[i + 1]);
      if (ring[i].kind != contact_kind_t::free) continue;
      side_contact_t contact = ring[i];
      const side_contact_t &previous = ring[(i + ring.size() - 1) % ring.size()],
                           &next = ring[(i + 1) % ring.size()];
      const std::optional<box_t> room = roomByPushing(search_, node_, contact, previous, next);
      if (!room) continue;
      search_node_t through = makeSearchNode(node_kind_t::push, contact.sides, contact.box, layer_, &from_);
      const point_t centre = boxCentre(contact.box);
      if (!enterFrom(search_, from_, {centre, centre}, through)) continue;
      through.cost = addCost(through.cost, search_.costs.pushCost);
      // The room waits in the store until tryPush fetches it on expansion. The size after adding
      // is the index plus one, which leaves 0 free for nodes without a push.
      search_.store->pushRooms.push_back(*room);
      through.pushRoom = static_cast<uint32_t>(search_.store->pushRooms.size());
      pushSearchNode(search_, through);
    }
  }

  // Offers stretches that a track can use by crossing other routing. What is wide enough alone
  // goes out at its own price; narrow stretches are joined with their neighbours first. On a grid
  // of 1 with half width 5, a free stretch 0..8 and a crossable one 8..14 are both too narrow, but
  // 0..14 takes a track at the price of the second.
  void offerWaysWithErrors() {
    // Without a crossable contact there are just free ones, which offerWaysOn has dealt with.
    if (std::ranges::find(perimeter_.ring, contact_kind_t::crossable, &side_contact_t::kind) ==
        perimeter_.ring.end())
      return;
    free_rects_t &rects = search_.expansion.rects, &offered = search_.expansion.offered;
    rects.clear();
    offered.clear();
    const int corners = blockedCorners(perimeter_);
    for (const side_contact_t& contact : perimeter_.ring) {
      crossing_t crossing;
      if (contact.kind == contact_kind_t::crossable)
        crossing = obstacleExtent(search_, *contact.item, search_.current.net, item_kind_t::x_track);
      else if (contact.kind != contact_kind_t::free)
        continue;
      if (crossing.level >= BLOCKED) continue;
      // A contact around a corner is split into its sides; addRectMerged puts them together again
      // where the corner is not blocked.
      for (int side = 0; side < 4; ++side) {
        if (!(contact.sides & sideBit(side))) continue;
        const box_t box = stretchBox(perimeter_.region, side, travelRange(contact.box, side));
        const side_contact_t alone{contact.kind, static_cast<uint8_t>(sideBit(side)), box, contact.item};
        const free_rect_t rect{crossing.level, crossing.price, box, static_cast<layer_t>(layer_),
                               static_cast<uint8_t>(sideBit(side))};
        if (admitsTrack(alone)) {
          if (contact.kind == contact_kind_t::free) continue;  // offered already
          // Joined with dearer neighbours it would cost as much as they do.
          offerGap(alone, crossing.level, crossing.price);
          offered.push_back(rect);
        }
        // Levels may be mixed here, as a free stretch becomes usable by taking in a dearer one. A
        // free stretch that admits a track never gets this far.
        addRectMerged(rects, rect, true, corners);
      }
    }
    for (size_t i = rects.size(); i-- > 0;) {
      // A rectangle that was joined with nothing is still equal to the one offered above and must
      // not go out twice.
      if (std::ranges::find(offered, rects[i]) != offered.end()) continue;
      // No item is given, since a joined stretch may belong to several.
      const side_contact_t contact{contact_kind_t::crossable, rects[i].sides, rects[i].box, nullptr};
      if (admitsTrack(contact)) offerGap(contact, rects[i].level, rects[i].price);
    }
  }

 private:
  bool admitsTrack(const side_contact_t& contact) const {
    return contactAdmitsTrack(search_, contact, layer_) ||
           leadsStraightOut(search_, from_, contact.box, contact.sides);
  }

  // The next contact around the ring that has a length; null when there is none besides this one.
  const side_contact_t* neighbour(size_t i, size_t step) const {
    // A step of size - 1 goes backwards around the ring. Coming back to the start ends the search,
    // so a ring with a single contact gives null.
    const auto& ring = perimeter_.ring;
    for (size_t j = (i + step) % ring.size(); j != i; j = (j + step) % ring.size())
      if (ring[j].kind < contact_kind_t::diagonalStart && ring[j].box.ll != ring[j].box.ur) return &ring[j];
    return nullptr;
  }

  void offerPassage(const side_contact_t& start, const side_contact_t& end) {
    // One that ends where this node could not grow is what the node came from, and would bring it back.
    if (!node_.marker && boxContains(end.box, node_.box)) return;
    makeDiagonalCrossing(search_, from_, start, end, layer_);
  }

  void offerGap(const side_contact_t& contact, int conflict, int32_t price) {
    // A node that could not grow would come back as itself, again and again. The end of a track at an angle
    // comes back as one that may cross what hems it in.
    if (!node_.marker && contact.box == node_.box && node_.kind != node_kind_t::diagonalEnd) return;
    search_node_t gap = makeSearchNode(node_kind_t::space, contact.sides, contact.box, layer_, &from_);
    // The cost is reckoned to where the centre line can run, not to the edges of the contact,
    // which a track cannot reach without leaving it.
    if (!enterFrom(search_, from_, centreLineRange(search_, contact.box, contact.sides, layer_), gap)) return;
    gap.conflict = static_cast<uint8_t>(conflict);
    gap.cost = addCost(gap.cost, price);
    pushSearchNode(search_, gap);
  }

  // Each region becomes a way into the other one: the cheaper way counts when a path is traced back.
  void meetRegion(const side_contact_t& contact) {
    // Links two explored regions, or a node without a region to one. At most one direction is
    // offered: the one whose sides are open on arrival and free on departure, or the better one if
    // both are.
    search_marker_t& other = asMarker(*contact.item);
    const int sides = contact.sides, back = oppositeSides(sides);
    const box_t range = centreLineRange(search_, contact.box, sides, layer_);
    const auto makeWay = [&](item_part_t& from, int openSides) {
      search_node_t way = makeSearchNode(node_kind_t::space, openSides, contact.box, layer_, &from);
      enterFrom(search_, from, range, way);
      return way;
    };
    const auto offer = [&](search_node_t& way, search_marker_t& into) {
      if (way.cost == INFINITE_COST) return;
      // A closed way is not expanded again. It still joins the nodes of the region, so that a path
      // can be traced through it.
      way.closed = !deservesAnotherLook(search_, into, way.cost);
      search_node_t* stored = pushSearchNode(search_, way);
      if (stored) attachNodeToMarker(search_, *stored, into);
    };

    const bool intoOther = regionBoundaryOpen(search_, other, contact.box, sides, layer_);
    // Without a region of its own this node has nothing the other side could lead into, so the way
    // back is not looked at.
    if (!isMarker(&from_)) {
      if (!intoOther) return;
      search_node_t there = makeWay(from_, sides);
      return offer(there, other);
    }
    search_marker_t& own = asMarker(from_);
    // Leaving and arriving are checked on different regions: the one left must not have been
    // entered there, and the one entered must be open there. The line for `here` swaps the roles.
    const bool there = intoOther && regionBoundaryFree(own, contact.box, sides);
    const bool here = regionBoundaryOpen(search_, own, contact.box, back, layer_) &&
                      regionBoundaryFree(other, contact.box, back);
    if (!there && !here) return;
    search_node_t wayThere = makeWay(from_, sides), wayHere = makeWay(other, back);
    bool takeThere = there;
    if (there && here) {
      estimateToTarget(search_, wayThere);
      estimateToTarget(search_, wayHere);
      // The lower estimate to the target wins, and a tie goes to the other region.
      takeThere = wayHere.estimate >= wayThere.estimate;
    }
    if (takeThere)
      offer(wayThere, other);
    else
      offer(wayHere, own);
  }

  search_t& search_;
  const search_node_t& node_;
  perimeter_t& perimeter_;
  item_part_t& from_;
  int layer_;
};

// A point of a passage, read back from its box: half a width inside the corner on the given sides.
point_t cornerPoint(const box_t& box, int sides, coord_t half) {
  // For left and bottom, a box of 0..20 both ways and a half width of 5 give the point 5, 5.
  return {sides & LEFT ? box.ll.x + half : box.ur.x - half,
          sides & BOTTOM ? box.ll.y + half : box.ur.y - half};
}

}  // namespace

// Builds a passage from two nodes: an anchor at its start, which is closed and holds the path
// together, and a node beyond it from which the search goes on. Both must be reachable before
// either is pushed, so a failure up to there leaves nothing behind.
void makeDiagonalCrossing(search_t& search, item_part_t& from, const side_contact_t& start,
                          const side_contact_t& end, int layer) {
  const coord_t half = search.current.halfWidth[layer];
  // The start corner lies opposite to the direction of the passage and the end corner in that
  // direction, so the segment spans both boxes.
  const point_t begin = cornerPoint(start.box, oppositeSides(start.sides), half);
  const point_t to = cornerPoint(end.box, end.sides, half);

  search_node_t anchor = makeSearchNode(node_kind_t::diagonalStart, start.sides, start.box, layer, &from);
  anchor.closed = true;
  if (!enterFrom(search, from, {begin, begin}, anchor)) return;
  // The origin stays null until the anchor is stored and has a marker. The cost is nevertheless
  // reckoned from `from`.
  search_node_t beyond = makeSearchNode(node_kind_t::diagonalEnd, end.sides, end.box, layer, nullptr);
  if (!enterFrom(search, from, {to, to}, beyond)) return;

  if (search.design.options.errors) {
    net_t* net = search.current.net;
    track_item_t track =
        trialTrack(search.design, *net, lineSegment(begin, to), search.current.fullWidth[layer], layer);
    crossing_t crossing;
    // Other tracks at an angle are what counts here; conflicts of other kinds are passed over.
    forEachConflict(search.design, track, [&](item_t& other) {
      if (other.kind != item_kind_t::angled_track) return false;
      crossing = obstacleExtent(search, other, net, item_kind_t::x_track);
      return true;
    });
    if (crossing.level >= BLOCKED) return;
    beyond.conflict = static_cast<uint8_t>(crossing.level);
    // The price of the crossing goes into the cost twice.
    beyond.cost = addCost(addCost(beyond.cost, crossing.price), crossing.price);
  }

  search_node_t* stored = pushSearchNode(search, anchor);
  if (!stored) return;
  // The stored node may already have a marker, which is then kept. Otherwise the start box itself
  // becomes the region, since the node beyond needs a marker as its origin.
  if (!stored->marker) attachNodeToMarker(search, *stored, *makeFloodMarker(search, start.box, layer));
  beyond.origin = stored->marker;
  pushSearchNode(search, beyond, true);
}

// Needs a node that has its marker already, if it is to have one: the copy decides whether the new
// nodes come from the region or from the node's origin.
void sweepNodeSides(search_t& search, search_node_t& node) {
  // Offering nodes may change this one in the store.
  const search_node_t swept = node;
  perimeter_t& perimeter = search.expansion.perimeter;
  sweepRegionPerimeter(search, swept, perimeter);
  region_exits_t exits(search, swept, perimeter);
  exits.offerTargets();
  exits.offerWaysOn();
  if (search.design.options.pushing) exits.offerPushes();
  if (search.design.options.errors) exits.offerWaysWithErrors();
}

// Takes a node through its stages: a push that is still due, growth, the marker, the sweep around
// it and, for a new region, vias. A push without an exit ends the node here.
void expandSearchNode(search_t& search, search_node_t& node) {
  node.closed = true;
  if (isMarker(node.marker)) return sweepNodeSides(search, node);  // explored before
  if (node.pushRoom != 0 && !tryPush(search, node)) return;
  const box_t region = growSearchRegion(search, node);
  // A node that gained no room gets no marker, so what it offers leads back to its origin
  // directly.
  if (boxContains(node.box, region)) return sweepNodeSides(search, node);
  search_marker_t& marker = *makeFloodMarker(search, region, node.layer);
  // Set before the sweep, because meetRegion reads it through regionBoundaryOpen to decide whether
  // ways may lead back into this region.
  marker.touchesOtherNets = regionMeetsOtherNet(search, region, node);
  attachNodeToMarker(search, node, marker);
  sweepNodeSides(search, node);
  if (search.current.ownViaSet) expandVias(search, marker);
}

}  // namespace kavit
