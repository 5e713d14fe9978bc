/*
 * Finds where a track can leave an item by cutting the strip beside each open side at whatever
 * stands in the way. For each layer that can be used, a finder first gathers the neighbours, then
 * turns the free or crossable stretches into rectangles and appends them to the seeds. The
 * crossing price of the item itself is applied last. Rectangles, strips and seeds live in the
 * search's expansion scratch, so a further call overwrites them.
 */
#include "router/search/seed_rectangles.h"

#include "checks/clearance_check.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/crossing_prices.h"
#include "router/search/pad_part_cost.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_perimeter.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// Serves one part on one layer for a single addTo: the neighbours are gathered once and not
// cleared.
class seed_finder_t {
 public:
  seed_finder_t(search_t& search, item_part_t& part, const box_t& joint, int layer)
      : search_(search),
        part_(part),
        joint_(joint),
        layer_(layer),
        grid_(search.design.rules.trackGrid),
        half_(search.current.halfWidth[layer]),
        reach_(grownBox(snapRectOutward(joint, grid_), half_)) {
    // A part wider than the track would otherwise stick out of the reach, and what stands beside
    // it would be missed.
    extendBoxByBox(part.box, reach_);
  }

  void addTo(free_rects_t& all, int sides) {
    free_rects_t& here = search_.expansion.rects;
    here.clear();
    // Must come before the sides: it fills the neighbours that addSide reads and finds out whether
    // a target is near, which decides the form of the result below.
    collectObstacles();
    for (int side = 0; side < 4; ++side)
      if (sides & sideBit(side)) addSide(here, side);
    for (const free_rect_t& rect : here) {
      // A rectangle open both across and up or down is handed on whole. With a target near it is
      // split instead: open to the left and the bottom, it becomes two lines.
      const bool turns = rect.sides & LEFT_RIGHT && rect.sides & BOTTOM_TOP;
      if (turns && !targetIsNear_) {
        all.push_back(rect);
        continue;
      }
      // From the joint itself, so that the region ends at whatever stands beside the item.
      for (int side = 0; side < 4; ++side) {
        if (!(rect.sides & sideBit(side))) continue;
        free_rect_t line = rect;
        // The range along the side is kept, only the position across it changes: for a joint at y
        // = 0 and a bottom stretch from x = -2 to 12 at y = -6, the line runs from (-2, 0) to (12,
        // 0).
        line.box = stretchBox(joint_, side, travelRange(rect.box, side));
        line.sides = static_cast<uint8_t>(sideBit(side));
        addRectMerged(all, line, false);
      }
    }
  }

 private:
  struct neighbour_t {
    const item_part_t* part;
    box_t box;
    crossing_t crossing;
  };

  void collectObstacles() {
    const net_t* net = search_.current.net;
    // An item outside the reach can still have a spacing box that enters it, so the visit looks
    // further by the clearance.
    const coord_t margin = itemLayerClearance(search_.design, item_kind_t::x_track, net, layer_);
    search_.design.tree.visit(grownBox(reach_, margin), spanOf(layer_, layer_), [&](const item_part_t& part) {
      const item_t& item = *part.item;
      if (!part.selfContained || &item == part_.item) return false;
      // Stands before the tests for blocking and overlap, so a pending group of the same net
      // counts anywhere in the visited area, even if it is no obstacle.
      if (item.group && item.group->state == group_state_t::pending && item.net() == net)
        targetIsNear_ = true;
      if (!itemBlocksRoute(search_, part, item_kind_t::x_track)) return false;
      const box_t box = spacingBox(search_, part, item_kind_t::x_track, net, layer_);
      if (!boxesOverlapStrictly(box, reach_)) return false;
      crossing_t crossing = obstacleExtent(search_, part, net, item_kind_t::x_track);
      // Nobody may come out of a pad through a closed side by way of a track that ends there.
      if (isTrack(part_.kind) && !isTrack(part.kind) && item.sides != ALL_SIDES)
        crossing = {BLOCKED, INFINITE_COST};
      if (crossing.level != 0) neighbours_.push_back({&part, box, crossing});
      return false;
    });
  }

  // The free stretches between the joint and the end of the reach on one side.
  void addSide(free_rects_t& rects, int side) {
    // The strip runs from the joint to the end of the reach, the outside only from the edge of the
    // part. With the reach down to y = -6, the part to -2 and the joint at 0, the bottom strip
    // spans -6 to 0 and the outside -6 to -2.
    box_t strip = reach_;
    sideOf(strip, oppositeSide(side)) = sideOf(joint_, side);
    box_t outside = strip;
    sideOf(outside, oppositeSide(side)) = sideOf(part_.box, side);
    strip_t &cells = search_.expansion.strips[0], &obstacles = search_.expansion.strips[1];
    obstacles.clear();
    for (const neighbour_t& neighbour : neighbours_) {
      if (!boxesOverlapStrictly(neighbour.box, strip)) continue;
      // A neighbour that gets no further than the part's own copper is ignored if a track on the
      // joint clears it; one that reaches the outside counts regardless.
      if (!boxesOverlapStrictly(neighbour.box, outside) && keepsDistance(*neighbour.part)) continue;
      // Ranges follow the direction of travel, so on the left side y from 4 to 9 becomes -9 to -4.
      const travel_range_t range = travelRange(neighbour.box, side);
      obstacles.push_back({range.from, range.to, neighbour.crossing.level, neighbour.crossing.price});
    }
    const travel_range_t whole = travelRange(strip, side);
    cutStripByObstacles(cells, whole.from, whole.to, obstacles);
    normaliseStrip(cells, grid_, half_);
    // These lines lie on the outer edge of the reach; addTo moves those that do not turn a corner
    // onto the joint.
    for (const strip_cell_t& cell : cells)
      addRectMerged(rects,
                    {cell.level, cell.price, stretchBox(reach_, side, {cell.from, cell.to}),
                     static_cast<layer_t>(layer_), static_cast<uint8_t>(sideBit(side))},
                    false);
  }

  // Whether a track of the net on the joint is far enough from a neighbour.
  bool keepsDistance(const item_part_t& neighbour) const {
    // The trial track needs a centre line. A joint with both width and height has none, so its
    // neighbours stay obstacles.
    const bool isLine = joint_.ll.x == joint_.ur.x || joint_.ll.y == joint_.ur.y;
    if (!isLine) return false;
    track_item_t stub = trialTrack(search_.design, *search_.current.net, lineSegment(joint_.ll, joint_.ur),
                                   search_.current.fullWidth[layer_], layer_);
    return itemsSeparated(search_.design, stub, *neighbour.item);
  }

  search_t& search_;
  item_part_t& part_;
  box_t joint_;
  int layer_;
  coord_t grid_, half_;
  // Initialised from joint_, grid_ and half_, so it has to be declared after them.
  box_t reach_;  // of the widest stub on the item that ends on the grid
  std::vector<neighbour_t> neighbours_;
  bool targetIsNear_ = false;
};

}  // namespace

const free_rects_t& seedRectangles(search_t& search, item_part_t& part) {
  free_rects_t& seeds = search.expansion.seeds;
  seeds.clear();
  const std::optional<box_t> joint = itemTargetBox(part);
  const int sides = entrySides(part) & ALL_SIDES;
  // Without a joint inside the part, an open side or a track width there is nothing to start from,
  // and the result is empty.
  if (search.current.maxWidth == 0 || !joint || !boxContains(part.box, *joint) || sides == 0) return seeds;
  for (int layer = part.layers.low; layer <= part.layers.high; ++layer) {
    const layer_info_t& info = search.design.layers[layer];
    if (!info.isRouted() || search.current.halfWidth[static_cast<size_t>(layer)] == 0) continue;
    // A copy for each layer, so that sides closed for one running along x are open again on the
    // next.
    int open = sides;
    if (search.costs.alongLayersOnly() && info.runsAlongX()) open &= LEFT_RIGHT;
    if (search.costs.alongLayersOnly() && info.runsAlongY()) open &= BOTTOM_TOP;
    const crossing_t own = padLayerPartCost(search, *part.item, layer);
    if (own.level >= BLOCKED) continue;
    // Marks where this layer's seeds begin, as the item's own crossing applies to them alone. With
    // an own level of 1 and price of 40, a seed at level 0 and price 0 rises to 1 and 40, while a
    // price of 60 stays.
    const size_t first = seeds.size();
    seed_finder_t(search, part, *joint, layer).addTo(seeds, open);
    for (size_t i = first; i < seeds.size(); ++i) {
      seeds[i].level = std::max(seeds[i].level, own.level);
      seeds[i].price = std::max(seeds[i].price, own.price);
    }
  }
  return seeds;
}

}  // namespace kavit
