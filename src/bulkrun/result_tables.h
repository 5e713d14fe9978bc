// The tables that grow in the report while the router runs, made from its status file.
#pragma once

#include <optional>
#include <string>

#include "batch/status_record.h"
#include "bulkrun/route_control.h"
#include "bulkrun/session.h"

namespace kavit::bulkrun {

class result_tables_t {
 public:
  result_tables_t(session_t& session, std::string statusFile, router_op_t operation)
      : session_(session), statusFile_(std::move(statusFile)), operation_(operation) {}

  // Prints what is new. Once the router has ended, also the totals and its errors.
  void refreshRoutingResults(bool routerHasEnded);
  bool endWithSmoothing() const { return operation_ == router_op_t::smooth && table_.hasHeader; }

 private:
  void printResultsProgress(const rcf_status_t& status);
  void printMemoryRouting(const memory_routing_t& memory);
  void printSinglePass(const single_pass_t& pass);
  void printMultiPasses(const stage_record_t& stage, bool smoothingHasBegun);
  void printSmoothingPasses(const stage_record_t& stage);
  void printMitring(const mitring_t& mitring);
  void printFattening(const stage_record_t& stage);

  void printResultsHeader(const char* title, const std::string& summary, const char* columns,
                          const char* rule);
  // A finished row is printed once; an unfinished one stands in the list until the next row takes its place.
  void printRow(int64_t number, bool finished, const std::string& text);
  void printTotal(const stage_record_t& stage, size_t ruleIndent, size_t textIndent);

  session_t& session_;
  std::string statusFile_;
  router_op_t operation_;
  bool routerHasEnded_ = false;
  std::optional<int> replaceableLine_;
  struct {
    bool hasHeader = false, hasTotal = false;
    int64_t lastFinishedRow = 0;
  } table_;
};

}  // namespace kavit::bulkrun
