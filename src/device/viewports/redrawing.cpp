/*
 * Decides which panes have to be drawn again after something was raised, uncovered or asked for,
 * and passes that on as redraw requests. Most paths end in a walk over a parent's panes, topmost
 * first, that goes down into their own panes and can be limited to a box. Borders are handled
 * apart: requests only set borderPending, and vredrawPaneBorder later draws the border and clears
 * the mark.
 */
#include "device/viewports/redrawing.h"

#include <algorithm>
#include <vector>

#include "device/input/pointer.h"
#include "device/viewports/drawing_target.h"
#include "device/viewports/notices.h"
#include "device/viewports/pane_layout.h"
#include "device/viewports/view_boxes.h"
#include "device/viewports/view_control.h"
#include "device/viewports/viewport.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using namespace device;

// The list must be topmost first, since the walk ends at the first pane that covers the whole box.
// An iconised pane is passed over together with the panes inside it.
void redrawPanes(const std::vector<viewport_t*>& topmostFirst, const std::optional<box_t>& within) {
  for (viewport_t* pane : topmostFirst) {
    if (pane->iconised) continue;
    if (within && !vddBoxOverlapsWindow(*pane, *within)) continue;

    // A box can meet the pane's window but miss its area. Then the application is asked for
    // nothing here, yet the border is still marked below.
    if (!within)
      askForRedraw(*pane);
    else if (vddBoxOverlapsArea(*pane, *within))
      askForRedrawWithin(*pane, *within);
    redrawPanesOf(*pane, within);
    pane->borderPending = pane->hasBorder();
    if (within && vddBoxInWindow(*pane, *within)) return;  // it hides the rest
  }
}

void redrawParentAndSiblings(const viewport_t& pane, const std::vector<viewport_t*>& siblings,
                             const box_t& within) {
  // The parent is asked before the panes that lie over it; the box limits the siblings only.
  askForRedraw(*pane.parent, pane.parent->isPane() && !pane.parent->noTile);
  redrawPanes(siblings, within);
}

void tellPaneUnderPointer(const viewport_t& viewport) {
  vddNotify(&vpaneUnderPointer(*viewport.top), NOTICE_ENTERED);
}

// Only a pane directly in a window goes to the head of the order. A nested one moves just when its
// parent stands before it, so that it ends up over the parent; its own panes follow by the same
// rule, after it has its new place.
void raisePane(viewport_t& pane) {
  if (pane.iconised) return;
  pane.borderPending = pane.hasBorder();
  if (!pane.parent->isPane())
    moveToHead(pane);
  else if (standsBefore(*pane.parent, pane))
    moveBefore(pane, *pane.parent);
  askForRedraw(pane);
  for (viewport_t* child : panesOf(pane)) raisePane(*child);
}

viewport_t* findPane(view_id stream) {
  viewport_t* const viewport = vfindViewport(stream);
  return viewport && viewport->isPane() ? viewport : nullptr;
}

}  // namespace

void device::redrawPanesOf(const viewport_t& parent, const std::optional<box_t>& within) {
  redrawPanes(panesOf(parent), within);
}

int vpopToFront(view_id stream) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_UNKNOWN;
  if (viewport->iconised) return VIEW_OK;
  if (viewport->isPane()) {
    raisePane(*viewport);
    // Raising can change which pane lies under the pointer. That matters only if the input is in
    // the same top window.
    if (vddInputViewport() && vddInputViewport()->top == viewport->top) tellPaneUnderPointer(*viewport);
  } else {
    screen::raiseWindow(viewport->windowId);
  }
  return VIEW_OK;
}

int vredrawViewport(view_id stream, bool withPanes) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || !(viewport->isGraphics() || viewport->isPane())) return VIEW_WRONG_KIND;
  if (viewport->iconised) return VIEW_OK;
  askForRedraw(*viewport);
  if (withPanes && viewport->isPane() && viewport->openPanes > 0) {
    redrawPanesOf(*viewport);
    tellPaneUnderPointer(*viewport);
  }
  return VIEW_OK;
}

int vredrawUnderPane(view_id stream) {
  const viewport_t* const pane = findPane(stream);
  if (!pane) return VIEW_WRONG_KIND;
  if (pane->iconised) return VIEW_OK;
  std::vector<viewport_t*> below = panesOf(*pane->parent);
  // Erasing up to and including the pane leaves those behind it: from A, pane, B, C there remain B
  // and C.
  below.erase(below.begin(), std::ranges::find(below, pane) + 1);
  redrawParentAndSiblings(*pane, below, upwards(*pane, pane->state.windowBox));
  return VIEW_OK;
}

// The corners are pixels of the window with y upwards, as in redrawPanesOf. Unlike
// vredrawUnderPane this takes in the siblings on top too, and works for an iconised pane.
int vredrawPaneSiblings(view_id stream, point_t lowerLeft, point_t upperRight) {
  const viewport_t* const pane = findPane(stream);
  if (!pane) return VIEW_WRONG_KIND;
  std::vector<viewport_t*> siblings = panesOf(*pane->parent);
  std::erase(siblings, pane);
  redrawParentAndSiblings(*pane, siblings, {lowerLeft, upperRight});
  return VIEW_OK;
}

void vrepaintPending() {
  // Goes through refreshGeometry, so the window's present size and place are taken over as part of
  // the repaint.
  for (viewport_t& viewport : viewports())
    if (viewport.isOpen() && viewport.redrawPending) refreshGeometry(viewport, true);
}

int vmarkPaneBorder(view_id stream) {
  viewport_t* const pane = findPane(stream);
  if (!pane) return VIEW_WRONG_KIND;
  pane->borderPending = pane->hasBorder();
  return pane->hasBorder() ? VIEW_OK : VIEW_FAILED;
}

// True only when a border was drawn. Clearing the mark makes a second call do nothing until the
// border is marked again.
bool vredrawPaneBorder(view_id stream) {
  viewport_t* const pane = findPane(stream);
  if (!pane || pane->iconised || !pane->borderPending) return false;
  vddDrawBorder(*pane);
  pane->borderPending = false;
  return true;
}

}  // namespace kavit
