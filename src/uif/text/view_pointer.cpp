// What moves, clicks and drags do in a text view.
#include <algorithm>
#include <utility>

#include "uif/text/view.h"

namespace kavit::uif {

namespace {

constexpr int THIRD_CLICK_TIME = 60;

// The result is the position under the pointer.
text_position_t trackPointer(uiftext_view_t& view, int x, int y) {
  // Left of the text the pointer counts as outside, and tvMoveCursor then does nothing. During a
  // drag it counts as inside anywhere, so that the drag can go on.
  view.pointerInText = x >= view.textLeft || view.dragAnchor;
  // A pointer outside the rows gets the nearest one. With top 400 and glyphs 16 high, y = 370
  // gives 29 / 16, row 1.
  const int row = std::clamp((view.top - 1 - y) / view.glyphHeight, 0, view.rows - 1);
  const int column = std::clamp((x - view.textLeft) / view.glyphWidth, 0, view.columns - 1);
  const text_position_t position{view.first.line + row, view.first.column + column};
  view.notify(view.callbacks.pointer, position.line, position.column,
              x >= view.textLeft && textCharacterAt(*view.text, position) != '\0');
  return position;
}

}  // namespace

void tvOnMove(uiftext_view_t& view, int x, int y) {
  const text_position_t position = trackPointer(view, x, y);
  if (view.dragAnchor) tvMoveCursor(view, position);
}

void tvOnClick(uiftext_view_t& view, int x, int y, bool extend, int time) {
  text_position_t position = trackPointer(view, x, y);
  position.line = std::min(position.line, view.text->lineCount());
  // A click behind a line's end puts the cursor right after the last character, whereas moves and
  // drags may leave it further out.
  position.column = std::min(position.column, textDisplayLength(*view.text, position.line) + 1);
  tvMoveCursor(view, position);

  // Any click uses the mark up, so only the first click after a double click can select the line.
  // It must also be on the same line and come in time.
  const auto word = std::exchange(view.wordClick, std::nullopt);
  if (extend)
    tvExtendSelection(view);
  else if (word && word->line == position.line && time - word->time <= THIRD_CLICK_TIME)
    tvSelectLine(view);
  else
    tvClearSelection(view);
}

void tvOnDoubleClick(uiftext_view_t& view, int x, int y, int time) {
  tvClearSelection(view);
  tvMoveCursor(view, trackPointer(view, x, y));
  if (view.pointerInText && !view.blockSelection && tvSelectWord(view))
    view.wordClick = {view.cursor().line, time};
}

void tvOnStartDrag(uiftext_view_t& view, int x, int y) {
  tvMoveCursor(view, trackPointer(view, x, y));
  // A block selection was started by its key and already has an anchor, so the drag only moves the
  // cursor.
  if (view.blockSelection || !view.pointerInText) return;
  // Keys are ignored until tvOnEndDrag, or tvLeaveText if the text goes away first, turns them on
  // again.
  view.keysEnabled = false;
  tvStartDragSelection(view);
}

void tvOnEndDrag(uiftext_view_t& view, int x, int y) {
  if (!view.dragAnchor) return;
  tvMoveCursor(view, trackPointer(view, x, y));
  // Letting go of the button does not end a block selection; the copy or cut key does.
  if (view.blockSelection) return;
  tvEndDragSelection(view);
  view.keysEnabled = true;
}

}  // namespace kavit::uif
