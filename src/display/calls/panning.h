// Moving the window by a step, and moving, copying and keeping rectangles of the screen.
#pragma once

#include "display/types.h"

namespace kavit {

// The width of the zones at the edges that pan, and the step of a pan, in per cent of the viewport.
void dspSetPan(int zonePercent, int stepPercent);

struct dsp_pan_t {
  box_t redraw;  // the uncovered strip, or the whole window when the viewport was cleared
  box_t window;
};
// Between these two the caller redraws; drawing is clipped to what must be redrawn.
dsp_pan_t dspPan(int direction);
void dspEPan();

// Keeps the pixels from p to q under an id, puts them back with their lower left corner at p, forgets them.
void dspSaveRegion(int id, point_t p, point_t q);
void dspRestoreRegion(int id, point_t p);
void dspKillRegion(int id);
// The pixels from ll to ur go to where ll lands on p.
void dspMoveRegion(point_t ll, point_t ur, point_t p);
void dspCopyRegion(point_t ll, point_t ur, point_t p);

}  // namespace kavit
