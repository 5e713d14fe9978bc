/*
 * Lays small boards, runs unmitreSelectedNets on net A and compares the tracks, as sorted text,
 * and the net's faults with what is expected. A fixture gives the table of cases one common board,
 * which a case may alter through its own hook before the tool runs. The second test builds its
 * boards by hand, for an arc that lies over a straight track.
 */
#include "tools/edit/unmitre.h"

#include <functional>
#include <gtest/gtest.h>

#include "checks/net_laws.h"
#include "design/board_fixture.h"
#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "tools/routing_text.h"

namespace kavit {
namespace {

// A diagonal from (1000, 0) to (2000, 1000) between two horizontal tracks.
struct diagonal_board_t : board_fixture_t {
  net_t& a = net("A");
  track_item_t* diagonal;

  explicit diagonal_board_t(int16_t bulge) : board_fixture_t("U") {
    pad(a, {0, 0});
    pad(a, {3000, 1000});
    track(a, {0, 0}, {1000, 0});
    // Kept by pointer so that one case can mark just this track as fixed after the board is built.
    diagonal = &track(a, {1000, 0}, {2000, 1000}, 1, WIDTH, bulge);
    track(a, {2000, 1000}, {3000, 1000});
    connect();
    selectNets(design, "A");
  }
};

TEST(Unmitring, TurnsDiagonalsIntoCornersWhereThereIsRoom) {
  // Half way between x = 1000 and x = 2000: the left track grows to 1500 and the right one now
  // starts there.
  const std::string jog = "0,0-1500,0 1500,0-1500,1000 1500,1000-3000,1000";
  const std::string before = "0,0-1000,0 1000,0-2000,1000 2000,1000-3000,1000";
  const struct {
    const char* what;
    std::function<void(diagonal_board_t&)> prepare;
    std::string routing;
    int16_t bulge = 0;
  } cases[] = {
      {"half way", {}, jog},
      {"beyond what stands there",
       [](auto& b) {
         // Stands close to the upright at x = 1500, so the upright is expected at x = 1000
         // instead.
         b.pad(b.net("B"), {1500, 200});
       },
       "0,0-1000,0 1000,0-1000,1000 1000,1000-3000,1000"},
      {"in steps around something",
       [](auto& b) {
         // This pad bars the upright at x = 1500 and the next one that at x = 1000 near its top.
         // The route climbs at 1000 to half the height, crosses at y = 500 and climbs the rest at
         // 2000.
         b.pad(b.net("B"), {1500, 100});
         b.pad(b.net("B"), {1000, 900});
       },
       "0,0-1000,0 1000,0-1000,500 1000,500-2000,500 2000,500-2000,1000 2000,1000-3000,1000"},
      {"fixed", [](auto& b) { b.diagonal->fixState = fix_state_t::fixed; }, before},
      {"an arc, without curved routes", {}, "0,0-1000,0 1000,0-2000,1000~8191 2000,1000-3000,1000", 8191},
      {"an arc", [](auto& b) { b.design.options.curvedRoutes = true; }, jog, 8191},
      {"a diagonal, with curved routes", [](auto& b) { b.design.options.curvedRoutes = true; }, before},
  };
  for (const auto& c : cases) {
    diagonal_board_t board(c.bulge);
    if (c.prepare) c.prepare(board);
    unmitreSelectedNets(board.design);
    EXPECT_EQ(routing(board.a), c.routing) << c.what;
    EXPECT_EQ(netFaults(board.a), "") << c.what;
  }
}

TEST(Unmitring, LaysAnArcWhoseEndsLieInOneRowOnTheTrackBesideIt) {
  for (const point_t pin : {point_t{0, 0}, {0, 1000}}) {
    board_fixture_t board("U");
    net_t& net = board.net("A");
    board.pad(net, pin);
    // Bulge 0 gives the straight track and 4500 an arc between the same points. A single track is
    // expected, whichever end has the pad.
    for (const int16_t bulge : {0, 4500}) board.track(net, {0, 0}, {0, 1000}, 1, board.WIDTH, bulge);
    board.connect();
    board.design.options.curvedRoutes = true;
    selectNets(board.design, "A");
    unmitreSelectedNets(board.design);
    EXPECT_EQ(routing(net), "0,0-0,1000");
    EXPECT_TRUE(netIsSound(board.design, net)) << pin.y;
  }
}

}  // namespace
}  // namespace kavit
