// Builds what a placed component puts on the board: pads, bond pads, keep-outs, copper and text.
#pragma once

#include <string_view>
#include <vector>

#include "design/items/item.h"
#include "design/records/component.h"

namespace kavit {

struct design_t;

void buildComponentItems(design_t& design);  // of all components, after loading

// New items where the component's record says, not on the board yet and not in the component.
struct component_pads_t {
  std::vector<pad_item_t*> pads, bondPads;  // by pin and by record; null where the side has no copper for it
};
component_pads_t buildComponentPads(design_t& design, component_t& component);
std::vector<item_t*> createComponentAreas(design_t& design, const component_t& component);

// Whether copper of the component lies on pads that belong to nets, and so does as well once it is loaded.
bool copperReachesNets(const component_t& component);

// The pad takes the old one's place, in the pin's differential pair, too. Null: the pin has none.
void setPinPad(component_pin_t& pin, pad_item_t* pad);

// The data of a pad's pin; null when there is none.
const pin_info_t* pinInfoOf(const item_t& item);
std::string_view pinOrderOf(const item_t& item);  // empty when it has no place in the order

// The side whose pads the component has: packages may keep those of the first side on the second one.
int componentSide(const component_t& component);
// Everything of the component is turned first, then mirrored in x.
bool componentMirrored(const component_t& component);

// Finds the alternate that the record names in the part's package and symbol.
void resolveComponentPackage(component_t& component);
// Keeps the component's record in step when one of its bond pads was turned on the board.
void adjustBondPadAngle(component_t& component, int index, float angle);

// Records hold bond pads as seen from the component before it was turned, in whole units. So one of a turned
// component cannot lie everywhere: this is the place nearest to the point where it can.
struct bond_pad_place_t {
  point_t at, offset;  // on the board, and in the record
};
bond_pad_place_t nearestBondPadPlace(const pad_item_t& bondPad, point_t point);

}  // namespace kavit
