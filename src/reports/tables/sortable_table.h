// A report that the user sees as a list and sorts by its columns before it goes into the report file. It
// holds only texts and numbers, so it outlives any change of the design.
#pragma once

#include <span>
#include <string>
#include <variant>
#include <vector>

namespace kavit {

// Compared part by part: numbers rising, names in natural order.
using sort_key_t = std::vector<std::variant<double, std::string>>;

// As parts of a key.
constexpr double largestFirst(double value) {
  return -value;
}
constexpr double trueFirst(bool value) {
  return value ? 0 : 1;
}

using table_line_t = std::vector<std::string>;  // a text for each column

struct table_row_t {
  std::vector<sort_key_t> keys;     // for each column
  std::vector<table_line_t> lines;  // in the list
  std::string text;                 // in the report file; a tab ends a column that long names make wider
};

class sortable_table_t {
 public:
  std::string title;
  int notWrittenMessage = 0;  // the number of what is said when the report file cannot be written
  std::string heading;        // in the report file, with tabs for the same columns
  std::vector<table_row_t> rows;
  table_row_t footer;  // stays below the rows

  // Rows that are equal in the column keep their order.
  void sortBy(size_t column);
  std::vector<std::span<const std::string>> lines() const;
  std::string text() const;
};

}  // namespace kavit
