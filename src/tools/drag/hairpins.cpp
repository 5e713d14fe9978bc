/*
 * Straightens places in a net where two parallel legs run the same way from a short jog, so close
 * that they are one piece of copper. A straight track is taken as the jog, and the tracks at its
 * ends are tested as legs. The shorter leg then shrinks to nothing, the jog moves to where the
 * legs part, and the longer leg starts there.
 */
#include "tools/drag/hairpins.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/item_geometry.h"
#include "tools/drag/track_ends.h"
#include "tools/known_tracks.h"

namespace kavit {

namespace {

struct leg_t {
  track_item_t* track;
  point_t turn, far;  // where the turn is, and the other end

  point_t way() const { return pointDelta(turn, far); }
  coord_t length() const { return std::abs(way().x) + std::abs(way().y); }
};

// The track at one end of the turn, when nothing else is there.
std::optional<leg_t> legAt(const track_item_t& turn, const contact_list_t& contacts) {
  // A second contact would lose its hold when the leg moves, so the end must have exactly one.
  if (contacts.size() != 1 || !isOrthogonalTrack(contacts.first()->kind)) return {};
  track_item_t& track = asTrack(*contacts.first());
  if (isFixedOrHeld(track) || track.width != turn.width || track.layers != turn.layers) return {};
  const point_t at = contactPosition(turn, track);
  return leg_t{&track, at, otherEndPoint(track, at)};
}

void foldHairpin(design_t& design, track_item_t& turn, const known_tracks_t& before) {
  std::optional<leg_t> a = legAt(turn, turn.start), b = legAt(turn, turn.end);
  if (!a || !b || a->track->kind != b->track->kind) return;
  // One new track among the three is enough to fold them.
  if (before.has(turn) && before.has(*a->track) && before.has(*b->track)) return;
  if (a->length() < b->length()) std::swap(a, b);
  const bool alongX = a->track->kind == item_kind_t::x_track;
  const auto along = [alongX](point_t p) { return alongX ? p.x : p.y; };
  const point_t jog = pointDelta(a->turn, b->turn);
  if (std::max(std::abs(jog.x), std::abs(jog.y)) > turn.width) return;
  const coord_t way = along(a->way()), back = along(pointDelta(a->turn, b->far));
  if ((way > 0) != (along(b->way()) > 0) || (way > 0) != (back > 0) || std::abs(back) > std::abs(way)) return;

  // With legs from (0,0) to (100,0) and from (0,10) to (60,10), the parting is (60,0). The long
  // leg then starts there, the jog runs to (60,10), and the short leg has no length left.
  const point_t parting = alongX ? point_t{b->far.x, a->turn.y} : point_t{a->turn.x, b->far.y};
  moveTrackEndPoint(design, *a->track, a->turn, parting);
  moveTrackEndPoint(design, *b->track, b->turn, b->far);
  setTrackEnds(design, turn, parting, b->far);
  tidyAroundItem(design, &turn);
}

}  // namespace

void foldHairpins(design_t& design, net_t& net, const known_tracks_t& before) {
  // Folding deletes tracks while the list is walked. The deferral keeps them readable for
  // isDeleted().
  const deferred_delete_t deferred(design);
  for (item_t* item : itemsOf(net))
    if (!isDeleted(*item) && isStraightTrack(item->kind) && !isFixedOrHeld(*item))
      foldHairpin(design, asTrack(*item), before);
}

}  // namespace kavit
