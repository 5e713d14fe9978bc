/*
 * Checks the links between the items of a net: how they are made, replaced, handed to another
 * item, bridged and cut. An item keeps its contacts on two sides, start and end, and a link has to
 * be known to both partners. Most tests use one small net with a junction of three tracks, change
 * it through one function and then look at the sides, the group and the result of netFaults.
 */
#include <gtest/gtest.h>

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

// Two pads with a junction between them and a stub that hangs from it.
struct stub_board_t : board_fixture_t {
  net_t& a = net("A");
  item_t& left = pad(a, {0, 0});
  item_t& first = track(a, {0, 0}, {1000, 0});
  item_t& node = junction(a, {1000, 0});
  item_t& second = track(a, {2000, 0}, {1000, 0});
  item_t& right = pad(a, {2000, 0});
  item_t& stub = track(a, {1000, 0}, {1000, 500});
  stub_board_t() {
    // The order gives the direction: each item has the one before it at its start and the one
    // after it at its end. The stub is linked last and hangs from the end of the junction.
    link({&left, &first, &node, &second, &right});
    link({&node, &stub});
  }
};

TEST(Contacts, NewOnesComeFirstAndBothSidesFollow) {
  stub_board_t board;
  // The stub was linked after `second` and still stands first. Code that goes through contacts by
  // position depends on this.
  EXPECT_EQ(board.node.end.first(), &board.stub);
  EXPECT_EQ(contactSide(board.node, board.stub), AT_END);
  EXPECT_EQ(contactSide(board.stub, board.node), AT_START);
  EXPECT_EQ(contactSide(board.left, board.right), NOT_ATTACHED);
  EXPECT_EQ(countContacts(board.node).tracks, 3);
  EXPECT_EQ(soleAttachedTrack(board.left), &board.first);
  EXPECT_EQ(soleAttachedTrack(board.node), nullptr);
  EXPECT_TRUE(singleTrackEnd(board.left));
  EXPECT_FALSE(singleTrackEnd(board.node));

  // The contact keeps its place and direction.
  item_t& via = board.via(board.a, {1000, 0});
  replaceContact(board.node, board.second, via);
  EXPECT_EQ(board.node.end[1], &via);
  // `via` has taken the place of `second` at the junction, so `second` has to be hung below it
  // before the net is whole again.
  linkItems(via, board.second);
  EXPECT_EQ(netFaults(board.a), "");
  // Items that are not attached to each other have no contact to replace or to split; this is
  // refused and not passed over.
  EXPECT_THROW(replaceContact(board.left, board.right, board.node), failure_t);
  EXPECT_THROW(insertBetween(via, board.left, board.right), failure_t);
}

TEST(Contacts, AnotherItemTakesOverEverythingWithTheRoots) {
  stub_board_t board;
  // First an item in the middle, then the one from which the net is linked. The second case also
  // needs the root to pass to the new item.
  for (item_t* from : {&board.node, &board.left}) {
    item_t& via = board.via(board.a, referencePoint(*from));
    transferContacts(*from, via);
    EXPECT_TRUE(from->start.empty() && from->end.empty());
    EXPECT_EQ(netFaults(board.a), "");
    // Still six: the via has come in and the old item, now without contacts, is no longer reached.
    EXPECT_EQ(itemsOf(board.a).size(), 6u);
  }
}

TEST(Contacts, BridgingLeavesTheNeighboursAttachedToEachOther) {
  stub_board_t board;
  bridgeOverItem(board.node);
  // What hung below the junction moves up to the item above it.
  EXPECT_EQ(board.second.start.first(), &board.first);
  EXPECT_EQ(board.stub.start.first(), &board.first);
  EXPECT_TRUE(board.node.start.empty() && board.node.end.empty());
}

TEST(Contacts, RelinkingMovesWhatItsFlagsName) {
  // Without RELINK_CONNECTIONS a connection stays behind, even with RELINK_ALL. So RELINK_ALL |
  // RELINK_NOT_START moves the two tracks below, and RELINK_ALL | RELINK_NOT_END just the one
  // above. RELINK_SHARED_LAYER leaves the track on layer 2, as the junction `to` is on layer 1.
  const struct {
    int flags;
    int moved;  // of a track below, a track on another layer, a connection and the track above
    bool stillAttached;
  } cases[] = {
      {RELINK_CONNECTIONS, 1, true},
      {RELINK_SHARED_LAYER, 2, true},
      {RELINK_CONNECTIONS | RELINK_ALL, 4, true},
      {RELINK_ALL | RELINK_NOT_START, 2, true},
      {RELINK_ALL | RELINK_NOT_END, 1, true},
      {RELINK_DETACH, 0, false},
  };
  for (const auto& c : cases) {
    board_fixture_t board;
    net_t& net = board.net("A");
    item_t& via = board.via(net, {0, 0});
    item_t& to = board.junction(net, {0, 0});
    item_t& above = board.track(net, {-1000, 0}, {0, 0});
    board.link({&above, &via, &board.track(net, {0, 0}, {1000, 0})});
    board.link({&via, &board.track(net, {0, 0}, {0, 1000}, 2)});
    board.link({&via, &to});
    item_t& far = board.pad(net, {5000, 5000});
    addItemToDesign(board.design, *createConnectionItem(board.design, &via, &far));
    relinkContacts(board.design, via, to, c.flags);
    const bool attached = contactSide(via, to) != NOT_ATTACHED;
    // `via` itself counts among the contacts of `to` while the two are still attached, so it is
    // taken off.
    EXPECT_EQ(countContacts(to).total() - attached, c.moved) << "flags " << c.flags;
    EXPECT_EQ(attached, c.stillAttached) << "flags " << c.flags;
  }
}

TEST(Contacts, ACutFallsBetweenPointItemsAndOnlyOpensWhatFallsApart) {
  stub_board_t board;
  item_t* connection = insertIntoConnection(board.design, board.second, board.right);
  ASSERT_NE(connection, nullptr);
  addItemToDesign(board.design, *connection);
  EXPECT_EQ(netFaults(board.a), "");
  EXPECT_EQ(connection->end.first(), &board.right);
  // A connection has to end on a point item. `second` is a track, so a junction is put at its end,
  // at the same place as the pad; the box is a single point for that reason.
  EXPECT_EQ(connection->start.first()->kind, item_kind_t::junction);
  EXPECT_EQ(connection->box, (box_t{{2000, 0}, {2000, 0}}));
  EXPECT_NE(board.right.group, board.left.group);

  stub_board_t ring;
  // A second way on layer 2 closes a ring. Cutting one side leaves both pads joined, so no
  // connection is made and the group stays the same.
  ring.link({&ring.left, &ring.track(ring.a, {0, 0}, {2000, 0}, 2), &ring.right});
  group_t* group = ring.left.group;
  EXPECT_EQ(insertIntoConnection(ring.design, ring.second, ring.right), nullptr);
  EXPECT_EQ(netFaults(ring.a), "");
  EXPECT_EQ(ring.right.group, group);
}

}  // namespace
}  // namespace kavit
