// Where an item is: end points, centre lines, lengths, the record that covers a layer.
#pragma once

#include <algorithm>
#include <optional>
#include <type_traits>

#include "design/connectivity/contacts.h"
#include "design/items/item.h"
#include "geometry/edge.h"

namespace kavit {

struct design_t;

// The position of pads, bond pads and vias, the lower-left corner of the box of everything else.
point_t referencePoint(const item_t& item);
// Ends of a track as stored, of a connection by what it joins, the reference point twice for point items.
line_t itemEndPoints(const item_t& item);
point_t otherEndPoint(const item_t& track, point_t point);

// 0: the stored start lies at the start contact, 2: the track runs the other way, 1: cannot be told.
int trackDirection(const item_t& track);
int directionSeenFrom(const item_t& track, contact_side_t side);  // by what is attached on one side alone
// Centre line and edge from the start contact to the end contact.
line_t itemCentreLine(const item_t& item);
edge_t itemEdge(const item_t& track);
// The centre line of a track, angled ones from left to right.
line_t orderedTrackLine(const item_t& track);
double itemLength(const item_t& item);  // 0 for what is neither track nor connection
coord_t arcLength(const arc_t& arc);    // negative when clockwise

// The centre line without what lies inside the pads, vias and wider tracks attached at its ends; none when
// nothing remains.
std::optional<edge_t> trackBackoff(const item_t& track);

// The box or point by which a route reaches a record.
std::optional<box_t> itemTargetBox(const item_part_t& part);

inline bool sameMasterItem(const item_part_t& a, const item_part_t& b) {
  return a.item == b.item;
}
// The shape-owning record on the layer: the first on exactly that layer, else the last one that covers it.
item_part_t* partOnLayer(item_t& item, int layer);
bool layerSpansOverlap(const item_t& a, const item_t& b);
// Whether the point lies in the item's box and in that of one of its self-contained records.
bool pointInItemBox(point_t point, const item_t& item);

// Copper of an item on a layer, and whether the router may attach to it there.
bool itemPresentOnLayer(const design_t& design, const item_t& item, int layer);
// Whether the item is a pin that takes tracks on the outer layers only, and this is none of them.
bool pinBarsLayer(const design_t& design, const item_t& item, int layer);
bool itemRoutableOnLayer(const design_t& design, const item_t& item, int layer);

// Calls visit(item_part_t&) for every record that carries a shape: for pads, vias, routing areas and outlines
// the shape-owning ones, for all others the item itself. Stops when visit returns true; returns whether it
// did. The records of a const item are const.
template <class Item, class Visitor>
bool forEachShapePart(Item& item, Visitor&& visit) {
  using part_t = std::conditional_t<std::is_const_v<Item>, const item_part_t, item_part_t>;
  const bool hasStrips = isBoundary(item.kind);
  const bool inParts = isPadKind(item.kind) || hasStrips;
  if ((!inParts || item.ownsShape) && visit(static_cast<part_t&>(item))) return true;
  if (!inParts) return false;
  // The edges of an outline follow its strips, of which a slanting one has thousands.
  const auto isStrip = [](const item_part_t* part) { return !part->ownsShape; };
  auto part = hasStrips ? std::ranges::partition_point(item.parts, isStrip) : item.parts.begin();
  for (; part != item.parts.end(); ++part)
    if ((*part)->ownsShape && visit(static_cast<part_t&>(**part))) return true;
  return false;
}

box_t designExtents(const design_t& design);

}  // namespace kavit
