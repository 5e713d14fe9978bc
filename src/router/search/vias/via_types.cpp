/*
 * Works out, for each layer of the board, which vias of a net can start there and how much room
 * they take. buildViaDefinitions runs a via_search_t per layer, which tries spans in turn and
 * judges each against those tried before it, so the order of the attempts decides the result.
 * extentsOf then turns the surviving candidates into via types with viaTypeFor and gathers their
 * joint sizes, cost ratios and clearance. viaCentres goes the other way, from the box of a search
 * node back to the places for the via's centre.
 */
#include "router/search/vias/via_types.h"

#include <algorithm>

#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/coordinate.h"
#include "router/search/move_costs.h"
#include "router/search/search.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

// One span that was tried. Failed spans are held as well while the search runs, since their layers
// count as covered for the spans after them.
struct candidate_t {
  layer_span_t span;
  layer_span_t excluded;                         // the part that nearer candidates cover
  const pad_definition_t* definition = nullptr;  // null: no via over this span
  // Set for spans from growSpans. Only these let an earlier candidate with the same definition
  // grow instead of adding a new one.
  bool layerByLayer = false;
};

const pad_shape_set_t& shapesOf(const design_t& design, const pad_definition_t& definition,
                                bool layersApart) {
  return padstackShapesAt(design, definition, 0, 0, false, layersApart);
}

// Collects the vias that reach from one layer to others, nearer spans first.
class via_search_t {
 public:
  via_search_t(const search_t& search, const net_t& net, int layer)
      : search_(search), design_(search.design), net_(net), layer_(layer) {}

  // Newest first.
  std::vector<candidate_t> run() {
    if (!isUsable(layer_)) return {};
    const layer_span_t board = design_.layers.range();
    if (design_.rules.blindVias) {
      if (design_.rules.viaSpanMode == 'A')
        tryListedSpans(board);
      else
        growSpans(board);
    }
    // The whole board comes last, so that a through via is left with the layers that blind spans
    // did not cover, and is dropped if they covered them all.
    if (design_.rules.throughVias) trySpan(board, false);
    // extentsOf dereferences the definition, so the failed spans must go before the list leaves
    // here.
    std::erase_if(candidates_, [](const candidate_t& candidate) { return !candidate.definition; });
    std::ranges::reverse(candidates_);
    return std::move(candidates_);
  }

 private:
  // The net can run on the layer, or ends there on a plane.
  bool isUsable(int layer) const {
    return (design_.layers[layer].isRouted() && search_.current.halfWidth[static_cast<size_t>(layer)] > 0) ||
           netHasPlaneOnLayer(design_, layer, net_);
  }

  // A listed span that equals the whole board is left to the through via step in run().
  void tryListedSpans(layer_span_t board) {
    for (const layer_span_t span : design_.rules.viaSpans[static_cast<size_t>(layer_)])
      if (span != board) trySpan(span, false);
  }
  // Tries spans that end at layer_, nearest end first, down and then up. On a board 0..5, layer 2
  // tries 1-2, 0-2, 2-3, 2-4 and 2-5. Layer 0 stops at 0-4 and layer 5 at 1-5, because the full
  // span belongs to the through via step.
  void growSpans(layer_span_t board) {
    const int lowest = layer_ == board.high ? board.low + 1 : board.low;
    const int highest = layer_ == board.low ? board.high - 1 : board.high;
    const auto canEnd = [&](int end) { return design_.layers[end].present && !design_.layers[end].isBond(); };
    for (int end = layer_ - 1; end >= lowest; --end)
      if (canEnd(end)) trySpan(spanOf(end, layer_), true);
    for (int end = layer_ + 1; end <= highest; ++end)
      if (canEnd(end)) trySpan(spanOf(layer_, end), true);
  }

  // Adds a candidate if the net has a via for the span, the via has a shape on layer_ and it leads
  // to a usable layer that is not covered yet. Otherwise the span is noted without a definition.
  void trySpan(layer_span_t span, bool layerByLayer) {
    const pad_definition_t* via = viaPadstackForSpan(design_, net_, span);
    if (!via || !shapeGroupOnLayer(shapesOf(design_, *via, false), layer_) || !reachesNewLayer(span)) {
      candidates_.push_back({span, span, nullptr, layerByLayer});
      return;
    }
    layer_span_t covered;
    for (candidate_t& earlier : candidates_) {
      // The same via over a longer span is one candidate: if V serves 0-1 and then 0-2, the first
      // entry grows to 0-2, covers the new span completely, and the return below adds nothing.
      if (layerByLayer && earlier.definition == via && earlier.span.meets(span)) earlier.span.extend(span);
      covered.extend(earlier.span);
    }
    covered = covered.clippedTo(span);
    if (covered == span) return;
    // With A over 0-1 tried first, B over 0-3 gets 0-1 as its excluded part and remains of use for
    // layers 2 and 3.
    candidates_.push_back({span, covered.empty() ? layer_span_t{} : covered, via, layerByLayer});
  }

  // Earlier spans count here even if they failed, so a layer inside one of them is not new.
  bool reachesNewLayer(layer_span_t span) const {
    for (int layer = span.low; layer <= span.high; ++layer) {
      const auto covers = [layer](const candidate_t& earlier) { return earlier.span.contains(layer); };
      if (layer != layer_ && isUsable(layer) && std::ranges::none_of(candidates_, covers)) return true;
    }
    return false;
  }

  const search_t& search_;
  const design_t& design_;
  const net_t& net_;
  int layer_;
  std::vector<candidate_t> candidates_;
};

// The largest clearance on the span's present layers, bond layers aside. The one for tracks counts
// only on layers where trackViaExcess is positive.
coord_t spanViaClearance(const design_t& design, const net_t& net, layer_span_t span) {
  coord_t largest = 0;
  for (int layer = span.low; layer <= span.high; ++layer) {
    if (!design.layers[layer].present || design.layers[layer].isBond()) continue;
    largest = std::max(largest, itemLayerClearance(design, item_kind_t::via, &net, layer));
    if (design.spacing.trackViaExcess[static_cast<size_t>(layer)] > 0)
      largest = std::max(largest, itemLayerClearance(design, item_kind_t::x_track, &net, layer));
  }
  return largest;
}

// A shape counts with its whole box as soon as one of its layers lies in the span.
box_t padBoxOverSpan(const design_t& design, const pad_definition_t& definition, layer_span_t span) {
  box_t all;
  for (const pad_shape_t& shape : shapesOf(design, definition, false).shapes)
    if (shape.layers.meets(span)) extendBoxByBox(shape.box, all);
  return all;
}

std::unique_ptr<via_extents_t> extentsOf(const search_t& search, const net_t& net, int layer,
                                         const std::vector<candidate_t>& candidates) {
  if (candidates.empty()) return nullptr;
  const design_t& design = search.design;
  auto extents = std::make_unique<via_extents_t>();
  extents->types.reserve(candidates.size());
  for (const candidate_t& candidate : candidates) {
    const pad_definition_t& definition = *candidate.definition;
    via_type_t& type = extents->types.emplace_back(viaTypeFor(search, definition, candidate.span));
    type.excluded = candidate.excluded;
    type.layerByLayer = candidate.layerByLayer;
    type.costRatio = spanFraction(search, candidate.span);
    type.clearance = spanViaClearance(design, net, candidate.span);

    // trySpan accepted the via only with a shape on this layer, looked up with the same arguments,
    // so the pointer is not null.
    const box_t here = shapeGroupOnLayer(shapesOf(design, definition, false), layer)->box;
    if (extents->types.size() == 1) {
      extents->smallest = here;
      extents->lowestRatio = extents->highestRatio = type.costRatio;
    }
    extendBoxByBox(padBoxOverSpan(design, definition, candidate.span), extents->largest);
    // The part common to the pads on this layer, which can be smaller than each of them: 20 wide
    // by 20 high and 16 by 24, both centred, leave 16 by 20. A pad that does not overlap the rest
    // is passed over.
    if (boxesOverlap(extents->smallest, here)) extents->smallest = boxOverlap(extents->smallest, here);
    extents->layers.extend(candidate.span);
    extents->lowestRatio = std::min(extents->lowestRatio, type.costRatio);
    extents->highestRatio = std::max(extents->highestRatio, type.costRatio);
    extents->clearance = std::max(extents->clearance, type.clearance);
  }
  return extents;
}

}  // namespace

vias_by_layer_t buildViaDefinitions(const search_t& search, const net_t& net) {
  vias_by_layer_t vias;
  const design_t& design = search.design;
  // With both kinds of via switched off, all entries stay null.
  if (!design.rules.throughVias && !design.rules.blindVias) return vias;
  for (int layer = design.layers.first; layer <= design.layers.last; ++layer)
    vias[static_cast<size_t>(layer)] = extentsOf(search, net, layer, via_search_t(search, net, layer).run());
  return vias;
}

void traceViaDefinitions(const vias_by_layer_t& vias) {
  for (size_t layer = 0; layer < vias.size(); ++layer) {
    if (!vias[layer]) continue;
    const via_extents_t& extents = *vias[layer];
    const box_t &smallest = extents.smallest, &largest = extents.largest;
    logPrintf("Via defs for layer:%3d min ratio:%g max ratio:%g clearance:%d\n", static_cast<int>(layer),
              extents.lowestRatio, extents.highestRatio, extents.clearance);
    logPrintf("min size:(%d,%d) (%d,%d) max size:(%d,%d) (%d,%d)\n", smallest.ll.x, smallest.ll.y,
              smallest.ur.x, smallest.ur.y, largest.ll.x, largest.ll.y, largest.ur.x, largest.ur.y);
    for (const via_type_t& type : extents.types) {
      // An empty excluded span is logged as 0->0.
      const layer_span_t excluded = type.excluded.empty() ? layer_span_t{0, 0} : type.excluded;
      logPrintf("Pad:%-6.6s Layers:%3d->%-3d Blocked:%3d->%-3d type:%c clearance:%6d ratio:%g\n",
                type.definition->name().c_str(), type.layers.low, type.layers.high, excluded.low,
                excluded.high, type.layerByLayer ? 'U' : 'R', type.clearance, type.costRatio);
    }
  }
}

// The span is only recorded in the type; the boxes are filled for all present layers of the board.
// Layers that are not present keep a box of no size at the centre.
via_type_t viaTypeFor(const search_t& search, const pad_definition_t& definition, layer_span_t span) {
  const design_t& design = search.design;
  const bool layersApart = design.rules.unconnectedVias == 1;
  via_type_t type;
  type.layers = span;
  type.definition = &definition;
  type.padBox.fill({{0, 0}, {0, 0}});
  type.keepAwayBox = type.padBox;
  const auto addShapes = [&](std::array<box_t, 256>& boxes, bool apart) {
    for (const pad_shape_t& shape : shapesOf(design, definition, apart).shapes)
      for (size_t layer = shape.layers.low; layer <= shape.layers.high; ++layer)
        if (design.layers[static_cast<int>(layer)].present) extendBoxByBox(shape.box, boxes[layer]);
  };
  const coord_t hole = definition.record ? definition.record->drill / 2 : 0;
  for (size_t layer = design.layers.first; layer <= design.layers.last; ++layer) {
    // The table may be shorter than the board; layers beyond its end keep the default radius.
    if (layer < definition.circleSizeA.size()) type.keepOutRadius[layer] = definition.circleSizeA[layer];
    if (design.layers[static_cast<int>(layer)].present) type.padBox[layer] = boxAround({0, 0}, hole);
  }
  // The shapes widen the hole's box, so a layer without a shape still keeps the hole. With a drill
  // of 12 and a pad reaching 10 from the centre, the box reaches 10 on the pad's layers and 6
  // elsewhere.
  addShapes(type.padBox, layersApart);
  for (size_t layer = design.layers.first; layer <= design.layers.last; ++layer) {
    if (!design.layers[static_cast<int>(layer)].present) continue;
    // At least half a track's width around the centre, then widened by the pad box, which must be
    // finished by now.
    type.keepAwayBox[layer] = boxAround({0, 0}, search.current.halfWidth[layer]);
    extendBoxByBox(type.padBox[layer], type.keepAwayBox[layer]);
  }
  // The pad box was built from the shapes with layers apart; the area to keep away from also takes
  // in those that are not.
  if (layersApart) addShapes(type.keepAwayBox, false);
  return type;
}

// Shrinks the node's box by the via's reach on each side. A box from (0,0) to (100,60) with a
// reach of 10 all round gives centres from (10,10) to (90,50). If nothing is left, the node's box
// itself is returned, as for nodes without a via.
box_t viaCentres(const search_node_t& node) {
  if (!node.via) return node.box;
  const box_t& around = node.via->keepAwayBox[node.layer];
  const box_t centres{{node.box.ll.x - around.ll.x, node.box.ll.y - around.ll.y},
                      {node.box.ur.x - around.ur.x, node.box.ur.y - around.ur.y}};
  return isEmptyBox(centres) ? node.box : centres;
}

coord_t layerJogAllowance(const search_t& search, int layer) {
  return search.delay.active ? 0 : search.jogAllowance[static_cast<size_t>(layer)];
}

}  // namespace kavit
