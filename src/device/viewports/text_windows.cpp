/*
 * Keeps the lines and the cursor of a text window in its viewport and draws the window from them.
 * Printed text and cursor orders go through changePage, which finds the viewport, sends a text to
 * the log if the stream is VIEW_STDOUT, then changes the page and paints its lines anew.
 * vddStartTextPage has to come first, since the cursor must stand on an existing line. The debug
 * texts go straight onto the window and leave the page alone.
 */
#include "device/viewports/text_windows.h"

#include <algorithm>
#include <chrono>
#include <span>
#include <thread>

#include "device/viewports/text_painting.h"
#include "device/viewports/viewport.h"
#include "runtime/program/log.h"
#include "screen/font.h"
#include "screen/painter.h"
#include "screen/windows.h"

namespace kavit {

namespace {

using device::text_page_t;

constexpr int MOST_ROWS = 100, MOST_COLUMNS = 255;
constexpr screen::colour_t PAPER = 0, INK = 7;
constexpr char TERMINAL_PREFIX = 23;

void paintLines(const viewport_t& viewport, std::span<const std::string> lines) {
  screen::painter_t painter;
  painter.target = screen::surfaceOf(viewport.windowId);
  painter.ink = PAPER;
  painter.fillBox(painter.target->box());
  painter.ink = INK;
  int baseLine = 0;
  for (const std::string& line : lines) painter.drawText({0, baseLine += screen::FONT_HEIGHT}, line);
}

std::string& cursorLine(text_page_t& page) {
  return page.lines[page.row - 1];
}

// Drops what stands from the cursor's column on: with the cursor at column 4, "abcdef" becomes
// "abc". The minimum keeps a shorter line from being lengthened.
void cutLineAtCursor(text_page_t& page) {
  std::string& line = cursorLine(page);
  line.resize(std::min<size_t>(line.size(), page.column - 1));
}

// Overwrites from the cursor on, after padding a short line with blanks up to it. What would pass
// column 255 is lost, not wrapped: at column 250 a run of 10 keeps 6 characters and the cursor
// ends at 256, where later runs are cut to nothing.
void putRun(text_page_t& page, std::string& run) {
  run.resize(std::min<size_t>(run.size(), MOST_COLUMNS + 1 - page.column));
  if (run.empty()) return;
  std::string& line = cursorLine(page);
  line.resize(std::max<size_t>(line.size(), page.column - 1), ' ');
  line.replace(page.column - 1, run.size(), run);
  page.column += static_cast<int>(run.size());
  run.clear();
}

void newLine(text_page_t& page) {
  page.column = 1;
  if (page.row < std::ssize(page.lines)) {
    ++page.row;
  } else {
    // On the last row the top line goes and an empty one comes in below, so the number of lines
    // and the cursor's row stay.
    page.lines.erase(page.lines.begin());
    page.lines.emplace_back();
  }
}

void typeText(text_page_t& page, std::string_view text) {
  std::string run;
  for (const char character : text) {
    if (character == '\a') {
      screen::ringBell();
    } else if (character == '\n') {
      putRun(page, run);
      newLine(page);
    } else if (character == '\b' && !run.empty()) {
      // These characters are not on the page yet, so shortening the run is enough. Only with an
      // empty run does a backspace cut the page's line.
      run.pop_back();
    } else if (character == '\b' && page.column > 1) {
      --page.column;
      cutLineAtCursor(page);
    } else if (character >= ' ' && character <= '~') {
      run += character;
    }
  }
  putRun(page, run);
}

// Changes the page of a window; the terminal gets a text instead.
template <class change_t>
int changePage(view_id stream, std::string_view forTerminal, change_t change) {
  viewport_t* const viewport = vfindViewport(stream);
  if (!viewport) return VIEW_UNKNOWN;
  if (viewport->takesOrders()) return VIEW_WRONG_KIND;
  if (stream == VIEW_STDOUT) logPrintf("%s", std::string(forTerminal).c_str());
  // Without a display the page stays as it was, but the log has already had its text.
  if (vddNoDisplayMode()) return VIEW_OK;
  change(viewport->text);
  paintLines(*viewport, viewport->text.lines);
  return VIEW_OK;
}

void showDebugText(view_id stream, std::string_view text) {
  constexpr screen::pixel_t PLACE{200, 200};
  const viewport_t* const viewport = vfindViewport(stream);
  if (!viewport || vddNoDisplayMode()) return;
  screen::painter_t painter;
  painter.target = screen::surfaceOf(viewport->windowId);
  painter.ink = INK;
  painter.paper = PAPER;
  painter.drawText(PLACE, text);
  screen::syncScreen();
}

}  // namespace

void vddStartTextPage(viewport_t& viewport) {
  // Two rows fewer than fit: a window 26 font heights tall gets 24, and one too low for that still
  // gets 1.
  const int rows = screen::surfaceOf(viewport.windowId)->height() / screen::FONT_HEIGHT - 2;
  viewport.text = {std::vector<std::string>(std::clamp(rows, 1, MOST_ROWS))};
}

void vddTextWrite(viewport_t& viewport, std::string_view text) {
  changePage(viewport.stream, text, [&](text_page_t& page) { typeText(page, text); });
}

int vclearText(view_id stream) {
  return changePage(stream, "C",
                    [](text_page_t& page) { page = {std::vector<std::string>(page.lines.size())}; });
}

int vclearTextToEnd(view_id stream) {
  return changePage(stream, "D", [](text_page_t& page) {
    std::fill(page.lines.begin() + page.row - 1, page.lines.end(), "");
  });
}

int vclearTextLine(view_id stream) {
  return changePage(stream, "L", cutLineAtCursor);
}

int vhomeText(view_id stream) {
  return changePage(stream, "H", [](text_page_t&) {});
}

int vmoveTextCursor(view_id stream, int column, int row) {
  const viewport_t* const viewport = vfindViewport(stream);
  if (viewport && viewport->kind != viewport_kind_t::information) return VIEW_WRONG_KIND;
  return changePage(stream, "M " + std::to_string(row) + ' ' + std::to_string(column),
                    [&](text_page_t& page) {
                      page.column = std::clamp(column, 1, MOST_COLUMNS);
                      page.row = std::clamp(row, 1, static_cast<int>(page.lines.size()));
                    });
}

int vddTextScroll(view_id stream, int first, int last, int step) {
  return changePage(stream, "S", [&](text_page_t& page) {
    // A step of 0 would never end, hence the check, and 64 bits keep row + step from overflowing
    // near the largest int. Row 1 has no line above it. With lines a, b, c, d, rows 2 to 4 and
    // step 1 leave b, c, d, d.
    for (int64_t row = first; step > 0 && row <= std::min<int64_t>(last, std::ssize(page.lines)); row += step)
      if (row > 1) page.lines[row - 2] = page.lines[row - 1];
  });
}

int vddTextErase(view_id stream) {
  const int result = changePage(stream, "B", [](text_page_t&) {});
  // VIEW_OK proves that the viewport exists, but it also comes back without a display, where
  // nothing is to be painted.
  if (result == VIEW_OK && !vddNoDisplayMode()) paintLines(*vfindViewport(stream), {});
  return result;
}

int vddTextRedraw(view_id stream) {
  return changePage(stream, "R", [](text_page_t&) {});
}

void winDebugText(view_id stream, std::string_view text) {
  showDebugText(stream, text);
  showDebugText(stream, std::string(text.size(), ' '));
}

void winDebugTextPause(view_id stream, std::string_view text) {
  showDebugText(stream, text);
  std::this_thread::sleep_for(std::chrono::seconds(2));
}

void vddTextHighlight(bool on) {
  vddTellTerminal(on ? terminal_code_t::highlight_on : terminal_code_t::highlight_off);
}

void vddTellTerminal(terminal_code_t code) {
  logPrintf("%c%c", TERMINAL_PREFIX, static_cast<char>(code));
}

}  // namespace kavit
