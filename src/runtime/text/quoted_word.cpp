/*
 * Works on top of tfQuote and tfUnquote: a blank becomes the octal escape \040, which tfUnquote
 * decodes again, and unquoteCopy hands out plain strings.
 */
#include "runtime/text/quoted_word.h"

#include "runtime/memory/owned_strings.h"
#include "runtime/text/quoted_text.h"

namespace kavit {

std::string tfQuoteSpaces(std::string_view text) {
  std::string word;
  for (const char c : tfQuote(text)) word += c == ' ' ? std::string("\\040") : std::string(1, c);
  return word;
}

void unquoteCopy(std::string_view token, char*& owner) {
  const std::string text = tfUnquote(token);
  owner = text.empty() ? nullptr : newString(text.c_str());
}

}  // namespace kavit
