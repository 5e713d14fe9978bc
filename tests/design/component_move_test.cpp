/*
 * Moves, turns and flips components on boards loaded from text, and checks what happens to their
 * pads, areas, bond wires and the routing around them. A test usually loads a board, changes a
 * component through the editing functions and then asks faults() whether nets, groups and the
 * search tree still agree. The number of connections tells whether copper still joins a net: 0
 * means it is complete, and one more appears for each further piece. Changes can be given a check
 * that may refuse them, after which the component must be as before.
 */
#include "design/records/component_move.h"

#include <gtest/gtest.h>
#include <random>

#include "design/connectivity/contact_tests.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/unroute.h"
#include "design/file/fields.h"
#include "design/file/write_design.h"
#include "design/items/item_geometry.h"
#include "design/ratsnest/connections.h"
#include "design/records/component.h"
#include "design/records/pad_shapes.h"
#include "runtime/program/user_interface.h"
#include "support/look_for.h"
#include "support/test_seed.h"

#include "loaded_design.h"
#include "net_faults.h"

namespace kavit {
namespace {

// Three parts in a row with two pins each. The net A joins all left pins on the first layer, B the right ones
// of the first two through vias and the second layer.
const std::string ROUTED =
    boardText() +
    ".net \"A\" U S 100 V \"V\" .net \"B\" U S 100 V \"V\" "
    ".pad \"V\" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766 "
    ".pad \"P\" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766 "
    ".pad \"TOP\" 0 1 1 1 -300 0 300 0 32766 S "
    ".sym \"S\" 2 \"a\" -5000 0 5000 0 U trn 1 1 4 0 0 900 0 0 900 0 900 500 0 900 500 0 500 0 0 500 0 0 0 "
    ".pak \"K\" \"S\" 2 \"a\" \"P\" 15 \"P\" 15 .pak \"L\" \"S\" 2 \"a\" \"TOP\" 15 \"P\" 15 "
    ".par \"T\" \"K\" 0 .par \"O\" \"L\" 0 "
    ".com \"U1\" \"T\" \"a\" 100000 100000 0 0 .com \"U2\" \"T\" \"a\" 200000 100000 0 0 "
    ".com \"U3\" \"O\" \"a\" 300000 100000 0 0 "
    ".con \"A\" \"U1\" 1 \"U2\" 1 \"U3\" 1 .con \"B\" \"U1\" 2 \"U2\" 2 "
    ".via \"B\" \"V\" 105000 120000 1 2 U .via \"B\" \"V\" 205000 120000 1 2 U "
    ".rou \"A\" 1 100 U 95000 100000 95000 80000 1 100 U 95000 80000 195000 80000 "
    "1 100 U 195000 80000 195000 100000 1 100 U 195000 80000 295000 80000 1 100 U 295000 80000 295000 100000 "
    ".rou \"B\" 1 100 U 105000 100000 105000 120000 2 100 U 105000 120000 205000 120000 "
    "1 100 U 205000 120000 205000 100000 ";

// Holds the design of one test. Each load replaces it, so references to components, nets or items
// from an earlier load must not be used afterwards.
struct component_move_test_t : testing::Test {
  std::unique_ptr<design_t> design;

  // The letter decides what loose routing does: unfixed tracks and vias move along with a
  // component, prerouted ones stay where they are. In ROUTED the pins stand 5000 to the left and
  // right of their component, and both nets are complete.
  void load(loose_letter_t looseLetter = loose_letter_t::unfixed) { design = loadText(ROUTED, looseLetter); }
  component_t& component(std::string_view name) { return *findComponent(*design, name); }
  // Goes through all nets, not just those of the moved component, as a change can also disturb
  // nets it merely passes. Empty when nothing is wrong.
  std::string faults() {
    std::string text;
    for (const auto& net : design->nets) {
      text += netFaults(*net);
      size_t groups = 0;
      for (const group_t* group = net->groups; group; group = group->next) ++groups;
      // Groups and connections must form a tree: a net in two pieces has one connection.
      if (groups != net->connections.size() + 1)
        text +=
            std::to_string(groups) + " groups, " + std::to_string(net->connections.size()) + " connections\n";
      // An item taken off the board for a move has to be put back in the search tree. Junctions
      // are excused.
      for (const item_t* item : itemsOf(*net))
        if (!item->indexed && item->kind != item_kind_t::junction) text += "an item is not on the board\n";
    }
    design->tree.check();
    return text;
  }
  size_t connections(std::string_view net) { return findNet(*design, net)->connections.size(); }
  // Of the tracks of a net, in any order.
  std::multiset<std::tuple<int, int, int, int>> tracks(std::string_view net) {
    // Described by their boxes, which include half the width on every side. A multiset keeps count
    // of tracks that lie on each other, so a lost or doubled one shows up.
    std::multiset<std::tuple<int, int, int, int>> found;
    for (const item_t* item : itemsOf(*findNet(*design, net)))
      if (isTrack(item->kind)) found.emplace(item->box.ll.x, item->box.ll.y, item->box.ur.x, item->box.ur.y);
    return found;
  }
};

TEST_F(component_move_test_t, RoutingThatStaysIsJoinedByConnectionsUntilThePadsReturn) {
  load(loose_letter_t::preroute);  // routing that was there before does not move along
  const auto tracksA = tracks("A"), tracksB = tracks("B");
  ASSERT_EQ(connections("A") + connections("B"), 0u);
  component_t& part = component("U2");

  // Only y changes, by 200000, so both pins leave their tracks. What remains of A still joins U1
  // and U3, and B keeps its copper too, so each net lacks just the one pad.
  moveComponentTo(*design, part, {200000, 300000});
  EXPECT_EQ(faults(), "");
  EXPECT_EQ(part.pins[0].pad->position, (point_t{195000, 300000}));
  EXPECT_EQ(part.areas.at(0)->box, (box_t{{200000, 300000}, {200900, 300500}}));
  EXPECT_EQ(part.record->y, 300000);
  EXPECT_EQ(connections("A"), 1u);
  EXPECT_EQ(connections("B"), 1u);
  EXPECT_EQ(tracks("A"), tracksA);

  // Back at the old place the pads must find the ends of the untouched tracks again, without being
  // told which.
  moveComponentTo(*design, part, {200000, 100000});
  EXPECT_EQ(faults(), "");
  EXPECT_EQ(connections("A") + connections("B"), 0u);
  EXPECT_EQ(tracks("A"), tracksA);
  EXPECT_EQ(tracks("B"), tracksB);
}

TEST_F(component_move_test_t, CopperOfOneNetIsJoinedWhereverItComesToLie) {
  load(loose_letter_t::preroute);
  // Meanwhile the connection of the pad leads to the nearest part of the net, not to where it was.
  moveComponentTo(*design, component("U2"), {290000, 300000});
  // Lets the connection choose its nearest target from the new position. The return must then work
  // from what touches, not from where the connection leads.
  refreshNetConnections(*design, *findNet(*design, "A"));
  EXPECT_EQ(connections("A"), 1u);
  moveComponentTo(*design, component("U2"), {200000, 100000});
  EXPECT_EQ(connections("A"), 0u);

  // Routing that moves along may pass a pad that stays.
  load();
  // The tracks of U1 shift by (10000, 20000), so the one at y 80000 now runs at y 100000 from x
  // 105000 to 205000. The pad of U2 stands on it at (195000, 100000).
  moveComponentTo(*design, component("U1"), {110000, 120000});
  EXPECT_EQ(connections("A"), 0u) << "the track to the branch below U2 runs through its pad";
  EXPECT_EQ(faults(), "");
}

// Two pins with a track between them that comes along.
TEST_F(component_move_test_t, EveryPadIsAttachedToTheAreaBelowIt) {
  // Here the moved track already joins the two pads, so the count of connections alone would not
  // show a pad that missed its contact with the area. The pins arrive at x 195000 and 205000,
  // inside the area from 180000 to 220000.
  design =
      loadText(boardText() +
                   ".net \"A\" U S 100 V \"V\" .cop \"A\" 1 4 180000 80000 220000 80000 0 "
                   "220000 80000 220000 120000 0 220000 120000 180000 120000 0 180000 120000 180000 80000 0 "
                   ".pad \"V\" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766 "
                   ".sym \"S\" 2 \"a\" -5000 0 5000 0 .pak \"K\" \"S\" 2 \"a\" \"V\" 15 \"V\" 15 "
                   ".par \"T\" \"K\" 0 .com \"U1\" \"T\" \"a\" 100000 100000 0 0 "
                   ".con \"A\" \"U1\" 1 \"U1\" 2 .rou \"A\" 1 100 U 95000 100000 105000 100000 ",
               loose_letter_t::unfixed);
  moveComponentTo(*design, component("U1"), {200000, 100000});
  for (const component_pin_t& pin : component("U1").pins) EXPECT_EQ(countContacts(*pin.pad).areas, 1);
  EXPECT_EQ(connections("A"), 0u);
  EXPECT_EQ(faults(), "");
}

TEST_F(component_move_test_t, LooseRoutingMovesAlongToTheNextBranch) {
  load();
  moveComponentTo(*design, component("U1"), {100000, 105000});
  EXPECT_EQ(faults(), "");
  // From U1 to the branch below U2 everything moved, beyond it nothing; the via at U1 moved, the track behind
  // it did not.
  const auto tracksA = tracks("A"), tracksB = tracks("B");
  // The track at y 80000 rises by 5000 with U1. Its width of 100 adds 50 on every side, which
  // gives 84950 to 85050.
  EXPECT_TRUE(tracksA.count({94950, 84950, 195050, 85050}));
  EXPECT_TRUE(tracksA.count({194950, 79950, 295050, 80050}));
  // The track from the pin to the via moved as a whole and now ends at y 125000, while the track
  // on layer 2 stays at 120000. That gap is the connection of B.
  EXPECT_TRUE(tracksB.count({104950, 104950, 105050, 125050}));
  EXPECT_TRUE(tracksB.count({104950, 119950, 205050, 120050}));
  EXPECT_EQ(connections("B"), 1u);
}

TEST_F(component_move_test_t, TurningAndFlippingTakePadsAndAreasAlong) {
  load();
  component_t& part = component("U2");
  EXPECT_TRUE(rotateComponent(*design, part, 90));
  EXPECT_TRUE(findNet(*design, "A")->modified) << "tidying may have changed what stayed behind";
  EXPECT_EQ(faults(), "");
  // Pin 1 stands 5000 to the left of the component; after a quarter turn anticlockwise it is 5000
  // below it.
  EXPECT_EQ(part.pins[0].pad->position, (point_t{200000, 95000}));
  EXPECT_EQ(part.areas.at(0)->box, (box_t{{199500, 100000}, {200000, 100900}}));
  EXPECT_EQ(connections("A"), 1u);

  EXPECT_TRUE(setComponentSide(*design, part, 1));
  EXPECT_EQ(faults(), "");
  // The pad has copper on one outer layer, which changes with the side. The keep-out is defined
  // for the first side alone, so no area remains.
  EXPECT_EQ(part.pins[1].pad->layers, spanOf(2, 2));
  EXPECT_TRUE(part.areas.empty());

  // The two changes are undone one after the other, in the order in which they were made, and the
  // pads must meet their tracks again.
  EXPECT_TRUE(rotateComponent(*design, part, 0));
  EXPECT_TRUE(setComponentSide(*design, part, 0));
  EXPECT_EQ(faults(), "");
  EXPECT_EQ(connections("A") + connections("B"), 0u);
}

TEST_F(component_move_test_t, APinThatTurnsKeepsTheInnerCopperThatItsTrackNeeds) {
  design = loadText(boardText("1 X 2 Y 3 X", "0 0 1 1 P 1 100") + R"(.net "A" U S 100 V "P"
      .pad "P" 100 1 3 1 -300 0 300 0 32766 S 1 3 1 -300 0 300 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "K" "K" 0
      .com "U1" "K" "a" 10000 10000 0 0 .com "U2" "K" "a" 20000 10000 0 0
      .con "A" "U1" 1 "U2" 1 .rou "A" 2 100 U 10000 10000 20000 10000)");
  // True when the pin lacks copper on layer 2 although something there needs it, as the track on
  // that layer does.
  const auto needsCopper = [&] { return layerPartNeeded(*design, *component("U1").pins[0].pad, 2); };
  EXPECT_FALSE(needsCopper());
  // The check refuses the turn if the copper is missing while it runs. A rotation of 90 afterwards
  // proves that the copper was in place before the check, not just at the end.
  rotateComponent(*design, component("U1"), 90, [&](const component_move_t&) { return !needsCopper(); });
  EXPECT_EQ(component("U1").record->rotation, 90) << "the check meets the copper";
  EXPECT_FALSE(needsCopper());
  EXPECT_EQ(connections("A"), 0u);
  moveComponentTo(*design, component("U2"), {30000, 10000});
  setComponentSide(*design, component("U1"), 1);
  EXPECT_FALSE(needsCopper());
}

TEST_F(component_move_test_t, TracksKeepTheirHoldOnTurningCopper) {
  design = loadText(boardText() +
                        ".net \"A\" U S 100 V \"\" .pad \"P\" 0 1 1 1 -300 0 300 0 32766 S "
                        ".sym \"S\" 1 \"a\" 0 0 U cop 1 1 4 -2000 -2000 2000 -2000 0 2000 -2000 2000 9000 0 "
                        "2000 9000 -2000 9000 0 -2000 9000 -2000 -2000 0 .pak \"K\" \"S\" 1 \"a\" \"P\" 15 "
                        ".par \"T\" \"K\" 0 "
                        ".com \"U1\" \"T\" \"a\" 100000 100000 0 0 .con \"A\" \"U1\" 1 "
                        ".rou \"A\" 1 100 U 102000 105333 110000 105333 1 100 U 98000 107777 90000 107777 ",
                    loose_letter_t::unfixed);
  component_t& part = component("U1");
  ASSERT_EQ(connections("A"), 0u);
  // Two full turns in 48 steps. Most angles put the corners between grid points, so rounding could
  // let a track end slip off the copper a little further each time; the tracks end on opposite
  // borders to catch a shift in either direction.
  for (float angle = 15; angle <= 720; angle += 15) {
    ASSERT_TRUE(rotateComponent(*design, part, angle));
    // The contacts are asked for again at each angle, because a turn may replace the junctions
    // that hold the tracks.
    for (item_t* junction : listContacts(*part.areas.at(0)))
      ASSERT_TRUE(itemsConnected(*design, *junction, *part.areas[0])) << "at " << angle << " degrees";
    ASSERT_EQ(faults(), "");
  }
}

// Its copper meets the slanted border of an area, which fills only a part of its own box.
TEST_F(component_move_test_t, LeavesNothingBesideTheCopperThatItStoodOn) {
  design = loadText(boardText() +
                    ".net \"A\" U S 100 V \"\" "
                    ".cop \"A\" 1 3 100000 100000 110000 100000 0 110000 100000 100000 110000 0 "
                    "100000 110000 100000 100000 0 .pad \"P\" 0 1 1 1 -300 0 300 0 32766 S "
                    ".sym \"S\" 1 \"a\" 0 0 U cop 1 1 4 -7500 -7500 900 -7500 0 900 -7500 900 900 0 "
                    "900 900 -7500 900 0 -7500 900 -7500 -7500 0 .pak \"K\" \"S\" 1 \"a\" \"P\" 15 "
                    ".par \"T\" \"K\" 0 .com \"U1\" \"T\" \"a\" 112000 112000 0 0 .con \"A\" \"U1\" 1 ");
  // The component's copper begins at (104500, 104500). The slanted border is where x + y is
  // 210000, so this corner, with 209000, lies just inside the area.
  ASSERT_EQ(connections("A"), 0u);
  // Now the copper starts at (111100, 111100), clear of the area. A contact or junction left over
  // from before would hide the missing connection.
  rotateComponent(*design, component("U1"), 180);
  EXPECT_EQ(connections("A"), 1u);
  for (item_t* item : itemsOf(*findNet(*design, "A"))) {
    if (!isCopperArea(item->kind)) continue;
    // Each contact still listed must be backed by copper that really touches, not by boxes that
    // overlap.
    for (item_t* other : listContacts(*item)) EXPECT_TRUE(itemsConnected(*design, *item, *other));
  }
}

// The pin is rounded in another way than the copper that begins at its centre.
TEST_F(component_move_test_t, ATurnLeavesAPinAndItsCopperAsALoadFindsThem) {
  const std::string part = boardText() +
                           ".net \"A\" U S 100 V \"\" .pad \"P\" 0 1 1 1 -300 0 300 0 32766 S "
                           ".sym \"S\" 1 \"a\" 400000 0 U cop 1 1 4 400000 -900 600000 -900 0 600000 -900 "
                           "600000 900 0 600000 900 400000 900 0 400000 900 400000 -900 0 "
                           ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0 ";
  const auto turned = [&](int angle) {
    return part + ".com \"U1\" \"T\" \"a\" 1000000 1000000 " + std::to_string(angle) +
           " 0 .con \"A\" \"U1\" 1 ";
  };
  // A fresh load at 45 degrees sets the standard: the pin's offset of 400000 becomes 282842.7 in x
  // and y, which has to be rounded, and the centre no longer counts as lying on the copper's
  // border.
  design = loadText(turned(45));
  EXPECT_EQ(connections("A"), 1u);
  design = loadText(turned(0));
  // The turns follow one another on one design and end at 0, so a result that depended on the
  // previous angle would show. At 90 and 0 nothing needs rounding and pin and copper are joined.
  for (const int angle : {45, 90, 135, 0}) {
    rotateComponent(*design, component("U1"), static_cast<float>(angle));
    EXPECT_EQ(connections("A"), angle % 90 == 0 ? 0u : 1u) << angle;
    EXPECT_EQ(faults(), "") << angle;
  }
}

TEST_F(component_move_test_t, StaysWithinTheReachOfAStoredDesign) {
  load();
  // The target is at the limits of coord_t. The component is stopped at MAX_POSITION, which leaves
  // room for its pads and areas to be stored as well.
  moveComponentTo(*design, component("U1"), {MAXCOORD, MINCOORD});
  EXPECT_EQ(component("U1").record->x, MAX_POSITION);
  EXPECT_EQ(component("U1").record->y, -MAX_POSITION);
  EXPECT_EQ(faults(), "");
  const scratch_directory_t scratch;
  // Written and loaded again, the net must need as many connections as it did in memory.
  writeRifFile(*design, scratch.file("far.rif"));
  design_t stored;
  setUpRouter(stored, scratch.file("far.rif"));
  EXPECT_EQ(findNet(stored, "A")->connections.size(), connections("A")) << "with what leads to its pins";
}

TEST_F(component_move_test_t, RefusedChangesLeaveTheComponentAsItWas) {
  struct messages_t : user_interface_t {
    std::string text;
    // Keeps the last message, so that the test can tell a silent refusal from one that is
    // explained.
    void showMessage(message_kind_t, int, std::string_view message) override { text = message; }
  } messages;
  const user_interface_scope_t scope(messages);
  load();
  size_t moved = 0;
  // Refuses whatever it is asked. While it runs, the items of the move must be out of the search
  // tree, or a test for clearance would find the component in its own way. `moved` keeps the count
  // from the last call.
  const move_check_t notClear = [&](const component_move_t& move) {
    moved = move.items().size();
    for (const item_t* item : move.items()) EXPECT_FALSE(item->indexed);
    return false;
  };
  EXPECT_FALSE(rotateComponent(*design, component("U1"), 45, notClear));
  EXPECT_FALSE(setComponentSide(*design, component("U1"), 1, notClear));
  EXPECT_EQ(moved, 2u);  // nothing but the pads: the keep-out exists on the first side only
  EXPECT_EQ(messages.text, "");
  // No check is passed here: the change itself turns the part down and names it in the message. A
  // refusal by a check, as above, says nothing.
  EXPECT_FALSE(setComponentSide(*design, component("U3"), 1));  // its first pad has no copper there
  EXPECT_TRUE(holds(messages.text, "U3"));

  EXPECT_EQ(faults(), "");
  EXPECT_EQ(connections("A") + connections("B"), 0u);
  // The component refused by the check and the one refused for its pad must both keep their record
  // and the one area of the first side.
  for (const char* name : {"U1", "U3"}) {
    EXPECT_EQ(component(name).record->rotation, 0);
    EXPECT_EQ(component(name).record->side, 0);
    EXPECT_EQ(component(name).areas.size(), 1u);
  }
}

// On the other side the pin has its pad where the part has its copper.
TEST_F(component_move_test_t, CopperThatWouldMeetItsPinKeepsAPartOnItsSide) {
  // The pad reaches 300 from its centre. Copper that begins at 0 would lie on it, copper that
  // begins at 1000 leaves a gap of 700, so only the second part may change sides.
  for (const int start : {0, 1000}) {  // of the copper, from the pin's centre
    const std::string x = std::to_string(start), copper = " cop 1 1 4 " + x +
                                                          " -200 2000 -200 0 2000 -200 2000 200 0 2000 200 " +
                                                          x + " 200 0 " + x + " 200 " + x + " -200 0 ";
    design =
        loadText(boardText() +
                 ".net \"A\" U S 100 V \"\" .pad \"P\" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766 "
                 ".sym \"S\" 1 \"a\" 0 0 U" +
                 copper + "S" + copper +
                 ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 .par \"T\" \"K\" 0 "
                 ".com \"U1\" \"T\" \"a\" 100000 100000 0 1 .con \"A\" \"U1\" 1 ");
    component_t& part = component("U1");
    // On the second side the pad is on layer 2 and the copper on layer 1, so they do not meet and
    // the copper has no net.
    ASSERT_TRUE(part.areas.at(0)->net()->isUnassigned());
    EXPECT_EQ(setComponentSide(*design, part, 0), start > 0);
    EXPECT_EQ(part.record->side, start > 0 ? 0 : 1);
    EXPECT_EQ(faults(), "");
  }
}

TEST_F(component_move_test_t, ARefusedChangeOfSidesKeepsTheAlternate) {
  // Both of the first side have the same one on the second side.
  design = loadText(boardText() +
                    ".pad \"P\" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766 "
                    ".sym \"S\" 1 \"a\" 0 0 \"b\" 0 0 \"c\" 0 0 "
                    ".pak \"K\" \"S\" 1 \"a\" \"P\" 15 \"b\" \"P\" 15 \"c\" \"P\" 15 "
                    ".sas \"a\" \"c\" \"b\" \"c\" .par \"T\" \"K\" 0 "
                    ".com \"U1\" \"T\" \"a\" 100000 0 0 0 .com \"U2\" \"T\" \"b\" 200000 0 0 0 ");
  for (const char* name : {"U1", "U2"}) {
    // Taken before the change, since a and b both become c on the second side. From c alone nobody
    // could tell which one to go back to.
    const std::string alternate = component(name).record->alternate;
    const move_check_t notClear = [&](const component_move_t&) {
      // The record already shows the new side while the check runs, so the refusal has to put back
      // the old alternate.
      EXPECT_EQ(component(name).record->alternate, "c");
      return false;
    };
    EXPECT_FALSE(setComponentSide(*design, component(name), 1, notClear));
    EXPECT_EQ(component(name).record->alternate, alternate);
  }
}

TEST_F(component_move_test_t, AReplacedRecordIsFollowed) {
  load();
  component_t& part = component("U3");
  // The record is written directly, as if read anew; applyComponentSide then brings pads, areas
  // and connections in line with it.
  part.record->x = 400000;
  part.record->rotation = 180;
  part.record->side = 1;
  applyComponentSide(*design, part);
  EXPECT_EQ(faults(), "");
  // The first pad of U3 has no copper on the second side, so its pin has no pad there and the
  // pointer is null.
  EXPECT_FALSE(part.pins[0].pad);
  // The half turn takes the offset of 5000 to -5000 and mirroring takes it back to 5000.
  EXPECT_EQ(part.pins[1].pad->position, (point_t{405000, 100000}));
  part.record->side = 0;
  applyComponentSide(*design, part);
  EXPECT_EQ(faults(), "");
  // Back on the first side the pad is made again. It is the left pin, whose offset of -5000
  // becomes 5000 by the half turn alone.
  EXPECT_EQ(part.pins[0].pad->position, (point_t{405000, 100000}));
  EXPECT_EQ(connections("A"), 1u);
}

TEST_F(component_move_test_t, WireBondsStretchBetweenTerminalsAndBondPads) {
  // A bond pad of no component, and one that belongs to the second die.
  design =
      loadText(boardText("1 B 2 X 3 Y 4 B") +
               ".net \"A\" U S 100 V \"\" .pad \"P\" 0 1 2 1 -300 0 300 0 32766 S 3 4 1 -300 0 300 0 32766 "
               ".sym \"S\" 1 \"a\" -5000 0 .pak \"K\" \"S\" 1 \"a\" \"P\" 15 B .par \"DIE\" \"K\" 0 "
               ".com \"U1\" \"DIE\" \"a\" 100000 100000 0 0 .com \"U2\" \"DIE\" \"a\" 100000 200000 0 0 bpd "
               "1 -9000 0 0 "
               ".con \"A\" \"U1\" 1 \"U2\" 1 .bpd \"A\" \"P\" 86000 100000 1 2 0 U "
               ".rou \"A\" 1 20 U 95000 100000 86000 100000 1 20 U 95000 200000 86000 200000 ");
  // The wire may hang on either end list of the terminal, so the start list is used only when its
  // first contact is a track. The terminal must have a wire, or first() has nothing to return.
  const auto wireOf = [&](std::string_view name) -> const item_t& {
    const pad_item_t& terminal = *component(name).pins[0].pad;
    return *(terminal.start.empty() || !isTrack(terminal.start.first()->kind) ? terminal.end : terminal.start)
                .first();
  };
  const auto endsOf = [](const item_t& wire) {
    const line_t line = itemEndPoints(wire);
    return boxOfTwoPoints(line.start, line.end);
  };
  moveComponentTo(*design, component("U1"), {100000, 150000});
  // The free bond pad moves along with its die: the wire keeps its length of 9000, from x 86000 to
  // 95000.
  EXPECT_EQ(endsOf(wireOf("U1")), (box_t{{86000, 150000}, {95000, 150000}}));
  for (const char* name : {"U1", "U2"}) {
    EXPECT_TRUE(rotateComponent(*design, component(name), 90));
    const coord_t y = component(name).record->y;
    // After the quarter turn the terminal is 5000 below the component and the bond pad 9000
    // further, at 14000.
    EXPECT_EQ(endsOf(wireOf(name)), (box_t{{100000, y - 14000}, {100000, y - 5000}}));
  }
  EXPECT_FALSE(setComponentSide(*design, component("U1"), 1));  // its bond pad exists on the first side only
  EXPECT_TRUE(setComponentSide(*design, component("U2"), 1));
  // On the second side wires run on layer 4, the other one with the letter B.
  EXPECT_EQ(wireOf("U2").layers, spanOf(4, 4));
  EXPECT_EQ(faults(), "");
}

TEST_F(component_move_test_t, ABondPadOnOneOfTheComponentTurnsWithIt) {
  design = loadText(boardText("1 B 2 X") + R"(.net "A" U S 100 V ""
      .pad "P" 0 1 2 1 -300 0 300 0 32766 S 1 2 1 -300 0 300 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 B .par "DIE" "K" 0
      .com "U" "DIE" "a" 100000 100000 0 0 bpd 1 80000 0 0 .con "A" "U" 1
      .bpd "A" "P" 180000 100000 1 2 0 U .rou "A" 1 20 U 100000 100000 180000 100000 )");
  EXPECT_TRUE(rotateComponent(*design, component("U"), 45));
  for (const item_t* item : itemsOf(*findNet(*design, "A")))
    if (item->kind == item_kind_t::bond_pad) {
      // At 45 degrees the offset of 80000 becomes 56568.5 in x and y. Pad and component entry must
      // be rounded alike, or the bond pad would come loose from its own component.
      EXPECT_EQ(asPad(*item).position, component("U").bondPads[0]->position);
    }
}

// Of U2, which moves away with a track and a via on the wire of U1.
TEST_F(component_move_test_t, AViaLeavesTheWireOfAnotherComponent) {
  design = loadText(boardText("1 B 2 X") + R"(.net "A" U S 100 V "V"
      .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
      .sym "S" 1 "a" 0 0 .pak "D" "S" 1 "a" "V" 15 B .pak "K" "S" 1 "a" "V" 15 .par "DIE" "D" 0 .par "T" "K" 0
      .com "U1" "DIE" "a" 100000 100000 0 0 bpd 1 -9000 0 0 .com "U2" "T" "a" 95000 200000 0 0
      .con "A" "U1" 1 "U2" 1 .via "A" "V" 95000 100000 1 2 U
      .rou "A" 1 20 U 100000 100000 91000 100000 2 100 U 95000 100000 95000 200000 )",
                    loose_letter_t::unfixed);
  ASSERT_EQ(connections("A"), 0u);
  // The via at (95000, 100000) lies in the middle of the wire from 100000 to 91000 and is its only
  // link to U2. It moves along with the track, so the wire is left behind and one connection
  // appears.
  moveComponentTo(*design, component("U2"), {95000, 300000});
  EXPECT_EQ(connections("A"), 1u);
  EXPECT_EQ(faults(), "");
  // The via lands on the wire again and must be attached to it there, away from both of its ends.
  moveComponentTo(*design, component("U2"), {95000, 200000});
  EXPECT_EQ(connections("A"), 0u);
}

// On the second side it has a terminal, but no copper: there are no wires.
TEST_F(component_move_test_t, ATrackDoesNotJoinATerminalWithoutCopper) {
  design = loadText(boardText("1 B 2 X") + R"(.net "A" U S 100 V ""
      .pad "P" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
      .sym "S" 1 "a" 0 0 .pak "D" "S" 1 "a" "P" 15 B .pak "K" "S" 1 "a" "P" 15 .par "DIE" "D" 0 .par "T" "K" 0
      .com "U1" "DIE" "a" 100000 100000 0 0 .com "U2" "T" "a" 200000 100000 0 0
      .con "A" "U1" 1 "U2" 1 .rou "A" 2 100 U 100000 100000 200000 100000 )");
  // The track on layer 2 ends exactly at the terminal's centre. Being at the same point is not
  // enough without copper, so the net stays open, and changing sides must not close it.
  ASSERT_EQ(connections("A"), 1u);
  EXPECT_TRUE(setComponentSide(*design, component("U1"), 1));
  EXPECT_EQ(connections("A"), 1u);
  EXPECT_EQ(faults(), "");
}

TEST_F(component_move_test_t, NorDoesAVia) {
  design = loadText(boardText("1 B 2 X") + R"(.net "A" U S 100 V ""
      .pad "P" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
      .sym "S" 1 "a" 0 0 .pak "D" "S" 1 "a" "P" 15 B .pak "K" "S" 1 "a" "P" 15 .par "DIE" "D" 0 .par "T" "K" 0
      .com "U1" "DIE" "a" 100000 100000 0 1 .com "U2" "T" "a" 200000 100000 0 0 .con "A" "U1" 1 "U2" 1
      .via "A" "P" 100000 100000 1 2 U .rou "A" 2 100 U 100000 100000 200000 100000 )");
  // The via and the track are joined, but the terminal at the same place is not.
  EXPECT_EQ(connections("A"), 1u);
  // Going away and coming back attaches the pad anew, which must give the same answer as the load
  // did.
  moveComponentTo(*design, component("U1"), {100000, 200000});
  moveComponentTo(*design, component("U1"), {100000, 100000});
  EXPECT_EQ(connections("A"), 1u);
  EXPECT_EQ(faults(), "");
}

// U1 has copper on layer 1, and nothing but its hole on layer 2.
TEST_F(component_move_test_t, ATrackDoesNotJoinAHoleWhenTheViaBetweenThemGoes) {
  design = loadText(boardText() + R"(.net "A" U S 100 V "V"
      .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
      .pad "H" 100 1 1 1 -200 0 200 0 32766 S 2 2 1 -200 0 200 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "V" 15 .pak "L" "S" 1 "a" "H" 15 .par "T" "K" 0 .par "O" "L" 0
      .com "U1" "O" "a" 100000 100000 0 0 .com "U2" "T" "a" 200000 100000 0 0 .con "A" "U1" 1 "U2" 1
      .via "A" "V" 100000 100000 1 2 U .rou "A" 2 100 U 100000 100000 200000 100000 )");
  // The via brings the track on layer 2 up to the copper of U1 on layer 1.
  ASSERT_EQ(connections("A"), 0u);
  for (item_t* item : itemsOf(*findNet(*design, "A")))
    if (item->kind == item_kind_t::via) unrouteItem(*design, *item);
  // With the via gone, track end and pad still share a point, but on layer 2 the pad has only its
  // hole, so a connection must take over.
  EXPECT_EQ(connections("A"), 1u);
}

TEST_F(component_move_test_t, AViaUnderAPadThatLeavesKeepsTheTracks) {
  std::string text = ROUTED;
  // Adds a via of A exactly on the left pad of U2, where a track ends.
  text.insert(text.find(".via"), ".via \"A\" \"V\" 195000 100000 1 2 U ");
  design = loadText(text, loose_letter_t::unfixed);
  rotateComponent(*design, component("U2"), 45);
  EXPECT_EQ(faults(), "");
  for (const item_t* item : itemsOf(*findNet(*design, "A")))
    if (item->kind == item_kind_t::junction) {
      // The via can hold the track after the pad has left. A junction that also stood there would
      // be superfluous, so no junction may touch another point item.
      EXPECT_EQ(countContacts(*item).points, 0);
    }
}

TEST_F(component_move_test_t, AnySequenceOfMovesKeepsNetsSound) {
  // Even seeds load prerouted tracks that stay, odd ones loose tracks that move along.
  for (unsigned seed = 0; seed < 20; ++seed) {
    load(seed % 2 ? loose_letter_t::unfixed : loose_letter_t::preroute);
    std::mt19937 random(testSeed(seed));
    for (int step = 0; step < 40; ++step) {
      component_t& part = *design->components[random() % 3];
      // Both numbers are drawn at every step, whatever is done with them. Half of the steps move;
      // the rest turn or change sides in equal parts.
      const unsigned choice = random() % 4, place = random() % 4;
      // There are four places in one row for three parts, so parts may come to lie on each other
      // and on tracks of other nets. The nets must stay sound even then.
      if (choice <= 1)
        moveComponentTo(*design, part, {static_cast<coord_t>(place + 1) * 100000, 100000});
      else if (choice == 2)
        rotateComponent(*design, part, static_cast<float>(place * 90));
      else
        setComponentSide(*design, part, place % 2);
      // Checked after every step and stopped at the first fault, so that the message names the
      // step that caused it and not a later one.
      ASSERT_EQ(faults(), "") << "seed " << seed << ", step " << step << ", " << choice;
    }
  }
}

}  // namespace
}  // namespace kavit
