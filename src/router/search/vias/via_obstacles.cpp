#include "router/search/vias/via_obstacles.h"

#include <optional>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "router/search/crossing_prices.h"
#include "router/search/search.h"
#include "router/search/search_node.h"
#include "router/search/vias/via_areas.h"

namespace kavit {

namespace {

// Records that take a part of the centres away: so many are too many, and so many may remain.
constexpr int CROWD = 100, CALM = 75;
// Stretches of that many vias are not divided.
constexpr int LEAST_VIAS = 10;

bool mayStayInConflict(const search_t& search, const item_t& item) {
  if (!search.design.options.errors || search.costs.viaErrorPercent <= 0) return false;
  const bool loose = item.fixState == fix_state_t::unfixed || item.fixState == fix_state_t::preroute;
  return loose && item.group->state == group_state_t::idle && item.net()->fixState == net_fix_t::free;
}

// Everything within this box can be too close to a via whose centre is one of these.
box_t reachAround(const search_t& search, const via_extents_t& vias, const box_t& centres) {
  coord_t clearance = vias.clearance;
  for (int layer = vias.layers.low; layer <= vias.layers.high; ++layer)
    if (search.design.layers[layer].present)
      clearance = std::max(
          clearance, itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, layer));
  const box_t pads{{centres.ll.x + vias.largest.ll.x, centres.ll.y + vias.largest.ll.y},
                   {centres.ur.x + vias.largest.ur.x, centres.ur.y + vias.largest.ur.y}};
  const box_t tracks = grownBox(centres, search.current.maxWidth / 2);
  return grownBox({{std::min(pads.ll.x, tracks.ll.x), std::min(pads.ll.y, tracks.ll.y)},
                   {std::max(pads.ur.x, tracks.ur.x), std::max(pads.ur.y, tracks.ur.y)}},
                  clearance);
}

// The half from which the search gets on better; none when the centres are few already.
std::optional<box_t> betterHalf(search_t& search, search_marker_t& region, const via_extents_t& vias,
                                const box_t& centres) {
  const coord_t grid = std::max(search.design.rules.viaGrid, 1);
  const int64_t width = int64_t{vias.largest.ur.x} - vias.largest.ll.x,
                height = int64_t{vias.largest.ur.y} - vias.largest.ll.y;
  const coord_t stepsX = (centres.ur.x - centres.ll.x) / grid, stepsY = (centres.ur.y - centres.ll.y) / grid;
  const bool isSmall = int64_t{stepsX} * grid + width <= LEAST_VIAS * width &&
                       int64_t{stepsY} * grid + height <= LEAST_VIAS * height;
  if (isSmall || std::max(stepsX, stepsY) < 2) return std::nullopt;
  box_t first = centres, second = centres;
  if (stepsX >= stepsY) {
    first.ur.x = centres.ll.x + stepsX / 2 * grid;
    second.ll.x = first.ur.x + grid;
  } else {
    first.ur.y = centres.ll.y + stepsY / 2 * grid;
    second.ll.y = first.ur.y + grid;
  }
  return viaAreaCost(search, region, second) < viaAreaCost(search, region, first) ? second : first;
}

// The list that a record belongs to; null for what vias may ignore.
std::vector<item_part_t*>* listFor(const search_t& search, const item_part_t& part,
                                   via_surroundings_t& around) {
  if (!part.selfContained) return nullptr;
  const item_t& item = *part.item;
  const bool isOwn =
      item.group && item.group->state != group_state_t::idle;  // only the current net's are not
  const bool isOwnPad = isOwn && isPadKind(part.kind);
  if (search.relaxedObstacles && !isOwnPad && !itemBlocksRoute(search, part, item_kind_t::via) &&
      !itemBlocksRoute(search, part, item_kind_t::x_track))
    return nullptr;
  switch (part.kind) {
    case item_kind_t::power_plane:
      return isOwn ? &around.planes : nullptr;
    case item_kind_t::no_track_area:
      return part.layers == search.design.layers.range() ? &around.obstacles : &around.noTrackAreas;
    case item_kind_t::pad:
    case item_kind_t::bond_pad:
      return isOwn && search.design.options.viasUnderSmd && isSurfacePad(item) ? &around.own
                                                                               : &around.obstacles;
    case item_kind_t::copper:
      return isOwn ? &around.own : &around.obstacles;
    default:
      if (part.kind < item_kind_t::no_via_area) return nullptr;
      if (isTrack(part.kind) && isOwn) return isClosedToRoute(part) ? &around.obstacles : &around.own;
      if (isRouting(part.kind) && mayStayInConflict(search, item)) return &around.crossable;
      return &around.obstacles;
  }
}

// Vias keep their distance from the outline of a pad, not from the strips that it is held as. Own pads that
// vias may stand on are not meant.
item_part_t* wholePadOf(item_part_t& part) {
  if (part.kind != item_kind_t::pad || part.ownsShape || part.item->group->state != group_state_t::idle)
    return &part;
  item_part_t* whole = part.shapeOwner ? part.shapeOwner : part.item;
  return whole->shape && whole->shape->outline.size() > 1 ? whole : &part;
}

template <class Visitor>
void forEachList(via_surroundings_t& around, Visitor&& visit) {
  for (auto* list : {&around.obstacles, &around.crossable, &around.own, &around.noTrackAreas, &around.planes})
    visit(*list);
}

// Whether a record takes a part of the centres away. Where one takes all of them there is nothing to search.
bool isCrowding(const via_surroundings_t& around, const item_part_t& part) {
  return part.kind != item_kind_t::power_plane && !boxContains(part.box, around.centres);
}

// Drops what lies outside the window. Returns how many of the others take a part of the centres away.
int keepNear(via_surroundings_t& around, const box_t& window) {
  int count = 0;
  forEachList(around, [&](std::vector<item_part_t*>& list) {
    std::erase_if(list, [&](const item_part_t* part) { return !boxesOverlap(part->box, window); });
    for (const item_part_t* part : list) count += isCrowding(around, *part);
  });
  return count;
}

}  // namespace

bool isSurfacePad(const item_t& item) {
  const pad_item_t& pad = asPad(item);
  return pad.layers.low == pad.layers.high && pad.definition && pad.definition->record &&
         pad.definition->record->drill == 0;
}

void collectViaSurroundings(search_t& search, search_marker_t& region, const via_extents_t& vias,
                            const box_t& centres, via_surroundings_t& around, bool mayShrink) {
  around.centres = centres;
  bool isComplete = false;
  while (!isComplete) {
    forEachList(around, [](auto& list) { list.clear(); });
    int count = 0;
    const box_t window = reachAround(search, vias, around.centres);
    isComplete = !search.design.tree.visit(window, search.design.layers.range(), [&](item_part_t& part) {
      std::vector<item_part_t*>* list = listFor(search, part, around);
      if (!list) return false;
      item_part_t* record = wholePadOf(part);
      if (record == &part || std::ranges::find(*list, record) == list->end()) list->push_back(record);
      count += isCrowding(around, part);
      return mayShrink && count > CROWD;
    });
    while (!isComplete && count > CALM) {
      const std::optional<box_t> half = betterHalf(search, region, vias, around.centres);
      mayShrink = half.has_value();
      if (!mayShrink) break;
      around.centres = *half;
      count = keepNear(around, reachAround(search, vias, *half));
    }
  }
}

}  // namespace kavit
