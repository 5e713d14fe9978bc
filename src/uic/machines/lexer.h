// The tokens of a file of state machines, for its reader. Every operation skips blanks first.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "uic/output.h"

namespace kavit::uic {

struct token_t {
  std::string text;
  bool constant;  // a number or a text in quotation marks; a name is plain or in apostrophes
};

class lexer_t {
 public:
  lexer_t(std::string_view text, const output_t& errors) : text_(text), errors_(errors) {}

  bool UIClexNextIs(char c);
  bool UIClexAccept(char c);
  // What follows the word is not looked at: it may be the next token already.
  bool UIClexKeyword(std::string_view word);
  // A plain name or a number takes the character after it along, so a blank must stand before a bracket.
  // Nothing at the end of the text, at a character that begins no token, and for a token that is too long.
  std::optional<token_t> UIClexToken();
  // Digits with an optional minus sign, which a blank must follow.
  std::optional<int> UIClexInteger();

  // The place of the furthest character that has been looked at.
  int UIClexLine() const { return newlines_ + 1; }
  int UIClexColumn() const { return column_; }

 private:
  std::optional<char> peek();
  std::optional<char> take();
  void skipBlanks();
  bool numberFollows();
  std::optional<token_t> readQuoted();
  token_t readName();
  token_t readNumber();
  std::optional<char> readIntegerPart(std::string& number);

  std::string_view text_;
  const output_t& errors_;
  size_t at_ = 0;
  size_t seen_ = 0;  // how many characters are counted in the line and column
  int newlines_ = 0;
  int column_ = 0;
};

}  // namespace kavit::uic
