/*
 * Hands out small blocks from pools of equal-sized elements and larger ones from malloc, behind
 * one interface. A header of 8 bytes before each block tells emaFree, emaSize and emaRealloc where
 * it came from, so callers need not remember a size. When an attempt fails, emaMalloc runs the
 * no-room callback, if one is set, and tries again. The pools and the callback are shared by all
 * callers and not locked.
 */
#include "runtime/memory/small_records.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

namespace kavit {

// --- One pool ---------------------------------------------------------------------------------------------

// A block starts with the link to the block before it; the elements follow.
bool record_pool_t::addBlock() {
  auto* block = static_cast<char*>(std::malloc(blockSize_));
  if (!block) return false;
  blocks_ = new (block) link_t{blocks_};
  ++blockCount_;
  hadBlocks_ = true;
  // With 8 bytes for the link, a block of 2048 holds 63 elements of 32 and leaves 24 bytes over. A
  // pool with element size 0 must never get here, as this divides by it.
  size_t count = (blockSize_ - sizeof(link_t)) / elementSize_;
  // Going from the back puts the lowest address at the head of the free list, so a new block is
  // handed out in ascending order. The link lies in the element itself, which needs room for a
  // pointer.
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
  // The link overwrites the first bytes of the element, so callers must read what they still need
  // beforehand.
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
  // hadBlocks_ stays set, so blockSize still answers after a release.
  blockCount_ = inUse_ = unused_ = 0;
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

// Rounds up with the header included: 0 to 8 bytes give class 1, 9 give class 2 and 120 give class
// 8.
size_t classOf(size_t size) {
  return (size + EMA_OVERHEAD + 15) / 16;
}

void* withHeader(void* start, header_t header) {
  *static_cast<header_t*>(start) = header;
  return static_cast<header_t*>(start) + 1;
}

void* fromHeap(size_t size) {
  // Keeps the sum below from wrapping and the header within its signed range.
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
  // Also reached when a pool cannot grow, so a small block may carry a heap header.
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
  // An overflowing product becomes a size that fromHeap refuses, so the result is null and not a
  // block that is too short.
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
  // A request for 100 bytes falls into class 7 and has 104 usable; a heap block has exactly what
  // was requested.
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
  // Shrinking can move a block too: 100 bytes to 50 goes from class 7 to 4. The comparison with
  // emaSize also keeps out huge sizes, for which classOf would wrap round to a small class.
  if (header > 0 && size <= emaSize(block) && classOf(size) == static_cast<size_t>(header)) return block;
  return emaMove(block, size);
}

std::span<record_pool_t> emaBuckets() {
  return buckets;
}

ema_no_room_fn emaSetNoRoomCallback(ema_no_room_fn callback) {
  return std::exchange(noRoom, callback);
}

void* small_record_t::operator new(size_t size) {
  if (void* record = emaMalloc(size)) [[likely]]
    return record;
  throw std::bad_alloc();
}

}  // namespace kavit
