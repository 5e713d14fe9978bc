// The commands that move and zoom the view, and the repaints that the state machines ask for.
#pragma once

#include <string_view>

#include "geometry/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

void doResetMag(editor_t& editor);
void zoomIn(editor_t& editor);
void zoomOut(editor_t& editor);
// The pointer moves there too.
void centreViewOn(editor_t& editor, point_t point);
void centreCursor(editor_t& editor);
// A frame dragged from left to right becomes the view; one dragged from right to left zooms out.
void frameViewRect(editor_t& editor, point_t from, point_t to);
// Moves the view no more than is needed to show all that is selected.
void fitViewToSelection(editor_t& editor);

// How near the pointer must be to pick something.
coord_t viewHundredth(const box_t& view);

// The answer to a request for repair. Beside a peer, the corners are also the view to take.
void handleRepaint(editor_t& editor, point_t corner, point_t opposite);
// A peer has drawn or erased a figure (peers/figures.h) in that area.
void drawRemoteFigure(editor_t& editor, const box_t& area, std::string_view figure);

}  // namespace kavit::editor
