/*
 * Routes connections on small boards and checks what is left on them: the result code, the number
 * and kind of items, their length, and whether the connection is still open. The first tests build
 * their boards in code: pads and obstacles are placed, finish() ends the set-up, and start() and
 * routeFrom() prepare the search before routeConnection() works on the source's group. The later
 * tests write a design as text into a scratch directory, load it into a loaded_board_t and let
 * autoRouteSelected() route the nets chosen by name. Where a length is compared exactly, it proves
 * a way without detours.
 */
#include "router/path/route_connection.h"

#include <gtest/gtest.h>
#include <optional>

#include "design/records/load_design.h"
#include "router/path/short_link.h"
#include "router/search/node_store.h"
#include "support/scratch_directory.h"

#include "routed_board.h"

namespace kavit {
namespace {

// The references below are taken from board while the fixture is built, so board has to stay the
// first member. Both nets share one via pad, and the angle of 90 asks for tracks parallel to the
// axes.
struct RouteConnection : testing::Test {
  routed_board_t board;
  design_t& design = board.design;
  net_t &net = board.net("A"), &other = board.net("B");
  std::vector<item_t*> items;

  RouteConnection() {
    net.record->via.target = other.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100));
    design.options.angle = 90;
  }
  // Points the search at the net and then at the source before routing; the source's group is read
  // only after that. The items of the new route go into the fixture's own vector, which the tests
  // inspect afterwards.
  route_result_t route(pad_item_t& source, int mode = 22) {
    board.start(net);
    board.routeFrom(source);
    return routeConnection(board.router.search, *source.group, mode, items);
  }
  // A frame of copper around the origin on a layer.
  void wallIn(int layer) {
    // Four boxes 100 wide close a ring between 800 and 900 from the origin. They forbid tracks on
    // this one layer, so a pad in the middle can still be left on another.
    for (const box_t& wall : {box_t{{-900, 800}, {900, 900}}, box_t{{-900, -900}, {900, -800}},
                              box_t{{-900, -800}, {-800, 800}}, box_t{{800, -800}, {900, 800}}})
      board.area(item_kind_t::no_track_area, *design.unassignedNet, wall, spanOf(layer, layer));
  }
};

TEST_F(RouteConnection, JoinsPadsWithTheFewestTracks) {
  pad_item_t& source = board.pad(net, {0, 0});
  board.pad(net, {6000, 0});
  pad_item_t& far = board.pad(net, {6030, 5020});
  board.finish();
  EXPECT_EQ(route(source), route_result_t::routed);
  EXPECT_EQ(items.size(), 1u);
  EXPECT_EQ(route(far), route_result_t::routed);
  // The last pad is 30 in x and 5020 in y away from the one at (6000, 0). With right angles that
  // may take a second track, so up to two are accepted.
  EXPECT_LE(items.size(), 2u);
  EXPECT_EQ(board.whatIsWrong(net), "");
  // The depth is back at 0, so each deferral begun while routing has also been ended.
  EXPECT_EQ(design.deferDepth, 0);
}

TEST(PinsInAColumnOfAnXLayer, AreJoinedOverAnotherLayer) {
  for (const coord_t x : {0, 30}) {
    routed_board_t board;
    // Both pins lie on layer 1 alone, in a column across its direction. With this setting the way
    // over the other layer, one via down and one up, has to win over 9000 straight along the
    // column.
    board.router.settings.wrongWay = 10;
    net_t& net = board.net("A");
    net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100));
    for (const coord_t y : {0, 9000})
      board.router_fixture_t::pad(net, {x, y}, spanOf(1, 1)).sides = ALL_SIDES;
    board.finish();
    board.selectAll();
    autoRouteSelected(board.router);
    EXPECT_EQ(board.whatIsWrong(net), "");
    EXPECT_EQ(netRouteStats(board.design, net).vias, 2) << x;
  }
}

// The search knows better what others cost.
TEST(StraightLinks, AreShortUnlessTheyRunAlongTheirLayer) {
  // A way of 40000 stands in for what the search would have found; findLinkInsteadOf() weighs the
  // direct link against it.
  path_t wayRound(1);
  wayRound.front().edge = lineSegment({0, 0}, {40000, 0});
  // The slanted links are 1000 and 1500 long, from 600 and 800 and from 900 and 1200, and only the
  // shorter one replaces the way round. Across the X layer 900 passes and 1200 does not, while
  // along it 9000 is still accepted. A link beside the grid is expected only for the straight
  // lines that pass.
  struct {
    point_t from, to;
    bool besideGrid, insteadOfWay;
  } const cases[] = {{{0, 0}, {600, 800}, false, true},
                     {{0, 0}, {900, 1200}, false, false},
                     {{30, 0}, {30, 900}, true, true},
                     {{30, 0}, {30, 1200}, false, false},
                     {{0, 30}, {9000, 30}, true, true}};
  for (const auto& [from, to, besideGrid, insteadOfWay] : cases) {
    routed_board_t board("X");
    board.options.angle = 0;
    net_t& net = board.net("A");
    pad_item_t& source = board.pad(net, from);
    board.pad(net, to);
    board.finish();
    board.start(net);
    board.routeFrom(source);
    search_t& search = board.router.search;
    EXPECT_EQ(findLinkBesideGrid(search, *source.group).has_value(), besideGrid) << to.x << ' ' << to.y;
    EXPECT_EQ(findLinkInsteadOf(search, *source.group, wayRound).has_value(), insteadOfWay)
        << to.x << ' ' << to.y;
    EXPECT_TRUE(findLongLink(search, *source.group)) << "for what would stay open";
  }
}

// A pin below waits for its track, but the pad itself has taken that room.
TEST_F(RouteConnection, JoinsPadsThatFaceEachOtherWithoutALoop) {
  design.rules.trackGrid = 50;
  pad_item_t& source = board.pad(net, {20, 1});
  board.pad(net, {411, -54});
  for (const coord_t y : {-577, -3000}) board.pad(other, {132, y});
  board.finish();
  EXPECT_EQ(route(source), route_result_t::routed);
  double length = 0;
  for (const item_t* item : items) length += itemLength(*item);
  // The pads are 391 apart in x and 55 in y, and 391 + 55 = 446 is the least that right-angled
  // tracks need. A single step back would make the sum larger.
  EXPECT_EQ(length, 446);
}

TEST_F(RouteConnection, ChangesLayersWhereItMust) {
  pad_item_t& source = board.pad(net, {0, 0});
  // The cast reaches the pad() of the base class, which takes the layers, so that the target lies
  // on layer 1 alone.
  pad_item_t& target = static_cast<router_fixture_t&>(board).pad(net, {6000, 0}, {1, 1});
  target.sides = ALL_SIDES;
  wallIn(1);
  board.finish();
  EXPECT_EQ(route(source), route_result_t::routed);
  // The frame closes layer 1 around the source, so the way crosses it on layer 2 and needs one via
  // to come back to the target's layer: a track, the via and another track.
  EXPECT_EQ(std::ranges::count_if(items, [](const item_t* item) { return item->kind == item_kind_t::via; }),
            1);
  EXPECT_EQ(items.size(), 3u);
  EXPECT_EQ(board.whatIsWrong(net), "");
}

// Pins that wait for their tracks are in the way of a via beside the pad, but not of one a little farther on.
TEST(RouteToPlane, PlacesItsViaNear) {
  routed_board_t board("XPX");
  net_t &net = board.net("A"), &other = board.net("B");
  net.record->via.target = const_cast<pad_definition_t*>(&board.roundPad(100));
  pad_item_t& source = static_cast<router_fixture_t&>(board).pad(net, {0, 0}, {1, 1});
  source.sides = ALL_SIDES;
  // The five pads shut the source in from above, below and the left, which leaves the right side
  // for the way to a via. The plane on layer 2 belongs to the net itself, so a via that reaches it
  // completes the connection.
  for (const point_t at : {point_t{0, 500}, {0, -500}, {-500, 500}, {-500, -500}, {-500, 0}})
    board.pad(other, at);
  board.area(item_kind_t::power_plane, net, {{-20000, -20000}, {20000, 20000}}, spanOf(2, 2));
  board.finish();
  board.start(net);
  board.routeFrom(source);
  std::vector<item_t*> items;
  ASSERT_EQ(routeConnection(board.router.search, *source.group, 22, items), route_result_t::routed);
  for (const item_t* item : items) {
    if (item->kind != item_kind_t::via) continue;
    EXPECT_LT(pointDistance(asPad(*item).position, source.position), 3000);
    // The first via decides, and the test ends here. Coming out of the loop means that the route
    // has none, which counts as a failure.
    return;
  }
  ADD_FAILURE() << "no via";
}

TEST_F(RouteConnection, EndsOnTracksOfTheNet) {
  pad_item_t& source = board.pad(net, {3000, 3000});
  pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {6000, 0});
  // The track runs along y = 0 and the source stands 3000 above its middle. One straight track can
  // end there, while both pads are another 3000 to the side.
  board.track(net, left.position, right.position);
  board.finish();
  EXPECT_EQ(route(source), route_result_t::routed);
  EXPECT_EQ(items.size(), 1u) << "straight down";
  EXPECT_EQ(board.whatIsWrong(net), "");
}

TEST_F(RouteConnection, TellsWhyItFailed) {
  pad_item_t& alone = board.pad(other, {0, 5000});
  pad_item_t& source = board.pad(net, {0, 0});
  board.pad(net, {6000, 0});
  wallIn(1);
  wallIn(2);
  board.finish();
  // Nothing leads out of the frame on either layer. The board is the same for both calls, so the
  // different results come from the mode alone.
  EXPECT_EQ(route(source, 22), route_result_t::exhausted);
  EXPECT_EQ(route(source, 17), route_result_t::retry);
  // The search was last started for the first net and has to be started anew for this one. The net
  // has a single pad, so there is nothing to route to.
  board.start(other);
  board.routeFrom(alone);
  EXPECT_EQ(routeConnection(board.router.search, *alone.group, 22, items), route_result_t::givenUp)
      << "no target";
  EXPECT_TRUE(items.empty());
}

// The way leads over a track of another net.
TEST_F(RouteConnection, ConflictsStayOnlyWhereTheyAreAllowed) {
  pad_item_t& source = board.pad(net, {0, 0});
  board.pad(net, {6000, 0});
  pad_item_t &below = board.pad(other, {3000, -9000}), &above = board.pad(other, {3000, 9000});
  // The foreign tracks cross the way on both layers from y = -9000 to 9000. The keep-outs just
  // beyond their ends close the way round, so the route has to cross one of them.
  for (const int layer : {1, 2}) board.track(other, below.position, above.position, layer);
  board.keepOut({{-30000, 9100}, {40000, 9200}});
  board.keepOut({{-30000, -9200}, {40000, -9100}});
  board.finish();
  const size_t onBoard = design.store.count();
  EXPECT_NE(route(source), route_result_t::routed);
  // A failed attempt leaves no items behind and the connection stays open, so the second attempt
  // below starts from the same board.
  EXPECT_EQ(design.store.count(), onBoard);
  EXPECT_EQ(net.connections.size(), 1u);

  design.options.errors = true;
  // With errors allowed the crossing stays on the board and the connection counts as made. The net
  // that was crossed gains priority.
  EXPECT_EQ(route(source), route_result_t::withConflicts);
  EXPECT_TRUE(net.connections.empty());
  EXPECT_GT(other.priority, 0);
}

// Another net leaves too little room between its track and a wall.
TEST_F(RouteConnection, OthersMoveOnlyWherePushingIsAllowed) {
  pad_item_t& source = board.pad(net, {0, 0});
  board.pad(net, {6000, 0});
  // The keep-out ends at y = -100 and the middle of the foreign track is at 150, with the pads at
  // y = 0 between them. Both layers look the same, so changing layers does not help.
  for (const int layer : {1, 2}) board.track(other, {-20000, 150}, {30000, 150}, layer);
  board.keepOut({{-30000, -9000}, {40000, -100}});
  board.finish();
  const auto before = board.tracksOf(other);
  design.options.errors = true;
  // Errors are allowed here but pushing is not, so the route accepts the conflict and the tracks
  // of the other net have to stay exactly where they were.
  EXPECT_EQ(route(source), route_result_t::withConflicts);
  EXPECT_EQ(board.tracksOf(other), before);
}

// The design "board.rif" of a folder, with a router of its own.
struct loaded_board_t {
  design_t design;
  // Both are optional because they are built from the design, which has to be loaded first. They
  // are declared after it and so are destroyed before it.
  std::optional<push_engine_t> push;
  std::optional<router_t> router;

  explicit loaded_board_t(const scratch_directory_t& scratch) {
    setUpRouter(design, scratch.file("board.rif"));
    // The argument is evaluated first: push.emplace() builds the engine and returns a reference to
    // it, which the router then receives. The tables are set up last because they need the
    // finished router.
    router.emplace(design, push.emplace(design));
    setUpRouterTables(*router);
  }
  // The body of a destructor runs before the members are destroyed, so the design and its router
  // still exist during the tear-down.
  ~loaded_board_t() { routerTearDown(design); }

  // Takes the name of a net, or "*" for all of them. It returns nothing; the tests read the
  // outcome from the design.
  void route(const char* nets) {
    selectNets(design, nets);
    autoRouteSelected(*router);
  }
};

// Adds up the tracks and leaves vias out, so a change of layer adds no length. The name has to
// belong to a net of the design, since the result of findNet() is used directly.
double lengthOf(const design_t& design, const char* net) {
  double length = 0;
  for (const item_t* item : itemsOf(*findNet(design, net)))
    if (isTrack(item->kind)) length += itemLength(*item);
  return length;
}

// A way along obstacles may turn as often as it likes, and the part beside the pads offers many other lines.
TEST(RouteAlongObstacles, RunsStraightBetweenPadsAboveEachOther) {
  const std::string pad =
      " 1 1 4 -270 -430 270 -430 0 270 -430 270 430 0 270 430 -270 430 0 -270 430 -270 -430 0 ";
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 6 .btp 0 0 0 0 P 50 50 .rol 1 X 2 Y .spc T-P 100 T-V 100 T-T 100 T-C 100
      T-R 100 V-P 100 V-V 100 V-C 100 V-R 100 P-P 100 P-C 100 P-R 100
      .boa 4 -5000 -5000 5000 -5000 0 5000 -5000 5000 5000 0 5000 5000 -5000 5000 0 -5000 5000 -5000 -5000 0
      .net "A" U S 60 V "" .net "B" U S 100 V "" .pad "P" 0)" +
                                 pad + R"(S
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
      .com "A1" "T" "a" 50 50 0 0 .com "A2" "T" "a" 50 1100 0 0 .com "B1" "T" "a" 1204 336 0 0
      .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 .eof)");
  loaded_board_t board(scratch);
  board.design.options.contour = true;
  // Both pads stand at x = 50, 1050 apart in y, and their outlines reach 430 up and down, so 190
  // remain between them. One track straight up is enough; a second would mean a needless turn.
  board.route("A");
  const std::vector<item_t*> items = itemsOf(*findNet(board.design, "A"));
  EXPECT_EQ(std::ranges::count_if(items, [](const item_t* item) { return isTrack(item->kind); }), 1);
}

// The tracks run on the other layer. Pins of the next net wait beside both vias, and the board's edge is far.
TEST(RouteOnTheOtherLayer, GoesAroundWaitingPinsWithoutALongLoop) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 6 .btp 0 0 0 0 P 12700 12700 .rol 1 Y 2 X
      .spc T-P 12700 T-V 12700 T-T 12700 T-C 12700 T-R 12700 V-P 12700 V-V 12700 V-C 12700 V-R 12700
      P-P 12700 P-C 12700 P-R 12700 .boa 4 0 0 4000000 0 0 4000000 0 4000000 4000000 0
      4000000 4000000 0 4000000 0 0 4000000 0 0 0
      .net "A" U S 20000 V "V" .net "B" U S 20000 V "V" .net "C" U S 20000 V "V"
      .pad "P" 0 1 1 6 -30000 -30000 30000 -30000 0 30000 -30000 30000 0 0 30000 0 0 0 0 0 0 0 30000 0
      0 30000 -30000 30000 0 -30000 30000 -30000 -30000 0 S .pad "V" 10000 1 2 1 -25000 0 25000 0 32766 S
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
      .com "A1" "T" "a" 1132800 1007443 0 0 .com "A2" "T" "a" 2271988 1007443 0 0
      .com "B1" "T" "a" 1132800 1133528 0 0 .com "B2" "T" "a" 2271988 1133528 0 0
      .com "C1" "T" "a" 1132800 1259613 0 0 .com "C2" "T" "a" 2271988 1259613 0 0
      .con "A" "A1" 1 "A2" 1 .con "B" "B1" 1 "B2" 1 .con "C" "C1" 1 "C2" 1 .eof)");
  loaded_board_t board(scratch);
  board.route("*");
  double length = 0;
  for (const char* name : {"A", "B", "C"}) length += lengthOf(board.design, name);
  // The pads of each pair are 1139188 apart, and the upper bound lets the three nets together be
  // 30 percent longer. Two nets at that rate would reach about 2962000, which is below the lower
  // bound of 3300000, so a net left open does not go unnoticed.
  EXPECT_GT(length, 3 * 1100000);
  EXPECT_LT(length, 3 * 1.3 * 1139188);
}

// Beside the edge the free space is a row of narrow strips, which follow the layer's direction.
TEST(RouteOnARoundBoard, RunsStraightBetweenPadsThatFaceEachOther) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 1 5000 .rol 1 Y .spc T-P 15000 T-V 15000 T-T 15000
      T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 15000 P-C 15000 P-R 15000
      .boa 1 -3800000 0 3800000 0 32766 .net "A" U S 10000 V ""
      .pad "P" 0 1 1 1 -40000 0 40000 0 32766 S .sym "S" 2 "a" 0 0 330000 0
      .pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0 .com "U1" "T" "a" -1450000 820000 0 0
      .con "A" "U1" 1 "U1" 2 .eof)");
  loaded_board_t board(scratch);
  board.route("A");
  // The two pins are 330000 apart in x at the same height, although the only layer runs in y. The
  // exact length rules out a step to the side.
  EXPECT_EQ(lengthOf(board.design, "A"), 330000);
}

// The small pad lies lower than the middle of the tall one.
TEST(RouteBetweenPadsOfOtherSizes, TurnsWithinOneOfThem) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 100 100 .rol 1 U .spc T-P 100 T-V 100 T-T 100 T-C 100
      T-R 100 V-P 100 V-V 100 V-C 100 V-R 100 P-P 100 P-C 100 P-R 100 .net "A" U S 100 V ""
      .pad "S" 0 1 1 1 -200 0 200 0 32766 S .pad "T" 0 1 1 1 -600 0 600 0 32766 S
      .sym "S" 2 "a" 0 0 4000 400 .pak "K" "S" 2 "a" "S" 15 "T" 15 .par "T" "K" 0 .com "U1" "T" "a" 0 0 0 0
      .con "A" "U1" 1 "U1" 2 .eof)");
  loaded_board_t board(scratch);
  board.design.options.contour = true;
  board.route("A");
  for (const item_t* item : itemsOf(*findNet(board.design, "A"))) {
    if (!isTrack(item->kind)) continue;
    const auto [start, end] = itemEndPoints(*item);
    // The pins are at (0, 0) and (4000, 400). The step of 400 may be made only at x = 4000, the
    // centre of the larger pad, which reaches 600 from there and so covers it. The other tracks
    // have to be level.
    EXPECT_TRUE(start.y == end.y || (start.x == 4000 && end.x == 4000)) << start.x << ' ' << end.x;
  }
}

// Pins beside the way wait for their tracks. It leaves them room, and no more than that.
TEST(RouteAlongARow, KeepsNearThePins) {
  const scratch_directory_t scratch;
  std::string nets, places, pads, joined;
  // Pin n stands at 1270 * n in both parts and is joined to its namesake, so N4 runs from 5080 to
  // 12160 + 5080 = 17240. Pins 5 to 8 of U1 and 1 to 3 of U2 lie on that line, which forces the
  // track to leave the row.
  for (int pin = 1; pin <= 8; ++pin) {
    const std::string number = std::to_string(pin), net = " \"N" + number + '"';
    nets += " .net" + net + " U S 200 V \"\"";
    places += ' ' + std::to_string(1270 * pin) + " 0";
    pads += " \"P\" 15";
    joined += " .con" + net + " \"U1\" " + number + " \"U2\" " + number;
  }
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 1 50 .rol 1 Y .spc T-P 200 T-V 200 T-T 200 T-C 200
      T-R 200 V-P 200 V-V 200 V-C 200 V-R 200 P-P 200 P-C 200 P-R 200
      .boa 4 -5000 -18000 35000 -18000 0 35000 -18000 35000 18000 0 35000 18000 -5000 18000 0
      -5000 18000 -5000 -18000 0 )" +
                                 nets + R"(
      .pad "P" 0 1 1 1 -300 0 300 0 32766 S .sym "S" 8 "a" )" +
                                 places + R"( .pak "K" "S" 8 "a")" + pads + R"(
      .par "T" "K" 0 .com "U1" "T" "a" 0 0 0 0 .com "U2" "T" "a" 12160 0 0 0)" +
                                 joined + " .eof");
  // Routing changes the design, so each setting gets a freshly loaded board. The way round the
  // pins has to be longer than the 12160 between them, but shorter than 18240.
  for (const bool reroute : {false, true}) {
    loaded_board_t board(scratch);
    board.design.options.reroute = reroute;
    board.route("N4");
    EXPECT_GT(lengthOf(board.design, "N4"), 12160);
    EXPECT_LT(lengthOf(board.design, "N4"), 1.5 * 12160);
  }
}

// Three vias have to follow each other in a narrow strip, none on top of another.
TEST(RouteInSteps, PutsItsViasSideBySide) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 B A 1 2 2 3 3 4 N 1 50 .rol 1 X 2 Y 3 X 4 Y .spc T-P 100
      T-V 100 T-T 100 T-C 100 T-R 100 V-P 100 V-V 100 V-C 100 V-R 100 P-P 100 P-C 100 P-R 100
      .boa 4 -5000 -420 20000 -420 0 20000 -420 20000 420 0 20000 420 -5000 420 0 -5000 420 -5000 -420 0
      .net "A" U S 100 V "V" .pad "V" 100 1 4 1 -100 0 100 0 32766 S
      .pad "P" 0 1 1 1 -50 0 50 0 32766 S .pad "Q" 0 4 4 1 -50 0 50 0 32766 S
      .sym "S" 2 "a" 0 0 2794 -84 .pak "K" "S" 2 "a" "P" 15 "Q" 15 .par "T" "K" 0
      .com "U1" "T" "a" 0 0 0 0 .con "A" "U1" 1 "U1" 2 .eof)");
  loaded_board_t board(scratch);
  board.route("A");
  EXPECT_TRUE(findNet(board.design, "A")->connections.empty());
  // Each via joins two neighbouring layers, and the pins lie on layers 1 and 4. They are 2794
  // apart in x and 84 in y, 2878 at right angles, so the bound leaves 1122 for setting the three
  // vias beside each other.
  EXPECT_LT(lengthOf(board.design, "A"), 4000);
}

// The search first comes in from below. On its way there it takes a narrow strip between the pads, which cuts
// the space above them in two.
TEST(RouteBetweenRowsOfPads, TakesTheShortWay) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 1 5000 .rol 1 Y .spc T-P 12500 T-V 12500 T-T 12500
      T-C 12500 T-R 12500 V-P 12500 V-V 12500 V-C 12500 V-R 12500 P-P 12500 P-C 12500 P-R 12500
      .net "A" U S 12500 V "" .net "B" U S 12500 V "" .pad "P" 0 1 1 4 -20000 -70000 20000 -70000 0
      20000 -70000 20000 70000 0 20000 70000 -20000 70000 0 -20000 70000 -20000 -70000 0 S
      .sym "S" 6 "a" 80000 400000 -220000 1400000 0 400000 -300000 1400000 0 0 20000 1400000
      .pak "K" "S" 6 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 .par "T" "K" 0
      .com "U" "T" "a" -360000 -200000 0 0 .con "A" "U" 1 "U" 2 .con "B" "U" 3 "U" 4 .eof)");
  loaded_board_t board(scratch);
  board.route("A");
  double length = 0;
  for (const item_t* item : itemsOf(*findNet(board.design, "A")))
    if (isTrack(item->kind)) length += itemLength(*item);
  // Pins 1 and 2 are 300000 apart in x and 1000000 in y. The sum is the shortest right-angled way,
  // so a loop around the pads shows at once.
  EXPECT_EQ(length, 1300000);
}

// Judges only whether a connection is left open, not how the route looks. The design in the
// directory has to call its net "A".
void expectNetIsCompleted(const scratch_directory_t& scratch) {
  loaded_board_t board(scratch);
  board.route("A");
  EXPECT_TRUE(findNet(board.design, "A")->connections.empty());
}

// The only via site beside the middle ball is the point between four of them, where it just has room beside
// the round ends of tracks that lead away from the ball's neighbours.
TEST(BallAmongOthers, IsLeftThroughAViaBesideTheEndsOfTracks) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 1 5000 .rol 1 X 2 Y .spc T-P 15000 T-V 15000 T-T 15000
      T-C 15000 T-R 15000 V-P 15000 V-V 15000 V-C 15000 V-R 15000 P-P 15000 P-C 15000 P-R 15000
      .net "A" U S 15000 V "V" .net "B" U S 15000 V "V" .net "C" U S 15000 V "V"
      .pad "V" 20000 1 2 1 -20000 0 20000 0 32766 S 1 2 1 -20000 0 20000 0 32766
      .pad "P" 0 1 1 1 -20000 0 20000 0 32766 S
      .sym "S" 10 "a" 0 0 0 -80000 0 80000 -80000 -80000 80000 -80000 -80000 0 80000 0 -80000 80000 80000 80000
      300000 -500000 .pak "K" "S" 10 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15
      .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 10 .con "B" "U" 2 .con "C" "U" 3
      .rou "B" 1 15000 U 0 -80000 0 -300000 .rou "C" 1 15000 U 0 80000 0 300000 .eof)");
  // Neighbouring balls leave 40000 between them, but a track of 15000 with 15000 on each side
  // takes 45000. The point between four balls is about 56568 from their centres; less 20000 each
  // for ball and via, that leaves 16568, just above the 15000 required.
  expectNetIsCompleted(scratch);
}

// No track fits straight out between the balls, and the way across ends right beside its target.
TEST(BallAmongOthers, IsJoinedToTheNextOneAcrossTheCorner) {
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 1 2500 .rol 1 X 2 Y .spc T-P 10000 T-V 10000 T-T 10000
      T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C 10000 P-R 10000
      .net "A" U S 10000 V "P" .pad "P" 20000 1 2 1 -22000 0 22000 0 32766 S 1 2 1 -22000 0 22000 0 32766
      .sym "S" 9 "a" 0 0 63500 63500 63500 0 0 63500 -63500 0 0 -63500 -63500 63500 63500 -63500 -63500 -63500
      .pak "K" "S" 9 "a" "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15 "P" 15
      .par "T" "K" 0 .com "U" "T" "a" 1063500 1063500 0 0 .con "A" "U" 1 "U" 2 .eof)");
  // Balls next to each other leave 63500 - 44000 = 19500, too little for the 30000 that a track
  // and its spacing take. On the diagonal the balls beside the way are about 44901 from its
  // middle, which is enough.
  expectNetIsCompleted(scratch);
}

// Vias into planes cost nothing, but those that end before one are no way round the next ball.
TEST(BallAmongOthers, TakesOneViaIntoAPlaneBelowBlindOnes) {
  std::string places, balls;
  for (const char* x : {"0", "80000", "160000", "240000"})
    for (const char* y : {" 0 ", " 80000 ", " 160000 ", " 240000 "})
      places += x + std::string(y), balls += "\"P\" 15 ";
  // Both strings grew in the same step above, so there are 16 places and 16 pads, as the text
  // below states. Pin 14 is the second in the last column, at (240000, 80000) of the symbol.
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 B A 1 2 1 4 N 100 1000 .rol 1 Y 2 X 3 P 4 Y .spc T-P 10000
      T-V 10000 T-T 10000 T-C 10000 T-R 10000 V-P 10000 V-V 10000 V-C 10000 V-R 10000 P-P 10000 P-C 10000
      P-R 10000 .net "A" U P 10000 V "V" VE 1 2 "B"
      .pop "A" 3 4 -900000 -900000 900000 -900000 0 900000 -900000 900000 900000 0 900000 900000 -900000 900000
      0 -900000 900000 -900000 -900000 0
      .pad "V" 20000 1 4 1 -20000 0 20000 0 32766 S 1 4 1 -20000 0 20000 0 32766
      .pad "B" 10000 1 2 1 -16000 0 16000 0 32766 S 1 2 1 -16000 0 16000 0 32766
      .pad "P" 0 1 1 1 -20000 0 20000 0 32766 S 4 4 1 -20000 0 20000 0 32766
      .sym "S" 16 "a" )" + places +
                                 ".pak \"K\" \"S\" 16 \"a\" " + balls +
                                 R"(.par "T" "K" 0 .com "U" "T" "a" 0 0 180 0 .con "A" "U" 14 .eof)");
  loaded_board_t board(scratch);
  board.route("A");
  // The plane is on layer 3 and the pad "B" reaches down to layer 2 only, so a single via can
  // complete the net only if it is a "V".
  EXPECT_EQ(netRouteStats(board.design, *findNet(board.design, "A")).vias, 1);
}

// What is left of an edited board: a search finds no free space between such a track and the pad.
TEST(HalfFinishedRouting, IsJoinedWhereItEndsBesideAPad) {
  const std::string pad =
      " 4 -3000 -2000 3000 -2000 0 3000 -2000 3000 2000 0 3000 2000 -3000 2000 0 "
      "-3000 2000 -3000 -2000 0 ";
  const scratch_directory_t scratch;
  scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 P 250 500 .rol 2 U 1 X .spc P-R 2000 P-C 2000 P-P 2000
      V-R 2000 V-C 2000 V-V 2000 V-P 2000 T-R 2000 T-C 2000 T-T 2000 T-V 2000 T-P 2000
      .boa 4 0 0 400000 0 0 400000 0 400000 200000 0 400000 200000 0 200000 0 0 200000 0 0 0
      .net "A" U S 1500 V "" .pad "P" 0 1 1)" +
                                 pad + "S 2 2" + pad + R"(
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 3 .par "T" "K" 1
      .com "A1" "T" "a" 70000 173500 180 0 .com "A2" "T" "a" 110000 173500 0 0
      .con "A" "A1" 1 "A2" 1 .rou "A" 1 1500 U 70001 173501 86501 173501 .eof)");
  // The track already on the board starts one unit off the centre of A1 and ends at 86501, which
  // is 20499 short of the pad of A2 at 107000. That last piece is what remains to be routed.
  expectNetIsCompleted(scratch);
}

// No rectangle of free space fits between such pads.
TEST(PadsAmongOthers, AreJoinedWhereOnlyASlantedTrackFits) {
  struct case_t {
    // The text in places begins with the number of pins as one digit and a space. substr(0, 2)
    // below copies just that into the package, so a count of two digits would be cut; pads has to
    // list as many entries.
    std::string width, places, pads, board;
  };
  const case_t cases[] = {
      {"25400", "4 \"a\" 0 0 40000 40000 80000 0 0 80000", "\"B\" 15 \"B\" 15 \"B\" 15 \"B\" 15",
       "4 -30000 -30000 110000 -30000 0 110000 -30000 110000 110000 0 110000 110000 -30000 110000 0 "
       "-30000 110000 -30000 -30000 0"},
      // Past the end of a row first.
      {"15450", "5 \"a\" 0 0 -65000 105000 25000 105000 -40000 0 40000 0",
       "\"P\" 15 \"C\" 15 \"C\" 15 \"P\" 15 \"P\" 15",
       "4 -110000 -40000 66000 -40000 0 66000 -40000 66000 140000 0 66000 140000 -110000 140000 0 "
       "-110000 140000 -110000 -40000 0"}};
  for (const case_t& board : cases) {
    const scratch_directory_t scratch;
    scratch.write("board.rif", R"(.rif 5 .btp 0 0 0 0 5000 5000 .rol 1 U .spc T-P 12700 T-V 12700 T-T 12700
        T-C 12700 T-R 12700 V-P 12700 V-V 12700 V-C 12700 V-R 12700 P-P 100 P-C 100 P-R 100 .boa )" +
                                   board.board + " .net \"A\" U S " + board.width + R"( V ""
        .pad "B" 0 1 1 1 -15240 0 15240 0 32766 S .pad "C" 0 1 1 1 -30000 0 30000 0 32766 S
        .pad "P" 0 1 1 4 -10000 -36250 10000 -36250 0 10000 -36250 10000 36250 0 10000 36250 -10000 36250 0
        -10000 36250 -10000 -36250 0 S .sym "S" )" +
                                   board.places + " .pak \"K\" \"S\" " + board.places.substr(0, 2) +
                                   "\"a\" " + board.pads +
                                   R"( .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 .eof)");
    // The helper reports failures at its own line, so the trace is what tells the cases apart.
    SCOPED_TRACE(board.places);
    expectNetIsCompleted(scratch);
  }
}

// Between four balls there is room for a via, but for no track along the board.
TEST(PadsAmongOthers, AreReachedThroughViasBetweenBalls) {
  // The two centres come first, which makes them pins 1 and 2, the ones that net A joins. The
  // loops skip the centres and add eight balls around each: 2 + 2 * 8 = 18, the count used below.
  std::string places = "0 0 560000 0";
  for (const int centre : {0, 560000})
    for (const int x : {-80000, 0, 80000})
      for (const int y : {-80000, 0, 80000})
        if (x != 0 || y != 0) places += " " + std::to_string(centre + x) + " " + std::to_string(y);
  std::string pads;
  for (int pin = 0; pin < 18; ++pin) pads += " \"B\" 15";
  const scratch_directory_t scratch;
  scratch.write("board.rif",
                R"(.rif 5 .btp 0 0 0 0 P 5000 5000 .rol 1 U 2 U .spc T-P 12700 T-V 12700 T-T 12700
      T-C 12700 T-R 12700 V-P 12700 V-V 12700 V-C 12700 V-R 12700 P-P 100 P-C 100 P-R 100
      .boa 4 -200000 -200000 800000 -200000 0 800000 -200000 800000 200000 0 800000 200000 -200000 200000 0
      -200000 200000 -200000 -200000 0 .net "A" U S 25400 V "V"
      .pad "V" 10000 1 2 1 -20320 0 20320 0 32766 S .pad "B" 0 1 1 1 -15240 0 15240 0 32766 S
      .sym "S" 18 "a" )" +
                    places + " .pak \"K\" \"S\" 18 \"a\"" + pads +
                    R"( .par "T" "K" 0 .com "U" "T" "a" 0 0 0 0 .con "A" "U" 1 "U" 2 .eof)");
  // Neighbouring balls leave 80000 - 30480 = 49520, less than the 50800 that a track of 25400 with
  // 12700 on each side takes. Between four balls the centres are about 56568 away, so a via of
  // radius 20320 keeps about 21008.
  expectNetIsCompleted(scratch);
}

}  // namespace
}  // namespace kavit
