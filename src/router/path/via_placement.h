// Vias that a way wants to place: which one joins two layers, and whether there is room for it.
#pragma once

#include "design/items/layer_span.h"
#include "router/path/way_prices.h"

namespace kavit {

struct design_t;
struct item_t;
struct pad_definition_t;

struct placed_via_t {
  point_t at;
  layer_span_t span;
  const pad_definition_t* definition = nullptr;  // null: no via of the net joins the layers
};
placed_via_t viaBetween(const search_t& search, point_t at, int layerA, int layerB);

// Whether it is a via that touches a surface pad of its net, and may not. Checks let that pass, but the pad's
// solder would run into the hole.
bool liesOnSurfacePad(const design_t& design, const item_t& item);
// Nor may it come closer to one than the rules allow: that draws solder off, too.
bool crowdsSurfacePad(design_t& design, item_t& item);
// What its copper crosses, and the pins that it crowds. None may lie on a surface pad.
int64_t viaPrice(search_t& search, const way_prices_t& prices, const placed_via_t& via);
// Vias of one way keep the distance that the rules ask for between vias.
bool viasTooClose(const search_t& search, const placed_via_t& a, const placed_via_t& b);

}  // namespace kavit
