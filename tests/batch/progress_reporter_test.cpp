/*
 * Feeds a progress reporter with pass counts set by hand and a clock that the test moves, then
 * reads the status file and the saved designs. The reporter works on the fixture's router, status
 * file and results, so a test changes the counts first and calls the reporter afterwards. One
 * group of checks is about records and their sums, the other about which pass is saved, where it
 * is saved and what the board holds at the end.
 */
#include "batch/progress_reporter.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "design/design_texts.h"
#include "design/items/board.h"
#include "design/loaded_design.h"
#include "router/router.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

struct ProgressReporter : testing::Test {
  scratch_directory_t scratch;
  design_t design;
  push_engine_t push{design};
  router_t router{design, push};
  status_file_t status{scratch.file("run.sta")};
  job_results_t results{design, scratch.file("out.rif"), {}, 'U'};
  int64_t now = 100000;
  // The clock counts hundredths of a second while the records count tenths: 120 ticks in a pass
  // come out as 12.
  progress_reporter_t reporter{'M', status, results, 1, [this] { return now; }};

  ProgressReporter() {
    router.pass.passNumber = 1;  // after another one
    router.pass.totalConnections = 10;
    router.pass.connectionsToRoute = 8;
  }
  ~ProgressReporter() override { setProgramOptions({}); }

  void loadBoard() {
    scratch.write("in.rif", TWO_NETS);
    setUpRouter(design, scratch.file("in.rif"));
  }
  // Each call hands over the same empty result, so the reporter can tell an error from a failure
  // only by the count that has grown. The count must therefore be raised before the call.
  void connectionAfter(double seconds, int route_pass_state_t::*count) {
    now += static_cast<int64_t>(seconds * 100);
    ++(router.pass.*count);
    reporter.connectionDone(router, {}, route_result_t{});
  }
  std::vector<std::string> words() { return wordsOf(scratch.read("run.sta")); }
};

TEST_F(ProgressReporter, ProgressRecordsAddUpInEveryMode) {
  const struct {
    report_mode_t mode;
    const char* records;
  } cases[] = {
      {report_mode_t::separate,
       ".mp_m_cur 2 3 0 0 10 .mp_cur 2 E 10 .mp_cur 2 F 50 .err \"x\" .mp_cur 2 S 10"},
      {report_mode_t::block, ".mp_m_cur 2 3 0 0 10 .mp_m_cur 2 0 1 1 60 .err \"x\""},
      {report_mode_t::small, ".mp_m_cur 2 3 1 1 70 .err \"x\""},
  };
  for (const auto& c : cases) {
    setProgramOptions({.reportMode = c.mode});
    scratch.write("run.sta", "");
    // The cases share one reporter, so each starts from zero. The first record says 3 routed: the
    // 2 of 10 connections that need no routing, and the new one.
    router.pass.routed = router.pass.errors = router.pass.failed = 0;
    reporter.passStarts(router);
    connectionAfter(1, &route_pass_state_t::routed);
    connectionAfter(1, &route_pass_state_t::errors);
    connectionAfter(5, &route_pass_state_t::failed);
    // This record now stands behind the progress, which can no longer be replaced; later progress
    // has to be appended after it.
    writeErrorRecord(scratch.file("run.sta"), "x");
    connectionAfter(1, &route_pass_state_t::routed);
    EXPECT_EQ(words(), wordsOf(c.records));
  }
  // The last one stays now: the next tells what came after it.
  connectionAfter(6, &route_pass_state_t::routed);
  EXPECT_EQ(words(), wordsOf(".mp_m_cur 2 3 1 1 70 .err \"x\" .mp_m_cur 2 2 0 0 70"));

  // Time goes on while routing is only tried, and errors that were mended leave the sum.
  now += 600;
  // The open record is replaced, not followed by another: 2 routed, 0 errors and 70 tenths become
  // 3, -1 and 130.
  --router.pass.errors;
  ++router.pass.routed;
  reporter.workGoesOn(router);
  EXPECT_EQ(words(), wordsOf(".mp_m_cur 2 3 1 1 70 .err \"x\" .mp_m_cur 2 3 -1 0 130"));
}

TEST_F(ProgressReporter, OnlyTheBestPassIsSaved) {
  loadBoard();
  // Three errors with one failure hold against four errors and against an equal pass. Only the
  // last two rows improve on the best so far.
  const struct {
    int errors, failed;
    bool saved;
  } passes[] = {{3, 1, true}, {4, 0, false}, {3, 1, false}, {3, 0, true}, {0, 2, true}};
  for (const auto& pass : passes) {
    router.pass.errors = pass.errors;
    router.pass.failed = pass.failed;
    // One more is open in a fixed net, which the pass leaves alone.
    router.pass.routed = router.pass.connectionsToRoute - pass.errors - pass.failed - 1;
    std::filesystem::remove(scratch.file("out.rif"));
    reporter.passStarts(router);
    now += 120;
    reporter.passEnds(router);
    EXPECT_EQ(scratch.read("out.rif") != "(none)", pass.saved) << pass.errors << " " << pass.failed;
    // With 3 errors and 1 failure, 3 of the 8 connections count as routed, so 2 are left open and
    // the record must say 2.
    const std::string counts = std::to_string(pass.errors) + " " + std::to_string(pass.failed + 1);
    EXPECT_TRUE(scratch.read("run.sta").ends_with("\n.mp_end 2 " + counts + " 0 0 0 12" +
                                                  (pass.saved ? " S\n" : "\n")))
        << scratch.read("run.sta");
  }
}

TEST_F(ProgressReporter, WhatFollowsARunGoesOnFromItsBestPass) {
  loadBoard();
  net_t& net = *findNet(design, "A");
  const point_t pad{1270000, 635000};
  // The track's length tells the passes apart: it is 254000 for each error. The last pass leaves
  // 508000, so finding 254000 shows that the pass with one error was put back.
  for (const int errors : {3, 1, 2}) {
    tellNetChanging(design, net);
    const point_t end{pad.x, pad.y + errors * 254000};
    restoreCheckpoint(design, net, {.tracks = {{.edge = {pad, end}, .width = 25400, .layer = 1}}});
    router.pass.errors = errors;
    reporter.passEnds(router);
  }
  reporter.runEnds(router);
  const net_checkpoint_t routing = makeCheckpoint(net);
  ASSERT_EQ(routing.tracks.size(), 1u);
  EXPECT_EQ(routing.tracks.front().edge.end.y - pad.y, 254000);
}

TEST_F(ProgressReporter, ResultsGoBesideAFileThatSomebodyElseHasSavedOrOwns) {
  loadBoard();
  job_results_t own(design, scratch.file("out.rif"), {}, 'U');
  scratch.write("out.rlk", "");  // to look at it in an editor takes nothing away
  own.save();
  own.save();
  EXPECT_TRUE(own.areInPlace());
  scratch.write("out.rif", "theirs");
  own.save();
  own.save();
  EXPECT_FALSE(own.areInPlace());
  EXPECT_EQ(scratch.read("out.rif"), "theirs");
  EXPECT_TRUE(scratch.read("out-results.rif").starts_with(".rif"));

  ::chmod(scratch.file("").c_str(), 01777);
  if (::chown(scratch.file("out.rif").c_str(), 54321, 54321) != 0) GTEST_SKIP() << "only root can";
  // The state handed over is the file's present one, so nothing has changed since; only the
  // foreign owner can send the results elsewhere.
  job_results_t others(design, scratch.file("out.rif"), fileState(scratch.file("out.rif")), 'U');
  others.save();
  EXPECT_EQ(scratch.read("out.rif"), "theirs");
  EXPECT_TRUE(fileExists(scratch.file("out-results2.rif"))) << "the first is the other run's";
}

}  // namespace
}  // namespace kavit
