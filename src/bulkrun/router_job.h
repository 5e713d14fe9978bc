// One start of the router on the job, from the control file to the results in JOB.oif.
#pragma once

#include <optional>
#include <string>

#include "bulkrun/file_names.h"
#include "bulkrun/result_tables.h"
#include "runtime/system/child_process.h"

namespace kavit::bulkrun {

// Returns when the router has ended.
void runRouterOperation(session_t& session, router_op_t operation);

// What the progress window works on.
class router_job_t {
 public:
  static constexpr int TICKS_A_SECOND = 4;

  router_job_t(session_t& session, router_op_t operation);
  // A router that still runs is stopped, and its results are kept.
  ~router_job_t();

  void run(const std::string& controlFile);

  std::string title() const;
  bool routerIsRunning();
  // Refreshes the tables when that is due.
  void tick();
  int refreshPeriod() const { return session_.refreshPeriod; }
  // False, after a message, for anything but seconds. With 0 nothing is shown before the end.
  bool changeRefreshPeriod(const std::string& text);
  // Asks first.
  void cancelRouting();

 private:
  void createRouterProcess(const std::string& controlFile);
  void stopRouter();
  void tellOpenConnections(const std::string& controlFile);
  bool putOthersAside();
  bool keepResults();
  void collectRouterResults();

  session_t& session_;
  const std::string job_, input_;  // a full disk clears the session's job in mid-run
  temporary_file_t results_, status_;
  result_tables_t tables_;
  std::optional<child_process_t> router_;
  int countdown_;
};

}  // namespace kavit::bulkrun
