/*
 * Turns the events of a routing run into status records and saved results. A run opens its stage
 * with runStarts(); within a pass, connectionDone() and workGoesOn() write progress at intervals,
 * and passEnds() saves, drops the progress records and writes the final one. The counts kept in
 * kept_ and latest_ start anew with each pass, so passStarts() must come before any progress.
 */
#include "batch/progress_reporter.h"

#include "router/passes/watching/route_progress.h"
#include "router/router.h"

namespace kavit {

namespace {

constexpr int64_t QUIET_SECONDS = 5;  // between two progress records

}  // namespace

void progress_reporter_t::runStarts(const router_t& router) {
  const tool_options_t& options = router.design.options;
  const int total = passStatistics(router).total;
  rcf_status_t start;
  if (letter_ == 'F')
    start.single = {.effort = options.effort, .total = total};
  else
    start.*stage() = {.passes = passesBefore_ + options.passes,
                      .firstPass = passesBefore_ + router.pass.passNumber,
                      .effort = options.effort,
                      .total = total};
  status_.append(statusRecords(start));
}

void progress_reporter_t::passStarts(const router_t&) {
  passStart_ = clock_();
  quietUntil_ = 0;
  kept_ = latest_ = {.time = passStart_};
}

void progress_reporter_t::connectionDone(const router_t& router, const std::vector<item_t*>&,
                                         route_result_t) {
  // Even in separate mode only the first round tells each connection; later rounds keep to the
  // quiet time.
  const bool tellsEach = programOptions().reportMode == report_mode_t::separate && router.pass.round == 1;
  if (tellsEach || clock_() / 100 > quietUntil_) writeProgress(router);
}

void progress_reporter_t::workGoesOn(const router_t& router) {
  if (clock_() / 100 > quietUntil_) writeProgress(router);
}

void progress_reporter_t::writeProgress(const router_t& router) {
  const int64_t now = clock_();
  const bool replaces = programOptions().reportMode == report_mode_t::small && status_.endsInProgress();
  // Say the last record in the file covers 10 to 14 completed, and 20 are done now. If it stays,
  // counting goes on from 14 and the new one tells 6; if it is replaced, counting still starts at
  // 10 and the new one tells 10. Readers get the same sum either way.
  if (!replaces) kept_ = latest_;
  const pass_statistics_t pass = passStatistics(router);
  const progress_t more = {pass.completed - kept_.completed, pass.errors - kept_.errors,
                           pass.failed - kept_.failed, tenthsSince(kept_.time, now)};
  status_.writeProgress(letter_ == 'F'
                            ? singleProgressRecord(more)
                            : progressRecord(stage(), passesBefore_ + router.pass.passNumber, more),
                        replaces);
  latest_ = {pass.completed, pass.errors, pass.failed, now};
  // Whole seconds: a record at 1234 hundredths sets 12 + 5 = 17, and the next waits until second
  // 18 begins.
  quietUntil_ = now / 100 + QUIET_SECONDS;
}

void progress_reporter_t::passEnds(const router_t& router) {
  // Taken before saving, so the time of a pass does not include writing its results.
  const int64_t tenths = tenthsSince(passStart_, clock_());
  const pass_statistics_t end = passStatistics(router);
  const bool saved = savePass(end);
  status_.compact();
  const auto length = static_cast<int64_t>(end.length);
  if (letter_ == 'F') {
    status_.append(endRecord({.succeeded = end.completed,
                              .tracks = end.tracks,
                              .vias = end.vias,
                              .length = length,
                              .time = tenths}));
    return;
  }
  const int number = passesBefore_ + router.pass.passNumber;
  const pass_record_t record{.errors = end.errors,
                             .failed = end.total - end.completed - router.pass.errors,  // in fixed nets, too
                             .tracks = end.tracks,
                             .vias = end.vias,
                             .length = length,
                             .time = tenths,
                             .saved = saved};
  status_.append(endRecord(stage(), number, record));
  if (saved) savedPass_ = {number, record};
}

void progress_reporter_t::runEnds(const router_t&) {
  // Only passes saved by saveIfBest() leave something to go back to; after single routing or
  // smoothing this changes nothing.
  results_.goBackToBest();
}

// Whether the record of the pass is to say that it was saved: after others than routing passes it always is.
bool progress_reporter_t::savePass(const pass_statistics_t& pass) {
  if (letter_ == 'M') return results_.saveIfBest(pass.errors, pass.failed);
  results_.save();
  return false;
}

}  // namespace kavit
