/*
 * Recognises bond wires by the layer of a track, and marks items as held while remembering what
 * state each one goes back to when the holder releases them.
 */
#include "design/items/wire_bonds.h"

#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"

namespace kavit {

bool isWireBond(const design_t& design, const item_t& item) {
  return isTrack(item.kind) && design.layers[item.layers.low].isBond();
}

bool hasWireBondTrack(const design_t& design, const item_t& item) {
  return forEachContact(item, [&](const item_t& other, contact_side_t) { return isWireBond(design, other); });
}

bool trackLengthInRange(const design_t& design, const item_t& track) {
  // Whole units are compared, and both limits are themselves allowed.
  const auto length = static_cast<int64_t>(itemLength(track));
  return design.rules.minBondLength <= length && length <= design.rules.maxBondLength;
}

void held_items_t::holdWireBondItem(design_t& design, item_t& item) {
  if (isWireBond(design, item) || (isPointItem(item.kind) && hasWireBondTrack(design, item)))
    hold(design, item);
}

void held_items_t::hold(design_t& design, item_t& item) {
  if (isFixedOrHeld(item)) return;
  design_ = &design;
  // Told before the state changes, so that the net is noted as it was without the hold.
  if (item.net()) tellNetChanging(design, *item.net());
  const bool isLoaded = item.fixState == fix_state_t::preroute;
  // A handle and not a pointer, because the item may be deleted before release looks it up.
  items_.push_back({design.store.handle(&item), isLoaded ? fix_state_t::preroute : fix_state_t::unfixed});
  setObjectFixState(design, item, fix_state_t::held);
}

void held_items_t::release() {
  for (const auto& [handle, afterwards] : items_) {
    item_t* item = design_->store.find(handle);
    // One that lay on a fixed track may stand for it by now.
    if (item && item->fixState == fix_state_t::held) setObjectFixState(*design_, *item, afterwards);
  }
  // With the list empty, a second release, such as the one in the destructor, does nothing.
  items_.clear();
}

}  // namespace kavit
