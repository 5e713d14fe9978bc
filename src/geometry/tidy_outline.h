// Taking needless edges out of closed outlines.
#pragma once

#include "geometry/types.h"

namespace kavit {

// Joins consecutive straight edges whose directions differ by at most one degree.
void mergeCollinearEdges(outline_t& edges);

// Replaces runs of at least two straight edges shorter than the limit by the corner in which their straight
// neighbours meet.
void mergeShortEdges(outline_t& edges, coord_t limit);

// Takes out edges that start where they end.
void removePointEdges(outline_t& edges);

}  // namespace kavit
