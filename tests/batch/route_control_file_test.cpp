/*
 * Reads route control files from short texts and checks the parsed job, layers, area and nets, or
 * the code of the failure. Valid texts are also written out again with the writing functions and
 * compared word by word, so that reader and writer cannot drift apart.
 */
#include "batch/route_control_file.h"

#include <gtest/gtest.h>

#include "design/design_texts.h"
#include "runtime/failures/failure.h"
#include "runtime/files/token_file.h"
#include "support/scratch_directory.h"

namespace kavit {
namespace {

struct RouteControlFile : testing::Test {
  scratch_directory_t scratch;

  route_control_t read(const std::string& text) {
    scratch.write("job.rcf", text);
    return readRouteControlFile(scratch.file("job.rcf"), DESIGN_FILE_ERRORS);
  }
  // The result is 0 when the text is accepted, so a malformed file that gets through shows up as a
  // wrong code.
  int failureOf(const std::string& text) {
    try {
      read(text);
    } catch (const failure_t& failure) {
      return failure.code();
    }
    return 0;
  }
};

TEST_F(RouteControlFile, AJobAloneIsAWholeFile) {
  const route_control_t control = read(".rcf 2 .job F 5 .eof");
  EXPECT_EQ(control.job.letter, 'F');
  EXPECT_EQ(control.job.effort, 5);
  // Without .lay there is no list at all, which differs from a list that holds 0.
  EXPECT_FALSE(control.layers);
  EXPECT_TRUE(control.nets.empty() && control.area.empty());
}

TEST_F(RouteControlFile, WhatIsReadIsWrittenAgain) {
  for (const std::string job :
       {"F 5 F", "M 7 3 2 O 1 F", "M 7 3 0", "S 4 O 2", "S 4", "O 3", "E F", "C", "W", "N"}) {
    const std::string text =
        ".rcf 2 .job " + job + " .ran \"left half\" .lay 3 0 256 .sig \"A*\" \"B \\\"x\\\"\" .eof";
    const route_control_t control = read(text);
    EXPECT_EQ(control.area, "left half");
    EXPECT_EQ(control.layers, (std::vector<int>{3, 0, 256}));
    EXPECT_EQ(control.nets, (std::vector<std::string>{"A*", "B \"x\""}));
    token_file_t file(scratch.file("copy"), "w", DESIGN_FILE_ERRORS);
    // The parts are written in the order that the reader demands: job, area, layers, nets. A file
    // with .sig before .lay is refused below.
    tfWriteToken(file, ".rcf 2");
    writeControlJob(file, control.job);
    writeControlArea(file, control.area);
    writeControlLayers(file, *control.layers);
    writeControlNets(file, control.nets);
    tfWriteToken(file, ".eof");
    file.close();
    EXPECT_EQ(wordsOf(scratch.read("copy")), wordsOf(text));
  }
}

// The reader adds the caller's base to its token errors, but a wrong version number has a code of
// its own without the base.
TEST_F(RouteControlFile, MalformedFilesAreRefused) {
  const struct {
    const char* text;
    int code;
  } cases[] = {
      {".rcf 3 .job U .eof", INCOMPATIBLE_PROGRAM},
      {"", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job U", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job X .eof", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job F .eof", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job S 4 F .eof", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job C F .eof", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job U .sig \"*\" .lay 0 .eof", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
      {".rcf 2 .job U .ran area .eof", DESIGN_FILE_ERRORS + ERROR_READING_TOKEN},
  };
  for (const auto& c : cases) EXPECT_EQ(failureOf(c.text), c.code) << c.text;
}

}  // namespace
}  // namespace kavit
