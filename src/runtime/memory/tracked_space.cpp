/*
 * Wraps the small-record allocator in calls that count, trace and, on request, validate blocks.
 * The plain calls go straight to the allocator; the checked ones also keep a record per address
 * with the places that last allocated and freed it. Records outlive the free, which is how a
 * second free is recognised. All of this state sits in the one space object. Validation has to be
 * on before the blocks it watches are allocated, since a checked free of an unknown address is
 * reported and not carried out.
 */
#include "runtime/memory/tracked_space.h"

#include <algorithm>
#include <compare>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "runtime/failures/failure.h"
#include "runtime/memory/botch_check.h"
#include "runtime/program/log.h"

namespace kavit {

namespace {

// The view must point at zero-terminated text that outlives the record, because print hands data()
// to %s. The ordering, by file and then line, lets spcReport use this as a map key.
struct source_place_t {
  std::string_view file = "<unknown>";
  unsigned line = 0;
  auto operator<=>(const source_place_t&) const = default;
};

struct spc_record_t {
  uintptr_t address = 0;
  size_t size = 0;
  bool inUse = false;
  source_place_t allocatedFrom, freedFrom;
};

struct {
  bool hasCallback = false, tracing = false, validating = false, toldOfBotchCheck = false;
  int count = 0;
  std::map<uintptr_t, spc_record_t> records;
} space;

uintptr_t addressOf(const void* block) {
  return reinterpret_cast<uintptr_t>(block);
}

void trace(const char* operation, const void* block) {
  if (space.tracing) logFprintf(stderr, "\n%s %lx", operation, addressOf(block));
}

void* traced(void* block) {
  trace("GETSPC", block);
  return block;
}

void spcNoCallbackWarning() {
  // Installing the default below sets hasCallback, so the message comes once, unless
  // SPCSETCALLBACK is later given null.
  if (space.hasCallback) return;
  logFprintf(stderr,
             "\n\nERROR : No callback function has been set-up\n"
             "to handle allocation errors. Set-up a callback using\n"
             "'SPCSETCALLBACK'. For running in the development\n"
             "the callback has been defaulted to 'grc000_noroom'\n"
             "The invoking application MUST be updated before it\n"
             "is released.\n");
  SPCSETCALLBACK(grc000_noroom);
}

void print(std::FILE* stream, const spc_record_t& record) {
  logFprintf(stream,
             "Addr: %lx Size: %lu\nLast Allocated From: %s Line: %u\nLast Freed From: %s Line: %u %s\n",
             record.address, record.size, record.allocatedFrom.file.data(), record.allocatedFrom.line,
             record.freedFrom.file.data(), record.freedFrom.line, record.inUse ? "** IN USE **" : "");
}

void* recordAllocation(void* block, size_t size, caller_t caller) {
  if (!space.validating || !block) return block;
  spc_record_t& record = space.records[addressOf(block)];
  // This happens when a block was ended by plain FRESPC, which leaves the records alone, and its
  // address is handed out again.
  if (record.inUse) {
    logPrintf("\n** ERROR **\nallocating space that is already in use  - Size:%lu File: %s Line:%u\n", size,
              caller.file_name(), caller.line());
    print(stdout, record);
  }
  // The place of the last free is carried over from the old record.
  record = {addressOf(block), size, true, {caller.file_name(), caller.line()}, record.freedFrom};
  return block;
}

// Whether the block may be freed.
bool recordFree(uintptr_t address, caller_t caller) {
  // Null passes because emaFree ignores it.
  if (!space.validating || address == 0) return true;
  // An unknown address gets a record too, so freeing it once more is reported as freeing unused
  // space.
  const auto [entry, isNew] = space.records.try_emplace(address, spc_record_t{address});
  spc_record_t& record = entry->second;
  const bool wasInUse = record.inUse;
  if (isNew) {
    logPrintf("\n** ERROR **\nFreeing space that has never been allocated - Ptr: %lx File:%s Line:%u\n",
              address, caller.file_name(), caller.line());
  } else if (!wasInUse) {
    logPrintf("\n** ERROR **\nFreeing unused space - File:%s Line:%u\n", caller.file_name(), caller.line());
    print(stdout, record);
  }
  record.inUse = false;
  // Set only after the printing above, which shows the earlier free.
  record.freedFrom = {caller.file_name(), caller.line()};
  return wasInUse;
}

}  // namespace

void* GETSPC(size_t size) {
  // The callback has to be in place before the allocator can run out of room.
  spcNoCallbackWarning();
  ++space.count;
  return traced(emaMalloc(size));
}

void FRESPC(void* block) {
  trace("FRESPC", block);
  --space.count;
  emaFree(block);
}

void* spcResize(void* block, size_t size) {
  spcNoCallbackWarning();
  // A resize is traced as a free and an allocation, but leaves the count as it is.
  trace("FRESPC", block);
  return traced(emaRealloc(block, size));
}

void* spcCalloc(size_t count, size_t size) {
  spcNoCallbackWarning();
  return traced(emaCalloc(count, size));
}

void spcSetTrace(bool on) {
  space.tracing = on;
}

void spcSetCount(int count) {
  space.count = count;
}

int spcGetCount() {
  return space.count;
}

void SPCSETCALLBACK(ema_no_room_fn callback) {
  space.hasCallback = callback != nullptr;
  emaSetNoRoomCallback(callback);
}

void grc000_noroom() {
  fatalError(VIRTUAL_MEMORY_EXHAUSTED);
}

void spcSetValidation(bool on) {
  space.validating = on;
  // Old records go in either case, since frees made while validation is off are not noted.
  space.records.clear();
}

bool spcValidationMode() {
  return space.validating;
}

void spcNoValidation() {
  spcSetValidation(false);
  logFprintf(stderr, "\nERROR: The router common part (mx230) has not been built for memory validation!\n");
}

void* spcGetChecked(size_t size, caller_t caller) {
  return recordAllocation(GETSPC(size), size, caller);
}

void spcFreeChecked(void* block, caller_t caller) {
  if (recordFree(addressOf(block), caller)) FRESPC(block);
}

void* spcCallocChecked(size_t count, size_t size, caller_t caller) {
  // The product can wrap, but emaCalloc then returns null and nothing is recorded.
  return recordAllocation(spcCalloc(count, size), count * size, caller);
}

void* spcResizeChecked(void* block, size_t size, caller_t caller) {
  // Taken as a number beforehand, because the old block may be gone after the resize.
  const uintptr_t before = addressOf(block);
  void* resized = spcResize(block, size);
  if (!resized || addressOf(resized) == before) return resized;
  // The answer is not needed, as the allocator has already ended the old block.
  recordFree(before, caller);
  return recordAllocation(resized, size, caller);
}

// Changes only the noted place, not inUse, and ignores addresses without a record.
void spcNoteBlock(const void* block, bool allocated, caller_t caller) {
  const auto entry = space.records.find(addressOf(block));
  if (entry == space.records.end()) return;
  (allocated ? entry->second.allocatedFrom : entry->second.freedFrom) = {caller.file_name(), caller.line()};
}

void emaBotchCheck() {
  if (std::exchange(space.toldOfBotchCheck, true)) return;
  logFprintf(stderr,
             "emalloc: the memory allocator has not been built\n"
             "         for botch checking. Rebuild 'mx410' with\n"
             "         the '-botch' switch.\n");
}

void spcCheckBotch() {
  if (std::ranges::any_of(space.records, [](const auto& entry) { return entry.second.inUse; }))
    emaBotchCheck();
}

void spcReport(std::FILE* stream, bool listEach) {
  if (space.records.empty()) return;
  // Three blocks in use from one source line form one group: with listEach they give three
  // entries, otherwise the first entry and the number 3.
  std::map<source_place_t, std::vector<spc_record_t>> byPlace;
  for (const auto& [address, record] : space.records)
    if (record.inUse) byPlace[record.allocatedFrom].push_back(record);

  logFprintf(stream, "\n\nAllocated space report\n======================\n\n");
  // A group comes into being with its first record, so records[0] exists. When everything has been
  // freed, only the heading and the end line appear.
  for (const auto& [place, records] : byPlace)
    for (size_t i = 0; i < (listEach ? records.size() : 1); ++i) {
      print(stream, records[i]);
      if (!listEach) logFprintf(stream, "Number of outstanding allocations : %zu\n", records.size());
      logFprintf(stream, "\n");
    }
  logFprintf(stream, "\nEnd of Report\n-------------\n\n");
}

}  // namespace kavit
