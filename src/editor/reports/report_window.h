// The window that shows a text report, or the delay panel: a pane in the top left corner of the main window,
// as large as its text.
#pragma once

#include "reports/report.h"
#include "uif/text.h"
#include "uif/types.h"

namespace kavit {
struct editor_t;
}

namespace kavit::editor {

constexpr UIFwindowId_t REPORT_WINDOW = 1000;

// The view of the workspace's reporter, for as long as it lives.
class report_window_t final : report_view_t {
 public:
  explicit report_window_t(editor_t& editor);
  report_window_t(const report_window_t&) = delete;
  report_window_t& operator=(const report_window_t&) = delete;
  ~report_window_t() override;

 private:
  void show(const report_t& report) override;
  void update(const report_t& report) override;
  void close() override;
  void filed(const std::string& path) override;
  void dropped() override;

  void takeText(const report_t& report);
  UIFrect_t reportWindowSize(const report_t& report) const;
  void followClicks();

  editor_t& editor_;
  uiftext_t text_ = uiftext_t::defaultText;
  bool isClicked_ = false;
};

// The event glue calls this at the user's next click or key. The panel of a running tool stays.
void closeReportWindow(editor_t& editor);

}  // namespace kavit::editor
