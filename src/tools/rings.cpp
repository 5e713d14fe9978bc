/*
 * Removes routing that a net no longer needs: loops that a track makes with itself, and tracks
 * that have come to lie along each other. For loops, the routing is followed away from an item in
 * each direction, the directions are joined in pairs to one way, and two tracks of it that meet
 * give the crossing. For tracks on each other, the tree is searched for overlaps along the same
 * line. Both leave the cutting to insertPathItems, which gets an empty path from the point found
 * to itself.
 */
#include "tools/rings.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/editing/insert_path.h"
#include "design/items/wire_bonds.h"
#include "geometry/coordinate.h"
#include "geometry/intersect.h"
#include "tools/known_tracks.h"

namespace kavit {

namespace {

using way_t = std::vector<track_item_t*>;

std::vector<item_t*> neighbours(const item_t& item) {
  std::vector<item_t*> contacts = listContacts(item);
  std::erase_if(contacts, [](const item_t* other) { return other->kind == item_kind_t::connection; });
  return contacts;
}

// The tracks that lead away from an item, up to a pad, a branch or what is fixed.
way_t wayFrom(const item_t& item, item_t* next) {
  way_t way;
  for (const item_t* before = &item; next && next != &item && !isFixedOrHeld(*next);) {
    if (isTrack(next->kind))
      way.push_back(&asTrack(*next));
    else if (next->kind != item_kind_t::junction && next->kind != item_kind_t::via)
      break;
    const std::vector<item_t*> ends = neighbours(*next);
    // With exactly two contacts the walk goes on to the one it did not come from: if the first is
    // `before`, index 1 is taken, otherwise index 0. At a branch or a loose end it stops, with the
    // current track already in the way.
    item_t* const beyond = ends.size() == 2 ? ends[ends.front() == before] : nullptr;
    before = std::exchange(next, beyond);
  }
  return way;
}

// Where tracks of a way lie on each other, that is from the outer end of the first one on.
std::optional<point_t> crossingOf(const track_item_t& a, const track_item_t& next, const track_item_t& b) {
  if (a.layers != b.layers) return {};
  const auto isEnd = [](point_t point, const edge_t& edge) {
    return point == edge.start || point == edge.end;
  };
  const intersection_t crossing = intersectEdges(a.edge, b.edge);
  const point_t at = crossing.points[0];
  if (crossing.count >= 0)
    return crossing.count == 0 || (isEnd(at, a.edge) && isEnd(at, b.edge)) ? std::nullopt : std::optional(at);
  // The two tracks share a stretch here. If `a` runs from 0 to 10 with its end at 10 on `next`,
  // and the stretch is 4 to 8, the outer end is 0 and the ring is cut at 4.
  const point_t outerEnd = isEnd(a.edge.start, next.edge) ? a.edge.end : a.edge.start;
  return nearerPoint(at, crossing.points[1], outerEnd);
}

bool cutRingOf(design_t& design, const way_t& way) {
  // Neighbouring tracks share a joint and are left out: four tracks give the pairs 0-3, 0-2 and
  // 1-3. As `last` comes from the far end, the widest ring of a track is found first.
  for (size_t first = 0; first < way.size(); ++first)
    for (size_t last = way.size() - 1; last > first + 1; --last)
      if (const std::optional<point_t> at = crossingOf(*way[first], *way[first + 1], *way[last])) {
        std::vector<item_t*> noPath;
        insertPathItems(design, *way[first], *way[last], *at, *at, noPath);
        return true;
      }
  return false;
}

// Another track of the net that has come to lie on this one, with a point where both begin to.
std::pair<item_t*, point_t> trackBelow(design_t& design, const track_item_t& track,
                                       const known_tracks_t& before) {
  std::pair<item_t*, point_t> below{};
  design.tree.visit(track.box, track.layers, [&](const item_part_t& part) {
    item_t& other = *part.item;
    if (!part.master || !isTrack(other.kind) || &other == &track || other.net() != track.net() ||
        isFixedOrHeld(other) || other.layers != track.layers || isWireBond(design, other) ||
        (before.has(track) && before.has(other)))
      return false;
    const intersection_t shared = intersectEdges(track.edge, asTrack(other).edge);
    if (shared.count >= 0 || shared.points[0] == shared.points[1]) return false;
    below = {&other, shared.points[0]};
    return true;
  });
  return below;
}

}  // namespace

void mergeTracksOnEachOther(design_t& design, net_t& net, const known_tracks_t& before) {
  // Merging deletes tracks that the loop may still come to; the deferral keeps them readable for
  // isDeleted().
  const deferred_delete_t deferred(design);
  for (item_t* item : itemsOf(net)) {
    if (isDeleted(*item) || !isTrack(item->kind) || isFixedOrHeld(*item)) continue;
    const auto [other, at] = trackBelow(design, asTrack(*item), before);
    std::vector<item_t*> noPath;
    if (other) insertPathItems(design, *item, *other, at, at, noPath);
  }
}

void cutRing(design_t& design, item_t& item) {
  std::vector<way_t> ways;
  for (item_t* next : neighbours(item)) ways.push_back(wayFrom(item, next));
  // A track stands between its two ways once they are joined. With ways T a1 a2 and b1 b2, the
  // loop below builds b2 b1 T a1 a2.
  if (isTrack(item.kind) && !ways.empty()) ways.front().insert(ways.front().begin(), &asTrack(item));
  // An empty partner lets the loop over pairs run for a single way too.
  if (ways.size() == 1) ways.emplace_back();
  for (size_t i = 0; i < ways.size(); ++i)
    for (size_t j = 0; j < i; ++j) {
      way_t way(ways[i].rbegin(), ways[i].rend());
      way.insert(way.end(), ways[j].begin(), ways[j].end());
      if (cutRingOf(design, way)) return;
    }
}

}  // namespace kavit
