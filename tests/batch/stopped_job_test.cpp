#include <gtest/gtest.h>

#include "batch/batch_job.h"
#include "batch/status_record.h"
#include "design/design_texts.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/program/program_options.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

// Stops the job while it routes its first net.
struct impatient_user_t : user_interface_t {
  void setOperationName(std::string_view) override { askToStop(); }
};

// A track of A ends on a pin of B.
TEST(StoppedJob, TellsWhatIsStillOpen) {
  const scratch_directory_t scratch;
  scratch.write("job.rcf", R"(.rcf 2 .job M 10 3 0 .lay 0 .sig "*" .eof)");
  scratch.write("in.rif",
                changed(TWO_NETS, ".eof", R"(.rou "A" 1 25400 U 1270000 635000 1270000 1905000 .eof)"));
  // A process of its own, since a stop request stays.
  const auto run = [&] {
    setProgramOptions({.batch = true});
    impatient_user_t user;
    const user_interface_scope_t scope(user);
    try {
      runBatchJob({scratch.file("job.rcf"), scratch.file("in.rif"), scratch.file("out.rif"),
                   scratch.file("run.sta")});
    } catch (const failure_t&) {
      std::_Exit(0);
    }
    std::_Exit(1);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
  const rcf_status_t told = readStatusFile(scratch.file("run.sta"), false, 0);
  ASSERT_TRUE(told.multi && told.multi->byPass.contains(1));
  EXPECT_EQ(told.multi->byPass.at(1).failed, 2);
}

}  // namespace
}  // namespace kavit
