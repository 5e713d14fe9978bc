// The lines of a text object and everything that edits them. It knows nothing of views.
//
// A line is a row of cells, one for each display column, each with its own colour and font. The attribute
// codes of printed text and of files exist only on the way in and out.
#pragma once

#include <algorithm>
#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uif/text.h"

namespace kavit::uif {

constexpr char TAB_CELL = 30;
constexpr char FILL_CELL = 31;  // behind a tab, up to its stop

struct text_style_t {
  uint8_t colour = 0, font = 0;
  uint8_t& attribute(int type) { return type == UIFTEXT_FONT ? font : colour; }
  friend bool operator==(const text_style_t&, const text_style_t&) = default;
};

// One character in UTF-8, or a byte that is none.
class text_character_t {
 public:
  constexpr text_character_t(char byte) : bytes_{byte} {}
  explicit text_character_t(std::string_view bytes) { std::ranges::copy(bytes, bytes_.begin()); }
  std::string_view bytes() const {
    return {bytes_.begin(), std::find(bytes_.begin() + 1, bytes_.end(), '\0')};
  }
  friend bool operator==(const text_character_t&, const text_character_t&) = default;

 private:
  std::array<char, 4> bytes_{};
};

struct text_cell_t {
  text_character_t character = ' ';
  text_style_t style;
};

struct text_line_t {
  std::vector<text_cell_t> cells;
  text_style_t atStart, atEnd;  // what is written in front of the cells, or behind them, takes these
};

struct text_position_t {
  int line = 1, column = 1;
  friend auto operator<=>(const text_position_t&, const text_position_t&) = default;
};

// Both ends belong to it. The end column UIFTEXT_END takes in the line break.
struct text_range_t {
  text_position_t start, end;
};

// A piece of a text: a line break stands between any two of its lines.
using text_fragment_t = std::vector<text_line_t>;

struct text_store_t {
  std::vector<text_line_t> lines = std::vector<text_line_t>(1);
  text_position_t position{};         // where the next character is written; may lie outside the text
  std::optional<text_style_t> pen{};  // set by printed codes, until the position jumps
  int widestLine = 1;                 // ever, with two bytes for each change of an attribute
  bool overwrite = false;
  int tabWidth = 4;

  int lineCount() const { return static_cast<int>(lines.size()); }
};

// A line outside the text is empty, and a cell outside a line is a zero. Of a character it is the first byte.
const text_line_t& textGetLine(const text_store_t& text, int line);
int textDisplayLength(const text_store_t& text, int line);
char textCharacterAt(const text_store_t& text, text_position_t position);
// UIFTEXT_END becomes the last line, and the column behind the line's end.
text_position_t textResolve(const text_store_t& text, text_position_t position);
// None unless it lies in the text. The end line UIFTEXT_END becomes the last line, with all its columns.
std::optional<text_range_t> textCheckedRange(const text_store_t& text, text_position_t start,
                                             text_position_t end);

void textSetPosition(text_store_t& text, text_position_t position);
// Writes at the position and moves it on. Newlines, tabs and attribute codes take effect.
void textInsert(text_store_t& text, std::string_view bytes);
void textInsertFragment(text_store_t& text, const text_fragment_t& fragment);
void textSetTabWidth(text_store_t& text, int width);

text_fragment_t textCopyRange(const text_store_t& text, const text_range_t& range);
// All in front of the write position.
text_fragment_t textWrittenPart(const text_store_t& text);
// Plain characters, with tabs and newlines. `raw` leaves a tab as its cells.
std::string textGetRange(const text_store_t& text, const text_range_t& range, bool raw = false);
// Lines that the range covers whole disappear; what is left of its first and last line is not joined.
void textDeleteRange(text_store_t& text, const text_range_t& range);
// Moves the next line to the position, which lies at or behind the end of its line.
void textJoinLines(text_store_t& text, text_position_t position);
// `onwards`: for what is written behind the range's last line, too.
void textSetRangeAttribute(text_store_t& text, const text_range_t& range, int type, int index,
                           bool onwards = false);

// The form that a file holds.
std::string textFileContents(const text_store_t& text, bool keepAttributes);

}  // namespace kavit::uif
