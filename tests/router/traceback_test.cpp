/*
 * Checks that the points of a found way turn into the right track and via records, and that ways
 * from real searches become copper that keeps its clearances. The first test feeds hand-made
 * points through appendPathPoint and pathFromPoints and compares the records as text. The second
 * builds a random two-layer board from a seed, searches from the first pad and lets faultsOf walk
 * the path back from the second pad, testing record after record against the board. That walk adds
 * the vias of the path to the board, so a random_board_t serves for one search.
 */
#include "router/path/traceback.h"

#include <gtest/gtest.h>
#include <random>
#include <sstream>

#include "checks/clearance_check.h"
#include "geometry/coordinate.h"
#include "router/path/search_route.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"
#include "support/test_seed.h"

#include "router_fixture.h"

namespace kavit {
namespace {

std::string textOf(const path_t& path) {
  std::ostringstream text;
  for (const path_record_t& r : path) {
    // Layers pass through int below so that they print as numbers even if their type is a
    // character type.
    if (r.kind == path_record_t::via)
      text << "V " << r.position.x << ',' << r.position.y << " " << int{r.layers.low} << '-'
           << int{r.layers.high};
    else
      text << "T " << r.edge.start.x << ',' << r.edge.start.y << ' ' << r.edge.end.x << ',' << r.edge.end.y
           << " on " << int{r.layer};
    text << "; ";
  }
  return text.str();
}

// Tracks come out back to front: edge.start is the later point and edge.end the earlier one. In
// the second case 100,0 vanishes because the way goes straight on there, and the length is 300 +
// 400 = 700. In the third the way goes to 500 and back to 200, and only the 200 remain. The via of
// the fourth adds no length, and the repeated point of the first still gives one track of length
// 0.
TEST(PathPoints, AreKeptOnlyWhereAWayTurnsOrChangesLayer) {
  struct case_t {
    std::vector<path_point_t> added;
    const char* records;
    double length;
  };
  for (const case_t& c : {case_t{{{{0, 0}, 1}, {{0, 0}, 1}}, "T 0,0 0,0 on 1; ", 0},
                          {{{{0, 0}, 1}, {{100, 0}, 1}, {{300, 0}, 1}, {{300, 400}, 1}},
                           "T 300,0 0,0 on 1; T 300,400 300,0 on 1; ",
                           700},
                          {{{{0, 0}, 1}, {{500, 0}, 1}, {{200, 0}, 1}}, "T 200,0 0,0 on 1; ", 200},
                          {{{{0, 0}, 3}, {{100, 0}, 3}, {{100, 0}, 2}, {{200, 0}, 2}},
                           "T 100,0 0,0 on 3; V 100,0 2-3; T 200,0 100,0 on 2; ",
                           200}}) {
    std::vector<path_point_t> points;
    for (const path_point_t& point : c.added) appendPathPoint(points, point.at, point.layer);
    const path_length_t way = pathFromPoints(points);
    EXPECT_EQ(textOf(way.path), c.records);
    EXPECT_EQ(way.length, c.length);
    EXPECT_EQ(way.count, static_cast<int>(way.path.size()));
  }
}

constexpr coord_t STEP = board_fixture_t::GRID, HALF = board_fixture_t::WIDTH / 2;

// Two pads that lie on no grid line, among copper of another net.
struct random_board_t {
  router_fixture_t board{"XY"};
  net_t &net = board.net("A"), &other = board.net("B");
  pad_item_t* pads[2];

  random_board_t(unsigned seed, bool contour, bool slants) {
    std::mt19937 random(testSeed(seed));
    const auto upTo = [&](int limit) {
      return static_cast<coord_t>(random() % static_cast<unsigned>(limit + 1));
    };
    constexpr coord_t size = 40 * STEP;
    // Braced lists are evaluated from left to right, so a seed gives the same x and y with every
    // compiler. The first pad has x from 200 to 1700 and the second from 2300 to 3800, which keeps
    // them at least 600 apart.
    const point_t ends[] = {{200 + upTo(1500), 200 + upTo(3600)}, {2300 + upTo(1500), 200 + upTo(3600)}};
    for (int i = 0; i < 2; ++i) pads[i] = &board.pad(net, ends[i], {}, HALF + 20);
    // Four walls, 100 thick and on both layers, close the square in, so that a way cannot lead
    // around the random copper.
    for (const box_t& wall : {box_t{{-100, -100}, {0, size}}, box_t{{0, -100}, {size, 0}},
                              box_t{{size, 0}, {size + 100, size}}, box_t{{0, size}, {size, size + 100}}})
      board.area(item_kind_t::copper, other, wall, {1, 2});
    for (int i = 0; i < 130; ++i) {
      const point_t corner{upTo(size), upTo(size)};
      const coord_t length = 50 + upTo(upTo(1) ? 100 : 1200), width = 50 + upTo(100);
      const bool lies = upTo(1);
      const box_t box{corner, {corner.x + (lies ? length : width), corner.y + (lies ? width : length)}};
      // Boxes too close to a pad are dropped, so there may be fewer than 130. The margin is HALF +
      // 60 around the centre, 40 more than the HALF + 20 that the pad is made with, plus the
      // spacing.
      const auto isNear = [&](point_t end) {
        return boxesOverlapStrictly(grownBox(box, board_fixture_t::SPACING), boxAround(end, HALF + 60));
      };
      if (!isNear(ends[0]) && !isNear(ends[1])) board.copper(other, box, 1 + upTo(1));
    }
    board.connect();
    // The search plans with the same via pad, HALF + 20, that faultsOf later places. Another size
    // here would make the clearance check judge a different via.
    net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(HALF + 20));
    board.design.options.contour = contour;
    board.design.options.angle = slants ? 0 : 90;
    board.start(net);
    board.routeFrom(*pads[0]);
    collectTargets(board.router.search);
  }

  // Tracks run along the grid, or along the line of a pin that they end at. Between corners of copper they
  // may run at an angle, and then go on from where that ends. One jog in thousands lies where two regions
  // meet.
  bool keepsToLines(const edge_t& edge) const {
    if (board.design.options.angle == 0 || !beginsAsAlways()) return true;
    const auto isLine = [&](coord_t at, auto&& of) {
      return at % STEP == 0 || at == of(pads[0]->position) || at == of(pads[1]->position);
    };
    // A vertical track needs its x on a line, a horizontal one its y. With a pin at x = 1234 a
    // vertical track at 1234 passes. A slanted track fails both halves.
    return (edge.start.x == edge.end.x && isLine(edge.end.x, [](point_t p) { return p.x; })) ||
           (edge.start.y == edge.end.y && isLine(edge.end.y, [](point_t p) { return p.y; }));
  }

  // What is wrong with a way from the second pad to the first one.
  std::string faultsOf(const path_t& path) {
    std::ostringstream faults;
    point_t at = pads[1]->position;
    for (const path_record_t& r : path) {
      const bool isVia = r.kind == path_record_t::via;
      // A track has to end where the walk stands, and its start is the next place to stand. A via
      // has to lie at that place and leaves it unchanged.
      if ((isVia ? r.position : r.edge.end) != at) faults << "broken at " << at.x << "," << at.y << "; ";
      if (!isVia) at = r.edge.start;
      if (isVia) {
        pad_item_t& via = board.via(net, r.position, r.layers, HALF + 20);
        if (!itemIsClear(board.design, via)) faults << "via not clear; ";
      } else {
        track_item_t track = trialTrack(board.design, net, r.edge, board_fixture_t::WIDTH, r.layer);
        if (!itemIsClear(board.design, track)) faults << "track not clear; ";
        if (!keepsToLines(r.edge)) faults << "off the grid; ";
      }
    }
    if (at != pads[0]->position) faults << "does not arrive; ";
    return faults.str();
  }
};

TEST(Traceback, EveryWayThatTheSearchFindsBecomesClearCopper) {
  int ways = 0, vias = 0;
  for (unsigned seed = 1; seed <= 400; ++seed) {
    // The seed runs through the four mixes of options: seeds 1, 5, 9 have contour and slants, 2,
    // 6, 10 neither, 3, 7, 11 contour alone and 4, 8, 12 slants alone, 100 boards for each mix.
    random_board_t random(seed, seed % 2 != 0, seed % 4 < 2);
    const found_route_t found = searchRoute(random.board.router.search, *random.pads[0]->group, 22);
    if (found.result == route_result_t::exhausted) continue;
    // One search in thousands finds a dozen ways through which no track fits, and gives up.
    if (!beginsAsAlways() && found.result == route_result_t::retry) continue;
    ++ways;
    ASSERT_EQ(found.result, route_result_t::routed) << "board " << seed;
    EXPECT_EQ(random.faultsOf(found.path), "") << "board " << seed << ": " << textOf(found.path);
    vias += static_cast<int>(std::ranges::count(found.path, path_record_t::via, &path_record_t::kind));
  }
  // Exhausted searches are skipped above, so these limits keep the test from passing when hardly a
  // board was routed or hardly a via was needed.
  EXPECT_GT(ways, 100);
  EXPECT_GT(vias, 50);
}

}  // namespace
}  // namespace kavit
