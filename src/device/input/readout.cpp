/*
 * Draws the pointer's coordinates into a box in one corner of the view that has graphics input.
 * winLayoutReadout computes the box, and drawReadout saves the pixels beneath, fills the box and
 * writes two lines. The single saved area is shared by whatever view had the box last, and
 * winRestoreReadoutArea puts it back. The stale flag ties these together: restoring or changing
 * the settings sets it, and ginShowReadout draws only when it is set.
 */
#include "device/input/readout.h"

#include <iomanip>
#include <optional>
#include <sstream>
#include <string>
#include <utility>

#include "device/input/cross_hair.h"
#include "device/input/echo.h"
#include "device/input/gin_record.h"
#include "device/input/graphics_input.h"
#include "device/input/pointer.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "screen/font.h"
#include "screen/painter.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using device::corner_t;
using device::readout_t;

constexpr int VALUE_COLUMNS = 12;

struct covered_area_t {
  view_id view;
  screen::pixel_box_t box;
  screen::surface_t pixels;
};
// Restoring does not empty this. If the picture beneath changes while the box stays in place,
// winFreeReadoutArea must follow the restoring, or the old pixels would be kept as the background.
std::optional<covered_area_t> covered;

// The value is padded on the right to 12 columns, so a line normally has 16 characters and the box
// keeps its width: 2.5 with one decimal gives "X = 2.5" and nine blanks.
std::string lineOf(char axis, double value, int decimals) {
  std::ostringstream line;
  line << axis << " = " << std::left << std::fixed << std::setprecision(decimals) << std::setw(VALUE_COLUMNS)
       << value;
  return line.str();
}

// One for each part of the box that can be seen.
std::vector<screen::painter_t> paintersFor(const viewport_t& view, const screen::pixel_box_t& box) {
  std::vector<screen::painter_t> painters;
  for (const screen::pixel_box_t& part : vddVisiblePartsOf(view, intersection(box, view.state.areaA))) {
    screen::painter_t& painter = painters.emplace_back();
    painter.target = screen::surfaceOf(view.windowId);
    painter.clip = part;
  }
  return painters;
}

void saveCoveredArea(const viewport_t& view) {
  const screen::pixel_box_t box = view.state.gin.readout.box;
  // The same box in the same view is already saved. Copying again would take the read-out itself
  // for the picture.
  if (covered && covered->view == view.stream && covered->box == box) return;
  // The old place must be repaired before its saved pixels are overwritten.
  winRestoreReadoutArea();
  covered = {view.stream, box, {box.width, box.height}};
  screen::painter_t painter;
  painter.target = &covered->pixels;
  painter.copy(*screen::surfaceOf(view.windowId), box, {0, 0});
}

void clearBox(const viewport_t& view) {
  saveCoveredArea(view);
  const readout_t& readout = view.state.gin.readout;
  for (screen::painter_t& painter : paintersFor(view, readout.box)) {
    painter.ink = readout.backgroundColour & screen::ALL_PLANES;
    painter.fillBox(readout.box);
  }
}

void drawReadout(viewport_t& view) {
  // The cross-hair stays hidden while this object lives, which keeps its lines out of the saved
  // pixels.
  const cross_hair_hidden_t hidden;
  clearBox(view);

  readout_t& readout = view.state.gin.readout;
  const device::gin_position_t pointer = view.state.gin.pointer;
  const point_t at = readout.useSnapped ? pointer.snapped : pointer.raw;
  const auto line = [&](char axis, double value, double offset) {
    // The offset is added before scaling: 100 with an offset of 20 and a scale of 0.5 shows as 60.
    return lineOf(axis, (value + offset) * readout.scale, readout.decimals);
  };
  const screen::pixel_box_t box = readout.box;
  for (screen::painter_t& painter : paintersFor(view, box)) {
    painter.ink = readout.textColour & screen::ALL_PLANES;
    painter.drawText({box.x, box.y + 4 * box.height / 9}, line('X', at.x, readout.offset.x));
    painter.drawText({box.x, box.y + 8 * box.height / 9}, line('Y', at.y, readout.offset.y));
  }
  readout.stale = false;
}

}  // namespace

void winLayoutReadout() {
  viewport_t* const view = ginView();
  if (!view) return;
  constexpr int CELL_WIDTH = screen::FONT_WIDTH, CELL_HEIGHT = screen::FONT_HEIGHT,
                HEIGHT = 3 * CELL_HEIGHT + 1;
  readout_t& readout = view->state.gin.readout;
  // Measured on a line for zero with the current number of decimals, so the layout has to be made
  // again when that number changes.
  const int width = static_cast<int>(lineOf('X', 0, readout.decimals).size()) * CELL_WIDTH + 1;
  const screen::pixel_box_t outer = view->state.windowBox, area = view->state.areaA;
  const int left = outer.x + CELL_WIDTH, right = outer.right() - CELL_WIDTH - width + 1;
  const int upper = outer.y + CELL_HEIGHT, lower = outer.bottom() - 4 * CELL_HEIGHT;

  if (readout.corner == corner_t::lower_left) readout.box = {left, lower, width, HEIGHT};
  if (readout.corner == corner_t::lower_right) readout.box = {right, lower, width, HEIGHT};
  if (readout.corner == corner_t::upper_right) readout.box = {right, upper, width, HEIGHT};
  // This corner is measured from the drawing area, the other three from the whole window box, and
  // its box is one character wider.
  if (readout.corner == corner_t::upper_left)
    readout.box = {area.x + CELL_WIDTH, area.y + CELL_HEIGHT, width + CELL_WIDTH, HEIGHT};
}

void winClearReadout() {
  if (!ginView() || ginView() != vddInputViewport() || vddNoDisplayMode()) return;
  const cross_hair_hidden_t hidden;
  clearBox(*ginView());
}

void winRestoreReadoutArea() {
  // The saved view is looked up by its id because it may have been closed since; then there is
  // nothing to repair.
  viewport_t* const view = covered ? vfindViewport(covered->view) : nullptr;
  if (!view) return;
  const cross_hair_hidden_t hidden;
  for (const screen::painter_t& painter : paintersFor(*view, covered->box))
    painter.copy(covered->pixels, covered->pixels.box(), {covered->box.x, covered->box.y});
  view->state.gin.readout.stale = true;
}

void winFreeReadoutArea() {
  covered.reset();
}

void ginSetReadout(bool on, int xOffset, int yOffset, double scale, int decimals, bool useSnapped) {
  viewport_t* const view = ginView();
  if (!view || vddNoDisplayMode()) return;
  // The old box must be put back and given up before the layout changes, as both the saved pixels
  // and their place belong to the old settings.
  winRestoreReadoutArea();
  winFreeReadoutArea();

  readout_t& readout = view->state.gin.readout;
  readout.offset = {xOffset, yOffset};
  readout.scale = scale;
  readout.decimals = decimals;
  readout.useSnapped = useSnapped;
  readout.stale = true;
  winLayoutReadout();
  ginShowReadout(on);
}

// Returns the previous state so that a caller can switch the read-out off for a while and restore
// it. Switching off erases nothing; it only stops the drawing. During a motion block or without a
// display the state is left unchanged and the answer is false.
bool ginShowReadout(bool on) {
  viewport_t* const view = ginView();
  if (!view || vddNoDisplayMode() || vddMotionBlock()) return false;
  readout_t& readout = view->state.gin.readout;
  if (on && readout.stale && view == vddInputViewport()) drawReadout(*view);
  return std::exchange(readout.shown, on);
}

bool ginPointerShown() {
  return ginView() && !vddMotionBlock() && ginView()->state.gin.readout.shown;
}

void device::resetReadout() {
  covered.reset();
}

}  // namespace kavit
