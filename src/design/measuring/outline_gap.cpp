/*
 * Measures how near tracks and outlines come to each other and whether they overlap. For each pair
 * of outlines the nearest edges are found first, then holes are taken into account, and isWorse
 * keeps the gap that matters most. While this goes on, the distance of a shape inside another is
 * that to the border and not negative; only trackOutlinesGap and outlinesGap turn it negative at
 * their end. Edges that cheap bounds show to be too far away are never measured exactly.
 */
#include "design/measuring/outline_gap.h"

#include <algorithm>

#include "geometry/intersect.h"

namespace kavit {

namespace {

using enum overlap_t;

edge_t moved(const edge_t& edge, point_t by) {
  return {{edge.start.x + by.x, edge.start.y + by.y}, {edge.end.x + by.x, edge.end.y + by.y}, edge.blg};
}

box_t moved(const box_t& box, point_t by) {
  return {{box.ll.x + by.x, box.ll.y + by.y}, {box.ur.x + by.x, box.ur.y + by.y}};
}

point_t opposite(point_t p) {
  return {-p.x, -p.y};
}

// A single line or arc encloses nothing, so one edge counts only when it is a full circle.
bool isClosed(std::span<const edge_t> outline) {
  return outline.size() > 1 || (outline.size() == 1 && outline[0].isCircle());
}

// --- Which of two equally near edges is named ---

bool risesToTheRight(const edge_t& edge) {
  // For a slanted edge the direction does not matter: from (0,0) to (5,5) and back again both give
  // true.
  const bool up = edge.start.y < edge.end.y;
  return edge.start.x < edge.end.x ? up : !up;
}

// Breaks ties between equal distances. For any other value of corner nothing is preferred, and the
// edge found first stays.
bool preferred(int corner, const edge_t& edge) {
  if (corner == 3 || corner == 12) return risesToTheRight(edge);
  if (corner == 6 || corner == 9) return !risesToTheRight(edge);
  return false;
}

// --- Edges that are certainly too far away to matter ---

// Where an edge lies, without square roots: at most `reach` away from the box of its ends.
struct edge_extent_t {
  box_t ends;
  int64_t reach = 0;

  explicit edge_extent_t(const box_t& box) : ends(box) {}
  explicit edge_extent_t(const edge_t& edge) : ends(boxOfTwoPoints(edge.start, edge.end)) {
    if (edge.isLine()) return;
    // The sum of both sides is never less than the true chord, and an arc of up to half a circle
    // bulges by at most half its chord. Ends at (0,0) and (6,8) give 14 and a reach of 9, where 5
    // would do. The 2 makes up for rounding. A longer arc gets a reach so large that it is not
    // skipped.
    const int64_t chord = int64_t{ends.ur.x} - ends.ll.x + ends.ur.y - ends.ll.y;
    const bool atMostHalfCircle = edge.isCircle() || std::abs(edge.blg) <= FULL_CIRCLE / 2;
    reach = atMostHalfCircle ? chord / 2 + 2 : int64_t{4} * MAXCOORD;
  }
};

// Rounded distances come out at most this much smaller than the extents say.
constexpr int64_t ROUNDING = 2;

bool isBeyond(const edge_extent_t& a, const edge_extent_t& b, int64_t distance) {
  // The gap between the boxes along x, negative where they overlap. The larger of dx and dy is
  // never more than the true distance: 30 and 40 count as 40 where the distance is 50. So an edge
  // may be measured needlessly, but none that matters is skipped.
  const int64_t dx = std::max(int64_t{a.ends.ll.x} - b.ends.ur.x, int64_t{b.ends.ll.x} - a.ends.ur.x);
  const int64_t dy = std::max(int64_t{a.ends.ll.y} - b.ends.ur.y, int64_t{b.ends.ll.y} - a.ends.ur.y);
  return std::max(dx, dy) - a.reach - b.reach > distance + ROUNDING;
}

// --- One outline ---

// A track and an outline. Inside means that the track starts within the outline; the distance is that to the
// outline then, not yet negative.
outline_gap_t edgeOutlineSeparation(const edge_t& track, coord_t width, const indexed_outline_t& outline,
                                    int corner, coord_t enough) {
  const coord_t half = width / 2;
  const edge_extent_t extent(track);
  const bool lastWins = preferred(corner, track);
  outline_gap_t best;
  const auto isAway = [&](const auto& edges) {
    // The limit shrinks with each better edge. Half the width is added because the extents are
    // those of the centre line. The same test serves the box of a run and a single edge.
    return isBeyond(extent, edge_extent_t(edges), int64_t{half} + std::min(best.distance, enough));
  };
  outline.visit(isAway, [&](const edge_t& edge) {
    if (isAway(edge)) return;
    const edge_distance_t lines = centreLineDistance(track, edge);
    const coord_t distance = lines.distance - half;
    if (distance < best.distance || (distance == best.distance && lastWins))
      best = {distance, apart, track, edge, lines, width, 0};
  });
  // Has to be tested first. Only when the track does not cut the border does its starting point
  // speak for all of it.
  if (best.distance < 0)
    best.overlap = crossing;
  else if (isClosed(outline.edges) && outline.holds(track.start))
    best.overlap = firstInside;
  return best;
}

struct placed_outline_t {
  indexed_outline_t outline;
  point_t position;

  std::span<const edge_t> edges() const { return outline.edges; }
  // The outline is stored without its position, so the point is shifted back instead. An open
  // outline holds no point.
  bool holds(point_t p) const {
    return isClosed(edges()) && outline.holds({p.x - position.x, p.y - position.y});
  }
  // Needs at least one edge. outlineOutlineSeparation returns early for outlines without any.
  point_t firstPoint() const { return moved(edges()[0], position).start; }
  box_t box() const {
    box_t box;
    for (const box_t& run : outline.runs) extendBoxByBox(run, box);
    return moved(outline.runs.empty() ? edgesBox(edges()) : box, position);
  }
};

// How the points of an outline lie to another one.
struct side_count_t {
  bool inside = false, outside = false;
  bool both() const { return inside && outside; }
};
side_count_t pointsWithin(const placed_outline_t& outline, const placed_outline_t& other) {
  side_count_t count;
  for (const edge_t& edge : outline.edges()) {
    const auto [start, end, blg] = moved(edge, outline.position);
    // The middle of the chord, also for an arc. The shift rounds down for negative sums, too: -3
    // gives -2.
    const point_t middle{(start.x + end.x) >> 1, (start.y + end.y) >> 1};
    for (point_t p : {start, end, middle}) (other.holds(p) ? count.inside : count.outside) = true;
  }
  return count;
}

// Of two outlines that touch somewhere.
overlap_t overlapOfTouching(const placed_outline_t& a, const placed_outline_t& b) {
  const side_count_t ofA = pointsWithin(a, b), ofB = pointsWithin(b, a);
  // Points on both sides of the other outline prove a crossing. The pairs of edges below are
  // compared only when the points have not settled it.
  if (ofA.both() || ofB.both()) return crossing;
  for (const edge_t& first : a.edges())
    for (const edge_t& second : b.edges())
      if (intersectEdges(moved(first, a.position), moved(second, b.position)).count == 2) return crossing;
  // By now each outline lies wholly on one side. If just one is inside, it lies within the other
  // and touches its border; otherwise the two merely touch and count as apart.
  if (ofA.inside != ofB.inside) return ofA.inside ? firstInside : secondInside;
  return apart;
}

outline_gap_t outlineOutlineSeparation(const placed_outline_t& a, const placed_outline_t& b, int corner,
                                       coord_t enough) {
  outline_gap_t best;
  if (a.edges().empty() || b.edges().empty()) return best;
  const auto isBeyondBest = [&](const edge_extent_t& one, const edge_extent_t& other) {
    return isBeyond(one, other, std::min(best.distance, enough));
  };
  // Only the test of a's runs uses the box of b, so it is not worked out when a has none.
  const edge_extent_t wholeB(a.outline.runs.empty() ? box_t{} : b.box());
  const auto isAwayFromB = [&](const box_t& run) {
    return isBeyondBest(edge_extent_t(moved(run, a.position)), wholeB);
  };
  a.outline.visit(isAwayFromB, [&](const edge_t& edgeA) {
    const edge_t first = moved(edgeA, a.position);
    const edge_extent_t extent(first);
    const auto isAway = [&](const box_t& run) {
      return isBeyondBest(extent, edge_extent_t(moved(run, b.position)));
    };
    b.outline.visit(isAway, [&](const edge_t& edgeB) {
      const edge_t second = moved(edgeB, b.position);
      if (isBeyondBest(extent, edge_extent_t(second))) return;
      const edge_distance_t lines = centreLineDistance(first, second);
      if (lines.distance < best.distance) {
        best = {lines.distance, apart, first, second, lines, 0, 0};
      } else if (lines.distance == best.distance && preferred(corner, second)) {
        best.second = second;
        best.lines = lines;
        if (preferred(corner, first)) best.first = first;
      }
    });
  });
  // Only outlines that touch need the costly comparison. Where the borders do not meet, a single
  // point tells on which side the whole outline lies.
  if (best.distance == 0)
    best.overlap = overlapOfTouching(a, b);
  else if (b.holds(a.firstPoint()))
    best.overlap = firstInside;
  else if (a.holds(b.firstPoint()))
    best.overlap = secondInside;
  return best;
}

// --- Several outlines with holes ---

// Copper on copper counts more than copper beside copper, however near that is.
bool isWorse(const outline_gap_t& gap, const outline_gap_t& than) {
  // The kind of overlap goes before the distance: a shape inside with 50 to the border is worse
  // than one apart by 1.
  const auto rank = [](overlap_t overlap) { return overlap == crossing ? 2 : (overlap == apart ? 0 : 1); };
  if (rank(gap.overlap) != rank(than.overlap)) return rank(gap.overlap) > rank(than.overlap);
  return gap.distance < than.distance;
}

// `gap` is that of a shape inside an outline with holes. Measures the shape against each hole: in a hole it
// is apart from the copper, elsewhere the border of a hole may be the nearer one.
template <class Measure>
outline_gap_t gapAmongHoles(const outline_gap_t& gap, const placed_outlines_t& shape, Measure&& measure) {
  outline_gap_t nearest = gap;
  for (size_t i = 0; i < shape.holes.size(); ++i) {
    outline_gap_t toHole = measure(shape.hole(i));
    if (toHole.overlap == crossing) return toHole;
    // The same overlap as with the outline means that the shape lies within this hole. It is clear
    // of the copper then, and its distance is that to the border of the hole.
    if (toHole.overlap == gap.overlap) {
      toHole.overlap = apart;
      return toHole;
    }
    if (toHole.distance < nearest.distance) nearest = toHole;
  }
  // The nearest border may be that of a hole, but the shape is still on copper. With 20 to the
  // outline and 5 to a hole the result is 5, still inside.
  nearest.overlap = gap.overlap;
  return nearest;
}

// What lies inside is never clear, not even where it touches the border from within.
coord_t distanceInside(coord_t toBorder) {
  // 20 becomes -20, and 0 becomes -1.
  return std::min(-toBorder, -1);
}

}  // namespace

point_t outline_gap_t::middle() const {
  if (lines.distance == 0) return lines.first;
  const coord_t gap = (lines.distance - (widthFrom + widthTo) / 2) / 2;
  if (gap <= 0) return midPoint(lines.first, lines.second);
  return pointTowards(lines.first, lines.second, gap + widthFrom / 2);
}

outline_gap_t edgeEdgeSeparation(const edge_t& first, coord_t widthFirst, const edge_t& second,
                                 coord_t widthSecond) {
  const edge_distance_t lines = centreLineDistance(first, second);
  // The widths are added before halving, which loses less: 3 and 3 give 3, while halved singly
  // they would give 2. Sides that just touch have distance 0 and count as apart.
  const coord_t distance = lines.distance - (widthFirst + widthSecond) / 2;
  return {distance, distance < 0 ? crossing : apart, first, second, lines, widthFirst, widthSecond};
}

outline_gap_t trackOutlinesGap(const edge_t& track, coord_t width, const placed_outlines_t& other, int corner,
                               coord_t enough) {
  // Moves the track into the outline's own coordinates, so that the outline can be used as it is
  // stored. The edges and points of the result are moved back at the end.
  const edge_t line = moved(track, opposite(other.position));
  const auto measure = [&](const indexed_outline_t& outline) {
    return edgeOutlineSeparation(line, width, outline, corner, enough);
  };
  outline_gap_t best;
  for (size_t i = 0; i < other.outlines.size(); ++i) {
    outline_gap_t gap = measure(other.outline(i));
    // Outlines with an index below islands are not tested against the holes: a track inside one of
    // them is on copper even if a hole surrounds it.
    if (gap.overlap == firstInside && i >= other.islands) gap = gapAmongHoles(gap, other, measure);
    if (isWorse(gap, best)) best = gap;
  }
  if (best.overlap == firstInside) best.distance = distanceInside(best.distance);
  best.first = moved(best.first, other.position);
  best.second = moved(best.second, other.position);
  const edge_t nearest = moved(lineSegment(best.lines.first, best.lines.second), other.position);
  best.lines.first = nearest.start;
  best.lines.second = nearest.end;
  return best;
}

outline_gap_t outlinesGap(const placed_outlines_t& first, const placed_outlines_t& second, int corner,
                          coord_t enough) {
  outline_gap_t best;
  for (size_t i = 0; i < first.outlines.size(); ++i) {
    const placed_outline_t a{first.outline(i), first.position};
    for (size_t k = 0; k < second.outlines.size(); ++k) {
      const placed_outline_t b{second.outline(k), second.position};
      outline_gap_t gap = outlineOutlineSeparation(a, b, corner, enough);
      if (gap.overlap == firstInside && k >= second.islands)
        gap = gapAmongHoles(gap, second, [&](const indexed_outline_t& hole) {
          return outlineOutlineSeparation(a, {hole, second.position}, corner, enough);
        });
      else if (gap.overlap == secondInside && i >= first.islands)
        gap = gapAmongHoles(gap, first, [&](const indexed_outline_t& hole) {
          // The hole takes the place of the first outline and the order of arguments stays, so
          // secondInside means the same in both results and gapAmongHoles can compare them.
          return outlineOutlineSeparation({hole, first.position}, b, corner, enough);
        });
      if (isWorse(gap, best)) best = gap;
      if (best.overlap == crossing) {
        // Nothing ranks above a crossing, so the search ends here. Outlines have no width and
        // their distance would be 0, hence the fixed -1.
        best.distance = -1;
        return best;
      }
    }
  }
  if (best.overlap != apart) best.distance = distanceInside(best.distance);
  return best;
}

}  // namespace kavit
