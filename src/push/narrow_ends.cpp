/*
 * Finds wide tracks whose ends depend on a track, via or pad that is about to go, and repairs
 * those left too close to other nets. The watch methods run before the change and store a neck for
 * each such end, with the nets already in conflict. keepClear() runs afterwards and acts only
 * where a track meets a net that its neck does not list. Tracks that may not change are handled by
 * refusal: coversFixedEnd() says that the cover has to stay, and splitCoverOfFixedEnd() cuts off
 * the part that is needed.
 */
#include "push/narrow_ends.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "design/items/routing_area.h"
#include "design/items/wire_bonds.h"
#include "design/measuring/track_backoff.h"

namespace kavit {

namespace {

using nets_t = std::vector<const net_t*>;

// The visitor returns false to go on to the next conflict. A net may be listed several times,
// which does no harm to the search in meetsMore().
nets_t netsMet(design_t& design, item_t& track) {
  nets_t nets;
  forEachConflict(design, track, [&](const item_t& other) {
    nets.push_back(other.net());
    return false;
  });
  return nets;
}

// Compares nets, not items: another conflict with a net already in the list does not count.
bool meetsMore(design_t& design, item_t& track, const nets_t& before) {
  return forEachConflict(design, track, [&](const item_t& other) {
    return std::ranges::find(before, other.net()) == before.end();
  });
}

point_t endAt(const track_item_t& track, contact_side_t side) {
  const edge_t edge = itemEdge(track);
  return side == AT_START ? edge.start : edge.end;
}

// Others can only become narrow as a whole.
bool isLongEnoughForTip(const track_item_t& track) {
  // narrowTip() cuts off half a width, so a width of 10 needs a length above 20 and leaves a rest
  // above 15.
  return itemLength(track) > 2.0 * track.width;
}

// How wide the end of a track may be at a boundary where it lies on no via.
coord_t widthAtBoundary(design_t& design, const track_item_t& track, point_t end) {
  // A long track loses width only at its tip, so a trial of no length stands for the round end; a
  // short one is tested whole.
  const edge_t open = isLongEnoughForTip(track) ? edge_t{end, end} : track.edge;
  track_item_t cap = trialTrack(design, *track.net(), open, track.width, track.layers.low);
  coord_t missing = 0;
  design.tree.visit(clearanceRegion(design, cap, 1), cap.layers, [&](const item_part_t& part) {
    if (isBoundary(part.kind) && part.ownsShape)
      missing = std::max(
          missing, spacingBetween(design, cap, part, cap.layers.low) - itemSeparation(cap, part).distance);
    return false;
  });
  // Each unit missing costs two of width, as both edges move in: width 20, spacing 8 and distance
  // 5 give 14. With 12 missing the result is 0, not -4.
  return std::max(track.width - 2 * missing, 0);
}

// How wide the end of a track may be without the track or via on which it lies.
coord_t widthInTheOpen(design_t& design, const track_item_t& track, item_t& end, const item_t& cover) {
  const coord_t covered = track.width - 2 * endBackoff(track, &end);
  if (cover.kind != item_kind_t::via) return covered;
  return std::min(covered, widthAtBoundary(design, track, endAt(track, contactSide(track, end))));
}

// Calls visit(wide, side, width) for every track that ends on the cover, by itself or on a junction with it,
// and may have to be narrower there without it, until it returns true; returns whether it did.
template <class Visitor>
bool forEachWideEnd(design_t& design, item_t& cover, Visitor&& visit) {
  if (!isRouting(cover.kind)) return false;
  return forEachContact(cover, [&](item_t& contact, contact_side_t) {
    const bool isJunction = contact.kind == item_kind_t::junction;
    // At a junction its other tracks are candidates too; without one, only the contact itself.
    item_t& end = isJunction ? contact : cover;
    return std::ranges::any_of(isJunction ? listContacts(contact) : std::vector{&contact}, [&](item_t* wide) {
      if (wide == &cover || !isTrack(wide->kind)) return false;
      track_item_t& track = asTrack(*wide);
      const coord_t width = widthInTheOpen(design, track, end, cover);
      // Ends that keep their full width are dropped here, so visitors get only widths below the
      // track's own.
      return width < track.width && visit(track, contactSide(track, end), width);
    });
  });
}

// Also where it lies partly outside the current routing area.
bool staysAsItIs(const design_t& design, item_t& track) {
  return isFixedOrHeld(track) || !itemInRoutingArea(design, track);
}

// Whether its round end would be too close in the open.
bool needsCover(design_t& design, track_item_t& wide, contact_side_t side, const item_t& cover) {
  if (cover.kind == item_kind_t::via && widthAtBoundary(design, wide, endAt(wide, side)) < wide.width)
    return true;
  // The trial gets the contacts of the far end but none on the covered side, so that end is
  // checked as if the cover were gone.
  track_item_t open = trialTrack(design, *wide.net(), wide.edge, wide.width, wide.layers.low);
  (side == AT_START ? open.end : open.start) = side == AT_START ? wide.end : wide.start;
  // Each of two may cover a short track as a whole, and both may go.
  if (!trackBackoff(open)) open.start = open.end = {};
  return meetsMore(design, open, netsMet(design, wide));
}

// A track that was cut near one of its ends.
struct cut_track_t {
  item_t *tip, *rest;
};
// The split does not tell which piece holds the given end point, so the tip is found by comparing
// ends.
cut_track_t cutTip(design_t& design, item_t& track, point_t end, double length) {
  edge_t rest = asTrack(track).edge;
  const bool isAtStart = rest.start == end;
  lengthenEdge(rest, isAtStart, -length);
  item_t* second = splitTrackInTwo(design, track, isAtStart ? rest.start : rest.end);
  const line_t ends = itemEndPoints(*second);
  if (ends.start == end || ends.end == end) return {second, &track};
  return {&track, second};
}

// Board outlines and routing areas have records of their own for what lies outside.
bool liesAtBoundary(design_t& design, const track_item_t& track) {
  return design.tree.visit(clearanceRegion(design, track, 1), track.layers,
                           [](const item_part_t& part) { return isBoundary(part.kind); });
}

// Also beside the pad's centre, where the two are not attached.
bool liesOnPad(const design_t& design, const track_item_t& track, point_t end) {
  return design.tree.visit({end, end}, track.layers, [&track](const item_part_t& part) {
    return isPadKind(part.kind) && part.item->net() == track.net();
  });
}

}  // namespace

bool coversFixedEnd(design_t& design, item_t& cover) {
  return forEachWideEnd(design, cover, [&](track_item_t& wide, contact_side_t side, coord_t) {
    return staysAsItIs(design, wide) && needsCover(design, wide, side, cover);
  });
}

item_t* splitCoverOfFixedEnd(design_t& design, item_t& cover) {
  item_t* tip = nullptr;
  forEachWideEnd(design, cover, [&](track_item_t& wide, contact_side_t side, coord_t) {
    if (!staysAsItIs(design, wide) || !needsCover(design, wide, side, cover)) return false;
    // Half the width is the reach of the round end: a wide track of 20 needs 10 of the cover. A
    // via, or a cover of 20 or less, is not cut, and the result stays null.
    if (isTrack(cover.kind) && itemLength(cover) > wide.width)
      tip = cutTip(design, cover, endAt(wide, side), wide.width / 2.0).tip;
    return true;
  });
  return tip;
}

bool narrow_ends_t::watch(item_t& cover) {
  if (isDeleted(cover)) return true;
  // Refuses before a neck is stored, so a cover that has to stay adds no records.
  if (coversFixedEnd(design_, cover)) return false;
  forEachWideEnd(design_, cover, [&](track_item_t& wide, contact_side_t side, coord_t width) {
    neck_t& neck =
        necks_.emplace_back(design_.store.handle(&wide), endAt(wide, side), width, netsMet(design_, wide));
    // A via that is too close itself leaves nothing worse behind.
    if (cover.kind == item_kind_t::via)
      for (const net_t* met : netsMet(design_, cover)) neck.metAnyway.push_back(met);
    return false;
  });
  return true;
}

void narrow_ends_t::watchAll(const net_t& net) {
  for (item_t* item : itemsOf(net))
    if (!isFixedOrHeld(*item) && !watch(*item)) held_.hold(design_, *item);
}

void narrow_ends_t::watchEnds(const net_t& net) {
  if (net.isUnassigned()) return;
  for (item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind) || isWireBond(design_, *item)) continue;
    track_item_t& track = asTrack(*item);
    for (const contact_side_t side : {AT_START, AT_END}) {
      const point_t at = endAt(track, side);
      const coord_t backoff = endBackoff(track, (side == AT_START ? track.start : track.end).first());
      const bool isCovered = backoff > 0 || (liesOnPad(design_, track, at) && liesAtBoundary(design_, track));
      // At twice the backoff or more no width would be left, while 0 here stands for a pad at a
      // boundary. With width 20, a backoff of 4 stores 12 and one of 10 stores nothing.
      if (!isCovered || 2 * backoff >= track.width) continue;
      necks_.push_back({design_.store.handle(item), at, backoff > 0 ? track.width - 2 * backoff : 0,
                        netsMet(design_, track)});
    }
  }
}

bool narrow_ends_t::fixedTracksAreClear(const std::vector<item_t*>& moved) const {
  return std::ranges::all_of(necks_, [&](const neck_t& neck) {
    const item_t* wide = design_.store.find(neck.wide);
    if (!wide || !isFixedOrHeld(*wide)) return true;
    const track_item_t& track = asTrack(*wide);
    // Works on a copy, so contacts can be exchanged for the moved pad without touching the real
    // track.
    track_item_t later = trialTrack(design_, *track.net(), track.edge, track.width, track.layers.low);
    later.start = track.start;
    later.end = track.end;
    for (item_t* pad : moved)
      if (isPadKind(pad->kind) && asPad(*pad).position == neck.at && pad->layers.meets(track.layers)) {
        if (neck.width == 0) return true;
        contact_list_t& end = itemEdge(track).start == neck.at ? later.start : later.end;
        end.clear();
        end.push(pad);
      }
    return !meetsMore(design_, later, neck.metAnyway);
  });
}

void narrow_ends_t::narrowTip(item_t& wide, const neck_t& neck) {
  item_t* tip = &wide;
  if (isLongEnoughForTip(asTrack(wide))) {
    const cut_track_t cut = cutTip(design_, wide, neck.at, asTrack(wide).width / 2.0);
    tip = cut.tip;
    // The other end of the same track now belongs to the rest. With the old handle its neck could
    // lead to the tip, where keepClear() would not find its point and would pass it over.
    for (neck_t& other : necks_)
      if (other.at != neck.at && resolveReplacedItem(design_.store.find(other.wide)) == &wide)
        other.wide = design_.store.handle(cut.rest);
  }
  setTrackWidth(design_, *tip, neck.width);
}

void narrow_ends_t::keepClear() {
  for (const neck_t& neck : necks_) {
    item_t* wide = resolveReplacedItem(design_.store.find(neck.wide));
    if (!wide || !isTrack(wide->kind) || isFixedOrHeld(*wide)) continue;
    // The neck counts only while its point is still an end of the track. narrowTip() may rewrite
    // handles in the list during this loop, but adds no entries.
    const edge_t& edge = asTrack(*wide).edge;
    if ((edge.start != neck.at && edge.end != neck.at) || !meetsMore(design_, *wide, neck.metAnyway))
      continue;
    tellNetChanging(design_, *wide->net());
    if (neck.width > 0)
      narrowTip(*wide, neck);
    else
      unrouteItem(design_, *wide);
  }
}

}  // namespace kavit
