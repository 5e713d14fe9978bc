#include "router/passes/dead_ends.h"

#include "design/connectivity/net_walk.h"

namespace kavit {

// Of the copper that is to be joined and the rest, whatever the order of the items, and from whichever end.
uint64_t dead_ends_t::fingerprint(const net_t& net) {
  constexpr uint64_t PRIME = 0x100000001b3;
  uint64_t sum = 0;
  for (const group_t* group = net.groups; group; group = group->next)
    for (const item_t* item = group->root; item; item = nextItemInGroup(*item)) {
      if (item->kind == item_kind_t::connection || item->kind == item_kind_t::junction) continue;
      auto place = static_cast<uint64_t>(group->state == group_state_t::idle);
      for (const int32_t value :
           {int32_t{item->layers.low}, item->box.ll.x, item->box.ll.y, item->box.ur.x, item->box.ur.y})
        place = (place ^ static_cast<uint32_t>(value)) * PRIME;
      sum += place ^ place >> 32;
    }
  return sum;
}

}  // namespace kavit
