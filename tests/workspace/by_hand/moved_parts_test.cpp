// Parts with wire bonds, wide tracks and vias are dragged, turned and swapped at random. Whatever that does
// can be undone, redone, saved and loaded exactly.
#include "router/passes/autoroute.h"
#include "tools/edit/component_edit.h"
#include "tools/edit/selection_commands.h"
#include "tools/river/river_route.h"
#include "workspace/by_hand/random_checks.h"

namespace kavit {
namespace {

// Two dies, whose bond pads are their own but for one, and chips with pads that are narrower than the tracks
// of N1 and N2. A via stands on a wire.
const std::string MODULE = boardText("1 B 2 X 3 Y") + R"(
    .net "N1" U S 300 V "V" .net "N2" U S 300 V "V" .net "N3" U S 100 V "V" .net "N4" U S 100 V "V"
    .pad "V" 100 1 3 1 -200 0 200 0 32766 S 1 3 1 -200 0 200 0 32766
    .pad "C" 0 2 2 1 -100 0 100 0 32766 S 3 3 1 -100 0 100 0 32766
    .pad "B" 0 1 2 4 -200 -100 200 -100 0 200 -100 200 100 0 200 100 -200 100 0 -200 100 -200 -100 0
             S 1 2 4 -200 -100 200 -100 0 200 -100 200 100 0 200 100 -200 100 0 -200 100 -200 -100 0
    .sym "D" 4 "a" -500 -500 500 -500 500 500 -500 500 .sym "T" 2 "a" 0 0 2000 0
    .pak "D" "D" 4 "a" "B" 15 B "B" 15 B "B" 15 B "B" 15 B .pak "T" "T" 2 "a" "C" 15 "C" 15
    .par "DIE" "D" 0 .par "CHIP" "T" 0
    .com "U1" "DIE" "a" 20000 20000 0 0 bpd 1 -1500 -1500 0 2 1500 -1500 0 3 1500 1500 0
    .com "U2" "DIE" "a" 35000 20000 0 0 bpd 1 -1500 -1500 0 2 1500 -1500 0 3 1500 1500 0 4 -1500 1500 0
    .com "C1" "CHIP" "a" 10000 18700 0 0 .com "C2" "CHIP" "a" 26000 12000 0 0
    .com "C3" "CHIP" "a" 26000 28000 0 0 .com "C4" "CHIP" "a" 44000 20000 90 0
    .con "N1" "U1" 1 "U2" 1 "C1" 1 "C2" 1 .con "N2" "U1" 2 "U2" 2 "C2" 2 "C4" 1
    .con "N3" "U1" 3 "U2" 3 "C3" 1 "C4" 2 .con "N4" "U1" 4 "U2" 4 "C3" 2 "C1" 2
    .via "N1" "V" 18700 18700 1 3 U .bpd "N4" "B" 18000 22000 1 2 0 U
    .rou "N1" 1 20 U 19500 19500 18000 18000 1 20 U 34500 19500 33000 18000 2 300 U 10000 18700 18700 18700
    .rou "N2" 1 20 U 20500 19500 22000 18000 1 20 U 35500 19500 37000 18000
    .rou "N3" 1 20 U 20500 20500 22000 22000 1 20 U 35500 20500 37000 22000
    .rou "N4" 1 20 U 19500 20500 18000 22000 1 20 U 34500 20500 33000 22000 )";

// Each round uses one tool on a component and a net picked at random, and workAndTakeBack() keeps
// the board after every round that recorded a step. That only works if states[i] is the board with
// i steps to undo, so prepare() empties the undo list before the first board is taken. drag() and
// work() hide those of random_tools_t. Unlike the drag() there, this one ends the drag itself.
struct MovedParts : random_checks_t {
  // Takes hold at a random point of the item's box, so it may catch something else there or
  // nothing, and then returns with nothing to end. The + 1 lets the far edge be hit: a box from
  // -200 to 200 gives below(401), which is 0 to 400. It also keeps below() from dividing by zero
  // when a box has no extent.
  void drag(const item_t& item) {
    const box_t& box = item.box;
    point_t cursor{box.ll.x + below(box.ur.x - box.ll.x + 1), box.ll.y + below(box.ur.y - box.ll.y + 1)};
    if (workspace.drag.startMoveSegment(cursor) != move_start_t::started) return;
    // Each step starts from the last cursor, so three steps may lead up to about 20 pitches away
    // on either axis.
    for (int step = 0; step < 3; ++step) workspace.drag.doMoveSegment(cursor = near(cursor));
    workspace.drag.end();
  }
  void select(const std::vector<item_t*>& items) {
    // The edit commands take no items but work on what is selected in the design, so anything left
    // selected would be turned or swapped as well.
    clearSelection(design);
    for (item_t* item : items) selectItem(design, *item, true);
  }

  // Component and net are drawn apart from each other and need not be connected. Of twelve
  // numbers, 0 to 2 drag a pad with its component, 3 to 5 turn, 6 swaps, 7 and 8 drag a single
  // item, and 9 to 11 route or change what is fixed. The text returned goes into the story that a
  // failure prints.
  std::string work() {
    const component_t& component = *oneOf(design.components);
    std::vector<item_t*> pads, bondPads;
    for (const component_pin_t& pin : component.pins)
      if (pin.pad) pads.push_back(pin.pad);
    net_t& net = *oneOf(design.nets);
    const std::vector<item_t*> items = itemsOf(net);
    for (item_t* item : items)
      if (item->kind == item_kind_t::bond_pad) bondPads.push_back(item);
    // oneOf() must not be given an empty list. bondPads may well be empty, so it is asked for that
    // wherever it is used.
    if (pads.empty() || items.empty()) return "nothing";

    options.angle = 45 * below(3);
    const int tool = below(12);
    // Options outlast a round, so this is written every time. Otherwise tools 7 and 8 would still
    // drag whole components after a round with tool 0, 1 or 2.
    options.moveComponents = tool < 3;
    if (tool < 3) {
      drag(*oneOf(pads));
    } else if (tool < 6) {
      const bool turnsBondPad = tool == 5 && !bondPads.empty();
      select(turnsBondPad ? std::vector{oneOf(bondPads)} : pads);
      workspace.run("Rotate", [&] { rotateSelectedComponents(design); });
    } else if (tool == 6) {
      select(pads);
      workspace.run("Swap", [&] { swapSelectedComponents(design); });
    } else if (tool < 9) {
      drag(*oneOf(tool == 7 && !bondPads.empty() ? bondPads : items));
    } else {
      select(items);
      // Takes about half of the items out of the selection again, so that a net may end up fixed
      // in parts.
      if (tool == 11)
        for (item_t* item : items) selectItem(design, *item, below(2));
      workspace.run("Route", [&] {
        if (tool == 9) riverRouteNets(workspace.router, {&net});
        if (tool == 10) autoRouteSelected(workspace.router);
        if (tool == 11) below(2) ? fixSelectedItems(design) : unfixSelectedItems(design);
      });
    }
    return "tool " + std::to_string(tool) + " on " + component.name() + " or " + net.name();
  }

  void prepare(const std::string& text) {
    open(text);
    pitch = design.rules.minimumTrackPitch;
    options.undoLimit = 100;
    options.pushing = below(2);
    selectNets(design, "*");
    workspace.run("Route", [&] { autoRouteSelected(workspace.router); });
    selectNets(design, "*");
    if (below(2)) unfixSelectedItems(design);
    // Unfixing ran outside of run(), so what it did is ended as a step of its own before the list
    // is emptied. Left open, it could become part of the first round's step.
    workspace.undo.end("Prepared");
    workspace.undoStore.clearUndoList();
  }

  void expectSound() {
    // Asks all nets, since moving a component or pushing can change other nets than the one
    // picked.
    for (const auto& net : design.nets)
      checkNetLaws(design, *net,
                   [&](net_law_t law) { ADD_FAILURE() << net->name() << " breaks law " << law; });
  }

  // Eight rounds are worked, then undone one by one to the first board, redone to the last, and
  // finally saved and loaded. After each round the nets must be sound and no new pair of nets may
  // be too close.
  void workAndTakeBack() {
    std::vector<lines_t> states{board()};
    std::string story;
    for (int round = 0; round < 8; ++round) {
      // The board may have conflicts from the start. One counts as old if the same two nets were
      // too close before the round, wherever that was.
      const std::set<std::string> oldConflicts = conflicts();
      const std::vector<copper_t> copper = copperThat(any);
      const size_t steps = workspace.undoStore.undoSteps().size();
      story += "\n" + work();
      SCOPED_TRACE(story);
      expectSound();
      for (const std::string& conflict : conflicts())
        EXPECT_TRUE(oldConflicts.contains(conflict)) << conflict;
      if (workspace.undoStore.undoSteps().size() > steps) {
        states.push_back(board());
      } else if (states.back() != board()) {  // tracks in one line may have been joined, no more
        // Compared both ways, so that copper neither goes missing nor appears. Just the cuts
        // between tracks may differ.
        expectCovered(copper, copperThat(any), "unrecorded");
        expectCovered(copperThat(any), copper, "before unrecorded");
        // Older steps lead back to boards from before this change, so the list and the states
        // start afresh together and index 0 is again the board with nothing to undo.
        workspace.undoStore.clearUndoList();  // they stay so
        states = {board()};
      }
    }
    SCOPED_TRACE(story);
    // With six states there are five steps: i is 4 in the first pass, after one undo, and 0 in the
    // last.
    for (size_t i = states.size() - 1; i-- > 0;) {
      workspace.undo.undo();
      EXPECT_EQ(difference(states[i], board()), "") << "undone to " << i;
    }
    for (size_t i = 1; i < states.size(); ++i) {
      workspace.undo.redo();
      EXPECT_EQ(difference(states[i], board()), "") << "redone to " << i;
    }
    expectSound();

    // Only which pins hang together is compared across the file, because tracks may come back cut
    // in other places.
    const lines_t joined = joinedPins();
    ASSERT_EQ(workspace.job.saveJob(scratch.file("saved"), true), JOB_SAVED);
    workspace.job.closeJob();
    ASSERT_EQ(workspace.job.loadJob(scratch.file("saved")), JOB_LOADED);
    EXPECT_EQ(difference(joined, joinedPins()), "") << "saved and loaded";
  }
};

// To be tried elsewhere they leave their nets, and tracks are tidied where they come back. Two of A lie on
// one line at the pin.
TEST_F(MovedParts, LeaveNoTraceWhereThereIsNoRoom) {
  // The pad of B lies where the drag below wants to put the pin. Both tracks of A run from the pin
  // along x = 20000, one to 18000 and one to 17000, so the first lies wholly on the second.
  open(handJob() + R"(.com "R1" "R" "a" 20000 20000 0 0 )" + padsOf("B", {{20000, 22000}}) +
       R"(.con "A" "R1" 1 .rou "A" 1 200 U 20000 20000 20000 18000 1 100 U 20000 20000 20000 17000 )");
  options.moveComponents = true;
  options.angle = 90;
  const lines_t before = board();
  const std::function<void()> moves[] = {
      [&] {
        ASSERT_EQ(workspace.drag.startMoveSegment({20000, 20000}), move_start_t::started);
        workspace.drag.doMoveSegment({20000, 22000});
        workspace.drag.end();
      },
      [&] { workspace.run("Rotate", [&] { rotateSelectedComponents(design); }); },
  };
  // Both moves are measured against the one board taken at the start, so the second counts on the
  // first having left nothing behind.
  for (const auto& move : moves) {
    select({&padOf("R1")});
    move();
    EXPECT_EQ(difference(before, board()), "");
    // A move that came to nothing must not leave a step, or the next undo would seem to do
    // nothing.
    EXPECT_FALSE(workspace.undoStore.canUndo());
  }
}

// What lies beside the board with a parked component may do so, but not cross the edge.
TEST_F(MovedParts, AreNotJoinedToTheBoardByAnErrorWhileTheyAreParked) {
  open(handJob() + padsOf("A", {{-10000, 20000}, {20000, 20000}}) +
       R"(.via "A" "V" -10000 10000 1 2 U .rou "A" 1 100 U -10000 20000 -10000 10000 )");
  options.angle = 90;
  ASSERT_EQ(workspace.drag.startMoveSegment({-10000, 10000}), move_start_t::started);
  // The first place is still beside the board, the second lies across its edge. The via has to
  // stay at -5000, the last place it was allowed.
  for (const coord_t x : {-5000, 5000}) workspace.drag.doMoveSegment({x, 10000});
  workspace.drag.end();
  EXPECT_EQ(viasOf("A"), (std::vector<point_t>{{-5000, 10000}}));
  EXPECT_TRUE(isClear("A"));
}

// Stops at the first session that fails. The random numbers run on from one session to the next,
// so session 5 depends on all that was drawn in sessions 0 to 4 and cannot be repeated alone.
TEST_F(MovedParts, StayJoinedAndCanBeTakenBackExactly) {
  for (int session = 0; session < 20 && !HasFailure(); ++session) {
    SCOPED_TRACE("session " + std::to_string(session));
    prepare(boardOr(MODULE));
    workAndTakeBack();
  }
}

}  // namespace
}  // namespace kavit
