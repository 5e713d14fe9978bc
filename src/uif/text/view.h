// A text view without its window: what part of the text it shows, its cursor and its selections, and what
// keys and the pointer do to them. Nothing here draws; view_painting.h brings the window in line afterwards.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "uif/text/text_store.h"

namespace kavit::uif {

constexpr int TEXT_FONTS = 10;
constexpr int TEXT_COLOURS = 256;

struct text_region_t {
  UIFTEXTselection_t kind = UIFTEXTselection_t::characters;
  text_range_t range;
  text_position_t anchor;  // where extending it starts from
  int id = 0;              // negative when the application made it
};

// One row as it is on the screen.
struct painted_row_t {
  struct cell_t {
    text_character_t character = ' ';
    text_style_t style;
    bool highlighted = false;
    friend bool operator==(const cell_t&, const cell_t&) = default;
  };
  int line = 0;  // 0 behind the end of the text
  std::vector<cell_t> cells;
  std::optional<int> cursorColumn;
  friend bool operator==(const painted_row_t&, const painted_row_t&) = default;
};

struct text_thumb_t {
  int position = 0, size = 0;
  friend bool operator==(const text_thumb_t&, const text_thumb_t&) = default;
};

struct uiftext_view_t {
  int windowId = 0;
  text_store_t* text = nullptr;
  uiftext_t handle = uiftext_t::defaultText;  // of `text`

  bool editable = false, lineNumbers = false, suspended = false;
  bool verticalBar = false, horizontalBar = false;
  int margin = 0;
  int foreground = 0, background = 0, font = 0;
  std::array<int, TEXT_COLOURS> colourMap{};
  std::array<int, TEXT_FONTS> fontMap{};

  // The layout, in the window's coordinates: pixels with y upwards.
  int glyphWidth = 1, glyphHeight = 1;
  int left = 0;      // of the window
  int textLeft = 0;  // behind the line numbers and the margin
  int top = 0;       // just above the first row
  int rows = 1, columns = 1;
  text_position_t first;  // in the top left cell

  int cursorRow = 0,
      cursorColumn = 0;  // from 0 inside the view, so scrolling moves the cursor through the text
  bool active = true, cursorEnabled = true, pointerInText = false, cursorFollowsWriting = false;
  bool cursorDark = false;  // it blinks
  std::optional<text_position_t> reportedCursor;
  std::optional<int> typingColour, typingFont;
  bool keysEnabled = true;
  int lastKey = 0;
  bool keysPaused = false;  // until the view has been painted: a repeating key must not run ahead of a scroll

  std::vector<text_region_t> regions;  // oldest first
  std::optional<text_position_t> dragAnchor;
  bool blockSelection = false;  // the drag was opened by a key and follows the cursor keys
  struct word_click_t {
    int line, time;
  };
  std::optional<word_click_t> wordClick;  // a third click makes it the line

  UIFTEXTcallbacks_t callbacks;
  // Calls to the application wait here until the operation is over, since they may destroy the view.
  std::vector<std::function<void()>> notices;

  std::vector<painted_row_t> painted;  // empty: the window must be cleared
  text_thumb_t verticalThumb, horizontalThumb;

  int lastLine() const { return first.line + rows - 1; }
  int lastColumn() const { return first.column + columns - 1; }
  text_position_t cursor() const { return {first.line + cursorRow, first.column + cursorColumn}; }

  template <class Callback, class... Arguments>
  void notify(const Callback& callback, Arguments... arguments) {
    if (callback)
      notices.emplace_back([callback, window = windowId, arguments...] { callback(window, arguments...); });
  }
};

// All that follows wants a view with a text.

// Scrolling and the cursor (view_cursor.cpp)

void tvScrollTo(uiftext_view_t& view, text_position_t first);
// Not beyond the text.
void tvScrollBy(uiftext_view_t& view, int lines, int columns);
// Keeps a line that was printed at the end of the text in sight.
void tvShowAppendedLine(uiftext_view_t& view, int line);
// Scrolls as needed, and takes the write position along. `snap`: a step forward into a tab goes behind it.
void tvMoveCursor(uiftext_view_t& view, text_position_t target, bool snap = false);
void tvSyncWritePosition(uiftext_view_t& view);
void tvFollowWritePosition(uiftext_view_t& view);
bool tvCursorShown(const uiftext_view_t& view);
void tvReportCursor(uiftext_view_t& view);

// Selections and the clipboard (view_selection.cpp)

// Regions that it overlaps go. The result is its id.
int tvSelectRange(uiftext_view_t& view, const text_range_t& range, UIFTEXTselection_t kind, bool byUser);
bool tvDeselect(uiftext_view_t& view, int id);
void tvClearSelection(uiftext_view_t& view);
bool tvCellSelected(const uiftext_view_t& view, text_position_t cell);
inline bool tvCursorInSelection(const uiftext_view_t& view) {
  return tvCellSelected(view, view.cursor());
}
bool tvSelectWord(uiftext_view_t& view);
void tvSelectLine(uiftext_view_t& view);
// From the first region's anchor to the cursor.
void tvExtendSelection(uiftext_view_t& view);
void tvStartDragSelection(uiftext_view_t& view);
void tvEndDragSelection(uiftext_view_t& view);
// The text goes: so do its regions and a drag that is under way.
void tvLeaveText(uiftext_view_t& view);

void tvCopySelection(uiftext_view_t& view, text_store_t& clipboard);
// These two leave the cursor where the selection began.
void tvCutSelection(uiftext_view_t& view, text_store_t& clipboard);
void tvDeleteSelection(uiftext_view_t& view);
void tvPaste(uiftext_view_t& view, const text_store_t& clipboard);

// The pointer (view_pointer.cpp). `time` is in hundredths of a second.

void tvOnMove(uiftext_view_t& view, int x, int y);
void tvOnClick(uiftext_view_t& view, int x, int y, bool extend, int time);
void tvOnDoubleClick(uiftext_view_t& view, int x, int y, int time);
void tvOnStartDrag(uiftext_view_t& view, int x, int y);
void tvOnEndDrag(uiftext_view_t& view, int x, int y);

// The editing keys (view_keys.cpp). The result is false when the key would have changed a read-only text.
bool tvOnKey(uiftext_view_t& view, uint8_t key, text_store_t& clipboard);

}  // namespace kavit::uif
