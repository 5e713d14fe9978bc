// What becomes of connections that others stand in the way of.
#include <gtest/gtest.h>
#include <random>

#include "router/passes/connection_counts.h"
#include "router/passes/pending_groups.h"
#include "router/passes/trials/changed_nets.h"
#include "router/passes/trials/conflict_opening.h"
#include "router/passes/trials/fresh_ground.h"
#include "router/path/search_route.h"
#include "router/search/node_store.h"
#include "router/search/targets.h"
#include "runtime/failures/signals.h"
#include "support/test_seed.h"

#include "routed_board.h"

namespace kavit {
namespace {

// Each test builds its board first and then calls finish() once. Since design and router are
// references into board, board has to be declared before them.
struct Completion : testing::Test {
  routed_board_t board{"X"};
  design_t& design = board.design;
  router_t& router = board.router;
  std::vector<net_t*> nets;

  // Sets up a run as it stands in its second pass, with conflicts allowed. Nets are collected
  // last, so one created afterwards is missing from nets, and a second call would list them twice.
  // Tests that need another budget must set it after this call, which puts it at 5000.
  void finish() {
    board.finish();
    board.selectAll();
    board.allowConflicts(10);
    setPassCosts(router.costs, router.settings, router.design, 100, 2);
    router.search.nodeBudget = 5000;
    router.pass.passNumber = 2;
    for (const auto& net : design.nets)
      if (!net->isUnassigned()) nets.push_back(net.get());
  }
};

// B's short way closes the only door between A's pads. B has another one, round the outside.
TEST_F(Completion, OpenConnectionTakesItsWayAndOthersFindNewOnes) {
  net_t &a = board.net("A"), &b = board.net("B");
  board.pad(a, {0, 0});
  board.pad(a, {0, 12000});
  board.pad(b, {-6000, 4000});
  board.pad(b, {6000, 4000});
  board.track(b, {-6000, 4000}, {6000, 4000}, 1);
  board.keepOut({{-3000, 8000}, {-1000, 8200}});
  board.keepOut({{1000, 8000}, {3000, 8200}});
  finish();
  // B's pads are joined by its track, so the one open connection is A's.
  ASSERT_EQ(a.connections.size(), 1u);

  autoRouteSelected(router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
}

// A leaves the ball in the middle only across the gap to the corner, where B lies. B can go round the
// outside.
TEST_F(Completion, TheOnlySlantedWayIsTakenFromOthers) {
  net_t &a = board.net("A"), &b = board.net("B");
  constexpr coord_t PITCH = 400;
  for (const coord_t x : {-PITCH, 0, PITCH})
    for (const coord_t y : {-PITCH, 0, PITCH}) {
      // A gets (0, 0) and (400, 400), B gets (0, 400) and (400, 0). The other five balls have a
      // net each, named after their place, so neither net may touch them. B's slanted track
      // crosses A's diagonal at (200, 200).
      const bool isA = x == y && x >= 0, isB = x + y == PITCH;
      board.pad(isA ? a : isB ? b : board.net(std::to_string(x) + "," + std::to_string(y)), {x, y});
    }
  board.track(b, {0, PITCH}, {PITCH, 0});
  finish();
  autoRouteSelected(router);
  EXPECT_EQ(board.whatIsWrong(a) + board.whatIsWrong(b), "");
}

// Both need the one door in a wall across the board.
TEST_F(Completion, RoutesWithErrorsStayMarkedAndCounted) {
  net_t &a = board.net("A"), &b = board.net("B");
  board.pad(a, {-1000, 0});
  board.pad(a, {-1000, 12000});
  board.pad(b, {1000, 0});
  board.pad(b, {1000, 12000});
  // The walls leave a door from x -110 to 110, too narrow for both nets to pass without an error.
  board.keepOut({{-31000, 6000}, {-110, 6200}});
  board.keepOut({{110, 6000}, {41000, 6200}});
  finish();
  // The second turn goes on from the board that the first one left, errors included.
  for (const bool reroute : {false, true}) {
    design.options.reroute = reroute;
    board.selectAll();
    autoRouteSelected(router);
    // A route with errors still joins its pads, so nothing is open although one connection counts
    // as an error.
    EXPECT_EQ(countOpenConnections(nets), 0);
    EXPECT_EQ(std::tuple(router.pass.routed, router.pass.errors, router.pass.failed), std::tuple(1, 1, 0));
    EXPECT_EQ(router.pass.round > 1, reroute) << "rounds route again";
    EXPECT_EQ(router.pass.passNumber > design.options.passes, reroute) << "all passes are made";
    for (net_t* net : {&a, &b}) {
      EXPECT_EQ(netFaults(*net), "");
      // The counter blames one connection, but the marks must be on both nets that take part in
      // the conflict.
      EXPECT_TRUE(std::ranges::any_of(itemsOf(*net), [](const item_t* item) { return item->errorMark; }));
    }
  }
}

TEST_F(Completion, AStoppedRunLeavesItsBestBoardAndCountsThat) {
  for (const coord_t x : {-1000, 0, 1000}) {
    // Names the nets B, C and D from left to right.
    net_t& net = board.net(std::string(1, static_cast<char>('C' + x / 1000)));
    board.pad(net, {x, 0});
    board.pad(net, {x, 12000});
  }
  board.keepOut({{-31000, 6000}, {-110, 6200}});
  board.keepOut({{110, 6000}, {41000, 6200}});
  finish();
  // When a net has lost its routing and found no new one yet.
  struct stopper_t : route_progress_t {
    explicit stopper_t(const router_t& router) : pass(router.pass) {}
    void searchStarts(const search_t&) override {
      // The pass state is held by reference, so this sees the round as it changes.
      if (pass.round == 2) askToStop();
    }
    const route_pass_state_t& pass;
  } stopper(router);
  const following_t following(router.followers, stopper);
  autoRouteSelected(router);
  EXPECT_EQ(router.pass.round, 2);
  EXPECT_EQ(countOpenConnections(nets), 0);
  // One of the three gets through the door without an error. These must be the numbers of the
  // board that is kept, not of the half-routed one on which the run was stopped.
  EXPECT_EQ(std::tuple(router.pass.routed, router.pass.errors, router.pass.failed), std::tuple(1, 2, 0));
}

// A lies across the board from one side to the other. B and C can only be joined across it. D passes its wall
// where A was, and then on the other side.
TEST_F(Completion, NetsKeepTheConnectionsThatTheyHadBeforeARun) {
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C"), &d = board.net("D");
  for (const coord_t x : {-1500, 1500}) board.pad(d, {x, 6300});
  board.keepOut({{-100, 6150}, {100, 8000}});
  board.pad(a, {-6000, 6000});
  board.pad(a, {6000, 6000});
  board.track(a, {-6000, 6000}, {6000, 6000}, 1);
  // A's track and these walls together close the board at y 6000, since the gaps beside A's pads
  // are only 200 wide up to the pad centres.
  board.keepOut({{-31000, 5900}, {-6200, 6100}});
  board.keepOut({{6200, 5900}, {41000, 6100}});
  for (net_t* net : {&b, &c}) {
    const coord_t x = net == &b ? -3000 : 3000;
    board.pad(*net, {x, 0});
    board.pad(*net, {x, 12000});
    board.keepOut({{x - 100, -31000}, {x + 100, -300}});
    board.keepOut({{x - 100, 12300}, {x + 100, 41000}});
  }
  finish();
  struct kept_t : route_progress_t {
    const net_t& net;
    explicit kept_t(const net_t& which) : net(which) {}
    // Looks at the end of each pass, because a connection that was lost and found again would not
    // show after the run.
    void passEnds(const router_t& ended) override {
      EXPECT_EQ(net.connections.size(), 0u) << ended.pass.passNumber;
    }
  } kept(a);
  for (const bool leavesErrors : {false, true}) {
    SCOPED_TRACE(leavesErrors);
    // Follows the second turn only and lets go when that turn ends. The first is judged by its
    // final board alone.
    std::optional<following_t> everyPass;
    if (leavesErrors) everyPass.emplace(router.followers, kept);
    board.selectAll();
    autoRouteSelected(router, leavesErrors);
    EXPECT_EQ(a.connections.size(), 0u);
    // Without errors B and C stay open, one connection each, rather than cost A its own. With
    // errors allowed, both are laid across A.
    EXPECT_EQ(countOpenConnections(nets), leavesErrors ? 0 : 2);
    for (net_t* net : nets) EXPECT_EQ(netFaults(*net), "");
  }
}

// The parameter tells whether A has one more pin that can be reached freely. Improving that
// connection must not serve as an excuse to give up A's old tracks.
struct TooClose : Completion, testing::WithParamInterface<bool> {
  static constexpr auto key = &routed_board_t::seen_track_t::key;
};
INSTANTIATE_TEST_SUITE_P(Completion, TooClose, testing::Bool());

// A passes both ends of B a little too close. The way across it has fewer errors, but is a short.
TEST_P(TooClose, NoShortTakesThePlace) {
  net_t &b = board.net("B"), &a = board.net("A"), &c = board.net("C");
  for (const coord_t side : {-1, 1}) {
    board.pad(b, {side * 6000, 6000});
    // A passes 180 from the centre of B's pad and 120 from the wall that begins at 6300, so it has
    // no better place in the gap.
    const coord_t door = side * 6180;
    board.pad(a, {side * 3000, 12000});
    board.track(a, {0, 0}, {door, 0}, 1);
    board.track(a, {door, 0}, {door, 12000}, 1);
    board.track(a, {door, 12000}, {side * 3000, 12000}, 1);
    const coord_t wall = side * 6300, border = side * 45000;
    // On the left side the border is the smaller number, and a box wants its lower corner first.
    board.keepOut({{std::min(wall, border), 5900}, {std::max(wall, border), 6100}});
    board.keepOut({{side * 3000 - 100, 12300}, {side * 3000 + 100, 41000}});
  }
  board.pad(a, {0, 0});
  for (const coord_t y : {3000, 9000}) board.pad(c, {-9000, y});
  board.keepOut({{-100, -31000}, {100, -300}});
  board.track(b, {-6000, 6000}, {6000, 6000}, 1);
  const size_t isFree = GetParam();  // the way to one more pin of A
  if (isFree) board.pad(a, {0, 2000});
  finish();
  // C's two pads are not joined yet, and the extra pin of A adds a second open connection. C's is
  // the one that stays open after the run.
  ASSERT_EQ(countOpenConnections(nets), 1 + GetParam());
  const auto before = board.tracksOf(a);
  autoRouteSelected(router);
  EXPECT_EQ(countOpenConnections(nets), 1);
  const auto after = board.tracksOf(a);
  EXPECT_EQ(after.size(), before.size() + isFree);
  // This needs both lists sorted by key. Together with the size check it means that the old tracks
  // stay as they were, and the extra pin costs exactly one new track.
  EXPECT_TRUE(std::ranges::includes(after, before, {}, key, key));
}

// B's way and A's were closed, and B can only go across D. When it comes back, A has another place.
TEST_F(Completion, OldWaysThatComeBackKeepNoOthersInConflict) {
  net_t &b = board.net("B"), &a = board.net("A"), &d = board.net("D");
  for (const coord_t x : {-6000, 6000}) board.pad(d, {x, 6000});
  board.track(d, {-6000, 6000}, {6000, 6000}, 1);
  for (const coord_t y : {0, 12000}) {
    board.pad(b, {-3000, y});
    board.track(b, {-3000, y}, {-8000, y}, 1);
  }
  // The wall from y 5900 to 6100, added below, runs right across this track, so B starts out in
  // conflict.
  board.track(b, {-8000, 0}, {-8000, 12000}, 1);
  for (const coord_t y : {1000, 5000}) board.pad(a, {-9000, y});
  board.track(a, {-9000, 1000}, {-9000, 5000}, 1);
  board.keepOut({{-31000, 5900}, {-6200, 6100}});
  board.keepOut({{6200, 5900}, {41000, 6100}});
  // This closes A's straight way at x -9000. Its right end is 200 from B's old track, so a way
  // round on that side would come to lie where B returns.
  board.keepOut({{-10200, 2900}, {-8200, 3100}});
  board.keepOut({{-3100, -31000}, {-2900, -300}});
  board.keepOut({{-3100, 12300}, {-2900, 41000}});
  finish();
  const auto before = board.tracksOf(b);
  autoRouteSelected(router);
  EXPECT_EQ(board.whatIsWrong(a), "");
  // B must have its very old tracks back, even though they run through a wall, and A must have
  // made room for them.
  EXPECT_EQ(board.tracksOf(b), before);
}

// Nothing leads to A's first pin any more. B was put onto the way between the others.
TEST_F(Completion, AWayThatMustStayKeepsNoOthersInConflict) {
  net_t &a = board.net("A"), &b = board.net("B");
  for (const coord_t x : {0, 6000, 12000}) board.pad(a, {x, 0});
  for (const coord_t x : {0, 6000}) board.track(a, {x, 0}, {x + 6000, 0}, 1);
  // Covers A's first pin, so that the track from there can neither be freed of its conflict nor be
  // replaced.
  board.keepOut({{-500, -500}, {500, 500}});
  // A single pad has nothing to connect and cannot move. Only a new way for A's second track gets
  // it clear.
  pad_item_t& inTheWay = board.pad(b, {9000, 0});
  finish();
  autoRouteSelected(router);
  EXPECT_EQ(a.connections.size(), 0u);
  EXPECT_TRUE(itemIsClear(design, inTheWay));
}

// A and B cross, and C would have to move for either to find another way. D is fixed, E far away, and F takes
// no part.
TEST_F(Completion, AllWaysAroundAConflictGoTogether) {
  const auto way = [&](const char* name, point_t from, point_t to) {
    net_t& net = board.net(name);
    board.pad(net, from);
    board.pad(net, to);
    board.track(net, from, to, 1);
  };
  way("A", {0, 0}, {0, 12000});
  way("B", {-6000, 6000}, {6000, 6000});
  way("C", {-6000, 6500}, {-500, 6500});
  way("D", {-6000, 5500}, {-500, 5500});
  way("E", {-6000, 11000}, {-1000, 11000});
  way("F", {500, 6500}, {6000, 6500});
  finish();
  board.net("D").fixState = net_fix_t::fixed;
  selectWholeNet(design, board.net("F"), true);
  // C, D and F run 500 from B's line, less than this pitch, while E ends 1000 from A's. D and F
  // must still be left out, one for being fixed and the other for its selection.
  design.rules.minimumTrackPitch = 600;
  std::minstd_rand random{testSeed(1)};
  // The random numbers go on from turn to turn, so the result has to be the same for five
  // different draws. Each turn records the changes and takes them back, which gives the next one
  // the same board.
  for (int time = 0; time < 5; ++time) {
    changed_nets_t told(design);
    std::string cleared;
    for (const net_t* net : clearAroundConflict(router, nets, random)) cleared += net->name();
    // The nets may come in any order, so their names are sorted before they are compared.
    std::ranges::sort(cleared);
    EXPECT_EQ(cleared, "ABC");
    for (const net_t* net : nets)
      EXPECT_EQ(net->connections.size(), cleared.find(net->name()) == std::string::npos ? 0u : 1u)
          << net->name();
    told.takeBack();
  }
}

TEST_F(Completion, OpensTheWayThatIsInTheWayOfMostOthers) {
  net_t &a = board.net("A"), &b = board.net("B"), &c = board.net("C");
  const auto way = [&](net_t& net, point_t from, point_t to) {
    board.pad(net, from);
    board.pad(net, to);
    board.track(net, from, to, 1);
  };
  way(a, {0, 0}, {0, 12000});
  way(b, {-6000, 9000}, {6000, 9000});
  way(c, {-6000, 3000}, {6000, 3000});
  finish();
  changed_nets_t told(design);
  // A crosses both others, while these cross only A. Opening A alone therefore settles two
  // conflicts at the price of one connection.
  openConflicts(design, nets);
  EXPECT_EQ(a.connections.size(), 1u);
  EXPECT_EQ(b.connections.size() + c.connections.size(), 0u);

  // Puts A's way back before the second try. With A fixed, both of the others have to be opened
  // instead.
  told.takeBack();
  a.fixState = net_fix_t::fixed;
  openConflicts(design, nets);
  EXPECT_EQ(a.connections.size(), 0u) << "unless its net is fixed";
  EXPECT_EQ(b.connections.size() + c.connections.size(), 2u);
}

// Only the straight way leads out between the pin's neighbours, beside the grid, and B runs across it.
TEST_F(Completion, PinWithoutFreeSpaceGetsAWayAcrossWhatHemsItIn) {
  net_t &a = board.net("A"), &b = board.net("B");
  pad_item_t& hemmed = board.pad(a, {30, 0});
  board.pad(a, {30, 9000});
  // These walls leave a channel from x -30 to 90 with the pin in its middle. It is closed below
  // and open at the top, where B's two tracks lie across it.
  board.keepOut({{-300, -400}, {-30, 1500}});
  board.keepOut({{90, -400}, {300, 1500}});
  board.keepOut({{-300, -400}, {300, -300}});
  board.track(b, {-3000, 600}, {3000, 600}, 1);
  board.track(b, {-3000, 1000}, {3000, 1000}, 1);
  finish();
  board.start(a);
  board.routeFrom(hemmed);
  ASSERT_TRUE(collectTargets(router.search));
  // A plain search comes first to prove that free space is not enough. Only then does the result
  // withConflicts show that searchRoute went on by other means.
  exploreWays(router.search, *hemmed.group, HIGHEST_EFFORT_MODE);
  ASSERT_TRUE(reachedTargets(router.search).empty()) << "free space leads nowhere";
  EXPECT_EQ(searchRoute(router.search, *hemmed.group, HIGHEST_EFFORT_MODE).result,
            route_result_t::withConflicts);
  // Whatever searchRoute loosens to get out must be in force again afterwards, or later searches
  // would take obstacles too lightly.
  EXPECT_FALSE(router.search.relaxedObstacles);
}

// A's far pad lies in a yard behind B. All the rest of the board is cheaper than that one crossing, and more
// than a search may look at.
TEST_F(Completion, WayIntoAClosedYardIsFoundFromInside) {
  net_t &a = board.net("A"), &b = board.net("B");
  pad_item_t &outside = board.pad(a, {0, 12000}), &inside = board.pad(a, {0, 0});
  board.keepOut({{-1100, -1000}, {-1000, 2000}});
  board.keepOut({{1000, -1000}, {1100, 2000}});
  board.keepOut({{-1100, -1100}, {1100, -1000}});
  board.track(b, {-3000, 1500}, {3000, 1500}, 1);
  // Fills the upper part of the board with squares, each column 15 higher than the last. There is
  // much free ground to look at before the crossing of B becomes worth its cost.
  for (coord_t x = -25000; x < 35000; x += 1500)
    for (coord_t y = 14000 + x / 100; y < 35000; y += 1500) board.keepOut({{x, y}, {x + 300, y + 300}});
  finish();
  board.start(a);
  // Lowers the budget that finish() had set to 5000, so that the search from outside runs out of
  // nodes.
  router.search.nodeBudget = 1200;
  board.routeFrom(outside);
  ASSERT_TRUE(collectTargets(router.search));
  exploreWays(router.search, *outside.group, HIGHEST_EFFORT_MODE);
  ASSERT_TRUE(reachedTargets(router.search).empty()) << "the search from outside is cut short";

  {
    // The braces end the life of this search before the states of the groups are checked below.
    two_ended_search_t search(router.search, *outside.group, HIGHEST_EFFORT_MODE);
    search.explore();
    const found_route_t found = traceFromSource(router.search, search);
    ASSERT_EQ(found.result, route_result_t::withConflicts);
    EXPECT_EQ(found.source->item, &outside);
    EXPECT_EQ(found.target->item, &inside);
    // The path is listed from the target back to the source, so its last edge starts at the outer
    // pad and its first one ends at the inner.
    EXPECT_EQ(found.path.back().edge.start, outside.position);
    EXPECT_EQ(found.path.front().edge.end, inside.position);
  }
  // The search works from both ends, yet the groups must come out of it in the roles they had
  // before.
  EXPECT_EQ(outside.group->state, group_state_t::source);
  EXPECT_EQ(inside.group->state, group_state_t::pending);
}

TEST_F(Completion, NoLongSearchIsMadeForAPinThatIsShutIn) {
  net_t& a = board.net("A");
  pad_item_t& outside = board.pad(a, {0, 12000});
  board.pad(a, {0, 0});
  for (const box_t& wall : {box_t{{-500, -500}, {-400, 500}}, box_t{{400, -500}, {500, 500}},
                            box_t{{-500, -500}, {500, -400}}, box_t{{-500, 400}, {500, 500}}})
    board.keepOut(wall);
  for (coord_t x = -25000; x < 35000; x += 1000)
    for (coord_t y = 14000 + x / 100; y < 35000; y += 1000) board.keepOut({{x, y}, {x + 300, y + 300}});
  finish();
  for (const bool ordered : {false, true}) {
    a.ordered = ordered;
    board.start(a);
    board.routeFrom(outside);
    ASSERT_TRUE(collectTargets(router.search));
    // Work is a running total over both turns, so only the difference tells what this search took.
    const int64_t before = router.search.work;
    // The walls leave the inner pin a room of 800 by 800. Once that is used up there can be no
    // way, and the large field outside need not be searched to the end.
    EXPECT_EQ(two_ended_search_t(router.search, *outside.group, HIGHEST_EFFORT_MODE).explore(),
              route_result_t::exhausted);
    EXPECT_LT(router.search.work - before, 1500) << ordered;
    EXPECT_EQ(outside.group->state, group_state_t::source);
  }
}

// However light a plane is.
TEST(Planes, AreNoPlaceToBeginWhileThereIsAnother) {
  routed_board_t board{"XPY"};
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.area(item_kind_t::power_plane, net, {{6000, 6000}, {6001, 6001}}, spanOf(2, 2));
  board.finish();
  board.start(net);
  board.router.pass.passNumber = 1;
  ASSERT_EQ(net.connections.size(), 1u);
  for (group_t* group = net.groups; group; group = group->next)
    group->weight = group->root->kind == item_kind_t::power_plane ? 1 : 2;
  const group_t* source = pickSourceGroup(board.router, net);
  ASSERT_TRUE(source);
  EXPECT_EQ(source->root->kind, item_kind_t::pad);
}

// The way to the plane is long to find, and from the plane's only pin there is none.
TEST(Planes, AreReachedAlthoughTheirPinsAreClosedIn) {
  routed_board_t board{"XPY"};
  // The via target takes a pointer to a definition that can be changed, but roundPad returns a
  // constant one.
  auto& via = const_cast<pad_definition_t&>(board.roundPad(100));
  net_t& net = board.net("A");
  // Calls the base fixture's pad to give the pin a span of the first layer only. It has no copper
  // on the plane's layer and needs a via to get there.
  pad_item_t& pin = board.router_fixture_t::pad(net, {-25000, 0}, spanOf(1, 1));
  board.area(item_kind_t::power_plane, net, {{25000, -20000}, {38000, 20000}}, spanOf(2, 2));
  net.record->via.target = &via;
  board.pad(net, {35000, 0});
  for (const box_t& wall : {box_t{{34000, -1000}, {34100, 1000}},
                            {{35900, -1000}, {36000, 1000}},
                            {{34000, -1000}, {36000, -900}},
                            {{34000, 900}, {36000, 1000}}})
    board.keepOut(wall);
  for (coord_t x = -23000; x < 22000; x += 1500)
    for (coord_t y = -25000 + x / 10; y < 35000; y += 1500) board.keepOut({{x, y}, {x + 300, y + 900}});
  // Leaves a way to the plane only past its upper end at y 20000, which makes the search from the
  // pin a long one.
  board.keepOut({{23000, -30000}, {23100, 20000}});
  board.finish();
  // The pad at (35000, 0) lies within the plane and is joined to it already, so only the far pin
  // is open.
  ASSERT_EQ(net.connections.size(), 1u);
  board.start(net);
  board.routeFrom(pin);
  ASSERT_TRUE(collectTargets(board.router.search));
  // The walls shut in the plane's pin, so a search from that end would give up early. That must
  // not be taken as proof that the plane itself is out of reach.
  EXPECT_EQ(searchRoute(board.router.search, *pin.group, HIGHEST_EFFORT_MODE).result, route_result_t::routed);
}

}  // namespace
}  // namespace kavit
