// From the targets that a search reached back to its seeds: points on the grid, then path records.
#pragma once

#include <vector>

#include "router/path/path_record.h"
#include "router/search/best_first_search.h"
#include "router/search/search_node.h"

namespace kavit {

struct search_t;

struct found_route_t {
  route_result_t result = route_result_t::givenUp;
  path_t path;
  item_part_t* source = nullptr;
  item_part_t* target = nullptr;
};

found_route_t traceBestPath(search_t& search, const std::vector<search_node_t*>& reached);

// By length and bends or records: contour prefers short ways, everything else simple ones.
bool isBetterPath(const search_t& search, double length, int count, double bestLength, int bestCount);

// Points are kept newest last; repeated and collinear ones are dropped as they are added.
void appendPathPoint(std::vector<path_point_t>& points, point_t at, int layer);
struct path_length_t {
  path_t path;
  double length = 0;
  int count = 0;
};
path_length_t pathFromPoints(const std::vector<path_point_t>& points);

}  // namespace kavit
