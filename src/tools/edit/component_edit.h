// Changes placed components by hand: drags, turns, moves to the other side. Routing and wire bonds of their
// pads follow. Where errors are not allowed, a change that brings anything too close is taken back.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "design/records/component.h"
#include "design/records/component_move.h"
#include "push/narrow_ends.h"
#include "router/passes/trials/changed_nets.h"
#include "tools/drag/drag_step.h"
#include "tools/left_over.h"

namespace kavit {

std::vector<net_t*> netsAt(const component_t& component);  // of its pads
using net_pairs_t = std::set<std::pair<const net_t*, const net_t*>>;

// A component on its way under the cursor, off the board until the drag ends. Where it ends at the place that
// it came from, the board is as it was.
class component_drag_t {
 public:
  component_drag_t(design_t& design, component_t& component);
  component_drag_t(const component_drag_t&) = delete;
  component_drag_t& operator=(const component_drag_t&) = delete;
  ~component_drag_t();

  // Brings one of its pads as near to the cursor as the grid allows.
  drag_step_t step(item_t& pad, point_t previous, point_t cursor);
  // What kept the last step from being taken, in words for the user. Empty when nothing did.
  const std::string& obstacle() const { return obstacle_; }
  bool isElsewhere() const;  // than where the drag began
  const std::string& name() const { return component_.name(); }
  // What the user may not expect where the component is now. Empty when there is nothing.
  std::string remark() const;
  const std::vector<item_t*>& items() const { return move_->items(); }
  const std::vector<item_t*>& wireBonds() const { return move_->wireBonds(); }

 private:
  design_t& design_;
  component_t& component_;
  const point_t home_;
  changed_nets_t netsBefore_;
  narrow_ends_t leftEnds_;  // of wide tracks that stay behind
  const net_pairs_t closeBefore_;
  std::optional<component_move_t> move_;
  std::string obstacle_;
  const bool leavesLoadedTracks_;
};

// Puts a component where the arguments say, whatever is there. Nothing happens without one of this name.
void fullMoveComponent(design_t& design, std::string_view name, point_t position, int side, int angle,
                       bool fixed);

// In words for the user, when a component has a pin beside the board or outside the routing area.
inline constexpr const char* PARKED = "Parked where nothing is routed";

// Both leave fixed components alone, and count those that are parked afterwards. Without a selected
// component, selected bond pads turn.
left_over_t rotateSelectedComponents(design_t& design);
left_over_t swapSelectedComponents(design_t& design);

// Turns a bond pad by the angle that the user works with, 1 degree where that is any.
void rotateBondPadItem(design_t& design, pad_item_t& bondPad);

}  // namespace kavit
