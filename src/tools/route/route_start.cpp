/*
 * Turns what was picked into a place to start. itemToStartOn and layerToStartOn only choose, while
 * makeStartObject may split a track and put a junction on the board, so it belongs after the
 * choice is accepted.
 */
#include "tools/route/route_start.h"

#include "design/connectivity/area_junction.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "geometry/grid.h"
#include "geometry/nearest_point.h"

namespace kavit {

bool pointInRoutingArea(const design_t& design, point_t point) {
  const area_item_t* area = design.routingArea;
  return !area || pointOutlinesDistance(point, area->outline, area->holes) <= 0;
}

namespace {

item_t& nearerEnd(const design_t& design, const item_t& connection, point_t point) {
  item_t &first = *connection.start.first(), &second = *connection.end.first();
  const coord_t toFirst = pointDistance(point, referencePoint(first));
  const coord_t toSecond = pointDistance(point, referencePoint(second));
  // At equal distances the end on the current layer wins. If both or neither are on it, a pad at
  // the second end is preferred, else the first end is taken.
  if (toFirst != toSecond) return toFirst < toSecond ? first : second;
  const bool firstIsHere = itemPresentOnLayer(design, first, design.layers.current());
  if (firstIsHere != itemPresentOnLayer(design, second, design.layers.current()))
    return firstIsHere ? first : second;
  return isPadKind(second.kind) ? second : first;
}

item_t& junctionOnTrack(design_t& design, item_t& track, point_t point) {
  const edge_t edge = itemEdge(track);
  // The grid point may miss the track, so it is put back onto it. With a grid of 100 and a track
  // from (0, 30) to (500, 30), a click at (140, 30) goes to (100, 0) and then to (100, 30).
  const point_t at = pointOntoTrack(nearGridPoint(point, design.rules.trackGrid), edge);
  // Exactly at an end with a neighbour, that neighbour serves, and the track is not split into a
  // piece without length.
  item_t* neighbour = at == edge.start ? track.start.first() : at == edge.end ? track.end.first() : nullptr;
  if (neighbour) return *ensureJunction(design, track, *neighbour);
  item_t& junction = *splitTrackAt(design, track, at);
  addItemToDesign(design, junction);
  return junction;
}

}  // namespace

item_t& itemToStartOn(const design_t& design, item_t& picked, point_t point) {
  if (picked.kind == item_kind_t::connection) return nearerEnd(design, picked, point);
  item_t* pad = copperAreaPad(picked);
  return pad ? *pad : picked;
}

int layerToStartOn(const design_t& design, const item_t& item) {
  const layer_table_t& layers = design.layers;
  if (itemRoutableOnLayer(design, item, layers.current())) return layers.current();
  // Other layers are tried from the lowest up and must be active. The current layer was accepted
  // above without that test.
  for (int layer = layers.first; layer <= layers.last; ++layer)
    if (layers[layer].active && itemRoutableOnLayer(design, item, layer)) return layer;
  return 0;
}

item_t& makeStartObject(design_t& design, item_t& item, point_t point) {
  if (isPointItem(item.kind)) return item;
  return isTrack(item.kind) ? junctionOnTrack(design, item, point) : junctionOnArea(design, item, point);
}

point_t pointOntoTrack(point_t point, const edge_t& track) {
  return pointOnEdge(point, track) ? point : nearestPointOnEdge(point, track);
}

std::optional<line_t> anchorLineOf(const item_t* item) {
  if (item && item->kind == item_kind_t::junction) item = soleAttachedTrack(*item);
  if (!item || !isStraightTrack(item->kind)) return std::nullopt;
  const line_t line = itemEndPoints(*item);
  // A track whose ends coincide has no direction that a leg could continue.
  return line.start != line.end ? std::optional(line) : std::nullopt;
}

}  // namespace kavit
