/*
 * Parses a query into a tree of expressions and tests values against it. query_parser_t reads one
 * token ahead and descends through expressions, factors and tests, calling itself on the text of
 * included files. Errors travel as query_failure_t up to the constructor of attribute_query_t,
 * which keeps the code and position and leaves the query without an expression. The tree does not
 * refer to the query text, so it can be used for many calls of matches.
 */
#include "design/interaction/attribute_query.h"

#include <fstream>
#include <vector>

#include "runtime/text/characters.h"

namespace kavit {

namespace {

// Of brackets and included files within each other.
constexpr int MOST_LEVELS = 50;

constexpr std::string_view OPERATORS = "~&|(){}@";
constexpr char WORD = 'w', END = 0;  // kinds of token beside the operators

struct query_failure_t {
  query_error_t error;
  size_t position;
};

}  // namespace

// A flat chain: operators[i] stands between factors[i] and factors[i + 1], so there is one
// operator fewer than factors.
struct attribute_query_t::expression_t {
  struct factor_t {
    bool negated = false;
    std::unique_ptr<expression_t> inner;  // in brackets or from a file; else a test:
    std::string attribute;
    value_pattern_t pattern;
  };

  std::vector<factor_t> factors;
  std::string operators;  // between them
};

namespace {

using expression_t = attribute_query_t::expression_t;
using factor_t = expression_t::factor_t;

class query_parser_t {
 public:
  // Loads the first token. From then on kind_, word_ and position_ describe the next unread token,
  // and at_ is already behind it.
  query_parser_t(std::string_view text, int level) : text_(text), level_(level) { advance(); }

  expression_t parse() {
    expression_t expression = parseExpression();
    if (kind_ != END) fail(QUERY_TEXT_AFTER_END);
    return expression;
  }

 private:
  [[noreturn]] void fail(query_error_t error) const { throw query_failure_t{error, position_}; }

  void advance() {
    while (at_ < text_.size() && isSpace(text_[at_])) ++at_;
    position_ = at_;
    word_.clear();
    if (at_ == text_.size()) {
      kind_ = END;
    } else if (OPERATORS.find(text_[at_]) != OPERATORS.npos) {
      kind_ = text_[at_++];
    } else {
      readWord();
      // A quoted word with nothing but blanks in it gives END in the middle of the text too.
      // parseFactor takes that as an empty pattern and goes on with the token after it.
      kind_ = word_.empty() ? END : WORD;
    }
  }

  // In quotes operators are ordinary characters.
  void readWord() {
    // Blanks do not end a word, so A B is one word and only the blanks around it are cut off. A
    // quote that is never closed runs to the end of the text.
    const bool quoted = text_[at_] == '"';
    if (quoted) ++at_;
    for (; at_ < text_.size(); ++at_) {
      const auto isSpecial = [](char c) { return c == '"' || OPERATORS.find(c) != OPERATORS.npos; };
      const char c = text_[at_];
      // The backslash goes only before a quote, an operator or another backslash: A\&B becomes
      // A&B, while A\* keeps its backslash for the pattern.
      if (c == '\\' && at_ + 1 < text_.size() && (text_[at_ + 1] == '\\' || isSpecial(text_[at_ + 1]))) {
        word_ += text_[++at_];
        continue;
      }
      if (quoted ? c == '"' : isSpecial(c)) break;
      word_ += c;
    }
    if (quoted && at_ < text_.size()) ++at_;
    word_.erase(word_.find_last_not_of(' ') + 1);
    word_.erase(0, word_.find_first_not_of(' '));
  }

  std::string takeWord(query_error_t missing) {
    if (kind_ != WORD) fail(missing);
    // The word must be moved out first, as advance clears it.
    std::string word = std::move(word_);
    advance();
    return word;
  }
  void take(char kind, query_error_t missing) {
    if (kind_ != kind) fail(missing);
    advance();
  }

  expression_t parseExpression() {
    expression_t expression;
    for (;;) {
      expression.factors.push_back(parseFactor());
      if (kind_ != '&' && kind_ != '|') return expression;
      expression.operators += kind_;
      advance();
    }
  }

  factor_t parseFactor() {
    factor_t factor;
    // Negation binds to the next factor alone, and two signs cancel out: ~A & B means (~A) & B,
    // and ~~A means A.
    for (; kind_ == '~'; advance()) factor.negated = !factor.negated;
    if (kind_ == '(') {
      if (++level_ > MOST_LEVELS) fail(QUERY_FILE_NOT_READ);
      advance();
      factor.inner = std::make_unique<expression_t>(parseExpression());
      take(')', QUERY_NO_CLOSING_BRACKET);
      --level_;
    } else if (kind_ == '@') {
      advance();
      factor.inner = std::make_unique<expression_t>(parseFile());
    } else if (kind_ == END) {
      advance();  // the pattern stays empty and matches an empty value
    } else {
      parseTest(factor);
    }
    return factor;
  }

  void parseTest(factor_t& factor) {
    query_error_t missing = QUERY_NO_TEST;
    if (kind_ == '{') {
      advance();
      factor.attribute = takeWord(QUERY_NO_ATTRIBUTE_NAME);
      take('}', QUERY_NO_CLOSING_BRACE);
      missing = QUERY_NO_PATTERN;
    }
    if (kind_ != WORD) fail(missing);
    try {
      // The pattern reports an error without a position. The word is still the current token here,
      // so fail adds where it starts.
      factor.pattern = value_pattern_t(word_);
    } catch (query_error_t error) {
      fail(error);
    }
    advance();
  }

  expression_t parseFile() {
    if (kind_ != WORD) fail(QUERY_NO_FILE_NAME);
    std::ifstream file(word_);
    // Files share the count with brackets, which also stops a file that includes itself: at level
    // 49 one more file may open and runs at level 50, where the next is refused.
    if (!file || level_ >= MOST_LEVELS) fail(QUERY_FILE_NOT_READ);
    std::string text, line;
    // Lines are joined with a blank, so an expression may span several of them. Lines that begin
    // with # are left out.
    while (std::getline(file, line))
      if (!line.starts_with('#')) text += line + ' ';
    if (file.bad()) fail(QUERY_FILE_NOT_READ);
    expression_t expression = query_parser_t(text, level_ + 1).parse();
    advance();
    return expression;
  }

  std::string_view text_;
  int level_;
  size_t at_ = 0;

  // The next token.
  char kind_ = END;
  std::string word_;
  size_t position_ = 0;
};

bool holds(const expression_t& expression, const attribute_value_t& valueOf);

bool holds(const factor_t& factor, const attribute_value_t& valueOf) {
  if (factor.inner) return holds(*factor.inner, valueOf) != factor.negated;
  const std::optional<std::string_view> value = valueOf(factor.attribute);
  // A missing attribute fails the test, so its negation holds: ~{net_class} X* also picks nets
  // without a class.
  return (value && factor.pattern.matches(*value)) != factor.negated;
}

// Since everything after an operator is its right operand, the first factor that decides its operator decides
// the whole.
bool holds(const expression_t& expression, const attribute_value_t& valueOf) {
  for (size_t i = 0;; ++i) {
    const bool value = holds(expression.factors[i], valueOf);
    // A & B | C means A & (B | C). If A is false, the & is decided and the result is false, even
    // when C is true. If A is true, the loop moves on to B.
    if (i == expression.operators.size() || value == (expression.operators[i] == '|')) return value;
  }
}

}  // namespace

attribute_query_t::attribute_query_t(std::string_view text) {
  try {
    expression_ = std::make_unique<expression_t>(query_parser_t(text, 0).parse());
  } catch (const query_failure_t& failure) {
    error_ = failure.error;
    errorPosition_ = failure.position;
  }
}

// Defined here because expression_t is incomplete in the header, and unique_ptr needs the full
// type to delete it.
attribute_query_t::attribute_query_t(attribute_query_t&&) noexcept = default;
attribute_query_t::~attribute_query_t() = default;

bool attribute_query_t::matches(const attribute_value_t& valueOf) const {
  // A query that failed to parse has no expression and matches nothing, even if it began with a
  // negation.
  return expression_ && holds(*expression_, valueOf);
}

// Parses the text on each call, including files it names. Keep an attribute_query_t to ask the
// same question often.
bool wildMatch(std::string_view expression, const attribute_value_t& valueOf) {
  return attribute_query_t(expression).matches(valueOf);
}

attribute_value_t netValues(std::string_view name, std::string_view className) {
  // Captures the views and not the characters behind them.
  return [=](std::string_view attribute) -> std::optional<std::string_view> {
    if (attribute.empty()) return name;
    if (attribute == "net_class" && !className.empty()) return className;
    return std::nullopt;
  };
}

std::optional<size_t> firstMatch(std::span<const std::string> expressions, const attribute_value_t& valueOf) {
  // The order sets the priority, and an expression that cannot be read is passed over like one
  // that does not match.
  for (size_t i = 0; i < expressions.size(); ++i)
    if (wildMatch(expressions[i], valueOf)) return i;
  return std::nullopt;
}

}  // namespace kavit
