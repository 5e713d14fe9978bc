// One pattern of an attribute query: wildcards, ranges and comparisons with numbers that have a unit.
//
//   *  ?       any text, any one character          [a-f]    one character of a range
//   [#2-10]    a whole number of a range            >=10k    a number, of the text at that place
//   \          before one of * ? [ < = > makes it an ordinary character
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace kavit {

enum query_error_t : int {
  QUERY_OK = 4630000,
  QUERY_TEXT_AFTER_END = 4630001,
  QUERY_NO_CLOSING_BRACKET = 4630002,
  QUERY_NO_ATTRIBUTE_NAME = 4630003,
  QUERY_NO_CLOSING_BRACE = 4630004,
  QUERY_NO_TEST = 4630005,
  QUERY_NO_PATTERN = 4630006,
  QUERY_EMPTY_RANGE = 4630007,
  QUERY_NO_NUMBER = 4630008,
  QUERY_NO_LAST_NUMBER = 4630009,
  QUERY_RANGE_NOT_CLOSED = 4630010,
  QUERY_NO_DASH = 4630011,
  QUERY_NO_LAST_CHARACTER = 4630012,
  QUERY_NO_FILE_NAME = 4630013,
  QUERY_FILE_NOT_READ = 4630014,  // or nested too deeply: a file that includes itself
  QUERY_NO_DASH_AFTER_NUMBER = 4630022,
  QUERY_NO_FIRST_NUMBER = 4630023,
};

class value_pattern_t {
 public:
  value_pattern_t() = default;  // matches an empty text
  // Throws a query_error_t.
  explicit value_pattern_t(std::string_view pattern);

  bool matches(std::string_view text) const;  // the whole text

 private:
  enum class kind_t : uint8_t {
    character,
    anyCharacter,
    anyText,
    equal,
    less,
    greater,
    atLeast,
    atMost,
    characters,
    numbers
  };
  struct element_t {
    kind_t kind;
    unsigned char low = 0, high = 0;        // the character, or the range
    int64_t lowNumber = 0, highNumber = 0;  // numbers
    double reference = 0;                   // of a comparison
  };

  void readRange(std::string_view pattern, size_t& at);
  void readComparison(std::string_view pattern, size_t& at);
  // The place behind what the element takes at a place of the text; npos when it does not fit there.
  static size_t placeBehind(const element_t& element, std::string_view text, size_t at);

  std::vector<element_t> elements_;
};

}  // namespace kavit
