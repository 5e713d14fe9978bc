// A text as lines of columns: tabs become blanks, and bar markers become a mark on the characters between
// them. Drawing and measuring both start from here.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "display/state/attribute_state.h"

namespace kavit::display {

struct text_line_t {
  int number = 0;          // in the whole text, from 0
  std::string before;      // the columns of this line that come before the start
  std::string characters;  // one a column
  std::string bars;        // for each of them BAR_CHARACTER or PLAIN_CHARACTER

  int64_t firstColumn() const { return std::ssize(before); }
  int64_t endColumn() const { return firstColumn() + std::ssize(characters); }
};

// The lines from character `start` on; at least one.
std::vector<text_line_t> linesOf(std::string_view text, size_t start, bar_markers_t markers);

}  // namespace kavit::display
