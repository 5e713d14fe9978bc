// What the user has hidden is not selected, and commands leave it as it is, which is easily forgotten.
#pragma once

#include <string>

namespace kavit {

struct design_t;

enum class hidden_t { connections, routing };

// How many of these are hidden in nets that are selected as far as they can be seen, for the message line.
// Empty when there are none.
std::string hiddenText(const design_t& design, hidden_t what);

}  // namespace kavit
