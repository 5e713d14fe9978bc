// The shapes that widgets are made of: bevels, diamonds, arrows, rounded and flat button faces. They are
// drawn into the selected viewport or the open segment, and leave the current colour changed.
#pragma once

#include <vector>

#include "display/display.h"

namespace kavit {

enum class wgt_bevel_t {
  flat = 0,     // colour 0 without a frame
  raised = 1,   // colour 0
  sunken = 2,   // colour 0
  pressed = 3,  // sunken, and the only one that is filled in the given colour
};
enum class wgt_direction_t { up = 0, down = 1, left = 2, right = 3 };
enum class wgt_frame_kind_t { erased = -10, raised = 112, sunken = 113 };

// `inset` and `pixel` are the world size of a pixel.
void wgtDrawBevel(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t inset);
void wgtDrawBevelFrame(const box_t& box, coord_t inset, bool sunken);
// The face inside a bevel's frame.
void wgtFillInset(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t pixel);
void wgtDrawSeparator(const box_t& box, coord_t offset);
// The frame round an icon.
void wgtDrawFrame(view_id view, const box_t& box, wgt_frame_kind_t kind);
// Of the one that was drawn last.
box_t wgtGetFrameBox();

// Its corners lie on the box's edges, in line with the centre.
void wgtDrawDiamond(wgt_bevel_t type, colidx_t colour, point_t centre, const box_t& box, coord_t inset);

// A triangle `margin` pixels inside the box: raised in colour 0, or pressed in the colour.
void wgtDrawArrow(wgt_direction_t direction, const box_t& box, bool pressed, colidx_t colour, int margin,
                  point_t pixel);
// The same with a single outline.
void wgtDrawOpenLookArrow(wgt_direction_t direction, const box_t& box, bool pressed, colidx_t colour,
                          int margin, point_t pixel);

// A button with round ends.
void wgtDrawOpenLookButton(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t step);
void wgtDrawStadium(const box_t& box, coord_t step, bool sunken, colidx_t fill);
void wgtDrawStadiumOutline(const box_t& box, coord_t step, colidx_t colour);
// The points of a clockwise arc, `step` apart and relative to the centre.
std::vector<point_t> wgtArcPoints(point_t start, point_t end, point_t centre, coord_t step);

void wgtDrawWindowsButton(bool pressed, const box_t& box, coord_t pixel);
// The light and dark lines just inside a raised button's outline.
void wgtDrawWindowsEdge(const box_t& box, point_t pixel);

}  // namespace kavit
