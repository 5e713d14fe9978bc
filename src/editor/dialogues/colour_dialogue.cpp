// The colour dialogue: lists of patterns, layers and items, and a colour for whatever is selected in them. It
// edits a copy of the colour maps, which the picture takes when the dialogue is accepted.
#include <algorithm>
#include <span>

#include "design/design.h"
#include "design/interaction/selection.h"
#include "editor/callbacks/recorded_rows.h"
#include "editor/callbacks/slices.h"
#include "editor/dialogues/rows.h"
#include "editor/dialogues/signal_list.h"
#include "editor/view/design_view.h"
#include "editor/windows/message_line.h"
#include "runtime/program/user_interface.h"
#include "runtime/text/text.h"
#include "uif/names.h"
#include "uif/uif.h"

namespace kavit::editor {

using enum colour_item_t;

namespace {

struct item_row_t {
  std::string_view name;
  colour_item_t code;
};
// The position in this table is the row in the list, and selected rows are used as indices into
// it. Reordering it changes the display and the walk over the items, but needs no change elsewhere
// in the code here.
constexpr item_row_t LAYER_ITEMS[] = {
    {"Pad", pad},
    {"Via (unfixed)", via},
    {"Via (fixed)", fixed_via},
    {"Via (pre)", preroute_via},
    {"Track (unfixed)", track},
    {"Track (fixed)", fixed_track},
    {"Track (pre)", preroute_track},
    {"Copper", copper},
    {"Text", text},
    {"Power plane", power_plane},
    {"No track area", no_track_area},
    {"No via area", no_via_area},
    {"Profile", profile},
    {"Error item", error_item},
    {"Error letter", error_letter},
    {"Highlight", highlight},
    {"Connection/layer", layer_connection},
};
// These are coloured without regard to the selected layers. Only the connection also depends on
// the selected patterns.
constexpr item_row_t GLOBAL_ITEMS[] = {{"Connection", connection},
                                       {"Board outline", board_outline},
                                       {"Routing area", routing_area},
                                       {"Grid", grid}};

// Each has one column.
struct list_t {
  UIFresourceId_t id, column;
  rows_t rows;

  constexpr list_t(UIFresourceId_t list, UIFresourceId_t itsColumn, UIFresourceId_t root)
      : id(list), column(itsColumn), rows{COLOR_DLG_ID, root} {}

  void clear() const { UIFclearList(COLOR_DLG_ID, id); }
  void refresh() const { UIFrefreshList(COLOR_DLG_ID, id); }
  void add(int row, std::string_view text) const { rows.add(column, row, text); }
  void select(size_t row) const { rows.select(row, true); }
  void setColour(int row, colour_t colour) const { UIFsetItemColour(COLOR_DLG_ID, rows.id(row), colour); }
  void selectAll(size_t count) const {
    for (size_t row = 0; row < count; ++row) select(row);
  }
  // Rows come back as int because they serve as numbers of maps and layers. Users below count on
  // ascending order.
  std::vector<int> selected(size_t count) const {
    const std::vector<size_t> found = rows.selected(count);
    return {found.begin(), found.end()};
  }
};
constexpr list_t PATTERNS{DLG_COLOR_SIGNALS_LIST, DLG_COLOR_SIGNALS_COL, ROOT_SIGNAL};
constexpr list_t LAYERS{DLG_COLOR_LAYERS_LIST, DLG_COLOR_LAYERS_COL, ROOT_LAYER};
constexpr list_t ITEMS{DLG_COLOR_ITEMS_LIST, DLG_COLOR_ITEMS_COL, ROOT_ITEM};
constexpr list_t GLOBALS{DLG_COLOR_INDEP_LIST, DLG_COLOR_INDEP_COL, ROOT_INDEPENDENTITEM};

// The copy is made at the first need, so an edit works even if the dialogue was not set up before.
// The view's own colours stay as they are until the copy is accepted.
colour_maps_t& edited(design_view_t& view) {
  if (!view.editedColours) view.editedColours = view.colours();
  return *view.editedColours;
}

// Reading makes no copy. The reference ends with the copy, so it must not be kept across accepting
// or rejecting.
const colour_maps_t& shown(const design_view_t& view) {
  return view.editedColours ? *view.editedColours : view.colours();
}

// A row is a position among the present layers, not a layer number. With layers 0, 2 and 5
// present, rows 1 and 2 stand for layers 2 and 5. The list must have been filled from the same set
// of layers.
std::vector<int> selectedLayers(const design_t& design) {
  const std::vector<int> enabled = presentLayers(design);
  std::vector<int> layers = LAYERS.selected(enabled.size());
  for (int& layer : layers) layer = enabled[layer];
  return layers;
}

// --- Filling the lists ---

void fillPatternList(const colour_maps_t& maps, int selected) {
  // Clearing loses the selection, so the caller names the row to select afterwards. Rows and map
  // numbers are the same.
  PATTERNS.clear();
  for (int map = 0; map < maps.count(); ++map) PATTERNS.add(map, maps.pattern(map));
  PATTERNS.select(selected);
  PATTERNS.refresh();
}

// The colours shown at first are those for all nets, which fits the pattern that is selected when
// the dialogue is set up.
void fillItemList(const list_t& list, std::span<const item_row_t> items, const colour_maps_t& maps,
                  int layer) {
  list.clear();
  for (int row = 0; row < std::ssize(items); ++row) {
    list.add(row, items[row].name);
    list.setColour(row, maps.colourMapEntry(items[row].code, layer, colour_maps_t::ALL_NETS));
  }
  list.refresh();
}

void setUpColorDialog(design_view_t& view, const design_t& design) {
  // Replaces a copy left from before, so each set-up starts from the colours in the picture.
  const colour_maps_t& maps = view.editedColours.emplace(view.colours());
  fillPatternList(maps, colour_maps_t::ALL_NETS);
  LAYERS.clear();
  // The row is counted apart from the layer, since absent layers leave gaps in the layer numbers
  // but none in the list.
  for (int row = 0; const int layer : presentLayers(design)) {
    LAYERS.add(row, layerString(design.layers, layer));
    if (layer == design.layers.current()) LAYERS.select(row);
    ++row;
  }
  LAYERS.refresh();
  fillItemList(ITEMS, LAYER_ITEMS, maps, design.layers.current());
  fillItemList(GLOBALS, GLOBAL_ITEMS, maps, design.layers.current());
}

// --- Colours ---

// None where they differ.
colour_t commonColour(const colour_maps_t& maps, colour_item_t code, const std::vector<int>& layers,
                      const std::vector<int>& patterns) {
  // The first colour is compared with itself and so sets the standard; the first that differs ends
  // the search. Without a pattern or a layer there is nothing to compare, and the result is again
  // that nothing is drawn.
  std::optional<colour_t> common;
  for (const int map : patterns)
    for (const int layer : layers) {
      const colour_t colour = maps.colourMapEntry(code, layer, map);
      if (common.value_or(colour) != colour) return NOT_DRAWN;
      common = colour;
    }
  return common.value_or(NOT_DRAWN);
}

void updateItemsColour(design_view_t& view, const design_t& design) {
  const busy_scope_t busy;
  const colour_maps_t& maps = shown(view);
  const std::vector<int> patterns = PATTERNS.selected(maps.count()), layers = selectedLayers(design);
  for (int row = 0; const item_row_t& item : LAYER_ITEMS)
    ITEMS.setColour(row++, commonColour(maps, item.code, layers, patterns));
  ITEMS.refresh();
  // One layer is enough for these items, because painting them writes the same colour to all
  // present layers. Except for the connection, the map for all nets likewise speaks for the rest.
  for (int row = 0; const item_row_t& item : GLOBAL_ITEMS)
    GLOBALS.setColour(
        row++, commonColour(maps, item.code, {design.layers.current()},
                            item.code == connection ? patterns : std::vector{colour_maps_t::ALL_NETS}));
  GLOBALS.refresh();
  if (!patterns.empty())
    UIFsetItemValue(COLOR_DLG_ID, DLG_COLOR_WILDCARD_VAL, maps.pattern(patterns.front()));
}

void updateColorMap(design_view_t& view, message_line_t& line, const design_t& design, int colour) {
  // Both 0 and the last colour are valid. Anything else is dropped before a copy is made or a map
  // touched.
  if (colour < 0 || colour > LAST_COLOUR) return;
  colour_maps_t& maps = edited(view);
  const std::vector<int> patterns = PATTERNS.selected(maps.count());
  bool isPainted = false;
  // Notes whether any entry was written at all: an item and a pattern without a layer paint
  // nothing.
  const auto paint = [&](colour_item_t code, const std::vector<int>& layers, int map) {
    isPainted |= !layers.empty();
    for (const int layer : layers) maps.setColourMapEntry(code, layer, map, static_cast<colour_t>(colour));
  };
  const std::vector<int> layers = selectedLayers(design), allLayers = presentLayers(design);
  // Every combination is painted: two items, three layers and two patterns make twelve entries.
  for (const int row : ITEMS.selected(std::size(LAYER_ITEMS)))
    for (const int map : patterns) paint(LAYER_ITEMS[row].code, layers, map);
  // These go to all present layers and all maps; the connection goes only to the selected
  // patterns. The binary search needs those in ascending order.
  for (const int row : GLOBALS.selected(std::size(GLOBAL_ITEMS)))
    for (int map = 0; map < maps.count(); ++map)
      if (GLOBAL_ITEMS[row].code != connection || std::ranges::binary_search(patterns, map))
        paint(GLOBAL_ITEMS[row].code, allLayers, map);
  if (!isPainted) line.note("Choose nets, layers and items");
}

void acceptColMap(design_view_t& view) {
  // The copy is taken out before the view receives it, so no edit is pending from then on and a
  // second acceptance does nothing.
  if (view.editedColours) view.setColours(*std::exchange(view.editedColours, std::nullopt));
}

// --- Patterns ---

// In their order behind the first selected pattern, or else at the end.
void addPatterns(colour_maps_t& maps, const std::vector<std::string_view>& patterns) {
  const std::vector<int> selected = PATTERNS.selected(maps.count());
  // With five patterns and row 2 selected, two new ones go behind 2 and then behind 3, and end up
  // in rows 3 and 4. Without a selection the start is the last row, 4.
  const int behind = selected.empty() ? maps.count() - 1 : selected.front();
  int added = 0;
  // Only patterns that were really added move the place on, so one that is turned down leaves no
  // gap in the count.
  for (const std::string_view pattern : patterns) added += maps.addColourPattern(pattern, behind + added);
  if (added > 0) fillPatternList(maps, behind);
}

// A pattern that matches no net is still added; the user is merely told. An empty text brings no
// such message.
void addSignalName(design_view_t& view, const design_t& design, std::string_view text) {
  const std::string_view pattern = trimString(text);
  addPatterns(edited(view), {pattern});
  if (!pattern.empty() && netsMatching(design, pattern).empty()) tellNoNetMatches();
}

void addSignalNamesFromList(design_view_t& view, const design_t& design, bool on) {
  // Deselecting in the list of nets adds nothing and removes nothing.
  if (!on) return;
  std::vector<std::string_view> names;
  for (const net_t* net : netsChosenIn(design, SIGNAL_DLG_ID, ROOT_SIGNAL_BROWSE))
    names.push_back(net->name());
  addPatterns(edited(view), names);
}

void deletePatterns(colour_maps_t& maps, message_line_t& line, std::vector<int> doomed) {
  const int before = maps.count();
  // Looked up now, because the loop below empties the list.
  const bool hasAllNets = std::ranges::count(doomed, colour_maps_t::ALL_NETS) > 0;
  // Works from the last entry to the first, so the numbers must be ascending. With 1 and 3 to go,
  // removing 3 leaves 1 in its place; the other way round, 3 would mean the former 4.
  for (; !doomed.empty(); doomed.pop_back()) maps.deleteColourPattern(maps.pattern(doomed.back()));
  // The count shows whether anything went. If not, the list keeps its rows and selection, and the
  // note comes only when the pattern for all nets was among those asked for.
  if (maps.count() != before)
    fillPatternList(maps, colour_maps_t::ALL_NETS);
  else if (hasAllNets)
    line.note("None removed: * always stays");
}

// Every pattern that finds one of the nets that the text finds.
void delSignalName(design_view_t& view, message_line_t& line, const design_t& design, std::string_view text) {
  colour_maps_t& maps = edited(view);
  std::vector<net_t*> nets = netsMatching(design, text);
  // Sorted by address, merely for the binary search; the order has no other meaning.
  std::ranges::sort(nets);
  const auto isAmongThem = [&](net_t* net) { return std::ranges::binary_search(nets, net); };
  // Filled in ascending order, as the deletion needs it. If the text finds the net CLK1, a pattern
  // CLK* goes as well, since it finds that net too. A text that finds no net removes nothing.
  std::vector<int> doomed;
  for (int map = 0; map < maps.count(); ++map)
    if (std::ranges::any_of(netsMatching(design, maps.pattern(map)), isAmongThem)) doomed.push_back(map);
  deletePatterns(maps, line, doomed);
}

// The order in which the two arguments are worked out does not matter: a new copy has as many
// patterns as the colours it comes from.
void deleteSignalName(design_view_t& view, message_line_t& line) {
  deletePatterns(edited(view), line, PATTERNS.selected(shown(view).count()));
}

// The row's range of numbers tells which list it belongs to. A pattern's row may be changed by the
// call, as it is passed by reference; for a layer the offset from its root is what is asked for.
// Rows of items need nothing, their tables being fixed.
void settleColourRow(editor_t& editor, uic::dialogue_id_t dialogue, uic::resource_id_t& row) {
  if (row.value > ROOT_SIGNAL)
    settleRow(editor, dialogue, row);
  else if (row.value > ROOT_LAYER && row.value < ROOT_ITEM)
    needLayer(editor, row.value - ROOT_LAYER);
}

// --- Walks for state machines: the index counts from 1 and is that of the step before ---

void getNextSignal(design_view_t& view, int& index, std::string& pattern, bool& valid) {
  // The number of the step before, counted from 1, is the index of the next pattern, counted from
  // 0. With three patterns, 0 to 2 are valid and leave 1 to 3 behind; at 3 the walk ends, with
  // index and pattern unchanged.
  valid = index >= 0 && index < shown(view).count();
  if (valid) pattern = shown(view).pattern(index++);
}

// The same walk over the fixed table of layer items; the global ones are not part of it.
void getNextItem(int& index, std::string& name, bool& valid) {
  valid = index >= 0 && index < std::ssize(LAYER_ITEMS);
  if (valid) name = LAYER_ITEMS[index++].name;
}

}  // namespace

// Editing lies between setting up and either accepting or rejecting. Rejecting only drops the
// copy, as the view's colours were not touched. The entries for a first element set the caller's
// index to 0 and then take the ordinary step.
uic::slice_t colourCallbacks() {
  return {
      {"setUpColorDialog", setUpColorDialog},
      {"updateItemsColour", updateItemsColour},
      {"updateColorMap", updateColorMap},
      {"settleColourRow", settleColourRow},
      {"acceptColMap", acceptColMap},
      {"rejectColMap", [](design_view_t& view) { view.editedColours.reset(); }},

      {"addSignalName", addSignalName},
      {"addSignalNamesFromList", addSignalNamesFromList},
      {"delSignalName", delSignalName},
      {"deleteSignalName", deleteSignalName},

      {"selectAllSignals", [](design_view_t& view) { PATTERNS.selectAll(shown(view).count()); }},
      {"selectAllLayers", [](const design_t& design) { LAYERS.selectAll(presentLayers(design).size()); }},
      {"selectAllItems", [] { ITEMS.selectAll(std::size(LAYER_ITEMS)); }},

      {"getFirstSignal", [](design_view_t& view, int& index, std::string& pattern,
                            bool& valid) { getNextSignal(view, index = 0, pattern, valid); }},
      {"getNextSignal", getNextSignal},
      {"getFirstItem",
       [](int& index, std::string& name, bool& valid) { getNextItem(index = 0, name, valid); }},
      {"getNextItem", getNextItem},
  };
}

}  // namespace kavit::editor
