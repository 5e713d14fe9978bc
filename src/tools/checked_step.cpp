#include "tools/checked_step.h"

#include <algorithm>

#include "checks/clearance_check.h"

namespace kavit {

bool checked_step_t::wasChanged(const item_t& item) const {
  const auto found = changedItems_.find(item.slot);
  return found != changedItems_.end() && found->second == design_.store.handle(&item);
}

void checked_step_t::itemAdded(item_t& item) {
  changedItems_[item.slot] = design_.store.handle(&item);
}

// Two items that the step has not touched yet were like this before it.
void checked_step_t::itemLeaving(item_t& item) {
  if (wasChanged(item)) return;
  forEachConflict(design_, item, [&](const item_t& other) {
    if (!wasChanged(other)) conflictsBefore_.insert({{item.net(), other.net()}, {other.net(), item.net()}});
    return false;
  });
}

bool checked_step_t::madeErrors() const {
  return std::ranges::any_of(changedItems_, [this](const auto& changed) {
    item_t* item = design_.store.find(changed.second);
    return item && item->indexed && forEachConflict(design_, *item, [&](const item_t& other) {
             return !conflictsBefore_.contains({item->net(), other.net()});
           });
  });
}

}  // namespace kavit
