/*
 * Checks the building and reshaping of closed outlines: growing and shrinking, track shapes with
 * round or octagonal ends, corner angles, and the merging of collinear or short edges. Outlines
 * are lists of edges in which each starts where the one before ended. Box and signed area together
 * tell size and orientation without fixing the edge a result starts with.
 */
#include "geometry/offset_outline.h"

#include <gtest/gtest.h>

#include "geometry/corner_angle.h"
#include "geometry/edge.h"
#include "geometry/nearest_point.h"
#include "geometry/shape.h"
#include "geometry/tidy_outline.h"
#include "geometry/track_outline.h"

namespace kavit {
namespace {

outline_t polygon(const std::vector<point_t>& corners) {
  outline_t edges;
  // The modulus joins the last corner to the first and so closes the outline.
  for (size_t i = 0; i < corners.size(); ++i)
    edges.push_back({corners[i], corners[(i + 1) % corners.size()]});
  return edges;
}

TEST(OffsetOutline, GrowsAndShrinks) {
  const outline_t clockwise = polygon({{0, 0}, {0, 100}, {100, 100}, {100, 0}});
  const outline_t counterClockwise = polygon({{0, 0}, {100, 0}, {100, 100}, {0, 100}});
  const outline_t straightOnAtTheLeft = polygon({{0, 50}, {0, 100}, {100, 100}, {100, 0}, {0, 0}});
  // Results run clockwise whichever way the input ran. A side of 100 grown by 10 gives 120 * 120 =
  // 14400. The open path becomes a band 20 wide: 120 * 20 for one leg plus 100 * 20 for the rest
  // of the other make 4400.
  const struct {
    const char* what;
    outline_t edges;
    coord_t d;
    box_t box;
    double area;  // clockwise outlines have a negative one
  } cases[] = {
      {"grown", clockwise, 10, {{-10, -10}, {110, 110}}, -14400},
      {"shrunk", clockwise, -10, {{10, 10}, {90, 90}}, -6400},
      {"counter-clockwise", counterClockwise, 10, {{-10, -10}, {110, 110}}, -14400},
      {"leftmost corner is none", straightOnAtTheLeft, 10, {{-10, -10}, {110, 110}}, -14400},
      {"notch closes",
       polygon({{0, 0}, {0, 100}, {45, 100}, {45, 50}, {55, 50}, {55, 100}, {100, 100}, {100, 0}}),
       10,
       {{-10, -10}, {110, 110}},
       -14400},
      {"open path", {{{0, 0}, {100, 0}}, {{100, 0}, {100, 100}}}, 10, {{-10, -10}, {110, 110}}, -4400},
  };
  for (const auto& [what, edges, d, box, area] : cases) {
    SCOPED_TRACE(what);
    const outline_t moved = offsetOutline(edges, d);
    EXPECT_EQ(edgesBox(moved), box);
    EXPECT_EQ(edgesArea(moved), area);
  }
  // An edge without length grows into a circle, and a lone circle changes its radius. A circle
  // listed together with other edges yields an empty result.
  EXPECT_EQ(offsetOutline(outline_t{{{5, 5}, {5, 5}}}, 10), outline_t{circleEdge({5, 5}, 10)});
  EXPECT_EQ(offsetOutline(outline_t{circleEdge({5, 5}, 30)}, -10), outline_t{circleEdge({5, 5}, 20)});
  EXPECT_TRUE(offsetOutline(outline_t{circleEdge({5, 5}, 30), {{0, 0}, {9, 9}}}, 10).empty());
}

// Every point of a grown outline with round corners lies at the distance from the shape.
TEST(OffsetOutline, KeepsTheDistanceEverywhere) {
  const struct {
    const char* what;
    outline_t edges;
  } cases[] = {
      {"D", {{{0, 0}, {0, 10000}}, {{0, 10000}, {0, 0}, -16383}}},
      {"two half circles", {{{0, 0}, {10000, 0}, 16383}, {{10000, 0}, {0, 0}, 16383}}},
      {"track", trackOutline({0, 0}, {7000, 9000}, 1500)},
      {"hollow side",
       {{{0, 0}, {0, 10000}},
        {{0, 10000}, {10000, 10000}, 9000},
        {{10000, 10000}, {10000, 0}},
        {{10000, 0}, {0, 0}}}},
      {"L", polygon({{0, 0}, {0, 9000}, {3000, 9000}, {3000, 3000}, {9000, 3000}, {9000, 0}})},
      {"thin triangle", polygon({{0, 0}, {9000, 2000}, {9000, 0}})},
  };
  constexpr coord_t D = 1000;
  for (const auto& [what, edges] : cases) {
    SCOPED_TRACE(what);
    // Round corners are what makes the distance hold everywhere, as a sharp corner would reach
    // farther out than D.
    const outline_t grown = offsetClosedEdges(edges, D, offset_corners_t::ROUND);
    ASSERT_FALSE(grown.empty());
    EXPECT_GT(std::abs(edgesArea(grown)), std::abs(edgesArea(edges)));
    // Starting from the last end makes the first comparison check that the outline closes.
    point_t at = grown.back().end;
    for (const edge_t& edge : grown) {
      EXPECT_EQ(edge.start, at);
      at = edge.end;
      const point_t middle =
          edge.isLine() ? midPoint(edge.start, edge.end) : arcMidpoint(arcFromSegment(edge));
      // The start and middle of each edge are tested against the original shape; the margin of 5
      // absorbs rounded arcs.
      for (const point_t p : {edge.start, middle}) EXPECT_NEAR(pointEdgesDistance(p, edges), D, 5);
    }
  }
  const outline_t square = polygon({{0, 0}, {0, 9000}, {9000, 9000}, {9000, 0}});
  EXPECT_EQ(edgesBox(offsetClosedEdges(square, -D, offset_corners_t::ROUND)), (box_t{{D, D}, {8000, 8000}}));
}

TEST(CornerAngle, IsMeasuredOnOneSide) {
  using enum corner_side_t;
  const edge_t east{{0, 0}, {10, 0}};
  const edge_t south{{10, 0}, {10, -10}}, north{{10, 0}, {10, 10}}, on{{10, 0}, {20, 0}};
  // RIGHT_TURN_WIDE measures on the left of the path, where a right turn opens to 270 degrees.
  // LEFT_TURN_WIDE measures the other side, leaving 90.
  EXPECT_NEAR(cornerAngle(east, south, RIGHT_TURN_WIDE), 270, 1e-9);
  EXPECT_NEAR(cornerAngle(east, south, LEFT_TURN_WIDE), 90, 1e-9);
  EXPECT_NEAR(cornerAngle(east, north, RIGHT_TURN_WIDE), 90, 1e-9);
  EXPECT_NEAR(cornerAngle(east, {{10, 0}, {30, 0}, 16383}, RIGHT_TURN_WIDE), 270,
              0.1);  // sets out southwards
  // Going straight on gives 0 and not 180, and so do edges that do not meet, as in the next check.
  // A caller cannot tell the two apart by the angle.
  EXPECT_EQ(cornerAngle(east, on, RIGHT_TURN_WIDE), 0);
  EXPECT_EQ(cornerAngle(east, {{11, 0}, {11, 5}}, RIGHT_TURN_WIDE), 0);
}

TEST(TrackOutline, HasRoundOrOctagonalEnds) {
  // The last argument is half the width, and the first edge lies on the right of the direction of
  // travel. The result runs counter-clockwise.
  EXPECT_EQ(trackOutline({0, 0}, {100, 0}, 10), (outline_t{{{0, -10}, {100, -10}},
                                                           {{100, -10}, {100, 10}, 16383},
                                                           {{100, 10}, {0, 10}},
                                                           {{0, 10}, {0, -10}, 16383}}));
  EXPECT_EQ(trackOutline({0, 0}, {0, 100}, 10)[0], (edge_t{{10, 0}, {10, 100}}));
  // A track without length becomes a circle, while one without width stays a single edge and
  // encloses nothing.
  EXPECT_EQ(trackOutline({5, 5}, {5, 5}, 10), outline_t{circleEdge({5, 5}, 10)});
  EXPECT_EQ(trackOutline({0, 0}, {9, 9}, 0), (outline_t{{{0, 0}, {9, 9}}}));
  const outline_t octagonal = trackOutline8({0, 0}, {100, 0}, 10);
  EXPECT_EQ(octagonal.size(), 8u);
  // The octagon's straight side reaches 5, half of the half-width, beyond the track's end, and its
  // end face spans -5 to 5.
  EXPECT_EQ(octagonal[0].start, (point_t{-5, -10}));
  EXPECT_EQ(octagonal[2], (edge_t{{110, -5}, {110, 5}}));
}

TEST(TidyOutline, JoinsStraightAndShortEdges) {
  outline_t bent = polygon({{0, 0}, {50, 0}, {100, 0}, {100, 100}, {0, 100}});
  mergeCollinearEdges(bent);
  EXPECT_EQ(bent, polygon({{0, 0}, {100, 0}, {100, 100}, {0, 100}}));

  // Two short edges cut off the corner at the list's start and end.
  outline_t blunt = polygon({{1, 1}, {3, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 3}});
  // The edges from (0, 3) to (1, 1) and on to (3, 0) are each about 2.2 long, below the limit of
  // 5. Their neighbours are extended until they meet at (0, 0).
  mergeShortEdges(blunt, 5);
  EXPECT_EQ(blunt, polygon({{0, 0}, {100, 0}, {100, 100}, {0, 100}}));
  outline_t single = polygon({{3, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 3}});
  mergeShortEdges(single, 5);
  // A single short edge, here about 4.2 long, is kept although it is below the limit, so bevelled
  // corners survive.
  EXPECT_EQ(single.size(), 5u);
}

}  // namespace
}  // namespace kavit
