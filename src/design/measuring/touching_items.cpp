#include "design/measuring/touching_items.h"

#include <algorithm>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"

namespace kavit {

namespace {

int sidesBeyond(point_t p, const box_t& box) {
  return (p.x < box.ll.x ? LEFT : 0) | (p.y < box.ll.y ? BOTTOM : 0) | (p.x > box.ur.x ? RIGHT : 0) |
         (p.y > box.ur.y ? TOP : 0);
}

// Whether a track keeps away from the sides on which its own pad may not be entered.
bool entersAllowedSide(const design_t& design, item_t& pad, item_t& track) {
  const int forbidden = ALL_SIDES & ~entrySides(pad);
  const auto line = trackBackoff(track);
  if (forbidden == 0 || !line) return true;
  const int start = sidesBeyond(line->start, pad.box), end = sidesBeyond(line->end, pad.box);
  if (((start | end) & forbidden) == 0) return true;
  if (start == 0 || end == 0) return false;
  return itemsSeparated(design, pad, track);
}

// Copper of one net may touch, except where a pad is entered from a side that is closed, and where drills
// would come too close.
bool crowdsOwnNet(const design_t& design, item_t& a, item_t& b) {
  if (a.kind == item_kind_t::pad && isStraightTrack(b.kind)) return !entersAllowedSide(design, a, b);
  if (b.kind == item_kind_t::pad && isStraightTrack(a.kind)) return !entersAllowedSide(design, b, a);
  if (!isPadKind(a.kind) || !isPadKind(b.kind)) return false;
  if (a.kind == item_kind_t::pad && b.kind == item_kind_t::pad) return false;
  if (a.kind == item_kind_t::via && b.kind == item_kind_t::via && design.rules.stackedVias) return false;
  return !itemsSeparated(design, a, b);
}

bool crowds(const design_t& design, item_t& item, item_t& other) {
  if (!item.layers.meets(other.layers))
    return item.kind == item_kind_t::via && other.kind == item_kind_t::via && !design.rules.stackedVias &&
           boxesOverlapStrictly(item.box, other.box);
  return item.net() == other.net() ? crowdsOwnNet(design, item, other) : !itemsSeparated(design, item, other);
}

// Calls visit(item_t&) for what touches the item, until it returns true. An item may come more than once.
template <class Visitor>
bool forEachTouching(design_t& design, item_t& item, Visitor&& visit) {
  if (item.kind <= item_kind_t::power_plane) return false;
  if (item.kind == item_kind_t::pad) {
    const pad_definition_t* definition = asPad(item).definition;
    if (definition && definition->isBondTerminal) return false;
  }
  const bool isWire = isTrack(item.kind) && design.layers[item.layers.low].isBond();
  if (isWire && !trackLengthInRange(design, item) && visit(item)) return true;
  const coord_t clearance = itemPushClearance(design, item).lower;
  const box_t region{{item.box.ll.x - clearance, item.box.ll.y - clearance},
                     {item.box.ur.x + clearance, item.box.ur.y + clearance}};
  // Vias that may not be stacked are in each other's way on whatever layers they lie.
  const bool allLayers = item.kind == item_kind_t::via && !design.rules.stackedVias;
  return design.tree.visit(region, allLayers ? design.layers.range() : item.layers, [&](item_part_t& part) {
    item_t& other = *part.item;
    // Records that are not drawn only tell the router where a shape lies.
    if (!part.displayUnit || &other == &item || !itemsInteract(item, other)) return false;
    if (!boxesOverlapStrictly(part.box, region)) return false;
    return crowds(design, item, other) && visit(other);
  });
}

}  // namespace

std::vector<item_t*> findTouchingItems(design_t& design, item_t& item) {
  std::vector<item_t*> found;
  forEachTouching(design, item, [&](item_t& other) {
    if (std::ranges::find(found, &other) == found.end()) found.push_back(&other);
    return false;
  });
  return found;
}

bool itemUntouched(design_t& design, item_t& item) {
  return !forEachTouching(design, item, [](item_t&) { return true; });
}

}  // namespace kavit
