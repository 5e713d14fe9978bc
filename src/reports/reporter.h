// Sends reports where the user wants them: to the screen, to the report file or to both. One report is shown
// at a time, and the items that it has highlighted are as before when it goes.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "design/items/design_events.h"
#include "reports/report.h"
#include "reports/report_file.h"
#include "runtime/program/user_interface.h"

namespace kavit {

struct design_t;
class job_t;
class sortable_table_t;

class reporter_t : design_events_t {
 public:
  // Both must outlive the reporter.
  reporter_t(design_t& design, const job_t& job);
  reporter_t(const reporter_t&) = delete;
  reporter_t& operator=(const reporter_t&) = delete;
  ~reporter_t() override;

  design_t& design() const { return design_; }
  void setView(report_view_t* view) { view_ = view ? view : &noView_; }

  // Takes the place of the report before it. The items are highlighted for as long as it is shown.
  void generateReport(report_t report, const std::vector<item_t*>& highlighted = {});
  const report_t* shown() const { return shown_ ? &*shown_ : nullptr; }
  void updatePanel(report_t panel);  // nothing happens when it is no longer shown
  void highlightOnly(item_t* item);  // instead of those that the report has highlighted so far
  void closeReportWindow();
  // The item of the block with this line stands out among the selected ones, or no longer does.
  void clickLine(int line);

  // Into the report file, whether reports go there or not. False when that fails, which the user is told.
  bool writeTable(const sortable_table_t& table) const;

  // Whether reports may go to the file that the user names. He is asked before they replace other text there.
  bool confirmFile(const std::string& name, bool replacesText);

  std::vector<net_t*> crosstalkNets;  // those of the last crosstalk report, for locating their crosstalk

 private:
  struct highlight_t {
    item_handle_t item;
    bool before = false;
  };

  report_file_result_t writeFile(const std::string& title, const std::string& text) const;
  void tell(const report_file_result_t& result, int number, message_kind_t kind) const;
  std::string filePath(const std::string& name) const;
  void designClosing() override;
  void highlight(item_t& item, bool on);
  void restoreHighlights();

  design_t& design_;
  const job_t& job_;
  report_view_t noView_;
  report_view_t* view_ = &noView_;
  std::optional<report_t> shown_;
  std::string givenUp_;  // the file whose other text the user lets reports replace
  std::vector<highlight_t> highlights_;
};

}  // namespace kavit
