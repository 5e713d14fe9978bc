/*
 * Turns a view's state into pixels by comparing what each row should show with what was last drawn
 * there. tvLayout measures the window and the font, sets the view's edges, rows and columns, and
 * empties view.painted, so it has to run before tvPaint when either has changed. tvPaint builds
 * the wanted content of each row, draws the rows that differ and stores them, which works only
 * while view.painted matches the window. The scroll bar thumbs are likewise compared with the last
 * ones sent. Y coordinates grow upward, so lower rows have smaller ones.
 */
#include "uif/text/view_painting.h"

#include <algorithm>
#include <string>

#include "uif/core/call_frame.h"
#include "uif/drawing.h"
#include "uif/windows.h"
#include "uif/windows/scroll_bars.h"
#include "uif/windows/window.h"

namespace kavit::uif {

namespace {

constexpr int NUMBER_DIGITS = 5, NUMBER_PADDING = 6;
constexpr int TEXT_INSET = 3, RULE_INSET = 2;
constexpr int BASELINE_RISE = 3;
constexpr int PAPER = 0;  // draws in the background colour, whichever that is

int numberColumnWidth(const uiftext_view_t& view) {
  return view.lineNumbers ? NUMBER_DIGITS * view.glyphWidth + NUMBER_PADDING : 0;
}

// Of `count` cells from the given one on.
UIFrect_t cellRect(const uiftext_view_t& view, int row, int column, int count) {
  // Both corners belong to the cell, and neighbours do not overlap. With top 400 and glyphs 16
  // high, row 0 runs from 399 down to 384 and row 1 from 383 to 368.
  const int left = view.textLeft + column * view.glyphWidth + 1, top = view.top - row * view.glyphHeight - 1;
  return {{left, top}, {left + count * view.glyphWidth - 1, top - view.glyphHeight + 1}};
}

painted_row_t wantedRow(const uiftext_view_t& view, int row) {
  painted_row_t wanted;
  const int number = view.first.line + row;
  // Rows below the text, or of a view without one, stay a default painted_row_t: no line number
  // and no cells.
  if (!view.text || number > view.text->lineCount()) return wanted;
  wanted.line = number;
  const text_line_t& line = textGetLine(*view.text, number);
  // Spares a call of tvCellSelected for each cell while nothing is selected or being dragged.
  const bool anySelected = view.dragAnchor || !view.regions.empty();
  const int last = std::min(static_cast<int>(line.cells.size()), view.lastColumn());
  for (int column = view.first.column; column <= last; ++column) {
    const auto [character, style] = line.cells[column - 1];
    const bool blank =
        character == TAB_CELL || character == FILL_CELL || character == '\r' || character == '\0';
    wanted.cells.push_back({blank ? text_character_t(' ') : character, style,
                            anySelected && tvCellSelected(view, {number, column})});
  }
  // An empty line has no cell to highlight, so a selected one gets a single blank cell. It belongs
  // to column 1 and is left out when the view is scrolled to the right.
  if (line.cells.empty() && view.first.column == 1 && anySelected && tvCellSelected(view, {number, 1}))
    wanted.cells.push_back({' ', line.atEnd, true});
  if (row == view.cursorRow && tvCursorShown(view) && !view.cursorDark)
    wanted.cursorColumn = view.cursorColumn;
  return wanted;
}

void fill(const uiftext_view_t& view, const UIFrect_t& rect, int colour) {
  UIFsetColour(view.windowId, colour);
  UIFdrawRectangle(view.windowId, rect, true);
}

void drawCharacters(const uiftext_view_t& view, point_t cellCorner, const std::string& characters, int colour,
                    int font) {
  UIFsetColour(view.windowId, colour);
  // A font number beyond the map falls back to the first font.
  UIFsetFont(view.windowId, view.fontMap[font < TEXT_FONTS ? font : 0]);
  UIFdrawText(view.windowId, {cellCorner.x, cellCorner.y + BASELINE_RISE}, characters, 0, UIF_JUSTIFY_LEFT,
              0);
}

// Cells that look alike are drawn as one run.
void drawCells(const uiftext_view_t& view, int row, const std::vector<painted_row_t::cell_t>& cells) {
  // The inner loop takes in at least the cell at `start`, so each pass moves on. A run's width is
  // counted in cells, since one character may add several bytes to the string.
  for (size_t start = 0, end = 0; start < cells.size(); start = end) {
    const painted_row_t::cell_t& first = cells[start];
    std::string run;
    for (;
         end < cells.size() && cells[end].style == first.style && cells[end].highlighted == first.highlighted;
         ++end)
      run += cells[end].character.bytes();
    const UIFrect_t rect = cellRect(view, row, static_cast<int>(start), static_cast<int>(end - start));
    const int colour = view.colourMap[first.style.colour];
    // Highlighted text is inverted: the cells are filled with the text's colour and the characters
    // drawn in the background's.
    if (first.highlighted) fill(view, rect, colour);
    drawCharacters(view, {rect.topL.x, rect.botR.y}, run, first.highlighted ? PAPER : colour,
                   first.style.font);
  }
}

// An I-beam in front of the cell.
void drawCursor(const uiftext_view_t& view, int row, int column) {
  const auto [topL, botR] = cellRect(view, row, column, 1);
  // The bars reach to both sides of the cell's left edge: 2 pixels with glyphs 8 wide, and at
  // least 1. As they touch the cell before, the cursor is drawn after the characters.
  const int x = topL.x, reach = std::max(view.glyphWidth / 2 - 2, 1);
  fill(view, {{x, topL.y}, {x, botR.y}}, view.foreground);
  for (const int y : {topL.y, botR.y}) fill(view, {{x - reach, y}, {x + reach, y}}, view.foreground);
}

void tvDrawLine(uiftext_view_t& view, int row, const painted_row_t& wanted) {
  // One cell wider than the text, so that the part of a cell left over at the right edge is
  // cleared too. On the left it starts at the window's edge and covers numbers and margin.
  UIFrect_t whole = cellRect(view, row, 0, view.columns + 1);
  whole.topL.x = view.left;
  fill(view, whole, PAPER);
  if (view.lineNumbers) {
    const int ruleX = view.left + numberColumnWidth(view) + TEXT_INSET - RULE_INSET;
    fill(view, {{ruleX, whole.topL.y}, {ruleX, whole.botR.y}}, view.foreground);
    std::string number = wanted.line ? std::to_string(wanted.line) : "";
    // Pads on the left, so that numbers line up at their last digit: 42 becomes three spaces and
    // 42. A number of more than 5 digits is not cut.
    number.insert(0, std::max(NUMBER_DIGITS - static_cast<int>(number.size()), 0), ' ');
    drawCharacters(view, {view.left + 1, whole.botR.y}, number, view.foreground, 0);
  }
  drawCells(view, row, wanted.cells);
  if (wanted.cursorColumn) drawCursor(view, row, *wanted.cursorColumn);
  // The fill above has wiped the margin as well, so whoever draws there has to be called again.
  if (wanted.line) tvDrawMargin(view, wanted.line);
}

// Of `total` lines or columns `shown` are in sight, behind the first `passed`.
void placeThumb(uiftext_view_t& view, bool vertical, int64_t passed, int64_t shown, int64_t total) {
  constexpr int64_t STEPS = 10000, STEP = TEXT_SCROLL_RANGE / STEPS;
  // With 40 lines passed, 20 shown and 100 in all, this is 40 * 10000 / 80 = 5000, the middle. The
  // clamp covers a view that stands beyond the last page, and the 1 avoids a division by zero when
  // everything is in sight.
  const int64_t done = std::clamp<int64_t>(passed * STEPS / std::max<int64_t>(total - shown, 1), 0, STEPS);
  // A long text still gets a thumb that can be dragged.
  const text_thumb_t thumb{static_cast<int>(vertical ? STEPS - done : done),
                           static_cast<int>(std::clamp<int64_t>(shown * STEPS / total, 1, STEPS) * STEP)};
  // The position is inverted for the vertical bar, whose high end is at the top. The thumb is only
  // placed again when it differs from the one sent last.
  text_thumb_t& sent = vertical ? view.verticalThumb : view.horizontalThumb;
  UIFwindow_t* window = UIFfindWindow(view.windowId);
  if (thumb != sent && window)
    placeThumbAlong(*window, vertical, thumb.size, static_cast<double>(thumb.position) / STEPS);
  sent = thumb;
}

void placeThumbs(uiftext_view_t& view) {
  // At least the number of rows, so that placeThumb gets a total that is neither zero nor less
  // than what is shown.
  const int lines = std::max(view.text ? view.text->lineCount() : 1, view.rows);
  if (view.verticalBar) placeThumb(view, true, view.first.line - 1, view.rows, lines);
  const int columns = std::max(view.text ? view.text->widestLine : 1, view.columns);
  if (view.horizontalBar) placeThumb(view, false, view.first.column - 1, view.columns, columns);
}

}  // namespace

void tvLayout(uiftext_view_t& view) {
  const call_frame_t untraced;
  if (UIFgetFontGlyphSize(view.font, view.glyphWidth, view.glyphHeight) != UIF_OK)
    UIFgetFontGlyphSize(UIF_MEDIUM_FONT, view.glyphWidth, view.glyphHeight);
  UIFrect_t shown;
  UIFgetWindowView(view.windowId, shown);
  int width = 0, height = 0;
  UIFgetWindowSize(view.windowId, width, height);
  view.left = shown.topL.x;
  view.textLeft = view.left + numberColumnWidth(view) + TEXT_INSET + view.margin;
  // At least one row and one column even in a tiny window, since the cursor limits below and the
  // clamps in trackPointer need a range that is not empty.
  view.rows = std::max(height / view.glyphHeight, 1);
  view.columns = std::max((width - (view.textLeft - view.left)) / view.glyphWidth, 1);
  // Height that makes no full row is split between top and bottom: 330 pixels with glyphs of 16
  // give 20 rows and 10 spare pixels, 5 of them above.
  view.top = shown.topL.y + 1 - std::max(height - view.rows * view.glyphHeight, 0) / 2;
  view.cursorRow = std::min(view.cursorRow, view.rows - 1);
  view.cursorColumn = std::min(view.cursorColumn, view.columns - 1);
  // With no painted rows tvPaint clears the window and draws each row, and with the thumbs reset
  // both are sent again.
  view.painted.clear();
  view.verticalThumb = view.horizontalThumb = {};
}

void tvPaint(uiftext_view_t& view) {
  const UIFwindow_t* window = UIFfindWindow(view.windowId);
  // Returns before view.painted is touched, so that changes made meanwhile still show up as
  // differences at the next paint.
  if (view.suspended || !window || !window->isShown()) return;
  const call_frame_t untraced;
  const bool cleared = view.painted.empty();
  if (cleared) UIFclearWindow(view.windowId);
  view.painted.resize(view.rows);
  UIFselWindowVp(view.windowId);
  dspSetBar(DSP_NO_BAR, DSP_NO_BAR);
  for (int row = 0; row < view.rows; ++row) {
    painted_row_t wanted = wantedRow(view, row);
    // After a clear each row is drawn, even one equal to the default row that resize has just
    // added, because its rule or margin is missing from the window.
    if (!cleared && wanted == view.painted[row]) continue;
    tvDrawLine(view, row, wanted);
    view.painted[row] = std::move(wanted);
  }
  UIFflushGraphics();
  placeThumbs(view);
}

void tvDrawMargin(uiftext_view_t& view, int line) {
  if (view.margin == 0 || line < view.first.line || line > view.lastLine() || !view.callbacks.margin) return;
  const UIFrect_t cell = cellRect(view, line - view.first.line, 0, 1);
  view.notify(view.callbacks.margin, line, view.textLeft - view.margin, cell.topL.y, view.textLeft - 1,
              cell.botR.y);
  // The flush is put into view.notices instead of being made here.
  view.notices.emplace_back(UIFflushGraphics);
}

}  // namespace kavit::uif
