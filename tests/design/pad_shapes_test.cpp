/*
 * Checks how a pad definition's record turns into outlines per layer, and which spans and
 * padstacks vias get. The shape tests fill a record, ask for its shapes through the fixture and
 * compare layers, outlines and the address of the cached set. The test of inner layers places a
 * via in the design, links and removes copper, and reads the widths back from the tree once the
 * layer parts are synced. The via tests set rules or a net's exceptions and compare the choices
 * made from them.
 */
#include "design/records/pad_shapes.h"

#include <gtest/gtest.h>

#include "design/editing/delete_item.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/records/via_spans.h"
#include "geometry/edge.h"

#include "board_fixture.h"

namespace kavit {
namespace {

const outline_t CIRCLE{circleEdge({0, 0}, 300)},
    SQUARE = board_fixture_t::rectangle({{-200, -200}, {200, 200}});

// The board is declared first and so destroyed last. An item that uses the definition must
// therefore be taken off the board within the test, or it would outlive what it points to.
struct pad_shapes_test_t : testing::Test {
  board_fixture_t board{"XYXY"};
  rif_pad_rec_t record{.name = "P"};
  pad_definition_t definition;

  pad_shapes_test_t() { definition.record = &record; }
  // Returns the set kept in the definition's cache, not a copy, so tests can compare addresses to
  // see whether a set was reused.
  const pad_shape_set_t& shapes(int side = 0, float angle = 0, bool mirrored = false,
                                bool layersApart = false) {
    return padstackShapesAt(board.design, definition, side, angle, mirrored, layersApart);
  }
};

TEST_F(pad_shapes_test_t, LayersWithTheSameOutlineShareAShape) {
  // Radius 50 is half the drill of 100 in the cases below.
  const outline_t hole{circleEdge({0, 0}, 50)};
  struct shape_t {
    layer_span_t layers;
    outline_t outline;
    bool hasCopper, innerDefault;
  };
  struct case_t {
    const char* name;
    int drill;
    std::vector<rif_pad_layers_t> stack;  // the last one in the file first
    bool layersApart;
    std::vector<shape_t> expected;
  };
  // Layers beyond the board are cut off and equal neighbours merge: 3 to 9 becomes 3 to 4 on four
  // layers, and with 1 to 2 of the same circle gives one shape on 1 to 4. With a drill, the layers
  // between the outer pads show the hole. Where two outlines start on layer 1, the one listed last
  // comes first.
  const case_t cases[] = {
      {"one outline", 0, {{{1, 4}, CIRCLE}}, false, {{{1, 4}, CIRCLE, true, false}}},
      {"the same one twice", 0, {{{3, 9}, CIRCLE}, {{1, 2}, CIRCLE}}, false, {{{1, 4}, CIRCLE, true, false}}},
      {"surface pad", 0, {{{1, 1}, SQUARE}}, false, {{{1, 1}, SQUARE, true, false}}},
      {"hole without copper inside",
       100,
       {{{4, 4}, SQUARE}, {{1, 1}, SQUARE}},
       false,
       {{{1, 1}, SQUARE, true, false}, {{2, 3}, hole, false, false}, {{4, 4}, SQUARE, true, false}}},
      {"copper inside only where connected",
       100,
       {{{1, 4}, CIRCLE}},
       true,
       {{{1, 1}, CIRCLE, true, false}, {{2, 3}, hole, true, true}, {{4, 4}, CIRCLE, true, false}}},
      {"two outlines on a layer",
       0,
       {{{1, 1}, SQUARE}, {{1, 2}, CIRCLE}},
       false,
       {{{1, 2}, CIRCLE, true, false}, {{1, 1}, SQUARE, true, false}}},
      {"nothing", 0, {}, false, {}},
  };
  for (const case_t& expected : cases) {
    SCOPED_TRACE(expected.name);
    // The cache does not notice a changed record. Without this, a case with the same arguments
    // would get the shapes of the case before it.
    definition.cache.clear();
    record.drill = expected.drill;
    record.uShapes = expected.stack;
    const std::vector<pad_shape_t>& found = shapes(0, 0, false, expected.layersApart).shapes;
    // Has to stop the test on a mismatch, as the loop below indexes both lists by the same count.
    ASSERT_EQ(found.size(), expected.expected.size());
    for (size_t i = 0; i < found.size(); ++i) {
      EXPECT_EQ(found[i].layers, expected.expected[i].layers);
      EXPECT_EQ(found[i].outline, expected.expected[i].outline);
      EXPECT_EQ(found[i].hasCopper, expected.expected[i].hasCopper);
      EXPECT_EQ(found[i].innerDefault, expected.expected[i].innerDefault);
    }
    for (int layer = 1; layer <= 4; ++layer)
      EXPECT_EQ(padstackOnLayer(board.design, definition, 0, layer),
                padstackShapeOnLayer(board.design, definition, 0, 0, false, layer) != nullptr);
  }
}

TEST_F(pad_shapes_test_t, ShapesAreKeptBySideAngleAndMirror) {
  record.uShapes = {{{1, 1}, SQUARE}};
  record.sShapes = {{{4, 4}, SQUARE}};
  const pad_shape_set_t& upright = shapes(0, 90);
  EXPECT_EQ(&shapes(0, 90), &upright);
  EXPECT_EQ(shapes(0, 90).shapes[0].layers, spanOf(1, 1));
  // Each call differs from the first in one argument, and half a degree is enough for a set of its
  // own.
  for (const pad_shape_set_t* other :
       {&shapes(0, 90.5), &shapes(0, 90, true), &shapes(1, 90), &shapes(0, 90, false, true)})
    EXPECT_NE(other, &upright);
  EXPECT_EQ(shapes(1, 90).shapes[0].layers, spanOf(4, 4));
}

TEST_F(pad_shapes_test_t, ShapesThatDoNotFillTheirBoxAreCutIntoStrips) {
  record.uShapes = {{{1, 1}, CIRCLE}, {{2, 2}, SQUARE}};
  EXPECT_EQ(shapes().shapes[0].rectangles, (std::vector<box_t>{{{-300, -300}, {300, 300}}}));
  // Angle 45 has not been asked for yet, so its set is made with this pitch.
  board.design.rules.minimumTrackPitch = 50;
  const pad_shape_t& turned = shapes(0, 45).shapes[1];
  ASSERT_EQ(turned.layers, spanOf(2, 2));
  // Half the diagonal of the square is 200 times the root of 2, or 282.8, which goes outward to
  // 283.
  EXPECT_EQ(turned.box, (box_t{{-283, -283}, {283, 283}}));
  EXPECT_GT(turned.rectangles.size(), 2u);
  EXPECT_EQ(turned.rectangles.back(), (box_t{{-1, -1}, {1, 1}}));  // where routes end
}

TEST_F(pad_shapes_test_t, InnerLayersHaveCopperWhereSomethingConnects) {
  design_t& design = board.design;
  design.rules.unconnectedVias = 1;
  record.drill = 100;
  record.uShapes = {{{1, 4}, CIRCLE}};
  net_t& net = board.net("A");
  pad_item_t& via = *createViaItem(design, net.groups, &definition, {0, 0}, {1, 4}, fix_state_t::unfixed);
  addItemToDesign(design, via);
  // Gives the widest part on a layer that owns its shape. The 9000 long track and the 1000 wide
  // area added below do not count, so the result is 100 for the hole or 600 for the pad.
  const auto widthOn = [&](int layer) {
    coord_t width = 0;
    design.tree.visit(WHOLE_RANGE, spanOf(layer, layer), [&](const item_part_t& part) {
      if (part.ownsShape) width = std::max(width, part.box.ur.x - part.box.ll.x);
      return false;
    });
    return width;
  };
  item_t& inner = board.track(net, {0, 0}, {9000, 0}, 2);
  board.link({&via, &inner});
  // The link alone makes the part needed. The width stays at 100 until the net is synced.
  EXPECT_TRUE(itemPresentOnLayer(design, via, 2));
  EXPECT_TRUE(layerPartNeeded(design, via, 2));
  EXPECT_FALSE(layerPartNeeded(design, via, 1));
  EXPECT_EQ(widthOn(2), 100);

  struct : design_events_t {
    int changes = 0;
    void itemLooksChanged(item_t&) override { ++changes; }
  } picture;
  design.listeners.push_back(&picture);
  // The part is added even while layer 2 is inactive, and the second sync finds nothing left to
  // do, so the count of changes stays at 1.
  for (const bool isActive : {false, true}) {  // the second time changes nothing
    setLayerActive(design, 2, isActive);
    syncNetLayerParts(design, net);
    EXPECT_EQ(picture.changes, 1);
    EXPECT_EQ(widthOn(1), 600);
    EXPECT_EQ(widthOn(2), 600);
    EXPECT_EQ(widthOn(3), 100);
    // Three shapes, for layer 1, layers 2 to 3 and layer 4, and the part added on layer 2.
    EXPECT_EQ(via.parts.size(), 4u);
  }
  EXPECT_FALSE(layerPartNeeded(design, via, 2));
  EXPECT_EQ(addPadLayerPart(design, via, 2), addPadLayerPart(design, via, 2));

  removeAndDeleteItem(design, &inner);
  // Syncing works both ways: with the track gone, the part on layer 2 goes too and the hole is
  // left.
  syncItemLayerParts(design, via);
  EXPECT_EQ(picture.changes, 2);
  // The listener is a local object and the board outlives it, so it must be off the list before
  // the test ends.
  design.listeners.clear();
  EXPECT_EQ(widthOn(2), 100);

  board.area(item_kind_t::copper, net, {{-500, -500}, {500, 500}}, spanOf(2, 2));
  addPadLayerPart(design, via, 2);
  syncItemLayerParts(design, via);
  EXPECT_EQ(widthOn(2), 600) << "joined to the area when the change is complete";

  design.layers[2].direction = 'P';  // where it does not come and go
  EXPECT_FALSE(layerPartNeeded(design, via, 2));
  // Null is a regular answer here, so callers have to expect it.
  EXPECT_EQ(addPadLayerPart(design, via, 2), nullptr);
  design.tree.check();
  removeAndDeleteItem(design, &via);  // before its definition ends
}

// --- Vias ---

TEST(ViaSpans, ChangesOfLayerTakeTheSpansThatTheRulesAllow) {
  struct case_t {
    bool through, blind;
    std::vector<layer_span_t> listed;
    bool spiral;
    int from, to;
    layer_span_t span;
    bool isSpiral = false;
  };
  const layer_span_t none;
  // A listed span is taken if it covers both layers, the smaller one first: 3 to 2 takes 1 to 3. A
  // spiral needs listed spans that meet on a layer: 1 to 2 and 2 to 4 give 1 to 4, whereas 1 to 2
  // and 3 to 4 give none. In the last case the spiral 1 to 3 goes before the through via 1 to 4.
  const case_t cases[] = {
      {true, false, {}, false, 2, 3, {1, 4}},
      {false, false, {}, false, 2, 3, none},
      {true, true, {}, false, 4, 2, {2, 4}},
      {true, true, {{1, 2}, {1, 3}}, false, 1, 2, {1, 2}},
      {true, true, {{1, 2}, {1, 3}}, false, 3, 2, {1, 3}},
      {false, true, {{1, 2}, {2, 4}}, false, 1, 4, none},
      {false, true, {{1, 2}, {2, 4}}, true, 1, 4, {1, 4}, true},
      {false, true, {{1, 2}, {3, 4}}, true, 1, 4, none},
      {true, true, {{1, 2}, {2, 3}}, true, 1, 3, {1, 3}, true},
  };
  for (const case_t& expected : cases) {
    board_fixture_t board("XYXY");
    board_rules_t& rules = board.design.rules;
    rules.throughVias = expected.through;
    rules.blindVias = expected.blind;
    rules.viaSpanMode = expected.listed.empty() ? 'U' : 'A';
    board.design.options.spiralVias = expected.spiral;
    // The rules keep spans by layer, so each is entered under every layer it contains: 1 to 3 goes
    // into the lists of 1, 2 and 3.
    for (size_t layer = 1; layer <= 4; ++layer)
      for (const layer_span_t span : expected.listed)
        if (span.contains(static_cast<int>(layer))) rules.viaSpans[layer].push_back(span);
    const via_choice_t choice = chooseViaSpan(board.design, expected.from, expected.to);
    EXPECT_EQ(choice.span, expected.span) << &expected - cases;
    EXPECT_EQ(choice.spiral, expected.isSpiral) << &expected - cases;
    // A single via cannot be a spiral, so a through via takes its place where allowed, and
    // otherwise there is none.
    const layer_span_t instead = expected.through ? layer_span_t{1, 4} : none;
    EXPECT_EQ(singleViaSpan(board.design, expected.from, expected.to),
              expected.isSpiral ? instead : expected.span)
        << &expected - cases;
  }
}

TEST(ViaSpans, NetsUseTheSmallestOfTheirViasThatCoversASpan) {
  board_fixture_t board("XYXYX");
  pad_definition_t standard, exact, small, large;
  net_t& net = board.net("A");
  net.record->via.target = &standard;
  // For 3 to 4 both 2 to 5 and 1 to 5 would do, and the smaller wins. The entry for 3 to 3 has no
  // padstack and covers none of the spans asked for.
  net.record->viaExceptions = {
      {{1, 5}, {"", &large}}, {{2, 5}, {"", &small}}, {{2, 3}, {"", &exact}}, {{3, 3}, {}}};
  EXPECT_EQ(viaPadstackForSpan(board.design, net, {2, 3}), &exact);
  EXPECT_EQ(viaPadstackForSpan(board.design, net, {3, 4}), &small);
  EXPECT_EQ(viaPadstackForSpan(board.design, net, {1, 2}), &large);
  net.record->viaExceptions.clear();
  EXPECT_EQ(viaPadstackForSpan(board.design, net, {1, 2}), &standard);
}

}  // namespace
}  // namespace kavit
