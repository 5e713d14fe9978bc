// What the rooms above ask about an open viewport, and what they do to it as a whole: size, place, stacking,
// title, showing and hiding. Results are those of view_result_t unless a comment says otherwise. Pixel
// rectangles are inclusive, with y upwards.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/viewports/view_colours.h"
#include "device/viewports/view_id.h"
#include "runtime/point.h"

namespace kavit {

// The first open graphics viewport that is no pane; the first of these answers NO_VIEW without a display.
view_id vfirstGraphicsStream();
view_id vfirstGraphicsStreamAny();
view_id vfindStreamByName(std::string_view name);

int vgetName(view_id stream, std::string& name);
int vgetColours(view_id stream, int& colours);
int vgetPaneParent(view_id stream, view_id& parent);
int vgetPaneTop(view_id stream, view_id& top);

// ---- Size and place

enum view_extent_t : int {
  EXTENT_OUTER = 0,      // the viewport's rectangle in its window
  EXTENT_AREA = 1,       // its drawing area: without border and docked panes
  EXTENT_ON_SCREEN = 2,  // a window with its frame
};
// All -1 for a pane that has no room.
int vgetWindowExtent(view_id stream, int extent, point_t& lowerLeft, point_t& upperRight);
// Of the drawing area.
int vgetWindowSize(view_id stream, int& width, int& height);
// In character cells.
int vgetDeviceSize(view_id stream, int& columns, int& rows);
// In percent of the parent, or for a window of the screen; lays the viewport out again.
int vsetPaneArea(view_id stream, double left, double bottom, double right, double top);
// In pixels; they count from the next time that the pane is laid out.
void vsetPaneMetrics(view_id stream, int minLeft, int minTop, int minWidth, int minHeight);
int vresizeWindow(view_id stream, int width, int height);
int vresizeCurrentWindow(int width, int height);
// Takes over what the user has done to the window, without notices.
int vrefreshGeometry(view_id stream);
void vrelayoutAllGraphics();
// Moves the picture by one pan step in a pan_direction_t, and leaves the clip on the stripe that comes free.
int vpanViewport(view_id stream, int direction);

// ---- Stacking and redrawing. To redraw is to ask the application for it, by notices in the input.

int vpopToFront(view_id stream);
// 1 when another pane covers some of it, else 0. Makes the viewport the drawing target.
int vgetVisibility(view_id stream);
// Off, a window counts as wholly visible whatever panes float over it.
void vsetOverlapCheck(bool on);
// 1 for a pane that has no room.
int visIconised(view_id stream);
int vredrawViewport(view_id stream, bool withPanes);
// What a pane covers, before it is closed.
int vredrawUnderPane(view_id stream);
// The pane's parent, and the other panes of that parent within the rectangle.
int vredrawPaneSiblings(view_id stream, point_t lowerLeft, point_t upperRight);
void vrepaintPending();
// The first marks a pane's border as damaged; the second draws it if it is, and says so.
int vmarkPaneBorder(view_id stream);
bool vredrawPaneBorder(view_id stream);

// ---- Whole windows

int vsetTitle(view_id stream, const std::string& title);
void vshowWindow(view_id stream);
void vsetWindowHidden(view_id stream, bool hidden);
int vsetIconisable(view_id stream, bool on);
bool visIconic(view_id stream);
int vshowIconic(view_id stream, bool iconic);
void viconiseAll();
void vdeiconiseAll();
// The number by which other programs know the window. The first is for graphics viewports and answers 1.
int vgetWindowHandle(view_id stream, unsigned long& handle);
int vgetDrawable(view_id stream, unsigned long& handle);
// Of the window that had the last input; 0 for none.
unsigned long winGetMainWindowHandle();
// Both answer 1 for a graphics viewport: nobody else can hold the input of our windows.
int vclaimXEvents(view_id stream);
int vreleaseXEvents(view_id stream);
// The window with its frame as a BMP file: 1, or 0 after an error report. A new file is shared like `model`,
// if there is one.
int vscreenDump(view_id stream, const std::string& fileName, const std::string& model = {});

// ---- The pointer

// Answers whether the cross-hair was shown before.
int vsetCrossHair(view_id stream, bool on);
int vsetCursorShown(view_id stream, bool on);
void vsetBusyCursor(view_id stream, bool on);

}  // namespace kavit
