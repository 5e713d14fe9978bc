/*
 * Checks an allocator that rounds small requests up to size classes and serves them from pools of
 * equal elements, with larger ones given their exact size. When RECORDS_FROM_HEAP is set, sizes
 * are exact throughout and the pool test is skipped. The tests fill the memory they get, so that
 * overlapping blocks or damaged bookkeeping would show.
 */
#include "runtime/memory/small_records.h"

#include <cstring>
#include <gtest/gtest.h>
#include <memory>
#include <vector>

namespace kavit {
namespace {

TEST(SmallRecords, SizesFollowTheClasses) {
  struct {
    size_t request, usable;
  } cases[] = {{0, 8}, {8, 8}, {9, 24}, {24, 24}, {25, 40}, {120, 120}, {121, 121}, {5000, 5000}};
  for (auto [request, usable] : cases) {
    void* block = emaMalloc(request);
    EXPECT_EQ(emaSize(block), RECORDS_FROM_HEAP ? request : usable);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
    std::memset(block, 0xAA, request);
    emaFree(block);
  }
  emaFree(nullptr);
  EXPECT_EQ(emaSize(nullptr), 0u);
}

TEST(SmallRecords, ReallocKeepsTheContent) {
  auto* text = static_cast<char*>(emaMalloc(20));
  std::strcpy(text, "nineteen characters");
  // 20 and 24 bytes share a class, so the block stays where it is. The sizes below leave the small
  // classes and come back; 20 still holds the 19 letters and their end.
  auto* same = static_cast<char*>(emaRealloc(text, 24));
  EXPECT_EQ(same == text, !RECORDS_FROM_HEAP);
  for (size_t size : {25, 300, 20}) {
    same = static_cast<char*>(emaRealloc(same, size));
    EXPECT_STREQ(same, "nineteen characters");
  }
  emaFree(same);
  EXPECT_EQ(emaRealloc(nullptr, 10), nullptr);
}

TEST(SmallRecords, ExhaustionAsksOnceForRoom) {
  static int calls = 0;
  ema_no_room_fn previous = emaSetNoRoomCallback([] { ++calls; });
  // So close to the largest size, adding anything for bookkeeping would wrap round to a tiny
  // block.
  EXPECT_EQ(emaMalloc(SIZE_MAX - 4), nullptr);
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(emaCalloc(SIZE_MAX / 2, 4), nullptr);  // the product does not fit
  EXPECT_EQ(calls, 2);
  emaSetNoRoomCallback(previous);
}

TEST(SmallRecords, PoolCutsBlocksAndReusesElements) {
  if (RECORDS_FROM_HEAP) GTEST_SKIP() << "records come from the heap";
  // Elements of 16 bytes: 127 take 2032, and one more would need 2048, which a block does not have
  // free. For 128 bytes, 15 take 1920.
  const int perBlock[] = {127, 63, 42, 31, 25, 21, 18, 15};
  for (size_t k = 1; k <= 8; ++k) {
    record_pool_t pool(16 * k, EMA_BLOCK_SIZE);
    EXPECT_EQ(pool.blockSize(), 0);
    std::vector<void*> elements;
    for (int i = 0; i < perBlock[k - 1]; ++i) {
      elements.push_back(pool.take());
      std::memset(elements.back(), 0xAA, 16 * k);
    }
    EXPECT_EQ(pool.blockCount(), 1);
    EXPECT_EQ(pool.unused(), 0);
    // An element given back is the next one handed out. The pool is then full again, so one more
    // take has to start a second block.
    pool.giveBack(elements[3]);
    EXPECT_EQ(pool.take(), elements[3]);
    pool.take();
    EXPECT_EQ(pool.blockCount(), 2);
    EXPECT_EQ(pool.inUse(), perBlock[k - 1] + 1);
    pool.releaseBlocks();
  }
}

TEST(SmallRecords, RecordTypesLiveInTheirClass) {
  struct record_t : small_record_t {
    int64_t words[4];
  };
  static_assert(sizeof(record_t) == 32);
  auto record = std::make_unique<record_t>();
  EXPECT_EQ(emaSize(record.get()), RECORDS_FROM_HEAP ? 32u : 40u);
}

}  // namespace
}  // namespace kavit
