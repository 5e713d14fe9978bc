/*
 * Keeps the one report that is shown, together with the highlights made for it, and passes new
 * ones to the view and the report file. Highlights are set through highlight, which notes how the
 * item was, and undone through restoreHighlights; a new report must not set its own before the old
 * ones are undone. Items are remembered by handle, since they may be deleted while the report is
 * open. The reporter listens to the design so that it lets go of everything when that closes.
 */
#include "reports/reporter.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include "design/design.h"
#include "design/items/board.h"
#include "design/job/job.h"
#include "reports/tables/sortable_table.h"
#include "runtime/catalogue/message_catalogue.h"

namespace kavit {

namespace {

constexpr int REPORT_NOT_WRITTEN = 9250066;

}  // namespace

reporter_t::reporter_t(design_t& design, const job_t& job) : design_(design), job_(job) {
  // The list holds this very address until the destructor takes it out. A copy would not be in it
  // and would miss designClosing.
  design.listeners.push_back(this);
}

reporter_t::~reporter_t() {
  std::erase(design_.listeners, static_cast<design_events_t*>(this));
}

void reporter_t::generateReport(report_t report, const std::vector<item_t*>& highlighted) {
  closeReportWindow();
  const report_options_t& options = design_.options.report;
  if (options.toScreen) {
    for (item_t* item : highlighted) highlight(*item, true);
    // Shows a copy, as title and text are still needed for the file below.
    view_->show(shown_.emplace(report));
  }
  if (report.isPanel) return;
  report_file_result_t result;
  // What follows the last line break is a line too, even if it is empty.
  if (options.toFile)
    result = writeFile(report.titleInFile.empty() ? report.title : report.titleInFile, report.text + '\n');
  // With neither success nor a reason no file was tried or none is named. If the screen is off
  // too, the report went nowhere, and the view is told so.
  if (result.isWritten || !result.reason.empty())
    tell(result, REPORT_NOT_WRITTEN, message_kind_t::information);
  else if (!options.toScreen)
    view_->dropped();
}

report_file_result_t reporter_t::writeFile(const std::string& title, const std::string& text) const {
  // The consent holds for one full path and lapses when the options name another file. Both sides
  // may be empty; writeReportFile then returns before it looks at the flag.
  const bool replacesAll = givenUp_ == filePath(design_.options.report.fileName);
  return writeReportFile(design_, job_, title, text, replacesAll);
}

void reporter_t::updatePanel(report_t panel) {
  if (shown_ && shown_->isPanel) view_->update(*shown_ = std::move(panel));
}

void reporter_t::highlightOnly(item_t* item) {
  restoreHighlights();
  if (shown_ && item) highlight(*item, true);
}

void reporter_t::closeReportWindow() {
  restoreHighlights();
  // shown_ is empty before close() runs, so a view that calls back finds no report open.
  if (std::exchange(shown_, std::nullopt)) view_->close();
}

void reporter_t::clickLine(int line) {
  if (!shown_ || shown_->blocks.empty()) return;
  const auto below = std::ranges::upper_bound(shown_->blocks, line, {}, &report_block_t::firstLine);
  const item_handle_t clicked = below == shown_->blocks.begin() ? item_handle_t{} : std::prev(below)->item;
  // Must be read before restoreHighlights empties the list. A second click on the same item just
  // puts it back.
  const bool stoodOut = !highlights_.empty() && highlights_.back().item == clicked;
  restoreHighlights();
  if (item_t* item = design_.store.find(clicked); item && !stoodOut) highlight(*item, !item->selected);
}

bool reporter_t::writeTable(const sortable_table_t& table) const {
  const report_file_result_t result = writeFile(table.title, table.text());
  tell(result, table.notWrittenMessage, message_kind_t::warning);
  return result.isWritten;
}

void reporter_t::tell(const report_file_result_t& result, int number, message_kind_t kind) const {
  const std::string path = filePath(design_.options.report.fileName);
  if (result.isWritten) return view_->filed(path);
  // Without a reason, as when a table has no file to go to, the message stands without a path.
  userInterface().showMessage(kind, number,
                              MIOgetMessage(number, "Failed to write report file.") +
                                  (result.reason.empty() ? "" : "\n" + path + result.reason));
}

bool reporter_t::confirmFile(const std::string& name, bool replacesText) {
  const std::string path = filePath(name), reason = whyNotToWrite(path, design_);
  if (!reason.empty()) {
    userInterface().showMessage(message_kind_t::warning, 0, path + reason);
    return false;
  }
  if (!replacesText || !holdsOtherThanReports(path)) return true;
  if (!userInterface().ask(9250107, MIOgetMessage(9250107, "This is no report file. Its text will be lost.") +
                                        "\nWrite reports to " + path + "?"))
    return false;
  givenUp_ = path;
  return true;
}

std::string reporter_t::filePath(const std::string& name) const {
  return job_.directory().reportFilePath(job_.name(), name);
}

void reporter_t::designClosing() {
  closeReportWindow();
  // These are plain pointers to nets and must not outlive the design.
  crosstalkNets.clear();
}

void reporter_t::highlight(item_t& item, bool on) {
  highlights_.push_back({design_.store.handle(&item), item.selected});
  setObjectHighlight(design_, item, on);
}

void reporter_t::restoreHighlights() {
  // Backwards, because an item can be in the list twice, as when both points of a separation
  // report hit the same one. Its entries then say false and true; undone from the end, the first
  // and right one is applied last.
  for (const auto& [handle, before] : highlights_ | std::views::reverse) {
    item_t* item = design_.store.find(handle);
    if (!item) continue;
    // Its net may have been dropped from the selection meanwhile.
    const bool isInSelection = item->kind == item_kind_t::error_letter || item->net()->selected;
    setObjectHighlight(design_, *item, before && isInSelection);
  }
  highlights_.clear();
}

}  // namespace kavit
