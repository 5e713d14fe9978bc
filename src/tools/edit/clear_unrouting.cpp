#include "tools/edit/clear_unrouting.h"

#include <algorithm>

#include "design/editing/delete_item.h"
#include "design/editing/unroute.h"
#include "push/narrow_ends.h"

namespace kavit {

void unrouteKeepingClear(design_t& design, const std::vector<item_t*>& items) {
  const deferred_delete_t deferred(design);
  // Net by net: what one of them leaves in the open counts for the next.
  for (auto first = items.begin(), last = first; first != items.end(); first = last) {
    const net_t* net = (*first)->net();
    last = std::find_if(first, items.end(), [net](const item_t* item) { return item->net() != net; });
    std::vector<item_t*> leaving(first, last);
    narrow_ends_t ends(design);
    std::erase_if(leaving, [&ends](item_t* item) { return !ends.watch(*item); });
    unrouteItems(design, leaving);
    ends.keepClear();
  }
}

}  // namespace kavit
