/*
 * Takes the start of a route that is being laid to another layer, by way of a via that is already
 * there, a new via or a chain of spiral vias. changeTo decides between them and returns the layer
 * that was reached, which is current_ when nothing worked. The methods share tail_, whose start
 * must move to the item from which the route goes on whenever a via is put in, swapped or removed.
 * They read current_, set at construction, but do not update it, so the caller has to go by the
 * result.
 */
#include "tools/route/layer_change.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/spiral_vias.h"
#include "design/measuring/touching_items.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/grid.h"
#include "push/narrow_ends.h"
#include "router/router.h"
#include "tools/checked_step.h"
#include "tools/drag/track_ends.h"
#include "tools/route/route_push.h"

namespace kavit {

layer_change_t::layer_change_t(router_t& router, route_tail_t& tail, int angle)
    : router_(router),
      design_(router.design),
      tail_(tail),
      angle_(angle),
      current_(design_.layers.current()) {}

// --- Where the route can go ---

layer_t layer_change_t::spiralReach(layer_t from, layer_t to) const {
  if (from == to) return to;
  const item_t& end = *tail_.end();
  return stepSpiralVias(design_, {end.group, referencePoint(end), from, to, static_cast<double>(angle_)},
                        clearTestOf(design_));
}

std::vector<layer_t> layer_change_t::reachableLayers() const {
  if (!netHasOwnViaSet(router_.search, *tail_.start()->net())) return {};
  // Without through vias a chain of spiral vias may stop early. From layer 3 in a range of 1 to 6,
  // reaching 2 downwards and 5 upwards leaves 2, 4 and 5 as candidates.
  layer_span_t range = design_.layers.range();
  if (!design_.rules.throughVias && design_.options.spiralVias)
    range = {spiralReach(current_, range.low), spiralReach(current_, range.high)};
  std::vector<layer_t> layers;
  for (int layer = range.low; layer <= range.high; ++layer) {
    const layer_info_t& info = design_.layers[layer];
    if (layer != current_ && info.hasUse() && !info.isBond() && info.active &&
        !chooseViaSpan(design_, current_, layer).span.empty())
      layers.push_back(static_cast<layer_t>(layer));
  }
  return layers;
}

// --- A via that is there already ---

// Tracks that have not left a via yet are taken away.
item_t* layer_change_t::viaAtStart() {
  item_t& start = *tail_.start();
  if (start.kind == item_kind_t::via) return &start;
  const contact_counts_t counts = countContacts(start);
  // The start may hold one track and, if the tail has one, its connection. Anything more would
  // lose its hold when the tracks are taken away.
  if (start.kind != item_kind_t::junction || counts.tracks != 1 ||
      counts.total() != (tail_.connection() ? 2 : 1))
    return nullptr;

  std::vector<item_t*> chain{&start};
  item_t* at = soleAttachedTrack(start);
  // The item before the last in the chain is where the walk came from, so contactBeyond goes on to
  // the far side. A fixed or held track ends the walk and, being no via, the whole attempt.
  for (; at && isTrack(at->kind) && !isFixedOrHeld(*at); at = contactBeyond(*at, *chain[chain.size() - 2]))
    chain.push_back(at);
  if (!at || at->kind != item_kind_t::via || !pointInBox(referencePoint(start), at->box)) return nullptr;

  // The net is rerooted at the via and the connections are moved there before the chain is
  // deleted, as they would otherwise hang on a start that is gone.
  rerootAtItem(design_, *at);
  relinkContacts(design_, start, *at, RELINK_CONNECTIONS);
  for (item_t* item : chain) removeAndDeleteItem(design_, item);
  tail_.startAt(at);
  return at;
}

namespace {

// Empty when nothing but connections is attached.
layer_span_t layersInUse(const item_t& via) {
  layer_span_t used;
  for (const item_t* other : listContacts(via))
    if (other->kind != item_kind_t::connection) used.extend(other->layers.clippedTo(via.layers));
  return used;
}

}  // namespace

// The via goes, stays or is replaced by one that joins the layers that are needed now.
bool layer_change_t::reuseVia(item_t& via, layer_span_t needed, layer_t layer) {
  // Everything attached lies on one layer, as when the route goes back to the layer it came from:
  // in use 1, wanted 1. The via is then superfluous.
  if (!isFixedOrHeld(via) && needed.low == needed.high) {
    narrow_ends_t wideEnds(design_);
    // Tracks around the via are watched before it goes and kept clear afterwards. If they cannot
    // be watched, the via stays and only gets room on the layer.
    if (!wideEnds.watch(via)) return makeRoomOnLayer(router_.push, via, layer);
    tail_.startAt(removeVia(design_, via));
    wideEnds.keepClear();
    return true;
  }
  // A fixed via cannot be exchanged and one with the right span need not be; it serves only if it
  // reaches the wanted layer.
  if (isFixedOrHeld(via) || chooseViaSpan(design_, needed.low, needed.high).span == via.layers)
    return via.layers.contains(layer) && makeRoomOnLayer(router_.push, via, layer);

  // The old via leaves the board first, or the new one would be checked against it on the same
  // spot. It keeps its contacts until the replacement stands, so that putting it back is enough
  // after a failure.
  removeItemFromDesign(design_, via);
  item_t* replacement = placeVia(needed, layer);
  addItemToDesign(design_, replacement ? *replacement : via);
  if (!replacement) return false;
  transferContacts(via, *replacement);
  deleteItem(design_, &via);
  tail_.startAt(replacement);
  return true;
}

// --- A new via ---

// A via at the start object with room around it, not on the board yet; null when it cannot stand there.
item_t* layer_change_t::placeVia(layer_span_t needed, layer_t layer) {
  const item_t& start = *tail_.start();
  const point_t at = referencePoint(start);
  const layer_span_t span = chooseViaSpan(design_, needed.low, needed.high).span;
  const pad_definition_t* definition =
      span.empty() ? nullptr : viaPadstackForSpan(design_, *start.net(), span);
  // A via is not moved to the grid: a start that is off it gets none.
  if (!definition || nearGridPoint(at, design_.rules.viaGrid) != at) return nullptr;

  item_t& via = *createViaItem(design_, start.group, definition, at, span, fix_state_t::unfixed);
  // Only the outer layers, the wanted one and those with contacts get a pad. For 1 to 4 with
  // contacts on 1 and 2 and layer 4 wanted, layer 3 stays without.
  for (int used = needed.low; used <= needed.high; ++used)
    if (used == needed.low || used == needed.high || used == layer || hasContactOnLayer(start, used))
      addPadLayerPart(design_, via, used);
  const auto hasRoom = [&] {
    pushAwayFromNewItem(router_.push, via);
    // When errors are allowed, the pushing is still done but its outcome is not checked.
    return design_.options.errors || (itemUntouched(design_, via) && itemIsClear(design_, via, NEW_ROUTING));
  };
  if (pushOtherNets(design_, *start.net(), hasRoom)) return &via;
  deleteItem(design_, &via);
  return nullptr;
}

// Where narrow tracks end the via hides less of the wide ones that they meet.
bool layer_change_t::insertVia(layer_t layer) {
  item_t& start = *tail_.start();
  narrow_ends_t wideEnds(design_);
  // Noted before the via exists, so that keepClear can deal with the ends it changes.
  wideEnds.watchEnds(*start.net());
  item_t* via = placeVia(spanOf(current_, layer), layer);
  if (!via) return false;
  // Tested while the via is not yet part of the route, so a refusal only has to delete it.
  if (!design_.options.errors && !wideEnds.fixedTracksAreClear({via})) {
    deleteItem(design_, via);
    return false;
  }
  tail_.extend({via}, referencePoint(*via));
  // The tail moves on to the via before the old start is tidied, and so does not depend on what
  // becomes of that junction.
  tail_.startAt(via);
  tidyJunction(design_, start, true);
  wideEnds.keepClear();
  return true;
}

layer_t layer_change_t::insertSpiral(layer_t layer) {
  item_t& start = *tail_.start();
  // May fall short of the wanted layer; the chain is then laid as far as it goes, and that layer
  // is returned.
  const layer_t reached = spiralReach(current_, layer);
  if (reached == current_) return current_;
  const spiral_start_t spiral{start.group, referencePoint(start), current_, reached,
                              static_cast<double>(angle_)};
  item_t* last = insertSpiralViaChain(design_, start, spiral, tail_.connection(), clearTestOf(design_));
  if (!last) return current_;
  tail_.startAt(last);
  // The chain ends away from where it began, so the cursor is taken along to its last via.
  design_.view->moveCursorTo(referencePoint(*last));
  return reached;
}

layer_t layer_change_t::changeTo(layer_t layer) {
  const deferred_delete_t deferred(design_);
  if (item_t* via = viaAtStart()) {
    // A via in use on layer 1 with layer 4 wanted needs 1 to 4. If only connections are attached,
    // its own span counts as needed.
    layer_span_t needed = layersInUse(*via);
    if (needed.empty()) needed = via->layers;
    needed.extend(spanOf(layer, layer));
    const via_choice_t choice = chooseViaSpan(design_, needed.low, needed.high);
    // If the needed layers call for a spiral or no via spans them, the existing via is left alone
    // and a new change is tried from it below.
    if (needed.low == needed.high || (!choice.span.empty() && !choice.spiral))
      return reuseVia(*via, needed, layer) ? layer : current_;
  }
  if (!itemPresentOnLayer(design_, *tail_.start(), current_)) return current_;
  if (chooseViaSpan(design_, current_, layer).spiral) return insertSpiral(layer);
  return insertVia(layer) ? layer : current_;
}

}  // namespace kavit
