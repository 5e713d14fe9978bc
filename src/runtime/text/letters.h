// The letters of names, which come in UTF-8 from files. What is no UTF-8 counts byte by byte.
#pragma once

#include <string_view>

namespace kavit {

// How many bytes the first of them takes.
size_t lengthOfFirstLetter(std::string_view text);
size_t letterCount(std::string_view text);

}  // namespace kavit
