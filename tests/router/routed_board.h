// A small board that is routed as a whole.
#pragma once

#include <algorithm>
#include <tuple>

#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "design/net_faults.h"
#include "design/records/create_areas.h"
#include "design/records/statistics.h"
#include "router/passes/autoroute.h"

#include "router_fixture.h"

namespace kavit {

struct routed_board_t : router_fixture_t {
  using router_fixture_t::router_fixture_t;
  tool_options_t& options = design.options;

  // Open on all sides, unlike that of a component.
  pad_item_t& pad(net_t& net, point_t at) {
    pad_item_t& made = router_fixture_t::pad(net, at);
    made.sides = ALL_SIDES;
    return made;
  }
  void keepOut(const box_t& box) {
    area(item_kind_t::no_track_area, *design.unassignedNet, box, design.layers.range());
  }
  void confineTo(const box_t& area) {
    design.description.routingAreas = {{"area", false, {rectangle(area)}, {}}};
    createAreaItems(design);
    setRoutingArea(design, design.routingAreas.front());
  }
  // Finds out what touches, and is ready for the router. The board ends where its outermost copper does.
  box_t corners{{-30000, -30000}, {40000, 40000}};
  void finish() {
    for (const point_t corner : {corners.ll, corners.ur}) keepOut({corner, {corner.x + 100, corner.y + 100}});
    connect();
    design.totalConnections = 0;
    for (const auto& net : design.nets) design.totalConnections += netConnectionCount(*net);
    setUpRouterTables(router);
  }
  void selectAll() {
    clearSelection(design);
    selectNets(design, "*");
  }
  // Job M: conflicts may stay until a later pass.
  void allowConflicts(int passes) {
    options.errors = options.pushing = options.reroute = true;
    options.effort = 10;
    options.passes = passes;
  }
  void smooth() {
    options.errors = options.pushing = options.contour = false;
    options.reroute = options.smoothing = true;
    options.effort = 10;
  }

  struct seen_track_t {
    line_t line;
    int layer;
    coord_t width;
    fix_state_t fixState;
    auto key() const {
      return std::tuple(line.start.x, line.start.y, line.end.x, line.end.y, layer, width, fixState);
    }
    bool operator==(const seen_track_t& other) const { return key() == other.key(); }
    friend void PrintTo(const seen_track_t& track, std::ostream* out) {
      *out << "(" << track.line.start.x << "," << track.line.start.y << ")-(" << track.line.end.x << ","
           << track.line.end.y << ") on " << track.layer;
    }
  };
  static std::vector<seen_track_t> tracksOf(const net_t& net) {
    std::vector<seen_track_t> found;
    for (const item_t* item : itemsOf(net))
      if (isTrack(item->kind))
        found.push_back({itemEndPoints(*item), item->layers.low, asTrack(*item).width, item->fixState});
    std::ranges::sort(found, {}, &seen_track_t::key);
    return found;
  }

  // Empty when the net is sound, joined by copper and clear of all others.
  std::string whatIsWrong(net_t& net) {
    std::string text = netFaults(net);
    if (!net.connections.empty()) text += std::to_string(net.connections.size()) + " open connections\n";
    for (item_t* item : itemsOf(net))
      if (isTrack(item->kind) && !itemIsClear(design, *item)) text += "a track is not clear\n";
    return text;
  }
};

}  // namespace kavit
