/*
 * Describes what surrounds an explored region as a ring of contacts in travel order.
 * sweepRegionPerimeter collects, side by side, the stretches taken by entrances, bounds and
 * neighbours, sorts them and settles overlaps between kinds; a ring builder then walks the sides,
 * fills the gaps with free stretches and adds diagonal passages at corners. All steps share one
 * perimeter_t, which holds the region, the lists, the scratch buffers and the results. With
 * pushing switched on, a second set of lists measures neighbours by their bare copper and may
 * yield a second ring.
 */
#include "router/search/regions/region_perimeter.h"

#include <algorithm>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/search/crossing_prices.h"
#include "router/search/node_store.h"
#include "router/search/regions/corner_passage.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_growth.h"
#include "router/search/search.h"
#include "router/search/short_sort.h"

namespace kavit {

namespace {

using stretch_t = perimeter_t::stretch_t;

// --- Collecting ---

class border_t {
 public:
  // region_ refers to perimeter.region, so what is assigned here is also what the ring builders
  // read later. A node with a marker takes the region from there, and the first of the marker's
  // nodes tells whether it was entered by pushing.
  border_t(search_t& search, const search_node_t& node, perimeter_t& perimeter)
      : search_(search),
        node_(node),
        perimeter_(perimeter),
        region_(perimeter.region),
        layer_(node.layer),
        pushing_(search.design.options.pushing) {
    if (isMarker(node.marker)) {
      const search_marker_t& marker = asMarker(*node.marker);
      region_ = marker.box;
      through_ = !marker.nodes.empty() && marker.nodes.front()->kind == node_kind_t::push;
      crossing_ = marker.touchesOtherNets;
    } else {
      region_ = node.box;
      through_ = node.kind == node_kind_t::push;
      crossing_ = node.conflict != 0;
    }
  }

  bool runsThroughRouting() const { return through_; }
  // Only routing gives way.
  bool mayPush() const { return pushing_ && (through_ || meetsRouting_); }

  // Several nodes may share one marker; each of them closes its own stretch.
  void addEntrances() {
    if (!isMarker(node_.marker)) return addEntrance(node_);
    for (const search_node_t* node : asMarker(*node_.marker).nodes) addEntrance(*node);
  }

  // Nothing lies beyond the routing bounds, and what lies beyond those of a way that is long enough would be
  // too far. A way that is too short goes on.
  void addBounds() {
    const box_t bounds = node_.tooShort ? search_.expansion.bounds : regionBounds(search_, node_);
    for (int side = 0; side < 4; ++side) {
      const coord_t edge = sideOf(region_, side), bound = sideOf(bounds, side);
      // The whole side is closed, with no item. Lacking one, such a stretch can never be the end
      // of a diagonal passage.
      if (isFarSide(side) ? edge >= bound : edge <= bound)
        add(side, region_, contact_kind_t::obstacle, nullptr);
    }
  }

  void addNeighbours() {
    const net_t* net = search_.current.net;
    const coord_t margin = itemLayerClearance(search_.design, item_kind_t::x_track, net, layer_);
    const layer_span_t span = spanOf(layer_, layer_);
    // Widened by the clearance, because copper that holds the region off by its spacing lies
    // outside it. The visitor returns false throughout, so that no record ends the visit early.
    visitCopper(search_, grownBox(region_, margin), span, [&](item_part_t& part) {
      if (!part.selfContained || (node_.origin && sameMasterItem(part, *node_.origin)) ||
          !itemBlocksRoute(search_, part, item_kind_t::x_track))
        return false;
      addNeighbour(part, spacingBox(search_, part, item_kind_t::x_track, net, layer_));
      return false;
    });
    // Markers count with their plain box, without spacing, so this window needs no margin.
    search_.store->markers.tree().visit(region_, span, [&](item_part_t& marker) {
      if (isRegionInTheWay(node_, marker)) addNeighbour(marker, marker.box);
      return false;
    });
  }

 private:
  // The way back is no way on.
  void addEntrance(const search_node_t& node) {
    // Without extent, a node open to RIGHT closes only LEFT; with extent, it closes the other
    // three sides.
    const int closed = nodeHasExtent(node) ? ALL_SIDES & ~node.openSides : oppositeSides(node.openSides);
    for (int side = 0; side < 4; ++side) {
      if ((closed & sideBit(side)) && sideOf(region_, side) == sideOf(node.box, side))
        add(side, node.box, contact_kind_t::entrance, node.origin);
    }
    // Tracks that only run along their layer do not turn in here.
    const bool oneWay = node.openSides == LEFT || node.openSides == BOTTOM || node.openSides == RIGHT ||
                        node.openSides == TOP;
    // Under such costs a node open to RIGHT alone also closes BOTTOM and TOP, over the region's
    // full side and not just the node's box, wherever the region has not grown past the node.
    if (!oneWay || !search_.costs.alongLayersOnly()) return;
    const int across = node.openSides & LEFT_RIGHT ? BOTTOM_TOP : LEFT_RIGHT;
    for (int side = 0; side < 4; ++side)
      if ((across & sideBit(side)) && sideOf(region_, side) == sideOf(node.box, side))
        add(side, region_, contact_kind_t::entrance, node.origin);
  }

  // Entrances and bounds measure the same in both sets of lists; only neighbours differ there.
  void add(int side, const box_t& box, contact_kind_t kind, item_part_t* item) {
    addTo(perimeter_.sides, side, box, kind, item);
    if (pushing_) addTo(perimeter_.pushSides, side, box, kind, item);
  }

  // Cuts a box down to what lies along the side. On a side from 0 to 10, a box from 12 to 14 gives
  // nothing, but one from 10 to 14 gives the point 10 to 10, which is kept.
  void addTo(perimeter_t::side_lists_t& lists, int side, const box_t& box, contact_kind_t kind,
             item_part_t* item) {
    const travel_range_t own = travelRange(region_, side), other = travelRange(box, side);
    const coord_t from = std::max(own.from, other.from), to = std::min(own.to, other.to);
    if (from <= to) lists[static_cast<size_t>(side)].emplace_back(from, to, kind, item);
  }

  // What an obstacle with its spacing leaves of the sides that it touches from the outside.
  void addNeighbour(item_part_t& part, const box_t& box) {
    // Touching must count here, since growth can stop with the region's edge right on the spacing
    // box. The strict test then tells this from a real overlap.
    if (!boxesOverlap(box, region_)) return;
    const bool inside = boxesOverlapStrictly(box, region_);
    if (inside && !through_ && liesUnderWay(part)) return;
    for (int side = 0; side < 4; ++side) {
      const int opposite = oppositeSide(side);
      const coord_t edge = sideOf(region_, side), near = sideOf(box, opposite), far = sideOf(box, side);
      const bool beyond =
          isFarSide(side) ? sideOf(part.box, opposite) >= edge : sideOf(part.box, opposite) <= edge;
      // In a region entered by pushing, the bare copper decides: it must lie beyond the side or
      // past one of its ends. Elsewhere the spacing box does: with a right edge at 100, copper
      // from 110 with a spacing of 10 just meets it, and a box from 95 to 140 meets it because the
      // edge cuts through.
      bool meets;
      if (through_)
        meets = beyond || liesPastAnEnd(part.box, side);
      else
        meets = near == edge ||
                (inside && (isFarSide(side) ? near < edge && edge < far : far < edge && edge < near));
      if (!meets) continue;
      const contact_kind_t kind = contactType(part, opposite);
      meetsRouting_ |= kind == contact_kind_t::crossable;
      addTo(perimeter_.sides, side, box, kind, &part);
      // Copper from 40 to 60 with a spacing of 10 takes 30 to 70 in the ordinary list, but only 40
      // to 60 here.
      if (pushing_ && beyond) addTo(perimeter_.pushSides, side, part.box, kind, &part);
    }
  }

  // What the way into the region runs over already: the copper that it starts on, and what it has paid for.
  bool liesUnderWay(const item_part_t& part) const {
    // Explored space is never paid for, so a marker that overlaps the region can still close a
    // side.
    if (isMarker(&part)) return false;
    const item_t& item = *part.item;
    return item.net() == search_.current.net ? item.group->state != group_state_t::pending : crossing_;
  }

  // Spacing can reach round a corner: on a side from 0 to 10, copper from 12 to 20 with a spacing
  // of 4 still takes 8 to 10, though the copper itself lies past the end.
  bool liesPastAnEnd(const box_t& box, int side) const {
    const travel_range_t own = travelRange(region_, side), other = travelRange(box, side);
    return other.to <= own.from || other.from >= own.to;
  }

  // facingSide is the side of the item that looks at the region. A pending group of the current
  // net is a target or an obstacle, never crossable, depending on whether a track may enter there.
  contact_kind_t contactType(const item_part_t& part, int facingSide) const {
    if (isMarker(&part)) return contact_kind_t::obstacle;
    const item_t& item = *part.item;
    const group_t* group = item.group;
    if (!group) return contact_kind_t::obstacle;
    if (group->state == group_state_t::pending && group->net == search_.current.net) {
      const bool open = (entrySides(part) & sideBit(facingSide)) || padAtOddAngle(item);
      return open ? contact_kind_t::target : contact_kind_t::obstacle;
    }
    // Crossable takes all of these together: a pad or track, not fixed, in an idle group, on a
    // free net. Prerouted items count as loose.
    const bool loose = item.fixState == fix_state_t::unfixed || item.fixState == fix_state_t::preroute;
    if ((isPadKind(item.kind) || isTrack(item.kind)) && group->state == group_state_t::idle && loose &&
        group->net->fixState == net_fix_t::free)
      return contact_kind_t::crossable;
    return contact_kind_t::obstacle;
  }

  search_t& search_;
  const search_node_t& node_;
  perimeter_t& perimeter_;
  box_t& region_;
  int layer_;
  bool pushing_, through_ = false, crossing_ = false, meetsRouting_ = false;
};

// --- Ordering the contacts of a side ---

bool comesFirst(const stretch_t& a, const stretch_t& b, int side) {
  if (a.from != b.from) return a.from < b.from;
  if (a.to != b.to) return a.to < b.to;
  // Neighbours cut off at the same ends of a side have equal ranges; their uncut boxes then
  // decide. Stretches without an item go first, so that no null item is read below.
  if (!a.item || !b.item) return !a.item && b.item;
  const travel_range_t boxA = travelRange(a.item->box, side), boxB = travelRange(b.item->box, side);
  return boxA.from != boxB.from ? boxA.from < boxB.from : boxA.to < boxB.to;
}

void sortSide(std::vector<stretch_t>& stretches, int side) {
  sortShortList(stretches, [side](const stretch_t& a, const stretch_t& b) { return comesFirst(a, b, side); });
}

// Adds what the covered ranges leave of a stretch.
void addUncovered(const stretch_t& stretch, const std::vector<stretch_t>& covered,
                  std::vector<stretch_t>& result) {
  // The covered ranges must be sorted and free of overlaps for the binary search. With 3 to 5 and
  // 8 to 12 covered, a stretch from 0 to 10 leaves 0 to 3 and 5 to 8; at then stands at 12, so no
  // tail follows.
  coord_t at = stretch.from;
  const auto first = std::partition_point(covered.begin(), covered.end(),
                                          [&](const stretch_t& c) { return c.to <= stretch.from; });
  for (auto c = first; c != covered.end() && c->from < stretch.to; ++c) {
    if (c->from > at) result.emplace_back(at, c->from, stretch.kind, stretch.item);
    at = std::max(at, c->to);
  }
  // A point survives at the edge of a covered range but not within it: 5 stays beside 3 to 5 or 5
  // to 8, and is dropped inside 3 to 8.
  const bool point = stretch.from == stretch.to;
  if (at < stretch.to || (point && (first == covered.end() || first->from >= at)))
    result.emplace_back(at, stretch.to, stretch.kind, stretch.item);
}

// Of two stretches in their order: whether they have more in common than an end.
bool overlap(const stretch_t& a, const stretch_t& b) {
  // The second test catches two points in the same place, which the first one misses. Ranges that
  // merely meet, such as 0 to 5 and 5 to 8, do not overlap.
  return b.from < a.to || b.to == a.from;
}

// Where contacts of different kinds overlap, the later kind keeps the stretch.
void resolveContactOverlaps(std::vector<stretch_t>& stretches, int side, perimeter_t& work) {
  const auto sameKind = [&](const stretch_t& s) { return s.kind == stretches.front().kind; };
  if (std::ranges::all_of(stretches, sameKind) ||
      std::ranges::adjacent_find(stretches, overlap) == stretches.end())
    return;
  work.covered.clear();
  work.resolved.clear();
  // Each kind gets only what the kinds before it have left: an entrance from 0 to 4 cuts crossable
  // routing from 2 to 9 down to 4 to 9. A kind joins the covered ranges only after all its
  // stretches are cut, so overlaps within one kind remain.
  for (int k = static_cast<int>(contact_kind_t::entrance); k >= static_cast<int>(contact_kind_t::crossable);
       --k) {
    const auto kind = static_cast<contact_kind_t>(k);
    if (std::ranges::find(stretches, kind, &stretch_t::kind) == stretches.end()) continue;
    for (const stretch_t& stretch : stretches)
      if (stretch.kind == kind) addUncovered(stretch, work.covered, work.resolved);
    // What is covered now, as ranges without overlaps.
    for (const stretch_t& stretch : stretches)
      if (stretch.kind == kind && stretch.from < stretch.to) work.covered.push_back(stretch);
    std::sort(work.covered.begin(), work.covered.end(),
              [](const stretch_t& a, const stretch_t& b) { return a.from < b.from; });
    // Merges in place. Ranges that only touch are joined too, so a point between 0 to 4 and 4 to 9
    // now lies inside 0 to 9 and is dropped.
    size_t kept = 0;
    for (const stretch_t& stretch : work.covered) {
      if (kept > 0 && stretch.from <= work.covered[kept - 1].to)
        work.covered[kept - 1].to = std::max(work.covered[kept - 1].to, stretch.to);
      else
        work.covered[kept++] = stretch;
    }
    work.covered.resize(kept);
  }
  // The result is grouped by kind and has to be sorted again. The old list ends up in
  // work.resolved, which is cleared before its next use.
  stretches.swap(work.resolved);
  sortSide(stretches, side);
}

void orderSides(perimeter_t::side_lists_t& sides, perimeter_t& work) {
  for (int side = 0; side < 4; ++side) {
    std::vector<stretch_t>& stretches = sides[static_cast<size_t>(side)];
    if (stretches.size() < 2) continue;
    // Sorting by start lets the overlap test compare adjacent stretches only.
    sortSide(stretches, side);
    resolveContactOverlaps(stretches, side, work);
  }
}

// --- The ring ---

class ring_builder_t {
 public:
  // Region, sides and ring are held by reference and must outlive the builder. Free stretches join
  // round corners, except when the delay search is active and the node's way is too short.
  ring_builder_t(search_t& search, const search_node_t& node, const box_t& region,
                 const perimeter_t::side_lists_t& sides, bool corners, std::vector<side_contact_t>& ring)
      : search_(search),
        layer_(node.layer),
        region_(region),
        sides_(sides),
        corners_(corners && search.design.options.angle != 90),
        merges_(!search.delay.active || !node.tooShort),
        ring_(ring) {}

  void build() {
    ring_.clear();
    for (int side = 0; side < 4; ++side) {
      const travel_range_t whole = travelRange(region_, side);
      coord_t at = whole.from;
      // Only the gap that opens a side can continue the one before the corner. The left side has
      // no predecessor yet; closeRing makes up for that.
      bool first = side > 0;
      for (const stretch_t& stretch : sides_[static_cast<size_t>(side)]) {
        addFree(side, at, stretch.from, first);
        first = false;
        ring_.emplace_back(stretch.kind, static_cast<uint8_t>(sideBit(side)),
                           stretchBox(region_, side, {stretch.from, stretch.to}), stretch.item);
        // Stretches may overlap, so the position must not move back: 20 to 40 and 30 to 50 on a
        // side from 0 to 100 leave 0 to 20 and 50 to 100 free.
        at = std::max(at, stretch.to);
      }
      addFree(side, at, whole.to, first);
      const bool passage = addDiagonal(side);
      if (side == 3 && !passage) closeRing();
    }
  }

 private:
  void addFree(int side, coord_t from, coord_t to, bool atCorner) {
    if (from >= to) return;
    const box_t box = stretchBox(region_, side, {from, to});
    const int bit = sideBit(side);
    // A free last entry has run up to its corner, or a contact would stand after it. Testing its
    // sides prevents a join across a side without length, which adds no entry. With nothing around
    // the region, one contact ends up with all four sides.
    if (atCorner && merges_ && !ring_.empty() && ring_.back().kind == contact_kind_t::free &&
        (ring_.back().sides & (bit >> 1 | bit))) {
      side_contact_t& before = ring_.back();
      before.sides |= static_cast<uint8_t>(bit);
      extendBoxByBox(box, before.box);
      return;
    }
    ring_.emplace_back(contact_kind_t::free, static_cast<uint8_t>(bit), box, nullptr);
  }

  // The upper left corner, where the ring ends and begins.
  void closeRing() {
    // A lone contact may already run all the way round; joined with itself, it would then be
    // removed.
    if (!merges_ || ring_.size() < 2) return;
    side_contact_t& first = ring_.front();
    const side_contact_t& last = ring_.back();
    if (first.kind != contact_kind_t::free || last.kind != contact_kind_t::free || !(first.sides & LEFT) ||
        !(last.sides & TOP))
      return;
    first.sides |= last.sides;
    extendBoxByBox(last.box, first.box);
    ring_.pop_back();
  }

  // Between the last obstacle of a side and the first one of the next, where no track fits straight on.
  bool addDiagonal(int side) {
    if (!corners_) return false;
    const int next = (side + 1) & 3;
    const stretch_t *before = nullptr, *after = nullptr;
    // The list is sorted by start, so the stretch that reaches furthest need not be the last one.
    for (const stretch_t& stretch : sides_[static_cast<size_t>(side)])
      if (!isPoint(stretch) && (!before || stretch.to >= before->to)) before = &stretch;
    for (const stretch_t& stretch : sides_[static_cast<size_t>(next)])
      if (!isPoint(stretch) && !after) after = &stretch;
    if (!before || !after || !isObstacle(*before) || !isObstacle(*after) || before->item == after->item)
      return false;
    const coord_t grid = search_.design.rules.trackGrid, half = search_.current.halfWidth[layer_];
    if (rangeFitsGrid(before->to, travelRange(region_, side).to, grid, half) ||
        rangeFitsGrid(travelRange(region_, next).from, after->from, grid, half))
      return false;
    const uint8_t corner = static_cast<uint8_t>(sideBit(side) | sideBit(next));
    const auto passage = cornerPassage(search_, *before->item, *after->item, region_, corner, layer_);
    if (!passage) return false;
    // Both ends carry both sides of the corner. Standing last in the ring, they also keep addFree
    // from joining the free stretches before and after the corner.
    ring_.push_back({contact_kind_t::diagonalStart, corner, passage->start, nullptr});
    ring_.push_back({contact_kind_t::diagonalEnd, corner, passage->end, nullptr});
    return true;
  }

  // A target that touches the corner alone can only be reached through the passage.
  static bool isPoint(const stretch_t& stretch) {
    return stretch.kind == contact_kind_t::target && stretch.from == stretch.to;
  }
  // Wider than the obstacle kind: targets and crossable routing count too, as copper that a
  // passage can run between.
  static bool isObstacle(const stretch_t& stretch) {
    return stretch.item && stretch.kind != contact_kind_t::entrance && !isMarker(stretch.item);
  }

  search_t& search_;
  int layer_;
  const box_t& region_;
  const perimeter_t::side_lists_t& sides_;
  bool corners_, merges_;
  std::vector<side_contact_t>& ring_;
};

}  // namespace

// The perimeter can be reused from sweep to sweep, as all lists and both rings are emptied first.
// pushRing stays empty unless pushing applies.
void sweepRegionPerimeter(search_t& search, const search_node_t& node, perimeter_t& perimeter) {
  for (auto& side : perimeter.sides) side.clear();
  for (auto& side : perimeter.pushSides) side.clear();
  perimeter.ring.clear();
  perimeter.pushRing.clear();

  border_t border(search, node, perimeter);
  border.addEntrances();
  border.addBounds();
  border.addNeighbours();
  orderSides(perimeter.sides, perimeter);
  ring_builder_t(search, node, perimeter.region, perimeter.sides, true, perimeter.ring).build();
  // Has to wait for addNeighbours, which finds out whether crossable routing is near.
  if (!border.mayPush()) return;
  orderSides(perimeter.pushSides, perimeter);
  ring_builder_t(search, node, perimeter.region, perimeter.pushSides, border.runsThroughRouting(),
                 perimeter.pushRing)
      .build();
}

// A contact joined round a corner is open through several sides, so its sides are tested along
// with its box.
bool contactAdmitsTrack(const search_t& search, const side_contact_t& contact, int layer) {
  return rectFitsGrid(contact.box, contact.sides, search.design.rules.trackGrid,
                      search.current.halfWidth[layer]);
}

}  // namespace kavit
