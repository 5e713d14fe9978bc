/*
 * Moves one track across its own direction in grid steps and keeps the result clear of what is
 * around it. slideSegment turns the cursor into a number of levels; slide finds a place past the
 * pads, moves the track there and, with pushing on, calls driveObstacles, which calls slide again
 * for parallel tracks ahead. settle then draws back what is still too close, and if that fails the
 * whole move is to be cancelled. The lists in slide_t may hold items replaced since, so they are
 * read through resolveReplacedItem.
 */
#include "tools/drag/slide_segment.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/design.h"
#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/item_geometry.h"
#include "tools/drag/sliding_track.h"

namespace kavit {

namespace {

bool joinsOnlyTracks(const item_t& track) {
  return !forEachContact(track, [](const item_t& contact, contact_side_t) {
    return !isTrack(contact.kind) && !(contact.kind == item_kind_t::junction && singleTrackEnd(contact));
  });
}

// Rounds to a multiple of step, away from zero, so that a shift is not shorter than needed: with
// step 5, 7 levels become 10 and -7 become -10.
int64_t roundAway(int64_t levels, int64_t step) {
  const int64_t steps = (std::abs(levels) + step - 1) / step;
  return levels < 0 ? -steps * step : steps * step;
}

// Halves go away from zero: with step 10, 14 levels give 10, 15 give 20 and -15 give -20.
int64_t roundToNearest(int64_t levels, int64_t step) {
  const int64_t steps = (std::abs(levels) + step / 2) / step;
  return levels < 0 ? -steps * step : steps * step;
}

// One step of a slide: what it moved, and what that drove before it.
class slide_t {
 public:
  explicit slide_t(design_t& design) : design_(design), grid_(design.rules.trackGrid) {}

  // Null when the track has to stay, or when nothing is left of it.
  item_t* slide(item_t& track, int64_t by);
  // Draws back what came too close to something that stays. False when that was not enough.
  bool settle(bool towardsHigher);
  bool hasMovedAnything() const { return !touched_.empty(); }

 private:
  using filter_t = std::function<bool(const item_t&)>;
  std::optional<slide_place_t> clearPlace(const sliding_track_t& track, int64_t by, const filter_t& counts);
  coord_t missingRoom(const sliding_track_t& track, const slide_place_t& place, const filter_t& counts);
  void driveObstacles(const item_t& track, const slide_axis_t& axis, const edge_t& before);
  bool isMoved(const item_t& item) const {
    return std::ranges::any_of(moved_, [&](item_t* moved) { return resolveReplacedItem(moved) == &item; });
  }
  bool crowdsSomething(item_t& track);

  design_t& design_;
  const coord_t grid_;
  std::vector<item_t*> moved_;    // stays out of the way of what is driven
  std::vector<item_t*> touched_;  // everything that was moved at all
  separation_t separation_;
};

// By how much something that counts is too close.
coord_t slide_t::missingRoom(const sliding_track_t& track, const slide_place_t& place,
                             const filter_t& counts) {
  coord_t missing = 0;
  for (track_item_t& trial : track.trialsAt(design_, place))
    forEachConflict(design_, trial, [&](item_t& other) {
      if (!counts(other) || measureSeparation(design_, trial, other, separation_)) return false;
      const auto layer = static_cast<size_t>(trial.layers.low);
      missing = std::max(missing, separation_.required[layer] - separation_.actual[layer]);
      return false;
    });
  return missing;
}

// Goes on until it is past what counts. None when the tracks at the ends, or the board, end before. The box
// of a diagonal may cover the board from far away.
std::optional<slide_place_t> slide_t::clearPlace(const sliding_track_t& track, int64_t by,
                                                 const filter_t& counts) {
  const int64_t step = track.step(grid_);
  const auto [ll, ur] = designExtents(design_);
  const slide_axis_t& axis = track.axis();
  // On a diagonal axis the extremes need not lie at ll and ur: for {1, -1} and a box from (0, 0)
  // to (100, 50) the corners give 0, 50, -50 and 100, so the other two corners set both ends.
  const auto [lowest, highest] =
      std::minmax({axis.level(ll), axis.level(ur), axis.level({ll.x, ur.y}), axis.level({ur.x, ll.y})});
  for (;;) {
    const std::optional<slide_place_t> place = track.placeAt(by);
    if (!place) return std::nullopt;
    const coord_t missing = missingRoom(track, *place, counts);
    if (missing <= 0) return place;
    const int64_t level = track.level() + by;
    // When placeAt cut the shift short, going further would give the same place again. Otherwise
    // each round adds at least one step in the direction of by, so the loop ends beyond the
    // board's extents at the latest.
    if (place->by != by || (by < 0 ? level < lowest : level > highest)) return std::nullopt;
    const int64_t further = roundAway(axis.levelsIn(missing), step);
    by += by < 0 ? -further : further;
  }
}

item_t* slide_t::slide(item_t& item, int64_t by) {
  const std::optional<sliding_track_t> track = sliding_track_t::of(item);
  if (!track || by == 0) return nullptr;
  // Pads alone stop a slide here; other conflicts are left to driveObstacles and settle. Where
  // errors are allowed not even pads count, and the track goes as far as its ends let it.
  const auto isPadInTheWay = [this](const item_t& other) { return isPadKind(other.kind) && !isMoved(other); };
  const std::optional<slide_place_t> place =
      design_.options.errors ? track->placeAt(by) : clearPlace(*track, by, isPadInTheWay);
  if (!place) return nullptr;
  tellNetChanging(design_, *item.net());
  // Edge and neighbours are noted now, since moveTo changes the track and may leave nothing of it,
  // while both are needed afterwards.
  const edge_t before = asTrack(item).edge;
  const std::vector<item_t*> beside = listContacts(item);
  item_t* slid = track->moveTo(design_, *place);
  if (!slid) {  // it came to lie on other tracks; those that led to it are longer now
    std::ranges::copy_if(beside, std::back_inserter(touched_),
                         [](const item_t* other) { return isTrack(other->kind); });
    return nullptr;
  }
  // Entered before driveObstacles runs: isMoved then shields this track from those it drives,
  // which keeps the recursion from coming back to it.
  moved_.push_back(slid);
  touched_.push_back(slid);
  if (design_.options.pushing) driveObstacles(*slid, track->axis(), before);
  return slid;
}

// Parallel tracks of other nets that the track came too close to, or has passed, move on before it.
void slide_t::driveObstacles(const item_t& track, const slide_axis_t& axis, const edge_t& before) {
  const edge_t after = asTrack(track).edge;
  const int layer = track.layers.low;
  const int64_t from = axis.level(before.start), to = axis.level(after.start);
  const int direction = to < from ? -1 : 1;
  const auto [low, high] = std::minmax(
      {axis.along(before.start), axis.along(before.end), axis.along(after.start), axis.along(after.end)});
  // From centre line to centre line.
  const auto distanceTo = [&](const item_t& other) {
    const coord_t spacing = spacingBetween(design_, track.kind, track.net(), other.kind, other.net(), layer);
    return axis.levelsIn(spacing + (asTrack(track).width + asTrack(other).width + 1) / 2);
  };
  // In the way is what lies ahead of the starting level and is nearer to the new level than the
  // distance, or already passed. Sliding from 0 to 50 with a distance of 20 catches tracks at 30
  // and 60, but not those at -10 or 70. Along the track the spans must overlap when widened by
  // that distance.
  const auto isInTheWay = [&](const item_t& other) {
    if (!isTrack(other.kind) || other.net() == track.net() || isMoved(other) || slideAxis(other) != axis)
      return false;
    const edge_t& edge = asTrack(other).edge;
    const int64_t distance = distanceTo(other), level = axis.level(edge.start);
    const auto [first, last] = std::minmax({axis.along(edge.start), axis.along(edge.end)});
    return direction * (level - from) > 0 && direction * (level - to) < distance && first < high + distance &&
           low - distance < last;
  };

  box_t region = boxOfTwoPoints(before.start, before.end);
  extendBoxByBox(track.box, region);
  const coord_t reach = itemPushClearance(design_, track).lower + asTrack(track).width;
  region = {{region.ll.x - reach, region.ll.y - reach}, {region.ur.x + reach, region.ur.y + reach}};
  std::vector<item_t*> obstacles;
  design_.tree.visit(region, track.layers, [&](item_part_t& part) {
    if (part.displayUnit && isInTheWay(*part.item)) obstacles.push_back(part.item);
    return false;
  });
  // Nearest first, so that a track further on can be driven by the one before it. The loop asks
  // isInTheWay again, because an earlier slide may have moved, changed or deleted the track.
  std::ranges::stable_sort(
      obstacles, {}, [&](const item_t* other) { return direction * axis.level(asTrack(*other).edge.start); });
  for (item_t* other : obstacles) {
    if (isDeleted(*other) || !isInTheWay(*other) || !joinsOnlyTracks(*other)) continue;
    const std::optional<sliding_track_t> obstacle = sliding_track_t::of(*other);
    if (obstacle)
      slide(*other,
            roundAway(to + direction * distanceTo(*other) - obstacle->level(), obstacle->step(grid_)));
  }
}

// The contacts are tested too, since sliding a track lengthens or shortens the tracks at its ends.
bool slide_t::crowdsSomething(item_t& track) {
  const auto isCrowded = [this](item_t& item) { return isTrack(item.kind) && !itemIsClear(design_, item); };
  return isCrowded(track) ||
         forEachContact(track, [&](item_t& next, contact_side_t) { return isCrowded(next); });
}

bool slide_t::settle(bool towardsHigher) {
  const std::vector<item_t*> driven = moved_;
  for (item_t* item : driven) {
    item_t* track = resolveReplacedItem(item);
    if (!track || !crowdsSomething(*track)) continue;
    const std::optional<sliding_track_t> sliding = sliding_track_t::of(*track);
    if (!sliding) continue;
    // Tracks that cross it stay in the way wherever it goes.
    const auto counts = [&](const item_t& other) {
      return !isMoved(other) && (!isTrack(other.kind) || slideAxis(other) == sliding->axis());
    };
    const int64_t step = sliding->step(grid_);
    // Has to come before moved_ is cleared, because counts asks isMoved. The search starts one
    // step back and goes on from there.
    const std::optional<slide_place_t> place = clearPlace(*sliding, towardsHigher ? step : -step, counts);
    if (!place) continue;
    moved_.clear();  // what it drove may have to go back, too
    slide(*track, place->by);
    moved_ = driven;
  }
  return std::ranges::none_of(touched_, [this](item_t* item) {
    item_t* track = resolveReplacedItem(item);
    return track && crowdsSomething(*track);
  });
}

}  // namespace

drag_step_t slideSegment(design_t& design, item_t& item, point_t previous, point_t cursor) {
  const std::optional<sliding_track_t> track = sliding_track_t::of(item);
  if (!design.options.slide || !track || !joinsOnlyTracks(item))
    return {drag_outcome_t::declined, &item, previous};
  // Measured from the track's present level, not from the last cursor, so small movements add up:
  // with step 10, a cursor 4 levels away gives 0 and the track stays, and at 6 levels it moves by
  // 10.
  const int64_t by =
      roundToNearest(track->axis().level(cursor) - track->level(), track->step(design.rules.trackGrid));
  // Outlives the slide_t and the lookup in the last return, so that items replaced during the
  // slide can still be resolved.
  const deferred_delete_t deferred(design);
  slide_t slide(design);
  item_t* slid = slide.slide(item, by);
  if (!slid && !slide.hasMovedAnything()) return stays(item, previous);
  if (!design.options.errors && !slide.settle(by < 0)) return {drag_outcome_t::cancel, &item, previous};
  return {drag_outcome_t::moved, slid ? resolveReplacedItem(slid) : nullptr, cursor};
}

}  // namespace kavit
