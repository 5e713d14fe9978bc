// Vias and bond pads from their pad stacks.
#include "design/design.h"
#include "design/items/create_item.h"
#include "design/records/component_pads.h"
#include "design/records/pad_shapes.h"

namespace kavit {

pad_item_t* createViaItem(design_t& design, group_t* group, const pad_definition_t* definition,
                          point_t position, layer_span_t layers, fix_state_t fixState) {
  pad_item_t* via = newPadItem(design, item_kind_t::via, group, definition, position, layers, fixState);
  // Set before the shapes are fetched, because padstackShapesAt needs it too. Only the setting 1
  // turns it on.
  via->perLayerParts = design.rules.unconnectedVias == 1;
  // A via takes its stack as drawn: side 0, angle 0, not mirrored.
  addPadStackShapes(design, *via, padstackShapesAt(design, *definition, 0, 0, false, via->perLayerParts));
  return via;
}

pad_item_t* createPadItem(design_t& design, group_t* group, const pad_definition_t* definition,
                          point_t position, component_t* component, int index, float angle,
                          layer_span_t layers, fix_state_t fixState) {
  pad_item_t* pad = newPadItem(design, item_kind_t::bond_pad, group, definition, position, layers, fixState);
  // Keeps the span asked for, which savedLayers returns for bond pads.
  pad->recordLayers = layers;
  pad->component = component;
  pad->pin = index;
  pad->angle = angle;
  // A free bond pad counts as side 0 and not mirrored. Side, angle and mirroring choose the shapes
  // below, so they must be set by then.
  pad->side = static_cast<uint8_t>(component ? componentSide(*component) : 0);
  pad->mirrored = component && componentMirrored(*component);
  addPadStackShapes(design, *pad,
                    padstackShapesAt(design, *definition, pad->side, angle, pad->mirrored, false));
  return pad;
}

}  // namespace kavit
