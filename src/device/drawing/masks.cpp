/*
 * Sends drawing into an off-screen picture as large as the window, then uses that picture as a
 * mask through which the window is painted. Only one mask is open at a time, and it counts only
 * while the painter still points at its picture. A line can likewise be drawn into a picture that
 * becomes the viewport's clip.
 */
#include "device/drawing/masks.h"

#include <optional>

#include "device/drawing/attributes.h"
#include "device/drawing/back_end.h"
#include "device/input/cross_hair.h"
#include "runtime/program/log.h"

namespace kavit::device {

namespace {

struct open_mask_t {
  screen::surface_t picture;
  screen::surface_t* window;  // never followed: only the painter gets it back
  screen::pixel_box_t box;
};

struct masks_t {
  std::optional<open_mask_t> open;
  bool fillThroughMask = false;
} masks;

// False when the painter was sent elsewhere in between, which ends the mask.
bool drawsIntoMask() {
  return masks.open && winTarget() == &masks.open->picture;
}

}  // namespace

void vdynSaveArea(const screen::pixel_box_t& box) {
  // If a mask is already open, the target is its picture, so the real window is taken over from it
  // before it is replaced.
  screen::surface_t* const window = drawsIntoMask() ? masks.open->window : winTarget();
  if (!window) return;
  masks.open = {screen::surface_t(window->width(), window->height()), window, box};
  winSetTarget(&masks.open->picture);
  winSetForeground(1);
  // The mask needs plain ones whatever the viewport's colour and mode. Switching the draw state
  // brings those back when the mask ends.
  winSetPlaneMask(screen::ALL_PLANES);
  winSetFunction(rasterCopy);
}

void vdynRestoreArea(draw_state_t& state) {
  if (!drawsIntoMask()) return masks.open.reset();
  // Picture, box and window must be taken out before the reset, which destroys what holds them.
  const screen::mask_t mask(std::move(masks.open->picture));
  const screen::pixel_box_t box = masks.open->box;
  winSetTarget(masks.open->window);
  masks.open.reset();
  vpSwitchDrawState(state);

  const cross_hair_hidden_t hidden;
  screen::painter_t painter = winPainter();
  // The mask is local, so it is attached only to this copy of the painter.
  painter.clipMask = &mask;
  painter.fillBox(box);
}

void vddBeginMaskDrawing() {
  if (winTarget()) vdynSaveArea(winTarget()->box());
}

void vddEndMaskDrawing(draw_state_t& state) {
  if (drawsIntoMask()) vpSetMode(state, modeBG);
  vdynRestoreArea(state);
}

bool vddMaskOpen() {
  return drawsIntoMask();
}

void vddSetMaskFill(bool on) {
  masks.fillThroughMask = on;
}

bool vddGetMaskFill() {
  return masks.fillThroughMask;
}

void vddSetClipToLine(draw_state_t& state, screen::pixel_t from, screen::pixel_t to) {
  if (!winTarget()) return;
  screen::surface_t picture(winTarget()->width(), winTarget()->height());
  screen::painter_t painter;
  painter.target = &picture;
  painter.ink = 1;
  painter.drawLine(from, to);
  vddSetClipMask(state, std::make_shared<const screen::mask_t>(std::move(picture)));
}

void vddClearClipToLine(draw_state_t& state) {
  if (state.clipLine)
    vddSetClipMask(state, nullptr);
  else
    logFprintf(stderr, "DPX WARNING (clearClipToLine) - Nothing To Clear !\n");
}

void resetMasks() {
  masks = {};
}

}  // namespace kavit::device
