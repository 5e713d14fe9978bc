/*
 * Checks that joinTouchingCopper closes the connections of a net wherever its copper already
 * meets, and leaves open those where it does not. Items are placed by a board fixture or loaded
 * from text, and connect() or the loader works out the open connections. Then something new brings
 * copper together, a route put in or a component turned, and the join runs on that one net. After
 * it the tests count the remaining connections and ask netFaults whether the net is still
 * consistent.
 */
#include "design/editing/join_copper.h"

#include <functional>
#include <gtest/gtest.h>

#include "design/connectivity/net_walk.h"
#include "design/editing/insert_path.h"
#include "design/records/component.h"
#include "design/records/component_move.h"
#include "design/records/pad_shapes.h"

#include "board_fixture.h"
#include "loaded_design.h"
#include "net_faults.h"

namespace kavit {
namespace {

// Routes are attached at their ends only, whatever they pass.
TEST(JoinCopper, WhatTouchesNeedsNoConnection) {
  // The route runs from (0, 0) by its corner at (2000, 0) to (2000, 1000). Each case puts
  // something more into the net, and what matters is whether it meets this line between the two
  // ends.
  struct {
    const char* what;
    std::function<void(board_fixture_t&, net_t&)> add;
    size_t open;  // connections that remain
  } cases[] = {
      {"a pad under the track",
       [](auto& board, net_t& net) {
         board.pad(net, {1000, 0});
       },
       0},
      {"a pad beside it",
       [](auto& board, net_t& net) {
         board.pad(net, {1000, 500});
       },
       1},
      {"a pad on another layer",
       [](auto& board, net_t& net) {
         board.pad(net, {1000, 0}, {3, 3});
       },
       1},
      {"copper under its corner",
       [](auto& board, net_t& net) {
         board.copper(net, {{1900, 0}, {2500, 800}});
       },
       0},
      {"the corner of another track",
       [](auto& board, net_t& net) {
         board.track(net, {2000, 0}, {3000, 0});
         board.track(net, {2000, 0}, {2000, -1000});
       },
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    board_fixture_t board("XYX");
    net_t& net = board.net("A");
    pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {2000, 1000});
    c.add(board, net);
    board.connect();
    // The tracks are made after connect(), so the connections were worked out without them.
    // Putting them in joins left and right and closes one of two connections; the one to the added
    // item remains for the join.
    std::vector<item_t*> path{&board.track(net, {0, 0}, {2000, 0}),
                              &board.track(net, {2000, 0}, {2000, 1000})};
    insertPathItems(board.design, left, right, {0, 0}, {2000, 1000}, path);
    ASSERT_EQ(net.connections.size(), 1u);

    joinTouchingCopper(board.design, net);
    EXPECT_EQ(net.connections.size(), c.open);
    EXPECT_EQ(netFaults(net), "");
    double length = 0;
    for (const item_t* item : itemsOf(net))
      if (isTrack(item->kind)) length += itemLength(*item);
    // The route is 2000 + 1000 long. Tracks that the join splits still add up to this, and the
    // added tracks of the last case only make the sum larger.
    EXPECT_GE(length, 3000) << "nothing of the route went";
  }
}

// The copper of U1 comes to end at that of U2, before or beyond its border.
TEST(JoinCopper, AreasThatATurnBringsTogetherNeedNoConnection) {
  // Before the turn the strip of U1 runs along x up to top; turned by 90 it runs up to y = top,
  // while the other copper begins at y = 1000. So 1100 overlaps by 100, 1000 just touches and 900
  // leaves a gap of 100.
  for (const auto& [top, open] : {std::pair{1100, 0u}, {1000, 0u}, {900, 1u}}) {
    const auto turned = [&](int angle) {
      const std::string copper = std::to_string(top);
      return loadText(boardText() +
                      ".net \"A\" U S 100 V \"\" .cop \"A\" 1 4 -500 1000 500 1000 0 "
                      "500 1000 500 2000 0 500 2000 -500 2000 0 -500 2000 -500 1000 0 "
                      ".pad \"P\" 0 1 1 1 -100 0 100 0 32766 S .sym \"S\" 1 \"a\" 0 0 "
                      ".sym \"C\" 1 \"a\" 0 0 U cop 1 1 4 -200 -200 " +
                      copper + " -200 0 " + copper + " -200 " + copper + " 200 0 " + copper +
                      " 200 -200 200 0 -200 200 -200 -200 0 "
                      ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 .pak \"C\" \"C\" 1 \"a\" \"P\" 15 "
                      ".par \"K\" \"K\" 0 .par \"C\" \"C\" 0 "
                      ".com \"U1\" \"C\" \"a\" 0 0 " +
                      std::to_string(angle) +
                      " 0 .com \"U2\" \"K\" \"a\" 0 1500 0 0 .con \"A\" \"U1\" 1 \"U2\" 1 ");
    };
    // Loading U1 already turned gives the answer that turning it later and joining must reach too.
    EXPECT_EQ(findNet(*turned(90), "A")->connections.size(), open) << top;
    const auto design = turned(0);
    net_t& net = *findNet(*design, "A");
    ASSERT_EQ(net.connections.size(), 1u);
    rotateComponent(*design, *findComponent(*design, "U1"), 90);
    joinTouchingCopper(*design, net);
    EXPECT_EQ(net.connections.size(), open) << top;
    EXPECT_EQ(netFaults(net), "");
  }
}

TEST(JoinCopper, AViaGetsCopperForTheTrackThatRunsOverIt) {
  for (const bool isAttached : {false, true}) {  // to the track's end, by another way
    board_fixture_t board("XYX");
    board.design.rules.unconnectedVias = 1;
    net_t& net = board.net("A");
    item_t &via = board.via(net, {1000, 0}), &track = board.track(net, {0, 0}, {2000, 0}, 2);
    // In the chain the via reaches the long track by a second track and the via at (0, 0), so the
    // net is whole before the join. Otherwise connect() decides what is open.
    if (isAttached)
      board.link({&via, &board.track(net, {1000, 0}, {0, 0}), &board.via(net, {0, 0}), &track});
    else
      board.connect();
    joinTouchingCopper(board.design, net);
    EXPECT_EQ(net.connections.size(), 0u);
    EXPECT_FALSE(layerPartNeeded(board.design, via, 2)) << isAttached;
    EXPECT_EQ(netFaults(net), "");
  }
}

}  // namespace
}  // namespace kavit
