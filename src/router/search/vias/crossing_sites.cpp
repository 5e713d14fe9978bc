#include "router/search/vias/crossing_sites.h"

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "router/search/crossing_prices.h"
#include "router/search/regions/free_rect_set.h"
#include "router/search/regions/rectangles.h"
#include "router/search/search.h"
#include "router/search/vias/via_sites.h"

namespace kavit {

namespace {

int32_t viaShare(const search_t& search, int32_t price) {
  const int64_t share = int64_t{price} * search.costs.viaErrorPercent / 100;
  return static_cast<int32_t>(std::min<int64_t>(share, INFINITE_COST));
}

}  // namespace

int offerCrossingSites(search_t& search, search_marker_t& region, const via_type_t& type,
                       const via_surroundings_t& around) {
  const bool pushing = search.design.options.pushing;
  via_scratch_t& scratch = search.expansion.vias;
  via_sites_t sites(search, region, type, around, type.excluded, via_crossing_t::priced);

  // What a via must not come close to without paying for it.
  struct crossed_t {
    const item_part_t* part;
    crossing_t crossing;
    size_t firstBox;
  };
  std::vector<crossed_t> crossed;
  scratch.crossed.clear();
  for (const item_part_t* part : around.crossable) {
    crossing_t crossing = conflictPrice(search, *part->item);
    crossing.price = viaShare(search, crossing.price);
    crossed.push_back({part, crossing, scratch.crossed.size()});
    addKeepOuts(search, type, type.layers, via_use_t::passes, *part, scratch.crossed);
  }
  const auto boxesOf = [&](size_t i) {
    const size_t end = i + 1 < crossed.size() ? crossed[i + 1].firstBox : scratch.crossed.size();
    return std::span(scratch.crossed).subspan(crossed[i].firstBox, end - crossed[i].firstBox);
  };

  int found = 0;
  for (size_t i = 0; i < crossed.size(); ++i) {
    const auto& [part, crossing, first] = crossed[i];
    const std::optional<box_t> centreLine = itemTargetBox(*part);
    if (crossing.level >= BLOCKED || !part->layers.meets(type.layers)) continue;
    grid_rect_set_t& places = scratch.free;
    places.reset(search.design.rules.viaGrid);
    if (pushing) {
      // Beside its centre line the routing can be pushed away, on it the via stands in the middle.
      for (const box_t& box : boxesOf(i))
        places.add(boxOverlap(grownBox(box, -1), around.centres), crossing.level, crossing.price);
      if (centreLine)
        places.raise(grownBox(*centreLine, 1), crossing.level,
                     addCost(crossing.price, viaShare(search, search.costs.pushCost)));
    } else if (centreLine) {
      places.add(boxOverlap(*centreLine, around.centres), crossing.level, crossing.price);
    }
    for (size_t j = 0; j < crossed.size() && !places.empty(); ++j) {
      if (crossed[j].part->item == part->item) continue;
      for (const box_t& box : boxesOf(j)) {
        if (crossed[j].crossing.level >= BLOCKED)
          places.subtract(box);
        else
          places.raise(box, crossed[j].crossing.level, crossed[j].crossing.price);
      }
    }
    found += sites.offerAt(places);
  }
  return found;
}

}  // namespace kavit
