// Tracks that continue each other, double back or have no length.
#include <algorithm>
#include <array>
#include <cstdlib>

#include "design/connectivity/groups.h"
#include "design/connectivity/reroot.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidying.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "geometry/line_equation.h"
#include "geometry/nearest_point.h"
#include "runtime/failures/failure.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

// Two arcs whose centres are nearer than this on both axes are pieces of one.
constexpr coord_t SAME_CENTRE = 100;

int64_t manhattan(point_t p, point_t q) {
  return std::abs(int64_t{p.x} - q.x) + std::abs(int64_t{p.y} - q.y);
}

// Which of two tracks that lie on each other gives its fix state to what stays. Pre-routes may be ripped up,
// what is held may not.
int fixRank(fix_state_t state) {
  constexpr std::array WEAKEST_FIRST{fix_state_t::unfixed, fix_state_t::preroute, fix_state_t::held,
                                     fix_state_t::fixed};
  return static_cast<int>(std::ranges::find(WEAKEST_FIRST, state) - WEAKEST_FIRST.begin());
}

// Whether one of them is firmer than the other and thinner: it keeps its width, and must not take the place
// of wider copper.
bool wouldNarrow(const item_t& a, const item_t& b) {
  const int firmer = fixRank(a.fixState) - fixRank(b.fixState);
  const coord_t wider = asTrack(a).width - asTrack(b).width;
  return (firmer > 0 && wider < 0) || (firmer < 0 && wider > 0);
}

bool onSpan(point_t p, point_t from, point_t to) {
  const bool inX = std::min(from.x, to.x) < p.x && p.x < std::max(from.x, to.x);
  const bool inY = std::min(from.y, to.y) <= p.y && p.y <= std::max(from.y, to.y);
  return inX || ((p.x == from.x || p.x == to.x) && inY);
}

// Whether the second track, which begins where the first one ends, leads back over it.
bool doublesBack(const edge_t& first, const edge_t& second) {
  return onSpan(second.end, first.start, first.end) || onSpan(first.start, second.start, second.end);
}

// Whether the shorter one of two slanted tracks that leave a point lies on the other. Its end may be a unit
// beside it, as ends are whole numbers; one of a few units has no direction then, and folding would not end.
bool shareWay(point_t from, point_t shortEnd, point_t longEnd) {
  return segmentsCollinear(from, shortEnd, from, longEnd) ||
         (manhattan(from, shortEnd) >= 10 && pointSegmentDistance(shortEnd, from, longEnd) <= 1);
}

// Two that meet, the second of which may lead back over the first.
bool lieInLine(const edge_t& first, const edge_t& second) {
  const point_t at = first.end;
  if (segmentsCollinear(first.start, at, at, second.end)) return true;
  const bool isShorter = manhattan(at, second.end) < manhattan(at, first.start);
  return doublesBack(first, second) &&
         shareWay(at, isShorter ? second.end : first.start, isShorter ? first.start : second.end);
}

bool continueEachOther(const edge_t& a, const edge_t& b) {
  if (a.isCircle() || b.isCircle() || a.start == b.end || std::abs(a.blg + b.blg) >= FULL_CIRCLE)
    return false;
  const arc_t first = arcFromSegment(a), second = arcFromSegment(b);
  return first.clockwise == second.clockwise && std::abs(first.centre.x - second.centre.x) < SAME_CENTRE &&
         std::abs(first.centre.y - second.centre.y) < SAME_CENTRE;
}

contact_side_t otherSide(contact_side_t side) {
  return side == AT_START ? AT_END : AT_START;
}

item_t* contactAt(const item_t& track, contact_side_t side) {
  return (side == AT_START ? track.start : track.end).first();
}

// The point item at one end of a track, made if there is none.
item_t* pointItemAt(design_t& design, item_t& track, contact_side_t side, point_t point) {
  if (item_t* contact = contactAt(track, side)) return ensureJunction(design, track, *contact);
  item_t* junction = createJunction(design, track.group, point, track.layers.low);
  attachAtSide(side, track, *junction);
  if (side == AT_START) handOverRoots(track, junction);
  if (track.indexed) addItemToDesign(design, *junction);
  return junction;
}

// Both edges from start contact to end contact. Where no contact tells the direction, they meet as they can.
std::pair<edge_t, edge_t> meetingEdges(const item_t& a, const item_t& b) {
  edge_t first = itemEdge(a), second = itemEdge(b);
  if (trackDirection(a) == 1 && first.end != second.start && first.end != second.end)
    first = reverseEdge(first);
  if (trackDirection(b) == 1 && first.end != second.start) second = reverseEdge(second);
  if (first.end != second.start) {
    logPrintf("*** Tidy track failure : tracks do not meet ***\n");
    programFailure();
  }
  return {first, second};
}

}  // namespace

void tidying_t::changedAround(std::initializer_list<item_t*> items) {
  for (item_t* item : items) {
    if (!item || isDeleted(*item)) continue;
    if (work_)
      work_->push_back(item);
    else if (item->kind == item_kind_t::junction)
      tidyJunction(*item, true);
  }
}

// --- Two tracks, b attached at a's end ---

bool tidying_t::tidyTrack(item_t& a, item_t& b) {
  if (isDeleted(a) || isDeleted(b)) return true;
  if (!isTrack(a.kind) || a.kind != b.kind || a.layers != b.layers || !a.end.contains(&b)) return false;
  const deferred_delete_t deferred(design_);
  const auto [first, second] = meetingEdges(a, b);
  if (first.start == first.end) return dropTracks(a, a);
  if (second.start == second.end) return dropTracks(b, b);
  if (second.end == first.start && first.blg + second.blg == 0) return foldRetrace(a, b);
  if (a.kind == item_kind_t::angled_track &&
      (!lieInLine(first, second) ||
       (mustStay(a) && doublesBack(first, second))))  // one track would be shorter than the two
    return false;
  // Slanted ones of one width become one track below.
  if (a.kind == item_kind_t::x_track || a.kind == item_kind_t::y_track ||
      (a.kind == item_kind_t::angled_track && asTrack(a).width != asTrack(b).width)) {
    if (onSpan(second.end, first.start, first.end)) return trimOverlap(a, b, first.end, true);
    if (onSpan(first.start, second.start, second.end)) return trimOverlap(a, b, first.end, false);
  }
  if (a.kind == item_kind_t::curved_track && !continueEachOther(first, second)) return false;
  return mergeTracks(a, b, {first.start, second.end, static_cast<int16_t>(first.blg + second.blg)});
}

// The first track takes the place of both.
bool tidying_t::mergeTracks(item_t& a, item_t& b, const edge_t& edge) {
  const auto isLoose = [](const item_t& track) {
    return track.fixState == fix_state_t::unfixed || track.fixState == fix_state_t::preroute;
  };
  if (&a == kept_ || &b == kept_ || asTrack(a).width != asTrack(b).width) return false;
  // What lies outside the routing area stays, whatever becomes of the other.
  if (itemWithinArea(design_, a) != itemWithinArea(design_, b)) return false;
  if (a.fixState != b.fixState) {
    if (!isLoose(a) || !isLoose(b)) return false;
    setObjectFixState(design_, a, fix_state_t::unfixed);
  }
  for (item_t* below : contact_list_t(b.end)) replaceContact(*below, b, a);
  const bool indexed = b.indexed;
  const push_state_t pushState = std::max(a.pushState, b.pushState);
  removeAndDeleteItem(design_, &b);
  reshapeTrack(design_, a, edge, asTrack(a).width);
  if (indexed) addItemToDesign(design_, a);
  setPushListState(design_, a, pushState);
  forwardDeletedItems(design_, b, a);
  return true;
}

// One of the two, a or b, ends on the span of the other, which goes back to there.
bool tidying_t::trimOverlap(item_t& a, item_t& b, point_t joint, bool trimSecond) {
  if (wouldNarrow(a, b)) return false;
  if (mustStay(a) || mustStay(b)) {
    item_t* junction = insertJunctionBetween(design_, a, b);
    return tidying_t(design_, nullptr, kept_).foldTracks(*junction, a, b);
  }
  item_t &trimmed = trimSecond ? b : a, &track = trimSecond ? a : b;
  const point_t end = otherEndPoint(trimmed, joint);
  for (item_t* beyond : contact_list_t(trimSecond ? b.end : a.start)) replaceContact(*beyond, trimmed, track);
  handOverRoots(trimmed, &track);
  removeAndDeleteItem(design_, &trimmed);
  moveTrackEndPoint(design_, track, joint, end);
  forwardDeletedItems(design_, trimmed, track);
  return true;
}

// The second track leads back to where the first one began.
bool tidying_t::foldRetrace(item_t& a, item_t& b) {
  if (!mustStay(a) && !mustStay(b)) {
    item_t *above = a.start.first(), *below = b.end.first();
    if (!dropTracks(a, b)) return false;
    changedAround({above, below});
    return true;
  }
  const auto rank = [this](const item_t& track) { return &track == kept_ ? 5 : fixRank(track.fixState); };
  const coord_t widthA = asTrack(a).width, widthB = asTrack(b).width;
  const bool keepFirst = rank(a) != rank(b) ? rank(a) > rank(b) : widthA >= widthB;
  item_t &track = keepFirst ? a : b, &dropped = keepFirst ? b : a;
  if (asTrack(track).width < asTrack(dropped).width) return false;

  const auto [first, second] = meetingEdges(a, b);
  const contact_side_t away = keepFirst ? AT_START : AT_END;
  item_t* trackEnd = pointItemAt(design_, track, away, first.start);
  item_t* droppedEnd = pointItemAt(design_, dropped, otherSide(away), first.start);
  rerootAtItem(design_, *trackEnd);

  item_t* turn = createJunction(design_, track.group, first.end, track.layers.low);
  replaceContact(track, dropped, *turn);
  if (track.indexed) addItemToDesign(design_, *turn);
  if (contactSide(*trackEnd, *droppedEnd) == NOT_ATTACHED && trackEnd != droppedEnd)
    replaceContact(*droppedEnd, dropped, *trackEnd);
  hangFromRoot(design_, *trackEnd);
  removeAndDeleteItem(design_, &dropped);
  forwardDeletedItems(design_, dropped, track);
  tidyJunction(*droppedEnd, false);
  tidyJunction(*trackEnd, false);
  return true;
}

// Takes away a track, or a run of two, that ends where it begins. What it joined is attached directly. False
// when nothing else hangs on it or one of them is kept.
bool tidying_t::dropTracks(item_t& first, item_t& last) {
  if (&first == kept_ || &last == kept_) return false;
  if (!first.start.first()) {
    if (!last.end.first()) return false;
    rerootAtItem(design_, *last.end.first());
  } else if (item_t* above = first.start.first(), *below = last.end.first(); below && above != below) {
    if (contactSide(*above, *below) == NOT_ATTACHED) replaceContact(*below, last, *above);
  }
  removeAndDeleteItem(design_, &first);
  removeAndDeleteItem(design_, &last);
  return true;
}

// --- Two tracks that leave the same node the same way ---

bool tidying_t::foldBacktrack(item_t& node, item_t& track) {
  if (!isStraightTrack(track.kind)) return false;
  for (item_t* other : listContacts(node))
    if (other != &track && foldTracks(node, track, *other)) return true;
  return false;
}

// The shorter one stays as it is, and the longer one begins where that ends.
bool tidying_t::foldTracks(item_t& node, item_t& track, item_t& other) {
  if (!isStraightTrack(track.kind) || track.kind != other.kind || track.layers != other.layers) return false;
  const point_t at = referencePoint(node);
  const line_t line = itemEndPoints(track), otherLine = itemEndPoints(other);
  const auto beginsHere = [at](const line_t& l) { return l.start == at || l.end == at; };
  if (!beginsHere(line) || !beginsHere(otherLine)) return false;
  const bool swapped = manhattan(line.start, line.end) < manhattan(otherLine.start, otherLine.end);
  item_t &longer = swapped ? other : track, &shorter = swapped ? track : other;
  const point_t longEnd = otherEndPoint(longer, at), shortEnd = otherEndPoint(shorter, at);
  if (shortEnd == at || manhattan(longEnd, at) < manhattan(longEnd, shortEnd)) return false;
  if (track.kind == item_kind_t::angled_track && !shareWay(at, shortEnd, longEnd)) return false;
  if (wouldNarrow(shorter, longer)) return false;

  const deferred_delete_t deferred(design_);
  const coord_t width = asTrack(longer).width;
  if (&shorter == kept_) {
    // stays what it is
  } else if (fixRank(shorter.fixState) < fixRank(longer.fixState)) {
    setTrackWidth(design_, shorter, width);
    setObjectFixState(design_, shorter, longer.fixState);
  } else if (shorter.fixState == longer.fixState && asTrack(shorter).width < width) {
    setTrackWidth(design_, shorter, width);
  }
  item_t* turn = pointItemAt(design_, shorter, otherSide(contactSide(shorter, node)), shortEnd);
  rerootAtItem(design_, *turn);
  item_t* beyond = contactAt(longer, otherSide(contactSide(longer, node)));

  if (longEnd != shortEnd) {
    replaceContact(longer, node, *turn);
    moveTrackEndPoint(design_, longer, at, shortEnd);
  } else {
    if (beyond && beyond != turn && contactSide(*beyond, *turn) == NOT_ATTACHED)
      replaceContact(*beyond, longer, *turn);
    else if (beyond && isTrack(beyond->kind))
      removeAndDeleteItem(design_, beyond);  // it began and ended here
    removeAndDeleteItem(design_, &longer);
    if (node.kind == item_kind_t::junction && !mustStay(node) && !mustStay(shorter) && singleTrackEnd(node)) {
      relinkContacts(design_, node, *turn, RELINK_CONNECTIONS);
      removeAndDeleteItem(design_, &shorter);
      removeAndDeleteItem(design_, &node);
    }
  }
  hangFromRoot(design_, *turn);
  changedAround({beyond, turn, &node, &longer, &shorter});
  return true;
}

// --- Splitting ---

item_t* splitTrackInTwo(design_t& design, item_t& item, point_t point) {
  track_item_t& track = asTrack(item);
  const contact_side_t side = trackDirection(track) == 2 ? AT_START : AT_END;  // where the stored end lies
  const edge_t first = setSegmentEnd(track.edge, false, point),
               second = setSegmentEnd(track.edge, true, point);

  track_item_t* rest =
      createTrack(design, track.group, second, track.width, track.layers.low, track.fixState);
  setObjectFixState(*rest, track.fixState);
  setItemErrorMark(design, *rest, track.errorMark);
  rest->selected = track.selected;
  reshapeTrack(design, track, first, track.width);
  if (item_t* beyond = contactAt(track, side)) {
    insertBetween(*rest, track, *beyond);
  } else {
    attachAtSide(side, track, *rest);
    if (side == AT_START) handOverRoots(track, rest);
  }
  if (track.indexed) addItemToDesign(design, *rest);
  return rest;
}

}  // namespace kavit
