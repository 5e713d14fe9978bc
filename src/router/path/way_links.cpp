/*
 * Finds the cheapest run of level and upright tracks between two exits of a station. Shapes are
 * first offered with the price of their length and corners alone, then tried on the board from the
 * cheapest up, which adds what they cross and crowd. Shapes with three corners are offered only
 * when each plainer one is blocked. The list of offers is shared by these steps: it is filled for
 * one pair of exits and emptied by the choice.
 */
#include "router/path/way_links.h"

#include <algorithm>

#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// An exit that may head anywhere counts as level and as upright, so several shapes can be offered
// for it.
bool runsLevel(const exit_t& exit) {
  return exit.heading != heading_t::vertical;
}
bool runsUpright(const exit_t& exit) {
  return exit.heading != heading_t::horizontal;
}
bool goesStraight(const exit_t& from, const exit_t& to) {
  return (runsLevel(from) && runsLevel(to) && from.at.y == to.at.y) ||
         (runsUpright(from) && runsUpright(to) && from.at.x == to.at.x);
}

// Where a way can turn between two exits: near one of them or half way. What is pushed aside leaves more room
// than there is now, but copper on one of the sides may stay.
class turning_lines_t {
 public:
  turning_lines_t(const search_t& search, const station_t& station, const exit_t& from, const exit_t& to,
                  bool upright) {
    const coord_t half = search.current.halfWidth[station.layer], grid = search.design.rules.trackGrid;
    const coord_t roomLow = upright ? station.room.ll.x : station.room.ll.y;
    const coord_t roomHigh = upright ? station.room.ur.x : station.room.ur.y;
    const coord_t low = gridAbove(roomLow + half, grid), high = gridBelow(roomHigh - half, grid);
    const coord_t first = upright ? from.at.x : from.at.y, last = upright ? to.at.x : to.at.y;
    // For exits at 100 and 300 these are 100, 300 and 200, before each is moved to the grid and
    // into the room.
    for (const coord_t at : {first, last, first + (last - first) / 2}) {
      const coord_t line = nearGridCoord(at, grid);
      // In a room too narrow for the track, low lies above high. std::clamp must not be called
      // then, so the line stays where it is.
      add(low <= high ? std::clamp(line, low, high) : line);
    }
    if (search.design.options.pushing) {
      const coord_t away =
          half + itemLayerClearance(search.design, item_kind_t::x_track, search.current.net, station.layer);
      // These two lines also keep the clearance to the sides of the room, for copper there that
      // does not give way.
      add(gridAbove(roomLow + away, grid));
      add(gridBelow(roomHigh - away, grid));
    }
  }
  const coord_t* begin() const { return lines_.data(); }
  const coord_t* end() const { return lines_.data() + count_; }

 private:
  void add(coord_t line) {
    // Equal lines would only offer the same shape twice. Three lines from the exits and two from
    // the sides fill the array at most, so another candidate needs a larger one.
    if (std::find(begin(), end(), line) == end()) lines_[count_++] = line;
  }

  std::array<coord_t, 5> lines_;
  size_t count_ = 0;
};

}  // namespace

int64_t way_links_t::leastPrice(const exit_t& from, const exit_t& to) const {
  const int64_t length = prices_.move(from.at, to.at, station_.layer);
  if (station_.straight || goesStraight(from, to)) return length;
  // Two level exits at different heights need a corner to leave the first line and another to come
  // onto the second. With unlike headings, or one that is free, a single corner can do.
  const bool sameHeading = from.heading == to.heading && from.heading != heading_t::any;
  return length + prices_.bend() * (sameHeading ? 2 : 1);
}

way_link_t way_links_t::find(const exit_t& from, const exit_t& to) {
  offerPlain(from, to);
  const way_link_t plain = cheapestClear(from.at, to.at);
  if (plain.price < BLOCKED_WAY || station_.straight) return plain;
  offerDetours(from, to);
  return cheapestClear(from.at, to.at);
}

void way_links_t::offer(point_t from, point_t to, std::initializer_list<point_t> corners) {
  way_link_t& link = offered_.emplace_back();
  // Holds nothing yet for what stands on the board. Trials can only add to it, and cheapestClear
  // relies on that to stop early.
  link.price = prices_.bend() * static_cast<int64_t>(corners.size());
  point_t at = from;
  for (const point_t corner : corners) {
    link.corners[static_cast<size_t>(link.cornerCount++)] = corner;
    link.price += prices_.move(at, corner, station_.layer);
    at = corner;
  }
  link.price += prices_.move(at, to, station_.layer);
}

void way_links_t::offerPlain(const exit_t& from, const exit_t& to) {
  const point_t a = from.at, b = to.at;
  if (station_.straight || goesStraight(from, to)) offer(a, b, {});
  if (station_.straight) return;
  // Leaves level and arrives upright, so the corner has the x of the end and the y of the start.
  if (runsLevel(from) && runsUpright(to)) offer(a, b, {{b.x, a.y}});
  if (runsUpright(from) && runsLevel(to)) offer(a, b, {{a.x, b.y}});
  // At equal heights the straight track has been offered already.
  if (runsLevel(from) && runsLevel(to) && a.y != b.y)
    for (const coord_t x : turning_lines_t(search_, station_, from, to, true))
      offer(a, b, {{x, a.y}, {x, b.y}});
  if (runsUpright(from) && runsUpright(to) && a.x != b.x)
    for (const coord_t y : turning_lines_t(search_, station_, from, to, false))
      offer(a, b, {{a.x, y}, {b.x, y}});
}

// Around something that stands at the corner.
void way_links_t::offerDetours(const exit_t& from, const exit_t& to) {
  const point_t a = from.at, b = to.at;
  for (const coord_t x : turning_lines_t(search_, station_, from, to, true)) {
    for (const coord_t y : turning_lines_t(search_, station_, from, to, false)) {
      // From (0, 0) to (100, 50) with x = 50 and y = 25 the corners are (50, 0), (50, 25) and
      // (100, 25): the way still leaves level and arrives upright, but keeps off (100, 0).
      if (runsLevel(from) && runsUpright(to)) offer(a, b, {{x, a.y}, {x, y}, {b.x, y}});
      if (runsUpright(from) && runsLevel(to)) offer(a, b, {{a.x, y}, {x, y}, {x, b.y}});
    }
  }
}

// Of what was offered. The first of equal ones is tried first.
way_link_t way_links_t::cheapestClear(point_t from, point_t to) {
  // Made at the first trial and kept for later pairs of exits, so that the room is not looked up
  // again for each.
  if (!trials_) trials_.emplace(search_, station_.layer, station_.room);
  way_link_t best;
  while (!offered_.empty()) {
    way_link_t& link = *std::ranges::min_element(offered_, {}, &way_link_t::price);
    // With offers of 300, 320 and 500, where the first crosses something for 200 and the second is
    // clear, 320 becomes the best and the third is never tried. Offers that are done with cost
    // BLOCKED_WAY, so they end the loop here as well.
    if (link.price >= best.price) break;
    point_t at = from;
    // There is one track more than there are corners, and the last ends at the exit. Trials stop
    // as soon as the link can no longer win.
    for (int i = 0; i <= link.cornerCount && link.price < best.price; ++i) {
      const point_t end = i < link.cornerCount ? link.corners[static_cast<size_t>(i)] : to;
      const track_trial_t& track = trials_->tryTrack(at, end);
      link.crosses |= track.crossing > 0;
      link.price += track.crossing + prices_.crowdedPin() * track.crowdedPins;
      at = end;
    }
    // Has to be copied before the price is overwritten below.
    if (link.price < best.price) best = link;
    link.price = BLOCKED_WAY;  // done with
  }
  offered_.clear();
  return best;
}

}  // namespace kavit
