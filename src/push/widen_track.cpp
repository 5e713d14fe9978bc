// After a track got its wider width: neighbours make room, and where they cannot, it becomes narrow again.
#include <algorithm>

#include "checks/clearance_check.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/measuring/touching_items.h"
#include "geometry/grid.h"
#include "push/make_room.h"
#include "push/push_commit.h"
#include "push/push_neighbours.h"
#include "push/push_settle.h"
#include "push/wide_tracks.h"

namespace kavit {

namespace {

class widening_t {
 public:
  widening_t(push_engine_t& push, coord_t oldWidth)
      : push_(push),
        design_(push.design()),
        oldWidth_(oldWidth),
        shortest_(design_.rules.fattenUnnecked),
        budget_(pushBudget(design_.options)) {}

  void widen(item_t& track);

 private:
  struct stretch_t {
    coord_t end;  // across the push; it begins where the one before it ends
    bool wide;
  };

  static void addStretch(std::vector<stretch_t>& stretches, coord_t end, bool wide);

  item_t* widenEnd(item_t& track, bool atStart);
  item_t* splitNarrowEnd(item_t& track, coord_t level);
  std::vector<item_t*> widenMiddle(item_t& track);
  std::vector<stretch_t> findStretches(const push_node_t& node) const;
  std::vector<item_t*> splitWide(item_t& track, const std::vector<stretch_t>& stretches);
  void makeRoomFor(const std::vector<item_t*>& pieces);

  bool isClear(const track_item_t& track, const edge_t& line) const;
  void narrowWhereTooClose(item_t& item);
  void measure(const track_item_t& track, frame_box_t line, std::vector<stretch_t>& stretches) const;

  push_engine_t& push_;
  design_t& design_;
  const coord_t oldWidth_, shortest_;  // no wide piece is shorter
  const int budget_;
};

void widening_t::widen(item_t& track) {
  if (track.kind != item_kind_t::x_track && track.kind != item_kind_t::y_track) {
    if (!design_.options.errors && !isClear(asTrack(track), asTrack(track).edge))
      setTrackWidth(design_, track, oldWidth_);
    return;
  }
  item_t* middle = widenEnd(track, true);
  if (middle) middle = widenEnd(*middle, false);
  if (!middle) return;
  setPushAxis(push_, middle->kind == item_kind_t::x_track ? push_axis_t::y : push_axis_t::x);
  std::vector<item_t*> wide{middle};
  if (itemNeedsPushAside(push_, *middle)) wide = widenMiddle(*middle);
  if (design_.options.errors) return;
  for (item_t* piece : wide)
    if (item_t* now = resolveReplacedItem(piece);
        now && isTrack(now->kind) && asTrack(*now).width != oldWidth_)
      narrowWhereTooClose(*now);
}

// --- Its ends ---

// What remains wide; null when the whole track went back to the old width.
item_t* widening_t::widenEnd(item_t& track, bool atStart) {
  const bool errors = design_.options.errors;
  if (errors && !design_.options.pushing) return &track;
  const bool alongX = track.kind == item_kind_t::x_track;
  setPushAxis(push_, alongX ? push_axis_t::x : push_axis_t::y);
  if (atStart) reversePushDirection(push_);
  const push_frame_t& frame = push_.operation().frame;

  // A track without length at the end, to be pushed against what lies ahead.
  const frame_box_t line = frame.pushFrameRect(asTrack(track).edge.start, asTrack(track).edge.end);
  const point_t at = frame.fromPushFrame({line.front, line.low});
  track_item_t cap = trialTrack(design_, *track.net(), {at, at}, asTrack(track).width, track.layers.low);
  cap.kind = alongX ? item_kind_t::y_track : item_kind_t::x_track;
  push_node_t& node = pushNodeOf(push_, cap);
  pushNodeTo(push_, node, node.core.front, PUSH_DEPTH, budget_);
  flattenNodeProfiles(push_, node);

  item_t* wide = &track;
  const coord_t level = node.forward.headLevel();
  if (!errors && level < node.core.front) {
    const edge_t& edge = asTrack(track).edge;
    const coord_t length = level - frame.pushFrameRect(edge.start, edge.end).back;
    wide = length > 0 && length >= shortest_ ? splitNarrowEnd(track, level) : nullptr;
    if (!wide) setTrackWidth(design_, track, oldWidth_);
  }
  if (wide) {
    settlePushNode(push_, node);
    commitPushChain(push_);
  }
  freePushNodes(push_);
  return wide;
}

item_t* widening_t::splitNarrowEnd(item_t& track, coord_t level) {
  const push_frame_t& frame = push_.operation().frame;
  const coord_t across = frame.toPushFrame(asTrack(track).edge.start).v;
  item_t* second = splitTrackInTwo(design_, track, frame.fromPushFrame({level, across}));
  item_t &narrow = frame.reversed ? track : *second, &wide = frame.reversed ? *second : track;
  setTrackWidth(design_, narrow, oldWidth_);
  return &wide;
}

// --- What lies between them ---

// The pieces that remain wide.
std::vector<item_t*> widening_t::widenMiddle(item_t& track) {
  const tool_options_t& options = design_.options;
  if (options.errors && !options.pushing) return {&track};
  push_node_t& node = pushNodeOf(push_, track);
  pushNodeTo(push_, node, node.core.front, PUSH_DEPTH, budget_);
  reversePushDirection(push_);
  pushNodeTo(push_, node, node.core.front, PUSH_DEPTH, budget_);
  flattenNodeProfiles(push_, node);
  const std::vector<item_t*> wide =
      options.errors ? std::vector<item_t*>{&track} : splitWide(track, findStretches(node));
  if (options.pushing) {
    makeRoomFor(wide);
    commitPush(push_, nullptr);
  }
  freePushNodes(push_);
  return wide;
}

// Adds a stretch, or lengthens the last one.
void widening_t::addStretch(std::vector<stretch_t>& stretches, coord_t end, bool wide) {
  if (stretches.empty() || stretches.back().wide != wide) stretches.push_back({end, wide});
  stretches.back().end = end;
}

// Wide where the track can stay as it is.
std::vector<widening_t::stretch_t> widening_t::findStretches(const push_node_t& node) const {
  std::vector<stretch_t> stretches;
  const push_profile_t &ahead = node.forward, &behind = node.other;
  for (size_t a = 0, b = 0; a < ahead.cells.size() && b < behind.cells.size();) {
    const bool wide = ahead.cells[a].level >= node.core.front && behind.cells[b].level <= node.core.back;
    const coord_t endAhead = ahead.cellEnd(a), endBehind = behind.cellEnd(b);
    const coord_t end = std::min(endAhead, endBehind);
    addStretch(stretches, end, wide);
    a += endAhead == end;
    b += endBehind == end;
  }
  return stretches;
}

// Wide pieces that are too short join what lies beside them.
std::vector<item_t*> widening_t::splitWide(item_t& track, const std::vector<stretch_t>& stretches) {
  const push_frame_t& frame = push_.operation().frame;
  const frame_box_t line = frame.pushFrameRect(asTrack(track).edge.start, asTrack(track).edge.end);
  std::vector<stretch_t> kept;
  coord_t begin = line.low;
  for (const stretch_t& stretch : stretches) {
    const bool isLongEnough = stretches.size() == 1 || stretch.end - begin >= shortest_;
    addStretch(kept, stretch.end, stretch.wide && isLongEnough);
    begin = stretch.end;
  }
  std::vector<item_t*> wide;
  item_t* piece = &track;
  for (size_t i = 0; i < kept.size(); ++i) {
    const point_t end = frame.fromPushFrame({line.front, kept[i].end});
    item_t* rest = i + 1 < kept.size() ? splitTrackInTwo(design_, *piece, end) : nullptr;
    if (kept[i].wide)
      wide.push_back(piece);
    else
      setTrackWidth(design_, *piece, oldWidth_);
    piece = rest;
  }
  return wide;
}

// What was pushed has to clear the wide pieces where they lie.
void widening_t::makeRoomFor(const std::vector<item_t*>& pieces) {
  std::vector<push_node_t*> nodes;
  for (item_t* piece : pieces) {
    piece->pushNode = nullptr;  // it may have become shorter
    nodes.push_back(&pushNodeOf(push_, *piece));
  }
  for (int direction = 0; direction < 2; ++direction) {
    // Where the track is narrow again, a via may cover the end of a wide one.
    std::erase_if(push_.operation().forwardChain, [this](const push_node_t* node) {
      return node->kind == push_node_kind_t::via &&
             baresTracks(design_, push_.operation().frame, node->item(), nullptr);
    });
    for (push_node_t* node : nodes) {
      node->resetForward(node->core.front);
      projectNodeClearances(push_, *node, push_.operation().forwardChain);
    }
    finishPushNodes(push_);
    reversePushDirection(push_);
  }
}

// --- Its round ends ---

// Checks leave out the round end of a track where it sticks out behind a pad or a narrower track. A wide one
// reaches far there, so that tracks are measured as if they ended free.
bool widening_t::isClear(const track_item_t& track, const edge_t& line) const {
  const auto bare = [this](const track_item_t& like, const edge_t& edge) {
    return trialTrack(design_, *like.net(), edge, like.width, like.layers.low);
  };
  track_item_t tried = bare(track, line);
  return !forEachNeighbour(design_, tried,
                           [&](item_t& neighbour, item_part_t& shape) {
                             if (!isTrack(neighbour.kind)) return !itemsSeparated(design_, shape, neighbour);
                             track_item_t other = bare(asTrack(neighbour), asTrack(neighbour).edge);
                             return !itemsSeparated(design_, shape, other);
                           },
                           {});
}

void widening_t::narrowWhereTooClose(item_t& item) {
  const track_item_t& track = asTrack(item);
  setPushAxis(push_, item.kind == item_kind_t::x_track ? push_axis_t::y : push_axis_t::x);
  std::vector<stretch_t> stretches;
  measure(track, push_.operation().frame.pushFrameRect(track.edge.start, track.edge.end), stretches);
  splitWide(item, stretches);
}

// Halves what is too close until little is left of it.
void widening_t::measure(const track_item_t& track, frame_box_t line,
                         std::vector<stretch_t>& stretches) const {
  const push_frame_t& frame = push_.operation().frame;
  const edge_t edge{frame.fromPushFrame({line.front, line.low}),
                    frame.fromPushFrame({line.front, line.high})};
  const coord_t grid = design_.rules.trackGrid, length = line.high - line.low;
  const bool wide = isClear(track, edge);
  if (wide || length <= 2 * std::max(grid, track.width / 8)) return addStretch(stretches, line.high, wide);
  const coord_t middle = gridBelow(line.low + length / 2, grid);
  measure(track, {line.front, line.back, line.low, middle}, stretches);
  measure(track, {line.front, line.back, middle, line.high}, stretches);
}

}  // namespace

void widenWithPush(push_engine_t& push, item_t& track, coord_t oldWidth) {
  const deferred_delete_t deferred(push.design());
  widening_t(push, oldWidth).widen(track);
}

}  // namespace kavit
