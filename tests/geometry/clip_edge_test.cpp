/*
 * Checks how an edge is cut by a directed line into pieces on its left and right. A table fixes
 * exact pieces for chosen edges, and random edges are then checked through expectWhole by
 * properties that hold wherever the cut falls: side, total length and an unbroken chain from start
 * to end.
 */
#include "geometry/clip_edge.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "geometry/edge.h"
#include "geometry/line_equation.h"
#include "support/test_seed.h"

namespace kavit {
namespace {

clipped_edge_t clip(const edge_t& edge, const line_t& line) {
  return clipEdgeByLine(edge, line, lineEquation(line.start, line.end));
}

TEST(ClipEdge, SortsThePiecesBySide) {
  // The line points up, so negative x is left and positive x is right. The crossing case climbs
  // one unit per unit of x from (-10, 0) and therefore meets x = 0 at y = 10.
  const line_t up{{0, 0}, {0, 100}};
  const struct {
    const char* what;
    edge_t edge;
    std::vector<edge_t> left, right;
    bool onLine = false;
  } cases[] = {
      {"on the line", {{0, 5}, {0, 50}}, {}, {}, true},
      {"one end on the line", {{0, 5}, {30, 5}}, {}, {{{0, 5}, {30, 5}}}},
      {"crossing", {{-10, 0}, {30, 40}}, {{{-10, 0}, {0, 10}}}, {{{0, 10}, {30, 40}}}},
      {"circle through its centre",
       {{-100, 0}, {100, 0}, FULL_CIRCLE},
       {{{0, 100}, {0, -100}, 16383}},
       {{{0, 100}, {0, -100}, -16383}}},
      {"circle that barely reaches over",
       {{-200, 0}, {0, 0}, FULL_CIRCLE},
       {{{-200, 0}, {0, 0}, FULL_CIRCLE}},
       {}},
      {"arc without length", {{10, 5}, {10, 5}, 8191}, {}, {}},
      {"half circle beside the line", {{10, 0}, {10, 200}, 16383}, {}, {{{10, 0}, {10, 200}, 16383}}},
  };
  for (const auto& [what, edge, left, right, onLine] : cases) {
    SCOPED_TRACE(what);
    const clipped_edge_t clipped = clip(edge, up);
    EXPECT_EQ(std::vector(clipped.left.begin(), clipped.left.end()), left);
    EXPECT_EQ(std::vector(clipped.right.begin(), clipped.right.end()), right);
    EXPECT_EQ(clipped.onLine, onLine);
  }

  // An arc that crosses twice leaves its middle on the other side.
  const clipped_edge_t thrice = clip({{-60, -80}, {-60, 80}, 23000}, up);
  // The arc sweeps about 253 degrees around a centre near the origin. It starts at x = -60, passes
  // below to the right side and comes back over the top, which makes two left pieces and one right
  // piece.
  EXPECT_EQ(thrice.left.count, 2);
  EXPECT_EQ(thrice.right.count, 1);
}

// The pieces follow each other along the edge, lie on their side and together are as long as the edge.
void expectWhole(const edge_t& edge, const line_t& line) {
  const line_eqn_t eqn = lineEquation(line.start, line.end);
  const clipped_edge_t clipped = clipEdgeByLine(edge, line, eqn);
  // An edge on the line belongs to neither side and yields no pieces, so there would be nothing to
  // add up.
  if (clipped.onLine) return;
  // Curves are compared by how far they sweep: the radius that a bulge stands for is not exact.
  const auto length = [&](const edge_t& e) {
    return edge.isLine() ? pointDistanceD(e.start, e.end) : std::abs(static_cast<double>(e.blg));
  };
  double total = 0;
  std::vector<edge_t> pieces;
  for (const auto* side : {&clipped.left, &clipped.right}) {
    for (const edge_t& piece : *side) {
      total += length(piece);
      pieces.push_back(piece);
      // A circle's start and end lie opposite each other, so the middle between them is its
      // centre, which shares the side of an uncut circle.
      const point_t middle = piece.isLine()     ? midPoint(piece.start, piece.end)
                             : piece.isCircle() ? toCoordPoint(edgeCentre(piece))
                                                : arcMidpoint(arcFromSegment(piece));
      const double value = lineSideValue(middle, eqn);
      // The value is positive on the right and is negated for left pieces; the margin of 4 allows
      // for rounded cutting points.
      EXPECT_GT(side == &clipped.right ? value : -value, -4);
    }
  }
  // Ends are rounded, which turns those of small curves by more.
  const double turned = 3 * FULL_CIRCLE / (2 * std::numbers::pi * std::max(edgeRadius(edge), 1));
  EXPECT_NEAR(total, length(edge), edge.isLine() ? 2 : 3 + turned);
  // A cut circle is divided at the line and not at its own start, so no chain begins at
  // edge.start.
  if (edge.isCircle()) return;
  point_t at = edge.start;
  // Pieces are stored by side and not in the order of travel. Each step looks for the piece that
  // starts where the last one ended; with a missing link the walk stops short of edge.end.
  for (size_t steps = pieces.size(); steps > 0; --steps)
    for (const edge_t& piece : pieces)
      if (piece.start == at) {
        at = piece.end;
        break;
      }
  EXPECT_EQ(at, edge.end);
}

TEST(ClipEdge, LosesNothingOfRandomEdges) {
  std::mt19937 random(testSeed(7));
  for (int i = 0; i < 20000; ++i) {
    // Small coordinates make rounding weigh more, large ones strain the arithmetic.
    const coord_t range = i % 2 ? 100000 : 100000000;
    std::uniform_int_distribution<coord_t> coordinate(-range, range);
    const auto point = [&] { return point_t{coordinate(random), coordinate(random)}; };
    edge_t edge{point(), point()};
    if (i % 3 == 1) edge.blg = static_cast<int16_t>(std::uniform_int_distribution(-32700, 32700)(random));
    // Adding 1 keeps the radius above zero when the random x is 0.
    if (i % 3 == 2) edge = circleEdge(edge.start, std::abs(edge.end.x) + 1);
    line_t line{point(), point()};
    if (i % 7 == 0) line.end.x = line.start.x;
    if (i % 11 == 0) line = {edge.start, {edge.end.x + 1, edge.end.y}};  // almost along the edge
    // A large bulge between distant ends can swell beyond the coordinate range even though both
    // ends lie within it.
    if (!boxStrictlyInside(edgeBoundingBox(edge), WHOLE_RANGE)) continue;
    SCOPED_TRACE(i);
    expectWhole(edge, line);
    if (HasFailure()) return;
  }
}

}  // namespace
}  // namespace kavit
