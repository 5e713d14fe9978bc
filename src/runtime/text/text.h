// Small operations on plain text.
#pragma once

#include <algorithm>
#include <string_view>

#include "runtime/text/characters.h"

namespace kavit {

constexpr std::string_view trimLeading(std::string_view text) {
  while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
  return text;
}
constexpr std::string_view trimTrailing(std::string_view text) {
  while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
  return text;
}
constexpr std::string_view trimString(std::string_view text) {
  return trimLeading(trimTrailing(text));
}

constexpr size_t safeStrlen(const char* text) {
  return text ? std::string_view(text).size() : 0;
}
// The text from the first character of the set on; empty when there is none.
constexpr std::string_view findAnyChar(std::string_view text, std::string_view set) {
  return text.substr(std::min(text.find_first_of(set), text.size()));
}
// How many characters at the start belong to the set.
constexpr size_t spanChars(std::string_view text, std::string_view set) {
  return std::min(text.find_first_not_of(set), text.size());
}

// A number as C writes it, in a base from 2 to 36, or 0 for the one that its prefix tells. `end` is the place
// behind its last digit, 0 when there is none.
long parseLong(std::string_view text, size_t& end, int base);

}  // namespace kavit
