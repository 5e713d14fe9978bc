/*
 * Fills the layer table from the description and derives everything else from it: directions,
 * masks, the order of layers and the spans of bond layers. Letter and active flag are the source,
 * direction is computed from them, so changes go through the setters, which recompute and tell the
 * listeners. Layer number 0 stands for no layer throughout.
 */
#include "design/records/layers.h"

#include <cstdio>

#include "design/design.h"

namespace kavit {

namespace {

struct bias_t {
  char letter;
  std::string_view name;
  int mask;  // in direction masks; wire-bond and non-routing layers have none
};
// nextBiasName steps through the first four entries, so their order matters.
constexpr bias_t BIASES[] = {
    {'X', "X bias", 1},       {'Y', "Y bias", 2},      {'U', "Unbiased", 4},  {'A', "Anti-track", 8},
    {'P', "Power plane", 16}, {'N', "Non routing", 0}, {'B', "Wire bond", 0},
};

int directionBit(char direction) {
  for (const bias_t& bias : BIASES)
    if (bias.letter == direction) return bias.mask;
  return 0;
}

// Bond layers and inactive ones count as non-routing, but a power plane keeps its direction even
// when inactive.
char directionOf(const layer_info_t& layer) {
  if (!layer.present || layer.letter == 'B') return 'N';
  return layer.active || layer.letter == 'P' ? layer.letter : 'N';
}

}  // namespace

void buildLayerTables(design_t& design) {
  layer_table_t& layers = design.layers;
  // Clears whatever was there before, including activity and display set by the user.
  layers = {};
  layers.info[0].active = true;
  layer_span_t range;
  for (const rif_layer_rec_t& record : design.description.layers) {
    layer_info_t& layer = layers[record.number];
    layer.present = layer.displayed = true;
    layer.letter = record.letter;
    layer.active = record.letter != 'N';
    layer.bondValue = record.letter == 'B' ? record.bondValue : 0;
    layer.name = record.name.value_or("");
    range.extend({record.number, record.number});
  }
  // Without records, first and last keep their defaults.
  if (!range.empty()) {
    layers.first = range.low;
    layers.last = range.high;
  }
  // The order of layers and the bond spans follow once first, last and the letters are known.
  computeLayerCodes(design);
  buildLayerOrderTable(design);
  findBondLayerSpans(design);
}

void computeLayerCodes(design_t& design) {
  layer_table_t& layers = design.layers;
  layers.routingLayers = 0;
  for (int i = layers.first; i <= layers.last; ++i) {
    layers[i].direction = directionOf(layers[i]);
    if (layers[i].carriesNets()) ++layers.routingLayers;
  }
  // Reads the directions set in the loop, and the listeners are told only when all values agree.
  layers.directionMask = spanDirectionMask(layers, layers.range());
  for (design_events_t* listener : design.listeners) listener->layersChanged();
}

// An X and a Y layer give 1 | 2 = 3; layers without a direction add nothing.
int spanDirectionMask(const layer_table_t& layers, layer_span_t span) {
  int mask = 0;
  for (int i = span.low; i <= span.high; ++i) mask |= directionBit(layers[i].direction);
  return mask;
}

void buildLayerOrderTable(design_t& design) {
  layer_table_t& layers = design.layers;
  layers.order.clear();
  layers.currentLayer = 0;
  int plane = 0, routing = 0;
  // Runs downwards, so the first plane met has the highest number, while routing is overwritten
  // until the lowest one remains.
  for (int i = layers.last; i >= layers.first; --i) {
    if (!layers[i].present) continue;
    layers.order.push_back(static_cast<layer_t>(i));
    if (layers[i].isPlane()) {
      if (plane == 0) plane = i;  // the last one
    } else if (layers[i].isRouted()) {
      routing = i;  // the first one
    }
  }
  // The top layer is the last in the order and also the current one. A plane gets there only if
  // there is no routing layer.
  if (routing != 0 || plane != 0) moveLayerToTop(design, routing != 0 ? routing : plane);
}

void moveLayerToTop(design_t& design, int layer) {
  std::vector<layer_t>& order = design.layers.order;
  const auto at = std::find(order.begin(), order.end(), static_cast<layer_t>(layer));
  if (at == order.end()) return;
  // The others keep their order: 4, 3, 2, 1 with layer 3 becomes 4, 2, 1, 3. An absent layer
  // changes nothing.
  std::rotate(at, at + 1, order.end());
  design.layers.currentLayer = static_cast<layer_t>(layer);
}

void findBondLayerSpans(design_t& design) {
  layer_table_t& layers = design.layers;
  layer_span_t upper, lower;
  // Turns true at the first present layer that is not for bonding. Bond layers before it are
  // upper, those after it lower: B, X, Y, B gives 1 and 4.
  bool below = false;
  for (int i = layers.first; i <= layers.last; ++i) {
    const layer_t layer = static_cast<layer_t>(i);
    if (layers[i].isBond())
      (below ? lower : upper).extend({layer, layer});
    else if (layers[i].present)
      below = true;
  }
  layers.upperBond = upper.empty() ? layer_span_t{0, 0} : upper;
  layers.lowerBond = lower.empty() ? layer_span_t{0, 0} : lower;
}

// Counts present layers from 1. With layers 1, 3 and 4 present, n = 2 gives layer 3, and
// indexLayer turns 3 back into 2. Zero or too large an n gives 0.
int layerIndex(const layer_table_t& layers, int n) {
  for (int i = layers.first; i <= layers.last; ++i)
    if (layers[i].present && --n == 0) return i;
  return 0;
}

int indexLayer(const layer_table_t& layers, int layer) {
  if (layer < layers.first || layer > layers.last || !layers[layer].present) return 0;
  return presentLayersInSpan(layers, spanOf(layers.first, layer));
}

// Activity is not asked for, so a layer that is switched off can still count.
int countRoutingLayers(const layer_table_t& layers) {
  int count = 0;
  for (int i = layers.first; i <= layers.last; ++i)
    if (layers[i].hasUse() && !layers[i].isPlane()) ++count;
  return count;
}

int presentLayersInSpan(const layer_table_t& layers, layer_span_t span) {
  int count = 0;
  for (int i = span.low; i <= span.high; ++i)
    if (layers[i].present) ++count;
  return count;
}

layer_t bondLayerOpposite(const layer_table_t& layers, int layer) {
  // Mirrors the number within the stack: from 1 to 6, layer 2 faces layer 5. The layer must lie in
  // that range.
  const int opposite = layers.first + layers.last - layer;
  return layers[opposite].isBond() ? static_cast<layer_t>(opposite) : layer_t{0};
}

// Does not wrap round; the current layer is returned when no active one follows.
int nextActiveLayer(const layer_table_t& layers) {
  for (int i = layers.current() + 1; i <= layers.last; ++i)
    if (layers[i].present && layers[i].active) return i;
  return layers.current();
}

int previousActiveLayer(const layer_table_t& layers) {
  for (int i = layers.current() - 1; i >= layers.first; --i)
    if (layers[i].present && layers[i].active) return i;
  return layers.current();
}

void setLayerBias(design_t& design, int layer, std::string_view name) {
  const char letter = parseBias(name);
  // An unknown name leaves the layer as it was.
  if (letter == 0) return;
  design.layers[layer].letter = letter;
  computeLayerCodes(design);
}

void setLayerActive(design_t& design, int layer, bool active) {
  design.layers[layer].active = active;
  computeLayerCodes(design);
}

// Display has no part in directions, so only listeners are told, and only on a real change.
void setLayerDisplay(design_t& design, int layer, bool displayed) {
  if (design.layers[layer].displayed == displayed) return;
  design.layers[layer].displayed = displayed;
  for (design_events_t* listener : design.listeners) listener->shownLayersChanged();
}

void setCurLayer(design_t& design, int layer) {
  // An index of 0 means the layer is absent or out of range.
  if (layer == design.layers.current() || indexLayer(design.layers, layer) == 0) return;
  moveLayerToTop(design, layer);
  for (design_events_t* listener : design.listeners) listener->currentLayerChanged();
}

std::string_view biasName(char letter) {
  for (const bias_t& bias : BIASES)
    if (bias.letter == letter) return bias.name;
  std::printf("Unexpected bias character value, %c.\n", letter);
  return {};
}

char parseBias(std::string_view name) {
  for (const bias_t& bias : BIASES)
    if (bias.name == name) return bias.letter;
  std::printf("Unexpected bias string value, %.*s.\n", static_cast<int>(name.size()), name.data());
  return 0;
}

// The user steps through the four directions; every other use of a layer stays as it is.
std::string_view nextBiasName(std::string_view name) {
  // The remainder leads from "Anti-track" back to "X bias".
  for (int i = 0; i < 4; ++i)
    if (BIASES[i].name == name) return BIASES[(i + 1) % 4].name;
  return name;
}

std::string layerString(const layer_table_t& layers, int layer) {
  constexpr size_t WIDTH = 19;
  std::string text;
  if (layer != 0) {
    text = std::to_string(layer);
    // The number fills at least three places so that names line up: layer 2 called Top gives "2
    // (Top)".
    text.resize(std::max<size_t>(text.size(), 3), ' ');
    if (!layers[layer].name.empty()) text += "(" + layers[layer].name + ")";
  }
  // Pads to 19 characters but never shortens a longer text; layer 0 gives blanks only.
  text.resize(std::max(text.size(), WIDTH), ' ');
  return text;
}

}  // namespace kavit
