/*
 * Turns the words of the command line into a command_line_t. processArguments looks each word up
 * in SWITCHES, whose row says how many words the switch takes and which function stores them; -r
 * counts its own words. Words that are no switch are collected for the caller. Missing or
 * malformed words mostly end in a usage_error_t, while some unusable or replaced settings are
 * passed over with a message.
 */
#include "kavit/command_line.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <span>

#include "runtime/program/log.h"

namespace kavit {

namespace {

// The words behind a switch, up to the end of the command line.
using arguments_t = std::span<const std::string>;

// act gets exactly argumentCount words, so it may index them without a check of its own.
struct switch_t {
  const char* text;
  size_t argumentCount;
  void (*act)(command_line_t&, arguments_t);
};

// The whole word has to be a number that fits an int: \"12x\" leaves a rest, and an empty word or
// a leading plus is an error to from_chars.
std::optional<int> wholeNumber(const std::string& word) {
  int value = 0;
  const char* end = word.data() + word.size();
  const auto [rest, error] = std::from_chars(word.data(), end, value);
  if (error != std::errc() || rest != end) return std::nullopt;
  return value;
}

report_mode_t findReportMode(const std::string& name) {
  if (name == "block") return report_mode_t::block;
  if (name == "small") return report_mode_t::small;
  if (name != "seperate" && name != "separate")
    logFprintf(stderr, "-rep %s: no such mode, taken as seperate\n", name.c_str());
  return report_mode_t::separate;
}

void takeBatchFiles(command_line_t& line, arguments_t arguments) {
  if (std::ranges::any_of(arguments, &std::string::empty)) throw usage_error_t("-rcf: a file name is empty");
  // Has to come before the new names are stored, for it tells the control file that is being
  // replaced.
  if (line.options.batch) tellPassedOver("-rcf " + line.batchFiles.control);
  line.options.batch = true;
  line.batchFiles = {arguments[0], arguments[1], arguments[2], arguments[3]};
}

// How many words the notice takes depends on its mode, so this switch counts for itself.
size_t parseReplyArgs(command_line_t& line, arguments_t arguments) {
  using mode_t = exit_notice_t::mode_t;
  // The count includes the mode word itself; 0 stands for an unknown or absent mode.
  const size_t wanted = arguments.empty() ? 0 : arguments[0] == "1" ? 4 : arguments[0] == "2" ? 3 : 0;
  if (wanted == 0 || arguments.size() < wanted)
    throw usage_error_t("-r needs \"1 first second descriptor\" or \"2 process signal\"");
  std::array<int, 4> numbers = {};
  for (size_t i = 0; i < wanted; ++i) {
    const std::optional<int> number = wholeNumber(arguments[i]);
    if (!number) throw usage_error_t("-r: \"" + arguments[i] + "\" is not a number");
    numbers[i] = *number;
  }
  if (wanted == 4) {
    if (numbers[3] < 0) throw usage_error_t("-r 1: no such descriptor");
    line.exitNotice = {mode_t::write, numbers[1], numbers[2], numbers[3]};
  } else {
    // Numbers below 1 would signal whole groups of processes.
    if (numbers[1] < 1 || numbers[2] < 0 || numbers[2] >= NSIG)
      throw usage_error_t("-r 2: no such process or signal");
    // The signal goes before the process, the reverse of the order on the command line: \"2 300
    // 15\" is stored as 15, 300.
    line.exitNotice = {mode_t::signal, numbers[2], numbers[1], -1};
  }
  return wanted;
}

void takeMacro(command_line_t& line, arguments_t words) {
  if (!line.editor.startupMacro.empty()) tellPassedOver("the macro " + line.editor.startupMacro);
  line.editor.startupMacro = words[0];
}

// Words are compared whole, so the order of the rows does not matter. The functions run while the
// words are still being read: -s silences from its place on, and of contradicting switches such as
// -lazy and -oldv the last one wins.
constexpr std::array SWITCHES = {
    switch_t{"-c", 1, [](command_line_t& line, arguments_t words) { line.options.costFileName = words[0]; }},
    switch_t{"-d", 1,
             [](command_line_t& line, arguments_t words) {
               // An empty word leaves the letter as it was instead of setting it to the null
               // character.
               if (!words[0].empty()) line.options.traceLetter = words[0][0];
             }},
    switch_t{"-i", 0, [](command_line_t& line, arguments_t) { line.report = report_t::version; }},
    switch_t{"-s", 0, [](command_line_t&, arguments_t) { silenceOutput(); }},
    switch_t{"-pcb", 0, [](command_line_t& line, arguments_t) { line.options.jobType = job_type_t::pcb; }},
    switch_t{"-hyb", 0, [](command_line_t& line, arguments_t) { line.options.jobType = job_type_t::hybrid; }},
    switch_t{"-mcm", 0, [](command_line_t& line, arguments_t) { line.options.jobType = job_type_t::mcm; }},
    switch_t{"-h", 0, [](command_line_t& line, arguments_t) { line.report = report_t::help; }},
    switch_t{"-rcf", 4, takeBatchFiles},
    switch_t{
        "-rep", 1,
        [](command_line_t& line, arguments_t words) { line.options.reportMode = findReportMode(words[0]); }},
    switch_t{"-lazy", 0, [](command_line_t& line, arguments_t) { line.options.lazyVias = true; }},
    switch_t{"-oldv", 0,
             [](command_line_t& line, arguments_t) {
               line.options.lazyVias = false;
               logFprintf(stderr, "Old via processing selected\n");
             }},
    switch_t{"-imerr", 0,
             [](command_line_t& line, arguments_t) {
               line.options.immediateErrorVias = true;
               logFprintf(stderr, "handle error vias immediately\n");
             }},
    switch_t{"-dsp", 0, [](command_line_t& line, arguments_t) { line.editor.displayFlag = true; }},
    switch_t{"-mac", 1, takeMacro},
    switch_t{"-b", 1,
             [](command_line_t& line, arguments_t words) {
               // Stays set when a later -mac replaces the macro, so that one ends the run as well.
               line.editor.endAfterMacro = true;
               takeMacro(line, words);
             }},
    switch_t{"-combeditor", 0, [](command_line_t& line, arguments_t) { line.editor.combined = true; }},
    switch_t{"-window", 2,
             [](command_line_t& line, arguments_t words) {
               // atoi gives 0 for a word that is no number, so such sizes are passed over like
               // those of 0 or less.
               const int width = std::atoi(words[0].c_str()), height = std::atoi(words[1].c_str());
               if (width > 0 && height > 0)
                 line.editor.windowSize = {width, height};
               else
                 tellPassedOver("-window " + words[0] + " " + words[1]);
             }},
};

const switch_t* findSwitch(const std::string& word) {
  const auto found = std::ranges::find_if(SWITCHES, [&](const switch_t& row) { return word == row.text; });
  return found == SWITCHES.end() ? nullptr : found;
}

}  // namespace

command_line_t processArguments(const std::vector<std::string>& words) {
  command_line_t line;
  // -i and -h end the reading, so words behind them are not even checked: \"-h -rcf a\" gives the
  // help and no error.
  for (size_t i = 0; i < words.size() && line.report == report_t::none; ++i) {
    // Behind the last word this is an empty span, which the count checks then turn down.
    const arguments_t behind = arguments_t(words).subspan(i + 1);
    if (words[i] == "-r") {
      i += parseReplyArgs(line, behind);
    } else if (const switch_t* found = findSwitch(words[i])) {
      if (behind.size() < found->argumentCount)
        throw usage_error_t(words[i] + " needs " + std::to_string(found->argumentCount) +
                            " more word(s) behind it");
      // The words are taken whatever they look like: in \"-c -h\" the second is the name of the
      // cost file.
      found->act(line, behind.first(found->argumentCount));
      // The loop's own step passes the switch itself. With \"-window 800 600 x\", i goes from 0 to
      // 2 and then to 3, the x.
      i += found->argumentCount;
    } else {
      // Misspelt switches end up here, too, without a message.
      line.otherWords.push_back(words[i]);
    }
  }
  return line;
}

void tellPassedOver(const std::string& words) {
  errorLine("kavit: " + words + " on the command line is passed over");
}

void printHelp() {
  // The seven names at the end fill the %10s fields in order, so a new row needs its name at the
  // same place in that list.
  logPrintf(
      "Trackwright Switches :-\n\n"
      "<design name> : loads design\n"
      "%10s         : mark and issue details  \n"
      "%10s         : hybrid jobs             \n"
      "%10s         : pcb jobs (default)      \n"
      "%10s         : mcm jobs                \n"
      "%10s <name>  : execute macro           \n"
      "%10s <name>  : batch macro             \n"
      "%10s <w> <h> : window size width height\n",
      "-i", "-hyb", "-pcb", "-mcm", "-mac", "-b", "-window");
  // Written by hand and not drawn from SWITCHES, so a change there has to be repeated here.
  // -display has no row in the table; it and its name go to otherWords.
  logPrintf(
      "\n"
      "        -c <file>  : router costs, such as costing writes\n"
      "      -rcf <control> <design> <results> <status>\n"
      "                   : route without a window\n"
      "      -rep <mode>  : progress in the status file: small, block or seperate\n"
      "        -d <letter>: print the router's steps; not with the letter N\n"
      "        -s         : print nothing\n"
      "  -display <name>  : X display of the window\n"
      "      -dsp         : show each item as soon as it is drawn\n"
      "     -lazy         : lazy via processing (default)\n"
      "     -oldv         : old via processing\n"
      "    -imerr         : accepted, but without effect\n"
      "        -r <mode> <numbers>\n"
      "                   : tell another process when this one ends\n"
      "-combeditor        : work beside a design tool\n"
      "        -h         : this text\n");
}

}  // namespace kavit
