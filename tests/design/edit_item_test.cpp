/*
 * Checks the operations that change one item in place: moving pads, areas and bond pads, bending
 * and widening tracks, and holding wire bonds. The fixture gives each test a fresh three-layer
 * board with a net "A". The tests build items by hand, link them, call one editing function and
 * then compare three things that have to agree: the item's own geometry, its records in the
 * spatial tree and whatever hangs on it, such as connections or a component's record.
 */
#include "design/editing/edit_item.h"

#include <gtest/gtest.h>

#include "design/connectivity/net_walk.h"
#include "design/items/wire_bonds.h"

#include "board_fixture.h"
#include "net_faults.h"

namespace kavit {
namespace {

struct edit_item_t : testing::Test {
  board_fixture_t board{"XYB"};
  design_t& design = board.design;
  net_t& net = board.net("A");

  // The items with a record on the layer around the point.
  std::set<const item_t*> itemsAt(point_t point, int layer = 1) {
    // A set, because an item may have several records that touch the point; it still counts once.
    std::set<const item_t*> found;
    design.tree.visit({point, point}, spanOf(layer, layer), [&](item_part_t& part) {
      found.insert(part.item);
      return false;
    });
    return found;
  }
};

TEST_F(edit_item_t, AMovedPadTakesItsConnectionsAlong) {
  item_t &pad = board.pad(net, {0, 0}), &other = board.pad(net, {2000, 0});
  board.link({&pad});
  // A connection runs between two groups, so the second pad gets one of its own with itself as the
  // root before the connection is made.
  other.group = newGroup(net);
  other.group->root = &other;
  item_t& connection = *createConnectionItem(design, &pad, &other);
  addItemToDesign(design, connection);
  moveItemToPoint(design, pad, {500, 3000});
  EXPECT_EQ(referencePoint(pad), (point_t{500, 3000}));
  EXPECT_TRUE(itemsAt({0, 0}).empty());
  EXPECT_EQ(itemsAt({500, 3000}), (std::set<const item_t*>{&pad}));
  // The box spans both ends again: (500, 3000) of the moved pad and (2000, 0) of the other.
  EXPECT_EQ(connection.box, (box_t{{500, 0}, {2000, 3000}}));
}

TEST_F(edit_item_t, AreasMoveWithTheirOutlines) {
  area_item_t& copper = board.copper(net, {{0, 0}, {4000, 4000}}, 1, {{{1000, 1000}, {2000, 2000}}});
  // The move has to put back as many records as it takes out; a leftover at the old place would
  // show in this number.
  const size_t records = design.tree.count();
  translateItem(design, copper, 10000, -500);
  design.tree.check();
  EXPECT_EQ(design.tree.count(), records);
  EXPECT_EQ(copper.box, (box_t{{10000, -500}, {14000, 3500}}));
  EXPECT_EQ(outlinesBox(copper.outline), copper.box);
  // The hole shifts with the copper: 1000 + 10000 and 1000 - 500 give the corner (11000, 500).
  EXPECT_EQ(outlinesBox(copper.holes), (box_t{{11000, 500}, {12000, 1500}}));
}

TEST_F(edit_item_t, ABondPadMovesInTheRecordOfItsTurnedComponent) {
  // The record holds offsets as they are before the turn. Turned by 90 degrees, (100, 0) becomes
  // (0, 100), where the pad is placed below. A move of 50 upwards on the board is therefore 50
  // more in dx, not in dy.
  rif_component_rec_t record{.rotation = 90, .bondPads = {{.pin = 1, .dx = 100, .dy = 0}}};
  component_t component;
  component.record = &record;
  pad_item_t& bondPad = *newPadItem(design, item_kind_t::bond_pad, net.groups, &board.roundPad(100), {0, 100},
                                    spanOf(1, 1), fix_state_t::unfixed);
  bondPad.component = &component;
  translateItem(design, bondPad, 0, 50);
  EXPECT_EQ(record.bondPads[0].dx, 150);
  EXPECT_EQ(record.bondPads[0].dy, 0);
  EXPECT_TRUE(component.modified) << "else undo would leave it there";
  // With the last argument set, the pad moves on to 100 + 50 + 50 = 200 while the record keeps its
  // 150.
  translateItem(design, bondPad, 0, 50, true);
  EXPECT_EQ(record.bondPads[0].dx, 150);
  EXPECT_EQ(bondPad.position, (point_t{0, 200}));
}

TEST_F(edit_item_t, ATrackRemainsTheSameItemWhateverItBecomes) {
  item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {9000, 0});
  item_t& track = board.track(net, {0, 0}, {9000, 0});
  board.link({&left, &track, &right});
  const struct {
    point_t end;
    item_kind_t kind;
  } cases[] = {{{9000, 6000}, item_kind_t::angled_track},
               {{0, 6000}, item_kind_t::y_track},
               {{6000, 6000}, item_kind_t::angled_track},
               {{6000, 0}, item_kind_t::x_track}};
  for (const auto& c : cases) {
    const point_t middle{c.end.x / 2, c.end.y / 2};
    // The end that is not at the origin is the one that moves. The same address has to come back,
    // since the contacts of both pads point to this track.
    EXPECT_EQ(moveTrackEndPoint(design, track, otherEndPoint(track, {0, 0}), c.end), &track);
    EXPECT_EQ(track.kind, c.kind);
    EXPECT_EQ(itemEndPoints(track), (line_t{{0, 0}, c.end}));
    // Level and upright tracks are their own record in the tree; an angled one needs parts, which
    // have to come and go as the kind changes.
    EXPECT_EQ(track.parts.empty(), c.kind != item_kind_t::angled_track);
    EXPECT_EQ(itemsAt(middle).count(&track), 1u);
    design.tree.check();
  }
  EXPECT_EQ(itemsOf(net), (std::vector<item_t*>{&left, &track, &right}));

  moveItemToPoint(design, right, {7000, 7000});
  // Moving the pad alone is not relied on to bring the track along; this call sets its ends to
  // where its contacts are now.
  snapTrackToContacts(design, track);
  EXPECT_EQ(itemEndPoints(track), (line_t{{0, 0}, {7000, 7000}}));
}

TEST_F(edit_item_t, WiderTracksHaveWiderBoxes) {
  track_item_t& level = board.track(net, {0, 0}, {1000, 0}, 1, 100);
  track_item_t& steep = board.track(net, {0, 0}, {9000, 6000}, 1, 100);
  const box_t narrow = steep.parts.at(0)->box;
  setTrackWidth(design, level, 301);
  setTrackWidth(design, steep, 301);
  // Half of 301 is 150.5, which is rounded up to 151 so that the box covers the whole copper.
  EXPECT_EQ(level.box, (box_t{{-151, -151}, {1151, 151}}));
  EXPECT_LT(steep.parts.at(0)->box.ll.x, narrow.ll.x);
  design.tree.check();
}

TEST_F(edit_item_t, WireBondsAreHeldForAsLongAsAnOperationLasts) {
  // Layer 3 is the "B" of the fixture's "XYB", which makes this track a wire bond, and the via is
  // where it lands.
  item_t &pad = board.pad(net, {0, 0}), &wire = board.track(net, {0, 0}, {1000, 0}, 3);
  item_t &via = board.via(net, {1000, 0}), &track = board.track(net, {1000, 0}, {2000, 0});
  board.link({&pad, &wire, &via, &track});
  {
    held_items_t held;
    for (item_t* item : itemsOf(net)) held.holdWireBondItem(design, *item);
    EXPECT_EQ(wire.fixState, fix_state_t::held);
    EXPECT_EQ(via.fixState, fix_state_t::held);
    EXPECT_EQ(pad.fixState, fix_state_t::fixed);
    EXPECT_EQ(track.fixState, fix_state_t::unfixed);
  }
  EXPECT_EQ(wire.fixState, fix_state_t::unfixed);
  EXPECT_EQ(via.fixState, fix_state_t::unfixed);
  EXPECT_EQ(pad.fixState, fix_state_t::fixed);
  setObjectFixState(design, via, fix_state_t::preroute);
  {
    held_items_t held;
    held.hold(design, pad);
    held.hold(design, via);
    held.hold(design, track);
    // A state set during the hold wins: the end of the block gives back the old state to items
    // that are still held and leaves this one fixed.
    setObjectFixState(design, track, fix_state_t::fixed);
  }
  EXPECT_EQ(pad.fixState, fix_state_t::fixed);
  EXPECT_EQ(via.fixState, fix_state_t::preroute);
  EXPECT_EQ(track.fixState, fix_state_t::fixed) << "it took the place of a fixed one";

  design.rules.minBondLength = 1000;
  design.rules.maxBondLength = 1500;
  // The wire is exactly 1000 long, so the lower limit itself is in range; 1501 below is one more
  // than the upper limit.
  EXPECT_TRUE(trackLengthInRange(design, wire));
  setTrackEnds(design, wire, {0, 0}, {1501, 0});
  EXPECT_FALSE(trackLengthInRange(design, wire));
}

}  // namespace
}  // namespace kavit
