/*
 * Splits straight tracks at grid points on both sides of the things that stand close to them. For
 * each track the cuts are gathered first, from nearby vias or from conflicts, and made afterwards
 * in one go by cutTrack. Tracks that are fixed or held, and those not along an axis, stay whole.
 */
#include "router/pairs/track_pieces.h"

#include <algorithm>
#include <utility>

#include "checks/clearance_check.h"
#include "design/design.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/item_geometry.h"
#include "geometry/grid.h"
#include "geometry/nearest_point.h"

namespace kavit {

namespace {

bool isStraight(const item_t& item) {
  return item.kind == item_kind_t::x_track || item.kind == item_kind_t::y_track;
}

// Along the track: where another one could turn off to pass the item, and come back.
void addCuts(const design_t& design, const item_t& track, const item_t& item, std::vector<coord_t>& cuts) {
  const bool isX = track.kind == item_kind_t::x_track;
  const coord_t clearance = roomBeside(design, track, item), grid = design.rules.trackGrid;
  // Both cuts are rounded away from the item, so the room is never less than needed. For a box
  // from 100 to 200, a clearance of 33 and a grid of 10 they are at 60 and 240.
  cuts.push_back(gridBelow((isX ? item.box.ll.x : item.box.ll.y) - clearance, grid));
  cuts.push_back(gridAbove((isX ? item.box.ur.x : item.box.ur.y) + clearance, grid));
}

void cutTrack(design_t& design, item_t& track, std::vector<coord_t> cuts) {
  const bool isX = track.kind == item_kind_t::x_track;
  // A copy, because every split shortens the track itself.
  const edge_t edge = asTrack(track).edge;
  const coord_t start = isX ? edge.start.x : edge.start.y, end = isX ? edge.end.x : edge.end.y;
  const auto [low, high] = std::minmax(start, end);
  std::ranges::sort(cuts);
  // The cut farthest from the start must come first, so that the others still lie on the part that
  // is kept. A track from 0 to 100 with cuts at 30 and 70 is split at 70, then its rest from 0 to
  // 70 at 30.
  if (start < end) std::ranges::reverse(cuts);  // what is split keeps its start
  cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());
  for (const coord_t cut : cuts)
    if (low < cut && cut < high)
      splitTrackInTwo(design, track, isX ? point_t{cut, edge.start.y} : point_t{edge.start.x, cut});
}

}  // namespace

coord_t roomBeside(const design_t& design, const item_t& track, const item_t& other) {
  // A negative spacing counts as none, and half an odd width is rounded up: 5 gives 3.
  return std::max(itemPairSpacing(design, track, other), 0) + (asTrack(track).width + 1) / 2;
}

void cutTracksBesideVias(design_t& design, const std::vector<item_t*>& tracks,
                         const std::vector<item_t*>& vias) {
  for (item_t* track : tracks) {
    if (!isStraight(*track) || isFixedOrHeld(*track)) continue;
    std::vector<coord_t> cuts;
    for (const item_t* via : vias) {
      if (via->kind != item_kind_t::via || !via->layers.meets(track->layers)) continue;
      const edge_t& edge = asTrack(*track).edge;
      const coord_t reach = (via->box.ur.x - via->box.ll.x) / 2 + roomBeside(design, *track, *via);
      // Twice the distance at which the two would just clear each other, so vias that are not yet
      // in conflict count as well.
      if (pointSegmentDistance(referencePoint(*via), edge.start, edge.end) <= 2 * reach)
        addCuts(design, *track, *via, cuts);
    }
    cutTrack(design, *track, std::move(cuts));
  }
}

void cutTracksBesideConflicts(design_t& design, const std::vector<item_t*>& tracks) {
  for (item_t* track : tracks) {
    if (!isStraight(*track) || isFixedOrHeld(*track)) continue;
    std::vector<coord_t> cuts;
    forEachConflict(design, *track, [&](const item_t& item) {
      addCuts(design, *track, item, cuts);
      // Returning false makes the search go on, so that every conflict adds its cuts before the
      // track changes.
      return false;
    });
    cutTrack(design, *track, std::move(cuts));
  }
}

}  // namespace kavit
