/*
 * Holds the grids by id, while each window records which one it shows and which one its pointer
 * snaps to. Since windows keep ids and not copies, defining a grid anew makes gridChanged walk all
 * window trees and bring their viewports up to date. Showing a grid goes through a window update,
 * snapping directly to the viewport.
 */
#include "uif/drawing/grids.h"

#include <map>

#include "device/device.h"
#include "uif/core/selection.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/updates.h"

namespace kavit {
namespace uif {
namespace {

struct grid_t {
  point_t step = {1, 1};
  point_t origin;
};

std::map<int, grid_t> grids;

// UIF_NONE yields a grid with a step of 1, so snapping to it leaves every whole coordinate
// reachable. Null means an id that was never defined.
const grid_t* findGrid(int id) {
  static constexpr grid_t NO_GRID;
  if (id == UIF_NONE) return &NO_GRID;
  const auto found = grids.find(id);
  return found == grids.end() ? nullptr : &found->second;
}

// The windows that use a grid follow when it is defined anew.
void gridChanged(int gridId) {
  for (const UIFwindowId_t top : topLevelWindows())
    for (const UIFwindowId_t id : windowTree(*UIFfindWindow(top))) {
      UIFwindow_t& window = *UIFfindWindow(id);
      if (window.snapGrid == gridId) applySnapGrid(window);
      // The old points have to go, so the update is asked for with true, as when UIFshowWindowGrid
      // replaces a grid.
      if (window.shownGrid == gridId && window.opened) uifRequestWindowUpdate(window, true);
    }
}

}  // namespace

void uifDrawWindowGrid(const UIFwindow_t& window, const UIFrect_t& area) {
  if (window.shownGrid == UIF_NONE || !UIFselRecordVp(window)) return;
  // UIFshowWindowGrid checks the id before recording it, and a grid can be redefined but not
  // removed singly, so the result is used without a test.
  const grid_t& grid = *findGrid(window.shownGrid);
  dspColor(static_cast<colidx_t>(window.gridColour));
  dspRGrid(grid.step.x, grid.step.y, grid.origin, lowerLeft(area), upperRight(area));
  // The grid's colour bypassed the record, so the recorded one is put back; otherwise setColour
  // would see no change and drawing would go on in the grid's colour.
  dspColor(static_cast<colidx_t>(window.drawing.colour));
}

void applySnapGrid(const UIFwindow_t& window) {
  if (!window.viewport) return;
  const grid_t& grid = *findGrid(window.snapGrid);
  ginSetGridRef(window.viewport, grid.origin);
  ginSetGridStep(window.viewport, grid.step);
}

void resetGrids() {
  grids.clear();
}

}  // namespace uif

using namespace uif;

int UIFsetGrid(int gridId, coord_t xStep, coord_t yStep, UIFpoint_t origin) {
  return traced("UIFsetGrid", {{"gridId", gridId}, {"xStep", xStep}, {"yStep", yStep}, {"origin", origin}},
                [&] {
                  // UIF_NONE is reserved for no grid, and a step must be at least 1 in both
                  // directions.
                  if (gridId == UIF_NONE || xStep <= 0 || yStep <= 0) return UIF_BAD_OP;
                  grids[gridId] = {{xStep, yStep}, origin};
                  gridChanged(gridId);
                  return UIF_OK;
                });
}

int UIFuseWindowGrid(UIFwindowId_t windowId, int gridId) {
  return onWindow("UIFuseWindowGrid", {{"windowId", windowId}, {"gridId", gridId}}, windowId,
                  [&](UIFwindow_t& window) {
                    if (!findGrid(gridId)) return UIF_GRID_NOT_FOUND;
                    // All panes of the ring take the same grid. One without a viewport only
                    // records the id.
                    for (UIFwindow_t* pane : ringOf(window)) {
                      pane->snapGrid = gridId;
                      applySnapGrid(*pane);
                    }
                    return UIF_OK;
                  });
}

int UIFshowWindowGrid(UIFwindowId_t windowId, int gridId, int colour) {
  const arguments_t arguments = {{"windowId", windowId}, {"gridId", gridId}, {"colour", colour}};
  return onWindow("UIFshowWindowGrid", arguments, windowId, [&](UIFwindow_t& window) {
    // Without a grid the colour makes no difference, so removing what is not shown asks for no
    // redraw.
    if (window.shownGrid == gridId && (gridId == UIF_NONE || window.gridColour == colour)) return UIF_OK;
    if (!findGrid(gridId)) return UIF_GRID_NOT_FOUND;
    // Points must vanish only when another grid was shown: going from none to grid 3, or
    // recolouring 3, draws over what is there, while 3 to 4 or 3 to none has to clear.
    const bool removesPoints = window.shownGrid != UIF_NONE && window.shownGrid != gridId;
    for (UIFwindow_t* pane : ringOf(window)) {
      pane->shownGrid = gridId;
      pane->gridColour = colour;
    }
    uifRequestWindowUpdate(window, removesPoints);
    return UIF_OK;
  });
}

}  // namespace kavit
