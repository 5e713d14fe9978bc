/*
 * Checks that a finished path of tracks can be worked into a net between two of its items. Each
 * test builds a net, lets board.connect() or hand-made links and groups set up its connections,
 * makes loose tracks and hands them to insertPathItems. Afterwards netFaults has to find nothing,
 * and the numbers of groups, tracks and stored items tell what was merged, split, shared or
 * removed. The last test does the same with random paths on random boards.
 */
#include "design/editing/insert_path.h"

#include <gtest/gtest.h>
#include <random>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/items/item_geometry.h"
#include "support/test_seed.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

struct insert_path_t : testing::Test {
  board_fixture_t board{"XYX"};
  design_t& design = board.design;
  net_t& net = board.net("A");

  // Straight tracks through the points.
  std::vector<item_t*> tracks(std::vector<point_t> points, int layer = 1) {
    std::vector<item_t*> path;
    // Two neighbouring points make one track, so n points give n - 1 of them. Equal neighbours are
    // not left out: they give a track without length, which one test below needs.
    for (size_t i = 1; i < points.size(); ++i)
      path.push_back(&board.track(net, points[i - 1], points[i], layer));
    return path;
  }
  std::vector<item_t*> insert(item_t& a, item_t& b, std::vector<point_t> points) {
    std::vector<item_t*> path = tracks(points);
    // The first and last points have to lie on `a` and `b`. The insertion changes `path` itself,
    // so what is returned are the tracks that are left of it and not those that were made.
    insertPathItems(design, a, b, points.front(), points.back(), path);
    return path;
  }
  int count(item_kind_t kind) const {
    int found = 0;
    for (const item_t* item : itemsOf(net)) found += item->kind == kind;
    return found;
  }
  // Groups form a list through `next`. A net in one piece has one of them, and every open
  // connection stands for one more.
  int groups() const {
    int found = 0;
    for (const group_t* group = net.groups; group; group = group->next) ++found;
    return found;
  }
};

TEST_F(insert_path_t, JoinsTwoPadsInPlaceOfTheirConnection) {
  pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {2000, 1000});
  board.connect();
  ASSERT_EQ(net.connections.size(), 1u);
  const auto path = insert(left, right, {{0, 0}, {1000, 0}, {2000, 0}, {2000, 1000}});
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(groups(), 1);
  EXPECT_TRUE(net.connections.empty());
  EXPECT_EQ(path.size(), 2u) << "the first two tracks became one";
  EXPECT_EQ(asTrack(*path[0]).edge.end, (point_t{2000, 0}));
  // Two pads and two tracks: the connection and the track that was merged away have left the store
  // as well.
  EXPECT_EQ(design.store.count(), 4u);
}

TEST_F(insert_path_t, AttachesToTheMiddleOfATrackAndToCopper) {
  board.pad(net, {0, 0});
  board.pad(net, {2000, 0});
  item_t& track = board.track(net, {0, 0}, {2000, 0});
  item_t& copper = board.copper(net, {{0, 1000}, {2000, 2000}});
  board.connect();
  insert(track, copper, {{500, 0}, {500, 1500}});
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(groups(), 1);
  // The path starts in the middle of the track and splits it at x = 500, which makes two level
  // tracks out of one. The upright track is the path; the copper takes its end without being
  // split.
  EXPECT_EQ(count(item_kind_t::x_track), 2);
  EXPECT_EQ(count(item_kind_t::y_track), 1);
  EXPECT_EQ(count(item_kind_t::copper), 1);
}

TEST_F(insert_path_t, SharesTheLastStretchWithAPathThatEntersTheCopperThere) {
  pad_item_t &first = board.pad(net, {3000, 1500}), &second = board.pad(net, {2500, 0});
  item_t& copper = board.copper(net, {{0, 1000}, {2000, 2000}});
  board.connect();
  insert(first, copper, {{3000, 1500}, {2000, 1500}});
  insert(second, copper, {{2500, 0}, {2500, 1500}, {2000, 1500}});
  EXPECT_EQ(netFaults(net), "");
  double length = 0;
  for (const item_t* item : itemsOf(net))
    if (isTrack(item->kind)) length += itemLength(*item);
  // The first path is 1000 long. The second rises 1500 and would then run 500 along the first one
  // to the copper. Those 500 count once, so the sum is 1000 + 1500 and not 3000.
  EXPECT_EQ(length, 2500);
}

TEST_F(insert_path_t, TakesThePlaceOfTheOldWay) {
  pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {2000, 0});
  const std::vector<item_t*> old = tracks({{0, 0}, {0, 500}, {2000, 500}, {2000, 0}});
  board.connect();
  // Keeps removed items readable until the end of the test, since `old` still points to them and
  // isDeleted() looks into them.
  const deferred_delete_t readable(design);
  insert(left, right, {{0, 0}, {2000, 0}});
  EXPECT_EQ(netFaults(net), "");
  for (const item_t* item : old) EXPECT_TRUE(isDeleted(*item));
  // The old way had a level track too, at y = 500; the one that is counted is the new one.
  EXPECT_EQ(count(item_kind_t::x_track), 1);
}

TEST_F(insert_path_t, LeavesAFixedWayBesideIt) {
  pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {2000, 0});
  tracks({{0, 0}, {0, 500}, {2000, 500}, {2000, 0}});
  for (item_t* item : net.flatItems) item->fixState = fix_state_t::fixed;
  board.connect();
  insert(left, right, {{0, 0}, {2000, 0}});
  EXPECT_EQ(netFaults(net), "");
  // Three fixed tracks of the old way and the new one. Here a second way between the same pads is
  // no fault.
  EXPECT_EQ(count(item_kind_t::x_track) + count(item_kind_t::y_track), 4);
}

TEST_F(insert_path_t, BridgesAPartOfOneTrack) {
  board.pad(net, {0, 0});
  board.pad(net, {4000, 0});
  item_t& track = board.track(net, {0, 0}, {4000, 0});
  board.connect();
  // Both ends lie on the same track, so it is cut at 1000 and at 3000, and the stretch between the
  // cuts becomes the second way.
  insert(track, track, {{1000, 0}, {1000, 500}, {3000, 500}, {3000, 0}});
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(groups(), 1);
  // The level tracks are 0 to 1000, the bridge at y = 500 and 3000 to 4000. With the bridged
  // stretch still there it would be four.
  EXPECT_EQ(count(item_kind_t::x_track), 3) << "the bridged part is gone";
}

// What led to the old connection is taken away, but never copper that a component owns.
TEST_F(insert_path_t, RemovesTheStubThatLedToTheConnection) {
  component_t component;
  component.pins.resize(1);
  for (const bool owned : {false, true}) {
    net_t& other = board.net(owned ? "B" : "C");
    item_t& start = board.pad(other, {0, 0});
    item_t& stubEnd = board.via(other, {1000, 0});
    item_t& track = board.track(other, {1000, 0}, {2000, 0});
    item_t& far = board.pad(other, {2000, 0});
    if (owned) asPad(stubEnd).component = &component;
    board.link({&start});
    // The start pad stands alone in one group; via, track and far pad form the other. The
    // connection between start and via is the open place that the path will close.
    group_t* group = newGroup(other);
    group->root = &stubEnd;
    for (item_t* item : {&stubEnd, &track, &far}) item->group = group;
    board.link({&stubEnd, &track, &far});
    addItemToDesign(design, *createConnectionItem(design, &start, &stubEnd));
    ASSERT_EQ(netFaults(other), "");

    // The path goes straight to the far pad on layer 2, so the via and the track on layer 1 lead
    // nowhere afterwards.
    std::vector<item_t*> path{&board.track(other, {0, 0}, {2000, 0}, 2)};
    insertPathItems(design, start, far, {0, 0}, {2000, 0}, path);
    EXPECT_EQ(netFaults(other), "");
    // Without an owner, the two pads and the path remain. A via that belongs to a component has to
    // stay, and the track that ties it to the far pad stays with it, which makes five.
    EXPECT_EQ(itemsOf(other).size(), owned ? 5u : 3u);
  }
}

// The end of one track lies on another one that came later.
TEST_F(insert_path_t, JoinsTracksThatMeetWithoutAnotherOne) {
  item_t &pad = board.pad(net, {3000, 1000}), &end = board.junction(net, {1000, 0});
  board.link({&pad, &board.track(net, {3000, 1000}, {1000, 0}), &end});
  item_t &open = board.junction(net, {1000, 500}), &far = board.pad(net, {1000, -2000});
  // Runs down through (1000, 0), where `end` lies, though no contact says so yet. The connection
  // goes to the upper end at (1000, 500) instead.
  track_item_t& track = board.track(net, {1000, 500}, {1000, -2000});
  group_t* group = newGroup(net);
  group->root = &open;
  for (item_t* item : {&open, static_cast<item_t*>(&track), &far}) item->group = group;
  board.link({&open, &track, &far});
  addItemToDesign(design, *createConnectionItem(design, &end, &open));
  ASSERT_EQ(netFaults(net), "");

  // The path has no length: its one track serves to name the place and must not survive as an
  // item.
  EXPECT_TRUE(insert(end, track, {{1000, 0}, {1000, 0}}).empty());
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(groups(), 1);
  // Four is just enough for the two pads and the two tracks that now meet. The junctions and the
  // stretch above the meeting point have no place in it.
  EXPECT_EQ(itemsOf(net).size(), 4u);
}

// Paths between any two places of a net: it stays sound, and every insertion joins what it says.
TEST_F(insert_path_t, AnyNumberOfPathsKeepsTheNetSound) {
  std::mt19937 random(testSeed(5));
  for (int round = 0; round < 60; ++round) {
    board_fixture_t fresh("XYX");
    net_t& mesh = fresh.net("A");
    const auto place = [&] {
      return point_t{static_cast<coord_t>(random() % 10) * 1000, static_cast<coord_t>(random() % 10) * 1000};
    };
    std::set<std::pair<coord_t, coord_t>> taken;
    // Pads must not share a place. The set refuses a point drawn twice, and the loop goes on until
    // eight different ones are found.
    while (taken.size() < 8) {
      const point_t at = place();
      if (taken.emplace(at.x, at.y).second) fresh.pad(mesh, at);
    }
    fresh.connect();
    for (int step = 0; step < 25; ++step) {
      std::vector<item_t*> ends;
      // A connection is no copper, so a path cannot end on it. Tracks and junctions left by
      // earlier steps can be chosen, which makes the net more tangled with every step.
      for (item_t* item : itemsOf(mesh))
        if (item->kind != item_kind_t::connection) ends.push_back(item);
      item_t &a = *ends[random() % ends.size()], &b = *ends[random() % ends.size()];
      const auto pointOn = [&](const item_t& item) {
        const line_t line = itemEndPoints(item);
        // Two times out of three the middle, so that tracks are mostly met between their ends and
        // have to be split.
        return random() % 3 ? midPoint(line.start, line.end) : line.start;
      };
      // The path goes upright first and then level. If the points share an x or a y, one of the
      // legs has no length and is left out below.
      const point_t from = pointOn(a), to = pointOn(b), corner{from.x, to.y};
      if (from == to) continue;
      // A track can be met on its own layer and nowhere else, so it decides; between other items
      // the layer changes with the step from 1 to 3.
      const int layer = isTrack(a.kind) ? a.layers.low : (isTrack(b.kind) ? b.layers.low : 1 + step % 3);
      // Two tracks on different layers would need a via, which this path does not have.
      if (isTrack(b.kind) && b.layers.low != layer) continue;
      std::vector<item_t*> path;
      if (from != corner) path.push_back(&fresh.track(mesh, from, corner, layer));
      if (corner != to) path.push_back(&fresh.track(mesh, corner, to, layer));
      insertPathItems(fresh.design, a, b, from, to, path);
      ASSERT_EQ(netFaults(mesh), "") << "round " << round << " step " << step;
      size_t groups = 0;
      for (const group_t* group = mesh.groups; group; group = group->next) ++groups;
      // The connections have to join the groups as a tree: n groups need n - 1 of them. One more
      // would close a ring, one less would leave a group unreachable.
      ASSERT_EQ(groups, mesh.connections.size() + 1) << "round " << round << " step " << step;
    }
  }
}

}  // namespace
}  // namespace kavit
