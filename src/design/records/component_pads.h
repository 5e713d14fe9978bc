// Builds what a placed component puts on the board: pads, bond pads, keep-outs, copper and text.
#pragma once

#include "design/items/item.h"
#include "design/records/component.h"

namespace kavit {

struct design_t;

void buildComponentItems(design_t& design);  // of all components, after loading
void buildComponentPads(design_t& design, component_t& component, bool add);
void createComponentAreas(design_t& design, component_t& component, bool add);
void deleteComponentPads(design_t& design, component_t& component);
int componentSide(const component_t& component);
layer_span_t componentLayerSpan(const design_t& design, const component_t* component);
// Turns the component and builds its pads again.
void setComponentAngle(design_t& design, component_t& component, float angle);
void resolveComponentPackage(design_t& design, component_t& component);
int netConnectionCount(const net_t& net);  // connections that the net needs in all

}  // namespace kavit
