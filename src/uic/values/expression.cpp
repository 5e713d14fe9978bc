#include "uic/values/expression.h"

#include <string>

#include "runtime/text/characters.h"

namespace kavit::uic {

namespace {

bool isOperator(char c) {
  return c == '+' || c == '-' || c == '*' || c == '/';
}

std::nullopt_t refuse(std::string_view text, const std::string& reason, const output_t& errors) {
  errors.print("Error evaluating %s : %s\n", std::string(text).c_str(), reason.c_str());
  return std::nullopt;
}

// The place of the first operator outside brackets, or the text's length when there is none.
std::optional<size_t> findOperator(std::string_view text, const output_t& errors) {
  int depth = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    if (depth == 0 && isOperator(text[at])) return at;
    if (text[at] == '(') ++depth;
    if (text[at] != ')') continue;
    if (depth == 0)
      return refuse(text, formatted("No matching open bracket for a close bracket at position %zu", at),
                    errors);
    if (--depth == 0 && at + 1 < text.size() && !isOperator(text[at + 1]) && text[at + 1] != ')')
      return refuse(text, "an operator MUST follow a close bracket", errors);
  }
  if (depth > 0) return refuse(text, "unmatched brackets", errors);
  return text.size();
}

std::optional<int32_t> evaluateOperand(std::string_view text, const output_t& errors) {
  if (text.empty()) return 0;
  // Only an operator may follow a bracket, so the one that closes this ends the text.
  if (text.front() == '(') return evaluateExpression(text.substr(1, text.size() - 2), errors);
  if (!isDigit(text.front())) {
    errors.print("Warning : unexpected error : %s is a non-integer\n", std::string(text).c_str());
    return std::nullopt;
  }
  uint32_t number = 0;
  for (size_t at = 0; at < text.size() && isDigit(text[at]); ++at) number = number * 10 + (text[at] - '0');
  return static_cast<int32_t>(number);
}

int64_t apply(char operation, int64_t left, int64_t right) {
  switch (operation) {
    case '+':
      return left + right;
    case '-':
      return left - right;
    case '*':
      return left * right;
    default:
      return left / right;
  }
}

}  // namespace

std::optional<int32_t> evaluateExpression(std::string_view text, const output_t& errors) {
  const std::optional<size_t> at = findOperator(text, errors);
  if (!at) return std::nullopt;
  const std::optional<int32_t> left = evaluateOperand(text.substr(0, *at), errors);
  if (!left || *at == text.size()) return left;
  const std::optional<int32_t> right = evaluateExpression(text.substr(*at + 1), errors);
  if (!right) return std::nullopt;
  if (text[*at] == '/' && *right == 0) return refuse(text, "division by zero", errors);
  return static_cast<int32_t>(apply(text[*at], *left, *right));
}

}  // namespace kavit::uic
