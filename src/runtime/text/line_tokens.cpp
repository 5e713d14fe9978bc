#include "runtime/text/line_tokens.h"

#include <algorithm>
#include <charconv>

#include "runtime/text/characters.h"

namespace kavit {

namespace {

constexpr size_t NUMBER_LIMIT = 20;

std::string_view withoutLeadingSpace(std::string_view text) {
  return {std::ranges::find_if_not(text, isSpace), text.end()};
}

}  // namespace

std::optional<std::string> UIFreadToken(std::string_view& text, size_t limit) {
  return withoutLeadingSpace(text).starts_with('"') ? uifReadQuoted(text, limit) : uifReadWord(text, limit);
}

std::optional<std::string> uifReadTokenOrEmpty(std::string_view& text, size_t limit) {
  return uifHasMoreTokens(text) ? UIFreadToken(text, limit) : "";
}

bool uifHasMoreTokens(std::string_view text) {
  return !withoutLeadingSpace(text).empty();
}

std::optional<std::string> uifReadWord(std::string_view& text, size_t limit) {
  const std::string_view rest = withoutLeadingSpace(text);
  const std::string_view word(rest.begin(), std::ranges::find_if(rest, isSpace));
  if (word.empty() || word.size() >= limit) return std::nullopt;
  text = rest.substr(word.size());
  return std::string(word);
}

std::optional<std::string> uifReadQuoted(std::string_view& text, size_t limit) {
  const std::string_view rest = withoutLeadingSpace(text);
  if (!rest.starts_with('"')) return std::nullopt;
  std::string token;
  size_t at = 1;
  for (;; ++at) {
    if (at == rest.size()) return std::nullopt;
    if (rest[at] == '"' && !rest.substr(++at).starts_with('"')) break;
    token += rest[at];
  }
  if (at < rest.size() && !isSpace(rest[at])) return std::nullopt;
  if (token.size() >= limit) return std::nullopt;
  text = rest.substr(at);
  return token;
}

std::optional<long> uifReadLong(std::string_view& text) {
  std::string_view rest = text;
  const std::optional<std::string> word = uifReadWord(rest, NUMBER_LIMIT);
  if (!word) return std::nullopt;
  const bool negative = word->front() == '-';
  const std::string_view digits = std::string_view(*word).substr(negative || word->front() == '+');
  long value = 0;
  if (!std::ranges::all_of(digits, isDigit) ||
      std::from_chars(digits.data(), digits.data() + digits.size(), value).ec != std::errc())
    return std::nullopt;
  text = rest;
  return negative ? -value : value;
}

std::optional<std::string> uifReadLine(std::string_view& text, size_t limit) {
  if (text.empty()) return std::nullopt;
  const std::string_view line = text.substr(0, text.find('\n'));
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  return std::string(line.substr(0, limit - 1));
}

std::string asLineToken(std::string_view text) {
  if (!text.empty() && std::ranges::none_of(text, [](char c) { return isSpace(c) || c == '"'; }))
    return std::string(text);
  std::string token = "\"";
  for (char c : text) token.append(c == '"' ? 2 : 1, c);
  return token += '"';
}

}  // namespace kavit
