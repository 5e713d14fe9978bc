// kavit routes printed circuit boards. Started with -rcf it is a router process for another program; without,
// it is the editor.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "batch/batch_job.h"
#include "editor/editor.h"
#include "editor/product.h"
#include "editor/startup.h"
#include "kavit/command_line.h"
#include "kavit/exit_notice.h"
#include "kavit/version_report.h"
#include "runtime/catalogue/message_catalogue.h"
#include "runtime/failures/exit_cleanup.h"
#include "runtime/failures/failure.h"
#include "runtime/failures/signals.h"
#include "runtime/files/file_names.h"
#include "runtime/memory/tracked_space.h"
#include "runtime/program/log.h"
#include "runtime/system/child_process.h"
#include "runtime/system/environment.h"
#include "runtime/system/pipe_messages.h"

namespace kavit {

namespace {

// The program's own name counts as one of them.
constexpr int MAX_WORDS = 25;

std::vector<std::string> commandLineWords(int argc, char** argv) {
  std::vector<std::string> words;
  for (int i = 1; i < argc; ++i) {
    const std::string word = backslashToSlash(argv[i]);
    if (i >= MAX_WORDS && word.starts_with('-'))
      throw usage_error_t(word + " comes too late: only " + std::to_string(MAX_WORDS) + " words count");
    if (i >= MAX_WORDS)
      tellPassedOver(word);
    else if (word == "-mem" || word == "-mcor")
      spcNoValidation();
    else
      words.push_back(word);
  }
  return words;
}

// The word -zIN:OUT:NAME of a parent process names the pipes to a peer. Only the editor talks to it.
std::optional<mcs_peer_t> takePeerWord(std::vector<std::string>& words) {
  mcs_peer_t peer;
  MCScommsInit([](mcs_error_t, int, std::string_view) {});
  const mcs_error_t result = MCSgetZArg(words, peer);
  if (result == MCS_BAD_Z_ARGUMENT)
    logFprintf(stderr, "bad format argument\n");
  else if (result != MCS_OK && result != MCS_NO_Z_ARGUMENT)
    logFprintf(stderr, "Unknown status :%d\n", result);
  return result == MCS_OK ? std::optional(peer) : std::nullopt;
}

void setEnvironmentDefaults() {
  require(setEnvironmentDefault("vmr_job", "NO"));
  require(setEnvironmentDefault("vmr_router", "."));
  require(setEnvironmentDefault("HOME", "."));
}

// Without its directory every message falls back to its built-in text; a directory without a readable
// catalogue is a broken installation.
void openMessages() {
  if (MIOinit("kavit") == MIO_NO_CATALOGUE) fatalError(NO_LANGUAGE_CATALOG);
}

// `-display NAME` names the X display in place of the environment. Left in, it would be taken for the design.
void takeDisplayWords(std::vector<std::string>& words) {
  const auto word = std::ranges::find(words, "-display");
  if (words.end() - word < 2) return;
  require(::setenv("DISPLAY", word[1].c_str(), 1) == 0);
  words.erase(word, word + 2);
}

int runBatch(const command_line_t& line) {
  // Both outlive the job, so that what ends it is recorded and the process that waits for it is told.
  const std::unique_ptr<user_interface_t> statusRecords = batchUserInterface(line.batchFiles);
  const user_interface_scope_t scope(*statusRecords);
  const clean_up_step_t notice(clean_up_t::tell_others, [&line] { sendExitStatus(line.exitNotice); });
  bool isInPlace = false;
  try {
    handleHangUp();
    openMessages();
    tellReadyForInput();  // it takes none, and whoever waits for that may go on
    std::ranges::for_each(line.otherWords, tellPassedOver);
    isInPlace = runBatchJob(line.batchFiles);
  } catch (...) {
    const int status = reportFailure();
    if (status != 0) exitCleanup();
    return status;
  }
  sendExitStatus(line.exitNotice);
  return isInPlace ? 0 : 1;
}

int runEditor(const command_line_t& line) {
  const clean_up_step_t notice(clean_up_t::tell_others, [&line] { sendExitStatus(line.exitNotice); });
  std::optional<editor_t> editor;  // outlives a failure: the clean-up saves its changes
  int status = 0;
  try {
    handleHangUp();
    openMessages();
    for (size_t i = 1; i < line.otherWords.size(); ++i) tellPassedOver(line.otherWords[i]);
    appInit(editor.emplace(line.editor));
    printBanner(PRODUCT_NAME, FIRST_YEAR);
    status = appRun(*editor, line.otherWords.empty() ? "" : line.otherWords.front());
    editor.reset();
  } catch (...) {
    status = reportFailure();
    if (status != 0) exitCleanup();
    return status;
  }
  sendExitStatus(line.exitNotice);
  return status;
}

int appMain(int argc, char** argv) {
  setEnvironmentDefaults();
  installSignalHandlers();
  std::vector<std::string> words = commandLineWords(argc, argv);
  const std::optional<mcs_peer_t> channel = takePeerWord(words);
  takeDisplayWords(words);
  command_line_t line = processArguments(words);
  line.editor.channel = channel;
  setProgramOptions(line.options);
  if (line.report == report_t::version) {
    printVersionReport();
  } else if (line.report == report_t::help) {
    printHelp();
  } else {
    return line.options.batch ? runBatch(line) : runEditor(line);
  }
  return 0;
}

}  // namespace

}  // namespace kavit

int main(int argc, char** argv) {
  using namespace kavit;
  try {
    setEnvironmentDefault("vmr_programs", programsDirectory());
    openLog(environmentPath("vmr_programs"));
    return appMain(argc, argv);
  } catch (const usage_error_t& error) {
    errorLine(std::string("kavit: ") + error.what());
    return 1;
  } catch (...) {
    return reportFailure();
  }
}
