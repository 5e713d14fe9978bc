/*
 * Checks that outlines, their surroundings and track paths are broken up into rectangles that
 * leave no gap, do not overlap and reach beyond the border by a bounded amount. Simple shapes are
 * compared with literal rectangles or areas. For the others random points are judged by their
 * distance to the shape and then looked up in the rectangles: covered takes a margin of 1 where
 * rounding could open a gap, and none where a rectangle might reach too far.
 */
#include "geometry/rectangles_of_outline.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <numeric>
#include <random>

#include "geometry/edge.h"
#include "geometry/nearest_point.h"
#include "geometry/outlines.h"
#include "geometry/point_in_outline.h"
#include "support/test_seed.h"

namespace kavit {
namespace {

double areaOf(const std::vector<box_t>& rects) {
  double area = 0;
  // The sides become double before the subtraction, so that wide boxes cannot overflow coord_t.
  for (const box_t& r : rects) area += (double(r.ur.x) - r.ll.x) * (double(r.ur.y) - r.ll.y);
  return area;
}

// Rectangles may share a side: the comparisons are strict, so touching does not count as overlap.
// Each pair is tried once.
bool disjoint(const std::vector<box_t>& rects) {
  for (size_t i = 0; i < rects.size(); ++i)
    for (size_t k = 0; k < i; ++k)
      if (rects[i].ll.x < rects[k].ur.x && rects[k].ll.x < rects[i].ur.x && rects[i].ll.y < rects[k].ur.y &&
          rects[k].ll.y < rects[i].ur.y)
        return false;
  return true;
}

bool covered(point_t p, const std::vector<box_t>& rects, coord_t margin) {
  for (const box_t& r : rects)
    if (pointInBox(p, {{r.ll.x - margin, r.ll.y - margin}, {r.ur.x + margin, r.ur.y + margin}})) return true;
  return false;
}

TEST(RectanglesOfOutline, FollowsStraightOutlinesExactly) {
  EXPECT_EQ(decomposeOutline(square(0, 100), {}, 10), (std::vector<box_t>{{{0, 0}, {100, 100}}}));

  const std::vector<box_t> ring = decomposeOutline(square(0, 100), {square(40, 60)}, 10);
  EXPECT_EQ(ring.size(), 4u);
  // 100 * 100 less 20 * 20 for the hole.
  EXPECT_EQ(areaOf(ring), 9600);
  EXPECT_TRUE(disjoint(ring));

  EXPECT_EQ(decomposeOutside({}, {}, 10), std::vector<box_t>{WHOLE_RANGE});
  // Outside means without copper, so the hole in the middle belongs to it.
  const std::vector<box_t> outside = decomposeOutside(square(0, 100), {square(40, 60)}, 10);
  EXPECT_TRUE(disjoint(outside));
  EXPECT_TRUE(covered({50, 50}, outside, 0));
  EXPECT_TRUE(covered({-999999999, 50}, outside, 0));
  EXPECT_FALSE(covered({20, 50}, outside, 0));
}

TEST(RectanglesOfOutline, CoversBothSidesOfAnOutlineHoweverManyEdgesItHas) {
  constexpr coord_t STEP = 100, SIZE = 40000;
  outline_t fine;  // a round board of very short lines
  constexpr int EDGES = 6000;
  const auto onCircle = [](int i) {
    const double angle = 2 * std::numbers::pi * i / EDGES;
    return point_t{toCoord(SIZE / 2 * (1 + std::cos(angle))), toCoord(SIZE / 2 * (1 + std::sin(angle)))};
  };
  // Each line is about 21 long, far below STEP. The index wraps, so the last line ends exactly
  // where the first began.
  for (int i = 0; i < EDGES; ++i) fine.push_back({onCircle(i), onCircle((i + 1) % EDGES)});
  shape_list_t many;
  // 20 by 20 circles of radius 600 stand 2000 apart, so they do not touch each other.
  for (coord_t x = 1000; x < SIZE; x += 2000)
    for (coord_t y = 1000; y < SIZE; y += 2000) many.push_back({circleEdge({x, y}, 600)});

  std::mt19937 random(testSeed(1));
  // The range goes a quarter of the size beyond each side, which gives points outside the board
  // too.
  std::uniform_int_distribution<coord_t> anywhere(-SIZE / 4, SIZE * 5 / 4);
  const struct {
    const char* what;
    outline_t board;
    shape_list_t holes;
  } cases[] = {
      {"cut-outs that overlap, and one over the edge",
       square(0, SIZE),
       {square(5000, 20000), square(15000, 30000), square(35000, 45000)}},
      {"400 round holes", square(0, SIZE), many},
      {"a finely drawn outline", fine, {}},
  };
  for (const auto& [what, board, holes] : cases) {
    SCOPED_TRACE(what);
    const std::vector<box_t> outside = decomposeOutside(board, holes, STEP);
    EXPECT_TRUE(disjoint(outside));
    const std::vector<box_t> inside = decomposeOutline(board, holes, STEP);
    EXPECT_TRUE(disjoint(inside));
    for (int i = 0; i < 5000; ++i) {
      const point_t p{anywhere(random), anywhere(random)};
      const coord_t distance = pointOutlinesDistance(p, {board}, holes);
      if (distance > 0) {
        ASSERT_TRUE(covered(p, outside, 1)) << p.x << " " << p.y;
      }
      if (distance < 0) {
        ASSERT_TRUE(covered(p, inside, 1)) << p.x << " " << p.y;
      }
      // A rectangle may reach over the border a little, so the points near it are left out. More
      // than 4 steps away none may appear on the wrong side.
      if (distance > 4 * STEP) {
        ASSERT_FALSE(covered(p, inside, 0)) << p.x << " " << p.y;
      }
      if (distance < -4 * STEP && pointOutlinesDistance(p, {}, holes) > 4 * STEP) {
        ASSERT_FALSE(covered(p, outside, 0)) << p.x << " " << p.y;
      }
    }
  }
}

// A star around the origin whose corners lie between two radii; some of its edges are curved.
outline_t randomOutline(std::mt19937& random, double inner, double outer) {
  const auto between = [&](double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
  };
  const int n = std::uniform_int_distribution(3, 9)(random);
  outline_t edges;
  for (int i = 0; i < n; ++i) {
    // Each corner keeps to the first 0.8 of its own sector, so the corners follow each other round
    // the origin.
    const double angle = 2 * std::numbers::pi * (i + between(0, 0.8)) / n, radius = between(inner, outer);
    const point_t p{toCoord(radius * std::cos(angle)), toCoord(radius * std::sin(angle))};
    const bool curved = between(0, 1) < 0.3;
    // The next corner is not known yet, so the end is set in the second loop.
    edges.push_back({p, p, static_cast<int16_t>(curved ? between(-6000, 6000) : 0)});
  }
  for (int i = 0; i < n; ++i) edges[i].end = edges[(i + 1) % n].start;
  return edges;
}

// Points in copper must be covered, and points outside it may be covered only within step + 2 of
// an edge. A failed ASSERT leaves just this function, so the caller has to ask HasFatalFailure.
void expectTightCover(const std::vector<box_t>& rects, const outline_t& outline, const shape_list_t& holes,
                      coord_t step, std::mt19937& random) {
  ASSERT_TRUE(disjoint(rects));
  outline_t edges = outline;
  for (const outline_t& hole : holes) edges.insert(edges.end(), hole.begin(), hole.end());
  const box_t box = edgesBox(edges);
  std::uniform_int_distribution<coord_t> x(box.ll.x - 2 * step, box.ur.x + 2 * step);
  std::uniform_int_distribution<coord_t> y(box.ll.y - 2 * step, box.ur.y + 2 * step);
  std::uniform_int_distribution<coord_t> near(-2 * step, 2 * step);
  for (int i = 0; i < 2000; ++i) {
    point_t p{x(random), y(random)};
    if (i % 2 == 0) {  // most faults sit along the edges
      // i / 2 counts 0, 1, 2 and so on over the even rounds, so the edges take turns.
      p = nearestPointOnEdge(p, edges[i / 2 % edges.size()]);
      p = {p.x + near(random), p.y + near(random)};
    }
    const coord_t distance = pointOutlinesDistance(p, {outline}, holes);
    if (distance < 0) {
      ASSERT_TRUE(covered(p, rects, 1)) << "gap at " << p.x << " " << p.y;
    }
    // The distance to the edges has a sign as well, and only its size matters here.
    if (distance > 0 && std::abs(pointEdgesDistance(p, edges)) > step + 2) {
      ASSERT_FALSE(covered(p, rects, 0)) << "too far at " << p.x << " " << p.y;
    }
  }
}

TEST(RectanglesOfOutline, CoversRandomOutlinesWithoutGapsOrOverlaps) {
  std::vector<unsigned> seeds(300);
  std::iota(seeds.begin(), seeds.end(), 0);
  seeds.push_back(2383);  // leaves a rectangle one unit thin below an arc, half of it under the outline
  for (const unsigned seed : seeds) {
    SCOPED_TRACE(seed);
    std::mt19937 random(testSeed(seed));
    const coord_t step = std::uniform_int_distribution(80, 400)(random);  // wide enough to last
    const outline_t edges = randomOutline(random, 4000, 10000);
    shape_list_t holes;
    // The seeds take turns between a round hole, a star-shaped hole and none. 2383 leaves 1 when
    // divided by 3, so its board has a star.
    if (seed % 3 == 0) holes.push_back({circleEdge({0, 0}, 1000)});
    if (seed % 3 == 1) holes.push_back(randomOutline(random, 500, 1000));
    const std::vector<box_t> found = decomposeOutline(edges, holes, step);
    expectTightCover(found, edges, holes, step, random);
    if (HasFatalFailure()) return;
  }
}

// One edge leans by a twentieth. Boxes a step wide would reach as far beyond it.
TEST(RectanglesOfOutline, FollowsSteepEdgesAsCloselyAsFlatOnes) {
  constexpr coord_t STEP = 1000;
  for (const bool isSteep : {false, true}) {
    // Swapping x and y turns the gently sloping edge into a steep one and leaves the area as it
    // was.
    const auto edge = [isSteep](point_t from, point_t to) -> edge_t {
      if (isSteep) return {{from.y, from.x}, {to.y, to.x}};
      return {from, to};
    };
    const outline_t edges{edge({0, 0}, {20000, 0}), edge({20000, 0}, {20000, 10000}),
                          edge({20000, 10000}, {0, 9000}), edge({0, 9000}, {0, 0})};
    // The outline covers 20000 * 9500 = 190e6. Along the sloping edge 50 more is allowed over its
    // length of 20000, which is what a twentieth rises over one STEP.
    EXPECT_LE(areaOf(decomposeOutline(edges, {}, STEP)), 190e6 + 20000 * STEP / 20) << isSteep;
  }
}

TEST(RectanglesOfOutline, CoversTheCopperOfTrackPaths) {
  // The tight arc and the disc both have a radius of 300, less than half the width, 500, so the
  // inner side of their tracks vanishes.
  const struct {
    const char* what;
    outline_t path;
    coord_t width;
  } cases[] = {
      {"bent", {{{0, 0}, {5000, 0}}, {{5000, 0}, {8000, 4000}}, {{8000, 4000}, {8000, 9000}}}, 1000},
      {"arc", {{{0, 0}, {6000, 0}, 12000}}, 1000},
      {"arc tighter than its width", {{{0, 0}, {600, 0}, -16383}}, 1000},
      {"circle", {circleEdge({100, 200}, 3000)}, 1000},
      {"disc", {circleEdge({100, 200}, 300)}, 1000},
  };
  constexpr coord_t STEP = 100;
  std::mt19937 random(testSeed(1));
  for (const auto& [what, path, width] : cases) {
    SCOPED_TRACE(what);
    const outline_rects_t found = decomposeTrackPath(path, width, STEP, MAX_OUTLINE_RECTS);
    ASSERT_TRUE(found.decomposed);
    EXPECT_TRUE(disjoint(found.rects));
    std::uniform_int_distribution<coord_t> anywhere(-10000, 10000);
    for (int i = 0; i < 20000; ++i) {
      const point_t p{anywhere(random), anywhere(random)};
      coord_t distance = NO_DISTANCE;
      // The nearest edge decides, since a path is a line with a width and has no inside of its
      // own.
      for (const edge_t& edge : path) distance = std::min(distance, pointEdgeDistance(p, edge));
      if (distance < width / 2 - 1) {
        ASSERT_TRUE(covered(p, found.rects, 1)) << p.x << " " << p.y;
      }
      // With a width of 1000 and a STEP of 100 this begins beyond 602 from the path.
      if (distance > width / 2 + STEP + 2) {
        ASSERT_FALSE(covered(p, found.rects, 0)) << p.x << " " << p.y;
      }
    }
  }
}

TEST(RectanglesOfOutline, WidensTheStepUntilTheResultFits) {
  const outline_t diamond{{{0, 0}, {5000, 5000}},
                          {{5000, 5000}, {0, 10000}},
                          {{0, 10000}, {-5000, 5000}},
                          {{-5000, 5000}, {0, 0}}};
  // At most 20 rectangles are allowed, so the strips along the slanting sides have to stay coarse
  // enough to fit.
  const outline_rects_t coarse = decomposeIntoStrips(diamond, 0, 20);
  EXPECT_TRUE(coarse.decomposed);
  EXPECT_LE(coarse.rects.size(), 20u);
  EXPECT_TRUE(disjoint(coarse.rects));

  // Beyond the largest step nothing is decomposed, and the result is one box round the track: the
  // diamond's own box widened by 51, half of 101 rounded up.
  const outline_rects_t none = decomposeTrackPath(diamond, 101, MAX_DECOMPOSITION_STEP + 1, 20);
  EXPECT_FALSE(none.decomposed);
  EXPECT_EQ(none.rects, (std::vector<box_t>{{{-5051, -51}, {5051, 10051}}}));
}

}  // namespace
}  // namespace kavit
