/*
 * Frees and counts blocks with validation on, and holds the words that two memory reports write to
 * stdout against the text expected.
 */
#include "runtime/memory/tracked_space.h"

#include <gtest/gtest.h>

#include "runtime/memory/memory_reports.h"
#include "support/look_for.h"

namespace kavit {
namespace {

TEST(TrackedSpace, RefusesASecondFreeAndListsWhatIsLeft) {
  SPCSETCALLBACK(grc000_noroom);
  spcSetValidation(true);
  // The count is not tied to this test, so it starts from 0 here: three blocks, one free that
  // works and one that is refused leave 2.
  spcSetCount(0);
  void* blocks[3];
  for (void*& block : blocks) block = spcGetChecked(20);
  testing::internal::CaptureStdout();
  spcFreeChecked(blocks[0]);
  spcFreeChecked(blocks[0]);
  spcReport(stdout, false);
  const std::string told = testing::internal::GetCapturedStdout();
  EXPECT_TRUE(holds(told, "Freeing unused space"));
  EXPECT_TRUE(holds(told, "** IN USE **\nNumber of outstanding allocations : 2\n"));
  EXPECT_EQ(spcGetCount(), 2);

  spcSetValidation(false);
  FRESPC(blocks[1]);
  FRESPC(blocks[2]);
  SPCSETCALLBACK(nullptr);
}

TEST(MemoryReports, TellWhatAPoolHolds) {
  if (RECORDS_FROM_HEAP) GTEST_SKIP() << "no blocks are cut in this build";
  record_pool_t pool(24);
  pool.take();
  testing::internal::CaptureStdout();
  obbtPoolReport(stdout, pool);
  // The numbers hang together: used is 1 * 24, free is 83 * 24 = 1992, and 2048 - 24 - 1992 leaves
  // 32 as waste.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "ssize = 24 numu = 1 numf = 83 bsize = 2040 numb = 1\n"
            "grabbed = 2048 used = 24 free = 1992 waste = 32\n");
  pool.releaseBlocks();
}

}  // namespace
}  // namespace kavit
