// Whether the atns that were read can run: each has a start, an end and no dead end, and one is "main".
#pragma once

#include "uic/machines/atn.h"
#include "uic/output.h"

namespace kavit::uic {

// Writes a line for each error, and their count.
bool UICstaticCheck(const atn_list_t& atns, const output_t& errors);

}  // namespace kavit::uic
