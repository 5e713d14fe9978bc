// Vias, bond pads and tracks from the records of a design or delta file.
#include <algorithm>
#include <unordered_map>

#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/net_walk.h"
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

// The point items of a net, from left to right.
using net_points_t = std::vector<const item_t*>;

net_points_t pointsOf(const net_t& net) {
  net_points_t points;
  for (const item_t* item : itemsOf(net))
    if (isPointItem(item->kind)) points.push_back(item);
  std::ranges::stable_sort(points, {}, [](const item_t* item) { return referencePoint(*item).x; });
  return points;
}

// Where the edge passes one of the points on the layer, in the order of the edge.
std::vector<point_t> pointsPassed(const design_t& design, const net_points_t& points, const edge_t& edge,
                                  int layer) {
  std::vector<point_t> passed;
  if (edge.isCircle()) return passed;
  const box_t box = edgeBoundingBox(edge);
  for (auto at = std::ranges::lower_bound(points, box.ll.x, {},
                                          [](const item_t* item) { return referencePoint(*item).x; });
       at != points.end(); ++at) {
    const point_t point = referencePoint(**at);
    if (point.x > box.ur.x) break;
    if (point != edge.start && point != edge.end && pointInBox(point, box) && pointOnEdge(point, edge) &&
        itemPresentOnLayer(design, **at, layer))
      passed.push_back(point);
  }
  std::ranges::sort(passed, {}, [&](point_t point) {
    return std::pair(std::abs(setSegmentEnd(edge, false, point).blg), squaredDistance(edge.start, point));
  });
  const auto repeated = std::ranges::unique(passed);
  passed.erase(repeated.begin(), repeated.end());
  return passed;
}

void createRouteTracks(design_t& design, net_t& net, const rif_route_seg_t& segment,
                       const net_points_t& points) {
  if (segment.edge.start == segment.edge.end) return;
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

void createRouteItems(design_t& design, const std::vector<rif_route_rec_t>& records) {
  std::unordered_map<const net_t*, net_points_t> points;
  for (const rif_route_rec_t& record : records) {
    net_t& net = *record.net.target;
    const auto [found, isNew] = points.try_emplace(&net);
    if (isNew) found->second = pointsOf(net);
    for (const rif_route_seg_t& segment : record.segments)
      createRouteTracks(design, net, segment, found->second);
  }
}

}  // namespace kavit
