/*
 * Loads a board written as text, with one part placed once on each side, and checks the areas that
 * the two components receive. The first test follows position, layers and the part's flags, the
 * second the net that copper gets. Both address the areas by index, so they depend on the order in
 * which partWithAreas lists them.
 */
#include <gtest/gtest.h>

#include "design/items/item_geometry.h"
#include "design/records/component_pads.h"
#include "geometry/shape.h"

#include "loaded_design.h"

namespace kavit {
namespace {

// Gives the number of edges and then the edges anticlockwise, each starting where the last one
// ended, with a bulge of 0.
std::string rectangle(coord_t left, coord_t bottom, coord_t right, coord_t top) {
  const auto edge = [](coord_t x1, coord_t y1, coord_t x2, coord_t y2) {
    return std::to_string(x1) + " " + std::to_string(y1) + " " + std::to_string(x2) + " " +
           std::to_string(y2) + " 0 ";
  };
  return " 4 " + edge(left, bottom, right, bottom) + edge(right, bottom, right, top) +
         edge(right, top, left, top) + edge(left, top, left, bottom);
}

// A part with one pin and an area of every kind, on both sides.
std::string partWithAreas(const std::string& partFlags) {
  // The third copper shape becomes two areas: a frame between 500 and 900, and an island of 200
  // inside its cut-out. With two keep-outs and two plain rectangles the first side has six areas.
  const std::string keepOuts =
      "trn 1 4" + rectangle(100, 0, 300, 100) + "vin 2 3" + rectangle(100, 0, 300, 100);
  return boardText("1 X 2 Y 3 X 4 Y") + ".net \"A\" U S 10 V \"\" " +
         ".pad \"P\" 0 1 1 1 -50 0 50 0 32766 S 4 4 1 -50 0 50 0 32766 .sym \"S\" 1 \"a\" 0 0 U " + keepOuts +
         "cop 1 1" + rectangle(0, 0, 200, 100) + "cop 4 4" + rectangle(0, 0, 200, 100) + "cop 1 1" +
         rectangle(-900, -900, 900, 900) + rectangle(-200, -200, 200, 200) + "C" +
         rectangle(-500, -500, 500, 500) + "S txt 4 4" + rectangle(100, 0, 300, 100) +
         ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0 " + partFlags +
         " .com \"U\" \"T\" \"a\" 1000 2000 90 0 .com \"V\" \"T\" \"a\" 1000 2000 90 1 .con \"A\" \"U\" 1 ";
}

TEST(ComponentAreas, LieWhereTheComponentAndItsPartPutThem) {
  const auto design = loadText(partWithAreas("NO_VIA COMP_LAYER"));
  const std::vector<item_t*>& areas = findComponent(*design, "U")->areas;
  ASSERT_EQ(areas.size(), 6u);
  EXPECT_EQ(areas[0]->kind, item_kind_t::no_track_area);
  EXPECT_EQ(areas[0]->layers, spanOf(1, 4));
  // The quarter turn takes (x, y) to (-y, x): x from 100 to 300 and y from 0 to 100 become -100 to
  // 0 and 100 to 300, and then (1000, 2000) is added.
  EXPECT_EQ(areas[0]->box, (box_t{{900, 2100}, {1000, 2300}}));
  EXPECT_EQ(areas[1]->layers, spanOf(1, 1));  // the component's own layer only

  const std::vector<item_t*>& below = findComponent(*design, "V")->areas;
  ASSERT_EQ(below.size(), 1u);
  EXPECT_EQ(below[0]->kind, item_kind_t::text);
  EXPECT_EQ(below[0]->box, (box_t{{1000, 2100}, {1100, 2300}}));  // turned, then mirrored

  const auto without = loadText(partWithAreas("NO_TRACK NONE NO_VIA NONE"));
  // NONE removes both keep-outs; the four pieces of copper stay.
  EXPECT_EQ(findComponent(*without, "U")->areas.size(), 4u);
}

TEST(ComponentAreas, CopperThatReachesAPadBelongsToItsNet) {
  const auto design = loadText(partWithAreas(""));
  const std::vector<item_t*>& areas = findComponent(*design, "U")->areas;
  // The pin stands on the corner of this rectangle and has copper on the same layer.
  EXPECT_EQ(areas[2]->net(), findNet(*design, "A"));
  EXPECT_EQ(areas[3]->net(), design->unassignedNet.get());  // on the other side of the board
  EXPECT_EQ(areas[4]->net(), design->unassignedNet.get());  // around the island with the pin
  EXPECT_EQ(areas[5]->net(), findNet(*design, "A"));
}

}  // namespace
}  // namespace kavit
