// The editing keys of a text view.
#include <algorithm>

#include "uif/input/editing_keys.h"
#include "uif/text/view.h"

namespace kavit::uif {

namespace {

// Keypad keys whose only effect is that the selection goes.
constexpr uint8_t CLEARING_KEYS[] = {195, 196, 197, 199, 201, 202, 206};

int lengthOfLine(const uiftext_view_t& view, int line) {
  return textDisplayLength(*view.text, line);
}

void moveCursorBy(uiftext_view_t& view, int lines, int columns) {
  // Only sideways moves snap over a tab's fill. Up and down go back to the tab itself when they
  // meet fill.
  tvClearSelection(view);
  tvMoveCursor(view, {view.cursor().line + lines, view.cursor().column + columns}, lines == 0);
}

// A read-only view only gives the selection up. The result says whether it began with a whole line.
bool dropSelection(uiftext_view_t& view) {
  if (view.regions.empty()) return false;
  // A copy, because both branches below empty view.regions. The cursor ends at the start of the
  // selection either way.
  const text_region_t first = view.regions.front();
  if (view.editable) {
    tvDeleteSelection(view);
  } else {
    tvClearSelection(view);
    tvMoveCursor(view, first.range.start);
  }
  return first.kind == UIFTEXTselection_t::line;
}

struct typing_style_t {
  std::optional<int> colour, font;
};

void write(uiftext_view_t& view, char character, const typing_style_t& style) {
  const text_position_t start = view.text->position;
  textInsert(*view.text, {&character, 1});
  // The write position before and after the insert bounds what was written. Ranges include their
  // end, hence the minus one: a character put at column 5 leaves the position at 6 and gives the
  // range 5 to 5.
  const text_position_t end = view.text->position;
  const text_range_t written{start, {end.line, end.column - 1}};
  if (style.colour) textSetRangeAttribute(*view.text, written, UIFTEXT_COLOUR, *style.colour);
  if (style.font) textSetRangeAttribute(*view.text, written, UIFTEXT_FONT, *style.font);
}

void typeCharacter(uiftext_view_t& view, char character) {
  if (view.blockSelection) return;
  // Taken before dropSelection, whose cursor move resets both values.
  const typing_style_t style{view.typingColour, view.typingFont};
  if (dropSelection(view)) {
    // Deleting a whole line takes its line break too, so the typed character gets a new line of
    // its own. The insert leaves the write position behind the break; the sync brings it back to
    // the cursor, on the empty line.
    textInsert(*view.text, "\n");
    tvSyncWritePosition(view);
  }
  write(view, character, style);
  tvMoveCursor(view, view.text->position, true);
}

void breakLine(uiftext_view_t& view) {
  const typing_style_t style{view.typingColour, view.typingFont};
  dropSelection(view);
  // Worked out before the scroll below, which changes the text position that the cursor's row
  // stands for. In a read-only view nothing is written and the cursor just goes to the next line.
  const int nextLine = view.cursor().line + 1;
  if (view.editable) write(view, '\n', style);
  // From the bottom row the view moves on by half its height, so that typing does not scroll at
  // each further line.
  if (view.cursorRow == view.rows - 1) tvScrollBy(view, view.rows / 2, 0);
  tvMoveCursor(view, {nextLine, 1});
}

// With the fill of a tab.
void deleteCharacter(uiftext_view_t& view, text_position_t position) {
  // A tab at column 3 with fill in 4 to 8 is deleted as the range 3 to 8, since fill left without
  // its tab would be a cell the cursor cannot rest on.
  text_range_t range{position, position};
  while (textCharacterAt(*view.text, {position.line, range.end.column + 1}) == FILL_CELL) ++range.end.column;
  textDeleteRange(*view.text, range);
}

void deleteLineBreakBefore(uiftext_view_t& view, int line) {
  // Just behind the last character of the line above, where the two lines meet. It is measured
  // before the join, which makes that line longer.
  const text_position_t joint{line - 1, lengthOfLine(view, line - 1) + 1};
  if (view.editable && line <= view.text->lineCount()) {
    textJoinLines(*view.text, joint);
    // In the top row the line above was out of sight, so the view goes back by a third of its
    // height: 6 lines of 20. tvOnKey ignores keys while keysPaused is set.
    view.keysPaused = view.cursorRow == 0;
    if (view.keysPaused) tvScrollBy(view, -view.rows / 3, 0);
  }
  tvMoveCursor(view, joint);
}

void deleteBackward(uiftext_view_t& view) {
  if (!view.regions.empty()) {
    dropSelection(view);
    return;
  }
  text_position_t position = view.cursor();
  if (position.column == 1) {
    if (position.line > 1) deleteLineBreakBefore(view, position.line);
    return;
  }
  // Goes left at least once and on through fill, so that it ends on the tab itself. Behind the
  // line's end nothing is deleted and only the cursor moves.
  do --position.column;
  while (textCharacterAt(*view.text, position) == FILL_CELL);
  if (view.editable && position.column <= lengthOfLine(view, position.line)) {
    deleteCharacter(view, position);
    // The same pause and scroll as for lines, sideways: with 80 columns, a cursor in the leftmost
    // 26 of a view that is scrolled right moves the view 26 columns back.
    view.keysPaused = view.first.column > 1 && view.cursorColumn < view.columns / 3;
    if (view.keysPaused) tvScrollBy(view, 0, -view.columns / 3);
  }
  tvMoveCursor(view, position);
}

void deleteForward(uiftext_view_t& view) {
  const text_position_t cursor = view.cursor();
  // Unlike deleteBackward, this only gives a selection up and leaves its text in place. Without
  // one, it deletes the character at the cursor or, behind the line's end, joins the next line on
  // at the cursor's column.
  if (!view.regions.empty() || !view.editable)
    tvClearSelection(view);
  else if (cursor.column <= lengthOfLine(view, cursor.line))
    deleteCharacter(view, cursor);
  else if (cursor.line < view.text->lineCount())
    textJoinLines(*view.text, cursor);
}

void deleteLine(uiftext_view_t& view) {
  const text_position_t cursor = view.cursor();
  if (!view.regions.empty() || !view.editable) {
    tvClearSelection(view);
    return;
  }
  textDeleteRange(*view.text, {{cursor.line, 1}, {cursor.line, UIFTEXT_END}});
  if (view.text->lineCount() < view.lastLine()) tvScrollBy(view, -1, 0);  // the view stays full
  // The position was saved before the scroll, so the cursor stays on the same line number, which
  // now holds the following line. If the last line was deleted, tvMoveCursor limits it to the new
  // last one.
  tvMoveCursor(view, cursor);
}

void copy(uiftext_view_t& view, text_store_t& clipboard) {
  // A block selection is still a drag until now; ending it makes it a region that can be copied.
  if (view.blockSelection) tvEndDragSelection(view);
  if (view.regions.empty()) return;
  const text_position_t end = view.regions.back().range.end;
  // The cursor goes just behind the region added last, and to the start of the next line if that
  // region ran to its line's end. This must come before tvCopySelection, which clears the regions.
  tvMoveCursor(view, end.column == UIFTEXT_END ? text_position_t{end.line + 1, 1}
                                               : text_position_t{end.line, end.column + 1});
  tvCopySelection(view, clipboard);
}

// The keys that a read-only view takes too. The result is false for any other.
bool handleHarmlessKey(uiftext_view_t& view, uint8_t code, text_store_t& clipboard) {
  switch (code) {
    case key::left:
      moveCursorBy(view, 0, -1);
      return true;
    case key::right:
      moveCursorBy(view, 0, 1);
      return true;
    case key::up:
      moveCursorBy(view, -1, 0);
      return true;
    case key::down:
      moveCursorBy(view, 1, 0);
      return true;
    case key::home:
      moveCursorBy(view, 0, 1 - view.cursor().column);
      return true;
    case key::end:
      // To just behind the last character: on a line of 30 from column 12 this moves by 19, to 31.
      moveCursorBy(view, 0, lengthOfLine(view, view.cursor().line) + 1 - view.cursor().column);
      return true;
    case key::enter:
      breakLine(view);
      return true;
    case key::deleteBackward:
      deleteBackward(view);
      return true;
    case key::deleteForward:
      deleteForward(view);
      return true;
    case key::deleteLine:
      deleteLine(view);
      return true;
    case key::copy:
      copy(view, clipboard);
      return true;
    case key::overwrite:
      tvClearSelection(view);
      view.text->overwrite = !view.text->overwrite;
      return true;
    case key::block:
      view.blockSelection = true;
      tvStartDragSelection(view);
      return true;
    case key::cut:
      // The block is ended even in a read-only view. The false result then leaves the cutting to
      // tvOnKey, which checks view.editable first.
      if (view.blockSelection) tvEndDragSelection(view);
      return false;
    case key::paste:
      return false;
    default:
      if (std::ranges::count(CLEARING_KEYS, code)) tvClearSelection(view);
      // Special keys without a case count as handled, so that tvOnKey does not type them as
      // characters.
      return code >= key::firstSpecial && code <= key::lastSpecial;
  }
}

}  // namespace

bool tvOnKey(uiftext_view_t& view, uint8_t code, text_store_t& clipboard) {
  // The result is false just for an editing key in a read-only view, which onKey answers with an
  // alert. Keys that are ignored here count as accepted.
  if (!view.pointerInText || !view.keysEnabled || view.keysPaused) return true;
  view.wordClick.reset();
  // Inserts go to the text's own write position, which need not be at the cursor: tvScrollBy, for
  // one, changes where the cursor stands without moving it.
  tvSyncWritePosition(view);
  if (handleHarmlessKey(view, code, clipboard)) return true;
  if (!view.editable) return false;
  if (code == key::cut)
    tvCutSelection(view, clipboard);
  else if (code == key::paste)
    tvPaste(view, clipboard);
  else if (code != UIFTEXT_FONT && code != UIFTEXT_COLOUR)
    typeCharacter(view, static_cast<char>(code));
  return true;
}

}  // namespace kavit::uif
