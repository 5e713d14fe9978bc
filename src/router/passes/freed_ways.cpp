/*
 * Sets held routing items of one net to unfixed while a freed_ways_t lives, and holds them again
 * in its destructor. Wire bonds, their tracks and the items in `joined` are left alone. Whatever
 * ends a track that is still held or fixed is held again at once and not remembered.
 */
#include "router/passes/freed_ways.h"

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "push/narrow_ends.h"

namespace kavit {

namespace {

bool isFreed(const design_t& design, const item_t& item) {
  return isRouting(item.kind) && item.fixState == fix_state_t::held && !isWireBond(design, item) &&
         !hasWireBondTrack(design, item);
}

// What is still held or fixed stays, and would end in the void.
bool endsLastingTrack(design_t& design, item_t& item) {
  const auto isLasting = [](const item_t& other, contact_side_t) {
    return isTrack(other.kind) && isFixedOrHeld(other);
  };
  return (item.kind == item_kind_t::via && forEachContact(item, isLasting)) || coversFixedEnd(design, item);
}

}  // namespace

freed_ways_t::freed_ways_t(design_t& design, const net_t& net,
                           const std::unordered_set<const item_t*>& joined)
    : design_(design) {
  std::vector<item_t*> items = itemsOf(net);
  std::erase_if(items, [&](item_t* item) { return !isFreed(design, *item) || joined.contains(item); });
  // All are freed before the first is tested: a via between held tracks of this same list would
  // otherwise count as ending a lasting track and stay held.
  for (item_t* item : items) setObjectFixState(design, *item, fix_state_t::unfixed);
  for (item_t* item : items)
    if (endsLastingTrack(design, *item))
      setObjectFixState(design, *item, fix_state_t::held);
    else
      items_.push_back(design.store.handle(item));
}

freed_ways_t::~freed_ways_t() {
  // Handles instead of pointers, because items may be deleted in the meantime; those are skipped.
  for (const item_handle_t handle : items_)
    if (item_t* item = design_.store.find(handle)) setObjectFixState(design_, *item, fix_state_t::held);
}

}  // namespace kavit
