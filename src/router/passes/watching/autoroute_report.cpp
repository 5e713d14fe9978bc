/*
 * Keeps a progress table as lines of text: a heading, its underline, a row for each pass and a
 * closing line with the total time. The start of a run lays out the heading afresh, and the later
 * events of the run rewrite the row of the current pass from the counts in the router's pass
 * state. Writing a row also notes the processor time, which holds back the next periodic update.
 * After each change the show callback runs, so the display can fetch the lines.
 */
#include "router/passes/watching/autoroute_report.h"

#include <cstdio>

#include "design/settings/units.h"
#include "router/router.h"
#include "runtime/program/user_interface.h"
#include "runtime/system/processor_time.h"

namespace kavit {

namespace {

constexpr int64_t ROW_INTERVAL = 1000;  // ten seconds, for rows that nothing special has changed
constexpr size_t LINES_ABOVE_ROWS = 2;

template <class... Values>
std::string formatted(const char* format, Values... values) {
  // Longer text is cut to 199 characters.
  char text[200];
  std::snprintf(text, sizeof text, format, values...);
  return text;
}

}  // namespace

// Fractions of a second are dropped: 366150 gives 3661 seconds, shown as 01:01:01.
std::string processorTimeText(int64_t time) {
  const int64_t seconds = time / 100;
  return formatted("%02d:%02d:%02d", static_cast<int>(seconds / 3600), static_cast<int>(seconds % 3600 / 60),
                   static_cast<int>(seconds % 60));
}

void autoroute_report_t::runStarts(const router_t& router) {
  const bool smoothing = router.design.options.smoothing;
  // The optional columns depend on the same two conditions as in writeRow, and the widths have to
  // match its formats, or headings and numbers drift apart.
  lines_ = {formatted("Pass  Total  Att'd %s%s  Vias   Segs     Length %s",
                      smoothing ? "" : " Routed  Errors  Fails",
                      router.pass.netsWithPinOrder > 0 ? "   HSL net errors" : "", "   Time")};
  lines_.emplace_back(lines_.front().size() + 1, '-');
  writeRow(router, false);
}

void autoroute_report_t::passStarts(const router_t& router) {
  writeRow(router, false);
}

// Whoever watches the board being routed sees the counts grow with it. Later rounds do not change them.
void autoroute_report_t::connectionDone(const router_t& router, const std::vector<item_t*>&, route_result_t) {
  if (router.pass.round == 1 && !router.design.options.lockGraphics)
    writeRow(router, false);
  else
    workGoesOn(router);
}

void autoroute_report_t::workGoesOn(const router_t& router) {
  if (cpuCentiseconds() - lastRow_ >= ROW_INTERVAL) writeRow(router, false);
}

void autoroute_report_t::passEnds(const router_t& router) {
  writeRow(router, true);
}

void autoroute_report_t::runEnds(const router_t& router) {
  // Stands below the last row; another writeRow for the same pass would drop it when it resizes
  // the lines.
  lines_.push_back(formatted("%s : Total time = %10s", wasInterrupted() ? "Stopped" : "Completed",
                             processorTimeText(router.pass.totalTime).c_str()));
  show_();
}

void autoroute_report_t::writeRow(const router_t& router, bool isFinal) {
  const route_pass_state_t& pass = router.pass;
  const bool smoothing = router.design.options.smoothing;
  lastRow_ = cpuCentiseconds();
  // Of old routing more may be in conflict than the run has to route.
  const int routed = std::max(pass.routed, 0);
  // With routed at -3, 5 errors and 2 failures, this gives 7 rather than 4.
  int attempted = routed + pass.errors + pass.failed;
  // At the end of a pass over just the selected connections, their number replaces the sum.
  if (isFinal && !smoothing && pass.selectedConnections == pass.connectionsToRoute)
    attempted = pass.selectedConnections;

  std::string row = formatted("%3d  %6d %6d", pass.passNumber, router.design.totalConnections, attempted);
  if (!smoothing) row += formatted(" %6d %7d %6d", routed, pass.errors + pass.lastingErrors, pass.failed);
  if (pass.netsWithPinOrder > 0) row += formatted(" %7d          ", pass.netsWithDelayErrors);
  row += formatted(" %6d %6d %11s%10s", pass.vias, pass.segments,
                   formatLength(router.design.rules.units, pass.length).c_str(),
                   processorTimeText(lastRow_ - pass.passStart).c_str());

  // Pass 3 needs five lines, so its row is the last one. Rows of earlier passes stay, and a
  // repeated call for the same pass overwrites its own row.
  lines_.resize(LINES_ABOVE_ROWS + static_cast<size_t>(pass.passNumber));
  lines_.back() = std::move(row);
  show_();
}

}  // namespace kavit
