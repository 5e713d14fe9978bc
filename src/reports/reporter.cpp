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
constexpr std::string_view NOT_WRITTEN_TEXT = "Failed to write report file.";
constexpr std::string_view BELONGS_TO_DESIGN = " belongs to a design.";

}  // namespace

reporter_t::reporter_t(design_t& design, const job_t& job) : design_(design), job_(job) {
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
    view_->show(shown_.emplace(report));
  }
  if (report.isPanel) return;
  const report_file_result_t result = options.toFile ? writeReport(report) : report_file_result_t::noFileName;
  tellUnlessFiled(result, REPORT_NOT_WRITTEN, message_kind_t::information);
  if (result == report_file_result_t::written) tellFiled();
  if (result == report_file_result_t::noFileName && !options.toScreen) view_->dropped();
}

report_file_result_t reporter_t::writeReport(const report_t& report) const {
  // What follows the last line break is a line too, even if it is empty.
  return writeReportFile(design_, job_, report.titleInFile.empty() ? report.title : report.titleInFile,
                         report.text + '\n');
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
  if (std::exchange(shown_, std::nullopt)) view_->close();
}

void reporter_t::clickLine(int line) {
  if (!shown_ || shown_->blocks.empty()) return;
  const auto below = std::ranges::upper_bound(shown_->blocks, line, {}, &report_block_t::firstLine);
  const item_handle_t clicked = below == shown_->blocks.begin() ? item_handle_t{} : std::prev(below)->item;
  const bool stoodOut = !highlights_.empty() && highlights_.back().item == clicked;
  restoreHighlights();
  if (item_t* item = design_.store.find(clicked); item && !stoodOut) highlight(*item, !item->selected);
}

bool reporter_t::writeTable(const sortable_table_t& table) const {
  const report_file_result_t result = writeReportFile(design_, job_, table.title, table.text());
  if (result == report_file_result_t::written) tellFiled();
  if (result == report_file_result_t::noFileName) showMessage(table.notWrittenMessage, NOT_WRITTEN_TEXT);
  tellUnlessFiled(result, table.notWrittenMessage, message_kind_t::warning);
  return result == report_file_result_t::written;
}

void reporter_t::tellUnlessFiled(report_file_result_t result, int number, message_kind_t kind) const {
  const std::string_view reason =
      result == report_file_result_t::failed  ? " cannot be written to."
      : result == report_file_result_t::ofJob ? BELONGS_TO_DESIGN
      : result == report_file_result_t::notChosen
          ? " is no report file of yours.\nTo use it all the same press OK in Options > Reports."
          : "";
  if (!reason.empty())
    userInterface().showMessage(kind, number,
                                MIOgetMessage(number, NOT_WRITTEN_TEXT) + "\n" +
                                    filePath(design_.options.report.fileName) + std::string(reason));
}

bool reporter_t::confirmFile(const std::string& name, bool isTyped) {
  report_options_t& options = design_.options.report;
  const bool isNew = name != options.fileName;
  if (!isNew && options.isFileChosen) return true;
  const std::string path = filePath(name);
  if (belongsToDesign(path, design_, job_)) {
    userInterface().showMessage(message_kind_t::warning, 0, path + std::string(BELONGS_TO_DESIGN));
    return false;
  }
  const bool hasOtherText = holdsOtherThanReports(path, design_);
  const std::string warning =
      hasOtherText ? MIOgetMessage(9250107, "This is no report file. Its text may be lost.") + "\n" : "";
  const bool accepted = (isNew || isTyped ? !hasOtherText : isForReports(path, design_)) ||
                        userInterface().ask(9250107, warning + "Write reports to " + path + "?");
  if (!isNew) options.isFileChosen = accepted;
  return accepted;
}

void reporter_t::tellFiled() const {
  view_->filed(filePath(design_.options.report.fileName));
}

std::string reporter_t::filePath(const std::string& name) const {
  return job_.directory().reportFilePath(job_.name(), name);
}

void reporter_t::designClosing() {
  closeReportWindow();
  crosstalkNets.clear();
}

void reporter_t::highlight(item_t& item, bool on) {
  highlights_.push_back({design_.store.handle(&item), item.selected});
  setObjectHighlight(design_, item, on);
}

void reporter_t::restoreHighlights() {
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
