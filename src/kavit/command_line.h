// The command line of kavit: its switches, and the words that are none.
#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "batch/batch_job.h"
#include "editor/editor_options.h"
#include "kavit/exit_notice.h"
#include "runtime/program/program_options.h"

namespace kavit {

// A command line that cannot be carried out; what() tells the user why.
struct usage_error_t : std::runtime_error {
  using std::runtime_error::runtime_error;
};

enum class report_t { none, version, help };

struct command_line_t {
  program_options_t options;
  editor_options_t editor;
  batch_files_t batchFiles;             // -rcf
  exit_notice_t exitNotice;             // -r
  report_t report = report_t::none;     // -i, -h: print it and end; words behind it do not count
  std::vector<std::string> otherWords;  // the first one names the design
};

// words: without the program's own name. Switches that announce or silence something do so at once.
command_line_t processArguments(const std::vector<std::string>& words);
void tellPassedOver(const std::string& words);

void printHelp();

}  // namespace kavit
