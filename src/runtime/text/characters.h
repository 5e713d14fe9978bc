// The classes of characters that files and expressions are read by. They are those of the "C" locale whatever
// the environment says: a file must not change with it.
#pragma once

namespace kavit {

constexpr bool isSpace(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}
constexpr bool isDigit(char c) {
  return c >= '0' && c <= '9';
}
constexpr bool isLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

}  // namespace kavit
