/*
 * Moves, turns and swaps components and bond pads on small boards loaded from text, and checks
 * where they end up, what happens to their tracks and which reason is given when they stay.
 * Changes come through drag sessions, through commands that work on the selection, or through
 * direct calls. The fixture holds one shared board with its router and undo store, and collects
 * message numbers by acting as the user interface. Tests that need another layout load their own
 * board, and those that drag on it build a push engine, router, undo store and brackets for it,
 * because the fixture's belong to the shared design.
 */
#include "tools/edit/component_edit.h"

#include <gtest/gtest.h>

#include "checks/clearance_check.h"
#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/editing/delete_item.h"
#include "design/editing/edit_item.h"
#include "design/interaction/selection.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/items/item_geometry.h"
#include "design/loaded_design.h"
#include "design/net_faults.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "tools/drag/drag_session.h"
#include "tools/edit/selection_commands.h"
#include "tools/routing_text.h"
#include "tools/why_unchanged.h"
#include "undo/undo_brackets.h"

namespace kavit {
namespace {

// Two parts with two pins each, joined by two nets, and a third one that is in the way at (20000, 14000). The
// second pin has no copper on the second side.
const std::string PARTS = boardText() + R"(.net "A" U S 100 V "V" .net "B" U S 100 V "V"
    .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
    .pad "P" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766 .pad "TOP" 0 1 1 1 -300 0 300 0 32766 S
    .sym "S" 2 "a" 0 0 2000 0 .pak "K" "S" 2 "a" "P" 15 "P" 15 .pak "T" "S" 2 "a" "P" 15 "TOP" 15
    .par "BOTH" "K" 0 .par "ONE" "T" 0
    .com "U1" "BOTH" "a" 10000 10000 0 0 .com "U2" "BOTH" "a" 20000 10000 0 0
    .com "U3" "ONE" "a" 20000 14000 0 0 .con "A" "U1" 1 "U2" 1 .con "B" "U1" 2 "U3" 2
    .rou "A" 1 100 U 10000 10000 10000 8000 1 100 U 10000 8000 20000 8000 1 100 U 20000 8000 20000 10000 )";

// The order of the members matters: messages and scope come before the design, so that this object
// is already the user interface while the text is loaded, and push, router, undo and brackets each
// need what stands above them. The references to the parts come last because part() searches the
// loaded design.
struct component_edit_test_t : testing::Test, user_interface_t {
  void showMessage(message_kind_t, int number, std::string_view) override { messages.push_back(number); }

  // Numbers pile up over a whole test and are not cleared, so a comparison with one number also
  // shows that no earlier step gave a message.
  std::vector<int> messages;
  const user_interface_scope_t scope{*this};
  const std::unique_ptr<design_t> owner = loadText(PARTS, loose_letter_t::unfixed);
  design_t& design = *owner;
  push_engine_t push{design};
  router_t router{design, push};
  undo_store_t undo{design};
  undo_brackets_t brackets{undo};
  component_t &u1 = part("U1"), &u2 = part("U2"), &u3 = part("U3");

  component_edit_test_t() { setUpRouterTables(router); }
  // Runs after each test while the members still exist, so a test has to leave the shared design
  // with sound nets. Boards that a test loads for itself are not looked at here.
  ~component_edit_test_t() override {
    for (const auto& net : design.nets) EXPECT_EQ(netFaults(*net), "");
  }

  // The result is dereferenced at once, so the name has to be one that the design holds.
  component_t& part(std::string_view name) { return *findComponent(design, name); }
  static point_t placeOf(const component_t& component) { return {component.record->x, component.record->y}; }
  // One pad stands for its whole component in the commands on the selection. The old selection is
  // cleared first, so that only this component is changed.
  void select(const component_t& component) {
    clearSelection(design);
    selectItem(design, *component.pins[0].pad, true);
  }
};

TEST_F(component_edit_test_t, APadDragsItsComponentWhereThereIsRoom) {
  drag_session_t session(router, brackets);
  // U2 stands at (20000, 10000) and its second pin lies 2000 to the right, so the grip is (22000,
  // 10000). The component keeps this distance to the pointer during the drag.
  const point_t pad = u2.pins[1].pad->position;
  EXPECT_EQ(session.startMoveSegment(pad, 100), move_start_t::nothingThere) << "pads are not picked";
  design.options.moveComponents = true;
  u2.record->fixed = true;
  EXPECT_EQ(session.startMoveSegment(pad, 100), move_start_t::refused);
  EXPECT_EQ(messages, std::vector{9250089});
  u2.record->fixed = false;

  ASSERT_EQ(session.startMoveSegment(pad, 100), move_start_t::started);
  // The pointer moves by (1040, 1010), which would put U2 at (21040, 11010); it is rounded to
  // (21000, 11000).
  session.doMoveSegment({pad.x + 1040, pad.y + 1010});
  EXPECT_EQ(placeOf(u2), (point_t{21000, 11000})) << "the component is on the grid";
  // This asks for (20000, 14000), the very place of U3. The component then keeps the last place
  // that was allowed, not the one where the drag began.
  session.doMoveSegment({pad.x, pad.y + 4000});
  EXPECT_EQ(placeOf(u2), (point_t{21000, 11000})) << "another component is there";
  // With this option on, the same pointer position is accepted although U3 is there.
  design.options.errors = true;
  session.doMoveSegment({pad.x, pad.y + 4000});
  EXPECT_EQ(placeOf(u2), (point_t{20000, 14000}));
  session.cancel();
  EXPECT_EQ(placeOf(u2), (point_t{20000, 10000}));
  // Cancelling has to bring back the tracks as well as the place: an open connection here would
  // mean that net A had lost its routing.
  EXPECT_TRUE(findNet(design, "A")->connections.empty());
}

TEST_F(component_edit_test_t, ATrackThatIsDraggedOffItsPadTellsThatComponentsStay) {
  drag_session_t session(router, brackets);
  // Both grips lie on the last track of net A, which ends on U2's first pad at (20000, 10000). The
  // first is 100 from the pad's centre and so still on the pad, which reaches 300; the second is
  // 1100 away, where nobody would expect the component to come along.
  for (const auto& [grip, remark] :
       {std::pair(point_t{20000, 9900}, "Moves only the track: Drag components is off"),
        {{20000, 8900}, ""}}) {
    ASSERT_EQ(session.startMoveSegment(grip, 100), move_start_t::started);
    EXPECT_EQ(session.remark(), remark);
    session.cancel();
  }
}

TEST_F(component_edit_test_t, ADragTellsOfLoadedTracksThatStayBehindAndOfPartsBesideTheBoard) {
  design.options.moveComponents = true;
  // Net A's tracks are preroutes in the first pass and stay behind, which the remark tells. In the
  // second they are unfixed and follow, so there is nothing to tell.
  for (const fix_state_t state : {fix_state_t::preroute, fix_state_t::unfixed}) {
    for (item_t* item : itemsOf(*findNet(design, "A")))
      if (isTrack(item->kind)) setObjectFixState(*item, state);
    drag_session_t session(router, brackets);
    ASSERT_EQ(session.startMoveSegment({20000, 10000}, 100), move_start_t::started);
    session.doMoveSegment({24000, 9000});
    EXPECT_EQ(session.obstacle(), "");
    EXPECT_EQ(session.remark(), state == fix_state_t::preroute ? "Loaded tracks stay: Unfix them" : "");
    session.doMoveSegment({-90000, 9000});
    EXPECT_EQ(session.remark(), PARKED);
    design.options.errors = true;
    session.doMoveSegment({0, 9000});
    EXPECT_EQ(session.remark(), "Over the board's edge");
    // The second pass has to begin with the option off, as the first did.
    design.options.errors = false;
    session.cancel();
  }
  // Puts U2 beside the board without a drag, to show that turning it there is declined with a
  // reason of its own.
  fullMoveComponent(design, "U2", {-90000, 9000}, 0, 0, false);
  select(u2);
  EXPECT_EQ(rotateSelectedComponents(design), why_left_t::parked);
}

// Undo would find the last one by the name, and put that into the place of the first.
TEST_F(component_edit_test_t, OfComponentsWithOneNameOnlyTheLastOneMoves) {
  std::string text = PARTS;
  // U3 becomes a second U1, so the first and the last component share a name. The count of 9 is
  // the length of the replaced text, quotes included.
  const std::unique_ptr<design_t> board = loadText(text.replace(text.find(".com \"U3\""), 9, ".com \"U1\""));
  undo_store_t steps(*board);
  board->options.moveComponents = board->options.errors = true;
  component_t &first = *board->components[0], &last = *board->components[2];
  selectItem(*board, *first.pins[0].pad, true);
  // Unfixing does not release the first component: the turn below still counts it as fixed,
  // because what holds it is the shared name.
  unfixSelectedItems(*board);
  steps.openUndoOperation();
  EXPECT_EQ(rotateSelectedComponents(*board).count(why_left_t::fixed), 1u);
  steps.closeUndoOperation("Rotate");
  // Nothing was turned, so this step must leave the last component where it was loaded. An undo
  // that went by the name would have put it in the place of the first.
  steps.undoStep();
  EXPECT_EQ(placeOf(last), (point_t{20000, 14000}));
}

TEST_F(component_edit_test_t, NetsOfAMovedComponentAreRoutedWhenWanted) {
  drag_session_t session(router, brackets);
  design.options.moveComponents = design.options.routeOnComponentMove = design.options.combined = true;
  ASSERT_EQ(session.startMoveSegment({20000, 10000}, 100), move_start_t::started);
  session.doMoveSegment({24000, 9000});
  // Net A is routed by the time end() returns, so no connection is left open. The single undo step
  // below then brings the component back.
  session.end();
  EXPECT_EQ(placeOf(u2), (point_t{24000, 9000}));
  EXPECT_TRUE(findNet(design, "A")->connections.empty());
  EXPECT_TRUE(undo.undoStep());
  EXPECT_EQ(placeOf(u2), (point_t{20000, 10000}));
}

TEST_F(component_edit_test_t, SelectedComponentsTurnAndChangeSides) {
  design.options.angle = 90;
  select(u2);
  rotateSelectedComponents(design);
  EXPECT_EQ(u2.record->rotation, 90);
  // The second pin's offset of (2000, 0) becomes (0, 2000) after a quarter turn about (20000,
  // 10000).
  EXPECT_EQ(u2.pins[1].pad->position, (point_t{20000, 12000}));
  // An angle of 0 still turns, by one degree: 90 becomes 91.
  design.options.angle = 0;
  select(u2);
  rotateSelectedComponents(design);
  EXPECT_EQ(u2.record->rotation, 91);

  select(u2);
  swapSelectedComponents(design);
  EXPECT_EQ(u2.record->side, 1);
  EXPECT_EQ(u2.pins[0].pad->layers, spanOf(2, 2));
  // U3's second pin is on net B and uses the pad without copper on the second side, so the swap is
  // declined and its side stays 0.
  select(u3);
  swapSelectedComponents(design);
  EXPECT_EQ(u3.record->side, 0);
  EXPECT_EQ(messages, std::vector{9250000}) << "a connected pad has no copper there";
  // U2 is on side 1 by now; a swap that ignored the fixing would bring it back to 0.
  u2.record->fixed = true;
  select(u2);
  swapSelectedComponents(design);
  EXPECT_EQ(u2.record->side, 1);
}

TEST_F(component_edit_test_t, AComponentThatDoesNotTurnNamesWhatIsInTheWay) {
  // From here a quarter turn would bring U2's second pin to (20000, 14000), right onto the first
  // pin of U3. The arguments after the place are the side, the angle and whether the component is
  // fixed.
  fullMoveComponent(design, "U2", {20000, 12000}, 0, 0, false);
  select(u2);
  design.options.angle = 90;
  EXPECT_EQ(rotateSelectedComponents(design).obstacle, "Blocked by U3");
  EXPECT_EQ(u2.record->rotation, 0);
}

// Its only pin is wired to its bond pad.
std::unique_ptr<design_t> wiredDie(const std::string& layers) {
  // The die stands at (10000, 10000) and its bond pad 5000 to the right, at (15000, 10000), where
  // the wire ends. The caller chooses the layers, since they decide whether the die can change its
  // side.
  return loadText(boardText(layers) + R"(.net "A" U S 100 V ""
      .pad "P" 0 1 3 1 -300 0 300 0 32766 S 1 3 1 -300 0 300 0 32766
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "DIE" "K" 0 .com "U" "DIE" "a" 10000 10000 0 0
      bpd 1 5000 0 0 .con "A" "U" 1 .rou "A" 1 100 U 10000 10000 15000 10000 )");
}

TEST_F(component_edit_test_t, ADieThatKeepsItsSideSaysWhy) {
  // Only layer 1 has the letter B here, so the wire finds no layer to go to when the die changes
  // its side.
  const auto die = wiredDie("1 B 2 X 3 Y");
  selectItem(*die, *findComponent(*die, "U")->pins[0].pad, true);
  EXPECT_EQ(swapSelectedComponents(*die).obstacle, "no layer for its wires");
}

TEST_F(component_edit_test_t, AWireBondStaysWhateverIsDoneToTracks) {
  const auto die = wiredDie("1 B 2 X 3 Y");
  for (item_t* item : itemsOf(*findNet(*die, "A")))
    if (isTrack(item->kind)) selectItem(*die, *item, true);
  // The command itself reports nothing as left over; the reason has to be asked for separately,
  // while the wires are still selected.
  EXPECT_EQ(unrouteSelection(*die), left_over_t());
  EXPECT_EQ(whyUntouched(*die, workpieces::TRACK_OR_VIA), why_left_t::wireBonds);
}

TEST_F(component_edit_test_t, ABondPadGoesAsFarAsItsWireReachesAndTells) {
  const auto die = wiredDie("1 B 2 X 3 Y");
  // The wire is 5000 long at first. Gripped 200 right of its centre, the pad goes to 16000 in the
  // first move and the wire to 6000, which is allowed. The second move would need 8000, so the pad
  // stays at 16000, also after end().
  die->rules.maxBondLength = 7000;
  undo_store_t store(*die);
  undo_brackets_t steps(store);
  push_engine_t diePush(*die);
  router_t dieRouter(*die, diePush);
  setUpRouterTables(dieRouter);
  const pad_item_t& pad = *findComponent(*die, "U")->bondPads[0];
  drag_session_t drag(dieRouter, steps);
  ASSERT_EQ(drag.startMoveSegment({15200, 10000}, 100), move_start_t::started);
  drag.doMoveSegment({16200, 10000});
  EXPECT_EQ(drag.obstacle(), "");
  drag.doMoveSegment({18200, 10000});
  EXPECT_EQ(drag.obstacle(), "No room there, or its wire would be too long");
  drag.end();
  EXPECT_EQ(pad.position, (point_t{16000, 10000}));
}

// A is wired to a part that stays, and B to a bond pad that changes its place with the die but not its side.
// Wires that were too close before do not hold the die.
TEST_F(component_edit_test_t, ADieLaysNoWireAcrossAnother) {
  for (const std::string width : {"20", "3900"}) {
    const auto module = loadText(boardText("1 B 2 X 3 Y 4 B") + R"(.net "A" U S 100 V "" .net "B" U S 100 V ""
        .pad "P" 0 1 4 1 -300 0 300 0 32766 S 1 4 1 -300 0 300 0 32766
        .sym "S" 2 "a" 0 0 2000 0 .sym "ONE" 1 "a" 0 0 .pak "K" "S" 2 "a" "P" 15 "P" 15
        .pak "ONE" "ONE" 1 "a" "P" 15 .par "DIE" "K" 0 .par "ONE" "ONE" 0
        .com "U" "DIE" "a" 20000 20000 0 0 .com "V" "ONE" "a" 20000 30000 0 0 .con "A" "U" 1 "V" 1 .con "B" "U" 2
        .bpd "B" "P" 22000 25000 1 4 0 U .rou "A" 1 20 U 20000 20000 20000 30000
        .rou "B" 1 )" + width + " U 22000 20000 22000 25000 ");
    // Dragged 5000 to the left, A runs from (15000, 20000) to (20000, 30000) and B upright at x
    // 17000 from 20000 to 25000, so they would cross at (17000, 24000). With a width of 3900 the
    // wires are just 40 apart before the drag: 2000 between their centres, less 1950 and 10. They
    // were too close already, so nothing holds the die.
    const std::string obstacle = width == "20" ? "Its tracks hit net B" : "";
    undo_store_t store(*module);
    undo_brackets_t steps(store);
    push_engine_t modulePush(*module);
    router_t moduleRouter(*module, modulePush);
    setUpRouterTables(moduleRouter);
    module->options.moveComponents = true;
    drag_session_t drag(moduleRouter, steps);
    ASSERT_EQ(drag.startMoveSegment({20000, 20000}, 100), move_start_t::started);
    drag.doMoveSegment({15000, 20000});
    EXPECT_EQ(drag.obstacle(), obstacle);
    // Puts the die back, so that the swap is judged from the loaded place and not from the dragged
    // one.
    drag.cancel();
    selectItem(*module, *findComponent(*module, "U")->pins[0].pad, true);
    EXPECT_EQ(swapSelectedComponents(*module).obstacle, obstacle);
  }
}

TEST_F(component_edit_test_t, ConnectionsToAPlaneFollowTheirComponent) {
  const auto board = loadText(boardText("1 X 2 P 3 Y") + R"(.net "A" U S 100 V ""
      .pop "A" 2 4 0 0 900000 0 0 900000 0 900000 900000 0 900000 900000 0 900000 0 0 900000 0 0 0
      .pad "P" 0 1 1 1 -300 0 300 0 32766 S 3 3 1 -300 0 300 0 32766
      .sym "S" 2 "a" 0 0 2000 0 .pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0
      .com "U" "T" "a" 10000 10000 0 0 .con "A" "U" 1 "U" 2 )");
  undo_store_t store(*board);
  undo_brackets_t steps(store);
  push_engine_t boardPush(*board);
  router_t boardRouter(*board, boardPush);
  setUpRouterTables(boardRouter);
  const component_t& component = *findComponent(*board, "U");
  // Both pins are on net A and stand over its plane, so each has a connection that starts and ends
  // at one point. One that stayed behind when its component moved would have its ends apart.
  const auto expectConnectedInPlace = [&](const char* what) {
    const std::vector<item_t*>& connections = findNet(*board, "A")->connections;
    EXPECT_EQ(connections.size(), 2u) << what;
    for (const item_t* connection : connections) {
      const line_t line = itemEndPoints(*connection);
      EXPECT_EQ(line.start, line.end) << what;
    }
  };
  board->options.angle = 90;
  board->options.moveComponents = true;
  expectConnectedInPlace("at first");
  drag_session_t drag(boardRouter, steps);
  ASSERT_EQ(drag.startMoveSegment(component.pins[0].pad->position, 100), move_start_t::started);
  // Still inside the plane, which reaches from 0 to 900000 both ways.
  drag.doMoveSegment({50000, 70000});
  drag.end();
  expectConnectedInPlace("dragged");
  selectItem(*board, *component.pins[0].pad, true);
  rotateSelectedComponents(*board);
  expectConnectedInPlace("turned");
  selectItem(*board, *component.pins[0].pad, true);
  swapSelectedComponents(*board);
  expectConnectedInPlace("swapped");
}

TEST_F(component_edit_test_t, AComponentIsPutWhereTheArgumentsSay) {
  // No component has this name; the call has to do nothing rather than fail.
  fullMoveComponent(design, "NONE", {0, 0}, 1, 90, true);
  fullMoveComponent(design, "U2", {30000, 20000}, 1, 180, true);
  EXPECT_EQ(placeOf(u2), (point_t{30000, 20000}));
  EXPECT_EQ(u2.record->rotation, 180);
  EXPECT_EQ(u2.record->side, 1);
  EXPECT_TRUE(u2.record->fixed);
}

TEST_F(component_edit_test_t, BondPadsTurnByThemselves) {
  net_t& net = *findNet(design, "A");
  item_t& track = *net.root->end.first();
  // A bond pad that belongs to no component. It starts out fixed, so the first turn only gives a
  // message, and the second works once it is unfixed.
  pad_item_t& old = *createPadItem(design, net.groups, findPadDefinition(design, "P"), {30000, 30000},
                                   nullptr, 0, 0, spanOf(1, 2), fix_state_t::fixed);
  addItemToDesign(design, old);
  linkItems(track, old);
  rotateBondPadItem(design, old);
  EXPECT_EQ(messages, std::vector{9250089});
  setObjectFixState(old, fix_state_t::unfixed);
  design.options.angle = 45;
  rotateBondPadItem(design, old);
  // Taken from the track's end and not from old, which also shows that the turned pad is linked to
  // the track.
  item_t* turned = track.end.first();
  ASSERT_EQ(turned->kind, item_kind_t::bond_pad);
  EXPECT_EQ(asPad(*turned).angle, 45);
  // The pad lies far from the track it was linked to, so it is taken out before the fixture's
  // destructor looks for net faults.
  removeAndDeleteItem(design, turned);
}

TEST_F(component_edit_test_t, TheBondPadsOfAComponentStayAsTheyWereMovedTurnedAndFixed) {
  for (const int side : {0, 1})
    for (const int angle : {45, 90, 300}) {
      const auto die = loadText(boardText() + R"(.net "A" U S 100 V ""
          .pad "P" 0 1 2 1 -300 0 300 0 32766 S 1 2 1 -300 0 300 0 32766
          .sym "S" 1 "a" 700 0 .pak "K" "S" 1 "a" "P" 15 .par "DIE" "K" 0
          .com "U" "DIE" "a" 1000000 1000000 )" +
                                std::to_string(angle) + " " + std::to_string(side) +
                                " bpd 1 5000 0 10 .con \"A\" \"U\" 1 ");
      component_t& component = *findComponent(*die, "U");
      die->options.angle = 45;
      rotateBondPadItem(*die, *component.bondPads[0]);
      for (const point_t to : {point_t{1300000, 1200000}, {900000, 1400000}, {1000100, 999800}}) {
        moveItemToPoint(*die, *component.bondPads[0], to);
        // One unit of play, since places relative to a component turned by 45 or 300 degrees do
        // not come out as whole numbers.
        EXPECT_LE(pointDistance(component.bondPads[0]->position, to), 1) << angle;
      }
      selectItem(*die, *component.bondPads[0], true);
      fixSelectedItems(*die);
      // A copy, because building the component again would change or replace the pad that a
      // reference names.
      const pad_item_t before = *component.bondPads[0];
      applyComponentSide(*die, component);  // builds it again from its record
      const pad_item_t& after = *component.bondPads[0];
      EXPECT_EQ(after.position, before.position) << angle;
      // The pad's own 10 degrees and the turn by 45 add up to 55, on top of the component's angle:
      // 300 gives 355, on either side of the board.
      EXPECT_EQ(after.angle, (angle + 55) % 360);
      EXPECT_EQ(before.angle, after.angle);
      EXPECT_EQ(after.fixState, fix_state_t::fixed);
    }
}

// The pad at the end of a wide track keeps its round end small. B runs as near as that allows.
TEST_F(component_edit_test_t, AWideTrackThatLosesItsPadStaysClear) {
  // The pad is at (30000, 10000) and reaches 100, the track's round end would reach 150, and B's
  // edge is at 9780. That leaves 120 with the pad but only 70 without it. A fixed track cannot
  // give way, so the component has to stay; an unfixed one is changed. The letters stand for drag,
  // turn and swap.
  for (const bool fixed : {false, true})
    for (const char change : {'D', 'T', 'S'}) {
      const auto board = loadText(boardText() + R"(.net "A" U S 300 V "" .net "B" U S 300 V ""
          .pad "P" 0 1 1 1 -100 0 100 0 32766 S 2 2 1 -100 0 100 0 32766
          .sym "S" 1 "a" 0 -2000 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
          .com "A1" "T" "a" 30000 12000 0 0 .com "A2" "T" "a" 30000 42000 0 0 .con "A" "A1" 1 "A2" 1
          .rou "A" 1 300 )" + std::string(fixed ? "F" : "U") +
                                  R"( 30000 10000 30000 40000 .rou "B" 1 300 U 10000 9630 50000 9630 )");
      push_engine_t engine(*board);
      router_t boardRouter(*board, engine);
      undo_store_t store(*board);
      undo_brackets_t steps(store);
      setUpRouterTables(boardRouter);
      component_t& part = *findComponent(*board, "A1");
      const point_t pad = part.pins[0].pad->position;
      board->options.angle = 90;
      board->options.moveComponents = true;
      selectItem(*board, *part.pins[0].pad, true);
      if (change == 'T') rotateSelectedComponents(*board);
      if (change == 'S') swapSelectedComponents(*board);
      if (change == 'D') {
        drag_session_t session(boardRouter, steps);
        // Grips the pad 50 from its centre, on the side away from its track and still within its
        // reach of 100.
        ASSERT_EQ(session.startMoveSegment({pad.x, pad.y - 50}, 10), move_start_t::started);
        // The session ends with this block, without end() or cancel(), and the move is kept: the
        // undo step below takes it back.
        session.doMoveSegment({pad.x + 5000, pad.y + 5000});
      }
      const std::string what = std::string(1, change) + (fixed ? " fixed" : "");
      // Both are compared because a drag or a turn shows in the pad's place and a swap in the
      // side.
      EXPECT_EQ(part.pins[0].pad->position == pad && part.record->side == 0, fixed) << what;
      for (const auto& net : board->nets) EXPECT_TRUE(itemsAreClear(*board, itemsOf(*net))) << what;
      // With a fixed track nothing has changed, so there is no step to undo.
      if (fixed) continue;
      EXPECT_TRUE(store.undoStep());
      EXPECT_EQ(routing(*findNet(*board, "A")), "30000,10000-30000,40000") << what;
      EXPECT_TRUE(findNet(*board, "A")->connections.empty()) << what;
    }
}

// On a pad a track may reach over the border of the routing area, also where it only lies there.
TEST_F(component_edit_test_t, ATrackThatLosesItsPadAtABorderGoesOrKeepsIt) {
  // The area ends at x 30000 and the track reaches 50 past its end, to 30050 or 30030. The pad
  // covers that until it goes to the other layer. The second pair of ends stops 20 short of the
  // pad's centre, so the track only lies on the pad.
  for (const auto& [letter, ends] : {std::pair("U", "10000 10000 30000 10000"),
                                     {"F", "10000 10000 30000 10000"},
                                     {"U", "20000 10000 29980 10000"},
                                     {"F", "20000 10000 29980 10000"}}) {
    const auto board =
        loadText(boardText() +
                 R"(.rar "LEFT" D 4 0 0 30000 0 0 30000 0 30000 50000 0 30000 50000 0 50000 0 0 50000 0 0 0
        .net "A" U S 100 V ""
        .pad "P" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766
        .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
        .com "A1" "T" "a" 30000 10000 0 0 .com "A2" "T" "a" 10000 10000 0 0 .con "A" "A1" 1 "A2" 1
        .rou "A" 1 100 )" +
                 std::string(letter) + " " + ends);
    undo_store_t store(*board);
    undo_brackets_t steps(store);
    const component_t& part = *findComponent(*board, "A1");
    const net_t& net = *findNet(*board, "A");
    // The track has to be clear to begin with, or the check after the swap would prove nothing.
    ASSERT_TRUE(itemsAreClear(*board, itemsOf(net)));
    selectItem(*board, *part.pins[0].pad, true);
    swapSelectedComponents(*board);
    // A fixed track cannot be changed, so the component keeps its side and the pad goes on
    // covering the track.
    EXPECT_EQ(part.record->side, *letter == 'F' ? 0 : 1) << ends;
    EXPECT_TRUE(itemsAreClear(*board, itemsOf(net))) << ends;
  }
}

// The border lies just where the track comes out of the pad.
TEST_F(component_edit_test_t, ARoundPadCoversATrackHoweverItIsTurned) {
  // The pad's centre is at 30250 and it reaches 350, back to 29900, so the track crosses the
  // border at 30000 under the pad. The pin is at the component's origin, so the turn leaves the
  // pad in its place and only its angle changes.
  const auto board = loadText(
      boardText() + R"(.rar "LEFT" D 4 0 0 30000 0 0 30000 0 30000 50000 0 30000 50000 0 50000 0 0 50000 0 0 0
      .net "A" U S 100 V "" .pad "P" 0 1 1 1 -350 0 350 0 32766 S
      .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "P" 15 .par "T" "K" 0
      .com "A1" "T" "a" 30250 10000 0 0 .con "A" "A1" 1
      .rou "A" 1 100 F 20000 10000 30250 10000)");
  undo_store_t store(*board);
  undo_brackets_t steps(store);
  const net_t& net = *findNet(*board, "A");
  ASSERT_TRUE(itemsAreClear(*board, itemsOf(net)));
  selectItem(*board, *findComponent(*board, "A1")->pins[0].pad, true);
  board->options.angle = 45;
  rotateSelectedComponents(*board);
  EXPECT_TRUE(itemsAreClear(*board, itemsOf(net)));
}

}  // namespace
}  // namespace kavit
