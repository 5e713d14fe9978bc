/*
 * Cuts overlapping shapes apart and joins what is left of their borders anew. The constructor of
 * separation_t notes on each edge where another shape meets it and marks both shapes as touched.
 * After that result() splits the edges of touched shapes at these cuts, keeps the pieces with
 * solid on just one side and chains them to closed outlines, whose sense of rotation tells solid
 * from hole. Untouched shapes are sorted as a whole by testing a single point. If the chains do
 * not close, the shapes are returned as they came.
 */
#include "geometry/separate_shapes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <span>
#include <utility>

#include "geometry/edge.h"
#include "geometry/intersect.h"
#include "geometry/near_boxes.h"
#include "geometry/nearest_point.h"
#include "geometry/point_in_outline.h"

namespace kavit {

namespace {

// Edges this near to each other count as one, since crossings are rounded.
constexpr coord_t SAME = 4;
constexpr coord_t BESIDE = SAME + 2;        // from the middle of an edge to what lies on either side
constexpr coord_t LARGEST_GAP = 10 * SAME;  // between pieces that follow each other
constexpr coord_t SLIVER = 25 * SAME;       // smaller shapes are left out

// Without the margin, edges that come within SAME but do not overlap could be ruled out by their
// boxes.
box_t grownBox(std::span<const edge_t> edges) {
  const box_t box = edgesBox(edges);
  return {{box.ll.x - SAME, box.ll.y - SAME}, {box.ur.x + SAME, box.ur.y + SAME}};
}

struct cut_edge_t {
  edge_t edge;
  // Computed from the member before it, so edge has to stay declared first.
  box_t box = grownBox({&edge, 1});
  std::vector<point_t> cuts = {};  // where edges of other shapes meet it
};

struct drawn_shape_t {
  const outline_t& drawn;
  bool isHole;
  box_t box = grownBox(drawn);
  bool touched = false;  // by another shape
  std::vector<cut_edge_t> edges = {};

  drawn_shape_t(const outline_t& outline, bool hole) : drawn(outline), isHole(hole) {
    // A circle's two points lie opposite each other, so two half circles replace it, which can be
    // ordered and cut like arcs. Both run counter-clockwise even if the circle did not;
    // addIfBorder finds the solid side by itself.
    constexpr int16_t HALF_CIRCLE = FULL_CIRCLE / 2;
    for (const edge_t& edge : drawn) {
      if (!edge.isCircle()) {
        edges.push_back({edge});
        continue;
      }
      edges.push_back({{edge.start, edge.end, HALF_CIRCLE}});
      edges.push_back({{edge.end, edge.start, HALF_CIRCLE}});
    }
  }

  // A hole takes its edges, too.
  bool holds(point_t p) const {
    if (!pointInBox(p, box)) return false;
    outline_crossings_t crossings(p);
    for (const edge_t& edge : drawn) crossings.add(edge);
    return crossings.inside() || (isHole && crossings.onOutline());
  }
};

// How far p lies along the edge, in units that only serve to sort.
double placeAlong(const edge_t& edge, point_t p) {
  if (edge.isLine()) return pointDistanceD(edge.start, p);
  const arc_t arc = arcFromSegment(edge);
  const auto angleOf = [&](point_t at) { return std::atan2(at.y - arc.centre.y, at.x - arc.centre.x); };
  // turn lies between -2 pi and 2 pi, and two whole turns on top keep fmod's argument positive. On
  // a counter-clockwise arc from 170 degrees, a point at -170 gives -340 + 720 = 380, thus 20.
  const double turn = angleOf(p) - angleOf(arc.start), whole = 2 * std::numbers::pi;
  return std::fmod((arc.clockwise ? -turn : turn) + 2 * whole, whole);
}

struct piece_t {
  edge_t edge;
  point_t middle;  // on the whole edge: the bulge of a short piece is not as exact
};

piece_t pieceBetween(const edge_t& edge, point_t from, point_t to) {
  if (edge.isLine()) return {{from, to}, midPoint(from, to)};
  arc_t arc = arcFromSegment(edge);
  arc.start = from;
  arc.end = to;
  return {edgeOfArc(arc), arcMidpoint(arc)};
}

// The pieces of borders, with the solid on their left, until they are joined to outlines.
class border_pieces_t {
 public:
  bool empty() const { return pieces_.empty(); }

  // Shapes may share a piece of their borders.
  void add(const edge_t& piece) {
    const bool isKnown =
        nearest(piece.start, SAME, [&](const edge_t& other) {
          return pointDistance(other.end, piece.end) <= SAME && std::abs(other.blg - piece.blg) <= 1;
        }) != pieces_.end();
    if (!isKnown) pieces_.emplace(piece.start.x, piece);
  }

  // Nothing when it does not close; slivers need not, for their shortest pieces are missing.
  std::optional<outline_t> takeOutline() {
    // Needs at least one piece. Each call takes out the pieces it uses, even for a chain it gives
    // up, so repeated calls come to an end.
    outline_t outline{pieces_.begin()->second};
    pieces_.erase(pieces_.begin());
    const point_t start = outline.front().start;
    while (pointDistance(outline.back().end, start) > LARGEST_GAP) {
      const point_t end = outline.back().end;
      const auto next = nearest(end, LARGEST_GAP, [](const edge_t&) { return true; });
      if (next == pieces_.end()) {
        // A dead end. A chain more than 100 units wide or high spoils the whole result; a smaller
        // one is dropped by returning an empty outline.
        const box_t box = edgesBox(outline);
        if (std::max(box.ur.x - box.ll.x, box.ur.y - box.ll.y) > SLIVER) return std::nullopt;
        return outline_t{};
      }
      outline.push_back({end, next->second.end, next->second.blg});
      pieces_.erase(next);
    }
    outline.back().end = start;
    return outline;
  }

 private:
  using by_start_t = std::multimap<coord_t, edge_t>;

  // The map is ordered by the x of the starts, which narrows the search. A start exactly at reach
  // still counts: for reach 4 its squared distance of 16 equals least while best is unset.
  template <class Accept>
  by_start_t::iterator nearest(point_t start, coord_t reach, Accept&& accept) {
    auto best = pieces_.end();
    int64_t least = int64_t{reach} * reach;
    for (auto at = pieces_.lower_bound(start.x - reach); at != pieces_.upper_bound(start.x + reach); ++at)
      if (const int64_t distance = squaredDistance(at->second.start, start);
          (distance < least || (distance == least && best == pieces_.end())) && accept(at->second)) {
        least = distance;
        best = at;
      }
    return best;
  }

  by_start_t pieces_;
};

// Of nested shapes around p the innermost, or null if there is none. The pointer leads into the
// list and must not be used once the list grows.
outline_t* smallestAround(point_t p, shape_list_t& shapes) {
  outline_t* smallest = nullptr;
  for (outline_t& shape : shapes)
    if (pointInsideEdges(p, shape) && (!smallest || boxStrictlyInside(edgesBox(shape), edgesBox(*smallest))))
      smallest = &shape;
  return smallest;
}

class separation_t {
 public:
  separation_t(const shape_list_t& outlines, const shape_list_t& holes) {
    // Outlines go in before holes, which result() relies on. Empty ones are left out because it
    // reads their first edge.
    for (const shape_list_t* shapes : {&outlines, &holes})
      for (const outline_t& shape : *shapes)
        if (!shape.empty()) shapes_.emplace_back(shape, shapes == &holes);
    std::vector<box_t> boxes;
    for (const drawn_shape_t& shape : shapes_) boxes.push_back(shape.box);
    near_boxes_t(boxes, boxes, [&](size_t first, size_t second) {
      if (first < second) cut(shapes_[first], shapes_[second]);
    }).visitAll();
  }

  // Nothing when the pieces do not make closed outlines.
  std::optional<separate_shapes_t> result() {
    separate_shapes_t separate;
    shape_list_t islands;
    for (border_pieces_t pieces = borderPieces(); !pieces.empty();) {
      const std::optional<outline_t> closed = pieces.takeOutline();
      if (!closed) return std::nullopt;
      // With solid on the left, a clockwise chain runs around a gap and is a hole. Chains of one
      // edge or none are dropped.
      if (closed->size() > 1) (edgesOrientation(*closed) < 0 ? separate.holes : islands).push_back(*closed);
    }
    // An island in a new hole is appended to that hole's edges, so one entry may consist of
    // several closed loops.
    for (const outline_t& island : islands) {
      outline_t* around = smallestAround(island.front().start, separate.holes);
      if (around)
        around->insert(around->end(), island.begin(), island.end());
      else
        separate.outlines.push_back(island);
    }
    // No other border meets an untouched shape's, so its first point answers for all of it.
    // Outlines precede holes in shapes_, so the islands are complete when a hole looks for the one
    // around it. Holes that lie neither in solid nor in an island are dropped.
    for (const drawn_shape_t& shape : shapes_) {
      if (shape.touched) continue;
      const point_t start = shape.drawn.front().start;
      if (isSolid(start, &shape))
        (shape.isHole ? separate.holes : separate.outlines).push_back(shape.drawn);
      else if (!shape.isHole && isInOutline(start, shape))
        separate.islands.push_back(shape.drawn);
      else if (outline_t* island = smallestAround(start, separate.islands); island && shape.isHole)
        island->insert(island->end(), shape.drawn.begin(), shape.drawn.end());
    }
    return separate;
  }

 private:
  static void cut(drawn_shape_t& first, drawn_shape_t& second) {
    std::vector<cut_edge_t*> near;
    for (cut_edge_t& edge : second.edges)
      if (boxesOverlap(edge.box, first.box)) near.push_back(&edge);
    if (near.empty()) return;
    for (cut_edge_t& edge : first.edges)
      if (boxesOverlap(edge.box, second.box))
        for (cut_edge_t* other : near)
          if (boxesOverlap(edge.box, other->box) && cut(edge, *other)) first.touched = second.touched = true;
  }

  static bool cut(cut_edge_t& a, cut_edge_t& b) {
    const size_t before = a.cuts.size() + b.cuts.size();
    // Ends resting on the other edge cut it, which covers edges lying on top of each other: of two
    // on one line, from 0 to 100 and from 60 to 200, the first is cut at 60 and the second at 100.
    for (const auto& [edge, other] : {std::pair{&a, &b}, {&b, &a}})
      for (const point_t end : {other->edge.start, other->edge.end})
        if (pointEdgeDistance(end, edge->edge) <= SAME) edge->cuts.push_back(end);
    const intersection_t meeting = intersectEdges(a.edge, b.edge);
    for (int i = 0; i < meeting.count; ++i)
      for (cut_edge_t* edge : {&a, &b}) edge->cuts.push_back(meeting.points[static_cast<size_t>(i)]);
    return a.cuts.size() + b.cuts.size() > before;
  }

  // Whether the point lies in an outline and in no hole, but for one. The border of an outline belongs to it.
  bool isSolid(point_t p, const drawn_shape_t* ignored = nullptr) const {
    // An ignored outline counts as holding the point, so for it the question is whether a hole
    // takes the point away.
    bool inOutline = ignored && !ignored->isHole;
    for (const drawn_shape_t& shape : shapes_) {
      if (&shape == ignored || (!shape.isHole && inOutline) || !shape.holds(p)) continue;
      if (shape.isHole) return false;
      inOutline = true;
    }
    return inOutline;
  }

  bool isInOutline(point_t p, const drawn_shape_t& own) const {
    return std::ranges::any_of(shapes_, [&](const drawn_shape_t& shape) {
      return &shape != &own && !shape.isHole && shape.holds(p);
    });
  }

  border_pieces_t borderPieces() {
    border_pieces_t pieces;
    for (drawn_shape_t& shape : shapes_)
      if (shape.touched)
        for (cut_edge_t& edge : shape.edges) addBorderPieces(edge, pieces);
    return pieces;
  }

  void addBorderPieces(cut_edge_t& cut, border_pieces_t& pieces) const {
    const edge_t& edge = cut.edge;
    std::erase_if(cut.cuts, [&](point_t p) {
      return std::min(pointDistance(p, edge.start), pointDistance(p, edge.end)) <= SAME;
    });
    std::ranges::sort(cut.cuts, {}, [&](point_t p) { return placeAlong(edge, p); });
    cut.cuts.push_back(edge.end);
    point_t from = edge.start;
    // from moves on when a piece is made, so skipped cuts leave no gap. With cuts at 30 and 32 on
    // a line from 0 to 100 the pieces are 0 to 30 and 30 to 100.
    for (const point_t to : cut.cuts) {
      if (pointDistance(from, to) <= SAME) continue;
      addIfBorder(pieceBetween(edge, from, to), pieces);
      from = to;
    }
  }

  void addIfBorder(const piece_t& piece, border_pieces_t& pieces) const {
    const auto& [edge, middle] = piece;
    const double length = pointDistanceD(edge.start, edge.end);
    // The normal to the chord, scaled to BESIDE; at the middle of an arc it is normal to the arc
    // as well. From (0, 0) to (100, 0) it is (0, 6). length is not 0, since addBorderPieces skips
    // pieces up to SAME.
    const point_t left{toCoord(BESIDE * (double(edge.start.y) - edge.end.y) / length),
                       toCoord(BESIDE * (double(edge.end.x) - edge.start.x) / length)};
    const bool solidLeft = isSolid({middle.x + left.x, middle.y + left.y});
    const bool solidRight = isSolid({middle.x - left.x, middle.y - left.y});
    // A piece with solid on both sides or on neither bounds nothing.
    if (solidLeft != solidRight) pieces.add(solidLeft ? edge : reverseEdge(edge));
  }

  std::vector<drawn_shape_t> shapes_;
};

}  // namespace

separate_shapes_t separateShapes(const shape_list_t& outlines, const shape_list_t& holes) {
  // Without holes the outlines are returned as they are, even where they overlap.
  if (!holes.empty())
    if (std::optional<separate_shapes_t> separate = separation_t(outlines, holes).result())
      return std::move(*separate);
  return {outlines, holes};
}

}  // namespace kavit
