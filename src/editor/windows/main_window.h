// The editor's two windows: the main window with its top bar, and in it the pane that shows the design. All
// of this is harmless while they do not exist.
#pragma once

#include <string_view>

#include "geometry/types.h"
#include "uif/types.h"

namespace kavit {
struct design_t;
struct editor_t;
}  // namespace kavit

namespace kavit::editor {

constexpr UIFwindowId_t MAIN_WINDOW = 1;
constexpr UIFwindowId_t GRAPHICS_WINDOW = 2;

// Makes and opens both. A combined editor adopts the window `xid` of its peer.
void init_x_stuff(editor_t& editor, int xid);
void setWindowTitle(editor_t& editor, std::string_view designName);
// Gives the graphics window its world area and its first view, for the design that is open.
void set_window_size(editor_t& editor);

// Writes the window as a BMP file beside the design.
void screenDump(editor_t& editor, const design_t& design);

// Drawing goes to the graphics window again, after a menu or a dialogue has drawn.
void selectGraphicsView();
void flushDisplay();
UIFrect_t getGraphicsView();
// Where the pointer was last seen over the board; it may be on a menu or an icon by now.
point_t graphicsCursor();
// To the very pixel. At one beside it the board would hear of a move.
void putGraphicsCursorAt(point_t point);

// The framework's rectangles run from top left to bottom right.
UIFrect_t rectOf(const box_t& box);
box_t boxOf(const UIFrect_t& rect);  // of any two opposite corners

}  // namespace kavit::editor
