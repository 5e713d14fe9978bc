/*
 * Builds panes out of other panes and ties panes together. A duplicate or a piece split off by the
 * device is first added to the ring of its source, then filled with the source's picture settings
 * and actions. Attaching works on two panes that exist already: one takes over the other's world,
 * scale and bar, and is then shown anew. The public calls check ids and trace, and the helpers
 * above them change the records.
 */
#include "uif/windows/panes.h"

#include <cmath>
#include <cstdio>
#include <string>

#include "device/device.h"
#include "uif/core/selection.h"
#include "uif/core/viewport_records.h"
#include "uif/windows/entry.h"
#include "uif/windows/geometry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/updates.h"
#include "uif/windows/views.h"
#include "uif/windows/window_life.h"

namespace kavit {
namespace uif {
namespace {

// The cast assigns just the base part of the drawing state, so what the derived type adds stays
// the pane's own. The end style is not inherited but marked as never set.
void copyPicture(UIFwindow_t& pane, const UIFwindow_t& source) {
  pane.worldArea = source.worldArea;
  static_cast<drawing_attributes_t&>(pane.drawing) = source.drawing;
  pane.drawing.endStyle = NEVER_SET;
  pane.snapGrid = source.snapGrid;
  pane.shownGrid = source.shownGrid;
  pane.gridColour = source.gridColour;
}

// A source that is not a pane gets a pane created inside it. Otherwise the id must be a real one
// and still free, which is checked before the ring is changed. The new pane is not opened here.
int duplicate(UIFwindowId_t id, UIFwindow_t& source, UIFtitle_t title, bool sizeable) {
  if (!source.isPane()) return UIFcreatePane(id, source.id, title, sizeable);
  if (id == UIF_NONE || UIFfindWindow(id)) return UIF_PANE_EXISTS;
  UIFwindow_t& pane = addToRing(id, source);
  pane.title = title;
  pane.sizeable = sizeable;
  copyPicture(pane, source);
  pane.drawing.font = source.drawing.font;
  shareActions(pane, source, UIF_UPDATE | UIF_LATE_UPDATE);
  return UIF_OK;
}

// A bar of the pane's own is closed. Both panes then name the same bar viewport, and it is by this
// equality that panning and zooming find the panes to move along.
void shareScrollBar(UIFwindow_t& pane, const UIFwindow_t& other, bool vertical) {
  const int type = vertical ? UIF_VERTICAL_SCROLL : UIF_HORIZONTAL_SCROLL;
  if (pane.bar(vertical).id != UIF_NONE)
    closeScrollBar(pane, vertical);
  else
    *actionsOf(pane, type) = *actionsOf(other, type);
  pane.bar(vertical).wanted = false;
  pane.bar(vertical).viewport = other.bar(vertical).viewport;
  setSpan(pane.view, vertical, spanOf(other.view, vertical));
}

// The axis that was not taken over gets the extent that suits the viewport's shape, about its centre.
void matchShape(UIFwindow_t& pane, bool vertical) {
  // With a viewport 400 wide and 200 high the aspect is 0.5, so a horizontal extent of 1000 gives
  // a vertical one of 500; a span of 0 to 800 becomes 150 to 650. The lower limit of 1 keeps the
  // division from meeting 0.
  const pixel_size_t size = viewportExtent(pane.viewport, extent_t::inner).size();
  const double aspect = static_cast<double>(std::max(size.height, 1)) / std::max(size.width, 1);
  const int64_t extent =
      std::llround(spanOf(pane.view, !vertical).extent() * (vertical ? aspect : 1 / aspect));
  const span_t before = spanOf(pane.view, vertical);
  const int64_t low = (before.low + before.high - extent) / 2;
  setSpan(pane.view, vertical, {low, low + extent});
}

void attach(UIFwindow_t& pane, const UIFwindow_t& other, bool vertScroll, bool horizScroll) {
  pane.worldArea = other.worldArea;
  pane.scale = other.scale;
  if (horizScroll) shareScrollBar(pane, other, false);
  if (vertScroll) shareScrollBar(pane, other, true);
  // With just one axis shared, horizScroll also names the axis left over: true means that the
  // vertical one has to be matched. A pane without a viewport has no shape to match yet.
  if (pane.viewport && pane.fitsByShrinking() && vertScroll != horizScroll) matchShape(pane, horizScroll);
  showNewView(pane);
}

}  // namespace
}  // namespace uif

using namespace uif;

void UIFadoptSplitPane(UIFwindowId_t paneId, view_id stream) {
  UIFwindow_t* source = UIFfindWindow(paneId);
  std::string name;
  UIFwindowId_t id = UIF_NONE;
  vgetName(stream, name);
  // The order of the tests matters: id is filled from the viewport's name before it is looked up.
  // A name of another form, or an id in use, leaves everything as it was.
  if (!source || !source->isPane() || std::sscanf(name.c_str(), "gra$pane$%d", &id) != 1 || UIFfindWindow(id))
    return;

  UIFwindow_t& piece = addToRing(id, *source);
  const call_frame_t frame;
  UIFinitWindow(id, true, source->border, source->autoScroll, false, source->cursorType, source->scaleLines,
                true, source->fitsByShrinking(), source->hasTopBar);
  piece.opened = piece.madeBySplitting = true;
  piece.viewport = stream;
  piece.actions = {};
  // Activate and close are kept out of both the actions and the enabled mask, so the piece does
  // not report them under an id that the application does not know.
  shareActions(piece, *source, ALL_ACTION_TYPES & ~(UIF_ACTIVATE | UIF_CLOSE));
  piece.enabledActions = source->enabledActions & ~(UIF_ACTIVATE | UIF_CLOSE);
  copyPicture(piece, *source);
  piece.view = source->view;
  piece.scale = source->scale;
  piece.pixels = source->pixels;
  piece.clearOnUpdate = source->clearOnUpdate;
  piece.splitCallback = source->splitCallback;
  UIFregisterVp(stream, UIFrecordClass::window, id, UIF_NONE);
  furnishViewport(piece);
}

int UIFduplicatePane(UIFwindowId_t windowId, UIFwindowId_t parentId, UIFtitle_t title, bool sizeable) {
  const auto print = [&] {
    // The temporary string lives until the trace call has returned, so its characters may be
    // passed on.
    trace("\npaneId = %d;\nparentId = %d;\ntitle = %s;\nsizeable = %d;\n", windowId, parentId,
          std::string(title.value_or("NULL")).c_str(), sizeable);
    trace("UIFduplicatePane(windowId, parentId, title, sizeable);\n");
  };
  const auto work = [&](UIFwindow_t& source) { return duplicate(windowId, source, title, sizeable); };
  return tracedAs("UIFduplicatePane", print, [&] { return withWindow(parentId, work, UIF_PANE_NOT_FOUND); });
}

int UIFsetDuplication(UIFwindowId_t windowId, bool enabled) {
  // For a pane, the flag goes to the parent and to all of the parent's panes; for a window without
  // a parent, to that window alone.
  return onWindow("UIFsetDuplication", {{"windowId", windowId}, {"enabled", enabled}}, windowId,
                  [&](UIFwindow_t& window) {
                    (window.parent ? *window.parent : window).duplication = enabled;
                    if (window.parent)
                      for (UIFwindow_t* pane : panesOf(*window.parent)) pane->duplication = enabled;
                    UIFinvalidateVpCache();
                  });
}

int UIFattachPane(UIFwindowId_t paneId, UIFwindowId_t attachToPaneId, bool vertScroll, bool horizScroll) {
  const arguments_t arguments = {{"paneId", paneId},
                                 {"attachToPaneId", attachToPaneId},
                                 {"vertScroll", vertScroll},
                                 {"horizScroll", horizScroll}};
  return traced("UIFattachPane", arguments, [&] {
    // This comes before the lookup, so such a call succeeds even with an unknown id.
    if (paneId == attachToPaneId || (!vertScroll && !horizScroll)) return UIF_OK;
    UIFwindow_t* pane = UIFfindWindow(paneId);
    const UIFwindow_t* other = UIFfindWindow(attachToPaneId);
    // Both need the same parent, because the panes that share a bar are sought among the panes of
    // one parent.
    if (!pane || !other || !pane->isPane() || pane->parent != other->parent) return UIF_PANE_NOT_FOUND;
    attach(*pane, *other, vertScroll, horizScroll);
    return UIF_OK;
  });
}

int UIFsetMinimumPaneSize(UIFwindowId_t windowId, int xSize, int ySize) {
  const auto set = [&](UIFwindow_t& pane) {
    if (!pane.isPane()) return UIF_PANE_NOT_FOUND;
    if (pane.opened) return UIF_PANE_OPENED;
    // Sizes of 0 or less become 1: -5 and 40 are kept as 1 and 40.
    pane.minimumPane = {std::max(xSize, 1), std::max(ySize, 1)};
    return UIF_OK;
  };
  return onWindow("UIFsetMinimumPaneSize", {{"windowId", windowId}, {"xSize", xSize}, {"ySize", ySize}},
                  windowId, set, UIF_PANE_NOT_FOUND);
}

int UIFsetSplitCallback(UIFwindowId_t windowId, UIFaction_t ftn) {
  const auto print = [&] {
    trace("\nwindowId = %d;\nftn = 0x%x;\nUIFsetSplitCallback(windowId, ftn);\n", windowId,
          tracedAddress(&ftn));
  };
  return tracedAs("UIFsetSplitCallback", print, [&] {
    // A split copies the callback into the new piece, so a later change here does not reach pieces
    // made before.
    return withWindow(windowId, [&](UIFwindow_t& window) { window.splitCallback = ftn; });
  });
}

}  // namespace kavit
