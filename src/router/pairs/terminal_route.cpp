/*
 * Collects what lies between two terminals of a net and answers questions about it. The
 * constructor takes the items from routeBetween and decides once whether the way is complete; the
 * other methods only walk that list. The list holds plain pointers to items of the board, so it
 * describes the way only as long as nobody deletes or adds items there.
 */
#include "router/pairs/terminal_route.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/records/spacing_rules.h"
#include "geometry/coordinate.h"
#include "geometry/nearest_point.h"
#include "router/pairs/via_separation.h"
#include "router/path/via_placement.h"

namespace kavit {

namespace {

bool runsBeside(const design_t& design, const item_t& other, const item_t& track, point_t at) {
  if (!isTrack(other.kind) || other.layers.low != track.layers.low) return false;
  // Measured between centre lines: with a spacing of 100 and two tracks 200 wide the rule is 300,
  // so anything up to 600 away is beside.
  const coord_t rule =
      itemPairSpacing(design, track, other) + (asTrack(track).width + asTrack(other).width) / 2;
  return pointEdgeDistance(at, asTrack(other).edge) <= 2 * rule;
}

}  // namespace

terminal_route_t::terminal_route_t(design_t& design, item_t& first, item_t& second)
    : items(routeBetween(design, first, second)) {
  // One item of another kind, such as a connection still to be routed, makes the way incomplete.
  // An empty list does too, as all_of alone would accept it.
  isComplete = !items.empty() && std::ranges::all_of(items, [](const item_t* item) {
    return isRouting(item->kind) || item->kind == item_kind_t::junction || item->kind == item_kind_t::pad;
  });
}

double terminal_route_t::length() const {
  double sum = 0;
  for (const item_t* item : items)
    if (isTrack(item->kind)) sum += itemLength(*item);
  return sum;
}

int terminal_route_t::vias() const {
  return static_cast<int>(
      std::ranges::count_if(items, [](const item_t* item) { return item->kind == item_kind_t::via; }));
}

bool terminal_route_t::isClear(design_t& design) const {
  // How near pins stand to each other is not the route's doing.
  const auto areBothPins = [&](const item_t* item, const item_t& other) {
    return item->kind == item_kind_t::pad && other.kind == item_kind_t::pad;
  };
  // An incomplete way is never clear. The callback returns true for a conflict that counts, and
  // false for a pair of pins, so that the search goes on to the next one.
  return isComplete && std::ranges::none_of(items, [&](item_t* item) {
           return crowdsSurfacePad(design, *item) ||
                  forEachConflict(
                      design, *item, [&](const item_t& other) { return !areBothPins(item, other); },
                      NEW_ROUTING);
         });
}

bool terminal_route_t::mayChange() const {
  return std::ranges::none_of(
      items, [](const item_t* item) { return isRouting(item->kind) && isFixedOrHeld(*item); });
}

double terminal_route_t::lengthBeside(const design_t& design, const terminal_route_t& other) const {
  constexpr double STEP = 50000;
  double beside = 0;
  for (const item_t* track : items) {
    if (!isTrack(track->kind)) continue;
    const auto [start, end] = itemCentreLine(*track);
    // Each track is judged at the middle of equal parts no longer than STEP. One of 120000 has
    // three parts of 40000, and if two of them have the other way beside them, 80000 is added.
    const int steps = static_cast<int>(itemLength(*track) / STEP) + 1;
    for (int i = 0; i < steps; ++i) {
      const double share = (i + 0.5) / steps;
      const point_t at{toCoord(start.x * (1 - share) + end.x * share),
                       toCoord(start.y * (1 - share) + end.y * share)};
      if (std::ranges::any_of(other.items,
                              [&](const item_t* item) { return runsBeside(design, *item, *track, at); }))
        beside += itemLength(*track) / steps;
    }
  }
  return beside;
}

void terminal_route_t::fix() const {
  // Items that are fixed or held already keep the state they have.
  for (item_t* item : items)
    if (isRouting(item->kind) && !isFixedOrHeld(*item)) setObjectFixState(*item, fix_state_t::preroute);
}

}  // namespace kavit
