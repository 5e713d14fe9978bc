// What must still be there after a step of random work, and after its board was saved and opened again.
#pragma once

#include <array>

#include "checks/joined_by_touch.h"
#include "geometry/nearest_point.h"
#include "workspace/by_hand/random_tools.h"

namespace kavit {

struct random_checks_t : random_tools_t {
  struct copper_t {
    std::string net;
    layer_span_t layers;
    edge_t edge;
  };
  template <class Condition>
  std::vector<copper_t> copperThat(Condition counts) {
    std::vector<copper_t> found;
    for (const auto& each : design.nets)
      for (const item_t* item : itemsOf(*each)) {
        if (!counts(*item)) continue;
        if (isTrack(item->kind)) found.push_back({each->name(), item->layers, asTrack(*item).edge});
        if (item->kind == item_kind_t::via)
          found.push_back({each->name(), item->layers, {referencePoint(*item), referencePoint(*item)}});
      }
    return found;
  }
  std::vector<copper_t> copperOf(const net_t& net) {
    return copperThat([&](const item_t& item) { return item.net() == &net; });
  }
  static bool any(const item_t&) { return true; }
  static bool isFixed(const item_t& item) { return item.fixState == fix_state_t::fixed; }
  // Places along it, from one part of its length on to as far from its end.
  static std::array<point_t, 9> placesOn(const edge_t& edge, double from = 0) {
    const auto at = [&](double fraction) {
      return edge.isLine() ? point_t{toCoord(edge.start.x + (edge.end.x - edge.start.x) * fraction),
                                     toCoord(edge.start.y + (edge.end.y - edge.start.y) * fraction)}
                           : pointAlongArc(arcFromSegment(edge), fraction);
    };
    std::array<point_t, 9> places;
    for (size_t i = 0; i < places.size(); ++i)
      places[i] = at(from + (1 - 2 * from) / 8 * static_cast<double>(i));
    return places;
  }
  // Where arcs are cut their bulges are rounded.
  static bool isCovered(const copper_t& old, point_t at, const std::vector<copper_t>& copper) {
    return std::ranges::any_of(copper, [&](const copper_t& each) {
      return each.net == old.net && each.layers.contains(old.layers.low) &&
             pointEdgeDistance(at, each.edge) < (each.edge.isLine() ? 20 : 200);
    });
  }
  bool hasNewCopper(const net_t& net, const std::vector<copper_t>& before) {
    const auto isNew = [&](const copper_t& copper) {
      return !std::ranges::all_of(placesOn(copper.edge),
                                  [&](point_t at) { return isCovered(copper, at, before); });
    };
    return std::ranges::any_of(copperOf(net), isNew);
  }
  // Whether some of its tracks lie on others: nobody can tell there which way the signal takes.
  bool runsOverItself(const net_t& net) {
    std::vector<copper_t> others = copperOf(net);
    for (size_t left = others.size(); left > 0; --left) {
      const copper_t copper = others.front();
      others.erase(others.begin());
      const auto isOnOthers = [&](point_t at) { return isCovered(copper, at, others); };
      if (std::ranges::count_if(placesOn(copper.edge, 0.1), isOnOthers) > 1) return true;
      others.push_back(copper);
    }
    return false;
  }
  // However it is cut into tracks.
  void expectCovered(const std::vector<copper_t>& before, const std::vector<copper_t>& now,
                     const std::string& which) {
    for (const copper_t& old : before)
      for (const point_t at : placesOn(old.edge)) {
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
      const double end = 5000 / std::max(pointDistanceD(each.edge.start, each.edge.end), 10000.0);
      return std::ranges::any_of(placesOn(each.edge, end),
                                 [&](point_t at) { return isCovered(each, at, selected); });
    };
    std::erase_if(found, isOneWithSelected);
    return found;
  }
  // Between pins, and with those to loose tracks.
  using open_t = std::map<std::string, std::pair<int, size_t>>;
  open_t openConnections() {
    open_t open;
    for (const auto& each : design.nets)
      open[each->name()] = {missingWithoutTouch(design, *each), each->connections.size()};
    return open;
  }

  // What may not change when a board is saved and opened again. Tracks may be cut in other places.
  struct findings_t {
    lines_t joined;
    std::set<std::string> tooClose;
    open_t open;
    std::vector<copper_t> copper, fixed;
  };
  findings_t findings() {
    // What was laid in a fixed net is fixed from then on.
    const auto isToStay = [](const item_t& item) {
      return isFixed(item) || item.net()->fixState == net_fix_t::fixed;
    };
    return {joinedPins(), conflicts(), openConnections(), copperThat(any), copperThat(isToStay)};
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
