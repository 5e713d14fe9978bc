// Follows a routing run: tells its stages and progress in the status file and saves the results of its
// passes.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "batch/job_results.h"
#include "batch/run_clock.h"
#include "batch/status_file.h"
#include "batch/status_record.h"
#include "router/passes/autoroute.h"
#include "router/passes/watching/route_progress.h"
#include "runtime/program/program_options.h"

namespace kavit {

class progress_reporter_t : public route_progress_t {
 public:
  // The job letter of the stage: F one pass, M passes, S smoothing. Passes of a run that goes on count on.
  progress_reporter_t(char letter, status_file_t& status, job_results_t& results, int passesBefore = 0,
                      std::function<int64_t()> clock = elapsedCentiseconds)
      : letter_(letter),
        status_(status),
        results_(results),
        passesBefore_(passesBefore),
        clock_(std::move(clock)) {}

  void runStarts(const router_t& router) override;
  void passStarts(const router_t& router) override;
  void connectionDone(const router_t& router, const std::vector<item_t*>& items,
                      route_result_t result) override;
  void workGoesOn(const router_t& router) override;
  void passEnds(const router_t& router) override;
  void runEnds(const router_t& router) override;

  // The number and the record of the pass that the results file holds.
  const std::optional<std::pair<int, pass_record_t>>& savedPass() const { return savedPass_; }

 private:
  void writeProgress(const router_t& router);
  status_stage_t stage() const { return letter_ == 'M' ? &rcf_status_t::multi : &rcf_status_t::smoothing; }
  bool savePass(const pass_statistics_t& pass);

  char letter_;
  status_file_t& status_;
  job_results_t& results_;
  const int passesBefore_;
  std::function<int64_t()> clock_;  // in hundredths of a second

  std::optional<std::pair<int, pass_record_t>> savedPass_;
  int64_t passStart_ = 0;
  int64_t quietUntil_ = 0;  // in seconds
  // Readers add progress records up, so each one tells what is new since the last one that stays in the file.
  progress_t kept_, latest_;
};

}  // namespace kavit
