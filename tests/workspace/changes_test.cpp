// What commands and drags must leave behind: no held copper, true error marks, nothing that was not asked
// for.
#include "design/editing/tidy_junctions.h"
#include "design/interaction/selection.h"
#include "design/interaction/selection_gestures.h"
#include "design/items/board.h"
#include "design/job/apply_delta.h"
#include "design/records/statistics.h"
#include "router/passes/autoroute.h"
#include "tools/edit/mitre.h"
#include "tools/routing_text.h"

#include "open_job.h"

namespace kavit {
namespace {

// Each test opens the small job with some routing added, changes it with a command or a drag, and
// then compares the whole board or counts items. Pictures taken before and after show whether
// anything else changed, while the counts of held and marked items and the groups of pads look at
// one net. The commands go through the workspace's run, so that a test can undo them. When a test
// is over, the base fixture also compares the display with the board.
struct Changes : open_job_t {
  int held(std::string_view name) {
    return count(name, [](const item_t& item) { return item.fixState == fix_state_t::held; });
  }
  int marked(std::string_view name) {
    return count(name, [](const item_t& item) { return item.errorMark; });
  }
  // Two components are joined when this gives the same group for both. Looking at the first pin is
  // enough, as parts in the small job have one pin each.
  const group_t* groupOf(std::string_view component) {
    return findComponent(design, component)->pins[0].pad->group;
  }
  void autoroute() {
    workspace.run("Autoroute", [&] { autoRouteSelected(workspace.router); });
  }
};

TEST_F(Changes, UndoAfterRoutingAPartOfANetHoldsNothing) {
  open(SMALL_JOB + R"(.rou "B" 1 100 U 10000 30000 20000 30000)");
  const auto before = picture.fromBoard();
  // The track joins B1 and B2, so the pick is halfway along the gap left to B3: (20000 + 32000) /
  // 2 = 26000.
  addPickSelection(design, {26000, 30000}, false);
  autoroute();
  EXPECT_TRUE(net("B").connections.empty());
  workspace.undo.undo();
  EXPECT_EQ(picture.fromBoard(), before);
}

TEST_F(Changes, UndoAfterMitringAtAWireBondHoldsNothing) {
  std::string text = SMALL_JOB + R"(.via "A" "V" 12000 10000 1 2 U .via "A" "V" 20000 13000 1 2 U
      .rou "A" 1 100 U 10000 10000 12000 10000 2 100 U 12000 10000 20000 10000
               2 100 U 20000 10000 20000 13000 1 100 U 20000 13000 20000 15000)";
  // Both texts have seven characters, so the rest of the board's description stays as it was. If
  // the layers were described differently, find would give npos and replace would throw.
  open(text.replace(text.find("1 X 2 Y"), 7, "1 B 2 U"));
  selectTyped(design, "A");
  workspace.run("Mitre", [&] { mitreSelectedNets(design); });
  // Without this, a mitre that did nothing would pass the check for held copper too.
  ASSERT_TRUE(workspace.undoStore.canUndo());
  workspace.undo.undo();
  EXPECT_EQ(held("A"), 0);
}

TEST_F(Changes, ConnectionsThatAreNotSelectedStayOpen) {
  // The old route from B1 to B3 is ripped up, and the shortest connections then lead by way of B2.
  open(SMALL_JOB + R"(.rou "B" 1 100 U 10000 30000 10000 10000 1 100 U 10000 10000 32000 10000
                               1 100 U 32000 10000 32000 30000)");
  design.options.reroute = true;
  selectTyped(design, "B");
  // The loaded route joins B1 and B3, so the one connection that is open leads to B2.
  selectItem(design, *net("B").connections.at(0), false);
  autoroute();
  EXPECT_EQ(marked("B"), 0) << "it no longer runs over the pad of A";
  EXPECT_EQ(groupOf("B1"), groupOf("B3"));
  EXPECT_NE(groupOf("B1"), groupOf("B2"));
  EXPECT_EQ(held("B"), 0);
}

TEST_F(Changes, ASelectedConnectionIsRoutedFromCopperThatTouchesMoreOfItsNet) {
  // The track ends 100 beside the centre of B1, on its pad, which reaches 300 to each side. Such
  // an end does not count as joined yet, hence two connections, though B1 and B2 both have copper
  // on them.
  open(SMALL_JOB + R"(.rou "B" 1 100 U 20000 30000 10100 30000)");
  ASSERT_EQ(net("B").connections.size(), 2u);
  addPickSelection(design, {26000, 30000}, false);
  autoroute();
  EXPECT_TRUE(net("B").connections.empty());
}

TEST_F(Changes, ARefusedMoveChangesNothing) {
  // Both tracks are fixed and meet at 15000,30000, where the move is tried.
  open(SMALL_JOB + R"(.rou "B" 1 100 F 10000 30000 15000 30000 1 100 F 15000 30000 20000 30000)");
  const auto before = picture.fromBoard();
  ASSERT_EQ(tracks("B"), 2);
  EXPECT_EQ(workspace.drag.startMoveSegment({15000, 30000}), move_start_t::refused);
  EXPECT_EQ(picture.fromBoard(), before);
}

TEST_F(Changes, CopperThatOnlyTouchesWhatIsDraggedStaysWithIt) {
  open(SMALL_JOB + R"(.via "B" "V" 15000 30010 1 2 U
      .rou "B" 1 100 U 10000 30010 15000 30010 1 100 U 15000 30010 20000 30010)");
  design.options.angle = 45;
  // The tracks run 10 above the centres of B1 and B2 and only touch their pads. That leaves four
  // separate pieces, B1, B2, B3 and the via with its tracks, and three connections between them.
  ASSERT_EQ(net("B").connections.size(), 3u);
  const auto before = picture.fromBoard();
  // A drag that ends where it began must leave neither a change nor a step to undo. The second
  // drag really moves the via, and B1 and B2 must then be joined.
  drag({15000, 30010}, {15000, 30010});
  EXPECT_EQ(picture.fromBoard(), before);
  EXPECT_EQ(workspace.drag.openAtStart(), openConnectionCount(design));
  EXPECT_FALSE(workspace.undoStore.canUndo());
  drag({15000, 30010}, {15000, 26010});
  EXPECT_EQ(groupOf("B1"), groupOf("B2"));
  EXPECT_NE(picture.fromBoard(), before);
}

TEST_F(Changes, ConnectionsEndAtTheSameCornersAfterRedoAndARefusedDrag) {
  open(SMALL_JOB + R"(.rou "B" 1 100 U 10000 30000 20000 30000 1 100 U 20000 30000 20000 40000
                               1 100 U 20000 40000 32000 40000 1 100 U 32000 40000 32000 30000)");
  design.options.moveComponents = true;
  drag({20000, 30000}, {20000, 27000});
  ASSERT_EQ(net("B").connections.size(), 1u);
  const auto moved = picture.fromBoard();
  workspace.undo.undo();
  workspace.undo.redo();
  EXPECT_EQ(picture.fromBoard(), moved);
  // The target is the pad of A1, which is on another net. The drag does start, or the helper would
  // fail, so the refusal has to put back what was moved on the way.
  drag({20000, 27000}, {10000, 10000});
  EXPECT_EQ(picture.fromBoard(), moved);
}

TEST_F(Changes, WhatIsDroppedOnCopperOfItsNetIsJoinedAtOnce) {
  std::string text = SMALL_JOB + R"(.via "B" "V" 10000 35000 1 2 U .rou "B" 1 100 U 10000 30000 10000 35000)";
  open(text.insert(text.find(".pad"), R"(.cop "B" 1 4 40000 40000 50000 40000 0 50000 40000 50000 50000 0
      50000 50000 40000 50000 0 40000 50000 40000 40000 0 )"));
  design.options.moveComponents = true;
  // B1 with its via, B2, B3 and the copper area are four pieces. Each drag below puts one more of
  // them on the area, so the count falls from 3 to 2 and then to 1, which is the gap to B2.
  ASSERT_EQ(net("B").connections.size(), 3u);
  drag({32000, 30000}, {48000, 42000});
  EXPECT_EQ(net("B").connections.size(), 2u) << "a component's pad";
  drag({10000, 35000}, {42000, 48000});
  EXPECT_EQ(net("B").connections.size(), 1u) << "a via";
}

TEST_F(Changes, ARailStaysWhenAComponentIsPutOnIt) {
  open(SMALL_JOB + R"(.rou "B" 1 100 U 10000 30000 18000 30000)");
  design.options.moveComponents = true;
  drag({20000, 30000}, {15000, 30000});
  // The track is split where B2 now stands, and the piece from 15000 to 18000 stays although it
  // leads nowhere.
  EXPECT_EQ(routing(net("B")), "10000,30000-15000,30000 15000,30000-18000,30000");
}

TEST_F(Changes, OnlyWhatIsTooCloseKeepsItsErrorMark) {
  open(SMALL_JOB + R"(.via "B" "V" 12000 10300 1 2 U )" + ROUTE_OF_A);
  selectTyped(design, "*");
  ASSERT_EQ(workspace.markers.checkTree().total(), 1);
  // The result of the search is used unchecked, so call this only while an item of A is marked.
  const auto markedTrack = [&] {
    const std::vector<item_t*> items = itemsOf(net("A"));
    return *std::ranges::find_if(items, [](const item_t* item) { return item->errorMark; });
  };
  workspace.run("Split", [&] {
    tellNetChanging(design, net("A"));
    splitTrackInTwo(design, *markedTrack(), {15000, 10000});
  });
  ASSERT_EQ(marked("A"), 1);
  // The split at 15000 gives a left half that starts near 10000 and a right half that starts near
  // 15000. Only the left one passes the via at 12000, so the mark must have stayed with that half.
  EXPECT_LT(markedTrack()->box.ll.x, 12000);

  design.options.onlineDrc = design.options.errors = true;
  // The point is 400 above the track of A but within the via, whose centre is at 10300 and whose
  // radius is 200, so the via is what gets dragged.
  ASSERT_EQ(workspace.drag.startMoveSegment({12000, 10400}), move_start_t::started);
  workspace.drag.doMoveSegment({12000, 12000});
  EXPECT_EQ(marked("A") + marked("B"), 0);
  // This is over the right half, which had no mark before. The via and that track must both be
  // marked now, and again after undo and redo.
  workspace.drag.doMoveSegment({17000, 10100});
  EXPECT_EQ(marked("A") + marked("B"), 2);
  workspace.drag.end();
  workspace.undo.undo();
  workspace.undo.redo();
  EXPECT_EQ(marked("A") + marked("B"), 2) << "both, though only one of them has moved";
}

TEST_F(Changes, LoadedTracksThatAreTooCloseAreMarked) {
  open();
  design.options.onlineDrc = true;
  // The new track of B ends at 15000,10000, right on the loaded track of A, so the items of both
  // nets have to be marked.
  scratch.write("other.oif", R"(.rif .net "B" U S 100 V "V" .rou "B" 1 100 U 10000 30000 15000 10000 .eof )");
  ASSERT_TRUE(loadDeltaFile(design, scratch.file("other.oif")));
  EXPECT_GT(marked("A"), 0);
  EXPECT_GT(marked("B"), 0);
}

}  // namespace
}  // namespace kavit
