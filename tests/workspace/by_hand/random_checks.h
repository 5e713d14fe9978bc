// What must still be there after a step of random work, and after its board was saved and opened again.
#pragma once

#include <array>

#include "geometry/nearest_point.h"
#include "workspace/by_hand/random_tools.h"

namespace kavit {

struct random_checks_t : random_tools_t {
  struct copper_t {
    std::string net;
    layer_span_t layers;
    line_t line;
  };
  template <class Condition>
  std::vector<copper_t> copperThat(Condition counts) {
    std::vector<copper_t> found;
    for (const auto& each : design.nets)
      for (const item_t* item : itemsOf(*each))
        if ((isTrack(item->kind) || item->kind == item_kind_t::via) && counts(*item))
          found.push_back({each->name(), item->layers, itemEndPoints(*item)});
    return found;
  }
  static bool any(const item_t&) { return true; }
  static bool isFixed(const item_t& item) { return item.fixState == fix_state_t::fixed; }
  // Places along it.
  static std::array<point_t, 9> placesOn(const line_t& line) {
    std::array<point_t, 9> places;
    for (int i = 0; i <= 8; ++i)
      places[i] = {line.start.x + (line.end.x - line.start.x) / 8 * i,
                   line.start.y + (line.end.y - line.start.y) / 8 * i};
    return places;
  }
  static bool isCovered(const copper_t& old, point_t at, const std::vector<copper_t>& copper) {
    return std::ranges::any_of(copper, [&](const copper_t& each) {
      return each.net == old.net && each.layers.contains(old.layers.low) &&
             pointSegmentDistance(at, each.line.start, each.line.end) < 20;
    });
  }
  // However it is cut into tracks.
  void expectCovered(const std::vector<copper_t>& before, const std::vector<copper_t>& now,
                     const std::string& which) {
    for (const copper_t& old : before)
      for (const point_t at : placesOn(old.line)) {
        if (isCovered(old, at, now)) continue;
        ADD_FAILURE() << old.net << " has lost " << which << " copper at (" << at.x << "," << at.y << ") on "
                      << int{old.layers.low};
        return;
      }
  }
  // Without what lies on selected copper, and is one with it. What only meets it at an end stays.
  std::vector<copper_t> unselectedCopper() {
    std::vector<copper_t> found = copperThat([](const item_t& item) { return !item.selected; });
    const std::vector<copper_t> selected = copperThat([](const item_t& item) { return item.selected; });
    const auto isOneWithSelected = [&](const copper_t& each) {
      const auto [from, to] = each.line;
      const double part = 5000 / std::max(pointDistanceD(from, to), 10000.0);
      const coord_t byX = toCoord((to.x - from.x) * part), byY = toCoord((to.y - from.y) * part);
      return std::ranges::any_of(placesOn({{from.x + byX, from.y + byY}, {to.x - byX, to.y - byY}}),
                                 [&](point_t at) { return isCovered(each, at, selected); });
    };
    std::erase_if(found, isOneWithSelected);
    return found;
  }
  std::map<std::string, size_t> openConnections() {
    std::map<std::string, size_t> open;
    for (const auto& each : design.nets) open[each->name()] = each->connections.size();
    return open;
  }

  // What may not change when a board is saved and opened again. Tracks may be cut in other places.
  struct findings_t {
    lines_t joined;
    std::set<std::string> tooClose;
    std::map<std::string, size_t> open;
    std::vector<copper_t> copper, fixed;
  };
  findings_t findings() {
    return {joinedPins(), conflicts(), openConnections(), copperThat(any), copperThat(isFixed)};
  }
  void expectStill(const findings_t& before, const std::string& when) {
    const findings_t now = findings();
    EXPECT_EQ(difference(before.joined, now.joined), "") << when;
    EXPECT_EQ(before.tooClose, now.tooClose) << when;
    EXPECT_EQ(before.open, now.open) << when;
    expectCovered(before.copper, now.copper, when);
    expectCovered(now.copper, before.copper, "before being " + when);
    expectCovered(before.fixed, now.fixed, when + " fixed");
    expectCovered(now.fixed, before.fixed, "before being " + when + " fixed");
  }
};

}  // namespace kavit
