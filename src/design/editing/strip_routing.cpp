#include "design/editing/strip_routing.h"

#include <vector>

#include "design/connectivity/contacts.h"
#include "design/connectivity/groups.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"

namespace kavit {

namespace {

bool belongsToRoutes(const item_t& item) {
  return isRouting(item.kind) || item.kind == item_kind_t::junction || item.kind == item_kind_t::connection ||
         (item.kind == item_kind_t::bond_pad && !asPad(item).component);
}

}  // namespace

void stripNetRouting(design_t& design, net_t& net) {
  const deferred_delete_t deferred(design);
  if (!net.isUnassigned()) return takeNetApart(design, net, belongsToRoutes);
  // Items of no net are never attached, and their one group is also that of error markers and of areas that
  // are off the board.
  for (item_t* item : itemsOf(net))
    if (belongsToRoutes(*item)) removeAndDeleteItem(design, item);
}

void takeNetApart(design_t& design, net_t& net, const std::function<bool(const item_t&)>& isGone) {
  const deferred_delete_t deferred(design);
  std::vector<item_t*> kept;
  for (item_t* item : itemsOf(net)) {
    if (isGone(*item)) {
      removeAndDeleteItem(design, item);
    } else {
      detachAllContacts(*item);
      kept.push_back(item);
    }
  }
  while (net.groups) freeGroup(net.groups);
  net.root = nullptr;
  net.connections.clear();
  net.groupsBuilt = false;
  net.flatItems.assign(kept.rbegin(), kept.rend());  // walked in the same order as before
  group_t* group = newGroup(net);
  for (item_t* item : kept) item->group = group;
}

}  // namespace kavit
