/*
 * Checks the commands that fix, unfix, unroute, resize and tidy whatever is selected. They work on
 * one small net that changes layers at a via, and the tests look at the items left, their state
 * and the messages shown. The fixture connects the board and selects net A, so a test that adds
 * items connects again before it runs a command.
 */
#include "tools/edit/selection_commands.h"

#include <gtest/gtest.h>

#include "design/board_fixture.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/edit_item.h"
#include "design/interaction/selection.h"
#include "design/net_faults.h"
#include "push/push_engine.h"
#include "runtime/program/user_interface.h"

namespace kavit {
namespace {

struct messages_t : user_interface_t {
  // Tests compare the whole list, so a message too many fails them just as a missing one does.
  std::vector<int> numbers;
  void showMessage(message_kind_t, int number, std::string_view) override { numbers.push_back(number); }
};

// Pad, track, via, track, pad; the second track is on layer 2.
struct selection_commands_test_t : testing::Test {
  board_fixture_t board;
  design_t& design = board.design;
  push_engine_t push{design};
  // Declared before scope, which refers to it, and therefore destroyed after it.
  messages_t messages;
  user_interface_scope_t scope{messages};
  net_t& net = board.net("A");
  pad_item_t &left = board.pad(net, {0, 0}), &right = board.pad(net, {5000, 0});
  track_item_t& over = board.track(net, {0, 0}, {3000, 0});
  pad_item_t& via = board.via(net, {3000, 0});
  track_item_t& under = board.track(net, {3000, 0}, {5000, 0}, 2);

  selection_commands_test_t() {
    board.connect();
    selectNets(design, "A");
  }
  void disableLayer(int layer) {
    design.layers[layer].active = false;
    // Brings the codes derived from the layers in line with the changed flag.
    computeLayerCodes(design);
  }
  std::string kinds() {
    std::string text;
    // Going through the kinds in order makes the text independent of the order of items in the
    // net.
    for (int kind = 0; kind < ITEM_KINDS; ++kind)
      for (const item_t* item : itemsOf(net))
        if (item->kind == item_kind_t{static_cast<uint8_t>(kind)})
          text += itemKindName(item->kind) + std::string(" ");
    return text;
  }
};

TEST_F(selection_commands_test_t, RoutingOnActiveLayersIsFixedAndUnfixed) {
  net.fixState = net_fix_t::fixed;
  under.fixState = fix_state_t::preroute;
  disableLayer(2);
  fixSelectedItems(design);
  EXPECT_EQ(over.fixState, fix_state_t::fixed);
  // One active layer is enough for the via to be fixed, while the track on layer 2 is passed over.
  EXPECT_EQ(via.fixState, fix_state_t::fixed);
  EXPECT_EQ(under.fixState, fix_state_t::preroute);
  selectItem(design, via, false);
  unfixSelectedItems(design);
  EXPECT_EQ(over.fixState, fix_state_t::unfixed);
  EXPECT_EQ(via.fixState, fix_state_t::fixed);
  EXPECT_EQ(under.fixState, fix_state_t::preroute);
  EXPECT_EQ(net.fixState, net_fix_t::fixed) << "that only keeps the router away";
}

TEST_F(selection_commands_test_t, UnroutingLeavesPadsJoinedByConnections) {
  unrouteSelection(design);
  EXPECT_EQ(kinds(), "CONNECTION PAD PAD ");
  EXPECT_EQ(netFaults(net), "");
  EXPECT_TRUE(messages.numbers.empty());
}

TEST_F(selection_commands_test_t, UnroutingLeavesWhatIsFixedOrOnOtherLayers) {
  over.fixState = fix_state_t::fixed;
  track_item_t& second = board.track(board.net("B"), {0, 9000}, {5000, 9000});
  second.fixState = fix_state_t::fixed;
  board.connect();
  selectNets(design, "*");
  disableLayer(2);
  // The track on layer 2 and the via count as inactive, although the via also reaches an active
  // layer. The fixed ones are the tracks of nets A and B.
  left_over_t expected(why_left_t::inactiveLayer, 2);
  expected.add(why_left_t::fixed, 2);
  EXPECT_EQ(unrouteSelection(design), expected);
  EXPECT_TRUE(over.indexed && second.indexed && under.indexed && via.indexed);
  EXPECT_EQ(messages.numbers, std::vector<int>{9250003}) << "one message, however many there are";
}

TEST_F(selection_commands_test_t, UnroutingTakesTracksOfLayersThatTheDesignLacks) {
  design.layers[2].present = false;
  unrouteSelection(design);
  EXPECT_EQ(kinds(), "CONNECTION PAD PAD ");
}

TEST_F(selection_commands_test_t, TracksGetTheWidthOfTheirNet) {
  net.record->unneckedWidth = 2000;
  design.options.widthType = width_type_t::unnecked;
  design.options.pushing = true;
  // A track has to be longer than the new width to get it: the one of 3000 changes to 2000, the
  // one of exactly 2000 does not.
  changeWidthOfSelection(push);
  EXPECT_EQ(over.width, 2000);
  EXPECT_EQ(under.width, board_fixture_t::WIDTH) << "no longer than the new width";
  EXPECT_TRUE(design.options.pushing);

  net.record->unneckedWidth = 50;
  changeWidthOfSelection(push);
  EXPECT_EQ(over.width, 2000) << "necked it would be wider than that";

  over.fixState = fix_state_t::fixed;
  design.options.widthType = width_type_t::necked;
  net.record->width = 2100;
  setTrackWidth(design, under, 5000);
  changeWidthOfSelection(push);
  EXPECT_EQ(over.width, 2000);
  EXPECT_EQ(under.width, 5000) << "no longer than the new width either";
  // The list covers all calls so far, so the two before the track was fixed reported nothing.
  EXPECT_EQ(messages.numbers, std::vector<int>{9250004});

  // The order matters: 1500 is below the track's length of 2000 and is taken, then 0 has to leave
  // that value alone.
  for (const coord_t width : {1500, 0}) {
    net.record->width = width;
    changeWidthOfSelection(push);
    EXPECT_EQ(under.width, 1500) << "narrower, but never without copper";
  }
}

TEST_F(selection_commands_test_t, TidyingRemovesWhatLeadsNowhere) {
  // Starts at the left pad and ends where there is nothing. It is added after the net was
  // selected, and tidying still removes it.
  board.track(net, {0, 0}, {0, 2000});
  board.connect();
  tidySelectedNets(design);
  EXPECT_EQ(kinds(), "PAD PAD VIA X-TRACK X-TRACK ");
}

}  // namespace
}  // namespace kavit
