/*
 * Writes every colour map as a pattern, a row of layer numbers and a row of colours for each kind
 * of item, and reads the same form back. The reader looks at the current token and moves on only
 * when it knows it, so each loop ends at the first word that belongs to something else. Gaps are
 * filled from defaults, related items or other layers, and in that the order of the steps matters.
 */
#include "editor/view/colour_section.h"

#include <algorithm>
#include <bitset>

#include "design/design.h"
#include "runtime/failures/failure.h"

namespace kavit::editor {

using enum colour_item_t;

namespace {

struct keyword_t {
  std::string_view word;
  colour_item_t code;
};
// This is the order of writing. The reader looks each word up, so the lines of a file may come in
// any order.
constexpr std::array<keyword_t, COLOUR_ITEMS> KEYWORDS = {{
    {"Pad", pad},
    {"Via_(unfixed)", via},
    {"Via_(fixed)", fixed_via},
    {"Via_(pre)", preroute_via},
    {"Track_(unfixed)", track},
    {"Track_(fixed)", fixed_track},
    {"Track_(pre)", preroute_track},
    {"Copper", copper},
    {"Text", text},
    {"Power_plane", power_plane},
    {"No_track_area", no_track_area},
    {"No_via_area", no_via_area},
    {"Profile", profile},
    {"Error_item", error_item},
    {"Error_letter", error_letter},
    {"Connection/layer", layer_connection},
    {"Connection", connection},
    {"Board_outline", board_outline},
    {"Routing_area", routing_area},
    {"Highlight", highlight},
    {"Grid", grid},
    {"Expansion", expansion},
}};

// Older files lack the first of each pair, which then looks like the second.
constexpr std::pair<colour_item_t, colour_item_t> LATER_ITEMS[] = {
    {preroute_track, track}, {preroute_via, via}, {layer_connection, connection}};

// These look the same on all layers, also on those that the file's design lacks.
constexpr colour_item_t LAYER_INDEPENDENT[] = {connection, board_outline, routing_area, grid};

// The position is the colour number, so "blue" is 3, the same as "colour_3".
constexpr std::string_view PLAIN_NAMES[] = {"black", "red",    "green",   "blue",
                                            "cyan",  "yellow", "magenta", "white"};

std::string colourName(int colour) {
  return "colour_" + std::to_string(colour);
}

// Taking the smaller length keeps the unsigned subtraction from wrapping; a word that is too long
// stays whole.
std::string padded(std::string_view word, size_t width) {
  return std::string(word).append(width - std::min(width, word.size()), ' ');
}

template <class WordOfLayer>
void writeLine(token_file_t& file, std::string_view key, const std::vector<int>& layers, WordOfLayer wordOf) {
  // "colour_63" has nine characters and overruns its column, but the tab still separates it from
  // the next.
  constexpr size_t KEY_WIDTH = 20, COLUMN_WIDTH = 8;
  std::string line = padded(key, KEY_WIDTH);
  for (const int layer : layers) line += '\t' + padded(wordOf(layer), COLUMN_WIDTH);
  tfWriteToken(file, line + '\n');
}

bool takeWord(token_file_t& file, std::string_view word) {
  const bool isThere = file.token() == word;
  if (isThere) tfNextToken(file);
  return isThere;
}

// Each number is tried under both of its names, the plain one only up to WHITE because PLAIN_NAMES
// ends there.
colour_t readColour(token_file_t& file) {
  for (colour_t colour = 0; colour <= LAST_COLOUR; ++colour)
    if (takeWord(file, colourName(colour)) || (colour <= WHITE && takeWord(file, PLAIN_NAMES[colour])))
      return colour;
  file.fail(ERROR_READING_TOKEN);
}

// The number of layers is not written, so the list ends at the first token with a character other
// than digits and signs: "1 2 16 Pad" gives three layers.
std::vector<int> readLayerNumbers(token_file_t& file) {
  std::vector<int> layers;
  while (!file.atEnd() && file.token().find_first_not_of("+-0123456789") == std::string::npos)
    layers.push_back(tfReadLong(file));
  return layers;
}

void readItemLines(token_file_t& file, design_t& design, colour_maps_t& maps, int map) {
  const std::vector<int> layers = readLayerNumbers(file);
  const layer_span_t range = design.layers.range();
  const colour_maps_t defaults(design);
  // For "*", the layers in the file start from the defaults, so that items without a line do not
  // keep the colours from before. Other maps skip this, since a new one starts as a copy of "*".
  for (const int layer : layers)
    for (int code = 0; map == colour_maps_t::ALL_NETS && range.contains(layer) && code < COLOUR_ITEMS; ++code)
      maps.setColourMapEntry(static_cast<colour_item_t>(code), layer, map,
                             defaults.colourMapEntry(static_cast<colour_item_t>(code), layer, map));
  std::bitset<COLOUR_ITEMS> given;
  for (;;) {
    const auto keyword = std::ranges::find(KEYWORDS, file.token(), &keyword_t::word);
    if (keyword == KEYWORDS.end()) break;
    tfNextToken(file);
    given.set(static_cast<size_t>(keyword->code));
    // The colour is read before the range is tested. A layer that the design lacks still has a
    // word in the line, and leaving it would shift the colours of all later layers.
    for (const int layer : layers)
      if (const colour_t colour = readColour(file); range.contains(layer))
        maps.setColourMapEntry(keyword->code, layer, map, colour);
  }
  // The first layer of the file that the design can hold is the model for layers the file does not
  // mention. With layers 1 and 2 in the file and 1 to 3 in the design, the grid on 3 gets its
  // colour from 1.
  const auto known = std::ranges::find_if(layers, [&](int layer) { return range.contains(layer); });
  for (const colour_item_t item : LAYER_INDEPENDENT)
    for (const int layer : presentLayers(design))
      if (given[static_cast<size_t>(item)] && known != layers.end() && std::ranges::count(layers, layer) == 0)
        maps.setColourMapEntry(item, layer, map, maps.colourMapEntry(item, *known, map));
  // Comes after all lines are read, because the older item may stand anywhere among them. A file
  // without "Track_(pre)" gets the colour of "Track_(unfixed)" on each of its layers.
  for (const auto& [later, older] : LATER_ITEMS)
    for (const int layer : layers)
      if (!given[static_cast<size_t>(later)] && range.contains(layer))
        maps.setColourMapEntry(later, layer, map, maps.colourMapEntry(older, layer, map));
}

}  // namespace

void writeColourSection(token_file_t& file, const design_t& design, const colour_maps_t& maps) {
  const std::vector<int> layers = presentLayers(design);
  for (int map = 0; map < maps.count(); ++map) {
    tfWriteToken(file, "wildcard");
    tfWriteQuoted(file, maps.pattern(map));
    tfWriteNewlines(file);
    writeLine(file, "layers", layers, [](int layer) { return std::to_string(layer); });
    for (const keyword_t& keyword : KEYWORDS)
      writeLine(file, keyword.word, layers,
                [&](int layer) { return colourName(maps.colourMapEntry(keyword.code, layer, map)); });
    tfWriteNewlines(file);
  }
}

// The maps are a copy, so a failure halfway leaves those of the caller as they were. Patterns are
// unique, so deleting the one at index 1 ends with "*" alone.
colour_maps_t readColourSection(token_file_t& file, design_t& design, colour_maps_t maps) {
  while (maps.count() > 1) maps.deleteColourPattern(maps.pattern(1));
  while (takeWord(file, "wildcard")) {
    const std::string pattern = tfReadString(file);
    // Adding at the end keeps the order of the file, which decides which map a net gets. A refusal
    // is no error yet: "*" and repeated patterns are found in the next step and overwritten. Only
    // an empty pattern is found nowhere and fails.
    maps.addColourPattern(pattern, maps.count() - 1);
    const std::optional<int> map = maps.findColourPattern(pattern);
    if (!map) file.fail(ERROR_READING_TOKEN);
    // A pattern without this word keeps the colours it was given when added.
    if (takeWord(file, "layers")) readItemLines(file, design, maps, *map);
  }
  return maps;
}

}  // namespace kavit::editor
