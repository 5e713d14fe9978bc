/*
 * Draws the figures in exclusive-or mode with lines of width 0, then puts the drawing modes back
 * for the painting of the picture. The same call with the same bands, view and pixel takes them
 * away again; view and pixel matter because marker sizes depend on them. The distances of a delay
 * frame become bands of the same kind, so they come and go in the same way.
 */
#include "editor/view/rubber_bands.h"

#include "display/display.h"
#include "editor/view/shapes.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"

namespace kavit::editor {

namespace {

// An octagon: all that is so far from the box along the axes.
void drawFrame(const rubber_band_t& band) {
  // For a box from (0, 0) to (10, 20) and distance 5 the line starts at (0, -5), runs by (10, -5),
  // (15, 0), (15, 20) and so on, and closes where it began.
  const box_t in = boxOfTwoPoints(band.from, band.to), out = grownWithinRange(in, band.distance);
  const point_t corners[] = {{in.ur.x, out.ll.y}, {out.ur.x, in.ll.y}, {out.ur.x, in.ur.y},
                             {in.ur.x, out.ur.y}, {in.ll.x, out.ur.y}, {out.ll.x, in.ur.y},
                             {out.ll.x, in.ll.y}, {in.ll.x, out.ll.y}};
  dspMove({in.ll.x, out.ll.y});
  for (const point_t corner : corners) dspDraw(corner);
}

void drawBand(const rubber_band_t& band, coord_t pixel, coord_t markerSize) {
  switch (band.shape) {
    case rubber_band_t::line:
      dspMove(band.from);
      return dspDraw(band.to);
    case rubber_band_t::box:
      return dspARect(band.from, band.to);
    case rubber_band_t::connection:
      return drawConnectionLine({band.from, band.to}, pixel, markerSize);
    case rubber_band_t::crossed_square:
      return drawCrossedSquare(band.from, markerSize);
    case rubber_band_t::crossed_circle:
      return drawCrossedCircle(band.from, markerSize);
    case rubber_band_t::dashed_frame: {
      // Has to live until drawFrame returns, so that the whole frame is dashed and the next band
      // is not.
      const dashed_lines_t dashed;
      return drawFrame(band);
    }
    case rubber_band_t::frame:
      return drawFrame(band);
  }
}

}  // namespace

void drawRubberBands(const rubber_bands_t& bands, const box_t& view, coord_t pixel) {
  if (bands.empty()) return;
  dspMode(DSP_FG);
  dspWidth(0);
  // A band that is twice in the list cancels itself out.
  dspSetRasterOp(DSP_XOR);
  for (const rubber_band_t& band : bands) {
    dspColor(band.colour);
    drawBand(band, pixel, markerSizeFor(view));
  }
  dspSetRasterOp(DSP_COPY);
  dspMode(DSP_BG);
}

void addTargetFrames(const delay_frame_t& frames, rubber_bands_t& bands) {
  const box_t& box = frames.box;
  if (frames.inner > 0) bands.push_back({rubber_band_t::dashed_frame, box.ll, box.ur, WHITE, frames.inner});
  if (frames.outer >= 0) bands.push_back({rubber_band_t::frame, box.ll, box.ur, WHITE, frames.outer});
}

}  // namespace kavit::editor
