// Picking: which parts of which segments lie under a point or in a box. Whatever is inserted or drawn between
// the start of a pick and its end is tested instead of shown.
#pragma once

#include <span>

#include "display/types.h"

namespace kavit {

struct dsp_pick_hit_t {
  seg_id segment = -1;
  seglab_t label = -1;
  friend bool operator==(const dsp_pick_hit_t&, const dsp_pick_hit_t&) = default;
};

// How far from the point dspPick looks, in per mille of the window's height.
void dspSPick(int aperture);
void dspPMask(pick_mask mask);

// Starts a pick round p, or in the box from p to q turned by `angle` about r.
void dspPick(int capacity, point_t p, pick_mask mask);
void dspDRC(int capacity, point_t p, point_t q, point_t r, rot_t angle, pick_mask mask);
// Ends it and gives the number of hits, which stand in `buffer` in drawing order, one for each labelled part.
// Hits beyond the capacity (or the buffer's size) overwrite the first ones.
int dspEPick(std::span<dsp_pick_hit_t> buffer);
int dspEDRC(std::span<dsp_pick_hit_t> buffer);

// The colours on the screen round p; gives how many of them were put into `colours`.
int dspInqPickableCols(point_t p, std::span<colidx_t> colours);

}  // namespace kavit
