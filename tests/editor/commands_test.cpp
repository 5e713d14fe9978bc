// Commands as a few lines of state machine call them.
#include <algorithm>
#include <functional>

#include "design/connectivity/net_walk.h"
#include "design/design_texts.h"
#include "design/interaction/selection.h"
#include "design/items/routing_area.h"
#include "design/settings/option_setters.h"
#include "editor/callbacks/left_text.h"
#include "editor/glue/application.h"
#include "editor/windows/message_line.h"
#include "router/passes/autoroute.h"
#include "runtime/failures/signals.h"
#include "runtime/scoped_value.h"
#include "support/look_for.h"
#include "support/screenshot.h"
#include "tools/why_open.h"
#include "uif/names.h"
#include "workspace/workspace.h"

#include "copper_summary.h"
#include "small_board.h"

namespace kavit {
namespace {

// The event with each of these texts runs its actions.
std::string mainWith(const std::vector<std::pair<std::string, std::string>>& commands,
                     const std::string& event = "msg") {
  std::string constants, transitions;
  for (const auto& [name, actions] : commands) {
    // Name and text of the constant are the same, so the pair {"CHECK", "( checkTree )"} answers
    // to "msg CHECK". The transition refers to the constant, which therefore has to be declared in
    // the same machine.
    constants += "( const 'char *' " + name + " \"" + name + "\" ) ";
    transitions += "( transition ( event " + event + " " + name + " ) ( action " + actions + " ) ) ";
  }
  return plainMain(constants, transitions);
}

// A net's connections are what is still to be routed, so this falls to 0 when the board is
// complete and rises again on undo.
size_t openConnections(const design_t& design) {
  size_t count = 0;
  for (const auto& net : design.nets) count += net->connections.size();
  return count;
}

// The title comes first, so a test can tell by the beginning which report is up. An empty string
// means that none is shown.
std::string shownReport(test_editor_t& sitting) {
  const report_t* report = sitting.editor.workspace->reporter.shown();
  return report ? report->title + '\n' + report->text : "";
}

// Gives a test a foothold inside a running autoroute: the router calls passStarts on its
// followers, and that runs whatever the test put in ask. It has to be set before the run, since
// calling an empty std::function throws.
struct questioner_t : route_progress_t {
  std::function<void()> ask;
  void passStarts(const router_t&) override { ask(); }
};
// There is no startOperation here, as these tests look at the report during the run and not at
// undo.
const std::string ROUTING = mainWith({{"ROUTE", "( setSelectionMode 2 ) ( selectAll ) ( autoRouteTree )"}});

TEST(Commands, TheTableOfARunIsDrawnWhileAMacroPlays) {
  test_editor_t sitting({.design = smallBoard(), .machines = ROUTING});
  questioner_t questioner;
  screen::surface_t seen, complete;
  // One picture is taken before the pending updates are flushed and one after. If they are equal,
  // the refresh alone had already drawn the whole table.
  questioner.ask = [&] {
    userInterface().refresh();
    seen = sitting.picture();
    UIFflush(UIF_FLUSH_UPDATES);
    complete = sitting.picture();
  };
  // The questioner follows the router for as long as this object lives. It is declared after the
  // questioner, so it is gone before the questioner is.
  const following_t following(sitting.editor.workspace->router.followers, questioner);
  // The second event keeps the macro unfinished while the first one routes.
  sitting.play("msg ROUTE\nmsg NONE\n");
  // Two empty pictures would be equal as well, so this shows that the callback ran and drew
  // something.
  EXPECT_GT(seen.width(), 0);
  EXPECT_TRUE(seen == complete);
}

TEST(Commands, TheTableOfARunStaysWhenAQuestionIsAnswered) {
  test_editor_t sitting({.design = smallBoard(), .machines = ROUTING});
  workspace_t& workspace = *sitting.editor.workspace;
  std::string before, after;
  questioner_t questioner;
  questioner.ask = [&] {
    before = shownReport(sitting);
    // The same event is sent twice in this test: during the run it has to leave the report up, and
    // after the run it has to take it away.
    sitting.editor.application->preEvent(uic::EVENT_DLG_OPEN);
    after = shownReport(sitting);
  };
  const following_t following(workspace.router.followers, questioner);
  sitting.send("msg ROUTE");
  EXPECT_TRUE(begins(before, "Autoroute Report"));
  EXPECT_EQ(after, before);
  // The run is over by now, so nothing protects the report any longer.
  sitting.editor.application->preEvent(uic::EVENT_DLG_OPEN);
  EXPECT_EQ(shownReport(sitting), "") << "a finished report goes";
}

TEST(Commands, ASittingRoutesChecksUndoesReportsAndSaves) {
  test_editor_t sitting(
      {.design = smallBoard(),
       .machines = mainWith({
           {"ROUTE",
            "( setReportToFile \"true\" ) ( setSelectionMode 2 ) ( selectAll ) "
            "( startOperation \"Autoroute\" ) ( autoRouteTree ) ( finishOperation \"Autoroute\" )"},
           {"CHECK", "( selectAll ) ( checkTree )"},
           {"UNDO", "( undoLastOperation )"},
           {"REDO", "( redoLastOperation )"},
           {"REPORT", "( brdstat )"},
           {"SAVE", "( saveJob job \"true\" status )"},
       })});
  design_t& design = sitting.design();
  EXPECT_EQ(openConnections(design), 2u);

  // The routing lies between startOperation and finishOperation, so that one undo takes back all
  // of it. The report also goes to the .rep file beside the job.
  sitting.send("msg ROUTE");
  keepPicture("autoroute_report", sitting.picture());
  EXPECT_EQ(openConnections(design), 0u);
  EXPECT_TRUE(shownReport(sitting).starts_with("Autoroute Report\nPass  Total")) << shownReport(sitting);
  EXPECT_TRUE(holds(shownReport(sitting), "\nCompleted"));
  const std::string log = contentOf(sitting.job + ".rep");
  EXPECT_NE(log.find("Auto-routing results"), std::string::npos) << log;
  // The first and the last place of the word are the same, so the log does not hold it twice.
  EXPECT_EQ(log.find("Completed"), log.rfind("Completed"));

  sitting.send("msg CHECK");
  EXPECT_TRUE(begins(shownReport(sitting), "Error Summary"));
  EXPECT_TRUE(design.errorMarkers.empty());

  sitting.send("msg UNDO");
  EXPECT_EQ(openConnections(design), 2u);
  // The whole run was a single step, so after one undo nothing older is left, and there is
  // something to redo.
  EXPECT_FALSE(sitting.result<bool>("canUndo"));
  EXPECT_TRUE(sitting.result<bool>("canRedo"));
  // The redo brings the tracks back, which the saved file is expected to contain further down.
  sitting.send("msg REDO");
  sitting.send("msg REPORT");
  EXPECT_TRUE(begins(shownReport(sitting), "Board Status Report"));

  EXPECT_TRUE(sitting.result<bool>("anythingChanged"));
  sitting.send("msg SAVE");
  EXPECT_FALSE(sitting.result<bool>("anythingChanged"));
  // The saved text is loaded as a new design. No open connection there means that the tracks were
  // written and connect again on reading.
  EXPECT_EQ(openConnections(*loadText(contentOf(sitting.job + ".rif"))), 0u);
  EXPECT_EQ(sitting.editor.messageLine->depth(), 0u);
  EXPECT_EQ(sitting.errors, "");
}

// T has a stub, the tracks of J would meet if they went on, and those of S and N run too close to each other.
std::string untidyBoard() {
  // The rule of class F belongs to net N, and S allows a noise of 50. All tracks on this board are
  // 20000 wide.
  std::string text = boardText() + R"(.cla "F" -1 VA 1000 RT 1000
    .mlc victim_layer 1 victim_width 20000 0 0 0 0
      inducer_layer 1 inducer_width 20000 inducer_sep 50000 0.2 0 0 0 inducer_sep 200000 0 0 0 0
    .net "T" U S 20000 V "V" .net "J" U S 20000 V "V" .net "S" U S 20000 V "V" MAXNOISE 50
    .net "N" U S 20000 V "V" C "F" .pad "V" 100 1 2 1 -40000 0 40000 0 32766 S 1 2 1 -40000 0 40000 0 32766
    .sym "P" 1 "a" 0 0 .pak "P" "P" 1 "a" "V" 15 .par "P" "P" 0 )";
  // The .con entries are collected apart, because they name the components and are put after all
  // of them.
  std::string connections;
  for (int net = 0; net < 4; ++net) {
    connections += std::string(" .con \"") + "TJSN"[net] + '"';
    for (const char* end : {"1", "2"}) {
      const std::string name = " \"" + std::string(1, "TJSN"[net]) + end + "\" ";
      // The nets lie 500000 apart from 4000000 downwards: T at 4000000, J at 3500000, S at
      // 3000000, N at 2500000. Only the second end of J is 250000 lower, at 3250000, so its two
      // tracks meet at a corner.
      const int y = 4000000 - 500000 * net - (net == 1 && *end == '2' ? 250000 : 0);
      text += ".com" + name + "\"P\" \"a\" " + (*end == '1' ? "1000000 " : "4000000 ") + std::to_string(y) +
              " 0 0 ";
      connections += name + "1";
    }
  }
  // N leaves its own line at 2500000 and runs at 2950000 for most of its way, 50000 from the
  // middle of S.
  return text + connections + R"(
    .rou "T" 1 20000 U 1000000 4000000 4000000 4000000 .rou "T" 1 20000 U 4000000 4000000 4000000 3800000
    .rou "J" 1 20000 U 1000000 3500000 2000000 3500000 .rou "J" 1 20000 U 4000000 3250000 4000000 3400000
    .rou "S" 1 20000 U 1000000 3000000 4000000 3000000
    .rou "N" 1 20000 U 1000000 2500000 1200000 2500000 1 20000 U 1200000 2500000 1200000 2950000
      1 20000 U 1200000 2950000 3800000 2950000 1 20000 U 3800000 2950000 3800000 2500000
      1 20000 U 3800000 2500000 4000000 2500000 .eof )";
}

TEST(Commands, TheToolsOfTheMenuDoTheirWork) {
  test_editor_t sitting({.design = untidyBoard()});
  // The options are written directly, so the design has to be told before the tool reads them.
  sitting.design().options.optimumTrackTrack = 100000;
  tellOptionsChanged(sitting.design());
  // T loses its stub, 4000000 - 3800000 = 200000. J grows by 2000000 to the right and 100000
  // upwards. N moves away from S until the gap is 100000, which with width 20000 puts the middles
  // 120000 apart instead of 50000; both its legs get 70000 shorter, hence -140000.
  const struct {
    const char *entry, *net;
    double change;  // of the length of its tracks
  } cases[] = {
      {"RTIDY", "T", -200000}, {"JOIN", "J", 2100000}, {"OPTIMUM", "N", -140000}, {"RESXTALK", "N", -140000}};
  for (const auto& [entry, net, change] : cases) {
    const double before = editor::summaryOf(sitting.design())[net].length;
    sitting.call("selectAll");
    EXPECT_TRUE(sitting.send(std::string("menu TOPBAR_TOOLS_") + entry));
    // The tolerance of 30000 leaves the tool some freedom, but is well below the smallest change
    // expected.
    EXPECT_NEAR(editor::summaryOf(sitting.design())[net].length - before, change, 30000) << entry;
    // A tool replaces items, and the new ones have to be selected too, so that the next tool can
    // go on with them. Junctions are exempt.
    for (const auto& each : sitting.design().nets)
      for (const item_t* item : itemsOf(*each))
        EXPECT_TRUE(item->selected || item->kind == item_kind_t::junction) << entry << ' ' << each->name();
    // The undo has to restore the length exactly. It also gives the next case the same untidy
    // board.
    sitting.send("menu TOPBAR_EDIT_UNDO");
    EXPECT_EQ(editor::summaryOf(sitting.design())[net].length, before) << entry;
  }
}

TEST(Commands, AToolThatChangesNothingSaysWhyAndLeavesNoStep) {
  test_editor_t sitting({.design = smallBoard()});
  design_t& design = sitting.design();
  // The result of the search is dereferenced at once, so the net must have an item of that kind.
  const auto isOf = [&](const char* net, item_kind_t kind) {
    const std::vector<item_t*> items = itemsOf(*findNet(design, net));
    return *std::ranges::find_if(items, [kind](const item_t* item) { return item->kind == kind; });
  };
  // Each row selects one item that its tool cannot use. The line names what is missing, so that
  // the user knows what to select or set.
  const struct {
    const char *entry, *net;
    item_kind_t selected;
    const char* line;
  } cases[] = {{"TOOLS_MITRE", "A", item_kind_t::pad, "Mitre: no track selected"},
               {"TOOLS_UNMITRE", "A", item_kind_t::x_track, "Unmitre: no mitre is selected"},
               {"HIDMENU_CHWID", "A", item_kind_t::x_track, "Change Width: already that wide"},
               {"TOOLS_FOOTCOPY", "A", item_kind_t::x_track, "Copy Fan-out: no pad with a fan-out selected"},
               {"TOOLS_FOOTPRINT", "B2", item_kind_t::connection, "Fan Out: drag a box round the pad"},
               {"TOOLS_RESXTALK", "A", item_kind_t::x_track, "Resolve Crosstalk: the design has no rules"},
               {"HIDMENU_AROUTE", "A", item_kind_t::pad, "Autoroute: no open connection selected"},
               {"TOOLS_RIVER", "A", item_kind_t::pad, "River Route: no open connection selected"},
               {"HIDMENU_UNROUTE", "B2", item_kind_t::connection, "Unroute: no track or via selected"},
               {"TOOLS_OPTIMUM", "A", item_kind_t::y_track, "Options > Crosstalk has no spacing"},
               {"TOOLS_RTIDY", "A", item_kind_t::y_track, "Tidy: no loose end on active layers"}};
  for (const auto& [entry, net, kind, line] : cases) {
    // What the previous case selected would otherwise count for this one.
    sitting.call("destroySelection");
    selectItem(design, *isOf(net, kind), true);
    sitting.send(std::string("menu TOPBAR_") + entry);
    EXPECT_EQ(sitting.editor.messageLine->text(), line);
    EXPECT_FALSE(sitting.result<bool>("canUndo")) << entry;
  }
  // A pad with an open connection is still no fan-out, as no track leaves the pad.
  sitting.call("destroySelection");
  for (const item_kind_t kind : {item_kind_t::pad, item_kind_t::connection})
    selectItem(design, *isOf("B2", kind), true);
  sitting.send("menu TOPBAR_TOOLS_FOOTCOPY");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Copy Fan-out: no pad with a fan-out selected");
  sitting.call("destroySelection");
  // Now the selection is taken as runs. The same tool then asks for another selection mode instead
  // of reporting a missing fan-out.
  design.selection.mode = selection_mode_t::run;
  sitting.call("selectAll");
  sitting.send("menu TOPBAR_TOOLS_FOOTCOPY");
  EXPECT_EQ(sitting.editor.messageLine->text(), "set A Click Selects to One Item");
  design.selection.mode = selection_mode_t::item;
  sitting.send("menu TOPBAR_EDIT_ALL");
  {
    // The changed rule goes back when the block ends. With a grid of 70001 the corner of the track
    // is off the grid, and that is given as the reason.
    const scoped_value_t coarse(design.rules.trackGrid, 70001);
    sitting.send("menu TOPBAR_TOOLS_MITRE");
    EXPECT_EQ(sitting.editor.messageLine->text(), "Mitre: 1 left: off the track grid");
    sitting.send("menu TOPBAR_TOOLS_MEMORY");
    EXPECT_EQ(sitting.editor.messageLine->text(), "Memory Route: no pins in rows with room");
  }
  {
    // A shortest mitre of 10000000 is longer than the tracks have room for. With the longest then
    // set to 10000 the two limits contradict each other, and this is told instead of the lack of
    // room.
    const scoped_value_t large(design.options.mitreMin, 10'000'000);
    sitting.send("menu TOPBAR_TOOLS_MITRE");
    EXPECT_EQ(sitting.editor.messageLine->text(), "Mitre: 1 left: no room");
    const scoped_value_t small(design.options.mitreMax, 10'000);
    sitting.send("menu TOPBAR_TOOLS_MITRE");
    EXPECT_EQ(sitting.editor.messageLine->text(), "Mitre: 1 left: shortest is above longest");
  }
  // Both limits have their old values again. The mitre made here lets the next step show that
  // selecting a straight track beside it is not enough for Unmitre.
  sitting.send("menu TOPBAR_TOOLS_MITRE");
  sitting.call("destroySelection");
  selectItem(design, *isOf("A", item_kind_t::x_track), true);
  sitting.send("menu TOPBAR_TOOLS_UNMITRE");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Unmitre: no mitre is selected");
  // From here the track of A is on an inactive layer, so it can be neither unrouted nor picked,
  // and each of the two attempts names the layer as the reason.
  design.layers[1].active = false;
  sitting.send("menu TOPBAR_HIDMENU_UNROUTE");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Unroute: 1 left on inactive layers");
  sitting.call("addPickSelection", point_t{280000, 200000}, false);
  EXPECT_EQ(sitting.editor.messageLine->text(), "Layer 1 inactive: View > Layers");
  // The next event replaces the message by the idle hint, so an old message does not stay for
  // good.
  sitting.send("click 0000000000000000");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Click selects, drag moves");
}

TEST(Commands, WhatIsLeftIsToldByWhatTheUserCanChange) {
  left_over_t left(why_left_t::touchesVia, 61);
  // The lambda adds to the same object each time, so the counts below build on those before.
  const auto withMore = [&](why_left_t why, size_t items) {
    left.add(why, items);
    return editor::leftText(left);
  };
  EXPECT_EQ(editor::leftText(left), "61 touch their via");
  left.obstacle = "Blocked by R#1";
  // One item without room outranks 61 that touch their via, and since it is alone, the obstacle
  // can be named in place of a count.
  EXPECT_EQ(withMore(why_left_t::noRoom, 1), "Blocked by R#1");
  // 1 + 15 = 16 items have no room now. A single obstacle would no longer be true for them all.
  EXPECT_EQ(withMore(why_left_t::noRoom, 15), "16 left: no room") << "each has its own obstacle";
  // Fixed items come before those without room. The 16 are mentioned as more, but the 61 at their
  // vias are left out.
  EXPECT_EQ(withMore(why_left_t::fixed, 2), "2 left: fixed, 16 more");
}

TEST(Commands, TheMessageLineTellsOfWorkThatWasNotDone) {
  test_editor_t sitting({.design = smallBoard(), .machines = plainMain()});
  // The fixed state is set on the component's record; the rotation finds it there and leaves B1
  // where it is.
  findComponent(sitting.design(), "B1")->record->fixed = true;
  sitting.call("selectAll");
  sitting.call("rotateTree");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Rotate: 1 left: fixed");

  // This follower asks for a stop as soon as the run starts, so both connections are still open at
  // the end and the report closes with "Stopped" instead of "Completed".
  struct : route_progress_t {
    void runStarts(const router_t&) override { askToStop(); }
  } impatient;
  const following_t following(sitting.editor.workspace->router.followers, impatient);
  sitting.call("selectAll");
  sitting.call("autoRouteTree");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Autoroute: stopped, 2 open");
  EXPECT_TRUE(holds(shownReport(sitting), "\nStopped : "));
  // Here the request is made before the tool is called. River Route has to notice it and say so,
  // rather than seem to have done its work.
  askToStop();
  sitting.call("riverTree");
  EXPECT_EQ(sitting.editor.messageLine->text(), "River Route: stopped before its end");
}

TEST(Commands, AFixedComponentCountsOnceWhateverItsPads) {
  test_editor_t sitting({.design = boardText("1 \"TOP\" X") + R"(
      .net "A" U S 10000 V "P"
      .pad "P" 100 1 1 1 -30000 0 30000 0 32766 S 1 1 1 -30000 0 30000 0 32766
      .sym "S" 2 "a" 0 0 200000 0 .pak "K" "S" 2 "a" "P" 15 "P" 15 .par "T" "K" 0
      .com "A1" "T" "a" 1000000 1000000 0 0 .con "A" "A1" 1 "A1" 2 .eof)",
                         .machines = plainMain()});
  // Both pads of A1 belong to net A and are taken in by selectAll, but the thing that could not be
  // rotated is the one component, so the count is 1 and not 2.
  findComponent(sitting.design(), "A1")->record->fixed = true;
  sitting.call("selectAll");
  sitting.call("rotateTree");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Rotate: 1 left: fixed");
}

TEST(Commands, FixAndChangeWidthTellWhatBecameOfTheSelection) {
  test_editor_t sitting({.design = smallBoard(), .machines = plainMain()});
  tool_options_t& options = sitting.design().options;
  // Everything is selected anew before each command, since the option or layer changes in between
  // alter what can be selected.
  const auto lineAfter = [&](const char* command) {
    sitting.call("selectAll");
    sitting.call(command);
    return sitting.editor.messageLine->text();
  };
  // With this type the width comes from widthValue. 100 is below what the rules allow, and 700000
  // is more than the tracks are long, so both leave the tracks as they are, for different reasons.
  options.widthType = width_type_t::typed;
  for (const auto& [width, line] : {std::pair(100, "Change Width: 2 left: rules want it wider"),
                                    {700'000, "Change Width: 2 left: too short"}}) {
    options.widthValue = width;
    tellOptionsChanged(sitting.design());
    EXPECT_EQ(lineAfter("changeWidthTree"), line);
  }

  // With moveComponents on, Fix takes the components along. Unfix with the option off then frees
  // the tracks but not the components, which the user is told.
  options.moveComponents = true;
  lineAfter("fixTree");
  options.moveComponents = false;
  EXPECT_EQ(lineAfter("unfixTree"), "Unfix: their components stay fixed");
  sitting.design().layers[1].active = false;
  EXPECT_EQ(lineAfter("fixTree"), "Fix: 2 left on inactive layers");

  // The layer is switched on again, because routing and the two commands after it need it.
  sitting.design().layers[1].active = true;
  sitting.call("autoRouteTree");
  // The area is chosen only after routing, so that there are tracks outside it for the commands to
  // leave alone.
  selectRoutingAreaByName(sitting.design(), "small");
  EXPECT_EQ(lineAfter("unrouteTree"), "Unroute: 2 left outside the routing area");
  options.widthValue = 500'000;
  EXPECT_EQ(lineAfter("changeWidthTree"), "2 left outside the routing area");
}

TEST(Commands, TheAngleSuitsThePadsOfTheBoard) {
  // Pads turned by 0 or 45 degrees suit tracks at 45, while one component at 30 degrees makes the
  // design start with angle 0.
  for (const auto& [rotation, angle] : {std::pair("0", 45), {"45", 45}, {"30", 0}}) {
    std::string board = smallBoard();
    const std::string place = R"("C1" "T" "a" 1000000 3000000 )";
    // The text of place ends just before the rotation of C1, so the one character replaced is its
    // "0".
    board.replace(board.find(place) + place.size(), 1, rotation);
    test_editor_t sitting({.design = board});
    EXPECT_EQ(sitting.design().options.angle, angle) << rotation;
    // The user overrides the angle. Only on the board with the 30 degree part, where 0 was chosen,
    // is this a reason for open connections; on the others whyOpen has none to give.
    sitting.design().options.angle = 45;
    sitting.call("selectAll");
    EXPECT_EQ(whyOpen(sitting.design()), angle == 0 ? why_left_t::anglesAreSet : left_over_t()) << rotation;
  }
}

TEST(Commands, TellWhatTheyLeaveSinceItIsHidden) {
  // At first only connections are hidden, which leaves Autoroute nothing to work on. With
  // hidesTracks set it is the other way round: tracks are hidden and connections are shown.
  struct : board_view_t {
    bool hidesTracks = false;
    bool isShown(const design_t&, const item_t& item) const override {
      return hidesTracks ? !isTrack(item.kind) : item.kind != item_kind_t::connection;
    }
  } view;
  // The view is declared before the sitting and each scoped pointer after it, so the design has
  // its own view back before either of them goes.
  test_editor_t sitting({.design = smallBoard()});
  const auto lineAfter = [&](const char* command) {
    sitting.call("destroySelection");
    sitting.call("selectAll");
    sitting.call(command);
    return sitting.editor.messageLine->text();
  };
  {
    // The design's own view returns at the end of this block, and therefore the next autoroute
    // sees the connections and really routes them.
    const scoped_value_t<board_view_t*> seen(sitting.design().view, &view);
    EXPECT_EQ(lineAfter("autoRouteTree"), "Autoroute: 2 hidden in Colours");
  }
  lineAfter("autoRouteTree");
  view.hidesTracks = true;
  const scoped_value_t<board_view_t*> seen(sitting.design().view, &view);
  // The same four tracks are behind all three messages: each tool skips what the user cannot see,
  // and says how many.
  EXPECT_EQ(lineAfter("unrouteTree"), "Unroute: 4 hidden in Colours");
  EXPECT_EQ(lineAfter("fixTree"), "Fix: 4 hidden in Colours");
  EXPECT_EQ(lineAfter("tidyTree"), "Tidy: 4 hidden in Colours");
  // Only the end is compared, as the result of the check itself stands before it.
  EXPECT_TRUE(lineAfter("checkTree").ends_with("Checked without what is hidden in Colours"));
  sitting.call("destroySelection");
  // A selection of net A alone is a second reason why the check is incomplete, and it is now the
  // one told.
  sitting.call("selectTyped", "A");
  sitting.call("checkTree");
  EXPECT_TRUE(sitting.editor.messageLine->text().ends_with("Part of the board was checked"));
}

TEST(Commands, AutorouteCountsTheErrorsThatItLeaves) {
  std::string board = smallBoard();
  // Both tracks are fixed and cross at (500000, 200000), so the router can move neither and the
  // error has to stay.
  const std::string track = "1 10000 U 200000 200000", crossing = R"(1 10000 F 200000 200000 800000 200000
    .rou "B2" 1 10000 F 500000 100000 500000 300000 .rou "A")";
  // The 14 extra characters are the end point of the old track, which the new text already
  // contains. Its closing .rou "A" gives the tracks that follow back to net A.
  board.replace(board.find(track), track.size() + 14, crossing);
  test_editor_t sitting({.design = board});
  sitting.call("selectAll");
  sitting.call("autoRouteTree");
  EXPECT_EQ(sitting.editor.messageLine->text(), "1 way(s) keep errors");
  // The text is cut at the end of the dashed line, so word 0 is the dashes and word 5 the fifth
  // column of the first row.
  EXPECT_EQ(wordsOf(shownReport(sitting).substr(shownReport(sitting).find("---\n"))).at(5), "1")
      << shownReport(sitting);
}

TEST(Commands, AutorouteOfARoutedTrackLeavesNoStepWhenItComesBackAsItWas) {
  // The first sitting routes and saves in a block of its own. The second starts from that file, so
  // it has routed tracks and an empty undo list.
  std::string routed;
  {
    test_editor_t before({.design = exampleDesign()});
    before.call("selectAll");
    before.call("autoRouteTree");
    before.play("menu TOPBAR_FILE_SAVE\n");
    routed = before.scratch.read("board.rif");
  }
  test_editor_t sitting({.design = routed});
  // As soon as one track is selected, the selection has a net and the condition fails for the
  // rest, so just the first track of GND is chosen.
  for (item_t* item : itemsOf(*findNet(sitting.design(), "GND")))
    if (isTrack(item->kind) && sitting.design().selection.nets.empty())
      selectItem(sitting.design(), *item, true);
  sitting.call("autoRouteTree");
  // The track may be taken off and put back on the way, but an equal result must not leave a step
  // that undoes nothing.
  EXPECT_FALSE(sitting.result<bool>("canUndo"));
  EXPECT_EQ(sitting.editor.messageLine->text(), "Autoroute: no connection was open");
}

// It lies 0.2 micrometres too close to the track beside it.
TEST(Commands, AutorouteTakesNoMoreOffAWideTrackThanIsTooClose) {
  std::string board = smallBoard();
  // The edge of A is now at 200000 + 15000 = 215000 and that of B2 at 220080 - 5000 = 215080, a
  // gap of 80. The B2 track is fixed, so only A can give way.
  board.replace(board.find("1 10000 U 200000 200000"), 7, "1 30000");
  board.insert(board.find(".eof"), R"(.rou "B2" 1 10000 F 400000 220080 600000 220080 )");
  test_editor_t sitting({.design = board});
  const auto widest = [&] {
    coord_t width = 0;
    for (const item_t* item : itemsOf(*findNet(sitting.design(), "A")))
      if (isTrack(item->kind)) width = std::max(width, asTrack(*item).width);
    return width;
  };
  sitting.call("selectTyped", "A");
  sitting.call("autoRouteTree");
  // At 29960 the edge is at 214980 and the gap is 100. The 20 that were missing come off both
  // sides, 40 in all, and no more.
  EXPECT_EQ(widest(), 29960);
  EXPECT_EQ(sitting.editor.messageLine->text(), "1 finished net(s) changed");
  sitting.call("undoLastOperation");
  EXPECT_EQ(widest(), 30000);
}

// Two loose pieces of A touch each other far away.
TEST(Commands, AutorouteJoinsOnlyWhatIsSelected) {
  std::string board = smallBoard();
  // The pieces end at 3300000 and begin at 3300600. They share no point, but at a width of 10000
  // they overlap.
  board.insert(board.find(".eof"), R"(.rou "A" 1 10000 U 3200000 1000000 3300000 1000000
    1 10000 U 3300600 1000000 3400000 1000000 )");
  test_editor_t sitting({.design = board});
  const size_t open = openConnections(sitting.design());
  // The partial selection comes first, while there is still nothing to undo. The other order would
  // leave a step behind and spoil its canUndo.
  for (const bool isWhole : {false, true}) {
    sitting.call("destroySelection");
    if (isWhole)
      sitting.call("selectTyped", "A");
    else
      sitting.call("addPickSelection", point_t{280000, 200000}, false);
    sitting.call("autoRouteTree");
    // With just a track near the first pin selected, the loose pieces stay apart although they
    // touch. With all of A selected they are joined, and one connection less is open.
    EXPECT_EQ(openConnections(sitting.design()) < open, isWhole);
    EXPECT_EQ(sitting.result<bool>("canUndo"), isWhole);
  }
}

TEST(Commands, AutorouteTellsOfWidthsOnlyWhoHasChosenAnother) {
  std::string wider = smallBoard();
  // A's track gets 20000, which is neither the width it was loaded with in the other tests nor the
  // 30000 typed below.
  wider.replace(wider.find("1 10000 U 200000"), 7, "1 20000");
  test_editor_t sitting({.design = wider});
  // Necked widths are not a wish of the user, so the line shows the idle hint. A typed width of
  // 30000 is one, and since Autoroute does not widen finished tracks, it points to the command
  // that does.
  for (const auto& [type, line] : {std::pair(width_type_t::necked, "Click selects, drag moves"),
                                   {width_type_t::typed, "tracks keep their width: Change Width"}}) {
    sitting.design().options.widthType = type;
    sitting.design().options.widthValue = 30000;
    sitting.call("selectAll");
    sitting.call("autoRouteTree");
    EXPECT_EQ(sitting.editor.messageLine->text(), line);
  }
}

// The other way round the corner is as long.
// A fence around its first pin has room for a narrow track, but not where the track lies.
TEST(Commands, AutorouteTellsOfFinishedNetsThatChangedOrGotNarrower) {
  for (const auto& [width, line] : {std::pair("1 10000", "1 finished net(s) changed"),
                                    {"1 30000", "1 finished net(s) changed, 1 got narrower"}}) {
    std::string board = smallBoard();
    board.replace(board.find("1 10000 U 200000 200000"), 7, width);
    // The fence runs round the pin from (250000, 200000) to (250000, 230000), which leaves an
    // opening of 30000 on the right, less what the fence's own width takes. A track of 10000 fits
    // if it moves up from y 200000; one of 30000 has to get narrower as well.
    board.insert(board.find(".eof"), R"(.rou "B2" 1 10000 F 250000 200000 250000 150000
      1 10000 F 250000 150000 150000 150000 1 10000 F 150000 150000 150000 250000
      1 10000 F 150000 250000 250000 250000 1 10000 F 250000 250000 250000 230000 )");
    test_editor_t sitting({.design = board});
    sitting.call("selectAll");
    sitting.call("autoRouteTree");
    EXPECT_EQ(sitting.editor.messageLine->text(), line);
  }
}

TEST(Commands, BusRouteTellsThatItsTrackIsOnAnInactiveLayer) {
  test_editor_t sitting({.design = smallBoard()});
  design_t& design = sitting.design();
  item_t& start = *findComponent(design, "A1")->pins[0].pad;
  // The selection is a pad of A1, a track that touches it and the pad of B1. The cast is needed
  // because the list takes a single pointer type.
  for (item_t* item :
       {&start, listContacts(start).front(), static_cast<item_t*>(findComponent(design, "B1")->pins[0].pad)})
    selectItem(design, *item, true);
  design.layers[1].active = false;
  // The layer was switched off by a direct write, so the codes derived from the layers are
  // computed again before the tool uses them.
  computeLayerCodes(design);
  sitting.call("busTree");
  EXPECT_EQ(sitting.editor.messageLine->text(), "Bus Route: 1 left on inactive layers");
}

TEST(Commands, TheMessageLineTellsWhatIsNotThere) {
  std::string board = smallBoard();
  const std::string net = R"(.net "B10" )";
  // The character after the name is the state of the net. With "F" net B10 is fixed, and its open
  // connection is none that Autoroute may route.
  board.replace(board.find(net) + net.size(), 1, "F");
  // This class knows a delay for layer 3 only. It is declared before the sitting because the net
  // will point to it.
  rif_class_rec_t delays;
  delays.layerDelays = {{3, 0.1}};
  test_editor_t sitting({.design = board});
  const auto lineAfter = [&](const std::string& entry) {
    sitting.send("menu TOPBAR_" + entry);
    return sitting.editor.messageLine->text();
  };
  EXPECT_EQ(lineAfter("HIDMENU_AROUTE"), "Autoroute: 1 open in fixed nets");
  // C2 goes to x -1000000, off the board. Its connection is now the first reason given, and the
  // fixed one is counted as "1 more".
  sitting.call("fullMoveComponent", std::string("C2"), point_t{-1'000'000, 3'000'000}, 0, 0, false);
  EXPECT_EQ(lineAfter("HIDMENU_AROUTE"), "Autoroute: 1 open lead outside, 1 more");
  EXPECT_EQ(lineAfter("REPORTS_BRDSTAT"), "Errors: not all checked (Ctrl-K)");
  // Nothing is selected, so this checks the whole board, and the next report may rely on its
  // errors.
  lineAfter("HIDMENU_CHECK");
  EXPECT_EQ(lineAfter("REPORTS_BRDSTAT"), "Errors are those of the last Check");
  // The component moves again, and then only net A is checked. A partial check does not make the
  // errors of the whole board known.
  sitting.call("fullMoveComponent", std::string("C2"), point_t{-1'000'000, 2'000'000}, 0, 0, false);
  sitting.call("selectTyped", "A");
  EXPECT_EQ(lineAfter("HIDMENU_CHECK"), "Part of the board was checked");
  EXPECT_EQ(lineAfter("REPORTS_BRDSTAT"), "Errors: not all checked (Ctrl-K)");
  sitting.call("destroySelection");
  lineAfter("HIDMENU_CHECK");
  // Clearing the markers after a full check also ends its validity: no markers then does not mean
  // no errors.
  lineAfter("EDIT_CLEARERRS");
  EXPECT_EQ(lineAfter("REPORTS_BRDSTAT"), "Errors: not all checked (Ctrl-K)");

  net_t& timed = *findNet(sitting.design(), "A");
  timed.ordered = true;
  // The net has its track on layer 1, for which the class has no delay, so the report names that
  // layer.
  timed.record->netClass.target = &delays;
  EXPECT_EQ(lineAfter("REPORTS_DELAYCHK"), "No delay known for layer 1");
  EXPECT_EQ(lineAfter("REPORTS_XTALKCHK"), "The design has no crosstalk rules");

  constexpr point_t PAD{1'000'000, 2'000'000}, BESIDE{1'500'000, 2'500'000};
  // The same box is drawn from both ends. Starting beside the pad is a plain selection and leaves
  // the last message alone. Starting on the pad looks like an attempt to drag the component, so
  // the option that forbids it is named.
  sitting.call("addAreaSelection", BESIDE, PAD, false);
  EXPECT_EQ(sitting.editor.messageLine->text(), "The design has no crosstalk rules");
  sitting.call("addAreaSelection", PAD, BESIDE, false);
  EXPECT_EQ(sitting.editor.messageLine->text(), "Off in Options: Drag components");
}

TEST(Commands, TheRouterStopsWhereItIsToldTo) {
  // Each event leaves a name on the message line's stack.
  const std::string note = "( infoOn job )";
  test_editor_t sitting(
      {.design = smallBoard(),
       .machines = mainWith({{"dbar_start", note}, {"dbar_dlg", note}, {"dbar_end", note}}, "dbg")});
  // The router stops for each net because of this setting. "B*" selects B2 and B10, which gives
  // two stops between the start and the end.
  sitting.call("setNextbrkResId", DLG_DBAR_NET_RAD);
  sitting.call("selectTyped", "B*");
  sitting.call("autoRouteTree");
  EXPECT_EQ(sitting.editor.messageLine->depth(), 4u) << "the start, two nets and the end";
}

TEST(Commands, AMoveIsKeptOrTakenBack) {
  test_editor_t sitting({.design = smallBoard(), .machines = plainMain()});
  // The first flag tells whether there was something to move at that point; the expected values
  // show it false on an empty spot and true on the track.
  const auto start = [&](point_t at) {
    const std::vector<uic::value_t> values = sitting.call("startMoveSegment", at);
    return std::pair(uic::fromValue<bool>(values[1]), uic::fromValue<bool>(values[2]));
  };
  // A's track lies at y 200000 and is dragged to 100000, so 150000 between them tells whether it
  // is down.
  const auto reachesDown = [&] {
    return std::ranges::any_of(itemsOf(*findNet(sitting.design(), "A")),
                               [](const item_t* item) { return item->box.ll.y < 150'000; });
  };
  constexpr point_t ON_TRACK{500'000, 200'000}, BELOW{500'000, 100'000};
  EXPECT_EQ(start({2'000'000, 1'000'000}), std::pair(false, false));

  // The cancelled move comes first and has to leave neither a change nor a step, so the kept one
  // starts from the same board.
  for (const bool keep : {false, true}) {
    EXPECT_EQ(start(ON_TRACK), std::pair(true, false));
    sitting.call("doMoveSegment", BELOW);
    EXPECT_TRUE(reachesDown());
    sitting.call(keep ? "endMoveSegment" : "cancelMoveItem");
    EXPECT_EQ(reachesDown(), keep);
    EXPECT_EQ(sitting.result<bool>("canUndo"), keep);
  }

  sitting.design().options.moveComponents = true;
  // The state is written straight to the tracks, to make them look loaded or freely movable
  // without loading another board.
  const auto setTracksTo = [&](fix_state_t state) {
    for (item_t* item : itemsOf(*findNet(sitting.design(), "A")))
      if (isTrack(item->kind)) item->fixState = state;
  };
  // A move of 20000 leaves the pad on its tracks. One of 1000000 takes it off them, and a
  // connection opens. Unfixed tracks give no advice to unfix.
  const struct {
    fix_state_t state;
    coord_t to;
    const char* text;
  } moves[] = {
      {fix_state_t::preroute, 220'000,
       "A1 moved. Loaded tracks stay: Unfix them"},  // its pad still covers them
      {fix_state_t::preroute, 1'200'000, "A1 moved. Loaded tracks stay: Unfix them. 1 connection(s) opened"},
      {fix_state_t::unfixed, 1'200'000, "A1 moved. 1 connection(s) opened"}};
  for (const auto& [state, to, text] : moves) {
    setTracksTo(state);
    start({200'000, 200'000});
    sitting.call("doMoveSegment", point_t{200'000, to});
    sitting.call("endMoveSegment");
    EXPECT_EQ(sitting.editor.messageLine->text(), text);
    // Each case needs A1 at (200000, 200000). The last move is kept, and the drag below starts
    // from where it ended, at y 1200000.
    if (state == fix_state_t::preroute) sitting.call("undoLastOperation");
  }
  start({200'000, 1'200'000});
  // The drag passes through 1700000 before it reaches 2000000, where B1 is in the way. A1 still
  // counts as moved, with B1 named as what held it up.
  for (const coord_t y : {1'700'000, 2'000'000}) sitting.call("doMoveSegment", point_t{1'000'000, y});
  sitting.call("endMoveSegment");
  EXPECT_EQ(sitting.editor.messageLine->text(), "A1 moved. Blocked by B1");

  sitting.call("selectAll");
  sitting.call("unrouteTree");
  // These are the two connections open from the start and the one of A, whose tracks are gone now.
  EXPECT_EQ(openConnections(sitting.design()), 3u);
}

}  // namespace
}  // namespace kavit
