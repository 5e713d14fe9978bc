/*
 * Replaces a run of two or four linked straight tracks with a simpler way between the same two end
 * points. smoothRiverTrack picks the method from the angle option; runFrom gathers the tracks,
 * wayInsteadOf lists the points of the new way, and replaceRun lays it, reusing the tracks at
 * hand. The run keeps its order from parent to child throughout, so its front gives the first
 * point and its back the last. The board stays as it is until the way has proved better and each
 * new segment clear.
 */
#include "tools/river/river_smoothing.h"

#include <algorithm>
#include <optional>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/wire_bonds.h"
#include "geometry/intersect.h"
#include "router/search/pad_exits.h"
#include "tools/drag/corner_legs.h"
#include "tools/drag/track_ends.h"

namespace kavit {

bool hasRestrictedExits(const item_t& item) {
  return item.kind == item_kind_t::pad && (item.sides & ALL_SIDES) != ALL_SIDES;
}

point_t padExitPoint(item_t& item, point_t towards, int layer, coord_t width) {
  const item_part_t* part = hasRestrictedExits(item) ? partOnLayer(item, layer) : nullptr;
  std::optional<point_t> nearest;
  for (int side = 0; part && side < 4; ++side) {
    if (!(padExitAngles(item).sides >> side & 1)) continue;
    // Half the width is rounded up, 7 giving 4, so that an odd width does not come out half a unit
    // short.
    const point_t exit = padSideExit(item, *part, side, (width + 1) / 2);
    nearest = nearest ? nearerPoint(exit, *nearest, towards) : exit;
  }
  // A pad without a part on this layer, or without an allowed side, also ends up here.
  return nearest.value_or(referencePoint(item));
}

namespace {

using run_t = std::vector<item_t*>;  // tracks that follow each other, each the parent of the next

// So many straight tracks from this one on that are free to change; empty when there are fewer.
run_t runFrom(const design_t& design, item_t& track, contact_side_t side, size_t count) {
  run_t run;
  for (item_t* at = &track; run.size() < count; at = (side == AT_START ? at->start : at->end).first()) {
    if (!at || !isStraightTrack(at->kind) || isFixedOrHeld(*at) || isWireBond(design, *at)) return {};
    run.push_back(at);
  }
  // The walk towards the start meets children before their parents; turned round, the run has
  // `track` as its last member.
  if (side == AT_START) std::ranges::reverse(run);
  // Only the outer widths are compared. The new way takes the width of the first track throughout,
  // so a different width in between is lost.
  return asTrack(*run.front()).width == asTrack(*run.back()).width ? run : run_t();
}

// Between the ends of the run, over the corner if there is one, leaving restricted pads on their own sides.
std::vector<point_t> wayInsteadOf(const run_t& run, std::optional<point_t> corner) {
  const track_item_t& first = asTrack(*run.front());
  const point_t from = itemEdge(first).start, to = itemEdge(*run.back()).end;
  std::vector<point_t> way{from};
  const auto leave = [&](item_t* end, point_t towards) {
    if (end && hasRestrictedExits(*end))
      way.push_back(padExitPoint(*end, towards, first.layers.low, first.width));
  };
  leave(first.start.first(), corner.value_or(to));
  if (corner) way.push_back(*corner);
  leave(run.back()->end.first(), corner.value_or(from));
  way.push_back(to);
  // Points that coincide would make tracks without length. If all of them fall together one point
  // is left, which isBetter turns down.
  way.erase(std::unique(way.begin(), way.end()), way.end());
  return way;
}

// Fewer tracks or a shorter way: smoothing always comes to an end.
bool isBetter(const run_t& run, const std::vector<point_t>& way) {
  double gain = 0;
  for (const item_t* track : run) {
    const line_t line = itemEndPoints(*track);
    gain += pointDistanceD(line.start, line.end);  // its own length is rounded
  }
  for (size_t i = 0; i + 1 < way.size(); ++i) gain -= pointDistanceD(way[i], way[i + 1]);
  // A way of n points makes n - 1 tracks: 3 points in place of 4 tracks pass even if the way is
  // longer, while 3 points in place of 2 tracks must save more than one unit.
  return way.size() > 1 && (way.size() <= run.size() || gain > 1);
}

bool replaceRun(design_t& design, run_t run, const std::vector<point_t>& way) {
  if (!isBetter(run, way) || !run.back()->end.first()) return false;
  const track_item_t& first = asTrack(*run.front());
  const coord_t width = first.width;
  const int layer = first.layers.low;
  // Every segment is tried before the first change, because nothing below is taken back.
  for (size_t i = 0; i + 1 < way.size(); ++i) {
    track_item_t trial = trialTrack(design, *first.net(), {way[i], way[i + 1]}, width, layer);
    if (!itemIsClear(design, trial, NEW_ROUTING)) return false;
  }

  tellNetChanging(design, *first.net());
  // 4 points need 3 tracks, so a run of 2 gets one more behind its last. It gets its real ends in
  // the loop below.
  while (run.size() + 1 < way.size()) {
    item_t* added = createTrack(design, first.group, first.edge, width, layer, fix_state_t::unfixed);
    insertBetween(*added, *run.back(), *run.back()->end.first());
    addItemToDesign(design, *added);
    setObjectHighlight(design, *added, true);
    run.push_back(added);
  }
  for (size_t i = 0; i < run.size(); ++i) {
    if (i + 1 < way.size()) {
      // With 4 tracks and 3 points the first two are reshaped; the other two are bridged, to keep
      // what follows linked, and deleted.
      reshapeTrack(design, *run[i], {way[i], way[i + 1]}, width);
    } else {
      bridgeOverItem(*run[i]);
      deleteItem(design, run[i]);
    }
  }
  return true;
}

bool cutCornerAnyAngle(design_t& design, item_t& track, contact_side_t side) {
  const run_t run = runFrom(design, track, side, 2);
  return !run.empty() && replaceRun(design, run, wayInsteadOf(run, std::nullopt));
}

// The first and the last of four tracks are drawn out until they meet.
bool removeJog(design_t& design, item_t& track, contact_side_t side) {
  const run_t run = runFrom(design, track, side, 4);
  const auto isOnAngle = [](const item_t* item) {
    return isOrthogonalTrack(item->kind) || isDiagonalTrack(*item);
  };
  if (run.empty() || !std::ranges::all_of(run, isOnAngle)) return false;
  const line_t a = itemEndPoints(*run.front()), b = itemEndPoints(*run.back());
  // With tracks through (0,0), (10,0), (20,10), (30,10) and (30,40) the outer two meet at (30,0),
  // which becomes the only corner. Parallel ones have no single meeting point and are left alone.
  const intersection_t meeting = intersectLines(a.start, a.end, b.start, b.end);
  return meeting.count == 1 && replaceRun(design, run, wayInsteadOf(run, meeting.points[0]));
}

}  // namespace

bool smoothRiverTrack(design_t& design, item_t& track) {
  const auto smooth = design.options.angle == 0 ? cutCornerAnyAngle : removeJog;
  // The end is tried only if the start changed nothing, since there `track` is last in the run and
  // may have been deleted. After true the caller must reckon with that too.
  return smooth(design, track, AT_START) || smooth(design, track, AT_END);
}

}  // namespace kavit
