// Tracks that are wider than the pads and vias on which they end. There they count as copper only as far as
// the pad reaches, so a push that parts the two can bring them too close to something.
#pragma once

#include "push/push_frame.h"

namespace kavit {

struct design_t;
struct item_t;

// Whether a track can lead from a pad towards a place. What lies farther away may move meanwhile. Of what
// pushes, if anything, only a conflict counts that is new.
bool connectorIsClear(design_t& design, item_t& track, item_t& pad, point_t to, const item_t* pusher);

// Whether the end of a track would be too close to something once the via has left it.
bool baresTracks(design_t& design, const push_frame_t& frame, item_t& via, const item_t* pusher);

}  // namespace kavit
