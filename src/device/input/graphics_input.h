// Graphics input follows the pointer over one viewport, the view, in that viewport's window coordinates, and
// snaps it to a grid. The framework and the editor's tools set view and grid. Without a view the calls do
// nothing, and the queries leave their argument as it is.
#pragma once

#include <functional>

#include "device/viewports/view_id.h"
#include "runtime/point.h"

namespace kavit {

struct viewport_t;

// 0, or -1 after an error report. NO_VIEW clears the view.
int ginSetView(view_id stream);
void ginClearView();
// The first open graphics window becomes the view; -1 when there is none.
int ginFollowCurrentGraphics();
view_id ginGetViewStream();
viewport_t* ginView();

// ---- The cursor: the pointer as far as the reader has got with the input

// Once for each "\033t\n" that is read: the position that belongs to it, not snapped. It becomes the cursor.
void ginPopPointerPos(point_t& point);
void ginSkipMotion();
int ginMotionCount();
void ginGetCursorPos(point_t& point);
void ginGetRawCursorPos(point_t& point);
void ginSetRawCursorPos(point_t point);
// A second point that the application may keep here.
void ginSetAnchorRaw(point_t point);
void ginGetAnchorRaw(point_t& point);
void ginGetAnchorSnapped(point_t& point);

// ---- Grid and snap

enum snap_mode_t : int {
  SNAP_GRID = 0,
  SNAP_HORIZONTAL = 1,  // this and the following: on a line through the origin
  SNAP_VERTICAL = 2,
  SNAP_DIAGONAL = 3,
  SNAP_ORTHOGONAL = 4,  // the nearer of horizontal and vertical
  SNAP_OCTAGONAL = 5,   // the nearest of all three
};
void ginSMType(int mode);
void ginGetSMType(int& mode);
// Both steps are greater than 0.
void ginSGStep(point_t step);
void ginGetGridStep(point_t& step);
int ginSetGridStep(view_id stream, point_t step);
// A point that lies on the grid.
void ginSetCurrentGridRef(point_t reference);
void ginGetCurrentGridRef(point_t& reference);
int ginSetGridRef(view_id stream, point_t reference);
void ginSetOrigin(point_t origin);
void ginGetOrigin(point_t& origin);
// On, a point on the diagonal is snapped to the grid as well.
void ginSetDiagonalSnap(bool on);
void ginGetDiagonalSnap(bool& on);
// All of the above; one level deep.
void ginSaveModes();
void ginRestoreModes();

void ginSnapPoint(point_t& point);
enum class grid_direction_t { left, right, up, down };
// One grid step, then snapped.
void ginStepPoint(point_t& point, grid_direction_t direction);
// A point outside goes to the grid line at or beyond the edge that it crossed; says whether it was outside.
bool ginClampToGridArea(point_t& point, point_t lowerLeft, point_t upperRight);
// Whole grid steps across and up.
point_t ginGridCells(point_t lowerLeft, point_t upperRight);

// The cursor keys move the pointer over the viewport's grid whenever the callback says so.
int ginSetCursorKeyCallBack(view_id stream, std::function<bool()> callback);

// ---- The read-out: the pointer's coordinates, (position + offset) * scale, in a corner of the view

void ginSetReadout(bool on, int xOffset, int yOffset, double scale, int decimals, bool useSnapped);
// Answers whether it was shown before.
bool ginShowReadout(bool on);
bool ginPointerShown();

// ---- For the driver

// Keeps the point as the pointer and snaps it in place; says whether the pointer has moved.
bool ginUpdatePointer(point_t& point);
// Moves the rubber band if there is one, else tells the reader; then moves the cross-hair.
void ginRecordMotion(point_t raw, point_t snapped);
// Tells the reader of a position, unless too many are waiting.
void vddQueueExternalEvent(point_t raw);

namespace device {

constexpr int MOST_MOTION_RECORDS = 99;
// Drops the moves that wait, which are old, unless a click or a key waits, too.
bool forgetMotions();
void resetGraphicsInput();

}  // namespace device

}  // namespace kavit
