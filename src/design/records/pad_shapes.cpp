/*
 * Turns pad stacks into outlines for a side, angle and mirroring, and keeps the inner-layer parts
 * of pads and vias in step with what they connect to. Outlines are gathered layer by layer, merged
 * over neighbouring layers, placed, and cached in the pad definition, so that parts can point at
 * their shapes. The part functions take copper from the set made without layersApart and add or
 * delete single-layer parts. Two sync functions decide where such parts belong, one for an item,
 * one for a whole net.
 */
#include "design/records/pad_shapes.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"
#include "geometry/nearest_point.h"
#include "geometry/placement_rotation.h"
#include "geometry/rectangles_of_outline.h"
#include "geometry/shape.h"

namespace kavit {

namespace {

// --- The stack of a definition ---

// Its tips reach the corners of a square, its inner corners lie on the axes.
const outline_t& terminalOutline() {
  static const outline_t STAR = [] {
    constexpr coord_t TIP = 10000, WAIST = 2000;
    constexpr point_t CORNERS[] = {{0, WAIST},  {TIP, TIP},   {WAIST, 0},  {TIP, -TIP},
                                   {0, -WAIST}, {-TIP, -TIP}, {-WAIST, 0}, {-TIP, TIP}};
    outline_t star;
    // The remainder closes the outline: corner 7 is joined to corner 0, which makes eight
    // segments.
    for (size_t i = 0; i < std::size(CORNERS); ++i)
      star.push_back(lineSegment(CORNERS[i], CORNERS[(i + 1) % std::size(CORNERS)]));
    return star;
  }();
  return STAR;
}

std::vector<rif_pad_layers_t> stackOf(const design_t& design, const pad_definition_t& definition, int side) {
  // Tested first because the terminal has no record to take a stack from.
  if (definition.isBondTerminal)
    return {{side == 0 ? design.layers.upperBond : design.layers.lowerBond, terminalOutline()}};
  return side == 0 ? definition.record->uShapes : definition.record->sShapes;
}

// A result of 0 stands for an undrilled pad; the terminal counts as one.
coord_t roundDefault(const pad_definition_t& definition) {
  return definition.record ? definition.record->drill : 0;
}

bool isInnerLayer(const layer_table_t& layers, int layer) {
  return layers.first < layer && layer < layers.last;
}

// Collects the outlines of a stack layer by layer; neighbouring layers with the same one share a shape.
class stack_builder_t {
 public:
  explicit stack_builder_t(std::vector<pad_shape_t>& shapes) : shapes_(shapes) {}

  void nextLayer(int layer) {
    // This is the last layer handed over, not the next lower number: if layer 3 is absent, equal
    // outlines on 2 and 4 still merge into one shape that spans 2 to 4.
    before_ = layer_;
    layer_ = static_cast<layer_t>(layer);
  }
  void add(const outline_t& outline, bool hasCopper, bool innerDefault) {
    for (pad_shape_t& shape : shapes_) {
      // A shape that ends on the layer before can grow. One that already ends on this layer
      // catches a repeated outline, which is then not stored twice.
      const bool adjacent = shape.layers.high == before_ || shape.layers.high == layer_;
      if (!adjacent || shape.hasCopper != hasCopper || shape.innerDefault != innerDefault ||
          shape.outline != outline)
        continue;
      shape.layers.high = layer_;
      return;
    }
    // Box, rectangles and set stay unfilled until placeShape.
    shapes_.push_back({{layer_, layer_}, outline, {}, {}, hasCopper, innerDefault});
  }

 private:
  std::vector<pad_shape_t>& shapes_;
  layer_t layer_ = 0, before_ = 0;
};

// As the file gives them. Where a drilled pad has no copper its hole stands, and so it does on the inner
// layers of pads that have copper there only where something connects.
std::vector<pad_shape_t> stackShapes(const design_t& design, const pad_definition_t& definition, int side,
                                     bool layersApart) {
  const layer_table_t& layers = design.layers;
  const std::vector<rif_pad_layers_t> stack = stackOf(design, definition, side);
  const coord_t drill = roundDefault(definition);
  const outline_t hole{circleEdge({0, 0}, drill / 2)};
  std::vector<pad_shape_t> shapes;
  stack_builder_t builder(shapes);
  // Without a bond layer the pin is there all the same, and nothing can reach it.
  if (definition.isBondTerminal && !layers[stack.front().layers.low].isBond()) {
    // With hasCopper false, shapeGroupOnLayer and layerCopper pass over this star.
    builder.nextLayer(side == 0 ? layers.first : layers.last);
    builder.add(terminalOutline(), false, false);
    return shapes;
  }
  for (int layer = layers.first; layer <= layers.last; ++layer) {
    if (!layers[layer].present) continue;
    builder.nextLayer(layer);
    // Pads without a drill keep the outlines of the file even with layersApart, since they have no
    // hole to put there.
    const bool holeOnly = layersApart && drill > 0 && isInnerLayer(layers, layer);
    bool hasCopper = false;
    for (size_t i = stack.size(); i-- > 0;) {  // in file order
      if (!stack[i].layers.contains(layer) || stack[i].shape.empty()) continue;
      // Noted even when the outline is left out, because the hole then carries the answer whether
      // the file has copper on this layer.
      hasCopper = true;
      if (!holeOnly) builder.add(stack[i].shape, true, false);
    }
    // Take layers 1 to 4 with the same copper outline and a drill of 300. With layersApart this
    // gives three shapes: the outline on 1, a circle of radius 150 on 2 to 3, the outline on 4.
    // Without it there is one shape on 1 to 4.
    if (drill > 0 && (holeOnly || !hasCopper)) builder.add(hole, hasCopper, holeOnly);
  }
  return shapes;
}

// --- Placing it ---

// A shape that fills less of its box is held as strips.
constexpr double LEAST_PAD_FILL = 0.76;

std::vector<box_t> treeBoxes(const outline_t& outline, const box_t& box, coord_t step) {
  // Done in double, since the product of two long sides could exceed the range of coord_t. The
  // lower limit of 1 covers boxes without area.
  const double boxArea = std::max((double(box.ur.x) - box.ll.x) * (double(box.ur.y) - box.ll.y), 1.0);
  // A full circle fills about 0.785 of its box and goes in as one box. The unturned terminal star
  // has an area of 80,000,000 in a box of 400,000,000, a fill of 0.2, and is cut into strips.
  if (std::abs(edgesArea(outline)) / (boxArea + 1) >= LEAST_PAD_FILL) return {box};
  std::vector<box_t> boxes = decomposeIntoStrips(outline, step, MAX_OUTLINE_RECTS).rects;
  // Lets a search at the pad's position find the shape even where no strip covers that point.
  boxes.push_back({{-1, -1}, {1, 1}});
  return boxes;
}

// The second side's outlines are stored as seen from the first side.
void placeShape(const design_t& design, pad_shape_t& shape, const pad_shape_set_t& set) {
  // Second side and mirroring cancel out: side 1 is flipped when not mirrored, and left as it is
  // when mirrored.
  if ((set.side != 0) != set.mirrored) mirrorEdges(shape.outline);
  // Has to follow the flip. Flipping and then turning by -30 gives the same as turning by 30 and
  // then flipping.
  rotateSegments(shape.outline, {0, 0}, set.mirrored ? -set.angle : set.angle);
  shape.box = edgesBox(shape.outline);
  shape.rectangles = treeBoxes(shape.outline, shape.box, design.rules.minimumTrackPitch);
  // Stays valid when the set goes into the cache, because only the pointer to it moves.
  shape.set = &set;
}

}  // namespace

std::unique_ptr<pad_definition_t> makeWirebondTerminal() {
  auto terminal = std::make_unique<pad_definition_t>();
  terminal->isBondTerminal = true;
  return terminal;
}

const pad_shape_set_t& padstackShapesAt(const design_t& design, const pad_definition_t& definition, int side,
                                        float angle, bool mirrored, bool layersApart) {
  // Any side other than 0 becomes 1, to match the stored key.
  side = side != 0;
  // Angles are compared exactly, so 0 and 360 make two sets. A set that is found comes back as it
  // was made, with the layer table and track pitch of that time.
  for (const auto& set : definition.cache)
    if (set->side == side && set->angle == angle && set->mirrored == mirrored &&
        set->innerDefault == layersApart)
      return *set;
  auto made = std::make_unique<pad_shape_set_t>();
  made->definition = &definition;
  made->side = static_cast<uint8_t>(side);
  made->angle = angle;
  made->mirrored = mirrored;
  made->innerDefault = layersApart;
  made->shapes = stackShapes(design, definition, side, layersApart);
  for (pad_shape_t& shape : made->shapes) placeShape(design, shape, *made);
  return *definition.cache.emplace_back(std::move(made));
}

// Uses the set without layersApart, so inner layers show what the file gives. The result can be a
// bare hole; callers that need copper must test hasCopper.
const pad_shape_t* padstackShapeOnLayer(const design_t& design, const pad_definition_t& definition, int side,
                                        float angle, bool mirrored, int layer) {
  const pad_shape_set_t& set = padstackShapesAt(design, definition, side, angle, mirrored, false);
  for (const pad_shape_t& shape : set.shapes)
    if (shape.layers.contains(layer)) return &shape;
  return nullptr;
}

const pad_shape_t* shapeGroupOnLayer(const pad_shape_set_t& set, int layer) {
  for (const pad_shape_t& shape : set.shapes)
    if (shape.hasCopper && shape.layers.contains(layer)) return &shape;
  return nullptr;
}

bool padstackOnLayer(const design_t& design, const pad_definition_t& definition, int side, int layer) {
  // With a drill the answer is yes for whatever layer is asked, without a look at the stack.
  if (roundDefault(definition) > 0) return true;
  const std::vector<rif_pad_layers_t> stack = stackOf(design, definition, side);
  return std::ranges::any_of(stack, [&](const rif_pad_layers_t& entry) {
    return entry.layers.contains(layer) && !entry.shape.empty();
  });
}

// --- Parts on inner layers ---

namespace {

// On planes, bond layers and those without a use nothing is routed, and what the file has there gets no
// copper either. An inactive layer keeps its copper.
bool mayNeedPart(const layer_table_t& layers, int layer) {
  // The lookup comes before the test for an inner layer, so the number has to be a valid index.
  const layer_info_t& info = layers[layer];
  return isInnerLayer(layers, layer) && info.hasUse() && !info.isPlane() && !info.isBond();
}

}  // namespace

// Shapes from a set made with layersApart must not match, or keepLayerPartsWhere could delete the
// parts that hold them.
bool isPadLayerPart(const design_t& design, const item_part_t& part) {
  return part.item->perLayerParts && part.ownsShape && part.shape && !part.shape->set->innerDefault &&
         part.layers.low == part.layers.high && isInnerLayer(design.layers, part.layers.low);
}

namespace {

item_part_t* findPadLayerPart(const design_t& design, const item_t& item, int layer) {
  // Comparing the lower end is enough, as isPadLayerPart demands a single layer.
  for (item_part_t* part : item.parts)
    if (part->layers.low == layer && isPadLayerPart(design, *part)) return part;
  return nullptr;
}

const pad_shape_t* layerCopper(const design_t& design, const item_t& item, int layer) {
  if (!item.layers.contains(layer) || pinBarsLayer(design, item, layer)) return nullptr;
  const pad_item_t& pad = asPad(item);
  const pad_shape_t* shape =
      padstackShapeOnLayer(design, *pad.definition, pad.side, pad.angle, pad.mirrored, layer);
  return shape && shape->hasCopper ? shape : nullptr;
}

box_t boxOnPad(const pad_shape_t& shape, const pad_item_t& pad) {
  // Shapes are relative to the pad: a box from -500 to 500 in x at position 2000 becomes 1500 to
  // 2500.
  const auto [x, y] = pad.position;
  return {{shape.box.ll.x + x, shape.box.ll.y + y}, {shape.box.ur.x + x, shape.box.ur.y + y}};
}

}  // namespace

bool layerPartNeeded(const design_t& design, const item_t& item, int layer) {
  // True does not promise copper; layerCopper settles whether the stack has some here.
  return item.perLayerParts && mayNeedPart(design.layers, layer) && !findPadLayerPart(design, item, layer);
}

std::optional<pad_item_t> missingLayerCopper(const design_t& design, const item_t& item, int layer) {
  const pad_shape_t* shape =
      layerPartNeeded(design, item, layer) ? layerCopper(design, item, layer) : nullptr;
  if (!shape) return {};
  // A copy of the pad, narrowed below to one layer. Nothing is entered in the design, and the
  // shape still belongs to the definition's cache.
  pad_item_t copper(asPad(item));
  copper.box = boxOnPad(*shape, copper);
  copper.layers = spanOf(layer, layer);
  copper.shape = shape;
  copper.ownsShape = true;
  copper.selfContained = shape->rectangles.size() == 1;
  return copper;
}

item_part_t* addPadLayerPart(design_t& design, item_t& item, int layer) {
  if (!item.perLayerParts || !mayNeedPart(design.layers, layer)) return nullptr;
  // Makes the call repeatable: a second one returns the same part.
  if (item_part_t* part = findPadLayerPart(design, item, layer)) return part;
  const pad_shape_t* shape = layerCopper(design, item, layer);
  if (!shape) return nullptr;
  const bool single = shape->rectangles.size() == 1;
  item_part_t* part = newPadPart(design, item, boxOnPad(*shape, asPad(item)), spanOf(layer, layer), shape,
                                 single, item.fixState);
  if (!single) addPadShapeParts(design, item, *part, *shape);
  if (item.indexed)
    for (design_events_t* listener : design.listeners) listener->itemLooksChanged(item);
  return part;
}

namespace {

template <class Condition>
bool meetsOwnCopper(const design_t& design, const item_t& item, int layer, Condition meets) {
  const net_t* net = item.net();
  // Items without a real net share the unassigned one, which must not count as being joined.
  if (!net || net->isUnassigned()) return false;
  const point_t at = referencePoint(item);
  // The search box is a single point. The tree goes by boxes, so the callback makes the exact
  // test.
  return design.tree.visit({at, at}, spanOf(layer, layer), [&](const item_part_t& part) {
    return part.item->net() == net && meets(*part.item, at);
  });
}

bool hasTrackOver(const design_t& design, const item_t& item, int layer) {
  return meetsOwnCopper(design, item, layer, [](const item_t& other, point_t at) {
    return isTrack(other.kind) && pointOnEdge(at, asTrack(other).edge);
  });
}

bool liesInArea(const design_t& design, const item_t& item, int layer) {
  return meetsOwnCopper(design, item, layer, [](const item_t& other, point_t at) {
    return other.kind == item_kind_t::copper && pointInCopper(at, other);
  });
}

template <class Condition>
void keepLayerPartsWhere(design_t& design, item_t& item, Condition isNeeded) {
  if (!item.perLayerParts) return;
  for (int layer = item.layers.low; layer <= item.layers.high; ++layer) {
    if (!mayNeedPart(design.layers, layer)) continue;
    // Asked before the layer changes, so the condition may look at the part that is there now.
    if (isNeeded(layer))
      addPadLayerPart(design, item, layer);
    else if (item_part_t* part = findPadLayerPart(design, item, layer))
      deletePart(design, part);
  }
}

}  // namespace

void syncItemLayerParts(design_t& design, item_t& item) {
  // Copper below a track that runs over it, or in a copper area, stays: they are joined when the change is
  // complete.
  keepLayerPartsWhere(design, item, [&](int layer) {
    // A contact is reason enough to make a part. A track or area without contact only keeps a part
    // that already exists.
    return hasContactOnLayer(item, layer) ||
           (findPadLayerPart(design, item, layer) &&
            (hasTrackOver(design, item, layer) || liesInArea(design, item, layer)));
  });
}

void syncNetLayerParts(design_t& design, net_t& net) {
  for (item_t* item : itemsOf(net))
    keepLayerPartsWhere(design, *item, [&](int layer) {
      // Unlike in syncItemLayerParts, a track over the pad makes a part even where there was none,
      // while a copper area does not count: a part that has neither contact nor track is deleted
      // here.
      return hasContactOnLayer(*item, layer) || hasTrackOver(design, *item, layer);
    });
}

}  // namespace kavit
