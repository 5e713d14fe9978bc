/*
 * Builds a report's text first, then hands it with its title to generateReport, which takes it to
 * the screen, to the file or to both. queryTree shows a message instead when its report has no
 * blocks. Where a command returns a verdict on errors or on the board, it comes from the same
 * result as the text, so the two agree.
 */
#include "reports/report_commands.h"

#include <utility>

#include "checks/violation_markers.h"
#include "design/interaction/pick_item.h"
#include "design/interaction/selection.h"
#include "design/interaction/tool_session.h"
#include "reports/assignments/assignments.h"
#include "reports/text/board_status.h"
#include "reports/text/crosstalk.h"
#include "reports/text/delays.h"
#include "reports/text/pin_order.h"
#include "reports/text/query.h"
#include "reports/text/separation.h"

namespace kavit {

void brdstat(reporter_t& reporter) {
  endActiveTool(reporter.design());
  reporter.generateReport({"Board Status Report", boardStatusReport(reporter.design())});
}

void assignrep(reporter_t& reporter) {
  endActiveTool(reporter.design());
  reporter.generateReport({"Assignments Report", assignmentsReport(reporter.design())});
}

bool checkTree(reporter_t& reporter, violation_markers_t& markers) {
  reporter.closeReportWindow();  // what it highlights must not pass for selected
  const check_summary_t summary = markers.checkTree();
  reporter.generateReport({"Error Summary", summary.text()});
  return summary.isWhole;
}

bool daisyTree(reporter_t& reporter) {
  design_t& design = reporter.design();
  const command_scope_t command(design, "Daisy Checking");
  pin_order_report_t report = writePinOrderReport(design, selectedNets(design));
  reporter.generateReport({"Daisy Report", std::move(report.text)});
  return report.errors == 0;
}

void delayTree(reporter_t& reporter) {
  design_t& design = reporter.design();
  const command_scope_t command(design, "Delay Checking");
  reporter.generateReport({"Delay Report", delayReport(design, selectedNets(design))});
}

void xtalkTree(reporter_t& reporter) {
  design_t& design = reporter.design();
  const command_scope_t command(design, "Crosstalk checking");
  crosstalk_report_t report = crosstalkReport(design, selectedNets(design));
  // The nets outlast the report window: they stay with the reporter until the next crosstalk
  // report or until the design closes.
  reporter.crosstalkNets = std::move(report.nets);
  reporter.generateReport({"Crosstalk Report", std::move(report.text)});
}

void queryTree(reporter_t& reporter) {
  endActiveTool(reporter.design());
  // Closing puts the old report's highlights back before the query reads the selection. Left to
  // generateReport, this would come after the text is made. It also means that the old report is
  // gone when nothing is selected.
  reporter.closeReportWindow();
  const interrupt_scope_t interruptible;
  report_t report = queryReport(reporter.design());
  if (report.blocks.empty())
    userInterface().showMessage(message_kind_t::information, 0, "Nothing selected!");
  else
    reporter.generateReport(std::move(report));
}

bool gapReport(reporter_t& reporter, point_t first, point_t second) {
  design_t& design = reporter.design();
  endActiveTool(design);
  const auto pick = [&](point_t at) {
    return picked_point_t{at, pickNearestItem(design, at, kind_set_t::from(item_kind_t::power_plane)).item};
  };
  const picked_point_t a = pick(first), b = pick(second);
  std::vector<item_t*> items{a.item, b.item};
  // A point without an item gives a null pointer, and generateReport dereferences what it gets.
  std::erase(items, nullptr);
  reporter.generateReport({"Separation Report", separationReport(design, a, b)}, items);
  // The report is made in either case; false just tells that a point had no item.
  return a.item && b.item;
}

}  // namespace kavit
