// Which neighbours are closer to an item than the rules allow. Router and tools ask it for every item they
// try; the full check with its markers is built on it.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "design/records/pad_shapes.h"

namespace kavit {

// What one check takes into account besides the design's rules.
struct check_options_t {
  int factor = 1;         // multiplies the rules and the reach of the search
  bool sameNet = false;   // items of one net are checked against each other too
  bool offBoard = false;  // so are tracks that lie wholly beside the board, where components may be parked
};
// For tracks that are laid anew: parked components keep what they have, but no tool joins pins out there.
inline constexpr check_options_t NEW_ROUTING{.offBoard = true};

// Whether an item of this kind can be in conflict at all, and the neighbours of a shape that come into
// question.
bool takesPartInChecks(const item_part_t& part);
bool bondLengthIsWrong(const design_t& design, const item_t& track);
box_t clearanceRegion(const design_t& design, const item_part_t& shape, int factor);
// Whether a neighbour is measured against the shape, by kinds and nets.
bool itemsNeedCheck(design_t& design, item_t& neighbour, const item_part_t& shape,
                    const check_options_t& options);

// Calls visit(item_t& neighbour, item_part_t& shape) for everything that comes into question beside the part,
// in the order of the spatial tree, until it returns true; returns whether it did.
template <class Visitor>
bool forEachNeighbour(design_t& design, item_part_t& part, Visitor&& visit, const check_options_t& options) {
  const auto besideShape = [&](item_part_t& shape) {
    const box_t region = clearanceRegion(design, shape, options.factor);
    // An item with several shapes is met once for each.
    std::array<const item_t*, 8> met{};
    size_t count = 0;
    return design.tree.visit(region, shape.layers, [&](item_part_t& found) {
      item_t& neighbour = *found.item;
      // The outline stands for all that lies outside. Measuring it takes long, so only what is near a piece
      // of that has it measured.
      const bool isOutside = options.offBoard && neighbour.kind == item_kind_t::board_outline &&
                             (!found.master || found.selfContained);
      if (!(found.displayUnit || isOutside) || &neighbour == shape.item) return false;
      if (found.box.ll.x >= region.ur.x || region.ll.x >= found.box.ur.x || found.box.ll.y >= region.ur.y ||
          region.ll.y >= found.box.ur.y)
        return false;
      if (std::find(met.begin(), met.end(), &neighbour) != met.end()) return false;
      met[count++ % met.size()] = &neighbour;
      return itemsNeedCheck(design, neighbour, shape, options) && visit(neighbour, shape);
    });
  };
  if (part.master) return forEachShapePart(*part.item, besideShape);
  return besideShape(part);
}

// Pads and vias that have copper only where something connects get it under every track of their net, but for
// those on planes, and in its copper areas.
struct bare_pad_t {
  item_t* pad;
  int layer;
  bool atEnd;  // of the track
};
// Those that lack it under a track, or where the item is such a pad itself also in a copper area.
std::vector<bare_pad_t> padsToGetCopper(design_t& design, item_t& item);

// Calls visit(item_t& other) for every item in conflict with the record until it returns true; returns
// whether it did. The record may be an item on the board, one of its parts, or a trial item on the stack that
// was never added. The copper counts that pads get where a track runs over them.
template <class Visitor>
bool forEachConflict(design_t& design, item_part_t& part, Visitor&& visit,
                     const check_options_t& options = {}) {
  if (!takesPartInChecks(part)) return false;
  if (isTrack(part.kind) && bondLengthIsWrong(design, *part.item) && visit(*part.item)) return true;
  const auto meetsNeighbour = [&](item_part_t& copper) {
    return forEachNeighbour(
        design, copper,
        [&](item_t& neighbour, item_part_t& shape) {
          return !itemsSeparated(design, shape, neighbour, options.factor, !options.offBoard) &&
                 visit(neighbour);
        },
        options);
  };
  if (meetsNeighbour(part)) return true;
  if (!part.master) return false;
  return std::ranges::any_of(padsToGetCopper(design, *part.item), [&](const bare_pad_t& bare) {
    // Whoever lets a track end on a pad sees to its copper; a via may come to where one has ended before.
    if (bare.atEnd && isTrack(part.kind)) return false;
    std::optional<pad_item_t> copper = missingLayerCopper(design, *bare.pad, bare.layer);
    return copper && meetsNeighbour(*copper);
  });
}

// Stops at the first conflict.
bool itemIsClear(design_t& design, item_part_t& part, const check_options_t& options = {});
bool itemsAreClear(design_t& design, const std::vector<item_t*>& items, const check_options_t& options = {});
// Only conflicts with fixed or held items count.
bool itemClearOfFixed(design_t& design, item_part_t& part);
// Only conflicts with fixed, held or pre-routed items that belong to no net and are neither pads nor vias.
bool itemClearOfFixedUnassigned(design_t& design, item_part_t& part);

// Everything about every conflict, with required and actual distances layer by layer.
std::vector<separation_t> checkItem(design_t& design, item_part_t& part, const check_options_t& options = {});

// A track that is only tried: its copper, width and net, nothing on the board.
track_item_t trialTrack(design_t& design, net_t& net, const edge_t& edge, coord_t width, int layer);

}  // namespace kavit
