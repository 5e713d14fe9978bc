/*
 * Builds small boards in memory and asks which items on them are too close to each other. The
 * first test settles the letter for each pair of kinds, a capital between different nets and a
 * small one within a net. Later tests read these letters through conflictsOf() or take a plain yes
 * or no from itemIsClear(). The tables of cases build a fresh board in each round, so that no item
 * of one case is a neighbour in the next.
 */
#include "checks/clearance_check.h"

#include <gtest/gtest.h>

#include "checks/item_classes.h"
#include "design/board_fixture.h"

namespace kavit {
namespace {

// The letters of all conflicts of an item in their order, as the full check names them.
std::string conflictsOf(design_t& design, item_t& item, const check_options_t& options = {}) {
  std::string letters;
  for (const separation_t& conflict : checkItem(design, item, options))
    letters += drcClassLetter(classifyErrorPair(design, item, *conflict.other));
  // Sorted so that the expected text does not depend on the order in which neighbours are found.
  std::ranges::sort(letters);
  // Holds the two ways of asking together: with a visitor that returns true, forEachConflict()
  // must return true exactly when there are letters.
  EXPECT_EQ(forEachConflict(
                design, item, [](item_t&) { return true; }, options),
            !letters.empty());
  return letters;
}

TEST(ErrorClasses, FollowFromKindsAndNets) {
  board_fixture_t board("XB");
  design_t& design = board.design;
  net_t &a = board.net("A"), &b = board.net("B"), &none = *design.unassignedNet;
  const auto make = [&](net_t& net) {
    const box_t box{{0, 0}, {500, 500}};
    const auto area = [&](item_kind_t kind) { return &board.area(kind, net, box, spanOf(1, 1)); };
    return std::vector<item_t*>{
        &board.track(net, {0, 0}, {500, 0}), &board.via(net, {0, 0}),    &board.pad(net, {0, 0}),
        area(item_kind_t::copper),           area(item_kind_t::profile), area(item_kind_t::no_via_area)};
  };
  const std::vector<item_t*> ofA = make(a), ofB = make(b), ofNone = make(none);
  const auto letters = [&](const std::vector<item_t*>& first, const std::vector<item_t*>& second) {
    std::string text;
    // Starting at j = i takes each pair of kinds once, which gives rows of 6, 5, 4, 3, 2 and 1
    // letters in the order of make(). The second row, "GEMTA", is a via against via, pad, copper,
    // profile and no-via area. The swapped order is only compared, not written.
    for (size_t i = 0; i < first.size(); ++i)
      for (size_t j = i; j < second.size(); ++j) {
        const int drcClass = classifyErrorPair(design, *first[i], *second[j]);
        EXPECT_EQ(drcClass, classifyErrorPair(design, *second[j], *first[i]));
        text += drcClass == NO_DRC_CLASS ? '-' : drcClassLetter(drcClass);
      }
    return text;
  };
  EXPECT_EQ(letters(ofA, ofB),
            "BFDJRX"
            "GEMTA"
            "CKS-"
            "---"
            "--"
            "-");
  // Within one net the same letters turn small, and pairs with a profile or a no-via area have no
  // class at all.
  EXPECT_EQ(letters(ofA, ofA),
            "bfdj--"
            "gem--"
            "ck--"
            "---"
            "--"
            "-");
  EXPECT_EQ(letters(ofNone, ofNone), letters(ofA, ofB)) << "what belongs to no net is not of one net";

  // Layer 2 is the B of "XB". A track there, paired with itself, gets the letter that the wire
  // bond test below expects for a wrong length.
  item_t& wire = board.track(a, {0, 0}, {500, 0}, 2);
  EXPECT_EQ(drcClassLetter(classifyErrorPair(design, wire, wire)), 'w');
}

// --- Which neighbours count ---

TEST(ClearanceCheck, MeasuresAgainstTheRule) {
  // The gap is y less 100, half a width from each track. At 191 it is 91, nine short of the rule
  // and forgiven; at 190 it is 90 and a conflict. Factor 2 doubles the rule to 200, so the limit
  // moves to 291, with a gap of 191.
  struct case_t {
    coord_t y;
    int factor;
    bool isClear;
  };
  // Tracks 100 wide with a rule of 100. Up to 9 units are forgiven while there is a gap.
  for (const auto& [y, factor, isClear] : {case_t{200, 1, true},
                                           {191, 1, true},
                                           {190, 1, false},
                                           {100, 1, false},
                                           {50, 1, false},
                                           {291, 2, true},
                                           {290, 2, false}}) {
    board_fixture_t board;
    item_t& track = board.track(board.net("A"), {0, 0}, {5000, 0});
    board.track(board.net("B"), {0, y}, {5000, y});
    // Lies in the same place on another layer and must not count, or the result would be "BB". The
    // B is the letter for two tracks, not the net.
    board.track(board.net("C"), {0, y}, {5000, y}, 2);
    EXPECT_EQ(conflictsOf(board.design, track, {.factor = factor}), isClear ? "" : "B")
        << y << " x" << factor;
  }
}

// A track 400 wide on a pad of 100: it counts from 150 further on, while its copper reaches back to -200.
TEST(ClearanceCheck, WhatSticksOutBehindAPadMayComeCloseButNotTouch) {
  // The other track is 100 wide, so its near edge is at otherAt + 50. At -270 that is -220, 20
  // away from the copper and 170 from the pad's edge at -50, which is enough. At -250 it is -200
  // and touches. A length of 100 is less than the 150 left out, and the answers stay the same.
  struct case_t {
    coord_t length, otherAt;
    bool isClear;
  };
  for (const auto& [length, otherAt, isClear] : {case_t{3000, -270, true},
                                                 {3000, -250, false},
                                                 {3000, -210, false},
                                                 {100, -270, true},
                                                 {100, -210, false}}) {
    board_fixture_t board;
    net_t& net = board.net("A");
    item_t &pad = board.pad(net, {0, 0}, {}, 50), &wide = board.track(net, {0, 0}, {length, 0}, 1, 400);
    board.link({&pad, &wide});
    item_t& other = board.track(board.net("B"), {otherAt, -2000}, {otherAt, 2000});
    EXPECT_EQ(conflictsOf(board.design, wide), isClear ? "" : "B") << length << " " << otherAt;
    EXPECT_EQ(itemIsClear(board.design, other), isClear) << length << " " << otherAt;
  }
}

TEST(ClearanceCheck, TakesNothingForNeighboursThatCannotBeTooClose) {
  board_fixture_t board;
  net_t &a = board.net("A"), &none = *board.design.unassignedNet;
  const box_t box{{-500, -500}, {500, 500}};
  item_t& pad = board.pad(none, {0, 0});
  item_t& keepOut = board.area(item_kind_t::no_track_area, none, box, spanOf(1, 2));
  EXPECT_EQ(conflictsOf(board.design, keepOut), "");
  item_t& copper = board.copper(none, box);
  EXPECT_EQ(conflictsOf(board.design, copper), "K") << "two items of no net, one of them a pad";
  EXPECT_EQ(conflictsOf(board.design, keepOut), "");
  item_t& track = board.track(a, {-500, 0}, {500, 0}, 2);
  // D is the pad and X the keep-out; there is no J for the copper. The pad in turn reports the
  // track and the copper, but not the keep-out, which is for tracks only.
  EXPECT_EQ(conflictsOf(board.design, track), "DX");
  EXPECT_EQ(conflictsOf(board.design, pad), "DK");
}

// Its border may be touched, but only from without.
TEST(ClearanceCheck, NothingFitsIntoAKeepOut) {
  board_fixture_t board;
  design_t& design = board.design;
  net_t &a = board.net("A"), &none = *design.unassignedNet;
  const box_t box{{-500, -100}, {500, 100}};
  board.area(item_kind_t::no_track_area, none, box, spanOf(1, 1));
  board.area(item_kind_t::no_via_area, none, box, spanOf(2, 2));
  // Narrower than the area, just as wide, and wider, so that the item's edges lie inside, on and
  // outside the border. Moved to 100 + half, its edge lies exactly on the border: 190 - 90 = 100.
  // No clearance is asked for there.
  for (const coord_t half : {90, 100, 110}) {
    EXPECT_FALSE(itemIsClear(design, board.track(a, {-300, 0}, {300, 0}, 1, 2 * half))) << half;
    EXPECT_FALSE(itemIsClear(design, board.via(a, {0, 0}, spanOf(2, 2), half))) << half;
    const coord_t beside = 100 + half;
    EXPECT_TRUE(itemIsClear(design, board.track(a, {-300, beside}, {300, beside}, 1, 2 * half))) << half;
    EXPECT_TRUE(itemIsClear(design, board.via(a, {0, beside}, spanOf(2, 2), half))) << half;
  }
}

TEST(ClearanceCheck, TellsWhatMayGiveWay) {
  // Held and fixed items block the first question, unfixed and preroute ones do not. The second is
  // blocked only by the preroute track of no net: the held track has a net, and the fixed item is
  // a via.
  struct case_t {
    fix_state_t fixState;
    bool hasNet, isVia, ofFixed, ofFixedUnassigned;
  };
  for (const case_t& test : {case_t{fix_state_t::unfixed, false, false, true, true},
                             {fix_state_t::preroute, false, false, true, false},
                             {fix_state_t::held, true, false, false, true},
                             {fix_state_t::fixed, false, true, false, true}}) {
    board_fixture_t board;
    item_t& track = board.track(board.net("A"), {0, 0}, {5000, 0});
    net_t& net = test.hasNet ? board.net("B") : *board.design.unassignedNet;
    item_t& other =
        test.isVia ? static_cast<item_t&>(board.via(net, {900, 0})) : board.track(net, {0, 90}, {5000, 90});
    setObjectFixState(other, test.fixState);
    EXPECT_EQ(itemClearOfFixed(board.design, track), test.ofFixed);
    EXPECT_EQ(itemClearOfFixedUnassigned(board.design, track), test.ofFixedUnassigned);
    // The pair is in conflict in every row, so the answers above come from fix state, net and
    // kind, not from distance.
    EXPECT_FALSE(itemsAreClear(board.design, {&other, &track}));
  }
}

// The via has copper on the inner layer only once the track or area is joined to it, whether the layer is
// active or not.
TEST(ClearanceCheck, CopperThatAViaGetsForWhatItLiesOnCounts) {
  for (const auto& [y, isActive, isClear] :
       {std::tuple{250, true, false}, {250, false, false}, {350, true, true}}) {
    // At y = 250 the other track's edge is at 200, where the via's pad of radius 200 touches it;
    // at 350 the gap is 100, just the rule. The net's own track and copper area keep at least 100
    // away in both cases, so only the pad on the inner layer can make the difference.
    board_fixture_t board("XYX");
    setLayerActive(board.design, 2, isActive);
    board.design.rules.unconnectedVias = 1;
    board.roundPad(200);
    board.design.description.pads.back().drill = 50;
    net_t& net = board.net("A");
    item_t& via = board.via(net, {0, 0}, {}, 200);
    board.track(board.net("B"), {-2000, y}, {2000, y}, 2);
    EXPECT_TRUE(itemIsClear(board.design, via));
    item_t& track = board.track(net, {-2000, 0}, {2000, 0}, 2);
    EXPECT_EQ(itemIsClear(board.design, track), isClear) << y;
    EXPECT_EQ(itemIsClear(board.design, via), isClear) << y;
    asTrack(track).edge.start = {0, 0};
    EXPECT_EQ(itemIsClear(board.design, via), isClear) << "where the track ends, " << y;
    // Takes the track off the via's centre again, so that the copper area is what joins the via.
    asTrack(track).edge.start = {100, 0};
    board.copper(net, {{-2000, -100}, {2000, 100}}, 2);
    EXPECT_EQ(itemIsClear(board.design, via), isClear) << "in a copper area, " << y;
  }
}

TEST(ClearanceCheck, WireBondsHaveALength) {
  // Of the short one nothing remains between its pads.
  for (const auto& [length, conflicts] :
       {std::pair{50, "w"}, {999, "w"}, {1000, ""}, {2000, ""}, {2001, "w"}}) {
    board_fixture_t board("BX");
    board.design.rules.minBondLength = 1000;
    board.design.rules.maxBondLength = 2000;
    net_t& net = board.net("A");
    for (const coord_t x : {0, length}) board.pad(net, {x, 0});
    item_t& wire = board.track(net, {0, 0}, {length, 0}, 1, 300);
    board.connect();
    EXPECT_EQ(conflictsOf(board.design, wire), conflicts) << length;
  }
}

// --- Copper of one net ---

TEST(ClearanceCheck, CopperOfOneNetMayComeCloseWhereItBelongsTogether) {
  // The letters are those found with sameNet set; without it no case may report anything. Turning
  // back at 150 leaves a gap of 50 between tracks 100 wide, at 250 one of 150. The last way
  // crosses the pad at y = 300, inside its 500 but past its centre, and so gets a d.
  struct case_t {
    const char* what;
    std::vector<point_t> corners;
    const char* conflicts;  // of the last track
  };
  // Every way starts at a pad that is 1000 wide.
  const case_t cases[] = {
      {"leaves the pad", {{0, 0}, {3000, 0}}, ""},
      {"turns by a quarter", {{0, 0}, {3000, 0}, {3000, 3000}}, ""},
      {"turns back", {{0, 0}, {3000, 0}, {3000, 150}, {1500, 150}}, "b"},
      {"turns back far enough away", {{0, 0}, {3000, 0}, {3000, 250}, {1500, 250}}, ""},
      {"returns to the pad", {{0, 0}, {3000, 0}, {3000, 3000}, {0, 3000}, {0, 0}}, ""},
      {"passes over the pad",
       {{0, 0}, {3000, 0}, {3000, 3000}, {-3000, 3000}, {-3000, 300}, {2000, 300}},
       "d"},
  };
  for (const auto& [what, corners, conflicts] : cases) {
    board_fixture_t board;
    net_t& net = board.net("A");
    board.pad(net, {0, 0}, spanOf(1, 1), 500);
    track_item_t* last = nullptr;
    for (size_t i = 1; i < corners.size(); ++i) last = &board.track(net, corners[i - 1], corners[i]);
    // Joins the items only once the whole way is laid, as what belongs together depends on it.
    board.connect();
    EXPECT_EQ(conflictsOf(board.design, *last), "") << what;
    EXPECT_EQ(conflictsOf(board.design, *last, {.sameNet = true}), conflicts) << what;
  }
}

}  // namespace
}  // namespace kavit
