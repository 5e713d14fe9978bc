/*
 * Hands out memory from large chunks, in units of 16 bytes. The bookkeeping is not in the chunks
 * but in `blocks_`, a map ordered by address in which the blocks of a chunk follow each other
 * without holes and end in a gap. allocate searches from the rover, then from the start, and only
 * then grows. release merely marks a block free; neighbours are joined later, when firstFit passes
 * them.
 */
#include "device/drawing/private_pool.h"

#include <bit>
#include <cstdint>
#include <cstring>
#include <new>

#include "device/viewports/driver_errors.h"
#include "device/viewports/streams.h"
#include "runtime/failures/failure.h"

namespace kavit {

namespace {

constexpr size_t LARGEST_REQUEST = INT32_MAX;
constexpr size_t GROWTH_UNITS = 4096;
constexpr size_t HEAP_OVERHEAD_UNITS = 2;  // with them a chunk is a power of two
constexpr int ASSERTION_BOTCHED = 18;

// Keeps the low 32 bits, so on a 64-bit platform the listing shows shortened addresses.
unsigned shown(const void* address) {
  return unsigned(reinterpret_cast<uintptr_t>(address));
}

}  // namespace

void* private_pool_t::allocate(size_t bytes) {
  if (bytes == 0) {
    ++emptyRequests_;
    return &nothing_;
  }
  if (bytes > LARGEST_REQUEST) return nullptr;
  // 100 bytes take 7 units, and one more in front makes 8.
  const size_t units = unitsFor(bytes);
  auto found = firstFit(blocks_.lower_bound(rover_), units);
  // The second pass starts at the lowest block and so can also join free blocks on both sides of
  // the rover, which the first pass cannot.
  if (found == blocks_.end()) found = firstFit(blocks_.begin(), units);
  if (found == blocks_.end()) found = grow(units);
  if (found == blocks_.end()) return nullptr;

  auto& [start, block] = *found;
  rover_ = start + units;
  if (block.units > units) {
    // Map insertion leaves references to other entries valid, so `block` may still be used. The
    // remainder must be entered before block.units is cut down below.
    blocks_[rover_] = {block.units - units, use_t::free};
    lastSplit_ = start + block.units;
  }
  block = {units, use_t::busy};
  return start + 1;
}

// Free neighbours are joined on the way. A gap stands between any two chunks, so they always touch.
private_pool_t::blocks_t::iterator private_pool_t::firstFit(blocks_t::iterator from, size_t units) {
  for (; from != blocks_.end(); ++from) {
    if (from->second.use != use_t::free) continue;
    // Needs no test for the end of the map: each chunk closes with a gap, which is never free and
    // stops the loop.
    for (auto next = std::next(from); next->second.use == use_t::free; next = blocks_.erase(next))
      from->second.units += next->second.units;
    if (from->second.units >= units) break;
  }
  return from;
}

private_pool_t::blocks_t::iterator private_pool_t::grow(size_t units) {
  // Always more than `units`, which leaves a unit for the gap. For 8 units this is 4096; with the
  // overhead 4098 is rounded up to 8192, and the chunk gets 8190 units, 8189 of them free.
  const size_t wanted = (units / GROWTH_UNITS + 1) * GROWTH_UNITS;
  try {
    // When the outer vector grows, the chunks are moved and keep their storage, so addresses
    // already handed out stay good.
    chunks_.emplace_back(std::bit_ceil(wanted + HEAP_OVERHEAD_UNITS) - HEAP_OVERHEAD_UNITS);
  } catch (const std::bad_alloc&) {
    return blocks_.end();
  }
  std::vector<unit_t>& chunk = chunks_.back();
  blocks_[&chunk.back()] = {1, use_t::gap};
  return blocks_.emplace(chunk.data(), block_t{chunk.size() - 1, use_t::free}).first;
}

private_pool_t::blocks_t::iterator private_pool_t::blockAt(void* address) {
  const auto found = address ? blocks_.find(static_cast<unit_t*>(address) - 1) : blocks_.end();
  // Null ends up here as well. A free block passes, because reallocate accepts one; release makes
  // its own test. The handler must not return, as the callers use the result at once.
  if (found == blocks_.end() || found->second.use == use_t::gap) botch_("p");
  return found;
}

void private_pool_t::release(void* address) {
  if (address == &nothing_) return;
  auto& [start, block] = *blockAt(address);
  if (block.use != use_t::busy) botch_("p");
  block.use = use_t::free;
  rover_ = start;
}

void* private_pool_t::reallocate(void* address, size_t bytes) {
  if (address == &nothing_) return allocate(bytes);
  block_t& block = blockAt(address)->second;
  // Brings a released block back to life. It also keeps allocate from handing out or joining the
  // block before its contents are copied.
  block.use = use_t::busy;
  const size_t room = (block.units - 1) * sizeof(unit_t);
  if (bytes != 0 && bytes <= room) return address;
  void* const moved = allocate(bytes);
  if (!moved) return nullptr;
  // Here `bytes` is larger than `room`, so the old contents fit. For 0 bytes `moved` is the shared
  // empty address, and nothing may be written there.
  if (bytes != 0) std::memcpy(moved, address, room);
  release(address);
  return moved;
}

void private_pool_t::reset() {
  // Every address from the chunks becomes invalid; the one for empty requests stays good, and
  // their count goes on.
  blocks_.clear();
  chunks_.clear();
  rover_ = lastSplit_ = nullptr;
}

void private_pool_t::dump(view_id stream) const {
  const unit_t* const first = blocks_.empty() ? nullptr : blocks_.begin()->first;
  const unit_t* const top = blocks_.empty() ? nullptr : blocks_.rbegin()->first;
  const char* const name = prefix_.c_str();
  vfprintf(stream, "%sallocs 0x%x %salloct 0x%x %sallocp 0x%x %sallocx 0x%x\n\r", name, shown(first), name,
           shown(top), name, shown(rover_), name, shown(lastSplit_));

  constexpr const char* USES[] = {"free", "busy", "gap "};
  std::map<use_t, size_t> totals;
  for (const auto& [start, block] : blocks_) {
    // The top entry is the gap of the highest chunk. It is listed as a tail that leads back to the
    // first block, which makes the list a ring.
    if (start == top) {
      vfprintf(stream, "0x%x: busy, next 0x%x (tail)\n\r", shown(top), shown(first));
      break;
    }
    const size_t size = (block.units - 1) * sizeof(unit_t);
    vfprintf(stream, "0x%x: %s, next 0x%x, size %zu\n\r", shown(start), USES[size_t(block.use)],
             shown(blocks_.upper_bound(start)->first), size);
    totals[block.use] += size;
  }
  vfprintf(stream, "Total used %zu total free %zu dummyzeroes %d\n\r", totals[use_t::busy],
           totals[use_t::free], emptyRequests_);
}

private_pool_t& vpsPool() {
  static private_pool_t pool("vps", vpsbotch);
  return pool;
}

void vpsbotch(const char* text) {
  vddReportError(ASSERTION_BOTCHED, text, "vpsmalloc/vpsbotch");
  programFailure();
}

}  // namespace kavit
