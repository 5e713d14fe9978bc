/*
 * Drives a loaded job through selection, named commands, undo, routing, dragging and settings, and
 * compares the result with what a display would show. The fixture keeps one picture read from the
 * board and one built up from change news; most changes are followed by a check that the display
 * has kept up. Tests open a job first, then select, then run a command on that selection. Commands
 * run by name through the workspace become undo steps, which the tests read back from the undo
 * store.
 */
#include <functional>

#include "design/interaction/selection.h"
#include "design/interaction/selection_gestures.h"
#include "design/settings/option_setters.h"
#include "router/passes/autoroute.h"
#include "router/passes/watching/debug_stops.h"
#include "tools/edit/mitre.h"
#include "tools/edit/selection_commands.h"

#include "open_job.h"

namespace kavit {
namespace {

struct Workspace : open_job_t {
  // A letter for each selected item: Connections, Pads, Tracks.
  std::string selected() {
    std::string letters;
    for (const auto& each : design.nets)
      for (const item_t* item : itemsOf(*each))
        if (item->selected) letters += isTrack(item->kind) ? 'T' : item->kind == item_kind_t::pad ? 'P' : 'C';
    // Sorted, so that the expected strings do not depend on the order of nets and items.
    std::ranges::sort(letters);
    expectTruePicture();
    return letters;
  }
  void autoroute() {
    workspace.run("Autoroute", [&] { autoRouteSelected(workspace.router); });
  }
};

TEST_F(Workspace, SelectsByPointBoxAndPatternInAllModes) {
  open();
  // In run mode a pick on a pad gives the two tracks that meet there and not the pad, and in net
  // mode any hit brings the whole net with its pads.
  const struct {
    selection_mode_t mode;
    const char *onTrack, *onPad, *inBox, *byPattern;
  } cases[] = {
      {selection_mode_t::item, "T", "P", "CPPPTT", "CCPPPPPTT"},
      {selection_mode_t::run, "TT", "TT", "CCTT", "CCTT"},
      {selection_mode_t::net, "PPTT", "PPTT", "CCPPPPPTT", "CCPPPPPTT"},
  };
  for (const auto& c : cases) {
    design.selection.mode = c.mode;
    addPickSelection(design, {15000, 10000}, false);
    EXPECT_EQ(selected(), c.onTrack);
    addAreaSelection(design, {0, 0}, {0, 0}, false);
    EXPECT_EQ(selected(), c.onTrack) << "an empty box clears nothing";
    // The last argument toggles: a second pick at the same point takes off what the first one
    // took.
    addPickSelection(design, {15000, 10000}, true);
    EXPECT_TRUE(noSelection(design));
    addPickSelection(design, {9800, 10100}, false);
    EXPECT_EQ(selected(), c.onPad);

    // The corners are given from high to low on purpose of coverage: a box must work whichever way
    // it is drawn. Without toggling it replaces the pad pick.
    addAreaSelection(design, {21000, 31000}, {9000, 9800}, false);
    EXPECT_EQ(selected(), c.inBox);
    addAreaSelection(design, {9000, 9000}, {40000, 40000}, false);
    // This box meets several items of A. Were the net toggled once for each of them, an even
    // number of hits would leave A selected.
    addAreaSelection(design, {9000, 9000}, {21000, 16000}, true);
    refreshSelectionStates(design);
    EXPECT_EQ(selectedNets(design), std::vector{&net("B")}) << "all of A is toggled once";
    clearSelection(design);
    selectTyped(design, "*");
    EXPECT_EQ(selected(), c.byPattern);
  }
}

TEST_F(Workspace, SelectsWhatIsShownNewestNetFirst) {
  open();
  selectTyped(design, "B");
  selectTyped(design, "A");
  EXPECT_EQ(selectedNets(design), (std::vector{&net("A"), &net("B")}));
  EXPECT_EQ(selectionBoundingBox(design), (box_t{{9700, 9700}, {32300, 30300}}));

  setLayerDisplay(design, 1, false);
  // With layer 1 hidden, asking for both nets by name yields just the two connections.
  selectList(design, {&net("A"), &net("B")});
  EXPECT_EQ(selected(), "CC");

  struct : board_view_t {
    box_t viewBox() const override { return {{25000, 0}, {50000, 50000}}; }
  } rightPart;
  // Declared after rightPart, so the old view is back before the local one is destroyed.
  const scoped_value_t<board_view_t*> view(design.view, &rightPart);
  addAreaSelection(design, {0, 0}, {50000, 50000}, false);
  EXPECT_EQ(selected(), "C") << "a connection needs an end in view";
}

TEST_F(Workspace, RunsCommandsUndoesThemAndGoesOnToAnotherJob) {
  open();
  const auto loaded = picture.fromBoard();
  // The order matters: Unroute turns tracks back into connections, and Route must then close them,
  // which the check on B after the loop confirms.
  const std::pair<const char*, std::function<void()>> commands[] = {
      {"Mitre", [&] { mitreSelectedNets(design); }},
      {"Unroute", [&] { unrouteSelection(design); }},
      {"Route", [&] { autoRouteSelected(workspace.router); }},
      {"Fix", [&] { fixSelectedItems(design); }},
  };
  for (const auto& [name, command] : commands) {
    clearSelection(design);
    selectTyped(design, "*");
    workspace.run(name, command);
    expectTruePicture();
    EXPECT_EQ(workspace.undoStore.undoSteps().front().operationName, name);
  }
  EXPECT_TRUE(net("B").connections.empty());
  while (workspace.undoStore.canUndo()) {
    workspace.undo.undo();
    expectTruePicture();
  }
  // Four steps undone one by one must bring the news back to the picture taken right after
  // loading.
  EXPECT_EQ(picture.fromNews(), loaded);

  workspace.job.closeJob();
  EXPECT_TRUE(picture.fromNews().empty());
  open(SMALL_JOB, "other");
  // The undos above left steps that could be redone; they belong to the closed job and must not
  // reach this one.
  EXPECT_FALSE(workspace.undoStore.canRedo());
  selectTyped(design, "A");
  names.clear();
  autoroute();
  EXPECT_TRUE(net("A").connections.empty());
  // The bracket opened by run() comes last, after the router's own inner names.
  EXPECT_EQ(names, (std::vector<std::string>{"Routing", "Routing(A)", "Autoroute"}));
}

TEST_F(Workspace, RouterAndDisplayFollowOptions) {
  open();
  router_t& router = workspace.router;
  makeCurrentRouteNet(router.search, net("A"));
  workspace.debug.stop = router_stop_t::net;
  workspace.job.saveSettings("before");
  // The stop is wiped after saving, so the last check can pass only if loadSettings brings it
  // back.
  workspace.debug = {};

  setTrkGrid(design, 500);
  design.options.widthValue = 600;
  design.options.widthType = width_type_t::typed;
  // The two width fields are written directly, so the change is announced once both are set.
  tellOptionsChanged(design);
  setCurLayer(design, 2);
  setLayerDisplay(design, 1, false);
  EXPECT_EQ(picture.settingsNews, "DRGCS");
  EXPECT_EQ(router.search.jogAllowance[1], 1000);
  EXPECT_EQ(router.search.current.fullWidth[1], 600);

  workspace.job.loadSettings("before");
  // The news adds up: loading appends GGSC to the DRGCS of the changes above.
  EXPECT_EQ(picture.settingsNews, "DRGCSGGSC");
  EXPECT_EQ(router.search.jogAllowance[1], 200);
  EXPECT_EQ(router.search.current.fullWidth[1], 100);
  EXPECT_EQ(workspace.debug.stop, router_stop_t::net);
}

TEST_F(Workspace, FollowersWatchTheRouterAndMayLockTheDisplay) {
  open();
  struct : route_progress_t {
    int searches = 0, nodes = 0, regions = 0, ways = 0;
    void searchStarts(const search_t&) override { ++searches; }
    void nodeExpands(const search_t&, const search_node_t&) override { ++nodes; }
    void regionExplored(const search_t&, const box_t&, int) override { ++regions; }
    void pointsTraced(const search_t&, const std::vector<path_point_t>&) override { ++ways; }
  } flood;
  std::string events;
  // Plays the user at the debug dialog. Locking the graphics there must pause the display at once,
  // and setting the stop to none lets the run finish with no second dialog.
  debug_stops_t stops(workspace.debug, [&](std::string_view event) {
    events += std::string(event) + " ";
    if (event != "dbar_dlg") return;
    EXPECT_EQ(pauses, 0);
    design.options.lockGraphics = true;
    tellOptionsChanged(design);
    EXPECT_EQ(pauses, 1);
    workspace.debug.stop = router_stop_t::none;
  });
  // Both followers are attached to the same run, and being declared last they are detached before
  // the objects they point to are gone.
  const following_t first(workspace.router.followers, flood), second(workspace.router.followers, stops);
  workspace.debug.stop = router_stop_t::route;
  selectTyped(design, "B");
  autoroute();
  EXPECT_EQ(events, "dbar_start dbar_dlg dbar_end ");
  EXPECT_EQ(flood.searches, 2);
  EXPECT_TRUE(flood.nodes > 0 && flood.regions > 0 && flood.ways > 0);
}

TEST_F(Workspace, ADragEndsBeforeAnythingElseHappens) {
  const std::function<void()> interruptions[] = {
      [&] { unrouteSelection(design); },
      [&] { workspace.undo.undo(); },
      [&] { workspace.job.saveJob(scratch.file("job"), true); },
      [&] { workspace.job.closeJob(); },
  };
  for (const auto& interrupt : interruptions) {
    // Each round starts from a fresh job, since the interruption before it may have unrouted,
    // undone or closed the last one.
    workspace.job.closeJob();
    open();
    design.options.moveComponents = true;
    selectTyped(design, "A");
    ASSERT_EQ(workspace.drag.startMoveSegment({10000, 10000}), move_start_t::started);
    workspace.drag.doMoveSegment({9000, 9000});
    EXPECT_FALSE(activeOverlay(design).floating.empty());
    interrupt();
    EXPECT_FALSE(workspace.drag.isActive());
    EXPECT_TRUE(activeOverlay(design).floating.empty());
    const auto before = picture.fromBoard();
    // A late move or cancel after the interruption must find no drag and change nothing, so the
    // news still equals the board as it was just before.
    workspace.drag.doMoveSegment({5000, 5000});
    workspace.drag.cancel();
    EXPECT_EQ(picture.fromNews(), before);
  }
}

// A1 stands beside the board. Its track runs on to A3 by way of the piece that is selected; A2 is open.
TEST_F(Workspace, RoutesAPartOfANetAnewAndLeavesItSound) {
  open(boardText() +
       R"(.net "A" U S 100 V "V" .pad "V" 100 1 2 1 -200 0 200 0 32766 S 1 2 1 -200 0 200 0 32766
    .sym "S" 1 "a" 0 0 .pak "K" "S" 1 "a" "V" 15 .par "T" "K" 0 .com "A1" "T" "a" -10000 40000 0 0
    .com "A2" "T" "a" 90000 90000 0 0 .com "A3" "T" "a" 150000 100000 0 0 .con "A" "A1" 1 "A2" 1 "A3" 1
    .rou "A" 1 100 U -10000 40000 150000 40000 1 100 U 150000 40000 150000 100000)");
  design.options.reroute = true;
  design.options.passes = 3;
  // The point is the middle of the first track, which runs from x -10000 to 150000 at y 40000. The
  // second track, from there up to A3, is not under it.
  addPickSelection(design, {70000, 40000}, false);
  autoroute();
  expectTruePicture();
}

TEST_F(Workspace, OnlyTheOutermostOperationReachesTheCoordinator) {
  open();
  struct peers_t : undo_coordinator_t {
    using undo_coordinator_t::undo_coordinator_t;
    std::string calls;
    // Notes the call and passes it on, so that the store still records real steps.
    void begin(const std::string& name) override { calls += "<" + name, undo_coordinator_t::begin(name); }
    void end(const std::string& name) override { calls += name + ">", undo_coordinator_t::end(name); }
  } peers(workspace.undoStore);
  undo_brackets_t& undo = workspace.undo;
  undo.setCoordinator(&peers);
  undo.begin("a");
  undo.begin("b");
  undo.end("b");
  undo.end("a");
  selectTyped(design, "A");
  unrouteSelection(design);
  // Nothing was begun for this change. Its name is known only now, so the coordinator hears both
  // begin and end with c.
  undo.end("c");
  EXPECT_EQ(peers.calls, "<aa><cc>");
  EXPECT_EQ(workspace.undoStore.undoSteps().at(0).operationName, "c");
  // The brackets outlive peers, so the pointer is taken back before the test returns.
  undo.setCoordinator(nullptr);
}

}  // namespace
}  // namespace kavit
