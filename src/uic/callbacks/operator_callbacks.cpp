// State machines have no expressions: they reckon, compare and work on texts by calling these.
#include <algorithm>

#include "runtime/memory/owned_strings.h"
#include "uic/callbacks/own_callbacks.h"
#include "uic/values/text_forms.h"

namespace kavit::uic {

namespace {

int wrappingSum(int a, int b) {
  return static_cast<int>(int64_t{a} + b);
}

int wrappingDifference(int a, int b) {
  return static_cast<int>(int64_t{a} - b);
}

// Compares the numbers that the variables hold, so 1 and 2 differ although both are true.
bool boolEqualsBool(const call_t& call, bool, bool) {
  return call.UICargValue(0) == call.UICargValue(1);
}

// To its callers the first argument is a buffer that they hand in.
void UICstrcpy(const call_t& call, std::string_view, const std::string& text) {
  call.UICargValue(0) = text;
}

void UICsavNStr(std::string_view text, std::string& copy, int length) {
  copy = text.substr(0, std::max(length, 0));
}

}  // namespace

slice_t operatorCallbacks() {
  return {
      {"intEqualsInt", [](int a, int b) { return a == b; }},
      {"intGreaterThanInt", [](int a, int b) { return a > b; }},
      {"intGreaterEqualInt", [](int a, int b) { return a >= b; }},
      {"intLessThanInt", [](int a, int b) { return a < b; }},
      {"intLessEqualInt", [](int a, int b) { return a <= b; }},
      {"intPlusInt", wrappingSum},
      {"intAddInt", wrappingSum},
      {"intMinusInt", wrappingDifference},
      {"intSubInt", wrappingDifference},
      {"bitwiseAnd", [](int a, int b) { return a & b; }},
      {"bitwiseOr", [](int a, int b) { return a | b; }},
      {"booleanNot", [](bool a) { return !a; }},
      {"booleanAnd", [](bool a, bool b) { return a && b; }},
      {"booleanOr", [](bool a, bool b) { return a || b; }},
      {"boolEqualsBool", boolEqualsBool},
      {"shortToInt", [](short number) { return int{number}; }},
  };
}

slice_t textCallbacks() {
  return {
      {"strInt", [](const std::string& text) { return leadingInteger(text).value_or(0); }},
      {"strShort",
       [](const std::string& text) { return static_cast<short>(leadingInteger(text).value_or(0)); }},
      {"strDouble", [](const std::string& text) { return leadingReal(text).value_or(0); }},
      {"intStr", [](int number) { return std::to_string(number); }},
      {"shortStr", [](short number) { return std::to_string(number); }},
      {"doubleStr", [](double number) { return std::to_string(number); }},
      {"UICstrcpy", UICstrcpy},
      {"UICstrcmp", [](const char* a, const char* b, int& order) { UICstrcmp(a, b, order); }},
      {"UICnullString", [](std::string_view text, bool& empty) { empty = text.empty(); }},
      {"UICsavStr", [](std::string_view text, std::string& copy) { copy = text; }},
      {"UICsavNStr", UICsavNStr},
      {"UICovwStr", [](std::string& copy, std::string_view text) { copy = text; }},
      {"UICdelStr", [](std::string& text) { text.clear(); }},
  };
}

}  // namespace kavit::uic
