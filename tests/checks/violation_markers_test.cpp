/*
 * Checks the markers that a design rule check leaves in the design, and the error marks on the
 * items they name. A full check works on what is selected, replaces its old markers and returns a
 * summary by kind of error. With the online option, changes are gathered until tellStepEnded() and
 * then only marks are set, without markers. Several tests go on changing one board, so their steps
 * depend on those before.
 */
#include "checks/violation_markers.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/editing/unroute.h"
#include "design/interaction/selection.h"
#include "design/loaded_design.h"
#include "design/records/name_tables.h"

namespace kavit {
namespace {

struct violation_markers_test_t : testing::Test {
  board_fixture_t board;
  design_t& design = board.design;
  violation_markers_t markers{design};
  net_t &a = board.net("A"), &b = board.net("B");

  // The check looks only at selected nets, so all are selected first.
  check_summary_t checkAll() {
    selectNets(design, "*");
    return markers.checkTree();
  }
  // Writes each marker as class letter, layer and measured/required distance, in the order of the
  // list.
  std::string marked() {
    std::string text;
    for (const item_t* item : design.errorMarkers) {
      const error_item_t& marker = asError(*item);
      text += drcClassLetter(marker.errorClass) + std::to_string(marker.layers.low) + " " +
              std::to_string(marker.measured) + "/" + std::to_string(marker.required) + " ";
    }
    return text;
  }
};

TEST_F(violation_markers_test_t, NamesTracksThatAreTooClose) {
  // The tracks are 2000 wide with their centres 2500 apart, which leaves a gap of 500. The marker
  // sits halfway, at y = 1250.
  design.spacing.minimum[TRACK_TRACK].fill(2000);
  item_t& first = board.track(a, {0, 0}, {50000, 0}, 1, 2000);
  item_t& second = board.track(b, {0, 2500}, {50000, 2500}, 1, 2000);
  const check_summary_t summary = checkAll();
  EXPECT_EQ(summary.text(), "(B) track to track              : 1\n\nTotal number of errors : 1\n");
  EXPECT_EQ(marked(), "B1 500/2000 ");
  EXPECT_TRUE(first.errorMark && second.errorMark);
  EXPECT_EQ(design.errorMarkers[0]->box.ll.y, 1250);
  EXPECT_EQ(checkAll().total(), 1) << "the old marker makes way";
  EXPECT_EQ(marked(), "B1 500/2000 ");

  // Must come before the move, which drops the markers. They are brought back once the track is in
  // its old place again.
  markers.remember();
  translateItem(design, second, 0, 1495);
  EXPECT_EQ(marked(), "") << "what moves loses its markers";
  translateItem(design, second, 0, -1495);
  markers.bringBack(true);
  EXPECT_EQ(marked(), "B1 500/2000 ");
  EXPECT_TRUE(markers.areOfCheck());
  // The gap is now 500 + 1495 = 1995 and still passes against 2000, so a small shortfall is
  // tolerated. Moving back by 5 leaves 1990, which is an error.
  translateItem(design, second, 0, 1495);
  EXPECT_EQ(checkAll().text(), "\nTotal number of errors : 0\n");
  EXPECT_FALSE(first.errorMark || second.errorMark);
  translateItem(design, second, 0, -5);
  EXPECT_EQ(checkAll().total(), 1);
  clearSelection(design);
  // With nothing selected the summary is empty, without even a total, and the old marker stays.
  EXPECT_EQ(markers.checkTree().text(), "");
  EXPECT_EQ(marked(), "B1 1990/2000 ") << "not selected, not touched";
  selectObject(design, *design.errorMarkers[0], true);
  EXPECT_EQ(markers.checkTree().total(), 1) << "a marker alone stands for what it names";
}

// Tools let it lie there: components are parked beside the board with what belongs to them. The second one
// runs round a corner.
TEST(BoardOutline, ATrackOrViaBesideTheBoardIsAnError) {
  const auto design = loadText(boardText() + R"(.net "A" U S 100 V ""
      .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
      .via "A" "V" 7000000 0 1 2 U
      .rou "A" 1 100 U 6000000 0 6000000 9000 .rou "A" 1 100 U 4000000 6500000 6500000 4000000)");
  violation_markers_t markers(*design);
  selectNets(*design, "*");
  const check_summary_t counts = markers.checkTree();
  // One for each track.
  EXPECT_EQ(counts.markers[TRACK_TO_PROFILE], 2);
  EXPECT_EQ(counts.markers[VIA_TO_PROFILE], 2) << "one on each layer";
  EXPECT_EQ(design->errorMarkers.front()->box.ll.x, 7000000);
  // The same items that the check marks are still clear to the tools.
  for (item_t* item : itemsOf(*findNet(*design, "A"))) EXPECT_TRUE(itemIsClear(*design, *item));

  const auto isOutlineMarked = [&] {
    // The outline belongs to the net of unassigned items, so its mark is looked for there.
    return std::ranges::any_of(itemsOf(*design->unassignedNet),
                               [](const item_t* item) { return item->errorMark; });
  };
  EXPECT_TRUE(isOutlineMarked());
  // Once the routing is gone, the next check must also take the mark off the outline.
  unrouteItems(*design, itemsOf(*findNet(*design, "A")));
  EXPECT_EQ(markers.checkTree().total(), 0);
  EXPECT_FALSE(isOutlineMarked());
}

TEST(BoardOutline, APadWithoutANetOnTheEdgeIsAnError) {
  const auto design = loadText(boardText() + R"(
      .pad "P" 100 1 2 1 -60000 0 60000 0 32766 S 1 2 1 -60000 0 60000 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
      .com "A" "T" "a" 5000000 2000000 0 0 .com "B" "T" "a" 2000000 2000000 0 0 .eof)");
  violation_markers_t markers(*design);
  // Only component A lies on the edge, and its pad counts once on each of two layers. The second
  // run must give the same number, since old markers are replaced and not added to.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(markers.checkTree().markers[PAD_TO_PROFILE], 2) << "layers";
}

TEST_F(violation_markers_test_t, MarksEveryLayerOnceThatIsThere) {
  board_fixture_t three("XNY");
  violation_markers_t check(three.design);
  // A and B are too close on layers 1 and 3, and A and C on layer 3 alone, which makes three.
  three.via(three.net("A"), {0, 0});
  item_t& hidden = three.via(three.net("B"), {250, 0});
  three.via(three.net("C"), {-150, 0}, spanOf(3, 3));
  selectNets(three.design, "*");
  EXPECT_EQ(check.checkTree().markers[VIA_TO_VIA], 3) << "nothing on the layer in the middle";

  // One displayed layer is enough for the check to report the errors of all layers.
  three.design.layers[1].displayed = three.design.layers[2].displayed = false;
  EXPECT_EQ(check.checkTree().markers[VIA_TO_VIA], 3);
  three.design.layers[3].displayed = false;
  // With every layer hidden neither the check nor the clearing does anything, so the three markers
  // stay.
  EXPECT_EQ(check.checkTree().text(), "");
  check.doClearErrs();
  EXPECT_EQ(three.design.errorMarkers.size(), 3u);
  // Showing layer 1 lets all three go, including those on layer 3, which is still hidden.
  three.design.layers[1].displayed = true;
  check.doClearErrs();
  EXPECT_EQ(three.design.errorMarkers.size(), 0u);
  EXPECT_FALSE(hidden.errorMark);
}

TEST_F(violation_markers_test_t, MarksWireBondsInTheMiddle) {
  // This letter makes layer 2 one for bond wires, so the track of 3000 is held to the limit of
  // 2000. Its marker carries no distances, hence 0/0.
  design.layers[2].letter = 'B';
  design.rules.maxBondLength = 2000;
  item_t& wire = board.track(a, {0, 0}, {3000, 0}, 2);
  EXPECT_EQ(checkAll().markers[BOND_LENGTH], 1);
  ASSERT_EQ(marked(), "w2 0/0 ");
  EXPECT_EQ(design.errorMarkers[0]->box.ll, (point_t{1500, 0}));
  removeAndDeleteItem(design, &wire);
  EXPECT_EQ(marked(), "");
}

TEST_F(violation_markers_test_t, FollowsChangesOnline) {
  design.tree.rebuild();
  item_t& quiet = board.track(a, {0, 0}, {5000, 0});
  item_t& other = board.track(b, {0, 150}, {5000, 150});
  tellStepEnded(design);
  EXPECT_FALSE(quiet.errorMark || other.errorMark) << "the user does not want it";

  design.options.onlineDrc = true;
  // Comes and goes within one step, so there is nothing left to judge. The two older tracks are
  // too close as well, but did not change in this step.
  item_t& passing = board.track(board.net("C"), {0, -150}, {5000, -150});
  removeAndDeleteItem(design, &passing);
  tellStepEnded(design);
  EXPECT_FALSE(quiet.errorMark || other.errorMark) << "no errors of this step";
  item_t& middle = board.track(board.net("C"), {0, 300}, {5000, 300});
  item_t& last = board.track(board.net("D"), {0, 450}, {5000, 450});
  tellStepEnded(design);
  EXPECT_TRUE(other.errorMark && middle.errorMark && last.errorMark);
  // Takes away one cause of the mark on the middle track; the mark has to stay for the other.
  removeAndDeleteItem(design, &last);
  tellStepEnded(design);
  EXPECT_TRUE(other.errorMark && middle.errorMark) << "they are still too close to each other";
  // The middle track is now 250 from the other one, a gap of 150. The other keeps its mark because
  // it is still only 50 from the quiet track, which itself was never part of a step that was
  // checked.
  translateItem(design, middle, 0, 100);
  tellStepEnded(design);
  EXPECT_FALSE(middle.errorMark);
  EXPECT_TRUE(other.errorMark && !quiet.errorMark);
  EXPECT_EQ(marked(), "");
}

TEST_F(violation_markers_test_t, ALandOfSeveralPadsWithoutANetIsNoError) {
  design.tree.rebuild();
  design.options.onlineDrc = true;
  component_t chip, neighbour;
  std::vector<pad_item_t*> pads;
  // The pads have a radius of 100: the first two overlap and the last two just touch.
  for (const coord_t x : {0, 100, 300}) pads.push_back(&board.pad(*design.unassignedNet, {x, 0}));
  pads[0]->component = pads[1]->component = pads[2]->component = &chip;
  tellStepEnded(design);
  EXPECT_FALSE(pads[0]->errorMark || pads[1]->errorMark || pads[2]->errorMark);

  // Two components may not share a land. The move makes the pads overlap by 10 and brings the
  // changed pad into the next step.
  pads[2]->component = &neighbour;
  translateItem(design, *pads[2], -10, 0);
  tellStepEnded(design);
  EXPECT_TRUE(pads[1]->errorMark && pads[2]->errorMark);
}

}  // namespace
}  // namespace kavit
