// Lines, polygons, rectangles, arcs and circles. What is erased under damage control is asked to be redrawn.
#include <cmath>
#include <string>

#include "uif/core/selection.h"
#include "uif/drawing/pen.h"
#include "uif/windows/entry.h"
#include "uif/windows/rectangles.h"
#include "uif/windows/updates.h"

namespace kavit {
namespace uif {
namespace {

// A pane that is hidden draws nothing.
template <class Draw>
auto whenSelected(Draw& draw) {
  // Holds `draw` by reference, so the result may be used only while the caller's callable lives.
  // Both callers keep theirs in a local until the entry has returned.
  return [&](UIFwindow_t& window) {
    if (UIFselRecordVp(window)) draw(window);
  };
}

// The common way in for shapes other than polygons: trace the call, find the open window, select
// it, draw. A window that cannot be selected is skipped without an error from here.
template <class Draw>
int drawingEntry(call_name_t call, arguments_t arguments, UIFwindowId_t windowId, Draw draw) {
  return onOpenWindow(call, arguments, windowId, whenSelected(draw));
}

// Only plain UIF_ERASE counts; erasing in the foreground planes adds no damage.
void noteErased(UIFwindow_t& window, const UIFrect_t& rect) {
  if (window.drawing.drawMode == UIF_ERASE && window.damageControl) uifAddDamage(window, rect);
}

// Adds in 64 bits, so that a large step from a far point cannot overflow before toCoordinate makes
// a coordinate of it.
UIFpoint_t offsetFromPen(const UIFwindow_t& window, UIFpoint_t step) {
  const UIFpoint_t pen = window.drawing.currentPoint;
  return {toCoordinate(int64_t{pen.x} + step.x), toCoordinate(int64_t{pen.y} + step.y)};
}

// The y axis points up, so the top is y + radius: centre (10, 20) with radius 5 gives left 5, top
// 25, right 15, bottom 15. Values are clamped while still doubles, because casting one beyond the
// integer's range is undefined.
UIFrect_t squareAbout(double x, double y, double radius) {
  const auto whole = [](double value) {
    return static_cast<int64_t>(std::clamp<double>(value, MINCOORD, MAXCOORD));
  };
  return rectOf(whole(x - radius), whole(y + radius), whole(x + radius), whole(y - radius));
}

// Erasing a level line from (0, 10) to (50, 10) damages left 0, top 11, right 51, bottom 10. The
// end becomes the current point, so that a following line can go on from there without a move.
void drawLine(UIFwindow_t& window, UIFpoint_t from, UIFpoint_t to) {
  movePen(window, from);
  dspDraw(to);
  uifSharePoint(window, to);
  // One more, or a level line would damage nothing.
  noteErased(window, rectOf(std::min(from.x, to.x), int64_t{std::max(from.y, to.y)} + 1,
                            int64_t{std::max(from.x, to.x)} + 1, std::min(from.y, to.y)));
}

// With `relative` each point is a step from the one before, and the first a step from the pen.
// From (100, 100) the steps (10, 0), (0, 20), (-10, 0) give (110, 100), (110, 120), (100, 120),
// and closing draws back to (110, 100). No points draw nothing.
void uifDrawPolyline(UIFwindow_t& window, std::span<const UIFpoint_t> points, bool closed, bool filled,
                     bool relative) {
  if (points.empty()) return;
  const auto vertex = [&](UIFpoint_t point) { return relative ? offsetFromPen(window, point) : point; };
  const UIFpoint_t first = vertex(points.front());
  if (filled)
    dspSFill(first);
  else
    movePen(window, first);
  // Must come after movePen, which compares with the recorded point and would otherwise send no
  // move. It is needed for a filled shape too, where dspSFill leaves the record alone and the next
  // step counts from here.
  window.drawing.currentPoint = first;
  UIFrect_t box = {first, first};
  for (const UIFpoint_t point : points.subspan(1)) {
    // The record serves as the running position from which vertex takes the next relative step.
    const UIFpoint_t next = window.drawing.currentPoint = vertex(point);
    box = {{std::min(box.topL.x, next.x), std::max(box.topL.y, next.y)},
           {std::max(box.botR.x, next.x), std::min(box.botR.y, next.y)}};
    dspDraw(next);
  }
  if (closed) dspDraw(first);
  // Inside the loop only this window's record moved; now the duplicates get the final point as
  // well.
  uifSharePoint(window, closed ? first : window.drawing.currentPoint);
  if (filled) dspEFill();
  // After an outline the pen stands at the recorded point; after a fill that is not relied on, and
  // the next movePen sends a move.
  window.drawing.penLost = filled;
  noteErased(window, box);
}

int polygonEntry(call_name_t call, UIFwindowId_t windowId, std::span<const UIFpoint_t> points, bool closed,
                 bool filled, bool relative) {
  // Writes the points out one by one as assignments, which the plain argument list does not do.
  const auto print = [&] {
    trace("\nwindowId = %d;\n", windowId);
    for (size_t i = 0; i < points.size(); ++i) {
      const std::string index = relative ? "i" : std::to_string(i);
      trace("pointList[%s].x = %d;\npointList[%s].y = %d;\n", index.c_str(), points[i].x, index.c_str(),
            points[i].y);
    }
    trace("noOfPoints = %zu;\nclosed = %d;\nfilled = %d;\n", points.size(), closed, filled);
    trace("%s(windowId, pointList, noOfPoints, closed, filled);\n", std::string(call.name).c_str());
  };
  const auto draw = [&](UIFwindow_t& window) { uifDrawPolyline(window, points, closed, filled, relative); };
  return tracedAs(call, print, [&] { return withOpenWindow(windowId, whenSelected(draw)); });
}

// Three points on a line make no arc.
void drawArc(UIFwindow_t& window, UIFpoint_t start, UIFpoint_t through, UIFpoint_t end) {
  // Works with vectors from the start point: a to the point on the arc, e to the end. Their cross
  // product, doubled, is the divisor for the circle's centre, and its sign gives the direction.
  // For (0, 0) through (5, 5) to (10, 0) turn is -100, the centre (5, 0) and the direction
  // clockwise.
  const double ax = static_cast<double>(through.x) - start.x, ay = static_cast<double>(through.y) - start.y;
  const double ex = static_cast<double>(end.x) - start.x, ey = static_cast<double>(end.y) - start.y;
  const double turn = 2 * (ax * ey - ay * ex);
  // Also the case when two of the points coincide, so equal start and end make no full circle. It
  // keeps the divisions below from dividing by zero.
  if (turn == 0) return;
  const double a = (ax * ax + ay * ay) / turn, e = (ex * ex + ey * ey) / turn;
  const real_point_t centre = {std::trunc(start.x + ey * a - ay * e), std::trunc(start.y + ax * e - ex * a)};
  movePen(window, start);
  dspAArc(centre, end, turn > 0 ? DSP_ANTICLOCKWISE : DSP_CLOCKWISE);
  uifSharePoint(window, end);
  // Damages the square around the whole circle, not just around the arc.
  noteErased(window,
             squareAbout(centre.x, centre.y, std::trunc(std::hypot(centre.x - start.x, centre.y - start.y))));
}

}  // namespace
}  // namespace uif

using namespace uif;

int UIFmoveTo(UIFwindowId_t windowId, UIFpoint_t pt) {
  return drawingEntry("UIFmoveTo", {{"windowId", windowId}, {"pt", pt}}, windowId,
                      [&](UIFwindow_t& window) { movePen(window, pt); });
}

int UIFmoveRel(UIFwindowId_t windowId, UIFpoint_t pt) {
  // Here pt is a step from the current point, not a position.
  return drawingEntry("UIFmoveRel", {{"windowId", windowId}, {"pt", pt}}, windowId,
                      [&](UIFwindow_t& window) { movePen(window, offsetFromPen(window, pt)); });
}

int UIFdrawLine(UIFwindowId_t windowId, UIFpoint_t startPt, UIFpoint_t endPt) {
  return drawingEntry("UIFdrawLine", {{"windowId", windowId}, {"startPt", startPt}, {"endPt", endPt}},
                      windowId, [&](UIFwindow_t& window) { drawLine(window, startPt, endPt); });
}

int UIFdrawLineTo(UIFwindowId_t windowId, UIFpoint_t drawPt) {
  // Starting at the current point, movePen sends a move only if the pen was lost, for instance
  // after a rectangle.
  return drawingEntry("UIFdrawLineTo", {{"windowId", windowId}, {"drawPt", drawPt}}, windowId,
                      [&](UIFwindow_t& window) { drawLine(window, window.drawing.currentPoint, drawPt); });
}

int UIFdrawLineRel(UIFwindowId_t windowId, UIFpoint_t drawPt) {
  return drawingEntry("UIFdrawLineRel", {{"windowId", windowId}, {"drawPt", drawPt}}, windowId,
                      [&](UIFwindow_t& window) {
                        drawLine(window, window.drawing.currentPoint, offsetFromPen(window, drawPt));
                      });
}

int UIFdrawPolygon(UIFwindowId_t windowId, std::span<const UIFpoint_t> pointList, bool closed, bool filled) {
  return polygonEntry("UIFdrawPolygon", windowId, pointList, closed, filled, false);
}

int UIFdrawPolygonRel(UIFwindowId_t windowId, std::span<const UIFpoint_t> pointList, bool closed,
                      bool filled) {
  return polygonEntry("UIFdrawPolygonRel", windowId, pointList, closed, filled, true);
}

int UIFdrawRectangle(UIFwindowId_t windowId, UIFrect_t rect, bool filled) {
  const arguments_t arguments = {{"windowId", windowId}, {"rect", rect}, {"filled", filled}};
  return drawingEntry("UIFdrawRectangle", arguments, windowId, [&](UIFwindow_t& window) {
    // Puts the corners in the order that the window's view calls for, before they are used as
    // lower left and upper right.
    if (window.checkRects) rect = oriented(rect, window.view);
    (filled ? dspRfill : dspARect)(lowerLeft(rect), upperRight(rect));
    // The current point stays where it was, but the device's pen may not, so the next line has to
    // move it back.
    window.drawing.penLost = true;
    noteErased(window, rect);
  });
}

int UIFdrawArc(UIFwindowId_t windowId, UIFpoint_t startPt, UIFpoint_t arcPt, UIFpoint_t endPt) {
  return drawingEntry("UIFdrawArc",
                      {{"windowId", windowId}, {"startPt", startPt}, {"arcPt", arcPt}, {"endPt", endPt}},
                      windowId, [&](UIFwindow_t& window) { drawArc(window, startPt, arcPt, endPt); });
}

int UIFdrawCircle(UIFwindowId_t windowId, UIFpoint_t centrePt, coord_t radius, bool filled) {
  const arguments_t arguments = {
      {"windowId", windowId}, {"centrePt", centrePt}, {"radius", radius}, {"filled", filled}};
  return drawingEntry("UIFdrawCircle", arguments, windowId, [&](UIFwindow_t& window) {
    // dspCircle gets only a radius and draws about the pen, so the pen must be at the centre
    // first. The centre is the current point afterwards.
    movePen(window, centrePt);
    if (filled)
      dspCfill(centrePt, radius);
    else
      dspCircle(radius);
    window.drawing.penLost = true;
    noteErased(window, squareAbout(centrePt.x, centrePt.y, radius));
  });
}

int UIFstartFilledShape(UIFwindowId_t windowId, UIFpoint_t pt) {
  return drawingEntry("UIFstartFilledShape", {{"windowId", windowId}, {"pt", pt}}, windowId,
                      [&](UIFwindow_t& window) {
                        // A second start before the end keeps the box of the first.
                        if (!std::exchange(window.drawing.inFilledShape, true))
                          window.drawing.filledShapeBox = {pt, pt};
                        dspSFill(pt);
                        uifSharePoint(window, pt);
                        // dspSFill has put the pen at pt. Clearing this lets the first
                        // UIFdrawLineTo go on from there without a move in the middle of the
                        // outline.
                        window.drawing.penLost = false;
                      });
}

int UIFendFilledShape(UIFwindowId_t windowId) {
  return drawingEntry("UIFendFilledShape", {{"windowId", windowId}}, windowId, [&](UIFwindow_t& window) {
    dspEFill();
    window.drawing.inFilledShape = false;
    // As after a filled polygon, the pen's place is not relied on once the fill has ended.
    window.drawing.penLost = true;
    noteErased(window, window.drawing.filledShapeBox);
  });
}

int UIFflushGraphics() {
  return traced("UIFflushGraphics", {}, [] {
    // Needs no window: it flushes the orders of the display package as a whole.
    dspFlush();
    return UIF_OK;
  });
}

}  // namespace kavit
