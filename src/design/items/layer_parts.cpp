// The records of an item beside its master: boxes of copper layer by layer, and the shapes of pad stacks.
#include <algorithm>
#include <memory>

#include "design/design.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"

namespace kavit {
namespace {

box_t movedBox(const box_t& box, point_t by) {
  if (box.ll.x > box.ur.x) return box;  // the empty box stays empty
  return {{box.ll.x + by.x, box.ll.y + by.y}, {box.ur.x + by.x, box.ur.y + by.y}};
}

// The centre of a shape that does not fill its box: where a route may end.
constexpr box_t CENTRE_MARK{{-1, -1}, {1, 1}};

// Returns a bare record: the caller still has to put it into item.parts and pass it to index.
item_part_t* newPart(item_t& item, const item_part_t& owner, const box_t& box, layer_span_t layers) {
  auto* part = new item_part_t(item.kind, false);
  part->item = &item;
  part->box = box;
  part->layers = layers;
  part->sides = static_cast<uint8_t>(entrySides(owner));
  part->perLayerParts = item.perLayerParts;
  return part;
}

// As long as the item itself is not indexed, its new records stay out of the tree too.
void index(design_t& design, const item_t& item, item_part_t& part) {
  if (!item.indexed) return;
  part.indexed = true;
  design.tree.insert(&part);
}

// A bond pad may be made for more layers than it has copper on. Tracks reach it only where it has copper,
// wires from outside.
layer_span_t withWireLayers(const design_t& design, layer_span_t copper) {
  // The span grows over neighbouring layers until one that takes tracks, or the end of the
  // design's range, stops it. With copper on 3 of layers 1 to 4, and only 1 and 2 unused or for
  // bonds, the result is 1 to 3.
  const auto takesNoTracks = [&design](int layer) {
    const auto& record = design.layers[layer];
    return !record.hasUse() || record.isBond();
  };
  const layer_span_t all = design.layers.range();
  while (copper.low > all.low && takesNoTracks(copper.low - 1)) --copper.low;
  while (copper.high < all.high && takesNoTracks(copper.high + 1)) ++copper.high;
  return copper;
}

}  // namespace

item_part_t* addLayerPart(design_t& design, item_t& item, item_part_t* owner, const box_t& box,
                          layer_span_t layers, bool forRouteEnds) {
  // A part of the master's own shape carries a null shapeOwner, so the master must not be stored
  // as owner.
  if (owner == &item) owner = nullptr;
  const item_part_t& record = owner ? *owner : item;
  item_part_t* part = newPart(item, record, box, layers);
  setTakesRouteEnds(*part, forRouteEnds);
  part->selfContained = true;
  part->fixState = record.fixState;
  part->shapeOwner = owner;
  // The parts of a shape follow it, those of the master come first. Mostly the new one goes to the end.
  auto place = item.parts.end();
  const item_part_t* last = item.parts.empty() ? owner : item.parts.back();
  // Appending is right when the last record is the owner or a plain part of the same owner.
  // Otherwise the part goes before the next shape-owning record after its owner: with A, a1, B, b1
  // in the list, a new part of A lands before B.
  if (last != owner && (last->shapeOwner != owner || last->ownsShape)) {
    const auto begin =
        owner ? std::find(item.parts.begin(), item.parts.end(), owner) + 1 : item.parts.begin();
    place = std::find_if(begin, item.parts.end(), [](const item_part_t* other) { return other->ownsShape; });
  }
  item.parts.insert(place, part);
  index(design, item, *part);
  return part;
}

// The record goes to the end of the list, so that the rectangles added by addPadShapeParts can
// follow it directly. It keeps a pointer to the shape, which must outlive it.
item_part_t* newPadPart(design_t& design, item_t& item, const box_t& box, layer_span_t layers,
                        const pad_shape_t* shape, bool single, fix_state_t fixState) {
  item_part_t* part = newPart(item, item, box, layers);
  setHoldsCopper(*part, shape->hasCopper);
  part->displayUnit = true;
  part->ownsShape = true;
  part->selfContained = single;
  part->fixState = fixState;
  part->shape = shape;
  item.parts.push_back(part);
  index(design, item, *part);
  return part;
}

// The rectangles are relative to the pad's position, so the centre mark is compared before the box
// is moved. The mark of a shape without copper takes no route ends.
void addPadShapeParts(design_t& design, item_t& item, item_part_t& record, const pad_shape_t& shape) {
  const point_t position = referencePoint(item);
  for (const box_t& box : shape.rectangles)
    addLayerPart(design, item, &record, movedBox(box, position), record.layers,
                 shape.hasCopper && box == CENTRE_MARK);
}

// The store owns the pad from here on. Its box, shape and records are still missing;
// addPadStackShapes derives them from the position, layers and definition set here.
pad_item_t* newPadItem(design_t& design, item_kind_t kind, group_t* group, const pad_definition_t* definition,
                       point_t position, layer_span_t layers, fix_state_t fixState) {
  pad_item_t* pad = design.store.add(std::make_unique<pad_item_t>(kind));
  pad->group = group;
  pad->definition = definition;
  pad->position = position;
  pad->layers = layers;
  pad->fixState = fixState;
  pad->sides = ALL_SIDES;
  return pad;
}

// Shapes that miss the pad's layers neither become records nor widen its box.
void addPadStackShapes(design_t& design, pad_item_t& pad, const pad_shape_set_t& set) {
  std::vector<const pad_shape_t*> shapes;
  for (const pad_shape_t& shape : set.shapes) {
    if (!shape.layers.meets(pad.layers)) continue;
    shapes.push_back(&shape);
    extendBoxByBox(movedBox(shape.box, pad.position), pad.box);
  }
  const bool isTerminal = pad.definition && pad.definition->isBondTerminal;
  // A lone shape is carried by the pad itself, which saves a separate record. Several shapes,
  // perLayerParts or a bond terminal call for one record per shape instead.
  if (shapes.size() == 1 && !pad.perLayerParts && !isTerminal) {
    const pad_shape_t& shape = *shapes.front();
    // Clipped twice: first so that the widening starts from copper within the pad's layers, then
    // because it may have gone beyond them. A pad on 2 to 4 with copper on 3 ends up on 2 to 3 if
    // layers 1 and 2 take no tracks and 4 does.
    if (pad.kind == item_kind_t::bond_pad)
      pad.layers = withWireLayers(design, shape.layers.clippedTo(pad.layers)).clippedTo(pad.layers);
    pad.ownsShape = true;
    pad.displayUnit = true;
    pad.shape = &shape;
    setHoldsCopper(pad, shape.hasCopper);
    pad.selfContained = shape.rectangles.size() == 1;
    if (!pad.selfContained) addPadShapeParts(design, pad, pad, shape);
    return;
  }
  for (const pad_shape_t* shape : shapes) {
    const bool single = shape->rectangles.size() == 1;
    item_part_t* part = newPadPart(design, pad, movedBox(shape->box, pad.position),
                                   shape->layers.clippedTo(pad.layers), shape, single, pad.fixState);
    // A bond terminal gets no rectangle records, even for a shape of several rectangles.
    if (!single && !isTerminal) addPadShapeParts(design, pad, *part, *shape);
  }
}

}  // namespace kavit
