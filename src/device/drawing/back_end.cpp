/*
 * Keeps one shared painter whose fields the setters overwrite one at a time, so a value holds
 * until it is set again or everything is reset. Drawing goes through a reference to that painter.
 * Plain painting and reading pixels back build a separate painter and leave the shared one as it
 * is.
 */
#include "device/drawing/back_end.h"

#include "device/drawing/draw_state.h"

namespace kavit {

namespace {

struct back_end_t {
  back_end_t() { painter.clip = {}; }

  screen::painter_t painter;
  std::shared_ptr<const screen::mask_t> clipMask;  // keeps the painter's alive
} backEnd;

}  // namespace

void winSetTarget(screen::surface_t* target) {
  backEnd.painter.target = target;
}

screen::surface_t* winTarget() {
  return backEnd.painter.target;
}

void winSetForeground(int colour) {
  backEnd.painter.ink = colour & screen::ALL_PLANES;
}

void winSetPlaneMask(int planes) {
  backEnd.painter.planeMask = planes & screen::ALL_PLANES;
}

// Every raster operation other than these two becomes a plain copy.
void winSetFunction(int rasterOp) {
  backEnd.painter.mix = rasterOp == rasterXor      ? screen::mix_t::exclusive_or
                        : rasterOp == rasterInvert ? screen::mix_t::invert
                                                   : screen::mix_t::copy;
}

void winSetLineStyle(screen::dashes_t dashes) {
  backEnd.painter.dashes = dashes;
}

void winSetClipRectangle(const screen::pixel_box_t& clip) {
  backEnd.painter.clip = clip;
}

// The painter holds a bare pointer, so it is taken from the stored owner and must be renewed with
// it.
void winSetClipMask(std::shared_ptr<const screen::mask_t> mask) {
  backEnd.clipMask = std::move(mask);
  backEnd.painter.clipMask = backEnd.clipMask.get();
}

const screen::painter_t& winPainter() {
  return backEnd.painter;
}

screen::painter_t winPlainPainter(int colour) {
  screen::painter_t plain;
  plain.target = backEnd.painter.target;
  plain.clip = backEnd.painter.clip;
  plain.clipMask = backEnd.painter.clipMask;
  plain.ink = colour & screen::ALL_PLANES;
  return plain;
}

screen::surface_t winReadArea(const screen::pixel_box_t& box) {
  screen::surface_t picture(box.width, box.height);
  // A fresh painter, so neither the clipping nor the mix of the shared one affects the copy.
  screen::painter_t reader;
  reader.target = &picture;
  if (winTarget()) reader.copy(*winTarget(), box, {0, 0});
  return picture;
}

void winDeleteDrawingObjects() {
  backEnd = {};
}

}  // namespace kavit
