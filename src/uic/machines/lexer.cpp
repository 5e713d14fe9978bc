/*
 * Cuts a text into tokens by moving one index, at_, over it. The functions look with peek and move
 * on with take, and a failed keyword or a look ahead puts at_ back. Line and column hang on seen_
 * instead, which only grows, so text that is read twice is counted once.
 */
#include "uic/machines/lexer.h"

#include <charconv>

#include "runtime/scoped_value.h"
#include "runtime/text/characters.h"

namespace kavit::uic {

namespace {

constexpr size_t LONGEST_TOKEN = 255;

bool beginsName(char c) {
  return isLetter(c) || c == '_';
}

bool belongsToInteger(char c) {
  return isDigit(c) || std::string_view("()/+-*").find(c) != std::string_view::npos;
}

}  // namespace

// Counts a character only when at_ equals seen_, so at_ must never jump past seen_: the counting
// would stop there.
std::optional<char> lexer_t::peek() {
  if (at_ == text_.size()) return std::nullopt;
  const char c = text_[at_];
  if (at_ == seen_) {
    ++seen_;
    newlines_ += c == '\n';
    column_ = c == '\n' ? 0 : column_ + 1;
  }
  return c;
}

std::optional<char> lexer_t::take() {
  const std::optional<char> c = peek();
  if (c) ++at_;
  return c;
}

void lexer_t::skipBlanks() {
  while (isSpace(peek().value_or('\0'))) ++at_;
}

bool lexer_t::UIClexNextIs(char c) {
  skipBlanks();
  return peek() == c;
}

bool lexer_t::UIClexAccept(char c) {
  return UIClexNextIs(c) && take();
}

// Matches a prefix: "in" is also found at the front of "input", and at_ then stands before "put".
bool lexer_t::UIClexKeyword(std::string_view word) {
  skipBlanks();
  const size_t start = at_;
  for (char c : word) {
    if (take() == c) continue;
    at_ = start;
    return false;
  }
  return true;
}

std::optional<token_t> lexer_t::UIClexToken() {
  skipBlanks();
  const char first = peek().value_or('\0');
  std::optional<token_t> token;
  if (first == '"' || first == '\'')
    token = readQuoted();
  else if (beginsName(first))
    token = readName();
  else if (numberFollows())
    token = readNumber();
  if (!token || token->text.size() <= LONGEST_TOKEN) return token;
  errors_.print("Warning : Token longer than %zu characters line %d char %d\n", LONGEST_TOKEN, UIClexLine(),
                column_);
  return std::nullopt;
}

// A lone "-", a number too large for int, and digits right before ")" or the end of the text give
// nothing. at_ then stays behind the digits.
std::optional<int> lexer_t::UIClexInteger() {
  skipBlanks();
  const size_t start = at_;
  if (peek() == '-') ++at_;
  while (isDigit(peek().value_or('\0'))) ++at_;
  int number = 0;
  if (std::from_chars(text_.data() + start, text_.data() + at_, number).ec != std::errc() ||
      !isSpace(peek().value_or('\0')))
    return std::nullopt;
  return number;
}

// True at a digit, at "(" before a digit and at "((", with blanks allowed between: "(5+3)" is a
// number, "( out )" is not.
bool lexer_t::numberFollows() {
  const scoped_value_t onlyLooking(at_, at_);
  if (UIClexAccept('(') && UIClexNextIs('(')) return true;
  return isDigit(peek().value_or('\0'));
}

std::optional<token_t> lexer_t::readQuoted() {
  const std::optional<char> quote = take();
  token_t token{"", quote == '"'};
  for (std::optional<char> c = take(); c != quote; c = take()) {
    if (c == '\\') c = take();
    if (!c) return std::nullopt;
    token.text += *c;
  }
  return token;
}

token_t lexer_t::readName() {
  token_t token{"", false};
  for (std::optional<char> c = take(); c && (beginsName(*c) || isDigit(*c)); c = take()) token.text += *c;
  return token;
}

token_t lexer_t::readNumber() {
  token_t token{"", true};
  if (readIntegerPart(token.text) == '.') readIntegerPart(token.text += '.');
  return token;
}

// Gives the character that has ended the part.
std::optional<char> lexer_t::readIntegerPart(std::string& number) {
  // Inside brackets blanks are let through and dropped: "(1 + 2)*3" gives "(1+2)*3". The depth
  // starts at 0 on both sides of the point, so brackets must close within one side.
  int depth = 0;
  std::optional<char> c = take();
  for (; c && (belongsToInteger(*c) || (depth > 0 && isSpace(*c))); c = take()) {
    depth += (c == '(') - (c == ')');
    if (!isSpace(*c)) number += *c;
  }
  if (depth != 0)
    errors_.print("%s brackets in integer part '%s' at line %d position %d\n",
                  depth > 0 ? "Not enough" : "Too many", number.c_str(), newlines_, column_);
  return c;
}

}  // namespace kavit::uic
