/*
 * Cuts the rectangles of a cover along the borders of outlines and holes, then sorts the pieces.
 * Once no border runs through a piece, it lies wholly on one side of them all, so testing its
 * centre is enough to keep or drop it.
 */
#include "design/items/solid_boxes.h"

#include <algorithm>
#include <iterator>

#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/near_boxes.h"
#include "geometry/point_in_outline.h"
#include "geometry/rectangles_of_outline.h"

namespace kavit {

namespace {

constexpr coord_t BORDER_WIDTH = 2;  // takes in what is rounded
constexpr int SLIVERS_IN_STEP = 4;   // narrower pieces are not worth keeping

void addBorders(const shape_list_t& shapes, coord_t step, std::vector<box_t>& borders) {
  for (const outline_t& shape : shapes)
    for (const edge_t& edge : shape) {
      // Upright and level edges become boxes without thickness that cut exactly there. Others are
      // covered by a row of small boxes.
      if (edge.isLine() && (edge.start.x == edge.end.x || edge.start.y == edge.end.y))
        borders.push_back(edgeBoundingBox(edge));
      else
        std::ranges::copy(decomposeTrackPath({&edge, 1}, BORDER_WIDTH, step, MAX_OUTLINE_RECTS).rects,
                          std::back_inserter(borders));
    }
}

// Adds the pieces of the box that no border runs through.
void addPiecesBetween(const box_t& box, const std::vector<box_t>& borders, coord_t leastSide,
                      std::vector<box_t>& pieces) {
  std::vector<box_t> inside;
  std::ranges::copy_if(borders, std::back_inserter(inside),
                       [&](const box_t& border) { return boxesOverlapStrictly(border, box); });
  if (inside.empty()) return pieces.push_back(box);
  // Left and right rests take the full height, those below and above just the cut's width. Box
  // (0,0)-(100,100) with cut (40,30)-(60,50) leaves x 0 to 40, x 60 to 100, and between them y 0
  // to 30 and 50 to 100. No rest overlaps the cut, so the list shrinks and the recursion ends.
  const box_t& cut = inside[inside.size() / 2];
  const coord_t left = std::max(box.ll.x, cut.ll.x), right = std::min(box.ur.x, cut.ur.x);
  for (const box_t& rest :
       {box_t{box.ll, {left, box.ur.y}}, box_t{{right, box.ll.y}, box.ur},
        box_t{{left, box.ll.y}, {right, cut.ll.y}}, box_t{{left, cut.ur.y}, {right, box.ur.y}}})
    if (std::min(rest.ur.x - rest.ll.x, rest.ur.y - rest.ll.y) >= leastSide)
      addPiecesBetween(rest, inside, leastSide, pieces);
}

}  // namespace

std::vector<box_t> solidBoxes(const std::vector<box_t>& cover, const shape_list_t& outlines,
                              const shape_list_t& holes, coord_t step) {
  std::vector<box_t> borders, pieces;
  addBorders(outlines, step, borders);
  addBorders(holes, step, borders);
  std::vector<std::vector<box_t>> near(cover.size());
  near_boxes_t(cover, borders, [&](size_t box, size_t border) {
    near[box].push_back(borders[border]);
  }).visitAll();
  // A step of 100 drops rests narrower than 25. At least 1 is needed: it also drops empty and
  // inverted rests, which arise where a cut reaches past the box.
  for (size_t i = 0; i < cover.size(); ++i)
    addPiecesBetween(cover[i], near[i], std::max(step / SLIVERS_IN_STEP, 1), pieces);
  std::vector<box_t> holeBoxes;
  for (const outline_t& hole : holes) holeBoxes.push_back(edgesBox(hole));
  std::erase_if(pieces, [&](const box_t& piece) {
    const point_t centre = boxCentre(piece);
    for (size_t i = 0; i < holes.size(); ++i)
      if (pointInBox(centre, holeBoxes[i]) && pointInsideEdges(centre, holes[i])) return true;
    return std::ranges::none_of(outlines,
                                [&](const outline_t& shape) { return pointInsideEdges(centre, shape); });
  });
  return pieces;
}

}  // namespace kavit
