// Which viewport is drawn in, its stack of attribute states, and the part of the world that it shows.
#pragma once

#include <string_view>

#include "display/types.h"

namespace kavit {

// Push and pop all attributes. A pair may span dspSelVp: dspEnd then returns to the first viewport.
void dspBegin();
void dspEnd();
// Pops like dspEnd, but sends only the transformation; dspUnStack does so down to the bottom.
void dspXEnd();
void dspUnStack();

// dspBegin now, dspEnd when the scope ends.
class dsp_state_scope_t {
 public:
  dsp_state_scope_t() { dspBegin(); }
  ~dsp_state_scope_t() { dspEnd(); }
  dsp_state_scope_t(const dsp_state_scope_t&) = delete;
  dsp_state_scope_t& operator=(const dsp_state_scope_t&) = delete;
};

// A viewport that is selected for the first time inherits the attributes in force. 0 is no viewport.
void dspSelVp(view_id view);
view_id dspInqVp();
// Forgets a viewport; the device calls it when a stream is closed.
void dspCloseVp(view_id view);
// Once viewports have been added, what follows is drawn in each of them instead of the selected one.
void dspAddVp(view_id view);

// Opens a viewport, selects it and sets the solid line style.
view_id vopenGraphics(std::string_view name);
// Closes a stream; of a pane, what it covered is redrawn first if asked. The result is that of vclose.
int vclosePane(view_id stream, bool redrawUnder);

// Sets the window, which may be widened to fit the pixels; p and q become the window that the device shows.
void dspSetWin(point_t& p, point_t& q);
// Sets the window as given.
void dspSW(point_t p, point_t q);
box_t dspInqWin();
// No window reaches beyond these.
void dspLimits(point_t p, point_t q);
// Clips in the package and in the device; dspLimClip in the device only.
void dspSetClip(point_t p, point_t q);
void dspLimClip(point_t p, point_t q);
// The area in which chunks are recorded is twice this box. All chunks are dropped.
void dspLLDWin(point_t p, point_t q);

// Stroke text lower than `minh` per mille of the window's height is drawn as its box, or not at all.
void dspSTH(int minh, bool showBox);
void dspRTH(int& minh, bool& showBox);

// The box round a box that went through the transformation.
box_t dspBoxXfm(const box_t& box);
// 1 when the transformed box lies wholly inside the window, -1 partly, 0 outside.
int dspVisp(const box_t& box);

}  // namespace kavit
