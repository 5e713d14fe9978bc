/*
 * Builds the widgets' shapes from filled polygons and two-coloured edges. The bevel type settles
 * both: fillColour picks the face and shading picks the edge colours, swapped when the shape is
 * sunken. Faces are filled first and edges drawn over them, since the fill reaches the border.
 * Round buttons get their outline from wgtArcPoints by way of stadiumPoints, which remembers the
 * last arc. The box of the last icon frame is also kept between calls.
 */
#include "widgets/look/shapes.h"

#include <array>
#include <cstdlib>
#include <span>

#include "widgets/look/box.h"
#include "widgets/look/pen.h"
#include "widgets/look/pixel_grid.h"

namespace kavit {

using namespace widgets;

namespace {

// The colours of the edges that face the light, which comes from the upper left, and of the others.
struct shading_t {
  colidx_t light, dark;
};

// One for all viewports; erasing a frame sets it too.
box_t lastIconFrame;

shading_t shading(bool sunken) {
  const wgt_colours_t& colours = wgtColours();
  return sunken ? shading_t{colours.bevelDark, colours.bevelLight}
                : shading_t{colours.bevelLight, colours.bevelDark};
}

colidx_t fillColour(wgt_bevel_t type, colidx_t colour) {
  return type == wgt_bevel_t::pressed ? colour : GROUND;
}

// The two lines share the lower left and upper right corners, and the dark one, drawn last, gets
// both.
void shadeEdges(const box_t& box, shading_t shades) {
  polyline(shades.light, {box.ll, upperLeft(box), box.ur});
  polyline(shades.dark, {box.ur, lowerRight(box), box.ll});
}

// Starting at the last corner lets the loop come back to it and close the outline. There must be
// at least one corner.
void fillPolygon(colidx_t colour, std::span<const point_t> corners) {
  dspColor(colour);
  dspSFill(corners.back());
  for (const point_t corner : corners) dspDraw(corner);
  dspEFill();
}

// The corners are the two ends of the base and the tip. The light edges run from the first corner to the tip,
// and along the base of an arrow that points down or right.
std::array<point_t, 3> triangle(wgt_direction_t direction, const box_t& box, point_t centre) {
  switch (direction) {
    case wgt_direction_t::up:
      return {box.ll, lowerRight(box), {centre.x, box.ur.y}};
    case wgt_direction_t::down:
      return {upperLeft(box), box.ur, {centre.x, box.ll.y}};
    case wgt_direction_t::left:
      return {box.ur, lowerRight(box), {box.ll.x, centre.y}};
    case wgt_direction_t::right:
      break;
  }
  return {upperLeft(box), box.ll, {box.ur.x, centre.y}};
}

void drawTriangle(wgt_direction_t direction, const box_t& box, bool pressed, colidx_t colour, int margin,
                  point_t pixel, int outlines) {
  // The inset counts pixels, so with a margin of 2 and two outlines the lines lie 2 and 3 pixels
  // inside the box.
  const auto corners = [&](int inset) {
    return triangle(direction, shrunk(box, inset * pixel.x, inset * pixel.y), centreOf(box));
  };
  fillPolygon(pressed ? colour : GROUND, corners(margin));
  const shading_t shades = shading(pressed);
  const bool lightBase = direction == wgt_direction_t::down || direction == wgt_direction_t::right;
  for (int line = 0; line < outlines; ++line) {
    const auto [first, second, tip] = corners(margin + line);
    polyline(lightBase ? shades.light : shades.dark, {first, second});
    polyline(shades.dark, {second, tip});
    polyline(shades.light, {tip, first});
  }
}

// Clockwise from the foot of the left half circle. Rows of equal buttons share the arc.
std::vector<point_t> stadiumPoints(const box_t& box, coord_t step) {
  // Only radius and step identify the arc, as its points are relative to the centre. The radius of
  // -1 makes the first call compute it.
  static struct {
    coord_t radius = -1, step = -1;
    std::vector<point_t> points;
  } arc;
  const coord_t radius = (box.ur.y - box.ll.y) / 2;
  if (radius != arc.radius || step != arc.step)
    arc = {radius, step, wgtArcPoints({0, -radius}, {0, radius}, {0, 0}, step)};

  // What is left is the line between the centres of the two ends. With an odd height difference it
  // is one unit high: for y from 0 to 21 the radius is 10 and the centres lie at 10 and 11, so
  // both edges are still reached.
  const box_t centres = shrunk(box, radius);
  std::vector<point_t> points;
  for (const point_t p : arc.points) points.push_back(movedBy(centres.ll, p));
  // The right end is the left one turned by half a circle, so it runs on from the top down to the
  // foot.
  for (const point_t p : arc.points) points.push_back(movedBy(centres.ur, {-p.x, -p.y}));
  return points;
}

void shadeStadium(const box_t& box, coord_t step, shading_t shades) {
  std::vector<point_t> points = stadiumPoints(box, step);
  // The colours change halfway up the lower left and halfway down the upper right. With 8 points
  // to an arc, half is 8 and turn is 2: the light line takes points 2 to 10, the dark one 10 to
  // 18, where 16 to 18 repeat 0 to 2.
  const size_t half = points.size() / 2, turn = half / 4;
  // Copied out first, because a vector must not be given a range of its own elements to insert.
  const std::vector<point_t> beforeTurn(points.begin(), points.begin() + turn + 1);
  points.insert(points.end(), beforeTurn.begin(), beforeTurn.end());
  polyline(shades.dark, std::span(points).subspan(half + turn));
  polyline(shades.light, std::span(points).subspan(turn, half + 1));
}

}  // namespace

void wgtDrawBevel(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t inset) {
  fill(fillColour(type, colour), box);
  // Sunken and pressed have the same frame and differ only in the fill.
  if (type != wgt_bevel_t::flat) wgtDrawBevelFrame(box, inset, type != wgt_bevel_t::raised);
}

void wgtDrawBevelFrame(const box_t& box, coord_t inset, bool sunken) {
  shadeEdges(box, shading(sunken));
  // The openlook style has a single line; the others get a second one, one inset further in.
  if (!isOpenLook()) shadeEdges(shrunk(box, inset), shading(sunken));
}

void wgtFillInset(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t pixel) {
  // Two pixels leave room for both lines of the frame, so the face can be filled again without
  // redrawing them.
  fill(fillColour(type, colour), shrunk(box, 2 * pixel));
}

void wgtDrawSeparator(const box_t& box, coord_t offset) {
  const coord_t y = centreOf(box).y;
  polyline(wgtColours().bevelLight, {{box.ll.x, y}, {box.ur.x, y}});
  // As y points up, a positive offset puts the dark line above the light one and a negative offset
  // puts it below.
  polyline(wgtColours().bevelDark, {{box.ll.x, y + offset}, {box.ur.x, y + offset}});
}

void wgtDrawFrame(view_id view, const box_t& box, wgt_frame_kind_t kind) {
  lastIconFrame = box;
  const coord_t pixel = pixel_grid_t(view).width(1);
  if (kind != wgt_frame_kind_t::erased)
    return wgtDrawBevelFrame(box, pixel, kind == wgt_frame_kind_t::sunken);
  // Colour 0 goes over both lines that a frame can have.
  outline(GROUND, box);
  outline(GROUND, shrunk(box, pixel));
}

box_t wgtGetFrameBox() {
  return lastIconFrame;
}

void wgtDrawDiamond(wgt_bevel_t type, colidx_t colour, point_t centre, const box_t& box, coord_t inset) {
  const auto cornersIn = [centre](const box_t& b) {
    return std::array<point_t, 4>{
        {{b.ll.x, centre.y}, {centre.x, b.ur.y}, {b.ur.x, centre.y}, {centre.x, b.ll.y}}};
  };
  fillPolygon(fillColour(type, colour), cornersIn(box));
  if (type == wgt_bevel_t::flat) return;
  const shading_t shades = shading(type != wgt_bevel_t::raised);
  // The inner frame keeps the centre and only pulls the corners in: in a box from 0 to 20 with an
  // inset of 2, the left corner moves from 0 to 2.
  for (const box_t& frame : {box, shrunk(box, inset)}) {
    const auto [left, top, right, bottom] = cornersIn(frame);
    polyline(shades.light, {left, top, right});
    polyline(shades.dark, {right, bottom, left});
  }
}

void wgtDrawArrow(wgt_direction_t direction, const box_t& box, bool pressed, colidx_t colour, int margin,
                  point_t pixel) {
  drawTriangle(direction, box, pressed, colour, margin, pixel, 2);
}

void wgtDrawOpenLookArrow(wgt_direction_t direction, const box_t& box, bool pressed, colidx_t colour,
                          int margin, point_t pixel) {
  drawTriangle(direction, box, pressed, colour, margin, pixel, 1);
}

void wgtDrawOpenLookButton(wgt_bevel_t type, colidx_t colour, const box_t& box, coord_t step) {
  // The whole rectangle is cleared, including the corners that a round button leaves free.
  if (type == wgt_bevel_t::flat) return fill(GROUND, box);
  wgtDrawStadium(box, step, type != wgt_bevel_t::raised, fillColour(type, colour));
}

// In this body the parameter hides the function fill. The points are worked out twice, but the
// second time the arc is already remembered.
void wgtDrawStadium(const box_t& box, coord_t step, bool sunken, colidx_t fill) {
  fillPolygon(fill, stadiumPoints(box, step));
  shadeStadium(box, step, shading(sunken));
}

void wgtDrawStadiumOutline(const box_t& box, coord_t step, colidx_t colour) {
  shadeStadium(box, step, {colour, colour});
}

// Walks the circle in steps along x, y or both, taking the one that strays least from it. The step
// must be positive, as it is divided by. A start within one step of the end gives just those two
// points.
std::vector<point_t> wgtArcPoints(point_t start, point_t end, point_t centre, coord_t step) {
  const point_t back{-centre.x, -centre.y}, last = movedBy(end, back);
  point_t at = movedBy(start, back);
  std::vector<point_t> points{at};
  // An end that is not on the circle is never met: once round is enough.
  const size_t most = 8 * (std::abs(at.x) + std::abs(at.y)) / step;
  // Holds (x² + y² - r²) / step for the current point. With radius 5 and step 1 from (0, -5), x
  // alone would give 1, y alone 11 and both 12, so x moves; after (-1, -5) and (-2, -5) both
  // together give 0 and lead to (-3, -4).
  int64_t error = 0;
  while ((std::abs(at.x - last.x) > step || std::abs(at.y - last.y) > step) && points.size() <= most) {
    // The signs follow the quadrant and keep the walk clockwise: to the right in the upper half,
    // to the left in the lower, down on the right and up on the left.
    const int dx = at.y >= 0 ? 1 : -1, dy = at.x >= 0 ? -1 : 1;
    const int64_t alongX = error + 2 * dx * int64_t{at.x} + step,
                  alongY = error + 2 * dy * int64_t{at.y} + step;
    const int64_t both = alongX + alongY - error;
    const bool onlyX = std::abs(alongY) >= std::abs(alongX) && std::abs(both) >= std::abs(alongX);
    const bool onlyY = std::abs(alongY) < std::abs(alongX) && std::abs(both) >= std::abs(alongY);
    if (!onlyY) at.x += dx * step;
    if (!onlyX) at.y += dy * step;
    error = onlyX ? alongX : onlyY ? alongY : both;
    points.push_back(at);
  }
  // The loop stops up to a step short, so the exact end is added here.
  points.push_back(last);
  return points;
}

void wgtDrawWindowsButton(bool pressed, const box_t& box, coord_t pixel) {
  const wgt_colours_t& colours = wgtColours();
  const box_t face = shrunk(box, pixel);
  fill(colours.buttonFace, face);
  // The corners stay free, which rounds them.
  for (const coord_t x : {box.ll.x, box.ur.x}) polyline(colours.frameLine, {{x, face.ll.y}, {x, face.ur.y}});
  for (const coord_t y : {box.ll.y, box.ur.y}) polyline(colours.frameLine, {{face.ll.x, y}, {face.ur.x, y}});
  if (!pressed) return wgtDrawWindowsEdge(box, {pixel, pixel});
  const box_t inner = shrunk(face, pixel);
  polyline(colours.bevelDark, {inner.ll, upperLeft(inner), {face.ur.x, inner.ur.y}});
  // Drawn last, as the dark line above ends on the right side of this outline and would show
  // through it.
  outline(colours.frameLine, face);
}

// Two nested raised edges, one and two pixels in: with a pixel of 1, a box from 0 to 20 gets them
// at 1 to 19 and 2 to 18. The box's own border is left for the outline.
void wgtDrawWindowsEdge(const box_t& box, point_t pixel) {
  shadeEdges(shrunk(box, pixel.x, pixel.y), shading(false));
  shadeEdges(shrunk(box, 2 * pixel.x, 2 * pixel.y), shading(false));
}

}  // namespace kavit
