#include "batch/progress_reporter.h"

#include <algorithm>

#include "router/passes/watching/route_progress.h"
#include "router/router.h"

namespace kavit {

namespace {

constexpr int64_t QUIET_SECONDS = 5;  // between two progress records

}  // namespace

void progress_reporter_t::runStarts(const router_t& router) {
  const tool_options_t& options = router.design.options;
  const int total = passStatistics(router).total;
  const int pass = router.pass.passNumber;
  if (letter_ == 'F') status_.append(statusRecord(".sp_str", {options.effort, total}));
  if (letter_ == 'M') status_.append(statusRecord(".mp_str", {options.passes, pass, options.effort, total}));
  if (letter_ == 'S') status_.append(statusRecord(".sm_str", {options.passes, pass, total}));
}

void progress_reporter_t::passStarts(const router_t&) {
  passStart_ = clock_();
  quietUntil_ = 0;
  kept_ = latest_ = {.time = passStart_};
}

void progress_reporter_t::connectionDone(const router_t& router, const std::vector<item_t*>&,
                                         route_result_t) {
  const bool tellsEach = programOptions().reportMode == report_mode_t::separate && router.pass.round == 1;
  if (tellsEach || clock_() / 100 > quietUntil_) writeProgress(router);
}

void progress_reporter_t::workGoesOn(const router_t& router) {
  if (clock_() / 100 > quietUntil_) writeProgress(router);
}

// A count falls where errors were mended or routing was taken back.
void progress_reporter_t::writeProgress(const router_t& router) {
  const int64_t now = clock_();
  const bool replaces = programOptions().reportMode == report_mode_t::small && status_.endsInProgress();
  if (!replaces) kept_ = latest_;
  const pass_statistics_t pass = passStatistics(router);
  const progress_t more = {pass.completed - kept_.completed, pass.errors - kept_.errors,
                           pass.failed - kept_.failed, tenthsSince(kept_.time, now)};
  status_.writeProgress(progressRecord(router.pass.passNumber, more), replaces);
  latest_ = {pass.completed, pass.errors, pass.failed, now};
  quietUntil_ = now / 100 + QUIET_SECONDS;
}

std::string progress_reporter_t::progressRecord(int pass, const progress_t& more) const {
  const bool isSingle = more.count() == 1 && std::min({more.completed, more.errors, more.failed}) == 0;
  const std::string time = " " + std::to_string(more.time);
  if (letter_ == 'S') {
    if (isSingle) return statusRecord(".sm_cur", {pass, more.time});
    return statusRecord(".sm_m_cur", {pass, more.completed, more.time});
  }
  const char* result = more.completed > 0 ? " S" : more.errors > 0 ? " E" : " F";
  if (letter_ == 'M') {
    if (isSingle) return statusRecord(".mp_cur", {pass}) + result + time;
    return statusRecord(".mp_m_cur", {pass, more.completed, more.errors, more.failed, more.time});
  }
  if (isSingle) return statusRecord(".sp_cur") + (more.completed > 0 ? " S" : " F") + time;
  return statusRecord(".sp_m_cur", {more.completed, more.failed, more.time});
}

void progress_reporter_t::passEnds(const router_t& router) {
  const int64_t tenths = tenthsSince(passStart_, clock_());
  const bool saved = savePass(router.pass);
  status_.compact();
  status_.append(endRecord(router, tenths, saved));
}

bool progress_reporter_t::savePass(const route_pass_state_t& pass) {
  if (letter_ == 'M') return results_.saveIfBest(pass.errors, pass.failed);
  results_.save();
  return true;
}

std::string progress_reporter_t::endRecord(const router_t& router, int64_t tenths, bool saved) const {
  const pass_statistics_t end = passStatistics(router);
  const int pass = router.pass.passNumber;
  const auto length = static_cast<int64_t>(end.length);
  if (letter_ == 'F') return statusRecord(".sp_end", {end.completed, end.tracks, end.vias, length, tenths});
  if (letter_ == 'S') return statusRecord(".sm_end", {pass, end.tracks, end.vias, length, tenths});
  return statusRecord(".mp_end", {pass, end.errors, end.failed, end.tracks, end.vias, length, tenths}) +
         (saved ? " S" : "");
}

}  // namespace kavit
