// What every tool owes a net whose tracks it edits. Open one of these, leave alone what is fixed or held, and
// the rest is done: undo knows the net as it was, and deleted items lead to what took their place. Wire bonds
// are held meanwhile, and so is what fixed tracks need and what lies outside the routing area. Closed sides
// of pins are in the way of any check. Wide tracks that lose what covered their ends keep their distance
// afterwards.
#pragma once

#include <optional>

#include "design/editing/delete_item.h"
#include "design/editing/held_tracks.h"
#include "design/items/wire_bonds.h"
#include "push/narrow_ends.h"
#include "router/search/closed_sides.h"

namespace kavit {

class net_edit_t {
 public:
  net_edit_t(design_t& design, net_t& net);
  net_edit_t(const net_edit_t&) = delete;
  net_edit_t& operator=(const net_edit_t&) = delete;

 private:
  const deferred_delete_t deferred_;
  const std::vector<net_t*> nets_;
  std::optional<held_tracks_t> lent_;  // tracks that tidying holds in place of held ones are free at the end
  held_items_t held_;
  std::optional<kept_clear_t> wideEnds_;
  std::optional<closed_sides_t> closed_;
};

}  // namespace kavit
