/*
 * Shows the reporter's current report in a text window and passes clicks back. The object
 * registers as the reporter's view; show, update and close look after one window and its text,
 * held in text_. Clicked lines reach the reporter through followClicks. When the user closes the
 * window, closeReportWindow leaves the decision to the state of the tools and then tells the
 * reporter, rather than destroying the window itself.
 */
#include "editor/reports/report_window.h"

#include <algorithm>
#include <utility>

#include "device/viewports/view_control.h"
#include "editor/dialogues/router_watch.h"
#include "editor/editor.h"
#include "editor/peers/repair.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "editor/windows/message_line.h"
#include "runtime/files/file_names.h"
#include "uif/uif.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

constexpr UIFfontId_t FONT = UIF_MEDIUM_BOLD_FONT;
constexpr int TEXT_COLOUR = 7, BACKGROUND = 0;

// What is not a state machine's doing is not drawn by the event glue either.
void showHighlights(editor_t& editor) {
  selectGraphicsView();
  editor.view->drawChanges();
  flushDisplay();
}

int topOfArea(UIFwindowId_t window) {
  view_id viewport = 0;
  point_t lowerLeft, upperRight;
  UIFgetVp(window, viewport);
  vgetWindowExtent(viewport, EXTENT_AREA, lowerLeft, upperRight);
  return upperRight.y;
}

// A report stands below the icons, which stay in reach.
int heightOfPalette() {
  // If the main window's top is at 900 and that of the graphics window at 820, the icons take 80.
  // A graphics window that reaches higher gives 0.
  return std::max(topOfArea(MAIN_WINDOW) - topOfArea(GRAPHICS_WINDOW), 0);
}

}  // namespace

report_window_t::report_window_t(editor_t& editor) : editor_(editor) {
  editor.workspace->reporter.setView(this);
}

report_window_t::~report_window_t() {
  editor_.workspace->reporter.setView(nullptr);
}

void report_window_t::show(const report_t& report) {
  // Has to come first, because reportWindowSize measures the text made here.
  takeText(report);
  const auto [topLeft, bottomRight] = reportWindowSize(report);
  const bool hasBars = !report.isPanel;
  CEDrequestTextBoxStart(editor_, topLeft, bottomRight);
  UIFTEXTcreateWindow(REPORT_WINDOW, MAIN_WINDOW, report.title, true, topLeft.x, topLeft.y, bottomRight.x,
                      bottomRight.y);
  UIFsetMinimumPaneSize(REPORT_WINDOW, bottomRight.x - topLeft.x, bottomRight.y - topLeft.y);
  UIFTEXTcreateView(REPORT_WINDOW, 0, false, false, hasBars, hasBars, TEXT_COLOUR, BACKGROUND, FONT);
  UIFTEXTshowCursor(REPORT_WINDOW, false);
  // The action holds the editor by reference, so the editor must outlive the window. For a panel
  // whose tool goes on, closeReportWindow leaves the window open.
  UIFsetWindowAction(REPORT_WINDOW, UIF_CLOSE | UIF_ABORT, [&editor = editor_] {
    closeReportWindow(editor);
    showHighlights(editor);
    return true;
  });
  if (!report.blocks.empty()) followClicks();
  UIFTEXTattachText(REPORT_WINDOW, text_);
  selectGraphicsView();
}

void report_window_t::update(const report_t& report) {
  // takeText overwrites text_ without freeing it, so the old handle is kept aside. The new text is
  // attached before the old one is destroyed, so that the view does not lose the text it shows.
  // The window keeps its size.
  const uiftext_t old = text_;
  takeText(report);
  UIFTEXTattachText(REPORT_WINDOW, text_);
  UIFTEXTdestroyText(old);
  selectGraphicsView();
}

// The view goes before its window, and the text last, when no view shows it any more.
void report_window_t::close() {
  CEDrequestTextBoxEnd(editor_);
  UIFTEXTdestroyView(REPORT_WINDOW);
  UIFdestroyWindow(REPORT_WINDOW);
  UIFTEXTdestroyText(text_);
  selectGraphicsView();
}

void report_window_t::filed(const std::string& path) {
  editor_.messageLine->note("Written to " + baseName(path));
}

void report_window_t::dropped() {
  editor_.messageLine->note("Options > Reports: all off");
}

void report_window_t::takeText(const report_t& report) {
  text_ = UIFTEXTcreateText();
  UIFTEXTprint(text_, report.text);
  // The end column is inclusive: column 5 with width 3 colours 5 to 7.
  for (const auto& [line, column, width, colour] : report.cells)
    UIFTEXTsetRangeAttributes(text_, line, column, line, column + width - 1, UIFTEXT_COLOUR,
                              static_cast<int>(colour));
  UIFTEXTsetPosition(text_, 1, 1);
}

// Take 40 columns and 10 rows with bars, a short title and cells of 8 by 16. That makes 44 columns
// and 14 rows, so 44 * 8 + 10 = 362 wide and 14 * 16 + 10 = 234 high, cut off at the main window's
// edges. A title of 50 characters would widen it to 58 columns.
UIFrect_t report_window_t::reportWindowSize(const report_t& report) const {
  // In characters, but for the margin.
  constexpr int PANEL_COLUMN = 10, BAR_COLUMNS = 4, BAR_ROWS = 2, TITLE_COLUMNS = 8, TITLE_ROWS = 2,
                MARGIN = 10;
  int rows = 0, columns = 0, cellWidth = 0, cellHeight = 0, mainWidth = 0, mainHeight = 0;
  UIFTEXTgetExtent(text_, rows, columns);
  UIFgetFontGlyphSize(FONT, cellWidth, cellHeight);
  UIFgetWindowSize(MAIN_WINDOW, mainWidth, mainHeight);
  if (!report.isPanel) {
    columns += BAR_COLUMNS;
    rows += BAR_ROWS;
  }
  columns = std::max(columns, static_cast<int>(report.title.size()) + TITLE_COLUMNS);
  rows += TITLE_ROWS;
  const int left = report.isPanel ? PANEL_COLUMN * cellWidth : 0;
  const int top = heightOfPalette();
  return {{left, top},
          {std::min(left + columns * cellWidth + MARGIN, mainWidth),
           std::min(top + rows * cellHeight + MARGIN, mainHeight)}};
}

// A click is passed on to the text view, which then tells the line under the pointer.
void report_window_t::followClicks() {
  const auto lineSelected = [this](int, int line, int, bool) {
    // Uses up the flag that the click action below sets, so a pointer callback that no click
    // preceded is ignored.
    if (!std::exchange(isClicked_, false)) return;
    editor_.workspace->reporter.clickLine(line);
    showHighlights(editor_);
  };
  UIFTEXTsetCallbacks(REPORT_WINDOW, UIFTEXT_POINTER_CALLBACK, {.pointer = lineSelected});
  UIFsetWindowAction(REPORT_WINDOW, UIF_CLICK, [this] {
    isClicked_ = true;
    return false;
  });
  UIFsetWindowAction(REPORT_WINDOW, UIF_DOUBLE_CLICK | UIF_START_DRAG | UIF_END_DRAG, [] { return true; });
}

// A panel stays while the delay panel follows a tool or the router watch follows a run; other
// reports close regardless. With nothing shown, nothing happens.
void closeReportWindow(editor_t& editor) {
  workspace_t& workspace = *editor.workspace;
  const report_t* shown = workspace.reporter.shown();
  const bool toolGoesOn = workspace.delayPanel.followsTool() || editor.routerWatch->followsRun();
  if (shown && !(shown->isPanel && toolGoesOn)) workspace.reporter.closeReportWindow();
}

}  // namespace kavit::editor
