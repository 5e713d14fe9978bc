/*
 * Turns a stretch of via centres into search nodes on the layers that a via type reaches. The
 * constructor gathers the keep-outs for passing through and for leaving the region's layer,
 * offerAll cuts them from the centres, and offerAt takes the remaining places to offerOn for the
 * layers of the type. There the net's own copper, its planes or free space become nodes, priced in
 * nodeAt. Rectangles and keep-outs lie in buffers of the search that each new via_sites_t clears,
 * so two of them must not be in use at the same time.
 */
#include "router/search/vias/via_sites.h"

#include <span>

#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/records/pad_shapes.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/crossing_prices.h"
#include "router/search/entry_costs.h"
#include "router/search/move_costs.h"
#include "router/search/node_store.h"
#include "router/search/regions/rectangles.h"
#include "router/search/regions/region_exits.h"
#include "router/search/search.h"
#include "router/search/targets.h"

namespace kavit {

namespace {

// A way that ends in a via is a little worse than one that does not, and a via to a target the better one.
constexpr int32_t SPACE_SURCHARGE = 20, TARGET_SURCHARGE = 10;

// The lists of own copper and planes take in groups in any state but idle. Only pending ones are
// goals for a via.
bool isPending(const item_part_t& part) {
  return part.item->group->state == group_state_t::pending;
}

void subtractAll(grid_rect_set_t& sites, std::span<const box_t> boxes) {
  for (const box_t& box : boxes) sites.subtract(box);
}

// Whether the search got to the node's layer there without a via, or through a cheaper one.
bool viaSiteAlreadyReached(search_t& search, const search_node_t& node) {
  if (search.costs.alongLayersOnly()) return false;
  const coord_t grid = search.design.rules.trackGrid, half = search.current.halfWidth[node.layer];
  return search.store->markers.tree().visit(
      node.box, spanOf(node.layer, node.layer), [&](item_part_t& marker) {
        // An overlap counts only if a track of this layer fits into it. At equal cost the way that
        // is already there wins, which keeps equal nodes out of the open list.
        const box_t common = boxOverlap(marker.box, node.box);
        if (!rectFitsGrid(common, ALL_SIDES, grid, half)) return false;
        const auto entry = seedReachCost(search, marker, common, node.layer);
        return entry && entry->cost <= node.cost;
      });
}

// While the search keeps to the direction of each layer, a via on a layer that runs along x can be
// left only to the left and right.
int openSides(const search_t& search, int layer) {
  const layer_info_t& info = search.design.layers[layer];
  if (!search.costs.alongLayersOnly()) return ALL_SIDES;
  return info.runsAlongX() ? LEFT_RIGHT : info.runsAlongY() ? BOTTOM_TOP : ALL_SIDES;
}

}  // namespace

via_sites_t::via_sites_t(search_t& search, search_marker_t& region, const via_type_t& type,
                         const via_surroundings_t& around, layer_span_t skipped, via_crossing_t crossing)
    : search_(search),
      scratch_(search.expansion.vias),
      region_(region),
      type_(type),
      around_(around),
      skipped_(skipped),
      layer_(region.layers.low),
      crossing_(crossing) {
  // Only the first seed counts. Its target box goes along with the cuts made for the net's own
  // copper and for the corners of the region.
  for (const search_node_t* node : region.nodes) {
    if (!isSeed(node->kind)) continue;
    start_ = itemTargetBox(*node->origin).value_or(box_t{});
    break;
  }
  scratch_.passing.clear();
  scratch_.leaving.clear();
  scratch_.reached.clear();
  // A via built layer by layer may end on any layer, so at first it needs room only beside the
  // region, and offerLayerByLayer adds the others one at a time. Other types need room on their
  // whole span wherever they are left.
  addKeepOutsOn(type.layerByLayer ? spanOf(layer_, layer_) : type.layers, via_use_t::passes,
                scratch_.passing);
  // The track that leads to the via ends on the region's layer, which can ask for more room than
  // passing through it.
  if (needsRoomFor(via_use_t::endsTrack, layer_))
    addKeepOutsOn(spanOf(layer_, layer_), via_use_t::endsTrack, scratch_.leaving);
}

// --- Room ---

bool via_sites_t::needsRoomFor(via_use_t use, int layer) const {
  if (needsMoreRoom(search_, type_, layer, use)) return true;
  return use == via_use_t::endsTrack &&
         std::ranges::any_of(around_.noTrackAreas,
                             [layer](const item_part_t* area) { return area->layers.contains(layer); });
}

void via_sites_t::addKeepOutsOn(layer_span_t layers, via_use_t use,
                                via_scratch_t::keep_outs_t& keepOuts) const {
  // For a passing via, records that share no layer with it are handed on too, because addKeepOuts
  // may have to keep the holes of such vias apart. The boxes are appended, so callers clear the
  // lists first.
  const auto addAll = [&](const std::vector<item_part_t*>& parts, std::vector<box_t>& boxes) {
    for (const item_part_t* part : parts)
      if (use == via_use_t::passes || part->layers.meets(layers))
        addKeepOuts(search_, type_, layers, use, *part, boxes);
  };
  addAll(around_.obstacles, keepOuts.others);
  if (crossing_ == via_crossing_t::never) addAll(around_.crossable, keepOuts.others);
  if (use == via_use_t::endsTrack) addAll(around_.noTrackAreas, keepOuts.others);
  // Where conflicts are settled later, vias may crowd the net's own copper.
  const tool_options_t& options = search_.design.options;
  if (!options.errors && !options.pushing) addAll(around_.own, keepOuts.own);
}

void via_sites_t::cut(grid_rect_set_t& sites, const via_scratch_t::keep_outs_t& keepOuts) const {
  subtractAll(sites, keepOuts.others);
  for (const box_t& box : keepOuts.own) sites.subtract(box, start_);
}

// In the corners of a region a via may have room while the track that should lead to it has none. Between
// round pads it has.
void via_sites_t::cutCorners(grid_rect_set_t& sites) const {
  const coord_t half = search_.current.halfWidth[static_cast<size_t>(layer_)];
  // A track no wider than the room the via has to itself needs no look at the corners.
  if (2 * half <= leastTrackReach(search_, type_, layer_)) return;
  const box_t& box = region_.box;
  for (const point_t corner : {box.ll, point_t{box.ur.x, box.ll.y}, box.ur, point_t{box.ll.x, box.ur.y}})
    if (!trackReachesCorner(sites, corner, half)) sites.subtract(boxAround(corner, half), start_);
}

bool via_sites_t::trackReachesCorner(const grid_rect_set_t& sites, point_t corner, coord_t half) const {
  const box_t& box = region_.box;
  // The centre line of a track in the corner: with the lower left corner at (0, 0) and a half
  // width of 50 it starts at (50, 50).
  const point_t inside{corner.x == box.ll.x ? corner.x + half : corner.x - half,
                       corner.y == box.ll.y ? corner.y + half : corner.y - half};
  const auto site = std::ranges::find_if(sites.rects(), [&](const grid_rect_t& rect) {
    return boxesOverlapStrictly(rect.box, boxAround(corner, half));
  });
  // Without a site near the corner the answer is no, which does no harm: the cut that follows
  // finds nothing there to take away.
  return site != sites.rects().end() &&
         tempTrackIsClear(search_, inside, clampedPoint(corner, site->box), layer_);
}

// --- Sites ---

int via_sites_t::offerAll() {
  grid_rect_set_t& sites = scratch_.free;
  sites.reset(search_.design.rules.viaGrid);
  sites.add(around_.centres);
  keepRoom(sites);
  return offerAt(sites);
}

// The corners come last, because their test looks at the sites that the keep-outs have left.
void via_sites_t::keepRoom(grid_rect_set_t& places) const {
  cut(places, scratch_.passing);
  cut(places, scratch_.leaving);
  cutCorners(places);
}

int via_sites_t::offerAt(const grid_rect_set_t& places) {
  // Both directions start from the same places beside the region, so obstacles above it take
  // nothing from the layers below.
  if (type_.layerByLayer) return offerLayerByLayer(places, -1) + offerLayerByLayer(places, 1);
  int found = 0;
  for (int layer = type_.layers.low; layer <= type_.layers.high; ++layer) found += offerOn(layer, places);
  return found;
}

// Each layer takes away some of the sites that the one before left. The net's own copper counts only beside
// the region: on the other layers the via joins it.
int via_sites_t::offerLayerByLayer(const grid_rect_set_t& places, int step) {
  via_scratch_t::keep_outs_t& passing = scratch_.passing;
  // The sizes mark where the region's own keep-outs end. Everything behind them belongs to this
  // direction and is dropped at the end, so that the other one does not inherit it.
  const size_t others = passing.others.size(), own = passing.own.size();
  grid_rect_set_t& sites = scratch_.onWay;
  sites = places;
  int found = 0;
  for (int layer = layer_ + step; type_.layers.contains(layer); layer += step) {
    if (!search_.design.layers[layer].present || search_.design.layers[layer].isBond()) continue;
    const size_t before = passing.others.size();
    addKeepOutsOn(spanOf(layer, layer), via_use_t::passes, passing);
    passing.own.resize(own);
    // Earlier boxes are already cut from these sites, so only the new ones are subtracted. They
    // stay in the list all the same, since offerOnTargets starts from the full centres and needs
    // all of them.
    subtractAll(sites, std::span(passing.others).subspan(before));
    found += offerOn(layer, sites);
  }
  passing.others.resize(others);
  return found;
}

bool via_sites_t::reaches(int layer) const {
  // The via starts on the region's own layer, and skipped layers have been offered by an earlier
  // span.
  if (layer == layer_ || skipped_.contains(layer) || !search_.design.layers[layer].carriesNets())
    return false;
  // Where the padstack has no copper, nothing can join the via.
  return shapeGroupOnLayer(padstackShapesAt(search_.design, *type_.definition, 0, 0, false, false), layer);
}

int via_sites_t::offerOn(int layer, const grid_rect_set_t& sites) {
  if (!reaches(layer)) return 0;
  // Targets are tried even when no free site is left: the net's own copper may have cut away the
  // very places where a via can land on it.
  int found = crossing_ == via_crossing_t::never ? offerOnTargets(layer) : 0;
  const bool isPlane = search_.design.layers[layer].isPlane();
  // Without a track width no track can go on from here, so only the targets count.
  if (!isPlane && search_.current.halfWidth[static_cast<size_t>(layer)] == 0) return found;

  const via_use_t use = isPlane ? via_use_t::joined : via_use_t::endsTrack;
  grid_rect_set_t& here = scratch_.onLayer;
  // A copy, because what this layer's tracks or planes take away must not be missing on the next
  // layer.
  here = sites;
  if (!here.empty() && needsRoomFor(use, layer)) {
    scratch_.arriving.clear();
    addKeepOutsOn(spanOf(layer, layer), use, scratch_.arriving);
    cut(here, scratch_.arriving);
  }
  if (isPlane) return found + offerOnPlanes(layer, here);

  // Between places that are nearer to each other than a via is wide nothing has room: the search gets from
  // one to the other without a node of its own.
  const box_t& pad = type_.padBox[static_cast<size_t>(layer)];
  here.thinOut(pad.ur.x - pad.ll.x);
  const std::vector<grid_rect_t>& free = here.rects();
  for (size_t i = 0; i < free.size(); ++i) offerSpace(layer, free[i], entryTo(i, free[i].box));
  // Counts the places with room, whether or not a node was pushed for them.
  return found + static_cast<int>(free.size());
}

int via_sites_t::offerOnPlanes(int layer, const grid_rect_set_t& sites) {
  int found = 0;
  for (item_part_t* plane : around_.planes) {
    if (!isPending(*plane) || !takesRouteEnds(*plane) || !plane->layers.contains(layer)) continue;
    grid_rect_set_t& landing = scratch_.landing;
    landing.reset(search_.design.rules.viaGrid);
    // The conflict level and price of a site go along to the part of it that lies within the
    // plane.
    for (const grid_rect_t& site : sites.rects())
      landing.add(boxOverlap(site.box, plane->box), site.level, site.price);
    for (const grid_rect_t& site : landing.rects()) offerLanding(layer, site, *plane, 0);
    found += static_cast<int>(landing.rects().size());
  }
  return found;
}

// Right on the centre lines of tracks, in copper areas, on surface-mount pads.
int via_sites_t::offerOnTargets(int layer) {
  bool prepared = false;
  int found = 0;
  for (item_part_t* part : around_.own) {
    if (!isPending(*part) || !part->layers.contains(layer) || entrySides(*part) == 0) continue;
    const std::optional<box_t> joint = itemTargetBox(*part);
    if (!joint) continue;
    grid_rect_set_t& landing = scratch_.landing;
    landing.reset(search_.design.rules.viaGrid);
    // Starts from all centres instead of the free sites, from which the net's own copper may have
    // been cut.
    landing.add(boxOverlap(*joint, around_.centres));
    if (landing.empty()) continue;
    // The extra keep-outs are the same for every target on the layer, so they are worked out once,
    // when the first one has centres in reach.
    if (!prepared) {
      scratch_.arriving.clear();
      if (needsRoomFor(via_use_t::joined, layer))
        addKeepOutsOn(spanOf(layer, layer), via_use_t::joined, scratch_.arriving);
      prepared = true;
    }
    // Only the keep-outs of others are cut here. Those of the net's own copper would take away the
    // target itself.
    for (const auto* keepOuts : {&scratch_.passing, &scratch_.leaving, &scratch_.arriving})
      subtractAll(landing, keepOuts->others);
    cutCorners(landing);
    for (const grid_rect_t& site : landing.rects()) offerLanding(layer, site, *part, TARGET_SURCHARGE);
    found += static_cast<int>(landing.rects().size());
  }
  return found;
}

// --- Nodes ---

std::optional<entry_t> via_sites_t::entryTo(const box_t& site) const {
  return seedReachCost(search_, region_, site, layer_);
}

// The way to a site runs on the region's layer, so it is the same whichever layer the via leads
// to. Successive layers often have the same site under the same number, and the box tells when
// they do not. The reference holds only until the next call, which may resize the list.
const std::optional<entry_t>& via_sites_t::entryTo(size_t number, const box_t& site) const {
  std::vector<via_scratch_t::reached_site_t>& reached = scratch_.reached;
  if (number >= reached.size()) reached.resize(number + 1);
  if (reached[number].box != site) reached[number] = {site, entryTo(site)};
  return reached[number].entry;
}

// None when no way leads from the region to the site.
std::optional<search_node_t> via_sites_t::nodeAt(const grid_rect_t& site, const std::optional<entry_t>& entry,
                                                 node_kind_t kind, int layer, int32_t fullVia,
                                                 int32_t surcharge) const {
  if (!entry) return std::nullopt;
  const box_t& around = type_.keepAwayBox[static_cast<size_t>(layer)];
  // The node covers what the via takes up at any centre of the site, not just the centres.
  const box_t box{{site.box.ll.x + around.ll.x, site.box.ll.y + around.ll.y},
                  {site.box.ur.x + around.ur.x, site.box.ur.y + around.ur.y}};
  search_node_t node = makeSearchNode(kind, ALL_SIDES, box, layer, &region_);
  node.via = &type_;
  node.conflict = static_cast<uint8_t>(site.level);
  node.entry = entry->point;
  node.delayKey = entry->delay;
  // A via built layer by layer pays for the layers it crosses, as does any via of the eager
  // search. Otherwise the type has one price for all its layers.
  const double share = type_.layerByLayer || !search_.lazyVias ? spanFraction(search_, spanOf(layer_, layer))
                                                               : type_.costRatio;
  // The surcharge is not scaled with the share: half of a via cost of 200 with a surcharge of 20
  // makes 120, and an entry cost of 300 brings the node to 420 before the price of the site.
  const int32_t via = addCost(saturated(static_cast<int64_t>(share * fullVia)), surcharge);
  node.cost = addCost(addCost(entry->cost, via), site.price);
  return node;
}

void via_sites_t::offerSpace(int layer, const grid_rect_t& site, const std::optional<entry_t>& entry) {
  auto node = nodeAt(site, entry, node_kind_t::via, layer, search_.costs.viaCost, SPACE_SURCHARGE);
  // The bound is tested first because it is cheap, while the next test searches the markers.
  if (!node || boundReached(search_, node->cost, 0)) return;
  node->openSides = static_cast<uint8_t>(openSides(search_, layer));
  if (!viaSiteAlreadyReached(search_, *node)) pushSearchNode(search_, *node);
}

void via_sites_t::offerLanding(int layer, const grid_rect_t& site, item_part_t& target, int32_t surcharge) {
  // A via into the net's plane has a price of its own, but not one that leads past it to another layer.
  const bool isPlane = target.kind == item_kind_t::power_plane;
  const int32_t fullVia = isPlane ? search_.costs.planeViaCost : search_.costs.viaCost;
  auto node = nodeAt(site, entryTo(site.box), node_kind_t::targetVia, layer, fullVia, surcharge);
  if (!node) return;
  // A net may have hundreds of them below a region. The best one counts, unless it arrives too early.
  if (node->cost > cheapestLanding_ && !search_.delay.active) return;
  cheapestLanding_ = node->cost;
  const auto rest = pointReachCost(search_, node->entry, layer, target, false);
  if (!rest) return;
  node->target = &target;
  // The rest of the way is measured from the entry point to the target, on the layer where the via
  // lands.
  node->estimate = addCost(node->cost, *rest);
  pushSearchNode(search_, *node);
}

}  // namespace kavit
