/*
 * Moves a track sideways, or a via or junction along one axis, towards the cursor by running it
 * through the push engine. The step first picks the axis and direction of the push from where the
 * cursor lies, then builds an orthogonal_move_t that works in the push frame, where forward means
 * a growing u. Its run finds a target level, lets the nodes advance as far as the options allow,
 * commits them and looks up what is then under the cursor. The engine is shared state: its axis
 * must be set before the move copies the frame, and nodes are freed before the step ends.
 */
#include "tools/drag/drag_90.h"

#include <algorithm>
#include <cstdlib>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/items/item_geometry.h"
#include "geometry/nearest_point.h"
#include "push/push_commit.h"
#include "push/push_neighbours.h"
#include "push/push_nodes.h"
#include "push/push_settle.h"
#include "tools/drag/track_ends.h"

namespace kavit {

namespace {

// Leaves a way that rises towards v and falls behind it, nowhere above the level. Returns how high it is at
// v.
coord_t riseTowards(push_profile_t& profile, coord_t level, coord_t v) {
  // Each cell holds from its coordinate up to that of the next. With levels 5, 9, 7, 8, v in the
  // second cell and a limit of 8, the cell at v drops to 8, the two after it end at 7 and the
  // first stays at 5; equal neighbours then merge, which leaves 5, 8, 7.
  std::vector<profile_cell_t>& cells = profile.cells;
  size_t at = 0;
  while (at + 1 < cells.size() && cells[at + 1].coordinate < v) ++at;
  // Exactly on a step, v counts as part of the higher side, so the item gets the farther of the
  // two reaches.
  const bool onStep = at + 1 < cells.size() && cells[at + 1].coordinate == v;
  if (onStep && cells[at + 1].level > cells[at].level) ++at;

  const coord_t reached = cells[at].level = std::min(cells[at].level, level);
  coord_t most = reached;
  for (size_t i = at + 1; i < cells.size(); ++i) most = cells[i].level = std::min(cells[i].level, most);
  most = reached;
  for (size_t i = at; i-- > 0;) most = cells[i].level = std::min(cells[i].level, most);
  const auto sameLevel = [](const profile_cell_t& a, const profile_cell_t& b) { return a.level == b.level; };
  cells.erase(std::unique(cells.begin(), cells.end(), sameLevel), cells.end());
  return reached;
}

// One item on its way to the cursor, with the tracks that go along with it.
class orthogonal_move_t {
 public:
  orthogonal_move_t(push_engine_t& push, item_t& item, point_t cursor)
      : push_(push),
        design_(push.design()),
        options_(push.design().options),
        frame_(push.operation().frame),
        item_(item),
        cursor_(frame_.toPushFrame(cursor)) {}

  bool run();  // false when nothing moved
  // What is under the cursor afterwards; null when that cannot be dragged.
  item_t* dragged() const { return dragged_; }
  point_t movedBy() const { return frame_.fromPushFrame({reached_ - from_, 0}); }

 private:
  coord_t targetLevel(const push_node_t& node) const;
  std::vector<item_t*> crossingTracks() const;
  push_node_t& nodeOf(item_t& item) { return item.pushNode ? *item.pushNode : pushNodeOf(push_, item); }
  coord_t probe(push_node_t& node, coord_t target);
  bool advance(push_node_t& node, coord_t target);
  bool advanceCorner(coord_t target);
  bool advanceWithTracks(push_node_t& node, coord_t target);
  item_t* trackAt(point_t point) const;
  item_t* cornerAt(item_t& track, point_t point) const;

  push_engine_t& push_;
  design_t& design_;
  const tool_options_t& options_;
  // A copy, so axis and direction must be set in the engine before the move is built.
  const push_frame_t frame_;
  item_t& item_;
  const frame_point_t cursor_;
  // Levels along the push: the front before the move, and how far it got.
  coord_t from_ = 0, reached_ = 0;
  // Nodes that gain ground; usable only until run frees the nodes.
  std::vector<push_node_t*> moving_;
  item_t* dragged_ = nullptr;
};

// With contours the item stops where a track that it slides along ends.
coord_t orthogonal_move_t::targetLevel(const push_node_t& node) const {
  coord_t target = nearGridCoord(cursor_.u, node.grid);
  if (!options_.contour) return target;
  const auto stopAt = [&](const item_t& track) {
    if (!frame_.runsAlongPush(track.kind)) return;
    const line_t line = itemEndPoints(track);
    const coord_t front = frame_.pushFrameRect(line.start, line.end).front;
    // Only ends ahead of the item count, since others would pin it in place. With the item at 10,
    // the cursor at 50 and tracks ending at 8 and 30, the target is 30.
    if (node.core.front < front) target = std::min(target, front);
  };
  // For a via or corner the search starts from the tracks that would go along with it, not from
  // its own contacts.
  for (const item_t* track : isTrack(item_.kind) ? std::vector<item_t*>{&item_} : crossingTracks())
    for (const item_t* end : listContacts(*track)) {
      stopAt(*end);
      if (!isPointItem(end->kind)) continue;
      for (const item_t* other : listContacts(*end)) stopAt(*other);
    }
  return target;
}

std::vector<item_t*> orthogonal_move_t::crossingTracks() const {
  std::vector<item_t*> tracks = listContacts(item_);
  std::erase_if(tracks, [this](const item_t* contact) {
    return !frame_.runsAcrossPush(contact->kind) || isFixedOrHeld(*contact);
  });
  return tracks;
}

// How far the node gets at the cursor. Elsewhere it goes no farther than that.
coord_t orthogonal_move_t::probe(push_node_t& node, coord_t target) {
  // Nothing is committed here, so advanceCorner can probe a leg at the full target and have it
  // probed again at a lower one.
  pushNodeTo(push_, node, target, PUSH_DEPTH, pushBudget(options_));
  flattenNodeProfiles(push_, node);
  return riseTowards(node.forward, target, cursor_.v);
}

// False when it stays where it is.
bool orthogonal_move_t::advance(push_node_t& node, coord_t target) {
  // With errors allowed and pushing off, the neighbours are not consulted. With both on, they are
  // pushed first, and the node then goes to the target regardless of how far the profile got.
  if (options_.pushing || !options_.errors) {
    probe(node, target);
    // Where the way falls short of the present front, the item keeps its place rather than going
    // back.
    node.forward.raise(node.core.low, node.core.high, node.core.front, node.core.front);
    mergePushProfiles(push_, node);
    if (node.forward.highest() > node.core.front)
      projectNodeClearances(push_, node, push_.operation().forwardChain);
  }
  if (options_.errors) {  // it goes there, whatever is in the way
    node.resetForward(target);
    node.settled = true;
  }
  if (node.forward.highest() <= node.core.front) return false;
  moving_.push_back(&node);
  return true;
}

// The tracks across the push that end on a via go along with it.
bool orthogonal_move_t::advanceWithTracks(push_node_t& node, coord_t target) {
  if (!advance(node, target)) return false;
  // The tracks aim at what the via reached, not at the target, so that they do not run ahead of
  // it. Whether they can follow does not change the result.
  reached_ = node.forward.highest();
  if (!isTrack(item_.kind))
    for (item_t* track : crossingTracks()) advance(nodeOf(*track), reached_);
  return true;
}

// A junction has no copper: it goes where its tracks can go together.
bool orthogonal_move_t::advanceCorner(coord_t target) {
  // Two passes: the first finds how far each leg could go, the second sends them to the least of
  // these. With a target of 50 and legs that reach 40 and 25, both aim at 25.
  std::vector<push_node_t*> legs;
  reached_ = target;
  for (item_t* track : crossingTracks()) {
    push_node_t& leg = nodeOf(*track);
    const coord_t level = options_.errors ? target : probe(leg, target);
    // A leg that cannot advance is left out, as it would otherwise hold back the rest.
    if (level <= leg.core.front) continue;
    legs.push_back(&leg);
    reached_ = std::min(reached_, level);
  }
  for (push_node_t* leg : legs) advance(*leg, reached_);
  return !moving_.empty();
}

bool orthogonal_move_t::run() {
  const bool isCorner = item_.kind == item_kind_t::junction, isVia = item_.kind == item_kind_t::via;
  push_node_t& node = nodeOf(item_);
  from_ = node.core.front;
  const coord_t target = targetLevel(node);
  if (target <= from_) return false;
  if (!(isCorner ? advanceCorner(target) : advanceWithTracks(node, target))) return false;

  // Taken while the nodes still exist; the clamp below needs the extent of what moved.
  coord_t low = MAXCOORD, high = MINCOORD;
  for (const push_node_t* moving : moving_) {
    low = std::min(low, moving->core.low);
    high = std::max(high, moving->core.high);
  }
  finishPushNodes(push_);
  commitPushChain(push_);
  for (push_node_t* moving : moving_) commitNode(push_, *moving);
  widenSteps(push_);
  freePushNodes(push_);
  // A commit may replace items. A via is followed to its replacement, while a track or corner is
  // found again by its place.
  if (isVia) {
    dragged_ = resolveReplacedItem(&item_);
    return true;
  }
  // If the moved nodes span 100 to 200 and the cursor is at 260, the search is made at 200, on the
  // new level.
  const coord_t across = nearGridCoord(cursor_.v, design_.rules.trackGrid);
  const point_t point = frame_.fromPushFrame({reached_, std::clamp(across, low, high)});
  dragged_ = trackAt(point);
  if (dragged_ && isCorner) dragged_ = cornerAt(*dragged_, point);
  if (dragged_ && isFixedOrHeld(*dragged_)) dragged_ = nullptr;
  return true;
}

item_t* orthogonal_move_t::trackAt(point_t point) const {
  item_t* found = nullptr;
  // A track across the push is preferred; one along it serves only when no such track is found.
  design_.tree.visit({point, point}, item_.layers, [&](item_part_t& part) {
    item_t& item = *part.item;
    if (!isOrthogonalTrack(item.kind) || item.net() != item_.net() || !pointOnEdge(point, asTrack(item).edge))
      return false;
    if (!found || frame_.runsAcrossPush(item.kind)) found = &item;
    return frame_.runsAcrossPush(item.kind);
  });
  return found;
}

// The point item there, made if there is none.
item_t* orthogonal_move_t::cornerAt(item_t& track, point_t point) const {
  const edge_t edge = itemEdge(track);
  if (point != edge.start && point != edge.end) return cutTrackAt(design_, track, point);
  item_t* contact = (point == edge.start ? track.start : track.end).first();
  return contact ? ensureJunction(design_, track, *contact) : nullptr;
}

}  // namespace

bool orthogonal_drag_t::chooseAxis(const item_t& item, point_t cursor) {
  // Measured from the item, not from the previous cursor, so ground that it could not gain earlier
  // still counts.
  const point_t by = pointDelta(isTrack(item.kind) ? asTrack(item).edge.start : referencePoint(item), cursor);
  push_axis_t axis = std::abs(by.x) > std::abs(by.y) ? push_axis_t::x : push_axis_t::y;
  if (item.kind == item_kind_t::x_track) {
    axis = push_axis_t::y;
  } else if (item.kind == item_kind_t::y_track) {
    axis = push_axis_t::x;
  } else if (std::abs(by.x) == std::abs(by.y) && by.x != 0) {
    // As the flag starts false, a first exact diagonal of 20 by 20 goes along x and the next one
    // along y.
    axis = diagonalGoesUp_ ? push_axis_t::y : push_axis_t::x;
    diagonalGoesUp_ = !diagonalGoesUp_;
  }
  const coord_t along = axis == push_axis_t::x ? by.x : by.y;
  if (along == 0) return false;
  setPushAxis(push_, axis);
  // The push only goes forward, so a negative distance turns it round: a via with the cursor at
  // (5, -40) from it takes the y axis, reversed.
  if (along < 0) reversePushDirection(push_);
  return true;
}

drag_step_t orthogonal_drag_t::step(item_t& item, point_t previous, point_t cursor) {
  // Spans the whole move, since trackAt still reads the layers and net of the old item after the
  // commit.
  const deferred_delete_t deferred(push_.design());
  if (!chooseAxis(item, cursor)) return stays(item, previous);
  orthogonal_move_t move(push_, item, cursor);
  const bool moved = move.run();
  // Needed when run gives up early, as it frees the nodes itself only on success.
  freePushNodes(push_);
  if (!moved) return stays(item, previous);
  return {drag_outcome_t::moved, move.dragged(), translatePoint(previous, move.movedBy())};
}

}  // namespace kavit
