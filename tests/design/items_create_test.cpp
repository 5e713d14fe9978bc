/*
 * Checks how items come into being: the rectangles that stand for a track in the spatial tree, the
 * kind, box and parts of tracks, areas and pad stacks, and the store that owns the items. An item
 * either is its own record, when one box says it all, or carries parts of which each covers a
 * piece on some layers. The tests compare these records with the copper they stand for. The
 * rectangles are tried with random lines, the rest with small examples worked out by hand.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

#include "design/items/track_rectangles.h"
#include "geometry/coordinate.h"
#include "support/test_seed.h"

#include "board_fixture.h"

namespace kavit {
namespace {

// The boxes count together: the point may lie in whichever of them, as a staircase covers a
// slanted track piece by piece.
bool contains(const std::vector<box_t>& boxes, point_t p) {
  return std::any_of(boxes.begin(), boxes.end(), [&](const box_t& box) { return pointInBox(p, box); });
}

TEST(CreateItem, RectanglesOfATrackCoverItsCopperAndTellItsEndsApart) {
  std::mt19937 random(testSeed(3));
  // Both limits are included, so a width of 0 and a step of 1 do occur.
  const auto between = [&](int low, int high) { return std::uniform_int_distribution(low, high)(random); };
  for (int round = 0; round < 3000; ++round) {
    const line_t line{{between(-9000, 9000), between(-9000, 9000)},
                      {between(-9000, 9000), between(-9000, 9000)}};
    const coord_t width = between(0, 2000), step = between(1, 3000);
    const char direction = "XYU"[between(0, 2)];
    const std::vector<box_t> boxes = trackRectangles(line, width, direction, step);
    SCOPED_TRACE(testing::Message() << "(" << line.start.x << "," << line.start.y << ")-(" << line.end.x
                                    << "," << line.end.y << ") width " << width << " step " << step
                                    << direction);
    // A small step on a long line would ask for thousands of rectangles; their number has to stay
    // limited however the step is chosen.
    ASSERT_LE(boxes.size(), static_cast<size_t>(MAX_STAIRCASE_STEPS + 2));
    const double length = pointDistanceD(line.start, line.end);
    // The samples run from one end to the other, and i % 3 - 1 takes turns between one edge, the
    // centre line and the other edge: with a width of 100 the sides are -50, 0 and 50.
    for (int i = 0; i < 60; ++i) {
      // A point of the outline or on the centre line, rounded towards the centre line.
      const double along = i / 59.0, side = width / 2.0 * (i % 3 - 1);
      const double x = line.start.x + (line.end.x - line.start.x) * along,
                   y = line.start.y + (line.end.y - line.start.y) * along;
      // The direction of the line, turned by a right angle and scaled to `side`. For a line from
      // (0, 0) to (1000, 0) and side 50 this gives (0, 50).
      const double dx = -(line.end.y - line.start.y) / length * side,
                   dy = (line.end.x - line.start.x) / length * side;
      ASSERT_TRUE(contains(
          boxes, {static_cast<coord_t>(std::round(x + dx)), static_cast<coord_t>(std::round(y + dy))}))
          << "at " << along << " side " << side;
      // The same 60 steps go once around each round end. The radius is width / 2 in whole numbers,
      // so a width of 101 is tried with 50.
      const double turn = 2 * std::numbers::pi * along;
      for (const point_t end : {line.start, line.end})
        ASSERT_TRUE(contains(boxes, {static_cast<coord_t>(end.x + width / 2 * std::cos(turn)),
                                     static_cast<coord_t>(end.y + width / 2 * std::sin(turn))}));
    }
    // Just angled tracks have their ends told apart by records: the first box holds the start, the
    // last one holds the end and must not reach back to the start.
    if (trackKind({line.start, line.end}) != item_kind_t::angled_track) continue;
    EXPECT_TRUE(pointInBox(line.start, boxes.front()));
    EXPECT_TRUE(pointInBox(line.end, boxes.back()) && !pointInBox(line.start, boxes.back()));
  }
}

TEST(CreateItem, TracksTakeTheirKindBoxAndPartsFromTheirEdge) {
  board_fixture_t board("XB");
  net_t& net = board.net("A");
  // Half of 101 is rounded up to 51. A track without length counts as level. The arc between (0,
  // 0) and (1000, 0) bulges downwards by its radius of 500, and half the width comes on top, hence
  // -550.
  const struct {
    edge_t edge;
    coord_t width;
    int layer;
    item_kind_t kind;
    box_t box;
    bool parts;
  } cases[] = {
      {{{1000, 0}, {0, 0}}, 101, 1, item_kind_t::x_track, {{-51, -51}, {1051, 51}}, false},
      {{{0, 0}, {0, 0}}, 100, 1, item_kind_t::x_track, {{-50, -50}, {50, 50}}, false},
      {{{0, 500}, {0, 0}}, 0, 1, item_kind_t::y_track, {{0, 0}, {0, 500}}, false},
      {{{0, 0}, {900, 900}}, 100, 1, item_kind_t::angled_track, {{-50, -50}, {950, 950}}, true},
      {{{0, 0}, {900, 900}}, 100, 2, item_kind_t::angled_track, {{-50, -50}, {950, 950}}, true},
      {{{0, 0}, {1000, 0}, 16383}, 100, 1, item_kind_t::curved_track, {{-50, -550}, {1050, 50}}, true},
  };
  for (const auto& c : cases) {
    track_item_t& track =
        *createTrack(board.design, net.groups, c.edge, c.width, c.layer, fix_state_t::preroute);
    EXPECT_EQ(track.kind, c.kind);
    EXPECT_EQ(track.box, c.box) << itemKindName(c.kind);
    EXPECT_EQ(!track.parts.empty(), c.parts) << itemKindName(c.kind);
    // Relies on the order of item_kind_t: the kinds before angled_track are those that one box
    // describes exactly.
    EXPECT_EQ(track.selfContained, trackKind(c.edge) < item_kind_t::angled_track);
    // Wire bonds are never fixed.
    EXPECT_EQ(track.fixState, c.layer == 2 ? fix_state_t::unfixed : fix_state_t::preroute);
  }
}

TEST(CreateItem, AreasLieOnEachLayerOfTheirSpanWithoutTheirCutOuts) {
  board_fixture_t board("XYX");
  net_t& net = board.net("A");
  const box_t square{{0, 0}, {9000, 9000}}, hole{{3000, 3000}, {6000, 6000}};
  item_t& copper = board.area(item_kind_t::copper, net, square, spanOf(2, 200), {hole});
  // The span asked for reaches to layer 200; the board has three layers, so it is cut to 2 and 3.
  EXPECT_EQ(copper.layers, spanOf(2, 3));
  EXPECT_EQ(copper.box, square);
  EXPECT_TRUE(pointInItemBox({1000, 1000}, copper));
  // The hole is inside the copper's box but in none of its parts. A test against the box alone
  // would call it copper.
  EXPECT_FALSE(pointInItemBox({4500, 4500}, copper));
  EXPECT_FALSE(pointInItemBox({9500, 1000}, copper));
  for (const item_part_t* part : copper.parts) {
    EXPECT_EQ(part->layers.low, part->layers.high);
    EXPECT_TRUE(part->qualifier) << "all copper: routes may end there";
  }
  // Both layers get the same pieces, so one half of the parts lies on layer 2 and the other on
  // layer 3.
  EXPECT_EQ(std::count_if(copper.parts.begin(), copper.parts.end(),
                          [](const item_part_t* part) { return part->layers.low == 2; }),
            static_cast<long>(copper.parts.size() / 2));

  const item_t& plane = board.area(item_kind_t::power_plane, net, square, spanOf(3, 3));
  // A full rectangle on one layer needs no parts: its box is already exact.
  EXPECT_TRUE(plane.selfContained && plane.parts.empty());
  // Layers 4 to 9 do not exist on this board. An area with no layer left, or with no surface left
  // as below, gives null instead of an empty item, so callers have to expect it.
  EXPECT_EQ(createShapeOnLayers(board.design, item_kind_t::copper, net.groups, spanOf(4, 9),
                                {board.rectangle(square)}, {}),
            nullptr);
  EXPECT_EQ(createShapeOnLayers(board.design, item_kind_t::no_track_area, net.groups, spanOf(1, 1),
                                {board.rectangle(hole)}, {board.rectangle(square)}),
            nullptr)
      << "nothing is left of it";

  // An outline keeps copper in: what counts is everything around it.
  const item_t& outline = board.area(item_kind_t::board_outline, net, square, spanOf(1, 1));
  EXPECT_TRUE(pointInItemBox({-1, 100}, outline));
  EXPECT_FALSE(pointInItemBox({4500, 4500}, outline));
}

TEST(CreateItem, PadStacksBecomeOneRecordOrOneAShape) {
  board_fixture_t board("XYX");
  net_t& net = board.net("A");
  const item_t& via = board.via(net, {5000, 5000});
  // One round shape through the whole stack fits into a single record, the via itself.
  EXPECT_TRUE(via.ownsShape && via.selfContained && via.parts.empty());
  EXPECT_EQ(via.box, (box_t{{4900, 4900}, {5100, 5100}}));

  // A cross that does not fill its box on the outer layers, nothing on the second.
  const box_t box{{-100, -100}, {100, 100}}, mark{{-1, -1}, {1, 1}}, across{{-100, -20}, {100, 20}};
  pad_shape_set_t set;
  // Layers 1 and 3 have the same cross: a bar, and a small mark in its middle. Layer 2 has an
  // entry of its own that stands for no copper.
  set.shapes = {{spanOf(1, 1), {}, box, {across, mark}},
                {spanOf(2, 2), {}, {}, {box_t{}}, false},
                {spanOf(3, 3), {}, box, {across, mark}}};
  pad_definition_t definition;
  pad_item_t& pad = *newPadItem(board.design, item_kind_t::bond_pad, net.groups, &definition, {1000, 0},
                                spanOf(1, 3), fix_state_t::fixed);
  component_t component;
  pad.component = &component;
  addPadStackShapes(board.design, pad, set);
  EXPECT_FALSE(pad.ownsShape);
  // A layer with a cross gives three parts: the shape with its whole box, then the bar, then the
  // mark. Layer 2 gives one, so the order is 0 to 2 for layer 1, 3 for layer 2 and 4 to 6 for
  // layer 3.
  ASSERT_EQ(pad.parts.size(), 7u);
  EXPECT_EQ(pad.box, (box_t{{900, -100}, {1100, 100}}));
  EXPECT_EQ(pad.parts[1]->box, (box_t{{900, -20}, {1100, 20}}));
  EXPECT_EQ(pad.parts[2]->shapeOwner, pad.parts[0]);
  EXPECT_TRUE(pad.parts[2]->qualifier) << "a route may end in the middle";
  EXPECT_FALSE(pad.parts[1]->qualifier);
  EXPECT_EQ(partOnLayer(pad, 3), pad.parts[4]);
  for (const int layer : {1, 2, 3}) EXPECT_EQ(itemPresentOnLayer(board.design, pad, layer), layer != 2);

  // A part that comes late stands with its shape.
  item_part_t* late = addLayerPart(board.design, pad, pad.parts[0], across, spanOf(1, 1), false);
  // It goes behind the last part of its shape and not to the end of the list, so the parts of a
  // shape stay together. The later ones move up by one, and layer 3 now starts at 5.
  EXPECT_EQ(pad.parts[3], late);

  board.link({&pad, &board.track(net, {1000, 0}, {3000, 0})});
  // The copy stays in the group but gets neither contacts nor component, since those would have to
  // know of it too.
  pad_item_t& copy = asPad(*duplicateItem(board.design, pad));
  EXPECT_TRUE(copy.start.empty() && copy.end.empty());
  EXPECT_EQ(copy.component, nullptr);
  EXPECT_EQ(copy.group, pad.group);
  ASSERT_EQ(copy.parts.size(), pad.parts.size());
  for (size_t i = 0; i < copy.parts.size(); ++i) {
    EXPECT_EQ(copy.parts[i]->item, &copy);
    EXPECT_EQ(copy.parts[i]->box, pad.parts[i]->box);
  }
  // The owner has to be the part at the same position in the copy. A pointer taken over as it was
  // would lead into the original.
  EXPECT_EQ(copy.parts[6]->shapeOwner, copy.parts[5]);
}

TEST(ItemStore, HandlesOutliveTheirItems) {
  item_store_t store;
  item_t* first = store.add(std::make_unique<item_t>(item_kind_t::junction));
  const item_handle_t handle = store.handle(first);
  EXPECT_EQ(store.find(handle), first);
  store.free(first);
  const item_t* second = store.add(std::make_unique<item_t>(item_kind_t::junction));
  // The new item may sit in the slot that the first one left. The old handle must not find it
  // there, so a slot number alone is not enough to tell them apart.
  EXPECT_EQ(store.find(handle), nullptr);
  EXPECT_EQ(store.find(store.handle(second)), second);
  EXPECT_EQ(store.find(item_handle_t{}), nullptr);
  store.add(std::make_unique<item_t>(item_kind_t::junction));
  store.clear();
  EXPECT_EQ(store.count(), 0u);
  // After clear() the slots are given out from 0 again, in order.
  for (const uint32_t slot : {0, 1, 2})
    EXPECT_EQ(store.add(std::make_unique<item_t>(item_kind_t::junction))->slot, slot) << "as in a new store";
}

}  // namespace
}  // namespace kavit
