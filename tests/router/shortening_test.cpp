#include "router/passes/shortening.h"

#include <gtest/gtest.h>
#include <random>

#include "routed_board.h"

namespace kavit {
namespace {

constexpr double DIAGONAL = 1.41421;

double lengthOf(const design_t& design, const net_t& net) {
  return netRouteStats(design, net).total;
}

struct shortening_case_t {
  const char* what;
  double length;
  fix_state_t fixState = fix_state_t::unfixed;
  box_t obstacle{{90000, 90000}, {90100, 90100}};  // copper of another net
  int sides = ALL_SIDES;                           // of the first pad that are open
  int angle = 0;
  bool ordered = false;
};

TEST(Shortening, TakesTheShortestClearWay) {
  const shortening_case_t cases[] = {
      {"cuts the corner", 2000 + 4000 * DIAGONAL},
      {"fixed", 10000, fix_state_t::fixed},
      {"pre-routed", 2000 + 4000 * DIAGONAL, fix_state_t::preroute},
      {"beside an obstacle", 2000 + 4000 * DIAGONAL, {}, {{1900, 1900}, {2100, 2100}}},
      {"around an obstacle", 500 + 900 * DIAGONAL + 2500 + 2600 * DIAGONAL, {}, {{1000, 1000}, {5000, 1200}}},
      {"out of the open side", 2000 + 4000 * DIAGONAL, {}, {{90000, 90000}, {90100, 90100}}, RIGHT},
      {"out of the other side", 200 + 3800 * DIAGONAL + 2200, {}, {{90000, 90000}, {90100, 90100}}, TOP},
      {"45 degrees wanted", 2000 + 4000 * DIAGONAL, {}, {{90000, 90000}, {90100, 90100}}, ALL_SIDES, 45},
      {"90 degrees wanted", 10000, {}, {{90000, 90000}, {90100, 90100}}, ALL_SIDES, 90},
      {"with a pin order", 10000, {}, {{90000, 90000}, {90100, 90100}}, ALL_SIDES, 0, true},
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

}  // namespace
}  // namespace kavit
