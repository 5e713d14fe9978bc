/*
 * Leads unrouted pads out to a via with a short piece of track, along offsets from a footprint
 * file or, for components without an entry there, straight out of the package. run() first lists
 * the candidates, then handles them one at a time: fanOut() finds the offsets, turns them to board
 * positions, fits the end to the grid or to a via already there, and inserts the result if it has
 * room. Reasons for pads left alone are gathered on the way. After the run, copper of the same net
 * that touches is joined.
 */
#include "tools/fanout/fan_out.h"

#include <algorithm>
#include <bit>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/join_copper.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/separation.h"
#include "design/records/component_pads.h"
#include "design/settings/locked_redraw.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/formatted.h"
#include "tools/fanout/fanout_chain.h"
#include "tools/fanout/footprint_file.h"
#include "tools/fanout/footprint_options.h"
#include "tools/fanout/new_fanout.h"

namespace kavit {

namespace {

// Whether the pin and the one before it, or after the first one, lie on one horizontal line of the board.
bool liesInRow(const component_t& component, size_t pin) {
  // The first pin has none before it and is compared with the second. A component with a single
  // pin, or with a pad missing, gives false.
  const size_t other = pin > 0 ? pin - 1 : 1;
  if (other >= component.pins.size()) return false;
  const pad_item_t *pad = component.pins[pin].pad, *neighbour = component.pins[other].pad;
  return pad && neighbour && pad->position.y == neighbour->position.y;
}

}  // namespace

int padExitDirection(const component_t& component, int pin) {
  const rif_package_alternate_t* package = component.record->packageAlternate;
  // A negative pin turns into a huge index here and is caught by the range test, giving 0.
  const auto index = static_cast<size_t>(pin);
  if (!package || index >= package->pins.size()) return 0;
  const int sides = package->pins[index].sideCode & ALL_SIDES;
  const bool isOdd = pin % 2 != 0;
  // A pin open to all four sides takes them in turn: pins 0 to 3 get bits 1, 2, 4 and 8, and pin 4
  // starts again with 1.
  if (sides == ALL_SIDES) return 1 << pin % 4;
  // Also reached with a third side allowed. Left and right then win, and the third side is
  // ignored.
  if ((sides & LEFT_RIGHT) == LEFT_RIGHT) return isOdd ? RIGHT : LEFT;
  // With just bottom and top, odd pins leave at the top. If left or right is allowed too and the
  // pin lies in a row with its neighbour, the two are exchanged: pin 3 then leaves at the bottom
  // instead.
  if ((sides & BOTTOM_TOP) == BOTTOM_TOP)
    return isOdd != (sides != BOTTOM_TOP && liesInRow(component, index)) ? TOP : BOTTOM;
  // Two sides that meet at a corner, such as left and top, give no clear direction and so 0.
  return std::has_single_bit(static_cast<unsigned>(sides)) ? sides : 0;
}

namespace {

// Of a bond pad: the only pin that its wire bonds lead to, or else the first one.
int pinIndexOf(const design_t& design, const pad_item_t& pad) {
  if (pad.kind == item_kind_t::pad) return pad.pin;
  std::vector<int> pins;
  forEachContact(pad, [&](item_t& wire, contact_side_t side) {
    const item_t* end = isWireBond(design, wire) ? followTrack(wire, side) : nullptr;
    if (end && end->kind == item_kind_t::pad) pins.push_back(asPad(*end).pin);
    return false;
  });
  // Each wire is counted, so two wires to the same pin also fall back to 0.
  return pins.size() == 1 ? pins.front() : 0;
}

class fan_out_t {
 public:
  fan_out_t(design_t& design, const footprint_options_t& options, const footprint_table_t& table)
      : design_(design), options_(options), table_(table) {}

  left_over_t run() {
    // The candidates are listed before anything is inserted, as a fan-out changes the nets that
    // the loop works on.
    for (pad_item_t* pad : candidates()) {
      if (checkInterrupt()) return {};
      // Asked at the pad's turn and not in candidates(), because earlier fan-outs may have changed
      // the net's connections.
      if (!connectionAt(*pad)) continue;
      const footprint_symbol_t* footprint = footprintOf(*pad->component);
      // Too high a pad number ends the run. The reasons gathered so far are dropped, while
      // fan-outs already inserted stay.
      if (footprint && refuseTooManyPins(*footprint, *pad->component)) return {};
      left_.add(fanOut(*pad, footprint));
    }
    // Only a component says on which side a pad is left.
    for (const net_t* net : selectedNets(design_))
      for (const item_t* item : itemsOf(*net))
        if (item->selected && item->kind == item_kind_t::bond_pad && !asPad(*item).component &&
            connectionAt(*item))
          left_.add(why_left_t::ofNoComponent);
    return left_;
  }

 private:
  bool isCandidate(const pad_item_t* pad) const {
    if (!pad || !pad->selected || pad->net()->isUnassigned()) return false;
    const int layer = padRoutingLayer(design_, *pad);
    // A pad without a routing layer of its own qualifies if it spans several layers and has no
    // fan-out yet. Otherwise the layer must be free of one and have a track width for the net.
    if (layer == 0) return pad->layers.low != pad->layers.high && !padHasFanout(design_, *pad);
    return !padHasFanoutOnLayer(design_, *pad, layer) &&
           netTrackWidth(design_, *pad->net(), layer, design_.options.widthType) != 0;
  }

  std::vector<pad_item_t*> candidates() const {
    std::vector<pad_item_t*> pads;
    for (const auto& component : design_.components) {
      for (pad_item_t* bondPad : component->bondPads)
        if (isCandidate(bondPad)) pads.push_back(bondPad);
      for (const component_pin_t& pin : component->pins)
        if (isCandidate(pin.pad)) pads.push_back(pin.pad);
    }
    return pads;
  }

  const footprint_symbol_t* footprintOf(const component_t& component) const {
    const auto found = std::ranges::find_if(table_, [&](const footprint_symbol_t& symbol) {
      return symbol.symbolName == symbolNameOf(component) &&
             symbol.alternateName == component.record->alternate;
    });
    return found == table_.end() ? nullptr : &*found;
  }

  static bool refuseTooManyPins(const footprint_symbol_t& footprint, const component_t& component) {
    // Bond pads count along with pins: 14 pins and 2 bond pads allow numbers up to 16, and an
    // entry for 17 is refused.
    const int most = static_cast<int>(component.pins.size() + component.bondPads.size());
    int last = 0;
    for (const footprint_pin_t& pin : footprint.pins) last = std::max(last, pin.pinNumber);
    if (last <= most) return false;
    userInterface().showMessage(
        message_kind_t::warning, 9250059,
        MIOgetMessage(9250059, "Too many footprints defined for symbol.") +
            formatted("\nThe file goes up to pad %d, %s to %d.", last, component.name().c_str(), most));
    return true;
  }

  std::vector<point_t> storedOffsets(const pad_item_t& pad, const footprint_symbol_t& footprint) const {
    const auto found = std::ranges::find_if(footprint.pins, [&](const footprint_pin_t& pin) {
      // The file counts from 1 and pinIndexOf() from 0. A bond pad matches by the pin it is wired
      // to or by its own footprint number, whichever entry comes first.
      return pin.pinNumber == pinIndexOf(design_, pad) + 1 || pin.pinNumber == footprintPinNumber(pad);
    });
    return found == footprint.pins.end() ? std::vector<point_t>() : found->points;
  }

  // Every other pad of a row has the second length.
  point_t straightOffset(const pad_item_t& pad, int layer, const box_t& via) const {
    const component_t& component = *pad.component;
    const int pin = pinIndexOf(design_, pad), direction = padExitDirection(component, pin);
    // Pin 5 gets the second length if pin 4 leaves on the same side, which sets neighbouring vias
    // in two rows. If pin 4 leaves on the other side, there is nothing to stagger and the first
    // length holds.
    const bool isStaggered = pin % 2 != 0 && padExitDirection(component, pin - 1) == direction;
    const coord_t length = isStaggered ? options_.length2 : options_.length1;

    // Stays at zero when lengths count between centres, so that the offset is the length alone.
    box_t touching{{0, 0}, {0, 0}};  // the centres of vias that touch the pad
    if (!options_.lengthBetweenCentres) {
      const float turnedBy = pad.kind == item_kind_t::bond_pad
                                 ? component.record->bondPads[static_cast<size_t>(pad.pin)].angle
                                 : 0;
      const box_t copper =
          padstackExtent(design_, *pad.definition, componentSide(component), turnedBy, layer);
      // With copper from -30 to 30 and a via from -20 to 20, the via touches with its centre at
      // -50 or 50. A length of 10 to the left then gives -60, which leaves a gap of 10 between the
      // edges.
      touching = {pointDelta(via.ur, copper.ll), pointDelta(via.ll, copper.ur)};
    }
    if (direction == LEFT) return {touching.ll.x - length, 0};
    if (direction == BOTTOM) return {0, touching.ll.y - length};
    // The last case stands for the top. A direction of 0 would end up here too, so fanOut() rules
    // it out beforehand.
    return direction == RIGHT ? point_t{touching.ur.x + length, 0} : point_t{0, touching.ur.y + length};
  }

  // The via of its net that the new one would overlap.
  static pad_item_t* viaThere(const net_t& net, point_t at, const fanout_via_t& via) {
    // An existing via serves if it covers the layers of the new one and lies closer than one via
    // width. A spiral via never shares.
    const layer_span_t span = via.choice.span;
    for (item_t* item : itemsOf(net))
      if (item->kind == item_kind_t::via && !via.choice.spiral && item->layers.contains(span.low) &&
          item->layers.contains(span.high) &&
          pointDistance(asPad(*item).position, at) < via.extent.ur.x - via.extent.ll.x)
        return &asPad(*item);
    return nullptr;
  }

  std::optional<why_left_t> fanOut(pad_item_t& pad, const footprint_symbol_t* footprint) {
    const int layer = padRoutingLayer(design_, pad);
    // The tests from here to fits() return before anything is inserted, so a refused pad leaves
    // the board as it was.
    if (const auto why = whyBarred(design_, pad, layer)) return why;
    std::vector<point_t> points = footprint ? storedOffsets(pad, *footprint) : std::vector<point_t>();
    if (footprint && points.empty()) return why_left_t::notInFootprintFile;
    if (!footprint && padExitDirection(*pad.component, pinIndexOf(design_, pad)) == 0)
      return why_left_t::noSideToLeave;
    const std::optional<fanout_via_t> via = viaPadExtent(design_, options_, *pad.net(), layer);
    if (!via) return why_left_t::noVia;
    if (!footprint) points = {straightOffset(pad, layer, via->extent)};
    if (!footprint && points.front() == point_t{}) return why_left_t::noFanoutLength;

    for (point_t& point : points) {
      const point_t offset = footOffsetToBoard(*pad.component, point);
      // Added as floating point, so that a position near the limit does not overflow before
      // toCoordPoint() converts it.
      point = toCoordPoint({1.0 * pad.position.x + offset.x, 1.0 * pad.position.y + offset.y});
    }
    const point_t onGrid = nearGridPoint(points.back(), design_.rules.viaGrid);
    // The grid point is added behind the offset and does not replace it: the track keeps its given
    // path and ends with a short piece to the grid.
    if (!options_.viasOffGrid && onGrid != points.back()) points.push_back(onGrid);
    pad_item_t* const there = viaThere(*pad.net(), points.back(), *via);
    // Comes after the grid step, so the track ends exactly on the existing via even if that lies
    // off the grid.
    if (there) points.back() = there->position;
    new_fanout_t fanout(design_, pad, layer, points, *via);
    if (!fanout.fits()) return why_left_t::noRoom;
    // Tested for straight fan-outs only. Such a via is inserted all the same; the reason merely
    // tells the user about it.
    const bool touches = !footprint && hasViaOnPad(fanout.items(), pad);
    if (there)
      fanout.insertUpTo(*there);
    else
      fanout.insert({connectionAt(pad)});
    return touches ? std::optional(why_left_t::touchesVia) : std::nullopt;
  }

  design_t& design_;
  // References only: the options and the table must outlive the run, as they do in
  // routeFootprints().
  const footprint_options_t& options_;
  const footprint_table_t& table_;
  left_over_t left_;
};

}  // namespace

left_over_t routeFootprints(design_t& design, footprint_options_t& options) {
  const command_scope_t command(design, "Footprint Routing");
  // Without a file name the table is empty and each pad goes straight out. No table at all means
  // that reading failed, and then nothing is routed.
  const std::optional<footprint_table_t> table =
      options.fileName.empty() ? footprint_table_t() : readFootprintFile(options.fileName);
  if (!table) return {};
  // Written back to the caller's options: a second length of 0 means no staggering.
  if (options.length2 == 0) options.length2 = options.length1;
  const locked_redraw_t redraw(design);
  const left_over_t left = fan_out_t(design, options, *table).run();
  // A fan-out may end on a neighbour of the same net.
  for (net_t* net : selectedNets(design)) joinTouchingCopper(design, *net);
  return left;
}

}  // namespace kavit
