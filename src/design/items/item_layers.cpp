// On which layers an item has copper, and where the router may attach to it.
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"

namespace kavit {

// Returning true ends the visit, so a later match replaces an earlier one until a single-layer
// record that is no hole turns up. With records on 1 to 4 and then 2 to 2, layer 2 yields the
// second and layer 3 the first. Null means that no record covers the layer.
item_part_t* partOnLayer(item_t& item, int layer) {
  item_part_t* found = nullptr;
  forEachShapePart(item, [&](item_part_t& part) {
    if (!part.layers.contains(layer)) return false;
    found = &part;
    const bool isHole = part.shape && part.shape->innerDefault;  // its copper may follow
    return part.layers.low == part.layers.high && !isHole;
  });
  return found;
}

// Compares record by record, since the overall span of an item may bridge layers on which it has
// no record.
bool layerSpansOverlap(const item_t& a, const item_t& b) {
  return forEachShapePart(a, [&](const item_part_t& partA) {
    return forEachShapePart(b, [&](const item_part_t& partB) { return partA.layers.meets(partB.layers); });
  });
}

bool pinBarsLayer(const design_t& design, const item_t& item, int layer) {
  const pin_info_t* pin = isPadKind(item.kind) ? pinInfoOf(item) : nullptr;
  return pin && pin->routing && layer != design.layers.first && layer != design.layers.last;
}

// The layer indexes design.layers, so it must be a valid number. For pads the item's span is not
// enough: a record with copper has to cover the layer.
bool itemPresentOnLayer(const design_t& design, const item_t& item, int layer) {
  if (!design.layers[layer].present || !item.layers.contains(layer)) return false;
  if (!isPadKind(item.kind)) return true;
  if (pinBarsLayer(design, item, layer)) return false;
  return forEachShapePart(
      item, [&](const item_part_t& part) { return holdsCopper(part) && part.layers.contains(layer); });
}

bool itemRoutableOnLayer(const design_t& design, const item_t& item, int layer) {
  if (!design.layers[layer].carriesNets()) return false;
  const net_t* net = item.net();
  return net && netTrackWidth(design, *net, layer, design.options.widthType) > 0 &&
         itemPresentOnLayer(design, item, layer);
}

}  // namespace kavit
