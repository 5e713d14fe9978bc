/*
 * Finds out why a command left the selection as it was. whyUntouched gathers the selected items
 * that the workpiece's test accepts. If there are none, it tells what the selection lacks;
 * otherwise it asks of each item what keeps it from being changed. One item that nothing keeps
 * back makes the answer empty. Some workpieces are recognised by their address, so callers must
 * pass the objects defined here and not copies.
 */
#include "tools/why_unchanged.h"

#include <algorithm>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/file/description.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "tools/fanout/fanout_chain.h"
#include "tools/hidden_items.h"

namespace kavit {

namespace {

// Gives a plain test of kinds the signature that workpiece_t::isOne wants. The design goes unused
// here, but other tests need it for options and fan-outs.
template <item_kind_t... Kinds>
bool isOf(const design_t&, const item_t& item) {
  return ((item.kind == Kinds) || ...);
}

bool isTrackItem(const design_t&, const item_t& item) {
  return isTrack(item.kind);
}
bool isTrackOrVia(const design_t&, const item_t& item) {
  return isRouting(item.kind);
}
// Vias pass isPadKind too, so they have to be taken out again.
bool isPad(const design_t&, const item_t& item) {
  return isPadKind(item.kind) && item.kind != item_kind_t::via;
}
bool hasFanout(const design_t& design, const item_t& item) {
  return isPad(design, item) && padHasFanout(design, item);
}
// The test for a pad must come first, as asPad is only meant for items that are pads.
bool isOfComponent(const design_t& design, const item_t& item) {
  return isPad(design, item) && asPad(item).component;
}

// Components can be fixed by those who can drag them.
bool isFixable(const design_t& design, const item_t& item) {
  return isTrackOrVia(design, item) || (design.options.moveComponents && isOfComponent(design, item));
}

}  // namespace

namespace workpieces {
const workpiece_t TRACK{"track", isTrackItem};
const workpiece_t TRACK_OR_VIA{"track or via", isTrackOrVia};
const workpiece_t FIXABLE{"track or via", isFixable};
const workpiece_t CONNECTION{"open connection", isOf<item_kind_t::connection>};
// The flag marks workpieces that are pads: whyUntouched then explains a missing pad by how clicks
// select, and does not mind an inactive layer.
const workpiece_t PAD{"pad", isPad, true};
const workpiece_t PAD_WITH_FANOUT{"pad with a fan-out", hasFanout, true};
const workpiece_t COMPONENT_PAD{"component's pad", isOfComponent, true};
}  // namespace workpieces

namespace {

// Pads stand for their fan-out. Tools that change components count those that are fixed.
bool isFixed(const design_t& design, const workpiece_t& piece, const item_t& item) {
  // One fixed or held item in the fan-out is enough to make the whole pad count as fixed.
  if (&piece == &workpieces::PAD_WITH_FANOUT)
    return std::ranges::any_of(fanoutOf(design, item).items,
                               [](const item_t* of) { return isFixedOrHeld(*of); });
  return !isPad(design, item) && isFixedOrHeld(item);
}

}  // namespace

std::optional<why_left_t> whyOutOfReach(const design_t& design, item_t& item) {
  // The area is asked about first, so an item that fails only the second test is put down to its
  // layer.
  if (!itemWithinArea(design, item)) return why_left_t::outsideArea;
  return itemInRoutingArea(design, item) ? std::nullopt : std::optional(why_left_t::inactiveLayer);
}

left_over_t whyUntouched(const design_t& design, const workpiece_t& piece) {
  std::vector<item_t*> items;
  // Any selected pad sets hasPad, even one that the workpiece refuses, so that the reasons about
  // clicks are kept for selections without pads.
  bool hasConnection = false, hasPad = false;
  for (const net_t* net : selectedNets(design))
    for (item_t* item : itemsOf(*net)) {
      if (!item->selected) continue;
      if (piece.isOne(design, *item)) items.push_back(item);
      hasConnection |= item->kind == item_kind_t::connection;
      hasPad |= isPad(design, *item);
    }
  // Whoever clicked on a pad may have got something else instead. When neither case fits, the
  // general answer below is given.
  if (items.empty() && !hasPad && piece.isPad) {
    if (design.selection.mode == selection_mode_t::run) return why_left_t::clicksTakeWholeTracks;
    if (hasConnection) return why_left_t::padsNeedABox;
  }
  if (items.empty()) {
    const hidden_t kind = &piece == &workpieces::CONNECTION ? hidden_t::connections : hidden_t::routing;
    const left_over_t hidden = piece.isPad ? left_over_t() : hiddenItems(design, kind);
    return hidden.mainReason() ? hidden : why_left_t::nothingSelected;
  }
  left_over_t left;
  for (item_t* item : items) {
    const auto why = isWireBond(design, *item) ? why_left_t::wireBonds : whyOutOfReach(design, *item);
    // A pad on an inactive layer can still be worked on, so it goes on to the test for being
    // fixed.
    if (why && !(piece.isPad && why == why_left_t::inactiveLayer))
      left.add(*why);
    else if (isFixed(design, piece, *item))
      left.add(why_left_t::fixed);
  }
  // Each item adds one reason at most, so the total equals the count only if all are kept back.
  // With three tracks of which two are fixed, 2 is not 3, and the answer is empty.
  return left.total() == items.size() ? left : left_over_t();
}

}  // namespace kavit
