/*
 * Derives points, centre lines, lengths and reach boxes of items from their stored shape and their
 * contacts. Most of it starts from itemEndPoints, which gives a track's ends in stored order. That
 * order need not agree with the order of contacts in the net, so trackDirection follows the
 * contacts to learn which stored end faces the start contact, and itemCentreLine, itemEdge and
 * contactPosition turn their results by it. When the direction cannot be told, centre line and
 * edge keep the stored order. Nothing here changes an item.
 */
#include "design/items/item_geometry.h"

#include <numbers>

#include "design/connectivity/circle_guard.h"
#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"
#include "runtime/failures/failure.h"

namespace kavit {

point_t referencePoint(const item_t& item) {
  return isPadKind(item.kind) ? asPad(item).position : item.box.ll;
}

line_t itemEndPoints(const item_t& item) {
  if (isTrack(item.kind)) return lineFromSegment(asTrack(item).edge);
  if (item.kind == item_kind_t::connection) {
    const item_t* from = item.start.first();
    const item_t* to = item.end.first();
    if (!from && !to) return {item.box.ll, item.box.ll};
    // A connection attached on one side only collapses to that item's reference point twice, so
    // its length is 0.
    return {referencePoint(from ? *from : *to), referencePoint(to ? *to : *from)};
  }
  // Whatever is neither track, connection nor point item fails here, so callers sort those out
  // first, as contactPosition and itemTargetBox do.
  require(isPointItem(item.kind));
  return {referencePoint(item), referencePoint(item)};
}

// A point that is neither end yields the stored start.
point_t otherEndPoint(const item_t& track, point_t point) {
  const line_t ends = itemEndPoints(track);
  return ends.start == point ? ends.end : ends.start;
}

// --- Direction: which way a track runs through the net ---

namespace {

// Whether a track goes on from one end point of its neighbour without leading back to the other.
bool continuesFrom(const edge_t& edge, point_t from, point_t other) {
  return (edge.start == from && edge.end != other) || (edge.end == from && edge.start != other);
}

}  // namespace

// Walks the contacts on one side until one shows which stored end it meets. The side's value is
// itself the answer for a contact at the stored start, and 2 - direction mirrors it for one at the
// stored end. With the track stored as (0,0) to (10,0), a via at (10,0) gives the mirrored value
// and a via at (5,0) gives 1, as do a missing contact and a closed circle.
int directionSeenFrom(const item_t& track, contact_side_t side) {
  const line_t ends = itemEndPoints(track);
  int direction = side;
  circle_guard_t circle(track);
  for (const item_t* at = &track;;) {
    at = (side == AT_START ? at->start : at->end).first();
    if (!at || circle.closedAt(at)) return 1;
    if (isPointItem(at->kind)) {
      const point_t point = referencePoint(*at);
      return point == ends.start ? direction : (point == ends.end ? 2 - direction : 1);
    }
    if (!isTrack(at->kind)) return 1;
    const edge_t& edge = asTrack(*at).edge;
    if (continuesFrom(edge, ends.start, ends.end)) return direction;
    if (continuesFrom(edge, ends.end, ends.start)) return 2 - direction;
    direction = 2 - direction;  // it joins the same two points: what lies beyond it is at the other one
  }
}

// The end side is asked only when the start side leaves the answer at 1; a track undecided on both
// sides stays 1.
int trackDirection(const item_t& track) {
  const int direction = directionSeenFrom(track, AT_START);
  return direction != 1 ? direction : directionSeenFrom(track, AT_END);
}

line_t itemCentreLine(const item_t& item) {
  const line_t line = itemEndPoints(item);
  return isTrack(item.kind) && trackDirection(item) == 2 ? line_t{line.end, line.start} : line;
}

edge_t itemEdge(const item_t& track) {
  if (!isTrack(track.kind)) {
    const line_t line = itemEndPoints(track);
    return lineSegment(line.start, line.end);
  }
  const edge_t& edge = asTrack(track).edge;
  return trackDirection(track) == 2 ? reverseEdge(edge) : edge;
}

line_t orderedTrackLine(const item_t& track) {
  const line_t line = itemEndPoints(track);
  const bool reversed = track.kind == item_kind_t::angled_track && line.end.x < line.start.x;
  return reversed ? line_t{line.end, line.start} : line;
}

namespace {

// In the middle of what their boxes share, if there is copper of both. Else where one border meets the other,
// or on that of an area within the other.
point_t pointOnBothAreas(const item_t& a, const item_t& b) {
  const point_t middle = boxCentre(boxOverlap(a.box, b.box));
  const item_gap_t gap = itemSeparation(a, b);
  // The order is a preference: the first candidate in copper of both wins, and the middle is also
  // the fallback when none is.
  for (const point_t at : {middle, gap.point, gap.first.start, gap.second.start})
    if (pointInCopper(at, a) && pointInCopper(at, b)) return at;
  return middle;
}

}  // namespace

point_t contactPosition(const item_t& a, const item_t& b) {
  if (isPointItem(a.kind)) return referencePoint(a);
  if (isPointItem(b.kind)) return referencePoint(b);
  if (!isTrack(a.kind)) {
    // Swapping brings the track to the front, so the recursion goes one level deep.
    if (isTrack(b.kind)) return contactPosition(b, a);
    return pointOnBothAreas(a, b);
  }
  const line_t ends = itemEndPoints(a);
  const int direction = trackDirection(a);
  if (direction == 1 && isTrack(b.kind)) {  // a ring of two tracks
    const edge_t& edge = asTrack(b).edge;
    return edge.start == ends.start || edge.end == ends.start ? ends.start : ends.end;
  }
  // Here b counts as attached at the end unless it is the first start contact of a. With a stored
  // as (0,0) to (10,0), direction 2 and b at its start contact, the result is (10,0).
  const bool above = a.start.first() == &b;
  return above == (direction != 2) ? ends.start : ends.end;
}

// --- Lengths ---

coord_t arcLength(const arc_t& arc) {
  // Turns degrees into radians and multiplies by the radius: 90 degrees at radius 100 is about
  // 157. The sign of the angle carries over, hence the std::abs in itemLength.
  return toCoord(arcEndAngle(arc) * arcRecordRadius(arc) * (std::numbers::pi / 180));
}

double itemLength(const item_t& item) {
  switch (item.kind) {
    case item_kind_t::connection:
    case item_kind_t::x_track:
    case item_kind_t::y_track:
    case item_kind_t::angled_track: {
      const line_t line = itemEndPoints(item);
      return pointDistance(line.start, line.end);
    }
    case item_kind_t::curved_track: {
      const edge_t& edge = asTrack(item).edge;
      if (edge.isCircle()) return toCoord(2 * std::numbers::pi * circleFromSegment(edge).radius);
      return std::abs(arcLength(arcFromSegment(edge)));
    }
    default:
      return 0;
  }
}

// --- Boxes ---

namespace {

// Whether a track leads to no other copper.
bool endsLoose(const item_t& track) {
  const item_t* end = track.end.first();
  // all_of is true for an empty list, so a junction with nothing behind it counts as loose too.
  return !end || (end->kind == item_kind_t::junction && std::ranges::all_of(end->end, [](const item_t* next) {
                    return next->kind == item_kind_t::connection;
                  }));
}

}  // namespace

std::optional<box_t> itemTargetBox(const item_part_t& part) {
  const item_t& item = *part.item;
  const auto pointBox = [](point_t p) { return box_t{p, p}; };
  if (isPointItem(item.kind)) return pointBox(referencePoint(item));
  if (isCopperArea(item.kind)) return part.box;
  if (!isTrack(item.kind)) return std::nullopt;
  const line_t line = itemCentreLine(item);
  // An axis-parallel track can be reached anywhere along its centre line, which a flat box
  // describes exactly; other tracks only at an end that lies in the box of the part.
  if (item.kind == item_kind_t::x_track || item.kind == item_kind_t::y_track)
    return boxOfTwoPoints(line.start, line.end);
  const bool holdsStart = pointInBox(line.start, part.box), holdsEnd = pointInBox(line.end, part.box);
  // With both ends in the box the start wins, unless the track ends loose. With neither in it
  // there is no target.
  if (holdsEnd && (!holdsStart || endsLoose(item))) return pointBox(line.end);
  return holdsStart ? std::optional(pointBox(line.start)) : std::nullopt;
}

bool pointInItemBox(point_t point, const item_t& item) {
  if (!pointInBox(point, item.box)) return false;
  // For other items the common box is only a quick rejection; a self-contained record has to hold
  // the point.
  if (item.selfContained) return true;
  return std::any_of(item.parts.begin(), item.parts.end(), [&](const item_part_t* part) {
    return part->selfContained && pointInBox(point, part->box);
  });
}

box_t designExtents(const design_t& design) {
  return design.tree.extents();
}

}  // namespace kavit
