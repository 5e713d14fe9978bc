// The integer expressions that stand for a value of the type int and its kin.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "uic/output.h"

namespace kavit::uic {

// Numbers, brackets and + - * /, without blanks. The operators have one precedence and group to the right,
// an empty operand is 0, and 32 bits wrap around. What is wrong with the text is written to `errors`.
std::optional<int32_t> evaluateExpression(std::string_view text, const output_t& errors);

}  // namespace kavit::uic
