// A text as an argument of a template.
#pragma once

#include <algorithm>
#include <cstddef>

namespace kavit {

template <size_t Size>
struct constant_text_t {
  constexpr constant_text_t(const char (&characters)[Size]) { std::copy_n(characters, Size, text); }
  char text[Size];
};

}  // namespace kavit
