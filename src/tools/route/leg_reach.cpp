#include "tools/route/leg_reach.h"

#include <algorithm>
#include <cmath>

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "geometry/coordinate.h"
#include "geometry/farthest_point.h"
#include "geometry/grid.h"
#include "push/push_commit.h"
#include "push/push_neighbours.h"
#include "push/push_settle.h"
#include "runtime/scoped_value.h"
#include "tools/route/route_push.h"

namespace kavit {

namespace {

track_item_t trialOf(design_t& design, const leg_track_t& track, point_t from, point_t to) {
  return trialTrack(design, track.net, {from, to}, track.width, track.layer);
}

bool isOrthogonal(point_t from, point_t to) {
  return (from.x == to.x) != (from.y == to.y);
}

// --- Stopping at obstacles ---

// The share of the leg that lies before it enters the box, whose edge counts as outside. 1 when it never
// does, or starts inside.
double shareBeforeBox(point_t from, point_t to, const box_t& box) {
  double enters = -HUGE_VAL, leaves = 1;
  for (const auto axis : {&point_t::x, &point_t::y}) {
    const double run = to.*axis - from.*axis;
    const double low = box.ll.*axis - from.*axis, high = box.ur.*axis - from.*axis;
    if (run == 0 && (low >= 0 || high <= 0)) return 1;
    if (run == 0) continue;
    enters = std::max(enters, std::min(low / run, high / run));
    leaves = std::min(leaves, std::max(low / run, high / run));
  }
  return enters >= 0 && enters < leaves ? enters : 1;
}

point_t stopAtBoxes(design_t& design, const leg_track_t& track, point_t from, point_t to) {
  track_item_t trial = trialOf(design, track, from, to);
  const coord_t grid = design.rules.trackGrid;
  double share = 1;
  forEachConflict(design, trial, [&](item_t& obstacle) {
    const coord_t spacing =
        spacingBetween(design, trial.kind, &track.net, obstacle.kind, obstacle.net(), track.layer);
    const auto stopAt = [&](const item_part_t& part) {
      if (!part.selfContained || !part.layers.contains(track.layer)) return;
      const box_t box = grownBox(part.box, spacing + (track.width + 1) / 2);
      share = std::min(share, shareBeforeBox(from, to, snapRectOutward(box, grid)));
    };
    stopAt(obstacle);
    for (const item_part_t* part : obstacle.parts) stopAt(*part);
    return false;
  });
  return pointAtShare(from, to, share);
}

// Boxes say nothing about a leg that starts inside one: that is shortened until it is clear.
point_t clipLeg(design_t& design, const leg_track_t& track, point_t from, point_t to) {
  return farthestPoint(from, stopAtBoxes(design, track, from, to), design.rules.trackGrid, [&](point_t end) {
    track_item_t trial = trialOf(design, track, from, end);
    return itemIsClear(design, trial, NEW_ROUTING);
  });
}

// --- Pushing ---

// A track that is not on the board and is moved sideways to see what gives way. It may have no length.
class plough_t {
 public:
  plough_t(push_engine_t& push, const leg_track_t& track, line_t line, push_frame_t frame)
      : push_(push), deferred_(push.design()), trial_(trialOf(push.design(), track, line.start, line.end)) {
    trial_.kind = frame.axis == push_axis_t::x ? item_kind_t::y_track : item_kind_t::x_track;
    setPushAxis(push, frame.axis);
    if (frame.reversed) reversePushDirection(push);
    node_ = &pushNodeOf(push, trial_);
  }
  plough_t(const plough_t&) = delete;
  plough_t& operator=(const plough_t&) = delete;
  ~plough_t() { freePushNodes(push_); }

  const push_node_t& node() const { return *node_; }
  // How far it gets as a whole. Nothing moves yet.
  coord_t probe(coord_t level) {
    pushNodeTo(push_, *node_, level, PUSH_DEPTH, pushBudget(push_.design().options));
    return std::min(level, node_->forward.lowest());
  }
  // Neighbours move so that it can stand there.
  void commit(coord_t level) {
    node_->resetForward(level);
    mergePushProfiles(push_, *node_);
    settlePushNode(push_, *node_);
    commitPushChain(push_);
  }

 private:
  push_engine_t& push_;
  deferred_delete_t deferred_;
  track_item_t trial_;
  push_node_t* node_ = nullptr;
};

push_frame_t frameTowards(push_axis_t axis, point_t from, point_t to) {
  return {axis, axis == push_axis_t::x ? to.x < from.x : to.y < from.y};
}

enum class plough_mode_t { probe, commit };

// Sweeps the line along one axis towards the point. Returns where its start gets.
point_t sweep(push_engine_t& push, const leg_track_t& track, line_t line, push_axis_t axis, point_t to,
              plough_mode_t mode) {
  const push_frame_t frame = frameTowards(axis, line.start, to);
  const frame_point_t from = frame.toPushFrame(line.start);
  plough_t plough(push, track, line, frame);
  const coord_t level = plough.probe(frame.toPushFrame(to).u);
  if (level <= from.u) return line.start;
  if (mode == plough_mode_t::commit) plough.commit(level);
  return frame.fromPushFrame({level, from.v});
}

// Pushes only know the two axes: the whole box around a piece of the leg is cleared.
point_t pushAlongSlant(push_engine_t& push, const leg_track_t& track, point_t from, point_t to) {
  const point_t ahead = sweep(push, track, {from, from}, push_axis_t::x, to, plough_mode_t::probe);
  if (ahead == from) return from;
  const point_t end = pointAtShare(from, to, static_cast<double>(ahead.x - from.x) / (to.x - from.x));
  const point_t side = sweep(push, track, {from, from}, push_axis_t::y, end, plough_mode_t::commit);
  if (side.y != end.y) return from;
  return sweep(push, track, {from, side}, push_axis_t::x, end, plough_mode_t::commit).x == end.x ? end : from;
}

point_t pushAlongLeg(push_engine_t& push, const leg_track_t& track, point_t from, point_t to) {
  design_t& design = push.design();
  const point_t stop = clipLeg(design, track, from, to);
  if (stop == to) return to;
  point_t reached = stop;
  const auto getsFarther = [&] {
    const push_axis_t axis = from.y == to.y ? push_axis_t::x : push_axis_t::y;
    const point_t cleared = isOrthogonal(from, to)
                                ? sweep(push, track, {from, from}, axis, to, plough_mode_t::commit)
                                : pushAlongSlant(push, track, stop, to);
    reached = clipLeg(design, track, from, cleared);
    return squaredDistance(from, reached) > squaredDistance(from, stop);
  };
  return pushOtherNets(design, track.net, getsFarther) ? reached : stop;
}

}  // namespace

point_t reachOfLeg(push_engine_t& push, const leg_track_t& track, point_t from, point_t to) {
  const tool_options_t& options = push.design().options;
  if (!options.pushing) return options.errors ? to : clipLeg(push.design(), track, from, to);
  const point_t reached = pushAlongLeg(push, track, from, to);
  return options.errors ? to : reached;
}

// --- Fitting the corner ---

namespace {

// A leg across the push whose ends slide in the anchor's direction, as seen in the frame of the push.
struct sliding_leg_t {
  frame_point_t corner, target;
  double slope = 0;  // across the push for each unit along it

  double shiftAt(coord_t level) const { return slope * (level - corner.u); }
  frame_point_t slid(frame_point_t end, coord_t level) const {
    return {level, truncateToCoord(end.v + shiftAt(level))};
  }
  sliding_leg_t reversed() const { return {{-corner.u, corner.v}, {-target.u, target.v}, -slope}; }

  // The nearest level at which something stands in its way.
  coord_t boundIn(const push_profile_t& profile) const {
    coord_t bound = MAXCOORD;
    for (size_t i = 0; i < profile.cells.size(); ++i) {
      const profile_cell_t& cell = profile.cells[i];
      const double shift = shiftAt(cell.level);
      if (cell.coordinate < std::max(corner.v, target.v) + shift &&
          profile.cellEnd(i) > std::min(corner.v, target.v) + shift)
        bound = std::min(bound, cell.level);
    }
    return bound;
  }
};

}  // namespace

bool fitCorner(push_engine_t& push, const leg_track_t& track, const line_t& anchor, leg_aim_t& aim) {
  if (!isOrthogonal(aim.corner, aim.target)) return false;
  const push_frame_t frame{aim.corner.x == aim.target.x ? push_axis_t::x : push_axis_t::y};
  const frame_point_t direction = frame.toPushFrame(pointDelta(anchor.start, anchor.end));
  if (direction.u == 0) return false;
  const sliding_leg_t leg{frame.toPushFrame(aim.corner), frame.toPushFrame(aim.target),
                          static_cast<double>(direction.v) / direction.u};

  // Long enough for every place that the leg can take within the band.
  const coord_t level = leg.corner.u, band = 2 * track.width, grid = push.design().rules.trackGrid;
  const double back = leg.shiftAt(gridBelow(level - band, grid)),
               ahead = leg.shiftAt(gridAbove(level + band, grid));
  const coord_t low = toCoord(std::floor(std::min(leg.corner.v, leg.target.v) + std::min(back, ahead)));
  const coord_t high = toCoord(std::ceil(std::max(leg.corner.v, leg.target.v) + std::max(back, ahead)));

  const scoped_value_t shielded(track.net.fixState, net_fix_t::shielded);
  plough_t plough(push, track, {frame.fromPushFrame({level, low}), frame.fromPushFrame({level, high})},
                  frame);
  plough.probe(level + band);
  const coord_t most = leg.boundIn(plough.node().forward);
  reversePushDirection(push);
  plough.probe(-level + band);
  const coord_t least = -leg.reversed().boundIn(plough.node().forward);
  if (most < least) return false;

  const coord_t fitted = std::clamp(level, least, most);
  aim = {frame.fromPushFrame(leg.slid(leg.corner, fitted)),
         frame.fromPushFrame(leg.slid(leg.target, fitted))};
  return true;
}

}  // namespace kavit
