/*
 * Finds a colour in a table with three indices: map, layer and kind of item. The state and kind of
 * an item give its code, the number stored in its net gives the map, and a layer that is not
 * displayed overrides the result with NOT_DRAWN. Map numbers are positions in maps_, so adding or
 * deleting a pattern leaves the numbers in the nets out of date until assignNetColourMaps runs
 * again.
 */
#include "editor/view/colour_maps.h"

#include <algorithm>

#include "design/design.h"
#include "design/interaction/selection.h"

namespace kavit::editor {

using enum colour_item_t;

namespace {

// Items without a colour of their own take that of the layer. Expansion alternates: layer colour 1
// gives BLUE, 2 gives CYAN.
colour_t defaultColour(colour_item_t code, colour_t ofLayer) {
  switch (code) {
    case power_plane:
      return NOT_DRAWN;
    case routing_area:
    case board_outline:
      return RED;
    case error_item:
    case error_letter:
    case grid:
    case highlight:
      return WHITE;
    case layer_connection:
    case connection:
      return YELLOW;
    case expansion:
      return ofLayer % 2 == 0 ? CYAN : BLUE;
    default:
      return ofLayer;
  }
}

colour_item_t byFixState(const item_t& item, colour_item_t plain, colour_item_t fixed,
                         colour_item_t preroute) {
  return item.fixState == fix_state_t::fixed      ? fixed
         : item.fixState == fix_state_t::preroute ? preroute
                                                  : plain;
}

}  // namespace

// The order of the tests is the order of precedence: a selected item with an error mark shows as
// highlighted, and a fixed track with an error mark shows as an error.
colour_item_t colourItemOf(const design_t& design, const item_t& item) {
  // From `connection` to `bond_pad`.
  constexpr colour_item_t OF_KIND[] = {layer_connection, error_letter, power_plane,  no_via_area,
                                       no_track_area,    text,         routing_area, board_outline,
                                       profile,          copper,       pad,          pad};
  if (item.selected && design.selection.highlight) return highlight;
  if (item.errorMark) return error_item;
  if (isTrack(item.kind)) return byFixState(item, track, fixed_track, preroute_track);
  if (item.kind == item_kind_t::via) return byFixState(item, via, fixed_via, preroute_via);
  // Tracks and vias are dealt with above, so this takes the remaining kinds below `connection` and
  // keeps the index below from going negative.
  if (item.kind < item_kind_t::connection) return expansion;
  // The table is indexed by distance from `connection`, so its entries must keep the order of
  // item_kind_t. A kind added in between needs an entry at the same place.
  return OF_KIND[static_cast<int>(item.kind) - static_cast<int>(item_kind_t::connection)];
}

int colourMapIndexOf(const item_t& item) {
  return item.net() ? item.net()->colour : colour_maps_t::ALL_NETS;
}

// Two ends that both lie on layer 3 only give 3. Two ends that both span layers 1 to 4 give 0, as
// does a missing end, so callers can test the result as a condition.
int commonLayerOf(const item_t& connection) {
  const item_t *from = connection.start.first(), *to = connection.end.first();
  return from && to && from->layers == to->layers && to->layers.low == to->layers.high ? to->layers.low : 0;
}

std::vector<int> presentLayers(const design_t& design) {
  std::vector<int> layers;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    if (design.layers[layer].present) layers.push_back(layer);
  return layers;
}

// Layers that are not present keep the zeros of the array, which is NOT_DRAWN.
colour_maps_t::colour_maps_t(design_t& design) : design_(&design), maps_{{"*"}} {
  colour_t ofLayer = 1;
  for (const int layer : presentLayers(design)) {
    for (int code = 0; code < COLOUR_ITEMS; ++code)
      maps_[ALL_NETS].colours[layer][code] = defaultColour(static_cast<colour_item_t>(code), ofLayer);
    // Colours are dealt out by count of present layers, not by layer number: layers 1 and 16 alone
    // get 1 and 2. After 63 comes 1 again, so 0 is never given.
    ofLayer = ofLayer % LAST_COLOUR + 1;
  }
}

// The indices are not checked: the map must be below count() and the layer below 256.
colour_t colour_maps_t::colourMapEntry(colour_item_t code, int layer, int map) const {
  return maps_[map].colours[layer][static_cast<int>(code)];
}

void colour_maps_t::setColourMapEntry(colour_item_t code, int layer, int map, colour_t colour) {
  maps_[map].colours[layer][static_cast<int>(code)] = colour;
}

// Compares the text of the patterns and does no matching, so "*" finds only the map "*".
std::optional<int> colour_maps_t::findColourPattern(std::string_view pattern) const {
  const auto found = std::ranges::find(maps_, pattern, &signal_colour_map_t::pattern);
  return found == maps_.end() ? std::nullopt : std::optional<int>(found - maps_.begin());
}

bool colour_maps_t::addColourPattern(std::string_view pattern, int position) {
  if (pattern.empty() || findColourPattern(pattern)) return false;
  // Position 0 inserts at index 1, so "*" stays at index 0. Maps behind the new one move up by
  // one.
  maps_.insert(maps_.begin() + position + 1, {std::string(pattern), maps_[ALL_NETS].colours});
  return true;
}

bool colour_maps_t::deleteColourPattern(std::string_view pattern) {
  // An unknown pattern is treated like "*": nothing is erased and the result is false.
  const int map = findColourPattern(pattern).value_or(ALL_NETS);
  if (map != ALL_NETS) maps_.erase(maps_.begin() + map);
  return map != ALL_NETS;
}

void colour_maps_t::assignNetColourMaps() const {
  // Starting from "*" frees the nets whose pattern has gone. The maps then go upwards, so a net
  // found by maps 1 and 3 ends with 3. Unassigned nets stay with "*".
  for (const auto& net : design_->nets) net->colour = ALL_NETS;
  for (int map = ALL_NETS + 1; map < count(); ++map)
    for (net_t* net : netsMatching(*design_, pattern(map)))
      if (!net->isUnassigned()) net->colour = map;
}

colour_t colour_maps_t::layerColour(colour_item_t code, int layer, int map) const {
  return design_->layers[layer].displayed ? colourMapEntry(code, layer, map) : NOT_DRAWN;
}

colour_t colour_maps_t::objectColour(const item_t& item, int layer) const {
  return layerColour(colourItemOf(*design_, item), layer, colourMapIndexOf(item));
}

colour_t colour_maps_t::connectionColour(const item_t& item) const {
  if (const int layer = commonLayerOf(item)) return objectColour(item, layer);
  const colour_item_t code = colourItemOf(*design_, item);
  // A connection without a common layer is looked up on the current layer under `connection`. A
  // highlighted or faulty one keeps its own code.
  return layerColour(code == layer_connection ? connection : code, design_->layers.current(),
                     colourMapIndexOf(item));
}

}  // namespace kavit::editor
