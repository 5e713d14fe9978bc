// The one painter through which the driver draws, whatever the window. Its values stay from one target to the
// next.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "screen/painter.h"

namespace kavit {

// A window's or an icon's picture. Null paints nothing; that must be set before the picture goes away.
void winSetTarget(screen::surface_t* target);
screen::surface_t* winTarget();

void winSetForeground(int colour);
void winSetPlaneMask(int planes);
void winSetFunction(int rasterOp);
void winSetLineStyle(screen::dashes_t dashes);
// Until one is set, everything is clipped away.
void winSetClipRectangle(const screen::pixel_box_t& clip);
void winSetClipMask(std::shared_ptr<const screen::mask_t> mask);

// As it is set now. It fills solid; whoever wants a pattern paints with a copy.
const screen::painter_t& winPainter();
// The same target and clipping, but simply this colour, in all planes and without dashes.
screen::painter_t winPlainPainter(int colour = 0);

// Lines leave out their last pixel.
inline void winDrawLine(screen::pixel_t from, screen::pixel_t to) {
  winPainter().drawLine(from, to);
}
inline void winDrawLines(std::span<const screen::pixel_t> points) {
  winPainter().drawPolyline(points);
}
inline void winDrawRectangle(const screen::pixel_box_t& box) {
  winPainter().drawBox(box);
}
inline void winFillRectangle(const screen::pixel_box_t& box) {
  winPainter().fillBox(box);
}
inline void winFillPolygon(std::span<const screen::pixel_t> corners) {
  winPainter().fillPolygon(corners);
}
inline void winDrawString(screen::pixel_t baseLineStart, std::string_view text) {
  winPainter().drawText(baseLineStart, text);
}

// A copy of a part of the target, whatever the clipping. What lies outside the target is colour 0.
screen::surface_t winReadArea(const screen::pixel_box_t& box);

// Forgets target, values and clipping.
void winDeleteDrawingObjects();

}  // namespace kavit
