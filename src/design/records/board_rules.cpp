/*
 * Turns the board record of a loaded design into its routing rules, and works out the track pitch
 * from widths and spacings. readRouterSettings fills a fresh rule set, the via rules first because
 * the via grid depends on them, and moves it into the design in one go, so no value of the former
 * rules stays behind. minimumTrackPitch reads the finished track grid, the layer range and the
 * spacing tables, so it can only be called once those are in place.
 */
#include "design/records/board_rules.h"

#include <algorithm>

#include "design/design.h"

namespace kavit {

namespace {

// Where neither widths nor spacings tell: areas cut as finely as the grid allows would take minutes.
constexpr coord_t PITCH_WITHOUT_RULES = 100;

// The listed spans by the layers that they contain, shortest first.
void listViaSpans(const layer_table_t& layers, const std::vector<layer_span_t>& pairs, board_rules_t& rules) {
  const layer_span_t range = layers.range();
  std::vector<layer_span_t> spans;
  for (layer_span_t pair : pairs) {
    const layer_span_t span = spanOf(pair.low, pair.high);
    // A pair that reaches beyond the board's layers is dropped whole, not cut short: on layers 1
    // to 4, a pair 2-6 gives no span.
    if (!range.contains(span.low) || !range.contains(span.high)) continue;
    if (span == range) rules.throughVias = true;
    spans.push_back(span);
  }
  // Sorted once here, so that every layer's list comes out in order. Spans 1-4, 2-3, 1-2 become
  // 2-3, 1-2, 1-4; layer 3 then gets 2-3 and 1-4. Equal lengths keep the order of the file.
  std::stable_sort(spans.begin(), spans.end(),
                   [](layer_span_t a, layer_span_t b) { return a.high - a.low < b.high - b.low; });
  for (int layer = range.low; layer <= range.high; ++layer) {
    if (!layers[layer].present) continue;
    for (layer_span_t span : spans)
      if (span.contains(layer)) rules.viaSpans[static_cast<size_t>(layer)].push_back(span);
  }
}

void readViaRules(const rif_board_rec_t& board, const layer_table_t& layers, board_rules_t& rules) {
  rules.throughVias = board.normalVias;
  rules.blindVias = board.buriedVias;
  if (!board.buriedVias) return;
  rules.viaSpanMode = board.buriedMode;
  rules.stackedVias = board.stacking;
  // Only mode A has a list to go by. In the other modes through vias are on, even where normalVias
  // is off.
  if (board.buriedMode == 'A')
    listViaSpans(layers, board.layerPairs, rules);
  else
    rules.throughVias = true;
}

// Bounds of lengths may be any number in the file.
coord_t boundOf(int32_t value) {
  return std::clamp(value, MINCOORD, MAXCOORD);
}

}  // namespace

void readRouterSettings(design_t& design) {
  const rif_design_t& description = design.description;
  const rif_board_rec_t& board = description.board;
  board_rules_t rules;
  readViaRules(board, design.layers, rules);

  rules.systemGrid = board.systemGrid;
  rules.trackGrid = board.trackGrid;
  // Without vias of either kind the via grid stays 0.
  if (rules.throughVias || rules.blindVias) rules.viaGrid = board.viaGrid.value_or(board.trackGrid);
  rules.minimumWidth = boundOf(board.minWidthLength);
  if (board.bondLengthsSet) {
    rules.minBondLength = boundOf(board.minBondLength);
    rules.maxBondLength = boundOf(board.maxBondLength);
  }
  rules.componentLayers = {design.layers.first, design.layers.last};
  if (board.componentLayersSet) rules.componentLayers = {board.firstSideLayer, board.secondSideLayer};
  rules.unconnectedPads = board.unconnectedPads;
  rules.unconnectedVias = board.unconnectedVias;

  // The settings of a design may overrule these.
  const rif_mitre_rec_t mitre = description.mitre.value_or(rif_mitre_rec_t{});
  design.options.mitreMin = std::max(boundOf(mitre.minimum), 0);
  design.options.mitreMax = std::max(boundOf(mitre.maximum), 0);
  if (description.fatten) {
    rules.fattenNecked = boundOf(description.fatten->minNecked);
    rules.fattenUnnecked = boundOf(description.fatten->minUnnecked);
  }
  if (const auto& units = description.units)
    rules.units = {units->metric, units->factor, units->name, units->decimals};
  design.rules = std::move(rules);
}

coord_t minimumTrackPitch(const design_t& design) {
  coord_t width = MAXCOORD, spacing = MAXCOORD;
  for (const rif_net_rec_t& net : design.description.nets) {
    width = std::min(width, net.width);
    for (const rif_layer_value_t& onLayer : net.layerWidths) width = std::min(width, onLayer.value);
  }
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    spacing = std::min(spacing, design.spacing.minimum[TRACK_TRACK][static_cast<size_t>(layer)]);
  // Still at its start value, so there are no nets that set a width.
  if (width == MAXCOORD) width = 0;
  // In 64 bits, as twice a large spacing may not fit a coordinate. Width 8 and spacing 6 give 8 +
  // 2 * 6 = 20; a track grid of 25 would raise that to 25 below.
  int64_t pitch = int64_t{width} + 2 * int64_t{spacing};
  if (pitch == 0) pitch = PITCH_WITHOUT_RULES;
  return static_cast<coord_t>(std::clamp<int64_t>(pitch, std::max(design.rules.trackGrid, 1), MAXCOORD));
}

}  // namespace kavit
