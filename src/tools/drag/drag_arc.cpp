#include "tools/drag/drag_arc.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/corner_angle.h"
#include "geometry/intersect.h"
#include "tools/drag/track_ends.h"

namespace kavit {

// --- A track through the cursor ---

int16_t bulgeThrough(point_t start, point_t end, point_t through) {
  const std::optional<circle_t> circle = circleThroughPoints(start, end, through);
  if (!circle) return 0;
  const int16_t bulge =
      arcBulge({start, end, toRealPoint(circle->centre), sideOfLine(through, start, end) < 0});
  // Through a point beyond an end, and nearly on a line with both, it would go round the world, or at least
  // much farther than such a bulge can tell.
  const int missing = FULL_CIRCLE - std::abs(bulge);
  const bool isTooLong =
      missing < FULL_CIRCLE / 20 ||
      (missing < FULL_CIRCLE / 2 && 2 * segmentArcRadius(start, end, bulge) > MAXCOORD / 2.0);
  return isTooLong ? int16_t{0} : bulge;
}

drag_step_t bendTrack(design_t& design, item_t& item, point_t previous, point_t cursor) {
  const track_item_t& track = asTrack(item);
  if (isFixedOrHeld(item)) return stays(item, previous);
  const point_t start = track.edge.start, end = track.edge.end;
  const edge_t edge{start, end, bulgeThrough(start, end, cursor)};
  if (edge == track.edge) return stays(item, previous);
  track_item_t bent = trialTrack(design, *item.net(), edge, track.width, track.layers.low);
  bent.start = track.start;  // what it ends on decides how far its copper counts
  bent.end = track.end;
  if (!design.options.errors && !itemIsClear(design, bent)) return stays(item, previous);
  reshapeTrack(design, item, edge, track.width);
  return {drag_outcome_t::moved, &item, cursor};
}

// --- Rounded corners ---

namespace {

// A tangent may be off by this much, in degrees, since the ends of arcs are rounded.
constexpr double TANGENT_TOLERANCE = 4;

// One of the two tracks that an arc joins.
struct fillet_leg_t {
  item_t* track = nullptr;  // null: what is attached runs another way, and a leg is still to be made
  item_t* contact = nullptr;
  point_t farEnd, end;
};

struct fillet_t {
  std::array<fillet_leg_t, 2> legs;
  point_t corner;
};

bool isLeg(const item_t& item) {
  return isStraightTrack(item.kind) && !isFixedOrHeld(item) && itemLength(item) > 0;
}

std::optional<fillet_t> filletAtCorner(const item_t& junction) {
  const std::vector<item_t*> contacts = listContacts(junction);
  if (contacts.size() != 2 || !isLeg(*contacts[0]) || !isLeg(*contacts[1])) return std::nullopt;
  fillet_t fillet;
  fillet.corner = referencePoint(junction);
  for (size_t i = 0; i < 2; ++i)
    fillet.legs[i] = {contacts[i], contacts[i], otherEndPoint(*contacts[i], fillet.corner), fillet.corner};
  if (crossProduct(fillet.corner, fillet.legs[0].farEnd, fillet.legs[1].farEnd) == 0) return std::nullopt;
  return fillet;
}

// Whether a track leads straight into the arc that starts where it ends.
bool leadsInto(const item_t& track, const edge_t& arc) {
  const point_t farEnd = otherEndPoint(track, arc.start);
  const real_point_t tangent = edgeStartTangent(arc);
  const double x = 1.0 * arc.start.x - farEnd.x, y = 1.0 * arc.start.y - farEnd.y;
  const double across = std::abs(x * tangent.y - y * tangent.x), along = x * tangent.x + y * tangent.y;
  return across < along * std::tan(TANGENT_TOLERANCE * std::numbers::pi / 180);
}

std::optional<fillet_t> filletOfArc(const item_t& item) {
  const edge_t edge = itemEdge(item);
  if (!edge.isArc() || std::abs(edge.blg) >= FULL_CIRCLE / 2) return std::nullopt;
  fillet_t fillet;
  std::array<line_t, 2> lines;
  for (size_t i = 0; i < 2; ++i) {
    const edge_t arc = i == 0 ? edge : reverseEdge(edge);
    item_t* contact = (i == 0 ? item.start : item.end).first();
    if (!contact) return std::nullopt;
    const bool leads = isLeg(*contact) && leadsInto(*contact, arc);
    const point_t farEnd = leads ? otherEndPoint(*contact, arc.start) : arc.start;
    fillet.legs[i] = {leads ? contact : nullptr, contact, farEnd, arc.start};
    const real_point_t tangent = edgeStartTangent(arc);
    lines[i] = leads ? line_t{farEnd, arc.start}
                     : line_t{arc.start, toCoordPoint({arc.start.x + tangent.x, arc.start.y + tangent.y})};
  }
  if (!fillet.legs[0].track && !fillet.legs[1].track) return std::nullopt;
  const intersection_t corner = intersectLines(lines[0].start, lines[0].end, lines[1].start, lines[1].end);
  if (corner.count != 1) return std::nullopt;
  fillet.corner = corner.points[0];
  return fillet;
}

std::optional<fillet_t> findFillet(const item_t& item) {
  if (item.kind == item_kind_t::junction) return filletAtCorner(item);
  return item.kind == item_kind_t::curved_track && !isFixedOrHeld(item) ? filletOfArc(item) : std::nullopt;
}

bool isWithinBend(const fillet_t& fillet, point_t cursor) {
  const point_t corner = fillet.corner, a = fillet.legs[0].farEnd, b = fillet.legs[1].farEnd;
  const bool counterClockwise = crossProduct(corner, a, b) > 0;
  const int64_t fromA = crossProduct(corner, a, cursor), toB = crossProduct(corner, cursor, b);
  return counterClockwise ? fromA >= 0 && toB >= 0 : fromA <= 0 && toB <= 0;
}

// How far from the corner the arc begins when its middle is as near to the cursor as it can be: a multiple of
// the grid, and never beyond the end of a leg.
coord_t tangentLength(const fillet_t& fillet, point_t cursor, coord_t grid) {
  const point_t corner = fillet.corner, a = fillet.legs[0].farEnd, b = fillet.legs[1].farEnd;
  if (!isWithinBend(fillet, cursor)) return 0;
  const double halfAngle =
      std::abs(std::remainder(vectorAngleRad(a, corner) - vectorAngleRad(b, corner), 2 * std::numbers::pi)) /
      2;
  const double wanted = pointDistanceD(corner, cursor) * std::cos(halfAngle) / (1 - std::sin(halfAngle));
  const coord_t most = std::min(pointDistance(corner, a), pointDistance(corner, b));
  return gridBelow(std::min(truncateToCoord(wanted), most), grid);
}

// The arc between the two legs that begins at a distance from their corner.
edge_t filletArc(const fillet_t& fillet, coord_t distance) {
  const point_t corner = fillet.corner, a = fillet.legs[0].farEnd, b = fillet.legs[1].farEnd;
  const edge_t before{a, corner}, after{corner, b};
  if (distance == 0) return {corner, corner};
  const double turn = 180 - cornerAngle(before, after, corner_side_t::RIGHT_TURN_WIDE);
  const auto onLeg = [&](point_t farEnd) {
    return distance < pointDistance(corner, farEnd) ? pointTowards(corner, farEnd, distance) : farEnd;
  };
  return {onLeg(a), onLeg(b), static_cast<int16_t>(std::lround(turn * FULL_CIRCLE / 360))};
}

// Whether the tracks that would come into being keep their distance from everything.
bool filletIsClear(design_t& design, const item_t& item, const fillet_t& fillet, const edge_t& arc,
                   coord_t width) {
  const auto isClear = [&](const edge_t& edge) {
    if (edge.start == edge.end) return true;
    track_item_t track = trialTrack(design, *item.net(), edge, width, item.layers.low);
    // What it ends on decides how far its copper counts.
    for (const fillet_leg_t& leg : fillet.legs) {
      item_t* beyond = leg.track ? contactBeyond(*leg.track, item) : leg.contact;
      if (beyond && (edge.start == leg.farEnd || edge.end == leg.farEnd))
        (edge.start == leg.farEnd ? track.start : track.end).push(beyond);
    }
    return itemIsClear(design, track);
  };
  return isClear({fillet.legs[0].farEnd, arc.start}) && isClear(arc) &&
         isClear({fillet.legs[1].farEnd, arc.end});
}

void moveLeg(design_t& design, item_t& item, fillet_leg_t& leg, point_t end, coord_t width) {
  if (leg.track) {
    setTrackEnds(design, *leg.track, leg.farEnd, end);
  } else if (leg.farEnd != end) {
    item_t* made =
        createTrack(design, item.group, {leg.farEnd, end}, width, item.layers.low, fix_state_t::unfixed);
    insertBetween(*made, item, *leg.contact);
    addItemToDesign(design, *made);
    leg.contact = made;
  }
}

}  // namespace

std::optional<point_t> findFilletCorner(const item_t& item) {
  const std::optional<fillet_t> fillet = findFillet(item);
  return fillet ? std::optional(fillet->corner) : std::nullopt;
}

bool staysSharp(const item_t& corner, point_t cursor) {
  const std::optional<fillet_t> fillet = filletAtCorner(corner);
  return fillet && !isWithinBend(*fillet, cursor);
}

drag_step_t dragFillet(design_t& design, item_t& item, point_t previous, point_t cursor) {
  std::optional<fillet_t> fillet = findFillet(item);
  if (!fillet) return {drag_outcome_t::declined, &item, previous};
  const coord_t distance = tangentLength(*fillet, cursor, design.rules.trackGrid);
  const coord_t before = pointDistance(fillet->corner, fillet->legs[0].end);
  if (std::abs(distance - before) <= 1) return stays(item, previous);

  const edge_t arc = filletArc(*fillet, distance);
  const bool wasCorner = item.kind == item_kind_t::junction;
  const coord_t width =
      wasCorner ? std::min(asTrack(*fillet->legs[0].track).width, asTrack(*fillet->legs[1].track).width)
                : asTrack(item).width;
  if (!design.options.errors && !filletIsClear(design, item, *fillet, arc, width))
    return stays(item, previous);

  const deferred_delete_t deferred(design);
  moveLeg(design, item, fillet->legs[0], arc.start, width);
  moveLeg(design, item, fillet->legs[1], arc.end, width);
  item_t& after = *fillet->legs[1].contact;
  item_t* dragged = &item;
  if (wasCorner) {
    dragged = createTrack(design, item.group, arc, width, item.layers.low, fix_state_t::unfixed);
    moveItemToPoint(design, item, arc.start);
    insertBetween(*dragged, item, after);
  } else {
    reshapeTrack(design, item, arc, width);
    if (distance == 0) {  // tidying removes what is left of the arc
      dragged = createJunction(design, item.group, fillet->corner, item.layers.low);
      insertBetween(*dragged, item, after);
    }
  }
  addItemToDesign(design, *dragged);
  tidyAroundHeldItem(design, dragged);
  return {drag_outcome_t::moved, dragged, cursor};
}

}  // namespace kavit
