// One run of bulkrun: its state, its report, and how messages reach the user. All commands work on it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bulkrun/front.h"
#include "bulkrun/parameters.h"
#include "runtime/files/files.h"

namespace kavit::bulkrun {

enum class interaction_t {
  interactive,
  strategy,  // a strategy file runs: nothing is asked, and errors go into the report
  checking,  // in the strategy editor: commands are checked and not run
};

class session_t {
 public:
  // The programs directory holds kavit, the help file and the folder USER.
  session_t(front_t& user, std::string programsDirectory)
      : front(user), programs(std::move(programsDirectory)) {}

  // Into the list, and at the end of the job's report file.
  void writeReportLine(const std::string& text);
  void writeReportLines(const std::string& text, const std::string& indent = {});
  // An empty name leaves none open.
  void openReportFile(const std::string& name);
  void openJobReport();
  void clearJob();

  // Lines are parted by "\r\n". False, so that a check can end with it.
  bool showError(const std::string& text) { return show(message_kind_t::error, text); }
  void showInfo(const std::string& text) { show(message_kind_t::information, text); }
  void reportDosError();
  // A strategy's report also tells the system's reason.
  void reportNoPermission(const std::string& file, int reason = 0);

  // These tell the user when the answer is no.
  bool requireFile(const std::string& path);
  bool requireJob();
  bool hasDiskRoom(const std::string& file, const std::string& purpose);
  bool confirmLowDiskSpace(const std::string& file, uintmax_t bytes);
  bool confirmOverwrite(const std::string& file, bool returnMeansYes = false);
  // Turns a typed name into one of this system, and "*" into the one that the user chooses. Blanks part the
  // words of most commands.
  bool resolveFileName(std::string& name, const file_filter_t& filter, bool mayHaveBlanks = false);

  bool isChecking() const { return state == interaction_t::checking; }

  front_t& front;
  const std::string programs;
  parameters_t parameters;
  interaction_t state = interaction_t::interactive;
  bool quit = false;

  std::string command, echo;  // of the line that is being executed: as it came, and normalised
  bool inCommand = false;     // its check is over

  std::string costFile;    // for the next start of the router
  bool isRouting = false;  // what a router job reports is no failed line
  bool routingCancelled = false;
  int refreshPeriod = 5;  // seconds

  std::optional<lines_t> strategy;  // that the view window shows
  size_t nextLine = 0;
  bool isInWrongDirectory = false;  // the last cd has failed
  // Takes what a strategy reports while no job's report is open, from the first error on.
  void setStrategyReport(const std::string& name);
  bool strategyHasErrors() const { return state == interaction_t::strategy && strategyHasErrors_; }

  // What this sitting has written since a line last failed. Of these only the earlier ones are copied before
  // they are replaced: those from before a strategy began.
  std::vector<file_state_t> ownFiles, earlierFiles;
  void keepOwnFiles();  // as earlier ones
  void disownFiles();   // a line has failed: copies of them stay
  // Its copies. Those of earlier files may go when the strategy ends, unless something has failed until then.
  std::vector<file_state_t> oldFiles, earlierOldFiles;
  void keepCopies();

 private:
  bool show(message_kind_t kind, const std::string& text);

  void addToStrategyReport(const std::string& text);

  std::string reportName_, refusedReport_;
  descriptor_t report_;
  std::string strategyReport_, heldLines_;
  bool strategyHasErrors_ = false;
  bool checkingReportRoom_ = false;
};

}  // namespace kavit::bulkrun
