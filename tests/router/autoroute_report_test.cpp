/*
 * Feeds made-up pass counters to a report and compares the text lines that come out. The calls
 * follow the order of a run: runStarts, then passStarts and passEnds or connectionDone, and
 * runEnds last. The report takes its numbers from the router it is handed, so the tests change the
 * shared pass state between calls. The last test sends debug settings through a file instead.
 */
#include "router/passes/watching/autoroute_report.h"

#include <gtest/gtest.h>

#include "router/passes/watching/debug_settings.h"
#include "support/scratch_directory.h"

#include "router_fixture.h"

namespace kavit {
namespace {

TEST(AutorouteReport, RewritesOneRowAPassAndEndsBelowThem) {
  router_fixture_t board;
  router_t& router = board.router;
  route_pass_state_t& pass = router.pass;
  board.design.totalConnections = 40;
  board.design.rules.units = {};
  pass.passNumber = 1;
  int shown = 0;
  autoroute_report_t report([&] { ++shown; });
  report.runStarts(router);
  pass.connectionsToRoute = 30;
  for (; pass.passNumber <= 2; ++pass.passNumber) {
    report.passStarts(router);
    pass.routed = 20;
    pass.errors = 3;
    // Attempts are the sum of the three results: 20 + 3 + 1 = 24 in the first pass, 20 + 3 + 2 =
    // 25 in the second.
    pass.failed = pass.passNumber;
    pass.vias = 7;
    pass.segments = 99;
    pass.length = 25.4e9;  // more than a coordinate holds
    report.passEnds(router);
  }
  pass.totalTime = 360000;
  report.runEnds(router);

  const std::vector<std::string>& lines = report.lines();
  ASSERT_EQ(lines.size(), 5u);
  EXPECT_EQ(lines[0], "Pass  Total  Att'd  Routed  Errors  Fails  Vias   Segs     Length    Time");
  EXPECT_EQ(lines[1], std::string(lines[0].size() + 1, '-'));
  EXPECT_EQ(lines[2].substr(0, 66), "  1      40     24     20       3      1      7     99  10000000.0");
  EXPECT_EQ(lines[3].substr(0, 18), "  2      40     25");
  EXPECT_EQ(lines[4], "Completed : Total time =   01:00:00");
  // One call at the start, two for each pass and one at the end: 1 + 2 * 2 + 1.
  EXPECT_EQ(shown, 6);

  pass.netsWithPinOrder = 1;
  board.design.options.smoothing = true;
  report.runStarts(router);
  EXPECT_EQ(report.lines()[0], "Pass  Total  Att'd    HSL net errors  Vias   Segs     Length    Time");
}

TEST(AutorouteReport, CountsEachConnectionWhileTheBoardIsDrawn) {
  router_fixture_t board;
  route_pass_state_t& pass = board.router.pass;
  pass.passNumber = 1;
  autoroute_report_t report;
  report.runStarts(board.router);
  const auto attempted = [&](bool isLocked) {
    board.design.options.lockGraphics = isLocked;
    ++pass.routed;
    report.connectionDone(board.router, {}, route_result_t::routed);
    // Pass and total fill the columns before this, and stoi skips the blanks in front of the
    // attempts.
    return std::stoi(report.lines().back().substr(12));
  };
  EXPECT_EQ(attempted(false), 1);
  // A locked display leaves the row as it was; the connection missed here is counted in the next
  // row.
  EXPECT_EQ(attempted(true), 1);
  EXPECT_EQ(attempted(false), 3);
}

TEST(AutorouteReport, DebugStopsAreKeptInTheSettings) {
  const scratch_directory_t scratch;
  debug_settings_t kept{router_stop_t::net, true, 250}, read;
  // The first turn writes and the second reads, each with its own settings_t, so the values can
  // only come through the file.
  for (debug_settings_t* debug : {&kept, &read}) {
    settings_t settings;
    settings.add(debugSection(*debug));
    if (debug == &kept)
      settings.writeSettingsFile(scratch.file("a.set"));
    else
      settings.readSettingsFile(scratch.file("a.set"));
  }
  EXPECT_EQ(read.stop, router_stop_t::net);
  EXPECT_TRUE(read.showFlood);
  EXPECT_EQ(read.floodDelay, 250);
  EXPECT_FALSE(debug_settings_t{}.isActive());
}

}  // namespace
}  // namespace kavit
