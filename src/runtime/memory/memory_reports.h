// How the pools of small records are used, for whoever hunts for memory.
// The programs here call nothing of this.
#pragma once

#include <cstdio>
#include <string>

#include "runtime/memory/small_records.h"

namespace kavit {

// Nothing for a class that does not exist.
void emaBucketReport(std::FILE* stream, int sizeClass);
void emaReport(std::FILE* stream);
void emaFreeSpaceReport(std::FILE* stream);
void spaceReport(const std::string& title, std::FILE* stream);
void obbtPoolReport(std::FILE* stream, const record_pool_t& pool);

// Gives the blocks of all classes back to the heap, and tells of classes that were still in use.
void emaFlush(std::FILE* stream);

}  // namespace kavit
