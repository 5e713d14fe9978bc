/*
 * Carries one router operation from the control file to JOB.oif. The router runs as a child
 * process that writes to temporary result and status files; meanwhile the progress window drives
 * tick and cancelRouting, and the tables are fed from the status file. Afterwards the tables get
 * their last refresh, open connections are counted, and only then is the result file moved into
 * place, with older files put aside first. The session is shared throughout and carries the cancel
 * flag, the refresh period and the messages.
 */
#include "bulkrun/router_job.h"

#include <cerrno>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "bulkrun/old_files.h"
#include "bulkrun/routing_flaws.h"
#include "design/job/job_files.h"
#include "layout/layout.h"
#include "runtime/failures/failure.h"
#include "runtime/files/file_rights.h"
#include "runtime/files/files.h"
#include "runtime/scoped_value.h"
#include "runtime/system/environment.h"

namespace kavit::bulkrun {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

constexpr uintmax_t RESULTS_GROWTH = 5, STATUS_BYTES = 102400;
// Times TICKS_A_SECOND this is 4,000,000, which the int countdown can hold.
constexpr long LONGEST_PERIOD = 1'000'000;
constexpr auto TIME_TO_STOP = 8s;

bool isDebugging() {
  return environmentVariable("DEBUG_RTR").has_value();
}

// Later commands go on from the results, also where the design bears a time to come.
void markResultsNewer(const std::string& job) {
  // Only a .oif that does not count as newer is touched, and it gets the time of the .rif. If a
  // time cannot be read or set, the files stay as they are.
  std::error_code error;
  const fs::file_time_type saved = fs::last_write_time(job + ".rif", error);
  if (!error && !resultsAreNewer(job)) fs::last_write_time(job + ".oif", saved, error);
}

bool canTakeResults(const std::string& job) {
  return mayReplace(job + ".oif", job + ".rif");
}

}  // namespace

void runRouterOperation(session_t& session, router_op_t operation) {
  using enum router_op_t;
  // While this is set, an error message does not make the session drop its list of own files.
  const scoped_value_t routing(session.isRouting, true);
  const std::string design = session.parameters.job + ".rif";
  if (!fileExists(design)) return void(session.showError("Cannot find file " + design));
  session.front.showParameters(session.parameters,
                               {.effort = operation == single || operation == multi,
                                .routingPasses = operation == multi,
                                .smoothingPasses = operation == multi || operation == smooth});
  const temporary_file_t control(temporaryPlace(), isDebugging());
  const bool written = control.write(routeControlText(session.parameters, operation));
  // The disk is asked about first, so a full one is named as the cause. Both messages yield false,
  // and the router then does not start.
  if (session.hasDiskRoom(control.name(), "building .rcf file.") &&
      (written || session.showError("Could not open .rcf file.")))
    router_job_t(session, operation).run(control.name());
  session.costFile.clear();
}

// The members build on each other in the order of their declaration: the input follows from the
// job, the place of the results from the input, and the tables need the name of the status file.
router_job_t::router_job_t(session_t& session, router_op_t operation)
    : session_(session),
      job_(session.parameters.job),
      input_(job_ + (resultsAreNewer(job_) ? ".oif" : ".rif")),
      results_(directoryOf(input_)),
      status_(temporaryPlace(), isDebugging()),
      tables_(session, status_.name(), operation),
      countdown_(session.refreshPeriod * TICKS_A_SECOND) {}

router_job_t::~router_job_t() {
  stopRouter();
  // After a complete run router_ is empty and nothing happens here. This serves a job that is left
  // early, for instance by an exception.
  if (router_ && fileHasContent(results_.name()) && !keepResults())
    session_.writeReportLine("The results are in " + results_.name());
}

void router_job_t::run(const std::string& controlFile) {
  // Told before hours of routing rather than after.
  if (results_.name().empty() || !canTakeResults(job_))
    return session_.reportNoPermission(job_ + ".oif", results_.name().empty() ? results_.error() : EACCES);
  std::error_code error;
  // An input of 2 MB calls for more than 10 MB free. In an interactive session the user may still
  // go on with less.
  if (!session_.confirmLowDiskSpace(input_, RESULTS_GROWTH * fs::file_size(input_, error)) ||
      !session_.confirmLowDiskSpace(status_.name(), STATUS_BYTES))
    return;
  if (!session_.costFile.empty()) session_.writeReportLine("Using Router Costings from " + session_.costFile);
  try {
    if (jobVersion(job_) < PRESENT_VERSION) {
      layout::upgradeRifFile(input_);
      session_.writeReportLine(input_ + " is in the present format now.");
    }
  } catch (const failure_t&) {
    // It is as it was, and the router reads old versions too.
  }

  createRouterProcess(controlFile);
  if (router_) {
    session_.front.showRoutingProgress(*this);
    tables_.refreshRoutingResults(true);
    // The count reads the temporary result file, so it has to come before collectRouterResults
    // moves that away.
    if (tables_.endWithSmoothing()) tellOpenConnections(controlFile);
  }
  collectRouterResults();
  session_.writeReportLine("");
}

void router_job_t::createRouterProcess(const std::string& controlFile) {
  lines_t words{session_.programs + "/kavit"};
  if (!session_.costFile.empty()) words.insert(words.end(), {"-c", session_.costFile});
  words.insert(words.end(), {"-rcf", controlFile, input_, results_.name(), status_.name()});
  if (isDebugging()) {
    std::string line;
    for (const std::string& word : words) line += (line.empty() ? "" : " ") + word;
    session_.writeReportLine(line);
  }
  // A cancelled earlier run would otherwise silence the errors of this one.
  session_.routingCancelled = false;
  router_ = child_process_t::start(words);
  if (!router_)
    session_.showError("Could not create Router process.\r\nError Code = " + std::to_string(errno));
}

// --- While it runs ---

std::string router_job_t::title() const {
  return "Routing - " + job_ + " (" + session_.echo + ")";
}

bool router_job_t::routerIsRunning() {
  return router_ && !router_->poll();
}

void router_job_t::tick() {
  // The countdown moves only while the router runs and a period is set. A period of 5 seconds
  // takes 20 ticks.
  if (!routerIsRunning() || refreshPeriod() == 0 || --countdown_ > 0) return;
  countdown_ = refreshPeriod() * TICKS_A_SECOND;
  tables_.refreshRoutingResults(false);
}

bool router_job_t::changeRefreshPeriod(const std::string& text) {
  const std::optional<long> seconds = parseWholeNumber(text);
  if (!seconds || *seconds < 0 || *seconds > LONGEST_PERIOD) {
    session_.front.showBox(message_kind_t::error, "Invalid number");  // whatever a strategy is doing
    return false;
  }
  session_.refreshPeriod = static_cast<int>(*seconds);
  // The next tick brings this to 0 and refreshes at once, instead of after the remainder of the
  // old period.
  countdown_ = 1;
  return true;
}

void router_job_t::cancelRouting() {
  if (!routerIsRunning() || !session_.front.askYesNo("Cancel this routing operation ?", false)) return;
  session_.routingCancelled = true;
  // The router may have ended while the question stood, and then there is nothing left to stop.
  if (!routerIsRunning()) return;
  stopRouter();
  session_.writeReportLine("Routing cancelled !");
}

// Asked to end, the router first writes the best that it has.
void router_job_t::stopRouter() {
  if (!routerIsRunning()) return;
  router_->signal(SIGTERM);
  // The steady clock keeps the limit of eight seconds even if the system time is changed. The wait
  // at the end makes sure that the router no longer writes when its results are moved.
  const auto deadline = std::chrono::steady_clock::now() + TIME_TO_STOP;
  while (routerIsRunning() && std::chrono::steady_clock::now() < deadline) std::this_thread::sleep_for(20ms);
  router_->signal(SIGKILL);
  router_->wait();
}

// --- Afterwards ---

// The table of smoothing counts them as routed.
void router_job_t::tellOpenConnections(const std::string& controlFile) {
  try {
    if (const int open = openConnections(results_.name(), controlFile); open > 0)
      session_.writeReportLine("Open connections: " + std::to_string(open));
  } catch (const failure_t&) {
    // That there are no results is told next.
  }
}

// Earlier results, and changes that the editor has saved under that name, which it still finds.
bool router_job_t::putOthersAside() {
  const std::string target = job_ + ".oif";
  if (!fileExists(target)) return true;
  if (hasResults(job_)) return keepOld(session_, target);
  const std::string aside = freeNameBeside(target, "changes");
  if (portRename(target, aside, target) != 0) return false;
  session_.writeReportLine("The changes that were in " + target + " are in " + aside);
  return true;
}

// Results that cannot take their place stay where they are.
bool router_job_t::keepResults() {
  const std::string target = job_ + ".oif";
  // The order matters: nothing is put aside until the right to replace is known, and the move
  // comes only once the name is free. On failure the callers tell where the results are.
  if (!canTakeResults(job_) || !putOthersAside() || !results_.moveTo(target, job_ + ".rif")) {
    results_.keep();
    return false;
  }
  markResultsNewer(job_);
  // Recorded last, because markResultsNewer may still have changed the time of the file.
  session_.ownFiles.push_back(fileState(target));
  return true;
}

void router_job_t::collectRouterResults() {
  const int status = router_ ? router_->wait() : 0;
  // Emptied so that the destructor does not try to keep the results a second time.
  router_.reset();
  // What the router could write is whole, however full the disks are now.
  const bool hasContent = fileHasContent(results_.name());
  if (hasContent && !keepResults())
    session_.showError("No permission to change file\r\n'" + job_ + ".oif'.\r\nThe results are in " +
                       results_.name() + ".");
  // A full disk has already been reported by the check itself, and a user who cancelled needs no
  // error about missing or partial results.
  if (!session_.hasDiskRoom(input_, "saving results.") || !session_.hasDiskRoom(status_.name(), "routing.") ||
      session_.routingCancelled)
    return;
  if (!hasContent)
    session_.showError("Routing Error: No results produced.");
  else if (status != 0)
    session_.showError("Routing Error: The router failed.\r\nThe results are those that it saved last.");
}

}  // namespace kavit::bulkrun
