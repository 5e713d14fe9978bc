/*
 * Keeps pointer positions for one viewport at a time and rounds them to a grid or to lines through
 * an origin. Positions and settings lie in each viewport's own record and outlast a change of
 * view, while the queue of waiting moves is shared. ginUpdatePointer stores a move, and
 * ginRecordMotion gives it to the rubber band or queues the raw point and types a marker into the
 * input. For each marker the reader must take one point with ginPopPointerPos or ginSkipMotion, or
 * markers and points fall out of step.
 */
#include "device/input/graphics_input.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <string_view>

#include "device/input/cross_hair.h"
#include "device/input/echo.h"
#include "device/input/gin_record.h"
#include "device/input/pointer.h"
#include "device/input/readout.h"
#include "device/input/typeahead.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"

namespace kavit {

namespace {

using device::gin_position_t;
using device::gin_record_t;
using device::snap_settings_t;

// The view is only pointed to, not owned. The queue holds raw points, oldest first, one for each
// marker that vddQueueExternalEvent typed.
struct graphics_input_t {
  viewport_t* view = nullptr;
  std::deque<point_t> motions;
} graphicsInput;

gin_record_t* currentRecord() {
  return graphicsInput.view ? &graphicsInput.view->state.gin : nullptr;
}

// Null means that the error is already reported, so callers just return their failure value.
viewport_t* graphicsViewport(view_id stream, std::string_view location) {
  viewport_t* const viewport = vfindViewport(stream);
  if (viewport && (viewport->isGraphics() || viewport->isPane())) return viewport;
  vddReportError(viewport ? VDD_NOT_GRAPHICS : VDD_NO_SUCH_VIEWPORT, location);
  return nullptr;
}

// nearestGridLine, clampToGridLines and ginGridCells divide by the step, so one that is not above
// 0 in both directions is reported and the old one stays.
void setGridStep(gin_record_t& record, point_t step, std::string_view location) {
  if (step.x > 0 && step.y > 0)
    record.snap.step = step;
  else
    vddReportError(VDD_INVALID_GRID_STEP, location);
}

// Halves go away from the reference.
coord_t nearestGridLine(int64_t value, int64_t step, int64_t reference) {
  // The division cuts towards zero, so half a step is added away from zero first. With step 10 and
  // reference 3, 18 lies 15 away, (15 + 5) / 10 * 10 gives 20 and the result is 23; -12 goes to
  // -17.
  const int64_t distance = value - reference;
  return static_cast<coord_t>((distance + (distance > 0 ? step / 2 : -step / 2)) / step * step + reference);
}

point_t nearestGridPoint(point_t point, const snap_settings_t& snap) {
  return {nearestGridLine(point.x, snap.step.x, snap.reference.x),
          nearestGridLine(point.y, snap.step.y, snap.reference.y)};
}

// The compound modes are reduced first, octagonal to diagonal or orthogonal and orthogonal to
// horizontal or vertical, so that only simple modes are left for the computation below.
point_t snapped(point_t point, const snap_settings_t& snap) {
  const point_t origin = snap.origin;
  const int64_t dx = std::abs(int64_t{point.x} - origin.x), dy = std::abs(int64_t{point.y} - origin.y);
  snap_mode_t mode = snap.mode;
  // Diagonal wins while the slope lies between 1/2 and 2. From origin 0,0 the point 10,7 is
  // diagonal, as 7 < 20 and 7 > 5; 10,4 is not and ends up horizontal.
  if (mode == SNAP_OCTAGONAL) mode = dy < 2 * dx && dy > dx / 2 ? SNAP_DIAGONAL : SNAP_ORTHOGONAL;
  if (mode == SNAP_ORTHOGONAL) mode = dy < dx ? SNAP_HORIZONTAL : SNAP_VERTICAL;

  if (mode == SNAP_DIAGONAL) {
    // The longer distance counts in both directions: from origin 0,0 the point 10,7 lands on
    // 10,10. A coordinate equal to the origin's goes to the positive side.
    const int64_t reach = std::max(dx, dy);
    const point_t diagonal{static_cast<coord_t>(origin.x + (point.x < origin.x ? -reach : reach)),
                           static_cast<coord_t>(origin.y + (point.y < origin.y ? -reach : reach))};
    // With unequal steps, or an origin off the grid, the rounded point can leave the exact
    // diagonal.
    return snap.diagonalOnGrid ? nearestGridPoint(diagonal, snap) : diagonal;
  }
  point = nearestGridPoint(point, snap);
  // The origin's coordinate is put in after the rounding, so the line runs through the origin even
  // when that lies off the grid.
  if (mode == SNAP_HORIZONTAL) point.y = origin.y;
  if (mode == SNAP_VERTICAL) point.x = origin.x;
  return point;
}

gin_position_t positionAt(point_t raw, const gin_record_t& record) {
  return {raw, snapped(raw, record.snap)};
}

// A value from low to high, both included, stays as it is, even off the grid.
bool clampToGridLines(coord_t& value, int64_t low, int64_t high, int64_t step, int64_t reference) {
  if (value >= low && value <= high) return false;
  int64_t lines = ((value < low ? low : high) - reference) / step;
  if (value < low && lines < 0) --lines;
  if (value > high && lines > 0) ++lines;
  value = static_cast<coord_t>(lines * step + reference);
  return true;
}

}  // namespace

// A stream that is refused leaves the former view in place. Moves that still wait stay queued
// across a change and are popped into the record of the new view.
int ginSetView(view_id stream) {
  viewport_t* viewport = nullptr;
  if (stream != NO_VIEW && !(viewport = graphicsViewport(stream, "gin/ginSetView"))) return VIEW_FAILED;
  graphicsInput.view = viewport;
  winLayoutReadout();
  return VIEW_OK;
}

void ginClearView() {
  ginSetView(NO_VIEW);
}

// Without an open graphics stream the present view is kept, not cleared.
int ginFollowCurrentGraphics() {
  const view_id first = vfirstGraphicsStreamAny();
  return first == NO_VIEW ? VIEW_FAILED : ginSetView(first);
}

view_id ginGetViewStream() {
  return graphicsInput.view ? graphicsInput.view->stream : NO_VIEW;
}

viewport_t* ginView() {
  return graphicsInput.view;
}

// The point is snapped only here, with the settings in force when it is read, so a grid or mode
// that the reader changed in the meantime already applies. With an empty queue the caller gets the
// cursor's raw position once more.
void ginPopPointerPos(point_t& point) {
  if (graphicsInput.motions.empty()) return ginGetRawCursorPos(point);
  point = graphicsInput.motions.front();
  graphicsInput.motions.pop_front();
  if (gin_record_t* record = currentRecord()) record->cursor = positionAt(point, *record);
}

void ginSkipMotion() {
  if (!graphicsInput.motions.empty()) graphicsInput.motions.pop_front();
}

int ginMotionCount() {
  return static_cast<int>(graphicsInput.motions.size());
}

void ginGetCursorPos(point_t& point) {
  if (const gin_record_t* record = currentRecord()) point = record->cursor.snapped;
}

void ginGetRawCursorPos(point_t& point) {
  if (const gin_record_t* record = currentRecord()) point = record->cursor.raw;
}

void ginSetRawCursorPos(point_t point) {
  gin_record_t* const record = currentRecord();
  // The same raw point again keeps its earlier snapped value, even if grid or mode have changed
  // since.
  if (record && point != record->cursor.raw) record->cursor = positionAt(point, *record);
}

void ginSetAnchorRaw(point_t point) {
  // Snapped once, with the settings of this moment; later changes of the grid do not reach the
  // anchor.
  if (gin_record_t* record = currentRecord()) record->anchor = positionAt(point, *record);
}

void ginGetAnchorRaw(point_t& point) {
  if (const gin_record_t* record = currentRecord()) point = record->anchor.raw;
}

void ginGetAnchorSnapped(point_t& point) {
  if (const gin_record_t* record = currentRecord()) point = record->anchor.snapped;
}

void ginSMType(int mode) {
  gin_record_t* const record = currentRecord();
  if (!record) return;
  if (mode >= SNAP_GRID && mode <= SNAP_OCTAGONAL)
    record->snap.mode = static_cast<snap_mode_t>(mode);
  else
    vddReportError(VDD_INVALID_CURSOR_MODE, mode, "modegrid/ginSMType");
}

void ginGetSMType(int& mode) {
  if (const gin_record_t* record = currentRecord()) mode = record->snap.mode;
}

void ginSGStep(point_t step) {
  if (gin_record_t* record = currentRecord()) setGridStep(*record, step, "modegrid/ginSGStep");
}

void ginGetGridStep(point_t& step) {
  if (const gin_record_t* record = currentRecord()) step = record->snap.step;
}

int ginSetGridStep(view_id stream, point_t step) {
  // No view counts as success and changes nothing; ginSetGridRef does the same.
  if (stream == NO_VIEW) return VIEW_OK;
  viewport_t* const viewport = graphicsViewport(stream, "gin/ginSetGridStep");
  if (!viewport) return VIEW_FAILED;
  setGridStep(viewport->state.gin, step, "modegrid/ginSetGridStep");
  return VIEW_OK;
}

void ginSetCurrentGridRef(point_t reference) {
  if (gin_record_t* record = currentRecord()) record->snap.reference = reference;
}

void ginGetCurrentGridRef(point_t& reference) {
  if (const gin_record_t* record = currentRecord()) reference = record->snap.reference;
}

int ginSetGridRef(view_id stream, point_t reference) {
  if (stream == NO_VIEW) return VIEW_OK;
  viewport_t* const viewport = graphicsViewport(stream, "gin/ginSetGridRef");
  if (!viewport) return VIEW_FAILED;
  viewport->state.gin.snap.reference = reference;
  return VIEW_OK;
}

void ginSetOrigin(point_t origin) {
  if (gin_record_t* record = currentRecord()) record->snap.origin = origin;
}

void ginGetOrigin(point_t& origin) {
  if (const gin_record_t* record = currentRecord()) origin = record->snap.origin;
}

void ginSetDiagonalSnap(bool on) {
  if (gin_record_t* record = currentRecord()) record->snap.diagonalOnGrid = on;
}

void ginGetDiagonalSnap(bool& on) {
  if (const gin_record_t* record = currentRecord()) on = record->snap.diagonalOnGrid;
}

void ginSaveModes() {
  if (gin_record_t* record = currentRecord()) record->savedSnap = record->snap;
}

// The saved copy belongs to the viewport, so save and restore must run with the same view. It is
// not used up, and before the first save it holds the defaults.
void ginRestoreModes() {
  if (gin_record_t* record = currentRecord()) record->snap = record->savedSnap;
}

void ginSnapPoint(point_t& point) {
  if (const gin_record_t* record = currentRecord()) point = snapped(point, record->snap);
}

// Because of the final snap, a step across the line of a fixed mode is taken back: in horizontal
// mode, up and down end at the origin's y again.
void ginStepPoint(point_t& point, grid_direction_t direction) {
  const gin_record_t* const record = currentRecord();
  if (!record) return;
  const point_t step = record->snap.step;
  if (direction == grid_direction_t::left) point.x -= step.x;
  if (direction == grid_direction_t::right) point.x += step.x;
  if (direction == grid_direction_t::up) point.y += step.y;
  if (direction == grid_direction_t::down) point.y -= step.y;
  ginSnapPoint(point);
}

bool ginClampToGridArea(point_t& point, point_t lowerLeft, point_t upperRight) {
  const gin_record_t* const record = currentRecord();
  if (!record) return false;
  const snap_settings_t& snap = record->snap;
  // Both directions are worked out before the || below, which would otherwise skip y whenever x
  // was outside.
  const bool across = clampToGridLines(point.x, lowerLeft.x, upperRight.x, snap.step.x, snap.reference.x);
  const bool up = clampToGridLines(point.y, lowerLeft.y, upperRight.y, snap.step.y, snap.reference.y);
  return across || up;
}

point_t ginGridCells(point_t lowerLeft, point_t upperRight) {
  const gin_record_t* const record = currentRecord();
  if (!record) return {};
  // The rest is cut off and the reference plays no part: from 0 to 25 with step 10 gives 2,
  // wherever the grid lines lie.
  return {static_cast<coord_t>((int64_t{upperRight.x} - lowerLeft.x) / record->snap.step.x),
          static_cast<coord_t>((int64_t{upperRight.y} - lowerLeft.y) / record->snap.step.y)};
}

int ginSetCursorKeyCallBack(view_id stream, std::function<bool()> callback) {
  viewport_t* const viewport = graphicsViewport(stream, "gin/ginSetCursorKeyCallBack");
  if (!viewport) return VIEW_FAILED;
  viewport->state.gin.cursorKeysMove = std::move(callback);
  return VIEW_OK;
}

// The answer goes by the raw position, so it is true even for a move that the snap swallows.
bool ginUpdatePointer(point_t& point) {
  gin_record_t* const record = currentRecord();
  if (!record) return false;
  const gin_position_t before = record->pointer;
  record->pointer = positionAt(point, *record);
  point = record->pointer.snapped;
  const bool moved = record->pointer.raw != before.raw;
  // A read-out of snapped values goes stale only when those change. With step 10 and reference 0,
  // a move from 11 to 12 stays at 10 and does not mark it.
  if (record->readout.useSnapped ? point != before.snapped : moved) record->readout.stale = true;
  return moved;
}

void ginRecordMotion(point_t raw, point_t snapped) {
  const viewport_t* const echoing = device::echoViewport();
  // The band takes the move only if its viewport also gets the input; then nothing is queued. The
  // queue gets the raw point because ginPopPointerPos does the snapping.
  if (echoing && echoing == vddInputViewport())
    vddEchoMove(snapped);
  else
    vddQueueExternalEvent(raw);
  vddMoveCrossHair();
}

void vddQueueExternalEvent(point_t raw) {
  // Point and marker are added together or not at all. When the queue is full, the new move is
  // dropped and the older ones stay.
  if (ginMotionCount() == device::MOST_MOTION_RECORDS) return;
  graphicsInput.motions.push_back(raw);
  vddPushInput("\033t\n");
}

bool device::forgetMotions() {
  std::string input = pendingInput();
  // A single item of these kinds is enough to leave input and queue untouched.
  for (const char kind : std::string_view("fdkTwr"))
    if (input.find({ESCAPE, kind}) != input.npos) return false;

  constexpr std::string_view MOTION = "\033t\n";
  // The whole input is taken out first, so that what is pushed back does not stand there twice.
  // Each marker that is cut out drops one queued point with it, which keeps the pairs matched.
  vddReadInput(input.size());
  for (size_t place; (place = input.find(MOTION)) != input.npos; ginSkipMotion())
    input.erase(place, MOTION.size());
  vddPushInput(input);
  return true;
}

// The records in the viewports keep their grids and positions.
void device::resetGraphicsInput() {
  graphicsInput = {};
}

}  // namespace kavit
