/*
 * Cuts loops out of a path of track and via records and smooths small jogs in what is left.
 * simplifyPath works on geometry alone and joins two records where they meet, while tidyPathJogs
 * may lay tracks on new lines and asks for clearance before it does. Tracks that are no longer
 * needed can shrink to zero length on the way, and dropPoints takes them out at the end. The
 * changes keep each record starting where the one behind it ends.
 */
#include "router/path/path_cleanup.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "design/items/item_geometry.h"
#include "geometry/coordinate.h"
#include "geometry/intersect.h"
#include "geometry/nearest_point.h"
#include "router/search/crossing_prices.h"
#include "router/search/search.h"
#include "runtime/program/user_interface.h"

namespace kavit {

namespace {

bool isPoint(const path_record_t& record) {
  return record.kind == path_record_t::track && record.edge.start == record.edge.end;
}
bool isLength(const path_record_t& record) {
  return record.kind == path_record_t::track && !isPoint(record);
}

// A path of nothing but a point keeps it.
void dropPoints(path_t& path) {
  // An empty path passes this test too, so the size is capped rather than set to 1, which would
  // make up a record.
  if (std::ranges::all_of(path, isPoint))
    path.resize(std::min<size_t>(path.size(), 1));
  else
    std::erase_if(path, isPoint);
}

// --- Loops ---

// Where the way from `first` can go straight on to `second`.
std::optional<point_t> meetingPoint(const path_record_t& first, const path_record_t& second) {
  if (isLength(first) && isLength(second) && first.layer == second.layer) {
    // Just one common point will do, as both tracks are to be cut there.
    const intersection_t meeting =
        intersectSegments(first.edge.start, first.edge.end, second.edge.start, second.edge.end);
    return meeting.count == 1 ? std::optional(meeting.points[0]) : std::nullopt;
  }
  // Two vias, or two tracks that did not qualify above, have no meeting point. Past this line
  // there is one of each kind.
  if (first.kind == second.kind) return std::nullopt;
  const path_record_t &track = first.kind == path_record_t::track ? first : second,
                      &via = first.kind == path_record_t::track ? second : first;
  // The via must reach the layer of the track, and its centre must lie exactly on it.
  const bool meets = isLength(track) && via.layers.contains(track.layer) &&
                     pointSegmentDistance(via.position, track.edge.start, track.edge.end) == 0;
  return meets ? std::optional(via.position) : std::nullopt;
}

bool shortcutPath(path_t& path) {
  for (size_t i = 0; i < path.size(); ++i) {
    // Starts two records on, since neighbours meet anyway and have nothing between them.
    for (size_t j = i + 2; j < path.size(); ++j) {
      const std::optional<point_t> point = meetingPoint(path[i], path[j]);
      if (!point) continue;
      // Record i is nearer the target, so its start and the end of record j move to the meeting
      // point, while a via keeps its place. With i = 1 and j = 4, records 2 and 3 go.
      if (path[i].kind == path_record_t::track) path[i].edge.start = *point;
      if (path[j].kind == path_record_t::track) path[j].edge.end = *point;
      path.erase(path.begin() + static_cast<ptrdiff_t>(i) + 1, path.begin() + static_cast<ptrdiff_t>(j));
      return true;
    }
  }
  return false;
}

// --- Jogs ---

bool isDiagonal(const edge_t& edge) {
  return edge.start.x != edge.end.x && edge.start.y != edge.end.y;
}

// Whether the track leaves the pads alone that can only be entered at the angle of their component.
bool entersTurnedPadsRight(const search_t& search, point_t from, point_t to, int layer) {
  const coord_t half = search.current.halfWidth[static_cast<size_t>(layer)];
  bool isRight = true;
  search.design.tree.visit(grownBox(boxOfTwoPoints(from, to), half), spanOf(layer, layer),
                           [&](const item_part_t& part) {
                             // Only pads of the current net at an odd angle matter. A track may
                             // come near one only if it starts or ends exactly at its reference
                             // point.
                             if (part.item->net() != search.current.net || !padAtOddAngle(*part.item))
                               return false;
                             const point_t position = referencePoint(*part.item);
                             isRight = position == from || position == to;
                             return true;
                           });
  return isRight;
}

// Works in place: tracks that are used up become points and are erased only at the end, so indices
// and pointers into the path hold through all passes.
class jog_tidy_t {
 public:
  jog_tidy_t(search_t& search, path_t& path) : search_(search), path_(path) {}

  void run() {
    // Starts at 1, so a track at the target end is not merged into the one behind it in this pass.
    for (size_t i = 1; i < path_.size(); ++i) joinShortPair(i);
    // Corners with one track between come first, then those with two. The count asks for both
    // outer tracks as well, and each success turns the tracks between into points, so the inner
    // loop ends.
    for (const size_t between : {size_t{1}, size_t{2}})
      for (size_t i = 0; i < path_.size(); ++i)
        while (lengthCount() > between + 1 && cutCorner(i, between)) {
        }
    for (size_t i = 0; i < path_.size(); ++i) joinStraight(i);
    dropPoints(path_);
  }

 private:
  size_t lengthCount() const {
    return static_cast<size_t>(
        std::ranges::count_if(path_, [](const auto& record) { return !isPoint(record); }));
  }
  // The next track towards the source; none where a via comes first.
  path_record_t* next(const path_record_t* record) {
    // Points left by earlier steps are skipped. As a via ends the look ahead, the passes join
    // tracks of one layer only.
    for (const path_record_t* end = path_.data() + path_.size(); ++record != end;)
      if (!isPoint(*record))
        return record->kind == path_record_t::track ? &path_[static_cast<size_t>(record - path_.data())]
                                                    : nullptr;
    return nullptr;
  }
  bool isShort(const path_record_t& record) const {
    const coord_t width = search_.current.fullWidth[record.layer];
    return pointDistance(record.edge.start, record.edge.end) < 2 * width;
  }
  // With tracks at 45 degrees only, no others may come out.
  bool isAllowed(point_t from, point_t to) const {
    const int64_t dx = std::abs(int64_t{to.x} - from.x), dy = std::abs(int64_t{to.y} - from.y);
    return search_.design.options.angle != 45 || dx == 0 || dy == 0 || dx == dy;
  }

  void joinShortPair(size_t i) {
    path_record_t& first = path_[i];
    if (!isLength(first) || !isShort(first)) return;
    path_record_t* second = next(&first);
    // At least one of the two must slant; two short tracks at a right angle stay.
    if (!second || !isShort(*second) || (!isDiagonal(first.edge) && !isDiagonal(second->edge))) return;
    const point_t from = second->edge.start, to = first.edge.end;
    if (!isAllowed(from, to) || !tempTrackIsClear(search_, from, to, first.layer)) return;
    // (0, 0) to (50, 50) to (100, 0) becomes (0, 0) to (100, 0). The record nearer the source
    // takes it all, so the loop can go on to join it with the next.
    second->edge.end = to;
    first.edge.start = to;
  }

  // Runs two tracks on to where their lines meet, in place of the tracks between them.
  bool cutCorner(size_t i, size_t between) {
    path_record_t& first = path_[i];
    if (!isLength(first)) return false;
    std::array<path_record_t*, 2> middle{};
    path_record_t* last = &first;
    for (size_t k = 0; k <= between && last; ++k) {
      last = next(last);
      if (k < between) middle[k] = last;
    }
    if (!last) return false;
    const std::optional<point_t> corner = intersectSegmentLines(first.edge, last->edge);
    if (!corner) return false;
    const coord_t width = search_.current.fullWidth[first.layer];
    // The lines may meet far away, so the corner must lie within one track width of the box around
    // at least one of the two tracks.
    const auto isNear = [&](const edge_t& edge) {
      const box_t around = grownBox(boxOfTwoPoints(edge.start, edge.end), width);
      return boxStrictlyInside({*corner, *corner}, around);
    };
    const point_t to = first.edge.end, from = last->edge.start;
    // The corner is cut to whole coordinates, which can put a piece slightly off its angle;
    // isAllowed turns that down where only 45 degrees are wanted.
    if ((!isNear(first.edge) && !isNear(last->edge)) || !isAllowed(*corner, to) ||
        !isAllowed(from, *corner) || !segmentIsClear(search_, *corner, to, first.layer) ||
        !segmentIsClear(search_, from, *corner, first.layer))
      return false;
    // (0, 0) to (0, 40), (0, 40) to (10, 50) and (10, 50) to (80, 50) get the corner (0, 50), and
    // the track between shrinks to that point.
    first.edge.start = last->edge.end = *corner;
    for (size_t k = 0; k < between; ++k) middle[k]->edge = {*corner, *corner};
    return true;
  }

  void joinStraight(size_t i) {
    path_record_t& first = path_[i];
    if (!isLength(first)) return;
    path_record_t* second = next(&first);
    // Zero means that all three points are in line. No clearance check is needed, as the joined
    // track covers no ground that the two did not cover.
    if (!second || crossProduct(second->edge.start, second->edge.end, first.edge.end) != 0) return;
    second->edge.end = first.edge.end;
    first.edge.start = first.edge.end;
  }

  search_t& search_;
  path_t& path_;
};

}  // namespace

void simplifyPath(path_t& path) {
  // Each cut takes out at least one record, so the loop ends. An interrupt takes effect between
  // two cuts, when the path is joined up.
  while (shortcutPath(path) && !checkInterrupt()) {
  }
  dropPoints(path);
}

void tidyPathJogs(search_t& search, path_length_t& way) {
  if (way.path.size() < 3) return;
  jog_tidy_t(search, way.path).run();
  // Records have gone and tracks have moved, so both totals are taken anew. Vias are counted but
  // add no length.
  way.count = static_cast<int>(way.path.size());
  way.length = 0;
  for (const path_record_t& record : way.path)
    if (record.kind == path_record_t::track) way.length += pointDistanceD(record.edge.start, record.edge.end);
}

bool segmentIsClear(search_t& search, point_t from, point_t to, int layer) {
  // At a width of 100, a slanted track without smoothing may be up to 1000 long.
  const coord_t longest = 10 * search.current.fullWidth[static_cast<size_t>(layer)];
  if (!search.design.options.smoothing && isDiagonal({from, to}) && pointDistance(from, to) > longest)
    return false;
  return entersTurnedPadsRight(search, from, to, layer) && tempTrackIsClear(search, from, to, layer);
}

std::optional<point_t> intersectSegmentLines(const edge_t& a, const edge_t& b) {
  // An upright line has no finite slope, so it is told apart here and gets its own branch below.
  const bool uprightA = a.start.x == a.end.x, uprightB = b.start.x == b.end.x;
  const auto slopeOf = [](const edge_t& e) {
    // The factor turns the differences into doubles, so that coordinates far apart cannot
    // overflow.
    return (double{1} * e.end.y - e.start.y) / (double{1} * e.end.x - e.start.x);
  };
  const double slopeA = uprightA ? 0 : slopeOf(a), slopeB = uprightB ? 0 : slopeOf(b);
  // Two upright lines both have slope 0 here and so count as parallel. After this test either one
  // line is upright or the slopes differ by more than 0.1, so no division below is by zero.
  if (uprightA == uprightB && std::abs(slopeA - slopeB) <= 0.1) return std::nullopt;
  const double atA = a.start.y - slopeA * a.start.x, atB = b.start.y - slopeB * b.start.x;
  double x, y;
  if (uprightA) {
    x = a.start.x;
    y = slopeB * x + atB;
  } else if (uprightB) {
    x = b.start.x;
    y = slopeA * x + atA;
  } else if (slopeA == 0) {
    y = a.start.y;
    x = (y - atB) / slopeB;
  } else if (slopeB == 0) {
    y = b.start.y;
    x = (y - atA) / slopeA;
  } else {
    // Slope 1 through (0, 0) and slope -1 through (0, 20) give x = 20 / 2 = 10 and y = 10.
    x = (atB - atA) / (slopeA - slopeB);
    y = slopeA * x + atA;
  }
  return point_t{truncateToCoord(x), truncateToCoord(y)};
}

}  // namespace kavit
