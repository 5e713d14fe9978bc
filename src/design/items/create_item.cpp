/*
 * Builds items in the design's store and works out which records describe their copper. An item
 * whose one box is all of its copper is marked selfContained and needs no parts: horizontal and
 * vertical tracks, and areas that come down to one rectangle on one piece of layers. Other tracks
 * and areas are cut into rectangles, each added as a part through addLayerPart. Box, group and
 * layers of the master are set before the parts are added.
 */
#include "design/items/create_item.h"

#include <algorithm>
#include <memory>

#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/solid_boxes.h"
#include "design/items/track_rectangles.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/grid.h"
#include "geometry/rectangles_of_outline.h"
#include "geometry/separate_shapes.h"
#include "runtime/failures/failure.h"

namespace kavit {

item_t* createJunction(design_t& design, group_t* group, point_t point, int layer) {
  item_t* junction = design.store.add(std::make_unique<item_t>(item_kind_t::junction));
  junction->group = group;
  junction->box = {point, point};
  junction->layers = spanOf(layer, layer);
  junction->selfContained = true;
  junction->sideMask = ALL_SIDES;
  junction->sides = ALL_SIDES;
  return junction;
}

item_t* createConnectionItem(design_t& design, item_t* from, item_t* to) {
  item_t* connection = design.store.add(std::make_unique<item_t>(item_kind_t::connection));
  connection->displayUnit = true;
  connection->selfContained = true;
  connection->sideMask = ALL_SIDES;
  connection->layers = design.layers.range();
  // The parent is linked first and gives the group; without it the connection has no group of its
  // own yet.
  if (from) {
    connection->group = from->group;
    linkItems(*from, *connection);
  }
  if (to) linkItems(*connection, *to);
  // The centre line needs both ends, so with one missing the box is left as it was made.
  if (from && to) {
    const line_t line = itemCentreLine(*connection);
    connection->box = boxOfTwoPoints(line.start, line.end);
  }
  return connection;
}

error_item_t* createErrorMarker(design_t& design, int errorClass, point_t point, int layer, coord_t required,
                                coord_t measured, item_t* first, item_t* second) {
  error_item_t* marker = design.store.add(std::make_unique<error_item_t>());
  marker->displayUnit = true;
  // Markers stand under the unassigned net, whatever nets the two items belong to.
  marker->group = design.unassignedNet->groups;
  marker->box = {point, point};
  marker->layers = spanOf(layer, layer);
  marker->errorClass = errorClass;
  marker->required = required;
  marker->measured = measured;
  marker->first = first;
  marker->second = second;
  return marker;
}

// --- Tracks ---

item_kind_t trackKind(const edge_t& edge) {
  // Arcs are sorted out first, since their ends may also share an x or y. A line of no length
  // counts as an x_track.
  if (!edge.isLine()) return item_kind_t::curved_track;
  if (edge.start.y == edge.end.y) return item_kind_t::x_track;
  return edge.start.x == edge.end.x ? item_kind_t::y_track : item_kind_t::angled_track;
}

void shapeTrack(track_item_t& track, const edge_t& edge, coord_t width) {
  const item_kind_t kind = trackKind(edge);
  const bool straight = kind == item_kind_t::x_track || kind == item_kind_t::y_track;
  track.kind = kind;
  // One box covers a horizontal or vertical track completely; sloped and curved ones get
  // rectangles in createTrack.
  track.selfContained = straight;
  track.width = width;
  track.edge = edge;
  // Horizontal and vertical tracks run to the right and upwards, however they were drawn.
  if (straight && (edge.end.x < edge.start.x || edge.end.y < edge.start.y)) track.edge = reverseEdge(edge);

  // Rounded up so that the box is never narrower than the copper: width 5 gives 3, and a track
  // from (10, 0) to (20, 0) gets the box (7, -3) to (23, 3).
  const coord_t half = (width + 1) / 2;
  const box_t box = edgeBoundingBox(edge);
  track.box = {{box.ll.x - half, box.ll.y - half}, {box.ur.x + half, box.ur.y + half}};
}

track_item_t looseTrack(const edge_t& edge, coord_t width, layer_span_t layers, group_t* group) {
  track_item_t track(trackKind(edge));
  shapeTrack(track, edge, width);
  track.layers = layers;
  track.group = group;
  return track;
}

track_item_t* createTrack(design_t& design, group_t* group, const edge_t& edge, coord_t width, int layer,
                          fix_state_t fixState) {
  track_item_t* track = design.store.add(std::make_unique<track_item_t>(trackKind(edge)));
  const layer_info_t& info = design.layers[layer];
  shapeTrack(*track, edge, width);
  track->displayUnit = true;
  track->group = group;
  track->layers = spanOf(layer, layer);
  // On a bond layer the fix state asked for is dropped.
  track->fixState = info.isBond() ? fix_state_t::unfixed : fixState;
  track->sides = ALL_SIDES;

  const coord_t pitch = design.rules.minimumTrackPitch;
  std::vector<box_t> boxes;
  if (track->kind == item_kind_t::angled_track) {
    const coord_t step = gridAbove(pitch, std::max(design.rules.trackGrid, design.rules.viaGrid));
    boxes = trackRectangles(lineFromSegment(edge), width, info.direction, step);
  } else if (track->kind == item_kind_t::curved_track) {
    boxes = decomposeTrackPath({&edge, 1}, width, pitch, MAX_CURVED_TRACK_RECTS).rects;
  }
  // Horizontal and vertical tracks come here with no boxes and so get no parts.
  for (const box_t& box : boxes) addLayerPart(design, *track, nullptr, box, track->layers, true);
  return track;
}

// --- Areas ---

namespace {

std::vector<box_t> areaRectangles(const design_t& design, item_kind_t kind, const shape_list_t& outline,
                                  const shape_list_t& holes) {
  const coord_t step = design.rules.minimumTrackPitch;
  // A boundary keeps copper inside, so its rectangles describe what lies outside, with all
  // outlines taken together as one list of edges.
  if (isBoundary(kind)) {
    outline_t edges;
    for (const outline_t& shape : outline) edges.insert(edges.end(), shape.begin(), shape.end());
    return decomposeOutside(edges, holes, step);
  }
  return outlinesToRects(outline, holes, step);
}

// A span cut at every layer of the board that lies in it, so that each piece begins with such a layer.
std::vector<layer_span_t> piecesByLayer(const layer_table_t& layers, layer_span_t span) {
  // With a span of 1 to 6 and layers 1, 3 and 6 present, the pieces are 1-2, 3-5 and 6-6. The
  // first piece starts at span.low even where that layer is absent. The span must not be empty,
  // which the caller has checked.
  std::vector<layer_span_t> pieces;
  int low = span.low;
  for (int layer = span.low + 1; layer <= span.high; ++layer) {
    if (!layers[layer].present) continue;
    pieces.push_back(spanOf(low, layer - 1));
    low = layer;
  }
  pieces.push_back(spanOf(low, span.high));
  return pieces;
}

}  // namespace

area_item_t* createShapeOnLayers(design_t& design, item_kind_t kind, group_t* group, layer_span_t layers,
                                 const shape_list_t& drawnOutline, const shape_list_t& drawnHoles) {
  require(isArea(kind));
  // Routes in cut-outs of a boundary never come near the hidden edges.
  const auto [outline, holes, islands] = isBoundary(kind) ? separate_shapes_t{drawnOutline, drawnHoles}
                                                          : separateShapes(drawnOutline, drawnHoles);
  const layer_span_t span = layers.clippedTo(design.layers.range());
  // Nothing has entered the store yet, so returning null leaves nothing behind.
  if (span.empty() || std::ranges::all_of(outline, &outline_t::empty)) return nullptr;
  std::vector<box_t> boxes = areaRectangles(design, kind, outline, holes);
  // Nothing keeps clear of planes, and vias of their nets may pass through islands.
  if (kind != item_kind_t::power_plane)
    for (const box_t& box : outlinesToRects(islands, {}, design.rules.minimumTrackPitch))
      boxes.push_back(box);
  const std::vector<layer_span_t> pieces = piecesByLayer(design.layers, span);

  area_item_t* area = design.store.add(std::make_unique<area_item_t>(kind));
  area->displayUnit = !isBoundary(kind);
  area->group = group;
  area->layers = span;
  area->fixState = fix_state_t::fixed;
  area->sides = ALL_SIDES;
  area->outline = islands;
  area->outline.insert(area->outline.end(), outline.begin(), outline.end());
  area->islands = islands.size();
  area->holes = holes;
  // Needs outline and holes complete, as the runs follow their order.
  area->findRuns();
  for (const box_t& box : boxes) extendBoxByBox(box, area->box);
  // Routes may end in the solid parts.
  std::vector<box_t> solid;
  // For areas that do not conduct, solid stays empty and every part is closed to route ends.
  if (isCopperArea(kind)) solid = solidBoxes(boxes, outline, holes, design.rules.minimumTrackPitch);
  // The master alone is enough for one box on one piece. Copper must also be solid throughout,
  // since otherwise parts have to tell where a route may end.
  area->selfContained = boxes.size() * pieces.size() == 1 && (!isCopperArea(kind) || solid == boxes);
  if (area->selfContained) return area;
  std::vector<box_t> around = boxes;
  // Boxes that are solid as a whole are taken out here, or each piece would get them twice.
  std::erase_if(around, [&](const box_t& box) { return std::ranges::find(solid, box) != solid.end(); });
  // Every piece repeats all boxes: two around and one solid on three pieces make nine parts, three
  // of them open to route ends.
  for (const layer_span_t piece : pieces) {
    for (const box_t& box : around) addLayerPart(design, *area, nullptr, box, piece, false);
    for (const box_t& box : solid) addLayerPart(design, *area, nullptr, box, piece, true);
  }
  return area;
}

// --- Copies ---

item_t* duplicateItem(design_t& design, const item_t& item) {
  item_t* copy;
  // Each kind is copied as its own record type; a plain item_t would lose the width, the pad stack
  // or the outline.
  if (isTrack(item.kind)) {
    copy = design.store.add(std::make_unique<track_item_t>(asTrack(item)));
  } else if (isPadKind(item.kind)) {
    pad_item_t* pad = design.store.add(std::make_unique<pad_item_t>(asPad(item)));
    if (pad->kind == item_kind_t::bond_pad) pad->component = nullptr;
    copy = pad;
  } else if (isArea(item.kind)) {
    copy = design.store.add(std::make_unique<area_item_t>(asArea(item)));
  } else if (item.kind == item_kind_t::error_letter) {
    copy = design.store.add(std::make_unique<error_item_t>(asError(item)));
  } else {
    copy = design.store.add(std::make_unique<item_t>(item));
  }

  item_part_t* owner = nullptr;  // the parts of a shape follow it
  // Relies on each shape standing before the parts that belong to it. In the order S, a, b, T, c
  // the copies of a and b get the copy of S, and c that of T.
  for (const item_part_t* part : item.parts) {
    auto* copied = new item_part_t(*part);
    // A part is copied field by field, so its ties to the old item, the tree and the push lists
    // must be undone. The shape pointer stays shared.
    copied->item = copy;
    copied->node = nullptr;
    copied->indexed = false;
    copied->pushState = push_state_t::none;
    if (copied->ownsShape) owner = copied;
    copied->shapeOwner = part->shapeOwner ? owner : nullptr;
    copy->parts.push_back(copied);
  }
  return copy;
}

}  // namespace kavit
