/*
 * Finds the last stretch of a route, from a region's border into a target, and pushes it as closed
 * target nodes. For most targets the picture is turned so that the way in runs to the right;
 * obstacles then cut the room before and beside the target into strips, and free cells that line
 * up become ways, with the worse level and price of the two. Where that gives nothing and the
 * region is narrow, a slanted track to the pad's reference point is tried. A pin behind a gap gets
 * a single straight way. Strips and ways live in buffers of the search that the next finder
 * overwrites, so each result must be used up first.
 */
#include "router/search/target_entry.h"

#include <bit>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/crossing_prices.h"
#include "router/search/delay_window.h"
#include "router/search/expansion.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/pad_exits.h"
#include "router/search/pad_part_cost.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// The picture turned so that a target's side looks to the left: the way in runs to the right.
class entry_view_t {
 public:
  explicit entry_view_t(int side) : side_(side) {}

  // Side 1 swaps the axes, side 2 mirrors x, and side 3 does both. On side 2 a box from x 10 to 30
  // becomes -30 to -10, so its right edge is now the left one.
  box_t operator()(const box_t& b) const {
    switch (side_) {
      case 0:
        return b;
      case 1:
        return {{b.ll.y, b.ll.x}, {b.ur.y, b.ur.x}};
      case 2:
        return {{-b.ur.x, b.ll.y}, {-b.ll.x, b.ur.y}};
      default:
        return {{-b.ur.y, b.ll.x}, {-b.ll.y, b.ur.x}};
    }
  }
  // The first three turns undo themselves; only side 3 needs its own way back. There the box
  // (1,2)-(3,4) turns into (-4,1)-(-2,3), and this gives (1,2)-(3,4) again.
  box_t back(const box_t& b) const {
    return side_ == 3 ? box_t{{b.ll.y, -b.ur.x}, {b.ur.y, -b.ll.x}} : (*this)(b);
  }
  // The side of the target that looks down, and up, in this picture.
  int lowSide() const { return side_ % 2 == 0 ? BOTTOM : LEFT; }
  int highSide() const { return side_ % 2 == 0 ? TOP : RIGHT; }

 private:
  int side_;
};

// Serves one side of one target. All coordinates inside are those of the turned picture, until
// addEntry and the queries to the design turn them back.
class entry_finder_t {
 public:
  entry_finder_t(search_t& search, item_part_t& from, const box_t& region, item_part_t& target, int side,
                 int layer)
      : search_(search),
        from_(from),
        target_(target),
        side_(side),
        layer_(layer),
        grid_(search.design.rules.trackGrid),
        half_(search.current.halfWidth[layer]),
        view_(side),
        region_(view_(region)) {}

  // Where a track can run straight out of the region into the target, and from there to where the target is
  // joined. The result lies on the region's border, newest last.
  free_rects_t& find(const side_contact_t& contact) {
    // The list belongs to the search, not to this finder: the next call of find, from whatever
    // finder, empties it.
    free_rects_t& found = search_.expansion.rects;
    found.clear();
    const std::optional<box_t> joint = itemTargetBox(target_);
    if (!joint) return found;
    // The joint and the stretch of contact are kept as members because collecting obstacles and
    // adding entries read them, so both must be set before either runs.
    const box_t t = view_(target_.box), k = joint_ = view_(*joint);
    stretch_ = view_(contact.box);
    const auto [low, high] = reachAlong(t, k);

    // The track crosses the gap in front of the target, and then moves sideways to the joint.
    const coord_t gapStart =
        std::min(gridBelow(t.ll.x - half_ - spacing(), grid_), region_.ur.x - half_) - half_;
    // The gap starts far enough left to hold a whole track on the last grid line clear of the
    // target. With half width 100, spacing 150, grid 100, the target at 1000 and the region ending
    // at 900, the centre goes to 700 rather than 800, and the gap starts at 600.
    const box_t gap{{gapStart, low}, {t.ll.x, high}};
    // Reaches half a width past the near edge of the joint, so that a track turning sideways there
    // has its full width checked.
    const box_t inside{{t.ll.x, low}, {std::max(t.ll.x, k.ll.x + half_), high}};
    collectObstacles(gap, inside);

    strip_t &across = search_.expansion.strips[0], &within = search_.expansion.strips[1];
    cutStripByObstacles(across, low, high, beforeTarget_);
    cutStripByObstacles(within, low, high, besideTarget_);
    // Only the part before the target must keep to the track grid. Beside the target a step of 1
    // will do, since the joint itself may lie off the grid.
    normaliseStrip(across, grid_, half_);
    normaliseStrip(within, 1, half_);
    // Compares the centre lines that the cell allows with the joint. At half width 100 a cell from
    // 0 to 500 allows centres from 100 to 400: a joint at 350 is reached, one at 450 is not.
    const auto reachesJoint = [&](const strip_cell_t& cell) {
      return cell.from + half_ <= k.ur.y && cell.to - half_ >= k.ll.y;
    };
    for (const strip_cell_t& b : within)
      if (reachesJoint(b))
        for (const strip_cell_t& a : across) addEntry(found, a, b);
    if (!found.empty()) return found;

    // Past what stands in front of the joint, and sideways only where the joint is.
    strip_t& sideways = search_.expansion.strips[5];
    // The obstacles at the joint are a part of those beside the target. Leaving out the ones that
    // end before the joint gives wider cells, in which the track can still move sideways once it
    // is past them.
    cutStripByObstacles(sideways, low, high, atJoint_);
    normaliseStrip(sideways, 1, half_);
    // The cell that reaches the joint need not be the one that the track comes in by, but the
    // entry is limited to what all three have in common, at the worst level and price among them.
    for (const strip_cell_t& c : sideways)
      if (reachesJoint(c))
        for (const strip_cell_t& b : within)
          for (const strip_cell_t& a : across)
            addEntry(found, a,
                     {std::max(b.from, c.from), std::min(b.to, c.to), std::max(b.level, c.level),
                      std::max(b.price, c.price)});
    return found;
  }

 private:
  coord_t spacing() const {
    const net_t* net = search_.current.net;
    return std::max(0, spacingBetween(search_.design, target_.kind, net, item_kind_t::x_track, net, layer_));
  }

  // How far along the target's side a track may come in: beside the target only when it can turn in there.
  std::pair<coord_t, coord_t> reachAlong(const box_t& t, const box_t& k) const {
    // The range passes an edge of the target if that side is open, or if a track on the grid line
    // next to the joint would stick out there anyway. With the edge at 1000, half width 100,
    // spacing 150 and grid 100, the low end is 700 - 100 + 1 = 601. The extra 1 shuts out the line
    // at 700, where a track would pass the target at full spacing instead of entering it.
    const int open = entrySides(target_);
    const coord_t away = half_ + spacing();
    coord_t low = t.ll.y, high = t.ur.y;
    if ((open & view_.lowSide()) || gridBelow(k.ll.y, grid_) - half_ < low)
      low = gridBelow(t.ll.y - away, grid_) - half_ + 1;
    if ((open & view_.highSide()) || gridAbove(k.ur.y, grid_) + half_ > high)
      high = gridAbove(t.ur.y + away, grid_) + half_ - 1;
    return {low, high};
  }

  // What keeps the track out of the gap, and out of the place beside the joint.
  void collectObstacles(const box_t& gap, const box_t& inside) {
    const net_t* net = search_.current.net;
    const coord_t margin = itemLayerClearance(search_.design, item_kind_t::x_track, net, layer_);
    box_t all = gap;
    extendBoxByBox(inside, all);
    beforeTarget_.clear();
    besideTarget_.clear();
    atJoint_.clear();
    // The query is widened by the clearance, because an item outside both boxes can still reach in
    // with the spacing it asks for. The boxes compared below include that spacing.
    search_.design.tree.visit(
        grownBox(view_.back(all), margin), spanOf(layer_, layer_), [&](const item_part_t& part) {
          if (!part.selfContained || part.item == target_.item ||
              !itemBlocksRoute(search_, part, item_kind_t::x_track))
            return false;
          const box_t box = view_(spacingBox(search_, part, item_kind_t::x_track, net, layer_));
          const bool before = boxesOverlapStrictly(box, gap), beside = boxesOverlapStrictly(box, inside);
          if (!before && !beside) return false;
          const crossing_t crossing = crossingOf(part, box);
          if (crossing.level == 0) return false;
          // An obstacle may leave a passage in its middle and so yield two ranges. An unused or
          // used-up range has no length and is skipped.
          for (const auto& [from, to] : takenBy(part, {box.ll.y, box.ur.y})) {
            if (from >= to) continue;
            const strip_cell_t cell{from, to, crossing.level, crossing.price};
            // One obstacle can lie in both boxes, and then it cuts both strips.
            if (before) beforeTarget_.push_back(cell);
            if (beside) besideTarget_.push_back(cell);
            if (beside && box.ur.x > joint_.ll.x - half_) atJoint_.push_back(cell);
          }
          return false;
        });
  }

  // Level 0 means that the track may pass freely. Another net's item has a price or is impossible;
  // an item of the same net is judged by its group, its kind and its open sides.
  crossing_t crossingOf(const item_part_t& part, const box_t& box) {
    constexpr crossing_t impossible{BLOCKED, INFINITE_COST};
    const item_t& item = *part.item;
    if (item.net() != search_.current.net) {
      const crossing_t crossing = obstacleExtent(search_, part, search_.current.net, item_kind_t::x_track);
      if (crossing.level == 0) return {};
      // Unless the options allow errors, a crossing at a price is as good as a wall.
      if (crossing.level >= BLOCKED || !search_.design.options.errors) return impossible;
      // The way into the region has paid for it already.
      const bool paid =
          isMarker(&from_) && asMarker(from_).touchesOtherNets && boxesOverlapStrictly(box, region_);
      // Charging again for an obstacle that already overlaps the region would count the same
      // conflict twice.
      return paid ? crossing_t{} : crossing;
    }
    // Copper that the search started from is joined to the route already and cannot stand in its
    // way.
    if (item.group->state == group_state_t::source) return {};
    const bool letsPass = isTrack(item.kind) || item.sides != 0;  // a track that leaves the target may do so
    if (isClosedToRoute(item) || !letsPass || item.group->state != group_state_t::pending) return impossible;
    if (item.kind != item_kind_t::pad || item.sides == ALL_SIDES) return {};
    // A pad with closed sides lets the track by only if it touches the target and is open on the
    // side by which the target is entered.
    const bool open = boxesOverlap(part.box, target_.box) && (item.sides & sideBit(side_));
    return open ? crossing_t{} : impossible;
  }

  // What an obstacle takes of the target's side. The boxes of round copper and of tracks at an angle hold
  // more than their copper, and a pad may reach over the edge of the board: where the straight way in is
  // clear all the same, it stays open.
  using range_t = std::pair<coord_t, coord_t>;
  std::array<range_t, 2> takenBy(const item_part_t& part, range_t taken) {
    const bool mayLetPass =
        part.kind == item_kind_t::angled_track || isPadKind(part.kind) || isBoundary(part.kind);
    if (!mayLetPass || part.item->net() == search_.current.net) return {taken, {}};
    // The straight way is taken through the middle of the contact, moved into the range of the
    // joint if it lies outside.
    const coord_t along = std::clamp(boxCentre(stretch_).y, joint_.ll.y, joint_.ur.y);
    const coord_t onGrid = nearGridCoord(along, grid_);
    // The passage has to hold both the exact line and the grid line nearest to it. With the line
    // at 130, grid 100 and half width 50 it runs from 50 to 180, and an obstacle from 0 to 300
    // keeps 0 to 50 and 180 to 300.
    const coord_t low = std::min(along, onGrid) - half_, high = std::max(along, onGrid) + half_;
    // The cheap comparisons come first, so the design is asked only about obstacles that really
    // cover the passage.
    if (taken.first >= high || taken.second <= low || !straightWayIsClear(along)) return {taken, {}};
    return {range_t{taken.first, low}, {high, taken.second}};
  }
  bool straightWayIsClear(coord_t along) {
    // The answer is kept without its coordinate. That holds because every call within one find
    // derives the same line from the same stretch and joint; a finder used for a second contact
    // would get the old answer.
    if (!straightIsClear_) {
      // Starts half a width inside the region and never runs backwards, even if the joint begins
      // further left than that.
      const box_t way =
          view_.back({{region_.ur.x - half_, along}, {std::max(joint_.ll.x, region_.ur.x - half_), along}});
      straightIsClear_ = tempTrackIsClear(search_, way.ll, way.ur, layer_);
    }
    return *straightIsClear_;
  }

  void addEntry(free_rects_t& found, const strip_cell_t& a, const strip_cell_t& b) const {
    const coord_t low = std::max(a.from, b.from), high = std::min(a.to, b.to);
    // The common range must touch the stretch where region and target meet. Otherwise it would be
    // a way in from somewhere else along the target.
    if (low > stretch_.ur.y || high < stretch_.ll.y || !rangeFitsGrid(low, high, grid_, half_)) return;
    // The gap is free beyond the region's corners, too. That counts where the region alone is too narrow.
    coord_t from = std::max(low, region_.ll.y), to = std::min(high, region_.ur.y);
    // At half width 100 and grid 100, a region from 0 to 150 has no room for a centre line. If the
    // free range goes on to 250, the line at 100 fits, and the whole range is taken.
    if (!rangeFitsGrid(from, to, grid_, half_)) {
      from = low;
      to = high;
    }
    const coord_t edge = region_.ur.x;
    // The way is a box without depth on the region's border, turned back to the board.
    found.push_back({std::max(a.level, b.level), std::max(a.price, b.price),
                     view_.back({{edge, from}, {edge, to}}), static_cast<layer_t>(layer_),
                     static_cast<uint8_t>(sideBit(side_))});
  }

  search_t& search_;
  item_part_t& from_;
  item_part_t& target_;
  int side_, layer_;
  coord_t grid_, half_;
  // Must stay declared before the region, which is turned by it during construction.
  entry_view_t view_;
  box_t region_;
  strip_t &beforeTarget_ = search_.expansion.strips[2], &besideTarget_ = search_.expansion.strips[3],
          &atJoint_ = search_.expansion.strips[4];
  std::optional<bool> straightIsClear_;
  box_t stretch_, joint_;
};

// Whether a box has no extent along these sides.
bool isFlat(const box_t& box, int sides) {
  return sides & LEFT_RIGHT ? box.ll.y == box.ur.y : box.ll.x == box.ur.x;
}

bool isPointTarget(item_kind_t kind) {
  return isPadKind(kind) || kind == item_kind_t::junction;
}

// --- Straight at an angle into a pad, where no horizontal or vertical track gets through ---

class diagonal_entry_t {
 public:
  diagonal_entry_t(search_t& search, search_marker_t& from, item_part_t& target, int layer)
      : search_(search),
        from_(from),
        target_(target),
        layer_(layer),
        half_(search.current.halfWidth[layer]) {}

  // Takes two nodes: an anchor in the corner of the region that points to the pad, and the target
  // node behind it. Whatever fails on the way leaves the pad without this entry.
  void offer() {
    const point_t to = referencePoint(*target_.item);
    const point_t start = startPoint();
    const box_t& region = from_.box;
    // The corner is picked by the direction of travel. From (0,0) to a pad at (500,300) it is the
    // upper right one, moved in by half a track so that the track's end stays within the region.
    const int sides = (to.x >= start.x ? RIGHT : LEFT) | (to.y >= start.y ? TOP : BOTTOM);
    const point_t corner{sides & RIGHT ? region.ur.x - half_ : region.ll.x + half_,
                         sides & TOP ? region.ur.y - half_ : region.ll.y + half_};
    // At 45 degrees the corner must lie exactly on the pad's diagonal: from (300,300) a pad at
    // (500,500) will do, one at (500,400) will not.
    if (search_.design.options.angle == 45 && std::abs(to.x - corner.x) != std::abs(to.y - corner.y)) return;
    if (!tempTrackIsClear(search_, corner, to, layer_)) return;

    search_node_t anchor =
        makeSearchNode(node_kind_t::diagonalStart, sides, boxAround(corner, half_), layer_, &from_);
    anchor.closed = true;
    if (!enterFrom(search_, from_, {corner, corner}, anchor)) return;
    search_node_t* stored = pushSearchNode(search_, anchor);
    if (!stored) return;
    const net_t* net = search_.current.net;
    const coord_t spacing =
        std::max(0, spacingBetween(search_.design, target_.kind, net, item_kind_t::x_track, net, layer_));
    const box_t around = boxAround(to, half_ + spacing);
    // The target node needs a marker to come from. One is made around the pad only if the stored
    // anchor has none yet.
    if (!stored->marker) attachNodeToMarker(search_, *stored, *makeFloodMarker(search_, around, layer_));

    search_node_t reached = makeSearchNode(node_kind_t::target, sides, around, layer_, stored->marker);
    reached.closed = true;
    if (!enterFrom(search_, *stored->marker, {to, to}, reached)) return;
    // The way ends at the pad's reference point, so nothing is left to estimate.
    reached.estimate = reached.cost;
    reached.marker = reached.target = &target_;
    pushSearchNode(search_, reached, true);
  }

 private:
  // Where the way through the region comes from.
  point_t startPoint() const {
    // A seed that is a pad or a junction gives an exact start. Without one, the entry of the last
    // node in the region has to do, or the region's middle if it has no nodes.
    for (const search_node_t* node : from_.nodes)
      if (isSeed(node->kind) && isPointTarget(node->origin->kind)) return referencePoint(*node->origin->item);
    return from_.nodes.empty() ? boxCentre(from_.box) : from_.nodes.back()->entry;
  }

  search_t& search_;
  search_marker_t& from_;
  item_part_t& target_;
  int layer_;
  coord_t half_;
};

void offerEntry(search_t& search, item_part_t& from, item_part_t& target, const free_rect_t& way) {
  search_node_t reached = makeSearchNode(node_kind_t::target, way.sides, way.box, way.layer, &from);
  const box_t range = centreLineRange(search, way.box, way.sides, way.layer);
  const std::optional<box_t> joint = itemTargetBox(target);
  // Has to come before the costs below, which build on the entry point and the cost that it leaves
  // in the node.
  if (!enterFrom(search, from, clampBoxInto(range, *joint), reached)) return;
  const auto rest = pointReachCost(search, reached.entry, way.layer, target, false);
  if (!rest) return;
  // The price of what is crossed belongs to the real cost and thereby to the estimate as well; the
  // level is passed on as the node's conflict.
  reached.cost = addCost(reached.cost, way.price);
  reached.estimate = addCost(reached.cost, *rest);
  reached.marker = reached.target = &target;
  reached.conflict = static_cast<uint8_t>(way.level);
  reached.closed = true;
  pushSearchNode(search, reached);
}

}  // namespace

void enterTarget(search_t& search, item_part_t& from, const box_t& region, const side_contact_t& contact,
                 const side_contact_t* previous, const side_contact_t* next, int layer) {
  item_part_t& target = *contact.item;
  item_t& item = *target.item;
  if (isPadKind(item.kind) && !itemPresentOnLayer(search.design, item, layer)) return;
  if (padAtOddAngle(item)) return enterOddAnglePad(search, from, region, target, contact.sides, layer);

  const crossing_t own = padLayerPartCost(search, item, layer);
  if (own.level >= BLOCKED) return;
  // From the end of a track at an angle with no free space around it the way runs straight on into the pad,
  // even where the grid happens to lead through that end.
  const bool endsAtAngle = isMarker(&from) && asMarker(from).isTurn;
  // The sides are seen from the region: where it meets the target on its right, the target must be
  // open on its left.
  const int sides = entrySides(target) & oppositeSides(contact.sides);
  // A contact in a single point is a corner, which no straight track enters. For a target without
  // extent along that side, though, a point is all there can be.
  const bool touchesCornerOnly = contact.box.ll == contact.box.ur && !isFlat(target.box, contact.sides);
  if (sides != 0 && !touchesCornerOnly) {
    bool hasWay = false;
    for (int side = 0; side < 4; ++side) {
      if (!(sides & sideBit(side))) continue;
      const free_rects_t& ways = entry_finder_t(search, from, region, target, side, layer).find(contact);
      hasWay |= !ways.empty();
      // Newest first. The way is copied, so raising it to the pad's own level and price leaves the
      // shared list as it was.
      for (size_t i = ways.size(); i-- > 0;) {
        free_rect_t way = ways[i];
        way.level = std::max(way.level, own.level);
        way.price = std::max(way.price, own.price);
        offerEntry(search, from, target, way);
      }
    }
    // With no way found, the slanted entry is still left out if an ordinary track fits through the
    // contact, unless the region is the end of a track at an angle.
    if (hasWay || (!endsAtAngle && contactAdmitsTrack(search, contact, layer))) return;
  }
  const auto leadsOn = [&](const side_contact_t& beside) {
    return (beside.kind != contact_kind_t::obstacle || isMarker(beside.item)) &&
           contactAdmitsTrack(search, beside, layer);
  };
  // A missing neighbour does not count as a closed one: both must be there, and neither may lead
  // on.
  const bool isNarrow = endsAtAngle || (previous && next && !leadsOn(*previous) && !leadsOn(*next));
  if (isNarrow && own.level == 0 && isPointTarget(item.kind) && isMarker(&from) && item.sides == ALL_SIDES &&
      search.design.options.angle != 90)
    diagonal_entry_t(search, asMarker(from), target, layer).offer();
}

void enterPinBehindGap(search_t& search, item_part_t& from, const side_contact_t& gap, int layer) {
  // A gap at a corner has two side bits and no single direction. With one bit the position of the
  // bit is the side's number, so a mask of 4 gives side 2.
  if (!std::has_single_bit(gap.sides)) return;
  const int side = std::countr_zero(gap.sides), back = oppositeSides(gap.sides);
  const coord_t half = search.current.halfWidth[layer];
  const coord_t spacing = itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, layer);
  box_t beyond = gap.box;
  // Only the outer edge is moved, by the clearance, so that the search looks just behind the gap.
  sideOf(beyond, side) += isFarSide(side) ? spacing : -spacing;
  item_t* pin = nullptr;
  search.design.tree.visit(beyond, spanOf(layer, layer), [&](const item_part_t& part) {
    item_t& item = *part.item;
    const bool isTarget = part.selfContained && isPadKind(item.kind) && item.net() == search.current.net &&
                          item.group->state == group_state_t::pending && !padAtOddAngle(item);
    // The pin must be open towards the gap, or the straight way would end at a closed side.
    if (isTarget && (entrySides(item) & back)) pin = &item;
    return pin != nullptr;
  });
  if (!pin) return;

  const point_t to = referencePoint(*pin);
  // The point of the gap nearest to the pin's reference point. The track runs from here to the
  // pin.
  const point_t edge = clampedPoint(to, gap.box);
  const box_t way = gap.sides & LEFT_RIGHT ? box_t{{edge.x, to.y - half}, {edge.x, to.y + half}}
                                           : box_t{{to.x - half, edge.y}, {to.x + half, edge.y}};
  // The full width of the track, centred on the pin, must fit in the gap; a pin too far to one
  // side is given up.
  if (!boxContains(gap.box, way)) return;
  const crossing_t own = padLayerPartCost(search, *pin, layer);
  if (own.level >= BLOCKED) return;
  if (tempTrackIsOpen(search, edge, to, layer))
    offerEntry(search, from, *pin, {own.level, own.price, way, static_cast<layer_t>(layer), gap.sides});
}

}  // namespace kavit
