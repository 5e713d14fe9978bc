/*
 * Splits a track edge at the point items of its net that lie on it. The constructor collects and
 * sorts the points once; each call of pieces then narrows them by box, tests them exactly, orders
 * them along the edge and cuts there.
 */
#include "design/records/cut_tracks.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"
#include "geometry/nearest_point.h"

namespace kavit {

// Items added to the net afterwards are not seen, so the cutter has to be built after them.
track_cutter_t::track_cutter_t(const design_t& design, const net_t& net) : design_(design) {
  for (const item_t* item : itemsOf(net))
    if (isPointItem(item->kind)) byX_.push_back({referencePoint(*item), item});
  byY_ = byX_;
  std::ranges::stable_sort(byX_, {}, [](const entry_t& entry) { return entry.at.x; });
  std::ranges::stable_sort(byY_, {}, [](const entry_t& entry) { return entry.at.y; });
}

std::vector<edge_t> track_cutter_t::pieces(const edge_t& edge, int layer) const {
  std::vector<edge_t> pieces{edge};
  for (const point_t point : pointsPassed(edge, layer)) {
    // Always cuts the last piece, which works only because the points come in edge order. From 0
    // to 10 with points at 3 and 7: 0-3, 3-7, 7-10.
    const edge_t rest = pieces.back();
    pieces.back() = setSegmentEnd(rest, false, point);
    pieces.push_back(setSegmentEnd(rest, true, point));
  }
  return pieces;
}

// All that lie in the box, and some more.
std::span<const track_cutter_t::entry_t> track_cutter_t::near(const box_t& box) const {
  const auto range = [](const std::vector<entry_t>& entries, coord_t low, coord_t high, auto&& coordinate) {
    const auto first = std::ranges::lower_bound(entries, low, {}, coordinate);
    return std::span(first, std::ranges::upper_bound(first, entries.end(), high, {}, coordinate));
  };
  // Searches along the shorter side of the box, where fewer points should fall: one 10 wide and
  // 500 high is searched by x.
  return box.ur.x - box.ll.x < box.ur.y - box.ll.y
             ? range(byX_, box.ll.x, box.ur.x, [](const entry_t& entry) { return entry.at.x; })
             : range(byY_, box.ll.y, box.ur.y, [](const entry_t& entry) { return entry.at.y; });
}

// In the order of the edge.
std::vector<point_t> track_cutter_t::pointsPassed(const edge_t& edge, int layer) const {
  std::vector<point_t> passed;
  if (edge.isCircle()) return passed;
  const box_t box = edgeBoundingBox(edge);
  for (const auto& [at, item] : near(box))
    if (at != edge.start && at != edge.end && pointInBox(at, box) && pointOnEdge(at, edge) &&
        itemPresentOnLayer(design_, *item, layer))
      passed.push_back(at);
  // On an arc the bulge up to the point grows along the way; on a straight edge it is equal for
  // all, and the distance decides.
  std::ranges::sort(passed, {}, [&](point_t point) {
    return std::pair(std::abs(setSegmentEnd(edge, false, point).blg), squaredDistance(edge.start, point));
  });
  // Several items may share a point. Sorting made them neighbours, and a repeat would cut off a
  // piece without length.
  const auto repeated = std::ranges::unique(passed);
  passed.erase(repeated.begin(), repeated.end());
  return passed;
}

}  // namespace kavit
