// Which layers a via joins, and which via a net uses for them.
#pragma once

#include "design/items/layer_span.h"

namespace kavit {

struct design_t;
struct net_t;
struct pad_definition_t;

// The net's via for a span; null when it has none.
const pad_definition_t* viaPadstackForSpan(const design_t& design, const net_t& net, layer_span_t span);

// -1, 0 or 1: fewer layers first, then the lower first layer.
int compareSpansBySize(const design_t& design, layer_span_t a, layer_span_t b);

struct via_choice_t {
  layer_span_t span;    // empty: no via joins the two layers
  bool spiral = false;  // several vias beside each other, each over one of the listed spans
};
via_choice_t chooseViaSpan(const design_t& design, int layerA, int layerB);
// Of one via; empty where it would take several.
layer_span_t singleViaSpan(const design_t& design, int layerA, int layerB);

}  // namespace kavit
