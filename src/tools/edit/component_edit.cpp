/*
 * Moves and rotates components, swaps their sides and rotates bond pads. Component changes follow
 * one pattern: record the nets, the track ends and the nets already too close to wires, make the
 * change, ask firstObstacle whether it fits, then keep the tracks left behind clear or take the
 * cut ones back, and last refresh the connections. changeComponent does this within one call and
 * hands the test on as a check; component_drag_t spreads it from its constructor over its steps to
 * its destructor. Allowing errors leaves out the test.
 */
#include "tools/edit/component_edit.h"

#include <algorithm>
#include <cmath>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/ratsnest/connections.h"
#include "design/records/component_pads.h"
#include "runtime/program/user_interface.h"
#include "tools/drag/move_permission.h"

namespace kavit {

// Each net comes once, in the order it is met; pins without a pad are passed over.
std::vector<net_t*> netsAt(const component_t& component) {
  std::vector<net_t*> nets;
  const auto add = [&](const pad_item_t* pad) {
    if (pad && std::ranges::find(nets, pad->net()) == nets.end()) nets.push_back(pad->net());
  };
  for (const component_pin_t& pin : component.pins) add(pin.pad);
  for (const pad_item_t* pad : component.bondPads) add(pad);
  return nets;
}

namespace {

point_t placeOf(const component_t& component) {
  return {component.record->x, component.record->y};
}

void watchTracksAt(const component_t& component, narrow_ends_t& ends) {
  for (const net_t* net : netsAt(component)) ends.watchEnds(*net);
}

// Pads that have left their tracks may be near others now, and a connection reaches a plane beside its pad.
void shortenConnections(design_t& design, const component_t& component) {
  for (net_t* net : netsAt(component)) {
    if (net->isUnassigned()) continue;
    tellNetChanging(design, *net);
    refreshNetConnections(design, *net);
  }
}

bool hasLoadedTracks(const design_t& design, const component_t& component) {
  return std::ranges::any_of(component.pins, [&](const component_pin_t& pin) {
    return pin.pad && forEachContact(*pin.pad, [&](const item_t& contact, contact_side_t) {
             return contact.fixState == fix_state_t::preroute && isTrack(contact.kind) &&
                    !isWireBond(design, contact);
           });
  });
}

bool isParked(const design_t& design, const component_t& component) {
  return std::ranges::any_of(component.pins, [&](const component_pin_t& pin) {
    return pin.pad && liesOutside(design, pin.pad->position, pin.pad->layers);
  });
}

bool isOverBoardEdge(design_t& design, const component_t& component) {
  return std::ranges::any_of(component.pins, [&](const component_pin_t& pin) {
    return pin.pad && forEachConflict(design, *pin.pad, [](const item_t& other) {
             return other.kind == item_kind_t::board_outline;
           });
  });
}

// A component's name goes before the net: a pad of U1 on GND gives U1, while a track there gives
// "net GND".
std::string nameOf(const item_t& item) {
  if (isPadKind(item.kind) && asPad(item).component) return asPad(item).component->name();
  if (item.net() && !item.net()->isUnassigned()) return "net " + item.net()->name();
  switch (item.kind) {
    case item_kind_t::no_track_area:
    case item_kind_t::no_via_area:
      return "a keep-out area";
    case item_kind_t::board_outline:
    case item_kind_t::profile:
      return "the board's edge";
    default:
      return "copper without a net";
  }
}

// Nets that are too close where the component's nets have wire bonds.
net_pairs_t closeNetsAt(design_t& design, const component_t& component) {
  // Taken before the change, so that hitByWire can overlook pairs that were too close already.
  // minmax puts the two pointers in order, which makes (a, b) and (b, a) the same entry.
  net_pairs_t pairs;
  for (const net_t* net : netsAt(component))
    for (item_t* item : itemsOf(*net))
      if (isWireBond(design, *item))
        forEachConflict(design, *item, [&](const item_t& other) {
          pairs.insert(std::minmax({item->net(), other.net()}));
          return false;
        });
  return pairs;
}

// What goes along is off the board, but a wire whose other end stays may come to lie across it.
const item_t* hitByWire(design_t& design, const component_move_t& move, item_t& wire,
                        const net_pairs_t& closeBefore) {
  // A wire whose ends both go along needs no test against the rest that goes along. The
  // component's own pads are not indexed while it is off the board, so an end that is indexed, or
  // is no pad, is one that stays.
  const auto stays = [](const item_t& end, contact_side_t) { return end.indexed || !isPadKind(end.kind); };
  if (!forEachContact(wire, stays)) return nullptr;
  const box_t region = clearanceRegion(design, wire, 1);
  for (const auto* items : {&move.items(), &move.wireBonds()})
    for (item_t* other : *items)
      if (boxesOverlap(other->box, region) && other->net() != wire.net() &&
          !itemsSeparated(design, wire, *other) &&
          !closeBefore.contains(std::minmax({wire.net(), other->net()})))
        return other;
  return nullptr;
}

// The routing of a component goes along with it, and may be what does not fit.
std::string firstObstacle(design_t& design, const component_move_t& move, const narrow_ends_t& leftEnds,
                          const net_pairs_t& closeBefore) {
  // The first hit decides, in this order: conflicts with the board, wires across what goes along,
  // fixed tracks that need their pad. An empty string means that the component fits.
  std::string obstacle;
  for (const auto* items : {&move.items(), &move.wireBonds()})
    for (item_t* item : *items)
      if (forEachConflict(design, *item, [&](item_t& other) {
            // A wire bond that does not reach is reported as in conflict with itself, so this case
            // is told apart before any name is looked up.
            obstacle = &other == item
                           ? "A wire bond does not reach"
                           : (isRouting(item->kind) ? "Its tracks hit " : "Blocked by ") + nameOf(other);
            return true;
          }))
        return obstacle;
  for (item_t* wire : move.wireBonds())
    if (const item_t* hit = hitByWire(design, move, *wire, closeBefore))
      return "Its tracks hit " + nameOf(*hit);
  return leftEnds.fixedTracksAreClear(move.items()) ? "" : "A fixed track needs its pad";
}

// Calls change(check) for a component that leaves its tracks, where errors are not allowed with a check.
// Where that returns false, so does this, and tracks that were cut and joined meanwhile are as before. The
// check leaves word of what is in the way.
template <class Change>
bool changeComponent(design_t& design, component_t& component, std::string& obstacle, Change&& change) {
  // The nets, the watched ends and the close pairs all have to be recorded before change runs, to
  // describe the board as it was.
  changed_nets_t netsBefore(design);
  narrow_ends_t leftEnds(design);
  watchTracksAt(component, leftEnds);
  const net_pairs_t closeBefore = closeNetsAt(design, component);
  move_check_t check;
  if (!design.options.errors)
    check = [&](const component_move_t& move) {
      obstacle = firstObstacle(design, move, leftEnds, closeBefore);
      return obstacle.empty();
    };
  {
    // This scope ends before shortenConnections, so that deletions are done when the connections
    // are refreshed.
    const deferred_delete_t deferred(design);
    if (!change(check)) {
      netsBefore.takeBack();
      return false;
    }
    leftEnds.keepClear();
  }
  shortenConnections(design, component);
  return true;
}

// An angle option of 0 sets no step of its own, so turning goes by single degrees; 45 turns by 45.
int angleStep(const design_t& design) {
  return design.options.angle == 0 ? 1 : design.options.angle;
}

// 315 turned by 90 makes 405 and comes out as 45.
float turned(float angle, int by) {
  return std::fmod(angle + static_cast<float>(by), 360.0f);
}

std::vector<pad_item_t*> selectedPads(const design_t& design, item_kind_t kind) {
  std::vector<pad_item_t*> pads;
  for (const net_t* net : selectedNets(design))
    for (item_t* item : itemsOf(*net))
      if (item->kind == kind && item->selected) pads.push_back(&asPad(*item));
  return pads;
}

std::vector<component_t*> selectedComponents(const design_t& design) {
  std::vector<component_t*> components;
  // A component with several selected pads is entered once; otherwise one command would turn it
  // several times.
  for (const pad_item_t* pad : selectedPads(design, item_kind_t::pad))
    if (pad->component && std::ranges::find(components, pad->component) == components.end())
      components.push_back(pad->component);
  return components;
}

}  // namespace

component_drag_t::component_drag_t(design_t& design, component_t& component)
    : design_(design),
      component_(component),
      home_(placeOf(component)),
      netsBefore_(design),
      leftEnds_(design),
      closeBefore_(closeNetsAt(design, component)),
      leavesLoadedTracks_(hasLoadedTracks(design, component)) {
  watchTracksAt(component, leftEnds_);
  // Made last: home_, netsBefore_, closeBefore_ and the watched ends have to describe the board
  // before the move begins.
  move_.emplace(design, component, true);
}

component_drag_t::~component_drag_t() {
  {
    const deferred_delete_t deferred(design_);
    // move_ has to be finished first, since both ways then work on the tracks the component left.
    // A component that is back at home_ gets its cut tracks back, even if it was elsewhere in
    // between.
    move_.reset();
    isElsewhere() ? leftEnds_.keepClear() : netsBefore_.takeBack();
  }
  if (isElsewhere()) shortenConnections(design_, component_);
}

bool component_drag_t::isElsewhere() const {
  return placeOf(component_) != home_;
}

std::string component_drag_t::remark() const {
  // The remarks are ranked: parked, then over the edge, then loaded tracks. The edge is looked at
  // where errors are allowed, since otherwise firstObstacle names it as what blocks the step.
  if (!isElsewhere()) return "";
  if (isParked(design_, component_)) return PARKED;
  if (design_.options.errors && isOverBoardEdge(design_, component_)) return "Over the board's edge";
  return leavesLoadedTracks_ ? "Loaded tracks stay: Unfix them" : "";
}

drag_step_t component_drag_t::step(item_t& pad, point_t previous, point_t cursor) {
  const point_t from = placeOf(component_);
  // Rounding applies to the component's place, not the pad's: with the component at (100, 100),
  // its pad at (130, 100), the cursor at (152, 100) and a grid of 25, (122, 100) becomes (125,
  // 100) and the pad lands at (155, 100).
  const point_t to =
      nearGridPoint(translatePoint(from, pointDelta(asPad(pad).position, cursor)), design_.rules.trackGrid);
  obstacle_.clear();
  if (to == from) return stays(pad, previous);
  move_->moveTo(to);
  if (!design_.options.errors) obstacle_ = firstObstacle(design_, *move_, leftEnds_, closeBefore_);
  if (!obstacle_.empty()) {
    move_->moveTo(from);
    return stays(pad, previous);
  }
  return {drag_outcome_t::moved, &pad, cursor};
}

void fullMoveComponent(design_t& design, std::string_view name, point_t position, int side, int angle,
                       bool fixed) {
  component_t* component = findComponent(design, name);
  if (!component) return;
  // The active tool may be dragging this very component, so it has to end before the board is
  // recorded.
  endActiveTool(design);
  redraw_pause_t pause;
  pause.setRepaint(false);
  std::string ignored;
  // The check is not used and the change returns true, so the component goes where it is told
  // whatever is in the way; a fixed one is moved as well.
  changeComponent(design, *component, ignored, [&](const move_check_t&) {
    moveComponentTo(design, *component, position);
    if (component->record->rotation != static_cast<float>(angle))
      rotateComponent(design, *component, static_cast<float>(angle));
    setComponentSide(design, *component, side);
    return true;
  });
  component->record->fixed = fixed;
}

namespace {

// Calls change(component, check) for each that is not fixed.
template <class Change>
left_over_t changeComponents(design_t& design, const std::vector<component_t*>& components, Change&& change) {
  left_over_t left;
  // One that is fixed or finds no room does not hold up the others. Parked ones did move, and are
  // added so that the caller can tell.
  for (component_t* component : components) {
    if (component->isFixed())
      left.add(why_left_t::fixed);
    else if (!changeComponent(design, *component, left.obstacle,
                              [&](const move_check_t& check) { return change(*component, check); }))
      left.add(why_left_t::noRoom);
    else if (isParked(design, *component))
      left.add(why_left_t::parked);
  }
  return left;
}

}  // namespace

left_over_t rotateSelectedComponents(design_t& design) {
  const command_scope_t command(design, "Rotating");
  const redraw_pause_t pause;
  const std::vector<component_t*> components = selectedComponents(design);
  // Bond pads get their turn when no component pad is selected; each shows its own refusal, so
  // none of them appears in the result.
  if (components.empty())
    for (pad_item_t* bondPad : selectedPads(design, item_kind_t::bond_pad))
      rotateBondPadItem(design, *bondPad);
  return changeComponents(design, components, [&](component_t& component, const move_check_t& check) {
    return rotateComponent(design, component, turned(component.record->rotation, angleStep(design)), check);
  });
}

namespace {

// A component whose wires have no layer on the other side stays on its own.
bool wiresCanSwap(const design_t& design, const component_t& component) {
  return std::ranges::none_of(component.pins, [&](const component_pin_t& pin) {
    return pin.pad && forEachContact(*pin.pad, [&](const item_t& wire, contact_side_t) {
             return isWireBond(design, wire) && bondLayerOpposite(design.layers, wire.layers.low) == 0;
           });
  });
}

}  // namespace

left_over_t swapSelectedComponents(design_t& design) {
  const command_scope_t command(design, "Swapping");
  const redraw_pause_t pause;
  const std::vector<component_t*> components = selectedComponents(design);
  left_over_t left =
      changeComponents(design, components, [&](component_t& component, const move_check_t& check) {
        return setComponentSide(design, component, 1 - component.record->side, check);
      });
  for (const component_t* component : components)
    if (!wiresCanSwap(design, *component)) left.obstacle = "no layer for its wires";
  return left;
}

void rotateBondPadItem(design_t& design, pad_item_t& old) {
  if (const std::optional<refusal_t> refusal = whyNotMovable(design, old))
    return showRefusal(design, *refusal);
  const int step = angleStep(design);
  component_t* component = old.component;
  // The turned pad is made beside the old one and is not added to the design yet, so deleting it
  // is all that a refusal takes.
  pad_item_t& pad = *createPadItem(design, old.group, old.definition, old.position, component, old.pin,
                                   turned(old.angle, step), old.recordLayers, old.fixState);
  narrow_ends_t leftEnds(design);
  leftEnds.watchEnds(*old.net());
  if (!design.options.errors && !(itemIsClear(design, pad) && leftEnds.fixedTracksAreClear({&pad})))
    return deleteItem(design, &pad);

  if (component) tellComponentChanging(design, *component);
  tellNetChanging(design, *old.net());
  if (component) {
    component->bondPads[static_cast<size_t>(old.pin)] = &pad;
    // Takes the change in angle, not the new angle.
    adjustBondPadAngle(*component, old.pin, static_cast<float>(step));
  }
  const deferred_delete_t deferred(design);
  // Contacts are handed over while both pads exist. After the old one is deleted, forwarding leads
  // from it to the new pad for whoever still holds the old pointer.
  transferContacts(old, pad);
  addItemToDesign(design, pad);
  deleteItem(design, &old);
  forwardDeletedItems(design, old, pad);
  leftEnds.keepClear();
}

}  // namespace kavit
