#include "tools/edit/clear_unrouting.h"

#include "design/editing/delete_item.h"
#include "design/editing/unroute.h"
#include "push/narrow_ends.h"

namespace kavit {

void unrouteKeepingClear(design_t& design, std::vector<item_t*> items) {
  const deferred_delete_t deferred(design);
  narrow_ends_t ends(design);
  std::erase_if(items, [&ends](item_t* item) { return !ends.watch(*item); });
  unrouteItems(design, items);
  ends.keepClear();
}

}  // namespace kavit
