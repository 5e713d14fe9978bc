// The display package's private heap. It is emptied when the package starts.
#pragma once

#include "device/drawing/private_pool.h"

namespace kavit::display {

private_pool_t& dspPool();
[[noreturn]] void dspbotch(const char* text);

}  // namespace kavit::display
