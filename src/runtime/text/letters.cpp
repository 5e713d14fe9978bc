#include "runtime/text/letters.h"

#include <algorithm>

namespace kavit {

size_t lengthOfFirstLetter(std::string_view text) {
  if (text.empty()) return 0;
  const unsigned char first = text.front();
  const size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC2 ? 2 : 1;
  const std::string_view rest = text.substr(0, length).substr(1);
  const bool isSequence = rest.size() + 1 == length &&
                          std::ranges::all_of(rest, [](unsigned char byte) { return byte >> 6 == 0b10; });
  return isSequence ? length : 1;
}

size_t letterCount(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); text.remove_prefix(lengthOfFirstLetter(text))) ++count;
  return count;
}

}  // namespace kavit
