// Turns a design's description into the records that the system works on: nets, components with their pins,
// pad definitions. Called once when a design is loaded.
#pragma once

#include <vector>

namespace kavit {

struct design_t;
struct rif_attr_t;

// Needs the layer table. Afterwards names are resolved and every pin knows its net.
void buildDesignRecords(design_t& design);

// Every attribute that occurs on a net, or on a pin, once; in natural order of name and value.
std::vector<rif_attr_t> netAttributePairs(const design_t& design);
std::vector<rif_attr_t> pinAttributePairs(const design_t& design);

}  // namespace kavit
