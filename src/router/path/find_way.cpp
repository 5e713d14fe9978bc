#include "router/path/find_way.h"

#include <algorithm>
#include <utility>

#include "geometry/coordinate.h"
#include "router/path/traceback.h"
#include "router/path/via_placement.h"
#include "router/path/way_links.h"
#include "router/search/search.h"

namespace kavit {

namespace {

// To find a way at all, and to find a better one: of a way that stays, and of one that may be routed again.
constexpr int MOST_ATTEMPTS = 400, ENOUGH_FOR_GOOD = 50, ENOUGH_FOR_NOW = 8;

// Links and vias are taken to be clear until the best way leads over them; only then they are tried on the
// board.
class way_finder_t {
 public:
  way_finder_t(search_t& search, const corridor_t& corridor)
      : search_(search),
        corridor_(corridor),
        prices_(search),
        best_(corridor.size()),
        links_(corridor.size() - 1),
        viaPrices_(corridor.size()) {
    linkFinders_.reserve(links_.size());
    for (size_t i = 0; i < corridor.size(); ++i) {
      best_[i].resize(exitCount(i));
      viaPrices_[i].assign(exitCount(i), NOT_TRIED);
      if (i == links_.size()) break;
      linkFinders_.emplace_back(search, prices_, corridor[i]);
      links_[i].resize(exitCount(i) * exitCount(i + 1));
    }
  }

  found_way_t find() {
    size_t changed = 1;
    std::vector<size_t> known;  // the cheapest of the ways that were tried and are possible
    int64_t knownPrice = BLOCKED_WAY;
    const int enough = search_.design.options.reroute ? ENOUGH_FOR_NOW : ENOUGH_FOR_GOOD;
    for (int attempt = 0; attempt < (known.empty() ? MOST_ATTEMPTS : enough); ++attempt) {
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
  static constexpr int NOT_TRIED = -1, NOT_KNOWN = -1;

  struct reached_t {
    int64_t price = 0;
    size_t from = 0;
  };
  struct link_t {
    int64_t price = NOT_KNOWN;  // the least possible one until it was tried
    int32_t tried = NOT_TRIED;  // its number
  };

  size_t exitCount(size_t i) const { return corridor_[i].joint ? 1 : corridor_[i].exits.size(); }
  // The ends of a link that starts at a station. What is joined is joined where it is nearest.
  std::pair<exit_t, exit_t> endsOf(size_t i, size_t exit, size_t next) const {
    const station_t &here = corridor_[i], &there = corridor_[i + 1];
    if (here.joint && there.joint) {
      const point_t from = boxCentre(clampBoxInto(*here.joint, *there.joint));
      return {{from}, {clampedPoint(from, *there.joint)}};
    }
    if (here.joint) return {{clampedPoint(there.exits[next].at, *here.joint)}, there.exits[next]};
    if (there.joint) return {here.exits[exit], {clampedPoint(here.exits[exit].at, *there.joint)}};
    return {here.exits[exit], there.exits[next]};
  }
  link_t& linkFrom(size_t i, size_t exit, size_t next) {
    link_t& link = links_[i][exit * exitCount(i + 1) + next];
    if (link.price == NOT_KNOWN) {
      const auto [from, to] = endsOf(i, exit, next);
      const bool isBlocked = corridor_[i].isVia && corridor_[i + 1].isVia &&
                             viasTooClose(search_, viaAt(i, exit), viaAt(i + 1, next));
      link.price = isBlocked ? BLOCKED_WAY : linkFinders_[i].leastPrice(from, to);
    }
    return link;
  }
  link_t& linkOfWay(size_t i) { return linkFrom(i, way_[i], way_[i + 1]); }

  // --- The cheapest way to every exit ---

  // Prices only rise while links and vias are tried: a way that costs what it did before is still the best.
  void reachStation(size_t i) {
    for (size_t exit = 0; exit < exitCount(i); ++exit) {
      reached_t& best = best_[i][exit];
      if (priceThrough(i, best.from, exit) == best.price) continue;
      best = {BLOCKED_WAY, 0};
      for (size_t from = 0; from < exitCount(i - 1); ++from) {
        if (best_[i - 1][from].price >= best.price) continue;
        const int64_t price = priceThrough(i, from, exit);
        if (price < best.price) best = {price, from};
      }
    }
  }
  int64_t priceThrough(size_t i, size_t from, size_t exit) {
    const int64_t price = best_[i - 1][from].price + linkFrom(i - 1, from, exit).price + priceAt(i, exit);
    return std::min(price, BLOCKED_WAY);
  }
  int64_t priceAt(size_t i, size_t exit) const {
    const int64_t via = std::max<int64_t>(viaPrices_[i][exit], 0);
    return corridor_[i].joint ? via : via + corridor_[i].exits[exit].price;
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
  int64_t priceOfWay() {
    int64_t price = 0;
    for (size_t i = 0; i + 1 < corridor_.size() && price < BLOCKED_WAY; ++i)
      price += std::min(priceAt(i, way_[i]), BLOCKED_WAY) + linkOfWay(i).price;
    return std::min(price, BLOCKED_WAY);
  }

  // --- Trying it on the board ---

  // The first station that costs more to reach than it seemed; 0 when the way is what it seemed.
  size_t tryWay() {
    size_t changed = 0;
    for (size_t i = 0; i + 1 < corridor_.size(); ++i) {
      if (corridor_[i].isVia && tryViaAt(i) && changed == 0) changed = i;
      if (tryLinkFrom(i) && changed == 0) changed = i + 1;
    }
    return changed;
  }

  bool tryLinkFrom(size_t i) {
    link_t& link = linkOfWay(i);
    if (link.tried != NOT_TRIED) return false;
    const auto [from, to] = endsOf(i, way_[i], way_[i + 1]);
    link.tried = static_cast<int32_t>(triedLinks_.size());
    triedLinks_.push_back(linkFinders_[i].find(from, to));
    const int64_t before = std::exchange(link.price, triedLinks_.back().price);
    return link.price > before;
  }

  placed_via_t viaAt(size_t i, size_t exit) const {
    return viaBetween(search_, corridor_[i].exits[exit].at, corridor_[i - 1].layer, corridor_[i].layer);
  }
  bool tryViaAt(size_t i) {
    int64_t& price = viaPrices_[i][way_[i]];
    const int64_t before = std::max<int64_t>(price, 0);
    const placed_via_t via = viaAt(i, way_[i]);
    if (price == NOT_TRIED) price = viaPrice(search_, prices_, via);
    if (price < BLOCKED_WAY && isTooCloseToFormer(i, via)) {
      // It may stand here on another way.
      linkOfWay(i - 1).price = BLOCKED_WAY;
      return true;
    }
    return price > before;
  }
  bool isTooCloseToFormer(size_t i, const placed_via_t& via) const {
    for (size_t j = 1; j < i; ++j)
      if (corridor_[j].isVia && viasTooClose(search_, viaAt(j, way_[j]), via)) return true;
    return false;
  }

  found_way_t way() {
    found_way_t found;
    for (size_t i = 0; i + 1 < corridor_.size(); ++i) {
      const auto [from, to] = endsOf(i, way_[i], way_[i + 1]);
      const way_link_t& link = triedLinks_[static_cast<size_t>(linkOfWay(i).tried)];
      const int layer = corridor_[i].layer;
      appendPathPoint(found.points, from.at, layer);
      for (int c = 0; c < link.cornerCount; ++c)
        appendPathPoint(found.points, link.corners[static_cast<size_t>(c)], layer);
      appendPathPoint(found.points, to.at, layer);
      found.crosses |= link.crosses;
    }
    return found;
  }

  search_t& search_;
  const corridor_t& corridor_;
  way_prices_t prices_;
  std::vector<std::vector<reached_t>> best_;  // by station and exit
  std::vector<size_t> way_;                   // the exit taken at each station
  std::vector<std::vector<link_t>> links_;    // by station, its exits and those of the next one
  std::vector<way_links_t> linkFinders_;
  std::vector<way_link_t> triedLinks_;
  std::vector<std::vector<int64_t>> viaPrices_;
};

}  // namespace

found_way_t findWay(search_t& search, const corridor_t& corridor) {
  return way_finder_t(search, corridor).find();
}

}  // namespace kavit
