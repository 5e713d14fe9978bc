// Commands as a few lines of state machine call them.
#include <algorithm>

#include "design/connectivity/net_walk.h"
#include "editor/windows/message_line.h"
#include "support/screenshot.h"
#include "uif/names.h"
#include "workspace/workspace.h"

#include "small_board.h"

namespace kavit {
namespace {

// The event with each of these texts runs its actions.
std::string mainWith(const std::vector<std::pair<std::string, std::string>>& commands,
                     const std::string& event = "msg") {
  std::string constants, transitions;
  for (const auto& [name, actions] : commands) {
    constants += "( const 'char *' " + name + " \"" + name + "\" ) ";
    transitions += "( transition ( event " + event + " " + name + " ) ( action " + actions + " ) ) ";
  }
  return plainMain(constants, transitions);
}

size_t openConnections(const design_t& design) {
  size_t count = 0;
  for (const auto& net : design.nets) count += net->connections.size();
  return count;
}

std::string shownReport(test_editor_t& sitting) {
  const report_t* report = sitting.editor.workspace->reporter.shown();
  return report ? report->title + '\n' + report->text : "";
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

  sitting.send("msg ROUTE");
  keepPicture("autoroute_report", sitting.picture());
  EXPECT_EQ(openConnections(design), 0u);
  EXPECT_TRUE(shownReport(sitting).starts_with("Autoroute Report\nPass  Total")) << shownReport(sitting);
  EXPECT_NE(shownReport(sitting).find("\nCompleted"), std::string::npos);
  const std::string log = contentOf(sitting.job + ".rep");
  EXPECT_NE(log.find("Auto-routing results"), std::string::npos) << log;
  EXPECT_EQ(log.find("Completed"), log.rfind("Completed"));

  sitting.send("msg CHECK");
  EXPECT_TRUE(shownReport(sitting).starts_with("Error Summary"));
  EXPECT_TRUE(design.errorMarkers.empty());

  sitting.send("msg UNDO");
  EXPECT_EQ(openConnections(design), 2u);
  EXPECT_FALSE(sitting.result<bool>("canUndo"));
  EXPECT_TRUE(sitting.result<bool>("canRedo"));
  sitting.send("msg REDO");
  sitting.send("msg REPORT");
  EXPECT_TRUE(shownReport(sitting).starts_with("Board Status Report"));

  EXPECT_TRUE(sitting.result<bool>("anythingChanged"));
  sitting.send("msg SAVE");
  EXPECT_FALSE(sitting.result<bool>("anythingChanged"));
  EXPECT_EQ(openConnections(*loadText(contentOf(sitting.job + ".rif"))), 0u);
  EXPECT_EQ(sitting.editor.messageLine->depth(), 0u);
  EXPECT_EQ(sitting.errors, "");
}

TEST(Commands, TheRouterStopsWhereItIsToldTo) {
  // Each event leaves a name on the message line's stack.
  const std::string note = "( infoOn job )";
  test_editor_t sitting(
      {.design = smallBoard(),
       .machines = mainWith({{"dbar_start", note}, {"dbar_dlg", note}, {"dbar_end", note}}, "dbg")});
  sitting.call("setNextbrkResId", DLG_DBAR_NET_RAD);
  sitting.call("selectTyped", "B*");
  sitting.call("autoRouteTree");
  EXPECT_EQ(sitting.editor.messageLine->depth(), 4u) << "the start, two nets and the end";
}

TEST(Commands, AMoveIsKeptOrTakenBack) {
  test_editor_t sitting({.design = smallBoard(), .machines = plainMain()});
  const auto start = [&](point_t at) {
    const std::vector<uic::value_t> values = sitting.call("startMoveSegment", at);
    return std::pair(uic::fromValue<bool>(values[1]), uic::fromValue<bool>(values[2]));
  };
  const auto reachesDown = [&] {
    return std::ranges::any_of(itemsOf(*findNet(sitting.design(), "A")),
                               [](const item_t* item) { return item->box.ll.y < 150'000; });
  };
  constexpr point_t ON_TRACK{500'000, 200'000}, BELOW{500'000, 100'000};
  EXPECT_EQ(start({2'000'000, 1'000'000}), std::pair(false, false));

  for (const bool keep : {false, true}) {
    EXPECT_EQ(start(ON_TRACK), std::pair(true, false));
    sitting.call("doMoveSegment", BELOW);
    EXPECT_TRUE(reachesDown());
    sitting.call(keep ? "endMoveSegment" : "cancelMoveItem");
    EXPECT_EQ(reachesDown(), keep);
    EXPECT_EQ(sitting.result<bool>("canUndo"), keep);
  }

  sitting.call("selectAll");
  sitting.call("unrouteTree");
  EXPECT_EQ(openConnections(sitting.design()), 3u);
}

}  // namespace
}  // namespace kavit
