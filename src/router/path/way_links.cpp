#include "router/path/way_links.h"

#include <algorithm>

#include "checks/clearance_check.h"
#include "geometry/grid.h"
#include "router/path/waiting_pins.h"
#include "router/router.h"

namespace kavit {

namespace {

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

class link_list_t {
 public:
  link_list_t(const way_prices_t& prices, int layer, point_t from, point_t to)
      : prices_(prices), layer_(layer), from_(from), to_(to) {}

  void add(std::initializer_list<point_t> corners) {
    way_link_t& link = links_.emplace_back();
    link.price = prices_.bend() * static_cast<int64_t>(corners.size());
    point_t at = from_;
    for (const point_t corner : corners) {
      link.corners[static_cast<size_t>(link.cornerCount++)] = corner;
      link.price += prices_.move(at, corner, layer_);
      at = corner;
    }
    link.price += prices_.move(at, to_, layer_);
  }
  std::vector<way_link_t> take() { return std::move(links_); }

 private:
  const way_prices_t& prices_;
  int layer_;
  point_t from_, to_;
  std::vector<way_link_t> links_;
};

// Where a way can turn between two exits: near one of them or half way. What is pushed aside leaves more room
// than there is now, but copper on one of the sides may stay.
std::vector<coord_t> turningLines(const router_t& router, const station_t& station, const exit_t& from,
                                  const exit_t& to, bool upright) {
  const coord_t half = router.current.halfWidth[station.layer], grid = router.design.rules.trackGrid;
  const coord_t roomLow = upright ? station.room.ll.x : station.room.ll.y;
  const coord_t roomHigh = upright ? station.room.ur.x : station.room.ur.y;
  const coord_t low = gridAbove(roomLow + half, grid), high = gridBelow(roomHigh - half, grid);
  const coord_t first = upright ? from.at.x : from.at.y, last = upright ? to.at.x : to.at.y;
  std::vector<coord_t> lines;
  for (const coord_t at : {first, last, first + (last - first) / 2}) {
    const coord_t line = nearGridCoord(at, grid);
    lines.push_back(low <= high ? std::clamp(line, low, high) : line);
  }
  if (router.design.options.pushing) {
    const coord_t away =
        half + itemLayerClearance(router.design, item_kind_t::x_track, router.current.net, station.layer);
    lines.push_back(gridAbove(roomLow + away, grid));
    lines.push_back(gridBelow(roomHigh - away, grid));
  }
  return lines;
}

}  // namespace

int64_t way_links_t::leastPrice(const station_t& station, const exit_t& from, const exit_t& to) const {
  const int64_t length = prices_.move(from.at, to.at, station.layer);
  if (station.straight || goesStraight(from, to)) return length;
  const bool sameHeading = from.heading == to.heading && from.heading != heading_t::any;
  return length + prices_.bend() * (sameHeading ? 2 : 1);
}

way_link_t way_links_t::find(const station_t& station, const exit_t& from, const exit_t& to) {
  const way_link_t plain = cheapestClear(plainLinks(station, from, to), station, from.at, to.at);
  if (plain.price < BLOCKED_WAY || station.straight) return plain;
  return cheapestClear(detours(station, from, to), station, from.at, to.at);
}

std::vector<way_link_t> way_links_t::plainLinks(const station_t& station, const exit_t& from,
                                                const exit_t& to) const {
  link_list_t links(prices_, station.layer, from.at, to.at);
  const point_t a = from.at, b = to.at;
  if (station.straight || goesStraight(from, to)) links.add({});
  if (station.straight) return links.take();
  if (runsLevel(from) && runsUpright(to)) links.add({{b.x, a.y}});
  if (runsUpright(from) && runsLevel(to)) links.add({{a.x, b.y}});
  if (runsLevel(from) && runsLevel(to) && a.y != b.y)
    for (const coord_t x : turningLines(router_, station, from, to, true)) links.add({{x, a.y}, {x, b.y}});
  if (runsUpright(from) && runsUpright(to) && a.x != b.x)
    for (const coord_t y : turningLines(router_, station, from, to, false)) links.add({{a.x, y}, {b.x, y}});
  return links.take();
}

// Around something that stands at the corner.
std::vector<way_link_t> way_links_t::detours(const station_t& station, const exit_t& from,
                                             const exit_t& to) const {
  link_list_t links(prices_, station.layer, from.at, to.at);
  const point_t a = from.at, b = to.at;
  for (const coord_t x : turningLines(router_, station, from, to, true)) {
    for (const coord_t y : turningLines(router_, station, from, to, false)) {
      if (runsLevel(from) && runsUpright(to)) links.add({{x, a.y}, {x, y}, {b.x, y}});
      if (runsUpright(from) && runsLevel(to)) links.add({{a.x, y}, {x, y}, {x, b.y}});
    }
  }
  return links.take();
}

way_link_t way_links_t::cheapestClear(std::vector<way_link_t> links, const station_t& station, point_t from,
                                      point_t to) {
  std::ranges::stable_sort(links, {}, &way_link_t::price);
  way_link_t best;
  for (way_link_t& link : links) {
    if (link.price >= best.price) break;
    point_t at = from;
    for (int i = 0; i <= link.cornerCount && link.price < best.price; ++i) {
      const point_t end = i < link.cornerCount ? link.corners[static_cast<size_t>(i)] : to;
      const int64_t crossing = trackPrice(at, end, station.layer);
      link.crosses |= crossing > 0;
      link.price += crossing;
      if (link.price < best.price)
        link.price += prices_.crowdedPin() *
                      crowdedPins(router_, at, end, router_.current.fullWidth[station.layer], station.layer);
      at = end;
    }
    if (link.price < best.price) best = link;
  }
  return best;
}

int64_t way_links_t::trackPrice(point_t from, point_t to, int layer) {
  if (from == to) return 0;
  net_t& net = *router_.current.net;
  const coord_t width = netTrackWidth(router_.design, net, layer, router_.design.options.widthType);
  track_item_t track = trialTrack(router_.design, net, {from, to}, width, layer);
  return crossingPrice(router_, track);
}

}  // namespace kavit
