// Splits a text in memory into words and quoted tokens, for events, macros and resources. Each reader takes
// what it has read off the front of the text; one that gives nothing leaves the text as it was. A result has
// fewer than `limit` characters.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kavit {

constexpr size_t LINE_TOKEN_LIMIT = 4096;  // any path fits

// The next quoted token or word; nothing at the end of the text.
std::optional<std::string> UIFreadToken(std::string_view& text, size_t limit = LINE_TOKEN_LIMIT);
// The same, but the end of the text gives an empty token.
std::optional<std::string> uifReadTokenOrEmpty(std::string_view& text, size_t limit = LINE_TOKEN_LIMIT);
bool uifHasMoreTokens(std::string_view text);

// The characters up to the next white space.
std::optional<std::string> uifReadWord(std::string_view& text, size_t limit = LINE_TOKEN_LIMIT);
// A token in double quotes, in which two of them stand for one. White space or the end must follow it.
std::optional<std::string> uifReadQuoted(std::string_view& text, size_t limit = LINE_TOKEN_LIMIT);
// A word of at most 19 characters: an optional sign and decimal digits.
std::optional<long> uifReadLong(std::string_view& text);
// The next line without its newline, cut to the limit.
std::optional<std::string> uifReadLine(std::string_view& text, size_t limit = std::string::npos);

// The text as UIFreadToken reads it back: as it is when it is a plain word, else in quotes.
std::string asLineToken(std::string_view text);

}  // namespace kavit
