/*
 * Drives the report window through an editor that needs nobody at it, and reads back single lines
 * of what is shown. The tests open a board, start a report by calling its command directly, let
 * the editor work off what is waiting, and compare a line of the text. Clicks go through the
 * simulated user instead. shownLine gives an empty string once a report has gone, so one call
 * checks both that a report is there and that it was cleared.
 */
#include "design/design_texts.h"
#include "design/interaction/selection.h"
#include "editor/reports/report_window.h"
#include "runtime/text/text.h"
#include "support/dialogue_places.h"
#include "support/screenshot.h"
#include "support/test_editor.h"
#include "uif/names.h"
#include "workspace/workspace.h"

namespace kavit {
namespace {

using editor::REPORT_WINDOW;

// A is routed by one track on layer 1, from x 1270000 to 3810000, while B stays open. That is the
// 50.0% of the board statistics.
const std::string ROUTED =
    changed(TWO_NETS, ".eof", R"(.rou "A" 1 25400 U 1270000 635000 3810000 635000 .eof)");

// Empty when no report is shown.
std::string shownLine(int line) {
  uiftext_t text{};
  std::string characters;
  if (UIFTEXTgetText(REPORT_WINDOW, text) == 0) UIFTEXTgetLine(text, line, characters);
  return characters;
}

TEST(reports_test, AReportStaysUntilTheNextOneOrTheNextClickOnTheBoard) {
  test_editor_t sitting(
      {.design = ROUTED, .machines = plainMain("( var point_t at )", "( transition ( event click at ) )")});
  sitting.call("assignrep");
  sitting.settle();
  EXPECT_EQ(shownLine(2), "Design technology parameters and rules");
  keepPicture("assignments", sitting.picture());
  sitting.call("brdstat");
  sitting.settle();
  EXPECT_EQ(shownLine(4), "Routing completion              : 50.0%");
  keepPicture("board_status", sitting.picture());

  sitting.user.click(sitting.window(), sitting.pixelOf({4900000, 200000}));
  sitting.settle();
  EXPECT_EQ(shownLine(4), "");
}

TEST(reports_test, AClickInAQueryMakesItsItemStandOut) {
  test_editor_t sitting({.design = ROUTED});
  item_t& pad = *findComponent(sitting.design(), "U2")->pins[0].pad;
  selectItem(sitting.design(), pad, true);
  sitting.call("queryTree");
  sitting.settle();
  UIFrect_t pane;
  UIFgetWindowDimensions(REPORT_WINDOW, pane);
  sitting.user.click(sitting.window(), {pane.botR.x / 2, pane.botR.y / 2});
  sitting.settle();
  keepPicture("query", sitting.picture());
  // The pad is not selected while the clicked item stands out; clearReport gives the selection
  // back.
  EXPECT_FALSE(pad.selected);
  EXPECT_EQ(shownLine(1), "type      : PAD  U2-1");
  sitting.call("clearReport");
  EXPECT_TRUE(pad.selected);
}

TEST(reports_test, TheDelayPanelOutlastsItsTool) {
  test_editor_t sitting({.design = ROUTED});
  sitting.design().options.display.dynamicDelay = dynamic_delay_t::continuous;
  sitting.design().options.angle = 90;
  drag_session_t& drag = sitting.editor.workspace->drag;
  drag.startMoveSegment({2540000, 635000});
  // The track is 2540000 long, which is 1000 thou. Moved by 381000, or 150 thou, with corners of
  // 90 degrees, it gains a leg of 150 at each end: 1300.
  drag.doMoveSegment({2540000, 1016000});
  sitting.call("clearReport");
  sitting.settle();
  keepPicture("delay_panel", sitting.picture());
  const auto lengths = wordsOf("Net track length (thou) Undefined 1000.0 1300.0");
  EXPECT_EQ(wordsOf(shownLine(1)), lengths) << "after a click while it runs";
  sitting.call("endMoveSegment");
  EXPECT_EQ(wordsOf(shownLine(1)), lengths);
  sitting.call("clearReport");
  EXPECT_EQ(shownLine(1), "");
}

TEST(reports_test, TheSearchForCrosstalkGoesFromTheWorstInducerToTheLeast) {
  const std::string rules = R"(.cla "F" -1 VA 1000 RT 1000 .mlc victim_layer 1 victim_width 25400 0 0 0 0
      inducer_layer 1 inducer_width 25400 inducer_sep 50000 0.1 0 0 0 inducer_sep 300000 0 0 0 0 .net "A")";
  test_editor_t sitting(
      {.design = changed(changed(changed(ROUTED, R"(.net "A")", rules), R"("VIA" .net "B" U S 25400 V "VIA")",
                                 R"("VIA" MAXNOISE 1 .net "B" U S 25400 V "VIA" C "F")"),
                         ".eof",
                         R"(.rou "B" 1 25400 U 1500000 435000 3500000 435000
                                .rou "B" 1 25400 U 1500000 735000 3500000 735000 .eof)")});
  design_t& design = sitting.design();
  // 12700 is half the width of a track, so this gives the y of its middle, or 0 when nothing more
  // is found.
  const auto next = [&] {
    clearSelection(design);
    return sitting.result<bool>("locateCrosstalkFind") ? selectionBoundingBox(design).ll.y + 12700 : 0;
  };
  sitting.result<bool>("locateCrosstalkSetup");
  EXPECT_EQ(next(), 0) << "nothing was checked yet";
  selectNets(design, "A");
  sitting.call("xtalkTree");
  sitting.result<bool>("locateCrosstalkSetup");
  EXPECT_EQ(next(), 735000);
  EXPECT_EQ(next(), 435000);
  EXPECT_EQ(next(), 0);
}

TEST(reports_test, AListIsSortedByItsHeadingsAndFiledAsItStands) {
  test_editor_t sitting({.design = ROUTED});
  selectNets(sitting.design(), "*");
  std::string names;
  // Idle may come again while the list is open, so names also marks that the work is done. The
  // rows read AB, then BA after the click on the heading.
  sitting.user.whenIdle = [&](bool) {
    if (!names.empty()) return;
    const auto readNames = [&] {
      for (int row = 0; row < 2; ++row) names += trimString(valueOf(NETSTAT_DLG_ID, ROOT_NET_NAME + row));
    };
    readNames();
    keepPicture("net_statistics", sitting.user.picture());
    sitting.call("clickNetColumn", uic::resource_id_t(DLG_NETSTAT_LEFT_BUT));
    readNames();
    sitting.call("netstatReport");
    sitting.user.askToClose(sitting.user.shownWindows().back());
  };
  sitting.call("netStats");
  EXPECT_EQ(names, "ABBA");
  const std::string report = sitting.scratch.read("board.rep");
  EXPECT_LT(report.find("\nB "), report.find("\nA "));
}

}  // namespace
}  // namespace kavit
