/*
 * Puts nets, which are trees of items linked through start and end contacts, under rerooting,
 * cutting, joining and walking, first on random meshes with loops and then on small nets made by
 * hand. A test builds its net on a fresh board_fixture_t, changes it through the connectivity
 * functions and, where the whole net matters, asks netFaults, which answers a sound net with an
 * empty string. The random test draws its meshes and its steps from one generator, so one more or
 * one fewer draw anywhere changes all that follows it.
 */
#include <gtest/gtest.h>
#include <random>
#include <set>

#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "support/test_seed.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

using contacts_t = std::multiset<std::pair<const item_t*, const item_t*>>;

// All contacts of a net without their directions.
contacts_t contactsOf(const net_t& net) {
  contacts_t contacts;
  // minmax orders the two addresses, so a contact gives the same pair whichever of its items is
  // the parent. The multiset also notices a contact that is there twice.
  for (const item_t* item : itemsOf(net))
    for (const item_t* child : item->end) contacts.insert(std::minmax<const item_t*>(item, child));
  return contacts;
}

// Junctions in a square with tracks between neighbours: a net with many loops.
net_t& meshNet(board_fixture_t& board, std::mt19937& random) {
  constexpr int SIDE = 5;
  net_t& net = board.net("MESH");
  std::vector<item_t*> nodes;
  for (int i = 0; i < SIDE * SIDE; ++i) {
    // Columns run along x and rows along y: i = 7 lies at {2000, 1000}.
    item_t& node = board.junction(net, {i % SIDE * 1000, i / SIDE * 1000});
    // Needs j < i, as the other node must already be in nodes; the new one is pushed only after
    // its links are made.
    const auto linkTo = [&](int j) {
      item_t& other = *nodes[static_cast<size_t>(j)];
      board.link({&other, &board.track(net, referencePoint(other), referencePoint(node)), &node});
    };
    const bool left = i % SIDE > 0, below = i >= SIDE;
    const bool both = random() % 3 == 0;
    // A node after the first gets at least one link to an earlier one, so the net hangs together.
    // An inner node gets both in about one case of three, and that second link closes a loop.
    if (left && (both || !below || random() % 2)) {
      linkTo(i - 1);
      if (below && both) linkTo(i - SIDE);
    } else if (below) {
      linkTo(i - SIDE);
    }
    nodes.push_back(&node);
  }
  return net;
}

// Joins two groups again where a connection stands between them.
void closeConnection(board_fixture_t& board, item_t& connection) {
  // Both ends are read while the connection still has its contacts; once it is detached and freed
  // there is nothing left to read them from.
  item_t* from = connection.start.first();
  item_t* to = connection.end.first();
  rerootAtItem(board.design, *from);
  detachAllContacts(connection);
  removeItemFromDesign(board.design, connection);
  board.design.store.free(&connection);
  // The group of to goes into that of from, so the new link lies within one group.
  mergeGroups(*from->group, to->group);
  linkItems(*from, *to);
}

TEST(NetWalk, RerootingCuttingAndJoiningKeepNetsWithLoopsSound) {
  std::mt19937 random(testSeed(7));
  for (int round = 0; round < 40; ++round) {
    board_fixture_t board;
    net_t& net = meshNet(board, random);
    ASSERT_EQ(netFaults(net), "") << "round " << round;
    // Gives null if nothing suits, and the joining step then does nothing because the net has no
    // connection to close.
    const auto pick = [&](auto&& suits) {
      std::vector<item_t*> found;
      for (item_t* item : itemsOf(net))
        if (suits(*item)) found.push_back(item);
      return found.empty() ? nullptr : found[random() % found.size()];
    };
    int connections = 0;
    for (int step = 0; step < 60; ++step) {
      const std::string where = "round " + std::to_string(round) + " step " + std::to_string(step);
      const auto isConnection = [](const item_t& item) { return item.kind == item_kind_t::connection; };
      switch (random() % 3) {
        case 0: {
          item_t* item = pick([&](const item_t& candidate) { return !isConnection(candidate); });
          const contacts_t before = contactsOf(net);
          rerootAtItem(board.design, *item);
          ASSERT_EQ(net.root, item) << where;
          // Rerooting turns contacts round but may neither lose nor add one. The tracks of the
          // mesh run between junctions, so no loop here needs a new junction.
          ASSERT_EQ(contactsOf(net), before) << where;
          break;
        }
        case 1: {
          item_t* track = pick([](const item_t& item) { return isTrack(item.kind) && !item.end.empty(); });
          // A null result means that no connection was put in, so the count stays; otherwise the
          // new item still has to be added to the design.
          if (item_t* cut = insertIntoConnection(board.design, *track, *track->end.first())) {
            addItemToDesign(board.design, *cut);
            ++connections;
          }
          break;
        }
        default:
          if (item_t* connection = pick(isConnection)) {
            closeConnection(board, *connection);
            --connections;
          }
      }
      ASSERT_EQ(netFaults(net), "") << where;
      ASSERT_EQ(static_cast<int>(net.connections.size()), connections) << where;
    }
  }
}

TEST(NetWalk, WalksVisitParentsOrChildrenFirstAndStayInTheGroup) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& root = board.pad(net, {0, 0});
  item_t& left = board.track(net, {0, 0}, {1000, 0});
  item_t& node = board.junction(net, {1000, 0});
  item_t& right = board.track(net, {0, 0}, {0, 1000});
  item_t& far = board.pad(net, {5000, 0});
  board.link({&root, &left, &node});
  board.link({&root, &right});
  item_t& connection = *createConnectionItem(board.design, &node, &far);
  addItemToDesign(board.design, connection);
  // A connection stands between two groups, so far needs a group of its own with itself as the
  // root before the net counts as sound.
  far.group = newGroup(net);
  far.group->root = &far;
  ASSERT_EQ(netFaults(net), "");

  // The newest contact comes first.
  EXPECT_EQ(itemsOf(net), (std::vector<item_t*>{&root, &right, &left, &node, &connection, &far}));
  // The walk of a group takes in the connection at its edge but stops before far, which belongs to
  // the next group.
  EXPECT_EQ(itemsOf(*root.group), (std::vector<item_t*>{&root, &right, &left, &node, &connection}));
  EXPECT_EQ(itemsOf(*far.group), (std::vector<item_t*>{&far}));

  std::vector<item_t*> childrenFirst;
  for (item_t* item = firstLeafOfNet(net.root); item;) {
    // The next item must be found while this one still has its contacts, for the walk goes on
    // through them.
    item_t* next = nextItemOfNetPostorder(*item);
    childrenFirst.push_back(item);
    detachAllContacts(*item);  // an item may go as soon as the walk has moved on
    item = next;
  }
  EXPECT_EQ(childrenFirst, (std::vector<item_t*>{&right, &far, &connection, &node, &left, &root}));
}

TEST(NetWalk, TrackRunsPassPlainViasAndEndOnDamagedNets) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& pad = board.pad(net, {0, 0});
  item_t& first = board.track(net, {0, 0}, {1000, 0});
  item_t& via = board.via(net, {1000, 0});
  item_t& second = board.track(net, {1000, 0}, {2000, 0}, 2);
  item_t& end = board.junction(net, {2000, 0}, 2);
  board.link({&pad, &first, &via, &second, &end});
  EXPECT_EQ(followTrack(second, AT_START), &via);
  EXPECT_EQ(followTrack(second, AT_END), &end);
  // The via has one track on either side, so the run goes through it to the track on the other
  // layer; the via itself is not listed.
  EXPECT_EQ(collectTrackRun(board.design, second), (std::vector<item_t*>{&second, &first}));
  // With a third track the via becomes a branch, and the run ends there.
  board.link({&via, &board.track(net, {1000, 0}, {1000, 1000})});
  EXPECT_EQ(collectTrackRun(board.design, second), (std::vector<item_t*>{&second}));

  track_item_t a(item_kind_t::x_track), b(item_kind_t::x_track), c(item_kind_t::x_track);
  // Following the ends from a leads to b, c, b and so on without a last item. What counts is that
  // the walk comes back at all, and with a track.
  linkItems(a, b);
  linkItems(b, c);
  linkItems(c, b);
  EXPECT_TRUE(isTrack(followTrack(a, AT_END)->kind));
  EXPECT_TRUE(isTrack(followTrack(c, AT_START)->kind));
  EXPECT_EQ(trackDirection(a), 1);
}

TEST(NetWalk, ALoopOfTracksGetsAJunctionWhenItIsTurned) {
  board_fixture_t board;
  net_t& net = board.net("A");
  item_t& pad = board.pad(net, {0, 0});
  item_t& up = board.track(net, {0, 0}, {0, 1000});
  item_t& across = board.track(net, {0, 1000}, {1000, 1000});
  item_t& back = board.track(net, {1000, 1000}, {0, 0});
  board.link({&pad, &up, &across, &back, &pad});
  // Turning the contact makes back a child of pad. Then pad leads to up on one side and through
  // back to across on the other, and the two meet at {0, 1000}, where a junction must take both
  // ends.
  reverseContact(board.design, pad, back);
  EXPECT_EQ(netFaults(net), "");
  const item_t* junction = up.end.first();
  ASSERT_EQ(junction->kind, item_kind_t::junction);
  EXPECT_EQ(referencePoint(*junction), (point_t{0, 1000}));
  EXPECT_EQ(junction, across.end.first());
}

TEST(NetWalk, MergedGroupsAddTheirWeightsUpToTheLimit) {
  board_fixture_t board;
  net_t& net = board.net("A");
  group_t* first = net.groups;
  group_t* second = newGroup(net);
  item_t& pad = board.pad(net, {0, 0});
  second->root = &pad;
  pad.group = second;
  first->weight = 2000000000;
  second->weight = 1000000000;
  // The sum would be 3000000000, more than a 32-bit int holds, so the weight stops at 2147483647.
  // The second group also leaves the list of the net.
  mergeGroups(*first, second);
  EXPECT_EQ(pad.group, first);
  EXPECT_EQ(first->weight, 2147483647);
  EXPECT_EQ(net.groups, first);
  EXPECT_EQ(first->next, nullptr);
}

}  // namespace
}  // namespace kavit
