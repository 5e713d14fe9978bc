/*
 * Checks which item a pick near a point returns and which place on it is reported. Each test lays
 * out a few items, connects the board and picks at points chosen so that several items compete.
 * Current layer, allowed kinds, active layers and the option to move components then decide
 * between them.
 */
#include "design/interaction/pick_item.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"

namespace kavit {
namespace {

TEST(Picking, PrefersUpperLayersAndTellsWhereOnTheItem) {
  board_fixture_t board("XY");
  design_t& design = board.design;
  net_t& net = board.net("A");
  pad_item_t &pad = board.pad(net, {0, 0}), &change = board.via(net, {3000, 0});
  // The two tracks cross at (1500, 0) on different layers, so a point near the crossing is in
  // reach of both.
  track_item_t& upper = board.track(net, {0, 0}, {3000, 0}, 1);
  track_item_t& lower = board.track(net, {1500, -1500}, {1500, 1500}, 2);
  board.connect();
  const kind_set_t routing{item_kind_t::via, item_kind_t::x_track, item_kind_t::y_track, item_kind_t::pad};
  const auto pick = [&](point_t at, kind_set_t kinds) {
    const picked_item_t picked = pickNearestItem(design, at, 50, kinds);
    return std::pair(picked.place, static_cast<const item_t*>(picked.item));
  };
  using enum picked_place_t;

  setCurLayer(design, 1);
  EXPECT_EQ(pick({1500, 40}, routing), std::pair(trackMiddle, static_cast<const item_t*>(&upper)));
  setCurLayer(design, 2);
  EXPECT_EQ(pick({1500, 40}, routing), std::pair(trackMiddle, static_cast<const item_t*>(&lower)));
  // The point is 40 from the track's end, within the reach of 50, so the end is reported and not
  // the middle.
  EXPECT_EQ(pick({1500, 1460}, routing), std::pair(trackEnd, static_cast<const item_t*>(&lower)));
  EXPECT_EQ(pick({1500, -1460}, routing), std::pair(trackStart, static_cast<const item_t*>(&lower)));
  EXPECT_EQ(pick({3010, 0}, routing), std::pair(via, static_cast<const item_t*>(&change)));
  EXPECT_EQ(pick({500, 300}, routing), std::pair(nothing, static_cast<const item_t*>(nullptr)));
  EXPECT_EQ(pick({1500, 40}, {item_kind_t::via}).second, nullptr);

  setCurLayer(design, 1);
  // Pad and track both lie under this point. The track wins until components may be moved.
  EXPECT_EQ(pick({10, 0}, routing).second, &upper);
  design.options.moveComponents = true;
  EXPECT_EQ(pick({10, 0}, routing).second, &pad);
  design.layers[1].active = false;
  EXPECT_EQ(pick({1000, 0}, routing).second, nullptr);
}

TEST(Picking, WhatIsUnderThePointerIsMeantRatherThanAnotherNetBesideIt) {
  board_fixture_t board("XY");
  net_t& net = board.net("B");
  const item_t& pad = board.pad(board.net("A"), {0, 0});
  const item_t &other = board.track(net, {-3000, 300}, {3000, 300}),
               &below = board.track(net, {-3000, -300}, {3000, -300}, 2);
  board.connect();
  const auto pick = [&](point_t at, kind_set_t kinds) {
    // A reach of 400 takes in both tracks from the pad's centre, as they run 300 away on either
    // side.
    return pickNearestItem(board.design, at, 400, kinds).item;
  };
  const kind_set_t tracks{item_kind_t::x_track}, all = kind_set_t::from(item_kind_t::copper);
  for (const bool moves : {false, true}) {
    board.design.options.moveComponents = moves;
    EXPECT_EQ(pick({0, 0}, all), &pad);
    // Tracks are in reach, but the pad of another net is under the pointer, so nothing is picked
    // even though pads were not asked for.
    EXPECT_EQ(pick({0, 0}, tracks), nullptr);
    EXPECT_EQ(pick({0, 300}, all), &other);
    EXPECT_EQ(pick({0, -300}, all), &below);
    // Off the pad, both tracks are 300 away, and the one on layer 1 is taken.
    EXPECT_EQ(pick({1000, 0}, all), &other);
  }
}

TEST(Picking, ConnectionsHideWhatLiesBelowThem) {
  board_fixture_t board("X");
  net_t& net = board.net("A");
  board.pad(net, {0, 0});
  board.pad(net, {3000, 0});
  // Lies exactly under the connection between the two pads, so distance cannot decide between
  // them.
  board.track(board.net("B"), {1000, 0}, {2000, 0});
  board.connect();
  const kind_set_t kinds{item_kind_t::connection, item_kind_t::x_track};
  EXPECT_EQ(pickNearestItem(board.design, {1500, 10}, 50, kinds).place, picked_place_t::connection);
  EXPECT_EQ(pickNearestItem(board.design, {2990, 10}, 50, kinds).place, picked_place_t::connectionEnd);
}

}  // namespace
}  // namespace kavit
