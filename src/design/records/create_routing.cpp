// Vias, bond pads and tracks from the records of a design or delta file.
#include <algorithm>
#include <span>
#include <unordered_map>

#include "design/connectivity/build_connectivity.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/load_design.h"
#include "geometry/edge.h"
#include "geometry/nearest_point.h"

namespace kavit {

// Loose routing of a design that is being loaded was there before; what comes later was made here.
fix_state_t fixStateOf(const design_t& design, char letter) {
  if (letter == 'F') return fix_state_t::fixed;
  if (letter == 'R') return fix_state_t::held;
  const bool unfixed = design.looseLetter == loose_letter_t::unfixed || design.tree.isBuilt();
  return letter == 'U' && unfixed ? fix_state_t::unfixed : fix_state_t::preroute;
}

namespace {

void addToBoard(design_t& design, item_t& item, bool error) {
  if (error) setItemErrorMark(design, item, true);
  addItemToDesign(design, item);
}

}  // namespace

void createViaItems(design_t& design, const std::vector<rif_via_rec_t>& records) {
  for (const rif_via_rec_t& record : records)
    if (const pad_definition_t* definition = record.definition.target)
      addToBoard(design,
                 *createViaItem(design, record.net.target->groups, definition, record.position, record.layers,
                                fixStateOf(design, record.fix)),
                 record.error);
}

void createBondPadItems(design_t& design, const std::vector<rif_via_rec_t>& records) {
  for (const rif_via_rec_t& record : records)
    if (const pad_definition_t* definition = record.definition.target)
      addToBoard(design,
                 *createPadItem(design, record.net.target->groups, definition, record.position, nullptr, 0,
                                record.angle, record.layers, fixStateOf(design, record.fix)),
                 record.error);
}

// --- Tracks end at every pad, via and junction that they pass ---

namespace {

// The point items of a net from left to right and from bottom to top.
struct net_points_t {
  struct entry_t {
    point_t at;
    const item_t* item;
  };
  std::vector<entry_t> byX, byY;

  net_points_t() = default;
  explicit net_points_t(const net_t& net) {
    for (const item_t* item : itemsOf(net))
      if (isPointItem(item->kind)) byX.push_back({referencePoint(*item), item});
    byY = byX;
    std::ranges::stable_sort(byX, {}, [](const entry_t& entry) { return entry.at.x; });
    std::ranges::stable_sort(byY, {}, [](const entry_t& entry) { return entry.at.y; });
  }

  // All that lie in the box, and some more.
  std::span<const entry_t> near(const box_t& box) const {
    const auto range = [](const std::vector<entry_t>& entries, coord_t low, coord_t high, auto&& coordinate) {
      const auto first = std::ranges::lower_bound(entries, low, {}, coordinate);
      return std::span(first, std::ranges::upper_bound(first, entries.end(), high, {}, coordinate));
    };
    return box.ur.x - box.ll.x < box.ur.y - box.ll.y
               ? range(byX, box.ll.x, box.ur.x, [](const entry_t& entry) { return entry.at.x; })
               : range(byY, box.ll.y, box.ur.y, [](const entry_t& entry) { return entry.at.y; });
  }
};

// Where the edge passes one of the points on the layer, in the order of the edge.
std::vector<point_t> pointsPassed(const design_t& design, const net_points_t& points, const edge_t& edge,
                                  int layer) {
  std::vector<point_t> passed;
  if (edge.isCircle()) return passed;
  const box_t box = edgeBoundingBox(edge);
  for (const auto& [at, item] : points.near(box))
    if (at != edge.start && at != edge.end && pointInBox(at, box) && pointOnEdge(at, edge) &&
        itemPresentOnLayer(design, *item, layer))
      passed.push_back(at);
  std::ranges::sort(passed, {}, [&](point_t point) {
    return std::pair(std::abs(setSegmentEnd(edge, false, point).blg), squaredDistance(edge.start, point));
  });
  const auto repeated = std::ranges::unique(passed);
  passed.erase(repeated.begin(), repeated.end());
  return passed;
}

void createRouteTracks(design_t& design, net_t& net, const rif_route_seg_t& segment,
                       const net_points_t& points) {
  const fix_state_t fixState = fixStateOf(design, segment.fix);
  const auto create = [&](const edge_t& edge) {
    addToBoard(design, *createTrack(design, net.groups, edge, segment.width, segment.layer, fixState),
               segment.error);
  };
  edge_t rest = segment.edge;
  for (const point_t point : pointsPassed(design, points, segment.edge, segment.layer)) {
    create(setSegmentEnd(rest, false, point));
    rest = setSegmentEnd(rest, true, point);
  }
  create(rest);
}

}  // namespace

void createRouteItems(design_t& design, const std::vector<rif_route_rec_t>& records, bool cut) {
  std::unordered_map<const net_t*, net_points_t> points;
  for (const rif_route_rec_t& record : records) {
    net_t& net = *record.net.target;
    if (!points.contains(&net)) points.emplace(&net, cut ? net_points_t(net) : net_points_t());
    const net_points_t& netPoints = points.at(&net);
    for (const rif_route_seg_t& segment : record.segments) {
      const auto& [start, end, blg] = segment.edge;
      if (start != end)
        createRouteTracks(design, net, segment, netPoints);
      else if (!cut)  // a connection ends there
        addJunctionOnce(design, net, start, segment.layer);
    }
  }
}

}  // namespace kavit
