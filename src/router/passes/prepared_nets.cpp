#include "router/passes/prepared_nets.h"

#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

#include "checks/clearance_check.h"
#include "checks/short_cuts.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/dangling_routing.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/ratsnest/connections.h"
#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/edge_distance.h"
#include "router/passes/clean_ways.h"
#include "router/passes/connection_counts.h"
#include "router/passes/rip_up.h"
#include "router/router.h"
#include "router/search/regions/grid_rect_set.h"

namespace kavit {

namespace {

coord_t widestTrack(const design_t& design, const net_t& net) {
  coord_t widest = 0;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    if (design.layers[layer].carriesNets())
      widest = std::max(widest, netTrackWidth(design, net, layer, design.options.widthType));
  return widest;
}

// Whether the current routing area leaves no place on a power plane where a track of its net could join it.
bool planeIsOutOfReach(const design_t& design, const item_t& item) {
  if (!design.routingArea || item.kind != item_kind_t::power_plane) return false;
  const std::optional<box_t> box = itemTargetBox(item);
  if (!box) return false;
  const box_t track = boxAround({0, 0}, (widestTrack(design, *item.net()) + 1) / 2);
  grid_rect_set_t places;
  places.reset(design.rules.trackGrid);
  places.add(placesInRoom(track, *box));
  // The area's own rectangles are what lies outside it, the same ones on every layer.
  for (const item_part_t* part : design.routingArea->parts)
    if (part->selfContained && !part->ownsShape && part->layers.contains(design.layers.first))
      places.subtract(placesOnObstacle(track, part->box));
  return places.empty();
}

// Smoothing would take the narrower one for the way, and leave the wide one out.
bool coversFixedTrack(const design_t& design, const item_t& track) {
  return design.tree.visit(track.box, track.layers, [&](const item_part_t& part) {
    const item_t& other = *part.item;
    box_t both = track.box;
    extendBoxByBox(other.box, both);
    return isTrack(other.kind) && other.net() == track.net() && other.fixState == fix_state_t::fixed &&
           asTrack(other).width < asTrack(track).width && both == track.box;
  });
}

// Smoothing would lay all of the net with one of them.
bool hasWidthsOnPurpose(const design_t& design, const net_t& net) {
  std::unordered_set<coord_t> widths;
  bool isWide = false;
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind) || isWireBond(design, *item)) continue;
    widths.insert(asTrack(*item).width);
    isWide |= item->fixState != fix_state_t::fixed && isWideOnPurpose(design, *item);
  }
  return isWide && widths.size() > 1;
}

// A hole that came later, say, takes more than a quarter of the track's width. Its round ends may reach over
// an edge that it leads up to.
bool isSawnThrough(const track_item_t& track, const area_item_t& board) {
  const auto isCut = [&](coord_t aside) {
    const edge_t line = offsetEdge(track.edge, aside);
    const auto crosses = [&](const edge_t& side) { return centreLineDistance(line, side).distance == 0; };
    const auto isCrossed = [&](const outline_t& outline) { return std::ranges::any_of(outline, crosses); };
    return std::ranges::any_of(board.outline, isCrossed) || std::ranges::any_of(board.holes, isCrossed) ||
           !pointInCopper(line.start, board);
  };
  return isCut(0) || isCut(track.width / 4) || isCut(-track.width / 4);
}

// A wide track that is only too close to the edge of the board, which minds a narrow one there no less.
bool liesAtEdgeOnPurpose(design_t& design, item_t& track) {
  if (!isWideOnPurpose(design, track)) return false;
  bool isAtEdge = false;
  forEachConflict(design, track, [&](const item_t& other) {
    isAtEdge = other.kind == item_kind_t::board_outline && !isSawnThrough(asTrack(track), asArea(other));
    return !isAtEdge;
  });
  return isAtEdge;
}

// A track that stays would end in the void.
bool endsLastingTrack(design_t& design, const item_t& via) {
  return forEachContact(via, [&](item_t& other, contact_side_t) {
    return isTrack(other.kind) &&
           (other.fixState == fix_state_t::fixed || !other.selected || liesAtEdgeOnPurpose(design, other));
  });
}

bool standsInArea(const design_t& design, const item_t& via, int layer) {
  return design.tree.visit(via.box, spanOf(layer, layer), [&](const item_part_t& part) {
    return isCopperArea(part.kind) && part.item->net() == via.net() && copperTouches(via, part);
  });
}

// Tracks lead from it to a pin or another area, over other vias perhaps. It goes with them when they are laid
// anew. Those in an area where it stands itself do not need it.
bool belongsToWay(const design_t& design, const item_t& via) {
  std::vector<const item_t*> way{&via};
  std::unordered_set<const item_t*> seen{&via};
  for (size_t i = 0; i < way.size(); ++i) {
    const bool isVia = way[i]->kind == item_kind_t::via;
    const auto endsWay = [&](const item_t& other, contact_side_t) {
      const bool isPin = isPadKind(other.kind) && other.kind != item_kind_t::via;
      if (i == 0 && isTrack(other.kind) && standsInArea(design, via, other.layers.low)) return false;
      const bool goesOn = isTrack(other.kind) || (isPointItem(other.kind) && !isPin);
      if (goesOn && seen.insert(&other).second) way.push_back(&other);
      return isPin || (isCopperArea(other.kind) && !isVia);
    };
    if (forEachContact(*way[i], endsWay)) return true;
  }
  return false;
}

// No way needs it: it is there for heat or return currents. Where vias may lie in pads, most of these were
// laid by a run before, and may still move for others.
bool isThereOnPurpose(const router_t& router, item_t& via) {
  design_t& design = router.design;
  const bool mayMove = design.options.viasUnderSmd && !design.options.smoothing;
  if (mayMove || !tiesLayersTogether(design, via) || !itemIsClear(design, via)) return false;
  const std::pair<const net_t*, point_t> place(via.net(), referencePoint(via));
  return std::ranges::find(router.lastingVias, place) != router.lastingVias.end() ||
         standsInPad(design, via) || !belongsToWay(design, via);
}

bool joinsCopperAreas(design_t& design, item_t& via) {
  layer_span_t common = via.layers;
  const bool areApart = design.tree.visit(via.box, via.layers, [&](const item_part_t& part) {
    const bool isArea = part.kind == item_kind_t::copper && part.item->net() == via.net();
    if (isArea && copperTouches(via, part)) common = common.clippedTo(part.layers);
    return common.empty();
  });
  return areApart && itemIsClear(design, via);
}

bool mustStay(const router_t& router, item_t& item) {
  design_t& design = router.design;
  if (!item.selected) return true;
  if (item.kind == item_kind_t::connection) return design.options.smoothing;
  // What the run cannot lay anew would only go, where a new way beside it has made it a loop.
  if (isTrack(item.kind))
    return !design.layers[item.layers.low].active || liesAtEdgeOnPurpose(design, item) ||
           (design.options.smoothing && (!itemWithinArea(design, item) || coversFixedTrack(design, item)));
  // One at the border of the routing area could be pushed out of it, where the run sees no conflicts.
  return item.kind == item_kind_t::via &&
         (!itemWithinArea(design, item) || !contactsOnActiveLayers(design, item) ||
          endsLastingTrack(design, item) || isThereOnPurpose(router, item));
}

// A pad's own shape says again whether it holds copper; planes come back into reach.
void resetReach(item_t& item) {
  setHoldsCopper(item, !item.ownsShape || !item.shape || item.shape->hasCopper);
}

}  // namespace

void noteLastingVias(router_t& router, const std::vector<net_t*>& nets, bool betweenAreas) {
  std::vector<std::pair<const net_t*, point_t>> found;
  for (const net_t* net : nets)
    for (item_t* item : itemsOf(*net))
      if (item->kind == item_kind_t::via &&
          (isThereOnPurpose(router, *item) || (betweenAreas && joinsCopperAreas(router.design, *item))))
        found.emplace_back(net, referencePoint(*item));
  router.lastingVias = std::move(found);
}

void dropIdleVias(design_t& design, net_t& net) {
  if (!net.connections.empty()) return;
  std::vector<item_t*> idle = itemsOf(net);
  std::erase_if(idle, [&](item_t* item) {
    return item->kind != item_kind_t::via || item->fixState != fix_state_t::held || !item->selected ||
           !itemWithinArea(design, *item) || !contactsOnActiveLayers(design, *item) ||
           !endsLastingTrack(design, *item) || contactLayers(design, *item).count > 1 ||
           tiesLayersTogether(design, *item, true);
  });
  if (idle.empty()) return;
  tellNetChanging(design, net);
  for (item_t* via : idle) setObjectFixState(design, *via, fix_state_t::unfixed);
  stripDanglingAmong(design, idle, dangling_mode_t::openEnds);
}

prepared_nets_t::prepared_nets_t(router_t& router, const std::vector<net_t*>& nets)
    : router_(router), nets_(nets) {
  for (net_t* net : nets_) prepare(*net);
  // Pushes must not part others.
  for (const auto& net : router.design.nets)
    if (std::ranges::find(nets_, net.get()) == nets_.end()) holdLooseJoints(router.design, *net, held_);
  router_.pass.withheld = &withheld_;
}

void prepared_nets_t::prepare(net_t& net) {
  design_t& design = router_.design;
  const std::vector<item_t*> items = itemsOf(net);
  // Smoothing would take loose joints for loose ends.
  const bool keepsAll =
      design.options.smoothing && (hasWidthsOnPurpose(design, net) || !findLooseJoints(design, net).empty());
  std::unordered_set<const item_t*> cleanWays;
  if (!keepsAll)
    cleanWays = cleanWaysBesideConflicts(
        design, net, [&](item_t& item) { return isOutOfReach(design, item) || mustStay(router_, item); });
  const auto stays = [&](item_t* item) {
    return !isFixedOrHeld(*item) && (keepsAll || cleanWays.contains(item) || mustStay(router_, *item));
  };
  // Undo must not bring copper back as held, unless it was, and what was held before ends as unfixed.
  const auto isFreed = [&](item_t* item) {
    return item->kind != item_kind_t::junction && item->kind != item_kind_t::connection &&
           (item->fixState == fix_state_t::held || stays(item));
  };
  if (std::ranges::any_of(items, isFreed)) tellNetChanging(design, net);
  withheld_.note(net, !design.options.smoothing);
  for (item_t* item : items) {
    if (item->kind == item_kind_t::junction) continue;
    held_.holdWireBondItem(design, *item);
    if (stays(item)) {
      if (item->fixState == fix_state_t::preroute) loaded_.push_back(design.store.handle(item));
      setObjectFixState(router_.design, *item, fix_state_t::held);
    }
    if (item->kind == item_kind_t::connection)
      setAttempt(*item, attempt_t::open);
    else if (!isOutOfReach(*item) && planeIsOutOfReach(design, *item))
      setOutOfReach(*item);
  }
  holdNarrowEnds(design, net);
  if (design.options.smoothing) noteWidths(net);
  if (!net.ordered) return;
  ++router_.pass.netsWithPinOrder;
  refreshNetConnections(design, net);
}

// Nobody has to narrow what was widened: each layer has its own full width, or all have the one that somebody
// has chosen.
void prepared_nets_t::noteWidths(const net_t& net) {
  const design_t& design = router_.design;
  coord_t widest = 0;
  bool isOnPurpose = false;
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind) || isFixedOrHeld(*item)) continue;
    const coord_t width = asTrack(*item).width;
    if (width <= netTrackWidth(design, net, item->layers.low, design.options.widthType)) continue;
    widest = std::max(widest, width);
    isOnPurpose |= isWideOnPurpose(design, *item);
  }
  if (widest == 0) return;
  layer_widths_t& widths = router_.pass.fullWidths[&net];
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer) {
    const coord_t full = netTrackWidth(design, net, layer, width_type_t::unnecked);
    widths[static_cast<size_t>(layer)] = isOnPurpose ? widest : std::min(widest, full);
  }
}

void prepared_nets_t::holdOutOfReach() {
  design_t& design = router_.design;
  const auto staysForGood = [&](item_t& item) {
    const bool isVia = item.kind == item_kind_t::via;
    return (isVia || isTrack(item.kind)) &&
           (!itemInRoutingArea(design, item) || (isVia && !contactsOnActiveLayers(design, item)));
  };
  for (const auto& net : design.nets)
    for (item_t* item : itemsOf(*net))
      if (staysForGood(*item)) held_.hold(design, *item);
}

prepared_nets_t::~prepared_nets_t() {
  router_.pass.withheld = nullptr;
  // A run without work leaves everything as it was.
  if (router_.pass.passNumber == 0)
    for (const item_handle_t handle : loaded_)
      if (item_t* item = router_.design.store.find(handle))
        setObjectFixState(router_.design, *item, fix_state_t::preroute);
  for (const net_t* net : nets_)
    for (item_t* item : itemsOf(*net)) {
      if (item->fixState == fix_state_t::held) setObjectFixState(router_.design, *item, fix_state_t::unfixed);
      resetReach(*item);
    }
}

}  // namespace kavit
