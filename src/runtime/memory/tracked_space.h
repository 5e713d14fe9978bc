// Small-record memory that is counted, can be traced, and can be held against a record of who took and who
// gave back each block: for finding leaks and blocks that are freed twice.
// The programs here call next to nothing of this.
#pragma once

#include <cstdio>
#include <source_location>

#include "runtime/memory/owned_strings.h"
#include "runtime/memory/small_records.h"

namespace kavit {

// --- Counted and traced ---

void* GETSPC(size_t size);
void FRESPC(void* block);
void* spcResize(void* block, size_t size);
void* spcCalloc(size_t count, size_t size);

void spcSetTrace(bool on);
// Blocks from GETSPC, less those that went to FRESPC.
void spcSetCount(int count);
int spcGetCount();

void SPCSETCALLBACK(ema_no_room_fn callback);
[[noreturn]] void grc000_noroom();

// --- Checked ---

// Off, the checked operations are the plain ones. Switching it forgets all records.
void spcSetValidation(bool on);
bool spcValidationMode();
// For a switch that asks for validation of the whole program.
void spcNoValidation();

using caller_t = std::source_location;
void* spcGetChecked(size_t size, caller_t caller = caller_t::current());
// A block that is not in use is reported and left alone.
void spcFreeChecked(void* block, caller_t caller = caller_t::current());
void* spcCallocChecked(size_t count, size_t size, caller_t caller = caller_t::current());
void* spcResizeChecked(void* block, size_t size, caller_t caller = caller_t::current());
// Enters the caller into the block's record, if it has one.
void spcNoteBlock(const void* block, bool allocated, caller_t caller = caller_t::current());
// The blocks in use: each one, or one and their number for each place that took them.
void spcReport(std::FILE* stream, bool listEach);

// The tracked twin of any operation of owned_strings.h: it notes what the owner held before, and holds
// afterwards.
//
//   tracked(name, [&] { overwriteString(name, "R1"); });
template <class pointer_t, class operation_t>
void tracked(pointer_t& owner, operation_t operation, caller_t caller = caller_t::current()) {
  const void* before = owner;
  operation();
  if (owner != before) spcNoteBlock(before, false, caller);
  spcNoteBlock(owner, true, caller);
}

}  // namespace kavit
