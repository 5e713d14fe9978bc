/*
 * Feeds random outlines and holes to separateShapes and compares the copper before and after.
 * Random points must lie in copper or beside it as before, and a point on each side of an edge's
 * middle shows whether the edge still parts copper from nothing. placeOf answers for both checks
 * and calls a point close to an edge a border, on which neither check insists.
 */
#include "geometry/separate_shapes.h"

#include <gtest/gtest.h>
#include <initializer_list>
#include <random>

#include "geometry/edge.h"
#include "geometry/outlines.h"
#include "support/test_seed.h"

namespace kavit {
namespace {

enum class place_t { solid, empty, border };

// Later shapes override earlier ones, and the holes follow the outlines, so a hole takes away the
// copper round it. A single near edge makes the point a border, even where other shapes hide that
// edge.
place_t placeOf(point_t p, const shape_list_t& outlines, const shape_list_t& holes) {
  constexpr coord_t ROUNDING = 20;
  bool solid = false;
  for (const shape_list_t* shapes : {&outlines, &holes})
    for (const outline_t& shape : *shapes) {
      const coord_t distance = pointEdgesDistance(p, shape);
      if (std::abs(distance) <= ROUNDING) return place_t::border;
      if (distance < 0) solid = shapes == &outlines;
    }
  return solid ? place_t::solid : place_t::empty;
}

TEST(SeparateShapes, KeepTheAreaAndLoseHiddenEdges) {
  constexpr coord_t SIZE = 1000000;
  std::mt19937 random(testSeed(1));
  const auto pick = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
  const auto anyShape = [&](coord_t grid, coord_t least, coord_t most) -> outline_t {
    const point_t ll{pick(0, SIZE / grid) * grid, pick(0, SIZE / grid) * grid};
    const coord_t size = pick(least / grid, most / grid) * grid, cut = size / pick(2, 5);
    const point_t ur{ll.x + size, ll.y + size};
    const point_t south{ll.x + cut, ll.y}, east{ur.x, ll.y + cut}, north{ur.x - cut, ur.y},
        west{ll.x, ur.y - cut};
    switch (pick(0, 2)) {
      case 0:
        return {circleEdge(ur, size)};
      case 1:
        return {{west, north}, {north, east}, {east, south}, {south, west}};
      default:  // with one corner cut off and one rounded
        return {{ll, {ur.x, ll.y}},       {{ur.x, ll.y}, {ur.x, west.y}},   {{ur.x, west.y}, north},
                {north, {south.x, ur.y}}, {{south.x, ur.y}, west, QUARTER}, {west, ll}};
    }
  };
  int givenUp = 0;
  for (int round = 0; round < 300; ++round) {
    const coord_t grid = round % 2 == 0 ? 1 : 50000;  // a coarse one makes edges that lie on each other
    shape_list_t outlines, holes;
    for (int i = pick(1, 2); i > 0; --i) outlines.push_back(anyShape(grid, 500000, 900000));
    for (int i = pick(1, 6); i > 0; --i) holes.push_back(anyShape(grid, 50000, 400000));
    const auto [newOutlines, newHoles, islands] = separateShapes(outlines, holes);

    for (int i = 0; i < 100; ++i) {
      const point_t p{pick(0, 2 * SIZE), pick(0, 2 * SIZE)};
      const place_t before = placeOf(p, outlines, holes), after = placeOf(p, newOutlines, newHoles);
      EXPECT_TRUE(before == after || before == place_t::border || after == place_t::border) << round;
    }
    if (outlines.size() > 1) continue;  // one within the other stays
    bool hasHidden = false;
    for (const shape_list_t* shapes : {&newOutlines, &newHoles})
      for (const outline_t& shape : *shapes)
        for (const edge_t& edge : shape) {
          if (edge.isCircle() || pointDistance(edge.start, edge.end) < 300) continue;
          const point_t middle =
              edge.isLine() ? midPoint(edge.start, edge.end) : arcMidpoint(arcFromSegment(edge));
          bool besideSolid = false, besideEmpty = false;
          // 25 lies just beyond the 20 that placeOf takes for a border, so the edge itself does
          // not blur the answer.
          for (const double by : {-25, 25}) {  // near, for the copper may be narrower than a micrometre
            // The vector (start.y - end.y, end.x - start.x) stands at right angles to the edge and
            // is as long as its chord. For an edge from (0, 0) to (1000, 0) part is 0.025, and the
            // point lies 25 above the middle.
            const double part = by / pointDistanceD(edge.start, edge.end);
            const place_t place = placeOf({middle.x + toCoord(part * (edge.start.y - edge.end.y)),
                                           middle.y + toCoord(part * (edge.end.x - edge.start.x))},
                                          outlines, holes);
            // A border counts for both sides, so a doubtful point does not make an edge hidden.
            besideSolid |= place != place_t::empty;
            besideEmpty |= place != place_t::solid;
          }
          hasHidden |= !besideSolid || !besideEmpty;
        }
    // Shapes that come back as they went in, hidden edges included, were given up and are only
    // counted. A changed result may have no hidden edge.
    if (hasHidden && newOutlines == outlines && newHoles == holes)
      ++givenUp;
    else
      EXPECT_FALSE(hasHidden) << round;
  }
  EXPECT_LE(givenUp, 1) << "where a sliver hides what closes a shape, once in 30,000 rounds";
}

}  // namespace
}  // namespace kavit
