// The order in which people list names: R2 before R10. Used wherever nets, components or attributes are
// sorted for a reader.
#pragma once

#include <string_view>

namespace kavit {

// -1, 0 or 1. Runs of digits compare as numbers and come before all other characters; 0 only for identical
// names.
int naturalCompare(std::string_view a, std::string_view b);

}  // namespace kavit
