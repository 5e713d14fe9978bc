/*
 * Answers questions about viewports and carries out orders on them by stream handle. Typically a
 * call finds the viewport, turns away the wrong kind, and then reads its state or hands the work
 * to the layout, the screen or the pointer; onWindowOrPane does the first two steps for calls that
 * accept graphics windows and panes alike. Resizing by stream and asking for the visibility also
 * make the viewport current, and nothing here puts the former one back.
 */
#include "device/viewports/view_control.h"

#include "device/drawing/regions.h"
#include "device/input/cross_hair.h"
#include "device/input/pointer.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/notices.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/viewport.h"
#include "device/viewports/visible_parts.h"
#include "runtime/program/log.h"
#include "screen/font.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using namespace device;

// Runs the operation on a window or a pane that takes orders.
template <class operation_t>
int onWindowOrPane(view_id stream, operation_t operation) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_UNKNOWN;
  if (!viewport->isGraphics() && !viewport->isPane()) return VIEW_WRONG_KIND;
  // What the operation returns goes to the caller unchanged, so it can be more than a
  // view_result_t, as the 0 or 1 of vsetCrossHair.
  return operation(*viewport);
}

box_t frameOnScreen(const viewport_t& window) {
  int width = 0, height = 0;
  vgetScreenSize(width, height);
  const screen::pixel_box_t frame = screen::frameBoxOf(window.windowId);
  // The screen counts y downwards, and bottom() lies one past the last row. On a screen 1000 high,
  // a frame at y 100 with 200 rows has bottom() 300 and becomes 700 to 899.
  return {{frame.x, height - frame.bottom()}, {frame.right() - 1, height - 1 - frame.y}};
}

void moveToPercentArea(viewport_t& viewport) {
  if (viewport.isGraphics()) {
    viewport.llPixel = vpPercentToDevice(viewport.llPercent.x, viewport.llPercent.y);
    viewport.urPixel = vpPercentToDevice(viewport.urPercent.x, viewport.urPercent.y);
    screen::placeWindow(viewport.windowId, windowPlaceOf(viewport));
  } else if (viewport.isTiled()) {
    layOutPanesOf(*viewport.parent, false, true);  // alone it would take a second strip
  } else {
    // A floating pane moves to the head of the viewport list and is laid out before its own panes,
    // because their places depend on its own.
    moveToHead(viewport);
    layOutPane(viewport, true);
    layOutPanesOf(viewport, true, true);
  }
}

}  // namespace

view_id vfirstGraphicsStream() {
  return vddNoDisplayMode() ? NO_VIEW : vfirstGraphicsStreamAny();
}

view_id vfirstGraphicsStreamAny() {
  // The first is meant in the order of the viewport list, which moveToHead and moveBefore change,
  // so the answer need not be the oldest window.
  for (const viewport_t& viewport : viewports())
    if (viewport.isGraphics() && viewport.isOpen()) return viewport.stream;
  return NO_VIEW;
}

view_id vfindStreamByName(std::string_view name) {
  // A viewport whose handle was taken can still be found by name while it is in the list, but
  // answers NO_VIEW, which takeHandle leaves in its stream.
  const viewport_t* const viewport = vfindViewportByName(name);
  return viewport ? viewport->stream : NO_VIEW;
}

int vgetName(view_id stream, std::string& name) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_WRONG_KIND;
  name = viewport->name;
  return VIEW_OK;
}

int vgetColours(view_id stream, int& colours) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_WRONG_KIND;
  colours = viewport->colours;
  return VIEW_OK;
}

int vgetPaneParent(view_id stream, view_id& parent) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || !viewport->isPane()) return VIEW_WRONG_KIND;
  parent = viewport->parent->stream;
  return VIEW_OK;
}

int vgetPaneTop(view_id stream, view_id& top) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || !viewport->isPane()) return VIEW_WRONG_KIND;
  top = viewport->top->stream;
  return VIEW_OK;
}

int vgetWindowExtent(view_id stream, int extent, point_t& lowerLeft, point_t& upperRight) {
  return onWindowOrPane(stream, [&](const viewport_t& viewport) {
    box_t box;
    // Tested first, so a pane without room gets -1 and VIEW_OK whatever extent is asked. Otherwise
    // an unknown extent, or EXTENT_ON_SCREEN for a pane, fails and leaves both corners as they
    // were.
    if (viewport.iconised)
      box = {{-1, -1}, {-1, -1}};
    else if (extent == EXTENT_OUTER)
      box = upwards(viewport, viewport.state.windowBox);
    else if (extent == EXTENT_AREA)
      box = upwards(viewport, viewport.state.areaA);
    else if (extent == EXTENT_ON_SCREEN && viewport.isGraphics())
      box = frameOnScreen(viewport);
    else
      return VIEW_FAILED;
    lowerLeft = box.ll;
    upperRight = box.ur;
    return VIEW_OK;
  });
}

int vgetWindowSize(view_id stream, int& width, int& height) {
  return onWindowOrPane(stream, [&](const viewport_t& viewport) {
    // Without a display vresizeCurrentWindow writes the size into areaA itself, so it is read even
    // when the viewport counts as iconised.
    const bool hasRoom = !viewport.iconised || vddNoDisplayMode();
    width = hasRoom ? viewport.state.areaA.width : 0;
    height = hasRoom ? viewport.state.areaA.height : 0;
    return VIEW_OK;
  });
}

int vgetDeviceSize(view_id stream, int& columns, int& rows) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_UNKNOWN;
  if (viewport->iconised || viewport->isGraphics()) {
    // Counts whole cells of the window's full rectangle, not of the drawing area; a rest smaller
    // than a cell is dropped.
    columns = viewport->iconised ? 0 : viewport->state.windowBox.width / screen::FONT_WIDTH;
    rows = viewport->iconised ? 0 : viewport->state.windowBox.height / screen::FONT_HEIGHT;
    return VIEW_OK;
  }
  if (viewport->isPane()) logFprintf(stderr, "DPX : NO vddgetsize on PANEs yet\n");
  logPrintf("vddgetsize NOT implemented for non-graphics windows\n");
  return VIEW_WRONG_KIND;
}

int vsetPaneArea(view_id stream, double left, double bottom, double right, double top) {
  return onWindowOrPane(stream, [&](viewport_t& viewport) {
    setPercentArea(viewport, {left, bottom}, {right, top});
    moveToPercentArea(viewport);
    return VIEW_OK;
  });
}

void vsetPaneMetrics(view_id stream, int minLeft, int minTop, int minWidth, int minHeight) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return;
  viewport->minLeft = minLeft;
  viewport->minTop = minTop;
  viewport->minWidth = minWidth;
  viewport->minHeight = minHeight;
}

int vresizeWindow(view_id stream, int width, int height) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || !viewport->isGraphics()) return VIEW_OK;
  // vresizeCurrentWindow works on the current viewport, so this one has to be made current first.
  vddSelectViewport(viewport);
  return vresizeCurrentWindow(width, height);
}

int vresizeCurrentWindow(int width, int height) {
  viewport_t* const viewport = vddCurrentViewport();
  if (!viewport) return VIEW_OK;
  if (vddNoDisplayMode()) {
    // There is no window to resize here, so the drawing area is set at once, less the margin. With
    // a display only the window is asked, and the state is not touched here.
    viewport->state.areaA.width = width - NO_DISPLAY_MARGIN.x;
    viewport->state.areaA.height = height - NO_DISPLAY_MARGIN.y;
  } else {
    screen::resizeWindow(viewport->windowId, width, height);
  }
  return VIEW_OK;
}

int vrefreshGeometry(view_id stream) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_NOT_A_VIEWPORT;
  refreshGeometry(*viewport, false);
  return VIEW_OK;
}

void vrelayoutAllGraphics() {
  for (viewport_t& viewport : viewports()) {
    // Panes are passed over because they are laid out from their window below.
    if (!viewport.isGraphics() || !viewport.isOpen()) continue;
    askForRedraw(viewport, true);
    layOutPanesOf(viewport, false, true);
  }
}

int vpanViewport(view_id stream, int direction) {
  return onWindowOrPane(stream, [&](viewport_t& viewport) {
    if (viewport.iconised) return VIEW_OK;
    // Named so that it lasts until vddpan is done; a temporary would end with its own statement.
    const drawing_scope_t scope(viewport);
    return vddpan(viewport.state, direction) ? VIEW_OK : VIEW_FAILED;
  });
}

int vgetVisibility(view_id stream) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || !(viewport->isGraphics() || viewport->isPane())) return VIEW_WRONG_KIND;
  vddSelectViewport(viewport);
  return vddIsOverlapped(*viewport);
}

int visIconised(view_id stream) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (viewport && !viewport->takesOrders()) return VIEW_WRONG_KIND;
  // An unknown stream answers 0 and a wrong kind a negative number, so callers should compare with
  // 1 rather than test for non-zero.
  return viewport && viewport->isPane() && viewport->iconised;
}

// A viewport without room answers 0, and its cross-hair is not touched. Errors are negative, so
// only 1 means that the cross-hair was shown.
int vsetCrossHair(view_id stream, bool on) {
  return onWindowOrPane(
      stream, [&](viewport_t& viewport) { return !viewport.iconised && vddSetCrossHair(viewport, on); });
}

int vsetCursorShown(view_id stream, bool on) {
  return onWindowOrPane(stream, [&](const viewport_t& viewport) {
    if (!viewport.iconised) setPointerShown(on);
    return VIEW_OK;
  });
}

void vsetBusyCursor(view_id stream, bool on) {
  // The stream only has to exist; setPointerBusy is not told which viewport asked.
  if (vfindViewport(stream)) setPointerBusy(on);
}

}  // namespace kavit
