#include "router/search/vias/crossing_sites.h"

#include <optional>
#include <span>
#include <vector>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "router/search/crossing_prices.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/search.h"
#include "router/search/vias/via_sites.h"
#include "runtime/scoped_value.h"

namespace kavit {

namespace {

int32_t viaShare(const search_t& search, int32_t price) {
  const int64_t share = int64_t{price} * search.costs.viaErrorPercent / 100;
  return static_cast<int32_t>(std::min<int64_t>(share, INFINITE_COST));
}

// The routing around that a via may cross, each with the places where one would be too close to it.
class crossed_routing_t {
 public:
  crossed_routing_t(search_t& search, const via_type_t& type, const via_surroundings_t& around);

  size_t count() const { return crossed_.size(); }
  // Whether a via may cross it at all.
  bool canBeCrossed(size_t i) const {
    return crossed_[i].crossing.level < BLOCKED && crossed_[i].part->layers.meets(type_.layers);
  }
  // The places where one does.
  grid_rect_set_t& placesAcross(size_t i);
  // Adds the prices of what else is crossed there.
  void addOthers(size_t i, grid_rect_set_t& places) const;

 private:
  struct crossed_t {
    const item_part_t* part;
    crossing_t crossing;
    size_t firstBox;
  };
  std::span<const box_t> boxesOf(size_t i) const {
    const size_t end = i + 1 < crossed_.size() ? crossed_[i + 1].firstBox : scratch_.crossed.size();
    return std::span(scratch_.crossed).subspan(crossed_[i].firstBox, end - crossed_[i].firstBox);
  }

  search_t& search_;
  const via_type_t& type_;
  const box_t& centres_;
  via_scratch_t& scratch_;
  std::vector<crossed_t> crossed_;
};

crossed_routing_t::crossed_routing_t(search_t& search, const via_type_t& type,
                                     const via_surroundings_t& around)
    : search_(search), type_(type), centres_(around.centres), scratch_(search.expansion.vias) {
  scratch_.crossed.clear();
  for (const item_part_t* part : around.crossable) {
    crossing_t crossing = conflictPrice(search, *part->item);
    crossing.price = viaShare(search, crossing.price);
    crossed_.push_back({part, crossing, scratch_.crossed.size()});
    // What only has a price need not be exact, and places that are clear are found without it.
    const scoped_value_t closely(search.viasFitClosely, search.viasFitClosely && crossing.level >= BLOCKED);
    addKeepOuts(search, type, type.layers, via_use_t::passes, *part, scratch_.crossed);
  }
}

grid_rect_set_t& crossed_routing_t::placesAcross(size_t i) {
  const auto& [part, crossing, first] = crossed_[i];
  const std::optional<box_t> centreLine = itemTargetBox(*part);
  grid_rect_set_t& places = scratch_.free;
  places.reset(search_.design.rules.viaGrid);
  if (search_.design.options.pushing) {
    // Beside its centre line the routing can be pushed away, on it the via stands in the middle.
    for (const box_t& box : boxesOf(i))
      places.add(boxOverlap(grownBox(box, -1), centres_), crossing.level, crossing.price);
    if (centreLine)
      places.raise(grownBox(*centreLine, 1), crossing.level,
                   addCost(crossing.price, viaShare(search_, search_.costs.pushCost)));
  } else if (centreLine) {
    places.add(boxOverlap(*centreLine, centres_), crossing.level, crossing.price);
  }
  return places;
}

void crossed_routing_t::addOthers(size_t i, grid_rect_set_t& places) const {
  for (size_t j = 0; j < crossed_.size() && !places.empty(); ++j) {
    if (crossed_[j].part->item == crossed_[i].part->item) continue;
    for (const box_t& box : boxesOf(j)) {
      if (crossed_[j].crossing.level >= BLOCKED)
        places.subtract(box);
      else
        places.raise(box, crossed_[j].crossing.level, crossed_[j].crossing.price);
    }
  }
}

}  // namespace

int offerCrossingSites(search_t& search, search_marker_t& region, const via_type_t& type,
                       const via_surroundings_t& around) {
  via_sites_t sites(search, region, type, around, type.excluded, via_crossing_t::priced);
  crossed_routing_t routing(search, type, around);
  int found = 0;
  for (size_t i = 0; i < routing.count(); ++i) {
    if (!routing.canBeCrossed(i)) continue;
    grid_rect_set_t& places = routing.placesAcross(i);
    sites.keepRoom(places);  // first: mostly nothing is left to be priced
    routing.addOthers(i, places);
    found += sites.offerAt(places);
  }
  return found;
}

}  // namespace kavit
