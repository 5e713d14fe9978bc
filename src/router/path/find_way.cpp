#include "router/path/find_way.h"

#include <algorithm>
#include <array>
#include <limits>

#include "checks/clearance_check.h"
#include "design/items/create_item.h"
#include "design/items/delete_item.h"
#include "design/records/pad_shapes.h"
#include "design/records/via_spans.h"
#include "geometry/coordinate.h"
#include "geometry/grid.h"
#include "router/path/traceback.h"
#include "router/path/waiting_pins.h"
#include "router/path/way_prices.h"
#include "router/router.h"
#include "router/search/crossing_prices.h"
#include "router/search/free_rect_set.h"
#include "router/search/rectangles.h"

namespace kavit {

namespace {

constexpr int64_t BLOCKED_WAY = std::numeric_limits<int64_t>::max() / 8;
constexpr int MOST_ATTEMPTS = 400;

bool runs(heading_t heading, heading_t along) {
  return heading == heading_t::any || heading == along;
}

// Between two exits that lie behind each other in the corridor.
struct link_t {
  std::array<point_t, 2> corners;
  int cornerCount = 0;
  int64_t price = 0;
  bool crosses = false;
};

// Links are taken to be clear until the best way leads over them; only then they are tried on the board.
class way_finder_t {
 public:
  way_finder_t(router_t& router, const corridor_t& corridor)
      : router_(router),
        corridor_(corridor),
        prices_(router),
        best_(corridor.size()),
        tried_(corridor.size()),
        viaPrices_(corridor.size()) {
    for (size_t i = 0; i < corridor.size(); ++i) {
      best_[i].resize(exitCount(i));
      viaPrices_[i].assign(exitCount(i), -1);
    }
  }

  found_way_t find() {
    size_t changed = 1;
    std::vector<size_t> known;  // the cheapest of the ways that were tried and are possible
    int64_t knownPrice = BLOCKED_WAY;
    for (int attempt = 0; attempt < MOST_ATTEMPTS; ++attempt) {
      for (size_t i = changed; i < corridor_.size(); ++i) reachStation(i);
      if (best_.back().front().price >= knownPrice) break;
      takeBestWay();
      changed = tryWay();
      const int64_t price = priceOfWay();
      if (price < knownPrice) {
        known = way_;
        knownPrice = price;
      }
      if (changed == 0) break;
    }
    if (known.empty()) return {.blockedAt = firstBlocked()};
    way_ = known;
    return way();
  }

 private:
  struct reached_t {
    int64_t price = 0;
    size_t from = 0;
  };

  size_t exitCount(size_t i) const { return corridor_[i].joint ? 1 : corridor_[i].exits.size(); }
  heading_t headingAt(size_t i, size_t exit) const {
    return corridor_[i].joint ? heading_t::any : corridor_[i].exits[exit].heading;
  }
  // The ends of a link that starts at a station.
  std::pair<point_t, point_t> endsOf(size_t i, size_t exit, size_t next) const {
    const station_t &here = corridor_[i], &there = corridor_[i + 1];
    if (here.joint && there.joint) {
      const point_t from = boxCentre(clampBoxInto(*here.joint, *there.joint));
      return {from, clampedPoint(from, *there.joint)};
    }
    if (here.joint) return {clampedPoint(there.exits[next].at, *here.joint), there.exits[next].at};
    if (there.joint) return {here.exits[exit].at, clampedPoint(here.exits[exit].at, *there.joint)};
    return {here.exits[exit].at, there.exits[next].at};
  }

  // --- The cheapest way to every exit ---

  // At least so much does a link cost.
  int64_t leastPrice(size_t i, size_t exit, size_t next) const {
    const auto [from, to] = endsOf(i, exit, next);
    const int64_t length = prices_.move(from, to, corridor_[i].layer);
    if (corridor_[i].straight) return length;
    const heading_t before = headingAt(i, exit), after = headingAt(i + 1, next);
    const bool level = from.y == to.y, upright = from.x == to.x;
    if ((level && runs(before, heading_t::horizontal) && runs(after, heading_t::horizontal)) ||
        (upright && runs(before, heading_t::vertical) && runs(after, heading_t::vertical)))
      return length;
    return length + prices_.bend() * (before == after && before != heading_t::any ? 2 : 1);
  }

  void reachStation(size_t i) {
    const size_t count = exitCount(i), before = exitCount(i - 1);
    const std::vector<int32_t>& tried = tried_[i - 1];
    for (size_t exit = 0; exit < count; ++exit) {
      reached_t best{BLOCKED_WAY, 0};
      for (size_t from = 0; from < before; ++from) {
        const int64_t soFar = best_[i - 1][from].price;
        if (soFar >= best.price) continue;
        const int32_t link = tried.empty() ? -1 : tried[from * count + exit];
        const int64_t price =
            soFar + (link >= 0 ? links_[static_cast<size_t>(link)].price : leastPrice(i - 1, from, exit));
        if (price < best.price) best = {price, from};
      }
      if (!corridor_[i].joint) best.price += corridor_[i].exits[exit].price;
      best.price = std::min(best.price + std::max<int64_t>(viaPrices_[i][exit], 0), BLOCKED_WAY);
      best_[i][exit] = best;
    }
  }

  size_t firstBlocked() const {
    const auto isBlocked = [](const std::vector<reached_t>& exits) {
      return std::ranges::all_of(exits, [](const reached_t& exit) { return exit.price >= BLOCKED_WAY; });
    };
    size_t i = 1;
    while (i + 1 < best_.size() && !isBlocked(best_[i])) ++i;
    return i;
  }

  void takeBestWay() {
    way_.assign(corridor_.size(), 0);
    for (size_t i = corridor_.size() - 1; i > 0; --i) way_[i - 1] = best_[i][way_[i]].from;
  }

  // What the way costs now that all of it was tried.
  int64_t priceOfWay() const {
    int64_t price = 0;
    for (size_t i = 0; i + 1 < corridor_.size(); ++i) {
      const int64_t here = std::max<int64_t>(viaPrices_[i][way_[i]], 0) + triedLink(i).price;
      price += corridor_[i].joint ? here : here + corridor_[i].exits[way_[i]].price;
      if (price >= BLOCKED_WAY) return BLOCKED_WAY;
    }
    return price;
  }
  const link_t& triedLink(size_t i) const {
    return links_[static_cast<size_t>(tried_[i][way_[i] * exitCount(i + 1) + way_[i + 1]])];
  }

  // --- Trying it on the board ---

  // The first station that costs more than it seemed to; 0 when the way is what it seemed.
  size_t tryWay() {
    size_t changed = 0;
    const auto isDearer = [&](size_t station) {
      changed = changed == 0 ? station : std::min(changed, station);
    };
    for (size_t i = 0; i + 1 < corridor_.size(); ++i) {
      std::vector<int32_t>& tried = tried_[i];
      const size_t count = exitCount(i + 1);
      if (tried.empty()) tried.assign(exitCount(i) * count, -1);
      int32_t& link = tried[way_[i] * count + way_[i + 1]];
      if (link >= 0) continue;
      link = static_cast<int32_t>(links_.size());
      links_.push_back(tryLink(i, way_[i], way_[i + 1]));
      if (links_.back().price > leastPrice(i, way_[i], way_[i + 1])) isDearer(i + 1);
    }
    for (size_t i = 1; i + 1 < corridor_.size(); ++i) {
      int64_t& price = viaPrices_[i][way_[i]];
      if (!corridor_[i].isVia) continue;
      if (price < 0) {
        price = tryVia(i);
        if (price > 0) isDearer(i);
      }
      if (price < BLOCKED_WAY && meetsEarlierVia(i)) {
        price = BLOCKED_WAY;
        isDearer(i);
      }
    }
    return changed;
  }

  link_t tryLink(size_t i, size_t exit, size_t next) {
    const auto [from, to] = endsOf(i, exit, next);
    const int layer = corridor_[i].layer;
    link_t best;
    best.price = BLOCKED_WAY;
    std::vector<link_t> options = linkOptions(i, exit, next, from, to);
    std::ranges::stable_sort(options, {}, &link_t::price);
    for (link_t& option : options) {
      if (option.price >= best.price) break;
      point_t at = from;
      for (int c = 0; c <= option.cornerCount && option.price < best.price; ++c) {
        const point_t end = c < option.cornerCount ? option.corners[static_cast<size_t>(c)] : to;
        const int64_t price = trackPrice(at, end, layer);
        option.crosses |= price > 0;
        option.price += price + crowdingPrice(at, end, router_.current.fullWidth[layer], layer);
        at = end;
      }
      if (option.price < best.price) best = option;
    }
    return best;
  }

  std::vector<link_t> linkOptions(size_t i, size_t exit, size_t next, point_t from, point_t to) const {
    std::vector<link_t> options;
    const int layer = corridor_[i].layer;
    const auto add = [&](std::initializer_list<point_t> corners, int bends) {
      link_t link;
      point_t at = from;
      for (const point_t corner : corners) {
        link.corners[static_cast<size_t>(link.cornerCount++)] = corner;
        link.price += prices_.move(at, corner, layer);
        at = corner;
      }
      link.price += prices_.move(at, to, layer) + bends * prices_.bend();
      options.push_back(link);
    };
    if (corridor_[i].straight) {
      add({}, 0);
      return options;
    }
    const heading_t before = headingAt(i, exit), after = headingAt(i + 1, next);
    const bool level = runs(before, heading_t::horizontal), upright = runs(before, heading_t::vertical);
    const bool levelAfter = runs(after, heading_t::horizontal),
               uprightAfter = runs(after, heading_t::vertical);
    if ((level && levelAfter && from.y == to.y) || (upright && uprightAfter && from.x == to.x)) add({}, 0);
    if (level && uprightAfter) add({{to.x, from.y}}, 1);
    if (upright && levelAfter) add({{from.x, to.y}}, 1);
    if (level && levelAfter && from.y != to.y)
      for (const coord_t x : turningLines(i, from.x, to.x, true)) add({{x, from.y}, {x, to.y}}, 2);
    if (upright && uprightAfter && from.x != to.x)
      for (const coord_t y : turningLines(i, from.y, to.y, false)) add({{from.x, y}, {to.x, y}}, 2);
    return options;
  }

  // Where a way can step aside between two exits: near one of them or half way. What is pushed aside leaves
  // more room than there is now, but copper on one of the sides may stay.
  std::vector<coord_t> turningLines(size_t i, coord_t from, coord_t to, bool vertical) const {
    const station_t& station = corridor_[i];
    const coord_t half = router_.current.halfWidth[station.layer], grid = router_.design.rules.trackGrid;
    const coord_t roomLow = vertical ? station.room.ll.x : station.room.ll.y;
    const coord_t roomHigh = vertical ? station.room.ur.x : station.room.ur.y;
    const coord_t low = grc761(roomLow + half, grid), high = grc760(roomHigh - half, grid);
    std::vector<coord_t> lines;
    for (const coord_t at : {from, to, from + (to - from) / 2}) {
      const coord_t line = nearGridCoord(at, grid);
      lines.push_back(low <= high ? std::clamp(line, low, high) : line);
    }
    if (router_.design.options.pushing) {
      const coord_t away =
          half + itemLayerClearance(router_.design, item_kind_t::x_track, router_.current.net, station.layer);
      lines.push_back(grc761(roomLow + away, grid));
      lines.push_back(grc760(roomHigh - away, grid));
    }
    return lines;
  }

  // What crossing other nets costs.
  template <class Part>
  int64_t conflictsOf(Part& part) {
    const tool_options_t& options = router_.design.options;
    int64_t price = 0;
    forEachConflict(router_.design, part, [&](const item_t& other) {
      const crossing_t crossing = conflictPrice(router_, other);
      const bool isPossible = crossing.level < BLOCKED && (options.errors || options.pushing);
      price = isPossible ? price + int64_t{100} * crossing.price + 1 : BLOCKED_WAY;
      return !isPossible;
    });
    return price;
  }

  int64_t trackPrice(point_t from, point_t to, int layer) {
    if (from == to) return 0;
    net_t& net = *router_.current.net;
    const coord_t width = netTrackWidth(router_.design, net, layer, router_.design.options.widthType);
    track_item_t track = trialTrack(router_.design, net, {from, to}, width, layer);
    return conflictsOf(track);
  }

  int64_t crowdingPrice(point_t from, point_t to, coord_t size, int layer) const {
    return prices_.crowdedPin() * crowdedPins(router_, from, to, size, layer);
  }

  int64_t tryVia(size_t i) {
    design_t& design = router_.design;
    const layer_span_t span = chooseViaSpan(design, corridor_[i - 1].layer, corridor_[i].layer).span;
    const pad_definition_t* definition =
        span.empty() ? nullptr : viaPadstackForSpan(design, *router_.current.net, span);
    if (!definition) return BLOCKED_WAY;
    pad_item_t* via = createViaItem(design, router_.current.net->groups, definition,
                                    corridor_[i].exits[way_[i]].at, span, fix_state_t::unfixed);
    int64_t price = conflictsOf(*via);
    for (int layer = span.low; layer <= span.high; ++layer)
      price += crowdingPrice(via->position, via->position, via->box.ur.x - via->box.ll.x, layer);
    deleteItem(design, via);
    return price;
  }

  // Two vias of one way keep the distance that vias of different nets have.
  bool meetsEarlierVia(size_t i) const {
    const design_t& design = router_.design;
    const net_t* net = router_.current.net;
    const auto spanAt = [&](size_t station) {
      return chooseViaSpan(design, corridor_[station - 1].layer, corridor_[station].layer).span;
    };
    const layer_span_t span = spanAt(i);
    const point_t at = corridor_[i].exits[way_[i]].at;
    for (size_t j = 1; j < i; ++j) {
      if (!corridor_[j].isVia) continue;
      const layer_span_t other = spanAt(j), common = span.clippedTo(other);
      if (common.empty()) continue;
      const pad_definition_t *via = viaPadstackForSpan(design, *net, span),
                             *otherVia = viaPadstackForSpan(design, *net, other);
      if (!via || !otherVia) continue;
      const point_t there = corridor_[j].exits[way_[j]].at;
      for (int layer = common.low; layer <= common.high; ++layer) {
        const pad_shape_t *shape = padstackShapeOnLayer(design, *via, 0, 0, false, layer),
                          *otherShape = padstackShapeOnLayer(design, *otherVia, 0, 0, false, layer);
        if (!shape || !otherShape) continue;
        const coord_t spacing =
            std::max(0, spacingBetween(design, item_kind_t::via, net, item_kind_t::via, net, layer));
        const box_t mine = movedBox(shape->box, at), its = movedBox(otherShape->box, there);
        if (boxesOverlapStrictly(grownBox(mine, spacing), its)) return true;
      }
    }
    return false;
  }
  static box_t movedBox(const box_t& box, point_t by) {
    return {{box.ll.x + by.x, box.ll.y + by.y}, {box.ur.x + by.x, box.ur.y + by.y}};
  }

  found_way_t way() const {
    found_way_t found;
    for (size_t i = 0; i + 1 < corridor_.size(); ++i) {
      const auto [from, to] = endsOf(i, way_[i], way_[i + 1]);
      const link_t& link = links_[static_cast<size_t>(tried_[i][way_[i] * exitCount(i + 1) + way_[i + 1]])];
      const int layer = corridor_[i].layer;
      appendPathPoint(found.points, from, layer);
      for (int c = 0; c < link.cornerCount; ++c)
        appendPathPoint(found.points, link.corners[static_cast<size_t>(c)], layer);
      appendPathPoint(found.points, to, layer);
      found.crosses |= link.crosses || viaPrices_[i][way_[i]] > 0;
    }
    return found;
  }

  router_t& router_;
  const corridor_t& corridor_;
  way_prices_t prices_;
  std::vector<std::vector<reached_t>> best_;  // by station and exit
  std::vector<size_t> way_;                   // the exit taken at each station
  std::vector<std::vector<int32_t>> tried_;   // links from a station that were tried; -1: not yet
  std::vector<link_t> links_;
  std::vector<std::vector<int64_t>> viaPrices_;  // -1: not tried yet
};

}  // namespace

found_way_t findWay(router_t& router, const corridor_t& corridor) {
  return way_finder_t(router, corridor).find();
}

}  // namespace kavit
