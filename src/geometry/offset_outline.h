// Growing and shrinking of closed outlines and open edge paths by a distance.
#pragma once

#include <span>

#include "geometry/types.h"

namespace kavit {

enum class offset_corners_t { SQUARE, ROUND };

// The outline at distance d from the edges, clockwise whatever the order of the input; a positive d grows a
// closed outline, a negative one shrinks it. An open path becomes the outline around it. A single point gives
// a circle; a list in which a full circle stands beside other edges has no offset and gives an empty outline.
outline_t offsetOutline(std::span<const edge_t> edges, coord_t d);

outline_t offsetClosedEdges(std::span<const edge_t> edges, coord_t d, offset_corners_t corners);
outline_t offsetOpenPath(std::span<const edge_t> edges, coord_t d, offset_corners_t corners);

// Whether an outline runs clockwise, judged at its leftmost point. For an open path its first bulge decides.
bool runsClockwise(std::span<const edge_t> edges);

}  // namespace kavit
