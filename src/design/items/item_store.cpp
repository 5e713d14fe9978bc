/*
 * Keeps items in numbered slots that are reused once an item is freed, with a generation per slot
 * that tells a new occupant from an earlier one.
 */
#include "design/items/item_store.h"

#include <algorithm>
#include <functional>

#include "runtime/failures/failure.h"

namespace kavit {

void item_store_t::insert(std::unique_ptr<item_t> item) {
  uint32_t slot;
  if (free_.empty()) {
    slot = static_cast<uint32_t>(slots_.size());
    slots_.emplace_back();
  } else {
    slot = free_.back();
    free_.pop_back();
  }
  item->slot = slot;
  slots_[slot].item = std::move(item);
  ++count_;
}

void item_store_t::free(item_t* item) {
  if (!item) return;
  const uint32_t slot = item->slot;
  require(slot < slots_.size() && slots_[slot].item.get() == item);
  slots_[slot].item.reset();
  // Raising the generation makes earlier handles fail in find; on overflow it skips 0, which
  // stands for no item.
  if (++slots_[slot].generation == 0) slots_[slot].generation = 1;
  free_.push_back(slot);
  --count_;
}

// The slots stay, with their raised generations, so a handle from before does not find an item
// added later. Sorting downwards makes insert, which takes from the back, start with slot 0.
void item_store_t::clear() {
  for (slot_t& slot : slots_)
    if (slot.item) free(slot.item.get());
  // The next design gets its items in the order of a new program: where nothing else decides, slots do.
  std::ranges::sort(free_, std::greater());
}

item_handle_t item_store_t::handle(const item_t* item) const {
  return item ? item_handle_t{item->slot, slots_[item->slot].generation} : item_handle_t{};
}

item_t* item_store_t::find(item_handle_t handle) const {
  if (handle.generation == 0 || handle.slot >= slots_.size()) return nullptr;
  const slot_t& slot = slots_[handle.slot];
  return slot.generation == handle.generation ? slot.item.get() : nullptr;
}

}  // namespace kavit
