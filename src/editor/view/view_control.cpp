/*
 * Computes a new view from the present one, a point, a frame or the selection, and passes it to
 * the design view through showView. Results are kept within the range of coordinates. The repaint
 * functions draw an area again; beside a peer they may first take over the peer's view, and they
 * synchronise the display once the drawing is done.
 */
#include "editor/view/view_control.h"

#include <algorithm>

#include "design/interaction/selection.h"
#include "editor/editor.h"
#include "editor/glue/application.h"
#include "editor/peers/figures.h"
#include "editor/peers/peers.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"
#include "runtime/program/user_interface.h"
#include "uif/uif.h"

namespace kavit::editor {

namespace {

int64_t widthOf(const box_t& box) {
  return int64_t{box.ur.x} - box.ll.x;
}

int64_t heightOf(const box_t& box) {
  return int64_t{box.ur.y} - box.ll.y;
}

coord_t withinRange(double coordinate) {
  return static_cast<coord_t>(std::clamp<double>(coordinate, MINCOORD, MAXCOORD));
}

box_t centredOn(const box_t& view, point_t centre) {
  return grownWithinRange({centre, centre}, widthOf(view) / 2, heightOf(view) / 2);
}

// The view grows on each side by as much as it is larger than the frame.
box_t zoomedOutAbout(const box_t& view, box_t frame) {
  // A frame dragged straight up or across has no width or height; one unit is added so that the
  // divisions below have a divisor.
  frame.ur = {frame.ur.x + (widthOf(frame) == 0), frame.ur.y + (heightOf(frame) == 0)};
  const double sx = static_cast<double>(widthOf(view)) / widthOf(frame);
  const double sy = static_cast<double>(heightOf(view)) / heightOf(frame);
  const auto beyond = [](double ofFrame, double ofView, double scale) {
    // In one direction, a view of 0 to 100 and a frame of 40 to 60 give a scale of 5, and the new
    // view runs from 40 - 40 * 5 = -160 to 60 + 40 * 5 = 260.
    return withinRange(ofFrame + (ofView - ofFrame) * scale);
  };
  return {{beyond(frame.ll.x, view.ll.x, sx), beyond(frame.ll.y, view.ll.y, sy)},
          {beyond(frame.ur.x, view.ur.x, sx), beyond(frame.ur.y, view.ur.y, sy)}};
}

void showView(editor_t& editor, const box_t& box) {
  editor.view->setViewRect(box);
  editor.application->appFlushInput(UIF_FLUSH_UPDATES);
}

void zoomBy(editor_t& editor, int partOfSize) {
  const box_t view = editor.view->viewBox();
  // The amount is added on each side, so -4 halves the view and 2 doubles it: a width of 400
  // becomes 200 or 800. The added one lets a view of width 1 still grow.
  showView(editor,
           grownWithinRange(view, (widthOf(view) + 1) / partOfSize, (heightOf(view) + 1) / partOfSize));
}

void takeViewOfPeer(const box_t& view) {
  UIFnotifyResize(GRAPHICS_WINDOW);
  UIFforceWindowView(GRAPHICS_WINDOW, rectOf(view));
}

}  // namespace

void doResetMag(editor_t& editor) {
  if (editor.view->designWindowBox() != box_t{}) showView(editor, editor.view->designWindowBox());
}

void zoomIn(editor_t& editor) {
  zoomBy(editor, -4);
}

void zoomOut(editor_t& editor) {
  zoomBy(editor, 2);
}

void centreViewOn(editor_t& editor, point_t point) {
  showView(editor, centredOn(editor.view->viewBox(), point));
  selectGraphicsView();
  // The pointer moves last, when the new view is set and the graphics window is selected.
  dspMoveCursor(point);
}

void centreCursor(editor_t& editor) {
  centreViewOn(editor, graphicsCursor());
}

void frameViewRect(editor_t& editor, point_t from, point_t to) {
  if (from == to) return;
  const box_t frame = boxOfTwoPoints(from, to), view = editor.view->viewBox();
  // Some pixels are a click by a hand that was not still. The view would show nothing.
  const coord_t least = viewHundredth(view) / 2;
  // In a view 20,000 wide the least is 100. A frame of 60 by 150 still counts, since both sides
  // must be too small.
  if (widthOf(frame) < least && heightOf(frame) < least) return editor.messageLine->note("Drag a larger box");
  showView(editor, to.x >= from.x ? frame : zoomedOutAbout(view, frame));
}

void fitViewToSelection(editor_t& editor) {
  const box_t selection = selectionBoundingBox(editor.design), view = editor.view->viewBox();
  if (widthOf(selection) <= 0 || heightOf(selection) <= 0 || boxStrictlyInside(selection, view)) return;
  // A selection that fits keeps the scale and is only centred; a larger one becomes the view
  // itself.
  const bool fits = widthOf(selection) < widthOf(view) && heightOf(selection) < heightOf(view);
  const box_t wanted = fits ? centredOn(view, boxCentre(selection)) : selection;
  if (wanted != view) showView(editor, wanted);
}

coord_t viewHundredth(const box_t& view) {
  return static_cast<coord_t>(widthOf(view) / 100);
}

void handleRepaint(editor_t& editor, point_t corner, point_t opposite) {
  const box_t area = boxOfTwoPoints(corner, opposite);
  const bool besidePeer = editor.peers->talksToPeers();
  {
    const operation_scope_t operation("Redrawing");
    // Must precede the drawing, or the area would be painted in the view from before.
    if (besidePeer) takeViewOfPeer(area);
    editor.view->redrawRect(area, !besidePeer);
  }
  if (besidePeer) dspFlushAndSync();
}

void drawRemoteFigure(editor_t& editor, const box_t& area, std::string_view figure) {
  const bool isUpdate = figure.starts_with("UPDT"), besidePeer = editor.peers->talksToPeers();
  // An unknown figure is ignored. Of the others, an update alone brings a view to take over.
  if (!isUpdate && !figure.starts_with("COMP") && !figureByName(editor, figure)) return;
  if (isUpdate) takeViewOfPeer(area);
  editor.view->redrawRect(area, !besidePeer);
  if (besidePeer) dspFlushAndSync();
}

}  // namespace kavit::editor
