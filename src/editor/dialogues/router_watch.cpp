/*
 * Shows the router's table in the report window while a run goes on, and hands the news of debug
 * stops to the hooks. For each progress call the panel's text is built anew from lines(), and
 * room_, the number of lines that the window holds, decides between a new window and an update. At
 * the end of the run an ordinary report takes the panel's place and room_ returns to 0, which
 * followsRun() reads as no run.
 */
#include "editor/dialogues/router_watch.h"

#include <utility>

#include "editor/editor.h"
#include "editor/glue/hooks.h"
#include "editor/view/design_view.h"
#include "editor/windows/main_window.h"
#include "workspace/workspace.h"

namespace kavit::editor {

namespace {

constexpr const char* WINDOW_TITLE = "Autoroute Report";
constexpr const char* TITLE_IN_FILE = "Auto-routing results";
constexpr size_t ROWS_AHEAD = 3;

report_t reportOf(const char* title, std::string text, bool isPanel) {
  report_t report;
  report.title = title;
  report.text = std::move(text);
  report.isPanel = isPanel;
  return report;
}

}  // namespace

router_watch_t::router_watch_t(editor_t& editor)
    : autoroute_report_t([this] { showProgress(); }),
      workspace_(*editor.workspace),
      stops_(workspace_.debug,
             [&editor](std::string_view news) {
               editor.view->drawChanges();
               editor.hooks->UICsendDbgEvent(news);
               selectGraphicsView();
             }),
      followsPasses_(workspace_.router.followers, *this),
      followsStops_(workspace_.router.followers, stops_) {}

std::string router_watch_t::text() const {
  std::string text;
  for (const std::string& line : lines()) text += (text.empty() ? "" : "\n") + line;
  return text;
}

// A window cannot grow. One that is made anew flickers, so it has room for some more rows.
void router_watch_t::showProgress() {
  // As room_ starts at 0, the first line already makes a window: room_ becomes 4, three line
  // breaks pad the text, and the next three lines need only updates.
  const bool isFull = lines().size() > room_;
  if (isFull) room_ = lines().size() + ROWS_AHEAD;
  report_t panel = reportOf(WINDOW_TITLE, text() + std::string(room_ - lines().size(), '\n'), true);
  if (isFull)
    workspace_.reporter.generateReport(std::move(panel));
  else
    workspace_.reporter.updatePanel(std::move(panel));
  selectGraphicsView();
}

// The panel becomes a report like any other.
void router_watch_t::runEnds(const router_t& router) {
  autoroute_report_t::runEnds(router);
  room_ = 0;
  report_t report = reportOf(WINDOW_TITLE, text(), false);
  report.titleInFile = TITLE_IN_FILE;
  workspace_.reporter.generateReport(std::move(report));
  selectGraphicsView();
}

}  // namespace kavit::editor
