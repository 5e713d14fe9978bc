// Copying pixels: regions that are saved under a number, moved areas, panning by a block transfer, and asking
// which colours lie in a place. All works on the selected viewport; a lower left corner has the larger y.
#pragma once

#include <span>

#include "device/drawing/draw_state.h"
#include "device/viewports/view_id.h"

namespace kavit {

void vddStorereg(int id, screen::pixel_t lowerLeft, screen::pixel_t upperRight);
// Saves only what lies in the drawing area, and answers with that box.
screen::pixel_box_t vddSavreg(const draw_state_t& state, int id, screen::pixel_t lowerLeft,
                              screen::pixel_t upperRight);
// Both are false for a number that is not saved. Restoring keeps the region.
bool vddRestorereg(int id, screen::pixel_t lowerLeft);
bool vddDeletereg(int id);
void vddFreeBackBuffer();

void vddCopyArea(screen::pixel_t lowerLeft, screen::pixel_t upperRight, screen::pixel_t to);
// Also clears what the picture has left.
void vddMoveArea(const draw_state_t& state, screen::pixel_t lowerLeft, screen::pixel_t upperRight,
                 screen::pixel_t to);

// Where the window goes; the picture moves the other way.
enum pan_direction_t { panLeft = 1, panRight, panUp, panDown };

// Moves the picture by one pan step, clears the stripe that comes free and leaves the clip rectangle on it.
// False, after an error report, when the mapping is not exact.
bool vddpan(draw_state_t& state, int direction);
// What that step comes to in world coordinates. True when it can be done by a block transfer.
bool vpanView(int direction, view_id stream, box_t& exposed, box_t& window, int& shift);

void vddCollectPickColours(const draw_state_t& state, screen::pixel_t corner, screen::pixel_t opposite);
// The first 16 colours that it met.
std::span<const int> vddGetPickableColours();

}  // namespace kavit
