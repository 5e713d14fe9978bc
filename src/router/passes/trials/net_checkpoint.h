// The routing of a net as it is, to come back to when what is tried instead turns out worse.
#pragma once

#include <vector>

#include "design/items/item.h"
#include "router/search/current_net.h"

namespace kavit {

struct design_t;

// All tracks, vias and free bond pads of a net.
struct net_checkpoint_t {
  struct track_t {
    edge_t edge;
    coord_t width;
    layer_t layer;
    fix_state_t fixState;
    bool error, selected;
  };
  struct via_t {
    const pad_definition_t* definition;
    point_t position;
    layer_span_t layers;
    item_kind_t kind;
    float angle;
    fix_state_t fixState;
    bool error, selected;
  };
  std::vector<track_t> tracks;
  std::vector<via_t> vias;
  std::vector<std::pair<point_t, layer_t>> junctions;  // where connections end
};

net_checkpoint_t makeCheckpoint(const net_t& net);
// Whether tracks lie where they did, however they are divided.
bool haveSameTracks(const net_checkpoint_t& a, const net_checkpoint_t& b);
// Of its tracks below these widths.
double narrowLength(const net_checkpoint_t& checkpoint, const layer_widths_t& widths);
// Everything that was routed since is gone; no group or connection of the net is what it was.
void restoreCheckpoint(design_t& design, net_t& net, const net_checkpoint_t& checkpoint);
// So that smoothing leaves them open. Connections that come back with a checkpoint are new items.
void holdConnections(const net_t& net);

}  // namespace kavit
