// How the driver tells the application what happened to its viewports: escape sequences in the input, which
// the framework decodes.
#pragma once

#include "runtime/point.h"

namespace kavit {

struct viewport_t;

// In the order in which they are sent.
enum notice_t : unsigned {
  NOTICE_VIEWPORT = 4,  // "\033v %d\n": what follows concerns this viewport
  NOTICE_RESIZED = 1,   // "\033w\n", and a rectangle for vddPopDamageRect
  NOTICE_EXPOSED = 16,  // "\033R %d %d %d %d\n" with the rectangle of vddSetExposedRect
  NOTICE_REDRAW = 2,    // "\033r\n"
  NOTICE_ENTERED = 8,   // "\033e %d\n": the pointer is in this viewport now
};

// Off at the start. NOTICE_EXPOSED and NOTICE_ENTERED are sent all the same.
void vddSetDamageNotify(bool on);
// Once for each "\033w\n" that is read; in window coordinates.
void vddPopDamageRect(point_t& lowerLeft, point_t& upperRight);

// The viewport may be null for NOTICE_ENTERED.
void vddNotify(const viewport_t* viewport, unsigned notices);
// In pixels of the window, y upwards.
void vddSetExposedRect(viewport_t& viewport, point_t lowerLeft, point_t upperRight);

namespace device {

// For all of the viewport; with `resized` the application also learns of a new size.
void askForRedraw(const viewport_t& viewport, bool resized = false);
// For what lies within a box of the window's pixels, y upwards.
void askForRedrawWithin(viewport_t& viewport, const box_t& box);
void resetNotices();

}  // namespace device

}  // namespace kavit
