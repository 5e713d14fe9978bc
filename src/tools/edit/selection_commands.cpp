/*
 * Runs the editing commands on the current selection and collects, as a left_over_t, the reasons
 * why items stayed as they were. Each command opens a command_scope_t, walks the selected items or
 * nets, and tells the design which net or component is about to change before it touches it.
 * Fixing and unfixing share one path. Unrouting first gathers its items and removes them together,
 * because connections can only be renewed once the routing is gone. Changing widths walks the
 * selection twice, once to change and once to ask what still differs.
 */
#include "tools/edit/selection_commands.h"

#include <algorithm>

#include "design/connectivity/contacts.h"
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
#include "tools/hidden_items.h"
#include "tools/net_edit.h"
#include "tools/why_unchanged.h"

namespace kavit {

namespace {

void netChanges(design_t& design, item_t& item) {
  if (net_t* net = item.net()) tellNetChanging(design, *net);
}

// --- Fix and unfix ---

// Only while they may be dragged, which is easily forgotten.
void fixComponent(design_t& design, item_t& pad, bool fixed, left_over_t& left) {
  component_t* component = asPad(pad).component;
  // A pad stands for its whole component here. With several of its pads selected, the first one
  // changes the record and the others find the state already set, so they return here.
  if (!component || !component->isFound || component->record->fixed == fixed ||
      !itemInRoutingArea(design, pad))
    return;
  if (!design.options.moveComponents) {
    // Without the option to move components, an attempt to unfix is reported, while an attempt to
    // fix passes in silence.
    if (!fixed) left.add(why_left_t::ofFixedComponent);
    return;
  }
  tellComponentChanging(design, *component);
  component->record->fixed = fixed;
}

void fixItem(design_t& design, item_t& item, bool fixed, left_over_t& left) {
  if (item.kind == item_kind_t::pad) return fixComponent(design, item, fixed, left);
  if (!isPadKind(item.kind) && !isTrack(item.kind)) return;
  const fix_state_t state = fixed ? fix_state_t::fixed : fix_state_t::unfixed;
  // Comes before the reach test, so an item that has the wanted state already gives no reason even
  // where it is out of reach.
  if (item.fixState == state || isWireBond(design, item)) return;
  if (const auto why = whyOutOfReach(design, item)) return left.add(*why);
  netChanges(design, item);
  if (component_t* component = isPadKind(item.kind) ? asPad(item).component : nullptr) {
    tellComponentChanging(design, *component);
    // A bond pad's state is kept twice, in the component's record and on the item. Both must
    // change together, and the component is told before its record is written.
    component->record->bondPads[static_cast<size_t>(asPad(item).pin)].fixed = fixed;
  }
  setObjectFixState(design, item, state);
}

left_over_t fixSelection(design_t& design, bool fixed) {
  left_over_t left = hiddenItems(design, hidden_t::routing);
  forEachSelectedItem(design, [&](item_t& item) { fixItem(design, item, fixed, left); });
  return left;
}

// --- Width ---

class width_change_t {
 public:
  explicit width_change_t(push_engine_t& push) : push_(push), design_(push.design()) {}

  void apply(item_t& item) {
    // noRoom is the one answer that permits a try: whyOther() gives it last, after the other
    // obstacles have been ruled out. A track that already has its width gives no reason and is
    // skipped as well.
    if (whyOther(item) != why_left_t::noRoom) return;
    const coord_t oldWidth = asTrack(item).width;
    netChanges(design_, item);
    changedAny_ = true;
    setTrackWidth(design_, item, wantedWidth(item));
    // The new width is set already at this point, so the old one has to be handed over.
    widenWithPush(push_, item, oldWidth);
  }
  // Why a track has another width than it should. Where only room can be the reason, it is worth a try.
  std::optional<why_left_t> whyOther(item_t& item) const {
    if (!isTrack(item.kind) || isWireBond(design_, item) || item.fixState == fix_state_t::held) return {};
    const bool isFixed = item.fixState == fix_state_t::fixed;
    const coord_t width = wantedWidth(item);
    // The order of these tests decides which reason the user sees. A missing width comes first,
    // and rules that ask for more are reported even for a track that already has the chosen width.
    if (width == 0) return why_left_t::noTrackWidth;
    if (!isFixed && rulesAskForMoreWidth(design_, *item.net(), item.layers.low))
      return why_left_t::rulesWantMore;
    if (asTrack(item).width == width) return {};
    if (const auto why = whyOutOfReach(design_, item)) return why;
    if (isFixed) return why_left_t::fixed;
    const line_t line = itemEndPoints(item);
    // For example, a track 8 long that should become 10 wide is too short, and so is one exactly
    // 10 long.
    const bool isTooShort = pointDistance(line.start, line.end) <= width;  // it would be wider than long
    return isTooShort ? why_left_t::tooShort : why_left_t::noRoom;
  }
  bool changedAny() const { return changedAny_; }

 private:
  coord_t wantedWidth(const item_t& track) const {
    return netTrackWidth(design_, *track.net(), track.layers.low, design_.options.widthType);
  }

  push_engine_t& push_;
  design_t& design_;
  bool changedAny_ = false;
};

}  // namespace

left_over_t fixSelectedItems(design_t& design) {
  const command_scope_t command(design, "Fixing");
  return fixSelection(design, true);
}

left_over_t unfixSelectedItems(design_t& design) {
  const command_scope_t command(design, "Unfixing");
  return fixSelection(design, false);
}

left_over_t unrouteSelection(design_t& design) {
  const command_scope_t command(design, "Unrouting");
  held_items_t held;
  left_over_t left = hiddenItems(design, hidden_t::routing);
  std::vector<item_t*> routing;
  std::vector<net_t*> changed;
  forEachSelectedItem(design, [&](item_t& item) {
    // Done for each selected item before the tests below, so that wire bonds count as held when
    // isFixedOrHeld() asks.
    held.holdWireBondItem(design, item);
    const bool isVia = item.kind == item_kind_t::via;
    if (!isVia && !isTrack(item.kind)) return;
    // Tracks on a layer that is no longer present skip the test for area and active layers;
    // otherwise they could not be unrouted at all.
    const bool isOnLostLayer = !isVia && !design.layers[item.layers.low].present;
    if (!isOnLostLayer &&
        (!itemInRoutingArea(design, item) || (isVia && !contactsOnActiveLayers(design, item)))) {
      // Fixed or held items would have stayed anyway, so being out of reach is not reported for
      // them.
      if (!isFixedOrHeld(item)) left.add(whyOutOfReach(design, item).value_or(why_left_t::inactiveLayer));
      return;
    }
    if (item.fixState == fix_state_t::fixed) left.add(why_left_t::fixed);
    if (isFixedOrHeld(item)) return;
    netChanges(design, item);
    routing.push_back(&item);
    // Compares with the last net only. A net whose items do not follow one another is listed
    // twice, which costs a second refresh and nothing else.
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
  if (left.count(why_left_t::fixed) > 0) showMessage(9250003, "Fixed item(s) not modified.");
  return left;
}

left_over_t changeWidthOfSelection(push_engine_t& push) {
  design_t& design = push.design();
  const command_scope_t command(design, "Changing Width");
  // Switched off for the whole command, so that widening a track cannot move its neighbours. The
  // user's setting returns at the end of the scope.
  const scoped_value_t noPushing(design.options.pushing, false);
  width_change_t change(push);
  {
    redraw_pause_t pause(design.options.lockGraphics);
    forEachSelectedItem(design, [&](item_t& item) { change.apply(item); });
    pause.setRepaint(change.changedAny());
  }
  left_over_t left;
  // Asks again after all changes: tracks that reached their width give no reason now, and those
  // that kept the old one answer noRoom.
  forEachSelectedItem(design, [&](item_t& item) { left.add(change.whyOther(item)); });
  if (left.count(why_left_t::fixed) > 0) showMessage(9250004, "Fixed item(s) not modified.");
  return left;
}

left_over_t tidySelectedNets(design_t& design) {
  const command_scope_t command(design, "Tidying");
  left_over_t left;
  for (net_t* net : selectedNets(design)) {
    // An interrupt keeps the nets tidied so far and returns the loose ends found in them.
    if (checkInterrupt()) return left;
    const net_edit_t edit(design, *net);
    stripDanglingRouting(design, *net, dangling_mode_t::openEnds);
    for (const item_t* item : itemsOf(*net)) {
      const contact_counts_t counts = countContacts(*item);
      // Looked for after stripping: a junction with a single track and a connection is an end
      // where routing has still to go on.
      if (item->kind == item_kind_t::junction && counts.tracks == 1 && counts.connections > 0)
        left.add(why_left_t::toBeConnected);
    }
  }
  return left;
}

void minconTree(design_t& design) {
  const command_scope_t command(design, "Mincon Busy");
  const redraw_pause_t pause;
  for (net_t* net : selectedNets(design)) {
    if (checkInterrupt()) return;
    // Unassigned items form no net to connect, so they get no connections.
    if (!net->isUnassigned()) refreshNetConnections(design, *net);
  }
}

}  // namespace kavit
