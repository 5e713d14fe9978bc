// Copper of pad stacks by side, angle and mirroring, cached in their definition; and the parts that pads and
// vias have on inner layers only where something connects.
#pragma once

#include <optional>

#include "design/items/item.h"
#include "design/records/pad_definition.h"

namespace kavit {

struct design_t;

// The built-in pad of pins that only wire bonds reach: a star on the board's wire-bond layers.
std::unique_ptr<pad_definition_t> makeWirebondTerminal();

// With layersApart, inner layers hold only the round default of the definition, if it has one.
const pad_shape_set_t& padstackShapesAt(const design_t& design, const pad_definition_t& definition, int side,
                                        float angle, bool mirrored, bool layersApart);
const pad_shape_t* padstackShapeOnLayer(const design_t& design, const pad_definition_t& definition, int side,
                                        float angle, bool mirrored, int layer);
// The shape with copper on the layer, or null.
const pad_shape_t* shapeGroupOnLayer(const pad_shape_set_t& set, int layer);
bool padstackOnLayer(const design_t& design, const pad_definition_t& definition, int side, int layer);

// Give and take parts on inner layers as the contacts of the items require; for a whole net also where tracks
// run over pads that they are not attached to.
void syncNetLayerParts(design_t& design, net_t& net);
void syncItemLayerParts(design_t& design, item_t& item);
// The item's part on an inner layer, made when it is missing. Null where the item needs or can have none.
item_part_t* addPadLayerPart(design_t& design, item_t& item, int layer);
bool layerPartNeeded(const design_t& design, const item_t& item, int layer);
// The copper of that part where it is missing, as an item to be tried that is never on the board.
std::optional<pad_item_t> missingLayerCopper(const design_t& design, const item_t& item, int layer);
// Whether a part is one of those that come and go.
bool isPadLayerPart(const design_t& design, const item_part_t& part);

}  // namespace kavit
