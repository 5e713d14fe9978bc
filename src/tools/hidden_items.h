// What the user has hidden is not selected, and commands leave it as it is, which is easily forgotten.
#pragma once

#include "tools/left_over.h"

namespace kavit {

struct design_t;

enum class hidden_t { connections, routing };

// Those that are hidden in nets that are selected as far as they can be seen.
left_over_t hiddenItems(const design_t& design, hidden_t what);

}  // namespace kavit
