// Which viewport is drawn in. All windows share one painter, so a viewport is selected before anything is
// drawn in it, and drawing stands in a bracket.
#pragma once

#include "device/drawing/orders.h"
#include "device/viewports/view_id.h"
#include "runtime/point.h"

namespace kavit {

struct viewport_t;

// Null when none is open.
viewport_t* vddCurrentViewport();
// Points the painter at an open viewport that takes orders, with all its attributes and its saved clip.
// Answers the viewport that was current, or the argument when nothing changes.
viewport_t* vddSelectViewport(viewport_t* viewport);
// Even if it is the current one: for whoever has used the painter behind its back.
void vddForceSelect(viewport_t& viewport);

// Brackets nest; the end of the outermost lets the screen catch up.
void vddBeginDraw(viewport_t& viewport);
void vddEndDraw();

// Selects the viewport and brackets the drawing in it.
class drawing_scope_t {
 public:
  explicit drawing_scope_t(viewport_t& viewport);
  drawing_scope_t(const drawing_scope_t&) = delete;
  drawing_scope_t& operator=(const drawing_scope_t&) = delete;
  ~drawing_scope_t() noexcept(false);
};

// Takes the cross-hair away until a picture is finished, and brings it back.
void vddHideCursor();
void vddRestoreCursor();
// Brings it back although the picture is not finished.
void vddForceRestoreCursor();

// The arguments are those of vwrite.
void vddwrite(viewport_t& viewport, order_bytes_t orders, bool keepState, bool bracket, int level);

// A clip rectangle in stream units, which the next write makes the viewport's saved clip.
void vddSetPendingPosition(view_id stream, point_t lowerLeft, point_t upperRight);
void vddApplyPendingClip(viewport_t& viewport);

// A pane's border, wherever it is visible.
void vddDrawBorder(viewport_t& pane);

namespace device {

// For a viewport that closes, and at the end.
void forgetDrawingTarget(const viewport_t& viewport);
void resetDrawingTarget();

}  // namespace device

}  // namespace kavit
