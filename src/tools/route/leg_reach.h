// How far a leg of a manual route gets: it stops at obstacles, pushes them aside or runs through them, as the
// options say.
#pragma once

#include "design/items/item.h"
#include "tools/route/leg_aim.h"

namespace kavit {

class push_engine_t;

// The track that legs are made of.
struct leg_track_t {
  net_t& net;
  int layer = 0;
  coord_t width = 0;
};

// The point between the two at which the leg ends. Neighbours may have moved afterwards.
point_t reachOfLeg(push_engine_t& push, const leg_track_t& track, point_t from, point_t to);

// Moves a horizontal or vertical second leg sideways into the room that there is for it; its corner stays on
// the anchor line. False, and nothing changes, when there is no room nearby.
bool fitCorner(push_engine_t& push, const leg_track_t& track, const line_t& anchor, leg_aim_t& aim);

}  // namespace kavit
