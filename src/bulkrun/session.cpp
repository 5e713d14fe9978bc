/*
 * Holds what the commands share: report, messages, job name and lists of files. Messages pass
 * through show, which sends them to a box or, in a strategy, to the report. Report lines go to the
 * front and to the open report file; without one, a strategy holds them back until an error
 * occurs. The checks return false after telling why, so that callers can simply stop.
 */
#include "bulkrun/session.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <utility>

#include "runtime/files/file_names.h"
#include "runtime/program/log.h"
#include "runtime/scoped_value.h"
#include "runtime/text/characters.h"

namespace kavit::bulkrun {

namespace {

// Where the system does not tell, there is room.
uintmax_t freeBytesBeside(const std::string& file) {
  // On failure the library sets the sizes to the largest value, which passes the comparisons made
  // here.
  std::error_code error;
  return std::filesystem::space(directoryName(file), error).available;
}

}  // namespace

void session_t::writeReportLine(const std::string& text) {
  front.addReportLine(text);
  if (report_.get() < 0) return addToStrategyReport(text + "\n");
  writeWhole(report_.get(), text + "\n");
  if (checkingReportRoom_) return;  // the message about it is a report line too
  // A full disk leads to showError, which can write report lines and so come back here. The flag
  // ends that circle after one round.
  const scoped_value_t checking(checkingReportRoom_, true);
  if (!hasDiskRoom(reportName_, "writing report.")) clearJob();
}

void session_t::writeReportLines(const std::string& text, const std::string& indent) {
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) writeReportLine(indent + line);
}

void session_t::openReportFile(const std::string& name) {
  reportName_ = name;
  report_.close();
  if (name.empty()) return;
  // Whoever may use the job may add to its report.
  const std::string design = withoutExtension(name) + ".rif";
  report_ = openToAppend(name, design);
  // The refused name is remembered, so opening the same report again does not repeat the message.
  if (report_.get() < 0 && std::exchange(refusedReport_, name) != name) reportNoPermission(name, errno);
}

void session_t::openJobReport() {
  openReportFile(fileExists(parameters.job + ".rif") ? parameters.job + ".rep" : "");
}

void session_t::setStrategyReport(const std::string& name) {
  strategyReport_ = name;
  heldLines_.clear();
  strategyHasErrors_ = false;
}

void session_t::addToStrategyReport(const std::string& text) {
  if (state != interaction_t::strategy) return;
  heldLines_ += text;
  // Until the first error lines are only gathered. Then the whole run-up is written with it, and
  // later lines follow directly; a strategy without errors leaves its report untouched.
  if (!strategyHasErrors_) return;
  const descriptor_t file = openToAppend(strategyReport_, {});
  if (file.get() < 0 || !writeWhole(file.get(), heldLines_)) errorLine(heldLines_);
  heldLines_.clear();
}

void session_t::keepOwnFiles() {
  earlierFiles.insert(earlierFiles.end(), ownFiles.begin(), ownFiles.end());
  ownFiles.clear();
}

void session_t::disownFiles() {
  ownFiles.clear();
  earlierFiles.clear();
}

void session_t::keepCopies() {
  oldFiles.insert(oldFiles.end(), earlierOldFiles.begin(), earlierOldFiles.end());
  earlierOldFiles.clear();
}

void session_t::clearJob() {
  parameters.job.clear();
  front.showParameters(parameters);
}

bool session_t::show(message_kind_t kind, const std::string& text) {
  const bool unattended = state == interaction_t::strategy;
  // Set before the lines below are written, since addToStrategyReport would otherwise go on
  // holding them.
  strategyHasErrors_ |= unattended;
  if (kind == message_kind_t::error) keepCopies();
  // Errors during routing leave the lists alone; elsewhere an error empties both.
  if (kind == message_kind_t::error && !isRouting) disownFiles();
  if (unattended) writeReportLine("**** ERROR: " + command);
  std::string plain = text;
  std::erase(plain, '\r');
  if (unattended || (inCommand && !isChecking())) writeReportLines(plain, "    ");
  if (!unattended) front.showBox(kind, plain);
  // The constant false lets callers write a condition, then || and the message, as one return
  // value.
  return false;
}

void session_t::reportDosError() {
  if (errno != 0) showError(std::string("DOS error: ") + std::strerror(errno));
}

void session_t::reportNoPermission(const std::string& file, int reason) {
  const bool isTold = reason != 0 && state == interaction_t::strategy;
  // The system's reason is added only in a strategy, and only if there is one.
  showError("No permission to change file\r\n'" + file + "'." +
            (isTold ? "\r\n" + std::string(std::strerror(reason)) : ""));
}

bool session_t::requireFile(const std::string& path) {
  return fileExists(path) || showError("File '" + path + "'\r\ndoes not exist.");
}

bool session_t::requireJob() {
  return isChecking() || !parameters.job.empty() || showError("No job has been specified.");
}

bool session_t::hasDiskRoom(const std::string& file, const std::string& purpose) {
  return freeBytesBeside(file) > 0 ||
         showError("Not enough room on Disk Drive " + directoryName(file) + " for \r\n" + purpose);
}

bool session_t::confirmLowDiskSpace(const std::string& file, uintmax_t bytes) {
  if (freeBytesBeside(file) > bytes) return true;
  const std::string text =
      "Disk space on drive " + directoryName(file) + " is low.  Results of\nthis operation could be lost!";
  // Only an interactive user can refuse; otherwise the warning is given and the work goes on.
  if (state == interaction_t::interactive) return front.askYesNo(text + "   Continue ?");
  showInfo(text);
  return true;
}

bool session_t::confirmOverwrite(const std::string& file, bool returnMeansYes) {
  // Without an interactive user, or without an existing file, the answer is yes and no question is
  // asked.
  if (state != interaction_t::interactive || !fileExists(file) ||
      front.askYesNo("Overwrite " + file + " ?", returnMeansYes))
    return true;
  if (inCommand) writeReportLine(file + " stays as it was.");
  return false;
}

bool session_t::resolveFileName(std::string& name, const file_filter_t& filter, bool mayHaveBlanks) {
  if (name != "*" || isChecking()) {
    name = backslashToSlash(name);
    return true;
  }
  const std::string chosen = front.chooseFile(filter), here = portGetcwd() + "/";
  name = chosen.starts_with(here) ? chosen.substr(here.size()) : chosen;
  // Tested after the current directory is cut off, so blanks in that part do no harm: /my
  // work/a.rif chosen in /my work is just a.rif. An empty choice gives false without a message.
  if (!mayHaveBlanks && std::ranges::any_of(name, isSpace))
    return showError("Names with blanks cannot be used here\r\n'" + name + "'.");
  return !name.empty();
}

}  // namespace kavit::bulkrun
