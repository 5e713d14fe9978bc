/*
 * Builds small boards from a string of layer letters and checks what the design derives from them.
 * The first tests read the layer tables, then change single layers and look at how directions,
 * counts, drawing order and listeners follow. The last one goes on from the layers to the board
 * record and checks the via rules that readRouterSettings makes of both, so the layers have to be
 * set before it is called.
 */
#include <gtest/gtest.h>

#include "design/design.h"

namespace kavit {
namespace {

// One letter a layer, from layer 1 on; a blank is a layer that the board does not have.
void setLayers(design_t& design, std::string_view letters) {
  // A blank adds no layer but still uses up its number, so "X AB" gives layers 1, 3 and 4. The
  // tables are built once all the layers are in.
  for (size_t i = 0; i < letters.size(); ++i)
    if (letters[i] != ' ')
      design.description.layers.push_back({.number = static_cast<layer_t>(i + 1), .letter = letters[i]});
  buildLayerTables(design);
}

TEST(Layers, TablesFollowTheLettersOfTheFile) {
  // In "BBXUBNB" the current layer is 3, the first that is no bond layer; X and U are the two
  // routing layers with mask 1 | 4. The bond layers at the end span 5 to 7, across the N between
  // them. Planes count as routing layers here: "PXY" has three.
  struct {
    std::string_view letters;
    int current, routing, mask;
    layer_span_t upperBond, lowerBond;
  } const cases[] = {
      {"PXY", 2, 3, 16 | 1 | 2, {0, 0}, {0, 0}}, {"PNP", 3, 2, 16, {0, 0}, {0, 0}},
      {"NN", 0, 0, 0, {0, 0}, {0, 0}},           {"BBXUBNB", 3, 2, 1 | 4, {1, 2}, {5, 7}},
      {"X AB", 1, 2, 1 | 8, {0, 0}, {4, 4}},
  };
  for (const auto& c : cases) {
    design_t design;
    setLayers(design, c.letters);
    EXPECT_EQ(design.layers.current(), c.current) << c.letters;
    EXPECT_EQ(design.layers.routingLayers, c.routing) << c.letters;
    EXPECT_EQ(design.layers.directionMask, c.mask) << c.letters;
    EXPECT_EQ(design.layers.upperBond, c.upperBond) << c.letters;
    EXPECT_EQ(design.layers.lowerBond, c.lowerBond) << c.letters;
  }
}

TEST(Layers, AnInactiveLayerIsNotRoutedButAPlaneStaysAPlane) {
  struct counter_t : design_events_t {
    int changes = 0;
    void layersChanged() override { ++changes; }
  } counter;
  design_t design;
  setLayers(design, "XYPB");
  // The design keeps the address, so the counter is declared before it and outlives it.
  design.listeners.push_back(&counter);
  for (int layer = 1; layer <= 4; ++layer) setLayerActive(design, layer, false);
  std::string directions;
  for (int layer = 1; layer <= 4; ++layer) directions += design.layers[layer].direction;
  EXPECT_EQ(directions, "NNPN");
  EXPECT_EQ(design.layers.routingLayers, 1);

  setLayerActive(design, 2, true);
  setLayerBias(design, 2, nextBiasName("Y bias"));
  EXPECT_EQ(design.layers[2].direction, 'U');
  setLayerBias(design, 2, "no such bias");
  EXPECT_EQ(design.layers[2].letter, 'U');
  // Seven calls were made, four in the loop and three after it; six of them tell the listeners.
  EXPECT_EQ(counter.changes, 6);
}

TEST(Layers, PositionsCountOnlyTheLayersOfTheBoard) {
  design_t design;
  setLayers(design, "X YPN");
  // Layers 1, 3, 4 and 5 stand at positions 1 to 4. layerIndex goes from position to layer number,
  // indexLayer the other way, and both give 0 for what is not there.
  EXPECT_EQ(layerIndex(design.layers, 2), 3);
  EXPECT_EQ(layerIndex(design.layers, 5), 0);
  EXPECT_EQ(indexLayer(design.layers, 5), 4);
  EXPECT_EQ(indexLayer(design.layers, 2), 0);
  EXPECT_EQ(countRoutingLayers(design.layers), 2);

  EXPECT_EQ(design.layers.order, (std::vector<layer_t>{5, 4, 3, 1}));
  // The current layer moves to the end of the order and the others keep their places.
  setCurLayer(design, 4);
  EXPECT_EQ(design.layers.order, (std::vector<layer_t>{5, 3, 1, 4}));
  // Above layer 4 there is just the N layer 5, so the search stays at 4 and does not start again
  // at layer 1.
  EXPECT_EQ(nextActiveLayer(design.layers), 4);
  EXPECT_EQ(previousActiveLayer(design.layers), 3);

  design.layers[3].name = "inner";
  EXPECT_EQ(layerString(design.layers, 3), "3  (inner)         ");
  EXPECT_EQ(layerString(design.layers, 0), std::string(19, ' '));
}

TEST(BoardRules, ViaRulesDecideAboutThroughViasAndTheirGrid) {
  // Without a via grid the track grid is taken, and without any vias the grid is 0. With mode A
  // the layer pairs decide: {2, 9} is dropped on a board of four layers, and {1, 4} makes through
  // vias possible.
  struct {
    rif_board_rec_t board;
    bool through;
    coord_t viaGrid;
    std::vector<layer_span_t> spansOfLayer2;
  } const cases[] = {
      {{.trackGrid = 50}, false, 0, {}},
      {{.normalVias = true, .trackGrid = 50}, true, 50, {}},
      {{.normalVias = true, .trackGrid = 50, .viaGrid = 75}, true, 75, {}},
      {{.buriedVias = true, .trackGrid = 50}, true, 50, {}},
      {{.buriedVias = true, .buriedMode = 'A', .layerPairs = {{1, 3}, {2, 3}, {2, 9}}, .trackGrid = 50},
       false,
       50,
       {{2, 3}, {1, 3}}},
      {{.buriedVias = true, .buriedMode = 'A', .layerPairs = {{1, 4}, {3, 4}}, .trackGrid = 50},
       true,
       50,
       {{1, 4}}},
  };
  for (const auto& c : cases) {
    design_t design;
    setLayers(design, "XYXY");
    design.description.board = c.board;
    readRouterSettings(design);
    const std::string where = "case " + std::to_string(&c - cases);
    EXPECT_EQ(design.rules.throughVias, c.through) << where;
    EXPECT_EQ(design.rules.viaGrid, c.viaGrid) << where;
    EXPECT_EQ(design.rules.viaSpans[2], c.spansOfLayer2) << where;
    EXPECT_EQ(design.rules.componentLayers, (std::array<layer_t, 2>{1, 4})) << where;
  }
}

}  // namespace
}  // namespace kavit
