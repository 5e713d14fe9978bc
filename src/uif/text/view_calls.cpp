// The entries that make, change and ask about text views.
#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "uif/drawing/attributes.h"
#include "uif/events.h"
#include "uif/text/registry.h"
#include "uif/text/view_painting.h"
#include "uif/text/view_window.h"
#include "uif/windows/window.h"

namespace kavit {

using namespace uif;

namespace {

// Both the world and the part of it shown at opening are squares of this side, with y running
// upwards from 0 at the bottom.
constexpr coord_t WORLD_SIZE = 2000;

// Gives `read` a constant view and passes its result on. A getter's plain value and
// UIFTEXT_NO_VIEW thus come back through the same int, and without a view the caller's output
// parameters stay untouched.
template <class Read>
int readView(int windowId, Read read) {
  const uiftext_view_t* view = findView(windowId);
  return view ? read(*view) : UIFTEXT_NO_VIEW;
}

// For flags that need nothing but the assignment. Line numbers change the layout as well, so
// UIFTEXTshowLineNumbers calls tvLayout itself instead of coming through here.
int setOption(int windowId, bool uiftext_view_t::*option, bool on) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    view.*option = on;
    return 0;
  });
}

int answer(int firstValue, int secondValue, int& first, int& second) {
  first = firstValue;
  second = secondValue;
  return 0;
}

// A view has one cell size for all its fonts, so the width must match exactly, while the height
// may be one off. With glyphs of 8 by 16, a font of 8 by 17 passes and one of 9 by 16 does not. A
// font whose size cannot be had is refused.
bool fontFits(const uiftext_view_t& view, int font) {
  int width = 0, height = 0;
  return UIFgetFontGlyphSize(font, width, height) == UIF_OK && width == view.glyphWidth &&
         std::abs(height - view.glyphHeight) <= 1;
}

}  // namespace

int UIFTEXTcreateWindow(int windowId, int parentId, std::string_view title, bool border, int x1, int y1,
                        int x2, int y2) {
  // A pane with an empty title gets a default UIFtitle_t, whereas a window without a parent gets
  // the empty title itself.
  const UIFtitle_t shownTitle = title.empty() && parentId != UIF_NONE ? UIFtitle_t() : title;
  int error = parentId == UIF_NONE ? UIFcreateWindow(windowId, UIF_NONE, 0, shownTitle, UIF_NONE, "")
                                   : UIFcreatePane(windowId, parentId, shownTitle, true);
  if (!error)
    error =
        UIFinitWindow(windowId, true, border, false, false, UIF_POINTER_CURSOR, false, false, false, false);
  if (!error) error = UIFsetWindowScale(windowId, 1.0);
  return error ? error : UIFsetWindowDimensions(windowId, {{x1, y1}, {x2, y2}});
}

// Wants an existing window that has no view yet. The calls whose errors are returned come before
// addView, so a failure among them leaves no view registered.
int UIFTEXTcreateView(int windowId, int margin, bool lineNumbers, bool editable, bool verticalBar,
                      bool horizontalBar, int textColour, int backgroundColour, int font) {
  if (findView(windowId)) return UIF_WINDOW_EXISTS;
  UIFwindow_t* window = UIFfindWindow(windowId);
  if (!window) return UIF_WINDOW_NOT_FOUND;
  setBackground(*window, backgroundColour);
  UIFrect_t world{{0, WORLD_SIZE}, {WORLD_SIZE, 0}}, shown = world;
  int error = addTextScrollBars(windowId, verticalBar, horizontalBar);
  if (!error) error = UIFopenWindow(windowId, world, shown);
  if (error) return error;

  uiftext_view_t& view = addView(windowId);
  view.margin = std::max(margin, 0);
  view.lineNumbers = lineNumbers;
  view.editable = editable;
  view.verticalBar = verticalBar;
  view.horizontalBar = horizontalBar;
  view.foreground = textColour;
  view.background = backgroundColour;
  view.font = font;
  view.fontMap.fill(font);
  // Colour indexes stand for themselves at first, 5 for colour 5. Index 0, which a fresh
  // text_style_t carries, is then pointed at the view's own text colour.
  std::iota(view.colourMap.begin(), view.colourMap.end(), 0);
  view.colourMap[0] = textColour;

  UIFsetFont(windowId, font);
  UIFsetColour(windowId, textColour);
  setTextViewActions(windowId);
  window->beforeClosing.emplace_back([windowId] { removeView(windowId); });
  // Comes after the fields are filled in, because the text begins behind the line numbers and the
  // margin.
  tvLayout(view);
  UIFflush(UIF_FLUSH_UPDATES);
  return 0;
}

// The window itself is cleared, not closed.
int UIFTEXTdestroyView(int windowId) {
  if (!findView(windowId)) return UIFTEXT_NO_VIEW;
  removeView(windowId);
  deleteTextViewActions(windowId);
  UIFclearWindow(windowId);
  return 0;
}

// An unknown handle is turned down before anything changes. tvLeaveText has to run while the old
// text is still attached, since the regions and the drag that it ends hold positions in that text.
int UIFTEXTattachText(int windowId, uiftext_t text) {
  return changeView(windowId, [&](uiftext_view_t& view) -> int {
    text_store_t* store = findText(text);
    if (!store) return UIFTEXT_NO_TEXT;
    tvLeaveText(view);
    view.text = store;
    view.handle = text;
    if (text == uiftext_t::defaultText) view.editable = false;
    // Taken out ahead of the layout and put back only if the margin is 0 and the row count still
    // agrees, say 24 and 24. Otherwise this record of the old rows is dropped, and an empty record
    // means that the window must be cleared.
    std::vector<painted_row_t> painted = std::move(view.painted);
    tvLayout(view);
    // Rows that both texts have stay as they are. Only the margin would not tell that it has changed.
    if (view.margin == 0 && std::ssize(painted) == view.rows) view.painted = std::move(painted);
    return 0;
  });
}

int UIFTEXTgetText(int windowId, uiftext_t& text) {
  return readView(windowId, [&](const uiftext_view_t& view) -> int {
    if (!view.text) return UIFTEXT_NO_TEXT;
    text = view.handle;
    return 0;
  });
}

// Without a text this does nothing and still returns 0, unlike UIFTEXTshowPosition, which reports
// UIFTEXT_NO_TEXT.
int UIFTEXTscrollTo(int windowId, int firstLine, int firstColumn) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    if (view.text) tvScrollTo(view, {firstLine, firstColumn});
    return 0;
  });
}

int UIFTEXTgetScrollPos(int windowId, int& firstLine, int& firstColumn) {
  return readView(windowId, [&](const uiftext_view_t& view) {
    return answer(view.first.line, view.first.column, firstLine, firstColumn);
  });
}

int UIFTEXTgetViewSize(int windowId, int& rows, int& columns) {
  return readView(windowId,
                  [&](const uiftext_view_t& view) { return answer(view.rows, view.columns, rows, columns); });
}

int UIFTEXTsuspendUpdates(int windowId, bool suspend) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    view.suspended = suspend;
    if (!suspend) {
      // Layout goes first, as it settles the rows and columns that painting fills.
      tvLayout(view);
      tvPaint(view);
    }
    return 0;
  });
}

int UIFTEXTshowCursor(int windowId, bool show) {
  return setOption(windowId, &uiftext_view_t::cursorEnabled, show);
}

int UIFTEXTsetCursorTracking(int windowId, bool on) {
  return setOption(windowId, &uiftext_view_t::cursorFollowsWriting, on);
}

int UIFTEXTshowPosition(int windowId, int line, int column) {
  return changeView(windowId, [&](uiftext_view_t& view) -> int {
    if (!view.text) return UIFTEXT_NO_TEXT;
    tvMoveCursor(view, textResolve(*view.text, {line, column}));
    return 0;
  });
}

int UIFTEXTgetCursor(int windowId, int& line, int& column) {
  return readView(windowId, [&](const uiftext_view_t& view) {
    return answer(view.cursor().line, view.cursor().column, line, column);
  });
}

int UIFTEXTshowLineNumbers(int windowId, bool on) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    view.lineNumbers = on;
    tvLayout(view);
    return 0;
  });
}

int UIFTEXTgetLineNumbers(int windowId) {
  return readView(windowId, [](const uiftext_view_t& view) -> int { return view.lineNumbers; });
}

int UIFTEXTsetMargin(int windowId, int pixels) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    // A negative width leaves the margin as it was and is no error, whereas UIFTEXTcreateView
    // turns it into 0.
    if (pixels >= 0) view.margin = pixels;
    tvLayout(view);
    return 0;
  });
}

int UIFTEXTgetMargin(int windowId) {
  return readView(windowId, [](const uiftext_view_t& view) { return view.margin; });
}

// Switches the cursor together with editing, overriding an earlier UIFTEXTshowCursor. A view of
// the clipboard stays read-only with its cursor off, and the result is 0 all the same.
int UIFTEXTsetEditable(int windowId, bool on) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    view.cursorEnabled = view.editable = on && view.text != &clipboardText();
    return 0;
  });
}

int UIFTEXTgetEditable(int windowId) {
  return readView(windowId, [](const uiftext_view_t& view) -> int { return view.editable; });
}

int UIFTEXTgetColours(int windowId, int& textColour, int& backgroundColour) {
  return readView(windowId, [&](const uiftext_view_t& view) {
    return answer(view.foreground, view.background, textColour, backgroundColour);
  });
}

int UIFTEXTsetViewAttribute(int windowId, int type, int index, int value) {
  return changeView(windowId, [&](uiftext_view_t& view) -> int {
    if (type != UIFTEXT_FONT && type != UIFTEXT_COLOUR) return 0;
    // Fonts take 1 to 9 and colours 1 to 255. Index 0 is refused because it stands for the view's
    // own font and text colour.
    if (index < 1 || index >= (type == UIFTEXT_FONT ? TEXT_FONTS : TEXT_COLOURS)) return UIFTEXT_BAD_RANGE;
    if (type == UIFTEXT_FONT && !fontFits(view, value)) return UIFTEXT_BAD_FONT;
    (type == UIFTEXT_FONT ? view.fontMap[index] : view.colourMap[index]) = value;
    // Painted rows record attribute indexes, not what the maps make of them. A changed map would
    // look like no change, so the record is emptied to have everything drawn anew.
    view.painted.clear();
    return 0;
  });
}

int UIFTEXTsetViewDefaultAttribute(int windowId, int type, int index) {
  return changeView(windowId, [&](uiftext_view_t& view) -> int {
    if (type != UIFTEXT_FONT && type != UIFTEXT_COLOUR) return UIFTEXT_BAD_ATTRIBUTE;
    (type == UIFTEXT_FONT ? view.typingFont : view.typingColour) = index;
    return 0;
  });
}

// The range is checked before the selection is cleared, so a bad one leaves the old highlights
// alone. Even with `keep`, regions that the new one overlaps go. `id` is set on success only, and
// is negative because the application made the region.
int UIFTEXThighlight(int windowId, int startLine, int startColumn, int endLine, int endColumn, bool keep,
                     int& id) {
  return changeView(windowId, [&](uiftext_view_t& view) -> int {
    if (!view.text) return UIFTEXT_NO_TEXT;
    const auto range = textCheckedRange(*view.text, {startLine, startColumn}, {endLine, endColumn});
    if (!range) return UIFTEXT_BAD_RANGE;
    if (!keep) tvClearSelection(view);
    id = tvSelectRange(view, *range, UIFTEXTselection_t::characters, false);
    return 0;
  });
}

// An id of 0 stands for the whole selection and succeeds even if nothing was selected.
int UIFTEXTunhighlight(int windowId, int id) {
  return changeView(windowId, [&](uiftext_view_t& view) -> int {
    if (id == 0) tvClearSelection(view);
    return id == 0 || tvDeselect(view, id) ? 0 : UIFTEXT_NO_HIGHLIGHT;
  });
}

// Only callbacks named in the mask are replaced; the others stay. One that is named but empty in
// `callbacks` is thereby removed, which is how UIFTEXTclearCallbacks works.
int UIFTEXTsetCallbacks(int windowId, int mask, const UIFTEXTcallbacks_t& callbacks) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    if (mask & UIFTEXT_MARGIN_CALLBACK) view.callbacks.margin = callbacks.margin;
    if (mask & UIFTEXT_CURSOR_CALLBACK) view.callbacks.cursorMoved = callbacks.cursorMoved;
    if (mask & UIFTEXT_SELECTION_CALLBACK) view.callbacks.selection = callbacks.selection;
    if (mask & UIFTEXT_CLIPBOARD_CALLBACK) view.callbacks.clipboard = callbacks.clipboard;
    if (mask & UIFTEXT_POINTER_CALLBACK) view.callbacks.pointer = callbacks.pointer;
    return 0;
  });
}

int UIFTEXTclearCallbacks(int windowId, int mask) {
  return UIFTEXTsetCallbacks(windowId, mask, {});
}

int UIFTEXTdrawMargins(int windowId, int firstLine, int lastLine) {
  return changeView(windowId, [&](uiftext_view_t& view) {
    const int lines = view.text ? view.text->lineCount() : 0;
    const int last = std::min(lastLine == UIFTEXT_END ? lines : std::min(lastLine, lines), view.lastLine());
    for (int line = std::max(firstLine, view.first.line); line <= last; ++line) tvDrawMargin(view, line);
    return 0;
  });
}

}  // namespace kavit
