/*
 * Turns the router's status file into report tables while the router is at work. A refresh reads
 * the whole file again and passes the record to the printer for the current operation; table_ and
 * replaceableLine_ remember what already stands in the report, so only news is added. A multi pass
 * run changes over to the smoothing table once its status shows smoothing. The last refresh must
 * say that the router has ended, since that brings outstanding totals and the router's errors.
 */
#include "bulkrun/result_tables.h"

#include <algorithm>
#include <utility>

#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/failure.h"
#include "runtime/files/files.h"

namespace kavit::bulkrun {

namespace {

// Times come in tenths of a second.
std::string clockText(int64_t tenths, int hourDigits = 4) {
  // Fractions of a second are cut off, not rounded: 37259 tenths are 3725 seconds and give "
  // 1:02:05". hourDigits only sets the width of the hours.
  const long seconds = tenths / 10;
  return MIOplug("%" + std::to_string(hourDigits) + "d:%02d:%02d",
                 {seconds / 3600, seconds / 60 % 60, seconds % 60});
}

// Ten thousand units make an inch, so 25000 gives 2.5.
double inches(int64_t length) {
  return static_cast<double>(length) * 0.0001;
}

double percent(int64_t part, int64_t whole) {
  return whole == 0 ? 0 : 100.0 * static_cast<double>(part) / static_cast<double>(whole);
}

}  // namespace

void result_tables_t::refreshRoutingResults(bool routerHasEnded) {
  if (!fileExists(statusFile_)) return;
  // Stored before anything is printed, because the pass tables look at it to decide whether their
  // total is due.
  routerHasEnded_ = routerHasEnded;
  rcf_status_t status;
  try {
    status = readStatusFile(statusFile_, true, 0);
  } catch (const failure_t& failure) {
    session_.showError("Report translation error: " + std::to_string(failure.code()));
    return;
  }
  printResultsProgress(status);
  if (!routerHasEnded) return;
  // A strategy that has not routed what it was to tells so at its end.
  const bool isFailure = session_.state == interaction_t::strategy && !table_.hasHeader;
  for (const std::string& error : status.errors) {
    // Who cancels a job knows that it was stopped.
    if (session_.routingCancelled && error == errorCodeText(JOB_STOPPED)) continue;
    // In a strategy showError marks the run as having errors, while writeReportLines only adds
    // text. The cast gives both branches the type void.
    isFailure ? void(session_.showError(error)) : session_.writeReportLines(error);
  }
  // The operations that stand before optimum_spacing in the enum are those with a table here, so a
  // missing header tells something only for them.
  if (status.status == 'F' && !table_.hasHeader && status.errors.empty() &&
      operation_ < router_op_t::optimum_spacing)
    session_.writeReportLine("There was nothing to do.");
}

void result_tables_t::printResultsProgress(const rcf_status_t& status) {
  using enum router_op_t;
  if (operation_ == memory && status.memory) printMemoryRouting(*status.memory);
  if (operation_ == single && status.single) printSinglePass(*status.single);
  // Has to come before the smoothing test: it may change operation_ to smooth, and the smoothing
  // table then starts in this same refresh.
  if (operation_ == multi && status.multi) printMultiPasses(*status.multi, status.smoothing.has_value());
  if (operation_ == smooth && status.smoothing) printSmoothingPasses(*status.smoothing);
  if (operation_ == mitre && status.mitring) printMitring(*status.mitring);
  if (operation_ == fatten && status.widening) printFattening(*status.widening);
}

void result_tables_t::printMemoryRouting(const memory_routing_t& memory) {
  printResultsHeader("MEMORY ROUTING RESULTS", "", "Possible Memory Routes  Routed     Time",
                     "----------------------  ------     ----");
  printRow(1, memory.ended,
           memory.ended ? MIOplug("%21d   %5d  %s", {memory.marked, memory.routed, clockText(memory.time)})
                        : "Memory routing unfinished.");
}

void result_tables_t::printSinglePass(const single_pass_t& pass) {
  printResultsHeader("SINGLE PASS ROUTING RESULTS",
                     MIOplug("    Effort %d.  %d routes.", {pass.effort, pass.total}),
                     "Routed  Failed  Segments   Length   Vias     Time      %",
                     "------  ------  --------   ------   ----     ----      -");
  const std::string copper =
      pass.ended ? MIOplug("%7d   %7.1f\" %5d", {pass.tracks, inches(pass.length), pass.vias}) : "";
  // Failed counts what was handled without success, but the percentage is of all routes: 38
  // succeeded of 40 handled, with 50 in total, gives 2 failed and 76.0.
  printRow(
      1, pass.ended,
      MIOplug("%5d   %5d   %24s %s  %5.1f", {pass.succeeded, pass.handled - pass.succeeded, copper,
                                             clockText(pass.time), percent(pass.succeeded, pass.total)}));
}

void result_tables_t::printMultiPasses(const stage_record_t& stage, bool smoothingHasBegun) {
  printResultsHeader(
      "MULTI PASS ROUTING RESULTS",
      MIOplug("    %d routing passes at effort %d.  %d routes.", {stage.passes, stage.effort, stage.total}),
      "Pass Routed  Errors  Failed  Segments     Length   Vias     Time      %",
      "---- ------  ------  ------  --------     ------   ----     ----      -");
  // Passes must come in rising order, since printRow skips numbers up to the last finished one.
  // With 100 handled, 3 in error and 2 failed, 95 are routed, or 47.5 percent of 200.
  for (const auto& [number, pass] : stage.byPass) {
    // Loose tracks may be in conflict where no pins are joined.
    const int64_t routed = std::max<int64_t>(pass.handled - pass.errors - pass.failed, 0);
    const std::string copper =
        pass.ended ? MIOplug("%7d   %7.1f\"  %5d", {pass.tracks, inches(pass.length), pass.vias}) : "";
    printRow(number, pass.ended,
             MIOplug("%3d   %5d   %5d   %5d   %25s %s  %5.1f",
                     {number, routed, pass.errors, pass.failed, copper, clockText(pass.time),
                      percent(routed, stage.total)}));
  }
  // Smoothing or the end of the router can cut the passes short, so the total does not wait for
  // the last one asked for. The indents put it under the clock column.
  if (table_.lastFinishedRow == stage.passes || smoothingHasBegun || routerHasEnded_)
    printTotal(stage, 59, 41);
  if (!smoothingHasBegun) return;
  operation_ = router_op_t::smooth;
  // With the old state the smoothing header would be suppressed and its low pass numbers taken for
  // rows already printed. replaceableLine_ is kept, so a routing row left unfinished still goes
  // when the first smoothing row comes.
  table_ = {};
}

void result_tables_t::printSmoothingPasses(const stage_record_t& stage) {
  printResultsHeader("SMOOTHING PASS ROUTING RESULTS",
                     MIOplug("    %d smoothing passes.  %d routes.", {stage.passes, stage.total}),
                     "Pass  Routed  Segments   Length   Vias     Time",
                     "----  ------  --------   ------   ----     ----");
  for (const auto& [number, pass] : stage.byPass) {
    const std::string copper =
        pass.ended ? MIOplug("%7d   %7.1f\" %5d", {pass.tracks, inches(pass.length), pass.vias}) : "";
    printRow(number, pass.ended,
             MIOplug("%3d   %5d   %24s %s", {number, pass.handled, copper, clockText(pass.time)}));
  }
  if (table_.lastFinishedRow == stage.passes || routerHasEnded_) printTotal(stage, 42, 24);
}

void result_tables_t::printMitring(const mitring_t& mitring) {
  printResultsHeader("CORNER MITRING RESULTS", "", "Initial track length   Final track length        Time",
                     "--------------------   ------------------        ----");
  printRow(1, mitring.ended,
           mitring.ended
               ? MIOplug("%13.1f\"   %17.1f\"  %s", {inches(mitring.startLength), inches(mitring.endLength),
                                                     clockText(mitring.time, 12)})
               : "Mitring unfinished.");
}

void result_tables_t::printFattening(const stage_record_t& stage) {
  printResultsHeader("TRACK FATTENING RESULTS", "",
                     "Pass         Nets          Time        Track Length Fattened",
                     "----         ----          ----        ---------------------");
  for (const auto& [number, pass] : stage.byPass)
    printRow(number, pass.ended,
             pass.ended ? MIOplug("%3d          %4d        %s            %5.1f %%",
                                  {number, pass.handled, clockText(pass.time, 2),
                                   percent(pass.fullWidthLength, pass.length)})
                        : "Track Fattening unfinished.");
}

void result_tables_t::printResultsHeader(const char* title, const std::string& summary, const char* columns,
                                         const char* rule) {
  // The exchange sets the flag and gives its old value, so the header and its summary are printed
  // with the first record only.
  if (std::exchange(table_.hasHeader, true)) return;
  for (const char* line : {"", title}) session_.writeReportLine(line);
  if (!summary.empty()) session_.writeReportLine(summary);
  for (const char* line : {"", columns, rule}) session_.writeReportLine(line);
}

void result_tables_t::printRow(int64_t number, bool finished, const std::string& text) {
  if (number <= table_.lastFinishedRow) return;
  if (replaceableLine_) session_.front.removeReportLine(*std::exchange(replaceableLine_, std::nullopt));
  if (finished) {
    session_.writeReportLine(text);
    table_.lastFinishedRow = number;
  } else {
    // This goes to the front alone and not through writeReportLine, which would also put the
    // passing state into the report file.
    replaceableLine_ = session_.front.addReportLine(text);
  }
}

void result_tables_t::printTotal(const stage_record_t& stage, size_t ruleIndent, size_t textIndent) {
  if (std::exchange(table_.hasTotal, true)) return;
  int64_t total = 0;
  // Times are cut to full seconds as in the rows, so that the total agrees with them: two passes
  // of 19 tenths show 1 second each and add up to 2, not 3.
  for (const auto& [number, pass] : stage.byPass) total += pass.time - pass.time % 10;
  session_.writeReportLine(std::string(ruleIndent, ' ') + "-------");
  session_.writeReportLine(std::string(textIndent, ' ') + "Total time  :  " + clockText(total));
}

}  // namespace kavit::bulkrun
