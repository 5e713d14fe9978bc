/*
 * Draws the cross-hair as strokes one pixel wide in a single plane, by exclusive-or. The strokes
 * on the screen are kept in a list, and turning them over a second time takes them away. Showing,
 * hiding, moving and suspending all go through redraw, which removes the old strokes before it
 * makes new ones.
 */
#include "device/input/cross_hair.h"

#include <vector>

#include "device/input/pointer.h"
#include "device/viewports/driver.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "screen/painter.h"
#include "screen/windows.h"

namespace kavit {

namespace {

// The highest plane alone, so the others keep their picture.
constexpr screen::colour_t OVERLAY_PLANE = 1 << (DISPLAY_PLANES - 1);

struct cross_hair_t {
  viewport_t* viewport = nullptr;  // that has it
  int suspensions = 0;
  // Exactly what was turned over, so that taking it away does not depend on what has happened to the panes
  // since.
  screen::window_id_t window = screen::NO_WINDOW;
  std::vector<screen::pixel_box_t> strokes;
} crossHair;

void turnOverStrokes() {
  if (crossHair.strokes.empty()) return;
  screen::painter_t painter;
  painter.target = screen::surfaceOf(crossHair.window);
  painter.ink = OVERLAY_PLANE;
  painter.mix = screen::mix_t::exclusive_or;
  for (const screen::pixel_box_t& stroke : crossHair.strokes) painter.fillBox(stroke);
}

void redraw() {
  turnOverStrokes();
  crossHair.strokes.clear();
  // While suspended, the old strokes are gone and the list is empty, so further calls draw
  // nothing.
  if (!crossHair.viewport || crossHair.suspensions > 0) return;

  const screen::pixel_t at = winPointerPosition();
  for (const screen::pixel_box_t& part :
       vddVisiblePartsOf(*crossHair.viewport, crossHair.viewport->state.areaA)) {
    // Both strokes of a part cover the pixel where they cross, which is thus turned over twice and
    // looks unchanged.
    crossHair.strokes.push_back(intersection(part, {part.x, at.y, part.width, 1}));
    crossHair.strokes.push_back(intersection(part, {at.x, part.y, 1, part.height}));
  }
  crossHair.window = crossHair.viewport->windowId;
  turnOverStrokes();
}

}  // namespace

bool vddCrossHairShown() {
  return crossHair.viewport != nullptr;
}

bool vddSetCrossHair(viewport_t& viewport, bool show) {
  const bool wasShown = vddCrossHairShown();
  if (&viewport == (show ? vddInputViewport() : crossHair.viewport)) {
    crossHair.viewport = show ? &viewport : nullptr;
    redraw();
  }
  return wasShown;
}

void vddMoveCrossHair() {
  redraw();
}

void device::suspendCrossHair() {
  if (++crossHair.suspensions == 1) redraw();
}

void device::resumeCrossHair() {
  if (--crossHair.suspensions == 0) redraw();
}

void device::resetCrossHair() {
  // Forgets the strokes without taking them off the screen.
  crossHair = {};
}

}  // namespace kavit
