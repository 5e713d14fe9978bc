/*
 * Drags a corner or a diagonal track, and fits in pieces at 45 degrees where tracks would
 * otherwise tilt. dragCorner45 lets corner_planner_t cut the cursor's move down to what both
 * tracks allow, tests angles and room on the planned point, and changes the design only when all
 * of this holds. dragDiagonal cuts its track, drags the cut as a corner and joins the track again
 * if nothing moved. A step returns how far the cursor's move has been used up, so that what is
 * left adds to the next one.
 */
#include "tools/drag/drag_45.h"

#include <algorithm>
#include <cstdlib>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/item_geometry.h"
#include "design/measuring/touching_items.h"
#include "geometry/intersect.h"
#include "geometry/nearest_point.h"
#include "tools/drag/corner_legs.h"
#include "tools/drag/track_ends.h"

namespace kavit {

namespace {

constexpr int sign(coord_t x) {
  return (x > 0) - (x < 0);
}

// 1 for a diagonal that rises from left to right, -1 for one that falls.
int slopeOf(const item_t& diagonal) {
  const line_t line = itemEndPoints(diagonal);
  return (line.end.x > line.start.x) == (line.end.y > line.start.y) ? 1 : -1;
}

// Position across the diagonals of a slope.
int64_t across(point_t p, int slope) {
  // The same for all points of one diagonal: (3, 1) and (5, 3) both give 2 on slope 1.
  return int64_t{p.x} - int64_t{slope} * p.y;
}

// The part of a move that gets no farther across the diagonals of a slope than `reach` does.
point_t limitAcross(point_t by, point_t reach, int slope, coord_t grid) {
  if (slope == 0) return {};
  if (squaredDistance({}, reach) < squaredDistance({}, by)) return reach;
  const int64_t wanted = across(by, slope);
  const int64_t most = std::clamp<int64_t>(across(reach, slope), MINCOORD, MAXCOORD);
  if (wanted > 0 ? wanted <= most : wanted < 0 && wanted >= most) return by;  // also beside the grid
  const int64_t allowed =
      wanted > 0 ? gridBelow(static_cast<coord_t>(most), grid) : gridAbove(static_cast<coord_t>(most), grid);
  // A move straight along the diagonals, one away from the reach, or less than a grid step of room
  // gives no move.
  if (wanted == 0 || (wanted > 0 ? allowed <= 0 : allowed >= 0)) return {};
  if (std::abs(allowed) >= std::abs(wanted)) return by;
  // Shortened in its own direction: on slope 1 with grid 5, a move of (6, -6) is 12 across; a
  // reach of (10, 0) allows 10, which leaves (5, -5).
  return {static_cast<coord_t>(by.x * allowed / wanted), static_cast<coord_t>(by.y * allowed / wanted)};
}

// The grid point nearest to p on the diagonal through another grid point; without a slope, nearest of all.
point_t snapAlongSlope(point_t p, point_t reference, int slope, coord_t grid) {
  const point_t near = nearGridPoint(p, grid);
  if (slope == 0) return near;
  // One candidate keeps the x of the grid point, the other its y. For (8, 4) on the rising
  // diagonal through (0, 0) with grid 5 they are (10, 10) and (5, 5), and the second is nearer.
  const point_t byX{near.x, reference.y + (near.x - reference.x) * slope};
  const point_t byY{reference.x + (near.y - reference.y) * slope, near.y};
  return nearerPoint(byX, byY, p);
}

struct corner_plan_t {
  point_t to;
  bool restoresCorner = false;  // two diagonals go, and the tracks beyond them meet again
};

class corner_planner_t {
 public:
  corner_planner_t(const design_t& design, const item_t& junction)
      : junction_(junction), at_(referencePoint(junction)), grid_(design.rules.trackGrid) {
    for (item_t* contact : listContacts(junction))
      if (isTrack(contact->kind)) legs_.push_back(contact);
    isAngled_ =
        std::ranges::any_of(legs_, [](const item_t* leg) { return leg->kind == item_kind_t::angled_track; });
  }

  std::optional<corner_plan_t> plan(point_t by) const;

 private:
  std::optional<point_t> lostCorner(point_t to) const;
  point_t limitByOrthogonal(const item_t& leg, point_t by) const;

  const item_t& junction_;
  const point_t at_;
  const coord_t grid_;
  std::vector<item_t*> legs_;
  bool isAngled_ = false;
};

// Where the tracks beyond two diagonals would meet, once the junction is drawn beyond that.
std::optional<point_t> corner_planner_t::lostCorner(point_t to) const {
  line_t lines[2], farEnds;
  for (size_t i = 0; i < 2; ++i) {
    if (!isDiagonalTrack(*legs_[i])) return std::nullopt;
    const item_t* beyond = contactBeyond(*legs_[i], junction_);
    if (!beyond || !isStraightTrack(beyond->kind)) return std::nullopt;
    lines[i] = itemEndPoints(*beyond);
    (i == 0 ? farEnds.start : farEnds.end) = otherEndPoint(*legs_[i], at_);
  }
  const intersection_t corner = intersectLines(lines[0].start, lines[0].end, lines[1].start, lines[1].end);
  if (corner.count != 1) return std::nullopt;
  const point_t found = corner.points[0];
  const auto distance = [&](point_t p) { return pointSegmentDistance(p, farEnds.start, farEnds.end); };
  // The target must lie on the corner's side and beyond it. With far ends at (10, 0) and (0, 10)
  // and tracks that would meet at (0, 0), a target of (-1, -1) restores the corner and (1, 1) does
  // not.
  const int side = sideOfLine(to, farEnds.start, farEnds.end);
  if (side == 0 || sideOfLine(found, farEnds.start, farEnds.end) != side || distance(found) >= distance(to))
    return std::nullopt;
  return found;
}

// Beside an angled track the corner slides along an orthogonal track. Between two of them it moves to the
// inside, as far as both have room for a diagonal piece.
point_t corner_planner_t::limitByOrthogonal(const item_t& leg, point_t by) const {
  const point_t reach = pointDelta(at_, otherEndPoint(leg, at_));
  const bool horizontal = leg.kind == item_kind_t::x_track;
  if (isAngled_) {
    // Away from the far end the slide is free, towards it the far end is the limit: 12 wanted with
    // a length of 8 gives 8.
    const auto slide = [](coord_t wanted, coord_t length) {
      return sign(wanted) == sign(length) && std::abs(wanted) > std::abs(length) ? length : wanted;
    };
    return horizontal ? point_t{slide(by.x, reach.x), 0} : point_t{0, slide(by.y, reach.y)};
  }
  // This is the slope of the piece that legsAfterMove would add: a track towards greater x and a
  // move towards greater y give -1. A move along the track alone gives 0, for which limitAcross
  // allows nothing.
  const int slope = horizontal ? -sign(by.y) * sign(reach.x) : -sign(by.x) * sign(reach.y);
  return limitAcross(by, reach, slope, grid_);
}

std::optional<corner_plan_t> corner_planner_t::plan(point_t cursorMove) const {
  const std::optional<point_t> target = snappedMove(at_, cursorMove, grid_);
  const bool allFree = std::ranges::none_of(legs_, [](const item_t* leg) { return isFixedOrHeld(*leg); });
  if (!target || legs_.size() != 2 || !allFree) return std::nullopt;
  if (const std::optional<point_t> corner = lostCorner(*target)) return corner_plan_t{*corner, true};

  point_t by = pointDelta(at_, *target);
  for (const item_t* leg : legs_) {
    if (isOrthogonalTrack(leg->kind)) by = limitByOrthogonal(*leg, by);
    if (by == point_t{} || isAgainst(by, cursorMove)) return std::nullopt;
  }
  int slope = 0;
  point_t reference;
  for (const item_t* leg : legs_) {
    if (isOrthogonalTrack(leg->kind) || isAtOddAngle(*leg)) continue;
    if (!isDiagonalTrack(*leg)) return std::nullopt;
    const point_t to = translatePoint(at_, by);
    // The far end slides with the corner, so the limit is taken from where it would be after the
    // move as cut so far.
    const std::vector<corner_leg_t> moved = legsAfterMove(junction_, to);
    const point_t farEnd =
        std::ranges::find(moved, leg, [](const corner_leg_t& each) { return each.track; })->end;
    const point_t limited = limitAcross(by, pointDelta(at_, farEnd), slopeOf(*leg), grid_);
    if (limited == by || limited == point_t{}) continue;
    by = limited;
    // Only a diagonal that shortened the move sets the slope; otherwise the corner goes to the
    // nearest grid point.
    slope = slopeOf(*leg);
    reference = nearGridPoint(farEnd, grid_);
  }
  point_t to = snapAlongSlope(translatePoint(at_, by), reference, slope, grid_);
  // Beside the grid, as pads may be, a leg that the corner slides along stays straight.
  if (slope == 0 && by.x == 0) to.x = at_.x;
  if (slope == 0 && by.y == 0) to.y = at_.y;
  if (to == at_ || isAgainst(pointDelta(at_, to), cursorMove)) return std::nullopt;
  return corner_plan_t{to};
}

bool keepsAngles(const item_t& junction, point_t to) {
  // A track too short to give way leaves a piece at another angle, say 3 by 5, and the move is
  // refused. A track at an odd angle gets no piece and so passes.
  return std::ranges::all_of(legsAfterMove(junction, to), [&](const corner_leg_t& leg) {
    const point_t piece = pointDelta(leg.end, to);
    return piece.x == 0 || piece.y == 0 || std::abs(piece.x) == std::abs(piece.y);
  });
}

bool hasRoom(design_t& design, const item_t& junction, point_t to) {
  const bool areasAllow = !forEachContact(junction, [&](const item_t& contact, contact_side_t) {
    return isCopperArea(contact.kind) && !pointInCopper(to, contact);
  });
  // Where errors are allowed spacing is not tested, but the corner still may not leave a copper
  // area that it touches.
  if (!areasAllow || design.options.errors) return areasAllow;
  const point_t from = referencePoint(junction);
  return std::ranges::all_of(legsAfterMove(junction, to), [&](const corner_leg_t& leg) {
    const auto isClear = [&](point_t start, point_t end) {
      if (start == end) return true;
      track_item_t piece =
          trialTrack(design, *junction.net(), {start, end}, asTrack(*leg.track).width, junction.layers.low);
      return itemUntouched(design, piece);
    };
    // What is left of a track was there before.
    return isClear(leg.end, to) &&
           (pointOnSegment(leg.end, leg.farEnd, from) || isClear(leg.farEnd, leg.end));
  });
}

}  // namespace

drag_step_t dragCorner45(design_t& design, item_t& junction, point_t previous, point_t cursor) {
  const std::optional<corner_plan_t> plan =
      corner_planner_t(design, junction).plan(pointDelta(previous, cursor));
  if (!plan || !keepsAngles(junction, plan->to)) return {drag_outcome_t::declined, &junction, previous};
  if (!hasRoom(design, junction, plan->to)) return stays(junction, previous);
  const point_t by = pointDelta(referencePoint(junction), plan->to);
  moveCorner(design, junction, plan->to);
  // If the cursor went 7 and the corner 5, the position returned is 5 on, so the other 2 count in
  // the next step.
  if (!plan->restoresCorner) return {drag_outcome_t::moved, &junction, translatePoint(previous, by)};
  // Tidying may remove the junction, so none is returned.
  tidyJunction(design, junction, true);
  return {drag_outcome_t::moved, nullptr, cursor};
}

drag_step_t dragDiagonal(design_t& design, item_t& track, point_t previous, point_t cursor) {
  if (isFixedOrHeld(track)) return stays(track, previous);
  const coord_t grid = design.rules.trackGrid;
  const line_t line = orderedTrackLine(track);
  const coord_t run = line.end.x - line.start.x;
  if (run < 2 * grid) return stays(track, previous);
  // On a diagonal both distances are equal, so half their sum is the place along x: from (0, 0), a
  // previous position of (12, 10) gives 11, and with grid 5 the cut comes at 10.
  const int64_t along =
      std::abs(int64_t{previous.x} - line.start.x) + std::abs(int64_t{previous.y} - line.start.y);
  const coord_t at = std::clamp(nearGridCoord(static_cast<coord_t>(std::min<int64_t>(along / 2, run)), grid),
                                grid, run - grid);

  const deferred_delete_t deferred(design);
  const int slope = slopeOf(track);
  item_t* junction = cutTrackAt(design, track, {line.start.x + at, line.start.y + slope * at});
  const drag_step_t step = dragCorner45(design, *junction, previous, cursor);
  if (step.outcome == drag_outcome_t::moved) return step;
  tidyJunction(design, *junction, true);
  // Cutting and joining may have replaced the track, so its successor is looked up.
  return stays(*resolveReplacedItem(&track), previous);
}

}  // namespace kavit
