/*
 * Tests by trial tracks whether copper that a pad or via now covers would come too close to
 * something once the two part. Both checks first ask whether the track is wider than the pad, and
 * then run a conflict search on a temporary track of the same width, net and layer. A conflict
 * with the pushing item is ignored if the real track is already too close to it.
 */
#include "push/wide_tracks.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "design/connectivity/contact_tests.h"
#include "design/items/item_geometry.h"
#include "design/measuring/separation.h"
#include "geometry/coordinate.h"

namespace kavit {

namespace {

// Measures from the reference point to the nearest side of the box, so an off-centre pad counts by
// its short side. A track of width 50 is wider if that side is 20 away, but not at 25.
bool isWiderThan(const track_item_t& track, item_t& pad) {
  const item_part_t* part = partOnLayer(pad, track.layers.low);
  if (!part) return false;
  const point_t at = referencePoint(pad);
  const auto [ll, ur] = part->box;
  return std::min({at.x - ll.x, at.y - ll.y, ur.x - at.x, ur.y - at.y}) < track.width / 2;
}

// Whether a conflict comes from the push. What pushes may be too close to the track as things are.
bool isNewConflict(const design_t& design, item_t& track, item_t& other, const item_t* pusher) {
  return &other != pusher || itemsSeparated(design, track, other);
}

}  // namespace

bool connectorIsClear(design_t& design, item_t& item, item_t& pad, point_t to, const item_t* pusher) {
  const track_item_t& track = asTrack(item);
  if (!isPadKind(pad.kind) || !isWiderThan(track, pad)) return true;
  const point_t from = referencePoint(pad);
  // Half the width, rounded up, or less if the target is nearer: a width of 25 gives 13, but a
  // target 8 away gives 8.
  const coord_t length = std::min(pointDistance(from, to), (track.width + 1) / 2);
  track_item_t connector =
      trialTrack(design, *track.net(), {from, pointTowards(from, to, length)}, track.width, track.layers.low);
  return !forEachConflict(design, connector,
                          [&](item_t& other) { return isNewConflict(design, item, other, pusher); });
}

bool baresTracks(design_t& design, const push_frame_t& frame, item_t& via, const item_t* pusher) {
  const point_t at = referencePoint(via);
  return forEachContact(via, [&](item_t& item, contact_side_t) {
    if (!isTrack(item.kind)) return false;
    const track_item_t& track = asTrack(item);
    // A movable track along the push whose other end lies farther ahead is skipped, because it
    // shortens as the via advances.
    const bool getsShorter = frame.runsAlongPush(item.kind) && !isFixedOrHeld(item) &&
                             frame.toPushFrame(otherEndPoint(track, at)).u > frame.toPushFrame(at).u;
    if (getsShorter || !isWiderThan(track, via)) return false;
    track_item_t bare = trialTrack(design, *track.net(), track.edge, track.width, track.layers.low);
    // The trial track is joined only to what lies at the far end, so the end at the via is checked
    // as a free one.
    if (item_t* beyond = (track.start.contains(&via) ? track.end : track.start).first())
      bare.start.push(beyond);
    return forEachConflict(design, bare,
                           [&](item_t& other) { return isNewConflict(design, item, other, pusher); });
  });
}

}  // namespace kavit
