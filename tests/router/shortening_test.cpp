/*
 * Lays routes by hand that are longer than they need to be, lets shortenRoutes work on them and
 * compares the length of the net with what geometry allows. The order is the same throughout:
 * pads, tracks and other copper first, then finish(), which joins them and sets up the router, and
 * then the shortening. Where the best way is known its length is expected within 2, elsewhere a
 * bound has to do. Each net must also pass whatIsWrong, since a broken or colliding route could be
 * short as well.
 */
#include "router/shortening/shortening.h"

#include <gtest/gtest.h>

#include "design/items/routing_area.h"
#include "design/records/create_areas.h"

#include "routed_board.h"

namespace kavit {
namespace {

constexpr double DIAGONAL = 1.41421;
// Far from the nets under test, so cases without an obstacle can run through the same loop.
constexpr box_t NOWHERE{{90000, 90000}, {90100, 90100}};

double lengthOf(const design_t& design, const net_t& net) {
  return netRouteStats(design, net).total;
}

struct shortening_case_t {
  const char* what;
  double length;
  box_t obstacle = NOWHERE;  // copper of another net
  int sides = ALL_SIDES;     // of the first pad that are open
  int angle = 0;
  fix_state_t fixState = fix_state_t::unfixed;
  bool ordered = false;
};

TEST(Shortening, TakesTheShortestClearWay) {
  // From (0, 0) to (6000, 4000), 4000 can be covered diagonally in both directions at once, and
  // 2000 across remain: about 7657, against 10000 round the corner.
  const double direct = 2000 + 4000 * DIAGONAL;
  // Round the long obstacle only 3500 can be diagonal, which leaves 2500 across and 500 up, the
  // 3000 in its formula. Out of the top, the way first goes 200 straight up, then 3800 diagonally
  // and 2200 across. The small obstacle costs nothing, because the 2000 across may come first and
  // lead the diagonal past it.
  const shortening_case_t cases[] = {
      {"cuts the corner", direct},
      {"beside an obstacle", direct, {{1900, 1900}, {2100, 2100}}},
      {"around an obstacle", 3000 + 3500 * DIAGONAL, {{1000, 1000}, {5000, 1200}}},
      {"out of the open side", direct, NOWHERE, RIGHT},
      {"out of the other side", 200 + 3800 * DIAGONAL + 2200, NOWHERE, TOP},
      {"45 degrees wanted", direct, NOWHERE, ALL_SIDES, 45},
      {"90 degrees wanted", 10000, NOWHERE, ALL_SIDES, 90},
      {"pre-routed", direct, NOWHERE, ALL_SIDES, 0, fix_state_t::preroute},
      {"fixed", 10000, NOWHERE, ALL_SIDES, 0, fix_state_t::fixed},
      {"with a pin order", 10000, NOWHERE, ALL_SIDES, 0, fix_state_t::unfixed, true},
  };
  for (const shortening_case_t& test : cases) {
    SCOPED_TRACE(test.what);
    routed_board_t board;
    net_t& net = board.net("A");
    board.pad(net, {0, 0}).sides = static_cast<uint8_t>(test.sides);
    board.pad(net, {6000, 4000});
    board.track(net, {0, 0}, {6000, 0}).fixState = test.fixState;
    board.track(net, {6000, 0}, {6000, 4000}).fixState = test.fixState;
    board.copper(board.net("B"), test.obstacle);
    board.finish();
    board.options.angle = test.angle;
    net.ordered = test.ordered;
    shortenRoutes(board.router, {&net});
    EXPECT_NEAR(lengthOf(board.design, net), test.length, 2);
    EXPECT_EQ(board.whatIsWrong(net), "");
  }
}

TEST(Shortening, StaysWithinTheRoutingArea) {
  routed_board_t board;
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {6000, 4000}}) board.pad(net, at);
  board.track(net, {0, 0}, {6000, 0});
  board.track(net, {6000, 0}, {6000, 4000});
  // The second rectangle cuts into the outline from its top edge, and the plain diagonal way would
  // lead through it. The way has to pass below its corner at (5000, 1000), so only a gain over the
  // 10000 laid is asked for.
  board.design.description.routingAreas = {{"notched",
                                            false,
                                            {board.rectangle({{-1000, -1000}, {7000, 5000}})},
                                            {board.rectangle({{1000, 1000}, {5000, 5000}})}}};
  createAreaItems(board.design);
  board.finish();
  setRoutingArea(board.design, board.design.routingAreas.front());
  shortenRoutes(board.router, {&net});
  EXPECT_LT(lengthOf(board.design, net), 10000);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// A branch goes where the way is shortest for all three.
TEST(Shortening, MovesJunctions) {
  routed_board_t board;
  net_t& net = board.net("A");
  for (const point_t at : {point_t{0, 0}, {8000, 0}, {4000, 6000}}) board.pad(net, at);
  board.track(net, {0, 0}, {0, 3000});
  board.track(net, {0, 3000}, {4000, 3000});
  board.track(net, {4000, 3000}, {4000, 6000});
  board.track(net, {4000, 3000}, {8000, 3000});
  board.track(net, {8000, 3000}, {8000, 0});
  board.finish();
  shortenRoutes(board.router, {&net});
  // The junction moves up from (4000, 3000) to (4000, 4000): a diagonal of 4000 each way to the
  // lower pads and 2000 straight up, about 13314 instead of 17000.
  EXPECT_NEAR(lengthOf(board.design, net), 8000 * DIAGONAL + 2000, 2);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

TEST(Shortening, MovesVias) {
  routed_board_t board;
  net_t& net = board.net("A");
  // The pads lie on one layer each, so the via cannot be dropped, only moved. The pad() of
  // routed_board_t takes no layers and hides the one of the fixture, which is therefore named, and
  // the sides are opened here.
  board.router_fixture_t::pad(net, {0, 0}, spanOf(1, 1)).sides = ALL_SIDES;
  board.router_fixture_t::pad(net, {8000, 0}, spanOf(2, 2)).sides = ALL_SIDES;
  board.via(net, {4000, 3000});
  board.track(net, {0, 0}, {0, 3000});
  board.track(net, {0, 3000}, {4000, 3000});
  board.track(net, {4000, 3000}, {8000, 3000}, 2);
  board.track(net, {8000, 3000}, {8000, 0}, 2);
  board.finish();
  shortenRoutes(board.router, {&net});
  EXPECT_NEAR(lengthOf(board.design, net), 8000, 2);
  EXPECT_EQ(netRouteStats(board.design, net).vias, 1);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// They are joined where they cross, and the way round goes.
TEST(Shortening, JoinsTracksOfANetThatCross) {
  routed_board_t board;
  net_t& net = board.net("A");
  for (const point_t at : {point_t{-4000, 0}, {4000, 0}, {0, -4000}, {0, 4000}}) board.pad(net, at);
  board.track(net, {-4000, 0}, {4000, 0});
  board.track(net, {0, -4000}, {0, 4000});
  board.track(net, {4000, 0}, {4000, 4000});
  board.track(net, {4000, 4000}, {0, 4000});
  board.finish();
  shortenRoutes(board.router, {&net});
  // The cross alone is 8000 + 8000 long, and the way round adds another 8000 that has to go.
  EXPECT_LE(lengthOf(board.design, net), 16000);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// The pins have copper on both layers, and only one is free.
TEST(Shortening, ChangesTheLayerBetweenThroughPins) {
  struct case_t {
    const char* layers;
    int wrongWayPercent;
    bool changes;
  };
  for (const auto& [layers, wrongWayPercent, changes] :
       {case_t{"UU", 200, true}, {"XY", 100, true}, {"XY", 200, false}}) {
    SCOPED_TRACE(layers + std::to_string(wrongWayPercent));
    routed_board_t board(layers);
    net_t& net = board.net("A");
    for (const point_t at : {point_t{0, 0}, {8000, 0}}) board.pad(net, at);
    board.track(net, {0, 0}, {0, 3000});
    board.track(net, {0, 3000}, {8000, 3000});
    board.track(net, {8000, 3000}, {8000, 0});
    // Bars the straight way on layer 1, so the 8000 between the pins can only be had on layer 2.
    // With "XY" that runs against the direction of the layer, and the percentage decides whether
    // it is taken.
    board.track(board.net("B"), {4000, -9000}, {4000, 2000}, 1);
    board.finish();
    board.router.costs.wrongWayPercent = wrongWayPercent;
    shortenRoutes(board.router, {&net});
    EXPECT_EQ(lengthOf(board.design, net) < 8002, changes);
    EXPECT_EQ(board.whatIsWrong(net), "");
  }
}

// A leads round the far end of B, which could as well lead round the near pins of A.
TEST(Shortening, NetsExchangeTheirWays) {
  for (const bool isOrdered : {false, true}) {
    SCOPED_TRACE(isOrdered ? "B has a pin order and stays" : "B gives way");
    routed_board_t board;
    net_t &a = board.net("A"), &b = board.net("B");
    for (const point_t at : {point_t{0, 3000}, {0, 5000}}) board.pad(a, at);
    for (const point_t at : {point_t{-9000, 4000}, {9000, 4000}}) board.pad(b, at);
    // B lies on both layers, so A cannot slip through on the other one.
    for (const int layer : {1, 2}) board.track(b, {-9000, 4000}, {9000, 4000}, layer);
    board.track(a, {0, 3000}, {-10000, 3000});
    board.track(a, {-10000, 3000}, {-10000, 5000});
    board.track(a, {-10000, 5000}, {0, 5000});
    board.finish();
    b.ordered = isOrdered;
    const double before = lengthOf(board.design, b);
    shortenRoutes(board.router, {&a, &b});
    if (isOrdered) {
      EXPECT_EQ(lengthOf(board.design, b), before);
      // While B stays, A must still go round its end at x -9000 and back, which is 2 * 9000 at the
      // least.
      EXPECT_GT(lengthOf(board.design, a), 18000);
    } else {
      // A alone was 22000 long. Joined directly it needs 2000, and B gets by with its 18000 and a
      // small detour round a pin of A.
      EXPECT_LT(lengthOf(board.design, a) + lengthOf(board.design, b), 22000);
    }
    for (net_t* net : {&a, &b}) EXPECT_EQ(board.whatIsWrong(*net), "");
  }
}

// The outer one comes first and finds no room until the inner one has moved.
TEST(Shortening, GivesNeighboursRoom) {
  routed_board_t board;
  std::vector<net_t*> nets;
  // Three nested corners, 10000, 9200 and 8400 long as laid. The diagonal from end to end is 5000
  // * 1.41421, about 7071, for the outer net and less for the others, so the limit of 7500 is met
  // only if all three have cut their corners. The outer diagonal crosses both inner nets as they
  // lie at first.
  for (const coord_t inset : {0, 400, 800}) {
    net_t& net = *nets.emplace_back(&board.net("N" + std::to_string(inset)));
    const point_t from{inset, 5000}, corner{inset, inset}, to{5000, inset};
    for (const point_t end : {from, to}) board.pad(net, end);
    board.track(net, from, corner);
    board.track(net, corner, to);
  }
  board.finish();
  shortenRoutes(board.router, nets);
  for (net_t* net : nets) {
    EXPECT_LT(lengthOf(board.design, *net), 7500) << net->name();
    EXPECT_EQ(board.whatIsWrong(*net), "");
  }
}

}  // namespace
}  // namespace kavit
