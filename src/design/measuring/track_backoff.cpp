// How much of a track lies inside the items at its ends.
#include "design/measuring/track_backoff.h"

#include <algorithm>

#include "design/connectivity/contacts.h"
#include "design/items/item_geometry.h"

namespace kavit {
namespace {

// How far the pad's copper reaches beyond its position on the side where the track's end cap lies.
coord_t copperBehind(item_kind_t kind, point_t position, point_t farEnd, const box_t& copper) {
  const bool right = farEnd.x < position.x, above = farEnd.y < position.y;
  if (kind == item_kind_t::x_track) return right ? copper.ur.x - position.x : position.x - copper.ll.x;
  if (kind == item_kind_t::y_track) return above ? copper.ur.y - position.y : position.y - copper.ll.y;
  return pointDistance(position, {right ? copper.ur.x : copper.ll.x, above ? copper.ur.y : copper.ll.y});
}

}  // namespace

coord_t endBackoff(const track_item_t& track, item_t* item) {
  if (!item) return 0;
  const coord_t half = track.width / 2;
  coord_t covered = half;
  if (isTrack(item->kind)) {
    covered = asTrack(*item).width / 2;
  } else if (item->kind == item_kind_t::junction) {
    forEachContact(*item, [&](const item_t& other, contact_side_t) {
      if (&other != &track && isTrack(other.kind)) covered = std::min(covered, asTrack(other).width / 2);
      return false;
    });
  } else if (isPadKind(item->kind)) {
    const item_part_t* part = partOnLayer(*item, track.layers.low);
    const point_t position = asPad(*item).position;
    if (part && (position == track.edge.start || position == track.edge.end))
      covered = copperBehind(track.kind, position, otherEndPoint(track, position), part->box);
  }
  return std::max(half - covered, 0);
}

std::optional<edge_t> trackBackoff(const item_t& item) {
  const track_item_t& track = asTrack(item);
  coord_t atStart = endBackoff(track, track.start.first());
  coord_t atEnd = endBackoff(track, track.end.first());
  edge_t edge = track.edge;
  if (atStart > 0 || atEnd > 0) {
    // Not from contact to contact: rounding must be the same from whichever end the net hangs.
    if (trackDirection(track) == 2) std::swap(atStart, atEnd);
    const auto length = static_cast<int64_t>(itemLength(track));
    if (length < int64_t{atStart} + atEnd) return std::nullopt;
    if (length > 0 && !edge.isCircle()) {
      lengthenEdge(edge, true, -atStart);
      lengthenEdge(edge, false, -atEnd);
    }
  }
  const bool ordered =
      edge.start.x < edge.end.x || (edge.start.x == edge.end.x && edge.start.y <= edge.end.y);
  return ordered ? edge : reverseEdge(edge);
}

}  // namespace kavit
