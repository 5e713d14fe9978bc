// Orders in words: what each stage of the pipeline receives, and what a segment holds.
#pragma once

#include <cstdio>

#include "device/drawing/orders.h"

namespace kavit::display {

enum class order_form_t { wide, compressed };  // coordinates of 32 or of 16 bits

// A heading with the level, then each order. `verbose` adds the flags, lengths and points of each.
void dspOutascDump(order_bytes_t orders, bool verbose, std::FILE* stream, int level, order_form_t form);

}  // namespace kavit::display
