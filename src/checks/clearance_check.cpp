/*
 * Finds the neighbours that are too close to an item, either as a yes or no or as a list of
 * measured conflicts. The templates in the header search the spatial tree within clearanceRegion
 * and drop pairs by itemsNeedCheck; the yes or no functions here differ in the conflicts they let
 * count. Those also try the copper that padsToGetCopper foresees, whereas checkItem measures just
 * the item's own shapes.
 */
#include "checks/clearance_check.h"

#include "checks/same_net_rules.h"
#include "design/connectivity/contact_tests.h"
#include "design/items/create_item.h"
#include "design/items/wire_bonds.h"
#include "geometry/nearest_point.h"

namespace kavit {

// Relies on the order of item_kind_t: power_plane and the kinds before it are left out, so a new
// kind's position decides whether it is checked. A pad without a definition takes part.
bool takesPartInChecks(const item_part_t& part) {
  if (part.kind <= item_kind_t::power_plane) return false;
  if (part.kind != item_kind_t::pad) return true;
  const pad_definition_t* definition = asPad(*part.item).definition;
  return !definition || !definition->isBondTerminal;
}

// Reads the layer span as that of a track, so callers ask isTrack first.
bool bondLengthIsWrong(const design_t& design, const item_t& track) {
  return design.layers[track.layers.low].isBond() && !trackLengthInRange(design, track);
}

// With a lower clearance of 10 and a factor of 2, a box from 0 to 100 grows to -20 to 120. The
// factor must be the one used for measuring, or neighbours within reach would not be found.
box_t clearanceRegion(const design_t& design, const item_part_t& shape, int factor) {
  const coord_t reach = itemPushClearance(design, shape).lower * factor;
  return {{shape.box.ll.x - reach, shape.box.ll.y - reach}, {shape.box.ur.x + reach, shape.box.ur.y + reach}};
}

bool itemsNeedCheck(design_t& design, item_t& neighbour, const item_part_t& shape,
                    const check_options_t& options) {
  if (!itemsInteract(shape, neighbour)) return false;
  const net_t *ours = shape.item->net(), *theirs = neighbour.net();
  if (ours != theirs) return true;
  // Sharing no net, or the unassigned one, does not make two items connected, so such a pair still
  // counts if either is a pad.
  if (!ours || ours->isUnassigned())
    return shape.kind == item_kind_t::pad || neighbour.kind == item_kind_t::pad;
  return options.sameNet && sameNetPairNeedsCheck(design, neighbour, *shape.item);
}

std::vector<bare_pad_t> padsToGetCopper(design_t& design, item_t& item) {
  std::vector<bare_pad_t> pads;
  const bool isTrackItem = isTrack(item.kind);
  if (design.rules.unconnectedPads == 0 && design.rules.unconnectedVias == 0) return pads;
  if (!isTrackItem && !item.perLayerParts) return pads;
  // A pad can get copper only from what covers its reference point, so a search at that point is
  // enough.
  const box_t place = isTrackItem ? item.box : box_t{referencePoint(item), referencePoint(item)};
  const auto note = [&](item_t& pad, const item_t& copper) {
    const int layer = copper.layers.low;
    const point_t at = referencePoint(pad);
    if (!layerPartNeeded(design, pad, layer)) return;
    if (!isTrack(copper.kind)) {
      if (pointInCopper(at, copper)) pads.push_back({&pad, layer, false});
    } else if (const edge_t& edge = asTrack(copper).edge; pointOnEdge(at, edge)) {
      // Only an exact match with an end counts as one; forEachConflict then skips the pad if the
      // item is a track.
      pads.push_back({&pad, layer, at == edge.start || at == edge.end});
    }
  };
  design.tree.visit(place, item.layers, [&](item_part_t& part) {
    item_t& other = *part.item;
    if (other.net() != item.net()) return false;
    if (isTrackItem && isPadKind(other.kind)) note(other, item);
    if (!isTrackItem && (isTrack(other.kind) || other.kind == item_kind_t::copper)) note(item, other);
    return false;
  });
  return pads;
}

bool itemIsClear(design_t& design, item_part_t& part, const check_options_t& options) {
  return !forEachConflict(
      design, part, [](item_t&) { return true; }, options);
}

// An empty list is clear. Trial items that are not in the tree are not checked against each other.
bool itemsAreClear(design_t& design, const std::vector<item_t*>& items, const check_options_t& options) {
  return std::ranges::all_of(items, [&](item_t* item) { return itemIsClear(design, *item, options); });
}

// The filter returns false for loose items, which lets the search go on to the next conflict.
bool itemClearOfFixed(design_t& design, item_part_t& part) {
  return !forEachConflict(design, part, [](item_t& other) { return isFixedOrHeld(other); });
}

bool itemClearOfFixedUnassigned(design_t& design, item_part_t& part) {
  return !forEachConflict(design, part, [](item_t& other) {
    return other.fixState != fix_state_t::unfixed && !isPadKind(other.kind) &&
           (!other.net() || other.net()->isUnassigned());
  });
}

std::vector<separation_t> checkItem(design_t& design, item_part_t& part, const check_options_t& options) {
  std::vector<separation_t> conflicts;
  if (!takesPartInChecks(part)) return conflicts;
  if (isTrack(part.kind) && bondLengthIsWrong(design, *part.item)) {
    separation_t& wire = conflicts.emplace_back();
    // The wire is entered as its own opposite, so bondLength has to be looked at before other is
    // taken for a neighbour.
    wire.other = part.item;
    wire.bondLength = true;
  }
  forEachNeighbour(
      design, part,
      [&](item_t& neighbour, item_part_t& shape) {
        // Returning false keeps the search going. A neighbour may be entered once for each shape
        // of the item.
        if (itemsSeparated(design, shape, neighbour, options.factor, !options.offBoard)) return false;
        measureSeparation(design, shape, neighbour, conflicts.emplace_back(), options.factor);
        return false;
      },
      options);
  return conflicts;
}

track_item_t trialTrack(design_t&, net_t& net, const edge_t& edge, coord_t width, int layer) {
  return looseTrack(edge, width, spanOf(layer, layer), net.groups);
}

}  // namespace kavit
