/*
 * Runs the crosstalk check on the given nets and writes its results as text. crosstalkReport sorts
 * the results, cuts them into one run for each victim net, drops the runs within their allowance
 * if the options ask for violations, and hands the rest to tableByNet and, for the full report, to
 * tableByInducer. Both tables and the list of nets in the result come from the same runs, so they
 * agree on which nets are shown.
 */
#include "reports/text/crosstalk.h"

#include <algorithm>

#include "checks/crosstalk/conductors.h"
#include "checks/crosstalk/crosstalk_check.h"
#include "design/design.h"
#include "design/settings/units.h"
#include "reports/names.h"
#include "runtime/text/formatted.h"

namespace kavit {

namespace {

std::string underlined(const std::string& title) {
  return ' ' + title + "\n " + std::string(title.size(), '=') + '\n';
}

double millivolts(double volts) {
  return volts * 1000;
}

// The net is read from the first result of a run, so a run must not be empty and has to belong to
// one victim net.
std::string tableByNet(const design_t& design, const std::vector<xtalk_run_t>& victims) {
  if (victims.empty()) return "\n\nNone of the selected nets have exceeded their crosstalk allowance\n";
  std::string text =
      "net                  crosstalk     max crosstalk\n"
      "name                        mV            mV         violation?\n"
      "----                 ---------     -------------     ----------\n";
  for (const xtalk_run_t results : victims) {
    const net_t& net = *results.front().victim.net;
    text += formatted("%-20s %9.2f     %9.2f            %s\n", netName(&net),
                      millivolts(netCrosstalk(design, results)), millivolts(xtalkNetLimit(net)),
                      exceedsAllowance(design, results) ? "*" : "");
  }
  return text;
}

// One row for a stretch of results from separationRuns. Nets, layers and separation come from its
// first result, while the crosstalk is summed over the stretch. The last column sets saturated
// results against their number: 3/8 means that three of eight carry the flag.
std::string inducerRow(const design_t& design, xtalk_run_t results) {
  const xtalk_result_t& first = results.front();
  const auto isSaturated = [](const xtalk_result_t& result) {
    return (result.status & XTALK_SATURATED) != 0;
  };
  return formatted(
      "   %-20s %-9.9s %-14.14s %-14.14s %9s %9.2f               %td/%zu\n", netName(first.inducer.net),
      className(*first.inducer.net), layerString(design.layers, first.victim.layer).c_str(),
      layerString(design.layers, first.inducer.layer).c_str(),
      formatLength(design.rules.units, first.separation).c_str(), millivolts(xtalkNetTotals(results).sum),
      std::ranges::count_if(results, isSaturated), results.size());
}

// Without victims this stays empty, as tableByNet has already said that there are none.
std::string tableByInducer(const design_t& design, const std::vector<xtalk_run_t>& victims) {
  if (victims.empty()) return {};
  std::string text = formatted(
      "CROSSTALK REPORT BY INDUCER\n"
      "passive net             net                                     separation crosstalk     RSS\n"
      "  (active)              class     passive layer  active layer     %5.5s        mV         mV  "
      "Saturated\n"
      "-----------             -----     -------------  ------------   ---------- ---------    ----- "
      "---------\n",
      design.rules.units.name.c_str());
  for (const xtalk_run_t results : victims) {
    const net_t& net = *results.front().victim.net;
    // The line of the net has the sum and the root sum of squares over its whole run; the rows of
    // the inducers below it have just their own sums.
    const xtalk_totals_t totals = xtalkNetTotals(results);
    text +=
        formatted("\n%-20s    %-9.9s                                         %9.2f %9.2f\n", netName(&net),
                  className(net), millivolts(totals.sum), millivolts(totals.rootSumOfSquares));
    for (const xtalk_run_t stretch : separationRuns(results)) text += inducerRow(design, stretch);
  }
  return text;
}

}  // namespace

crosstalk_report_t crosstalkReport(const design_t& design, const std::vector<net_t*>& nets) {
  // No results means that the check was interrupted; the report then has a text but no nets.
  std::optional<xtalk_results_t> results = checkNetsXtalk(design, nets);
  if (!results) return {underlined("ERROR REPORT") + "\n\nAborted by user interrupt\n"};
  // Has to come before netRuns, since a run is read through its first result and therefore needs
  // the results of one net side by side.
  sortXtalkResults(*results);
  const bool onlyViolations = design.options.crosstalkViolations, isFull = design.options.crosstalkFull;
  std::vector<xtalk_run_t> victims = netRuns(*results);
  if (onlyViolations) std::erase_if(victims, [&](xtalk_run_t run) { return !exceedsAllowance(design, run); });

  crosstalk_report_t report;
  // The violation title wins when both options are set, though the table by inducer still follows
  // then.
  report.text = underlined(onlyViolations ? "VIOLATION REPORT"
                           : isFull       ? "FULL REPORT"
                                          : "BRIEF REPORT") +
                "\nCROSSTALK REPORT BY NET\n" + tableByNet(design, victims);
  if (isFull) report.text += "\n\n\n" + tableByInducer(design, victims);
  for (const xtalk_run_t run : victims) report.nets.push_back(run.front().victim.net);
  return report;
}

}  // namespace kavit
