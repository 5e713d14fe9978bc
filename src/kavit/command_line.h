// The command line of kavit: its switches, and the words that are none.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "batch/batch_job.h"
#include "kavit/exit_notice.h"
#include "runtime/program_options.h"

namespace kavit {

// A command line that cannot be carried out; what() tells the user why.
struct usage_error_t : std::runtime_error {
  using std::runtime_error::runtime_error;
};

enum class report_t { none, version, help };

struct editor_options_t {
  bool displayFlag = false;    // -dsp
  std::string startupMacro;    // -mac, -b
  bool endAfterMacro = false;  // -b
  bool combined = false;       // -combeditor: a peer viewing tool runs beside the editor
  struct window_size_t {
    int width = 0;
    int height = 0;
  };
  std::optional<window_size_t> windowSize;  // -window, in pixels
};

struct command_line_t {
  program_options_t options;
  editor_options_t editor;
  batch_files_t batchFiles;             // -rcf
  exit_notice_t exitNotice;             // -r
  report_t report = report_t::none;     // -i, -h: print it and end; words behind it do not count
  std::vector<std::string> otherWords;  // the first one names the design
};

// words: without the program's own name. Switches that announce or silence something do so at once.
command_line_t readCommandLine(const std::vector<std::string>& words);

void printHelp();

}  // namespace kavit
