// Memory for small records that exist by the hundred thousand: items, contacts, search nodes, list cells.
// A record type derives from small_record_t and is then made with new and ended with delete as usual.
// Sanitizer builds take each record from the ordinary heap, where use after free shows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace kavit {

#ifdef KAVIT_SANITIZED
constexpr bool RECORDS_FROM_HEAP = true;
#else
constexpr bool RECORDS_FROM_HEAP = false;
#endif

constexpr int EMA_CLASSES = 8;           // class k holds elements of 16 k bytes
constexpr size_t EMA_OVERHEAD = 8;       // header bytes of each allocation
constexpr size_t EMA_BLOCK_SIZE = 2048;  // from which the elements of a class are cut
constexpr size_t EMA_BLOCK_PAYLOAD = EMA_BLOCK_SIZE - 8;

// Elements of one size, cut from blocks and kept on a free list. Blocks go back to the heap only all at once.
class record_pool_t {
 public:
  constexpr record_pool_t() = default;
  constexpr explicit record_pool_t(size_t elementSize, size_t blockSize = EMA_BLOCK_PAYLOAD)
      : elementSize_(elementSize), blockSize_(blockSize) {}

  void* take();  // null when the heap is exhausted
  void giveBack(void* element);
  void releaseBlocks();

  int64_t elementSize() const { return static_cast<int64_t>(elementSize_); }
  int64_t blockSize() const { return hadBlocks_ ? static_cast<int64_t>(blockSize_) : 0; }
  int64_t blockCount() const { return blockCount_; }
  int64_t inUse() const { return inUse_; }
  int64_t unused() const { return unused_; }

 private:
  struct link_t {
    link_t* next;
  };
  bool addBlock();

  size_t elementSize_ = 0;
  size_t blockSize_ = 0;
  int64_t blockCount_ = 0;
  int64_t inUse_ = 0;
  int64_t unused_ = 0;
  link_t* free_ = nullptr;
  link_t* blocks_ = nullptr;
  bool hadBlocks_ = false;
};

// Up to 120 bytes come from the pool of their class, more from the heap. Null only when memory is exhausted
// and the no-room callback did not help.
void* emaMalloc(size_t size);
void* emaCalloc(size_t count, size_t size);
void emaFree(void* block);
// The block itself while the new size falls into its class, else a moved copy. When there is no room the
// result is null and the old block stays valid. A null block gives null.
void* emaRealloc(void* block, size_t size);
void* emaMove(void* block, size_t size);
size_t emaSize(const void* block);  // the usable bytes

// The pool of each class. That of class 0 is never used.
std::span<record_pool_t> emaBuckets();

using ema_no_room_fn = void (*)();
// Called once when memory is exhausted, before one more try. Returns the previous callback.
ema_no_room_fn emaSetNoRoomCallback(ema_no_room_fn callback);

// Base of records that live in this memory. It has no virtual functions and adds no bytes.
class small_record_t {
 public:
  static void* operator new(size_t size);
  static void* operator new(size_t, void* place) { return place; }
  static void operator delete(void* record) { emaFree(record); }

 protected:
  ~small_record_t() = default;
};

}  // namespace kavit
