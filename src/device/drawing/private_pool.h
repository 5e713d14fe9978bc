// A heap of its own, first fit, whose blocks can be listed. The driver has one and the display package
// another, for memory that should not be mixed with the rest of the program's.
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "device/viewports/view_id.h"

namespace kavit {

class private_pool_t {
 public:
  // Ends the program: the pool was given an address that is not one of its blocks.
  using botch_t = void (*)(const char* text);

  private_pool_t(std::string prefix, botch_t botch) : prefix_(std::move(prefix)), botch_(botch) {}
  private_pool_t(const private_pool_t&) = delete;
  private_pool_t& operator=(const private_pool_t&) = delete;

  // Null when there is no room. All requests for 0 bytes get the same address.
  void* allocate(size_t bytes);
  void release(void* address);
  // Also of a block that was released, as long as nothing was allocated since. Without room it is kept.
  void* reallocate(void* address, size_t bytes);
  // All blocks are gone.
  void reset();
  void dump(view_id stream) const;

 private:
  struct alignas(16) unit_t {
    std::array<std::byte, 16> bytes;
  };
  enum class use_t { free, busy, gap };  // a gap is the last unit of a chunk
  struct block_t {
    size_t units;  // the first of them lies before the caller's address
    use_t use;
  };
  using blocks_t = std::map<unit_t*, block_t>;

  static size_t unitsFor(size_t bytes) { return (bytes + sizeof(unit_t) - 1) / sizeof(unit_t) + 1; }
  blocks_t::iterator blockAt(void* address);
  blocks_t::iterator firstFit(blocks_t::iterator from, size_t units);
  blocks_t::iterator grow(size_t units);

  std::string prefix_;
  botch_t botch_;
  std::vector<std::vector<unit_t>> chunks_;
  blocks_t blocks_;
  unit_t* rover_ = nullptr;      // where the next search begins
  unit_t* lastSplit_ = nullptr;  // the end of the block that was split last
  unit_t nothing_{};
  int emptyRequests_ = 0;
};

// The driver's pool.
private_pool_t& vpsPool();
[[noreturn]] void vpsbotch(const char* text);

}  // namespace kavit
