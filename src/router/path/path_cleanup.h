// Takes loops and jogs out of a path before it becomes copper.
#pragma once

#include <optional>

#include "router/path/path_record.h"
#include "router/path/traceback.h"

namespace kavit {

struct search_t;

// Where a path crosses itself or one of its own vias, what lies between is left out.
void simplifyPath(path_t& path);
// Straightens short tracks at an angle and joins their neighbours where the result is clear.
void tidyPathJogs(search_t& search, path_length_t& way);

// Whether a track of the current net can take this way. Long ones at an angle only come from smoothing.
bool segmentIsClear(search_t& search, point_t from, point_t to, int layer);
// Where the lines through two segments meet; none for lines of nearly the same direction.
std::optional<point_t> intersectSegmentLines(const edge_t& a, const edge_t& b);

}  // namespace kavit
