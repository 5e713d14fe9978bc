// Looks for something in a text, and shows the whole text when the expectation fails.
#pragma once

#include <gtest/gtest.h>
#include <string_view>

namespace kavit {

inline testing::AssertionResult shownWith(std::string_view text, bool answer) {
  return testing::AssertionResult(answer) << "The text:\n" << text;
}
inline testing::AssertionResult holds(std::string_view text, std::string_view piece) {
  return shownWith(text, text.find(piece) != text.npos);
}
inline testing::AssertionResult begins(std::string_view text, std::string_view start) {
  return shownWith(text, text.starts_with(start));
}
inline testing::AssertionResult ends(std::string_view text, std::string_view end) {
  return shownWith(text, text.ends_with(end));
}

}  // namespace kavit
