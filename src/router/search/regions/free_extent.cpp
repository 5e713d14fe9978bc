/*
 * Grows a box of free space by starting from the largest one allowed and cutting it back at
 * obstacles. box_growth_t keeps the start and the current box, and each stopAt may pull sides in,
 * though not into the start. freeExtent supplies the obstacles: the parts on the layer that block
 * a track and pass the caller's filter, if there is one.
 */
#include "router/search/regions/free_extent.h"

#include "design/design.h"
#include "router/search/crossing_prices.h"
#include "router/search/expansion.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// Whether a box lies wholly on the outer side of a side of another one.
bool liesBeyond(const box_t& box, const box_t& of, int side) {
  const coord_t near = sideOf(box, oppositeSide(side)), edge = sideOf(of, side);
  return isFarSide(side) ? near >= edge : near <= edge;
}

}  // namespace

box_growth_t::box_growth_t(const box_t& start, const box_t& limit, int sides)
    : start_(start), box_(start), sides_(sides) {
  // Sides that may grow jump straight to the limit; a limit inside the start does not shrink it.
  for (int side = 0; side < 4; ++side) {
    if (!(sides & sideBit(side))) continue;
    coord_t& edge = sideOf(box_, side);
    edge = isFarSide(side) ? std::max(edge, sideOf(limit, side)) : std::min(edge, sideOf(limit, side));
  }
}

bool box_growth_t::stopAt(const obstruction_t& obstacle, const box_t& raw) {
  if (!boxesOverlapStrictly(obstacle.box, box_)) return false;
  const box_t before = box_;
  for (int side = 0; side < 4; ++side) {
    if (!(sides_ & sideBit(side))) continue;
    // What the growth through this side adds to the start.
    const box_t added = withSide(box_, oppositeSide(side), sideOf(start_, side));
    if (!boxesOverlapStrictly(obstacle.box, added)) continue;
    // A part whose own box is not wholly beyond this side of the start stops the growth only if it
    // is solid there.
    if (!(obstacle.solidSides & sideBit(side)) && !liesBeyond(raw, start_, side)) continue;
    const coord_t edge = sideOf(start_, side), near = sideOf(obstacle.box, oppositeSide(side));
    // With a start that ends at 10, an obstacle from 40 cuts the right side back to 40, and one
    // from 5 cuts it to 10. Later sides test the box already cut, so their order can decide which
    // one gives way.
    box_ = withSide(box_, side, isFarSide(side) ? std::max(edge, near) : std::min(edge, near));
  }
  return box_ != before;
}

// The sums are made in 64 bits, so a large distance does not overflow at the ends of the
// coordinate range.
box_t box_growth_t::within(int64_t distance) const {
  const auto higher = [](coord_t a, int64_t b) { return static_cast<coord_t>(std::max<int64_t>(a, b)); };
  const auto lower = [](coord_t a, int64_t b) { return static_cast<coord_t>(std::min<int64_t>(a, b)); };
  return {{higher(box_.ll.x, start_.ll.x - distance), higher(box_.ll.y, start_.ll.y - distance)},
          {lower(box_.ur.x, start_.ur.x + distance), lower(box_.ur.y, start_.ur.y + distance)}};
}

namespace detail {

box_t freeExtent(const search_t& search, const box_t& box, const box_t& limit, int sides, int layer,
                 obstacle_filter_t stops, void* context) {
  const net_t* net = search.current.net;
  const coord_t clearance = itemLayerClearance(search.design, item_kind_t::x_track, net, layer);
  const layer_span_t span = spanOf(layer, layer);
  const auto visit = [&](const box_t& window, auto&& take) {
    search.design.tree.visit(window, span, [&](const item_part_t& part) {
      if (!part.selfContained || !itemBlocksRoute(search, part, item_kind_t::x_track)) return false;
      if (stops && !stops(context, part)) return false;
      // The box with spacing goes along as a function, so it is worked out only when asked for.
      take(part.box,
           [&]() -> obstruction_t { return {spacingBox(search, part, item_kind_t::x_track, net, layer)}; });
      return false;
    });
  };
  return growUntilObstacles(box, limit, sides, clearance, 8 * search.current.fullWidth[layer], visit);
}

}  // namespace detail

box_t freeExtent(search_t& search, const box_t& box, const box_t& limit, int sides, int layer) {
  return detail::freeExtent(search, box, limit, sides, layer, nullptr, nullptr);
}

}  // namespace kavit
