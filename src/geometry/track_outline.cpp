#include "geometry/track_outline.h"

#include <span>

#include "geometry/edge.h"
#include "geometry/placement_rotation.h"
#include "geometry/tidy_outline.h"

namespace kavit {
namespace {

// A corner in the frame of a track that runs along x: x = alongWidth w + alongLength L, y = across w, with
// the bulge of the edge that starts there.
struct corner_t {
  double alongWidth, alongLength, across;
  int16_t blg = 0;
};
constexpr corner_t ROUND_ENDS[] = {{0, 0, -1}, {0, 1, -1, 16383}, {0, 1, 1}, {0, 0, 1, 16383}};
constexpr corner_t OCTAGONAL_ENDS[] = {{-0.5, 0, -1}, {0.5, 1, -1}, {1, 1, -0.5}, {1, 1, 0.5},
                                       {0.5, 1, 1},   {-0.5, 0, 1}, {-1, 0, 0.5}, {-1, 0, -0.5}};

outline_t trackOutlineFromTable(point_t p1, point_t p2, coord_t w, std::span<const corner_t> corners) {
  if (w <= 0) return {lineSegment(p1, p2)};
  if (p1 == p2) return {circleEdge(p1, w)};
  const double length = pointDistanceD(p1, p2);
  outline_t edges;
  for (const corner_t& c : corners) {
    const point_t p{toCoord(c.alongLength * length + c.alongWidth * w + p1.x), toCoord(c.across * w + p1.y)};
    edges.push_back({p, p, c.blg});
  }
  for (size_t i = 0; i < edges.size(); ++i) edges[i].end = edges[(i + 1) % edges.size()].start;
  removePointEdges(edges);
  rotateSegments(edges, p1, vectorAngleDegrees(p1, p2));
  return edges;
}

}  // namespace

outline_t trackOutline(point_t p1, point_t p2, coord_t halfWidth) {
  return trackOutlineFromTable(p1, p2, halfWidth, ROUND_ENDS);
}

outline_t trackOutline8(point_t p1, point_t p2, coord_t halfWidth) {
  return trackOutlineFromTable(p1, p2, halfWidth, OCTAGONAL_ENDS);
}

}  // namespace kavit
