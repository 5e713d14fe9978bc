/*
 * Hands lists of words to processArguments and compares what comes back field by field, or expects
 * usage_error_t. No program is started, so a failure here points at the reading of the words
 * itself. The cases cover how many words a switch takes, which of two contradicting switches
 * holds, and which lists are refused.
 */
#include "kavit/command_line.h"

#include <gtest/gtest.h>

namespace kavit {
namespace {

using words_t = std::vector<std::string>;

TEST(CommandLine, SwitchesTakeTheirWordsAndLeaveTheRest) {
  // Values are cut to what is needed: Rx gives the trace letter R, and 600px a height of 600.
  // Though -Pcb has a dash, it stays among the other words, behind board.
  const command_line_t line = processArguments({"-rcf",    "ctl", "in",    "out",  "st",    "-c",    "costs",
                                                "board",   "-d",  "Rx",    "-Pcb", "-hyb",  "-b",    "macro",
                                                "-window", "800", "600px", "-rep", "block", "-imerr"});
  EXPECT_TRUE(line.options.batch);
  EXPECT_EQ(line.batchFiles.control, "ctl");
  EXPECT_EQ(line.batchFiles.design, "in");
  EXPECT_EQ(line.batchFiles.results, "out");
  EXPECT_EQ(line.batchFiles.status, "st");
  EXPECT_EQ(line.options.costFileName, "costs");
  EXPECT_EQ(line.options.traceLetter, 'R');
  EXPECT_EQ(line.options.jobType, job_type_t::hybrid);
  EXPECT_EQ(line.options.reportMode, report_mode_t::block);
  EXPECT_TRUE(line.options.immediateErrorVias);
  EXPECT_TRUE(line.editor.endAfterMacro);
  EXPECT_EQ(line.editor.startupMacro, "macro");
  EXPECT_EQ(line.editor.windowSize->height, 600);
  EXPECT_EQ(line.otherWords, (words_t{"board", "-Pcb"}));
}

TEST(CommandLine, TheLastWordOnASubjectCounts) {
  EXPECT_FALSE(processArguments({"-lazy", "-oldv"}).options.lazyVias);
  EXPECT_TRUE(processArguments({"-oldv", "-lazy"}).options.lazyVias);
  EXPECT_EQ(processArguments({}).options.reportMode, report_mode_t::small);
  EXPECT_EQ(processArguments({"-rep", "fast"}).options.reportMode, report_mode_t::separate);
  // A lone -c is refused below for want of its file name, yet after -i it raises nothing.
  EXPECT_EQ(processArguments({"-i", "-c"}).report, report_t::version);
  EXPECT_FALSE(processArguments({"-window", "wide", "600"}).editor.windowSize);
  EXPECT_EQ(processArguments({"-b", "a", "-mac", "b"}).editor.startupMacro, "b");
  EXPECT_EQ(processArguments({"-rcf", "a", "b", "c", "d", "-rcf", "e", "f", "g", "h"}).batchFiles.design,
            "f");
}

TEST(CommandLine, RefusesSwitchesThatCannotBeCarriedOut) {
  // Mode 3 has enough numbers and fails for the mode itself; mode 1 needs three numbers, and gets
  // in turn too few, one that is no number, and a negative one.
  const words_t cases[] = {{"-c"},
                           {"-rcf", "a", "b", "c"},
                           {"-r"},
                           {"-r", "3", "1", "1", "1"},
                           {"-r", "1", "7", "9"},
                           {"-r", "1", "7", "x", "5"},
                           {"-r", "1", "7", "9", "-1"},
                           {"-r", "2", "-1", "9"}};
  for (const words_t& words : cases) EXPECT_THROW(processArguments(words), usage_error_t) << words.back();
}

TEST(CommandLine, ExitNoticeTakesAsManyWordsAsItsModeNeeds) {
  // Mode 2 takes two numbers, so board is left over. The number given first, 1234, lands in
  // second, and 15 in first.
  const command_line_t line = processArguments({"-r", "2", "1234", "15", "board"});
  EXPECT_EQ(line.exitNotice.mode, exit_notice_t::mode_t::signal);
  EXPECT_EQ(line.exitNotice.second, 1234);
  EXPECT_EQ(line.exitNotice.first, 15);
  EXPECT_EQ(line.otherWords, words_t{"board"});
}

}  // namespace
}  // namespace kavit
