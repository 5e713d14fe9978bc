// The screen and its top-level windows. Panes, menus and scroll bars are no windows: whoever paints lays them
// out. Calls that name a window which is not open do nothing.
#pragma once

#include <memory>
#include <string>

#include "screen/messages.h"
#include "screen/pixels.h"

namespace kavit::screen {

// --- The screen ---

// Connects to the X display of this name, or of DISPLAY when it is empty. True at once when a screen is open
// already, which is how tests put the screen in memory in its place.
bool openScreen(const std::string& displayName = {});
// Closes all windows without a message, and forgets queue, timers and watches.
void closeScreen();
bool isScreenOpen();
pixel_box_t screenBox();

// How indices become true colour, in all windows.
void setColourTable(const colour_table_t& table);
const colour_table_t& colourTable();

// Changed boxes are shown by themselves when the program waits, and every 30 ms while it looks for messages.
void showChanges();
// For long stretches of painting: shows them if the last time is 30 ms ago.
void showChangesIfDue();
// Shows them, and returns when the display has done all that it was asked.
void syncScreen();

// --- Windows ---

// The frame that a window is taken to have, whatever the window manager really draws.
constexpr int FRAME_WIDTH = 4;
constexpr int CAPTION_HEIGHT = 19;
constexpr int BORDER_HEIGHT = 1;

struct window_options_t {
  // Its size is the client area's; its place is the frame's top left corner, as everywhere in this file.
  pixel_box_t box;
  std::string title;
  window_id_t owner = NO_WINDOW;  // it stays above that one, and is iconified with it
  bool fixedSize = false;
  bool borderless = false;  // and topmost
  colour_t background = 0;  // of the new surface, and of what an enlargement adds
};

// Opens it hidden. No message is sent inside this call.
window_id_t openWindow(const window_options_t& options, handler_t handler);
// Paints into an X window that somebody else has made, and takes its input. NO_WINDOW when there is none.
window_id_t adoptWindow(uint64_t nativeNumber, handler_t handler);
void closeWindow(window_id_t window);
bool isWindowOpen(window_id_t window);
// The number by which other programs know it.
uint64_t nativeNumberOf(window_id_t window);

// The address stays while the window is open, also across a change of size. Null for no open window.
surface_t* surfaceOf(window_id_t window);

// The place of the frame and the size of the client area: what placeWindow takes.
pixel_box_t placeOf(window_id_t window);
// The outer rectangle: 7 wider and 25 higher than the client area.
pixel_box_t frameBoxOf(window_id_t window);
void placeWindow(window_id_t window, const pixel_box_t& box);
void resizeWindow(window_id_t window, int width, int height);

void showWindow(window_id_t window);  // also restores an iconified one
void hideWindow(window_id_t window);
void iconifyWindow(window_id_t window);
bool isWindowShown(window_id_t window);  // neither hidden nor iconified
void raiseWindow(window_id_t window);
void lowerWindow(window_id_t window);
void giveKeyboardTo(window_id_t window);

void setWindowTitle(window_id_t window, const std::string& title);
std::string windowTitle(window_id_t window);

// Hides the window of another program, or brings it back to where it was.
void showForeignWindow(uint64_t nativeNumber, bool shown);
void ringBell();

// --- The pointer ---

enum class cursor_shape_t { arrow, wait };

// In the client area of the window, wherever the pointer is.
pixel_t pointerIn(window_id_t window);
void warpPointer(window_id_t window, pixel_t position);
// For all windows, also those opened later.
void setCursorShape(cursor_shape_t shape);

}  // namespace kavit::screen
