/*
 * Bends the way between two items step by step around what it clashes with. In each step an
 * obstacle, with the routing that leaves it, becomes one ring, and the stretch of the way between
 * its first and last crossing with the ring is replaced by the shorter side that is not blocked.
 * Obstacles once got around are remembered, and later detours are tested against them. Steps go on
 * until no detour can be made, the way is too long or the user interrupts; after that only a way
 * without clashes counts as success.
 */
#include "tools/river/river_detour.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "checks/clearance_check.h"
#include "design/connectivity/reroot.h"
#include "geometry/intersect.h"
#include "router/pairs/route_following.h"
#include "router/search/closed_sides.h"
#include "runtime/program/user_interface.h"
#include "tools/fanout/fanout_chain.h"
#include "tools/river/river_outline.h"
#include "tools/river/river_smoothing.h"

namespace kavit {

namespace {

// A way that winds about longer than this, against the straight one, hardly ever gets through. What lies
// closer together than a few track widths may need more.
constexpr double LONGEST_WAY = 10;
constexpr int NEARBY = 10;

double lengthOf(const std::vector<point_t>& way) {
  double length = 0;
  for (size_t i = 1; i < way.size(); ++i) length += pointDistanceD(way[i - 1], way[i]);
  return length;
}

// Where a piece of the way meets a side of a ring.
struct ring_crossing_t {
  size_t piece = 0;
  int64_t along = 0;  // grows with the distance from the start of the piece
  size_t side = 0;
  point_t at;
};

// Only single meeting points are taken, so a piece that runs along a side gives none for that
// side.
std::vector<ring_crossing_t> crossingsInOrder(const std::vector<point_t>& way, const ring_t& ring) {
  std::vector<ring_crossing_t> crossings;
  box_t all;
  for (const point_t corner : ring) extendBoxByPoint(corner, all);
  for (size_t piece = 0; piece + 1 < way.size(); ++piece) {
    const box_t box = boxOfTwoPoints(way[piece], way[piece + 1]);
    if (!boxesOverlap(box, all)) continue;
    for (size_t side = 0; side < ring.size(); ++side) {
      const point_t next = ring[side + 1 == ring.size() ? 0 : side + 1];
      if (!boxesOverlap(box, boxOfTwoPoints(ring[side], next))) continue;
      const intersection_t meeting = intersectSegments(way[piece], way[piece + 1], ring[side], next);
      const point_t at = meeting.points[0];
      if (meeting.count == 1) crossings.push_back({piece, squaredDistance(way[piece], at), side, at});
    }
  }
  // A way through a corner of the ring meets two sides at the same distance; the stable sort keeps
  // these in the order of the sides.
  std::ranges::stable_sort(crossings, {},
                           [](const ring_crossing_t& c) { return std::pair(c.piece, c.along); });
  return crossings;
}

// In the order of the ring, both crossings included.
std::vector<point_t> wayAlongRing(const ring_t& ring, const ring_crossing_t& from,
                                  const ring_crossing_t& to) {
  // Side k starts at corner k. On a ring of 8, going from side 6 to side 1 passes (1 + 8 - 6) % 8
  // = 3 corners: 7, 0 and 1. When both crossings lie on one side and `to` comes before `from`, the
  // way has to go through all 8.
  size_t corners = (to.side + ring.size() - from.side) % ring.size();
  if (corners == 0 && squaredDistance(ring[to.side], to.at) < squaredDistance(ring[to.side], from.at))
    corners = ring.size();
  std::vector<point_t> way{from.at};
  for (size_t i = 1; i <= corners; ++i) way.push_back(ring[(from.side + i) % ring.size()]);
  way.push_back(to.at);
  return way;
}

// Pads first, then from left to right.
auto obstacleOrder(const item_t* item) {
  // False sorts before true, which puts pads first. A track counts by its left end, or by the
  // lower one if it is vertical.
  const auto placeOf = [](point_t p) { return std::pair(p.x, p.y); };
  const line_t ends =
      isTrack(item->kind) ? itemEndPoints(*item) : line_t{referencePoint(*item), referencePoint(*item)};
  return std::pair(!isPadKind(item->kind), std::min(placeOf(ends.start), placeOf(ends.end)));
}

// Changes the caller's way in place. Its first and last points stay where they are, since a detour
// replaces only corners between them; trial() relies on that to recognise the ends.
class detour_t {
 public:
  detour_t(design_t& design, const leg_track_t& track, const closed_sides_t& closed,
           std::vector<point_t>& way, item_t& from, item_t& to)
      : design_(design), track_(track), closed_(closed), way_(way), from_(from), to_(to) {
    // Counted as passed from the start, the target pad is no clash to bend around, yet detours
    // must keep clear of it unless they end at its reference point.
    if (isPadKind(to.kind)) passed_.push_back(&to);
  }

  // A pad whose open sides are turned away from the other end is left so far that the way gets around it.
  void goAroundEnds() {
    // With only two points there is no exit corner between the ends that could be moved.
    if (way_.size() > 2 && hasExits(from_)) goAround(from_, way_[1], referencePoint(to_));
    if (way_.size() > 2 && hasExits(to_)) goAround(to_, way_[way_.size() - 2], referencePoint(from_));
  }

  // Gets around the first obstacle for which that is possible.
  bool makeOne() {
    // An item may clash with several pieces, but is tried once per call. After a success the
    // pieces are different, so the caller starts again from the first one.
    std::unordered_set<const item_t*> tried(passed_.begin(), passed_.end());
    for (size_t piece = 0; piece + 1 < way_.size(); ++piece)
      for (item_t* clash : clashesOf(piece)) {
        if (!tried.insert(clash).second) continue;
        const auto& [obstacles, ring] = hindranceAt(*clash);
        if (!routeAroundOutline(ring)) continue;
        passed_.insert(passed_.end(), obstacles.begin(), obstacles.end());
        return true;
      }
    return false;
  }

  bool isClear() const {
    for (size_t piece = 0; piece + 1 < way_.size(); ++piece)
      if (!clashesOf(piece).empty()) return false;
    return true;
  }

 private:
  static bool hasExits(const item_t& end) { return hasRestrictedExits(end) && (end.sides & ALL_SIDES) != 0; }

  void goAround(item_t& end, point_t& exit, point_t towards) {
    // clashesOf() reports closed sides as their pad, so a clash with the end itself shows that the
    // way runs back across them.
    bool runsBack = false;
    for (size_t piece = 0; piece + 1 < way_.size(); ++piece)
      runsBack = runsBack || std::ranges::count(clashesOf(piece), &end) > 0;
    if (!runsBack) return;
    const coord_t spacing =
        spacingBetween(design_, item_kind_t::x_track, &track_.net, end.kind, &track_.net, track_.layer);
    // The ring lies the spacing and half the width away, before rounding to the grid. With width
    // 100, spacing 80 and grid 5 that is 130, while the exit is asked for at 280, so that the way
    // crosses the ring.
    const coord_t past = track_.width + 2 * spacing + 4 * design_.rules.trackGrid;  // beyond the ring
    const point_t near = std::exchange(exit, padExitPoint(end, towards, track_.layer, past));
    if (!routeAroundOutline(obstacleOutline(design_, end, track_))) exit = near;
  }

  struct hindrance_t {
    std::vector<item_t*> obstacles;
    ring_t ring;  // around all of them
  };

  // What cannot be got around is met again after every detour.
  const hindrance_t& hindranceAt(item_t& clash) {
    // An empty list marks an entry that was not built yet, which works because obstaclesAt() gives
    // at least the clash itself. References into the map stay valid while it grows.
    hindrance_t& known = hindrances_[&clash];
    if (!known.obstacles.empty()) return known;
    known.obstacles = obstaclesAt(clash);
    for (item_t* obstacle : known.obstacles)
      known.ring = mergeOutlines(known.ring, obstacleOutline(design_, *obstacle, track_));
    return known;
  }

  bool isPassed(const item_t* item) const { return std::ranges::count(passed_, item) > 0; }
  // What it ends on decides how far its copper counts.
  track_item_t trial(point_t from, point_t to) const {
    track_item_t track = trialTrack(design_, track_.net, {from, to}, track_.width, track_.layer);
    // The ends are recognised by position, so a leg of a detour that is still being tested is tied
    // to them as well.
    if (from == way_.front()) track.start.push(&from_);
    if (to == way_.back()) track.end.push(&to_);
    return track;
  }

  std::vector<item_t*> clashesOf(size_t piece) const {
    std::vector<item_t*> clashes;
    track_item_t track = trial(way_[piece], way_[piece + 1]);
    // A pad with several closed sides in the way can be listed more than once; makeOne() skips the
    // repetitions.
    forEachConflict(design_, track, [&](item_t& other) {
      item_t* pad = closed_.padOf(other);
      if (&other != &track) clashes.push_back(pad ? pad : &other);
      return false;
    });
    std::ranges::stable_sort(clashes, {}, obstacleOrder);
    return clashes;
  }

  // A pad or via with the routing that leaves it on this layer.
  std::vector<item_t*> obstaclesAt(item_t& clash) const {
    std::vector<item_t*> obstacles{&clash};
    if (!isPadKind(clash.kind) || clash.net() == &track_.net || !padHasFanout(design_, clash))
      return obstacles;
    // From here on the start contacts lead back to the pad, so that the walk from the far end of
    // the chain arrives at it.
    rerootAtItem(design_, clash);
    const auto leaves = std::ranges::find_if(clash.end, [this](const item_t* item) {
      return isTrack(item->kind) && item->layers.contains(track_.layer);
    });
    if (leaves == clash.end.end()) return obstacles;
    std::vector<item_t*> chain;
    // Whatever lies beyond a change to another layer is dropped again. If a track on this layer, a
    // via, a track on another layer, a via and a track on this layer follow the pad, only the
    // first track and the first via remain.
    for (item_t* item = &followChainToBranch(**leaves); item && item != &clash; item = item->start.first()) {
      if (!item->layers.contains(track_.layer))
        chain.clear();
      else if ((isTrack(item->kind) || isPadKind(item->kind)) && !isPassed(item))
        chain.push_back(item);
    }
    // mergeOutlines() drops a ring that does not meet the one built so far, so the chain is added
    // from the pad outwards.
    obstacles.insert(obstacles.end(), chain.rbegin(), chain.rend());
    return obstacles;
  }

  bool isBlocked(point_t from, point_t to) const {
    track_item_t track = trial(from, to);
    const box_t near = clearanceRegion(design_, track, 1);
    // Other clashes do not block a detour: they show up as clashes of the new way in the next
    // round.
    return !itemClearOfFixedUnassigned(design_, track) || std::ranges::any_of(passed_, [&](item_t* item) {
      const bool endsThere =
          item->net() == &track_.net && (referencePoint(*item) == from || referencePoint(*item) == to);
      return !endsThere && boxesOverlap(item->box, near) && !itemsSeparated(design_, track, *item);
    });
  }

  // None when it is blocked.
  std::optional<double> detourWayLength(const std::vector<point_t>& way) const {
    double length = 0;
    for (size_t i = 0; i + 1 < way.size(); ++i) {
      // A crossing that falls on a corner of the ring gives a leg without length, which needs no
      // test.
      if (way[i] != way[i + 1] && isBlocked(way[i], way[i + 1])) return std::nullopt;
      length += pointDistanceD(way[i], way[i + 1]);
    }
    return length;
  }

  bool routeAroundOutline(const ring_t& ring) {
    const std::vector<ring_crossing_t> crossings = crossingsInOrder(way_, ring);
    // A way that only touches the ring at one point has no stretch to replace.
    if (crossings.empty() || crossings.front().at == crossings.back().at) return false;
    const ring_crossing_t &entry = crossings.front(), &exit = crossings.back();
    const std::vector<point_t> with = wayAlongRing(ring, entry, exit);
    // Built from exit to entry in the order of the ring, then reversed, this leads from entry to
    // exit around the other side.
    std::vector<point_t> against = wayAlongRing(ring, exit, entry);
    std::ranges::reverse(against);

    constexpr double EQUAL = 0.01;  // sums of the same lengths in another order
    const std::optional<double> lengthWith = detourWayLength(with), lengthAgainst = detourWayLength(against);
    if (!lengthWith && !lengthAgainst) return false;
    // Nearly equal lengths go to the side against the ring, whatever the rounding: 300 is not less
    // than 300.004 - 0.01. A blocked side loses to one that is free.
    const bool goesWith = !lengthAgainst || (lengthWith && *lengthWith < *lengthAgainst - EQUAL);
    const std::vector<point_t>& detour = goesWith ? with : against;
    const auto after = [this](size_t piece) { return way_.begin() + static_cast<ptrdiff_t>(piece) + 1; };
    // With four points, an entry on piece 0 and an exit on piece 2, points 1 and 2 give way to the
    // detour. When both lie on the same piece, nothing is erased and the detour is put between its
    // ends.
    way_.insert(way_.erase(after(entry.piece), after(exit.piece)), detour.begin(), detour.end());
    way_.erase(std::unique(way_.begin(), way_.end()), way_.end());
    return true;
  }

  design_t& design_;
  const leg_track_t& track_;
  const closed_sides_t& closed_;
  std::vector<point_t>& way_;
  item_t &from_, &to_;
  std::unordered_map<const item_t*, hindrance_t> hindrances_;
  std::vector<item_t*> passed_;  // later detours must keep away from these
};

}  // namespace

bool detourObstacles(design_t& design, const leg_track_t& track, const closed_sides_t& closed,
                     std::vector<point_t>& way, item_t& from, item_t& to) {
  // Ends 1000 apart with a track width of 100 allow 10 * (1000 + 10 * 100) = 20000.
  const double longest = LONGEST_WAY * (pointDistanceD(way.front(), way.back()) + NEARBY * track.width);
  detour_t detour(design, track, closed, way, from, to);
  detour.goAroundEnds();
  // Copied after goAroundEnds(), so that a failure gives up the detours but keeps the exits that
  // were moved.
  const std::vector<point_t> straight = way;
  // The length is tested before each detour, so the last one may exceed the limit; isClear() alone
  // decides about the result.
  while (!checkInterrupt() && lengthOf(way) < longest && detour.makeOne()) {
  }
  if (detour.isClear()) return true;
  way = straight;
  return false;
}

}  // namespace kavit
