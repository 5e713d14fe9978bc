/*
 * Turns the fan-outs of whole components into footprints and merges them into a footprint table
 * that is then written out. selectedFootprints finds the components through their selected pads
 * and footprintOf records each one; storeFootprint then puts them into the table read from the
 * current file. Corners are kept as offsets from their pad in the component's frame, so they do
 * not depend on where the component stands.
 */
#include "tools/fanout/footprint_capture.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "geometry/coordinate.h"
#include "runtime/files/files.h"
#include "tools/fanout/fanout_chain.h"
#include "tools/fanout/footprint_file.h"
#include "tools/fanout/footprint_options.h"

namespace kavit {

namespace {

footprint_symbol_t footprintOf(const design_t& design, const component_t& component) {
  footprint_symbol_t symbol{symbolNameOf(component), component.record->alternate, {}};
  const auto capture = [&](const pad_item_t* pad) {
    const fanout_chain_t chain = pad ? fanoutOf(design, *pad) : fanout_chain_t{};
    if (chain.items.empty()) return;
    footprint_pin_t& pin = symbol.pins.emplace_back(footprintPinNumber(*pad));
    // For an unrotated, unmirrored component, a pad at (500, 500) with a corner at (600, 500)
    // stores (100, 0).
    for (const point_t corner : chain.corners)
      pin.points.push_back(boardOffsetToFoot(component, pointDelta(pad->position, corner)));
    // A via right on the pad has no corners; the single zero offset records that it is there.
    if (pin.points.empty()) pin.points.push_back({0, 0});
  };
  for (const component_pin_t& pin : component.pins) capture(pin.pad);
  for (const pad_item_t* bondPad : component.bondPads) capture(bondPad);
  std::ranges::reverse(symbol.pins);
  return symbol;
}

// The condition holds a reference to the symbol, so it must be used before the symbol is moved
// from.
auto sameNamesAs(const footprint_symbol_t& symbol) {
  return [&symbol](const footprint_symbol_t& other) {
    return other.symbolName == symbol.symbolName && other.alternateName == symbol.alternateName;
  };
}

// Pins that the new footprint lacks stay as they were stored.
void storeFootprint(footprint_table_t& table, footprint_symbol_t symbol) {
  // If pins 1, 2 and 3 are stored and the new footprint has 2 and 4, the result has 2 and 4 as new
  // and 1 and 3 as stored. The old pins are copied before the erasing below, which would leave
  // `old` invalid.
  const auto old = std::ranges::find_if(table, sameNamesAs(symbol));
  if (old != table.end())
    for (const footprint_pin_t& pin : old->pins)
      if (std::ranges::count(symbol.pins, pin.pinNumber, &footprint_pin_t::pinNumber) == 0)
        symbol.pins.push_back(pin);
  // An older block of that name would come last in the file, and win.
  std::erase_if(table, sameNamesAs(symbol));
  table.insert(table.begin(), std::move(symbol));
}

// Of components with the same symbol the first one with fan-outs counts.
footprint_table_t selectedFootprints(const design_t& design) {
  footprint_table_t found;
  std::set<const component_t*> seen;
  for (const net_t* net : selectedNets(design))
    for (const item_t* item : itemsOf(*net)) {
      const component_t* component =
          item->selected && isPadKind(item->kind) ? asPad(*item).component : nullptr;
      // One selected pad is enough to record all pads of its component, and further selected pads
      // of it change nothing.
      if (!component || !seen.insert(component).second) continue;
      footprint_symbol_t symbol = footprintOf(design, *component);
      if (!symbol.pins.empty() && std::ranges::none_of(found, sameNamesAs(symbol)))
        found.push_back(std::move(symbol));
    }
  return found;
}

bool isSameFile(const std::string& a, const std::string& b) {
  std::error_code missing;
  // A file that does not exist gives false instead of an exception. So a new file may be named
  // both as input and as output, while an existing one that cannot be read is not overwritten.
  return std::filesystem::equivalent(a, b, missing);
}

}  // namespace

bool writeFootprints(design_t& design, footprint_options_t& options,
                     const std::function<bool()>& mayReplace) {
  const command_scope_t command(design, "Footprint Writing");
  footprint_table_t table;
  if (!options.fileName.empty()) {
    std::optional<footprint_table_t> stored = readFootprintFile(options.fileName);
    if (stored) table = std::move(*stored);
    // What could not be read would be lost.
    if (!stored && isSameFile(options.fileName, options.outName)) return false;
  }
  if (design.selection.nets.empty()) {
    showMessage(9250058, "Nothing selected for updating and output.");
    return false;
  }
  footprint_table_t found = selectedFootprints(design);
  if (found.empty()) {
    showMessage(9250112, "The selected pads have no fan-outs.");
    return false;
  }
  for (footprint_symbol_t& symbol : found) storeFootprint(table, std::move(symbol));
  if (options.outName.empty()) {
    showMessage(9250057, "Output footprints filename has not been defined.");
    return false;
  }
  if (fileExists(options.outName) && !mayReplace()) return false;
  if (!writeFootprintFile(options.outName, table)) return false;
  // The file name changes only after a successful write; until then the former footprint file
  // stays in use.
  options.storeFootFileName(options.outName);
  return true;
}

}  // namespace kavit
