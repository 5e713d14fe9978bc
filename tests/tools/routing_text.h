// The routing of a net as text, for tests that change tracks.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "design/connectivity/net_walk.h"
#include "design/items/item_geometry.h"
#include "geometry/edge.h"

namespace kavit {

// Tracks as "x,y-x,y", from left to right and upwards, in this order; arcs with their bulge behind.
inline std::string routing(const net_t& net) {
  std::vector<edge_t> edges;
  for (const item_t* item : itemsOf(net)) {
    if (!isTrack(item->kind)) continue;
    const edge_t& edge = asTrack(*item).edge;
    const bool ordered = std::pair(edge.start.x, edge.start.y) <= std::pair(edge.end.x, edge.end.y);
    edges.push_back(ordered ? edge : reverseEdge(edge));
  }
  std::ranges::sort(
      edges, {}, [](const edge_t& e) { return std::tuple(e.start.x, e.start.y, e.end.x, e.end.y, e.blg); });
  std::string text;
  const auto add = [&text](point_t p) { text += std::to_string(p.x) + "," + std::to_string(p.y); };
  for (const edge_t& edge : edges) {
    if (!text.empty()) text += " ";
    add(edge.start);
    text += "-";
    add(edge.end);
    if (edge.blg != 0) text += "~" + std::to_string(edge.blg);
  }
  return text;
}

}  // namespace kavit
