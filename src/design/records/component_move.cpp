/*
 * Takes a component and what hangs on it off the board, changes its place, angle, side or record,
 * and puts everything back. The constructor collects the items and cuts them loose, the destructor
 * returns them, so a change has to happen while the object lives. A plain move shifts the
 * collected items; the other changes rebuild pads and areas from the component's record and swap
 * them for the old ones, so the record is always altered first. Each completed change ends in
 * arrive. The functions at the end wrap one change each, and two of them undo it when the caller's
 * check refuses the result.
 */
#include "design/records/component_move.h"

#include <algorithm>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/file/fields.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/records/component_pads.h"
#include "design/records/pad_shapes.h"
#include "geometry/coordinate.h"
#include "geometry/nearest_point.h"
#include "geometry/placement_rotation.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

// Null entries are left out, so callers can use each pad without a test.
std::vector<pad_item_t*> padsOf(const component_t& component) {
  std::vector<pad_item_t*> pads;
  for (const component_pin_t& pin : component.pins)
    if (pin.pad) pads.push_back(pin.pad);
  for (pad_item_t* pad : component.bondPads)
    if (pad) pads.push_back(pad);
  return pads;
}

// Finds the side on which the track touches `from` and gives the first contact of the opposite
// side. That is null where the track ends on nothing.
item_t* otherEnd(const item_t& track, const item_t& from) {
  return (contactSide(track, from) == AT_START ? track.end : track.start).first();
}

}  // namespace

// --- What moves ---

component_move_t::component_move_t(design_t& design, component_t& component, bool withRouting,
                                   bool withBondPads)
    : design_(design), component_(component), items_(design) {
  tellComponentChanging(design, component);

  const std::vector<pad_item_t*> pads = padsOf(component);
  for (item_t* area : component.areas) items_.add(*area);
  for (pad_item_t* pad : pads) items_.add(*pad);
  for (pad_item_t* pad : pads) {
    net_t& net = *pad->net();
    // An unassigned pad without a wire has nothing that could follow it, so its net is not
    // reported as changing.
    if (net.isUnassigned() && !hasWireBondTrack(design, *pad)) continue;
    tellNetChanging(design, net);
    takeWireBonds(*pad, withBondPads);
    if (withRouting && !net.isUnassigned()) takeRouting(*pad);
  }

  // The walks above go from contact to contact, so everything has to be collected before the items
  // are cut loose. The wires are taken off separately.
  items_.cutLoose();
  for (item_t* wire : wireBonds_) removeItemFromDesign(design, *wire);
}

// Undoes the constructor in reverse: the wires went last and come back first.
component_move_t::~component_move_t() {
  for (item_t* wire : wireBonds_) addItemToDesign(design_, *wire);
  items_.putBack();
}

// Bond pads of no component go with the wire, and other wires that end on them stretch, too.
void component_move_t::takeWireBonds(const item_t& pad, bool withBondPads) {
  const auto isFreeBondPad = [](const item_t& item) {
    return item.kind == item_kind_t::bond_pad && !asPad(item).component;
  };
  for (item_t* wire : listContacts(pad)) {
    // A wire may be reached from both of its ends. The search in the list keeps it from being
    // taken twice and ends the recursion.
    if (!isWireBond(design_, *wire) || std::ranges::find(wireBonds_, wire) != wireBonds_.end()) continue;
    wireBonds_.push_back(wire);
    items_.stretch(*wire);
    item_t* end = otherEnd(*wire, pad);
    // The walk goes one free bond pad deep. Starting from such a pad, its wires are still
    // recorded, but what lies at their other ends is left alone.
    if (!withBondPads || !end || !isFreeBondPad(*end) || isFreeBondPad(pad)) continue;
    items_.add(*end);
    takeWireBonds(*end, true);
  }
}

// Follows each contact of the pad outward, track by track. In pad, track, track, via, both tracks
// and the via are taken and the walk ends there. A fixed item or a wire bond ends it without being
// taken, whereas a junction is taken whatever its fix state.
void component_move_t::takeRouting(const item_t& pad) {
  std::vector<item_t*> tracks;
  for (item_t* first : listContacts(pad)) {
    const item_t* from = &pad;
    // Items taken before end the walk as well, so routing that closes a loop cannot keep it
    // running.
    for (item_t* item = first; item && !items_.contains(*item);) {
      const bool loose = item->fixState == fix_state_t::unfixed && !isWireBond(design_, *item);
      if (item->kind != item_kind_t::junction && !(loose && isRouting(item->kind))) break;
      items_.add(*item);
      if (!isTrack(item->kind)) break;
      tracks.push_back(item);
      item_t* next = otherEnd(*item, *from);
      // otherEnd needs to know from which item the next track is entered, or it could lead back.
      from = item;
      item = next;
    }
  }
  // Where the run ends on something that stays, it ends on a junction of its own.
  for (item_t* track : tracks)
    for (const contact_side_t side : {AT_START, AT_END}) {
      // Looked at only after all runs of this pad are collected, since the end of one track may be
      // an item that a later run takes along.
      item_t* end = (side == AT_START ? track->start : track->end).first();
      if (end && !items_.contains(*end)) items_.add(*insertJunctionBetween(design_, *track, *end));
    }
}

box_t component_move_t::extent() const {
  box_t box;
  for (const auto* items : {&items_.list(), &wireBonds_})
    for (const item_t* item : *items) extendBoxByBox(item->box, box);
  return box;
}

// --- Changes ---

// Farther out than a design may have it, it could not be saved.
void component_move_t::moveTo(point_t position) {
  // Limited before the offset is worked out, so that the items and the record arrive at the same
  // place.
  position = {std::clamp(position.x, -MAX_POSITION, MAX_POSITION),
              std::clamp(position.y, -MAX_POSITION, MAX_POSITION)};
  rif_component_rec_t& record = *component_.record;
  const point_t by = pointDelta({record.x, record.y}, position);
  for (item_t* item : items_.list()) translateItem(design_, *item, by.x, by.y, true);
  record.x = position.x;
  record.y = position.y;
  arrive();
}

// The angle is absolute. The record gets it first because replaceItems builds from the record, and
// the companions come last because turnedPosition reads the places of the new pads.
void component_move_t::turnTo(float angle) {
  const float by = angle - component_.record->rotation;
  component_.record->rotation = angle;
  replaceItems(true);
  // Companions turn by the difference: from 30 to 120 that is 90, or -90 for a mirrored component.
  turnCompanions(componentMirrored(component_) ? -by : by);
  arrive();
}

// The component's own pads are rounded in another way, and what stood on one of them still does.
point_t component_move_t::turnedPosition(const item_t& item, point_t centre, float angle) const {
  for (const item_t* other : listContacts(item))
    if (isPadKind(other->kind) && asPad(*other).component == &component_) return referencePoint(*other);
  return rotatePoint(referencePoint(item), centre, angle);
}

// What moves along without being part of the component.
void component_move_t::turnCompanions(float angle) {
  const point_t centre{component_.record->x, component_.record->y};
  // Loops over a copy, because replacing a bond pad changes the list.
  for (item_t* item : std::vector<item_t*>(items_.list())) {
    // replaceItems has already built these at the new angle; turning them here would turn them
    // twice.
    if (isArea(item->kind) || (isPadKind(item->kind) && asPad(*item).component)) continue;
    if (isTrack(item->kind)) {
      const edge_t& edge = asTrack(*item).edge;
      setTrackEnds(design_, *item, rotatePoint(edge.start, centre, angle),
                   rotatePoint(edge.end, centre, angle));
      continue;
    }
    const point_t position = turnedPosition(*item, centre, angle);
    if (item->kind == item_kind_t::bond_pad) {
      const pad_item_t& pad = asPad(*item);
      // A free bond pad has an angle of its own, so it is made anew with the turn added. Moving it
      // would only change its position.
      items_.replace(*item, *createPadItem(design_, pad.group, pad.definition, position, nullptr, 0,
                                           pad.angle + angle, pad.recordLayers, pad.fixState));
    } else {
      moveItemToPoint(design_, *item, position);
    }
  }
  // Waits until every companion is turned, since the junction, its tracks and the copper must all
  // have arrived before contact can be judged.
  for (item_t* item : items_.list())
    if (item->kind == item_kind_t::junction) keepOnCopper(*item);
}

// With every turn the ends of tracks are rounded, and may drift off the border of the component's copper.
void component_move_t::keepOnCopper(item_t& junction) {
  const std::vector<item_t*> contacts = listContacts(junction);
  for (item_t* area : contacts) {
    // A junction that still touches the copper keeps its exact place; only a lost contact is
    // mended. The tracks that end on the junction must then follow it.
    if (!isCopperArea(area->kind) || itemsConnected(design_, junction, *area)) continue;
    const point_t at = nearestPointOnOutlines(asArea(*area).outline, referencePoint(junction));
    moveItemToPoint(design_, junction, at);
    for (item_t* track : contacts)
      if (isTrack(track->kind)) snapTrackToContacts(design_, *track);
  }
}

// Closes every change: the wires were left stretching between their contacts, so their ends are
// now drawn to where those contacts are.
void component_move_t::arrive() {
  for (item_t* wire : wireBonds_) snapTrackToContacts(design_, *wire);
  items_.updateLayerParts();
}

// Either side may be null: an old item without successor is dropped, a new one without predecessor
// is added, and with neither nothing happens.
void component_move_t::replaceItem(item_t* old, item_t* replacement) {
  if (old && replacement)
    items_.replace(*old, *replacement);
  else if (old)
    items_.dropTerminal(*old);
  else if (replacement)
    items_.addTerminal(*replacement);
}

// Builds pads and areas again as the record says.
bool component_move_t::replaceItems(bool mayLosePads) {
  // The new pads are complete before any old one is touched. A refusal therefore only has to
  // delete the new ones, and the component is as it was.
  const component_pads_t created = buildComponentPads(design_, component_);
  if (!mayLosePads)
    for (size_t i = 0; i < created.pads.size(); ++i) {
      const pad_item_t* old = component_.pins[i].pad;
      // What counts as a loss is a pad on a real net that has no counterpart any more. Unassigned
      // pads may vanish even when mayLosePads is false.
      if (!old || created.pads[i] || old->net()->isUnassigned()) continue;
      for (const auto* pads : {&created.pads, &created.bondPads})
        for (pad_item_t* pad : *pads) deleteItem(design_, pad);
      return false;
    }

  for (size_t i = 0; i < created.pads.size(); ++i) {
    pad_item_t* old = component_.pins[i].pad;
    setPinPad(component_.pins[i], created.pads[i]);
    replaceItem(old, created.pads[i]);
  }
  // The two lists may differ in length. With two old pads and three new ones, the old list is
  // filled up with a null and the third pad is added; the other way round, the surplus one is
  // dropped. Areas are paired by index in the same manner below.
  const size_t bondPads = std::max(component_.bondPads.size(), created.bondPads.size());
  component_.bondPads.resize(bondPads);
  for (size_t i = 0; i < bondPads; ++i)
    replaceItem(component_.bondPads[i], i < created.bondPads.size() ? created.bondPads[i] : nullptr);
  component_.bondPads = created.bondPads;

  const std::vector<item_t*> areas = createComponentAreas(design_, component_);
  for (size_t i = 0; i < std::max(areas.size(), component_.areas.size()); ++i)
    replaceItem(i < component_.areas.size() ? component_.areas[i] : nullptr,
                i < areas.size() ? areas[i] : nullptr);
  component_.areas = areas;
  return true;
}

// The package must be resolved before the pads are built from it. The record is taken as given, so
// connected pads may be lost.
void component_move_t::followRecord() {
  resolveComponentPackage(component_);
  replaceItems(true);
  arrive();
}

// --- The other side ---

namespace {

bool isOnSecondSide(const design_t& design, const item_t& wire) {
  return design.layers.lowerBond.contains(wire.layers.low);
}

}  // namespace

// Packages may have other pads on the second side.
std::string alternateOnSide(const design_t& design, const component_t& component, int side) {
  // A pair is read in both directions. With the pair T and B, a component with T gets B on side 1,
  // and one with B gets T on side 0. If its package has no such alternate, it keeps the present
  // one.
  const std::string& alternate = component.record->alternate;
  const rif_side_pair_t* pair =
      side != 0 ? findSidePairByFirst(design, alternate) : findSidePairBySecond(design, alternate);
  if (!pair) return alternate;
  const std::string& other = side != 0 ? pair->second : pair->first;
  return findPackageAlternate(component, other) ? other : alternate;
}

// Wires that are on the wanted side already always fit. The others need a bond layer opposite
// their own, and bond pads at their ends that exist on it. putOnSide asks this once the record
// names the new side.
bool component_move_t::wireBondsFit(int side) const {
  return std::ranges::all_of(wireBonds_, [&](const item_t* wire) {
    if (isOnSecondSide(design_, *wire) == (side != 0)) return true;
    const layer_t layer = bondLayerOpposite(design_.layers, wire->layers.low);
    if (layer == 0) return false;
    return std::ranges::all_of(listContacts(*wire), [&](const item_t* end) {
      if (end->kind != item_kind_t::bond_pad) return true;
      const pad_item_t& bondPad = asPad(*end);
      // A bond pad of the component changes sides with it, any other one stays as it is.
      return bondPad.component
                 ? padstackOnLayer(design_, *bondPad.definition, componentSide(component_), layer)
                 : itemPresentOnLayer(design_, bondPad, layer);
    });
  });
}

bool component_move_t::putOnSide(int side, const std::string& alternate) {
  rif_component_rec_t& record = *component_.record;
  const auto belongsToNet = [](const item_t* area) { return !area->net()->isUnassigned(); };
  // Checked before the record is touched, so there is nothing to restore.
  if (std::ranges::any_of(component_.areas, belongsToNet)) return false;
  const int oldSide = record.side;
  const std::string oldAlternate = record.alternate;
  record.alternate = alternate;
  record.side = side;
  resolveComponentPackage(component_);

  const bool wiresFit = wireBondsFit(side);
  // The wires are tested first because replaceItems changes the items when it succeeds. If either
  // refuses, no item has been swapped, and restoring the record and its package is enough.
  if (!wiresFit || !replaceItems(false)) {
    record.side = oldSide;
    record.alternate = oldAlternate;
    resolveComponentPackage(component_);
    if (wiresFit)
      userInterface().showMessage(
          message_kind_t::warning, 9250000,
          MIOplug(MIOgetMessage(9250000,
                                "Component %s may not be swapped: one or more connected pads has no "
                                "definition on the swapped layer."),
                  {component_.name()}));
    return false;
  }
  // Only done now, as wireBondsFit works from the layers that the wires had before. The parts of a
  // wire carry their own layers and must change with it.
  for (item_t* wire : wireBonds_) {
    if (isOnSecondSide(design_, *wire) == (side != 0)) continue;
    const layer_t layer = bondLayerOpposite(design_.layers, wire->layers.low);
    wire->layers = {layer, layer};
    for (item_part_t* part : wire->parts) part->layers = wire->layers;
  }
  arrive();
  return true;
}

// --- For tools and delta files ---

void moveComponentTo(design_t& design, component_t& component, point_t position) {
  // The temporary lives to the end of the statement, so the items are back on the board when this
  // returns. Loose routing moves along here, unlike in the functions below.
  component_move_t(design, component, true).moveTo(position);
}

bool rotateComponent(design_t& design, component_t& component, float angle, const move_check_t& isClear) {
  const float before = component.record->rotation;
  component_move_t move(design, component, false);
  move.turnTo(angle);
  // The check runs while the component is still off the board, so it does not meet its own items.
  // An empty check accepts the result.
  if (!isClear || isClear(move)) return true;
  move.turnTo(before);
  return false;
}

bool setComponentSide(design_t& design, component_t& component, int side, const move_check_t& isClear) {
  const int before = component.record->side;
  if (side == before) return true;
  // A copy, because putOnSide overwrites the record's alternate and this one is needed for the way
  // back.
  const std::string alternate = component.record->alternate;
  // Free bond pads are not taken along in a flip. They stay in place, and wireBondsFit requires
  // them to be present on the opposite layer.
  component_move_t move(design, component, false, false);
  if (!move.putOnSide(side, alternateOnSide(design, component, side))) return false;
  // Both tests judge the flipped state, so they can only come after putOnSide.
  if (!copperReachesNets(component) && (!isClear || isClear(move))) return true;
  move.putOnSide(before, alternate);
  return false;
}

void applyComponentSide(design_t& design, component_t& component) {
  component_move_t(design, component, false).followRecord();
}

}  // namespace kavit
