/*
 * Opens and closes viewports of four sorts: one with a window of its own, a pane inside its
 * parent's window, an icon that is an image, and a viewport without a display. After checking for
 * an open parent or screen, vddopen hands over to one function for the sort, which gives a handle
 * and sets up colours, font and area as far as they apply. The order in vddclose matters, since
 * input, echo and geometry are dealt with while the handle and the window still exist.
 */
#include "device/viewports/opening.h"

#include <algorithm>
#include <bit>
#include <memory>

#include "device/drawing/bitmaps.h"
#include "device/drawing/fonts.h"
#include "device/drawing/mapping.h"
#include "device/drawing/palette.h"
#include "device/input/cross_hair.h"
#include "device/input/echo.h"
#include "device/input/graphics_input.h"
#include "device/input/pointer.h"
#include "device/input/window_procedure.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/driver_errors.h"
#include "device/viewports/kept_values.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/viewport.h"
#include "device/viewports/window_showing.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using namespace device;

std::string titleOf(const viewport_t& viewport) {
  switch (viewport.kind) {
    case viewport_kind_t::graphics:
      return displaySettings().applicationName;
    case viewport_kind_t::entry:
      return "Entry";
    case viewport_kind_t::menu:
      return "Menu";
    case viewport_kind_t::information:
      return "Information";
    default:
      return viewport.name;
  }
}

// A box that waits stays above what it blocks: the box that waited before it, else the window that the user
// is in. The pointer may be in none that is shown, as when another box has just closed.
screen::window_id_t ownerOfNextBox() {
  screen::window_id_t newestBox = screen::NO_WINDOW, firstWindow = screen::NO_WINDOW;
  for (const viewport_t& viewport : viewports()) {
    // Panes are passed over, as they share the window id of their parent.
    if (viewport.isPane() || !viewport.isGraphics() || !screen::isWindowShown(viewport.windowId)) continue;
    // The highest window id is taken for the newest box.
    if (viewport.owned) newestBox = std::max(newestBox, viewport.windowId);
    if (firstWindow == screen::NO_WINDOW) firstWindow = viewport.windowId;
  }
  if (newestBox != screen::NO_WINDOW) return newestBox;
  const viewport_t* const input = vddInputViewport();
  return input && screen::isWindowShown(input->windowId) ? input->windowId : firstWindow;
}

screen::window_id_t makeWindow(const viewport_t& viewport) {
  screen::window_options_t options;
  options.box = windowPlaceOf(viewport);
  options.box.x += displaySettings().windowOffset.x;
  options.box.y += displaySettings().windowOffset.y;
  options.title = titleOf(viewport);
  options.fixedSize = viewport.fixedSize;
  options.background = viewport.state.backgroundColour() & screen::ALL_PLANES;
  if (viewport.owned) options.owner = ownerOfNextBox();
  return screen::openWindow(options, winWindowProc);
}

void becomeFirstChoice(viewport_t& window) {
  vddSelectViewport(&window);
  // Graphics input stays with the window that has it; a later one does not take it over.
  if (!ginView()) ginSetView(window.stream);
}

bool openInWindow(viewport_t& viewport, std::optional<unsigned long> nativeWindow) {
  viewport.windowId = nativeWindow ? screen::adoptWindow(*nativeWindow, winWindowProc) : makeWindow(viewport);
  // No handle has been given yet, so a failure here leaves none to take back.
  if (viewport.windowId == screen::NO_WINDOW) return false;
  giveHandle(viewport, newHandle());

  if (viewport.isGraphics()) {
    viewport.colours = screen::COLOUR_COUNT;
    viewport.state.planes = {};
    vddBaseFont(viewport.state.hwFont);
    if (nativeWindow) vloadDefaultColourMap(viewport.state, viewport.state.colourMapName);
    becomeFirstChoice(viewport);
    trackInput(viewport, false);
  } else {
    vddStartTextPage(viewport);
  }
  // The window box of a new graphics viewport is still empty, so this sees a changed size and lays
  // the window out.
  refreshGeometry(viewport, true);
  viewport.hideLevel = HIDDEN_BY_APPLICATION;
  // An unmapped viewport stays hidden for now, but a window that was taken over is shown at once.
  if (!viewport.unmapped || nativeWindow) showViewport(viewport, HIDDEN_BY_APPLICATION);
  return true;
}

// Called with 1 on opening and -1 on closing, while the parent is still set. Both calls need the
// same isTiled answer, or tiledPanes no longer matches.
void countInParent(const viewport_t& pane, int change) {
  pane.parent->openPanes += change;
  if (pane.isTiled()) pane.parent->tiledPanes += change;
}

// A pane borrows the window, colours and font of its parent, which must therefore be open. Without
// a display it is counted and gets a handle, but no place.
void openPane(viewport_t& pane) {
  const viewport_t& parent = *pane.parent;
  pane.top = parent.top;
  pane.windowId = parent.windowId;
  pane.colours = parent.colours;
  pane.state.planes = parent.state.planes;
  pane.state.colourMap = parent.state.colourMap;
  pane.state.hwFont = parent.state.hwFont;
  countInParent(pane, 1);
  giveHandle(pane, newHandle());
  if (!vddNoDisplayMode()) layOutPane(pane, true);
}

void openIcon(viewport_t& icon) {
  icon.colours = std::clamp(icon.colours, 1, screen::COLOUR_COUNT);
  colour_planes_t& planes = icon.state.planes;
  // 16 colours have a bit width of 5, which gives highest plane 3, upper planes 8, lower planes 7
  // and colourMax 15; 20 colours come out the same. The max keeps a single colour from causing a
  // negative shift.
  planes.highestPlane = std::max<int>(std::bit_width(static_cast<unsigned>(icon.colours)) - 2, 0);
  planes.upperPlanes = 1 << planes.highestPlane;
  planes.lowerPlanes = planes.upperPlanes - 1;
  planes.colourMax = planes.allPlanes = planes.upperPlanes | planes.lowerPlanes;

  giveHandle(icon, newHandle());
  icon.iconImage = vddCreateIcon(icon.stream, icon.name, icon.minWidth, icon.minHeight);
  icon.state.windowBox = icon.state.areaA = icon.state.savedClip = icon.iconImage->box();
  vddUseSetAOf(icon.state);
  vpremap(icon.state);
}

void openWithoutDisplay(viewport_t& viewport) {
  giveHandle(viewport, viewport.kind == viewport_kind_t::entry ? VIEW_STDOUT : newHandle());
  if (viewport.stream == VIEW_STDOUT) vddTellTerminal(terminal_code_t::create);
  if (!viewport.isGraphics()) return;
  const screen::pixel_box_t place = windowPlaceOf(viewport);
  constexpr int ROW_HEIGHT = 30;
  const int left = NO_DISPLAY_MARGIN.x, top = ROW_HEIGHT * vddNoDisplayRows();
  // With the default of two button rows, a window of 800 by 600 at 0, 0 leaves an area of 754 by
  // 540 at 46, 60.
  viewport.state.areaA = {place.x + left, place.y + top, place.width - left, place.height - top};
  viewport.iconised = true;
  becomeFirstChoice(viewport);
}

}  // namespace

bool vddopen(viewport_t& viewport, std::optional<unsigned long> nativeWindow) {
  if (viewport.isPane() && !viewport.parent->isOpen()) {
    vddReportError(VDD_PARENT_NOT_OPEN, viewport.name, "vdd_apollo/vddopen");
    return false;
  }
  if (!vddNoDisplayMode() && !screen::isScreenOpen()) {
    vddReportError(VDD_NO_DISPLAY, "viewport manager/create window");
    return false;
  }
  if (viewport.isPane())
    openPane(viewport);
  else if (vddNoDisplayMode())
    openWithoutDisplay(viewport);
  else if (viewport.isIcon())
    openIcon(viewport);
  else
    return openInWindow(viewport, nativeWindow);
  return true;
}

void vddclose(viewport_t& viewport) {
  vddSetCrossHair(viewport, false);
  forgetEcho(viewport);
  forgetPointerIn(viewport);
  if (viewport.stream == VIEW_STDOUT)
    vddTellTerminal(terminal_code_t::destroy);
  else
    refreshGeometry(viewport, false);  // so that it opens again where it was
  forgetDrawingTarget(viewport);
  takeHandle(viewport);

  // A pane is only taken off its parent's counts: closing its window id would close the parent's
  // window.
  if (viewport.isPane())
    countInParent(viewport, -1);
  else
    screen::closeWindow(viewport.windowId);
  viewport.windowId = screen::NO_WINDOW;
  viewport.parent = nullptr;
  viewport.top = &viewport;
  // Emptied so that a window opened again at the same size still counts as changed in
  // refreshGeometry and is laid out.
  viewport.state.windowBox = {};
  viewport.iconImage.reset();
}

}  // namespace kavit
