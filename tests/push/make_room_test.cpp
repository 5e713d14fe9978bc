/*
 * Lays out small boards by hand, pushes items out of the way of one that comes too near, and
 * compares the places afterwards. A test adds items to a pushed_board_t, joins them with connect()
 * or link(), and then calls pushItemAside or pushAroundRoute with board.push. Joining has to come
 * first, since the push works on connected nets. Where the added item is fixed, the neighbours
 * alone must give way; where it is free, it may move itself. After the push, conflicts() tells
 * what is still too close and faults() has to be empty.
 */
#include <gtest/gtest.h>

#include "design/items/routing_area.h"
#include "design/records/create_areas.h"

#include "pushed_board.h"

namespace kavit {

// GoogleTest finds this through the namespace of the argument, so it has to stay in kavit and
// outside the unnamed namespace below.
void PrintTo(const line_t& line, std::ostream* out) {
  *out << "(" << line.start.x << "," << line.start.y << ")-(" << line.end.x << "," << line.end.y << ")";
}

namespace {

using lines_t = std::vector<line_t>;

// Tracks need 200 from centre to centre.
TEST(MakingRoom, NewTrackMovesItsNeighboursApart) {
  // Odd directions swap the axes, and those from two on mirror across. So (2000, 100) becomes the
  // point (100, 2000) in direction 1 and (-100, 2000) in direction 3, and one set of numbers tests
  // pushing to four sides.
  const auto at = [](int direction, coord_t along, coord_t across) {
    if (direction >= 2) across = -across;
    return direction % 2 ? point_t{across, along} : point_t{along, across};
  };
  for (int direction = 0; direction < 4; ++direction) {
    SCOPED_TRACE(direction);
    pushed_board_t board;
    const auto track = [&](const char* net, coord_t across) -> track_item_t& {
      return board.track(board.net(net), at(direction, 0, across), at(direction, 2000, across));
    };
    // The new track lies 100 from two neighbours, so each goes 100 outwards. That brings "above"
    // to 300, only 100 from "farther", which therefore has to go on to 500.
    track("below", 0);
    track_item_t& added = track("new", 100);
    track("above", 200);
    track("farther", 400);
    board.connect();
    pushItemAside(board.push, added);

    EXPECT_EQ(board.faults(), "");
    EXPECT_TRUE(board.conflicts().empty());
    const auto expectAt = [&](const char* net, coord_t across) {
      const lines_t lines = board.tracksOf(board.net(net));
      ASSERT_EQ(lines.size(), 1u) << net;
      const point_t a = at(direction, 0, across), b = at(direction, 2000, across);
      // The push may hand back a track with its ends exchanged, which is the same track.
      EXPECT_TRUE((lines[0] == line_t{a, b}) || (lines[0] == line_t{b, a})) << net;
    };
    expectAt("new", 100);
    expectAt("below", -100);
    expectAt("above", 300);
    expectAt("farther", 500);
  }
}

TEST(MakingRoom, WhereAWideTrackGoesOnNarrowTheStepIsNarrow) {
  // The added track lies on the very edge of the wide one, while 200 is enough for the narrow one.
  // So only the wide track has to go up.
  for (const point_t end : {point_t{4000, 0}, {3000, 1000}}) {  // in line, or at an angle
    pushed_board_t board;
    net_t& pushed = board.net("pushed");
    board.track(pushed, {0, 0}, {2000, 0}, 1, 400);
    setObjectFixState(board.track(pushed, {2000, 0}, end), fix_state_t::fixed);
    item_t& added = board.track(board.net("new"), {0, -200}, {3000, -200});
    setObjectFixState(added, fix_state_t::fixed);
    board.connect();
    pushItemAside(board.push, added);
    EXPECT_EQ(board.faults(), "");
    // The wide track, the step and the fixed narrow track. A step 400 wide would reach down to the
    // added track again at its lower end, so it has to have the narrow width.
    EXPECT_EQ(board.tracksOf(pushed).size(), 3u);
    for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
  }
}

struct neighbour_case_t {
  const char* what;
  // A plain function pointer, so the lambdas can capture nothing and get the board and the
  // neighbour as arguments. It is called after connect() and before the push.
  void (*hold)(pushed_board_t& board, item_t& neighbour);
  bool stays;
};

// A neighbour that may not move leaves it to the new track to keep its distance.
TEST(MakingRoom, LeavesWhatIsFixedInPlace) {
  const neighbour_case_t CASES[] = {
      {"free", [](pushed_board_t&, item_t&) {}, false},
      {"from an earlier route",
       [](pushed_board_t&, item_t& item) { setObjectFixState(item, fix_state_t::preroute); }, false},
      {"fixed", [](pushed_board_t&, item_t& item) { setObjectFixState(item, fix_state_t::fixed); }, true},
      {"held", [](pushed_board_t&, item_t& item) { setObjectFixState(item, fix_state_t::held); }, true},
      {"of a fixed net", [](pushed_board_t&, item_t& item) { item.net()->fixState = net_fix_t::fixed; },
       true},
      {"on a layer that is off",
       [](pushed_board_t& board, item_t&) { setLayerActive(board.design, 1, false); }, true},
  };
  for (const neighbour_case_t& c : CASES) {
    SCOPED_TRACE(c.what);
    pushed_board_t board("X");
    track_item_t& neighbour = board.track(board.net("A"), {0, 0}, {2000, 0});
    track_item_t& added = board.track(board.net("B"), {0, 100}, {2000, 100});
    board.connect();
    c.hold(board, neighbour);
    pushItemAside(board.push, added);
    EXPECT_TRUE(board.conflicts().empty());
    // The tracks start 100 apart and need 200. A free neighbour goes down to -100 and the new
    // track stays at 100; otherwise the neighbour stays at 0 and the new track goes up to 200.
    EXPECT_EQ(neighbour.edge.start.y, c.stays ? 0 : -100);
    EXPECT_EQ(added.edge.start.y, c.stays ? 200 : 100);
    // This matters for the track from an earlier route: once pushed, it no longer counts as one.
    EXPECT_EQ(neighbour.fixState == fix_state_t::preroute, false);
  }
}

TEST(MakingRoom, ChangesNothingWhereThereIsNone) {
  pushed_board_t board("X");
  track_item_t& added = board.track(board.net("new"), {0, 200}, {2000, 200});
  // With the new one these are five tracks, which need 4 * 200 = 800 from first to last. The pads
  // at -200 and 700 are 900 apart, and the 50 left at either end is less than a track needs beside
  // a pad.
  for (const coord_t y : {0, 100, 300, 500})
    board.track(board.net("N" + std::to_string(y)), {0, y}, {2000, y});
  for (const coord_t y : {-200, 700}) board.pad(board.net("P" + std::to_string(y)), {1000, y});
  board.connect();
  const auto before = board.copper();
  // Made after connect(), so that laying out the board does not count as a change.
  const change_log_t log(board.design);
  pushItemAside(board.push, added);
  // Stricter than equal copper: an attempt that was given up must not leave a net marked as
  // changed either.
  EXPECT_TRUE(log.nets.empty());
  EXPECT_EQ(board.copper(), before);
}

TEST(MakingRoom, WithoutBudgetNeighboursStay) {
  pushed_board_t board("X");
  track_item_t& neighbour = board.track(board.net("A"), {0, 0}, {2000, 0});
  track_item_t& added = board.track(board.net("B"), {0, 100}, {2000, 100});
  board.connect();
  // The budget of 0 holds back the neighbours but not the added track, which moves from 100 to 200
  // by itself.
  pushItemAside(board.push, added, 0);
  EXPECT_EQ(neighbour.edge.start.y, 0);
  EXPECT_EQ(added.edge.start.y, 200);
}

// The pushed track steps down again before the pad, and goes on where it was.
TEST(MakingRoom, PushedTrackRunsAroundPads) {
  pushed_board_t board("X");
  net_t& net = board.net("A");
  board.pad(net, {0, 300});
  board.pad(net, {4000, 300});
  board.track(net, {0, 300}, {4000, 300});
  board.pad(board.net("B"), {2600, 600});
  // At 100 below the track of net A, and fixed, so that track has to rise from 300 to 400 over
  // this stretch.
  track_item_t& added = board.track(board.net("new"), {700, 200}, {1300, 200});
  setObjectFixState(added, fix_state_t::fixed);
  board.connect();
  const auto joined = board.joinedPads();
  pushItemAside(board.push, added);
  // At 400 the track would pass only 200 below the pad of net B, where a track needs 250. So it
  // comes back to 300 at x = 2300. It may rise at x = 0 already, since its own pad is there.
  EXPECT_EQ(board.tracksOf(net), (lines_t{{{0, 300}, {0, 400}},
                                          {{0, 400}, {2300, 400}},
                                          {{2300, 300}, {2300, 400}},
                                          {{2300, 300}, {4000, 300}}}));
  EXPECT_EQ(board.faults(), "");
  EXPECT_TRUE(board.conflicts().empty());
  EXPECT_EQ(board.joinedPads(), joined);
}

// Its end has room beside the pad's middle, and none farther on.
TEST(MakingRoom, PushedTrackComesNoNearerToASlantedPad) {
  pushed_board_t board("X");
  net_t& net = board.net("A");
  board.pad(net, {-2000, 0});
  board.pad(net, {0, -1000});
  board.track(net, {-2000, 0}, {0, 0});
  board.track(net, {0, -1000}, {0, 0});
  const pad_definition_t& bar = board.padDefinition("BAR", board.rectangle({{-100, -200}, {100, 300}}));
  board.pad(board.net("B"), {300, -100}, {}, bar, 15);
  // A width of 500 asks for 400 between the centres, so the track of net A has to rise from 0 to
  // 300.
  track_item_t& added = board.track(board.net("new"), {-1200, -100}, {-500, -100}, 1, 500);
  setObjectFixState(added, fix_state_t::fixed);
  board.connect();
  pushItemAside(board.push, added);
  // The way back down lies at x = -100 and not at 0, since at 300 the track would come too near
  // the slanted pad. The last 100 at the old height still meet the second track at (0, 0).
  EXPECT_EQ(board.tracksOf(net), (lines_t{{{-2000, 0}, {-2000, 300}},
                                          {{-2000, 300}, {-100, 300}},
                                          {{-100, 0}, {-100, 300}},
                                          {{-100, 0}, {0, 0}},
                                          {{0, -1000}, {0, 0}}}));
  for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
}

TEST(MakingRoom, PushedViaKeepsItsTracksOnAllLayers) {
  pushed_board_t board("XY");
  net_t& net = board.net("A");
  board.pad(net, {-2000, 0});
  board.track(net, {-2000, 0}, {0, 0}, 1);
  pad_item_t& via = board.via(net, {0, 0});
  board.track(net, {0, 0}, {0, 2000}, 2);
  board.pad(net, {0, 2000});
  pad_item_t& pad = board.pad(board.net("B"), {200, 0});
  board.connect();
  const auto joined = board.joinedPads();
  pushItemAside(board.push, pad);
  // Via and pad need 300 between their centres and start with 200, so the via goes 100 to the
  // left. The pad stays although the push was called for it, and the tracks on both layers have to
  // follow the via.
  EXPECT_EQ(via.position, (point_t{-100, 0}));
  EXPECT_EQ(pad.position, (point_t{200, 0}));
  EXPECT_EQ(board.faults(), "");
  EXPECT_TRUE(board.conflicts().empty());
  EXPECT_EQ(board.joinedPads(), joined);
}

TEST(MakingRoom, PushedViaDoesNotMeetBondWires) {
  pushed_board_t board("BX");
  pad_item_t& via = board.via(board.net("A"), {0, 0});
  // At the height of the via the wire is at x = -295. The via should go to -100 to clear the pad,
  // but would then be only 195 from the wire, so it stays. The pad is on layer 2 alone and does
  // not meet the wire itself.
  board.track(board.net("wire"), {-300, -500}, {-290, 500}, 1);
  pad_item_t& pad = board.pad(board.net("B"), {200, 0}, spanOf(2, 2));
  board.connect();
  pushItemAside(board.push, pad);
  EXPECT_EQ(via.position, (point_t{0, 0}));
}

TEST(MakingRoom, PushedViaTakesItsAreaAlong) {
  pushed_board_t board("XY");
  net_t& net = board.net("A");
  board.area(item_kind_t::copper, net, {{-500, -300}, {0, 300}}, spanOf(2, 2));
  board.track(net, {-400, 0}, {0, 0}, 2);
  pad_item_t& via = board.via(net, {0, 0});
  board.track(net, {0, 0}, {0, 2000}, 1);
  board.pad(net, {0, 2000});
  // At 250 the via lacks only 50, but the next place that it takes is 100 away.
  pad_item_t& pad = board.pad(board.net("B"), {250, 0});
  board.connect();
  pushItemAside(board.push, pad);
  EXPECT_EQ(via.position, (point_t{-100, 0}));
  // A single group means that the area, the tracks, the via and the far pad still hang together.
  EXPECT_EQ(net.groups->next, nullptr);
  EXPECT_EQ(board.faults(), "");
  // No track on layer 2 may still reach to the right of 0, where the via stood.
  for (const item_t* item : itemsOf(net))
    EXPECT_FALSE(isTrack(item->kind) && item->layers.low == 2 && item->box.ur.x > 0) << board.describe(*item);
}

TEST(MakingRoom, ViaStaysOnItsPlane) {
  // The via would go to -100. The plane reaches that place only when it begins at -300. With -60
  // it covers the old centre but not the new one, and with 0 it just begins at the old one, so the
  // via stays in both cases.
  for (const coord_t edge : {-300, -60, 0}) {
    pushed_board_t board("XP");
    net_t& net = board.net("A");
    board.area(item_kind_t::power_plane, net, {{edge, -1000}, {1000, 1000}}, spanOf(2, 2));
    pad_item_t& via = board.via(net, {0, 0});
    board.track(net, {0, 0}, {0, 2000}, 1);
    board.pad(net, {0, 2000});
    pad_item_t& pad = board.pad(board.net("B"), {200, 0});
    board.connect();
    pushItemAside(board.push, pad);
    EXPECT_EQ(via.position, (point_t{edge == -300 ? -100 : 0, 0})) << edge;
  }
}

// A track that points at the new one gets shorter where nothing hangs on its end, and narrower where a
// narrower track leads on.
TEST(MakingRoom, DrawsBackTheEndsOfTracks) {
  {
    pushed_board_t board("X");
    track_item_t& dangling = board.track(board.net("A"), {1000, 200}, {1000, 3000});
    track_item_t& added = board.track(board.net("B"), {0, 100}, {2000, 100});
    board.connect();
    setObjectFixState(added, fix_state_t::fixed);
    pushItemAside(board.push, added);
    // The free end has to draw back to 300 or more, 200 from the new track. How far beyond is left
    // open, but the other end may not move.
    EXPECT_GE(dangling.edge.start.y, 300);
    EXPECT_EQ(dangling.edge.end, (point_t{1000, 3000}));
    EXPECT_TRUE(board.conflicts().empty());
    EXPECT_EQ(board.faults(), "");
  }
  pushed_board_t board("X");
  net_t& net = board.net("A");
  board.pad(net, {1000, -1000});
  board.track(net, {1000, -1000}, {1000, 800}, 1, 60);
  board.track(net, {1000, 800}, {1000, 3000}, 1, 400);
  board.pad(net, {1000, 3000});
  track_item_t& added = board.track(board.net("B"), {0, 700}, {800, 700});
  board.connect();
  setObjectFixState(added, fix_state_t::fixed);
  pushItemAside(board.push, added);
  // The narrow track may pass the end of the new one, but the wide one begins too near to it. So
  // the place where they meet goes up from 800 to 1100, and the narrow track grows by what the
  // wide one loses.
  EXPECT_EQ(board.tracksOf(net), (lines_t{{{1000, -1000}, {1000, 1100}}, {{1000, 1100}, {1000, 3000}}}));
  EXPECT_EQ(board.faults(), "");
}

// As narrow as what leads to it, but not the track that leads back over it.
TEST(MakingRoom, NarrowsATrackOnlyUpToWhereItsNetTurnsBack) {
  pushed_board_t board("X");
  net_t& net = board.net("A");
  // The net is linked by hand to set its order: up along the narrow track to 800, on at 400 wide
  // to 900, then back down to 500 over the same place.
  board.link({&board.pad(net, {1000, -1000}), &board.track(net, {1000, -1000}, {1000, 800}, 1, 60),
              &board.track(net, {1000, 800}, {1000, 900}, 1, 400),
              &board.track(net, {1000, 900}, {1000, 500}, 1, 400)});
  track_item_t& added = board.track(board.net("B"), {0, 700}, {800, 700});
  board.link({&added});
  setObjectFixState(added, fix_state_t::fixed);
  pushItemAside(board.push, added);
  EXPECT_EQ(board.faults(), "");
}

// Two vias at one place, and tracks that lead round from the one to the other. Only the larger one has to
// move.
TEST(MakingRoom, PushedViaKeepsALoopOfTracksInItsTree) {
  pushed_board_t board("X");
  net_t& net = board.net("A");
  // The pad below comes to 250 from both. That is enough for the small via with its radius of 50,
  // while the large one needs 300.
  item_t &large = board.via(net, {0, 0}), &small = board.via(net, {0, 0}, {}, 50);
  board.link({&large, &small});
  // The chain starts at the large via and ends at the small one, which are also linked directly.
  // When the large one moves, the net has to stay joined without closing this loop.
  board.link({&large, &board.track(net, {0, 0}, {0, 1000}), &board.track(net, {0, 1000}, {1000, 1000}),
              &board.via(net, {1000, 1000}), &board.track(net, {1000, 1000}, {1000, -1000}),
              &board.track(net, {1000, -1000}, {0, -1000}), &board.track(net, {0, -1000}, {0, 0}), &small});
  pad_item_t& pad = board.pad(board.net("B"), {-250, 0});
  board.link({&pad});
  // Makes sure that a fault found after the push comes from the push and not from the links above.
  ASSERT_EQ(board.faults(), "");
  pushItemAside(board.push, pad);
  EXPECT_TRUE(board.conflicts().empty());
  EXPECT_EQ(board.faults(), "");
}

// The end of a track that is wider than its pad or via counts as copper only as far as that reaches.
TEST(MakingRoom, MindsWideTracksOnNarrowPadsAndVias) {
  constexpr coord_t WIDE = 400;
  struct {
    const char* what;
    void (*build)(board_fixture_t& board, net_t& wide, net_t& other);
    line_t added;
  } const CASES[] = {
      {"a track comes up beside the pad",
       [](board_fixture_t& board, net_t& wide, net_t& other) {
         // To keep 200 from the added track at -50, the other track has to go up to 150. That is
         // level with this pad, beside the start of a track that is wider than the pad.
         board.pad(wide, {2300, 150});
         board.track(wide, {2300, 150}, {2300, 1500}, 1, WIDE);
         board.pad(wide, {2300, 1500});
         board.track(other, {0, 0}, {2000, 0});
       },
       {{0, -50}, {1500, -50}}},
      {"a via would leave the end of its track bare",
       [](board_fixture_t& board, net_t& wide, net_t& other) {
         // With 60 as the distance, the track at 265 is clear of the via, whose radius is 100. It
         // is not clear of the full end of a track 400 wide, which would reach to 200 and leave
         // only 15.
         for (auto& rule : board.design.description.spacings) rule.value = 60;
         buildSpacingTables(board.design);
         board.pad(wide, {-1500, 0});
         board.track(wide, {-1500, 0}, {0, 0}, 2, WIDE);
         board.via(wide, {0, 0});
         board.track(wide, {0, 0}, {0, 1500}, 1, WIDE);
         board.pad(wide, {0, 1500});
         board.track(other, {265, -1000}, {265, 1000}, 2);
       },
       {{-1000, -200}, {1000, -200}}},
      {"a track would lead back to its pad",
       [](board_fixture_t& board, net_t& wide, net_t& other) {
         // The added track pushes the wide one up. A step back down to this pad at full width
         // would reach to x = -200, where the other pad begins.
         board.pad(wide, {0, 0});
         board.track(wide, {0, 0}, {2000, 0}, 1, WIDE);
         board.pad(wide, {2000, 0});
         board.pad(other, {-300, -100});
       },
       {{600, -300}, {1400, -300}}},
  };
  for (const auto& c : CASES) {
    SCOPED_TRACE(c.what);
    pushed_board_t board("XY");
    c.build(board, board.net("wide"), board.net("other"));
    track_item_t& added = board.track(board.net("new"), c.added.start, c.added.end);
    board.connect();
    // Only the added track may be in the way so far. The wide ends beyond their pads or via must
    // not be reported by themselves.
    EXPECT_EQ(board.conflicts().size(), 1u);
    pushItemAside(board.push, added);
    for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
    EXPECT_EQ(board.faults(), "");
  }
}

// Half of the track's end lies beyond the border, on the pad.
TEST(MakingRoom, TracksStayOnTheirPadsAtTheBorderOfTheRoutingArea) {
  // The added track lies once below and once above, so the pushed one has to find its way back to
  // the pads from either side.
  for (const coord_t side : {-100, 100}) {
    pushed_board_t board("XY");
    // The area ends at x = 2000, right through the middle of the second pad. The items are made
    // from this description, so it has to be filled before createAreaItems, and the area is chosen
    // after that.
    board.design.description.routingAreas = {
        {"area", false, {board_fixture_t::rectangle({{-5000, -5000}, {2000, 5000}})}, {}}};
    createAreaItems(board.design);
    setRoutingArea(board.design, board.design.routingAreas.front());
    net_t& net = board.net("A");
    board.pad(net, {0, 0});
    board.track(net, {0, 0}, {2000, 0});
    board.pad(net, {2000, 0});
    track_item_t& added = board.track(board.net("B"), {600, side}, {1600, side});
    board.connect();
    ASSERT_EQ(board.conflicts().size(), 1u);
    pushItemAside(board.push, added);
    for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
    EXPECT_EQ(board.faults(), "");
  }
}

// Boxes of copper come closer than their round ends do.
TEST(MakingRoom, WhatStaysMovesNothingThatKeepsItsDistance) {
  pushed_board_t board("X");
  net_t& wide = board.net("wide");
  board.track(wide, {0, 0}, {0, 600}, 1, 400);
  board.pad(wide, {0, 600});
  // The ends are 250 apart in x and in y, so about 354 between the centres, and 350 is needed: 200
  // and 50 for the half widths and 100 between them. The boxes, however, touch at (200, 800), so
  // judging by boxes would move the wide track for nothing.
  track_item_t& fixed = board.track(board.net("fixed"), {250, 850}, {250, 1500});
  setObjectFixState(fixed, fix_state_t::fixed);
  board.connect();
  pushItemAside(board.push, fixed);
  EXPECT_EQ(board.tracksOf(wide), (lines_t{{{0, 0}, {0, 600}}}));
}

TEST(MakingRoom, MovesLongRowsOfTracks) {
  constexpr int COUNT = 3000;
  pushed_board_t board("X");
  // Neighbours belong to different nets, as tracks of one net need no distance from each other.
  // The row has no spare room, so the push at its lower end has to travel through all 3000 tracks.
  for (int i = 1; i <= COUNT; ++i) board.track(board.net(i % 2 ? "A" : "B"), {0, i * 200}, {500, i * 200});
  track_item_t& added = board.track(board.net("new"), {0, 100}, {500, 100});
  board.connect();
  setObjectFixState(added, fix_state_t::fixed);
  pushItemAside(board.push, added);
  EXPECT_TRUE(board.conflicts().empty());
  // COUNT is even, so the last track belongs to net B. It moves 100 like the others, from 600000
  // to 600100.
  EXPECT_EQ(board.tracksOf(board.net("B")).back().start.y, COUNT * 200 + 100);
}

TEST(MakingRoom, PadsGetCopperOnAnInnerLayerWhereThereIsRoomForIt) {
  const struct {
    bool pushing, errors, gets;
  } cases[] = {{false, false, false}, {false, true, true}, {true, false, true}};
  // With neither option the copper is refused, since track B is too near. With errors it is added
  // and the conflict stays, and with pushing track B gives way, so that the copper is added
  // without a conflict.
  for (const auto& c : cases) {
    pushed_board_t board("XXX");
    board.design.rules.unconnectedVias = 1;
    board.roundPad(100).record->drill = 60;  // a track may pass the hole, but not the copper, at 200
    pad_item_t& via = board.via(board.net("A"), {1000, 0});
    board.track(board.net("B"), {0, 200}, {2000, 200}, 2);
    board.connect();
    board.design.options.pushing = c.pushing;
    board.design.options.errors = c.errors;

    EXPECT_EQ(addPadLayerChecked(board.push, via, 2), c.gets);
    // The layer goes on lacking its part exactly where the copper was refused.
    EXPECT_EQ(layerPartNeeded(board.design, via, 2), !c.gets);
    EXPECT_EQ(board.conflicts().empty(), !c.errors);
    EXPECT_TRUE(addPadLayerChecked(board.push, via, 1)) << "outer layers have their copper";
  }
}

// The via has copper only where a track ends on it, and none of its own.
TEST(MakingRoom, BuriedViasGiveWayWithTheirCopper) {
  pushed_board_t board("XXXX");
  board.design.rules.unconnectedVias = 1;
  board.design.rules.blindVias = true;
  board.roundPad(300).record->drill = 60;
  net_t& net = board.net("A");
  pad_item_t& via = board.via(net, {1000, 600}, spanOf(2, 3), 300);
  board.track(net, {1000, 600}, {1000, 2000}, 3);
  addPadLayerPart(board.design, via, 3);
  board.track(board.net("B"), {0, 100}, {2000, 100}, 3);
  track_item_t& fixed = board.track(board.net("new"), {0, 0}, {2000, 0}, 3);
  setObjectFixState(fixed, fix_state_t::fixed);
  board.connect();
  pushItemAside(board.push, fixed);
  // The fixed track moves the one of net B from 100 to 200. The via then needs its radius of 300,
  // 100 of distance and 50 for half the track, so 650 at least, and the next place on the grid is
  // 700.
  EXPECT_EQ(via.position, (point_t{1000, 700}));
  for (const auto& [nets, example] : board.conflicts()) ADD_FAILURE() << example;
}

// --- Routes ---

TEST(MakingRoom, RouteComesBackAsItStandsAfterwards) {
  pushed_board_t board("X");
  net_t& net = board.net("new");
  board.pad(net, {0, 0});
  track_item_t& track = board.track(net, {0, 0}, {6000, 0});
  board.pad(net, {6000, 0});
  board.pad(board.net("A"), {2000, 200});
  board.pad(board.net("B"), {4000, -200});
  board.connect();
  std::vector<item_t*> route{&track};
  // The vector goes in with one track and comes back with the tracks that now make up the route.
  // Pointers kept from before the push should not be used in its place.
  pushAroundRoute(board.push, route, nullptr, nullptr);
  EXPECT_TRUE(board.conflicts().empty());
  EXPECT_EQ(board.faults(), "");
  EXPECT_EQ(route.size(), board.tracksOf(net).size());
  // The pads lie 200 from the route, one above and one below, and 250 is needed. So the straight
  // track has to become several.
  EXPECT_GE(route.size(), 3u);
  for (const item_t* item : route) {
    EXPECT_EQ(item->net(), &net);
    // The marks that a push sets on items must be gone when it is done, or they would mislead the
    // next one.
    EXPECT_EQ(item->pushState, push_state_t::none);
  }
}

TEST(MakingRoom, EndsOfRouteAndExcludedTracksStay) {
  pushed_board_t board("X");
  net_t& net = board.net("new");
  pad_item_t& via = board.via(net, {0, 0});
  track_item_t& track = board.track(net, {0, 0}, {2000, 0});
  track_item_t& besideVia = board.track(board.net("A"), {-1000, -100}, {0, -100});
  track_item_t& besideTrack = board.track(board.net("B"), {1000, 100}, {3000, 100});
  setObjectFixState(besideTrack, fix_state_t::fixed);
  board.connect();
  std::vector<item_t*> route{&track};
  // The via is given as an end of the route and the track as excluded. Neither is fixed, so only
  // these arguments keep them in place.
  pushAroundRoute(board.push, route, &via, nullptr, &track);
  EXPECT_EQ(via.position, (point_t{0, 0}));
  // Whatever holds the via during the push must not be left behind on it.
  EXPECT_EQ(via.fixState, fix_state_t::unfixed);
  EXPECT_EQ(track.edge, (edge_t{{0, 0}, {2000, 0}}));
  // A track needs 250 to the via, so this neighbour has to go down from -100 to at least -250.
  EXPECT_LE(besideVia.edge.start.y, -250);
}

}  // namespace
}  // namespace kavit
