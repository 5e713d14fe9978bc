// How far a rectangle of free space reaches before copper or an explored region stands in the way. Regions
// of the search grow with it; the straightening of pad entries and the via search look for corridors.
#pragma once

#include <type_traits>

#include "design/items/item.h"
#include "geometry/coordinate.h"

namespace kavit {

struct search_t;

// How a record stands in the way of a growing box: what must stay free around it. It always stops what grows
// towards it from the outside. A start that lies on it already grows on, except through the solid sides.
struct obstruction_t {
  box_t box;  // empty: no obstacle
  int solidSides = 0;
};

// The growth through some sides of a box up to a limit. Obstacles only ever pull it back.
class box_growth_t {
 public:
  box_growth_t(const box_t& start, const box_t& limit, int sides);

  const box_t& box() const { return box_; }
  // Pulls back what would overlap the obstacle; `raw` is the record's own box. Returns whether it had to.
  bool stopAt(const obstruction_t& obstacle, const box_t& raw);
  // The part of the box that lies within a distance of the start.
  box_t within(int64_t distance) const;

 private:
  box_t start_, box_;
  int sides_;
};

// Grows a box until the obstacles that `visit(window, take)` finds: it calls take(raw box, obstruction) for
// every record in a window, which may shrink meanwhile; obstruction() tells how the record stands in the way.
// Looks near the box first. `margin` is the widest spacing that an obstacle's box may be grown by.
template <class Visit>
box_t growUntilObstacles(const box_t& start, const box_t& limit, int sides, coord_t margin,
                         coord_t firstReach, Visit&& visit) {
  box_growth_t growth(start, limit, sides);
  box_t seen;  // what touches it has been taken
  for (int64_t reach = std::max(firstReach, 1);; reach *= 4) {
    box_t window = grownBox(growth.within(reach), margin);
    visit(window, [&](const box_t& raw, auto&& obstruction) {
      if (boxesOverlap(raw, seen)) return;
      if (growth.stopAt(obstruction(), raw)) window = grownBox(growth.within(reach), margin);
    });
    if (growth.within(reach) == growth.box()) return growth.box();
    seen = window;
  }
}

namespace detail {
using obstacle_filter_t = bool (*)(void* context, const item_part_t& part);
box_t freeExtent(const search_t& search, const box_t& box, const box_t& limit, int sides, int layer,
                 obstacle_filter_t stops, void* context);
}  // namespace detail

// Grows a box towards a limit on the given sides until the nearest copper that blocks a track of the current
// net and for which stops(part) holds. Explored regions never count.
template <class Filter>
box_t freeExtent(const search_t& search, const box_t& box, const box_t& limit, int sides, int layer,
                 Filter&& stops) {
  using filter_t = std::remove_reference_t<Filter>;
  return detail::freeExtent(
      search, box, limit, sides, layer,
      [](void* context, const item_part_t& part) -> bool { return (*static_cast<filter_t*>(context))(part); },
      const_cast<void*>(static_cast<const void*>(&stops)));
}

}  // namespace kavit
