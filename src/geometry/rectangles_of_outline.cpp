/*
 * Covers outlines and tracks with rectangles by cutting a bounding box along the edges and keeping
 * the pieces whose centre is inside. Axis-parallel edges cut exactly; oblique and curved ones are
 * walked in steps, and the box of each chord goes straight to the result. An attempt that runs out
 * of capacity is thrown away and repeated with twice the step. If that fails as well, strips and
 * tracks fall back to one bounding box, while outlines with holes are split into windows that are
 * decomposed one by one.
 */
#include "geometry/rectangles_of_outline.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>

#include "geometry/coordinate.h"
#include "geometry/edge.h"
#include "geometry/point_in_outline.h"

namespace kavit {
namespace {

using std::numbers::pi;

// Of an outline with very many edges. More of them would only slow down whoever looks for obstacles.
constexpr size_t RECTS_FOR_EDGE = 8;

// What an odd number of closed outlines encloses, asked about many points.
struct closed_shape_t {
  // Only a view: the edges must outlive the shape. It is declared first because the two boxes
  // below are computed from it.
  std::span<const edge_t> edges;
  std::vector<box_t> boxes = edgeBoxes(edges);
  box_t box = edgesBox(edges);

  outline_crossings_t crossingsAt(point_t p) const {
    outline_crossings_t crossings(p);
    // A counter that was fed nothing reports neither inside nor on the outline, which is right for
    // a point beyond the box.
    if (!pointInBox(p, box)) return crossings;
    // An edge whose height range misses p.y cannot cross the scan line. Both limits are inclusive,
    // so that edges that only touch the line are still seen.
    for (size_t i = 0; i < edges.size(); ++i)
      if (boxes[i].ll.y <= p.y && p.y <= boxes[i].ur.y) crossings.add(edges[i]);
    return crossings;
  }
  bool holds(point_t p) const { return crossingsAt(p).inside(); }
  bool holdsOrTouches(point_t p) const {
    const outline_crossings_t crossings = crossingsAt(p);
    return crossings.inside() || crossings.onOutline();
  }
};

// The first shape, and what the others add to it or take away.
struct region_t {
  // Must not be empty: holds() reads the first one without asking.
  std::vector<closed_shape_t> shapes;
  bool othersAdd = false;

  bool holds(point_t p) const {
    const auto others = std::span(shapes).subspan(1);
    if (othersAdd) return std::ranges::any_of(shapes, [p](const auto& shape) { return shape.holds(p); });
    // A point on the border of a hole counts as taken away, while one on the border of the first
    // shape is not inside to begin with.
    return shapes[0].holds(p) &&
           std::ranges::none_of(others, [p](const auto& shape) { return shape.holdsOrTouches(p); });
  }
};

// One attempt with one step. The working rectangles start as the bounding box and are cut along every edge,
// so that each of them lies wholly inside or outside in the end. Oblique and curved edges are covered by
// boxes one step wide, which belong to the result. Results stay disjoint and are merged where they share a
// whole side.
class strip_decomposition_t {
 public:
  // The window limits what is cut and covered, so that a large region can be done in parts.
  strip_decomposition_t(coord_t step, size_t capacity, const box_t& window = WHOLE_RANGE)
      : step_(step), capacity_(capacity), window_(window) {}

  // Within the window.
  void decomposeRegion(const region_t& region);
  void stripTrackPath(std::span<const edge_t> edges, coord_t halfWidth);

  // The capacity was not enough: the result is incomplete and a wider step is needed.
  bool full() const { return full_; }
  std::vector<box_t>& result() { return result_; }

 private:
  // The region only refers to the edges, so a temporary array in the call lives long enough.
  void decomposeClosedEdges(std::span<const edge_t> edges) { decomposeRegion({{closed_shape_t{edges}}}); }
  void stripEdge(const edge_t& edge);
  void cutWorkingRects(const box_t& cut);
  void addStripRect(box_t box);
  void coverChord(point_t p, point_t q);
  void stripObliqueLine(const edge_t& edge);
  void stripCircle(const edge_t& edge);
  void stripArc(const edge_t& edge);
  void stripTrackLine(const edge_t& edge, coord_t h);
  void stripTrackCircle(const edge_t& edge, coord_t h);
  void stripTrackArc(const edge_t& edge, coord_t h);
  void stripDisc(point_t centre, coord_t h);
  double nextChordAngle(double angle, double radius) const;

  // A box that finds no room is dropped. full_ then ends the loops early, and the caller must
  // discard the result.
  void append(std::vector<box_t>& rects, const box_t& box, size_t capacity) {
    if (rects.size() < capacity)
      rects.push_back(box);
    else
      full_ = true;
  }
  // The last rectangle takes the free place, so the order changes, and a loop running forwards
  // must look at index i again.
  static void removeAt(std::vector<box_t>& rects, size_t i) {
    rects[i] = rects.back();
    rects.pop_back();
  }

  coord_t step_;
  size_t capacity_;
  box_t window_;
  bool full_ = false;
  std::vector<box_t> working_, result_;
};

bool overlapInX(const box_t& a, const box_t& b) {
  return a.ll.x < b.ur.x && b.ll.x < a.ur.x;
}
bool overlapInY(const box_t& a, const box_t& b) {
  return a.ll.y < b.ur.y && b.ll.y < a.ur.y;
}

// Takes the area of the cut out of the working rectangles. A cut without width or height is a line
// and only splits them.
void strip_decomposition_t::cutWorkingRects(const box_t& cut) {
  const bool flatX = cut.ll.x == cut.ur.x, flatY = cut.ll.y == cut.ur.y;
  if (flatX && flatY) return;
  // Backwards, so that new pieces at the end are not visited. They lie beside the cut and need no
  // more cutting.
  for (size_t i = working_.size(); i-- > 0 && !full_;) {
    const box_t r = working_[i];
    // The comparisons are strict: a line along the border of a rectangle does not split it, and no
    // empty piece arises.
    if (!overlapInX(r, cut) || !overlapInY(r, cut)) continue;
    if (flatX) {
      working_[i].ur.x = cut.ll.x;
      // Working rectangles may be twice as many as results, since some of them will turn out to
      // lie outside.
      append(working_, {{cut.ll.x, r.ll.y}, r.ur}, 2 * capacity_);
    } else if (flatY) {
      working_[i].ur.y = cut.ll.y;
      append(working_, {{r.ll.x, cut.ll.y}, r.ur}, 2 * capacity_);
    } else {
      removeAt(working_, i);
      // The pieces below and above keep the full width, those at the sides only the height of the
      // cut. Cutting (4, 4)-(6, 6) out of (0, 0)-(10, 10) leaves y 0 to 4 and 6 to 10 in full
      // width, and x 0 to 4 and 6 to 10 between y 4 and 6.
      const coord_t low = std::max(r.ll.y, cut.ll.y), high = std::min(r.ur.y, cut.ur.y);
      if (r.ll.y < cut.ll.y) append(working_, {r.ll, {r.ur.x, cut.ll.y}}, 2 * capacity_);
      if (cut.ur.y < r.ur.y) append(working_, {{r.ll.x, cut.ur.y}, r.ur}, 2 * capacity_);
      if (r.ll.x < cut.ll.x) append(working_, {{r.ll.x, low}, {cut.ll.x, high}}, 2 * capacity_);
      if (cut.ur.x < r.ur.x) append(working_, {{cut.ur.x, low}, {r.ur.x, high}}, 2 * capacity_);
    }
  }
}

// Adds a box while keeping the results disjoint. The box is compared with each result and is
// merged with it, dropped, swallows it or is split around it, until it meets no other.
void strip_decomposition_t::addStripRect(box_t box) {
  // The splitting below relies on this: it passes on pieces without asking whether they exist, and
  // missing ones arrive empty or inverted.
  if (box.ll.x >= box.ur.x || box.ll.y >= box.ur.y) return;
  for (size_t i = 0; i < result_.size() && !full_;) {
    const box_t r = result_[i];
    const bool sameX = r.ll.x == box.ll.x && r.ur.x == box.ur.x;
    const bool sameY = r.ll.y == box.ll.y && r.ur.y == box.ur.y;
    // With the same extent in one direction, the two together form a rectangle again.
    if ((sameX || sameY) && boxesOverlap(r, box)) {
      removeAt(result_, i);
      extendBoxByBox(r, box);
      // The grown box may now match or meet results that were passed before.
      i = 0;
    } else if (!overlapInX(r, box) || !overlapInY(r, box)) {
      ++i;
    } else if (boxContains(r, box)) {
      return;
    } else if (boxContains(box, r)) {
      // i stays, because another rectangle has moved to this place.
      removeAt(result_, i);
    } else {
      // The parts below, above and to the left of r are added by recursion, the part to the right
      // goes on as the box. For box (0, 0)-(10, 4) and r (3, 1)-(6, 8) these are (0, 0)-(10, 1),
      // nothing, (0, 1)-(3, 4) and (6, 1)-(10, 4).
      const coord_t low = std::max(r.ll.y, box.ll.y), high = std::min(r.ur.y, box.ur.y);
      addStripRect({box.ll, {box.ur.x, r.ll.y}});
      addStripRect({{box.ll.x, r.ur.y}, box.ur});
      addStripRect({{box.ll.x, low}, {r.ll.x, high}});
      if (box.ur.x <= r.ur.x) return;
      box = {{r.ur.x, low}, {box.ur.x, high}};
      // The recursion may have changed the results, so the search starts over.
      i = 0;
    }
  }
  append(result_, box, capacity_);
}

// Takes the box of a chord out of the working rectangles and adds it to the result, as far as it
// lies in the window.
void strip_decomposition_t::coverChord(point_t p, point_t q) {
  const box_t box = boxOverlap(boxOfTwoPoints(p, q), window_);
  // Only an inverted overlap is skipped. A flat one must pass: it adds no area, but its cut still
  // separates inside from outside.
  if (box.ll.x > box.ur.x || box.ll.y > box.ur.y) return;
  cutWorkingRects(box);
  addStripRect(box);
}

// In steps upwards where it is steep: a box that is as wide as a step would reach that far beyond the edge.
void strip_decomposition_t::stripObliqueLine(const edge_t& edge) {
  const bool isSteep =
      std::abs(double(edge.end.y) - edge.start.y) > std::abs(double(edge.end.x) - edge.start.x);
  // Swaps the axes of a steep line, so the loop can run along x with a slope of at most 1. Applied
  // twice it gives the point back.
  const auto turned = [isSteep](point_t p) { return isSteep ? point_t{p.y, p.x} : p; };
  point_t first = turned(edge.start), last = turned(edge.end);
  if (last.x < first.x) std::swap(first, last);
  const double slope = (double(last.y) - first.y) / (double(last.x) - first.x);
  point_t previous = first;
  // Counted in 64 bits, since the step past the last point may leave the range of coord_t.
  for (int64_t x = int64_t{first.x} + step_; x < last.x && !full_; x += step_) {
    // Each point is computed from the first, so rounding does not add up. From (0, 0) to (25, 10)
    // with a step of 10 the boxes are 0 to 10 by 0 to 4, 10 to 20 by 4 to 8, and 20 to 25 by 8 to
    // 10.
    const point_t p{static_cast<coord_t>(x), toCoord(first.y + (x - first.x) * slope)};
    coverChord(turned(previous), turned(p));
    previous = p;
  }
  coverChord(turned(previous), turned(last));
}

// One step further along the circle, but not past one of its four outermost points: between two of them the
// box of a chord covers its arc.
double strip_decomposition_t::nextChordAngle(double angle, double radius) const {
  // An arc as long as the step spans step / radius radians. From 1.5 with 0.2 more, 1.7 would pass
  // the top, so pi / 2 is returned instead.
  const double next = angle + step_ / radius;
  const double quadrant = std::trunc(angle * 2 / pi);
  if (quadrant == std::trunc(next * 2 / pi)) return next;
  const double border = (quadrant + 1) * pi / 2;
  // Through rounding an angle on a border can count as in the quadrant before it. Returning the
  // border again would keep the caller's loop at the same place.
  return border == angle ? next : border;
}

void strip_decomposition_t::stripCircle(const edge_t& edge) {
  const auto [centre, radius] = circleFromSegment(edge);
  double angle = std::atan2(double(edge.start.y) - centre.y, double(edge.start.x) - centre.x);
  // nextChordAngle truncates towards 0 and would not notice the passage through 0 from a negative
  // angle.
  if (angle < 0) angle += 2 * pi;
  const double last = angle + 2 * pi;
  point_t previous = edge.start;
  for (; angle < last && !full_; angle = nextChordAngle(angle, radius)) {
    const point_t p{static_cast<coord_t>(std::round(centre.x + radius * std::cos(angle))),
                    static_cast<coord_t>(std::round(centre.y + radius * std::sin(angle)))};
    coverChord(previous, p);
    previous = p;
  }
  // Closes the ring at the exact start, whatever rounding did to the last point.
  coverChord(previous, edge.start);
}

void strip_decomposition_t::stripArc(const edge_t& edge) {
  const box_t box = edgeBoundingBox(edge);
  // Such an arc gains nothing from steps: its whole box already keeps to one step.
  if (box.ur.x - box.ll.x <= step_ && box.ur.y - box.ll.y <= step_) return coverChord(box.ll, box.ur);
  const real_point_t centre = arcCentre(edge.start, edge.end, edge.blg);
  const double radius = segmentArcRadius(edge.start, edge.end, edge.blg);
  // A positive blg runs counter-clockwise. Others are walked from their end, so the angle can grow
  // in both cases.
  const point_t from = edge.blg > 0 ? edge.start : edge.end, to = edge.blg > 0 ? edge.end : edge.start;
  double angle = std::atan2(from.y - centre.y, from.x - centre.x);
  if (angle < 0) angle += 2 * pi;
  // The end must not come before the start: from 6.0 to 0.5 the walk goes on to 0.5 + 2 pi, about
  // 6.78.
  double last = std::atan2(to.y - centre.y, to.x - centre.x);
  while (last < angle) last += 2 * pi;
  point_t previous = from;
  for (; angle < last && !full_; angle = nextChordAngle(angle, radius)) {
    const point_t p{truncateToCoord(centre.x + radius * std::cos(angle)),
                    truncateToCoord(centre.y + radius * std::sin(angle))};
    coverChord(previous, p);
    previous = p;
  }
  coverChord(previous, to);
}

// An axis-parallel edge only cuts, as rectangles can follow it exactly. The other kinds leave
// boxes in the result.
void strip_decomposition_t::stripEdge(const edge_t& edge) {
  if (edge.isCircle())
    stripCircle(edge);
  else if (edge.isArc())
    stripArc(edge);
  else if (edge.start.x == edge.end.x || edge.start.y == edge.end.y)
    cutWorkingRects(boxOfTwoPoints(edge.start, edge.end));
  else
    stripObliqueLine(edge);
}

void strip_decomposition_t::decomposeRegion(const region_t& region) {
  box_t whole;
  for (const closed_shape_t& shape : region.shapes) extendBoxByBox(shape.box, whole);
  // Starts the working rectangles afresh but leaves the results, so the pieces of a track can be
  // decomposed one after another into one cover.
  working_.assign(1, boxOverlap(whole, window_));
  for (const closed_shape_t& shape : region.shapes)
    for (size_t i = 0; i < shape.edges.size() && !full_; ++i)
      if (shape.edges[i].start != shape.edges[i].end && boxesOverlap(shape.boxes[i], window_))
        stripEdge(shape.edges[i]);

  // No edge runs through the inside of a remaining rectangle, so one point can speak for all of
  // it.
  for (size_t i = working_.size(); i-- > 0 && !full_;) {
    const box_t& r = working_[i];
    const point_t centre = boxCentre(r);
    if (!region.holds(centre)) continue;
    // Rounded to a unit, the centre of a rectangle one unit thin lies on its border and speaks for the
    // neighbour as well: the opposite border must agree.
    const bool thin = r.ur.x - r.ll.x == 1 || r.ur.y - r.ll.y == 1;
    // For x from 5 to 6 a centre rounded to 5 has its counterpart at 5 + 6 - 5 = 6.
    if (!thin || region.holds({r.ll.x + r.ur.x - centre.x, r.ll.y + r.ur.y - centre.y})) addStripRect(r);
  }
}

// Covers a disc with pairs of strips from the bottom and the top towards the middle, where one
// strip of full width closes the gap.
void strip_decomposition_t::stripDisc(point_t c, coord_t h) {
  coord_t bottom = c.y - h, top = c.y + h;
  while (bottom + step_ < top - step_ && !full_) {
    const coord_t innerBottom = bottom + step_, innerTop = top - step_;
    // A strip is as wide as the circle at its inner border, its widest place. With h = 10 and a
    // step of 4 the first pair has dy = 6 and w = 8, the second dy = 2 and w = 10.
    const double dy = double(c.y) - innerBottom;
    const auto w = static_cast<coord_t>(std::sqrt(std::max(0.0, double(h) * h - dy * dy)) + 0.9);
    addStripRect({{c.x - w, bottom}, {c.x + w, innerBottom}});
    addStripRect({{c.x - w, innerTop}, {c.x + w, top}});
    bottom = innerBottom;
    top = innerTop;
  }
  addStripRect({{c.x - h, bottom}, {c.x + h, top}});
}

void strip_decomposition_t::stripTrackLine(const edge_t& edge, coord_t h) {
  const auto [p, q, blg] = edge;
  const double dx = double(q.x) - p.x, dy = double(q.y) - p.y, k = h / std::hypot(dx, dy);
  // (f, g) is perpendicular to the line and h long: for a direction of (30, 40) and h = 10 it is
  // (-8, 6). The four corners lie that far to both sides of the ends.
  const auto f = static_cast<coord_t>(-k * dy), g = static_cast<coord_t>(k * dx);
  const point_t a{p.x + f, p.y + g}, b{q.x + f, q.y + g}, c{q.x - f, q.y - g}, d{p.x - f, p.y - g};
  decomposeClosedEdges(std::array<edge_t, 4>{{{a, b}, {b, c}, {c, d}, {d, a}}});
}

void strip_decomposition_t::stripTrackCircle(const edge_t& edge, coord_t h) {
  const auto [centre, radius] = circleFromSegment(edge);
  // Two circles in one list enclose the ring between them, as a point within the inner one is
  // inside both. Where h reaches the radius there is no hole, and the outer circle alone is used.
  const std::array<edge_t, 2> ring{circleEdge(centre, radius + h), circleEdge(centre, radius - h)};
  decomposeClosedEdges(std::span(ring).first(radius > h ? 2 : 1));
}

void strip_decomposition_t::stripTrackArc(const edge_t& edge, coord_t h) {
  const auto [start, end, blg] = edge;
  const real_point_t centre = arcCentre(start, end, blg);
  // The lower limit of 1 keeps the division valid for a radius that truncates to 0.
  const double radius = std::trunc(segmentArcRadius(start, end, blg)), k = h / std::max(radius, 1.0);
  const auto outwards = [&](point_t p) {
    return point_t{truncateToCoord(k * (p.x - centre.x)), truncateToCoord(k * (p.y - centre.y))};
  };
  const point_t o1 = outwards(start), o2 = outwards(end);
  const point_t p0{start.x + o1.x, start.y + o1.y}, p1{end.x + o2.x, end.y + o2.y};
  if (h < radius) {
    const point_t p2{end.x - o2.x, end.y - o2.y}, p3{start.x - o1.x, start.y - o1.y};
    // The outline goes out along the outer arc and returns along the inner one, which therefore
    // bends the other way.
    const auto back = static_cast<int16_t>(-blg);
    decomposeClosedEdges(std::array<edge_t, 4>{{{p0, p1, blg}, {p1, p2}, {p2, p3, back}, {p3, p0}}});
  } else {  // the inner side has shrunk to nothing: a sector
    const point_t c{truncateToCoord(centre.x), truncateToCoord(centre.y)};
    decomposeClosedEdges(std::array<edge_t, 3>{{{p0, p1, blg}, {p1, c}, {c, p0}}});
  }
}

// Each edge is covered as a body with flat ends, and discs at the points make the ends and joints
// round. Where these overlap, addStripRect keeps the cover disjoint.
void strip_decomposition_t::stripTrackPath(std::span<const edge_t> edges, coord_t h) {
  if (edges.empty()) return;
  stripDisc(edges.front().start, h);
  for (const edge_t& edge : edges) {
    if (full_) return;
    // Its disc is there already, from the start of the path or the edge before.
    if (edge.start == edge.end) continue;
    const box_t box = boxOfTwoPoints(edge.start, edge.end);
    if (edge.isCircle())
      stripTrackCircle(edge, h);
    else if (edge.isArc())
      stripTrackArc(edge, h);
    else if (box.ll.x == box.ur.x)
      addStripRect({{box.ll.x - h, box.ll.y}, {box.ur.x + h, box.ur.y}});
    else if (box.ll.y == box.ur.y)
      addStripRect({{box.ll.x, box.ll.y - h}, {box.ur.x, box.ur.y + h}});
    else
      stripTrackLine(edge, h);
    stripDisc(edge.end, h);
  }
}

// With the finest step that keeps to the capacity. Nothing when there is none.
template <typename Attempt>
std::optional<std::vector<box_t>> decompose(coord_t step, size_t capacity, Attempt attempt) {
  // At least 1, because doubling 0 would never end. A step that starts above the maximum gets no
  // attempt.
  for (step = std::max(step, 1); step <= MAX_DECOMPOSITION_STEP; step *= 2) {
    strip_decomposition_t decomposition(step, capacity);
    attempt(decomposition);
    if (!decomposition.full()) return std::move(decomposition.result());
  }
  return std::nullopt;
}

outline_rects_t orBoxOf(std::span<const edge_t> edges, coord_t margin,
                        std::optional<std::vector<box_t>> rects) {
  if (rects) return {std::move(*rects), true};
  const box_t box = edgesBox(edges);
  // The margin makes room for the half width of a track, whose copper reaches beyond its edges.
  return {{{{box.ll.x - margin, box.ll.y - margin}, {box.ur.x + margin, box.ur.y + margin}}}, false};
}

// Each half of a window that takes too many rectangles gets as many for itself. `drawn` is where edges are:
// beyond it all is covered. Ends early with more than `most`.
void decomposeByHalves(const region_t& region, coord_t step, const box_t& window, const box_t& drawn,
                       size_t most, std::vector<box_t>& rects) {
  if (rects.size() > most) return;
  strip_decomposition_t attempt(step, MAX_OUTLINE_RECTS, window);
  attempt.decomposeRegion(region);
  // Halving only where edges are avoids splits through empty space, which would bring the attempt
  // no nearer to its capacity.
  const box_t rest = boxOverlap(window, drawn);
  const coord_t width = rest.ur.x - rest.ll.x, height = rest.ur.y - rest.ll.y;
  if (!attempt.full()) {
    rects.insert(rects.end(), attempt.result().begin(), attempt.result().end());
  } else if (std::max(width, height) <= step) {
    // No finer answer is possible with this step, so the window is covered as a whole.
    rects.push_back(window);
  } else {
    const point_t middle = boxCentre(rest);
    box_t first = window, second = window;
    // The longer side is halved. Both halves share the border, so their rectangles do not overlap.
    if (width > height)
      first.ur.x = second.ll.x = middle.x;
    else
      first.ur.y = second.ll.y = middle.y;
    decomposeByHalves(region, step, first, drawn, most, rects);
    decomposeByHalves(region, step, second, drawn, most, rects);
  }
}

// With the finest step that keeps to the number of rectangles, or the last one.
std::vector<box_t> decomposePiecewise(const region_t& region, coord_t step, const box_t& window,
                                      const box_t& drawn, size_t most) {
  for (step = std::max(step, 1);; step *= 2) {
    // Past the largest step the limit is lifted, so this attempt is accepted however many
    // rectangles it takes, and the loop ends.
    if (step > MAX_DECOMPOSITION_STEP) most = SIZE_MAX;
    std::vector<box_t> rects;
    decomposeByHalves(region, step, window, drawn, most, rects);
    if (rects.size() <= most) return rects;
  }
}

size_t countEdges(const region_t& region) {
  size_t count = 0;
  for (const closed_shape_t& shape : region.shapes) count += shape.edges.size();
  return count;
}

}  // namespace

outline_rects_t decomposeIntoStrips(std::span<const edge_t> edges, coord_t step, size_t capacity) {
  const region_t region{{closed_shape_t{edges}}};
  return orBoxOf(edges, 0,
                 decompose(step, capacity, [&](auto& attempt) { attempt.decomposeRegion(region); }));
}

outline_rects_t decomposeTrackPath(std::span<const edge_t> edges, coord_t width, coord_t step,
                                   size_t capacity) {
  // Rounded up, so that an odd width is not covered too narrowly: 5 gives 3.
  const coord_t h = (width + 1) / 2;
  return orBoxOf(edges, h,
                 decompose(step, capacity, [&](auto& attempt) { attempt.stripTrackPath(edges, h); }));
}

std::vector<box_t> decomposeOutline(const outline_t& outline, const shape_list_t& holes, coord_t step) {
  region_t region{{closed_shape_t{outline}}};
  for (const outline_t& hole : holes) region.shapes.push_back({hole});
  const box_t box = edgesBox(outline);
  // An outline of 4 edges with a hole of 100 may take 2000 + 8 x 104 = 2832 rectangles.
  return decomposePiecewise(region, step, box, box, MAX_OUTLINE_RECTS + RECTS_FOR_EDGE * countEdges(region));
}

std::vector<box_t> decomposeOutside(const outline_t& outline, const shape_list_t& holes, coord_t step) {
  const auto [ll, ur] = WHOLE_RANGE;
  const point_t ul{ll.x, ur.y}, lr{ur.x, ll.y};
  // With this frame in the same list, a point outside the outline is enclosed once and one inside
  // it twice, so the odd count selects the outside. The holes are shapes of their own and add to
  // that.
  outline_t around{{ll, ul}, {ul, ur}, {ur, lr}, {lr, ll}};
  around.insert(around.end(), outline.begin(), outline.end());
  region_t region{{closed_shape_t{around}}, true};
  for (const outline_t& hole : holes) region.shapes.push_back({hole});
  // The plain attempt comes first. Only if no step fits its capacity is the range split into
  // windows.
  if (auto rects =
          decompose(step, MAX_OUTLINE_RECTS, [&](auto& attempt) { attempt.decomposeRegion(region); }))
    return std::move(*rects);
  // The frame is left out, or the halving would start from the whole coordinate range instead of
  // where the edges are.
  box_t drawn = edgesBox(outline);
  extendBoxByBox(outlinesBox(holes), drawn);
  return decomposePiecewise(region, step, WHOLE_RANGE, drawn,
                            MAX_OUTLINE_RECTS + RECTS_FOR_EDGE * countEdges(region));
}

std::vector<box_t> outlinesToRects(const shape_list_t& outlines, const shape_list_t& holes, coord_t step) {
  std::vector<box_t> all;
  for (const outline_t& outline : outlines) {
    // Without edges there is no bounding box to cut.
    if (outline.empty()) continue;
    const std::vector<box_t> found = decomposeOutline(outline, holes, step);
    all.insert(all.end(), found.begin(), found.end());
  }
  std::reverse(all.begin(), all.end());
  return all;
}

}  // namespace kavit
