// Makes items. A new item belongs to the design's store but is not on the board yet: addItemToDesign does
// that.
#pragma once

#include "design/items/item.h"

namespace kavit {

struct design_t;
struct pad_shape_set_t;

item_t* createJunction(design_t& design, group_t* group, point_t point, int layer);
// An open connection attached from one item to the other (either may be null).
item_t* createConnectionItem(design_t& design, item_t* from, item_t* to);
error_item_t* createErrorMarker(design_t& design, int errorClass, point_t point, int layer, coord_t required,
                                coord_t measured, item_t* first, item_t* second);
track_item_t* createTrack(design_t& design, group_t* group, const edge_t& edge, coord_t width, int layer,
                          fix_state_t fixState);
pad_item_t* createViaItem(design_t& design, group_t* group, const pad_definition_t* definition,
                          point_t position, layer_span_t layers, fix_state_t fixState);
// A bond pad; component may be null. The pads of pins are made by createPadFromDefinition.
pad_item_t* createPadItem(design_t& design, group_t* group, const pad_definition_t* definition,
                          point_t position, component_t* component, int index, float angle,
                          layer_span_t layers, fix_state_t fixState);
// An area or outline on a span, clipped to the design's layers; null when nothing of the span remains.
area_item_t* createShapeOnLayers(design_t& design, item_kind_t kind, group_t* group, layer_span_t layers,
                                 const shape_list_t& outline, const shape_list_t& holes);
// A copy with its parts, not in the design and attached to nothing. A copied bond pad belongs to no
// component.
item_t* duplicateItem(design_t& design, const item_t& item);

// Sets a track's kind, box and centre line. Used for trial tracks on the stack too, which never enter a
// design and have no parts.
void shapeTrack(track_item_t& track, const edge_t& edge, coord_t width);
item_kind_t trackKind(const edge_t& edge);
track_item_t looseTrack(const edge_t& edge, coord_t width, layer_span_t layers, group_t* group);

// Adds one outline part, or one part made from a pad-stack shape. The part enters the spatial tree when the
// item is in the design. `owner` is the shape-owning part that an outline part belongs to, or null.
item_part_t* addLayerPart(design_t& design, item_t& item, item_part_t* owner, const box_t& box,
                          layer_span_t layers, bool forRouteEnds);
item_part_t* newPadPart(design_t& design, item_t& item, const box_t& box, layer_span_t layers,
                        const pad_shape_t* shape, bool single, fix_state_t fixState);
void addPadShapeParts(design_t& design, item_t& item, item_part_t& record, const pad_shape_t& shape);

// A pad, bond pad or via without copper yet. Whoever makes one sets its fields first (entry sides, per-layer
// parts, component) and then gives it the shapes of its stack that lie on its layers.
pad_item_t* newPadItem(design_t& design, item_kind_t kind, group_t* group, const pad_definition_t* definition,
                       point_t position, layer_span_t layers, fix_state_t fixState);
void addPadStackShapes(design_t& design, pad_item_t& pad, const pad_shape_set_t& shapes);

}  // namespace kavit
