/*
 * Turns the counters of the small-record pools into byte figures and prints them to the caller's
 * stream. useOf derives the figures of one pool, printPool writes them out, and the public reports
 * differ in which pools they go through and what they add up. The pools are only read, except by
 * emaFlush, which empties them after reporting those still in use.
 */
#include "runtime/memory/memory_reports.h"

#include "runtime/program/log.h"

namespace kavit {

namespace {

// In bytes.
struct pool_use_t {
  long grabbed, used, free, waste;
};

// Waste is what neither used nor free elements cover: the link at the start of each block and a
// tail too short for an element. A block of 2048 bytes holds 42 elements of 48, which is 2016
// bytes, so 32 are waste.
pool_use_t useOf(const record_pool_t& pool, size_t blockOverhead = 0) {
  const long grabbed = pool.blockCount() * (pool.blockSize() + static_cast<long>(blockOverhead));
  const long used = pool.inUse() * pool.elementSize(), free = pool.unused() * pool.elementSize();
  return {grabbed, used, free, grabbed - used - free};
}

long sumOverClasses(long pool_use_t::*figure) {
  long sum = 0;
  for (const record_pool_t& pool : emaBuckets()) sum += useOf(pool).*figure;
  return sum;
}

void printPool(std::FILE* stream, const record_pool_t& pool, const pool_use_t& use) {
  logFprintf(stream, "ssize = %ld numu = %ld numf = %ld bsize = %ld numb = %ld\n", pool.elementSize(),
             pool.inUse(), pool.unused(), pool.blockSize(), pool.blockCount());
  logFprintf(stream, "grabbed = %ld used = %ld free = %ld waste = %ld\n", use.grabbed, use.used, use.free,
             use.waste);
}

}  // namespace

void emaBucketReport(std::FILE* stream, int sizeClass) {
  // The upper bound is inclusive, since class 0 has a pool besides classes 1 to EMA_CLASSES.
  if (sizeClass < 0 || sizeClass > EMA_CLASSES) return;
  logFprintf(stream, "\nDetails of bucket %2d\n--------------------\n", sizeClass);
  printPool(stream, emaBuckets()[sizeClass], useOf(emaBuckets()[sizeClass]));
}

void emaReport(std::FILE* stream) {
  logFprintf(stream,
             "\nEfficient Memory Allocator (EMA) details\n========================================\n");
  for (int sizeClass = 0; sizeClass <= EMA_CLASSES; ++sizeClass) emaBucketReport(stream, sizeClass);
  logFprintf(stream, "\nEnd of Space Details\n====================\n");
}

void emaFreeSpaceReport(std::FILE* stream) {
  logFprintf(stream, "\n\nFree space distribution (EMA)\n=============================\n");
  for (int sizeClass = 0; const record_pool_t& pool : emaBuckets()) {
    const pool_use_t use = useOf(pool);
    logFprintf(stream, "No : %-2d Size = %-3ld grabbed = %-8ld used = %-8ld free = %-8ld waste = %ld\n",
               sizeClass++, pool.elementSize(), use.grabbed, use.used, use.free, use.waste);
  }
  logFprintf(stream, "\nTotal free space in buckets = %ld bytes\n", sumOverClasses(&pool_use_t::free));
}

void spaceReport(const std::string& title, std::FILE* stream) {
  logFprintf(stream, "%s\nDynamic space grabbed = %ld bytes\nUnused dynamic space  = %ld bytes\n",
             title.c_str(), sumOverClasses(&pool_use_t::grabbed), sumOverClasses(&pool_use_t::free));
  emaFreeSpaceReport(stream);
  logFprintf(stream, "Space count           = 0\n");
}

void obbtPoolReport(std::FILE* stream, const record_pool_t& pool) {
  // The overhead counts once per block, so a pool with the default payload of 2040 bytes shows
  // 2048 grabbed for each.
  printPool(stream, pool, useOf(pool, EMA_OVERHEAD));
}

void emaFlush(std::FILE* stream) {
  for (int sizeClass = 0; sizeClass <= EMA_CLASSES; ++sizeClass) {
    record_pool_t& pool = emaBuckets()[sizeClass];
    // The report has to come before releaseBlocks, which sets the counts to 0. Records still in
    // use lose their memory there.
    if (pool.inUse() > 0) {
      logFprintf(stream, "\nemaMalloc: Bucket %d flushed with space still allocated\n", sizeClass);
      emaBucketReport(stream, sizeClass);
    }
    pool.releaseBlocks();
  }
}

}  // namespace kavit
