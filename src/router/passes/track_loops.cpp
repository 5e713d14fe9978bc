#include "router/passes/track_loops.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "geometry/grid.h"
#include "router/passes/octagon.h"
#include "router/path/traceback.h"
#include "router/search/closed_sides.h"

namespace kavit {

namespace {

// Coordinates are whole numbers, so that run and rise of a diagonal may differ by one unit.
bool runsInEightDirections(point_t from, point_t to) {
  const int64_t dx = std::abs(int64_t{to.x} - from.x), dy = std::abs(int64_t{to.y} - from.y);
  return dx == 0 || dy == 0 || std::abs(dx - dy) <= 1;
}

// A loop leaves the track in one slot of its length and returns in the next, on one of its two sides.
struct loop_t {
  int slot = 0, side = 1;
  coord_t height = 0;

  // Neighbours on the same side would share a leg.
  bool meets(const loop_t& other) const {
    const int apart = std::abs(slot - other.slot);
    return apart == 0 || (apart == 1 && side == other.side);
  }
};

class loop_finder_t {
 public:
  loop_finder_t(design_t& design, net_t& net, const straight_track_t& track, const box_t& board)
      : design_(design), net_(net), track_(track), board_(board), grid_(std::max(design.rules.trackGrid, 1)) {
    const point_t from = track.edge.start, to = track.edge.end;
    along_ = {(to.x > from.x) - (to.x < from.x), (to.y > from.y) - (to.y < from.y)};
    length_ = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
    scale_ = along_.x != 0 && along_.y != 0 ? std::numbers::sqrt2 : 1;
    // Legs that lie closer to each other couple, and the signal takes the short way.
    const coord_t clearance = design.spacing.trackClearance[track.layer];
    const coord_t apart = track.width + std::max(clearance, 2 * track.width);
    pitch_ = gridAbove(static_cast<coord_t>(apart / scale_), grid_);
    const coord_t start = along_.x != 0 ? from.x : from.y;
    first_ = (along_.x != 0 ? along_.x : along_.y) > 0 ? gridAbove(start, grid_) - start
                                                       : start - gridBelow(start, grid_);
    collectOwnCopper(clearance + track.width / 2.0);
  }

  std::vector<point_t> way(double extra) {
    const coord_t wanted = heightFor(extra);
    std::vector<loop_t> loops;
    for (const loop_t& place : places(wanted)) {
      if (extra <= 0) break;
      loop_t loop = place;
      loop.height = std::min(heightFor(extra), place.height);
      if (std::ranges::any_of(loops, [&](const loop_t& other) { return other.meets(loop); }) ||
          !topIsClear(loop))
        continue;
      loops.push_back(loop);
      extra -= 2 * scale_ * loop.height;
    }
    return loops.empty() ? wayBesidePins(extra) : wayOver(loops);
  }

 private:
  // Not lower than the track is wide.
  coord_t heightFor(double extra) const {
    const double height = std::min<double>(extra / (2 * scale_), MAXCOORD / 4);
    return gridAbove(std::max(static_cast<coord_t>(height) + 1, track_.width), grid_);
  }
  coord_t positionOf(int slot) const { return first_ + slot * pitch_; }
  point_t pointAt(int slot, coord_t height) const {
    const coord_t at = positionOf(slot);
    const point_t start = track_.edge.start;
    return {start.x + along_.x * at - along_.y * height, start.y + along_.y * at + along_.x * height};
  }

  // The loop must not touch the rest of its net: that would be a short cut.
  void collectOwnCopper(double distance) {
    for (const item_t* item : itemsOf(net_)) {
      if (!item->layers.contains(track_.layer)) continue;
      if (isTrack(item->kind) && asTrack(*item).edge == track_.edge) continue;
      const octagon_t copper = octagonOf(*item, track_.layer);
      if (copper.isEmpty()) continue;
      ownCopper_.push_back({copper, copper, isPadKind(item->kind)});
      ownCopper_.back().room.grow(distance);
    }
  }
  bool isClear(point_t from, point_t to, bool leavesPin = false) {
    if (!pointInBox(from, board_) || !pointInBox(to, board_)) return false;
    const octagon_t line(from, to), start(from, from);
    if (std::ranges::any_of(ownCopper_, [&](const own_copper_t& own) {
          return own.room.overlaps(line) && !(leavesPin && own.isPin && own.copper.overlaps(start));
        }))
      return false;
    track_item_t trial = trialTrack(design_, net_, {from, to}, track_.width, track_.layer);
    return itemIsClear(design_, trial, NEW_ROUTING);
  }
  bool topIsClear(const loop_t& loop) {
    const coord_t height = loop.side * loop.height;
    return isClear(pointAt(loop.slot, height), pointAt(loop.slot + 1, height));
  }

  // How far a leg can reach.
  coord_t freeHeight(int slot, int side, coord_t wanted) {
    const auto reaches = [&](coord_t height) {
      return isClear(pointAt(slot, 0), pointAt(slot, side * height));
    };
    if (reaches(wanted)) return wanted;
    coord_t free = 0, blocked = wanted / grid_;
    while (blocked - free > 1) {
      const coord_t middle = free + (blocked - free) / 2;
      (reaches(middle * grid_) ? free : blocked) = middle;
    }
    return free * grid_;
  }

  // Where loops fit: the highest first, so that there are few of them, and those near the middle of the
  // track.
  std::vector<loop_t> places(coord_t wanted) {
    std::vector<loop_t> found;
    const int slots = length_ > first_ ? (length_ - first_) / pitch_ : 0;
    for (const int side : {1, -1}) {
      coord_t before = slots > 0 ? freeHeight(0, side, wanted) : 0;
      for (int slot = 0; slot < slots; ++slot) {
        const coord_t next = freeHeight(slot + 1, side, wanted);
        loop_t loop{slot, side, std::min(before, next)};
        before = next;
        while (loop.height >= track_.width && !topIsClear(loop))
          loop.height = gridBelow(loop.height - loop.height / 4 - 1, grid_);
        if (loop.height >= track_.width) found.push_back(loop);
      }
    }
    const auto fromMiddle = [slots](const loop_t& loop) { return std::abs(2 * loop.slot + 1 - slots); };
    std::ranges::stable_sort(found, [&](const loop_t& a, const loop_t& b) {
      return a.height != b.height ? a.height > b.height : fromMiddle(a) < fromMiddle(b);
    });
    return found;
  }

  // Between near pins no loop fits, but the whole way may leave both of them sideways. They stand as they do,
  // and legs that couple are better than a signal that comes too early.
  std::vector<point_t> wayBesidePins(double extra) {
    if (scale_ * length_ < track_.width + design_.spacing.trackClearance[track_.layer]) return {};
    const closed_sides_t closed(design_, net_);
    const coord_t wanted = heightFor(extra), step = std::max(gridBelow(pitch_ / 16, grid_), grid_);
    const point_t start = track_.edge.start, end = track_.edge.end;
    for (coord_t height = wanted; height <= wanted + 2 * pitch_; height += step)
      for (const int side : {1, -1}) {
        const point_t by{-side * along_.y * height, side * along_.x * height};
        const point_t from{start.x + by.x, start.y + by.y}, to{end.x + by.x, end.y + by.y};
        if (isClear(from, to) && isClear(start, from, true) && isClear(end, to, true))
          return {start, from, to, end};
      }
    return {};
  }

  std::vector<point_t> wayOver(std::vector<loop_t>& loops) const {
    std::ranges::sort(loops, {}, &loop_t::slot);
    std::vector<path_point_t> points;
    const auto add = [&](point_t at) { appendPathPoint(points, at, track_.layer); };
    add(track_.edge.start);
    for (const loop_t& loop : loops) {
      const coord_t height = loop.side * loop.height;
      add(pointAt(loop.slot, 0));
      add(pointAt(loop.slot, height));
      add(pointAt(loop.slot + 1, height));
      add(pointAt(loop.slot + 1, 0));
    }
    add(track_.edge.end);
    std::vector<point_t> way;
    for (const path_point_t& point : points) way.push_back(point.at);
    return way;
  }

  design_t& design_;
  net_t& net_;
  const straight_track_t& track_;
  const box_t& board_;
  coord_t grid_, pitch_, first_, length_;  // along the track, where one step changes a coordinate by one
  point_t along_;
  double scale_;  // the length of such a step
  struct own_copper_t {
    octagon_t copper, room;  // the room includes its distance
    bool isPin;
  };
  std::vector<own_copper_t> ownCopper_;
};

}  // namespace

std::vector<point_t> wayWithLoops(design_t& design, net_t& net, const straight_track_t& track,
                                  const box_t& board, double extra) {
  const edge_t& edge = track.edge;
  if (edge.isArc() || edge.start == edge.end || !runsInEightDirections(edge.start, edge.end)) return {};
  return loop_finder_t(design, net, track, board).way(extra);
}

}  // namespace kavit
