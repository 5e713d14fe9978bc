/*
 * Describes the selected items and error markers as blocks of labelled lines, and notes for each
 * block the line where it begins and a handle of its item, so that a place in the text can be
 * traced back to the design. queryReport walks the selected nets and then the markers; for each
 * selected item a description_t writes the text while it is constructed. Rerooting the nets
 * changes the design, so this report is not a mere reader.
 */
#include "reports/text/query.h"

#include <algorithm>
#include <ranges>

#include "checks/delay_check.h"
#include "checks/item_classes.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/items/item_geometry.h"
#include "design/items/wire_bonds.h"
#include "design/settings/units.h"
#include "reports/names.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

// The wire bond is tested before the kind, since its kind alone would give it another name.
std::string typeOf(const design_t& design, const item_t& item) {
  if (item.kind == item_kind_t::pad)
    return formatted("PAD  %s-%d", componentName(asPad(item)), pinNumber(asPad(item)));
  if (isWireBond(design, item)) return "Wire bond";
  const point_t size = pointDelta(item.box.ll, item.box.ur);
  // A box as wide as it is high means 45 degrees: 300 by 300 does, 300 by 200 gets the plain name
  // of the kind.
  return item.kind == item_kind_t::angled_track && size.x == size.y ? "45 Deg ANGLED TRACK"
                                                                    : itemKindName(item.kind);
}

std::string statusOf(const item_t& item) {
  // Being fixed or held comes first, so a preroute that is fixed shows as "fixed".
  return isFixedOrHeld(item)                      ? "fixed"
         : item.fixState == fix_state_t::preroute ? "unfixed preroute"
                                                  : "unfixed";
}

std::string exitsOf(const item_t& pad) {
  // Bits other than the four sides are masked off, or the comparison with ALL_SIDES could fail.
  // TOP and LEFT together give "North West ".
  const int sides = pad.sides & ALL_SIDES;
  if (sides == ALL_SIDES) return "All";
  std::string text;
  for (const auto& [side, name] :
       {std::pair{TOP, "North "}, {RIGHT, "East "}, {BOTTOM, "South "}, {LEFT, "West "}})
    if (sides & side) text += name;
  return sides == 0 ? "None" : text;
}

// The lines about one item, each a label and a value.
class description_t {
 public:
  // The label width follows the longest label of each sort: "required spacing" has 16 letters,
  // "N-N length" has 10. It has to be set before the body runs, because add() pads with it.
  description_t(design_t& design, item_t& item)
      : design_(design), labelWidth_(item.kind == item_kind_t::error_letter ? 17 : 10) {
    if (item.kind == item_kind_t::error_letter)
      describeMarker(asError(item));
    else
      describeItem(item);
  }

  std::string text;

 private:
  void add(const char* label, const std::string& value) {
    text += formatted("%-*s: ", labelWidth_, label) + value + '\n';
  }
  std::string length(double value) const { return formatLength(design_.rules.units, value); }
  std::string point(point_t p) const { return formatPointLength(design_.rules.units, p); }

  void describeMarker(const error_item_t& marker) {
    add("type", formatted("%s %c", itemKindName(marker.kind), drcClassLetter(marker.errorClass)));
    add("error type", std::string(drcClassName(marker.errorClass)));
    add("error layer", std::to_string(marker.layers.low));
    add("position", point(referencePoint(marker)));
    // A bond length marker is measured against the two limits of the rules, so it shows no
    // spacing; its first item must be set, as the length is read from it.
    if (marker.errorClass == BOND_LENGTH) {
      add("wirebond length", length(itemLength(*marker.first)));
      add("minimum length", length(design_.rules.minBondLength));
      add("maximum length", length(design_.rules.maxBondLength));
    } else {
      const display_units_t& units = design_.rules.units;
      const coord_t required = marker.required, actual = marker.measured;
      // Negative values are no lengths here: a required one reads "none", a measured one
      // "overlap".
      add("required spacing", required < 0 ? "none" : formatLengthBeside(units, required, actual));
      add("actual spacing", actual < 0 ? "overlap" : formatLengthBeside(units, actual, required));
    }
  }

  void describeItem(item_t& item) {
    const item_kind_t kind = item.kind;
    const bool isConnection = kind == item_kind_t::connection;
    add("type", typeOf(design_, item));
    if (!isConnection) describeLayers(item.layers);
    if (isConnection || isCopperArea(kind) || isPadKind(kind) || isTrack(kind))
      add("net", item.net()->isUnassigned() ? "none" : item.net()->name());
    if (kind == item_kind_t::bond_pad || isRouting(kind)) add("status", statusOf(item));
    if (isConnection || isTrack(kind)) describeLine(item);
    if (kind == item_kind_t::routing_area) add("name", asArea(item).name);
    if (isPadKind(kind)) describePad(asPad(item));
  }

  void describeLayers(layer_span_t layers) {
    if (layers.low == layers.high)
      add("layer", std::to_string(layers.low));
    else
      add("layers", formatted("%d - %d", layers.low, layers.high));
  }

  void describeLine(item_t& item) {
    const line_t ends = itemEndPoints(item);
    add("start", point(ends.start));
    add("end", point(ends.end));
    add("length", length(itemLength(item)));
    // Connections end here, since asTrack below needs a track for the width.
    if (!isTrack(item.kind)) return;
    double run = 0;
    // Adds up the tracks that collectTrackRun finds from this one, while "length" above is that of
    // the single item.
    for (const item_t* track : collectTrackRun(design_, item)) run += itemLength(*track);
    add("N-N length", length(run));
    add("width", length(asTrack(item).width));
  }

  void describePad(const pad_item_t& pad) {
    // For a bond pad the pin number comes from the pad at the end of its wire bond, but the
    // component name from the bond pad itself. Without such a pad the line is left out.
    if (const pad_item_t* terminal =
            pad.kind == item_kind_t::bond_pad ? wireBondPadAtEnd(design_, pad) : nullptr)
      add("terminal", formatted("%s-%d", componentName(pad), pinNumber(*terminal)));
    add("position", point(pad.position));
    add("pad type", pad.definition ? pad.definition->name() : "");
    // Exits and attributes are written for plain pads; bond pads stop here.
    if (pad.kind != item_kind_t::pad) return;
    add("exit", exitsOf(pad));
    // Both the component and its attributes may be null, and either case gives no lines.
    // Attributes bypass add(), so their names are not padded.
    if (const auto* attributes = pad.component ? pad.component->pins[pad.pin].attributes : nullptr)
      for (const rif_attr_t& attribute : *attributes) text += attribute.name + " : " + attribute.value + '\n';
  }

  design_t& design_;
  int labelWidth_;
};

}  // namespace

report_t queryReport(design_t& design) {
  report_t report{"Query"};
  int line = 1;
  const auto addSelected = [&](auto&& items) {
    for (item_t* item : items) {
      // The interrupt is asked about for selected items alone. A skipped item adds neither text
      // nor lines, and blocks already written remain.
      if (!item->selected || checkInterrupt()) continue;
      // The separator belongs to the block after it, so the noted line of a later block is that of
      // the stars.
      const std::string block =
          (report.blocks.empty() ? "" : "    *    *    *\n\n") + description_t(design, *item).text + '\n';
      report.blocks.push_back({line, design.store.handle(item)});
      report.text += block;
      // Counted from the finished block, so separator, attributes and the closing blank line are
      // included and the next number stays right.
      line += static_cast<int>(std::ranges::count(block, '\n'));
    }
  };
  for (net_t* net : selectedNets(design)) {
    // Comes before itemsOf, so that the walk already follows the net from its terminal. Unassigned
    // nets are listed without it.
    if (!net->isUnassigned()) rerootNetAtTerminal(design, *net);
    addSelected(itemsOf(*net));
  }
  // Markers follow after the nets, the last of the design's list first.
  addSelected(design.errorMarkers | std::views::reverse);
  return report;
}

}  // namespace kavit
