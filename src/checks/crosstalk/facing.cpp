/*
 * Works out which part of an inducer's line faces a victim's line within reach, and which parts of
 * it are left when copper lies between. Positions are measured along the inducer as places, from 0
 * at its start to its length, so facing stretches and the shadows of copper can be compared as
 * plain intervals. A stretch is found first and then handed on for masking, which cuts the shadows
 * out of it and turns the rest back into lines. Degenerate lines and very short stretches give no
 * result.
 */
#include "checks/crosstalk/facing.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "checks/crosstalk/trace.h"
#include "geometry/clip_edge.h"

namespace kavit {

namespace {

constexpr int SHORTEST_STRETCH = 10;
constexpr coord_t MARGIN = 10;    // around boxes, for what rounding may do
constexpr double ROUNDING = 0.5;  // what is nearer than this is at the same place

// An end of the victim as the inducer sees it: where along its line, and how far out on its side.
struct seen_end_t {
  double place, distance;
};

// Moves the end along the victim until its distance is within 0 and the reach.
double placeWithinReach(seen_end_t end, seen_end_t other, double reach) {
  // The division needs ends at different distances. The caller sees to that: it goes on only if
  // one end is nearer than the reach and one is in front of the line, so an end that has to move
  // differs from the other.
  const double bound = std::clamp(end.distance, 0.0, reach);
  if (bound == end.distance) return end.place;
  return end.place + (bound - end.distance) * (other.place - end.place) / (other.distance - end.distance);
}

std::optional<stretch_t> stretchOn(const side_line_t& inducer, double a, double b) {
  // The places may come in either order. On a line of length 200, -50 and 30 give 0 to 30; places
  // wholly beyond an end give a negative length and fail the same test as short ones.
  const stretch_t stretch{std::max(std::min(a, b), 0.0), std::min(std::max(a, b), inducer.direction.length)};
  return stretch.to - stretch.from < SHORTEST_STRETCH ? std::nullopt : std::optional(stretch);
}

// --- Masking ---

// Of two items that share an edge, the one with more weight owns it.
int weightOf(const item_t& item) {
  constexpr int TRACK = 1, PAD = 2, AREA = 3;
  return isTrack(item.kind) ? TRACK : isPadKind(item.kind) ? PAD : AREA;
}
// Decides about edges right on the victim's line: such an edge counts as copper in front only if
// its item is of the same net and has less weight.
bool precedesVictim(const item_t& item, const item_t& victim) {
  return item.net() != victim.net() || weightOf(item) >= weightOf(victim);
}
// Among items of equal weight the slot decides. Of two tracks with edges on one line the lower
// slot masks the other and not the reverse, so their common part is not counted twice.
bool precedesInducer(const item_t& item, const item_t& inducer) {
  return std::pair(weightOf(item), item.slot) > std::pair(weightOf(inducer), inducer.slot);
}

edge_pieces_t piecesInFront(const edge_t& edge, const side_line_t& front, bool keepsOnLine) {
  const clipped_edge_t clipped = clipEdgeByLine(edge, front.line, front.direction.eqn);
  // An edge along the line belongs to neither side, so the caller's rule decides whether it comes
  // back whole or not at all.
  if (clipped.onLine) return {{edge}, keepsOnLine ? 1 : 0};
  return front.side == RIGHT_SIDE ? clipped.right : clipped.left;
}

// What a piece of an outline covers of the inducer's line.
stretch_t shadowOf(const edge_t& piece, const side_line_t& inducer) {
  // The list form of minmax returns values. With two plain arguments it would return references to
  // temporaries that are gone by the next line.
  const auto [from, to] =
      std::minmax({inducer.placeOf(toRealPoint(piece.start)), inducer.placeOf(toRealPoint(piece.end))});
  stretch_t shadow{from, to};
  if (piece.isLine()) return shadow;

  // An arc reaches beyond its ends where it passes the direction of the line, or the opposite one.
  constexpr double TURN = 2 * std::numbers::pi;
  // The arc is turned so that its sweep is positive, as the test below measures from its start in
  // one direction only.
  const edge_t arc = piece.blg < 0 ? reverseEdge(piece) : piece;
  const real_point_t centre = edgeCentre(arc);
  const double start = vectorAngleRad(arc.start, centre), sweep = TURN * arc.blg / FULL_CIRCLE;
  // Adding a full turn keeps the difference positive across the zero angle. An arc from 300
  // degrees with a sweep of 90 passes 10 degrees: 10 - 300 + 360 = 70.
  const auto passes = [&](double angle) { return std::fmod(angle - start + TURN, TURN) < sweep; };
  if (passes(inducer.direction.angle)) shadow.to = inducer.placeOf(centre) + edgeRadius(arc);
  if (passes(inducer.direction.angle + TURN / 2)) shadow.from = inducer.placeOf(centre) - edgeRadius(arc);
  return shadow;
}

box_t boxInFront(const side_line_t& inducer, stretch_t stretch, coord_t reach) {
  const point_t from = inducer.pointAt(stretch.from), to = inducer.pointAt(stretch.to);
  const line_t far = offsetSegment(from, to, inducer.side * (reach + MARGIN));
  box_t box = boxOfTwoPoints(from, to);
  extendBoxByBox(boxOfTwoPoints(far.start, far.end), box);
  return {{box.ll.x - MARGIN, box.ll.y - MARGIN}, {box.ur.x + MARGIN, box.ur.y + MARGIN}};
}

std::vector<stretch_t> shadowsBetween(const side_line_t& inducer, const side_line_t& victim, const box_t& box,
                                      const std::vector<copper_edge_t>& edges) {
  std::vector<stretch_t> shadows;
  for (const auto& [edge, bounds, item] : edges) {
    if (item == victim.track || item == inducer.track || !boxesOverlap(bounds, box)) continue;
    // Cutting first by the victim's line and then by the inducer's leaves what is in front of
    // both, which is the copper between them.
    for (const edge_t& seen : piecesInFront(edge, victim, !precedesVictim(*item, *victim.track)))
      for (const edge_t& between : piecesInFront(seen, inducer, !precedesInducer(*item, *inducer.track)))
        shadows.push_back(shadowOf(between, inducer));
  }
  // unmaskedParts goes through the shadows once and needs them by their beginning.
  std::ranges::sort(shadows, {}, &stretch_t::from);
  return shadows;
}

}  // namespace

side_line_t::side_line_t(const item_t& owner, const line_t& along, line_side_t towards)
    : track(&owner), line(along), direction(segmentDirection(along.start, along.end)), side(towards) {}

// The distance from the start along the line, by the dot product with its direction. It is
// negative before the start and exceeds the length beyond the end.
double side_line_t::placeOf(real_point_t p) const {
  return (p.x - line.start.x) * direction.eqn.b - (p.y - line.start.y) * direction.eqn.a;
}

std::optional<stretch_t> facingStretch(const side_line_t& inducer, const side_line_t& victim, coord_t reach,
                                       bool collinear) {
  if (victim.direction.length == 0) xtalkTrace("Victim being projected is a point - ignored");
  if (inducer.direction.length == 0 || victim.direction.length == 0) return std::nullopt;
  const auto seen = [&](point_t p) {
    return seen_end_t{inducer.placeOf(toRealPoint(p)),
                      static_cast<int>(inducer.side) * lineSideValue(p, inducer.direction.eqn)};
  };
  const seen_end_t start = seen(victim.line.start), end = seen(victim.line.end);
  const std::optional<stretch_t> beside = stretchOn(inducer, start.place, end.place);
  if (!beside) return std::nullopt;
  if (std::abs(start.distance) <= ROUNDING && std::abs(end.distance) <= ROUNDING) {
    // Lines on top of each other have no side that faces, so the caller says whether this pair of
    // sides is to count.
    if (!collinear) return std::nullopt;
    xtalkTrace("Victim is co-linear with inducer - vsp_dist:%g vep_dist:%g", start.distance, end.distance);
    return beside;
  }

  const auto [nearest, farthest] = std::minmax(start.distance, end.distance);
  // Lines of the same direction face each other with different sides.
  const bool faces = (end.place > start.place) == (victim.side != inducer.side);
  if (farthest < ROUNDING || !faces) return std::nullopt;
  if (nearest >= reach) {
    xtalkTrace("Victim is beyond inducer search area");
    return std::nullopt;
  }
  // Only the part of the victim at distances from 0 to the reach counts. With ends at place 0,
  // distance -100 and place 400, distance 300, a reach of 200 leaves 100 to 300.
  return stretchOn(inducer, placeWithinReach(start, end, reach), placeWithinReach(end, start, reach));
}

std::vector<line_t> unmaskedParts(const side_line_t& inducer, const side_line_t& victim, stretch_t stretch,
                                  coord_t reach, const std::vector<copper_edge_t>& edges) {
  std::vector<line_t> parts;
  double from = stretch.from;
  const auto addUpTo = [&](double to) {
    if (to - from > ROUNDING) parts.push_back({inducer.pointAt(from), inducer.pointAt(to)});
  };
  for (const stretch_t& shadow :
       shadowsBetween(inducer, victim, boxInFront(inducer, stretch, reach), edges)) {
    if (shadow.from >= stretch.to || shadow.to <= stretch.from) {
      xtalkTrace("Masking inducer range does not overlap with victim");
      xtalkTrace("vproj->sup:%g vproj->eup:%g isup:%g ieup:%g", stretch.from, stretch.to, shadow.from,
                 shadow.to);
      continue;
    }
    addUpTo(shadow.from);
    // Shadows may overlap or lie within each other, so the covered end never moves back. In a
    // stretch from 0 to 500, shadows 100 to 200 and 150 to 300 leave 0 to 100 and 300 to 500.
    from = std::max(from, shadow.to);
  }
  addUpTo(stretch.to);
  return parts;
}

std::optional<line_t> projOntoLine(const line_t& line, const line_t& reference) {
  const seg_dir_t along = segmentDirection(reference.start, reference.end);
  const auto placeOf = [&](point_t p) {
    const real_point_t foot = footOnLineD(toRealPoint(p), along.eqn);
    // Clamping cuts the projection to the reference: on a length of 1000, places -50 and 400
    // become 0 and 400. A line wholly beyond one end shrinks to a point and is refused below.
    return std::clamp(distanceAlongLine(foot, reference, along.length), 0.0, along.length);
  };
  if (along.length == 0) {
    xtalkTrace("Reference line is a point! (projOntoLine)");
    return std::nullopt;
  }
  const double from = placeOf(line.start), to = placeOf(line.end);
  if (std::abs(to - from) < SHORTEST_STRETCH) {
    xtalkTrace("candidate line has no projection! size:%g min:%d", std::abs(to - from), SHORTEST_STRETCH);
    return std::nullopt;
  }
  // The result keeps the direction of the projected line, which may run against the reference.
  return line_t{offsetPointAlong(reference.start, along.eqn, from),
                offsetPointAlong(reference.start, along.eqn, to)};
}

}  // namespace kavit
