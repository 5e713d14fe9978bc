/*
 * Works out where a straight track and the tracks at its ends lie after a sideways shift, and
 * carries that out. The factory collects the two joints and, where a track goes on, its far end;
 * placeAt turns a shift in levels into two new end points, which trialsAt shows as loose tracks
 * for testing and moveTo applies. The joints stay those from before the move, so after moveTo a
 * new object has to be made from the track.
 */
#include "tools/drag/sliding_track.h"

#include <cmath>
#include <numbers>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "geometry/intersect.h"
#include "tools/drag/corner_legs.h"

namespace kavit {

// A diagonal's level is made of x and y together, so one unit of distance across it counts as the
// square root of two levels: 10 units give 15, rounded up.
int64_t slide_axis_t::levelsIn(coord_t distance) const {
  return isDiagonal() ? static_cast<int64_t>(std::ceil(distance * std::numbers::sqrt2)) : distance;
}

std::optional<slide_axis_t> slideAxis(const item_t& track) {
  if (track.kind == item_kind_t::x_track) return slide_axis_t{0, -1};
  if (track.kind == item_kind_t::y_track) return slide_axis_t{1, 0};
  if (!isDiagonalTrack(track)) return std::nullopt;
  const line_t line = orderedTrackLine(track);
  // Both ends of a track must get the same level: (0, 0) and (10, 10) give 0 with {1, -1}, while
  // (0, 10) and (10, 0) give -10 with {-1, -1}.
  return line.end.y > line.start.y ? slide_axis_t{1, -1} : slide_axis_t{-1, -1};
}

std::optional<sliding_track_t> sliding_track_t::of(item_t& track) {
  const std::optional<slide_axis_t> axis = slideAxis(track);
  if (!axis || isFixedOrHeld(track)) return std::nullopt;
  sliding_track_t sliding;
  sliding.track_ = &track;
  sliding.axis_ = *axis;
  const line_t line = itemCentreLine(track);
  for (size_t i = 0; i < 2; ++i) {
    end_t& end = sliding.ends_[i];
    end.contact = (i == 0 ? track.start : track.end).first();
    end.joint = end.farEnd = i == 0 ? line.start : line.end;
    if (!end.contact) return std::nullopt;
    if (!isTrack(end.contact->kind)) continue;
    if (isFixedOrHeld(*end.contact) || !isStraightTrack(end.contact->kind)) return std::nullopt;
    end.farEnd = otherEndPoint(*end.contact, end.joint);
    // Also keeps placeAt from dividing by zero, as it divides by this difference in levels.
    if (axis->level(end.farEnd) == axis->level(end.joint)) return std::nullopt;  // it goes straight on
  }
  return sliding;
}

int64_t sliding_track_t::step(coord_t grid) const {
  // Where a diagonal track meets an end track on the other diagonal, the joint moves by half the
  // levels in x and in y: 10 levels make (5, -5). Hence twice the grid.
  const bool halves = axis_.isDiagonal() && std::ranges::any_of(ends_, [](const end_t& end) {
                        return end.farEnd.x != end.joint.x && end.farEnd.y != end.joint.y;
                      });
  return int64_t{std::max(grid, 1)} * (halves ? 2 : 1);
}

std::optional<slide_place_t> sliding_track_t::placeAt(int64_t by) const {
  const auto limit = [&by](int64_t most) {
    if ((most >= 0) == (by > 0) && std::abs(by) > std::abs(most)) by = most;
  };
  for (const end_t& end : ends_)
    if (end.isLeg()) limit(axis_.level(end.farEnd) - axis_.level(end.joint));
  if (ends_[0].isLeg() && ends_[1].isLeg()) {
    // Two legs that lean towards each other use the track up where they meet. With the track from
    // (0, 0) to (40, 0) and legs to (30, 30) and (10, 30) that is (20, 20), so a shift of -30 is
    // cut to -20 and both ends land there.
    const intersection_t apex =
        intersectLines(ends_[0].joint, ends_[0].farEnd, ends_[1].joint, ends_[1].farEnd);
    if (apex.count == 1) limit(axis_.level(apex.points[0]) - level());
  }
  if (by == 0) return std::nullopt;

  slide_place_t place{by, {}};
  for (size_t i = 0; i < 2; ++i) {
    const end_t& end = ends_[i];
    point_t way{axis_.x, axis_.y};
    if (end.isLeg()) way = pointDelta(end.joint, end.farEnd);
    const int64_t levels = axis_.level(way);
    const auto move = [&](coord_t from, coord_t along) {
      return static_cast<coord_t>(from + std::lround(static_cast<double>(along) * by / levels));
    };
    place.ends[i] = {move(end.joint.x, way.x), move(end.joint.y, way.y)};
  }
  return place;
}

std::vector<track_item_t> sliding_track_t::trialsAt(design_t& design, const slide_place_t& place) const {
  std::vector<track_item_t> trials;
  const auto add = [&](const item_t& like, point_t from, point_t to) {
    if (from != to)
      trials.push_back(
          trialTrack(design, *track_->net(), {from, to}, asTrack(like).width, track_->layers.low));
  };
  add(*track_, place.ends[0], place.ends[1]);
  for (size_t i = 0; i < 2; ++i)
    add(ends_[i].isLeg() ? *ends_[i].contact : *track_, ends_[i].farEnd, place.ends[i]);
  return trials;
}

item_t* sliding_track_t::moveTo(design_t& design, const slide_place_t& place) const {
  const deferred_delete_t deferred(design);
  std::vector<item_t*> changed{track_};
  for (size_t i = 0; i < 2; ++i) {
    const end_t& end = ends_[i];
    item_t* contact = end.contact;
    if (isTrack(contact->kind)) {
      setTrackEnds(design, *contact, end.farEnd, place.ends[i]);
    } else if (contact->kind == item_kind_t::junction && !isFixedOrHeld(*contact) &&
               singleTrackEnd(*contact)) {
      moveItemToPoint(design, *contact, place.ends[i]);
    } else {
      // Anything else stays where it is, and a new track of the same width links it to the shifted
      // end.
      const track_item_t& track = asTrack(*track_);
      contact = createTrack(design, track.group, {end.joint, place.ends[i]}, track.width, track.layers.low,
                            fix_state_t::unfixed);
      insertBetween(*contact, *track_, *end.contact);
      addItemToDesign(design, *contact);
    }
    changed.push_back(contact);
  }
  setTrackEnds(design, *track_, place.ends[0], place.ends[1]);
  for (item_t* item : changed)
    if (item->fixState == fix_state_t::preroute) setObjectFixState(design, *item, fix_state_t::unfixed);
  tidyItems(design, changed);
  // tidyItems may have joined or removed the track, so it is looked up while deletions are still
  // deferred.
  return resolveReplacedItem(track_);
}

}  // namespace kavit
