// What a text view shows of its text, and where its cursor is.
#include <algorithm>

#include "uif/text/view.h"

namespace kavit::uif {

namespace {

text_position_t lastPage(const uiftext_view_t& view) {
  // The first line and column that put the text's end at the view's edge: 100 lines in 20 rows
  // give 81. A text smaller than the view gives 1.
  return {std::max(view.text->lineCount() - view.rows + 1, 1),
          std::max(view.text->widestLine - view.columns + 1, 1)};
}

// A view that stands beyond `last` already may stay there.
int scrolled(int first, int by, int last) {
  // With a last page at 81 and a view at 95, a step down stays at 95 and a step up gives 94, not a
  // jump back to 81.
  return std::clamp(first + by, 1, std::max(first, last));
}

}  // namespace

void tvScrollTo(uiftext_view_t& view, text_position_t first) {
  if (first.line == UIFTEXT_END) first.line = lastPage(view).line;
  if (first.column == UIFTEXT_END) first.column = lastPage(view).column;
  view.first = {std::max(first.line, 1), std::max(first.column, 1)};
}

void tvScrollBy(uiftext_view_t& view, int lines, int columns) {
  const text_position_t last = lastPage(view);
  view.first = {scrolled(view.first.line, lines, last.line),
                scrolled(view.first.column, columns, last.column)};
}

void tvShowAppendedLine(uiftext_view_t& view, int line) {
  if (!view.suspended && line > view.lastLine()) view.first.line = line - view.rows + 1;
}

void tvMoveCursor(uiftext_view_t& view, text_position_t target, bool snap) {
  if (!view.pointerInText) return;
  target.line = std::clamp(target.line, 1, view.text->lineCount());
  target.column = std::clamp(target.column, 1, view.text->widestLine + 1);
  // A move ends the colour and font chosen for typing, so typeCharacter and breakLine copy them
  // before they move the cursor.
  view.typingColour = view.typingFont = std::nullopt;

  // The cursor may not rest on a tab's fill. With a tab at column 3 and fill in 4 to 8, a snapping
  // step right from 3 goes on to 9; other moves into the fill fall back to 3.
  const int step = snap && target > view.cursor() ? 1 : -1;
  while (textCharacterAt(*view.text, target) == FILL_CELL) target.column += step;

  // Scrolls just as far as needed to bring the target into sight. This has to come before the
  // cursor's row and column, which count from the view's first line and column.
  view.first.line = std::clamp(view.first.line, target.line - view.rows + 1, target.line);
  view.first.column = std::clamp(view.first.column, target.column - view.columns + 1, target.column);
  view.cursorRow = target.line - view.first.line;
  view.cursorColumn = target.column - view.first.column;
  tvSyncWritePosition(view);
}

void tvSyncWritePosition(uiftext_view_t& view) {
  textSetPosition(*view.text, view.cursor());
}

void tvFollowWritePosition(uiftext_view_t& view) {
  const int row = view.text->position.line - view.first.line;
  const int column = view.text->position.column - view.first.column;
  if (row < 0 || row >= view.rows || column < 0 || column >= view.columns) return;
  view.cursorRow = row;
  view.cursorColumn = column;
}

bool tvCursorShown(const uiftext_view_t& view) {
  return view.active && view.cursorEnabled && view.pointerInText && view.editable && view.regions.empty() &&
         !view.dragAnchor;
}

void tvReportCursor(uiftext_view_t& view) {
  const text_position_t cursor = view.cursor();
  if (!view.pointerInText || view.reportedCursor == cursor) return;
  view.reportedCursor = cursor;
  view.notify(view.callbacks.cursorMoved, cursor.line, cursor.column,
              cursor.column <= textDisplayLength(*view.text, cursor.line));
}

}  // namespace kavit::uif
