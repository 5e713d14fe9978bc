/*
 * Turns the geometry of items into moves, lines, arcs and fills of the display package.
 * drawObjectPart picks the way by kind: a track is a wide line, pads and areas are filled, and a
 * boundary is bare edges. Outlines of pads are relative to the pad, so an offset is passed down to
 * each edge. These functions set the line width and do not restore it, so whoever draws next must
 * set the width that it needs.
 */
#include "editor/view/shapes.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>
#include <span>

#include "design/measuring/track_backoff.h"
#include "design/records/pad_definition.h"
#include "display/display.h"
#include "geometry/coordinate.h"

namespace kavit::editor {

namespace {

using edges_t = std::span<const edge_t>;

constexpr int HALF_CIRCLE = FULL_CIRCLE / 2;

point_t operator+(point_t p, point_t by) {
  return {p.x + by.x, p.y + by.y};
}

// From the current point, which is the edge's start.
void drawEdge(const edge_t& edge, point_t offset = {}) {
  if (edge.isCircle()) {
    const circle_t circle = circleFromSegment(edge);
    dspMove(circle.centre + offset);
    return dspCircle(circle.radius);
  }
  // Equal ends leave no chord from which a centre could be found, so such an edge is drawn as a
  // line.
  if (edge.isArc() && edge.start != edge.end) {
    const real_point_t centre = arcCentre(edge.start + offset, edge.end + offset, edge.blg);
    // An arc that is all but straight has its centre beyond the coordinates.
    if (std::max(std::abs(centre.x), std::abs(centre.y)) < MAXCOORD)
      return dspAArc(centre, edge.end + offset, edge.blg < 0 ? DSP_CLOCKWISE : DSP_ANTICLOCKWISE);
  }
  // Lines come here, and also arcs whose centre is out of range; those are drawn as their chord.
  dspDraw(edge.end + offset);
}

void drawWideEdge(const edge_t& edge, coord_t width, point_t offset = {}) {
  dspWidth(width);
  dspMove(edge.start + offset);
  drawEdge(edge, offset);
}

void drawOutline(edges_t outline) {
  if (!outline.empty()) dspMove(outline.front().start);
  for (const edge_t& edge : outline) drawEdge(edge);
}

void addContour(edges_t outline, point_t offset = {}) {
  point_t first;
  const edge_t* before = nullptr;
  for (const edge_t& edge : outline) {
    // A contour begins with the first edge, and again where the edge before has come back to the
    // contour's start and this one starts elsewhere. With edges A-B, B-C, C-A, D-E, the second
    // fill contour begins at D.
    if (!before ||
        (before->end == first && edge.start != first)) {  // several closed ones may follow each other
      dspSFill((edge.isCircle() ? circleFromSegment(edge).centre : edge.start) + offset);
      first = edge.start;
    }
    drawEdge(edge, offset);
    before = &edge;
  }
}

// Opposite corners must differ in both x and y, which rules out four edges that run back and forth
// along one line.
bool isRectangle(edges_t shape) {
  return shape.size() == 4 &&
         std::ranges::all_of(shape,
                             [](const edge_t& edge) {
                               return edge.isLine() &&
                                      (edge.start.x == edge.end.x || edge.start.y == edge.end.y);
                             }) &&
         shape[0].start.x != shape[2].start.x && shape[0].start.y != shape[2].start.y;
}

// A finger, two half circles outside the ends of a rectangle, is a wide line at whatever angle it lies.
bool drawAsFinger(edges_t shape, point_t offset) {
  constexpr coord_t ROUNDING = 2;
  if (shape.size() != 4) return false;
  // Half circles and lines must alternate, so the first half circle is at 0 or 1 and its partner
  // two further on. If shape[0] is a line, the lines are at 0 and 2 and the half circles at 1 and
  // 3.
  const size_t first = shape[0].isLine() ? 1 : 0;
  const edge_t &one = shape[first], &other = shape[first + 2];
  if (!shape[1 - first].isLine() || !shape[3 - first].isLine() || std::abs(one.blg) != HALF_CIRCLE ||
      other.blg != one.blg)
    return false;
  const coord_t width = pointDistance(one.start, one.end);
  // The other half circle must lie on the side of the chord away from the bulge, which is so when
  // both signs agree. Half circles that cut into the rectangle would be covered by a wide line.
  const bool bulgesOut = (crossProduct(one.start, one.end, other.start) > 0) == (one.blg > 0);
  if (!bulgesOut || std::abs(pointDistance(other.start, other.end) - width) > ROUNDING ||
      std::abs(pointDistance(one.start, other.start) - pointDistance(one.end, other.end)) > ROUNDING)
    return false;
  // The midpoints of the chords are the centres of the half circles, so a line of this width with
  // round ends covers the same shape.
  drawWideEdge({segmentMidpoint(one.start, one.end), segmentMidpoint(other.start, other.end)}, width, offset);
  return true;
}

// Goes from the special to the general: finger, disk, box, then polygon. The choice matters while
// an oversize is set, because only the polygon needs drawGrownEdge to grow.
void drawShapeOutline(edges_t shape, point_t offset = {}) {
  if (shape.empty() || drawAsFinger(shape, offset)) return;
  dspWidth(0);
  if (shape.size() == 1 && shape[0].isCircle()) {
    const circle_t circle = circleFromSegment(shape[0]);
    dspCfill(circle.centre + offset, circle.radius);
  } else if (isRectangle(shape)) {
    const box_t box = edgesBox(shape);
    dspRfill(box.ll + offset, box.ur + offset);
  } else {
    addContour(shape, offset);
    dspEFill();
  }
}

void drawFilledArea(const area_item_t& area) {
  for (size_t i = 0; i < area.outline.size(); ++i) {
    const outline_t& outline = area.outline[i];
    if (outline.empty() || area.holes.empty()) {
      drawShapeOutline(outline);
      continue;
    }
    // A hole must join the fill of the outline around it, so with several outlines its first point
    // decides where it belongs. The entries of runs go with those of outline by index.
    const indexed_outline_t around{outline, area.runs[i]};
    dspWidth(0);
    addContour(outline);
    for (const outline_t& hole : area.holes)
      if (!hole.empty() && (area.outline.size() == 1 || around.holds(hole.front().start))) addContour(hole);
    dspEFill();
  }
}

void drawCross(point_t centre, coord_t reach) {
  for (const coord_t rise : {reach, -reach}) {
    dspMove(centre + point_t{-reach, -rise});
    dspDraw(centre + point_t{reach, rise});
  }
}

}  // namespace

// By the rules a short wide track between narrow ones has no copper of its own. It is seen as narrow as they
// are, for nothing is open there.
drawn_track_t drawnTrack(const item_t& item) {
  const track_item_t& track = asTrack(item);
  // A track that keeps some copper is drawn at full width along its shortened edge. Otherwise the
  // whole edge is kept and the width reduced: 300 wide with end backoffs of 100 and 80 becomes 300
  // - 2 * 100 = 100.
  if (const std::optional<edge_t> edge = trackBackoff(track)) return {*edge, track.width};
  const coord_t covered =
      std::max(endBackoff(track, track.start.first()), endBackoff(track, track.end.first()));
  return {track.edge, track.width - 2 * covered};
}

void drawObjectPart(const item_part_t& part) {
  const item_t& item = *part.item;
  if (isTrack(item.kind)) {
    const drawn_track_t track = drawnTrack(item);
    drawWideEdge(track.edge, track.width);
  } else if (isPadKind(item.kind)) {
    // Tested before isArea: both kinds are read through asArea, but a boundary must not be filled.
    drawShapeOutline(part.shape->outline, asPad(item).position);
  } else if (isBoundary(item.kind)) {
    dspWidth(0);
    for (const shape_list_t* outlines : {&asArea(item).outline, &asArea(item).holes})
      for (const outline_t& outline : *outlines) drawOutline(outline);
  } else if (isArea(item.kind)) {
    drawFilledArea(asArea(item));
  }
}

void drawGrownEdge(const item_part_t& part) {
  constexpr coord_t NARROWEST_TO_GROW = 2;
  // Traces the edges as lines, which do grow with the oversize, and so adds the rim that a filled
  // polygon lacks. Tracks need nothing here, being lines already.
  const auto follow = [](edges_t outline, point_t offset = {}) {
    for (const edge_t& edge : outline) drawWideEdge(edge, NARROWEST_TO_GROW, offset);
  };
  const item_t& item = *part.item;
  if (isPadKind(item.kind)) {
    follow(part.shape->outline, asPad(item).position);
  } else if (isArea(item.kind)) {
    for (const shape_list_t* outlines : {&asArea(item).outline, &asArea(item).holes})
      for (const outline_t& outline : *outlines) follow(outline);
  }
}

box_t drawnBoxOf(const item_t& item) {
  if (item.kind == item_kind_t::connection) {
    const line_t line = itemEndPoints(item);
    return boxOfTwoPoints(line.start, line.end);
  }
  box_t box = item.box;
  if (isArea(item.kind)) {
    box = outlinesBox(asArea(item).outline);
    // Edges of holes are drawn too, so they count even where they reach past the outline.
    for (const outline_t& hole : asArea(item).holes) extendBoxByBox(edgesBox(hole), box);
  } else if (isPadKind(item.kind)) {
    forEachDrawnPart(item, [&](const item_part_t& part) { extendBoxByBox(part.box, box); });
  }
  return box;
}

// Always the same way round, since a line and its reverse differ in some pixels.
void drawConnectionLine(line_t line, coord_t pixel, coord_t markerSize) {
  // The end with the smaller x comes first, and with equal x the one with the smaller y: (9,1) to
  // (3,4) is drawn from (3,4).
  if (std::pair(line.end.x, line.end.y) < std::pair(line.start.x, line.start.y))
    std::swap(line.start, line.end);
  if (pointDistance(line.start, line.end) < pixel) return drawCrossedSquare(line.start, markerSize);
  dspMove(line.start);
  dspDraw(line.end);
}

void drawCrossedSquare(point_t centre, coord_t size) {
  dspARect(centre + point_t{-size, -size}, centre + point_t{size, size});
  drawCross(centre, size);
}

void drawCrossedCircle(point_t centre, coord_t radius) {
  dspMove(centre);
  dspCircle(radius);
  // The arms are diagonal, so dividing by the root of two ends them on the circle: radius 100
  // gives a reach of 70 in x and y.
  drawCross(centre, static_cast<coord_t>(radius / std::numbers::sqrt2));
}

coord_t markerSizeFor(const box_t& view) {
  constexpr int64_t MARKERS_ACROSS = 50, LARGEST = 100'000;
  // A view 1,000,000 wide gives markers of 20,000. One only 40 wide would give 0, which is raised
  // to 1.
  return static_cast<coord_t>(
      std::clamp<int64_t>((int64_t{view.ur.x} - view.ll.x) / MARKERS_ACROSS, 1, LARGEST));
}

dashed_lines_t::dashed_lines_t() {
  constexpr auto DASHES = static_cast<style_t>(0xC3C3C3C3);
  dspStyle(DASHES, 0);
}

// Goes back to solid lines, not to the style set before, so one of these must not live inside
// another.
dashed_lines_t::~dashed_lines_t() {
  dspStyle(DSP_SOLID_LINE, 0);
}

}  // namespace kavit::editor
