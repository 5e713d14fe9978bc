/*
 * Checks how patterns pick nets, how selecting marks both items and nets, and how the walk over
 * selected items behaves when items vanish on the way. The tests share a small board on which a
 * track joins two pads of net A and net B has a single pad. An item's own flag and the list of
 * selected nets are kept apart, and several checks are about when the two agree.
 */
#include "design/interaction/selection.h"

#include <gtest/gtest.h>

#include "design/editing/delete_item.h"

#include "board_fixture.h"

namespace kavit {
namespace {

struct selection_test_t : testing::Test {
  board_fixture_t board;
  // Members are initialised in the order they are declared, so the board has to stay first and the
  // nets before their items. connect() runs in the constructor's body, when everything is placed.
  design_t& design = board.design;
  net_t &a = board.net("A"), &b = board.net("B");
  pad_item_t &left = board.pad(a, {0, 0}), &right = board.pad(a, {5000, 0}), &other = board.pad(b, {0, 5000});
  track_item_t& track = board.track(a, {0, 0}, {5000, 0});

  selection_test_t() { board.connect(); }

  std::vector<item_t*> visited() {
    std::vector<item_t*> items;
    forEachSelectedItem(design, [&](item_t& item) { items.push_back(&item); });
    return items;
  }
};

TEST_F(selection_test_t, PatternsMatchWholeNames) {
  // A pattern has to use up the whole name: in `*1*2` the stars take "A" and "B1" of A1B12, but
  // nothing is left to match the C of A1B12C.
  struct {
    const char *pattern, *name;
    bool matches;
  } cases[] = {
      {"*", "GND", true},  {"GND", "GND", true},    {"GND", "GND1", false},    {"gnd", "GND", false},
      {"G*", "GND", true}, {"*1*2", "A1B12", true}, {"*1*2", "A1B12C", false}, {"D?", "D7", true},
      {"D?", "D", false},  {"", "GND", false},      {"A[*]", "A[*]", true},
  };
  for (const auto& c : cases)
    EXPECT_EQ(matchNetPattern(c.pattern, board.net(c.name)), c.matches) << c.pattern;
  EXPECT_FALSE(matchNetPattern("*", *design.unassignedNet));
}

TEST_F(selection_test_t, WholeNamesAndBracketsMeanThemselves) {
  for (const char* name : {"~A", "A|B", "Net-(C1-1)", "Net-(C1-2)", "Net-(C2-1)"}) board.net(name);
  // A pattern that is itself the name of a net finds just that net. Otherwise the bar separates
  // alternatives, and the nets come in an order of their own, not that of the pattern.
  const auto found = [&](const char* pattern) {
    std::string names;
    for (const net_t* net : netsMatching(design, pattern)) names += net->name() + " ";
    return names;
  };
  EXPECT_EQ(found("~A"), "~A ");
  EXPECT_EQ(found("A|B"), "A|B ");
  EXPECT_EQ(found("Net-(C1-*"), "Net-(C1-1) Net-(C1-2) ");
  EXPECT_EQ(found("B|A"), "A B ");
}

TEST_F(selection_test_t, NetsAreFoundByAttribute) {
  b.record->attributes = {{"net_class", "POWER1"}, {"net_class", "SIGNAL"}};
  EXPECT_TRUE(selectNets(design, "{net_class} POWER* | C"));
  EXPECT_EQ(selectedNets(design), std::vector<net_t*>{&b});
  EXPECT_FALSE(selectNets(design, "{net_class} SIGNAL")) << "the first attribute of a name counts";
}

TEST_F(selection_test_t, NetsAreSelectedItemByItem) {
  EXPECT_FALSE(selectNets(design, "C"));
  EXPECT_TRUE(selectedNets(design).empty());
  EXPECT_TRUE(selectNets(design, "A"));
  EXPECT_EQ(selectedNets(design), std::vector<net_t*>{&a});
  EXPECT_TRUE(left.selected && right.selected && track.selected);
  EXPECT_EQ(visited(), (std::vector<item_t*>{&left, &track, &right}) /* children first */);

  selectItem(design, other, true);
  EXPECT_EQ(selectedNets(design), (std::vector<net_t*>{&b, &a}));
  // Deselecting the last item of B leaves B in the list; only refreshSelectionStates() drops it.
  selectItem(design, other, false);
  EXPECT_EQ(selectedNets(design).size(), 2u);
  refreshSelectionStates(design);
  EXPECT_EQ(selectedNets(design), std::vector<net_t*>{&a});

  item_t& marker = *createErrorMarker(design, 0, {0, 0}, 1, 0, 0, &left, nullptr);
  addItemToDesign(design, marker);
  selectItem(design, marker, true);
  EXPECT_EQ(selectedNets(design), std::vector<net_t*>{&a});
  clearSelection(design);
  EXPECT_FALSE(left.selected || right.selected || track.selected || marker.selected);
  EXPECT_TRUE(selectedNets(design).empty());
}

TEST_F(selection_test_t, WhatAnEarlierItemTookAwayIsNotVisited) {
  selectNets(design, "A");
  std::vector<item_t*> items;
  // The walk would be left, track, right. The track goes during the visit to left, before its own
  // turn.
  forEachSelectedItem(design, [&](item_t& item) {
    items.push_back(&item);
    removeAndDeleteItem(design, &track);
  });
  EXPECT_EQ(items, (std::vector<item_t*>{&left, &right}));
}

}  // namespace
}  // namespace kavit
