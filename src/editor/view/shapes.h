// The shapes of items as calls of the display package, in whatever colour is set. They go to the screen or
// into the segment that is open.
#pragma once

#include "design/items/item_geometry.h"

namespace kavit::editor {

// Calls visit(const item_part_t&) for each record that is drawn on a layer of its own: the shapes of a pad or
// via, and anything else as a whole.
template <class Visitor>
void forEachDrawnPart(const item_t& item, Visitor&& visit) {
  if (!isPadKind(item.kind)) return visit(item);
  forEachShapePart(item, [&](const item_part_t& part) {
    visit(part);
    return false;
  });
}

struct drawn_track_t {
  edge_t edge;
  coord_t width = 0;
  bool operator==(const drawn_track_t&) const = default;
};
drawn_track_t drawnTrack(const item_t& item);

// Of a track, pad, via or area.
void drawObjectPart(const item_part_t& part);
// While an oversize is set, boxes, disks and lines grow by it, but polygons do not. This grows any shape.
void drawGrownEdge(const item_part_t& part);
// What that covers. The box of an outline or a plane is that of its edges, not of what it keeps out.
box_t drawnBoxOf(const item_t& item);

// Thin figures, in the line width that is set. A connection that is shorter than a pixel is a crossed square.
void drawConnectionLine(line_t line, coord_t pixel, coord_t markerSize);
void drawCrossedSquare(point_t centre, coord_t size);
void drawCrossedCircle(point_t centre, coord_t radius);
coord_t markerSizeFor(const box_t& view);

// For as long as it lives, lines are dashed.
class dashed_lines_t {
 public:
  dashed_lines_t();
  dashed_lines_t(const dashed_lines_t&) = delete;
  dashed_lines_t& operator=(const dashed_lines_t&) = delete;
  ~dashed_lines_t();
};

}  // namespace kavit::editor
