/*
 * Runs the built program through the shell with various words and checks its exit status and the
 * files that received its output. Because run joins its words unquoted into a shell command, tests
 * can add redirections and environment settings of their own. Where a batch job fails, the checks
 * also look at the notice written to descriptor 5.
 */
#include "support/look_for.h"

#include "program_fixture.h"

namespace kavit {
namespace {

TEST_F(Program, PrintsItsReportsAndEndsWell) {
  EXPECT_EQ(run("-h"), 0);
  EXPECT_TRUE(holds(scratch.read("out"), "\n   -window <w> <h> : window size width height\n"));
  EXPECT_EQ(run("board -i"), 0);
  EXPECT_TRUE(begins(scratch.read("out"), "Trackwright          4.7 C\n   LIBPORT_INTEL_NT\t 5.3.B\n"));
  // With -s even a requested report stays unprinted, while the status is still 0.
  EXPECT_EQ(run("-s -h"), 0);
  EXPECT_EQ(scratch.read("out"), "");
}

TEST_F(Program, RefusesInOneLineWithAFailureStatus) {
  for (const char* words : {"-c", "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 -pcb"}) {
    EXPECT_EQ(run(words), 1) << words;
    const std::string error = scratch.read("err");
    EXPECT_EQ(error.find('\n'), error.size() - 1) << error;
    EXPECT_EQ(scratch.read("out"), "");
  }
}

TEST_F(Program, NamesTheDisplayThatItCannotOpen) {
  EXPECT_EQ(run("-display :65000 board"), 1);
  EXPECT_EQ(scratch.read("err"), "DPX: ERROR - unable to open display connection to :65000\n");
}

TEST_F(Program, TellsTheWaitingProcessThatAFailedJobHasEnded) {
  // The first 5 is the last number of -r; the second, joined to its arrow, makes the shell open
  // that descriptor onto the notice file.
  EXPECT_EQ(run("-rcf none none " + scratch.file("results") + " " + scratch.file("status") +
                " -r 1 7 9 5 5> " + scratch.file("notice")),
            1);
  // The length 9 is given because the zero byte would otherwise end the text early. The literal is
  // split because a 7 straight after \x00 would be read as another hex digit.
  EXPECT_EQ(scratch.read("notice"), std::string("\xff\xff\x89\x03\x03\x00"
                                                "7 9",
                                                9));
  EXPECT_EQ(scratch.read("results"), "(none)");
}

TEST_F(Program, TellsOfAPeerWordThatItCannotRead) {
  EXPECT_EQ(run("-znonsense -h"), 0);
  EXPECT_TRUE(begins(scratch.read("out"), "bad format argument\n"));
}

TEST_F(Program, NeedsTheCatalogueOfItsMessageDirectory) {
  // The copied program finds a message directory beside it, but no catalogue inside.
  std::filesystem::create_directories(scratch.file("resource/kavit"));
  std::filesystem::copy_file(KAVIT_PROGRAM, scratch.file("kavit"));
  EXPECT_EQ(run("-rcf a b c " + scratch.file("status") + " -r 1 7 9 5 5> " + scratch.file("notice"),
                scratch.file("kavit")),
            1);
  EXPECT_TRUE(holds(scratch.read("err"), "NO_LANGUANGE_CATALOG\n"));
  EXPECT_EQ(scratch.read("status"), "\n.err \"NO_LANGUANGE_CATALOG\"\n");
  EXPECT_TRUE(ends(scratch.read("notice"), "7 9"));
}

TEST_F(Program, PrintsToALogFileWhenAskedTo) {
  scratch.write("logfile.on", "");
  // The new log must replace this text, as it is compared from its first byte.
  scratch.write("vmr_out.log", "old");
  const std::string directory = scratch.file(".");
  EXPECT_EQ(run("-h", "VMR_PROGRAMS=" + directory + " TMPDIR=" + directory + " '" KAVIT_PROGRAM "'"), 0);
  EXPECT_EQ(scratch.read("out"), "");
  EXPECT_EQ(scratch.read("vmr_out.log").substr(0, 23), "Trackwright Switches :-");
}

}  // namespace
}  // namespace kavit
