/*
 * Checks how the program ends: how failures become a text and an exit status, which clean-up steps
 * run and in what order, and how signals crash, quit or stop it. User interface, options and
 * signal state are shared by the whole process, so tests install them for a scope or put them
 * back. Those that raise signals run in a child process, and report through its exit status or a
 * file.
 */
#include "runtime/failures/failure.h"

#include <csignal>
#include <cstdlib>
#include <gtest/gtest.h>
#include <new>
#include <stdexcept>

#include "runtime/failures/exit_cleanup.h"
#include "runtime/failures/signals.h"
#include "runtime/program/program_options.h"
#include "runtime/program/user_interface.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

struct recorder_t : user_interface_t {
  void showFailure(std::string_view text) override { failures += std::string(text) + "\n"; }
  std::string failures;
};

// reportFailure() is called inside the handler, where the exception is still the current one. -1
// means that nothing was thrown.
template <typename action_t>
int statusOf(action_t action) {
  try {
    action();
  } catch (...) {
    return reportFailure();
  }
  return -1;
}

TEST(Failure, CodesHaveTheirTextsUnderEachErrorBase) {
  // Two codes may share a text, as 903 and 909 do, and a code without one gives an empty text.
  const std::pair<int, std::string_view> cases[] = {
      {903, "ERROR_OPENING_FILE"},
      {906, "ERROR_WRITING_FILE"},
      {909, "ERROR_OPENING_FILE"},
      {902, "ERROR_READING_FILE"},
      {913, ""},
      {106, "NO_LANGUANGE_CATALOG"},
  };
  for (const auto& [code, text] : cases) EXPECT_EQ(errorCodeText(code), text) << code;
}

TEST(Failure, BatchRunsRecordTheTextOfTheCodeAndEveryFailureHasAStatus) {
  recorder_t recorder;
  const user_interface_scope_t scope(recorder);
  program_options_t batch;
  batch.batch = true;
  setProgramOptions(batch);
  EXPECT_EQ(statusOf([] { fatalError(903, "board.rif"); }), 1);
  EXPECT_EQ(statusOf([] { throw std::bad_alloc(); }), 1);
  EXPECT_EQ(statusOf([] { throw std::runtime_error("odd"); }), 1);
  EXPECT_EQ(statusOf([] { require(1 > 2); }), 1);
  // A quiet exit has status 0 and leaves no line among the failures below.
  EXPECT_EQ(statusOf([] { fatalError(QUIET_EXIT); }), 0);
  setProgramOptions({});
  // The first failure gives two lines, its own text and that of its code. The last two lines come
  // from the runtime_error and from require().
  EXPECT_EQ(recorder.failures,
            "board.rif\nERROR_OPENING_FILE\nVIRTUAL_MEMORY_EXHAUSTED\n*** Program failure ***\n*** Program "
            "failure ***\n");
}

TEST(Failure, ProgramFailureNamesItsSource) {
  try {
    failAt("src/router/node_store.cpp", 12);
  } catch (const failure_t& failure) {
    // Folder and extension are dropped from the name.
    EXPECT_EQ(failure.text(), "File: node_store\nLine: 12");
  }
}

// The kind of a step decides its turn: close_job runs before tell_others, though it was added
// later. A step that throws does not hold up those after it.
TEST(ExitCleanup, RunsEveryStepOnceInOrderWhateverFails) {
  std::string ran;
  const clean_up_step_t tell(clean_up_t::tell_others, [&] { ran += "tell "; });
  const clean_up_step_t lock(clean_up_t::close_job, [&] {
    ran += "lock ";
    throw std::runtime_error("no lock");
  });
  const clean_up_step_t save(clean_up_t::save_changes, [&] { ran += "save "; });
  {
    // Leaves its scope before the clean-up, and so must not run.
    const clean_up_step_t gone(clean_up_t::close_job, [&] { ran += "gone "; });
  }
  exitCleanup();
  EXPECT_EQ(ran, "lock tell ");  // there was nothing to save
  enableDeltaSave();
  // Only the save is added to the text, since the other steps have had their one run.
  exitCleanup();
  disableDeltaSave();
  EXPECT_EQ(ran, "lock tell save ");
}

// Unlike the steps at exit, these run at each call. The failure is thrown only after the second
// step had its turn, so two calls count two.
TEST(ExitCleanup, DesignCloseStepsAllRunEachTimeAndReportTheFirstFailure) {
  int closed = 0;
  const clean_up_step_t first(clean_up_t::design_closes, [] { fatalError(906); });
  const clean_up_step_t second(clean_up_t::design_closes, [&] { ++closed; });
  EXPECT_THROW(runCleanUpSteps(clean_up_t::design_closes), failure_t);
  EXPECT_THROW(runCleanUpSteps(clean_up_t::design_closes), failure_t);
  EXPECT_EQ(closed, 2);
}

TEST(Signals, ACrashStillRunsTheStepsThatCanRun) {
  // Made in the parent, which reads there what the child has written before its end.
  const scratch_directory_t scratch;
  const auto crash = [&] {
    installSignalHandlers();
    // Raises a second signal while the first is being handled; the step after it has to run all
    // the same.
    const clean_up_step_t broken(clean_up_t::close_job, [] { std::abort(); });
    const clean_up_step_t sound(clean_up_t::close_job, [&] { scratch.write("saved", "all"); });
    std::raise(SIGSEGV);
  };
  EXPECT_EXIT(crash(), testing::ExitedWithCode(1), "");
  EXPECT_EQ(scratch.read("saved"), "all");
}

TEST(Signals, TheSecondQuitEndsTheProgram) {
  const auto quitTwice = [] {
    std::signal(SIGQUIT, SIG_DFL);  // a test run in the background has it ignored
    installSignalHandlers();
    std::raise(SIGQUIT);
    // The statuses tell where it went wrong: 2 if the first quit left no request, 3 if the second
    // did not end the program.
    if (!stopRequested()) std::_Exit(2);
    std::raise(SIGQUIT);
    std::_Exit(3);
  };
  EXPECT_EXIT(quitTwice(), testing::ExitedWithCode(1), "");
}

void stopOperations() {
  struct asking_t : user_interface_t {
    // Refuses the first time and agrees from the second on.
    bool confirmStop() override { return ++asked != 1; }
    int asked = 0;
  } user;
  const user_interface_scope_t scope(user);
  installSignalHandlers();
  {
    const operation_scope_t outer("route");
    EXPECT_FALSE(checkInterrupt());
    std::raise(SIGTERM);
    EXPECT_FALSE(checkInterrupt());  // the user wants to go on
    std::raise(SIGTERM);
    {
      const operation_scope_t inner("tidy");
      // The request has been confirmed in here and holds on after the inner operation ends,
      // without another question.
      EXPECT_TRUE(checkInterrupt());
    }
    EXPECT_TRUE(checkInterrupt());
  }
  EXPECT_FALSE(checkInterrupt());
  EXPECT_EQ(user.asked, 2);

  program_options_t batch;
  batch.batch = true;
  setProgramOptions(batch);
  { const operation_scope_t job("route"); }
  // In a batch run the same request outlives the outermost operation, with no new signal.
  EXPECT_TRUE(checkInterrupt());
}

TEST(Signals, AStopEndsWithTheOutermostOperationButNeverInABatchRun) {
  // A process of its own, since a stop request stays.
  const auto run = [] {
    stopOperations();
    // Failed expectations in the child are not seen by the parent, so they are passed on as its
    // exit status.
    std::_Exit(testing::Test::HasFailure());
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace kavit
