// The calls that draw. The pen stands at the current point; an R in a name means relative to it.
#pragma once

#include <string_view>

#include "display/types.h"

namespace kavit {

void dspMove(point_t p);
void dspRMove(point_t offset);
void dspDraw(point_t p);
void dspRDraw(point_t offset);
// A single pixel.
void dspPoint(point_t p);
void dspRPoint(point_t offset);

// Rectangles: outlined, filled and highlighted. The current point stays where it is.
void dspARect(point_t p, point_t q);
void dspRRect(length_t width, length_t height);
void dspRfill(point_t p, point_t q);
void dspRHilite(point_t p, point_t q);

// An arc from the current point to `end`.
void dspAArc(real_point_t centre, point_t end, int direction);
void dspRArc(real_point_t centre, point_t end, int direction);
// A circle and a disc about the current point, and a disc about p, which becomes the current point.
void dspCircle(length_t radius);
void dspFCircle(length_t radius);
void dspCfill(point_t p, length_t radius);

// The box from p to q with a half circle outside its left and its right side.
void dspFinger(point_t p, point_t q);
// The same with one half circle: at p.x when `end` is 1, at q.x when it is 0.
void dspBullet(point_t p, point_t q, int end);

// The lines, arcs and circles between these are filled. A further start begins another contour.
void dspSFill(point_t p);
void dspRSFill(point_t offset);
void dspEFill();

// The points of the grid through `origin` that lie between p and q.
void dspRGrid(length_t xStep, length_t yStep, point_t origin, point_t p, point_t q);

// Bitmaps and icons of the device, and the world boxes that they cover.
void dspInsertBitmap(int bitmap, point_t p, int colour);
box_t dspBxBitmap(int bitmap, point_t p);
void dspInsertIcon(int icon, point_t p);
box_t dspBxIcon(int icon);

// Between these two only one side of the line is drawn on.
void dspSetClipToLine(point_t p, point_t q);
void dspClearClipToLine();

// Pads, holes and layers, for a plotter: the screen shows nothing of them.
void dspDrill(point_t p, length_t size, char plating);
void dspRDrill(point_t offset, length_t size, char plating);
void dspPad(point_t p, length_t padSize, length_t holeSize, int padType);
void dspRPad(point_t offset, length_t padSize, length_t holeSize, int padType);
void dspEPad();
void dspMapPad(int padType, std::string_view name);
void dspLayer(uint8_t layer);
void dspLayerPair(uint8_t first, uint8_t second);
void dspLayerUsage(uint8_t layer, int usage);

}  // namespace kavit
