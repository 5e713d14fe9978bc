// Copper of pad stacks by side, angle and mirroring, cached in their definition; and the parts that pads and
// vias have on inner layers only where something connects.
#pragma once

#include "design/items/item.h"
#include "design/records/pad_definition.h"

namespace kavit {

struct design_t;

const pad_shape_set_t& padstackShapesAt(const design_t& design, const pad_definition_t& definition, int side,
                                        float angle, bool mirrored, bool keepLayersApart);
const pad_shape_t* padstackShapeOnLayer(const design_t& design, const pad_definition_t& definition, int side,
                                        float angle, bool mirrored, int layer);
const pad_shape_t* shapeGroupOnLayer(const pad_shape_set_t& set, int layer);
bool padstackOnLayer(const design_t& design, const pad_definition_t& definition, int side, int layer);

void syncNetLayerParts(design_t& design, net_t& net);
void syncItemLayerParts(design_t& design, item_t& item);
item_part_t* addPadLayerPart(design_t& design, item_t& item, int layer);
bool layerPartNeeded(const design_t& design, const item_t& item, int layer);

// The via that a net uses for a span, and the span that a change between two layers takes (none: not
// possible).
const pad_definition_t* viaPadstackForSpan(const design_t& design, const net_t& net, layer_span_t span);
int compareSpansBySize(const design_t& design, layer_span_t a, layer_span_t b);
struct via_choice_t {
  layer_span_t span;  // empty: no via joins the two layers
  bool spiral = false;
};
via_choice_t chooseViaSpan(const design_t& design, int layerA, int layerB);

}  // namespace kavit
