// Where a track touches copper of its own net that it is not joined to. A signal takes the short way there,
// however long the track goes on. The checks of delays and of pin orders ask for it.
#pragma once

#include <vector>

#include "design/items/item.h"

namespace kavit {

class held_items_t;
struct design_t;
struct net_t;

// A place on the centre line of a track, or a whole pad or via: it stands at its position.
struct copper_place_t {
  item_t* item = nullptr;
  point_t at;
};
// How far from the track's start; 0 for others.
double alongItem(const copper_place_t& place);

struct short_cut_t {
  copper_place_t from, to;  // the first one is on a track
  layer_t layer = 0;
  double length = 0;
  // A way along the net that is no longer than this only leaves a pad, or makes a short jog.
  double leastWay = 0;
  double way = 0;  // along the net
};
// Those that touch, with `way` left open: whoever knows how the net runs decides which of them count.
std::vector<short_cut_t> findShortCuts(const design_t& design, const net_t& net);

// Where pieces of an open net hold together by touch alone, as when their ends miss each other by a hair: a
// track or via and what it touches. Nothing may take them apart.
struct loose_joint_t {
  item_t *routing = nullptr, *other = nullptr;
};
std::vector<loose_joint_t> findLooseJoints(const design_t& design, const net_t& net);
// Tracks that seem to end in the open, but on copper that they are joined to the other way round.
std::vector<loose_joint_t> findLooseEnds(const design_t& design, const net_t& net);
void holdJoints(design_t& design, const std::vector<loose_joint_t>& joints, held_items_t& held);
void holdLooseJoints(design_t& design, const net_t& net, held_items_t& held);
void holdAllLooseJoints(design_t& design, held_items_t& held);  // where any net may move

}  // namespace kavit
