/*
 * Builds small boards through board_fixture_t, lets connect() sort the items of a net into groups,
 * and checks the result. Groups are compared as text: groupsOf() goes along the net's list of
 * groups and has walkOf() turn each into letters, so an expected string fixes both the grouping
 * and the order of the walk. Where that order is of no interest, the length of the text is
 * compared instead. Items must be placed before connect() is called, since groups and contacts are
 * read only after it. netFaults() returns an empty string for a net that is in order.
 */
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

// What a walk over a group meets, as text: P pad, V via, T track, J junction, C copper.
std::string walkOf(const group_t& group) {
  // An item of a kind not tested here adds no letter, so a comparison of lengths would come out
  // short by one.
  std::string text;
  for (const item_t* item : itemsOf(group)) {
    if (isTrack(item->kind)) text += 'T';
    if (item->kind == item_kind_t::pad) text += 'P';
    if (item->kind == item_kind_t::via) text += 'V';
    if (item->kind == item_kind_t::junction) text += 'J';
    if (item->kind == item_kind_t::copper) text += 'C';
  }
  return text;
}

// Of all groups, the newest first.
std::string groupsOf(const net_t& net) {
  // The space between groups counts in the length: four items in one group give 4, in two groups
  // 5.
  std::string text;
  for (const group_t* group = net.groups; group; group = group->next)
    text += (text.empty() ? "" : " ") + walkOf(*group);
  return text;
}

// Tracks that run on over a pad are split when they are loaded.
bool endsAt(const item_t& track, const item_t& point) {
  // Compares points exactly. A track that only passes over the point with its middle gives false.
  const line_t ends = itemEndPoints(track);
  return ends.start == referencePoint(point) || ends.end == referencePoint(point);
}

struct connectivity_t : testing::Test {
  board_fixture_t board{"XYX"};
  // Refers into board, so it must be declared after it: members are initialised in the order of
  // their declaration.
  net_t& net = board.net("A");
};

TEST_F(connectivity_t, TracksThatContinueEachOtherNeedNoJunction) {
  board.pad(net, {0, 0});
  board.track(net, {0, 0}, {1000, 0});
  board.track(net, {1000, 1000}, {1000, 0});
  board.pad(net, {1000, 1000});
  board.connect();
  EXPECT_EQ(groupsOf(net), "PTTP");
  EXPECT_EQ(netFaults(net), "");
  // From either pad the first contact is a track, and the next is the other track. They meet at
  // (1000, 0), although the second track is drawn towards that point and not away from it.
  item_t& first = *net.root->end.first();
  EXPECT_EQ(contactPosition(first, *first.end.first()), (point_t{1000, 0}));
}

TEST_F(connectivity_t, BranchesAndLooseEndsGetJunctions) {
  board.pad(net, {0, 0});
  board.track(net, {0, 0}, {1000, 0});
  board.track(net, {1000, 0}, {2000, 0});
  board.track(net, {1000, 0}, {1000, 1000});
  board.connect();
  // Three tracks meet at (1000, 0), which gives the first J. The two tracks beyond it end loose at
  // (2000, 0) and (1000, 1000), and each gets a J of its own.
  EXPECT_EQ(groupsOf(net), "PTJTJTJ");
  EXPECT_EQ(netFaults(net), "");
}

TEST_F(connectivity_t, ARingClosesWithASecondParent) {
  board.pad(net, {0, 0});
  board.pad(net, {1000, 0});
  board.track(net, {0, 0}, {1000, 0});
  board.track(net, {0, 0}, {1000, 0}, 2);
  board.connect();
  // Two pads and two tracks in one group, with no junction added. A second group would bring a
  // space and make it 5.
  EXPECT_EQ(groupsOf(net).size(), 4u);
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(net.root->end.size(), 2);
}

TEST_F(connectivity_t, ItemsOnSeparateLayersAreSeparateGroups) {
  board.pad(net, {0, 0}, {1, 1});
  board.track(net, {0, 0}, {1000, 0}, 2);
  board.via(net, {1000, 0}, {2, 3});
  board.connect();
  // The pad is on layer 1 only and the track on layer 2, so they share a point but no layer, and
  // the track's start counts as loose. The via joins because layer 2 is in its span.
  EXPECT_EQ(groupsOf(net), "P JTV");  // an open connection leads from the pad to the track's end
}

// The rectangles that cover slanted copper reach beyond it.
TEST_F(connectivity_t, CopperHoldsTrackEndsThatLieInIt) {
  const outline_t triangle{lineSegment({0, 0}, {10000, 0}), lineSegment({10000, 0}, {0, 10000}),
                           lineSegment({0, 10000}, {0, 0})};
  const shape_list_t hole{board_fixture_t::rectangle({{1000, 1000}, {2000, 2000}})};
  const box_t island{{1200, 1200}, {1800, 1800}};  // is there, but joins nothing to what is around the hole
  item_t& copper = *createShapeOnLayers(board.design, item_kind_t::copper, net.groups, {1, 1},
                                        {triangle, board_fixture_t::rectangle(island)}, hole);
  addItemToDesign(board.design, copper);
  // The slanted side is the line x + y = 10000. (5000, 5000) lies on it and counts as inside;
  // (5050, 5050) is about 71 units beyond it, though well within the bounding box. (1500, 1500) is
  // in the hole and (1000, 1500) on the hole's edge, which still counts as copper.
  struct {
    point_t at;
    bool inside;
  } const cases[] = {{{3000, 3000}, true},  {{0, 5000}, true},     {{5000, 5000}, true},
                     {{5050, 5050}, false}, {{1500, 1500}, false}, {{1000, 1500}, true}};
  std::vector<item_t*> tracks;
  // Each track runs on 20000 to the right. The one from (1500, 1500) therefore crosses the copper
  // beyond x = 2000 and still must not be joined to it: only the ends count.
  for (const auto& c : cases) tracks.push_back(&board.track(net, c.at, {c.at.x + 20000, c.at.y}));
  EXPECT_FALSE(itemsConnected(board.design, copper, board.copper(net, island)));
  board.connect();
  for (const auto& c : cases) {
    // The position in cases is worked out from the address of c, so the loop has to take c by
    // reference. It matches tracks because these were added in the same order.
    item_t& track = *tracks[static_cast<size_t>(&c - cases)];
    EXPECT_EQ(itemsConnected(board.design, copper, track), c.inside) << c.at.x << "," << c.at.y;
    EXPECT_EQ(track.group == copper.group, c.inside) << c.at.x << "," << c.at.y;
  }
}

TEST_F(connectivity_t, ATrackWithoutLengthDoesNotTieAKnot) {
  board.pad(net, {0, 0});
  board.track(net, {0, 0}, {0, 0});
  board.track(net, {0, 0}, {1000, 0});
  board.connect();
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(groupsOf(net).size(), 5u);
}

TEST_F(connectivity_t, ANetOfPiecesOrWithoutAnyItem) {
  board.track(net, {0, 0}, {1000, 0});
  board.track(net, {0, 500}, {1000, 500});
  // The reference net is used again below, so adding a net must not move those that exist.
  net_t& empty = board.net("B");
  board.connect();
  EXPECT_EQ(groupsOf(net), "JTJ JTJ");
  EXPECT_EQ(net.root, net.groups->root);
  EXPECT_EQ(empty.groups, nullptr);
  EXPECT_EQ(empty.root, nullptr);
}

// Copper of every kind, strewn so that much of it touches: what hangs together must be one group.
TEST_F(connectivity_t, GroupsAreWhatHangsTogether) {
  std::mt19937 random(testSeed(11));
  const auto place = [&] {
    // Points lie on a grid of 8 by 8 with a step of 1000, so ends often coincide. Braces fix that
    // x is drawn before y, which keeps a board the same for the same seed.
    return point_t{static_cast<coord_t>(random() % 8) * 1000, static_cast<coord_t>(random() % 8) * 1000};
  };
  for (int round = 0; round < 60; ++round) {
    board_fixture_t strewn("XYX");
    net_t& mixed = strewn.net("A");
    for (int i = 0; i < 40; ++i) {
      const point_t from = place(), to = place();
      const int layer = 1 + static_cast<int>(random() % 3);
      // Over 40 turns this makes 10 pads, 4 pieces of copper and 20 tracks; some turns place
      // nothing, others both copper and a track. Copper with sides of 1500 also covers the
      // neighbouring grid points, but not those 2000 away.
      if (i % 4 == 0) strewn.pad(mixed, from, spanOf(layer, 3));
      if (i % 10 == 1) strewn.copper(mixed, {from, {from.x + 1500, from.y + 1500}}, layer);
      if (i % 4 > 1) strewn.track(mixed, from, to, layer);
    }
    // A copy taken before connect(), so the pairs below are of the placed items, whatever
    // connect() does to the list.
    const std::vector<item_t*> items = mixed.flatItems;
    strewn.connect();
    ASSERT_EQ(netFaults(mixed), "") << "round " << round;
    for (item_t* a : items)
      for (item_t* b : items) {
        if (a == b || !itemsConnected(strewn.design, *a, *b)) continue;
        // itemsConnected() may also hold where a track merely passes over a point item. Such a
        // pair need not share a group, so it is left out.
        if (isTrack(a->kind) && isPointItem(b->kind) && !endsAt(*a, *b)) continue;
        if (isTrack(b->kind) && isPointItem(a->kind) && !endsAt(*b, *a)) continue;
        ASSERT_EQ(a->group, b->group) << "round " << round << " " << itemKindName(a->kind) << " at "
                                      << a->box.ll.x << "," << a->box.ll.y << ", " << itemKindName(b->kind);
      }
  }
}

TEST_F(connectivity_t, SplittingATrackKeepsThePathWhole) {
  pad_item_t& left = board.pad(net, {0, 0});
  board.pad(net, {2000, 0});
  item_t& track = board.track(net, {0, 0}, {2000, 0}, 1, 100, 16383);
  board.connect();
  // At an end that already has an item nothing is split: that item is returned and the groups stay
  // as they were.
  EXPECT_EQ(splitTrackAt(board.design, track, left.position), &left);
  EXPECT_EQ(groupsOf(net), "PTP");

  // The groups are right straight after the split, with no further connect().
  item_t* middle = splitTrackAt(board.design, track, {1000, -1000});
  EXPECT_EQ(groupsOf(net), "PTJTP");
  EXPECT_EQ(netFaults(net), "");
  EXPECT_EQ(referencePoint(*middle), (point_t{1000, -1000}));
  // The ends (0, 0) and (2000, 0) and the point (1000, -1000) lie on a circle of radius 1000
  // around (1000, 0). The half next to the junction must keep that radius.
  EXPECT_EQ(edgeRadius(asTrack(*middle->end.first()).edge), 1000);
}

TEST_F(connectivity_t, TheLayersAndThePadOfACopperIsland) {
  item_t& left = board.copper(net, {{0, 0}, {2000, 2000}}, 2);
  item_t& right = board.copper(net, {{1000, 0}, {5000, 2000}}, 2);
  item_t& pad = board.pad(net, {500, 500});
  board.via(net, {4000, 1000}, {1, 2});
  board.connect();
  EXPECT_EQ(groupsOf(net).size(), 4u);
  // The pad at (500, 500) lies in the left copper only. It is found from the right one through
  // their overlap between x = 1000 and 2000.
  EXPECT_EQ(copperAreaPad(right), &pad);
  EXPECT_EQ(copperAreaPad(pad), nullptr);
  EXPECT_EQ(contactLayers(board.design, left).count, 3);
  EXPECT_TRUE(hasContactOnLayer(pad, 2));
  // The via of the same group reaches layer 1, but does not touch the pad. Only the pad's own
  // contacts count.
  EXPECT_FALSE(hasContactOnLayer(pad, 1));
}

}  // namespace
}  // namespace kavit
