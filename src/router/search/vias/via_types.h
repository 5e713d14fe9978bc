// The vias that the current net may use from each layer, worked out once a net.
#pragma once

#include <array>
#include <memory>

#include "router/search/current_net.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

using vias_by_layer_t = std::array<std::unique_ptr<via_extents_t>, 256>;

// Null on layers without vias. The widths of the current net must be set: copper of its tracks keeps away.
vias_by_layer_t buildViaDefinitions(const search_t& search, const net_t& net);
void traceViaDefinitions(const vias_by_layer_t& vias);  // to the log

// What a via definition takes up on each layer of the board around the via's centre, for a via over that
// span.
via_type_t viaTypeFor(const search_t& search, const pad_definition_t& definition, layer_span_t span);

// Where the centre of the via may be that a via node stands for.
box_t viaCentres(const search_node_t& node);

// How far a way may step aside on a layer to continue a track or to meet the middle of its room; 0 while
// delays count.
coord_t layerJogAllowance(const search_t& search, int layer);

}  // namespace kavit
