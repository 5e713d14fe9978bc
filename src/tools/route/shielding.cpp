/*
 * Lays shield tracks along the selected parts of signal nets and counts why nets were left
 * without. shieldNets finds the shield net of each signal, shieldSignal routes group by group on
 * trial, and isBare then looks for long tracks that got nothing beside them. The signal itself is
 * kept from changing meanwhile.
 */
#include "tools/route/shielding.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/routing_area.h"
#include "design/measuring/separation.h"
#include "geometry/edge.h"
#include "push/push_nodes.h"
#include "router/pairs/shield_route.h"
#include "router/router.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"
#include "runtime/scoped_value.h"
#include "tools/checked_step.h"

namespace kavit {

namespace {

net_t* shieldNetOf(const design_t& design, const net_t& signal) {
  std::string_view name = design.options.shieldSignal;
  const std::vector<rif_attr_t>& attributes = signal.record->attributes;
  const auto attribute = std::ranges::find(attributes, "net_shield", &rif_attr_t::name);
  // The name set in the options goes before the attribute of the net, which is read only when that
  // is empty.
  if (name.empty() && attribute != attributes.end()) name = attribute->value;
  net_t* shield = findNet(design, name);
  // Relies on findNet never answering with null: the unassigned net means that there is no shield.
  // A net cannot shield itself either.
  return shield->isUnassigned() || shield == &signal ? nullptr : shield;
}

// Whether anything was laid.
bool shieldSignal(router_t& router, net_t& signal, net_t& shield) {
  design_t& design = router.design;
  const size_t before = itemsOf(shield).size();
  const scoped_value_t staysPut(signal.fixState, net_fix_t::shielded);
  for (const group_t* group = signal.groups; group && !checkInterrupt(); group = group->next) {
    if (std::ranges::none_of(itemsOf(*group), [](const item_t* item) { return item->selected; })) continue;
    // One step for each group, so that errors at one group cost only its own shields and those of
    // the others stay.
    checked_step_t step(design);
    tellNetChanging(design, shield);
    makeCurrentRouteNet(router.search, shield);
    routeShield(router.search, *group, shield);
    if (!design.options.errors && step.madeErrors()) step.takeBack();
  }
  // Counting suffices because a step taken back restores the number: 12 items, 5 more laid and
  // taken back give 12 again, so nothing was laid.
  return itemsOf(shield).size() > before;
}

// The shields of its neighbours go round the ends of a track, and a short one has nothing else.
bool isBare(design_t& design, const track_item_t& track, const net_t& shield) {
  const int layer = track.layers.low;
  const coord_t reach = track.width / 2 + design.rules.trackGrid +
                        spacingBetween(design, track.kind, track.net(), track.kind, &shield, layer);
  edge_t middle = track.edge;
  // With width 200, grid 50 and spacing 150, reach is 100 + 50 + 150 = 300. Tracks up to 2400 long
  // are passed over, as 1200 goes off at each end. One of 5000 keeps a middle of 2600, tested 300
  // to either side.
  if (pointDistance(middle.start, middle.end) <= 8 * reach) return false;
  for (const bool atStart : {true, false}) lengthenEdge(middle, atStart, -4 * reach);
  const track_item_t around = trialTrack(design, *track.net(), middle, 2 * reach, layer);
  // A single piece of shield that touches the tested strip is enough, on whichever side and
  // however short.
  return !design.tree.visit(around.box, around.layers, [&](const item_part_t& part) {
    return isTrack(part.kind) && part.item->net() == &shield && copperTouches(*part.item, around);
  });
}

}  // namespace

left_over_t shieldNets(router_t& router, const std::vector<net_t*>& nets) {
  left_over_t left;
  bool anyHasShield = false;
  {
    const command_scope_t command(router.design, "Route Shielding");
    redraw_pause_t pause;
    const scoped_value_t shielding(router.push.operation().shielding, true);
    // Each net gets at most one reason. The tests also do the work: shieldSignal routes as its
    // condition is evaluated, and isBare is asked only after something was laid. Unassigned nets
    // are passed over without a reason.
    for (net_t* signal : nets) {
      if (signal->isUnassigned()) continue;
      net_t* shield = shieldNetOf(router.design, *signal);
      anyHasShield |= shield != nullptr;
      if (!shield)
        left.add(why_left_t::noShieldNet);
      else if (!shieldSignal(router, *signal, *shield))
        left.add(why_left_t::notShielded);
      else if (std::ranges::any_of(itemsOf(*signal), [&](item_t* item) {
                 return item->selected && takesShield(router.design, *item) &&
                        isBare(router.design, asTrack(*item), *shield);
               }))
        left.add(why_left_t::noRoom);
    }
    pause.setRepaint(anyHasShield);
  }
  // Stands outside the block above, so that the command and the pause in drawing have ended before
  // the message appears. An empty list of nets leads here too.
  if (!anyHasShield) {
    std::string text = MIOgetMessage(9250063, "None of the selected signals have a valid shield attribute.");
    // With a net chosen in the options, only the first line of the message is kept, and the name
    // that did not serve is added below it.
    if (const std::string& chosen = router.design.options.shieldSignal; !chosen.empty())
      text = text.substr(0, text.find('\n')) + "\n\"Shield net\" is " + chosen + ".";
    userInterface().showMessage(message_kind_t::warning, 9250063, text);
  }
  return left;
}

}  // namespace kavit
