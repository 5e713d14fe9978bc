#include "runtime/text/shown_text.h"

#include <algorithm>

namespace kavit {

namespace {

// How many bytes a character of UTF-8 has from its first one on; 1 for what is none.
size_t lengthOfCharacter(std::string_view text) {
  const auto first = static_cast<unsigned char>(text[0]);
  const size_t length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : first >= 0xc2 ? 2 : 1;
  const auto isPart = [](char c) { return (static_cast<unsigned char>(c) & 0xc0) == 0x80; };
  return length <= text.size() && std::ranges::all_of(text.substr(1, length - 1), isPart) ? length : 1;
}

bool isControl(std::string_view character) {
  constexpr std::string_view KEPT = "\n\t\r\x17";  // the last marks what the display driver writes
  const auto last = static_cast<unsigned char>(character.back());
  if (character.size() == 1)
    return KEPT.find(character) == KEPT.npos && (last < ' ' || (last >= 0x7f && last < 0xa0));
  return character[0] == '\xc2' && last < 0xa0;
}

}  // namespace

std::string shownText(std::string_view text) {
  std::string shown;
  while (!text.empty()) {
    const std::string_view character = text.substr(0, lengthOfCharacter(text));
    if (!isControl(character)) shown += character;
    text.remove_prefix(character.size());
  }
  return shown;
}

}  // namespace kavit
