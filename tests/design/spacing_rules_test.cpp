/*
 * Checks which distance two items must keep and which width a track gets, with numbers chosen so
 * that a result tells which rule gave it. The fixture fills the description of the board and then
 * builds the spacing tables from it, and a test that adds class pairs builds their tables before
 * it asks. Options, the rule on stacked vias and the optimum mode need no building and act on the
 * next lookup.
 */
#include <gtest/gtest.h>

#include "design/measuring/separation.h"

#include "board_fixture.h"

namespace kavit {
namespace {

using enum item_kind_t;

// Every rule has its own value, ten times its code; layer 2 has its own track-via rule.
struct rules_t : board_fixture_t {
  net_t &a = net("A"), &b = net("B");

  rules_t() : board_fixture_t("XYX") {
    auto& spacings = design.description.spacings;
    spacings.clear();
    for (int code = TRACK_PAD; code <= PAD_PROFILE; ++code) spacings.push_back({code, 10 * code, {}});
    // Codes run without gaps from TRACK_PAD, which is 1, so the rule with code c lies at place c -
    // 1. The override puts 500 in place of 20 on layer 2 alone.
    spacings[TRACK_VIA - 1].overrides = {{2, 500}};
    // Track to track asks for more than its minimum of 30, track to pad for less than its minimum
    // of 10, so the second must have no effect.
    design.description.optimumSpacings = {{TRACK_TRACK, 70, {{3, 90}}}, {TRACK_PAD, 5, {}}};
    buildSpacingTables(design);
  }
  coord_t between(item_kind_t kindA, item_kind_t kindB, int layer = 1) {
    return spacingBetween(design, kindA, &a, kindB, &b, layer);
  }
};

TEST(SpacingRules, EachPairOfKindsHasItsRule) {
  rules_t rules;
  // A spacing of 0 is still a rule, while -1 marks a pair that no rule covers, such as copper and
  // copper.
  struct {
    item_kind_t first, second;
    coord_t spacing;
  } const cases[] = {
      {x_track, pad, 10},
      {curved_track, via, 20},
      {x_track, angled_track, 30},
      {copper, y_track, 40},
      {board_outline, x_track, 50},
      {via, bond_pad, 60},
      {via, via, 70},
      {text, via, 80},
      {profile, via, 90},
      {pad, bond_pad, 100},
      {pad, copper, 110},
      {pad, board_outline, 120},
      {via, no_via_area, 0},
      {no_track_area, x_track, 0},
      {routing_area, via, 0},
      {pad, no_via_area, -1},
      {copper, copper, -1},
      {profile, copper, -1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(rules.between(c.first, c.second), c.spacing)
        << itemKindName(c.first) << " " << itemKindName(c.second);
    EXPECT_EQ(rules.between(c.second, c.first), c.spacing)
        << itemKindName(c.second) << " " << itemKindName(c.first);
  }
  EXPECT_EQ(rules.between(x_track, via, 2), 500);
  const spacing_rules_t& tables = rules.design.spacing;
  // The widest spacing a track can need on layer 1, out of 10, 20, 30, 40 and 50. Place 0 holds
  // the widest over the layers, here the 500 of layer 2.
  EXPECT_EQ(tables.trackClearance[1], 50);
  EXPECT_EQ(tables.trackClearance[0], 500);
  EXPECT_EQ(tables.viaClearance[3], 90);
  EXPECT_EQ(tables.trackViaExcess[1], 10);
}

TEST(SpacingRules, NetsWidenTheSpacingByGuardsAndClasses) {
  rules_t rules;
  design_t& design = rules.design;
  rules.a.guard = 2;
  rules.b.guard = 3;
  rules.a.record->spacingClass = "FAST";
  rules.b.record->spacingClass = "slow";
  rules.net("C").record->spacingClass = "SLOW";
  // Layer 1 has this pair twice, and the first entry counts, whichever way round its names stand.
  // The 999 still goes into maxClassSpacing, which is therefore an upper bound and not a spacing
  // in use.
  design.description.classPairs = {
      {"FAST", "slow", 1, 300}, {"slow", "FAST", 2, 400}, {"slow", "FAST", 1, 999}, {"FAST", "FAST", 1, 250}};
  buildClassPairTables(design);

  EXPECT_EQ(rules.between(x_track, x_track, 1), 300);
  EXPECT_EQ(rules.between(x_track, x_track, 2), 400);
  // Without a class pair on layer 3 the guards are added, which gives 35. Where a pair applies its
  // value stands alone: 300, not 305.
  EXPECT_EQ(rules.between(x_track, x_track, 3), 30 + 2 + 3);
  EXPECT_EQ(rules.between(via, no_via_area, 1), 0);
  // Within one net neither the guard nor the rule for FAST with FAST counts, though classPairRule
  // does find its 250.
  EXPECT_EQ(spacingBetween(design, x_track, &rules.a, x_track, &rules.a, 1), 30) << "one net";
  EXPECT_EQ(spacingBetween(design, x_track, &rules.a, x_track, &rules.net("C"), 1), 30 + 2) << "case counts";
  EXPECT_EQ(spacingBetween(design, x_track, &rules.a, x_track, nullptr, 1), 30 + 2);
  EXPECT_EQ(classPairRule(design, &rules.a, &rules.a, 1), 250);
  EXPECT_EQ(design.spacing.maxClassSpacing, 999);
}

TEST(SpacingRules, OptimumSpacingsHoldWhileTheirScopeLasts) {
  rules_t rules;
  design_t& design = rules.design;
  const track_item_t& track = rules.track(rules.a, {0, 0}, {1000, 0}, 3);
  EXPECT_EQ(itemPushClearance(design, track).lower, 50);
  {
    const spacing_mode_scope_t optimum(design, spacing_mode_t::optimum);
    EXPECT_EQ(rules.between(x_track, x_track, 1), 70);
    EXPECT_EQ(rules.between(x_track, x_track, 3), 90);
    EXPECT_EQ(rules.between(x_track, pad), 10) << "the minimum is wider";
    EXPECT_EQ(rules.between(via, pad), 60);
    EXPECT_EQ(itemPushClearance(design, track).lower, 90);
    design.options.optimumTrackTrack = 40;
    EXPECT_EQ(rules.between(x_track, x_track, 3), 40) << "the user's choice replaces the file's";
  }
  // The option is still 40 here, but it has no effect outside the optimum mode.
  EXPECT_EQ(rules.between(x_track, x_track, 3), 30);
}

TEST(SpacingRules, ViasOnSeparateSpansMayBeStackedOnlyWhereTheBoardSaysSo) {
  rules_t rules;
  const item_t &upper = rules.via(rules.a, {0, 0}, {1, 1}), &lower = rules.via(rules.b, {0, 0}, {2, 3});
  const item_t& through = rules.via(rules.b, {0, 0});
  // The spans share no layer, yet without permission to stack them the vias get 0 and not
  // NEVER_INTERACT.
  EXPECT_EQ(itemPairSpacing(rules.design, upper, lower), 0);
  rules.design.rules.stackedVias = true;
  EXPECT_EQ(itemPairSpacing(rules.design, upper, lower), NEVER_INTERACT);
  EXPECT_EQ(itemPairSpacing(rules.design, upper, through), 70);
  const item_t& track = rules.track(rules.a, {0, 0}, {1000, 0}, 2);
  EXPECT_EQ(itemPairSpacing(rules.design, through, track), 500);
  EXPECT_EQ(itemPairSpacing(rules.design, rules.junction(rules.a, {0, 0}), track), NEVER_INTERACT);
}

TEST(SpacingRules, WidthsOfANetByLayerAndUse) {
  board_fixture_t board;
  net_t& net = board.net("A");
  *net.record = {.name = "A",
                 .width = 10,
                 .layerWidths = {{2, 20}},
                 .unneckedWidth = 30,
                 .unneckedLayerWidths = {{1, 40}}};
  board.design.options.widthValue = 50;
  const auto width = [&](int layer, width_type_t type) {
    return netTrackWidth(board.design, net, layer, type);
  };
  EXPECT_EQ(width(1, width_type_t::necked), 10);
  EXPECT_EQ(width(2, width_type_t::necked), 20);
  EXPECT_EQ(width(1, width_type_t::unnecked), 40);
  EXPECT_EQ(width(2, width_type_t::unnecked), 30);
  EXPECT_EQ(width(2, width_type_t::typed), 50);
  board.design.options.widthValue = 15;
  EXPECT_EQ(width(2, width_type_t::typed), 15) << "below that of the net, too";
  // Zero stands for no typed width, and the necked width of the layer is used, not the unnecked
  // 30.
  board.design.options.widthValue = 0;
  EXPECT_EQ(width(2, width_type_t::typed), 20) << "nobody has typed one";
}

}  // namespace
}  // namespace kavit
