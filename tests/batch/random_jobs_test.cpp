// Chains of jobs on random boards, each on the result of the one before: the status file says what the board
// is like, and no job takes a connection away. KAVIT_TEST_SESSIONS says how many chains instead of a few.
#include <cstdlib>
#include <gtest/gtest.h>
#include <set>

#include "batch/batch_job.h"
#include "batch/status_record.h"
#include "checks/clearance_check.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/records/load_design.h"
#include "design/records/statistics.h"
#include "runtime/program/program_options.h"
#include "support/scratch_directory.h"
#include "support/test_seed.h"
#include "workspace/random_board.h"

namespace kavit {
namespace {

// What a board is like once it is read from its file again, to be held against what the job told.
struct board_figures_t {
  int64_t tracks = 0, vias = 0, length = 0;
  int64_t open = 0, missing = 0;    // with those to loose tracks, and without
  std::set<std::string> conflicts;  // pairs of nets
};

class RandomJobs : public testing::Test {
 protected:
  RandomJobs() {
    program_options_t options = formerOptions_;
    options.batch = true;
    setProgramOptions(options);
  }
  ~RandomJobs() override { setProgramOptions(formerOptions_); }

  board_figures_t figures() {
    design_t design;
    setUpRouter(design, scratch_.file("board.rif"));
    const route_stats_t stats = boardRouteStats(design);
    // The total is divided by 254 and cut to a whole number, as the length in the status file is:
    // the two are compared for equality.
    board_figures_t found{stats.segments, stats.vias, static_cast<int64_t>(stats.total / 254)};
    for (const auto& net : design.nets) {
      if (net->isUnassigned()) continue;
      found.open += static_cast<int64_t>(net->connections.size());
      found.missing += missingConnectionCount(*net);
      for (item_t* item : itemsOf(*net))
        forEachConflict(design, *item, [&](const item_t& other) {
          // Each net is walked in turn, so a conflict can be found from both sides and by several
          // items. The set keeps each wording once, which makes the boards before and after
          // comparable.
          found.conflicts.insert(net->name() + " with " + other.net()->name());
          return false;
        });
    }
    return found;
  }

  rcf_status_t run(const std::string& job) {
    scratch_.write("job.rcf", ".rcf 2 .job " + job + " .lay 0 .sig \"*\" .eof");
    scratch_.write("run.sta", "");
    // The board is both input and output, so each job starts from the result of the one before.
    // The status file has been emptied, since records of an earlier job would be taken for this
    // one's.
    const batch_files_t files{scratch_.file("job.rcf"), scratch_.file("board.rif"),
                              scratch_.file("board.rif"), scratch_.file("run.sta")};
    const std::unique_ptr<user_interface_t> records = batchUserInterface(files);
    // Declared before the scope that refers to it, so that it is destroyed after the scope has
    // ended.
    const user_interface_scope_t scope(*records);
    runBatchJob(files);
    return readStatusFile(files.status, false, 0);
  }

  static void expectSame(const pass_record_t& told, const board_figures_t& board) {
    EXPECT_LE(told.tracks, board.tracks);  // a load cuts them at vias that they pass
    EXPECT_EQ(told.vias, board.vias);
    EXPECT_EQ(told.length, board.length);
  }
  // Which records exist depends on the kind of job, so each check runs only if its part was told.
  // The order matters: the early returns leave out comparisons that hold only for a saved pass,
  // and then only without smoothing after it.
  void compare(const rcf_status_t& told, const board_figures_t& before, const board_figures_t& board) {
    if (told.single) {
      EXPECT_EQ(told.single->total - told.single->succeeded, board.missing);
      expectSame({.tracks = told.single->tracks, .vias = told.single->vias, .length = told.single->length},
                 board);
    }
    // The passes are ordered by number, so the last entry describes the board that smoothing left.
    if (told.smoothing && !told.smoothing->byPass.empty())
      expectSame(told.smoothing->byPass.rbegin()->second, board);
    if (!told.multi) return;
    // This holds even if no pass was saved, so it is checked before the search for one.
    const bool wasDone = before.missing == 0 && before.conflicts.empty();
    EXPECT_TRUE(!wasDone || board.conflicts.empty()) << "on a board that was done";
    const pass_record_t* saved = nullptr;
    // Going up through the numbers leaves the last saved pass here, which is the one in the file.
    for (const auto& [number, pass] : told.multi->byPass)
      if (pass.saved) saved = &pass;
    if (!saved) return;
    for (const auto& [number, pass] : told.multi->byPass)
      EXPECT_LE(saved->failed, pass.failed + pass.errors)
          << "a conflict costs one connection, in pass " << number;
    EXPECT_GE(saved->failed, board.missing);
    if (told.smoothing) return;  // it may find a way
    EXPECT_EQ(saved->failed, board.missing);
    // Those of tracks that were there before are not the job's.
    const bool hasNewConflicts = !std::ranges::includes(before.conflicts, board.conflicts);
    // Both sets are sorted, as std::ranges::includes requires. A conflict that was there before
    // and still is does not count as new; without errors in the saved pass there may be none
    // beyond those.
    EXPECT_TRUE(saved->errors > 0 ? !board.conflicts.empty() : !hasNewConflicts);
    expectSame(*saved, board);
  }

  void runChain(unsigned seed) {
    std::mt19937 random(testSeed(seed));
    const std::string text = random_board_t(random).text();
    SCOPED_TRACE("chain " + std::to_string(seed) + " on\n" + text);
    scratch_.write("board.rif", text + " .eof\n");
    const char* const jobs[] = {"F 5", "F 10", "M 5 2 0", "M 10 3 0", "M 10 4 1", "S 1", "C", "W"};
    board_figures_t board = figures();
    std::string story;
    // A chain ends at its first failure, since the jobs after it would start from a board that is
    // already wrong.
    for (int step = 0; step < 4 && !HasFailure(); ++step) {
      const std::string job = jobs[random() % std::size(jobs)];
      story += " " + job + ",";
      SCOPED_TRACE("after" + story);
      const rcf_status_t told = run(job);
      // The pairs below compare the missing connections first and the open ones only on a tie:
      // from (2, 5) to (1, 9) is allowed, to (2, 6) is not.
      const board_figures_t now = figures();
      // Where pins are joined, tracks may be left behind on which the way in conflict ended.
      EXPECT_LE(std::pair(now.missing, now.open), std::pair(board.missing, board.open))
          << "connections are lost";
      compare(told, board, now);
      board = now;
    }
  }

 private:
  // Initialised before the constructor's body changes the options of the whole process, so the
  // destructor can put the former ones back.
  const program_options_t formerOptions_ = programOptions();
  const scratch_directory_t scratch_;
};

TEST_F(RandomJobs, TellWhatTheyLeave) {
  const char* wanted = std::getenv("KAVIT_TEST_SESSIONS");
  const int chains = wanted ? std::atoi(wanted) : 10;
  for (int i = 0; i < chains && !HasFailure(); ++i) runChain(static_cast<unsigned>(i));
}

}  // namespace
}  // namespace kavit
