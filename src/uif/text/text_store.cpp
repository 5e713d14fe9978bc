/*
 * Stores a text as lines of cells, one for each column, each a character with its style. A tab is
 * a TAB_CELL followed by FILL_CELLs up to its stop, so edits that shift cells lay out the line's
 * tabs again. Inserted bytes are split into plain runs, line breaks and attribute codes, and go to
 * the write position, which may lie beyond the text until reachPosition makes room. They take the
 * pen's style or, without a pen, one from the surroundings. A text must keep at least one line, on
 * which lines.back() relies.
 */
#include "uif/text/text_store.h"

#include <algorithm>
#include <span>
#include <utility>

#include "runtime/text/letters.h"

namespace kavit::uif {

namespace {

constexpr int CODE_BYTES = 2;

int lengthOf(const text_line_t& line) {
  return static_cast<int>(line.cells.size());
}

// The cells of one line that lie in a range, as indexes from..to, the latter excluded.
struct cell_span_t {
  int from, to;
};

// Turns columns, which count from 1 and include the end, into indexes: columns 2 to 4 of a line of
// 6 cells give 1 and 4. Lines between the first and the last are taken whole. From column 1, an
// end column of 0 gives an empty span, which textWrittenPart needs.
cell_span_t cellsOfLine(const text_store_t& text, const text_range_t& range, int line) {
  const int length = textDisplayLength(text, line);
  const int from = line == range.start.line ? std::min(range.start.column - 1, length) : 0;
  const bool endsInside = line == range.end.line && range.end.column != UIFTEXT_END;
  return {from, endsInside ? std::clamp(range.end.column, from, length) : length};
}

// Measures the line with a code of two bytes for each change of style: 5 cells of which only the
// third is coloured give 5 + 2 * 2 = 9. The maximum only grows here.
void noteWidth(text_store_t& text, const text_line_t& line) {
  int stored = lengthOf(line);
  text_style_t style = line.atStart;
  const auto changeTo = [&](text_style_t next) {
    stored += CODE_BYTES * ((next.colour != style.colour) + (next.font != style.font));
    style = next;
  };
  for (const text_cell_t& cell : line.cells) changeTo(cell.style);
  changeTo(line.atEnd);
  text.widestLine = std::max(text.widestLine, stored);
}

// Gives every tab its fill. The result is where the cell that had the index `tracked` stands afterwards.
int layOutTabs(text_line_t& line, int tabWidth, int tracked = 0) {
  const auto isTabPart = [](const text_cell_t& cell) {
    return cell.character == TAB_CELL || cell.character == FILL_CELL;
  };
  if (std::ranges::none_of(line.cells, isTabPart)) return tracked;
  const std::vector<text_cell_t> old = std::move(line.cells);
  line.cells.clear();
  int moved = 0;
  // Old fills are dropped and new ones counted out. With a width of 4, ab, a tab and c put the tab
  // at index 2; one fill brings the length to 4, and c lands at index 4. A tracked index of 3,
  // just behind the tab, becomes 4. Fills whose tab is gone vanish here.
  for (int index = 0; const text_cell_t& cell : old) {
    if (cell.character != FILL_CELL) line.cells.push_back(cell);
    while (cell.character == TAB_CELL && lengthOf(line) % tabWidth != 0)
      line.cells.push_back({FILL_CELL, cell.style});
    if (++index == tracked) moved = lengthOf(line);
  }
  return moved;
}

// The line of the write position, with lines and blanks added so that the position exists.
text_line_t& reachPosition(text_store_t& text) {
  if (text.position.line > text.lineCount()) {
    const text_style_t style = text.lines.back().atEnd;
    text.lines.resize(text.position.line, {{}, style, style});
  }
  text_line_t& line = text.lines[text.position.line - 1];
  if (text.position.column - 1 > lengthOf(line))
    line.cells.resize(text.position.column - 1, {' ', line.atEnd});
  return line;
}

text_style_t writingStyle(const text_store_t& text) {
  if (text.pen) return *text.pen;
  if (text.position.line > text.lineCount()) return text.lines.back().atEnd;
  const text_line_t& line = textGetLine(text, text.position.line);
  if (text.position.column > lengthOf(line)) return line.atEnd;
  return text.position.column == 1 ? line.atStart : line.cells[text.position.column - 2].style;
}

void putCells(text_store_t& text, std::span<const text_cell_t> cells) {
  // Writing nothing must not make the text grow to a position beyond it.
  if (cells.empty()) return;
  text_line_t& line = reachPosition(text);
  const int index = text.position.column - 1;
  const int count = static_cast<int>(cells.size());
  auto at = line.cells.begin() + index;
  if (text.overwrite) at = line.cells.erase(at, at + std::min(count, lengthOf(line) - index));
  line.cells.insert(at, cells.begin(), cells.end());
  // A tab put into an empty line with a width of 4 passes 0 + 1, gets 4 back and leaves the
  // position in column 5.
  text.position.column = layOutTabs(line, text.tabWidth, index + count) + 1;
  noteWidth(text, line);
}

void putLineBreak(text_store_t& text) {
  // Must be read before textSetPosition drops the pen.
  const text_style_t style = writingStyle(text);
  text_line_t& line = reachPosition(text);
  const auto at = line.cells.begin() + (text.position.column - 1);
  text_line_t rest{{at, line.cells.end()}, style, line.atEnd};
  line.cells.erase(at, line.cells.end());
  line.atEnd = style;
  // When inserting, the rest becomes a new line, whose tabs need new fills because it now starts
  // at column 1. When overwriting, the rest is dropped and writing goes on in the line below.
  if (!text.overwrite) {
    layOutTabs(rest, text.tabWidth);
    text.lines.insert(text.lines.begin() + text.position.line, std::move(rest));
  }
  textSetPosition(text, {text.position.line + 1, 1});
  reachPosition(text);
}

// A code holds up to the next change of the same attribute in its line.
void putCode(text_store_t& text, int type, uint8_t index) {
  text_style_t style = writingStyle(text);
  const uint8_t before = std::exchange(style.attribute(type), index);
  text.pen = style;
  text_line_t& line = reachPosition(text);
  for (text_cell_t& cell : std::span(line.cells).subspan(text.position.column - 1)) {
    // Cells with the colours 0 0 3 0 and a code for colour 5 at column 1 become 5 5 3 0: the
    // change ends at the 3, and atEnd stays as it is.
    if (cell.style.attribute(type) != before) return;
    cell.style.attribute(type) = index;
  }
  // When no later change stands in the way the end style follows, so that the attribute still
  // holds after a line break has dropped the pen.
  if (line.atEnd.attribute(type) == before) line.atEnd.attribute(type) = index;
}

void appendPlain(std::string& characters, text_character_t character) {
  if (character == TAB_CELL)
    characters += '\t';
  else if (character != FILL_CELL)
    characters += character.bytes();
}

text_character_t characterAtStart(std::string_view text) {
  if (text.starts_with('\t')) return TAB_CELL;
  return text_character_t(text.substr(0, lengthOfFirstLetter(text)));
}

}  // namespace

const text_line_t& textGetLine(const text_store_t& text, int line) {
  static const text_line_t empty;
  return line >= 1 && line <= text.lineCount() ? text.lines[line - 1] : empty;
}

int textDisplayLength(const text_store_t& text, int line) {
  return lengthOf(textGetLine(text, line));
}

char textCharacterAt(const text_store_t& text, text_position_t position) {
  const text_line_t& line = textGetLine(text, position.line);
  if (position.column < 1 || position.column > lengthOf(line)) return '\0';
  return line.cells[position.column - 1].character.bytes().front();
}

text_position_t textResolve(const text_store_t& text, text_position_t position) {
  if (position.line == UIFTEXT_END) position.line = text.lineCount();
  if (position.column == UIFTEXT_END) position.column = textDisplayLength(text, position.line) + 1;
  return position;
}

std::optional<text_range_t> textCheckedRange(const text_store_t& text, text_position_t start,
                                             text_position_t end) {
  if (end.line == UIFTEXT_END) end = {text.lineCount(), UIFTEXT_END};
  // Built before the end column is resolved, so that UIFTEXT_END survives in the result, where
  // copying and deleting take it to include the line break. The resolved column serves only the
  // checks. An empty line counts as having one column, or no range could start or end there.
  const text_range_t range{start, end};
  const auto lastColumn = [&](int line) { return std::max(textDisplayLength(text, line), 1); };
  const auto exists = [&](text_position_t at) {
    return at.line >= 1 && at.line <= text.lineCount() && at.column >= 1 && at.column <= lastColumn(at.line);
  };
  if (end.column == UIFTEXT_END) end.column = lastColumn(end.line);
  return exists(start) && exists(end) && start <= end ? std::optional(range) : std::nullopt;
}

void textSetPosition(text_store_t& text, text_position_t position) {
  text.position = {std::max(position.line, 1), std::max(position.column, 1)};
  // The next writing takes its style from the new place.
  text.pen.reset();
}

void textInsert(text_store_t& text, std::string_view bytes) {
  // The zero ends the set for find_first_of and is not itself searched for.
  constexpr char SPECIAL[] = {'\n', UIFTEXT_FONT, UIFTEXT_COLOUR, '\0'};
  std::vector<text_cell_t> cells;
  while (!bytes.empty()) {
    const std::string_view plain = bytes.substr(0, bytes.find_first_of(SPECIAL));
    const text_style_t style = writingStyle(text);
    cells.clear();
    for (std::string_view rest = plain; !rest.empty(); rest.remove_prefix(lengthOfFirstLetter(rest)))
      cells.push_back({characterAtStart(rest), style});
    putCells(text, cells);
    bytes.remove_prefix(plain.size());
    if (bytes.starts_with('\n')) {
      putLineBreak(text);
      bytes.remove_prefix(1);
    } else if (bytes.size() >= CODE_BYTES) {
      // The second byte is an index whatever its value, so one that equals a line break does not
      // break the line.
      putCode(text, bytes[0], static_cast<uint8_t>(bytes[1]));
      bytes.remove_prefix(CODE_BYTES);
    } else {
      return;  // the end, or a code without its index
    }
  }
}

void textInsertFragment(text_store_t& text, const text_fragment_t& fragment) {
  const text_style_t style = writingStyle(text);
  for (const text_line_t& line : fragment) {
    // Set again for each line, as putLineBreak drops the pen. The cells bring their own styles;
    // this one is for the breaks and for what is printed afterwards.
    text.pen = style;
    if (&line != &fragment.front()) putLineBreak(text);
    putCells(text, line.cells);
  }
  text.pen = style;
}

void textSetTabWidth(text_store_t& text, int width) {
  text.tabWidth = width;
  for (text_line_t& line : text.lines) {
    layOutTabs(line, width);
    noteWidth(text, line);
  }
}

text_fragment_t textCopyRange(const text_store_t& text, const text_range_t& range) {
  text_fragment_t fragment;
  for (int line = range.start.line; line <= range.end.line; ++line) {
    const auto cells = textGetLine(text, line).cells.begin();
    const auto [from, to] = cellsOfLine(text, range, line);
    fragment.emplace_back().cells.assign(cells + from, cells + to);
  }
  // An empty last line stands for the final break: the lines ab and cd, copied whole up to
  // UIFTEXT_END, give ab, cd and an empty line, from which textGetRange makes 6 bytes.
  if (range.end.column == UIFTEXT_END) fragment.emplace_back();
  return fragment;
}

text_fragment_t textWrittenPart(const text_store_t& text) {
  // With the position in column 1 the end column is 0 and the last line comes out empty, which
  // keeps the break before it.
  return textCopyRange(text, {{1, 1}, {text.position.line, text.position.column - 1}});
}

std::string textGetRange(const text_store_t& text, const text_range_t& range, bool raw) {
  std::string characters;
  const text_fragment_t fragment = textCopyRange(text, range);
  for (const text_line_t& line : fragment) {
    if (&line != &fragment.front()) characters += '\n';
    for (const text_cell_t& cell : line.cells)
      if (raw)
        characters += cell.character.bytes();
      else
        appendPlain(characters, cell.character);
  }
  return characters;
}

void textDeleteRange(text_store_t& text, const text_range_t& range) {
  const int lastLine = std::min(range.end.line, text.lineCount());
  for (int number = range.start.line; number <= lastLine; ++number) {
    text_line_t& line = text.lines[number - 1];
    const auto [from, to] = cellsOfLine(text, range, number);
    line.cells.erase(line.cells.begin() + from, line.cells.begin() + to);
    layOutTabs(line, text.tabWidth);
  }
  const int firstGone = range.start.column == 1 ? range.start.line : range.start.line + 1;
  const int lastGone = range.end.column == UIFTEXT_END ? lastLine : lastLine - 1;
  if (firstGone <= lastGone)
    text.lines.erase(text.lines.begin() + (firstGone - 1), text.lines.begin() + lastGone);
  if (text.lines.empty()) text.lines.emplace_back();
}

void textJoinLines(text_store_t& text, text_position_t position) {
  // Lines count from 1, so as an index position.line names the line below, which must exist.
  const text_line_t next = std::move(text.lines[position.line]);
  text.lines.erase(text.lines.begin() + position.line);
  textSetPosition(text, position);
  putCells(text, next.cells);
  text.lines[position.line - 1].atEnd = next.atEnd;
  textSetPosition(text, position);
}

void textSetRangeAttribute(text_store_t& text, const text_range_t& range, int type, int index, bool onwards) {
  const auto apply = [&](text_style_t& style) { style.attribute(type) = static_cast<uint8_t>(index); };
  for (int number = range.start.line; number <= range.end.line; ++number) {
    text_line_t& line = text.lines[number - 1];
    auto [from, to] = cellsOfLine(text, range, number);
    // A tab is never cut.
    while (from > 0 && textCharacterAt(text, {number, from + 1}) == FILL_CELL) --from;
    while (textCharacterAt(text, {number, to + 1}) == FILL_CELL) ++to;
    for (int cell = from; cell < to; ++cell) apply(line.cells[cell].style);
    // The styles at a line's start and end belong to the breaks. Those inside the range change
    // with it; the one behind the range changes only with onwards.
    if (number > range.start.line) apply(line.atStart);
    if (number < range.end.line || onwards) apply(line.atEnd);
    noteWidth(text, line);
  }
  // A pen left from before would win over the new attribute at the next writing.
  text.pen.reset();
}

std::string textFileContents(const text_store_t& text, bool keepAttributes) {
  std::string contents;
  text_style_t style;
  const auto changeTo = [&](text_style_t next) {
    if (!keepAttributes) return;
    if (next.colour != style.colour) contents += {UIFTEXT_COLOUR, static_cast<char>(next.colour)};
    if (next.font != style.font) contents += {UIFTEXT_FONT, static_cast<char>(next.font)};
    style = next;
  };
  for (const text_line_t& line : text.lines) {
    for (const text_cell_t& cell : line.cells) {
      changeTo(cell.style);
      appendPlain(contents, cell.character);
    }
    // Put before the break, so that a change of style behind the last cell is written too. The
    // style then carries over into the next line without a new code.
    changeTo(line.atEnd);
    contents += '\n';
  }
  return contents;
}

}  // namespace kavit::uif
