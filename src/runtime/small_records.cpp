#include "runtime/small_records.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "runtime/log.h"

namespace kavit {

// --- One pool ---------------------------------------------------------------------------------------------

// A block starts with the link to the block before it; the elements follow.
bool record_pool_t::addBlock() {
  auto* block = static_cast<char*>(std::malloc(blockSize_));
  if (!block) return false;
  blocks_ = new (block) link_t{blocks_};
  ++blockCount_;
  hadBlocks_ = true;
  size_t count = (blockSize_ - sizeof(link_t)) / elementSize_;
  for (size_t i = count; i-- > 0;) free_ = new (block + sizeof(link_t) + i * elementSize_) link_t{free_};
  unused_ += static_cast<int64_t>(count);
  return true;
}

void* record_pool_t::take() {
  if constexpr (RECORDS_FROM_HEAP) {
    void* element = std::malloc(elementSize_);
    if (element) ++inUse_;
    return element;
  }
  if (!free_ && !addBlock()) return nullptr;
  link_t* element = free_;
  free_ = element->next;
  --unused_;
  ++inUse_;
  return element;
}

void record_pool_t::giveBack(void* element) {
  if (!element) return;
  --inUse_;
  if constexpr (RECORDS_FROM_HEAP) {
    std::free(element);
    return;
  }
  free_ = new (element) link_t{free_};
  ++unused_;
}

void record_pool_t::releaseBlocks() {
  while (blocks_) {
    link_t* next = blocks_->next;
    std::free(blocks_);
    blocks_ = next;
  }
  free_ = nullptr;
  blockCount_ = inUse_ = unused_ = 0;
}

namespace {

struct usage_t {
  int64_t grabbed, used, free, waste;
};

usage_t usageOf(const record_pool_t& pool) {
  usage_t usage{pool.blockCount() * pool.blockSize(), pool.inUse() * pool.elementSize(),
                pool.unused() * pool.elementSize(), 0};
  usage.waste = usage.grabbed - usage.free - usage.used;
  return usage;
}

}  // namespace

void record_pool_t::report(std::FILE* stream) const {
  logFprintf(stream, "ssize = %ld numu = %ld numf = %ld bsize = %ld numb = %ld\n", elementSize(), inUse_,
             unused_, blockSize(), blockCount_);
  usage_t usage = usageOf(*this);
  logFprintf(stream, "grabbed = %ld used = %ld free = %ld waste = %ld\n", usage.grabbed, usage.used,
             usage.free, usage.waste);
}

// --- The allocator ----------------------------------------------------------------------------------------

namespace {

// The header before each block that is handed out: its class, or the requested size of a heap block as
// -(size + 8). Both kinds lie at 8 before a multiple of 16, so that every record is aligned as from new.
using header_t = int64_t;
constexpr size_t HEAP_OFFSET = 16;

// Class 0 is listed in the reports but never used.
constinit std::array<record_pool_t, EMA_CLASSES + 1> buckets = [] {
  std::array<record_pool_t, EMA_CLASSES + 1> pools;
  for (size_t k = 0; k <= EMA_CLASSES; ++k) pools[k] = record_pool_t(16 * k, EMA_BLOCK_SIZE);
  return pools;
}();

constinit ema_no_room_fn noRoom = nullptr;
constinit bool retrying = false;

header_t& headerOf(void* block) {
  return static_cast<header_t*>(block)[-1];
}
header_t headerOf(const void* block) {
  return static_cast<const header_t*>(block)[-1];
}

size_t classOf(size_t size) {
  return (size + EMA_OVERHEAD + 15) / 16;
}

void* withHeader(void* start, header_t header) {
  *static_cast<header_t*>(start) = header;
  return static_cast<header_t*>(start) + 1;
}

void* fromHeap(size_t size) {
  if (size > PTRDIFF_MAX - HEAP_OFFSET) return nullptr;
  auto* start = static_cast<char*>(std::malloc(size + HEAP_OFFSET));
  if (!start) return nullptr;
  return withHeader(start + HEAP_OFFSET - sizeof(header_t), -static_cast<header_t>(size + EMA_OVERHEAD));
}

void* tryMalloc(size_t size) {
  if (!RECORDS_FROM_HEAP && size <= 16 * EMA_CLASSES - EMA_OVERHEAD) {
    size_t sizeClass = classOf(size);
    if (void* element = buckets[sizeClass].take())
      return withHeader(element, static_cast<header_t>(sizeClass));
  }
  return fromHeap(size);
}

}  // namespace

void* emaMalloc(size_t size) {
  void* block = tryMalloc(size);
  if (block || !noRoom || retrying) return block;
  noRoom();
  // What the callback freed may be enough. It is not called again for this request.
  retrying = true;
  block = tryMalloc(size);
  retrying = false;
  return block;
}

void* emaCalloc(size_t count, size_t size) {
  size_t total;
  if (__builtin_mul_overflow(count, size, &total)) total = SIZE_MAX;
  void* block = emaMalloc(total);
  return block ? std::memset(block, 0, total) : nullptr;
}

void emaFree(void* block) {
  if (!block) return;
  header_t header = headerOf(block);
  if (header < 0)
    std::free(static_cast<char*>(block) - HEAP_OFFSET);
  else
    buckets[static_cast<size_t>(header)].giveBack(&headerOf(block));
}

size_t emaSize(const void* block) {
  if (!block) return 0;
  header_t header = headerOf(block);
  return static_cast<size_t>(header < 0 ? -header : 16 * header) - EMA_OVERHEAD;
}

void* emaMove(void* block, size_t size) {
  void* moved = emaMalloc(size);
  if (!moved || !block) return moved;
  std::memcpy(moved, block, std::min(emaSize(block), size));
  emaFree(block);
  return moved;
}

void* emaRealloc(void* block, size_t size) {
  if (!block) return nullptr;
  header_t header = headerOf(block);
  if (header > 0 && size <= emaSize(block) && classOf(size) == static_cast<size_t>(header)) return block;
  return emaMove(block, size);
}

ema_no_room_fn emaSetNoRoomCallback(ema_no_room_fn callback) {
  return std::exchange(noRoom, callback);
}

void* small_record_t::operator new(size_t size) {
  if (void* record = emaMalloc(size)) [[likely]]
    return record;
  throw std::bad_alloc();
}

// --- Reports ----------------------------------------------------------------------------------------------

void emaBucketReport(std::FILE* stream, int sizeClass) {
  if (sizeClass < 0 || sizeClass > EMA_CLASSES) return;
  logFprintf(stream, "\nDetails of bucket %2d\n", sizeClass);
  logFprintf(stream, "--------------------\n");
  buckets[static_cast<size_t>(sizeClass)].report(stream);
}

void emaReport(std::FILE* stream) {
  logFprintf(stream, "\nEfficient Memory Allocator (EMA) details\n");
  logFprintf(stream, "========================================\n");
  for (int k = 0; k <= EMA_CLASSES; ++k) emaBucketReport(stream, k);
  logFprintf(stream, "\nEnd of Space Details\n");
  logFprintf(stream, "====================\n");
}

void emaFreeSpaceReport(std::FILE* stream) {
  logFprintf(stream, "\n\nFree space distribution (EMA)\n");
  logFprintf(stream, "=============================\n");
  int64_t free = 0;
  for (size_t k = 0; k < buckets.size(); ++k) {
    usage_t usage = usageOf(buckets[k]);
    logFprintf(stream, "No : %-2d Size = %-3ld grabbed = %-8ld used = %-8ld free = %-8ld waste = %ld\n",
               static_cast<int>(k), buckets[k].elementSize(), usage.grabbed, usage.used, usage.free,
               usage.waste);
    free += usage.free;
  }
  logFprintf(stream, "\nTotal free space in buckets = %ld bytes\n", free);
}

void spaceReport(std::string_view title, std::FILE* stream) {
  int64_t grabbed = 0, free = 0;
  for (const record_pool_t& bucket : buckets) {
    grabbed += usageOf(bucket).grabbed;
    free += usageOf(bucket).free;
  }
  logFprintf(stream, "%.*s\n", static_cast<int>(title.size()), title.data());
  logFprintf(stream, "Dynamic space grabbed = %ld bytes\n", grabbed);
  logFprintf(stream, "Unused dynamic space  = %ld bytes\n", free);
  emaFreeSpaceReport(stream);
  logFprintf(stream, "Space count           = %d\n", 0);
}

void emaFlush(std::FILE* stream) {
  for (int k = 0; k <= EMA_CLASSES; ++k) {
    record_pool_t& bucket = buckets[static_cast<size_t>(k)];
    if (bucket.inUse() > 0) {
      logFprintf(stream, "\nemaMalloc: Bucket %d flushed with space still allocated\n", k);
      emaBucketReport(stream, k);
    }
    bucket.releaseBlocks();
  }
}

}  // namespace kavit
