/*
 * Runs board commands through an undo store and checks that steps taken back and done again give
 * the same tracks, placement, open connections and modified flags. The fixture loads a small board
 * and points TMPDIR at a scratch directory, where the files of the steps lie, so that a test can
 * count or delete them. A command opens an operation, announces the net or component it is about
 * to change, changes it and closes the operation; an operation opened within another becomes part
 * of it. States are compared as a short string of track counts from board() or as a full listing
 * from contents().
 */
#include "undo/undo_store.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <set>
#include <sstream>

#include "design/connectivity/contacts.h"
#include "design/connectivity/net_walk.h"
#include "design/connectivity/reroot.h"
#include "design/editing/delete_item.h"
#include "design/editing/tidy_junctions.h"
#include "design/editing/unroute.h"
#include "design/items/board.h"
#include "design/items/create_item.h"
#include "design/job/apply_delta.h"
#include "design/loaded_design.h"
#include "design/net_faults.h"
#include "design/ratsnest/connections.h"
#include "design/records/component_move.h"
#include "runtime/failures/failure.h"
#include "runtime/program/user_interface.h"
#include "support/test_seed.h"
#include "undo/undo_brackets.h"

namespace kavit {
namespace {

// Three nets between two parts with three pins each, all routed; and a track of no net.
const std::string BOARD =
    boardText() + R"(.net "A" U S 100 V "V" .net "B" U S 100 V "V" .net "C" U S 100 V "V"
    .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
    .pad "P" 0 1 1 1 -300 0 300 0 32766 S 2 2 1 -300 0 300 0 32766
    .sym "S" 3 "a" 0 0 0 2000 0 4000 .pak "K" "S" 3 "a" "P" 15 "P" 15 "P" 15 .par "T" "K" 0
    .com "U1" "T" "a" 10000 10000 0 0 .com "U2" "T" "a" 30000 10000 0 0
    .con "A" "U1" 1 "U2" 1 .con "B" "U1" 2 "U2" 2 .con "C" "U1" 3 "U2" 3
    .via "B" "V" 20000 12000 1 2 U
    .rou "A" 1 100 U 10000 10000 30000 10000 .rou "" 1 100 U 50000 50000 60000 50000
    .rou "B" 1 100 U 10000 12000 20000 12000 1 100 U 20000 12000 30000 12000
    .rou "C" 1 100 U 10000 14000 30000 14000 )";

// The fixture is the user interface as well, so message numbers land in a list that a test can
// compare. The order of the members counts: scope and design are built before the store, and the
// destructor drops the store while both are still there.
struct Undo : testing::Test, user_interface_t {
  void showMessage(message_kind_t, int number, std::string_view) override { messages.push_back(number); }

  const scratch_directory_t scratch;
  std::vector<int> messages;
  const user_interface_scope_t scope{*this};
  const std::unique_ptr<design_t> design = loadText(BOARD, loose_letter_t::unfixed);
  std::unique_ptr<undo_store_t> store;

  Undo() {
    ::setenv("TMPDIR", scratch.file("").c_str(), 1);
    // TMPDIR is set first, so that it holds from the store's construction on. That is why the
    // store is a pointer: a plain member would be built before the body of this constructor runs.
    store = std::make_unique<undo_store_t>(*design);
  }
  ~Undo() override {
    // The store goes before the count, since it clears away the files of the steps it still holds.
    // A test that writes files of its own into the directory has to remove them itself.
    store.reset();
    EXPECT_EQ(scratch.fileCount(), 0) << "no step is left behind";
    ::unsetenv("TMPDIR");
  }

  // The result of the search is dereferenced at once, so the name must be that of a net in BOARD.
  net_t& net(std::string_view name) { return *findNet(*design, name); }
  component_t& part(std::string_view name) { return *findComponent(*design, name); }

  // A command that takes the tracks of these nets away.
  void unroute(const std::string& nets, const std::string& name = "Unroute") {
    undo_brackets_t brackets(*store);
    // When a test already has an operation open, this one adds to it and makes no step of its own.
    const undo_operation_t operation(brackets, name);
    for (const char letter : nets) {
      // The letter '-' stands for the tracks of no net, so "AB-" empties A, then B, then the
      // unassigned net.
      net_t& changed = letter == '-' ? *design->unassignedNet : net(std::string(1, letter));
      const deferred_delete_t deferred(*design);
      for (item_t* item : itemsOf(changed)) {
        // The list was taken before the loop, so an entry may have been deleted along with an
        // earlier one and has to be passed over.
        if (!isTrack(item->kind) || isDeleted(*item)) continue;
        // The announcement has to come before the change: where NOTICES_UNTOLD_CHANGES is set,
        // removing copper of an unannounced net throws.
        tellNetChanging(*design, changed);
        changed.isUnassigned() ? removeAndDeleteItem(*design, item) : unrouteItem(*design, *item);
      }
    }
  }
  // How many tracks each net has, that of no net last; and what is wrong with any of them.
  std::string board() {
    // The untouched board gives "1211": one track in A, two in B on either side of the via, one in
    // C and one of no net. A net without faults adds no text, so comparing with bare digits checks
    // for faults too.
    std::string text;
    const auto add = [&](const net_t& net) {
      text += std::to_string(
          std::ranges::count_if(itemsOf(net), [](const item_t* item) { return isTrack(item->kind); }));
    };
    for (const auto& each : design->nets) {
      add(*each);
      text += netFaults(*each);
    }
    add(*design->unassignedNet);
    design->tree.check();
    return text;
  }
};

TEST_F(Undo, AnOperationIsOneStepInBothDirections) {
  ASSERT_EQ(board(), "1211");
  // First leaves only the track of C, "0010", and is one step although it changes three nets.
  unroute("AB-", "First");
  unroute("C", "Second");
  EXPECT_EQ(board(), "0000");
  EXPECT_EQ(store->undoSteps().size(), 2u);

  EXPECT_TRUE(store->undoStep());
  EXPECT_EQ(board(), "0010");
  EXPECT_TRUE(store->undoStep());
  EXPECT_EQ(board(), "1211");
  EXPECT_FALSE(store->undoStep());
  // The front of the list is the step whose turn is next: First was undone last and so is redone
  // first.
  EXPECT_EQ(store->redoSteps().front().operationName, "First");

  EXPECT_TRUE(store->redoStep());
  EXPECT_EQ(board(), "0010");
  EXPECT_EQ(store->undoSteps().front().operationName, "First");
  EXPECT_TRUE(store->undoStep());
  unroute("A");
  EXPECT_FALSE(store->canRedo()) << "a new change ends what could be done again";
  EXPECT_EQ(board(), "0211");
}

// A file does not join a track that ends halfway along another one; the first command that changes the net
// does.
TEST_F(Undo, CopperThatOnlyTouchesIsJoinedWithTheNextChange) {
  const std::unique_ptr<design_t> loaded =
      loadText(BOARD + R"(.rou "A" 1 100 U 20000 10000 20000 9000 )", loose_letter_t::unfixed);
  undo_store_t steps(*loaded);
  net_t& joined = *findNet(*loaded, "A");
  ASSERT_EQ(joined.connections.size(), 1u);
  // The first pass merely announces the net, and its connection stays open without a step. The
  // second really fixes the tracks, and with that change the touching copper is joined and the
  // connection goes.
  for (const bool isChange : {false, true}) {
    steps.openUndoOperation();
    tellNetChanging(*loaded, joined);
    for (item_t* item : itemsOf(joined))
      if (isChange && isTrack(item->kind)) setObjectFixState(*loaded, *item, fix_state_t::fixed);
    steps.closeUndoOperation("Fix");
    EXPECT_EQ(joined.connections.empty(), isChange);
    EXPECT_EQ(steps.canUndo(), isChange);
  }
  // The joining belongs to the step, so taking the step back opens the connection again.
  EXPECT_TRUE(steps.undoStep());
  EXPECT_EQ(joined.connections.size(), 1u);
}

// It leads to a bend, where the tracks that are left hold together without a junction. The end of one is
// nearer.
TEST_F(Undo, ARedoneUnrouteOpensTheConnectionWhereTheTrackWas) {
  const std::string whole = "10000 10000 30000 10000";
  std::string text = BOARD;
  // Net A becomes a fork: from x 10000 to 20000, on to 30000, and a branch from the bend at 20000
  // down to (13000, 5000).
  text.replace(text.find(whole), whole.size(),
               "10000 10000 20000 10000 1 100 U 20000 10000 30000 10000 1 100 U 20000 10000 13000 5000");
  const std::unique_ptr<design_t> loaded = loadText(text, loose_letter_t::unfixed);
  undo_store_t steps(*loaded);
  net_t& forked = *findNet(*loaded, "A");
  const std::vector<item_t*> items = itemsOf(forked);
  // Matches the first piece alone: its box starts near x 10000, that of the branch near 13000 and
  // that of the other piece near 20000.
  const auto isCut = [](const item_t* item) {
    return isTrack(item->kind) && item->box.ll.x < 12000 && item->box.ur.y < 11000;
  };
  steps.openUndoOperation();
  tellNetChanging(*loaded, forked);
  unrouteItem(*loaded, **std::ranges::find_if(items, isCut));
  steps.closeUndoOperation("Unroute");
  // From the pin at (10000, 10000) it is about 5800 to the free end of the branch, but 10000 to
  // the bend. The connection must lead to the bend all the same, after the command and after the
  // redo.
  const std::vector<line_t> open{{{10000, 10000}, {20000, 10000}}};
  EXPECT_EQ(connectionPlaces(forked), open);
  // The && keeps the order: undo, see that the net is whole, and only then redo.
  EXPECT_TRUE(steps.undoStep() && forked.connections.empty() && steps.redoStep());
  EXPECT_EQ(connectionPlaces(forked), open);
}

TEST_F(Undo, ComponentsReturnWithTheirRouting) {
  // Two moves and a turn share one operation, so a single undo has to lead back to the place
  // before the first move, not to (30000, 50000).
  store->openUndoOperation();
  moveComponentTo(*design, part("U2"), {30000, 50000});
  moveComponentTo(*design, part("U2"), {90000, 50000});
  rotateComponent(*design, part("U2"), 90);
  store->closeUndoOperation("Move");
  const point_t moved = part("U2").pins[1].pad->position;
  // What the moves leave of the routing is not laid down here; it is noted and compared after the
  // redo.
  const std::string routed = board();

  EXPECT_TRUE(store->undoStep());
  // This pin lies 2000 above the origin of its component, so with U2 at (30000, 10000) it is at y
  // 12000.
  EXPECT_EQ(part("U2").pins[1].pad->position, (point_t{30000, 12000}));
  EXPECT_EQ(board(), "1211");
  for (const auto& each : design->nets) EXPECT_TRUE(each->connections.empty()) << each->name();
  EXPECT_TRUE(store->redoStep());
  EXPECT_EQ(part("U2").pins[1].pad->position, moved);
  EXPECT_EQ(board(), routed);
}

// Everything that is saved of the board: placement and routing, in any order. And what is open.
std::multiset<std::string> contents(const design_t& design) {
  // Equal lines are kept as often as they occur, so a track that returns twice, or not often
  // enough, shows up in the comparison.
  std::multiset<std::string> lines;
  const auto add = [&](const auto&... values) {
    std::ostringstream line;
    ((line << values << ' '), ...);
    lines.insert(line.str());
  };
  for (const auto& component : design.components) {
    const rif_component_rec_t& record = *component->record;
    add(record.name, record.x, record.y, record.rotation, record.side, record.alternate);
    for (const component_pin_t& pin : component->pins)
      if (pin.pad) add(pin.pad->position.x, pin.pad->position.y, int{pin.pad->layers.low});
  }
  for (const auto& net : design.nets) {
    add(net->name(), net->connections.size());
    for (const item_t* item : itemsOf(*net)) {
      if (item->kind == item_kind_t::via) add(net->name(), item->box.ll.x, item->box.ll.y);
      if (!isTrack(item->kind)) continue;
      // This is a copy, so the swap leaves the design alone. The ends are ordered by x, then y: a
      // track that returns as 30000 to 10000 gives the same line as one from 10000 to 30000.
      edge_t edge = asTrack(*item).edge;
      if (std::pair(edge.end.x, edge.end.y) < std::pair(edge.start.x, edge.start.y))
        std::swap(edge.start, edge.end);
      add(net->name(), edge.start.x, edge.start.y, edge.end.x, edge.end.y, int{item->layers.low});
    }
  }
  return lines;
}

TEST_F(Undo, AnyStepsAreTakenBackAndDoneAgain) {
  constexpr int STEPS = 30;
  // The limit has to hold all the steps; with a lower one the oldest would be dropped and the way
  // back would end early.
  design->options.undoLimit = STEPS;
  std::mt19937 random(testSeed(7));
  // Gives 0 to most, both included. upTo(3) has four results, so the default case of the switch, a
  // move, gets two of them.
  const auto upTo = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); };
  // states[i] is the board after i steps, with the untouched board at 0, so the loop ends with 31
  // states for 30 steps.
  std::vector<std::multiset<std::string>> states{contents(*design)};
  while (states.size() <= STEPS) {
    store->openUndoOperation();
    component_t& component = part(upTo(1) ? "U1" : "U2");
    switch (upTo(3)) {
      case 0:
        rotateComponent(*design, component, static_cast<float>(90 * upTo(3)));
        break;
      case 1:
        setComponentSide(*design, component, 1 - component.record->side);
        break;
      default:
        moveComponentTo(*design, component, {1000 * upTo(40), 1000 * upTo(40)});
    }
    // For one draw in ten, a net also loses its tracks within the same operation.
    if (upTo(9) == 0) unroute(std::string(1, "ABC"[upTo(2)]));
    const bool changed = store->hasChanges();  // or the turn or place was the old one
    store->closeUndoOperation("Edit");
    // The new state is not in the list yet. With one state so far, a first change makes 1 step,
    // while an edit in vain leaves 1 - 1 = 0.
    ASSERT_EQ(store->undoSteps().size(), states.size() - !changed);
    if (changed) states.push_back(contents(*design));
  }
  // The second round takes back steps that were themselves redone, so a redo has to leave them fit
  // for another undo.
  for (int round = 0; round < 2; ++round) {
    // Undoing step i leads to the state after step i - 1: the first undo here, of step 30, must
    // give states[29].
    for (int i = STEPS; i > 0; --i) {
      ASSERT_TRUE(store->undoStep());
      ASSERT_EQ(contents(*design), states[static_cast<size_t>(i) - 1]) << "before step " << i;
    }
    for (int i = 1; i <= STEPS; ++i) {
      ASSERT_TRUE(store->redoStep());
      ASSERT_EQ(contents(*design), states[static_cast<size_t>(i)]) << "after step " << i;
    }
  }
  for (const auto& each : design->nets) EXPECT_EQ(netFaults(*each), "");
}

TEST_F(Undo, ACancelledOperationLeavesNoTrace) {
  unroute("A", "Before");
  unroute("C", "Undone");
  // This leaves a step to redo. A completed change would end it, but the cancelled one below must
  // not.
  ASSERT_TRUE(store->undoStep());
  store->openUndoOperation();
  // This operation is opened and closed inside the open one, and the cancel still has to bring B
  // back.
  unroute("B", "Within");
  EXPECT_FALSE(store->undoStep()) << "an operation is open";
  store->cancelUndoOperation();
  EXPECT_EQ(board(), "0211");
  ASSERT_EQ(store->redoSteps().size(), 1u);
  EXPECT_EQ(store->redoSteps().front().operationName, "Undone");
  ASSERT_TRUE(store->redoStep());
  EXPECT_EQ(board(), "0201");
  ASSERT_TRUE(store->undoStep());

  // Nothing has changed since the opening, so the cancel must not take back the step before it
  // instead.
  store->openUndoOperation();
  store->cancelUndoOperation();
  EXPECT_EQ(board(), "0211") << "what was done before stays";
  EXPECT_EQ(store->undoSteps().front().operationName, "Before");
}

TEST_F(Undo, TheLimitIsKept) {
  design->options.undoLimit = 1;
  unroute("A");
  // The step of A and its file give way to this one.
  unroute("B", "Last");
  EXPECT_EQ(store->undoSteps().size(), 1u);
  EXPECT_EQ(scratch.fileCount(), 1);
  design->options.undoLimit = 0;
  // A lowered limit also drops steps that are already there, once the store is told of it.
  store->optionsChanged();
  EXPECT_FALSE(store->canUndo());
  // With a limit of 0 the command still does its work and marks the net as modified; it just
  // leaves no step.
  unroute("C");
  EXPECT_FALSE(store->canUndo());
  EXPECT_TRUE(net("C").modified);
}

TEST_F(Undo, WhatIsRedoneChangesNoMoreThanBefore) {
  {
    undo_brackets_t brackets(*store);
    const undo_operation_t operation(brackets, "Fix");
    tellComponentChanging(*design, part("U1"));
    part("U1").record->fixed = true;
  }
  // The change is looked at done, undone and redone. A, B and C all end at pins of U1, yet they
  // must stay unmarked, because nothing but the record of the component has changed.
  for (const bool isDone : {true, false, true}) {
    EXPECT_EQ(part("U1").modified, isDone);
    for (const char* name : {"A", "B", "C"}) EXPECT_FALSE(net(name).modified) << name;
    isDone ? store->undoStep() : store->redoStep();
  }
}

TEST_F(Undo, WhatAnOperationAnnouncesAndLeavesAloneIsNotModified) {
  store->openUndoOperation();
  // Both nets are announced but only A loses its track. The flag has to follow the real change,
  // and undoing clears it again.
  for (const char* name : {"A", "B"}) tellNetChanging(*design, net(name));
  unroute("A");
  store->closeUndoOperation("Tidy");
  for (const bool isDone : {true, false, true}) {
    EXPECT_EQ(net("A").modified, isDone);
    EXPECT_FALSE(net("B").modified);
    isDone ? store->undoStep() : store->redoStep();
  }
}

// Commands announce what they may change.
TEST_F(Undo, AnOperationThatChangesNothingLeavesNoStepAndCostsNone) {
  // There is room for a single step, so an empty one that was kept would push Before out of the
  // list.
  design->options.undoLimit = 1;
  const auto passesX15 = [](const item_t* item) {
    return isTrack(item->kind) && item->box.ll.x < 15000 && item->box.ur.x > 15000;
  };
  const auto tryInVain = [&] {
    store->openUndoOperation();
    tellNetChanging(*design, net("B"));
    tellComponentChanging(*design, part("U1"));
    const std::vector<item_t*> items = itemsOf(net("B"));
    // A new root and a cut at x 15000 rearrange the net but leave its copper as it was, so neither
    // counts as a change.
    rerootAtItem(*design, *items.back());
    splitTrackInTwo(*design, **std::ranges::find_if(items, passesX15), {15000, 12000});
    EXPECT_FALSE(store->hasChanges());
    store->closeUndoOperation("In vain");
  };
  unroute("A", "Before");
  tryInVain();
  ASSERT_TRUE(store->canUndo());
  EXPECT_EQ(store->undoSteps().front().operationName, "Before");
  EXPECT_EQ(scratch.fileCount(), 1);

  EXPECT_TRUE(store->undoStep());
  tryInVain();
  EXPECT_FALSE(store->canUndo());
  EXPECT_TRUE(store->redoStep()) << "what could be done again still can";
  // Each of the two tries cuts once, which takes B from 2 tracks to 3 and then 4. The 0 is A,
  // unrouted again by the redo.
  EXPECT_EQ(board(), "0411") << "B is in pieces";
}

TEST_F(Undo, CopperThatLiesTwiceIsNoChange) {
  // This operation is never closed, so the destructor also has to clear up after a store with one
  // still open.
  store->openUndoOperation();
  tellNetChanging(*design, net("C"));
  pad_item_t& pad = *part("U1").pins[2].pad;
  // Net C already has a track from x 10000 to 30000. A second one on top of it, up to 20000, adds
  // no copper; one up to 31000 reaches 1000 further and does.
  for (const coord_t end : {20000, 31000}) {
    track_item_t* track =
        createTrack(*design, pad.group, {pad.position, {end, pad.position.y}}, 100, 1, fix_state_t::unfixed);
    linkItems(pad, *track);
    addItemToDesign(*design, *track);
    EXPECT_EQ(store->hasChanges(), end > 30000);
  }
}

// Loading joins tracks only at their ends, be it a whole design or its changes.
TEST_F(Undo, LoadedChangesAreJoinedAsTheyWereSaved) {
  scratch.write("changes.oif", R"(.rif .net "A" U S 100 V ""
      .rou "A" 1 100 U 10000 10000 20000 10000 1 100 U 15000 10000 15000 5000
      1 100 U 15000 5000 30000 10000 .eof)");
  {
    undo_brackets_t brackets(*store);
    const undo_operation_t operation(brackets, "Load Delta");
    EXPECT_TRUE(loadDeltaFile(*design, scratch.file("changes.oif")));
  }
  // The second track starts at (15000, 10000), halfway along the first, and stays unjoined
  // although the load is an operation that changes the net. The third ends at the pin of U2, so
  // one connection is open.
  EXPECT_EQ(net("A").connections.size(), 1u);
  EXPECT_EQ(netFaults(net("A")), "");
  store->clearUndoList();
  // The file lies in the directory whose files the destructor counts.
  std::filesystem::remove(scratch.file("changes.oif"));
}

TEST_F(Undo, StepsWhoseFilesAreGoneEndTheList) {
  unroute("A");
  unroute("B");
  // The back of the list is the oldest step, that of A. It drops out without a message by the time
  // C is unrouted, and the steps of B and C remain.
  std::filesystem::remove(store->undoSteps().back().deltaFile);
  unroute("C");
  EXPECT_EQ(store->undoSteps().size(), 2u);

  // Now the newest file is gone. The undo fails with a message, and the step of B goes as well
  // although its file is there: it can only follow on the undo of C.
  std::filesystem::remove(store->undoSteps().front().deltaFile);
  EXPECT_FALSE(store->undoStep());
  EXPECT_EQ(messages, std::vector{9250036});
  EXPECT_FALSE(store->canUndo());
}

// What one half of an operation changed does not go with the state before the other half.
TEST_F(Undo, AnOperationThatLosesItsStepCannotBeUndone) {
  unroute("A");
  store->openUndoOperation();
  unroute("B");
  // The file disappears while the operation is open, between its two halves B and C.
  std::filesystem::remove(store->undoSteps().front().deltaFile);
  unroute("C");
  store->closeUndoOperation("Lost");
  EXPECT_EQ(messages, std::vector{9250103});
  EXPECT_FALSE(store->canUndo());
  // The unroute of A can no longer be undone either, but a step made after the loss works again.
  // Its undo brings back the track of no net, while A, B and C stay bare.
  unroute("-", "Next");
  EXPECT_TRUE(store->undoStep());
  EXPECT_EQ(board(), "0001");
}

TEST_F(Undo, CopperThatChangesUntoldIsNoticed) {
  if (!NOTICES_UNTOLD_CHANGES) GTEST_SKIP() << "only debug and sanitizer builds look";
  const std::vector<item_t*> items = itemsOf(net("A"));
  item_t& track = **std::ranges::find_if(items, [](const item_t* item) { return isTrack(item->kind); });
  store->openUndoOperation();
  // The refusal must come before anything is changed, since the same track is removed again below,
  // this time with success.
  EXPECT_THROW(removeItemFromDesign(*design, track), failure_t);
  tellNetChanging(*design, net("A"));
  EXPECT_NO_THROW(removeItemFromDesign(*design, track));
  addItemToDesign(*design, track);
  store->closeUndoOperation("Edit");
}

TEST_F(Undo, LevelsAreSharedWithOtherTools) {
  EXPECT_EQ(store->thisUndoLevel(), -1);
  for (const int level : {4, 6}) {
    store->openUndoOperation();
    tellComponentChanging(*design, part("U1"));
    // True for level 4 and false for level 6, so that both operations make a real change and leave
    // a step.
    part("U1").record->fixed = level == 4;
    EXPECT_EQ(store->thisUndoLevel(), level == 4 ? 0 : 4) << "the open step has no level of its own yet";
    store->closeUndoOperation("Edit", level);
  }
  EXPECT_EQ(store->thisUndoLevel(), 6);
  EXPECT_EQ(store->nextUndoLevel(), 7);
  // The newest step has level 6, so asking for 5 undoes nothing and must leave that step for the
  // next line.
  EXPECT_FALSE(store->undoStep(5)) << "a level in which this program changed nothing";
  EXPECT_TRUE(store->undoStep(6));
  EXPECT_EQ(store->nextUndoLevel(), 6);
  EXPECT_EQ(store->oldestKeptUndoLevel(), -1);
  // One step is left, that of level 4, and it fills a limit of 1, so its level is given instead of
  // -1. The new limit counts here without a call of optionsChanged().
  design->options.undoLimit = 1;
  EXPECT_EQ(store->oldestKeptUndoLevel(), 4);
}

}  // namespace
}  // namespace kavit
