/*
 * Loads small delta files into designs read from text and checks what becomes of components, nets
 * and routing. The usual path is to write a.oif into a scratch directory, hand it to loadDeltaFile
 * and then look at the result, at the modified flags and at the message shown. The fixture is its
 * own user interface, so a message sent during a load ends up in said. Tests without the fixture
 * load boards with other layers or tracks and look mainly at whether the delta is taken.
 */
#include <gtest/gtest.h>

#include "design/connectivity/net_walk.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/job/apply_delta.h"
#include "runtime/program/user_interface.h"

#include "design_texts.h"
#include "loaded_design.h"
#include "net_faults.h"

namespace kavit {
namespace {

// Two parts on one net, with another alternate on the second side; a via and a track of no net.
const std::string BOARD = boardText() + R"(.net "A" U S 100 V "V" .net "B" U S 100 V "V"
    .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
    .pad "P" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766
    .sym "S" 1 "a" 0 0 "b" 1000 0 .pak "K" "S" 1 "a" "P" 15 "b" "P" 15 .sas "a" "b" .par "T" "K" 0
    .com "U1" "T" "a" 100000 100000 0 0 .com "U2" "T" "a" 200000 100000 0 0 .con "A" "U1" 1 "U2" 1
    .via "" "V" 50000 50000 1 2 U .rou "" 1 100 U 50000 50000 60000 50000
    .rou "A" 1 100 U 100000 100000 200000 100000 )";

// said keeps the last text and is not cleared between loads, so a test that expects silence must
// do so before the load that speaks. It stands before scope because messages can arrive as soon as
// scope is set up, also while the design is loading.
struct delta_changes_t : testing::Test, user_interface_t {
  void showMessage(message_kind_t, int, std::string_view text) override { said = text; }

  std::string said;
  const user_interface_scope_t scope{*this};
  const std::unique_ptr<design_t> design = loadText(BOARD);
  const scratch_directory_t scratch;

  bool load(const std::string& text) {
    scratch.write("a.oif", text);
    return loadDeltaFile(*design, scratch.file("a.oif"));
  }
};

TEST_F(delta_changes_t, ComponentsChangeSidesWithTheirAlternate) {
  component_t& part = *findComponent(*design, "U2");
  EXPECT_TRUE(load(R"(.rif .com "U2" "" "" 300000 100000 90 1 F .eof)"));
  // The record names no alternate; going to the second side picks "b", which the part pairs with
  // "a".
  EXPECT_EQ(part.record->alternate, "b");
  // Pin 1 of "b" lies at 1000 0. Turned by 90 it lies at 0 1000, and with the place of the part
  // this gives 300000, 101000.
  EXPECT_EQ(part.pins[0].pad->position, (point_t{300000, 101000}));
  EXPECT_EQ(part.pins[0].pad->layers, spanOf(2, 2));
  EXPECT_TRUE(part.record->fixed && part.modified);
  // The track still ends at 200000 100000, where the pin no longer is, so a connection takes its
  // place. Moving the part back lets them meet and the connection goes.
  EXPECT_EQ(findNet(*design, "A")->connections.size(), 1u);
  EXPECT_TRUE(load(R"(.rif .com "U2" "" "" 200000 100000 0 0 .eof)"));
  EXPECT_EQ(part.record->alternate, "a");
  EXPECT_EQ(findNet(*design, "A")->connections.size(), 0u);
  EXPECT_EQ(netFaults(*findNet(*design, "A")), "");
}

TEST_F(delta_changes_t, WhatDoesNotFitChangesNothingAndSaysWhy) {
  // The first two rows carry routing without a .net record for A, which makes them only a part of
  // the net. The others name a net, via, layer or alternate that the board lacks.
  for (const auto& [records, why] : {
           std::pair(R"(.rou "A" 1 100 U 0 0 500 0)", "It holds only a part of net A."),
           {R"(.via "A" "V" 0 0 1 2 U)", "It holds only a part of net A."},
           {R"(.net "C" U S 100 V "")", "This design has no net C."},
           {R"(.net "A" U S 100 V "" .via "A" "W" 0 0 1 2 U)", "This design has no via W."},
           {R"(.net "A" U S 100 V "" .via "A" "V" 0 0 1 3 U)", "This design has no layer 3."},
           {R"(.net "A" U S 100 V "" .rou "A" 3 100 U 0 0 500 0)", "This design has no layer 3."},
           {R"(.com "U2" "" "c" 300000 100000 0 0)", "Component U2 has no alternate c."},
       }) {
    EXPECT_FALSE(load(".rif " + std::string(records) + " .eof")) << records;
    EXPECT_EQ(said, "Incompatible delta file.\n" + std::string(why));
    // The rows share one design, so a delta that was applied halfway would spoil those after it.
    EXPECT_FALSE(anyNetOrComponentModified(*design)) << records;
  }
  // The same kinds of records with names that the board has are taken, so the refusals above come
  // from the names.
  EXPECT_TRUE(load(R"(.rif .net "A" U S 100 V "" .via "A" "V" 0 0 1 2 U .com "U2" "" "b" 0 0 0 0 .eof)"));
}

TEST_F(delta_changes_t, RoutingThatMissesItsPinsIsTold) {
  // This track starts at the pin of U1 and stops halfway to U2. Routing that is only unfinished is
  // no reason for a message.
  EXPECT_TRUE(load(R"(.rif .net "A" U S 100 V "" .rou "A" 1 100 U 100000 100000 150000 100000 .eof)"));
  EXPECT_EQ(said, "");
  // At y = 150000 the track touches neither pin, as both lie at y = 100000.
  EXPECT_TRUE(load(R"(.rif .net "A" U S 100 V "" .rou "A" 1 100 U 100000 150000 150000 150000 .eof)"));
  EXPECT_TRUE(said.starts_with("The new routing of net A misses pins.")) << said;
}

TEST_F(delta_changes_t, BondWiresThatADieHasLeftAreTold) {
  // The wire starts at 95000 100000, where the die has its pin: 100000 for the part and -5000
  // within its symbol.
  const std::string wire = R"(.bpd "A" "P" 86000 100000 1 2 0 U .rou "A" 1 20 U 95000 100000 86000 100000 )";
  const auto module = loadText(boardText("1 B 2 X 3 Y 4 B") +
                               R"(.net "A" U S 100 V "" .pad "P" 0 1 2 1 -300 0 300 0 32766 S
                  .sym "S" 1 "a" -5000 0 .pak "K" "S" 1 "a" "P" 15 B .par "DIE" "K" 0
                  .com "U1" "DIE" "a" 100000 100000 0 0 .con "A" "U1" 1 )" +
                               wire);
  // The row without a move must come first, as said would otherwise still hold the message of the
  // other. Moving the die to y = 120000 takes the pin away from the start of the wire.
  for (const auto& [move, isTold] : {std::pair("", false), {R"(.com "U1" "" "" 100000 120000 0 0 )", true}}) {
    scratch.write("a.oif", std::string(".rif ") + move + R"(.net "A" U S 100 V "" )" + wire + ".eof");
    EXPECT_TRUE(loadDeltaFile(*module, scratch.file("a.oif")));
    EXPECT_EQ(said.starts_with("The new routing of net A misses pins."), isTold) << said;
  }
}

TEST_F(delta_changes_t, NetsGetTheRoutingOfTheDelta) {
  net_t &a = *findNet(*design, "A"), &none = *design->unassignedNet;
  item_t& marker = *createErrorMarker(*design, 0, {0, 0}, 1, 0, 0, a.root, nullptr);
  addItemToDesign(*design, marker);
  EXPECT_TRUE(load(
      R"(.rif .net "A" U S 100 V "" .rou "A" 1 100 R 100000 100000 150000 100000 .net "" U S 0 V "" .eof)"));
  // The new track ends halfway, so one connection has to bridge the rest to U2.
  EXPECT_EQ(a.connections.size(), 1u);
  EXPECT_TRUE(a.modified && none.modified);
  EXPECT_FALSE(findNet(*design, "B")->modified);
  EXPECT_EQ(netFaults(a), "");
  const auto isHeld = [](const item_t* item) { return item->fixState == fix_state_t::held; };
  // The R in the record, where the board had U, makes the new track held.
  EXPECT_EQ(std::ranges::count_if(itemsOf(a), isHeld), 1);
  EXPECT_TRUE(std::ranges::none_of(itemsOf(none), [](const item_t* item) { return isTrack(item->kind); }));
  // The marker was made for the root item of A; once the routing has been replaced it belongs to
  // the unassigned net.
  EXPECT_EQ(marker.net(), &none);
  design->tree.check();
}

// As its file has them: a via that reaches beyond the layers, and a track on one that is missing.
TEST(DeltaChanges, LayersOnWhichTheBoardHasCopperFitIt) {
  const auto design =
      loadText(changed(BOARD, "50000 50000 1 2 U", "50000 50000 1 3 U") + R"(.rou "B" 5 100 U 0 0 500 0 )");
  const scratch_directory_t scratch;
  // The via to layer 3 and the track on layer 5 that the board already has make these layers fit
  // for the delta. Layer 4 has nothing on it and is refused, although 5 is taken.
  for (const auto& [record, fits] : {std::pair(R"(.via "A" "V" 0 0 1 3 U)", true),
                                     {R"(.rou "A" 5 100 U 0 0 500 0)", true},
                                     {R"(.rou "A" 4 100 U 0 0 500 0)", false}}) {
    scratch.write("a.oif", R"(.rif .net "A" U S 100 V "" )" + std::string(record) + " .eof");
    EXPECT_EQ(loadDeltaFile(*design, scratch.file("a.oif")), fits) << record;
  }
}

// Only its outline still reaches over them.
TEST(DeltaChanges, LayersThatWereTakenOutOfTheBoardDoNotFitIt) {
  const auto design = loadText(boardText("1 X 4 Y") + R"(.net "A" U S 100 V "")");
  const scratch_directory_t scratch;
  // Layer 3 lies between the two that the board lists, 1 and 4, but is not one of them.
  scratch.write("a.oif", R"(.rif .net "A" U S 100 V "" .rou "A" 3 100 U 0 0 500 0 .eof)");
  EXPECT_FALSE(loadDeltaFile(*design, scratch.file("a.oif")));
}

// The second track leads back over the first; moving a part tidies what leaves its pins.
TEST(DeltaChanges, APartThatStaysInItsPlaceLeavesItsTracksAlone) {
  const auto design = loadText(changed(BOARD, ".rou \"A\" 1 100 U 100000 100000 200000 100000",
                                       ".rou \"A\" 1 100 U 100000 100000 150000 100000 "
                                       "1 100 U 150000 100000 120000 100000"));
  const scratch_directory_t scratch;
  // The record repeats the place of U1 and only adds the F that fixes it.
  scratch.write("a.oif", R"(.rif .com "U1" "" "" 100000 100000 0 0 F .eof)");
  const std::vector<item_t*> before = itemsOf(*findNet(*design, "A"));
  EXPECT_TRUE(loadDeltaFile(*design, scratch.file("a.oif")));
  EXPECT_TRUE(findComponent(*design, "U1")->record->fixed);
  // Pointers are compared, so tracks that were removed and made again would fail here even if they
  // looked the same.
  EXPECT_EQ(itemsOf(*findNet(*design, "A")), before);
}

}  // namespace
}  // namespace kavit
