#include "tools/edit/selection_commands.h"

#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/dangling_routing.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/unroute.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/ratsnest/connections.h"
#include "push/push_engine.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "tools/net_edit.h"

namespace kavit {

namespace {

void netChanges(design_t& design, item_t& item) {
  if (net_t* net = item.net()) tellNetChanging(design, *net);
}

void componentChanges(design_t& design, component_t& component) {
  tellComponentChanging(design, component);
}

// --- Fix and unfix ---

void fixComponent(design_t& design, item_t& pad, bool fixed) {
  component_t* component = asPad(pad).component;
  if (!design.options.moveComponents || !component || !component->isFound ||
      component->record->fixed == fixed || !itemInRoutingArea(design, pad))
    return;
  componentChanges(design, *component);
  component->record->fixed = fixed;
}

void fixItem(design_t& design, item_t& item, bool fixed) {
  if (item.kind == item_kind_t::pad) return fixComponent(design, item, fixed);
  if (!isPadKind(item.kind) && !isTrack(item.kind)) return;
  const fix_state_t state = fixed ? fix_state_t::fixed : fix_state_t::unfixed;
  if (item.fixState == state || isWireBond(design, item) || !itemInRoutingArea(design, item)) return;
  netChanges(design, item);
  if (component_t* component = isPadKind(item.kind) ? asPad(item).component : nullptr) {
    componentChanges(design, *component);
    component->record->bondPads[static_cast<size_t>(asPad(item).pin)].fixed = fixed;
  }
  setObjectFixState(design, item, state);
}

// --- Width ---

class width_change_t {
 public:
  explicit width_change_t(push_engine_t& push) : push_(push), design_(push.design()) {}

  void apply(item_t& item) {
    if (!isTrack(item.kind) || isWireBond(design_, item) || !itemInRoutingArea(design_, item)) return;
    const net_t& net = *item.net();
    const int layer = item.layers.low;
    const coord_t width = netTrackWidth(design_, net, layer, design_.options.widthType);
    const coord_t oldWidth = asTrack(item).width;
    if (width == oldWidth || width == 0) return;  // 0 is none
    if (item.fixState == fix_state_t::fixed) skippedFixed_ = true;
    if (isFixedOrHeld(item)) return;
    // A short piece would be wider than long.
    const line_t line = itemEndPoints(item);
    if (pointDistance(line.start, line.end) <= width || rulesAskForMoreWidth(design_, net, layer)) return;
    netChanges(design_, item);
    changedAny_ = true;
    setTrackWidth(design_, item, width);
    widenWithPush(push_, item, oldWidth);
  }
  bool skippedFixed() const { return skippedFixed_; }
  bool changedAny() const { return changedAny_; }

 private:
  push_engine_t& push_;
  design_t& design_;
  bool skippedFixed_ = false, changedAny_ = false;
};

}  // namespace

void fixSelectedItems(design_t& design) {
  const command_scope_t command(design, "Fixing");
  forEachSelectedItem(design, [&](item_t& item) { fixItem(design, item, true); });
}

void unfixSelectedItems(design_t& design) {
  const command_scope_t command(design, "Unfixing");
  forEachSelectedItem(design, [&](item_t& item) { fixItem(design, item, false); });
}

int unrouteSelection(design_t& design) {
  const command_scope_t command(design, "Unrouting");
  held_items_t held;
  bool skippedFixed = false;
  int onInactiveLayers = 0;
  std::vector<item_t*> routing;
  std::vector<net_t*> changed;
  forEachSelectedItem(design, [&](item_t& item) {
    held.holdWireBondItem(design, item);
    const bool isVia = item.kind == item_kind_t::via;
    if (!isVia && !isTrack(item.kind)) return;
    const bool isOnLostLayer = !isVia && !design.layers[item.layers.low].present;
    if (!isOnLostLayer &&
        (!itemInRoutingArea(design, item) || (isVia && !contactsOnActiveLayers(design, item)))) {
      onInactiveLayers += itemWithinArea(design, item) && !isFixedOrHeld(item);
      return;
    }
    if (item.fixState == fix_state_t::fixed) skippedFixed = true;
    if (isFixedOrHeld(item)) return;
    netChanges(design, item);
    routing.push_back(&item);
    if (changed.empty() || changed.back() != item.net()) changed.push_back(item.net());
  });
  {
    const redraw_pause_t pause(routing.size() >= MANY_CHANGES);
    unrouteItems(design, routing);
  }
  // Where a via led to the plane, connections would end in the empty board. And without any routing a net's
  // connections need not go where it went.
  const auto isLaid = [&](const item_t* item) { return isRouting(item->kind) && !isWireBond(design, *item); };
  for (net_t* net : changed)
    if (net->hasPlane || std::ranges::none_of(itemsOf(*net), isLaid)) refreshNetConnections(design, *net);
  if (skippedFixed) showMessage(9250003, "Fixed item(s) not modified.");
  return onInactiveLayers;
}

void changeWidthOfSelection(push_engine_t& push) {
  design_t& design = push.design();
  const command_scope_t command(design, "Changing Width");
  const scoped_value_t noPushing(design.options.pushing, false);
  width_change_t change(push);
  {
    redraw_pause_t pause(design.options.lockGraphics);
    forEachSelectedItem(design, [&](item_t& item) { change.apply(item); });
    pause.setRepaint(change.changedAny());
  }
  if (change.skippedFixed()) showMessage(9250004, "Fixed item(s) not modified.");
}

void tidySelectedNets(design_t& design) {
  const command_scope_t command(design, "Tidying");
  for (net_t* net : selectedNets(design)) {
    if (checkInterrupt()) return;
    const net_edit_t edit(design, *net);
    stripDanglingRouting(design, *net, dangling_mode_t::openEnds);
  }
}

void minconTree(design_t& design) {
  const command_scope_t command(design, "Mincon Busy");
  const redraw_pause_t pause;
  for (net_t* net : selectedNets(design)) {
    if (checkInterrupt()) return;
    if (!net->isUnassigned()) refreshNetConnections(design, *net);
  }
}

}  // namespace kavit
