/*
 * Turns a cursor position into the points between which the legs of a manual route run. snapCursor
 * chooses the point to aim at, aimLegs puts a corner between the start and that point, and
 * cornerBeforeStart offers a corner further back on the track. The functions keep no state of
 * their own, and those that take a tail need it to have a start object.
 */
#include "tools/route/leg_aim.h"

#include <array>
#include <tuple>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "geometry/intersect.h"
#include "geometry/nearest_point.h"
#include "tools/route/route_start.h"

namespace kavit {

// --- Snapping ---

bool isRouteGoal(const route_tail_t& tail, item_t& item) {
  if (!isTrack(item.kind) && !isPadKind(item.kind) && !isCopperArea(item.kind)) return false;
  const item_t& start = *tail.start();
  return &item != &start && contactSide(item, start) == NOT_ATTACHED && !tail.contains(item) &&
         !copperAreaPad(item);
}

namespace {

// Areas do not count: they would hide the pads on them, and have no point to snap to.
const item_t* nearestGoal(design_t& design, const route_tail_t& tail, point_t cursor) {
  const coord_t tolerance = design.view->pickTolerance(design);
  const net_t* net = tail.start()->net();
  const item_t* nearest = nullptr;
  std::tuple<coord_t, bool, bool> best;
  design.tree.visit(boxAround(cursor, tolerance), design.layers.range(), [&](item_part_t& part) {
    item_t& item = *part.item;
    if (!part.displayUnit || item.net() != net || isArea(item.kind)) return false;
    // The lowest rank wins: distance first, then items on the current layer, then pads before
    // tracks. Distances below 0 count as 0, so that a pad and a track that are both under the
    // cursor tie there, and layer and kind decide.
    const std::tuple rank(std::max(pointItemDistance(cursor, item), 0),
                          !item.layers.contains(design.layers.current()), isTrack(item.kind));
    // Contacts and visibility are looked at just for an item that would win. At equal rank the one
    // found earlier stays.
    if (std::get<0>(rank) > tolerance || (nearest && rank >= best)) return false;
    if (isRouteGoal(tail, item) && isObjectVisible(design, item)) {
      nearest = &item;
      best = rank;
    }
    return false;
  });
  return nearest;
}

// Across the track's main direction, so that one coordinate stays on the grid.
point_t pointOnStraightTrack(point_t point, const edge_t& edge) {
  const point_t run = pointDelta(edge.start, edge.end);
  const bool isFlat = std::abs(run.x) > std::abs(run.y);
  // A flat track is cut by the vertical through the point, which keeps x, and a steep one by the
  // horizontal, which keeps y. With the point (20, 7) and a track from (0, 0) to (40, 10) the
  // result is (20, 5).
  const point_t across{point.x + !isFlat, point.y + isFlat};
  const intersection_t meeting = intersectLines(point, across, edge.start, edge.end);
  if (meeting.count == 1 && pointWithinSegment(meeting.points[0], edge.start, edge.end))
    return meeting.points[0];
  return nearestPointOnEdge(point, edge);
}

// Opposite directions are left out because these are used for whole lines, not rays.
constexpr std::array<point_t, 4> DIRECTIONS{{{1, 0}, {1, 1}, {0, 1}, {1, -1}}};

bool keepsAngle(int angle) {
  return angle == 45 || angle == 90;
}

}  // namespace

const item_t* lastLegAt(design_t& design, const route_tail_t& tail, point_t cursor) {
  const item_t& start = *tail.start();
  const item_t* leg = nullptr;
  if (keepsAngle(design.options.angle) || start.kind != item_kind_t::junction) return leg;
  forEachContact(start, [&](const item_t& other, contact_side_t) {
    if (!isTrack(other.kind) || tail.contains(other)) return false;
    if (pointItemDistance(cursor, other) <= design.view->pickTolerance(design)) leg = &other;
    return leg != nullptr;
  });
  return leg;
}

point_t snapCursor(design_t& design, const route_tail_t& tail, point_t cursor) {
  const point_t onGrid = nearGridPoint(cursor, design.rules.trackGrid);
  const item_t* goal = nearestGoal(design, tail, cursor);
  if (!goal) goal = lastLegAt(design, tail, cursor);
  if (!goal) return onGrid;
  if (!isTrack(goal->kind)) return referencePoint(*goal);
  const edge_t& edge = asTrack(*goal).edge;
  return edge.isLine() ? pointOnStraightTrack(onGrid, edge) : pointOntoTrack(onGrid, edge);
}

// --- Corner and target ---

namespace {

std::vector<point_t> cornersOnLine(point_t cursor, const line_t& line, int angle) {
  std::vector<point_t> corners;
  for (const point_t direction : DIRECTIONS) {
    if (angle == 90 && direction.x != 0 && direction.y != 0) continue;
    // For the cursor (10, 4) and the line y = 0 the corners are (10, 0), (6, 0) and (14, 0); the
    // horizontal is parallel and gives none. At 90 degrees just (10, 0) is left.
    const intersection_t meeting =
        intersectLines(cursor, {cursor.x + direction.x, cursor.y + direction.y}, line.start, line.end);
    if (meeting.count == 1) corners.push_back(meeting.points[0]);
  }
  return corners;
}

std::optional<point_t> nearestPoint(const std::vector<point_t>& points, point_t to) {
  std::optional<point_t> nearest;
  for (const point_t point : points) nearest = nearest ? nearerPoint(point, *nearest, to) : point;
  return nearest;
}

point_t cornerOnAnchor(point_t start, point_t cursor, const line_t& anchor, int angle) {
  // A cursor on the anchor needs no bend: corner and target coincide, which the caller has to take
  // as a single leg.
  if (sideOfLine(cursor, anchor.start, anchor.end) == 0) return cursor;
  return nearestPoint(cornersOnLine(cursor, anchor, angle), start).value_or(cursor);
}

}  // namespace

leg_aim_t aimLegs(point_t start, point_t cursor, const std::optional<line_t>& anchor, int angle) {
  if (!keepsAngle(angle)) return {start, cursor};
  if (anchor) return {cornerOnAnchor(start, cursor, *anchor, angle), cursor};
  const point_t straight = orthogonalCorner(start, cursor);
  // Without an anchor there is one leg, and it keeps its angle rather than its goal: the target
  // can lie beside the cursor.
  return {start, angle == 90 ? straight : nearerPoint(straight, diagonalCorner(start, cursor), cursor)};
}

std::optional<point_t> cornerBeforeStart(point_t start, point_t cursor, const line_t& track, int angle) {
  if (!keepsAngle(angle)) return {};
  std::vector<point_t> corners = cornersOnLine(cursor, track, angle);
  std::erase_if(corners, [&](point_t corner) { return !pointWithinSegment(corner, track.start, track.end); });
  // The corner nearest the far end makes the gentlest turn. With a track from (0, 0) to the start
  // (10, 0) and the cursor at (4, 3), 45 degrees allow x = 1, 4 and 7; the way leaves at (1, 0)
  // and bends by 45 degrees instead of doubling back.
  return nearestPoint(corners, track.start == start ? track.end : track.start);
}

}  // namespace kavit
