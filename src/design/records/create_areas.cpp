/*
 * Creates area items from the description and sorts them by what they belong to. The board outline
 * and routing areas get an extra part for each edge, so that single edges can be found by box.
 * Keep-outs, text and profiles go to the unassigned net, copper and planes to the net in their
 * record. Clamping is a later step that finds the planes through their nets, so it needs them on
 * the board.
 */
#include "design/records/create_areas.h"

#include <cmath>
#include <numbers>
#include <ranges>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"

namespace kavit {

namespace {

area_item_t* createArea(design_t& design, item_kind_t kind, const net_t& net, layer_span_t layers,
                        const shape_list_t& outline, const shape_list_t& cutouts) {
  return createShapeOnLayers(design, kind, net.groups, layers, outline, cutouts);
}

// --- Outlines that copper must stay within ---

constexpr int CHORDS_OF_CIRCLE = 36;

// A circle as arcs, each a record of its own that a search by box finds.
outline_t chordsOfCircle(const edge_t& edge) {
  // 36 arcs of 10 degrees each: chord 9 starts at 90 degrees, straight above the centre.
  // Neighbours compute their common point from the same number, so they meet exactly.
  const auto [centre, radius] = circleFromSegment(edge);
  const auto pointAt = [&](int chord) {
    const double angle = chord * 2 * std::numbers::pi / CHORDS_OF_CIRCLE;
    return point_t{toCoord(centre.x + radius * std::cos(angle)),
                   toCoord(centre.y + radius * std::sin(angle))};
  };
  outline_t chords;
  for (int chord = 0; chord < CHORDS_OF_CIRCLE; ++chord)
    chords.push_back({pointAt(chord), pointAt(chord + 1), FULL_CIRCLE / CHORDS_OF_CIRCLE});
  return chords;
}

// The shape is stored in the design rather than locally because the part is given its address.
void addEdgePart(design_t& design, area_item_t& area, const edge_t& edge) {
  pad_shape_t& shape = design.outlineEdges.emplace_back();
  shape.layers = area.layers;
  shape.outline = {edge};
  shape.box = edgeBoundingBox(edge);
  newPadPart(design, area, shape.box, area.layers, &shape, false, area.fixState);
}

// Spans all layers on the unassigned net. Null, and no edge parts, when no area could be made.
area_item_t* createBoundary(design_t& design, item_kind_t kind, const shape_list_t& outline,
                            const shape_list_t& cutouts) {
  area_item_t* area =
      createArea(design, kind, *design.unassignedNet, design.layers.range(), outline, cutouts);
  if (!area) return nullptr;
  // Edges of cutouts get parts just like those of the outline, since both bound the area.
  for (const shape_list_t* shapes : {&outline, &cutouts})
    for (const outline_t& shape : *shapes)
      for (const edge_t& edge : shape)
        for (const edge_t& piece : edge.isCircle() ? chordsOfCircle(edge) : outline_t{edge})
          addEdgePart(design, *area, piece);
  return area;
}

void createRoutingAreas(design_t& design) {
  // Walked from the back, so design.routingAreas holds the reverse order of the records. Each
  // default replaces the one met before it.
  for (const rif_routing_area_rec_t& record : design.description.routingAreas | std::views::reverse) {
    area_item_t* area = createBoundary(design, item_kind_t::routing_area, record.outline, record.cutouts);
    if (!area) continue;
    area->name = record.name;
    design.routingAreas.push_back(area);
    if (record.isDefault) design.routingArea = area;  // of several, the last in the file
  }
  // Only the chosen area goes on the board; the others are merely kept in the list.
  if (design.routingArea) addItemToDesign(design, *design.routingArea);
}

// --- Areas ---

void createAreas(design_t& design, item_kind_t kind, const std::vector<rif_area_rec_t>& records) {
  for (const rif_area_rec_t& record : records)
    if (area_item_t* area =
            createArea(design, kind, *design.unassignedNet, record.layers, record.outline, record.cutouts))
      addItemToDesign(design, *area);
}

// Each area lies on the single layer of its record. The net must be resolved already.
void createNetAreas(design_t& design, item_kind_t kind, const std::vector<rif_net_area_rec_t>& records) {
  for (const rif_net_area_rec_t& record : records) {
    net_t& net = *record.net.target;
    area_item_t* area =
        createArea(design, kind, net, spanOf(record.layer, record.layer), record.outline, record.cutouts);
    if (!area) continue;
    // hasPlane is what clampOutlinesToExtent goes by. The unassigned net never gets it here and is
    // therefore handled separately there.
    if (kind == item_kind_t::power_plane && !net.isUnassigned()) {
      net.hasPlane = true;
      net.ordered = false;
    }
    addItemToDesign(design, *area);
  }
}

}  // namespace

void createAreaItems(design_t& design) {
  const rif_design_t& description = design.description;
  if (const auto& outline = description.boardOutline)
    if (area_item_t* area =
            createBoundary(design, item_kind_t::board_outline, outline->outline, outline->cutouts))
      addItemToDesign(design, *area);
  createRoutingAreas(design);
  createAreas(design, item_kind_t::text, description.texts);
  createAreas(design, item_kind_t::no_track_area, description.noTrackAreas);
  createAreas(design, item_kind_t::no_via_area, description.noViaAreas);
  createAreas(design, item_kind_t::profile, description.profiles);
  createNetAreas(design, item_kind_t::copper, description.copperAreas);
  createNetAreas(design, item_kind_t::power_plane, description.powerPlanes);
}

// Changes only the outlines of power planes that are on the board, moving each end into the box on
// its own.
void clampOutlinesToExtent(design_t& design, const box_t& extent) {
  const auto clamp = [&](point_t& p) {
    // In a box from {0, 0} to {100, 100}, the point {-5000, 40} becomes {0, 40}.
    p = {std::clamp(p.x, extent.ll.x, extent.ur.x), std::clamp(p.y, extent.ll.y, extent.ur.y)};
  };
  const auto clampAll = [&](shape_list_t& shapes) {
    for (outline_t& shape : shapes)
      for (edge_t& edge : shape) {
        clamp(edge.start);
        clamp(edge.end);
      }
  };
  // An empty box has its corners the wrong way round. It must be caught before any clamping, as
  // std::clamp is undefined when low exceeds high.
  if (extent.ll.x > extent.ur.x || extent.ll.y > extent.ur.y) return;  // nothing on the board
  const auto clampPlanes = [&](const net_t& net) {
    for (item_t* item : itemsOf(net))
      if (item->kind == item_kind_t::power_plane) {
        clampAll(asArea(*item).outline);
        // Has to follow the clamping, so that the runs are found for the changed outline.
        asArea(*item).findRuns();
      }
  };
  for (const auto& net : design.nets)
    if (net->hasPlane) clampPlanes(*net);
  // Planes without a net are found here, as their net is not marked with hasPlane.
  clampPlanes(*design.unassignedNet);
}

}  // namespace kavit
