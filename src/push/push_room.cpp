// Answers the search whether there would be room if neighbours were pushed. Nothing on the board changes:
// every trial item lies on the stack.
#include <algorithm>
#include <array>

#include "checks/clearance_check.h"
#include "geometry/grid.h"
#include "push/push_neighbours.h"
#include "push/push_settle.h"

namespace kavit {

// --- Pads and vias where they stand ---

namespace {

// The index is the number of a side, and the same number is its bit in the masks of sides, so the
// order must not change.
constexpr std::array<push_frame_t, 4> DIRECTIONS{{{push_axis_t::x, true},
                                                  {push_axis_t::y, true},
                                                  {push_axis_t::x, false},
                                                  {push_axis_t::y, false}}};  // left, bottom, right, top

// The axis has to be set before the reversal, which turns whatever direction is current.
void setPushDirection(push_engine_t& push, push_frame_t direction) {
  setPushAxis(push, direction.axis);
  if (direction.reversed) reversePushDirection(push);
}

bool padHasRoom(push_engine_t& push, item_part_t& pad) {
  const bool room = std::ranges::all_of(DIRECTIONS, [&](push_frame_t direction) {
    setPushDirection(push, direction);
    push_node_t& node = pushNodeOf(push, pad);
    // The target is where the pad already stands. The push therefore only asks whether the
    // neighbours that are too close can make way, and the pad has room if it is not held short of
    // its own place in any of the four directions.
    pushNodeTo(push, node, node.core.front, PUSH_DEPTH, UNLIMITED_PUSH);
    return node.forward.headLevel() >= node.core.front;
  });
  freePushNodes(push);
  return room;
}

// A via may also give way itself, if only to one side.
bool viaHasRoom(push_engine_t& push, item_part_t& via, push_axis_t axis) {
  setPushAxis(push, axis);
  push_node_t& node = pushNodeOf(push, via);
  const auto advance = [&] {
    // Read from the node on each call, because after the reversal its core is seen from the other
    // side.
    const coord_t target = node.core.front + node.parts.front().backMargin;
    pushNodeTo(push, node, target, PUSH_DEPTH, UNLIMITED_PUSH);
    return node.forward.headLevel() >= target;
  };
  bool room = advance();
  if (!room) {
    // The forward result is kept in the node. Advancing from the other side as well gives the
    // second limit, and the via has room if the two leave a place between them.
    reversePushDirection(push);
    advance();
    room = profilesCompatible(node);
  }
  freePushNodes(push);
  return room;
}

}  // namespace

bool pointItemHasRoom(push_engine_t& push, item_part_t& item) {
  switch (item.kind) {
    case item_kind_t::pad:
    case item_kind_t::bond_pad:
      return padHasRoom(push, item);
    case item_kind_t::via:
      // Each axis is an operation of its own, with its nodes freed before the next begins, and
      // both have to succeed.
      return viaHasRoom(push, item, push_axis_t::x) && viaHasRoom(push, item, push_axis_t::y);
    default:
      return true;
  }
}

// --- Ways out of a rectangle ---

namespace {

// Tests for one side at a time whether a track could leave the rectangle there. A quick look at
// the strip outside the side comes first, and then trial tracks are pushed along a way of at most
// two pieces. It only refers to the engine and the test, which must outlive it.
class exit_trial_t {
 public:
  exit_trial_t(push_engine_t& push, const exit_test_t& test) : push_(push), test_(test) {}

  bool hasRoom(int side);

 private:
  struct obstacle_t {
    item_part_t* item;
    frame_box_t extent;
  };
  // Where one end of a trial track can lie, across the track.
  struct reach_t {
    push_axis_t axis = push_axis_t::x;
    coord_t from = 0, to = 0;
    // The farthest place on the way between two points that it allows.
    point_t towards(point_t target, point_t start) const {
      coord_t point_t::*along = axis == push_axis_t::x ? &point_t::x : &point_t::y;
      const auto [low, high] = std::minmax({target.*along, start.*along});
      const auto [least, most] = std::minmax({from, to});
      // The range may be given in either order. The second clamp keeps the point between start and
      // target: from 40 towards 100, a range of 20 to 70 gives 70, while a range of 0 to 30 gives
      // 40, which is no progress.
      target.*along = std::clamp(std::clamp(target.*along, least, most), low, high);
      return target;
    }
  };
  struct trial_t {
    bool room = false;
    // At the point the trial track was drawn from, and at the one it was drawn to.
    reach_t first, second;
  };
  // From the item sideways to where the way out begins, and out.
  struct way_t {
    point_t start, turn, end;
  };

  bool stripHasRoom(int side);
  coord_t stripReach(std::vector<obstacle_t>& obstacles) const;
  way_t wayOut(int side) const;
  coord_t nearestGap(const push_frame_t& frame, const frame_box_t& item, coord_t v) const;
  trial_t tryTrack(point_t from, point_t to);

  push_engine_t& push_;
  const exit_test_t& test_;
};

bool exit_trial_t::hasRoom(int side) {
  // A side on which the rectangle did not grow offers no way out, and the cheap strip test spares
  // the trial tracks where it fails.
  if (test_.grown[side] == test_.rectangle || !stripHasRoom(side)) return false;
  way_t way = wayOut(side);
  if (way.start != way.turn) {
    const trial_t trial = tryTrack(way.start, way.turn);
    // The sideways piece can be pushed outwards as a whole, so the way out starts from the
    // farthest place it reaches. Start and turn now coincide, which also tells the last step that
    // this piece has been dealt with.
    if (trial.room) way.start = way.turn = trial.second.towards(way.end, way.turn);
  }
  if (way.turn != way.end) {
    const trial_t trial = tryTrack(way.turn, way.end);
    if (!trial.room) return false;
    // The way out can itself shift towards the start. If it gets there, no sideways piece is
    // needed; otherwise the last line tries one again with the new turn, even if the first attempt
    // had failed.
    way.turn = trial.first.towards(way.start, way.turn);
  }
  return way.turn == way.start || tryTrack(way.start, way.turn).room;
}

// --- The strip just outside the side ---

bool exit_trial_t::stripHasRoom(int side) {
  const push_frame_t out = DIRECTIONS[static_cast<size_t>(side)];
  // Things in the strip make way across the way out, so the operation is set to the other axis.
  const push_axis_t across = out.axis == push_axis_t::x ? push_axis_t::y : push_axis_t::x;
  setPushAxis(push_, across);
  const push_frame_t& frame = push_.operation().frame;
  const coord_t margin = toCoord(test_.fullWidth * test_.stripWidths) + 1;

  const frame_box_t exit = out.rectToPushFrame(test_.rectangle);
  const box_t strip = out.pushFrameToBox({exit.front + 1, exit.front, exit.low - margin, exit.high + margin});
  std::vector<obstacle_t> ahead, behind;
  push_.design().tree.visit(strip, spanOf(test_.layer, test_.layer), [&](item_part_t& other) {
    if (!other.selfContained || other.kind == item_kind_t::power_plane) return false;
    // Boxes that merely touch the strip do not count; they have to reach into it.
    if (other.box.ll.x >= strip.ur.x || strip.ll.x >= other.box.ur.x || other.box.ll.y >= strip.ur.y ||
        strip.ll.y >= other.box.ur.y)
      return false;
    if (frame.runsAlongPush(other.kind) && itemPushable(push_.design(), *other.item)) return false;
    const frame_box_t extent = frame.rectToPushFrame(other.box);
    if (extent.back >= exit.high) ahead.push_back({&other, extent});
    // Kept in the reversed frame, since their reach is computed after the reversal below.
    if (extent.front <= exit.low)
      behind.push_back({&other, push_frame_t{across, true}.rectToPushFrame(other.box)});
    return false;
  });
  const coord_t highest = stripReach(ahead);
  if (highest == MAXCOORD) return true;
  // `stripReach` takes the cores from the current frame, which has to match that of the extents
  // gathered for `behind`.
  reversePushDirection(push_);
  const coord_t lowest = stripReach(behind);
  // The lower limit comes with its sign turned, so the sum is the width of the range left for the
  // centre. Limits of 80 and 30 give 80 - 30 = 50, which is room; limits of 20 and 30 give -10,
  // which is not.
  return lowest == MAXCOORD || highest + lowest >= 0;
}

// How far the centre of a track can go when everything up to the nearest fixed obstacle moves together.
// MAXCOORD: nothing limits it.
coord_t exit_trial_t::stripReach(std::vector<obstacle_t>& obstacles) const {
  const design_t& design = push_.design();
  const obstacle_t* fixed = nullptr;
  for (const obstacle_t& obstacle : obstacles)
    if (!itemPushable(design, *obstacle.item->item) && (!fixed || obstacle.extent.back < fixed->extent.back))
      fixed = &obstacle;
  if (!fixed) return MAXCOORD;
  // Copied, because `fixed` points into the vector that is about to lose elements and be sorted.
  const obstacle_t limit = *fixed;
  std::erase_if(obstacles, [&](const obstacle_t& other) { return other.extent.front > limit.extent.back; });
  // The farthest comes first: each item is packed against the one beyond it, starting at the fixed
  // obstacle.
  std::ranges::stable_sort(obstacles, [](const obstacle_t& a, const obstacle_t& b) {
    return std::pair(a.extent.back, a.extent.front) > std::pair(b.extent.back, b.extent.front);
  });

  obstacle_t last = limit;
  coord_t shift = 0;  // of the last one, towards the fixed obstacle
  for (const obstacle_t& next : obstacles) {
    const coord_t spacing = itemPairSpacing(design, *last.item, *next.item);
    // Such an item neither has to keep away from the last one nor becomes the last itself.
    if (next.item->item->net() == last.item->item->net() || spacing < 0) continue;
    const board_rules_t& rules = design.rules;
    const coord_t grid = next.item->kind == item_kind_t::via ? rules.viaGrid : rules.trackGrid;
    const coord_t core = itemPushExtent(push_, *next.item).back;
    // The next item moves until its front keeps the spacing to the back of the last one, and its
    // core then goes down to its grid. With a back of 100 not shifted, spacing 8, front 55, core
    // 50 and grid 5, 87 becomes 85 and the shift is 35. A negative shift means that it has to
    // retreat.
    shift = gridBelow(core + shift + last.extent.back - spacing - next.extent.front, grid) - core;
    last = next;
  }
  const coord_t spacing = spacingBetween(design, item_kind_t::x_track, test_.net, last.item->kind,
                                         last.item->item->net(), test_.layer);
  if (spacing < 0) return MAXCOORD;
  // Rounding down can only add distance to the last obstacle, never take any away.
  return gridBelow(last.extent.back - spacing - test_.halfWidth + shift, design.rules.trackGrid);
}

// --- The way itself ---

exit_trial_t::way_t exit_trial_t::wayOut(int side) const {
  const push_frame_t frame = DIRECTIONS[static_cast<size_t>(side)];
  const coord_t grid = push_.design().rules.trackGrid, half = test_.halfWidth;
  const frame_box_t item = frame.rectToPushFrame(test_.item->box);
  const frame_box_t exit = frame.rectToPushFrame(test_.grown[side]);
  // The middle of what the item and the exit share across the way out.
  const coord_t middle = std::max(item.low, exit.low) / 2 + std::min(item.high, exit.high) / 2;
  coord_t u = gridBelow(item.front - half, grid), v = middle;
  // With half a width of 5, an item from 0 to 20 lets the track begin at 15. One from 0 to 8 would
  // give 3, so the way begins at its middle, 4, and only then can start and turn differ. Taking
  // the larger value for the end keeps the way from running back into the item.
  if (u < item.back + half) {  // too short for a track
    u = item.back + (item.front - item.back) / 2;
    if (!test_.regionBoxes.empty()) v = nearestGap(frame, item, middle);
  }
  return {frame.fromPushFrame({u, v}), frame.fromPushFrame({u, middle}),
          frame.fromPushFrame({std::max(u, gridBelow(exit.front - half, grid)), middle})};
}

// The place nearest to v, across the way out, at which a track fits into one of the region's rectangles.
coord_t exit_trial_t::nearestGap(const push_frame_t& frame, const frame_box_t& item, coord_t v) const {
  const coord_t grid = push_.design().rules.trackGrid, half = test_.halfWidth;
  coord_t nearest = v, distance = MAXCOORD;
  for (const box_t& box : test_.regionBoxes) {
    const frame_box_t gap = frame.rectToPushFrame(box);
    const coord_t low = gridAbove(gap.low + half, grid), high = gridBelow(gap.high - half, grid);
    // In a gap that is too narrow the track takes the middle. A gap that only touches the item's
    // border is entered right at that border.
    coord_t at = low <= high ? std::clamp(v, low, high) : gap.low + (gap.high - gap.low) / 2;
    if (item.low == gap.high)
      at = gap.high;
    else if (item.high == gap.low)
      at = gap.low;
    // Of gaps equally near, the first one stays.
    if (std::abs(at - v) >= distance) continue;
    distance = std::abs(at - v);
    nearest = at;
  }
  return nearest;
}

exit_trial_t::trial_t exit_trial_t::tryTrack(point_t from, point_t to) {
  // The track is pushed at right angles to its run. The two points must differ in one coordinate,
  // which the callers see to.
  const push_axis_t axis = from.x != to.x ? push_axis_t::y : push_axis_t::x;
  setPushAxis(push_, axis);
  track_item_t track = trialTrack(push_.design(), *test_.net, {from, to}, test_.fullWidth, test_.layer);
  push_node_t& node = pushNodeOf(push_, track);
  const auto advance = [&] {
    // Worked out anew for each direction, from the clearance and the margin behind the core as
    // seen then.
    const coord_t distance = itemPushClearance(push_.design(), track).lower + node.parts.front().backMargin;
    pushNodeTo(push_, node, node.core.front + distance, test_.depthLimit, UNLIMITED_PUSH);
  };
  advance();
  reversePushDirection(push_);
  advance();
  trial_t trial;
  trial.room = profilesCompatible(node);
  // Seen in the reversed direction, `forward` is the lower end of the range.
  const reach_t low{axis, -node.forward.headLevel(), -node.other.headLevel()};
  const reach_t high{axis, -node.forward.cells.back().level, -node.other.cells.back().level};
  const bool upwards = from.x < to.x || from.y < to.y;
  // Going from 0 to 40, the first point is the low end; going from 40 to 0 it is the high one.
  trial.first = upwards ? low : high;
  trial.second = upwards ? high : low;
  // The nodes refer to the trial track on this stack and to the levels read above, so they go
  // after the reading and before the return.
  freePushNodes(push_);
  return trial;
}

}  // namespace

int pushableExitSides(push_engine_t& push, const exit_test_t& test, int sides) {
  exit_trial_t trial(push, test);
  int possible = 0;
  // Sides that were not asked for are skipped and stay unset in the result. Asked for 5, it tries
  // sides 0 and 2, and it answers 4 if only side 2 has room.
  for (int side = 0; side < 4; ++side)
    if (sides & (1 << side) && trial.hasRoom(side)) possible |= 1 << side;
  return possible;
}

}  // namespace kavit
